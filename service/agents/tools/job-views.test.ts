/*
 * Runs verificationProjection over a table of partial jobs and compares two of its answers:
 * whether a scene was really run, and which runtime errors still count.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { verificationProjection } from "./job-views.ts"

test("only a check on record that has run a scene counts as one", () => {
  // Each row holds a job, the expected runtimeChecked and the expected errors. A stored summary
  // proves no check, a pending one drops old errors, and an explicit runtimeChecked: false
  // outweighs an executed scene.
  const cases: [object, boolean, string[]][] = [
    [{ summary: { runtimeChecked: true, runtimeErrors: ["stored"] } }, false, ["stored"]],
    [{ verification: { status: "pending" }, runtimeErrors: ["old"] }, false, []],
    [{ verification: { status: "passed" } }, true, []],
    [{ verification: { status: "failed", runtimeChecked: false, checkedScenes: [{ executed: true }] } }, false, []],
    [{ verification: { status: "failed", checkedScenes: [{ executed: true }], runtimeErrors: ["x"] } }, true, ["x"]],
  ]
  for (const [job, isChecked, errors] of cases) {
    const { runtimeChecked, runtimeErrors } = verificationProjection(job as JobRecord)
    assert.deepEqual([runtimeChecked, runtimeErrors], [isChecked, errors], JSON.stringify(job))
  }
})
