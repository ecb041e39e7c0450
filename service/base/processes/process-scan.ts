// Brings a record up to date with the process table: identities that were not known, members that nobody registered,
// and ids that name other processes by now.
import { statSync, utimesSync } from "node:fs"
import { type ProcessEntry, type ProcessRecord, saveProcessRecord } from "./process-record.ts"
import { isOfEarlierBoot, type ProcessRow, readProcessTable, startedBy } from "./process-table.ts"

type ScanReason = "manual" | "fallback" | "cancel"

const KEPT_WARNINGS = 8

export async function scanTaskMembers<T extends ProcessRecord | undefined>(
  record: T,
  file: string,
  reason: ScanReason = "manual",
  read: () => Promise<ProcessRow[]> = readProcessTable,
): Promise<T> {
  if (record) await refreshRecord(record, file, reason, read)
  return record
}

/** False when there was no table to go by: the record is then as good as its registrations. */
export async function refreshRecord(
  record: ProcessRecord,
  file: string,
  reason: ScanReason,
  read: () => Promise<ProcessRow[]> = readProcessTable,
): Promise<boolean> {
  if (process.platform === "win32") return false
  const savedAt = lastSave(file)
  const before = new Map(record.entries.map(entry => [entry, entry.exited]))
  let rows: ProcessRow[]
  try {
    rows = await read()
  } catch (error) {
    noteFailure(record, reason, error)
    // No news of any process: entries without an identity are judged by when they were really saved.
    const time = lastSave(file) / 1000
    saveProcessRecord(file, record)
    utimesSync(file, time, time)
    return false
  }
  const known = JSON.stringify(record.entries)
  // What was registered or ended while the table was read is not in it as it is now.
  const isSettled = (entry: ProcessEntry) => before.has(entry) && before.get(entry) === entry.exited
  record.entries = matchEntries(record, rows, savedAt, isSettled)
  const { psCalls = 0, warnings = [] } = record.sampler ?? {}
  record.sampler = { psCalls: psCalls + 1, warnings, lastScanAt: new Date().toISOString() }
  if (reason !== "fallback" || JSON.stringify(record.entries) !== known) saveProcessRecord(file, record)
  return true
}

/** When a record was last written: what started later cannot be meant by it. */
export function lastSave(file: string): number {
  return statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? Date.now()
}

function noteFailure(record: ProcessRecord, reason: ScanReason, error: unknown): void {
  const cause = (error as { killed?: boolean }).killed ? "超时" : "不可用"
  const warning = `任务进程扫描${cause}（${reason}），仅按已登记 PID/进程组处理`
  const { psCalls = 0, warnings = [] } = record.sampler ?? {}
  const kept = warnings.at(-1) === warning ? warnings : [...warnings, warning].slice(-KEPT_WARNINGS)
  record.sampler = { psCalls: psCalls + 1, warnings: kept, lastScanAt: new Date().toISOString() }
  console.warn(warning)
}

function matchEntries(
  record: ProcessRecord,
  rows: ProcessRow[],
  savedAt: number,
  isSettled: (entry: ProcessEntry) => boolean = () => true,
): ProcessEntry[] {
  const byPid = new Map(rows.map(row => [row.pid, row]))
  const sameBoot = !isOfEarlierBoot(record.owner)
  const mayBeOurs = (row: ProcessRow) => sameBoot && startedBy(row.startedAt, savedAt)
  const groupOf = (entry: ProcessEntry) => entry.pgid ?? entry.pid

  const entries = record.entries.filter(entry => {
    if (!isSettled(entry)) return true
    const row = byPid.get(entry.pid)
    if (row && !entry.exited) {
      if (entry.birth) return row.birth === entry.birth
      if (!mayBeOurs(row)) return false
      entry.birth = row.birth
      entry.pgid ??= row.pgid
      return true
    }
    // The leader has ended. While its group has members nobody else gets its id; a row means that it had none left.
    return entry.group && !row && rows.some(member => member.pgid === groupOf(entry) && mayBeOurs(member))
  })

  const isKnown = (row: ProcessRow) =>
    entries.some(entry => entry.pid === row.pid && !entry.exited && (!entry.birth || entry.birth === row.birth))
  const add = (row: ProcessRow) => {
    if (isKnown(row)) return
    const { pid, pgid, birth } = row
    entries.push({ pid, pgid, birth, group: false, kind: "descendant" })
  }

  const groups = new Set(entries.filter(entry => entry.group).map(groupOf))
  for (const row of rows) if (groups.has(row.pgid)) add(row)
  // A worker without a group of its own shares the application's: its processes are found through their parents.
  if (entries.some(entry => entry.kind === "worker" && !entry.group)) {
    for (const row of descendants(entries, rows)) add(row)
  }
  return entries
}

function descendants(entries: ProcessEntry[], rows: ProcessRow[]): ProcessRow[] {
  const family = new Set(entries.filter(entry => !entry.exited).map(entry => entry.pid))
  const found: ProcessRow[] = []
  for (let size = -1; size !== family.size; ) {
    size = family.size
    for (const row of rows) {
      if (family.has(row.pid) || !family.has(row.ppid)) continue
      family.add(row.pid)
      found.push(row)
    }
  }
  return found
}
