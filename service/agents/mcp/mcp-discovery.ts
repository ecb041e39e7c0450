// How programs outside the application find its host: a small record that holds the address and the token.
import { randomUUID } from "node:crypto"
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises"
import { homedir } from "node:os"
import path from "node:path"
import { APP_BUNDLE_ID, APP_USER_DATA_NAME, LEGACY_APP_DIR_NAME } from "../../../contracts/app-constants.ts"
import { type Fields, isRecord } from "../../../contracts/values.ts"

export const MCP_HOST_PROTOCOL = 1
/**
 * 47317 to 47326, in the order in which they are offered when only a token is known.
 */
export const MCP_HOST_PORTS: readonly number[] = Array.from({ length: 10 }, (_, index) => 47317 + index)
export const MCP_DISCOVERY_FILE = "mcp-host.json"

/**
 * Only the literal loopback address over plain http passes, so a token is not paired with another
 * machine; even localhost fails.
 */
const HOST_URL = /^http:\/\/127\.0\.0\.1:\d+\/mcp$/

type DiscoveryRecord = {
  app: "sorvane"
  protocol: number
  url: string
  port: number
  token: string
  pid: number
  version: string
  instance: string
  startedAt: string
}

type HostCandidate = Fields & { url: string; token: string }

export const hostUrl = (port: number) => `http://127.0.0.1:${port}/mcp`

/**
 * The record is written under a unique name in the same folder and then renamed over the old one,
 * so a reader finds either the old record or the new one, whole.
 */
export async function writeDiscovery(folder: string, record: DiscoveryRecord): Promise<void> {
  await mkdir(folder, { recursive: true })
  const file = path.join(folder, MCP_DISCOVERY_FILE)
  const temporary = `${file}.${randomUUID()}.tmp`
  try {
    // The record holds the token, hence a mode for the owner alone, set as the file is created.
    await writeFile(temporary, `${JSON.stringify(record, null, 2)}\n`, { flag: "wx", mode: 0o600 })
    await rename(temporary, file)
  } finally {
    // After a successful rename this name is gone, which force tolerates; after a failure it
    // removes what was left.
    await rm(temporary, { force: true })
  }
}

export async function readDiscovery(folder: string): Promise<Fields | undefined> {
  try {
    const record = JSON.parse(await readFile(path.join(folder, MCP_DISCOVERY_FILE), "utf8"))
    return isRecord(record) ? record : undefined
  } catch {
    return undefined
  }
}

type Machine = { env?: NodeJS.ProcessEnv; platform?: NodeJS.Platform; home?: string }

export function mcpHostDiscoveryFiles(machine: Machine = {}): string[] {
  const { env = process.env, platform = process.platform, home = homedir() } = machine
  if (env.SORVANE_MCP_DISCOVERY) return [env.SORVANE_MCP_DISCOVERY]
  // The separator follows the platform asked about, not the running one, so Windows paths can be
  // worked out anywhere.
  const { join } = platform === "win32" ? path.win32 : path.posix
  return roots().flatMap(root =>
    [APP_USER_DATA_NAME, LEGACY_APP_DIR_NAME].map(name => join(root, name, MCP_DISCOVERY_FILE)),
  )

  function roots(): string[] {
    if (platform === "win32") return [env.APPDATA || join(home, "AppData", "Roaming")]
    if (platform !== "darwin") return [env.XDG_CONFIG_HOME || join(home, ".config")]
    // Two roots with two folder names each make four candidates on macOS, the container's first.
    const container = join(home, "Library", "Containers", APP_BUNDLE_ID, "Data")
    return [container, home].map(root => join(root, "Library", "Application Support"))
  }
}

type DiscoveryOptions = Machine & {
  timeoutMs?: number
  signal?: AbortSignal
  readFile?: (file: string, options: { encoding: "utf8"; signal?: AbortSignal }) => Promise<string>
  /** Reads all candidates at once: one record, or nothing, for each. */
  readDiscovery?: (files: string[]) => Promise<unknown[]> | unknown[]
}

/** Newest first. Whether one of them still runs shows only when it is called. */
export async function discoverMcpHosts(options: DiscoveryOptions = {}): Promise<HostCandidate[]> {
  const { SORVANE_MCP_TOKEN: token, SORVANE_MCP_URL: url = "" } = options.env ?? process.env
  // A token in the environment ends the search before any file is read.
  if (token) return (HOST_URL.test(url) ? [url] : MCP_HOST_PORTS.map(hostUrl)).map(url => ({ url, token }))

  const files = mcpHostDiscoveryFiles(options)
  const records = await (options.readDiscovery?.(files) ?? Promise.all(files.map(file => readInTime(file, options))))
  const started = ({ startedAt }: HostCandidate) => String(startedAt ?? "")
  // The dates are compared as text, so the order holds for stamps of one format. For "2025" and
  // "2026" the result is 1 - 0, which puts 2026 first; a record without a date goes last.
  return records.filter(isCandidate).sort((a, b) => Number(started(a) < started(b)) - Number(started(a) > started(b)))
}

function isCandidate(record: unknown): record is HostCandidate {
  if (!isRecord(record)) return false
  const { url, token } = record
  return typeof url === "string" && HOST_URL.test(url) && typeof token === "string" && token !== ""
}

/** A read of another application's container may hang until the user has answered the system's question. */
async function readInTime(file: string, options: DiscoveryOptions): Promise<unknown> {
  const { timeoutMs = 1200, signal, readFile: read = readFile } = options
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, reject) => {
    // A quarter of the limit, held between 1 and 200 ms: the default 1200 gives 300 and so 200,
    // while 400 gives 100.
    timer = setTimeout(reject, Math.max(1, Math.min(200, timeoutMs / 4)))
  })
  try {
    // A read that loses the race is not stopped, only ignored. Broken JSON ends like a missing
    // file, as undefined, which isCandidate then drops.
    return JSON.parse(await Promise.race([read(file, { encoding: "utf8", signal }), late]))
  } catch {
    return undefined
  } finally {
    clearTimeout(timer)
  }
}
