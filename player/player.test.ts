/*
 * Runs the live player in a real browser against films compiled into a temporary folder. One film,
 * one player server, one host page and one browser are shared by the tests, while each test opens
 * a page of its own and registers the project it wants to see. Commands go from the host page into
 * the frame, and the reports that come back are what the tests wait for, so hardly anything
 * depends on fixed delays. Frame numbers follow from 30 frames a second and two scenes of 45
 * frames, unless a test makes its own film.
 */
import assert from "node:assert/strict"
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, type TestContext, test } from "node:test"
import { decode } from "fast-png"
import type { VideoProject } from "../contracts/film/project.ts"
import { chooseBrowser } from "../engine/render/browser/browser-executable.ts"
import { stereoHeader } from "../engine/render/sound/sound-wav.ts"
import { startLivePlayerServer } from "../service/live/live-player.ts"
import { renderJobFrame } from "../service/render/stills/preview-frames.ts"
import { createFilm } from "../service/scenes/compile/film.fixture.ts"
import { embedPlayer, launchBrowser, startHost } from "./player.fixture.ts"

const folder = mkdtempSync(join(tmpdir(), "sorvane-player-"))
// Set before the first film is made, so that it and the servers find the temporary workspace.
Object.assign(process.env, { PXN_WORKSPACE: folder, PXN_DATA: join(folder, "data") })

/**
 * The escaped backticks and dollar signs end up in the scene's source, while the bare word is
 * filled in here as the fallback for an unset parameter. The canvas covers a quarter of the width
 * and height from the middle of a 320 x 180 picture, which the click on an element relies on.
 */
const worded = (word: string) => `
export const meta = { params: { word: { label: "Word", type: "text" } } }
export default ({ frame, params, theme }) => <>
  <h1 style={{ position: "absolute", left: 20, top: 20, margin: 0, fontSize: 20, color: theme.accent }}>
    {\`\${params.word ?? "${word}"}  \${frame}\`}
  </h1>
  <canvas style={{ position: "absolute", left: 160, top: 90, width: 80, height: 45 }} />
</>`

/** Everything here would differ if the page were left to the clock on the wall, to its language or to a fallback font. */
const RESTLESS = `
import { useLayoutEffect, useRef } from "react"
export default ({ frame, fonts }) => {
  const canvas = useRef(null)
  useLayoutEffect(() => {
    const context = canvas.current.getContext("2d")
    context.clearRect(0, 0, 300, 150)
    Object.assign(context, { font: "24px " + fonts.text, fillStyle: "#fff" })
    context.fillText("潮汐 " + frame, frame, 60)
  })
  return <>
    <style>{"@keyframes slide { to { left: 280px } }"}</style>
    <canvas ref={canvas} style={{ position: "absolute" }} />
    <div style={{ position: "absolute", left: 0, top: 100, width: 30, height: 30, background: "red", animation: "slide 1s linear" }} />
    <q style={{ position: "absolute", top: 140, color: "#fff" }}>直 Tide</q>
  </>
}`

/**
 * Two scenes of 45 frames make 90 in all: tide has frames 0 to 44, moon 45 to 89, and each scene
 * counts from 0 again.
 */
const first = await createFilm(folder, { tide: worded("潮水"), moon: worded("月亮") }, 45)
const { jobId, publicDir } = first
const server = await startLivePlayerServer({ publicRoot: publicDir })
const host = await startHost()
const browser = await launchBrowser(["--autoplay-policy=no-user-gesture-required"])
// The folder goes last, when neither the browser nor a server can still be reading from it.
after(async () => {
  await Promise.all([browser.close(), server.close(), host.close()])
  rmSync(folder, { recursive: true, force: true })
})

const notes = [{ id: "n1", t: 2, note: "月亮再大一点" }]
/**
 * Given a session, the project is registered under it again and gets a later revision; without one
 * a new session begins.
 */
const register = (project: VideoProject, session?: string) =>
  server.register({ jobId, project, notes, parentOrigin: host.origin, session })

/** The picture is 640 x 360, with a bar of 100 on either side and the controls below. */
async function open(t: TestContext, project = first.project, prepare?: () => void) {
  // 840 is 640 and two bars of 100; 412 leaves 52 below a picture 360 high.
  const page = await browser.newPage({ viewport: { width: 840, height: 412 } })
  t.after(() => page.close())
  // Has to be added before the player is embedded, as init scripts only reach documents that are
  // created afterwards.
  if (prepare) await page.addInitScript(prepare)
  const { url, session } = await register(project)
  const player = await embedPlayer(page, host.origin, `${url}?locale=en`)
  const shows = (text: string) => player.frame.getByRole("heading", { name: text, exact: true }).waitFor()
  return { ...player, session, shows }
}

