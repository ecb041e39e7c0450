// Whole runs on a real work, with real compiles and a program in the agent tool's place.
import assert from "node:assert/strict"
import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, readdirSync, readFileSync } from "node:fs"
import { mkdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { after, before, beforeEach, test } from "node:test"
import type { AgentRun } from "../../../contracts/work/agent-run.ts"
import { scratchWorkspace, writeWork } from "../../api/http/server.fixture.ts"
import { readJson } from "../../base/common.ts"
import { appDir, dataDir } from "../../base/disk/paths.ts"
import { isRunning } from "../../base/processes/process-table.ts"
import { exclusive } from "../../base/processes/processing-lock.ts"
import { readJobFocus } from "../../notes/focus.ts"
import { addReviewNote, readReview, updateReviewNote } from "../../notes/review-notes.ts"
import { saveStoryboard } from "../../production/works/storyboard-save.ts"
import { encodePng } from "../../render/stills/png.ts"
import { jobService } from "../../tasks/job-service.ts"
import { getJob, jobPath } from "../../workspace/jobs/job-store.ts"
import { boardOf, sceneCode } from "../mcp/agent.fixture.ts"
import { type AgentRuns, agentRunRoute, createAgentRuns } from "./agent-runs.ts"
import { editableHashes } from "./editable-files.ts"
import type { RunCollaborators } from "./run-collaborators.ts"
import { compiledWork, installStandIns, skipPictureChecks, until } from "./stand-in.fixture.ts"

/**
 * Runs createAgentRuns end to end against one compiled work that the tests share, with a planned
 * program acting as the agent tool. A test sends notes, plans what the tool will do at each call,
 * starts a run, and then compares the recorded run, the notes and the hashes of the editable
 * files. The service's events collect in one list, which tests poll to learn that a phase was
 * reached. Since the work is shared, beforeEach settles leftover notes and takes a new snapshot of
 * hashes, so each test measures against the state it began with.
 */
const tools = installStandIns(scratchWorkspace())
skipPictureChecks()
/**
 * Imports a Node module, which the gate refuses; the refusal has to turn up in the prompt of the
 * second attempt.
 */
const FORBIDDEN = 'import fs from "node:fs"\nexport default () => <p>{String(fs)}</p>\n'
/**
 * Adds a third scene together with its module, so a run that applies it creates a file that taking
 * back must delete, besides restoring the changed storyboard.
 */
const WITH_SUN = {
  "storyboard.json": JSON.stringify({ ...boardOf(["tide", "moon", "sun"]), title: "With a sun" }),
  "scenes/sun.tsx": sceneCode("#ffcc00"),
}
/**
 * Starting at six digits keeps every value a valid hex colour. The first call gives #100000 and
 * the next #100001, so a planned change differs from the ones before it and is not mistaken for no
 * change.
 */
let colour = 100_000
const newMoon = () => ({ "scenes/moon.tsx": sceneCode(`#${colour++}`) })

let jobId: string
let runs: AgentRuns
let events: AgentRun[]
let original: Record<string, string>

/**
 * Each call builds a service with an empty map of active runs, which is how a test imitates a
 * restart within one process. Overrides are spread last and therefore win. The emit callback looks
 * up events when it is called, so it writes into the list that beforeEach has just renewed.
 */
const service = (more: Partial<RunCollaborators> = {}) =>
  createAgentRuns({ renderShot: null, emit: event => "run" in event && events.push(event.run as AgentRun), ...more })
const files = () => editableHashes(jobPath(jobId))
const note = async (id: string) => (await readReview(jobId)).notes.find(note => note.id === id)!
/**
 * A compile task can outlast the run that queued it, so tests wait for the queue and not just for
 * the run.
 */
const idle = () => until(() => !jobService.queued.size)

/**
 * A note is worked on only in the status "queued", so adding it is not enough. The default moment
 * of 0.6 seconds lies in the second scene, moon, as the prompt checked below shows.
 */
async function send(text = "Brighter", more: object = {}): Promise<string> {
  const { id } = await addReviewNote(jobId, { note: text, start: 0.6, end: 0.6, scope: "moment", ...more })
  await updateReviewNote(jobId, id, { status: "queued" })
  return id
}

/**
 * Waits for the run that is active in this service, then reads the first entry of the list, which
 * these tests take for the newest run.
 */
async function ended(): Promise<AgentRun> {
  await runs.settled(jobId)
  return (await runs.list())[0]
}

/**
 * start resolves once the run is recorded and registered, so settled finds it even if the tool has
 * hardly begun.
 */
const runThrough = () => runs.start(jobId).then(ended)

/**
 * Saves the way a user does: the whole storyboard is read and written back with only the title
 * replaced, which changes the hash of storyboard.json and no module.
 */
async function saveTitle(title: string): Promise<void> {
  await idle()
  await saveStoryboard(jobId, { ...(await readJson(join(jobPath(jobId), "storyboard.json"))), title })
}

before(async () => {
  jobId = await compiledWork("film")
})
beforeEach(async () => {
  await idle()
  // A start without noteIds takes every queued note, so one left by an earlier test would slip
  // into the next run.
  for (const { id, status } of (await readReview(jobId)).notes) {
    if (status !== "done") await updateReviewNote(jobId, id, { status: "done" })
  }
  events = []
  runs = service()
  original = await files()
})
after(idle)

test("a run brings only storyboard and modules back, and an undo after a restart restores them byte for byte", async () => {
  // The first note's text looks like a command line flag and a shell substitution, to prove
  // further down that it reaches the tool as input and not among its arguments.
  const [first, second] = [await send("--yolo $(touch x)", { rect: [0, 0, 0.5, 0.5] }), await send()]
  // Only the first note is answered, so the second has to be reported as unanswered and stay
  // queued.
  const answer = { notes: [{ id: first, status: "done", agentReply: "A sun.", focus: { sceneId: "sun" } }] }
  // Neither path is one that the agent may change: both must be listed as ignored and left out of
  // the work.
  const others = { "timeline.json": "{}", "scenes/package.json": '{"name":"planted"}' }
  tools.plan("claude", { files: { ...newMoon(), ...WITH_SUN, ...others }, answer })
  // 4 × 4 pixels with 4 bytes each make the 64 bytes.
  const shot = encodePng({ width: 4, height: 4, data: new Uint8Array(64) })
  runs = service({ renderShot: ({ output }) => writeFile(output, shot) })

  const run = await runThrough()
  assert.deepEqual([run.status, run.provider, run.canUndo, run.unanswered], ["done", "claude-cli", true, [second]])
  assert.deepEqual(run.ignoredFiles?.sort(), ["scenes/package.json", "timeline.json"])
  assert.ok(!existsSync(join(jobPath(jobId), "scenes/package.json")) && !("postHash" in run))
  // A phase can be emitted several times; the set keeps the first of each in order of arrival.
  assert.deepEqual([...new Set(events.map(({ phase }) => phase))].join(), "preparing,agent,applying,compiling,finished")
  assert.ok(events.some(({ activity }) => activity === "Edit scenes/moon.tsx"))
  assert.deepEqual([(await note(first)).agentReply, (await note(second)).status], ["A sun.", "queued"])
  assert.equal((await readJobFocus(jobId))?.sceneId, "sun")
  assert.equal((await getJob(jobId)).beforeRef?.source, "agent")

  const call = await tools.call()
  assert.equal(
    call.files.join(" ").replace(/[0-9a-f]{16}/g, "*"),
    ".agent-output.schema.json AGENTS.md CLAUDE.md review-shots/*.png review-shots/*.png scenes/moon.tsx scenes/tide.tsx source.txt storyboard.json timeline.json",
  )
  const [text, ...pictures] = JSON.parse(call.input).message.content
  assert.match(
    text.text,
    /｜第 2 幕《moon》（sceneId moon）｜0:00\.6（全片 0\.6 秒）｜框选.*\n {2}文字：--yolo \$\(touch x\)\n {2}截图：/,
  )
  assert.deepEqual([pictures.length, /yolo/.test(call.args.join())], [2, false])
  // The folder holds a copy for as long as a run needs it, and must be empty after the end.
  assert.deepEqual(readdirSync(join(dataDir(), "agent-runs")), [])

  // The new service knows nothing of the run in memory, so the undo has to work from what is
  // stored on disk. Of two simultaneous undos one is refused, because undo checks and claims the
  // work without waiting in between.
  runs = service()
  const undos = await Promise.allSettled([runs.undo(jobId), runs.undo(jobId)])
  assert.deepEqual(undos.map(({ status }) => status).sort(), ["fulfilled", "rejected"])
  // undo answers before the restored work is compiled, so the end is awaited through the events.
  await until(() => events.at(-1)?.status === "undone" && events.at(-1)?.phase === "finished")
  assert.deepEqual(await files(), original)
  const { title, status, beforeRef } = await getJob(jobId)
  assert.deepEqual([title, status, beforeRef, await readJobFocus(jobId)], ["潮汐", "compiled", null, null])
  assert.ok((await note(first)).undoneAt && (await note(first)).status === "queued")
  await assert.rejects(runs.undo(jobId), { code: "NOTHING_TO_UNDO" })
})

test("code that the gate refuses gets one more attempt, and notes sent meanwhile are worked on next", async () => {
  const first = await send()
  // Three calls are planned: the refused code, the same run's second attempt, held until release,
  // and the follow-up run for the note sent meanwhile.
  tools.plan(
    "codex",
    { files: { "scenes/moon.tsx": FORBIDDEN } },
    { files: newMoon(), waits: true },
    { files: newMoon() },
  )
  // The 7 is not a string and is filtered out, which leaves only the first note.
  await runs.start(jobId, { noteIds: [first, 7] })
  assert.match((await tools.call(1)).input, /上一次的修改没有通过.*node:fs/s)
  // Refused code has stayed in the agent's copy; the work itself is untouched while the second
  // attempt runs.
  assert.deepEqual(await files(), original)
  const second = await send()
  assert.equal((await runs.start(jobId, { noteIds: [second] })).body.followUp, true)
  tools.release()
  // The second note belongs to a run of its own, which startNext begins only after the first run's
  // compile has left the queue.
  await until(() => events.some(({ status, noteIds }) => status === "done" && noteIds.includes(second)))
  await ended()
  assert.deepEqual([(await note(first)).status, (await note(second)).status], ["done", "done"])

  // The save changes the hashes that the run had stored at its end, so undoing would overwrite the
  // user's title and is refused.
  await saveTitle("Mine")
  await assert.rejects(runs.undo(jobId), { code: "CHANGED_SINCE" })
})

test("however the agent fails, the work is as before and its notes can be sent again", async () => {
  const id = await send()
  const broken = { files: { "storyboard.json": "{" } }
  // Each row pairs the expected code with the planned calls. Broken output is planned twice
  // because the first failure earns another attempt, while the other rows end after one call. The
  // same note serves all rows, which works only if each failure queues it again.
  for (const [code, ...planned] of [
    ["COMPILE_FAILED", broken, broken],
    ["NO_CHANGES", { files: { "AGENTS.md": "mine" } }],
    ["AGENT_OUTPUT_INVALID", { files: newMoon(), answer: { notes: [{ id: "n999", status: "done" }] } }],
    ["CLI_NOT_LOGGED_IN", { fails: "Not logged in" }],
    ["AGENT_FAILED", { fails: 'secret-output\n{\n  "error": { "message": "out of quota" }\n}' }],
  ] as const) {
    tools.plan("gemini", ...planned)
    const { status, error } = await runThrough()
    assert.deepEqual([status, error?.code, (await note(id)).status], ["failed", code, "queued"])
    // The tool's raw output must not reach the user; only the message inside its error object is
    // passed on, as the reason.
    assert.doesNotMatch(error?.message ?? "", /secret-output/)
    assert.equal(error?.reason, code === "AGENT_FAILED" ? "out of quota" : undefined)
    assert.deepEqual(await files(), original)
  }
  // Before the agent was even started.
  runs = service({ workCopyDir: join(jobPath(jobId), "job.json") })
  assert.deepEqual([(await runThrough()).error?.code, (await note(id)).status], ["AGENT_FAILED", "queued"])
})

test("a cancellation and the time limit end the tool with everything that it has started", async () => {
  const id = await send()
  // Holding the tool guarantees that the cancellation meets it while it works.
  tools.plan("codex", { files: newMoon(), waits: true })
  await runs.start(jobId)
  const { pids } = await tools.call()
  assert.equal((await runs.cancel(jobId)).body.run?.status, "cancelled")
  await until(() => !pids.some(isRunning))
  assert.deepEqual([await files(), (await note(id)).status], [original, "queued"])

  tools.plan("codex", { waits: true })
  // The held tool would not finish by itself, so the limit of 300 ms is what ends this run.
  runs = service({ agentTimeoutMs: 300 })
  assert.equal((await runThrough()).error?.code, "AGENT_TIMEOUT")
})

test("a cancellation during the compile takes the change back", async () => {
  await send()
  tools.plan("codex", { files: WITH_SUN })
  await runs.start(jobId)
  // A queued job means that the change already lies in the work, so this cancellation has to
  // restore files and not merely stop a tool.
  await until(() => jobService.queued.has(jobId))
  const { run } = (await runs.cancel(jobId)).body
  assert.deepEqual([run?.error?.code, await files(), (await getJob(jobId)).status], ["CANCELLED", original, "compiled"])
})

/** The agent's compiles fail, as one does that the gate could not foresee. */
const failingCompiles = (): Partial<RunCollaborators> => ({
  // The real compile runs, and only its reported result is replaced by an error. Compiles in the
  // phase "restoring" keep their true result, since otherwise the taking back would seem to fail
  // as well.
  async waitForTerminalJob(options) {
    const result = await jobService.waitForTerminalJob(options)
    if (events.at(-1)?.phase === "restoring") return result
    return { ...result, job: { ...result.job, status: "error", error: "no picture" } }
  },
})

test("a change that does not compile twice is taken back, also what only the first attempt wrote", async () => {
  await send()
  const moon = readFileSync(join(jobPath(jobId), "scenes/moon.tsx"), "utf8")
  const storyboard = readFileSync(join(jobPath(jobId), "storyboard.json"), "utf8")
  // The second attempt returns to the original storyboard, so going back by that attempt alone
  // would miss what the first one had added. The hashes must equal those from before the run.
  const second = { "storyboard.json": storyboard, "scenes/moon.tsx": `${moon}// again\n`, "scenes/sun.tsx": "" }
  tools.plan("codex", { files: WITH_SUN }, { files: second })
  runs = service(failingCompiles())
  const { error } = await runThrough()
  assert.deepEqual(
    [error?.code, error?.message.split("：")[1], await files()],
    ["COMPILE_FAILED", "no picture", original],
  )
  assert.equal((await getJob(jobId)).beforeRef, null)
})

test("what the user saves during the first or the second attempt stays", async () => {
  const id = await send()
  runs = service(failingCompiles())
  // The length of planned is also the index of the held call: 0 when the user saves during the
  // first attempt, 1 when one attempt has already failed to compile.
  for (const planned of [[], [{ files: { ...newMoon(), ...WITH_SUN } }]]) {
    tools.plan("codex", ...planned, { files: newMoon(), waits: true })
    await runs.start(jobId)
    await tools.call(planned.length)
    const title = `Saved in attempt ${planned.length + 1}`
    await saveTitle(title)
    const saved = await files()
    tools.release()
    assert.equal((await ended()).error?.code, "CHANGED_DURING_RUN")
    // Restoring goes file by file: the user's storyboard stays as saved, while the module that the
    // agent changed returns to its original.
    assert.deepEqual(await files(), { ...saved, "scenes/moon.tsx": original["scenes/moon.tsx"] })
    assert.deepEqual([(await getJob(jobId)).title, (await note(id)).status], [title, "queued"])
  }
})

test("an undo keeps the settings that the user saved while the agent worked", async () => {
  await send()
  await saveTitle("Mine")
  tools.plan("codex", { files: newMoon(), waits: true })
  await runs.start(jobId)
  await tools.call()
  // The storyboard is saved with the content it had, so only the settings change. The undo may
  // then proceed, but must not bring back older settings.
  await saveStoryboard(jobId, await readJson(join(jobPath(jobId), "storyboard.json")), { targetSeconds: 77 })
  tools.release()
  await ended()
  await runs.undo(jobId)
  await until(() => events.at(-1)?.status === "undone" && events.at(-1)?.phase === "finished")
  assert.equal((await getJob(jobId)).settings.targetSeconds, 77)
})

test("a change waits while another work is produced, and keeps a note as the user has settled it", async () => {
  const [kept, settled] = [await send(), await send()]
  const answer = {
    notes: [
      { id: kept, status: "done" },
      { id: settled, status: "wontfix" },
    ],
  }
  tools.plan("codex", { files: newMoon(), answer })
  // Holding the processing lock keeps the run's compile waiting. In that gap the user settles a
  // note for which the agent's answer says "wontfix", and the user's status must win.
  await exclusive(async () => {
    await runs.start(jobId)
    await until(() => events.at(-1)?.changedFiles)
    await updateReviewNote(jobId, settled, { status: "done" })
  })
  // One attempt shows that waiting for the lock was not counted as a failure.
  const { status, attempts } = await ended()
  assert.deepEqual([status, attempts, (await note(settled)).status], ["done", 1, "done"])
})

test("a module may use the packages of the work, which stay as they are", async () => {
  const scenes = join(jobPath(jobId), "scenes")
  const installed = {
    "package.json": '{"dependencies":{"tiny":"1.0.0"}}',
    "node_modules/tiny/package.json": '{"name":"tiny","version":"1.0.0","main":"index.js"}',
    "node_modules/tiny/index.js": 'export const word = "tiny"',
  }
  await mkdir(join(scenes, "node_modules/tiny"), { recursive: true })
  for (const [path, text] of Object.entries(installed)) await writeFile(join(scenes, path), text)
  await send()
  const moon = 'import { word } from "tiny"\nexport default () => <p>{word}</p>\n'
  // The planned package.json would empty the dependencies if it were copied back; the loop at the
  // end compares each installed file with its first text.
  tools.plan("codex", { files: { "scenes/moon.tsx": moon, "scenes/package.json": "{}" } })
  const { status, error } = await runThrough()
  assert.equal(status, "done", error?.message)
  for (const [path, text] of Object.entries(installed)) assert.equal(readFileSync(join(scenes, path), "utf8"), text)
})

test("starts that cannot be are refused with what the page needs", async () => {
  await assert.rejects(runs.start(jobId), { code: "NO_NOTES", status: 409 })
  await send()
  tools.plan(null)
  await assert.rejects(runs.start(jobId), { code: "CLI_NOT_LOGGED_IN", status: 412, loginCommand: "codex login" })
  await assert.rejects(service({ canRunAgent: () => false }).start(jobId), { code: "CHANNEL_UNSUPPORTED" })
  // The kind of a work is checked in the route and not in start, so this case has to go through
  // agentRunRoute.
  writeWork("video", {}, { sourceVideo: {} })
  await assert.rejects(agentRunRoute("POST /api/jobs/:id/agent-run", "video", {}, runs), {
    code: "SOURCE_VIDEO_AGENT_COPY",
  })
  // 25 hours is past the 24 that a finished run stays listed.
  assert.deepEqual(await service({ now: () => new Date(Date.now() + 25 * 3_600_000) }).list(), [])
})

test("another workbench only watches a run, and takes it over when its process was killed", async () => {
  const id = await send()
  // The first plan is consumed by the other process, the second by the run that follows the
  // takeover.
  tools.plan("codex", { waits: true }, { answer: { notes: [{ id, status: "wontfix" }] } })
  // Port 0 lets the system pick a free port, so the address has to be read from the first output.
  const bench = spawn(process.execPath, [join(appDir(), "dist/tools/run.js"), "workbench", "--port", "0"], {
    stdio: ["ignore", "pipe", "inherit"],
  })
  let pids: number[] = []
  try {
    const origin = /http:\S+/.exec(String(await once(bench.stdout, "data")))?.[0]
    const headers = { "Content-Type": "application/json" }
    assert.equal(
      (await fetch(`${origin}/api/jobs/${jobId}/agent-run`, { method: "POST", headers, body: "{}" })).status,
      202,
    )
    ;({ pids } = await tools.call())
    const [watched] = await runs.list()
    assert.deepEqual([watched.status, watched.phase, (await note(id)).status], ["running", "agent", "working"])
    await assert.rejects(runs.cancel(jobId), { code: "TASK_OTHER_SESSION_BUSY", status: 409 })
    for (const ask of [runs.start, runs.undo]) await assert.rejects(ask(jobId), { code: "AGENT_RUNNING", status: 409 })
    assert.ok(await runs.isRunning(jobId))
    // Listing must not clear up after a run whose process lives: its copy and its processes are
    // still there.
    assert.deepEqual([readdirSync(join(dataDir(), "agent-runs")), pids.every(isRunning)], [[watched.id], true])
  } finally {
    // SIGKILL leaves the workbench no chance to record an end, so the stored run still says
    // "running".
    bench.kill("SIGKILL")
    await once(bench, "exit")
  }
  await until(() => !pids.some(isRunning))
  // Listing triggers the recovery: the run is closed as interrupted and its note is queued again.
  const [run] = await runs.list()
  assert.deepEqual([run.status, run.error?.code, (await note(id)).status], ["failed", "INTERRUPTED", "queued"])
  assert.deepEqual(readdirSync(join(dataDir(), "agent-runs")), [])
  // An answer without changed files counts as done when it settles the note, but leaves nothing to
  // undo; the missing reply is filled with a fixed text.
  const { status, canUndo } = await runThrough()
  assert.deepEqual([status, canUndo, (await note(id)).agentReply], ["done", false, "Agent 没有说明原因"])
})
