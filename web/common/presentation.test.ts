/*
 * Checks which request a window follows, what it reports when that one is replaced, and when it
 * expires.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { setImmediate } from "node:timers/promises"
import { configurePresentationReporter, expectPresentation, pendingPresentation } from "./presentation.ts"

test("a window follows one request: a newer one supersedes it, a repeated or malformed one does not", async t => {
  const sent: string[] = []
  configurePresentationReporter((jobId, query) => {
    sent.push(`${jobId}?${query}`)
    throw new Error("a report that fails harms nobody")
  })
  t.after(() => configurePresentationReporter(undefined))
  expectPresentation({ jobId: "a", requestId: "first", seconds: 12.3456, now: 0 })
  expectPresentation({ jobId: "a", requestId: "first", seconds: 12.3456, now: 0 })
  assert.equal(expectPresentation({ jobId: "b", requestId: "../x" }), false)
  expectPresentation({ jobId: "b", requestId: "second", now: 0 })
  // Reports leave in a microtask, so `sent` is complete only after this turn.
  await setImmediate()
  // Only replacing `first` reports anything, with 12.3456 rounded to 12.346.
  assert.deepEqual(sent, ["a?level=received&state=superseded&requestId=first&target=12.346"])
  // The age limit is inclusive: 120000 ms still counts, one more does not.
  assert.equal(pendingPresentation("b", 120_000)?.requestId, "second")
  assert.equal(pendingPresentation("b", 120_001), null)
})
