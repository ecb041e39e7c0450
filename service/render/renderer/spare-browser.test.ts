import assert from "node:assert/strict"
import { existsSync } from "node:fs"
import { after, test } from "node:test"
import { closeSpareBrowser, startSpareBrowser, takeSpareBrowser } from "./spare-browser.ts"

after(closeSpareBrowser)

test("a spare browser goes to one session of its kind, with pages that are all new", async t => {
  startSpareBrowser({}, 2)
  assert.equal(await takeSpareBrowser({ chromiumOptions: { gl: "angle" } }), null)
  const [browser, second] = await Promise.all([takeSpareBrowser({}), takeSpareBrowser({})])
  t.after(() => browser?.close())
  assert.ok(browser && !second)
  const pages = [await browser.newPage(), await browser.newPage(), await browser.newPage()]
  assert.equal(new Set(pages.map(({ targetId }) => targetId)).size, 3)
  for (const page of pages) assert.equal(await page.evaluate("location.href"), "about:blank")
  await browser.close()
  assert.ok(!existsSync(browser.userDataDir!))
})

test("one that did not start is not handed out", async () => {
  const options = { browserExecutable: "/bin/false" }
  startSpareBrowser(options)
  assert.equal(await takeSpareBrowser(options), null)
})
