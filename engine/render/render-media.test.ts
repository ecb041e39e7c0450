/*
 * Renders example compositions into real files with Chrome and judges them by what ffmpeg and
 * ffprobe read back. The tests share one folder, one bundled page and one browser, all made in
 * `before`; those that harm or count browsers or pages use their own. `render` selects a
 * composition and writes it, `framesOf` decodes the result, and `numberIn` reads the number
 * painted into each picture, which shows order and gaps. Most films use `crf: 0`, so that frames
 * can be compared byte for byte.
 */
import assert from "node:assert/strict"
import { execFile, execFileSync } from "node:child_process"
import { readFileSync, writeFileSync } from "node:fs"
import { mkdir, mkdtemp, readdir, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { promisify } from "node:util"
import { bundle } from "../bundle/index.ts"
import { openBrowser } from "./browser/browser.ts"
import { setBrowserOpener } from "./browser/browser-opener.ts"
import { makeCancelSignal } from "./cancel.ts"
import { type RenderMediaOptions, renderMedia } from "./render-media.ts"
import { renderStill } from "./render-still.ts"
import { selectComposition } from "./select-composition.ts"
import { serveFolder } from "./serve.ts"
import { HEADER_BYTES, stereoHeader } from "./sound/sound-wav.ts"
import type { RenderBrowser, RenderPage } from "./types.ts"

const WIDTH = 320
const HEIGHT = 180
/**
 * 48000 samples a second at 30 frames a second make 1600 for each frame.
 */
const SAMPLES_PER_FRAME = 1600
const chromiumOptions = { gl: "angle" }
const run = promisify(execFile)
const { TMPDIR } = process.env

let folder: string
/** Where everything goes that a call needs for itself. */
let temporary: string
let serveUrl: string
let browser: RenderBrowser

before(async () => {
  folder = await mkdtemp(join(tmpdir(), "sorvane-media-"))
  temporary = join(folder, "temporary")
  const publicDir = join(folder, "public")
  serveUrl = join(folder, "page")
  await Promise.all([temporary, publicDir].map(path => mkdir(path)))
  const clip = ["-f", "lavfi", "-i", "testsrc=s=64x64:r=30:d=2", "-pix_fmt", "yuv420p", join(publicDir, "clip.mp4")]
  execFileSync("ffmpeg", ["-v", "error", ...clip])
  // Frame N has the 10-bit brightness 100 + N * 100, so a decoded picture tells which source frame
  // it shows.
  const greys = "color=black:s=320x180:r=30:d=1,format=yuv422p10le,geq=lum='100+N*100':cb=512:cr=512"
  const foreign = ["-f", "lavfi", "-i", greys, "-c:v", "prores_ks", join(publicDir, "foreign.mov")]
  execFileSync("ffmpeg", ["-v", "error", ...foreign])
  writeTone(join(publicDir, "low.wav"), 220)
  writeTone(join(publicDir, "high.wav"), 660)
  await bundle({ root: ".", entry: "engine/render/example/media.page.tsx", publicDir, outDir: serveUrl })
  // `tmpdir()` reads this variable at each call, so from here on temporary folders land in
  // `temporary`, where a later test looks for leftovers. The shared folder above had to be made
  // first.
  process.env.TMPDIR = temporary
  browser = await openBrowser("chrome", { chromiumOptions })
})

after(async () => {
  // `before` may have failed before there was a browser.
  await browser?.close()
  // Assigning undefined would store the text "undefined", so a variable that was not set has to be
  // deleted.
  if (TMPDIR === undefined) delete process.env.TMPDIR
  else process.env.TMPDIR = TMPDIR
  await rm(folder, { recursive: true, force: true })
})

/** Two seconds that are nowhere silent. */
function writeTone(file: string, frequency: number) {
  const samples = new Int16Array(2 * 48000 * 2)
  // Values stay between 2000 and 10000, so a zero in a mix means that no tone plays there. Both
  // channels get the same value, as `index >> 1` is the same for 0 and 1.
  samples.forEach((_, index) => {
    samples[index] = 6000 + 4000 * Math.sin(((index >> 1) / 48000) * frequency * 2 * Math.PI)
  })
  writeFileSync(file, Buffer.concat([stereoHeader(samples.length / 2), Buffer.from(samples.buffer)]))
}

/**
 * `options` come last in the call and may replace the shared browser, but the selection runs in
 * the shared one regardless. A fourth argument goes to the selection alone and reaches the film
 * through the composition it returns.
 */
async function render(
  id: string,
  name: string,
  options: Partial<RenderMediaOptions> = {},
  inputProps = options.inputProps,
) {
  const composition = await selectComposition({ serveUrl, browser, id, inputProps })
  const outputLocation = join(folder, "films", name)
  await renderMedia({ serveUrl, browser, composition, outputLocation, logLevel: "error", ...options })
  return outputLocation
}

/** The frames as they are stored, without loss when `crf` was 0. */
async function framesOf(file: string): Promise<Buffer[]> {
  // With `passthrough` ffmpeg neither repeats nor drops frames to even out the rate, so the count
  // is that of the file.
  const args = ["-v", "error", "-i", file, "-fps_mode", "passthrough", "-f", "rawvideo", "-pix_fmt", "yuv420p", "-"]
  const { stdout } = await run("ffmpeg", args, { encoding: "buffer", maxBuffer: 1e9 })
  // One byte of brightness for each pixel and two colour planes of a quarter the size: 320 * 180 *
  // 1.5 = 86400 bytes.
  const bytes = WIDTH * HEIGHT * 1.5
  return Array.from({ length: stdout.length / bytes }, (_, index) =>
    stdout.subarray(index * bytes, (index + 1) * bytes),
  )
}

function numberIn(frame: Buffer): number {
  // The number stands in the bottom rows as eight fields 16 pixels wide, lowest bit at the left,
  // each read at its middle. For frame 5 the fields 0 and 2 are white: 1 + 4. The brightness plane
  // comes first, so row times width plus column finds the pixel.
  const isWhite = (bit: number) => frame[(HEIGHT - 8) * WIDTH + bit * 16 + 8]! > 127
  return [0, 1, 2, 3, 4, 5, 6, 7].reduce((sum, bit) => sum + (isWhite(bit) ? 2 ** bit : 0), 0)
}

const numbers = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, index) => first + index)

