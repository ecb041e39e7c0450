import { mkdir, readdir, rm, writeFile } from "node:fs/promises"
import { isAbsolute, join, relative, resolve, sep } from "node:path"
import { addressPlugin, FILE_LOADERS } from "./addresses.ts"
import { loadEsbuild } from "./esbuild.ts"
import { indexPage } from "./index-page.ts"
import { copyPublicFiles } from "./public-files.ts"
import { stylePlugin } from "./styles.ts"

export type BundleOptions = {
  /** The application's folder, or a copy of it: sources and packages are taken from below it. */
  root: string
  /** The page's first module. */
  entry: string
  /** What `staticFile` reaches. */
  publicDir?: string | null
  /** Where the page goes; an earlier bundle there is replaced. */
  outDir: string
}

export type BundleResult = {
  outDir: string
  /** Every source file that was read, relative to the root, with "/" on every system. */
  files: string[]
}

/** What scene code and compositions import by name. */
const ALIASES = {
  remotion: "engine/timeline/index.ts",
  "@remotion/three": "engine/three/index.ts",
  "@quenlomir/scene": "packages/scene/index.ts",
}

/** Lies in a bundle while it is built, so that what a killed build leaves can be told from a stranger's folder. */
const UNFINISHED = ".unfinished-bundle"

/** Builds the render page. The same sources give the same bytes wherever they lie. */
export async function bundle({ root, entry, publicDir, outDir }: BundleOptions): Promise<BundleResult> {
  const top = resolve(root)
  const out = resolve(outDir)
  const first = resolve(top, entry)
  await makeRoom(out, [top, first, ...(publicDir ? [resolve(publicDir)] : [])])

  const { esbuild, release } = await loadEsbuild(top)
  try {
    const styleSources = new Set<string>()
    const { metafile } = await esbuild.build({
      absWorkingDir: top,
      entryPoints: { index: first },
      outdir: out,
      bundle: true,
      splitting: true,
      format: "esm",
      platform: "browser",
      target: "es2022",
      minify: true,
      metafile: true,
      chunkNames: "[name]-[hash]",
      assetNames: "[name]-[hash]",
      logLevel: "silent",
      // A copy of the application has no tsconfig.json.
      tsconfigRaw: { compilerOptions: { jsx: "react-jsx", verbatimModuleSyntax: true } },
      define: { "process.env.NODE_ENV": '"production"', global: "globalThis" },
      alias: Object.fromEntries(Object.entries(ALIASES).map(([name, file]) => [name, join(top, file)])),
      loader: FILE_LOADERS,
      plugins: [stylePlugin({ esbuild, root: top, outDir: out, sources: styleSources }), addressPlugin(top)],
    })
    const staticFiles = publicDir ? await copyPublicFiles(resolve(publicDir), join(out, "public")) : []
    await writeFile(join(out, "index.html"), indexPage(staticFiles))
    await rm(join(out, UNFINISHED))
    const sources = Object.keys(metafile.inputs).filter(path => !/^[a-z]{2,}:/.test(path))
    return { outDir: out, files: [...new Set([...sources, ...styleSources])].sort() }
  } catch (error) {
    await rm(out, { recursive: true, force: true })
    throw error
  } finally {
    release()
  }
}

/** Only what an earlier bundle left is thrown away. */
async function makeRoom(out: string, needed: string[]): Promise<void> {
  const inside = needed.find(path => isInside(path, out))
  if (inside) throw new Error(`A bundle cannot replace ${out}: ${inside} lies in it`)
  const entries: string[] = await readdir(out).catch(() => [])
  const isBundle = entries.includes("index.html") || entries.includes(UNFINISHED)
  if (entries.length && !isBundle) throw new Error(`${out} holds something else than a bundle`)
  await rm(out, { recursive: true, force: true })
  await mkdir(out, { recursive: true })
  await writeFile(join(out, UNFINISHED), "")
}

function isInside(path: string, folder: string): boolean {
  const way = relative(folder, path)
  return !isAbsolute(way) && way !== ".." && !way.startsWith(`..${sep}`)
}
