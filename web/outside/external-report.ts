// What the inspection of a Remotion project found, as its dialog shows it.

import { fieldsOf, listOf } from "../../contracts/values.ts"
import { localizedError } from "../text/error-sentence.ts"
import { formatDuration, formatNumber, t } from "../text/i18n.ts"
import { inReadersWords } from "../text/work-warnings.ts"

export type Composition = { id: string; durationInFrames: number; fps: number; width: number; height: number }
type Notice = { file?: string; code?: string; message?: string; hint?: string; errorKey?: string }

/**
 * These arrive unchecked, so they are unknown until listOf and the filters have gone over them.
 */
type Findings = { entries?: unknown; diagnostics?: unknown; warnings?: unknown }

/**
 * Findings can stand at the top of the answer or inside inspection. The model merges or chooses
 * between the two.
 */
export type InspectionAnswer = Findings & {
  canceled?: boolean
  pickerUnavailable?: boolean
  dir?: string
  compositions?: unknown
  entry?: string | { file?: string } | null
  inspection?: Findings & { root?: string; entry?: { file?: string } | null; versions?: unknown }
}

export interface InspectionModel {
  dir: string
  compositions: Composition[]
  entries: { file: string }[]
  /** Empty while none is settled. */
  entry: string
  notices: Notice[]
  versions: { package: string; requested: string; host?: string | null }[]
}

/**
 * Makes a filter for one field. Items without text there are dropped, though an empty text passes.
 */
const hasText = (field: string) => (item: unknown) => typeof fieldsOf(item)[field] === "string"

/**
 * For dir and entry an empty text falls through to the inspection's value. For entries only a
 * missing list does: an empty one at the top stands.
 */
export function externalInspectionModel(answer: InspectionAnswer = {}): InspectionModel {
  const inspection = answer.inspection ?? {}
  // The same notice can come in more than one of these lists. Below, a Map keyed by its JSON text
  // keeps it once, at its first place, so a warning found both in answer.warnings and in
  // inspection.warnings counts as one.
  const found = [answer.diagnostics, answer.warnings, inspection.diagnostics, inspection.warnings].flatMap(listOf)
  return {
    dir: answer.dir || inspection.root || "",
    compositions: listOf(answer.compositions).filter(hasText("id")) as Composition[],
    entries: listOf(answer.entries ?? inspection.entries).filter(hasText("file")) as { file: string }[],
    entry: (typeof answer.entry === "string" ? answer.entry : answer.entry?.file) || inspection.entry?.file || "",
    notices: [...new Map(found.map(notice => [JSON.stringify(notice), notice])).values()] as Notice[],
    versions: listOf(inspection.versions) as InspectionModel["versions"],
  }
}

export function externalCompositionLabel({ id, durationInFrames, fps, width, height }: Composition): string {
  // Frames over frames per second give seconds: 150 frames at 30 fps make 5.
  const duration = formatDuration(durationInFrames / fps)
  return t("app.externalPicture", { name: id, duration, width: formatNumber(width), height: formatNumber(height) })
}

/**
 * A single entry raises no question, even when the answer did not settle it.
 */
export const needsEntry = ({ entry, entries }: InspectionModel) => !entry && entries.length > 1

export function summaryText(model: InspectionModel): string {
  const count = model.compositions.length
  // Asked before the count is looked at, so that a project still waiting for its entry is not
  // reported as having no compositions.
  if (needsEntry(model)) return t("app.externalChooseEntry", { count })
  return count ? t("app.externalReady", { count }) : t("app.externalNoPictures", { count })
}

export function noticesText({ notices: { length: count } }: InspectionModel): string {
  return count ? t("app.externalNotices", { count }) : t("app.externalNoNotices", { count })
}

/**
 * Versions come first, then notices. A notice with an errorKey is told by its localized sentence
 * in place of message and hint, and parts that are missing leave no separator behind: a file
 * "a.tsx" and a message "bad" without code or hint give "a.tsx · bad".
 */
export function detailLines({ versions, notices }: InspectionModel): string[] {
  return [
    ...versions.map(({ package: name, requested: source, host }) =>
      t("app.externalVersion", { name, source, local: host || t("app.externalUnavailable") }),
    ),
    ...notices.map(notice => {
      const { file, code, message, hint, errorKey } = inReadersWords(notice)
      return [file, code, ...(errorKey ? [localizedError(notice)] : [message, hint])].filter(Boolean).join(" · ")
    }),
  ]
}
