// The user edits a film in the page while an agent edits its files, and while it is open in a second page.
import assert from "node:assert/strict"
import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { after, before, test } from "node:test"
import type { Page, Route } from "playwright-core"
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
import {
  createWhole,
  processRecordFile,
  readProcessRecord,
  removeProcessRecord,
} from "../../service/base/processes/process-record.ts"
import { birth } from "../../service/base/processes/process-table.ts"
import { getJob, jobPath } from "../../service/workspace/jobs/job-store.ts"
import { openWorkbench } from "../../tools/test-page.ts"

/**
 * The board gives no heading, so the picture reads "plain". The setup waits for that word.
 */
const scene = `export const meta = { params: { heading: { label: "Heading", type: "text" } } }
export default ({ params }) => <h1>{params.heading ?? "plain"}</h1>`

scratchWorkspace()
let agent: Agent
let bench: Awaited<ReturnType<typeof openWorkbench>>
let jobId: string

const storyboardFile = () => join(jobPath(jobId), "storyboard.json")
/**
 * Read from the disk each time, so the tests judge what has really been stored and not what a page
 * believes.
 */
const stored = async () => JSON.parse(await readFile(storyboardFile(), "utf8"))
const titles = async () => (await stored()).scenes.map(({ title }: { title: string }) => title)
/**
 * Joined in order, so a title that lands on the wrong scene does not pass. It polls, because a
 * save reaches the file some time after the key or click.
 */
const hasTitles = (...expected: string[]) => until(async () => (await titles()).join() === expected.join())

/** By the agent's own hand, in the file. */
async function agentNames(at: number, title: string): Promise<void> {
  // The whole board is read and written back with one title changed, so whatever a page has saved
  // before stays in the file.
  const board = await stored()
  board.scenes[at].title = title
  await writeFile(storyboardFile(), JSON.stringify(board))
}

async function editScene(page: Page, at: number): Promise<void> {
  await page.locator('[data-zr="scene-block"]').nth(at).click()
  await page.getByRole("tab", { name: "Edit" }).click()
}
const nameField = (page: Page) => page.locator("[data-inspector-title]")
/**
 * Moving to another tab takes the focus out of the field. The second test relies on this alone to
 * save, without a key.
 */
const leaveFields = (page: Page) => page.getByRole("tab", { name: "Notes" }).click()
/** What was saved is in the picture. */
async function settled(): Promise<void> {
  // All three are asked for, since a check that passed may still belong to the build before.
  await until(async () => {
    const { stageKey, status, verification } = await getJob(jobId)
    return stageKey === "compiled" && status === "compiled" && verification?.status === "passed"
  })
  // The job may be done before the page has noticed, so the page is waited for as well.
  await bench.page.locator('#projectView[data-state="ready"]').waitFor()
}

before(async () => {
  agent = await connectAgent(stdioTransport())
  const files = { "storyboard.json": boardOf(["tide", "moon"], 1), "tide.tsx": scene, "moon.tsx": scene }
  const codeDir = await writeCodeFolder("film", { ...files, "settings.json": { ...SMALL, narration: false } })
  ;({ jobId } = await agent.call("make_video", { codeDir, compileOnly: true }))
  await until(async () => (await getJob(jobId)).verification?.status === "passed")
  bench = await openWorkbench({ address: `/?job=${jobId}` })
  bench.page.setDefaultTimeout(45_000)
  await bench.page.frameLocator("#liveFrame").getByText("plain").waitFor()
})

after(async () => {
  await bench?.close()
  await agent?.close()
})

test("an agent's change outlives the save of a page that has not seen it, whose update waits for the agent's", async () => {
  const { page } = bench
  // The page loads before the agent writes and saves after it, so its edits are counted from a
  // board that lacks the agent's title.
  await editScene(page, 0)
  await nameField(page).fill("Ebb")
  await agentNames(1, "Full moon")
  await agent.call("make_video", { jobId, compileOnly: true })

  // A session lets go of a work some seconds after the picture: its sound is still being mixed.
  await until(async () => !(await readProcessRecord(jobId)))
  // The record must name a running process other than this one, and the parent of the test process
  // lives as long as the test does.
  const owner = { pid: process.ppid, birth: birth(process.ppid) }
  // While this record stands, the work counts as held by the agent. The token is needed again
  // below to remove it.
  createWhole(processRecordFile(jobId), JSON.stringify({ jobId, token: "agent", owner, entries: [] }))
  await page.keyboard.press("Control+s")
  // The titles are in the file while the work is still held: saving does not wait, only the update
  // of the picture does.
  await hasTitles("Ebb", "Full moon")
  await page.locator("#projectStage", { hasText: "Waiting" }).waitFor()
  await removeProcessRecord(jobId, "agent")
  // It goes only after the record has been removed, which shows that the record was what held up
  // the update.
  await page.locator("#projectStage", { hasText: "Waiting" }).waitFor({ state: "detached" })
  await settled()
  await editScene(page, 1)
  assert.equal(await nameField(page).inputValue(), "Full moon")
})

