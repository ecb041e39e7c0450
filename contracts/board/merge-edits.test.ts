/*
 * Checks a merge in which two edited versions, mine and theirs, share one base. The rows of the
 * first test hold edits that do not collide, so the conflict list must come back empty. The next
 * two tests make the sides collide, then pass the reported conflicts to withSide or withChoices
 * and expect one side's value back whole. The last covers where merging field by field stops and
 * what counts as equal.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { isSameValue, mergeEdits, ORDER, withChoices, withSide } from "./merge-edits.ts"

/**
 * The narration is taken from the title once, when the scene is made. `{ ...a, title: "Sun" }`
 * still says "Moon.", so such an edit differs from its base in one field.
 */
const scene = (id: string, title: string, more = {}) => ({ id, title, narration: `${title}.`, ...more })
const board = (...scenes: object[]) => ({ title: "Tides", scenes })
const [a, b, c] = [scene("a", "Moon"), scene("b", "Sea"), scene("c", "Shore")]

test("what only one side changed is kept from both", () => {
  const code = (params: object) => ({ component: { id: "scene.code", params } })
  // A row reads name, base, mine, theirs, expected. In the row with moved scenes mine is b, a and
  // theirs is a, c, b: mine's order leads, and c goes behind a, which it followed in theirs,
  // giving b, a, c.
  const cases: [string, object, object, object, object][] = [
    [
      "scenes",
      board(a, b),
      board({ ...a, title: "Sun" }, b),
      board(a, { ...b, title: "Ocean" }),
      board({ ...a, title: "Sun" }, { ...b, title: "Ocean" }),
    ],
    [
      "fields of one scene",
      board(a),
      board({ ...a, title: "Sun" }),
      board({ ...a, hold: 2 }),
      board({ ...a, title: "Sun", hold: 2 }),
    ],
    [
      "params",
      code({ speed: 1, size: 1 }),
      code({ speed: 2, size: 1 }),
      code({ speed: 1, size: 3 }),
      code({ speed: 2, size: 3 }),
    ],
    ["an added and a removed scene", board(a, b), board(a, c, b), board(a), board(a, c)],
    ["an added scene among moved ones", board(a, b), board(b, a), board(a, c, b), board(b, a, c)],
    ["a removed and an added field", { pauses: { s1: 1 } }, {}, { pauses: { s1: 1 }, voice: "x" }, { voice: "x" }],
    [
      "equal changes",
      board(a),
      board({ ...a, title: "Sun" }),
      board({ ...a, title: "Sun" }),
      board({ ...a, title: "Sun" }),
    ],
  ]
  for (const [name, base, mine, theirs, expected] of cases) {
    assert.deepEqual(mergeEdits(base, mine, theirs), { value: expected, conflicts: [] }, name)
  }
})

test("what both changed is named, mine stands, and theirs can be chosen", () => {
  const mine = board({ ...a, title: "Sun" }, b)
  const theirs = board({ ...a, title: "Star", hold: 1 }, b)
  const { value, conflicts } = mergeEdits(board(a, b), mine, theirs)
  assert.deepEqual(value, board({ ...a, title: "Sun", hold: 1 }, b))
  // The path names the scene by its id, not its position. `hold` is absent here because one side
  // alone added it.
  assert.deepEqual(conflicts, [{ path: ["scenes", "a", "title"], base: "Moon", mine: "Sun", theirs: "Star" }])
  assert.deepEqual(withSide(value, conflicts, "theirs"), theirs)
})

test("a scene that one side removed and the other changed, or that both moved, is as was chosen", () => {
  const changed = board(a, { ...b, title: "Ocean" })
  const cases: [object, object, object, string][] = [
    [board(a), changed, changed, "b"],
    [changed, board(a), changed, "b"],
    [board(b, a, c), board(a, c, b), board(b, a, c), ORDER],
  ]
  for (const [mine, theirs, until, at] of cases) {
    // Two scenes have just one other order, so c joins the base where both sides must move scenes
    // differently.
    const merged = mergeEdits(board(a, b, ...(at === ORDER ? [c] : [])), mine, theirs)
    assert.deepEqual(merged.value, until)
    const [{ path, theirs: seen }] = merged.conflicts
    assert.deepEqual([path, merged.conflicts.length], [["scenes", at], 1])
    // A choice repeats the value of theirs that was seen; with another value it would match no
    // conflict and leave this one open.
    assert.deepEqual(withChoices(merged, [{ path, theirs: seen, take: "mine" }]), { value: mine, conflicts: [] })
    assert.deepEqual(withChoices(merged, [{ path, theirs: seen, take: "theirs" }]), { value: theirs, conflicts: [] })
  }
})

test("another component is another thing, and plain lists are one value", () => {
  const drawn = (id: string, params: object) => ({ component: { id, params } })
  const other = mergeEdits(drawn("one", { x: 1 }), drawn("two", { y: 1 }), drawn("one", { x: 2 }))
  assert.deepEqual([other.value, other.conflicts[0].path], [drawn("two", { y: 1 }), ["component"]])
  const fade = (kind: string, duration: number) => ({ transition: { kind, duration } })
  const cut = mergeEdits(fade("crossfade", 1), fade("cut", 0), fade("crossfade", 2))
  // The path tells the two behaviours apart: merged field by field, the value would be the same,
  // but the conflict would stand at the duration.
  assert.deepEqual([cut.value, cut.conflicts[0].path], [fade("cut", 0), ["transition"]])
  const lists = mergeEdits({ bullets: ["a", "b"] }, { bullets: ["a", "c"] }, { bullets: ["b"] })
  assert.deepEqual([lists.value, lists.conflicts.length], [{ bullets: ["a", "c"] }, 1])
  assert.ok(isSameValue({ a: 1, b: [{ c: 2 }] }, { b: [{ c: 2, d: undefined }], a: 1 }))
})
