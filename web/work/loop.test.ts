// The whole loop with nothing faked: a user in the browser, and their agent on `sorvane mcp` with the official client.
import assert from "node:assert/strict"
import { readFile, writeFile } from "node:fs/promises"
import { join, resolve } from "node:path"
import { after, before, test } from "node:test"
import { type Agent, boardOf, SMALL, writeCodeFolder } from "../../service/agents/mcp/agent.fixture.ts"
import { scratchWorkspace, skipIntroduction } from "../../service/api/http/server.fixture.ts"
import { workspaceDir } from "../../service/base/disk/paths.ts"
import { decodePng } from "../../service/render/stills/png.ts"
import { openBrowser } from "../../tools/test-page.ts"
import { commandAgent, PATIENCE_MS, positionedFor, workWhen } from "./loop.fixture.ts"

/**
 * Takes one video through a whole round: the agent makes it, the page follows the returned link,
 * the user marks a region and saves a note, and the agent rewrites that scene and asks for another
 * build. The player must then show the change at the requested second, inside the frame it already
 * had. Agent, page, job and `notesFile` are shared and set up once, and the second test needs the
 * path that the first one stores, so the order of the tests matters.
 */
const NOTE = "Make the <b>moon</b> green"
const REPLY = "The <i>moon</i> is green now"
/** The moon fills the right half of the picture. */
const scene = (name: string, colour: string) => `export default ({ frame }) => (
  <div style={{ position: "absolute", inset: 0, background: "#fff", color: "#000" }}>
    <div style={{ position: "absolute", inset: "0 0 0 50%", background: "${colour}" }} />
    <h1>${name}:{frame}</h1>
  </div>
)`

scratchWorkspace()
let agent: Agent
let user: Awaited<ReturnType<typeof openBrowser>>
let jobId: string
let notesFile: string

const part = (name: string) => user.page.locator(`[data-zr="${name}"]`)
const player = () => user.page.frameLocator("#liveFrame")
const picture = (text: string) => player().getByText(text, { exact: true }).waitFor()

/** The player plays the changed stretch, and then stands at its start again. */
async function stretchesPlayed(count: number): Promise<void> {
  // The count adds up over the life of the page and starts from zero on a new load, so waiting for
  // 2 after the second build also needs the page to have stayed.
  await user.page.waitForFunction(`window.stretches === ${count}`)
  await player().locator("[data-picking]").waitFor()
}

/**
 * Four bytes are taken for each pixel and the alpha is dropped. In a picture of 4 by 2 the middle
 * is row 1, column 2: pixel 6, so bytes 24 to 26.
 */
function middleColour(png: Buffer): number[] {
  const { width, height, data } = decodePng(png)
  const at = 4 * (Math.floor(height / 2) * width + Math.floor(width / 2))
  return [...data.subarray(at, at + 3)]
}

before(async () => {
  await skipIntroduction()
  agent = await commandAgent()
  // A language that is neither the source nor the fallback, too, must leave the console empty.
  user = await openBrowser({ locale: "fr-FR" })
  user.page.setDefaultTimeout(PATIENCE_MS)
  // An init script runs before the page's own scripts, so the listener is there before the first
  // stretch can end.
  await user.page.addInitScript(`window.stretches = 0
    addEventListener("message", ({ data }) => data.kind === "focus-ended" && stretches++)`)
})

after(async () => {
  // Either may be unset if the setup failed halfway, hence the optional calls.
  await user?.browser.close()
  await agent?.close()
})

