/*
 * Lists, exports and settles the recorded capability gaps. Each function leaves the work to the
 * gaps service and returns its result as the body, with a short text for the terminal.
 */
import { resolve } from "node:path"
import {
  exportGaps,
  type GapFilters,
  gapSummary,
  listGaps,
  resolveGap,
  summarizeGaps,
} from "../service/agents/tools/gaps.ts"
import { say } from "./language.ts"

export async function showGaps(filters: GapFilters) {
  const gaps = (await listGaps(filters)).map(gapSummary)
  // The summary is asked for without the filters, so the last line can set the matches against the
  // total, as in "3 of 12".
  const summary = await summarizeGaps()
  const lines = gaps.map(({ id, status, kind, name, need }) => `${id}  ${status}  ${kind}  ${name}\n    ${need}`)
  const count = say(
    `${gaps.length} 条，共 ${summary.total} 条缺口。`,
    `${gaps.length} of ${summary.total} recorded gaps.`,
  )
  return { body: { ok: true, gaps, summary }, text: [...lines, count].join("\n") }
}

export async function writeGaps(name: string) {
  const written = await exportGaps(name)
  const { count, jsonFile, markdownFile } = written
  const heading = say(`已导出 ${count} 条缺口：`, `Gaps exported: ${count}`)
  // The printed paths are made absolute against the current folder; the body keeps them as the
  // export returned them.
  return { body: { ok: true, ...written }, text: [heading, resolve(jsonFile), resolve(markdownFile)].join("\n") }
}

export async function settleGap(id: string, status: string, note?: string) {
  const gap = await resolveGap(id, { status, note })
  return { body: { ok: true, gap }, text: say(`${id} 已标为 ${status}。`, `${id} is now ${status}.`) }
}
