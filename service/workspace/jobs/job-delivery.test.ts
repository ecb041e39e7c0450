/*
 * Checks how a work's picture is identified, and when a stored opening or player report still
 * counts for it. The tests write real records into the folder of one work, w1, in a temporary
 * workspace, then read them back against job objects made up here. No job.json is written: the job
 * passed in is the present state, and changing its token or version stands for a new compilation.
 * The tests on openings and reports build up their files step by step, so the order of their lines
 * matters.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import {
  compilationRevision,
  deliveryRevision,
  presentationRevision,
  readDelivery,
  readPresentation,
  recordDeliveryOpened,
} from "./job-delivery.ts"
import { writePresentation } from "./presentation.ts"

const workspace = mkdtempSync(join(tmpdir(), "delivery-"))
// Imports are evaluated before this line, so it works only because the workspace is looked up when
// a function is called.
process.env.PXN_WORKSPACE = workspace
after(() => rmSync(workspace, { recursive: true, force: true }))
const folder = join(workspace, "jobs", "w1")
mkdirSync(folder, { recursive: true })

test("a work's revision is the best identity that its picture has", () => {
  const verification = { compilationToken: "verified" }
  // Each row adds a stronger identity beside a weaker one, which must lose: film hash, work
  // revision, picture version, own token, then the token of the verification.
  const works: [object, unknown][] = [
    [{}, null],
    [{ verification }, "verified"],
    [{ compilationToken: "own", verification }, "own"],
    [{ pictureVersion: "picture", compilationToken: "own" }, "picture"],
    [{ workRevision: "work", pictureVersion: "picture" }, "work"],
    [{ sourceVideo: { hash: "film" }, workRevision: "work" }, "film"],
  ]
  for (const [job, revision] of works) assert.equal(deliveryRevision(job), revision)
  assert.equal(presentationRevision({ kind: "external-html", revision: 7, compilationToken: "own" }), "html-7")
  // The token is no substitute here: without a revision number such a presentation has no
  // identity.
  assert.equal(presentationRevision({ kind: "external-html", compilationToken: "own" }), null)
})

test("an opened picture counts until another one is compiled", () => {
  const job = { id: "w1", pictureVersion: "p1", compilationToken: "t1" }
  const never = { at: null, revision: null, compilationToken: null, current: false }
  assert.deepEqual(readDelivery(job), never)
  const now = new Date("2026-01-01T00:00:00Z")
  const opened = recordDeliveryOpened("w1", { revision: "p1", compilationToken: "t1", now })
  // Compared as text, which also fixes the order of the keys, the indentation and the final
  // newline.
  const text = `${JSON.stringify({ openedAt: now.toISOString(), revision: "p1", compilationToken: "t1" }, null, 2)}\n`
  assert.equal(readFileSync(join(folder, "delivery.json"), "utf8"), text)
  assert.deepEqual(readDelivery(job), { at: opened.openedAt, revision: "p1", compilationToken: "t1", current: true })
  // The token is still t1, but the picture version decides: p1 was opened, p2 is present.
  assert.equal(readDelivery({ ...job, pictureVersion: "p2" }).current, false)

  // An older record counted the updates of a player session.
  recordDeliveryOpened("w1", { revision: 3, compilationToken: "t1" })
  // The number 3 cannot name a picture, so the token t1 is answered and compared in its place.
  assert.deepEqual([readDelivery(job).revision, readDelivery(job).current], ["t1", true])
  assert.equal(readDelivery({ ...job, compilationToken: "t2" }).current, false)

  // A work without a folder does not make the call fail, and an empty revision or token is left
  // out of the answer.
  assert.deepEqual(recordDeliveryOpened("missing", { revision: null, compilationToken: "", now }), {
    openedAt: now.toISOString(),
  })
  // A record cut off in the middle reads like one that was never written.
  writeFileSync(join(folder, "delivery.json"), "[")
  assert.deepEqual(readDelivery(job), never)
})

test("the latest report of a player is current only for the present, sound picture", () => {
  const job = { id: "w1", status: "compiled" as const, compilationToken: "t1" }
  assert.deepEqual([readPresentation(job).level, readPresentation(job).current], ["none", false])
  const report = { sessionId: "s", current: true, targetSeconds: 2, seekPrecision: "frame" as const }
  const latest = { level: "positioned" as const, revision: "t1", actualSeconds: 2, at: "2026-01-02T00:00:00.000Z" }
  writePresentation(folder, { ...report, ...latest, requestId: "new" })
  // Written last but dated a day earlier: the time of the report decides, so "new" stays.
  writePresentation(folder, { ...report, ...latest, requestId: "old", at: "2026-01-01T00:00:00.000Z" })
  const view = { ...latest, requestId: "new", seekPrecision: "frame", current: true }
  assert.deepEqual(readPresentation(job), view)
  // The report itself said `current: true`; the view works it out again from the job's token.
  assert.equal(readPresentation({ ...job, compilationToken: "t2" }).current, false)
  // The token still matches, yet a failed rebuild makes the same report stale.
  const warned = { ...job, refreshWarning: { code: "EXTERNAL_REBUILD_FAILED", message: "The build failed" } }
  assert.deepEqual(readPresentation(warned), { ...view, state: "stale", current: false })
})

test("a compilation is identified by its sources and code alone", () => {
  const scene = { sceneId: "a", sha256: "1", sourceSha256: "2" }
  const content = { sourceVersion: "v", sceneCode: { scenes: [{ ...scene, durationMs: 5 }] }, external: null }
  const revision = compilationRevision(content)
  // A scene's duration, the board and the settings leave the revision as it was.
  assert.equal(compilationRevision({ ...content, sceneCode: { scenes: [scene] }, board: {}, settings: {} }), revision)
  assert.notEqual(compilationRevision({ ...content, sceneCode: null }), revision)
  assert.notEqual(compilationRevision({ ...content, sceneCode: { scenes: [{ ...scene, assets: ["x"] }] } }), revision)
})
