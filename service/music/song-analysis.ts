// What scenes can move to: a song's beats, and its loudness in three bands at every frame.
import { readFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { failure, refusal } from "../../contracts/failure.ts"
import { run } from "../base/common.ts"
import { inTemporaryFolder } from "../base/disk/pending.ts"

/**
 * At this rate nothing above 4000 Hz survives, which is where the highest band ends.
 */
const RATE = 8000
const SIZE = 1024
const BAND_HZ = [
  [0, 250],
  [250, 2000],
  [2000, 4000],
]
/** In hops of 10 ms. */
const LOCAL_HOPS = 40
/**
 * Accepted beats are thus at least 220 ms apart.
 */
const BEAT_SPACING = 22

export type SongFeatures = {
  fps: number
  source: string
  bandHz: number[][]
  frames: { rms: number; bands: number[] }[]
}

/**
 * Takes the loudness of 10 ms hops, looks for sudden rises, and keeps those that stand out from
 * their surroundings. Silence has no rise above the floor of 0, so it gives no beats and no `bpm`.
 */
export function energyPeaks(samples: ArrayLike<number>, sampleRate = RATE) {
  const hop = Math.round(sampleRate / 100)
  const flux = energyRises(samples, hop)
  const floor = 0.12 * flux.reduce((largest, value) => Math.max(largest, value), 0)
  const isPeak = (i: number) => {
    // The first and last hop lack a neighbour, and a comparison with undefined is false, so
    // neither can be a peak. Of two equal rises side by side the later one counts, because the
    // left test allows equality and the right one does not.
    if (!(flux[i] > floor && flux[i] >= flux[i - 1] && flux[i] > flux[i + 1])) return false
    const around = flux.slice(Math.max(0, i - LOCAL_HOPS), i + LOCAL_HOPS + 1)
    return flux[i] > (1.8 * around.reduce((sum, value) => sum + value, 0)) / around.length
  }
  const accepted: number[] = []
  // The strongest peaks choose first, and equal ones go by time. If hop 100 is the strongest, a
  // weaker peak at 115 is dropped, while one at 130 can stay.
  for (const i of [...flux.keys()].filter(isPeak).sort((a, b) => flux[b] - flux[a] || a - b)) {
    if (accepted.every(other => Math.abs(other - i) >= BEAT_SPACING)) accepted.push(i)
  }
  accepted.sort((a, b) => a - b)
  const seconds = (hops: number) => (hops * hop) / sampleRate
  // Gaps outside 0.3 to 1 second are ignored, which limits the estimate to 60 to 200 beats a
  // minute. The middle gap is used, so a few missed beats hardly matter: 0.5 seconds gives 120.
  const intervals = accepted
    .slice(1)
    .map((i, before) => seconds(i - accepted[before]))
    .filter(interval => interval >= 0.3 && interval <= 1)
    .sort((a, b) => a - b)
  return {
    beats: accepted.map(seconds),
    ...(intervals.length > 0 && { bpm: Number((60 / intervals[intervals.length >> 1]).toFixed(2)) }),
    method: "ffmpeg-mono-8k-rms-positive-flux-10ms",
    resolutionSeconds: 0.01,
    bpmIsEstimate: true,
  }
}

function energyRises(samples: ArrayLike<number>, hop: number): number[] {
  let before = 0
  return Array.from({ length: Math.ceil(samples.length / hop) }, (_, i) => {
    const end = Math.min(samples.length, (i + 1) * hop)
    let power = 0
    for (let n = i * hop; n < end; n++) power += samples[n] ** 2
    // The last hop may be short, so the power is divided by the samples it really has.
    const energy = Math.sqrt(power / (end - i * hop))
    const rise = Math.max(0, energy - before)
    before = energy
    return rise
  })
}

export async function detectSoundtrackBeats(file: string) {
  return energyPeaks(await decodeMono(file, ".beats-"))
}

const table = (length: number, valueAt: (i: number) => number) => Float64Array.from({ length }, (_, i) => valueAt(i))
const COS = table(SIZE / 2, i => Math.cos((2 * Math.PI * i) / SIZE))
const SIN = table(SIZE / 2, i => Math.sin((2 * Math.PI * i) / SIZE))
/**
 * Each index with its 10 bits in reverse order: 1 becomes 512. The 10 belongs to a `SIZE` of 1024
 * and must change with it.
 */
const REVERSED = table(SIZE, i => Number.parseInt([...i.toString(2).padStart(10, "0")].reverse().join(""), 2))
const HANN = table(SIZE, i => 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / (SIZE - 1)))
const HANN_POWER = HANN.reduce((sum, weight) => sum + weight ** 2, 0)

