// Gives films their voice: a seed for each narrated language, with the times of its words.
import { basename, resolve } from "node:path"
import { parseArgs } from "node:util"
import { readJson, run } from "../../service/base/common.ts"
import { assertEnoughText, cleanText } from "../../service/documents/document-text.ts"
import { narrationSeedRoot, readNarrationSeed } from "../../service/narration/seeds/narration-seed.ts"
import { localSeedNumbers, readSeedLock, updateSeedLock, verifyLockedSeed } from "../../service/samples/seed-lock.ts"
import { type SampleEntry, sampleEntries } from "../../service/scenes/catalog/catalog.ts"
import { readSampleTexts, sampleLanguages, seedIdFor } from "../../service/scenes/catalog/sample-locale.ts"
import { enterScratchWorkspace, statusOf } from "./command.ts"
import { enterFilm } from "./enter.ts"
import { filmFolder } from "./film-folder.ts"
import { makersVoice } from "./makers-voice.ts"
import { inStage, NARRATE_VERSION, putInPlace, recordSeed } from "./record-seed.ts"
import { measureWordTimes, type WordTimes, writeWordTimes } from "./word-times.ts"

export { recordSeed }

/** What recording needs; a film that is recorded needs neither. */
export const VOICE_OPTIONS = { model: { type: "string" }, aligner: { type: "string" } } as const
export const VOICE_HELP = `  --model FOLDER     the voice that speaks new sentences (default: SORVANE_VOICE_MODEL)
  --aligner PROGRAM  tells when each word of them is spoken (default: SORVANE_VOICE_ALIGNER)`

type VoiceOptions = { model?: string; aligner?: string }

const USAGE = `usage: npm run narrate <film> ... [-- options]

  --all              every verified film
  --force            also record what is unchanged
${VOICE_HELP}
  --words FILE       write into the seeds what such a program has printed
  --lock             write seeds.lock.json from the seeds that are here, for a release
  --unpack FILE      take the seeds of a .tar archive, if they are those of the lock`

/**
 * The parsed values go to narrateFilm as they are, so model, aligner and force have to bear the
 * names of its parameters.
 */
const OPTIONS = {
  ...VOICE_OPTIONS,
  words: { type: "string" },
  all: { type: "boolean" },
  force: { type: "boolean" },
  lock: { type: "boolean" },
  unpack: { type: "string" },
} as const

/** Records what is missing in each language. */
export async function narrateFilm(
  folder: string,
  { force = false, model, aligner = process.env.SORVANE_VOICE_ALIGNER }: VoiceOptions & { force?: boolean } = {},
): Promise<SampleEntry> {
  const entry = await enterFilm(folder)
  const voice = makersVoice({ folder: model })
  const languages = sampleLanguages(entry)
  const films = await Promise.all(
    languages.map(async language => ({ language, texts: await readSampleTexts(entry, language) })),
  )
  // Without it no film comes of the recording, which takes a while.
  const { sourceText } = films[0].texts
  if (sourceText) assertEnoughText(cleanText(sourceText), basename(entry.source ?? ""))
  for (const { language, texts } of films) {
    const id = seedIdFor(entry, language)
    const [board, settings] = [JSON.parse(texts.storyboardText), JSON.parse(texts.settingsText || "{}")]
    // Empty settings count as {}, so narration is undefined and the language is passed over; only
    // a literal true goes on.
    if (settings.narration !== true) continue
    // A seed that is missing and one that can't be read are treated alike: null leads to
    // recording. With force it isn't even read.
    if (force || !(await readNarrationSeed(id, board, settings).catch(() => null))) {
      // Sentences already in the seed can be kept, so spoken may be less than the total, while the
      // seconds add up all sentences.
      const { manifest, spoken } = await recordSeed(id, board, settings, { voice, force })
      const seconds = manifest.sentences.reduce((sum, one) => sum + one.pcmDurationSeconds!, 0)
      console.log(`${id}: recorded ${spoken} of ${manifest.sentences.length} sentences, ${seconds.toFixed(1)} s in all`)
    }
    // Outside the condition above, so that a seed recorded without an aligner can get its word
    // times in a later run.
    if (aligner) await measureWordTimes(id, aligner)
  }
  // Only now is its length known.
  return enterFilm(folder)
}

/** Nothing of an archive is taken unless all of it is what the lock says. */
export async function unpackSeeds(archive: string, root = narrationSeedRoot()): Promise<string[]> {
  // The lock comes from the root and not from the archive, which could otherwise vouch for itself.
  const lock = await readSeedLock(root)
  if (!lock) throw new Error("there is no seeds.lock.json to check the archive against")
  const list = async (flags: string) => (await run("tar", [flags, archive])).stdout.split("\n").filter(Boolean)
  const isOfSeed = (name: string) => /^(\.\/)?(S[\w-]+\/?([\w-]+\.(json|m4a))?)?$/.test(name)
  // The long listing begins with the mode: - for a file, d for a folder, l for a symbolic link. A
  // link named S001/a.json passes the check of names and is caught here.
  const isPlain = (line: string) => /^[-d]/.test(line)
  if (!(await list("-tf")).every(isOfSeed) || !(await list("-tvf")).every(isPlain)) {
    throw new Error(`${archive} holds something else than seed folders and their files`)
  }
  return inStage(root, async stage => {
    // Nothing is extracted until both listings have passed. The flag makes the files belong to
    // whoever runs tar rather than to the owner noted in the archive.
    await run("tar", ["-xf", archive, "--no-same-owner", "-C", stage])
    const ids = await localSeedNumbers(stage)
    for (const id of ids) {
      const locked = lock.samples.find(({ no }) => no === id)
      if (!locked) throw new Error(`${id} is not in seeds.lock.json`)
      await verifyLockedSeed(stage, locked)
    }
    // A loop of its own: were a seed put in place as soon as it is verified, a fault in a later
    // one would leave the root half renewed.
    for (const id of ids) await putInPlace(id, stage, root)
    return ids
  })
}

/**
 * The order lets one call do it all: seeds are unpacked, missing ones recorded, word times
 * written, and the lock is made last from the result.
 */
export const main = (args: string[]) =>
  statusOf(async () => {
    if (!args.length) throw new Error(USAGE)
    const { values, positionals } = parseArgs({ args, allowPositionals: true, options: OPTIONS })
    enterScratchWorkspace()
    if (values.unpack) console.log(`unpacked ${(await unpackSeeds(resolve(values.unpack))).join(", ")}`)
    const verified = (await sampleEntries()).flatMap(({ no, license }) => (license?.verified ? [no] : []))
    // With --all the films named on the command line are ignored.
    for (const asked of values.all ? verified : positionals) {
      const { no, approxSeconds } = await narrateFilm(await filmFolder(asked), values)
      console.log(`${no}: ${approxSeconds ?? "?"} s`)
    }
    // The file is keyed by seed id; without one, the empty object leaves the loop nothing to do.
    const times: WordTimes = values.words ? await readJson(resolve(values.words)) : {}
    for (const id of Object.keys(times)) {
      const lacking = await writeWordTimes(id, times)
      console.log(`${id}: ${lacking ? `${lacking} sentences lack` : "every sentence has"} its word times`)
    }
    if (!values.lock) return
    const metadata = { generatorVersion: NARRATE_VERSION, modelRevision: null, generatedAt: new Date().toISOString() }
    console.log(`locked ${(await updateSeedLock(narrationSeedRoot(), metadata)).samples.length} seeds`)
  })
