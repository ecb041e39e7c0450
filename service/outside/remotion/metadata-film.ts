// The film of one frame whose only scene reads a project's compositions, with the files that its page may load.
import { constants } from "node:fs"
import { copyFile, mkdir, realpath, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import type { TimedScene, VideoProject } from "../../../contracts/film/project.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { isPathInside } from "../../base/disk/mcp-paths.ts"
import { buildSceneCodeProjection } from "../../scenes/compile/scene-projection.ts"
import type { MetadataSettings } from "./page/metadata-page.ts"
import metadataPage from "./page/metadata-page.ts?page"
import { forbidden } from "./project-files.ts"
import { PUBLIC_PREFIX, SERVED_MARKER, servedFolder } from "./remotion-assets.ts"
import { type PackedProject, writeExternalRemotionAssets } from "./remotion-pack.ts"

export type MetadataProps = Pick<MetadataSettings, "inputProps" | "propsByComposition" | "chosen" | "othersMs">

const SCENE = "external-metadata"
const TITLE = "读取外部工程元数据"

export const METADATA_FORMAT = { width: 320, height: 180, fps: 30 }

/** `described` is the film as its supervisor must know it: with the module that is really run. */
export async function writeMetadataFilm(packed: PackedProject, publicRoot: string, name: string, props: MetadataProps) {
  const { publicPrefix, code, libraries = [] } = packed
  // Tested before the first write, since the prefix becomes part of paths on disk.
  if (publicPrefix && !PUBLIC_PREFIX.test(publicPrefix)) throw forbidden("外部素材前缀不合法")
  await writeExternalRemotionAssets(packed, publicRoot)
  await copyPublicFiles(packed, publicRoot)

  // Takes the second segment of the prefix, so `a/b/c` gives `b`. Without a prefix the scene's id
  // serves as the job's id.
  const jobId = publicPrefix?.split("/")[1] ?? SCENE
  const modules = `jobs/${jobId}/code-dist`
  const moduleSrc = `${modules}/project.mjs`
  const src = `${modules}/metadata.mjs`
  const served = publicPrefix ? { folder: servedFolder(publicPrefix), marker: SERVED_MARKER } : undefined
  const settings: MetadataSettings = { sceneId: SCENE, moduleSrc, ...props, served }
  // `metadataPage` yields source text for an expression, whose `ExternalMetadata` member becomes
  // the default export of the written module.
  const page = `export default ${metadataPage(settings)}.ExternalMetadata\n`
  await mkdir(join(publicRoot, modules), { recursive: true })
  await writeFile(join(publicRoot, moduleSrc), code)
  await writeFile(join(publicRoot, src), page)

  const project = filmOf(name)
  const [scene] = project.scenes
  // The digests cover different texts: `sha256` the page at `src`, `sourceSha256` the packed
  // project that this page is given as `moduleSrc`.
  const compiled = { src, sha256: sha256(page), sourceSha256: sha256(code), libraries }
  scene.code = buildSceneCodeProjection(scene, project, compiled)
  // Carries only an id and its code, hence the cast. It is added to `described` alone, so the film
  // itself keeps its single scene.
  const packedModule = { id: "external-module", code: { src: moduleSrc, module: name } } as TimedScene
  return { jobId, project, described: { ...project, scenes: [scene, packedModule] } }
}

/** Metadata code may read the public files, for the size of a picture or the length of a sound, and nothing else. */
async function copyPublicFiles({ staticFiles = [], publicPrefix, report }: PackedProject, publicRoot: string) {
  for (const { name } of staticFiles) {
    // Rejects backslashes and path segments that are empty, `.` or `..`. So `img/a.png` passes,
    // while `../a.png`, `/a.png`, `img//a.png` and an empty name throw.
    const isPlain = typeof name === "string" && !/\\|(^|\/)\.{0,2}(\/|$)/.test(name)
    if (!isPlain || !publicPrefix || !report?.root) throw forbidden("外部素材路径不合法")
    // Both sides are resolved before they are compared, so a link in `public` that leads out of it
    // is caught. If `public` is itself a link, its target is the boundary.
    const folder = await realpath(join(report.root, "public"))
    const file = await realpath(join(folder, name))
    if (!isPathInside(folder, file)) throw forbidden("外部素材越出 public 目录")
    // Keeps the requested name, not that of a link's target, so the page finds the file under the
    // name it asks for.
    const copy = join(publicRoot, publicPrefix, name)
    await mkdir(dirname(copy), { recursive: true })
    // Clones the file where the file system supports copy-on-write, and otherwise makes an
    // ordinary copy.
    await copyFile(file, copy, constants.COPYFILE_FICLONE)
  }
}

/**
 * `module` is the name under which the scene's component asks for its code; `described` gives the
 * packed module the same name. The double cast is needed because the literal does not satisfy the
 * full project type.
 */
function filmOf(module: string): VideoProject {
  const component = { id: "scene.code", params: { module } }
  const scene = { id: SCENE, title: TITLE, narration: "", bullets: [], captions: [], audioSrc: "", component }
  return {
    title: TITLE,
    ...METADATA_FORMAT,
    presenter: false,
    visualStyle: "motion",
    theme: { background: "#000000", accent: "#ffffff", text: "#ffffff", muted: "#999999" },
    music: { src: "", volume: 0 },
    scenes: [{ ...scene, durationInFrames: 1 }],
  } as unknown as VideoProject
}
