/*
 * Drives the transport and the render host with windows that exist only in memory. The first test
 * sends protocol commands through `connect` and plays the shell's part by emitting on a window's
 * page. The second talks to the host over imitated process channels, two tasks sharing one host.
 * Both compare refusals word for word, so changing an error text breaks them.
 */
import assert from "node:assert/strict"
import { randomUUID } from "node:crypto"
import { EventEmitter } from "node:events"
import { test } from "node:test"
import { setImmediate as nextStep } from "node:timers/promises"
import { createDebuggerTransport, type OffscreenWindow } from "./electron-debugger-transport.ts"
import { createRenderWorkerHost } from "./electron-render-host.ts"

/**
 * `page` and `debugger` are one object: what a test emits on `page` reaches the listeners that the
 * transport put on the debugger.
 */
type FakeWindow = OffscreenWindow & { page: EventEmitter; isVisible: boolean }

function createWindow(): FakeWindow {
  const events = new EventEmitter()
  const page = new EventEmitter()
  let isDestroyed = false
  const window: FakeWindow = {
    page,
    isVisible: false,
    debugger: Object.assign(page, {
      attach() {},
      detach() {},
      // Echoes what it was given, so a test can read under which native session a command arrived.
      send: async (method: string, params?: object, child?: string) =>
        method === "Page.captureScreenshot" ? { data: "AP8H" } : { method, params, child },
    }) as any,
    url: () => "http://127.0.0.1:4000/",
    visible: () => window.isVisible,
    destroyed: () => isDestroyed,
    destroy() {
      // Set before the event, so that listeners already see a destroyed window and do not destroy
      // it again.
      isDestroyed = true
      events.emit("closed")
    },
    on: (event, listener) => events.on(event, listener),
  }
  return window
}

/**
 * `send` gives the result or, after a refusal, the bare error text, so both can be compared
 * directly. It looks again after each turn of the event loop and has no limit of its own: a
 * command without an answer would hang the test.
 */
function connect() {
  const windows: FakeWindow[] = []
  const transport = createDebuggerTransport({
    createWindow: async () => {
      windows.push(createWindow())
      return windows.at(-1)!
    },
  })
  const heard: any[] = []
  transport.onmessage = text => void heard.push(JSON.parse(text))
  let id = 0
  const send = async (method: string, params = {}, sessionId?: string) => {
    // Kept apart from `id`, which moves on if another command is sent during the wait.
    const own = ++id
    transport.send(JSON.stringify({ id: own, method, params, sessionId }))
    assert.ok(!heard.some(message => message.id === own), "no answer before send has returned")
    for (;;) {
      const answer = heard.find(message => message.id === own)
      if (answer) return answer.error?.message ?? answer.result
      await nextStep()
    }
  }
  const events = (method: string) => heard.filter(message => message.method === method)
  return { transport, windows, send, events }
}

