/*
 * Checks how pauses and the map of old to new sentence ids come through an edit of the narration.
 * Each case is a short tuple that `edit` expands into the stored board, the editor's rows, the
 * saved board and the compiled scenes, which agree unless the tuple says otherwise. The ids are
 * computed from the sentences, so a case can be read as text alone. Both tests use the same
 * expansion.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { sceneSentences } from "../../scenes/board/registry.ts"
import { reanchorSentencePauses, type SentenceEdit, sentenceIdMoves } from "./sentence-anchors.ts"

const ids = (narration: string) => sceneSentences(narration).map(({ id }) => id)
/**
 * Works because an id follows from the text of its sentence: the same sentence has the same id
 * inside a longer narration.
 */
const idOf = (sentence: string) => ids(sentence)[0]
const scenesOf = (...narrations: string[]) => ({
  scenes: narrations.map((narration, i) => ({ id: `s${i + 1}`, narration })),
})

/** Each scene: its narration before, the editor's texts for its sentences, and what was saved when that differs. */
type Edited = [before: string, texts: string[], saved?: string, shown?: string]

/**
 * With `shown` given, rows and compiled scenes carry the ids of that older narration while the
 * stored board has `before`. With `saved` left out, the texts are joined: "潮水退了。" and "月落。" are
 * saved as "潮水退了。月落。".
 */
function edit(...scenes: Edited[]): SentenceEdit {
  const rows = scenes.map(([before, texts, , shown = before], i) => [
    `s${i + 1}`,
    texts.map((text, position) => ({ id: ids(shown)[position], text })),
  ])
  return {
    originalBoard: scenesOf(...scenes.map(([before]) => before)),
    editedBoard: { sentences: Object.fromEntries(rows) },
    savedBoard: scenesOf(...scenes.map(([, texts, saved]) => saved ?? texts.join(""))),
    compiledScenes: scenes.map(([before, , , shown = before], i) => ({
      id: `s${i + 1}`,
      sentences: sceneSentences(shown),
    })),
  }
}

const SHARED = "有多句旁白共享同一个停顿编号但设置不同，已保留原停顿；请更新画面后重新确认，避免把停顿移到其他句。"

test("pauses follow the sentences that were edited, and stay where that cannot be proved", () => {
  const pause = (sentence: string, seconds = 1.5) => ({ [idOf(sentence)]: seconds })
  // A pause stands after its sentence, so when one becomes two it goes to the last of them. Where
  // two pauses of 1 and 2 seconds would meet on "月落。", both stay, and `other`, which belongs to no
  // sentence, passes through untouched.
  const cases: [what: string, SentenceEdit, before: object, after: object, notices?: RegExp[]][] = [
    ["nothing changed", edit(["潮水涨了。", ["潮水涨了。"]]), pause("潮水涨了。"), pause("潮水涨了。")],
    ["a word changed", edit(["潮水涨了。月落。", ["潮水退了。", "月落。"]]), pause("潮水涨了。"), pause("潮水退了。")],
    ["split in two", edit(["潮水涨了又退了。", ["潮水涨了。又退了。"]]), pause("潮水涨了又退了。"), pause("又退了。")],
    [
      "emptied",
      edit(["潮水涨了。月落。", ["", "月落。"]]),
      pause("潮水涨了。"),
      pause("潮水涨了。"),
      [/^第 s1 幕的一句旁白已清空，/],
    ],
    [
      "saved otherwise than edited",
      edit(["潮水涨了。", ["潮水退了。"], "潮水退去。"]),
      pause("潮水涨了。"),
      pause("潮水涨了。"),
      [/^第 s1 幕的句间停顿定位无法核对，/],
    ],
    [
      "the editor still showed the last compile",
      edit(["潮水退了。", ["潮水停了。"], undefined, "潮水涨了。"]),
      pause("潮水涨了。"),
      pause("潮水停了。"),
    ],
    [
      "a pause of the stored narration that the editor did not show",
      edit(["潮水退了。", ["潮水停了。"], undefined, "潮水涨了。"]),
      pause("潮水退了。"),
      pause("潮水退了。"),
      [/^第 s1 幕的已保存停顿无法与旧播放页句子编号核对，/],
    ],
    [
      "two pauses meet on one sentence",
      edit(["潮水涨了。", ["月落。"]], ["月落。", ["月落。"]]),
      { ...pause("潮水涨了。", 1), ...pause("月落。", 2), other: 3 },
      { ...pause("潮水涨了。", 1), ...pause("月落。", 2), other: 3 },
      [new RegExp(`^${SHARED}$`)],
    ],
    [
      "one of two equal sentences changed",
      edit(["月落。", ["月升。"]], ["月落。", ["月落。"]]),
      pause("月落。"),
      { ...pause("月升。"), ...pause("月落。") },
    ],
  ]
  for (const [what, change, before, after, patterns = []] of cases) {
    const given = structuredClone(before) as Record<string, number>
    const { sentencePauses, notices } = reanchorSentencePauses({ ...change, sentencePauses: given })
    assert.deepEqual(sentencePauses, after, what)
    assert.deepEqual(given, before, `${what}: the given pauses stay as they are`)
    // A case without patterns expects silence, so a needless notice fails it too.
    assert.equal(notices.length, patterns.length, `${what}: ${notices}`)
    for (const [i, pattern] of patterns.entries()) assert.match(notices[i], pattern, what)
  }
})

test("moves name everything that a sentence became", () => {
  const moves = sentenceIdMoves(
    edit(
      ["潮水涨了又退了。月落。", ["潮水涨了。又退了。", ""]],
      ["日出。", ["日落。"], "日落了。"],
      ["风起。雨停。", ["风停。", "雨停。"]],
      ["风起。", ["风起。"]],
    ),
  )
  // "日出。" is missing because the saved text differs from the edited one. "风起。" is missing because
  // two scenes share it and just one changed it. An emptied sentence keeps an entry with an empty
  // list.
  assert.deepEqual(Object.fromEntries(moves), {
    [idOf("潮水涨了又退了。")]: [idOf("潮水涨了。"), idOf("又退了。")],
    [idOf("月落。")]: [],
    [idOf("雨停。")]: [idOf("雨停。")],
  })
})
