// What both modules of the film share: its look, its timing and the writing of the poem into a copybook's cells.
import { clamp, type SceneInput, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { Centred, f1, f3, H, out3, path, pen, range, sm, textWidth, W } from "../film-kit/drawing.tsx"
import { defaultOf, HAN, measuredTable, norm, VOICE_TAIL, voiceOf } from "../film-kit/timing.tsx"

export const MOON = "#fff1cc"
export const LIGHT = "#e8eefc"
export const GOLD = "#f0cf86"
export const WARM = "#ffc66e"
export const SILHOUETTE = "#04070e"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const LAST_FONTS = '"LXGW WenKai", serif, "Noto Serif CJK SC"'
export const KAI = `"Kaiti SC", "STKaiti", "KaiTi", "Kaiti TC", "BiauKai", ${LAST_FONTS}`
export const XING = `"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`
export const SEAL = `"Weibei SC", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`

export type Colors = { background: string; text: string; accent: string; muted: string }

export const colors = ({ theme }: SceneInput): Colors => ({
  background: theme?.background || "#0e1526",
  text: theme?.text || "#f4ecd6",
  accent: theme?.accent || "#c8452f",
  muted: theme?.muted || "#9aa6bf",
})

/** An empty list stands for the default; an empty item hides one. */
export function list({ params }: SceneInput, key: string): string[] {
  // Anything but a filled array counts as missing. A default that is no array yields an empty
  // list, not an error.
  const value = params[key]
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

export const hanChars = (text: unknown) => [...String(text ?? "")].filter(character => HAN.test(character))

/** Up to four lines of up to seven characters. */
export function poemLines(props: SceneInput): string[][] {
  const linesOf = (items: string[]) => {
    const lines = items.map(hanChars).filter(line => line.length)
    return lines.slice(0, 4).map(line => line.slice(0, 7))
  }
  // `list` gives nothing for a default that is a single string, hence the second attempt, which
  // wraps it. Only a default without Han characters leaves no lines.
  const lines = linesOf(list(props, "poem"))
  return lines.length ? lines : linesOf([defaultOf("poem")].flat().map(String))
}

export const fill = (template: string, n: number) => template.replace("{n}", () => String(n))

/**
 * Goes from 0 to 1 and overshoots to 1.08 at v = 0.6; outside that range it stands still.
 */
export const outBack = (v: number) => 1 + 2.5 * (clamp(v) - 1) ** 3 + 1.5 * (clamp(v) - 1) ** 2

// ---- Timing ----

export const VOICE_LEAD = 0.45

/** How much of a sentence's time passes before each character, and in the whole. A comma is a character and a half. */
function readingUnits(text: string, count: number): { units: number[]; total: number } {
  // A character's unit is the time before it, hence the total is taken before it is raised. For
  // 床前，明月光 the units are 0, 1, 3.5, 4.5 and 5.5 and the total is 6.5. A comma ahead of the first
  // character adds nothing, and other marks take no time.
  const units: number[] = []
  let total = 0
  for (const character of text) {
    if (HAN.test(character)) units.push(total++)
    else if (/[，、,]/.test(character) && units.length) total += 1.5
  }
  while (units.length < count) units.push(total++)
  // The total still covers the whole text, so asking for the first few characters does not stretch
  // them over all of the sentence's time.
  return { units: units.slice(0, count), total }
}

export function timing(props: SceneInput) {
  const voice = voiceOf(props, VOICE_LEAD)
  const measuredChars = measuredTable(props, "voiceChars")

  /** When the first `count` characters of sentence `i` are spoken. */
  function chars(i: number, count: number, fallbackStart: number, fallbackEnd: number): number[] {
    const sentence = props.sentences[i]
    const text = norm(sentence?.text)
    // Three sources are tried in turn: measured seconds, counted from the sentence's start, then
    // the times of the words, then an estimate. A measured list that is too short or holds
    // anything but finite numbers is passed over whole.
    const measured = measuredChars.get(text)?.split(",").map(Number) ?? []
    if (sentence && measured.length >= count && measured.every(Number.isFinite)) {
      return measured.slice(0, count).map(seconds => sentence.start + seconds)
    }
    // Marks are left out so that they do not shift the count of characters. With fewer words than
    // characters the estimate is used.
    const words = sentence?.words?.filter(word => HAN.test(word.text)) ?? []
    if (words.length && words.length >= count) return words.slice(0, count).map(({ start }) => start)
    const from = voice.start(i, fallbackStart)
    // Each character gets a quarter of a second on average at the least, even if that runs past
    // the sentence's end: five characters from 1.45 end no earlier than 2.7.
    const to = Math.max(from + 0.25 * count, sentence ? sentence.end - VOICE_TAIL : fallbackEnd)
    const { units, total } = readingUnits(text, count)
    return units.map(unit => from + ((to - from) * unit) / Math.max(1, total))
  }

  return { ...voice, chars }
}

// ---- Filters and ground ----

/** Fractal noise in one colour: `alpha` is a row of the colour matrix. */
function Noise(props: {
  frequency: string
  octaves: number
  seed: number
  color: number[]
  alpha: string
  result?: string
}) {
  const { frequency, octaves, seed, color, alpha, result } = props
  // The first three rows ignore the noise and set a constant colour; the alpha row alone reads it.
  // The rime's `2.4 0 0 0 -1.05` makes alpha 2.4 times red less 1.05, so there is no frost where
  // red is below 0.4375.
  const matrix = [...color.map(level => `0 0 0 0 ${level}`), alpha].join(" ")
  return (
    <>
      <feTurbulence type="fractalNoise" baseFrequency={frequency} numOctaves={octaves} seed={seed} />
      <feColorMatrix values={matrix} result={result} />
    </>
  )
}

/**
 * A filter region with margins in percent of the element's box: around(50, 200) starts at -50% and
 * -200% and measures 200% by 500%. A blur is cut off where its region ends, so wide blurs need
 * wide margins.
 */
const around = (x: number, y = x) => ({
  x: `${-x}%`,
  y: `${-y}%`,
  width: `${100 + 2 * x}%`,
  height: `${100 + 2 * y}%`,
})

/**
 * `Defs` puts the scene's prefix before each name, and `BrushChar` and `Sweeps` refer to the
 * filters the same way, so a rename has to reach both sides.
 */
const BLURS = [
  { name: "bleed", blur: 10, region: around(40) },
  { name: "soft", blur: 6, region: around(60) },
  { name: "glow", blur: 22, region: around(100) },
  { name: "mist", blur: 26, region: around(50, 200) },
]
const ROUGH_EDGES = [
  { name: "dry", frequency: 0.05, octaves: 2, seed: 9, scale: 5, region: around(15) },
  { name: "rough", frequency: 0.035, octaves: 3, seed: 2, scale: 7, region: around(5) },
  { name: "sealRough", frequency: 0.09, octaves: 2, seed: 6, scale: 4, region: around(10) },
]

/** The filters of a scene. `k` is the scene's prefix, which begins every id in it. */
export function Defs({ k }: { k: string }) {
  // The grain is sized to the picture, not to an element, and ignores what it is applied to. The
  // rime is cut to the shape of its element by the source's alpha.
  return (
    <defs colorInterpolationFilters="sRGB">
      <filter id={`${k}grain`} filterUnits="userSpaceOnUse" x={0} y={0} width={W} height={H}>
        <Noise
          frequency="0.8"
          octaves={2}
          seed={7}
          color={[0.75, 0.8, 0.95]}
          alpha="0.18 0.18 0.18 0 -0.2"
          result="fine"
        />
        <Noise
          frequency="0.004 0.006"
          octaves={3}
          seed={3}
          color={[0.3, 0.4, 0.7]}
          alpha="0.35 0.35 0 0 -0.3"
          result="blots"
        />
        <feMerge>
          <feMergeNode in="blots" />
          <feMergeNode in="fine" />
        </feMerge>
      </filter>
      {BLURS.map(({ name, blur, region }) => (
        <filter key={name} id={k + name} {...region}>
          <feGaussianBlur stdDeviation={blur} />
        </filter>
      ))}
      {ROUGH_EDGES.map(({ name, frequency, octaves, seed, scale, region }) => (
        <filter key={name} id={k + name} {...region}>
          <feTurbulence type="fractalNoise" baseFrequency={frequency} numOctaves={octaves} seed={seed} result="noise" />
          <feDisplacementMap in="SourceGraphic" in2="noise" scale={scale} />
        </filter>
      ))}
      <filter id={`${k}rime`} x="0%" y="0%" width="100%" height="100%">
        <Noise frequency="0.55" octaves={3} seed={13} color={[0.93, 0.96, 1]} alpha="2.4 0 0 0 -1.05" result="frost" />
        <feComposite in="frost" in2="SourceAlpha" operator="in" />
      </filter>
    </defs>
  )
}

/** Noise breaks where coordinates change their sign, so what is drawn about the origin is weathered far from it. */
export const Weathered = ({ filter, children }: { filter: string; children: ReactNode }) => (
  <g transform="translate(-1000 -1000)">
    <g filter={filter}>
      <g transform="translate(1000 1000)">{children}</g>
    </g>
  </g>
)

export function Backdrop({ k, c }: { k: string; c: Colors }) {
  // The second rectangle needs no fill, since the grain filter replaces its pixels; it only gives
  // the filter something to be applied to.
  return (
    <>
      <linearGradient id={`${k}night`} x1={0} y1={0} x2={0} y2={1}>
        <stop offset={0} stopColor={c.background} />
        <stop offset={1} stopColor="#05080f" />
      </linearGradient>
      <rect width={W} height={H} fill={`url(#${k}night)`} />
      <rect width={W} height={H} filter={`url(#${k}grain)`} opacity={0.5} />
    </>
  )
}

/** Darkens the corners: the last thing of every scene. */
export function Vignette({ k }: { k: string }) {
  return (
    <>
      <radialGradient id={`${k}vignette`} cx={0.5} cy={0.46} r={0.78}>
        <stop offset={0.55} stopColor="#000" stopOpacity={0} />
        <stop offset={1} stopColor="#000" stopOpacity={0.55} />
      </radialGradient>
      <rect width={W} height={H} fill={`url(#${k}vignette)`} />
    </>
  )
}

// ---- Labels ----

type ChipProps = {
  x: number
  y: number
  text: string
  size?: number
  color?: string
  font: string
  opacity?: number
  scale?: number
}

export function Chip({ x, y, text, size = 34, color = GOLD, font, opacity = 1, scale = 1 }: ChipProps) {
  // Empty text removes the chip, so an empty item from `list` can hide a label.
  if (opacity <= 0 || !text) return null
  const width = textWidth(text, size) + 1.3 * size
  const plate = { x: f1(-width / 2), y: f1(-0.86 * size), width: f1(width), height: f1(1.72 * size), rx: f1(size / 2) }
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(scale)})`} opacity={f3(opacity)}>
      <rect {...plate} {...pen(color, 2, 0.55)} fill="rgba(8,12,24,.78)" />
      <Centred font={font} size={size} fill={color}>
        {text}
      </Centred>
    </g>
  )
}

/** Font size and centres of a seal's characters; the right column is read first. */
function sealLayout(count: number) {
  // Places in reading order, down the right column and then down the left. Three characters leave
  // the lower left place empty.
  if (count > 2) return { size: 34, xs: [21, 21, -21, -21], ys: [-16, 24, -16, 24] }
  return count === 2 ? { size: 38, xs: [0, 0], ys: [-18, 24] } : { size: 58, xs: [0], ys: [2] }
}

type SealProps = {
  k: string
  cx: number
  cy: number
  size: number
  text: string
  color: string
  paper: string
  opacity?: number
}

export function Seal({ k, cx, cy, size, text, color, paper, opacity = 1 }: SealProps) {
  if (opacity <= 0) return null
  const label = [...text].slice(0, 4)
  const { size: font, xs, ys } = sealLayout(label.length)
  // Seeded by the text, so the specks are the same in every frame; unseeded ones would flicker.
  const random = seeded(`seal-${label.join("")}`)
  const speck = () => ({ cx: f1(90 * random() - 45), cy: f1(90 * random() - 45), r: f1(0.6 + 1.8 * random()) })
  return (
    <g transform={`translate(${f1(cx)} ${f1(cy)}) rotate(-2) scale(${f3(size / 100)})`} opacity={f3(opacity)}>
      <Weathered filter={`url(#${k}sealRough)`}>
        <rect x={-50} y={-50} width={100} height={100} rx={6} fill={color} />
        <rect x={-43} y={-43} width={86} height={86} rx={3} {...pen(paper, 2.4)} />
        {label.map((character, i) => (
          <Centred key={i} x={xs[i]} y={ys[i]} font={SEAL} size={font} fill={paper}>
            {character}
          </Centred>
        ))}
      </Weathered>
      <g fill={paper} opacity={0.6}>
        {range(12).map(i => (
          <circle key={i} {...speck()} />
        ))}
      </g>
    </g>
  )
}

