/*
 * Checks which half-made works, uploads and templates removeHalfMade deletes, in a scratch
 * workspace on the real file system. Each case makes a path, leaves a note about it and rewrites
 * that note's owner, place or age; one cleanup then runs over all of them, and what still exists
 * is compared with what should. The environment has to be set before a helper asks for a folder,
 * and all notes have to exist before the cleanup.
 */
import assert from "node:assert/strict"
import { spawnSync } from "node:child_process"
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  utimesSync,
  writeFileSync,
} from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { jobsDir, uploadsDir, workspaceDir } from "../../base/disk/paths.ts"
import { scratchFolder } from "../../base/disk/scratch.fixture.ts"
import { noteUnfinished, unfinishedDir } from "../../base/processes/unfinished.ts"
import { removeHalfMade } from "./unfinished-work.ts"

const root = scratchFolder("unfinished-")
process.env.PXN_WORKSPACE = join(root, "workspace")
process.env.PXN_DATA = join(root, "data")
/**
 * spawnSync returns only after the child has ended, so this is a real process id whose process is
 * gone.
 */
const { pid } = spawnSync("true")
const DEAD = { owner: { pid, birth: "" } }

/**
 * A negative count gives a time ahead: hours(-5) is five hours from now.
 */
const hours = (count: number) => new Date(Date.now() - count * 3_600_000)

/** As its process left it, `fields` apart. */
function noted(path: string, fields: object, writtenAt = new Date()): string {
  // noteUnfinished does not hand back the note's name, so the new note is found as the one name
  // that was not there before.
  const known = existsSync(unfinishedDir()) ? readdirSync(unfinishedDir()) : []
  noteUnfinished(path)
  const note = join(unfinishedDir(), readdirSync(unfinishedDir()).find(name => !known.includes(name))!)
  // With empty fields the note keeps this running process as its owner, which is what the "living"
  // case needs.
  writeFileSync(note, JSON.stringify({ ...JSON.parse(readFileSync(note, "utf8")), ...fields }))
  utimesSync(note, writtenAt, writtenAt)
  return note
}

function work(id: string, record?: object): string {
  const folder = join(jobsDir(), id)
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, "source.txt"), "")
  if (record) writeFileSync(join(folder, "job.json"), JSON.stringify({ id, settings: {}, ...record }))
  return folder
}

test("only what a dead process of this place was making goes, and never what has become somebody's", async () => {
  const fork = (name: string) => join(workspaceDir(), "templates", name)
  const upload = (name: string) => join(uploadsDir(), name)
  for (const folder of [fork("cut-off"), uploadsDir()]) mkdirSync(folder, { recursive: true })
  for (const name of ["cut.mp4", "named.mp4"]) writeFileSync(upload(name), "")

  const older = join(root, "older")
  mkdirSync(older)
  // The move keeps this old modification time but renews the system's change time, so only the
  // latter shows that the folder has just arrived.
  utimesSync(older, hours(9), hours(9))
  renameSync(older, fork("moved-here"))

  // "produced" names named.mp4 as its source, which is why that upload stays and cut.mp4 goes. A
  // note from another machine is respected at 5 hours and no longer at 50.
  const cases: [path: string, stays: boolean, fields: object, writtenAt?: Date][] = [
    [work("no-record"), false, DEAD],
    [work("no-record-for-long"), false, DEAD, hours(5)],
    [work("half-made", { status: "queued" }), false, DEAD],
    [work("produced", { status: "compiled", sourceVideo: upload("named.mp4") }), true, DEAD],
    [work("living"), true, {}],
    [work("elsewhere"), true, { ...DEAD, place: "another machine" }, hours(5)],
    [work("elsewhere-once"), false, { ...DEAD, place: "another machine" }, hours(50)],
    [work("other-workspace"), true, { ...DEAD, workspace: join(root, "other") }],
    [upload("cut.mp4"), false, DEAD],
    [upload("named.mp4"), true, DEAD],
    [fork("cut-off"), false, DEAD],
    [fork("moved-here"), true, DEAD, hours(5)],
    [fork("moved-here"), true, DEAD, hours(-5)],
  ]
  for (const [path, , fields, writtenAt] of cases) noted(path, fields, writtenAt)
  // The data folder as a backup brings it back: the work has been finished since.
  const restored = work("finished-since", { status: "queued" })
  const note = noted(restored, DEAD)
  // Puts another file with the same text under the note's name. The work is queued with a dead
  // owner, just like "half-made", yet here the work has to stay and only the note goes.
  copyFileSync(note, `${note}.copy`)
  renameSync(`${note}.copy`, note)

  await removeHalfMade()
  // The path stands beside each result, so a failure shows which case broke.
  assert.deepEqual(
    cases.map(([path]) => [path, existsSync(path)]),
    cases.map(([path, stays]) => [path, stays]),
  )
  assert.deepEqual([existsSync(restored), existsSync(note)], [true, false])
})
