// From the request of a described work to its stored storyboard.
import { join } from "node:path"
import type { Storyboard } from "../../../contracts/board/storyboard.ts"
import type { DescriptionRequest, JobRecord } from "../../../contracts/work/job.ts"
import { messageOf } from "../../base/common.ts"
import { resolveJobInput } from "../../base/disk/paths.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import {
  applyDocumentMaterials,
  materialsForText,
  prepareDocumentMaterials,
} from "../../documents/document-materials.ts"
import { extractDocument } from "../../documents/document-text.ts"
import { paletteTheme } from "../../documents/palette-theme.ts"
import { storyboardTimeLimitMs } from "../../providers/llm/storyboard-wait.ts"
import { jobPath, patchJob, readStoredJob } from "../../workspace/jobs/job-store.ts"
import { validateSettings } from "../../workspace/settings/settings-store.ts"
import type { Phase } from "../estimates/estimate.ts"
import type { Brief } from "../works/briefs.ts"
import { authorChapteredStoryboard, splitChapters } from "./chapters.ts"
import type { DescriptionInput, RepairRequest } from "./description-input.ts"
import { buildDescriptionValidationSource, type DescriptionFailure, type Provenance } from "./description-result.ts"
import { storeAuthoredBoard } from "./document-source.ts"
import { CANDIDATE_FILE, PROVENANCE_FILE, proposedSceneFiles, readRecord, writeRecord } from "./records.ts"
import { generateStoryboard } from "./storyboard-authoring.ts"
import { inWaitWindow, withProgressLines } from "./wait-window.ts"

export type ReportStep = (phase: Phase, message: string, percent: number) => Promise<void>

/** The first draft and two repairs. */
const MAX_ATTEMPTS = 3

/**
 * Reads the input, has the storyboard drafted, applies the document's materials and stores the
 * result. Each call is one round; a later round finds the errors of the one before in the job's
 * descriptionRepair.
 */
export async function draftDescribedWork(job: JobRecord, request: DescriptionRequest, report: ReportStep) {
  const startedAt = performance.now()
  const attempts = job.descriptionRepair?.attempts ?? 0
  await report("extract", "准备一句话创作方向", 2)
  const input = await readInput(job, request, report)
  await report("storyboard", attempts ? `让 agent 修一轮（${attempts}/2）` : "Agent 正在按体裁编稿（需要联网）", 10)
  const drafted = await withProgressLines(
    message => report("storyboard", message, 15),
    onProgress => draft(job, input, onProgress),
  ).catch(async error => {
    // The outcome is stored before the error goes on, so the next round can read from the job
    // whether and what to repair.
    await patchJob(job.id, { descriptionRepair: repairState(error, attempts) })
    throw error
  })

  const materials = input.documentMaterials
  const { board, warnings } = applyDocumentMaterials(drafted, materials)
  // The record must exist by now. For chapters, draft writes it for the whole film; otherwise it
  // comes from the accepted attempt.
  const { note } = (await readRecord<Provenance>(jobPath(job.id), PROVENANCE_FILE))!
  // Read again, since the job at hand was loaded before the long drafting and its settings may be
  // older than the stored ones.
  const { settings } = await readStoredJob(job.id)
  // Success also counts as an attempt and clears the earlier errors. The time is kept in seconds
  // with three decimals.
  await storeAuthoredBoard(job, board, {
    settings: { ...settings, theme: paletteTheme(board.palette, settings.theme) },
    descriptionRepair: { attempts: attempts + 1, canRepair: false, errors: [] },
    descriptionSource: { note, warnings: [...(materials?.warnings ?? []), ...warnings] },
    descriptionProduction: { authoringSeconds: Math.round(performance.now() - startedAt) / 1000 },
  })
}

/**
 * Without a document the input has neither sourceText nor documentMaterials, and draft then never
 * splits it into chapters.
 */
async function readInput(job: JobRecord, request: DescriptionRequest, report: ReportStep): Promise<DescriptionInput> {
  const { description, genre = "", brief, hasDocument } = request
  const input = { description, genre, brief: brief as Brief | undefined }
  if (!hasDocument) return input
  await report("extract", "提取附件正文", 5)
  const file = resolveJobInput(job)
  const sourceText = await extractDocument(file, job.originalName)
  const known = { text: sourceText, sourceName: job.originalName }
  return { ...input, sourceText, documentMaterials: await prepareDocumentMaterials(file, jobPath(job.id), known) }
}

async function draft(job: JobRecord, input: DescriptionInput, onProgress: (line: string) => void): Promise<Storyboard> {
  const { id, templateSnapshot } = job
  const jobDir = jobPath(id)
  const settings = validateSettings(job.settings)
  // Null for a text of at most 3000 code points and for one that gives fewer than two parts. Both
  // are written in one go.
  const chapters = input.sourceText ? splitChapters(input.sourceText) : null
  if (!chapters) {
    // Only a film written in one piece gets the errors of the round before. It also waits in one
    // window for the whole film, whereas chapters have a budget for each attempt.
    const asked = { ...settings, descriptionRepair: await repairRequest(job) }
    return inWaitWindow(id, settings.targetSeconds, signal =>
      generateStoryboard(input, asked, jobDir, onProgress, templateSnapshot, signal),
    )
  }

  // Chapters repair themselves; a round that the user asks for writes them all anew.
  const { board } = await authorChapteredStoryboard({
    ...{ chapters, input, settings, jobDir, templateSnapshot, onProgress },
    generate: generateStoryboard,
    materialsFor: text => materialsForText(input.documentMaterials, text),
    budgetMs: storyboardTimeLimitMs,
  })
  // Each chapter was written from its own text in its own folder. The job's source and provenance
  // are therefore built once more, from the whole input and the merged board.
  const { sourceText, provenance } = buildDescriptionValidationSource(input, board)
  await replaceFile(join(jobDir, "source.txt"), sourceText)
  await writeRecord(jobDir, PROVENANCE_FILE, provenance)
  return board
}

/**
 * Undefined in a first round, so nothing is read from disk then. Later it joins the stored errors
 * with the board and scene files that the last attempt left in the job's folder.
 */
async function repairRequest({ id, descriptionRepair }: JobRecord): Promise<RepairRequest | undefined> {
  if (!descriptionRepair?.attempts) return undefined
  return {
    attempt: descriptionRepair.attempts,
    errors: descriptionRepair.errors,
    previousBoard: await readRecord(jobPath(id), CANDIDATE_FILE),
    previousSceneFiles: await proposedSceneFiles(jobPath(id)),
  }
}

/** Only an answer that was refused uses up an attempt, and only such a one can be repaired. */
function repairState(error: DescriptionFailure, attempts: number): JobRecord["descriptionRepair"] {
  // An error with a code but no list becomes a list of one, so that the job still shows a reason.
  // Without a code the list is empty.
  const { code, errors = code ? [{ code, message: messageOf(error) }] : [] } = error
  if (code !== "DESCRIPTION_VALIDATION_FAILED") return { attempts, canRepair: false, errors }
  // Counted from 0, the first and second refusals leave 1 and 2 attempts and allow a repair; the
  // third leaves 3 and does not.
  return { attempts: attempts + 1, canRepair: attempts + 1 < MAX_ATTEMPTS, errors }
}
