import { isRecord } from "../../../contracts/values.ts"

/** A work that can be shown says so first among its next actions. */
export function withOpenAction<Body>(body: Body): Body {
  if (!isRecord(body)) return body
  const open = isRecord(body.play) ? body.play.open : undefined
  if (!isRecord(open) || !open.url) return body
  const actions = Array.isArray(body.nextActions) ? body.nextActions : []
  if (actions.some(entry => entry?.action === "open")) return body
  const { url, command } = open
  return { ...body, nextActions: [{ action: "open", url, ...(command ? { command } : {}) }, ...actions] }
}
