// Prepares a person's review of the curated films that were built: six frames of the MP4 itself, and a checklist.
import { copyFile, mkdir, readFile, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { VideoProject } from "../../contracts/film/project.ts"
import { thousandths } from "../../contracts/thousandths.ts"
import { probe, readJson, run, writeJson } from "../../service/base/common.ts"
import { sha256 } from "../../service/base/disk/digest.ts"
import { validateStoryboardDetailed } from "../../service/scenes/board/storyboard-check.ts"
import { migrateStoryboard } from "../../service/scenes/board/storyboard-migration.ts"
import { statusOf } from "./command.ts"
import { checkedObservations, type ReviewFrame, reviewChecklist } from "./curated/checklist.ts"
import {
  assertCachePath,
  type BuildManifest,
  inputHash,
  isDefaultSampleSettings,
  isWithinBand,
  libraryDir,
  outputDir,
  sampleIds,
  validateId,
} from "./curated/library.ts"
import { captionIssues, reviewPoints } from "./curated/review-points.ts"

export { reviewPoints }

/**
 * Quality values for ffmpeg's `-q:v`, where a lower number means a better and larger picture. They
 * are tried in this order, so the first that fits is the best of the list.
 */
const JPEG_SCALES = [3, 5, 8, 12, 18, 25, 31]
const LARGEST_FRAME = 200_000

/** `observations` is a file in the data folder. */
export async function reviewSamples(
  ids: readonly string[] = [],
  { observations, library = libraryDir() }: { observations?: string; library?: string } = {},
) {
  // One object for all films, keyed by id. A film without a key in it is reviewed without
  // observations.
  const supplied = observations === undefined ? {} : await readJson(assertCachePath(observations))
  const reviews = []
  // No ids means the whole library. Films are handled one after another, and the first error ends
  // the run, with the reviews before it already written.
  for (const id of ids.length ? ids : await sampleIds(library)) {
    reviews.push(await reviewSample(validateId(id), join(library, id), supplied[id]))
  }
  return reviews
}

/**
 * The checks that can refuse a film, from the stale build to the supplied observations, come
 * before the first write to the library folder, so a refused film keeps its earlier checklist and
 * frames there.
 */
async function reviewSample(id: string, folder: string, supplied: unknown) {
  const output = assertCachePath(join(outputDir(), id))
  const { build, project, board, settings, source } = await readCurrentBuild(id, folder, output)
  const { streams, format } = await probe(join(output, "preview.mp4"))
  const stream = streams.find(({ codec_type }) => codec_type === "video")
  if (!stream) throw new Error(`${id}: MP4 has no video stream`)
  // Length and size are measured on the MP4 itself; the frame rate is the project's, which also
  // turns frame numbers into seconds in `extractFrames`.
  const video = { seconds: Number(format.duration), width: stream.width, height: stream.height, fps: project.fps }

  const areQuotesFound = validateStoryboardDetailed(board, source, settings).ok
  const issues = captionIssues(project)
  const frames = await extractFrames(id, project, output)
  const { inputSha256 } = build
  // Checked against the input hash of this build and the frames just extracted. When nothing was
  // supplied it stays undefined, and `humanReviewed` becomes false below.
  const observed = supplied === undefined ? undefined : checkedObservations(supplied, inputSha256, frames)
  const withinDurationBand = isWithinBand(video.seconds, build.targetSeconds)
  // Spread into both the checklist and `review.json`, so the two cannot disagree on these
  // findings.
  const found = { frames, captionIssues: issues, withinDurationBand }

  await mkdir(join(folder, "frames"), { recursive: true })
  for (const { file } of frames) await copyFile(join(output, "review-frames", file), join(folder, "frames", file))
  const checklist = reviewChecklist({ title: board.title, build, video, areQuotesFound, observed, ...found })
  await writeFile(join(folder, "review-checklist.md"), checklist)
  const review = { inputSha256, ...found, humanReviewed: Boolean(observed) }
  await writeJson(join(output, "review.json"), review)
  console.log(`${id}: six frames extracted${observed ? " with supplied observations" : ""}`)
  return review
}

/**
 * Returns the build together with the inputs it was made from, or throws if the two no longer
 * belong together.
 */
async function readCurrentBuild(id: string, folder: string, output: string) {
  const build = await readJson<BuildManifest>(join(output, "build.json"))
  const project = await readJson<VideoProject>(join(output, "project.json"))
  const attempt = await readJson(join(output, "attempt.json"))
  // As the build has read it: one of an older form would otherwise be stale for ever.
  const { board } = migrateStoryboard(await readJson(join(folder, "storyboard.json")))
  const committed = await readJson(join(folder, "settings.json"))
  const source = await readFile(join(folder, "source.md"), "utf8")
  // The settings stored with the build go first; those in the library folder serve only when the
  // build has none.
  const settings = build.settings ?? committed
  // A different job id means that a later attempt began without producing this `build.json`, so
  // the output folder may hold a mixture of both.
  if (attempt.jobId !== build.jobId) throw new Error(`${id}: build attempt has not completed`)
  // The hash is computed anew from the files as they are now: a single changed character in
  // `source.md` makes the build stale.
  if (build.inputSha256 !== inputHash(source, board, settings)) {
    throw new Error(`${id}: stale build; rebuild before review`)
  }
  // Both are required, since a build with the default profile could still have been made with
  // other settings.
  if (build.profile !== "default" || !isDefaultSampleSettings(settings)) {
    throw new Error(`${id}: only a default-profile build can update the curated review`)
  }
  return { build, project, board, settings, source }
}

async function extractFrames(id: string, project: VideoProject, output: string): Promise<ReviewFrame[]> {
  const points = reviewPoints(project)
  const folder = assertCachePath(join(output, "review-frames"))
  await mkdir(folder, { recursive: true })
  const frames = []
  for (const [at, point] of points.entries()) {
    // Entries count from 0 but names from 1, so the first point is `frame-1.jpg`.
    const file = `frame-${at + 1}.jpg`
    const jpeg = await smallJpeg(join(output, "preview.mp4"), point.frame, join(folder, file))
    // Reached when even the coarsest quality, 31, stays above the limit.
    if (!jpeg) throw new Error(`${id}: frame exceeds 200 KB`)
    const seconds = thousandths(point.frame / project.fps)
    // Size and hash come from the same buffer that was read back from disk, so they describe
    // exactly the file that is copied later.
    frames.push({ ...point, file, seconds, bytes: jpeg.length, sha256: sha256(jpeg) })
  }
  return frames
}

/**
 * Encodes the same frame again with ever coarser quality until it fits, and returns undefined if
 * none does.
 */
async function smallJpeg(video: string, frame: number, file: string): Promise<Buffer | undefined> {
  // For a frame that the video lacks nothing is written: that of an earlier review must not pass for it.
  await rm(file, { force: true })
  for (const scale of JPEG_SCALES) {
    // The comma is escaped because ffmpeg would otherwise take it as the end of the filter; frame
    // 120 gives `select=eq(n\,120)`, with `n` counting from 0. `-update 1` allows a plain file
    // name without a number pattern.
    const one = ["-vf", `select=eq(n\\,${frame})`, "-frames:v", "1", "-update", "1", "-q:v", String(scale)]
    // `select` decodes the film from its beginning to reach the frame, so late frames take longer,
    // hence the generous timeout.
    await run("ffmpeg", ["-y", "-v", "error", "-i", video, ...one, file], { timeout: 600_000 })
    // Throws if ffmpeg wrote nothing, which works only because the old file was removed above.
    const jpeg = await readFile(file)
    if (jpeg.length <= LARGEST_FRAME) return jpeg
  }
}

export const main = (args: string[]) =>
  statusOf(async () => {
    const at = args.indexOf("--observations")
    if (at < 0) return reviewSamples(args)
    if (!args[at + 1]) throw new Error("--observations needs a file")
    // `toSpliced` returns a copy without the option and its file, so ids may stand on either side:
    // `a --observations x.json b` reviews `a` and `b`. If no id is left, the whole library is
    // reviewed.
    return reviewSamples(args.toSpliced(at, 2), { observations: args[at + 1] })
  })
