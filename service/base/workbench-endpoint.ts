// Names the workbench that runs now, so that a process without a window can hand its user a link that opens there.
import { mkdirSync, readFileSync, rmSync } from "node:fs"
import { readFile, stat } from "node:fs/promises"
import { connect } from "node:net"
import { join } from "node:path"
import { refusal } from "../../contracts/failure.ts"
import { isFilled, isRecord } from "../../contracts/values.ts"
import { dataDir } from "./disk/paths.ts"
import { replaceFileSync } from "./disk/replace-file.ts"
import { ownerAlive } from "./processes/process-table.ts"

interface Running {
  pid: number
  startedAt: string
}

export type EndpointRecord = ({ port: number } & Running) | ({ kind: "desktop" } & Running)
type Endpoint = ({ port: number } | { kind: "desktop" }) & Partial<Running>

const MAX_PID = 2 ** 31 - 1
const ANSWER_MS = 1000

const recordFile = (directory: string) => join(directory, "workbench.json")

export function writeWorkbenchEndpoint(endpoint: Endpoint, { directory = dataDir() } = {}): EndpointRecord {
  const { pid = process.pid, startedAt = new Date().toISOString() } = endpoint
  const address = "kind" in endpoint ? { kind: endpoint.kind } : { port: endpoint.port }
  const record = { ...address, pid, startedAt }
  if (!isEndpointRecord(record)) throw refusal("ENDPOINT_RECORD_INVALID")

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
    // A link to the application starts it when it does not run.
    if ("kind" in record) return { kind: record.kind }
    const { port, pid } = record
    return (await answers(port)) || (await isWriter(pid, recordFile(directory))) ? { port } : null
  } catch {
    return null
  }
}

/**
 * After a restart of the machine the number of a workbench that was killed is soon another program's. Asked only when
 * the port is silent: a clock that was set would make a running workbench seem younger than its record.
 */
const isWriter = async (pid: number, file: string) => ownerAlive({ pid, birth: "" }, (await stat(file)).mtimeMs)

function answers(port: number): Promise<boolean> {
  return new Promise(resolve => {
    const socket = connect(port, "127.0.0.1")
    const end = (isOpen: boolean) => {
      socket.destroy()
      resolve(isOpen)
    }
    socket.setTimeout(ANSWER_MS, () => end(false))
    socket.once("connect", () => end(true)).once("error", () => end(false))
  })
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
