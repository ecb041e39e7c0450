import assert from "node:assert/strict"
import { spawn } from "node:child_process"
import { EventEmitter, once } from "node:events"
import { existsSync, mkdtempSync, rmSync, statSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, afterEach, test } from "node:test"
import { setImmediate as turn } from "node:timers/promises"
import { appDir } from "../base/disk/paths.ts"
import {
  birth,
  processRecordFile,
  readProcessRecord,
  registerQueuedTask,
  taskTempDir,
  terminateTaskProcesses,
} from "../base/processes/process-tree.ts"
import { type LaunchedProcess, launchTaskProcess, setTaskLauncher } from "./task-launch.ts"

const data = mkdtempSync(join(tmpdir(), "sorvane-launch-"))
process.env.PXN_DATA = data
process.env.PXN_WORKSPACE = join(data, "workspace")
after(() => rmSync(data, { recursive: true }))
// The launcher and the renderer setting are global to this process, so a value left behind would
// change the next test.
afterEach(() => {
  setTaskLauncher(undefined)
  delete process.env.QUENLOMIR_RENDERER
})

test("a task's process starts alone, on record, with a folder of its own, and reports its failure", async () => {
  const token = registerQueuedTask("absent")
  // A token other than the registered one is refused before any process starts.
  await assert.rejects(launchTaskProcess("absent", {}, () => {}, "another"))
  // No job was stored under this id, so the worker starts but its task fails. TASK_FAILED below
  // shows that it reported this itself; a silent end would give TASK_INTERRUPTED.
  const { child, done } = await launchTaskProcess("absent", { fromStoryboard: true }, () => {}, token)
  const { entries } = (await readProcessRecord("absent"))!
  const { pid } = child as { pid: number }
  // The entry is already there when the launch returns, because the pid is recorded as soon as it
  // is known. A detached process leads its own group, so `pgid` equals `pid`.
  assert.deepEqual(entries, [{ pid, birth: birth(pid), group: true, pgid: pid, kind: "worker" }])
  assert.equal(statSync(taskTempDir("absent")).mode & 0o777, 0o700)
  await assert.rejects(done, { code: "TASK_FAILED" })
})

test("a task's process refuses what is not its task", async () => {
  // Starts the worker without the launcher and speaks its protocol directly: wait for ready, send
  // one message, expect an error and exit code 1.
  const worker = async (id: string, token: string, message: object) => {
    const entry = join(appDir(), "dist", "service", "production", "task-worker.js")
    const child = spawn(process.execPath, [entry, "--task-worker", id, token], {
      stdio: ["ignore", "inherit", "inherit", "ipc"],
      detached: true,
    })
    assert.deepEqual((await once(child, "message"))[0], { type: "ready" })
    child.send(message)
    const [answer] = await once(child, "message")
    assert.equal(answer.type, "error")
    // A worker that was asked for `terminalAck` gets its confirmation here; the one sent only a
    // cancel gets none and must still exit.
    if ("terminalAck" in message) child.send({ type: "done-ack" })
    assert.deepEqual(await once(child, "exit"), [1, null])
    return answer.message
  }
  const token = registerQueuedTask("mine")
  // 2 ** 22 + 1 is 4194305, above the highest pid Linux gives out, so the owner on record cannot
  // be a running process. The token matches, which leaves the dead owner as the reason for
  // refusal.
  const owner = { pid: 2 ** 22 + 1, birth: "gone" }
  writeFileSync(processRecordFile("left"), JSON.stringify({ jobId: "left", token: "t", owner, entries: [] }))
  const produce = { type: "produce", terminalAck: true }
  const answers = [
    worker("mine", token, { type: "cancel" }), // never confirmed: it ends by itself
    worker("mine", "older", produce),
    worker("nobody", "", produce),
    worker("left", "t", produce),
  ]
  assert.deepEqual(await Promise.all(answers), [
    "Unexpected task-worker start message",
    "任务进程所有权已变更",
    "任务进程所有权已变更",
    "任务所属会话已退出",
  ])
})

