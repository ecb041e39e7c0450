// A sample or a template's example becomes an ordinary work of the user's.

import type { Storyboard } from "../../contracts/board/storyboard.ts"
import { codeOf, refusal } from "../../contracts/failure.ts"
import { isFilled } from "../../contracts/values.ts"
import { OWN_TEXT_RATIOS } from "../../contracts/workbench/samples.ts"
import { LIVE_PALETTES, liveExportPatch } from "../live/live-export.ts"
import type { SeedOptions } from "../narration/seeds/narration-seed.ts"
import { jobService } from "../tasks/job-service.ts"
import { type SubmissionResult, submitIdempotent } from "../tasks/submissions.ts"
import { getJob, listJobs, patchJob } from "../workspace/jobs/job-store.ts"
import { untilWhole } from "../workspace/jobs/unfinished-work.ts"
import { normalizeSettingsPatch } from "../workspace/settings/mcp-settings.ts"
import { seedOwnText } from "./own-text.ts"
import { createSampleJob, type Enqueue, queueCompile, type Settings } from "./sample-job.ts"
import { chosenLanguage, type LibraryRef, libraryRef, titleIn } from "./sample-version.ts"

export { OWN_STOP, ownTextCard, seedOwnText } from "./own-text.ts"

/** Clicks within this time mean one copy. */
const REPEAT_MS = 5000
/**
 * Counted in code points after trimming.
 */
const OWN_TEXT_LIMIT = 200

type CopyRequest = {
  requestId?: string
  palette?: string
  text?: string
  language?: string
  aspectRatio?: string
}
/**
 * Collaborators a caller may replace; the ones left out fall back to the real services.
 */
type Steps = {
  enqueue?: Enqueue
  submit?: typeof submitIdempotent
  seedOptions?: SeedOptions
  resolve?: typeof libraryRef
}
type Copy = Omit<CopyRequest, "requestId"> & { item: LibraryRef; language: string }

/**
 * Holds the promise, not its result, so a second click joins a copy that is still being made.
 */
const recentCopies = new Map<string, { at: number; promise: Promise<SubmissionResult> }>()

/**
 * Resolves the item, checks the request, then creates the job by one of two paths: with a
 * requestId the submission store decides whether it is a repeat, without one the short-lived map
 * does. Compilation is queued for a newly created job, and a repeat returns the existing one with
 * created false.
 */
export async function copySampleProject(ref: unknown, body: CopyRequest = {}, steps: Steps = {}) {
  const { enqueue = jobService.enqueue, submit = submitIdempotent, resolve = libraryRef } = steps
  const item = await resolve(ref)
  checkRequest(body)
  const { requestId, palette, aspectRatio = "" } = body
  const language = chosenLanguage(item, body.language)
  const text = body.text?.trim()
  const create = () => untilWhole(() => makeCopy({ ...body, item, language, text }, steps.seedOptions))

  // Identifies the version asked for: T07 in its own language without a palette gives
  // "T07:original", its English version "T07-en:original".
  const look = `${language === item.entry.language ? item.no : `${item.no}-${language}`}:${palette ?? "original"}`
  const queued = async (made: SubmissionResult) => {
    if (made.created) await queueCompile(enqueue, made.jobId, "user")
    return made
  }
  const createAndQueue = async () => queued({ jobId: await create(), created: true })
  // Text and ratio join the key, so copies with different texts are not taken for repeated clicks.
  // Queueing belongs to the remembered promise too, so a failure there also clears the entry.
  const { jobId, created } = await (requestId === undefined
    ? onceInAWhile(text ? `${look}:${aspectRatio}:${text}` : look, createAndQueue)
    : queued(await submit({ requestId: `sample-copy:${look}:${requestId}`, create })))
  const { title, status } = await getJob(jobId)
  return { jobId, no: item.no, language, title, status, created }
}

