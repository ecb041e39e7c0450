// What a film's `tools/samples/pictures/<film>.ts` exports, and how it is read.
import { mkdir, mkdtemp, rm } from "node:fs/promises"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { build } from "esbuild"
import { appDir } from "../../../service/base/disk/paths.ts"

export interface Picture {
  /** The marks, as SVG text. */
  paint(): string
  /** The sheet that is painted on; 1920 by 1080 unless given. */
  size?: readonly [width: number, height: number]
  /** Makes it a sticker, which is cropped to what was painted and must then be this much wider than high. */
  aspect?: number
  /** Pixels of the finished picture: 1600 for a plate, 900 for an upright one, 600 for a sticker. */
  width?: number
  /** Of the WebP, 0.8 unless given. */
  quality?: number
  seed?: number
}

/** A constant of the module: its TypeScript type, and a value that JSON can hold. */
export type Table = { type: string; value: unknown }

/** What one module carries. `pictures` become its `MEDIA`; without that list it has none. */
export type Carried = { pictures?: readonly string[]; tables?: Record<string, Table> }

export interface FilmSource {
  pictures: Record<string, Picture>
  /** By the name of the module's file in `scenes/`, without its ending. */
  modules: Record<string, Carried>
  begin(seed: number): void
}

/** Bundled when it is asked for, with a brush of its own: no film's source is part of the programs. */
export async function loadSource(file: string): Promise<FilmSource> {
  // Below the project, so that the packages it imports are found.
  const cache = join(appDir(), "node_modules", ".cache")
  await mkdir(cache, { recursive: true })
  const folder = await mkdtemp(join(cache, "paint-"))
  try {
    const outfile = join(folder, "source.mjs")
    const contents = `export * from ${JSON.stringify(file)}\nexport { begin } from "./tools/samples/paint/chance.ts"`
    const stdin = { contents, resolveDir: appDir() }
    await build({ stdin, outfile, bundle: true, format: "esm", platform: "node", packages: "external" })
    return { pictures: {}, modules: {}, ...(await import(pathToFileURL(outfile).href)) }
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
