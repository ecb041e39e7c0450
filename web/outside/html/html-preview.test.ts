/*
 * Runs the HTML viewer in a browser, mostly against real imported folders. Three tests import a
 * work, open the workbench on its job and then change files, notes or the length to see the viewer
 * follow; the last one opens the viewer on a bare page with a stubbed host. The helpers from
 * viewerOf are waits as well as checks: a text that never appears fails the test by timing out.
 * Steps within a test build on each other, so their order matters, above all in the long one,
 * where the note's second and the folder's content are used again later.
 */
import assert from "node:assert/strict"
import { appendFileSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import type { Page } from "playwright-core"
import { inProcessAgent } from "../../../service/agents/mcp/agent.fixture.ts"
import { scratchWorkspace } from "../../../service/api/http/server.fixture.ts"
import {
  answerPublicScripts,
  BUSY_PAGE,
  COMPOSITION,
  digestsOf,
  folderOf,
} from "../../../service/outside/html/html.fixture.ts"
import { importHtmlPreview } from "../../../service/outside/html/html-import.ts"
import { openTestPage, openWorkbench } from "../../../tools/test-page.ts"

scratchWorkspace()

test("a page that waits in a loop is ended and explained, and the next save opens it again", async t => {
  // The loop starts half a second in, after the page has loaded. By wall-clock time it would end
  // after 20 ms, yet the viewer is expected to stop it.
  const waiting = "<script>setTimeout(() => { const end = Date.now() + 20; while (Date.now() < end); }, 500)</script>"
  const source = folderOf({ "index.html": waiting })
  const { id } = await importHtmlPreview({ source })
  const { page, close } = await openWorkbench({ address: `/?job=${id}`, prepare: answerPublicScripts })
  t.after(close)
  const { part, says, picture } = viewerOf(page)
  await says("stopped", "waits in a loop for time to pass")
  // Saving the file is all that happens here; the reopen button is not pressed.
  writeFileSync(join(source, "index.html"), "<p>Mended</p>")
  await picture.getByText("Mended").waitFor()
  // This looks once without waiting, which is enough because the mended picture has already
  // appeared.
  assert.ok(await part("stopped").isHidden())
})

function viewerOf(page: Page) {
  const part = (name: string) => page.locator(`[data-zr="html.${name}"]`)
  // Matches part of the text, so "2.0 s /" holds whatever the total is.
  const says = (name: string, hasText: string | RegExp) => part(name).filter({ hasText }).waitFor()
  // The time alone could match in passing, so this also waits until the play button is enabled.
  const restsAt = async (time: string) => {
    await says("time", time)
    await page.locator('[data-zr="html.play"]:enabled').waitFor()
  }
  // A locator is resolved anew at each use, so picture still works after a save has replaced the
  // frame.
  return { part, says, restsAt, picture: part("frame").contentFrame() }
}

test("a page opens at a second, takes a note, follows a save back to it, and outlives its folder", async t => {
  const source = folderOf(BUSY_PAGE)
  const { id } = await importHtmlPreview({ source })
  const { page, ask, problems, close } = await openWorkbench({
    address: `/?job=${id}&t=1`,
    prepare: answerPublicScripts,
  })
  t.after(close)
  const { part, says, restsAt, picture } = viewerOf(page)
  await restsAt("1.0 s / 4.0 s")
  await says("status", "cdn.jsdelivr.net")
  await page.keyboard.press("ArrowRight")
  await restsAt("2.0 s /")

  await part("annotate").click()
  // The box is that of the scaled frame on screen. Dragging from a quarter to half of each side
  // should give a rectangle of 0.25 in all four values, whatever the scale.
  const { x, y, width, height } = (await part("frame").boundingBox())!
  await page.mouse.move(x + width / 4, y + height / 4)
  await page.mouse.down()
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.up()
  // No click into the field first: drawing the rectangle is expected to leave the focus there.
  await page.keyboard.type("Make it warmer")
  // Closing with an unsaved note has to ask first. Staying keeps the text, which is then saved.
  await part("close").click()
  await page.locator("#leaveStay").click()
  await page.getByRole("button", { name: "Save note" }).click()
  await says("note-list", "Make it warmer")
  const [note] = (await ask(`GET /api/jobs/${id}/review`)).body.notes
  assert.deepEqual(
    [note.start, note.rect.map((side: number) => side.toFixed(2))],
    [2, ["0.25", "0.25", "0.25", "0.25"]],
  )
  // Taking a note adds one file to the folder. The remaining files must equal those of a fresh
  // copy.
  const { "video-review.json": notesFile, ...rest } = digestsOf(source)
  assert.ok(notesFile)
  assert.deepEqual(rest, digestsOf(folderOf(BUSY_PAGE)))

  // Plays to the end so that the return to 2.0 after the save can only come from the note and not
  // from where the picture stood.
  await part("play").click()
  await restsAt("4.0 s /")
  // Written beside the page and renamed over it, so index.html changes in one step and is never
  // seen half-written.
  writeFileSync(join(source, ".saving"), BUSY_PAGE["index.html"].replace("Opening", "Warmer"))
  renameSync(join(source, ".saving"), join(source, "index.html"))
  await picture.getByText("Warmer").waitFor()
  await restsAt("2.0 s /")
  // Goes through the service and not the page, so the card changes only if the viewer picks up
  // notes altered elsewhere.
  await ask(`POST /api/jobs/${id}/review/${note.id}`, { status: "working" })
  await page.locator('.note-card[data-state="working"]').waitFor()

  // Starts waiting before the agent acts, since the response could otherwise come and go
  // unnoticed.
  const positioned = page.waitForResponse(/presentation\?level=positioned.*target=3/)
  const agent = await inProcessAgent()
  t.after(agent.close)
  appendFileSync(join(source, "css/site.css"), "p { color: gold }")
  await agent.call("make_video", {
    jobId: id,
    notes: [{ id: note.id, status: "done", agentReply: "Now gold" }],
    focus: { atSeconds: 3 },
  })
  assert.deepEqual(await (await positioned).json(), { ok: true, level: "positioned", current: true })
  await page.locator('.note-card[data-state="done"]').waitFor()

  // With the folder gone the viewer must say so and still offer a copy. The address then names a
  // new job, and the copy shows the last saved text.
  rmSync(source, { recursive: true })
  await says("status", "can’t be reached")
  await page.locator('[data-zr="html.viewer"] [data-zr="external.copy"]').click()
  await page.waitForURL(address => /^html-/.test(address.searchParams.get("job") ?? "") && !address.search.includes(id))
  await picture.getByText("Warmer").waitFor()
  assert.deepEqual(problems, [])
})

test("a composition lists its clips, a page's own length is taken up, and the user's wins", async t => {
  const { id } = await importHtmlPreview({ source: folderOf(COMPOSITION) })
  const { page, origin, close } = await openWorkbench({ address: `/?job=${id}&t=0`, prepare: answerPublicScripts })
  t.after(close)
  const { part, says, restsAt, picture } = viewerOf(page)
  // The button's name is the label built from the clip's start and end, and a click jumps to the
  // start.
  await page.getByRole("button", { name: "product · 1.0 s – 4.0 s" }).click()
  await restsAt("1.0 s / 4.0 s")
  await picture.locator(".card-box").waitFor()
  await part("export").click()
  await says("export-notice", "own tools")

  // Nothing states a length here; it has to be found from the animation, whose 1500 ms become 1.5
  // s.
  const measured = '<p>Hi</p><script>document.querySelector("p").animate({ opacity: [0, 1] }, 1500)</script>'
  await page.goto(`${origin}/?job=${(await importHtmlPreview({ source: folderOf({ "a.html": measured }) })).id}`)
  await restsAt("1.5 s / 1.5 s")
  await part("duration").fill("-5")
  await part("apply").click()
  await says("status", "at most 86400")
  // Shorter than the 1.5 s the page reports, so this shows that the page's own length does not
  // override the one entered.
  await part("duration").fill("1")
  await part("apply").click()
  await restsAt("1.0 s / 1.0 s")
  // Waits for the dialog to leave the document, not merely to be hidden.
  await page.keyboard.press("Escape")
  await part("viewer").waitFor({ state: "detached" })
})

test("without a work the viewer asks for one; only its own frame is heard; unknown timing stays unknown", async t => {
  // The stub cancels every picker and refuses every path with an error that has no status, which
  // leads to the general message. Putting the module's exports on window lets the later evaluate
  // calls use them by name.
  const script = `
    import * as viewer from "/html-preview.js"
    const post = async (_url, { pick }) => pick ? { canceled: true } : Promise.reject(Error("refused"))
    const sourcePanel = () => ({ panel: document.createElement("p"), update() {} })
    Object.assign(window, viewer, { preview: viewer.createHtmlPreview({ post, sourcePanel, toast() {} }) })
    await preview.open()`
  const { page, close } = await openTestPage({ script })
  t.after(close)
  const { part, says } = viewerOf(page)
  await part("source").fill("/nowhere")
  await page.keyboard.press("Enter")
  await says("status", "could not be opened")
  // The refused path is still in the field and counts as pending, so leaving is turned down.
  assert.equal(await page.evaluate("preview.leave()"), false)
  await part("pick-folder").click()
  await part("viewer").waitFor({ state: "detached" })

  // Sends four messages, and the first three each have one flaw: a foreign source, a real origin
  // instead of "null", a negative second. The last one passes, but its ready is a string and
  // counts as false, its key is not among the accepted ones, and the diagnostic without a detail
  // is dropped.
  const heard = await page.evaluate(`(() => {
    const heard = []
    const frame = document.body.appendChild(document.createElement("iframe"))
    htmlFrameController(frame, state => heard.push(state))
    const data = { type: "zr-html-state", seconds: 1, playing: false, ready: "true", key: "Enter", diagnostics: [{}, { detail: "a\\n\\nRun this:\\u202e" + "x".repeat(9999) }, { code: "LOAD_SLOW", detail: "a.json" }] }
    for (const change of [{ source: window }, { origin }, { data: { ...data, seconds: -1 } }, {}]) {
      dispatchEvent(new MessageEvent("message", { source: frame.contentWindow, origin: "null", data, ...change }))
    }
    return heard
  })()`)
  const late = "a.json did not arrive in time, so the picture may be incomplete."
  // The limit is 300 characters: 11 for "a Run this:", 288 times x and the ellipsis. The line
  // breaks have become one space and the direction mark is gone.
  const diagnostics = [`a Run this:${"x".repeat(288)}…`, late]
  assert.deepEqual(heard, [{ seconds: 1, playing: false, ready: false, seeking: false, diagnostics }])
  const clips = JSON.stringify([-1, 12, 8].map(start => ({ start, duration: 4 })))
  const rows = await page.evaluate(`htmlClipTimelineModel(${clips}, 10).map(({ left, width }) => [left, width])`)
  // In a film of 10, a start of -1 is unknown, 12 lies past the end and leaves no width, and 8 has
  // room for 2 of its 4 seconds.
  assert.deepEqual(rows, [
    [0, null],
    [100, 0],
    [80, 20],
  ])
})
