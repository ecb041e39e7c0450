/*
 * Checks how a work's own notes and the open notes file beside its source are kept in step, on
 * real files in one shared workspace. Notes go in through addReviewNote and updateReviewNote, the
 * test then alters the file as an agent or another tool would, and the next read or update merges
 * what it finds. Two kinds of ids are compared throughout: the internal ones of the store and the
 * external ones in the file, which may differ for the same note. Each test uses paths of its own,
 * because the folder is shared and a second work on the same source is sent elsewhere.
 */
import assert from "node:assert/strict"
import { existsSync, readFileSync, rmSync, statSync } from "node:fs"
import { join, relative } from "node:path"
import { test } from "node:test"
import { pathToFileURL } from "node:url"
import { applyAgentUpdate } from "./agent-updates.ts"
import { readInternalReview, writeInternalReview } from "./note-file.ts"
import type { Review } from "./note-model.ts"
import { reviewTimeline } from "./note-picture.ts"
import { edit, FILM, foreignNote, load, newWork, notesWorkspace, save, videoWork } from "./notes.fixture.ts"
import { addReviewNote, readReview, syncReviewSidecar, updateReviewNote } from "./review-notes.ts"
import { readOpenReview, readReviewLocation, syncOpenReview } from "./video-review.ts"

const root = notesWorkspace()
const add = (id: string, note = "月亮再大一点") => addReviewNote(id, { t: 1, note })
/**
 * Reading goes through readReview, which first takes in what the file has gained. A call is
 * therefore a step of the test as well as a check, and its place between the edits matters.
 */
const stored = async (id: string) => (await readReview(id)).notes.map(note => `${note.id} ${note.note}`)
const inFile = (file: string) => load(file).notes.map((note: any) => `${note.id} ${note.body}`)
const warnings = async (id: string) => (await readReviewLocation(id))?.warnings ?? []
/**
 * The position counts the notes as they stand in the file, not by id. Leaving out the reply
 * overwrites one that was there.
 */
const answer = (file: string, position: number, status: string, reply?: object) =>
  edit(file, ({ notes }) => Object.assign(notes[position], { status, reply }))

test("the file lies beside the source and describes the work as seen from there", async () => {
  const size = { fps: 30, width: 1920, height: 1080 }
  const page = { root: join(root, "site"), entry: "index.html", durationSeconds: 4, ...size }
  const html = (sourceHtml: object) => newWork({ kind: "external-html", sourceHtml: { ...page, ...sourceHtml } }, null)
  const external = {
    sourceDir: join(root, "film"),
    entry: "src/index.ts",
    composition: "Main",
    durationInFrames: 90,
    ...size,
  }
  const remotion = newWork({ externalSource: { kind: "remotion", dir: external.sourceDir } }, { ...FILM, external })
  const own = newWork()
  const inPlace = { root: ".", entry: "index.html" }
  // Each row gives the work, the place of its file, the media address, the source, and whether a
  // render is recorded. A source that is a single file lends its name to the notes file, while a
  // source folder gets a plain video-review.json. Addresses are relative to the folder of the
  // notes file.
  for (const [{ id }, path, uri, source, hasRender] of [
    [own, relative(root, own.file), "preview.mp4", { kind: "other", root: "." }, false],
    [videoWork(join(root, "media/片 子.mp4")), "media/片 子.mp4.review.json", "片 子.mp4", undefined, false],
    [
      html({ path: join(page.root, "index.html"), sourceIsDirectory: false }),
      "site/index.html.review.json",
      "index.html",
      { kind: "html", ...inPlace },
      true,
    ],
    [
      html({ path: page.root, hyperframes: {}, width: 412.5 }),
      "site/video-review.json",
      "index.html",
      { kind: "hyperframes", ...inPlace },
      true,
    ],
    [
      remotion,
      "film/video-review.json",
      "src/index.ts",
      { kind: "remotion", root: ".", entry: "src/index.ts", composition: "Main" },
      true,
    ],
  ] as const) {
    // Joining folds the "..", so "media/片 子.mp4.review.json" leads to "media/source". That puts a
    // file into the folder of the notes, which has to exist if they are to land beside the source.
    save(join(root, path, "../source"), "")
    const { render } = await add(id)
    const open = load(join(root, path))
    assert.deepEqual([open.media.uri, open.source, open.media.render], [uri, source, hasRender ? render : undefined])
    assert.deepEqual(await readReviewLocation(id), {
      path: join(root, path),
      fallback: false,
      notice: true,
      warnings: [],
    })
    // The projection made without writing must equal what the sync has put on disk, or the two
    // ways to the open format have drifted apart.
    assert.deepEqual(await readOpenReview(id), open)
  }
  // An exported film takes the place of the source entry as the media. Reading the notes is enough
  // to bring the file up to date.
  save(join(remotion.folder, "preview.mp4"), "exported")
  await readReview(remotion.id)
  const uri = `../workspace/jobs/${remotion.id}/preview.mp4`
  // The address climbs out of "film" and down into the work's folder. The duration is 90 frames at
  // 30 fps, so 3 seconds.
  assert.deepEqual(load(join(root, "film/video-review.json")).media, { uri, duration: 3, ...size })
})

