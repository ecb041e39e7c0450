/*
 * Pins the ranking to exact points and reason texts, then checks its filter, tie order and input
 * errors. Each case names only the fields it is about.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { type MusicIntent, type MusicTrack, rankMusicCandidates } from "./music-ranking.ts"

/**
 * The filter demands vocal to be exactly false, so the helper sets it; the fields come last and
 * can override it, even with undefined.
 */
const track = (fields: Partial<MusicTrack>) => ({ id: "a", file: "", sha256: "", title: "", vocal: false, ...fields })

test("every criterion gives its points and its reason", () => {
  // In the first case poetry brings its own mood, energy and tempo: 60 + 20 + 0 + (12 − |64 − 88|
  // / 4) = 86. In the last, 5 × 30 / 60 gives 2.5.
  const cases: [MusicIntent, Partial<MusicTrack>, number, string][] = [
    [
      { genre: "poetry" },
      { uses: ["poetry"], mood: "calm", tempo: 88 },
      86,
      "适合诗词国风题材 情绪匹配沉稳 情绪曲线未完全匹配 节奏约88 BPM",
    ],
    [{ genre: "recipes" }, {}, 0, "未标记为当前题材"],
    [{ tempo: 136 }, { tempo: "fast" }, 12, "节奏约136 BPM（粗档估计）"],
    [{ tempo: 136 }, { tempo: "constructor" }, 0, "节奏未知"],
    [{ durationSeconds: 60 }, { durationSeconds: 75 }, 11, "原曲覆盖60秒"],
    [
      { durationSeconds: 60 },
      { durationSeconds: 45, loopFriendly: true, minLoopSeconds: 7.5 },
      6,
      "可按7.50秒乐句循环",
    ],
    [{ durationSeconds: 60 }, { durationSeconds: 30 }, 2.5, "原曲30秒，需延长"],
  ]
  for (const [intent, fields, score, reasons] of cases) {
    const [ranked] = rankMusicCandidates(intent, [track(fields)])
    assert.deepEqual([ranked.score, ranked.reasons.join(" ")], [score, reasons])
  }
})

test("sung and withdrawn tracks are never offered, ties go by id, and a wrong intent is refused", () => {
  // Ids compare as text, so "b-116" comes before "b-96".
  const tracks = [{ id: "b-96" }, { id: "b-116" }, { vocal: true }, { vocal: undefined }, { quality: "low" }].map(track)
  assert.deepEqual(
    rankMusicCandidates({}, tracks).map(({ track }) => track.id),
    ["b-116", "b-96"],
  )
  for (const intent of [null, { genre: null }, { mood: "sad" }, { tempo: 181 }, { durationSeconds: null }]) {
    assert.throws(() => rankMusicCandidates(intent as MusicIntent, tracks), TypeError)
  }
})
