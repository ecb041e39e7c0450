// A storyboard that was written elsewhere becomes a new work: one way in for the workbench, agents and the command line.

import { randomUUID } from "node:crypto"
import { mkdir, readdir } from "node:fs/promises"
import { basename } from "node:path"
import { withoutBudgetWarnings } from "../../../contracts/board/storyboard-lengths.ts"
import { failure, sentenceOf } from "../../../contracts/failure.ts"
import { type Fields, fieldsOf, isRecord, listOf } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { ReportWarning } from "../../../contracts/work/job-reports.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { asDocument } from "../../base/processes/unfinished.ts"
import { installedVoice } from "../../narration/seeds/installed-voice.ts"
import { inferStyle, migrateStoryboard } from "../../scenes/board/registry.ts"
import {
  type BoardDeclarations,
  type PreparedStoryboard,
  prepareStoryboard,
} from "../../scenes/board/storyboard-check.ts"
import { boardParamSpecs, type ModuleSource } from "../../scenes/code/template-meta.ts"
import { patchJob } from "../../workspace/jobs/job-store.ts"
import { untilWhole } from "../../workspace/jobs/unfinished-work.ts"
import { getMusicLibrary, resolveMusicSelection } from "../../workspace/settings/music-choice.ts"
import { getSettings, validateSettings } from "../../workspace/settings/settings-store.ts"
import { resolveTemplateSettings } from "../../workspace/settings/topic-templates.ts"
import { type CreationOptions, type CreationSteps, createJob } from "./create-job.ts"

export type StoryboardImport = {
  /** In any form that can be migrated. */
  storyboard: unknown
  /**
   * Left out or empty, the quotes of the scenes take its place and the work is marked
   * "provided-quotes-only".
   */
  sourceText?: string
  settings?: Fields
  /** What was found in the scene code that comes with the storyboard. */
  codeWarnings?: readonly ReportWarning[]
  /** Reads the modules that will be the work's own: their declarations judge its props. */
  sourceOf?: ModuleSource
  /**
   * When given, no installed voice is looked for; the seed goes on to the creation of the job.
   */
  narrationSeed?: Fields
} & Pick<CreationOptions, "hidden" | "rotateOutro">

type ImportErrorBody = { ok: false; errors: Fields[]; warnings: unknown[] }

const QUOTES_ONLY = "外部提交分镜的引用摘录：没有提供完整原文，以下仅保留提交方引用，不代表原始文档已经独立核实。"
const DEFAULT_HINT = "核对输入与当前任务状态后重试"

/**
 * Settings, declarations, board, voice and paths are settled in this order, as the later steps use
 * what the earlier ones found. The document and the job come after all of them, so a refusal in
 * any of these checks leaves no work behind.
 */
export async function createImportedStoryboardJob(
  input: StoryboardImport,
  deps: Partial<CreationSteps> = {},
): Promise<JobRecord> {
  const {
    storyboard,
    sourceText,
    settings = {},
    codeWarnings = [],
    hidden,
    rotateOutro,
    narrationSeed,
    sourceOf = () => undefined,
  } = input
  // The declared type does not bind callers that pass on parsed input. Null is refused here, while
  // an empty string passes and later counts as no source.
  if (sourceText !== undefined && typeof sourceText !== "string") {
    throw failure("SOURCE_TEXT_INVALID", { path: "sourceText", status: 400 })
  }
  if (!isRecord(settings)) throw failure("SETTINGS_INVALID", { path: "settings", status: 400 })

  // Migration and the check of the board read these settings, so they are validated first. What
  // board and voice add is validated again in the merge below.
  const base = validateSettings((await resolveTemplateSettings(await getSettings(), settings)).settings)
  const declarations = { paramSpecs: await boardParamSpecs(storyboard, sourceOf) }
  const prepared = prepareBoardWithSettings(storyboard, sourceText, base, declarations)
  // The choice of voice gets the settings as the caller gave them, not the merged ones.
  const voice = narrationSeed ? undefined : await installedVoice(prepared.board, settings)
  // Later entries win: a base style of "motion" gives way to the "classic" that a board of classic
  // cards implies, and the voice comes last.
  const resolved = validateSettings({ ...base, ...prepared.settings, ...voice?.settings })
  await checkSettingsPaths(resolved)

  const { board, warnings, notes } = prepared
  // A separator in the title would turn the name into a path: "潮汐/涨落" becomes "潮汐_涨落.txt".
  const name = `${board.title.replace(/[/\\]/g, "_")}.txt`
  // The random part keeps two imports at the same time from sharing a document.
  return asDocument(`storyboard-${randomUUID()}.txt`, sourceText || quotesOf(board), file =>
    untilWhole(async () => {
      const { id } = await createJob(file, resolved, name, board, { hidden, rotateOutro, narrationSeed }, deps)
      // Where the quotes come from and what was found are recorded only here, so this patch
      // belongs in the same `untilWhole` as the creation. Without notes the length is 0, and
      // spreading that adds no `importNotes` key.
      return patchJob(id, {
        sourceVerification: sourceText ? "provided-source-text" : "provided-quotes-only",
        importWarnings: [
          ...(resolved.narration ? withoutBudgetWarnings(warnings) : warnings),
          ...(voice?.warnings ?? []),
          ...codeWarnings,
        ],
        ...(notes.length && { importNotes: notes }),
      })
    }),
  )
}

/**
 * A scene without a quote still adds an empty entry, and equal quotes are repeated, so the entries
 * keep the order and number of the scenes.
 */
const quotesOf = (board: Fields) =>
  [QUOTES_ONLY, ...listOf(board.scenes).map(scene => fieldsOf(scene).sourceQuote ?? "")].join("\n\n")

