// What a compiled scene module reaches for beyond the input that it is given. The text is read, not run: this decides
// what a cache may keep and keeps nobody out.
import { lstat, readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import type { TimedScene, VideoProject } from "../../../contracts/film/project.ts"
import { hashFile } from "./cache-key.ts"

/** What the picture of an outside project's scene depends on. */
type ExternalSceneKey = {
  publicPrefix: string
  /** Digests by the path below the prefix. */
  files: Record<string, string>
  compositionId: string
  props: Record<string, unknown>
}

export type SceneScan = {
  sceneId: string
  /** Reads files of the public tree that nobody can list in advance. */
  unkeyable: boolean
  /** Reads the input properties of the render. */
  whole: boolean
  /** Sees the film's own time. */
  absolute: boolean
  /** Has animations that the page runs, which follow the film's time also where its scenes have their own. */
  animated: boolean
  /** Makes sound. */
  audible: boolean
  external: ExternalSceneKey | null
}

/** Members of a library keep their names in compiled modules; they are read with a dot, by text or taken apart. */
function members(...names: string[]): RegExp {
  const name = `(?:${names.join("|")})`
  return new RegExp(
    `\\.\\s*${name}\\b|\\[\\s*["'\`]${name}["'\`]\\s*\\]|\\{[^{}]*\\b${name}\\b[^{}]*\\}\\s*(?:=[^=]|\\))`,
  )
}

const LIBRARY = /\bremotion\b/
const FILES = members("staticFile", "getStaticFiles")
const FILE_BASE = /\bremotion_static(Base|Files)\b/
const INPUT = members("getInputProps", "Internals")
const CONFIG = members("useVideoConfig")
const CONFIG_PROPS = members("props", "defaultProps")
const SOUNDS = members("Audio", "Html5Audio", "Video", "Html5Video", "OffthreadVideo")
const TIME = members("useCurrentFrame", "useVideoConfig", "Internals", "Sequence", "Series", "Loop", "Freeze")
/** As the page's own elements, which make no sound in a render. */
const MEDIA_ELEMENT = /\b(?:jsxs?|jsxDEV|createElement)\b\)?\(\s*["'`](?:audio|video)["'`]/
/** The clock of a 3D scene tells the film's time. Any member of that name counts, for it is handed around. */
const THREE_LIBRARY = /@react-three\/fiber|@remotion\/three/
const THREE_CLOCK = /\b(?:useFrame|elapsedTime|getElapsedTime|oldTime)\b/
/** Of style sheets, of scripts, and of SVG as elements or as markup. */
const ANIMATIONS = [
  /@(?:-webkit-)?keyframes\b|\b(?:Webkit)?[aA]nimation(?:Name|-name)?["'`]?\s*[:=,]/,
  /\.\s*animate\s*\(|\bKeyframeEffect\b/,
  /["'`<]animate(?:Transform|Motion)?["'`\s/>]|\battributeName\s*[:=]\s*["'`\\]/,
]

function scanText(text: string): Omit<SceneScan, "sceneId" | "external"> {
  const usesLibrary = LIBRARY.test(text)
  const uses = (pattern: RegExp) => usesLibrary && pattern.test(text)
  const audible = uses(SOUNDS)
  const animated = ANIMATIONS.some(pattern => pattern.test(text))
  const readsThreeClock = THREE_LIBRARY.test(text) && THREE_CLOCK.test(text)
  return {
    unkeyable: uses(FILES) || FILE_BASE.test(text),
    whole: uses(INPUT) || (uses(CONFIG) && CONFIG_PROPS.test(text)),
    absolute: audible || animated || readsThreeClock || uses(TIME) || MEDIA_ELEMENT.test(text),
    animated,
    audible,
  }
}

export async function sceneScans(project: VideoProject, publicRoot: string): Promise<Map<number, SceneScan>> {
  const scans = new Map<number, SceneScan>()
  for (const [index, scene] of project.scenes.entries()) {
    const { code } = scene
    if (typeof code?.src !== "string" || code.blocked) continue
    const text = await moduleText(publicRoot, code.src)
    const external = await externalSceneKey(scene, publicRoot, text)
    const scan = scanText(text)
    scans.set(index, { ...scan, ...(external && { unkeyable: false, whole: false }), sceneId: scene.id, external })
  }
  return scans
}

async function moduleText(publicRoot: string, src: string): Promise<string> {
  const parts = src.split("/")
  return parts.includes("..") ? "" : readFile(join(publicRoot, ...parts), "utf8").catch(() => "")
}

const BUNDLE = /^jobs\/([\w-]+)\/code-dist\/([^/]+)$/

/** Null unless the scene is what the compiler makes of an outside project, with a public folder of its own. */
export async function externalSceneKey(
  scene: TimedScene,
  publicRoot: string,
  text: string,
): Promise<ExternalSceneKey | null> {
  const { code, component, external } = scene
  if (!text || !code || external?.kind !== "remotion" || component?.id !== "external.remotion") return null
  const source = (component.params as { source?: unknown } | undefined)?.source
  if (typeof source !== "string" || !/^[\w-]+$/.test(source)) return null
  const [, jobId, file = ""] = BUNDLE.exec(String(code.src)) ?? []
  const name = `external-${source}`
  const isItsBundle = file.startsWith(name) && /^-[0-9a-f]{12}\.js$/.test(file.slice(name.length))
  if (!jobId || code.module !== name || !isItsBundle) return null

  const { compositionId, resolvedProps, publicPrefix: given } = (code.params ?? {}) as Record<string, unknown>
  if (typeof compositionId !== "string" || !compositionId || compositionId !== external.composition) return null
  if (typeof resolvedProps !== "object" || resolvedProps === null || Array.isArray(resolvedProps)) return null
  const folder = `jobs/${jobId}/external/${source}`
  const publicPrefix = given ?? `${folder}/public`
  if (typeof publicPrefix !== "string" || !publicPrefix.startsWith(folder)) return null
  if (!/^(-[0-9a-f]{12})?\/public$/.test(publicPrefix.slice(folder.length))) return null

  const files = await digestsBelow(join(publicRoot, ...publicPrefix.split("/"))).catch(() => null)
  return files && { publicPrefix, files, compositionId, props: resolvedProps as Record<string, unknown> }
}

/** Fails on anything but files and folders, so that no link leads out of what is digested. */
async function digestsBelow(root: string): Promise<Record<string, string>> {
  const status = await lstat(root).catch(error => {
    if (error.code !== "ENOENT") throw error
    return null
  })
  if (!status) return {}
  if (!status.isDirectory()) throw new Error(`${root} is no folder`)

  const files: [name: string, digest: string][] = []
  const visit = async (folder: string, prefix: string) => {
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      const path = join(folder, entry.name)
      if (entry.isDirectory()) await visit(path, `${prefix}${entry.name}/`)
      else {
        const digest = entry.isFile() ? await hashFile(path) : "missing"
        if (digest === "missing") throw new Error(`${path} is no file any more`)
        files.push([prefix + entry.name, digest])
      }
    }
  }
  await visit(root, "")
  return Object.fromEntries(files)
}
