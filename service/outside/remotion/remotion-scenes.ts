// The scenes of a work that show a composition of an outside project. They are prepared before the film is timed, for
// their compositions decide its size and length, and compiled once it stands.
import { realpath } from "node:fs/promises"
import { join } from "node:path"
import type { TimedScene, VideoProject } from "../../../contracts/film/project.ts"
import type { Fields } from "../../../contracts/values.ts"
import type { SourceMode } from "../../../contracts/work/job-sources.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { isPathInside } from "../../base/disk/mcp-paths.ts"
import { buildSceneCodeProjection } from "../../scenes/compile/scene-projection.ts"
import type { CompositionRecord } from "./page/metadata-page.ts"
import { forbidden, projectedPath, projectRefusal } from "./project-files.ts"
import { type PublicRevision, publicRevision } from "./public-folder.ts"
import { copyExternalRemotionSource, snapshotProjectDirectory } from "./remotion-copy.ts"
import { type MetadataReport, readExternalRemotionMetadata } from "./remotion-metadata.ts"
import { compileExternalRemotionProject, type PackedProject } from "./remotion-pack.ts"
import { writeImportedFiles, writeModule, writePublicFiles } from "./served-files.ts"

/**
 * Takes the scenes that show an outside composition through two steps. `prepareExternalProject`
 * picks the folder, compiles it, reads its compositions and stores the outcome under the scene's
 * id. `compileExternalProject` needs that same preparation later: it writes the module and its
 * files to the public folder and then sets the results on the scenes. Scenes with other components
 * pass through both steps untouched. In the first step a refusal for one scene ends the whole
 * preparation.
 */
export { publicRevision }

/** Here the other compositions only give warnings, and every save waits for them. */
const OTHERS_MS = 2000

type ExternalRecord = NonNullable<TimedScene["external"]>
type Dimensions = { width: number; height: number; fps: number }
type Warning = { code: string; message: string }
type Board = { scenes: readonly { id: string; component?: { id: string; params?: unknown } | null }[] }
type SceneParams = { source: string; composition: string; entry?: string; props?: Fields }

type PreparedScene = {
  compiled: PackedProject
  selected: CompositionRecord
  external: ExternalRecord
  inspection: MetadataReport
  resources: PublicRevision
}

/**
 * `dimensions` stays undefined when no scene shows an outside project.
 */
type Preparation = { prepared: Map<string, PreparedScene>; dimensions?: Dimensions; warnings: Warning[] }

type ExternalWork = {
  jobId: string
  jobDir: string
  /** The user's own folder. */
  sourceDir?: string
  mode?: SourceMode
  sourceHash?: string
}

/**
 * Lets a caller put other functions in place of the compile and metadata steps.
 */
export type ProjectReaders = {
  compile?: typeof compileExternalRemotionProject
  metadata?: typeof readExternalRemotionMetadata
}

export async function prepareExternalProject(
  board: Board,
  work: ExternalWork,
  readers: ProjectReaders = {},
): Promise<Preparation> {
  // Without a stated mode, a source folder means that the project is read in place, and none means
  // that the work's own copy is used.
  const { jobDir, sourceDir, mode = sourceDir ? "in-place" : "copied" } = work
  const preparation: Preparation = { prepared: new Map(), warnings: [] }
  for (const { id, component } of board.scenes) {
    if (component?.id !== "external.remotion") continue
    const params = component.params as SceneParams
    const snapshot = join(jobDir, "external", params.source)
    // `params.source` becomes part of a path, so one with ".." could leave the work's folder. This
    // is settled before anything is read or copied there.
    if (!isPathInside(await realpath(jobDir), projectedPath(snapshot))) {
      throw forbidden("外部工程副本目录越出作品目录")
    }
    const folder = mode === "in-place" ? sourceDir : await snapshotProjectDirectory(snapshot)
    // Reached when the mode is stated as in-place but no source folder is given.
    if (!folder) throw projectRefusal("EXTERNAL_DIRECTORY_INVALID")
    const { others, ...read } = await readProject(folder, params, work, readers)
    const { compiled, selected, inspection } = read

    const { width, height, fps, durationInFrames } = selected
    // The first outside scene sets the size and frame rate for the film, and the later ones must
    // equal it: 30 frames a second followed by 60 is refused. Lengths may differ.
    const shared = (preparation.dimensions ??= { width, height, fps })
    if (shared.width !== width || shared.height !== height || shared.fps !== fps) {
      throw projectRefusal("EXTERNAL_COMPOSITION_DIMENSIONS")
    }
    // Only now: whatever failed before leaves the copy from which the last picture was made.
    const copy = mode === "in-place" ? await copyExternalRemotionSource(folder, snapshot, compiled.inputs, mode) : null
    // `projectDir` is the fresh copy for a project read in place, and otherwise the folder that
    // was compiled.
    const external: ExternalRecord = {
      kind: "remotion",
      mode,
      sourceDir: folder,
      projectDir: copy?.projectDir ?? folder,
      composition: selected.id,
      entry: selected.source ?? inspection?.entry?.rootSource,
      ...shared,
      durationInFrames,
    }
    preparation.warnings.push(...(copy?.warnings ?? []), ...(inspection?.warnings ?? []), ...others)
    preparation.prepared.set(id, { ...read, external })
  }
  return preparation
}

