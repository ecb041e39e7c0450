/*
 * Draws small films in a real browser and compares their pixels and captions. One folder, one
 * bundled page and one browser are set up before the tests and shared by them, while each film
 * gets a page of its own that its test must close. The plain film of two scenes, 20 frames each,
 * is the measure for the films with transitions.
 */
import assert from "node:assert/strict"
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { compileProjectTransitions } from "../../contracts/film/compile-transitions.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import { bundle } from "../../engine/bundle/index.ts"
import { openBrowser } from "../../engine/render/browser/browser.ts"
import { openFilmPage } from "../../engine/render/drawing/film-page.ts"
import type { RenderBrowser } from "../../engine/render/types.ts"
import { appDir } from "../../service/base/disk/paths.ts"
import { readPng } from "../../service/render/stills/png.ts"
import { createFilm } from "../../service/scenes/compile/film.fixture.ts"

/** Scenes that fill the frame, reach for the top and draw on a canvas, each in its own time. */
const glyph = (name: string, colour: string) => `
  import { ParticleGlyph } from "@quenlomir/scene"
  export default ({ frame }) => (
    <div style={{ position: "absolute", inset: 0, zIndex: 1000, background: "${colour}", fontSize: 40 }}>
      {frame}<ParticleGlyph name="${name}" />
    </div>
  )`

const caption = (text: string, startFrame: number, endFrame: number) => ({ text, startFrame, endFrame })

let folder: string
let browser: RenderBrowser
let project: VideoProject

// The scenes must be compiled first, since the bundle takes in the public folder they come with.
before(async () => {
  folder = await mkdtemp(join(tmpdir(), "transition-film-"))
  const film = await createFilm(folder, { first: glyph("key", "#a03030"), second: glyph("coins", "#3050a0") }, 20)
  project = film.project
  const { publicDir } = film
  await bundle({ root: appDir(), entry: "picture/index.tsx", publicDir, outDir: join(folder, "page") })
  browser = await openBrowser()
})

after(async () => {
  // The browser is unset when the set-up failed before opening it; the folder must go all the
  // same.
  await browser?.close()
  await rm(folder, { recursive: true, force: true })
})

/**
 * Frames can be asked for in any order, as each request draws its frame before reading the page.
 * Closing is left to the caller.
 */
async function openFilm(film: VideoProject) {
  const viewport = { width: film.width, height: film.height }
  const inputProps = { project: film }
  const opened = await openFilmPage({ browser, viewport, inputProps, serveUrl: join(folder, "page") })
  const { page, film: drawn, close } = opened
  await drawn.open(await drawn.select("DocumentVideo"))
  const picture = async (frame: number) => {
    await drawn.draw(frame)
    const { data } = await page.cdp.send("Page.captureScreenshot", { format: "png" })
    return (await readPng(Buffer.from(data, "base64"))).data
  }
  const captions = async (frame: number) => {
    await drawn.draw(frame)
    return page.evaluate<string[]>(
      "[...document.querySelectorAll('[data-band-captions] > * > *')].map(e => e.innerText)",
    )
  }
  return { picture, captions, close }
}

/**
 * Counts differing bytes, not pixels: a pixel has four, so one changed pixel can add up to 4.
 */
const different = (a: Uint8Array, b: Uint8Array) => a.reduce((sum, value, i) => sum + Number(value !== b[i]), 0)

