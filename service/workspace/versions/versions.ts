// Every change that reaches the picture of an own work leaves a copy of its sources and picture settings, so that the
// user sees who changed what and returns with one click. Outside works keep their history in the user's own tools.

import { randomUUID } from "node:crypto"
import { lstat, mkdir, readdir, rm } from "node:fs/promises"
import { join } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import { type Fields, fieldsOf, isRecord } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { workKind } from "../../../contracts/work/work-kind.ts"
import { contentFingerprint, parseJson, readJson } from "../../base/common.ts"
import { withFileLock } from "../../base/disk/file-lock.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { logOnce } from "../../base/messages/log-once.ts"
import { getJob, jobPath, patchJob } from "../jobs/job-store.ts"
import { isRestoreCutOff, noteRestore, strikeRestore, takeBackRestore } from "./cut-off-restore.ts"
import { PICTURE_KEYS, pictureSettings } from "./picture-settings.ts"
import { checkSourcePaths, collectSources, invalid, linked, type SourceFiles, writeSources } from "./version-files.ts"

export { pictureSettings }

const KEPT_VERSIONS = 20
const VERSION_ID = /^source-[0-9a-f-]{36}$/

type Work = Partial<JobRecord>
export type VersionAuthor = "me" | "agent" | "system" | "unknown"

export interface SourceState {
  files: SourceFiles
  settings: Fields
  fingerprint: string
}

interface VersionOrigin {
  id: string
  createdAt: string
}

interface Version extends SourceState, VersionOrigin {
  sequence: number
  source: VersionAuthor
  changedScenes: (string | number)[]
  settingsChanged: boolean
  restoredFrom?: VersionOrigin
}

type VersionView = Omit<Version, "files" | "settings" | "fingerprint" | "sequence"> & { current: boolean }

/** A film of its own may also show scenes of an outside project. */
export const externalVersionJob = (job: Work) => workKind(job) !== "own" || Boolean(job.external)

const hasVersions = (job: Work) => !job.hidden && !externalVersionJob(job)

/** The work's sources as they are now, or with the given storyboard; null for works without versions. */
export async function captureJobVersion(job: Work, storyboard?: unknown): Promise<SourceState | null> {
  if (!hasVersions(job)) return null
  const folder = jobPath(job.id!)
  if ((await lstat(folder)).isSymbolicLink()) throw linked()
  const files: SourceFiles = {}
  if (storyboard) {
    files["storyboard.json"] = Buffer.from(`${JSON.stringify(storyboard, null, 2)}\n`).toString("base64")
  } else await collectSources(folder, "storyboard.json", files)
  await collectSources(folder, "source.txt", files)
  await collectSources(folder, "scenes", files)
  return sourceState(files, pictureSettings(job.settings))
}

function sourceState(files: SourceFiles, settings: Fields): SourceState {
  const content: Fields = { ...files }
  if (files["storyboard.json"]) content["storyboard.json"] = storyboardOf(files)
  return { files, settings, fingerprint: contentFingerprint({ files: content, settings: pictureSettings(settings) }) }
}

/** Parsed, so that its layout does not count; as text when it is no JSON. */
function storyboardOf(files: SourceFiles): any {
  const text = Buffer.from(files["storyboard.json"] ?? "", "base64").toString()
  try {
    return parseJson(text)
  } catch {
    return text
  }
}

/** One action at a time on a work's versions. The first one after a kill finds the work as it was before a restore. */
function inVersions<T>(id: string, action: () => Promise<T>): Promise<T> {
  return withFileLock(join(jobPath(id), ".versions.lock"), async () => {
    await takeBackRestore(id)
    return action()
  })
}

/** Before anything is made of the sources, and at the start of a session, when no task of the work runs any more. */
export async function takeBackCutOffRestore(id: string): Promise<void> {
  if (isRestoreCutOff(id)) await inVersions(id, async () => {})
}

