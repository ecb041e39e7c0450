/*
 * Pins where narration is cut, since cached speech is keyed by the sentence text. The cases go
 * from ordinary sentences through over-long ones to the clause cutter and the language tests that
 * choose between the rules.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { isChineseOnly, narrationLocales, splitNarration, splitSafeClauses } from "./split.ts"

test("cuts a narration into the sentences that are voiced", () => {
  // A part needs at least one character before its mark, so the second mark of "？！" or "；；" is
  // dropped. A closing bracket with no part before it stays where it is.
  const cases: [string, string[]][] = [
    ["", []],
    [" \n ", []],
    ["春眠不觉晓", ["春眠不觉晓"]],
    ["早上好！今天下雨。", ["早上好！", "今天下雨。"]],
    ["真的吗？！是的；走吧", ["真的吗？", "是的；", "走吧"]],
    ["Das Problem ist gelöst. Danach geht es weiter.", ["Das Problem ist gelöst.", "Danach geht es weiter."]],
    ["他在U.S.工作。", ["他在U.S.工作。"]],
    ["他说：“走吧。”然后离开了。", ["他说：“走吧。”", "然后离开了。"]],
    [
      "Dr. Lee came at 3 p.m. yesterday. He left; she stayed.",
      ["Dr. Lee came at 3 p.m. yesterday.", "He left;", "she stayed."],
    ],
    ["He said “go.” Then he left.", ["He said “go.”", "Then he left."]],
    ["用 AI 写稿。再检查一遍；；导出。", ["用 AI 写稿。", "再检查一遍；", "导出。"]],
    ["）先说 AI。", ["）先说 AI。"]],
  ]
  for (const [text, parts] of cases) assert.deepEqual(splitNarration(text), parts, text)
})

test("cuts over-long sentences at clauses, then Chinese ones by size and others between words", () => {
  // The second comma is dropped, and 161 characters plus the full stop make 162: 80, 80 and 2.
  const chinese = splitNarration(`甲，，${"字".repeat(161)}。`)
  assert.deepEqual(
    chinese.map(part => part.length),
    [2, 80, 80, 2],
  )

  const clause = 'a state-of-the-art machine ("big" at -5 degrees) which reads “everything” and '
  const text = `At 3:15 it read 1,000 pages, ${clause.repeat(9)}stopped.`
  const parts = splitNarration(text)
  assert.equal(parts[0], "At 3:15 it read 1,000 pages,")
  assert.equal(parts.join(" "), text)
  for (const part of parts) {
    // ASCII counts half, so a part of weight 80 has at most 160 characters.
    assert.ok(part.length <= 160, part)
    assert.doesNotMatch(part, /[-(“]$|^[-)”]/)
  }
})

test("clauses join to the sentence that they were cut from", () => {
  // A comma or colon is kept whole only between two digits: "b:" before "1" is still cut.
  const clauses = ["a,", "b:", "1,000：", "see https://x.org/a,", "3:15"]
  assert.deepEqual(splitSafeClauses(clauses.join("")), clauses)
})

test("tells Chinese narration from all other", () => {
  // Kana is looked for before Han, so mixed Japanese is not taken for Chinese.
  const cases: [string, boolean, string][] = [
    ["二〇二四年，共 12 人。", true, "zh-CN"],
    ["用 AI 写稿", false, "zh-CN"],
    ["東京タワー", false, "ja"],
    ["2024", false, "en"],
  ]
  for (const [text, only, locale] of cases) {
    assert.deepEqual([isChineseOnly(text), narrationLocales(text)], [only, [locale]], text)
  }
})
