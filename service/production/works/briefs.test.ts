/*
 * Runs the whole life of a brief against real files: naming, options, creation, listing, damage,
 * update, deletion and the link to a work. All tests share one temporary workspace, while the
 * briefs folder in it is cleared before each of them. Refusals are compared by their exact message
 * and mostly by status too, so a changed wording or a changed order of checks shows up here.
 */
import assert from "node:assert/strict"
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, beforeEach, test } from "node:test"
import {
  type BriefInput,
  briefOptions,
  briefsState,
  completeBriefsForJob,
  createBrief,
  deleteBrief,
  getBrief,
  linkBriefToJob,
  listBriefs,
  sanitizeBriefName,
  updateBrief,
} from "./briefs.ts"

const workspace = mkdtempSync(join(tmpdir(), "briefs-"))
// Static imports have run by now. That is early enough, because briefs.ts asks for the workspace
// folder only when one of its functions is called.
process.env.PXN_WORKSPACE = workspace
process.env.PXN_DATA = join(workspace, "data")
const briefs = join(workspace, "briefs")
// Each test starts without the folder itself, not merely with an empty one; the check that refused
// input creates nothing depends on it.
beforeEach(() => rmSync(briefs, { recursive: true, force: true }))
after(() => rmSync(workspace, { recursive: true, force: true }))

/**
 * Puts a source document beside the briefs folder, so it is not cleared between tests and the same
 * name is overwritten.
 */
const document = (name: string, text: string) => {
  const path = join(workspace, name)
  writeFileSync(path, text)
  return path
}

test("a document keeps its name as far as that is safe", () => {
  // Each pair shows one rule: folders dropped, forbidden signs replaced, device names and the
  // record's own name avoided, dots at either end removed or replaced. "console.md" stays, as
  // "con" counts only before a dot or the end, and "..." has nothing left, so it becomes "source".
  const names: [string, string][] = [
    ["C:\\资料\\月报.pdf", "月报.pdf"],
    ["a:b?.pdf", "a_b_.pdf"],
    ["con.TXT", "source.TXT"],
    ["..hidden.md", "_hidden.md"],
    ["Brief.JSON", "source.JSON"],
    ["notes.md. .", "notes.md"],
    ["console.md", "console.md"],
    ["...", "source"],
  ]
  for (const [name, safe] of names) assert.equal(sanitizeBriefName(name), safe)
})

test("options are the user's choices over the defaults", () => {
  const defaults = { style: "agent", sound: "agent", language: "auto", duration: "agent" }
  // Neither the empty budget nor the unknown key may appear in the result; strict deepEqual would
  // notice even an undefined key.
  const given = { style: "story", budget: "", extra: 1 } as const
  assert.deepEqual(briefOptions(given), { ...defaults, style: "story" })
  assert.equal(briefOptions({ language: "zh-Hans-CN", budget: "不超过十元" }).budget, "不超过十元")
  // The second row has two faults, and the sound is named because the choices are checked before
  // the language. "AUTO" is no language code either: the first part has two or three letters.
  const refused: [unknown, string][] = [
    [[], "简报选项需要是对象"],
    [{ sound: "loud", language: "?" }, "简报 sound 选项无效"],
    [{ language: "chinese" }, "简报语言需要是 auto 或语言码"],
    [{ language: "AUTO" }, "简报语言需要是 auto 或语言码"],
    [{ budget: 10 }, "简报预算需要是文字"],
  ]
  for (const [options, message] of refused)
    assert.throws(() => briefOptions(options as object), { message, status: 400 })
})