/** Newest first. */
async function readVersions(folder: string): Promise<Version[]> {
  const directory = join(folder, "versions")
  const found = await unlessMissing(lstat(directory))
  if (!found) return []
  if (found.isSymbolicLink()) throw linked()
  const versions: Version[] = []
  for (const name of await readdir(directory)) {
    const id = name.replace(/\.json$/, "")
    if (id === name || !VERSION_ID.test(id)) continue
    const file = join(directory, name)
    if ((await lstat(file)).isSymbolicLink()) throw linked()
    const version = await readJson<Version | null>(file).catch(error => {
      if (!(error instanceof SyntaxError)) throw error
    })
    if (typeof version?.id === "string" && version.id !== id) throw invalid("VERSION_INVALID")
    if (version?.id !== id || !isRecord(version.files) || !isRecord(version.settings)) {
      logOnce(`版本文件已损坏，已跳过：${file}`)
      continue
    }
    versions.push({
      ...version,
      // Worked out when it is asked for: every compile reads all versions, and needs that of the newest only.
      get fingerprint() {
        return sourceState(version.files, version.settings).fingerprint
      },
    })
  }
  return versions.sort((a, b) => b.sequence - a.sequence)
}

function view(version: Version, current: boolean): VersionView {
  const { id, createdAt, source, changedScenes, settingsChanged, restoredFrom } = version
  return { id, createdAt, source, changedScenes, settingsChanged, ...(restoredFrom && { restoredFrom }), current }
}

interface VersionOptions {
  source?: string
  restoredFrom?: VersionOrigin
}

async function saveVersion(folder: string, state: SourceState, options: VersionOptions): Promise<VersionView> {
  const kept = await readVersions(folder)
  const newest = kept.at(0)
  if (newest?.fingerprint === state.fingerprint) return view(newest, true)

  const { source, restoredFrom } = options
  const { files, settings, fingerprint } = state
  const version: Version = {
    files,
    settings,
    fingerprint,
    id: `source-${randomUUID()}`,
    createdAt: new Date().toISOString(),
    sequence: (newest?.sequence ?? 0) + 1,
    source: source === "me" || source === "agent" || source === "system" ? source : "unknown",
    changedScenes: changedScenes(files, newest?.files ?? {}),
    settingsChanged: newest !== undefined && differ(settings, pictureSettings(newest.settings)),
    ...(restoredFrom && { restoredFrom }),
  }
  const directory = join(folder, "versions")
  await mkdir(directory, { recursive: true })
  await replaceFile(join(directory, `${version.id}.json`), `${JSON.stringify(version)}\n`)
  for (const { id } of kept.slice(KEPT_VERSIONS - 1)) await rm(join(directory, `${id}.json`), { force: true })
  return view(version, true)
}

const differ = (a: unknown, b: unknown) => contentFingerprint(a ?? null) !== contentFingerprint(b ?? null)

/** The ids of the scenes that look different: their entry in the storyboard or the code that draws them has changed. */
function changedScenes(files: SourceFiles, previous: SourceFiles): (string | number)[] {
  const scenes = scenesOf(files)
  const previousScenes = scenesOf(previous)
  const all = [...previousScenes, ...scenes]
  const ids = [...new Set(all.map(scene => scene.id))]
  const code = Object.keys({ ...previous, ...files }).filter(path => path.startsWith("scenes/"))
  const changedCode = new Set(code.filter(path => files[path] !== previous[path]))

  const modules = new Set(all.map(moduleFile))
  const sharedChanged = [...changedCode].some(path => !modules.has(path))
  if (sharedChanged) return ids

  const drawnAnew = new Set(all.filter(scene => changedCode.has(moduleFile(scene)!)).map(scene => scene.id))
  const withId = (list: Fields[], id: unknown) => list.find(scene => scene.id === id)
  return ids.filter(id => drawnAnew.has(id) || differ(withId(scenes, id), withId(previousScenes, id)))
}

type StoredScene = Fields & { id: string | number }

function scenesOf(files: SourceFiles): StoredScene[] {
  const scenes = storyboardOf(files)?.scenes
  if (!Array.isArray(scenes)) return []
  return scenes.filter(scene => /^(string|number)$/.test(typeof fieldsOf(scene).id))
}

