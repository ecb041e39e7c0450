// Moves works and machine data that older development builds kept inside the repository to the development root. Every
// file is linked to its new place before its old name goes: nothing is copied, overwritten or deleted recursively.

import type { BigIntStats } from "node:fs"
import { chmod, link, lstat, mkdir, readdir, readFile, realpath, unlink } from "node:fs/promises"
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from "node:path"
import { codeOf } from "../../contracts/failure.ts"
import { WORK_ID_PATTERN } from "../../service/base/disk/ids.ts"
import { isPathInside } from "../../service/base/disk/mcp-paths.ts"
import { appDir, devRootDir } from "../../service/base/disk/paths.ts"

/** What the data folder owns. The rest of `.cache` (build outputs, installed environments) stays in the repository. */
export const DEV_DATA_ENTRIES = [
  "voice",
  "uploads",
  "ai",
  "bundle",
  "studio",
  "requests.json",
  "settings.json",
  "segments",
  "sample-live.json",
  "preview-bundles",
  "estimates.json",
  "calibration",
  "outro-rotation.json",
  "pronunciation.json",
  "tts",
  "external-html",
  "video-review",
  "samples-media",
  "models",
  "agent-runs",
  "gaps",
  "telemetry",
  "live-player",
  "brand-outro-bundle",
  "brand-icons",
  "golden",
  "golden-code-public",
  "processes",
  "processing.lock",
  "workbench.json",
  "mcp-host.json",
  "tmp",
]

/**
 * The order here is the order in which entries are checked, logged and moved.
 */
const MOVES = [
  { from: ["jobs"], to: ["workspace", "jobs"] },
  { from: ["public", "jobs"], to: ["workspace", "public", "jobs"] },
  ...DEV_DATA_ENTRIES.map(name => ({ from: [".cache", name], to: ["data", name] })),
]

interface Move {
  source: string
  destination: string
}
type FoundItem = Move & { stats: BigIntStats }

interface DevMigration {
  dryRun: boolean
  root: string
  target: string
  entries: Move[]
  files: number
  moved: number
}

interface DevMigrationOptions {
  root?: string
  target?: string
  dryRun?: boolean
  yes?: boolean
  log?: (line: string) => void
}

/**
 * Goes through three stages: settle both roots, collect and check everything with `preflight`,
 * then create folders and move files. A dry run ends after the second stage, so it meets the same
 * refusals as a real run. With both flags set, `dryRun` wins.
 */
export async function migrateDevData(options: DevMigrationOptions = {}): Promise<DevMigration> {
  const { dryRun = false, yes = false, log = console.log } = options
  if (!dryRun && !yes) throw new Error("尚未确认迁移；请先用 --dry-run 查看，再加 --yes 执行。")
  // Both roots are made canonical before they are compared, or a path spelled through a link could
  // hide that one lies inside the other.
  const root = await canonicalFolder(options.root ?? appDir())
  if (!(await inspect(root))) throw new Error(`源仓库目录不存在：${root}`)
  const target = await canonicalFolder(options.target ?? devRootDir())
  if (isPathInside(root, target) || isPathInside(target, root)) {
    throw new Error("源仓库与目标目录不能相同或互相嵌套。")
  }

  const { entries, folders, files } = await preflight(root, target)
  log(`源仓库：${root}\n开发目录：${target}\n执行迁移前请关闭相关开发服务与 Agent；迁移包含开发运行状态。`)
  for (const { source, destination } of entries) log(`${dryRun ? "预演" : "迁移"}：${source} → ${destination}`)
  if (dryRun) for (const { source, destination } of files) log(`文件：${source} → ${destination}`)
  else {
    // A folder is collected before its content, so parents are created first. Empty folders are
    // created too, which moving the files alone would not do.
    for (const { destination, stats } of folders) {
      // The mask keeps the permission bits and drops the file type: 0o40750 becomes 0o750. `mkdir`
      // answers undefined for a folder that already exists, so such a folder keeps its own mode.
      const mode = Number(stats.mode & 0o777n)
      // Again by hand: what this process may not give away by default is missing from a new folder.
      if (await mkdir(destination, { recursive: true, mode })) await chmod(destination, mode)
    }
    // One file at a time, stopping at the first failure. Files moved by then stay moved, and a
    // later run picks up the rest, since existing folders are accepted at the destination and
    // moved files are no longer at the source.
    for (const file of files) await moveFile(file, root, target)
  }
  const end = dryRun ? "预演完成，未创建或移动文件" : "迁移完成，空源目录保留"
  log(`${end}：${entries.length} 项，${files.length} 个文件。`)
  return { dryRun, root, target, entries, files: files.length, moved: dryRun ? 0 : files.length }
}

