// One small project in every variant of the manifest: sizes, transitions, outros.
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import outros from "../../config/brand-outro.json" with { type: "json" }
import { compileProjectTransitions } from "../../contracts/film/compile-transitions.ts"
import type { BrandOutroRender } from "../../contracts/film/outro-render.ts"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import { readJson } from "../../service/base/common.ts"
import { appDir, dataDir } from "../../service/base/disk/paths.ts"
import { compileSceneCode } from "../../service/scenes/compile/scene-compiler.ts"
import {
  buildSceneCodeProjection,
  type CompiledModule,
  type ModuleReference,
} from "../../service/scenes/compile/scene-projection.ts"
import { codeFixturesDir } from "./golden-folders.ts"

/**
 * What the manifest says of one variant. A frame is either a number or a named moment, which
 * frameOf turns into a number once the project is built.
 */
interface Variant {
  id: string
  width: number
  height: number
  transition?: object
  brandOutro?: string
  outroRender?: BrandOutroRender
  frame: number | "transition" | "outro"
}

export interface GoldenProject {
  id: string
  project: VideoProject
  publicRoot: string
  source: "host-fixtures"
  frames: number[]
  brandOutroRender?: BrandOutroRender
}

/**
 * The share of the outro that has passed at the frame named outro.
 */
const OUTRO_POSITION = 0.55
/**
 * Returns the scene's own params and no copy, so derive changes the scene when it writes through
 * the reference.
 */
const referenceOf = (scene: TimedScene) => scene.component?.params as ModuleReference

/**
 * Reads the manifest and the base project, then takes each variant through derive, the scene code
 * projection, the compiling of transitions and frameOf. The compiled templates are written under
 * publicRoot, which each result carries along for the bundle.
 */
export async function loadGoldenProjects(
  folder = codeFixturesDir(),
  publicRoot = join(dataDir(), "golden-code-public"),
) {
  const { variants } = await readJson<{ variants?: Variant[] }>(join(folder, "manifest.json"))
  const base = await readJson<VideoProject>(join(folder, "project.json"))
  const count = Array.isArray(variants) ? variants.length : 0
  if (!variants || count < 12 || count > 16) throw new Error(`宿主黄金帧清单应包含 12～16 组，实际为 ${count}`)
  // Scenes that name the same module share one compilation during this call.
  const modules = new Map<string, CompiledModule>()
  const projects: GoldenProject[] = []
  for (const variant of variants) {
    const derived = derive(base, variant)
    for (const scene of derived.scenes) {
      const { module } = referenceOf(scene)
      if (!modules.has(module)) modules.set(module, await compileTemplate(module, publicRoot))
      // The projection is given the derived project, so it has to follow derive, which sets the
      // size and the second scene's heading. It precedes the compiling of transitions, which
      // therefore gets scenes that already have their code.
      scene.code = buildSceneCodeProjection(scene, derived, modules.get(module)!)
    }
    const { id, transition, outroRender: brandOutroRender } = variant
    const project = transition ? compileProjectTransitions(derived) : derived
    // Must come after the transitions are compiled, because a frame named transition is looked up
    // in the timeline.
    const frames = [frameOf(variant, project)]
    projects.push({
      id,
      project,
      publicRoot,
      source: "host-fixtures",
      frames,
      ...(brandOutroRender && { brandOutroRender }),
    })
  }
  return projects
}

function derive(base: VideoProject, { width, height, transition, brandOutro }: Variant): VideoProject {
  // All variants start from the same base, so a deep copy keeps the changes of one out of the
  // next.
  const project = { ...structuredClone(base), width, height }
  if (transition) {
    const [first] = project.scenes
    // The copy is made before the first scene gets its transitionOut, so the second scene does not
    // receive that transition too.
    const second = { ...structuredClone(first), id: `${first.id}-b` }
    const reference = referenceOf(second)
    reference.props = { ...(reference.props as object), heading: "第二幕" }
    project.scenes.push(second)
    // The variant is spread last, so an overlap of its own replaces anchor.
    first.transitionOut = { overlap: "anchor", ...transition } as TimedScene["transitionOut"]
  }
  if (!brandOutro) return project
  const outro = outros.variants.find(({ id }) => id === brandOutro)
  if (!outro) throw new Error(`未知片尾：${brandOutro}`)
  // Whole frames only: 25 frames a second for 2.5 seconds is 62.5, which gives 62.
  const durationInFrames = Math.floor(project.fps * outro.durationSeconds)
  return {
    ...project,
    brandOutro: { variant: outro.id, version: outro.version, durationInFrames } as VideoProject["brandOutro"],
  }
}

async function compileTemplate(module: string, publicRoot: string): Promise<CompiledModule> {
  const fileName = `${module}.tsx`
  const result = await compileSceneCode(await readFile(join(appDir(), "templates/scenes", fileName), "utf8"), {
    fileName,
  })
  if (!result.ok) throw new Error(`幕代码黄金帧编译失败：${module}`)
  const { code, sha256, sourceSha256 } = result
  // The path is relative to publicRoot. Twelve characters of the hash are in the name, so code
  // with another hash is written beside the old file and not over it.
  const src = `jobs/golden-code/code-dist/${module}-${sha256.slice(0, 12)}.js`
  await mkdir(dirname(join(publicRoot, src)), { recursive: true })
  await writeFile(join(publicRoot, src), code)
  return { src, sha256, sourceSha256 }
}

/**
 * A window from 50 to 65 gives frame 57. With 90 frames of content and an outro of 60, the outro
 * frame is 90 + 33 = 123.
 */
function frameOf({ id, frame }: Variant, { timeline, scenes, brandOutro }: VideoProject): number {
  const window = timeline?.transitions[0]
  // A timeline's own content length wins over the sum of the scenes, which is the fallback for a
  // project without a timeline.
  const content = timeline?.contentDurationInFrames ?? scenes.reduce((sum, scene) => sum + scene.durationInFrames, 0)
  const named = {
    transition: window && Math.floor((window.start + window.end) / 2),
    outro: brandOutro && content + Math.floor(OUTRO_POSITION * brandOutro.durationInFrames),
  }
  // A named moment that the project lacks comes out undefined and is refused below, as are
  // fractions and negative numbers.
  const found = typeof frame === "number" ? frame : named[frame]
  if (found === undefined || !Number.isInteger(found) || found < 0) throw new Error(`黄金帧 ${id} 的帧号无效`)
  return found
}

/**
 * The result keeps the order of the projects, not that of the ids, and a repeated id changes
 * nothing. An empty list selects all.
 */
export function selectGoldenProjects<One extends { id: string }>(projects: One[], ids: readonly string[] = []): One[] {
  const unknown = ids.filter(id => !projects.some(project => project.id === id))
  if (unknown.length) throw new Error(`未知黄金帧：${unknown.join(", ")}`)
  return ids.length ? projects.filter(({ id }) => ids.includes(id)) : projects
}
