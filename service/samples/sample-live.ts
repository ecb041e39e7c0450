// Every sample plays at once, from a hidden work that is compiled once and used for as long as the sample is unchanged.
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { isRecord } from "../../contracts/values.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import { readJson, writeJson } from "../base/common.ts"
import { configFile, dataDir } from "../base/disk/paths.ts"
import { processingOwnerAlive } from "../base/processes/processing-lock.ts"
import { PREGENERATED_NARRATION_NOTE, type SeedOptions } from "../narration/seeds/narration-seed.ts"
import { sampleEntries } from "../scenes/catalog/catalog.ts"
import { filterCatalogLanguage, type LanguageFilter } from "../scenes/catalog/catalog-language.ts"
import { localizedField, pickSampleLanguage, sampleLanguages, seedIdFor } from "../scenes/catalog/sample-locale.ts"
import { jobService } from "../tasks/job-service.ts"
import { getJob, patchJob } from "../workspace/jobs/job-store.ts"
import { untilWhole } from "../workspace/jobs/unfinished-work.ts"
import { createSampleJob, type Enqueue, queueCompile } from "./sample-job.ts"
import { chosenLanguage, libraryRef, readSample, sampleDigest, titleIn } from "./sample-version.ts"

export { createSampleJob, libraryRef, readSample, sampleDigest }

/**
 * The list is read once, when the module loads, so a change to the file shows only after a
 * restart. Its order is the order in which sampleReel gives the samples.
 */
export const SAMPLE_REEL: readonly string[] = Object.freeze(
  JSON.parse(readFileSync(configFile("sample-reel.json"), "utf8")).reel,
)

const PREPARATION = "sample-prep"
/**
 * Statuses with which an earlier job can be handed out again; a job in another state is replaced
 * by a new one.
 */
const PLAYS_SOON = ["compiled", "queued", "running"]
const ENGLISH_EXTRAS = 6

type Service = { queue: readonly { id: string; options: { origin?: string } }[]; cancel(id: string): unknown }
type Preparation = { enqueue?: Enqueue; service?: Service; seedOptions?: SeedOptions; language?: unknown }

/**
 * The tail of the line of preparations: each call hangs its turn on this promise and then takes
 * its place.
 */
let chain: Promise<unknown> = Promise.resolve()

/** One after the other: a slower request must not queue its sample behind a later one's, or overwrite its entry. */
export function prepareSampleLive(ref: unknown, options: Preparation = {}) {
  const take = () => prepare(ref, options)
  // Passed as both handlers, so that a failed turn does not stop those behind it. The caller gets
  // the turn itself and still sees its own error.
  const turn = chain.then(take, take)
  chain = turn
  return turn
}

/**
 * Finds the sample and its language, then reuses the recorded job if the digest still fits and the
 * job can play; otherwise it makes a hidden one, records it and queues its compile.
 */
async function prepare(ref: unknown, options: Preparation) {
  const { enqueue = jobService.enqueue, service = jobService, seedOptions } = options
  const item = await libraryRef(ref)
  const { no } = item
  const language = chosenLanguage(item, options.language)
  // One entry for each language version: a template numbered T12 is kept as "T12-en" in English
  // and as "T12" otherwise.
  const key = item.kind === "sample" ? seedIdFor(item.entry, language) : language === "en" ? `${no}-en` : no
  const shown = { no, title: titleIn(item, language), language }
  const hash = await sampleDigest(item, seedOptions, language)

  const file = join(dataDir(), "sample-live.json")
  // A file that is missing or can't be read counts as no record: a new job is made, and the file
  // begins again with this one key.
  const stored = await readJson(file).catch(() => null)
  const known = stored?.[key]
  // The job is looked up only while the digest is unchanged. One that has since been deleted gives
  // null and is made anew.
  const previous = known?.hash === hash ? await getJob(known.jobId).catch(() => null) : null
  // The user has gone on to this sample: those that only wait are not wanted any more.
  const passed = service.queue.filter(({ id, options }) => options.origin === PREPARATION && id !== previous?.id)
  // Comes before the early return, so that a reused job clears the line too. The filter above
  // spares the job that is about to be reused, and work of another origin.
  await Promise.all(passed.map(({ id }) => service.cancel(id)))
  if (previous && (await playsSoon(previous))) return { ...shown, ...stateOf(previous), cached: true }

  const job = await untilWhole(async () => {
    const { id } = await createSampleJob(item, undefined, seedOptions, undefined, { hidden: true, language })
    return patchJob(id, { origin: PREPARATION, sample: no, title: `${no} · ${shown.title}` })
  })
  // The old entries are spread first, so the other keys stay and this key's former digest is
  // replaced. The record is on disk before the compile is queued.
  await writeJson(file, { ...(isRecord(stored) && stored), [key]: { hash, jobId: job.id } })
  await queueCompile(enqueue, job.id, PREPARATION)
  return { ...shown, ...stateOf(job), cached: false }
}

/** One whose making was ended between picture and sound would stay without its music for good. */
async function playsSoon({ id, status, audioPending }: JobRecord): Promise<boolean> {
  if (!PLAYS_SOON.includes(status)) return false
  // With sound still pending, a living owner will finish it. Without one the job is read again, as
  // the sound may have been finished between the first reading and this check.
  return !audioPending || (await processingOwnerAlive()) || !(await getJob(id)).audioPending
}

/**
 * The narration fields appear only when the job has a seed and its settings have narration on; a
 * seed without a note of its own gets the general one.
 */
function stateOf({ id: jobId, status, narrationSeed, settings }: JobRecord) {
  const narrationNote = narrationSeed?.sourceNote ?? PREGENERATED_NARRATION_NOTE
  return { jobId, status, ...(narrationSeed && settings.narration && { narration: true, narrationNote }) }
}

export async function sampleReel(filter: LanguageFilter = {}) {
  const verified = (await sampleEntries()).filter(({ license }) => license?.verified === true)
  const entries = filterCatalogLanguage(verified, filter)
  const wanted = filter.language ?? filter.locale
  const english = wanted === "en" ? entries.filter(({ language }) => language === "en").slice(0, ENGLISH_EXTRAS) : []
  // Numbers that the filter took out are skipped, and the set drops an English film that is
  // already on the reel. The extras are cut to six before that: if two of them are on the reel,
  // four are added.
  const reel = new Set([...SAMPLE_REEL.flatMap(no => entries.find(entry => entry.no === no) ?? []), ...english])
  return [...reel].map(entry => {
    const { no, language, ratio, approxSeconds = null, tags = [] } = entry
    const languages = sampleLanguages(entry)
    const titleIn = (language: string) => localizedField(entry, "title", language)
    // Spread after the plain titles in the result, so for a film in several languages this fuller
    // list wins. It adds the localized title of each language to those that the entry holds.
    const several = languages.length > 1 && {
      languages,
      titles: { ...entry.titles, ...Object.fromEntries(languages.map(one => [one, titleIn(one)])) },
    }
    const titles = entry.titles && { titles: entry.titles }
    const title = titleIn(pickSampleLanguage(entry, wanted))
    return { no, title, language, ...titles, ...several, ratio, approxSeconds, tags }
  })
}
