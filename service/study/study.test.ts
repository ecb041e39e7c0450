/*
 * Runs the study against a small film drawn by ffmpeg, whose cuts and caption changes are known
 * beforehand, so results can be compared exactly. The film and the data directory lie in one
 * temporary folder that the tests share and that is removed at the end. The first test takes the
 * whole path from video to documents; the others feed in made-up samples, planted words and bad
 * input. ffmpeg and ffprobe must be installed.
 */
import assert from "node:assert/strict"
import { linkSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { run } from "../base/common.ts"
import { measureProjectBeats } from "./beats.ts"
import { detectBeats, measureCaptions } from "./captions.ts"
import { compareMeasurements, compareStudy } from "./compare.ts"
import { measureCuts } from "./cuts.ts"
import { study } from "./index.ts"
import { parseArgs, saveJson, studyDirectory, studyRoot } from "./lib.ts"
import { renderReport } from "./report.ts"
import { makeSheet } from "./sheet.ts"

const root = mkdtempSync(join(tmpdir(), "study-"))
// The space and the percent sign are deliberate test input: the sheets are found only if the
// output pattern is escaped. Imports have already run by now, which works because studyRoot asks
// for the data directory at each call.
process.env.PXN_DATA = join(root, "data 100%")
after(() => rmSync(root, { recursive: true }))

// The picture cuts at 2 and 4 s; the band below it changes at 1 and 5 s.
const video = join(root, "secret-title.mp4")
/**
 * The box shows from the first moment up to, but not including, the second, so both moments are
 * changes.
 */
const box = (area: string, from: number, to: number) => `drawbox=${area}:white:fill:enable='gte(t,${from})*lt(t,${to})'`
/**
 * The upper box ends at row 70 and the measured band starts at row 72, so the picture's cuts don't
 * show up as caption changes. The small box covers 320 of the band's 2880 pixels, which lifts the
 * score to nearly 0.1, well above the default 0.02.
 */
const film = `color=black:s=160x90:r=10:d=6,${box("0:0:160:70", 2, 4)},${box("60:76:40:8", 1, 5)}`
await run("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", film, "-pix_fmt", "yuv420p", video])

