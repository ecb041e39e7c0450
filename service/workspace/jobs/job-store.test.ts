/*
 * Exercises the job store against real files in a temporary workspace, from this process and from
 * child processes. Run without ROLE it registers the tests; the tests start the same script again
 * with ROLE set, and such a child changes one record and may kill itself on the way. Parent and
 * children share nothing but the workspace folder, whose path travels in the environment. Most
 * tests put a record on disk with `write`, bypassing the store, then compare what the store
 * answers with what the file holds.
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
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, describe, test } from "node:test"
import { errorSaying } from "../../../contracts/failure.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { cleanStoppedTask, currentProcessOwner, registerQueuedTask } from "../../base/processes/process-tree.ts"
import {
  failJob,
  getJob,
  jobPath,
  listJobs,
  mutateJob,
  patchJob,
  readStoredJob,
  recoverInterruptedJobs,
  requestStoryboardStop,
} from "./job-store.ts"

// The file plays the other writers too.
const { ROLE, ...environment } = process.env
/**
 * Has to be even: writers 3 and 6 stop when `turn === TURNS / 2`, so at 40 they die after turn 20.
 * Children inherit the same value through the environment.
 */
const TURNS = Number(process.env.TURNS ?? 40)
// `play` passes the writer's name as the first argument after the script, hence `argv[2]`. The
// casualty dies inside the callback of `mutateJob`, while it holds the lock.
if (ROLE === "writer") await writeOften(process.argv[2])
else if (ROLE === "casualty") await mutateJob("held", () => process.kill(process.pid, "SIGKILL") as never)
else tests()

/** Notes every change that was answered. Every third writer is killed half-way, between two changes. */
async function writeOften(name: string) {
  for (let turn = 1; turn <= TURNS; turn++) {
    // The answer must be awaited before it is noted, or the notes could claim a change that was
    // not yet stored.
    await patchJob("busy", { [name]: turn })
    // Written synchronously, so the line is on disk before the process may kill itself in the next
    // step.
    appendFileSync(join(jobPath("busy"), `${name}.answered`), `${turn}\n`)
    if (Number(name) % 3 === 0 && turn === TURNS / 2) process.kill(process.pid, "SIGKILL")
  }
}