test("the player shows the export's picture, in whichever order frames are asked for", async t => {
  const { project } = await createFilm(folder, { restless: RESTLESS }, 45)
  const renderer = await launchBrowser(["--font-render-hinting=none"], chooseBrowser(null))
  t.after(() => renderer.close())
  // At this size the picture fills 320 x 180 without scaling, so its pixels can be laid directly
  // over those of the still.
  const page = await renderer.newPage({ viewport: { width: 320, height: 232 } })
  const { ask } = await embedPlayer(page, host.origin, `${(await register(project)).url}?locale=zh-CN`)

  // The order goes forward and then back, which would show a picture that depends on the frames
  // before it. Frame 0 needs no seek: the player stands there when it is ready.
  for (const frame of [0, 40, 15]) {
    if (frame) await ask({ seekSeconds: frame / 30 }, { kind: "seeked" })
    const shown = decode(await page.screenshot({ clip: { x: 0, y: 0, width: 320, height: 180 } }))
    const output = join(folder, "still.png")
    await renderJobFrame({ jobId, project, frame, output, publicRoot: publicDir })
    const drawn = decode(readFileSync(output))
    // Counts colour values only and skips alpha, since the two pictures may differ in their number
    // of channels. Index 7 is pixel 2, channel 1: place 9 with four channels, 7 with three.
    const at = ({ data, channels }: typeof drawn, index: number) => data[Math.floor(index / 3) * channels + (index % 3)]
    let differing = 0
    // A difference of up to 2 in 255 is let through for each colour value.
    for (let index = 0; index < 320 * 180 * 3; index++)
      if (Math.abs(at(shown, index) - at(drawn, index)) > 2) differing++
    assert.equal(differing, 0, `frame ${frame}`)
  }
})

test("it seeks, plays to a natural end, plays a changed stretch once and keeps to a loop", async t => {
  const { ready, ask, send, heard, reports, shows, frame, complaints } = await open(t)
  assert.deepEqual([ready.revision, ready.durationInFrames, ready.sentenceStarts], [0, 90, []])

  // Second 99 is held to the last frame, 89, which is frame 44 of the second scene. Arriving there
  // by a seek must not count as the end of the film.
  await ask({ seekSeconds: 99 }, { kind: "seeked", frame: 89 })
  await shows("月亮 44")
  assert.ok(!(await reports()).some(({ kind }) => kind === "ended"))
  // Second 2.8 is frame 84, so only a few frames are left to play before the natural end.
  await ask({ seekSeconds: 2.8, action: "play" }, { kind: "ended", naturalEnd: true, frame: 89, playing: false })

  // The stretch starts at frame 75, and the film is back there when its end is reported.
  await ask({ playFocus: 2.5, preferSound: true, seekSeconds: 0 }, { kind: "focus-ended", frame: 75, playing: false })
  assert.ok((await reports()).some(({ kind }) => kind === "play"))
  await ask({ playFocus: 99 }, { kind: "focus-ended", frame: 89 })

  // The stretch that is given up must not pull the film back into it.
  await ask({ playFocus: 2, playbackRate: 0.25 }, { kind: "play" })
  await frame.getByRole("button", { name: "Pause video" }).and(frame.locator("[name=sorvane_pause]")).waitFor()
  // The abandoned stretch began at frame 60. Anything below 30 shows that the film went on from
  // the asked frame 15, with room for a few frames played meanwhile.
  assert.ok((await ask({ seekSeconds: 0.5, action: "play" }, { kind: "seeked" })).frame < 30)

  // The loop covers frames 30 to 35. At four times the speed some 30 frames pass between two
  // heartbeats of 250 ms, so a film that left the loop would be far beyond it by the second
  // report.
  await send({ loopSelection: { start: 1, end: 1.2 }, playbackRate: 4, action: "play" })
  await heard({ kind: "frame" })
  // An empty command asks for nothing; it is sent to drop the old reports, so that a fresh
  // heartbeat is awaited.
  await ask({}, { kind: "frame", playing: true })
  const looping = await ask({ action: "pause" }, { kind: "pause" })
  assert.ok(looping.frame >= 30 && looping.frame < 36, `frame ${looping.frame}`)
  // Seconds 2 to 2.04 come to the single frame 60. Playing such a loop means standing on that
  // frame, hence a seek and no play.
  await ask({ loopSelection: { start: 2, end: 2.04 }, action: "play" }, { kind: "seeked", frame: 60, playing: false })
  assert.deepEqual(complaints, [])
})

