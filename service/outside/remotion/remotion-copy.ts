// A work's own copy of an outside project: its files, and of its dependencies only what packing has read. The copy keeps
// the layout of the repository, so that imports between the project and shared sources stay valid.
import { constants } from "node:fs"
import { copyFile, mkdir, mkdtemp, realpath, rename, rm, stat, symlink, utimes, writeFile } from "node:fs/promises"
import { dirname, isAbsolute, join, relative, resolve } from "node:path"
import { sourceSentence } from "../../../contracts/failure.ts"
import type { SourceMode } from "../../../contracts/work/job-sources.ts"
import { isPathInside } from "../../base/disk/mcp-paths.ts"
import { inTemporaryFolder } from "../../base/disk/pending.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { SCENE_CODE_MAX_BYTES } from "../../scenes/code/scene-rules.ts"
import { type CopyPlan, planCopy } from "./copy-plan.ts"
import { forbidden, isInstalledFile, isReadable, projectedPath, projectRefusal, slashed } from "./project-files.ts"
import { isExternalRemotionFileAsset } from "./remotion-assets.ts"
import { externalReadableRoot, readManifest } from "./remotion-resolve.ts"

type CopyWarning = { code: string; severity: "warning"; message: string }
type CopyReport = { files: number; bytes: number; projectDir: string; warnings: CopyWarning[] }

const MARKER = ".quenlomir-project.json"
const MIB = 1048576
const LARGE_MIB = 500

/**
 * Replaces the target as a whole, or not at all. A work that lives from its copy is refused when that would hold too much
 * of what is installed; one that follows the project only keeps the copy in reserve.
 */
export async function copyExternalRemotionSource(
  folder: string,
  snapshot: string,
  inputs: readonly string[] = [],
  mode: SourceMode = "copied",
): Promise<CopyReport> {
  const root = await realpath(folder)
  const readRoot = externalReadableRoot(root)
  const target = resolve(snapshot)
  if ([target, projectedPath(target)].some(path => isPathInside(readRoot, path))) {
    throw projectRefusal("EXTERNAL_COPY_NESTED")
  }
  await mkdir(dirname(target), { recursive: true })
  return inTemporaryFolder(join(dirname(target), ".remotion-copy-"), async staging => {
    const plan = await planCopy(root, readRoot, inputs)
    const { bytes, dependencyBytes } = await copyFiles(plan, staging, mode)
    await copyLinks(plan, staging)
    await describe(plan, staging)
    await swap(staging, target)
    const projectDir = join(target, relative(readRoot, root))
    return { files: plan.files.size, bytes, projectDir, warnings: sizeWarnings(bytes, dependencyBytes) }
  })
}

async function copyFiles(plan: CopyPlan, staging: string, mode: SourceMode) {
  const { root, readRoot, files } = plan
  const publicFolder = await unlessMissing(realpath(join(root, "public")))
  const folders = new Set<string>()
  let bytes = 0
  let dependencyBytes = 0
  for (const file of files) {
    const [real, { size, atimeMs, mtimeMs }] = await Promise.all([realpath(file), stat(file)])
    if (!isReadable(plan, real)) {
      throw forbidden(`复制输入越出允许读取范围 ${readRoot}：${file}`)
    }
    const name = relative(readRoot, file)
    bytes += size
    if (isInstalledFile(name) && !isExternalRemotionFileAsset(name)) dependencyBytes += size
    if (mode === "copied" && dependencyBytes > SCENE_CODE_MAX_BYTES) {
      throw projectRefusal("PROJECT_DEPENDENCIES_TOO_LARGE", { code: "CODE_BUNDLE_TOO_LARGE" })
    }
    const copy = join(staging, name)
    if (!folders.has(dirname(copy))) await mkdir(dirname(copy), { recursive: true })
    folders.add(dirname(copy))
    await copyFile(real, copy, constants.COPYFILE_FICLONE)
    // The module names these times: the same project must pack to the same module.
    if (publicFolder && isPathInside(publicFolder, file)) await utimes(copy, atimeMs / 1000, mtimeMs / 1000)
  }
  return { bytes, dependencyBytes }
}

async function copyLinks({ readRoot, links }: CopyPlan, staging: string): Promise<void> {
  const copyOf = (path: string) => join(staging, relative(readRoot, path))
  for (const [link, target] of links) {
    const isFolder = (await stat(target)).isDirectory()
    if (isFolder) await mkdir(copyOf(target), { recursive: true })
    await mkdir(dirname(copyOf(link)), { recursive: true })
    await symlink(relative(dirname(link), target), copyOf(link), isFolder ? "dir" : "file")
  }
}

/** A manifest that names workspaces makes the copy's own root the readable root of the project inside it. */
async function describe({ root, readRoot }: CopyPlan, staging: string): Promise<void> {
  const project = slashed(readRoot, root)
  const original = join(readRoot, "package.json")
  const manifest = (isPathInside(readRoot, projectedPath(original)) && readManifest(original)) || { private: true }
  const workspaces = manifest.workspaces || (project ? [project] : [])
  for (const [name, value] of [
    ["package.json", { ...manifest, workspaces }] as const,
    [MARKER, { project }] as const,
  ]) {
    // What is there may be a link, or a file that cannot be written.
    await rm(join(staging, name), { force: true })
    await writeFile(join(staging, name), JSON.stringify(value))
  }
}

async function swap(staging: string, target: string): Promise<void> {
  const backup = await mkdtemp(join(dirname(target), ".remotion-previous-"))
  const previous = join(backup, "source")
  let keepsBackup = false
  try {
    const hadOne = await unlessMissing(rename(target, previous).then(() => true))
    await rename(staging, target).catch(async error => {
      if (!hadOne) throw error
      await rename(previous, target).catch(second => {
        keepsBackup = true
        const sentence = { errorKey: "PROJECT_COPY_NOT_REPLACED", params: { folder: previous } } as const
        const message = sourceSentence(sentence.errorKey, sentence.params)
        throw Object.assign(new AggregateError([error, second], message), sentence)
      })
      throw error
    })
  } finally {
    if (!keepsBackup) await rm(backup, { recursive: true, force: true })
  }
}

const inMiB = (bytes: number) => Math.ceil(bytes / MIB)

function sizeWarnings(bytes: number, dependencyBytes: number): CopyWarning[] {
  const warnings: CopyWarning[] = []
  if (bytes > LARGE_MIB * MIB) {
    warnings.push({
      code: "EXTERNAL_PROJECT_SIZE",
      severity: "warning",
      message: `工程副本约 ${inMiB(bytes)} MB，建议删除不用的素材以减少导入时间。`,
    })
  }
  if (dependencyBytes > SCENE_CODE_MAX_BYTES) {
    warnings.push({
      code: "EXTERNAL_DEPENDENCIES_SIZE",
      severity: "warning",
      message: `画面用到约 ${inMiB(dependencyBytes)} MB 的依赖文件，每次更新都要复制；只导入用到的模块会更快。`,
    })
  }
  return warnings
}

/** The project inside a copy; any other folder is its own. */
export async function snapshotProjectDirectory(folder: string): Promise<string> {
  const marker = readManifest(join(folder, MARKER))
  if (!marker) return folder
  const { project } = marker
  if (typeof project !== "string" || isAbsolute(project)) {
    throw forbidden("工程快照路径无效")
  }
  const inner = join(folder, project)
  if (!isPathInside(await realpath(folder), projectedPath(inner))) {
    throw forbidden("工程快照路径越界")
  }
  return realpath(inner)
}
