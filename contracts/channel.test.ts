/*
 * Runs each value through `editionCopy` for both editions and compares the results as JSON text.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { type Channel, editionCopy } from "./channel.ts"

test("leaves the texts of one edition, without suffixes and in their first order", () => {
  const cases: [unknown, unknown, unknown][] = [
    [
      { "a@mas": 2, z: 0, a: 1 },
      { a: 1, z: 0 },
      { a: 2, z: 0 },
    ],
    [{ a: 1, "a@mas": null }, { a: 1 }, { a: 1 }],
    [{ "b@mas": 3 }, {}, { b: 3 }],
    [[{ k: { "t@direct": "d", t: "x" } }], [{ k: { t: "d" } }], [{ k: { t: "x" } }]],
    [null, null, null],
  ]
  for (const [value, direct, mas] of cases) {
    // Unlike a deep comparison, the text also fixes the order of keys.
    assert.equal(JSON.stringify(editionCopy(value, "direct")), JSON.stringify(direct))
    assert.equal(JSON.stringify(editionCopy(value, "mas")), JSON.stringify(mas))
  }
  assert.throws(() => editionCopy("text", "site" as Channel), { name: "TypeError", message: "Invalid edition" })
})
