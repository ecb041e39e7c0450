// The edition that starts no agent tool: notes are copied.
import assert from "node:assert/strict"
import { test } from "node:test"
import { openTestPage } from "../../tools/test-page.ts"

/**
 * The batch looks up `window.copy` at each call, so a test can swap it later; at first it refuses.
 * Of the two notes only n1 is open, so n2 is never sent.
 */
const script = `
import { createAgentRunPanel } from "/agent-run.js"
import { createReviewBatch } from "/review-batch.js"
const notes = [{ id: "n1", status: "open", note: "One" }, { id: "n2", status: "queued", note: "Two" }]
const api = (url, options) => fetch(url, options).then(response => response.json())
const work = { api, jobId: () => "w", notes: () => notes, canRun: () => false }
window.said = []
window.copy = () => Promise.reject(new Error("refused"))
window.batch = createReviewBatch({
  ...work, copy: text => window.copy(text), onChange() {}, onReview: () => said.push("review"),
  message: text => said.push(text), manual: text => said.push("by hand: " + text),
})
window.addNote = () => notes.push({ id: "n3", status: "open", note: "Three" })
window.panel = createAgentRunPanel({ ...work, root: document.body, title: () => "<Tides>", connectionStatus: async () => true })
panel.update({ jobId: "w", status: "running" })`

test("exactly the notes that were copied are marked as handed over, and no run is offered", async t => {
  const { page, requests, close } = await openTestPage({
    script,
    html: '<div data-zr="agent-handoff-slot"></div><div data-zr="agent-run-slot"></div>',
    answers: { "POST /api/jobs/w/review-batch": { text: "brief", ids: ["n1"], review: { notes: [] } } },
  })
  t.after(close)
  await page.evaluate("batch.send()")
  // The new `copy` succeeds, and adds the open note n3 while the copying is under way. The second
  // send finds the first one busy and returns, and `panel.start()` posts nothing.
  await page.evaluate("copy = addNote, Promise.all([batch.send(), batch.send(), panel.start()])")
  assert.deepEqual(await page.evaluate("said"), ["by hand: brief", "review", "Copied. Paste it to your agent."])
  // A refused copy ends after one request. The successful one makes two, and the second still
  // names n1 alone, although n3 is open by then.
  assert.deepEqual(
    requests.map(({ body }) => body),
    [{ ids: ["n1"] }, { ids: ["n1"] }, { ids: ["n1"], queue: true, expectedText: "brief" }],
  )

  const buttons = () => page.locator("button").allTextContents()
  assert.deepEqual(await buttons(), ["Copy this", "Connect", "Connect", "Copy notes"])
  await page.evaluate("panel.refreshConnection()")
  // `connectionStatus` answers true, so the refresh takes one Connect button away.
  assert.deepEqual(await buttons(), ["Copy this", "Connect", "Copy notes"])
  // The title has to appear as text, with its angle brackets, and not as an element.
  await page.getByText("“<Tides>”").waitFor()
})
