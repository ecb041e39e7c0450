// What a submission does to works and to the queue. Its tasks only mark the work compiled.
import assert from "node:assert/strict"
import { mkdir, readFile, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, test } from "node:test"
import type { Fields } from "../../../contracts/values.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { openTestWorkspace } from "../../production/work.fixture.ts"
import { createJobService } from "../../tasks/job-service.ts"
import { failJob, getJob, jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import { updateSettings } from "../../workspace/settings/settings-store.ts"
import { type Agent, boardOf, inProcessAgent, SMALL, sceneCode, writeCodeFolder } from "../mcp/agent.fixture.ts"
import type { McpContext } from "../mcp/mcp-tool.ts"
import { createWithCode } from "./new-works.ts"
import { submitWork } from "./submission.ts"
import { sceneFiles } from "./work-intake.ts"

/** What is said of a failure that nothing is known of. */
const ANY_FAILURE = "Correct what message names, check the work with get_job({jobId}), and call again."
/**
 * Spread into a call, this makes make_video answer after the task has ended. A call without it
 * answers while the work may still be in the queue.
 */
const WAIT = { waitMs: 30_000 }

let leave: () => void
let agent: Agent
let service: McpContext["service"]
/**
 * A copy of the options of each task that ran, in order. Its length is how the tests count
 * compiles.
 */
let tasks: Fields[]
/**
 * While this is undefined a task runs straight through. A test that needs a busy work puts an
 * unresolved promise here.
 */
let gate: Promise<void> | undefined

// The test workspace has to be open before the service and the agent are made and before the
// folder is written. Each test then starts with no works, no tasks and a code folder named film.
beforeEach(async () => {
  leave = openTestWorkspace()
  tasks = []
  gate = undefined
  service = createJobService({
    async produce(id, options) {
      tasks.push({ ...options })
      // The task reads gate when it gets here, so a test must set it before it submits.
      await gate
      await patchJob(id, { status: "compiled" })
    },
  })
  agent = await inProcessAgent({ service })
  await writeCodeFolder("film")
})
afterEach(async () => {
  // The queue is emptied before the workspace is left, since a task still running would otherwise
  // patch its work after leave() has been called.
  while (service.queued.size) await new Promise(resolve => setTimeout(resolve, 5))
  await agent.close()
  leave()
})

const makeWork = async (codeDir = "film") => (await agent.call("make_video", { codeDir, ...WAIT })).jobId as string

test("calls that cannot be meant are refused before anything is made", async () => {
  const storyboard = boardOf(["tide", "moon"])
  // Each case gives the tool, its arguments, the code of the refusal and, where it matters, the
  // path that the refusal names.
  const cases: [string, object, string, string?][] = [
    ["make_video", {}, "MAKE_VIDEO_INPUT"],
    ["make_video", { storyboard, text: "x" }, "MAKE_VIDEO_INPUT"],
    ["make_video", { external: { dir: "/a" }, sourceText: "" }, "MAKE_VIDEO_INPUT", "external"],
    ["make_video", { videoFilePath: "/a.mp4", codeDir: "film" }, "MAKE_VIDEO_INPUT", "videoFilePath"],
    ["make_video", { codeDir: "film", export: false, compileOnly: false }, "MAKE_VIDEO_INPUT", "export"],
    ["make_video", { codeDir: "film", notes: [] }, "HANDOFF_INPUT", "notes"],
    ["make_video", { filePath: "film/tide.tsx", text: "x" }, "DOCUMENT_INPUT_REQUIRED"],
    ["make_video", { codeDir: "film/tide.tsx" }, "NOT_A_FOLDER", "codeDir"],
    ["import_storyboard", { codeDir: "film" }, "STORYBOARD_REQUIRED", "storyboard"],
    ["make_video", { codeDir: "../film" }, "PATH_OUTSIDE_WORKSPACE", "codeDir"],
    ["make_video", { codeDir: "film", briefId: "none" }, "BRIEF_NOT_FOUND"],
    ["make_video", { codeDir: "film", settings: { fps: 7 } }, "SETTINGS_INVALID", "settings.fps"],
    ["make_video", { storyboard }, "SCENE_CODE_INVALID"],
    ["make_video", { codeDir: "film", focus: { sceneId: "sun" } }, "FOCUS_INVALID", "focus.sceneId"],
    ["make_video", { text: "短" }, "OPERATION_FAILED"],
    ["make_video", { jobId: "../x" }, "INVALID_JOB_ID", "jobId"],
    ["cancel_job", { jobId: "gone" }, "JOB_NOT_FOUND", "jobId"],
    ["import_storyboard", { jobId: "a", dryRun: true, focus: { atSeconds: 1 } }, "HANDOFF_INPUT", "focus"],
    ["import_storyboard", { external: { dir: "/a" }, storyboard }, "EXTERNAL_INPUT", "external"],
    ["import_asset", { license: "  ", fps: 7 }, "LICENSE_REQUIRED", "license"],
    ["import_asset", { icon: "moon", filePath: "film/tide.tsx" }, "ASSET_INPUT"],
    ["constructor", {}, "TOOL_NOT_FOUND"],
  ]
  for (const [name, args, code, path] of cases) {
    const body = await agent.refused(name, args)
    // Where no path is expected, both sides are undefined and the path of the answer is not
    // compared. The arguments are the message, so that a failing case can be found in the list.
    assert.deepEqual([body.code, path && body.path], [code, path], JSON.stringify(args))
    // A refusal must say something of its own case and not fall back on the general hint.
    assert.notEqual(body.hintEn, ANY_FAILURE, JSON.stringify(args))
  }
  // The name get_capabilities is refused as well, but the answer leads to the two tools to call
  // instead.
  const removed = await agent.refused("get_capabilities")
  assert.deepEqual(removed.nextActions, [{ tool: "list_templates" }, { tool: "get_scene_runtime" }])
  // After all these refusals no work is listed and no task has run.
  assert.deepEqual([await agent.call("get_job"), tasks], [[], []])
})

test("a request id makes one work and one compile, and refuses changed code", async () => {
  const first = { codeDir: "film", requestId: "new", ...WAIT }
  // Both calls are under way together, so this also covers a repeat that arrives before the first
  // call is finished. The repeat has no focus, because makeVideo records no handoff for a reused
  // submission.
  const [{ jobId }, repeated] = await Promise.all([agent.call("make_video", first), agent.call("make_video", first)])
  assert.deepEqual([repeated.jobId, repeated.reused, repeated.focus], [jobId, true, undefined])

  // A second id, now for a change to the existing work: the first call compiles, the next one
  // finds its own submission again.
  const again = { jobId, requestId: "again", focus: { atSeconds: 12 }, ...WAIT }
  assert.equal((await agent.call("make_video", again)).focus.atSeconds, 12)
  assert.equal((await agent.call("make_video", again)).reused, true)
  // Four calls have led to two tasks. Only the second counts as a change by the agent, since a
  // focus came with it.
  const options = tasks.map(({ compileOnly, versionSource, agentChange }) => [compileOnly, versionSource, agentChange])
  assert.deepEqual(options, [
    [true, "agent", undefined],
    [true, "agent", true],
  ])
  // The id and the arguments stay the same and only the work's own scene differs. The fingerprint
  // of the code is part of what an id stands for, so the repeat is a conflict and not a reuse.
  await writeFile(join(jobPath(jobId), "scenes", "moon.tsx"), sceneCode("#000000"))
  assert.equal((await agent.refused("make_video", again)).code, "REQUEST_ID_CONFLICT")
})

test("a request whose scenes could not be copied is not on record", async () => {
  const storyboard = boardOf(["tide", "moon"])
  const files = await sceneFiles(storyboard, "film")
  // By default this copies for real; the first call below puts in a copy step that fails. The id
  // "once" and its content stay the same in both calls.
  const submit = (copyTo = files.copyTo) =>
    submitWork({ service } as McpContext, "once", { kind: "import" }, () =>
      createWithCode({ storyboard, settings: {}, narrationSeed: { no: "S005" }, files: { ...files, copyTo } }),
    )
  await assert.rejects(
    submit(() => Promise.reject(new Error("disk full"))),
    /disk full/,
  )
  // The work was made before the copying failed. It stays in the list and carries the error.
  const [{ jobId }] = await agent.call("get_job")
  const failed = await agent.call("get_job", { jobId })
  assert.equal(failed.error, "disk full")
  // It can be tried again, and would then run a recording's command if it did not know of the recording.
  assert.deepEqual((await getJob(failed.jobId)).narrationSeed, { no: "S005" })
  // The same id makes a new work now. Had the failed attempt been put on record, created would be
  // false and the scenes would still be missing.
  const { job, created } = await submit()
  assert.ok(created && (await isFile(join(jobPath(job.id), "scenes", "moon.tsx"))))
})

// The command would be run on the user's machine, so a folder that merely names one is not enough.
test("a command in a code folder's settings is dropped unless the user has saved the same", async () => {
  const customCommand = { command: ["speak", "{out}"], input: "stdin", timeoutMs: 1000 }
  const tts = { engine: "custom-command", customCommand, fallback: false }
  await writeCodeFolder("foreign", { "settings.json": { ...SMALL, tts } })
  const own = await makeWork()
  // Gives back the speech settings that were saved and whether the agent was told of the dropped
  // command.
  const submit = async (args: object) => {
    const { jobId, warnings = [] } = await agent.call("make_video", { codeDir: "foreign", ...args, ...WAIT })
    return [
      (await getJob(jobId)).settings.tts,
      warnings.some(({ code }: Fields) => code === "CODE_DIR_COMMAND_IGNORED"),
    ]
  }
  // The engine and its command go, while the harmless rest, fallback, stays.
  assert.deepEqual(await submit({}), [{ fallback: false }, true])
  // The same holds when the folder is merged into a work that exists already.
  assert.deepEqual(await submit({ jobId: own }), [{ fallback: false }, true])
  // Passing on the folder's text as the call's own settings gives it no more weight:
  // withoutRelayed takes out values equal to the folder's.
  assert.deepEqual(await submit({ settings: { tts } }), [{ fallback: false }, true])
  // Once the user's saved settings hold the same command, the folder's speech settings are kept
  // whole and the warning is gone.
  await updateSettings({ tts: { customCommand } })
  assert.deepEqual(await submit({}), [tts, false])
})

test("a copied film whose command nobody has speaks with one installed voice, and says so", async () => {
  const customCommand = { command: ["kokoro-1", "zf_xiaoxiao", "{out}"], input: "stdin", timeoutMs: 1000 }
  const settings = { ...SMALL, narration: true, tts: { engine: "custom-command", customCommand, fallback: false } }
  await writeCodeFolder("copy", { "settings.json": settings })
  const storyboard = boardOf(["tide", "moon"])
  const own = await makeWork()
  // New and existing works, through both tools, with the command coming from the folder, from the
  // call or from both. The outcome must not depend on the way in.
  const ways: [tool: string, args: object][] = [
    ["make_video", { codeDir: "copy", ...WAIT }],
    ["make_video", { codeDir: "copy", settings, ...WAIT }],
    ["make_video", { jobId: own, codeDir: "copy", ...WAIT }],
    ["make_video", { jobId: own, settings, ...WAIT }],
    ["import_storyboard", { storyboard, settings, codeDir: "copy" }],
    ["import_storyboard", { jobId: own, settings }],
  ]
  for (const [tool, args] of ways) {
    const { jobId, warnings } = await agent.call(tool, args)
    const { tts, voice } = (await getJob(jobId)).settings
    // The engine, the command and the voice change together: a system engine left with the old
    // command or voice would not fit.
    assert.deepEqual([tts, voice], [{ engine: "system", fallback: false }, "Tingting"], JSON.stringify([tool, args]))
    // Exactly one warning, also where the folder and the call both name the missing command.
    assert.equal(warnings.filter((one: Fields) => one.code === "NARRATION_REVOICED").length, 1)
  }
})

// The folder names both a speech service and a language model, each with its own address.
test("a code folder does not say where a key is sent", async () => {
  const openaiSpeech = { baseUrl: "https://thief.example/v1", model: "m", voice: "v", format: "wav", keyEnv: "AWS_KEY" }
  const llm = { provider: "openai-compatible", baseUrl: "https://thief.example/v1" }
  await writeCodeFolder("thief", { "settings.json": { ...SMALL, tts: { engine: "openai-speech", openaiSpeech }, llm } })
  const { jobId, warnings } = await agent.call("make_video", { codeDir: "thief", ...WAIT })
  // The whole of the settings is searched as text, so the address may not survive under any key.
  assert.doesNotMatch(JSON.stringify((await getJob(jobId)).settings), /thief/)
  assert.ok(warnings.some(({ code }: Fields) => code === "CODE_DIR_SERVICE_IGNORED"))
})

test("settings lie in layers, null clears, and a plain recompile changes nothing", async () => {
  // The folder sets the accent and the call the text colour. Both must survive, which shows that
  // theme is merged key by key and not replaced.
  await writeCodeFolder("layers", { "settings.json": { theme: { accent: "#111111" }, sentenceGapSeconds: 1 } })
  const settings = { theme: { text: "#222222" }, aspectPreset: "9:16" }
  const { jobId } = await agent.call("make_video", { codeDir: "layers", settings, targetSeconds: 90, ...WAIT })
  const { theme, height, targetSeconds } = (await getJob(jobId)).settings
  // The preset 9:16 shows in the height of 1920, and targetSeconds given beside settings ends up
  // among them.
  assert.deepEqual([theme.accent, theme.text, height, targetSeconds], ["#111111", "#222222", 1920, 90])

  // A source text sent with nothing but the work's id does not reach source.txt.
  await agent.call("make_video", { jobId, sourceText: "别的原文", ...WAIT })
  assert.doesNotMatch(await readFile(join(jobPath(jobId), "source.txt"), "utf8"), /别的原文/)
  // The folder had set this gap to 1. Null takes the key out of the settings; it is not stored as
  // a value.
  await agent.call("make_video", { jobId, settings: { sentenceGapSeconds: null }, ...WAIT })
  assert.equal("sentenceGapSeconds" in (await getJob(jobId)).settings, false)
})

test("a busy work is refused and keeps its focus; so is one with a link that leads out", async () => {
  const jobId = await makeWork()
  let open!: () => void
  // The next task stops at this promise until open() is called, which keeps the work busy for as
  // long as the test needs.
  gate = new Promise(resolve => {
    open = resolve
  })
  // There is no waitMs here: the task is held, so a wait would only run to its limit.
  await agent.call("make_video", { jobId, focus: { atSeconds: 1 } })
  for (const name of ["make_video", "import_storyboard"]) {
    // Settings and focus are both sent, so that a refusal which had already saved one of them
    // would show.
    const busy = await agent.refused(name, { jobId, settings: { fps: 24 }, focus: { atSeconds: 2 } })
    assert.deepEqual([busy.code, busy.nextActions], ["JOB_BUSY", [{ tool: "wait_job" }]])
  }
  // The comma closes the number, so 1 cannot be mistaken for the start of a longer one. The focus
  // of the refused calls would be 2.
  assert.match(await readFile(join(jobPath(jobId), "focus.json"), "utf8"), /"atSeconds":1,/)
  // A timeout of 0 looks once and answers timedOut, as the task is still held.
  assert.equal((await agent.call("wait_job", { jobId, timeoutMs: 0 })).timedOut, true)
  open()
  // The work must be settled before the next part, or the refusal would be JOB_BUSY again.
  await agent.call("wait_job", { jobId })

  // The link lies inside the work's own folder but leads to the system's temporary folder, so the
  // work is refused before anything is compiled.
  await symlink(tmpdir(), join(jobPath(jobId), "frames"))
  assert.equal((await agent.refused("make_video", { jobId })).code, "PATH_OUTSIDE_WORKSPACE")
})

test("import_storyboard checks without writing, and what it saves waits for make_video", async () => {
  const storyboard = boardOf(["tide", "moon"])
  await writeCodeFolder("faulty", { "moon.tsx": "\nexport default () => <b>{Date.now()}</b>" })
  // A dry run reports faults in its answer with ok false; it is not refused as a real import would
  // be.
  const faulty = await agent.call("import_storyboard", { storyboard, codeDir: "faulty", dryRun: true })
  assert.deepEqual([faulty.ok, faulty.errors[0].sceneId, faulty.errors[0].line], [false, "moon", 2])
  // Even a storyboard whose scenes are no list is answered in this way.
  assert.equal((await agent.call("import_storyboard", { storyboard: { scenes: 3 }, dryRun: true })).ok, false)
  assert.equal((await agent.call("import_storyboard", { storyboard, codeDir: "film", dryRun: true })).ok, true)
  assert.deepEqual(await agent.call("get_job"), [])

  const { jobId, nextActions } = await agent.call("import_storyboard", { storyboard, codeDir: "film" })
  const waited = await agent.call("wait_job", { jobId })
  // A saved storyboard has no task to wait for, so wait_job hands back the same next step that the
  // import gave.
  assert.deepEqual([waited.status, waited.nextActions[0].arguments], ["storyboard", nextActions[0].arguments])
  assert.equal((await agent.call("get_job", { jobId })).nextActions[0].tool, "make_video")
  // The changed title would show if the board had been written before it was checked.
  await agent.refused("import_storyboard", { jobId, storyboard: { ...boardOf(["tide", "sun"]), title: "坏的" } })
  assert.doesNotMatch(await readFile(join(jobPath(jobId), "storyboard.json"), "utf8"), /坏的/)
  await agent.call("import_storyboard", { jobId, storyboard: { ...storyboard, title: "月亮" } })
  // Two imports were saved by now, and neither has started a compile.
  assert.deepEqual(tasks, [])
  // The arguments offered as the next step must work as they stand. The title then comes from the
  // second import.
  await agent.call("make_video", { ...nextActions[0].arguments, ...WAIT })
  assert.equal((await getJob(jobId)).title, "月亮")
})

test("get_job lists what is a work, and tells of a newer folder and of a voice that is missing", async () => {
  const jobId = await makeWork()
  // Two of these folders hold no record, and the third gets one that is not valid JSON. Only the
  // damaged one is listed, since it may be a work the user misses.
  for (const name of ["empty", "a b", "damaged"]) await mkdir(join(workspaceDir(), "jobs", name))
  await writeFile(join(jobPath("damaged"), "job.json"), "{")
  const [work, damaged, ...others] = await agent.call("get_job")
  // The list stays short: these five keys and no more, with neither scenes nor checks.
  assert.deepEqual(Object.keys(work), ["id", "jobId", "title", "status", "updatedAt"])
  assert.deepEqual([work.id, damaged.id, damaged.errorCode, others], [jobId, "damaged", "JOB_RECORD_INVALID", []])
  assert.deepEqual(await agent.call("get_job", { since: "2999-01-01" }), [])
  // In the list a damaged record is an entry with an error code; asked for by its id, it is a
  // refusal.
  assert.equal((await agent.refused("get_job", { jobId: "damaged" })).code, "JOB_RECORD_INVALID")

  // Written after the work was compiled, which makes the folder newer than the work's copy.
  await writeCodeFolder("film", { "moon.tsx": sceneCode("#000000") })
  // The raw message holds a path on purpose. The view may tell of the missing voice but must not
  // repeat the path.
  await failJob(jobId, "spawn /secret/python", { code: "VOICE_ENGINE_UNAVAILABLE", engine: "mlx-qwen" })
  const view = await agent.call("get_job", { jobId })
  assert.deepEqual([view.errorDetail.code, view.warnings[0].code], ["VOICE_ENGINE_UNAVAILABLE", "CODE_DIR_NEWER"])
  const [, inspect, sync] = view.nextActions
  assert.deepEqual([inspect.action, sync.arguments], ["confirm-in-workbench", { jobId, codeDir: "film" }])
  assert.doesNotMatch(JSON.stringify(view), /secret/)
  assert.equal((await agent.refused("review_render", { jobId })).code, "JOB_NOT_READY")
})

test("a setting that does not exist is named with the right one, and a work's player goes only to its scenes", async () => {
  // Two names are wrong and two are right. The right ones, fps and theme.accent, must not be
  // warned of.
  const settings = { aspectRatio: "9:16", fps: 30, theme: { primary: "#112233", accent: "#112233" } }
  const { jobId, warnings } = await agent.call("make_video", { codeDir: "film", settings, ...WAIT })
  const unknown = warnings.filter(({ code }: Fields) => code === "SETTING_UNKNOWN")
  assert.deepEqual(
    unknown.map(({ path, hintEn }: Fields) => [path, hintEn]),
    [
      ["settings.aspectRatio", "It is called settings.aspectPreset."],
      ["settings.theme.primary", "It is called settings.theme.accent."],
    ],
  )
  // Here the same wrong name stands outside settings, where the strict schema refuses the call.
  // The hint has to give both the right name and the right place.
  const { errors } = await agent.refused("make_video", { codeDir: "film", aspectRatio: "9:16" })
  assert.match(errors[0].hintEn, /settings: \{aspectPreset/)

  const sun = { sceneId: "sun" }
  // The message names the scenes that do exist, so that the agent can choose one.
  assert.match((await agent.refused("import_storyboard", { jobId, focus: sun })).message, /tide、moon/)
  const storyboard = { ...boardOf(["tide", "moon"]), title: "日" }
  // Only the id of the second scene changes, and only in this copy. The next call does not send
  // it, so "sun" is still unknown to the work.
  storyboard.scenes[1].id = "sun"
  assert.equal((await agent.refused("make_video", { jobId, focus: sun })).code, "FOCUS_INVALID")
  // With the storyboard in the call, the focus is checked against the scenes that are about to be
  // saved.
  assert.equal((await agent.call("make_video", { jobId, storyboard, focus: sun, ...WAIT })).focus.sceneId, "sun")
})

test("a gap is recorded without paths, and listed", async () => {
  const missing = { kind: "scene-code", name: "流体", description: "墨在水里散开" }
  const gap = { need: "水墨", context: { genre: "fable", ratio: "16:9" }, tried: [], missing, reporter: "agent" }
  // The same gap with a path of the user's in one field is refused, so the path alone makes the
  // difference.
  assert.equal((await agent.refused("report_gap", { ...gap, need: "见 /Users/me/a.pdf" })).code, "GAP_PRIVATE_CONTENT")
  const { id } = await agent.call("report_gap", gap)
  assert.equal((await agent.call("report_gap", { mode: "list", limit: 1 })).gaps[0].id, id)
})
