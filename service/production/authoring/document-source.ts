// The beginning of a production that starts from the work's document.

import { join } from "node:path"
import type { Storyboard } from "../../../contracts/board/storyboard.ts"
import { codeOf } from "../../../contracts/failure.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { writeJson } from "../../base/common.ts"
import { resolveJobInput } from "../../base/disk/paths.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import { stageText } from "../../base/messages/ui-text-codes.ts"
import { extractDocument } from "../../documents/document-text.ts"
import { cliError } from "../../providers/llm/cli/cli-error.ts"
import { type JobPatch, jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import { recommendMusic } from "../../workspace/settings/music-choice.ts"
import type { RunProgress } from "../run-progress.ts"
import { generateStoryboard } from "./storyboard-authoring.ts"
import { inWaitWindow, withProgressLines } from "./wait-window.ts"

/** Leaves `source.txt` and `storyboard.json` in the work. Its caller ends the storyboard phase. */
export async function authorFromDocument(job: JobRecord, settings: VideoSettings, progress: RunProgress) {
  // `job` is read as it was handed over; what changes during the run goes to the stored record
  // through the calls below.
  const jobDir = jobPath(job.id)
  await progress.report("extract", stageText("extracting"))
  const source = await extractDocument(resolveJobInput(job), job.originalName)
  // The text is written before the model is asked, so a drafting that fails still leaves
  // `source.txt` in the work.
  await replaceFile(join(jobDir, "source.txt"), source)
  await progress.finish("extract", { inputChars: source.length })

  // The outer wrapper stores the progress lines and waits for the last of them before `board` is
  // there; the inner one supplies the signal that is passed on to the drafting.
  const board = await withProgressLines(
    message => progress.report("storyboard", message),
    onProgress =>
      inWaitWindow(job.id, settings.targetSeconds, signal =>
        generateStoryboard(source, settings, jobDir, onProgress, job.templateSnapshot, signal),
      ),
  ).catch(error => {
    // Only an ENOENT whose path is `codex` is reworded. Any other error goes on as it came, and
    // either way nothing is stored as a storyboard.
    throw isCodexMissing(error) ? cliError("codex-cli", "codex", error) : error
  })
  await storeAuthoredBoard(job, board)
}

/** Codex is what a new user has chosen without knowing: its absence is not to read as a broken installation of ours. */
const isCodexMissing = (error: { path?: unknown }) => codeOf(error) === "ENOENT" && error.path === "codex"

/**
 * Stores the file first and the record second, so that a failed write does not set
 * `hasStoryboard`.
 */
export async function storeAuthoredBoard(job: JobRecord, board: Storyboard, patch: JobPatch = {}): Promise<JobRecord> {
  await writeJson(join(jobPath(job.id), "storyboard.json"), board)
  const musicRecommendation = recommendMusic(job.settings, board)
  // `patch` is spread last and wins: a `title` in it replaces the board's own.
  return patchJob(job.id, { hasStoryboard: true, title: board.title, musicRecommendation, ...patch })
}
