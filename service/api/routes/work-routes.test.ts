/*
 * Exercises the workbench's routes, mostly over HTTP against a server started once for the run,
 * and sometimes by calling a handler directly with fake steps. Agent tools and the description
 * queue are replaced, so requests are checked and works are stored without a real tool being
 * reached. The tests share one scratch workspace and depend on their order: the work "checking" is
 * written early and later serves as one with no video, player data or outside project, and "film"
 * is opened in one test and searched in the next. State that would disturb later tests, such as a
 * lock, a link or an uploaded file, is removed where it was made.
 */
import assert from "node:assert/strict"
import { mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { after, before, describe, test } from "node:test"
import { errorSaying } from "../../../contracts/failure.ts"
import { dataDir, jobsDir, uploadsDir } from "../../base/disk/paths.ts"
import { refused } from "../../base/messages/route-results.ts"
import { standInTools } from "../../providers/llm/authors.fixture.ts"
import { compiledFilm, OUTRO } from "../../render/timeline/film-index.fixture.ts"
import { getJob, jobPath, listJobs } from "../../workspace/jobs/job-store.ts"
import { sessionRevision } from "../../workspace/jobs/presentation.ts"
import { getSettings } from "../../workspace/settings/settings-store.ts"
import { cancelAll, DOCUMENT, form, openServer, scratchWorkspace, uploads, writeWork } from "../http/server.fixture.ts"
import { type AgentConnectionSteps, agentConnectionRoutes } from "./agent-connection.ts"
import { createDescriptionIntake, provisionalDescriptionTitle } from "./description-intake.ts"
import { openLivePlayer } from "./live-routes.ts"
import { importWorkbenchExternal } from "./outside-routes.ts"
import { routeHandlers } from "./route-handlers.ts"
import { registerDescriptionRoutes, submitBatchDocuments } from "./server-handlers.ts"
import { listTtsEngines, revealWorkbenchExport, workbenchRerun } from "./work-routes.ts"

// Works are queued here: none of them may reach an agent tool of the developer's.
standInTools(scratchWorkspace()).reply({ hangs: true })

/** What the description routes queue: nothing of it is produced here. */
const queued: [string, object][] = []
/**
 * Stands for this session's own queue having work. The intake reads it through a closure at each
 * call, so a test can flip it after the routes are registered, and has to set it back.
 */
let isPending = false
/**
 * Spreading builds a new object, so the description routes registered below do not end up in the
 * shared routeHandlers. Agent connection routes come last and win over handlers of the same name.
 */
const handlers = { ...routeHandlers, ...agentConnectionRoutes(fakeTools()) }
registerDescriptionRoutes(
  handlers,
  createDescriptionIntake({ pending: () => isPending, enqueue: (id, options) => queued.push([id, options]) }),
)

let server: Awaited<ReturnType<typeof openServer>>
before(async () => {
  server = await openServer({ handlers })
})
after(async () => {
  await cancelAll()
  await server.close()
})

/** An agent tool that talks until it is told to stop or to finish. */
function fakeTools(): Partial<AgentConnectionSteps> {
  // Serves both installing and logging in, hence the optional onAuthLink. There is no await
  // inside, so the output and the link are reported before the caller holds the returned handle.
  const start = async (_provider: unknown, { signal, onOutput, onAuthLink }: any) => {
    onOutput("working\n")
    onAuthLink?.("https://auth.example/login")
    // The promise runs its executor at once, so end is assigned before the abort listener or
    // finish can use it. The first result wins; a later call to end changes nothing.
    let end!: (result: { ok: boolean; message: string }) => void
    const done = new Promise<Parameters<typeof end>[0]>(resolve => {
      end = resolve
    })
    // An abort resolves with ok: false instead of rejecting, so a cancelled flow still has a
    // result to report as its last line.
    signal.addEventListener("abort", () => end({ ok: false, message: "已取消" }))
    return { done, input: (text: string) => onOutput(text), finish: () => end({ ok: true, message: "完成" }) }
  }
  // Accepts gemini-cli and throws a 400 for other providers, which lets the tests meet the refusal
  // without a real tool definition.
  const define = async (provider: unknown) => {
    if (provider !== "gemini-cli") throw errorSaying("请选择支持登录的 agent CLI", { status: 400 })
  }
  return { installDefinition: define, loginDefinition: define, startCliInstall: start, startCliLogin: start }
}

/**
 * Sends the cases one after another and compares status and message alone. The route and body are
 * the assertion text, so a failing row can be told from its neighbours.
 */
const answers = async (cases: [route: string, body: unknown, status: number, message: string][]) => {
  for (const [route, body, status, message] of cases) {
    const answer = await server.ask(route, body)
    assert.deepEqual([answer.status, answer.body.message], [status, message], `${route} ${JSON.stringify(body)}`)
  }
}

/**
 * The narration doubles as the source quote, so a work's source text has to contain the narrations
 * word for word. The "look" test below writes exactly these two sentences as its source.txt.
 */
const scene = (id: string, title: string, narration: string) => ({
  ...{ id, title, narration, sourceQuote: narration },
  component: { id: "classic.card", version: 1, params: {} },
})
const BOARD = {
  contractVersion: 3,
  title: "潮汐",
  scenes: [scene("a", "月亮", "月亮牵着海水走。"), scene("b", "海岸", "海水每天两次漫上海岸。")],
}

describe("works", () => {
  test("a pasted storyboard becomes a work, or says what is wrong with it", async () => {
    // Within this test the name hides the imported refused function. The rows go from no text at
    // all, to text that is not JSON, to a good storyboard with settings of the wrong shape.
    const refused: [unknown, string][] = [
      [{}, "JSON_TEXT_REQUIRED"],
      [{ storyboard: "{" }, "JSON_INVALID"],
      [{ storyboard: JSON.stringify(BOARD), settings: [] }, "SETTINGS_INVALID"],
    ]
    for (const [body, code] of refused) {
      const answer = await server.ask("POST /api/storyboards/import", body)
      assert.deepEqual([answer.status, answer.body.errors[0].code], [400, code])
    }
    const { status, body } = await server.ask("POST /api/storyboards/import", { storyboard: JSON.stringify(BOARD) })
    assert.equal(status, 202, JSON.stringify(body))
    // The accepted import is a real work whose agent tool would hang, so it is cancelled before
    // its stored details are read. Cancelling keeps the title and the storyboard.
    await server.ask(`POST /api/jobs/${body.jobId}/cancel`, {})
    const work = await server.ask(`GET /api/jobs/${body.jobId}`)
    assert.deepEqual([work.body.title, work.body.hasProject, work.body.externalSource], ["潮汐.txt", false, null])
    assert.equal(work.body.storyboard.scenes[0].title, "月亮")
  })

  test("a film whose checks still run is shown as running", async () => {
    // Stored as done, but with its delivery still pending. Later tests reuse this work, so giving
    // it a video or a project would break them.
    writeWork("checking", {}, { status: "done", descriptionDeliveryPending: true })
    const { body } = await server.ask("GET /api/jobs/checking")
    assert.deepEqual([body.status, body.stageKey], ["running", "qualityChecking"])
    // Read straight from the store: "running" is worked out for the answer, and the saved status
    // stays "done".
    assert.equal((await getJob("checking")).status, "done")
  })

  test("a stop without an attempt stops nothing", async () => {
    writeWork("working", {}, { status: "running" })
    // The empty body names no attempt. The answer is still 200, with requested: false, even though
    // the work itself is marked running.
    const { status, body } = await server.ask("POST /api/jobs/working/storyboard/stop", {})
    assert.deepEqual([status, body], [200, { requested: false }])
  })

  test("what runs when a work is run again", () => {
    const described = { descriptionRequest: {} }
    const error = refused("DESCRIPTION_RETRY_UNAVAILABLE")
    // A described work goes back through the description for a plain render, but with compileOnly
    // it is rendered from its storyboard, and the text "true" becomes a boolean. Its retry with
    // compileOnly is refused. For other works, fromStoryboard follows hasStoryboard.
    const cases: [object, "render" | "retry", object, object][] = [
      [described, "retry", { compileOnly: true }, { error }],
      [described, "render", {}, { description: true, options: {} }],
      [
        described,
        "render",
        { compileOnly: "true" },
        { description: false, options: { fromStoryboard: true, compileOnly: true } },
      ],
      [{}, "retry", {}, { description: false, options: { fromStoryboard: false } }],
      [{ hasStoryboard: true }, "retry", {}, { description: false, options: { fromStoryboard: true } }],
    ]
    for (const [job, action, body, plan] of cases) assert.deepEqual(workbenchRerun(job, action, body), plan)
  })

  test("an export is shown only from inside the works folder", async () => {
    const shown: string[] = []
    const showItemInFolder = (file: string) => shown.push(file)
    writeWork("exported", { "preview.mp4": "film" })
    writeWork("linked", {})
    // The link's target lies inside the works folder and is itself a valid export, yet "linked"
    // must get 400: a linked film is refused wherever it points.
    symlinkSync(join(jobPath("exported"), "preview.mp4"), join(jobPath("linked"), "preview.mp4"))
    symlinkSync("/usr", join(jobsDir(), "outside"))
    // The slash in the name makes preview.mp4 a folder, so something exists under the expected
    // name but is not a film file. That gives 400, while "checking", with nothing there, gives
    // 404.
    writeWork("folder", { "preview.mp4/x": "" })
    const cases: [string, number][] = [
      ["../x", 400],
      ["exported", 200],
      ["linked", 400],
      ["outside", 400],
      ["folder", 400],
      ["checking", 404],
    ]
    for (const [id, status] of cases)
      assert.equal((await revealWorkbenchExport(id, { showItemInFolder })).status, status, id)
    // Of the six ids just one reached the file manager, so the refusals happen before anything is
    // shown.
    assert.deepEqual(shown, [join(jobPath("exported"), "preview.mp4")])
    // Removes the link itself and not the folder it points to, so later listings of the works
    // folder do not come across it.
    rmSync(join(jobsDir(), "outside"))
    // The same work that was shown above gets 503 over HTTP, where this server has no way to open
    // a folder.
    await answers([["POST /api/jobs/exported/reveal", {}, 503, "当前环境不支持打开所在文件夹，请下载视频"]])
  })

  test("a batch that breaks off leaves works that can be tried again, and none in the queue", async () => {
    const path = join(uploadsDir(), "one.md")
    writeFileSync(path, DOCUMENT)
    // The three uploads share one file on disk and differ by original name, which is what the
    // failing step below looks at.
    const files = ["a.md", "b.md", "c.md"].map(originalname => ({ path, originalname }))
    const { createJob } = await import("../../production/works/create-job.ts")
    // Wraps the real createJob: a.md and b.md become stored works, and the third call fails as a
    // full disk would.
    const create = async (file: string, settings: object, name: string) => {
      if (name === "c.md") throw new Error("磁盘已满")
      return createJob(file, settings, name)
    }
    const started: string[] = []
    const steps = { createJob: create, enqueue: (id: string) => started.push(id) }
    // The original error must reach the caller. Nothing may have been started by then, so works
    // are queued after the whole batch is created, not one by one.
    await assert.rejects(submitBatchDocuments(files, "", {}, steps), /磁盘已满/)
    // Without force this also fails if the file is already gone, so the upload has to outlive the
    // broken batch. Later tests expect the uploads folder to be empty.
    rmSync(path)
    // The ids are generated, so the two works are found by original name. Both must carry the
    // batch's error, although creating them succeeded.
    const left = (await listJobs()).filter(job => ["a.md", "b.md"].includes(job.originalName))
    assert.deepEqual([started, left.map(job => [job.status, job.error])], [[], Array(2).fill(["error", "磁盘已满"])])
  })

  test("voices", async () => {
    assert.deepEqual((await listTtsEngines()).map(({ id }) => id).sort(), [
      "custom-command",
      "mlx-qwen",
      "openai-speech",
      "sherpa-kokoro",
      "system",
    ])
    // When the engine is given twice, the last one counts. The length check matters because
    // every() is true for an empty list.
    const { body } = await server.ask("GET /api/voices?engine=mlx-qwen&engine=sherpa-kokoro")
    assert.ok(body.length > 0 && body.every((voice: any) => voice.engine === "sherpa-kokoro"))
    await answers([
      ["GET /api/voices?engine=radio", undefined, 400, "请选择支持的配音引擎"],
      ["GET /api/samples?language=fr", undefined, 400, "language 需要是 zh 或 en"],
    ])
  })
})

describe("one-line descriptions", () => {
  const submit = (fields: Record<string, string>, files: [string, string, string][] = []) =>
    server.ask("POST /api/describe", form(fields, files))
  const description = "给学生讲一个关于水的寓言故事"

  test("the user's sentence becomes a queued work with everything chosen", async () => {
    const { status, body } = await submit({ description, genre: "explainer.techProject", aspectRatio: "9:16" })
    assert.equal(status, 202, JSON.stringify(body))
    const { settings, descriptionRequest } = body
    // The sentence asks for a fable, and that wins over the techProject genre sent with it. The
    // ratio 9:16 becomes 1080 by 1920; length, review and music volume were not sent and are
    // filled in.
    assert.deepEqual(
      [settings.genre, settings.width, settings.height, settings.targetSeconds, settings.review, settings.musicVolume],
      ["fable.readAlong", 1080, 1920, 60, "auto", 0.32],
    )
    assert.deepEqual([body.title, descriptionRequest.hasDocument], [description, false])
    assert.ok(Date.now() - descriptionRequest.submittedAt < 5000)
    // With no compileOnly field in the form, the work is queued with compileOnly: true.
    assert.deepEqual(queued.at(-1), [body.id, { compileOnly: true }])
    assert.equal(readFileSync(join(jobPath(body.id), "source.txt"), "utf8"), description)
    assert.deepEqual(uploads(), [])
  })

  test("a long brief is the work's document, and stays linked to it", async () => {
    // One character over the 200 a description may have, so this text has to travel as a brief.
    const text = "潮".repeat(201)
    const made = await server.ask("POST /api/briefs", { text, options: '{"sound":"silent","language":"zh-CN"}' })
    const { id } = made.body.brief
    const { body } = await submit({ description: "潮汐", briefId: id, compileOnly: "false" })
    assert.equal(body.descriptionRequest.hasDocument, true)
    // The single option "silent" turns into three settings: no music, no narration and no sound
    // effects.
    assert.deepEqual(
      [body.settings.musicFile, body.settings.narration, body.settings.sfx],
      ["library:none", false, false],
    )
    assert.equal(queued.at(-1)![0], body.id)
    const { briefs } = (await server.ask("GET /api/briefs")).body
    assert.deepEqual([briefs[0].status, briefs[0].jobId], ["linked", body.id])
    // A brief and an attachment would both be the work's document, so sending the two together is
    // refused instead of one being preferred.
    const refused = await submit({ description, briefId: id }, [["file", "a.md", DOCUMENT]])
    assert.equal(refused.body.message, "请选择简报原文或新附件，不要同时提交")
    assert.deepEqual((await server.ask(`DELETE /api/briefs/${id}`)).body, { ok: true })
  })

  test("refusals create nothing", async () => {
    // Hides the imported before hook within this test. The count is compared at the end, so works
    // left by earlier tests do not matter.
    const before = (await listJobs()).length
    // Each row breaks one rule. Blank text counts as empty, 201 characters is one too many, and an
    // empty review is an invalid choice, not a missing one.
    const cases: [Record<string, string>, string][] = [
      [{ description: "  " }, "请用1～200字描述想做的视频"],
      [{ description: "水".repeat(201) }, "请用1～200字描述想做的视频"],
      [{ description, review: "" }, "审片请选择关闭、自动或严格"],
      [{ description, targetSeconds: "45" }, "目标时长请选择30、60、90或120秒"],
      [{ description, aspectRatio: "4:3" }, "画幅请选择横屏、竖屏或方形"],
      [{ description, genre: "opera" }, "未知体裁：opera"],
    ]
    for (const [fields, message] of cases) {
      const { status, body } = await submit(fields)
      assert.deepEqual([status, body.message], [400, message])
    }
    // The content is the usual document; it is the .rtf name that is refused. The file was already
    // sent, so the check below also proves that no upload stays behind.
    const document = await submit({ description }, [["file", "a.rtf", DOCUMENT]])
    assert.equal(document.body.message, "附件支持 PDF、Word、Markdown、TXT 或 HTML")
    assert.deepEqual([(await listJobs()).length, uploads()], [before, []])
  })

  test("another session that produces is in the way, the own queue is not", async () => {
    const lock = join(dataDir(), "processing.lock")
    // The lock is a directory. While it exists and the own queue is idle, it is taken as another
    // session's and a submission gets 409.
    mkdirSync(lock)
    const message = "另一个本地会话正在制作视频，请完成后再提交"
    const refused = await submit({ description })
    assert.deepEqual([refused.status, refused.body.message], [409, message])
    // With work pending in the own queue, the same lock no longer stands in the way and the
    // submission is accepted.
    isPending = true
    assert.equal((await submit({ description })).status, 202)
    isPending = false
    rmSync(lock, { recursive: true })
  })

  test("a failed draft can be repaired twice", async () => {
    // attempts includes the first draft: at 2 one repair has been used and another is allowed, at
    // 3 both are gone. canRepair is true throughout, so it does not decide alone; the error code
    // must fit too.
    const failed = (attempts: number, code: string) => ({
      status: "error",
      errorDetail: { code },
      descriptionRequest: { description },
      descriptionRepair: { attempts, canRepair: true, errors: [] },
    })
    const message = "当前任务不能继续修复；每支视频最多修复两轮，请修改描述后重新提交"
    writeWork("draft-2", {}, failed(2, "DESCRIPTION_VALIDATION_FAILED"))
    writeWork("draft-3", {}, failed(3, "DESCRIPTION_VALIDATION_FAILED"))
    // Has attempts left, but failed on the network and not on validation, so there is no draft
    // fault to repair.
    writeWork("offline", {}, failed(1, "NETWORK_ERROR"))
    const accepted = await server.ask("POST /api/describe/draft-2/repair", {})
    assert.deepEqual([accepted.status, accepted.body], [202, { ok: true, jobId: "draft-2" }])
    assert.deepEqual(queued.at(-1), ["draft-2", { fromStoryboard: false, compileOnly: true }])
    await answers([
      ["POST /api/describe/draft-3/repair", {}, 400, message],
      ["POST /api/describe/offline/repair", {}, 400, message],
    ])
  })

  test("only the first playable moment counts", async () => {
    const report = { descriptionProduction: { attempts: 1 } }
    writeWork("played", {}, { descriptionRequest: {}, hasVideo: true, report })
    // The seconds must be a number, so the text "3" is refused. The second row sends a valid
    // number for a work that has no video.
    await answers([
      ["POST /api/describe/played/playable", { elapsedSeconds: "3" }, 400, "播放计时无效"],
      ["POST /api/describe/checking/playable", { elapsedSeconds: 3 }, 400, "视频尚未可播放"],
    ])
    // Both calls answer ok, but 99 comes second and is ignored. The first value is kept, rounded
    // to three decimals: 12.3456 becomes 12.346.
    for (const elapsedSeconds of [12.3456, 99]) {
      assert.deepEqual((await server.ask("POST /api/describe/played/playable", { elapsedSeconds })).body, { ok: true })
    }
    // The time is added to the existing report, so attempts must still be 1 beside it.
    const saved = JSON.parse(readFileSync(join(jobPath("played"), "report.json"), "utf8"))
    assert.deepEqual([saved.first_video_seconds, saved.descriptionProduction.attempts], [12.346, 1])
    assert.equal((await getJob("played")).descriptionPlayback!.seconds, 12.346)
  })

  // The title is trimmed and ends at the first sentence. The dots in "Node.js" and "22.5" do not
  // end one, and 30 characters without a stop are cut to 24.
  test("titles", () => {
    assert.equal(provisionalDescriptionTitle("  潮汐是什么？从月亮说起。"), "潮汐是什么")
    assert.equal(provisionalDescriptionTitle("Node.js 22.5 explained. Keep it short."), "Node.js 22.5 explained")
    assert.equal(provisionalDescriptionTitle("水".repeat(30)), "水".repeat(24))
  })
})

describe("live player", () => {
  // Two scenes of 3 seconds and an outro of 2 make 8 seconds. Scene b has no title, so its id is
  // shown in the segments.
  const film = compiledFilm([{ id: "a", title: "月亮" }, { id: "b" }], OUTRO)
  const origin = "http://127.0.0.1:4317"

  test("a compiled work is handed to the player with what the page shows", async () => {
    writeWork("film", { "project.json": film }, { title: "潮汐", compilationToken: "t1" })
    const registered: any[] = []
    // The revision is the number of registrations so far, so the preview gets 1 and the full
    // opening 2. The checks below rely on that order.
    const register = async (work: object) => {
      registered.push(work)
      return { url: "u", origin: "o", session: "s1", revision: registered.length }
    }
    const player = { register, registerHtml: () => assert.fail("not an HTML work") }
    const open = (options: object = {}, from = origin) =>
      openLivePlayer("film", from, { server: () => player, ...options })

    // A preview registers with the player but must leave no delivery.json. This has to run before
    // the full opening, which writes that file.
    const preview = await open({ preview: true })
    assert.throws(() => readFileSync(join(jobPath("film"), "delivery.json")), { code: "ENOENT" })
    const { status, body } = await open()
    assert.equal(status, 200)
    assert.deepEqual(
      [body.title, body.version, body.hot, body.narration, body.durationSeconds, preview.body.revision],
      ["潮汐", null, false, true, 8, 1],
    )
    assert.deepEqual(body.segments, [
      { title: "月亮", start: 0, end: 3 },
      { title: "b", start: 3, end: 6 },
      { title: "片尾", start: 6, end: 8, outro: true },
    ])
    assert.equal(JSON.parse(readFileSync(join(jobPath("film"), "delivery.json"), "utf8")).compilationToken, "t1")
    // Session and revision together lead back to the compilation token, so a later request from
    // the player can be tied to the build it was showing.
    assert.equal(sessionRevision("s1", 2), "t1")
    assert.deepEqual([registered[1].parentOrigin, registered[1].sourcePath], [origin, jobPath("film")])
    assert.equal((await open({}, "http://evil.example")).status, 400)
    assert.equal((await open({ version: "zz" })).body.code, "VERSION_INVALID")
  })

  test("a second leads to its place in the film", async () => {
    // Second 4 falls in scene b, which runs from 3 to 6. The film comes from the test above.
    const { body } = await server.ask("GET /api/jobs/film/locate?seconds=4")
    assert.deepEqual([body.jobId, body.scene.id], ["film", "b"])
    // The encoded space must count as missing, because a plain number conversion would turn it
    // into 0, a valid moment.
    await answers([
      ["GET /api/jobs/film/locate?seconds=%20", undefined, 400, "请提供要定位的秒数"],
      ["GET /api/jobs/film/locate?seconds=-1", undefined, 400, "请选择 0～8 秒之间的时刻"],
      ["GET /api/jobs/checking/locate?seconds=1", undefined, 404, "这支视频还没有生成，出片后再定位"],
      ["POST /api/jobs/checking/live", {}, 409, "这支视频还没有可播放的画面数据，先生成一次视频"],
      ["POST /api/jobs/checking/live/export", {}, 409, "这支视频还没有可播放的画面数据，先生成一次视频"],
    ])
  })

  test("the look chosen in the player is saved and exported", async () => {
    const board = { ...BOARD, palette: { primary: "#112233" } }
    writeWork(
      "look",
      { "storyboard.json": board, "source.txt": "月亮牵着海水走。海水每天两次漫上海岸。" },
      { settings: { ...(await getSettings()), visualStyle: "classic" } },
    )
    // The player's words differ from the saved ones: palette becomes theme, voice: false becomes
    // voiceMuted: true, and playbackRate becomes speechRate.
    const choice = { palette: "jade", voice: false, playbackRate: 2 }
    const { status, body } = await server.ask("POST /api/jobs/look/live/export", choice)
    // The export has queued a real work, so it is stopped before the checks. The settings were
    // saved already and survive the cancelling.
    await cancelAll()
    assert.deepEqual([status, body], [202, { ok: true, applied: ["theme", "voiceMuted", "speechRate"] }])
    const { settings } = await getJob("look")
    assert.deepEqual([settings.speechRate, settings.voiceMuted, settings.theme.accent], [360, true, "#3FD8B0"])
  })
})

describe("outside projects and briefs", () => {
  test("requests are checked before anything is opened", async () => {
    // An existing folder, so the rows that use it fail on their other field and not on the path.
    const dir = "/tmp"
    await answers([
      ["POST /api/import/external", [], 400, "请提供工程目录"],
      ["POST /api/import/external", { dir: "project" }, 400, "请选择工程文件夹，或输入它的完整路径"],
      [
        "POST /api/import/external",
        { dir: "/tmp/gone" },
        400,
        "无法读取所选文件或工程，请检查路径是否存在以及访问权限",
      ],
      ["POST /api/import/external", { dir, inspectOnly: "true" }, 400, "体检选项需要是布尔值"],
      ["POST /api/import/external", { dir, props: [] }, 400, "工程参数和制作设定需要是对象"],
      ["POST /api/import/external", { dir, mode: "moved" }, 400, "工程打开方式无效"],
      [`POST /api/external/html/html-${"A".repeat(24)}/live`, {}, 400, "HTML 作品编号无效"],
      ["POST /api/jobs/checking/copy-external", {}, 400, "这支作品没有外部工程"],
      ["POST /api/briefs", [], 400, "简报请求需要是对象"],
      ["POST /api/briefs", { text: "想法", options: "{" }, 400, "简报选项不是有效 JSON"],
      ["POST /api/briefs", { sourcePath: "a.md" }, 400, "源文档需要是绝对路径"],
    ])
    // With no folder given, one would have to be picked. This server has no picker and says so,
    // letting the page ask for a path instead.
    assert.equal((await server.ask("POST /api/import/external", { inspectOnly: true })).body.pickerUnavailable, true)
  })

  test("a picked folder is inspected, and a refusal carries what the page needs", async () => {
    const inspectOnly = { inspectOnly: true }
    const cancelled = await importWorkbenchExternal(inspectOnly, { chooseDirectory: () => null })
    assert.deepEqual(cancelled.body, { canceled: true })
    // The picker may return a copy of the chosen folder along with a warning. Its warningCode
    // reaches the inspection as importWarningCode.
    const chooseDirectory = () => ({ dir: "/films", mode: "copied", warningCode: "W" })
    const seen = await importWorkbenchExternal(inspectOnly, { chooseDirectory, inspect: async given => ({ given }) })
    assert.deepEqual(seen.body, { given: { dir: "/films", mode: "copied", importWarningCode: "W" }, dir: "/films" })
    // Details attached to the error, here the compositions to choose from, must reach the body.
    // The status moves to the answer itself, and errors and warnings become empty lists when the
    // error has none.
    const importProject = async () => {
      throw errorSaying("多个", { code: "EXTERNAL_IMPORT_INVALID", status: 400, compositions: ["a", "b"] })
    }
    assert.deepEqual(await importWorkbenchExternal({ dir: "/films" }, { importProject }), {
      status: 400,
      body: {
        ok: false,
        code: "EXTERNAL_IMPORT_INVALID",
        message: "多个",
        compositions: ["a", "b"],
        errors: [],
        warnings: [],
      },
    })
  })
})

test("one agent connection at a time, as a stream that always ends with its result", async () => {
  const provider = "gemini-cli"
  // Uses fetch directly, because the answer is a stream to be read later and the request must be
  // breakable through its signal.
  const start = (path: string, signal?: AbortSignal) =>
    fetch(`${server.origin}${path}`, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ provider, confirmed: true }),
      signal,
    })
  // One JSON object per line. text() waits for the end of the stream, so a flow that never closed
  // would hang the test here.
  const lines = async (response: Response) =>
    (await response.text())
      .trim()
      .split("\n")
      .map(line => JSON.parse(line))

  await answers([["POST /api/llm/login", { provider: "x" }, 400, "请选择支持登录的 agent CLI"]])
  const leave = new AbortController()
  // Resolves once the headers arrive, so the installation is still running while the next requests
  // are refused. Installing and logging in share one slot.
  const installation = await start("/api/llm/install", leave.signal)
  assert.equal(installation.headers.get("content-type"), "application/x-ndjson; charset=utf-8")
  await answers([
    ["POST /api/llm/login", { provider }, 409, "已有连接流程，请先完成或取消"],
    ["POST /api/llm/login/input", { provider, text: "\r" }, 409, "没有等待交互的登录流程"],
  ])
  // Dropping the connection is the same as giving up: the installation has to end and free the
  // slot without a cancel request.
  leave.abort()

  let login = await start("/api/llm/login")
  // The server notices the lost connection in its own time, so the login is repeated until it no
  // longer gets 409.
  while (login.status === 409) login = await start("/api/llm/login")
  // The order matters: the fake echoes the key press as output, and finish then ends the flow, so
  // nothing can be typed afterwards.
  for (const body of [
    { provider, text: "\r" },
    { provider, action: "finish" },
  ]) {
    assert.deepEqual((await server.ask("POST /api/llm/login/input", body)).body, { ok: true })
  }
  // The first line is the route's own notice, ahead of what the tool prints. The result comes
  // last, after the echoed input.
  assert.deepEqual(await lines(login), [
    { type: "output", text: "请按 CLI 提示完成授权；凭证仅由 CLI 管理。\n" },
    { type: "output", text: "working\n" },
    { type: "auth-link", url: "https://auth.example/login" },
    { type: "output", text: "\r" },
    { type: "done", ok: true, message: "完成" },
  ])

  const cancelled = await start("/api/llm/install")
  await server.ask("POST /api/llm/install/input", { provider, action: "cancel" })
  // Cancelling by request still delivers a final line, with the message the fake tool gives on
  // abort. It also shows that the finished login had freed the slot.
  assert.deepEqual((await lines(cancelled)).at(-1), { type: "done", ok: false, message: "已取消" })
})
