/*
 * Checks how a style is chosen for a work and how the rotation's counter survives damage. The
 * first test works on a real counter file in a temporary folder, taking turns at once and one by
 * one. The second needs no counter: it calls the pure choices with fixed orders, jobs and
 * environments, so the results depend only on what is passed in.
 */
import assert from "node:assert/strict"
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import type { OutroRenderOptions } from "../../../contracts/film/outro-render.ts"
import {
  assignOutroStyle,
  hashedOutroStyle,
  jobOutroStyle,
  nextRotatedOutroStyle,
  outroRenderOptions,
  outroRotationOrder,
  withJobOutroStyle,
} from "./outro-style.ts"

test("works take turns, also when they are created at the same moment", async t => {
  const folder = await mkdtemp(join(tmpdir(), "outro-style-"))
  t.after(() => rm(folder, { recursive: true, force: true }))
  const file = join(folder, "data", "outro-rotation.json")
  const counter = async () => JSON.parse(await readFile(file, "utf8"))
  const styles = await Promise.all([1, 2, 3, 4].map(() => assignOutroStyle({ outroStyle: "rotate" }, { file })))
  assert.deepEqual(styles.sort(), ["lamp", "line", "still", "still"])
  // A fixed style takes no turn, so the count below is still 4. The fourth turn was number 3, and
  // 3 % 3 leads back to the first style.
  assert.equal(await assignOutroStyle({ outroStyle: "lamp" }, { file }), "lamp")
  const { count, last } = await counter()
  assert.deepEqual([count, last], [4, "still"])

  for (const damaged of ["{", "null", '{"count":-1}', '{"count":2.5}', '{"count":"3"}']) {
    await writeFile(file, damaged)
    assert.equal(await nextRotatedOutroStyle({ file }), "still", damaged)
    // Each damaged text counts as 0 turns, so the first style comes again and a sound counter of 1
    // replaces it.
    assert.equal((await counter()).count, 1)
  }
})

test("every process finds the same style and language for a work", () => {
  const order = ["still", "lamp", "line"] as const
  assert.deepEqual(
    ["abc", "w1", "a"].map(id => hashedOutroStyle(id, order)),
    order,
  )
  // "other" is no known style and drops out; "line" then moves to the front and the rest follow in
  // their listed order.
  const styles = { still: {}, lamp: {}, other: {}, line: {} }
  assert.deepEqual(outroRotationOrder({ madeWith: { style: "line", styles } }), ["line", "still", "lamp"])
  assert.deepEqual(outroRotationOrder({ madeWith: { style: "none", styles } }), order)

  const job = { id: "abc", outroStyleAssigned: "line" }
  assert.deepEqual(
    [jobOutroStyle(job, { outroStyle: "lamp" }), jobOutroStyle(job, { outroStyle: "rotate" })],
    ["lamp", "line"],
  )
  const render = { style: "lamp", madeWith: true }
  const stored: OutroRenderOptions = { locale: "en" }
  assert.equal(withJobOutroStyle(render, job, { PXN_OUTRO_STYLE: "still" }), render)
  assert.deepEqual(withJobOutroStyle(stored, job, { PXN_OUTRO_STYLE: " STILL " }), {
    locale: "en",
    style: "still",
  })
  // "rotate" is no style, so the override is ignored and the job's record decides.
  assert.deepEqual(withJobOutroStyle(undefined, job, { PXN_OUTRO_STYLE: "rotate" }), { style: "line" })

  const locale = (given: object) => outroRenderOptions(given)
  assert.deepEqual(locale({ language: "neutral", sampleLanguage: "ZH_tw" }), { locale: "zh" })
  assert.deepEqual(locale({ language: "zhx", style: "lamp" }), { locale: "en", style: "lamp" })
  for (const [title, expected] of Object.entries({
    "12!": "zh",
    "Tides 潮汐": "zh",
    きょうのし潮汐: "en",
    Tides: "en",
  })) {
    assert.deepEqual(locale({ board: { title } }), { locale: expected }, title)
  }
})
