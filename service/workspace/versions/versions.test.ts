/*
 * Runs the history of works against real files in a temporary workspace, from saving and listing
 * to restoring and taking back. Each test creates a work of its own, edits its files directly as a
 * user or agent would, and then looks at both the answers and the disk. The works share one
 * workspace, so their ids must differ between tests. The queue is replaced by small functions that
 * record the call, throw, or fail the test when reached.
 */
import assert from "node:assert/strict"
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { after, test } from "node:test"
import { jobPath, readStoredJob } from "../jobs/job-store.ts"
import { isRestoreCutOff, noteRestore } from "./cut-off-restore.ts"
import {
  captureJobVersion,
  listJobVersions,
  pictureSettings,
  restoreJobVersion,
  snapshotJobVersion,
  takeBackCutOffRestore,
} from "./versions.ts"

const workspace = mkdtempSync(join(tmpdir(), "versions-"))
// Imports are evaluated before this line, so the variables only take effect where they are read at
// the time of a call.
process.env.PXN_WORKSPACE = workspace
process.env.PXN_DATA = join(workspace, "data")
after(() => rmSync(workspace, { recursive: true, force: true }))

const write = (id: string, path: string, text: string) => {
  const file = join(jobPath(id), path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, text)
}
const read = (id: string, path: string) => readFileSync(join(jobPath(id), path), "utf8")

/**
 * The narration defaults to the id, so a third argument changes the storyboard entry without
 * touching the module.
 */
const scene = (id: string, module: string, narration = id) => ({
  id,
  narration,
  component: { id: "scene.code", version: 1, params: { module } },
})
/**
 * The upper-case colour tests the normal form, and `llm` stands for the settings that are no part
 * of the picture.
 */
const SETTINGS = { width: 1920, height: 1080, theme: { accent: "#FFAA00" }, llm: { model: "mine" } }

/** Two scenes with a module each. */
function createWork(id: string, fields: object = {}) {
  // `fields` comes last and can replace any of the defaults, the settings included.
  write(id, "job.json", JSON.stringify({ schemaVersion: 2, id, status: "compiled", settings: SETTINGS, ...fields }))
  write(id, "storyboard.json", JSON.stringify({ scenes: [scene("a", "one"), scene("b", "two")] }))
  write(id, "source.txt", "月亮很大")
  write(id, "scenes/one.tsx", "1")
  write(id, "scenes/two.tsx", "2")
  return id
}

test("picture settings have one form", () => {
  // A known size, an unknown one, and an unknown one whose aspect was chosen.
  const sizes: [Record<string, number | string>, string | undefined][] = [
    [{ width: 1080, height: 1920 }, "9:16"],
    [{ width: 1280, height: 720 }, undefined],
    [{ width: 1280, height: 720, aspectPreset: "16:9" }, "16:9"],
  ]
  for (const [size, aspect] of sizes) assert.equal(pictureSettings(size).aspectPreset, aspect)
  // Only the accent is a six-digit colour; the short one and the name must come through unchanged.
  const theme = { accent: "#FFAA00", text: "#FFF", name: "Sea" }
  const settings = { ...SETTINGS, theme, rangeThemes: [{ id: "rt-1", theme }], maxDurationSeconds: null, tts: { a: 1 } }
  const canonical = pictureSettings(settings)
  const lowered = { ...theme, accent: "#ffaa00" }
  assert.deepEqual(canonical, {
    width: 1920,
    height: 1080,
    aspectPreset: "16:9",
    platform: "generic",
    typographyPreset: "science",
    tts: { a: 1, fallback: true },
    theme: lowered,
    rangeThemes: [{ id: "rt-1", theme: lowered }],
  })
  // The normal form of a normal form is itself. Fingerprints depend on this, as settings are
  // normalised both when captured and when compared.
  assert.deepEqual(pictureSettings(canonical), canonical)
})

