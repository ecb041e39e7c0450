/*
 * Drives a work's notes from the first write to the hand-off, against real files in a temporary
 * workspace. Each test makes its own work, so its ids begin at n1 again, and the steps within a
 * test build on one another. Results are checked in the returned note, through `readReview`, or in
 * the stored JSON. The last two differ: `readReview` places notes in the film as it is now, while
 * the raw file shows what was written.
 */
import assert from "node:assert/strict"
import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { compiledFilm } from "../render/timeline/film-index.fixture.ts"
import { applyAgentNotes, queueReviewBatch, restoreNoteFields } from "./agent-notes.ts"
import { reviewTimeline } from "./note-picture.ts"
import { load, newWork, notesWorkspace, save } from "./notes.fixture.ts"
import { addReviewNote, noteSeconds, readReview, updateReviewNote } from "./review-notes.ts"
import { readReviewResponse } from "./review-response.ts"

// Called once at module level, because it sets the folders of the whole process.
notesWorkspace()

const note = "月亮再大一点"
/**
 * Compares just the fields in `wanted`: the rest are taken from `actual` itself and so match.
 */
const holds = (actual: object, wanted: object) => assert.deepEqual(actual, { ...actual, ...wanted })

test("a note is aligned to its frame and pinned to what is shown and said there", async () => {
  const { id, folder } = newWork()
  const index = await reviewTimeline(id)
  // The film has 250 frames at 30 fps. 1.74 s is frame 52.2, so frame 52, stored as 1.733; s1
  // ended at 1.5 and is still the last sentence heard. 8.333 lies in the outro, which starts at
  // 6.333, hence offset 2 and no scene.
  for (const [body, wanted] of [
    [{ t: 0.2 }, { id: "n1", sceneId: "moon", sentenceId: null, scope: "moment", kind: "other", status: "open" }],
    [{ t: 1.74 }, { t: 1.733, start: 1.733, end: 1.733, sentenceId: "s1", offset: 1.733 }],
    [
      { start: 2, end: 3, scope: "sentence", status: "queued" },
      { sentenceId: "s2", kind: "text", status: "queued" },
    ],
    // The first frame of a scene, whose second is rounded down into the scene before.
    [
      { start: 3.333, end: 4, sceneId: "moon" },
      { sceneId: "tide", offset: 0, scope: "range" },
    ],
    [
      { t: 8.333, sentenceId: 7 },
      { sceneId: null, sentenceId: 7, offset: 2 },
    ],
    [
      { t: 1, rect: [0.12345, 0.6, 0.0001, 0.6] },
      { rect: [0.123, 0.6, 0.001, 0.6], kind: "visual" },
    ],
  ]) {
    const added = await addReviewNote(id, { ...body, note })
    holds(added, wanted)
    // The way back from the pin to a second must land within a millisecond of the start.
    assert.ok(Math.abs(noteSeconds(index, added) - added.start) < 0.001)
    assert.match(added.render, /^compiled:[0-9a-f]{64}$/)
  }
  const { notes, openReview } = await readReviewResponse(id)
  assert.deepEqual([notes.length, openReview?.warnings], [6, []])
  // `mutate` swallows a failure to write the agent's sheet, so only a look at the file would show
  // one.
  assert.match(readFileSync(join(folder, "AGENTS.md"), "utf8"), /\| n6 .*月亮再大一点/)
})

// 250 / 30 is 8.3333…, just above the index's 8.333. `checkRange` therefore also allows
// `totalFrames / fps`.
test("a note may end with the film's last frame, whose time the index rounds down", async () => {
  const added = await addReviewNote(newWork().id, { note: "结尾太急", start: 7, end: 250 / 30 })
  assert.equal(added.end, 8.333)
})

