// Every new work starts here, whichever door its document came through.

import { randomBytes } from "node:crypto"
import { copyFile, mkdir, writeFile } from "node:fs/promises"
import { basename, extname, join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { readJson, writeJson } from "../../base/common.ts"
import { newId } from "../../base/disk/ids.ts"
import { resolveJobInput } from "../../base/disk/paths.ts"
import { currentProcessOwner } from "../../base/processes/process-tree.ts"
import { asDocument } from "../../base/processes/unfinished.ts"
import { jobPath, patchJob, readStoredJob } from "../../workspace/jobs/job-store.ts"
import { beginWork, untilWhole } from "../../workspace/jobs/unfinished-work.ts"
import { getSettings, validateSettings } from "../../workspace/settings/settings-store.ts"

/**
 * Possibly incomplete settings, as callers and steps hand them over; validateSettings turns them
 * into the VideoSettings that a record holds.
 */
type Settings = Partial<VideoSettings>
/**
 * The compiler checks none of a board's fields, so code that reads one has to test its shape, as
 * readEditableStoryboard does with scenes and warnings.
 */
type Board = Record<string, any>

/** What other rooms add to a new work. Loaded at first use: most works need only a few of them. */
export interface CreationSteps {
  resolveTemplateSettings(base: Settings, supplied: Settings): Promise<{ template: unknown; settings: Settings }>
  extractDocument(file: string, name: string): Promise<string>
  cleanText(text: string): Promise<string>
  snapshotDocumentImages(file: string, folder: string): Promise<unknown>
  /**
   * The returned settings are laid over those passed in, so a storyboard can change what the
   * caller asked for.
   */
  prepareStoryboard(board: unknown, source: string, settings: Settings): Promise<{ board: Board; settings: Settings }>
  renderBoard(board: Board, settings: Settings): Promise<{ board: Board; settings: Settings }>
  /**
   * createJob ignores the result: only a rejection matters, and it stops the creation.
   */
  resolveBoardAssets(board: any, settings: any, id: string): Promise<unknown>
  recommendMusic(settings: VideoSettings, board: Board): Promise<unknown>
  assignOutroStyle(settings: VideoSettings): Promise<JobRecord["outroStyleAssigned"]>
}

/**
 * Each entry imports its module when it is called, and the module system keeps it for later calls.
 * Callers replace single entries through deps.
 */
const INSTALLED: CreationSteps = {
  resolveTemplateSettings: async (base, supplied) =>
    (await import("../../workspace/settings/topic-templates.ts")).resolveTemplateSettings(base, supplied),
  extractDocument: async (file, name) => (await import("../../documents/document-text.ts")).extractDocument(file, name),
  cleanText: async text => (await import("../../documents/document-text.ts")).cleanText(text),
  snapshotDocumentImages: async (file, folder) =>
    (await import("../../documents/document-images.ts")).snapshotDocumentImages(file, folder),
  prepareStoryboard: async (board, source, settings) =>
    (await import("../../scenes/board/storyboard-check.ts")).prepareStoryboard(board, source, settings),
  renderBoard: async (board, settings) => (await import("../../scenes/board/registry.ts")).renderBoard(board, settings),
  resolveBoardAssets: async (board, settings, id) =>
    (await import("./board-assets.ts")).resolveBoardAssets(board, settings, id),
  recommendMusic: async (settings, board) =>
    (await import("../../workspace/settings/music-choice.ts")).recommendMusic(settings, board),
  assignOutroStyle: async settings => (await import("../../render/export/outro-style.ts")).assignOutroStyle(settings),
}

export interface CreationOptions {
  /** From its first moment on no list shows the work. */
  hidden?: boolean
  /** Hidden works take no turn in the rotation of outro styles. */
  rotateOutro?: boolean
  /** In the record from its first moment: without it, the speech command that names the recording would be run. */
  narrationSeed?: JobRecord["narrationSeed"]
}

/** Creates a queued work from a document. Its record is written last: a folder without one is no work. */
export async function createJob(
  file: string,
  suppliedSettings: Settings = {},
  originalName?: string,
  initialStoryboard?: unknown,
  { hidden = false, rotateOutro = !hidden, narrationSeed }: CreationOptions = {},
  deps: Partial<CreationSteps> = {},
): Promise<JobRecord> {
  // A key present in deps wins even if its value is undefined, so leave a step out to keep the
  // default.
  const steps = { ...INSTALLED, ...deps }
  // Whatever can refuse the settings or the storyboard runs before an id is taken, so such a
  // refusal leaves no folder behind.
  const resolved = await steps.resolveTemplateSettings(await getSettings(), suppliedSettings)
  let settings = validateSettings(resolved.settings)
  // An empty originalName falls back to the file's own name. Only the last part of a path is kept:
  // "../新 稿.md" becomes "新 稿.md".
  const name = basename(originalName || file)
  let start: { board: Board; source: string } | undefined
  if (initialStoryboard) {
    const source = await steps.extractDocument(file, name)
    const prepared = await steps.prepareStoryboard(initialStoryboard, source, settings)
    // Validated again because the storyboard step may have changed values: 90 target seconds from
    // the caller and 45 from the step give 45.
    settings = validateSettings({ ...settings, ...prepared.settings })
    start = { board: prepared.board, source }
  }

  const id = newId()
  // Begun before the folder exists and released after job.json is written, so it spans the time in
  // which the folder has no record.
  const release = beginWork(id)
  const folder = jobPath(id)
  await mkdir(folder, { recursive: true })
  const now = new Date().toISOString()
  // The conditional spreads leave a key out entirely when it doesn't apply, instead of storing
  // false or undefined. The extension is lower-cased, so "Report.PDF" is stored as source.pdf.
  const job: JobRecord = {
    schemaVersion: 2,
    ...(start && { hasStoryboard: true }),
    id,
    title: name,
    originalName: name,
    inputFile: `${id}/source${extname(name).toLowerCase()}`,
    settings,
    ...(hidden && { hidden }),
    ...(narrationSeed && { narrationSeed }),
    templateSnapshot: resolved.template,
    processingOwner: currentProcessOwner(),
    status: "queued",
    stage: "等待生成",
    stageKey: "queued",
    createdAt: now,
    updatedAt: now,
    progress: 0,
  }
  // The work keeps its own copy, so the caller may remove the file afterwards; createTextJob
  // relies on this for its temporary document.
  await copyFile(file, resolveJobInput(job))
  // The pictures only serve a later extraction of figures.
  await steps.snapshotDocumentImages(file, folder).catch(() => {})
  if (start) {
    // The rendered board serves only the asset check. What is saved, and what the music is chosen
    // for, is the prepared board.
    const rendered = await steps.renderBoard(start.board, settings)
    await steps.resolveBoardAssets(rendered.board, rendered.settings, id)
    await writeJson(join(folder, "storyboard.json"), start.board)
    await writeFile(join(folder, "source.txt"), start.source)
    job.musicRecommendation = await steps.recommendMusic(settings, start.board)
  }
  // Comes after the steps that can reject a storyboard, so a creation refused there takes no turn
  // in the rotation.
  if (rotateOutro) job.outroStyleAssigned = await steps.assignOutroStyle(settings)
  await writeJson(join(folder, "job.json"), job)
  release()
  return job
}

interface PastedText {
  text: string
  title?: string | null
  sourceName?: string | null
  sourceUrl?: string | null
  publishedAt?: string | null
}

/**
 * Both limits count UTF-16 units, so a character outside the basic plane counts as two. The upper
 * one applies twice: to the text alone and to the text with its header.
 */
const MIN_TEXT = 40
const MAX_TEXT = 60_000

/** Creates a queued work from text that the user pasted, with what they say about where it comes from. */
export async function createTextJob(
  input: PastedText,
  settings: Settings = {},
  deps: Partial<CreationSteps> = {},
): Promise<JobRecord> {
  // The optional chaining lets a missing input end in this refusal instead of a TypeError.
  if (typeof input?.text !== "string") throw refusal("PASTED_TEXT_REQUIRED")
  // Cleaned before it is measured, so the limits apply to what will be stored, not to what was
  // pasted.
  const text = await { ...INSTALLED, ...deps }.cleanText(input.text)
  if (text.length < MIN_TEXT || text.length > MAX_TEXT) throw refusal("PASTED_TEXT_LENGTH")

  const title = sourceField(input.title)
  const sourceName = sourceField(input.sourceName)
  const sourceUrl = sourceField(input.sourceUrl, 2000)
  const publishedAt = sourceField(input.publishedAt)
  // Runs after the four fields have passed, so an overlong title is reported before a bad address.
  checkAddress(sourceUrl)
  // Empty fields drop out, and with none left the document is the bare text. Otherwise the lines
  // go ahead of the text and become part of what is later extracted from the document.
  const header = [
    ["标题", title],
    ["来源（用户提供）", sourceName],
    ["来源网址（未自动访问）", sourceUrl],
    ["发布时间（用户提供）", publishedAt],
  ]
    .filter(([, value]) => value)
    .map(([label, value]) => `${label}：${value}`)
    .join("\n")
  const document = header ? `${header}\n\n${text}` : text
  if (document.length > MAX_TEXT) throw refusal("PASTED_TEXT_TOTAL")

  // createJob keeps only the last part of a path, so a title such as "甲/乙" would lose its
  // beginning if the slash stayed.
  const name = `${(title || "粘贴的文章").replace(/[/\\]/g, "_")}.txt`
  const sourceMetadata = { title, sourceName, sourceUrl, publishedAt, inputKind: "text", urlFetched: false }
  // The random name keeps pastes made at the same time apart. The callback receives the file that
  // createJob then copies.
  return asDocument(`text-${randomBytes(8).toString("hex")}.txt`, document, file =>
    untilWhole(async () => {
      // createJob has already written job.json when patchJob adds the source details, so both run
      // within one untilWhole.
      const { id } = await createJob(file, settings, name, undefined, {}, deps)
      return patchJob(id, { sourceMetadata })
    }),
  )
}

/**
 * Absent values become an empty string, and other non-strings are refused. The length is measured
 * before trimming, so surrounding spaces count towards the limit.
 */
function sourceField(value: unknown, limit = 200): string {
  if (value === undefined || value === null) return ""
  if (typeof value !== "string" || value.length > limit) throw refusal("SOURCE_DETAILS_INVALID")
  return value.trim()
}

/** The address is recorded and never fetched. */
function checkAddress(address: string): void {
  if (!address) return
  if (!URL.canParse(address)) throw refusal("SOURCE_ADDRESS_INCOMPLETE")
  if (!/^https?:$/.test(new URL(address).protocol)) throw refusal("SOURCE_ADDRESS_SCHEME")
}

/** The storyboard as the editor shows it: older ones migrated, with what its controls are built from. */
export async function readEditableStoryboard(id: string): Promise<Board | null> {
  const folder = jobPath(id)
  // A missing file and an unreadable one both give null, so the caller can't tell them apart.
  const stored = await readJson<Board>(join(folder, "storyboard.json")).catch(() => null)
  if (!stored) return null
  // Any failure in here, be it in an import, the record or the migration, falls back to the stored
  // board. Nothing is written to disk either way.
  try {
    const [{ editView, migrateStoryboard, sceneSentences }, { jobParamSpecs }] = await Promise.all([
      import("../../scenes/board/registry.ts"),
      import("../../scenes/code/template-meta.ts"),
    ])
    const { settings } = await readStoredJob(id)
    const { board } = migrateStoryboard(stored, settings)
    const view: Board = editView(board)
    // Without a list of scenes there is nothing to split into sentences, so the view goes out
    // without the two extra fields.
    if (!Array.isArray(view.scenes)) return view
    // Both exist only in the view: a save drops them again when it migrates the board.
    const paramSpecs = await jobParamSpecs(folder, board)
    // Keyed by scene id, so if two scenes shared an id, the later one's sentences would stand for
    // both.
    const sentences = Object.fromEntries(view.scenes.map(scene => [scene.id, sceneSentences(scene.narration)]))
    return { ...view, paramSpecs, sentences }
  } catch (error) {
    console.warn(`任务 ${id} 分镜迁移失败：`, error)
    const warning = {
      code: "STORYBOARD_MIGRATION_FAILED",
      message: "旧分镜迁移失败，当前显示原始内容，请修正后再保存",
    }
    // Earlier warnings are kept in front, but a stored value that isn't a list is replaced, as it
    // couldn't be spread safely.
    return { ...stored, warnings: [...(Array.isArray(stored.warnings) ? stored.warnings : []), warning] }
  }
}
