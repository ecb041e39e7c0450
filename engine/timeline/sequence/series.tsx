/*
 * Lays its items end to end by turning each Series.Sequence into a Sequence with a computed start.
 * Those elements are never rendered themselves: flatten collects their props, looking into
 * fragments, and a cursor adds up lengths and offsets in order. An outer Sequence without a box
 * holds the row, so the series' own `from` moves all of it.
 */
import { Children, Fragment, isValidElement, type ReactNode } from "react"
import { Sequence, type SequenceProps } from "./sequence.tsx"

export type SeriesSequenceProps = Omit<SequenceProps, "from" | "durationInFrames"> & {
  durationInFrames: number
  /** Moves this and everything after it; below 0 it overlaps the one before. */
  offset?: number
}

export type SeriesProps = Omit<SequenceProps, "layout" | "style" | "className" | "ref">

/** Plays its `Series.Sequence` children one after the other. */
export function Series({ children, ...rest }: SeriesProps) {
  let cursor = 0
  const items = flatten(children)
  return (
    <Sequence {...rest} layout="none">
      {items.map((item, index) => {
        const { offset = 0, durationInFrames, ...own } = item.props
        checkLength(durationInFrames, index, index === items.length - 1)
        if (!Number.isFinite(offset)) throw TypeError(`<Series.Sequence> ${index}: offset must be a finite number`)
        // The offset enters the cursor as well, so later items move along. Lengths of 10 and 10
        // with offsets 0 and -3, then an item with offset 5, start at 0, 7 and 22.
        const from = cursor + offset
        cursor = from + durationInFrames
        return <Sequence key={item.key} {...own} from={from} durationInFrames={durationInFrames} />
      })}
    </Sequence>
  )
}

Series.Sequence = function SeriesSequence(_: SeriesSequenceProps): ReactNode {
  throw Error("<Series.Sequence> only works as a direct child of <Series>")
}

type Item = { key: string; props: SeriesSequenceProps }

function flatten(children: ReactNode, prefix = ""): Item[] {
  return Children.toArray(children).flatMap(child => {
    if (typeof child === "string" && !child.trim()) return []
    if (isValidElement(child)) {
      // toArray numbers the children of each fragment anew, so the fragment's key goes in front to
      // keep keys apart in the flat list.
      const key = prefix + child.key
      if (child.type === Fragment) return flatten((child.props as { children?: ReactNode }).children, key)
      if (child.type === Series.Sequence) return [{ key, props: child.props as SeriesSequenceProps }]
    }
    throw TypeError("<Series> takes only <Series.Sequence> elements as its children")
  })
}

/**
 * After an endless item the next would have no frame to start at, so Infinity passes only in the
 * last place. NaN fails the comparison with 0 and is refused too.
 */
function checkLength(length: unknown, index: number, last: boolean) {
  if (typeof length === "number" && length > 0 && (last || length !== Infinity)) return
  throw TypeError(
    `<Series.Sequence> ${index}: durationInFrames must be a number above 0, finite for all but the last, but is ${String(length)}`,
  )
}