function tests() {
  const root = mkdtempSync(join(tmpdir(), "sorvane-jobs-"))
  // Set twice: the store in this process reads `process.env`, while children are given the copy in
  // `environment`.
  process.env.PXN_WORKSPACE = environment.PXN_WORKSPACE = root
  process.env.PXN_DATA = environment.PXN_DATA = join(root, "data")
  after(() => rmSync(root, { recursive: true }))

  // Puts a record on disk without lock, merge or `updatedAt`. A string is written as it stands,
  // which allows broken JSON; an object overrides the defaults field by field.
  const write = (id: string, fields: Partial<JobRecord> | string = {}) => {
    mkdirSync(jobPath(id), { recursive: true })
    const job = {
      schemaVersion: 2,
      id,
      title: id,
      status: "compiled",
      inputFile: `${id}/source.md`,
      settings: { voice: "v" },
    }
    const text = typeof fields === "string" ? fields : JSON.stringify({ ...job, createdAt: "2026-01-01", ...fields })
    writeFileSync(join(jobPath(id), "job.json"), text)
  }
  const play = (role: string, name = ""): Promise<unknown> => {
    // A variable set to undefined is not handed to the child, so the test runner's own mark does
    // not reach it.
    const env = { ...environment, NODE_TEST_CONTEXT: undefined, ROLE: role }
    const child: ChildProcess = spawn(process.execPath, [process.argv[1], name], { stdio: "inherit", env })
    // Resolves on exit by code or by signal alike, since a killed child is an expected outcome
    // here.
    return new Promise(resolve => child.once("exit", resolve))
  }
  // 4194305, one above the highest process number that Linux gives out, so no running process
  // there can match it.
  const dead = { pid: 2 ** 22 + 1, birth: "gone" }

  describe("under fire", { concurrency: true }, () => {
    test("no answered change is lost, and the record is whole at every moment", async () => {
      write("busy")
      const names = ["1", "2", "3", "4", "5", "6", "7", "8"]
      let isOver = false
      const writers = Promise.all(names.map(name => play("writer", name))).then(() => {
        isOver = true
      })
      // Reads without a lock while eight processes write. A half-written file would fail to parse
      // or lack its id, and end the test here.
      while (!isOver) assert.equal((await readStoredJob("busy")).id, "busy")
      await writers
      const job = await readStoredJob("busy")
      for (const name of names) {
        const answered = readFileSync(join(jobPath("busy"), `${name}.answered`), "utf8")
          .trim()
          .split("\n")
        // Each writer has a field of its own, so a lost update would leave a number lower than the
        // last one it noted.
        assert.equal(job[name as keyof JobRecord], Number(answered.at(-1)))
        // Writers 3 and 6 leave 20 lines, the other six 40. A smaller count would mean that a
        // writer stopped early.
        assert.equal(answered.length, Number(name) % 3 ? TURNS : TURNS / 2)
      }
    })

    test("a writer killed inside its change blocks nobody, and cleaning its task removes its lock", async () => {
      write("held")
      await play("casualty")
      // The dead child's lock is still in the folder at this point; the patch has to get past it
      // without help.
      assert.equal((await patchJob("held", { title: "free" })).title, "free")
      await play("casualty")
      await cleanStoppedTask("held")
      // The second casualty leaves its lock again, and this time no patch follows: the cleaning
      // alone must remove it.
      assert.deepEqual(readdirSync(jobPath("held")), ["job.json"])
    })
  })

  test("patches land in the order they were made, also behind one that fails", async () => {
    write("order")
    // None of these calls is awaited before the next is made, so their order comes from the queue
    // for the lock and not from the test.
    const titles = ["a", "b", "c"].map(title => patchJob("order", { title }))
    const failure = mutateJob("order", () => Promise.reject(new Error("no")))
    // An undefined title counts as not named, so "c" from the third patch must survive.
    const last = patchJob("order", { progress: 5, title: undefined })
    await assert.rejects(failure, { message: "no" })
    assert.deepEqual(
      (await Promise.all(titles)).map(job => job.title),
      ["a", "b", "c"],
    )
    const { title, progress, updatedAt } = await last
    assert.deepEqual([title, progress], ["c", 5])
    assert.ok(Date.now() - Date.parse(updatedAt) < 5000)
  })

  test("what a patch brings with it", async () => {
    write("patched", { status: "error", errorDetail: { code: "X" }, processingOwner: dead, compilationToken: "new" })
    // The patch names a `stageKey` and `retryable` of its own. The key is derived from the stage
    // text instead, `retryable` is not stored, and the change from error to queued replaces the
    // dead owner by this process.
    const queued = await patchJob("patched", { status: "queued", stage: "等待生成", stageKey: "mine", retryable: true })
    assert.deepEqual(queued.processingOwner, currentProcessOwner())
    assert.equal(queued.stageKey, "queued")
    assert.ok(!("errorDetail" in queued) && !("retryable" in queued))
    // A text without a known key gives null, so the key of the former stage does not linger.
    assert.equal((await patchJob("patched", { stage: "自己的话" })).stageKey, null)
    // A status that is not active clears the estimate even when the same patch brings one.
    const done = await patchJob("patched", {
      status: "done",
      progressEstimate: { percent: 9 },
      interruption: {},
    } as never)
    assert.ok(done.progressEstimate === null && !("interruption" in done))
    const before = readFileSync(join(jobPath("patched"), "job.json"), "utf8")
    // The stored token is "new", so the change is refused with null and the file stays the same to
    // the byte, `updatedAt` included.
    assert.equal(await patchJob("patched", { title: "stale" }, { expectedCompilation: "old" }), null)
    assert.equal(readFileSync(join(jobPath("patched"), "job.json"), "utf8"), before)
    await assert.rejects(patchJob("nobody", {}), { code: "ENOENT" })
    // `mutateJob` is async, so the bad id arrives as a rejection; `jobPath` called directly throws
    // at once.
    await assert.rejects(patchJob("../x", {}), { message: "无效的任务编号" })
    await assert.rejects(getJob("nobody"), { code: "JOB_NOT_FOUND", status: 404, message: "作品不存在" })
    assert.throws(() => jobPath("../x"), { message: "无效的任务编号" })
  })

  test("a work whose producer is gone reads as interrupted, with the way to go on", async () => {
    write("lost", { status: "running", processingOwner: dead })
    const lost = await getJob("lost")
    assert.deepEqual([lost.status, lost.stageKey, lost.retryable], ["interrupted", "disconnected", true])
    assert.equal(lost.nextActions![0].arguments!.filePath, join(jobPath("lost"), "source.md"))
    // With a storyboard on disk the way on changes from handing in the document again to compiling
    // what is there.
    writeFileSync(join(jobPath("lost"), "storyboard.json"), "{}")
    assert.deepEqual((await getJob("lost")).nextActions![0]!.arguments, { jobId: "lost", compileOnly: true })
    // Interruption is a matter of reading: the stored status is left alone.
    assert.equal((await readStoredJob("lost")).status, "running")
    // Once this process has the task in its queue, the dead owner in the record no longer counts.
    registerQueuedTask("lost")
    assert.equal((await getJob("lost")).status, "running")
    write("ownerless", { status: "queued" })
    assert.equal((await getJob("ownerless")).status, "queued")

    // In no queue: nobody may wait for it.
    const forgotten = { status: "queued", hasStoryboard: true, processingOwner: currentProcessOwner() } as const
    // The owner is alive but has not queued the task. A record changed just now is still given
    // time; at 60 seconds it falls back to its storyboard.
    write("forgotten", { ...forgotten, updatedAt: new Date().toISOString() })
    assert.equal((await getJob("forgotten")).status, "queued")
    write("forgotten", { ...forgotten, updatedAt: new Date(Date.now() - 60_000).toISOString() })
    assert.equal((await getJob("forgotten")).status, "storyboard")
    registerQueuedTask("forgotten")
    assert.equal((await getJob("forgotten")).status, "queued")
  })

  test("a removed voice is replaced on reading and stored with the next patch", async () => {
    write("voice", { settings: { voice: "clone-7" } as JobRecord["settings"] })
    const read = await getJob("voice")
    assert.ok(read.settings.voice && !read.settings.voice.startsWith("clone-"))
    // An empty patch is enough: the record is corrected before the merge, so the replacement is
    // stored along with one notice.
    assert.equal((await patchJob("voice", {})).settingsNotices!.length, 1)
    assert.equal(
      JSON.parse(readFileSync(join(jobPath("voice"), "job.json"), "utf8")).settings.voice,
      read.settings.voice,
    )
  })

  test("failures are worded for readers", async () => {
    write("failed")
    const missing = errorSaying("spawn /opt/secret/ffmpeg ENOENT", {
      code: "ENOENT",
      syscall: "spawn ffmpeg",
    })
    const local = await failJob("failed", missing.message, missing)
    assert.equal(local.errorDetail!.code, "LOCAL_COMPONENT_UNAVAILABLE")
    assert.equal(local.stageKey, "environmentFailed")
    // The path stands in the message and must not reach the record, which gets the wording for
    // users instead.
    assert.ok(!JSON.stringify(local).includes("secret"))
    const crash = await failJob("failed", "Protocol error: Target closed")
    assert.deepEqual([crash.errorDetail!.code, crash.stageKey], ["RENDERER_CRASHED", "failed"])
    const short = await failJob("failed", "正文太短", { code: "DOCUMENT_TEXT_TOO_SHORT" })
    assert.deepEqual([short.error, short.errorDetail], ["正文太短", { code: "DOCUMENT_TEXT_TOO_SHORT" }])
    // Without a recognised cause the detail is passed as null, which counts as named and so
    // removes the detail of the failure before.
    assert.ok(!("errorDetail" in (await failJob("failed", "别的"))))
  })

  test("a drafting attempt is asked to stop only after its warning", async () => {
    const wait = (warningAt: number) => ({
      storyboardWait: { attemptId: "a1", warningAt } as JobRecord["storyboardWait"],
    })
    // The living owner keeps the work reading as running, without which no stop is granted.
    write("draft", { status: "running", processingOwner: currentProcessOwner(), ...wait(Date.now() + 60_000) })
    assert.deepEqual(await requestStoryboardStop("draft", "a1"), { requested: false })
    await patchJob("draft", wait(Date.now() - 1))
    // The warning has passed by now, so the wrong attempt id is the sole reason for the refusal.
    assert.deepEqual(await requestStoryboardStop("draft", "a0"), { requested: false })
    assert.deepEqual(await requestStoryboardStop("draft", "a1"), { requested: true })
    assert.equal((await getJob("draft")).storyboardStopRequested, "a1")
  })

  test("the list shows every visible work, damaged ones too, and quickly", async () => {
    // Paths follow the variable at each call, so the rest of this test works in a second, still
    // absent workspace.
    process.env.PXN_WORKSPACE = join(root, "many")
    assert.deepEqual(await listJobs(), [])
    for (let n = 0; n < 1000; n++) write(`w${n}`, { createdAt: new Date(n * 1000).toISOString() })
    write("hidden", { hidden: true })
    write("torn", '{"id": "torn"')
    write("moved", { id: "elsewhere" })
    write("nothing", "null")
    mkdirSync(jobPath("film"))
    mkdirSync(join(root, "many", "jobs", "film".repeat(30)))
    writeFileSync(jobPath("file"), "")
    const jobs = await listJobs()
    // 1000 sound records and three damaged ones. The hidden work, the two folders without a record
    // and the plain file do not count.
    assert.equal(jobs.length, 1003)
    assert.deepEqual(
      jobs
        .slice(0, 3)
        .map(job => job.title)
        .sort(),
      ["moved", "nothing", "torn"].map(id => `损坏的任务（${id}）`),
    )
    // Sound works follow the damaged ones, newest first by `createdAt`.
    assert.deepEqual([jobs[3].id, jobs[1002].id], ["w999", "w0"])
    assert.ok(existsSync(join(jobPath("torn"), "job.json")))

    write("w5", { status: "running", processingOwner: dead })
    await recoverInterruptedJobs()
    // Unlike the mere reading of a lost work, recovery stores the failure.
    assert.equal((await getJob("w5")).status, "error")
  })
}
