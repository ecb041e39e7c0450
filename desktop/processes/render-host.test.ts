/*
 * Opens real offscreen windows through the render host and checks what a page in them can reach.
 * Two local servers take part: the window belongs to the first, and the second counts connections
 * to show that nothing got through to it. The page itself tries each way out and reports the
 * results as one list.
 */
import assert from "node:assert/strict"
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { after, test } from "node:test"
import { connectBrowser } from "../../engine/render/index.ts"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { createOffscreenWindows } from "../shell/offscreen.ts"
import { createDesktopRenderHost } from "./render-host.ts"

/**
 * The root is declared two lines below; this works because the function reads it only when it is
 * called, not here.
 */
const offscreen = createOffscreenWindows(() => root)
after(offscreen.close)
const root = scratchWorkspace()
const versions = { shell: "1.0.0", chromium: "1" }
const host = createDesktopRenderHost({ userSwitches: [], versions, createOffscreenWindow: offscreen.create })

async function serve() {
  // Counts connections, not requests, so a socket that was opened and then dropped would show as
  // well.
  let connections = 0
  const server = createServer((_, response) => response.writeHead(200, { "Content-Type": "text/html" }).end("<p>"))
  await once(server.on("connection", () => connections++).listen(0, "127.0.0.1"), "listening")
  // Closing alone would wait for connections that the browser keeps open.
  after(() => server.close().closeAllConnections())
  return { origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, connections: () => connections }
}
const [own, other] = [await serve(), await serve()]

test("only exact loopback origins get windows", () => {
  // One reason each: a trailing slash, https instead of http, a host that is not loopback, and no
  // address at all.
  for (const origin of [`${own.origin}/`, "https://127.0.0.1:1", "http://example.com", "tide"]) {
    assert.throws(() => host.openLocal({ quenlomirOrigin: origin }), /Render windows require loopback origins/)
  }
})

test("a window reaches its own origin and no other, and shares no storage with the next", async () => {
  // The expected list is the same with externalNetwork on or off. The second round uses the same
  // origin, so its null for the stored value shows that the first round's "something" was not
  // carried over.
  for (const externalNetwork of [false, true]) {
    const browser = connectBrowser(host.openLocal({ quenlomirOrigin: own.origin, externalNetwork }), {
      width: 320,
      height: 180,
    })
    const { targetId } = await browser.send("Target.createTarget", { url: "about:blank" })
    const page = browser.session((await browser.send("Target.attachToTarget", { targetId, flatten: true })).sessionId)
    await page.send("Page.navigate", { url: own.origin })
    // With "no-cors" a server that is reached counts as answered; otherwise a missing CORS header
    // would look like a refusal. The worker gets the function as text, because it shares no scope
    // with the page.
    const expression = `(async () => {
      const [other, left] = [${JSON.stringify(other.origin)}, localStorage.left]
      localStorage.left = "something"
      const get = url => fetch(url, { mode: "no-cors" }).then(() => "answered", () => "refused")
      const worker = new Worker(URL.createObjectURL(new Blob([\`(\${get})("\${other}").then(postMessage)\`])))
      return [
        await new Promise(resolve => { worker.onmessage = ({ data }) => resolve(data) }),
        await new Promise(resolve => { new WebSocket(other.replace("http", "ws")).onclose = () => resolve("refused") }),
        await get(other), await get(other.replace("http", "https")), await get("/"),
        left ?? null, (await navigator.permissions.query({ name: "geolocation" })).state,
      ]
    })()`
    // Waits for the page's promise and brings back the list itself, not a handle to it.
    const { result } = await page.send("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true })
    assert.deepEqual(result.value, ["refused", "refused", "refused", "refused", "answered", null, "denied"])
    assert.equal((await page.send("Page.navigate", { url: other.origin })).errorText, "net::ERR_ABORTED")
    await browser.close()
  }
  // This settles the WebSocket, which would also close if the server had been reached and had
  // declined the upgrade.
  assert.equal(other.connections(), 0)
})
