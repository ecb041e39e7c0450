// The timeline's markup. Everything stands in percent of the film, so that a zoom redraws none of it.
import { escapeHtml } from "../../common/markup.ts"
import { statusLabel } from "../../notes/review-labels.ts"
import type { Note } from "../../notes/review-note.ts"
import {
  durationOf,
  type FilmIndex,
  fpsOf,
  framesOf,
  scenesOf,
  sentencesOf,
  type Timed,
} from "../../notes/selection-frames.ts"
import { formatNumber, t } from "../../text/i18n.ts"
import type { Side } from "../editor-context.ts"
import { iconButton, named, words } from "../editor-markup.ts"

/**
 * Pixels from the top of one note row to the next.
 */
const NOTE_ROW_HEIGHT = 24

/**
 * Seconds between two marks. They must stay in ascending order, because rulerHtml takes the first
 * that fits.
 */
const RULER_STEPS = [0.5, 1, 2, 5, 10, 15, 30, 60, 120, 300, 600]

/**
 * Start and end are in seconds, and rows count from 0 at the top.
 */
type PlacedNote = { note: Note; start: number; end: number; row: number }

/**
 * Second 30 of 120 is 25%. A film of length 0 is divided by 1 instead, which keeps NaN out of the
 * styles.
 */
export const percent = (seconds: number, length: number) => `${(100 * seconds) / (length || 1)}%`

/**
 * An end before its start gives a width of 0, since a negative width would be invalid CSS and be
 * dropped.
 */
const stretch = (start: number, end: number, length: number) =>
  `left:${percent(start, length)};width:${percent(Math.max(0, end - start), length)}`

/**
 * Goes through whole frames and back to seconds, so that the edges of a block lie where its frames
 * begin and end.
 */
function stretchOf(item: Timed, index: FilmIndex) {
  const [first, end] = framesOf(item, fpsOf(index))
  return stretch(first / fpsOf(index), end / fpsOf(index), durationOf(index))
}

const caption = (key: string) => `<div class="clip" title="${words(key)}">${words(key)}</div>`

/**
 * A track starts empty. Its name serves both as the class and as the data-zr under which it is
 * found.
 */
const track = (name: string, key: string) =>
  `<div class="track ${name}" data-zr="${name}" role="group" aria-label="${words(key)}"></div>`

// A handle is for the pointer; the keyboard moves a boundary through its label.
const edge = (side: Side, dragKey: string, timeKey: string) => `
  <button type="button" class="handle ${side}" data-zr="handle-${side}" tabindex="-1" aria-label="${words(dragKey)}"></button>
  <button type="button" class="boundary ${side}" data-zr="boundary-${side}" data-side="${side}" title="${words("editor.preciseTimeHint")}"></button>
  <input class="boundary ${side}" data-zr="boundary-${side}-input" data-side="${side}" data-keys-local aria-label="${words(timeKey)}" autocomplete="off" spellcheck="false" hidden>`

/**
 * The shell without any film data: the tracks, ruler and overview marks are empty, and the zoom
 * slider runs from 1 to 1. The data-zr names match those that the install functions pass to part,
 * so a name has to change in both places.
 */
export const timelineHtml = () => `
  <div class="timeline-toolbar">
    <i class="icon i-zoom-in"></i>
    <input type="range" data-zr="timeline-zoom" aria-label="${words("editor.timelineZoom")}" min="1" max="1" step="0.01" value="1">
    ${iconButton("timeline-fit-all", "arrows", "editor.timelineFitAll")}
    ${iconButton("timeline-fit-selection", "crosshair", "editor.timelineFitSelection")}
    ${iconButton("timeline-shortcuts", "question-circle", "editor.shortcutHelp", "small push")}
    <div class="menu timeline-help" data-zr="timeline-shortcuts-help" role="note" hidden>${words("editor.timelineKeys")}</div>
  </div>
  <div class="timeline-captions" data-zr="timeline-captions">
    ${caption("editor.visual")}${caption("editor.voiceCaptions")}${caption("editor.notes")}
  </div>
  <div class="timeline-scroll" data-zr="timeline-scroll">
    <div class="timeline-canvas" data-zr="timeline-canvas">
      <div class="timeline-ruler" data-zr="timeline-ruler" role="img" aria-label="${words("editor.timeRuler")}"></div>
      ${track("scene-track", "editor.visualTrack")}
      ${track("sentence-track", "editor.voiceTrack")}
      ${track("note-track", "editor.noteTrack")}
      <div class="timeline-selection" data-zr="timeline-selection">
        ${edge("start", "editor.dragStart", "editor.startTime")}
        ${edge("end", "editor.dragEnd", "editor.endTime")}
        <span class="snap-label" data-zr="snap-label" aria-live="polite"></span>
      </div>
      <div class="playhead" data-zr="playhead" role="img" aria-label="${words("editor.playhead")}"></div>
    </div>
  </div>
  <p class="timeline-message" data-zr="timeline-message" role="status"></p>
  <div class="timeline-overview" data-zr="timeline-overview" role="group" aria-label="${words("editor.timelineOverview")}" hidden>
    <div class="overview-marks" data-zr="overview-marks"></div>
    <div class="playhead" data-zr="overview-playhead"></div>
    <div class="overview-window" data-zr="overview-window" role="slider" tabindex="0" aria-valuemin="0" ${named("editor.timelineViewport")}></div>
  </div>`

