/*
 * Writes a table of files, each with whether it should stay, runs the tidying once and compares
 * the disk with the table. Neighbouring cases differ in little, such as the process in the name or
 * the target it stands for, so a failure shows which condition gave way.
 */
import assert from "node:assert/strict"
import { spawnSync } from "node:child_process"
import { existsSync, mkdirSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { test } from "node:test"
import { storeFolder } from "../assets/asset-files.ts"
import { libraryRoot } from "../assets/library/library-folder.ts"
import { dataDir } from "../base/disk/paths.ts"
import { notesWorkspace, videoWork } from "../notes/notes.fixture.ts"
import { removeTemporaryFiles } from "./temporary-files.ts"

const root = notesWorkspace()

test("what killed writers left goes, and no file of anybody else's", async () => {
  const film = join(root, "media/clip.mp4")
  const { folder } = videoWork(film)
  // spawnSync returns after the child has ended, so this pid belongs to a writer that is gone.
  const { pid } = spawnSync("true")
  const cases: [file: string, stays: boolean][] = [
    [`${film}.review.json.${pid}.0a1b2c3d.tmp`, false],
    [`${film}.review.json.${process.pid}.0a1b2c3d.tmp`, true],
    [`${film}.${pid}.0a1b2c3d.tmp`, true],
    [`${film}.review.json.tmp`, true],
    [join(root, `media/other.mp4.review.json.${pid}.0a1b2c3d.tmp`), true],
    [join(dataDir(), `settings.json.${pid}.3.tmp`), false],
    [join(folder, `job.json.${pid}.12.tmp`), false],
    [join(storeFolder(), `.a.png.${pid}.0a1b2c3d.partial.png`), false],
    [join(storeFolder(), "a.partial.png"), true],
    [join(folder, `.restore.${pid}.0a1b2c3d.tmp/0`), false],
    [join(libraryRoot(), `cut.${pid}.20261224.partial.mp4`), true],
    [join(libraryRoot(), `takes.${pid}.20261224.tmp`), true],
  ]
  // For the `.restore` case this also makes the staging folder, which is what gets removed, with
  // the file in it.
  for (const [file] of cases) {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, "")
  }
  // The tidying itself keeps no process from ending.
  const running = setInterval(() => {}, 1000)
  // The wait before removal uses an unreferenced timer even at 0 ms, hence the interval that holds
  // the event loop open.
  await removeTemporaryFiles(0).finally(() => clearInterval(running))
  assert.deepEqual(
    cases.map(([file]) => [file, existsSync(file)]),
    cases,
  )
})
