// Stores an edited storyboard in its work. The picture stays as it is until the next compile.

import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { isSameValue } from "../../../contracts/board/merge-edits.ts"
import { remapRangeThemeSentences } from "../../../contracts/board/range-themes.ts"
import type { Storyboard } from "../../../contracts/board/storyboard.ts"
import { codeOf, failure } from "../../../contracts/failure.ts"
import type { Fields } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { readJson, writeJson } from "../../base/common.ts"
import { withFileLockInOrder } from "../../base/disk/file-lock.ts"
import { stageText } from "../../base/messages/ui-text-codes.ts"
import { isBusy } from "../../base/processes/processing-lock.ts"
import { renderBoard } from "../../scenes/board/registry.ts"
import { prepareStoryboard } from "../../scenes/board/storyboard-check.ts"
import { getJob, jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import { recommendMusic } from "../../workspace/settings/music-choice.ts"
import { validateSettings } from "../../workspace/settings/settings-store.ts"
import { snapshotJobVersion } from "../../workspace/versions/versions.ts"
import { captureSources } from "../picture-publish.ts"
import { resolveBoardAssets } from "./board-assets.ts"
import { type EditBasis, mergedEdits, savedState } from "./edit-merge.ts"
import { storedForm } from "./edited-board.ts"
import { reanchorSentencePauses, sentenceIdMoves } from "./sentence-anchors.ts"

interface StoryboardSave {
  board: Storyboard
  settings: VideoSettings
  /** What `lastCheck` throws keeps the work as it is. */
  write: (lastCheck?: () => Promise<void>) => Promise<JobRecord>
}

/**
 * Takes a board in any form that can be migrated, and the workbench's view of one. A setting of null is cleared. With the
 * state that the edits began from, what others have changed since is kept; without one, the edits replace what is there.
 */
export async function saveStoryboard(
  id: string,
  board: unknown,
  settingsPatch: Fields = {},
  basis?: EditBasis,
): Promise<JobRecord> {
  await getJob(id)
  return withSaveLock(id, async () => {
    if (!basis) return (await prepareSave(id, board, settingsPatch)).write()
    for (;;) {
      const saved = await savedState(id)
      const merged = mergedEdits(saved, { board, settingsPatch }, basis)
      const save = await prepareSave(id, merged.board, merged.settingsPatch)
      // An agent writes the file without asking anybody, and all this has taken its time.
      const changed = new Error("somebody else has changed the work")
      const lastCheck = async () => {
        if (!isSameValue(await savedState(id), saved)) throw changed
      }
      try {
        return await save.write(lastCheck)
      } catch (error) {
        if (error !== changed) throw error
      }
    }
  })
}

/** For whoever stores what was made from the present state: nobody else saves the work meanwhile. */
export const withSaveLock = <T>(id: string, action: () => Promise<T>): Promise<T> =>
  withFileLockInOrder(join(jobPath(id), ".save.lock"), action)

/** All that takes time or can refuse a board. `write` then changes the work to just what is told here. */
export async function prepareSave(id: string, board: unknown, settingsPatch: Fields = {}): Promise<StoryboardSave> {
  const job = await getJob(id)
  if (isBusy()) {
    throw failure("TASK_BUSY", { status: 409 })
  }
  const folder = jobPath(id)
  const source = await readFile(join(folder, "source.txt"), "utf8")
  const base = validateSettings({ ...job.settings, ...settingsPatch })
  const migrated = storedForm(board, base)
  const migratedSettings = { ...base, ...migrated.settings }
  const prepared = prepareStoryboard(migrated.board, source, migratedSettings)
  const ready = { ...migratedSettings, ...prepared.settings }
  const { anchors, notices } = await movedAnchors({ folder, board, savedBoard: prepared.board, settings: ready })
  const settings = validateSettings({ ...ready, ...anchors })

  const drawn = renderBoard(prepared.board, settings)
  await resolveBoardAssets(drawn.board, drawn.settings, id)
  await snapshotJobVersion(id, { baselineOnly: true }).catch(error => console.warn("改前版本未保存：", error))
  return {
    board: prepared.board,
    settings,
    async write(lastCheck) {
      await writeJson(join(jobPath(id), "storyboard.json"), prepared.board, lastCheck)
      return follow(job, prepared.board, settings, notices)
    },
  }
}

/** The work's record, once its storyboard is stored. */
async function follow(job: JobRecord, board: Storyboard, settings: VideoSettings, notices: string[]) {
  const { id } = job
  // Sources that cannot be read must not keep the settings from following the storyboard.
  const { state, failure: unread } = await captureSources({ ...job, settings })
  const settingsNotices = [...new Set([...(job.settingsNotices ?? []), ...notices])]
  return patchJob(id, {
    settings,
    ...((state || unread !== undefined) && { contentVersion: state?.fingerprint ?? null }),
    beforeRef: null,
    ...(notices.length && { settingsNotices }),
    musicRecommendation: recommendMusic(settings, board),
    title: board.title,
    hasStoryboard: true,
    stage: stageText("storyboardSaved"),
  })
}

type Edit = { folder: string; board: unknown; savedBoard: Storyboard; settings: VideoSettings }

/** Pauses and colours stay with the sentences that they were set for. */
async function movedAnchors({ folder, board, savedBoard, settings }: Edit) {
  const { sentencePauses = {}, rangeThemes = [] } = settings
  const editedBoard = (board ?? {}) as Fields
  const hasPauses = Object.keys(sentencePauses).length > 0
  if (!editedBoard.sentences || !(hasPauses || rangeThemes.length)) return { anchors: {}, notices: [] }

  const originalBoard = await readJson(join(folder, "storyboard.json"))
  const edit = { originalBoard, editedBoard, savedBoard, compiledScenes: await compiledScenes(folder) }
  const paused = hasPauses ? reanchorSentencePauses({ ...edit, sentencePauses }) : { notices: [] }
  const { notices, ...anchors } = paused
  if (!rangeThemes.length) return { anchors, notices }
  const moved = remapRangeThemeSentences(rangeThemes, sentenceIdMoves(edit))
  return { anchors: { ...anchors, rangeThemes: moved.rangeThemes }, notices }
}

async function compiledScenes(folder: string) {
  try {
    return (await readJson(join(folder, "timeline.json"))).scenes
  } catch (error) {
    if (codeOf(error) === "ENOENT") return []
    throw error
  }
}
