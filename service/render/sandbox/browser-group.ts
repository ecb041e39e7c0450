// The processes of a session's browser, and the profile folder that it leaves behind when it is killed.

import { execFile } from "node:child_process"
import { existsSync } from "node:fs"
import { rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { basename, dirname, resolve } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import { promisify } from "node:util"
import { codeOf } from "../../../contracts/failure.ts"
import { withoutRegistration } from "../../base/processes/process-tree.ts"

type SceneProcessRow = { pid: number; ppid: number; pgid: number; args: string }

const PS_OUTPUT_LIMIT = 8 * 1024 * 1024
const LOOKS = 120
const LOOK_EVERY_MS = 25

export async function processRows(): Promise<SceneProcessRow[]> {
  if (process.platform === "win32") return []
  const options = { maxBuffer: PS_OUTPUT_LIMIT }
  const ps = () => promisify(execFile)("ps", ["-axo", "pid=,ppid=,pgid=,args="], options)
  const { stdout } = await withoutRegistration(ps)
  return stdout.split("\n").flatMap(line => {
    const [, pid, ppid, pgid, args] = /^ *(\d+)\s+(\d+)\s+(\d+)\s+(.*)$/.exec(line) ?? []
    return pid ? { pid: Number(pid), ppid: Number(ppid), pgid: Number(pgid), args } : []
  })
}

/** Ended processes that nobody has collected yet don't count. */
export function groupMembers(rows: readonly SceneProcessRow[], pgid: number): number {
  return rows.filter(row => row.pgid === pgid && !row.args.endsWith("<defunct>")).length
}

/** False when the group is gone already. */
export function killGroup(pgid: number): boolean {
  try {
    process.kill(-pgid, "SIGKILL")
    return true
  } catch {
    return false
  }
}

/** Waits about three seconds and answers how many are left. */
export async function untilGroupEnds(pgid: number): Promise<number> {
  for (let look = 1; ; look++) {
    if (isGroupGone(pgid)) return 0
    const members = groupMembers(await processRows(), pgid)
    if (!members || look === LOOKS) return members
    await delay(LOOK_EVERY_MS)
  }
}

/** Ended processes that nobody has collected are still there for this. */
function isGroupGone(pgid: number): boolean {
  try {
    return !process.kill(-pgid, 0)
  } catch (error) {
    return codeOf(error) === "ESRCH"
  }
}

/** A folder that the engine made for one browser. */
export function isTemporaryProfile(folder: string | undefined): boolean {
  return (
    folder !== undefined &&
    dirname(resolve(folder)) === resolve(tmpdir()) &&
    basename(folder).startsWith("sorvane-browser-")
  )
}

/** Whether the folder is gone; null without one. A profile of the user's own is never touched. */
export async function removeProfile(folder: string | undefined): Promise<boolean | null> {
  if (folder === undefined) return null
  if (isTemporaryProfile(folder)) await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch(() => {})
  return !existsSync(folder)
}
