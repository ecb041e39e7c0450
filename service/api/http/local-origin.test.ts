/*
 * Checks, in a real browser and with bare requests, whom the workbench answers. A small second
 * server plays the foreign page that links to it or embeds it. One workbench and one browser page,
 * opened when the file loads, serve all the tests, so a test that uses the page goes to its own
 * address first. The SVG written beforehand carries a script that leaves a mark if it ever runs.
 */
import assert from "node:assert/strict"
import { once } from "node:events"
import { mkdirSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { after, type TestContext, test } from "node:test"
import { openWorkbench } from "../../../tools/test-page.ts"
import { startMcpHost } from "../../agents/mcp/mcp-host.ts"
import { publicDir } from "../../base/disk/paths.ts"
import { scratchWorkspace } from "./server.fixture.ts"

// Has to come before publicDir() is asked for and the workbench is opened, since it sets the
// folders of this process.
scratchWorkspace()
mkdirSync(join(publicDir(), "assets"), { recursive: true })
const script = '<script>document.documentElement.id = "ran"</script>'
// Without the namespace a browser would not take this for an SVG and the script would never run,
// so the last test would prove nothing.
writeFileSync(join(publicDir(), "assets", "logo.svg"), `<svg xmlns="http://www.w3.org/2000/svg">${script}</svg>`)
const { page, origin, close } = await openWorkbench()
after(close)

/**
 * Port 0 lets the system choose a free one. The browser may keep connections open, and close()
 * alone would wait for them.
 */
async function serveStranger(context: TestContext, markup: string): Promise<number> {
  const stranger = createServer((_, response) => response.setHeader("Content-Type", "text/html").end(markup))
  await once(stranger.listen(0, "127.0.0.1"), "listening")
  context.after(() => stranger.close().closeAllConnections())
  return (stranger.address() as AddressInfo).port
}

test("a page on another port or site gets nothing by image or frame, and may only link to the workbench", async context => {
  const markup = `<img src="${origin}/api/state"><iframe src="${origin}/assets/logo.svg"></iframe>
    <iframe src="${origin}/"></iframe><a id="page" href="${origin}/?job=">a</a><a id="route" href="${origin}/api/state">b</a>`
  const port = await serveStranger(context, markup)

  // A port is not part of a site, so the two names cover both cases: a stranger on the workbench's
  // own host name counts as the same site, one on the other name as a foreign site.
  for (const host of ["127.0.0.1", "localhost"]) {
    const address = `http://${host}:${port}/`
    const follow = async (link: string) => {
      await page.goto(address)
      // The wait begins before the click; a quick navigation could otherwise be over before anyone
      // listened.
      const [answer] = await Promise.all([page.waitForNavigation(), page.click(link)])
      return answer?.status()
    }
    assert.deepEqual([await follow("#page"), await follow("#route")], [200, 403])
    // Following the links has led away from the stranger's page, so it is loaded anew before its
    // frames are looked at. A frame that had been let in would bear an address of the workbench.
    await page.goto(address)
    assert.deepEqual(
      page.frames().filter(frame => frame.url().startsWith(origin)),
      [],
    )
  }
})

test("a page that asks for an agent's door again and again does not lock the agents out", async context => {
  const host = await startMcpHost({ ports: [] })
  context.after(() => host.close())
  const { url, token } = host.info()
  // Each image has its own query, ?0 to ?11, so the browser cannot serve one from another. With
  // the script and the frame that makes 14 requests without a token.
  const images = Array.from({ length: 12 }, (_, i) => `<img src="${url}?${i}">`).join("")
  const markup = `${images}<script src="${url}"></script><iframe src="${url}"></iframe>`
  const port = await serveStranger(context, markup)
  for (const name of ["127.0.0.1", "localhost"]) {
    await page.goto(`http://${name}:${port}/`)
    // The agent's own request, with its token, comes after the page has loaded and must still be
    // answered.
    const { status } = await fetch(new URL("/sorvane/opens", url), { headers: { Authorization: `Bearer ${token}` } })
    assert.equal(status, 200)
  }
})

test("what a browser marks as foreign is refused, and every answer forbids sniffing and framing", async () => {
  // "/" is refused here although links may lead to it, because these requests do not say that they
  // navigate to a document. The 404 shows a request that passed the guard and found no route.
  const cases: [path: string, site: string, status: number][] = [
    ["/api/state", "cross-site", 403],
    ["/api/state", "same-site", 403],
    ["/", "same-site", 403],
    ["/api/state", "same-origin", 200],
    ["/api/nothing", "none", 404],
    ["/api/events", "same-origin", 200],
    ["/fonts/noto-sans-latin.woff2", "same-origin", 200],
  ]
  for (const [path, site, expected] of cases) {
    const { status, headers, body } = await fetch(`${origin}${path}`, { headers: { "Sec-Fetch-Site": site } })
    // /api/events goes on without end, so its body is dropped, not read.
    await body?.cancel()
    const names = ["X-Content-Type-Options", "Content-Security-Policy", "Cross-Origin-Opener-Policy"]
    const guards = names.map(name => headers.get(name))
    const asked = `${site} ${path}`
    assert.deepEqual([status, ...guards], [expected, "nosniff", "frame-ancestors 'self'", "same-origin"], asked)
  }
})

test("a picture of the workspace that is opened by itself runs no script", async () => {
  await page.goto(`${origin}/assets/logo.svg`)
  // An empty id shows that the script left no mark. The origin is the string "null", which a
  // browser gives to a sandboxed document.
  assert.deepEqual(await page.evaluate(() => [document.documentElement.id, window.origin]), ["", "null"])
})
