/*
 * Tries the frame proxy over real HTTP, with a video that ffmpeg makes on the spot. The first test
 * covers which picture a moment gives and which sources are refused; the second, how a held port
 * changes its answers as calls open and close.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import { decode } from "fast-png"
import { holdFrameProxy, openFrameProxy } from "./frame-proxy.ts"
import { serveFolder } from "./serve.ts"

test("the frame proxy answers pictures of the page's own videos and of nothing else", async () => {
  const folder = await mkdtemp(join(tmpdir(), "sorvane-proxy-"))
  // Second by second a lighter grey, in a format that browsers do not play.
  const grey = "color=black:s=32x16:r=10:d=3,format=yuv422p10le,geq=lum='floor(T)*300+64':cb=512:cr=512"
  // The 10-bit brightness is 64, 364 and 664 in the three seconds, which comes to about 0, 87 and
  // 175 in 8 bits.
  execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", grey, "-c:v", "prores_ks", join(folder, "clip.mov")])
  const site = await serveFolder(folder)
  // Between 20000 and 39999, by process, so that test processes running side by side rarely meet.
  const port = 20_000 + (process.pid % 20_000)
  const proxy = await openFrameProxy(port, { serveUrl: site.url })
  const ask = (src: string, seconds: number) =>
    fetch(`http://localhost:${port}/frame?${new URLSearchParams({ src, seconds: String(seconds) })}`)
  try {
    const greys = []
    // Beyond the end, the last picture stands; a thirtieth before second 1 it is still black; at 1
    // exactly, the next grey has begun.
    for (const seconds of [100, 1 - 1 / 30, 1]) {
      const answer = await ask(`${site.url}clip.mov`, seconds)
      const { width, data } = decode(new Uint8Array(await answer.arrayBuffer()))
      assert.equal(width, 32)
      // 65535 / 257 = 255 brings 16-bit samples to the 8-bit range.
      greys.push(data[0]! / (data instanceof Uint16Array ? 257 : 1))
    }
    assert.ok(greys[0]! > 150 && greys[1]! < 10 && greys[2]! > 60 && greys[2]! < 100, String(greys))
    assert.equal((await ask(`${site.url}missing.mov`, 0)).status, 404)
    // Another origin, another protocol, and no full address at all.
    for (const src of ["http://127.0.0.1:1/clip.mov", `file://${folder}/clip.mov`, "clip.mov"]) {
      assert.equal((await ask(src, 0)).status, 403, src)
    }
    await assert.rejects(openFrameProxy(port, { serveUrl: site.url }), { code: "EADDRINUSE" })
  } finally {
    await proxy.close()
    await site.close()
    await rm(folder, { recursive: true, force: true })
  }
  await assert.rejects(ask(site.url, 0))
})

test("a session's port is its own from the beginning, and answers only during its calls", async () => {
  const session = await holdFrameProxy()
  const status = async () => (await fetch(`http://localhost:${session.port}/frame`)).status
  try {
    // The second round shows that closing a call gives the port back to the session.
    for (const _ of ["a call", "the next"]) {
      assert.equal(await status(), 503)
      const call = await openFrameProxy(session.port, { serveUrl: "http://127.0.0.1:1/" })
      // 403 instead of 503: a call now answers, and refuses because no `src` was given.
      assert.equal(await status(), 403)
      await call.close()
    }
  } finally {
    await session.close()
  }
  await assert.rejects(status())
})
