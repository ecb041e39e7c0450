/*
 * Checks how sentences and words get their times, which timings are refused, and what ends up in
 * the record of a scene. The helpers build small scenes of 90 frames, which last 3 seconds at the
 * 30 frames per second used throughout, and each case overrides only the fields it is about. Cases
 * run through `sceneCodeSentences` or `buildSceneCodeProjection` on plain objects, so no project,
 * audio or compiled module is needed on disk.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { sentenceTimingMap } from "./definition-timing.ts"
import { buildSceneCodeProjection, sceneCodeSentences } from "./scene-projection.ts"

/**
 * Ids follow the order, from "s1"; the expected `anchorId` values below rely on that.
 */
const sentences = (...texts: string[]) => texts.map((text, i) => ({ id: `s${i + 1}`, text }))
const caption = (text: string, startFrame: number, endFrame: number, marks?: [number, number][]) => ({
  text,
  startFrame,
  endFrame,
  ...(marks && { marks }),
})
const scene = (more: object): any => ({ id: "a", durationInFrames: 90, audioSrc: "", captions: [], ...more })
const times = (more: object) => sceneCodeSentences(scene(more), 30).map(({ start, end }) => [start, end])
const words = (more: object) => sceneCodeSentences(scene(more), 30).map(found => found.words?.map(word => word.text))

test("sentences are timed by what was measured, as exactly as it was", () => {
  const two = { sentences: sentences("潮来。", "潮去。") }
  // One mark for each of the six characters, with a gap of two frames between neighbours, so
  // measured times can be told from interpolated ones: the first sentence ends at frame 29, not
  // 30.
  const marks = Array.from({ length: 6 }, (_, i): [number, number] => [i * 10 + 1, i * 10 + 9])
  for (const [more, expected] of [
    // Interpolated inside a caption.
    [
      { ...two, captions: [caption("潮来。潮去。", 0, 60)] },
      [
        [0, 1],
        [1, 2],
      ],
    ],
    [
      { ...two, captions: [caption("潮来。潮去。", 0, 60, marks)] },
      [
        [1 / 30, 29 / 30],
        [31 / 30, 59 / 30],
      ],
    ],
    // Lyrics have no captions on screen. The second line is cut at the scene's end.
    [
      { ...two, sentenceCaptions: [caption("潮来。", 3, 30), caption("潮去。", 45, 99)] },
      [
        [0.1, 1],
        [1.5, 3],
      ],
    ],
    [
      { sentences: sentences("潮水", "一二三 四五六"), durationInFrames: 120 },
      [
        [0, 1],
        [1, 4],
      ],
    ],
    [{ sentences: [], audioSrc: "a.wav" }, []],
  ] as const) {
    // Compared without tolerance, since sentence times are not rounded. In the case without
    // captions, 2 and 6 characters share 4 seconds, which puts the border at 2 / 8 * 4 = 1.
    assert.deepEqual(times(more), expected)
  }
  assert.deepEqual(words({ ...two, captions: [caption("潮来。潮去。", 0, 60, marks)] }), [
    ["潮", "来"],
    ["潮", "去"],
  ])
  // Five marks for six characters can't be assigned, so the caption counts as unmeasured and no
  // sentence gets words.
  assert.deepEqual(words({ ...two, captions: [caption("潮来。潮去。", 0, 60, marks.slice(1))] }), [
    undefined,
    undefined,
  ])
})

test("letters join into words, and a word knows its place", () => {
  const text = "Don't code场景, ok"
  // 14 characters without white space. The comma is one of them, which is why "ok" has index 12
  // and not 11.
  const count = text.replace(/\s/g, "").length
  const marks = Array.from({ length: count }, (_, i): [number, number] => [i, i + 1])
  const [sentence] = sceneCodeSentences(
    scene({ sentences: sentences(text), captions: [caption(text, 0, 30, marks)] }),
    30,
  )
  assert.deepEqual(
    sentence.words?.map(word => [word.text, word.index]),
    [
      ["Don't", 0],
      ["code", 5],
      ["场", 9],
      ["景", 10],
      ["ok", 12],
    ],
  )
  // Characters 5 to 8 make up the word: 5 / 30 rounds to 0.167, and the last mark ends at 9 / 30.
  assert.deepEqual(sentence.words?.[1], { text: "code", start: 0.167, end: 0.3, index: 5 })
})

