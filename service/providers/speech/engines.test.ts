/*
 * Runs the speech providers against local substitutes: HTTP servers on this machine, shell
 * scripts, programs named say and powershell.exe put first on the PATH, and a Kokoro runtime
 * handed in by the test. Most checks go through one helper, which voices a sentence into a fresh
 * folder, looks at what is left there and returns the length in seconds. The tests share one root
 * folder and process.env, so the environment is set before the first test and a changed PATH is
 * put back. ffmpeg has to be installed, as it makes the tones.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { once } from "node:events"
import { existsSync, mkdtempSync, readdirSync, readFileSync } from "node:fs"
import { createServer, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import { startSpeechServer } from "../../../tools/speech-server.ts"
import { listSystemVoices } from "../../narration/voice-list.ts"
import { speechSamples } from "../../narration/wav.ts"
import { createCustomCommandProvider } from "./custom-command.ts"
import { commandTts, speechFolder, tone, writeProgram } from "./engines.fixture.ts"
import { linuxPassages } from "./linux-voice.ts"
import { createOpenaiSpeechProvider, speechEndpoint } from "./openai-speech.ts"
import { createSherpaKokoroProvider, type KokoroRuntime } from "./sherpa-kokoro.ts"
import { createSystemTtsProvider } from "./system.ts"
import type { TtsProvider } from "./types.ts"

/**
 * This has to run before a provider is used, because it points the workspace, data and venv
 * variables into the temporary folder. It also registers the folder's removal.
 */
const root = speechFolder()
const KEY = "sk-0123456789abcdef"
process.env.TEST_SPEECH_KEY = KEY
/**
 * Settings carry the name of the variable, not the key itself, so a test can choose a wrong or
 * missing key by naming another variable.
 */
const service = (baseUrl: string, format: "wav" | "mp3" = "wav", keyEnv = "TEST_SPEECH_KEY") => ({
  tts: { openaiSpeech: { baseUrl, model: "m", voice: "v", format, keyEnv } },
})

/** The seconds of the speech. Nothing but the speech is left, and nothing at all after a failure. */
async function spoken(provider: Pick<TtsProvider, "synthesizeOne">, text = "Hello there."): Promise<number> {
  // A folder for each call lets the listing below show what this one sentence left behind, even
  // when two calls run at once.
  const folder = mkdtempSync(join(root, "out-"))
  const output = join(folder, "a.wav")
  // The error is thrown again after the check, so that the caller's assert.rejects still sees the
  // provider's own message.
  await provider.synthesizeOne({ text, output }).catch(error => {
    assert.deepEqual(readdirSync(folder), [])
    throw error
  })
  assert.deepEqual(readdirSync(folder), ["a.wav"])
  // Samples are counted at 48000 a second: 24000 of them make 0.5.
  return (await speechSamples(output)) / 48000
}

test("a service's address becomes its endpoint", () => {
  // A bare host gets /v1, a trailing slash is dropped, and an address that already ends in the
  // endpoint's path doesn't get it twice.
  const paths = { "": "/v1", "/api/": "/api", "/x/audio/speech/": "/x" }
  for (const [given, path] of Object.entries(paths)) {
    assert.equal(speechEndpoint(`https://a.test${given}`), `https://a.test${path}/audio/speech`)
  }
  // In turn: a query, a user name, a scheme other than HTTP, and no address at all.
  for (const bad of ["https://a.test/?k=1", "https://me@a.test", "ftp://a.test", "a"]) {
    assert.throws(() => speechEndpoint(bad), /不含凭证/)
  }
})

test("a service speaks for those who have its key", async t => {
  const server = await startSpeechServer({ key: KEY })
  t.after(server.close)
  assert.ok((await spoken(createOpenaiSpeechProvider(service(server.baseUrl, "mp3")))) > 0.5)
  // HOME is set but doesn't hold the key, so the server answers 401. UNSET has no value, and the
  // message names the variable instead.
  await assert.rejects(spoken(createOpenaiSpeechProvider(service(server.baseUrl, "wav", "HOME"))), /：HTTP 401$/)
  await assert.rejects(
    spoken(createOpenaiSpeechProvider(service(server.baseUrl, "wav", "UNSET"))),
    /变量 UNSET 未设置$/,
  )
})

