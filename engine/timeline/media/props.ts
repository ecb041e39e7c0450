import type { ComponentProps } from "react"
import type { MediaCut } from "./place.ts"

/** What `Audio` and `Video` add to the properties of their elements. */
export type MediaProps = {
  src: string
  trimBefore?: number
  trimAfter?: number
  /** The older names of the two above. */
  startFrom?: number
  endAt?: number
  playbackRate?: number
  /** From 0 to 1, more makes it louder in a render; a function gets the frame since the medium began to play. */
  volume?: number | ((frame: number) => number)
  muted?: boolean
  loop?: boolean
  /** "extend" goes on counting the frame of a volume function over the rounds of a loop. */
  loopVolumeCurveBehavior?: "repeat" | "extend"
  delayRenderTimeoutInMilliseconds?: number
  /** A name for editors. */
  name?: string
}

export type AudioProps = MediaProps & Omit<ComponentProps<"audio">, keyof MediaProps>
export type VideoProps = MediaProps & Omit<ComponentProps<"video">, keyof MediaProps>

/** Properties of other ways to play media; here they have no effect, and the element must not get them. */
const WITHOUT_EFFECT = new Set([
  "acceptableTimeShiftInSeconds",
  "allowAmplificationDuringRender",
  "audioStreamIndex",
  "delayRenderRetries",
  "onAutoPlayError",
  "onVideoFrame",
  "pauseWhenBuffering",
  "showInTimeline",
  "toneFrequency",
  "toneMapped",
  "transparent",
  "useWebAudioApi",
])

export type SplitProps = {
  src: string
  cut: MediaCut
  volume: number | ((frame: number) => number)
  muted: boolean
  /** Whether the frames of a volume function start again with each round of a loop. */
  volumeRepeats: boolean
  /** How long a frame may wait for the medium; undefined leaves the render's own limit. */
  patience?: number
  /** What the element itself gets. */
  element: Record<string, unknown>
}

/** Parts what the engine plays from what the element gets. */
export function splitProps(kind: string, props: MediaProps): SplitProps {
  const { src, startFrom, endAt, trimBefore, trimAfter, playbackRate, volume, muted, loop, name, ...rest } = props
  const { loopVolumeCurveBehavior, delayRenderTimeoutInMilliseconds, ...others } = rest
  const cut: MediaCut = {
    trimBefore: trimBefore ?? startFrom ?? 0,
    trimAfter: trimAfter ?? endAt ?? Infinity,
    playbackRate: playbackRate ?? 1,
    loop: loop ?? false,
  }
  const need = (fits: boolean, rule: string) => {
    if (!fits) throw TypeError(`<${kind}> ${rule}`)
  }
  need(typeof src === "string" && src !== "", "needs a src")
  need(cut.trimBefore >= 0 && cut.trimBefore < Infinity, `cannot begin at frame ${cut.trimBefore}`)
  need(cut.trimAfter > cut.trimBefore, `must end (${cut.trimAfter}) after it begins (${cut.trimBefore})`)
  need(cut.playbackRate > 0 && cut.playbackRate < Infinity, `cannot play at the rate ${cut.playbackRate}`)
  return {
    src,
    cut,
    volume: volume ?? 1,
    muted: muted ?? false,
    volumeRepeats: loopVolumeCurveBehavior !== "extend",
    patience: delayRenderTimeoutInMilliseconds,
    element: Object.fromEntries(Object.entries(others).filter(([key]) => !WITHOUT_EFFECT.has(key))),
  }
}

/** The volume at a frame; it is at least 0. */
export function volumeAt(volume: SplitProps["volume"], frame: number): number {
  const value = typeof volume === "function" ? volume(frame) : volume
  if (typeof value === "number" && Number.isFinite(value)) return Math.max(0, value)
  throw TypeError(`The volume of a sound must be a finite number, but is ${String(value)}`)
}
