/*
 * Checks how the pictures of notes are drawn, stored and cut, with a small grid in place of a real
 * film frame. Every grid pixel carries its own column and row as colour, so a crop tells where it
 * was taken from. The later tests hand noteShots a fake `render` and then look at the returned map
 * and the folder to see what was drawn, shared or removed.
 */
import assert from "node:assert/strict"
import { appendFileSync, readdirSync, readFileSync, statSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { decodePng, encodePng, writePng } from "../render/stills/png.ts"
import { load, newWork, notesWorkspace, save, videoWork } from "./notes.fixture.ts"
import { addReviewNote, readReview } from "./review-notes.ts"
import { cropPng, noteShots, type ShotRequest } from "./review-shots.ts"

const root = notesWorkspace()

/** Every pixel says where it is. */
const grid = {
  width: 20,
  height: 10,
  data: Uint8Array.from({ length: 800 }, (_, at) => [(at >> 2) % 20, Math.floor(at / 80), 0, 255][at % 4]),
}

test("a crop is cut where the rectangle lies, and never empty", () => {
  // Gives the column and row of the first pixel, the size, then the column and row of the last
  // pixel.
  const cut = (...rect: [number, number, number, number]) => {
    const { width, height, data } = decodePng(cropPng(encodePng(grid), rect))
    return [data[0], data[1], width, height, data.at(-4), data.at(-3)]
  }
  // The left edge is floor(0.9 × 20) = 18; of the ten columns asked for only two remain, and 2.5
  // rows round up to 3.
  assert.deepEqual(cut(0.9, 0.5, 0.5, 0.25), [18, 5, 2, 3, 19, 7])
  assert.deepEqual(cut(1, 0, 0.0001, 0.0001), [19, 0, 1, 1, 19, 0])
})

test("frames are drawn once, a few in each call, and copied beside the notes file", async () => {
  const { id, folder, file } = videoWork(join(root, "media/clip.mp4"))
  for (const place of [{ t: 1 }, { start: 1, end: 3, rect: [0, 0, 0.5, 0.5] }, { start: 1, end: 3 }, { t: 8.333 }]) {
    await addReviewNote(id, { ...place, note: "看这里" })
  }
  const { notes } = await readReview(id)
  const drawn: number[] = []
  const render = ({ frame, output }: ShotRequest) => writePng(output, grid).then(() => drawn.push(frame))
  assert.equal((await noteShots(id, notes)).size, 0)
  // n3 shows the same frame as n2 and costs no draw; n4 would be a third new frame and has to wait
  // for a later call.
  assert.deepEqual([...(await noteShots(id, notes, { render, limit: 2 })).keys()], ["n1", "n2", "n3"])
  await noteShots(id, notes, { render })
  // Three frames and one crop make the four files.
  assert.deepEqual([drawn, readdirSync(join(folder, "review-shots")).length], [[30, 60, 249], 4])

  await readReview(id)
  const { frame, crop } = load(file).notes[1].target.images
  assert.match(frame, /^clip\.mp4\.review\/[0-9a-f]{16}\.png$/)
  assert.equal(decodePng(readFileSync(join(root, "media", crop))).width, 10)
  const written = statSync(file).mtimeMs
  await readReview(id)
  assert.equal(statSync(file).mtimeMs, written)

  // One more space changes the digest of the project text, so no stored picture matches by name.
  appendFileSync(join(folder, "project.json"), " ")
  assert.equal((await noteShots(id, notes)).size, 0)
})

test("a frame that fails is told to its notes and leaves no file", async () => {
  const { id, folder } = newWork()
  const notes = [await addReviewNote(id, { t: 1, note: "一" }), await addReviewNote(id, { t: 1, note: "二" })]
  async function render({ output }: ShotRequest) {
    save(output, "half")
    throw new Error("浏览器退出")
  }
  const error = "截图失败：浏览器退出"
  // Both notes wait on the same failed drawing, so each gets the error.
  assert.deepEqual([...(await noteShots(id, notes, { render })).values()], [{ error }, { error }])
  assert.deepEqual(readdirSync(join(folder, "review-shots")), [])
})
