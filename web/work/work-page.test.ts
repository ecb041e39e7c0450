// The work page in the real browser, on a real server, with an agent on the other side.
import assert from "node:assert/strict"
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { setTimeout as pause } from "node:timers/promises"
import {
  type Agent,
  boardOf,
  connectAgent,
  SMALL,
  stdioTransport,
  writeCodeFolder,
} from "../../service/agents/mcp/agent.fixture.ts"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { getJob, jobPath, patchJob } from "../../service/workspace/jobs/job-store.ts"
import { openWorkbench } from "../../tools/test-page.ts"

const PATIENCE_MS = 45_000
/**
 * Markup on purpose: the heading's textContent equals this only if the title is shown as text and
 * not parsed.
 */
const TITLE = "<img src=x>Tides"
/**
 * Each picture spells out its own state. "tide:plain:33" means edition tide, no title parameter,
 * frame 33. Only the edition is filled in here; the other braces are evaluated when the scene
 * renders.
 */
const scene = (edition: string) => `
export const meta = { params: { title: { label: "Heading", type: "text" } } }
export default ({ frame, params, theme }) =>
  <h1 style={{ color: theme.accent }}>${edition}:{params.title ?? "plain"}:{frame}</h1>`

scratchWorkspace()
/**
 * Set once in before() and shared. The tests run in order on the same work and build on what the
 * earlier ones left, such as the half-written note.
 */
let agent: Agent
let bench: Awaited<ReturnType<typeof openWorkbench>>
let jobId: string

const picture = (text: string | RegExp) =>
  bench.page.frameLocator("#liveFrame").getByText(text, { exact: true }).waitFor()

/**
 * Polls the agent's view of the job, pausing 50 ms between reads. The state is tested before the
 * deadline, so a late success still counts, and the failure message prints the predicate's source.
 */
async function until(state: (job: any) => unknown): Promise<any> {
  for (const deadline = Date.now() + PATIENCE_MS; ; ) {
    const job = await agent.call("get_job", { jobId })
    if (await state(job)) return job
    assert.ok(Date.now() < deadline, `never came to ${state}: ${JSON.stringify([job.status, job.presentation])}`)
    await pause(50)
  }
}
/**
 * Compiling is not enough: the stored record must also show a passed check, which is read from the
 * job store and not from the agent's answer.
 */
const settled = () =>
  until(async job => job.status === "compiled" && (await getJob(jobId)).verification?.status === "passed")

/**
 * The second is compared exactly, so a player that lands near the asked place does not pass.
 */
const positionedAt = (seconds: number) =>
  until(({ presentation: shown }) => shown?.level === "positioned" && shown.current && shown.actualSeconds === seconds)

/**
 * Settles first, so that the new source does not land in the middle of the previous compile or
 * check. It returns once the agent's call is answered; callers wait for the new picture
 * themselves.
 */
async function change(edition: string, more: object): Promise<void> {
  await settled()
  await writeFile(join(jobPath(jobId), "scenes", "moon.tsx"), scene(edition))
  await agent.call("make_video", { jobId, compileOnly: true, ...more })
}

before(async () => {
  agent = await connectAgent(stdioTransport())
  const codeDir = await writeCodeFolder("film", {
    "storyboard.json": { ...boardOf(["tide", "moon"], 2), title: TITLE },
    "settings.json": { ...SMALL, fps: 30, narration: false, musicFile: "library:none" },
    "tide.tsx": scene("tide"),
    "moon.tsx": scene("first"),
  })
  ;({ jobId } = await agent.call("make_video", { codeDir, compileOnly: true }))
  await settled()
  bench = await openWorkbench()
  bench.page.setDefaultTimeout(PATIENCE_MS)
})

after(async () => {
  // Optional, because before() may have failed before either one was assigned.
  await bench?.close()
  await agent?.close()
})

test("a work opens from the sidebar, and a key leads to the very first frame of the next scene", async () => {
  const { page } = bench
  await page.locator(".job-item").click()
  await picture("tide:plain:33")
  assert.equal(await page.locator("#projectTitle").textContent(), TITLE)
  await page.locator('[data-zr="scene-block"]').first().waitFor()
  // Moves the focus out of any field, so that PageDown steers the film and not a control.
  await page.locator("#statusBox").focus()
  await page.keyboard.press("PageDown")
  await picture("first:plain:0")
})

test("an agent's change comes into the open player at its second, also when it answers a note elsewhere", async () => {
  const { page, ask } = bench
  // Kept to prove further down that both changes arrived in this same frame element and that it
  // was not replaced.
  const player = await page.locator("#liveFrame").elementHandle()
  // The note sits at 0.5 s, in the first scene, while the changes ask for 3 s and 2.5 s in the
  // second. The asked second has to win over the note's place.
  await ask(`POST /api/jobs/${jobId}/review`, { note: "Brighter", start: 0.5, end: 0.5, scope: "moment" })
  const id = await page.locator('[data-zr="note-block"]').getAttribute("data-note-id")
  for (const [edition, atSeconds] of [["second", 3] as const, ["third", 2.5] as const]) {
    await change(edition, { focus: { atSeconds }, notes: [{ id, status: "done", agentReply: "<b>Done</b>" }] })
    await positionedAt(atSeconds)
    // The second scene starts at 2 s and runs at 30 frames a second: 3 s gives frame 30, and 2.5 s
    // gives frame 15.
    await picture(`${edition}:plain:${(atSeconds - 2) * 30}`)
  }
  assert.equal(await player?.evaluate(frame => frame.isConnected), true)
  await page.getByText("<b>Done</b>").waitFor()

  await page.locator("#liveCompareBefore").click()
  await picture(/^second:plain:/)
  // A check that ends writes the record again, and whoever compares stays at the earlier picture.
  const asked = page.waitForRequest("**/live")
  // The wait for the request has to be running before this write, or a quick request would be
  // missed.
  await patchJob(jobId, {})
  assert.ok((await asked).postDataJSON().version)
  await page.locator("#liveCompareClose").click()
  await picture(/^third:plain:/)
})

