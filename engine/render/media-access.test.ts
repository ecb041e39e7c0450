/*
 * Uses a small local server to check that a redirect is followed only while the page's rule allows
 * each address, and that a refused one is not even asked for.
 */
import assert from "node:assert/strict"
import { createServer } from "node:http"
import { test } from "node:test"
import { listen } from "./local-server.ts"
import { fetchAllowed, pageMayLoad } from "./media-access.ts"

test("a redirect leads only to what the page may load", async t => {
  const asked: string[] = []
  const server = createServer(({ url = "" }, response) => {
    asked.push(url)
    const [, location] = url.split("?")
    // What follows the "?" becomes the redirect, so "a?b" leads to "/own/b".
    response.writeHead(location ? 302 : 200, location ? { location } : {}).end("tone")
  })
  const { port, close } = await listen(server)
  t.after(close)
  const base = `http://127.0.0.1:${port}/own/`
  const mayRead = pageMayLoad({ mayLoad: address => address.startsWith(base) })
  const get = (path: string) => fetchAllowed(base + path, mayRead, t.signal)

  assert.equal(await (await get("a?b")).text(), "tone")
  for (const way of ["a?/private", "a?file:///etc/passwd"]) await assert.rejects(get(way), /may not load/)
  assert.ok(!asked.includes("/private"))
})
