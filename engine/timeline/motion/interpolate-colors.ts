/*
 * Parses every colour into four channels, interpolates each channel by itself over the same input
 * range and writes the result as `rgba()` text. Opacity doesn't weigh the other channels: halfway
 * from transparent to red is rgba(128, 0, 0, 0.5).
 */
import { interpolate } from "./interpolate.ts"
import { parseColor } from "./parse-color.ts"

/** Blends from colour to colour; beyond the range the outermost colours stay. */
export function interpolateColors(
  input: number,
  inputRange: readonly number[],
  outputRange: readonly string[],
): string {
  if (input === undefined) throw TypeError("interpolateColors(): the input is undefined")
  if (!Array.isArray(inputRange)) throw TypeError("interpolateColors(): the input range is no list")
  if (!Array.isArray(outputRange)) throw TypeError("interpolateColors(): the list of colours is missing")
  const colors = outputRange.map(parseColor)
  const channel = (index: number) =>
    interpolate(
      input,
      inputRange,
      colors.map(color => color[index]),
      { extrapolateLeft: "clamp", extrapolateRight: "clamp" },
    )
  // Halfway from 0 to 255 is 127.5, which becomes 128.
  const [red, green, blue] = [0, 1, 2].map(index => Math.round(channel(index)))
  return `rgba(${red}, ${green}, ${blue}, ${Number(channel(3).toFixed(3))})`
}
