import { randomBytes } from "node:crypto"

export const WORK_ID_PATTERN = /^[a-zA-Z0-9_-]{1,100}$/

/** Every id that comes from outside passes here before a path is built from it. */
export function safeId(id: unknown): string {
  if (typeof id !== "string" || !WORK_ID_PATTERN.test(id)) throw new Error("无效的任务编号")
  return id
}

/** For works and briefs: the second of their making, so that folders sort by age, and a random part. */
export function newId(): string {
  const time = new Date().toISOString().replace(/\D/g, "").slice(0, 14)
  return `${time}-${randomBytes(3).toString("hex")}`
}
