// Shows that scene code draws a frame the same whatever was drawn before it: the same frames in two browsers, the second
// time in another order.
import { mkdir, mkdtemp, writeFile } from "node:fs/promises"
import { basename, join, resolve } from "node:path"
import { getTimelineSegments } from "../../contracts/film/compile-transitions.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import { readJson } from "../base/common.ts"
import { makeRandom } from "../music/signal.ts"
import { openStillPage, type StillPage } from "../render/renderer/electron-renderer.ts"
import { previewBundle } from "../render/renderer/preview-bundle.ts"
import type { SceneError } from "../render/sandbox/scene-watch.ts"
import { type Picture, readPng } from "../render/stills/png.ts"
import { isSceneCode } from "../scenes/code/scene-rules.ts"
import { codeParams } from "./check-context.ts"
import { openFilmSession } from "./film-session.ts"
import { checkOutputRoot } from "./output-root.ts"

/**
 * The two limits differ at the edge: a pixel exactly at `channelDelta` is still within tolerance,
 * but a frame exactly at `overToleranceRatio` is not consistent.
 */
export type Tolerance = { channelDelta: number; overToleranceRatio: number }

/** Gradients and glows jitter by a level between two runs; randomness, clocks and state differ in whole blocks. */
export const DETERMINISM_TOLERANCE: Tolerance = Object.freeze({ channelDelta: 2, overToleranceRatio: 0.005 })

/**
 * Parts of a scene's length, so that a frame is taken early, near the middle and late in it.
 */
const SAMPLE_PLACES = [0.25, 0.55, 0.85]

/** `frame` counts from the start of the film. */
type SampleFrame = { sceneId: string; module: string; frame: number }
type FrameComparison = ReturnType<typeof compareFrames>
export type ComparedSample = SampleFrame & FrameComparison & { files: string[]; identical: boolean }
type DeterminismResult = Awaited<ReturnType<typeof checkDeterminism>>
export type RuntimeError = SceneError & { source: "runner" }

/**
 * `close` is optional, so a session with nothing to release may leave it out.
 */
type StillSession = { still(frame: number, output: string): Promise<unknown>; close?(): Promise<unknown> }
/** Opens a new session at every call. */
export type SessionFactory = () => Promise<StillSession> | StillSession

/**
 * Relies on the segments standing in the order of the scenes, since they are matched by index. The
 * index is that of the whole film, which is why scenes are skipped inside the callback and not
 * filtered beforehand.
 */
export function sceneCodeSampleFrames(project: VideoProject): SampleFrame[] {
  const segments = getTimelineSegments(project)
  return project.scenes.flatMap((scene, index) => {
    if (!isSceneCode(scene)) return []
    const { start, end } = segments[index]
    // `end` is exclusive, so the last usable offset is one below the length. A segment from 100 to
    // 200 gives frames 125, 155 and 185.
    const frames = SAMPLE_PLACES.map(place => start + Math.min(end - start - 1, Math.floor((end - start) * place)))
    // Short scenes hit the same frame twice: a length of 2 gives offsets 0, 1 and 1, of which two
    // remain.
    return [...new Set(frames)].map(frame => ({ sceneId: scene.id, module: codeParams(scene).module!, frame }))
  })
}

/** The same on every run, and of two or more items never the order that they came in. */
export function shuffledOrder<Item>(items: readonly Item[], seed = 0x5eed): Item[] {
  // The generator is made anew from the seed at each call, so earlier calls do not change the
  // order.
  const random = makeRandom(seed)
  const order = [...items]
  // Swaps from the end down, each time with a place at or below `i`. It works on a copy, because
  // the caller still needs the first order.
  for (let i = order.length - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1))
    ;[order[i], order[j]] = [order[j], order[i]]
  }
  // A shuffle may happen to change nothing, and the second round would then prove nothing about
  // order. Moving the first item to the end mends that: [A, B] becomes [B, A].
  const isUnmoved = order.length > 1 && order.every((item, index) => item === items[index])
  return isUnmoved ? [...order.slice(1), order[0]] : order
}

