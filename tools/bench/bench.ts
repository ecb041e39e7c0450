// Measures how fast films are drawn, or what else is named: node tools/run.mjs bench [name ...] [--json]
import { spawn } from "node:child_process"
import { mkdtemp, rm } from "node:fs/promises"
import { availableParallelism, tmpdir } from "node:os"
import { join } from "node:path"
import { bundle } from "../../engine/bundle/index.ts"
import { openFilmPage } from "../../engine/render/drawing/film-page.ts"
import { openEncoder } from "../../engine/render/encoder.ts"
import {
  type CompositionRecord,
  openBrowser,
  type RenderBrowser,
  renderMedia,
  selectComposition,
} from "../../engine/render/index.ts"
import { appDir } from "../../service/base/disk/paths.ts"

/**
 * These names serve on the command line and as composition ids in the bundled films page, so both
 * must agree.
 */
const FILMS = ["charts", "particles", "three"]
/** Each gets an empty folder of its own. */
type Measure = { measure(folder: string): Promise<{ figures: object; text: string }> }
/**
 * Imported only when named, so measuring the films does not load the modules that the others need.
 */
const OTHERS: Record<string, () => Promise<Measure>> = {
  endurance: () => import("./bench-endurance.ts"),
  export: () => import("./bench-export.ts"),
  listing: () => import("./bench-listing.ts"),
  loop: () => import("./bench-loop.ts"),
}
const PLAIN_FRAMES = 15
/** As many as fit into memory easily; they are encoded several times over. */
const READY_FRAMES = 100

type Figures = { film: string; fps: number; fpsWithStart: number; toPlain: number; toEncoder: number }

/**
 * Resolves to the exit code: 0 when all was measured or help was asked for, 2 for an unknown name.
 * A measurement that fails rejects instead, after the folder is removed.
 */
