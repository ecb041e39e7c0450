/*
 * Runs the recording, listing, resolving, counting and exporting of gaps against real files. A
 * workspace is opened before each test and left after it, so each starts with no gaps of its own.
 * The tests look at the folder as well as at the answers, because a refused call must also leave
 * nothing behind.
 */
import assert from "node:assert/strict"
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, symlinkSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { afterEach, beforeEach, test } from "node:test"
import { dataDir } from "../../base/disk/paths.ts"
import { openTestWorkspace } from "../../production/work.fixture.ts"
import { exportGaps, listGaps, recordGap, resolveGap, summarizeGaps } from "./gaps.ts"

let leave: () => void
beforeEach(() => {
  leave = openTestWorkspace()
})
afterEach(() => leave())

const gap = (need: string, name = "水波", kind = "component") => ({
  need,
  context: { genre: "explainer", ratio: "16:9" },
  tried: [{ componentId: "scene.code", why: "太慢" }],
  missing: { kind, name, description: "A/B test at 16:9" },
  reporter: "agent",
})

test("a record that could name a person or a place is refused, and nothing is written", async () => {
  const paths = ["see /Users/li/a.png", "C:\\film", "~/film", "https://example.org", "图：/srv/a", "\\\\server"]
  for (const need of paths) await assert.rejects(recordGap(gap(need)), { message: "缺口不能包含绝对路径" }, need)
  await assert.rejects(recordGap(gap("a\r\nb\rc\u2028d")), { message: "缺口摘要不能超过三行" })
  // The 101 waves are 202 UTF-16 units and so exceed 200, though they are 101 characters. The last
  // input fails on its extra key.
  for (const input of [gap("长".repeat(201)), gap("🌊".repeat(101)), { ...gap("a"), path: "b" }]) {
    await assert.rejects(recordGap(input), { code: "GAP_INVALID" })
  }
  assert.equal(existsSync(join(dataDir(), "gaps")), false)
})

test("gaps are recorded for their owner alone, filtered, counted and resolved", async () => {
  // Both needs sit exactly on a limit: three lines here, 200 characters in the next.
  const first = await recordGap(gap("a\r\nb\nc"))
  await recordGap(gap("长".repeat(200), "镜头", "layout"))
  assert.equal(statSync(join(dataDir(), "gaps", `${first.id}.json`)).mode & 0o777, 0o600)
  await resolveGap(first.id, { status: "planned", note: "下个版本" })
  // No note is given this time, so the one from the step before has to survive.
  assert.equal((await resolveGap(first.id, { status: "done" })).note, "下个版本")
  await assert.rejects(resolveGap(first.id, { status: "open" }), { message: "缺口处理状态无效" })

  const counts = [
    { status: "done" },
    { kind: "layout" },
    { since: first.createdAt.slice(0, 10) },
    { since: "2999-01-01" },
  ]
  // The first gap is done and the second is a layout gap. Both were made on or after midnight UTC
  // of the first one's day, and none after 2999.
  assert.deepEqual(await Promise.all(counts.map(async filter => (await listGaps(filter)).length)), [1, 1, 2, 0])
  await assert.rejects(listGaps({ since: "May 5" }), { message: "缺口筛选条件无效" })
  const { total, byKind } = await summarizeGaps()
  assert.deepEqual([total, byKind.layout, byKind.asset, readdirSync(join(dataDir(), "gaps")).length], [2, 1, 0, 2])
})

test("an older record is passed over; a foreign file or a linked folder fails the listing", async () => {
  const { id, ...record } = await recordGap(gap("a"))
  const file = (name: string) => join(dataDir(), "gaps", name)
  // A `missing` with a level marks the older form. The listing passes over it, so resolving it
  // finds nothing.
  writeFileSync(file(`${id}.json`), JSON.stringify({ id, ...record, missing: { level: "L1" } }))
  writeFileSync(file("notes.txt"), "")
  await assert.rejects(resolveGap(id, { status: "done" }), { code: "GAP_NOT_FOUND" })
  // The name alone fails, before the content is read. notes.txt did no harm because it does not
  // end in .json.
  writeFileSync(file("stray.json"), "{}")
  await assert.rejects(listGaps(), { message: "缺口编号无效" })

  const real = join(dataDir(), "gaps")
  // dataDir() follows this variable from here on, which is why `real` is worked out first.
  process.env.PXN_DATA = join(dataDir(), "other")
  mkdirSync(dataDir())
  symlinkSync(real, join(dataDir(), "gaps"))
  await assert.rejects(recordGap(gap("a")), { message: "缺口目录不能是符号链接" })
})

test("an export is two new files or none", async () => {
  await recordGap(gap("one\ntwo", "a|b"))
  const name = join(dataDir(), "out", "gaps")
  const { markdownFile } = await exportGaps(name)
  assert.match(readFileSync(markdownFile, "utf8"), /- a\\\|b: 1\n[\s\S]* · one two\n$/)
  await assert.rejects(exportGaps(name), { code: "GAP_STORAGE_FAILED" })
  // With the Markdown name taken, the JSON file is written first and must be removed again. The
  // final listing shows that it is gone and that "mine" stayed.
  writeFileSync(`${name}-2.md`, "mine")
  await assert.rejects(exportGaps(`${name}-2.JSON`), { code: "GAP_STORAGE_FAILED" })
  assert.deepEqual(readdirSync(join(dataDir(), "out")).sort(), ["gaps-2.md", "gaps.json", "gaps.md"])
})
