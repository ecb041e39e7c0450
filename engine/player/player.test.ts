/*
 * Drives the real player in Chromium, with a small server that hands out the bundled page, a
 * generated sound and a video clip from memory. Before the tests, the page is built and the server
 * started; each test then opens a browser of its own and waits until the page says it is ready.
 * The tests compare what is drawn with the position of sound and video, and try the controls, a
 * failing film and refused sound. Chromium and ffmpeg must be installed.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { mkdtemp, readFile, rm } from "node:fs/promises"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { build } from "esbuild"
import { type Browser, chromium, type Page } from "playwright-core"
import { stereoHeader } from "../render/sound/sound-wav.ts"

const files = new Map<string, { type: string; body: Buffer }>()
const server = createServer((request, response) => {
  const file = files.get(request.url!)
  if (!file) return response.writeHead(404).end()
  // "bytes=100-199" gives 100 and 199. "bytes=100-" gives 100 and 0, which counts as no end, as
  // does a request without a range.
  const [from = 0, to] = (/\d+-\d*/.exec(request.headers.range ?? "")?.[0].split("-") ?? []).map(Number)
  // The end of a range is included in HTTP but not in subarray, hence the + 1.
  const body = file.body.subarray(from, to ? to + 1 : undefined)
  const range = `bytes ${from}-${from + body.length - 1}/${file.body.length}`
  // Answering in parts lets the browser jump within a sound or video.
  response.writeHead(request.headers.range ? 206 : 200, { "Content-Type": file.type, "Content-Range": range }).end(body)
})
let base = ""
const browsers: Browser[] = []

before(async () => {
  const entryPoints = ["engine/player/player.page.tsx"]
  // With write off, the bundle stays in memory and outputFiles holds it.
  const options = { bundle: true, format: "esm", jsx: "automatic", outdir: "out", write: false } as const
  const { outputFiles } = await build({ entryPoints, ...options })
  for (const { path, contents } of outputFiles) {
    const isScript = path.endsWith(".js")
    const type = isScript ? "text/javascript" : "text/css"
    files.set(isScript ? "/page.js" : "/page.css", { type, body: Buffer.from(contents) })
  }
  const html = `<!doctype html><link rel="icon" href="data:,"><link rel="stylesheet" href="/page.css">
    <style>html, body, #root { height: 100%; margin: 0 }</style><div id="root"></div>
    <script type="module" src="/page.js"></script>`
  files.set("/", { type: "text/html", body: Buffer.from(html) })
  // 30 seconds at 48000 samples, as long as the page's 900 frames at 30 fps.
  const samples = 30 * 48000
  // Left and right samples alternate, so i >> 1 gives both the same value: 6 and 7 are both sample
  // 3.
  const tone = new Int16Array(samples * 2).map((_, i) => 3000 * Math.sin((i >> 1) / 17))
  files.set("/sound.wav", { type: "audio/wav", body: Buffer.concat([stereoHeader(samples), Buffer.from(tone.buffer)]) })
  // Port 0 lets the system pick a free one, which is known once the server listens.
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
})

after(async () => {
  await Promise.all(browsers.map(browser => browser.close()))
  // Connections kept open would hold up the server's close.
  server.closeAllConnections()
  server.close()
})

async function open(policy: string, hash = ""): Promise<Page> {
  // The autoplay policy is set when a browser is launched, so tests can't share one.
  const args = ["--no-sandbox", `--autoplay-policy=${policy}`]
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? "/usr/bin/chromium", args })
  browsers.push(browser)
  const page = await browser.newPage({ viewport: { width: 960, height: 600 } })
  // Listening starts along with the loading, so the message can't slip by before anyone waits for
  // it.
  await Promise.all([page.waitForEvent("console", message => message.text() === "ready"), page.goto(base + hash)])
  return page
}

const sound = () => [...document.querySelectorAll("audio")].find(audio => audio.src.endsWith("/sound.wav"))!

test("the picture follows the sound from any second, through changes of the film", async () => {
  const page = await open("no-user-gesture-required")
  // The page can't reach functions of this process, so the text of this one is evaluated there and
  // becomes a global.
  await page.evaluate(`sound = ${sound}`)

  await page.evaluate(async () => {
    window.player.seekTo(640)
    // The second wish comes while the sound is on its way to the first.
    await new Promise(resolve => setTimeout(resolve))
    window.player.seekTo(317)
  })
  await page.waitForFunction(() => document.querySelector("#frame")!.textContent === "317")
  await page.waitForFunction(() => {
    const { seeking, currentTime } = (window as any).sound()
    // The sound has to stand within one sample of frame 317, about 10.567 seconds.
    return !seeking && Math.abs(currentTime - 317 / 30) < 1 / 48000
  })

  const distances = await page.evaluate(async () => {
    const distances: number[] = []
    // Empties the same array that the film pushes to, so the frames of the seeks don't count.
    window.drawn.length = 0
    window.player.play()
    while (distances.length < 150 || window.drawn.length <= 45) {
      await new Promise(requestAnimationFrame)
      const shown = Number(document.querySelector("#frame")!.textContent)
      // Both sides are in frames: picture 320 with the sound at 10.6 seconds is 2 ahead.
      distances.push(shown - (window as any).sound().currentTime * 30)
      // Changes the title and the speed in mid-play, which must neither remount the film nor lose
      // the sound.
      if (distances.length === 60) window.change({ inputProps: { title: "Tides and winds" }, playbackRate: 1.001 })
    }
    window.player.pause()
    return distances
  })
  // A machine that is busy for a moment shows a picture late; it mustn't stay so.
  const far = distances.filter(distance => Math.abs(distance) > 1.5)
  assert.ok(far.length < distances.length / 10, `${far.length} of ${distances.length}: ${far}`)
  const drawn = await page.evaluate(() => window.drawn)
  // Frames may be skipped, but none may come twice or go back.
  assert.ok(drawn.length > 45 && drawn.every((frame, i) => !i || frame > drawn[i - 1]!), `${drawn}`)
  assert.deepEqual(await page.evaluate(() => [window.mounts, document.querySelector("p")!.textContent]), [
    1,
    "Tides and winds",
  ])
  // No pause comes before the seeks, since the film wasn't playing.
  assert.deepEqual(await page.evaluate(() => window.told), ["seeked", "seeked", "play", "pause"])
})

