/*
 * Checks who counts as the owner of a recorded step, and that only a step of nobody can be taken
 * over. Each case notes a real step, then changes its owner and file time on disk.
 */
import assert from "node:assert/strict"
import { spawnSync } from "node:child_process"
import { mkdirSync, readFileSync, utimesSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { scratchWorkspace } from "../../api/http/server.fixture.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import { noteStep, recordedStep, takeOverStep } from "./step-record.ts"

scratchWorkspace()

test("a step is taken over from the dead alone, also when its process cannot be asked from here", async () => {
  // The program has already exited when this returns, so its pid stands for a dead process.
  const { pid } = spawnSync("true")
  const minutesAgo = (count: number) => new Date(Date.now() - count * 60_000)
  // With a `place`, the age of the file decides: one minute still means another owner, three
  // minutes nobody.
  const cases: [owner: object, touched: Date, of: string][] = [
    [{}, minutesAgo(60), "this"],
    [{ owner: { pid, birth: "gone" } }, minutesAgo(0), "nobody"],
    [{ owner: { pid, birth: "gone" }, place: "a container" }, minutesAgo(1), "other"],
    [{ owner: { pid, birth: "gone" }, place: "a container" }, minutesAgo(3), "nobody"],
  ]
  for (const [index, [owner, touched, of]] of cases.entries()) {
    const id = `work-${index}`
    mkdirSync(jobPath(id), { recursive: true })
    await noteStep(id, { id: "run", name: "run" })
    const file = join(jobPath(id), ".agent-run-step.json")
    writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, "utf8")), ...owner }))
    // Must follow the write, which sets the time to now.
    utimesSync(file, touched, touched)
    assert.equal((await recordedStep(id)).of, of)
    assert.equal(Boolean(await takeOverStep(id, async () => undefined)), of === "nobody")
  }
})
