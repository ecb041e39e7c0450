/*
 * Drives the library in a real browser page against the workbench server, with the catalogue
 * answered from made-up samples. The tests share one page and run in order, so each begins with
 * the tab, filters, storage and routes the earlier ones left; the first needs the untouched first
 * visit. Most steps wait for something visible or focused rather than for a time. Towards the end
 * the tests lay their own routes over the fixture's, and the last one removes them and clears the
 * storage to begin afresh.
 */
import assert from "node:assert/strict"
import { after, test } from "node:test"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { openWorkbench } from "../../tools/test-page.ts"
import { accessibilityFaults } from "../accessibility.fixture.ts"
import { HOSTILE, serveSamples } from "./library.fixture.ts"

scratchWorkspace()
const { page, origin, ask, problems, close } = await openWorkbench({ prepare: serveSamples, isFirstVisit: true })
// A film has to be prepared before it plays, so a wait may last up to a minute before it fails.
page.setDefaultTimeout(60_000)
after(close)

const shown = (selector: string, text: string | RegExp) => page.locator(selector).filter({ hasText: text }).waitFor()
/**
 * Finds an element by its data-zr name; the key narrows it to one card or one filter value.
 */
const control = (name: string, key?: string) =>
  page.locator(`[data-zr="${name}"]${key ? `[data-zr-key="${key}"]` : ""}`)
const card = (no: string) => control("library.card", no)
const focusOn = (selector: string) => page.locator(`${selector}:focus`).waitFor()
/**
 * Counts the frames with a web address, less one for the page itself. A frame resting on
 * about:blank does not count, so 0 means that no player is loaded.
 */
const players = () => page.frames().filter(frame => frame.url().startsWith("http")).length - 1

test("a first visit plays the introduction, and skipping it is remembered", async () => {
  // While the picture is prepared the keyboard comes round to the ways out.
  await page.locator("#liveDialog[open]").waitFor()
  // The close button stands twice in the list: reaching it again from the skip button shows that
  // the focus goes round. Each round presses Tab up to four times and stops as soon as the button
  // has the focus.
  for (const id of ["liveClose", "tutorialSkip", "liveClose"]) {
    for (let stops = 0; stops < 4 && !(await page.locator(`#${id}:focus`).count()); stops++) {
      await page.keyboard.press("Tab")
    }
    await focusOn(`#${id}`)
  }
  await shown("#tutorialMessage", "drawn live")
  assert.deepEqual(await accessibilityFaults(page), [])
  // Waiting starts before the click, or a quick answer could be missed.
  const saved = page.waitForResponse("**/api/settings")
  await page.click("#tutorialSkip")
  await saved
  assert.equal((await ask("GET /api/state")).body.settings.tutorialSeen, true)
  await focusOn("#newButton")
  await shown("#tutorialReplay", "Watch the introduction")
})

test("the home reel plays only while it is unfolded and uncovered, and wraps", async () => {
  // The skipped introduction must have left no player behind.
  assert.equal(players(), 0)
  await page.click("#heroReelFold summary")
  await page.locator("#heroReelUse").scrollIntoViewIfNeeded()
  await page.locator("#heroReel.playing").waitFor()
  // The reel holds two samples, S005 and S001, so one step back from the first wraps to the
  // second.
  await page.click("#heroReelPrev")
  await shown("#heroReelLabel", "S001 · 2 / 2")
  await page.click("#heroReelOpen")
  await shown("#liveMeta", "Sample S001")
  assert.ok(await page.locator("#libraryPreview").isHidden())
  // Escape is pressed inside the player's frame, whose key events do not reach the page around it
  // by themselves, and must close the dialog all the same.
  await page.frameLocator("#liveFrame").getByRole("slider", { name: "Seek" }).press("Escape")
  await focusOn("#heroReelOpen")
  await page.locator("#heroReel.playing").waitFor()
  await page.click("#libraryButton")
  assert.ok(await page.locator("#libraryPreview").isHidden())
})

