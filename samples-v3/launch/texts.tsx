// Texts: where they come from, and how they fit into a drawing, where no browser breaks or shrinks them.
import type { SceneMeta } from "@quenlomir/scene"

declare const meta: SceneMeta

/** As the storyboard sets it, or else as `meta` does. */
export function paramOf(params: Readonly<Record<string, unknown>>, key: string): unknown {
  const spec = (meta.params as SceneMeta["params"])?.[key]
  return params[key] ?? (typeof spec === "object" ? spec.default : undefined)
}

/** A little more than bold type takes, in ems. */
const emsOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : /[A-Zmw%]/.test(character) ? 0.72 : 0.56), 0)

/** The size, or the largest one below it at which the text fits into so many pixels. */
export const sizeWithin = (text: string, size: number, width: number) =>
  Math.min(size, width / Math.max(1, emsOf(text)))

type LabelProps = {
  x: number
  y: number
  text?: string
  size: number
  color: string
  /** Longer texts become smaller. */
  width: number
  weight?: number
  anchor?: "start" | "middle"
}

export function Label({ x, y, text = "", size, color, width, weight = 800, anchor = "start" }: LabelProps) {
  return (
    <text x={x} y={y} textAnchor={anchor} fontSize={sizeWithin(text, size, width)} fontWeight={weight} fill={color}>
      {text}
    </text>
  )
}
