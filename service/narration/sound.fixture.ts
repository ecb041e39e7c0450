// For tests: films that are only heard, and ways to listen to them.
import { execFileSync } from "node:child_process"
import { mkdirSync } from "node:fs"
import { dirname } from "node:path"
import type { VideoProject } from "../../contracts/film/project.ts"

/** A sound of ffmpeg's own, such as "sine=f=440:d=2". */
export function writeSound(file: string, source: string, encoding: string[] = []): string {
  mkdirSync(dirname(file), { recursive: true })
  execFileSync("ffmpeg", ["-y", "-v", "error", "-f", "lavfi", "-i", source, "-ar", "48000", ...encoding, file])
  return file
}

/** The first channel, at 48 kHz. */
export function readSound(file: string): Float32Array {
  const args = ["-v", "error", "-i", file, "-af", "pan=mono|c0=c0", "-ar", "48000", "-f", "f32le", "-"]
  return new Float32Array(new Uint8Array(execFileSync("ffmpeg", args, { maxBuffer: 2 ** 30 })).buffer)
}

export const peakOf = (samples: Float32Array, from = 0, to = Number.POSITIVE_INFINITY) =>
  samples.subarray(from * 48000, to * 48000).reduce((peak, value) => Math.max(peak, Math.abs(value)), 0)

export const decibels = (value: number, reference: number) => 20 * Math.log10(value / reference)

/** At 30 frames a second, with hard cuts. */
export function heardFilm(scenes: ({ durationInFrames: number } & Record<string, unknown>)[], fields: object = {}) {
  const filled = scenes.map((scene, i) => ({ id: `s${i}`, title: "", audioSrc: "", captions: [], ...scene }))
  return { fps: 30, scenes: filled, music: { src: "", volume: 0 }, ...fields } as unknown as VideoProject
}
