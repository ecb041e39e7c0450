// The guard is installed in this very process. 192.0.2.1 is an address that nobody has.
import assert from "node:assert/strict"
import { execFile, spawn, spawnSync } from "node:child_process"
import { createSocket } from "node:dgram"
import { lookup } from "node:dns/promises"
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs"
import { get } from "node:http"
import { connect } from "node:net"
import { join } from "node:path"
import { test } from "node:test"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { run } from "../../service/base/common.ts"
import { attemptsFile } from "./offline-attempts.ts"
import { installOfflineGuard, offlineBrowserArgs } from "./offline-guard.ts"

/**
 * Installs the offline guard once for the whole file, then tries the ways out of Node, a browser's
 * proxy and Python. The tests share the log of attempts, and reading it also empties it, so each
 * comparison sees only what happened since the one before. The set-up order matters: the
 * interpreter's path has to be in the environment before the guard is installed.
 */
const root = scratchWorkspace()
const python = join(root, "voice/venv/bin/python")
/**
 * Where there is no python3 this is an empty string: no link is made, and the last test is
 * skipped.
 */
const systemPython = spawnSync("which", ["python3"], { encoding: "utf8" }).stdout.trim()
mkdirSync(join(python, ".."), { recursive: true })
if (systemPython) symlinkSync(systemPython, python)
process.env.PXN_OFFLINE_PYTHON = python
const switches = new Map<string, string | undefined>()
await installOfflineGuard({ on: () => () => {}, addBrowserSwitch: (name, value) => switches.set(name, value) })

/** Since the last call. */
function attempts(): string[] {
  const lines = readFileSync(attemptsFile(), "utf8").split("\n").filter(Boolean)
  writeFileSync(attemptsFile(), "")
  return lines.map(line => JSON.parse(line)).map(({ layer, host }) => `${layer} ${host}`)
}

test("every way out is refused, and recorded without its path", async t => {
  const datagrams = createSocket("udp4")
  t.after(() => datagrams.close())
  const ways: [() => unknown, string][] = [
    [() => fetch("https://example.com:8443/secret?a"), "fetch https://example.com"],
    [() => connect(80, "192.0.2.1"), "tcp 192.0.2.1"],
    [() => get("http://example.com/"), "tcp example.com"],
    [() => lookup("example.com"), "dns example.com"],
    [() => datagrams.send("a", 53, "192.0.2.1"), "udp 192.0.2.1"],
    [() => spawn("ffmpeg", ["-i", "HTTPS://example.com/a.mp4"]), "child-url https://example.com"],
  ]
  for (const [way, record] of ways) {
    // Some ways throw at once and others reject; the async wrapper makes both a rejection.
    await assert.rejects(async () => way(), /PXN_OFFLINE blocked an outbound request/)
    assert.deepEqual(attempts(), [record])
  }
  // These carry no address, so they are refused by name and leave no record. Node's own executable
  // is among them, because it starts without the mark of a worker.
  for (const start of [() => spawn("curl"), () => execFile("sh"), () => spawn(process.execPath, ["-e", ""])]) {
    assert.throws(start, /PXN_OFFLINE disallows this external command/)
  }
  await run("ffmpeg", ["-version"])
  await lookup("localhost")
  assert.deepEqual(attempts(), [])
})

test("browsers are sent to a proxy that refuses", async () => {
  const proxy = new URL(switches.get("proxy-server")!)
  // A proxy gets the whole address as the path of the request, so this imitates a browser that
  // asks for a page on example.com.
  const asked = { host: proxy.hostname, port: proxy.port, path: "http://example.com/secret" }
  assert.equal(await new Promise(resolve => get(asked, answer => resolve(answer.resume().statusCode))), 403)
  assert.deepEqual(attempts(), ["chromium-proxy http://example.com"])
  const flags = offlineBrowserArgs(["--no-proxy-server", "--proxy-server=other", "--mute-audio"], 9)
  // The caller's own proxy switches are gone, and what is left of its list stays in front of the
  // guard's switches.
  assert.deepEqual(flags.slice(0, 2), ["--mute-audio", "--proxy-server=http://127.0.0.1:9"])
})

test("the voice environment reads its files, writes none, and reaches nobody", { skip: !systemPython }, async () => {
  // The model lies beside the venv folder, not in it, so this also shows that the protection
  // covers the whole voice folder.
  const model = join(root, "voice", "model.bin")
  writeFileSync(model, "weights")
  const python3 = (code: string) => run(python, ["-c", `import os, socket; ${code}`])
  assert.equal((await python3(`print(open("${model}").read())`)).stdout.trim(), "weights")
  for (const code of [`open("${model}", "a")`, `os.remove("${model}")`])
    await assert.rejects(python3(code), /Read-only voice/)
  await assert.rejects(python3('socket.socket().connect(("192.0.2.1", 80))'), /PXN_OFFLINE/)
  assert.deepEqual(attempts(), ["python 192.0.2.1"])
})