/** What the desktop shell gives in place of a child process. */
function shellProcess(pid?: number) {
  // `push` answers the new length, so `send` and `kill` note their argument and return true.
  // Neither has any further effect: the test must emit the exit itself.
  const sent: any[] = []
  const signals: unknown[] = []
  const child = Object.assign(new EventEmitter(), {
    pid,
    connected: true,
    stderr: new EventEmitter(),
    send: (message: unknown) => sent.push(message) > 0,
    kill: (signal: unknown) => signals.push(signal) > 0,
    unref: () => {},
  })
  setTaskLauncher(() => child as LaunchedProcess)
  return { child, sent, signals }
}

test("how a task ended is told from its last message and its exit", async () => {
  const done = { type: "done" }
  const failed = { type: "error", message: "no" }
  const preflight = { ...failed, code: "VIDEO_EXPORT_PREFLIGHT_FAILED" }
  // Each case lists the messages, the exit code, the expected outcome and its text. Success needs
  // both a done message and exit code 0; either one alone counts as an interruption.
  const cases: [object[], number | null, string, string?][] = [
    [[done], 0, "resolved"],
    [[failed], 1, "TASK_FAILED", "no"],
    [[preflight], 1, "VIDEO_EXPORT_PREFLIGHT_FAILED", "no"],
    [[], 0, "TASK_INTERRUPTED", "制作进程已中断"],
    [[done], 1, "TASK_INTERRUPTED", "制作进程已中断"],
  ]
  const token = registerQueuedTask("ends")
  for (const [messages, exitCode, outcome, text] of cases) {
    // The pid goes on record together with its birth, so a process that really runs is used: this
    // one.
    const { child, sent } = shellProcess(process.pid)
    const launch = await launchTaskProcess("ends", {}, () => {}, token)
    const result = launch.done.then(
      () => ["resolved", undefined],
      error => [error.code, error.message],
    )
    for (const message of messages) child.emit("message", message)
    // Only last messages were emitted, never ready, so whatever was sent is one acknowledgement
    // for each of them.
    assert.equal(sent.length, messages.length)
    child.emit("exit", exitCode)
    assert.deepEqual(await result, [outcome, text])
  }

  // The exit comes before the done message here. With code 0 the verdict is put off by one turn,
  // so the late message still counts, and nothing is sent back over the closed channel.
  const late = shellProcess(process.pid)
  const launch = await launchTaskProcess("ends", {}, () => {}, token)
  late.child.connected = false
  late.child.emit("exit", 0)
  late.child.emit("message", done)
  await launch.done
  assert.deepEqual(late.sent, [])

  const { child } = shellProcess(process.pid)
  const crash = await launchTaskProcess("ends", {}, () => {}, token)
  // Only the last 4000 characters of error output are kept: of 5003, the first 1003 go, leaving
  // 3997 and the word "end".
  child.stderr.emit("data", Buffer.from(`${"x".repeat(5000)}end`))
  child.emit("exit", null)
  await assert.rejects(crash.done, { code: "TASK_INTERRUPTED", message: `${"x".repeat(3997)}end` })
})

test("a launch cancelled before its process exists never gets its task", async () => {
  const token = registerQueuedTask("early")
  // Without a pid the launch is held among the starting ones, where a cancellation can find it
  // although no process is on record.
  const { child, sent, signals } = shellProcess()
  await launchTaskProcess("early", {}, () => {}, token)
  const stopping = terminateTaskProcesses("early", token)
  // Waits until the cancellation has sent its signal, so that the start below surely comes after
  // it.
  while (!signals.length) await turn()
  child.pid = 2 ** 22 + 1
  child.emit("spawn")
  // Ready would normally be answered with the task. A cancelled launch is killed instead, so
  // `sent` stays empty.
  child.emit("message", { type: "ready" })
  child.emit("exit", null)
  await stopping
  assert.deepEqual(sent, [])
})

test("frames drawn by the application need the application", async () => {
  const token = registerQueuedTask("drawn")
  process.env.QUENLOMIR_RENDERER = "electron"
  await assert.rejects(launchTaskProcess("drawn", {}, () => {}, token))
  // No render host is set, and that is checked before the record is read or the folder made, so
  // the refusal leaves nothing on disk.
  assert.ok(!existsSync(taskTempDir("drawn")))
})
