/*
 * Tests the renderer from opening a browser to ending its session, and plays the task process as
 * well. Started normally it defines the tests; started with RENDER_TASK it draws a still and a
 * film through the desktop's windows and sends its findings to the parent. A page bundled once
 * into a temporary folder serves the tests that draw, and the child leaves its pictures there for
 * the parent to compare. Fake transports and a fake peer stand in where a test needs silence, a
 * timeout or a lost channel.
 */
import assert from "node:assert/strict"
import { fork } from "node:child_process"
import { EventEmitter } from "node:events"
import { mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { fileURLToPath } from "node:url"
import { bundle } from "../../../engine/bundle/index.ts"
import { groupMembers, processRows } from "../sandbox/browser-group.ts"
import { createRenderWorkerHost } from "./electron-render-host.ts"
import {
  closeRendererBrowser,
  createWorkerBridge,
  electronRendererIdentity,
  openRendererBrowser,
  type RenderBrowser,
  type RenderSessionOptions,
  type RenderTransport,
  rendererConcurrency,
  renderMedia,
  renderStill,
  selectComposition,
  setMainRendererFactory,
  withRendererBrowser,
} from "./electron-renderer.ts"
import { openOffscreenWindows } from "./offscreen-windows.fixture.ts"

const SHELL = { QUENLOMIR_RENDERER: "electron", QUENLOMIR_ELECTRON_VERSION: "40.1", QUENLOMIR_CHROMIUM_VERSION: "156" }
const PAGE = "engine/bundle/example/page.tsx"

// Awaited before anything else, so the child does its drawing and never registers the tests.
if (process.env.RENDER_TASK) await drawInShell(process.env.RENDER_TASK)
else defineTests()

/** What a task process does under the desktop's renderer; run by this file as a child of itself. */
async function drawInShell(folder: string) {
  const options: RenderSessionOptions = { quenlomirOrigin: process.env.PAGE_ORIGIN }
  const browser = await openRendererBrowser("chrome", options)
  const call = { serveUrl: join(folder, "page"), browser, logLevel: "error" } as const
  const composition = await selectComposition({ ...call, id: "board" })
  await renderStill({ ...call, composition, frame: 1, output: join(folder, "shell.png") })
  await renderMedia({ ...call, composition, codec: "h264", muted: true, outputLocation: join(folder, "shell.mp4") })
  await closeRendererBrowser(browser)
  // The record is still marked as terminated by the close above, so it cannot open another
  // browser.
  const again = await openRendererBrowser("chrome", options).catch(error => error.message)
  // Names no browser and runs outside withRendererBrowser, so the engine's own opening finds no
  // session to join.
  const lost = await selectComposition({ serveUrl: call.serveUrl, id: "board" }).catch(error => error.message)
  // Disconnects only once the answer is handed over; an open channel could keep the child from
  // exiting.
  process.send!({ type: "answer", metrics: browser.quenlomirMetrics, again, lost }, () => process.disconnect())
}

function defineTests() {
  let folder: string

  before(async () => {
    folder = await mkdtemp(join(tmpdir(), "renderer-"))
    await bundle({ root: ".", entry: PAGE, outDir: join(folder, "page") })
  })
  after(() => rm(folder, { recursive: true, force: true }))

  test("a browser that the engine opens during a session belongs to it and ends with it", async () => {
    const configured: RenderBrowser[] = []
    // The callback also chooses the path: without it a headless browser is opened outside any
    // family.
    const options: RenderSessionOptions = { quenlomirConfigureBrowser: browser => configured.push(browser) }
    const first = await openRendererBrowser("chrome", options)
    // The engine's later openings copy the record but share this very set, so it shows the family
    // at each moment.
    const family = options.quenlomirFamily!
    const serveUrl = join(folder, "page")
    const composition = await withRendererBrowser(first, () => selectComposition({ serveUrl, id: "board" }))
    assert.equal(composition.width, 64)
    // One call for the first browser and one for the browser the engine opened by itself. The
    // latter has left the family again, since closing removes it.
    assert.equal(configured.length, 2)
    assert.deepEqual([...family], [first])

    const late = withRendererBrowser(first, () => selectComposition({ serveUrl, id: "board" }))
    // Attached before the session ends, so the rejection is never left unhandled.
    const lateFailure = assert.rejects(late, { message: "Render session terminated during open" })
    // Puts the close in the middle of the launch. Before the launch began, the refusal would read
    // "refusing recovery" instead.
    await new Promise(resolve => setTimeout(resolve, 20))
    await closeRendererBrowser(first)
    await lateFailure
    assert.equal(family.size, 0)
    assert.equal(groupMembers(await processRows(), first.pid!), 0)
    await assert.rejects(openRendererBrowser("chrome", options), {
      message: "Render session terminated; refusing recovery",
    })
  })

  test("the desktop's windows draw the same picture, for a task that reaches them over its channel", async () => {
    const windows = await openOffscreenWindows()
    const host = createRenderWorkerHost({ createWindow: windows.createWindow, versions: { chrome: "156" } })
    // The host accepts only a loopback origin that names its port.
    const env = { ...process.env, ...SHELL, RENDER_TASK: folder, PAGE_ORIGIN: "http://127.0.0.1:4000" }
    // Advanced serialization carries a screenshot's Buffer as bytes; JSON would turn it into a
    // plain object.
    const child = fork(fileURLToPath(import.meta.url), { serialization: "advanced", env })
    host.connect(child)
    try {
      const answer = await new Promise<any>((resolve, reject) => {
        // The renderer's own messages share this channel, hence the check of the type. An exit
        // after the answer rejects a settled promise, which has no effect.
        child.on("message", (message: any) => message.type === "answer" && resolve(message))
        child.once("exit", code => reject(new Error(`the task ended with ${code}`)))
      })
      assert.equal(answer.again, "Electron render session terminated; refusing recovery")
      assert.equal(answer.lost, "Electron recovery missing render-session context; refusing Chrome")
      assert.equal(answer.metrics.screenshots, answer.metrics.host.screenshots)
      assert.equal(windows.open(), 0)

      const serveUrl = join(folder, "page")
      // SHELL went only into the child's environment, so here a headless browser draws the frame
      // that the child's picture must match byte for byte.
      const composition = await selectComposition({ serveUrl, id: "board" })
      const { buffer } = await renderStill({ serveUrl, composition, frame: 1 })
      assert.deepEqual(await readFile(join(folder, "shell.png")), buffer)
    } finally {
      child.kill()
      host.dispose()
      await windows.close()
    }
  })

  test("ending a session does not wait for a window that never answers", async t => {
    Object.assign(process.env, SHELL)
    // The variables and the factory hold for the whole process and would send later openings to
    // this fake transport.
    t.after(() => {
      for (const name of Object.keys(SHELL)) delete process.env[name]
      setMainRendererFactory(null)
    })
    let isMute = false
    setMainRendererFactory(() => {
      // Fixed when the transport is made: the first browser goes on answering after isMute
      // changes, and the second never answers.
      const answers = !isMute
      const transport: RenderTransport = {
        send(text) {
          const { id } = JSON.parse(text)
          if (answers) setImmediate(() => transport.onmessage?.(JSON.stringify({ id, result: {} })))
        },
        close: () => transport.onclose?.(),
      }
      return transport
    })
    const options: RenderSessionOptions = {}
    const browser = await openRendererBrowser("chrome", options)
    isMute = true
    const replacement = assert.rejects(openRendererBrowser("chrome", options), /Target closed/)
    // Gives the second opening time to register its transport and wait for its first answer.
    // Ending the session must close that transport before it waits for the opening, or neither
    // would finish.
    await new Promise(setImmediate)
    await closeRendererBrowser(browser)
    await replacement
    assert.equal(options.quenlomirFamily!.size, 0)
  })

  test("a host that does not answer fails the request, and a lost one everything", async t => {
    const peer = Object.assign(new EventEmitter(), {
      connected: true,
      sent: [] as any[],
      send(message: unknown) {
        peer.sent.push(message)
        return true
      },
    })
    // Enabled before the request, so that its timeout runs on the mocked clock and 30 seconds pass
    // in one tick.
    t.mock.timers.enable({ apis: ["setTimeout"] })
    const bridge = createWorkerBridge(peer)
    const late = bridge.open({ quenlomirOrigin: "http://127.0.0.1:1", externalNetwork: true })
    t.mock.timers.tick(30_000)
    await assert.rejects(late, { message: "Electron host open timeout" })
    const [{ requestId, options }] = peer.sent
    assert.deepEqual(options, { origins: ["http://127.0.0.1:1"], externalNetwork: true })
    // An answer to the request that has already timed out; the next opening must work regardless.
    peer.emit("message", { type: "electron-render", requestId, result: {} })

    const opening = bridge.open({})
    const { browserId, requestId: second } = peer.sent.at(-1)
    peer.emit("message", { type: "electron-render", requestId: second, result: {} })
    const transport = await opening
    const heard: string[] = []
    transport.onmessage = text => void heard.push(text)
    transport.onclose = () => void heard.push("closed")
    // The byte 255 never occurs in UTF-8 text, so the picture would not survive being read as a
    // string. The bridge has to put it back into the result as base64, here "AP8H".
    const screenshot = Buffer.from([0, 255, 7])
    const payload = { id: 1, result: {} }
    peer.emit("message", { type: "electron-render", action: "cdp", browserId, payload, screenshot })
    assert.equal(JSON.parse(heard[0]).result.data, screenshot.toString("base64"))

    // Still unanswered when the channel goes. The mocked clock stands still, so only the
    // disconnect can reject it.
    const waiting = assert.rejects(bridge.open({}), { message: "Electron render host disconnected" })
    peer.emit("disconnect")
    await waiting
    assert.equal(heard.at(-1), "closed")
    await assert.rejects(bridge.open({}), /requires desktop task-worker IPC; no Chrome fallback/)
  })

  test("one or two windows draw at once in the desktop, as many browsers as asked elsewhere", () => {
    const concurrency = (asked: number, fixed = "") =>
      rendererConcurrency(asked, { ...SHELL, QUENLOMIR_RENDER_CONCURRENCY: fixed })
    // Four asked falls back to one, two stays two, and a fixed "2" overrules the one asked. An
    // empty setting counts as none.
    assert.deepEqual([concurrency(4), concurrency(2), concurrency(1, "2")], [1, 2, 2])
    // A fixed value outside the range throws, where a requested one would quietly become 1.
    assert.throws(() => concurrency(1, "3"), { message: "Electron renderer concurrency must be 1 or 2" })
    assert.equal(rendererConcurrency(4, {}), 4)
    assert.equal(electronRendererIdentity({}), null)
    assert.equal(
      electronRendererIdentity(SHELL),
      "electron-debugger-v1:electron=40.1:chromium=156:remotion=4.0.523:mas=false",
    )
    assert.throws(() => electronRendererIdentity({ QUENLOMIR_RENDERER: "electron" }), /requires host version identity/)
  })
}
