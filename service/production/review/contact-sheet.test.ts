/*
 * Tests how a contact sheet picks its frames, lays them out, draws them from a real video and
 * describes empty ones. The first two tests are pure arithmetic on small made-up projects. The
 * third renders an MP4 with ffmpeg in a test workspace, so it needs that program and writes files.
 * The last feeds raw pixels to the frame analysis.
 */
import assert from "node:assert/strict"
import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { after, test } from "node:test"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { run, writeJson } from "../../base/common.ts"
import { readPng } from "../../render/stills/png.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import { openTestWorkspace } from "../work.fixture.ts"
import { analyzeStillFrame, contactSheetFrames, createContactSheet } from "./contact-sheet.ts"
import { sheetGrid } from "./sheet-layout.ts"
import { labelOfPoint } from "./sheet-points.ts"

// The workspace opens at once, as the argument is evaluated here; what it returns runs after the
// tests.
after(openTestWorkspace())

/**
 * Just the fields that these tests need, hence the cast. Lengths of 15 and 14 give the scenes s0
 * and s1.
 */
const film = (lengths: number[], fields: object = {}) =>
  ({
    fps: 30,
    scenes: lengths.map((durationInFrames, i) => ({ id: `s${i}`, durationInFrames })),
    ...fields,
  }) as VideoProject

test("every scene is seen three times, and the film's end once", () => {
  const labels = (project: VideoProject) => contactSheetFrames(project).map(labelOfPoint).join()
  // In a scene of one frame, start, middle and end are all frame 0.
  assert.equal(labels(film([1])), "01 START 0.000S,01 MID 0.000S,01 END 0.000S,END 0.000S")
  // The last of 900 frames is 899, and 899 / 30 is 29.967. The outro's middle is frame 945, at
  // 31.5 seconds.
  assert.match(labels(film([900], { brandOutro: { durationInFrames: 90 } })), /01 END 29.967S,OUTRO 31.500S$/)
  assert.throws(() => contactSheetFrames(film([])), { message: "CONTACT_SHEET_INVALID_PROJECT" })
  assert.throws(() => contactSheetFrames(film([0])), { message: "CONTACT_SHEET_INVALID_TIMELINE" })
})

test("no sheet is taller than 8000 pixels", () => {
  const size = (width: number, height: number, count: number) => {
    const grid = sheetGrid({ width, height }, count)
    return [grid.width, grid.height, grid.cell(0).height]
  }
  // At 790 pixels a row, 31 cells in three columns would need 11 rows and pass 8000, so a fourth
  // column is used. The 28 below fit in ten rows.
  assert.deepEqual(size(720, 1280, 31), [1734, 6334, 746])
  assert.deepEqual(size(720, 1280, 28), [1304, 7914, 746])
  // Here the cells shrink to keep the limit; with 600 there is no room left and it throws.
  assert.deepEqual(size(1280, 720, 361), [1844, 8000, 22])
  assert.throws(() => size(1280, 720, 600), { message: "CONTACT_SHEET_TOO_MANY_SCENES" })
})

test("the sheet of an MP4 shows exactly the frames that it names", async () => {
  const jobDir = jobPath("numbered")
  await writeJson(join(jobDir, "project.json"), film([15, 14]))
  // Every frame has its number in its brightness.
  const counting = "color=s=64x36:r=30,format=yuv420p,geq=lum=16+N*219/32:cb=128:cr=128"
  // With qp 0 the encoder loses nothing, so the brightness still tells the frame number.
  const video = ["-f", "lavfi", "-i", counting, "-frames:v", "29", "-qp", "0", join(jobDir, "preview.mp4")]
  await run("ffmpeg", ["-v", "error", ...video])
  const { samples, width, height, contactSheet } = await createContactSheet(jobDir)
  const shown = []
  // A step of 219/32 in video range is about 7.97 in the PNG's full range, so dividing by 7.9 and
  // rounding gives the number back: frame 28 reads as about 222, and 222 / 7.9 rounds to 28.
  for (const { file } of samples) shown.push(Math.round((await readPng(join(jobDir, "review", file))).data[0] / 7.9))
  assert.deepEqual(shown, [0, 7, 14, 15, 21, 28, 28])
  assert.deepEqual([width, height, contactSheet], [1844, 1166, "review/contact-sheet.jpg"])
  assert.deepEqual(await readdir(join(jobDir, "review")), ["contact-sheet.jpg", "contact-sheet.json", "frames"])

  // One frame more than the video has: the last would be 29, but the file ends at 28.
  await writeJson(join(jobDir, "project.json"), film([15, 15]))
  await assert.rejects(createContactSheet(jobDir), { message: "CONTACT_SHEET_VIDEO_TOO_SHORT" })
})

test("a frame that shows nothing gets its hint", () => {
  const hint = (colour: number[], first = colour) => {
    // 800 bytes are 20 by 10 pixels of four channels. The second fill changes the first pixel
    // alone.
    const data = Buffer.alloc(800, Uint8Array.from(colour)).fill(Uint8Array.from(first), 0, 4)
    return analyzeStillFrame({ width: 20, height: 10, data }).join()
  }
  assert.match(hint([0, 0, 0, 0]), /全透明/)
  // One red pixel among 200 does not save a frame from counting as black.
  assert.match(hint([8, 8, 8, 255], [255, 0, 0, 255]), /全黑/)
  assert.match(hint([247, 250, 255, 255]), /全白/)
  // A difference of 3 in one channel is still one colour; the next line shows that 4 is not, nor
  // is a single transparent pixel.
  assert.match(hint([90, 90, 90, 255], [93, 90, 90, 255]), /单一纯色/)
  assert.equal(hint([90, 90, 90, 255], [94, 90, 90, 255]) + hint([90, 90, 90, 255], [90, 90, 90, 0]), "")
})
