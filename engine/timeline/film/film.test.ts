/*
 * Bundles the film page, opens it in a real browser and checks what its compositions draw, which
 * sounds they list and how they fail. `before` prepares a temporary folder with the page and a
 * numbered video, then opens the one page that the tests share. Each test first opens its own
 * composition there, then asks for frames through `opened.film` and judges screenshots, sound
 * lists or errors.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { once } from "node:events"
import { mkdtemp, rm, writeFile } from "node:fs/promises"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { build } from "esbuild"
import { decode } from "fast-png"
import { openBrowser } from "../../render/browser/browser.ts"
import { type OpenFilmPage, openFilmPage } from "../../render/drawing/film-page.ts"
import type { RenderBrowser } from "../../render/types.ts"

/**
 * `before` fills these three in this order, so when it fails part way the later ones are still
 * undefined.
 */
let folder: string
let browser: RenderBrowser
let opened: OpenFilmPage

before(async () => {
  folder = await mkdtemp(join(tmpdir(), "sorvane-film-"))
  // The entry path is relative, so the tests have to be started from the folder that holds
  // `engine`. `process` does not exist in a browser, which is why its `NODE_ENV` is written into
  // the bundle.
  await build({
    entryPoints: ["engine/timeline/film/film.page.tsx"],
    bundle: true,
    format: "esm",
    jsx: "automatic",
    define: { "process.env.NODE_ENV": '"production"' },
    outfile: join(folder, "film.js"),
  })
  await writeFile(
    join(folder, "index.html"),
    `<!doctype html><link rel="icon" href="data:,"><style>body { margin: 0 }</style><div id="root"></div>
     <script type="module" src="film.js"></script>`,
  )
  // Each picture shows its own number as eight black or white bars, the lowest bit first.
  const bars = "nullsrc=s=64x64:r=30:d=4,format=yuv420p,geq=lum='if(bitand(N,pow(2,floor(X/8))),235,16)':cb=128:cr=128"
  // Needs `ffmpeg` on the path. Four seconds at 30 pictures each give numbers 0 to 119, enough for
  // the highest one asked for, 102, and few enough for eight bars.
  execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", bars, "-pix_fmt", "yuv420p", join(folder, "clip.mp4")])
  browser = await openBrowser()
  const viewport = { width: 240, height: 150 }
  // The viewport has the size of the compositions, so screenshot pixels are composition pixels.
  // `tide` competes with a default prop of "faults", while `unknown` has no default at all.
  opened = await openFilmPage({ browser, serveUrl: folder, viewport, inputProps: { tide: "high", unknown: 1 } })
})

after(async () => {
  await opened?.close()
  await browser?.close()
  await rm(folder, { recursive: true, force: true })
})

async function openComposition(id: string) {
  const composition = await opened.film.select(id)
  await opened.film.open(composition)
  return composition
}

/**
 * The screenshot may only follow the resolved `draw`, which is when the frame stands complete.
 */
async function draw(frame: number): Promise<Buffer> {
  await opened.film.draw(frame)
  const { data } = await opened.page.cdp.send("Page.captureScreenshot", { format: "png" })
  return Buffer.from(data, "base64")
}

/**
 * Samples the middle of each 8 pixel bar in row 32, halfway down the clip, with `left` as the
 * video's left edge. White bars 1 and 2 give 2 + 4 = 6. The threshold of 127 leaves room for
 * compression to shift black and white a little.
 */
function numberIn(png: Buffer, left: number): number {
  const { data, width, channels } = decode(png)
  const bits = [0, 1, 2, 3, 4, 5, 6, 7].map(bit => (data[(32 * width + left + bit * 8 + 4) * channels]! > 127 ? 1 : 0))
  return bits.reduce<number>((sum, value, bit) => sum + value * 2 ** bit, 0)
}

test("a frame is the same picture whatever was drawn before it", async () => {
  await openComposition("pictures")
  const first = new Map<number, Buffer>()
  // The order jumps back and forth and gives frames other predecessors: 7 comes after 0, then
  // after 30. Frames 6 and 7 lie on both sides of a sequence's start.
  for (const frame of [31, 0, 7, 30, 6, 31, 0, 30, 7, 6]) {
    const picture = await draw(frame)
    assert.equal(numberIn(picture, 0), frame, "the video's picture")
    // Its sequence began 20 frames before the film and it plays at double speed, so frame 31 shows
    // picture (31 + 20) * 2 = 102.
    assert.equal(numberIn(picture, 64), (frame + 20) * 2, "the fast video's picture")
    const earlier = first.get(frame)
    if (earlier) assert.ok(picture.equals(earlier), `frame ${frame} has changed`)
    first.set(frame, picture)
  }
  // Without this, a page that never changes its other contents could pass as repeatable.
  assert.equal(new Set([...first.values()].map(String)).size, first.size)
})