test("a version is saved for every real change, with the scenes that it touched", async () => {
  const id = createWork("changes")
  const snapshot = async (source?: string) => {
    const saved = await snapshotJobVersion(id, { source })
    return [saved?.source, saved?.changedScenes, saved?.settingsChanged]
  }
  // With no version before it, both scenes count as changed but the settings do not.
  assert.deepEqual(await snapshot("me"), ["me", ["a", "b"], false])
  // Neither a new indentation of the storyboard nor, below, the other case of a colour is a
  // change: the answer is still the first version, with its author "me".
  write(id, "storyboard.json", JSON.stringify(JSON.parse(read(id, "storyboard.json")), null, 4))
  const theme = { accent: "#ffaa00" }
  write(id, "job.json", JSON.stringify({ id, status: "compiled", settings: { ...SETTINGS, theme } }))
  const unchanged = await snapshotJobVersion(id)
  assert.deepEqual([unchanged?.source, unchanged?.current], ["me", true])

  write(id, "scenes/two.tsx", "2b")
  assert.deepEqual(await snapshot("agent"), ["agent", ["b"], false])
  // Scene a has a new narration, b is gone and c is new, so all three are named. "robot" is no
  // known author and becomes "unknown".
  write(id, "storyboard.json", JSON.stringify({ scenes: [scene("a", "one", "new"), scene("c", "two")] }))
  assert.deepEqual(await snapshot("robot"), ["unknown", ["a", "b", "c"], false])
  // No scene has this file as its module, so both present scenes count as changed.
  write(id, "scenes/lib/shared.ts", "x")
  assert.deepEqual(await snapshot(), ["unknown", ["a", "c"], false])
  write(id, "job.json", JSON.stringify({ id, status: "compiled", settings: { ...SETTINGS, fps: 60 } }))
  assert.deepEqual(await snapshot("system"), ["system", [], true])

  // Both give null without saving: the work already has versions, and its job does not carry this
  // token.
  assert.equal(await snapshotJobVersion(id, { baselineOnly: true }), null)
  assert.equal(await snapshotJobVersion(id, { compilationToken: "older" }), null)
  // An edit without a snapshot: the five saved versions stay, but none of them matches the disk.
  write(id, "source.txt", "edited")
  const { versions } = await listJobVersions(id)
  assert.deepEqual([versions.length, versions.some(version => version.current)], [5, false])
})

test("the twenty newest versions remain, beside the snapshots of others", async () => {
  const id = createWork("many")
  // A file of the other kind in the same folder. It must neither be listed nor counted, nor
  // deleted when old versions go.
  write(id, "versions/0123456789abcdef.json", "{}")
  // One turn more than is kept, each with another text, so that the first version has to go.
  for (let turn = 0; turn < 21; turn++) {
    write(id, "source.txt", String(turn))
    await snapshotJobVersion(id)
  }
  const { versions } = await listJobVersions(id)
  assert.deepEqual([versions.length, versions[0].current], [20, true])
  // Twenty versions and the other file.
  assert.equal(readdirSync(join(jobPath(id), "versions")).length, 21)
})

test("a damaged version is left out of the history and stays on disk", async () => {
  const id = "damaged"
  createWork(id)
  const first = (await snapshotJobVersion(id))!
  const damaged = `versions/source-${"0".repeat(36)}.json`
  for (const content of ["", '{"files":', "null"]) {
    write(id, damaged, content)
    assert.deepEqual((await listJobVersions(id)).versions, [first])
  }
  write(id, "scenes/one.tsx", "changed")
  assert.deepEqual((await snapshotJobVersion(id))!.changedScenes, ["a"])
  assert.equal(read(id, damaged), "null")
})

