// The brief workspace as the desktop window has it, against answers from a table.
import assert from "node:assert/strict"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { after, test } from "node:test"
import { appDir } from "../../service/base/disk/paths.ts"
import { openTestPage } from "../../tools/test-page.ts"

/**
 * Runs in the page. What it assigns to window can be read by bare name, both in this script and in
 * later evaluate calls. Requests other than GET are recorded before they wait for window.slow, so
 * a test can see one that is still unanswered. Picked documents are numbered picked1, picked2 and
 * so on.
 */
const script = `
import { createNewVideo } from "/new-video.js"
let picks = 0
Object.assign(window, { sent: [], made: [], state: { canDraft: true, jobs: [], briefs: [] } })
window.workspace = createNewVideo({
  isDesktop: true,
  getState: () => state,
  getProviders: () => ({ providers: [{ name: "claude-cli", available: true, loggedIn: true }] }),
  async api(url, { method = "GET", body } = {}) {
    if (method === "GET") return state
    sent.push({ route: method + " " + url, body })
    await window.slow
    const id = url.endsWith("pick") ? "picked" + ++picks : "saved"
    return { brief: { id, title: id, source: { name: id + ".md", path: "/" + id } } }
  },
  async localGenerate(description) {
    if (window.refuses) throw new Error("Busy elsewhere")
    made.push(description)
  },
})`
/**
 * The app's own markup is loaded, so the ids used below must exist in these two files.
 */
const blocks = ["home/home-brief.html", "frame/sidebar.html"].map(name => readFile(join(appDir(), "web", name), "utf8"))
const html = `<main style="margin-left: 240px">${(await Promise.all(blocks)).join("")}</main>`
const { page, close } = await openTestPage({ script, html })
after(close)

/**
 * Sends the event directly, without Playwright's wait for a visible and enabled element, so a
 * button can be pressed in the middle of a submission.
 */
const press = (id: string) => page.dispatchEvent(`#${id}`, "click")
/**
 * Empties the array as it returns it, so each check sees only what came since the last one.
 */
const taken = (name: string) => page.evaluate<any[]>(`${name}.splice(0)`)

async function submit(text: string): Promise<void> {
  await page.fill("#newVideoText", text)
  await press("briefCreate")
  // The button being enabled again is taken as the end of the submission.
  await page.locator("#briefCreate:enabled").waitFor()
}

test("200 characters go straight to production; more are saved first, under a title of whole characters", async () => {
  // Each wave is one character but two UTF-16 units: the length is 400, yet the count is 200 and
  // stays within the limit.
  await submit("🌊".repeat(200))
  assert.deepEqual(await taken("sent"), [])
  await submit(`a${"🌊".repeat(200)}`)
  const [{ body }] = await taken("sent")
  // The text has 401 units. The first 200 hold the a, 99 whole waves and half of another, and that
  // half is removed.
  assert.deepEqual([body.destination, body.title], ["app", `a${"🌊".repeat(99)}`])
  assert.deepEqual(
    (await taken("made")).map(({ brief }) => brief?.id),
    [undefined, "saved"],
  )
  assert.equal(await page.evaluate("workspace.hasUnsubmittedChanges()"), false)
})

test("a text whose production was refused still counts as unsubmitted", async () => {
  await page.evaluate("window.refuses = true")
  // 249 characters after trimming, so the brief is saved first and only then does the production
  // fail.
  await submit("long ".repeat(50))
  await page.evaluate("window.refuses = false")
  assert.equal(await page.textContent("#briefStatus"), "Busy elsewhere")
  assert.equal(await page.evaluate("workspace.hasUnsubmittedChanges()"), true)
  // Throws away the recorded request of that brief, so the next test starts with an empty list.
  await taken("sent")
})

test("a picked document is deleted when it is replaced, but not while it is being submitted", async () => {
  // Leaves out the picking requests, so that only saving and deleting are compared.
  const routes = async () => (await taken("sent")).map(({ route }) => route).filter(route => !route.endsWith("pick"))
  await press("briefPick")
  await press("briefPick")
  assert.deepEqual(await routes(), ["DELETE /api/briefs/picked1"])
  // The void matters: evaluate waits for a promise it is given, and this one is resolved only
  // further down.
  await page.evaluate("void (window.slow = new Promise(resolve => { window.answer = resolve }))")
  await press("briefCreate")
  await press("briefRemoveFile")
  // The removal was asked for during the request, yet no DELETE has been sent. It follows once the
  // answer is there.
  assert.deepEqual(await routes(), ["POST /api/briefs"])
  await page.evaluate("answer()")
  await page.locator("#briefCreate:enabled").waitFor()
  assert.deepEqual(await routes(), ["DELETE /api/briefs/picked2"])
  assert.ok(await page.isHidden("#briefFileRow"))
})

test("the sidebar lists the briefs that wait, and a redrawn card keeps the keyboard", async () => {
  // Each key serves as the id of a job and of the brief linked to it. Four pending briefs are
  // added, one for each destination and one with none; JSON drops the undefined field, so that
  // brief arrives without it.
  const show = (jobs: Record<string, string>) => {
    const linked = Object.keys(jobs).map(id => ({ id, status: "linked", jobId: id }))
    const pending = ["app", "staging", "agent", undefined].map(destination => ({
      id: destination ?? "older",
      status: "pending",
      destination,
    }))
    const state = {
      briefs: [...linked, ...pending],
      jobs: Object.entries(jobs).map(([id, status]) => ({ id, status })),
    }
    // Returns the promise of update, so the list has been redrawn before the checks go on.
    return page.evaluate(`workspace.update(${JSON.stringify(state)})`)
  }
  await show({ a: "running", b: "error", c: "compiled" })
  assert.deepEqual(await page.locator(".brief-mark").allTextContents(), ["•", "!"])
  assert.equal(await page.locator("[data-brief-copy]").count(), 2)
  await press("briefShowMore")
  assert.equal(await page.locator("[data-brief-id]").count(), 4)
  await page.click('[data-brief-id="b"]', { button: "right" })
  await page.keyboard.press("Tab")
  await show({ a: "done", b: "error" })
  // Card b was drawn again by the second update, and the focus must still be on its copy button.
  assert.equal(await page.getAttribute(":focus", "data-brief-copy"), "b")
  // One fewer than before, because the job of a is now done.
  assert.equal(await page.locator("[data-brief-id]").count(), 3)
})
