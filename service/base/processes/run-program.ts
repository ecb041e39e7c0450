// Outside programs, run without a shell.
import { type ChildProcess, spawn } from "node:child_process"
import path from "node:path"
import { errorSaying, failure, refusal, sourceSentence } from "../../../contracts/failure.ts"
import { appDir } from "../disk/paths.ts"
import { previewTrace } from "./preview-trace.ts"
import { endGroupWithChild, signalGroup } from "./process-group.ts"
import { registerTaskChild } from "./process-tree.ts"

const STDOUT_LIMIT = 2_000_000
const STDERR_LIMIT = 500_000
const KILL_AFTER_MS = 5000
const STREAM_GRACE_MS = 1000
const MAX_TIMER_MS = 2 ** 31 - 1

export interface RunOptions {
  input?: string | Uint8Array
  cwd?: string
  /** Milliseconds until the child is stopped; 0 or less: no limit. */
  timeout?: number
  signal?: AbortSignal
  onOutput?: (text: string, stream: "stdout" | "stderr") => void
  env?: NodeJS.ProcessEnv
  stopSignal?: NodeJS.Signals
  /** A stop through `signal` completes like a normal exit: how a screen recording is ended. */
  resolveOnAbort?: boolean
  /** For a program that starts others, as an agent tool does: whatever it has started ends with it. */
  group?: boolean
}

export interface RunResult {
  stdout: string
  stderr: string
}

/** Runs an outside program without a shell. Failures carry the collected output and never show the arguments. */
export async function run(command: string, args: string[] = [], options: RunOptions = {}): Promise<RunResult> {
  const { input, cwd = appDir(), timeout = 120_000, signal, onOutput, env = process.env } = options
  const { stopSignal = "SIGTERM", resolveOnAbort = false } = options
  const detached = options.group === true && process.platform !== "win32"
  if (signal?.aborted) throw signal.reason

  const executable = mediaCommand(command, args, env)
  const isMedia = command === "ffmpeg" || command === "ffprobe"
  const startedAt = Date.now()
  let child: ChildProcess
  try {
    child = spawn(executable, args, { cwd, env: childEnvironment(executable, env), stdio: "pipe", detached })
  } catch (error) {
    throw withOutput(error, { stdout: "", stderr: "" })
  }
  if (isMedia) {
    previewTrace("media:start", { command, childPid: child.pid, versionQuery: args.includes("-version") })
  }
  registerTaskChild(child, detached, command)
  if (detached) endGroupWithChild(child)
  const kill = (signal: NodeJS.Signals) => (detached ? signalGroup(child, signal) : child.kill(signal))

  const output = collectOutput(child, onOutput)
  return new Promise((resolve, reject) => {
    let stopReason: Error | undefined
    const timers: NodeJS.Timeout[] = []
    const hasExited = () => child.exitCode !== null || child.signalCode !== null

    // A grandchild that inherited the streams would keep the run waiting for as long as it lives.
    const closeStreamsSoon = () => {
      const close = () => {
        child.stdout?.destroy()
        child.stderr?.destroy()
      }
      timers.push(setTimeout(close, STREAM_GRACE_MS))
    }
    const stop = (reason: Error) => {
      if (hasExited()) return closeStreamsSoon()
      if (stopReason) return
      stopReason = reason
      kill(stopSignal)
      timers.push(setTimeout(() => kill("SIGKILL"), KILL_AFTER_MS))
    }
    const onAbort = () =>
      stop(signal?.reason instanceof Error ? signal.reason : refusal("OPERATION_ENDED", { status: 409 }))
    const release = () => {
      for (const timer of timers) clearTimeout(timer)
      signal?.removeEventListener("abort", onAbort)
    }

    if (timeout > 0) {
      const expire = () => stop(refusal("PROGRAM_TIMEOUT", { status: 500, params: { program: command } }))
      timers.push(setTimeout(expire, Math.min(timeout, MAX_TIMER_MS)))
    }
    signal?.addEventListener("abort", onAbort, { once: true })

    child.on("error", error => {
      if (child.pid !== undefined) return
      release()
      reject(withOutput(error, output()))
    })
    child.on("exit", () => {
      if (stopReason || detached) closeStreamsSoon()
    })
    child.on("close", code => {
      if (child.pid === undefined) return
      if (isMedia) {
        previewTrace("media:end", { command, childPid: child.pid, code, elapsedMs: Date.now() - startedAt })
      }
      release()
      const result = output()
      if (stopReason && !(resolveOnAbort && signal?.aborted)) reject(withOutput(stopReason, result))
      else if (!stopReason && code !== 0) {
        const tail = (result.stderr || result.stdout).slice(-2000)
        reject(withOutput(programFailure(command, code, tail), result))
      } else resolve(result)
    })
    child.stdin?.on("error", () => {}) // the child may end without reading
    child.stdin?.end(input)
  })
}