// ---- Writing ----

/** Five sweeps of a wide brush uncover any character. Ends in half sizes of the character, widths in whole ones. */
export const STROKES = [
  { from: [-1.05, -0.62], to: [1.05, -0.5], width: 0.5 },
  { from: [-0.55, -1.05], to: [-0.6, 1.05], width: 0.56 },
  { from: [-1.05, 0.05], to: [1.05, 0.1], width: 0.56 },
  { from: [0.5, -1.05], to: [0.45, 1.05], width: 0.6 },
  { from: [-1.05, 0.72], to: [1.05, 0.66], width: 0.52 },
]

type BrushCharProps = {
  k: string
  /** Unique within the scene. */
  uid: string
  ch: string
  x: number
  y: number
  size: number
  start: number
  t: number
  color: string
  font?: string
  dur?: number
  opacity?: number
}

/** One character under the brush. Its wet halo fades to a trace. */
export function BrushChar(props: BrushCharProps) {
  const { k, uid, ch, x, y, size, start, t, color, font = KAI, dur = 0.42, opacity = 1 } = props
  const since = t - start
  if (since < -0.02) return null
  const p = clamp(since / dur)
  // The halo rises in the first 0.25 seconds and sinks to a quarter between 0.35 and 1.25 seconds,
  // which the factor 0.5 below turns into an opacity of 0.125.
  const bleed = sm(since / 0.25) * (1 - 0.75 * sm((since - 0.35) / 0.9))
  const character = (
    <Centred font={font} size={size} fill={color}>
      {ch}
    </Centred>
  )
  // The halo is not masked, so it shows the whole character ahead of the brush. The mask and the
  // reference to it depend on the same p < 1 and go together; the finished character is drawn
  // without them.
  return (
    <g transform={path`translate(${x} ${y})`} opacity={f3(opacity)}>
      {bleed > 0 && (
        <g filter={`url(#${k}bleed)`} opacity={f3(0.5 * bleed)}>
          {character}
        </g>
      )}
      {p < 1 && <Sweeps k={k} id={`${k}m${uid}`} p={p} size={size} color={color} />}
      <g mask={p < 1 ? `url(#${k}m${uid})` : undefined}>
        <Weathered filter={`url(#${k}dry)`}>{character}</Weathered>
      </g>
    </g>
  )
}

