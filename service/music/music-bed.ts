// A piece of music as a track under the whole film, and the outro's own music over it.
import { mkdir, rename, stat } from "node:fs/promises"
import { dirname, join } from "node:path"
import { failure, refusal } from "../../contracts/failure.ts"
import { contentLength, filmLength } from "../../contracts/film/film-length.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import { run } from "../base/common.ts"
import { inTemporaryFolder, throughPending } from "../base/disk/pending.ts"
import { SAMPLE_RATE, samplesOf } from "../narration/audio.ts"
import {
  backgroundMusicNarrationWindows,
  createBackgroundMusicEnvelope,
  ENVELOPE_DEFAULTS,
  type Silence,
} from "./bed-envelope.ts"
import { planLoop, writeLooped } from "./bed-loop.ts"
import { STEREO_PCM } from "./signal.ts"

export {
  backgroundMusicNarrationWindows,
  createBackgroundMusicEnvelope,
  type NarrationWindow,
  type Silence,
} from "./bed-envelope.ts"

export const MUSIC_LOUDNESS_TARGET = -18
/**
 * Music measured at or below this is left as it is, since raising it would only bring up noise.
 */
const SILENT_LUFS = -70
/**
 * The 32-bit size in a WAV header also counts 36 bytes of the header itself.
 */
const LARGEST_WAV_DATA = 0xffffffff - 36
export const AS_STEREO = "aformat=sample_rates=48000:channel_layouts=stereo"

const BED_DEFAULTS = {
  ...ENVELOPE_DEFAULTS,
  /** Null: the bed fades at the film's end, also when there is an outro. */
  outroFadeSeconds: null as number | null,
  crossfadeSeconds: 0.2,
  loopPhraseSeconds: 0,
  loudnessTarget: MUSIC_LOUDNESS_TARGET as number | null,
  silences: [] as readonly Silence[],
}
type BedOptions = typeof BED_DEFAULTS
/**
 * Taken from the return value, so whatever is added to the result below is also offered to the
 * music report.
 */
export type BedProcessing = Awaited<ReturnType<typeof renderBackgroundMusic>>

type Loudness = Record<"input_i" | "input_tp" | "input_lra" | "input_thresh" | "target_offset", number>

/**
 * In film seconds, or undefined without an outro. A start frame set in the timeline goes before
 * the content length, even if it is 0.
 */
export function brandOutroStartSeconds(project: VideoProject): number | undefined {
  const { timeline, brandOutro, fps } = project
  return brandOutro && (timeline?.brandOutro?.start ?? contentLength(project)) / fps
}

/** Before the loudness is measured: channels that are mixed into two are louder or quieter than they were apart. */
const IN_STEREO = "aformat=channel_layouts=stereo"

/** Of the first seconds. Silence has no finite loudness. */
export async function measureLoudness(file: string, seconds: number): Promise<Loudness> {
  const filter = `${IN_STEREO},loudnorm=I=${MUSIC_LOUDNESS_TARGET}:TP=-2:LRA=20:print_format=json`
  const source = ["-hide_banner", "-nostats", "-i", file, "-t", String(seconds)]
  // The null output discards the sound; ffmpeg prints the measurement to stderr.
  const { stderr } = await run("ffmpeg", [...source, "-vn", "-af", filter, "-f", "null", "-"])
  // The file's own tags are printed before the measurement, and may hold anything.
  const record = stderr.match(/\{[^{}]*"input_i"[^{}]*\}/g)?.at(-1)
  if (!record) throw failure("MUSIC_LOUDNESS_UNKNOWN")
  // The values arrive as strings. Silence is reported as "-inf", which Number turns into NaN, so
  // callers must test for a finite value.
  return Object.fromEntries(Object.entries(JSON.parse(record)).map(([key, value]) => [key, Number(value)])) as Loudness
}

/**
 * Settles length, windows and gain curve first, then decodes, loops and writes inside a temporary
 * folder. The output path is touched only by the final rename, so a failed run leaves an earlier
 * bed in place.
 */
