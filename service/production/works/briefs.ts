// What the user wants of a video that is not made yet. A brief only keeps this and the work that came of it: making the
// video is always a request of its own.
import { copyFile, lstat, mkdir, readdir, rm, writeFile } from "node:fs/promises"
import { basename, extname, isAbsolute, join, posix } from "node:path"
import { codeOf, failure, refusal } from "../../../contracts/failure.ts"
import { isRecord } from "../../../contracts/values.ts"
import { readJson, writeJson } from "../../base/common.ts"
import { withFileLock } from "../../base/disk/file-lock.ts"
import { newId, WORK_ID_PATTERN } from "../../base/disk/ids.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { logOnce } from "../../base/messages/log-once.ts"

/**
 * A brief starts as pending, becomes linked when a work is tied to it, and done when that work is
 * delivered. Linking another work can take it from done back to linked.
 */
const STATUSES = ["pending", "linked", "done"] as const
const DESTINATIONS = ["app", "agent", "staging"] as const
/** "agent" leaves the choice to the agent; every other value is the user's. */
const CHOICES = {
  style: ["agent", "explainer", "story", "promo", "data"],
  sound: ["agent", "narration", "music", "silent"],
  duration: ["agent", "30s", "60s", "120s"],
} as const

export interface BriefOptions {
  style: (typeof CHOICES.style)[number]
  sound: (typeof CHOICES.sound)[number]
  language: string
  duration: (typeof CHOICES.duration)[number]
  budget?: string
}

export interface Brief {
  id: string
  title: string
  createdAt: string
  status: (typeof STATUSES)[number]
  destination?: (typeof DESTINATIONS)[number]
  source: { kind: "file" | "text"; name: string; path: string; text?: string }
  options: BriefOptions
  reference?: { id: string; title: string }
  jobId?: string
}

export interface BriefInput {
  title?: string
  text?: string
  file?: { path: string; originalName?: string } | null
  options?: Partial<BriefOptions>
  reference?: { id: string; title: string } | null
  destination?: Brief["destination"]
}

/**
 * Id, creation time, source, destination and reference are fixed once a brief exists.
 */
type BriefPatch = Partial<Pick<Brief, "title" | "status" | "jobId">> & { options?: Partial<BriefOptions> }

const isGiven = (value: unknown) => value !== undefined && value !== null
const isText = (value: unknown): value is string => typeof value === "string"
const isOneOf = (allowed: readonly string[], value: unknown) => allowed.includes(value as string)

const briefsDir = () => join(workspaceDir(), "briefs")

/**
 * The id becomes part of a path, so it is matched against the pattern before it is joined; "../x"
 * is refused here. The functions that take an id from outside rely on this.
 */
function briefFolder(id: unknown): string {
  if (!isText(id) || !WORK_ID_PATTERN.test(id)) throw refusal("BRIEF_ID_INVALID")
  return join(briefsDir(), id)
}

const recordFile = (folder: string) => join(folder, "brief.json")

