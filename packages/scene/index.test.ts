/*
 * Checks the scene runtime by calling it directly, without React or a browser: easing, narration
 * timing, assets, canvas handling, page primitives, random values and noise. The tests vary one
 * shared input by spreading it, and small fakes stand in for the canvas and the page's registry.
 * The p5 hook is covered only by the list of exported names.
 */
import assert from "node:assert/strict"
import { afterEach, test } from "node:test"
import type * as declared from "@quenlomir/scene"
import * as scene from "./index.ts"

// What authors see is what the module exports; the type checker holds the two together.
const runtime: Omit<typeof declared, never> = scene
const { useScene, timeline, ease, easeInOut } = runtime

const page = globalThis as any
// The runtime looks the registry up at each call, so removing it gives the next test a page
// without a host.
afterEach(() => {
  delete page.__quenlomir
})

/**
 * Sentence "a" has six characters without its space over 3 seconds, so each counts for half a
 * second. Only "b" has measured words; its comma, at position 1, belongs to none of them.
 */
const inputs: declared.SceneInput = {
  frame: 0,
  fps: 30,
  durationInFrames: 90,
  width: 1920,
  height: 1080,
  aspect: "landscape",
  seed: 7,
  theme: { background: "#101418", accent: "#c9f65a", text: "#ffffff", muted: "#8a93a0" },
  fonts: { text: "Noto Sans SC" },
  layout: {
    safeArea: { left: 60, top: 60, right: 1860, bottom: 1020 },
    captionBand: { left: 60, top: 900, right: 1860, bottom: 1020 },
    content: { left: 100, top: 80, right: 1820, bottom: 880 },
  },
  sentences: [
    { id: "a", text: "水 往低处流。", start: 2, end: 5 },
    { id: "b", text: "水，水！", start: 5, end: 6, words: [word("水", 5.1, 0), word("水", 5.6, 2)] },
  ],
  progress: () => 0,
  params: {},
  assets: {},
}

/**
 * Has to stay a function declaration: the input above calls it before this point, which hoisting
 * allows.
 */
function word(text: string, start: number, index: number) {
  return { text, start, end: start + 0.2, index }
}

test("exports the runtime's 21 names", () => {
  // The default sort puts capitals first, and the expected list is written in that order.
  assert.deepEqual(
    Object.keys(scene).sort(),
    (
      "Icon Media OrbitHalo ParticleGlyph ParticleText assets audioFeatures clamp drawFrame ease easeInOut lerp " +
      "noise2d noise3d particleGlyphs pulse seeded timeline useCanvas useP5 useScene"
    ).split(" "),
  )
})

test("eases and samples keyframes", () => {
  assert.deepEqual([-1, 0.5, 2].map(ease), [0, 0.875, 1])
  // By hand: 4 * 0.25 ** 3 is 0.0625, and 1 - 0.5 ** 3 / 2 is 0.9375.
  assert.deepEqual([0.25, 0.5, 0.75].map(easeInOut), [0.0625, 0.5, 0.9375])

  const q = [
    { frame: 0, value: 0 },
    { frame: 35, value: 1, ease: easeInOut },
    { frame: 60, value: 1 },
    { frame: 90, value: 0 },
  ]
  const at = (frame: number) => timeline(frame, { q }).q
  // Frames outside the keys hold the nearest end value. Frame 75 lies halfway from 60 to 90, so
  // the linear fall gives 0.5.
  assert.deepEqual([-5, 0, 17.5, 35, 50, 60, 75, 90, 200].map(at), [0, 0, 0.5, 1, 1, 1, 0.5, 0, 0])

  // Two keys at frame 35: frames have to rise strictly, and the error names the failing track.
  const twice = [q[1], { ...q[1], value: 2 }]
  assert.throws(() => timeline(0, { q, twice }), { message: "timeline: invalid keys for twice" })
  assert.throws(() => timeline(0, { none: [] }), { message: "timeline: invalid keys for none" })
  assert.throws(() => timeline(Number.NaN, { q }), { message: "timeline: frame must be finite" })
})

