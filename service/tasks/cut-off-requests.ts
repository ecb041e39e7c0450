// A process may be killed after a request has begun its work and before the request is on record. So the work's id is
// noted at the moment it is drawn, and the repeated request looks there first.

import { existsSync, mkdirSync } from "node:fs"
import { readFile, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { codeOf } from "../../contracts/failure.ts"
import { WORK_ID_PATTERN, watchNewIds } from "../base/disk/ids.ts"
import { replaceFileSync } from "../base/disk/replace-file.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { untilWhole } from "../workspace/jobs/unfinished-work.ts"

/** Somebody has gone on with a work that holds one of these. */
const SIGNS_OF_USE = ["project.json", "review.json", "versions"]

/** The work of the attempt that was cut off if it is in use, else a new one in its place. The caller removes the note. */
export async function createNoted(note: string, create: () => Promise<string>): Promise<string> {
  const begun = await readFile(note, "utf8").catch(error => {
    if (codeOf(error) === "ENOENT") return ""
    throw error
  })
  if (WORK_ID_PATTERN.test(begun)) {
    const holds = (name: string) => existsSync(join(jobPath(begun), name))
    if (holds("job.json") && SIGNS_OF_USE.some(holds)) return begun
    // Nobody can tell whether all its files had arrived.
    await rm(jobPath(begun), { recursive: true, force: true })
  }
  try {
    return await watchNewIds(
      id => write(note, id),
      () => untilWhole(create),
    )
  } catch (error) {
    await rm(note, { force: true })
    throw error
  }
}

function write(note: string, id: string): void {
  mkdirSync(dirname(note), { recursive: true })
  replaceFileSync(note, id, { flush: true })
}
