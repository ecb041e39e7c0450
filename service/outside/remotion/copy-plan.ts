// Which files and links a copy of a project holds.
import { readdir, realpath, stat } from "node:fs/promises"
import { dirname, join, relative } from "node:path"
import { isPathInside } from "../../base/disk/mcp-paths.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { isReviewArtifact } from "../../notes/video-review-artifacts.ts"
import { linksIn } from "../../scenes/compile/package-inputs.ts"
import { packageFolder } from "../../scenes/compile/scene-plugin.ts"
import {
  foldersUp,
  forbidden,
  isInstalledFile,
  isReadable,
  isRegularFile,
  isSkippedName,
  realPath,
} from "./project-files.ts"

export type CopyPlan = {
  root: string
  readRoot: string
  files: Set<string>
  /** Each with the real path that it leads to. */
  links: Map<string, string>
}

/**
 * Walks the project first, then adds the compile inputs, and last what their packages need. One
 * input outside the readable range rejects the whole plan.
 */
export async function planCopy(root: string, readRoot: string, inputs: readonly string[]): Promise<CopyPlan> {
  const plan: CopyPlan = { root, readRoot, files: new Set(), links: new Map() }
  await addFolder(plan, root, [])
  const outside = new Set<string>()
  for (const input of inputs) {
    const file = realPath(input)
    if (!isReadable(plan, file)) throw forbidden(`编译输入越出允许读取范围 ${readRoot}：${input}`)
    // Also inside the project: it may import from a folder that is otherwise left out.
    plan.files.add(file)
    // With `readRoot` /repo and `root` /repo/app, the input /repo/lib/a.ts adds the folder
    // /repo/lib, as it lies outside the project. An ordinary source below /repo/app adds none.
    if (isInstalledFile(relative(readRoot, file)) || !isPathInside(root, file)) outside.add(dirname(file))
  }
  await addPackages(plan, outside)
  return plan
}

async function addFolder(plan: CopyPlan, folder: string, above: string[]): Promise<void> {
  // `above` holds only the folders on the way down to this one. A link back to one of them would
  // recurse without end, so it throws. Two links to the same folder elsewhere are both walked, and
  // the set absorbs the repeated files.
  if (above.includes(folder)) throw forbidden(`工程符号链接越界或循环：${folder}`)
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (isSkippedName(entry.name) || isReviewArtifact(entry.name)) continue
    const path = join(folder, entry.name)
    const real = entry.isSymbolicLink() ? await unlessMissing(realpath(path)) : path
    if (!real) continue
    if (!isReadable(plan, real)) throw forbidden(`工程符号链接越界；允许读取范围 ${plan.readRoot}：${path}`)
    if (real !== path) plan.links.set(path, real)
    // The directory entry of a link describes the link itself, so its target has to be asked
    // whether it is a file or a folder.
    const kind = real === path ? entry : await stat(real)
    if (kind.isDirectory()) await addFolder(plan, real, [...above, folder])
    else if (kind.isFile()) plan.files.add(real)
  }
}

/**
 * What it takes to find the files of packages again: their manifests, and the links that package managers lay, to their
 * own store or to the repository's other packages.
 */
async function addPackages({ root, readRoot, files, links }: CopyPlan, folders: Set<string>): Promise<void> {
  if (!folders.size) return
  const above = new Set([...folders].flatMap(folder => foldersUp(folder, readRoot)))
  for (const folder of above) if (isRegularFile(join(folder, "package.json"))) files.add(join(folder, "package.json"))

  // The real folders of the packages in use; below, a link is kept only if its target is exactly
  // one of these.
  const packages = new Set([...folders].map(folder => ownPackage(folder, readRoot)))
  for (const folder of new Set([...foldersUp(root, readRoot), ...above])) {
    const shelf = join(folder, "node_modules")
    // Passes over a `node_modules` that is absent or is itself reached through a link.
    if ((await unlessMissing(realpath(shelf))) !== shelf) continue
    for (const link of await linksIn(shelf)) {
      const target = await unlessMissing(realpath(link))
      if (target && packages.has(target)) links.set(link, target)
    }
  }
}

/**
 * An installed file belongs to its package folder. Another belongs to the nearest folder with a
 * manifest: /repo/lib/src gives /repo/lib if only that one has a package.json. Without a manifest,
 * the folder stands for itself.
 */
function ownPackage(folder: string, readRoot: string): string {
  if (isInstalledFile(relative(readRoot, folder))) return packageFolder(folder)
  return foldersUp(folder, readRoot).find(above => isRegularFile(join(above, "package.json"))) ?? folder
}
