import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput } from "@quenlomir/scene"
import { provide } from "../kit.fixture.ts"
import { arcPath, fmt, items, nums, percents } from "./kit.tsx"

test("whole percentages add up to 100", () => {
  // Rounded down these give 41, 22, 19, 9 and 6, which is 97; the three largest losses (.94, .68,
  // .58) each get 1 back.
  assert.deepEqual(percents([13, 7, 6, 3, 2]), [42, 23, 19, 10, 6])
  assert.deepEqual(percents([1, 1, 1]), [34, 33, 33])
  assert.deepEqual(percents([0, 0]), [0, 0])
})

test("params as people write them", t => {
  // This has to come before `items`, which takes its field keys from `meta`.
  provide(t, "meta", { params: { books: { item: [{ key: "title" }, { key: "tag" }] }, counts: {} } })
  const props = {
    params: { books: ["甲|小说|多", "乙", { title: "丙" }], counts: [2, "3", "x", -1] },
  } as unknown as SceneInput
  assert.deepEqual(items(props, "books"), [{ title: "甲", tag: "小说" }, { title: "乙", tag: "" }, { title: "丙" }])
  assert.deepEqual(nums(props, "counts"), [2, 3, 0, 0])
  assert.equal(fmt("{a}加{b}，{c}", { a: "历史", b: 0 }), "历史加0，")
})

test("an arc runs clockwise from 12 o'clock, and an empty one is not drawn", () => {
  assert.equal(arcPath(0, 0, 1, 2, 0, 90), "M0.00 -2.00A2 2 0 0 1 2.00 -0.00L1.00 -0.00A1 1 0 0 0 0.00 -1.00Z")
  assert.equal(arcPath(0, 0, 1, 2, 5, 5.01), "")
})
