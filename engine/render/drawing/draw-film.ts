import { setMaxListeners } from "node:events"
import { availableParallelism } from "node:os"
import type { SoundUse } from "../../timeline/film-page.ts"
import { type Capture, isUnfit, type Way } from "../capture/capture.ts"
import type { EncoderOptions } from "../encoder.ts"
import type { RenderBrowser, RenderCallOptions, Viewport } from "../types.ts"
import { drawFrames, type Stills } from "./draw-frames.ts"
import { type DrawingPage, openDrawingPage } from "./drawing-page.ts"
import { type FilmPart, openFilmPart } from "./film-part.ts"
import { type Range, shareFrames } from "./workers.ts"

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
  encoding: Omit<EncoderOptions, "form" | "threads" | "output" | "signal">
  /** The files of the film: together they hold all frames of the job, in order. */
  parts: (Range & { output: string })[]
  stills?: Stills
  /** Takes up the files that are complete, also when the film fails. */
  whole: Set<string>
}

export type DrawnFilm = {
  /** What is heard in each frame, and in the one before the first. */
  sounds: SoundUse[][]
  before?: SoundUse[]
}

/** How many frames of a render are compared with the browser's own picture: more in a long one, which has more scenes. */
const SAMPLES = 4
const FRAMES_PER_SAMPLE = { atLeast: 10, atMost: 150 }

/** Draws a film on several pages side by side. Without pictures it only listens. */
export async function drawFilm(job: FilmJob, pictures?: PictureJob): Promise<DrawnFilm> {
  const { first, workers } = job
  const parts = pictures?.parts ?? [job]
  const share = shareFrames(parts)
  const film: DrawnFilm = { sounds: [] }
  const stills = pictures?.stills ?? { frames: [], onStill() {} }
  const samples = sampledFrames(job, stills.frames)
  const stop = new AbortController()
  const signal = AbortSignal.any([job.signal, stop.signal])
  // Every page and every encoder listens to it.
  setMaxListeners(0, signal)
  // Who watches the pages' lines would take a frame that is never ended for a scene that hangs.
  const stopBetweenFrames = new AbortController()
  const betweenFrames = AbortSignal.any([signal, stopBetweenFrames.signal])
  setMaxListeners(0, betweenFrames)
  // The first failure ends the other pages, and is the one that counts.
  const fail = (error: unknown) => (isUnfit(error) ? stopBetweenFrames : stop).abort(error)
  const pages: DrawingPage[] = []
  const files: (FilmPart | undefined)[] = []
  const comparisons: Promise<void>[] = []
  let rendered = 0

  const openPart = (index: number, form: Capture) => {
    const { encoding, parts } = pictures!
    const { output } = parts[index]!
    const threads = Math.ceil((availableParallelism() * 1.5) / Math.min(workers, parts.length))
    return openFilmPart(parts[index]!, { ...encoding, form, threads, output, signal: betweenFrames })
  }

  const drawPage = async () => {
    const page = await openDrawingPage(job, pictures?.way, signal)
    pages.push(page)
    const { capture } = page
    await drawFrames({
      async draw(frame) {
        if (frame === first && first > 0) film.before = (await page.film.draw(first - 1)).sounds
        return page.film.draw(frame)
      },
      next: share(),
      capture,
      samples,
      comparisons,
      stills,
      signal: betweenFrames,
      async write(frame, picture) {
        betweenFrames.throwIfAborted()
        const index = parts.findIndex(({ last }) => frame <= last)
        const file = files[index] ?? openPart(index, capture!)
        files[index] = file
        return file.write(frame, picture)
      },
      onFrame(frame, sounds) {
        film.sounds[frame - first] = sounds
        job.onFrames(++rendered)
      },
    })
  }

  await Promise.all(Array.from({ length: workers }, () => drawPage().catch(fail)))
  const ends = await Promise.all(files.map(file => file?.complete.then(() => true, fail)))
  const compared = await Promise.allSettled(comparisons)
  if (compared.every(({ status }) => status === "fulfilled")) {
    for (const [index, part] of (pictures?.parts ?? []).entries()) if (ends[index]) pictures!.whole.add(part.output)
  }
  if (betweenFrames.aborted) stop.abort(betweenFrames.reason)
  await Promise.all(pages.map(page => (signal.aborted ? page.close() : page.release())))
  signal.throwIfAborted()
  return film
}

/** The same frames however many pages draw them: those of the stills, and one wherever there is none for long. */
function sampledFrames({ first, last }: Range, stills: readonly number[]): Set<number> {
  const count = last - first + 1
  const { atLeast, atMost } = FRAMES_PER_SAMPLE
  const samples = Math.min(Math.max(SAMPLES, Math.ceil(count / atMost)), Math.ceil(count / atLeast))
  const start = (index: number) => first + (index * count) / samples
  const sampled = new Set(stills.filter(frame => first <= frame && frame <= last))
  for (let index = 0; index < samples; index++) {
    const hasStill = stills.some(frame => start(index) <= frame && frame < start(index + 1))
    if (!hasStill) sampled.add(Math.floor(start(index + 0.5)))
  }
  return sampled
}
