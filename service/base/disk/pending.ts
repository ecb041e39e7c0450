import { mkdtemp, rename, rm } from "node:fs/promises"

/** The target is replaced by what the writer has finished at the pending path, or not at all. */
export async function throughPending<T>(target: string, pending: string, write: (pending: string) => Promise<T>) {
  try {
    const result = await write(pending)
    await rename(pending, target)
    return result
  } finally {
    await rm(pending, { force: true })
  }
}

/** A folder that begins with the prefix and lasts as long as the action. */
export async function inTemporaryFolder<T>(prefix: string, action: (folder: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(prefix)
  try {
    return await action(folder)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
