// One attempt at a described film. Nothing of it reaches the work's sources until all of it has passed the checks.
import { copyFile, mkdir, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Storyboard } from "../../../contracts/board/storyboard.ts"
import type { StoryboardDiagnostic } from "../../../contracts/board/storyboard-validation.ts"
import { refusal } from "../../../contracts/failure.ts"
import { type Fields, isRecord } from "../../../contracts/values.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import { getLlmProvider } from "../../providers/llm/index.ts"
import { draftedBoard } from "../../providers/llm/json-repair.ts"
import { storyboardTimeLimitMs } from "../../providers/llm/storyboard-wait.ts"
import { LOG_FILE, SCHEMA_FILE } from "../../providers/llm/types.ts"
import { validateStoryboardDetailed } from "../../scenes/board/storyboard-check.ts"
import { type AuthoringSettings, type DescriptionInput, descriptionOutputSchema } from "./description-input.ts"
import { buildDescriptionInstruction } from "./description-instruction.ts"
import { buildDescriptionValidationSource, descriptionProviderError } from "./description-result.ts"
import { checkDraftedCode } from "./drafted-code.ts"
import {
  CANDIDATE_FILE,
  PLAN_FILE,
  PROVENANCE_FILE,
  SCENE_FILES_FILE,
  VALIDATION_FILE,
  writeRecord,
} from "./records.ts"
import { descriptionStyleCard } from "./style-cards.ts"

export interface Drafting {
  settings: AuthoringSettings
  jobDir: string
  onProgress: (message: string) => void
  template: unknown
  /**
   * Replaces the time limit that draftFromDescription would otherwise set for itself.
   */
  signal?: AbortSignal
}

/**
 * Asks the model once and has the answer checked by acceptDraft. Whether it passes or fails, the
 * outcome is recorded in the folder; a failure is then thrown with its candidate, from which the
 * caller can ask for a repair.
 */
export async function draftFromDescription(input: DescriptionInput, drafting: Drafting): Promise<Storyboard> {
  const { settings, jobDir, onProgress, template } = drafting
  const { targetSeconds } = settings
  const schema = descriptionOutputSchema()
  await writeRecord(jobDir, SCHEMA_FILE, schema)
  const instruction = await buildDescriptionInstruction(input, settings, template, schema)
  // Counted from 1. The repair request holds the number of attempts before it, so attempt 1 there
  // makes this the second call.
  const attempt = (settings.descriptionRepair?.attempt ?? 0) + 1
  const signal = drafting.signal ?? AbortSignal.timeout(storyboardTimeLimitMs(targetSeconds))
  onProgress(
    attempt === 1 ? "Agent 正在按所选体裁编排分镜（编稿需要联网）" : `Agent 正在修正分镜（第 ${attempt - 1}/2 轮）`,
  )
  // This overwrites the log of the attempt before, which remains only as its numbered copy. It
  // also ensures that the finally block has a file to copy.
  await writeFile(join(jobDir, LOG_FILE), `描述编稿，第 ${attempt} 次调用\n`)
  // An attempt that gives no answer must not be repaired with the code of an earlier one.
  await rm(join(jobDir, SCENE_FILES_FILE), { force: true })

  // Declared outside the try block so that a draft refused later can still be recorded.
  let candidate: unknown = null
  try {
    const source = input.sourceText ?? input.description
    const request = { instruction, schema, jobDir, source, onProgress, targetSeconds, signal, singleAttempt: true }
    const draft = readDraft((await getLlmProvider(settings).generateStoryboard(request)).board)
    // Set before the checks: if acceptDraft throws, the board is already known here.
    candidate = draft.board
    const warnings = await acceptDraft(draft, input, drafting)
    await writeRecord(jobDir, VALIDATION_FILE, { ok: true, attempt, errors: [], warnings })
    onProgress("分镜结构校验通过，准备本地配音")
    return candidate as Storyboard
  } catch (cause) {
    const error = descriptionProviderError(cause, signal)
    // A candidate that the error brings along is kept. Null remains when no board could be read
    // from the answer.
    error.candidate ??= candidate
    const { code, message, errors = [] } = error
    await writeRecord(jobDir, CANDIDATE_FILE, error.candidate)
    await writeRecord(jobDir, VALIDATION_FILE, {
      ok: false,
      attempt,
      code,
      message,
      errors,
      candidate: error.candidate,
    })
    throw error
  } finally {
    await copyFile(join(jobDir, LOG_FILE), join(jobDir, `ai-attempt-${attempt}.log`))
  }
}

