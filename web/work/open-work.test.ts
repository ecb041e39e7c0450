// A work that is left ends: what is still under way for it reaches the service, and nothing of it the next work.
import assert from "node:assert/strict"
import { after, before, test } from "node:test"
import type { Route } from "playwright-core"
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

// Checks that leaving a work keeps its late answers out of the next one without losing a save or
// an export. Two compiled films, Ebb and Flood, share one browser page, and `hold` keeps chosen
// answers back until the user has moved on, so the overlap does not hang on timing. The tests
// build on each other: the first ends with Ebb open for the second to edit, and the second ends on
// Flood, which the third exports.
scratchWorkspace()
let agent: Agent
let bench: Awaited<ReturnType<typeof openWorkbench>>
const ids: Record<string, string> = {}

/**
 * Both scenes of a film show the same text, so `picture` recognises the film wherever its player
 * stands.
 */
const scene = (name: string) => `export default () => <h1>film ${name}</h1>`
const open = (name: string) => bench.page.locator(".job-item", { hasText: name }).click()
const isShown = (name: string) => bench.page.locator("#projectTitle", { hasText: name }).waitFor()
const picture = (name: string) => bench.page.frameLocator("#liveFrame").getByText(`film ${name}`).waitFor()
const notes = () => bench.page.locator('[data-zr="note-block"]')

/** Holds the answers of a route back until it is released. */
async function hold(pattern: RegExp): Promise<() => Promise<void>> {
  const held: (() => Promise<void>)[] = []
  const keep = async (route: Route) => {
    // The request goes through at once and only its answer waits, so the service has already acted
    // while the page still knows nothing.
    const response = await route.fetch()
    held.push(() => route.fulfill({ response }))
  }
  await bench.page.route(pattern, keep)
  return async () => {
    // Without this wait a release could come before anything was held, and the test would prove
    // nothing.
    await until(() => held.length > 0)
    // Taken off before the answers go out, so that later requests pass straight through.
    await bench.page.unroute(pattern, keep)
    // A request that the page has given up takes no answer any more.
    for (const release of held) await release().catch(() => {})
  }
}

before(async () => {
  agent = await connectAgent(stdioTransport())
  for (const name of ["Ebb", "Flood"]) {
    const codeDir = await writeCodeFolder(name, {
      "storyboard.json": { ...boardOf(["tide", "moon"], 1), title: name },
      "settings.json": { ...SMALL, narration: false, musicFile: "library:none" },
      "tide.tsx": scene(name),
      "moon.tsx": scene(name),
    })
    ids[name] = (await agent.call("make_video", { codeDir, compileOnly: true })).jobId
    await until(async () => (await getJob(ids[name])).verification?.status === "passed")
  }
  bench = await openWorkbench()
  bench.page.setDefaultTimeout(45_000)
  // Only Ebb gets a note, so one that appears in Flood can only have come from there.
  await bench.ask(`POST /api/jobs/${ids.Ebb}/review`, { note: "Slower", start: 0, end: 0, scope: "moment" })
})

after(async () => {
  await bench?.close()
  await agent?.close()
})

test("the timeline and notes of a work that was left stay away from the next", async () => {
  const release = await hold(new RegExp(`${ids.Ebb}/(timeline|review)`))
  await open("Ebb")
  await isShown("Ebb")
  await open("Flood")
  await isShown("Flood")
  await release()
  await picture("Flood")
  // `count()` does not wait, so Flood's own timeline has to be there before the notes are counted.
  await bench.page.locator('[data-zr="scene-block"]').first().waitFor()
  assert.equal(await notes().count(), 0)
  // Back in Ebb the note does appear, so the zero above was not just a note that never loads.
  await open("Ebb")
  await picture("Ebb")
  await notes().waitFor()
})

test("a save that the user leaves is kept, and changes nothing in the next work", async () => {
  const { page, problems } = bench
  await page.getByRole("tab", { name: "Edit" }).click()
  await page.locator("[data-inspector-title]").fill("Low water")
  const release = await hold(/\/storyboard$/)
  await page.keyboard.press("Control+s")
  await open("Flood")
  // Opening another work with the save unanswered raises a question, and this button goes on to
  // Flood.
  await page.locator("#leaveContinue").click()
  await picture("Flood")
  await release()
  // Asks the service and not the page, which shows Flood by now.
  await until(async () => (await bench.ask(`GET /api/jobs/${ids.Ebb}`)).body.storyboard.scenes[0].title === "Low water")
  await page.locator('#projectView[data-state="ready"]').waitFor()
  assert.equal(await page.locator("#projectTitle").textContent(), "Flood")
  assert.equal(await page.locator("#toast:popover-open").count(), 0)
  assert.deepEqual(problems, [])
})

test("an export goes on while the user is in the library, and lands in its own work", async () => {
  const { page, problems } = bench
  await page.locator("#workExportPanel > summary").click()
  await page.locator("#exportButton").click()
  await page.locator("#libraryButton").click()
  await page.locator("#libraryView .card").first().waitFor()
  await open("Ebb")
  await picture("Ebb")
  // Read from the job store, since the page has Ebb open while Flood is exported.
  await until(async () => (await getJob(ids.Flood)).status === "done")
  assert.equal(await page.locator("#exportLanding:visible").count(), 0)
  await open("Flood")
  await page.locator("#workExportPanel > summary").click()
  await page.locator("#downloadVideo").waitFor()
  assert.deepEqual(problems, [])
})
