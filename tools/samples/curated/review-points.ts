// What can be read off a built film's model: the six frames to look at, and whether its captions are in order.
import { absoluteCaptions, getTimelineSegments } from "../../../contracts/film/compile-transitions.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"

export type ReviewPoint = { frame: number; label: string }

export const REVIEW_FRAMES = 6

/**
 * Rounds down, so a range from 0 to 25 gives frame 12.
 */
const middle = ({ start, end }: { start: number; end: number }) => Math.floor((start + end) / 2)

/** Only a film of three or five scenes has six. */
export function reviewPoints(project: VideoProject): ReviewPoint[] {
  const { scenes, timeline, brandOutro, fps } = project
  const segments = getTimelineSegments(project)
  const contentEnd = segments.at(-1)?.end ?? 0
  const total = timeline?.totalDurationInFrames ?? contentEnd + (brandOutro?.durationInFrames ?? 0)
  // One point for each scene. With the closing point that makes six for five scenes; a film of
  // three gets two more below.
  const points = segments.map((segment, at) => ({ frame: middle(segment), label: `${scenes[at].id} 幕中` }))
  if (segments.length === 3) {
    const [{ start, end }] = segments
    // Goes in as the second point, 24 frames into the first scene or on its last frame if it is
    // shorter: a scene of 10 frames gives start + 9.
    points.splice(1, 0, { frame: start + Math.min(24, end - start - 1), label: "开场进入" })
    points.push({ frame: contentEnd - 18, label: "末幕收束" })
  }
  const transition = timeline?.transitions.find(one => one.durationInFrames > 0 || one.end > one.start)
  // Replaces the second point instead of adding one, so the count stays at six. Transitions
  // without any length are passed over, as they have no middle to show.
  if (transition) points[1] = { frame: middle(transition), label: `${transition.kind} 转场中点` }
  points.push({ frame: total - Math.round(fps), label: "通用片尾" })
  if (points.length !== REVIEW_FRAMES || !points.every(({ frame }) => frame >= 0 && frame < total)) {
    throw new Error("Expected six valid review points")
  }
  return points
}

export function captionIssues(project: VideoProject): string[] {
  const segments = getTimelineSegments(project)
  const squeezed = (text = "") => text.replace(/\s/g, "")
  const ofScenes = project.scenes.flatMap(({ id, narration, captions }, at) => {
    const length = segments[at].end - segments[at].start
    const isSame = squeezed(captions.map(({ text }) => text).join("")) === squeezed(narration)
    // Caption frames count from the start of their scene. In a scene of 100 frames, captions at
    // 0–40 and 40–100 pass; a second one that starts at 39 or ends at 101 is reported.
    const mistimed = captions.filter(
      ({ startFrame, endFrame }, i) =>
        startFrame < (captions[i - 1]?.endFrame ?? 0) || endFrame <= startFrame || endFrame > length,
    )
    return [
      ...(isSame ? [] : [`${id}: caption text differs from narration`]),
      ...mistimed.map(() => `${id}: caption timing outside scene`),
    ]
  })
  // Captions may touch: one that starts on the frame where the previous one ends is no overlap.
  const overlapping = absoluteCaptions(project).filter(({ start }, i, all) => i > 0 && start < all[i - 1].end)
  return [...ofScenes, ...overlapping.map(() => "absolute caption overlap")]
}