/** What lies there itself, without following a link; undefined for nothing. */
async function inspect(path: string): Promise<BigIntStats | undefined> {
  try {
    return await lstat(path, { bigint: true })
  } catch (error) {
    const code = codeOf(error)
    // ENOTDIR means that a parent in the path is a file, so nothing can lie there either. Other
    // errors, such as a denied permission, must not pass for absence.
    if (code === "ENOENT" || code === "ENOTDIR") return undefined
    throw error
  }
}

/**
 * Accepts a folder that does not exist yet: the nearest existing part is resolved and the rest is
 * appended. If only `/a` exists, `/a/b/c` becomes the real path of `/a` plus `b/c`. A link as that
 * nearest part is refused, while links further up are resolved.
 */
async function canonicalFolder(given: string): Promise<string> {
  const { existing, stats, rest } = await nearestExisting(resolve(given))
  if (stats.isSymbolicLink()) throw new Error(`拒绝符号链接目录：${existing}`)
  if (!stats.isDirectory()) throw new Error(`不是目录：${existing}`)
  return join(await realpath(existing), rest)
}

async function nearestExisting(path: string) {
  for (let existing = path; ; existing = dirname(existing)) {
    const stats = await inspect(existing)
    if (stats) return { existing, stats, rest: relative(existing, path) }
    // `dirname` of the file system's root is the root itself, so this ends the climb.
    if (existing === dirname(existing)) throw new Error(`找不到可用父目录：${path}`)
  }
}

/** No folder on the way from the root to the path may lead elsewhere. */
async function checkParents(root: string, path: string) {
  let folder = root
  // The empty first name checks the root itself. For root `/d` and path `/d/data/tts/x`, the loop
  // looks at `/d`, `/d/data` and `/d/data/tts`, but not at `x`. A missing folder passes; a link
  // fails, because `inspect` does not follow it.
  for (const name of ["", ...relative(root, dirname(path)).split(sep)]) {
    folder = join(folder, name)
    const stats = await inspect(folder)
    if (stats && !stats.isDirectory()) throw new Error(`路径不是安全目录：${folder}`)
  }
}

/** Finds everything to move, and every reason not to, before anything changes. */
async function preflight(root: string, target: string) {
  const entries: Move[] = []
  const folders: FoundItem[] = []
  const files: FoundItem[] = []

  // Walks depth first and checks each item before recording it. The source is known to exist, from
  // the caller's `inspect` or from `readdir`. The recorded stats are what `moveFile` later
  // compares with.
  const visit = async ({ source, destination }: Move) => {
    const stats = (await inspect(source))!
    await checkItem({ source, destination, stats }, target)
    if (stats.isFile()) {
      await checkRecord(source, root)
      files.push({ source, destination, stats })
      return
    }
    folders.push({ source, destination, stats })
    // Sorting makes the order of the log and of the moves independent of the file system.
    for (const name of (await readdir(source)).sort()) {
      await visit({ source: join(source, name), destination: join(destination, name) })
    }
  }

  for (const { from, to } of MOVES) {
    const move = { source: join(root, ...from), destination: join(target, ...to) }
    await checkParents(root, move.source)
    // An entry that this repository never had is no error.
    if (!(await inspect(move.source))) continue
    entries.push(move)
    await visit(move)
  }
  return { entries, folders, files }
}

/**
 * Throws unless the item can be moved as it stands. Only plain files and folders pass, since the
 * walk must not leave the source tree through a link.
 */
async function checkItem({ source, destination, stats }: FoundItem, target: string) {
  if (stats.isSymbolicLink()) throw new Error(`拒绝迁移符号链接：${source}`)
  if (!stats.isDirectory() && !stats.isFile()) throw new Error(`拒绝迁移非普通文件：${source}`)
  await checkParents(target, destination)
  const there = await inspect(destination)
  // A folder may merge into an existing folder; any other meeting of two items is a conflict.
  if (there && !(stats.isDirectory() && there.isDirectory())) {
    throw new Error(`目标已存在同名文件或不兼容目录，尚未移动任何文件：${destination}`)
  }
  // The destination mostly does not exist yet, so its nearest existing parent tells which file
  // system it will be on. A hard link cannot cross from one to another, hence the comparison of
  // `dev`.
  const { existing, stats: folder } = await nearestExisting(destination)
  if (!folder.isDirectory()) throw new Error(`目标路径不是安全目录：${existing}`)
  if (folder.dev !== stats.dev) throw new Error(`不支持跨磁盘迁移，尚未移动任何文件：${source} → ${destination}`)
}