export async function renderBackgroundMusic(
  project: VideoProject,
  input: string,
  output: string,
  given: Partial<BedOptions> = {},
) {
  // From here on only the checked options are used, never the given ones.
  const options = checkedOptions(given)
  const { volume, duckDb, transitionSeconds, outroFadeSeconds, silences } = options
  const totalDurationInFrames = filmLength(project)
  const samples = samplesOf(totalDurationInFrames, project.fps)
  // Tested before any file work: four bytes a sample have to fit the WAV size field, and an fps of
  // zero or an empty film stops here.
  if (!(project.fps > 0 && Number.isSafeInteger(samples) && samples > 0 && samples * 4 <= LARGEST_WAV_DATA)) {
    throw refusal("MUSIC_TIMELINE_INVALID")
  }
  const windows = backgroundMusicNarrationWindows(project)
  // Without an outro fade the start stays undefined even if the film has an outro, and the fade
  // then ends with the film.
  const outroStartSeconds = outroFadeSeconds === null ? undefined : brandOutroStartSeconds(project)
  const fadeOutSeconds = outroStartSeconds === undefined ? options.fadeOutSeconds : outroFadeSeconds!
  const curve = { volume, duckDb, transitionSeconds, fadeOutSeconds }
  // The fade ends on the last sample.
  const lastSecond = (samples - 1) / SAMPLE_RATE
  const gainAt = createBackgroundMusicEnvelope(windows, lastSecond, { ...curve, outroStartSeconds, silences })

  await mkdir(dirname(output), { recursive: true })
  // The folder lies beside the output, so the rename stays on one file system and replaces the
  // file in one step.
  return inTemporaryFolder(join(dirname(output), ".music-"), async folder => {
    const [source, pending] = [join(folder, "source.pcm"), join(folder, "music.wav")]
    const loudness = await decode(input, source, samples / SAMPLE_RATE, options.loudnessTarget)
    // A sample here is one left and right pair of 16-bit values, four bytes.
    const sourceSamples = Math.floor((await stat(source)).size / 4)
    if (!sourceSamples) throw refusal("MUSIC_AUDIO_MISSING")
    // The period is taken out so that the result reports it in seconds, as loopPeriodSeconds, and
    // not in samples.
    const { period, ...loop } = planLoop(sourceSamples, samples, options.crossfadeSeconds, options.loopPhraseSeconds)
    await writeLooped(source, pending, { ...loop, period, samples, gainAt })
    await rename(pending, output)
    return {
      output,
      totalDurationInFrames,
      samples,
      sampleRate: SAMPLE_RATE,
      channels: 2,
      sourceSamples,
      ...loop,
      loopPeriodSeconds: loop.looping ? period / SAMPLE_RATE : null,
      windows,
      ...curve,
      outroStartSeconds: outroStartSeconds ?? null,
      loudness,
    }
  })
}

/**
 * Also false for NaN and the infinities, which a plain comparison with one bound could let
 * through.
 */
const isWithin = (value: number, min: number, max: number) => Number.isFinite(value) && value >= min && value <= max

function checkedOptions(given: Partial<BedOptions>): BedOptions {
  // A key given as undefined would otherwise overwrite its default. Null stays, because for the
  // loudness target and the outro fade it means off.
  const defined = Object.entries(given).filter(([, value]) => value !== undefined)
  const options: BedOptions = { ...BED_DEFAULTS, ...Object.fromEntries(defined) }
  const { loudnessTarget, transitionSeconds, fadeOutSeconds, crossfadeSeconds, outroFadeSeconds } = options
  if (loudnessTarget !== null && !isWithin(loudnessTarget, -30, -10)) {
    throw refusal("MUSIC_LOUDNESS_RANGE")
  }
  if (!isWithin(options.volume, 0, 1)) throw refusal("MUSIC_VOLUME_RANGE")
  if (!isWithin(options.duckDb, -30, 0)) throw refusal("MUSIC_DUCKING_RANGE")
  if (!isWithin(options.loopPhraseSeconds, 0, 120)) throw refusal("MUSIC_PHRASE_RANGE")
  const fades = [transitionSeconds, fadeOutSeconds, crossfadeSeconds, outroFadeSeconds ?? 0]
  if (!fades.every(seconds => isWithin(seconds, 0, 10))) throw refusal("MUSIC_FADE_RANGE")
  return options
}

