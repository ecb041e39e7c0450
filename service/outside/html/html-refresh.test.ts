/*
 * Takes HTML works through import, refresh, change of bounds, copying and detaching, with real
 * folders on disk. A shared helper builds a project and a separate store, imports the one into the
 * other, and returns the options that later calls need to find the same work. Between calls the
 * tests edit the source files or the stored JSON, then check the answers, the records and the
 * folders that remain. Revision numbers rise with each saved change, so the steps inside a test
 * depend on their order.
 */
import assert from "node:assert/strict"
import { appendFileSync, readdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { readJson, writeJson } from "../../base/common.ts"
import { COMPOSITION, digestsOf, folderOf } from "./html.fixture.ts"
import { copyHtmlPreview } from "./html-copy.ts"
import { importHtmlPreview } from "./html-import.ts"
import { fallbackHtmlAccess, refreshHtmlPreview, updateHtmlPreview } from "./html-refresh.ts"
import { prepareSnapshot, readHtmlPreview, saveSnapshot } from "./html-snapshots.ts"

/**
 * An empty page leaves the source as the folder itself, while a name makes it that one file, which
 * narrows what the work covers. With stableFor at 0 the wait is never above zero, so a refresh
 * takes a change on its first call.
 */
async function opened(files: Record<string, string>, page = "") {
  const [folder, directory] = [folderOf(files), folderOf()]
  const options = { directory, stableFor: 0 }
  const source = join(folder, page)
  const work = await importHtmlPreview({ source }, options)
  const fileOf = (name: string) => join(directory, "jobs", work.id, name)
  return { folder, source, options, work, id: work.id, fileOf }
}

test("a project opens as one work however often, as a copy each time anew, and is never written", async () => {
  const { source, options, work, id, fileOf } = await opened(COMPOSITION)
  assert.deepEqual([work.job.sourceKind, work.job.duration, work.width, work.fps], ["hyperframes", 4, 320, 60])
  assert.equal((await readJson(fileOf("timeline.json"))).clips.length, 2)

  // Both imports run at once on the same source and must answer the existing work. Only the one
  // with a new duration may add a revision. At 60 fps, 10.001 seconds are 600.06 frames, which the
  // timeline counts as 601.
  const again = await Promise.all(
    [{}, { durationSeconds: "10.001" }].map(more => importHtmlPreview({ source, ...more }, options)),
  )
  assert.deepEqual(
    again.map(answer => answer.id),
    [id, id],
  )
  const { revision, durationSource } = await readHtmlPreview(id, options)
  assert.deepEqual(
    [revision, durationSource, (await readJson(fileOf("timeline.json"))).totalFrames],
    [2, "manual", 601],
  )

  const copy = await importHtmlPreview({ source, mode: "copied" }, options)
  assert.deepEqual([copy.id === id, copy.watching, copy.originDir], [false, false, source])
  // The source is compared with a fresh folder of the same fixture, since comparing it with its
  // own copy would miss a change made to both.
  assert.deepEqual(digestsOf(source), digestsOf(folderOf(COMPOSITION)))
  assert.deepEqual(digestsOf(copy.source), digestsOf(source))
})

test("an import that fails leaves no work", async () => {
  const directory = folderOf()
  for (const [markup, more, expected] of [
    ["", {}, { code: "HTML_SOURCE_WRITING", status: 409 }],
    ["x", { durationSeconds: 0 }, { message: "预览时长需要为 0～86400 之间的数值", status: 400 }],
  ] as const) {
    await assert.rejects(
      importHtmlPreview({ source: folderOf({ "a.html": markup }), ...more }, { directory }),
      expected,
    )
  }
  // Lock files may stay behind after a failure, so they are left out of the count.
  assert.deepEqual(
    readdirSync(directory).filter(name => !name.includes(".lock")),
    [],
  )
})

test("a save makes a revision once it has stood still, with the focus at the latest note", async () => {
  const page = '<meta name="duration" content="10"><link rel="stylesheet" href="a.css">'
  const { folder, options, id, fileOf } = await opened({ "a.html": page, "a.css": "" }, "a.html")
  // The second note lies beyond the 10 seconds that the page declares, so the focus has to be
  // clamped.
  await writeJson(fileOf("review.json"), {
    notes: [
      { id: "n1", t: 1 },
      { id: "n2", t: 12.5 },
    ],
  })
  // The page doesn't name this style sheet, so the new file must not count as a change.
  writeFileSync(join(folder, "unrelated.css"), "p {}")
  assert.equal(await refreshHtmlPreview(id, options), null)

  appendFileSync(join(folder, "a.css"), "p {}")
  const waits: number[] = []
  // These options leave out stableFor, so the default of 1000 ms applies against the given clock.
  // The change is first seen at 0 and has 1000 ms to wait; at 500 the signature is the same and
  // 500 ms remain.
  const at = (time: number) =>
    refreshHtmlPreview(id, { directory: options.directory, now: () => time, onUnstable: ms => waits.push(ms) })
  assert.deepEqual([await at(0), await at(500), waits], [null, null, [1000, 500]])
  // Both calls find the source settled, but the refresh lock lets one work at a time. The later
  // one finds the snapshot already replaced, or nothing new, and answers null, so one revision
  // comes out.
  const together = await Promise.all([at(1000), at(1000)])
  assert.deepEqual(
    together.flatMap(job => job?.revision ?? []),
    [2],
  )
  const { atSeconds, noteIds, sourceRefresh } = await readJson(fileOf("focus.json"))
  assert.deepEqual([atSeconds, noteIds, sourceRefresh], [10 - 1 / 60, ["n2"], true])

  // A null sceneId makes the note's t count. Without that case the offset of 0 would win and put
  // the focus at the start.
  await writeJson(fileOf("review.json"), { notes: [{ id: "n3", t: 2.5, sceneId: null, offset: 0 }] })
  appendFileSync(join(folder, "a.css"), "a {}")
  await refreshHtmlPreview(id, options)
  assert.equal((await readJson(fileOf("focus.json"))).atSeconds, 2.5, "at another tool's note")
  // The pattern cuts off the random token. Revision 1 is gone because a save keeps the new pair of
  // folders and the one before it.
  const kept = readdirSync(join(options.directory, id)).flatMap(name => /^\w+-\d+/.exec(name) ?? [])
  assert.deepEqual(kept.sort(), ["files-2", "files-3", "source-2", "source-3"])
})

test("a page beside footage takes no room for it, and for its own footage once, whatever is saved", async () => {
  const files = { "a.html": '<video src="clip.mp4"></video>', "clip.mp4": "clip", "holiday.mp4": "holiday" }
  const { folder, options, id } = await opened(files, "a.html")
  const kept = join(options.directory, id)
  const clips = () => readdirSync(kept, { recursive: true, encoding: "utf8" }).filter(name => name.endsWith(".mp4"))
  assert.equal(clips().length, 2, "what is served, and the byte copy")

  // Its time stamps prove nothing until they have aged.
  const record = join(kept, "preview.json")
  await writeJson(record, { ...(await readJson(record)), copiedAt: Date.now() + 60_000 })
  appendFileSync(join(folder, "a.html"), "<p>")
  await refreshHtmlPreview(id, options)
  // Two revisions with two folders each give four names for the clip, and one inode shows that
  // they share its bytes.
  assert.equal(new Set(clips().map(name => statSync(join(kept, name)).ino)).size, 1)
  assert.equal(statSync(join(folder, "clip.mp4")).nlink, 1, "the user's file is nobody else's")

  // The new text is as long as the old one, so size alone cannot reveal the change. The older
  // revision must still hold the old bytes.
  writeFileSync(join(folder, "clip.mp4"), "clap")
  await refreshHtmlPreview(id, options)
  assert.deepEqual(
    clips()
      .map(name => readFileSync(join(kept, name), "utf8"))
      .sort(),
    ["clap", "clap", "clip", "clip"],
  )
})

test("opening the folder of a page widens its work, and opening the page again leaves it wide", async () => {
  const { folder, source, options, id } = await opened({ "b.html": "x", "notes.txt": "x", "a.html": "x" }, "b.html")
  const open = async (input: { source: string; page?: string }) => {
    const work = await importHtmlPreview(input, options)
    return [work.id === id, work.entry, work.files.includes("notes.txt"), work.revision]
  }
  assert.deepEqual(await open({ source: folder, page: "b.html" }), [true, "b.html", true, 2])
  assert.deepEqual(await open({ source }), [true, "b.html", true, 2])
  const [isSame, entry] = await open({ source: folder })
  assert.deepEqual([isSame, entry], [false, "a.html"], "the folder by itself begins with another page")
  // The widened work covers the whole folder, so a file that no page names now makes a revision.
  appendFileSync(join(folder, "notes.txt"), "more")
  assert.equal((await refreshHtmlPreview(id, options))?.revision, 3)
})

test("a work that was made when a page got its whole folder gives the rest up", async () => {
  const { options, work, id } = await opened({ "a.html": "<script>draw()</script>" }, "a.html")
  const kept = join(options.directory, id)
  // Dropping copiedAt and adding a stray file to both folders and to the list imitates the early
  // record.
  const { copiedAt: _, ...early } = await readJson(join(kept, "preview.json"))
  for (const name of [early.snapshot, early.rawSnapshot]) writeFileSync(join(kept, name, "taxes.pdf"), "x")
  await writeJson(join(kept, "preview.json"), { ...early, files: [...early.files, "taxes.pdf"] })

  assert.deepEqual((await readHtmlPreview(id, options)).files, work.files, "at once")
  // The source is unchanged, yet the refresh goes on because the record still serves neighbours.
  // Its save then keeps the new pair alone, which removes the stray file from disk.
  assert.equal((await refreshHtmlPreview(id, options))?.revision, 2)
  const names = readdirSync(kept, { recursive: true, encoding: "utf8" })
  assert.deepEqual(
    names.filter(name => name.endsWith(".pdf")),
    [],
  )
  assert.equal(await refreshHtmlPreview(id, options), null)
})

test("a work whose pages were prepared in an earlier way is prepared anew, once", async () => {
  const { options, id } = await opened({ "a.html": "x" })
  // A measured duration is not kept among the overrides, so preparing the work anew drops 0.35 and
  // comes back to 30.
  await updateHtmlPreview(id, { durationSeconds: 0.35, durationInferred: true }, options)
  const file = join(options.directory, id, "preview.json")
  // JSON leaves out undefined values, so the stored record has no preparation mark and no longer
  // matches the current one.
  await writeJson(file, { ...(await readJson(file)), preparation: undefined })
  assert.equal((await refreshHtmlPreview(id, options))?.duration, 30)
  assert.equal(await refreshHtmlPreview(id, options), null)
})

test("what the user changes while a snapshot is made survives it, and a deleted work stays deleted", async () => {
  const { source, options, work, id, fileOf } = await opened({ "a.html": "x" })
  // The snapshot is prepared before the job is edited, so it carries the old title. As that equals
  // the title in the stored record, the save takes the job's newer one.
  const next = await prepareSnapshot(source, id, options, {}, work)
  await writeJson(fileOf("job.json"), { ...work.job, title: "片头 v2", hidden: true })
  const { title, hidden, revision } = await saveSnapshot(next, options, work.job)
  assert.deepEqual([title, hidden, revision], ["片头 v2", true, 2])
  rmSync(fileOf(""), { recursive: true })
  await assert.rejects(saveSnapshot(next, options, work.job), { code: "JOB_NOT_FOUND" })
})

test("a length that the page measured yields to the user's", async () => {
  const { options, id } = await opened({ "a.html": "x" })
  const set = async (change: object) => {
    const { durationSeconds, durationSource, overrides, revision } = await updateHtmlPreview(id, change, options)
    return [durationSeconds, durationSource, overrides, revision]
  }
  assert.deepEqual(await set({ durationSeconds: 6, durationInferred: true }), [6, "runtime", {}, 2])
  assert.deepEqual(await set({ durationSeconds: 8 }), [8, "manual", { durationSeconds: 8 }, 3])
  // The measured value is dropped before the bounds are checked, so nothing changes and the
  // revision stays at 3.
  assert.deepEqual(await set({ durationSeconds: 9, durationInferred: true }), [8, "manual", { durationSeconds: 8 }, 3])
  await assert.rejects(set({ width: 8193 }), { status: 400 })
})

test("a source that breaks or goes keeps its last picture, and can still be copied or detached", async () => {
  const markup = "<script>draw()</script>"
  const { folder, options, work, id } = await opened({ "a.html": markup })
  symlinkSync(folderOf({ secret: "x" }), join(folder, "link"))
  const told = { errorKey: "PROJECT_LINK_UNUSABLE", params: { name: "link" } }
  // The error keeps its own key and parameters, and only its code and status are set for callers.
  await assert.rejects(refreshHtmlPreview(id, options), { code: "HTML_PREPARE_FAILED", status: 422, ...told })
  rmSync(folder, { recursive: true })
  await assert.rejects(refreshHtmlPreview(id, options), { code: "HTML_SOURCE_INACCESSIBLE", status: 404 })

  // A copy of a copy must still name the first folder as its origin, and must work after that
  // folder is gone.
  const copy = await copyHtmlPreview((await copyHtmlPreview(id, options)).id, options)
  assert.deepEqual([copy.originDir, readFileSync(join(copy.source, "a.html"), "utf8")], [folder, markup])

  const job = await fallbackHtmlAccess(id, options)
  const detached = await readHtmlPreview(id, options)
  assert.deepEqual([job?.externalSource?.mode, job?.importWarningCode], ["copied", "EXTERNAL_BOOKMARK_UNAVAILABLE"])
  // Detaching moves the source to a folder of the work's own, while the served root stays the
  // same.
  assert.deepEqual([detached.root, readFileSync(join(detached.source, "a.html"), "utf8")], [work.root, markup])
  assert.deepEqual(await fallbackHtmlAccess(id, options), job)
  assert.equal(await refreshHtmlPreview(id, options), null)
})
