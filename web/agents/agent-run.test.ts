// From a note to the changed picture and back, in the real workbench, with a program in the agent tool's place.
import assert from "node:assert/strict"
import { after, before, test } from "node:test"
import { boardOf } from "../../service/agents/mcp/agent.fixture.ts"
import { compiledWork, installStandIns, until } from "../../service/agents/runs/stand-in.fixture.ts"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { jobService } from "../../service/tasks/job-service.ts"
import { patchJob } from "../../service/workspace/jobs/job-store.ts"
import { openWorkbench } from "../../tools/test-page.ts"

const tools = installStandIns(scratchWorkspace())
/**
 * A scene that shows one word, by which picture() can tell which version is playing.
 */
const scene = (word: string) =>
  `export default ({ theme }) => <h1 style={{ margin: 200, fontSize: 120, color: theme.accent }}>${word}</h1>\n`

/**
 * Shared by all the tests, which build on each other in this order: the note saved in the first is
 * sent in the second and third. None of them can run alone.
 */
let bench: Awaited<ReturnType<typeof openWorkbench>>
let jobId: string

const part = (name: string) => bench.page.locator(`[data-zr="${name}"]`)
/**
 * Waits until the part holds the text, and fails by timeout if it never does.
 */
const says = (name: string, text: string | RegExp) => part(name).filter({ hasText: text }).waitFor()
const picture = (word: string) => bench.page.frameLocator("#liveFrame").getByText(word, { exact: true }).waitFor()

/**
 * Returns only when the saved note is listed, so that the next step cannot overtake the saving.
 */
async function write(text: string, button: string): Promise<void> {
  await part("note-input").fill(text)
  await part(button).click()
  await says("select-note", text)
}

before(async () => {
  const film = { "storyboard.json": boardOf(["tide", "moon"], 2), "tide.tsx": scene("Tide"), "moon.tsx": scene("Moon") }
  jobId = await compiledWork("film", film)
  bench = await openWorkbench({ address: `/?job=${jobId}` })
  // The waits span real compiles and agent runs, so they get a minute.
  bench.page.setDefaultTimeout(60_000)
})

after(async () => {
  // A failed test may leave a run going. It is cancelled and the queue has to empty before the
  // server closes under it.
  await bench.ask(`POST /api/jobs/${jobId}/agent-run/cancel`, {})
  await until(() => !jobService.queued.size)
  await bench.close()
})

test("without a tool that is signed in, the note waits and the page says what to do", async () => {
  await picture("Tide")
  await part("scene-block").first().waitFor()
  // The tags have to appear in the list as typed; were they taken as markup, write() would never
  // find the text.
  await write("Make the moon a <b>sun</b>", "save-note-queue")
  await says("agent-run-connect-reason", "Codex isn’t signed in")
  await part("agent-run-connect").waitFor()
  await says("editor-message", "Note saved")
  // The refused start leaves a 412 in the console. Taking the problems out here keeps it from
  // failing the last check of the batch test, which expects none.
  assert.match(bench.problems.splice(0).join(), /412/)
})

test("a run shows its progress and can be cancelled", async () => {
  tools.plan("claude", { files: { "scenes/moon.tsx": scene("Sun") }, waits: true })
  // Stands for the user coming back to the tab after setting up a tool.
  await bench.page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")))
  await part("note-input").focus()
  await says("agent-run-tool", "Notes go to Claude Code")
  await part("agent-run-start").click()
  await says("agent-run-status", "Claude Code is making changes (scene 2)")
  await says("agent-run-activity", "Edit scenes/moon.tsx")
  await says("agent-run-note", "Claude Code is working on this")
  // The agent gets a picture along with the words: the second part of its message is an image.
  assert.equal(JSON.parse((await tools.call()).input).message.content[1].type, "image")
  await part("agent-run-cancel").click()
  await says("agent-run-status", "Cancelled")
  // The note's card falls silent, as noteRunHtml has no line for a cancelled run.
  assert.equal(await part("agent-run-note").count(), 0)
})

test("the player returns to the agent's change, and an undo takes it back without disturbing the next note", async () => {
  const answer = { notes: [{ id: "n1", status: "done", agentReply: "<i>A sun</i>", focus: { atSeconds: 3 } }] }
  tools.plan("codex", { files: { "scenes/moon.tsx": scene("Sun") }, answer })
  await part("agent-run-start").click()
  await picture("Sun")
  await says("note-reply", "<i>A sun</i>")
  await says("agent-run-status", "1 done, 0 skipped")
  // Left unsaved on purpose: the undo redraws the inspector, and the draft has to outlast that.
  await part("note-input").fill("Half a thou")

  await part("agent-run-undo").click()
  await says("agent-run-note", "The preview is as before")
  await picture("Moon")
  // The undone note waits for an agent again.
  await says("agent-run-start", "1 note")
  assert.equal(await part("note-input").inputValue(), "Half a thou")
})

test("a batch goes to the chosen tool with the chosen notes, and its failure is shown", async () => {
  // The page moves once more when the undo's compile has ended.
  await until(() => !jobService.queued.size)
  await write("Slower", "save-note")
  await write("Warmer", "save-note")
  await bench.page.getByLabel("Include in batch: Slower").uncheck()
  await says("review-batch-count", "1 of 2")
  await part("review-batch").locator("summary").click()
  await part("review-batch-note").fill("Keep it calm")
  await part("review-batch-provider").selectOption("gemini")
  tools.plan("gemini", { fails: "out of quota" })
  // The wait for the response has to begin before the click, or a quick answer could be missed.
  const [answer] = await Promise.all([bench.page.waitForResponse(/review-batch$/), part("review-batch-send").click()])
  assert.ok(answer.ok(), await answer.text())
  const { tool, input } = await tools.call()
  // The instruction comes before the chosen note, with line breaks allowed between them, and the
  // unchecked note must not reach the tool at all.
  assert.deepEqual([tool, /Keep it calm.*Warmer/s.test(input), input.includes("Slower")], ["gemini", true, false])
  await says("review-batch-status", /Gemini CLI didn’t finish.*out of quota/)
  // It can be sent again.
  await says("review-batch-count", "1 of 2")
  assert.deepEqual(bench.problems, [])
})

test("a work whose source lies outside says why no agent starts, and offers its notes for copying", async () => {
  // Written straight into the job store, so the page learns of it only when its start is refused.
  await patchJob(jobId, { sourceVideo: { path: "/films/tide.mp4" } as never })
  await part("agent-run-start").click()
  await says("agent-run-connect-reason", "Copy the notes to the agent that made it")
  // The exact list also shows that neither a start nor a connect button is left.
  assert.deepEqual(await part("agent-run-slot").locator("button").allInnerTexts(), ["Copy notes"])
})
