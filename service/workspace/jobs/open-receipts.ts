// What became of the deep links that this process received. The command line reads them to learn whether the very
// application that it called has opened the work; nothing is written to disk.
import { randomUUID } from "node:crypto"

export const MAX_RECEIPTS = 20

export interface OpenReceipt {
  id: string
  kind?: "job"
  path?: string
  jobId?: string
  seconds: number | null
  receivedAt: string
  status: "received" | "opened" | "failed"
  state?: "awaiting-permission"
  reused?: boolean
  code?: string
  presentation?: object
}

let receipts: OpenReceipt[] = []

export function recordOpenReceived(
  request: { path?: string; jobId?: string; seconds?: number | null },
  now: () => Date = () => new Date(),
) {
  const { path, jobId, seconds = null } = request
  const receipt: OpenReceipt = {
    id: randomUUID(),
    ...(jobId && !path ? { kind: "job", jobId } : { path }),
    seconds,
    receivedAt: now().toISOString(),
    status: "received",
  }
  receipts = [...receipts, receipt].slice(-MAX_RECEIPTS)
  return {
    id: receipt.id,
    awaiting() {
      if (receipt.status === "received") receipt.state = "awaiting-permission"
    },
    opened(result: { jobId: string; reused?: unknown }) {
      delete receipt.state
      Object.assign(receipt, { status: "opened", jobId: result.jobId, reused: Boolean(result.reused) })
    },
    failed(error: unknown) {
      const code = (error as { code?: unknown } | undefined)?.code
      const known = typeof code === "string" && /^[A-Z0-9_]{1,64}$/.test(code)
      delete receipt.state
      Object.assign(receipt, { status: "failed", code: known ? code : "PREVIEW_OPEN_FAILED" })
    },
  }
}

/** Attaches a player's report to the link that asked for it; false when the request was made elsewhere. */
export function noteOpenPresentation(requestId: string | null | undefined, presentation: object): boolean {
  const receipt = requestId ? receipts.find(({ id }) => id === requestId) : undefined
  if (receipt) receipt.presentation = { ...presentation }
  return receipt !== undefined
}

/** Copies, oldest first. */
export function listOpenReceipts(): OpenReceipt[] {
  return structuredClone(receipts)
}

export function clearOpenReceipts(): void {
  receipts = []
}
