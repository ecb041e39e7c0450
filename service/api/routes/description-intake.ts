// A video from one sentence: checks what came in, chooses what the user did not, and queues the work.

import { randomBytes } from "node:crypto"
import { extname } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import { isStoryboardValidationFailure } from "../../../contracts/work/environment-errors.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { ASPECT_SIZES, MUSIC_DUCK_DB } from "../../../contracts/workbench/settings.ts"
import { isLocalEngine, requestedEngine } from "../../../contracts/workbench/speech-engines.ts"
import { readJson } from "../../base/common.ts"
import { configFile } from "../../base/disk/paths.ts"
import { type RouteResult, refused } from "../../base/messages/route-results.ts"
import { isBusy, processingOwnerAlive } from "../../base/processes/processing-lock.ts"
import { asDocument } from "../../base/processes/unfinished.ts"
import { supportedExtensions } from "../../documents/document-text.ts"
import { type Brief, getBrief, linkBriefToJob } from "../../production/works/briefs.ts"
import { createJob } from "../../production/works/create-job.ts"
import type { QueueOptions } from "../../tasks/job-service.ts"
import { getJob, patchJob } from "../../workspace/jobs/job-store.ts"
import { untilWhole } from "../../workspace/jobs/unfinished-work.ts"
import { getGenre, inferGenre } from "../../workspace/settings/genres.ts"
import { getSettings } from "../../workspace/settings/settings-store.ts"
import type { Upload } from "./route-input.ts"
import { assertWorkbenchDocument, isCompileOnly, orFail } from "./work-routes.ts"

export { recordDescriptionPlayable } from "./description-playback.ts"

/** What a request or an answer holds, before it is checked. */
type AnyFields = Record<string, any>

interface IntakeQueue {
  /** Whether the queue of this front door holds tasks. */
  pending: () => boolean
  /** Queues a production from a description. */
  enqueue: (id: string, options: QueueOptions) => unknown
}

const DEFAULT_GENRE = "explainer.techProject"
/**
 * In seconds.
 */
const LENGTHS = [30, 60, 90, 120]
/**
 * Counted with lengthOf, in code points. It is also the length beyond which a brief's text is
 * treated as a document.
 */
const MAX_DESCRIPTION = 200
const MAX_CLICK_AGE_MS = 60_000
const MAX_ATTEMPTS = 3
/**
 * A Map, so that an asked name such as "constructor" finds nothing, where a plain object would
 * return an inherited member.
 */
const FRAMES = new Map(Object.entries(ASPECT_SIZES).map(([aspect, [width, height]]) => [aspect, { width, height }]))
const DRAFTING = ["codex-cli", "claude-cli", "gemini-cli", "openai-compatible"]
/** Well below the narration and still there in its gaps; the installed values leave a short film without music. */
const MUSIC = { musicVolume: 0.32, musicDuckDb: -8 }

/**
 * Counts code points rather than UTF-16 units: an emoji stored as a surrogate pair counts as one,
 * where `length` gives two.
 */
const lengthOf = (text: string) => [...text].length

export async function describeConfig(): Promise<{ defaultGenre: string }> {
  const { defaultGenre } = (await getSettings()) as AnyFields
  return { defaultGenre: defaultGenre || DEFAULT_GENRE }
}

/** The first sentence, as far as it fits a title; nothing for a text without one. */
export function provisionalDescriptionTitle(text: string): string {
  // The point in "Node.js" or "3.5" ends nothing.
  const [sentence] = text.trim().split(/[。！？!?\r\n]|\.(?![A-Za-z0-9])/, 1)
  // "Node.js 3.5 is out. Try it" gives "Node.js 3.5 is out". The cut at 24 goes by code points, so
  // it splits no surrogate pair, and the last trim removes a space left at the cut.
  return [...sentence.trim()].slice(0, 24).join("").trim()
}

/**
 * `submissions` counts the submits under way. It covers the time before a work reaches the queue,
 * when `pending` cannot know of it yet.
 */
