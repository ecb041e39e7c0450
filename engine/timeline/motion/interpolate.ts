/*
 * Finds the stretch of the input range that holds the input, turns the input into a progress
 * within it, bends that by an easing and scales it to the two outputs of the stretch. Outputs with
 * units are first split into numbers and one shared unit, which is put back behind the result. The
 * ranges are checked at every call before any arithmetic, so the later steps can rely on finite,
 * rising points.
 */
import type { EasingFunction } from "./easing.ts"

/**
 * What happens to an input outside the range: the outermost stretch goes on, the end value stays,
 * the range repeats, or the input itself is returned.
 */
export type Extrapolate = "extend" | "clamp" | "wrap" | "identity"

type Range = readonly number[]
type Outputs = readonly (number | string)[]

export type InterpolateOptions = {
  /** Bends every stretch between two points; a list has one for each. */
  easing?: EasingFunction | readonly EasingFunction[]
  extrapolateLeft?: Extrapolate
  extrapolateRight?: Extrapolate
}

/** Maps a number from one range to another, through as many points as are given. */
export function interpolate(input: number, from: Range, to: Range, options?: InterpolateOptions): number
/** To lengths or angles such as "-200px", all of one unit. */
export function interpolate(input: number, from: Range, to: Outputs, options?: InterpolateOptions): string
export function interpolate(input: number, from: Range, to: Outputs, options: InterpolateOptions = {}) {
  // An output range that is no list gets past this line to `check`, which throws the fitting
  // message.
  const hasUnits = Array.isArray(to) && to.some(value => typeof value === "string")
  if (!hasUnits) return between(input, from, to as Range, options)
  const { numbers, unit } = withoutUnit(to)
  return `${between(input, from, numbers, options)}${unit}`
}

function withoutUnit(outputs: Outputs): { numbers: number[]; unit: string } {
  const parts = outputs.map(value => /^\s*([+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?)([a-z]*|%)\s*$/i.exec(String(value)))
  // A zero needs no unit.
  const units = new Set(parts.filter(part => !part || part[2] || Number(part[1])).map(part => part?.[2]))
  // An unreadable item leaves undefined in the set, so this catches it as well as mixed units such
  // as "1px" and "1%".
  if (units.has(undefined) || units.size > 1) {
    throw Error(`interpolate(): outputRange must hold finite numbers of one unit, but is [${outputs.join(",")}]`)
  }
  return { numbers: parts.map(part => Number(part?.[1])), unit: [...units][0] ?? "" }
}

function between(input: number, inputRange: Range, outputRange: Range, options: InterpolateOptions): number {
  check(input, inputRange, outputRange)
  const { easing: easings, extrapolateLeft = "extend", extrapolateRight = "extend" } = options
  const stretches = inputRange.length - 1
  if (Array.isArray(easings) && easings.length !== stretches) {
    throw Error(`interpolate(): ${stretches} stretches need as many easings, but the list has ${easings.length}`)
  }
  const first = inputRange[0]
  const last = inputRange[inputRange.length - 1]

  let outside: Extrapolate | undefined
  if (input < first) outside = extrapolateLeft
  if (input > last) outside = extrapolateRight
  if (outside === "identity") return input
  let x = input
  // Clamping moves the input, not the output, so the easing still runs at the end point.
  if (outside === "clamp") x = input < first ? first : last
  if (outside === "wrap") x = wrap(input, first, last)

  const index = stretchOf(x, inputRange)
  const [from, to] = [inputRange[index], inputRange[index + 1]]
  const [start, end] = [outputRange[index], outputRange[index + 1]]
  // Also keeps an infinite input from ending as Infinity * 0, which is NaN.
  if (start === end) return start
  const progress = (x - from) / (to - from)
  const easing = typeof easings === "function" ? easings : easings?.[index]
  // For 15 in [0, 10, 20] to [0, 100, 0] with a square easing: progress 0.5 becomes 0.25, and 0.25
  // * -100 + 100 = 75. Beyond the range progress leaves 0 to 1, and the easing must cope with
  // that.
  return (easing ? easing(progress) : progress) * (end - start) + start
}

function wrap(input: number, first: number, last: number): number {
  const length = last - first
  // `%` keeps the sign of its left side, hence the second round: -5 in 0 to 20 gives -5, then 15.
  return ((((input - first) % length) + length) % length) + first
}

/**
 * A point between two stretches belongs to the one that ends there: 10 in [0, 10, 20] gives 0.
 * Inputs outside get the first or the last stretch.
 */
function stretchOf(x: number, points: readonly number[]): number {
  let index = 0
  while (index < points.length - 2 && points[index + 1] < x) index++
  return index
}

function check(input: unknown, inputRange: readonly number[], outputRange: readonly number[]) {
  if (input === undefined) throw Error("interpolate(): the input is undefined")
  if (!Array.isArray(inputRange)) throw Error("interpolate(): the input range is no list")
  if (!Array.isArray(outputRange)) throw Error("interpolate(): the output range is no list")
  if (typeof input !== "number") throw TypeError(`interpolate(): the input must be a number, but is ${String(input)}`)
  if (inputRange.length !== outputRange.length) {
    const lengths = `${inputRange.length} and ${outputRange.length}`
    throw Error(`interpolate(): the input range and the output range must be equally long, but have ${lengths} items`)
  }
  checkRange("inputRange", inputRange)
  checkRange("outputRange", outputRange)
  for (let index = 1; index < inputRange.length; index++) {
    // Two equal points would make `between` divide by zero.
    if (inputRange[index] > inputRange[index - 1]) continue
    throw Error(`interpolate(): inputRange must rise from item to item, but is [${inputRange.join(",")}]`)
  }
}

function checkRange(name: string, range: readonly number[]) {
  if (range.length < 2) throw Error(`interpolate(): ${name} must have at least 2 items`)
  for (const value of range) {
    if (typeof value === "number" && Number.isFinite(value)) continue
    throw Error(`interpolate(): ${name} must hold finite numbers only, but is [${range.join(",")}]`)
  }
}
