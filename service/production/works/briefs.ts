// What the user wants of a video that is not made yet. A brief only keeps this and the work that came of it: making the
// video is always a request of its own.
import { copyFile, lstat, mkdir, readdir, rm, writeFile } from "node:fs/promises"
import { basename, extname, isAbsolute, join, posix } from "node:path"
import { isRecord } from "../../../contracts/values.ts"
import { readJson, writeJson } from "../../base/common.ts"
import { withFileLock } from "../../base/disk/file-lock.ts"
import { newId, WORK_ID_PATTERN } from "../../base/disk/ids.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { codeOf, failure } from "../../base/messages/failure.ts"
import { logOnce } from "../../base/messages/log-once.ts"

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

export type BriefPatch = Partial<Pick<Brief, "title" | "status" | "jobId">> & { options?: Partial<BriefOptions> }

const isGiven = (value: unknown) => value !== undefined && value !== null
const isText = (value: unknown): value is string => typeof value === "string"
const isOneOf = (allowed: readonly string[], value: unknown) => allowed.includes(value as string)

const briefsDir = () => join(workspaceDir(), "briefs")

function briefFolder(id: unknown): string {
  if (!isText(id) || !WORK_ID_PATTERN.test(id)) throw failure("无效的简报编号", { status: 400 })
  return join(briefsDir(), id)
}

const DAMAGED = "BRIEF_DAMAGED"
const recordFile = (folder: string) => join(folder, "brief.json")

