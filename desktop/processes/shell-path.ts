// An application that was started by a click has a bare PATH. The user's tools are on that of the login shell.
import { spawn as spawnProcess } from "node:child_process"
import { homedir, userInfo } from "node:os"
import { delimiter, join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"

/**
 * Startup files of an interactive shell may print text of their own, so the PATH is framed. From
 * `hello`, marker, `/usr/bin:/bin`, marker, only `/usr/bin:/bin` is taken.
 */
const MARKER = "__SORVANE_PATH__"
/** Shell frameworks must neither update themselves nor start a terminal multiplexer. */
const QUIET = { DISABLE_AUTO_UPDATE: "true", ZSH_TMUX_AUTOSTART: "false", ZSH_TMUX_AUTOSTARTED: "true" }

const commonFolders = () => [
  "/opt/homebrew/bin",
  "/usr/local/bin",
  ...[".local/bin", ".npm-global/bin", ".volta/bin", ".bun/bin"].map(folder => join(homedir(), folder)),
]

function loginShell(): string {
  // `userInfo` throws when the system has no entry for the user id.
  try {
    return process.env.SHELL || userInfo().shell || "/bin/zsh"
  } catch {
    return "/bin/zsh"
  }
}

/** Never fails. */
export function readLoginShellPath({ shell = loginShell(), spawn = spawnProcess, timeoutMs = 3000 } = {}) {
  return new Promise<string | null>(resolve => {
    // Detached, the shell leads a process group, so the timeout can kill it by negative pid
    // together with what it started. A `spawn` that throws rejects the promise, and the `catch` at
    // the end turns that into null.
    const child = spawn(shell, ["-i", "-l", "-c", `printf '%s%s%s' ${MARKER} "$PATH" ${MARKER}`], {
      detached: true,
      stdio: ["ignore", "pipe", "ignore"],
      env: { ...process.env, ...QUIET },
    })
    let output = ""
    const settle = (path: string | null) => {
      clearTimeout(timer)
      resolve(path)
    }
    const timer = setTimeout(() => {
      try {
        process.kill(-child.pid!, "SIGKILL")
      } catch {
        // It has gone by itself.
      }
      resolve(null)
    }, timeoutMs)
    child.stdout.setEncoding("utf8").on("data", part => {
      output += part
    })
    child.once("error", () => settle(null))
    // Unlike `exit`, `close` comes after the output has ended. An empty PATH gives no match, thus
    // null.
    child.once("close", () => settle(new RegExp(`${MARKER}(.+?)${MARKER}`).exec(output)?.[1] ?? null))
  }).catch(() => null)
}

interface PathExtension {
  enabled: boolean
  keepFirst?: string[]
  waitMs?: number
  read?(): Promise<string | null>
  fallback?: string[]
  env?: NodeJS.ProcessEnv
  log?(warning: string): void
}

/** An answer that comes after `waitMs` still counts, but is not waited for. */
export async function extendPathFromLoginShell(options: PathExtension): Promise<void> {
  const { keepFirst = [], waitMs = 1500, read = readLoginShellPath, env = process.env, log = console.warn } = options
  if (!options.enabled) return
  // The first mention of a folder decides its place: with `/app/bin` kept first, a path of
  // `/usr/bin:/app/bin` becomes `/app/bin:/usr/bin`.
  const merge = (...paths: (string | undefined)[]) => {
    const folders = [...keepFirst, ...paths.flatMap(path => path?.split(delimiter) ?? [])]
    env.PATH = [...new Set(folders.filter(Boolean))].join(delimiter)
  }
  // Done before any waiting, so the common folders are there even if the shell gives no answer.
  merge(env.PATH, ...(options.fallback ?? commonFolders()))
  const reading = Promise.resolve()
    .then(() => read())
    .then(
      path =>
        path
          ? merge(path, env.PATH)
          : log("[shell-path] login shell PATH unavailable; using common install directories"),
      () => log("[shell-path] reading the login shell PATH failed; using common install directories"),
    )
  // The race ends the wait, not the reading: with the defaults, an answer after 2 seconds still
  // changes `env.PATH` though this function returned at 1.5.
  await Promise.race([reading, delay(waitMs)])
}
