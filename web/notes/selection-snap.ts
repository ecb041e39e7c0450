/*
 * Pulls a dragged time to a nearby sentence edge, scene edge, playhead or beat, and otherwise
 * settles it on the frame grid. A generator yields the possible targets in order of rank, and
 * `snapTime` keeps the closest one within reach. Reach is measured in pixels, so zooming in
 * narrows it in seconds. The result carries its label already translated.
 */
import { isFiniteNumber } from "../../contracts/values.ts"
import { formatNumber, t } from "../text/i18n.ts"
import {
  alignTime,
  type Beat,
  durationOf,
  fpsOf,
  framesOf,
  type MaybeIndex,
  scenesOf,
  sentencesOf,
  type Timed,
} from "./selection-frames.ts"

type SnapOptions = {
  index?: MaybeIndex
  /**
   * Turns the threshold into time: at 100 pixels a second, 8 pixels reach 0.08 seconds. At zero or
   * below nothing pulls.
   */
  pixelsPerSecond?: number
  playhead?: number
  /**
   * A given list replaces the index's beats even when it is empty; null falls back to them.
   */
  beats?: readonly Beat[] | null
  /** Frame precision, without the pull of boundaries. */
  altKey?: boolean
  /** In pixels. */
  threshold?: number
}

type Kind = "sentence" | "scene" | "playhead" | "beat" | "frame"
type Candidate = { time: number; kind: Kind; id?: string; textKey: string; number?: number }
type Snap = {
  time: number
  snapped: boolean
  label: string
  target?: { time: number; kind: Kind; id?: string; label?: string; distance?: number }
}

/**
 * Stored positions count from 0 and labels from 1. An item without a whole number of its own uses
 * its place in the list.
 */
const counted = (own: unknown, position: number) => (Number.isInteger(own) ? Number(own) : position) + 1

/** In the order in which they win at the same distance. */
function* candidates({ index, playhead, beats }: SnapOptions): Generator<Candidate> {
  const fps = fpsOf(index)
  const duration = durationOf(index)
  const edges = (item: Timed & { id: string }, kind: Kind, textKeys: string[], number: number) =>
    framesOf(item, fps).map((frame, side) => ({
      time: frame / fps,
      kind,
      id: item.id,
      textKey: textKeys[side],
      number,
    }))

  for (const [position, sentence] of sentencesOf(index).entries()) {
    // `order` restarts in each scene where it is set, and so does the line number in the label.
    yield* edges(sentence, "sentence", ["editor.lineStart", "editor.lineEnd"], counted(sentence.order, position))
  }
  for (const [position, scene] of scenesOf(index).entries()) {
    yield* edges(scene, "scene", ["editor.sceneStart", "editor.sceneEnd"], counted(scene.index, position))
  }
  if (isFiniteNumber(playhead)) {
    yield { time: alignTime(playhead, fps, duration), kind: "playhead", textKey: "editor.playhead" }
  }
  for (const [position, beat] of (beats ?? index?.beats ?? []).entries()) {
    const time = typeof beat === "number" ? beat : (beat?.time ?? beat?.seconds ?? beat?.t)
    // Beats outside the film are dropped, as aligning would pile them up on its ends. The others
    // keep their number, because `position` counts the dropped ones too.
    if (!isFiniteNumber(time) || time < 0 || time > duration) continue
    yield { time: alignTime(time, fps, duration), kind: "beat", textKey: "editor.beatNumber", number: position + 1 }
  }
}

/** Runs on every move of a drag, so only the winner is put into words. */
export function snapTime(time: number, options: SnapOptions = {}): Snap {
  const { index, pixelsPerSecond = 1, altKey = false, threshold = 8 } = options
  const aligned = alignTime(time, fpsOf(index), durationOf(index))
  if (altKey) return { time: aligned, snapped: false, label: "" }

  // Measured from the raw time, not the aligned one, so rounding to a frame doesn't distort the
  // pull.
  const distanceTo = (target: number) => Math.abs(target - (Number(time) || 0)) * pixelsPerSecond
  const pulls = (target: number) => pixelsPerSecond > 0 && distanceTo(target) <= threshold
  let nearest: Candidate | undefined
  for (const candidate of candidates(options)) {
    if (!pulls(candidate.time)) continue
    // Strictly less, so at equal distance the earlier candidate stays, which gives the generator's
    // order its meaning.
    if (!nearest || distanceTo(candidate.time) < distanceTo(nearest.time)) nearest = candidate
  }

  if (!nearest) {
    // Zoomed in, even the nearest frame can be out of reach: at 30 frames and 600 pixels a second,
    // half a frame is 10 pixels. The time is still aligned, but not reported as snapped.
    const snapped = pulls(aligned)
    const label = snapped ? t("editor.snapFrame") : ""
    return { time: aligned, snapped, label, target: { kind: "frame", time: aligned } }
  }
  const { textKey, number, ...place } = nearest
  // The playhead has no number, so its text gets no parameters.
  const label = t(textKey, number === undefined ? {} : { number: formatNumber(number) })
  const target = { ...place, label, distance: distanceTo(place.time) }
  return { time: place.time, snapped: true, label: t("editor.snapTarget", { label }), target }
}
