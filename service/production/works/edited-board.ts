// The forms in which storyboards are given to be saved, brought to the one in which they are stored.

import { type Fields, fieldsOf, isRecord, listOf } from "../../../contracts/values.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { editView, type MigratedStoryboard, migrateStoryboard } from "../../scenes/board/registry.ts"

/** Takes a board in any form that can be migrated, and the workbench's view of one. */
export function storedForm(board: unknown, settings: Partial<VideoSettings>): MigratedStoryboard {
  const migrated = migrateStoryboard(withoutEditorRows(board), settings)
  return { ...migrated, board: withKeptFields(migrated.board, board) }
}

/** The editor's view says some things in other words. Only boards that have all been through it can be compared. */
export const comparable = (board: unknown, settings: Fields): any =>
  storedForm(editView(storedForm(board, settings).board), settings).board

/** A board that cannot be migrated stays as it is. Saving it says what is wrong with it. */
export function orAsItIs(form: typeof comparable, board: unknown, settings: Fields): any {
  try {
    return form(board, settings)
  } catch {
    return board
  }
}

/** What the editor's controls are built from is no part of a storyboard. */
function withoutEditorRows(board: unknown): unknown {
  if (!isRecord(board)) return board
  const { sentences, paramSpecs, ...rest } = board as Fields
  return rest
}

/** Migration knows only what boards of earlier versions had; the editor's view also holds what has come since. */
function withKeptFields(migrated: Fields, given: unknown): unknown {
  if (!isRecord(given) || !Array.isArray(migrated?.scenes)) return migrated
  const { scenes, ...fields } = given
  return {
    ...migrated,
    ...present(fields, ["music", "palette", "soundtrack"]),
    scenes: migrated.scenes.map((scene: Fields, i: number) => ({
      ...scene,
      ...present(fieldsOf(listOf(scenes)[i]), ["lyricRange", "sourceFigure"]),
    })),
  }
}

const present = (fields: Fields | null, names: string[]): Fields =>
  Object.fromEntries(names.flatMap(name => (fields?.[name] ? [[name, fields[name]]] : [])))
