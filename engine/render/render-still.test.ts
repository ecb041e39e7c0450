/*
 * Draws single pictures of example compositions and checks their pixels, formats and logs, and
 * what is left after a failure. One bundled page and one browser serve the tests; the cancel test
 * has its calls open their own. `watched` puts a view before the shared browser that keeps each
 * page opened through it, so a test can tell whether `renderStill` opened pages and closed them
 * again.
 */
import assert from "node:assert/strict"
import { mkdtemp, readdir, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { decode } from "fast-png"
import { bundle } from "../bundle/index.ts"
import { openBrowser } from "./browser/browser.ts"
import { setBrowserOpener } from "./browser/browser-opener.ts"
import { makeCancelSignal } from "./cancel.ts"
import { renderStill } from "./render-still.ts"
import { selectComposition } from "./select-composition.ts"
import type { BrowserLog, RenderBrowser, RenderPage } from "./types.ts"

/**
 * Handed straight to `renderStill`, which spares most tests the selection. Ten frames make 9 the
 * last one that can be asked for.
 */
const composition = { id: "board", width: 101, height: 50, fps: 30, durationInFrames: 10 }
let folder: string
let serveUrl: string
let browser: RenderBrowser

before(async () => {
  folder = await mkdtemp(join(tmpdir(), "sorvane-still-"))
  serveUrl = join(folder, "page")
  await bundle({
    root: ".",
    entry: "engine/render/example/still.page.tsx",
    outDir: serveUrl,
    publicDir: "engine/bundle/example",
  })
  browser = await openBrowser()
})

after(async () => {
  await browser?.close()
  await rm(folder, { recursive: true, force: true })
})

/** A view of the browser, as callers put one in front of it; it keeps the pages that were opened. */
function watched() {
  const pages: RenderPage[] = []
  const newPage = async () => {
    const page = await browser.newPage()
    pages.push(page)
    return page
  }
  // Only `newPage` is replaced; everything else is read from the real browser, so both act on the
  // same process.
  const view = new Proxy(browser, { get: (target, name) => (name === "newPage" ? newPage : Reflect.get(target, name)) })
  return { view, pages }
}

test("a composition is selected with its metadata and input properties", async () => {
  const selected = await selectComposition({ serveUrl, browser, id: "board", inputProps: { tone: "loud" } })
  const props = { tone: "loud", measured: true }
  // The given properties appear in `props` and leave `defaultProps` as they were; the length of 20
  // is part of what the selection returns.
  assert.deepEqual(selected, { ...composition, durationInFrames: 20, defaultProps: { tone: "calm" }, props })
  await assert.rejects(selectComposition({ serveUrl, browser, id: "other" }), /"other"/)
})

test("a public file in the default properties is found by a page at another address", async () => {
  const logo = await selectComposition({ serveUrl, browser, id: "logo" })
  const { buffer } = await renderStill({ serveUrl, browser, composition: logo })
  // A picture on which nothing was drawn would be zero throughout.
  assert.ok(decode(buffer).data.some(Boolean))
})

test("pictures have the asked format and size, and are clear where nothing is drawn", async () => {
  const { view, pages } = watched()
  const options = { serveUrl, browser: view, composition }
  const output = join(folder, "new folder", "board.png")
  const logs: BrowserLog[] = []
  await renderStill({ ...options, output, inputProps: { word: "hello" }, onBrowserLog: log => logs.push(log) })
  const { width, height, channels, data } = decode(await readFile(output))
  assert.deepEqual([width, height, channels], [101, 50, 4])
  // Four bytes a pixel, row after row: (5, 5) starts at byte (5 * 101 + 5) * 4 = 2040.
  const pixel = (x: number, y: number) => [...data.subarray((y * 101 + x) * 4, (y * 101 + x) * 4 + 4)]
  assert.deepEqual(
    [pixel(5, 5), pixel(20, 20)],
    [
      [0, 0, 0, 0],
      [255, 0, 0, 255],
    ],
  )
  // The call made the folder itself and left no unfinished file beside the picture.
  assert.deepEqual(await readdir(join(folder, "new folder")), ["board.png"])
  assert.equal(pages.length, 1)
  assert.ok(pages[0]!.isClosed())

  assert.deepEqual([logs[0]!.text, logs[0]!.type], ["first line", "log"])
  // A message of more than 10000 characters must arrive uncut.
  assert.deepEqual([logs[1]!.text, logs[1]!.type], [`hello ${"long ".repeat(2000)}`, "warning"])
  assert.match(logs[1]!.stackTrace[0]!.url, /index\.js$/)

  // The odd width shows the rounding: 50.5 becomes 51, while the height is exactly 25.
  const half = await renderStill({ ...options, scale: 0.5, output: null })
  assert.deepEqual([decode(half.buffer).width, decode(half.buffer).height], [51, 25])
  const { buffer: jpeg } = await renderStill({ ...options, imageFormat: "jpeg" })
  // The formats are told by their first bytes: a JPEG starts with ffd8ff, a WebP has its name at
  // byte 8.
  assert.equal(jpeg.toString("hex", 0, 3), "ffd8ff")
  const { buffer: webp } = await renderStill({ ...options, imageFormat: "webp" })
  assert.equal(webp.toString("latin1", 8, 12), "WEBP")
})

test("a given page is used again and stays open", async () => {
  // Opened on the real browser and not through the view, so `pages` would show only what
  // `renderStill` opens in addition.
  const page = await browser.newPage()
  const { view, pages } = watched()
  const first = await renderStill({ serveUrl, browser: view, composition, page })
  const second = await renderStill({ serveUrl, browser: view, composition, page })
  assert.ok(first.buffer.equals(second.buffer))
  assert.equal(pages.length, 0)
  assert.equal(page.isClosed(), false)
  await page.close()
})

test("what goes wrong ends the call with its cause, and leaves neither file nor page", async () => {
  const { view, pages } = watched()
  const output = join(folder, "never.png")
  // The frame number picks the fault: 1 throws, 2 lacks a picture, 3 waits without end, 4 loops.
  // The limit of six seconds ends the last two.
  const draw = (frame: number, onUnderWay?: (page: RenderPage) => unknown) =>
    renderStill({
      serveUrl,
      browser: view,
      composition,
      frame,
      output,
      timeoutInMilliseconds: 6000,
      // Pages add up over the cases, so the newest is the one this call is drawing on.
      onBrowserLog: ({ text }) => text === "under way" && onUnderWay?.(pages.at(-1)!),
    })

  // Each case is a function and starts only when its turn comes; running together, they would mix
  // up which page is the newest.
  const failures: [string, () => Promise<unknown>, RegExp][] = [
    ["a scene that throws", () => draw(1), /^RangeError: the scene fails\n +at /],
    ["a missing picture", () => draw(2), /missing\.png/],
    ["an endless delay", () => draw(3), /waiting for nothing/],
    ["an endless loop", () => draw(4), /stuck/],
    ["a frame outside the film", () => draw(10), /0 to 9/],
    [
      "a scale that leaves nothing",
      () => renderStill({ serveUrl, browser, composition, scale: 0.001 }),
      /nothing is left/,
    ],
    [
      "an address that answers nothing",
      () => selectComposition({ serveUrl: "http://127.0.0.1:9/", browser, id: "" }),
      /cannot be loaded/,
    ],
    ["a page that crashes", () => draw(3, page => page.cdp.send("Page.crash").catch(() => {})), /Page crashed!/],
    ["a page that is closed", () => draw(3, page => page.close()), /Target closed|Session closed/],
  ]
  for (const [name, call, message] of failures) {
    await assert.rejects(call(), error => message.test((error as Error).stack!) || assert.fail(error as Error), name)
  }
  // Holds for the crashed page as well.
  assert.ok(pages.every(page => page.isClosed()))
  await assert.rejects(readFile(output), { code: "ENOENT" })
  // The shared browser must still be able to draw after all these failures.
  await renderStill({ serveUrl, browser, composition })
})

test("a cancelled call settles soon and opens no further browser", async () => {
  const opened: RenderBrowser[] = []
  setBrowserOpener(async (kind, options) => {
    const own = await openBrowser(kind, options)
    opened.push(own)
    return own
  })
  try {
    const { cancelSignal, cancel } = makeCancelSignal()
    let start = 0
    const onBrowserLog = ({ text }: BrowserLog) => {
      if (text !== "under way") return
      start = performance.now()
      cancel()
    }
    // Frame 4 loops, so the page cannot help to end the call. No browser is passed in, which makes
    // the call open one through the opener above.
    await assert.rejects(renderStill({ serveUrl, composition, frame: 4, cancelSignal, onBrowserLog }), /cancelled/)
    assert.ok(performance.now() - start < 3000)
    // The signal is already cancelled, so this call must fail before it opens a browser, and the
    // count stays at one.
    await assert.rejects(renderStill({ serveUrl, composition, cancelSignal }), /cancelled/)
    assert.equal(opened.length, 1)
    // The browser that the first call opened was closed although the call was cancelled.
    await assert.rejects(opened[0]!.newPage(), /closed/)
  } finally {
    setBrowserOpener(null)
  }
})
