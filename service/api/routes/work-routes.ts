// What both front doors do with works: read, show, run again, import, and check before many are made at once.

import { realpath, stat } from "node:fs/promises"
import { extname, join, posix, win32 } from "node:path"
import { CHANNEL_UI_RULES } from "../../../contracts/channel.ts"
import { codeOf, type ErrorKey, failure, refusal } from "../../../contracts/failure.ts"
import { type Fields, isRecord } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { workKind } from "../../../contracts/work/work-kind.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { editionHasEngine, type SpeechEngineId, speechEngines } from "../../../contracts/workbench/speech-engines.ts"
import { assertCan, can, capabilitiesFor, currentChannel } from "../../base/channel.ts"
import { messageOf, readJson } from "../../base/common.ts"
import { safeId } from "../../base/disk/ids.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { isPathBelow } from "../../base/disk/mcp-paths.ts"
import { configFile, jobsDir } from "../../base/disk/paths.ts"
import { type RouteResult, refused } from "../../base/messages/route-results.ts"
import { supportedExtensions } from "../../documents/document-text.ts"
import { missedNeighbours } from "../../live/missed-files.ts"
import { decorateCatalogVoice, listSystemVoices, type VoiceRecord } from "../../narration/voice-list.ts"
import { refreshHtmlPreview } from "../../outside/html/html-refresh.ts"
import { externalRefreshWarning, externalSourceView } from "../../outside/source-state.ts"
import { readEditableStoryboard } from "../../production/works/create-job.ts"
import { createImportedStoryboardJob, type StoryboardImport } from "../../production/works/storyboard-import.ts"
import type { VoiceCatalogEntry } from "../../providers/speech/sentence-voice.ts"
import { shareCardSettings } from "../../render/stills/share-card.ts"
import { inferStyle } from "../../scenes/board/registry.ts"
import { sceneModuleLookup } from "../../scenes/catalog/catalog.ts"
import { importSceneCodeFiles } from "../../scenes/compile/code-import.ts"
import type { QueueOptions } from "../../tasks/job-service.ts"
import { failJob, getJob, jobPath } from "../../workspace/jobs/job-store.ts"
import { untilWhole } from "../../workspace/jobs/unfinished-work.ts"
import { resolveLlmSettings } from "../../workspace/settings/llm-settings.ts"
import { validateSettings } from "../../workspace/settings/settings-store.ts"

/** True from a JSON body and "true" from a form mean the same. */
export const isCompileOnly = (value: unknown): boolean => value === true || value === "true"

export function workbenchChannelState(settings: Fields) {
  return {
    channel: currentChannel(),
    channelUiRules: CHANNEL_UI_RULES,
    capabilities: { ...capabilitiesFor(), apiKeyLlmUi: can("apiKeyLlmUi") },
    canDraft: canDraft(resolveLlmSettings(settings).provider),
    share: shareCardSettings(),
  }
}

function canDraft(provider: string): boolean {
  if (provider === "openai-compatible") return can("apiKeyLlm")
  return ["codex-cli", "claude-cli", "gemini-cli"].includes(provider) && can("agentCli")
}

export interface RevealOptions {
  directory?: string
  /** Shows a file in the system's file manager; a door that cannot passes none. */
  showItemInFolder?: (file: string) => unknown
}

export async function revealWorkbenchExport(
  id: unknown,
  { directory = jobsDir(), showItemInFolder }: RevealOptions = {},
): Promise<RouteResult> {
  try {
    safeId(id)
  } catch {
    return refused("INVALID_JOB_ID")
  }
  if (!showItemInFolder) return refused("EXPORT_REVEAL_UNAVAILABLE", { status: 503 })
  let video: string
  try {
    const works = await realpath(directory)
    const work = await realpath(join(works, id as string))
    if (!isPathBelow(works, work)) return refused("EXPORT_FOLDER_OUTSIDE")
    video = await realpath(join(work, "preview.mp4"))
    if (!isPathBelow(work, video)) return refused("EXPORT_FILE_OUTSIDE")
    if (!(await stat(video)).isFile()) return refused("EXPORT_NOT_FILE")
  } catch (error) {
    if (!isMissing(error)) throw error
    return refused("EXPORT_MISSING", { status: 404 })
  }
  await showItemInFolder(video)
  return { status: 200, body: { ok: true } }
}