test("what is refused leaves nothing behind", async () => {
  const { id, folder } = newWork()
  // Each body breaks one rule. `null` counts as an empty body and fails at the note's text, which
  // is checked before the time.
  for (const [body, message] of [
    [{ note }, "请提供批注所在的全片秒数（t）"],
    [{ note, t: -0.01 }, "请选择 0～8.333 秒之间的时刻（t）"],
    [{ note, start: "1" }, "start、end 须是有限的全片秒数"],
    [{ note, start: 2, end: 1 }, "批注范围须满足 0 ≤ start ≤ end ≤ 8.333 秒"],
    [{ note, t: 1, scope: "film" }, "scope 只能是 moment、sentence、scene、range"],
    [{ note, t: 1, rect: [0, 0, 0, 0.5] }, /^框选区域/],
    [{ note, t: 1, status: "done" }, "新批注的 status 只能是 open 或 queued"],
    [{ note, t: 1, element: { text: "月" } }, /element/],
    [{ note: " \n", t: 1 }, /note/],
    [null, /note/],
  ] as const) {
    await assert.rejects(addReviewNote(id, body), { message, status: 400 })
  }
  // The id is looked up inside `mutate`, and the throw comes before `persist`, so this leaves no
  // file either.
  await assert.rejects(updateReviewNote(id, "n1", { note }), { message: "没有这条批注：n1", status: 404 })
  await assert.rejects(addReviewNote(newWork({}, null).id, { note, t: 0 }), { status: 404 })
  assert.deepEqual(await readReview(id), { version: 1, notes: [] })
  assert.deepEqual(readdirSync(folder).sort(), ["job.json", "project.json"])
})

test("an edit changes what it names and nothing else", async () => {
  const { id } = newWork()
  const element = { text: "月亮", sceneId: "moon", propPath: "title" }
  const { render } = await addReviewNote(id, { start: 1, end: 2, note, rect: [0, 0, 1, 1], element })
  const change = (body: object) => updateReviewNote(id, "n1", body)
  // The end stays at 2 when only a start is given, so 3 would turn the range round.
  await assert.rejects(change({ start: 3 }), /批注范围/)
  await assert.rejects(change({ sceneId: "tide" }), /请提供要修改的/)
  holds(await change({ start: 1.5 }), { end: 2, scope: "range", element })
  const moved = await change({ t: 4, rect: null, element: null })
  // A lone `t` collapses the range to a moment. `kind` stays "visual" although rect and element
  // are gone, since it is derived only when a note is added, and `render` still names the picture
  // the note was written on.
  holds(moved, { end: 4, scope: "moment", sceneId: "tide", rect: null, kind: "visual", render })
  assert.ok(!("element" in moved) && !("hints" in moved))

  await applyAgentNotes(id, [{ id: "n1", status: "done", agentReply: "改了", focus: { atSeconds: 4 } }], {
    beforeRef: "r",
  })
  // Agents may not go from done to wontfix, but the user may, and the reply survives because the
  // note is still settled.
  holds(await change({ status: "wontfix" }), { status: "wontfix", agentReply: "改了", beforeRef: "r" })
  // Reopening drops the reply, focus, return point and time of handling, which leaves the note as
  // it was before the agent came.
  assert.deepEqual(await change({ status: "open" }), moved)
  assert.deepEqual((await readReview(id)).notes, [moved])
})

test("a note keeps to its scene when the film becomes shorter, and can still be finished", async () => {
  const { id, folder } = newWork()
  const range = { start: 2, end: 3, scope: "range" }
  await addReviewNote(id, { ...range, note })
  const late = await addReviewNote(id, { start: 7, end: 8, scope: "range", note })
  await addReviewNote(id, { t: 4, note })
  // "moon" shrinks from 100 frames to 75 and now ends at 2.5 s, which cuts the first note's end
  // from 3 to 2.5.
  save(join(folder, "project.json"), compiledFilm([{ id: "moon", durationInFrames: 75 }, { id: "tide" }]))
  const [first] = (await readReview(id)).notes
  holds(first, { start: 2, end: 2.5 })
  const { start, end, scope } = late
  // Times sent back unchanged are not checked against the new film, so the status can still be
  // set. A changed end is checked.
  holds(await updateReviewNote(id, "n2", { start, end, scope, status: "done" }), { start, end, status: "done" })
  await assert.rejects(updateReviewNote(id, "n2", { start, end: 9 }), /批注范围/)

  // Its scene begins earlier now: an agent is told so, and the user may put it back to the old second.
  const [told] = await applyAgentNotes(id, [{ id: "n3", status: "working" }])
  // The note lay 0.667 s into "tide", which began at 3.333 and now begins at 2.5: 2.5 + 0.667 =
  // 3.167.
  holds(told, { start: 3.167, end: 3.167, status: "working" })
  // Compared with the placed 3.167, 4 counts as a move, so the note is pinned anew.
  await updateReviewNote(id, "n3", { start: 4, end: 4 })
  holds((await readReview(id)).notes[2], { start: 4, end: 4 })
})

