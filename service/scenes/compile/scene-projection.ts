// What a compiled scene module may read while it is drawn: the `code` record of its scene in project.json.

import type { SceneCodeProjection, SceneCodeSentence } from "../../../contracts/code/scene-code.ts"
import type { Caption, SceneMediaAsset, TimedScene, VideoProject } from "../../../contracts/film/project.ts"
import { thousandths } from "../../../contracts/thousandths.ts"
import { getAspect } from "../../../picture/components/layout.ts"
import { platformSceneLayout } from "../../../picture/platform-layout.ts"
import { haveEqualText, sentenceTimingRanges, type TimingScene, withoutSpace } from "./definition-timing.ts"

export type CompiledModule = { src: string; sha256: string; sourceSha256: string; libraries?: readonly string[] }
/** The module that draws a scene, and the props it gets. */
export type ModuleReference = { module: string; props?: unknown }

type Word = NonNullable<SceneCodeSentence["words"]>[number]
type Times = readonly [start: number, end: number]
type MediaDescriptor = NonNullable<SceneCodeProjection["media"]>[string]
type MediaScene = Pick<TimedScene, "id" | "diagram">
type ProjectedScene = TimingScene & MediaScene & Pick<TimedScene, "component">
type Project = Pick<VideoProject, "width" | "height" | "fps" | "theme"> &
  Partial<Pick<VideoProject, "presenter" | "platform" | "sceneMedia">>

/**
 * Without a `reference`, the scene's component must carry one in its `params`, as its `module` is
 * read unconditionally. Captions and props are cloned, so the record shares no objects with them.
 * `media` is missing when no slot is filled, while `assets` is then an empty object.
 */
export function buildSceneCodeProjection(
  scene: ProjectedScene,
  project: Project,
  compiled: CompiledModule,
  reference = scene.component?.params as ModuleReference,
): SceneCodeProjection {
  const { width, height, fps, presenter = false } = project
  // Picked one by one, so further keys of a theme stay out of the record.
  const { background, accent, text, muted } = project.theme
  const { safeArea, captionBand, content } = platformSceneLayout(project, scene.captions ?? [], presenter)
  const media = sceneCodeMedia(scene, project)
  const slots = Object.entries(media)
  return {
    module: reference.module,
    src: compiled.src,
    sha256: compiled.sha256,
    sourceSha256: compiled.sourceSha256,
    libraries: [...(compiled.libraries ?? [])],
    seed: sceneCodeSeed(scene.id, reference.module),
    aspect: getAspect(width, height),
    theme: { background, accent, text, muted },
    layout: { safeArea, captionBand, content },
    sentences: sceneCodeSentences(scene, fps),
    captions: structuredClone(scene.captions ?? []),
    assets: Object.fromEntries(slots.map(([slot, { src }]) => [slot, src])),
    ...(slots.length && { media }),
    params: structuredClone(reference.props ?? {}) as SceneCodeProjection["params"],
  }
}

/** Compiling again gives the same number: 32 bits of FNV-1a. */
export function sceneCodeSeed(sceneId: string, module: string): number {
  let hash = 0x811c9dc5
  // `Math.imul` keeps the low 32 bits exactly, where an ordinary product would outgrow the
  // precision of a number. Its result is signed; the shift by zero below makes it unsigned.
  for (const byte of Buffer.from(`${sceneId}:${module}`)) hash = Math.imul(hash ^ byte, 0x01000193)
  return hash >>> 0
}

/** By slot: the scene's picture, those of its diagram's nodes, and what is bound to it by name. */
export function sceneCodeMedia(
  { id, diagram }: MediaScene,
  { sceneMedia = {} }: Pick<VideoProject, "sceneMedia">,
): Record<string, MediaDescriptor> {
  // Looks at own keys only, so an id such as "constructor" doesn't find something inherited.
  const entry = (key = "") => (Object.hasOwn(sceneMedia, key) ? sceneMedia[key] : undefined)
  const named = Object.keys(sceneMedia).filter(key => key.startsWith(`${id}#`))
  // Nodes are numbered by their place in the diagram, counting those without media: if only the
  // second has a picture, its slot is "node-2". For scene "a" the key "a#voice" becomes the slot
  // "voice". Named slots come last and thus win over an equal name before them.
  const slots: [string, SceneMediaAsset | undefined][] = [
    ["scene", entry(id)],
    ...(diagram?.nodes ?? []).map(({ media }, i): [string, SceneMediaAsset | undefined] => [
      `node-${i + 1}`,
      entry(media),
    ]),
    ...named.map((key): [string, SceneMediaAsset | undefined] => [key.slice(id.length + 1), entry(key)]),
  ]
  return Object.fromEntries(slots.flatMap(([slot, asset]) => (asset?.src ? [[slot, descriptor(asset)]] : [])))
}

function descriptor({ src, kind, width, height, durationSeconds, fit }: SceneMediaAsset): MediaDescriptor {
  // A given kind goes before the file extension. Audio has no size, even if its asset states one,
  // and unknown values are left out rather than set to undefined.
  return {
    src,
    kind: kind ?? (/\.svg$/i.test(src) ? "svg" : "image"),
    ...(kind !== "audio" && width !== undefined && { width }),
    ...(kind !== "audio" && height !== undefined && { height }),
    ...(Number.isFinite(durationSeconds) && { duration: durationSeconds }),
    ...(fit && { fit }),
  }
}