export async function main(args: string[]): Promise<number> {
  const names = args.filter(arg => arg !== "--json")
  const known = [...FILMS, ...Object.keys(OTHERS)]
  // Names are checked before anything is measured, so a typing error in the last one does not cost
  // a long run. "--help" also ends up here, as it is no known name.
  const unknown = names.find(name => !known.includes(name))
  if (unknown) {
    console.log(`usage: npm run bench -- [--json] [name ...]\nnames: ${known.join(", ")}`)
    return unknown === "--help" ? 0 : 2
  }
  const folder = await mkdtemp(join(tmpdir(), "sorvane-bench-"))
  try {
    // Without names only the films are measured; the others have to be asked for. The random
    // ending from mkdtemp gives a name that is passed twice a new folder each time.
    for (const name of names.length ? names : FILMS) {
      const own = await mkdtemp(join(folder, `${name}-`))
      const { figures, text } = FILMS.includes(name)
        ? await measureFilm(name, own)
        : await (await OTHERS[name]!()).measure(own)
      // With --json each name gives one line holding one object, printed as soon as it is
      // measured.
      console.log(args.includes("--json") ? JSON.stringify(figures) : text)
    }
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
  return 0
}

async function measureFilm(film: string, folder: string) {
  const serveUrl = join(folder, "page")
  await bundle({ root: appDir(), entry: "tools/bench/films/films.tsx", outDir: serveUrl })
  const figures = await measure(film, serveUrl, join(folder, `${film}.mp4`))
  return { figures, text: inWords(figures) }
}

async function measure(film: string, serveUrl: string, outputLocation: string): Promise<Figures> {
  // The same options go to selecting, rendering and the browser for plain screenshots, so the
  // ratios compare like with like.
  const chromiumOptions = film === "three" ? { gl: "angle" } : {}
  const composition = await selectComposition({ serveUrl, id: film, chromiumOptions })
  const rendered = await measureRender({ serveUrl, composition, chromiumOptions, outputLocation })
  // Needs the finished video, as its frames are what the encoder is fed. It therefore has to
  // follow measureRender().
  const encoder = await measureEncoder(outputLocation, composition)
  const browser = await openBrowser("chrome", { chromiumOptions })
  try {
    const plain = await measurePlain(browser, serveUrl, composition)
    const rounded = (value: number) => Number(value.toFixed(2))
    return {
      film,
      fps: rounded(rendered.fps),
      fpsWithStart: rounded(rendered.fpsWithStart),
      toPlain: rounded(rendered.fps / plain),
      toEncoder: rounded(rendered.fps / encoder),
    }
  } finally {
    await browser.close()
  }
}

/** The whole call as anybody would make it, with a browser of its own. */
async function measureRender(options: Parameters<typeof renderMedia>[0]) {
  const begin = performance.now()
  let first = 0
  let before = 0
  // Only the first report counts. It marks the end of start-up, and the frames drawn by then are
  // left out of fps. With 300 frames, a first report of 10 at 2 s and the end at 12 s, fps is 290
  // / 10 = 29 and fpsWithStart is 300 / 12 = 25.
  const onProgress = ({ renderedFrames }: { renderedFrames: number }) => {
    if (first) return
    first = performance.now()
    before = renderedFrames
  }
  await renderMedia({ ...options, onProgress })
  const end = performance.now()
  const frames = options.composition.durationInFrames
  return { fps: ((frames - before) * 1000) / (end - first), fpsWithStart: (frames * 1000) / (end - begin) }
}

/** One encoder with the render's settings and nothing else to do, given frames that lie in memory. */
async function measureEncoder(video: string, { width, height, fps, durationInFrames }: CompositionRecord) {
  // In yuv420p a frame has one full plane of brightness and two colour planes of a quarter each,
  // hence 3/2 bytes a pixel: 3110400 for 1920 x 1080.
  const frames = await readFrames(video, (width * height * 3) / 2)
  const size = `${width}x${height}`
  const encoder = openEncoder({
    form: { input: ["-f", "rawvideo", "-pixel_format", "yuv420p", "-video_size", size], converted: true },
    pixelFormat: "yuv420p",
    fps,
    threads: availableParallelism(),
    output: `${video}.encoded.mp4`,
    signal: new AbortController().signal,
  })
  const begin = performance.now()
  // Writes as many frames as the film has by going round the ones in memory. For a film of 300
  // frames, the 100 held are each written three times.
  for (let frame = 0; frame < durationInFrames; frame++) await encoder.write(frames[frame % frames.length]!)
  // Still inside the time, because the encoder may hold frames back until it is told that no more
  // will come.
  await encoder.end()
  return (durationInFrames * 1000) / (performance.now() - begin)
}

async function readFrames(video: string, bytes: number): Promise<Buffer[]> {
  // Decodes at most READY_FRAMES from the start of the video to raw pictures on standard output; a
  // shorter film gives fewer.
  const args = ["-v", "error", "-i", video, "-frames:v", String(READY_FRAMES), "-f", "rawvideo", "-"]
  const { stdout } = spawn("ffmpeg", args, { stdio: ["ignore", "pipe", "inherit"] })
  const parts: Buffer[] = []
  for await (const part of stdout) parts.push(part)
  // The pipe delivers pieces that do not end where frames end, so they are joined before being
  // cut. The cut frames are views into this one buffer and copy nothing.
  const all = Buffer.concat(parts)
  return Array.from({ length: all.length / bytes }, (_, index) => all.subarray(index * bytes, (index + 1) * bytes))
}

/** What it takes to draw and screenshot one frame after another on one page. */
async function measurePlain(browser: RenderBrowser, serveUrl: string, composition: CompositionRecord) {
  const { width, height, durationInFrames } = composition
  const { page, film, close } = await openFilmPage({ browser, serveUrl, viewport: { width, height } })
  try {
    await film.open(composition)
    // One picture is drawn and captured before the clock starts, which keeps the cost of the first
    // one out of the rate.
    await film.draw(0)
    await page.cdp.send("Page.captureScreenshot", { format: "png" })
    const begin = performance.now()
    for (let index = 0; index < PLAIN_FRAMES; index++) {
      // Spreads the few frames evenly over the film, so that quiet and busy stretches both count.
      // With 300 frames the steps are 0, 20, 40 and so on up to 280.
      await film.draw(Math.floor((index * durationInFrames) / PLAIN_FRAMES))
      await page.cdp.send("Page.captureScreenshot", { format: "png" })
    }
    return (PLAIN_FRAMES * 1000) / (performance.now() - begin)
  } finally {
    await close()
  }
}

function inWords({ film, fps, fpsWithStart, toPlain, toEncoder }: Figures): string {
  const rates = `${fps.toFixed(1)} frames a second, ${fpsWithStart.toFixed(1)} with start-up`
  return `${film}: ${rates}; ${toPlain} times plain screenshots, ${toEncoder} times the encoder alone`
}