test("a region is marked, the agent edits its scene, and the player returns to the changed second", async () => {
  const { page } = user
  const codeDir = await writeCodeFolder("film", {
    "storyboard.json": boardOf(["tide", "moon"], 2),
    "settings.json": { ...SMALL, fps: 30, narration: false },
    "tide.tsx": scene("tide", "#00f"),
    "moon.tsx": scene("red", "#f00"),
  })
  ;({ jobId } = await agent.call("make_video", { codeDir, focus: { atSeconds: 2.5 } }))
  const { play } = await workWhen(agent, jobId, job => job.verification?.status === "passed")

  // The link alone brings the user to the second, and the agent learns of it.
  await page.goto(play.open.url)
  const linked = await workWhen(agent, jobId, job => job.presentation.level === "positioned")
  assert.deepEqual([linked.presentation.actualSeconds, linked.presentation.current], [2.5, true])
  await stretchesPlayed(1)
  // The moon scene begins at second 2 and counts its own frames: 0.5 seconds at 30 fps is frame
  // 15. Second 3 gives frame 30 in the same way.
  await picture("red:15")

  // Kept until after the second build, where `isConnected` tells whether this very element is
  // still in the page.
  const frame = await page.locator("#liveFrame").elementHandle()
  // The box is measured in the coordinates of the outer page, so it serves both the mouse and the
  // later screenshot clip.
  const moon = (await player().locator('h1:text("red:") >> xpath=preceding-sibling::div').boundingBox())!
  await page.mouse.move(moon.x + 0.3 * moon.width, moon.y + 0.3 * moon.height)
  await page.mouse.down()
  await page.mouse.move(moon.x + 0.7 * moon.width, moon.y + 0.6 * moon.height, { steps: 3 })
  await page.mouse.up()
  await part("note-mark").waitFor()
  await part("note-input").fill(NOTE)
  await part("save-note").click()
  await part("note-block").waitFor()

  const { review, editable } = await agent.call("get_job", { jobId, detail: true })
  const [note] = review.notes
  assert.deepEqual([review.notes.length, note.note, note.sceneId, note.status], [1, NOTE, "moon", "open"])
  assert.ok(Math.abs(note.start - 2.5) < 1 / 30, `the note stands at ${note.start}`)
  // The moon covers the right half, so the drag from 0.3 to 0.7 of its width starts at 0.5 + 0.3 ×
  // 0.5 = 0.65 of the picture and is 0.4 × 0.5 = 0.20 wide. Vertically it runs from 0.30 to 0.60.
  assert.deepEqual(
    note.rect.map((side: number) => side.toFixed(2)),
    ["0.65", "0.30", "0.20", "0.30"],
  )
  assert.deepEqual(middleColour(await readFile(resolve(workspaceDir(), note.shots.crop))), [255, 0, 0])
  assert.ok((await readFile(resolve(workspaceDir(), note.shots.frame))).length)

  await writeFile(join(editable.scenesDir, `${note.sceneId}.tsx`), scene("green", "#0f0"))
  const notes = [{ id: note.id, status: "done", agentReply: REPLY }]
  // A slip in the answer starts nothing, so the same request can be sent again.
  const request = { jobId, requestId: "green", focus: { atSeconds: 3 } }
  await agent.refused("make_video", { ...request, notes: [{ ...notes[0], id: "n99" }] })
  const { focus } = await agent.call("make_video", { ...request, notes })
  // The first presentation was positioned too, so the wait has to name the new request.
  const { presentation } = await workWhen(agent, jobId, positionedFor(focus.requestId))
  assert.equal(presentation.actualSeconds, 3)
  await stretchesPlayed(2)
  await picture("green:30")
  assert.deepEqual(middleColour(await page.screenshot({ clip: moon })), [0, 255, 0])
  assert.equal(await frame?.evaluate(element => element.isConnected), true, "the player's page was loaded again")

  // The reply holds tags. Finding it with the tags in its text shows that the page prints them and
  // does not render them as markup.
  await page.getByText(REPLY).waitFor()
  notesFile = (await part("review-location").getAttribute("title"))!
  const written = JSON.parse(await readFile(notesFile, "utf8"))
  assert.match(JSON.stringify(written.notes), new RegExp(`${NOTE}.*${REPLY}`))
})

test("the user learns that the notes file is malformed, and that it is well again", async () => {
  const sound = await readFile(notesFile, "utf8")
  await writeFile(notesFile, sound.replace(",", ""))
  // The browser was opened in French, so the warning is awaited in that language.
  await part("review-warning").filter({ hasText: "mal formé" }).waitFor()
  await writeFile(notesFile, sound)
  await part("review-warning").waitFor({ state: "hidden" })
  assert.deepEqual([user.problems, agent.faults], [[], []])
})
