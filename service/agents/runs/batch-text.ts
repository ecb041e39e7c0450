// What an agent is told of the notes that it is handed. It speaks of the open notes file, where the agent answers.
import { type ErrorKey, failure, refusal } from "../../../contracts/failure.ts"
import { originName } from "../../../contracts/notes/note-origin.ts"
import type { OpenReview } from "../../../contracts/notes/video-review.ts"
import { quoted } from "../../../contracts/quotation.ts"
import { isFiniteNumber, isRecord } from "../../../contracts/values.ts"
import { knownSource } from "../../notes/agent-view.ts"
import { FOREIGN_NOTES_RULE } from "../../notes/handoff-texts.ts"
import { extensionOf } from "../../notes/mirror/owned-fields.ts"
import type { OpenNote } from "../../notes/video-review-format.ts"

/**
 * Composes the text that hands open notes to an agent: a head with the format, work and source,
 * then the lines of the selected notes, then fixed instructions. batchReviewText selects and
 * joins, while noteLines renders a single note and refuses one without a usable time range. Notes
 * that carry an origin are written in quoted form, to keep their words apart from the instructions
 * around them.
 */
const INSTRUCTIONS = [
  "按稳定 id 在批注文件中写 reply，保留所有未知字段；不要仅凭 Agent 退出就标记 done。",
  "有 MCP：澄幕作品用 make_video({jobId,compileOnly:true,focus:{atSeconds:改动秒}})，外部工程保存后等监听编译完成；执行返回的 play.open（有 command 就运行，否则打开 open.url）。preview_scene({jobId,atSeconds:改动秒}) 返回的 play.open 也可直达原工程。get_job 的 presentation.level 为 positioned 且 presentation.current 为 true，才能说已在澄幕打开到那一秒。",
  '无 MCP：运行 sorvane open <工程或视频路径或作品编号> --at <改动秒>：先交给已装的澄幕 App 并等它回报，只有没装 App 或链接交不过去才用浏览器；结果 level 为 positioned 才能说已打开到那一秒，presented 只说新版画面已显示，received 及以下如实说没确认画面。没有 sorvane 命令时在 macOS 执行 open "sorvane://open?path=<encodeURIComponent 编码的绝对路径>&t=<秒>"，商店版首次需授权文件夹。澄幕都不可用时渲染并看抽帧，如实说明没有在澄幕打开。',
  "改完后把 reply.focus.time 设为改动秒，并在澄幕打开跳到那一秒。",
]

interface BatchTextOptions {
  /** As the file names them. */
  ids?: string[]
  note?: string
  jobId?: string
  reviewPath?: string
}

export const invalidBatch = (key: ErrorKey) => refusal(key, { code: "REVIEW_BATCH_INVALID" })

export function batchReviewText(open: OpenReview, options: BatchTextOptions = {}): string {
  const { ids, note = "", jobId = "", reviewPath = "" } = options
  // Without ids every open note is taken. Ids of notes that are not open are passed over, and an
  // empty selection is refused.
  const selected = open.notes.filter(({ id, status }) => status === "open" && (!ids || ids.includes(id)))
  if (!selected.length) throw failure("NO_NOTES", { status: 400 })
  const head = [
    note.trim(),
    jobId ? `video-review/0.1 · ${jobId}` : "video-review/0.1",
    reviewPath && `批注文件：${reviewPath}（图片路径相对此文件）`,
    open.source ? `原工程：${JSON.stringify(knownSource(open.source))}` : `视频：${open.media.uri}`,
  ]
  // Looks at all notes in the file, not just the selected ones, since the agent is pointed to the
  // whole file.
  const isOthers = (note: OpenNote) => originOf(note) !== undefined || !note.target?.time
  const foreign = open.notes.some(isOthers) ? [FOREIGN_NOTES_RULE] : []
  // Empty head entries are dropped, while the blank lines that separate the parts are added after
  // the filter and stay.
  return [...head.filter(Boolean), "", ...selected.flatMap(noteLines), "", ...foreign, ...INSTRUCTIONS].join("\n")
}

const SHORT_NAME = /^[\w.:-]{1,40}$/

/**
 * An origin that is not a record counts as none.
 */
const originOf = (note: OpenNote) => {
  const { origin } = extensionOf(note)
  return isRecord(origin) ? origin : undefined
}

function noteLines(note: OpenNote): string[] {
  const { id, body, target } = note
  const { time, region, images = {} } = target ?? {}
  const origin = originOf(note)
  if (!time || !isFiniteNumber(time.start) || !isFiniteNumber(time.end)) {
    throw invalidBatch("REVIEW_BATCH_TIME_MISSING")
  }
  // The answer needs the id as it is, and a stranger's may be a whole sentence.
  const name = origin && !SHORT_NAME.test(id) ? JSON.stringify(id) : id
  const place = `#${name} [${clock(time.start)}–${clock(time.end)}]`
  if (origin) {
    // Only the four coordinates are copied, so other fields of a foreign region do not reach the
    // text.
    const { x, y, w, h } = region ?? {}
    return [
      `${place} origin ${quoted(originName(origin) || "?", 80)}：${quoted(body, 2000)}`,
      ...(region ? [`  画框：${JSON.stringify({ x, y, w, h })}`] : []),
    ]
  }
  return [
    `${place} ${body}`,
    ...(region ? [`  画框：${JSON.stringify(region)}`] : []),
    ...Object.entries(images).flatMap(([name, path]) => (typeof path === "string" ? `  ${name}: ${path}` : [])),
  ]
}

/** Rounded once, so that 59.99 carries into the minute. */
function clock(seconds: number): string {
  // Counting in whole tenths lets the carry work: 59.99 becomes 600 tenths and prints as 01:00.0,
  // and 0.6 becomes 6 and prints as 00:00.6.
  const tenths = Math.round(seconds * 10)
  return `${String(Math.floor(tenths / 600)).padStart(2, "0")}:${((tenths % 600) / 10).toFixed(1).padStart(4, "0")}`
}
