/*
 * Runs repeatable submissions and job waiting against real files in a temporary folder.
 * Submissions go through the job service of this process, which keeps its request record in
 * requests.json there; the tests read, damage and unlock that file directly. Order matters inside
 * the first test, because its later steps build on the entries that the earlier ones left on
 * record. Waiting is checked apart from the disk, with a job held in a variable.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import type { JobRecord } from "../../contracts/work/job.ts"
import { newId } from "../base/disk/ids.ts"
import { jobService } from "./job-service.ts"
import { submitIdempotent, waitForTerminalJob } from "./submissions.ts"

const data = mkdtempSync(join(tmpdir(), "sorvane-submissions-"))
// The imports above have already been evaluated, so this reaches only code that reads the
// variables later, when it is called.
process.env.PXN_DATA = process.env.PXN_WORKSPACE = data
const file = join(data, "requests.json")
after(() => rmSync(data, { recursive: true }))

test("a repeated request makes no second work", async () => {
  let works = 0
  const create = async () => {
    // The pause keeps the first creation under way while the other two calls arrive; a second run
    // would show up as work-2.
    await delay(20)
    return { id: `work-${++works}` }
  }
  const submit = (requestId: string, fingerprint?: string) => submitIdempotent({ requestId, fingerprint, create })
  const answers = await Promise.all([submit("r1", "a"), submit("r1", "a"), submit("r1", "a")])
  // Any of the three calls may be the one that creates, so the flags are sorted before they are
  // compared.
  assert.deepEqual(answers.map(answer => answer.created).sort(), [false, false, true])
  assert.ok(answers.every(answer => answer.jobId === "work-1"))
  // This id would hit the prototype in a plain lookup or assignment. It must be stored and found
  // like any other key, and without a fingerprint its entry is just the job id as text.
  assert.deepEqual(await submit("__proto__"), { jobId: "work-2", created: true })
  assert.deepEqual(await submit("__proto__"), { jobId: "work-2", created: false })
  assert.equal(
    readFileSync(file, "utf8"),
    '{\n  "r1": {\n    "jobId": "work-1",\n    "fingerprint": "a"\n  },\n  "__proto__": "work-2"\n}',
  )
  // Five submissions were accepted but only two events exist: a repeat answers from the record and
  // announces nothing.
  assert.deepEqual(
    jobService.eventsSince().map(event => [event.type, event.jobId]),
    [
      ["submitted", "work-1"],
      ["submitted", "work-2"],
    ],
  )
  // Two known but different fingerprints mean different content. When either side has none,
  // sameness can't be decided, so the text differs while the code stays the same.
  const conflicts = [
    ["r1", "b", "这个 requestId 已用于不同内容，改动未应用"],
    ["r1", undefined, "这个 requestId 的旧记录缺少内容指纹，无法确认内容相同"],
    ["__proto__", "a", "这个 requestId 的旧记录缺少内容指纹，无法确认内容相同"],
  ] as const
  for (const [requestId, fingerprint, message] of conflicts) {
    await assert.rejects(submit(requestId, fingerprint), { code: "REQUEST_ID_CONFLICT", path: "requestId", message })
  }

  // A failed creation leaves no entry, so the same id can still create a work afterwards.
  await assert.rejects(submitIdempotent({ requestId: "r2", create: () => Promise.reject(new Error("no")) }))
  assert.ok((await submit("r2")).created)
  assert.ok((await submit("r".repeat(200), "f".repeat(256))).created)
  // Both limits are inclusive: 200 characters passed above, 201 fail here. The single space has a
  // valid length but is empty once trimmed.
  for (const id of [" ", "r".repeat(201)]) await assert.rejects(submit(id), { message: "requestId 需要 1～200 字符" })
  for (const print of ["", "f".repeat(257)]) {
    await assert.rejects(submit("r3", print), { message: "fingerprint 需要 1～256 字符" })
  }
  // Not JSON, not a record, and an entry without its fingerprint: each makes the whole file
  // unusable. It is moved aside unchanged, and r4 counts as new again.
  for (const damaged of ["", "[]", '{"r1":{"jobId":"a"}}']) {
    writeFileSync(file, damaged)
    assert.deepEqual([(await submit("r4")).created, (await submit("r4")).created], [true, false])
    const aside = readdirSync(data).filter(name => name.includes("damaged"))
    // The names end in a millisecond time of equal length, so the last one in text order is the
    // newest copy.
    assert.equal(readFileSync(join(data, aside.sort().at(-1)!), "utf8"), damaged)
  }
})

test("a request that was cut off before it was on record leaves one work", async () => {
  const jobs = join(data, "jobs")
  const make = (files: string[]) => {
    const id = newId()
    mkdirSync(join(jobs, id), { recursive: true })
    for (const name of files) writeFileSync(join(jobs, id, name), "{}")
    return id
  }
  // Each case gives the files the first attempt had written and whether its work is taken over.
  // Only the folder with both files is kept.
  const cases = [
    [[], false],
    [["job.json"], false],
    [["job.json", "project.json"], true],
  ] as const
  for (const [files, isKept] of cases) {
    rmSync(jobs, { recursive: true, force: true })
    const requestId = `cut ${files}`
    // The promise yields the first id from inside a creation that never settles, so the lock stays
    // held and no entry is written.
    const first = await new Promise<string>(resolve => {
      void submitIdempotent({ requestId, create: () => new Promise(() => resolve(make([...files]))) })
    })
    // The first never ends, and its lock goes as that of a killed process does.
    rmSync(`${file}.lock`, { recursive: true })
    const { jobId, created } = await submitIdempotent({ requestId, create: () => make(["job.json"]) })
    // One folder remains in every case. Even a work taken over from the first attempt is answered
    // as created, since it was not on record yet.
    assert.deepEqual([readdirSync(jobs), jobId === first, created], [[jobId], isKept, true])
  }
})

test("a wait ends when the work has, or its time", async () => {
  let job = {} as Partial<JobRecord>
  let reads = 0
  const wait = async (timeoutMs: number, waitFor?: "compiled" | "verified") => {
    reads = 0
    const readJob = async () => {
      reads++
      return job as JobRecord
    }
    const { timedOut, verificationUnavailable } = await waitForTerminalJob({ jobId: "w", timeoutMs, readJob, waitFor })
    return verificationUnavailable?.code ?? (timedOut ? "late" : "ready")
  }
  const pending = { verification: { status: "pending" } }
  // Columns are the job's state, the outcome of the default wait and the outcome when waiting for
  // verification. A compiled job satisfies the first; the second also needs its verification
  // ended, even if it failed, and reports a job that has none as unavailable.
  const cases: [object, string, string][] = [
    [{ status: "running" }, "late", "late"],
    [{ status: "error" }, "ready", "ready"],
    [{ status: "compiled" }, "ready", "VERIFICATION_UNAVAILABLE"],
    [{ status: "compiled", ...pending }, "ready", "late"],
    [{ status: "done", verification: { status: "failed" } }, "ready", "ready"],
  ]
  for (const [state, compiled, verified] of cases) {
    job = state
    // A timeout of 0 still reads the job once before giving up; the counter restarts with each
    // wait, so it shows the second one.
    assert.deepEqual([await wait(0), await wait(0, "verified")], [compiled, verified], JSON.stringify(state))
    assert.equal(reads, 1)
  }
  job = { status: "running" }
  setTimeout(() => {
    job = { status: "compiled" }
  }, 150)
  assert.equal(await wait(5000), "ready")
  // The change comes after 150 ms, so few reads prove that the wait pauses between them instead of
  // spinning.
  assert.ok(reads <= 4)
  await assert.rejects(
    waitForTerminalJob({ jobId: "w", timeoutMs: 9, readJob: () => Promise.reject(new Error("gone")) }),
  )
})