const isMissing = (error: unknown) => ["ENOENT", "ENOTDIR"].includes(codeOf(error) ?? "")

interface ImportSteps {
  create?: typeof createImportedStoryboardJob
  /** The scenes folder of a work whose own modules count first. */
  jobScenes?: string
}

export async function importWorkbenchStoryboard(
  input: StoryboardImport,
  { create = createImportedStoryboardJob, jobScenes }: ImportSteps = {},
): Promise<JobRecord> {
  const { storyboard, settings = {} } = input as Fields
  if (!isRecord(settings)) throw failure("SETTINGS_INVALID", { status: 400 })
  // Anything else is no storyboard: creating the work says what is wrong with it.
  const board = isRecord(storyboard) && Array.isArray(storyboard.scenes) ? storyboard : null
  const visualStyle = board && inferStyle(board)
  const code = await importSceneCodeFiles(board, undefined, { fallback: sceneModuleLookup({ jobScenes }) })
  return untilWhole(async () => {
    const job = await create({
      ...input,
      settings: { ...settings, ...(visualStyle && { visualStyle }) },
      codeWarnings: code.warnings,
      sourceOf: module => code.sources.get(module),
    } as StoryboardImport)
    await orFail(job.id, () => code.copyTo(jobPath(job.id)))
    return job
  })
}

/** A work that exists but cannot be queued is marked failed: then its user can try again or delete it. */
export async function orFail<T>(jobId: string, action: () => T | Promise<T>): Promise<T> {
  try {
    return await action()
  } catch (error) {
    await failJob(jobId, messageOf(error), error).catch(() => {})
    throw error
  }
}

export const batchInputError = (key: ErrorKey): Error => refusal(key, { code: "INPUT_INVALID" })

/** Refuses a document that this edition cannot take. */
export function assertWorkbenchDocument(name: string): void {
  if (extname(name).toLowerCase() === ".pdf") assertCan("pdfImport")
}

const MAX_NAME = 255

/** A name that is one, under the rules of every system. */
export function isPlainFileName(name: unknown): name is string {
  if (typeof name !== "string" || !name || name.length > MAX_NAME || name === "." || name === "..") return false
  return !/[/\\:\0-\x1f\x7f]/.test(name) && posix.basename(name) === name && win32.basename(name) === name
}

type NamedFile = { originalname: string }
const originalName = (file: NamedFile) => file.originalname

export function validateWorkbenchBatchFiles<File>(
  files: File[],
  nameOf: (file: File) => unknown = originalName as never,
): File[] {
  if (!Array.isArray(files) || files.length < 2 || files.length > 20) {
    throw batchInputError("BATCH_FILE_COUNT")
  }
  for (const file of files) {
    const name = nameOf(file)
    if (!isPlainFileName(name)) throw batchInputError("FILENAME_INVALID")
    assertWorkbenchDocument(name)
    if (!supportedExtensions.includes(extname(name).toLowerCase())) {
      throw batchInputError("BATCH_DOCUMENT_UNSUPPORTED")
    }
  }
  return files
}

export function authorizeWorkbenchBatch(files: NamedFile[]): void {
  for (const { originalname } of files) assertWorkbenchDocument(originalname)
}

export function parseWorkbenchBatchSettings(value: unknown): Fields {
  const settings = typeof value === "string" ? parseSettings(value) : (value ?? {})
  if (!isRecord(settings)) throw batchInputError("SETTINGS_INVALID")
  return settings
}

