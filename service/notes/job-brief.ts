// The sheet that tells the user's own agent where to change what in a work: AGENTS.md in its folder. It is kept small by
// leaving out more and more, and written only when its text has changed.

import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { TimelineIndex, TimelineScene } from "../../contracts/film/timeline-index.ts"
import { isForAgents } from "../../contracts/notes/note-origin.ts"
import { PENDING_STATUSES } from "../../contracts/notes/note-status.ts"
import { placedNote } from "../../contracts/notes/note-time.ts"
import { quoted } from "../../contracts/quotation.ts"
import { type Fields, fieldsOf, listOf } from "../../contracts/values.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import { contentFingerprint } from "../base/common.ts"
import { sha256 } from "../base/disk/digest.ts"
import { replaceFile } from "../base/disk/replace-file.ts"
import { corrected, jobPath } from "../workspace/jobs/job-record.ts"
import { AGENT_INTENT_RULE, FOREIGN_NOTES_RULE } from "./handoff-texts.ts"
import type { ReviewNote } from "./note-model.ts"
import { currentRender } from "./note-picture.ts"
import { noteRange, readReview } from "./review-notes.ts"
import { type NoteShot, noteShots } from "./review-shots.ts"
import { type ReviewLocation, readReviewLocation } from "./video-review.ts"
import { filmIndex, type WorkFiles, workFiles } from "./work-files.ts"

/**
 * Both limits have to hold. Bytes are counted in UTF-8, where a Chinese character takes three, so
 * 6144 bytes are at most 2048 of them.
 */
export const BRIEF_LIMITS = { lines: 120, bytes: 6144 }

/**
 * Takes the place of the picture's version when that cannot be determined, so that the sheet can
 * still be written.
 */
const NO_PICTURE = "无可播放画面"
/** From here on the scene table is cut as well. */
const FIRST_CUT_LEVEL = 3
const SCENES_PER_LEVEL = 5
/**
 * Applies to stale scenes and to notes, each list on its own, from FIRST_CUT_LEVEL on.
 */
const ENTRIES_WHEN_CUT = 10

/**
 * These words go into the sheet as they are.
 */
type StaleReason = "代码" | "旁白" | "props"
/** Positions in the time index, from 0. */
type StaleScenes = Map<number, StaleReason[]>

/**
 * What the sheet is composed from. Composing reads no files and no clock, so the same input gives
 * the same text, which the comparison before writing relies on.
 */
export interface BriefInput {
  jobId: string
  title: string
  /** Identifies the picture that the sheet describes. */
  render: string
  timeline: TimelineIndex
  report: Fields | null
  settings: Fields
  /**
   * May include handled notes and notes that are not for agents; noteTable sorts them out.
   */
  notes: ReviewNote[]
  pending: StaleScenes
  /**
   * Keyed by the id of the note.
   */
  shots: Map<string, NoteShot>
  sourceVideo?: { path?: string } | null
  sourceHtml?: { path?: string; root?: string } | null
  openReview: ReviewLocation | null
}

/** What the caller has at hand, with the work's files as it has read them. */
type KnownNotes = Pick<BriefInput, "notes" | "openReview"> & { files: WorkFiles }

/**
 * The size describes the text even when `written` is false and the file was left alone.
 */
interface WrittenBrief {
  path: string
  lines: number
  bytes: number
  written: boolean
}

/** Without `known` the notes are read, which takes their lock. */
export async function writeJobBrief(jobId: string, known?: KnownNotes): Promise<WrittenBrief> {
  const { files = workFiles(jobPath(jobId)) } = known ?? {}
  const { folder } = files
  // Read before the rest and without a fallback: a work without a time index ends here, before a
  // file is written.
  const timeline = await filmIndex(files)
  const [job, report, storyboard, { notes, openReview }, render] = await Promise.all([
    files
      .json<JobRecord>("job.json")
      .then(corrected)
      .catch((): Partial<JobRecord> => ({})),
    files.optional<Fields>("report.json"),
    files.optional<Fields>("storyboard.json"),
    known ?? readNotes(jobId),
    currentRender(folder, files).catch(() => NO_PICTURE),
  ])
  // Needs the notes, so it cannot join the reads above. If it fails, the picture column stays
  // empty.
  const shots = await noteShots(jobId, notes, { files }).catch(() => new Map<string, NoteShot>())
  const pending = await pendingScenes(folder, timeline, storyboard)
  const { settings = {}, sourceVideo, sourceHtml } = job
  // With || an empty title also falls through, first to the storyboard's and then to the job id.
  const title = job.title || String(storyboard?.title || jobId)
  const input = { jobId, title, render, timeline, report, settings, notes, pending, shots }
  const text = buildJobBrief({ ...input, sourceVideo, sourceHtml, openReview })

  const written = await writeIfChanged(join(folder, "AGENTS.md"), text)
  // Holds just a reference to the sheet. Whether it was written is not reported; `written` speaks
  // of AGENTS.md.
  await writeIfChanged(join(folder, "CLAUDE.md"), "@AGENTS.md\n")
  return { path: `jobs/${jobId}/AGENTS.md`, ...sizeOf(text), written }
}

