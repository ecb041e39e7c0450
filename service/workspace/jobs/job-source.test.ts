/*
 * Runs the reading of code folders and the check for later changes against a real temporary
 * workspace. The tests run in order and share that workspace: the second reuses the film folder
 * that the first wrote, while the third has its own folder and plays one work through edits,
 * copying by hand, a removal and a move. Each of its steps builds on the files left by the one
 * before.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, renameSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { after, test } from "node:test"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { captureJobSource, checkJobSource, loadCodeDirInput } from "./job-source.ts"

const root = mkdtempSync(join(tmpdir(), "sorvane-source-"))
// Imports have already run by now, so the workspace must be looked up at each use and not once at
// load.
process.env.PXN_WORKSPACE = root
after(() => rmSync(root, { recursive: true }))

function write(name: string, content: unknown) {
  mkdirSync(dirname(join(root, name)), { recursive: true })
  writeFileSync(join(root, name), typeof content === "string" ? content : JSON.stringify(content))
}
/**
 * Gives undefined when there is no warning, which is how the tests below say that nothing changed.
 */
const files = async (job: object) => {
  const { warnings } = await checkJobSource(job as JobRecord)
  return warnings[0]?.files
}

test("a code folder is read with all its inputs and nothing else", async () => {
  // The leading byte order mark must not make the JSON invalid.
  write("film/storyboard.json", '\uFEFF{"title": "片"}')
  write("film/source.txt", "正文")
  // Both texts enter the snapshot, but source.txt wins as the source text.
  write("film/source.md", "# 旧")
  write("film/Card.tsx", "card")
  write("film/scenes/deep/Chart.tsx", "chart")
  write("film/scenes/notes.txt", "no")
  write("film/node_modules/x.tsx", "no")
  // A link back to its own parent: the walk sees a link and not a directory, so it does not follow
  // it.
  symlinkSync(join(root, "film/scenes"), join(root, "film/scenes/loop"))
  const { sourceSnapshot, ...input } = await loadCodeDirInput("film")
  const modules = { Card: "card" }
  assert.deepEqual(input, { codeDir: "film", modules, storyboard: { title: "片" }, sourceText: "正文" })
  const names = ["Card.tsx", "scenes/deep/Chart.tsx", "source.md", "source.txt", "storyboard.json"]
  assert.deepEqual(Object.keys(sourceSnapshot.files), names)
  assert.equal((await captureJobSource({ codeDir: root })).codeDir, ".")
})

test("unusable folders are refused by the field that named them", async () => {
  // Both files are broken, and the error names the storyboard because it is parsed first.
  write("broken/settings.json", "{")
  write("broken/storyboard.json", "{")
  await assert.rejects(loadCodeDirInput("broken"), {
    code: "CODE_DIR_JSON_INVALID",
    message: "storyboard.json 不是有效 JSON，请修正后重新提交",
    path: "codeDir.storyboard.json",
  })
  write("leaking/a.txt", "")
  // The folder itself lies inside the workspace; only the file behind the link does not, so each
  // file has to be checked too.
  symlinkSync("/etc/hostname", join(root, "leaking/source.txt"))
  for (const codeDir of ["film/../film", "leaking"]) {
    await assert.rejects(loadCodeDirInput(codeDir), { code: "PATH_OUTSIDE_WORKSPACE", path: "codeDir" })
  }
  await assert.rejects(loadCodeDirInput("nowhere"), { code: "FILE_NOT_FOUND", path: "codeDir" })
})

test("a work notices what changed in its folder and was not brought over", async () => {
  write("own/storyboard.json", { title: "一", scenes: [] })
  write("own/settings.json", { fps: 30 })
  write("own/source.md", "原文")
  write("own/Card.tsx", "1")
  const job = { id: "job-1", settings: { fps: 30, width: 1920 }, ...(await captureJobSource({ codeDir: "own" })) }
  assert.deepEqual(await checkJobSource(job as never), { warnings: [], nextActions: [] })

  // Spacing and key order differ from the captured file, but the fingerprint of the parsed JSON is
  // the same.
  write("own/storyboard.json", '{ "scenes": [],\n "title": "一" }')
  assert.equal(await files(job), undefined, "another form of the same JSON")
  write("own/Card.tsx", "2")
  write("own/settings.json", { fps: 60 })
  assert.deepEqual(await files(job), ["Card.tsx", "settings.json"])
  // A script at the top of the folder is kept under scenes/ in the work. With equal text there and
  // fps 60 in the settings, both edits count as brought over.
  write("jobs/job-1/scenes/Card.tsx", "2")
  write("jobs/job-1/source.txt", "原文")
  assert.deepEqual(await files({ ...job, settings: { fps: 60, width: 1920 } }), undefined, "brought over by hand")

  // A removed input is reported even though the work still holds its text as source.txt. Card.tsx
  // and settings.json now match the work, so source.md stands alone.
  rmSync(join(root, "own/source.md"))
  const { warnings, nextActions } = await checkJobSource({ ...job, settings: { fps: 60 } } as never)
  assert.deepEqual([warnings[0].code, warnings[0].files], ["CODE_DIR_NEWER", ["source.md"]])
  assert.equal(warnings[0].hint, '使用 make_video({jobId:"job-1",codeDir:"own"}) 同步来源后重编。')
  assert.deepEqual(nextActions[0].arguments, { jobId: "job-1", codeDir: "own" })

  renameSync(join(root, "own"), join(root, "moved"))
  const gone = await checkJobSource(job as never)
  assert.deepEqual([gone.warnings[0].code, gone.nextActions], ["CODE_DIR_UNAVAILABLE", []])
})
