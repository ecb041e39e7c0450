/*
 * Runs the migration on real files in a throwaway folder that holds both the repository and the
 * development root. Each test of `migrateDevData` writes a small tree, calls `migrate` with its
 * own options on top, and checks the disk as well as the answer. `base` is new for each test,
 * while `lines` lives on across them and has to be emptied before its content is checked.
 */
import assert from "node:assert/strict"
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, test } from "node:test"
import { migrateDevData, runDevDataMigration } from "./dev-data-migrate.ts"

let base = ""
beforeEach(() => {
  // The temporary folder may itself sit behind a link, so its real path is taken at once and the
  // paths built here match the canonical ones in the migration's messages.
  base = realpathSync(mkdtempSync(join(tmpdir(), "sorvane-devdata-")))
  mkdirSync(join(base, "repo"))
})
afterEach(() => rmSync(base, { recursive: true }))

const at = (path: string) => join(base, path)
/**
 * By default a file holds its own relative path as text, so its content still tells after the move
 * where it came from.
 */
function write(path: string, text = path) {
  mkdirSync(dirname(at(path)), { recursive: true })
  writeFileSync(at(path), text)
}
const lines: string[] = []
const migrate = (options: object) =>
  migrateDevData({ root: at("repo"), target: at("dev"), log: line => lines.push(line), ...options })

test("works and machine data move, build outputs stay", async () => {
  write("repo/jobs/a/job.json", "{")
  write("repo/public/jobs/a/still.png")
  write("repo/.cache/settings.json")
  write("repo/.cache/toolchain/x")
  write("dev/workspace/jobs/b/job.json")
  // The inode number stays the same only if the file is linked to its new place; a copy would get
  // another.
  const { ino } = statSync(at("repo/jobs/a/job.json"))
  lines.length = 0
  const rehearsal = await migrate({ dryRun: true, yes: true })
  // The three are job.json, still.png and settings.json. `toolchain` is not on the list of
  // entries, and work b already lies at the destination.
  assert.deepEqual([rehearsal.files, rehearsal.moved, rehearsal.entries.length], [3, 0, 3])
  assert.equal(lines.filter(line => line.startsWith("文件：")).length, 3)
  assert.equal(lines.at(-1), "预演完成，未创建或移动文件：3 项，3 个文件。")
  assert.ok(!existsSync(at("dev/data")))

  assert.equal((await migrate({ yes: true })).moved, 3)
  assert.equal(statSync(at("dev/workspace/jobs/a/job.json")).ino, ino)
  assert.equal(readFileSync(at("dev/workspace/public/jobs/a/still.png"), "utf8"), "repo/public/jobs/a/still.png")
  assert.ok(existsSync(at("dev/data/settings.json")) && existsSync(at("repo/.cache/toolchain/x")))
  assert.ok(existsSync(at("repo/jobs/a")) && !existsSync(at("repo/jobs/a/job.json")))
})

test("every reason not to move is found before the first file moves", async () => {
  // Without a `schemaVersion` the record counts as version 1, and its absolute `inputFile` lies
  // inside the old jobs folder.
  const oldWork = JSON.stringify({ id: "w", inputFile: at("repo/jobs/w/source.md") })
  const linkWorkspace = () => {
    mkdirSync(at("dev/else"), { recursive: true })
    symlinkSync(at("dev/else"), at("dev/workspace"))
  }
  // `prepare` runs after the two ordinary files are written, and `options` override `yes: true`.
  const cases: [prepare: () => void, message: RegExp, options?: object][] = [
    [() => {}, /^尚未确认迁移；请先用 --dry-run 查看，再加 --yes 执行。$/, { yes: false }],
    [() => {}, /^源仓库与目标目录不能相同或互相嵌套。$/, { target: at("repo/dev") }],
    [() => {}, /^源仓库目录不存在：/, { root: at("none") }],
    [() => write("plain"), /^不是目录：/, { target: at("plain/dev") }],
    [
      () => write("dev/data/settings.json", "repo/.cache/settings.json"),
      /^目标已存在同名文件或不兼容目录，尚未移动任何文件：/,
    ],
    [() => symlinkSync("/etc/hostname", at("repo/jobs/a/link")), /^拒绝迁移符号链接：.*link$/],
    [() => symlinkSync(at("repo"), at("dev")), /^拒绝符号链接目录：.*dev$/],
    [linkWorkspace, /^路径不是安全目录：.*workspace$/],
    [() => write("repo/jobs/w/job.json", oldWork), /jobs\/w\/job\.json.*PXN_WORKSPACE.*--dry-run/],
  ]
  for (const [prepare, message, options] of cases) {
    write("repo/jobs/a/job.json", "{}")
    write("repo/.cache/settings.json")
    prepare()
    await assert.rejects(migrate({ yes: true, ...options }), { message })
    assert.ok(existsSync(at("repo/jobs/a/job.json")))
    // The hooks run once per test, not per case, so the loop clears up itself. Where `dev` is a
    // link to `repo`, only the link goes.
    for (const name of ["dev", "repo", "plain"]) rmSync(at(name), { recursive: true, force: true })
  }
})

test("a file that changes after the check stops the run there", async () => {
  write("repo/jobs/a/1")
  write("repo/jobs/a/2")
  const log = (line: string) => {
    // The entry line is logged after the preflight and before the first move, so the change falls
    // exactly between them. File 1 still moves; file 2 has grown from 13 to 17 bytes and stops the
    // run.
    if (line.startsWith("迁移：")) write("repo/jobs/a/2", "changed meanwhile")
  }
  await assert.rejects(migrate({ yes: true, log }), { message: /^源文件在预检后变化，迁移已停止；.*2$/ })
  assert.deepEqual([existsSync(at("dev/workspace/jobs/a/1")), existsSync(at("repo/jobs/a/2"))], [true, true])
})

test("the command knows two flags", async () => {
  await assert.rejects(runDevDataMigration(["--force"]), { message: /--dry-run.*--yes/ })
  await assert.rejects(runDevDataMigration([]), { message: /尚未确认迁移/ })
})
