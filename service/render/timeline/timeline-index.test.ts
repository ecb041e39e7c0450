/*
 * Checks the timeline index from building through storing to reading, along with the range colours
 * that are resolved against it. Films come from the fixture's compiledFilm and run at 30 frames
 * per second, so the expected frames and seconds can be worked out by hand. Tests of pure building
 * stay in memory; those of reading and writing put JSON into job folders below one temporary
 * workspace. That workspace is shared by the whole run, so each test uses a job id of its own.
 */
import assert from "node:assert/strict"
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { sceneSentences } from "../../scenes/board/registry.ts"
import { codeScene, compiledFilm, crossfade, OUTRO } from "./film-index.fixture.ts"
import {
  applyRangeThemes,
  buildTimelineIndex,
  jobTimeline,
  loadTimelineIndex,
  writeTimelineIndex,
} from "./timeline-index.ts"

const workspace = await mkdtemp(join(tmpdir(), "timeline-index-"))
// jobTimeline takes only a job id, so this variable is what leads it to the folders made by
// workFolder.
process.env.PXN_WORKSPACE = workspace
after(() => rm(workspace, { recursive: true, force: true }))

/**
 * Writes each value as JSON under its key as the file name. Without files it only makes the
 * folder.
 */
async function workFolder(id: string, files: Record<string, unknown> = {}): Promise<string> {
  const folder = join(workspace, "jobs", id)
  await mkdir(folder, { recursive: true })
  for (const [name, value] of Object.entries(files)) await writeFile(join(folder, name), JSON.stringify(value))
  return folder
}

// Scenes last 90 frames. The 0.4 s crossfade pulls the second scene forward by 12 frames to 78,
// the cut leaves the third at 168, and the 0.5 s crossfade starts the 60-frame outro at 258 - 15 =
// 243. The film thus ends at 303 frames, or 10.1 s.
test("scenes, windows and the outro lie where the film has them", () => {
  const film = compiledFilm(
    [
      { id: "open", ...codeScene("tide", { audioFeatures: [1], label: "潮" }), ...crossfade(0.4) },
      {
        id: "cards",
        title: "三点",
        bullets: ["月", "日", "地"],
        transitionOut: { kind: "cut", duration: 0, overlap: "trim" },
      },
      { id: "end", ...codeScene("tide", { audioFeatures: [1] }), ...crossfade(0.5) },
    ],
    OUTRO,
  )
  const { scenes, outro, ...index } = buildTimelineIndex(film, { brandOutroRender: { madeWith: true } })
  assert.deepEqual([index.totalFrames, index.totalSeconds], [90 + 78 + 90 + 45, 10.1])
  assert.deepEqual(
    scenes.map(({ startFrame, endFrame }) => [startFrame, endFrame]),
    [
      [0, 90],
      [78, 168],
      [168, 258],
    ],
  )
  const window = { kind: "crossfade", startFrame: 78, endFrame: 90, start: 2.6, end: 3 }
  assert.deepEqual(scenes[0].transitionOut, { ...window, from: "open", to: "cards", fromIndex: 0, toIndex: 1 })
  // Both neighbours carry the same window, seen once as the way out and once as the way in.
  assert.deepEqual(scenes[1].transitionIn, scenes[0].transitionOut)
  assert.equal(scenes[1].transitionOut, undefined, "a cut has no window")
  const { to, toIndex } = scenes[2].transitionOut!
  assert.deepEqual([to, toIndex], ["outro", null])
  assert.deepEqual(outro, {
    startFrame: 243,
    endFrame: 303,
    start: 8.1,
    end: 10.1,
    variant: "made-with",
    render: { madeWith: true },
  })
  // audioFeatures is computed data and is stripped from the props. The third scene had nothing
  // else, so its props key is missing altogether rather than empty.
  assert.deepEqual([scenes[0].sourceFile, scenes[0].props], ["scenes/tide.tsx", { label: "潮" }])
  assert.equal("props" in scenes[2], false)
  assert.deepEqual(
    [scenes[1].module, scenes[1].template, scenes[1].sourceFile],
    ["three-points", "templates/scenes/three-points.tsx", undefined],
  )
})