/** A document keeps its own name as far as that is safe on every system. */
export function sanitizeBriefName(name: string): string {
  const kept = posix
    .basename(name.replaceAll("\\", "/"))
    .replace(/[<>:"/\\|?*\0-\x1f]/g, "_")
    .replace(/[.\s]+$/, "")
    .replace(/^\.+/, "_")
  const reserved = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i
  // "brief.json" would be overwritten by the record in the same folder, and device names cannot be
  // used on Windows; both keep only their extension, as in "con.TXT" to "source.TXT".
  return !kept || /^brief\.json$/i.test(kept) || reserved.test(kept) ? `source${extname(kept)}` : kept
}

/**
 * Fills in the defaults, checks each value and answers only the known fields, so extra keys never
 * reach the disk. updateBrief passes the merged options through here as well.
 */
export function briefOptions(input: Partial<BriefOptions> = {}): BriefOptions {
  if (!isRecord(input)) throw refusal("BRIEF_OPTIONS_INVALID")
  const options = { style: "agent", sound: "agent", language: "auto", duration: "agent", ...input } as BriefOptions
  for (const key of ["style", "sound", "duration"] as const) {
    if (!isOneOf(CHOICES[key], options[key])) throw refusal("BRIEF_CHOICE_INVALID", { params: { field: key } })
  }
  const { style, sound, language, duration, budget } = options
  // Two or three letters, then parts of two to eight letters or digits: "zh-Hans-CN" passes,
  // "chinese" does not.
  const isLanguage = language === "auto" || (isText(language) && /^[a-z]{2,3}(-[a-z0-9]{2,8})*$/i.test(language))
  if (!isLanguage) throw refusal("BRIEF_LANGUAGE_INVALID")
  if (budget !== undefined && !isText(budget)) throw refusal("BRIEF_BUDGET_INVALID")
  // An empty budget is left out, which is also how an update removes a stored one.
  return { style, sound, language, duration, ...(budget && { budget }) }
}

/**
 * Checks everything that can be checked first, then makes the folder, stores the source, finds a
 * title and writes the record last. A failure after the folder was made removes it again.
 */
export async function createBrief(input: BriefInput): Promise<Brief> {
  const { text, file, reference, destination = "agent" } = input
  if (!isOneOf(DESTINATIONS, destination)) throw refusal("BRIEF_DESTINATION_INVALID")
  if (text !== undefined && !isText(text)) throw refusal("BRIEF_TEXT_INVALID")
  if (input.title !== undefined && !isText(input.title)) throw refusal("BRIEF_TITLE_INVALID")
  const title = input.title?.trim()
  const options = briefOptions(input.options)
  if (isGiven(reference) && !isReference(reference)) throw refusal("BRIEF_REFERENCE_INVALID")
  // A file alone is enough, and so is text that is more than blanks. With a file, the text is only
  // a note.
  if (!file && !text?.trim()) throw refusal("BRIEF_CONTENT_REQUIRED")
  const name = file ? await checkDocument(file) : "source.txt"

  const id = newId()
  const folder = briefFolder(id)
  await mkdir(briefsDir(), { recursive: true })
  // Not recursive on purpose: an id that is already taken fails here. It also stands before the
  // try, so the clean-up below can never remove the folder of another brief.
  await mkdir(folder)
  try {
    const path = join(folder, name)
    // The brief owns a copy, so later changes to the user's document do not reach it.
    if (file) await copyFile(file.path, path)
    else await writeFile(path, text!)
    const brief: Brief = {
      id,
      title: title || (file ? await fileTitle(path, text) : textTitle(text!)),
      createdAt: new Date().toISOString(),
      status: "pending",
      destination,
      source: { kind: file ? "file" : "text", name, path, ...(text && { text }) },
      options,
      ...(reference && { reference: { id: reference.id, title: reference.title } }),
    }
    // Written after the source is in place. A folder left without this record by a sudden end
    // counts as not found and is skipped in the list.
    await writeJson(recordFile(folder), brief)
    return brief
  } catch (error) {
    await rm(folder, { recursive: true, force: true })
    throw error
  }
}

function isReference(reference: unknown): boolean {
  // Object() turns null or a plain value into an object, so taking it apart cannot throw.
  const { id, title } = Object(reference)
  return isText(id) && /^[TSU]\d{1,6}$/.test(id) && isText(title)
}

/** Answers the name of the copy. */
async function checkDocument({ path, originalName }: NonNullable<BriefInput["file"]>): Promise<string> {
  if (!isText(path) || !isAbsolute(path)) throw refusal("BRIEF_SOURCE_PATH_INVALID")
  if (originalName !== undefined && !isText(originalName)) throw refusal("BRIEF_SOURCE_NAME_INVALID")
  // An empty original name falls back to the name in the path. The extension is judged on the
  // cleaned name, because that is the one the copy will have.
  const name = sanitizeBriefName(originalName || basename(path))
  const { supportedExtensions } = await import("../../documents/document-text.ts")
  if (![...supportedExtensions].includes(extname(name).toLowerCase())) {
    throw refusal("BRIEF_DOCUMENT_UNSUPPORTED")
  }
  // lstat looks at the entry itself, so a symbolic link is refused below as no regular file
  // instead of being followed. ENOTDIR means that a part of the path is a file, which is also a
  // missing document.
  const found = await lstat(path).catch(error => {
    throw ["ENOENT", "ENOTDIR"].includes(error.code) ? refusal("BRIEF_SOURCE_MISSING", { status: 404 }) : error
  })
  if (!found.isFile()) throw refusal("BRIEF_SOURCE_NOT_FILE")
  return name
}

const TITLE_LENGTH = 24
/**
 * Splits by code points, so a sign outside the basic range, such as an emoji, is not cut in half.
 */
const cut = (text: string) => [...text].slice(0, TITLE_LENGTH).join("")

/** Names that a program gave, with its number behind. */
const GENERIC_NAME =
  /^(source|document|untitled|new[ _-]?(document|file)|新建(文档|文本(文档|文件))|(未命名|无标题)(文档)?)([\s_-]*\d+|\s*\(\d+\))?$/i

/**
 * Uses the file name without its extension unless it is a generic one. Then the first line of the
 * document counts, or of the note if the document cannot be read, and the generic name is the last
 * resort.
 */
async function fileTitle(path: string, note = ""): Promise<string> {
  const stem = basename(path, extname(path))
  if (!GENERIC_NAME.test(stem)) return stem
  const content = await extractText(path).catch(() => note)
  const [line] = content.trim().split(/\r?\n/, 1)
  // Takes Markdown heading signs off both ends: "## Tides ##" becomes "Tides". Signs at the end
  // need a blank before them, so "Learn C#" keeps its last one.
  const heading = line
    .replace(/^#{1,6}(\s+|$)/, "")
    .replace(/\s+#+\s*$/, "")
    .trim()
  return cut(heading) || stem
}

async function extractText(path: string): Promise<string> {
  // Loaded on demand, so reading a brief or making one from text does not bring in the document
  // code.
  return (await import("../../documents/document-text.ts")).extractDocumentText(path)
}

function textTitle(text: string): string {
  const idea = text.trim()
  const [sentence] = idea.split(/[。！？.!?\r\n]/, 1)
  // An idea that begins with a stop has an empty first sentence; then the start of the whole idea
  // is used.
  return cut(sentence.trim()) || cut(idea)
}

/**
 * Reads one brief and sorts failures into three kinds: damaged content, nothing there (404), and
 * everything else as it came. listBriefs and deleteBrief tell them apart by code or status.
 */
export async function getBrief(id: string): Promise<Brief> {
  const folder = briefFolder(id)
  try {
    // Neither the folder nor the record may be a symbolic link, so a read does not leave the
    // briefs folder that way.
    const isFolder = (await lstat(folder)).isDirectory()
    if (!isFolder || (await lstat(recordFile(folder))).isSymbolicLink()) throw refusal("BRIEF_FOLDER_INVALID")
    const brief = await readJson<Brief | null>(recordFile(folder))
    // Thrown as a SyntaxError so that valid JSON of the wrong shape, such as null or {}, ends as
    // damaged just like broken JSON.
    if (!isText(brief?.id) || !isText(brief.createdAt)) throw new SyntaxError("not a brief")
    return brief
  } catch (error) {
    if (error instanceof SyntaxError) {
      throw failure("BRIEF_DAMAGED", { params: { file: recordFile(folder) }, cause: error })
    }
    if (codeOf(error) === "ENOENT") throw refusal("BRIEF_NOT_FOUND", { status: 404 })
    throw error
  }
}

/** Newest first. */
export async function listBriefs(): Promise<Brief[]> {
  // Before the first brief is made there is no folder, and that is an empty list.
  const entries = await readdir(briefsDir(), { withFileTypes: true }).catch(error => {
    if (error.code === "ENOENT") return []
    throw error
  })
  const folders = entries.filter(entry => entry.isDirectory() && WORK_ID_PATTERN.test(entry.name))
  const briefs: Brief[] = []
  for (const { name } of folders) {
    try {
      briefs.push(await getBrief(name))
    } catch (error) {
      // A damaged brief is logged and one that is not there is skipped, so neither hides the
      // others. Anything else, such as a record that is a link, stops the whole list.
      if (codeOf(error) === "BRIEF_DAMAGED") logOnce((error as Error).message)
      else if ((error as { status?: number }).status !== 404) throw error
    }
  }
  // The times are ISO strings in UTC, so comparing them as text orders them by time; equal times
  // are ordered by id, which keeps the order stable.
  return briefs.sort((a, b) => b.createdAt.localeCompare(a.createdAt) || b.id.localeCompare(a.id))
}

/** What the workbench state says of briefs, whichever door asks. */
export async function briefsState(): Promise<{ briefs: Brief[]; briefCount: number }> {
  const briefs = await listBriefs()
  return { briefs, briefCount: briefs.length }
}

/**
 * Beside the brief's folder and not in it, so deleting the folder does not take the lock away
 * while it is held.
 */
const lockOf = (id: string) => join(briefsDir(), `.${id}.lock`)

/** Every change reads the brief inside its lock: a fast export and a late link must not overwrite each other. */
async function withBrief<T>(id: string, action: (brief: Brief, folder: string) => Promise<T>): Promise<T> {
  const folder = briefFolder(id)
  // Without the briefs folder there is no place for the lock either.
  await getBrief(id)
  // Read again inside the lock: between the first read and the lock another process may have
  // changed or deleted the brief.
  return withFileLock(lockOf(id), async () => action(await getBrief(id), folder))
}

export async function updateBrief(id: string, patch: BriefPatch): Promise<Brief> {
  const isAllowed = (key: string) => isOneOf(["title", "status", "options", "jobId"], key)
  // One unknown field refuses the whole patch, so nothing is changed in part.
  if (!isRecord(patch) || !Object.keys(patch).every(isAllowed)) throw refusal("BRIEF_FIELDS_INVALID")
  return withBrief(id, async (brief, folder) => {
    const { title, options, status, jobId } = patch
    if (title !== undefined && !isText(title)) throw refusal("BRIEF_TITLE_INVALID")
    if (options !== undefined && !isRecord(options)) throw refusal("BRIEF_OPTIONS_INVALID")
    if (status !== undefined && !isOneOf(STATUSES, status)) throw refusal("BRIEF_STATUS_INVALID")
    if (jobId !== undefined && !(isText(jobId) && WORK_ID_PATTERN.test(jobId))) throw refusal("BRIEF_JOB_INVALID")
    // A field that is missing keeps its old value, and so does a blank title. Options are merged
    // key by key and checked again as a whole.
    const changed: Brief = {
      ...brief,
      title: title?.trim() || brief.title,
      status: status ?? brief.status,
      options: briefOptions({ ...brief.options, ...options }),
      ...(jobId && { jobId }),
    }
    await writeJson(recordFile(folder), changed)
    return changed
  })
}

/** A damaged brief can be deleted too. */
export async function deleteBrief(id: string): Promise<{ ok: true }> {
  // Swallows only the report of damage; a brief that is not there or an invalid folder still stops
  // the deletion.
  const find = () =>
    getBrief(id).catch(error => {
      if (codeOf(error) !== "BRIEF_DAMAGED") throw error
    })
  await find()
  return withFileLock(lockOf(id), async () => {
    // Of two deletions at once, the second finds nothing here and answers 404.
    await find()
    await rm(briefFolder(id), { recursive: true, force: true })
    return { ok: true }
  })
}

/** `exported` is asked inside the lock: has the work already been delivered? */
export function linkBriefToJob(id: string, jobId: string, exported: () => Promise<boolean> | boolean): Promise<Brief> {
  return withBrief(id, async (brief, folder) => {
    // An earlier "done" counts only for the same work; linking another one that is not delivered
    // opens the brief again.
    const delivered = (await exported()) || (brief.status === "done" && brief.jobId === jobId)
    const linked: Brief = { ...brief, status: delivered ? "done" : "linked", jobId }
    await writeJson(recordFile(folder), linked)
    return linked
  })
}

/** After a delivery. The video is there whatever becomes of its briefs, so this never fails. */
export async function completeBriefsForJob(jobId: string): Promise<void> {
  const isOpen = (brief: Brief) => brief.jobId === jobId && brief.status !== "done"
  const briefs = await listBriefs().catch(() => [])
  for (const { id } of briefs.filter(isOpen)) {
    const complete = async (brief: Brief, folder: string) => {
      // Asked again on the fresh copy: since the list was read, the brief may have been linked to
      // another work or completed already.
      if (isOpen(brief)) await writeJson(recordFile(folder), { ...brief, status: "done" })
    }
    // Caught for each brief separately, so one that is locked or damaged does not keep the others
    // open.
    await withBrief(id, complete).catch(() => {})
  }
}
