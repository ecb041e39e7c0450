/*
 * Renders generated tones with ffmpeg and measures the resulting files, so the numbers below check
 * the sound itself and not the filter strings. The first test covers level and looping of the bed
 * alone, the second the whole path from settings to the mixed timeline, and the last the installed
 * library and its ranking. The first two write to the same public folder, and within a test later
 * steps read what earlier ones wrote, so their order matters.
 */
import assert from "node:assert/strict"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { after, test } from "node:test"
import { sha256 } from "../base/disk/digest.ts"
import { publicDir } from "../base/disk/paths.ts"
import { decibels, heardFilm, peakOf, readSound, writeSound } from "../narration/sound.fixture.ts"
import { openTestWorkspace } from "../production/work.fixture.ts"
import {
  getMusicLibrary,
  recommendMusic,
  resolveMusicSelection,
  resolveOutroMusic,
} from "../workspace/settings/music-choice.ts"
import { GENRE_MUSIC_DEFAULTS } from "../workspace/settings/music-ranking.ts"
import { measureLoudness, renderBackgroundMusic } from "./music-bed.ts"
import { prepareProjectMusic } from "./project-music.ts"

// The workspace is opened while the file loads, before any test runs; what the call returns is run
// after the last one.
after(openTestWorkspace())
const at = (path: string) => join(publicDir(), path)
const near = (actual: number, expected: number, by: number) => assert.ok(Math.abs(actual - expected) <= by, `${actual}`)

// The music lasts 3.1 s and the film 10 s, so it must loop: every 2.9 s after a 0.2 s crossfade,
// or every 2.4 s with phrases of 1.2 s.
test("short quiet music is brought to its level and looped without a click, by phrases where it has them", async () => {
  const music = writeSound(at("music/short.wav"), "sine=f=221.3:d=3.1,volume=0.2")
  const project = heardFilm([{ durationInFrames: 300 }])
  for (const [loopPhraseSeconds, period] of [
    [0, 2.9],
    [1.2, 2.4],
  ]) {
    const bed = await renderBackgroundMusic(project, music, at("bed.wav"), { volume: 1, loopPhraseSeconds })
    near(bed.loopPeriodSeconds!, period, 0.001)
    const samples = readSound(at("bed.wav"))
    // 480,000 samples are 10 s at 48 kHz. The first and last are zero because the fades reach the
    // very ends.
    assert.deepEqual([samples.length, samples[0], samples.at(-1)], [480_000, 0, 0])
    // No step is steeper than the tone itself.
    const steepest = samples.reduce((most, value, i) => Math.max(most, Math.abs(value - (samples[i - 1] ?? 0))), 0)
    // A sine of peak A changes by at most A * 2π * f / 48000 per sample, here about 2.9% of the
    // peak. A click at a seam would exceed that plus its tenth of margin.
    assert.ok(steepest < (1.1 * peakOf(samples) * 2 * Math.PI * 221.3) / 48000)
    near((await measureLoudness(at("bed.wav"), 2.4)).input_i, -18, 0.6)
  }
  // Its channels add up when they are mixed into two, and it lies far above full scale.
  const surround = "sine=f=300:d=3,volume=40dB,aformat=sample_fmts=flt,pan=5.1|FL=c0|FR=c0|FC=c0|BL=c0|BR=c0"
  // Stored as float, since 16-bit samples would clip the 40 dB boost before it could be measured.
  const loud = writeSound(at("music/loud.wav"), surround, ["-c:a", "pcm_f32le"])
  await renderBackgroundMusic(project, loud, at("bed.wav"), { volume: 1 })
  near((await measureLoudness(at("bed.wav"), 2.4)).input_i, -18, 0.6)
  const silence = writeSound(at("music/silent.wav"), "anullsrc=d=1")
  assert.equal((await renderBackgroundMusic(project, silence, at("bed.wav"))).loudness!.targetLufs, null)
  await assert.rejects(renderBackgroundMusic(project, music, at("bed.wav"), { duckDb: 3 }), /闪避/)
})

