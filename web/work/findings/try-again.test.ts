// What the status box says and offers when a description never became a storyboard.
import assert from "node:assert/strict"
import { test } from "node:test"
import { form, scratchWorkspace } from "../../../service/api/http/server.fixture.ts"
import { standInTools, until } from "../../../service/providers/llm/authors.fixture.ts"
import { getJob } from "../../../service/workspace/jobs/job-store.ts"
import { updateSettings } from "../../../service/workspace/settings/settings-store.ts"
import { openWorkbench } from "../../../tools/test-page.ts"

const tools = standInTools(scratchWorkspace())

test("a description whose tool was signed out is drafted by another try; a refused draft only by a repair", async t => {
  await updateSettings({ narration: false })
  const { page, origin, ask, close } = await openWorkbench()
  t.after(close)
  page.setDefaultTimeout(90_000)
  tools.reply({ stderr: "Not logged in", exit: 1 })
  const { id } = (await ask("POST /api/describe", form({ description: "Explain the tides", review: "off" }, []))).body
  await page.goto(`${origin}/?job=${id}`)
  await page.locator("#statusMessage").getByText("isn’t signed in").waitFor()

  tools.reply({ answer: "null" })
  await page.locator("#retryButton").click()
  for (const attempts of [2, 3]) {
    await page.locator("#repairDescriptionButton").click()
    await until(async () => (await getJob(id)).descriptionRepair?.attempts === attempts)
  }
  await page.reload()
  await page.locator("#statusMessage").getByText("didn’t pass its check").waitFor()
  assert.ok(await page.locator("#retryButton").isHidden())
  assert.match((await page.locator("#statusDetailsText").textContent()) ?? "", /^.+Check this field/)
  assert.equal(tools.calls().length, 3)
})