/** The mask that the sweeps have opened so far, and the ink at the tip of the brush. */
function Sweeps({ k, id, p, size, color }: { k: string; id: string; p: number; size: number; color: string }) {
  const half = size / 2
  // The strokes follow one another: stroke i runs while 5.6p goes from i to i + 1. At p = 0.5 two
  // are done and the third is at 0.8 before easing. The last ends at p = 0.89, before `BrushChar`
  // drops the mask at 1.
  const progress = STROKES.map((_, i) => out3(5.6 * p - i))
  // With all strokes done findIndex gives -1, q becomes 0 and the tip is not drawn, so STROKES is
  // never read at -1.
  const active = progress.findIndex(q => q < 1)
  const q = progress[active] ?? 0
  const area = { x: f1(-size), y: f1(-size), width: f1(2 * size), height: f1(2 * size) }
  return (
    <>
      <mask id={id} maskUnits="userSpaceOnUse" {...area}>
        {STROKES.map(({ from, to, width }, i) => {
          const [x1, y1, x2, y2] = [...from, ...to].map(end => f1(end * half))
          const length = Math.hypot(x2 - x1, y2 - y1)
          // One dash as long as the part drawn so far, then a gap longer than the whole line, so
          // that no second dash appears.
          const dashes = `${f1(length * progress[i])} ${f1(length + size)}`
          const line = { x1, y1, x2, y2, strokeWidth: f1(width * size), strokeDasharray: dashes }
          // A stroke not yet begun is left out, because a dash of no length with round caps would
          // still open a dot.
          return progress[i] > 0 && <line key={i} {...line} stroke="#fff" strokeLinecap="round" />
        })}
      </mask>
      {q > 0 && (
        <circle
          cx={f1(half * (STROKES[active].from[0] + q * (STROKES[active].to[0] - STROKES[active].from[0])))}
          cy={f1(half * (STROKES[active].from[1] + q * (STROKES[active].to[1] - STROKES[active].from[1])))}
          r={f1(0.07 * size)}
          fill={color}
          opacity={0.55}
          filter={`url(#${k}soft)`}
        />
      )}
    </>
  )
}

