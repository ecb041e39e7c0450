// One run of the real application: a user in its window, an agent on its host, and links from the command line.
import assert from "node:assert/strict"
import { execFile } from "node:child_process"
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs"
import { get } from "node:http"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { promisify } from "node:util"
import type { Page } from "playwright-core"
import type { BridgeAnswer, BridgeMethod, BridgeRequest } from "../contracts/workbench/routes.ts"
import { type Agent, boardOf, SMALL, writeCodeFolder } from "../service/agents/mcp/agent.fixture.ts"
import { appDir, dataDir } from "../service/base/disk/paths.ts"
import { jobPath } from "../service/workspace/jobs/job-store.ts"
import { positionedFor, workWhen } from "../web/work/loop.fixture.ts"
import {
  type Application,
  hostedAgent,
  hostRecord,
  leavePage,
  processesOfThisTest,
  scratchDesktop,
  startApplication,
  until,
  workbenchPage,
} from "./application.fixture.ts"

/**
 * Prints its own name and the frame number as text, so a test can read off the player which
 * version of a scene is drawn and at which frame. `scene("tide")` at frame 15 reads "tide:15".
 */
const scene = (name: string) => `export default ({ frame }) => (
  <div style={{ position: "absolute", inset: 0, background: "#fff", color: "#000" }}><h1>${name}:{frame}</h1></div>
)`

/**
 * Has to run before the application starts: it rewrites `process.env`, and `startApplication`
 * hands the child a copy of it.
 */
const desktop = await scratchDesktop()
let application: Application
let page: Page
let agent: Agent
let jobId: string

/**
 * Reads `page` at each call, so after a test has put a new window's page into that variable the
 * helpers follow it.
 */
const part = (name: string) => page.locator(`[data-zr="${name}"]`)
/**
 * `exact` counts for strings only; a pattern brings its own anchors. The wait lasts as long as the
 * default that `workbenchPage` sets.
 */
const picture = (text: string | RegExp) => page.frameLocator("#liveFrame").getByText(text, { exact: true }).waitFor()
/**
 * The request is written into the script as JSON, so it can hold only what JSON can. Bytes need an
 * expression of their own, as in the test of the asset library.
 */
const ask = (group: BridgeMethod, request: BridgeRequest): Promise<BridgeAnswer> =>
  page.evaluate(`api.${group}(${JSON.stringify(request)})`)
/**
 * Undefined while the browser is down, in spite of the `!`. The crash test counts on that with
 * `now?.pid`.
 */
const windowBrowser = () => processesOfThisTest().find(({ command }) => command.includes("--no-startup-window"))!

/**
 * `get` of node:http sends the `host` header as given, on which the cases below depend. `resume`
 * drains the body, so that the connection isn't held by an answer nobody reads.
 */
const statusOf = (url: string, headers: Record<string, string>) =>
  new Promise((resolve, reject) =>
    get(url, { headers }, answer => resolve(answer.resume().statusCode)).on("error", reject),
  )

before(async () => {
  application = startApplication(["--remote-debugging-port=0"])
  await application.ready()
  page = await workbenchPage()
  agent = await hostedAgent()
})

// `agent` is unset if `before` failed early. After the quit test the process has already ended,
// and `kill` then finds nothing left to wait for.
after(async () => {
  await agent?.close()
  await application.kill()
})

// The tests share one application and build on each other: this one unlocks the making of jobs,
// the next sets `jobId`, and the last ends the process.
test("nothing is drafted before the first run, and everything after it", async () => {
  const text = { url: "/api/jobs/text", method: "POST", body: { source: "" } }
  // Sent twice unchanged. 409 before and 400 after show that the second refusal no longer comes
  // from the check for the first run.
  const refused = await ask("createJob", text)
  assert.deepEqual([refused.status, refused.body.code], [409, "FIRST_RUN_REQUIRED"])
  const choice = { mode: "mcp", engine: "subtitles", language: "en", boundaryAccepted: true }
  const completed = await ask("settings", { body: { firstRun: { action: "complete", inline: true, ...choice } } })
  assert.deepEqual(completed, { status: 200, body: { ok: true } })
  assert.equal((await ask("createJob", text)).status, 400)
})