async function crashPages(own: RenderBrowser) {
  const { targetInfos } = await own.send("Target.getTargets")
  for (const { type, targetId } of targetInfos) {
    if (type !== "page") continue
    const { sessionId } = await own.send("Target.attachToTarget", { targetId, flatten: true })
    // Not awaited, and its failure is dropped: a crashed page may give no proper answer, and the
    // error that counts is the render's own.
    own
      .session(sessionId)
      .send("Page.crash")
      .catch(() => {})
  }
}

async function packetsOf(file: string) {
  const entries = ["-select_streams", "v", "-show_entries", "packet=pts_time,flags", "-of", "csv=p=0"]
  const { stdout } = await run("ffprobe", ["-v", "error", ...entries, file])
  const packets = stdout
    .trim()
    .split("\n")
    .map(line => line.split(","))
  // Packets are stored in decoding order, which can differ from the order of showing, hence the
  // sorting by time. A time of 0.1 seconds is frame 3.
  return packets
    .map(([time, flags]) => ({ frame: Number(time) * 30, isKey: flags!.startsWith("K") }))
    .sort((a, b) => a.frame - b.frame)
}

test("every frame is the same to the pixel, however many pages draw and whichever frame comes first", async () => {
  const reports: number[] = []
  // Drawn by a single page, this film is the reference for the others.
  const one = await render("everything", "one.mp4", {
    crf: 0,
    concurrency: 1,
    muted: true,
    onStart: ({ frameCount }) => reports.push(frameCount),
    onProgress: ({ renderedFrames }) => reports.push(renderedFrames),
  })
  const frames = await framesOf(one)
  assert.deepEqual(frames.map(numberIn), numbers(0, 31))
  // The 3D scene is there from its first frame on.
  const cube = (frame: number) => frames[frame]![135 * WIDTH + 250]!
  assert.ok(cube(8) - cube(9) > 40, `${cube(8)} ${cube(9)}`)
  // The count comes first, then each frame is reported once and in order.
  assert.deepEqual(reports, [32, ...numbers(1, 32)])

  const compare = async (file: string, first = 0) => {
    for (const [index, frame] of (await framesOf(file)).entries()) {
      assert.ok(frame.equals(frames[first + index]!), `${file}: frame ${first + index}`)
    }
  }
  await compare(await render("everything", "four.mp4", { crf: 0, concurrency: 4, muted: true }))
  // Both ends of the range belong to it, so this film has four frames, and its first is compared
  // with frame 21 of the reference.
  const part = await render("everything", "part.mp4", { crf: 0, frameRange: [21, 24], muted: true })
  assert.deepEqual((await framesOf(part)).map(numberIn), numbers(21, 24))
  await compare(part, 21)
})