test("a restore brings back files and picture settings, and can itself be undone", async () => {
  const id = createWork("restored", { beforeRef: { ref: "x" } })
  const first = (await snapshotJobVersion(id, { source: "me" }))!
  // One file changed and one added since the version; the restore has to put back the first and
  // remove the second.
  write(id, "scenes/one.tsx", "edited")
  write(id, "scenes/extra/new.tsx", "new")
  // Never part of a version, so it must outlast the restore.
  write(id, "scenes/node_modules/kept/index.js", "kept")
  const settings = { ...SETTINGS, fps: 60, llm: { model: "other" } }
  write(id, "job.json", JSON.stringify({ ...(await readStoredJob(id)), settings }))

  const queued: unknown[] = []
  const enqueue = (...task: unknown[]) => queued.push(task)
  assert.deepEqual(await restoreJobVersion(id, first.id, { enqueue }), { ok: true })
  assert.deepEqual([read(id, "scenes/one.tsx"), existsSync(join(jobPath(id), "scenes/extra/new.tsx"))], ["1", false])
  assert.equal(read(id, "scenes/node_modules/kept/index.js"), "kept")
  const job = await readStoredJob(id)
  // `fps` is gone because the version had none, while `llm` keeps the value it was given after the
  // version was saved.
  assert.deepEqual(job.settings, { ...pictureSettings(SETTINGS), llm: { model: "other" } })
  assert.equal(job.beforeRef, null)
  const restoredFrom = { id: first.id, createdAt: first.createdAt }
  const options = { fromStoryboard: true, compileOnly: true, versionSource: "me", restoredFrom }
  assert.deepEqual(queued, [[id, options]])

  const { versions } = await listJobVersions(id)
  // The restore first saved the edited state, which is now the newest version; the files on disk
  // match the older one.
  assert.deepEqual(
    versions.map(version => version.current),
    [false, true],
  )
  // That saved state is a version like any other, so restoring it undoes the restore.
  await restoreJobVersion(id, versions[0].id, { enqueue })
  assert.deepEqual([read(id, "scenes/one.tsx"), read(id, "scenes/extra/new.tsx")], ["edited", "new"])
})

test("a restore that fails half-way leaves the work as it was", async () => {
  const id = createWork("rolled-back", { beforeRef: { ref: "x" } })
  const first = (await snapshotJobVersion(id))!
  // What was a file is a folder now, and the other way round.
  rmSync(join(jobPath(id), "scenes"), { recursive: true })
  // The version has a file at scenes/one.tsx, where a folder stands now. The restore has to swap
  // them, and its undoing has to swap them back.
  write(id, "scenes/one.tsx/inner.tsx", "in a folder")
  write(id, "source.txt", "precious")
  const before = await captureJobVersion(await readStoredJob(id))
  const job = await readStoredJob(id)
  // By the time the work is queued the version's files are in place, so this failure comes at the
  // last step and everything has to be undone.
  const enqueue = () => {
    assert.equal(read(id, "scenes/one.tsx"), "1")
    throw new Error("queue closed")
  }
  await assert.rejects(restoreJobVersion(id, first.id, { enqueue }), /queue closed/)
  assert.deepEqual(await captureJobVersion(job), before)
  const { settings, beforeRef } = await readStoredJob(id)
  assert.deepEqual([settings, beforeRef], [job.settings, { ref: "x" }])
  // Neither the staging folder nor the lock may remain.
  assert.deepEqual(readdirSync(jobPath(id)).sort(), ["job.json", "scenes", "source.txt", "storyboard.json", "versions"])
})

