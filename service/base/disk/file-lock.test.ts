/*
 * Tries the locks among callers in one process and among real processes that exit or are killed
 * while they hold one. For the latter the file starts itself again with ROLE in the environment: a
 * child with a known role only competes for the lock at the path it is given, and a process
 * without one registers the tests. Children and tests meet in the file system alone, below one
 * temporary folder that is removed at the end.
 */
import assert from "node:assert/strict"
import { type ChildProcess, spawn } from "node:child_process"
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import { birth } from "../processes/process-table.ts"
import { withFileLock, withOwnerLock, withRecoverableFileLock } from "./file-lock.ts"
import { takeLockFolder } from "./lock-folder.ts"

// The file plays the competing holders too.
const { ROLE, ...environment } = process.env
// The role decides before any test is registered. The leaver calls process.exit inside its action,
// so the finally block of withFileLock never runs and the exit listener has to let go of the lock.
if (ROLE === "holder") await holdOften(process.argv[2], withRecoverableFileLock)
else if (ROLE === "leaver") await withFileLock(process.argv[2], () => process.exit())
else if (ROLE === "writer") await holdOften(process.argv[2], withFileLock)
else tests()

/** Some holders are killed at work; a lock with an owner on record goes on to the next. */
async function holdOften(folder: string, withLock: typeof withFileLock) {
  const log = join(folder, "log")
  for (let turn = 0; turn < 10; turn++) {
    await withLock(join(folder, "video.lock"), async () => {
      appendFileSync(log, `${process.pid} in\n`)
      await delay(1)
      // SIGKILL runs neither finally blocks nor exit listeners, so the lock stays behind with a
      // dead holder's record and the log with an entry that has no exit.
      if (Math.random() < 0.1) process.kill(process.pid, "SIGKILL")
      appendFileSync(log, `${process.pid} out\n`)
    })
  }
}

