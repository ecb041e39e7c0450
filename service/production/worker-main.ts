// The main of a task process: one production for one work, and nothing left behind when its launcher goes.
import { setTimeout as delay } from "node:timers/promises"
import { codeOf, failure, sentenceOf } from "../../contracts/failure.ts"
import { fieldsOf } from "../../contracts/values.ts"
import { messageOf } from "../base/common.ts"
import { environmentFailure } from "../base/messages/environment-errors.ts"
import { refreshRecord } from "../base/processes/process-scan.ts"
import { readProcessTable } from "../base/processes/process-table.ts"
import {
  installTaskProcessRegistry,
  liveTaskChildren,
  type ProcessEntry,
  type ProcessRecord,
  processRecordFile,
  readProcessRecord,
  signalEntry,
  withoutRegistration,
} from "../base/processes/process-tree.ts"
import { taskPeer, utilityWorker } from "../base/processes/task-peer.ts"
import { externalRefreshWarning } from "../outside/source-state.ts"
import type { ProductionOptions } from "./pipeline.ts"

type Production = (id: string, options: ProductionOptions) => Promise<unknown>

interface Productions {
  produce: Production
  produceDescriptionJob: Production
}

/** They bring the whole pipeline with them: loaded when the task is really to be done. */
const installed: Productions = {
  async produce(id, options) {
    const isExport = !options.compileOnly && !options.storyboardOnly
    // Without it the session starts its own, and says why that fails.
    if (isExport) import("./browser-ahead.ts").then(({ startBrowserAhead }) => startBrowserAhead(id)).catch(() => {})
    return (await import("./pipeline.ts")).produce(id, options)
  },
  produceDescriptionJob: async (id, options) =>
    (await import("./authoring/description-production.ts")).produceDescriptionJob(id, options),
}

/** Launchers of earlier versions do not confirm the last message. */
const UNCONFIRMED_EXIT_MS = 3000

export async function workerMain(productions = installed): Promise<void> {
  const [, id, token = ""] = process.argv.slice(2)
  const peer = taskPeer()
  let isConfirmed = false
  let hasLauncher = true

  const send = (message: object) => peer.send?.(message, () => {})

  const finish = (message: object, exitCode: number) => {
    if (!hasLauncher) return // what the task has started is being ended
    const exit = () => process.exit(exitCode)
    peer.on("message", answer => {
      if (answer?.type === "done-ack") exit()
    })
    if (!isConfirmed) setTimeout(exit, UNCONFIRMED_EXIT_MS)
    if (!peer.send) return exit()
    try {
      peer.send(message, error => {
        if (error) exit()
      })
    } catch {
      exit()
    }
  }

  const work = async (start: any) => {
    if (start?.type !== "produce") throw new Error("Unexpected task-worker start message")
    isConfirmed = start.terminalAck === true
    const record = await readProcessRecord(id)
    if (!isOwnRecord(record, token)) throw failure("TASK_OWNER_CHANGED")
    await installTaskProcessRegistry(id)
    const options = start.options ?? {}
    const produce = options.description ? productions.produceDescriptionJob : productions.produce
    await produce(id, {
      ...options,
      onProgress: (message: string) => send({ type: "progress", message }),
      onProgressState: (value: unknown) => send({ type: "progress-state", value }),
    })
  }

  const onLauncherGone = () => {
    hasLauncher = false
    void endWithLauncher(id, token)
  }
  if (!utilityWorker()) {
    process.once("disconnect", onLauncherGone)
    if (process.connected === false) return onLauncherGone()
  }
  peer.once("message", start => {
    work(start).then(
      () => finish({ type: "done" }, 0),
      error => finish(failureMessage(error), 1),
    )
  })
  send({ type: "ready" })
}

/** The work may have been registered anew, by a session that took this task for dead. */
function isOwnRecord(record: ProcessRecord | undefined, token: string): record is ProcessRecord {
  return record !== undefined && (record.token ?? "") === token
}

function failureMessage(thrown: unknown) {
  const { exportPreflight, code, syscall } = fieldsOf(thrown)
  const isSourceGone = exportPreflight === true && code === "ENOENT" && syscall === "stat"
  const error = isSourceGone ? failure("SOURCE_VIDEO_MISSING", { code }) : thrown
  return {
    type: "error",
    message: shownMessage(error),
    // What the work keeps of it: the voice or program that this machine lacks, else the failure's code.
    detail: environmentFailure(error) ?? { code: codeOf(error), status: fieldsOf(error).status, ...sentenceOf(error) },
    ...(exportPreflight === true && { code: "VIDEO_EXPORT_PREFLIGHT_FAILED" }),
  }
}

/** Only the message is shown: the files and lines of an outside project must stand in it. */
function shownMessage(error: unknown): string {
  return codeOf(error)?.startsWith("EXTERNAL_") ? externalRefreshWarning(error).message : messageOf(error)
}

const SCAN_LIMIT_MS = 2500

/** Nobody is left to end this task from outside before the next session starts. */
async function endWithLauncher(id: string, token: string): Promise<void> {
  // First looked up, then ended all at once: a task that sees its children die starts others in their place.
  const found = await Promise.race([scannedMembers(id, token), delay(SCAN_LIMIT_MS, [])]).catch(() => [])
  const attempt = (action: () => void) => {
    try {
      action()
    } catch {
      // The others are still to be ended; what stays is on record for the next session.
    }
  }
  attempt(() => {
    for (const entry of liveTaskChildren()) attempt(() => signalEntry(entry, "SIGKILL"))
  })
  for (const entry of found) attempt(() => signalEntry(entry, "SIGKILL", true))
  if (process.platform !== "win32") attempt(() => process.kill(-process.pid, "SIGKILL"))
  process.exit(1)
}

/** Also what outlived the leader of its group, and members that nobody registered. */
async function scannedMembers(id: string, token: string): Promise<ProcessEntry[]> {
  const record = await readProcessRecord(id)
  const read = () => withoutRegistration(readProcessTable)
  if (!isOwnRecord(record, token) || !(await refreshRecord(record, processRecordFile(id), "cancel", read))) return []
  return record.entries.filter(entry => entry.pid !== process.pid).reverse()
}
