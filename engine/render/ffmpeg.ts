import { spawn } from "node:child_process"
import { join } from "node:path"

/** Without the second, ffmpeg calls it a success when the disk was full at the end. */
export const LOUD = ["-v", "error", "-xerror"]

/** In the given folder, else on the PATH. */
export function ffmpegProgram(binariesDirectory: string | null | undefined): string {
  return binariesDirectory ? join(binariesDirectory, "ffmpeg") : "ffmpeg"
}

type Ffmpeg = { stdin: NodeJS.WritableStream; done: Promise<void> }

/** Fails with ffmpeg's own words; ends it when the signal aborts. */
export function runFfmpeg(
  args: string[],
  { binariesDirectory, signal }: { binariesDirectory?: string | null; signal: AbortSignal },
): Ffmpeg {
  const child = spawn(ffmpegProgram(binariesDirectory), args, { stdio: ["pipe", "ignore", "pipe"] })
  const kill = () => void child.kill("SIGKILL")
  signal.addEventListener("abort", kill, { once: true })
  process.on("exit", kill)
  let words = ""
  child.stderr.on("data", data => {
    words = (words + data).slice(-2000)
  })
  // What a broken pipe means is known from the end of the process.
  child.stdin.on("error", () => {})
  const done = new Promise<void>((resolve, reject) => {
    child.once("error", error => reject(new Error(`ffmpeg could not be started: ${error.message}`)))
    child.once("close", (code, killer) => {
      if (signal.aborted) reject(signal.reason)
      else if (code === 0) resolve()
      else reject(new Error(`ffmpeg ended with ${killer ?? `code ${code}`}: ${words.trim() || "it gave no reason"}`))
    })
  }).finally(() => {
    signal.removeEventListener("abort", kill)
    process.off("exit", kill)
  })
  done.catch(() => {})
  return { stdin: child.stdin, done }
}
