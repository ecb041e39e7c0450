/*
 * Checks the kit's notation and its MIDI output by example. One test writes short phrases into a
 * new part, compares the end beat and the stored keys and beats, and expects a throw for a bad
 * pitch, length or chord. The other carries a score and its part on to the bytes of the file.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { midiFile } from "./midi.ts"
import type { Part } from "./part.ts"
import { Score } from "./score.ts"

function blank() {
  const score = new Score({ title: "", mood: "calm", energy: "flat", tempo: 120, firstBeat: 0.1, seconds: 10 })
  return { score, part: score.part("piano") }
}

test("tunes, chords and rhythms become the notes that a musician would play", () => {
  // A length carries over to the next item: "Bb3" takes the .5 of "C4:.5" and fills 1.5 to 2, the
  // rest runs to 3, and the last chord ends at 3.5.
  const cases: [write: (part: Part) => number, end: number, notes: string][] = [
    [part => part.play(1, "C4:.5 Bb3 | -:1 F#4+A4:1/2"), 3.5, "60@1 58@1.5 66@3 69@3"],
    [part => part.chords(0, "Am:2 C", { from: "C4" }), 4, "60@0 64@0 69@0 60@2 64@2 67@2"],
    [part => part.bass(0, "G/B:2 D:1", { rhythm: "x__x" }), 3, "35@0 35@1.5 38@2"],
    [part => part.arpeggio(0, "C:2", { from: "C4", pattern: "0 - 4" }), 2, "60@0 76@1 60@1.5"],
  ]
  for (const [write, end, notes] of cases) {
    const { part } = blank()
    assert.equal(write(part), end)
    assert.equal(part.notes.map(({ key, at }) => `${key}@${at}`).join(" "), notes)
  }
  assert.throws(() => blank().part.play(0, "H4"), /no pitch/)
  assert.throws(() => blank().part.play(0, "C4:x"), /no length/)
  assert.throws(() => blank().part.chords(0, "Cmaj"), /no chord/)
})

test("a note that rings on is let go before its key is struck again, and none lies outside the track", () => {
  const { score, part } = blank()
  part.note(0, "C4", 8)
  part.note(1, "C4", 1, { legato: 1 })
  // On after 100 ms; off and on again 500 ms later; off after 500 more.
  const events = ["64903c50", "8374803c00", "00903c50", "8374803c00"]
  assert.ok(midiFile(score, part).toString("hex").includes(events.join("")))
  // Beat -1 falls at 0.1 - 60 / 120 = -0.4 s. The part accepts it; making the file is what throws.
  part.note(-1, "D4")
  assert.throws(() => midiFile(score, part), /-0\.40 s, outside the track/)
})
