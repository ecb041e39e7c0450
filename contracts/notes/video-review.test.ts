/*
 * Holds openReviewSchema to its contract with one sample file that must pass and come back whole.
 * The tests for refusals go through issuesOf, which varies the sample and lists each issue as path
 * and message, so an empty list means that the file was accepted. The last test compares the
 * generated JSON Schema with the one kept under config.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import published from "../../config/video-review.schema.json"
import { openReviewSchema, videoReviewJsonSchema } from "./video-review.ts"

/**
 * Sits on the edges of what passes: equal start and end, a region at x 1 with full width, an empty
 * reply message, a clip hint whose file is a number.
 */
const review = {
  spec: "video-review/0.1",
  media: { uri: "out/intro.mp4", duration: 42.5, fps: 30, codec: "h264" },
  notes: [
    {
      id: "n1",
      body: "这里停太久，字还没看完就切走了",
      status: "done",
      created: "2026-03-01T09:30:00+08:00",
      target: {
        time: { start: 3, end: 3 },
        region: { x: 1, y: 0, w: 1, h: 0.5, unit: "ratio" },
        hints: [
          { type: "figma.node", node: "12:4" },
          { type: "hyperframes.clip", file: 3 },
        ],
      },
      reply: {
        message: "",
        at: "2026-03-01T02:00:00Z",
        changes: [{ path: "src/Intro.tsx", startLine: 4, endLine: 4 }],
      },
      "x-sorvane": { scope: "moment", pinned: true },
    },
  ],
  "x-other-tool": { session: 7 },
}
const [note] = review.notes

function issuesOf(changes: object, noteChanges: object = {}) {
  // `changes` is spread last, so `notes` given there replace the varied note altogether.
  const { error } = openReviewSchema.safeParse({ ...review, notes: [{ ...note, ...noteChanges }], ...changes })
  return (error?.issues ?? []).map(issue => `${issue.path.join(".")}: ${issue.message}`)
}

test("a file comes back with everything that other tools wrote into it", () => {
  assert.deepEqual(openReviewSchema.parse(review), review)
})

test("later minor versions are read, others refused", () => {
  // The minor number must begin with 1 to 9 and end the string, which rules out 0.0, 0.01 and
  // 0.1.2.
  const read = ["0.2", "0.10", "0.0", "0.01", "1.0", "0.1.2"].filter(
    version => !issuesOf({ spec: `video-review/${version}` }).length,
  )
  assert.deepEqual(read, ["0.2", "0.10"])
})

test("what a note may not be", () => {
  const cases: [changes: object, path: string][] = [
    [{ body: " \n" }, "notes.0.body"],
    [{ target: { region: { x: 0, y: 0, w: 0, h: 1 } } }, "notes.0.target.region.w"],
    [{ created: "2026-03-01" }, "notes.0.created"],
    [{ created: "2026-03-01T09:30:00" }, "notes.0.created"],
  ]
  for (const [changes, path] of cases)
    assert.deepEqual(
      issuesOf({}, changes).map(issue => issue.split(":")[0]),
      [path],
    )
  // Only the second holder of an id is named, not the first.
  assert.deepEqual(issuesOf({ notes: [note, note, { ...note, id: "n2" }] }), ["notes.1.id: id 在文件内必须唯一"])
  const target = { time: { start: 3, end: 2 } }
  // Change a has no startLine to compare with, so only b is refused.
  const reply = {
    changes: [
      { path: "a", endLine: 2 },
      { path: "b", startLine: 9, endLine: 2 },
    ],
  }
  assert.deepEqual(issuesOf({}, { target, reply }), [
    "notes.0.target.time.end: end 须大于或等于 start",
    "notes.0.reply.changes.1.endLine: endLine 须大于或等于 startLine",
  ])
})

test("the published schema is the current one", () => {
  assert.deepEqual(published, videoReviewJsonSchema(), "run: npm run review-schema")
})
