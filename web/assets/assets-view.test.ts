// The assets view and the picker in the real browser, on a real library.
import assert from "node:assert/strict"
import { chmodSync, existsSync, mkdirSync, mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { delimiter, join } from "node:path"
import { after, test } from "node:test"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { listLibrary } from "../../service/assets/library/asset-library.ts"
import { getBrand } from "../../service/assets/library/brand-kit.ts"
import { mediaMaker } from "../../service/assets/media.fixture.ts"
import { openTestPage, openWorkbench } from "../../tools/test-page.ts"

// Runs the assets view against a scratch workspace with real picture files, and the picker in a
// separate page with set answers. The first three tests share one page and one library and depend
// on their order: the first imports three pictures, the second edits a.png, and the third makes it
// a logo and deletes b.png. Results are checked on the page and in the stored library.
await scratchWorkspace()
const folder = mkdtempSync(join(tmpdir(), "assets-view-"))
const { picture, write } = mediaMaker(folder)
// The machine's own trash stays clean.
chmodSync(write("gio", `#!/bin/sh\nmv "$2" "${folder}/trashed"\n`), 0o755)
// Put in front, so that the gio written above is found before the system's. It takes its second
// argument as the file and moves it to "trashed", where the delete test looks for it.
process.env.PATH = folder + delimiter + process.env.PATH
const { page, close } = await openWorkbench({ address: "/?view=assets" })
after(() => close().then(() => rmSync(folder, { recursive: true })))

const part = (name: string) => page.locator(`[data-asset-part=${name}]`)
const click = (name: string | RegExp) => page.locator("#assetsView").getByRole("button", { name }).first().click()
/**
 * Gives undefined for a name that isn't there, which the delete test relies on.
 */
const stored = async (name: RegExp) => (await listLibrary()).assets.find(asset => name.test(asset.name))!
const saved = (route: string) => page.waitForResponse(answer => answer.url().endsWith(route))

// Of five files, wrong.png fails and twin.png is the same picture as its neighbour, so three are
// added. What lies in Beach/2024 lands in Beach, and a.png, directly in Holiday, has no folder.
test("a folder is imported one level deep, and its duplicate and its bad file are named", async () => {
  mkdirSync(join(folder, "Holiday/Beach/2024"), { recursive: true })
  await picture("Holiday/a.png")
  await picture("Holiday/Beach/b.png", "16x8", "blue")
  await picture("Holiday/Beach/2024/<c>.png", "16x8", "green")
  await picture("Holiday/Beach/2024/twin.png", "16x8", "green")
  write("Holiday/wrong.png", "no picture")
  await page.getByText("No assets here").waitFor()
  await part("directory").setInputFiles(join(folder, "Holiday"))
  await page.getByText("3 added · 1 already there · 1 failed").waitFor()
  assert.match(await part("results").innerText(), /wrong\.png: [A-Z]/)
  await page.getByText("3 assets").waitFor()
  const { assets, folders } = await listLibrary()
  assert.deepEqual([assets.map(asset => asset.folder).sort(), folders], [["", "Beach", "Beach"], ["Beach"]])
  // naturalWidth is 0 until an image has loaded, so this also proves that the address made from
  // the name with angle brackets works.
  await page.waitForFunction(() =>
    [...document.querySelectorAll("#assetsView img")].every(one => (one as HTMLImageElement).naturalWidth),
  )
})

test("a field is saved on leaving it, also by a click on another asset, and an empty name is not", async () => {
  await click(/^a\.png/)
  await page.getByLabel("Name", { exact: true }).fill("")
  await page.getByLabel(/^Tags/).fill("red, cat，, big ")
  // The wait starts together with the click, as a response that came before it would be missed.
  await Promise.all([saved("/update"), click(/^b\.png/)])
  // Finding a.png by its name also shows that the emptied name was not stored.
  assert.deepEqual((await stored(/^a\./)).tags, ["red", "cat", "big"])
  assert.equal(await page.getByLabel("Name", { exact: true }).inputValue(), "b.png")
  // Case, word order and the double space must not matter.
  await part("search").fill("CAT  red")
  await page.getByText("1 asset", { exact: true }).waitFor()
  await part("search").fill("dog")
  await click("Clear filters")

  await page.getByRole("button", { name: "Add to favourites" }).first().press("Enter")
  // Enter gives the button a new label, and the focus has to be on the button that now carries it.
  await page.locator("[aria-label^='Remove from favourites · ']:focus").waitFor()
})

test("the brand kit is stored, and a deleted asset goes to the trash", {
  skip: process.platform !== "linux",
}, async () => {
  await click("Brand kit")
  await page.getByLabel("On dark ground").selectOption({ label: "a.png" })
  await click("Save")
  await part("brand").getByText("Saved").waitFor()
  const { logos, outro } = await getBrand()
  assert.deepEqual([logos, outro], [{ light: "", dark: (await stored(/^a\./)).id, square: "" }, "sorvane"])

  await click(/^All/)
  const card = (name: RegExp) => page.locator(".asset-open").filter({ hasText: name })
  const names = await page.locator(".asset-open b").allTextContents()
  // The card that should get the focus after the deletion: the one after b.png or, if b.png is
  // last, the one before it, which is names.at(-2).
  const next = names[names.indexOf("b.png") + 1] ?? names.at(-2)
  await card(/b\.png/).press("Enter")
  await page.getByRole("button", { name: "Move to trash" }).first().press("Enter")
  await part("trash").waitFor()
  await part("trash").press("Enter")
  await page.getByText("2 assets").waitFor()
  await page.locator(".asset-open:focus", { hasText: next }).waitFor()
  assert.deepEqual([await stored(/^b\./), existsSync(join(folder, "trashed"))], [undefined, true])
})

test("the picker names the asset in the note, unless it was closed before the answer", async t => {
  let answer: Promise<unknown>
  const picker = await openTestPage({
    answers: {
      "GET /api/assets/library": { assets: [{ id: "a", name: "Logo", type: "font" }] },
      "POST /api/assets/a/use": () => answer,
    },
    script: `
      import { createAssetPicker } from "/asset-picker.js"
      const api = async (path, options) => {
        const answer = await fetch(path, options)
        const body = await answer.json()
        if (!answer.ok) throw new Error(body.error)
        return body
      }
      const picker = createAssetPicker({ api, post: path => api(path, { method: "POST" }), toast() {} })
      window.inserted = []
      window.pick = id => picker.open(id, text => inserted.push(id + ": " + text))`,
  })
  t.after(picker.close)
  // Holds the server's reply back until between has run, so the picker can be closed while its
  // request is open. send is set at once, since a Promise calls its executor synchronously.
  const choose = async (reply: unknown, between?: () => Promise<unknown>) => {
    let send = (_: unknown) => {}
    answer = new Promise(resolve => {
      send = resolve
    })
    await Promise.all([picker.page.waitForRequest(/use$/), picker.page.getByText("Logo").click()])
    await between?.()
    send(reply)
  }
  await picker.page.evaluate("pick('first')")
  // The reply for "first" arrives when "second" is on the screen, and must insert nothing.
  await choose({}, () => picker.page.keyboard.press("Escape").then(() => picker.page.evaluate("pick('second')")))
  // A refused request leaves the dialog open, so the next choose can try again.
  await choose({ status: 400, body: { error: "Another file has this name" } })
  await picker.page.getByText("Another file has this name").waitFor()
  await choose({})
  await picker.page.locator("dialog").waitFor({ state: "hidden" })
  assert.deepEqual(await picker.page.evaluate("inserted"), ['second: Use the asset "Logo"'])
})
