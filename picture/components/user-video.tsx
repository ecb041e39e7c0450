/*
 * Places a clip in one of the layout's video slots and moves it in and out with the scene. Two
 * clocks meet here: the trim points count frames of the clip, the motion counts frames of the
 * scene. Both are derived from the current frame alone, so any frame can be drawn by itself.
 */
import type { CSSProperties } from "react"
import type { TimedScene } from "../../contracts/film/project.ts"
import { Freeze, Html5Video, staticFile, useCurrentFrame, useVideoConfig } from "../../engine/timeline/index.ts"
import { clamp } from "../clamp.ts"
import { type Aspect, defaultVideoSlot, getAspect, getVideoLayout, type VideoSlot } from "./layout.ts"

type Clip = NonNullable<TimedScene["clip"]>

export type UserVideoProps = {
  /** Public path. */
  src: string
  muted?: boolean
  orientation: Aspect
  slot?: VideoSlot
  fit?: Clip["fit"]
  enter?: Clip["enter"]
  exit?: Clip["exit"]
  /**
   * Both seconds are positions in the clip, not in the scene.
   */
  startSeconds?: number
  endSeconds?: number
}

/** A video in its slot of the frame, as it comes, plays and goes during the scene. */
export function UserVideo(props: UserVideoProps) {
  const { src, muted = true, orientation, fit = "contain", enter = "fade", exit = "fade" } = props
  const { startSeconds = 0, endSeconds } = props
  const frame = useCurrentFrame()
  const { width, height, fps, durationInFrames } = useVideoConfig()
  const slot = props.slot ?? defaultVideoSlot(getAspect(width, height), orientation)
  const { left, top, right, bottom } = getVideoLayout(width, height).videoSlots[slot]

  const first = Math.max(0, Math.round(startSeconds * fps))
  // At least one frame is kept, even if the end lies before the start. At 20 fps, seconds 2 to 5
  // give frames 40 to 100, a length of 60: from scene frame 60 on, frame 59 stays.
  const last = endSeconds === undefined ? Infinity : Math.max(first + 1, Math.round(endSeconds * fps))
  // A blurred fit draws the clip twice, and the copy behind is muted so that the sound isn't
  // doubled.
  const video = (isMuted: boolean, style: CSSProperties) => (
    <Html5Video
      src={staticFile(src)}
      muted={isMuted}
      trimBefore={first}
      trimAfter={last}
      style={{ position: "absolute", inset: 0, width: "100%", height: "100%", ...style }}
    />
  )
  const length = last - first

  return (
    <div
      data-video-slot={slot}
      style={{
        position: "absolute",
        left,
        top,
        width: right - left,
        height: bottom - top,
        overflow: "hidden",
        backgroundColor: "#000",
        ...videoMotion({ frame, fps, durationInFrames, enter, exit, shift: (slot === "left" ? -0.08 : 0.08) * width }),
      }}
    >
      {/* A scene that outlasts its clip keeps the last picture. */}
      <Freeze frame={Math.min(frame, length - 1)} active={frame >= length}>
        {fit === "blur" && video(true, { objectFit: "cover", filter: "blur(24px)", scale: "1.12", opacity: 0.62 })}
        {video(muted, { objectFit: fit === "cover" ? "cover" : "contain" })}
      </Freeze>
    </div>
  )
}

type Motion = Required<Pick<UserVideoProps, "enter" | "exit">> & {
  frame: number
  fps: number
  durationInFrames: number
  /** How far beside its place a sliding video starts. */
  shift: number
}

/** How visible the video is and where it stands at a frame of its scene. */
export function videoMotion({ frame, fps, durationInFrames, enter, exit, shift }: Motion) {
  // At 20 fps the arrival takes 7 frames: 0 at frame 0, 1 from frame 7 on.
  const arrived = clamp(frame / Math.max(1, Math.round(0.35 * fps)))
  const leaves = Math.max(0, durationInFrames - Math.max(1, Math.round(0.3 * fps)))
  const left = durationInFrames - 1 - leaves
  // For 60 frames at 20 fps, leaving starts at 54 and `left` is 5, so this falls from 1 at 54 to 0
  // at 59, the last frame. With no frames to fall over, it stays 1.
  const staying = left > 0 ? clamp(1 - (frame - leaves) / left) : 1

  // Of one kind of motion the arrival wins.
  const stateOf = (kind: "slide" | "pop") => {
    if (enter === kind) return arrived
    return exit === kind ? staying : 1
  }
  // Slides and pops fade as well; only a cut keeps its end fully opaque.
  return {
    opacity: (enter === "cut" ? 1 : arrived) * (exit === "cut" ? 1 : staying),
    transform: `translateX(${(1 - stateOf("slide")) * shift}px) scale(${0.92 + 0.08 * stateOf("pop")})`,
  }
}
