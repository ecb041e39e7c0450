// Gives films their voice: a seed for each narrated language, and the props that are measured from it.
import { resolve } from "node:path"
import { parseArgs } from "node:util"
import { run } from "../../service/base/common.ts"
import { narrationSeedRoot, readNarrationSeed } from "../../service/narration/seeds/narration-seed.ts"
import { localSeedNumbers, readSeedLock, updateSeedLock, verifyLockedSeed } from "../../service/samples/seed-lock.ts"
import { type SampleEntry, sampleEntries } from "../../service/scenes/catalog/catalog.ts"
import { readSampleTexts, sampleLanguages, seedIdFor } from "../../service/scenes/catalog/sample-locale.ts"
import { enterScratchWorkspace, statusOf } from "./command.ts"
import { enterFilm } from "./enter.ts"
import { filmFolder } from "./film-folder.ts"
import { writeMeasuredParams } from "./measured-params.ts"
import { inStage, NARRATE_VERSION, putInPlace, recordSeed } from "./record-seed.ts"

export { recordSeed }

const USAGE = `usage: npm run narrate <film> ... [-- options]

  --all          every verified film
  --force        also record what is unchanged
  --lock         write seeds.lock.json from the seeds that are here, for a release
  --unpack FILE  take the seeds of a .tar archive, if they are those of the lock`

const OPTIONS = {
  all: { type: "boolean" },
  force: { type: "boolean" },
  lock: { type: "boolean" },
  unpack: { type: "string" },
} as const

/** Records the languages whose seed is missing or no longer fits. */
export async function narrateFilm(folder: string, { force = false } = {}): Promise<SampleEntry> {
  const entry = await enterFilm(folder)
  for (const language of sampleLanguages(entry)) {
    const id = seedIdFor(entry, language)
    const texts = await readSampleTexts(entry, language)
    const [board, settings] = [JSON.parse(texts.storyboardText), JSON.parse(texts.settingsText || "{}")]
    if (settings.narration !== true) continue
    const read = () => readNarrationSeed(id, board, settings)
    if (force || !(await read().catch(() => null))) {
      const { sentences } = await recordSeed(id, board, settings)
      const seconds = sentences.reduce((sum, one) => sum + one.pcmDurationSeconds!, 0)
      console.log(`${id}: recorded ${sentences.length} sentences, ${seconds.toFixed(1)} s`)
    }
    const written = await writeMeasuredParams(entry, language, (await read())!)
    if (written) console.log(`${id}: wrote voiceLeads into ${written}`)
  }
  // Only now is its length known.
  return enterFilm(folder)
}

/** Nothing of an archive is taken unless all of it is what the lock says. */
export async function unpackSeeds(archive: string, root = narrationSeedRoot()): Promise<string[]> {
  const lock = await readSeedLock(root)
  if (!lock) throw new Error("there is no seeds.lock.json to check the archive against")
  const list = async (flags: string) => (await run("tar", [flags, archive])).stdout.split("\n").filter(Boolean)
  const isOfSeed = (name: string) => /^(\.\/)?(S[\w-]+\/?([\w-]+\.(json|m4a))?)?$/.test(name)
  const isPlain = (line: string) => /^[-d]/.test(line)
  if (!(await list("-tf")).every(isOfSeed) || !(await list("-tvf")).every(isPlain)) {
    throw new Error(`${archive} holds something else than seed folders and their files`)
  }
  return inStage(root, async stage => {
    await run("tar", ["-xf", archive, "--no-same-owner", "-C", stage])
    const ids = await localSeedNumbers(stage)
    for (const id of ids) {
      const locked = lock.samples.find(({ no }) => no === id)
      if (!locked) throw new Error(`${id} is not in seeds.lock.json`)
      await verifyLockedSeed(stage, locked)
    }
    for (const id of ids) await putInPlace(id, stage, root)
    return ids
  })
}

export const main = (args: string[]) =>
  statusOf(async () => {
    if (!args.length) throw new Error(USAGE)
    const { values, positionals } = parseArgs({ args, allowPositionals: true, options: OPTIONS })
    enterScratchWorkspace()
    if (values.unpack) console.log(`unpacked ${(await unpackSeeds(resolve(values.unpack))).join(", ")}`)
    const verified = (await sampleEntries()).flatMap(({ no, license }) => (license?.verified ? [no] : []))
    for (const asked of values.all ? verified : positionals) {
      const { no, approxSeconds } = await narrateFilm(await filmFolder(asked), values)
      console.log(`${no}: ${approxSeconds ?? "?"} s`)
    }
    if (!values.lock) return
    const metadata = { generatorVersion: NARRATE_VERSION, modelRevision: null, generatedAt: new Date().toISOString() }
    console.log(`locked ${(await updateSeedLock(narrationSeedRoot(), metadata)).samples.length} seeds`)
  })
