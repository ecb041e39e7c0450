// Scene modules cannot import one another, so each carries what it uses of its film's kit.tsx.
import { readFileSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { basename, join } from "node:path"
import { replaceFile } from "../../service/base/disk/replace-file.ts"
import { formatted, statusOf } from "./command.ts"
import { filmFolder, sceneModules } from "./film-folder.ts"
import { type Kit, kitFilesOf, readKit, unexported, withKits } from "./kit-copy.ts"

/** The modules whose copy differs from the kit, with the text that they should have. */
export async function staleKitCopies(folder: string): Promise<{ file: string; text: string }[]> {
  const files = await sceneModules(folder)
  const sources = await Promise.all(files.map(file => readFile(file, "utf8")))
  const kits = readKits(folder, [...new Set(sources.flatMap(kitFilesOf))])
  return files.flatMap((file, at) => {
    const own = kitFilesOf(sources[at]).map(name => kits.get(name)!)
    const text = withKits(file, sources[at], own)
    return text === sources[at] ? [] : [{ file, text }]
  })
}

const BETWEEN_KITS = "\n// next kit\n"

/** Formatted anew, as a line may fit once its `export` is gone; all in one text, as the formatter is slow to start. */
function readKits(folder: string, names: string[]): Map<string, Kit> {
  if (!names.length) return new Map()
  const sources = names.map(name => join(folder, name)).map(file => unexported(file, readFileSync(file, "utf8")))
  const texts = formatted("kit.tsx", sources.join(BETWEEN_KITS)).split(BETWEEN_KITS)
  return new Map(names.map((name, at) => [name, readKit(`${texts[at].trim()}\n`)]))
}

export async function copyKit(folder: string): Promise<string[]> {
  const stale = await staleKitCopies(folder)
  for (const { file, text } of stale) await replaceFile(file, text)
  return stale.map(({ file }) => basename(file))
}

export const main = (args: string[]) =>
  statusOf(async () => {
    if (!args.length) throw new Error("usage: npm run kit <film> ...")
    for (const asked of args) {
      const written = await copyKit(await filmFolder(asked))
      console.log(`${asked}: ${written.length ? `wrote ${written.join(", ")}` : "nothing to change"}`)
    }
  })
