// A speech service of the user's choice. This is where narration can leave the machine.
import { rm, writeFile } from "node:fs/promises"
import { setTimeout as delay } from "node:timers/promises"
import { codeOf, errorSaying, failure, sourceSentence } from "../../../contracts/failure.ts"
import { ttsSettingsSchema } from "../../../contracts/workbench/settings.ts"
import { messageOf } from "../../base/common.ts"
import { decodeTtsAudio, notSpoken, oneByOne } from "./tts-audio.ts"
import type { SpeechSettings, TtsItem, TtsProvider } from "./types.ts"

type Service = Partial<NonNullable<NonNullable<SpeechSettings["tts"]>["openaiSpeech"]>>

/**
 * Accepts the root of a service, a base path or the full endpoint. A bare origin has the path "/",
 * which is stripped to nothing and becomes "/v1/audio/speech"; "/api/" becomes
 * "/api/audio/speech"; a path that already ends in "/audio/speech" stays.
 */
export function speechEndpoint(baseUrl: string | undefined): string {
  const url = baseUrl && URL.canParse(baseUrl) ? new URL(baseUrl) : undefined
  // The result is built from origin and path alone, so credentials, a query or a fragment would be
  // dropped silently; they are refused instead.
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password || url.search || url.hash) {
    throw failure("SPEECH_ADDRESS_INVALID")
  }
  const path = url.pathname.replace(/\/+$/, "")
  return url.origin + (path.endsWith("/audio/speech") ? path : `${path || "/v1"}/audio/speech`)
}

/** What can be said of a service without asking it. */
export function inspectSpeechService({ tts }: SpeechSettings, env: NodeJS.ProcessEnv = process.env) {
  const openaiSpeech = tts?.openaiSpeech
  const isValid = ttsSettingsSchema.safeParse({ engine: "openai-speech", openaiSpeech }).success
  const keyEnv = openaiSpeech?.keyEnv
  // A service without keyEnv needs no key and is ready once its settings are valid. With keyEnv,
  // the variable must also hold a text that is not empty.
  return { isValid, requiresKey: Boolean(keyEnv), isReady: isValid && (!keyEnv || Boolean(env[keyEnv])) }
}

/** Only our own words are passed on: those of the network, the service or the decoder can repeat the request. */
const REFUSED = { code: "SPEECH_REFUSED" }

/** For a service that does not say how long. */
const PAUSES_MS = [5000, 10_000, 20_000, 40_000]
/**
 * Caps what the service asks for: a Retry-After of 3600 seconds becomes a pause of 60.
 */
const LONGEST_PAUSE_MS = 60_000
/** A quota that is used up must not make every sentence of a film wait. */
const PATIENCE_MS = 240_000

/** Too many requests, or too much to do. */
const isBusy = (status: number) => status === 429 || status === 503

/** The header has seconds or a date. */
function askedPause(header: string | null): number | undefined {
  // "7" gives 7000 ms, and a date gives the time left until then, or 0 once it has passed. A
  // missing or unreadable header gives NaN, hence undefined, and the caller falls back on its own
  // pauses.
  const ms = header && /^\d+$/.test(header.trim()) ? Number(header) * 1000 : Date.parse(header ?? "") - Date.now()
  return Number.isNaN(ms) ? undefined : Math.min(Math.max(0, ms), LONGEST_PAUSE_MS)
}

