/*
 * Draws one sheet of pictures twice, as a still and through the fast capture, and compares the two
 * cell by cell. After that it puts an element with a hidden back on the page and expects the
 * capture to refuse it. Both halves share the browser and the temporary folder, which go at the
 * end. The video clip is made by ffmpeg, which has to be installed.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { mkdir, mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import { decode } from "fast-png"
import { bundle } from "../../bundle/index.ts"
import { openBrowser } from "../browser/browser.ts"
import { openFilmPage } from "../drawing/film-page.ts"
import { CELL, COLUMNS, KINDS, SHEET } from "../example/sheet.ts"
import { renderStill } from "../render-still.ts"
import { fastWay } from "./fast.ts"

/** Mean difference of a colour in a block of 6 x 6 pixels. Edges are a little softer in a canvas. */
const FAR = 24
const BLOCK = 6

test("every kind of picture is the same when it is drawn in a canvas", async () => {
  const folder = await mkdtemp(join(tmpdir(), "sorvane-sheet-"))
  const publicDir = join(folder, "public")
  const serveUrl = join(folder, "page")
  await mkdir(publicDir)
  const clip = ["-f", "lavfi", "-i", "testsrc=s=80x60:r=30:d=1", "-pix_fmt", "yuv420p", join(publicDir, "clip.mp4")]
  execFileSync("ffmpeg", ["-v", "error", ...clip])
  await bundle({ root: ".", entry: "engine/render/example/sheet.page.tsx", publicDir, outDir: serveUrl })
  const browser = await openBrowser("chrome", { chromiumOptions: { gl: "angle" } })
  try {
    const composition = { id: "sheet", ...SHEET, fps: 30, durationInFrames: 1 }
    const still = decode((await renderStill({ serveUrl, browser, composition })).buffer)

    // Without half colours the capture gives four bytes a pixel, which the comparison below relies
    // on.
    const way = await fastWay({ browser, size: SHEET, halfColours: false }).forPage()
    const opened = await openFilmPage({ browser, serveUrl, viewport: SHEET, beforeLoad: way.prepare })
    await opened.film.open({ ...composition, props: {} })
    const capture = await way.connect(opened)
    await opened.film.draw(0)
    // The first picture of a film is not skipped as a repeat, so there is a function to call.
    const picture = await (await capture.take(true))!()
    // The capture names its byte order in its arguments for ffmpeg: rgb0 or bgr0.
    const isRedFirst = capture.input.includes("rgb0")

    const farthest = (left: number, top: number) => {
      let most = 0
      for (let y = top; y < top + CELL.height; y += BLOCK) {
        for (let x = left; x < left + CELL.width; x += BLOCK) {
          for (const colour of [0, 1, 2]) {
            let off = 0
            for (let at = 0; at < BLOCK * BLOCK; at++) {
              // `at` runs through the block row by row: 8 is the third pixel of the second row,
              // since 8 / 6 is 1 with 2 left over.
              const pixel = (y + Math.floor(at / BLOCK)) * SHEET.width + x + (at % BLOCK)
              off +=
                picture[pixel * 4 + (isRedFirst ? colour : 2 - colour)]! - still.data[pixel * still.channels + colour]!
            }
            // The signed differences are summed before `abs`, so small shifts in both directions
            // cancel out. If 36 pixels are each 30 too bright, the sum 1080 gives 30, which is
            // above `FAR`.
            most = Math.max(most, Math.abs(off) / BLOCK ** 2)
          }
        }
      }
      return most
    }
    const differing = KINDS.filter(
      (_, index) => farthest((index % COLUMNS) * CELL.width, Math.floor(index / COLUMNS) * CELL.height) > FAR,
    )
    assert.deepEqual(differing, [])

    // Here a canvas would show the back that the browser hides.
    const turned = '<p style="perspective: 9px"><b style="backface-visibility: hidden; rotate: y 180deg">back</b></p>'
    await opened.page.evaluate(
      `document.getElementById("root").insertAdjacentHTML("beforeend", ${JSON.stringify(turned)})`,
    )
    await assert.rejects(capture.take(false), /hides its back/)
    await capture.close()
    await opened.close()
  } finally {
    await browser.close()
    await rm(folder, { recursive: true, force: true })
  }
})
