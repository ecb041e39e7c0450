/*
 * Checks what stays in a work's folder when an agent hands its changes back: copies of the project
 * to compare with, the focus the player jumps to, and the notes' new states. The tests share one
 * folder in a temporary workspace and lean on their order. The first needs project.json to be
 * absent, and the one on scenes needs timeline.json to be absent at its start. A hand-off joins
 * the parts: it changes the notes, then writes a focus that names them.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import {
  agentComparisonForCompile,
  projectRef,
  readProjectVersion,
  snapshotProject,
} from "../workspace/versions/project-versions.ts"
import { jobFocusSeconds, readFocusFile, readJobFocus, recordHandoff, writeJobFocus } from "./focus.ts"

const workspace = mkdtempSync(join(tmpdir(), "handoff-"))
// Static imports are evaluated before this line, so the two variables count just for code that
// reads them when it is called.
process.env.PXN_WORKSPACE = workspace
process.env.PXN_DATA = join(workspace, "data")
after(() => rmSync(workspace, { recursive: true, force: true }))

const folder = join(workspace, "jobs", "w1")
mkdirSync(folder, { recursive: true })
/**
 * A string goes to disk as it stands, which lets a test write broken JSON.
 */
const write = (name: string, value: unknown) => {
  writeFileSync(join(folder, name), typeof value === "string" ? value : JSON.stringify(value))
}

test("the pictures before the latest changes are kept", async () => {
  // Without a project.json there is nothing to keep, and the answer is null instead of an error.
  assert.equal(await snapshotProject("w1"), null)
  const versions = join(folder, "versions")
  mkdirSync(versions)
  // Lies among the snapshots without being one, and has to outlast their clearing.
  write("versions/source-1.json", "{}")
  const refs: string[] = []
  for (let turn = 0; turn < 13; turn++) {
    write("project.json", { turn })
    refs.push((await snapshotProject("w1"))!)
    // Sets the snapshots a day apart, since files written within milliseconds would have no clear
    // order of age.
    const time = new Date(Date.UTC(2026, 0, 1 + turn))
    utimesSync(join(versions, `${refs[turn]}.json`), time, time)
  }
  write("project.json", { turn: 1 })
  // The same content gives the same ref, so no second file appears. Its time is renewed, which
  // makes an old state count as a recent one.
  assert.equal(await snapshotProject("w1"), refs[1])
  assert.ok(Date.now() - statSync(join(versions, `${refs[1]}.json`)).mtimeMs < 60_000)
  // Of 13 snapshots 12 remain: refs[0], the oldest, is gone, and source-1.json is not counted
  // among them.
  const names = [...refs.slice(1).map(ref => `${ref}.json`), "source-1.json"]
  assert.deepEqual(readdirSync(versions).sort(), names.sort())

  assert.deepEqual(await readProjectVersion("w1", refs[12]), { turn: 12 })
  await assert.rejects(readProjectVersion("w1", refs[0]), { code: "VERSION_MISSING", status: 404 })
  // A ref of the wrong form is answered with 400, while a well-formed one whose file is gone gets
  // 404 above.
  for (const ref of [refs[1].toUpperCase(), refs[1].slice(1), null]) {
    await assert.rejects(readProjectVersion("w1", ref), { code: "VERSION_INVALID", status: 400 })
  }
})

test("only an agent's change of the picture can be compared", () => {
  const compile = {
    agentChange: true,
    beforeRef: projectRef("old"),
    afterText: "new",
    compilationToken: "t",
    at: "now",
  }
  const comparison = { ref: projectRef("old"), source: "agent", changeId: "t", at: "now" }
  assert.deepEqual(agentComparisonForCompile(compile), comparison)
  // The text after the change hashes to the ref from before it, so the picture's source has not
  // changed and there is nothing to compare.
  assert.equal(agentComparisonForCompile({ ...compile, afterText: "old" }), null)
  assert.equal(agentComparisonForCompile({ ...compile, agentChange: undefined }), null)
  assert.equal(agentComparisonForCompile({ ...compile, beforeRef: null }), null)
})

