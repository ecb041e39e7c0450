/*
 * Runs createJob, createTextJob and readEditableStoryboard against a real temporary workspace on
 * disk, with stubs in place of the steps that would load other modules. The creation tests look at
 * the returned record, the files in the work's folder or the error. All tests share one workspace
 * and run in the order written, so the first can expect an exact list of works, while those about
 * refusals compare a listing taken before with one taken after.
 */
import assert from "node:assert/strict"
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { jobsDir, uploadsDir } from "../../base/disk/paths.ts"
import { listJobs } from "../../workspace/jobs/job-store.ts"
import { type CreationSteps, createJob, createTextJob, readEditableStoryboard } from "./create-job.ts"

const root = mkdtempSync(join(tmpdir(), "sorvane-create-"))
// Static imports are evaluated before this line, so the variables are in place for the first call
// into those modules, not for their loading.
process.env.PXN_WORKSPACE = join(root, "workspace")
process.env.PXN_DATA = join(root, "data")
after(() => rmSync(root, { recursive: true }))

/**
 * Each step of CreationSteps has a stub here, so none of the dynamic imports behind the defaults
 * runs.
 */
const steps: Partial<CreationSteps> = {
  resolveTemplateSettings: async (base, supplied) => ({
    template: { id: "general" },
    settings: { ...base, ...supplied },
  }),
  extractDocument: file => readFile(file, "utf8"),
  cleanText: async text => text.trim(),
  // Every creation that succeeds below does so despite this rejection, which shows that missing
  // pictures don't stop a work.
  snapshotDocumentImages: () => Promise.reject(new Error("no pictures")),
  prepareStoryboard: async board => ({ board: board as object, settings: { targetSeconds: 45 } }),
  renderBoard: async (board, settings) => ({ board, settings }),
  resolveBoardAssets: async () => ({}),
  recommendMusic: async () => null,
  assignOutroStyle: async () => "lamp",
}
const document = join(root, "Report.PDF")
writeFileSync(document, "正文")
/**
 * Counts bare folders too, which listJobs leaves out when they hold no record.
 */
const folders = () => (existsSync(jobsDir()) ? readdirSync(jobsDir()) : [])

test("a document becomes a queued work with its own copy", async () => {
  const first = await createJob(document, {}, undefined, undefined, {}, steps)
  // The values that differ from run to run are taken out, so the rest can be compared whole: an
  // unexpected key such as hasStoryboard would fail the test.
  const { id, createdAt, updatedAt, processingOwner, settings, ...record } = first
  assert.match(id, /^\d{14}-[0-9a-f]{6}$/)
  assert.equal(processingOwner?.pid, process.pid)
  assert.deepEqual(record, {
    schemaVersion: 2,
    title: "Report.PDF",
    originalName: "Report.PDF",
    inputFile: `${id}/source.pdf`,
    templateSnapshot: { id: "general" },
    status: "queued",
    stage: "等待生成",
    stageKey: "queued",
    progress: 0,
    outroStyleAssigned: "lamp",
  })
  assert.equal(readFileSync(join(jobsDir(), id, "source.pdf"), "utf8"), "正文")

  // Only rotateOutro is switched off, so this work still appears in listJobs. The path in the
  // given name is cut down to its last part.
  const hidden = await createJob(document, {}, "../新 稿.md", undefined, { rotateOutro: false }, steps)
  assert.deepEqual([hidden.title, "outroStyleAssigned" in hidden], ["新 稿.md", false])
  assert.deepEqual((await listJobs()).map(job => job.id).sort(), [id, hidden.id].sort())
})

test("a work may begin with a storyboard, and one that is refused leaves nothing behind", async () => {
  const board = { title: "片", scenes: [] }
  const job = await createJob(document, { targetSeconds: 90 }, undefined, board, {}, steps)
  const file = (name: string) => readFileSync(join(jobsDir(), job.id, name), "utf8")
  assert.deepEqual(JSON.parse(file("storyboard.json")), board)
  assert.equal(file("source.txt"), "正文")
  // The caller asked for 90 seconds, but the storyboard step answered 45, and its settings win.
  assert.deepEqual([job.hasStoryboard, job.settings.targetSeconds, job.musicRecommendation], [true, 45, null])

  const before = folders()
  const refuse = { ...steps, prepareStoryboard: () => Promise.reject(new Error("分镜不对")) }
  await assert.rejects(createJob(document, {}, undefined, board, {}, refuse), { message: "分镜不对" })
  // Settings are validated before the folder is made, as is the storyboard, so neither refusal
  // adds a folder.
  await assert.rejects(createJob(document, { fps: -1 } as object, undefined, undefined, {}, steps), {
    code: "SETTINGS_INVALID",
  })
  assert.deepEqual(folders(), before)
})

