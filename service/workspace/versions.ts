// Every change that reaches the picture of an own work leaves a copy of its sources and picture settings, so that the
// user sees who changed what and returns with one click. Outside works keep their history in the user's own tools.
import { randomUUID } from "node:crypto"
import { lstat, mkdir, readdir, readFile, rename, rm, rmdir, unlink, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { contentFingerprint, readJson } from "./common.ts"
import { withFileLock } from "./file-lock.ts"
import { getJob, type JobRecord, jobPath, patchJob } from "./job-store.ts"

/**
 * The newest version counts among these: saveVersion keeps 19 older files beside the one it has
 * just written.
 */
const KEPT_VERSIONS = 20
/**
 * Tests both the file names in the versions folder and the id that a caller asks to restore. A
 * name of 16 hex digits, as other snapshots in the same folder have, does not match and is passed
 * over.
 */
const VERSION_ID = /^source-[0-9a-f-]{36}$/
/**
 * Neither collected nor accepted in the paths of a version. A restore therefore leaves such
 * folders where they are, even when the sources around them go.
 */
const SKIPPED = new Set(["node_modules", ".git", ".DS_Store"])

/** The settings that change the picture; all others stay as they are when a version returns. */
const PICTURE_KEYS = [
  "exportResolution",
  "aspectPreset",
  "platform",
  "width",
  "height",
  "fps",
  "targetSeconds",
  "voice",
  "speechRate",
  "narration",
  "voiceMuted",
  "tts",
  "presenter",
  "showSourceBadge",
  "visualStyle",
  "typographyPreset",
  "language",
  "brandOutro",
  "outroMusic",
  "outroStyle",
  "brandOutroCustom",
  "musicFile",
  "musicVolume",
  "musicDuckDb",
  "sfx",
  "theme",
  "direction",
  "sceneHolds",
  "sentencePauses",
  "rangeThemes",
  "sentenceGapSeconds",
  "captionStyle",
  "maxDurationSeconds",
  "sceneAssets",
  "templateId",
]

const ASPECTS = new Map([
  ["1920x1080", "16:9"],
  ["1080x1920", "9:16"],
  ["1080x1080", "1:1"],
])

type Fields = Record<string, any>
type Work = Partial<JobRecord>
export type VersionAuthor = "me" | "agent" | "system" | "unknown"

/** A work's sources: paths in its folder to the base64 of the bytes. */
type SourceFiles = Record<string, string>

/**
 * `files` holds the exact bytes for a restore, while the fingerprint is taken from a normalised
 * form. Two states with equal fingerprints count as the same version even if their bytes differ,
 * for example in the indentation of the storyboard.
 */
export interface SourceState {
  files: SourceFiles
  settings: Fields
  fingerprint: string
}

/**
 * Copied into the restored version, so that it can still be told where it came from after the
 * original has been pruned.
 */
interface VersionOrigin {
  id: string
  createdAt: string
}

interface Version extends SourceState, VersionOrigin {
  /**
   * Gives the order of the history, so that a clock that was set back cannot shuffle it.
   */
  sequence: number
  source: VersionAuthor
  /**
   * Worked out against the newest version at the time of saving and then stored, so it holds even
   * when that predecessor is deleted.
   */
  changedScenes: (string | number)[]
  settingsChanged: boolean
  restoredFrom?: VersionOrigin
}

/**
 * What callers get to see, without the file contents. `current` is worked out for each answer and
 * never stored.
 */
export type VersionView = Omit<Version, "files" | "settings" | "fingerprint" | "sequence"> & { current: boolean }

function refusal(code: string, status: number, message: string): Error {
  return Object.assign(new Error(message), { code, status })
}
const invalid = (message: string) => refusal("VERSION_INVALID", 400, message)
const linked = () => refusal("VERSION_SOURCE_LINK", 400, "源码含链接，无法保存版本")

export function externalVersionJob(job: Work): boolean {
  const { externalSource, external, sourceVideo, sourceHtml, kind } = job
  return Boolean(externalSource || external || sourceVideo || sourceHtml || String(kind ?? "").startsWith("external-"))
}

/**
 * Asked before versions are captured, saved, listed or restored, so hidden works are treated like
 * outside ones throughout.
 */
const hasVersions = (job: Work) => !job.hidden && !externalVersionJob(job)

/** In one form, so that a default of a form or the case of a colour never counts as a change. */
export function pictureSettings(settings: Fields = {}): Fields {
  const picture: Fields = {}
  // Keys outside the list, such as `llm`, never reach the fingerprint, so changing them makes no
  // new version.
  for (const key of PICTURE_KEYS) if (Object.hasOwn(settings, key)) picture[key] = settings[key]
  // An unset limit may be stored as null or be missing altogether; both must give the same
  // fingerprint.
  if (isAbsent(picture.maxDurationSeconds)) delete picture.maxDurationSeconds
  picture.platform = settings.platform ?? "generic"
  picture.typographyPreset = settings.typographyPreset ?? "science"
  const aspect = ASPECTS.get(`${settings.width}x${settings.height}`)
  // An aspect that was chosen wins over the derived one. 1920x1080 without one becomes "16:9",
  // while 1280x720 is not in the table and gets none.
  if (aspect) picture.aspectPreset = settings.aspectPreset ?? aspect
  // Written even when the settings have no `tts`, which then becomes { fallback: true }. Only null
  // and undefined are replaced, so an explicit false stays.
  picture.tts = { ...settings.tts, fallback: settings.tts?.fallback ?? true }
  if (settings.theme) picture.theme = lowerColours(settings.theme)
  if (Array.isArray(settings.rangeThemes)) {
    picture.rangeThemes = settings.rangeThemes.map(range =>
      range?.theme ? { ...range, theme: lowerColours(range.theme) } : range,
    )
  }
  return picture
}

const isAbsent = (value: unknown) => value === undefined || value === null

function lowerColours(theme: Fields): Fields {
  // Only six-digit hex colours at the top level of the theme are lowered: "#FFAA00" becomes
  // "#ffaa00", while "#FFF" and names keep their case.
  const isColour = (value: unknown) => typeof value === "string" && /^#[0-9a-f]{6}$/i.test(value)
  const entries = Object.entries(theme).map(([key, value]) => [key, isColour(value) ? value.toLowerCase() : value])
  return Object.fromEntries(entries)
}

/** The work's sources as they are now, or with the given storyboard; null for works without versions. */
export async function captureJobVersion(job: Work, storyboard?: unknown): Promise<SourceState | null> {
  if (!hasVersions(job)) return null
  const folder = jobPath(job.id!)
  // collect checks only what lies below the folder, so the folder itself has to be checked here.
  if ((await lstat(folder)).isSymbolicLink()) throw linked()
  const files: SourceFiles = {}
  if (storyboard) {
    files["storyboard.json"] = Buffer.from(`${JSON.stringify(storyboard, null, 2)}\n`).toString("base64")
  } else await collect(folder, "storyboard.json", files)
  await collect(folder, "source.txt", files)
  await collect(folder, "scenes", files)
  return sourceState(files, pictureSettings(job.settings))
}

async function collect(folder: string, path: string, files: SourceFiles): Promise<void> {
  const file = join(folder, path)
  // Files may vanish between this look and the read below. That counts as absent and does not make
  // the capture fail.
  const found = await unlessMissing(lstat(file))
  if (found?.isSymbolicLink()) throw linked()
  if (found?.isFile()) {
    const bytes = await unlessMissing(readFile(file))
    if (bytes) files[path] = bytes.toString("base64")
  }
  if (!found?.isDirectory()) return
  const names = (await unlessMissing(readdir(file))) ?? []
  // Sorted, so that the order in which the file system lists names does not matter. The keys are
  // joined with "/" on every platform, as isSourcePath expects.
  for (const name of names.sort()) if (!SKIPPED.has(name)) await collect(folder, `${path}/${name}`, files)
}

/**
 * ENOTDIR counts as missing too: it comes when a parent in the path is a file, as for
 * scenes/one.tsx/inner.tsx while scenes/one.tsx is a file. Other errors, such as denied access,
 * still reach the caller.
 */
async function unlessMissing<T>(operation: Promise<T>): Promise<T | undefined> {
  try {
    return await operation
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code !== "ENOENT" && code !== "ENOTDIR") throw error
  }
}

