// Makes a folder that the user or an agent wrote a template of the workspace.
import { readdir, readFile, realpath, stat } from "node:fs/promises"
import { join, posix, relative, sep } from "node:path"
import { SCENE_CODE_MODULE_PATTERN } from "../../../contracts/board/storyboard.ts"
import { type ErrorKey, failure } from "../../../contracts/failure.ts"
import type { TextValues } from "../../../contracts/fill-text.ts"
import { isRecord } from "../../../contracts/values.ts"
import { workspacePath, workspaceTree } from "../../base/disk/mcp-paths.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import {
  readRegistry,
  refuseTakenId,
  registerWorkspaceTemplate,
  type WorkspaceTemplate,
} from "../../scenes/catalog/template-registry.ts"
import { declaredPackages, type SceneCodeDiagnostic, scanSceneCode } from "../../scenes/code/scene-code.ts"
import { packageFolder } from "../../scenes/compile/package-inputs.ts"
import { compileSceneCode } from "../../scenes/compile/scene-compiler.ts"
import { COPY_NAME, writeNewJson } from "./fresh-folder.ts"

/** Draws a picture of the module; gives its workspace-relative path. */
export type TemplatePreview = (template: {
  module: string
  codeDir: string
}) => Promise<string | null | undefined> | string | null | undefined

/**
 * What a registration answers: the registry's record and what the caller needs to go on.
 * `createdTemplateJson` is true if this call wrote the description, false if the folder already
 * had one.
 */
type Registration = WorkspaceTemplate & {
  directory: string
  /**
   * The full path, the same value as `directory`. The `codeDir` given to a preview is the
   * workspace-relative one.
   */
  codeDir: string
  createdTemplateJson: boolean
  next: string
}

/**
 * The three faults of a module (none, unclear, named but missing) share this code and differ in
 * their message key.
 */
const MODULE_FAULT = { code: "TEMPLATE_REGISTER_MODULE" }

/**
 * `path` and `status` come after the details, so a refusal from here points at `dir` with 400
 * whatever the details hold.
 */
const unregistered = (key: ErrorKey, params: TextValues, details: { code?: string; errors?: unknown[] } = {}) =>
  failure(key, { ...details, params, path: "dir", status: 400 })

/**
 * The checks come first and the writes last: a folder refused for its name, module, code or id is
 * left as it was found. Only then are template.json, the preview and the registry entry made, in
 * this order.
 */
export async function registerSceneTemplate(
  dir: string,
  { preview }: { preview?: TemplatePreview } = {},
): Promise<Registration> {
  const directory = await workspacePath(dir, { field: "dir" })
  if (!(await stat(directory)).isDirectory()) throw unregistered("TEMPLATE_REGISTER_DIR", { dir })
  await workspaceTree(directory)
  // Written with "/" on each system, because the registry stores it as `dir`. Its last part
  // becomes the id: "mine/a" gives "a".
  const folder = relative(await realpath(workspaceDir()), directory).replaceAll(sep, "/")
  const id = posix.basename(folder)
  if (!COPY_NAME.test(id)) throw unregistered("TEMPLATE_FOLDER_NAME", { name: id }, { code: "TEMPLATE_FORK_NAME" })

  const description = await readDescription(directory)
  const module = await moduleOf(directory, id, description)
  const errors = await findingsOf(directory, module)
  if (errors.length) {
    // The finding is spread last, so `sceneId` and `path` from here stand only where it brings
    // none of its own.
    const located = errors.map(error => ({ sceneId: null, path: `${folder}/${module}.tsx`, ...error }))
    throw unregistered("TEMPLATE_CODE_INVALID", { module }, { code: "SCENE_CODE_INVALID", errors: located })
  }
  // Asked before template.json is written, so that a refused folder gets no new file. With
  // "mine/a" registered, "other/a" stops here, while "mine/a" itself may come again.
  refuseTakenId(await readRegistry(), { id, dir: folder })

  // Null means that no description could be read. One that holds something other than an object
  // comes as {}, which is truthy, so the user's file is not written over.
  if (!description) {
    await writeNewJson(join(directory, "template.json"), {
      module,
      title: module,
      source: { kind: "workspace", path: folder },
      license: { note: "作者自有，未声明许可" },
      bestFor: [],
      slots: [],
    })
  }
  const picture = await preview?.({ module, codeDir: folder })
  const { title, source } = description ?? {}
  // A copy's template.json names its origin, as in {kind: "workspace", no: "U01"}, and that
  // becomes `from`. The description written above has no `no`, so such a folder still counts as
  // authored when it is registered again.
  const origin = isRecord(source) && source.no ? { kind: String(source.kind), no: String(source.no) } : null
  const record = await registerWorkspaceTemplate(
    {
      id,
      module,
      title: typeof title === "string" && title ? title : module,
      dir: folder,
      from: origin ?? { kind: "authored" },
      ...(picture && { preview: picture }),
    },
    { uniqueId: true },
  )
  return {
    ...record,
    directory,
    codeDir: directory,
    createdTemplateJson: !description,
    next: `分镜写 component {id:"scene.code", params:{module:"${module}", props}}；与随包同名时 make_video 需传 codeDir。`,
  }
}

/**
 * Null if the file can't be read, {} if its JSON is no object. Broken JSON throws, and the
 * registration ends there.
 */
async function readDescription(directory: string): Promise<Record<string, unknown> | null> {
  const text = await readFile(join(directory, "template.json"), "utf8").catch(() => null)
  if (text === null) return null
  const description: unknown = JSON.parse(text)
  return isRecord(description) ? description : {}
}

/**
 * Takes the name from `module`, then `templateId`, then the files: the single TSX, or among
 * several the one named like the folder. "mine/a" with a.tsx and b.tsx gives "a"; "mine/c" with
 * the same two is unclear.
 */
async function moduleOf(directory: string, id: string, description: Record<string, unknown> | null): Promise<string> {
  const entries = await readdir(directory, { withFileTypes: true })
  // A link is no directory to `readdir`, so a linked TSX counts as well.
  const files = entries.filter(entry => !entry.isDirectory() && entry.name.endsWith(".tsx")).map(({ name }) => name)
  const only = files.length === 1 ? files[0] : files.find(name => name === `${id}.tsx`)
  const module = description?.module || description?.templateId || only?.slice(0, -".tsx".length)
  // A described name that breaks the pattern is refused, without falling back to the file names.
  // Whether its file exists shows only in `findingsOf`.
  if (typeof module === "string" && SCENE_CODE_MODULE_PATTERN.test(module)) return module
  if (!files.length) throw unregistered("TEMPLATE_MODULE_ABSENT", {}, MODULE_FAULT)
  throw unregistered("TEMPLATE_MODULE_UNCLEAR", { files: files.sort().join("、") }, MODULE_FAULT)
}

/** What keeps the module from being drawn. */
async function findingsOf(directory: string, module: string): Promise<SceneCodeDiagnostic[]> {
  const source = await readFile(join(directory, `${module}.tsx`), "utf8").catch(() => {
    throw unregistered("TEMPLATE_MODULE_MISSING", { module }, MODULE_FAULT)
  })
  const packageDir = await packageFolder(directory)
  // The scan goes first, and its findings end the check: code with a forbidden call is not
  // compiled.
  const found = scanSceneCode(source, `scenes/${module}.tsx`, declaredPackages(packageDir))
  if (found.length) return found
  const result = await compileSceneCode(source, { fileName: `${module}.tsx`, packageDir })
  return result.ok ? [] : result.diagnostics
}
