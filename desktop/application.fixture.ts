// For tests: the built application as a process of its own, with its window in a headless browser. With
// SORVANE_TEST_WINDOWS=1 the windows are real ones, on the display of the test.
import assert from "node:assert/strict"
import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { delimiter, join } from "node:path"
import { setTimeout as pause } from "node:timers/promises"
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js"
import { type Browser, chromium, type Page } from "playwright-core"
import { findFullBrowser } from "../engine/render/browser/browser-executable.ts"
import { connectAgent } from "../service/agents/mcp/agent.fixture.ts"
import { scratchWorkspace, skipIntroduction } from "../service/api/http/server.fixture.ts"
import { appDir, dataDir } from "../service/base/disk/paths.ts"

export const PATIENCE_MS = 120_000
export type Application = ReturnType<typeof startApplication>

/** Also the user's own: links are registered there, and the system's dialogs are a script. */
export async function scratchDesktop() {
  assert.ok(findFullBrowser(), "the desktop application needs chromium")
  const root = scratchWorkspace()
  const [bin, asked, answer] = ["bin", "asked.txt", "answer.sh"].map(name => join(root, name))
  mkdirSync(bin)
  writeFileSync(asked, "")
  writeFileSync(answer, "exit 1")
  writeFileSync(join(bin, "zenity"), `#!/bin/sh\necho "$@" >> '${asked}'\n. '${answer}'\n`, { mode: 0o755 })
  Object.assign(process.env, {
    XDG_DATA_HOME: join(root, "share"),
    XDG_CONFIG_HOME: join(root, "config"),
    PATH: bin + delimiter + process.env.PATH,
    DISPLAY: process.env.DISPLAY ?? ":65000",
    LANGUAGE: "en_US",
  })
  await skipIntroduction()
  return {
    root,
    dialogsShown: () => readFileSync(asked, "utf8"),
    /** Null leaves the dialog. */
    answerDialogs: (text: string | null) => writeFileSync(answer, text === null ? "exit 1" : `echo '${text}'`),
  }
}

export async function until<Value>(read: () => Value | Promise<Value>, what = String(read)) {
  for (const deadline = Date.now() + PATIENCE_MS; Date.now() < deadline; await pause(50)) {
    const value = await read()
    if (value) return value as Exclude<Awaited<Value>, false | undefined | null>
  }
  throw new Error(`never: ${what}`)
}

const portFile = () => join(dataDir(), "shell", "windows", "DevToolsActivePort")

export function startApplication(args: string[] = [], env: NodeJS.ProcessEnv = {}) {
  const windows = process.env.SORVANE_TEST_WINDOWS ? [] : ["--headless"]
  const child = spawn(process.execPath, [join(appDir(), "dist", "desktop", "main.js"), ...windows, ...args], {
    env: { ...process.env, ...env },
  })
  const ended = once(child, "exit").then(([code]) => code as number | null)
  const isRunning = () => child.exitCode === null && child.signalCode === null
  let output = ""
  for (const stream of [child.stdout, child.stderr]) stream.on("data", part => (output += part))
  return {
    child,
    ended,
    isRunning,
    output: () => output,
    async ready(): Promise<void> {
      await until(() => output.includes("desktop-ready") || !isRunning())
      assert.ok(isRunning(), output)
      await until(() => existsSync(join(dataDir(), "workbench.json")))
    },
    async kill(): Promise<void> {
      child.kill("SIGKILL")
      await ended
      await until(() => !processesOfThisTest().length)
    },
  }
}

let connection: Browser | undefined

/** A driver that has seen its page crash would hold up the page that follows. */
export const leavePage = async () => connection?.close()

/** The application needs `--remote-debugging-port=0` for it. */
export async function workbenchPage(): Promise<Page> {
  // Each attempt connects anew: a page that was crashed or changing when the driver came is never shown to it.
  async function find() {
    await leavePage()
    const port = parseInt(readFileSync(portFile(), "utf8"), 10)
    connection = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
    const pages = connection.contexts()[0].pages()
    return pages.find(page => /\.localhost\/(?!\.shell)/.test(page.url()))
  }
  const page = await until(() => find().catch(() => undefined), "the workbench's page")
  page.setDefaultTimeout(PATIENCE_MS)
  return page
}

export const hostRecord = (): { url: string; token: string } =>
  JSON.parse(readFileSync(join(dataDir(), "mcp-host.json"), "utf8"))

export function hostedAgent() {
  const { url, token } = hostRecord()
  const requestInit = { headers: { Authorization: `Bearer ${token}` } }
  return connectAgent(new StreamableHTTPClientTransport(new URL("/mcp", url), { requestInit }))
}

/** All but this one that were started with its data folder. A browser's children show it in their arguments. */
export function processesOfThisTest(): { pid: number; command: string }[] {
  return readdirSync("/proc").flatMap(name => {
    try {
      const [command, environment] = ["cmdline", "environ"].map(file => readFileSync(`/proc/${name}/${file}`, "utf8"))
      const isOurs = Number(name) > 0 && Number(name) !== process.pid && (command + environment).includes(dataDir())
      return isOurs ? [{ pid: Number(name), command: command.replaceAll("\0", " ") }] : []
    } catch {
      // It has ended meanwhile.
      return []
    }
  })
}