test("a new picture comes into the same page at the asked second, with the viewer's choices", async t => {
  const { ask, send, shows, frame, session, complaints } = await open(t)
  // A reload of the frame would lose this mark, so finding it at the end proves that the page
  // stayed.
  await frame.evaluate("window.samePage = true")
  // The patch goes to the scene that is not shown at the restored second; it is looked for after
  // the new picture has come.
  await send({ propsPatch: { sceneId: "tide", props: { word: "试" } }, action: "play" })

  const changed = await createFilm(folder, { tide: worded("潮水"), moon: worded("新月") }, 60)
  const { revision } = await register(changed.project, session)
  // Second 3.5 is frame 105 of 120, and 105 less the first scene's 60 gives the 45 in the heading.
  // The film was playing, but deferred playback leaves it paused when the reload is reported.
  const wish = { reloadProject: revision, restoreSeconds: 3.5, restorePlaying: true, deferPlayback: true }
  await ask(wish, { kind: "reloaded", revision: 2, frame: 105, playing: false, durationInFrames: 120 })
  await shows("新月 45")
  await send({ seekSeconds: 0 })
  await shows("试 0")
  assert.deepEqual([await frame.evaluate("window.samePage"), complaints], [true, []])

  // With the session gone the next record can't load. The old picture has to stay, the viewer's
  // word included.
  server.sessions.delete(session)
  await ask({ reloadProject: 3 }, { kind: "error", message: "The new preview didn’t load. Open the player again." })
  await shows("试 0")
})

test("new sound comes without a stop, and one that is broken is told without its address", async t => {
  const mix = (bytes: Buffer) => writeFileSync(join(publicDir, "jobs/film/mix.wav"), bytes)
  // Four bytes a sample: two channels of 16 bits, all zero.
  const silence = (samples: number) => Buffer.concat([stereoHeader(samples), Buffer.alloc(samples * 4)])
  const project = { ...first.project, timelineAudioSrc: "jobs/film/mix.wav" }
  mix(silence(144_000))
  const { ask, heard, frame, session } = await open(t, project)
  const address = () => frame.locator("audio[src*=mix]").getAttribute("src")
  const before = await address()

  // The loop spans the whole film, so it cannot run out before the new sound has come and playing
  // is still true.
  await ask({ loopSelection: { start: 0, end: 3 }, action: "play" }, { kind: "play" })
  // One sample more is enough to make it another file, for which the audio element must get
  // another address.
  mix(silence(144_001))
  await register(project, session)
  await ask({ updateAudioProject: 2 }, { kind: "audio-updated", revision: 2, playing: true })
  assert.notEqual(await address(), before)

  mix(Buffer.from("no sound"))
  await register(project, session)
  // The update is answered even though the file can't be decoded. The warning is a report of its
  // own and may come before or after, so it is awaited without clearing the list.
  await ask({ updateAudioProject: 3 }, { kind: "audio-updated" })
  const { message } = await heard({ kind: "media-warning" })
  // Of the source only the scheme may be left in the message.
  assert.match(message, /^audio MediaError code=4 message=\w+ src=http: readyState=0 networkState=\d$/)
})