export function createDescriptionIntake({ pending, enqueue }: IntakeQueue) {
  let submissions = 0

  /** Behind tasks of this door a work can wait; behind those of another session it would only fail. */
  async function isBlocked(): Promise<boolean> {
    return !pending() && (isBusy() || (await processingOwnerAlive()))
  }

  async function submit(body: AnyFields = {}, file?: Upload): Promise<RouteResult> {
    const receivedAt = Date.now()
    // Raised before the first await, so `submitting` and `occupied` are true from the moment of
    // the call. The `finally` lowers it again, also after a refusal.
    submissions++
    try {
      if (await isBlocked()) return refused("DESCRIPTION_SUBMIT_BUSY", { status: 409 })
      // Checks the whole request first, so a refused one leaves no job behind.
      const request = await readRequest(body, file)
      // Creating the job, recording the request on it and linking the brief form one unit.
      // Queueing stays outside and comes after it, so the queue gets a job that already carries
      // its descriptionRequest.
      const saved = await untilWhole(async () => {
        const job = await createDescribedJob(request)
        return orFail(job.id, async () => {
          const recorded = await recordRequest(job, request, clickTime(body.submittedAt, receivedAt), receivedAt)
          if (request.brief) await linkBriefToJob(request.brief.id, job.id, () => false)
          return recorded
        })
      })
      // A body that does not mention `compileOnly` counts as true. The same default holds for a
      // repair.
      await orFail(saved.id, () => enqueue(saved.id, { compileOnly: isCompileOnly(body.compileOnly ?? true) }))
      return { status: 202, body: saved }
    } finally {
      submissions--
    }
  }

  // Queues the existing job again under its own id and creates nothing. `fromStoryboard: false`
  // goes with it, since the jobs let through here are those whose storyboard failed validation.
  async function repair(id: string, body: AnyFields = {}): Promise<RouteResult> {
    if (await isBlocked()) return refused("DESCRIPTION_REPAIR_BUSY", { status: 409 })
    if (!isRepairable(await getJob(id))) {
      return refused("DESCRIPTION_REPAIR_UNAVAILABLE")
    }
    await enqueue(id, { fromStoryboard: false, compileOnly: isCompileOnly(body.compileOnly ?? true) })
    return { status: 202, body: { ok: true, jobId: id } }
  }

  return {
    get submitting() {
      return submissions > 0
    },
    // Broader than `submitting`: it also covers queued tasks and a running process. Being a
    // getter, it reads the present state at each access.
    get occupied() {
      return submissions > 0 || pending() || isBusy()
    },
    submit,
    repair,
  }
}

export type DescriptionIntake = ReturnType<typeof createDescriptionIntake>

/**
 * All conditions must hold: the job came from a description, ended in a storyboard validation
 * error, is marked as repairable and has attempts left. With a limit of 3, a job with 2 attempts
 * passes and one with 3 does not. A new job starts with `canRepair: false`.
 */
function isRepairable(job: JobRecord): boolean {
  const { descriptionRequest, descriptionRepair, status } = job
  if (!descriptionRequest || status !== "error" || !isStoryboardValidationFailure(job)) return false
  return descriptionRepair?.canRepair === true && descriptionRepair.attempts < MAX_ATTEMPTS
}

interface DescriptionRequest {
  description: string
  brief?: Brief
  document?: Upload
  settings: AnyFields
}

