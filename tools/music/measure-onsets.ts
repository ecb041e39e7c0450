// How clear a beat each track of the library has: node tools/run.mjs measure-onsets [--write]
import { execFileSync } from "node:child_process"
import { existsSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { appDir, configFile } from "../../service/base/disk/paths.ts"
import { STYLE_INSTRUMENTS, STYLES } from "./style-track.ts"

/**
 * Enough for finding beats, and less to go through than the full rate. One hop lasts about 23
 * milliseconds, which makes `AROUND` 22 frames and `GAP` 3.
 */
const RATE = 22050
const HOP = 512
const WINDOW = 1024
/** In frames: half a second around an onset, and 80 ms between two. */
const AROUND = Math.round((0.5 * RATE) / HOP)
const GAP = Math.round((0.08 * RATE) / HOP)
const METHOD =
  "scripts/music/measure-onsets：一阶差分分帧能量的正向突增，自适应阈值取峰，去掉首尾各 2 秒；数值越大节拍越密、越清楚"

/** The rise of energy at each frame. Differences of samples leave out the low bed. */
export function onsetEnvelope(samples: ArrayLike<number>): Float32Array {
  // Windows overlap by half. The inner loop starts at the second sample because it looks back by
  // one, and a recording shorter than a window gives no frames at all.
  const energy = Float32Array.from({ length: Math.max(0, Math.floor((samples.length - WINDOW) / HOP)) }, (_, frame) => {
    let sum = 0
    for (let i = frame * HOP + 1; i < frame * HOP + WINDOW; i++) sum += (samples[i] - samples[i - 1]) ** 2
    return Math.log(1 + (1000 * sum) / WINDOW)
  })
  // The first frame has nothing to rise from and counts as 0; falling energy counts as 0 too.
  return energy.map((value, frame) => frame && Math.max(0, value - energy[frame - 1]))
}

/**
 * Counts the peaks that stand out from their surroundings by `k` standard deviations. The local
 * threshold lets quiet and loud passages be judged alike.
 */
export function countOnsets(strength: Float32Array | number[], k = 1.5): number {
  let count = 0
  // Lets a peak at the very start count, as if the last onset were just far enough back.
  let last = -GAP
  for (let frame = 1; frame < strength.length - 1; frame++) {
    const value = strength[frame]
    // Passes over near silence, frames that are no local peak, and peaks too close to the last
    // counted one. On a plateau only the last frame qualifies, because a tie is allowed on the
    // left but not on the right.
    if (value <= 0.02 || value < strength[frame - 1] || value <= strength[frame + 1] || frame - last < GAP) continue
    const around = [...strength.slice(Math.max(0, frame - AROUND), frame + AROUND)]
    const mean = (power: number) => around.reduce((sum, other) => sum + other ** power, 0) / around.length
    // The variance is the mean of the squares less the square of the mean. Rounding can push it
    // just below zero, where the root would be NaN.
    if (value <= mean(1) + k * Math.sqrt(Math.max(0, mean(2) - mean(1) ** 2))) continue
    count++
    last = frame
  }
  return count
}

export function measureTrack(file: string): { seconds: number; onsetsPerSecond: number } {
  const args = ["-v", "error", "-i", file, "-ac", "1", "-ar", String(RATE), "-f", "s16le", "-"]
  // The decoded sound is held in memory. The limit of 2^28 bytes is enough for about 100 minutes
  // at this rate.
  const bytes = execFileSync("ffmpeg", args, { maxBuffer: 2 ** 28 })
  const samples = Float32Array.from({ length: bytes.length >> 1 }, (_, i) => bytes.readInt16LE(2 * i) / 32768)
  // The first and the last two seconds hold the fades.
  const body = samples.subarray(2 * RATE, Math.max(2 * RATE, samples.length - 2 * RATE))
  // A recording of four seconds or less leaves an empty body, and the divisor of at least 1 then
  // gives 0 instead of NaN.
  const perSecond = countOnsets(onsetEnvelope(body)) / Math.max(1, body.length / RATE)
  return { seconds: Math.round((10 * samples.length) / RATE) / 10, onsetsPerSecond: Math.round(100 * perSecond) / 100 }
}

/**
 * Generated tracks name their style in the id, as in `generated-light-folk-76`. Other generated
 * ones are ambient beds, and null means that the id tells nothing.
 */
function instrumentsOf(id: string): string[] | null {
  const style = STYLES.find(name => id.startsWith(`generated-${name}-`))
  if (style) return [...STYLE_INSTRUMENTS[style]]
  return id.startsWith("generated-") ? ["synth pad"] : null
}

export function main(args: string[]): number {
  const library = join(appDir(), "public", "music", "library")
  const tracks: Record<string, unknown> = {}
  const features = configFile("music-features.json")
  // What a score is played on was entered with it.
  const known = existsSync(features) ? JSON.parse(readFileSync(features, "utf8")).tracks : {}
  // The result is built anew from the index, so features of tracks no longer listed there drop out
  // when it is written.
  for (const { id, file } of JSON.parse(readFileSync(join(library, "index.json"), "utf8")).tracks) {
    const { onsetsPerSecond } = measureTrack(join(library, file))
    // The generator's own list comes first, then what was entered before; null marks a track whose
    // instruments are unknown.
    tracks[id] = { onsetsPerSecond, instruments: instrumentsOf(id) ?? known[id]?.instruments ?? null }
    console.log(`${id.padEnd(34)} ${String(onsetsPerSecond).padStart(5)} 起音/秒`)
  }
  // Without the flag the run only prints, and the stored features stay as they are.
  if (args.includes("--write")) {
    writeFileSync(features, `${JSON.stringify({ version: 1, method: METHOD, tracks }, null, 2)}\n`)
    console.log("written config/music-features.json")
  }
  return 0
}
