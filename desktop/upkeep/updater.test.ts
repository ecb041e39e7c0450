// The controller and the real client, against a feed on this machine.
import assert from "node:assert/strict"
import { createHash } from "node:crypto"
import { once } from "node:events"
import { existsSync, readFileSync, writeFileSync } from "node:fs"
import { Agent, createServer } from "node:https"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { after, test } from "node:test"
import { setTimeout as pause } from "node:timers/promises"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { run } from "../../service/base/common.ts"
import { createUpdateClient } from "../shell/system/update-client.ts"
import { createUpdateController, updateSource } from "./updater.ts"

const root = scratchWorkspace()
const [key, cert, installed] = ["key.pem", "cert.pem", "installed"].map(name => join(root, name))
const subject = ["-subj", "/CN=127.0.0.1", "-addext", "subjectAltName=IP:127.0.0.1"]
await run("openssl", ["req", "-x509", "-newkey", "ed25519", "-nodes", "-keyout", key, "-out", cert, ...subject])

/**
 * The installer only creates the file `installed`, so the existence of that file shows that it
 * ran.
 */
const INSTALLER = `#!/bin/sh\ntouch '${installed}'\n`
const digest = (text: string) => createHash("sha512").update(text).digest("base64")
const RELEASE = { version: "1.10.0", file: "setup", size: INSTALLER.length, sha512: digest(INSTALLER) }
let offered: object = RELEASE
/**
 * While this is set, the feed calls it and leaves the download request unanswered, so the download
 * can end only by being aborted.
 */
let onDownload: (() => void) | undefined

const feed = createServer({ key: readFileSync(key), cert: readFileSync(cert) }, ({ url }, response) => {
  if (url === "/latest.json") response.end(JSON.stringify(offered))
  else if (onDownload) onDownload()
  else response.end(INSTALLER)
})
// Port 0 lets the system pick a free port, which updates() then reads from feed.address().
await once(feed.listen(0, "127.0.0.1"), "listening")
after(() => feed.close().closeAllConnections())

/**
 * Each call makes a new client and controller, but the feed's offer and the download folder are
 * shared, so the tests rely on running one after another. Time moves only when a test changes
 * state.time.
 */
function updates(release: object) {
  offered = { ...RELEASE, ...release }
  const state = { time: Date.now(), isBusy: false, quits: 0, logged: [] as string[] }
  const source = updateSource(` https://127.0.0.1:${(feed.address() as AddressInfo).port} `)
  const updater = createUpdateClient({
    feed: source,
    // The controller is declared further down, which works because this function reads it only
    // when a request is made.
    allowRequest: (): boolean => controller.networkAllowed(),
    folder: join(root, "updates"),
    version: "1.9.0",
    quit: () => state.quits++,
    agent: new Agent({ ca: readFileSync(cert) }),
  })
  const controller = createUpdateController({
    updater,
    source,
    enabled: true,
    currentVersion: "1.9.0",
    busy: () => state.isBusy,
    log: code => state.logged.push(code),
    now: () => state.time,
  })
  return { controller, state }
}

test("only a newer release with the right digest becomes ready", async () => {
  // Refused releases are newer but have a bad digest, size or file name, and each logs one
  // failure. Ignored ones are an equal version, an older one, a pre-release and a word that is no
  // version; they end quietly, before any download.
  const refused = [{ sha512: undefined }, { sha512: digest("other") }, { size: 3 }, { file: "../setup" }]
  const ignored = ["1.9.0", "1.8.99", "2.0.0-beta.1", "new"].map(version => ({ version }))
  for (const release of [...refused, ...ignored]) {
    const { controller, state } = updates(release)
    await controller.tick()
    const logged = "version" in release ? [] : ["UPDATE_UNAVAILABLE"]
    assert.deepEqual([controller.status.phase, controller.install(), state.logged], ["idle", false, logged])
    assert.equal(existsSync(join(root, "updates", "setup")), false)
  }
})

test("a file that was changed after its download is not installed", async () => {
  const { controller } = updates({})
  await controller.check()
  // One added newline changes both size and digest. The controller turns the failed installation
  // into false and goes back to "ready".
  writeFileSync(join(root, "updates", "setup"), `${INSTALLER}\n`)
  assert.deepEqual([controller.install(), controller.status.phase], [false, "ready"])
})

test("work pauses a download; it is taken up a minute later, and installed only when asked", async () => {
  const { controller, state } = updates({})
  // Work begins in the middle of the download: the controller sees busy() answer true and aborts
  // the request that the feed has left open.
  onDownload = () => {
    state.isBusy = true
    controller.activityChanged()
  }
  await controller.tick()
  onDownload = undefined
  state.isBusy = false
  // The clock has not moved since the download began, so neither the retry nor the next check is
  // due, and the candidate merely stays in the status.
  await controller.tick()
  assert.deepEqual([controller.status.phase, controller.status.version], ["idle", "1.10.0"])
  assert.deepEqual(state.logged, ["UPDATE_DOWNLOAD_PAUSED"])

  // This is the first millisecond past RETRY_MS, since the controller compares with a strict
  // "greater than".
  state.time += 60_001
  await controller.tick()
  assert.deepEqual([controller.status.canInstall, existsSync(installed)], [true, false])
  assert.equal(controller.install(), true)
  // The installer's file and the call to quit may come in either order, so the loop waits for
  // both.
  while (!existsSync(installed) || !state.quits) await pause(20)
})

test("an answer that comes after the preference has changed starts nothing", async () => {
  const { controller } = updates({})
  // The check is deliberately not awaited: it has to be under way while the preference goes off
  // and on. At the end the preference is on again, so only the controller's count of changes can
  // tell that the answer is stale.
  const checking = controller.check()
  controller.setEnabled(false)
  controller.setEnabled(true)
  await checking
  assert.deepEqual([controller.status.phase, controller.status.version], ["idle", ""])
})

test("a feed is a plain HTTPS folder", () => {
  assert.equal(updateSource("https://example.com/feed"), "https://example.com/feed/")
  // In turn: no HTTPS, a user name, a query, an empty text and a value that is no string.
  for (const address of ["http://example.com", "https://me@example.com", "https://example.com/?a", "", null]) {
    assert.equal(updateSource(address), "")
  }
})