/**
 * Notes that cannot be read count as none, and a missing location as null, so neither stops the
 * sheet.
 */
async function readNotes(jobId: string): Promise<Omit<KnownNotes, "files">> {
  const { notes } = await readReview(jobId).catch(() => ({ notes: [] }))
  // Only now: reading the notes may have created the open notes file.
  return { notes, openReview: await readReviewLocation(jobId).catch(() => null) }
}

/**
 * A missing file reads as null, which differs from an empty text too, so it gets created. Equal
 * text leaves the file and its modification time untouched.
 */
async function writeIfChanged(file: string, text: string): Promise<boolean> {
  const present = await readFile(file, "utf8").catch(() => null)
  if (present === text) return false
  await replaceFile(file, text)
  return true
}

/**
 * The text ends in a line break, which leaves an empty piece after the split: "a\nb\n" gives three
 * pieces and counts as two lines.
 */
const sizeOf = (text: string) => ({ lines: text.split("\n").length - 1, bytes: Buffer.byteLength(text) })

/** The scenes whose picture is older than their sources. */
export async function pendingScenes(
  folder: string,
  timeline: TimelineIndex,
  storyboard: Fields | null,
): Promise<StaleScenes> {
  // Null entries have to go, because the search below takes `id` out of each entry and would throw
  // on them.
  const boardScenes: Fields[] = Array.isArray(storyboard?.scenes) ? storyboard.scenes.filter(Boolean) : []
  const stale: StaleScenes = new Map()
  // The key is the position in this list and not `scene.index`, because the sheet looks the scenes
  // up by position.
  for (const [position, scene] of timeline.scenes.entries()) {
    const reasons: StaleReason[] = []
    if (await codeChanged(folder, scene)) reasons.push("代码")
    // A scene that is no longer in the storyboard can be stale by its code alone.
    const present = boardScenes.find(({ id }) => id === scene.id)
    if (present && narrationChanged(scene, present)) reasons.push("旁白")
    if (present && propsChanged(scene, present)) reasons.push("props")
    if (reasons.length) stale.set(position, reasons)
  }
  return stale
}

/**
 * Compares the file's present digest with the one recorded in the time index. Without a recorded
 * digest, or when the file cannot be read, the scene does not count as changed.
 */
async function codeChanged(folder: string, { sourceFile, sourceSha256 }: TimelineScene): Promise<boolean> {
  if (!sourceFile || !sourceSha256) return false
  const code = await readFile(join(folder, sourceFile), "utf8").catch(() => null)
  return code !== null && sha256(code) !== sourceSha256
}

/**
 * Compares letters and digits alone, so "月亮，拉着\n海水走" equals the sentences "月亮拉着海水走". If either
 * side has none, there is nothing to compare and the answer is false.
 */
function narrationChanged({ sentences }: TimelineScene, present: Fields): boolean {
  const letters = (text: unknown) => String(text ?? "").replace(/[^\p{L}\p{N}]/gu, "")
  const spoken = letters(sentences.map(({ text }) => text).join(""))
  const written = letters(present.narration)
  return Boolean(spoken && written) && spoken !== written
}

/**
 * Looks at scenes of the component scene.code; for others the answer is false whatever their
 * params.
 */
function propsChanged({ props = {} }: TimelineScene, { component }: Fields): boolean {
  const { id, params } = fieldsOf(component)
  if (id !== "scene.code") return false
  // Computed from the music at every compile.
  const { audioFeatures, ...authored } = fieldsOf(fieldsOf(params).props)
  // Compares fingerprints because the objects come from two files and may list the same keys in a
  // different order.
  return contentFingerprint(authored) !== contentFingerprint(props)
}

/** The most complete sheet within the limits; the tightest one when none is. */
export function buildJobBrief(input: BriefInput): string {
  // Enough levels to remove the last scene: 12 scenes give 3 + 3 = 6, so levels 0 to 5, and level
  // 5 shows none. Without scenes it stops at level 2.
  const levels = FIRST_CUT_LEVEL + Math.ceil(input.timeline.scenes.length / SCENES_PER_LEVEL)
  let text = ""
  for (let level = 0; level < levels; level++) {
    text = composeJobBrief(input, level)
    const { lines, bytes } = sizeOf(text)
    // Leaves the loop with the first text that fits. When none does, `text` still holds that of
    // the last level.
    if (lines <= BRIEF_LIMITS.lines && bytes <= BRIEF_LIMITS.bytes) break
  }
  return text
}