test("a film may be written in several files, which together hold every frame once", async () => {
  // With the range ending at 31 the files hold 2 to 6, 7 alone, 8 to 19, 20 to 26 and 27 to 31. A
  // file of one frame is the shortest there can be.
  const firsts = [2, 7, 8, 20, 27]
  const files = firsts.map(first => join(folder, "films", `from-${first}.mp4`))
  const parts = firsts.map((first, index) => ({ first, outputLocation: files[index]! }))
  const stills = new Map<number, Buffer>()
  const wanted = { frames: [9, 22], onStill: (frame: number, jpeg: Buffer) => void stills.set(frame, jpeg) }
  const options = { crf: 0, frameRange: [2, 31] as [number, number], concurrency: 3, muted: true }
  await render("everything", "none.mp4", { ...options, parts, stills: wanted })
  for (const [index, file] of files.entries()) {
    const shown = numbers(firsts[index]!, (firsts[index + 1] ?? 32) - 1)
    assert.deepEqual((await framesOf(file)).map(numberIn), shown)
    const packets = await packetsOf(file)
    // Each file has to start with a key frame and count its time from zero, or it could not be
    // decoded and placed without the file before it.
    assert.ok(packets[0]!.isKey)
    packets.forEach(({ frame }, index) => {
      assert.ok(Math.abs(frame - index) < 0.01, `${file}: frame ${index} is at ${frame}`)
    })
  }
  // With `parts` given, `outputLocation` itself is not written.
  assert.ok(!(await readdir(join(folder, "films"))).includes("none.mp4"))

  const composition = await selectComposition({ serveUrl, browser, id: "everything" })
  // A still taken along the way must be the very bytes that a separate call gives.
  for (const frame of wanted.frames) {
    const { buffer } = await renderStill({ serveUrl, browser, composition, frame, imageFormat: "jpeg" })
    assert.ok(stills.get(frame)?.equals(buffer), `the still of frame ${frame}`)
  }
})

test("sounds begin and end on their samples", async () => {
  const wav = join(folder, "sound.wav")
  await render("everything", "silent.mp4", { separateAudioTo: wav })
  const whole = readFileSync(wav)
  const heard = (data: Buffer) => {
    // The copy starts at offset zero of a buffer of its own, whatever place the file's bytes have
    // in theirs; a view of 16-bit values needs an even offset.
    const samples = new Int16Array(data.buffer.slice(data.byteOffset + HEADER_BYTES, data.byteOffset + data.length))
    // Left and right alternate, so halving an index gives the position in samples: first sound,
    // end of sound, whole length.
    return [samples.findIndex(Boolean) / 2, (samples.findLastIndex(Boolean) + 1) / 2, samples.length / 2]
  }
  // The tone lasts from frame 6 up to frame 24 of 32, which is sample 9600 to 38400 of 51200.
  assert.deepEqual(
    heard(whole),
    [6, 24, 32].map(frame => frame * SAMPLES_PER_FRAME),
  )

  const part = readFileSync(await render("everything", "part.wav", { codec: "wav", frameRange: [8, 20] }))
  // Frame 20 is included, so the piece ends where 21 begins. A sample takes two bytes on each of
  // two channels, which makes 6400 bytes a frame.
  const [begin, end] = [8, 21].map(frame => HEADER_BYTES + frame * SAMPLES_PER_FRAME * 4)
  assert.ok(part.subarray(HEADER_BYTES).equals(whole.subarray(begin, end)))

  // What AAC makes of it is nearest to the original in its very place.
  const film = await render("everything", "loud.mp4")
  const { stdout } = await run("ffmpeg", ["-v", "error", "-i", film, "-f", "s16le", "-"], { encoding: "buffer" })
  // Adds up how far the decoded film is from the WAV when moved by `shift` samples, on the left
  // channel only. Starting at byte 4000 leaves room for negative shifts, and 150000 is well inside
  // the 204800 bytes of sound.
  const distance = (shift: number) => {
    let sum = 0
    for (let at = 4000; at < 150_000; at += 4) {
      sum += Math.abs(stdout.readInt16LE(at + shift * 4) - whole.readInt16LE(HEADER_BYTES + at))
    }
    return sum
  }
  const shifts = [-2, -1, 0, 1, 2]
  // Any delay left over from the encoder would make another shift the nearest.
  assert.equal(shifts.sort((a, b) => distance(a) - distance(b))[0], 0)
})

