/*
 * Holds the usual and largest values of a work's measures, and turns untyped input into numbers
 * within them. The types derive from the table, so a new row is checked without further code.
 */
import { type ErrorKey, refusal } from "../../../../contracts/failure.ts"

export const HTML_BOUNDS = {
  fps: { usual: 60, maximum: 240, key: "HTML_FPS_INVALID" },
  durationSeconds: { usual: 30, maximum: 86400, key: "HTML_DURATION_INVALID" },
  width: { usual: 1280, maximum: 8192, key: "HTML_WIDTH_INVALID" },
  height: { usual: 720, maximum: 8192, key: "HTML_HEIGHT_INVALID" },
} satisfies Record<string, { usual: number; maximum: number; key: ErrorKey }>

export type Bound = keyof typeof HTML_BOUNDS
export type Bounds = Record<Bound, number>
export type GivenBounds = { [name in Bound]?: unknown }

/** Those of the values that were given, as numbers. */
export function checkedBounds(given: GivenBounds): Partial<Bounds> {
  const checked: Partial<Bounds> = {}
  for (const name of Object.keys(HTML_BOUNDS) as Bound[]) {
    if (given[name] === undefined) continue
    const { maximum, key } = HTML_BOUNDS[name]
    const value = Number(given[name])
    // Written as a negation so that NaN fails too: "abc", 0 and null are refused, "60" passes as
    // 60, and the maximum itself is allowed.
    if (!(value > 0 && value <= maximum)) throw refusal(key, { params: { maximum } })
    checked[name] = value
  }
  return checked
}
