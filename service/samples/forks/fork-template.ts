// Copies of built-in and of workspace templates, each with a U number of its own.
import { copyFile, readFile } from "node:fs/promises"
import { join } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import { isRecord } from "../../../contracts/values.ts"
import { workspacePath, workspaceTree } from "../../base/disk/mcp-paths.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import type { BuiltinTemplate } from "../../scenes/catalog/catalog.ts"
import { templateExampleBoard } from "../../scenes/catalog/template-examples.ts"
import { templateFolder } from "../../scenes/catalog/template-folder.ts"
import {
  registerWorkspaceTemplate,
  type TemplateEntry,
  type WorkspaceTemplate,
} from "../../scenes/catalog/template-registry.ts"
import { copyTree, readTree } from "./copy-tree.ts"
import { type FreshFolder, inFreshFolder, writeNew, writeNewJson } from "./fresh-folder.ts"

/**
 * no is the copy's new U number and from the number it was copied from. storyboard and note appear
 * only when the matching file was copied.
 */
export type TemplateFork = {
  no: string
  from: string
  directory: string
  relativeDirectory: string
  codeDir: string
  module: string
  storyboard?: string
  source: string
  note?: string
}

/**
 * Writes the module, an example storyboard made from the template, a description and the licence,
 * then registers the folder. Registration comes last, so a failed write uses up no U number.
 */
export async function forkBuiltinTemplate(template: BuiltinTemplate, name?: unknown): Promise<TemplateFork> {
  const { no, id: module, title, license, bestFor, slots, aesthetic } = template
  const scenes = templateFolder()
  return inFreshFolder("templates", name ?? module, async folder => {
    const { directory } = folder
    const file = `${module}.tsx`
    const source = { kind: "bundled", package: "plexorin", no, path: `templates/scenes/${file}` }
    await writeNew(join(directory, file), await readFile(join(scenes, file), "utf8"))
    await writeNewJson(join(directory, "storyboard.json"), templateExampleBoard(template))
    await writeNewJson(join(directory, "template.json"), {
      templateId: module,
      no,
      title,
      source,
      license,
      bestFor,
      slots,
      aesthetic,
    })
    await copyFile(join(scenes, "LICENSE"), join(directory, "LICENSE"))
    const record = await registerCopy(folder, name ?? module, {
      module,
      title,
      from: { kind: "builtin", no, id: module },
    })
    // The storyboard is the one optional file such a copy has; no package.json is written, so the
    // result carries no note.
    return forkOf(folder, record.no, no, module, ["storyboard.json"])
  })
}

/**
 * Copies a registered folder with all that readTree lists, then rewrites its description to name
 * this source. The number is resolved to a folder first, because a record can outlive its folder.
 */
export async function forkWorkspaceTemplate(template: WorkspaceTemplate, name?: unknown): Promise<TemplateFork> {
  const { no, id, module, title, dir } = template
  // Whatever the reason the path is refused, the caller gets a 404 with the number and the
  // registered folder.
  const original = await workspacePath(dir).catch(() => {
    const details = { code: "TEMPLATE_MISSING", path: "id", status: 404 }
    throw failure("TEMPLATE_FOLDER_MISSING", { ...details, params: { no, dir } })
  })
  // The result is not used; the call matters because a rejection stops the fork before anything is
  // copied.
  await workspaceTree(original)
  const copyName = name ?? `${id}-copy`
  // Read before the copy exists: a link may lead to where it will stand.
  const tree = await readTree(original, await workspacePath("templates", { mustExist: false }))
  return inFreshFolder("templates", copyName, async folder => {
    const { directory } = folder
    await copyTree(tree, directory)
    const description = join(directory, "template.json")
    const known = tree.files.some(({ path }) => path === "template.json")
      ? JSON.parse(await readFile(description, "utf8"))
      : {}
    const source = { kind: "workspace", no, path: dir }
    // Fields of the copied description are kept, but module and source are set last, so a copy of
    // a copy names its direct parent. A value that is not a record contributes nothing.
    const described = { ...(isRecord(known) && known), module, source }
    // Replaces the file, since copyTree may already have put one there.
    await replaceFile(description, `${JSON.stringify(described, null, 2)}\n`)
    const record = await registerCopy(folder, copyName, { module, title, from: { kind: "workspace", no, id } })
    const names = tree.files.map(({ path }) => path)
    return forkOf(folder, record.no, no, module, names)
  })
}

/** A folder that was removed by hand is still registered; its number must not come to mean another module. */
async function registerCopy(
  { dir }: FreshFolder,
  id: unknown,
  entry: Pick<TemplateEntry, "module" | "title" | "from">,
): Promise<WorkspaceTemplate> {
  // Registering a known folder returns its old record. If U04 stands for module "wave" and the new
  // copy holds "title-statement", the modules differ and the fork ends in a 409; if they match,
  // the old number is used again.
  const record = await registerWorkspaceTemplate({ id: id as string, ...entry, dir })
  if (record.module === entry.module) return record
  const details = { code: "TEMPLATE_FORK_EXISTS", path: "name", status: 409 }
  throw failure("TEMPLATE_FOLDER_TAKEN", { ...details, params: { no: record.no, module: record.module } })
}

function forkOf(
  { directory, relativeDirectory }: FreshFolder,
  no: string,
  from: string,
  module: string,
  files: readonly string[],
): TemplateFork {
  // Files are matched by their path within the copy, so a package.json in a subfolder does not
  // bring up the note about installing dependencies.
  return {
    no,
    from,
    directory,
    relativeDirectory,
    codeDir: directory,
    module,
    ...(files.includes("storyboard.json") && { storyboard: join(directory, "storyboard.json") }),
    source: join(directory, `${module}.tsx`),
    ...(files.includes("package.json") && {
      note: "副本自带 package.json：预览或渲染前，请先在该目录安装其中的依赖。",
    }),
  }
}