test("a service that fails gives a reason without its answer or the key", async t => {
  // ffmpeg can't go back in a pipe to fill in the sizes, so the header of this WAV doesn't give
  // its true length. At 44100 samples of two bytes a second it has about 89,000 bytes, so the
  // 40,000 sent below are less than half.
  const streamed = execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", "sine=d=1.01", "-f", "wav", "-"])
  // One server serves the whole test; each case puts its own behaviour here before it asks.
  let answer: (response: ServerResponse) => unknown
  const server = createServer((_, response) => answer(response)).listen(0, "127.0.0.1")
  await once(server, "listening")
  // The case that times out leaves its response unfinished, and close alone would wait for such a
  // connection.
  t.after(() => server.close().closeAllConnections())
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const unclear = "请求失败或返回的音频无法解码"
  // Three of the answers contain the key, one of them with status 200. The redirect must fail
  // without being followed, the fifth case breaks the connection halfway, and the sixth never ends
  // its answer, so that the limit of 200 ms decides.
  const cases: [typeof answer, string, number?][] = [
    [response => response.writeHead(429).end(KEY), "HTTP 429"],
    [response => response.writeHead(500).end(KEY), "HTTP 500"],
    [response => response.writeHead(307, { Location: "/elsewhere" }).end(), unclear],
    [response => response.end(`{"error":"${KEY}"}`), unclear],
    [response => response.write(streamed.subarray(0, 40_000), () => response.destroy()), unclear],
    [response => response.write(streamed.subarray(0, 40_000)), "请求超时（200ms）", 200],
  ]
  for (const [given, reason, timeoutMs] of cases) {
    answer = given
    const message = `openai-speech 发给 ${address}/v1/audio/speech；句子「Say [REDACTED].」：${reason}`
    // An empty list of pauses leaves no further tries, so the first 429 is reported at once.
    const provider = createOpenaiSpeechProvider(service(address), { timeoutMs, pausesMs: [] })
    await assert.rejects(spoken(provider, `Say ${KEY}.`), error => {
      assert.equal((error as Error).message, message)
      // What is kept for the reader's own sentence, too.
      assert.doesNotMatch(JSON.stringify(error), new RegExp(KEY))
      return true
    })
  }
  answer = response => response.end(streamed)
  assert.equal(await spoken(createOpenaiSpeechProvider(service(address))), 1.01, "a WAV of unknown length is whole")

  // Three refusals come before the audio. The first asks for one second, the second names no time,
  // so the pause of 100 ms applies, and the third gives a date long past. If the header were
  // ignored, the two pauses of 60,000 ms would show.
  const busy = [{ "Retry-After": "1" }, {}, { "Retry-After": new Date(0).toUTCString() }]
  const askedAt: number[] = []
  answer = response => {
    // push returns the new length, so minus one it is the index of this request. The fourth finds
    // no headers and gets the audio.
    const headers = busy[askedAt.push(Date.now()) - 1]
    return headers ? response.writeHead(429, headers).end() : response.end(streamed)
  }
  const patient = createOpenaiSpeechProvider(service(address), { pausesMs: [60_000, 100, 60_000] })
  assert.equal(await spoken(patient), 1.01, "a service that is busy is asked again when it says")
  assert.ok(askedAt.length === 4 && askedAt[1] - askedAt[0] >= 1000, `${askedAt}`)
})

test("a command that fails says how", async () => {
  // The truncated file has a valid beginning but lacks most of its samples. A command killed by a
  // signal has no exit status, hence null. In the last case 495 zeros leave room for five
  // characters of "[REDACTED]" within the 500 that are shown.
  const cases = {
    "exit 0": "命令未生成输出音频文件",
    'echo rubbish > "$1"': "输出文件没有可解码的音频",
    [`${tone(1)}; truncate -s 30001 "$1"`]: "输出文件没有可解码的音频",
    "kill -9 $$": "命令退出 null：",
    "printf %0495d 0 >&2; echo $TEST_SPEECH_KEY >&2; exit 3": `命令退出 3：${"0".repeat(495)}[REDA`,
  }
  for (const [script, reason] of Object.entries(cases)) {
    // The service's settings are merged in so that the settings given to redaction name the key's
    // variable.
    const provider = createCustomCommandProvider({ tts: { ...service("").tts, ...commandTts(script) } })
    await assert.rejects(spoken(provider, "你好"), { message: `custom-command 句子「你好」：${reason}` })
  }
})

