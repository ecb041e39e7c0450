import { AsyncLocalStorage } from "node:async_hooks"
import { randomBytes } from "node:crypto"
import { refusal } from "../../../contracts/failure.ts"

export const WORK_ID_PATTERN = /^[a-zA-Z0-9_-]{1,100}$/

/** Every id that comes from outside passes here before a path is built from it. */
export function safeId(id: unknown): string {
  if (typeof id !== "string" || !WORK_ID_PATTERN.test(id)) throw refusal("INVALID_JOB_ID")
  return id
}

type Watch = { listener?: (id: string) => void }
const watching = new AsyncLocalStorage<Watch>()

/** For works and briefs: the second of their making, so that folders sort by age, and a random part. */
export function newId(): string {
  const time = new Date().toISOString().replace(/\D/g, "").slice(0, 14)
  const id = `${time}-${randomBytes(3).toString("hex")}`
  watching.getStore()?.listener?.(id)
  return id
}

/** The listener hears of each id that the action draws, before anything is made under it. */
export async function watchNewIds<T>(listener: (id: string) => void, action: () => Promise<T>): Promise<T> {
  const watch: Watch = { listener }
  try {
    return await watching.run(watch, action)
  } finally {
    // What the action has started may live on.
    watch.listener = undefined
  }
}
