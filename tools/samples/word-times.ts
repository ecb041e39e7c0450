// When each word of a recording is spoken, as a program tells it that has listened to it.
import { mkdir, symlink } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { readJson, run, writeJson } from "../../service/base/common.ts"
import { inTemporaryFolder } from "../../service/base/disk/pending.ts"
import { type AlignedUnit, charTimes, SEED_ALIGNER } from "../../service/narration/alignment.ts"
import { narrationSeedRoot, type SeedManifest } from "../../service/narration/seeds/narration-seed.ts"
import { hasWordTimes } from "../../service/narration/seeds/seed-import.ts"

/** By seed id. */
export type WordTimes = Record<string, { text: string; cacheKey: string; words: AlignedUnit[] }[]>

const manifestOf = (root: string, id: string) => join(root, id, "manifest.json")

/** Answers how many sentences have none. Times that don't fit their sentence would move captions to a wrong place. */
export async function writeWordTimes(id: string, times: WordTimes, root = narrationSeedRoot()): Promise<number> {
  const manifest = await readJson<SeedManifest>(manifestOf(root, id))
  const found = new Map(times[id]?.map(({ cacheKey, words }) => [cacheKey, words]))
  const sentences = manifest.sentences.map(one => ({ ...one, words: found.get(one.cacheKey) ?? one.words }))
  const unfit = sentences.filter(one => one.words && !(hasWordTimes(one) && charTimes(one.text, one.words)))
  if (unfit.length) throw new Error(`${id}: these word times don't fit\n${unfit.map(({ text }) => text).join("\n")}`)
  const { provenance, ...rest } = manifest
  await writeJson(manifestOf(root, id), { ...rest, sentences, alignment: SEED_ALIGNER, provenance })
  return sentences.filter(({ words }) => !words).length
}

/** The program finds the seed as in this project, but only the sentences that nobody has listened to. */
export async function measureWordTimes(id: string, program: string, root = narrationSeedRoot()): Promise<void> {
  const manifest = await readJson<SeedManifest>(manifestOf(root, id))
  const sentences = manifest.sentences.filter(({ words }) => !words)
  if (!sentences.length) return
  await inTemporaryFolder(join(tmpdir(), "sorvane-words-"), async cwd => {
    const folder = join(cwd, "templates/samples/narration", id)
    await mkdir(folder, { recursive: true })
    await writeJson(join(folder, "manifest.json"), { ...manifest, sentences })
    for (const file of new Set(sentences.map(({ file }) => file)))
      await symlink(join(root, id, file), join(folder, file))
    const { stdout } = await run(resolve(program), ["--times", id], { cwd, timeout: 0 })
    await writeWordTimes(id, JSON.parse(stdout), root)
  })
}
