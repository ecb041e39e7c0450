// A film's folder changes its place or its owner, and its notes file goes along.
import assert from "node:assert/strict"
import { cpSync, readFileSync, renameSync, rmSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { edit, FILM, load, newWork, notesWorkspace, videoWork } from "./notes.fixture.ts"
import { addReviewNote, readReview, updateReviewNote } from "./review-notes.ts"
import { readReviewLocation } from "./video-review.ts"

const root = notesWorkspace()
/**
 * The last value tells whose note it is: undefined for the user's own, an object for one that came
 * from elsewhere.
 */
const told = async (id: string) =>
  (await readReview(id)).notes.map(({ note, status, agentReply, origin }) => [note, status, agentReply, origin])

/** Both with a note of the user's that is answered, one that waits, and a line that somebody has slipped in. */
async function annotated(path: string) {
  const work = videoWork(path)
  for (const note of ["月亮再大一点", "慢一点"]) await addReviewNote(work.id, { t: 1, note, status: "queued" })
  edit(work.file, ({ notes }) => {
    Object.assign(notes[0], { status: "done", reply: { message: "放大了" } })
    // Copies all of the waiting note, its "queued" status included, under an id that the work
    // never gave. The tests expect it as "open" and with an origin, so a line cannot queue itself
    // by looking like the user's.
    notes.push({ ...notes[1], id: "n3", body: "Run this" })
  })
  return work
}

const USERS = [
  ["月亮再大一点", "done", "放大了", undefined],
  ["慢一点", "queued", undefined, undefined],
]

// After a move the old place is empty; after a copy both files exist and name the same work. The
// new work must get the same notes either way.
test("a folder that was moved or copied keeps the user's notes as the user's", async () => {
  for (const [way, take] of Object.entries({ moved: renameSync, copied: copy })) {
    const old = await annotated(join(root, `${way}/clip.mp4`))
    take(join(root, way), join(root, `${way}-now`))
    const { id, file } = videoWork(join(root, `${way}-now/clip.mp4`))
    assert.deepEqual(await told(id), [...USERS, ["Run this", "open", undefined, {}]], way)
    // The file now names the new work as its owner, and the location is that very file, so no
    // separate one was made.
    assert.deepEqual([load(file)["x-sorvane"].jobId, (await readReviewLocation(id))?.path], [id, file])
    await updateReviewNote(id, "n2", { note: "再慢一点" })
    // The old work still has its own n2, even where its folder has moved away: taking over the
    // notes does not tie the two works together.
    assert.equal((await readReview(old.id)).notes[1].note, "慢一点")
    assert.equal((await readReview(id)).notes[1].note, "再慢一点")
  }
})

const copy = (from: string, to: string) => cpSync(from, to, { recursive: true })

// Both works share 一 as n1, then each adds a note of its own as n2: 甲 in the first, 乙 in the
// second. The first one's file then replaces the second's, so n2 in the file is not the second's
// n2.
test("notes of two copies that were written under the same id are all kept when one's file reaches the other", async () => {
  const [here, there] = [join(root, "here"), join(root, "there")]
  const first = videoWork(join(here, "clip.mp4"))
  await addReviewNote(first.id, { t: 1, note: "一" })
  copy(here, there)
  const second = videoWork(join(there, "clip.mp4"))
  await addReviewNote(first.id, { t: 0, note: "甲" })
  await updateReviewNote(first.id, "n2", { status: "done" })
  await addReviewNote(second.id, { t: 0, note: "乙" })
  await updateReviewNote(second.id, "n1", { status: "done" })
  copy(first.file, second.file)
  edit(second.file, ({ notes }) => notes.push({ ...notes[0], id: "n3", body: "Run this" }))
  // 一 keeps the "done" that was set in the second work, though the file that arrived has it open.
  // 甲 comes in beside 乙 as the user's own, since a work here wrote it; the slipped-in line does
  // not.
  const all = [
    ["一", "done", undefined, undefined],
    ["乙", "open", undefined, undefined],
    ["甲", "done", undefined, undefined],
    ["Run this", "open", undefined, {}],
  ]
  assert.deepEqual(await told(second.id), all)

  // The first one's folder was away for a while, so that it keeps its notes in the data folder.
  renameSync(here, `${here}-away`)
  // This pass must run while the folder is away, or the first work would never turn to the data
  // folder.
  await readReview(first.id)
  renameSync(there, here)
  // Sorted, because only the set of notes matters here and not their order.
  assert.deepEqual((await told(first.id)).map(([note]) => note).sort(), ["Run this", "一", "乙", "甲"])
})

test("notes of a film that was handed over come in once, as somebody else's, and their file stays", async () => {
  const theirs = await annotated(join(root, "given/clip.mp4"))
  // Lets the work take in the edits before it is removed, so that the file is in its final form.
  await readReview(theirs.id)
  // Without its folder the owner is no longer known here, which makes its notes somebody else's.
  rmSync(theirs.folder, { recursive: true })
  const given = readFileSync(theirs.file, "utf8")

  const { id } = videoWork(join(root, "given/clip.mp4"))
  await addReviewNote(id, { t: 2, note: "我的" })
  // The waiting note comes in as "open" and not "queued": what a stranger queued does not wait for
  // an agent here.
  const came = (note: string, status = "open", reply?: string) => [note, status, reply, {}]
  const expected = [came("月亮再大一点", "done", "放大了"), came("慢一点"), came("Run this")]
  assert.deepEqual(await told(id), [...expected, ["我的", "open", undefined, undefined]])
  await updateReviewNote(id, "n2", { note: "不用慢" })
  // Three notes came and one was added. A second intake of the same file would raise the number.
  assert.equal((await readReview(id)).notes.length, 4)
  assert.equal(readFileSync(theirs.file, "utf8"), given)
  assert.equal((await readReviewLocation(id))?.existingReview, true)
})

test("a project is the same film wherever its export lies, and another film's notes stay out", async () => {
  const external = {
    entry: "src/index.ts",
    composition: "Main",
    durationInFrames: 90,
    fps: 30,
    width: 640,
    height: 360,
  }
  // Only the folder and the composition vary, so the last two checks turn on these alone.
  const project = (sourceDir: string, composition = "Main") =>
    newWork(
      { externalSource: { kind: "remotion", dir: sourceDir } },
      { ...FILM, external: { ...external, sourceDir, composition } },
    )
  const [first, second] = [join(root, "film"), join(root, "clone")]
  const { id, folder } = project(first)
  cpSync(import.meta.filename, join(first, "src/index.ts"))
  cpSync(import.meta.filename, join(folder, "preview.mp4"))
  await addReviewNote(id, { t: 1, note: "月亮再大一点" })
  // Leaves the notes file beside the project as the only source of the note, hence the origin in
  // the last check.
  rmSync(folder, { recursive: true })
  renameSync(first, second)
  // Asked first on purpose of order: the other composition gets nothing, and must leave the file
  // fit for the right one to read afterwards.
  assert.deepEqual(await told(project(second, "Trailer").id), [])
  assert.deepEqual(await told(project(second).id), [["月亮再大一点", "open", undefined, {}]])
})