test("a command that hangs ends with all that it has started", { timeout: 30_000 }, async () => {
  const pidFile = join(root, "pid")
  // $1 is the output and $2 the file for the process id. The sleep is a child of the shell, so
  // killing the shell alone would leave it running.
  const tts = commandTts('sleep 300 & echo $! > "$2"; wait', { more: [pidFile], timeoutMs: 1000 })
  await assert.rejects(spoken(createCustomCommandProvider({ tts })), /命令超时（1000ms）$/)
  const pid = readFileSync(pidFile, "utf8").trim()
  // Polls until ps prints nothing or a state beginning with Z, a process that has ended but hasn't
  // been collected. ps fails for an unknown id, hence "|| true".
  while (/^[^Z]/.test(execFileSync("sh", ["-c", `ps -o stat= -p ${pid} || true`], { encoding: "utf8" })))
    await delay(20)
})

test("a sentence reaches a command as text, whatever it says", async () => {
  const heard = join(root, "heard")
  // The script sees the output as $1, the record file as $2, the sentence as $3 and "ann@245" as
  // $4.
  const tts = commandTts(`printf '%s|' "$3" "$4" > "$2"; ${tone(0.5)}`, { more: [heard, "{text}", "{voice}@{rate}"] })
  const provider = createCustomCommandProvider({ tts, voice: "ann", speechRate: 245 })
  assert.equal(await spoken(provider, "--out {out} $& `id`"), 0.5)
  // The space in front keeps "--out" from being read as an option. The sentence's own "{out}" and
  // "$&" arrive unchanged.
  assert.equal(readFileSync(heard, "utf8"), " --out {out} $& `id`|ann@245|")
  assert.equal(provider.applyRate, false)

  // Somebody else's film, spoken by a user who has written a line for a shell.
  const ran = join(root, "ran")
  // The sentence has both kinds of quotes, a command substitution and a backslash at its end. If
  // the shell took any of it as code, the file at ran could appear.
  const attack = `"; touch "${ran}"; ' $(touch "${ran}") \\`
  // The placeholder stands bare, in double quotes behind an escaped quote, and in single quotes,
  // while the voice follows an apostrophe inside double quotes. Each place needs its own quoting
  // to give the same text.
  const quoted = `printf '%s|' {text} "a\\"{text}" 'b{text}' "it's {voice}" > "${heard}"; ${tone(0.5).replace("$1", "{out}")}`
  const customCommand = { command: ["/bin/sh", "-ec", quoted], input: "arg" as const, timeoutMs: 60_000 }
  const line = createCustomCommandProvider({ tts: { engine: "custom-command", customCommand }, voice: "`id`" })
  assert.equal(await spoken(line, attack), 0.5)
  assert.equal(readFileSync(heard, "utf8"), `${attack}|a"${attack}|b${attack}|it's \`id\`|`)
  assert.equal(existsSync(ran), false)
})

test("the voices of macOS and Windows get their values as values", async t => {
  const [bin, log, { PATH }] = [join(root, "bin"), join(root, "log"), process.env]
  process.env.PATH = `${bin}:${PATH}`
  t.after(() => Object.assign(process.env, { PATH }))
  // The fourth argument is the file that holds the sentence and the sixth is the output; after
  // shift 5 the output is $1, where tone expects it.
  writeProgram(join(bin, "say"), `#!/bin/sh\necho "$1 $2 $(cat "$4") $7" > "${log}"; shift 5; ${tone(0.5)}`)
  assert.equal(await spoken(createSystemTtsProvider({ voice: "", speechRate: 245 }, { platform: "darwin" })), 0.5)
  assert.equal(readFileSync(log, "utf8"), "-r 245 Hello there. --file-format=WAVE\n")

  const record = `printf '%s\\n' "$PXN_SPEECH_VOICE" "$#" "$*" > "${log}"`
  // Voice and output arrive in environment variables. set makes the output $1 for tone, after the
  // original arguments have been recorded.
  writeProgram(join(bin, "powershell.exe"), `#!/bin/sh\n${record}; set -- "$PXN_SPEECH_OUTPUT"; ${tone(0.5)}`)
  assert.equal(await spoken(createSystemTtsProvider({ voice: "x; calc" }, { platform: "win32" })), 0.5)
  const [voice, count, args] = readFileSync(log, "utf8").split("\n")
  assert.deepEqual([voice, count, /calc|a\.txt/.test(args)], ["x; calc", "3", false])
  await assert.rejects(spoken(createSystemTtsProvider({}, { platform: "aix" })), /系统配音尚不支持 aix/)
})

