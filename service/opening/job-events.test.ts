import assert from "node:assert/strict"
import { EventEmitter } from "node:events"
import { mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import type { JobEvent } from "../../contracts/work/job-event-types.ts"
import { createJobEvents, type JobEventsOptions, sseMessage } from "./job-events.ts"

const temporary = mkdtempSync(join(tmpdir(), "job-events-"))
after(() => rmSync(temporary, { recursive: true, force: true }))

/** A watcher that hears of changes only when told. */
function createQuiet(options: JobEventsOptions = {}) {
  const calls: string[] = []
  const note = (name: string) => (value: string) => calls.push(`${name} ${value.split("/").at(-1)}`)
  const source = (name: string) => () => ({ register: note(name), close: () => calls.push(`${name} closed`) })
  let announce!: Parameters<NonNullable<JobEventsOptions["sidecars"]>>[0]
  // Closing this watch is always refused. Every test that closes or unsubscribes thereby shows
  // that a stuck watch holds up neither the others nor the caller.
  const folder = Object.assign(new EventEmitter(), { close: () => Promise.reject(new Error("stuck")) })
  const jobEvents = createJobEvents({
    root: join(temporary, "jobs"),
    debounceMs: 20,
    watch: () => folder,
    videoFiles: source("video"),
    externalSources: source("project"),
    sidecars(given) {
      announce = given
      return { ...source("notes")(), changed: note("notes changed"), reviewed: note("reviewed") }
    },
    ...options,
  })
  const events: JobEvent[] = []
  const change = (...paths: string[]) => {
    for (const path of paths) folder.emit("change", join(temporary, "jobs", path))
  }
  // The callbacks exist only once the first subscription has started the watches, so a function is
  // handed out instead of a value that would still be undefined.
  return { jobEvents, events, change, calls, announce: () => announce }
}

test("a burst of changes becomes one event for each work and kind", async () => {
  const { jobEvents, events, change, announce } = createQuiet()
  jobEvents.subscribe(event => events.push(event))
  // Timers are kept by kind and work. The two files of "a" share one timer, and so do its two
  // notes files and the announcement below, so six signals end as three events.
  change("a/job.json", "a/project.json", "b/job.json", "a/review.json", "a/review-batch-run.json")
  announce().onChanged("a")
  await delay(60)
  assert.deepEqual(events, [
    { type: "job-updated", jobId: "a", projectChanged: true },
    { type: "job-updated", jobId: "b" },
    { type: "notes-updated", jobId: "a" },
  ])
  // The mark for a changed project was used up by the event before, so this one comes without it.
  change("a/job.json")
  await delay(60)
  assert.deepEqual(events.slice(3), [{ type: "job-updated", jobId: "a" }])

  // None of these is a record of a work: one lies too high, one has an unwatched name, one lies
  // too deep, and the last two have ids that the pattern refuses. "constructor" would slip through
  // a lookup that also sees inherited properties.
  const others = ["job.json", "a/timeline.json", "a/scenes/job.json", "a.b/job.json", `${"x".repeat(101)}/job.json`]
  change(...others, "a/constructor", "../job.json")
  await delay(60)
  assert.equal(events.length, 4)
  await jobEvents.close()
})

test("the other watches hear of the works that changed", async () => {
  const { jobEvents, events, change, calls, announce } = createQuiet()
  const unsubscribe = jobEvents.subscribe(event => events.push(event))
  change("a/job.json", "a/review.json", "a/video-review.json")
  // These calls come at once, without the debounce. The open notes file goes to the notes watch
  // alone and schedules no event of its own.
  assert.deepEqual(calls, ["video a", "project a", "notes a", "reviewed a", "notes changed video-review.json"])
  const focus = { atSeconds: 3, noteIds: ["n1"], afterCompile: true }
  announce().onFocus("a", focus)
  const [{ at, ...event }] = events as { at: string }[]
  // The focus is sent straight away, and afterCompile is false although the watch said true.
  assert.deepEqual(event, { type: "focus", jobId: "a", ...focus, afterCompile: false, reviewReply: true })
  assert.ok(Date.parse(at) > 0)

  unsubscribe()
  // Calling it again does nothing, because the listener is already gone from the set.
  unsubscribe()
  assert.equal(jobEvents.watching, false)
  // The timers of the first changes must have been cleared by the stop. A new listener within the
  // debounce time would otherwise receive them, and the count would exceed 1.
  jobEvents.subscribe(event => events.push(event))
  await delay(60)
  assert.equal(events.length, 1)
  assert.deepEqual(calls.slice(5), ["notes closed", "video closed", "project closed"])
  await jobEvents.close()
})

test("a listener that fails costs the others nothing", async () => {
  const { jobEvents, events } = createQuiet()
  jobEvents.subscribe(() => {
    // Events go to a copy of the listeners, so one that joins during delivery waits for the next
    // event.
    jobEvents.subscribe(() => assert.fail("too late for this event"))
    throw new Error("broken page")
  })
  jobEvents.subscribe(event => events.push(event))
  const event: JobEvent = { type: "agent-run", jobId: "a", run: { status: "running" } }
  jobEvents.emit(event)
  assert.deepEqual(events, [event])
  assert.equal(sseMessage(event), `data: ${JSON.stringify(event)}\n\n`)
  await jobEvents.close()
})

test("real changes arrive, also in works that come, go and come again", async t => {
  const root = join(temporary, "real", "jobs")
  for (const id of ["old", "untouched"]) {
    mkdirSync(join(root, id), { recursive: true })
    writeFileSync(join(root, id, "job.json"), "{}")
  }
  const jobEvents = createJobEvents({ root, debounceMs: 20 })
  t.after(() => jobEvents.close())
  const heard: string[] = []
  jobEvents.subscribe(event => heard.push(`${event.type} ${event.jobId}`))
  let last = ""
  // Waits up to a minute (3000 turns of 20 ms) and then requires that nothing else was heard,
  // apart from repeats of the step before. The pause at the end lets late repeats arrive before
  // the list is emptied.
  const hear = async (expected: string) => {
    for (let turn = 0; turn < 3000 && !heard.includes(expected); turn++) await delay(20)
    // On a busy machine the step before is heard once more.
    assert.deepEqual([...new Set(heard.filter(event => event === expected || event !== last))], [expected])
    last = expected
    await delay(100)
    heard.length = 0
  }
  const write = (id: string, file: string, value: object) => {
    mkdirSync(join(root, id), { recursive: true })
    // Writes under another name and renames, so the watcher can't meet a half-written record.
    writeFileSync(join(root, id, `${file}.tmp`), JSON.stringify(value))
    renameSync(join(root, id, `${file}.tmp`), join(root, id, file))
  }
  // The watch takes a moment to begin, and longer on a busy machine.
  for (let turn = 0; turn < 100 && !heard.length; turn++) {
    write("old", "job.json", { turn })
    await delay(100)
  }
  await delay(500)
  await hear("job-updated old")
  for (let round = 0; round < 3; round++) {
    write("new", "review.json", { round })
    await hear("notes-updated new")
    // Deleting a record counts as a change too, hence the same event once more.
    rmSync(join(root, "new"), { recursive: true })
    await hear("notes-updated new")
  }
  write("old", "focus.json", { atSeconds: 2 })
  // Neither write may be heard: the timeline is not a watched file, and this focus has no time
  // stamp yet.
  write("old", "timeline.json", {})
  await delay(200)
  assert.deepEqual(heard, [])
  write("old", "focus.json", { atSeconds: 2, at: "2026-01-01T00:00:00.000Z" })
  await hear("focus old")

  // Somebody moves the whole workspace away and back.
  renameSync(root, `${root}-away`)
  // The watcher has to notice the loss before the folder returns, since that is what prepares it
  // to start a new watch.
  await delay(300)
  renameSync(`${root}-away`, root)
  await delay(500)
  // The new watch reports the files it finds as added, so those events are dropped before the real
  // check.
  heard.length = 0
  write("old", "job.json", { a: 2 })
  await hear("job-updated old")
})
