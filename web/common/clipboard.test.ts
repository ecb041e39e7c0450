/*
 * Drives a page whose clipboard refuses every write, so the copy can only succeed through a
 * temporary field that is selected inside the open dialog.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { openTestPage } from "../../tools/test-page.ts"

test("a text is copied although the clipboard refuses, also from a modal dialog", async context => {
  const { page, close } = await openTestPage({
    html: "<dialog><button>Copy</button><textarea></textarea></dialog>",
    script: `import { copyText } from "/agent-setup.js"
      navigator.clipboard.writeText = () => Promise.reject(new DOMException("", "NotAllowedError"))
      document.querySelector("dialog").showModal()
      document.querySelector("button").onclick = () => copyText("第 2 幕").then(() => (document.title = "copied"))`,
  })
  context.after(close)
  await page.click("button")
  // The title changes only after the copy has resolved, and focus on the button shows that the
  // temporary field handed it back.
  await page.waitForFunction(() => document.title === "copied" && document.activeElement?.tagName === "BUTTON")
  await page.press("textarea", "Control+V")
  assert.equal(await page.inputValue("textarea"), "第 2 幕")
})
