// The user's first decision on what may leave the machine.
import { mkdir } from "node:fs/promises"
import { join } from "node:path"
import { type Fields, isRecord } from "../../contracts/values.ts"
import { readJson } from "../../service/base/common.ts"
import { replaceFileSync } from "../../service/base/disk/replace-file.ts"

const recordFile = (directory: string) => join(directory, "first-run-done.json")

/** Null when there is none, or none that can be read. */
export async function readFirstRun(directory: string): Promise<Fields | null> {
  const record: unknown = await readJson(recordFile(directory)).catch(() => null)
  return isRecord(record) ? record : null
}

export const isFirstRunDone = async (directory: string) => (await readFirstRun(directory))?.status === "completed"

export async function writeFirstRun(directory: string, decision: Fields): Promise<void> {
  await mkdir(directory, { recursive: true })
  const text = JSON.stringify({ version: 2, ...decision }, null, 2)
  replaceFileSync(recordFile(directory), text, { mode: 0o600, flush: true })
}
