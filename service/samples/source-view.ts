// A sample's source files where a file manager can show them. Out of a packed application they are copied into a folder
// of their own, which is never refreshed or removed: it may hold the user's edits.
import { existsSync } from "node:fs"
import { copyFile as copy, lstat, mkdir, readdir, readFile, realpath, rename, stat, writeFile } from "node:fs/promises"
import { dirname, join, posix } from "node:path"
import { codeOf, failure } from "../../contracts/failure.ts"
import { sha256, sha256OfFile } from "../base/disk/digest.ts"
import { appDir, dataDir, isPackagedApp } from "../base/disk/paths.ts"
import { inTemporaryFolder } from "../base/disk/pending.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"
import { resolveCatalogRef, type SampleEntry } from "../scenes/catalog/catalog.ts"
import { sampleSourcePath } from "../scenes/catalog/recipe.ts"

/**
 * Lies in the finished copy and holds the sample's number and digest, by which isPublished knows
 * the folder as its own.
 */
const MARKER = ".sorvane-source-view"

type SourceView = { path: string; sourceDirectory: string }

type Options = {
  root?: string
  dataRoot?: string
  packaged?: boolean
  /** False only checks the sample. */
  materialize?: boolean
  resolve?: typeof resolveCatalogRef
  copyFile?: (from: string, to: string) => Promise<unknown>
}
/**
 * Paths are relative to the root, each once and in sorted order, so equal sources give equal text
 * and thus an equal digest.
 */
type SourceList = [path: string, digest: string][]
type Extraction = { entry: SampleEntry; root: string; list: SourceList; folder: string; marker: string }

/**
 * Keyed by target folder, so requests for the same copy within this process share one extraction.
 * Another process is dealt with at the rename.
 */
const underWay = new Map<string, Promise<SourceView>>()
const INVALID = { code: "SAMPLE_SOURCE_INVALID", status: 400 }
const UNUSABLE = { code: "SAMPLE_PATH_INVALID", path: "path" }
const changed = () => failure("SAMPLE_SOURCE_CHANGED", { path: "path", status: 409 })

/**
 * Gives the path in the application folder when that can be shown as it is; from a packed
 * application it gives the path in a copy, made on first request.
 */
export async function sampleSourceView(no: unknown, options: Options = {}): Promise<SourceView> {
  const { root = appDir(), dataRoot = dataDir(), packaged = isPackagedApp(root), materialize = true } = options
  const item = await (options.resolve ?? resolveCatalogRef)(no)
  if (item.kind !== "sample") throw failure("SAMPLE_REQUIRED", { ...INVALID, path: "no" })
  const { entry } = item
  const inPlace = viewIn(root, entry)
  // Even without a copy the path has been resolved by now, so materialize: false still reports a
  // sample whose storyboard path is refused.
  if (!packaged || !materialize) return inPlace
  // The number becomes part of a folder name below, so only S with three or four digits is let
  // through.
  if (!/^S\d{3,4}$/.test(item.no)) throw failure("SAMPLE_NUMBER_INVALID", { ...INVALID, path: "no" })

  const list = await sourceList(entry, root)
  const digest = sha256(JSON.stringify(list))
  await mkdir(dataRoot, { recursive: true })
  // The digest in the name gives changed sources a new folder, and an older copy stays untouched
  // beside it.
  const folder = join(await realpath(dataRoot), `sample-source-view-${item.no}-${digest}`)
  if (!underWay.has(folder)) {
    const extraction = extract({ entry, root, list, folder, marker: `${item.no}:${digest}` }, options.copyFile)
    // There is no await between the question and this entry, so a second request can't slip in.
    // The entry goes after success and failure alike, so a failed extraction can be tried again.
    underWay.set(
      folder,
      extraction.finally(() => underWay.delete(folder)),
    )
  }
  return underWay.get(folder)!
}

/**
 * The path below the folder is the same in the application and in a copy, so one function serves
 * both.
 */
function viewIn(folder: string, { storyboard }: SampleEntry): SourceView {
  const path = sampleSourcePath(storyboard, folder)
  return { path, sourceDirectory: dirname(path) }
}

/**
 * Collects the files that make up the sample, with their digests: the paths its entry names, the
 * built-in modules it uses and the translations that exist.
 */
