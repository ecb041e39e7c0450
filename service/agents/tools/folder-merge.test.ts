// The user edits a work in the page while an agent edits the folder that it was made from, and submits that again.
import assert from "node:assert/strict"
import { readFile, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { afterEach, beforeEach, test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import type { Fields } from "../../../contracts/values.ts"
import { readJson } from "../../base/common.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { openTestWorkspace } from "../../production/work.fixture.ts"
import { readEditableStoryboard } from "../../production/works/create-job.ts"
import { prepareSave, saveStoryboard, withSaveLock } from "../../production/works/storyboard-save.ts"
import { createJobService } from "../../tasks/job-service.ts"
import { getJob, jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import { listJobVersions, snapshotJobVersion } from "../../workspace/versions/versions.ts"
import { type Agent, boardOf, inProcessAgent, SMALL, sceneCode, writeCodeFolder } from "../mcp/agent.fixture.ts"

let leave: () => void
let service: ReturnType<typeof createJobService>
let agent: Agent
let jobId: string

beforeEach(async () => {
  leave = openTestWorkspace()
  // Production is replaced by a stub: it snapshots the work under the source that the queue passes
  // on and marks it compiled, so that a submission leaves a version and a finished job without
  // anything being drawn.
  service = createJobService({
    async produce(id, options) {
      await snapshotJobVersion(id, { source: (options as { versionSource: string }).versionSource })
      await patchJob(id, { status: "compiled", stage: "画面已编译" })
    },
  })
  agent = await inProcessAgent({ service })
  await writeCodeFolder("film")
  // This first submission is what later ones are compared with: each test starts from a work that
  // the folder and the page agree on.
  jobId = (await agent.call("make_video", { codeDir: "film", waitMs: 30_000 })).jobId
})
afterEach(async () => {
  // A job still queued would go on writing to a workspace that is being left.
  while (service.queued.size) await new Promise(resolve => setTimeout(resolve, 5))
  await agent.close()
  leave()
})

const board = () => readJson(join(jobPath(jobId), "storyboard.json"))
const code = (module: string) => readFile(join(jobPath(jobId), "scenes", `${module}.tsx`), "utf8")

/** As the page does it: the whole view, and all settings. */
async function userEdits(edit: (view: any, settings: any) => void) {
  // Cloned, since the edit changes its arguments in place and must not reach objects that others
  // may hold.
  const view = structuredClone(await readEditableStoryboard(jobId))
  const settings = structuredClone((await getJob(jobId)).settings)
  edit(view, settings)
  await saveStoryboard(jobId, view, settings)
}

const folderFile = (name: string) => join(workspaceDir(), "film", name)

/** With these files changed. Answers which of the user's edits the agent is told of. */
async function resubmit(files: Record<string, unknown>, args = {}) {
  // Files that are not named stay as the last call left them, so the folder's changes add up over
  // a test.
  for (const [name, content] of Object.entries(files)) {
    await writeFile(folderFile(name), typeof content === "string" ? content : JSON.stringify(content))
  }
  const { warnings = [] } = await agent.call("make_video", { jobId, codeDir: "film", waitMs: 30_000, ...args })
  // Other warnings are dropped, so an empty answer means only that no edit of the user's was held
  // against the agent's.
  const kept: Fields[] = warnings.filter(({ code }: Fields) => code === "USER_EDIT_KEPT")
  return kept.map(({ path, kept, yours }) => [path, kept, yours])
}

test("an agent that has changed one scene's code leaves the user's edits alone, and they stand in a version", async () => {
  await userEdits((view, settings) => {
    view.title = "潮与月"
    view.scenes[0].narration = "月亮引起潮汐。"
    view.scenes[1].component.params.props = { label: "满月" }
    settings.theme = { ...settings.theme, text: "#222222" }
    settings.captionStyle = "box"
  })
  const saved = await board()
  // The folder's storyboard.json still has the old title, yet it has not changed since it was
  // submitted, so it is no edit of the agent's and nothing is reported.
  assert.deepEqual(await resubmit({ "tide.tsx": sceneCode("#000000") }), [])

  assert.deepEqual([await board(), await code("tide")], [saved, sceneCode("#000000")])
  const { title, settings } = await getJob(jobId)
  assert.deepEqual([title, settings.theme.text, settings.captionStyle], ["潮与月", "#222222", "box"])
  // One version comes from the first submission, one from keepSavedState, which records the user's
  // save as "me" before the agent's change goes over it, and one from the resubmission.
  const { versions } = await listJobVersions(jobId)
  assert.deepEqual(
    versions.map(({ source }) => source),
    ["agent", "me", "agent"],
  )
})

test("both change the film, and each keeps what the other has not touched", async () => {
  await userEdits((view, settings) => {
    view.scenes[0].title = "涨潮"
    settings.captionStyle = "box"
  })
  // The agent also swaps the two scenes. The user's title was given to the first scene and is
  // expected on the second, so a scene is followed to its new place and not matched by position.
  const agents = boardOf(["moon", "tide"])
  agents.scenes[0].title = "满月"
  agents.scenes.push({ ...boardOf(["sun"]).scenes[0] })
  const theme = { accent: "#111111" }
  const changes = { "storyboard.json": agents, "sun.tsx": sceneCode("#ffff00"), "settings.json": { ...SMALL, theme } }
  assert.deepEqual(await resubmit(changes), [])
  const { scenes } = await board()
  assert.deepEqual(
    scenes.map(({ title }: Fields) => title),
    ["满月", "涨潮", "sun"],
  )
  const { settings } = await getJob(jobId)
  assert.deepEqual([settings.theme.accent, settings.captionStyle], ["#111111", "box"])
  assert.equal(await code("sun"), sceneCode("#ffff00"))

  // The user takes the new scene out again, which the next change of something else does not bring back.
  await userEdits(view => view.scenes.pop())
  assert.deepEqual(await resubmit({ "moon.tsx": sceneCode("#eeeeee") }), [])
  assert.equal((await board()).scenes.length, 2)
  agents.scenes[2].title = "太阳"
  // The folder has had the scene all along; only now that the agent edits it does it clash with
  // the user's removal, which wins and is reported.
  assert.deepEqual(
    (await resubmit({ "storyboard.json": agents })).map(([path]) => path),
    ["storyboard.scenes.sun"],
  )
  assert.equal((await board()).scenes.length, 2)
})

test("what the user saves while the folder is being submitted stays", async () => {
  const agents = boardOf(["tide", "moon"])
  agents.scenes[1].title = "满月"
  let submitted: ReturnType<typeof resubmit> | undefined
  await withSaveLock(jobId, async () => {
    // Kept in a variable and neither awaited nor returned here: the submission waits for the lock
    // that this callback holds, so waiting for it inside would never end.
    submitted = resubmit({ "storyboard.json": agents })
    await delay(500) // nothing is read for the merge before the work can be changed
    const saved = await board()
    saved.scenes[0].title = "涨潮"
    await (await prepareSave(jobId, saved, { captionStyle: "box" })).write()
  })
  assert.deepEqual(await submitted, [])
  const titles = (await board()).scenes.map(({ title }: Fields) => title)
  assert.deepEqual([titles, (await getJob(jobId)).settings.captionStyle], [["涨潮", "满月"], "box"])
})

test("where both changed the same the user's stays, and the agent is told once", async () => {
  await userEdits((view, settings) => {
    view.title = "潮与月"
    settings.captionStyle = "box"
  })
  // The work's own copy of the code, not the folder's, so a change to it counts as the user's
  // edit.
  const own = join(jobPath(jobId), "scenes", "tide.tsx")
  await writeFile(own, sceneCode("#00ff00"))

  const titled = (title: string) => ({ ...boardOf(["tide", "moon"]), title })
  const told = await resubmit({ "storyboard.json": titled("海"), "tide.tsx": sceneCode("#0000ff") })
  assert.deepEqual(told, [
    ["storyboard.title", "潮与月", "海"],
    ["tide.tsx", `jobs/${jobId}/scenes/tide.tsx`, "film/tide.tsx"],
  ])
  assert.deepEqual([(await board()).title, await code("tide")], ["潮与月", sceneCode("#00ff00")])

  // Whoever has been told and changes it once more means it.
  assert.deepEqual(await resubmit({ "moon.tsx": sceneCode("#eeeeee") }), [])
  assert.deepEqual([(await board()).title, await code("tide")], ["潮与月", sceneCode("#00ff00")])
  // Told of "海", the agent now writes "海与月". That is a new change against what it was told of, so
  // it replaces the user's title.
  assert.deepEqual(await resubmit({ "storyboard.json": titled("海与月"), "tide.tsx": sceneCode("#00ffff") }), [])
  assert.deepEqual([(await board()).title, await code("tide")], ["海与月", sceneCode("#00ffff")])
  // What the call itself says is no matter of the folder's.
  await resubmit({}, { settings: { captionStyle: "clean" } })
  // applyChanges lays the call's settings over the merged ones, so "box" gives way.
  assert.equal((await getJob(jobId)).settings.captionStyle, "clean")
})

test("an agent that is refused at the queue is told of the user's edits when it tries again", async () => {
  await userEdits(view => {
    view.title = "潮与月"
  })
  await writeFile(folderFile("storyboard.json"), JSON.stringify({ ...boardOf(["tide", "moon"]), title: "海" }))
  const { enqueue } = service
  service.enqueue = async () => {
    throw new Error("任务已由一个会话登记")
  }
  await agent.refused("make_video", { jobId, codeDir: "film" })
  service.enqueue = enqueue
  // renderJob remembers the merge only after the queue has taken the work, so the refused call did
  // not count as having told the agent, and the unchanged folder brings the report now.
  assert.deepEqual(await resubmit({}), [["storyboard.title", "潮与月", "海"]])
})

test("a work whose last submission is not on record", async () => {
  // Without force, rm fails when the file is missing, so each call also proves that a submission
  // has written it.
  const forget = () => rm(join(jobPath(jobId), "submitted.json"))
  await forget()
  const titled = (title: string) => ({ ...boardOf(["tide", "moon"]), title })
  assert.deepEqual(await resubmit({ "storyboard.json": titled("海") }), [])
  assert.equal((await board()).title, "海")

  await forget()
  await userEdits(view => {
    view.title = "潮与月"
  })
  // Even without the record, the folder's older title does not go over the user's: only the code
  // has changed.
  assert.deepEqual(await resubmit({ "tide.tsx": sceneCode("#000000") }), [])
  assert.deepEqual([(await board()).title, await code("tide")], ["潮与月", sceneCode("#000000")])
  await forget()
  // This time storyboard.json itself says something new, so the two titles clash and the user's is
  // reported as kept.
  const told = await resubmit({ "storyboard.json": titled("洋") })
  assert.deepEqual(told, [["storyboard.title", "潮与月", "洋"]])
})
