// What the scenes of the ink film share beside the ink templates' own kits.
import { clamp, type SceneInput } from "@quenlomir/scene"
import { FONT, hasWords, still } from "../../kit/ink.tsx"
import { OUTLINES, type Plan, strokePlan } from "../../kit/ink-brush.tsx"
import { inkPalette, isAcross, Rough, stops, wordLines } from "../../kit/ink-painting.tsx"

/** The trimmed text within its limit; an empty one stays empty, anything else than a text becomes the fallback. */
export const word = (value: unknown, fallback: string, max: number) =>
  typeof value === "string" ? [...value.trim()].slice(0, max).join("") : fallback

export const inCubic = (x: number) => clamp(x) ** 3
export const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))

/** Goes a little too far, and comes back. */
export function outBack(x: number): number {
  const y = clamp(x) - 1
  return 1 + 2.9 * y ** 3 + 1.9 * y ** 2
}

/** `dark` is deeper than the ink, where the paper allows it. */
export function palette({ theme }: SceneInput) {
  const colors = inkPalette(theme)
  return { ...colors, dark: colors.g("#12110E") }
}

/** Of the brush that writes large characters and stamps seals. */
export function BrushFilters({ k, ink }: { k: string; ink: string }) {
  return (
    <defs>
      <Rough id={`${k}dry`} frequency={0.045} octaves={2} seed={9} scale={7} />
      <Rough id={`${k}rough`} frequency={0.04} octaves={3} seed={2} scale={9} />
      <Rough id={`${k}farblur`} frequency={0.03} octaves={2} seed={4} scale={10} blur={2.2} />
      <Rough id={`${k}sealRough`} frequency={0.09} octaves={2} seed={6} scale={4} />
      <Rough id={`${k}bloomRough`} frequency={0.012} octaves={4} seed={12} scale={60} />
      {[
        ["mblur", 10],
        ["gbleed", 14],
        ["gsoft", 9],
        ["mist", 30],
      ].map(([name, deviation]) => (
        <filter key={name} id={`${k}${name}`} colorInterpolationFilters="sRGB">
          <feGaussianBlur stdDeviation={deviation} />
        </filter>
      ))}
      <radialGradient id={`${k}bloom`}>
        {stops([
          [0, ink, 0.55],
          [0.6, ink, 0.2],
          [0.9, ink, 0.42],
          [1, ink, 0],
        ])}
      </radialGradient>
    </defs>
  )
}

/** The sun over the paper and over the night. */
export function SunWashes({ k }: { k: string }) {
  return (
    <defs>
      <radialGradient id={`${k}sunhalo`}>
        {stops([
          [0.15, "#D2482D", 0.55],
          [0.5, "#C8452E", 0.18],
          [1, "#C8452E", 0],
        ])}
      </radialGradient>
      <radialGradient id={`${k}sundisk`} cx={0.42} cy={0.4} r={0.7}>
        {stops([
          [0, "#E25A36", 1],
          [0.7, "#C23A26", 1],
          [1, "#A42B1C", 1],
        ])}
      </radialGradient>
    </defs>
  )
}

type SunProps = { k: string; x: number; y: number; disc: number; halo: number; shown: number }

/** `disc` and `halo` are radii. It grows without being painted anew. */
export const Sun = ({ k, x, y, disc, halo, shown }: SunProps) => (
  <g opacity={shown}>
    <g transform={`translate(${x} ${y}) scale(${(halo / 600).toFixed(4)})`}>
      <SunHalo k={k} />
    </g>
    <g transform={`translate(${x} ${y}) scale(${(disc / 270).toFixed(4)})`}>
      <SunDisc k={k} />
    </g>
  </g>
)

const SunHalo = still(
  (_: { k: string }) => ({ x: -600, y: -600, width: 1200, height: 1200 }),
  ({ k }) => <circle cx={0} cy={0} r={600} fill={`url(#${k}sunhalo)`} />,
)

const SunDisc = still(
  (_: { k: string }) => ({ x: -290, y: -290, width: 580, height: 580 }),
  ({ k }) => <circle cx={0} cy={0} r={270} fill={`url(#${k}sundisk)`} filter={`url(#${k}sealRough)`} />,
)

type LetteringProps = { text: string; x: number; y: number; size: number; spacing: number; color: string }

/** A line of Han characters around x, in the brush's hand where the scene brings all of them. */
export function Lettering({ text, x, y, size, spacing, color }: LetteringProps) {
  const characters = [...text]
  const step = size * (1 + spacing)
  const left = x - (characters.length * step) / 2
  if (!characters.every(ch => Object.hasOwn(OUTLINES, ch))) {
    return (
      <text
        x={x}
        y={y}
        textAnchor="middle"
        fontFamily={FONT}
        fontWeight={700}
        fontSize={size}
        letterSpacing={`${spacing}em`}
        fill={color}
      >
        {text}
      </text>
    )
  }
  return (
    <g fill={color}>
      {characters.map((ch, i) => (
        <path key={i} transform={`translate(${left + i * step} ${y}) scale(${size / 1000})`} d={OUTLINES[ch]} />
      ))}
    </g>
  )
}

// When things happen

export type Beats = ReturnType<typeof beatsOf>

/** The hand follows the first sentence, and the change comes with the last one. */
export function beatsOf({ sentences }: SceneInput, seconds: number) {
  const start = sentences[0]?.start ?? 0.4
  const apply = sentences.length > 1 ? sentences[sentences.length - 1].start - 0.05 : start + 5
  const typing = apply - 1.5625
  return {
    start,
    click: start + 1.25,
    card: start + 2.5,
    typing,
    typed: typing + 0.15625,
    apply,
    boom: Math.max(apply + 1.2, seconds - 0.4),
  }
}

/** Fast hands for the name; any other character is hurried as a whole. */
export const FAST: Record<string, [start: number, duration: number][]> = {
  澄: [
    [0, 0.12],
    [0.14, 0.12],
    [0.28, 0.16],
  ],
  幕: Array.from({ length: 9 }, (_, i) => [0.06 * i, 0.07]),
}

export function fastPlan(ch: string): Plan {
  const plan = strokePlan(ch)
  if (Object.hasOwn(FAST, ch)) {
    const times = FAST[ch]
    const [start, duration] = times[times.length - 1]
    return { ...plan, times, total: start + duration }
  }
  const share = Math.min(1, 0.44 / Math.max(0.000001, plan.total))
  const times = plan.times.map(([start, duration]): [number, number] => [start * share, duration * share])
  return { ...plan, times, total: plan.total * share }
}

// The poem and its changed word

/** Columns of characters, or lines of words where it is written with letters. */
export function linesOf(poem: string): string[][] {
  if (!/[\u2e80-\ud7ff]/.test(poem) && hasWords(poem)) return wordLines(poem)
  return poem
    .split(/[，,。.、；;\s]+/u)
    .filter(Boolean)
    .slice(0, 4)
    .map(line => [...line])
}

/** Which pieces of which line the picked word covers, and what stands there afterwards. */
export function changeOf(lines: string[][], from: string, to: string) {
  if (isAcross(lines)) {
    const line = lines.findIndex(words => words.some(one => one.includes(from)))
    const at = lines[line]?.findIndex(one => one.includes(from))
    return { line, at, length: 1, after: line < 0 ? [] : [lines[line][at].replace(from, () => to)] }
  }
  const line = lines.findIndex(characters => characters.join("").includes(from))
  const [before = ""] = line < 0 ? [] : lines[line].join("").split(from)
  return { line, at: [...before].length, length: [...from].length, after: [...to] }
}
