// A selection in words for the user, and as the package that the user hands to an agent.

import type { TimelineScene } from "../../contracts/film/timeline-index.ts"
import { notesForAgents } from "../../contracts/notes/note-origin.ts"
import type { NoteOrigin } from "../../contracts/notes/review-note.ts"
import { thousandths } from "../../contracts/thousandths.ts"
import { formatList, formatNumber, t } from "../text/i18n.ts"
import {
  externalRemotionLocation,
  externalRemotionSource,
  hasSourceVideo,
  type RemotionRecord,
  type SourceRecord,
  sourceVideoLocation,
} from "./review-source.ts"
import {
  cleanText,
  componentProps,
  normalizeSelection,
  overlappingNotes,
  type SceneRecord,
  type SelectionLike,
  selectionScenes,
  selectionSentences,
} from "./selection.ts"
import {
  fpsOf,
  framesOf,
  intersects,
  type MaybeIndex,
  type Selection,
  scenesOf,
  sentencesOf,
} from "./selection-frames.ts"

/** What the editor and the hand-offs read of a work's editable storyboard. */
export type StoryboardDraft = {
  scenes?: readonly SceneRecord[]
  sourceVideo?: SourceRecord | null
  /**
   * Left unknown because it isn't checked until `externalRemotionSource` tests its fields.
   */
  external?: unknown
  soundtrack?: unknown
  /** Edited narration, by scene id. */
  sentences?: Record<string, { id: string; text: string }[]>
}

type MaybeBoard = StoryboardDraft | null | undefined
/**
 * `origin` is what makes `selectionPackage` add the rule for foreign notes.
 */
type PackedNote = Omit<SelectionLike, "rect"> & { rect?: Selection["rect"] | null; origin?: NoteOrigin }

