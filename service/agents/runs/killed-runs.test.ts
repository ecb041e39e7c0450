// Processes that end in the middle of a run or an undo, and what the next one makes of the work.
import assert from "node:assert/strict"
import { spawn } from "node:child_process"
import { once } from "node:events"
import { readdirSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { scratchWorkspace } from "../../api/http/server.fixture.ts"
import { readJson } from "../../base/common.ts"
import { addReviewNote, readReview } from "../../notes/review-notes.ts"
import { jobService } from "../../tasks/job-service.ts"
import { getJob, jobPath } from "../../workspace/jobs/job-store.ts"
import { boardOf, sceneCode } from "../mcp/agent.fixture.ts"
import { createAgentRuns } from "./agent-runs.ts"
import { editableHashes } from "./editable-files.ts"
import { installedCollaborators, type RunCollaborators } from "./run-collaborators.ts"
import { compiledWork, installStandIns, skipPictureChecks, until } from "./stand-in.fixture.ts"

/**
 * SIGKILL can't be caught, so no finally block or exit handler runs after it. What is on disk at
 * that moment is all the next process gets.
 */
const die = () => process.kill(process.pid, "SIGKILL")
/**
 * The real functions, for the overrides below to pass on to.
 */
const { prepareSave, patchJob } = installedCollaborators()

/**
 * Ends the process at the first event whose run has both this status and this phase. Events that
 * carry no run are passed over.
 */
const dieAs = (status: string, phase: string): Partial<RunCollaborators> => ({
  emit: event => {
    const run = "run" in event ? (event.run as { status: string; phase: string }) : undefined
    if (run?.status === status && run.phase === phase) die()
  },
})

/**
 * Each key does three jobs: it finds the override in the child, names the failing case in the
 * parent, and by containing "undo" or not picks what the child calls.
 */
const MOMENTS: Record<string, Partial<RunCollaborators>> = {
  "the storyboard is written and the modules are not": {
    // The storyboard is written before the modules are copied, so dying as write() settles leaves
    // the new board beside the old modules.
    async prepareSave(...request) {
      const save = await prepareSave(...request)
      return { ...save, write: () => save.write().finally(die) }
    },
  },
  "the change is about to be compiled": dieAs("running", "compiling"),
  "the notes are answered and the run is not done": dieAs("done", "finished"),
  "the undo has put the files back and not the title": {
    // The patch that queues a compile has no title and goes through to the real function; the one
    // that carries a title kills the process first.
    patchJob: async (id, patch) => ("title" in patch ? (die() as never) : patchJob(id, patch)),
  },
}

skipPictureChecks()
/**
 * The program starts itself again: without a moment it registers the test, with one it is the
 * child that has to die.
 */
const [, program, work, moment] = process.argv
if (moment) {
  const runs = createAgentRuns({ renderShot: null, ...MOMENTS[moment] })
  await (moment.includes("undo") ? runs.undo(work) : runs.start(work))
  // If the kill doesn't come, the child ends by itself and the parent's check for SIGKILL fails.
  await runs.settled(work)
} else {
  const tools = installStandIns(scratchWorkspace())

  test("whenever a process is killed, the next one finishes its step or takes it back", async () => {
    const jobId = await compiledWork("film")
    await until(() => !jobService.queued.size)
    const { id } = await addReviewNote(jobId, {
      note: "A sun",
      start: 0.6,
      end: 0.6,
      scope: "moment",
      status: "queued",
    })
    const files = () => editableHashes(jobPath(jobId))
    const original = await files()
    const changed = {
      "storyboard.json": JSON.stringify({ ...boardOf(["tide", "moon", "sun"]), title: "With a sun" }),
      "scenes/sun.tsx": sceneCode("#ffcc00"),
      "scenes/moon.tsx": sceneCode("#abcdef"),
    }

    // The order counts: the third case leaves a finished run that can be undone, and the fourth
    // child undoes that very run. The fourth is therefore compared with the files from before the
    // loop.
    for (const [moment, expected] of [
      ["the storyboard is written and the modules are not", "failed"],
      ["the change is about to be compiled", "failed"],
      ["the notes are answered and the run is not done", "done"],
      ["the undo has put the files back and not the title", "undone"],
    ]) {
      tools.plan("codex", { files: changed })
      const killed = spawn(process.execPath, [program, jobId, moment], { stdio: "inherit" })
      // A process ended by a signal exits with a null code and the signal's name.
      assert.deepEqual(await once(killed, "exit"), [null, "SIGKILL"], moment)

      // Nothing here asks for a recovery: creating the runs and listing them has to bring the
      // broken one to its finished phase.
      const runs = createAgentRuns({ renderShot: null })
      const run = await until(async () => (await runs.list()).find(({ phase }) => phase === "finished"))
      const isChanged = expected === "done"
      const { title, status, beforeRef } = await getJob(jobId)
      const { scenes } = await readJson(join(jobPath(jobId), "timeline.json"))
      const note = (await readReview(jobId)).notes.find(note => note.id === id)
      // A run that is kept shows the new title, three scenes and an answered note. One taken back
      // shows the old title, two scenes and the note queued again.
      assert.deepEqual(
        [run.status, run.canUndo, note?.status, title, status, scenes.length, Boolean(beforeRef)],
        isChanged
          ? [expected, true, "done", "With a sun", "compiled", 3, true]
          : [expected, false, "queued", "潮汐", "compiled", 2, false],
        moment,
      )
      if (!isChanged) assert.deepEqual(await files(), original, moment)
      // No half-written file or step record may stay behind in the work's folder.
      assert.deepEqual(
        readdirSync(jobPath(jobId)).filter(name => /tmp$|step/.test(name)),
        [],
        moment,
      )
    }
  })
}
