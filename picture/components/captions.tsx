/*
 * Picks the captions due at a frame and draws them in the caption band. `BandCaptions` works from
 * a scene's own frame and may show several texts at once; `ActiveCaption` works from the film's
 * frame and the compiled timeline and shows a single one. Both pass their texts, with the theme of
 * that moment, to `CaptionBox`, which does the layout and the styling.
 */
import type { CSSProperties } from "react"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import type { CompiledTimeline } from "../../contracts/film/transitions.ts"
import { useCurrentFrame, useVideoConfig } from "../../engine/timeline/index.ts"
import { FONT_STACK } from "../fonts.ts"
import { platformSceneLayout } from "../platform-layout.ts"
import { CAPTION_GEOMETRY, getVideoLayout, type Rect } from "./layout.ts"
import { themeAt } from "./range-theme.ts"

type Theme = VideoProject["theme"]

type CaptionBoxProps = {
  project: VideoProject
  scene: TimedScene
  band?: Rect
  texts: { key: string; text: string }[]
  theme?: Theme
}

/**
 * The one place where captions are drawn. Films restyle the band and its single child through the attribute, so both
 * stay as they are.
 */
export function CaptionBox({ project, scene, theme = project.theme, ...given }: CaptionBoxProps) {
  const { width, height } = useVideoConfig()
  // Texts of nothing but white space go first, so that they can't leave an empty dark box on the
  // picture.
  const texts = given.texts.filter(({ text }) => text.trim())
  if (!texts.length) return null
  const { aspect, type } = getVideoLayout(width, height)
  // A band given by the caller wins. Otherwise the layout is worked out with the size of the
  // composition, which replaces the project's own width and height.
  const band =
    given.band ?? platformSceneLayout({ ...project, width, height }, scene.captions, project.presenter).captionBand
  return (
    <div
      data-band-captions
      style={{
        position: "absolute",
        left: band.left,
        top: band.top,
        width: band.right - band.left,
        height: band.bottom - band.top,
        zIndex: 60,
        display: "flex",
        alignItems: "flex-end",
        justifyContent: "center",
        pointerEvents: "none",
        overflow: "hidden",
      }}
    >
      <div
        style={{
          boxSizing: "border-box",
          maxWidth: "100%",
          maxHeight: "100%",
          overflow: "hidden",
          padding: "13px 24px 15px",
          fontFamily: FONT_STACK,
          fontWeight: 600,
          fontSize: aspect === "landscape" ? CAPTION_GEOMETRY.fontSize : type.caption,
          lineHeight: 1.36,
          letterSpacing: "0.015em",
          textAlign: "center",
          whiteSpace: "pre-line",
          overflowWrap: "break-word",
          ...(project.captionStyle === "box" ? boxStyle(theme) : CLEAN),
        }}
      >
        {texts.map(({ key, text }) => (
          <div key={key}>{text}</div>
        ))}
      </div>
    </div>
  )
}

function isDark(colour: string): boolean {
  // Expects `#rrggbb`: the pairs start at characters 1, 3 and 5, so "#f5f4ec" gives 245, 244 and
  // 236.
  const [red, green, blue] = [1, 3, 5].map(at => Number.parseInt(colour.slice(at, at + 2), 16))
  // Weighted brightness from 0 to 255. "#0d1518" comes to about 19 and counts as dark; "#f5f4ec"
  // comes to about 243 and doesn't.
  return 0.299 * red + 0.587 * green + 0.114 * blue < 96
}

/**
 * The border appends the alpha digits 66 (102 of 255, or 40 %) to `muted`, which therefore has to
 * be a six-digit hex colour.
 */
const boxStyle = ({ text, muted }: Theme): CSSProperties => ({
  borderRadius: 14,
  // The text colour of a light theme would vanish on the dark box.
  color: isDark(text) ? "#FFFFFF" : text,
  background: "rgba(4, 9, 12, 0.88)",
  border: `1px solid ${muted}66`,
  boxShadow: "0 10px 36px rgba(0, 0, 0, 0.32)",
})

/** Readable on any ground, and exactly as large as the box. */
const CLEAN: CSSProperties = {
  color: "#FFFFFF",
  border: "1px solid transparent",
  textShadow: [
    "0 0 1px rgba(0, 0, 0, 0.95)",
    "1px 1px 0 rgba(0, 0, 0, 0.72)",
    "-1px -1px 0 rgba(0, 0, 0, 0.72)",
    "1px -1px 0 rgba(0, 0, 0, 0.72)",
    "-1px 1px 0 rgba(0, 0, 0, 0.72)",
    "0 0 3px rgba(0, 0, 0, 0.85)",
    "0 2px 8px rgba(0, 0, 0, 0.6)",
    "0 4px 22px rgba(0, 0, 0, 0.45)",
  ].join(", "),
}

type BandCaptionsProps = { project: VideoProject; scene: TimedScene; band?: Rect }

/** The captions of a scene at its own frame. */
export function BandCaptions({ project, scene, band }: BandCaptionsProps) {
  const frame = useCurrentFrame()
  // The end frame is exclusive: a caption from 0 to 30 is seen on frames 0 to 29, and one that
  // starts at 30 follows without sharing a frame. Captions that do overlap are stacked in the
  // order of the list.
  const texts = scene.captions
    .filter(({ startFrame, endFrame }) => startFrame <= frame && frame < endFrame)
    .map(({ startFrame, endFrame, text }) => ({ key: `${startFrame}-${endFrame}-${text}`, text }))
  return (
    <CaptionBox
      project={project}
      scene={scene}
      band={band}
      texts={texts}
      theme={themeAt(project.theme, scene, frame)}
    />
  )
}

type ActiveCaptionProps = { project: VideoProject; frame: number; timeline: CompiledTimeline }

/** The one caption of a film whose scenes overlap: the one that began last. */
export function ActiveCaption({ project, frame, timeline }: ActiveCaptionProps) {
  // Caption frames count from the scene's start, so they are moved onto the film's frames: in a
  // segment that starts at 100, a caption from 10 to 40 shows at 110 to 139. The segment is
  // checked first, so a caption ends with its scene even if its own end lies later. Equal starts
  // go to the scene with the higher index.
  const [latest] = timeline.segments
    .filter(({ index, start, end }) => project.scenes[index] && start <= frame && frame < end)
    .flatMap(({ index, start }) =>
      project.scenes[index].captions.map(({ text, startFrame, endFrame }) => ({
        text,
        index,
        sceneStart: start,
        start: start + startFrame,
        end: start + endFrame,
      })),
    )
    .filter(({ start, end }) => start <= frame && frame < end)
    .sort((a, b) => b.start - a.start || b.index - a.index)
  if (!latest) return null

  // `sceneStart` leads back to the scene's own frame, by which its theme is looked up: film frame
  // 120 in a segment from 100 is frame 20.
  const { text, index, start, sceneStart } = latest
  const scene = project.scenes[index]
  return (
    <CaptionBox
      project={project}
      scene={scene}
      texts={[{ key: `${index}-${start}-${text}`, text }]}
      theme={themeAt(project.theme, scene, frame - sceneStart)}
    />
  )
}