/** Transforms 1024 points in place. */
export function fftFeatureWindow(real: Float64Array, imaginary: Float64Array): void {
  for (let i = 0; i < SIZE; i++) {
    const j = REVERSED[i]
    // Swapping only when `j` is larger moves each pair once; a second swap would undo the first.
    if (j > i) [real[i], real[j], imaginary[i], imaginary[j]] = [real[j], real[i], imaginary[j], imaginary[i]]
  }
  for (let size = 2; size <= SIZE; size *= 2) {
    for (let block = 0; block < SIZE; block += size) {
      for (let j = 0; j < size / 2; j++) {
        const a = block + j
        const b = a + size / 2
        // The tables cover half a turn in `SIZE` steps, so smaller blocks take wider strides: with
        // size 8, `j` = 1 reads entry 128.
        const twiddle = (j * SIZE) / size
        const re = real[b] * COS[twiddle] - imaginary[b] * SIN[twiddle]
        const im = real[b] * SIN[twiddle] + imaginary[b] * COS[twiddle]
        real[b] = real[a] - re
        imaginary[b] = imaginary[a] - im
        real[a] += re
        imaginary[a] += im
      }
    }
  }
}

/** The squares of a frame's bands add up to the square of its `rms`. */
export function analyzeSoundtrackFeatures(samples: ArrayLike<number>, fps: number, duration: number): SongFeatures {
  if (![30, 60].includes(fps) || !Number.isFinite(duration) || duration <= 0) {
    throw refusal("SONG_FEATURES_INVALID")
  }
  const [real, imaginary] = [new Float64Array(SIZE), new Float64Array(SIZE)]
  // Dividing by the window's own power undoes the loss from the Hann weights, so a constant signal
  // of 1 has level 1.
  const level = (power: number) => Number(Math.sqrt(power / HANN_POWER).toFixed(6))
  const frames = Array.from({ length: Math.ceil(duration * fps) }, (_, frame) => {
    // The window is centred on the middle of the frame. Frame 0 at 30 fps starts at sample -379,
    // and places outside the song count as silence.
    const first = Math.round(((frame + 0.5) * RATE) / fps) - SIZE / 2
    let power = 0
    for (let i = 0; i < SIZE; i++) {
      real[i] = (samples[first + i] ?? 0) * HANN[i]
      power += real[i] ** 2
    }
    // The transform leaves its results in both arrays, so the imaginary part has to be cleared for
    // every frame.
    fftFeatureWindow(real, imaginary.fill(0))
    const bands = [0, 0, 0]
    for (let bin = 0; bin <= SIZE / 2; bin++) {
      const hertz = (bin * RATE) / SIZE
      // For real input the upper half of the spectrum mirrors the lower, so the bins between the
      // two ends count twice.
      const sides = bin === 0 || bin === SIZE / 2 ? 1 : 2
      bands[hertz < 250 ? 0 : hertz < 2000 ? 1 : 2] += sides * (real[bin] ** 2 + imaginary[bin] ** 2)
    }
    // The transform multiplies the total power by `SIZE`; dividing by it puts the bands on the
    // scale of `rms`.
    return { rms: level(power), bands: bands.map(band => level(band / SIZE)) }
  })
  return { fps, source: "mono-8000hz-f32le-hann-1024-fft-rms", bandHz: BAND_HZ, frames }
}

export async function decodeSoundtrackFeatures(file: string, fps: number, duration: number): Promise<SongFeatures> {
  const features = analyzeSoundtrackFeatures(await decodeMono(file, ".features-"), fps, duration)
  return { ...features, source: `ffmpeg-${features.source}` }
}

function decodeMono(file: string, prefix: string): Promise<Float32Array> {
  return inTemporaryFolder(join(dirname(file), prefix), async folder => {
    const raw = join(folder, "mono.f32")
    await run("ffmpeg", ["-v", "error", "-i", file, "-vn", "-ar", String(RATE), "-ac", "1", "-f", "f32le", raw])
    const bytes = await readFile(raw)
    if (bytes.length % 4) throw failure("SONG_DECODING_INCOMPLETE")
    // A Buffer may sit at some offset inside a larger block of memory. The copy has a buffer of
    // its own that starts at 0 and holds just these bytes.
    return new Float32Array(new Uint8Array(bytes).buffer)
  })
}
