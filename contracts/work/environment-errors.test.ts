/*
 * Checks how failures of the machine are recognised and worded, which voice replaces a failed one,
 * and which storyboard errors count as refused content. The wording functions are built twice,
 * over the real Chinese and English locale texts, so that a failure worded for one reader can be
 * handed to the other. Most tests run a table of error shapes through one function.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import english from "../../web/locales/en/status.json"
import chinese from "../../web/locales/zh-CN/status.json"
import {
  availableVoiceSettings,
  createEnvironmentErrors,
  isStoryboardValidationFailure,
  type Translate,
} from "./environment-errors.ts"

/**
 * Cuts off "status." and looks up the rest; a text that is missing comes back as its key. Each
 * placeholder is replaced once only.
 */
const translator =
  (texts: Record<string, unknown>): Translate =>
  (key, params = {}) =>
    Object.entries(params).reduce(
      (text, [name, value]) => text.replace(`{${name}}`, String(value)),
      String(texts[key.slice("status.".length)] ?? key),
    )
const { environmentFailure, voiceUnavailable } = createEnvironmentErrors(translator(chinese))
const inEnglish = createEnvironmentErrors(translator(english))

test("programs that could not start are named in fixed words", () => {
  // Opening a file is no failed start, even when the file is called ffmpeg.log. Where ffprobe and
  // ffmpeg both occur, the probe wins because it is listed first; "essay" does not count as say,
  // so the general name is used; a component already given beats the program in the message.
  const cases: [error: object, component: string | undefined][] = [
    [
      Object.assign(new Error("spawn /opt/x/ffprobe ENOENT"), { code: "ENOENT", syscall: "spawn /opt/x/ffprobe" }),
      "音视频检测",
    ],
    [{ code: "ENOENT", syscall: "open", message: "ENOENT: no such file, open 'ffmpeg.log'" }, undefined],
    [{ message: "配音失败：spawn python3 EACCES" }, "Python 配音"],
    [{ error: "spawnSync ffmpeg ENOENT (after ffprobe)" }, "音视频检测"],
    [{ error: "spawn say ENOENT" }, "系统语音"],
    [{ error: "spawn essay ENOENT" }, "运行环境"],
    [{ code: "LOCAL_COMPONENT_UNAVAILABLE", component: "音视频处理", message: "spawn pdftotext ENOENT" }, "音视频处理"],
    [{ message: "分镜格式不正确" }, undefined],
  ]
  for (const [error, component] of cases) {
    const failure = environmentFailure(error)
    // An expected undefined stays undefined through the &&, which matches the missing code of a
    // null result.
    assert.equal(failure?.code, component && "LOCAL_COMPONENT_UNAVAILABLE")
    assert.equal(failure && "component" in failure ? failure.component : undefined, component)
    assert.doesNotMatch(failure?.message ?? "", /spawn|\/opt/)
  }
  assert.equal(environmentFailure(), null)
  assert.equal(environmentFailure(null), null)
})

test("a full disk is told as one, whoever says it", () => {
  const full = { code: "DISK_FULL", userMessage: chinese.diskFull, message: chinese.diskFull }
  // A used-up quota may show only as error -122, and ffmpeg reports a full disk in plain words
  // without a code. The limit of file watchers also carries ENOSPC but must not be taken for a
  // full disk.
  const cases: [error: object, isFull: boolean][] = [
    [Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC", syscall: "write" }), true],
    [{ message: "Unknown system error -122: Unknown system error -122, write" }, true],
    [{ message: "ffmpeg 执行失败 (228)：av_interleaved_write_frame(): No space left on device" }, true],
    [{ code: "ENOSPC", message: "ENOSPC: System limit for number of file watchers reached, watch '/a'" }, false],
    [{ code: "EACCES", message: "EACCES: permission denied, open 'a'" }, false],
  ]
  for (const [error, isFull] of cases) assert.deepEqual(environmentFailure(error), isFull ? full : null)
  // The code DISK_FULL alone decides here, so the Chinese record comes out in English.
  assert.equal(inEnglish.environmentFailure(full)?.message, english.diskFull)
})

test("a stored failure is worded anew for its reader", () => {
  const stored = environmentFailure({ code: "LOCAL_COMPONENT_UNAVAILABLE", component: "PDF 文字抽取" })
  const read = inEnglish.environmentFailure(stored)
  assert.equal(read && "component" in read && read.component, english.componentPdf)
  // The component now bears its English name, which is no stored label, so it has to be found
  // through the reader's own translation.
  assert.deepEqual(inEnglish.environmentFailure(read), read)

  const voice = voiceUnavailable("sherpa-kokoro")
  assert.deepEqual([voice.capabilityId, voice.message.includes(chinese.voiceKokoro)], ["kokoro-voice", true])
  assert.deepEqual(inEnglish.environmentFailure(voice), inEnglish.voiceUnavailable("sherpa-kokoro"))
  // Plain objects inherit a property called constructor, so an unchecked lookup by engine name
  // would find something here.
  assert.equal(voiceUnavailable("constructor").capabilityId, undefined)
  assert.match(voiceUnavailable("constructor").message, new RegExp(chinese.voiceSelected))
})

test("another voice of this machine steps in", () => {
  const providers = [
    { name: "sherpa-kokoro", available: true },
    { id: "system", available: true },
    { name: "mlx-qwen", available: false },
  ]
  const voices = [
    { id: "Samantha", engine: "system", language: "en-US" },
    { name: "Tingting", engine: "system", locale: "ZH-CN" },
    { id: "serena" },
    { id: "af_heart", engine: "sherpa-kokoro", language: "en" },
  ]
  // Kokoro has no Chinese voice in this list, so its first voice is taken although it is English.
  assert.deepEqual(availableVoiceSettings(providers, voices), {
    narration: true,
    voice: "af_heart",
    tts: { provider: "sherpa-kokoro", fallback: false },
  })
  // With Kokoro failed, the system engine is next. Tingting beats the earlier Samantha because
  // "ZH-CN" matches in any case, and her name serves as she has no id.
  assert.deepEqual(availableVoiceSettings(providers, voices, "sherpa-kokoro"), {
    narration: true,
    voice: "Tingting",
    tts: { engine: "system", fallback: false },
  })
  assert.equal(availableVoiceSettings([{ name: "mlx-qwen", available: true }], voices, "mlx-qwen"), null)
})

test("only refused content is offered for repair", () => {
  const looped: { code: string; error?: unknown } = { code: "SCHEMA_INVALID" }
  // A failure that holds itself must not keep the search running; each value is visited once.
  looped.error = looped
  // One content code at any depth is enough, unless a code such as ETIMEDOUT turns up beside it.
  // Plain text among the errors adds no code.
  const cases: [error: unknown, repairable: boolean][] = [
    [looped, true],
    [{ errors: [{ code: "CODE_IMPORT_FORBIDDEN" }, "text"] }, true],
    [{ descriptionRepair: { errors: [{ errorCode: "REVEAL_TOO_DENSE" }] } }, true],
    [{ code: "SCHEMA_INVALID", errorDetail: { code: "ETIMEDOUT" } }, false],
    [{ code: "JSON_INVALID", error: { code: "DESCRIPTION_PROVIDER_FAILED" } }, false],
    [{ code: "TASK_INTERRUPTED" }, false],
    [{}, false],
    [null, false],
  ]
  for (const [error, repairable] of cases) assert.equal(isStoryboardValidationFailure(error), repairable)
})
