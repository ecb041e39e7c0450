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
  const kits = new Map<string, Kit>()
  const kitIn = (name: string) => {
    const file = join(folder, name)
    // A line may fit once its `export` is gone.
    if (!kits.has(file)) kits.set(file, readKit(formatted("kit.tsx", unexported(file, readFileSync(file, "utf8")))))
    return kits.get(file)!
  }
  const stale = []
  for (const file of await sceneModules(folder)) {
    const before = await readFile(file, "utf8")
    const text = withKits(file, before, kitFilesOf(before).map(kitIn))
    if (text !== before) stale.push({ file, text })
  }
  return stale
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