// One scene for each way of drawing. The external one has no entry and so points to package.json,
// the clip has no module or file, and only the scene with its own code carries a hash.
test("every kind of scene names the file that draws it", () => {
  const external = { kind: "remotion", sourceDir: "/home/u/film", projectDir: "p", composition: "Main" }
  const film = compiledFilm([
    { id: "out", external, component: { id: "external.remotion", params: { source: "abc", props: { n: 1 } } } },
    { id: "clip", clip: { assetId: "a" }, component: { id: "media.userClip", params: {} } },
    { id: "own", ...codeScene("tide"), code: { module: "tide", sourceSha256: "f00", sentences: [] } },
    { id: "built-in", code: { module: "three-points", params: { heading: "三点" }, sentences: [] } },
  ])
  const drawn = buildTimelineIndex(film).scenes.map(({ module, sourceFile, sourceSha256, template, props }) => [
    module,
    sourceFile,
    sourceSha256,
    template,
    props,
  ])
  assert.deepEqual(drawn, [
    ["external:abc", "/home/u/film/package.json", undefined, undefined, { n: 1 }],
    [undefined, undefined, undefined, undefined, { assetId: "a" }],
    ["tide", "scenes/tide.tsx", "f00", undefined, undefined],
    ["three-points", undefined, undefined, "templates/scenes/three-points.tsx", { heading: "三点" }],
  ])
})

// Scene a lasts a single frame, so scene b starts at 1/30 s: 0.5 becomes 0.533 and caption frame
// 15 becomes 16. The word's own index must not reach the timeline.
test("words and sentences are placed from the exact start of their scene", () => {
  const words = [{ text: "月", start: 0.5, end: 0.7, index: 0 }]
  const sentences = [{ id: "s-1", text: "月。", start: 0.5, end: 1, words }]
  const captions = [{ text: "月。", startFrame: 15, endFrame: 30 }]
  const film = compiledFilm([
    { id: "a", durationInFrames: 1 },
    { id: "b", code: { sentences }, captions },
  ])
  const scene = buildTimelineIndex(film).scenes[1]
  assert.deepEqual(scene.sentences, [
    { id: "s-1", text: "月。", start: 0.533, end: 1.033, words: [{ text: "月", start: 0.533, end: 0.733 }] },
  ])
  assert.deepEqual(scene.captions, [{ text: "月。", startFrame: 16, endFrame: 31 }])
  // Even a film without scenes counts one frame.
  assert.equal(buildTimelineIndex(compiledFilm([])).totalFrames, 1)
})

test("beats come from the first source that has any", async () => {
  // Scene a lasts 3 s and b 7 s. Beats 1 and 2 of b therefore lie at 4 and 5 in the film, and 99
  // is dropped as it lies beyond its scene.
  const scenes = [{ id: "a" }, { id: "b", ...codeScene("tide", { beats: [1, 2, 99] }), durationInFrames: 210 }]
  const film = compiledFilm(scenes) as VideoProject & Record<string, unknown>
  const beatsOf = (project: VideoProject) => buildTimelineIndex(project).beats
  assert.deepEqual(beatsOf(film), [4, 5])
  // The film is 10 s long: a beat exactly at the end stays, one just past it goes.
  assert.deepEqual(beatsOf({ ...film, soundtrack: { beats: { beatTimes: [7, 10, 10.001] } } } as never), [7, 10])
  // Duplicates, negatives and strings are dropped and the rest is sorted. In the record, time wins
  // over seconds although it is 0, because only null or undefined gives way.
  assert.deepEqual(beatsOf({ ...film, beats: [3, 1, 1, -2, "x", { time: 0, seconds: 9 }] } as never), [0, 1, 3])
  // The analysis file outranks the scenes' own beats.
  const folder = await workFolder("beats", { "project.json": film, "beat-analysis.json": { beats: [{ seconds: 2 }] } })
  assert.deepEqual((await loadTimelineIndex(folder)).beats, [2])
})