/** Refuses before anything is created. */
async function readRequest(body: AnyFields, file?: Upload): Promise<DescriptionRequest> {
  // A brief and an uploaded file would be two sources for one video, so having both is refused.
  // With a brief alone, its own document may take the file's place.
  const brief = body.briefId ? await getBrief(body.briefId) : undefined
  if (brief && file) throw refusal("DESCRIPTION_SOURCE_CONFLICT")
  const document = file ?? (brief && briefDocument(brief))
  // Anything but a string counts as empty and is refused like a missing description. The limit
  // applies to the trimmed text.
  const description = typeof body.description === "string" ? body.description.trim() : ""
  if (!description || lengthOf(description) > MAX_DESCRIPTION) throw refusal("DESCRIPTION_REQUIRED")

  const saved: AnyFields = await getSettings()
  const review = chosenReview(body, saved)
  // The genre is inferred from the brief's text when there is one, because the description may be
  // just a short summary of it.
  const genre: AnyFields = await chosenGenre(body.genre, saved.defaultGenre, brief?.source.text || description)
  // A missing, empty or zero length becomes 60, and the string "90" becomes 90. A value such as 45
  // is refused because it is not in the list.
  const targetSeconds = Number(body.targetSeconds || 60)
  if (!LENGTHS.includes(targetSeconds)) throw refusal("DESCRIPTION_LENGTH_INVALID")
  // Only a missing or null ratio falls back to 16:9. An empty string is looked up as it is and
  // refused.
  const aspectPreset = body.aspectRatio ?? "16:9"
  const frame = FRAMES.get(aspectPreset)
  if (!frame) throw refusal("DESCRIPTION_FRAME_INVALID")
  checkProviders(saved)
  if (document) checkDocument(document.originalname)

  // Read beside the saved settings to tell what the user has changed: a saved value equal to the
  // installed one counts as untouched.
  const installed: AnyFields = await readJson(configFile("settings.json"))
  // Later spreads win over earlier ones, so briefSettings has to stay behind musicDefaults for the
  // brief's wishes to have the last word.
  const settings = {
    genre: genre.id,
    visualStyle: genre.visualStyle,
    targetSeconds,
    ...frame,
    aspectPreset,
    templateId: "general",
    review,
    ...musicDefaults(saved, installed),
    ...briefSettings(brief),
    ...(speaksGenreVoice({ genre, saved, installed, description, brief }) && { voice: genre.voice }),
  }
  return { description, brief, document, settings }
}

/**
 * A pasted text of 200 characters stays a mere hint, while one of 201 becomes the document the job
 * is made from.
 */
function briefDocument({ source }: Brief): Upload | undefined {
  const isDocument = source.kind === "file" || lengthOf(source.text ?? "") > MAX_DESCRIPTION
  return isDocument ? { path: source.path, originalname: source.name } : undefined
}

function chosenReview(body: AnyFields, saved: AnyFields): string {
  // Tested against undefined, so an explicit null is refused like any other unknown value.
  if (body.review !== undefined) {
    if (["off", "auto", "strict"].includes(body.review)) return body.review
    throw refusal("DESCRIPTION_REVIEW_INVALID", { code: "SETTINGS_INVALID", path: "settings.review" })
  }
  // "off" is ambiguous: without `reviewConfigured` it counts as a default and becomes "auto", with
  // it the user's "off" stands.
  const isUntouched = !saved.reviewConfigured && (!saved.review || saved.review === "off")
  return isUntouched ? "auto" : saved.review
}

/** Pages always send a genre: only one that differs from the saved default was chosen. */
async function chosenGenre(asked: string | undefined, savedDefault: string | undefined, text: string) {
  const usual = savedDefault || DEFAULT_GENRE
  const isChosen = Boolean(asked) && asked !== usual
  // With a saved default A, asking for B takes B. Asking for A or for nothing lets the text
  // decide, with A handed over as the fallback.
  return getGenre(isChosen ? asked! : await inferGenre(text, asked || usual))
}

function checkProviders({ llm, tts }: AnyFields): void {
  // Without a provider, a preset points to "openai-compatible", and with neither the choice is
  // "codex-cli". Both are in DRAFTING, so untouched settings pass.
  const drafting = llm?.provider ?? (llm?.preset ? "openai-compatible" : "codex-cli")
  if (!DRAFTING.includes(drafting)) throw refusal("DESCRIPTION_PROVIDER_REQUIRED")
  // No requested engine is fine. One that is named has to be local.
  const engine = requestedEngine({ tts })
  if (engine && !isLocalEngine(engine)) throw refusal("DESCRIPTION_VOICE_REQUIRED")
}