test("the agent's film opens, is annotated, changed at that second, exported and saved", async () => {
  // The scene "moon" first draws the word "red", so that the later change to "green" can be seen
  // in the picture.
  const codeDir = await writeCodeFolder("film", {
    "storyboard.json": boardOf(["tide", "moon"], 1),
    "settings.json": { ...SMALL, fps: 30, narration: false },
    "tide.tsx": scene("tide"),
    "moon.tsx": scene("red"),
  })
  ;({ jobId } = await agent.call("make_video", { codeDir, focus: { atSeconds: 1.5 } }))
  await workWhen(agent, jobId, job => job.presentation?.level === "positioned")
  await picture(/^red:\d+$/)
  await part("note-input").fill("Make it green")
  await part("save-note").click()
  await part("note-block").waitFor()

  const { review } = await agent.call("get_job", { jobId, detail: true })
  // Changed in the job's own folder, not in `codeDir`: the call that follows names the job alone.
  writeFileSync(join(jobPath(jobId), "scenes", "moon.tsx"), scene("green"))
  const notes = [{ id: review.notes[0].id, status: "done", agentReply: "It is green now" }]
  const { focus } = await agent.call("make_video", { jobId, notes, focus: { atSeconds: 1.2 } })
  // Waits for this call's own request. A level of "positioned" by itself was already reached when
  // the film opened.
  await workWhen(agent, jobId, positionedFor(focus.requestId))
  await picture(/^green:\d+$/)
  await page.getByText("It is green now").waitFor()

  const saved = join(desktop.root, "潮汐 film.mp4")
  // Must be set before the download is clicked, since the dialog's script answers at once with
  // whatever stands in its file, and until now that is a cancel.
  desktop.answerDialogs(saved)
  await part("export.panel").locator("> summary").click()
  await part("export.start").click()
  await part("export.download").click()
  await until(() => existsSync(saved))
  assert.deepEqual(readFileSync(saved), readFileSync(join(jobPath(jobId), "preview.mp4")))
})

test("a file's bytes cross the bridge", async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><rect width="8" height="8"/></svg>'
  const file = `{name: "方块.svg", bytes: new TextEncoder().encode(${JSON.stringify(svg)})}`
  const { status, body }: BridgeAnswer = await page.evaluate(
    `api.settings({url: "/api/assets/library", method: "POST", body: {file: ${file}}})`,
  )
  assert.equal(status, 201, JSON.stringify(body))
  assert.equal(await page.evaluate(`fetch("/asset-files/${body.id}").then(answer => answer.status)`), 200)
})

test("only the workbench reaches the bridge, only the window the pages, only agents the host", async () => {
  // The player is the frame that isn't the main one. `typeof` gives "undefined" for an undeclared
  // name instead of throwing, and the async wrapper turns the throw of `top.api` into a rejection
  // whose name can be compared.
  const player = page.frames().find(frame => frame !== page.mainFrame())!
  const reach = await player.evaluate(`(async () => [
    typeof globalThis.api?.subscribe, typeof __shellCall, await (async () => top.api)().catch(error => error.name),
    await fetch("http://quenlomir.localhost/", { credentials: "include" }).then(() => "read", () => "refused"),
  ])()`)
  assert.deepEqual(reach, ["undefined", "undefined", "SecurityError", "refused"])
  assert.deepEqual(await page.evaluate(`[typeof __shellCall, open("/"), document.cookie]`), ["undefined", null, ""])

  const { url, token } = hostRecord()
  // Neither address may replace the workbench: afterwards the bridge still answers and the URL
  // still names the job.
  for (const address of [url, `/jobs/${jobId}/report.json`]) await page.evaluate(`location.href = "${address}"`)
  assert.equal((await ask("listJobs", {})).status, 200)
  assert.match(page.url(), /\/\?job=/)

  // The pages' real address is read from the browser's host mapping: of "MAP name address" the
  // pattern captures the second word.
  const pages = `http://${/MAP \S+ (\S+)/.exec(windowBrowser().command)![1]}/index.html`
  const authorization = `Bearer ${token}`
  const opens = new URL("/sorvane/opens", url).href
  // The row with 200 is the measure for the other three of the host: each differs from it in one
  // header, the token, the origin or the host.
  const cases: [string, Record<string, string>, number][] = [
    [pages, { host: "quenlomir.localhost" }, 403],
    [pages, { host: "quenlomir.localhost", cookie: `shell=${"0".repeat(64)}` }, 403],
    [opens, { authorization }, 200],
    [opens, { authorization: `${authorization}0` }, 401],
    [opens, { authorization, origin: "http://quenlomir.localhost" }, 403],
    [opens, { authorization, host: "example.com" }, 403],
  ]
  for (const [address, headers, status] of cases) assert.equal(await statusOf(address, headers), status, address)
})

