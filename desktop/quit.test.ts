/*
 * Checks the quit controller against a fake queue whose oldest task at first refuses to be
 * cancelled, and then lets go.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { createQuitController } from "./quit.ts"

test("tasks are cancelled newest first; when one cannot be, the quit is given up", async () => {
  const queued = new Set(["first", "second", "third"])
  const steps: string[] = []
  let stubborn = "first"
  async function cancel(id: string) {
    if (id === stubborn) throw new Error("it stays")
    queued.delete(id)
    steps.push(id)
  }
  const controller = createQuitController({ queue: [], queued, cancel, subscribe: () => () => {} }, () =>
    steps.push("quit"),
  )
  await assert.rejects(controller.request(true), /it stays/)
  assert.equal(controller.draining, false)
  stubborn = ""
  // The second request finds the first one draining and returns, so `quit` is recorded once.
  await Promise.all([controller.request(true), controller.request(true)])
  assert.deepEqual(steps, ["third", "second", "first", "quit"])
})
