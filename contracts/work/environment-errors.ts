// Failures of the user's machine, told apart from failures of the content. What they say is made of fixed names only:
// never a command, a path or a program's output.

import {
  engineOfVoice,
  engineSetting,
  isSpeechEngine,
  REVOICING_ENGINES,
  type SpeechEngineId,
  speechEngines,
} from "../workbench/speech-engines.ts"

export type Translate = (key: string, params?: Record<string, string | number>) => string

/** What provides each engine, as the list of installable items names it. */
export const VOICE_CAPABILITIES: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(speechEngines).map(([engine, { capabilityId }]) => [engine, capabilityId]),
)

const VOICE_NAMES: Record<SpeechEngineId, string> = {
  "mlx-qwen": "voiceQwen",
  "sherpa-kokoro": "voiceKokoro",
  system: "componentSystemVoice",
  "custom-command": "voiceCustomProgram",
  "openai-speech": "voiceCustomService",
}

// The first component whose pattern the error's text matches is named. `label` is how stored records name it.
const COMPONENTS = [
  { key: "componentProbe", label: "音视频检测", pattern: /ffprobe/i },
  { key: "componentMedia", label: "音视频处理", pattern: /ffmpeg/i },
  { key: "componentPdf", label: "PDF 文字抽取", pattern: /pdftotext/i },
  { key: "componentPythonVoice", label: "Python 配音", pattern: /python|venv-tts/i },
  { key: "componentSystemVoice", label: "系统语音", pattern: /\bsay\b|powershell/i },
]

type VoiceFailure = {
  code: "VOICE_ENGINE_UNAVAILABLE"
  engine: string
  capabilityId: string | undefined
  userMessage: string
  message: string
}

type ComponentFailure = {
  code: "LOCAL_COMPONENT_UNAVAILABLE"
  component: string
  userMessage: string
  message: string
}

type DiskFailure = { code: "DISK_FULL"; userMessage: string; message: string }

// The system's own words, in which a program like ffmpeg says it too. Node has no name for a quota that is used up.
const DISK_FULL =
  /\bENOSPC\b|\bEDQUOT\b|no space left on device|disk quota exceeded|unknown system error -(?:122|69)\b/i
/** Told by the same code: the system's limit of watched files. */
const WATCHERS = /\bwatch/i

type Failure = Record<string, unknown>

export function createEnvironmentErrors(t: Translate) {
  function voiceUnavailable(engine: string): VoiceFailure {
    const known = isSpeechEngine(engine) ? engine : undefined
    const name = t(`status.${known ? VOICE_NAMES[known] : "voiceSelected"}`)
    const userMessage = t("status.voiceUnavailable", { name })
    const capabilityId = known && speechEngines[known].capabilityId
    return { code: "VOICE_ENGINE_UNAVAILABLE", engine, capabilityId, userMessage, message: userMessage }
  }

  /** The failure in the reader's words, or null when the machine is not to blame. */
  function environmentFailure(error: unknown = {}): VoiceFailure | ComponentFailure | DiskFailure | null {
    const failure = recordOf(error)
    if (failure.code === "VOICE_ENGINE_UNAVAILABLE") return voiceUnavailable(textOf(failure.engine))

    const text = textOf(failure.error) || textOf(failure.message) || textOf(failure.userMessage)
    if (isDiskFull(failure, text)) {
      const userMessage = t("status.diskFull")
      return { code: "DISK_FULL", userMessage, message: userMessage }
    }
    if (!isStartFailure(failure, text) && failure.code !== "LOCAL_COMPONENT_UNAVAILABLE") return null

    const known =
      COMPONENTS.find(({ label }) => label === failure.component) ??
      COMPONENTS.find(({ key }) => t(`status.${key}`) === failure.component) ??
      COMPONENTS.find(({ pattern }) => pattern.test(text)) ??
      COMPONENTS.find(({ pattern }) => pattern.test(textOf(failure.syscall)))
    const component = t(`status.${known?.key ?? "componentRuntime"}`)
    const userMessage = t("status.localComponentUnavailable", { component })
    return { code: "LOCAL_COMPONENT_UNAVAILABLE", component, message: userMessage, userMessage }
  }

  return { voiceUnavailable, environmentFailure }
}

function isDiskFull({ code, syscall }: Failure, text: string) {
  if (code === "DISK_FULL") return true
  return DISK_FULL.test(`${textOf(code)} ${text}`) && !WATCHERS.test(textOf(syscall) || text)
}

function isStartFailure({ code, syscall }: Failure, text: string) {
  if (code === "ENOENT" || code === "EACCES") {
    if (/spawn/i.test(textOf(syscall) || text)) return true
  }
  return /spawn.*\b(?:ENOENT|EACCES)\b/is.test(text)
}

type Provider = { name?: string; id?: string; available?: boolean }
type Voice = { id?: string; name?: string; engine?: string; language?: string; locale?: string }

/** Settings that switch a work to a speech engine of this machine: one engine and one voice for the whole film. */
export function availableVoiceSettings(providers: Provider[], voices: Voice[], failedEngine?: string) {
  for (const engine of [...REVOICING_ENGINES, "mlx-qwen"] as const) {
    const available = providers.some(
      provider => (provider.name || provider.id) === engine && provider.available === true,
    )
    if (engine === failedEngine || !available) continue
    const own = voices.filter(voice => engineOfVoice(voice) === engine)
    const voice = own.find(({ language, locale }) => /^(?:zh|cmn)/i.test(language || locale || "")) ?? own[0]
    if (!voice) continue
    return { narration: true, voice: voice.id || voice.name, tts: { ...engineSetting(engine), fallback: false } }
  }
  return null
}

const VALIDATION_CODE =
  /^(?:DESCRIPTION_VALIDATION_FAILED|SCHEMA_INVALID|JSON_INVALID|JSON_TEXT_REQUIRED|STORYBOARD_REQUIRED|SCENE_CODE_INVALID|REVEAL_TOO_DENSE|DESCRIPTION_QUOTE_NOT_FOUND|CODE_.*)$/
const INFRASTRUCTURE_CODE =
  /^(?:(?:DOCUMENT_|DESCRIPTION_PROVIDER_|NETWORK_|HTTP_|LOCAL_|VOICE_|ECONN|ENET|EHOST).*|DESCRIPTION_SCHEMA_UNSUPPORTED|ETIMEDOUT|ENOTFOUND|ENOENT|EACCES|ENOSPC|DISK_FULL|EAI_AGAIN|ABORT_ERR|ERR_NETWORK|ERR_CANCELED)$/

/** Whether the content was refused, so that an agent may be asked to repair it, and nothing else went wrong. */
export function isStoryboardValidationFailure(error: unknown) {
  const codes: string[] = []
  const seen = new Set<unknown>([error])
  // It grows on the way: what a failure holds is looked at as well, once each.
  for (const value of seen) {
    const { code, errorCode, error: cause, errorDetail, errors, descriptionRepair } = recordOf(value)
    if (typeof code === "string") codes.push(code)
    if (typeof errorCode === "string") codes.push(errorCode)
    const inner = [cause, errorDetail, descriptionRepair, ...(Array.isArray(errors) ? errors : [])]
    for (const next of inner) seen.add(next)
  }
  return codes.some(code => VALIDATION_CODE.test(code)) && !codes.some(code => INFRASTRUCTURE_CODE.test(code))
}

function recordOf(value: unknown): Failure {
  return typeof value === "object" && value !== null ? (value as Failure) : {}
}

function textOf(value: unknown): string {
  if (value instanceof Error) return value.message
  return typeof value === "string" ? value : ""
}
