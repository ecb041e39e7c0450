// The editor's timeline: its tracks, its zoom and the overview of the whole film.

import { stillFrame } from "../../contracts/film/still-frame.ts"
import { clamp } from "../../contracts/values.ts"
import { fill, fillList, keepingFocus, setText } from "../notes/review-redraw.ts"
import { type SelectionLike, stackNotes } from "../notes/selection.ts"
import { durationOf, fpsOf, framesOf, scenesOf, sentencesOf, type Timed } from "../notes/selection-frames.ts"
import { plainTitle } from "../notes/selection-text.ts"
import { type EditorContext, part } from "./editor-context.ts"
import { filteredNotes } from "./inspector/inspector-cards.ts"
import { timelineLabel } from "./timeline/timeline-label.ts"
import {
  noteBlock,
  overviewMarks,
  percent,
  rulerHtml,
  sceneBlocks,
  sentenceBlocks,
  timelineHtml,
} from "./timeline/timeline-markup.ts"
import { installTimelineZoom } from "./timeline/timeline-zoom.ts"
import { overviewViewport, type TimelineView, zoomBounds } from "./timeline-navigation.ts"

export { timelineLabel }

/**
 * The markup goes in first, because the elements are then looked up in it once and kept. Later
 * renders fill these elements and must not replace them, or the kept references would point
 * outside the page.
 */
