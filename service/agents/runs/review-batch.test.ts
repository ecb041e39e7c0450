/*
 * Checks how open notes reach an agent, first as text and then through tools that are started.
 * Small shell scripts stand in for the command-line tools, so real processes run with a real
 * folder, input and exit code. The statuses of the notes are read back after each step, since they
 * show what was queued, taken up or given back. The last test looks at the command lines alone and
 * starts nothing.
 */
import assert from "node:assert/strict"
import { chmodSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { currentProcessOwner } from "../../base/processes/process-table.ts"
import { edit, foreignNote, load, newWork, notesWorkspace, save, until, videoWork } from "../../notes/notes.fixture.ts"
import { addReviewNote, updateReviewNote } from "../../notes/review-notes.ts"
import { readReviewResponse } from "../../notes/review-response.ts"
import { agentInvocation, batchActive } from "./agent-invocation.ts"
import { reviewBatch } from "./review-batch.ts"

const root = notesWorkspace()
const statuses = async (id: string) => (await readReviewResponse(id)).notes.map(({ status }) => status)

test("the text names notes as the file does, and only what was copied is queued", async () => {
  const { id, file } = videoWork(join(root, "media/clip.mp4"))
  // A work with no open notes is refused even when just the text is asked for.
  await assert.rejects(reviewBatch(id, {}), { code: "NO_NOTES" })
  await addReviewNote(id, { start: 1, end: 2.5, note: "月亮\n再大一点", rect: [0, 0.5, 1, 0.5] })
  // The times show rounding to tenths with a carry: 59.99 becomes 01:00.0 and not 00:60.0, and
  // 75.25 becomes 01:15.3.
  const target = { time: { start: 59.99, end: 75.25 }, images: { frame: "f.png", size: 3 } }
  edit(file, open => open.notes.push({ ...foreignNote("a", "太快"), target }))
  const { text, ids } = await reviewBatch(id, { note: " 今天改完 " })
  const lines = [
    ...["今天改完", `video-review/0.1 · ${id}`, `批注文件：${file}（图片路径相对此文件）`, "视频：clip.mp4", ""],
    ...["#n1 [00:01.0–00:02.5] 月亮", "再大一点", '  画框：{"x":0,"y":0.5,"w":1,"h":0.5}'],
    ...["#a [01:00.0–01:15.3] 太快", "  frame: f.png", ""],
  ]
  // The note that the file calls "a" is n2 in the store: the text uses the first name, the
  // returned ids the second. The last four lines of the text are left out of the comparison.
  assert.deepEqual([text.split("\n").slice(0, -4), ids], [lines, ["n1", "n2"]])

  for (const [request, message] of [
    [[], "批量交接参数须是对象"],
    [{ ids: ["a", "a"] }, "批量交接参数无效"],
    [{ send: "sh" }, "Agent 只能选择 codex、claude 或 gemini"],
    [{ ids: ["a", "n2"] }, "所选批注编号指向同一条批注"],
    [{ ids: ["n7"], queue: true }, "所选批注已变化，请刷新后重新选择"],
    [{ queue: true, expectedText: text }, "批注内容已变化，请重新复制后送出"],
  ] as const) {
    await assert.rejects(reviewBatch(id, request), { message })
  }
  // A note written after the copy changes nothing for the chosen ids, so the expected text still
  // matches and this note stays open.
  await addReviewNote(id, { t: 3, note: "其间写的" })
  // The ids came from an earlier result and are the store's own, hence internalIds.
  await reviewBatch(id, { ids, note: "今天改完", queue: true, expectedText: text }, { internalIds: true })
  assert.deepEqual(await statuses(id), ["queued", "queued", "open"])
})

test("a tool is started in the user's folder, one at a time, and its end settles no note", async t => {
  const path = process.env.PATH
  t.after(() => Object.assign(process.env, { PATH: path }))
  // With just this folder on the path, a tool exists when the test has installed it. The scripts
  // set the old path again, because they need cat, sed and sleep.
  process.env.PATH = join(root, "bin")
  const install = (name: string, script: string) => {
    save(join(root, "bin", name), `#!/bin/sh\nPATH='${path}'\n${script}`)
    chmodSync(join(root, "bin", name), 0o755)
  }
  const project = join(root, "project")
  const { id, folder } = videoWork(join(project, "clip.mp4"))
  const batchRun = () => load(join(folder, "review-batch-run.json"))
  await addReviewNote(id, { t: 1, note: "月亮再大一点" })
  // This refusal comes after the work was claimed, so the later send also shows that the claim was
  // released.
  await assert.rejects(reviewBatch(id, { send: "codex" }), { code: "CLI_NOT_INSTALLED" })
  await assert.rejects(reviewBatch(id, { send: "codex" }, { canRunAgent: () => false }), { status: 403 })

  // The script keeps what it was told and waits for the file "finish". It waits only while
  // clip.mp4 is in its current folder: started elsewhere it would end at once, and the second send
  // would not find it running.
  install("codex", "cat > told; while [ -e clip.mp4 ] && [ ! -e finish ]; do sleep 0.02; done")
  const { text, provider } = await reviewBatch(id, { send: "codex" }, { background: true })
  assert.deepEqual((await readReviewResponse(id)).batchRun, { status: "running", provider })
  await assert.rejects(reviewBatch(id, { send: "codex" }), { code: "AGENT_RUNNING" })
  assert.ok(batchActive.has(id))
  save(join(project, "finish"), "")
  await until(() => !batchActive.has(id))
  // The tool ended well, yet its note is still queued: an exit is no answer.
  assert.deepEqual([batchRun().status, await statuses(id)], ["exited", ["queued"]])
  assert.equal(readFileSync(join(project, "told"), "utf8"), text)

  // It obeys the settings of the folder that it starts in. It has taken up one of the two notes before it fails: the other
  // one can be sent again.
  await updateReviewNote(id, "n1", { status: "open" })
  await addReviewNote(id, { t: 2, note: "慢一点" })
  // The script repeats its prompt on stderr, marks the first queued note as working and exits with
  // 3. It prints its own message only if its folder is empty and the trust variable is "true", so
  // the expected error proves both.
  install(
    "gemini",
    `cat >&2; echo >&2; sed -i '0,/"queued"/s//"working"/' '${join(project, "clip.mp4.review.json")}'
    [ "$GEMINI_CLI_TRUST_WORKSPACE:$(ls -A)" = true: ] && echo "额度用完了 $*" >&2; exit 3`,
  )
  const failed = { message: /^Gemini 调用失败：额度用完了 .*--include-directories .*project / }
  // In the first round n1 is taken up and n2 given back as open. The second round sends n2 alone,
  // which is taken up too, so nothing is left to give back.
  for (const expected of [
    ["working", "open"],
    ["working", "working"],
  ]) {
    await assert.rejects(reviewBatch(id, { send: "gemini" }), failed)
    assert.match((await readReviewResponse(id)).batchRun?.message ?? "", failed.message)
    assert.deepEqual([await statuses(id), batchRun().status, batchActive.has(id)], [expected, "failed", false])
  }
})

test("notes are given back when the process that waited for the tool has died", async () => {
  const { id, folder } = newWork()
  for (const note of ["月亮再大一点", "慢一点"]) await addReviewNote(id, { t: 1, note, status: "queued" })
  const run = (owner: object) => ({ status: "running", provider: "codex", owner, ids: ["n1"] })
  // The owner is this living process, so the record stands and both notes stay queued.
  save(join(folder, "review-batch-run.json"), run(currentProcessOwner()))
  assert.deepEqual(await statuses(id), ["queued", "queued"])
  // The same process number with another birth is another process. Only n1, which the record
  // lists, is given back; n2 stays queued.
  save(join(folder, "review-batch-run.json"), run({ ...currentProcessOwner(), birth: "another" }))
  assert.deepEqual(await statuses(id), ["open", "queued"])
  assert.equal((await readReviewResponse(id)).batchRun?.status, "failed")
})

test("each tool gets pictures, folders and model in its own way", async () => {
  const { folder: workspace } = newWork()
  const images = [join(workspace, "a.png"), join(workspace, "../b.png")]
  for (const image of images) save(image, "png")
  const request = { workspace, prompt: "改", images, model: "m1", extraDirs: ["/x"], outputSchema: { type: "object" } }
  const line = async (provider: string, more = {}) =>
    (await agentInvocation(provider, { ...request, ...more })).args.join(" ")
  // The lone dash at the end makes codex read its prompt from standard input.
  assert.ok((await line("codex-cli", { outputFile: "o" })).endsWith(`--image ${images.join(" ")} -o o --add-dir /x -`))
  assert.match(
    await line("claude-cli"),
    /--json-schema \{"type":"object"\} .*Grep --max-turns 60 --add-dir \/x .*--model m1$/,
  )
  // A run of the application has none of its tools; whoever works in the user's project has them, without being asked.
  process.env.CODEX_HOME = workspace
  save(join(workspace, "config.toml"), "[mcp_servers.sorvane]\n")
  const ownTools = { "codex-cli": /sorvane.enabled=false/, "claude-cli": /--strict-mcp/, "gemini-cli": /--allowed-mcp/ }
  // An output schema marks a run of the application: with it the servers are shut out, without it
  // they stay.
  for (const [provider, without] of Object.entries(ownTools)) {
    assert.match(await line(provider), without)
    assert.doesNotMatch(await line(provider, { outputSchema: undefined }), without)
  }
  const direct = await line("claude-cli", { outputSchema: undefined })
  assert.match(direct, /--verbose --permission-mode .*Grep,Bash .*--setting-sources user --allowedTools mcp__sorvane,/)
  // A model name that begins with dashes would be read as an option, so it has to vanish together
  // with --model.
  for (const provider of ["claude-cli", "gemini-cli"])
    assert.doesNotMatch(await line(provider, { model: "--yolo" }), /--model|yolo/)
  // Claude gets its pictures inside the message, in base64; Gemini gets paths relative to the
  // workspace, to open by itself.
  const { content } = JSON.parse((await agentInvocation("claude-cli", request)).input).message
  assert.deepEqual(
    content.map((item: any) => item.text ?? atob(item.source.data)),
    ["改", "png", "png"],
  )
  assert.equal((await agentInvocation("gemini-cli", request)).input, "改\n截图（用 read_file 查看）：a.png ../b.png")
  await assert.rejects(agentInvocation("other", request), { code: "AGENT_UNSUPPORTED" })
})
