// How the real application starts and ends, in each of the ways in which it can run its tasks.
import assert from "node:assert/strict"
import { existsSync, readFileSync, rmSync } from "node:fs"
import { join } from "node:path"
import { afterEach, test } from "node:test"
import { type Agent, boardOf, SMALL, writeCodeFolder } from "../service/agents/mcp/agent.fixture.ts"
import { run } from "../service/base/common.ts"
import { dataDir } from "../service/base/disk/paths.ts"
import { getJob, jobPath } from "../service/workspace/jobs/job-store.ts"
import type { OpenReceipt } from "../service/workspace/jobs/open-receipts.ts"
import { workWhen } from "../web/work/loop.fixture.ts"
import {
  type Application,
  hostedAgent,
  hostRecord,
  PATIENCE_MS,
  processesOfThisTest,
  scratchDesktop,
  startApplication,
  until,
} from "./application.fixture.ts"

/**
 * One scratch desktop serves all tests of the file, while application and agent are replaced at
 * every start. The tests therefore depend on the clean-up after each.
 */
const desktop = await scratchDesktop()
let application: Application
let agent: Agent
let films = 0

/**
 * The order matters: the agent is connected only once the application reports that it is ready.
 */
async function open(env: NodeJS.ProcessEnv = {}): Promise<void> {
  application = startApplication([], env)
  await application.ready()
  agent = await hostedAgent()
}

/** Each is another, so that none is taken from the cache. */
async function exportFilm(seconds: number): Promise<string> {
  // The number goes into the folder name and into the drawn text, so both the project and its
  // pictures differ from film to film.
  const name = `film${++films}`
  const codeDir = await writeCodeFolder(name, {
    "storyboard.json": boardOf(["tide", "moon"], seconds),
    "settings.json": { ...SMALL, narration: false },
    "tide.tsx": `export default ({ frame }) => <div style={{ position: "absolute", inset: 0, background: "#00f" }}>${name} {frame}</div>`,
  })
  // Only the job's id is taken from the answer; each test waits for the work in its own way.
  return (await agent.call("make_video", { codeDir, compileOnly: false, preview: false })).jobId
}

/**
 * Undefined while no task runs, so it serves directly as a condition for until, which hands back
 * the process once there is one.
 */
const taskProcess = () => processesOfThisTest().find(({ command }) => command.includes("--task-worker"))

async function quit(answer: "cancel" | "wait"): Promise<void> {
  // The answer must be prepared before the signal, because the quit may ask at once.
  desktop.answerDialogs(answer === "cancel" ? "" : null)
  application.child.kill("SIGTERM")
  await until(() => !application.isRunning())
  // Exit code 0 shows the orderly quit. A second signal would have ended the process with 130, a
  // failed start with 1.
  assert.equal(await application.ended, 0, application.output())
}

/**
 * Asks the running application over HTTP, with the address and token from its own host record, so
 * it works only while the application is up.
 */
async function receipts(): Promise<OpenReceipt[]> {
  const { url, token } = hostRecord()
  const answer = await fetch(new URL("/sorvane/opens", url), { headers: { Authorization: `Bearer ${token}` } })
  return (await answer.json()).receipts
}

// Runs after failed tests too, and after those that never connected an agent. The record is
// removed last, so the next test cannot find that of an application that is gone.
afterEach(async () => {
  await agent?.close()
  // It waits until no process is left.
  await application.kill()
  rmSync(join(dataDir(), "workbench.json"), { force: true })
})

test("eight starts at once give one application, and every later link arrives", async () => {
  // The job does not exist, so the link arrives and leaves a receipt but opens nothing. The second
  // tells the links apart.
  const link = (second: number) => `sorvane://open?job=absent&live=1&t=${second}`
  const starts = Array.from({ length: 8 }, (_, second) => startApplication([link(second)]))
  // Which of the eight gets the lock is open. The test waits until seven have given up and takes
  // the one left.
  await until(() => starts.filter(start => start.isRunning()).length === 1)
  application = starts.find(start => start.isRunning())!
  await application.ready()
  const others = starts.filter(start => start !== application)
  assert.deepEqual(await Promise.all(others.map(({ ended }) => ended)), Array(7).fill(0))
  // Only some receipt is asked for, not eight: before the application is ready a later link
  // replaces an earlier one.
  assert.ok((await receipts()).length)

  await Promise.all([20, 21, 22].map(second => startApplication([link(second)]).ended))
  // A receipt without seconds drops out here, since null >= 20 is false. The three starts race, so
  // the numbers are sorted before the comparison.
  const later = (await receipts()).filter(({ seconds }) => seconds! >= 20)
  assert.deepEqual(later.map(({ seconds }) => seconds).sort(), [20, 21, 22])
  await until(() => desktop.dialogsShown().includes("--warning"))
})

