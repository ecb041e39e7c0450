/*
 * Checks how a player's report about an opened work is validated, merged into the records kept,
 * looked up, worded and stored, and at last the route that joins these steps. The earlier tests
 * hand plain records to the functions, and two of them also touch a folder or the session
 * counters. The route test needs a stored work, a session revision and an open receipt, and
 * changes the work between reports to see which of them are still believed.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { presentationRoute } from "../../api/routes/presentation-route.ts"
import { clearOpenReceipts, listOpenReceipts, recordOpenReceived } from "./open-receipts.ts"
import {
  findPresentation,
  mergePresentation,
  normalizePresentationReport,
  noteSessionRevision,
  type PresentationRecord,
  presentationConfirmed,
  presentationMessage,
  readPresentationRecords,
  sessionRevision,
  writePresentation,
} from "./presentation.ts"

const workspace = mkdtempSync(join(tmpdir(), "presentation-"))
// Set after the imports have run, so the modules must look up these paths when they are used.
process.env.PXN_WORKSPACE = workspace
process.env.PXN_DATA = join(workspace, "data")
after(() => rmSync(workspace, { recursive: true, force: true }))

/**
 * A valid record that each test alters in the fields it is about; records with the same request
 * and session are reports on one opening.
 */
const record = (fields: Partial<PresentationRecord>): PresentationRecord => ({
  requestId: "r1",
  sessionId: "s1",
  revision: "v1",
  current: true,
  level: "received",
  actualSeconds: null,
  targetSeconds: 3,
  seekPrecision: "frame",
  at: "2026-01-01T00:00:00.000Z",
  ...fields,
})

test("a report is refused at its first bad field", () => {
  // Several rows carry a second bad field further on, so the message also proves the order of the
  // checks. `1e3` and `.5` are numbers to JavaScript but are refused in this notation.
  const refused: [Record<string, unknown>, string][] = [
    [{}, "回报级别无效"],
    [{ level: "delivered", state: "?" }, "回报级别无效"],
    [{ level: "received", state: "gone", requestId: "?" }, "回报终态无效"],
    [{ level: "received", requestId: "a b", session: "?" }, "请求编号无效"],
    [{ level: "received", session: "x".repeat(101) }, "会话编号无效"],
    ...["1000000001", "-1", "1.5", "x"].map((counter): [Record<string, unknown>, string] => [
      { level: "received", counter, revision: "x" },
      "会话计数无效",
    ]),
    [{ level: "received", revision: "-1" }, "作品版本无效"],
    ...["86400.001", "1e3", "-1", ".5", "5."].map((seconds): [Record<string, unknown>, string] => [
      { level: "received", seconds },
      "秒数无效",
    ]),
  ]
  for (const [query, message] of refused) {
    assert.throws(() => normalizePresentationReport(query), {
      message,
      status: 400,
      code: "PRESENTATION_REPORT_INVALID",
    })
  }
  // The highest counter and the highest target are still accepted. 0.0004 seconds is rounded to 0,
  // an empty state reads as null, and an unknown kind falls back to "project".
  const query = { level: "presented", state: "", counter: "1000000000", seconds: "0.0004", target: "86400", kind: "?" }
  assert.deepEqual(normalizePresentationReport(query), {
    level: "presented",
    state: null,
    requestId: null,
    session: null,
    kind: "project",
    counter: 1e9,
    revision: null,
    actualSeconds: 0,
    targetSeconds: 86400,
  })
})

test("a proven level is never taken back", () => {
  // Feeds the records one after another into a list that starts empty, as successive reports would
  // arrive.
  const merge = (...records: PresentationRecord[]) => records.reduce<PresentationRecord[]>(mergePresentation, [])
  const presented = record({ level: "presented", actualSeconds: 2 })
  const later = "2026-01-02T00:00:00.000Z"
  // The later report has a lower level, no position and `current: false`. Its state and time are
  // taken over, while "presented", second 2 and `current` remain.
  assert.deepEqual(merge(presented, record({ current: false, state: "superseded", at: later })), [
    { ...presented, state: "superseded", at: later },
  ])
  const positioned = record({ level: "positioned", actualSeconds: 3 })
  // Once positioned, being superseded changes nothing, not even the time.
  assert.deepEqual(merge(positioned, record({ level: "positioned", state: "superseded", at: later })), [positioned])
  // The other way round, a state noted at a lower level outlives the rise to "positioned".
  assert.deepEqual(merge(record({ level: "presented", state: "clamped" }), positioned), [
    { ...positioned, state: "clamped" },
  ])
  const stale = record({ level: "positioned", state: "stale", actualSeconds: 1 })
  const [updated] = merge(stale, record({ level: "positioned", revision: "v2", at: later }))
  // The new report has neither state nor seconds, so "stale" and second 1 stay while revision and
  // time move on.
  assert.deepEqual([updated.revision, updated.actualSeconds, updated.state, updated.at], ["v2", 1, "stale", later])

  const eleven = merge(...Array.from({ length: 11 }, (_, index) => record({ requestId: `r${index}` })))
  // Ten records are kept: of r0 to r10 the oldest, r0, is dropped.
  assert.deepEqual([eleven.length, eleven[0].requestId, eleven[9].requestId], [10, "r1", "r10"])
  const anonymous = merge(record({ requestId: null }), record({ requestId: null, sessionId: null }), presented)
  // Without a request id, differing sessions keep reports apart, and neither is mixed with the one
  // that has an id.
  assert.equal(anonymous.length, 3)
})

