// What the chapters share: how they end, and the line on which each of them closes.
import { easeInOut, lerp } from "@quenlomir/scene"
import { type Ctx, KF, Ln, W, Write, wob } from "./board.tsx"

/** A closing line, the words of it that are underlined, the heights of that line's ends, and how far it goes beyond. */
export type Marked = {
  text: string
  part: string
  x: number
  y: number
  size: number
  anchor: "start" | "middle"
  under: [from: number, to: number]
  beyond: number
}

declare const MARKED: Record<"drop" | "voice" | "source" | "close", Marked>
/** The left and right end of a part of a written line. */
declare function partSpan(
  line: string,
  part: string,
  x: number,
  size: number,
  anchor?: "start" | "middle",
): [number, number]

/** How each line is drawn: its seed, how far it shakes, and its width. */
const UNDERLINES = { drop: [9, 2.4, 7], voice: [5, 3, 9], source: [8, 3, 10], close: [12, 2.4, 8] } as const

export function MarkedLine({
  ctx,
  which,
  p,
  under,
}: {
  ctx: Ctx
  which: keyof typeof MARKED
  p: number
  under: number
}) {
  const { text, part, x, y, size, anchor, under: heights, beyond } = MARKED[which]
  const [seed, amp, w] = UNDERLINES[which]
  const [left, right] = partSpan(text, part, x, size, anchor)
  const pts = wob(left - beyond, heights[0], right + beyond, heights[1], seed, amp)
  return (
    <>
      <Write ctx={ctx} x={x} y={y} text={text} size={size} fill={ctx.c.chalk} anchor={anchor} p={p} />
      <Ln pts={pts} p={under} stroke={ctx.c.lime} w={w} />
    </>
  )
}

/** What steps back behind a closing line: c is 0 while it is at work, and 1 when the line is there. */
export function dimmed(c: number, centreY: number) {
  const zoom = (1 - 0.035 * c).toFixed(5)
  const centre = `${W / 2} ${centreY}`
  return { opacity: 1 - 0.9 * c, transform: `translate(${centre}) scale(${zoom}) translate(-${W / 2} -${centreY})` }
}

// A chapter's last second and a half: the page slides away, and the eraser follows.
const [EXIT, WIPE] = [45, 31]

export const exitOf = ({ f, total }: Ctx) => easeInOut(KF(f, total - EXIT, total - EXIT + 24))

/** Where the eraser stands, from beyond one edge of the board to beyond the other. */
export function wipeAt(f: number, total: number): { x: number; q: number } | undefined {
  if (f < total - WIPE) return undefined
  const q = KF(f, total - WIPE, total - 1)
  return { x: lerp(-140, W + 240, q), q }
}
