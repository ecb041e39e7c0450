// A work and the folder that it was made from go on side by side: the user edits the one, the agent the other. When the
// folder is submitted again, only what the agent has changed in it since the last time comes into the work.

import { readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { isSameValue, mergeEdits, withSide } from "../../../contracts/board/merge-edits.ts"
import { type Fields, listOf } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { contentFingerprint, readJson, writeJson } from "../../base/common.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { comparable, orAsItIs } from "../../production/works/edited-board.ts"
import type { CodeDirInput } from "../../workspace/jobs/job-source.ts"
import { getJob, jobPath } from "../../workspace/jobs/job-store.ts"
import { normalizeSettingsPatch } from "../../workspace/settings/mcp-settings.ts"
import { validateSettings } from "../../workspace/settings/settings-store.ts"
import { listJobVersions } from "../../workspace/versions/versions.ts"
import { keptWarning } from "./kept-edits.ts"
import { savedStoryboard } from "./work-intake.ts"

/** All that both can edit. */
type Content = { storyboard?: any; settings?: Fields; sourceText?: string; modules: Record<string, string> }
type Submission = {
  folder: Content
  /** The work as far as the agent knows it: as it was submitted, with the edits that an answer has named. */
  known: Content
  /** Of the files that went into it. */
  digests: Record<string, string>
}
/** What is left out of a folder is not taken from it this time. */
export type FolderInput = Omit<CodeDirInput, "settings"> & { settings?: Fields }

export type FolderMerge = {
  /** Absent when the work has it already. */
  storyboard?: unknown
  settings?: Fields
  sourceText?: string
  /** Those that stay as they are in the work. */
  keptModules: Set<string>
  warnings: Fields[]
  /** To be called once the work has it all, and the agent will hear of the warnings. */
  remember: () => Promise<void>
}

const BOARD = "storyboard.json"
const SETTINGS = "settings.json"
const SOURCES = ["source.txt", "source.md"]
const moduleFile = (module: string) => `${module}.tsx`
const submissionFile = (id: string) => join(jobPath(id), "submitted.json")

/** For a work that has just been made, with `storyboard`, from the files of a folder. */
export async function rememberFolder(id: string, files: Record<string, string>, storyboard: unknown): Promise<void> {
  const content = await contentOf(await getJob(id))
  const { [BOARD]: board, ...others } = files
  const digests = board === contentFingerprint(storyboard) ? files : others
  await writeJson(submissionFile(id), { folder: content, known: content, digests } satisfies Submission)
}

export async function mergeFolder(job: JobRecord, folder: FolderInput): Promise<FolderMerge> {
  const work = await contentOf(job)
  const last = await lastSubmission(job, work)
  const { given, digests } = submittedContent(job, folder, last, work)

  // What the agent has left alone is, to its knowledge, as it is in the work.
  const theirs = mergeEdits(last.folder, given, last.known).value
  const { value, conflicts } = mergeEdits(last.known, work, theirs)
  const merged = withSide(value, conflicts, "mine")
  const changed = changedSettings(work.settings, merged.settings)
  return {
    ...(!isSameValue(merged.storyboard, work.storyboard) && {
      storyboard: inOwnWords(merged.storyboard, [await savedStoryboard(job.id), folder.storyboard], job.settings),
    }),
    ...(changed && { settings: changed }),
    ...(merged.sourceText !== work.sourceText && { sourceText: merged.sourceText }),
    keptModules: new Set(Object.keys(work.modules).filter(name => merged.modules[name] === work.modules[name])),
    warnings: conflicts.map(conflict => keptWarning(job.id, folder.codeDir, conflict)),
    remember: () =>
      writeJson(submissionFile(job.id), { folder: given, known: withSide(theirs, conflicts, "mine"), digests }),
  }
}

async function contentOf({ id, settings }: JobRecord): Promise<Content> {
  const folder = join(jobPath(id), "scenes")
  const names = ((await unlessMissing(readdir(folder))) ?? []).filter(name => name.endsWith(".tsx"))
  const read = async (name: string) => [name.slice(0, -".tsx".length), await readFile(join(folder, name), "utf8")]
  return {
    storyboard: inSameWords(await unlessMissing(savedStoryboard(id)), settings),
    settings,
    sourceText: await unlessMissing(readFile(join(jobPath(id), "source.txt"), "utf8")),
    modules: Object.fromEntries(await Promise.all(names.map(read))),
  }
}

const inSameWords = (board: unknown, settings: Fields) => orAsItIs(comparable, board, settings)

/** An input that is as it was brings nothing, whatever has become of it in the work. */
function submittedContent({ settings }: JobRecord, folder: FolderInput, last: Submission, work: Content) {
  const taken = [
    ...(folder.storyboard === undefined ? [] : [BOARD]),
    ...(folder.settings === undefined ? [] : [SETTINGS]),
    ...(folder.sourceText === undefined ? [] : SOURCES),
    ...Object.keys(folder.modules).map(moduleFile),
  ]
  const { files } = folder.sourceSnapshot
  const fresh = taken.filter(name => files[name] !== undefined && files[name] !== last.digests[name])
  const isNew = (name: string) => fresh.includes(name)

  const before = last.folder.settings ?? settings
  const given: Content = {
    storyboard: isNew(BOARD) ? inSameWords(folder.storyboard, settings) : (last.folder.storyboard ?? work.storyboard),
    settings: isNew(SETTINGS)
      ? validateSettings({ ...before, ...normalizeSettingsPatch(before, folder.settings) })
      : last.folder.settings,
    sourceText: SOURCES.some(isNew) ? folder.sourceText : last.folder.sourceText,
    modules: {
      ...last.folder.modules,
      ...Object.fromEntries(Object.entries(folder.modules).filter(([name]) => isNew(moduleFile(name)))),
    },
  }
  return { given, digests: { ...last.digests, ...Object.fromEntries(fresh.map(name => [name, files[name]])) } }
}

async function lastSubmission(job: JobRecord, work: Content): Promise<Submission> {
  const stored = await unlessMissing(readJson<Submission>(submissionFile(job.id)))
  if (!stored) return assumed(job, work)
  // A style that was chosen since draws all scenes anew.
  const asNow = (content: Content) => ({ ...content, storyboard: inSameWords(content.storyboard, job.settings) })
  return { ...stored, folder: asNow(stored.folder), known: asNow(stored.known) }
}

/** For works whose last submission nobody has written down. */
async function assumed(job: JobRecord, work: Content): Promise<Submission> {
  const { versions } = await listJobVersions(job.id)
  const isOnlyOfAgents = versions.some(({ current }) => current) && versions.every(({ source }) => source === "agent")
  const digests = job.sourceSnapshot?.files
  if (!digests || isOnlyOfAgents) return { folder: work, known: work, digests: digests ?? {} }
  // What the user may have changed has no earlier state to go by: wherever the two differ, both have changed it.
  const isAsSubmitted = ([name, text]: [string, string]) => sha256(text) === digests[moduleFile(name)]
  const content = { modules: Object.fromEntries(Object.entries(work.modules).filter(isAsSubmitted)) }
  return { folder: content, known: content, digests }
}

function changedSettings(before: Fields = {}, after: Fields = {}): Fields | undefined {
  const names = [...new Set([...Object.keys(before), ...Object.keys(after)])]
  const changed = names.filter(name => !isSameValue(before[name], after[name]))
  return changed.length ? Object.fromEntries(changed.map(name => [name, after[name] ?? null])) : undefined
}

/** Scenes that one side alone has written stand as they were written. */
function inOwnWords(merged: any, boards: any[], settings: Fields): unknown {
  const written = boards.flatMap(board => {
    const forms = listOf(inSameWords(board, settings)?.scenes)
    return listOf(board?.scenes).map((scene, at) => ({ scene, form: forms[at] }))
  })
  const scenes = listOf(merged?.scenes).map(
    scene => written.find(({ form }) => isSameValue(form, scene))?.scene ?? scene,
  )
  return { ...merged, scenes }
}
