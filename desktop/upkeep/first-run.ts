// The first run: how storyboards are drafted, which voice speaks, and that the user knows what then leaves the machine.

import type { ChannelCapabilities } from "../../contracts/channel.ts"
import { codeOf } from "../../contracts/failure.ts"
import type { Fields } from "../../contracts/values.ts"
import { capabilitiesFor } from "../../service/base/channel.ts"
import { run } from "../../service/base/common.ts"
import { type RouteResult, refuse } from "../../service/base/messages/route-results.ts"
import type { DownloadOptions, ModelStatus } from "../../service/models/store.ts"
import { listSystemVoices } from "../../service/narration/voice-list.ts"
import { ensureDesktopLocale, t } from "../i18n.ts"
import { type BridgeInput, failedAnswer } from "../pages/job-bridge.ts"
import {
  type Choice,
  type Engine,
  engineAllowed,
  isAgentTool,
  isLanguage,
  isWholeChoice,
  type SystemVoice,
  settingsOfChoice,
  type Voices,
} from "./first-run-choice.ts"
import { isFirstRunDone, readFirstRun, writeFirstRun } from "./first-run-record.ts"
import { needsFirstRun, type SettingsSources } from "./first-run-rules.ts"

/**
 * Everything outside this module comes in here, so one object also serves as the sources for the
 * rules and the voices for the choice.
 */
export interface FirstRunDependencies extends SettingsSources, Voices {
  directory: string
  updateSettings(patch: Fields): Promise<unknown>
  doctor(): Promise<{ checks: unknown; providers: Record<"llm" | "tts", { providers: readonly any[] }> }>
  modelStatus(id: string): Promise<ModelStatus>
  downloadModel(id: string, options: DownloadOptions): Promise<unknown>
  deleteModel(id: string): Promise<unknown>
  pickDefaultTtsEngine(machine: Fields): string
  machine: { platform: string; arch: string; memoryGB: number }
  busy(): boolean
  /**
   * When left out, statusReport uses the capabilities of the running edition.
   */
  capabilities?: ChannelCapabilities
  agentSetup(): unknown
  agentConfig(): unknown
  mcpHost: { info(): Fields } | null
  languageChanged(): unknown
  emit(event: object): void
}

export type FirstRunService = ReturnType<typeof createFirstRunService>

const MODEL = "kokoro"
const OK = { ok: true }

/**
 * The closure holds one session, one completing flag and the last progress. A download, a deletion
 * and a decision shut each other out through the first two.
 */
