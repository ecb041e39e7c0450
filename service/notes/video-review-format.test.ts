/*
 * Checks the way from an open notes file to a work's own notes and back, and the file names that
 * belong to it. The sample file mixes fields the program knows with foreign ones such as `votes`,
 * `shape` and `lang`. The first test reads it, writes it back over itself and then writes a
 * reduced note, to see that foreign fields survive while cleared ones go. The others cover the
 * matching of hints, the giving of ids and the telling apart of paths.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { isReviewArtifact } from "./video-review-artifacts.ts"
import { fromOpenReview, internalIds, mergeHints, toOpenReview } from "./video-review-format.ts"

const media = { uri: "film.mp4" }
const clip = { type: "hyperframes.clip", id: "logo", start: 0, duration: 2, track: null, file: "a.html", line: 3 }
const FILE = {
  spec: "video-review/0.2",
  media: { ...media, sha256: "abc", codec: "h264" },
  tool: "other",
  notes: [
    {
      id: "a",
      body: "标题太小",
      status: "done",
      kind: "text",
      votes: 2,
      target: {
        time: { start: 1.5, end: 3, timecode: "00:01" },
        region: { x: 0.25, y: 0.5, w: 0.125, h: 0.75, shape: "oval" },
        hints: [
          { type: "css", value: "h1" },
          { type: "sorvane.scene", sceneId: "moon", sentenceId: 2, offset: 0.5 },
          { type: "text", value: "潮汐", lang: "zh" },
          { type: "sorvane.prop", sceneId: "moon", propPath: "title" },
          { ...clip, composition: "main" },
        ],
      },
      reply: {
        message: " 放大了 ",
        by: { type: "agent" },
        focus: { time: 2, "x-sorvane": { sceneId: "moon", mine: 1 } },
      },
    },
    { id: "n1", body: "整体偏暗", status: "open" },
  ],
}

test("a file comes back from our notes with all that is not ours", () => {
  const review = fromOpenReview(JSON.stringify(FILE))
  // The first note becomes n2 because the second already holds n1. Its `render` falls back to the
  // digest of the media, and the clip loses the foreign `composition`.
  assert.deepEqual(review.notes[0], {
    ...{ id: "n2", render: "abc", t: 1.5, start: 1.5, end: 3, scope: "range", sceneId: "moon", sentenceId: 2 },
    ...{ offset: 0.5, rect: [0.25, 0.5, 0.125, 0.75], kind: "text", note: "标题太小", status: "done", hints: [clip] },
    ...{ agentReply: " 放大了 ", focus: { atSeconds: 2, sceneId: "moon" } },
    element: { text: "潮汐", sceneId: "moon", propPath: "title" },
  })
  const written = toOpenReview(review, { media }, FILE)
  // The extension is taken off before comparing, since writing adds it to notes that came without
  // one.
  const [timed, untimed] = written.notes.map(({ "x-sorvane": _, ...note }) => note)
  const fragment = "#t=1.5,3&xywh=percent:25,50,12.5,75"
  assert.deepEqual(timed, { ...FILE.notes[0], target: { ...FILE.notes[0].target, fragment } })
  // A note without a target stays without one; only the default kind is filled in.
  assert.deepEqual(untimed, { ...FILE.notes[1], kind: "other" })
  assert.deepEqual({ ...written, notes: [] }, { ...FILE, notes: [] })
  assert.deepEqual(fromOpenReview(written), review)

  const { element, focus, agentReply, ...rest } = review.notes[0]
  // Written over `written`, not FILE: only there does the extension hold the scene and element
  // that have now been cleared. The scene and prop hints go, while the text hint stays for its
  // foreign `lang`.
  const [bare] = toOpenReview({ version: 1, notes: [{ ...rest, sceneId: null }] }, { media }, written).notes
  assert.deepEqual(bare.target?.hints, [
    { type: "css", value: "h1" },
    { type: "text", lang: "zh" },
    { ...clip, composition: "main" },
  ])
  assert.deepEqual(bare.reply, { by: { type: "agent" }, focus: { "x-sorvane": { mine: 1 } } })
})

test("clips are matched one by one, and ids are given around those of our form", () => {
  const unknown = { type: clip.type, file: 3 }
  const old = [{ ...clip, mine: 1 }, { ...clip, line: 9 }, unknown]
  assert.deepEqual(mergeHints(old, [clip]), [unknown, old[0]])
  assert.deepEqual(mergeHints(old, []), old)
  // For "b" the count moves on to 2, finds n2 taken and gives n3.
  assert.deepEqual(internalIds([{ id: "a" }, { id: "n2" }, { id: "b" }]), ["n1", "n2", "n3"])
})

test("the files of the mirror are told from a project's sources", () => {
  const ours = [
    "video-review",
    "video-review/a.png",
    "x\\video-review.json",
    "video-review.json.123.ab12cd34.tmp",
    "video-review-state.json",
    "clip.mp4.review",
    "clip.mp4.review.json.9.aa.tmp",
  ]
  // Near misses: a plural, a prefix, a longer ending, capitals, and `.review` with no name before
  // it.
  const theirs = ["video-reviews", "my-video-review.json", "clip.reviewed", "Video-Review.json", "a/.review"]
  assert.deepEqual([...ours, ...theirs].filter(isReviewArtifact), ours)
})
