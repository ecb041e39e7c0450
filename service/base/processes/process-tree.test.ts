/*
 * Checks the process functions against real processes of the machine, next to made-up tables and
 * hand-written records. Without a role it creates a temporary data folder and runs the tests;
 * these start the same script again as a session, a task or a claimant. The parts share no memory:
 * they meet through the data folder named in the environment, the "ready" file, the claims log and
 * the process records. All tests use that one folder, so each works with task ids of its own.
 */
import assert from "node:assert/strict"
import { type ChildProcess, execFileSync, spawn } from "node:child_process"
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
import { dirname, join } from "node:path"
import { after, test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import { errorSaying } from "../../../contracts/failure.ts"
import { parsePs } from "./process-table.ts"
import {
  birth,
  cleanStoppedTask,
  currentProcessOwner,
  installTaskProcessRegistry,
  type ProcessEntry,
  processRecordFile,
  readProcessRecord,
  registeredTaskIds,
  registerQueuedTask,
  removeProcessRecord,
  saveProcessRecord,
  scanTaskMembers,
  taskTempDir,
  terminateTaskProcesses,
  withTaskRecovery,
} from "./process-tree.ts"

// The file plays the other processes too: started with a role, it is one.
const { ROLE, ...environment } = process.env
const roles: Record<string, (id: string) => Promise<unknown>> = { session, task, claimant }

if (ROLE) await roles[ROLE](process.argv[2])
else tests()

/** A session that queues a work and starts its task. */
async function session(id: string) {
  registerQueuedTask(id)
  play("task", id, { detached: true })
  await delay(60_000)
}

/** A task with a child, and with a browser that has ended while its helpers live on. */
async function task(id: string) {
  await installTaskProcessRegistry(id)
  // Started after the registry is installed: the test expects both of these children in the task's
  // record, though nothing here registers them by hand.
  spawn("sleep", ["100"], { stdio: "ignore" })
  // The shell puts two sleeps in the background and ends at once. Detached, it leads a group of
  // its own, so the group lives on with two members and no leader.
  const leader = spawn("sh", ["-c", "sleep 100 & sleep 100 &"], { stdio: "ignore", detached: true })
  // The test reads the leader's exited mark as soon as this file appears, so it is written a
  // little after the exit.
  leader.on("exit", () =>
    setTimeout(() => writeFileSync(join(process.env.PXN_DATA!, "ready"), String(process.pid)), 50),
  )
  await delay(60_000)
}

async function claimant(log: string) {
  await withTaskRecovery("contended", async () => {
    appendFileSync(log, `${process.pid} in\n`)
    // Dies after its "in" line and inside the recovery, so that the next claimant finds a claim
    // whose holder is dead.
    if (process.env.DIES) process.kill(process.pid, "SIGKILL")
    await delay(5)
    appendFileSync(log, `${process.pid} out\n`)
  })
}

function play(role: string, argument: string, options: { detached?: boolean; env?: object } = {}): ChildProcess {
  // A variable set to undefined is left out of the child's environment, so the role does not take
  // itself for a file of the test runner. ROLE comes last and no option can replace it.
  const env = { ...environment, NODE_TEST_CONTEXT: undefined, ...options.env, ROLE: role }
  return spawn(process.execPath, [process.argv[1], argument], {
    stdio: ["ignore", "ignore", "inherit"],
    ...options,
    env,
  })
}

function tests() {
  const data = mkdtempSync(join(tmpdir(), "sorvane-tasks-"))
  // Set twice because environment is a copy made at the start: process.env serves the functions
  // called here, the copy serves the played processes.
  process.env.PXN_DATA = environment.PXN_DATA = data
  process.env.PXN_WORKSPACE = environment.PXN_WORKSPACE = join(data, "workspace")
  const strangers: ChildProcess[] = []
  after(() => {
    for (const stranger of strangers) stranger.kill("SIGKILL")
    rmSync(data, { recursive: true })
  })

  // An exit that has already been emitted is missed, so call this in the same turn as the spawn or
  // the kill.
  const exited = (child: ChildProcess) => new Promise(resolve => child.once("exit", resolve))
  const sleeper = (detached = false) => {
    const child = spawn("sleep", ["100"], { stdio: "ignore", detached })
    strangers.push(child)
    return child
  }
  // Takes the file away again, or the next test would find the signal of the previous task.
  const ready = async () => {
    const file = join(data, "ready")
    while (!existsSync(file)) await delay(20)
    rmSync(file)
  }
  /** A record as a session of another time left it. */
  const recordOf = (id: string, entries: ProcessEntry[], savedSecondsAgo = 0) => {
    const file = processRecordFile(id)
    mkdirSync(dirname(file), { recursive: true })
    // The owner's id is 4194305, one above the highest that Linux gives out, so this owner is
    // never running.
    saveProcessRecord(file, { jobId: id, owner: { pid: 2 ** 22 + 1, birth: "gone" }, entries })
    // The file time counts as the moment of saving, and entries without a birth are judged by it.
    // It must be set after the save, which would renew it.
    const time = Date.now() / 1000 - savedSecondsAgo
    utimesSync(file, time, time)
  }

  test("a task is stopped with everything it started, by its session only", async () => {
    const token = registerQueuedTask("mine")
    assert.throws(() => registerQueuedTask("mine"), { message: "任务已由一个会话登记，请在所属会话取消或重开恢复" })
    const worker = play("task", "mine", { detached: true })
    await ready()
    const entries = (await readProcessRecord("mine"))!.entries
    assert.deepEqual(
      entries.map(({ kind, exited }) => [kind, exited]),
      [
        ["worker", undefined],
        ["child", undefined],
        ["child", true],
      ],
    )
    // Nobody registered these two; only the group id of the ended shell leads to them.
    const helpers = groupMembers(entries[2].pgid!)
    assert.equal(helpers.length, 2)

    await assert.rejects(terminateTaskProcesses("mine"))
    await assert.rejects(cleanStoppedTask("mine", "another token"))
    // Neither refused call may have touched the worker.
    assert.ok(birth(worker.pid!))
    const waited = await terminateTaskProcesses("mine", token)
    for (const pid of [worker.pid!, entries[1].pid, ...helpers]) {
      assert.ok(waited.includes(pid))
      assert.equal(birth(pid), "")
    }
    // Ending the processes keeps the registration; removing it is a separate step.
    assert.deepEqual(await registeredTaskIds(), ["mine"])
    await removeProcessRecord("mine", token)
    assert.equal(await readProcessRecord("mine"), undefined)
  })

  test("the next session stops the task of a dead one", async () => {
    const dead = play("session", "orphan")
    await ready()
    await assert.rejects(terminateTaskProcesses("orphan"))
    dead.kill("SIGKILL")
    await exited(dead)
    const waited = await terminateTaskProcesses("orphan")
    // The worker, its sleep and the two helpers. The shell is marked as exited and is not waited
    // for.
    assert.equal(waited.length, 4)
    await removeProcessRecord("orphan")
  })

  test("a stranger with a recorded process id lives", async () => {
    const reused = sleeper(true)
    const unnamed = sleeper()
    const leader = sleeper(true)
    // Each entry fails for another reason: the first has a different birth, the second process
    // started an hour after the save, and the third is marked as ended, so a running process with
    // its id must be a new one.
    recordOf(
      "old",
      [
        { pid: reused.pid!, birth: "another:1", group: true, pgid: reused.pid!, kind: "worker" },
        { pid: unnamed.pid!, birth: "", group: false, kind: "child" },
        { pid: leader.pid!, birth: "", group: true, pgid: leader.pid!, exited: true, kind: "browser" },
      ],
      3600,
    )
    assert.deepEqual(await terminateTaskProcesses("old"), [])
    for (const { pid } of [reused, unnamed, leader]) assert.ok(birth(pid!))

    // The same entry in a record that was saved after the process had started means that process.
    recordOf("fresh", [{ pid: unnamed.pid!, birth: "", group: false, kind: "child" }])
    assert.deepEqual(await terminateTaskProcesses("fresh"), [unnamed.pid])
    assert.equal(birth(unnamed.pid!), "")
  })

  test("a worker without a group of its own is found with all its descendants", async () => {
    const row = (pid: number, ppid: number, pgid = 7) => ({ pid, ppid, pgid, birth: `b${pid}`, startedAt: 0 })
    // Children stand before their parents, so one pass is not enough: the first finds 11 through
    // 10, the second 12 through 11. Process 30 shares group 7 but descends from 7, not from the
    // worker, and 31 is dropped because its birth is "b31", not "older".
    const table = async () => [row(12, 11), row(11, 10), row(10, 7), row(7, 1), row(30, 7), row(31, 1, 40)]
    recordOf("utility", [
      { pid: 10, birth: "", group: false, kind: "worker" },
      { pid: 31, birth: "older", group: false, kind: "child" },
    ])
    const record = await scanTaskMembers(
      await readProcessRecord("utility"),
      processRecordFile("utility"),
      "manual",
      table,
    )
    assert.deepEqual(
      record!.entries.map(({ pid, birth }) => [pid, birth]),
      [
        [10, "b10"],
        [11, "b11"],
        [12, "b12"],
      ],
    )
    assert.deepEqual(await readProcessRecord("utility"), record)
  })

  test("a scan that fails leaves a warning, and the same one only once", async () => {
    recordOf("blind", [])
    const record = (await readProcessRecord("blind"))!
    // The killed flag makes the warning speak of a timeout instead of a missing tool.
    const hanging = () => Promise.reject(errorSaying("too slow", { killed: true }))
    const reasons = ["cancel", "cancel", "manual"] as const
    for (const reason of reasons) await scanTaskMembers(record, processRecordFile("blind"), reason, hanging)
    assert.equal(record.sampler!.psCalls, 3)
    // Only a repeat of the latest warning is dropped, so three failures leave two; psCalls counts
    // all three.
    assert.deepEqual(record.sampler!.warnings, [
      "任务进程扫描超时（cancel），仅按已登记 PID/进程组处理",
      "任务进程扫描超时（manual），仅按已登记 PID/进程组处理",
    ])
  })

  test("the process table of other systems", () => {
    // Holds padded columns, a day of one digit with two blanks before it, and a line that is no
    // process and must vanish.
    const text = "    1     1     0 Fri Dec 26 06:14:18 2025    \n  512   512     1 Thu Jan  1 09:05:02 2026\ngarbage\n"
    const [first, second, ...rest] = parsePs(text)
    assert.deepEqual([first.pid, first.birth, rest], [1, "Fri Dec 26 06:14:18 2025", []])
    assert.equal(new Date(second.startedAt).toISOString(), "2026-01-01T09:05:02.000Z")
  })

  test("a damaged record stays for inspection", async () => {
    const file = processRecordFile("damaged")
    const owner = currentProcessOwner()
    // In turn: empty, cut off, written for another task, and an entry without a process id.
    const contents = [
      "",
      "{",
      '{"jobId":"other"}',
      JSON.stringify({ jobId: "damaged", owner, entries: [{ birth: "" }] }),
    ]
    for (const content of contents) {
      writeFileSync(file, content)
      await assert.rejects(terminateTaskProcesses("damaged"), {
        code: "TASK_REGISTRATION_INVALID",
        message: "任务 damaged 的进程登记损坏，已保留原文件，请检查后重试",
      })
      assert.equal(readFileSync(file, "utf8"), content)
    }
    await assert.rejects(readProcessRecord("../damaged"), { message: "无效的任务编号" })
  })

  test("cleaning frees the work of a killed writer, not that of a live one", async () => {
    const folder = join(environment.PXN_WORKSPACE!, "jobs", "stopped")
    const lock = join(folder, ".patch.lock")
    const others = [join(folder, ".versions.lock"), join(folder, "review.json.lock")]
    for (const left of [lock, ...others]) mkdirSync(left, { recursive: true })
    mkdirSync(taskTempDir("stopped"), { recursive: true })
    await cleanStoppedTask("stopped")
    assert.deepEqual([lock, ...others, taskTempDir("stopped")].filter(existsSync), [])

    // Not awaited, so that it runs beside the writer below. Twenty turns of 60 ms make 1200 ms,
    // more than the 1000 ms after which an unchanged lock is removed; the lock must survive
    // because it is a new folder each time.
    const cleaning = cleanStoppedTask("stopped")
    for (let turn = 0; turn < 20; turn++) {
      mkdirSync(lock)
      await delay(60)
      rmSync(lock, { recursive: true })
    }
    mkdirSync(lock)
    await cleaning
    assert.ok(existsSync(lock))
  })

  test("one session at a time recovers a work, also behind sessions that died over it", {
    timeout: 60_000,
  }, async () => {
    const log = join(data, "claims.log")
    const players = Array.from({ length: 16 }, (_, n) =>
      play("claimant", log, { env: n % 3 === 0 ? { DIES: "1" } : {} }),
    )
    await Promise.all(players.map(exited))
    const lines = readFileSync(log, "utf8").trim().split("\n")
    // Numbers 0, 3, 6, 9, 12 and 15 die: all 16 enter, 10 leave.
    assert.equal(lines.filter(line => line.endsWith("in")).length, 16)
    assert.equal(lines.filter(line => line.endsWith("out")).length, 10)
    lines.forEach((line, index) => {
      // Each "out" directly follows the "in" of the same process, so nobody entered in between.
      if (line.endsWith("out")) assert.equal(lines[index - 1], line.replace("out", "in"))
    })
    await withTaskRecovery("contended", () => {})
    const claims = `${processRecordFile("contended")}.recovery`
    assert.equal(existsSync(claims), false)
    writeFileSync(claims, "")
    await assert.rejects(
      withTaskRecovery("contended", () => {}),
      { code: "TASK_RECOVERY_UNAVAILABLE" },
    )
  })
}

/**
 * pgrep fails when nothing matches, so an empty group throws instead of giving an empty list.
 */
function groupMembers(pgid: number): number[] {
  return execFileSync("pgrep", ["-g", String(pgid)], { encoding: "utf8" })
    .trim()
    .split("\n")
    .map(Number)
}
