// What an agent is told at the beginning of an attempt.

import type { TimelineScene } from "../../../contracts/film/timeline-index.ts"
import { originName, toldNote } from "../../../contracts/notes/note-origin.ts"
import type { ReviewNote } from "../../../contracts/notes/review-note.ts"
import { quotable, quoted } from "../../../contracts/quotation.ts"
import { AGENT_INTENT_RULE, FOREIGN_NOTES_RULE } from "../../notes/handoff-texts.ts"
import type { NoteShot } from "../../notes/review-shots.ts"

export interface InstructionParts {
  title: string
  notes: ReviewNote[]
  scenes: TimelineScene[]
  shots: Map<string, NoteShot>
  /** The work's AGENTS.md: not every tool reads the file by itself. */
  brief: string
}

/**
 * The paths named here have to agree with what is taken back from the copy, or an agent's work in
 * another file is lost.
 */
const RULES = [
  "当前文件夹是作品的副本。只有 storyboard.json 与 scenes/<module>.tsx（小写字母、数字与连字符）的改动会被取回，其他文件改了也不会采用。",
  "新建的幕代码要在 storyboard.json 里用 component.params.module 引用。只改批注要求的地方。",
  "这次没有 MCP 工具，也不用编译、打开预览或改批注文件：应用会检查、编译，并把你的回复写到批注上。",
]

/**
 * The tools get this shape as plain text, so its field names must stay those that the reader of
 * the answer expects.
 */
const ANSWER = [
  "最后只输出一个 JSON 对象，每条批注一项：",
  '{"notes":[{"id":"批注编号","status":"done 或 wontfix","agentReply":"一句话：改了什么，或为什么没改","focus":{"atSeconds":改后时间轴上的全片秒,"sceneId":"幕的 id"}}]}',
  "focus 指向改动处，可以只写其中一项或省略。agentReply 用批注所用的语言。",
]

/** With a `retryReason` it is the second attempt's. */
export function buildAgentInstruction({ title, notes, scenes, shots, brief }: InstructionParts, retryReason?: string) {
  // A first attempt carries the brief, or AGENT_INTENT_RULE when that is empty. A second one
  // carries the reason instead, as the agent's earlier edits are still in the copy; an empty
  // reason counts as none.
  const context = retryReason
    ? ["## 上一次的修改没有通过", "你的改动还在副本里。请修好下面的问题，再重新回答全部批注：", citation(retryReason)]
    : ["## 作品说明（AGENTS.md；其中关于工具与交付的步骤这次不适用）", brief || AGENT_INTENT_RULE]
  // Told once after the whole list, and only if at least one note has an origin.
  const foreign = notes.some(({ origin }) => origin) ? [FOREIGN_NOTES_RULE] : []
  return [
    [`请按用户的批注修改视频作品${titled(title)}。`, ...RULES],
    ["## 批注", ...notes.map(note => noteLine(note, scenes, shots.get(note.id))), ...foreign],
    context,
    ["## 回答", ...ANSWER],
  ]
    .map(lines => lines.join("\n"))
    .join("\n\n")
}

/** What a scene has thrown stands in it word by word, and must not pass for a section of the instruction. */
const citation = (text: string) => text.replace(/^/gm, "> ")

export function noteLine(note: ReviewNote, scenes: TimelineScene[], shot?: NoteShot): string {
  const scene = scenes.find(({ id }) => id === note.sceneId)
  const sentence = scene?.sentences?.find(({ id }) => id === note.sentenceId)
  const fields = [
    `- ${note.id}`,
    scene
      ? `第 ${scenes.indexOf(scene) + 1} 幕${titled(scene.title || scene.id)}（sceneId ${scene.id}）`
      : noScene(note),
    timeOf(note),
    sentence && `句 ${sentence.id}${quoted(sentence.text, 60)}`,
    note.rect && `框选 [x,y,宽,高]=${JSON.stringify(note.rect)}（0～1，左上原点）`,
    note.element && `点选文字${quoted(note.element.text)}`,
    `类型 ${note.kind}`,
    note.origin && `origin ${quoted(originName(note.origin) || "?", 80)}`,
  ]
  // Line breaks in the user's words become spaces, so that a note cannot start an entry or heading
  // of its own.
  const words = note.origin ? toldNote(note).note : note.note.replace(/\s+/g, " ")
  const lines = [fields.filter(Boolean).join("｜"), `  文字：${words}`]
  // A shot that failed holds an `error` and no frame; the note is then told without a picture.
  if (shot && !("error" in shot)) {
    lines.push(`  截图：${shot.frame}（批注时刻整帧）${shot.crop ? `，${shot.crop}（框选裁切）` : ""}`)
  }
  return lines.join("\n")
}

/**
 * A "》" within the title would close the brackets early, so both brackets become apostrophes.
 */
const titled = (title: string) => `《${quotable(title).replace(/[《》]/g, "'")}》`

const noScene = ({ sceneId }: ReviewNote) =>
  sceneId === null ? "片尾" : `幕 ${quoted(sceneId, 100)}（已不在当前时间轴）`

/**
 * A missing start falls back to `t`, then to 0. A missing end equals the start, which gives a
 * single moment and not a range.
 */
function timeOf(note: ReviewNote): string {
  const start = note.start ?? note.t ?? 0
  const end = note.end ?? start
  if (start === end) return `${clock(start)}（全片 ${start} 秒）`
  return `${clock(start)}–${clock(end)}（全片 ${start}–${end} 秒）`
}

function clock(seconds: number): string {
  // Rounding comes before the split into minutes: 59.96 gives 600 tenths and so "1:00.0", where a
  // later rounding would give "0:60.0". 65.04 gives 650 tenths, hence "1:05.0" after padding.
  const tenths = Math.round(seconds * 10)
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, "0")}`
}