test("follows the narration", () => {
  const at = (frame: number) => useScene({ ...inputs, frame })
  // The sentence starts at second 2, which is frame 60. Frame 75 is half a second later, and
  // ease(0.5) is 0.875.
  assert.deepEqual(
    [60, 75, 90, -4].map(frame => at(frame).reveal(0)),
    [0, 0.875, 1, 0],
  )
  assert.equal(at(0).sentence(-3)?.id, "a")
  assert.equal(at(0).sentence(99)?.id, "b")
  assert.deepEqual(
    [80, 89, 90].map(frame => at(frame).fadeOut()),
    [1, 0.1, 0],
  )
  // 0.25 seconds are 7.5 frames, rounded to 8.
  assert.deepEqual([at(0).at(2.5), at(0).at(0.25)], [75, 8])
  assert.deepEqual(at(0).box, { ...inputs.layout.content, width: 1720, height: 800, centerX: 960, centerY: 480 })

  // For an empty list the index is clamped to -1, which finds no sentence; reveal then answers 0.
  const silent = useScene({ ...inputs, sentences: [] })
  assert.deepEqual([silent.sentence(0), silent.reveal(0), silent.cue("水")], [undefined, 0, undefined])
})

test("finds when a phrase is spoken", () => {
  // Frame 180 is second 6, late enough for the second "水", spoken at 5.1, to be fully revealed
  // after 0.45 seconds.
  const { cue, revealCue } = useScene({ ...inputs, frame: 180 })
  // Occurrences count on across sentences. "低处" sits at position 2 of 6 in "a", so its time is 2 +
  // 3 * 2 / 6 = 3; matches in "b" take the start of a measured word.
  const cases: [string, number, number | undefined][] = [
    ["低处", 0, 3],
    ["低 处\n流", 0, 3],
    ["水", 0, 2],
    ["水", 1, 5.1],
    ["水", 2, 5.6],
    ["，水", 0, 5.6], // the next word, when the match begins outside of any
    ["水", 3, undefined],
    ["火", 0, undefined],
    ["  ", 0, undefined],
  ]
  for (const [phrase, occurrence, second] of cases) assert.equal(cue(phrase, occurrence), second, phrase)
  assert.equal(revealCue("火"), 0)
  assert.equal(revealCue("水", { occurrence: 1, seconds: 0.45 }), 1)

  // The emoji counts as one character, so the first match is at position 1 of 5. Matches do not
  // overlap: the search goes on behind the first and finds position 3, then nothing.
  const echo = useScene({ ...inputs, sentences: [{ id: "e", text: "😀哈哈哈哈", start: 0, end: 5 }] })
  assert.deepEqual(
    [0, 1, 2].map(n => echo.cue("哈哈", n)),
    [1, 3, undefined],
  )
})

test("reads asset slots and song levels", () => {
  // A String object with fields has no src of its own, so its text becomes the src.
  const carrying = Object.assign(new String("/b.mp4"), { kind: "video", duration: 4 }) as any
  // The empty slot is dropped. "svg" must be followed by the end, "?" or "#", so "x.svgz" counts
  // as an image.
  const slots = { a: "x.SVG?v=2", b: carrying, c: "", d: "x.svgz", e: { src: "/e.png", fit: "cover" } as const }
  assert.deepEqual(scene.assets({ ...inputs, assets: slots }), {
    a: { src: "x.SVG?v=2", kind: "svg" },
    b: { src: "/b.mp4", kind: "video", duration: 4 },
    d: { src: "x.svgz", kind: "image" },
    e: { src: "/e.png", fit: "cover" },
  })

  const silence = { rms: 0, bands: [] }
  const loud = { rms: 0.5, bands: [1, 2, 3] }
  const song = { ...inputs, params: { audioFeatures: { fps: 30, frames: [loud] } } }
  // Only the first case hits the single stored frame. The others miss by a frame past the list, a
  // fractional frame, another frame rate and absent features.
  const heard = [song, { ...song, frame: 1 }, { ...song, frame: 0.5 }, { ...song, fps: 60 }, inputs].map(
    runtime.audioFeatures,
  )
  assert.deepEqual(heard, [loud, silence, silence, silence, silence])
})