type Draft = ReturnType<typeof readDraft>

/** A bare storyboard is taken too. */
function readDraft(answer: unknown) {
  // An answer that is no record leaves all four fields undefined, and draftedBoard then gets the
  // answer itself.
  const { storyboard, sceneFiles, beatSheet, requestChecklist }: Fields = isRecord(answer) ? answer : {}
  const board = draftedBoard(storyboard ?? answer)
  // A bare storyboard brings no scene files, which is an empty list and not a missing one.
  return { board, sceneFiles: storyboard ? sceneFiles : [], beatSheet, requestChecklist }
}

/** Answers the draft's warnings. */
async function acceptDraft(draft: Draft, input: DescriptionInput, { settings, jobDir }: Drafting) {
  // Board and code are both checked before anything is refused, so one repair can deal with the
  // errors of both.
  const { board, sceneFiles, beatSheet } = draft
  const source = buildDescriptionValidationSource(input, board)
  const checked = validateStoryboardDetailed(board, source.sourceText, settings)
  const code = await checkDraftedCode(board, sceneFiles)
  // Written even if the draft is refused below, so that its code is there for the next attempt.
  // Anything but a list is stored as an empty one.
  await writeRecord(jobDir, SCENE_FILES_FILE, Array.isArray(sceneFiles) ? sceneFiles : [])
  await writeRecord(jobDir, PLAN_FILE, {
    beatSheet: Array.isArray(beatSheet) ? beatSheet : [],
    requestChecklist: userRequests(draft.requestChecklist, input.description),
    styleCard: (await descriptionStyleCard(input, input.genre))?.id ?? null,
  })
  const errors = [...checked.errors, ...code.errors]
  if (errors.length) throw refusal("DRAFT_INVALID", { errors, candidate: board })

  await mkdir(join(jobDir, "scenes"), { recursive: true })
  // Reached only without errors. Each module becomes a file of its name, which the board's scenes
  // refer to.
  for (const [module, text] of code.modules) await replaceFile(join(jobDir, "scenes", `${module}.tsx`), text)
  await writeRecord(jobDir, CANDIDATE_FILE, board)
  await replaceFile(join(jobDir, "source.txt"), source.sourceText)
  await writeRecord(jobDir, PROVENANCE_FILE, source.provenance)

  // A quote that was not found may be reported by both checks. The source's warning for that scene
  // is kept and the board's is dropped.
  const isToldAlready = ({ code, sceneId }: StoryboardDiagnostic) =>
    code === "QUOTE_NOT_FOUND" && source.warnings.some(warning => warning.sceneId === sceneId)
  return [...source.warnings, ...checked.warnings.filter(warning => !isToldAlready(warning))]
}

/** Models like to list their own rules as the user's wishes: only what is worded like the description stays. */
export function userRequests(checklist: unknown, description: unknown): unknown[] {
  if (!Array.isArray(checklist)) return []
  // With no description to compare with, the whole list stays.
  if (typeof description !== "string" || !description.trim()) return checklist
  const asked = new Set(pairsOf(description))
  return checklist.filter(item => {
    // An item without a readable request has no pairs and is dropped. So is a request of a single
    // character.
    const pairs = typeof item?.request === "string" ? pairsOf(item.request) : []
    // At least half of the pairs must occur in the description. For 做一个蓝色的短片, the request 蓝色短片 has
    // 蓝色, 色短 and 短片: two of three are found, and it stays. The check for more than 0 is needed, as
    // 0 >= 0 would keep an empty request.
    return pairs.length > 0 && 2 * pairs.filter(pair => asked.has(pair)).length >= pairs.length
  })
}

/**
 * Neighbouring characters without spaces and punctuation, so wording can be compared without
 * finding words: "a b, c" gives ab and bc.
 */
function pairsOf(text: string): string[] {
  const characters = [...text.replace(/[\s\p{P}]/gu, "")]
  // The slice starts one later, so the same index in the full list is the character before.
  return characters.slice(1).map((character, index) => characters[index] + character)
}
