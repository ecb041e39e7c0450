/*
 * Checks how a song becomes the clock of a film, from lyric tags and detected beats up to the
 * exported video. The first three tests give parsing, analysis and scene making small inputs whose
 * answers can be worked out by hand. The last runs the production twice on one work: first only to
 * compile, to read the timing of the project, then in full after the stored song is deleted.
 * Sounds are generated on the spot, and the works live in a test workspace.
 */
import assert from "node:assert/strict"
import { rmSync } from "node:fs"
import { join } from "node:path"
import { after, test } from "node:test"
import type { Storyboard } from "../../contracts/board/storyboard.ts"
import { readJson, writeJson } from "../base/common.ts"
import { publicDir } from "../base/disk/paths.ts"
import { peakOf, readSound, writeSound } from "../narration/sound.fixture.ts"
import { produce } from "../production/pipeline.ts"
import { createWork, openTestWorkspace } from "../production/work.fixture.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { analyzeSoundtrackFeatures, detectSoundtrackBeats, energyPeaks } from "./song-analysis.ts"
import { importSoundtrack, makeSoundtrackScenes, parseLrc } from "./soundtrack.ts"

// The workspace is opened at once, before any test runs; what the call returns is run after the
// last one.
after(openTestWorkspace())

test("lyrics take their times from their tags and from nothing else", () => {
  // The offset adds half a second to each tag, so 10.00 becomes 10.5. A line with two tags is sung
  // twice. The tag without words at 19.5 only ends the line before it, at 20, and the last line
  // lasts to the end of the song at 50.
  const lrc = "[ar:海边]\r\n[OFFSET:+500]\n[00:10.00][00:40]潮来\n[00:12.50] 潮去 \n[00:19.5]\n"
  assert.deepEqual(parseLrc(lrc, 50), [
    { text: "潮来", start: 10.5, end: 13 },
    { text: "潮去", start: 13, end: 20 },
    { text: "潮来", start: 40.5, end: 50 },
  ])
  const refused = [
    ["潮来", /缺少 LRC/],
    ["[00:01]a\n[00:01]b", /重复/],
    ["[01:00]a", /超界/],
    ["[00:50]a", /没有有效/],
  ] as const
  for (const [text, message] of refused) assert.throws(() => parseLrc(text, 50), message)
})

test("beats and bands are those of the sound", async () => {
  // The decay restarts whenever t + 0.25 is a multiple of 0.5, so the strokes fall at 0.25, 0.75
  // and so on: two a second, which is 120 a minute.
  const drum = writeSound(join(publicDir(), "drum.wav"), "aevalsrc='sin(2*PI*400*t)*exp(-20*mod(t+0.25,0.5))':d=3")
  const { beats, bpm } = await detectSoundtrackBeats(drum)
  assert.deepEqual([beats, bpm], [[0.25, 0.75, 1.25, 1.75, 2.25, 2.75], 120])
  // Silence must yield no beats at all.
  assert.deepEqual(energyPeaks(new Float32Array(8000)).beats, [])
  for (const [band, hertz] of [100, 1000, 3000].entries()) {
    const tone = Array.from({ length: 8000 }, (_, i) => Math.sin((2 * Math.PI * hertz * i) / 8000))
    // Frame 15 lies in the middle of the second, away from the edges. A full sine has an RMS of
    // 1/√2, and since each tone lies in one band, that band must hold all of it.
    const { rms, bands } = analyzeSoundtrackFeatures(tone, 30, 1).frames[15]
    assert.ok(Math.abs(rms - Math.SQRT1_2) < 1e-3 && Math.abs(bands[band] - rms) < 1e-4)
  }
})

test("a board that does not cover its song exactly is refused", () => {
  const lyrics = [0, 1].map(start => ({ text: "啦", start, end: start + 1 }))
  const fixed = (seconds: number) => ({ duration: { mode: "fixed", seconds } })
  // The song is two seconds long at 30 frames a second. So 1 and 0.9 seconds fall short of it, and
  // 0.01 seconds is less than a third of a frame.
  const cases: [object[], RegExp][] = [
    [[{ lyricRange: [0, 1] }, fixed(1)], /统一/],
    [[{ lyricRange: [1, 2] }], /连续完整/],
    [[{ lyricRange: [0, 1] }], /整首歌曲/],
    [[fixed(1), fixed(0.9)], /整首歌曲/],
    [[fixed(2), fixed(0.01)], /短于一帧/],
    [[{ ...fixed(2), transition: { kind: "crossfade" } }], /硬切/],
  ]
  for (const [given, message] of cases) {
    const scenes = given.map(scene => ({ component: { id: "scene.code", params: {} }, ...scene }))
    const board = { soundtrack: { lyrics }, scenes } as Storyboard
    assert.throws(() => makeSoundtrackScenes(board, board as never, 30, 2), message)
  }
})

test("a music film is timed by its song and exported with it, also when the store is gone", async () => {
  const song = await importSoundtrack(writeSound(join(publicDir(), "song.flac"), "sine=d=1.5"))
  const { id } = await createWork({ musicFile: "" })
  const file = join(jobPath(id), "storyboard.json")
  const board = await readJson(file)
  const soundtrack = { assetId: song.assetId, lyrics: parseLrc("[00:00.10]潮来\n[00:01]潮去", 1.5), beats: [0.5, 1.25] }
  // Without a duration, the lyric range alone times each scene.
  const scenes = board.scenes.map((scene: object, i: number) => ({
    ...scene,
    duration: undefined,
    lyricRange: [i, i + 1],
  }))
  await writeJson(file, { ...board, soundtrack, scenes })
  const quiet = { fromStoryboard: true, onProgress() {} }
  await produce(id, { ...quiet, compileOnly: true }, { scheduleVerification: async () => undefined as never })
  const second = (await readJson(join(jobPath(id), "project.json"))).scenes[1]
  const { songStart, beats, audioFeatures } = second.component.params.props
  // The second line begins at 1 and the song ends at 1.5, which makes 15 frames. The beat at 1.25
  // is counted from the scene's start as 0.25; the one at 0.5 belongs to the scene before.
  assert.deepEqual([second.durationInFrames, songStart, beats, audioFeatures.frames.length], [15, 1, [0.25], 15])

  // From here on only the work's own copy can supply the song.
  rmSync(song.file)
  const { report } = await produce(id, quiet)
  assert.deepEqual([report?.actualSeconds, report?.music], [1.5, undefined])
  // Listens inside the second scene, so a song that stopped early would be noticed.
  assert.ok(peakOf(readSound(join(jobPath(id), "preview.mp4")), 1.2, 1.4) > 0.05)
})
