// The gate for scene modules that come with a storyboard. It reads and checks; nothing is written before `copyTo`.
import { copyFile, mkdir, readFile, rm, symlink } from "node:fs/promises"
import { dirname, join, relative, resolve } from "node:path"
import { SCENE_CODE_MODULE_PATTERN } from "../../../contracts/board/storyboard.ts"
import { failure } from "../../../contracts/failure.ts"
import type { Fields } from "../../../contracts/values.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import { builtinTemplates } from "../catalog/catalog.ts"
import { templateFolder } from "../catalog/template-folder.ts"
import { isSceneCode, type SceneCodeDiagnostic } from "../code/scene-code.ts"
import { sceneCodeInvalid } from "../code/scene-code-invalid.ts"
import { type FileDigest, packageDigests, packageFolder, packageInputs, packageLinks } from "./package-inputs.ts"
import { compileSceneCode } from "./scene-compiler.ts"

/**
 * Belongs to the module and not to a scene, hence the null `sceneId`. It never stops an import.
 */
type ShadowWarning = {
  sceneId: null
  path: string
  code: string
  module: string
  templateNo: string
  message: string
  hint: string
}

export type SceneCodeImport = {
  modules: string[]
  /** By module. */
  sources: ReadonlyMap<string, string>
  /** Installed packages that the modules use. */
  packages: string[]
  warnings: ShadowWarning[]
  /** Changes with every file that went into the check. */
  fingerprint: string
  /** Writes the checked modules but `kept`, and what all use of installed packages, into a work's folder. */
  copyTo: (jobDir: string, kept?: ReadonlySet<string>) => Promise<void>
}

/** The folder that holds a module's file; nothing when there is none. */
export type ModuleLookup = (module: string) => string | null | undefined | Promise<string | null | undefined>

type CodeScene = { id: string; component: { params?: Fields } }
/**
 * `folder` is where the source was really found, the code folder or the one from the lookup. It
 * decides which packages belong to the module and whether it is the template itself.
 */
type Found = { source: string; folder: string }
type ModuleDigest = { module: string; source: string; compiled: string; inputs: FileDigest[] }

/**
 * Takes each distinct module through lookup, package folder and compiling, and collects findings
 * instead of stopping at the first, so that one refusal names them all. Only when there are none
 * does the caller get a result, whose `copyTo` uses the sources and inputs gathered here.
 */
