/*
 * Builds the markup of a note's card and of the empty list, and touches neither the page nor the
 * editor's state. An open card swaps the note's words for fields to edit them, and the note's
 * status decides which buttons and which reply appear. Words of the note, its place and its status
 * are escaped on their way in, whereas the batch checkbox arrives as finished markup. The `data-`
 * names are what the card list and its click handlers search for, so they have to be changed
 * together.
 */
import { escapeHtml } from "../../common/markup.ts"
import { originHtml, STATUS_LABELS, statusLabel } from "../../notes/review-labels.ts"
import type { Note } from "../../notes/review-note.ts"
import { type FilmIndex, fpsOf, framesOf, sceneAtFrame, scenesOf } from "../../notes/selection-frames.ts"
import { plainTitle, selectionTimeText } from "../../notes/selection-text.ts"
import { formatNumber, t } from "../../text/i18n.ts"
import { button, words } from "../editor-markup.ts"

/**
 * The order decides: a note being worked on says so even if it holds an older reply, and an undone
 * change hides the reply. An open or queued note shows no reply, though it may still have one.
 */
function replyText({ status, undoneAt, agentReply }: Partial<Note>) {
  if (status === "working") return t("agent.noteWorking", { name: "Agent" })
  if (undoneAt) return t("agent.undone")
  if ((status === "done" || status === "wontfix") && agentReply) return t("editor.agentReply", { reply: agentReply })
  return ""
}

export function noteReplyHtml(note: Partial<Note>) {
  const text = replyText(note)
  // Empty text is returned as it is, so a note without a reply gets no empty paragraph.
  return text && `<p class="note-reply" data-zr="note-reply" role="status">${escapeHtml(text)}</p>`
}

function placeOf(note: Note, index: FilmIndex) {
  const [frame] = framesOf(note, fpsOf(index))
  // The scene the note names comes first. If it names none, or one that the film no longer has,
  // the scene at its first frame takes over.
  const scene = scenesOf(index).find(({ id }) => id === note.sceneId) ?? sceneAtFrame(index, frame)
  // Scenes count from 0 and readers from 1. The result is plain text, which the card escapes.
  if (scene) return t("editor.noteScene", { number: formatNumber(scene.index + 1), title: plainTitle(scene.title) })
  return index.outro && frame >= index.outro.startFrame ? t("editor.outro") : ""
}

function editorHtml({ note, status }: Note) {
  // The `selected` attribute marks the stored status as the default. The card list later compares
  // against it to tell whether the user has chosen another.
  const choices = Object.keys(STATUS_LABELS).map(
    value =>
      `<option value="${value}"${value === status ? " selected" : ""}>${escapeHtml(statusLabel(value))}</option>`,
  )
  // The parser drops a text area's first line break, so the note's own is kept by one more.
  return `<textarea data-zr="existing-note" aria-label="${words("editor.note")}">\n${escapeHtml(note)}</textarea>
    <div class="row note-actions">
      <select class="quiet" data-zr="existing-status" aria-label="${words("editor.noteStatus")}">${choices.join("")}</select>
      ${status === "done" ? "" : button("complete-note", "text-button small", "review.markDone")}
      ${button("update-note", "secondary small", "editor.updateNote")}
    </div>`
}

export function noteCardHtml(note: Note, index: FilmIndex, open: boolean, batchChoice: string) {
  // Escaped for use in attributes. The browser undoes this when it reads them, so `dataset` gives
  // back the original id.
  const [id, state] = [escapeHtml(note.id), escapeHtml(note.status)]
  const send = button("queue-note", "secondary small push", "editor.sendToAgent", `data-note-id="${id}"`)
  // Only an open note gets the row with the checkbox and the send button. The time falls back from
  // `start` to `t` and then to 0.
  return `<li class="note-card" data-note-card="${id}" data-state="${state}">
    <button type="button" class="note-open" data-zr="select-note" data-note-id="${id}" aria-expanded="${open}">
      <span class="note-pin" data-state="${state}"></span>
      <span class="note-meta">
        <time>${selectionTimeText(note.start ?? note.t ?? 0)}</time>
        <span class="clip">${escapeHtml(placeOf(note, index))}</span>
        ${note.rect ? `<i class="icon i-bounding-box" title="${words("editor.markedArea")}"></i>` : ""}
        <span class="push">${escapeHtml(statusLabel(note.status))}</span>
      </span>
      ${open ? "" : `<span class="note-text">${escapeHtml(note.note)}</span>`}
    </button>
    ${originHtml(note)}
    ${open ? editorHtml(note) : ""}
    ${note.status === "open" ? `<div class="row">${batchChoice}${send}</div>` : ""}
    ${noteReplyHtml(note)}
  </li>`
}

/**
 * True means that there are notes but the filter lets none through; the longer hint is for a work
 * without any.
 */
export const emptyListHtml = (filtered: boolean) =>
  filtered
    ? `<p>${words("editor.noFilteredNotes")}</p>`
    : `<i class="icon i-chat-square-text"></i><h3>${words("review.noNotes")}</h3><p>${words("editor.noNotesHint")}</p>`