/** The settings of the result are those that the board implies. Its own style wins over the one that is set. */
export function prepareBoardWithSettings(
  input: unknown,
  source = "",
  settings: Fields = {},
  declarations?: BoardDeclarations,
): PreparedStoryboard {
  const migrated = migrateStoryboard(input, settings)
  const { board, notes } = migrated
  // Without a list of scenes there is no style to infer, and the check below is left to judge the
  // board.
  const style = Array.isArray(board?.scenes) ? inferStyle(board) : null
  // An inferred style is added only where it differs from the one set. With "motion" set and
  // inferred, nothing is added; with nothing set, the result holds "motion".
  const implied = { ...migrated.settings, ...(style && style !== settings.visualStyle && { visualStyle: style }) }
  // The board is checked under the settings it will really have, the implied ones on top. Only the
  // warnings are taken from the check; the board that is returned is the migrated one.
  const { warnings } = prepareStoryboard(board, source, { ...settings, ...implied }, declarations)
  return { board, settings: implied, warnings, notes }
}

/**
 * Drops the implied settings, warnings and notes, and checks without declarations from the scene
 * code.
 */
export const prepareBoard = (input: unknown, source = "", settings: Fields = {}) =>
  prepareBoardWithSettings(input, source, settings).board

/** Nothing that the settings name may lie outside the workspace. */
export async function checkSettingsPaths({ musicFile, sceneAssets }: Partial<VideoSettings>): Promise<void> {
  // It may be the first thing that is ever done here.
  await mkdir(workspaceDir(), { recursive: true })
  if (musicFile) await checkMusic(musicFile)
  // These are checked whatever the settings name, and a folder that does not exist yet is no
  // reason to refuse.
  for (const folder of ["jobs", "public/jobs", "public/assets", "public/library"]) {
    await workspacePath(folder, { mustExist: false })
  }
  // Settings hold an id without the file's extension. The dot closes the id, so "a1" finds
  // "a1.png" but not "a10.png".
  const ids = Object.values(sceneAssets ?? {}).map(({ assetId }) => `${assetId}.`)
  if (!ids.length) return
  for (const folder of ["public/assets", "public/library"]) {
    for (const name of await namesIn(folder)) {
      // Only files that were selected are checked, so a stray link elsewhere in the folder does
      // not stop an import. An id that matches no file passes here.
      if (ids.some(id => name.startsWith(id))) await workspacePath(`${folder}/${name}`)
    }
  }
}

/**
 * A name with "library:" is looked up in the music library; any other must be a file under
 * public/music. Either failure leaves as an error that points at the setting.
 */
async function checkMusic(musicFile: string): Promise<void> {
  try {
    if (musicFile.startsWith("library:")) resolveMusicSelection(musicFile)
    else await workspacePath(`public/music/${musicFile}`, { field: "settings.musicFile" })
  } catch (thrown) {
    // The thrown error is added to rather than replaced, so its message survives.
    const error = thrown as Error & Fields
    // A track's bare id or file name suggests that just the prefix was left out. For a track with
    // the id "calm", the value "calm" leads to the suggestion "library:calm".
    const track = getMusicLibrary().find(({ id, file }) => id === musicFile || basename(file) === musicFile)
    const suggestedValue = track && `library:${track.id}`
    // A status that the error already has is kept. Its code is kept only when there is no
    // suggestion: a missing "gone.mp3" stays FILE_NOT_FOUND.
    throw Object.assign(error, {
      path: "settings.musicFile",
      docs: "sorvane://guide/music",
      status: error.status ?? 400,
      ...(suggestedValue
        ? {
            code: "MUSIC_LIBRARY_PREFIX_REQUIRED",
            suggestedValue,
            hint: `把 settings.musicFile 改为 "${suggestedValue}"；随包曲库需要 library: 前缀。`,
          }
        : {
            code: error.code ?? "SETTINGS_INVALID",
            hint: "读 sorvane://music 选 library:<id>；自己的音乐先用 import_music 导入，再使用返回的 musicFile。",
          }),
    })
  }
}

async function namesIn(folder: string): Promise<string[]> {
  // A missing folder holds no names. The path is resolved before the catch is attached, so a
  // refusal of the folder itself is never taken for an empty one.
  return readdir(await workspacePath(folder, { mustExist: false })).catch(error => {
    if (error.code === "ENOENT") return []
    throw error
  })
}

/** What was found wrong, each on its own; a refusal without a list is one finding. */
export function importFindings(error: any): Fields[] {
  // A list with entries is handed on as it is; an empty one falls through to the single finding.
  if (listOf(error?.errors).length) return error.errors
  const { path, code, message, hint, nextActions, docs } = error ?? {}
  const place = { sceneId: null, path: path || "", code: code || "OPERATION_FAILED" }
  // What `sentenceOf` gives comes after the plain message and so wins over it. Hint, next actions
  // and docs are the error's own, even when undefined; defaults are left to the caller.
  return [{ ...place, message: message || String(error), ...sentenceOf(error), hint, nextActions, docs }]
}

/** What pages are told when an import fails: every finding with something to do about it. */
export function storyboardImportError(error: any): ImportErrorBody {
  // `docs` is taken out and put back only when set, so no entry carries an undefined key.
  const errors = importFindings(error).map(({ docs, ...entry }) => ({
    ...entry,
    hint: entry.hint || DEFAULT_HINT,
    nextActions: entry.nextActions || [],
    ...(docs ? { docs } : {}),
  }))
  return { ok: false, errors, warnings: error?.warnings || [] }
}
