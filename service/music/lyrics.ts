/*
 * Turns LRC text into timed lines sorted by start, and refuses the whole text if a line or time
 * doesn't fit the given duration.
 */
import { refusal } from "../../contracts/failure.ts"
import { thousandths } from "../../contracts/thousandths.ts"

export type LyricLine = { text: string; start: number; end: number }

const TIME_TAG = /\[(\d+):([0-5]\d(?:\.\d{1,3})?)\]/g

/** The lines of an LRC text. A time without words only ends the line before it. */
export function parseLrc(lrc: string, duration: number): LyricLine[] {
  if (!Number.isFinite(duration) || duration <= 0) throw refusal("LYRICS_LENGTH_REQUIRED")
  const offset = Number(/\[offset:([+-]?\d+)\]/i.exec(lrc)?.[1] ?? 0) / 1000
  const rows = lrc.split(/\r?\n/).flatMap(line => {
    const text = line.replace(/\[[^\]]*\]/g, "").trim()
    const tags = [...line.matchAll(TIME_TAG)]
    if (text && !tags.length) throw refusal("LYRICS_UNTIMED")
    // A line with several times is repeated at each of them.
    return tags.map(([, minutes, seconds]) => ({ text, start: thousandths(60 * +minutes + +seconds + offset) }))
  })
  rows.sort((a, b) => a.start - b.start)
  // After sorting, equal times are neighbours, so comparing with the previous row finds every
  // duplicate.
  if (!rows.length || rows.some(({ start }, i) => start < 0 || start > duration || start === rows[i - 1]?.start)) {
    throw refusal("LYRICS_TIMES_INVALID")
  }
  // Ends are set before wordless rows are dropped; otherwise a line would last through the pause
  // after it.
  const lines = rows.map((row, i) => ({ ...row, end: rows[i + 1]?.start ?? duration })).filter(({ text }) => text)
  if (!lines.length || lines.some(({ start, end }) => end <= start)) throw refusal("LYRICS_EMPTY")
  return lines
}
