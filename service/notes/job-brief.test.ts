/*
 * Checks the sheet for agents in two ways: composed from input made in memory, to see what is left
 * out as a film grows, and written from files in a temporary work folder. The builders at the top
 * make scenes of two seconds and 60 frames, which the tests alter field by field. The tests share
 * the folder, and the last one needs it to have no timeline.json when it starts.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { after, test } from "node:test"
import type { TimelineIndex, TimelineScene } from "../../contracts/film/timeline-index.ts"
import { sha256 } from "../base/disk/digest.ts"
import { AGENT_INTENT_RULE } from "./handoff-texts.ts"
import {
  BRIEF_LIMITS,
  type BriefInput,
  buildJobBrief,
  composeJobBrief,
  pendingScenes,
  writeJobBrief,
} from "./job-brief.ts"

const workspace = mkdtempSync(join(tmpdir(), "job-brief-"))
process.env.PXN_WORKSPACE = workspace
process.env.PXN_DATA = join(workspace, "data")
after(() => rmSync(workspace, { recursive: true, force: true }))

const folder = join(workspace, "jobs", "w1")
const write = (path: string, value: unknown) => {
  mkdirSync(dirname(join(folder, path)), { recursive: true })
  writeFileSync(join(folder, path), typeof value === "string" ? value : JSON.stringify(value))
}

/**
 * The title holds a line break and a bar, either of which would break a table row if it reached
 * the sheet.
 */
const sceneAt = (index: number, fields: Partial<TimelineScene> = {}): TimelineScene => ({
  index,
  id: `s${index + 1}`,
  title: "潮汐\n为什么一天|两次",
  startFrame: index * 60,
  endFrame: index * 60 + 60,
  start: index * 2,
  end: index * 2 + 2,
  component: "scene.code",
  module: "tide",
  sourceFile: "scenes/tide.tsx",
  sentences: [{ id: `t${index + 1}`, text: "月亮拉着海水走。", start: index * 2, end: index * 2 + 2 }],
  captions: [],
  ...fields,
})

const timelineOf = (scenes: TimelineScene[]): TimelineIndex => ({
  ...{ version: 1, fps: 30, width: 1920, height: 1080, scenes },
  ...{ totalFrames: scenes.length * 60, totalSeconds: scenes.length * 2 },
})

const inputOf = (count: number): BriefInput => ({
  ...{ jobId: "w1", title: "潮汐", render: "r", report: null, settings: {}, notes: [], openReview: null },
  timeline: timelineOf(Array.from({ length: count }, (_, index) => sceneAt(index))),
  pending: new Map(),
  shots: new Map(),
})

test("a sheet gives up its sentences first, then modules, then scenes", () => {
  // One mark for each part that can go: the row of the first sentence, the module column and the
  // row of the first scene.
  const has = (text: string) => [/\| t1 \|/, /scenes\/tide\.tsx/, /\| s1 \|/].map(part => part.test(text))
  // With 40 scenes the complete sheet has 106 lines, within the 120, so there it is the bytes that
  // cost it the sentences. With 120 scenes the rows alone would use up the lines.
  for (const [count, kept] of [
    [4, [true, true, true]],
    [40, [false, true, true]],
    [60, [false, false, true]],
    [120, [false, false, true]],
  ] as const) {
    const text = buildJobBrief(inputOf(count))
    assert.deepEqual(has(text), kept, `${count} scenes`)
    assert.ok(text.split("\n").length - 1 <= BRIEF_LIMITS.lines && Buffer.byteLength(text) <= BRIEF_LIMITS.bytes)
    assert.ok(text.includes(AGENT_INTENT_RULE))
  }
  assert.match(composeJobBrief(inputOf(1), 0), /潮汐 为什么一天 两次/)
  // A voice may stay set while the narration is off, and then the sheet must not name it.
  const voiceIn = (narration: boolean) =>
    /配音 Vivian/.test(composeJobBrief({ ...inputOf(1), settings: { voice: "Vivian", narration } }, 0))
  assert.deepEqual([true, false].map(voiceIn), [true, false])
})

test("a scene is stale when its words, code or props have changed, not their form", async () => {
  write("scenes/tide.tsx", "old")
  const scene = sceneAt(0, { sourceSha256: sha256("old"), props: { speed: 1, colors: { a: 1, b: 2 } } })
  const board = (narration: string, props: object) => ({
    scenes: [{ id: "s1", narration, component: { id: "scene.code", params: { module: "tide", props } } }],
  })
  // The scene stands second in the timeline although its own index is 0, so the result has to be
  // found under its position, 1.
  const stale = async (storyboard: Record<string, unknown> | null) =>
    (await pendingScenes(folder, timelineOf([sceneAt(1), scene]), storyboard)).get(1)
  // Differs from the scene's props in the order of keys and by audioFeatures, neither of which is
  // an authored change.
  const same = { colors: { b: 2, a: 1 }, speed: 1, audioFeatures: [1] }
  assert.equal(await stale(board("月亮，拉着\n海水走", same)), undefined)
  assert.deepEqual(await stale(board("太阳拉着海水走", { speed: 2 })), ["旁白", "props"])
  write("scenes/tide.tsx", "new")
  // Without a storyboard the words and props cannot be compared, which leaves the code as the one
  // reason.
  assert.deepEqual(await stale(null), ["代码"])
})

test("the sheet is written beside the work, and only when it has changed", async () => {
  // The time index is the one file the sheet cannot do without.
  await assert.rejects(writeJobBrief("w1"), { code: "PROJECT_MISSING", status: 404 })
  write("timeline.json", timelineOf([sceneAt(0)]))
  write("job.json", { id: "w1", title: "月亮和海", status: "done", settings: {} })
  const note = { id: "n1", status: "queued", t: 1.5, sceneId: "s1", sentenceId: "t1", offset: 1.5, rect: null }
  const notes = [
    { ...note, kind: "visual", render: "r", note: "月亮改成太阳" },
    { ...note, id: "n2", kind: "text", render: "r", note: "已改好", status: "done" },
  ]
  write("review.json", { version: 1, notes })
  const first = await writeJobBrief("w1")
  const text = readFileSync(join(folder, "AGENTS.md"), "utf8")
  assert.deepEqual(first, {
    path: "jobs/w1/AGENTS.md",
    lines: text.split("\n").length - 1,
    bytes: Buffer.byteLength(text),
    written: true,
  })
  // The s flag lets the dots run across lines, so this also checks the order: title, picture, then
  // the note's row.
  assert.match(text, /月亮和海.*无可播放画面.*\| n1 \| 1\.50 \| queued \| s1 \| 月亮改成太阳 \|/s)
  assert.doesNotMatch(text, /已改好/)
  assert.equal(readFileSync(join(folder, "CLAUDE.md"), "utf8"), "@AGENTS.md\n")

  // The same modification time proves that an unchanged sheet is not written again.
  const { mtimeMs } = statSync(join(folder, "AGENTS.md"))
  assert.deepEqual(await writeJobBrief("w1"), { ...first, written: false })
  assert.equal(statSync(join(folder, "AGENTS.md")).mtimeMs, mtimeMs)
})
