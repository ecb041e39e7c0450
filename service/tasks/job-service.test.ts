/*
 * Runs the task queue against real child processes and checks what remains in job files,
 * registrations, the process table and the event list. The script starts itself again as a child,
 * and ROLE decides whether that copy plays a task, a utility process or a session; without ROLE it
 * registers the tests. Parent and children meet through the directory in PXN_DATA, so that is set
 * before a child is spawned. For the works that run in such children, the first word of the id
 * tells produce what to do. Each test gets a new service and event list, but the directory lasts
 * for the whole run, so works of different tests need different ids.
 */
import assert from "node:assert/strict"
import { type ChildProcess, spawn, spawnSync } from "node:child_process"
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, beforeEach, test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import { errorSaying, refusal } from "../../contracts/failure.ts"
import { engineUnavailable } from "../base/messages/environment-errors.ts"
import {
  currentProcessOwner,
  processRecordFile,
  readProcessRecord,
  registerQueuedTask,
  terminateTaskProcesses,
} from "../base/processes/process-tree.ts"
import { exclusive } from "../base/processes/processing-lock.ts"
import { workerMain } from "../production/worker-main.ts"
import { getJob, jobPath, patchJob, readStoredJob } from "../workspace/jobs/job-store.ts"
import { createJobService, jobService, type TaskEvent } from "./job-service.ts"
import { keepPromises } from "./promised-tasks.ts"
import { recoverInterruptedTasks, releaseEndedTaskRegistration } from "./submissions.ts"
import { type LaunchedProcess, type LaunchRequest, setTaskLauncher } from "./task-launch.ts"

// The file plays the other processes too: a session that dies, and the tasks, whose productions are those below.
const { ROLE, ...environment } = process.env
// The functions used in these branches are declared further down and work here because function
// declarations are hoisted. A const arrow function in their place would not be initialised yet.
if (ROLE === "task") await workerMain({ produce, produceDescriptionJob: produce })
else if (ROLE === "utility") {
  // Electron gives a utility process a parentPort whose message events carry the payload in data.
  // This imitates it on top of Node's IPC channel, so it must be in place before workerMain runs.
  const postMessage = (message: unknown) => process.send!(message)
  const on = (_: string, listener: (event: { data: unknown }) => void) =>
    process.on("message", data => listener({ data }))
  Object.assign(process, { parentPort: { on, postMessage } })
  await workerMain({ produce, produceDescriptionJob: produce })
} else if (ROLE === "session") {
  setTaskLauncher(launch)
  // The await ends when the work is accepted, not when it is done. The session then lives on with
  // its task until a test kills it.
  await jobService.enqueue(process.argv[2], { isPromised: process.argv[3] === "promised", onProgress: () => {} })
} else tests()

/**
 * With ownGroup the child leads a process group of its own, and without it the child shares the
 * group of the tests. NODE_TEST_CONTEXT is unset because Node's test runner marks its own children
 * with it, and this child is not a test file.
 */
function launch({ args, env }: LaunchRequest, ownGroup = true): LaunchedProcess {
  const child = spawn(process.execPath, [process.argv[1], ...args], {
    env: { ...env, ROLE: ownGroup ? "task" : "utility", NODE_TEST_CONTEXT: undefined },
    stdio: ["ignore", "ignore", "pipe", "ipc"],
    detached: ownGroup,
  })
  return Object.assign(child, { ownGroup }) as LaunchedProcess
}

/** As the desktop shell starts processes: in its own group, and with a process id that comes later. */
function launchUtility(request: LaunchRequest): LaunchedProcess {
  const child = launch(request, false)
  const { pid } = child
  // The pid was saved above because this hides it from the caller until the spawn event, which
  // comes after launchUtility has returned. The property must be writable for the later assignment
  // to work.
  Object.defineProperty(child, "pid", { value: undefined, writable: true })
  child.once("spawn", () => {
    child.pid = pid
  })
  return child
}

