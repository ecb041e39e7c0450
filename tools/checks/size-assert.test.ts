/*
 * Builds a small tree with its own budget file in a temporary folder and measures it twice, first
 * exactly at the ceiling and then one byte above it.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { test } from "node:test"
import { checkSizeBudget } from "./size-assert.ts"

test("a folder may reach its ceiling and no more; caches and links weigh nothing", async t => {
  const root = mkdtempSync(join(tmpdir(), "size-"))
  t.after(() => rmSync(root, { recursive: true }))
  const write = (path: string, text = "12345") => {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), text)
  }
  write("config/size-budget.json", JSON.stringify({ directories: { a: { ceiling: 10, target: 4 } } }))
  // Only one and deep/two count, five bytes each: together the 10 that equal the ceiling and pass
  // the target of 4 by 6.
  for (const path of ["one", "deep/two", "deep/__pycache__/x", ".DS_Store", "y.pyc"]) write(`a/${path}`)
  // If the link were followed, the budget file's bytes would be added and the sum would no longer
  // be 10.
  symlinkSync(join(root, "config"), join(root, "a/link"))
  const row = { name: "a", bytes: 10, ceiling: 10, target: 4, ok: true, overTarget: 6 }
  assert.deepEqual(await checkSizeBudget(root), { ok: true, rows: [row] })
  write("a/more", "1")
  assert.equal((await checkSizeBudget(root)).ok, false)
})