test("a note on a page carries the clips that play at its start", async () => {
  const sourceHtml = { root, entry: "a.html", path: join(root, "a.html"), sourceIsDirectory: false }
  const picture = { durationSeconds: 4, fps: 30, width: 640, height: 360 }
  const { id, folder } = newWork({ kind: "external-html", sourceHtml: { ...sourceHtml, ...picture } }, null)
  const clip = { id: "logo", start: 0, duration: 2, track: 1, file: "a.html", line: 7 }
  // The clip fills seconds 0 to 2. A note at 1 falls inside it and gets the hint; moved to 3 it
  // lies past the end, and the hint must go rather than describe the old place.
  save(join(folder, "timeline.json"), { ...(await reviewTimeline(id)), clips: [clip] })
  const { hints, sceneId } = await add(id)
  assert.deepEqual([hints, sceneId], [[{ type: "hyperframes.clip", ...clip }], "html"])
  assert.equal((await updateReviewNote(id, "n1", { t: 3 })).hints, undefined)
})

test("an answer in the file is taken once; the user's words and status hold", async () => {
  const { id, file, folder } = newWork()
  for (const note of ["一", "二"]) await add(id, note)
  answer(file, 0, "done", { message: "放大了", before: "ref", focus: { time: 2 }, changes: [{ path: "moon.tsx" }] })
  // The body belongs to the user, so this rewrite must not reach the store. The unknown field
  // "mine" must survive in the file when it is written again.
  edit(file, open => Object.assign(open.notes[0], { body: "改写", mine: true }))
  // A refusal without a message is not accepted: n2 stays open, and a warning asks for the reason.
  answer(file, 1, "wontfix")
  const { review, changed, focus } = await syncReviewSidecar(id)
  const [first, second] = review.notes
  assert.deepEqual([first.note, first.status, first.agentReply, first.beforeRef], ["一", "done", "放大了", "ref"])
  assert.deepEqual([changed, focus, second.status], [true, { atSeconds: 2, noteIds: ["n1"] }, "open"])
  assert.deepEqual([load(file).notes[0].mine, load(file).notes[0].reply.changes], [true, [{ path: "moon.tsx" }]])

  // Modification times show whether a pass wrote anything. With nothing new, neither the file nor
  // the state may be touched, otherwise a watcher of these files would be woken by each pass.
  const stamps = () => [file, join(folder, "video-review-state.json")].map(each => statSync(each).mtimeMs)
  const before = stamps()
  assert.deepEqual(await syncReviewSidecar(id), { review, changed: false, focus: null })
  assert.deepEqual(stamps(), before)
  assert.match((await warnings(id)).join(), /n2.*写明原因/)

  // An answer that nobody has merged yet, and the user's decision after it.
  answer(file, 1, "wontfix", { message: "缺素材" })
  // The update merges the file first and then applies the user's change. The reply is kept, the
  // user's "done" wins over "wontfix", and the warning goes because a reason is now there.
  assert.equal((await updateReviewNote(id, "n2", { status: "done" })).agentReply, "缺素材")
  assert.deepEqual([load(file).notes[1].status, await warnings(id)], ["done", []])
})

