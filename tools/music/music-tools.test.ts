/*
 * Renders short pieces with the real generators and checks the files, the onset measure and the
 * argument errors. The measure is run on generated sound, whose tempo is known, so ffmpeg must be
 * installed. All tests write to the one `output` path, which means that each result has to be read
 * before the next piece replaces it.
 */
import assert from "node:assert/strict"
import { mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { generateAmbient, generateStyleTrack, parseArguments, STYLES } from "./generate-ambient.ts"
import { measureTrack } from "./measure-onsets.ts"

const folder = mkdtempSync(join(tmpdir(), "sorvane-music-tools-"))
after(() => rmSync(folder, { recursive: true }))
const output = join(folder, "track.wav")

test("a recipe always gives the same file, and another seed another", async () => {
  // The ambient maker gets its numbers as text, as from the command line.
  const makers = [
    (seed: number) => generateAmbient({ seed: String(seed), mood: "tense", seconds: "0.5", output }),
    ...STYLES.map(style => (seed: number) => generateStyleTrack({ seed, style, seconds: 1, tempo: 90, output })),
  ]
  for (const make of makers) {
    const files: Buffer[] = []
    for (const seed of [7, 7, 8]) files.push(readFileSync((await make(seed)).output))
    // For the ambient bed, 0.5 seconds at 48 kHz are 24,000 frames of four bytes, plus a header of
    // 44.
    assert.deepEqual([files[0].length, files[0].equals(files[1]), files[0].equals(files[2])], [96_044, true, false])
  }
})

test("the measure finds a track's beats, and none in a bed", async () => {
  await generateStyleTrack({ seed: 1, style: "minimal-electronic", seconds: 14, tempo: 100, output })
  // Tempo 100 means 1.67 beats a second, so about 1.52 to 1.82 is accepted.
  assert.ok(Math.abs(measureTrack(output).onsetsPerSecond - 100 / 60) < 0.15)
  await generateAmbient({ seed: 1, mood: "calm", seconds: 6, output })
  assert.deepEqual(measureTrack(output), { seconds: 6, onsetsPerSecond: 0 })
})

test("wrong arguments are named", async () => {
  // The last `--seed` wins and keeps its second `=`; an empty joined value is allowed.
  assert.deepEqual(parseArguments(["--seed", "1", "--seed=a=b", "--tempo="]), { seed: "a=b", tempo: "" })
  assert.throws(() => parseArguments(["--seed", "--mood"]), { message: "missing value for --seed" })
  assert.throws(() => parseArguments(["calm"]), { message: "unexpected argument: calm" })
  // Each round spoils a single option. 121 seconds is just over the limit of 120, and
  // `constructor` exists on every plain object without being a mood.
  for (const [name, value] of Object.entries({ seed: 1.5, mood: "constructor", seconds: 121, tempo: 39, output: "" })) {
    // The computed key comes last, so it replaces the good value of the same name.
    const options = { seed: 1, mood: "calm", seconds: 1, output, [name]: value }
    await assert.rejects(generateAmbient(options), new RegExp(`--${name} `))
  }
})