export function selectionTimeText(seconds: number) {
  // Rounds before splitting into minutes, so 59.96 becomes 600 tenths and reads 1:00.0 instead of
  // 0:60.0.
  const tenths = Math.round(Math.max(0, Number(seconds) || 0) * 10)
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, "0")}`
}

/** Without the marks that emphasise words in the picture. */
export const plainTitle = (title: unknown) => cleanText(title).replaceAll("==", "")

/** The scenes and lines that a selection meets. */
export function selectionPlace(selection: Selection, index: MaybeIndex) {
  const fps = fpsOf(index)
  const sentences = sentencesOf(index)
  const piece = (scene: TimelineScene) => {
    // The filter comes first, so `order` counts lines within this scene and not within the film.
    const numbers = sentences
      .filter(({ sceneId }) => sceneId === scene.id)
      .flatMap((sentence, order) => (intersects(selection, sentence, fps) ? [formatNumber(order + 1)] : []))
    const range = numbers.length > 1 ? `${numbers[0]}–${numbers.at(-1)}` : numbers[0]
    return t("editor.selectionScene", {
      number: formatNumber((scene.index ?? scenesOf(index).indexOf(scene)) + 1),
      title: plainTitle(scene.title),
      range: range ? ` ${t("editor.lineRange", { range, count: numbers.length })}` : "",
    })
  }

  const scenes = selectionScenes(selection, index)
  if (scenes.length) return scenes.map(piece).join(" / ")
  // Reached only when the selection meets no scene. The outro's first frame is turned back into
  // seconds to compare with the start.
  const inOutro = index?.outro && selection.start >= framesOf(index.outro, fps)[0] / fps
  return t(inOutro ? "editor.outro" : "editor.moment")
}

export function selectionTimes({ start, end }: { start: number; end: number }) {
  // A point shows one time, without a length of 0.0 seconds.
  if (start === end) return selectionTimeText(start)
  // Grouping is off, so a long span reads 1234.5 without a thousands separator.
  const seconds = formatNumber(end - start, { minimumFractionDigits: 1, maximumFractionDigits: 1, useGrouping: false })
  return t("editor.selectionTimeRange", { start: selectionTimeText(start), end: selectionTimeText(end), seconds })
}

export function describeSelection(value: SelectionLike, index: MaybeIndex, withFiles = false) {
  const selection = normalizeSelection(value, index)
  const pieces = [selectionPlace(selection, index), selectionTimes(selection)]
  const scenes = withFiles ? selectionScenes(selection, index) : []
  // Takes the first file name that a scene has. The empty array lets `flatMap` drop a scene with
  // none, and the set names a shared file once.
  const files = new Set(scenes.flatMap(scene => scene.sourceFile || scene.template || scene.module || []))
  if (files.size) pieces.push(formatList([...files], { type: "unit" }))
  return pieces.join(" · ")
}

/**
 * For times that are written out; matching and describing work with the exact ones.
 */
function inMilliseconds(selection: Selection): Selection {
  return { ...selection, start: thousandths(selection.start), end: thousandths(selection.end) }
}

/** A selection in the terms of a work in the own format: its scenes with their files and props, and its sentences. */
export function ownWorkLocation(value: SelectionLike, index: MaybeIndex, storyboard: MaybeBoard) {
  const selection = normalizeSelection(value, index)
  // The storyboard's scene is found by id, and its title and props go before the index's, so
  // unsaved edits reach the agent. Times and files still come from the index.
  const scenes = selectionScenes(selection, index).map(scene => {
    const written = storyboard?.scenes?.find(({ id }) => id === scene.id)
    return {
      sceneId: scene.id,
      title: written?.title ?? scene.title,
      start: scene.start,
      end: scene.end,
      module: scene.module,
      file: scene.sourceFile ?? scene.template ?? null,
      props: componentProps(written) ?? written?.code?.props ?? scene.props ?? {},
    }
  })
  const sentences = selectionSentences(selection, index).map(({ sceneId, id, text, start, end }) => {
    return { sceneId, sentenceId: id, text, start, end }
  })
  return { selection: inMilliseconds(selection), scenes, sentences }
}

/**
 * Copies three fields by name, so a record's width and height stay out of the package.
 */
export const remotionProject = ({ kind, sourceDir, composition }: RemotionRecord) => ({ kind, sourceDir, composition })

export const remotionInstruction = ({ sourceDir, composition }: RemotionRecord) =>
  `${t("review.externalRemotionInstruction")} (${sourceDir} · Composition ${composition})`

/** One line that says what is asked, then a JSON document. */
export function selectionPackage<Item extends PackedNote>(
  jobId: string,
  value: SelectionLike,
  index: MaybeIndex,
  storyboard?: MaybeBoard,
  notes?: readonly Item[] | null,
  sourceVideo?: SourceRecord | null,
) {
  // The argument goes first, then the index, then the storyboard. An outside Remotion project is
  // tested before this source and wins when both exist.
  const source = sourceVideo ?? index?.sourceVideo ?? storyboard?.sourceVideo
  const external = externalRemotionSource(index, storyboard)
  const exact = normalizeSelection(value, index)
  const selection = inMilliseconds(exact)
  // Only notes that overlap the selection are packed, and they are compared by its exact times.
  const met = notesForAgents(overlappingNotes(exact, notes ?? [], fpsOf(index)))

  // The instructions must stay on one line with the intent rule at its end: `withOpenReview` looks
  // for the rule there and puts its own sentences in front of it. The JSON starts after the first
  // line break.
  const pack = (instructions: string[], fields: object) => {
    // For an outside project the description leaves out the scene files.
    const prompt = t("editor.selectionPrompt", { jobId, description: describeSelection(exact, index, !external) })
    // Looks through the notes passed in, not only those that met the selection.
    const foreign = notes?.some(({ origin }) => origin) ? [t("review.foreignRule")] : []
    return `${[prompt, ...instructions, ...foreign, t("editor.intentRule")].join(" ")}\n${JSON.stringify({ jobId, ...fields }, null, 2)}`
  }
  // Locates the selection and each note separately, since a note may have its own time and
  // rectangle.
  const located = (locate: (target: PackedNote) => object) => ({
    selection,
    location: locate(selection),
    notes: met.map(note => ({ ...note, location: locate(note) })),
  })

  if (external) {
    const fields = located(target => externalRemotionLocation(external, target))
    return pack([remotionInstruction(external)], { external: remotionProject(external), ...fields })
  }
  if (hasSourceVideo(source)) {
    // A note without a start is located by its `t`, and by 0 when it has neither.
    const fields = located(target => sourceVideoLocation(source, target))
    return pack([t("review.sourceVideoInstruction")], { sourceVideo: source, ...fields })
  }
  // Here a note's location is a sentence in words, not an object. The note is spread first, so the
  // normalized times and scope replace its own: one with only `t` leaves with a start and an end
  // as well.
  const described = met.map(note => {
    const { start, end, scope } = inMilliseconds(normalizeSelection(note, index))
    return { ...note, t: start, start, end, scope, location: describeSelection(note, index, true) }
  })
  // No extra instruction is needed, as the fields name the scenes, files and props directly.
  return pack([], { ...ownWorkLocation(exact, index, storyboard), notes: described })
}
