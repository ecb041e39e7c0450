// The check that every storyboard passes before it is stored or compiled, wherever it comes from.

import {
  type StoryboardDiagnostic,
  type StoryboardValidation,
  validateStoryboardDetailed as validateContract,
} from "../../../contracts/board/storyboard-validation.ts"
import { errorSaying } from "../../../contracts/failure.ts"
import { sceneParamWarnings, templateParamSpecs } from "../code/template-meta.ts"
import { migrateStoryboard } from "./registry.ts"
import { resolveStyleFloors } from "./style-floors.ts"

export { storyboardSchema, visualKinds } from "../../../contracts/board/storyboard.ts"

type Settings = Record<string, any>

/** What the modules that come with the board declare; without it, the built-in templates count. */
export type BoardDeclarations = { paramSpecs?: Record<string, unknown> }

export type PreparedStoryboard = {
  board: any
  /** Only what the board itself implies. */
  settings: Settings
  warnings: StoryboardDiagnostic[]
  notes: string[]
}

export function validateStoryboardDetailed(
  board: unknown,
  source = "",
  settings: Settings = {},
  { paramSpecs = templateParamSpecs() }: BoardDeclarations = {},
): StoryboardValidation {
  const result = validateContract(board, source, settings)
  const floorErrors = resolveStyleFloors({}, settings).diagnostics.map(({ path, code, message, hint }) => ({
    sceneId: null,
    path,
    code,
    message,
    hint,
  }))
  return {
    ...result,
    ok: result.ok && !floorErrors.length,
    errors: [...floorErrors, ...result.errors],
    warnings: [...result.warnings, ...sceneParamWarnings(board, paramSpecs)],
  }
}

export function validateStoryboard<Board>(board: Board, source = "", settings: Settings = {}): Board {
  checked(board, source, settings)
  return board
}

function checked(
  board: unknown,
  source: string,
  settings: Settings,
  declarations?: BoardDeclarations,
): StoryboardValidation {
  const result = validateStoryboardDetailed(board, source, settings, declarations)
  if (result.ok) return result
  const { errors, warnings } = result
  const message = errors.map(error =>
    error.code === "SCHEMA_INVALID" ? `分镜格式不正确：${error.path || "data"} ${error.message}` : error.message,
  )
  throw errorSaying(message.join("；"), { errors, warnings, status: 400 })
}

/** Brings a storyboard of any form to the current contract and checks it. */
export function prepareStoryboard(
  input: unknown,
  source = "",
  settings: Settings = {},
  declarations?: BoardDeclarations,
): PreparedStoryboard {
  const { board, settings: derived, notes } = migrateStoryboard(input, settings)
  const { warnings } = checked(board, source, { ...settings, ...derived }, declarations)
  return { board, settings: derived, warnings, notes }
}

/** What an import found in the scenes' sources stays true until they are imported again; all else is checked anew. */
export function refreshedImportWarnings<Warning extends Record<string, any>>(
  previous: readonly Warning[] = [],
  current: readonly Warning[] = [],
): Warning[] {
  const fromSources = previous.filter(({ code }) => code?.startsWith("CODE_"))
  const distinct = new Map<string, Warning>()
  for (const warning of [...fromSources, ...current]) {
    const { code, sceneId, path, module, message } = warning
    const key = JSON.stringify([code, sceneId, path, module, message])
    if (!distinct.has(key)) distinct.set(key, warning)
  }
  return [...distinct.values()]
}