test("the sender finds the answer to its request and words it", () => {
  const records = [
    record({ requestId: "a", targetSeconds: 1 }),
    record({ requestId: "b", at: "2026-03-01T00:00:00.000Z" }),
  ]
  const since = Date.parse("2026-02-01T00:00:00Z")
  assert.equal(findPresentation(records, { requestId: "a" }), records[0])
  assert.equal(findPresentation(records, { requestId: "c" }), null)
  assert.equal(findPresentation(records, { since }), records[1])
  assert.equal(findPresentation(records, { targetSeconds: 1 }), records[0])
  // Both conditions must hold for one record: the first has the right target but is too early, the
  // second is recent but aims at second 3.
  assert.equal(findPresentation(records, { since, targetSeconds: 1 }), null)

  const clamped = { level: "positioned", state: "clamped", targetSeconds: 90, actualSeconds: 12.3456 }
  assert.equal(
    presentationMessage(clamped),
    "已在澄幕 App打开，目标 90 秒超出片长，停在 12.346 秒 / Opened in Sorvane App; 90s is past the end, so it stopped at 12.346s.",
  )
  // Seconds that are not known are shown as a question mark.
  assert.match(
    presentationMessage({ level: "positioned", channel: "browser" }),
    /打开到 \? 秒 .* the browser workbench/,
  )
  assert.match(presentationMessage({ level: "positioned", state: "stale" }), /^编译失败/)
  assert.match(presentationMessage({ level: "none" }), /Nothing was delivered\.$/)
})

test("a process remembers 64 session counters", () => {
  for (let counter = 0; counter < 64; counter++) noteSessionRevision("s", counter, `v${counter}`)
  // Counters 0 to 63 fill the memory. Noting 0 again makes it the newest, so the arrival of 64
  // pushes out 1 instead.
  noteSessionRevision("s", 0, null)
  noteSessionRevision("s", 64, "v64")
  // A counter given as a string is not noted.
  noteSessionRevision("s", "65", "ignored")
  assert.deepEqual(
    [0, 1, 2, 64, 65].map(counter => sessionRevision("s", counter)),
    [null, undefined, "v2", "v64", undefined],
  )
})

test("a damaged file reads as empty and is replaced whole", () => {
  const folder = join(workspace, "damaged")
  mkdirSync(folder)
  writeFileSync(join(folder, "presentation.json"), "{")
  assert.deepEqual(readPresentationRecords(folder), [])
  const presented = record({ level: "presented" })
  writePresentation(folder, presented)
  const text = readFileSync(join(folder, "presentation.json"), "utf8")
  assert.equal(text, `${JSON.stringify({ protocol: "0.1", records: [presented] }, null, 2)}\n`)
  // No temporary file may remain beside the result.
  assert.deepEqual(readdirSync(folder), ["presentation.json"])
  // A folder that is gone does not make the writing throw; the record is answered all the same.
  assert.deepEqual(writePresentation(join(folder, "missing"), presented), presented)
})

test("the route believes only what was shown of the present picture", async () => {
  const job = { schemaVersion: 2, id: "w1", settings: {}, status: "compiled", compilationToken: "t1" }
  const folder = join(workspace, "jobs", "w1")
  mkdirSync(folder, { recursive: true })
  const save = (fields: object) => writeFileSync(join(folder, "job.json"), JSON.stringify({ ...job, ...fields }))
  save({})
  // Tells the process that session "live" showed compilation "t1" at counter 0, which is what the
  // route compares with the work's present token.
  noteSessionRevision("live", 0, "t1")
  clearOpenReceipts()
  const { id: requestId } = recordOpenReceived({ jobId: "w1", seconds: 3 })
  const report = (fields: object) =>
    presentationRoute("w1", {
      level: "positioned",
      session: "live",
      counter: "0",
      seconds: "3",
      target: "3",
      ...fields,
    })

  assert.deepEqual((await report({ requestId })).body, { ok: true, level: "positioned", current: true })
  // The request id came from `recordOpenReceived`, so the report is attached to that receipt as
  // well.
  assert.equal((listOpenReceipts()[0].presentation as PresentationRecord).level, "positioned")
  // An empty counter leads to no known revision, so the claim of "positioned" is lowered to
  // "received".
  assert.deepEqual((await report({ requestId: "b", counter: "" })).body, {
    ok: true,
    level: "received",
    current: false,
  })
  // The work has been compiled again while the session still stands for "t1", so its report no
  // longer proves anything about the present picture.
  save({ compilationToken: "t2" })
  assert.deepEqual((await report({ requestId: "c" })).body, { ok: true, level: "received", current: false })
  save({ status: "error" })
  const failed = (await report({ requestId: "d", state: "clamped" })).body
  // The failed work overrides the "clamped" that the player sent, and a stale opening does not
  // count as confirmed.
  assert.deepEqual([failed.state, presentationConfirmed(failed)], ["stale", false])
  save({ kind: "external-html", revision: 3 })
  // For such a work the revision in the report itself is compared with the record's, here 3 with
  // 3.
  const html = await report({ requestId: "e", kind: "html", revision: "3" })
  assert.deepEqual(html.body, { ok: true, level: "positioned", current: true })
  assert.equal(readPresentationRecords(folder).at(-1)!.seekPrecision, "approximate")
  // The empty report would be invalid too, but the missing work is noticed first.
  await assert.rejects(presentationRoute("w2", {}), { code: "JOB_NOT_FOUND" })
})
