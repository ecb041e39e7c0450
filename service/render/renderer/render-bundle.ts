// The render page that draws every picture: the bundle that was made with the application as long as it fits the
// installed sources, else one built from them.

import { constants } from "node:fs"
import { chmod, cp, mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { codeOf } from "../../../contracts/failure.ts"
import { type BundleOptions, type BundleResult, bundle } from "../../../engine/bundle/index.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { isPackagedApp, unpackedPath } from "../../base/disk/paths.ts"

/** Everything that the render page is made of, packages aside. */
export const BUNDLE_ROOTS = [
  "picture",
  "engine/timeline",
  "engine/three",
  "packages/scene",
  "contracts",
  "config",
  "public/fonts",
  "public/brand",
  "capabilities",
] as const

/** Made in the source tree; an installed application does not have them. */
export const BUNDLE_UNSHIPPED_INPUTS: readonly string[] = ["config/storyboard.schema.json"]

export const BUNDLE_ENTRY = "picture/index.tsx"
export const PREBUNDLE_MANIFEST = "prebundle-manifest.json"

const LOCAL_FILES = new Set(["current-project.json", "current-props.json"])
/** Only the desktop's main process uses it, and only a packaged application lists it. */
const UPDATE_CLIENT = "electron-updater"

type Inventory = Record<string, string>
type SourceManifest = { schemaVersion: 1; hash: string; files: Inventory }
type PrebundleManifest = SourceManifest & { bundleHash: string }
type PrebundleStatus = { hit: true; hash: string } | { hit: false; reason: MissReason }
type MissReason =
  "missing" | "invalid manifest" | "source hash mismatch" | "bundle hash mismatch" | "unreadable bundle or source"

const byName = new Intl.Collator("en").compare

/** The digests of all files below the folders, by their path from the root. */
export async function inventory(root: string, prefixes: readonly string[]): Promise<Inventory> {
  const lists = await Promise.all(prefixes.map(prefix => filesBelow(root, prefix)))
  return Object.fromEntries(lists.flat())
}

async function filesBelow(root: string, folder: string): Promise<[path: string, digest: string][]> {
  const entries = await readdir(join(root, folder), { withFileTypes: true })
  const lists = entries
    .sort((a, b) => byName(a.name, b.name))
    .map(async (entry): Promise<[string, string][]> => {
      const path = folder ? `${folder}/${entry.name}` : entry.name
      if (entry.isSymbolicLink()) throw new Error(`Bundle input must not be a symlink: ${path}`)
      if (entry.isDirectory()) return filesBelow(root, path)
      return isLeftOut(path, entry.name) ? [] : [[path, sha256(await readFile(join(root, path)))]]
    })
  return (await Promise.all(lists)).flat()
}

function isLeftOut(path: string, name: string): boolean {
  return name.endsWith(".d.ts") || LOCAL_FILES.has(name) || BUNDLE_UNSHIPPED_INPUTS.includes(path)
}

/** The same for a source tree and for the application that was installed from it. */
export async function sourceManifest(root: string): Promise<SourceManifest> {
  const { dependencies = {} } = JSON.parse(await readFile(join(root, "package.json"), "utf8"))
  const { [UPDATE_CLIENT]: _, ...packages } = dependencies
  const sources = await inventory(root, BUNDLE_ROOTS)
  const entries = Object.entries({ ...sources, "package.dependencies": sha256(JSON.stringify(packages)) })
  const files = Object.fromEntries(entries.sort(([a], [b]) => byName(a, b)))
  return { schemaVersion: 1, hash: sha256(JSON.stringify(files)), files }
}

/** Over the finished bundle, its manifest aside. */
export async function bundleDigest(folder: string): Promise<{ hash: string; hasPage: boolean }> {
  const { [PREBUNDLE_MANIFEST]: _, ...files } = await inventory(folder, [""])
  return { hash: sha256(JSON.stringify(files)), hasPage: "index.html" in files }
}

export async function prebundleStatus({
  root,
  prebuilt,
}: {
  root: string
  prebuilt: string
}): Promise<PrebundleStatus> {
  const miss = (reason: MissReason): PrebundleStatus => ({ hit: false, reason })
  let stored: Partial<PrebundleManifest>
  try {
    stored = JSON.parse(await readFile(join(prebuilt, PREBUNDLE_MANIFEST), "utf8"))
  } catch (error) {
    return miss(codeOf(error) === "ENOENT" ? "missing" : "invalid manifest")
  }
  try {
    const { hash, files } = await sourceManifest(root)
    const isOfSources =
      stored.schemaVersion === 1 && stored.hash === hash && JSON.stringify(stored.files) === JSON.stringify(files)
    if (!isOfSources) return miss("source hash mismatch")
    const built = await bundleDigest(prebuilt)
    return built.hasPage && built.hash === stored.bundleHash ? { hit: true, hash } : miss("bundle hash mismatch")
  } catch {
    return miss("unreadable bundle or source")
  }
}

interface RenderBundleOptions {
  /** The application's folder. */
  root: string
  prebuilt: string
  output: string
  /** The workspace's media, which the page finds below `public`. */
  publicRoot: string
  bundleImpl?: (options: BundleOptions) => Promise<BundleResult>
  warn?: (text: string) => void
}

/** Prepares the bundle of an export and answers its folder. */
export async function resolveRenderBundle(options: RenderBundleOptions): Promise<string> {
  const { root, prebuilt, output, publicRoot, warn = console.warn } = options
  const status = await prebundleStatus({ root, prebuilt })
  if (status.hit) {
    await rm(output, { recursive: true, force: true })
    const copying = { recursive: true, mode: constants.COPYFILE_FICLONE }
    await cp(prebuilt, output, copying)
    await cp(publicRoot, join(output, "public"), copying)
    console.log(JSON.stringify({ event: "prebundle-hit", hash: status.hash }))
    return output
  }
  warnOfMiss(status.reason, warn)
  return buildRenderBundle(options)
}

/** Says why an export takes longer. A source tree usually has no bundle, which is nothing to tell. */
export function warnOfMiss(reason: MissReason, warn: (text: string) => void = console.warn): void {
  if (reason !== "missing") warn(`Prebuilt Remotion bundle unavailable (${reason}); rebuilding from source.`)
}

type BuildOptions = Pick<RenderBundleOptions, "root" | "output" | "publicRoot" | "bundleImpl">

export function buildRenderBundle(options: BuildOptions): Promise<string> {
  return isPackagedApp(options.root) ? buildFromCopy(options) : build(options.root, options)
}

async function build(root: string, { output, publicRoot, bundleImpl = bundle }: BuildOptions): Promise<string> {
  const { outDir } = await bundleImpl({ root, entry: BUNDLE_ENTRY, publicDir: publicRoot, outDir: output })
  return outDir
}

/** The bundler starts a program of its own, which cannot read inside the packed archive. */
async function buildFromCopy(options: BuildOptions): Promise<string> {
  const { root, output } = options
  await mkdir(dirname(output), { recursive: true })
  const copy = await mkdtemp(join(dirname(output), "bundle-source-"))
  try {
    for (const folder of [...BUNDLE_ROOTS, "node_modules"]) {
      await materializeDirectory(join(root, folder), join(copy, folder))
    }
    await writeFile(join(copy, "package.json"), await readFile(join(root, "package.json")))
    return await build(copy, options)
  } finally {
    await rm(copy, { recursive: true, force: true })
  }
}

/** Copies a folder out of the packed archive. Programs that lie unpacked beside it stay executable. */
export async function materializeDirectory(source: string, destination: string): Promise<void> {
  await mkdir(destination, { recursive: true })
  for (const name of await readdir(source)) {
    const from = join(source, name)
    const to = join(destination, name)
    const packed = await stat(from)
    if (packed.isDirectory()) {
      await materializeDirectory(from, to)
      continue
    }
    await writeFile(to, await readFile(from))
    const { mode } = await stat(unpackedPath(from)).catch(() => packed)
    await chmod(to, mode & 0o777)
  }
}
