/*
 * Saves edited storyboards and compares the returned job with what is then on disk. Each test
 * makes its own work, takes the editor's view or the stored board, changes it and hands it to
 * `saveStoryboard`. The fourth argument, where given, is what the editor had read: the common base
 * against which its changes and those made meanwhile are told apart. The last test holds that a
 * refusal leaves board and job untouched.
 */
import assert from "node:assert/strict"
import { readFileSync } from "node:fs"
import { readFile, symlink, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { after, test } from "node:test"
import type { Fields } from "../../../contracts/values.ts"
import { exclusive } from "../../base/processes/processing-lock.ts"
import { sceneSentences } from "../../scenes/board/registry.ts"
import { getJob, jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import { listJobVersions } from "../../workspace/versions/versions.ts"
import { createWork, openTestWorkspace } from "../work.fixture.ts"
import { readEditableStoryboard } from "./create-job.ts"
import { saveStoryboard } from "./storyboard-save.ts"

// The workspace is opened at once; what the call returns is the cleanup that runs at the end.
after(openTestWorkspace())

/**
 * Reads the disk, so the assertions see what was written and not what the save returned.
 */
const stored = async (id: string) => JSON.parse(await readFile(join(jobPath(id), "storyboard.json"), "utf8"))

test("an edited view is stored as a storyboard, and pauses and colours follow their sentence", async () => {
  const { id, settings } = await createWork()
  // This has to be the narration that the scene "tide" starts with, or pause and colours would
  // hang on an id that no sentence has.
  const [sentence] = sceneSentences("潮水一天涨落两次。")
  const point = { sceneId: "tide", sentenceId: sentence.id }
  const rangeThemes = [
    { id: "rt-1", start: { ...point, at: 0.2 }, end: { ...point, at: 0.8 }, theme: { text: "#112233" } },
  ]
  await patchJob(id, { settings: { ...settings, sentencePauses: { [sentence.id]: 1.5 }, rangeThemes } })

  const view = (await readEditableStoryboard(id))!
  const narration = "潮水一天涨落。两次！"
  view.title = "潮汐与月亮"
  view.scenes[0].narration = narration
  // The view holds the text twice, in the scene and in the editor's row. Both must change alike,
  // because a pause moves only when the rows add up to the saved narration.
  view.sentences.tide[0].text = narration
  const job = await saveStoryboard(id, view, { captionStyle: "box", shareUrl: null })

  const [first, last] = sceneSentences(narration)
  // One sentence became two, and the pause now follows the second, where the old one ended.
  assert.deepEqual(job.settings.sentencePauses, { [last.id]: 1.5 })
  const [{ start, end }] = job.settings.rangeThemes!
  // The range ran from 0.2 to 0.8 of one sentence. Those places mean nothing in the new text, so
  // it widens to the start of the first sentence and the end of the last.
  assert.deepEqual([start.sentenceId, start.at, end.sentenceId, end.at], [first.id, 0, last.id, 1])
  const { title, stage, stageKey, settingsNotices } = job
  assert.deepEqual(
    { title, stage, stageKey, settingsNotices, captions: job.settings.captionStyle },
    {
      title: "潮汐与月亮",
      stage: "修改已保存，更新画面后生效",
      stageKey: "storyboardSaved",
      settingsNotices: undefined,
      captions: "box",
    },
  )
  const board = await stored(id)
  // The order of the keys counts here, and the editor's `sentences` must be gone.
  assert.deepEqual(Object.keys(board), ["contractVersion", "title", "scenes"])
  assert.deepEqual(Object.keys(board.scenes[0]).sort(), [
    ...["component", "duration", "id", "narration", "sourceQuote", "title"],
  ])

  // This time the stored form is given, without the editor's rows.
  await saveStoryboard(id, { ...board, title: "又改" })
  // What stood there before the first edit can be restored.
  const { versions } = await listJobVersions(id)
  // Two saves leave a single version, and it is not the current one.
  assert.deepEqual(
    versions.map(({ current }) => current),
    [false],
  )
})

test("a save keeps what an agent has changed since the editor read, and asks where both changed the same", async () => {
  const { id, settings } = await createWork()
  const read = { storyboard: (await readEditableStoryboard(id))!, settings: (await getJob(id)).settings }
  const [first, second] = (await stored(id)).scenes
  const narration = "月亮与太阳一起引潮。"
  const [pause] = sceneSentences(narration)
  // The agent rewrites the second scene and also puts it first, so the merge has to match scenes
  // by id and not by position.
  const agents = { ...second, title: "引力", narration, hold: 1 }
  await writeFile(
    join(jobPath(id), "storyboard.json"),
    JSON.stringify({ ...(await stored(id)), scenes: [agents, first] }),
  )
  // This pause hangs on a sentence that the editor has never seen, and must not be lost for that.
  await patchJob(id, { settings: { ...settings, captionStyle: "box", sentencePauses: { [pause.id]: 2 } } })

  const view = structuredClone(read.storyboard)
  view.title = "潮汐与月亮"
  view.scenes[0].title = "涨与落"
  // Still holds the caption style that was read. Being equal to the base, it is no edit, so the
  // agent's "box" has to win.
  const edited = { ...read.settings, musicVolume: 0.5 }
  const job = await saveStoryboard(id, view, edited, read)
  const board = await stored(id)
  // The order and the second scene are the agent's; both titles that the editor changed are its
  // own.
  assert.deepEqual([job.title, board.scenes], ["潮汐与月亮", [agents, { ...first, title: "涨与落" }]])
  const { captionStyle, musicVolume, sentencePauses } = job.settings
  assert.deepEqual([captionStyle, musicVolume, sentencePauses], ["box", 0.5, { [pause.id]: 2 }])

  view.scenes[1].title = "月亮"
  const path = ["storyboard", "scenes", second.id, "title"]
  // The path names the scene by its id, since its position differs between the two sides.
  const conflict = { path, base: second.title, mine: "月亮", theirs: "引力" }
  await assert.rejects(saveStoryboard(id, view, edited, read), { code: "EDIT_CONFLICT", conflicts: [conflict] })
  assert.deepEqual(await stored(id), board)
  // A choice holds for what was seen.
  const choose = (theirs: string, take: "mine" | "theirs") => ({ ...read, choices: [{ path, theirs, take }] })
  // The stored title is "引力", not "旧", so this choice was made about something else and the
  // conflict is raised again.
  await assert.rejects(saveStoryboard(id, view, edited, choose("旧", "mine")), { code: "EDIT_CONFLICT" })
  await saveStoryboard(id, view, edited, choose("引力", "theirs"))
  // Taking theirs leaves the board just as the agent and the first save made it.
  assert.deepEqual(await stored(id), board)
  await saveStoryboard(id, view, edited, choose("引力", "mine"))
  // The scene that the editor has second is stored first, in the agent's order.
  assert.equal((await stored(id)).scenes[0].title, "月亮")
})

test("what later contracts added survives the editor", async () => {
  const { id } = await createWork()
  const lyrics = [{ text: "潮起", start: 0, end: 1 }]
  const added = {
    soundtrack: { assetId: "song", lyrics },
    palette: { primary: "#112233", colors: ["#112233"], source: "logo" },
  }
  const board = { ...(await stored(id)), ...added }
  Object.assign(board.scenes[0], { lyricRange: [0, 1], sourceFigure: "fig-1" })
  await writeFile(join(jobPath(id), "storyboard.json"), JSON.stringify(board))
  await saveStoryboard(id, (await readEditableStoryboard(id))!)
  // Nothing was edited, so the whole board must come back equal, with the added fields of the
  // board and of its first scene.
  assert.deepEqual(await stored(id), board)
})

test("a work that can have no versions is saved whole", async () => {
  const { id } = await createWork()
  const folder = jobPath(id)
  // A symbolic link among the scenes is what rules out a version here. The save must go through
  // all the same, with both title and settings.
  await symlink(join(folder, "source.txt"), join(folder, "scenes", "notes.txt"))
  const { title, settings } = await saveStoryboard(id, { ...(await stored(id)), title: "新" }, { captionStyle: "box" })
  assert.deepEqual([title, settings.captionStyle], ["新", "box"])
})

test("a save that is refused changes nothing", async () => {
  const { id } = await createWork()
  const board = await stored(id)
  // Compares the raw text, so even a rewrite with the same content but another layout or time
  // would show.
  const files = () => ["storyboard.json", "job.json"].map(name => readFileSync(join(jobPath(id), name), "utf8"))
  const before = files()
  const [first, second] = board.scenes
  // In order: a scene is missing, a setting has a value that is not allowed, an asset is chosen
  // for a scene that the board does not have, and two scenes share an id.
  const bad: [unknown, Fields, object][] = [
    [{ ...board, scenes: [first] }, {}, { status: 400 }],
    [board, { fps: 7 }, { code: "SETTINGS_INVALID" }],
    [board, { sceneAssets: { gone: { assetId: `${"a".repeat(24)}-${"b".repeat(12)}` } } }, { message: /不存在：gone/ }],
    [{ ...board, scenes: [first, { ...second, id: first.id }] }, {}, { message: /重复/ }],
  ]
  for (const [given, settings, error] of bad) await assert.rejects(saveStoryboard(id, given, settings), error)
  // The lock is held while the save is tried, so a valid board is refused as well, with 409.
  await exclusive(() => assert.rejects(saveStoryboard(id, board), { status: 409, code: "TASK_BUSY" }))
  assert.deepEqual(files(), before)
  assert.equal((await getJob(id)).stage, "等待生成")
})