test("the bed gives way to speech and to the outro, falls silent where planned, and the sum does not clip", async () => {
  writeSound(at("music/own.wav"), "sine=f=220:d=20")
  writeSound(at("loud.wav"), "sine=f=900:d=2,volume=7.9")
  const spoken = { audioSrc: "loud.wav", sentenceCaptions: [{ text: "", startFrame: 0, endFrame: 60 }] }
  // A new film for each run, because preparing the music sets timelineAudioSrc on the project it
  // is given.
  const film = () =>
    heardFilm([{ durationInFrames: 60 }, { durationInFrames: 120, ...spoken }], {
      brandOutro: { durationInFrames: 147 },
    })
  const settings = { musicFile: "own.wav", musicVolume: 0.5, musicDuckDb: -9 }
  const sfx = { cues: [{ sceneId: "s1", kind: "silence", at: "end", offset: -0.5 }], signatureScenes: [] }
  const project = film()
  const parts = { outro: resolveOutroMusic(project, {}), sfx }
  const report = await prepareProjectMusic(project, settings, "work", {}, parts)
  // The outro starts at 6 s: 60 and 120 frames at 30 fps.
  assert.deepEqual(
    [project.timelineAudioSrc, report?.license, report?.outro?.startSeconds, report?.sfx?.silences.length],
    ["jobs/work/timeline-with-music.wav", "unverified-user-import", 6, 1],
  )
  assert.ok(!JSON.stringify(report).includes(publicDir()))

  const bus = readSound(at("jobs/work/background-music.wav"))
  // Speech runs from 2 to 4 s; the stretch before it is the bed at full volume.
  near(decibels(peakOf(bus, 2, 4), peakOf(bus, 0.5, 1.5)), -9, 0.1)
  assert.equal(peakOf(bus, 4.7, 5.5), 0)
  assert.ok(peakOf(bus, 7.5, 9) > 0.05)
  const mix = readSound(at(project.timelineAudioSrc!))
  // 60 + 120 + 147 frames are 327, or 10.9 s.
  assert.equal(mix.length, 10.9 * 48000)
  // 0.892 is about -1 dB below full scale, though the voice alone was written far louder than
  // that.
  assert.ok(peakOf(mix) <= 0.892)
  // The limiter looks ahead, and must not delay the voice.
  near(mix.findIndex(value => Math.abs(value) > 0.3) / 48000, 2, 0.001)

  // The second run has another job name but the same input: it must give an equal report with no
  // media:start in the trace. Reading the trace also fails if none was written.
  process.env.PXN_PREVIEW_TRACE = at("trace")
  assert.deepEqual(await prepareProjectMusic(film(), settings, "again", {}, parts), report)
  assert.doesNotMatch(readFileSync(at("trace"), "utf8"), /media:start/)
  assert.equal(await prepareProjectMusic(film(), { ...settings, musicFile: "library:none" }, "none"), null)
})

test("the installed library is whole, and has a track for every genre and mood", () => {
  const tracks = getMusicLibrary()
  for (const { id, sha256: digest } of tracks) {
    // The digest in the index has to match the file that the selection resolves to.
    assert.equal(sha256(readFileSync(resolveMusicSelection(`library:${id}`)!.file)), digest)
  }
  for (const genre of Object.keys(GENRE_MUSIC_DEFAULTS)) assert.ok(recommendMusic({ genre })!.score >= 100, genre)
  for (const mood of ["calm", "bright", "tense"] as const) {
    const { libraryId } = recommendMusic({ genre: "other" }, { music: { mood } })!
    assert.equal(tracks.find(({ id }) => id === libraryId)!.mood, mood)
  }
  // A storyboard that brings its own soundtrack gets no recommendation.
  assert.equal(recommendMusic({}, { soundtrack: {} }), null)
})