/**
 * The extension is compared in lower case, so "Plan.PDF" is looked up as ".pdf".
 */
function checkDocument(name: string): void {
  assertWorkbenchDocument(name)
  if (!supportedExtensions.includes(extname(name).toLowerCase())) {
    throw refusal("DESCRIPTION_ATTACHMENT_UNSUPPORTED")
  }
}

/**
 * Volume and ducking are judged together: if the user changed either, neither is replaced. A
 * missing `musicDuckDb` counts as the standard value.
 */
function musicDefaults(saved: AnyFields, installed: AnyFields): AnyFields {
  const isUntouched =
    saved.musicVolume === installed.musicVolume && (saved.musicDuckDb ?? MUSIC_DUCK_DB) === MUSIC_DUCK_DB
  return isUntouched ? MUSIC : {}
}

/**
 * "silent" turns off effects, narration, music and outro music. "narration" turns narration on and
 * keeps the effects. With "agent" or no brief, `narration` is left out, so nothing is decided
 * here.
 */
function briefSettings(brief?: Brief): AnyFields {
  const { sound, language = "auto" } = brief?.options ?? {}
  // "en-US" gives "en". "auto" gives nothing, and so does "english", because the code must end at
  // a word boundary; `language` is then left out.
  const spoken = /^(zh|en)\b/i.exec(language)?.[1].toLowerCase()
  return {
    sfx: sound !== "silent",
    ...(spoken && { language: spoken }),
    ...(sound && sound !== "agent" && { narration: sound === "narration" }),
    ...(sound === "silent" && { musicFile: "library:none", outroMusic: false }),
  }
}

function speaksGenreVoice(given: {
  genre: AnyFields
  saved: AnyFields
  installed: AnyFields
  description: string
  brief?: Brief
}): boolean {
  const { genre, saved, installed, description, brief } = given
  const language = brief?.options.language ?? "auto"
  // The description itself must contain Han characters, whatever the brief's text holds. A brief
  // in "zh-CN" or "auto" agrees with that, one in "en" rules the genre's voice out.
  const isChinese = /\p{Script=Han}/u.test(description) && (language === "auto" || /^zh/i.test(language))
  return Boolean(genre.voice) && saved.voice === installed.voice && isChinese
}

async function createDescribedJob({ description, document, settings }: DescriptionRequest): Promise<JobRecord> {
  if (document) return createJob(document.path, settings, document.originalname)
  // Eight random bytes give 16 hex digits, so submits running at the same time do not share a file
  // name.
  const name = `describe-${randomBytes(8).toString("hex")}.txt`
  return asDocument(name, description, file => createJob(file, settings, "一句话描述.txt"))
}

/** The page's time of the click, unless it cannot be true. */
function clickTime(value: unknown, receivedAt: number): number {
  // Number("") would be 0, a valid but ancient time, so an empty value is turned into NaN first.
  const time = value === undefined || value === "" ? Number.NaN : Number(value)
  // A click 1,500 ms before receipt is kept. One 70,000 ms old, one in the future or one that is
  // no number is replaced by the time of receipt.
  return Number.isFinite(time) && time <= receivedAt && receivedAt - time < MAX_CLICK_AGE_MS ? time : receivedAt
}

function recordRequest(job: JobRecord, request: DescriptionRequest, submittedAt: number, receivedAt: number) {
  const { description, brief, document, settings } = request
  // The job keeps its own title if the text yields none, as when it starts with a question mark.
  // The settings were passed at creation, so just the genre is repeated here.
  return patchJob(job.id, {
    origin: "user",
    title: provisionalDescriptionTitle(brief?.source.text || description) || job.title,
    descriptionRequest: {
      description,
      genre: settings.genre,
      hasDocument: Boolean(document),
      documentInputFile: job.inputFile,
      submittedAt,
      receivedAt,
      ...(brief && { brief }),
    },
    descriptionRepair: { attempts: 0, canRepair: false, errors: [] },
  })
}
