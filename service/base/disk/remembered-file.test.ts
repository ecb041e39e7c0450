/*
 * Exercises the remembering reader on a real temporary file, counting calls of the underlying
 * read. The steps build on each other: a quick rewrite, a settled file, a replacement by rename,
 * then removal.
 */
import assert from "node:assert/strict"
import { mkdtempSync, renameSync, rmSync, utimesSync, writeFileSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import { rememberFiles } from "./remembered-file.ts"

const folder = mkdtempSync(join(tmpdir(), "remembered-"))
after(() => rmSync(folder, { recursive: true }))

test("a file is read again when it changed, and only then", async () => {
  const file = join(folder, "job.json")
  let reads = 0
  const remembered = rememberFiles(async path => {
    reads++
    return readFile(path, "utf8")
  })
  writeFileSync(file, "one")
  await remembered(file)
  // Written within the same moment, as long as before: nothing but the content tells the two apart.
  writeFileSync(file, "two")
  assert.equal(await remembered(file), "two")

  // Longer than the 100 ms a file needs to settle, so the next read is kept and the two after it
  // cost none.
  await delay(150)
  await remembered(file)
  reads = 0
  assert.deepEqual([await remembered(file), await remembered(file), reads], ["two", "two", 0])

  const next = join(folder, "next")
  writeFileSync(next, "six")
  // Same size and an older time: the stamp still differs, by inode.
  utimesSync(next, 1, 1)
  renameSync(next, file)
  assert.equal(await remembered(file), "six")
  rmSync(file)
  await assert.rejects(remembered(file), { code: "ENOENT" })
})
