/*
 * Runs the mixer with real ffmpeg and compares the WAV files it writes with samples that are known
 * beforehand. Sources are made on the spot: noise where every sample must match, tones where time,
 * pitch or loudness is measured. `film` turns a few sounds into the per-frame lists that `mix`
 * hands to the mixer. A local server offers the same folder over HTTP and notes each request, so
 * that fetching can be counted too.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import type { SoundUse } from "../../timeline/film-page.ts"
import { mixSounds } from "./sound.ts"
import { HEADER_BYTES, stereoHeader } from "./sound-wav.ts"

const folder = mkdtempSync(join(tmpdir(), "sound-test-"))
const file = (name: string) => join(folder, name)
const requests: string[] = []
const server = createServer((request, response) => {
  requests.push(request.url!)
  // Begins to answer and never ends.
  if (request.url === "/stuck.wav") return void response.write(readFileSync(file("long.wav")).subarray(0, 1000))
  try {
    response.end(readFileSync(file(request.url!.slice(1))))
  } catch {
    response.writeHead(404).end()
  }
})
/**
 * Known only once the server listens, so tests read it inside their bodies.
 */
let base = ""

before(async () => {
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
})
after(() => {
  server.close()
  rmSync(folder, { recursive: true, force: true })
})

/** Noise: every sample tells where it comes from. */
function noise(name: string, seconds: number, peak = 8000) {
  // Left and right take turns: one second is 96000 values but 48000 samples for the header.
  const samples = new Int16Array(seconds * 48000 * 2).map(() => Math.round((Math.random() * 2 - 1) * peak))
  writeFileSync(file(name), Buffer.concat([stereoHeader(samples.length / 2), Buffer.from(samples.buffer)]))
  return samples
}

/** A sine with silence before and after it. */
function tone(name: string, begin: number, end: number, length: number, ...args: string[]) {
  // `between` includes both ends, hence the tiny step back from `end`. The source rate of 44100
  // makes the mixer resample.
  const sine = `aevalsrc='0.5*sin(2*PI*1000*t)*between(t,${begin},${end}-0.00001)':s=44100:d=${length}`
  execFileSync("ffmpeg", ["-v", "error", "-y", "-f", "lavfi", "-i", sine, ...args, file(name)])
}

async function mix(frames: SoundUse[][], fps = 30, before?: SoundUse[]) {
  const output = file("mixed.wav")
  await mixSounds({ frames, before, fps, output })
  const written = readFileSync(output)
  // The sample count comes from the file's real length, at four bytes for a stereo sample, so a
  // header that announces another length fails here.
  assert.deepEqual(written.subarray(0, HEADER_BYTES), stereoHeader((written.length - HEADER_BYTES) / 4))
  // The slice copies the samples into a buffer of their own, which starts at the first one.
  return new Int16Array(written.buffer.slice(written.byteOffset + HEADER_BYTES, written.byteOffset + written.length))
}

type Sound = { src: string; from: number; to: number; trim?: number; rate?: number; volume?: (frame: number) => number }

/** What a film page would tell frame by frame. */
function film(length: number, sounds: Sound[], fps = 30): SoundUse[][] {
  return Array.from({ length }, (_, frame) =>
    sounds.flatMap(({ src, from, to, trim = 0, rate = 1, volume }, index) => {
      if (frame < from || frame >= to) return []
      // For example, a sound from frame 10 with trim 0.5 is at 0.5 + 15 / 30 = 1 second in frame
      // 25. The key is the place in the list, which keeps two uses of one file apart.
      const seconds = trim + ((frame - from) / fps) * rate
      const use = { key: `${index}`, src, kind: "audio" as const, seconds, playbackRate: rate }
      return [{ ...use, volume: volume?.(frame - from) ?? 1 }]
    }),
  )
}

/** First and last loud sample of the left channel, in seconds. */
function heard(pcm: Int16Array, above = 1600) {
  // In pure silence both ends meet at the last sample.
  const loud = (i: number) => Math.abs(pcm[i * 2]!) > above
  let first = 0
  let last = pcm.length / 2 - 1
  while (first < last && !loud(first)) first++
  while (last > first && !loud(last)) last--
  return [first / 48000, last / 48000] as const
}