export function createFirstRunService(deps: FirstRunDependencies) {
  const { directory } = deps
  /** A download or a deletion. */
  let session: { controller: AbortController; ended: Promise<unknown> } | undefined
  let isCompleting = false
  // Keeps the last event, so that a page opened halfway through a download finds its state in the
  // status report.
  let progress: object = { phase: "idle" }

  function publish(phase: string, fields: object = {}): void {
    // phase comes after the spread fields, so a download report cannot overwrite it.
    progress = { type: "first-run-download", id: MODEL, ...fields, phase }
    deps.emit(progress)
  }

  // Throws BUSY during a session or a decision. Running tasks block too, except for a download,
  // which passes ofWork as false.
  function assertFree({ ofWork = true } = {}): void {
    if (session || isCompleting || (ofWork && deps.busy())) throw new Error("BUSY")
  }

  // Runs one piece of work under an abort signal and clears the session when it ends, whether it
  // succeeds or fails.
  function inSession(work: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const controller = new AbortController()
    const ended = work(controller.signal).finally(() => {
      session = undefined
    })
    // Keeps a version of the promise that cannot reject, for cancel to wait on; the caller gets
    // the real one, with its failure.
    session = { controller, ended: ended.catch(() => {}) }
    return ended
  }

  async function download(signal: AbortSignal): Promise<void> {
    publish("checking")
    try {
      await deps.downloadModel(MODEL, { signal, onProgress: report => publish("downloading", report) })
      publish("installed")
    } catch (error) {
      // The space figures are passed on for a full disk; for other errors they are simply
      // undefined.
      const { requiredBytes, availableBytes } = (error ?? {}) as Fields
      const code = codeOf(error) === "ENOSPC" ? "ENOSPC" : "DOWNLOAD_FAILED"
      // An aborted signal decides over the error itself, so whatever a cancelled download throws
      // is reported as cancelled.
      publish(signal.aborted ? "cancelled" : "error", { code, requiredBytes, availableBytes })
    }
  }

  // Being busy is reported before an invalid choice. Nothing is awaited between the check and the
  // flag, so two decisions cannot both get past it.
  async function decide(isValid: boolean, decision: () => Promise<void>) {
    assertFree()
    if (!isValid) throw new Error("INVALID_CHOICE")
    isCompleting = true
    try {
      await decision()
      return OK
    } finally {
      // Reset after a failure as well, or one refused choice would leave every later action BUSY.
      isCompleting = false
    }
  }

  // The language is saved even after completion, but the return keeps a completed record from
  // being replaced by a deferred one.
  async function defer({ language, uiLanguage }: Fields): Promise<void> {
    if (uiLanguage !== undefined) await deps.updateSettings({ uiLanguage })
    await deps.languageChanged()
    if (await isFirstRunDone(directory)) return
    const deferredAt = new Date().toISOString()
    await writeFirstRun(directory, { status: "deferred", language, boundaryAccepted: false, deferredAt })
  }

  // Settings are saved first and the record written last, so a failure on the way leaves the gate
  // shut and the user can choose again.
  async function complete(request: Choice): Promise<void> {
    await deps.updateSettings(await settingsOfChoice(request, await statusReport(deps, progress), deps))
    await deps.languageChanged()
    const { mode, engine, language } = request
    const completedAt = new Date().toISOString()
    await writeFirstRun(directory, { status: "completed", mode, engine, language, boundaryAccepted: true, completedAt })
  }

  // The names that dispatch accepts, each with its work; a method added here can be called by a
  // request at once.
  const actions: Record<string, (request: Fields) => Promise<Fields>> = {
    status: () => statusReport(deps, progress),
    state: async () => ({ required: !(await isFirstRunDone(directory)) }),
    defer: request => decide(isLanguage(request.language), () => defer(request)),
    complete: request => decide(isWholeChoice(request), () => complete(request as Choice)),
    async download() {
      assertFree({ ofWork: false })
      // Answers without waiting for the model. The outcome arrives as events, and download catches
      // its own failures, so nothing is lost by the void.
      void inSession(download)
      return OK
    },
    // Returns after the session has ended, so the next action finds the service free. With no
    // session it does nothing; a deletion gets no signal and is just waited for.
    async cancel() {
      session?.controller.abort()
      await session?.ended
      return OK
    },
    async delete() {
      assertFree()
      // Unlike a download, a deletion is awaited, so its failure reaches the caller and "deleted"
      // is published only on success.
      await inSession(() => deps.deleteModel(MODEL).then(() => publish("deleted")))
      return OK
    },
  }

  return {
    /** The message of a refusal is its code. */
    async dispatch(request: Fields): Promise<Fields> {
      const action = request?.action
      // Looks at own keys only; otherwise "constructor" would find a function on the prototype and
      // run it.
      if (typeof action !== "string" || !Object.hasOwn(actions, action)) throw new Error("INVALID_ACTION")
      return actions[action](request)
    },
    /** Null lets the request through. */
    async authorizeRequest(route: string, input: BridgeInput): Promise<RouteResult | null> {
      try {
        // Looks at the record first, so after completion no settings or job are read for each
        // request.
        if ((await isFirstRunDone(directory)) || !(await needsFirstRun(route, input, deps))) return null
        await ensureDesktopLocale()
        return refuse(409, t("errors.FIRST_RUN_REQUIRED"), "FIRST_RUN_REQUIRED")
      } catch (error) {
        // A check that fails gives an answer too, never null, so the request does not slip past;
        // an absent job ends as 404 here.
        return failedAnswer(error, route)
      }
    },
    dispose: () => session?.controller.abort(),
  }
}

