// What could be proven of one request to open a work.
import { setTimeout as delay } from "node:timers/promises"
import {
  levelRank,
  type PresentationLevel,
  type PresentationRecord,
} from "../../service/workspace/jobs/presentation.ts"

export type OpenRequest = {
  jobId: string
  /** Only when one was asked for: else the work stands where it shows itself. */
  seconds?: number
  path?: string
  /** A scene fails: a page shows such a work when asked by its address, but confirms no second of it. */
  isBroken: boolean
}

export type Outcome = Partial<Pick<PresentationRecord, "state" | "actualSeconds" | "revision">> & {
  channel: "app" | "browser"
  url: string
  level: PresentationLevel
  current: boolean
}

/** A window has to start, and its player to load the film. */
export const PATIENCE_MS = 30_000
const LOOK_EVERY_MS = 100

/** No later report can say more. Without a second to reach, the picture is all that there is to report. */
export const isSettled = (record?: Partial<PresentationRecord> | null, seconds?: number): boolean =>
  levelRank(record?.level) >= levelRank(seconds === undefined ? "presented" : "positioned") ||
  record?.state === "superseded" ||
  record?.state === "stale"

export function provenBy(record?: Partial<PresentationRecord> | null) {
  const { level = "delivered", current = false, state, actualSeconds = null, revision = null } = record ?? {}
  return { level, current, ...(state && { state }), actualSeconds, revision }
}

/** The last thing read: the one that is enough, or the one at which the time was up. */
export async function readUntil<Value>(
  read: () => Value | Promise<Value>,
  isEnough: (value: Value) => boolean,
  timeoutMs: number,
): Promise<Value> {
  const end = performance.now() + timeoutMs
  for (; ; await delay(LOOK_EVERY_MS)) {
    const value = await read()
    if (isEnough(value) || performance.now() >= end) return value
  }
}
