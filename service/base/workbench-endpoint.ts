// Names the workbench that runs now, so that a process without a window can hand its user a link that opens there.
import { mkdirSync, readFileSync, rmSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { isFilled, isRecord } from "../../contracts/values.ts"
import { dataDir } from "./disk/paths.ts"
import { replaceFileSync } from "./disk/replace-file.ts"

interface Running {
  pid: number
  startedAt: string
}

export type EndpointRecord = ({ port: number } & Running) | ({ kind: "desktop" } & Running)
export type Endpoint = ({ port: number } | { kind: "desktop" }) & Partial<Running>

const MAX_PID = 2 ** 31 - 1

const recordFile = (directory: string) => join(directory, "workbench.json")

export function writeWorkbenchEndpoint(endpoint: Endpoint, { directory = dataDir() } = {}): EndpointRecord {
  const { pid = process.pid, startedAt = new Date().toISOString() } = endpoint
  const address = "kind" in endpoint ? { kind: endpoint.kind } : { port: endpoint.port }
  const record = { ...address, pid, startedAt }
  if (!isEndpointRecord(record)) throw new Error("工作台端点登记无效")

  mkdirSync(directory, { recursive: true })
  replaceFileSync(recordFile(directory), `${JSON.stringify(record)}\n`, { mode: 0o600 })
  return record
}

/** The running workbench, or null. A record that its process left behind stays for the next writer. */
export async function readWorkbenchEndpoint({
  directory = dataDir(),
  probe = (pid: number): unknown => process.kill(pid, 0),
} = {}): Promise<{ port: number } | { kind: "desktop" } | null> {
  try {
    const record = JSON.parse(await readFile(recordFile(directory), "utf8"))
    if (!isEndpointRecord(record) || (await probe(record.pid)) === false) return null
    return "kind" in record ? { kind: record.kind } : { port: record.port }
  } catch {
    return null
  }
}

/** Removes the record only when it names that process. Synchronous, for handlers of the process's end. */
export function cleanupWorkbenchEndpoint(pid = process.pid, { directory = dataDir() } = {}): boolean {
  if (!isInteger(pid, MAX_PID)) return false
  try {
    const file = recordFile(directory)
    if (JSON.parse(readFileSync(file, "utf8"))?.pid !== pid) return false
    rmSync(file)
    return true
  } catch {
    return false
  }
}

function isEndpointRecord(value: unknown): value is EndpointRecord {
  if (!isRecord(value)) return false
  const { kind, port, pid, startedAt } = value
  const hasAddress = "kind" in value ? kind === "desktop" : isInteger(port, 65_535)
  const hasTime = isFilled(startedAt) && !Number.isNaN(Date.parse(startedAt))
  return hasAddress && isInteger(pid, MAX_PID) && hasTime
}

function isInteger(value: unknown, max: number): boolean {
  return Number.isInteger(value) && (value as number) >= 1 && (value as number) <= max
}