test("windows look like the pages of one browser, which nobody can close from there", async () => {
  const { transport, windows, send, events } = connect()
  const { targetId } = await send("Target.createTarget", { url: "about:blank" })
  // The page was made before discovery began, so the first call has to announce it and the second
  // must not do so again.
  await send("Target.setDiscoverTargets", { discover: true })
  await send("Target.setDiscoverTargets", { discover: true })
  assert.equal(events("Target.targetCreated").length, 1)
  const { sessionId } = await send("Target.attachToTarget", { targetId, flatten: true })
  assert.deepEqual(await send("Target.attachToTarget", { targetId, flatten: true }), { sessionId })

  // The shell reports a worker by its own name. The engine must see the longer one, commands to
  // that must arrive as "worker", and the worker's events must come back under the longer name.
  windows[0].page.emit("message", "Target.attachedToTarget", { sessionId: "worker" })
  const child = events("Target.attachedToTarget").at(-1).params.sessionId
  assert.equal(child, `${targetId}:worker`)
  assert.equal((await send("Runtime.enable", {}, child)).child, "worker")
  windows[0].page.emit("message", "Runtime.consoleAPICalled", {}, "worker")
  assert.equal(events("Runtime.consoleAPICalled")[0].sessionId, child)

  // A second page, needed to show that one page's session cannot activate another. It is also
  // still open when the transport closes at the end.
  const other = (await send("Target.createTarget", { url: "about:blank" })).targetId
  // The last case names the page's own session, which has no native name and is therefore no
  // child.
  const refusals: [method: string, params: object, session: string | undefined, message: string][] = [
    ["Browser.close", {}, undefined, "Unsupported browser command: Browser.close"],
    ["Browser.close", {}, sessionId, "Unsupported browser command: Browser.close"],
    ["Page.enable", {}, "nobody", "Target closed: unknown session"],
    ["Target.createTarget", { url: "https://example.com" }, undefined, "Only owned about:blank pages are supported"],
    ["Target.attachToTarget", { targetId }, undefined, "Unknown target or non-flat attachment"],
    ["Target.getTargetInfo", { targetId: "?" }, undefined, "Unknown target"],
    ["Target.activateTarget", { targetId: other }, sessionId, "Target belongs to another page"],
    ["Target.detachFromTarget", { sessionId }, sessionId, "Unknown child session"],
  ]
  for (const [method, params, session, message] of refusals) assert.equal(await send(method, params, session), message)

  assert.deepEqual(await send("Page.captureScreenshot", {}, sessionId), { data: "AP8H" })
  windows[0].isVisible = true
  assert.equal(await send("Page.captureScreenshot", {}, sessionId), "Offscreen page became visible")
  windows[0].destroy()
  // The session went with its window, so the lookup fails before the window is even asked.
  assert.equal(await send("Page.enable", {}, sessionId), "Target closed: unknown session")
  assert.equal(events("Target.targetDestroyed").length, 1)
  transport.close()
  // The first was destroyed by the test, the second by `close`.
  assert.ok(windows.every(window => window.destroyed()))
})

test("a task reaches only its own browsers, and those only pages of this computer", async () => {
  const host = createRenderWorkerHost({ createWindow: async () => createWindow(), versions: { chrome: "156" } })
  const createTask = () => {
    const heard: any[] = []
    // Stands for the connection to a worker process: an emitter for what the task says, and a
    // `send` that reports success a turn later through its callback.
    const channel = Object.assign(new EventEmitter(), {
      connected: true,
      send(message: any, done: (error: Error | null) => void) {
        heard.push(message)
        setImmediate(done, null)
        return true
      },
    })
    host.connect(channel)
    const say = async (message: object) => {
      channel.emit("message", { type: "electron-render", ...message })
      // The host answers later, so this waits a moment and takes the newest message. Calls must
      // therefore follow one another; two at once could read each other's answers.
      await new Promise(resolve => setTimeout(resolve, 10))
      return heard.at(-1)
    }
    return { channel, heard, say }
  }
  const [first, second] = [createTask(), createTask()]
  const browserId: string = randomUUID()
  // Always speaks as the first task and by default with the same browser id, which the duplicate
  // case below relies on.
  const open = (origins: string[], id = browserId) =>
    first.say({ action: "open", browserId: id, requestId: randomUUID(), options: { origins } })
  // One fault each: no port, a path after the port, another scheme, an address beyond this
  // computer.
  const tooWide = ["http://127.0.0.1", "http://127.0.0.1:4000/page", "https://127.0.0.1:4000", "http://10.0.0.1:4000"]
  for (const origin of tooWide) {
    assert.equal((await open([origin])).error, "Render host requires exact loopback origins", origin)
  }
  // The same id was refused four times before, so a refused opening must not leave it taken.
  assert.deepEqual((await open(["http://localhost:4000"])).result, { versions: { chrome: "156" } })
  assert.equal((await open([])).error, "Duplicate browser")
  assert.equal((await open([], "../x")).error, "Invalid browser identity")

  const payload = JSON.stringify({ id: 1, method: "Browser.getVersion" })
  // The second task names a browser that exists but belongs to the first. It hears "closed", as if
  // there were none.
  assert.equal((await second.say({ action: "cdp", browserId, payload })).action, "closed")
  assert.match((await first.say({ action: "cdp", browserId, payload })).payload, /Chrome\/156/)
  const closed = await first.say({ action: "close", browserId, requestId: randomUUID() })
  assert.equal(closed.result.remainingBrowsers, 0)
  // Only the first task's question was counted; the second's did not reach this browser.
  assert.equal(closed.result.metrics.commands, 1)
  host.dispose()
  // The channel outlives the host here, so a listener left behind would show.
  assert.equal(first.channel.listenerCount("message"), 0)
})
