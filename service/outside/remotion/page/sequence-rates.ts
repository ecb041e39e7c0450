/*
 * Wraps the host's sequence, loop, freeze and media components so that rates multiply through
 * nesting. A rated sequence converts its props to composition frames for the host, and Clock,
 * rendered inside it, publishes the new rate by context. The hooks multiply host frames by that
 * rate on the way out, the components divide by it on the way in, and media read it together with
 * the volume offset.
 */
import type { ReactElement, ReactNode } from "react"
import type { Host, Props, React } from "./host.ts"

/**
 * Gives sequences a playback rate. The host goes on counting in frames of the composition; only what the author sees
 * and hands in is in the units of the enclosing sequences.
 */
export function sequenceRates(React: React, host: Host) {
  const { createElement: h, createContext, useContext, useMemo, forwardRef } = React
  const { SequenceContext } = host.Internals
  // The product of the rates of the enclosing sequences: a sequence at 3 inside one at 2 provides
  // 6.
  const Rate = createContext(1)
  const VisibleStart = createContext(0)
  const VolumeOffset = createContext(0)

  /** Divided and multiplied again, a whole frame comes back a little off; authors compare with `===`. */
  const scaled = (frames: number, rate: number) => {
    const value = frames * rate
    // Only values within a millionth of a whole number are rounded, so 10.5 stays. Adding 0 turns
    // -0 into 0, and Infinity falls through unchanged because its difference is NaN.
    return Math.abs(value - Math.round(value)) < 1e-6 ? Math.round(value) + 0 : value
  }

  const useCurrentFrame = () => scaled(host.useCurrentFrame(), useContext(Rate))

  function useVideoConfig() {
    const config = host.useVideoConfig()
    const rate = useContext(Rate)
    return useMemo(() => ({ ...config, durationInFrames: scaled(config.durationInFrames, rate) }), [config, rate])
  }

  function Clock({ rate, trim, from, children }: Props) {
    const place = useContext<Props>(SequenceContext)
    // In composition frames, and never earlier than the enclosing visible start: with
    // cumulatedFrom 0 and from -10 it is 0.
    const visibleStart = Math.max(0, useContext(VisibleStart), place.cumulatedFrom + from)
    const negativeStart = place.cumulatedFrom + place.relativeFrom - visibleStart
    // Ends in the author's units. With visibleStart 0, cumulatedFrom 0, relativeFrom -10 and
    // cumulatedNegativeFrom 0, negativeStart is -10, and at rate 2 the offset is 20.
    const offset = (place.cumulatedNegativeFrom - negativeStart) * rate
    const withTrim = useMemo(
      () => ({ ...place, durationInFrames: place.durationInFrames + trim / rate }),
      [place, trim, rate],
    )
    const inner = h(
      VisibleStart.Provider,
      { value: visibleStart },
      h(VolumeOffset.Provider, { value: offset }, children),
    )
    return h(SequenceContext.Provider, { value: withTrim }, h(Rate.Provider, { value: rate }, inner))
  }

  function checkedRate(rate: number) {
    // Everything below divides by the rate, so zero, negative, NaN and infinite values must not
    // pass.
    if (Number.isFinite(rate) && rate > 0) return rate
    console.warn("Sequence playbackRate must be positive and finite; playing this sequence at 1x.")
    return 1
  }

  const rated = (HostSequence: any) =>
    forwardRef(({ playbackRate = 1, children, ...props }: Props, ref) => {
      const { durationInFrames = Infinity, trimBefore: trim = 0, freeze, premountFor } = props
      const parentRate = useContext(Rate)
      const rate = parentRate * useMemo(() => checkedRate(playbackRate), [playbackRate])
      // Start and premount are counted on the parent's clock, length, trim and freeze on the
      // sequence's own. With a parent rate of 2 and playbackRate 1.5, from 60 becomes 30, while a
      // duration of 90 is divided by 3 and also becomes 30.
      const from = (props.from ?? 0) / parentRate
      const window = {
        from,
        durationInFrames: durationInFrames / rate,
        trimBefore: trim / rate,
        ...(freeze != null && { freeze: freeze / rate }),
        ...(premountFor != null && { premountFor: premountFor / parentRate }),
      }
      // The converted window must follow the props to replace the author's numbers.
      return h(HostSequence, { ...props, ...window, ref }, h(Clock, { rate, trim, from }, children))
    })
  const Sequence = rated(host.Sequence)

  function Freeze({ frame, active, ...props }: Props) {
    const rate = useContext(Rate)
    // A callback expects the author's frames, so the host's running frame is scaled before it is
    // asked.
    const asked = typeof active === "function" ? (running: number) => active(scaled(running, rate)) : active
    return h(host.Freeze, { ...props, frame: frame / rate, active: asked })
  }

  function Loop(props: Props) {
    return h(host.Loop, { ...props, durationInFrames: props.durationInFrames / useContext(Rate) })
  }
  Loop.useLoop = () => {
    const loop = host.Loop.useLoop()
    const rate = useContext(Rate)
    return loop && { ...loop, durationInFrames: scaled(loop.durationInFrames, rate) }
  }

  function seriesItems(children: ReactNode): ReactElement<Props>[] {
    const items: ReactElement<Props>[] = []
    React.Children.forEach(children, child => {
      // React.Children.forEach hands over undefined and booleans as null, so conditional children
      // are skipped too.
      if (child === null || (typeof child === "string" && !child.trim())) return
      const element = React.isValidElement<Props>(child) ? child : null
      if (element?.type === React.Fragment) items.push(...seriesItems(element.props.children))
      else if (element && element.type === host.Series.Sequence) items.push(element)
      else throw new Error("Series expects Series.Sequence children")
    })
    return items
  }

  function Series({ children, ...props }: Props) {
    let cursor = 0
    const sequences = seriesItems(children).map(({ key, props: { offset = 0, ...own } }, index) => {
      const from = cursor + offset
      // An offset also moves what follows: durations 30 and 20 with offset -5 on the second start
      // at 0 and 25, and a third starts at 45.
      cursor = from + own.durationInFrames
      return h(Sequence, { ...own, from, key: key ?? index })
    })
    return h(Sequence, { layout: "none", ...props }, sequences)
  }
  Series.Sequence = host.Series.Sequence

  /** The host's media honour a rate themselves: their clock must not be sped up a second time. */
  const medium = (name: string) =>
    forwardRef(({ playbackRate = 1, volume, ...props }: Props, ref) => {
      const rate = useContext(Rate)
      const offset = useContext(VolumeOffset)
      // At rate 2 with offset 20, host frame 15 asks the author's callback for the volume at 10.
      const own = typeof volume === "function" ? (frame: number) => volume(scaled(frame, rate) - offset) : volume
      return h(host[name], { ...props, ref, playbackRate: playbackRate * rate, volume: own })
    })

  function withSchema({ schema, ...options }: Props) {
    // Fields set to undefined are dropped before the host sees the schema; a missing schema stays
    // missing.
    const filled = schema && Object.fromEntries(Object.entries(schema).filter(([, field]) => field !== undefined))
    return host.Interactive.withSchema({ ...options, schema: filled })
  }

  return {
    ProjectRuntime: ({ children }: Props) => children,
    useCurrentFrame,
    useVideoConfig,
    Sequence,
    Freeze,
    Loop,
    Series,
    Audio: medium("Audio"),
    Html5Audio: medium("Html5Audio"),
    Video: medium("Video"),
    Html5Video: medium("Html5Video"),
    OffthreadVideo: medium("OffthreadVideo"),
    Internals: { ...host.Internals, SequenceWithoutSchema: rated(host.Internals.SequenceWithoutSchema) },
    Interactive: { ...host.Interactive, withSchema },
  }
}
