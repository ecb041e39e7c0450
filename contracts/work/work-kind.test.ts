/*
 * Checks which kind `workKind` derives from single fields of a record, and that it gives "own"
 * where none is set.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { JobRecord } from "./job.ts"
import { workKind } from "./work-kind.ts"

test("a work is told by any of its fields", () => {
  // Empty objects suffice behind the cast, since `workKind` asks only whether these two are
  // truthy.
  const [sourceVideo, sourceHtml] = [{}, {}] as [JobRecord["sourceVideo"], JobRecord["sourceHtml"]]
  const cases: [Parameters<typeof workKind>[0], string][] = [
    [null, "own"],
    [{ kind: undefined, externalSource: null }, "own"],
    [{ sourceVideo }, "video-file"],
    [{ sourceHtml }, "external-html"],
    [{ kind: "external-html" }, "external-html"],
    [{ externalSource: { kind: "html" } }, "external-html"],
    [{ externalSource: { kind: "remotion" } }, "external-remotion"],
    [{ kind: "external-remotion" }, "external-remotion"],
  ]
  // The first mismatch ends the loop, so the message carries its record.
  for (const [job, kind] of cases) assert.equal(workKind(job), kind, JSON.stringify(job))
})