export function createOpenaiSpeechProvider(
  settings: SpeechSettings,
  { fetchImpl = fetch, timeoutMs = 120_000, pausesMs = PAUSES_MS } = {},
): TtsProvider {
  // Missing settings do not stop the provider from being made; ask refuses them when a sentence is
  // to be spoken.
  const service: Service = settings.tts?.openaiSpeech ?? {}
  const { baseUrl, model, voice, format, keyEnv } = service
  /** Since the service last spoke. */
  let waitedMs = 0

  async function ask(endpoint: string, input: string): Promise<Buffer> {
    if (!model || !voice || (format !== "wav" && format !== "mp3")) throw failure("SPEECH_SERVICE_INCOMPLETE", REFUSED)
    // Read anew for each request, so a variable that is set later in this process still counts.
    // The failure below names the variable and not its value.
    const key = keyEnv && process.env[keyEnv]
    if (keyEnv && !key) throw failure("SPEECH_SERVICE_KEY_UNSET", { ...REFUSED, params: { variable: keyEnv } })
    const limit = new AbortController()
    // The limit covers the body as well as the headers, because the timer is cleared only after
    // arrayBuffer has finished.
    const timer = setTimeout(() => limit.abort(), timeoutMs)
    try {
      const answer = await fetchImpl(endpoint, {
        method: "POST",
        redirect: "error",
        signal: limit.signal,
        headers: { "Content-Type": "application/json", ...(key && { Authorization: `Bearer ${key}` }) },
        body: JSON.stringify({ model, voice, input, response_format: format }),
      })
      if (answer.ok) return Buffer.from(await answer.arrayBuffer())
      // The refused body is dropped unread, and a failure to cancel it is swallowed so that the
      // HTTP status is what gets reported.
      await answer.body?.cancel().catch(() => {})
      throw errorSaying(`HTTP ${answer.status}`, {
        ...REFUSED,
        isBusy: isBusy(answer.status),
        pauseMs: askedPause(answer.headers.get("Retry-After")),
      })
    } catch (error) {
      // Once the limit has passed, whatever fetch or the body threw is reported as the timeout.
      if (!limit.signal.aborted) throw error
      throw failure("SPEECH_SERVICE_TIMEOUT", { ...REFUSED, params: { limit: timeoutMs } })
    } finally {
      clearTimeout(timer)
    }
  }

  async function askPatiently(endpoint: string, input: string): Promise<Buffer> {
    // With the four standard pauses a sentence gets at most five requests, after waits of 5, 10,
    // 20 and 40 seconds. waitedMs is shared by all sentences of this provider: four pauses of 60
    // seconds reach PATIENCE_MS, and the next sentence then fails at its first busy answer. Any
    // speech that arrives sets it back to 0.
    for (let tries = 0; ; tries++) {
      try {
        const speech = await ask(endpoint, input)
        waitedMs = 0
        return speech
      } catch (error) {
        // The table's pause stands in only when the service named none; a named pause of 0 is
        // kept. Past the end of the table the pause is undefined, but the next line throws before
        // it is used.
        const { isBusy, pauseMs = pausesMs[tries] } = error as { isBusy?: boolean; pauseMs?: number }
        if (!isBusy || tries >= pausesMs.length || waitedMs >= PATIENCE_MS) throw error
        waitedMs += pauseMs
        await delay(pauseMs)
      }
    }
  }

  async function synthesizeOne({ text, output }: TtsItem): Promise<void> {
    // The raw answer lies beside the output until it is decoded, and is removed whether or not
    // that succeeds.
    const received = `${output}.response`
    // Named in the failure when speechEndpoint throws and there is no address to show.
    let address = "未配置服务"
    try {
      address = speechEndpoint(baseUrl)
      await writeFile(received, await askPatiently(address, text))
      await decodeTtsAudio(received, output)
    } catch (error) {
      // Decoding may have failed halfway, and a partial file must not pass for a finished
      // sentence.
      await rm(output, { force: true })
      const isRefused = codeOf(error) === REFUSED.code
      const reason = isRefused ? messageOf(error) : sourceSentence("SPEECH_SERVICE_UNCLEAR")
      throw notSpoken("SPEECH_SERVICE_FAILED", error, { address, text, reason }, settings)
    } finally {
      await rm(received, { force: true })
    }
  }

  // The name of the key's variable is left out: another key for the same service, model, voice and
  // format leaves the identity as it is.
  const key = ["openai-speech", baseUrl, model, voice, format]
  return { name: "openai-speech", key, applyRate: true, synthesizeOne, synthesizeBatch: oneByOne(synthesizeOne) }
}
