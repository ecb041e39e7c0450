/*
 * Turns the stored kind, status and origin of a note into words for the page. Two tables lead from
 * a value to a text key, and one shared lookup translates it. The exported lists are built from
 * the same tables, so a new entry appears in both.
 */
import { originName } from "../../contracts/notes/note-origin.ts"
import { quotable } from "../../contracts/quotation.ts"
import { escapeHtml } from "../common/markup.ts"
import { t } from "../text/i18n.ts"
import type { Note } from "./review-note.ts"

const KIND_KEYS = new Map([
  ["text", "editor.text"],
  ["visual", "editor.visual"],
  ["pace", "review.kindPace"],
  ["audio", "review.kindAudio"],
  ["other", "review.kindOther"],
])

const STATUS_KEYS = new Map([
  ["open", "editor.open"],
  ["queued", "editor.queued"],
  ["working", "editor.working"],
  ["done", "editor.done"],
  ["wontfix", "editor.wontfix"],
])

/**
 * A value without an entry is shown as it is, so an unknown kind or status still has a label.
 */
const labelIn = (keys: Map<string, string>) => (value: string) => {
  const key = keys.get(value)
  return key ? t(key) : value
}

export const kindLabel = labelIn(KIND_KEYS)
export const statusLabel = labelIn(STATUS_KEYS)

/**
 * Translated once, when the module loads.
 */
export const KINDS = [...KIND_KEYS.keys()].map(kind => [kind, kindLabel(kind)] as const)
export const STATUS_LABELS = Object.fromEntries([...STATUS_KEYS.keys()].map(status => [status, statusLabel(status)]))

/** Says of a note that came with the film that it is not the user's. */
export function originHtml({ origin }: Pick<Note, "origin">) {
  if (!origin) return ""
  // Shortened for display; if no name is left, the general sentence is used.
  const name = quotable(originName(origin), 80)
  const text = name ? t("review.originNamed", { name }) : t("review.origin")
  return `<p class="hint note-origin" data-zr="note-origin">${escapeHtml(text)}</p>`
}