export async function importSceneCodeFiles(
  storyboard: any,
  codeDir?: string | null,
  { fallback }: { fallback?: ModuleLookup | null } = {},
): Promise<SceneCodeImport> {
  const scenes: CodeScene[] = (storyboard?.scenes ?? []).filter(isSceneCode)
  // Several scenes may share a module; it is checked once, in the order of first use. The cast
  // proves nothing: a missing or non-string name gets this far and is refused in the loop.
  const modules = [...new Set(scenes.map(scene => scene.component.params?.module as string))]
  if (!modules.length) {
    const fingerprint = fingerprintOf([])
    return { modules, sources: new Map(), packages: [], warnings: [], fingerprint, copyTo: async () => {} }
  }
  // Asked only after the return above, so a storyboard without code scenes needs neither folder
  // nor lookup.
  if (!codeDir && !fallback) {
    throw failure("CODE_DIR_REQUIRED", { code: "CODE_MODULE_MISSING", status: 400 })
  }

  const templates = new Map((await builtinTemplates()).map(({ id, no }): [string, string] => [id, no]))
  const errors: SceneCodeDiagnostic[] = []
  const warnings: ShadowWarning[] = []
  const sources = new Map<string, string>()
  const digests: ModuleDigest[] = []
  const inputs = new Set<string>()
  const packages = new Set<string>()
  // All modules must agree on one package folder, because `copyTo` fills a single target from it.
  // Without one beside the code, the first module that brings its own settles it.
  let packageDir = codeDir ? await packageFolder(codeDir) : null

  for (const module of modules) {
    // Leaves out `sceneId`; the absence marks findings that are still to be spread over the scenes
    // that use the module.
    const report = (code: string, message: string, hint: string, details = {}) =>
      errors.push({ code, message, hint, line: null, module, ...details })
    // Comes before the lookup, since the name becomes part of a file path there.
    if (typeof module !== "string" || !SCENE_CODE_MODULE_PATTERN.test(module)) {
      report("CODE_MODULE_INVALID", `params.module 无效：${module}`, "使用小写字母、数字与连字符。")
      continue
    }
    const found = await find(module)
    if (!found) {
      const places = fallback ? "幕代码目录、任务 scenes/、本机模板库与随包模板都缺少" : "幕代码目录缺少"
      report("CODE_MODULE_MISSING", `${places} ${module}.tsx`, "文件名必须与 params.module 一致。", {
        file: `scenes/${module}.tsx`,
      })
      continue
    }
    const { source, folder } = found
    const templateNo = templates.get(module)
    // A module found in the template folder is the template itself, so only a namesake from
    // elsewhere is reported.
    if (templateNo && resolve(folder) !== templateFolder()) warnings.push(shadowsTemplate(module, templateNo))
    const own = folder === codeDir ? packageDir : await packageFolder(folder)
    // A module without a package folder conflicts with none. Paths are resolved first, so two
    // spellings of one folder count as the same.
    if (own && packageDir && resolve(own) !== resolve(packageDir)) {
      const message = `${module}.tsx 与其他幕来自不同的自带库目录`
      report("CODE_PACKAGE_CONFLICT", message, "把用到自带库的幕放进同一个 codeDir。")
      continue
    }
    packageDir ??= own

    const fileName = `scenes/${module}.tsx`
    const result = await compileSceneCode(source, { fileName, packageDir: own, validateOnly: true })
    if (result.ok) {
      for (const input of result.inputs) inputs.add(input)
      for (const name of result.packages) packages.add(name)
      const files = own ? await packageDigests(own, result.inputs) : []
      digests.push({ module, source: result.sourceSha256, compiled: result.sha256, inputs: files })
    } else {
      // A diagnostic that names no file is placed in the module's own.
      const placed = result.diagnostics.map(({ file = fileName, column = null, ...finding }) => ({
        ...finding,
        module,
        file,
        column,
      }))
      // One entry for each scene: a finding in a module that s1 and s3 use appears twice. Having a
      // `sceneId`, these pass unchanged through the spreading below.
      errors.push(...placed.flatMap(finding => usersOf(module).map(({ id }) => ({ ...finding, sceneId: id }))))
    }
    sources.set(module, source)
  }

  if (errors.length) {
    throw sceneCodeInvalid(
      errors.flatMap(error =>
        "sceneId" in error ? error : usersOf(error.module).map(({ id }) => ({ ...error, sceneId: id, column: null })),
      ),
    )
  }
  return {
    modules,
    sources,
    packages: [...packages].sort(),
    warnings,
    fingerprint: fingerprintOf(digests),
    async copyTo(jobDir, kept) {
      const target = join(jobDir, "scenes")
      await mkdir(target, { recursive: true })
      for (const [module, source] of sources) {
        // Writes the text that was checked, not the file as it may be by now. Modules in `kept`
        // are left alone, but the package inputs copied below still include theirs.
        if (!kept?.has(module)) await replaceFile(join(target, `${module}.tsx`), source)
      }
      // When the work's own folder is the source, the packages are already there, and copying
      // would remove the very links it starts from.
      if (packageDir && resolve(packageDir) !== resolve(target)) {
        await copyPackageInputs(packageDir, target, [...inputs])
      }
    },
  }

  // Compares the raw value, so scenes whose name is missing or no string are found as well.
  function usersOf(module: unknown): CodeScene[] {
    return scenes.filter(scene => scene.component.params?.module === module)
  }

  async function find(module: string): Promise<Found | null> {
    const inCodeDir = codeDir ? await readModule(codeDir, module) : null
    // The lookup is asked only for what the code folder lacks. A folder it names must still hold
    // the file, or the module counts as missing.
    if (inCodeDir || !fallback) return inCodeDir
    const folder = await fallback(module)
    return folder ? readModule(folder, module) : null
  }
}

async function readModule(folder: string, module: string): Promise<Found | null> {
  // Any failure to read counts as no module, not just an absent file. An empty file is still a
  // module, hence the comparison with null below.
  const source = await readFile(join(folder, `${module}.tsx`), "utf8").catch(() => null)
  return source === null ? null : { source, folder }
}

function shadowsTemplate(module: string, templateNo: string): ShadowWarning {
  return {
    sceneId: null,
    path: "component.params.module",
    code: "CODE_MODULE_SHADOWS_TEMPLATE",
    module,
    templateNo,
    message: `与随包模板 ${templateNo} 同名，本作品使用你提供的代码`,
    hint: "可继续使用；改成不同名称更容易区分。",
  }
}

function fingerprintOf(digests: ModuleDigest[]): string {
  // Sorted by module, so the order of the scenes does not matter. The sort rearranges the caller's
  // array.
  return sha256(JSON.stringify(digests.sort((a, b) => a.module.localeCompare(b.module))))
}

/** Of the installed packages, only what the bundles read. */
export async function copyPackageInputs(packageDir: string, target: string, inputs: readonly string[]): Promise<void> {
  for (const path of packageInputs(packageDir, inputs)) {
    const file = join(packageDir, path)
    // Paths that lead to no file in the package folder are passed over.
    if (!(await isFile(file))) continue
    await mkdir(dirname(join(target, path)), { recursive: true })
    await copyFile(file, join(target, path))
  }
  for (const { path, to } of await packageLinks(packageDir, inputs)) {
    const link = join(target, path)
    await mkdir(dirname(link), { recursive: true })
    // `symlink` fails on a path that exists, as it does when a work is copied into again.
    await rm(link, { recursive: true, force: true })
    // The target is given from the link's own folder: `node_modules/wave` points to
    // `.store/wave@1/node_modules/wave`, inside the copy and not back to the source. The type
    // "junction" matters on Windows only.
    await symlink(relative(dirname(link), join(target, to)), link, "junction")
  }
}