/** About ten marks for each viewport. */
export function rulerHtml(length: number, zoom: number) {
  // Takes the finest step that leaves at most ten intervals in a viewport. For 95 s at zoom 1, a
  // step of 5 would give 19 and 10 gives 9.5, so 10 is chosen; at zoom 4 the limit is 40 and 5 is
  // enough. Where even 600 is too fine, the step is 1200.
  const step = RULER_STEPS.find(seconds => length / seconds <= 10 * zoom) ?? 1200
  const mark = (seconds: number) => {
    // Minutes run on past the hour: 3600 s reads 60:00.
    const clock = `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, "0")}`
    // Only the half-second step needs a decimal; without it 1 and 1.5 would both read 0:01.
    const tenth = step < 1 ? `.${Math.round((seconds % 1) * 10)}` : ""
    return `<span style="left:${percent(seconds, length)}">${clock}${tenth}</span>`
  }
  // The small addition keeps the last mark when a division lands just under a whole number. 95 s
  // in steps of 10 gives ten marks, from 0 to 90, and an empty film still gets its mark at 0.
  return Array.from({ length: Math.floor(length / step + 1e-9) + 1 }, (_, position) => mark(position * step)).join("")
}

/** Without their words, which depend on the zoom. */
export function sceneBlocks(index: FilmIndex) {
  const blocks = scenesOf(index).map((scene, position) => {
    const label = words("editor.selectScene", { number: formatNumber(position + 1), title: scene.title ?? "" })
    // The tooltip falls back to the id for an empty title as well as for a missing one.
    return `<button type="button" class="scene-block" data-zr="scene-block" data-scene-id="${escapeHtml(scene.id)}"
      aria-label="${label}" title="${escapeHtml(scene.title || scene.id)}" style="${stretchOf(scene, index)}"></button>`
  })
  // The outro is no scene: it has no scene id or number, and it comes after all the scenes in the
  // markup.
  if (index.outro) {
    blocks.push(`<button type="button" class="outro-block" data-zr="outro-block" aria-label="${words("editor.selectOutro")}"
      style="${stretchOf(index.outro, index)}">${words("editor.outro")}</button>`)
  }
  return blocks.join("")
}

/**
 * Lines are placed by their own seconds, without the rounding to frames that scenes get from
 * stretchOf.
 */
export const sentenceBlocks = (index: FilmIndex) =>
  sentencesOf(index)
    .map(
      ({ id, sceneId, text, start, end }) => `<button type="button" class="sentence-block" data-zr="sentence-block"
        data-sentence-id="${escapeHtml(id)}" data-scene-id="${escapeHtml(sceneId)}" title="${escapeHtml(text)}"
        aria-label="${words("editor.selectLine", { text })}" style="${stretch(start, end, durationOf(index))}">${escapeHtml(text)}</button>`,
    )
    .join("")

/**
 * Returns an opening tag that is still unfinished. Each caller adds its own attributes, then the
 * closing bracket and the end tag.
 */
function noteButton({ note, ...span }: PlacedNote, length: number, classes: string, top = "") {
  // The film may have become shorter than when the note was written.
  const [start, end] = [span.start, span.end].map(seconds => Math.min(seconds, length))
  // A note without length becomes a pin with a left edge and no width. So does one that lies
  // beyond the film: 50 to 55 in a film of 40 s is cut to 40 and 40, a pin at 100%.
  const place = start === end ? `left:${percent(start, length)}` : stretch(start, end, length)
  return `<button type="button" class="${classes}${start === end ? " pin" : ""}" data-note-id="${escapeHtml(note.id)}"
    data-state="${escapeHtml(note.status)}" title="${withStatus(note, note.note)}" style="${place};${top}"`
}

/**
 * The result is already escaped and goes into attributes as it is; escaping it again would show
 * the entities to the user.
 */
const withStatus = ({ status }: Note, text: string) => escapeHtml(`${statusLabel(status)} · ${text}`)

export function noteBlock(placed: PlacedNote, length: number) {
  const { note, row } = placed
  const label = withStatus(note, t("editor.noteText", { text: note.note }))
  // Two pixels of space above each row: row 2 starts at 2 * 24 + 2 = 50px.
  const opening = noteButton(placed, length, "note-block", `top:${row * NOTE_ROW_HEIGHT + 2}px`)
  return `${opening} data-zr="note-block" aria-label="${label}">${escapeHtml(note.note)}</button>`
}

/** The markers repeat the note track, so the Tab key passes them by. */
export function overviewMarks(index: FilmIndex, notes: readonly PlacedNote[]) {
  // Bands and markers come back as one list of separate strings, unlike the joined text of
  // sceneBlocks. The bands stand first, so the markers follow them in the document.
  const bands = scenesOf(index).map(
    scene => `<div class="band" title="${escapeHtml(scene.title ?? "")}" style="${stretchOf(scene, index)}"></div>`,
  )
  const markers = notes.map(placed => {
    const opening = noteButton(placed, durationOf(index), "note-pin")
    return `${opening} data-zr="overview-note" tabindex="-1" aria-label="${withStatus(placed.note, placed.note.note)}"></button>`
  })
  return [...bands, ...markers]
}