async function readProject(
  folder: string,
  { source, composition, entry, props = {} }: SceneParams,
  { jobId, sourceHash = "" }: ExternalWork,
  { compile = compileExternalRemotionProject, metadata = readExternalRemotionMetadata }: ProjectReaders,
) {
  // Read before compiling, because its hash goes into the prefix that is built into the module.
  const resources = await publicRevision(folder)
  // A changed file in `public` gives a new prefix even if the code stays the same, so pages don't
  // get the old file from a cache.
  const revision = sha256(JSON.stringify([sourceHash, resources.hash])).slice(0, 12)
  const publicPrefix = `jobs/${jobId}/external/${source}-${revision}/public`
  const compiled = await compile(folder, { entry, publicPrefix, sourceMap: true, inputProps: props })
  if (!compiled.ok) {
    throw projectRefusal("EXTERNAL_REMOTION_INVALID", { errors: compiled.diagnostics })
  }
  const { compositions, diagnostics, report } = await metadata(compiled, {
    inputProps: props,
    propsByComposition: { [composition]: props },
    chosen: composition,
    othersMs: OTHERS_MS,
  })
  // A finding without a composition id concerns the whole project and blocks as well. For a scene
  // that shows "intro", a finding on "outro" does not.
  const own = diagnostics.filter(({ compositionId }) => !compositionId || compositionId === composition)
  if (own.length) throw projectRefusal("EXTERNAL_METADATA_INVALID", { errors: own })
  const selected = compositions.find(({ id }) => id === composition)
  if (!selected) {
    throw projectRefusal("EXTERNAL_COMPOSITION_MISSING", { params: { composition } })
  }
  // `own` is empty here, so the remaining diagnostics all belong to other compositions and can be
  // passed on as warnings.
  return { compiled, selected, inspection: report, resources, others: diagnostics }
}

/** Sets `code` and `external` on the prepared scenes; null for a film without any. */
export async function compileExternalProject(
  project: VideoProject,
  { jobId, publicDir }: { jobId: string; publicDir: string },
  { prepared, warnings }: Preparation,
) {
  const scenes = []
  const domains = new Set<string>()
  for (const scene of project.scenes) {
    const entry = prepared.get(scene.id)
    // Preparation and film are matched by scene id alone, so ids must not change between the two
    // steps.
    if (!entry) continue
    const { compiled, selected, external, inspection, resources } = entry
    const { publicPrefix, sha256, sourceSha256 } = compiled
    const { source, props = {} } = scene.component!.params as SceneParams
    const module = `external-${source}`
    // Named by the hash of the code: scenes with equal code from one source share a file, and
    // changed code gets a new address.
    const src = `jobs/${jobId}/code-dist/${module}-${sha256.slice(0, 12)}.js`
    for (const domain of declaredDomains(compiled.code)) domains.add(domain)
    // The files are written before the scene is changed, so a failed write leaves this scene as it
    // was, though earlier ones are already set.
    await writeModule(compiled, join(publicDir, src))
    await writeImportedFiles(compiled, publicDir, jobId)
    const assets = await writePublicFiles(compiled, resources.hashes, { ...external, publicDir, jobId })

    const { id: compositionId, props: resolvedProps, durationInFrames } = selected
    // `props` are those written in the scene, `resolvedProps` those reported for the composition.
    const params = { publicPrefix, compositionId, props, resolvedProps, durationInFrames }
    scene.code = buildSceneCodeProjection(scene, project, { ...compiled, src }, { module, props: params })
    scene.external = external
    scenes.push({ sceneId: scene.id, ...external, src, sha256, sourceSha256, assets, inspection })
  }
  // The warnings are dropped too in this case.
  if (!scenes.length) return null
  // With several outside scenes no single one can speak for the film, so the field is not set.
  if (scenes.length === 1) project.external = prepared.get(scenes[0].sceneId)?.external
  const network = {
    declaredDomains: [...domains].sort(),
    declaredScope: "compiled-https-url-literals",
    observed: false,
  }
  return { scenes, warnings, network }
}

/** A hint only: an address may never be used, and those put together at run time are missing. */
function declaredDomains(code: string): string[] {
  // The closing quote must be the same as the opening one. A template with a simple `${id}` in its
  // path still matches, as braces are allowed, but spaces, quotes and backslashes are not.
  const addresses = [...code.matchAll(/(["'`])(https:\/\/[^\s"'`<>\\]*)\1/g)].map(match => match[2])
  // `new URL` throws on a malformed address, so those are filtered out first. Repeated names merge
  // in the caller's set.
  return addresses.filter(address => URL.canParse(address)).map(address => new URL(address).hostname)
}
