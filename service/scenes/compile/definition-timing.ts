// When the sentences of a scene are spoken, as measured on its voice. Nothing here is estimated: what cannot be matched is
// an error that its author can act on.
import { type ErrorKey, errorSaying, sourceSentence } from "../../../contracts/failure.ts"
import type { TimedScene } from "../../../contracts/film/project.ts"

export type TimingScene = Pick<TimedScene, "id" | "durationInFrames"> &
  Partial<Pick<TimedScene, "audioSrc" | "sentences" | "captions" | "sentenceCaptions">>
/** In scene seconds. */
type TimeRange = { start: number; end: number }

const SCENE_ANCHORS = ["sceneStart", "sceneEnd"]
const NEXT_ACTIONS = [{ tool: "get_job" }, { tool: "import_storyboard" }, { tool: "make_video" }]

export const withoutSpace = (text: string): string => text.replace(/\s/gu, "")

/** Sentences and captions are cut differently, but say the same. */
export function haveEqualText(a: readonly { text: string }[], b: readonly { text: string }[]): boolean {
  const joined = (parts: readonly { text: string }[]) => withoutSpace(parts.map(({ text }) => text).join(""))
  return joined(a) === joined(b)
}

/** By sentence id. A scene without a voice has none. */
export function sentenceTimingRanges(scene: TimingScene, fps: number): Record<string, TimeRange> {
  const { durationInFrames, audioSrc } = scene
  const sentences = Array.isArray(scene.sentences) ? scene.sentences : []
  const captions = scene.sentenceCaptions ?? scene.captions ?? []
  if (!sentences.length || !(captions.length || audioSrc)) return {}

  let length = 0
  const segments = captions.map(({ text, startFrame, endFrame }) => {
    const from = length
    length += withoutSpace(text).length
    return { from, to: length, startFrame, endFrame }
  })
  if (!haveEqualText(captions, sentences)) {
    const ids = sentences.map(sentence => sentence.id)
    throw sentenceTimingError("SENTENCES_NOT_SPOKEN", scene, "", ids, "SENTENCE_TIMING_MISSING")
  }

  const ranges = new Map<string, TimeRange>()
  let from = 0
  for (const sentence of sentences) {
    const refuse = (key: ErrorKey) => sentenceTimingError(key, scene, sentence.id, [...ranges.keys()])
    if (ranges.has(sentence.id) || SCENE_ANCHORS.includes(sentence.id)) {
      throw refuse("SENTENCE_DUPLICATE")
    }
    const to = from + withoutSpace(sentence.text).length
    const covering = segments.filter(segment => segment.to > from && segment.from < to)
    if (!covering.length || !areInOrder(covering, durationInFrames)) {
      throw refuse("SENTENCE_TIMING_MISSING")
    }
    const end = Math.min(covering[covering.length - 1].endFrame, durationInFrames)
    ranges.set(sentence.id, { start: covering[0].startFrame / fps, end: end / fps })
    from = to
  }
  return Object.fromEntries(ranges)
}

function areInOrder(segments: { startFrame: number; endFrame: number }[], durationInFrames: number): boolean {
  return segments.every(
    ({ startFrame, endFrame }, i) =>
      Number.isFinite(startFrame) &&
      Number.isFinite(endFrame) &&
      startFrame >= (i ? segments[i - 1].endFrame : 0) &&
      startFrame < Math.min(endFrame, durationInFrames),
  )
}

/** The second at which each sentence starts. A scene without timed sentences has its own two ends instead. */
export function sentenceTimingMap(scene: TimingScene, fps: number): Record<string, number> {
  const ranges = Object.entries(sentenceTimingRanges(scene, fps))
  if (!ranges.length) return { sceneStart: 0, sceneEnd: scene.durationInFrames / fps }
  return Object.fromEntries(ranges.map(([id, { start }]) => [id, start]))
}

/** The detail is in the message too: render pages and task processes pass on nothing else. */
export function sentenceTimingError(
  errorKey: ErrorKey,
  scene: { id?: unknown } | null | undefined,
  anchorId: string,
  availableIds: string[],
  code: string = errorKey,
): Error {
  const hint =
    code === "SENTENCE_ANCHOR_UNKNOWN"
      ? "无旁白幕请使用 sceneStart/sceneEnd；有旁白幕请使用 availableIds 中的句子 id。"
      : "核对本幕旁白与实际配音文本及时间（句子由管线按旁白生成），修正后重新渲染。"
  const sceneId = String(scene?.id ?? "")
  const params = { sceneId, sentenceId: anchorId }
  const message = sourceSentence(errorKey, params)
  const detail = { code, sceneId, anchorId, availableIds, message, hint, nextActions: NEXT_ACTIONS }
  const { message: userMessage, ...fields } = detail
  const said = { errorKey, params, userMessage, diagnostic: detail, errors: [detail] }
  return errorSaying(`${code}: ${JSON.stringify(detail)}`, { ...fields, ...said })
}