/** A document keeps its own name as far as that is safe on every system. */
export function sanitizeBriefName(name: string): string {
  const kept = posix
    .basename(name.replaceAll("\\", "/"))
    .replace(/[<>:"/\\|?*\0-\x1f]/g, "_")
    .replace(/[.\s]+$/, "")
    .replace(/^\.+/, "_")
  const reserved = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i
  return !kept || /^brief\.json$/i.test(kept) || reserved.test(kept) ? `source${extname(kept)}` : kept
}

export function briefOptions(input: Partial<BriefOptions> = {}): BriefOptions {
  if (!isRecord(input)) throw failure("简报选项需要是对象", { status: 400 })
  const options = { style: "agent", sound: "agent", language: "auto", duration: "agent", ...input } as BriefOptions
  for (const key of ["style", "sound", "duration"] as const) {
    if (!isOneOf(CHOICES[key], options[key])) throw failure(`简报 ${key} 选项无效`, { status: 400 })
  }
  const { style, sound, language, duration, budget } = options
  const isLanguage = language === "auto" || (isText(language) && /^[a-z]{2,3}(-[a-z0-9]{2,8})*$/i.test(language))
  if (!isLanguage) throw failure("简报语言需要是 auto 或语言码", { status: 400 })
  if (budget !== undefined && !isText(budget)) throw failure("简报预算需要是文字", { status: 400 })
  return { style, sound, language, duration, ...(budget && { budget }) }
}

export async function createBrief(input: BriefInput): Promise<Brief> {
  const { text, file, reference, destination = "agent" } = input
  if (!isOneOf(DESTINATIONS, destination)) throw failure("简报去向无效", { status: 400 })
  if (text !== undefined && !isText(text)) throw failure("简报正文需要是文字", { status: 400 })
  if (input.title !== undefined && !isText(input.title)) throw failure("简报标题需要是文字", { status: 400 })
  const title = input.title?.trim()
  const options = briefOptions(input.options)
  if (isGiven(reference) && !isReference(reference)) throw failure("参考编号或标题无效", { status: 400 })
  if (!file && !text?.trim()) throw failure("请选择文档或填写视频想法", { status: 400 })
  const name = file ? await checkDocument(file) : "source.txt"

  const id = newId()
  const folder = briefFolder(id)
  await mkdir(briefsDir(), { recursive: true })
  await mkdir(folder)
  try {
    const path = join(folder, name)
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
    await writeJson(recordFile(folder), brief)
    return brief
  } catch (error) {
    await rm(folder, { recursive: true, force: true })
    throw error
  }
}

function isReference(reference: unknown): boolean {
  const { id, title } = Object(reference)
  return isText(id) && /^[TSU]\d{1,6}$/.test(id) && isText(title)
}

/** Answers the name of the copy. */
async function checkDocument({ path, originalName }: NonNullable<BriefInput["file"]>): Promise<string> {
  if (!isText(path) || !isAbsolute(path)) throw failure("源文档需要是绝对路径", { status: 400 })
  if (originalName !== undefined && !isText(originalName)) throw failure("源文件名无效", { status: 400 })
  const name = sanitizeBriefName(originalName || basename(path))
  const { supportedExtensions } = await import("../../documents/document-text.ts")
  if (![...supportedExtensions].includes(extname(name).toLowerCase())) {
    throw failure("支持 PDF、Word（docx）、Markdown、TXT 和 HTML 文档", { status: 400 })
  }
  const found = await lstat(path).catch(error => {
    throw ["ENOENT", "ENOTDIR"].includes(error.code) ? failure("源文档不存在", { status: 404 }) : error
  })
  if (!found.isFile()) throw failure("源文档需要是普通文件", { status: 400 })
  return name
}

const TITLE_LENGTH = 24
const cut = (text: string) => [...text].slice(0, TITLE_LENGTH).join("")

/** Names that a program gave, with its number behind. */
const GENERIC_NAME =
  /^(source|document|untitled|new[ _-]?(document|file)|新建(文档|文本(文档|文件))|(未命名|无标题)(文档)?)([\s_-]*\d+|\s*\(\d+\))?$/i

async function fileTitle(path: string, note = ""): Promise<string> {
  const stem = basename(path, extname(path))
  if (!GENERIC_NAME.test(stem)) return stem
  const content = await extractText(path).catch(() => note)
  const [line] = content.trim().split(/\r?\n/, 1)
  const heading = line
    .replace(/^#{1,6}(\s+|$)/, "")
    .replace(/\s+#+\s*$/, "")
    .trim()
  return cut(heading) || stem
}

async function extractText(path: string): Promise<string> {
  return (await import("../../documents/document-text.ts")).extractDocumentText(path)
}

function textTitle(text: string): string {
  const idea = text.trim()
  const [sentence] = idea.split(/[。！？.!?\r\n]/, 1)
  return cut(sentence.trim()) || cut(idea)
}

export async function getBrief(id: string): Promise<Brief> {
  const folder = briefFolder(id)
  try {
    const isFolder = (await lstat(folder)).isDirectory()
    if (!isFolder || (await lstat(recordFile(folder))).isSymbolicLink())
      throw failure("简报目录或文件无效", { status: 400 })
    const brief = await readJson<Brief | null>(recordFile(folder))
    if (!isText(brief?.id) || !isText(brief.createdAt)) throw new SyntaxError("not a brief")
    return brief
  } catch (error) {
    if (error instanceof SyntaxError) {
      throw failure(`任务简报已损坏：${recordFile(folder)}`, { code: DAMAGED, cause: error })
    }
    if (codeOf(error) === "ENOENT") throw failure("找不到这份任务简报", { status: 404 })
    throw error
  }
}

/** Newest first. */
export async function listBriefs(): Promise<Brief[]> {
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
      if (codeOf(error) === DAMAGED) logOnce((error as Error).message)
      else if ((error as { status?: number }).status !== 404) throw error
    }
  }
  return briefs.sort((a, b) => b.createdAt.localeCompare(a.createdAt) || b.id.localeCompare(a.id))
}

/** What the workbench state says of briefs, whichever door asks. */
export async function briefsState(): Promise<{ briefs: Brief[]; briefCount: number }> {
  const briefs = await listBriefs()
  return { briefs, briefCount: briefs.length }
}

const lockOf = (id: string) => join(briefsDir(), `.${id}.lock`)

/** Every change reads the brief inside its lock: a fast export and a late link must not overwrite each other. */
async function withBrief<T>(id: string, action: (brief: Brief, folder: string) => Promise<T>): Promise<T> {
  const folder = briefFolder(id)
  // Without the briefs folder there is no place for the lock either.
  await getBrief(id)
  return withFileLock(lockOf(id), async () => action(await getBrief(id), folder))
}

export async function updateBrief(id: string, patch: BriefPatch): Promise<Brief> {
  const isAllowed = (key: string) => isOneOf(["title", "status", "options", "jobId"], key)
  if (!isRecord(patch) || !Object.keys(patch).every(isAllowed)) throw failure("简报更新字段无效", { status: 400 })
  return withBrief(id, async (brief, folder) => {
    const { title, options, status, jobId } = patch
    if (title !== undefined && !isText(title)) throw failure("简报标题需要是文字", { status: 400 })
    if (options !== undefined && !isRecord(options)) throw failure("简报选项需要是对象", { status: 400 })
    if (status !== undefined && !isOneOf(STATUSES, status)) throw failure("简报状态无效", { status: 400 })
    if (jobId !== undefined && !(isText(jobId) && WORK_ID_PATTERN.test(jobId)))
      throw failure("关联作品编号无效", { status: 400 })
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
  const find = () =>
    getBrief(id).catch(error => {
      if (codeOf(error) !== DAMAGED) throw error
    })
  await find()
  return withFileLock(lockOf(id), async () => {
    await find()
    await rm(briefFolder(id), { recursive: true, force: true })
    return { ok: true }
  })
}

/** `exported` is asked inside the lock: has the work already been delivered? */
export function linkBriefToJob(id: string, jobId: string, exported: () => Promise<boolean> | boolean): Promise<Brief> {
  return withBrief(id, async (brief, folder) => {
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
      if (isOpen(brief)) await writeJson(recordFile(folder), { ...brief, status: "done" })
    }
    await withBrief(id, complete).catch(() => {})
  }
}
