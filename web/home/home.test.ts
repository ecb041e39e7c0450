// The home view in the real browser, on a real server that starts with an empty workspace.
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { join } from "node:path"
import { after, test } from "node:test"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { draftedTides, standInTools, TIDES, until } from "../../service/providers/llm/authors.fixture.ts"
import { openWorkbench } from "../../tools/test-page.ts"

/**
 * One workspace serves all the tests, and they build on each other: the first creates the single
 * work that the third one counts. Their order matters.
 */
const root = scratchWorkspace()
const tools = standInTools(root)
/** What the page is told of the accounts; the stand-in tools only write. */
let providers: object[] = []
const { page, origin, ask, problems, close } = await openWorkbench({
  async prepare(page) {
    // A film has to pass through the server before its picture can be seen, so waits without a
    // limit of their own get 90 seconds.
    page.setDefaultTimeout(90_000)
    // Once there is a listener, Playwright leaves dialogs to it, and an unanswered one would stall
    // the page.
    page.on("dialog", question => question.accept())
    await page.context().grantPermissions(["clipboard-read", "clipboard-write"])
    // The handler reads the variable on each request, so a new list takes effect the next time the
    // page asks.
    await page.route("**/api/llm/providers", route => route.fulfill({ json: { current: "codex-cli", providers } }))
  },
})
after(close)

const shown = (selector: string, text: string | RegExp) => page.locator(selector).filter({ hasText: text }).waitFor()
/**
 * The film plays inside a frame, which selectors on the page itself do not reach.
 */
const picture = (text: string | RegExp) => page.frameLocator("#liveFrame").getByText(text).first().waitFor()
/**
 * The id comes from the page's address, so a work must already be open. The data comes from the
 * server, not from what the page shows.
 */
const openWork = async () => (await ask(`GET /api/jobs/${new URL(page.url()).searchParams.get("job")}`)).body
const markdown = (name: string) => ({ name, mimeType: "text/markdown", buffer: Buffer.from(TIDES) })

async function reloadWith(loggedIn: boolean | null): Promise<void> {
  // Set before the page loads, because the page must get the new list when it starts. A loggedIn
  // of null stands for a tool that doesn't tell.
  providers = [{ name: "codex-cli", installed: true, available: true, loggedIn }]
  await page.goto(origin)
}

test("without any model, a sentence and two clicks give a playing film of it", async () => {
  await page.fill("#newVideoText", "Our bakery opens on Saturday morning, come and taste the first loaf")
  await page.click("#newVideoSample")
  await shown("#zeroAuthoringTitle", "No AI is connected")
  // No button is named: the test relies on the dialog having put the focus on the control that
  // goes on.
  await page.keyboard.press("Enter")
  await picture(/Saturday/)
  await picture(/loaf/)
  assert.match((await openWork()).title, /^Our bakery opens/)
  assert.deepEqual(problems, [])
})

test("a brief for the user's own agent is copied, waits in the sidebar, and is deleted by keyboard", async () => {
  await page.click("#newButton")
  await page.fill("#newVideoText", "")
  await page.click("#newVideoExternalAgent")
  await shown("#briefStatus", "Write a sentence")
  // Typed without choosing a field: this works only because the refused submit put the focus back
  // into the text. The tags check that a title is shown as plain text and not as markup.
  await page.keyboard.type("<b>Tides</b> for children")
  await page.click("#newVideoExternalAgent")
  await shown("#briefList .job-title", "<b>Tides</b> for children")
  const [brief] = (await ask("GET /api/briefs")).body.briefs
  assert.match(await page.evaluate(() => navigator.clipboard.readText()), new RegExp(`briefs/${brief.id}`))
  await page.focus("[data-brief-id]")
  // The sequence follows the tab order from the card to the confirmation. Another focusable
  // control on that way would change where Enter lands.
  for (const key of ["Tab", "Enter", "Tab", "Tab", "Enter"]) await page.keyboard.press(key)
  await page.locator("#pendingBriefs").waitFor({ state: "hidden" })
  assert.deepEqual((await ask("GET /api/briefs")).body.briefs, [])
})

