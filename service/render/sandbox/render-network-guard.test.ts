/*
 * Tries the network guard on a real browser page, with a small loopback server as the page's own
 * address, and then on a bare object that has no interception. The guard goes in before the page
 * is opened, and the page and the guard are both closed before the audit is read, so that no
 * decision is still open by then. What the server was asked shows which requests really left the
 * browser; the audit shows what was written down about them.
 */
import assert from "node:assert/strict"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { after, before, test } from "node:test"
import { closeRendererBrowser, openRendererBrowser, type RenderBrowser } from "../renderer/electron-renderer.ts"
import { createRenderNetworkAudit, installRenderNetworkGuard, summarizeRenderNetwork } from "./render-network-guard.ts"

const asked: string[] = []
const server = createServer((request, response) => {
  asked.push(request.url!)
  response.writeHead(200, { "content-type": "text/html" }).end("<body>")
})
let browser: RenderBrowser

before(async () => {
  await new Promise<void>(done => server.listen(0, "127.0.0.1", done))
  browser = await openRendererBrowser()
})

after(async () => {
  await closeRendererBrowser(browser)
  server.close()
  server.closeAllConnections()
})

test("a page reaches its own address and public HTTPS, and the report says what was refused", async () => {
  const { port } = server.address() as AddressInfo
  const origin = `http://127.0.0.1:${port}`
  // At 65535 the neighbour below is taken, because 65536 is no valid port and the guard's URL for
  // the frame proxy would throw.
  const frameProxyPort = port === 65535 ? port - 1 : port + 1
  const guard = await installRenderNetworkGuard(browser, { serveUrl: `${origin}/token/`, frameProxyPort })
  const page = await browser.newPage()
  await page.cdp.send("Page.navigate", { url: `${origin}/token/` })
  // Settles on an error as well as on success, so a refused picture does not hang the test.
  const load = (url: string) =>
    page.evaluate(`new Promise(done => {
      const image = new Image()
      image.onload = image.onerror = () => done(true)
      image.src = ${JSON.stringify(url)}
    })`)
  await page.evaluate("document.readyState === 'complete' || new Promise(done => addEventListener('load', done))")
  await load(`${origin}/token/a.png`)
  // Same origin, but outside the token path, so it is refused before it reaches the server.
  await load(`${origin}/other/secret.png`)
  await load("https://192.168.0.1/router.png")
  // Nobody has this name, so the request fails after it was let through.
  await load("https://pictures.invalid/a.png")
  // The same host was let through for a picture; as a document it is refused.
  await page.cdp.send("Page.navigate", { url: "https://pictures.invalid/" })
  await page.close()
  await guard.close()

  assert.ok(asked.includes("/token/a.png"))
  assert.ok(!asked.includes("/other/secret.png"))
  const { pages, allowedRequests, domains, deniedRequests, errors } = guard.audit
  // Only the picture from pictures.invalid counts. The requests to the page's own address go
  // through uncounted.
  assert.deepEqual(
    { pages, allowedRequests, domains, errors },
    {
      pages: 1,
      allowedRequests: 1,
      domains: ["pictures.invalid"],
      errors: [],
    },
  )
  assert.deepEqual(deniedRequests, [
    { origin, reason: "network-policy" },
    { origin: "https://192.168.0.1", reason: "network-policy" },
    { origin: "https://pictures.invalid", reason: "remote-navigation" },
  ])
  // The record without an audit drops out, which leaves two sessions, and one audit with a page is
  // enough for observed.
  const report = summarizeRenderNetwork([{ network: guard.audit }, {}, { network: createRenderNetworkAudit() }])
  assert.deepEqual([report.observed, report.sessions, report.deniedRequests.length], [true, 2, 3])
})

test("a page that cannot be intercepted is not handed out", async () => {
  let isClosed = false
  const page = { cdp: undefined, isClosed: () => isClosed, close: async () => void (isClosed = true) }
  const bare = { newPage: async () => page }
  await installRenderNetworkGuard(bare, { serveUrl: "http://127.0.0.1:1/t/", frameProxyPort: 2 })
  await assert.rejects(bare.newPage(), { message: "External render requires request interception" })
  // The page already existed when the guard failed, so it has to be closed before the error
  // reaches the caller.
  assert.ok(isClosed)
})