test("a focus is read back as far as it is sound", async () => {
  const written = await writeJobFocus("w1", { atSeconds: 2.5 }, { noteIds: ["n1"], openPreview: true })
  assert.equal(readFileSync(join(folder, "focus.json"), "utf8"), `${JSON.stringify(written)}\n`)
  assert.deepEqual(Object.keys(written), ["atSeconds", "noteIds", "afterCompile", "openPreview", "requestId", "at"])
  assert.deepEqual(await readJobFocus("w1"), written)
  // A focus needs a second or a scene: an empty object has neither, -1 is before the start, and a
  // blank scene id counts as missing.
  for (const focus of [{}, { atSeconds: -1 }, { sceneId: " " }, null]) {
    await assert.rejects(writeJobFocus("w1", focus as object), { code: "FOCUS_INVALID", status: 400 })
  }

  const at = "2026-01-01T00:00:00.000Z"
  // The number is dropped before the list is cut, so the 50 ids that remain are n0 to n49.
  // Likewise the string "true" does not pass for a boolean and reads as false.
  const noteIds = [1, ...Array.from({ length: 60 }, (_, index) => `n${index}`)]
  write("focus.json", { sceneId: "b", atSeconds: 1, afterCompile: "true", sourceRefresh: 1, noteIds, at, other: 1 })
  const expected = { atSeconds: 1, sceneId: "b", afterCompile: false, noteIds: noteIds.slice(1, 51), at }
  assert.deepEqual(await readJobFocus("w1"), expected)
  // Without a position or without its time a focus is worth nothing, and it reads as null just as
  // unreadable JSON does.
  for (const damaged of [{ atSeconds: 1 }, { at }, "{", "null"]) {
    write("focus.json", damaged)
    assert.equal(await readFocusFile(join(folder, "focus.json")), null)
  }
})

test("the second of a focus follows its scene", async () => {
  const secondsFor = async (focus: object) => {
    await writeJobFocus("w1", focus)
    return jobFocusSeconds("w1")
  }
  assert.equal(await secondsFor({ sceneId: "b" }), 0)
  write("timeline.json", { scenes: [{ id: "b", start: 4.5 }] })
  const found = [await secondsFor({ sceneId: "b" }), await secondsFor({ sceneId: "gone" })]
  // A known scene gives its start, 4.5, and an unknown one 0. An explicit second wins over the
  // scene, hence 5.
  assert.deepEqual([...found, await secondsFor({ sceneId: "b", atSeconds: 5 })], [4.5, 0, 5])
  assert.equal(await jobFocusSeconds("../nowhere"), 0)
})

test("an agent's notes are stored before its focus, and all or none of them", async () => {
  // Notes in a form without start, end and scope; reading fills these in from t, as the check for
  // 1, 1 and "moment" shows.
  const note = (id: string, status: string, fields = {}) => ({
    ...{ id, status, render: "r", t: 1, sceneId: "b", sentenceId: null, offset: 0, rect: null, kind: "visual" },
    ...{ note: "月亮改成太阳", ...fields },
  })
  write("review.json", { version: 1, notes: [note("n1", "queued", { agentReply: "旧" }), note("n2", "open")] })
  const stored = () => JSON.parse(readFileSync(join(folder, "review.json"), "utf8")).notes
  const before = stored()
  const done = { id: "n1", status: "done", agentReply: " 已改成太阳 ", focus: { sceneId: "b" } } as const
  // Three of the four lists begin with a change that would be accepted alone, so storing one by
  // one would show in the file. In the third, n1 comes twice, and its second change is judged
  // against the done of the first.
  const refused: [object[], number, RegExp][] = [
    [[done, { id: "n9" }, { id: "n8" }], 404, /没有这些批注：n9、n8/],
    [[done, { id: "n2", status: "wontfix" }], 400, /n2 标 wontfix 时要在 agentReply 里写明原因/],
    [[done, { id: "n1", status: "working" }], 409, /现在是 done，不能直接改成 working/],
    [[{ id: "n1", agentReply: " " }], 400, /1～500 字/],
  ]
  for (const [notes, status, message] of refused) {
    await assert.rejects(recordHandoff("w1", { notes: notes as [typeof done] }), { status, message })
  }
  assert.deepEqual(stored(), before)

  const handoff = { notes: [done, { id: "n2", status: "working" } as const], beforeRef: "0123456789abcdef" }
  const { notes, focus } = await recordHandoff("w1", { ...handoff, afterCompile: true })
  const beforeRef = handoff.beforeRef
  assert.deepEqual(notes, [
    { id: "n1", status: "done", agentReply: "已改成太阳", focus: { sceneId: "b" }, beforeRef },
    { id: "n2", status: "working", beforeRef },
  ])
  // No focus is given for the hand-off as a whole, so it comes from the note that has one, and it
  // names both notes.
  assert.deepEqual([focus?.sceneId, focus?.noteIds, focus?.afterCompile], ["b", ["n1", "n2"], true])
  const [first, second] = stored()
  assert.deepEqual([first.start, first.end, first.scope, typeof first.handledAt], [1, 1, "moment", "string"])
  assert.equal(second.handledAt, undefined)

  await assert.rejects(recordHandoff("w1", { notes: [{ id: "n2", status: "open" }], focus: {} }), {
    code: "FOCUS_INVALID",
  })
  // The empty focus was refused, yet n2 is open by now: the notes are stored first and are not
  // rolled back.
  assert.equal(stored()[1].status, "open")
})