test("a voice that does not say the sentences is an error with its detail in the message", () => {
  const two = sentences("潮来。", "潮去。")
  // In turn: captions with an extra character, audio without captions, an id that collides with
  // the "sceneEnd" anchor, a second caption that starts before the first has ended, and one that
  // starts only at the scene's end.
  for (const [more, code, anchorId] of [
    [{ sentences: two, captions: [caption("潮来。潮去了。", 0, 60)] }, "SENTENCE_TIMING_MISSING", ""],
    [{ sentences: two, audioSrc: "a.wav" }, "SENTENCE_TIMING_MISSING", ""],
    [
      { sentences: [two[0], { ...two[1], id: "sceneEnd" }], captions: [caption("潮来。潮去。", 0, 60)] },
      "SENTENCE_DUPLICATE",
      "sceneEnd",
    ],
    [
      { sentences: two, captions: [caption("潮来。潮", 0, 60), caption("去。", 50, 80)] },
      "SENTENCE_TIMING_MISSING",
      "s2",
    ],
    [
      { sentences: two, captions: [caption("潮来。", 0, 60), caption("潮去。", 90, 95)] },
      "SENTENCE_TIMING_MISSING",
      "s2",
    ],
  ] as const) {
    assert.throws(
      () => sceneCodeSentences(scene(more), 30),
      (error: any) => {
        assert.deepEqual([error.code, error.anchorId], [code, anchorId])
        // The message is the code, a colon, a space and then the first error as JSON, so the
        // detail survives where only the message is passed on.
        assert.deepEqual(JSON.parse(error.message.slice(`${code}: `.length)), error.errors[0])
        return true
      },
    )
  }
  // Without captions or audio the same id is accepted, and only the scene's own two anchors come
  // back.
  assert.deepEqual(sentenceTimingMap(scene({ sentences: [{ id: "sceneEnd", text: "潮" }] }), 30), {
    sceneStart: 0,
    sceneEnd: 3,
  })
})

test("the record holds everything that the module reads", () => {
  const theme = { background: "#000000", accent: "#111111", text: "#222222", muted: "#333333", extra: 1 }
  // `alt` must not show up in the record, nor the size of the audio, nor the asset "b", which
  // nothing in the scene refers to.
  const media = (src: string, more = {}) => ({ src, width: 4, height: 3, fit: "cover", alt: "", ...more })
  const project: any = {
    width: 1080,
    height: 1920,
    fps: 30,
    theme,
    sceneMedia: {
      "a#voice": media("v.mp3", { kind: "audio", durationSeconds: 2 }),
      a: media("p.SVG"),
      n: media("n.png"),
      b: media("b.png"),
    },
  }
  const reference = { module: "m", props: { list: [1] } }
  const compiled = { src: "jobs/j/code-dist/m-1.js", sha256: "1", sourceSha256: "2" }
  const record = buildSceneCodeProjection(
    scene({ diagram: { nodes: [{}, { media: "n" }] } }),
    project,
    compiled,
    reference,
  )
  assert.deepEqual(record.media, {
    scene: { src: "p.SVG", kind: "svg", width: 4, height: 3, fit: "cover" },
    "node-2": { src: "n.png", kind: "image", width: 4, height: 3, fit: "cover" },
    voice: { src: "v.mp3", kind: "audio", duration: 2, fit: "cover" },
  })
  assert.deepEqual(record.assets, { scene: "p.SVG", "node-2": "n.png", voice: "v.mp3" })
  assert.deepEqual([record.aspect, record.libraries, Object.keys(record.theme).length], ["portrait", [], 4])
  // The props are copied, so changing the record can't change the project.
  assert.notEqual(record.params.list, reference.props.list)
  assert.equal(
    "media" in buildSceneCodeProjection(scene({}), { ...project, sceneMedia: undefined }, compiled, reference),
    false,
  )
})