/** What a task does follows from the first word of its work's id. */
async function produce(id: string, { onProgress, onProgressState, ...options }: any): Promise<void> {
  // Keeps the options that reached the task, without the callbacks. The first test compares this
  // text exactly, so one more option handed to produce would fail there.
  writeFileSync(join(jobPath(id), "options.json"), JSON.stringify(options))
  const [deed] = id.split("-")
  onProgress(`${deed} begins`)
  if (deed === "good") {
    onProgressState({ message: "halfway", progress: { percent: 50 } })
    await patchJob(id, { status: "compiled", stage: "画面已编译" })
  }
  if (deed === "bad") throw new Error("out of paint")
  if (deed === "long") throw refusal("FILM_TOO_LONG", { params: { total: "14.0", limit: 10 } })
  if (deed === "mute") throw engineUnavailable("sherpa-kokoro")
  // The flag matters: the first test expects a work that was done before to stay done and to get
  // the message in lastExportError, while a work without an earlier film ends in error.
  if (deed === "unready") throw errorSaying("no sound track", { exportPreflight: true })
  if (deed === "family" || deed === "crash") await startFamily(id)
  // SIGKILL leaves the task no chance to clean up, so the family it has just started must be ended
  // from outside.
  if (deed === "crash") process.kill(process.pid, "SIGKILL")
  if (deed === "family") await delay(1_000_000)
}

/** A plain child, an encoder at work, and a browser that has ended while its helpers, in a group of their own, live on. */
async function startFamily(id: string): Promise<void> {
  const film = join(jobPath(id), "preview.pending.mp4")
  spawn("sleep", [ageOf(id)], { stdio: "ignore" })
  const source = ["-f", "lavfi", "-i", "testsrc=size=64x64:rate=5"]
  spawn("ffmpeg", ["-v", "error", "-re", ...source, "-metadata", `title=${ageOf(id)}`, "-y", film], { stdio: "ignore" })
  // The shell puts two sleeps in the background and exits. With the plain sleep and ffmpeg that
  // makes the four processes which the tests count.
  const browser = spawn("sh", ["-c", `sleep ${ageOf(id)} & sleep ${ageOf(id)} &`], { stdio: "ignore", detached: true })
  // The shell's own command line holds the same number, so it would be counted as a fifth process
  // until it has exited. The ready file is written last: whoever sees it can rely on the whole
  // family being there.
  await new Promise(resolve => browser.once("exit", resolve))
  while (!existsSync(film)) await delay(10)
  writeFileSync(join(jobPath(id), "ready"), "")
}

/** A number of seconds that names the family of one work in the process table. */
function ageOf(id: string): string {
  // A rolling hash below one billion: it starts at 7, and a first character "/" (code 47) gives 7
  // * 31 + 47 = 264. The data directory is part of the text, so equal ids in two test runs get
  // different numbers, while parent and child must agree on PXN_DATA to get the same one.
  const seed = [...`${process.env.PXN_DATA} ${id}`].reduce((sum, char) => (sum * 31 + char.charCodeAt(0)) % 1e9, 7)
  return `98765.${seed}1`
}

function familyOf(id: string): number[] {
  // pgrep -f searches whole command lines, which is how ffmpeg is found by its title. The pattern
  // is a regular expression, hence the escaped dot. Without a match the output is empty, and the
  // filter turns that into an empty list.
  const { stdout } = spawnSync("pgrep", ["-f", ageOf(id).replace(".", "\\.")], { encoding: "utf8" })
  return stdout.split("\n").filter(Boolean).map(Number)
}