/** In two passes and by one gain, so that the user's music and the library's stand at the same level. */
async function decode(input: string, output: string, seconds: number, target: number | null) {
  // Measured over the same length that is decoded below, so a loud passage after the film's end
  // has no influence.
  const measured = target === null ? null : await measureLoudness(input, seconds)
  const isAudible = measured !== null && Number.isFinite(measured.input_i) && measured.input_i > SILENT_LUFS
  // Silent or nearly silent music is decoded without a filter, and targetLufs is then null in the
  // result.
  const filter = isAudible ? ["-af", normalising(target!, measured)] : []
  const source = ["-y", "-v", "error", "-i", input, "-t", String(seconds), "-vn"]
  await run("ffmpeg", [...source, ...filter, ...STEREO_PCM, "-f", "s16le", output])
  if (!measured) return null
  return { sourceLufs: measured.input_i, sourceTruePeak: measured.input_tp, targetLufs: isAudible ? target : null }
}

function normalising(target: number, { input_i, input_tp, input_lra, input_thresh, target_offset }: Loudness): string {
  // The filter takes no loudness above 0: such music is turned down to that first.
  const excess = Math.max(0, input_i)
  // Level, peak and threshold move down together with the volume step. Music at +22 LUFS is
  // lowered by 22 dB and declared as 0; its loudness range doesn't change with the gain.
  const levels = `measured_I=${input_i - excess}:measured_TP=${input_tp - excess}:measured_thresh=${input_thresh - excess}`
  const measured = `${levels}:measured_LRA=${input_lra}:offset=${target_offset}`
  return `${IN_STEREO},volume=${-excess}dB,loudnorm=I=${target}:TP=-2:LRA=20:${measured}:linear=true`
}

/** From the outro's first sample, over the bed or over silence. The output may be the bed itself. */
export async function mixOutroMusic(
  project: VideoProject,
  { file, gainDb }: { file: string; gainDb: number },
  { bed, output }: { bed?: string | null; output: string },
) {
  const startSeconds = brandOutroStartSeconds(project)
  if (startSeconds === undefined) throw refusal("OUTRO_MUSIC_UNPLACED")
  if (!isWithin(gainDb, -30, 6)) throw refusal("OUTRO_MUSIC_GAIN_RANGE")
  // Counted from the project as for the bed, so both tracks have the same length.
  const samples = samplesOf(filmLength(project), project.fps)
  const delaySamples = Math.round(startSeconds * SAMPLE_RATE)
  const cut = `atrim=end_sample=${samples}`
  // The order matters: the delay puts the music at the outro, apad then adds silence without end,
  // and only the cut makes the stream finite.
  const music = `aresample=48000,${AS_STEREO},volume=${gainDb}dB,adelay=${delaySamples}S:all=1,apad,${cut}`
  // The input numbers follow the list passed below: with a bed the music is input 1, alone it is
  // input 0. With normalize=0 amix adds the two without lowering either.
  const graph = bed
    ? `[1:a]${music}[o];[0:a]${AS_STEREO}[b];[b][o]amix=inputs=2:normalize=0:duration=first,${cut}[out]`
    : `[0:a]${music}[out]`
  // ffmpeg writes to the pending path, because it may still be reading the bed from the output
  // path.
  await throughPending(output, `${output}.${process.pid}.outro.wav`, pending =>
    mixStereo(bed ? [bed, file] : [file], graph, pending),
  )
  return { startSeconds, samples, delaySamples, gainDb, mixedWithBed: Boolean(bed) }
}

/** Writes what the graph labels `[out]`. */
export async function mixStereo(inputs: string[], graph: string, output: string): Promise<void> {
  // The order of the files decides their numbers in the graph: the first is [0:a], the second
  // [1:a].
  const sources = inputs.flatMap(file => ["-i", file])
  await run("ffmpeg", [
    "-y",
    "-v",
    "error",
    ...sources,
    "-filter_complex",
    graph,
    "-map",
    "[out]",
    ...STEREO_PCM,
    output,
  ])
}