test("a study finds the cuts and caption changes of a known film, and keeps no word of it", async () => {
  const project = join(root, "project.json")
  // At 30 fps this is one beat of 1.5 seconds with 4 characters, the figures expected in
  // comparison.md. The sentence in the other scene has no time and must be counted as skipped.
  const captions = [{ text: "a b, c", startFrame: 0, endFrame: 45 }]
  writeFileSync(project, JSON.stringify({ fps: 30, scenes: [{ captions }, { sentences: [{ text: "secret" }] }] }))
  // No score can exceed a threshold of 1, so the second level must come back with an empty list
  // rather than fail.
  const found = await study(video, { band: "0:72:160:18", thresholds: "0.18,1", every: 0.5, cols: 2, project })
  assert.deepEqual(
    found.cuts.thresholds.map(({ timestamps }) => timestamps),
    [[2, 4], []],
  )
  // Changes at 1 and 5 split the 6 seconds into beats of 1, 4 and 1.
  assert.deepEqual(
    [found.captions.changeTimestamps, found.captions.durations],
    [
      [1, 5],
      [1, 4, 1],
    ],
  )
  assert.deepEqual(found.sheet.pages[1], { file: "sheet-2.png", timestamps: [5, 5.5] })

  // The study was given no name, so its files lie in the default folder, "study".
  const files = readdirSync(await studyDirectory())
  const text = (name: string) => readFileSync(join(studyRoot(), "study", name), "utf8")
  assert.deepEqual(
    files.filter(name => name.endsWith(".png")),
    ["sheet-1.png", "sheet-2.png"],
  )
  // The word stands in both the film's file name and the untimed sentence, and the search covers
  // the images' bytes as well as the text files.
  assert.deepEqual(
    files.filter(name => text(name).includes("secret")),
    [],
  )
  assert.match(text("comparison.md"), /\| 字幕最长（秒） \| 4 \| 1\.5 \|\n\| 字幕字数中位（含标点） \| 待测 \| 4 \|/)
  assert.match(
    text("report.md"),
    /阈值 0\.18） \| 原始命中 2 处；合并 0\.4 秒内连续命中后 2 簇；原始检测点间隔中位 2 秒 \|/,
  )
  // Excluding "#" keeps the match within one section of the report, so both figures must come from
  // the measurement table.
  assert.match(text("report.md"), /1–1\.5 秒：2；4–4\.5 秒：1[^#]*跳过 1 条未定时项/)
})

test("a run of changing samples is one change, and the film's ends are none", () => {
  const samples = [0, 1, 1.2, 1.4, 1.8, 3].map(time => ({ time, score: 1 }))
  // The sample at 1.8 lies a full 0.4 seconds after 1.4 and so begins a new change.
  assert.deepEqual(detectBeats(samples, 3).changeTimestamps, [1, 1.8])
  assert.deepEqual(detectBeats([], 3).durations, [3])
})

test("words in the measurement files never reach the documents", () => {
  // Words stand where numbers or a band belong. The check also forbids "undefined" and "NaN", so
  // dropping the word isn't enough: the place must be filled with a proper mark.
  const planted = { count: "secret", beatCount: "secret", histogram: [{ fromSeconds: "secret" }], band: "secret" }
  const records = {
    cuts: { thresholds: [{ threshold: 0.035, ...planted }, { threshold: "secret" }] },
    captions: planted,
    beats: planted,
  }
  assert.doesNotMatch(renderReport(records) + compareMeasurements(records), /secret|undefined|NaN/)
})

test("what can't be studied is refused by a code that names no file", async () => {
  // Creating this folder also creates the study root, which the link two lines below needs. The
  // hard link gives twin.json a second name, and the symbolic link makes "out" lead away from the
  // root.
  const folder = await studyDirectory("linked")
  linkSync(video, join(folder, "twin.json"))
  symlinkSync(root, join(studyRoot(), "out"))
  const cases: [string, () => unknown][] = [
    ["INVALID_ARGUMENTS", () => parseArgs(["--fps", "1", "--fps", "2"], ["fps"])],
    ["INVALID_THRESHOLDS", () => measureCuts(video, "0.1,0.10")],
    ["INVALID_THRESHOLD", () => measureCuts(video, "0.1,")],
    ["BAND_OUTSIDE_VIDEO", () => measureCaptions(video, "0:80:160:18")],
    ["COLS_MUST_BE_INTEGER", () => makeSheet(video, { cols: 2.5 })],
    [
      "INVALID_BEAT_TIMING",
      () => measureProjectBeats({ fps: 1, scenes: [{ captions: [{ startFrame: 2, endFrame: 2 }] }] }),
    ],
    ["STUDY_DIRECTORY_MUST_BE_CACHE_NAME", () => studyDirectory("a/../b")],
    ["STUDY_DIRECTORY_MUST_BE_CACHE_NAME", () => compareStudy(root)],
    ["UNSAFE_STUDY_DIRECTORY", () => studyDirectory("out")],
    ["UNSAFE_STUDY_FILE", () => saveJson(folder, "twin.json", {})],
    ["INVALID_STUDY_JSON", () => compareStudy(folder)],
    [
      "FFPROBE_FAILED: check local input, parameters and installed tool; source details suppressed",
      () => measureCuts(`${video}.gone`),
    ],
  ]
  // The async wrapper turns errors thrown at once, as by parseArgs, into rejections, so one
  // assertion serves both kinds. The message must match exactly, which also shows that no path was
  // added to it.
  for (const [message, attempt] of cases) await assert.rejects(async () => attempt(), { message })
})
