// The store edition may touch a folder of the user's only with a grant from the system's picker, started anew in every
// run. In the direct edition everything is in place, and nothing is stored.
import { access, constants, mkdir, readFile, realpath, stat } from "node:fs/promises"
import { dirname, isAbsolute, join, resolve } from "node:path"
import { codeOf, errorSaying } from "../../contracts/failure.ts"
import { fieldsOf, listOf } from "../../contracts/values.ts"
import { isInside } from "../../service/base/disk/is-inside.ts"
import { replaceFileSync } from "../../service/base/disk/replace-file.ts"
import { t } from "../i18n.ts"
import type { OpenOptions } from "../shell/types.ts"

/**
 * A warning code comes with "copied" when access was wanted and could not be had. A caller that
 * asked for "copied" itself gets none.
 */
export type Access = { mode: "in-place" | "copied"; warningCode?: string }
type PickerResult = { canceled?: boolean; filePaths: string[]; bookmarks?: string[] }
export type Choose = (options: OpenOptions) => Promise<PickerResult>
export type ExternalAccess = ReturnType<typeof createExternalBookmarkAccess>

/**
 * What is written to the file. A grant is its live counterpart: it holds the real path that was
 * probed, and the function that gives the access back.
 */
type Bookmark = { directory: string; bookmark: string }
type Grant = { resolved: string; stop(): void }

interface AccessOptions {
  mas: boolean
  directory: string
  startAccessing(bookmark: string): (() => void) | null | undefined
  /** Answers the real path of a folder that can be read and written. */
  probe?(folder: string): Promise<string>
}

/**
 * Both constants are shared, so `remember` and `authorize` spread them into a new object for their
 * callers.
 */
const IN_PLACE: Access = { mode: "in-place" }
const FALLBACK: Access = { mode: "copied", warningCode: "EXTERNAL_BOOKMARK_UNAVAILABLE" }

export const accessRefused = (code: string) => errorSaying(t(`errors.${code}`), { code, status: 403 })

/**
 * Holds the state of one run. A bookmark becomes a grant in `activate`, which both `restore` and
 * `keep` go through, and `authorize` judges paths by the live grants alone.
 */
