import { useSharedRef } from "../picture/use-shared-ref.ts"
import type { AudioProps } from "./props.ts"
import { useHeard } from "./use-heard.ts"
import { useMedium } from "./use-medium.ts"
import { usePlayed } from "./use-played.ts"

/** A sound; in a render it is mixed into the film's sound track. */
export function Audio({ ref, ...props }: AudioProps) {
  const medium = useMedium("Audio", "audio", props)
  const [own, attach] = useSharedRef(ref)
  useHeard(medium)
  usePlayed(medium, own, attach)
  const { host, place, src, element } = medium
  // A player may lend elements of its own, which the browser already lets sound.
  const isLent = host?.mode === "play" && !!host.takeAudio
  if (!place || isLent) return null
  const { autoPlay: _, controls: __, ...rest } = element
  return <audio {...rest} ref={attach} src={src} preload={host?.mode === "play" ? "auto" : "none"} />
}

export const Html5Audio = Audio