test("leaves a canvas clean when drawing fails", () => {
  const calls: string[] = []
  const context = { save: () => calls.push("save"), restore: () => calls.push("restore") }
  const canvas = { width: 5, getContext: () => context } as any
  const fail = () => {
    throw new Error("mine")
  }
  // The drawing error comes through unchanged, and restore still runs after it.
  assert.throws(() => runtime.useCanvas(3, fail)(canvas), { message: "mine" })
  assert.deepEqual(calls, ["save", "restore"])
  assert.throws(() => runtime.drawFrame({ getContext: () => null } as any, 0, fail), /Canvas 2D unavailable/)
  // React passes null when the element goes away; the failing draw must not be called then.
  runtime.useCanvas(3, fail)(null)
})

test("hands primitives to the page", () => {
  const message = "CODE_PRIMITIVE_UNAVAILABLE: 宿主未提供 Icon（只能在 Sorvane 渲染页使用）"
  assert.throws(() => runtime.Icon({ name: "heart" }), { message })
  // Without a page this does nothing, while a primitive throws.
  runtime.pulse()
  page.__quenlomir = { primitives: { Icon: (props: unknown) => ["drawn", props] } }
  assert.deepEqual(runtime.Icon({ name: "heart" }), ["drawn", { name: "heart" }])
})

test("draws the published random and noise values", () => {
  const first = (seed: any) => {
    const next = runtime.seeded(seed)
    return [next(), next(), next()].map(value => value.toFixed(10))
  }
  const zero = ["0.2664292087", "0.0003297457", "0.2232720274"]
  // Numbers are floored and wrapped to 32 bits: 1.9 acts as 1, -1 as 4294967295, and NaN and
  // infinity as 0.
  const cases: [unknown, string[]][] = [
    [0, zero],
    [undefined, zero],
    [Number.NaN, zero],
    [Number.POSITIVE_INFINITY, zero],
    ["abc", ["0.5166419989", "0.6596221293", "0.0018796597"]],
    [1.9, first(1)],
    [-1, first(4294967295)],
    [2 ** 32 + 5, first(5)],
  ]
  for (const [seed, values] of cases) assert.deepEqual(first(seed), values, String(seed))
  // A text is hashed even when it looks like a number.
  assert.notDeepEqual(first("0"), zero)

  const plane = runtime.noise2d()
  const space = runtime.noise3d(0)
  const close = (value: number, wanted: number) => assert.ok(Math.abs(value - wanted) < 1e-9, `${value} ${wanted}`)
  close(plane(0, 0), 0)
  close(plane(0.5, 0.5), -0.6143130273)
  close(plane(1.25, -3.7), 0.7186298065)
  close(space(0, 0, 0), 0)
  close(space(0.1, 0.2, 0.3), -0.0537481627)

  const before = plane(-1.5, -200.25)
  // These 69 seeds exceed the table cache's limit, so the table for "0" is dropped and rebuilt.
  // The same value must come back, also for the text "0" in place of the default number.
  for (let seed = 1; seed < 70; seed++) runtime.noise2d(seed)
  assert.equal(runtime.noise2d("0")(-1.5, -200.25), before)
  assert.ok(Number.isFinite(before))

  const next = runtime.seeded(1)
  // Each point takes three numbers from the seeded generator, so every run samples the same 20,000
  // places between -25 and 25.
  const around = Array.from({ length: 20_000 }, () => space(next() * 50 - 25, next() * 50 - 25, next() * 50 - 25))
  const highest = Math.max(...around.map(Math.abs))
  // The lower limit would catch a scale factor that is too small, the upper one values that leave
  // the range.
  assert.ok(highest > 0.85 && highest < 1, `${highest}`)
})