test("a restore that was cut off is taken back, and what the user has changed since stays", async () => {
  const id = createWork("cut-off")
  const job = await readStoredJob(id)
  const before = (await captureJobVersion(job))!.files
  const encoded = (text: string) => Buffer.from(text).toString("base64")
  // The restore was to change both modules and leave source.txt alone.
  const files = { ...before, "scenes/one.tsx": encoded("older 1"), "scenes/two.tsx": encoded("older 2") }
  const settings = { ...job.settings, fps: 60 as const }
  const restore = { before: { files: before, settings: job.settings }, after: { files, settings } }
  await noteRestore(id, restore)
  // The state of a process killed between two files: one.tsx has its new text, two.tsx still the
  // old. source.txt matches neither side's record and so belongs to the user.
  write(id, "scenes/one.tsx", "older 1")
  write(id, "source.txt", "edited since")
  write(id, "job.json", JSON.stringify({ ...job, settings }))

  await takeBackCutOffRestore(id)
  assert.deepEqual(
    ["scenes/one.tsx", "scenes/two.tsx", "source.txt"].map(path => read(id, path)),
    ["1", "2", "edited since"],
  )
  // The settings were still exactly those of the restore, so they go back too, and the record is
  // gone.
  assert.deepEqual([(await readStoredJob(id)).settings, isRestoreCutOff(id)], [job.settings, false])

  // Its picture had begun: then it has happened.
  await noteRestore(id, restore)
  write(id, "scenes/one.tsx", "older 1")
  // A token other than the recorded one shows that the compile has begun. The restored file stays,
  // and only the record is removed.
  write(id, "job.json", JSON.stringify({ ...job, settings, compilationToken: "new" }))
  await takeBackCutOffRestore(id)
  assert.deepEqual([read(id, "scenes/one.tsx"), isRestoreCutOff(id)], ["older 1", false])
})

test("a restore is refused before anything is touched", async () => {
  const enqueue = () => assert.fail("nothing may be queued")
  const restore = (id: string, version: string, isQueued?: () => boolean) =>
    restoreJobVersion(id, version, { enqueue, isQueued })
  const missing = `source-${"0".repeat(36)}`
  // The malformed id is refused before the work is looked up, so "nowhere" need not exist.
  await assert.rejects(restore("nowhere", "source-1"), { code: "VERSION_INVALID", status: 400 })
  await assert.rejects(restore(createWork("hidden", { hidden: true }), missing), { code: "VERSION_EXTERNAL" })
  assert.deepEqual(await listJobVersions("hidden"), { external: false, versions: [] })
  assert.deepEqual(await listJobVersions(createWork("outside", { kind: "external-html" })), {
    external: true,
    versions: [],
  })

  const id = createWork("refusing")
  await assert.rejects(restore(id, missing), { code: "VERSION_MISSING", status: 404 })
  // The same missing version now gives JOB_BUSY: the queue is asked before the history is read.
  await assert.rejects(
    restore(id, missing, () => true),
    { code: "JOB_BUSY", status: 409 },
  )
  const versionFile = (name: string) => join(jobPath(id), "versions", `${name}.json`)
  const saved = (await snapshotJobVersion(id))!
  const stored = JSON.parse(readFileSync(versionFile(saved.id), "utf8"))

  // Leaving the folder, a file that is no source, dot and empty parts, a backslash and a skipped
  // folder: each is added to an otherwise sound version and must make the restore fail as a whole.
  for (const path of ["../job.json", "job.json", "scenes/../x", "scenes//x", "scenes/a\\b", "scenes/.git/config"]) {
    writeFileSync(versionFile(saved.id), JSON.stringify({ ...stored, files: { ...stored.files, [path]: "AA==" } }))
    await assert.rejects(restore(id, saved.id), { code: "VERSION_INVALID", message: "版本文件路径无效" })
  }
  // The file name is now a well-formed id, but the content still names the old one.
  renameSync(versionFile(saved.id), versionFile(missing))
  await assert.rejects(listJobVersions(id), { code: "VERSION_INVALID" })
  rmSync(versionFile(missing))
  // Even listing fails on a link among the scenes, since it captures the present sources to find
  // the current version.
  symlinkSync("/etc", join(jobPath(id), "scenes", "linked"))
  await assert.rejects(listJobVersions(id), { code: "VERSION_SOURCE_LINK" })
  assert.equal(read(id, "scenes/one.tsx"), "1")
})
