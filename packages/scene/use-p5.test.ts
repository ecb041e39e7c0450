/*
 * Checks useP5 by bundling one page script, loading it into a fresh browser page for each test and
 * comparing the log that comes back. The page's show sets the clock, commits a frame, waits until
 * it is continued or cancelled, and then empties the log. Sketches live in the page and are chosen
 * by name, because arguments cross over as JSON text. Within a test the element stays the same
 * between calls, so their order matters: what a frame draws depends on the one shown before it.
 */
import assert from "node:assert/strict"
import { after, before, beforeEach, test } from "node:test"
import { build } from "esbuild"
import { openBrowser } from "../../engine/render/browser/browser.ts"
import type { RenderBrowser, RenderPage } from "../../engine/render/types.ts"

// The real p5 in a real page. What the page's host is told, and what a sketch sees, is written down in order.
const PAGE = `
import p5 from "p5"
import { useP5 } from "./packages/scene/index.ts"

const log = []
const frames = [] // how to finish each frame that was asked for
window.__quenlomir = {
  clock: null,
  libs: {
    remotion: {
      delayRender: () => frames.at(-1),
      continueRender: finish => finish(),
      cancelRender: error => { log.push("cancelled " + error.message); frames.at(-1)(); throw error },
    },
  },
  beginWork: () => ({ step: () => log.push("step"), end: () => log.push("end") }),
}

const sketches = {
  trace(p) {
    const note = what => log.push([what, p.frameCount, Math.round(p.millis()), window.__quenlomir.clock.key].join(" "))
    let x = 0
    p.setup = () => { p.createCanvas(60, 20); note("setup") }
    p.draw = () => { note("draw"); x += p.random(5); p.circle(x, 10 * p.noise(x), 4) }
  },
  broken(p) {
    p.setup = () => { throw new Error("no ink") }
  },
  // What p5 shares among all sketches of a page, and calls that would let it draw by itself.
  chance(p) {
    const draw = () => {
      p.loop()
      if (p.frameCount === 3) p.noiseDetail(8, 0.7)
      const values = [p.noise(p.frameCount / 7), p.randomGaussian(), p5.Vector.random2D().x, p5.Vector.random3D().z]
      log.push(values.map(value => value.toFixed(6)).join(" "))
    }
    p.setup = () => { p.draw = draw }
  },
  other(p) {
    p.setup = () => p.noiseSeed(99)
    p.draw = () => p.randomGaussian()
  },
}

window.stage = () => document.body.appendChild(document.createElement("div"))
/** Renders one scene frame, as a commit of the scene would. */
window.show = async (element, frame, sketch = "trace", options) => {
  const clock = window.__quenlomir.clock = { key: "s:" + frame, frame, fps: 10 }
  const finished = new Promise(finish => frames.push(finish))
  useP5(p5, { frame, fps: 10, seed: 7 }, sketches[sketch], options)(element)
  await finished
  const kept = window.__quenlomir.clock === clock
  return { log: log.splice(0), kept, picture: element.querySelector("canvas")?.toDataURL(), canvases: element.children.length }
}
`

let browser: RenderBrowser
let script: string
let page: RenderPage

before(async () => {
  // The entry has no file of its own, so its relative import resolves from the working directory;
  // the tests must be run from the directory that holds packages.
  const stdin = { contents: PAGE, resolveDir: process.cwd() }
  const { outputFiles } = await build({ stdin, bundle: true, format: "iife", write: false, logLevel: "error" })
  script = outputFiles[0].text
  browser = await openBrowser()
})

// If the build or the launch failed, browser is still undefined here, hence the optional call.
after(() => browser?.close())

beforeEach(async () => {
  page = await browser.newPage()
  await page.setContent("<!doctype html><body></body>")
  await page.evaluate(`${script};void 0`)
  await page.evaluate("void (window.element = stage())")
})

