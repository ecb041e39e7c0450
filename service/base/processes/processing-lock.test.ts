/*
 * Checks that one production runs at a time, within a process and between processes. Started
 * plainly, the code registers the tests; started with ROLE set, it becomes a producer that keeps
 * taking the lock and appending to a log. The tests share a temporary data folder, and the lock
 * folder is removed before each of them. The last test starts this script again as a dozen rivals
 * and judges their common log.
 */
import assert from "node:assert/strict"
import { type ChildProcess, spawn } from "node:child_process"
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, beforeEach, test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import { lockDir } from "../disk/paths.ts"
import { clearStaleProcessingLock, exclusive, isBusy, processingOwnerAlive } from "./processing-lock.ts"

// The file plays the competing producers too.
const { ROLE, ...environment } = process.env
if (ROLE) await produceOften(process.argv[2])
else tests()

async function produceOften(log: string) {
  const end = Date.now() + 3000
  while (Date.now() < end) {
    try {
      await exclusive(async () => {
        appendFileSync(log, `${process.pid} in\n`)
        await delay(2)
        // SIGKILL runs no `finally`, so the lock folder stays behind with a dead owner for the
        // others to reclaim.
        if (Math.random() < 0.1) process.kill(process.pid, "SIGKILL")
        appendFileSync(log, `${process.pid} out\n`)
      })
    } catch (error) {
      if (!(error as Error).message.startsWith("另一个本地进程正在制作视频")) throw error
    }
    await delay(Math.random() * 5)
  }
}

function tests() {
  const data = mkdtempSync(join(tmpdir(), "sorvane-lock-"))
  // Set in both: `environment` is a copy taken earlier, and it is what the spawned producers
  // receive.
  process.env.PXN_DATA = environment.PXN_DATA = data
  delete process.env.PXN_LOCK_DIR
  beforeEach(() => rmSync(lockDir(), { recursive: true, force: true }))
  after(() => rmSync(data, { recursive: true }))

  const leaveLock = (owner?: string, secondsAgo = 0) => {
    mkdirSync(lockDir())
    if (owner !== undefined) writeFileSync(join(lockDir(), "owner.json"), owner)
    const time = Date.now() / 1000 - secondsAgo
    // Comes last because writing owner.json renews the folder's mtime, from which the age of an
    // ownerless lock is reckoned.
    utimesSync(lockDir(), time, time)
  }
  const dead = JSON.stringify({ pid: 2 ** 22 + 1, birth: "gone" })

  test("one production at a time in this process", async () => {
    const result = await exclusive(async () => {
      assert.ok(isBusy() && (await processingOwnerAlive()))
      const owner = readFileSync(join(lockDir(), "owner.json"), "utf8")
      // The `busy` flag refuses this call before it reaches the disk, so the owner file must stay
      // as it was.
      await assert.rejects(
        exclusive(() => {}),
        { message: "已有视频正在生成，请等待当前任务完成" },
      )
      assert.equal(readFileSync(join(lockDir(), "owner.json"), "utf8"), owner)
      return 7
    })
    assert.equal(result, 7)
    await assert.rejects(
      exclusive(() => Promise.reject(new Error("failed"))),
      { message: "failed" },
    )
    assert.ok(!isBusy() && !existsSync(lockDir()))
  })

  test("who holds a lock that was found", async () => {
    // Without an owner the folder's age decides, with 10 s of grace either way: 1 s is held, 60 s
    // and -3600 s are stale. Clearing still answers false there, as it wants a named dead owner
    // with a pid above 1; `exclusive` reclaims such locks itself.
    const cases: [name: string, owner: string | undefined, secondsAgo: number, held: boolean, cleared: boolean][] = [
      ["a dead owner", dead, 0, false, true],
      ["process 1 of another boot", JSON.stringify({ pid: 1, birth: "gone" }), 0, false, false],
      ["no owner yet", undefined, 1, true, false],
      ["no owner for long", undefined, 60, false, false],
      ["an owner emptied by a power cut", "", 60, false, false],
      ["no owner, from the future", undefined, -3600, false, false],
    ]
    for (const [name, owner, secondsAgo, held, cleared] of cases) {
      leaveLock(owner, secondsAgo)
      assert.equal(await processingOwnerAlive(), held, name)
      assert.equal(await clearStaleProcessingLock(), cleared, name)
      assert.equal(existsSync(lockDir()), !cleared, name)
      const production = exclusive(() => "produced")
      if (held) await assert.rejects(production, { message: "另一个本地进程正在制作视频，请等待完成后重试" }, name)
      else assert.equal(await production, "produced", name)
      // A held case keeps its folder, and the next `mkdirSync` would fail on it.
      rmSync(lockDir(), { recursive: true, force: true })
    }
  })

  test("a lock that changed hands is left to its new holder", async () => {
    const other = JSON.stringify({ pid: process.ppid, birth: "somebody" })
    // Release compares the owner text with its own record and removes the folder only if they
    // match.
    await exclusive(() => writeFileSync(join(lockDir(), "owner.json"), other))
    assert.equal(readFileSync(join(lockDir(), "owner.json"), "utf8"), other)
  })

  test("of many processes that find a dead producer's lock exactly one takes it", { timeout: 30_000 }, async () => {
    leaveLock(dead)
    const log = join(data, "log")
    const env = { ...environment, NODE_TEST_CONTEXT: undefined, ROLE: "producer" }
    const play = () => spawn(process.execPath, [process.argv[1], log], { stdio: ["ignore", "ignore", "inherit"], env })
    const ended = (child: ChildProcess) => new Promise(resolve => child.once("exit", resolve))
    await Promise.all(Array.from({ length: 12 }, play).map(ended))
    const lines = readFileSync(log, "utf8").trim().split("\n")
    assert.ok(lines.length > 20)
    // A killed producer leaves an "in" of its own; nobody else ever works between an "in" and its "out".
    lines.forEach((line, index) => {
      // "5 in, 7 in, 7 out" passes, as 5 was killed; "5 in, 7 in, 5 out" fails, as two overlapped.
      if (line.endsWith("out")) assert.equal(lines[index - 1], line.replace("out", "in"))
    })
  })
}
