// What the recorders of screens and devices share.
import { lstat } from "node:fs/promises"
import type { RunOptions } from "../../base/processes/run-program.ts"

export type Execute = (command: string, args: string[], options?: RunOptions) => Promise<{ stdout: string }>

export const timeLimit = (seconds = 0) => ({ timeout: (seconds + 30) * 1000 })

/** A recorder that was denied its picture may end without a complaint. */
export async function writtenFile(file: string): Promise<string> {
  const found = await lstat(file)
  if (!found.isFile() || !found.size) throw new Error(`Nothing was recorded into ${file}`)
  return file
}

/** For a recorder without a time limit of its own: it is interrupted, and finishes its file. */
export async function recordUntilStopped(command: string, args: string[], seconds: number, execute: Execute) {
  const stop = new AbortController()
  const timer = setTimeout(() => stop.abort(), seconds * 1000)
  try {
    const stopping = { signal: stop.signal, stopSignal: "SIGINT", resolveOnAbort: true } as const
    return await execute(command, args, { ...stopping, ...timeLimit(seconds) })
  } finally {
    clearTimeout(timer)
  }
}