/**
 * kept tells whether the page's clock is the same object after the frame as before it. canvases
 * counts the element's children, so 1 means that a restart left no older canvas behind.
 */
type Shown = { log: string[]; kept: boolean; picture: string; canvases: number }
const show = (frame: number, ...rest: unknown[]): Promise<Shown> =>
  page.evaluate(`show(element, ${[frame, ...rest].map(value => JSON.stringify(value)).join(", ")})`)

/**
 * At 10 fps each earlier draw adds 100 ms: draws(6, 7) gives "draw 6 500 s:p5:6", "step", "draw 7
 * 600 s:p5:7", "step".
 */
const draws = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, i) => [
    `draw ${from + i} ${(from + i - 1) * 100} s:p5:${from + i}`,
    "step",
  ]).flat()

test("a frame shows the same sketch whatever was drawn before", async () => {
  // Scene frames count from 0 and frameCount from 1, so frame 4 takes five draws. Showing it again
  // draws nothing, and frame 6 adds only draws 6 and 7.
  const first = await show(4)
  assert.deepEqual(first.log, ["setup 0 0 s:p5:0", ...draws(1, 5), "end"])
  assert.deepEqual((await show(4)).log, ["end"])
  assert.deepEqual((await show(6)).log, [...draws(6, 7), "end"])

  assert.ok(first.kept)

  // What x has accumulated cannot be undone, so going back starts over with setup and the same
  // seed.
  const back = await show(2)
  assert.deepEqual(back.log, ["setup 0 0 s:p5:0", ...draws(1, 3), "end"])
  assert.equal(back.canvases, 1)
  assert.equal((await show(4)).picture, first.picture)
  assert.notEqual(back.picture, first.picture)

  // Before the scene's first frame the sketch is set up and nothing more.
  assert.deepEqual((await show(-3)).log, ["setup 0 0 s:p5:0", "end"])
  assert.deepEqual((await show(-2)).log, ["end"])
})

test("chance and noise are a sketch's own", async () => {
  const drawn = async (frame: number) => (await show(frame, "chance")).log.filter(line => line.includes("."))
  const all = await drawn(5)
  assert.equal(new Set(all).size, 6)
  assert.deepEqual(await drawn(1), all.slice(0, 2))
  // Another sketch reseeds noise and takes a Gaussian while the first stands at frame 1. The first
  // then goes on to frame 5 and must log its remaining four lines unchanged.
  await page.evaluate(`show(stage(), 0, "other")`)
  assert.deepEqual(await drawn(5), all.slice(2))
})

test("without accumulation every frame is one draw", async () => {
  const options = ["trace", { accumulate: false }]
  assert.deepEqual((await show(9, ...options)).log, ["setup 0 0 s:p5:0", "draw 10 900 s:p5:10", "end"])
  assert.deepEqual((await show(4, ...options)).log, ["draw 5 400 s:p5:5", "end"])
})

test("a sketch that fails cancels its frame and not the next", async () => {
  // The page's cancelRender finishes the frame before it throws; otherwise show would wait
  // forever.
  assert.deepEqual((await show(0, "broken")).log, ["end", "cancelled no ink"])
  assert.deepEqual((await show(0)).log, ["setup 0 0 s:p5:0", ...draws(1, 1), "end"])
})

test("two sketches of a page take turns at its clock", async () => {
  const log = await page.evaluate<string[]>(`(async () => {
    const both = [show(element, 2, "trace", { accumulate: false }), show(stage(), 5, "trace", { accumulate: false })]
    return (await Promise.all(both)).flatMap(({ log }) => log)
  })()`)
  // Both calls share one log and either sketch may draw first, so the lines are joined and sorted.
  // The key in each line shows that a sketch saw its own clock.
  const drawn = log.filter(line => line.startsWith("draw")).sort()
  assert.deepEqual(drawn, ["draw 3 200 s:p5:3", "draw 6 500 s:p5:6"])
})
