/*
 * Builds a film index and review notes whose numbers can be worked out by hand, so a test can
 * state the expected seconds and frames directly. Scenes join without a gap, and the outro starts
 * where the last one ends.
 */
import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import type { Note } from "../notes/review-note.ts"

/** Scenes of ten seconds at 30 fps, with lines at 0.5–3, 3.5–6 and 6.5–9 s of each, and an outro of two seconds. */
export function filmOf(sceneCount: number): TimelineIndex {
  const scenes = Array.from({ length: sceneCount }, (_, index) => ({
    index,
    id: `s${index + 1}`,
    title: `Title ==${index + 1}==`,
    startFrame: index * 300,
    endFrame: index * 300 + 300,
    start: index * 10,
    end: index * 10 + 10,
    sourceFile: `scenes/s${index + 1}.tsx`,
    props: { heading: `Heading ${index + 1}` },
    captions: [],
    sentences: [0, 1, 2].map(line => ({
      id: `s${index + 1}-${line + 1}`,
      text: `Line ${line + 1} of scene ${index + 1}.`,
      start: index * 10 + line * 3 + 0.5,
      end: index * 10 + line * 3 + 3,
    })),
  }))
  const end = sceneCount * 10
  // Three scenes end at 30 s, so their outro covers frames 900 to 960 and the film lasts 32 s.
  const outro = { startFrame: end * 30, endFrame: end * 30 + 60, start: end, end: end + 2, variant: "line" }
  return {
    version: 1,
    fps: 30,
    width: 1920,
    height: 1080,
    totalFrames: outro.endFrame,
    totalSeconds: outro.end,
    scenes,
    outro,
  }
}

/**
 * Without an `end` the note is a moment. `more` is spread last, so it overrides even the scope
 * derived here.
 */
export const noteAt = (id: string, start: number, end = start, more: Partial<Note> = {}): Note => ({
  id,
  t: start,
  start,
  end,
  scope: start === end ? "moment" : "range",
  note: `Note ${id}`,
  status: "open",
  ...more,
})