test("a quit with tasks cancels them or waits for them, as the user chooses", async () => {
  await open()
  // Sixty seconds of film are long enough that neither is finished at the quit. One is being
  // worked on and the other waits, which gives the 2 and the 1 in the dialog.
  const cancelled = [await exportFilm(60), await exportFilm(60)]
  // Without this wait the quit could come before the first film has begun, and both would count as
  // waiting.
  await until(taskProcess)
  await quit("cancel")
  assert.match(desktop.dialogsShown(), /Unfinished: 2, of which waiting: 1/)
  for (const id of cancelled) assert.equal((await getJob(id)).status, "cancelled")
  await until(() => !processesOfThisTest().length)

  await open()
  const awaited = await exportFilm(0.4)
  await quit("wait")
  // The process has ended by now, so the finished film proves that the quit waited for it.
  assert.ok(existsSync(join(jobPath(awaited), "preview.mp4")))
})

/**
 * The last entry is matched against the command line of the task process and shows that the tasks
 * really run in the way that is meant.
 */
const WAYS: [string, NodeJS.ProcessEnv, start: RegExp][] = [
  ["offline", { PXN_OFFLINE: "1" }, /worker-runtime\.js/],
  [
    "the store edition, drawing in its own windows",
    { QUENLOMIR_CHANNEL: "mas", QUENLOMIR_RENDERER: "electron" },
    /utility-entry\.js/,
  ],
]
for (const [way, env, start] of WAYS) {
  test(`${way}: a film is exported; killed during the next, nothing stays and the next start is clean`, async () => {
    await open(env)
    const id = await exportFilm(0.4)
    assert.match((await until(taskProcess)).command, start)
    await workWhen(agent, id, job => job.status === "done", PATIENCE_MS)
    const pixel = join(desktop.root, "pixel.rgb")
    // The crop has no position and so takes the centre. One frame of 2 by 2 pixels in rgb24 gives
    // 12 bytes, and the first three are one pixel's red, green and blue.
    const middle = ["-vf", "crop=2:2,format=rgb24", "-frames:v", "1", "-f", "rawvideo", "-y", pixel]
    await run("ffmpeg", ["-i", join(jobPath(id), "preview.mp4"), ...middle])
    const [red, green, blue] = readFileSync(pixel)
    // The scene is #00f, that is 0, 0, 255. The margins allow for what video encoding does to a
    // colour.
    assert.ok(red < 20 && green < 20 && blue > 230, `${[red, green, blue]}`)
    // These are drawn by the main process itself.
    assert.match(JSON.stringify(await agent.call("preview_scene", { jobId: id, atSeconds: 0.1 })), /\.png/)

    const cut = await exportFilm(60)
    // Waits for ffmpeg so that the kill falls into the middle of the work.
    await until(() => processesOfThisTest().some(({ command }) => command.includes("ffmpeg")))
    await agent.close()
    await application.kill()
    await open(env)
    // The killed process could not write this status itself; the next start gives it to the
    // unfinished job.
    assert.equal((await getJob(cut)).status, "interrupted")
  })
}

test("drawing in its own windows, the application refuses to be debugged from outside", async () => {
  // Not through open, which waits for an application that is ready; this one ends during its
  // start, with the 1 of a failed launch.
  application = startApplication(["--remote-debugging-port=0"], { QUENLOMIR_RENDERER: "electron" })
  assert.equal(await application.ended, 1)
  assert.match(application.output(), /forbids remote CDP endpoints/)
})
