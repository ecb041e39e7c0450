/*
 * Shows a scene's asset as a picture or a muted video, the fallback if there is no asset, and
 * nothing for audio. The asset is first reduced to one record, whether given as text or object;
 * the style then goes to Picture or Clip.
 */
import type { MediaProps, SceneAsset } from "@quenlomir/scene"
import { type CSSProperties, useState } from "react"
import { Html5Video, Img, Sequence, useCurrentFrame, useVideoConfig } from "../../../engine/timeline/index.ts"
import { numberOr } from "./read-props.ts"

export function Media({ asset, frame, fit, style, fallback }: MediaProps) {
  if (!asset) return fallback ?? null
  const { src, kind, duration, fit: ownFit } = recordOf(asset)
  if (kind === "audio") return null
  const display: CSSProperties = {
    width: "100%",
    height: "100%",
    display: "block",
    objectFit: fit ?? ownFit ?? "contain",
    ...style,
  }
  // The key remounts Picture when the source changes, so an earlier failure does not stick to the
  // new one.
  if (kind !== "video") return <Picture key={src} src={src} style={display} />
  return <Clip src={src} frame={numberOr(frame, 0)} duration={duration} style={display} />
}

function recordOf(asset: string | SceneAsset): Partial<SceneAsset> & { src: string } {
  if (typeof asset === "string") return { src: asset }
  const { kind, fit, duration } = asset
  return { src: String(asset.src ?? asset), kind, fit, duration }
}

/** A picture that can't be had fails its scene, which shows why, and not the whole film. */
function Picture({ src, style }: { src: string; style: CSSProperties }) {
  const [failed, setFailed] = useState(false)
  // Thrown in render because React's error boundaries do not catch what an event handler throws.
  if (failed) throw Error(`MEDIA_UNAVAILABLE: 无法载入画面素材 ${src.slice(0, 200)}`)
  return <Img src={src} style={style} onError={() => setFailed(true)} />
}

type ClipProps = { src: string; frame: number; duration: number | undefined; style: CSSProperties }

/** Starts the video so that its picture is that of the scene's frame, which under transitions is not the film's. */
function Clip({ src, frame, duration, style }: ClipProps) {
  const { fps } = useVideoConfig()
  const current = useCurrentFrame()
  const local = Math.max(0, Math.round(frame))
  const isLimited = typeof duration === "number" && Number.isFinite(duration)
  // A known duration makes the clip loop: 2.5 s at 30 fps is 75 frames, so frame 80 shows frame 5.
  // The minimum of 1 avoids a remainder by zero.
  const shown = isLimited ? local % Math.max(1, Math.floor(duration * fps)) : local
  return (
    <Sequence from={current - shown} layout="none">
      <Html5Video src={src} muted style={style} />
    </Sequence>
  )
}
