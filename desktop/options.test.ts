/*
 * Checks the options file and the two features that keep a switch in it, the updater and the crash
 * records. The tests share one data folder and build on each other: the first needs it to have no
 * options file, the second leaves crash records switched on, and the third relies on that to get a
 * record written. They therefore have to run in this order.
 */
import assert from "node:assert/strict"
import { readdirSync, readFileSync, statSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { scratchWorkspace } from "../service/api/http/server.fixture.ts"
import { dataDir } from "../service/base/disk/paths.ts"
import { desktopOptionsFile, readDesktopOptions } from "./options.ts"
import { setCrashReportEnabled, writeCrashReport } from "./upkeep/crash-report.ts"
import { readUpdaterStatus, setUpdaterEnabled } from "./upkeep/updater.ts"

scratchWorkspace()
const crash = { version: "1.2.3-beta.4", stage: "rendering", code: "render-failed" }

test("without a file updates are on and crash records off; of two saves at once none is lost", async () => {
  assert.deepEqual([(await readUpdaterStatus()).enabled, await writeCrashReport(crash)], [true, false])
  // Each save changes its own switch. Had both started from the same old content, the later one
  // would have undone the earlier.
  await Promise.all([setUpdaterEnabled(false), setCrashReportEnabled(true)])
  assert.deepEqual(readDesktopOptions(), { updater: { enabled: false }, crashReport: { enabled: true } })
  const written = readdirSync(dataDir()).filter(name => name !== "preview-bundles")
  assert.deepEqual(written, ["desktop-options.json"])
  assert.equal(statSync(desktopOptionsFile()).mode & 0o777, 0o600)
})

test("a damaged file switches updates off, and each writer keeps the keys that it knows", async () => {
  // An array is valid JSON but not a record, so the options read as null. That differs from a
  // missing file, for which updates are on.
  writeFileSync(desktopOptionsFile(), "[]")
  assert.equal((await readUpdaterStatus()).enabled, false)
  writeFileSync(desktopOptionsFile(), JSON.stringify({ other: 1, updater: { source: { channel: "beta", more: 1 } } }))
  await setUpdaterEnabled(true)
  // The updater's writer carries along keys that it does not know, here `other` and `more`.
  assert.deepEqual(readDesktopOptions(), { other: 1, updater: { source: { channel: "beta", more: 1 }, enabled: true } })
  await setCrashReportEnabled(true)
  // The writer for crash records keeps the updater's switch and channel and leaves out the unknown
  // keys.
  const updater = { enabled: true, source: { channel: "beta" } }
  assert.deepEqual(readDesktopOptions(), { updater, crashReport: { enabled: true } })
})

test("a crash record holds its five fields and nothing that was passed beside them", async () => {
  await assert.rejects(writeCrashReport({ ...crash, version: "1.2.3-beta4" }), TypeError)
  await assert.rejects(writeCrashReport({ ...crash, stage: "/home/me" }), TypeError)
  // `Object.assign` gets the extra field past the type check, so that the writer itself has to
  // drop it.
  await writeCrashReport(Object.assign({ message: "secret" }, crash))
  const records = readdirSync(join(dataDir(), "crash")).map(name =>
    readFileSync(join(dataDir(), "crash", name), "utf8"),
  )
  assert.deepEqual(
    records.map(text => Object.keys(JSON.parse(text))),
    [["version", "platform", "stage", "code", "time"]],
  )
})
