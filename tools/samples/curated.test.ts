/*
 * Takes curated films through building and reviewing, on one small film written to a scratch
 * library. The setup writes the film's three inputs once, and the tests share them along with the
 * output folder. Their order counts: the build test expects the settings unchanged, and the last
 * test appends to the source to make its own build stale. No film is rendered: the build is
 * stopped at the render bundle, and the reviewed video is an ffmpeg test picture.
 */
import assert from "node:assert/strict"
import { existsSync } from "node:fs"
import { appendFile, mkdir, readFile, symlink, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { test } from "node:test"
import { readJson, run, writeJson } from "../../service/base/common.ts"
import { dataDir } from "../../service/base/disk/paths.ts"
import { scratchFolder } from "../../service/base/disk/scratch.fixture.ts"
import { heardFilm } from "../../service/narration/sound.fixture.ts"
import { SOURCE } from "../../service/production/work.fixture.ts"
import { assertCachePath, buildSamples, inputHash } from "./build.ts"
import { enterScratchWorkspace } from "./command.ts"
import { reviewPoints, reviewSamples } from "./review.ts"

// Has to come before dataDir() is called below, so that the output folder lies in the scratch
// workspace.
enterScratchWorkspace()
const library = scratchFolder("sorvane-curated-")
const ID = "tide-zh-30"
const [folder, output] = [join(library, ID), join(dataDir(), "samples", ID)]

const component = { id: "scene.code", params: { module: "title-statement", props: { title: "潮汐" } } }
const scenes = ["潮水一天涨落两次。", "是月亮拉着它走。", "退潮时赶海。"].map((narration, at) => ({
  id: `s${at}`,
  title: "潮汐",
  narration,
  component,
}))
const board = { contractVersion: 3, title: "潮汐", scenes }
/**
 * Size and frame rate are those of the default profile, so that the fast build's 1280 and 24 can
 * be told apart from what is stored.
 */
const settings = {
  ...{ width: 1920, height: 1080, fps: 30, targetSeconds: 30, speechRate: 220, narration: true },
  ...{ tts: { engine: "mlx-qwen", fallback: false }, brandOutro: "made-with", musicFile: "", musicVolume: 0 },
}
await writeJson(join(folder, "storyboard.json"), board)
await writeJson(join(folder, "settings.json"), settings)
await writeFile(join(folder, "source.md"), SOURCE)

test("nothing is built from an odd name, or into a folder that leads elsewhere", async () => {
  await assert.rejects(buildSamples(["../tide-zh-30"], { library }), /Invalid sample ID/)
  // "toString" is inherited by every plain object, so a lookup that does not ask for own keys
  // would take it for a profile.
  await assert.rejects(buildSamples([ID], { library, profile: "toString" }), /Unknown sample profile/)
  await symlink(library, join(dataDir(), "link"))
  // "new" does not exist yet. The check climbs to "link", whose real path is the library.
  assert.throws(() => assertCachePath(join(dataDir(), "link", "new")), /must not traverse symlinks/)
  // This neighbour begins with the same characters as the data folder, so comparing bare prefixes
  // would let it pass.
  assert.throws(() => assertCachePath(`${dataDir()}-beside`), /must be inside/)
})

test("a fast build is calibrated to its target, leaves the inputs alone, and tells why it failed", async () => {
  // Failing at the render bundle ends the build after its timing is done, so the timeline can be
  // read below without a browser.
  const collaborators = { resolveRenderBundle: () => Promise.reject(new Error("no browser")) }
  await assert.rejects(buildSamples([], { library, profile: "fast", calibrate: true, collaborators }), /no browser/)
  const { jobId, message } = await readJson(join(output, "failure.json"))
  assert.equal(message, "no browser")
  const film = await readJson(join(process.env.PXN_WORKSPACE!, "jobs", jobId, "timeline.json"))
  assert.deepEqual([film.width, film.fps, Math.round(film.totalSeconds)], [1280, 24, 30])
  // The profile and the calibrated rate go into the job. The sample's own settings file must stay
  // as its maker wrote it.
  assert.deepEqual(await readJson(join(folder, "settings.json")), settings)
  assert.ok(!existsSync(join(output, "../last-build.json")))
})

test("three or five scenes give six review points", () => {
  const brandOutro = { durationInFrames: 60 }
  const filmOf = (count: number) => heardFilm(Array(count).fill({ durationInFrames: 100 }), { brandOutro })
  const framesOf = (count: number) => reviewPoints(filmOf(count)).map(({ frame }) => frame)
  // Three scenes of 100 frames give their middles 50, 150 and 250, and the outro of 60 its middle,
  // 330. Two further frames, 24 and 282, bring them to six. Five scenes need only their middles
  // and the outro's.
  assert.deepEqual(framesOf(3), [50, 24, 150, 250, 282, 330])
  assert.deepEqual(framesOf(5), [50, 150, 250, 350, 450, 530])
  assert.throws(() => framesOf(4), /Expected six valid review points/)
})

test("a review ticks what takes an eye only from observations of these very frames", async () => {
  const captioned = (text: string) => [{ text, startFrame: 0, endFrame: 300 }]
  const timed = scenes.map(({ id, narration }) => ({
    id,
    narration,
    durationInFrames: 300,
    captions: captioned(narration),
  }))
  // Only the second scene's caption departs from its narration, which yields exactly one issue and
  // leaves the caption box empty.
  timed[1].captions = captioned("是太阳拉着它走。")
  // Hashed from the same three inputs that lie in the library. Otherwise the review would refuse
  // the build as stale.
  const inputSha256 = inputHash(SOURCE, board, settings)
  const times = { elapsedSeconds: 9, calibrationSeconds: 0, timings: {}, targetSeconds: 30 }
  const build = { id: ID, profile: "default", settings, inputSha256, jobId: "a", engine: ["mlx-qwen"], ...times }
  await mkdir(output, { recursive: true })
  await writeJson(join(output, "build.json"), build)
  await writeJson(join(output, "project.json"), heardFilm(timed))
  await run("ffmpeg", ["-y", "-f", "lavfi", "-i", "testsrc=s=64x36:r=30:d=30", join(output, "preview.mp4")])
  await assert.rejects(reviewSamples([ID], { library }), /build attempt has not completed/)
  // The attempt names the same job as the build, which marks that build as completed.
  await writeJson(join(output, "attempt.json"), { jobId: "a" })

  // Strings together the mark of each box, one character per check in the order of the checklist.
  const ticks = async () =>
    (await readFile(join(folder, "review-checklist.md"), "utf8")).match(/(?<=^- \[)./gm)?.join("")
  const [{ frames, captionIssues }] = await reviewSamples([ID], { library })
  // Ticked without a person are the quotes found and the duration within its band. The other five
  // stay blank.
  assert.deepEqual([await ticks(), captionIssues], ["x x    ", ["s1: caption text differs from narration"]])

  const observations = join(dataDir(), "observations.json")
  const frameHashes = frames.map(({ sha256 }) => sha256)
  const notes = { frames: Array(6).fill("好"), layout: "好", outro: "错", quotes: "好", comparison: "同", defects: [] }
  const seen = { inputSha256, frameHashes, layoutPassed: true, outroPassed: false, quotesPassed: true, ...notes }
  // The same hashes in reverse order must be refused, as each description belongs to the frame at
  // its position.
  await writeJson(observations, { [ID]: { ...seen, frameHashes: frameHashes.toReversed() } })
  await assert.rejects(reviewSamples([ID], { library, observations }), /do not match these frames/)
  await writeJson(observations, { [ID]: seen })
  await reviewSamples([ID], { library, observations })
  // The observations add quotes and layout. The outro was judged false, and captions and listening
  // stay blank whatever is observed.
  assert.equal(await ticks(), "xxx  x ")

  // A single added newline changes the input hash, so the build no longer counts as current.
  await appendFile(join(folder, "source.md"), "\n")
  await assert.rejects(reviewSamples([ID], { library }), /stale build/)
})