export function installTimeline(context: EditorContext) {
  const { timeline, state, ops, options } = context
  timeline.innerHTML = timelineHtml()
  const find = (name: string) => part(timeline, name)
  // The names stand in the order of the variables; both lists have to be changed together.
  const [scroll, canvas, range, captions] = ["scroll", "canvas", "selection", "captions"].map(name =>
    find(`timeline-${name}`),
  )
  const [sceneTrack, noteTrack, marks] = ["scene-track", "note-track", "overview-marks"].map(find)
  const [overview, viewWindow] = ["timeline-overview", "overview-window"].map(find)
  const playheads = ["playhead", "overview-playhead"].map(find)
  const slider = part<HTMLInputElement>(timeline, "timeline-zoom")

  const length = () => durationOf(state.index)
  const secondsOf = (item: Timed) => framesOf(item, fpsOf(state.index)).map(frame => frame / fpsOf(state.index))

  function renderNotes() {
    // The track shows only the notes that pass the filter, while the overview below marks all of
    // them.
    const placed = stackNotes(filteredNotes(state.notes, state.filter), fpsOf(state.index))
    const blocks = placed.map(note => noteBlock(note, length()))
    keepingFocus(noteTrack, () => fillList(noteTrack, blocks))
    fillList(marks, overviewMarks(state.index, stackNotes(state.notes, fpsOf(state.index))))
  }

  function renderTimeline() {
    // A hidden timeline has lost its offset, and the state still knows it.
    if (scroll.clientWidth) state.scrollLeft = scroll.scrollLeft
    // The scene blocks have to be in place before `applyTimelineView`, whose `labelScenes` pairs
    // them with the scenes by position.
    fill(sceneTrack, sceneBlocks(state.index))
    fill(find("sentence-track"), sentenceBlocks(state.index))
    renderNotes()
    setText(find("timeline-message"), "")
    placeSelection()
    placePlayheads()
    applyTimelineView(state)
    ops.syncShortcuts()
  }

  function labelScenes() {
    // An empty film has length 0; dividing by 1 instead keeps the result finite.
    const pixelsPerSecond = (state.viewportWidth * state.zoom) / (length() || 1)
    for (const [position, scene] of scenesOf(state.index).entries()) {
      const [start, end] = secondsOf(scene)
      // With 1000 pixels, zoom 2 and a film of 100 seconds, a second takes 20 pixels. A scene of 6
      // seconds is then 120 wide and gets (120 - 18) / 12 = 8.5; one narrower than 18 pixels gets
      // 0.
      const budget = Math.max(0, (pixelsPerSecond * (end - start) - 18) / 12)
      const label = timelineLabel(plainTitle(scene.title || scene.id), budget)
      const block = sceneTrack.children[position] as HTMLElement
      // Written only when it differs, so a zoom that leaves a label as it was does not touch its
      // block.
      if (block.dataset.label !== label) block.dataset.label = label
    }
  }

  // The one place where zoom and offset are brought into range, so callers may pass values beyond
  // it. At a width of 1000 and zoom 3 the canvas is 3000 wide and the offset ends at 2000.
  function applyTimelineView({ zoom, scrollLeft }: TimelineView) {
    // A hidden timeline measures 0, so the last known width stands in for it.
    const width = scroll.clientWidth || state.viewportWidth
    state.viewportWidth = width
    state.zoom = clamp(zoom, 1, zoomBounds(length(), width).max)
    state.scrollLeft = clamp(scrollLeft, 0, width * (state.zoom - 1))
    canvas.style.width = `${state.zoom * 100}%`
    fill(find("timeline-ruler"), rulerHtml(length(), state.zoom))
    labelScenes()
    // Must come after the canvas has its new width: the browser cuts an offset down to what can be
    // scrolled at that moment.
    scroll.scrollLeft = state.scrollLeft
    syncOverview()
    ops.syncBoundaryTimes()
  }

  function syncOverview() {
    // The element has the last word on the offset, whether the user scrolled or the browser
    // adjusted the value it was given.
    if (scroll.clientWidth) state.scrollLeft = scroll.scrollLeft
    captions.scrollTop = scroll.scrollTop
    overview.hidden = state.zoom <= 1
    const { left, width } = overviewViewport(state.viewportWidth, state.zoom, state.scrollLeft)
    viewWindow.style.left = percent(left, 1)
    viewWindow.style.width = percent(width, 1)
    // Told in seconds of the film. For 100 seconds, a window that starts at 0.25 and is 0.2 wide
    // has the value 25 and the maximum 80.
    viewWindow.ariaValueNow = String(length() * left)
    viewWindow.ariaValueMax = String(length() * Math.max(0, 1 - width))
    // The maximum goes first, since a range input cuts a value down to the maximum it has at that
    // time.
    slider.max = String(zoomBounds(length(), state.viewportWidth).max)
    slider.value = String(state.zoom)
  }

  function placeSelection() {
    const { start, end, scope } = state.selection
    timeline.dataset.state = scope
    range.dataset.state = scope
    range.style.left = percent(start, length())
    range.style.width = percent(end - start, length())
  }

  function placePlayheads() {
    for (const playhead of playheads) playhead.style.left = percent(clamp(state.playhead, 0, length()), length())
  }

  // Does nothing without an item, as in a film without an outro. The seek uses the start that the
  // state holds after `setSelection`, so the player goes where the selection really begins.
  function selectAndSeek(item: Timed | undefined, fields: SelectionLike) {
    if (!item) return
    const [start, end] = secondsOf(item)
    ops.setSelection({ start, end, ...fields })
    options.onSeek?.(state.selection.start)
  }

  /** Its first frames are often empty: the texts come in with time, and many with their line of the narration. */
  function selectScene({ dataset }: HTMLElement) {
    const scene = scenesOf(state.index).find(({ id }) => String(id) === dataset.sceneId)
    if (!scene) return
    const fps = fpsOf(state.index)
    const [first, end] = framesOf(scene, fps)
    ops.setSelection({ start: first / fps, end: end / fps, scope: "scene", sceneId: scene.id })
    // The frame at which the transition to the next scene begins to cover this one, or the scene's
    // end if there is none.
    const covered = scene.transitionOut?.startFrame ?? end
    const lastLine = scene.sentences.at(-1)
    // The middle of the last line: one from 4 to 6 seconds at 30 frames a second gives frame 150.
    // Without narration the 0 lets the clamp below fall back to its lower bound.
    const spoken = lastLine ? Math.round(((lastLine.start + lastLine.end) / 2) * fps) : 0
    // Not earlier than `stillFrame` allows and not later than the last uncovered frame: with
    // `covered` at 180 that is 179. The inner maximum keeps this bound from falling before the
    // scene when the transition starts at once.
    const still = clamp(spoken, stillFrame(first, end, covered), Math.max(first, covered - 1))
    options.onSeek?.(still / fps, { standsForScene: true })
  }

  function openNote({ dataset }: HTMLElement) {
    // Blocks on the track and marks on the overview carry the same note id. An id that is no
    // longer in the state is ignored.
    const note = state.notes.find(({ id }) => id === dataset.noteId)
    if (note) ops.focusNote(note)
  }

  context.onButtons(timeline, {
    "note-block": openNote,
    "overview-note": openNote,
    "outro-block": () => selectAndSeek(state.index.outro, { scope: "range" }),
    "scene-block": selectScene,
    "sentence-block": ({ dataset }) => {
      // Both ids have to match, so a sentence id that occurs in two scenes still finds the right
      // one. Data attributes are strings, hence the conversion.
      const sentence = sentencesOf(state.index).find(
        ({ id, sceneId }) => String(id) === dataset.sentenceId && String(sceneId) === dataset.sceneId,
      )
      selectAndSeek(sentence, { scope: "sentence", sceneId: sentence?.sceneId, sentenceId: sentence?.id })
    },
  })

  // The other parts of the editor reach these functions through `ops`, and they are in place
  // before the zoom is installed.
  Object.assign(ops, { renderTimeline, applyTimelineView, syncOverview, placeSelection, placePlayheads })
  installTimelineZoom(context)
}