function tests() {
  const folder = mkdtempSync(join(tmpdir(), "sorvane-file-lock-"))
  after(() => rmSync(folder, { recursive: true }))
  const play = (role: string, path: string) => {
    const env = { ...environment, NODE_TEST_CONTEXT: undefined, ROLE: role }
    return spawn(process.execPath, [process.argv[1], path], { stdio: ["ignore", "ignore", "inherit"], env })
  }
  const ended = (child: ChildProcess) => new Promise(resolve => child.once("exit", resolve))
  const busy = { message: "OWNER_LOCK_BUSY" }
  const nonce = "0b6f6f9e-0d0f-4f0a-9a58-1c1f8f0e9d11"

  test("a folder lock lets one in after the other, whatever comes of them", async () => {
    const lock = join(folder, "short")
    const seen: string[] = []
    const turn = (name: string) =>
      withFileLock(lock, async () => {
        seen.push(name)
        await delay(30)
        seen.push(name)
        if (name === "b") throw new Error("b failed")
      })
    const results = await Promise.allSettled(["a", "b", "c"].map(turn))
    assert.deepEqual(
      results.map(({ status }) => status),
      ["fulfilled", "rejected", "fulfilled"],
    )
    // The order of the turns is left open: a a c c b b passes, while a b a b fails at the first
    // pair.
    for (let index = 0; index < seen.length; index += 2) assert.equal(seen[index], seen[index + 1])
    assert.ok(!existsSync(lock))
    await assert.rejects(
      withFileLock(join(folder, "no", "parent"), () => {}),
      { code: "ENOENT" },
    )
  })

  test("whoever writes without a pause lets the others in", async () => {
    const lock = join(folder, "wanted")
    let turns = 0
    let isIn = false
    const write = () => withFileLock(lock, () => delay(10))
    const first = write()
    // This caller fails at once and looks again after 25 ms. The first write ends at about 10 ms,
    // and the next one, because somebody had to wait, pauses until about 35 ms, so the lock is
    // free in between.
    const other = withFileLock(lock, () => {
      isIn = true
    })
    for (await first; !isIn; turns++) await write()
    await other
    assert.ok(turns < 10, `${turns} turns`)
  })

  test("a process that ends in the middle of a transaction takes its lock along", async () => {
    const lock = join(folder, "left")
    await ended(play("leaver", lock))
    await withFileLock(lock, () => assert.ok(existsSync(lock)))
  })

  test("an owner lock is busy for as long as its holder may live", async () => {
    const root = join(folder, "owned")
    await withOwnerLock(root, async () => {
      const { pid, ...rest } = JSON.parse(readFileSync(join(root, "owner.lock"), "utf8"))
      assert.equal(pid, process.pid)
      assert.match(rest.nonce, /^[0-9a-f-]{36}$/)
      await assert.rejects(
        withOwnerLock(root, () => {}),
        busy,
      )
    })
    assert.deepEqual(readdirSync(root), [])
    for (const owner of [
      "",
      "{}",
      `{"pid":4194305,"nonce":"${nonce.toUpperCase()}"}`,
      `{"pid":-1,"nonce":"${nonce}"}`,
    ]) {
      writeFileSync(join(root, "owner.lock"), owner)
      // Asked repeatedly because a dead holder also answers busy once, while its record is
      // removed. These records name no valid owner, so they must stay and block each time.
      for (let attempt = 0; attempt < 3; attempt++)
        await assert.rejects(
          withOwnerLock(root, () => {}),
          busy,
        )
      assert.equal(readFileSync(join(root, "owner.lock"), "utf8"), owner)
    }
  })

  test("a dead holder costs one busy attempt, and so does each dead reclaimer", async () => {
    const root = join(folder, "left")
    // Fails if the folder lock that an earlier test took at this same path is still there.
    mkdirSync(root)
    const dead = (pid: number, nonce: string) => JSON.stringify({ pid, nonce })
    writeFileSync(join(root, "owner.lock"), dead(4194305, nonce))
    writeFileSync(join(root, `owner-reclaim-${nonce}.lock`), dead(4194306, nonce.replace("0b", "1b")))
    // The first attempt finds the dead reclaimer's record in its way and removes only that. The
    // second gets the reclaim lock and removes the owner's record, and the third takes the free
    // lock.
    await assert.rejects(
      withOwnerLock(root, () => {}),
      busy,
    )
    await assert.rejects(
      withOwnerLock(root, () => {}),
      busy,
    )
    assert.equal(await withOwnerLock(root, () => "mine"), "mine")
    assert.deepEqual(readdirSync(root), [])
  })

  test("a dead holder's number may be in use again", async () => {
    const root = join(folder, "reused")
    mkdirSync(root)
    const { pid } = process
    const longAgo = new Date("2026-01-01")
    // A birth on record decides, whatever the age of the file. Without one the time of writing
    // does: this process began after longAgo, so a record that old must come from an earlier
    // process with the same number.
    const cases: [owner: object, writtenAt: Date, isHeld: boolean][] = [
      [{ pid, nonce, birth: "another" }, new Date(), false],
      [{ pid, nonce, birth: birth(pid) }, longAgo, true],
      // Earlier versions did not tell their birth.
      [{ pid, nonce }, longAgo, false],
      [{ pid, nonce }, new Date(), true],
    ]
    for (const [index, [owner, writtenAt, isHeld]] of cases.entries()) {
      const own = join(root, String(index))
      mkdirSync(own)
      for (const name of ["owner.lock", `owner-lock-${nonce}.tmp`]) {
        // Each case needs a nonce of its own: an owner found alive is remembered by its nonce for
        // a second, and case 1 would otherwise vouch for case 2.
        writeFileSync(join(own, name), JSON.stringify({ ...owner, nonce: nonce.replace("0b", `${index}b`) }))
        utimesSync(join(own, name), writtenAt, writtenAt)
      }
      const take = () => withOwnerLock(own, () => {})
      await assert.rejects(take, busy)
      if (isHeld) await assert.rejects(take, busy)
      else await take()
      assert.equal(readdirSync(own).length, isHeld ? 2 : 0)
    }
  })

  test("waiting for a recoverable lock", async () => {
    const lock = join(folder, "video")
    const options = { timeoutMs: 200, retryMs: 10 }
    await withRecoverableFileLock(lock, () =>
      assert.rejects(
        withRecoverableFileLock(lock, () => {}, options),
        { code: "FILE_LOCK_BUSY", cause: new Error(busy.message) },
      ),
    )
    let runs = 0
    // Throws the very message that stands for a busy lock. Once the action has been entered, the
    // error must pass through without a second run.
    const failing = () => {
      runs++
      throw new Error(busy.message)
    }
    await assert.rejects(withRecoverableFileLock(lock, failing), busy)
    assert.equal(runs, 1)
    mkdirSync(lock)
    await assert.rejects(
      withRecoverableFileLock(lock, () => {}),
      { code: "FILE_LOCK_LEGACY" },
    )
    assert.ok(existsSync(lock))
  })

  test("a folder lock is taken from the dead, also when their process id is in use again, and from nobody else", async () => {
    const lock = join(folder, "abandoned")
    mkdirSync(lock)
    assert.equal(takeLockFolder(lock, true), false)
    writeFileSync(join(lock, `holder.${process.pid}.abcd.${nonce}`), "")
    // The recorded id is that of this running process, but with another birth. Plain attempts see
    // a running process and wait; the 20th looks closely and takes over, after 19 waits of 25 ms,
    // about half a second.
    await withFileLock(lock, () => assert.equal(takeLockFolder(lock, true), false))
    assert.ok(!existsSync(lock))
  })

  for (const [role, withLock] of [
    ["holder", withRecoverableFileLock],
    ["writer", withFileLock],
  ] as const) {
    test(`${role}s that are killed at work hold nobody up`, { timeout: 60_000 }, async () => {
      const own = mkdtempSync(join(folder, role))
      const ends = await Promise.all(Array.from({ length: 8 }, () => ended(play(role, own))))
      // An uncaught error, such as a lock not obtained in time, ends a child with code 1; a
      // finished child gives 0 and a killed one null.
      assert.ok(!ends.includes(1))
      const lines = readFileSync(join(own, "log"), "utf8").trim().split("\n")
      lines.forEach((line, index) => {
        if (line.endsWith("out")) assert.equal(lines[index - 1], line.replace("out", "in"))
      })
      await withLock(join(own, "video.lock"), () => {})
    })
  }
}