test("on Linux each language has its speaker, at the speech rate", { skip: process.platform !== "linux" }, async () => {
  // Digits, spaces and punctuation stay with the letter before them, and an opening quote goes
  // with the first letter. "19" is therefore read in English and "3" in Chinese.
  const cases: Record<string, string[]> = {
    "“用 React 19 画 3 帧。”": ["zh “用 ", "en React 19 ", "zh 画 3 帧。”"],
    "角α等于30度。": ["zh 角α等于30度。"],
    "В 2024 году Google это знал.": ["ru В 2024 году ", "en Google ", "ru это знал."],
    "Київ — столиця.": ["uk Київ — столиця."],
    "يأتي المد في الليل.": ["ar يأتي المد في الليل."],
    "これはテストです。": ["ja これはテストです。"],
  }
  // English is spoken by rms where flite is installed and by en-us otherwise; both count as "en"
  // here.
  const languages: Record<string, string> = { "cmn-latn-pinyin": "zh", rms: "en", "en-us": "en" }
  for (const [text, expected] of Object.entries(cases)) {
    const passages = linuxPassages(text, "Tingting").map(one => `${languages[one.voice] ?? one.voice} ${one.text}`)
    assert.deepEqual(passages, expected)
  }
  for (const text of ["It’s the tide that turns the wheel.", "潮水一天涨落两次。", "Прилив приходит ночью и днём."]) {
    const at = (speechRate: number) => spoken(createSystemTtsProvider({ voice: "Vivian", speechRate }), text)
    const [slow, normal] = await Promise.all([at(140), at(220)])
    // From 220 to 140 the speech should take about 1.57 times as long; 1.3 leaves room for pauses
    // that don't stretch evenly.
    assert.ok(normal > 1 && normal < 4 && slow > normal * 1.3, `${text} ${normal} ${slow}`)
  }
  const names = (await listSystemVoices()).map(({ name }) => name)
  assert.deepEqual([names.slice(0, 2), names.includes("de")], [["Tingting", "Samantha"], true])
  assert.ok(await spoken(createSystemTtsProvider({ voice: "de" }), "Guten Tag."))
})

test("Kokoro loads once, tries again after a failure, and misses its model", async () => {
  // The cast to string keeps TypeScript from looking for the types of this module. Its writeWave
  // is the real one, so real files are written.
  const { writeWave } = (await import("sherpa-onnx-node" as string)).default
  const speakers: number[] = []
  const generateAsync = async ({ sid, text }: any) => {
    speakers.push(sid)
    return { sampleRate: 48000, samples: new Float32Array(24000).fill(text === "NaN" ? Number.NaN : 0.1) }
  }
  let [loads, installed] = [0, true]
  // Only the first load fails. The two sentences that follow together must share a second load, so
  // the count ends at 2, not 3.
  const loadRuntime = async (): Promise<KokoroRuntime> => {
    if (++loads === 1) throw new Error("busy")
    return { OfflineTts: { createAsync: async () => ({ generateAsync }) }, writeWave }
  }
  const kokoro = createSherpaKokoroProvider({ voice: "Tingting" }, { loadRuntime, isInstalled: async () => installed })
  await assert.rejects(spoken(kokoro), /busy/)
  assert.deepEqual(await Promise.all([spoken(kokoro), spoken(kokoro)]), [0.5, 0.5])
  assert.deepEqual([loads, speakers], [2, [59, 59]])
  await assert.rejects(spoken(kokoro, "NaN"), /没有产生有效音频/)
  await assert.rejects(kokoro.synthesizeOne({ text: "a", output: "", voice: "kokoro_x" }), /找不到音色：kokoro_x/)
  // The runtime is loaded by now, so this shows that the model is looked for again at a later
  // sentence.
  installed = false
  await assert.rejects(spoken(kokoro), { code: "MODEL_NOT_DOWNLOADED" })
})
