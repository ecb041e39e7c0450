// Which engines could speak. Nothing is voiced for this, and no service is asked.
import type { BooleanCapabilityKey } from "../../../contracts/channel.ts"
import { errorSaying } from "../../../contracts/failure.ts"
import { ttsSettingsSchema } from "../../../contracts/workbench/settings.ts"
import {
  editionHasEngine,
  isSpeechEngine,
  type SpeechEngineId,
  speechEngineIds,
  speechEngines,
} from "../../../contracts/workbench/speech-engines.ts"
import { can, channelCopy } from "../../base/channel.ts"
import { isExecutable } from "../../base/disk/is-file.ts"
import { engineUnavailable, environmentFailure } from "../../base/messages/environment-errors.ts"
import { commandAvailable } from "../../base/processes/find-command.ts"
import { inspectOptionalCapabilities } from "../../models/optional-capabilities.ts"
import { type ModelStatus, modelStatus } from "../../models/store.ts"
import { mlxVoiceReady, ttsPython } from "../../models/voice-environment.ts"
import { LINUX_SPEECH_PROGRAM } from "./linux-voice.ts"
import { inspectSpeechService, speechEndpoint } from "./openai-speech.ts"
import { resolveTtsSelection, selectedEngine, thisHardware } from "./selection.ts"
import type { VoiceCatalog } from "./sentence-voice.ts"
import type { SpeechSettings, TtsSelection } from "./types.ts"

type EngineEntry = {
  name: string
  available: boolean
  location: "本机" | "云端"
  requiresKey: boolean
  /** What the edition lacks for it. */
  capability?: BooleanCapabilityKey
  reason?: string
  hint?: string
  /**
   * Tells what the finding rests on: settings alone for openai-speech, the model's files for
   * sherpa-kokoro. The other engines leave it out.
   */
  checked?: "configuration-only" | "model-files-only"
  model?: ModelStatus
}
/** Without a location it is on this machine and needs no key. */
type Finding = Omit<EngineEntry, "name" | "location" | "requiresKey"> & Partial<EngineEntry>
/**
 * current is the engine that the selection arrives at, which may be one that its own entry calls
 * unavailable.
 */
type SpeechInspection = { current: string; providers: EngineEntry[] }

type Answer = boolean | Promise<boolean>
/**
 * What the inspection asks of the machine. A caller can replace each probe, and as the answers are
 * awaited, a plain value does as well as a promise.
 */
type Probes = ReturnType<typeof thisHardware> & {
  hasCommand(name: string): Answer
  isExecutable(file: string): Answer
  qwenReady(): Answer
  kokoroStatus(): ModelStatus | Promise<ModelStatus>
}

const LOCAL = { location: "本机", requiresKey: false } as const

/** What the edition says of an engine that it doesn't have. */
function forbidden(engine: SpeechEngineId) {
  // An engine without needs is never refused here. The result is then undefined, which tells the
  // caller to go on with its own checks.
  const { needs } = speechEngines[engine]
  if (needs && !editionHasEngine(engine, can)) return { available: false, capability: needs, ...channelCopy(needs) }
}

export async function inspectTtsProviders(
  settings: SpeechSettings,
  catalog: VoiceCatalog | null,
  given: Partial<Probes> = {},
): Promise<SpeechInspection> {
  // The given probes come last and win one by one. A probe to be kept must be left out, since a
  // key that is present with undefined would overwrite the default.
  const probes: Probes = {
    ...thisHardware(),
    hasCommand: commandAvailable,
    isExecutable,
    qwenReady: mlxVoiceReady,
    kokoroStatus: () => modelStatus("kokoro"),
    ...given,
  }
  // The Record type makes the compiler ask for a finding for each engine id, so a new engine can't
  // be forgotten here.
  const found: Record<SpeechEngineId, Finding> = {
    "mlx-qwen": await inspectQwen(catalog, probes),
    "sherpa-kokoro": inspectKokoro(await probes.kokoroStatus()),
    system: await inspectSystem(probes),
    "custom-command": await inspectCommand(settings, probes),
    "openai-speech": inspectService(settings),
  }
  // The selection gets the findings just made for the two model engines, so that it and the list
  // agree on what is installed.
  const installed = { "mlx-qwen": found["mlx-qwen"].available, "sherpa-kokoro": found["sherpa-kokoro"].available }
  // LOCAL is spread before the finding, so openai-speech can replace the location and the need for
  // a key. The order of speechEngineIds is the order of the list.
  return {
    current: selectedEngine(settings, catalog, { ...probes, installed }),
    providers: speechEngineIds.map(name => ({ name, ...LOCAL, ...found[name] })),
  }
}