test("notes of other tools come in under their own ids, and deleted ones stay out", async () => {
  const { id, file, stored: store } = videoWork(join(root, "other/clip.mp4"))
  // Without a time this note can't enter the store, but it stays in the file and its number counts
  // as taken. The next internal number is therefore n10.
  const untimed = { id: "n9", body: "整体偏暗", status: "open" }
  const media = { uri: pathToFileURL(join(root, "other/clip.mp4")).href }
  // The file starts with a byte order mark, which must not stop the parsing. The id "constructor"
  // is also a property that plain objects inherit, so a careless lookup by id would find something
  // that is no note.
  save(
    file,
    `\uFEFF${JSON.stringify({ spec: "video-review/0.1", media, notes: [untimed, foreignNote("constructor", "甲")] })}`,
  )
  await add(id, "乙")
  assert.deepEqual(await stored(id), ["n10 甲", "n11 乙"])
  assert.deepEqual(inFile(file), ["constructor 甲", "n11 乙", "n9 整体偏暗"])
  assert.deepEqual(load(file).notes[2], untimed)

  const copy = readFileSync(file, "utf8")
  // Removing the last note drops n11 from the store. The next note becomes n12, not n11 again, so
  // when the older copy returns, its n11 is recognised as deleted and stays out.
  edit(store, review => review.notes.pop())
  await readReview(id)
  await add(id, "丙")
  save(file, copy)
  assert.deepEqual(await stored(id), ["n10 甲", "n12 丙"])
  // The number that the file does not show as taken.
  edit(file, open => open.notes.push(foreignNote("n10", "丁")))
  // Internally n10 is the note that the file calls "constructor". The newcomer with the external
  // id n10 therefore becomes n13.
  assert.deepEqual(await stored(id), ["n10 甲", "n12 丙", "n13 丁"])
  // With the store gone the notes come back from the file and keep their internal numbers. When
  // the file is deleted instead, it is written again from the store with the external ids, so 丁 is
  // n10 there and n13 inside.
  rmSync(store)
  assert.deepEqual(await stored(id), ["n10 甲", "n12 丙", "n13 丁"])
  rmSync(file)
  await readReview(id)
  assert.deepEqual(inFile(file), ["constructor 甲", "n12 丙", "n10 丁"])
})

test("a file with a slip is left alone, and merged once it is mended", async () => {
  const { id, file } = newWork()
  await add(id, "一")
  answer(file, 0, "done", { message: "改好了" })
  edit(file, open => open.notes.push(foreignNote("n2", "文件里的")))
  const sound = readFileSync(file, "utf8")
  // The first slip cuts off the end, so the text is no longer JSON; the second is valid JSON with
  // a status that doesn't exist. Each round adds one note, which makes n2 and n3.
  for (const slip of [sound.slice(0, -20), sound.replace('"done"', '"finished"')]) {
    save(file, slip)
    await add(id, "页面上的")
    assert.equal(readFileSync(file, "utf8"), slip)
    assert.match((await warnings(id)).join(), /^开放批注同步未完成，内部批注已保留：.*(JSON|notes\.0\.status)/)
    assert.equal((await readOpenReview(id)).notes[1].body, "页面上的")
  }
  save(file, sound)
  // The mended file brings a foreign n2 while the store has its own n2 and n3. The foreign note
  // becomes n4 inside and keeps n2 in the file, where the store's n2 has to appear as n2-2.
  assert.deepEqual(await stored(id), ["n1 一", "n2 页面上的", "n3 页面上的", "n4 文件里的"])
  assert.deepEqual(inFile(file), ["n1 一", "n2-2 页面上的", "n3 页面上的", "n2 文件里的"])
  // Position 1 is now n2-2, and the answer must find its way back to the internal n2.
  answer(file, 1, "done", { message: "也改了" })
  const replies = (await readReview(id)).notes.map(note => note.agentReply)
  assert.deepEqual([replies, await warnings(id)], [["改好了", "也改了", undefined, undefined], []])
})

