// The dialog and the source line by themselves, against answers from a table.
import assert from "node:assert/strict"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { after, test } from "node:test"
import { appDir } from "../../service/base/disk/paths.ts"
import { openTestPage, type TestRequest } from "../../tools/test-page.ts"

/**
 * Set by each test before it acts. The answer table calls it through a wrapper, so replacing it
 * changes the server's next answer without loading the page again.
 */
let respond: (body: any) => unknown
const { page, requests, close } = await openTestPage({
  html: `<button id="openRemotionProject">Open</button>${await readFile(join(appDir(), "web/outside/external-dialog.html"))}`,
  answers: {
    "POST /api/import/external": ({ body }: TestRequest) => respond(body),
    "POST /api/jobs/w1/copy-external": { status: 409, body: { message: "Busy" } },
    "POST /api/external/html": {},
  },
  script: `
    import { applyTranslations } from "/i18n.js"
    import { installExternalImport } from "/external-import.js"
    import { externalSourceControls } from "/external-source.js"
    applyTranslations()
    async function post(path, body) {
      const answer = await fetch(path, { method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) })
      const record = await answer.json()
      if (!answer.ok) throw Object.assign(new Error(record.message), { code: record.code })
      return record
    }
    installExternalImport({ post, canLeave: () => true, onOpen: id => { window.opened = id } })
    window.source = externalSourceControls({ post, onOpen() {}, toast: text => { window.toasted = text } })
    document.body.append(source.panel)`,
})
after(close)

const part = (name: string) => page.locator(`#externalImport${name}`)
/**
 * Waits for the text to appear, so it serves both as a check and as the point where the next step
 * may begin.
 */
const says = (text: string) => part("Status").filter({ hasText: text }).waitFor()
const film = (id: string) => ({ id, durationInFrames: 90, fps: 30, width: 1920, height: 1080 })

test("a cancelled picker closes the dialog again", async () => {
  respond = () => ({ canceled: true })
  await page.click("#openRemotionProject")
  // Focus returning to the button shows that the dialog has closed. The visibility check below
  // doesn't wait, so it has to come after this.
  await page.waitForFunction(`document.activeElement.id === "openRemotionProject"`)
  // Reads the very first request, so this test must stay ahead of the others.
  assert.deepEqual([await part("Dialog").isVisible(), requests[0].body], [false, { inspectOnly: true }])
})

test("without a picker: a typed path, its entry, its composition; a refusal keeps the report", async () => {
  // The tags must show up as plain text in the list. The same notice is also sent twice, in the
  // answer and in its inspection, yet is expected only once.
  const notice = { file: "src/b.ts", code: "X", message: "<b>odd</b>" }
  const inspection = { diagnostics: [notice], versions: [{ package: "lottie", requested: "^5" }] }
  const entries = [{ file: "src/a.ts" }, { file: "src/b.ts" }]
  // Plays the server's three stages: no folder means there is no picker, a folder alone lists the
  // entries, and a folder with an entry lists the compositions.
  respond = ({ dir, entry }) => {
    if (!dir) return { pickerUnavailable: true }
    const compositions = entry ? [film("Intro"), film("片尾")] : []
    return { dir: "/real/film", entries, entry, compositions, diagnostics: [notice], inspection }
  }
  await page.click("#openRemotionProject")
  // Selecting by `:focus` also checks that the path field takes the focus by itself when there is
  // no picker.
  await page.locator("#externalImportPath:focus").fill(" /film ")
  await part("Check").click()
  await says("Choose the entry file")
  assert.equal(await part("Open").isDisabled(), true)
  await part("Entry").selectOption("src/b.ts")
  await part("Composition").selectOption("片尾")
  const details = ["lottie: the project asks for ^5; here: not available", "src/b.ts · X · <b>odd</b>"]
  assert.deepEqual(await part("DetailList li").allTextContents(), details)

  let answer = (_: unknown) => {}
  // Holds the answer back, so the dialog can be tested while the project is still being opened.
  respond = () =>
    new Promise(resolve => {
      answer = resolve
    })
  // Listening begins before the click, or a fast request could be missed.
  const asked = page.waitForRequest("**/external")
  await part("Open").click()
  await asked
  // Pressed twice because a browser may let a second Escape close a dialog that held off the
  // first.
  for (const _ of [1, 2]) await page.keyboard.press("Escape")
  assert.equal(await part("Dialog").isVisible(), true)
  answer({ status: 409, body: { message: "Busy" } })
  await says("It couldn’t be opened: Busy")

  // This refusal differs from the one before: the dialog keeps waiting and asks again by itself.
  // That is why the new answer below is enough to finish, without another click.
  respond = () => ({ status: 409, body: { code: "EXTERNAL_IMPORT_BUSY" } })
  await part("Open").click()
  await says("The project opens after it")
  assert.equal(await part("Close").isEnabled(), true)
  respond = () => ({ id: "w1" })
  await part("Dialog").waitFor({ state: "hidden" })
  // The folder sent is the one the server reported, not the text typed in the field.
  assert.deepEqual(requests.at(-1)?.body, { dir: "/real/film", composition: "片尾", entry: "src/b.ts" })
  assert.equal(await page.evaluate("opened"), "w1")
})

test("the source line tells of every trouble, and a failed copy can be tried again", async () => {
  const panel = page.locator(".external-source")
  // Carries two troubles at once, a lost access and a failed rebuild, so the status must show both
  // below the line about the copy.
  const work = {
    id: "w1",
    externalSource: { kind: "remotion", mode: "copied", dir: "/film" },
    external: { projectDir: "/copy" },
    importWarningCode: "EXTERNAL_BOOKMARK_UNAVAILABLE",
    refreshWarning: { code: "EXTERNAL_REBUILD_FAILED", message: "a.tsx: 3" },
  }
  await page.evaluate(`source.update(${JSON.stringify(work)})`)
  assert.match(await panel.getByRole("status").innerText(), /^A copy.*\/copy\nAccess.*\n.*a\.tsx: 3$/)
  await panel.getByRole("button").click()
  // The answer table always refuses to copy w1, so the click ends in a toast, and the button must
  // then be usable again.
  await page.waitForFunction(`window.toasted === "It couldn’t be copied: Busy"`)
  assert.equal(await panel.getByRole("button").isEnabled(), true)
  // A work without an outside source hides the whole line.
  await page.evaluate(`source.update({ id: "own" })`)
  assert.equal(await panel.isVisible(), false)
})

test("what a page asks for beside itself is named, and comes when the user opens the folder", async () => {
  // Six names, one more than the line spells out; the sixth gives way to an ellipsis.
  const names = ["taxes.pdf", "b.txt", "c.txt", "d.txt", "e.txt", "f.txt"]
  const source = { kind: "html", mode: "in-place", dir: "/downloads", entry: "tide.html", sourceIsDirectory: false }
  await page.evaluate(
    `source.update(${JSON.stringify({ id: "w2", externalSource: { ...source, missedFiles: names } })})`,
  )
  const panel = page.locator(".external-source")
  assert.match(await panel.getByRole("status").innerText(), /taxes\.pdf, b\.txt, c\.txt, d\.txt, e\.txt, …\./)
  const asked = page.waitForRequest("**/api/external/html")
  await panel.getByRole("button", { name: "Open its folder" }).click()
  assert.deepEqual((await asked).postDataJSON(), { source: "/downloads", page: "tide.html" })
  // With no missed files the folder button goes away and one other button stays.
  await page.evaluate(`source.update(${JSON.stringify({ id: "w2", externalSource: source })})`)
  assert.equal(await panel.getByRole("button").count(), 1)
})