type TianCellProps = { x: number; y: number; s: number; color: string; opacity?: number; glow?: number }

/** A copybook's square with dashed centre lines. */
export function TianCell({ x, y, s, color, opacity = 1, glow = 0 }: TianCellProps) {
  // x and y are the centre of the cell, as `cell` of `gridLayout` returns it.
  const square = (side: number) => ({ x: f1(x - side / 2), y: f1(y - side / 2), width: f1(side), height: f1(side) })
  const cross = path`M${x - s / 2} ${y} h${s} M${x} ${y - s / 2} v${s}`
  return (
    <g opacity={f3(opacity)}>
      {glow > 0 && (
        <rect {...square(s + 8)} rx={6} {...pen(GOLD, 2, f3(0.55 * glow))} fill={GOLD} fillOpacity={f3(0.07 * glow)} />
      )}
      <rect {...square(s)} {...pen(color, 2, 0.55)} />
      <path d={cross} {...pen(color, 1.4, 0.35)} strokeLinecap="butt" strokeDasharray="6 7" />
    </g>
  )
}

const BESIDE_THE_ROOM = { left: 1255, right: 1830, top: 110, bottom: 850 }

/** Vertical writing: the first line stands in the rightmost column. */
export function gridLayout(lines: string[][], { left, right, top, bottom } = BESIDE_THE_ROOM) {
  const gap = 16
  // There has to be at least one line, as the maximum of nothing is -Infinity.
  const rows = Math.max(...lines.map(line => line.length))
  const cols = lines.length
  // The smallest of three limits: 134, the height and the width. With seven rows the height
  // decides, 740 / 7 - 6 = 99.7; with four columns of five the width does, (575 - 48) / 4 =
  // 131.75. Cells stand 4 apart but 6 is taken off for each, which keeps the grid above `bottom`.
  const s = Math.min(134, (bottom - top) / rows - 6, (right - left - gap * (cols - 1)) / cols)
  // Centre of the rightmost column when the whole block is centred between `left` and `right`.
  // Four columns of 131.75 fill all 575, so it is half a cell from the right edge: 1830 - 65.875 =
  // 1764.125.
  const firstX = (left + right + cols * s + gap * (cols - 1) - s) / 2
  const cell = (line: number, index: number) => [firstX - line * (s + gap), top + s / 2 + index * (s + 4)] as const
  return { s, rows, cols, cell, bottom: top + rows * (s + 4) - 4 }
}