test("a note that is added to an older copy of the file stands beside the one that got its id meanwhile", async () => {
  const { id, file } = newWork()
  await add(id, "一")
  const copy = load(file)
  await add(id, "页面上的")
  save(file, { ...copy, notes: [...copy.notes, foreignNote("n2", "文件里的")] })
  // Before this call there is no n3. The update merges the file first, which gives the foreign n2
  // that number, and only then changes its text.
  await updateReviewNote(id, "n3", { note: "改过的" })
  assert.deepEqual(await stored(id), ["n1 一", "n2 页面上的", "n3 改过的"])
  assert.deepEqual(inFile(file), ["n1 一", "n2-2 页面上的", "n2 改过的"])
})

test("a pass gives way to a writer that comes between, and takes nothing in twice", async () => {
  const { id, file } = newWork()
  await add(id, "一")
  edit(file, open => open.notes.push(foreignNote("a", "甲")))
  // Writes to the file after the notes are saved but before the pass has written the file itself.
  // The pass must notice this and leave the file alone, or the answer would be lost.
  async function persist(review: Review) {
    await writeInternalReview(id, review)
    answer(file, 0, "done", { message: "其间" })
  }
  const { location } = await syncOpenReview(id, await readInternalReview(id), applyAgentUpdate, { persist })
  assert.match(location.warnings![0], /同时被 Agent 修改/)
  assert.deepEqual(await stored(id), ["n1 一", "n2 甲"])
  assert.equal((await readReview(id)).notes[0].agentReply, "其间")

  // Saved, and then nothing more: as if the process had died there.
  edit(file, open => open.notes.push(foreignNote("b", "乙")))
  // The notes are saved and then the step fails. This is the one failure that syncOpenReview
  // passes on, and the next read must recognise 乙 instead of adding it again as n4.
  const die = (review: Review) => writeInternalReview(id, review).then(() => Promise.reject(new Error("gone")))
  const pass = syncOpenReview(id, await readInternalReview(id), applyAgentUpdate, { persist: die })
  await assert.rejects(pass, { code: "REVIEW_SAVE_FAILED" })
  assert.deepEqual(await stored(id), ["n1 一", "n2 甲", "n3 乙"])
})

test("works of one source never write over each other", async () => {
  const path = join(root, "shared/clip.mp4")
  const [first, second] = [videoWork(path), videoWork(path)]
  await add(first.id, "一")
  await add(second.id, "二")
  // The first work holds the file beside the clip, so the second gets a folder under its own id.
  // From there the clip lies two levels up.
  const separate = `${path}.review/${second.id}/video-review.json`
  const location = { path: separate, fallback: false, existingReview: true, notice: true, warnings: [] }
  assert.deepEqual(await readReviewLocation(second.id), location)
  assert.deepEqual([inFile(first.file), inFile(separate)], [["n1 一"], ["n1 二"]])
  assert.equal(load(separate).media.uri, "../../clip.mp4")

  const gone = join(root, "unplugged/clip.mp4")
  const [third, fourth] = [videoWork(gone), videoWork(gone)]
  // The folder disappears after the works are made, as with a drive that is pulled out. The notes
  // then go to the data directory, again with a folder of its own for the second work, and the
  // missing folder must not be created again.
  rmSync(join(root, "unplugged"), { recursive: true })
  for (const { id } of [third, fourth]) await add(id, id)
  const folder = join(root, "data/video-review", "ab".repeat(32))
  assert.deepEqual(inFile(join(folder, "video-review.json")), [`n1 ${third.id}`])
  assert.deepEqual(inFile(join(folder, fourth.id, "video-review.json")), [`n1 ${fourth.id}`])
  assert.match((await warnings(fourth.id)).join(), /数据目录.*独立任务目录/)
  assert.ok(!existsSync(join(root, "unplugged")))
})