test("a second page that only leaves a field keeps what the first has saved", async () => {
  // A page made by the browser gets a context of its own, so it shares no storage with the first
  // one.
  const second = await bench.page.context().browser()!.newPage({ locale: "en-US" })
  second.setDefaultTimeout(45_000)
  await second.goto(`${bench.origin}/?job=${jobId}`)
  await editScene(second, 1)
  // Typed but not yet left, so this title stays out of the file while the first page saves its
  // own.
  await nameField(second).fill("New moon")
  await editScene(bench.page, 0)
  await nameField(bench.page).fill("Flood")
  await leaveFields(bench.page)
  // The second scene still has the agent's title: nothing of the second page has been stored yet.
  await hasTitles("Flood", "Full moon")
  // Listening starts before the click, or a quick answer could be missed.
  const updated = second.waitForResponse(/\/render$/)
  await leaveFields(second)
  await updated
  // The second page was opened when the first scene was still called "Ebb". Had it stored its
  // whole board, that title would be back.
  await hasTitles("Flood", "New moon")
  await settled()
  await second.close()
})

test("what the user takes back while it is being saved stays taken back", async () => {
  const { page } = bench
  await settled()
  // Taken from the file, since the titles depend on the tests before.
  const [name, other] = await titles()
  await editScene(page, 0)
  await nameField(page).fill("Too soon")
  // The service stores "Too soon" first. Then the old name is typed while the page still waits for
  // the answer, and only after that is the answer handed over.
  const takeBack = async (route: Route) => {
    const response = await route.fetch()
    await nameField(page).fill(name)
    await route.fulfill({ response })
  }
  // Only the first save is held up; the second goes straight through.
  await page.route(/\/storyboard$/, takeBack, { times: 1 })
  await page.keyboard.press("Control+s")
  await hasTitles("Too soon", other)
  // The field shows the name that it had at the start, yet the file says "Too soon". The page must
  // count this as an edit against what was stored, or there would be nothing to save here.
  await page.keyboard.press("Control+s")
  await hasTitles(name, other)
  await settled()
  assert.equal(await nameField(page).inputValue(), name)
})

test("where both changed the same, the user sees both and chooses, and types on meanwhile", async () => {
  const { page } = bench
  await settled()
  const conflicts = page.locator("#editConflicts")
  // The first round takes the agent's title, the second keeps the user's.
  for (const [agents, chosen] of [
    ["Neap tide", "Neap tide"],
    ["High tide", "Spring tide"],
  ]) {
    await editScene(page, 0)
    await nameField(page).fill("Spring tide")
    await agentNames(0, agents)
    // The second scene is changed by the agent alone, so it needs no choice and must come through
    // in both rounds.
    await agentNames(1, `Moon at ${agents}`)
    await page.keyboard.press("Control+s")
    await conflicts.waitFor()
    // Until the user has chosen, the file holds the agent's titles and nothing of the user's.
    assert.deepEqual(await titles(), [agents, `Moon at ${agents}`])
    // The question takes neither the focus nor the typed words from the field.
    assert.equal(await page.locator("[data-inspector-title]:focus").inputValue(), "Spring tide")
    await conflicts.getByLabel(chosen).check()
    await conflicts.getByRole("button").click()
    await conflicts.waitFor({ state: "hidden" })
    await hasTitles(chosen, `Moon at ${agents}`)
    await settled()
    await editScene(page, 0)
    assert.equal(await nameField(page).inputValue(), chosen)
  }
  // 409 is the HTTP status for a conflict, which this test brings about on purpose. Any other
  // problem fails it.
  assert.deepEqual(
    bench.problems.filter(problem => !/409/.test(problem)),
    [],
  )
})
