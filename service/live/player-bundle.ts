// The scripts, style sheets and fonts of the player's page: the same for every work. The application's build makes
// them with the same options (tools/build.mjs); where they are missing, a process bundles its own.
import { randomBytes } from "node:crypto"
import { mkdir, readdir, readFile, rm, stat, utimes, writeFile } from "node:fs/promises"
import { join, relative, resolve, sep } from "node:path"
import type { BuildOptions } from "esbuild"
import { readJson } from "../base/common.ts"
import { sha256 } from "../base/disk/digest.ts"
import { isFile } from "../base/disk/is-file.ts"
import { appDir, dataDir, unpackedPath } from "../base/disk/paths.ts"
import { previewTrace } from "../base/processes/preview-trace.ts"
import { remotionPreviewUrlBasePlugin } from "./live-player-remotion.ts"
import buildOptions from "./player-build.json" with { type: "json" }

/** The style sheets are paths in the folder. */
export type PlayerBundle = { dir: string; styles: string[] }

const MANIFEST = "live-player.json"
const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS

const shippedFolder = (root: string) => join(unpackedPath(root), "desktop", "dist", "live-player")

export async function bundleLivePlayer(root: string, output: string): Promise<string[]> {
  const { build } = await import("esbuild")
  const { metafile } = await build({
    ...(buildOptions as BuildOptions),
    absWorkingDir: resolve(root),
    outdir: resolve(output),
    metafile: true,
    plugins: [remotionPreviewUrlBasePlugin()],
  })
  return Object.keys(metafile.outputs)
    .filter(file => file.endsWith(".css"))
    .map(file => relative(output, resolve(root, file)).replaceAll(sep, "/"))
}

export async function prebuildLivePlayer({
  root = appDir(),
  output = shippedFolder(root),
} = {}): Promise<PlayerBundle> {
  await rm(output, { recursive: true, force: true })
  await mkdir(output, { recursive: true })
  const styles = await bundleLivePlayer(root, output)
  await writeFile(join(output, MANIFEST), `${JSON.stringify({ version: 1, styles })}\n`)
  return { dir: output, styles }
}

type Places = { root: string; output: string; prebuilt: string }
/** A folder that the process has made itself has a timer that keeps it young. */
type Obtained = PlayerBundle & { renewal?: NodeJS.Timeout }

let shared: { key: string; bundle: Promise<Obtained> } | undefined

/** All requests of a process share one bundle, for as long as it is there. */
export async function buildLivePlayer(options: Partial<Places> & { renewMs?: number } = {}): Promise<PlayerBundle> {
  const { root = appDir(), output = join(dataDir(), "live-player"), prebuilt = shippedFolder(root) } = options
  const key = JSON.stringify([root, output, prebuilt])
  if (shared?.key !== key) shared = { key, bundle: obtain({ root, output, prebuilt }, options.renewMs ?? HOUR_MS) }
  const asked = shared
  const forget = () => {
    if (shared === asked) shared = undefined
  }
  const { dir, styles, renewal } = await asked.bundle.catch(error => {
    forget()
    throw error
  })
  if (await isFile(join(dir, "entry.js"))) {
    if (renewal) await renew(dir)
    return { dir, styles }
  }
  clearInterval(renewal)
  forget()
  return buildLivePlayer(options)
}

async function obtain({ root, output, prebuilt }: Places, renewMs: number): Promise<Obtained> {
  const manifest = await readJson(join(prebuilt, MANIFEST)).catch(() => null)
  const isShipped = manifest?.version === 1 && Array.isArray(manifest.styles)
  if (isShipped && (await isFile(join(prebuilt, "entry.js")))) return { dir: prebuilt, styles: manifest.styles }

  const name = sha256(Buffer.concat([await readFile(join(root, "package.json")), randomBytes(8)])).slice(0, 12)
  const dir = join(output, name)
  previewTrace("player-build:start")
  const styles = await bundleLivePlayer(root, dir)
  previewTrace("player-build:end")
  await removeAbandoned(output)
  return { dir, styles, renewal: setInterval(() => renew(dir), renewMs).unref() }
}

/** Tells other processes that the folder is in use. One that is gone is made anew by the next request. */
async function renew(dir: string): Promise<void> {
  const now = new Date()
  await utimes(dir, now, now).catch(() => {})
}

async function removeAbandoned(output: string): Promise<void> {
  const remove = async (name: string) => {
    const folder = await stat(join(output, name))
    const isAbandoned = folder.isDirectory() && Date.now() - folder.mtimeMs > DAY_MS
    if (isAbandoned) await rm(join(output, name), { recursive: true, force: true })
  }
  await Promise.allSettled((await readdir(output).catch(() => [])).map(remove))
}
