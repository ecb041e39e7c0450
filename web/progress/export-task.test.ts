/*
 * Checks the export helpers with hand-built job records and task lists, so no page or service has
 * to run. The cases set a task in the queue against the status and last task kind stored in the
 * job, a refused export against the dates of later results, and a copied title against the text
 * that is shared.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { t } from "../text/i18n.ts"
import { exportRefusal, exportTaskState } from "./export-task.ts"
import { shareText } from "./share-card.ts"

test("an export is known while it waits or runs, and after it ended without a film", () => {
  const task = (kind: string, running: boolean) => [{ id: "w", kind, running }]
  // Each row gives status, last task kind and tasks, then the two expected flags. In the first,
  // the waiting export outweighs both the old error and the old compile; in the fourth, a
  // cancelled status outweighs a task still listed as running.
  const cases = [
    ["error", "compile", task("export", false), true, false],
    ["running", "export", [], true, false],
    ["cancelled", "export", [], false, true],
    ["cancelled", "export", task("export", true), false, true],
    ["error", "export", task("compile", false), false, false],
    ["done", "export", [], false, false],
  ] as const
  for (const [status, lastTaskKind, tasks, exporting, retryExport] of cases) {
    assert.deepEqual(exportTaskState({ id: "w", status, lastTaskKind }, tasks), { exporting, retryExport }, status)
  }
})

test("an export that could not begin is told until there is a newer picture or film", () => {
  const lastExportError = { message: "gone", at: "2026-01-02T00:00:00.000Z" }
  // All dates share one ISO form in UTC, so comparing them as strings also orders them by time.
  const [earlier, later] = ["2026-01-01T00:00:00.000Z", "2026-01-03T00:00:00.000Z"]
  const told = (compiledAt: string, generatedAt: string) =>
    exportRefusal({ lastExportError, compiledAt, report: { generatedAt, timings: {}, warnings: [] } })?.message
  assert.deepEqual([told(earlier, earlier), told(later, earlier), told(earlier, later)], ["gone", undefined, undefined])
})

test("the share text drops only the ending that a copy of a sample was given", () => {
  const cases = {
    "Far hills (copy) 2": "Far hills",
    "远山 的副本": "远山",
    "(copy)": "(copy)",
    " (copy)": t("status.shareUntitled"),
  }
  for (const [title, shared] of Object.entries(cases)) {
    // The brackets of a title such as "(copy)" are escaped, or the pattern would read them as a
    // group.
    assert.match(shareText({ title, duration: 12 }), new RegExp(`[“《]${shared.replace(/[()]/g, "\\$&")}[”》]`))
  }
})