test("readers build the index themselves while there is none of this version", async () => {
  const film = compiledFilm([{ id: "a" }], OUTRO)
  const folder = await workFolder("own", { "project.json": film })
  await writeTimelineIndex(folder, film, { brandOutroRender: { shareUrl: "https://example.com" } })
  // With the project gone, the outro's render can only come from the stored timeline.json.
  await rm(join(folder, "project.json"))
  assert.deepEqual((await loadTimelineIndex(folder)).outro?.render, { shareUrl: "https://example.com" })
  // The same stored index, but the workbench must not get the render.
  const shown = await jobTimeline("own")
  assert.deepEqual([shown.jobId, shown.outro], ["own", { ...span(90, 150), variant: "made-with" }])

  // An unknown version is ignored, which leads to the project that was removed above. Handing the
  // project over directly makes the same folder readable again.
  await writeFile(join(folder, "timeline.json"), '{"version":2}')
  const missing = { code: "PROJECT_MISSING", status: 404, message: /先 make_video\(\{jobId, compileOnly:true\}\)$/ }
  await assert.rejects(jobTimeline("own"), missing)
  assert.equal((await loadTimelineIndex(folder, film)).scenes.length, 1)
  await assert.rejects(jobTimeline("gone"), { code: "FILE_NOT_FOUND" })
  await assert.rejects(jobTimeline("../own"), { code: "PATH_OUTSIDE_WORKSPACE" })
})

const span = (startFrame: number, endFrame: number) => ({
  startFrame,
  endFrame,
  start: startFrame / 30,
  end: endFrame / 30,
})

// A project without scenes makes the build throw. The call must still resolve, warn once with a
// reason, and remove the older timeline.json instead of leaving it to readers.
test("an index that cannot be built takes the old one away and fails nobody", async t => {
  const warn = t.mock.method(console, "warn", () => {})
  const folder = await workFolder("broken", { "timeline.json": { version: 1 } })
  await writeTimelineIndex(folder, { fps: 30 } as VideoProject)
  assert.match(warn.mock.calls[0].arguments[0], /^时间索引未写入：./)
  await assert.rejects(readFile(join(folder, "timeline.json")), { code: "ENOENT" })
})

test("range colours land on their sentences; a range without its place becomes a warning", () => {
  const film = compiledFilm([{ id: "a", narration: "月亮升起。潮水涨了。" }, { id: "b" }])
  // A leftover from an earlier compile. It has to be gone afterwards although no new range touches
  // scene b.
  film.scenes[1].themeRanges = [{ from: 0, to: 9, theme: { accent: "#FFFFFF" } }]
  // Sentence ids are derived from the same narration, so this id is the one the index holds. The
  // second of two equally long sentences fills frames 45 to 90.
  const [, rising] = sceneSentences("月亮升起。潮水涨了。")
  const whole = (place: object) => ({ start: { ...place, at: 0 }, end: { ...place, at: 1 } })
  const theme = { accent: "#E0A040" }
  const { applied, warnings } = applyRangeThemes(film, [
    { id: "rt-1", ...whole({ sceneId: "a", sentenceId: rising.id }), theme },
    { id: "rt-2", ...whole({ sceneId: "a", sentenceId: "s-gone" }), theme, quote: "原句" },
  ])
  assert.deepEqual(
    [film.scenes[0].themeRanges, film.scenes[1].themeRanges],
    [[{ id: "rt-1", from: 45, to: 90, theme }], undefined],
  )
  // Only the range that found its sentence counts; the warning's path names the other by its
  // position in the given list.
  assert.equal(applied, 1)
  assert.deepEqual(
    warnings.map(({ sceneId, path, message }) => [sceneId, path, message]),
    [["a", "settings.rangeThemes[1]", "一段区间配色锚定的那句旁白改过了（原来在“原句”），这次没有套用"]],
  )
})
