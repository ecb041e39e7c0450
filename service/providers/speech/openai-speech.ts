// A speech service of the user's choice. This is where narration can leave the machine.
import { rm, writeFile } from "node:fs/promises"
import { ttsSettingsSchema } from "../../../contracts/settings.ts"
import { messageOf } from "../../base/common.ts"
import { codeOf, failure } from "../../base/messages/failure.ts"
import { decodeTtsAudio, oneByOne, redactTtsError } from "./tts-audio.ts"
import type { SpeechSettings, TtsItem, TtsProvider } from "./types.ts"

type Service = Partial<NonNullable<NonNullable<SpeechSettings["tts"]>["openaiSpeech"]>>

export function speechEndpoint(baseUrl: string | undefined): string {
  const url = baseUrl && URL.canParse(baseUrl) ? new URL(baseUrl) : undefined
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password || url.search || url.hash) {
    throw new Error("配音服务地址必须是不含凭证和查询参数的 http 或 https 网址")
  }
  const path = url.pathname.replace(/\/+$/, "")
  return url.origin + (path.endsWith("/audio/speech") ? path : `${path || "/v1"}/audio/speech`)
}

/** What can be said of a service without asking it. */
export function inspectSpeechService({ tts }: SpeechSettings, env: NodeJS.ProcessEnv = process.env) {
  const openaiSpeech = tts?.openaiSpeech
  const isValid = ttsSettingsSchema.safeParse({ engine: "openai-speech", openaiSpeech }).success
  const keyEnv = openaiSpeech?.keyEnv
  return { isValid, requiresKey: Boolean(keyEnv), isReady: isValid && (!keyEnv || Boolean(env[keyEnv])) }
}

/** Only our own words are passed on: those of the network, the service or the decoder can repeat the request. */
const refusal = (message: string) => failure(message, { code: "SPEECH_REFUSED" })

export function createOpenaiSpeechProvider(
  settings: SpeechSettings,
  { fetchImpl = fetch, timeoutMs = 120_000 } = {},
): TtsProvider {
  const service: Service = settings.tts?.openaiSpeech ?? {}
  const { baseUrl, model, voice, format, keyEnv } = service

  async function ask(endpoint: string, input: string): Promise<Buffer> {
    if (!model || !voice || (format !== "wav" && format !== "mp3")) throw refusal("需要配置 model、voice 和 format")
    const key = keyEnv && process.env[keyEnv]
    if (keyEnv && !key) throw refusal(`环境变量 ${keyEnv} 未设置`)
    const limit = new AbortController()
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
      await answer.body?.cancel().catch(() => {})
      throw refusal(`HTTP ${answer.status}`)
    } catch (error) {
      throw limit.signal.aborted ? refusal(`请求超时（${timeoutMs}ms）`) : error
    } finally {
      clearTimeout(timer)
    }
  }

  async function synthesizeOne({ text, output }: TtsItem): Promise<void> {
    const received = `${output}.response`
    let destination = "未配置服务"
    try {
      destination = speechEndpoint(baseUrl)
      await writeFile(received, await ask(destination, text))
      await decodeTtsAudio(received, output)
    } catch (error) {
      await rm(output, { force: true })
      const reason = codeOf(error) === "SPEECH_REFUSED" ? messageOf(error) : "请求失败或返回的音频无法解码"
      throw new Error(redactTtsError(`openai-speech 发给 ${destination}；句子「${text}」：${reason}`, settings))
    } finally {
      await rm(received, { force: true })
    }
  }

  const key = ["openai-speech", baseUrl, model, voice, format]
  return { name: "openai-speech", key, applyRate: true, synthesizeOne, synthesizeBatch: oneByOne(synthesizeOne) }
}
