// From a sentence or a document to a picture: through the doors, the queue and real task processes.
import assert from "node:assert/strict"
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { after, test } from "node:test"
import { inProcessAgent, sceneCode } from "../../agents/mcp/agent.fixture.ts"
import { form, openServer, scratchWorkspace } from "../../api/http/server.fixture.ts"
import { run } from "../../base/common.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { allEnded, draftedTides, standInChat, standInTools, TIDES, until } from "../../providers/llm/authors.fixture.ts"
import { jobService } from "../../tasks/job-service.ts"
import { getJob, jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import { updateSettings } from "../../workspace/settings/settings-store.ts"
import { authorChapteredStoryboard, splitChapters } from "./chapters.ts"
import { generateStoryboard } from "./storyboard-authoring.ts"

const root = scratchWorkspace()
const tools = standInTools(root)
const chat = await standInChat()
const QUIET = { narration: false, brandOutro: "off", musicFile: "library:none", outroMusic: false }
await updateSettings(QUIET)
const server = await openServer()
after(server.close)

const read = (id: string, name: string) => readFileSync(join(jobPath(id), name), "utf8")
const record = (id: string, name: string) => JSON.parse(read(id, name))

/** Also the check of its picture, which outlives the task. */
async function ended(id: string) {
  await until(() => !jobService.queued.has(id))
  return until(async () => {
    const job = await getJob(id)
    return job.status === "compiled" && /pending|running/.test(job.verification?.status ?? "") ? null : job
  })
}

async function describe(description: string, ...document: [name: string, content: string] | []): Promise<string> {
  const fields = form({ description, review: "off" }, document.length ? [["file", ...document]] : [])
  const { status, body } = await server.ask("POST /api/describe", fields)
  assert.equal(status, 202, JSON.stringify(body))
  return body.id
}

function film(code = sceneCode("#123456"), fields: object = {}) {
  const scene = (module: string) => ({
    id: module,
    title: "潮汐",
    narration: "月亮拉着海水走。",
    kicker: null,
    component: { id: "scene.code", params: { module } },
  })
  const requestChecklist = ["讲讲潮汐", "开头要有钩子"].map(request => ({ request, status: "done", how: "照做了" }))
  const storyboard = { title: "潮汐从哪里来", scenes: [{ ...scene("sea"), ...fields }, scene("three-points")] }
  return { requestChecklist, storyboard, sceneFiles: [{ module: "sea", code }] }
}

test("an agent's text becomes a picture, and goes only where the boundary says", async () => {
  process.env.PXN_LLM_API_KEY = "sk-never-stored"
  tools.reply({ exit: 1 })
  chat.reply({ content: JSON.stringify(draftedTides()) })
  const agent = await inProcessAgent()
  after(agent.close)
  const settings = { ...QUIET, llm: { preset: "custom", baseUrl: chat.baseUrl, model: "m" } }
  const { jobId, boundary } = await agent.call("make_video", { text: TIDES, settings })
  const { status, title, error, storyboardWait } = await ended(jobId)
  assert.deepEqual([status, error, title, storyboardWait], ["compiled", null, "潮汐从哪里来", null])
  assert.ok(boundary.includes(chat.host), boundary)
  assert.deepEqual([chat.requests.length, tools.calls()], [1, []])
  assert.ok(chat.requests[0].body.messages[0].content.endsWith(`<source_document>\n${TIDES}\n</source_document>`))
  await assert.rejects(run("grep", ["-r", "sk-never-stored", root]), /\(1\)/)

  writeFileSync(join(workspaceDir(), "short.md"), "太短了")
  const short = await agent.call("make_video", { filePath: "short.md" })
  assert.equal((await ended(short.jobId)).errorDetail?.code, "DOCUMENT_TEXT_TOO_SHORT")
})

test("a sentence's draft is refused, repaired on request, and never drafted again", async () => {
  tools.reply({ answer: film("export default () => Math.random()") }, { answer: film() })
  const id = await describe("讲讲潮汐")
  const refused = await ended(id)
  assert.deepEqual(
    [refused.errorDetail?.code, refused.descriptionRepair?.canRepair],
    ["DESCRIPTION_VALIDATION_FAILED", true],
  )
  assert.deepEqual(
    ["scenes", "description-source.json", "storyboard.json"].filter(name => existsSync(join(jobPath(id), name))),
    [],
  )

  assert.equal((await server.ask(`POST /api/describe/${id}/repair`, {})).status, 202)
  const { status, error, report, descriptionDeliveryPending, settings } = await ended(id)
  assert.deepEqual(
    [status, error, descriptionDeliveryPending, settings.descriptionRepair],
    ["compiled", null, false, undefined],
  )
  assert.match(tools.calls()[1].input, /第 1\/2 轮修正[\s\S]*Math\.random\(\)[\s\S]*"module":"sea"/)
  assert.deepEqual(readdirSync(join(jobPath(id), "scenes")), ["sea.tsx", "three-points.tsx"])
  assert.deepEqual([report?.requestChecklist?.length, report?.descriptionProduction?.attempts], [1, 2])
  assert.match(report!.descriptionSource!.note, /未经独立事实核实/)
  assert.ok(existsSync(join(jobPath(id), "ai-attempt-2.log")))

  await jobService.enqueue(id, { description: true, compileOnly: true })
  assert.deepEqual([(await ended(id)).status, tools.calls().length], ["compiled", 2])
})

test("after two repairs, and for a tool that is not signed in, no repair is offered", async () => {
  const repair = async (id: string) => (await server.ask(`POST /api/describe/${id}/repair`, {})).status
  tools.reply({ answer: '{"storyboard": {"title": "潮' }, { answer: "null" }, {})
  const id = await describe("讲讲潮汐")
  for (const status of [202, 202, 400]) {
    assert.match((await ended(id)).error!, /^Agent 返回的/)
    assert.equal(await repair(id), status)
  }

  tools.reply({ stderr: "Not logged in (/home/me/.codex)", exit: 1 })
  const signedOut = await ended(await describe("讲讲潮汐"))
  assert.match(signedOut.error!, /^所选的编稿 AI 工具还没登录/)
  assert.equal(await repair(signedOut.id), 400)
})

test("a tool that hangs ends with all that it started, by a stop after the warning or by a cancel", async () => {
  tools.reply({ hangs: true, leavesChild: true })
  const id = await describe("讲讲潮汐")
  await until(() => tools.calls().length)
  const window = (await getJob(id)).storyboardWait!
  await patchJob(id, { storyboardWait: { ...window, warningAt: 0 } })
  await server.ask(`POST /api/jobs/${id}/storyboard/stop`, window)
  const { error, storyboardWait } = await ended(id)
  assert.deepEqual([error, storyboardWait], ["你已结束本次分镜编稿。原文和已有产物已保留。", null])

  const cancelled = await describe("讲讲潮汐")
  await until(() => tools.calls().length === 2)
  await server.ask(`POST /api/jobs/${cancelled}/cancel`, {})
  assert.equal((await ended(cancelled)).status, "cancelled")
  await allEnded(tools.calls())
})

const section = (number: number) =>
  `## 第${number}章 海湾${number}\n\n${`海湾${number}的潮水每天涨落两次，渔船按它出海。`.repeat(460)}`
const REPORT = ["# 潮汐报告", ...[1, 2, 3, 4, 5, 6].map(section)].join("\n\n")

test("a document of nearly 60,000 characters is written in chapters, each of which repairs itself", async () => {
  assert.ok(REPORT.length > 55_000)
  tools.reply({ when: "第 2/6 章", answer: film("export default (") }, { answer: film() })
  const id = await describe("讲讲潮汐", "潮汐.md", REPORT)
  const { status, error } = await ended(id)
  assert.deepEqual([status, error], ["compiled", null])
  const { chapters, scenes } = record(id, "chapters.json")
  assert.deepEqual([chapters.map(({ attempts }: { attempts: number }) => attempts), scenes], [[1, 2, 1, 1, 1, 1], 17])
  assert.equal(record(id, "project.json").scenes.length, 17)
  assert.equal(read(id, "source.txt"), REPORT)
  for (const { input } of tools.calls()) assert.equal(new Set(input.match(/海湾\d/g)).size, 1)
})

test("a chapter that fails stops the others", async () => {
  const input = { description: "讲讲潮汐", genre: "data.brief" }
  const options = { chapters: splitChapters(REPORT)!, input, settings: {}, jobDir: root, generate: generateStoryboard }
  tools.reply({ hangs: true, leavesChild: true })
  let budgets = 0
  const failing = authorChapteredStoryboard({ ...options, budgetMs: () => (budgets++ ? 600_000 : 1500) })
  await assert.rejects(failing, { code: "DESCRIPTION_PROVIDER_TIMEOUT", message: /^第 \d 章编稿失败：编稿等待超时/ })
  assert.deepEqual(readdirSync(join(root, "chapters")), ["c1", "c2", "c3"])
  for (const folder of ["c1", "c2", "c3"]) assert.ok(existsSync(join(root, "chapters", folder, "ai-attempt-1.log")))
})

test("an attached document lends its figure and its colour", async () => {
  const logo = join(root, "figure.png")
  await run("ffmpeg", ["-f", "lavfi", "-i", "color=0x3366ff:s=320x200", "-frames:v", "1", logo])
  const figure = `<figure><img src="data:image/png;base64,${readFileSync(logo, "base64")}"><figcaption>图 1 潮位</figcaption></figure>`
  const table =
    "<table><tr><th>港口</th><th>潮差（米）</th></tr><tr><td>甲</td><td>4</td></tr><tr><td>乙</td><td>6</td></tr></table>"
  tools.reply({ answer: film(undefined, { sourceFigure: "fig-1" }) })
  const id = await describe("讲讲潮汐", "潮汐.html", `<article><p>${TIDES}</p>${figure}${table}</article>`)
  const { status, error, settings } = await ended(id)
  assert.deepEqual([status, error], ["compiled", null])
  assert.match(tools.calls()[0].input, /- fig-1：图 1 潮位，320×200\n[\s\S]*- tab-1 → metrics-cards[\s\S]*品牌色：#3/)
  assert.equal(record(id, "storyboard.json").scenes[0].assets[0].slot, "figure")
  assert.notEqual(settings.theme.accent, "#C9F65A")
})
