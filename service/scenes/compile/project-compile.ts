// Compiles the scene modules of a film and gives every scene the record that the render page draws it from.
import { statSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { SCENE_CODE_MODULE_PATTERN } from "../../../contracts/board/storyboard.ts"
import type { TimedScene, VideoProject } from "../../../contracts/film/project.ts"
import { appDir } from "../../base/disk/paths.ts"
import { templateFor } from "../board/template-alias.ts"
import { isSceneCode, type SceneCodeDiagnostic } from "../code/scene-code.ts"
import { sceneCodeInvalid } from "../code/scene-code-invalid.ts"
import { type BundledModule, type BundleResult, type ModuleSource, openBundleStore } from "./bundle-store.ts"
import { buildSceneCodeProjection, type ModuleReference } from "./scene-projection.ts"

/**
 * The template key is present on scenes drawn by a template and absent on the others, never false.
 */
type CompiledSceneEntry = BundledModule & { sceneId: string; module: string; template?: true }

export const sceneCodeSourceFile = (jobDir: string, module: string): string => join(jobDir, "scenes", `${module}.tsx`)

/** The folder of the work's own packages, when it has any. */
export function jobPackageDir(jobDir: string): string | null {
  const folder = join(jobDir, "scenes")
  // Nothing at that path gives undefined instead of an error, and a folder named package.json
  // doesn't count. The result is the scenes folder, not the job folder.
  return statSync(join(folder, "package.json"), { throwIfNoEntry: false })?.isFile() ? folder : null
}

/** Sets `code` on the project's scenes. All findings of all modules come as one error. */
export async function compileSceneCodeProject(
  project: VideoProject,
  { jobId, jobDir, publicDir }: { jobId: string; jobDir: string; publicDir: string },
): Promise<{ scenes: CompiledSceneEntry[] }> {
  const packageDir = jobPackageDir(jobDir)
  const store = await openBundleStore(publicDir, jobId)
  // Sources are read once, before anything is compiled, so scenes that share a module are built
  // from the same text.
  const own = await readOwnModules(project, jobDir, packageDir)
  await store.expect([...own.values()])
  // Holds successes alone. A module that failed is taken up again for the next scene that names
  // it, so each of those scenes gets findings with its own id. Keys are unknown because params
  // come unchecked from the project.
  const bundles = new Map<unknown, BundledModule>()
  const errors: SceneCodeDiagnostic[] = []
  const scenes: CompiledSceneEntry[] = []

  try {
    for (const [i, scene] of project.scenes.entries()) {
      const alias = templateFor(project, i)
      // Scenes that neither have a template nor hold scene code are left as they are and have no
      // entry in the result.
      if (!alias && !isSceneCode(scene)) continue
      const reference = alias ?? (scene.component?.params as ModuleReference)
      const template = alias ? { template: true as const } : {}
      // The prefix keeps the template three-points apart from a module of the work's own with that
      // name.
      const key = alias ? `template:${alias.module}` : reference?.module
      let bundle = bundles.get(key)
      if (!bundle) {
        const result = await bundleOf(scene, reference?.module, alias !== null)
        if ("diagnostics" in result) {
          errors.push(...result.diagnostics)
          // Goes on with the next scene, so that the author learns of the other faults in the same
          // run.
          continue
        }
        bundle = result.bundle
        bundles.set(key, bundle)
      }
      // The bundle may be shared, but the record is built from this scene, so two scenes of one
      // module keep their own params.
      scene.code = { ...buildSceneCodeProjection(scene, project, bundle, reference), ...template }
      scenes.push({ sceneId: scene.id, module: reference.module, ...template, ...bundle })
    }
  } finally {
    // Comes before the throw below and also runs when a compile rejects, so the store is saved on
    // those paths too.
    await store.save()
  }
  // By now the scenes that succeeded already have their code set; a caller that catches this holds
  // a partly compiled project.
  if (errors.length) throw sceneCodeInvalid(errors)
  return { scenes }

  async function bundleOf({ id }: TimedScene, module: unknown, isTemplate: boolean): Promise<BundleResult> {
    const finding = (code: string, message: string, hint: string, details = {}): BundleResult => ({
      diagnostics: [{ code, message, hint, line: null, sceneId: id, ...details }],
    })
    // The name becomes part of a file path, so it is tested before it is used for one. This also
    // covers a scene without params, whose module is undefined.
    if (typeof module !== "string" || !SCENE_CODE_MODULE_PATTERN.test(module)) {
      const hint = "使用小写字母、数字与连字符，指向 scenes/<module>.tsx。"
      return finding("CODE_MODULE_INVALID", `幕 ${id} 的 params.module 无效`, hint)
    }
    const result = isTemplate ? await compileTemplate(module) : await compileOwn(module)
    // Null comes from compileOwn alone. A template that can't be read rejects instead and ends the
    // whole run, since no author of a scene could mend it.
    if (!result) {
      const hint = "用 import --with-code <目录> 随分镜导入，或把文件放到任务目录 scenes/ 下。"
      return finding("CODE_MODULE_MISSING", `幕 ${id} 的幕代码 scenes/${module}.tsx 不存在`, hint, {
        module,
        file: `scenes/${module}.tsx`,
      })
    }
    if ("bundle" in result) return result
    // The compiler knows neither scene nor film, so both names are added here, over any of the
    // same name in the finding.
    return { diagnostics: result.diagnostics.map(finding => ({ ...finding, sceneId: id, module })) }
  }

  async function compileTemplate(module: string): Promise<BundleResult> {
    const fileName = `templates/scenes/${module}.tsx`
    const source = await readFile(join(appDir(), fileName), "utf8")
    // No packageDir is passed: templates don't use the packages of the work.
    return store.compile({ name: `template-${module}`, fileName, source })
  }

  async function compileOwn(module: string): Promise<BundleResult | null> {
    const found = own.get(module)
    return found ? store.compile(found) : null
  }
}

/** Those that the scenes name and the work has. */
async function readOwnModules({ scenes }: VideoProject, jobDir: string, packageDir: string | null) {
  const named = scenes.filter(isSceneCode).map(({ component }) => (component?.params as ModuleReference)?.module)
  const modules = new Map<string, ModuleSource>()
  // The set makes a module shared by several scenes be read once.
  for (const name of new Set(named)) {
    // Skipped without a word here, because bundleOf reports the same name with the scene it
    // belongs to.
    if (typeof name !== "string" || !SCENE_CODE_MODULE_PATTERN.test(name)) continue
    // Any failure to read counts as missing, so it shows up later as CODE_MODULE_MISSING instead
    // of stopping the other modules.
    const source = await readFile(sceneCodeSourceFile(jobDir, name), "utf8").catch(() => null)
    if (source !== null) modules.set(name, { name, fileName: `scenes/${name}.tsx`, source, packageDir })
  }
  return modules
}
