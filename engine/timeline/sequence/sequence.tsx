import { type CSSProperties, type ReactNode, type Ref, useContext, useMemo } from "react"
import { CompositionContext } from "../contexts/composition-context.ts"
import { SequenceContext } from "../contexts/sequence-context.ts"
import { useTimelinePosition } from "../frame/use-current-frame.ts"
import { AbsoluteFill } from "../picture/absolute-fill.tsx"
import { Freeze } from "./freeze.tsx"
import { isVisible, placeSequence } from "./place.ts"

export type SequenceProps = {
  children?: ReactNode
  /** The parent's frame at which it appears; below 0 its beginning is cut off. */
  from?: number
  durationInFrames?: number
  /** How many frames of its own time are skipped at its beginning; it stays as long as it is. */
  trimBefore?: number
  /** The own frame at which everything inside stands still. */
  freeze?: number
  /** Mounts it this many frames early, unseen and unheard, so that its media are there in time. It needs its box. */
  premountFor?: number
  name?: string
  /** "none" draws no box around the children. */
  layout?: "absolute-fill" | "none"
  style?: CSSProperties
  className?: string
  ref?: Ref<HTMLDivElement>
}

const UNSEEN: CSSProperties = { opacity: 0, pointerEvents: "none" }

/** A stretch of the film with a clock of its own. */
export function Sequence(props: SequenceProps) {
  const { children, from = 0, durationInFrames = Infinity, trimBefore = 0, freeze, layout = "absolute-fill" } = props
  const composition = useContext(CompositionContext)
  const parent = useContext(SequenceContext)
  const position = useTimelinePosition()
  if (!composition) throw Error("<Sequence> was drawn outside a composition: it has no timeline to lie on.")
  checkNumber("from", from)
  checkNumber("trimBefore", trimBefore)
  checkNumber("durationInFrames", durationInFrames)
  if (durationInFrames <= 0) throw Error(`<Sequence> durationInFrames must be above 0, but is ${durationInFrames}`)

  const filmLength = composition.durationInFrames
  const place = useMemo(
    () => placeSequence({ from, durationInFrames, trimBefore }, parent, filmLength),
    [from, durationInFrames, trimBefore, parent, filmLength],
  )
  const lead = layout === "none" ? 0 : (props.premountFor ?? 0)
  const isEarly = lead > 0 && isVisible(position, place, { from: from - lead, durationInFrames: lead, trimBefore })
  if (!isEarly && !isVisible(position, place, { from, durationInFrames, trimBefore })) return null

  // What was mounted early keeps its place in the tree when its time has come.
  const isFrozen = freeze !== undefined && freeze !== null
  const content =
    isFrozen || lead > 0 ? (
      <Freeze frame={freeze ?? trimBefore} active={isFrozen || isEarly}>
        {children}
      </Freeze>
    ) : (
      children
    )
  const style = isEarly ? { ...props.style, ...UNSEEN } : props.style
  return (
    <SequenceContext value={place}>
      {layout === "none" ? (
        content
      ) : (
        <AbsoluteFill ref={props.ref} style={style} className={props.className}>
          {content}
        </AbsoluteFill>
      )}
    </SequenceContext>
  )
}

function checkNumber(name: string, value: unknown) {
  if (typeof value !== "number" || Number.isNaN(value)) {
    throw TypeError(`<Sequence> ${name} must be a number, but is ${String(value)}`)
  }
}