test("a frame waits for the pictures inside an SVG drawing", async () => {
  const red =
    "<svg xmlns='http://www.w3.org/2000/svg' width='40' height='40'><rect width='40' height='40' fill='red'/></svg>"
  const slow = createServer((_, response) => {
    const answer = () => response.writeHead(200, { "Content-Type": "image/svg+xml" }).end(red)
    // The late answer makes a screenshot that did not wait come out without red.
    setTimeout(answer, 200)
  })
  await once(slow.listen(0, "127.0.0.1"), "listening")
  try {
    const src = `http://127.0.0.1:${(slow.address() as AddressInfo).port}/`
    await opened.film.open({ ...(await opened.film.select("drawing")), props: { src } })
    for (const frame of [0, 1]) {
      const { data, width, channels } = decode(await draw(frame))
      // In row 20, x = 20 lies in the plain image and x = 80 in the rectangle filled by the
      // filter.
      const colourAt = (x: number) => [...data.subarray((20 * width + x) * channels, (20 * width + x) * channels + 3)]
      assert.deepEqual(
        [colourAt(20), colourAt(80)],
        [
          [255, 0, 0],
          [255, 0, 0],
        ],
        `frame ${frame}`,
      )
    }
  } finally {
    // A listening server would keep the process alive, so it is closed even after a failed
    // assertion.
    slow.close()
  }
})

test("sounds are listed with their place and volume", async () => {
  await openComposition("sounds")
  // Places are turned back into frames at 30 per second, and addresses are cut to five characters,
  // so "missing.wav" appears as "g.wav".
  const heard = async (frame: number) => {
    const { sounds } = await opened.film.draw(frame)
    return sounds.map(({ src, seconds, volume, playbackRate }) => [
      src.slice(-5),
      Math.round(seconds * 30),
      Number(volume.toFixed(6)),
      playbackRate,
    ])
  }
  // The sequence of `b.wav` started at -10, so its place is (4 + 10) * 2 = 28, yet its volume
  // function gets 4, counted from the first visible frame.
  assert.deepEqual(await heard(4), [
    ["b.wav", 28, 4, 2],
    ["c.wav", 4, 1, 1],
  ])
  assert.deepEqual(await heard(15), [
    ["a.wav", 35, 0.5, 1],
    ["c.wav", 15, 1, 1],
  ])
  // Its length can't be read, which is no reason to have no picture.
  assert.deepEqual((await heard(75))[1], ["g.wav", 5, 1, 1])
  // Frames 41 and 59 share the loop's second round, 30 to 59; frame 60 opens the third and needs a
  // new key.
  const keyOf = async (frame: number) => (await opened.film.draw(frame)).sounds.at(-1)!.key
  assert.equal(await keyOf(41), await keyOf(59))
  assert.notEqual(await keyOf(59), await keyOf(60))
})

test("a frame that can't be drawn fails with its cause, and the next one is whole", async () => {
  const composition = await openComposition("faults")
  assert.equal(composition.durationInFrames, 12)
  // Input props win over defaults, so `tide` is "high", while `tone` keeps its default.
  assert.deepEqual(composition.props, { tone: "calm", tide: "high", unknown: 1, measured: true })
  const faults: [number, RegExp][] = [
    [1, /^TypeError: broken by the scene\n +at /],
    [2, /^RangeError: cancelled by the scene\n +at /],
    [3, /"waiting for the tide" for more than 50 ms/],
    [4, /missing\.png cannot be loaded/],
    [5, /missing\.mp4 cannot be loaded/],
  ]
  for (const [frame, message] of faults) {
    // Matches the stack rather than the message, because the first two patterns also demand the
    // error's type and a trace line.
    await assert.rejects(opened.film.draw(frame), error => message.test((error as Error).stack!), `frame ${frame}`)
    // Frame 0 has no fault, so it shows that neither the failure nor a leftover hold reaches the
    // next draw.
    await opened.film.draw(0)
    assert.equal(await opened.page.evaluate("document.querySelector('#root p')?.textContent"), "whole")
  }
  // Held without a limit.
  await opened.film.draw(6)
  await assert.rejects(opened.film.select("tide"), /no composition with the id "tide"/)
})
