// Four numbers in the data folder, counted only when the user has switched them on and never sent anywhere.
import { mkdirSync } from "node:fs"
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { readJson } from "../base/common.ts"
import { withFileLockInOrder } from "../base/disk/file-lock.ts"
import { dataDir } from "../base/disk/paths.ts"
import { throughPending } from "../base/disk/pending.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"

const COUNTERS = { task: "tasks", success: "successes", failure: "failures", capability: "capabilityUses" }

const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0

/** Answers whether it was counted. */
export async function recordTelemetry(
  settings: { telemetry?: { enabled?: unknown } } | undefined,
  event: keyof typeof COUNTERS,
  uses = 0,
): Promise<boolean> {
  if (settings?.telemetry?.enabled !== true) return false
  if (!Object.hasOwn(COUNTERS, event)) throw new TypeError("Unknown counter event")
  if (!isCount(uses)) throw new TypeError("Invalid capability count")
  const folder = join(dataDir(), "telemetry")
  const file = join(folder, "counts.json")
  mkdirSync(folder, { recursive: true })
  await withFileLockInOrder(join(folder, "write.lock"), async () => {
    const stored = await unlessMissing(readJson(file))
    const counts = Object.fromEntries(
      Object.values(COUNTERS).map(key => [key, isCount(stored?.[key]) ? stored[key] : 0]),
    )
    counts[COUNTERS[event]] += event === "capability" ? uses : 1
    if (!isCount(counts[COUNTERS[event]])) throw new RangeError("Counter overflow")
    await throughPending(file, join(folder, `counts.${process.pid}.pending`), pending =>
      writeFile(pending, `${JSON.stringify(counts)}\n`, { mode: 0o600 }),
    )
  })
  return true
}
