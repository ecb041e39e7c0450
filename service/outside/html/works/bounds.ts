import { failure } from "../../../base/messages/failure.ts"

export const HTML_BOUNDS = {
  fps: { label: "帧率", usual: 60, maximum: 240 },
  durationSeconds: { label: "预览时长", usual: 30, maximum: 86400 },
  width: { label: "画面宽度", usual: 1280, maximum: 8192 },
  height: { label: "画面高度", usual: 720, maximum: 8192 },
}

export type Bound = keyof typeof HTML_BOUNDS
export type Bounds = Record<Bound, number>
export type GivenBounds = { [name in Bound]?: unknown }

/** Those of the values that were given, as numbers. */
export function checkedBounds(given: GivenBounds): Partial<Bounds> {
  const checked: Partial<Bounds> = {}
  for (const name of Object.keys(HTML_BOUNDS) as Bound[]) {
    if (given[name] === undefined) continue
    const { label, maximum } = HTML_BOUNDS[name]
    const value = Number(given[name])
    if (!(value > 0 && value <= maximum)) throw failure(`${label}需要为 0～${maximum} 之间的数值`, { status: 400 })
    checked[name] = value
  }
  return checked
}
