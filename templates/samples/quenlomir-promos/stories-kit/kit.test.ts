/*
 * Checks the joints of the film rather than its looks: where scenes meet, how given copy is
 * merged, and whether positions agree on both sides of a cut. `provide` sets up `CUT` or `COPY`
 * for the test that needs it, before the code that reads it is called. Many expected figures come
 * from seeded draws, so a changed seed, or one more draw in between, alters them.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { provide } from "../../kit.fixture.ts"
import chinese from "../stories/storyboard.json" with { type: "json" }
import english from "../stories-en/storyboard.json" with { type: "json" }
import { chapterAt, copyOf } from "./film.tsx"
import { closing, END, flightAt } from "./finale.tsx"
import { reedGeo, reeds } from "./reeds.tsx"
import { timeIn } from "./scene-grid.tsx"
import { heroPos, stateFor } from "./state.tsx"
import { flies } from "./swarm.tsx"
import { curl } from "./turn.tsx"

const player = { x: 250, y: 146, w: 900 }
/**
 * The two width functions return fixed numbers, so no text has to be measured. The last line ends
 * at 120 + 1248 = 1368 with its middle at 979; the flight below is expected to start 52 to the
 * right of that, at 1420.
 */
const ending = { player, x: 120, middles: [819, 899, 979], widths: () => [1680, 1680, 1248], nameWidth: () => 356 }
const CUT = { end: 80, late: 0, rate: 0.15, ending }

test("both cuts cover their film second by second, and only the music's chapter knows how loud it is", t => {
  provide(t, "CUT", CUT)
  for (const [{ scenes }, end] of [
    [english, 82],
    [chinese, 80],
  ] as const) {
    const starts = scenes.map(scene => scene.component.params.props.t0)
    const ends = scenes.map(({ duration }, i) => starts[i] + duration.seconds)
    // One comparison covers gaps, overlaps and the total: starts 0 and 14 with an end of 20 pass
    // only for durations of 14 and 6.
    assert.deepEqual([...starts, end], [0, ...ends])
    const waves = scenes.map(({ component }) => (component.params.props as { wave?: number[] }).wave)
    assert.deepEqual(waves.map(Boolean), [false, false, false, true, false])
    assert.deepEqual([waves[3]!.length, Math.min(...waves[3]!), Math.max(...waves[3]!)], [64, 0, 1])
  }
  // A chapter owns its first instant, so 14 is already the second. Times before the film and after
  // its end both give 5.
  assert.deepEqual([-1, 0, 13.99, 14, 44, 60, 80, 99].map(chapterAt), [5, 1, 1, 2, 4, 5, 5, 5])
})

test("a storyboard that says a part of the copy keeps the rest", t => {
  const own = {
    chapters: [],
    story: ["c"],
    styles: ["ink"],
    paragraph: [],
    notes: { ch1: ["a"] },
    brand: { name: "澄幕" },
  }
  provide(t, "COPY", own)
  // Covers input that isn't an object, null, and wrong types. Notes and brand merge by key and a
  // list is replaced whole; a note that is no list is dropped, while a number for the tagline
  // becomes text.
  const cases: [given: unknown, copy: object][] = [
    ["none", own],
    [{ notes: { ch3: ["new"] } }, { ...own, notes: { ch1: ["a"], ch3: ["new"] } }],
    [
      { story: [["two", "rows"]], styles: null },
      { ...own, story: [["two", "rows"]] },
    ],
    [
      { notes: { ch1: "no list" }, brand: { tagline: 7 } },
      { ...own, brand: { name: "澄幕", tagline: "7" } },
    ],
  ]
  for (const [given, copy] of cases) assert.deepEqual(copyOf(given), copy)
})

test("the bank and the swarm are always the same, and the reeds are grown when the first chapter ends", () => {
  const count = <T>(list: T[], is: (one: T) => unknown) => list.filter(is).length
  assert.deepEqual([reeds().length, count(reeds(), reed => reed.plume)], [50, 29])
  assert.deepEqual([flies().length, count(flies(), fly => fly.scatter)], [1500, 538])
  assert.ok(flies().every(({ wake, launch }) => launch - wake >= 0.5))
  assert.equal(
    count(reedGeo(8.8), reed => reed.plume.length),
    29,
  )
})

test("the picture goes on over every cut, and the firefly through the ending", t => {
  provide(t, "CUT", CUT)
  assert.deepEqual([timeIn(2, 20), timeIn(3, 28)], [20, 28])
  assert.deepEqual(heroPos(1, 14), heroPos(2, 14))
  assert.deepEqual(stateFor(3, 44).cam, stateFor(4, 44).cam)
  const copy = { brand: { name: "澄幕" } } as never
  const near = (a: readonly number[], b: readonly number[]) => Math.hypot(a[0] - b[0], a[1] - b[1]) < 0.01
  // The firefly rests at one spot from `fly1` to `mark0`, and by `mark1` has reached the point
  // that `closing` works out by itself.
  assert.ok(near(flightAt(END.fly1, copy), [1420, 979]))
  assert.ok(near(flightAt(END.mark0, copy), [1420, 979]))
  assert.ok(near(flightAt(END.mark1, copy), closing("澄幕").key))
  assert.ok(near(closing("澄幕").key, [851.37, 539.05]))
})

test("a turned page has left the picture, and its back with it", () => {
  assert.deepEqual(curl(1).A, [])
  assert.ok(curl(1).flap.every(([x]) => x <= 0))
  assert.equal(curl(0).u, 0)
})
