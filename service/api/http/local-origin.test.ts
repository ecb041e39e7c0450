import assert from "node:assert/strict"
import { once } from "node:events"
import { mkdirSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { after, test } from "node:test"
import { openWorkbench } from "../../../tools/test-page.ts"
import { publicDir } from "../../base/disk/paths.ts"
import { scratchWorkspace } from "./server.fixture.ts"

scratchWorkspace()
mkdirSync(join(publicDir(), "assets"), { recursive: true })
const script = '<script>document.documentElement.id = "ran"</script>'
writeFileSync(join(publicDir(), "assets", "logo.svg"), `<svg xmlns="http://www.w3.org/2000/svg">${script}</svg>`)
const { page, origin, close } = await openWorkbench()
after(close)

test("a page on another port or site gets nothing by image or frame, and may only link to the workbench", async context => {
  const markup = `<img src="${origin}/api/state"><iframe src="${origin}/assets/logo.svg"></iframe>
    <iframe src="${origin}/"></iframe><a id="page" href="${origin}/?job=">a</a><a id="route" href="${origin}/api/state">b</a>`
  const stranger = createServer((_, response) => response.setHeader("Content-Type", "text/html").end(markup))
  await once(stranger.listen(0, "127.0.0.1"), "listening")
  context.after(() => stranger.close().closeAllConnections())

  for (const host of ["127.0.0.1", "localhost"]) {
    const address = `http://${host}:${(stranger.address() as AddressInfo).port}/`
    const follow = async (link: string) => {
      await page.goto(address)
      const [answer] = await Promise.all([page.waitForNavigation(), page.click(link)])
      return answer?.status()
    }
    assert.deepEqual([await follow("#page"), await follow("#route")], [200, 403])
    await page.goto(address)
    assert.deepEqual(
      page.frames().filter(frame => frame.url().startsWith(origin)),
      [],
    )
  }
})

test("what a browser marks as foreign is refused, and every answer forbids sniffing and framing", async () => {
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
    await body?.cancel()
    const guards = ["X-Content-Type-Options", "Content-Security-Policy"].map(name => headers.get(name))
    assert.deepEqual([status, ...guards], [expected, "nosniff", "frame-ancestors 'self'"], `${site} ${path}`)
  }
})

test("a picture of the workspace that is opened by itself runs no script", async () => {
  await page.goto(`${origin}/assets/logo.svg`)
  assert.deepEqual(await page.evaluate(() => [document.documentElement.id, window.origin]), ["", "null"])
})