function moduleFile(scene: StoredScene): string | undefined {
  const { id, params } = fieldsOf(scene.component)
  return id === "scene.code" ? `scenes/${fieldsOf(params).module}.tsx` : undefined
}

interface SnapshotOptions extends VersionOptions {
  /** Only when the work has no version yet: its state from before the first edit. */
  baselineOnly?: boolean
  state?: SourceState | null
  /** The compile that the state belongs to: nothing is saved once a newer one has started. */
  compilationToken?: string | null
}

export async function snapshotJobVersion(id: string, options: SnapshotOptions = {}): Promise<VersionView | null> {
  const { baselineOnly = false, compilationToken } = options
  if (!hasVersions(await getJob(id))) return null
  const folder = jobPath(id)
  return inVersions(id, async () => {
    if (baselineOnly && (await readVersions(folder)).length > 0) return null
    const job = await getJob(id)
    if (compilationToken && job.compilationToken !== compilationToken) return null
    const state = options.state ?? (await captureJobVersion(job))
    return state && saveVersion(folder, state, options)
  })
}

export async function listJobVersions(id: string): Promise<{ external: boolean; versions: VersionView[] }> {
  const job = await getJob(id)
  const external = externalVersionJob(job)
  if (!hasVersions(job)) return { external, versions: [] }
  const folder = jobPath(id)
  return inVersions(id, async () => {
    const kept = await readVersions(folder)
    const present = await captureJobVersion(job)
    const current = kept.find(version => version.fingerprint === present?.fingerprint)
    return { external, versions: kept.map(version => view(version, version === current)) }
  })
}

interface RestoreSteps {
  enqueue: (id: string, options: Fields) => unknown
  isQueued?: (id: string) => boolean | Promise<boolean>
}

/** Returns a work to one of its versions and queues the new picture. A failure leaves the work as it was. */
export async function restoreJobVersion(
  id: string,
  versionId: string,
  { enqueue, isQueued = () => false }: RestoreSteps,
): Promise<{ ok: true }> {
  if (typeof versionId !== "string" || !VERSION_ID.test(versionId)) throw invalid("VERSION_INVALID")
  if (!hasVersions(await getJob(id))) throw failure("VERSION_EXTERNAL", { status: 400 })
  const folder = jobPath(id)
  return inVersions(id, async () => {
    const job = await getJob(id)
    if ((await isQueued(id)) || job.status === "running" || job.status === "queued") {
      throw failure("VERSION_RESTORE_BUSY", { code: "JOB_BUSY", status: 409 })
    }
    const version = (await readVersions(folder)).find(kept => kept.id === versionId)
    if (!version) throw failure("VERSION_MISSING", { status: 404 })
    const present = await captureJobVersion(job)
    if (!present) throw invalid("VERSION_STORYBOARD_MISSING")
    // What the user has now is on disk before anything is touched, whatever happens below.
    await saveVersion(folder, present, { source: "unknown" })

    // Nothing has to be undone when this refuses.
    await checkSourcePaths(folder, version.files, present.files)
    const otherSettings = Object.entries(job.settings).filter(([key]) => !PICTURE_KEYS.includes(key))
    const settings = { ...Object.fromEntries(otherSettings), ...pictureSettings(version.settings) }
    const restoredFrom = { id: version.id, createdAt: version.createdAt }
    const { beforeRef, compilationToken } = job
    await noteRestore(id, {
      before: { files: present.files, settings: job.settings, beforeRef, compilationToken },
      after: { files: version.files, settings: settings as JobRecord["settings"] },
    })
    try {
      await writeSources(folder, version.files, present.files)
      await patchJob(id, { settings: settings as JobRecord["settings"], beforeRef: null })
      await enqueue(id, { fromStoryboard: true, compileOnly: true, versionSource: "me", restoredFrom })
    } catch (error) {
      await takeBackRestore(id).catch(reason => console.error("版本恢复未能完整撤回：", reason))
      throw error
    }
    await strikeRestore(id)
    return { ok: true }
  })
}
