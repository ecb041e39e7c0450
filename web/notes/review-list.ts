// The list of the on-frame note tool.
import { escapeHtml } from "../common/markup.ts"
import { formatNumber, t } from "../text/i18n.ts"
import { noteSummary } from "./review-brief.ts"
import { originHtml } from "./review-labels.ts"
import type { Note } from "./review-note.ts"
import type { MaybeIndex } from "./selection-frames.ts"

/**
 * The status goes into the attribute unescaped, so only fixed words may be passed.
 */
const statusButton = (status: string, key: string) =>
  `<button type="button" class="text-button small" data-status="${status}">${escapeHtml(t(key))}</button>`

function itemHtml(note: Note, { time, where, kind, status, framed }: ReturnType<typeof noteSummary>) {
  // An empty place stays empty instead of being wrapped in a phrase around nothing.
  const place = { time, where: where && t("review.noteWhere", { where }), kind }
  const state = escapeHtml(note.status)
  // An open note can be closed in two ways. Any other status, also queued or working, offers only
  // to reopen it.
  const moves =
    note.status === "open"
      ? statusButton("done", "review.markDone") + statusButton("wontfix", "review.leaveAsIs")
      : statusButton("open", "review.reopen")
  return `<li class="note-card review-item" data-note-id="${escapeHtml(note.id)}" data-state="${state}">
    <span class="note-pin" data-state="${state}"></span>
    <button type="button" class="note-meta" data-note-jump>${escapeHtml(t(framed ? "review.noteJumpFramed" : "review.noteJump", place))}</button>
    ${originHtml(note)}
    <p class="note-text">${escapeHtml(note.note)}</p>
    <div class="row"><span class="hint">${escapeHtml(status)}</span><span class="push">${moves}</span></div>
  </li>`
}

/**
 * The first `map` makes a new array, so sorting leaves the caller's notes in their order. Each
 * summary is worked out once and serves both the sorting and the markup. Notes at the same second
 * keep their given order.
 */
export const noteItems = (notes: readonly Note[], index: MaybeIndex) =>
  notes
    .map(note => ({ note, summary: noteSummary(note, index) }))
    .sort((a, b) => a.summary.seconds - b.summary.seconds)
    .map(({ note, summary }) => itemHtml(note, summary))

export function noteCountText(notes: readonly Note[]) {
  if (!notes.length) return t("review.noNotes")
  // Queued and working notes count towards the total but not as open.
  const open = notes.filter(({ status }) => status === "open").length
  // `count` is passed as a plain number beside the formatted total, which is text.
  return t("review.noteCount", { count: notes.length, open: formatNumber(open), total: formatNumber(notes.length) })
}
