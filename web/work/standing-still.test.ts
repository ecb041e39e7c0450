// Where a film stands when nobody has asked for a second, where it plays from, and where the keyboard is meanwhile.
import assert from "node:assert/strict"
import { after, before, test } from "node:test"
import type { Locator } from "playwright-core"
import {
  type Agent,
  boardOf,
  connectAgent,
  SMALL,
  stdioTransport,
  writeCodeFolder,
} from "../../service/agents/mcp/agent.fixture.ts"
import { until } from "../../service/agents/runs/stand-in.fixture.ts"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { getJob } from "../../service/workspace/jobs/job-store.ts"
import { openWorkbench } from "../../tools/test-page.ts"

/**
 * Scene names double as file names, ids on the board and default headings, so the text in the
 * picture tells which scene is shown.
 */
const SCENES = ["ebb", "flood", "moon"]
const SECONDS = 4
/**
 * Counted within a scene, not within the film: all three scenes are expected to wait at this same
 * frame of their own 120.
 */
const STILL = 66
/**
 * The scene prints its heading and its frame as text, so a test can read the exact frame out of
 * the player, as in "ebb:66".
 */
const scene = (name: string) => `
export const meta = { params: { title: { label: "Heading", type: "text" } } }
export default ({ frame, params }) => <h1>{params.title ?? "${name}"}:{frame}</h1>`

// The tests below share this one workspace, job and page, and they run in order: a later one
// builds on what an earlier one has saved.
scratchWorkspace()
let agent: Agent
let bench: Awaited<ReturnType<typeof openWorkbench>>
let jobId: string

const part = (name: string) => bench.page.locator(`[data-zr="${name}"]`)
const player = () => bench.page.frameLocator("#liveFrame")
/**
 * The match is exact because a looser one for "ebb:6" would also accept "ebb:66".
 */
const picture = (text: string) => player().getByText(text, { exact: true }).waitFor()
/**
 * Lookup by role leaves out hidden elements, so this counts the buttons that the user can reach at
 * the moment.
 */
const visible = (name: string | RegExp) => bench.page.getByRole("button", { name }).count()
const isWriting = () => part("note-input").evaluate(field => field === document.activeElement)

/** The frame at which the film begins when that is done. */
async function playsFrom(start: () => Promise<void>): Promise<number> {
  // Emptied first, or the search below could find the report of an earlier start.
  await bench.page.evaluate("reports = []")
  await start()
  const report = await bench.page.waitForFunction(`reports.find(({ kind }) => kind === "play")`)
  return ((await report.jsonValue()) as { frame: number }).frame
}

before(async () => {
  agent = await connectAgent(stdioTransport())
  const codeDir = await writeCodeFolder("tides", {
    "storyboard.json": { ...boardOf(SCENES, SECONDS), title: "Tides" },
    "settings.json": { ...SMALL, fps: 30, narration: false },
    ...Object.fromEntries(SCENES.map(name => [`${name}.tsx`, scene(name)])),
  })
  ;({ jobId } = await agent.call("make_video", { codeDir, compileOnly: true }))
  // The page is opened only after the check of the first build has passed, so no test meets a
  // half-made film.
  await until(async () => (await getJob(jobId)).verification?.status === "passed")
  bench = await openWorkbench({
    // An init script runs again on each navigation, before the page's own scripts, so the list
    // starts empty after every goto and misses no early message.
    prepare: page =>
      page.addInitScript(`window.reports = []; addEventListener("message", ({ data }) => reports.push(data))`),
  })
  bench.page.setDefaultTimeout(45_000)
})

after(async () => {
  await bench?.close()
  await agent?.close()
})

test("an opened film waits at its cover, and the space key plays it from the beginning", async () => {
  const { page, origin } = bench
  // Mouse and keyboard each open the film from a fresh start page.
  for (const open of [(item: Locator) => item.click(), (item: Locator) => item.press("Enter")]) {
    await page.goto(origin)
    await open(page.locator(".job-item"))
    await picture(`ebb:${STILL}`)
    await part("scene-block").first().waitFor()
    await part("note-input").waitFor()
    // With the focus outside the note field, the space key reaches the player instead of typing a
    // blank.
    assert.equal(await page.evaluate("document.activeElement.id"), "statusBox")
    assert.equal(await playsFrom(() => page.keyboard.press("Space")), 0)
  }
})

test("words are changed scene by scene, each before its eyes", async () => {
  const { page } = bench
  await part("scene-block").nth(1).click()
  await picture(`flood:${STILL}`)
  assert.equal(await isWriting(), true)
  await page.getByRole("tab", { name: "Edit" }).click()
  await page.locator('[data-param="title"]').fill("High water")
  await picture(`High water:${STILL}`)
  // The new words are in the picture by now, so a "reloaded" report found later comes from the
  // rebuilt film that follows the save.
  await page.evaluate("reports = []")
  assert.equal(await visible("Save and update"), 1)

  await part("scene-block").nth(2).click()
  await picture(`moon:${STILL}`)
  assert.equal(await page.getByRole("tab", { name: "Edit" }).getAttribute("aria-selected"), "true")
  // One field, not two: the form of the scene before has gone.
  assert.equal(await page.locator('[data-param="title"]').count(), 1)
  // The words have been saved on the way. Their picture comes in under the scene that waits, and it still does.
  await page.waitForFunction(`reports.some(({ kind }) => kind === "reloaded")`)
  await picture(`moon:${STILL}`)
  const play = player().getByRole("button", { name: "Play" }).first()
  // Playing starts at the first frame of the third scene, 2 * 4 * 30 = 240, and not at the still
  // that was shown, which lies 66 frames further on.
  assert.equal(await playsFrom(() => play.click()), 2 * SECONDS * 30)
})

test("a note that is being written has one button that sends it", async () => {
  await bench.page.getByRole("tab", { name: "Notes" }).click()
  for (const text of ["Slower", "Brighter"]) {
    await part("note-input").fill(text)
    assert.equal(await visible(/^Send/), 1)
    await part("save-note").click()
    await part("note-block").filter({ hasText: text }).waitFor()
  }
  // Beside the one for the draft there are now others, which the loop's exact count of one shows
  // to be absent while a note is being written.
  assert.ok((await visible(/^Send/)) > 1)
})

test("a link to a note leads to its second, and into no field either", async () => {
  const { page, origin, ask } = bench
  const { body } = await ask(`POST /api/jobs/${jobId}/review`, { note: "Later", start: 5, end: 5, scope: "moment" })
  await page.goto(`${origin}/?job=${jobId}&note=${body.id}`)
  // Second 5 is frame 150 of the film. The second scene begins at 120, so its own frame is 30. Its
  // heading is the one that an earlier test has saved.
  await picture("High water:30")
  await part("existing-note").waitFor()
  assert.equal(await page.evaluate("document.activeElement.matches('input, textarea')"), false)
})

test("whoever seeks in the player during the second that was asked for stays there", async () => {
  const { page, origin, problems } = bench
  await page.goto(`${origin}/?job=${jobId}&live=1&t=1`)
  await page.waitForFunction(`reports.some(({ kind }) => kind === "play")`)
  const bar = (await player().getByRole("slider", { name: "Seek" }).boundingBox())!
  await page.mouse.click(bar.x + 0.75 * bar.width, bar.y + bar.height / 2)
  // The click lands near frame 270 of 360, early in the third scene. Its last frame, 119, shows
  // that the film went on from there to its end and was not taken back to the second in the link.
  await picture(`moon:${SECONDS * 30 - 1}`)
  // The list belongs to the shared bench, so it is checked once, in the last test.
  assert.deepEqual(problems, [])
})
