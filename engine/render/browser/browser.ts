/*
 * Starts a Chromium process with a fresh profile, talks to it over two pipes and hands it out once
 * it has answered a first command. Closing asks it to end, waits a moment, kills the whole process
 * group and deletes the profile only after the process has exited. A failed start goes through the
 * same steps before its error is thrown. For browsers still open when this process exits, a shared
 * set of end functions does the killing and deleting.
 */
import { type ChildProcess, spawn } from "node:child_process"
import { rmSync } from "node:fs"
import { rm } from "node:fs/promises"
import type { Readable, Writable } from "node:stream"
import type { BrowserOptions, RenderBrowser } from "../types.ts"
import { chooseBrowser, isHeadlessShell } from "./browser-executable.ts"
import { browserFlags } from "./browser-flags.ts"
import { connectCdp } from "./cdp.ts"
import { pipeTransport } from "./pipe-transport.ts"
import { makeProfile } from "./profile.ts"
import { browserOver } from "./transport-browser.ts"

const START_LIMIT = 30_000
/** An orderly end lets the browser collect its own helper processes. */
const END_PATIENCE = 1000
const SIZE = { width: 1280, height: 720 }

/** Starts the installed headless browser with a profile of its own. */
export async function openBrowser(kind: "chrome" = "chrome", options: BrowserOptions = {}): Promise<RenderBrowser> {
  if (kind !== "chrome") throw new Error(`Unknown kind of browser: ${kind}`)
  const executable = chooseBrowser(options.browserExecutable)
  // Checked before the profile is made, so this error leaves nothing to clean up.
  if (options.beginFrameControl && !isHeadlessShell(executable)) {
    throw new Error(`Only the headless shell draws frame by frame, not ${executable}`)
  }

  const userDataDir = makeProfile()
  // `detached` makes the child the leader of its own group on POSIX systems, which lets one signal
  // reach its helpers. Chromium reads commands from descriptor 3 and answers on 4.
  const child = spawn(executable, browserFlags(executable, options, SIZE, userDataDir), {
    detached: true,
    stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
  })
  const started = watchProcess(child, userDataDir)
  const transport = pipeTransport(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const connection = connectCdp(transport)

  const end = async () => {
    if (!connection.isClosed()) {
      connection.browser.send("Browser.close").catch(() => {})
      await within(started.exited, END_PATIENCE)
    }
    // Needed after an orderly end as well, since helpers may still live in the group.
    started.kill()
    await started.exited
    transport.close()
    await rm(userDataDir, { recursive: true, force: true, maxRetries: 5 })
  }

  const failure = started.failure()
  // This promise also rejects long after a good start, when the time limit passes or the browser
  // ends; without a handler that would be an unhandled rejection.
  failure.catch(() => {})
  try {
    // A process that ends closes its pipe first; why it ended says more.
    await Promise.race([connection.browser.send("Browser.getVersion").catch(() => failure), failure])
  } catch (error) {
    await end()
    throw error
  }
  const target = options.beginFrameControl ? { enableBeginFrameControl: true, ...SIZE } : undefined
  const browser = browserOver(connection, SIZE, end, target)
  return { ...browser, pid: child.pid, userDataDir, beginFrameControl: Boolean(options.beginFrameControl) }
}

function watchProcess(child: ChildProcess, userDataDir: string) {
  const kill = () => {
    try {
      // A negative pid means the whole group. There is no pid if the spawn failed.
      if (child.pid) process.kill(process.platform === "win32" ? child.pid : -child.pid, "SIGKILL")
    } catch {
      // The group is gone already.
    }
  }
  // Exit handlers can't wait for promises, hence the synchronous removal.
  const forget = endWithProcess(() => {
    kill()
    rmSync(userDataDir, { recursive: true, force: true, maxRetries: 5 })
  })
  let words = ""
  child.stderr?.on("data", data => {
    words = (words + data).slice(-2000)
  })
  // A program that can't be spawned gives "error", perhaps without any "exit", so either one
  // settles the promise.
  const ended = new Promise<string>(resolve => {
    child.once("error", error => resolve(error.message))
    child.once("exit", (code, signal) => resolve(`it ended with ${signal ?? `code ${code}`}`))
  })
  return {
    kill,
    exited: ended.then(forget),
    async failure(): Promise<never> {
      const why = await within(ended, START_LIMIT)
      throw new Error(`The browser did not start: ${why ?? "it does not answer"}\n${words}`.trim())
    },
  }
}

const ends = new Set<() => void>()

/** A browser's process group and profile never outlive this process. */
function endWithProcess(end: () => void): () => void {
  // One listener serves all open browsers; it comes with the first and goes with the last.
  if (!ends.size) process.on("exit", endAll)
  ends.add(end)
  return () => {
    ends.delete(end)
    if (!ends.size) process.off("exit", endAll)
  }
}

function endAll() {
  for (const end of ends) end()
}

/**
 * Gives undefined when the time runs out first; a rejection before that is passed on.
 */
function within<T>(promise: Promise<T>, milliseconds: number): Promise<T | undefined> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<undefined>(resolve => {
    timer = setTimeout(() => resolve(undefined), milliseconds)
    // The timer alone must not keep the process alive.
    timer.unref()
  })
  return Promise.race([promise, late]).finally(() => clearTimeout(timer))
}
