/*
 * Checks the cache of derived sound and the mixing of a film's audio track. The cache tests use
 * small text files in place of sound and count the builds, then damage, lock or fail them to see
 * what is kept. The mixing test uses a real tone and measures how loud each stretch of the
 * finished track is. All files lie under one temporary root, which also holds the cache and is
 * removed at the end.
 */
import assert from "node:assert/strict"
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { mixTimelineAudio } from "./audio.ts"
import { cachedAudio, cachedProbe } from "./audio-cache.ts"
import { decibels, heardFilm, peakOf, readSound, writeSound } from "./sound.fixture.ts"

const root = mkdtempSync(join(tmpdir(), "sorvane-audio-"))
// Set before any test runs, so the entries land under the root, where the tests look for them.
process.env.PXN_DATA = join(root, "data")
after(() => rmSync(root, { recursive: true }))
const at = (name: string) => join(root, name)

test("an entry is built once, and again whenever it is not exactly what was stored", async () => {
  writeFileSync(at("input"), "tide")
  let builds = 0
  const produce = ({ audio }: Record<string, string>) => {
    writeFileSync(audio, "sound")
    return { build: ++builds }
  }
  const request = { kind: "test", inputs: [at("input")], outputs: { audio: at("out.wav") }, tools: {}, produce }
  // Both calls start before either has built anything. Which of them becomes the hit is left open;
  // only that there is one build and one hit is fixed.
  const [first, second] = await Promise.all([cachedAudio(request), cachedAudio(request)])
  assert.deepEqual([builds, first.hit !== second.hit, second.metadata], [1, true, { build: 1 }])

  const entry = join(root, "data", "audio", "test", first.key)
  // In turn: a shorter file, one of the same length with other bytes, a missing file, and a
  // manifest whose metadata reads 91 or the like and no longer fits its checksum.
  const damages = [
    () => writeFileSync(join(entry, "audio.wav"), "sou"),
    () => writeFileSync(join(entry, "audio.wav"), "SOUND"),
    () => rmSync(join(entry, "audio.wav")),
    () =>
      writeFileSync(
        join(entry, "manifest.json"),
        readFileSync(join(entry, "manifest.json"), "utf8").replace('"build":', '"build":9'),
      ),
  ]
  for (const damage of damages) {
    damage()
    // The calls run one after the other, so the first must rebuild the entry and the second find
    // it whole.
    assert.deepEqual([(await cachedAudio(request)).hit, (await cachedAudio(request)).hit], [false, true])
    assert.equal(readFileSync(at("out.wav"), "utf8"), "sound")
  }

  rmSync(entry, { recursive: true })
  // Stands for another writer at the same entry. The caller must still get its sound, while the
  // entry is left unwritten.
  mkdirSync(`${entry}.publish`)
  rmSync(at("out.wav"))
  assert.deepEqual(
    [(await cachedAudio(request)).hit, existsSync(at("out.wav")), existsSync(entry)],
    [false, true, false],
  )
})

test("nothing is kept of a build that fails, or whose input changes", async () => {
  const request = { kind: "failing", inputs: [at("moving")], tools: {} }
  writeFileSync(at("moving"), "a")
  await assert.rejects(cachedAudio({ ...request, produce: () => Promise.reject(new Error("no")) }), /no/)
  // The file held "a" when it was hashed and holds "b" after the build, so the result belongs to
  // neither key.
  await assert.rejects(cachedAudio({ ...request, produce: () => writeFileSync(at("moving"), "b") }), /input changed/)
  // This build writes nothing, and the missing output is noticed when the files are measured.
  await assert.rejects(cachedAudio({ ...request, outputs: { audio: at("none.wav") }, produce() {} }), {
    code: "ENOENT",
  })
  // Neither entries nor temporary folders nor locks may remain.
  assert.deepEqual(readdirSync(join(root, "data", "audio", "failing")), [])
  await assert.rejects(cachedAudio({ ...request, kind: "../x", produce() {} }), /Invalid audio cache kind/)
})

test("a probe is kept by the file's bytes, not by its name", async () => {
  await cachedProbe(writeSound(at("one.wav"), "sine=d=1"))
  const probeFile = () => assert.fail("probed again")
  // The same tone gives the same bytes under another name. A miss would call `probeFile` and fail,
  // and the name in the answer must still be the second file's.
  const { format } = await cachedProbe(writeSound(at("other.wav"), "sine=d=1"), { probeFile })
  assert.deepEqual([format.filename, Number(format.duration)], [at("other.wav"), 1])
})

test("narration, clips and slots are heard at their places, on a track as long as the film", async () => {
  const full = peakOf(readSound(writeSound(at("tone.wav"), "sine=d=3")))
  // With 30 frames a second the scenes last 1, 1, 2 and 1 seconds and the outro 1, which makes the
  // 6 seconds checked below.
  const project = heardFilm(
    [
      { durationInFrames: 30, audioSrc: "tone.wav" },
      { durationInFrames: 30 },
      { durationInFrames: 60, clip: { audio: "duck", startSeconds: 2 } },
      { durationInFrames: 30 },
    ],
    {
      clipMedia: { s2: { src: "tone.wav", hasAudio: true } },
      sceneMedia: { "s3#bell": { kind: "audio", src: "tone.wav", durationSeconds: 0.5 } },
      brandOutro: { durationInFrames: 30 },
    },
  )
  const levels = async (voiceMuted: boolean) => {
    await mixTimelineAudio({ ...project, voiceMuted }, at("timeline.wav"), { publicRoot: root })
    const track = readSound(at("timeline.wav"))
    assert.equal(track.length, 6 * 48000)
    // The clip starts 2 seconds into a tone of 3, so it sounds from 2 to 3 and is silent from 3 to
    // 4. The slot's sound fills only the first half of the fourth scene, hence the cut at 4.5.
    const spans = [0, 1, 2, 3, 4, 4.5, 6]
    // Adding 0 turns a rounded −0 into 0, which the strict comparison would tell apart.
    return spans.slice(1).map((to, i) => Math.round(decibels(peakOf(track, spans[i], to), full)) + 0)
  }
  const silent = Number.NEGATIVE_INFINITY
  assert.deepEqual(await levels(false), [0, silent, -12, silent, 0, silent])
  // Muting the voice takes away the narration only; the clip stays at −12 and the slot at full
  // level.
  assert.deepEqual(await levels(true), [silent, silent, -12, silent, 0, silent])
})