test("a tool that doesn't say whether it is signed in is shown in the dialog; closing that sends nothing", async () => {
  await reloadWith(null)
  await page.fill("#newVideoText", "Tides")
  await page.click("#briefCreate")
  await shown("#connectAiDialog", "ChatGPT")
  await page.keyboard.press("Escape")
  // The selector asks for both at once: the button can be used again and has the focus back.
  await page.locator("#briefCreate:enabled:focus").waitFor()
  // The one work is the film of the first test; neither the deleted brief nor the closed dialog
  // added another.
  assert.equal((await ask("GET /api/state")).body.jobs.length, 1)
})

test("with an account, one line becomes a film of the length and shape that it names", async () => {
  tools.reply({ answer: draftedTides() })
  await ask("POST /api/settings", { narration: false, review: "off" })
  await reloadWith(true)
  await shown("#briefCreate", "Start making")
  // The line begins by asking for a portrait picture and thirty seconds, from which 9:16 and 30
  // are expected below.
  await page.fill("#newVideoText", "竖屏三十秒：潮水一天涨落两次，是月亮拉着它走。")
  await page.click("#briefCreate")
  await picture("一天两次")
  const { settings } = await openWork()
  assert.deepEqual([settings.targetSeconds, settings.aspectPreset], [30, "9:16"])
})

test("a batch needs two documents, and each becomes a work with the form's choices", async () => {
  await page.click("#newButton")
  await page.click("#documentEntry > summary")
  await page.setInputFiles("#batchDocuments", [markdown("one.md")])
  assert.ok(await page.isDisabled("#submitBatch"))
  // This replaces the earlier selection, so both files are named again to make two.
  await page.setInputFiles("#batchDocuments", [markdown("one.md"), markdown("two.md")])
  await page.fill("#direction", "For children")
  await page.check("#storyboardOnly")
  await page.click("#submitBatch")
  await shown("#projectTitle", "潮汐从哪里来")
  const { originalName, settings } = await openWork()
  // The page opens the first work of the batch, hence one.md.
  assert.deepEqual([originalName, settings.direction], ["one.md", "For children"])
  assert.equal(await page.textContent("#batchStatus"), "2 videos are in the queue.")
})

test("pasted text that is refused stays in the form, and goes with its title once it is long enough", async () => {
  await page.click("#newButton")
  // The arrow key moves from the file tab to the text tab. With no text yet, the button must be
  // disabled there.
  await page.press("#fileMode", "ArrowRight")
  assert.ok(await page.isDisabled("#generateButton"))
  await page.fill("#sourceTitle", "Pasted tides")
  await page.fill("#sourceText", "Too short")
  // The wait starts together with the click, so a quick answer can't be missed.
  const [refusal] = await Promise.all([page.waitForResponse("**/api/jobs/text"), page.click("#generateButton")])
  assert.equal(refusal.status(), 400)
  // Only the text is replaced. The title is still in the form from the refused attempt, and the
  // last line looks for it in what the model was given.
  await page.fill("#sourceText", TIDES)
  await page.click("#generateButton")
  await page.locator("#projectView").waitFor()
  await until(async () => (await openWork()).status === "storyboard")
  assert.match(tools.calls().at(-1)?.input ?? "", /Pasted tides/)
})

test("the open menu makes a work of a video file", async () => {
  const video = join(root, "holiday.mp4")
  // Makes one second of test picture, which needs ffmpeg on the path of the machine.
  execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", "testsrc=s=320x180:d=1", "-pix_fmt", "yuv420p", video])
  await page.click("#newButton")
  await page.click("#homeOpenToggle")
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), page.click("#openVideoFile")])
  await chooser.setFiles(video)
  await shown("#projectTitle", "holiday")
  // Waits until the server has no task left, so that nothing is still running when the workbench
  // closes.
  await until(async () => (await ask("GET /api/state")).body.tasks.length === 0)
})