async function sourceList(entry: SampleEntry, root: string): Promise<SourceList> {
  const { storyboard = "", settings, source, codeDir, recipe, modules = [], dir = posix.dirname(storyboard) } = entry
  const isThere = (path: string) => existsSync(join(root, path))
  // A module that the sample's code folder has under the same name is taken from there with the
  // folder, so the built-in one is not needed.
  const builtin = modules.filter((name: string) => !codeDir || !isThere(`${codeDir}/${name}.tsx`))
  // These may be absent and are taken only where they exist, unlike the paths below: one that the
  // entry names but the disk lacks is an error.
  const translations = [
    `${dir}/locales/zh.json`,
    `${dir}/locales/en.json`,
    recipe && posix.join(posix.dirname(recipe), "recipe.en.md"),
  ]
  const digests = new Map<string, string>()

  const take = async (path: string, above: string[] = []): Promise<void> => {
    const real = sampleSourcePath(path, root)
    const found = await stat(real)
    if (found.isFile()) return void digests.set(path, await sha256OfFile(real))
    if (!found.isDirectory()) throw failure("SAMPLE_SOURCE_NOT_FILE", UNUSABLE)
    // above holds only the folders on the way down to this one, so meeting one again would mean
    // going round for ever. The same folder reached by two separate branches is allowed.
    if (above.includes(real)) throw failure("SAMPLE_SOURCE_CIRCLE", UNUSABLE)
    // Hidden files and installed packages are left out of both the copy and the digest, so changes
    // to them make no new folder.
    const names = (await readdir(real)).filter(name => !name.startsWith(".") && name !== "node_modules")
    for (const name of names) await take(`${path}/${name}`, [...above, real])
  }
  const paths = [
    storyboard,
    settings,
    source,
    codeDir,
    recipe,
    ...builtin.map((name: string) => `templates/scenes/${name}.tsx`),
  ]
  for (const path of [...paths, ...translations.filter(path => path && isThere(path))]) if (path) await take(path)
  // Sorted by plain comparison, as the order in which a folder is read must not change the digest.
  return [...digests].sort(([a], [b]) => (a < b ? -1 : 1))
}

/** The folder appears whole, by one rename. Whoever comes second takes the first one's. */
async function extract(job: Extraction, copyFile: Options["copyFile"] = copy): Promise<SourceView> {
  const { entry, root, list, folder, marker } = job
  // A finished copy is given back without comparing its files, so edits in it neither fail the
  // request nor get overwritten.
  if (await isPublished(job)) return viewIn(folder, entry)
  // The staging folder lies beside the target, so the rename stays within one parent folder and
  // moves no content.
  await inTemporaryFolder(join(dirname(folder), `.sample-source-view-${entry.no}-`), async staging => {
    for (const [path, digest] of list) {
      await mkdir(dirname(join(staging, path)), { recursive: true })
      await copyFile(sampleSourcePath(path, root), join(staging, path))
      // The copy is checked, not the source, so both a change since the listing and a damaged copy
      // are caught.
      if ((await sha256OfFile(join(staging, path))) !== digest) throw changed()
    }
    // Catches what single files can't show: one added or removed meanwhile, or changed after its
    // turn. A file that has vanished gives undefined, which differs from the list as well.
    if (JSON.stringify(await unlessMissing(sourceList(entry, root))) !== JSON.stringify(list)) throw changed()
    // Written once all files have been checked, so a folder with the marker is complete. The flag
    // makes it fail if a source file already has that name.
    await writeFile(join(staging, MARKER), marker, { flag: "wx" })
    if (await isPublished(job)) return
    await rename(staging, folder).catch(async error => {
      // These codes can mean that the target already exists, EPERM being the answer on Windows. If
      // the other one is a finished copy it is used; if nothing is there, the original error goes
      // on.
      if (!["EEXIST", "ENOTEMPTY", "EPERM"].includes(codeOf(error) ?? "") || !(await isPublished(job))) throw error
    })
  })
  return viewIn(folder, entry)
}

/**
 * Has three outcomes: false when nothing is there, true for a folder with the right marker, and an
 * error when something else holds the name, so that it is never overwritten.
 */
async function isPublished({ folder, marker }: Extraction): Promise<boolean> {
  const found = await unlessMissing(lstat(folder))
  if (!found) return false
  const file = join(folder, MARKER)
  // Both questions are put to the entries themselves, so a link is accepted neither as the folder
  // nor as its marker.
  const isMarked = found.isDirectory() && (await unlessMissing(lstat(file)))?.isFile()
  if (isMarked && (await readFile(file, "utf8")) === marker) return true
  throw failure("SAMPLE_SOURCE_FOLDER_TAKEN", { ...INVALID, path: "path", status: 409 })
}
