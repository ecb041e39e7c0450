/*
 * Shows which paragraph of the source a scene quotes. Given a project, it first looks up the scene
 * at the current frame and passes on that scene's range; given a range, it goes straight to the
 * badge, which decides whether there is anything to show.
 */
import { getTimelineSegments } from "../../contracts/film/compile-transitions.ts"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import { useCurrentFrame } from "../../engine/timeline/index.ts"
import { FONT_STACK } from "../fonts.ts"

type BadgeProps = { enabled?: boolean; sourceRange?: Partial<NonNullable<TimedScene["sourceRange"]>> | null }

/** Names the paragraph of the source that a scene quotes: the scene on screen, or a given range. */
export function SourceBadge(props: { project: VideoProject } | BadgeProps) {
  return "project" in props ? <FilmBadge {...props} /> : <Badge {...props} />
}

function FilmBadge({ project }: { project: VideoProject }) {
  const frame = useCurrentFrame()
  // Where segments overlap, the last in order wins. Between scenes the index is -1, so the range
  // is undefined and `enabled` falls back to false.
  const onScreen = getTimelineSegments(project).findLastIndex(({ start, end }) => start <= frame && frame < end)
  const sourceRange = project.scenes[onScreen]?.sourceRange
  return <Badge enabled={sourceRange?.showSourceBadge} sourceRange={sourceRange} />
}

function Badge({ enabled = false, sourceRange }: BadgeProps) {
  const paragraph = sourceRange?.paragraph
  // Paragraphs count from 1: a missing number, 0 or 1.5 draws nothing, even when the badge is
  // enabled.
  if (!enabled || !Number.isInteger(paragraph) || paragraph! < 1) return null
  return (
    <div
      data-source-badge
      style={{
        position: "absolute",
        right: 32,
        bottom: 8,
        zIndex: 40,
        padding: "3px 9px",
        borderRadius: 4,
        color: "#FFFFFF",
        background: "rgba(4, 9, 12, 0.88)",
        fontFamily: FONT_STACK,
        fontSize: 18,
        lineHeight: 1.4,
        whiteSpace: "nowrap",
        pointerEvents: "none",
      }}
    >
      {`引自原文 第 ${paragraph} 段`}
    </div>
  )
}
