/*
 * Draws a scene around a video that is looked up by the scene's id. Slot, sound and time range
 * come from the scene's `clip` where it sets them, and otherwise from the media and the project.
 * Title and captions are placed after the video, so they lie over it. Without media the ground,
 * title and captions still appear; `previewOnly` leaves just the ground in the theme of the
 * current frame.
 */
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import { AbsoluteFill, useCurrentFrame, useVideoConfig } from "../../engine/timeline/index.ts"
import { FONT_STACK } from "../fonts.ts"
import { BandCaptions } from "./captions.tsx"
import { getAspect, getVideoLayout, sceneLayout, type VideoSlot } from "./layout.ts"
import { themeAt } from "./range-theme.ts"
import { UserVideo } from "./user-video.tsx"

/**
 * Longest stretch played when the clip names neither an end nor a maximum of its own.
 */
const MAX_SECONDS = 30

type ClipSceneProps = {
  project: VideoProject
  scene: TimedScene
  renderCaptions?: boolean
  previewOnly?: boolean
}

/** A scene that plays a video of the user's. */
export function ClipScene({ project, scene, renderCaptions = true, previewOnly = false }: ClipSceneProps) {
  const { width, height } = useVideoConfig()
  const theme = themeAt(project.theme, scene, useCurrentFrame())
  const { clip } = scene
  const { clipMedia = {} } = project
  // The own-property check keeps a scene id such as "constructor" from finding something inherited
  // from `Object.prototype`.
  const media = Object.hasOwn(clipMedia, scene.id) ? clipMedia[scene.id] : undefined
  // Without a chosen slot, a video fills the frame if its orientation matches; otherwise, or
  // without media, the slot is "right".
  const slot = clip?.slot ?? (media?.orientation === getAspect(width, height) ? "full" : "right")
  const hasTitle = scene.component?.id === "media.userClip" && slot !== "full" && scene.title !== ""

  const video = () => {
    if (!media) return null
    // The start also moves the default end: from 12 s, a video of 50 s stops at 42 s, while one of
    // 20 s stops at its own end. An `endSeconds` in the clip replaces this sum.
    const start = clip?.startSeconds ?? 0
    // With a mix for the whole film the clip's sound is a part of that.
    const isHeard = media.sourceVideo && media.hasAudio && !project.timelineAudioSrc && clip?.audio !== "mute"
    return (
      <UserVideo
        src={media.src}
        orientation={media.orientation}
        slot={slot}
        fit={clip?.fit}
        enter={clip?.enter}
        exit={clip?.exit}
        startSeconds={start}
        endSeconds={clip?.endSeconds ?? Math.min(media.durationSeconds, start + (clip?.maxSeconds ?? MAX_SECONDS))}
        muted={!isHeard}
      />
    )
  }

  return (
    <AbsoluteFill
      data-clip-scene={scene.id}
      style={{ backgroundColor: theme.background, color: theme.text, fontFamily: FONT_STACK, overflow: "hidden" }}
    >
      {!previewOnly && video()}
      {!previewOnly && hasTitle && <SideTitle project={project} scene={scene} slot={slot} />}
      {!previewOnly && renderCaptions && <BandCaptions project={project} scene={scene} />}
    </AbsoluteFill>
  )
}

type TitleProps = Pick<ClipSceneProps, "project" | "scene"> & { slot: VideoSlot }

function SideTitle({ project, scene, slot }: TitleProps) {
  const { width, height } = useVideoConfig()
  const { left, top, right, bottom } = sceneLayout({ width, height }, {}, scene.captions, project.presenter).content
  const isLandscape = getAspect(width, height) === "landscape"
  // Scale against a design of 1920 × 1080, or of 1080 on the short side in other aspects. At 1280
  // × 720 it is 2/3, which makes the title 36 px high.
  const unit = isLandscape ? Math.min(width / 1920, height / 1080) : Math.min(width, height) / 1080
  // Inset as a share of the content area, not of the frame, so the title moves along when that
  // area shrinks.
  const x = left + (110 / 1920) * (right - left)
  // In narrow frames the video begins earlier than a title of full width ends.
  const beside = slot === "right" ? getVideoLayout(width, height).videoSlots.right.left - x - 24 * unit : Infinity
  return (
    <div
      style={{
        position: "absolute",
        left: x,
        top: top + (260 / 1080) * (bottom - top),
        maxWidth: Math.min(650 * unit, beside),
        fontSize: 54 * unit,
        lineHeight: 1.25,
        color: "#f5f4ec",
        // The title may lie on the video, or on a light ground.
        textShadow: `0 0 ${2 * unit}px rgba(0, 0, 0, 0.6), 0 ${2 * unit}px ${14 * unit}px rgba(0, 0, 0, 0.6)`,
      }}
    >
      {scene.title}
    </div>
  )
}
