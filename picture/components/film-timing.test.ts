/*
 * Pins down the numbers that time a film: theme colours, transition progress and masks, shared
 * particles, clip motion, total length and sound addresses. Small literal objects go straight into
 * the picture's functions and the plain results are compared, so nothing is drawn. The tests share
 * no state and can run in any order. Ends of ranges and segments are exclusive, so the telling
 * cases sit on a last frame or just after it.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { VideoProject } from "../../contracts/film/project.ts"
import { audioSource, filmLength } from "../video.tsx"
import { particleTrackFor } from "./particle-track.ts"
import { rangeThemeAt, themeAt } from "./range-theme.ts"
import { normalSegmentAt, transitionProgress, wipeMask } from "./transition-film.tsx"
import { videoMotion } from "./user-video.tsx"

test("colours of a stretch hold inside it, and at the scene's ends beyond them", () => {
  const base = { background: "#000", accent: "#111", text: "#222", muted: "#333" }
  // At frame 12.7 both a and b apply: b replaces the accent, while a's background stays. At 13 b
  // is over and a's accent returns. Range d starts where it ends, so it covers no frame, not even
  // 40.
  const themeRanges = [
    { id: "a", from: 0, to: 30, theme: { background: "red", accent: "red" } },
    { id: "b", from: 10, to: 13, theme: { accent: "blue" } },
    { id: "c", from: 59, to: 60, theme: { text: "white" } },
    { id: "d", from: 40, to: 40, theme: { text: "never" } },
  ]
  const scene = { durationInFrames: 60, themeRanges }
  const cases: [number, object | null][] = [
    [-5, { background: "red", accent: "red" }],
    [12.7, { background: "red", accent: "blue" }],
    [13, { background: "red", accent: "red" }],
    [30, null],
    [40, null],
    [70, { text: "white" }],
  ]
  for (const [frame, colours] of cases) assert.deepEqual(rangeThemeAt(scene, frame), colours, `frame ${frame}`)
  // Strict equality on objects compares identity: with no range in force, the base theme itself
  // must come back, not a copy.
  assert.equal(themeAt(base, scene, 30), base)
  assert.deepEqual(themeAt(base, scene, 59), { ...base, text: "white" })
})

test("transitions run from their first frame to their last", () => {
  const progress = (durationInFrames: number, frame: number) =>
    transitionProgress(frame, { start: 100, durationInFrames })
  // Progress is measured over durationInFrames - 1, so frame 103 gives 3 / 9 and the last frame,
  // 109, reaches 1. For a single frame that would be 0 / 0, and the transition has to count as
  // complete.
  assert.deepEqual([progress(10, 100), progress(10, 103), progress(10, 109), progress(1, 100)], [0, 3 / 9, 1, 1])

  const stops = (...given: Parameters<typeof wipeMask>) => /to \w+|[\d.]+%/g[Symbol.match](wipeMask(...given))
  // The later stop is progress * (1 + softness) and the earlier one lies softness before it, both
  // kept within 0% and 100%. Here 0.5 * 1.2 gives 60% and 40%; 0.05 * 1.2 below gives 6%, with the
  // other stop held at 0%.
  assert.deepEqual(stops("left", 0.5, 0.2), ["to left", "40%", "60%"])
  assert.deepEqual(stops("up", 0.25, 0), ["to top", "25%", "25%"])
  assert.deepEqual(stops("down", 0.05, 0.2), ["to bottom", "0%", "6%"])
  assert.deepEqual([stops("right", 0, 1), stops("right", 1, 1)].flat().slice(1), [
    "0%",
    "0%",
    "to right",
    "100%",
    "100%",
  ])
})

test("particles keep the clock and seed of the scene that had them first", () => {
  const handoff = (outIndex: number, start: number, names: object) => ({
    kind: "handoff",
    outIndex,
    inIndex: outIndex + 1,
    start,
    end: start + 10,
    durationInFrames: 10,
    particleHandoff: names,
  })
  // Scene 1 hands its particles to scene 2 in frames 90 to 99, and scene 2 to scene 3 in 140 to
  // 149. Scenes 0 and 4 take no part, so they have no track.
  const film = {
    scenes: [{}, { code: { seed: 7 } }, { code: { seed: 8 } }, {}, {}],
    timeline: {
      segments: [0, 50, 100, 150, 200].map((start, index) => ({ index, start, end: start + 50 })),
      transitions: [handoff(1, 90, { from: "key", to: "lock" }), handoff(2, 140, { from: "lock", to: "coins" })],
    },
  } as unknown as VideoProject
  // Scene 1 starts at 50, so film frame 140 is 90 on its clock. Scene 2's own seed, 8, must not
  // appear.
  const shared = { frame: 90, seed: 7, hold: true, settled: true }
  assert.equal(particleTrackFor(film, 0, 10), undefined)
  assert.equal(particleTrackFor(film, 4, 210), undefined)
  assert.deepEqual(particleTrackFor(film, 2, 140), { ...shared, layer: "full" })
  const morph = { from: "lock", to: "coins" }
  assert.deepEqual(particleTrackFor(film, 2, 140, "particles"), {
    ...shared,
    layer: "particles",
    ...morph,
    progress: 0,
  })
  assert.equal(particleTrackFor(film, 2, 149, "particles")?.progress, 1)
  const last = { frame: 100, seed: 7, layer: "particles", hold: false, settled: true }
  assert.deepEqual(particleTrackFor(film, 3, 150, "particles"), last)
  assert.equal(normalSegmentAt(film.timeline!, 149)?.index, 2)
})

test("a clip arrives and leaves", () => {
  const at = (frame: number, enter: "cut" | "fade" | "pop" | "slide", exit = enter, durationInFrames = 60) =>
    videoMotion({ frame, fps: 30, durationInFrames, enter, exit, shift: 100 })
  const still = "translateX(0px) scale(1)"
  assert.deepEqual(at(0, "cut", "fade"), { opacity: 1, transform: still })
  assert.deepEqual(at(0, "slide"), { opacity: 0, transform: "translateX(100px) scale(1)" })
  // The arrival is over by frame 11 and the departure has not begun at 51, so the clip is at rest
  // on both.
  assert.deepEqual([at(11, "fade"), at(51, "fade")], Array(2).fill({ opacity: 1, transform: still }))
  assert.deepEqual(at(59, "cut", "pop"), { opacity: 0, transform: "translateX(0px) scale(0.92)" })
  assert.deepEqual(at(59, "slide"), { opacity: 0, transform: still }, "the arrival's motion wins")
  // The only frame of a one-frame clip is also its last, yet it must stay visible.
  assert.equal(at(0, "cut", "fade", 1).opacity, 1)
})

test("a film's length and the addresses of its sound", () => {
  const scenes = [{ durationInFrames: 60 }, { durationInFrames: 60 }]
  const length = (film: object) => filmLength({ scenes: [], ...film } as unknown as VideoProject)
  // An empty film still lasts one frame. Scenes and outro add up to 60 + 60 + 147 = 267, but a
  // timeline's own total of 100 overrides the sum of its scenes.
  assert.deepEqual(
    [
      length({}),
      length({ scenes, brandOutro: { durationInFrames: 147 } }),
      length({ scenes, timeline: { totalDurationInFrames: 100 } }),
    ],
    [1, 267, 100],
  )
  const fingerprint = `?zr_audio=${"a1".repeat(32)}`
  assert.ok(audioSource(`jobs/a/film.wav${fingerprint}`).endsWith(`/jobs/a/film.wav${fingerprint}`))
  assert.ok(!audioSource(`film.wav${fingerprint.toUpperCase()}`).includes("?"))
})