async function inspectQwen(catalog: VoiceCatalog | null, { platform, arch, isExecutable, qwenReady }: Probes) {
  const refused = forbidden("mlx-qwen")
  if (refused) return refused
  // Without a catalog the engine is unavailable even on fitting hardware. The file and the
  // environment are looked at only if all three conditions hold.
  const fits = platform === "darwin" && arch === "arm64" && Boolean(catalog)
  return { available: fits && (await isExecutable(ttsPython())) && (await qwenReady()) }
}

function inspectKokoro(model: ModelStatus) {
  // Both outcomes carry a reason, since files that are present don't prove that the engine can
  // speak.
  const reason = model.installed
    ? "模型已安装，实际配音效果请试听确认"
    : "配音模型尚未下载；请在“可选能力”中下载 Kokoro，或改用系统语音"
  return { available: model.installed, checked: "model-files-only" as const, model, reason }
}

async function inspectSystem({ platform, hasCommand }: Probes) {
  // On Windows the answer is false even when PowerShell is found; the search only changes the
  // wording of the reason.
  if (platform === "win32") {
    const found = (await hasCommand("powershell.exe")) ? "PowerShell 已找到" : "PowerShell 未找到"
    return { available: false, reason: `Windows System.Speech 骨架未验证（${found}）` }
  }
  // A platform outside this table gives undefined and is unavailable without a search for a
  // command.
  const program = { darwin: "say", linux: LINUX_SPEECH_PROGRAM }[platform]
  return { available: program !== undefined && can("systemTts") && (await hasCommand(program)) }
}

function inspectService(settings: SpeechSettings): Finding {
  const { isValid, isReady, requiresKey } = inspectSpeechService(settings)
  // speechEndpoint throws on an address it doesn't accept, so it is called only for a valid one.
  // Otherwise the host is empty, which counts as the cloud below. URL keeps the brackets of an
  // IPv6 host, hence "[::1]" in the list.
  const host = isValid ? new URL(speechEndpoint(settings.tts?.openaiSpeech?.baseUrl)).hostname : ""
  return {
    available: isReady,
    location: ["localhost", "127.0.0.1", "[::1]"].includes(host) ? "本机" : "云端",
    requiresKey,
    checked: "configuration-only",
    reason: isReady ? "配置完整，未发送请求" : "配置不完整或指定的 Key 环境变量未设置",
  }
}

async function inspectCommand({ tts }: SpeechSettings, { hasCommand }: Probes) {
  const refused = forbidden("custom-command")
  if (refused) return refused
  // The engine is filled in here, so the command is judged even while another engine is selected.
  // safeParse leaves data undefined for bad settings instead of throwing.
  const { data } = ttsSettingsSchema.safeParse({ engine: "custom-command", customCommand: tts?.customCommand })
  // Only the program is looked up: for ["sh", "-c", "..."] that is sh, and nothing is learned
  // about the script.
  const available = data?.customCommand !== undefined && (await hasCommand(data.customCommand.command[0]))
  return { available, reason: available ? "命令可执行，尚未试配音" : "配置不完整或命令不可执行" }
}

type Gate = {
  inspect?: (settings: SpeechSettings, catalog: VoiceCatalog | null) => Promise<SpeechInspection>
  optional?: () => Promise<{ id: string; status: string }[]>
}

/** An engine that is not ready is refused before the first sentence, not replaced behind the user's back. */
export async function assertTtsAvailable(
  settings: SpeechSettings,
  catalog: VoiceCatalog | null,
  { inspect = inspectTtsProviders, optional = inspectOptionalCapabilities }: Gate = {},
): Promise<TtsSelection> {
  // The selection comes first because it can bring settings of its own, and those are the ones
  // inspected.
  const selection = resolveTtsSelection(settings, catalog)
  const { engine } = selection
  const { providers } = await inspect(selection.settings, catalog)
  // An engine outside the table has no speaker, so it skips the model check and is left to the
  // search among the providers.
  const { speaker, capabilityId } = isSpeechEngine(engine) ? speechEngines[engine] : {}
  // The optional capabilities are read only for an engine whose speaker is a model; for the others
  // the first half already decides.
  const isInstalled =
    speaker !== "model" || (await optional()).some(({ id, status }) => id === capabilityId && status === "installed")
  // Both have to hold: an installed capability and an entry of the same name that is available. An
  // engine missing from the list is refused like one that isn't ready.
  if (!isInstalled || !providers.some(({ name, available }) => name === engine && available)) {
    throw engineUnavailable(engine)
  }
  return selection
}

/** Throws when the machine is to blame: that never disappears behind another voice. */
export function ttsFallbackAllowed(error: unknown, { tts }: SpeechSettings, engine: string): boolean {
  const found = environmentFailure(error)
  // The new error takes over the fields of the environment failure and keeps the original as its
  // cause.
  if (found) throw errorSaying(found.userMessage, { ...found, cause: error })
  // Only an explicit false turns the fallback off; a missing setting allows it. The system voice
  // has no fallback, whatever the setting.
  return tts?.fallback !== false && engine !== "system"
}
