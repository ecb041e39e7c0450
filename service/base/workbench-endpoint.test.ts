/*
 * Runs the record's writer, reader and cleanup against real files, processes and sockets. All
 * tests share one temporary directory, so each depends on what the one before it left: the first
 * begins and ends with no record, the second leaves a file that does not parse, and the third
 * starts by writing over it.
 */
import assert from "node:assert/strict"
import { spawnSync } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from "node:fs"
import { type AddressInfo, createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { cleanupWorkbenchEndpoint, readWorkbenchEndpoint, writeWorkbenchEndpoint } from "./workbench-endpoint.ts"

const directory = mkdtempSync(join(tmpdir(), "sorvane-endpoint-"))
const file = join(directory, "workbench.json")
const startedAt = "2026-01-01T00:00:00.000Z"
after(() => rmSync(directory, { recursive: true }))

test("the last workbench that started is found, and only it removes its record", async () => {
  assert.equal(await readWorkbenchEndpoint({ directory }), null)
  // The writer picks its fields by name, so `other` never reaches the file, and a missing pid
  // becomes this process's own.
  writeWorkbenchEndpoint({ port: 4317, startedAt, other: 1 } as never, { directory })
  assert.equal(readFileSync(file, "utf8"), `{"port":4317,"pid":${process.pid},"startedAt":"${startedAt}"}\n`)
  assert.equal(statSync(file).mode & 0o777, 0o600)
  assert.deepEqual(await readWorkbenchEndpoint({ directory }), { port: 4317 })

  // A `kind` wins over a port, so port 0 is neither checked nor stored.
  writeWorkbenchEndpoint({ kind: "desktop", port: 0 } as never, { directory })
  assert.deepEqual(await readWorkbenchEndpoint({ directory }), { kind: "desktop" })
  // The parent's pid is a valid number but not the recorded one, so the file stays. With
  // `undefined` the default applies, this process's pid; the second such call finds no file.
  assert.equal(cleanupWorkbenchEndpoint(process.ppid, { directory }), false)
  assert.equal(cleanupWorkbenchEndpoint(undefined, { directory }), true)
  assert.equal(cleanupWorkbenchEndpoint(undefined, { directory }), false)
  assert.deepEqual(readdirSync(directory), [])
})

test("what is no record is neither written nor read", async () => {
  const good = { port: 4317, pid: process.pid, startedAt }
  writeWorkbenchEndpoint(good, { directory })
  const wrong = [{ port: 0 }, { port: 65_536 }, { kind: "server" }, { pid: 0 }, { pid: 2 ** 31 }]
  for (const change of [...wrong, { startedAt: " " }, { startedAt: "soon" }]) {
    // The writer checks before it touches the disk, so the good record survives the refusal. The
    // same fault is then put into the file directly, to show that the reader refuses it by itself.
    assert.throws(() => writeWorkbenchEndpoint({ ...good, ...change } as never, { directory }), {
      message: "工作台端点登记无效",
    })
    assert.deepEqual(await readWorkbenchEndpoint({ directory }), { port: 4317 })
    writeFileSync(file, JSON.stringify({ ...good, ...change }))
    assert.equal(await readWorkbenchEndpoint({ directory }), null)
    writeWorkbenchEndpoint(good, { directory })
  }
  writeFileSync(file, "{")
  assert.equal(await readWorkbenchEndpoint({ directory }), null)
  assert.equal(cleanupWorkbenchEndpoint(process.pid, { directory }), false)
})

test("the record of a workbench that has ended stands for none", async () => {
  const closed = createServer().listen(0, "127.0.0.1")
  await once(closed, "listening")
  const { port } = closed.address() as AddressInfo
  writeWorkbenchEndpoint({ port }, { directory })
  const longAgo = new Date(startedAt)
  utimesSync(file, longAgo, longAgo)
  assert.deepEqual(await readWorkbenchEndpoint({ directory }), { port })
  closed.close()
  assert.equal(await readWorkbenchEndpoint({ directory }), null, "its number is another program's now")

  // `spawnSync` returns after the child has ended, so this pid belongs to no running process.
  const { pid } = spawnSync("true")
  writeWorkbenchEndpoint({ kind: "desktop", pid }, { directory })
  assert.equal(await readWorkbenchEndpoint({ directory }), null)
  assert.equal(cleanupWorkbenchEndpoint(pid, { directory }), true)
})