test("a scene has the same pixels alone and where a transition begins and ends", async t => {
  const plain = await openFilm(project)
  t.after(plain.close)
  // Frames of the plain film: the last before the window, its first and last, and the one after it.
  const alone = new Map<number, Uint8Array>()
  for (const frame of [13, 14, 20, 25, 26]) alone.set(frame, await plain.picture(frame))
  // Without motion, the comparisons below would hold even if a wrong frame were drawn.
  assert.ok(different(alone.get(13)!, alone.get(14)!) > 0, "the scene moves")

  // Keys are frames of the film with the transition, values those of the plain film. The window
  // runs from 14 to 19. Under "trim" the second scene begins at 14, so film frame 19 is its frame
  // 5, plain frame 20 + 5 = 25. Under "anchor" it still begins at 20, and until then a crossfade
  // shows its first frame, so 19 looks like 20.
  const cases = [
    { kind: "crossfade", overlap: "trim", same: { 20: 26, 14: 14, 19: 25, 13: 13 } },
    { kind: "wipe", overlap: "trim", params: { direction: "up", feather: 0.3 }, same: { 19: 25, 14: 14 } },
    { kind: "crossfade", overlap: "anchor", same: { 19: 20, 14: 14, 20: 20 } },
  ]
  for (const { same, ...declaration } of cases) {
    const transitions = [{ after: 0, duration: 0.2, ...declaration }] as VideoProject["transitions"]
    const film = await openFilm(compileProjectTransitions({ ...project, transitions }))
    // Drawn before any other frame of this film and again at the end, to show that a picture
    // doesn't depend on what was drawn earlier.
    const middle = await film.picture(16)
    for (const [frame, twin] of Object.entries(same)) {
      const message = `${declaration.overlap} ${declaration.kind}: frame ${frame} is frame ${twin} of the plain film`
      assert.equal(different(await film.picture(Number(frame)), alone.get(twin)!), 0, message)
    }
    assert.equal(different(await film.picture(16), middle), 0, "the same again after other frames")
    await film.close()
  }
})

test("captions lie above their scene; of scenes that overlap only the latest one speaks", async t => {
  const [first, second] = project.scenes
  const scenes = [
    { ...first, captions: [caption("潮水退去", 0, 20), caption("沙滩露出来", 10, 20)] },
    { ...second, captions: [caption("The tide is back", 0, 19), caption(" ", 19, 20)] },
  ]
  const spoken: VideoProject = { ...project, scenes, captionStyle: "box" }
  const plain = await openFilm(spoken)
  t.after(plain.close)
  assert.deepEqual(await plain.captions(9), ["潮水退去"])
  assert.deepEqual(await plain.captions(10), ["潮水退去", "沙滩露出来"])
  // Frame 39 is frame 19 of the second scene: the first caption has ended there, as end frames are
  // exclusive, and the blank one is active.
  assert.deepEqual(await plain.captions(39), [], "an empty caption leaves no box")
  const silent = await openFilm(project)
  t.after(silent.close)
  // The scenes fill the frame at a z-index of 1000, so the pictures differ only if the caption
  // still comes out on top.
  assert.ok(different(await plain.picture(5), await silent.picture(5)) > 1000, "the scene covers its caption")

  const declared = { after: 0, kind: "crossfade", duration: 0.2, overlap: "trim" } as const
  const film = await openFilm(compileProjectTransitions({ ...spoken, transitions: [declared] }))
  t.after(film.close)
  // At 13 both captions of the first scene are running, yet only the one that began later is
  // shown. At 14 the second scene begins and takes over, though the first is still on screen.
  assert.deepEqual([await film.captions(13), await film.captions(14)], [["沙滩露出来"], ["The tide is back"]])
})

test("a wipe into a clip that has not begun reveals the film's ground", async t => {
  const [first, second] = project.scenes
  // Without its code and with a clip component, the scene takes the path of clips instead of that
  // of scene code.
  const { code: _picture, ...clip } = second
  clip.component = { id: "media.userClip", version: 1, params: {} }
  const transitions = [{ after: 0, kind: "wipe", duration: 0.2, overlap: "anchor" }] as VideoProject["transitions"]
  const film = await openFilm(compileProjectTransitions({ ...project, scenes: [first, clip], transitions }))
  t.after(film.close)
  // The last row of pixels, far from the text at the top, holds plain colours only.
  const bottom = (await film.picture(17)).slice(-4 * project.width)
  // Frame 17 is 3/5 through the window. The wipe goes left by default, so the right 60% already
  // shows the ground and the left edge still the first scene.
  const colours = [0, project.width - 1].map(x => Buffer.from(bottom.slice(4 * x, 4 * x + 3)).toString("hex"))
  assert.deepEqual(colours, ["a03030", "0c1420"])
})
