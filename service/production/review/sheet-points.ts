// The moments at which a film is looked at, the same for its MP4 and for its compiled picture.
import { getTimelineSegments } from "../../../contracts/film/compile-transitions.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { thousandths } from "../../../contracts/thousandths.ts"
import { refusal } from "./refusal.ts"

export type ContactSheetPoint = {
  /** From 1; null for the closing point. */
  sceneIndex: number | null
  sceneId: string | null
  point: "start" | "mid" | "end" | "outro"
  frame: number
  outroKind?: "brand-outro" | "video-end"
  timeSeconds: number
}

export function contactSheetFrames(project: VideoProject): ContactSheetPoint[] {
  // A missing project falls through to the refusal below instead of failing on the destructuring.
  const { fps, scenes, brandOutro, timeline } = project ?? {}
  if (!Number.isInteger(fps) || fps <= 0 || !Array.isArray(scenes) || !scenes.length) {
    throw refusal("CONTACT_SHEET_INVALID_PROJECT")
  }
  const segments = getTimelineSegments(project)
  // The latest end of all segments, which need not be the end of the last one.
  const contentEnd = Math.max(...segments.map(({ end }) => end))
  const outroLength = brandOutro?.durationInFrames ?? 0
  // A recorded total wins over the sum, but is refused below if it is shorter than the scenes.
  const total = timeline?.totalDurationInFrames ?? contentEnd + outroLength
  const areWhole = segments.every(({ start, end }) => Number.isInteger(start) && Number.isInteger(end) && end > start)
  if (!areWhole || !Number.isInteger(total) || total < contentEnd) throw refusal("CONTACT_SHEET_INVALID_TIMELINE")

  // An end is exclusive. A segment from 0 to 90 gives the frames 0, 44 and 89; a segment of one
  // frame gives that frame three times.
  const points = segments.flatMap(({ start, end }, index): Omit<ContactSheetPoint, "timeSeconds">[] => {
    // Segments are matched to scenes by position, so both must be in the same order.
    const scene = { sceneIndex: index + 1, sceneId: scenes[index].id }
    return [
      { ...scene, point: "start", frame: start },
      { ...scene, point: "mid", frame: Math.floor((start + end - 1) / 2) },
      { ...scene, point: "end", frame: end - 1 },
    ]
  })
  // The middle of the outro, or the last frame without one. Scenes ending at 300 and an outro of
  // 90 give 345; a recorded total of 300 would cap that at 299.
  const frame = brandOutro ? Math.min(total - 1, contentEnd + Math.floor(outroLength / 2)) : total - 1
  const outroKind = brandOutro ? "brand-outro" : "video-end"
  points.push({ sceneIndex: null, sceneId: null, point: "outro", frame, outroKind })
  // Frames count from 0, so frame 45 at 30 fps lies at 1.5 seconds.
  return points.map(point => ({ ...point, timeSeconds: thousandths(point.frame / fps) }))
}

/**
 * Meant for points of a scene: both callers deal with the closing point separately, whose null
 * would come out as text.
 */
const sceneNumber = ({ sceneIndex }: ContactSheetPoint) => String(sceneIndex).padStart(2, "0")

export const fileOfPoint = (sample: ContactSheetPoint) =>
  sample.point === "outro" ? "frames/outro.png" : `frames/scene-${sceneNumber(sample)}-${sample.point}.png`

export function labelOfPoint(sample: ContactSheetPoint): string {
  // A capital S, because the glyphs of the sheet have no small one. The names of the points are
  // raised to capitals for the same reason.
  const time = `${sample.timeSeconds.toFixed(3)}S`
  if (sample.point !== "outro") return `${sceneNumber(sample)} ${sample.point.toUpperCase()} ${time}`
  return `${sample.outroKind === "brand-outro" ? "OUTRO" : "END"} ${time}`
}
