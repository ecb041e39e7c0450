/*
 * Runs the evidence functions on one small source, without any files. The first test checks places
 * and escaping in the table, the second when a recorded repair counts and when it is refused.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { buildEvidence, evidenceMarkdown, recordClosestMatchRepair } from "./source-evidence.ts"

const source = "潮水 一天涨落两次。\n\n是月亮 A|B 拉着它走。\n潮水退去。"
const scene = (id: string, sourceQuote?: string, fields: object = {}) => ({ id, sourceQuote, ...fields })

test("every quote is shown where it stands in the source", () => {
  const scenes = [
    scene("a", "月亮 A|B", { narration: "一\n二|<三>&" }),
    scene("b", "潮水一天"),
    scene("c"),
    scene("d", "潮水"),
  ]
  // The introduction takes six lines, the last two being the table's head.
  const rows = evidenceMarkdown(buildEvidence({ scenes }, source)).split("\n").slice(6)
  assert.deepEqual(rows, [
    "| a | 一<br>二&#124;&lt;三&gt;&amp; | 月亮 A&#124;B | 第 2 段 [13, 19) | exact |",
    "| b |  | 潮水一天 | 第 1 段 [0, 5) | normalized-whitespace |",
    "| c |  |  | 未命中原文 | missing |",
    "| d |  | 潮水 | 第 1 段 [0, 2) | exact |",
    "",
  ])
})

test("an accepted repair stays on record for as long as it is true", () => {
  const repaired = recordClosestMatchRepair(scene("a", "月球拉着它"), source, "拉着它走")
  const lines = (one: typeof repaired, text = source) => evidenceMarkdown(buildEvidence({ scenes: [one] }, text))
  assert.match(lines(repaired), /closest-match（自动修复） \|\n\n- a 自动修复前：月球拉着它\n$/)
  // A repair lapses when the quote moves to another place, when the old quote returns, or when the
  // source comes to contain the old quote. Appending it at the end leaves the offsets of the
  // accepted text unchanged.
  for (const lapsed of [
    lines({ ...repaired, sourceQuote: "潮水退去" }),
    lines({ ...repaired, sourceQuote: "月球拉着它" }),
    lines(repaired, `${source}月球拉着它`),
  ]) {
    assert.doesNotMatch(lapsed, /自动修复/)
  }
  assert.throws(() => recordClosestMatchRepair(scene("a", "潮水一天"), source, "月亮"), /无需自动修复/)
  assert.throws(() => recordClosestMatchRepair(scene("a", " "), source, "月亮"), /无需自动修复/)
  // This piece matches only if the space is ignored, which is not enough for a repair.
  assert.throws(() => recordClosestMatchRepair(scene("a", "月球"), source, "月亮A|B"), /连续文字/)
})