const near = (actual: number, expected: number, within: number, what: string) =>
  assert.ok(Math.abs(actual - expected) <= within, `${what}: ${actual} is not ${expected}`)

test("a sound begins, ends and is cut on the sample", async () => {
  const source = noise("a.wav", 3)
  const pcm = await mix(film(90, [{ src: file("a.wav"), from: 10, to: 50, trim: 0.5 }]))
  const expected = new Int16Array(3 * 96000)
  // Half a second of trim skips 48000 values. The 40 frames heard are 128000 values, and they land
  // after 10 frames, at 32000.
  expected.set(source.subarray(48000, 48000 + (40 / 30) * 96000), (10 / 30) * 96000)
  assert.deepEqual(pcm, expected)

  // A frame lasts about 2002.002 samples here, and 101 of them round to 202202.
  assert.equal((await mix(film(101, [], 23.976), 23.976)).length / 2, Math.round((101 / 23.976) * 48000))
  // A medium that ends before its sequence leaves silence.
  const late = await mix(film(60, [{ src: file("a.wav"), from: 0, to: 60, trim: 2 }]))
  assert.deepEqual(late.subarray(0, 96000), source.subarray(2 * 96000))
  assert.ok(late.subarray(96000).every(sample => sample === 0))
})

test("overlapping sounds add, and a part of a film is the same cut of the whole", async () => {
  const one = noise("one.wav", 4, 30000)
  const two = noise("two.wav", 4, 30000)
  const frames = film(120, [
    { src: file("one.wav"), from: 0, to: 100, volume: frame => 1 - frame / 100 },
    { src: file("two.wav"), from: 30, to: 120, volume: frame => (frame < 20 ? 0.25 : 1) },
    { src: file("one.wav"), from: 5, to: 110, rate: 1.5, volume: () => 0.3 },
    { src: file("two.wav"), from: 20, to: 120, rate: 0.4, trim: 1 },
  ])
  const whole = await mix(frames)
  // A frame is 1600 stereo samples, thus 3200 values. Frame 46 goes along as `before`, because the
  // volume at the cut still depends on what was heard just ahead of it.
  assert.deepEqual(await mix(frames.slice(47, 93), 30, frames[46]), whole.slice(47 * 3200, 93 * 3200))

  // The key has to decide as well: in frame 10 the first two sounds present are those with the
  // keys 0 and 2.
  const both = await mix(frames.map(sounds => sounds.slice(0, 2).filter(({ key }) => Number(key) < 2)))
  const clamp = (value: number) => Math.max(-32768, Math.min(32767, Math.round(value)))
  // In frame 40 the first sound has faded to 1 - 40 / 100 = 0.6, and the second, in its tenth
  // frame since 30, is still at 0.25. By frame 70 they are at 0.3 and 1. The noise peaks at 30000,
  // so some sums in frame 70 exceed 16 bits and must be clipped.
  for (const [frame, first, second] of [
    [40, 0.6, 0.25],
    [70, 0.3, 1],
  ] as const) {
    const at = frame * 3200 + 1600 // past the short ramp between two volumes
    for (let i = at; i < at + 1000; i++) {
      near(both[i]!, clamp(one[i]! * first + two[i - 30 * 3200]! * second), 1, `sample ${i}`)
    }
  }
})

test("other rates keep the pitch and the length", async () => {
  tone("tone.wav", 1, 3, 4)
  for (const rate of [0.3, 0.5, 0.8, 1.25, 2, 3]) {
    // The film lasts as long as the four seconds of the medium do at this rate. At 0.5 that is 240
    // frames, with the tone from 2 to 6 seconds.
    const pcm = await mix(film(Math.ceil(120 / rate), [{ src: file("tone.wav"), from: 0, to: 1e9, rate }]))
    const [begin, end] = heard(pcm, 8000)
    const within = rate < 0.5 ? 0.1 : 0.04 // one window of the stretching filter, slowed down
    near(begin, 1 / rate, within, `begin at ${rate}`)
    near(end, 3 / rate, within, `end at ${rate}`)
    let crossings = 0
    // Counting starts half a second of the medium into the tone. 9600 samples are 0.2 seconds, in
    // which 1000 Hz crosses zero 400 times; at double rate with a raised pitch it would be 800.
    const from = Math.round((1.5 / rate) * 48000)
    for (let i = from; i < from + 9600; i++) if (pcm[i * 2]! < 0 !== pcm[i * 2 + 2]! < 0) crossings++
    near(crossings, 400, 8, `pitch at ${rate}`)
  }
})

