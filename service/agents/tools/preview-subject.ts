// The one scene that a preview draws, and the film around it.
import { join } from "node:path"
import { SCENE_CODE_MODULE_PATTERN } from "../../../contracts/board/components.ts"
import type { Storyboard } from "../../../contracts/board/storyboard.ts"
import { codeOf, refusal } from "../../../contracts/failure.ts"
import type { TimedScene, VideoProject } from "../../../contracts/film/project.ts"
import type { Fields } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { readJson } from "../../base/common.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
import { appDir } from "../../base/disk/paths.ts"
import { renderBoard, sceneSentences } from "../../scenes/board/render-board.ts"
import { templateFolder } from "../../scenes/catalog/template-folder.ts"
import { isSceneCode } from "../../scenes/code/scene-rules.ts"
import { jobPackageDir } from "../../scenes/compile/project-compile.ts"
import { validateSettings } from "../../workspace/settings/settings-store.ts"

type PreviewSentence = { id?: string; text: string; start?: number; end?: number }

/**
 * Only the module is required. Without codeDir it is looked up among the templates.
 */
export type ModuleRequest = {
  module: string
  codeDir?: string
  props?: Fields
  sentences?: (string | PreviewSentence)[]
  width?: number
  height?: number
}

export type PreviewSubject = {
  module: string
  sourceFile: string
  /** The folder with the packages that the module may import. */
  packageDir: string | null
  scene: TimedScene
  /**
   * Four fields are always there; the others come only from a work's saved project, so code that
   * uses them must allow for their absence.
   */
  film: Pick<VideoProject, "fps" | "width" | "height" | "theme"> & Partial<VideoProject>
  timing: "saved-project" | "synthetic"
}

/**
 * Three seconds at the 30 fps of a bare module, used wherever no compiled length is at hand.
 */
const SYNTHETIC_FRAMES = 90

/**
 * The name may come from a caller or from a storyboard file, so it is tested as unknown. After the
 * call the compiler treats it as a string.
 */
export function checkModuleName(module: unknown): asserts module is string {
  if (typeof module === "string" && SCENE_CODE_MODULE_PATTERN.test(module)) return
  throw refusal("CODE_MODULE_NAME_INVALID", { code: "CODE_MODULE_INVALID", path: "module" })
}

const narrationIn = (props?: Fields): string => (typeof props?.narration === "string" ? props.narration : "")

/**
 * Without a list the sentences are cut from the narration in the props; an empty list is still a
 * list and gives none. Ids are filled in by position from 1, so the second of two plain strings
 * becomes preview-2, while a record keeps its own id unless that is empty.
 */
export function previewSentences(props?: Fields, sentences?: ModuleRequest["sentences"]) {
  if (!sentences) return sceneSentences(narrationIn(props))
  return sentences.map((sentence, i) => {
    const record = typeof sentence === "string" ? { text: sentence } : sentence
    return { ...record, id: (record as PreviewSentence).id || `preview-${i + 1}` }
  })
}

/** A starter template, or a module of a code folder. */
export async function moduleSubject(request: ModuleRequest): Promise<PreviewSubject> {
  const { module, codeDir, props = {}, sentences, width = 960, height = 540 } = request
  // A null folder selects the templates in the steps below. Only a caller's folder goes through
  // workspacePath, since templateFolder is not a path the caller can choose.
  const folder = codeDir === undefined ? null : await workspacePath(codeDir, { field: "codeDir" })
  const name = `${module}.tsx`
  const sourceFile = folder
    ? await workspacePath(join(folder, name), { field: "module" })
    : join(templateFolder(), name)
  const component = { id: "scene.code", params: { module, props } }
  const scenes = [{ id: module, title: module, narration: narrationIn(props), component }]
  // The module is wrapped in a board of one scene, so it passes through the same renderBoard as a
  // work's scene and the first result is the one wanted.
  const [drawn] = renderBoard({ title: module, scenes }).board.scenes
  const timed = { durationInFrames: SYNTHETIC_FRAMES, audioSrc: "", captions: [] }
  const { theme } = await readJson<VideoProject>(join(appDir(), "picture", "default-project.json"))
  // packageDir is set only when the code folder has its own package.json, and is null for a
  // template. The sentences replace those that renderBoard gave the scene, so ids and times from
  // the caller survive.
  return {
    module,
    sourceFile,
    packageDir: folder && (await isFile(join(folder, "package.json"))) ? folder : null,
    scene: { ...drawn, ...timed, sentences: previewSentences(props, sentences) },
    film: { fps: 30, width, height, theme },
    timing: "synthetic",
  }
}

/** A scene of a work as it is saved now, timed as it was last compiled when that still fits. */
export async function workSubject(job: JobRecord, wanted?: string): Promise<PreviewSubject> {
  const dir = await workspacePath(`jobs/${job.id}`)
  const board = await readJson<Storyboard>(await workspacePath(join(dir, "storyboard.json")))
  // Without a wanted module the first code scene in board order is taken; if several scenes use
  // the wanted module, the first of them.
  const authored = board.scenes.find(scene => isSceneCode(scene) && (!wanted || paramsOf(scene)?.module === wanted))
  if (!authored) throw refusal("CODE_SCENE_UNKNOWN", { code: "CODE_MODULE_MISSING", path: "module" })
  const module = paramsOf(authored)?.module
  // This name was read from the storyboard, so the check made on the caller's input doesn't cover
  // it, and it is about to become part of a path.
  checkModuleName(module)
  const sourceFile = await workspacePath(join(dir, "scenes", `${module}.tsx`), { field: "module" })

  const saved = await savedProject(dir)
  // The old timing fits only if id, narration and params are all unchanged; a new narration, for
  // instance, could need another length. The params are compared as JSON text, so a different
  // order of keys counts as a change. The module's source isn't compared: edited code keeps its
  // compiled timing.
  const compiled = saved?.scenes.find(
    scene =>
      scene.id === authored.id &&
      scene.narration === authored.narration &&
      JSON.stringify(paramsOf(scene)) === JSON.stringify(paramsOf(authored)),
  )
  const settings = validateSettings(job.settings)
  const [drawn] = renderBoard({ ...board, scenes: [authored] }, settings).board.scenes
  // With no match the scene gets 90 frames and no captions, and `timing` says synthetic. A
  // compiled scene of 24 frames keeps its 24.
  const { durationInFrames = SYNTHETIC_FRAMES, captions = [] } = compiled ?? {}
  const { fps, width, height, theme } = settings
  // The job's current size, rate and theme follow the spread and so win over the saved project. A
  // null `saved` spreads to nothing, which leaves just those four.
  return {
    module,
    sourceFile,
    packageDir: jobPackageDir(dir),
    scene: { ...drawn, durationInFrames, audioSrc: "", captions },
    film: { ...saved, fps, width, height, theme },
    timing: compiled ? "saved-project" : "synthetic",
  }
}

const paramsOf = (scene: { component?: { params?: unknown } }) => scene.component?.params as Fields | undefined

/**
 * A work that has not been compiled yet has no project file, which is a normal case and gives
 * null. Other errors, such as broken JSON, go on to the caller instead of passing for a missing
 * project. mustExist false lets the path resolve in either case.
 */
async function savedProject(dir: string): Promise<VideoProject | null> {
  return readJson<VideoProject>(await workspacePath(join(dir, "project.json"), { mustExist: false })).catch(error => {
    if (codeOf(error) === "ENOENT") return null
    throw error
  })
}
