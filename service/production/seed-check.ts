// Before a work with recorded narration is compiled: can its sentences still all be heard in one voice?
import { join } from "node:path"
import type { JobRecord } from "../../contracts/work/job.ts"
import { requestedEngine } from "../../contracts/workbench/speech-engines.ts"
import { readJson } from "../base/common.ts"
import { isFile } from "../base/disk/is-file.ts"
import { seededNarrationEditNotice, seededNarrationRevoiceSettings } from "../narration/seeds/seeded-edits.ts"
import { migrateStoryboard } from "../scenes/board/storyboard-migration.ts"
import { jobPath, patchJob } from "../workspace/jobs/job-store.ts"
import { validateSettings } from "../workspace/settings/settings-store.ts"

/** Answers the work as the run is to take it, and whether the run ends here with the last picture still playing. */
export async function checkSeededNarration(job: JobRecord): Promise<{ job: JobRecord; isEnd?: true }> {
  const { id, hidden } = job
  const settings = validateSettings(job.settings)
  const { board } = migrateStoryboard(await readJson(join(jobPath(id), "storyboard.json")), settings)
  const notice = await seededNarrationEditNotice(job, board, settings, hidden ? { available: () => false } : {})
  if (!notice) {
    const isSettled = job.narrationSeed || settings.narration || job.narrationUpdatePending || requestedEngine(settings)
    const cleared = { sampleNarrationNotice: null, narrationUpdatePending: false, narrationNextActions: [] }
    return { job: isSettled ? await patchJob(id, cleared) : job }
  }
  // A sample that is only being shown must end up playable.
  if (hidden) {
    const sampleNarrationNotice = "这支样片暂时没有预置配音，画面与配乐照常。"
    const silent = { settings: { ...job.settings, narration: false }, narrationUpdatePending: false }
    return { job: await patchJob(id, { ...silent, sampleNarrationNotice, narrationNextActions: [] }) }
  }
  const revoice = await seededNarrationRevoiceSettings(board, settings)
  const action = {
    label: "改用本机配音整片重配",
    tool: "make_video",
    arguments: { jobId: id, settings: revoice, compileOnly: true },
  }
  const kept = await patchJob(id, {
    status: (await isFile(join(jobPath(id), "project.json"))) ? "compiled" : "storyboard",
    stage: notice,
    sampleNarrationNotice: notice,
    narrationUpdatePending: true,
    narrationNextActions: revoice ? [action] : [],
    verification: null,
    error: null,
    progress: 100,
  })
  return { job: kept, isEnd: true }
}