/**
 * Pictures of different sizes cannot be matched pixel by pixel and count as wholly different. At
 * 960 × 540 there are 518400 pixels, and 0.5% of them is 2592: with the default tolerance 2591
 * pixels beyond the channel limit are consistent, 2592 are not.
 */
export function compareFrames(first: Picture, second: Picture, tolerance = DETERMINISM_TOLERANCE) {
  const totalPixels = first.width * first.height
  const counts =
    first.width === second.width && first.height === second.height
      ? countDifferences(first.data, second.data, tolerance.channelDelta)
      : { changedPixels: totalPixels, overTolerancePixels: totalPixels, maxChannelDelta: 255 }
  const changedRatio = counts.changedPixels / totalPixels
  const overToleranceRatio = counts.overTolerancePixels / totalPixels
  const consistent = overToleranceRatio < tolerance.overToleranceRatio
  return { totalPixels, ...counts, changedRatio, overToleranceRatio, consistent }
}

/**
 * Expects equally long data with four bytes to a pixel. A pixel is judged by its largest channel
 * difference, alpha included: with a limit of 2, a red of 10 against 12 is changed but not over
 * tolerance.
 */
function countDifferences(a: Uint8Array, b: Uint8Array, channelDelta: number) {
  const counts = { changedPixels: 0, overTolerancePixels: 0, maxChannelDelta: 0 }
  for (let pixel = 0; pixel < a.length; pixel += 4) {
    let delta = 0
    for (let at = pixel; at < pixel + 4; at++) delta = Math.max(delta, Math.abs(a[at] - b[at]))
    if (delta > 0) counts.changedPixels++
    if (delta > channelDelta) counts.overTolerancePixels++
    if (delta > counts.maxChannelDelta) counts.maxChannelDelta = delta
  }
  return counts
}

type IsolatedFilm = {
  project: VideoProject
  bundleDir: string
  jobId: string
  /** Gets what the render page reported, as each session closes. */
  runtimeErrors?: RuntimeError[]
}

/**
 * `runtimeErrors` is the caller's own array and is filled in place when a session closes, so it
 * must be read after that.
 */
export function isolatedRenderer({ runtimeErrors = [], ...film }: IsolatedFilm): SessionFactory {
  return async () => {
    const session = await openFilmSession(film)
    // One page for all stills: on a fresh one, a scene that remembers earlier frames would have nothing to remember.
    let page: StillPage | undefined
    return {
      async still(frame, output) {
        // The page is opened inside `draw` because the options it needs are handed out there.
        // Later stills reuse it and ignore their own `call`.
        const picture = await session.draw(async call => {
          page ??= await openStillPage({ ...call, scale: 0.5 })
          return page.still(frame)
        })
        await writeFile(output, picture)
      },
      async close() {
        // The page is closed even when closing the session fails. Errors are collected from the
        // closing evidence, so a session that is not closed reports none.
        const evidence = await session.close().finally(() => page?.close())
        runtimeErrors.push(...(evidence?.errors ?? []).map(error => ({ ...error, source: "runner" as const })))
        return evidence
      },
    }
  }
}

export type DeterminismRequest = {
  project: VideoProject
  /** Where the stills are left. */
  outputDir: string
  openSession: SessionFactory
  tolerance?: Tolerance
}