test("on the paused frame a drag marks a box, a click a text or an element, and the bars nothing", async t => {
  const { page, frame, ask, heard, forget, reports } = await open(t)
  const outline = frame.locator('[data-zr="player.pick.outline"]')
  await ask({ seekSeconds: 2, pickEnabled: true, pickHintSeen: false }, { kind: "seeked" })
  await frame.getByRole("button", { name: "Dismiss hint" }).click()
  await heard({ kind: "pick-hint-dismissed" })

  // x = 50 lies in the left bar, so this click must leave no report. The next one is 60 from the
  // picture's edge and hits the heading.
  await page.mouse.click(50, 100)
  await page.mouse.click(160, 65)
  const { text, sceneId, frame: at } = await heard({ kind: "pick" })
  assert.deepEqual([text, sceneId, at], ["月亮 15", "moon", 60])
  assert.ok(!(await reports()).some(({ kind }) => kind === "rect" || kind === "play"))
  // Less the bar this is (400, 200), or (200, 100) in the scene's own pixels, which lies on the
  // canvas. The mark takes the canvas's box: 160 / 320, 90 / 180, 80 / 320 and 45 / 180.
  await page.mouse.click(500, 200)
  assert.deepEqual((await heard({ kind: "rect" })).rect, [0.5, 0.5, 0.25, 0.25])

  // Without this the mark from the click would be found in place of the one from the drag.
  await forget()
  // The drag runs up and to the left and ends in the bar. It starts at half the width and height;
  // its end is held to 0 across and is a quarter down, so the box has its corner at the end of the
  // drag.
  await page.mouse.move(420, 180)
  await page.mouse.down()
  await page.mouse.move(20, 90, { steps: 3 })
  await page.mouse.up()
  assert.deepEqual((await heard({ kind: "rect" })).rect, [0, 0.25, 0.5, 0.25])

  // At a quarter of the speed the last second takes four, time enough to see the outline hidden
  // and to pause.
  await ask({ rect: [0.5, 0, 0.5, 1], action: "play", playbackRate: 0.25 }, { kind: "play" })
  await outline.waitFor({ state: "hidden" })
  await ask({ action: "pause" }, { kind: "pause" })
  await outline.waitFor()
  // Half the picture's width, behind the bar: 100 + 320 = 420.
  assert.deepEqual(await outline.boundingBox(), { x: 420, y: 0, width: 320, height: 360 })
})

test("a browser's agent, the seek field and keys drive it", async t => {
  // Stands in for a browser that offers tools to agents, keeping each registered tool by name so
  // that the test can call it.
  const { page, frame, heard, forget, reports } = await open(t, first.project, () => {
    const tools: Record<string, unknown> = {}
    const modelContext = { registerTool: (tool: { name: string }) => Object.assign(tools, { [tool.name]: tool }) }
    Object.defineProperty(Document.prototype, "modelContext", { get: () => modelContext, configurable: true })
    Object.assign(window, { tools })
  })
  // Once the player is ready, the property must still exist but yield undefined; were it missing,
  // this would give false.
  assert.equal(await frame.evaluate(() => "modelContext" in document && document.modelContext), undefined)
  const call = (name: string, input: object) => frame.evaluate<any>(`tools.${name}.execute(${JSON.stringify(input)})`)
  // Any second past the end is held to the last frame, 89.
  const atEnd = { seconds: 89 / 30, durationSeconds: 3, playing: false, jobId, path: null }
  assert.deepEqual(await call("sorvane_seek", { seconds: 50 }), atEnd)
  assert.equal((await call("sorvane_select_note", { index: 0 })).seconds, 2)
  await heard({ kind: "select-note", id: "n1" })
  await assert.rejects(call("sorvane_select_note", { index: 9 }), /Invalid note/)
  await assert.rejects(call("sorvane_seek", { seconds: -1 }), /Invalid seconds/)

  await frame.getByLabel("Go to second").fill("0.5")
  await page.keyboard.press("Enter")
  await heard({ kind: "seeked", frame: 15 })
  await forget()
  // The focus is still in the seek field, where a letter is typing and must not be reported as a
  // key.
  await page.keyboard.press("n")
  await frame.getByRole("button", { name: "Play video" }).focus()
  // Shift+N and Control+z are passed on, the latter as undo; Alt+n is not. Space presses the
  // focused button, and its play report, awaited next, shows that the keys before it have been
  // handled.
  for (const key of ["Shift+N", "Alt+n", "Control+z", "Space"]) await page.keyboard.press(key)
  await heard({ kind: "play" })
  const keys = (await reports()).filter(({ kind }) => kind === "key").map(({ key, shiftKey }) => [key, shiftKey])
  assert.deepEqual(keys, [
    ["n", true],
    ["undo", undefined],
  ])
})

test("it also plays in a frame without an origin, as outside projects do", async t => {
  const external = { kind: "remotion" }
  // The mark is set on the project and on each scene, in copies, as the first film is shared with
  // the other tests.
  const project = { ...first.project, external, scenes: first.project.scenes.map(scene => ({ ...scene, external })) }
  const page = await browser.newPage()
  t.after(() => page.close())
  const { url } = await register(project as VideoProject)
  // Leaving out allow-same-origin gives the frame an opaque origin.
  const { ask, frame, complaints } = await embedPlayer(page, host.origin, url, "allow-scripts")
  await ask({ seekSeconds: 1 }, { kind: "seeked", frame: 30 })
  await frame.getByRole("heading", { name: "潮水 30" }).waitFor()
  assert.deepEqual(complaints, [])
})