/**
 * Serves the setup page as its status and complete as the offer to check a choice against. A
 * failure in any of the five reads fails the whole report.
 */
async function statusReport(deps: FirstRunDependencies, download: object) {
  const { capabilities = capabilitiesFor() } = deps
  const [{ checks, providers }, settings, model, agentConfig, preferences] = await Promise.all([
    deps.doctor(),
    deps.getSettings(),
    deps.modelStatus(MODEL),
    deps.agentConfig(),
    readFirstRun(deps.directory),
  ])
  // An edition without agent tools lists none, whatever the doctor has found.
  const agents = capabilities.agentCli ? providers.llm.providers.filter(({ name }) => isAgentTool(name)) : []
  const engines: Engine[] = providers.tts.providers
    .filter(({ name }) => engineAllowed(name, capabilities))
    .map(({ name, available, location, requiresKey }) => ({ name, available, location, requiresKey }))
  const installed = Object.fromEntries(engines.map(({ name, available }) => [name, available]))
  const usual = deps.pickDefaultTtsEngine({ ...deps.machine, installed })
  // The first of these that is available is recommended, but never the system voice. With system
  // available, sherpa-kokoro not, and "system" as the usual pick, the result is "subtitles".
  const preferred = ["openai-speech", "custom-command", usual, "mlx-qwen", "sherpa-kokoro"]
  // In editions without the local bridge, or with no host, this reads from an empty object, and
  // the report's mcpHost becomes null.
  const {
    url,
    token,
    protocol,
    connectedAt = null,
  } = (capabilities.mcp === "local-bridge" && deps.mcpHost?.info()) || {}
  const { downloadedBytes, sizeBytes, unpackedSizeBytes } = model
  return {
    capabilities,
    agents: agents.map(agent => ({ ...agent })),
    engines,
    recommended: preferred.find(name => name !== "system" && installed[name]) ?? "subtitles",
    model: { installed: model.installed, downloadedBytes, sizeBytes, unpackedSizeBytes },
    checks,
    settings,
    download,
    ...(capabilities.mcp === "bundled-stdio" && { agentSetup: await deps.agentSetup() }),
    agentConfig,
    mcpHost: url && token ? { url, token, protocol, connectedAt } : null,
    preferences,
  }
}

/**
 * Runs as a single command argument, so its line breaks become spaces; the semicolons keep the
 * statements apart.
 */
const WINDOWS_VOICES = `Add-Type -AssemblyName System.Speech;
$voices = (New-Object System.Speech.Synthesis.SpeechSynthesizer).GetInstalledVoices() | Where-Object Enabled |
ForEach-Object { @{ name = $_.VoiceInfo.Name; locale = $_.VoiceInfo.Culture.Name } };
ConvertTo-Json -Compress -InputObject @($voices)`.replaceAll("\n", " ")

interface VoiceSources {
  platform?: NodeJS.Platform
  listMacVoices?(): Promise<SystemVoice[]>
  execute?: typeof run
}

/**
 * The platform and the command runner can be passed in, so the Windows branch can be tested on any
 * system.
 */
export async function setupSystemVoices(sources: VoiceSources = {}): Promise<SystemVoice[]> {
  const { platform = process.platform, execute = run } = sources
  const listed = () => listSystemVoices({ platform, execute })
  if (platform === "darwin") return (sources.listMacVoices ?? listed)()
  if (platform !== "win32") return listed()
  const { stdout } = await execute("powershell.exe", ["-NoProfile", "-Command", WINDOWS_VOICES], { timeout: 10_000 })
  // No output counts as an empty list. Wrapping and flattening brings both shapes to one: a lone
  // object becomes a list of one, and a list stays as it is.
  const voices: SystemVoice[] = [JSON.parse(stdout.trim() || "[]")].flat()
  // Drops entries without a name or a text locale, since voiceOf calls startsWith on each locale.
  return voices
    .filter(voice => typeof voice?.name === "string" && voice.name !== "" && typeof voice.locale === "string")
    .map(({ name, locale }) => ({ name, locale }))
}