test("while the user types, a change is offered and takes nothing away", async () => {
  const { page } = bench
  await page.locator('[data-zr="scene-block"]').first().click()
  await page.locator('[data-zr="note-input"]').fill("Half a thought")
  await change("fourth", { focus: { atSeconds: 3.5 } })
  await page.locator("#agentPreviewNotice").waitFor()
  // The selector demands focus as well, so the test fails if the offer takes the cursor away even
  // though the text survives.
  assert.equal(await page.locator('[data-zr="note-input"]:focus').inputValue(), "Half a thought")
  await page.locator("#agentPreviewNotice button").click()
  await positionedAt(3.5)
  // (3.5 - 2) * 30 = 45.
  await picture("fourth:plain:45")
})

test("a half-written note survives a reload, and the next one is about the scene that the film stands at", async () => {
  const { page, ask } = bench
  const composer = page.locator('[data-zr="note-input"]')
  await page.reload()
  await page.waitForFunction(`document.querySelector('[data-zr="note-input"]')?.value === "Half a thought"`)
  await picture("tide:plain:33")
  await composer.fill("")
  await page.locator("#statusBox").focus()
  await page.keyboard.press("PageDown")
  // The place must read 2 before the note is written, or it could still be tied to the first
  // scene.
  await page.locator("[data-selection-place]:visible", { hasText: "2" }).waitFor()
  await composer.fill("Slower")
  await page.locator('[data-zr="save-note"]').click()
  // nth counts from zero, so this is the second note; the first is "Brighter".
  await page.locator('[data-zr="note-block"]').nth(1).waitFor()
  const { notes } = (await ask(`GET /api/jobs/${jobId}/review`)).body
  assert.deepEqual([notes[1].note, notes[1].sceneId], ["Slower", "moon"])
})

test("a typed parameter shows at once, is saved, and undo takes it out of the picture again", async () => {
  const { page, ask } = bench
  await settled()
  await page.locator('[data-zr="scene-block"]').first().click()
  await page.getByRole("tab", { name: "Edit" }).click()
  await page.locator('[data-param="title"]').fill("typed")
  await picture("tide:typed:33")
  const { body } = await ask(`GET /api/jobs/${jobId}/versions`)
  await page.keyboard.press("Control+s")
  // The versions were counted before saving, so with three of them this waits for row index 3, the
  // fourth. "attached" asks for presence in the page, not visibility.
  await page.locator(".version-row").nth(body.versions.length).waitFor({ state: "attached" })
  assert.match((await page.locator(".version-row").first().textContent()) ?? "", /You/)
  await page.locator("#projectStage", { hasText: /passed/ }).waitFor()
  await page.locator('[data-zr="versions.undo"]').click()
  await picture("tide:plain:33")
  await page.waitForFunction(`document.querySelector('[data-param="title"]').value === ""`)
})

test("unsaved edits are not left without a question, and Escape keeps them", async () => {
  const { page } = bench
  await page.getByRole("tab", { name: "More" }).click()
  await page.locator("#editorAdvancedSettings > summary").click()
  await page.locator("#workTitleInput").fill("Renamed")
  await page.locator(".job-item").press("Enter")
  // Matching on :focus also checks that the question opens with its staying button focused.
  await page.locator("#leaveStay:focus").press("Escape")
  assert.equal(await page.locator("#workTitleInput").inputValue(), "Renamed")
  await page.locator(".job-item").press("Enter")
  await page.locator("#leaveContinue").click()
  await page.locator('#projectView[data-state="ready"]').waitFor()
  // The rename was not saved, so reopening the work brings back the recorded title.
  assert.equal(await page.locator("#workTitleInput").inputValue(), TITLE)
})

test("an export that was cancelled is offered again with its look, and its film lands under the keyboard", async () => {
  const { page } = bench
  // Read before the palette changes, to compare with the stored accent after the export.
  const { theme } = (await getJob(jobId)).settings
  await page.locator("#workPaletteSelect").selectOption("rose")
  await page.locator("#workExportPanel > summary").click()
  await page.locator("#exportButton").click()
  await page.locator("#cancelExportButton").click()
  await page.locator("#exportAgainButton").click()
  await page.locator("#downloadVideo:focus").waitFor({ timeout: 4 * PATIENCE_MS })
  assert.notEqual((await getJob(jobId)).settings.theme?.accent, theme?.accent)
  const film = await fetch(await page.locator("#downloadVideo").evaluate(link => (link as HTMLAnchorElement).href))
  assert.equal(film.headers.get("content-type"), "video/mp4")
  // Only the header is of interest; cancelling drops the rest of the film and frees the
  // connection.
  await film.body?.cancel()
})

test("a report that does not come from the player's frame is not taken, and the console has stayed empty", async () => {
  const { page, problems } = bench
  // Resolves through setTimeout, so the page's own message listeners have run before the status
  // text is read.
  const forged = `new Promise(resolve => {
    addEventListener("message", () => setTimeout(resolve), { once: true })
    postMessage({ type: "zr-live-state", kind: "error", message: "forged" }, "*")
  })`
  await page.evaluate(forged)
  assert.doesNotMatch((await page.locator("#liveStatus").textContent()) ?? "", /forged/)
  // Stands in the last test because the list covers what the earlier ones caused as well.
  assert.deepEqual(problems, [])
})
