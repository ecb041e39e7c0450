/*
 * Checks how effect cues become times, how silences are chosen, and what the rendered track sounds
 * like. The first and last test share one scene of 8 seconds, in which one sentence has word times
 * and the other does not. Cues pass through `resolve`, and the last test hands its result to the
 * renderer, writes real WAV files and measures their peaks. The silence test works on narration
 * windows alone.
 */
import assert from "node:assert/strict"
import { mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import type { TimelineScene } from "../../contracts/film/timeline-index.ts"
import { heardFilm, peakOf, readSound } from "../narration/sound.fixture.ts"
import { autoSilences, renderSfxTrack, resolveSfxEvents, type SfxCue } from "./sound-effects.ts"

const words = [
  { text: "月亮，", start: 4 },
  { text: "拉着", start: 4.6 },
  { text: "海水", start: 5.2 },
]
const sentences = [
  { text: "The tide comes in.", start: 1, end: 2.4 },
  { text: "月亮，拉着海水", start: 4, end: 6, words },
]
const scenes = [{ id: "tide", start: 0, end: 8, sentences }] as TimelineScene[]
const resolve = (...cues: SfxCue[]) => {
  const plan = { cues: cues.map(cue => ({ sceneId: "tide", ...cue })), signatureScenes: [] }
  return resolveSfxEvents(plan, heardFilm([]), { windows: [], contentEnd: 8 }, { scenes })
}

test("a cue falls on its anchor, or is skipped with the reason", () => {
  // An effect's peak lands on the anchor: the rise is 1.4 seconds long and peaks at its end, so
  // the word at 4.6 gives 3.2 to 4.6. "comes" has no word time; 7 of the sentence's 14 letters
  // precede it, which fits an anchor at 1.7 and a whoosh from 1.28. The impact is cut off at the
  // scene's end.
  const cases: [SfxCue, [number, number] | string][] = [
    [{ kind: "tick", offset: -0.2 }, [0, 0.09]],
    [{ kind: "rise", at: "拉着 海水！" }, [3.2, 4.6]],
    [{ kind: "whoosh", at: "comes" }, [1.28, 1.98]],
    [{ kind: "impact", at: "end", offset: -0.5 }, [7.5, 8]],
    [{ kind: "ambience", at: "end" }, [0, 8]],
    [{ kind: "silence", at: "海水", seconds: 5 }, [4, 5.2]],
    [{ kind: "whoosh", offset: 0.3 }, "out-of-range"],
    [{ kind: "tick", at: "太阳" }, "anchor-not-found"],
    [{ kind: "tick", at: "……" }, "anchor-not-found"],
    [{ kind: "tick", sceneId: "sun" }, "unknown-scene"],
    [{ kind: "gong" }, "unknown-kind"],
  ]
  for (const [cue, expected] of cases) {
    const { events, silences, skipped } = resolve(cue)
    const spans = [...events.map(e => [e.start, e.end]), ...silences.map(s => [s.startSeconds, s.endSeconds])]
    // Spans and skip reasons share one list, so a cue that gave both, or two spans, would fail.
    assert.deepEqual([...spans, ...skipped.map(({ reason }) => reason)], [expected], JSON.stringify(cue))
  }
})

test("silences go into the pauses that suit them", () => {
  // The flat list is read in pairs, which leaves pauses at 2 to 4, 10 to 11, 15 to 15.5, 20 to
  // 20.45 and 57 to 59.
  const windows = [0, 2, 4, 10, 11, 15, 15.5, 20, 20.45, 57, 59, 60].flatMap((startSeconds, i, all) =>
    i % 2 ? [] : { startSeconds, endSeconds: all[i + 1] },
  )
  const starts = (prefer: number[], busy: { start: number; end: number }[] = []) =>
    autoSilences(windows, 60, prefer, [], 2, busy).map(({ startSeconds }) => startSeconds)
  assert.deepEqual(starts([]), [10.05])
  assert.deepEqual(starts([15.5]), [15.05])
  // A busy stretch until 10.3 moves the silence later within its pause; one until 10.6 leaves too
  // little room, and the next pause is taken.
  assert.deepEqual(starts([], [{ start: 9, end: 10.3 }]), [10.35])
  assert.deepEqual(starts([], [{ start: 9, end: 10.6 }]), [15.05])
})

test("the track has every effect at its place, none in a silence, and is the same every time", async () => {
  const folder = mkdtempSync(join(tmpdir(), "sorvane-effects-"))
  const shaped = ["whoosh", "tick", "rise", "impact"].map((kind, i) => ({ kind, offset: [1, 2, 4, 5][i] }))
  const effects = resolve(...shaped, { kind: "ambience" }, { kind: "silence", offset: 7.5 })
  const files = ["a.wav", "b.wav"].map(name => join(folder, name))
  // The length is no multiple of the block size, so the short last block, 7169 frames, is tested
  // as well.
  for (const output of files) await renderSfxTrack(effects, { samples: 384_001, windows: [], output })
  const [track, bytes] = [readSound(files[0]), files.map(file => readFileSync(file))]
  // The folder goes before the assertions, so a failed one leaves no files behind.
  rmSync(folder, { recursive: true })
  assert.ok(bytes[0].equals(bytes[1]))
  assert.equal(track.length, 384_001)
  // Between 2.2 and 2.6 the tick is over and the rise has not begun, so the ambience is heard
  // alone and can serve as the measure for the others.
  const ambience = peakOf(track, 2.2, 2.6)
  assert.ok(ambience > 0.01)
  for (const second of [1, 2, 3.95, 5.02]) assert.ok(peakOf(track, second - 0.05, second + 0.05) > 1.5 * ambience)
  // The impact has ended by 6.2, so it is the ambience that the silence must bring to exactly
  // zero.
  assert.equal(peakOf(track, 6.7, 7.5), 0)
})