test("a film that stands shows the video's picture of that very frame", async () => {
  const folder = await mkdtemp(join(tmpdir(), "sorvane-player-"))
  const file = join(folder, "clip.mp4")
  // Each picture shows its own number as eight black or white bars, the lowest bit first.
  const bars = "nullsrc=s=64x64:r=30:d=2,format=yuv420p,geq=lum='if(bitand(N,pow(2,floor(X/8))),235,16)':cb=128:cr=128"
  execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", bars, "-pix_fmt", "yuv420p", file])
  // Read into memory, so the folder can go before the page asks for the clip.
  files.set("/clip.mp4", { type: "video/mp4", body: await readFile(file) })
  await rm(folder, { recursive: true })

  const page = await open("no-user-gesture-required")
  await page.evaluate(() => window.change({ inputProps: { title: "", clip: "/clip.mp4" } }))
  await page.waitForFunction(() => document.querySelector("video")?.readyState === 4)
  const shown = () =>
    page.evaluate(async () => {
      const video = document.querySelector("video")!
      const frame = window.player.getCurrentFrame()
      // A picture lasts a thirtieth of a second, so any time less than a frame away is accepted;
      // the bars then prove which picture it is.
      const isThere = () => video.paused && !video.seeking && Math.abs(video.currentTime * 30 - frame) < 1
      const isDrawn = () => document.querySelector("#frame")!.textContent === String(frame)
      // Waits for one picture at least, so a seek just made can reach the page.
      do await new Promise(requestAnimationFrame)
      while (!isDrawn() || !isThere())
      const canvas = new OffscreenCanvas(64, 64).getContext("2d")!
      canvas.drawImage(video, 0, 0)
      const { data } = canvas.getImageData(0, 32, 64, 1)
      // Samples the red value in the middle of each bar, four bytes to a pixel. For picture 5,
      // bars 0 and 2 are white, which adds up to 1 + 4.
      return [0, 1, 2, 3, 4, 5, 6, 7].reduce((sum, bit) => sum + (data[(bit * 8 + 4) * 4]! > 127 ? 2 ** bit : 0), 0)
    })
  // The clip has 60 pictures, so 59 is its last; the frames after it go backwards.
  for (const frame of [1, 2, 4, 5, 7, 8, 59, 57, 41]) {
    await page.evaluate(frame => window.player.seekTo(frame), frame)
    assert.equal(await shown(), frame)
  }
  await page.evaluate(() => window.player.seekTo(10))
  await page.evaluate(() => window.player.play())
  // Pauses in the same call that sees frame 20 reached; ?? true ends the wait although pause
  // returns nothing.
  await page.waitForFunction(() => window.player.getCurrentFrame() >= 20 && (window.player.pause() ?? true))
  assert.equal(await shown(), await page.evaluate(() => window.player.getCurrentFrame()))
})

test("the bar, clicks on the picture and a film that fails", async () => {
  const page = await open("no-user-gesture-required")
  const playing = () => page.evaluate(() => window.player.isPlaying())
  const icon = page.locator("button > .own-icon")
  assert.equal(await icon.innerText(), "play")
  await icon.click()
  assert.deepEqual([await playing(), await icon.innerText()], [true, "pause"])
  await page.mouse.click(400, 200)
  assert.equal(await playing(), false)
  await page.mouse.dblclick(400, 200)
  await page.waitForFunction(() => document.fullscreenElement)
  assert.equal(await playing(), false)
  await page.evaluate(() => document.exitFullscreen())
  // The bar is measured next, so the page must be back at its old size.
  await page.waitForFunction(() => innerHeight === 600 && !document.fullscreenElement)

  const seek = (await page.getByRole("slider", { name: "Seek" }).boundingBox())!
  await page.mouse.click(seek.x + seek.width / 2, seek.y + seek.height / 2)
  const frame = await page.evaluate(() => window.player.getCurrentFrame())
  // Half of the last frame, 899, is 449.5, so a neighbour of 450 passes too.
  assert.ok(Math.abs(frame - 450) <= 1, `sought to ${frame}`)
  assert.equal(await page.locator("#custom").isVisible(), true)

  // With clickToPlay off, the click on the mended film below must not start it.
  await page.evaluate(() => window.change({ clickToPlay: false, inputProps: { title: "", fails: true } }))
  await page.waitForFunction(() => window.told.includes("error"))
  // New inputProps must bring the film back in place of the failure message.
  await page.evaluate(() => window.change({ inputProps: { title: "Mended" } }))
  await page.getByText("Mended").click()
  assert.equal(await playing(), false)
})

test("a browser that refuses sound gets a silent film until the first click", async () => {
  const page = await open("document-user-activation-required", "#play")
  // Taken by the page itself beforehand, because this very call would count as a user's deed.
  assert.equal(await page.evaluate(() => window.silentStart), true)
  await page.mouse.dblclick(400, 200)
  // Passed as text, since the function has to be called inside the page.
  await page.waitForFunction(`!(${sound})().paused`)
  // Refused sound is an expected state and must not be told as a failure of the film.
  assert.equal(await page.evaluate(() => window.told.includes("error")), false)
})