test("an episode ends in a countdown to the next, and the column resumes there", async () => {
  await page.getByRole("button", { name: "Start watching" }).click()
  await page.locator('.episode-player [aria-label="Pause"]').waitFor()
  // Puts the position one step before the end and tells the player by an input event, as setting
  // the value from code raises none. The episode then ends soon after Play.
  await page.locator(".episode-transport input").evaluate((bar: HTMLInputElement) => {
    bar.value = String(Number(bar.max) - 1)
    bar.dispatchEvent(new Event("input"))
  })
  await page.locator('.episode-player [aria-label="Play"]').click()
  await shown(".episode-end", "Up next: Topic 3")
  await shown(".episode-player [aria-current]", "Watched")
  await shown("#episodeTitle", "Topic 3")
  // The place must be stored before the player is left, since the column resumes from it.
  await page.waitForFunction(() => localStorage["sorvane-columns-v1"].includes("S003"))
  await page.keyboard.press("f")
  await page.waitForFunction(() => document.fullscreenElement)
  await page.click("[data-action=back]")
  await shown(".column-head button:focus, .episode-card:focus", /tea/)
  // The series lists S097, S001, S098 and S003. S097 is in Chinese alone and S098 is hidden by
  // default, which makes S003 the second episode.
  await shown(".column-head button", "Continue with episode 2: Topic 3")
})

test("filters, search and a card's shape work by keyboard and keep their choices", async () => {
  await control("library.tab.columns").press("ArrowRight")
  // Three of the hundred samples are left out, which gives 97. S004 belongs to the group of S003,
  // so they make 96 topics.
  await shown("#libraryCount", "96 topics, 97 samples")
  // The markup in the title must arrive as text, not as an image element.
  assert.equal(await card("S002").locator("h2").textContent(), HOSTILE)
  // S004 is the 9:16 version of S003, so the next shape turns the card into S004, and the focus
  // must follow it.
  await control("library.card.ratio", "S003").press("ArrowRight")
  await focusOn('[data-zr-key="S004"]')
  await control("library.filter.category", "promo").click()
  await card("S004").waitFor()
  // The first slash leads to the search field and is not typed. The second, typed inside the
  // field, stays.
  await page.keyboard.type("/no/thing")
  assert.equal(await control("library.search").inputValue(), "no/thing")
  // The chosen category stays checked although the search leaves it a count of 0.
  await shown("label:has([value=promo]:checked)", /Promos0/)
  await control("library.empty.reset").click()
  await control("library.filter.ratio", "9:16").click()
  await shown("#libraryCount", "1 topic, 1 sample")
  // The page is shared, so the ratio is set back for the tests that follow.
  await control("library.filter.ratio", "all").click()
})

test("a hovered card plays, and leaves no player behind", async () => {
  await card("S001").hover()
  await page.locator("#libraryPreview.playing").waitFor()
  // The shared preview must cover the card's picture exactly.
  assert.deepEqual(
    await page.locator("#libraryPreview").boundingBox(),
    await card("S001").locator(".cover").boundingBox(),
  )
  await card("S002").hover()
  await page.locator("#libraryPreview").waitFor({ state: "hidden" })
  assert.equal(await page.getAttribute("#libraryPreviewFrame", "src"), "about:blank")
})

test("the dialog shows a sample's recipe and prompts, and none of them for the next", async () => {
  await control("library.card.open", "S001").press("Enter")
  // The reel's order puts S005 and S001 first, so S001 is the second of 96. One step back is S005,
  // which has neither prompt nor recipe, and one more wraps to S100 at the end.
  await shown("#liveReelLabel", "2 / 96")
  assert.equal(await page.textContent("#liveRecipeBody li:last-child"), HOSTILE)
  assert.equal(await page.textContent("#liveHowMadeTools"), "Scene code · Editor · On the computer")
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"])
  await page.click("#livePrompt summary")
  await page.click("#livePromptCopy")
  await shown("#livePromptCopy", "Copied")
  assert.equal(await page.evaluate(() => navigator.clipboard.readText()), "Make a film about tea.")
  await page.click("#livePrev")
  await shown("#liveReelLabel", "1 / 96")
  assert.ok((await page.locator("#livePrompt").isHidden()) && (await page.locator("#liveRecipe").isHidden()))
  await page.click("#livePrev")
  await shown("#liveReelLabel", "96 / 96")
  await page.click("#liveClose")
  await focusOn('[data-zr-key="S100"]')
  // Checked before the later tests, which answer some requests with a 404 on purpose.
  assert.deepEqual(problems, [])
})

