/*
 * Drives the real workbench page in a browser, with a scratch workspace behind it. The tests share
 * one page and run in order, so each one that intercepts requests removes its routes before the
 * next begins. Most checks are waits: `shown` passes as soon as the text is visible and fails when
 * the locator's time runs out.
 */
import assert from "node:assert/strict"
import { after, test } from "node:test"
import { scratchWorkspace, writeWork } from "../service/api/http/server.fixture.ts"
import { openWorkbench } from "../tools/test-page.ts"

scratchWorkspace()
const { page, origin, ask, problems, close } = await openWorkbench()
after(close)

const shown = (selector: string, text: string | RegExp) => page.locator(selector).filter({ hasText: text }).waitFor()
/**
 * Found as literal text in the list and the heading, this title proves that it was escaped. Taken
 * as markup, it would become an image and leave no text to match.
 */
const TITLE = '<img src=x onerror="alert(1)">'

test("an empty workbench says how to begin; a work that appears is listed as text and opens by keyboard", async () => {
  await shown("#heroTitle", "What is your video about?")
  await shown("#jobListEmpty", "will appear here")
  // Written while the page is already open, so the list has to take up the work without a reload.
  writeWork("w1", { "source.txt": "" }, { title: TITLE, status: "error", stageKey: "failed" })
  await shown("#jobList .job-title", TITLE)
  await page.locator("#jobList .job-item").press("Enter")
  await shown("#projectTitle", TITLE)
  assert.equal(await page.evaluate(() => document.activeElement?.id), "statusBox")
  assert.equal(page.url(), `${origin}/?job=w1`)
  assert.deepEqual(problems, [])
})

test("a lost service is said until it answers again", async () => {
  await page.route("**/api/state*", route => route.abort())
  await shown("#serviceStatus", "isn’t answering")
  // Nothing else is done here: the page has to notice by itself that the service answers again.
  await page.unrouteAll()
  await page.locator("#serviceStatus").waitFor({ state: "hidden" })
})

test("an overdue draft asks, and its stop names the attempt", async () => {
  // The start and the warning lie at the very beginning of the epoch, so the warning is long
  // overdue. The deadline is 600,000 ms, ten minutes, ahead, which leaves the countdown something
  // to show.
  const storyboardWait = { attemptId: "a1", startedAt: 0, warningAt: 1, deadlineAt: Date.now() + 600_000 }
  const { body: state } = await ask("GET /api/state")
  const jobs = [{ id: "slow", title: "Slow", status: "running", storyboardWait }]
  // Only the jobs are replaced; the rest is the service's own state, so the page gets complete
  // data.
  await page.route("**/api/state*", route => route.fulfill({ json: { ...state, jobs } }))
  await shown("#storyboardWaitCountdown", /in \d+ seconds/)
  // The wait for the request is set up before the click; the other way round, a quick request
  // could be missed.
  const [stop] = await Promise.all([
    page.waitForRequest("**/slow/storyboard/stop"),
    page.click("#stopStoryboardButton"),
  ])
  assert.deepEqual(stop.postDataJSON(), { attemptId: "a1" })
  await page.locator("#toast").waitFor()
  // Lets running handlers finish first. The real state, which has no such job, then closes the
  // dialog.
  await page.unrouteAll({ behavior: "wait" })
  await page.locator("#storyboardWaitDialog").waitFor({ state: "hidden" })
})

test("an address that cannot be followed is told, posts nothing, and leads home", async () => {
  // Collects over all three addresses and is checked once at the end.
  const posted: string[] = []
  page.on("request", request => request.method() === "POST" && posted.push(request.url()))
  const reasons = {
    "job=gone": "doesn’t exist",
    "path=/a&path=/b": "names a parameter twice",
    "sample=S107&language=fr": "Check what you entered",
  }
  for (const [address, reason] of Object.entries(reasons)) {
    await page.goto(`${origin}/?${address}`)
    await shown("#toast", reason)
    await page.locator("#createView").waitFor()
  }
  assert.deepEqual(posted, [])
})

test("a refusal of the edition, plurals and the chosen language follow the reader", async () => {
  await page.goto(origin)
  // Passed as a string, so the imports are resolved by the page and not by the test's own module
  // loader. Of the counts 1 and 0, English gives only 1 the singular.
  const texts = await page.evaluate(`(async () => {
    const [{ t, sourceTexts }, { localizedError }] = await Promise.all([import("/i18n.js"), import("/error-text.js")])
    const { channel_pdfImport_reason: reason, channel_pdfImport_hint: hint } = sourceTexts.catalog
    const refusal = localizedError({ code: "CHANNEL_UNSUPPORTED", error: reason + " " + hint, hint })
    return [refusal.split(".")[0], ...[1, 0].map(count => t("status.runtimeErrors", { count }))]
  })()`)
  assert.deepEqual(texts, ["The store edition can’t import PDF files", "1 error in a scene", "0 errors in scenes"])
  await page.click("#settingsButton")
  await page.selectOption("#uiLanguage", "zh-CN")
  await shown("#recentWorksTitle", "最近的作品")
  assert.equal(await page.getAttribute("html", "lang"), "zh-CN")
  // Asks the service too, since the page alone could show a language that was never saved.
  assert.equal((await ask("GET /api/state")).body.settings.uiLanguage, "zh-CN")

  // The page has been loaded again, and the settings are still open. On the way through the list nothing is chosen yet.
  await page.locator("#uiLanguage:focus").waitFor()
  const chosen: string[] = []
  page.on("request", request => request.url().endsWith("/api/settings") && chosen.push(request.postData() ?? ""))
  // Three keys may cause only one settings request: the arrows just move through the list, and
  // Enter chooses.
  for (const key of ["ArrowDown", "ArrowDown", "Enter"]) await page.keyboard.press(key)
  await page.locator("html:not([lang=zh-CN]) #uiLanguage:focus").waitFor()
  assert.equal(chosen.length, 1)
})