function checkRequest({ language = "", requestId, palette, text, aspectRatio }: CopyRequest): void {
  if (typeof language !== "string") throw refusal("SAMPLE_LANGUAGE_INVALID")
  if (requestId !== undefined && !(isFilled(requestId) && requestId.length <= 160))
    throw refusal("REQUEST_ID_LENGTH", { params: { limit: 160 } })
  if (palette !== undefined && !LIVE_PALETTES.some(({ id }) => id === palette)) {
    throw refusal("SAMPLE_PALETTE_INVALID")
  }
  // Spreading counts code points, so an emoji stored as two UTF-16 units counts once. Blank text
  // counts as 0 and is refused below, without the "too long" key, because spreading 0 adds
  // nothing.
  const count = isFilled(text) ? [...text.trim()].length : 0
  if (text !== undefined && (!count || count > OWN_TEXT_LIMIT)) {
    const params = { count, limit: OWN_TEXT_LIMIT }
    throw refusal("OWN_TEXT_LENGTH", { params, ...(count && { errorKey: "OWN_TEXT_TOO_LONG" }) })
  }
  // A ratio is accepted only together with the user's own text; by now that text has passed the
  // length check.
  if (aspectRatio !== undefined && !(text && OWN_TEXT_RATIOS.some(ratio => ratio === aspectRatio))) {
    throw refusal("SAMPLE_RATIO_INVALID")
  }
}

async function onceInAWhile(key: string, create: () => Promise<SubmissionResult>): Promise<SubmissionResult> {
  // Deleting from a Map while iterating is allowed. After this sweep, an entry found under the key
  // is less than REPEAT_MS old.
  for (const [other, { at }] of recentCopies) if (Date.now() - at >= REPEAT_MS) recentCopies.delete(other)
  const recent = recentCopies.get(key)
  if (recent) return { ...(await recent.promise), created: false }
  const promise = create()
  // Nothing is awaited between the lookup and this line, so two calls cannot both miss the entry.
  recentCopies.set(key, { at: Date.now(), promise })
  return promise.catch(error => {
    // A copy that runs longer than REPEAT_MS may have been replaced by a newer one under the same
    // key; its late failure must not remove that one.
    if (recentCopies.get(key)?.promise === promise) recentCopies.delete(key)
    throw error
  })
}

async function makeCopy(copy: Copy, seedOptions?: SeedOptions): Promise<string> {
  const { item, language, text } = copy
  let title = ""
  // The title is settled while the board is being adjusted, so it is kept here for the patch that
  // follows.
  const adjust = async (board: Storyboard, settings: Settings) => {
    await makeOwn(board, settings, copy)
    title = board.title
  }
  const { id } = await createSampleJob(item, adjust, seedOptions, text, { language }).catch(error => {
    throw codeOf(error) === "ENOENT" ? refusal("SAMPLE_NOT_HERE", { status: 404, cause: error }) : error
  })
  // Stays false for the item's own language, and spreading false adds no field.
  const version = language !== item.entry.language && { language }
  const fromSample = { no: item.no, title: item.entry.title, ...version, ...(text && { ownText: true }) }
  await patchJob(id, { title, origin: "user", fromSample })
  return id
}

async function makeOwn(board: Storyboard, settings: Settings, copy: Copy): Promise<void> {
  const { text, aspectRatio, palette } = copy
  // The text goes in first because the title below is then taken from the board, not from the
  // sample.
  if (text) seedOwnText(board, text)
  if (aspectRatio) Object.assign(settings, normalizeSettingsPatch(settings, { aspectPreset: aspectRatio }))
  board.title = await unusedTitle(text ? board.title : copyTitle(copy))
  // When narration is turned on later, it is the user's own voice.
  if (!settings.narration) for (const key of ["tts", "voice"] as const) delete settings[key]
  if (!palette) return
  const { board: recoloured, settingsPatch } = liveExportPatch(board, settings, { palette })
  Object.assign(settings, settingsPatch)
  // Just the scenes are taken from the recoloured board; its palette matters only when absent, and
  // then the original's is removed too.
  board.scenes = recoloured.scenes
  if (!recoloured.palette) delete board.palette
}

function copyTitle({ item, language }: Copy): string {
  if (language === "en") return `${titleIn(item, language)} (copy)`
  return `${titleIn(item, language)}${item.kind === "template" ? "示例" : ""} 的副本`
}

async function unusedTitle(base: string): Promise<string> {
  const taken = new Set((await listJobs()).map(({ title }) => title))
  let title = base
  // Starts at 2: with "Demo" and "Demo 2" taken, the result is "Demo 3".
  for (let number = 2; taken.has(title); number++) title = `${base} ${number}`
  return title
}
