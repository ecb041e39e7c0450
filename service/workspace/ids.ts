export const WORK_ID_PATTERN = /^[a-zA-Z0-9_-]{1,100}$/

/** Every id that comes from outside passes here before a path is built from it. */
export function safeId(id: unknown): string {
  if (typeof id !== "string" || !WORK_ID_PATTERN.test(id)) throw new Error("无效的任务编号")
  return id
}