function sourceState(files: SourceFiles, settings: Fields): SourceState {
  // A copy, because the parsed storyboard may only go into the fingerprint; `files` must keep its
  // base64 for a restore.
  const content: Fields = { ...files }
  if (files["storyboard.json"]) content["storyboard.json"] = storyboardOf(files)
  return { files, settings, fingerprint: contentFingerprint({ files: content, settings: pictureSettings(settings) }) }
}

/** Parsed, so that its layout does not count; as text when it is no JSON. */
function storyboardOf(files: SourceFiles): any {
  const text = Buffer.from(files["storyboard.json"] ?? "", "base64").toString()
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

const lockOf = (folder: string) => join(folder, ".versions.lock")

/** Newest first. */
async function readVersions(folder: string): Promise<Version[]> {
  const directory = join(folder, "versions")
  const found = await unlessMissing(lstat(directory))
  if (!found) return []
  if (found.isSymbolicLink()) throw linked()
  const versions: Version[] = []
  for (const name of await readdir(directory)) {
    const id = name.replace(/\.json$/, "")
    // A name that does not end in .json is equal to its id here, which also skips a .tmp file left
    // by a write that was cut off.
    if (id === name || !VERSION_ID.test(id)) continue
    const file = join(directory, name)
    if ((await lstat(file)).isSymbolicLink()) throw linked()
    const version = await readJson<Version | null>(file)
    // A version file that was renamed or copied is refused, and the whole reading with it.
    if (version?.id !== id) throw invalid("版本编号无效")
    // Replaces the stored fingerprint by one computed now, so that versions saved under other
    // rules for the normal form still compare with the present state.
    versions.push({ ...version, ...sourceState(version.files, version.settings) })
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

/**
 * The caller must hold the versions' lock: the comparison, the next sequence number and the
 * pruning all rest on the list read here.
 */
async function saveVersion(folder: string, state: SourceState, options: VersionOptions): Promise<VersionView> {
  const kept = await readVersions(folder)
  const newest = kept.at(0)
  // Only the newest version is compared. Going from A to B and back to A therefore gives three
  // versions, while saving A twice gives one.
  if (newest?.fingerprint === state.fingerprint) return view(newest, true)

  const { source, restoredFrom } = options
  const { files, settings, fingerprint } = state
  // The first version has sequence 1, names all its scenes as changed and reports no change of
  // settings, as there is nothing to compare them with. A source that is not one of the known
  // authors is stored as "unknown".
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
  const file = join(directory, `${version.id}.json`)
  try {
    // Written aside, flushed and then renamed, so that a reader finds either no file or a whole
    // one under the final name.
    await writeFile(`${file}.tmp`, `${JSON.stringify(version)}\n`, { flush: true })
    await rename(`${file}.tmp`, file)
  } finally {
    await rm(`${file}.tmp`, { force: true })
  }
  // Newest first, so with 20 kept versions this drops the one at index 19. It runs after the new
  // file is in place: a failed write costs no old version.
  for (const { id } of kept.slice(KEPT_VERSIONS - 1)) await rm(join(directory, `${id}.json`), { force: true })
  return view(version, true)
}

/**
 * A scene that exists on one side only is compared with null and so counts as changed.
 */
const differ = (a: unknown, b: unknown) => contentFingerprint(a ?? null) !== contentFingerprint(b ?? null)

/** The ids of the scenes that look different: their entry in the storyboard or the code that draws them has changed. */
function changedScenes(files: SourceFiles, previous: SourceFiles): (string | number)[] {
  const scenes = scenesOf(files)
  const previousScenes = scenesOf(previous)
  // Scenes of both storyboards, the earlier ones first, so removed scenes are reported too: going
  // from a, b to a, c gives the ids a, b, c.
  const all = [...previousScenes, ...scenes]
  const ids = [...new Set(all.map(scene => scene.id))]
  const code = Object.keys({ ...previous, ...files }).filter(path => path.startsWith("scenes/"))
  const changedCode = new Set(code.filter(path => files[path] !== previous[path]))

  const modules = new Set(all.map(moduleFile))
  // A changed file that is no scene's own module, such as scenes/lib/shared.ts, may be used by any
  // scene, so all of them count as changed.
  const sharedChanged = [...changedCode].some(path => !modules.has(path))
  if (sharedChanged) return ids

  const drawnAnew = new Set(all.filter(scene => changedCode.has(moduleFile(scene)!)).map(scene => scene.id))
  const withId = (list: Fields[], id: unknown) => list.find(scene => scene.id === id)
  // Scenes are matched by id, not by place: moving one within the storyboard does not mark it as
  // changed.
  return ids.filter(id => drawnAnew.has(id) || differ(withId(scenes, id), withId(previousScenes, id)))
}

function scenesOf(files: SourceFiles): Fields[] {
  const scenes = storyboardOf(files)?.scenes
  if (!Array.isArray(scenes)) return []
  return scenes.filter(scene => typeof scene?.id === "string" || typeof scene?.id === "number")
}

function moduleFile({ component }: Fields): string | undefined {
  // The module "one" gives scenes/one.tsx. Scenes with another component have no file of their own
  // and yield undefined.
  return component?.id === "scene.code" ? `scenes/${component.params?.module}.tsx` : undefined
}

export interface SnapshotOptions extends VersionOptions {
  /** Only when the work has no version yet: its state from before the first edit. */
  baselineOnly?: boolean
  /**
   * When missing or null, the state is captured from disk once the lock is held.
   */
  state?: SourceState | null
  /** The compile that the state belongs to: nothing is saved once a newer one has started. */
  compilationToken?: string | null
}

export async function snapshotJobVersion(id: string, options: SnapshotOptions = {}): Promise<VersionView | null> {
  const { baselineOnly = false, compilationToken } = options
  if (!hasVersions(await getJob(id))) return null
  const folder = jobPath(id)
  return withFileLock(lockOf(folder), async () => {
    if (baselineOnly && (await readVersions(folder)).length > 0) return null
    // Read again, since the job may have changed while this call waited for the lock.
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
  return withFileLock(lockOf(folder), async () => {
    const kept = await readVersions(folder)
    const present = await captureJobVersion(job)
    // Compared with what is on disk now, so no version is current after an edit that was not
    // saved. When several versions have this content, only the newest is marked.
    const current = kept.find(version => version.fingerprint === present?.fingerprint)
    return { external, versions: kept.map(version => view(version, version === current)) }
  })
}

export interface RestoreSteps {
  /**
   * Awaited as the last step of a restore; when it throws or rejects, files and settings are put
   * back.
   */
  enqueue: (id: string, options: Fields) => unknown
  isQueued?: (id: string) => boolean | Promise<boolean>
}

/** Returns a work to one of its versions and queues the new picture. A failure leaves the work as it was. */
export async function restoreJobVersion(
  id: string,
  versionId: string,
  { enqueue, isQueued = () => false }: RestoreSteps,
): Promise<{ ok: true }> {
  // Comes before any reading, as the id later has to name a file. The type is checked as well,
  // because it does not bind callers at run time.
  if (typeof versionId !== "string" || !VERSION_ID.test(versionId)) throw invalid("版本编号无效")
  if (!hasVersions(await getJob(id))) throw refusal("VERSION_EXTERNAL", 400, "外部工程请用 git 回退")
  const folder = jobPath(id)
  return withFileLock(lockOf(folder), async () => {
    const job = await getJob(id)
    if ((await isQueued(id)) || job.status === "running" || job.status === "queued") {
      throw refusal("JOB_BUSY", 409, "任务处理中，请稍后撤销")
    }
    // The version is in memory from here on. That matters when it is the oldest of 20: saving the
    // present state below may delete its file.
    const version = (await readVersions(folder)).find(kept => kept.id === versionId)
    if (!version) throw refusal("VERSION_MISSING", 404, "版本已清理，请选择其他版本")
    const present = await captureJobVersion(job)
    if (!present) throw invalid("缺少分镜，无法恢复版本")
    // What the user has now is on disk before anything is touched, whatever happens below.
    await saveVersion(folder, present, { source: "unknown" })

    // Nothing has to be undone when this refuses.
    await checkPaths(folder, version.files, present.files)
    // Settings outside the picture keep their present value. A picture setting that the version
    // lacks disappears: an `fps` added since is gone after the restore.
    const otherSettings = Object.entries(job.settings).filter(([key]) => !PICTURE_KEYS.includes(key))
    const settings = { ...Object.fromEntries(otherSettings), ...pictureSettings(version.settings) }
    const restoredFrom = { id: version.id, createdAt: version.createdAt }
    try {
      // Files and settings must both be in place before the work is queued, since the compile
      // starts from them.
      await writeFiles(folder, version.files, present.files)
      await patchJob(id, { settings: settings as JobRecord["settings"], beforeRef: null })
      await enqueue(id, { fromStoryboard: true, compileOnly: true, versionSource: "me", restoredFrom })
    } catch (error) {
      // The arguments of writeFiles change places: the former files are the goal, the version's
      // files are what may be on disk. Both steps are tried even if one fails; their errors are
      // only logged, and the caller gets the one that began it.
      const undone = await Promise.allSettled([
        writeFiles(folder, present.files, version.files),
        patchJob(id, { settings: job.settings, beforeRef: job.beforeRef ?? null }),
      ])
      for (const step of undone) if (step.status === "rejected") console.error("版本恢复未能完整撤回：", step.reason)
      throw error
    }
    return { ok: true }
  })
}

/** Before a file is touched: a damaged version must not write or remove anything but a work's own sources. */
async function checkPaths(folder: string, ...states: SourceFiles[]): Promise<void> {
  const paths = states.flatMap(files => Object.keys(files))
  if (!paths.every(isSourcePath)) throw invalid("版本文件路径无效")
  // Parents are looked at too, since lstat on a full path follows links in its folders.
  // scenes/a/b.tsx is checked as scenes, scenes/a and scenes/a/b.tsx.
  for (const part of new Set(paths.flatMap(withFolders))) {
    if ((await unlessMissing(lstat(join(folder, part))))?.isSymbolicLink()) throw linked()
  }
}

function withFolders(path: string): string[] {
  return path.split("/").map((_, index, parts) => parts.slice(0, index + 1).join("/"))
}

function isSourcePath(path: string): boolean {
  if (path === "storyboard.json" || path === "source.txt") return true
  const [root, ...parts] = path.split("/")
  // Refuses what could lead out of the folder or be read as another path: "scenes/../x",
  // "scenes//x" and a backslash all fail. "scenes" alone fails as well, having no parts.
  const isName = (part: string) => !["", ".", ".."].includes(part) && !SKIPPED.has(part) && !/[\\\0]/.test(part)
  return root === "scenes" && parts.length > 0 && parts.every(isName)
}

/** Makes the sources on disk (`present`) those of `files`. Each one is replaced whole, once all of them are written. */
async function writeFiles(folder: string, files: SourceFiles, present: SourceFiles): Promise<void> {
  await checkPaths(folder, files, present)
  // Inside the work's folder, so that the renames below stay on one file system. Files are staged
  // under their index and need no subfolders there.
  const staging = join(folder, `.restore-${randomUUID()}`)
  const paths = Object.keys(files)
  try {
    await mkdir(staging)
    for (const [index, path] of paths.entries()) {
      await writeFile(join(staging, String(index)), Buffer.from(files[path], "base64"), { flush: true })
    }
    // Removal comes before the new files move in: where scenes/one.tsx was a file and is to become
    // a folder, the file has to be gone before mkdir.
    for (const path of Object.keys(present)) {
      if (!Object.hasOwn(files, path)) await unlessMissing(unlink(join(folder, path)))
    }
    for (const [index, path] of paths.entries()) {
      const file = join(folder, path)
      await mkdir(dirname(file), { recursive: true })
      // A rename cannot put a file in the place of a folder, so folders left empty by the removal
      // above go first.
      await removeEmptyFolder(file)
      await rename(join(staging, String(index)), file)
    }
  } finally {
    await rm(staging, { recursive: true, force: true })
  }
}

/** Folders stay when their last file goes, unless a file is to come in their place. */
async function removeEmptyFolder(path: string): Promise<void> {
  if (!(await unlessMissing(lstat(path)))?.isDirectory()) return
  for (const name of await readdir(path)) await removeEmptyFolder(join(path, name))
  // Fails when a file is still inside, for example in a skipped folder, so nothing that the
  // version does not know is deleted.
  await rmdir(path)
}