test("any medium is heard at its own time and loudness", async () => {
  const picture = ["-f", "lavfi", "-i", "color=s=64x64:r=30:d=4", "-map", "0:a", "-map", "1:v"]
  // The number is the allowed error in seconds: about 5 samples for lossless flac, 96 for the
  // lossy codecs, whose edges blur.
  const cases: [string, number, ...string[]][] = [
    ["mono.flac", 0.0001],
    ["stereo.mp3", 0.002, "-ac", "2", "-af", "pan=stereo|c0=c0|c1=c0"],
    ["film.mp4", 0.002, ...picture, "-c:v", "libx264", "-c:a", "aac"],
    ["film.webm", 0.002, ...picture, "-c:v", "libvpx", "-c:a", "libopus"],
  ]
  for (const [name, exactness, ...args] of cases) {
    tone(name, 1, 2, 3, ...args)
    const pcm = await mix(film(90, [{ src: base + name, from: 0, to: 90 }]))
    const [begin, end] = heard(pcm)
    near(begin, 1, exactness, `begin of ${name}`)
    near(end, 2, exactness, `end of ${name}`)
    // The window lies well inside the tone. Half of full scale is 16384, which the mono source
    // must reach too after it is spread to two channels.
    const peak = pcm.subarray(1.4 * 96000, 1.6 * 96000).reduce((most, sample) => Math.max(most, sample))
    near(peak, 16384, 1000, `peak of ${name}`)
  }
})

test("a silent film is silence, a broken source is named, a source is asked for once", async () => {
  execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", "color=s=64x64:d=1", file("silent.mp4")])
  noise("shared.wav", 1)
  // Earlier tests have used the same server.
  requests.length = 0
  const pcm = await mix(
    film(30, [
      { src: `${base}silent.mp4`, from: 0, to: 30 },
      { src: `${base}shared.wav`, from: 0, to: 5 },
      { src: `${base}shared.wav`, from: 10, to: 15, rate: 2 },
      { src: `data:audio/wav;base64,${readFileSync(file("shared.wav")).toString("base64")}`, from: 20, to: 25 },
    ]),
  )
  const loud = (frame: number) => pcm.subarray(frame * 3200, (frame + 1) * 3200).some(sample => sample)
  // Gaps between the uses must be silent, and the silent film adds nothing anywhere.
  assert.deepEqual([0, 5, 10, 15, 20, 25].map(loud), [true, false, true, false, true, false])
  // One request serves both rates of the shared file, and the data address needs none. Sorting
  // removes the order of arrival, which is not fixed.
  assert.deepEqual(requests.sort(), ["/shared.wav", "/silent.mp4"])

  writeFileSync(file("broken.mp3"), "no sound at all")
  // One cannot be decoded, one is answered with 404 and one is not on the disk. None has an owner,
  // and each error must carry its address.
  for (const src of [`${base}broken.mp3`, `${base}missing.wav`, file("nowhere.wav")]) {
    await assert.rejects(mix(film(5, [{ src, from: 0, to: 5 }])), (error: Error) => error.message.includes(src))
  }
})

test("a cancelled mix ends at once and leaves nothing", async () => {
  noise("long.wav", 2)
  const stop = new AbortController()
  const temporary = () => readdirSync(tmpdir()).filter(name => name.startsWith("sorvane-sound-"))
  // Folders that were there before the mix are not held against it.
  const earlier = new Set(temporary())
  const output = file("cancelled.wav")
  const frames = film(30, [{ src: `${base}stuck.wav`, from: 0, to: 30 }])
  const mixing = mixSounds({ frames, fps: 30, output, signal: stop.signal })
  // The source never finishes, so only this abort can end the mix, and its reason must come out as
  // the error.
  setTimeout(() => stop.abort(new Error("cancelled")), 50)
  await assert.rejects(mixing, /cancelled/)
  assert.deepEqual(
    temporary().filter(name => !earlier.has(name)),
    [],
  )
  assert.equal(readdirSync(folder).includes("cancelled.wav"), false)
})
