// The small helpers that nearly every service module uses.
import { type ChildProcess, spawn } from "node:child_process"
import { renameSync } from "node:fs"
import { mkdir, open, readFile, rm } from "node:fs/promises"
import path from "node:path"
import { registerTaskChild } from "../tasks/process-tree.ts"
import { sha256 } from "./digest.ts"
import { appDir, publicDir } from "./paths.ts"
import { previewTrace } from "./preview-trace.ts"

export const ROOT = appDir()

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
}

export interface RunResult {
  stdout: string
  stderr: string
}

/** Runs an outside program without a shell. Failures carry the collected output and never show the arguments. */
export async function run(command: string, args: string[] = [], options: RunOptions = {}): Promise<RunResult> {
  const { input, cwd = ROOT, timeout = 120_000, signal, onOutput, env = process.env } = options
  const { stopSignal = "SIGTERM", resolveOnAbort = false } = options
  if (signal?.aborted) throw signal.reason

  const executable = mediaCommand(command, args, env)
  const isMedia = command === "ffmpeg" || command === "ffprobe"
  const startedAt = Date.now()
  let child: ChildProcess
  try {
    child = spawn(executable, args, { cwd, env: childEnvironment(executable, env), stdio: "pipe" })
  } catch (error) {
    throw withOutput(error, { stdout: "", stderr: "" })
  }
  if (isMedia) {
    previewTrace("media:start", { command, childPid: child.pid, versionQuery: args.includes("-version") })
  }
  registerTaskChild(child, false, command)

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
      child.kill(stopSignal)
      timers.push(setTimeout(() => child.kill("SIGKILL"), KILL_AFTER_MS))
    }
    const onAbort = () => stop(signal?.reason instanceof Error ? signal.reason : new Error("操作已结束"))
    const release = () => {
      for (const timer of timers) clearTimeout(timer)
      signal?.removeEventListener("abort", onAbort)
    }

    if (timeout > 0) {
      const expire = () => stop(new Error(`${command} 处理超时，已停止。可保留当前资料后重试。`))
      timers.push(setTimeout(expire, Math.min(timeout, MAX_TIMER_MS)))
    }
    signal?.addEventListener("abort", onAbort, { once: true })

    child.on("error", error => {
      if (child.pid !== undefined) return
      release()
      reject(withOutput(error, output()))
    })
    child.on("exit", () => {
      if (stopReason) closeStreamsSoon()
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
        reject(withOutput(new Error(`${command} 执行失败 (${code})：${tail}`), result))
      } else resolve(result)
    })
    child.stdin?.on("error", () => {}) // the child may end without reading
    child.stdin?.end(input)
  })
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

export async function probe(file: string): Promise<MediaInfo> {
  const { stdout } = await run("ffprobe", ["-v", "error", "-show_format", "-show_streams", "-of", "json", file])
  return JSON.parse(stdout)
}

/** Reads without checking: each caller checks at its own border. Some editors begin a file with a byte order mark. */
export async function readJson<T = any>(file: string): Promise<T> {
  return JSON.parse((await readFile(file, "utf8")).replace(/^\uFEFF/, ""))
}

let writes = 0

/** Readers, and a machine that lost its power, find the old record or the new one, never a part. */
export async function writeJson(file: string, value: unknown): Promise<void> {
  const text = `${JSON.stringify(value, null, 2)}\n`
  const temporary = `${file}.${process.pid}.${++writes}.tmp`
  await mkdir(path.dirname(file), { recursive: true })
  try {
    const handle = await open(temporary, "w")
    try {
      await handle.writeFile(text)
      await handle.sync()
    } finally {
      await handle.close()
    }
    // At once: left to itself it could still happen when this process has ended and its lock is another's.
    renameSync(temporary, file)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
}

/** Equal for values that differ only in the order of their keys. */
export function contentFingerprint(value: unknown): string {
  const json = JSON.stringify(value)
  if (json === undefined) throw new Error("请求内容无法计算指纹")
  return sha256(JSON.stringify(JSON.parse(json), (_, member) => sortKeys(member)))
}

function sortKeys(value: unknown): unknown {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return value
  const byCodeUnit = ([a]: [string, unknown], [b]: [string, unknown]) => (a < b ? -1 : 1)
  return Object.fromEntries(Object.entries(value).sort(byCodeUnit))
}

/** Uploads deliver the bytes of a UTF-8 file name as if each were a character. */
export function decodeUploadName(value: string): string {
  if (/[^\0-\xff]/.test(value)) return value
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(Buffer.from(value, "latin1"))
  } catch {
    return value
  }
}

/** A plain file name inside a folder of the public tree. */
export function localAsset(name: string, folder = "music"): string {
  if (typeof name !== "string" || !name || name !== path.basename(name) || name.startsWith(".")) {
    throw new Error("请选择素材库中的文件")
  }
  return path.join(publicDir(), folder, name)
}