test("a slow copy is asked for once however late the second click comes, and its failure stands on the card", async () => {
  const held: (() => void)[] = []
  await page.route("**/S003/copy", async route => {
    // Each copy request is held until the test releases it, so the length of the list is the
    // number of requests made.
    await new Promise<void>(resolve => held.push(resolve))
    await route.fulfill({ status: 404, json: { error: "样片文件不在本机" } })
  })
  await control("library.card.ratio", "S003").click()
  await card("S003").locator("[data-action=copy]").click()
  // Six seconds pass on the page's clock, so a guard that merely ignores clicks for a short while
  // would let the second one through.
  await page.clock.setSystemTime(Date.now() + 6000)
  await card("S003")
    .locator("h2")
    .click({ position: { x: 5, y: 5 } })
  await page.click("#liveCopy")
  await page.click("#liveClose")
  for (const release of held) release()
  await shown(".card-error", "aren’t on this computer")
  // Counted after the error has appeared, when both clicks have long been handled.
  assert.equal(held.length, 1)
})

test("a link opens a hidden sample; the reel skips a sample that fails", async () => {
  await page.goto(`${origin}/?sample=S098&language=en`)
  await shown("#liveMeta", "S098")
  assert.equal(await control("library.search").inputValue(), "S098")
  // Playwright asks the route added last first, so this one answers for S005 before the fixture's
  // does.
  await page.route("**/S005/live", route => route.fulfill({ status: 404, json: {} }))
  // Passed as a string, so the page itself resolves the import from its own server.
  await page.evaluate(`import("/live.js").then(({ openSampleReel }) => {
    const read = answer => answer.ok ? answer.json() : Promise.reject(new Error("gone"))
    const headers = { "Content-Type": "application/json" }
    const post = (url, body) => fetch(url, { method: "POST", headers, body: JSON.stringify(body) }).then(read)
    return openSampleReel({ api: url => fetch(url).then(read), post, toast() {}, onMakeMine() {}, locale: "en" })
  })`)
  await shown("#liveReelLabel", "S001 · 2 / 2")
})

test("without samples the templates come first: an example plays, its code is copied once, and it becomes a work", async () => {
  await page.unrouteAll({ behavior: "ignoreErrors" })
  await page.route(/\/api\/samples\?/, async route => {
    await route.fulfill({ json: { ...(await (await route.fetch()).json()), samples: [], columns: [] } })
  })
  // A remembered tab would win over the first one that has entries, so the storage is emptied
  // before the page loads again.
  await page.evaluate(() => localStorage.clear())
  await page.goto(`${origin}/?view=library`)
  await control("library.show-all").check()
  const template = control("template.card", "T01")
  await template.locator("summary").click()
  await template.locator("[data-action=fork]").click()
  await shown("#templateForkStatus", "Copied as template")
  await template.locator("[data-action=fork]").click()
  await shown("#templateForkStatus", /already/)
  await template.locator("[data-action=example]").click()
  await shown("#liveMeta", "T01 Big statement")
  await page.click("[data-palette=rose]")
  // The request is awaited from before the click, so it cannot slip past.
  const [request] = await Promise.all([page.waitForRequest("**/T01/copy"), page.click("#liveCopy")])
  assert.equal(request.postDataJSON().palette, "rose")
  await page.locator("#projectView[data-state=ready]").waitFor()
  // The copy plays by itself, also when its picture came before its music.
  await page
    .frameLocator("#liveFrame")
    .getByText(/0:0[1-9] \//)
    .waitFor()
})