test("an idea is stored with its first sentence as title", async () => {
  // The blanks around the idea stay in the stored text and vanish only from the title, which ends
  // at the first full stop.
  const text = " 讲讲潮汐为什么一天两次。给小学生看 "
  const brief = await createBrief({ text, reference: { id: "S107", title: "月相" } })
  assert.match(brief.id, /^\d{14}-[0-9a-f]{6}$/)
  assert.deepEqual([brief.title, brief.status, brief.destination], ["讲讲潮汐为什么一天两次", "pending", "agent"])
  const path = join(briefs, brief.id, "source.txt")
  assert.deepEqual(brief.source, { kind: "text", name: "source.txt", path, text })
  assert.equal(readFileSync(path, "utf8"), text)
  // What was answered at creation equals what is read back from disk.
  assert.deepEqual(await getBrief(brief.id), brief)
  // Thirty characters without a stop are cut to 24.
  assert.equal((await createBrief({ text: "月".repeat(30) })).title, "月".repeat(24))
  assert.equal((await createBrief({ text: "x", title: " 潮汐 " })).title, "潮汐")
})

test("a document is copied, and a name that says nothing gives way to its first line", async () => {
  // The file name says something, so the heading inside is not used. The text given along with a
  // file is kept as a note.
  const report = document("Quarterly report.md", "# 一季度\n")
  const named = await createBrief({ file: { path: report }, text: "重点讲利润" })
  const { kind, name, text } = named.source
  assert.deepEqual([named.title, kind, name, text], ["Quarterly report", "file", "Quarterly report.md", "重点讲利润"])
  const body = `## 为什么夏天会下冰雹 ##\n\n${"积雨云里的上升气流很强。".repeat(8)}`
  // The original name decides, not the path. It is a generic name with a number in brackets, so
  // the first line becomes the title, without the heading signs on both sides.
  const generic = { path: document("upload-1.md", body), originalName: "新建文本文档 (2).md" }
  const titled = await createBrief({ file: generic })
  assert.deepEqual([titled.title, "text" in titled.source], ["为什么夏天会下冰雹", false])
  assert.equal(readFileSync(titled.source.path, "utf8"), body)
  // The content is no real docx and cannot be read, so the first line of the note steps in.
  const unreadable = { path: document("untitled-2.docx", "no archive") }
  assert.equal((await createBrief({ file: unreadable, text: "口播稿\n第二行" })).title, "口播稿")
})

test("bad input is refused in order and leaves nothing behind", async () => {
  const link = join(workspace, "link.md")
  symlinkSync(document("real.md", "x"), link)
  const file = (path: string, originalName?: unknown) => ({ file: { path, originalName } })
  // Several rows hold two faults at once; the message belongs to the one that is checked first.
  // The third value is the status where it is not 400.
  const refused: [object, string, number?][] = [
    [{ destination: "moon", text: 1 }, "简报去向无效"],
    [{ text: 1, title: 1 }, "简报正文需要是文字"],
    [{ title: 1, options: [] }, "简报标题需要是文字"],
    [{ options: [], reference: {} }, "简报选项需要是对象"],
    [{ reference: { id: "X1", title: "" } }, "参考编号或标题无效"],
    [{ text: " " }, "请选择文档或填写视频想法"],
    [file("a.md", 1), "源文档需要是绝对路径"],
    [file("/a.md", 1), "源文件名无效"],
    [file("/a.exe"), "支持 PDF、Word（docx）、Markdown、TXT 和 HTML 文档"],
    [file("/nowhere/a.md"), "源文档不存在", 404],
    [file(link), "源文档需要是普通文件"],
  ]
  for (const [input, message, status = 400] of refused) {
    await assert.rejects(createBrief(input as BriefInput), { message, status })
  }
  // Every check runs before the first folder is made, so not even the briefs folder exists.
  assert.equal(existsSync(briefs), false)
  // This name passes the checks but takes 303 bytes in UTF-8, more than the 255 many file systems
  // allow. The copy fails after the brief's folder was made, and that folder must be gone again.
  await assert.rejects(createBrief({ file: { path: document("a.md", "x"), originalName: `${"长".repeat(100)}.md` } }))
  assert.deepEqual(readdirSync(briefs), [])
})

