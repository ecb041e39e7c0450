/*
 * Runs the migration of job records on real files, in a new workspace for each test. The helpers
 * write and read `job.json` directly, and the log is collected in `lines` instead of being
 * printed. The tests follow a run from the dry report to the written records and their backups,
 * then check how far a run gets when a record or a backup stands in its way.
 */
import assert from "node:assert/strict"
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, test } from "node:test"
import { migrateJobs } from "./migrate-jobs.ts"

let root = ""
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "sorvane-migrate-"))
  process.env.PXN_WORKSPACE = root
})
afterEach(() => rmSync(root, { recursive: true }))

const file = (id: string, name = "job.json") => join(root, "jobs", id, name)
/**
 * The record's own `id` wins over the folder's name, which is how a misplaced record is made.
 */
function write(id: string, record: object) {
  mkdirSync(join(root, "jobs", id), { recursive: true })
  writeFileSync(file(id), JSON.stringify({ id, ...record }))
}
const read = (id: string) => JSON.parse(readFileSync(file(id), "utf8"))
/**
 * Shared by all tests, so whoever compares lines has to empty it first.
 */
const lines: string[] = []
const log = (line: string) => lines.push(line)

test("records of the first format become portable, once", async () => {
  // There is no jobs folder yet, which counts as an empty workspace.
  assert.equal((await migrateJobs({ log })).total, 0)
  write("b", { inputFile: file("b", "source.pdf"), title: "片" })
  write("a", { inputFile: file("a", "source.md"), schemaVersion: 1 })
  write("c", { inputFile: "c/source.txt", schemaVersion: 2 })
  // A folder without `job.json` enters no count: the total stays 3.
  mkdirSync(join(root, "jobs", "films"))
  lines.length = 0
  const counts = { total: 3, toMigrate: 2, skipped: 1 }
  assert.deepEqual(await migrateJobs({ log }), { dryRun: true, ...counts, migrated: 0 })
  // "b" was written first, yet "a" is reported first, because the folders are sorted by name.
  assert.deepEqual(lines.slice(0, 2), [
    `[dry-run] a: ${JSON.stringify(file("a", "source.md"))} -> "a/source.md"`,
    `[dry-run] b: ${JSON.stringify(file("b", "source.pdf"))} -> "b/source.pdf"`,
  ])
  assert.equal(lines[2], 'Summary: {"dryRun":true,"total":3,"toMigrate":2,"skipped":1,"migrated":0}')
  assert.ok(!existsSync(file("a", "job.v1.json")))

  assert.equal((await migrateJobs({ dryRun: false, log })).migrated, 2)
  assert.deepEqual(read("b"), { id: "b", inputFile: "b/source.pdf", title: "片", schemaVersion: 2 })
  // The backup keeps the absolute path that the record had before.
  assert.equal(JSON.parse(readFileSync(file("b", "job.v1.json"), "utf8")).inputFile, file("b", "source.pdf"))
  // All three are in the second format now, so a repeated run changes nothing and does not meet
  // its own backups.
  assert.equal((await migrateJobs({ dryRun: false, log })).skipped, 3)
})

test("one unsound record stops the run before anything is written", async () => {
  write("a", { inputFile: file("a", "source.md") })
  // Besides a wrong folder, a relative path, an unknown version and a foreign id, the last case
  // shows that records of the second format are checked too.
  const cases: [record: object, message: RegExp][] = [
    [{ inputFile: file("a", "source.md") }, /必须位于当前任务目录内/],
    [{ inputFile: "source.md" }, /旧版任务需要绝对原始文档路径/],
    [{ inputFile: file("b", "source.md"), schemaVersion: 3 }, /不支持的任务版本：3/],
    [{ id: "x", inputFile: file("b", "source.md") }, /^任务编号与目录不符：b$/],
    [{ inputFile: "a/source.md", schemaVersion: 2 }, /必须位于当前任务目录内/],
  ]
  for (const [record, message] of cases) {
    write("b", record)
    await assert.rejects(migrateJobs({ dryRun: false, log }), { message })
    // "a" is sound and comes first, so a backup of it would show that writing began before "b" was
    // checked.
    assert.ok(!existsSync(file("a", "job.v1.json")))
  }
})

test("an existing backup is never replaced", async () => {
  for (const id of ["a", "b", "c"]) write(id, { inputFile: file(id, "source.md") })
  writeFileSync(file("b", "job.v1.json"), "earlier")
  await assert.rejects(migrateJobs({ dryRun: false, log }), { code: "EEXIST" })
  // "a" was finished before the run met the backup of "b"; "b" keeps its old record and "c" is not
  // reached.
  assert.deepEqual(
    ["a", "b", "c"].map(id => read(id).schemaVersion),
    [2, undefined, undefined],
  )
  assert.equal(readFileSync(file("b", "job.v1.json"), "utf8"), "earlier")
})
