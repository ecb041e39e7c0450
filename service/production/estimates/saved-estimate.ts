import { rm } from "node:fs/promises"
import { join } from "node:path"
import type { Fields } from "../../../contracts/values.ts"
import { writeJson } from "../../base/common.ts"
import { estimateDuration } from "./estimate-duration.ts"

/** For the delivery check, which holds the film's length against it. No production fails for want of it. */
export async function saveDurationEstimate(jobDir: string, board: unknown, settings: Fields): Promise<void> {
  const file = join(jobDir, "estimate-duration.json")
  try {
    await writeJson(file, await estimateDuration(board, settings))
  } catch {
    // That of an earlier storyboard would be taken for this one's; without any, the check says that it is missing.
    await rm(file, { force: true }).catch(() => {})
  }
}
