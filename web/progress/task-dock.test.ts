/*
 * Plays short histories of one work through the dock's card logic and compares the cards after
 * each step. A shared memory links the calls, so each result depends on the ones before it, and
 * the time is passed in instead of being waited for. The markup and the making steps are checked
 * as plain strings and values, without a page.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { makingProgressState } from "./making-progress.ts"
import { cardHtml, taskCards, taskDockHtml } from "./task-dock.ts"

const MINUTE = 60_000
const compile = { id: "w", kind: "compile", running: true }

/**
 * Each `at` call is one answer of the service at the time `now`. The set and the maps are the same
 * objects in all calls of a test, which lets a card outlive its task.
 */
function watch() {
  const memory = { dismissed: new Set<string>(), watching: new Map(), finished: new Map() }
  const at = (now: number, work: object, tasks: any[] = [], agentRuns: any[] = []) =>
    taskCards({ jobs: [{ id: "w", title: "Rain.PDF", ...work }], tasks, agentRuns }, { ...memory, now })
  return { at, memory }
}

test("a task's card keeps its key from running to done to a failed check, and goes after half an hour", () => {
  const { at } = watch()
  const [running] = at(0, { status: "running", progress: 61.6 }, [compile])
  assert.deepEqual([running.title, running.state, running.progress], ["Rain", "running", 62])
  const [done] = at(MINUTE, { status: "compiled" })
  assert.deepEqual([done.key, done.state, done.action?.type], [running.key, "done", "view-changes"])
  const [failed] = at(2 * MINUTE, { status: "compiled", verification: { status: "failed" } })
  // The card changes its state but keeps the time of its end, so a late failure does not lengthen
  // its stay.
  assert.deepEqual([failed.key, failed.at, failed.retry?.type], [running.key, MINUTE, "compile"])
  // It ended at minute 1, so at minute 32 it is 31 minutes old, past the limit of 30.
  assert.deepEqual(at(32 * MINUTE, { status: "compiled" }), [])
})

test("a queue that lags gives one cancelled card, and a closed card stays closed until the next task", () => {
  const { at, memory } = watch()
  at(0, { status: "running" }, [compile])
  at(1, { status: "cancelled" }, [compile])
  // The second answer already made the cancelled card while the queue still named the task; this
  // third one must not add another.
  const cards = at(2, { status: "cancelled" }, [compile])
  assert.deepEqual(
    cards.map(({ state }) => state),
    ["cancelled"],
  )
  memory.dismissed.add(cards[0].key)
  assert.deepEqual(at(3, { status: "cancelled" }), [])
  // A waiting task is a new one, even though the record still says cancelled. Its key carries the
  // time 4, so the closed card's key does not match it.
  assert.equal(at(4, { status: "cancelled" }, [{ ...compile, running: false }])[0].state, "queued")
})

test("an agent's own compile belongs to the agent's card", () => {
  const { at } = watch()
  const run = { id: "r", jobId: "w", status: "running", provider: "claude-cli", scenes: [3] }
  const report = { frames: [{ file: "scene-01.jpg" }, { file: "scene-03.jpg" }] }
  // The compile is seen while the run is busy on the same work, so only the agent's card is left.
  // Its picture is that of scene 3, not the first frame.
  const cards = at(0, { status: "running", report }, [compile], [run])
  assert.deepEqual(
    cards.map(card => [card.key, card.thumbnail]),
    [["agent:r", "/jobs/w/frames/scene-03.jpg?v="]],
  )
  // Compile and run end in the same answer; the mark set before still keeps a compile card away.
  const after = at(1, { status: "compiled" }, [], [{ ...run, status: "done", finishedAt: new Date(1).toISOString() }])
  assert.deepEqual(
    after.map(({ key }) => key),
    ["agent:r"],
  )
})

test("cards show markup as text, and a folded dock only the first", () => {
  const { at } = watch()
  at(0, { status: "running" }, [compile])
  // The error has two lines and the first is longer than the limit, so this tries both the cut at
  // the line break and the one at 160 characters.
  const [card] = at(1, { status: "error", title: '"><script>', error: `<b>${"x".repeat(200)}\nsecond line` })
  assert.equal(card.detail?.length, 160)
  assert.doesNotMatch(cardHtml(card), /<script|<b>/)
  assert.equal(taskDockHtml([card, card, card], { expanded: false }).match(/<article/g)?.length, 1)
})

test("the making steps follow the record", () => {
  const phase = (stage: string) => ({ status: "running", progressEstimate: { stage, etaSeconds: 9 } })
  // The expected pair is the step and the seconds left. A queued status gives step 0 despite its
  // phase, while a running one goes by its phase even if the queue still lists it; writing has no
  // time to tell.
  const cases: [work: any, queued: boolean, shown: unknown][] = [
    [{ ...phase("render"), status: "queued" }, true, [0, 9]],
    [phase("storyboard"), true, [1, null]],
    [{ ...phase("extract"), descriptionRequest: {}, hasStoryboard: true }, true, [2, 9]],
    [{ status: "running", stageKey: "verifying" }, false, [3, null]],
    [{ ...phase("render"), hasVideo: true }, true, null],
    [{ status: "error" }, true, null],
  ]
  for (const [work, queued, shown] of cases) {
    const state = makingProgressState(work, { queued })
    assert.deepEqual(state && [state.current, state.etaSeconds], shown)
  }
})