test("a film that the fast way cannot draw is drawn whole with screenshots", async () => {
  const opened: RenderBrowser[] = []
  // Records the browsers that the render opens by itself. The shared browser is passed in and does
  // not appear here.
  setBrowserOpener(async (kind, options) => {
    const own = await openBrowser(kind, options)
    opened.push(own)
    return own
  })
  try {
    const reports: number[] = []
    const lines: string[] = []
    const watched = {
      onProgress: ({ renderedFrames }: { renderedFrames: number }) => void reports.push(renderedFrames),
      onBrowserLog: ({ text }: { text: string }) => void lines.push(text),
    }
    const frames = await framesOf(await render("space", "space.mp4", { crf: 0, concurrency: 2, ...watched }))
    assert.deepEqual(frames.map(numberIn), numbers(0, 11))
    // The fast way draws in the given browser; these two were opened for the screenshots.
    assert.equal(opened.length, 2)
    // Progress may not fall back when drawing starts over. Had the fast way reported 3 of 12
    // frames, each screenshot would count for 0.75, so four of them give 6 and all twelve end at
    // 12.
    assert.deepEqual(
      reports,
      reports.toSorted((a, b) => a - b),
    )
    assert.equal(reports.at(-1), 12)
    // A supervisor would take a frame that is never ended for a scene that hangs.
    const count = (text: string) => lines.filter(line => line === text).length
    assert.deepEqual([count("begin 1"), count("end 1")], [2, 2])
    for (const own of opened) await assert.rejects(own.newPage(), /closed/)
    // A single number asks for one frame. Drawn without those before it, it must still equal the
    // last frame of the whole film.
    const [alone] = await framesOf(await render("space", "last.mp4", { crf: 0, frameRange: 11 }))
    assert.ok(alone!.equals(frames[11]!))
  } finally {
    // The opener holds for the whole process, so later tests would otherwise go on using this one.
    setBrowserOpener(null)
  }
})

test("pages stay open for the next film of their session", async () => {
  // Served for the whole test, so that each film comes from the same address.
  const site = await serveFolder(serveUrl)
  const own = await openBrowser("chrome", { chromiumOptions })
  const { newPage } = own
  const pages: RenderPage[] = []
  // Counts the pages opened in this browser, which shows whether a later film reuses them.
  own.newPage = async () => {
    pages.push(await newPage())
    return pages.at(-1)!
  }
  try {
    const composition = await selectComposition({ serveUrl, browser, id: "everything" })
    const draw = async (first: number, last: number, inputProps = {}) => {
      const outputLocation = join(folder, "films", "kept.mp4")
      const options = { crf: 0, concurrency: 2, muted: true, frameRange: [first, last] as [number, number], inputProps }
      await renderMedia({ serveUrl: site.url, browser: own, composition, outputLocation, ...options })
      return framesOf(outputLocation)
    }
    const whole = await draw(0, 31)
    // Also when the first picture is the last one again.
    for (const [first, last] of [
      [8, 19],
      [19, 20],
      [0, 3],
    ] as const) {
      const frames = await draw(first, last)
      assert.equal(frames.length, last - first + 1)
      for (const [index, frame] of frames.entries()) assert.ok(frame.equals(whole[first + index]!), `${first + index}`)
    }
    // Four films with two pages each needed only two pages in all.
    assert.equal(pages.length, 2)
    // Other input properties do not fit the pages that are open: those two are closed and two new
    // ones take their place.
    await draw(0, 1, { tone: "loud" })
    assert.deepEqual(
      pages.map(page => page.isClosed()),
      [true, true, false, false],
    )
  } finally {
    await own.close()
    await site.close()
  }
})