export async function checkDeterminism(request: DeterminismRequest) {
  const { project, outputDir, openSession, tolerance = DETERMINISM_TOLERANCE } = request
  // The round is part of the name, so the second drawing of a frame does not overwrite the first.
  const stillName = (frame: number, round: number) => `code-${frame}-${round}.png`
  const places = sceneCodeSampleFrames(project)
  // The first round goes through the film in order, the second through the same frames shuffled.
  const order = [places, shuffledOrder(places)].map(round => round.map(({ frame }) => frame))
  // A session for each round keeps state of the first browser out of the second.
  for (const [index, frames] of order.entries()) {
    const session = await openSession()
    try {
      // One at a time, since the order of drawing is what is being tested; drawing in parallel
      // would lose it.
      for (const frame of frames) await session.still(frame, join(outputDir, stillName(frame, index + 1)))
    } finally {
      await session.close?.()
    }
  }

  const samples: ComparedSample[] = []
  for (const place of places) {
    const files = [stillName(place.frame, 1), stillName(place.frame, 2)]
    const [first, second] = await Promise.all(files.map(file => readPng(join(outputDir, file))))
    const compared = compareFrames(first, second, tolerance)
    // `identical` allows no difference at all, whereas `consistent` allows what the tolerance
    // does.
    samples.push({ ...place, files, ...compared, identical: compared.changedPixels === 0 })
  }
  // The leading 0 covers a film without scene code, where the maximum of an empty list would be
  // -Infinity. Such a film also counts as consistent.
  const most = (field: "maxChannelDelta" | "changedRatio" | "overToleranceRatio") =>
    Math.max(0, ...samples.map(sample => sample[field]))
  return {
    samples,
    order,
    tolerance,
    maxChannelDelta: most("maxChannelDelta"),
    maxChangedRatio: most("changedRatio"),
    maxOverToleranceRatio: most("overToleranceRatio"),
    consistent: samples.every(({ consistent }) => consistent),
  }
}

export async function main(args: string[]): Promise<number> {
  if (!args[0]) {
    console.error("usage: npm run check:determinism -- <job folder> [--runs N]")
    return 2
  }
  const jobDir = resolve(args[0])
  const project = await readJson<VideoProject>(join(jobDir, "project.json"))
  // The folder has to come first, with the flag behind it. A value that is no number gives 1 run,
  // "2.7" gives 2, and 0 is raised to 1.
  const asked = args.includes("--runs") ? Math.floor(Number(args[args.indexOf("--runs") + 1])) : 1
  const runs = Number.isFinite(asked) ? Math.max(1, asked) : 1
  const { root } = checkOutputRoot("determinism")
  await mkdir(root, { recursive: true })
  const bundleDir = await previewBundle()

  let allConsistent = true
  for (let run = 1; run <= runs; run++) {
    // A new list for each run, so errors of one run do not count against the next.
    const runtimeErrors: RuntimeError[] = []
    const openSession = isolatedRenderer({ project, bundleDir, jobId: basename(jobDir), runtimeErrors })
    const result = await checkDeterminism({ project, openSession, outputDir: await mkdtemp(join(root, `run-${run}-`)) })
    // The length is read after the check has resolved, when both sessions are closed and have
    // delivered their errors.
    const line = runLine(run, result, runtimeErrors.length)
    // Once false it stays false, but the remaining runs are still made and printed.
    allConsistent &&= line.consistent
    console.log(JSON.stringify(line))
  }
  console.log(JSON.stringify({ runs, allConsistent, tolerance: DETERMINISM_TOLERANCE }))
  return allConsistent ? 0 : 1
}

function runLine(run: number, result: DeterminismResult, runtimeErrors: number) {
  const millionths = (ratio: number) => Math.round(ratio * 1e6) / 1e6
  // A run with runtime errors is not consistent even if its pixels match. The ratios are rounded
  // to six decimals for printing, after the verdict was reached on the full values.
  return {
    run,
    consistent: result.consistent && !runtimeErrors,
    frames: result.samples.length,
    identical: result.samples.filter(({ identical }) => identical).length,
    maxChannelDelta: result.maxChannelDelta,
    maxChangedRatio: millionths(result.maxChangedRatio),
    maxOverToleranceRatio: millionths(result.maxOverToleranceRatio),
    runtimeErrors,
  }
}
