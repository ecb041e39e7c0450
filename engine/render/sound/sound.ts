import { mkdtemp, open, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { SoundUse } from "../../timeline/film-page.ts"
import { ffmpegProgram } from "../ffmpeg.ts"
import type { MayRead } from "../media-access.ts"
import { type SoundSource, soundSources, UnreadableSound } from "./sound-source.ts"
import { type SoundStretch, soundStretches } from "./sound-stretches.ts"
import { HEADER_BYTES, SAMPLE_RATE, stereoHeader } from "./sound-wav.ts"

export type MixOptions = {
  /** What is heard in each frame. */
  frames: SoundUse[][]
  /** What is heard in the frame before: a change of volume at the cut then sounds as it does in the whole film. */
  before?: SoundUse[]
  fps: number
  output: string
  /** Where ffmpeg lies; else it is found on the PATH. */
  binariesDirectory?: string | null
  signal?: AbortSignal
  /** Without it any file and address is read, which is only for sounds that the program itself names. */
  mayRead?: MayRead
  /** Unless it throws, the mix goes on without that sound. */
  onUnreadable?: (src: string, error: Error) => void
}

const BLOCK = SAMPLE_RATE
/** A step of volume takes 5 ms, else it clicks. */
const RAMP = SAMPLE_RATE / 200

/** Writes all sounds of a film, or of a part of it, as one 48 kHz stereo 16-bit WAV file. */
export async function mixSounds(options: MixOptions) {
  const { frames, before, fps, output, binariesDirectory, signal, mayRead = () => true, onUnreadable } = options
  signal?.throwIfAborted()
  const stop = new AbortController()
  const abort = () => stop.abort(signal!.reason)
  signal?.addEventListener("abort", abort, { once: true })

  const stretches = before ? soundStretches([before, ...frames], fps, -1) : soundStretches(frames, fps)
  const folder = await mkdtemp(join(tmpdir(), "sorvane-sound-"))
  const ffmpeg = ffmpegProgram(binariesDirectory)
  const sources = soundSources({ folder, ffmpeg, signal: stop.signal, mayRead, heard: heardOf(stretches, fps) })
  const unreadable = new Set<string>()
  const sourceOf = ({ src, playbackRate }: SoundStretch) =>
    sources.source(src, playbackRate).catch(error => {
      if (!onUnreadable || !(error instanceof UnreadableSound)) throw error
      if (!unreadable.has(src)) onUnreadable(src, error)
      unreadable.add(src)
      return undefined
    })
  try {
    const voices = await Promise.all(stretches.map(async stretch => voice(stretch, await sourceOf(stretch), fps)))
    await write(output, voices.filter(isThere), at(frames.length, fps), stop.signal)
  } catch (error) {
    stop.abort(error)
    throw error
  } finally {
    await sources.close()
    await rm(folder, { recursive: true, force: true })
    signal?.removeEventListener("abort", abort)
  }
}

/** How far each medium is heard, in seconds from its beginning, with a little for the filters' reach. */
function heardOf(stretches: SoundStretch[], fps: number) {
  const ends = new Map<string, number>()
  for (const { src, seconds, playbackRate, volumes } of stretches) {
    const end = seconds + (volumes.length * playbackRate) / fps
    ends.set(src, Math.max(ends.get(src) ?? 0, end))
  }
  return (src: string) => Math.max(0, ends.get(src) ?? 0) + 0.5
}

/** A stretch on the samples of the output: `shift` leads from there to the samples of the source. */
type Voice = {
  name: string
  source: SoundSource
  start: number
  end: number
  shift: number
  frame: number
  volumes: number[]
  fps: number
}

function voice(
  { src, seconds, playbackRate, frame, volumes }: SoundStretch,
  source: SoundSource | undefined,
  fps: number,
) {
  if (!source) return
  const start = at(frame, fps)
  const shift = Math.round((seconds / playbackRate) * SAMPLE_RATE) - start
  const end = Math.min(at(frame + volumes.length, fps), source.samples - shift)
  const name = `${playbackRate} ${src}`
  return { name, source, start: Math.max(start, 0, -shift), end, shift, frame, volumes, fps }
}

const isThere = (voice: Voice | undefined): voice is Voice => !!voice && voice.end > voice.start

/** The order of adding decides a last bit: it must not depend on where a part of the film begins. */
function inOrder(a: Voice, b: Voice) {
  if (a.name === b.name) return a.shift - b.shift
  return a.name < b.name ? -1 : 1
}

/** The first sample of a frame. */
function at(frame: number, fps: number) {
  return Math.round((frame / fps) * SAMPLE_RATE)
}

async function write(output: string, voices: Voice[], samples: number, signal: AbortSignal) {
  const file = await open(output, "w")
  try {
    await file.write(stereoHeader(samples), 0, HEADER_BYTES, 0)
    voices.sort((a, b) => a.start - b.start)
    const sum = new Float64Array(BLOCK * 2)
    const mixed = new Int16Array(BLOCK * 2)
    const bytes = Buffer.from(mixed.buffer)
    const read = Buffer.alloc(BLOCK * 4)
    let playing: Voice[] = []
    let next = 0
    for (let from = 0; from < samples; from += BLOCK) {
      signal.throwIfAborted()
      const to = Math.min(samples, from + BLOCK)
      while (next < voices.length && voices[next]!.start < to) playing.push(voices[next++]!)
      playing.sort(inOrder)
      sum.fill(0)
      for (const one of playing) await add(one, sum, read, from, to)
      playing = playing.filter(one => one.end > to)
      clamp(sum, mixed)
      await file.write(bytes, 0, (to - from) * 4, HEADER_BYTES + from * 4)
    }
  } catch (error) {
    await file.close()
    await rm(output, { force: true })
    throw error
  }
  await file.close()
}

async function add(voice: Voice, sum: Float64Array, read: Buffer, from: number, to: number) {
  const { source, shift, frame, volumes, fps } = voice
  const start = Math.max(from, voice.start)
  const end = Math.min(to, voice.end)
  const width = source.channels * 2
  const place = source.offset + (start + shift) * width
  const { bytesRead } = await source.file.read(read, 0, (end - start) * width, place)
  const pcm = new Int16Array(read.buffer, read.byteOffset, Math.floor(bytesRead / width) * source.channels)

  let index = Math.max(0, Math.floor((start / SAMPLE_RATE) * fps) - frame - 1)
  while (at(frame + index + 1, fps) <= start) index++
  for (let sample = start; sample < end; index++) {
    const begin = at(frame + index, fps)
    const until = Math.min(end, at(frame + index + 1, fps))
    const volume = volumes[index]!
    const previous = volumes[index - 1] ?? volume
    // Silence is a cut: a sound that is switched on or off begins and ends on its sample.
    const ramp = previous === volume || !previous || !volume ? sample : Math.min(until, begin + RAMP)
    for (; sample < ramp; sample++) {
      const gain = previous + ((volume - previous) * (sample - begin)) / RAMP
      addSamples(sum, pcm, source.channels, sample - from, sample - start, 1, gain)
    }
    addSamples(sum, pcm, source.channels, sample - from, sample - start, until - sample, volume)
    sample = until
  }
}

function addSamples(
  sum: Float64Array,
  pcm: Int16Array,
  channels: number,
  to: number,
  from: number,
  count: number,
  gain: number,
) {
  if (!gain) return
  const end = Math.min(from + count, pcm.length / channels)
  const right = channels - 1
  for (let read = from * channels, write = to * 2; read < end * channels; read += channels, write += 2) {
    sum[write]! += pcm[read]! * gain
    sum[write + 1]! += pcm[read + right]! * gain
  }
}

function clamp(sum: Float64Array, mixed: Int16Array) {
  for (let i = 0; i < sum.length; i++) {
    mixed[i] = Math.round(Math.max(-32768, Math.min(32767, sum[i]!)))
  }
}
