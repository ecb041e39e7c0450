import { thousandths } from "../../contracts/thousandths.ts"

export type LyricLine = { text: string; start: number; end: number }

const TIME_TAG = /\[(\d+):([0-5]\d(?:\.\d{1,3})?)\]/g

/** The lines of an LRC text. A time without words only ends the line before it. */
export function parseLrc(lrc: string, duration: number): LyricLine[] {
  if (!Number.isFinite(duration) || duration <= 0) throw new Error("LRC 需要实际音频时长")
  const offset = Number(/\[offset:([+-]?\d+)\]/i.exec(lrc)?.[1] ?? 0) / 1000
  const rows = lrc.split(/\r?\n/).flatMap(line => {
    const text = line.replace(/\[[^\]]*\]/g, "").trim()
    const tags = [...line.matchAll(TIME_TAG)]
    if (text && !tags.length) throw new Error("歌词缺少 LRC 时间标记；先对齐，不能按字数伪造演唱时间")
    return tags.map(([, minutes, seconds]) => ({ text, start: thousandths(60 * +minutes + +seconds + offset) }))
  })
  rows.sort((a, b) => a.start - b.start)
  if (!rows.length || rows.some(({ start }, i) => start < 0 || start > duration || start === rows[i - 1]?.start)) {
    throw new Error("LRC 时间超界或重复")
  }
  const lines = rows.map((row, i) => ({ ...row, end: rows[i + 1]?.start ?? duration })).filter(({ text }) => text)
  if (!lines.length || lines.some(({ start, end }) => end <= start)) throw new Error("LRC 没有有效歌词区间")
  return lines
}