/** 0 is complete; 1 goes without sentences, 2 without modules and pictures, and from 3 on scenes go as well. */
export function composeJobBrief(input: BriefInput, level: number): string {
  // The level reaches the parts that may shrink. The heading and the advice on where to change
  // things are the same at each level, and a part that comes back empty leaves no gap.
  const sections = [
    heading(input),
    sceneTable(input, level),
    staleScenes(input, level),
    level < 1 ? sentenceTable(input) : "",
    noteTable(input, level),
    whereToChange(input),
  ]
  return `${paragraphs(...sections)}\n`
}

/** One line without what would end a cell or open a code span. */
function cell(value: unknown, length = 40): string {
  // Spreading the string splits it by code points, so the cut below cannot halve an emoji. A run
  // of breaks, bars and backticks becomes one space.
  const text = [
    ...String(value ?? "")
      .replace(/[\r\n|`]+/g, " ")
      .trim(),
  ]
  // The ellipsis comes on top of the length: 41 characters at a limit of 40 give 40 and "…".
  return text.length > length ? `${text.slice(0, length).join("")}…` : text.join("")
}

const seconds = (value: number) => value.toFixed(2)

/**
 * Does not clean its cells, so a bar or line break in one would shift the columns; free text has
 * to pass through cell first.
 */
function table(columns: string[], rows: string[][]): string {
  const line = (cells: string[]) => `| ${cells.join(" | ")} |`
  return [line(columns), line(columns.map(() => "---")), ...rows.map(line)].join("\n")
}

/**
 * Empty when nothing was left out, and then paragraphs drops it.
 */
const rest = (count: number, unit: string, where: string) => (count > 0 ? `另有 ${count} ${unit}，见 ${where}。` : "")

const paragraphs = (...parts: string[]) => parts.filter(Boolean).join("\n\n")

function heading({ jobId, title, render, timeline, report, sourceVideo, sourceHtml, ...input }: BriefInput): string {
  const { width, height, fps, totalSeconds, external } = timeline
  const { narration, voice } = input.settings
  // Names the voice and the engines from the report, either of which may be missing, and stays
  // empty when the narration is off.
  const voices = narration
    ? [voice, listOf(fieldsOf(report?.tts).enginesUsed).join("、")].filter(Boolean).join("，")
    : ""
  // The first path present wins: the video, the page, the page's root, then the folder of an
  // external project.
  const source = sourceVideo?.path ?? sourceHtml?.path ?? sourceHtml?.root ?? external?.sourceDir
  return [
    `# ${cell(title, 80)}`,
    "",
    `- 作品 ${jobId}，${width}×${height}，${fps} fps，全片 ${seconds(totalSeconds)} 秒${voices && `，配音 ${cell(voices, 80)}`}`,
    `- 画面版本 ${cell(render, 80)}`,
    ...(source ? [`- 原工程或原视频在 ${cell(source, 300)}，改那里，不改这个文件夹里的产物`] : []),
  ].join("\n")
}

function sceneTable({ timeline, report }: BriefInput, level: number): string {
  const { scenes } = timeline
  // With 12 scenes, level 3 leaves 12 - 5 = 7, level 4 leaves 2 and level 5 gives -3, which the
  // next line raises to 0. Scenes go from the end of the film.
  const shown =
    level < FIRST_CUT_LEVEL ? scenes.length : scenes.length - SCENES_PER_LEVEL * (level - FIRST_CUT_LEVEL + 1)
  const rows = scenes.slice(0, Math.max(0, shown))
  // Decides both the heading row and the cells, which must keep the same number of columns.
  const detailed = level < 2
  const still = (id: string) => fieldsOf(listOf(report?.frames).find(frame => fieldsOf(frame).scene === id)).file
  const columns = ["幕", "场景 id", "秒", "标题", ...(detailed ? ["模块", "画面图"] : [])]
  const cells = (scene: TimelineScene, position: number) => [
    String(position + 1),
    cell(scene.id, 100),
    `${seconds(scene.start)}–${seconds(scene.end)}`,
    cell(scene.title),
    ...(detailed ? [cell(moduleOf(scene), 100), still(scene.id) ? cell(`frames/${still(scene.id)}`) : ""] : []),
  ]
  // Without rows the table goes as well, and the section is left with the count of scenes and the
  // file to find them in.
  const body = rows.length ? table(columns, rows.map(cells)) : ""
  return paragraphs("## 场景", body, rest(scenes.length - rows.length, "幕", "timeline.json"))
}

/**
 * Prefers the path of the source file, the most exact place to edit, and falls back to the
 * component's name last.
 */
const moduleOf = ({ sourceFile, template, module, component }: TimelineScene) =>
  sourceFile ?? template ?? module ?? component

function staleScenes({ pending, timeline }: BriefInput, level: number): string {
  // An end of undefined makes slice keep the whole list.
  const entries = [...pending].slice(0, level < FIRST_CUT_LEVEL ? undefined : ENTRIES_WHEN_CUT)
  if (!entries.length) return ""
  const names = entries.map(
    ([position, reasons]) =>
      `第 ${position + 1} 幕 ${cell(timeline.scenes[position]?.id, 100)}（${reasons.join("、")}）`,
  )
  // Gives the full count once names are left out: of 14 stale scenes, ten are named and " 等 14 幕"
  // follows.
  const more = pending.size > entries.length ? ` 等 ${pending.size} 幕` : ""
  return `## 画面已过期\n\n源文件改过、还没重新编译：${names.join("；")}${more}。`
}

function sentenceTable({ timeline }: BriefInput): string {
  // A sentence carries the number of its scene, counted from 1 as in the scene table, so that the
  // two can be matched.
  const rows = timeline.scenes.flatMap((scene, position) =>
    scene.sentences.map(({ id, text, start, end }) => [
      String(position + 1),
      cell(id, 100),
      `${seconds(start)}–${seconds(end)}`,
      cell(text),
    ]),
  )
  return rows.length ? `## 句子\n\n${table(["幕", "句子 id", "秒", "旁白"], rows)}` : ""
}

function noteTable({ notes, shots, openReview, timeline }: BriefInput, level: number): string {
  // A note needs both a pending status and leave to be shown to agents, so one that came with a
  // film stays out until it is picked, whatever its status.
  const pending = notes.filter(note => PENDING_STATUSES.includes(note.status) && isForAgents(note))
  const rows = pending.slice(0, level < FIRST_CUT_LEVEL ? undefined : ENTRIES_WHEN_CUT)
  // The words and scene id of a note with an origin are quoted before they go into the cell. The
  // limits of 60 and 70 lie below the cell's 100 and 80, which leaves room for "origin " and the
  // quotation marks.
  const cells = (note: ReviewNote) => [
    note.id,
    noteRange(placedNote(timeline, note)),
    note.status,
    cell(note.origin && note.sceneId ? quoted(note.sceneId, 60) : note.sceneId, 100),
    cell(note.origin ? `origin ${quoted(note.note, 70)}` : note.note, 80),
    shotOf(shots.get(note.id)),
  ]
  const columns = ["批注", "秒", "状态", "场景 id", "用户原话", "截图"]
  // The rule on foreign notes depends on the whole list and not on the rows, so it also appears
  // when such notes exist but none is shown. The intent rule stands here even when no note is
  // pending.
  return paragraphs(
    "## 待处理批注",
    rows.length ? table(columns, rows.map(cells)) : "没有待处理的批注。",
    rest(pending.length - rows.length, "条", "review.json"),
    openReview?.path ? `批注文件：${cell(openReview.path, 300)}（只处理上面列出的批注）` : "",
    notes.some(({ origin }) => origin) ? FOREIGN_NOTES_RULE : "",
    AGENT_INTENT_RULE,
  )
}

/**
 * A picture that could not be made shows its error in the cell; otherwise the frame comes first,
 * then the crop if there is one.
 */
function shotOf(shot: NoteShot | undefined): string {
  if (!shot) return ""
  return "error" in shot ? cell(shot.error) : [shot.frame, shot.crop].filter(Boolean).join(" ")
}

function whereToChange({ jobId, sourceVideo, sourceHtml, timeline }: BriefInput): string {
  // A work made from a video, a page or an external project is changed at its source, which the
  // heading names when its path is known, so advice on this folder's files would mislead.
  if (sourceVideo || sourceHtml || timeline.external) return ""
  return [
    "## 改哪里",
    "",
    "- 旁白、顺序、转场、组件参数：storyboard.json。画面代码：scenes/<模块>.tsx。templates/ 里的内置模板先 fork_template 再改。",
    '- 给一句、一幕或一段换色，不改代码：设置 rangeThemes 加 {"id":"rt-1","start":{"sceneId":"…","sentenceId":"…","at":0},"end":{"sceneId":"…","sentenceId":"…","at":1},"theme":{"accent":"#E0A040"}}；整幕省去 sentenceId。',
    `- 改完编译：make_video({jobId:"${jobId}", compileOnly:true, focus:{sceneId 或 atSeconds}})。`,
  ].join("\n")
}
