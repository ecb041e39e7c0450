// As a stranger's page would try it: it may send a browser to any address of the workbench, and see nothing of it.
import assert from "node:assert/strict"
import { once } from "node:events"
import { mkdirSync, realpathSync, symlinkSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { after, test } from "node:test"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { listJobs } from "../../service/workspace/jobs/job-store.ts"
import { openWorkbench } from "../../tools/test-page.ts"

/**
 * The dialog is expected to show resolved paths, so the scratch folder is resolved before any
 * expected text is built from it.
 */
const downloads = join(realpathSync(scratchWorkspace()), "Downloads")
const film = join(downloads, "anim.html")
mkdirSync(downloads)
writeFileSync(film, "<h1>Tide</h1>")
symlinkSync(downloads, join(downloads, "..", "link"))
/**
 * U+202E turns the direction of the text after it, so this HTML file would be displayed with a
 * name ending in .mp4.
 */
const disguised = join(downloads, "holiday\u202e4pm.html")
writeFileSync(disguised, "<h1>Tide</h1>")
/** The second half of a double click that began on another page. */
const clickAtOnce = `new MutationObserver((_, observer) => {
  const button = document.querySelector("#linkDialog[open] #linkOpen")
  if (!button) return
  observer.disconnect()
  button.click()
}).observe(document, { subtree: true, attributes: true, childList: true })`
/**
 * The script is there before the page's own code runs, so every question in these tests meets a
 * click the moment it opens. A disabled button ignores it.
 */
const { page, origin, close } = await openWorkbench({ prepare: opened => opened.addInitScript(clickAtOnce) })
const stranger = createServer((_, response) => response.setHeader("Content-Type", "text/html").end("<h1>Kittens</h1>"))
await once(stranger.listen(0, "127.0.0.1"), "listening")
after(async () => {
  await close()
  // Connections that the browser keeps open would otherwise hold the server, and with it the test
  // run.
  stranger.close().closeAllConnections()
})

const dialog = page.locator("#linkDialog")
const picture = page.getByText(`Following every save in ${film}`)

async function sendTo(query: string): Promise<void> {
  await page.goto(`http://localhost:${(stranger.address() as AddressInfo).port}/`)
  // The visited page itself sets the location, as a link would; a goto straight to the workbench
  // would not come from another site.
  await page.evaluate(`location = ${JSON.stringify(`${origin}/?${query}`)}`)
  await page.waitForURL(`${origin}/**`)
}

test("a page that is visited opens no file: the user is asked, and shown where the link leads", async () => {
  const file = encodeURIComponent(film)
  // Three ways to the same file: its plain path, one through /proc, and one through the symlink.
  // The question must name the real file each time.
  const asked = [
    `path=${file}`,
    `path=/proc/${process.pid}/root${file}&t=1`,
    `path=${file.replace("Downloads", "link")}`,
  ]
  for (const query of asked) {
    await sendTo(query)
    await dialog.getByText(film, { exact: true }).waitFor()
    // The decline button has the focus, so Enter refuses. The address is then cleared, which the
    // check of the URL confirms.
    await page.keyboard.press("Enter")
    await page.locator("#createView").waitFor()
    assert.equal(page.url(), `${origin}/`)
  }
  await sendTo(`path=${encodeURIComponent(disguised)}`)
  await dialog.getByText(join(downloads, "holiday\\u{202e}4pm.html"), { exact: true }).waitFor()
  await page.keyboard.press("Enter")
  // A repeated path or an extra field must end in a message and never reach the question.
  const more = ["from=page", "confirmed=true", "path=/", "capabilities=1"].map(field => `path=${file}&${field}`)
  for (const query of [...more, `path=file://${file}`]) {
    await sendTo(query)
    await page.locator("#toast").waitFor()
    assert.equal(await dialog.isVisible(), false, query)
  }
  assert.deepEqual(await listJobs(), [])
})

test("what the user has opened opens again without a question, but not the folder around it", async () => {
  await sendTo(`path=${encodeURIComponent(film)}`)
  // Playwright waits until the button is enabled, so this click comes after the reading time.
  await page.click("#linkOpen")
  await picture.waitFor()
  await sendTo(`path=${encodeURIComponent(film)}`)
  await picture.waitFor()
  await sendTo(`path=${encodeURIComponent(downloads)}`)
  await dialog.getByText(downloads, { exact: true }).waitFor()
  // Opening the film twice made a single job, and the unanswered question about the folder made
  // none.
  assert.equal((await listJobs()).length, 1)
})