export function createExternalBookmarkAccess({ mas, directory, startAccessing, probe = usableFolder }: AccessOptions) {
  const file = join(directory, "external-directory-bookmarks.json")
  // Also holds folders whose bookmark could not be started, so that the next save writes them back
  // instead of dropping them.
  const records = new Map<string, Bookmark>()
  // The key is the folder as it was chosen, not its real path, so choosing the same folder again
  // replaces its grant.
  const grants = new Map<string, Grant>()
  const prompts = new Map<string, Promise<void>>()
  // The end of the queue of choices. `keep` turns its failures into an answer, so one failed
  // choice does not block those after it.
  let choices: Promise<unknown> = Promise.resolve()
  let isDisposed = false

  async function activate({ directory: folder, bookmark }: Bookmark): Promise<Grant> {
    const stop = startAccessing(bookmark)
    if (typeof stop !== "function") throw new Error("Bookmark access unavailable")
    try {
      const resolved = await probe(folder)
      // `dispose` may have run during the probe. It could not see this grant, which is not in the
      // map yet, so the grant has to be stopped here.
      if (isDisposed) throw new Error("Bookmark access disposed")
      return { resolved, stop }
    } catch (error) {
      end({ stop })
      throw error
    }
  }

  // Answers the folders that could not be opened again. One failure does not keep the others from
  // being tried.
  async function restore(): Promise<string[]> {
    const failed: string[] = []
    for (const record of mas && !isDisposed ? await storedBookmarks(file) : []) {
      const folder = record.directory
      records.set(folder, record)
      try {
        // A folder that already has a grant is not started a second time, since the earlier stop
        // function would be lost.
        if (!grants.has(folder)) grants.set(folder, await activate(record))
      } catch {
        failed.push(folder)
      }
    }
    return failed
  }

  /** The folder's earlier grant ends only when the new one works and is stored. */
  async function keep(record: Bookmark): Promise<Access> {
    const folder = record.directory
    let grant: Grant | undefined
    try {
      // A picker that returned no bookmark ends here, before anything is started or written.
      if (!record.bookmark || isDisposed) return FALLBACK
      grant = await activate(record)
      await mkdir(directory, { recursive: true })
      // Checked again because `mkdir` gave `dispose` another chance to run. From here to the end
      // nothing waits, so the file, the records and the grants change together.
      if (isDisposed) throw new Error("Bookmark access disposed")
      // Works on a copy, so that `records` stays as it was if the write fails. A folder that is
      // chosen again replaces its entry and adds no second one.
      const directories = [...new Map(records).set(folder, record).values()]
      replaceFileSync(file, `${JSON.stringify({ version: 1, directories })}\n`, { mode: 0o600, flush: true })
    } catch {
      end(grant)
      return FALLBACK
    }
    records.set(folder, record)
    end(grants.get(folder))
    grants.set(folder, grant)
    return IN_PLACE
  }

  // Null means that nothing was chosen. Of several chosen folders the first one counts, together
  // with the first bookmark.
  async function remember(chosen: PickerResult): Promise<({ dir: string } & Access) | null> {
    if (chosen?.canceled || !chosen?.filePaths?.[0]) return null
    const dir = resolve(chosen.filePaths[0])
    if (!mas) return { dir, ...IN_PLACE }
    // Choices are kept one after the other. Run side by side, a slow probe could let the earlier
    // of two choices for one folder win.
    const kept = choices.then(() => keep({ directory: dir, bookmark: chosen.bookmarks?.[0] ?? "" }))
    choices = kept
    return { dir, ...(await kept) }
  }

  async function authorize(source: unknown, mode?: unknown): Promise<Access> {
    if (mode === "copied") return { mode }
    if (!mas) return { ...IN_PLACE }
    // The real path is compared, so a link within a granted folder that leads out of it is not in
    // place. A relative path or one that does not resolve falls back to copying.
    const real = typeof source === "string" && isAbsolute(source) && (await realpath(source).catch(() => ""))
    return { ...(real && authorizedRoots().some(root => isInside(root, real)) ? IN_PLACE : FALLBACK) }
  }

  const authorizedRoots = () => [...grants.values()].map(({ resolved }) => resolved)
  const isGranted = async (source: string) => (await authorize(source)).mode === "in-place"
  // The picker hands out bookmarks only when asked to, and without one `keep` has nothing to
  // store.
  const dialogOptions = (options: OpenOptions) => (mas ? { ...options, securityScopedBookmarks: true } : options)

  async function prompt(source: string, choose: Choose): Promise<void> {
    const texts = { title: t("desktop.previewAccessTitle"), message: t("desktop.previewAccessMessage") }
    const defaultPath = await proposedFolder(source)
    const chosen = await remember(await choose(dialogOptions({ ...texts, defaultPath, properties: ["openDirectory"] })))
    if (!chosen) throw accessRefused("PREVIEW_ACCESS_DENIED")
    // The user may have picked some other folder. That grant is kept, but the link still fails,
    // because its own path is not covered.
    if (chosen.mode !== "in-place" || !(await isGranted(source))) throw accessRefused("PREVIEW_BOOKMARK_UNAVAILABLE")
  }

  return {
    mas,
    authorizedRoots,
    dialogOptions,
    restore,
    remember,
    authorize,
    /** For links, which never copy silently. Several to one path ask once. */
    async requestPath(source: string, choose: Choose): Promise<void> {
      if (await isGranted(source)) return
      const path = resolve(source)
      // Nothing waits between this check and the entry in the map, so two calls cannot both open a
      // picker. The entry goes when the prompt ends, and a later link may ask again.
      if (!prompts.has(path))
        prompts.set(
          path,
          prompt(path, choose).finally(() => prompts.delete(path)),
        )
      await prompts.get(path)
    },
    dispose(): void {
      // Set first, so that a grant still being activated stops itself. The stored file stays for
      // the next run.
      isDisposed = true
      for (const grant of grants.values()) end(grant)
      grants.clear()
    },
  }
}

function end(grant: Pick<Grant, "stop"> | undefined): void {
  try {
    grant?.stop()
  } catch {
    // The system ends it with the process at the latest.
  }
}

async function usableFolder(folder: string): Promise<string> {
  await access(folder, constants.R_OK | constants.W_OK)
  return realpath(folder)
}

/**
 * A path that does not exist is judged by its ending: a missing /a/film.MP4 proposes /a, a missing
 * /a/b proposes /a/b itself.
 */
async function proposedFolder(path: string): Promise<string> {
  const found = await stat(path).catch(() => undefined)
  const isFolder = found ? found.isDirectory() : !/\.(html?|mp4|mov|webm)$/i.test(path)
  return isFolder ? path : dirname(path)
}

async function storedBookmarks(file: string): Promise<Bookmark[]> {
  try {
    const stored = JSON.parse(await readFile(file, "utf8"))
    // Another version counts as an empty list. Within version 1 an unusable entry is dropped by
    // itself and the rest are kept.
    const entries = stored?.version === 1 ? listOf(stored.directories).map(fieldsOf) : []
    return entries.flatMap(({ directory, bookmark }) => {
      if (typeof directory !== "string" || !isAbsolute(directory)) return []
      return typeof bookmark === "string" && bookmark !== "" ? [{ directory: resolve(directory), bookmark }] : []
    })
  } catch (error) {
    // A missing file is the normal state before the first choice, so it gives no warning.
    if (codeOf(error) !== "ENOENT") console.warn("[external-bookmarks] RESTORE_UNAVAILABLE")
    return []
  }
}