/** The scene's sentences in scene seconds: as measured, or else spread over the scene by their length. */
export function sceneCodeSentences(scene: TimingScene, fps: number): SceneCodeSentence[] {
  const { durationInFrames } = scene
  const sentences = Array.isArray(scene.sentences) ? scene.sentences : []
  // Runs before the check for an empty list, so a timing error thrown here also stops a scene
  // without sentences.
  const ranges = sentenceTimingRanges(scene, fps)
  if (!sentences.length) return []

  const captions = (scene.captions ?? []).filter(
    ({ startFrame, endFrame }) => Number.isFinite(startFrame) && endFrame > startFrame,
  )
  // Characters are matched by position alone, which works only while captions and sentences have
  // the same text.
  if (captions.length && haveEqualText(captions, sentences)) {
    return captionedSentences(sentences, characterTimes(captions, fps, durationInFrames))
  }
  // Ranges are used only if every sentence has one; otherwise all are spread, so the two kinds of
  // timing never mix in a scene.
  if (sentences.every(({ id }) => Object.hasOwn(ranges, id))) {
    return sentences.map(({ id, text }) => ({ id, text, ...ranges[id] }))
  }

  // At least 1, so a sentence without characters still gets some time and the total can't be zero.
  const weights = sentences.map(({ text }) => Math.max(1, [...withoutSpace(text)].length))
  const total = weights.reduce((sum, weight) => sum + weight, 0)
  const seconds = durationInFrames / fps
  // Each end is computed from the same sum as the next start, so the sentences join without gaps
  // and the last ends with the scene.
  let before = 0
  return sentences.map(({ id, text }, i) => {
    const start = (before / total) * seconds
    before += weights[i]
    return { id, text, start, end: (before / total) * seconds }
  })
}

type CharacterTimes = {
  measured: (position: number) => Times | undefined
  /** When the character at a position begins, and when the one before it ends. */
  opening: (position: number) => number
  closing: (position: number) => number
}

/**
 * Positions count characters without white space through all captions in order. There must be at
 * least one caption, because the last one answers for positions that lie in none.
 */
function characterTimes(captions: Caption[], fps: number, durationInFrames: number): CharacterTimes {
  const measured: (Times | undefined)[] = []
  const runs = captions.map(({ text, startFrame, endFrame, marks }) => {
    const first = measured.length
    const count = [...withoutSpace(text)].length
    for (let i = 0; i < count; i++) {
      // Marks count only if there is exactly one for each character. A caption that fails this is
      // interpolated, while the others keep their marks.
      const mark = marks?.length === count ? marks[i] : undefined
      measured.push(mark && [mark[0] / fps, Math.min(mark[1], durationInFrames) / fps])
    }
    return { first, count, start: startFrame / fps, end: Math.min(endFrame, durationInFrames) / fps }
  })
  type Run = (typeof runs)[number]
  // Assumes equally long characters: in a caption of 6 from 0 to 2 seconds, position 3 is at 1
  // second.
  const within = ({ first, count, start, end }: Run, position: number) =>
    start + ((end - start) * (position - first)) / Math.max(1, count)
  const last = runs[runs.length - 1]
  return {
    measured: position => measured[position],
    opening: position =>
      measured[position]?.[0] ??
      within(runs.find(({ first, count }) => first <= position && position < first + count) ?? last, position),
    // A position between two captions belongs to both: as a closing it takes the end of the
    // earlier one, as an opening the start of the later one. So a pause between captions falls
    // into neither sentence.
    closing: position =>
      measured[position - 1]?.[1] ??
      within(runs.find(({ first, count }) => first < position && position <= first + count) ?? last, position),
  }
}

function captionedSentences(sentences: { id: string; text: string }[], times: CharacterTimes): SceneCodeSentence[] {
  // Runs on through the sentences, which must therefore come in the order in which they are
  // spoken.
  let cursor = 0
  return sentences.map(({ id, text }) => {
    const from = cursor
    const characters = [...withoutSpace(text)]
    cursor += characters.length
    const words = sentenceWords(characters, position => times.measured(from + position), breaksIn(text))
    return { id, text, start: times.opening(from), end: times.closing(cursor), ...(words?.length && { words }) }
  })
}

/** The positions, white space not counted, before which a text has white space. */
function breaksIn(text: string): Set<number> {
  const breaks = new Set<number>()
  let position = 0
  for (const character of text) {
    // The position doesn't advance at white space, so "ab cd" gives 2, and several spaces in a row
    // give the same entry once.
    if (/\s/u.test(character)) breaks.add(position)
    else position++
  }
  return breaks
}

/**
 * Every Han character is a word; other letters, digits and apostrophes join into one. None at all when a character was
 * not measured.
 */
export function sentenceWords(
  characters: readonly string[],
  timeOf: (position: number) => Times | undefined,
  breaks: ReadonlySet<number>,
): Word[] | undefined {
  const words: { text: string; start: number; end: number; index: number; next: number }[] = []
  for (const [position, character] of characters.entries()) {
    // Punctuation makes no word and needs no measured time, but it keeps its position. That also
    // separates its neighbours: after "a,b" the "b" is at 2 while the word "a" expects 1.
    if (!/[\p{L}\p{N}']/u.test(character)) continue
    const times = timeOf(position)
    if (!times) return undefined
    const previous = words.at(-1)
    const isHan = /\p{Script=Han}/u.test(character)
    // A letter joins only if it directly follows the previous word without white space between. As
    // white space has no position of its own, `breaks` has to tell "ab" from "a b".
    if (!isHan && previous?.next === position && !breaks.has(position)) {
      previous.text += character
      previous.end = times[1]
      previous.next = position + 1
    } else {
      // Nothing can follow on a Han character.
      words.push({ text: character, start: times[0], end: times[1], index: position, next: isHan ? -1 : position + 1 })
    }
  }
  // Rounded only here, after joining, and without the helper field `next`.
  return words.map(({ text, start, end, index }) => ({
    text,
    start: thousandths(start),
    end: thousandths(end),
    index,
  }))
}
