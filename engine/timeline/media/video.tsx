import { useSharedRef } from "../picture/use-shared-ref.ts"
import type { VideoProps } from "./props.ts"
import { useHeard } from "./use-heard.ts"
import { useMedium } from "./use-medium.ts"
import { usePlayed } from "./use-played.ts"
import { useSought } from "./use-sought.ts"

/** A video that shows its picture of the current frame, in a render as in a player. */
export function Video(props: VideoProps) {
  return <PlainVideo {...props} />
}

/** `onFailure` hears of a video that a render cannot show, which otherwise fails the frame. */
export function PlainVideo({ ref, onFailure, ...props }: VideoProps & { onFailure?: (error: Error) => void }) {
  const medium = useMedium("Video", "video", props)
  const [own, attach] = useSharedRef(ref)
  useHeard(medium)
  useSought(medium, own, onFailure)
  usePlayed(medium, own)
  const { host, place, src, element } = medium
  if (!place) return null
  // Sounds of a render are mixed from the file itself. A player sets the sound as it plays.
  const { autoPlay: _, ...rest } = element
  return <video {...rest} ref={attach} src={src} muted={host?.mode === "draw"} playsInline preload="auto" />
}

export const Html5Video = Video