test("a frame proxy shows videos that the browser does not play", async () => {
  // Derived from the process id, so that test processes running side by side seldom meet on one
  // port; it lies between 20000 and 39999.
  const port = 20_000 + (process.pid % 20_000)
  const frames = await framesOf(await render("foreign", "foreign.mp4", { crf: 0, port, concurrency: 1 }))
  // Undoes the brightness formula of the source: 300 is stored as 75 in eight bits, and (75 * 4 -
  // 100) / 100 is 2 again. Rounding absorbs small losses. The film's frame 1 shows source frame 0.
  const shades = frames.map(frame => Math.round((frame[90 * WIDTH + 160]! * 4 - 100) / 100))
  assert.deepEqual(shades.slice(1), [0, 1, 2, 3])
  await assert.rejects(render("foreign", "none.mp4", { port }, { src: "none.mov" }), /The video \S+none\.mov cannot be/)
  // Without a port there is no proxy, so the same video that worked above fails.
  await assert.rejects(render("foreign", "none.mp4"), /The video \S+foreign\.mov cannot be/)
})

test("what goes wrong ends the render soon, says what happened and leaves nothing", async () => {
  const { cancelSignal, cancel } = makeCancelSignal()
  // Strikes only once the page has logged "under way", so the fault hits a render that is drawing
  // and not one still being set up.
  const whenUnderWay = (task: (own: RenderBrowser) => unknown) => (own: RenderBrowser) => ({
    inputProps: { fault: "wait" },
    onBrowserLog: ({ text }: { text: string }) => void (text === "under way" && task(own)),
  })
  // The last argument is the output file. `/dev/full` refuses every write for lack of space, and
  // having no extension it needs the format spelled out.
  const toFullDisk = (args: string[]) => [...args.slice(0, -1), "-f", "mp4", "/dev/full"]
  const failures: [string, RegExp, (own: RenderBrowser) => Partial<RenderMediaOptions>][] = [
    ["a scene that throws", /^RangeError: the scene fails\n +at /, () => ({ inputProps: { fault: "throw" } })],
    ["a missing picture", /missing\.png/, () => ({ inputProps: { fault: "picture" } })],
    ["an endless delay", /the tide/, () => ({ inputProps: { fault: "delay" } })],
    ["an endless loop", /stuck/, () => ({ inputProps: { fault: "loop" } })],
    ["a full disk", /No space left on device/, () => ({ ffmpegOverride: ({ args }) => toFullDisk(args) })],
    ["no encoder", /ffmpeg could not be started/, () => ({ binariesDirectory: "/nowhere" })],
    ["a killed browser", /Target closed|Session closed/, whenUnderWay(own => process.kill(own.pid!, "SIGKILL"))],
    ["a page that crashes", /Page crashed!/, whenUnderWay(crashPages)],
    ["a cancelled render", /cancelled/, own => ({ ...whenUnderWay(cancel)(own), cancelSignal })],
  ]
  // Films of earlier tests go first, so that any file found below was left by a failed render.
  await rm(join(folder, "films"), { recursive: true, force: true })
  // Not necessarily empty, as the shared browser was opened with the same temporary folder; the
  // listing must only be unchanged afterwards.
  const before = await readdir(temporary)
  for (const [name, message, optionsFor] of failures) {
    const own = await openBrowser("chrome", { chromiumOptions })
    const start = performance.now()
    const call = render("faults", "never.mp4", {
      browser: own,
      concurrency: 2,
      // Only what is endless may wait for the limit, which also bounds the opening of a page on a busy machine.
      timeoutInMilliseconds: name.includes("endless") ? 8000 : 120_000,
      ...optionsFor(own),
    })
    try {
      // The stack holds both the message and the place. An error that does not match is thrown as
      // it is, so the test shows the real cause.
      await assert.rejects(call, error => message.test((error as Error).stack!) || assert.fail(error as Error), name)
      // Well under the 120 seconds allowed above, so a failure that merely ran into its time limit
      // does not pass.
      assert.ok(performance.now() - start < 45_000, `${name} took too long`)
    } finally {
      await own.close({ silent: true })
    }
    // Looked at only after the browser is closed, since its own files are gone by then too.
    assert.deepEqual(await readdir(temporary), before, name)
    assert.deepEqual(await readdir(join(folder, "films")).catch(() => []), [], name)
  }
  // Lists the direct children of this process: no encoder may outlive its render.
  const { stdout } = await run("ps", ["-o", "args=", "--ppid", String(process.pid)])
  assert.doesNotMatch(stdout, /ffmpeg/)
})