test("a damaged store is named and never written over", async () => {
  const { id, stored } = newWork()
  const first = await addReviewNote(id, { t: 1, note })
  // Three depths of damage: broken JSON, one note whose end precedes its start (counted from 1 in
  // the message), and a wrong outer shape.
  for (const [content, message] of [
    ['{"version": 1, "notes": [', /^review.json 不是有效 JSON/],
    [JSON.stringify({ version: 1, notes: [first, { ...first, end: 0 }] }), /第 2 条批注的 end 不合约定/],
    ["[]", /需要 \{version: 1/],
  ] as const) {
    save(stored, content)
    await assert.rejects(readReview(id), { message, status: 422 })
    await assert.rejects(addReviewNote(id, { t: 1, note }), { status: 422 })
    assert.equal(readFileSync(stored, "utf8"), content)
  }
})

test("an agent's updates are stored all or not at all, and can be taken back", async () => {
  const { id, stored } = newWork()
  for (const t of [1, 2]) await addReviewNote(id, { t, note })
  const claim = { id: "n1", status: "working" } as const
  // The claim on n1 is valid by itself, yet must not be stored when its neighbour is refused.
  await assert.rejects(applyAgentNotes(id, [claim, { id: "n2", status: "wontfix" }]), /写明原因/)
  await assert.rejects(applyAgentNotes(id, [claim, { id: "n9" }]), { status: 404 })
  assert.equal(load(stored).notes[0].status, "open")

  await applyAgentNotes(id, [claim], { beforeRef: "first" })
  const [done] = await applyAgentNotes(id, [{ id: "n1", status: "done", agentReply: " 放大了 " }], {
    beforeRef: "second",
  })
  // The return point of the first claim outlives the later update's "second".
  holds(done, { agentReply: "放大了", beforeRef: "first" })
  await assert.rejects(applyAgentNotes(id, [claim]), { status: 409 })

  const edited = await updateReviewNote(id, "n1", { note: "太阳" })
  // `plain` holds the user's new text without the traces of the agent's round.
  const { agentReply, beforeRef, handledAt, ...plain } = edited
  const snapshots = [{ id: "n1", status: "queued", agentReply: "早先" } as const, { id: "n7", status: "open" } as const]
  // n7 does not exist: it is passed over and left out of the answer, not refused.
  assert.deepEqual(await restoreNoteFields(id, snapshots), ["n1"])
  // Hand-off fields that the snapshot lacks are removed, while the text edited since then stays.
  assert.deepEqual(load(stored).notes[0], { ...plain, status: "queued", agentReply: "早先" })
  const undoneAt = "2026-02-01T00:00:00.000Z"
  await restoreNoteFields(id, snapshots, { undoneAt })
  // With `undoneAt`, the same snapshot brings back the status but not the reply.
  assert.deepEqual((await readReview(id)).notes[0], { ...plain, status: "queued", undoneAt })
})

test("a batch is queued only as it was read", async () => {
  const { id, file } = newWork()
  const read = [await addReviewNote(id, { t: 1, note }), await addReviewNote(id, { t: 2, note })]
  await updateReviewNote(id, "n2", { note: "改口" })
  // n2 was reworded after `read` was taken, and that refuses n1 along with it.
  await assert.rejects(queueReviewBatch(id, ["n1", "n2"], "", read), { message: /^批注内容已变化/, status: 409 })
  await queueReviewBatch(id, ["n1"], " 先改这条 ", [read[0]])
  // n1 is already queued. The whole batch is refused, so n2 stays open below.
  await assert.rejects(queueReviewBatch(id, ["n2", "n1"], ""), { code: "REVIEW_BATCH_CHANGED" })
  assert.deepEqual(
    load(file).notes.map((each: any) => each.status),
    ["queued", "open"],
  )
  // Stored trimmed, and not replaced by the empty note of the refused batch.
  assert.equal(load(file)["x-sorvane"].batchNote, "先改这条")
})