test("`sorvane open` brings a closed window back, and hears that it stands at the second", async () => {
  await page.close()
  const command = [join(appDir(), "cli", "sorvane.mjs"), "open", jobId, "--at", "0.5", "--json"]
  const open = async () => JSON.parse((await promisify(execFile)(process.execPath, command)).stdout)
  let outcome = await open()
  page = await workbenchPage()
  // Half a second at the film's 30 frames a second is frame 15.
  await picture("tide:15")
  // On a busy machine the command gives up before a whole new window stands.
  if (outcome.level !== "positioned") outcome = await open()
  assert.deepEqual([outcome.channel, outcome.level, outcome.actualSeconds], ["app", "positioned", 0.5])
})

test("a crashed page and a killed browser come back with the work open", async () => {
  await ask("settings", { body: { crashReportEnabled: true } })
  // Matches the flag and the window's profile folder in either order, which leaves out renderers
  // of browsers with another profile.
  const renderers = () =>
    processesOfThisTest().filter(({ command }) =>
      /--type=renderer.*shell.windows|shell.windows.*--type=renderer/.test(command),
    )
  // First the renderers alone are killed, then the whole browser.
  for (const victims of [renderers, () => [windowBrowser()]]) {
    // A mark that only the old document carries: if it is gone, the page was really loaded anew.
    await page.evaluate("window.isOld = true")
    await leavePage()
    const killed = victims()
    for (const { pid } of killed) process.kill(pid, "SIGKILL")
    // Waits until a renderer runs again and no current victim has a killed pid. Without this the
    // driver could meet the dying page.
    await until(() => renderers().length && !victims().some(now => killed.some(({ pid }) => pid === now?.pid)))
    page = await workbenchPage()
    await picture(/^tide:\d+$/)
    assert.equal(await page.evaluate("window.isOld"), undefined)
  }
  assert.ok(existsSync(join(dataDir(), "crash")))
})

test("a link opens a local file once its user has agreed, and `sorvane open` needs no question", async () => {
  const downloads = join(desktop.root, "Downloads")
  const [linked, own] = ["linked.html", "own.html"].map(name => join(downloads, name))
  mkdirSync(downloads)
  for (const file of [linked, own]) writeFileSync(file, "<h1>Tide</h1>")
  // Counts by splitting: two questions give three pieces, less one.
  const questions = () => desktop.dialogsShown().split("--question").length - 1
  const { url, token } = hostRecord()
  /** As any page can send it. */
  async function follow(path: string) {
    // A second process with the link as its argument has to end by itself; the outcome is then
    // read from the host of the running one.
    await startApplication([`sorvane://open?path=${encodeURIComponent(path)}`]).ended
    return until(async () => {
      const headers = { authorization: `Bearer ${token}` }
      const { receipts } = await (await fetch(new URL("/sorvane/opens", url), { headers })).json()
      const last = receipts.at(-1)
      // "received" is still on the way, so polling goes on until the last receipt is for this path
      // and has a final status.
      return last?.path === path && last.status !== "received" && [last.status, last.code]
    })
  }
  const before = questions()
  desktop.answerDialogs(null)
  // The same file by a detour through /proc. The dialog must show the plain path, which the next
  // check finds at the start of a line.
  assert.deepEqual(await follow(`/proc/${process.pid}/root${linked}`), ["failed", "PREVIEW_DECLINED"])
  assert.ok(desktop.dialogsShown().includes(`\n${linked} `), desktop.dialogsShown())
  // Anything but null lets the dialog's script exit with 0, which is consent.
  desktop.answerDialogs("")
  assert.deepEqual(await follow(linked), ["opened", undefined])
  assert.equal(questions(), before + 2)

  // Back to declining, so a question asked by mistake would also fail the opening. The count stays
  // at two, even for the link to `own` after the command has opened it.
  desktop.answerDialogs(null)
  const command = [join(appDir(), "cli", "sorvane.mjs"), "open", own, "--json"]
  const { ok, channel } = JSON.parse((await promisify(execFile)(process.execPath, command)).stdout)
  assert.deepEqual([ok, channel], [true, "app"])
  assert.deepEqual(await follow(own), ["opened", undefined])
  assert.equal(questions(), before + 2)
})

test("the menu's quit leaves no process and no record", async () => {
  await page.keyboard.press("F10")
  // The page goes while the click is still being confirmed.
  await page
    .getByRole("menuitem", { name: "Quit Sorvane" })
    .dispatchEvent("click")
    .catch(() => {})
  await until(() => !application.isRunning())
  // The code would be null if a signal had ended it.
  assert.equal(await application.ended, 0)
  await until(() => !processesOfThisTest().length)
  assert.equal(existsSync(join(dataDir(), "workbench.json")), false)
})
