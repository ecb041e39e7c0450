// A newcomer's way through the whole workbench, from an empty workspace and without any model. Every view on it is also
// held against the rules of accessibility, and must show no key of the catalogue in place of its words.
import assert from "node:assert/strict"
import { join } from "node:path"
import { after, test } from "node:test"
import { scratchWorkspace } from "../service/api/http/server.fixture.ts"
import { mediaMaker } from "../service/assets/media.fixture.ts"
import { probe } from "../service/base/common.ts"
import { jobPath } from "../service/workspace/jobs/job-store.ts"
import { openWorkbench } from "../tools/test-page.ts"
import { accessibilityFaults } from "./accessibility.fixture.ts"
import languages from "./locales/index.json" with { type: "json" }

/**
 * Finds catalogue keys, unfilled placeholders such as `{title}`, and values that were printed by
 * mistake. A key needs a capital after its first letters: with a namespace `live`,
 * `live.segmentTime` matches and `live.stalled` does not.
 */
const NOT_WORDS = new RegExp(`\\b(${languages.namespaces.join("|")})\\.[a-z]+[A-Z]\\w+|undefined|NaN|\\{\\w+\\}`)

const { picture } = mediaMaker(scratchWorkspace())
const { page, ask, problems, close } = await openWorkbench({ prepare: page => page.setDefaultTimeout(120_000) })
after(close)

/**
 * Faults are gathered instead of thrown, so that one run names those of every view it reaches. The
 * last assertion of the test expects the list to be empty.
 */
const faults: string[] = []
async function inspect(view: string): Promise<void> {
  for (const fault of await accessibilityFaults(page)) faults.push(`${view}: ${fault}`)
  // `exec` gives null when nothing matches, hence the empty array. Only the first stray text of a
  // view is named.
  const [stray] = NOT_WORDS.exec(await page.innerText("body")) ?? []
  if (stray) faults.push(`${view}: shows "${stray}"`)
}
/**
 * `innerText` leaves out what is not rendered, so closed sections have to be opened before
 * `inspect` can see their words.
 */
const unfold = (area: string) =>
  page.locator(`${area} details.disclosure`).evaluateAll(all => all.map(one => one.toggleAttribute("open", true)))

test("a sentence becomes a film, gets a colour and a logo, and is exported", async () => {
  // A button that is no longer empty shows that the words have arrived; an earlier inspection
  // would look at a half-built page.
  await page.locator("#briefCreate:not(:empty)").waitFor()
  await inspect("home")
  await unfold("#createView")
  await inspect("home-unfolded")
  await page.click("#libraryButton")
  await page.locator("#libraryView .card").first().waitFor()
  await inspect("library")
  for (const further of ["second", "third"]) {
    // Moves on from whichever tab is selected, so the loop also proves that the tabs work by
    // keyboard.
    await page.locator("#libraryTabs [aria-selected=true]").press("ArrowRight")
    await page.locator("#libraryView [role=tabpanel]:visible:not(:empty)").waitFor()
    await inspect(`library-${further}-tab`)
  }
  await page.click("#assetsButton")
  await page.setInputFiles("[data-asset-part=files]", await picture("logo.png", "64x64"))
  await page.click(".asset-open")
  await inspect("assets")
  await page.click("#settingsButton")
  await unfold("#settingsDialog")
  await inspect("settings")
  // The dialog must be closed, or it would cover the button that is clicked next.
  await page.keyboard.press("Escape")

  // Only so that the export is quick.
  await ask("POST /api/settings", { width: 1280, height: 720, fps: 24, brandOutro: "off" })
  await page.click("#newButton")
  await page.fill("#newVideoText", "Our bakery opens on Saturday")
  await page.click("#briefCreate")
  // With no model connected, creating leads to this dialog first. The test closes it and takes the
  // way without one.
  await page.locator("#connectAiDialog[open]").waitFor()
  await inspect("connect")
  await page.keyboard.press("Escape")
  await page.click("#newVideoSample")
  await inspect("without-ai")
  await page.keyboard.press("Enter")
  await page
    .frameLocator("#liveFrame")
    .getByText(/Saturday/)
    .first()
    .waitFor()
  // Waits until the player's clock reads between 0:02 and 0:09, which a film standing at its start
  // would not reach.
  await page
    .frameLocator("#liveFrame")
    .getByText(/0:0[2-9] \//)
    .waitFor()
  await inspect("work")
  assert.match(await page.title(), /bakery.* · Sorvane$/)
  for (const tab of ["edit", "more", "notes"]) {
    await page.locator("#selectionInspector [aria-selected=true]").press("ArrowRight")
    // Selection and focus must both have moved, since the next round presses its key on the
    // selected tab.
    await page.locator(`[data-zr=tab-${tab}][aria-selected=true]:focus`).waitFor()
    await unfold("#selectionInspector")
    await inspect(`work-${tab}`)
  }
  await page.click("[data-zr=timeline-shortcuts]")
  await inspect("help")
  await page.keyboard.press("Escape")
  const id = new URL(page.url()).searchParams.get("job")!
  const work = async () => (await ask(`GET /api/jobs/${id}`)).body
  const before = (await work()).settings.theme
  await page.selectOption("#workPaletteSelect", { index: 2 })
  // The wait is set up before the click, as a quick answer could otherwise be missed, and awaited
  // only after it. The quoted word picks out the request that carries a theme.
  const saved = page.waitForResponse(answer => answer.request().postData()?.includes('"theme"') === true)
  await page.click("#liveUsePalette")
  await saved
  // Asks the service again, so the comparison is with what was saved and not with what the page
  // shows.
  assert.notDeepEqual((await work()).settings.theme, before)

  await page.getByRole("button", { name: /asset/i }).last().click()
  await page.locator(".asset-results button:enabled").waitFor()
  await inspect("picker")
  await page.click(".asset-results button")
  await page.locator(".asset-picker").waitFor({ state: "hidden" })
  assert.match(await page.locator("#projectView textarea:visible").first().inputValue(), /logo\.png/)

  await page.click("#workExportPanel > summary")
  await inspect("export")
  await page.click("#exportButton:enabled")
  // Making the film may take longer than the 120 seconds that the other steps are given.
  await page.locator("#exportLanding:not([hidden])").waitFor({ timeout: 400_000 })
  await inspect("exported")
  // Reads the file in the work's own folder: the export has to be a real film of more than 3
  // seconds, not just a message on the page.
  assert.ok(Number((await probe(join(jobPath(id), "preview.mp4"))).format.duration) > 3)
  // Both lists are compared at once, so that a failure shows the faults of the views and the
  // problems of the page together.
  assert.deepEqual([faults, problems], [[], []])
})