test("a failed asset check leaves a folder that is no work", async () => {
  const known = (await listJobs()).length
  // This step runs after the folder and the copy exist but before job.json is written, so works
  // are counted here instead of folders.
  const refuse = { ...steps, resolveBoardAssets: () => Promise.reject(new Error("缺图")) }
  await assert.rejects(createJob(document, {}, undefined, { scenes: [] }, {}, refuse), { message: "缺图" })
  assert.equal((await listJobs()).length, known)
})

test("pasted text is kept with what the user says about its source", async () => {
  const text = "字".repeat(40)
  // Slashes become underscores only in the file name; the header and the metadata keep them.
  const input = { text: `\n${text}\n`, title: " 甲/乙\\丙 ", sourceName: null, sourceUrl: "https://example.com/a" }
  const job = await createTextJob(input, {}, steps)
  assert.equal(job.title, "甲_乙_丙.txt")
  assert.equal(
    readFileSync(join(jobsDir(), job.id, "source.txt"), "utf8"),
    `标题：甲/乙\\丙\n来源网址（未自动访问）：https://example.com/a\n\n${text}`,
  )
  assert.deepEqual(job.sourceMetadata, {
    title: "甲/乙\\丙",
    sourceName: "",
    sourceUrl: "https://example.com/a",
    publishedAt: "",
    inputKind: "text",
    urlFetched: false,
  })
  assert.equal((await createTextJob({ text }, {}, steps)).title, "粘贴的文章.txt")
})

test("pasted text that can't be used is refused with the reason, and no copy stays", async () => {
  const text = "字".repeat(60_000)
  // The long text is exactly at the limit, so it passes alone. With the title, the header line of
  // 4 characters and two line breaks make 60006. The 201-character title comes with a bad address
  // to show that lengths are checked first.
  const cases: [input: any, message: string][] = [
    [undefined, "请粘贴新闻或文章正文"],
    [{ text: 7 }, "请粘贴新闻或文章正文"],
    [{ text: "字".repeat(39) }, "正文需要40～60000字符，不会静默截断"],
    [{ text: `${text}字` }, "正文需要40～60000字符，不会静默截断"],
    [{ text, title: "题".repeat(201), sourceUrl: "x" }, "来源信息过长或格式无效"],
    [{ text, publishedAt: 2026 }, "来源信息过长或格式无效"],
    [{ text, sourceUrl: "example" }, "来源网址需要完整的http或https网址"],
    [{ text, sourceUrl: "ftp://example.com" }, "来源网址只支持http或https"],
    [{ text, title: "题" }, "正文与来源信息合计不能超过60000字符"],
  ]
  const before = folders()
  for (const [input, message] of cases) await assert.rejects(createTextJob(input, {}, steps), { message })
  // The text passes its own checks here, so the failure comes from inside createJob, once the
  // temporary document is in use.
  const failing = { ...steps, resolveTemplateSettings: () => Promise.reject(new Error("模板")) }
  await assert.rejects(createTextJob({ text }, {}, failing), { message: "模板" })
  assert.deepEqual(folders(), before)
  mkdirSync(uploadsDir(), { recursive: true })
  assert.deepEqual(readdirSync(uploadsDir()), [])
})

test("a storyboard that can't be brought up to date opens as it is, with a warning", async () => {
  assert.equal(await readEditableStoryboard("nothing"), null)
  mkdirSync(join(jobsDir(), "lost"), { recursive: true })
  // There is a storyboard but no job.json beside it, so the settings for a migration can't be had.
  // The old warning must stay ahead of the new one.
  writeFileSync(join(jobsDir(), "lost", "storyboard.json"), JSON.stringify({ title: "片", warnings: ["旧"] }))
  const board = await readEditableStoryboard("lost")
  assert.deepEqual([board?.title, board?.warnings[0]], ["片", "旧"])
  assert.equal(board?.warnings[1].code, "STORYBOARD_MIGRATION_FAILED")
})