/** Its own words stay out of the sentence for readers. */
function programFailure(program: string, status: number | null, words: string): Error {
  const params = { program, code: String(status) }
  return errorSaying(`${sourceSentence("PROGRAM_FAILED", params)}：${words}`, { errorKey: "PROGRAM_FAILED", params })
}

function collectOutput(child: ChildProcess, onOutput: RunOptions["onOutput"]): () => RunResult {
  const collect = (stream: "stdout" | "stderr", limit: number) => {
    const tail = keepTail(limit)
    // Decoded as one stream: a character may arrive in two pieces.
    child[stream]?.setEncoding("utf8").on("data", (text: string) => {
      tail.add(text)
      onOutput?.(text, stream)
    })
    return tail
  }
  const stdout = collect("stdout", STDOUT_LIMIT)
  const stderr = collect("stderr", STDERR_LIMIT)
  return () => ({ stdout: stdout.text(), stderr: stderr.text() })
}

function keepTail(limit: number) {
  let kept = ""
  return {
    add(text: string) {
      kept += text
      if (kept.length > 2 * limit) kept = kept.slice(-limit)
    },
    text: () => kept.slice(-limit),
  }
}

function withOutput(error: unknown, output: RunResult): unknown {
  return error instanceof Error && Object.isExtensible(error) ? Object.assign(error, output) : error
}

/** The installed media tools lack some encoders: calls that need those go to the compositor's own FFmpeg. */
export function mediaCommand(command: string, args: string[] = [], env: NodeJS.ProcessEnv = process.env): string {
  if (command === "ffprobe") return env.QUENLOMIR_FFPROBE || command
  if (command !== "ffmpeg") return command
  const encodes = args.some(argument => /^lib(?:x264|x265|vpx|fdk_aac)/.test(argument))
  return (encodes && env.QUENLOMIR_VIDEO_FFMPEG) || env.QUENLOMIR_FFMPEG || command
}

function childEnvironment(executable: string, env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  if (process.platform !== "darwin" || executable !== env.QUENLOMIR_VIDEO_FFMPEG) return env
  return { ...env, DYLD_LIBRARY_PATH: path.dirname(executable) }
}

export interface MediaStream {
  codec_type: string
  codec_name?: string
  width?: number
  height?: number
  [field: string]: unknown
}

export interface MediaInfo {
  streams: MediaStream[]
  format: { duration: string; [field: string]: unknown }
}

/** Whoever opens one reads the files that it names, and a text may call itself `film.mp4`. */
const PLAYLISTS = ["hls", "dash", "concat", "imf", "sdp"]

export async function probe(file: string): Promise<MediaInfo> {
  const { stdout } = await run("ffprobe", ["-v", "error", "-show_format", "-show_streams", "-of", "json", file])
  const info: MediaInfo = JSON.parse(stdout)
  if (PLAYLISTS.includes(String(info.format?.format_name))) {
    throw failure("MEDIA_PLAYLIST", { status: 400 })
  }
  return info
}
