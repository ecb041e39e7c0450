import { setMaxListeners } from "node:events"
import { availableParallelism } from "node:os"
import { join } from "node:path"
import type { SoundUse } from "../timeline/film-page.ts"
import { type Capture, isUnfit, type Way } from "./capture/capture.ts"
import { drawRange } from "./draw-range.ts"
import { type DrawingPage, openDrawingPage } from "./drawing-page.ts"
import { type EncoderOptions, openEncoder } from "./encoder.ts"
import type { Piece } from "./join.ts"
import type { RenderBrowser, RenderCallOptions, Viewport } from "./types.ts"
import { type Range, splitRange } from "./workers.ts"

export type Composition = {
  id: string
  width: number
  height: number
  fps: number
  durationInFrames: number
  props?: Record<string, unknown>
  defaultProps?: Record<string, unknown>
}

export type FilmJob = Range & {
  page: RenderCallOptions
  browser: RenderBrowser
  composition: Composition
  viewport: Viewport
  workers: number
  signal: AbortSignal
  onFrames(rendered: number): void
}

export type PictureJob = {
  way: Way
  encoding: Omit<EncoderOptions, "form" | "skipped" | "threads" | "output" | "signal">
  /** Where the pieces go. */
  folder: string
}

export type DrawnFilm = {
  /** What is heard in each frame, and in the one before the first. */
  sounds: SoundUse[][]
  before?: SoundUse[]
  /** The encoded parts of the film, in order. */
  pieces: Piece[]
}

/** How many frames of a render are compared with the browser's own picture: more in a long one, which has more scenes. */
const SAMPLES = 4
const FRAMES_PER_SAMPLE = { atLeast: 10, atMost: 150 }

/** Draws a film on several pages side by side, each with an encoder of its own. Without pictures it only listens. */
export async function drawFilm(job: FilmJob, pictures?: PictureJob): Promise<DrawnFilm> {
  const { first, workers } = job
  const ranges = splitRange(job, workers)
  const film: DrawnFilm = { sounds: [], pieces: [] }
  const samples = sampledFrames(job)
  const stop = new AbortController()
  const signal = AbortSignal.any([job.signal, stop.signal])
  // Every page and every encoder listens to it.
  setMaxListeners(0, signal)
  // Who watches the pages' lines would take a frame that is never ended for a scene that hangs.
  const stopBetweenFrames = new AbortController()
  const betweenFrames = AbortSignal.any([signal, stopBetweenFrames.signal])
  const pages: DrawingPage[] = []
  let rendered = 0

  const drawPart = async (range: Range, index: number) => {
    const page = await openDrawingPage(job, pictures?.way, signal)
    pages.push(page)
    const { capture } = page
    const encoder = capture && openPiece(range, index, capture)
    if (range.first === first && first > 0) film.before = (await page.film.draw(first - 1)).sounds
    const onFrame = (frame: number, sounds: SoundUse[]) => {
      film.sounds[frame - first] = sounds
      job.onFrames(++rendered)
    }
    await drawRange({ ...range, film: page.film, capture, encoder, samples, signal: betweenFrames, onFrame })
  }

  const openPiece = (range: Range, index: number, form: Capture) => {
    const { folder, encoding } = pictures!
    const skipped = range.first - first
    const output = join(folder, `${index}.nut`)
    film.pieces[index] = { file: output, seconds: (range.last + 1 - range.first) / encoding.fps }
    const threads = Math.ceil((availableParallelism() * 1.5) / workers)
    return openEncoder({ ...encoding, form, skipped, threads, output, signal })
  }

  // The first failure ends the other parts, and is the one that counts.
  const fail = (error: unknown) => (isUnfit(error) ? stopBetweenFrames : stop).abort(error)
  await Promise.all(ranges.map((range, index) => drawPart(range, index).catch(fail)))
  if (betweenFrames.aborted) stop.abort(betweenFrames.reason)
  await Promise.all(pages.map(page => (signal.aborted ? page.close() : page.release())))
  signal.throwIfAborted()
  return film
}

/** The same frames however many pages draw them. */
function sampledFrames({ first, last }: Range): Set<number> {
  const count = last - first + 1
  const { atLeast, atMost } = FRAMES_PER_SAMPLE
  const samples = Math.min(Math.max(SAMPLES, Math.ceil(count / atMost)), Math.ceil(count / atLeast))
  return new Set(Array.from({ length: samples }, (_, index) => first + Math.floor(((index + 0.5) * count) / samples)))
}