test("the list shows what can be read and stops at what was tampered with", async () => {
  assert.deepEqual(await briefsState(), { briefs: [], briefCount: 0 })
  const stored = [await createBrief({ text: "一" }), await createBrief({ text: "二" })]
  for (const [day, brief] of stored.entries()) {
    // Both were created within moments, so fixed dates make the order certain: the second day
    // comes first.
    const dated = { ...brief, createdAt: `2026-01-0${day + 1}T00:00:00.000Z` }
    writeFileSync(join(briefs, brief.id, "brief.json"), JSON.stringify(dated))
  }
  // A folder without a record is passed over, as if the brief had just been deleted.
  mkdirSync(join(briefs, "empty"))
  mkdirSync(join(briefs, "not a brief"))
  assert.deepEqual(
    (await listBriefs()).map(({ title }) => title),
    ["二", "一"],
  )
  // The link turns the same folder into one that was changed by hand, and the whole list is
  // refused instead of skipping it.
  symlinkSync("/etc/hostname", join(briefs, "empty", "brief.json"))
  await assert.rejects(listBriefs(), { message: "简报目录或文件无效", status: 400 })
})

test("a damaged brief is left out of the list and can be deleted", async () => {
  const sound = await createBrief({ text: "Why the sea has tides" })
  // The first two are not valid JSON; the other two are, but hold no id.
  for (const content of ["", '{"id":', "null", "{}"]) {
    const { id } = await createBrief({ text: "潮汐" })
    const file = join(workspace, "briefs", id, "brief.json")
    writeFileSync(file, content)
    // Each round deletes its damaged brief at the end, so only the sound one is ever listed.
    assert.deepEqual(await listBriefs(), [sound])
    // Listing must not repair or rewrite the damaged file.
    assert.equal(readFileSync(file, "utf8"), content)
    await deleteBrief(id)
    assert.ok(!existsSync(file))
  }
})

test("an update changes what it names", async () => {
  const { id } = await createBrief({ text: "一", options: { style: "story" } })
  // A blank title keeps the old one, and the options are merged: the style from the creation stays
  // beside the new sound.
  const updated = await updateBrief(id, { title: "  ", options: { sound: "silent" } })
  assert.deepEqual([updated.title, updated.options.style, updated.options.sound], ["一", "story", "silent"])
  const refused: [object, string][] = [
    [{ source: {} }, "简报更新字段无效"],
    [{ title: 1, status: "?" }, "简报标题需要是文字"],
    [{ options: [] }, "简报选项需要是对象"],
    [{ status: "lost" }, "简报状态无效"],
    [{ jobId: "../x" }, "关联作品编号无效"],
  ]
  for (const [patch, message] of refused) await assert.rejects(updateBrief(id, patch), { message, status: 400 })
  assert.deepEqual(await deleteBrief(id), { ok: true })
  // A second deletion is told that the brief is gone, not that all went well.
  await assert.rejects(deleteBrief(id), { message: "找不到这份任务简报", status: 404 })
  await assert.rejects(getBrief("../x"), { message: "无效的简报编号", status: 400 })
})

test("a brief is done once its own work is delivered, whichever comes first", async () => {
  const { id } = await createBrief({ text: "一" })
  // The third argument stands for the answer to whether the work is already delivered.
  const link = async (work: string, delivered: boolean) => {
    const { status, jobId } = await linkBriefToJob(id, work, async () => delivered)
    return [status, jobId]
  }
  assert.deepEqual(await link("a", false), ["linked", "a"])
  // A delivery of another work leaves the brief open.
  await completeBriefsForJob("b")
  assert.equal((await getBrief(id)).status, "linked")
  await completeBriefsForJob("a")
  // Linking the same work again does not undo its "done".
  assert.deepEqual(await link("a", false), ["done", "a"])
  // Another work opens the brief again. Going back to "a" does not bring its old "done" with it;
  // only a delivery does.
  assert.deepEqual(await link("b", false), ["linked", "b"])
  assert.deepEqual(await link("a", false), ["linked", "a"])
  assert.deepEqual(await link("a", true), ["done", "a"])

  // With a file in place of the folder the list cannot be read, and the call must still end
  // without an error.
  rmSync(briefs, { recursive: true })
  writeFileSync(briefs, "")
  await completeBriefsForJob("a")
})