function parseSettings(text: string): unknown {
  if (!text) return {}
  try {
    return JSON.parse(text)
  } catch {
    throw batchInputError("SETTINGS_JSON_INVALID")
  }
}

/** Before the first of many works is made: each of them would fail with the same settings. */
export function validateWorkbenchBatchSettings(settings: Fields, defaults: Partial<VideoSettings>): Fields {
  validateSettings({ ...defaults, ...settings })
  return settings
}

export async function listTtsEngines({ systemVoices = listSystemVoices } = {}) {
  const catalogue = await readVoices()
  const voicesOf = (engine: SpeechEngineId): VoiceRecord[] =>
    catalogue
      .filter(voice => (voice.engine === "sherpa-kokoro") === (engine === "sherpa-kokoro"))
      .map(voice => decorateCatalogVoice(voice, engine))
  const voices: Record<SpeechEngineId, VoiceRecord[]> = {
    "mlx-qwen": voicesOf("mlx-qwen"),
    "sherpa-kokoro": voicesOf("sherpa-kokoro"),
    system: await systemVoices(),
    "openai-speech": [],
    "custom-command": [],
  }
  const ids = Object.keys(voices) as SpeechEngineId[]
  return ids
    .filter(id => editionHasEngine(id, can))
    .map(id => {
      const { label, speaker } = speechEngines[id]
      const isService = speaker === "service"
      const location = isService ? "本机或云端" : "本机"
      return { id, label, location, requiresKey: isService && ("optional" as const), voices: voices[id] }
    })
}

async function readVoices(): Promise<VoiceCatalogEntry[]> {
  const catalogue = await readJson(configFile("voices.json")).catch(() => null)
  return Array.isArray(catalogue?.voices) ? catalogue.voices : []
}

export async function readWorkbenchJob(id: string): Promise<Fields> {
  const job = await getJob(id)
  if (workKind(job) === "external-html") return readHtmlWork(job)
  const [storyboard, hasProject] = await Promise.all([
    readEditableStoryboard(id),
    isFile(join(jobPath(id), "project.json")),
  ])
  const view = { ...job, externalSource: externalSourceView(job), hasProject, storyboard }
  if (!job.descriptionDeliveryPending || job.status !== "done") return view
  return { ...view, status: "running", stage: "视频已可播放，正在检查质量与限制", stageKey: "qualityChecking" }
}

async function readHtmlWork(job: JobRecord): Promise<Fields> {
  let current = job
  let refreshWarning: object | undefined
  try {
    current = (await refreshHtmlPreview(job.id, htmlPreviewOptions(job))) ?? job
  } catch (error) {
    refreshWarning = externalRefreshWarning(error)
  }
  const source = externalSourceView(current)
  const missedFiles = source ? await missedNeighbours(job.id, source) : []
  return {
    ...current,
    externalSource: source && { ...source, ...(missedFiles.length && { missedFiles }) },
    hasProject: false,
    hasHtmlPreview: true,
    storyboard: null,
    ...(refreshWarning && { refreshWarning }),
  }
}

export const htmlPreviewOptions = (job: Partial<JobRecord> | undefined) => ({
  ...(job?.htmlPreviewDirectory && { directory: job.htmlPreviewDirectory as string }),
  jobsDirectory: jobsDir(),
})

type RerunPlan = { error: RouteResult } | { error?: undefined; description: boolean; options: QueueOptions }

export function workbenchRerun(job: Partial<JobRecord>, action: "render" | "retry", body?: unknown): RerunPlan {
  const compileOnly = isCompileOnly((body as Fields | undefined)?.compileOnly)
  if (job.descriptionRequest) {
    if (action === "retry" && !job.hasStoryboard) {
      return { error: refused("DESCRIPTION_RETRY_UNAVAILABLE") }
    }
    if (!compileOnly) return { description: true, options: {} }
  }
  const fromStoryboard = action === "render" || Boolean(job.hasStoryboard)
  return { description: false, options: { fromStoryboard, ...(compileOnly && { compileOnly }) } }
}
