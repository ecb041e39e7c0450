// The samples behind an address: fetched once, decoded once, and stretched once for each playback rate.
import { spawn } from "node:child_process"
import { createWriteStream } from "node:fs"
import { type FileHandle, open } from "node:fs/promises"
import { availableParallelism } from "node:os"
import { join } from "node:path"
import { Readable } from "node:stream"
import { pipeline } from "node:stream/promises"
import { fileURLToPath } from "node:url"
import { assertMayRead, fetchAllowed, type MayRead, SELF_CONTAINED } from "../media-access.ts"
import { type PcmPlace, pcmPlace, SAMPLE_RATE } from "./sound-wav.ts"

export type SoundSource = PcmPlace & { file: FileHandle; path: string }

type SourceOptions = {
  folder: string
  ffmpeg: string
  signal: AbortSignal
  mayRead: MayRead
  /** How much of a medium is heard, in seconds from its beginning; the rest is not decoded. */
  heard(src: string): number
}

export function soundSources({ folder, ffmpeg, signal, mayRead, heard }: SourceOptions) {
  const jobs = new Map<string, Promise<SoundSource | undefined>>()
  const files: FileHandle[] = []
  let names = 0
  const fresh = () => join(folder, `${names++}`)
  const inTurn = turns(availableParallelism())

  /** Nothing for a medium without a sound track. */
  function source(src: string, playbackRate: number): Promise<SoundSource | undefined> {
    const key = `${playbackRate} ${src}`
    const job = jobs.get(key) ?? (playbackRate === 1 ? inTurn(() => decode(src)) : stretch(src, playbackRate))
    jobs.set(key, job)
    return job
  }

  async function decode(src: string) {
    try {
      assertMayRead(src, mayRead)
      const path = localPath(src) ?? (await download(src))
      return (await samplesOf(path)) ?? (await decoded(path, heard(src)))
    } catch (error) {
      if (signal.aborted) throw signal.reason
      if (error instanceof NoSoundTrack) return
      const reason = error instanceof Error ? error.message : String(error)
      const message = `Could not read the sound of ${src.length > 300 ? `${src.slice(0, 100)}…` : src}: ${reason}`
      // A full disk or a missing ffmpeg says nothing about the sound.
      throw error instanceof Error && "syscall" in error ? new Error(message) : new UnreadableSound(message)
    }
  }

  async function samplesOf(path: string) {
    const file = await open(path)
    files.push(file)
    const place = await pcmPlace(file)
    return place && { ...place, file, path }
  }

  async function download(src: string) {
    const path = fresh()
    await pipeline(await request(src, mayRead, signal), createWriteStream(path), { signal })
    return path
  }

  async function decoded(path: string, seconds: number) {
    // Time stamps count: a sound track may begin later than its picture. More than two channels are mixed down here,
    // one channel becomes two in the mix, where it keeps its loudness.
    const filter = `aresample=${SAMPLE_RATE}:async=1:first_pts=0,aformat=sample_fmts=s16:channel_layouts=stereo|mono`
    const input = [...SELF_CONTAINED, "-i", `file:${path}`, "-map", "0:a:0?", "-af", filter, "-t", seconds.toFixed(6)]
    const { path: wav, said } = await convert(input)
    const source = await samplesOf(wav)
    // A track that begins before zero, as Opus does in WebM, has moved everything: players leave that beginning out.
    const early = Math.round(Number(/\bstart: -([\d.]+)/.exec(said)?.[1] ?? 0) * SAMPLE_RATE)
    return source && later(source, Math.min(early, source.samples))
  }

  async function stretch(src: string, playbackRate: number) {
    const original = await source(src, 1)
    if (!original) return
    const { samples, offset, channels, path } = original
    const length = Math.min(samples, Math.ceil(heard(src) * SAMPLE_RATE))
    const raw = ["-f", "s16le", "-ar", `${SAMPLE_RATE}`, "-ac", `${channels}`, "-skip_initial_bytes", `${offset}`]
    const filter = `apad=pad_dur=1,${tempos(playbackRate)},atrim=end_sample=${Math.round(length / playbackRate)}`
    const input = [...raw, "-t", `${length / SAMPLE_RATE}`, "-i", `file:${path}`, "-af", filter]
    return inTurn(async () => samplesOf((await convert(input)).path))
  }

  async function convert(args: string[]) {
    const path = fresh()
    const output = ["-c:a", "pcm_s16le", "-fflags", "+bitexact", "-f", "wav", `file:${path}`]
    const said = await run(ffmpeg, ["-hide_banner", "-nostdin", "-nostats", "-vn", ...args, ...output], signal)
    return { path, said }
  }

  return {
    source,
    async close() {
      await Promise.allSettled(jobs.values())
      await Promise.allSettled(files.map(file => file.close()))
    },
  }
}

function later(source: SoundSource, samples: number): SoundSource {
  const offset = source.offset + samples * source.channels * 2
  return { ...source, offset, samples: source.samples - samples }
}

/** Lets a number of tasks run side by side; the others wait. */
function turns(places: number) {
  const waiting: (() => void)[] = []
  return async <T>(task: () => Promise<T>) => {
    if (places > 0) places--
    else await new Promise<void>(resolve => waiting.push(resolve))
    try {
      return await task()
    } finally {
      const next = waiting.shift()
      if (next) next()
      else places++
    }
  }
}

class NoSoundTrack extends Error {}
export class UnreadableSound extends Error {}

function localPath(src: string) {
  if (src.startsWith("file:")) return fileURLToPath(src)
  return /^[a-z][a-z\d+.-]+:/i.test(src) ? undefined : src
}

async function request(address: string, mayRead: MayRead, signal: AbortSignal): Promise<AsyncIterable<Uint8Array>> {
  const answer = await fetchAllowed(address, mayRead, signal)
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`)
  return answer.body ? Readable.fromWeb(answer.body as any) : Readable.from([])
}

/**
 * One step of the filter blends well between half and double speed. It begins in the middle of its first window of
 * 2048 samples: half a window of silence before keeps every moment in its place.
 */
function tempos(rate: number): string {
  const steps = Math.max(1, Math.ceil(Math.abs(Math.log2(rate)) - 1e-9))
  return Array(steps)
    .fill(`adelay=1024S:all=1,atempo=${rate ** (1 / steps)}`)
    .join(",")
}

function run(ffmpeg: string, args: string[], signal: AbortSignal) {
  return new Promise<string>((resolve, reject) => {
    signal.throwIfAborted()
    const child = spawn(ffmpeg, args, { stdio: ["ignore", "ignore", "pipe"] })
    const stop = () => child.kill("SIGKILL")
    signal.addEventListener("abort", stop, { once: true })
    let said = ""
    child.stderr.setEncoding("utf8").on("data", text => {
      said = (said + text).slice(0, 100_000)
    })
    child.on("error", reject)
    child.on("close", code => {
      signal.removeEventListener("abort", stop)
      if (signal.aborted) reject(signal.reason)
      else if (code === 0) resolve(said)
      else if (/does not contain any stream/i.test(said)) reject(new NoSoundTrack())
      else reject(new Error(lastLine(said).replace(/^file:\S+: /, "") || `the decoder ended with ${code}`))
    })
  })
}

function lastLine(text: string): string {
  return text.trim().split("\n").at(-1)!
}
