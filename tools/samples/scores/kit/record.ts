// Plays a score with fluidsynth, part by part, and mixes it to an MP3 file.
import { existsSync } from "node:fs"
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { commandAvailable } from "../../../../service/base/processes/find-command.ts"
import { run } from "../../../../service/base/processes/run-program.ts"
import { midiFile } from "./midi.ts"
import type { Part } from "./part.ts"
import type { Score } from "./score.ts"

const SOUND_FONT = "/usr/share/sounds/sf2/FluidR3_GM.sf2"
const SYNTH_SETTINGS = [
  "synth.dynamic-sample-loading=1",
  "synth.chorus.active=0",
  "synth.reverb.room-size=0.7",
  "synth.reverb.damp=0.4",
  "synth.reverb.width=0.9",
  "synth.reverb.level=0.7",
]
const LOUDNESS = { part: -24, track: -18 }
/** The loudness that ffmpeg tells of silence. */
const SILENT = -70
/**
 * Leaves room for the peaks that encoding adds, and for the decibel by which a film raises the track. With peaks above
 * -2 dB after that, ffmpeg rides the level instead of applying one gain, and the film's sound takes seconds longer.
 */
const LIMITER = "alimiter=limit=0.63:attack=5:release=60:level=disabled:latency=1"
const LAST_FADE_SECONDS = 0.3
/** fluidsynth sounds every note this much after its time. */
const SYNTH_DELAY_SECONDS = 0.004

const ffmpeg = (...args: string[]) => run("ffmpeg", ["-y", "-hide_banner", "-nostats", ...args], { timeout: 0 })

/** Works in `folder`, and answers the MP3 file there. */
export async function recordScore(score: Score, folder: string): Promise<string> {
  if (!commandAvailable("fluidsynth") || !existsSync(SOUND_FONT)) {
    throw new Error("Scores are played by fluidsynth: install the packages fluidsynth and fluid-soundfont-gm")
  }
  const { seconds } = score.heading
  const stems: { file: string; gain: number }[] = []
  for (const part of score.parts.filter(({ notes }) => notes.length)) {
    stems.push(await recordPart(score, part, join(folder, `part-${stems.length}`)))
  }
  if (!stems.length) throw new Error("The score has no notes")

  const [mix, mp3] = [join(folder, "mix.wav"), join(folder, "track.mp3")]
  const levels = stems.map(({ gain }, i) => `[${i}]volume=${gain}dB[p${i}];`).join("")
  const sum = `${stems.map((_, i) => `[p${i}]`).join("")}amix=inputs=${stems.length}:normalize=0`
  const onTime = `atrim=start=${SYNTH_DELAY_SECONDS},asetpts=PTS-STARTPTS`
  const graph = `${levels}${sum},highpass=f=28,${onTime},apad,atrim=end=${seconds}`
  await ffmpeg(...stems.flatMap(({ file }) => ["-i", file]), "-filter_complex", graph, "-c:a", "pcm_f32le", mix)

  const gain = LOUDNESS.track - (await loudness(mix)).lufs
  const master = `volume=${gain}dB,${LIMITER},afade=t=out:st=${seconds - LAST_FADE_SECONDS}:d=${LAST_FADE_SECONDS}`
  await ffmpeg("-i", mix, "-af", master, "-c:a", "libmp3lame", "-b:a", "96k", "-fflags", "+bitexact", mp3)
  return mp3
}

/** The sound font's instruments differ by 20 dB, so each part is measured, and its level means what it says. */
async function recordPart(score: Score, part: Part, base: string) {
  const [midi, played, filtered] = [`${base}.mid`, `${base}.wav`, `${base}-filtered.wav`]
  await writeFile(midi, midiFile(score, part))
  const settings = SYNTH_SETTINGS.flatMap(setting => ["-o", setting])
  const output = ["-r", "44100", "-O", "float", "-T", "wav", "-F", played]
  await run("fluidsynth", ["-niq", ...settings, ...output, SOUND_FONT, midi], { timeout: 0 })
  if (part.mix.filter) await ffmpeg("-i", played, "-af", part.mix.filter, "-c:a", "pcm_f32le", filtered)
  const file = part.mix.filter ? filtered : played
  const { lufs } = await loudness(file)
  if (lufs <= SILENT) throw new Error(`${part.name} makes no sound: are its notes within the instrument's range?`)
  return { file, gain: LOUDNESS.part + (part.mix.level ?? 0) - lufs }
}

/** Of a file or a stretch of it; pauses do not count. The peak is the highest sample, in dB below full scale. */
export async function loudness(file: string, from = 0, to?: number): Promise<{ lufs: number; peak: number }> {
  const stretch = `atrim=start=${from}${to === undefined ? "" : `:end=${to}`}`
  const { stderr } = await ffmpeg(
    "-i",
    file,
    "-af",
    `${stretch},ebur128=peak=sample:framelog=verbose`,
    "-f",
    "null",
    "-",
  )
  const [, lufs, peak] = stderr.match(/.*Summary:.*?I:\s+(\S+) LUFS.*Peak:\s+(\S+) dBFS/s) ?? []
  if (!lufs) throw new Error(`The loudness of ${file} could not be measured`)
  return { lufs: Number(lufs), peak: peak === "-inf" ? Number.NEGATIVE_INFINITY : Number(peak) }
}

/** Time from left to right, pitch upwards: shows entries, gaps and the ending at a glance. */
export async function drawSpectrogram(track: string, picture: string): Promise<void> {
  await ffmpeg("-i", track, "-lavfi", "aresample=8000,showspectrumpic=s=1400x512:drange=80", picture)
}
