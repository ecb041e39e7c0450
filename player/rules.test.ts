/*
 * Checks the player's rules without a browser: stretches and loops, the fallback for refused
 * sound, patches and overrides, picked boxes, sentence starts and notes. Most tests feed a row of
 * inputs to a single function and compare the results with one list, the refused inputs beside the
 * accepted ones. One small project and its parameter specs are shared, so nothing may change them;
 * the test of overrides checks this for the project.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { VideoProject } from "../contracts/film/project.ts"
import {
  applyLiveOverrides,
  type LiveParamSpecs,
  takeOverrides,
  validPropsPatch,
  validRangeThemes,
} from "./overrides.ts"
import { containContentBox, normalizedPickRect, sentenceStartSeconds, validPickRect } from "./pick.ts"
import { focusPlaybackRange, playWithSoundFallback, validLoopSelection } from "./playback.ts"
import { selectPlayerNote } from "./player-agent.ts"

/**
 * Shortens a range to a pair, [start, end), and lets null through for a refused one.
 */
const span = (range: { startFrame: number; endFrame: number } | null) => range && [range.startFrame, range.endFrame]

test("the changed stretch runs to its scene's end, for three to five seconds", () => {
  // Second 10 is frame 300. A scene that ends at 330 is too short, so the stretch runs on to 390;
  // an end at 420 is kept; one at 600 is cut to 450. Second 99 is held to the last frame, and a
  // second that is not a number gives no stretch.
  const stretch = (seconds: number, end: number) => span(focusPlaybackRange(seconds, 30, 900, [{ start: 0, end }]))
  assert.deepEqual(
    [stretch(10, 330), stretch(10, 420), stretch(10, 600), stretch(99, 900), stretch(Number.NaN, 900)],
    [[300, 390], [300, 420], [300, 450], [899, 900], null],
  )
})

test("a loop is whole frames within the film", () => {
  const loop = (start: unknown, end: unknown) => span(validLoopSelection({ start, end }, 30, 300))
  // 2.04 x 30 reaches frame 61 and leaves one frame, while 2.01 x 30 stays at 60 and leaves none.
  // 10.1 lies past the film's ten seconds.
  assert.deepEqual(
    [loop(2, 2.04), loop(2, 2.01), loop(9, 10.1), loop(-1, 2), loop("1", 2)],
    [[60, 61], null, null, null, null],
  )
})

test("refused sound mutes and plays; a probe that was overtaken does nothing", async () => {
  // Records the order of the calls. The given play belongs to the silent probe, not to the player,
  // whose own play is only noted.
  const callsWith = async (play: () => Promise<void>, isCurrent: boolean) => {
    const calls: string[] = []
    const call = (name: string) => () => void calls.push(name)
    await playWithSoundFallback(
      { mute: call("mute"), unmute: call("unmute"), play: call("play") },
      { createProbe: src => ({ src, play, pause() {} }), isCurrent: () => isCurrent, onMuted: call("told") },
    )
    return calls
  }
  // The film is muted before it plays, since a browser that refuses sound still allows muted
  // playback.
  assert.deepEqual(await callsWith(() => Promise.reject(Error("NotAllowedError")), true), ["mute", "told", "play"])
  assert.deepEqual(await callsWith(async () => {}, true), ["unmute", "play"])
  assert.deepEqual(await callsWith(async () => {}, false), [])
})

const theme = { background: "#000000", accent: "#FF0000", text: "#ffffff", muted: "#888888" }
/**
 * Only the fields these tests need, hence the cast. The second scene has no sentences in its code,
 * and its captions are out of order on purpose.
 */
const project = {
  fps: 30,
  timelineAudioSrc: "mix.wav",
  scenes: [
    {
      id: "a",
      durationInFrames: 60,
      audioSrc: "a.wav",
      themeRanges: [{ from: 0, to: 5, theme }],
      code: { params: { palette: "sea", card: { name: "潮", size: 2 } }, sentences: [{ start: 0.5 }, { start: 2 }] },
    },
    { id: "b", durationInFrames: 60, captions: [{ startFrame: 15 }, { startFrame: 0 }] },
  ],
} as unknown as VideoProject
/**
 * The last two entries of the first scene are traps: a path through a prototype, and a declaration
 * that is no object. The second scene declares nothing.
 */
const specs = {
  a: {
    "card.name": { type: "text" },
    count: { type: "number", max: 3 },
    tint: { type: "color" },
    rows: { type: "list", item: [{ key: "value", type: "number" }] },
    "__proto__.polluted": { type: "text" },
    remark: "has no control",
  },
  b: {},
} as unknown as LiveParamSpecs

test("a patch holds only declared parameters with values of their kind", () => {
  // A case without a second entry expects no patch at all. The count of 9 passes although its max
  // is 3, as limits are only advice, and the undeclared size is left out.
  const cases: [given: object, taken?: object][] = [
    [
      { "card.name": "月", count: 9 },
      { card: { name: "月" }, count: 9 },
    ],
    [
      { card: { name: "月", size: 5 }, title: "题" },
      { card: { name: "月" }, title: "题" },
    ],
    [{ rows: [{ value: 1 }, {}] }, { rows: [{ value: 1 }, {}] }],
    [{ rows: [{ value: "1" }], count: Number.NaN, "card.name": 3 }],
    [{ rows: [{ other: 1 }], tint: "#FF0000", remark: "x", "__proto__.polluted": "x" }],
  ]
  for (const [props, taken] of cases) assert.deepEqual(validPropsPatch({ sceneId: "a", props }, specs)?.props, taken)
  // Each object inherits a "constructor" and a title needs no declaration, so only the test for an
  // own key refuses this one.
  assert.equal(validPropsPatch({ sceneId: "constructor", props: { title: "x" } }, specs), undefined)
})

