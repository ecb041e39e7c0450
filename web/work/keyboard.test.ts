// The whole loop without a pointer: each control is reached with Tab, as somebody does who can't use a mouse.
import assert from "node:assert/strict"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { after, before, test } from "node:test"
import type { Locator } from "playwright-core"
import { boardOf } from "../../service/agents/mcp/agent.fixture.ts"
import { compiledWork, installStandIns, until } from "../../service/agents/runs/stand-in.fixture.ts"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { probe } from "../../service/base/common.ts"
import { jobService } from "../../service/tasks/job-service.ts"
import { getJob, jobPath } from "../../service/workspace/jobs/job-store.ts"
import { openWorkbench } from "../../tools/test-page.ts"

/**
 * Bounds the search in reach, so a control outside the Tab order fails the test by name instead of
 * looping forever.
 */
const MOST_STOPS = 80

const tools = installStandIns(scratchWorkspace())
/**
 * The word is only the fallback for an unset title. That lets one test change the picture by
 * replacing the file and the other by setting the parameter.
 */
const scene = (word: string) => `
export const meta = { params: { title: { label: "Heading", type: "text" } } }
export default ({ params }) => <h1 style={{ margin: 200, fontSize: 120 }}>{params.title ?? "${word}"}</h1>`

/**
 * Both are filled in once by before and shared, so the second test goes on from the page and film
 * that the first one leaves.
 */
let bench: Awaited<ReturnType<typeof openWorkbench>>
let jobId: string

const part = (name: string) => bench.page.locator(`[data-zr="${name}"]`)
const player = () => bench.page.frameLocator("#liveFrame")
const picture = (word: string) => player().getByText(word, { exact: true }).waitFor()
/**
 * The button names what a press would do, so a playing film is recognised by "Pause".
 */
const playing = (state: boolean) =>
  player()
    .getByRole("button", { name: state ? "Pause" : "Play" })
    .first()
    .waitFor()
const isFocused = (control: Locator) => control.evaluate(one => one === document.activeElement && document.hasFocus())

async function press(...keys: string[]): Promise<void> {
  for (const key of keys) await bench.page.keyboard.press(key)
}

/**
 * Tabs forward from wherever the focus is and presses nothing if the control already has it. It
 * gives up after 80 presses.
 */
async function reach(control: Locator): Promise<void> {
  await control.waitFor()
  for (let stops = 0; !(await isFocused(control)); stops++) {
    assert.ok(stops < MOST_STOPS, `Tab never reaches ${control}`)
    await press("Tab")
  }
}

before(async () => {
  const film = { "storyboard.json": boardOf(["tide", "moon"], 2), "tide.tsx": scene("Tide"), "moon.tsx": scene("Moon") }
  jobId = await compiledWork("film", film)
  // The film has to be made and checked before the page opens, so the first test starts from a
  // playable work.
  await until(async () => (await getJob(jobId)).verification?.status === "passed")
  bench = await openWorkbench()
  bench.page.setDefaultTimeout(60_000)
})

after(async () => {
  // Tasks still queued would otherwise run on while the bench closes under them.
  await until(() => !jobService.queued.size)
  await bench.close()
})

test("a film is opened, played and marked, and its note goes to the agent, whose change comes into view", async () => {
  const { page } = bench
  await reach(page.locator(".job-item"))
  await press("Enter")
  await picture("Tide")
  await part("scene-block").first().waitFor()
  await press("Space")
  await playing(true)
  await press("Space")
  await playing(false)

  // The two marks enclose the first scene, which lasts 2 s, and the review read back below
  // confirms it with a start of 0 and an end of 2.
  await press("PageUp", "i", "PageDown", "o", "a")
  await page.keyboard.type("Make it a sun")
  // Second 3 lies in the second scene, which runs from 2 to 4 s. That is the scene whose file
  // changes, so "Sun" can come into view.
  const answer = { notes: [{ id: "n1", status: "done", agentReply: "A sun", focus: { atSeconds: 3 } }] }
  tools.plan("claude", { files: { "scenes/moon.tsx": scene("Sun") }, answer })
  await press("Control+Enter")
  await picture("Sun")
  await part("note-reply").filter({ hasText: "A sun" }).waitFor()
  const [{ start, end, note }] = (await bench.ask(`GET /api/jobs/${jobId}/review`)).body.notes
  assert.deepEqual([start, end, note], [0, 2, "Make it a sun"])
})

test("its words are changed, and it is exported", async () => {
  const { page } = bench
  // The agent's run from the first test may still be leaving the queue; editing starts once it is
  // empty.
  await until(() => !jobService.queued.size)
  await reach(part("scene-block").nth(1))
  await press("Space")
  // Choosing a scene must not throw the focus elsewhere, or somebody on the keyboard would lose
  // their place.
  assert.equal(await isFocused(part("scene-block").nth(1)), true)
  await reach(page.getByRole("tab", { name: "Notes" }))
  // Tabs in a tab list are changed with the arrow keys, so Tab reaches "Notes" and the arrow moves
  // on to its neighbour.
  await press("ArrowRight")
  await reach(page.locator('[data-param="title"]'))
  await page.keyboard.type("Noon")
  // The match is exact, so old text left in the field beside the typed word would fail here. It
  // also shows the change before anything is saved.
  await picture("Noon")
  await reach(page.getByRole("button", { name: "Save and update" }))
  await press("Space")
  // Reads the file on disk, because the picture alone would not prove that the edit was saved.
  await until(async () => (await readFile(join(jobPath(jobId), "storyboard.json"), "utf8")).includes("Noon"))
  await until(() => !jobService.queued.size)

  await reach(page.locator("#workExportPanel > summary"))
  await press("Enter")
  // Waits for the button to be enabled, as a disabled one can't take the focus.
  await reach(page.locator("#exportButton:enabled"))
  await press("Enter")
  // Exporting a film takes longer than the 60 s that other waits get.
  await page.locator("#exportLanding:not([hidden])").waitFor({ timeout: 200_000 })
  await reach(page.locator("#downloadVideo"))
  // Two scenes of 2 s make about 4 s; asking for more than 3 leaves room for rounding but fails if
  // one scene is missing.
  assert.ok(Number((await probe(join(jobPath(jobId), "preview.mp4"))).format.duration) > 3)
  assert.deepEqual(bench.problems, [])
})
