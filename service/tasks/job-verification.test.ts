import assert from "node:assert/strict"
import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import { errorSaying } from "../../contracts/failure.ts"
import { birth } from "../base/processes/process-tree.ts"
import { jobPath, patchJob, readStoredJob } from "../workspace/jobs/job-store.ts"
import { beginJobVerification, scheduleJobVerification, verificationMain } from "./job-verification.ts"
import { type LaunchedProcess, setTaskLauncher } from "./task-launch.ts"

// The file plays the other processes too: the checker, and a task that asks for a check.
const { ROLE, ...environment } = process.env
if (ROLE === "checker") await verificationMain(process.argv.slice(2), smoke)
else if (ROLE === "task") {
  await scheduleJobVerification(process.argv[2], process.argv[3])
  process.disconnect()
} else tests()

/** Takes its result from the project, or its time. */
async function smoke({ result }: any, { signal }: any): Promise<Record<string, unknown>> {
  // The aborted delay rejects with an error of its own. Throwing the signal's reason instead is
  // what lets the saved message say why the check ended.
  if (!result) await delay(60_000, undefined, { signal }).catch(() => signal.throwIfAborted())
  return result
}

function tests() {
  const data = mkdtempSync(join(tmpdir(), "sorvane-verification-"))
  // The copy in environment was taken before, so the folder is set there too. Otherwise the
  // children would not find the works written here.
  process.env.PXN_DATA = environment.PXN_DATA = data
  process.env.PXN_WORKSPACE = environment.PXN_WORKSPACE = join(data, "workspace")
  after(() => rmSync(data, { recursive: true }))

  // Starts this same file again. NODE_TEST_CONTEXT is left out so that the child does not take
  // itself for part of the runner's test run. Given options replace env and stdio whole, so a
  // caller that passes env has to repeat what it still needs.
  const play = (role: string, args: string[], options: object = {}) =>
    spawn(process.execPath, [process.argv[1], ...args], {
      env: { ...environment, ROLE: role, NODE_TEST_CONTEXT: undefined },
      stdio: ["ignore", "inherit", "inherit"],
      ...options,
    })
  // Counts the checkers launched in this process. A test that compares it sets it back to 0 first.
  let starts = 0
  const withTestCheckers = () =>
    setTaskLauncher(({ args }) => {
      starts++
      return play("checker", args) as unknown as LaunchedProcess
    })

  // Plays a production: the tokens are renewed first, then the project is written, and only then
  // is the work compiled. Called again for the same id it is a new compile of that work, and
  // without a project an earlier project.json stays in place.
  const compile = async (id: string, project?: object) => {
    const folder = jobPath(id)
    if (!existsSync(folder)) {
      mkdirSync(folder, { recursive: true })
      writeFileSync(join(folder, "job.json"), JSON.stringify({ id, status: "queued", settings: {} }))
    }
    const generation = await beginJobVerification(id)
    if (project) writeFileSync(join(folder, "project.json"), JSON.stringify(project))
    const summary = { scenes: 2, runtimeErrors: null, runtimeChecked: false }
    const compilationReport = { title: "T", summary, sceneCode: { warnings: [], runtime: null } }
    await patchJob(id, { status: "compiled", summary, compilationReport } as never)
    return generation
  }
  // Has no end of its own when the status does not come; the timeout of the calling test ends the
  // wait.
  const until = async (id: string, ...statuses: string[]) => {
    for (;;) {
      const job = await readStoredJob(id)
      if (statuses.includes(job.verification?.status ?? "")) return job
      await delay(20)
    }
  }

  // No test has set a launcher before this one, and without one startWorker runs the script built
  // under dist. The work has no project.json, so the check fails with ENOENT while reading it.
  test("a check that cannot run says why, and the work stays playable", { timeout: 20_000 }, async () => {
    const { compilationToken } = await compile("bare")
    const { verification } = await scheduleJobVerification("bare", compilationToken)
    assert.equal(verification!.worker!.kind, "verification")
    const job = await until("bare", "failed")
    assert.equal(job.status, "compiled")
    assert.equal(job.verification!.error!.code, "ENOENT")
    // The check is no longer pending, so asking again starts nothing and answers the work
    // unchanged.
    assert.deepEqual(await scheduleJobVerification("bare", compilationToken), job)
  })

  test("what a check finds stands in the work and in its report", { timeout: 20_000 }, async () => {
    withTestCheckers()
    const error = { sceneId: "s1", message: "x is not defined" }
    const results = [
      { ok: true, runtimeChecked: true, runtimeErrors: [], checkedScenes: [{ sceneId: "s1", ok: true }], sessions: 1 },
      { ok: true, runtimeChecked: false, runtimeErrors: [], checkedScenes: [], sessions: 0 },
      { ok: false, runtimeChecked: true, runtimeErrors: [error], checkedScenes: [], sessions: 1 },
    ]
    for (const [index, result] of results.entries()) {
      const { compilationToken } = await compile("checked", { result })
      await scheduleJobVerification("checked", compilationToken)
      const job = await until("checked", "passed", "failed")
      const { verification, summary, runtimeErrors } = job
      // The second result is ok but looked at nothing, runtimeChecked being false, and so counts
      // as failed like the third.
      assert.equal(verification!.status, index === 0 ? "passed" : "failed")
      assert.ok(verification!.durationSeconds! >= 0 && verification!.checkedAt && verification!.startedAt)
      assert.deepEqual(runtimeErrors, result.runtimeErrors)
      const expected = { scenes: 2, runtimeErrors, runtimeChecked: result.runtimeChecked }
      assert.deepEqual(summary, expected)
      const report = JSON.parse(readFileSync(join(jobPath("checked"), "compile-report.json"), "utf8"))
      assert.deepEqual(report, {
        title: "T",
        summary: expected,
        sceneCode: { warnings: [], runtime: verification },
      })
    }
  })

  test("a new compile ends the check of the old one", { timeout: 20_000 }, async () => {
    withTestCheckers()
    // An empty project has no result, so smoke waits up to 60 seconds and the check is still
    // running when the next compile comes.
    const old = await compile("again", {})
    starts = 0
    // Both calls ask for the same pending check. The later one finds the worker that the first has
    // recorded, or the check already running, and starts none.
    await Promise.all([1, 2].map(() => scheduleJobVerification("again", old.compilationToken)))
    assert.equal(starts, 1)
    const worker = (await until("again", "running")).verification!.worker!
    // The birth shows that the worker has written its own entry; the one saved by the scheduler
    // has an empty birth.
    assert.equal(worker.birth, birth(worker.pid))
    const { compilationToken, verification } = await compile("again")
    // Waits until the old checker is gone, so that whatever it might still save has been saved
    // before the new verification is compared.
    while (birth(worker.pid)) await delay(20)
    assert.deepEqual((await readStoredJob("again")).verification, verification)
    // The old token no longer matches the work, so the count stays at 1.
    await scheduleJobVerification("again", old.compilationToken)
    assert.equal(starts, 1)

    const { verification: none } = await beginJobVerification("again", { verify: false })
    assert.equal(none, null)
    assert.equal((await scheduleJobVerification("again", compilationToken)).verification, null)
  })

  test("a checker that is ended leaves its reason", { timeout: 20_000 }, async () => {
    withTestCheckers()
    // On SIGTERM the checker saves its own failure and exits with 0. On SIGKILL it can save
    // nothing, and the exit listener in this process does it.
    const reasons = { SIGTERM: "画面检查已取消", SIGKILL: "画面检查进程退出（SIGKILL）" }
    for (const [signal, message] of Object.entries(reasons)) {
      const { compilationToken } = await compile("ended", {})
      await scheduleJobVerification("ended", compilationToken)
      process.kill((await until("ended", "running")).verification!.worker!.pid, signal)
      const { verification } = await until("ended", "failed")
      assert.deepEqual(verification!.error, { code: "SCENE_RUNTIME_SMOKE_UNAVAILABLE", message })
    }
  })

  test("a checker that cannot be started leaves its reason", async () => {
    // The launcher throws before there is any process, so the failure is already in the work that
    // the call answers.
    setTaskLauncher(() => {
      throw errorSaying("no more processes", { code: "EAGAIN" })
    })
    const { compilationToken } = await compile("unstarted")
    const { status, verification } = await scheduleJobVerification("unstarted", compilationToken)
    assert.deepEqual([status, verification!.status, verification!.error!.code], ["compiled", "failed", "EAGAIN"])
    assert.ok(verification!.checkedAt)
  })

  test("a task asks its launcher for the check, which outlives the task", async () => {
    const { compilationToken } = await compile("asked")
    // The IPC channel together with PXN_TASK_TMP makes the task send its request instead of
    // starting a checker.
    const task = play("task", ["asked", compilationToken], {
      env: { ...environment, ROLE: "task", PXN_TASK_TMP: data, NODE_TEST_CONTEXT: undefined },
      stdio: ["ignore", "inherit", "inherit", "ipc"],
    })
    const [message] = await once(task, "message")
    assert.deepEqual(message, { type: "schedule-verification", id: "asked", compilationToken })
    assert.deepEqual(await once(task, "exit"), [0, null])
    // Nothing here acts on the message, so no worker has been recorded: the task itself started
    // none.
    assert.equal((await readStoredJob("asked")).verification!.worker, undefined)
  })
}