test("overrides gather, change a copy of the project, and leave it again", () => {
  const before = structuredClone(project)
  const shown = (...commands: object[]) => {
    // Folds the commands one after another, from no overrides at all, as the player would receive
    // them.
    const overrides = commands.reduce((taken, command) => takeOverrides(taken, { ...command }, project, specs), {})
    return applyLiveOverrides(project, overrides, { musicOnly: "music.wav" }, specs)
  }
  const patch = (props: object) => ({ propsPatch: { sceneId: "a", props } })
  // Two patches to one scene add up, and the card keeps its size of 2 beside the new name. The
  // empty range themes remove the scene's own ranges, and muting puts the music alone in place of
  // the mix and the scene's sound.
  const changed = shown({ theme, muted: 1, rangeThemes: {} }, patch({ "card.name": "月" }), patch({ count: 1 }))
  const [{ code, audioSrc, themeRanges }] = changed.scenes
  assert.deepEqual([code?.params, code?.theme], [{ card: { name: "月", size: 2 }, count: 1 }, theme])
  assert.deepEqual([changed.timelineAudioSrc, audioSrc, themeRanges], ["music.wav", undefined, undefined])
  assert.deepEqual(project, before)

  // The accent of three digits makes this theme invalid, which here takes the earlier one back.
  const undone = { theme: { ...theme, accent: "#F00" }, muted: false, rangeThemes: null, clearPropsPatches: true }
  // Compared by identity: with no override left, the project itself comes back and not a copy.
  assert.equal(shown({ theme, muted: true, rangeThemes: {} }, patch({ count: 1 }), undone), project)
})

test("range colours keep what is valid among the first sixty", () => {
  const range = { id: "x".repeat(50), from: 0, to: 10, theme: { accent: "#112233", text: "red" } }
  // Seventy entries, of which the first sixty are looked at. The first is empty, from 10 to 10,
  // and the second has no valid colour, which leaves 58.
  const listed = [{ ...range, from: 10 }, { ...range, theme: { text: "red" } }, ...Array(68).fill(range)]
  const ranges = validRangeThemes({ a: listed, b: [], stranger: [range] }, ["a", "b"])
  // Ids are cut to 40 characters and the invalid text colour is dropped while the accent stays. A
  // scene without ranges and an unknown one don't appear.
  assert.deepEqual(ranges, { a: Array(58).fill({ ...range, id: "x".repeat(40), theme: { accent: "#112233" } }) })
})

test("marks are shares of the picture, without its bars", () => {
  // The picture is 1000 x 562.5 in this square, with bars of 218.75 above and below.
  const content = containContentBox({ left: 0, top: 0, width: 1000, height: 1000 }, 1920, 1080)
  // The box is cut to the picture: 0 to 500 across, 218.75 to 500 down, and 281.25 / 562.5 is one
  // half. The next box ends at 200, wholly within the upper bar, and gives null.
  assert.deepEqual(normalizedPickRect({ left: -20, top: 100, width: 520, height: 400 }, content), [0, 0, 0.5, 0.5])
  assert.equal(normalizedPickRect({ left: 0, top: 0, width: 500, height: 200 }, content), null)
  // The second mark would reach 1.1 across, and the third has text for a number.
  assert.deepEqual(
    [
      [0.5, 0.5, 0.5, 0.5],
      [0.6, 0, 0.5, 1],
      [0, 0, "1", 1],
    ].map(validPickRect),
    [[0.5, 0.5, 0.5, 0.5], null, null],
  )
})

test("sentences start where the code says, else where the captions do", () => {
  // The second scene starts at second 2 and its captions at frames 0 and 15, which gives 2 and
  // 2.5. The 2 is also a sentence of the first scene and is listed once.
  assert.deepEqual(sentenceStartSeconds(project), [0.5, 2, 2.5])
})

test("a note is selected by its place or by a second within half a frame", () => {
  const notes = [{ id: "n1", t: 12, note: "" }]
  // Half a frame is about 0.0167 seconds: 0.01 away still selects the note and takes over its
  // second, 0.02 away selects none and keeps the asked one.
  assert.deepEqual(selectPlayerNote({ seconds: 12.01 }, notes, 30), { index: 0, id: "n1", seconds: 12 })
  assert.deepEqual(selectPlayerNote({ seconds: 12.02 }, notes, 30), { index: null, seconds: 12.02 })
  // Exactly one of index and seconds must be given, and an index has to be a number that points to
  // a note.
  for (const selection of [{ index: 0, seconds: 3 }, { index: 9 }, { index: -1 }, { index: "0" }, {}, null]) {
    assert.throws(() => selectPlayerNote(selection, notes, 30))
  }
})
