// Which way on the status box offers from a failure.
import assert from "node:assert/strict"
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { test } from "node:test"
import { boardOf, inProcessAgent, SMALL, writeCodeFolder } from "../../../service/agents/mcp/agent.fixture.ts"
import { form, scratchWorkspace } from "../../../service/api/http/server.fixture.ts"
import { standInTools, until } from "../../../service/providers/llm/authors.fixture.ts"
import { getJob, jobPath } from "../../../service/workspace/jobs/job-store.ts"
import { updateSettings } from "../../../service/workspace/settings/settings-store.ts"
import { openWorkbench } from "../../../tools/test-page.ts"

/**
 * Shared by the whole file; each reply has to be set before the action that makes the tool run.
 */
const tools = standInTools(scratchWorkspace())

// Walks one description through both kinds of failure. Signed out, it offers retryButton; once the
// draft itself is refused, repairDescriptionButton is the way on and retryButton has to be gone.
test("a description whose tool was signed out is drafted by another try; a refused draft only by a repair", async t => {
  await updateSettings({ narration: false })
  const { page, origin, ask, close } = await openWorkbench()
  t.after(close)
  page.setDefaultTimeout(90_000)
  tools.reply({ stderr: "Not logged in", exit: 1 })
  const { id } = (await ask("POST /api/describe", form({ description: "Explain the tides", review: "off" }, []))).body
  await page.goto(`${origin}/?job=${id}`)
  await page.locator("#statusMessage").getByText("isn’t signed in").waitFor()

  // "null" parses as JSON but holds no storyboard, so the tool now works and its draft is refused.
  tools.reply({ answer: "null" })
  await page.locator("#retryButton").click()
  // The repairs are awaited as attempts 2 and 3. Waiting for the stored count keeps the second
  // click from landing in the first round.
  for (const attempts of [2, 3]) {
    await page.locator("#repairDescriptionButton").click()
    await until(async () => (await getJob(id)).descriptionRepair?.attempts === attempts)
  }
  // After a reload the box is drawn from the stored record alone, not from what the page
  // remembered.
  await page.reload()
  await page.locator("#statusMessage").getByText("didn’t pass its check").waitFor()
  // isHidden answers at once without waiting, so the message has to be awaited first.
  assert.ok(await page.locator("#retryButton").isHidden())
  // The dot doesn't match a line break, so something must stand before "Check this field" on the
  // very first line.
  assert.match((await page.locator("#statusDetailsText").textContent()) ?? "", /^.+Check this field/)
  assert.equal(tools.calls().length, 3)
})

test("a film that has to change first is made from its files while it has no editor, and in the editor from then on", async t => {
  const agent = await inProcessAgent()
  const { page, origin, close } = await openWorkbench()
  t.after(() => Promise.all([agent.close(), close()]))
  page.setDefaultTimeout(90_000)
  // Two scenes of 6 s make 12 s, over the limit of 10; the board written later has two of 1 s and
  // fits.
  const settings = { ...SMALL, narration: false, maxDurationSeconds: 10 }
  const long = boardOf(["tide", "moon"], 6)
  const codeDir = await writeCodeFolder("long", { "storyboard.json": long, "settings.json": settings })
  const { jobId } = await agent.call("make_video", { codeDir, compileOnly: true })
  // Writes straight into the job's folder, as a change made outside the page would.
  const write = (board: object) => writeFile(join(jobPath(jobId), "storyboard.json"), JSON.stringify(board))
  const tooLong = page.locator("#statusMessage").getByText("may last 10 s")

  await page.goto(`${origin}/?job=${jobId}`)
  await tooLong.waitFor()
  await write(boardOf(["tide", "moon"], 1))
  // This label appears only when the failure asks for a change and the work has a storyboard, so
  // finding it also checks which kind of try is offered.
  await page.locator("#retryButton").getByText("changed files").click()
  await page.locator('[data-zr="scene-block"]').first().waitFor()

  // The first film must be through its check before the long board goes back in, so that the
  // second failure meets a work that already has its project.
  await until(async () => (await getJob(jobId)).verification?.status === "passed")
  await write(long)
  await agent.call("make_video", { jobId, compileOnly: true })
  // The same message as before, but now the work has an editor, so the box offers no try of its
  // own.
  await tooLong.waitFor()
  assert.ok(await page.locator("#retryButton").isHidden())
})
