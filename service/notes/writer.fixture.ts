// For tests: a process of its own that adds notes to a work, and prints each one that was accepted.
import { writeSync } from "node:fs"
import { addReviewNote } from "./review-notes.ts"
// Loaded before the process gives up its rights.
import "./job-brief.ts"

const NOBODY = 65534
const [jobId, name, count, rights] = process.argv.slice(2)
// Nothing is read-only for the superuser.
if (rights === "plain" && process.getuid?.() === 0) process.setuid!(NOBODY)
for (let number = 1; number <= Number(count); number++) {
  const { note } = await addReviewNote(jobId, { t: 1, note: `${name} ${number}` })
  writeSync(1, `${note}\n`)
}
