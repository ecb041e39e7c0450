/*
 * Checks that answers written into an open notes file are merged and announced. The first test
 * goes through the real job events with files on disk and has to wait for them. The other two
 * build the watch directly with a debounce of 10 ms and call `changed` and `reviewed` by hand,
 * which lets them fix the order in which the watch and other callers see a file.
 */
import assert from "node:assert/strict"
import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import type { JobEvent } from "../../contracts/work/job-event-types.ts"
import { jobsDir } from "../base/disk/paths.ts"
import { createJobEvents } from "../opening/job-events.ts"
import { applyAgentNotes } from "./agent-notes.ts"
import { edit, load, newWork, notesWorkspace, until, videoWork } from "./notes.fixture.ts"
import { addReviewNote, syncReviewSidecar } from "./review-notes.ts"
import { createReviewSidecarWatch } from "./review-sidecar-watch.ts"

const root = notesWorkspace()
const add = (id: string) => addReviewNote(id, { t: 1, note: "月亮再大一点" })
/**
 * Plays the agent: marks the first note as done and gives it a reply with a focus.
 */
const answer = (file: string, time: number) =>
  edit(file, ({ notes }) => Object.assign(notes[0], { status: "done", reply: { message: "改了", focus: { time } } }))

test("an answer in the file reaches the pages, also of works that got their file after the watch began", async t => {
  const works = [videoWork(join(root, "media/a.mp4")), newWork()]
  await add(works[0].id)
  const watcher = createJobEvents()
  t.after(watcher.close)
  const events: JobEvent[] = []
  watcher.subscribe(event => events.push(event))
  const focuses = (id: string) => events.flatMap(event => (event.type === "focus" && event.jobId === id ? event : []))

  for (const late of [false, true]) {
    // The second round swaps in works created after the subscription, and nothing registers them
    // by hand.
    if (late) works.splice(0, 2, videoWork(join(root, "media/b.mp4")), newWork())
    for (const { id, file, stored } of works) {
      await add(id)
      // Saved again until the watch is there: nothing tells when that is.
      await until(async () => {
        answer(file, 2)
        // Longer than the watch's default debounce of 250 ms; quicker saves could keep putting the
        // merge off.
        await delay(400)
        return focuses(id).length
      })
      await until(() => events.some(event => event.type === "notes-updated" && event.jobId === id))
      assert.equal(load(stored).notes[0].agentReply, "改了")
      // Exactly one event, although the file may have been saved several times: the same focus
      // again is no news.
      assert.deepEqual(
        focuses(id).map(({ atSeconds, noteIds, reviewReply }) => [atSeconds, noteIds, reviewReply]),
        [[2, ["n1"], true]],
      )
    }
  }
})

test("a focus is announced once, whoever merged it, and never one from before", async () => {
  const { id, file } = newWork()
  const idle = newWork()
  await add(id)
  // Stored before the watch exists, so it is seeded as known and 1 must not turn up in
  // `announced`.
  await applyAgentNotes(id, [{ id: "n1", focus: { atSeconds: 1 } }])
  const announced: unknown[] = []
  let merges = 0
  const watch = createReviewSidecarWatch({
    root: jobsDir(),
    debounceMs: 10,
    onFocus: (_, { atSeconds }) => announced.push(atSeconds),
    sync: jobId => syncReviewSidecar(jobId).finally(() => merges++),
  })
  await watch.ready
  assert.deepEqual([watch.files.get(id), watch.files.has(idle.id)], [file, false])
  await watch.reviewed(id)
  answer(file, 3)
  // Merged behind the watch's back: its own counter stays at 0, and `reviewed` has to find the new
  // focus in the stored notes.
  await syncReviewSidecar(id)
  await watch.reviewed(id)
  // Each call clears the timer of the one before, so three saves lead to a single merge.
  for (let saves = 0; saves < 3; saves++) watch.changed(file)
  await until(() => merges)
  // Steps for one work run in a queue, so once this one is through, the merge before it has made
  // its announcements as well.
  await watch.reviewed(id)
  await watch.close()
  assert.deepEqual([announced, merges], [[3], 1])
})

test("who saw a spoilt file before the watch did hears that it is well again", async t => {
  const { id, file } = newWork()
  await add(id)
  const told: string[] = []
  const watch = createReviewSidecarWatch({ root: jobsDir(), debounceMs: 10, onChanged: jobId => told.push(jobId) })
  t.after(watch.close)
  await watch.ready
  const sound = await readFile(file, "utf8")
  // Without its first comma the file is no longer valid JSON.
  await writeFile(file, sound.replace(",", ""))
  // The fault is noticed here, outside the watch, whose own memory of warnings stays empty. Only
  // the warning read just before its merge shows the watch that something has changed.
  await syncReviewSidecar(id)
  await writeFile(file, sound)
  watch.changed(file)
  await until(() => told.length)
  assert.deepEqual(told, [id])
})