/** A work of the first record format names its document by an absolute path, which the move would break. */
async function checkRecord(file: string, root: string) {
  const folder = dirname(file)
  const id = basename(folder)
  // Only `jobs/<id>/job.json` directly under the root counts; files of that name elsewhere move
  // unchecked.
  if (basename(file) !== "job.json" || dirname(folder) !== join(root, "jobs") || !WORK_ID_PATTERN.test(id)) return
  const job = parsed(await readFile(file, "utf8"))
  // A record without a version counts as version 1. Unparsable text gives null here, so it does
  // not block the move.
  if (job?.id !== id || (job.schemaVersion ?? 1) !== 1) return
  if (typeof job.inputFile !== "string" || !isAbsolute(job.inputFile)) return
  // The document may be gone or be reached through a link, so its existing part is resolved before
  // the comparison with the canonical root. If that fails, as for a broken link, the path is
  // compared as written.
  const { existing, rest } = await nearestExisting(resolve(job.inputFile))
  const input = join(await realpath(existing).catch(() => existing), rest)
  if (!isPathInside(join(root, "jobs"), input)) return
  throw new Error(
    `旧版任务记录仍指向源仓库内的原文，尚未移动任何文件：${file}。请将 PXN_WORKSPACE 设为旧仓库 ${root}，` +
      "先运行 node tools/run.mjs migrate-jobs --dry-run 查看，再去掉 --dry-run 执行，然后重试。",
  )
}

function parsed(text: string): Record<string, unknown> | null {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/**
 * Repeats the checks of the preflight for this one file, since time has passed and earlier files
 * have moved. It links the new name first and removes the old one last, so the content has at
 * least one name throughout.
 */
async function moveFile({ source, destination, stats }: FoundItem, root: string, target: string) {
  await checkParents(root, source)
  await checkParents(target, destination)
  const now = await inspect(source)
  // `dev` and `ino` tell whether it is still the same file, `size` and `mtimeNs` whether it was
  // written to. The stats are bigints, so the nanoseconds compare exactly. A vanished file gives
  // undefined and fails too.
  const isSame = (["dev", "ino", "size", "mtimeNs"] as const).every(field => now?.[field] === stats[field])
  if (!now?.isFile() || !isSame) {
    throw new Error(`源文件在预检后变化，迁移已停止；请关闭开发服务后重试：${source}`)
  }
  // Needed for entries that are single files, such as `settings.json`: they bring no folder of
  // their own, so `data` may not exist yet.
  await mkdir(dirname(destination), { recursive: true })
  // Unlike a rename, a link never replaces a file that appeared there meanwhile.
  await link(source, destination).catch(error => {
    const reasons = new Map([
      ["EXDEV", "不支持跨磁盘迁移"],
      ["EEXIST", "目标已存在"],
    ])
    const reason = reasons.get(error.code) ?? error.code
    throw new Error(`迁移已停止，源文件保留（${reason}）：${source} → ${destination}`, { cause: error })
  })
  // If this fails, both names still point to the same content, so nothing is lost, but the next
  // preflight will refuse the existing destination.
  await unlink(source).catch(cause => {
    throw new Error(`目标已保存，但无法移走源文件；两处均已保留，请检查：${source} → ${destination}`, { cause })
  })
}

export async function runDevDataMigration(args: string[]): Promise<DevMigration> {
  // An unknown flag is refused instead of ignored, so a misspelt `--dry-run` next to `--yes`
  // cannot start a real move.
  if (args.some(flag => flag !== "--dry-run" && flag !== "--yes")) {
    throw new Error("用法：node tools/run.mjs dev-data-migrate [--dry-run] [--yes]")
  }
  return migrateDevData({ dryRun: args.includes("--dry-run"), yes: args.includes("--yes") })
}

export async function main(args: string[]) {
  try {
    await runDevDataMigration(args)
    return 0
  } catch (error) {
    console.error(`迁移失败：${(error as Error).message}`)
    return 1
  }
}