function tests() {
  const data = mkdtempSync(join(tmpdir(), "sorvane-service-"))
  // Sessions are spawned with the copy in environment, so both objects need the new paths.
  process.env.PXN_DATA = environment.PXN_DATA = data
  process.env.PXN_WORKSPACE = environment.PXN_WORKSPACE = join(data, "workspace")
  setTaskLauncher(launch)
  const strangers: ChildProcess[] = []
  after(() => {
    for (const stranger of strangers) stranger.kill("SIGKILL")
    rmSync(data, { recursive: true })
  })

  // Writes job.json directly, past the queue and the job store. The given fields come last and so
  // replace the defaults, and a second call with the same id overwrites the work. By default the
  // owner is this live process, so recovery does not take the work for an abandoned one.
  const createWork = (id: string, fields: object = {}) => {
    const createdAt = new Date().toISOString()
    const processingOwner = currentProcessOwner()
    const job = { id, status: "queued", stage: "等待生成", createdAt, settings: {}, processingOwner, ...fields }
    mkdirSync(jobPath(id), { recursive: true })
    writeFileSync(join(jobPath(id), "job.json"), JSON.stringify(job))
    return id
  }
  // The condition is tested before the clock, so one that already holds passes at once. It may be
  // asynchronous, and its source text appears in the failure message.
  const until = async (condition: () => unknown, limit = 90_000) => {
    for (const end = Date.now() + limit; !(await condition()); await delay(20)) {
      assert.ok(Date.now() < end, `not within ${limit} ms: ${condition}`)
    }
  }
  const isReady = (id: string) => () => existsSync(join(jobPath(id), "ready"))
  const quiet = { onProgress: () => {} }

  let events: TaskEvent[] = []
  let service = createJobService()
  beforeEach(() => {
    events = []
    service = createJobService()
    service.subscribe(event => events.push(event))
  })
  const typesOf = (id: string) => events.filter(event => event.jobId === id).map(event => event.type)
  // Reads the variable at each call and so follows the service that beforeEach has put there.
  // Tests that build their own service must look at that one's queue instead.
  const isIdle = () => service.queued.size === 0

  test("each task ends in a state that tells what happened, and the next one starts", async () => {
    const before = { status: "done", stage: "视频已完成", progress: 100, sourceVideo: { file: "a.mp4" } }
    const works: [string, object][] = [
      ["good-1", {}],
      ["bad-1", {}],
      ["crash-1", {}],
      ["unready-1", before],
      ["unready-2", {}],
      ["good-2", {}],
    ]
    const texts: string[] = []
    for (const [id, fields] of works) {
      // Not awaited on purpose: for a work without a registration, enqueue reaches accept before
      // its first pause, so the id is already queued when the next line asks again and is refused.
      service.enqueue(createWork(id, fields), { fromStoryboard: true, onProgress: text => texts.push(text) })
      await assert.rejects(service.enqueue(id, { compileOnly: true }), { message: "这个任务已在处理中" })
    }
    assert.deepEqual(service.tasks()[0], { id: "good-1", kind: "export", running: true })
    await until(isIdle)

    const left = await Promise.all(works.map(([id]) => readStoredJob(id)))
    assert.deepEqual(
      left.map(job => [job.status, job.stage, job.error ?? null]),
      [
        ["compiled", "画面已编译", null],
        ["error", "任务未完成，可重试", "out of paint"],
        ["interrupted", "制作已中断，可重试", null],
        ["done", "视频已完成", null],
        ["error", "任务未完成，可重试", "no sound track"],
        ["compiled", "画面已编译", null],
      ],
    )
    assert.equal(left[3].lastExportError!.message, "no sound track")
    assert.deepEqual(familyOf("crash-1"), [])
    assert.ok(!existsSync(join(jobPath("crash-1"), "preview.pending.mp4")))
    for (const [id] of works) assert.equal(await readProcessRecord(id), undefined)

    assert.deepEqual(typesOf("good-1"), ["queued", "running", "progress", "progress", "completed", "queue-released"])
    assert.deepEqual(typesOf("crash-1"), ["queued", "running", "progress", "interrupted", "queue-released"])
    // The cursor itself is excluded: asking from the last event but one yields just the last.
    assert.deepEqual(service.eventsSince(events.at(-2)!.cursor), [events.at(-1)])
    const halfway = events.find(event => event.message === "halfway")
    assert.deepEqual(halfway?.progress, { percent: 50 })
    assert.deepEqual(texts.slice(0, 3), ["good begins", "halfway", "bad begins"])
    assert.equal(readFileSync(join(jobPath("good-1"), "options.json"), "utf8"), '{"fromStoryboard":true}')
  })

  test("a work and its last event keep by which sentence its task failed", async () => {
    service.enqueue(createWork("long-1"), quiet)
    await until(isIdle)
    const { error, errorDetail } = await readStoredJob("long-1")
    const sentence = { errorKey: "FILM_TOO_LONG", params: { total: "14.0", limit: 10 } }
    // produce gave refusal no status, yet the stored detail must carry 400. The event is compared
    // by message, key and params.
    assert.deepEqual(errorDetail, { ...sentence, status: 400 })
    const { message, errorKey, params } = events.find(({ type }) => type === "error")!
    assert.deepEqual({ message, errorKey, params }, { message: error, ...sentence })
  })

  test("a work keeps which voice its task lacked: the ways out depend on it", async () => {
    service.enqueue(createWork("mute-1"), { onProgress: () => {} })
    await until(isIdle)
    const { error, errorDetail } = await readStoredJob("mute-1")
    // The error is thrown in the task's process, so both fields must survive the way from there
    // into job.json.
    assert.deepEqual([errorDetail?.engine, errorDetail?.capabilityId], ["sherpa-kokoro", "kokoro-voice"])
    assert.match(error!, /Kokoro/)
  })

  test("a cancelled task goes with all it started, and can be tried again", async () => {
    const id = createWork("family-1")
    const waiting = createWork("good-3")
    service.enqueue(id, quiet)
    service.enqueue(waiting, quiet)
    await until(isReady(id))
    assert.equal(familyOf(id).length, 4)

    const dropped = await service.cancel(waiting)
    assert.deepEqual([dropped.status, dropped.stage, dropped.lastTaskKind], ["cancelled", "已取消排队", "make"])
    // Both calls come before the first has ended, so the second gets the pending promise from the
    // cancellations map. That is why the two results are the same object and the work is cancelled
    // once.
    const [job, again] = await Promise.all([service.cancel(id), service.cancel(id)])
    assert.equal(job, again)
    assert.deepEqual([job.status, job.stage, job.partialArtifacts], ["cancelled", "已取消，可重试", true])
    assert.deepEqual(familyOf(id), [])
    // A cancelled task ends with this event: letGo returns before it would emit queue-released.
    assert.deepEqual(typesOf(id), ["queued", "running", "progress", "cancelled"])
    assert.equal(await readProcessRecord(id), undefined)

    // At every moment of a start: before the process, while it loads, and when it has begun.
    for (const pause of [0, 2, 5, 10, 30, 100, 200]) {
      rmSync(join(jobPath(id), "ready"), { force: true })
      service.enqueue(id, quiet)
      await delay(pause)
      assert.equal((await service.cancel(id)).status, "cancelled", `after ${pause} ms`)
      // cancel waits until the consumer has let go of the task, so the queue must be empty at
      // once, without polling.
      assert.ok(isIdle())
      assert.deepEqual(familyOf(id), [])
    }
    assert.equal((await service.cancel(id)).status, "cancelled")
  })

  test("a task without a process group of its own is cancelled without its neighbours", async () => {
    // Not detached, so it shares the process group with the tests and with the task. Ending the
    // task by its group would take this process along.
    const neighbour = spawn("sleep", ["100"], { stdio: "ignore" })
    strangers.push(neighbour)
    setTaskLauncher(launchUtility)
    try {
      service.enqueue(createWork("good-6"), quiet)
      const id = createWork("family-4")
      service.enqueue(id, quiet)
      await until(isReady(id))
      assert.equal((await service.cancel(id)).status, "cancelled")
      assert.deepEqual(familyOf(id), [])
      // With no pause the cancel can arrive while launchUtility still hides the pid, so the stop
      // must cope with a process it cannot name yet.
      for (const pause of [0, 5, 20, 100]) {
        service.enqueue(id, quiet)
        await delay(pause)
        assert.equal((await service.cancel(id)).status, "cancelled")
        assert.deepEqual(familyOf(id), [])
      }
      assert.equal(neighbour.signalCode, null)
      assert.equal((await getJob("good-6")).status, "compiled")
    } finally {
      // The launcher belongs to the module, not to one service, and would otherwise stay in force
      // for the tests that follow.
      setTaskLauncher(launch)
    }
  })

  test("a session that is killed takes its task along, and the next one recovers the work", async () => {
    const id = createWork("family-2")
    // Plays one life of a session: it starts the task, proves that others can neither cancel nor
    // recover it while its owner lives, runs the optional step, and is then killed.
    const die = async (before?: () => Promise<unknown>, kind = "") => {
      rmSync(join(jobPath(id), "ready"), { force: true })
      const session = spawn(process.execPath, [process.argv[1], id, kind], {
        env: { ...environment, ROLE: "session", NODE_TEST_CONTEXT: undefined },
        stdio: ["ignore", "ignore", "inherit"],
      })
      await until(isReady(id))
      await assert.rejects(service.cancel(id), { message: "任务由另一个会话处理，请在所属会话取消" })
      assert.deepEqual(await recoverInterruptedTasks(), [])
      await before?.()
      session.kill("SIGKILL")
      await new Promise(resolve => session.once("exit", resolve))
    }
    await die()
    await until(() => familyOf(id).length === 0)
    assert.equal((await getJob(id)).interruption!.code, "OWNER_DISCONNECTED")
    assert.deepEqual(await recoverInterruptedTasks(), [id])
    assert.equal((await readStoredJob(id)).status, "interrupted")
    assert.equal(await readProcessRecord(id), undefined)
    // The registration is gone and the stored fields mark the work as recovered, so a second start
    // must not report it again.
    assert.deepEqual(await recoverInterruptedTasks(), [])

    // A task that is held up cannot end its family: that is found through the record.
    const holdUp = async () => {
      const { entries } = (await readProcessRecord(id))!
      // SIGSTOP cannot be caught, so the worker cannot react to the loss of its session. SIGKILL
      // still ends a stopped process.
      process.kill(entries.find(entry => entry.kind === "worker")!.pid, "SIGSTOP")
    }
    const queueAgain = async () => {
      await service.enqueue(id, quiet)
      await service.cancel(id)
    }
    // Three ways to clear up after a held-up task. The direct cancel comes last because the check
    // after the loop expects the status it leaves; recovery would leave "interrupted".
    for (const settle of [recoverInterruptedTasks, queueAgain, () => service.cancel(id)]) {
      await die(holdUp)
      assert.equal(familyOf(id).length, 4)
      await settle()
      assert.deepEqual(familyOf(id), [])
      assert.equal(await readProcessRecord(id), undefined)
    }
    assert.equal((await getJob(id)).status, "cancelled")

    // What somebody was promised is done all the same, by a session that starts or by one that runs already.
    const isTakenOver = () => service.queued.has(id) && existsSync(join(jobPath(id), "ready"))
    const retake = async () => {
      // Removes the mark of the dead attempt, so a new one proves that the task was started again.
      // After a held-up task, a count of eight instead of four would mean that the old family
      // still lives.
      rmSync(join(jobPath(id), "ready"))
      await until(isTakenOver)
      assert.equal(familyOf(id).length, 4)
      assert.equal((await service.cancel(id)).status, "cancelled")
    }
    await die(undefined, "promised")
    // An open promise makes findAbandoned pass the work over, so recovery leaves it to
    // keepPromises.
    assert.deepEqual(await recoverInterruptedTasks(), [])
    const stopKeeping = await keepPromises(service)
    await retake()
    await die(holdUp, "promised")
    assert.equal((await getJob(id)).interruption, undefined)
    await retake()
    // Must come before the next death, or the keeper could take the work over before the user's
    // enqueue does.
    stopKeeping()

    // A user who then only wants the picture gets the promised film too.
    await die(undefined, "promised")
    // enqueue clears the dead registration first and merges what was still promised into the new
    // options, so the kind below is "make" although only a compile was asked for.
    await service.enqueue(id, { ...quiet, compileOnly: true })
    assert.deepEqual(
      service.tasks().map(({ kind }) => kind),
      ["make"],
    )
    await service.cancel(id)
  })

  test("recovery lets strangers live, and one work that cannot be recovered does not stop it", async () => {
    // 2 ** 22 + 1 is 4194305, above the highest process id that Linux hands out, so no live
    // process can match this owner.
    const dead = { pid: 2 ** 22 + 1, birth: "gone" }
    const stranger = spawn("sleep", ["100"], { stdio: "ignore", detached: true })
    strangers.push(stranger)
    const { pid } = stranger as { pid: number }
    const register = (id: string, record: object) =>
      writeFileSync(
        processRecordFile(id),
        JSON.stringify({ jobId: id, token: "t", owner: dead, entries: [], ...record }),
      )
    const ids = ["left-1", "left-2", "left-3", "left-4", "left-5"].map(id => createWork(id, { processingOwner: dead }))
    createWork("left-2", { processingOwner: dead, status: "compiled" })
    createWork("left-3", { processingOwner: dead, status: "running", hidden: true })
    // The pid is that of the living stranger, but the birth differs, as when the system has given
    // a dead worker's number to somebody else. Ending by pid alone would kill the stranger.
    register("left-1", { entries: [{ pid, pgid: pid, birth: "another", group: true, kind: "worker" }] })
    register("left-2", {})
    register("left-3", {})
    register("left-4", { jobId: "other" })
    const warnings: unknown[] = []
    const { warn } = console
    console.warn = (...parts) => void warnings.push(parts[0])
    const recovered = await recoverInterruptedTasks().finally(() => {
      console.warn = warn
    })
    // left-1 and left-3 have dead registrations, and left-3 is hidden, so it is found through its
    // registration alone. left-5 has none and is found by the dead owner in its job. left-2 had
    // finished and just loses its registration, while left-4's names another job and is kept.
    assert.deepEqual(recovered.sort(), ["left-1", "left-3", "left-5"])
    assert.ok(warnings.some(text => /^任务 left-4 的登记已保留：/.test(String(text))))
    assert.ok(stranger.exitCode === null && stranger.signalCode === null)
    const statuses = await Promise.all(
      ids.filter(id => id !== "left-4").map(async id => (await readStoredJob(id)).status),
    )
    assert.deepEqual(statuses, ["interrupted", "compiled", "interrupted", "interrupted"])
    assert.equal(await readProcessRecord("left-2"), undefined)
    assert.ok(existsSync(processRecordFile("left-4")))
    assert.equal(await releaseEndedTaskRegistration("left-2"), false)
    rmSync(processRecordFile("left-4"))
  })

  test("a stop that fails keeps the registration, frees the queue, and can be asked for again", async () => {
    let isStubborn = true
    const slow = new Set(["good-4"])
    const stuck = createJobService({
      terminateTaskProcesses: async (id, token) => {
        // delete answers true the first time, so ending good-4 fails once and then works, while
        // family-3 keeps failing until isStubborn is cleared.
        const isStaying = (isStubborn && id === "family-3") || slow.delete(id)
        if (isStaying) throw new Error("任务进程仍在退出，请稍后重试取消")
        return terminateTaskProcesses(id, token)
      },
    })
    stuck.subscribe(event => events.push(event))
    const id = createWork("family-3")
    stuck.enqueue(id, quiet)
    stuck.enqueue(createWork("good-4"), quiet)
    await until(isReady(id))
    await assert.rejects(stuck.cancel(id), { message: "任务进程仍在退出，请稍后重试取消" })
    await until(() => stuck.queued.size === 0)
    assert.equal((await getJob("good-4")).status, "compiled")
    assert.deepEqual(typesOf("good-4").slice(-2), ["completed", "queue-released"])
    assert.equal(typesOf(id).at(-1), "interrupted")
    // The registration still names this living process, so it does not count as a dead session's
    // and a new task is refused.
    await assert.rejects(stuck.enqueue(id), { message: "任务已由一个会话登记，请在所属会话取消或重开恢复" })

    isStubborn = false
    // The queue no longer holds the work, so this goes through cancelUnqueued, which finds the
    // session's own registration and repeats the stop.
    assert.equal((await stuck.cancel(id)).status, "cancelled")
    assert.deepEqual(familyOf(id), [])
    assert.equal(await readProcessRecord(id), undefined)
  })

  test("users go before preparations, and a compile asked for while it runs is done once more", async () => {
    const done: [string, string | undefined][] = []
    let finish = () => {}
    // A given produce makes the service work in this process, without registrations or children.
    // Each production lasts until the test calls finish.
    const inside = createJobService({
      exclusive: action => action(),
      produce: async (id, { versionSource }: any) => {
        done.push([id, versionSource])
        await new Promise<void>(resolve => {
          finish = resolve
        })
      },
    })
    inside.subscribe(event => events.push(event))
    const preparation = { origin: "sample-prep", compileOnly: true } as const
    // p1 starts at once because the queue is empty. p2 waits, and u1 and u2 are then placed before
    // it.
    for (const id of ["p1", "p2"]) inside.enqueue(id, preparation)
    for (const id of ["u1", "u2"]) inside.enqueue(id, { compileOnly: true })
    inside.enqueue("p1", { ...preparation, versionSource: "me" })
    inside.enqueue("p1", { ...preparation, versionSource: "agent" })
    await assert.rejects(inside.enqueue("p1", { fromStoryboard: true }))
    // Refused because u1 is still waiting: a repeated compile is accepted just for the task that
    // runs.
    await assert.rejects(inside.enqueue("u1", { compileOnly: true }))
    assert.deepEqual(
      inside.tasks().map(task => task.id),
      ["u1", "u2"],
    )
    await assert.rejects(inside.cancel("p1"), { message: "自定义制作器不支持进程取消" })
    // The failed cancel above has already dropped the noted rerun, so it must be asked for again
    // or the fifth production would not come.
    inside.enqueue("p1", { ...preparation, versionSource: "agent" })
    for (let turn = 1; turn <= 5; turn++) {
      await until(() => done.length === turn)
      finish()
    }
    await until(() => inside.queued.size === 0)
    assert.deepEqual(
      done.map(([id, source]) => (source ? `${id} ${source}` : id)),
      ["p1", "u1", "u2", "p2", "p1 agent"],
    )
    // The rerun is queued before queue-released is emitted, so a listener to that event finds the
    // work in the queue again.
    assert.deepEqual(typesOf("p1").slice(0, 5), ["queued", "running", "completed", "queued", "queue-released"])
  })

  test("a task waits while anybody else produces, and can be cancelled meanwhile", async () => {
    let letGo = () => {}
    const other = exclusive(
      () =>
        new Promise<void>(resolve => {
          letGo = resolve
        }),
    )
    const [unwanted, wanted] = [createWork("good-20"), createWork("good-21")]
    for (const id of [unwanted, wanted]) service.enqueue(id, quiet)
    await until(() => typesOf(unwanted).includes("running"))
    assert.equal((await service.cancel(unwanted)).status, "cancelled")
    await until(() => typesOf(wanted).includes("running"))
    // The queue reports the task as running once it has taken it, but the stored status stays
    // "queued" while the lock is held elsewhere.
    assert.equal((await getJob(wanted)).status, "queued")
    letGo()
    await other
    await until(isIdle)
    assert.equal((await getJob(wanted)).status, "compiled")
  })

  test("a work registered by another session, or by nobody", async () => {
    const id = createWork("good-5")
    // Registers the work without a queue entry. enqueue must then fail before it adds the id,
    // which the idle check confirms.
    registerQueuedTask(id)
    await assert.rejects(service.enqueue(id))
    assert.ok(isIdle())
    assert.equal((await service.cancel(id)).status, "cancelled")
    const { updatedAt } = await getJob(id)
    // An unchanged updatedAt shows that cancelling a work that is already cancelled writes
    // nothing.
    assert.equal((await service.cancel(id)).updatedAt, updatedAt)
  })
}
