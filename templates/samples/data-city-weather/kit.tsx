// What the scenes of the weather report share beside the kit of all reports: the night sky over the city, colours that
// only ever mean a temperature or a kind of weather, months, and the icons.
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { type Anchor, FILL, H, Headline, hash, Label, list, mix, Stage, Svg, txt, W } from "../report-kit/report.tsx"

export const SKY0 = "#0a1630"
export const SKY1 = "#13284a"
export const SKY2 = "#1e3a62"
export const INK = "#f2f6fd"
export const MUTED = "#b4c3dc"
export const FAINT = "#8296b8"
export const GRID = "rgba(200,220,255,.13)"
export const GLASS = "rgba(255,255,255,.055)"
export const EDGE = "rgba(200,220,255,.16)"
export const SUN = "#ffc94d"
export const CLOUD = "#8d9fbd"
export const RAIN = "#5a9bff"
export const SNOW = "#eaf4ff"
export const ICE = "#9fd4ff"
export const HEAT = "#ff8a4c"
export const HOT = "#ff5e3a"

export const CHIP = { color: INK, bg: "rgba(255,255,255,.12)" }
export const TAG = { bg: "rgba(255,201,77,.12)", edge: "#e8b84a", dot: SUN, text: "#ffd877" }

/** The kinds of weather, in the order in which they are told. */
export const TYPES = ["晴", "阴", "雨", "雪"]
export const TYPE_COLOR: Record<string, string> = { 晴: SUN, 阴: CLOUD, 雨: RAIN, 雪: SNOW }

// Colours

export const hex = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

/**
 * Mixes channel by channel. Both colours must be written with six hex digits, as `hex` reads pairs
 * at fixed places. The padding keeps a channel below 16 at two digits: 10 becomes "0a", without
 * which the colour would come out too short.
 */
export function mixColor(a: string, b: string, p: number): string {
  const to = hex(b)
  const channels = hex(a).map((from, i) => Math.round(mix(from, to[i], clamp(p))))
  return `#${channels.map(channel => channel.toString(16).padStart(2, "0")).join("")}`
}

/**
 * The array from `hex` joins itself with commas inside the template: "#ffc94d" at 0.12 gives
 * "rgba(255,201,77,0.12)".
 */
export const rgba = (color: string, alpha: number) => `rgba(${hex(color)},${alpha})`

/**
 * The stops must rise in temperature: `tempColor` takes the first one that is not colder, and
 * divides by the distance to the one before it.
 */
const TEMP_STOPS: readonly (readonly [celsius: number, color: string])[] = [
  [-6, "#7aa8ff"],
  [0, "#93ccf5"],
  [10, "#7fd3c4"],
  [18, "#cfe27e"],
  [24, "#ffd062"],
  [30, "#ff9a4a"],
  [36, "#ff5a3c"],
  [42, "#e2364d"],
]

export function tempColor(celsius: number): string {
  // Gives 0 at or below the coldest stop, and -1 above the hottest, where no stop is found.
  const above = TEMP_STOPS.findIndex(([stop]) => stop >= celsius)
  // One test covers both ends, because `at(0)` is the first stop and `at(-1)` the last. Beyond the
  // table the colour stays that of the nearest end.
  if (above < 1) return TEMP_STOPS.at(above)![1]
  // From here on there is a stop on either side. For 21 these are 18 and 24, so the two colours
  // are mixed half and half into "#e7d970".
  const [[from, cold], [to, warm]] = TEMP_STOPS.slice(above - 1, above + 1)
  return mixColor(cold, warm, (celsius - from) / (to - from))
}

// Numbers and months

export function nums(props: SceneInput, key: string): number[] {
  // Takes figures as people write them: separators and spaces go, and the typographic minus
  // becomes one that `Number` can read, so "−1,234" is -1234. An entry left blank counts as 0.
  const numbers = list(props, key).map(item => Number(item.replace(/[,\s]/g, "").replace("−", "-")))
  return numbers.filter(Number.isFinite)
}

/**
 * Callers index the result by month, so it has twelve places whatever the param holds: a short
 * list is filled up with zeros, a long one is cut.
 */
export const months12 = (props: SceneInput, key: string) => [...nums(props, key), ...Array(12).fill(0)].slice(0, 12)

/** Months that a param names from 1 to 12, counted from 0. */
export const monthsOf = (props: SceneInput, key: string) =>
  nums(props, key)
    .map(month => Math.round(month) - 1)
    .filter(month => month >= 0 && month < 12)

/**
 * Going back through `Number` drops idle zeros, so 22.0 is written "22", and turns a negative zero
 * into a plain "0". The sign is swapped last, since `Number` could not read the typographic minus.
 */
export const trim = (v: number, digits = 1) => String(Number(v.toFixed(digits))).replace("-", "−")

/**
 * Here `month` counts from 1, unlike the results of `monthsOf`. A format that comes out empty
 * gives way to the plain Chinese form.
 */
export const monthName = (props: SceneInput, month: number) =>
  txt(props, "monthFormat").replace("{m}", String(month)) || `${month}月`

export function monthDays(year: number): number[] {
  // Full centuries are leap years only when 400 divides them: 2000 was one, 1900 was not.
  const isLeap = (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0
  return [31, isLeap ? 29 : 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31]
}

export const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

/**
 * On which days of the year so many special days of each month lie: round the middle of the season in which there are
 * most. Days count from 0 on 1 January.
 */
export function placeDays(counts: readonly number[], lengths: readonly number[]): Set<number> {
  // The year is treated as a circle on which each month sits at the angle of its middle. That
  // makes December and January neighbours, which plain day numbers would put at opposite ends.
  const year = sum(lengths)
  const months = lengths.map((length, m) => {
    const first = sum(lengths.slice(0, m))
    return {
      first,
      length,
      count: clamp(Math.round(counts[m]), 0, length),
      angle: (2 * Math.PI * (first + length / 2)) / year,
    }
  })
  // Adds up the months as arrows, each as long as its count. The direction of the total is the
  // middle of the season.
  const towards = (axis: (angle: number) => number) => sum(months.map(({ angle }, m) => counts[m] * axis(angle)))
  const centre = Math.atan2(towards(Math.sin), towards(Math.cos))
  const days = months.flatMap(({ first, length, count, angle }) => {
    // Sine and cosine bring the difference back to between −π and π, so it is the short way round:
    // negative for a month before the middle of the season, positive for one after it.
    const away = Math.atan2(Math.sin(angle - centre), Math.cos(angle - centre))
    const free = length - count
    // Half the angle that the month itself takes up: nearer than this, the middle of the season
    // falls inside the month.
    const isMiddle = Math.abs(away) < (Math.PI * length) / year
    // Months before the middle put their days at their end, months after it at their beginning, so
    // that the days close up into one spell. The middle month centres them: 10 days of 31 leave 21
    // free, and the first has index 10 in the month.
    const start = first + (isMiddle ? Math.floor(free / 2) : away < 0 ? free : 0)
    return Array.from({ length: count }, (_, i) => start + i)
  })
  return new Set(days)
}

// Layers

/** The scene's stage. */
export const Page = ({ input, opacity, children }: { input: SceneInput; opacity: number; children: ReactNode }) => (
  <Stage input={input} background={SKY0} color={INK} opacity={opacity}>
    {children}
  </Stage>
)

type SkyProps = { tint?: string; glow?: number; frame?: number; stars?: boolean }

/** The tint colours the horizon, and `glow` says how strongly. */
export function Sky({ tint = "#3d6db5", glow = 0.45, frame = 0, stars = true }: SkyProps) {
  // At the default glow of 0.45 the horizon takes 42 % of the tint; a weaker glow takes less in
  // proportion.
  const horizon = mixColor(SKY2, tint, (0.42 * glow) / 0.45)
  const light = `${rgba(tint, glow)} 0%, ${rgba(tint, 0.35 * glow)} 45%, transparent 75%`
  const starY = 0.42 * H
  return (
    <>
      <div style={{ ...FILL, background: `linear-gradient(${SKY0} 0%, ${SKY1} 48%, ${horizon} 100%)` }} />
      <div style={{ ...FILL, background: `radial-gradient(ellipse 75% 42% at 50% 108%, ${light})` }} />
      {stars && (
        <Svg>
          {Array.from({ length: 46 }, (_, i) => {
            const y = hash(i + 99) * starY
            // Stars differ in speed, and adding `i` shifts their phase, so they do not pulse
            // together.
            const twinkle = 0.5 + 0.5 * Math.sin((frame / 30) * (0.6 + hash(i + 7)) + i)
            // Stars fade towards `starY`, which leaves no visible edge where the field of stars
            // ends.
            const opacity = 0.08 + 0.18 * twinkle * (1 - y / starY)
            return <circle key={i} cx={hash(i) * W} cy={y} r={1 + 1.6 * hash(i + 3)} fill="#dfe9ff" opacity={opacity} />
          })}
        </Svg>
      )}
    </>
  )
}

/**
 * Drawn in a square of side 1 and scaled, so `s` is the side in stage units and (`x`, `y`) its
 * upper left corner.
 */
export function CityMark({ x, y, s = 46 }: { x: number; y: number; s?: number }) {
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`}>
      <linearGradient id="city-mark" x1={0} y1={0} x2={1} y2={1}>
        <stop offset={0} stopColor="#5a9bff" />
        <stop offset={1} stopColor="#ff9a4a" />
      </linearGradient>
      <rect width={1} height={1} rx={0.28} fill="url(#city-mark)" />
      <circle cx={0.4} cy={0.5} r={0.2} fill="#fff4c9" />
      <path d="M.3 .78a.13 .13 0 0 1 .04 -.25a.17 .17 0 0 1 .32 .02a.1 .1 0 0 1 .06 .23Z" fill="#fff" />
    </g>
  )
}

type HeaderProps = { props: SceneInput; title?: string; opacity?: number }

export const Header = ({ props, title, opacity }: HeaderProps) => (
  <Headline props={props} mark={<CityMark x={96} y={50} />} name={txt(props, "city")} title={title} opacity={opacity} />
)

export function SourceNote({ props, x, y, anchor }: { props: SceneInput; x: number; y: number; anchor?: Anchor }) {
  const note = txt(props, "sourceNote")
  // An empty note leaves no element behind.
  if (!note) return null
  return (
    <Label x={x} y={y} size={22} color={FAINT} anchor={anchor} weight={600}>
      {note}
    </Label>
  )
}

type CardProps = {
  x: number
  y: number
  w: number
  h: number
  opacity?: number
  stroke?: string
  fill?: string
  r?: number
}

/**
 * Painted from back to front: a shadow 8 lower, the pane, then a line of light along the top. That
 * line is shortened by `r` at both ends to stay clear of the round corners.
 */
export function Card({ x, y, w, h, opacity, stroke = EDGE, fill = GLASS, r = 26 }: CardProps) {
  return (
    <g opacity={opacity}>
      <rect x={x} y={y + 8} width={w} height={h} rx={r} fill="rgba(0,0,0,.18)" />
      <rect x={x} y={y} width={w} height={h} rx={r} fill={fill} stroke={stroke} strokeWidth={2} />
      <rect x={x + r} y={y + 1} width={w - 2 * r} height={2} fill="rgba(255,255,255,.18)" />
    </g>
  )
}

const Cloud = ({ fill }: { fill: string }) => (
  <path d="M-.42 .12a.2 .2 0 0 1 .12 -.37a.26 .26 0 0 1 .49 .02a.18 .18 0 0 1 .2 .35Z" fill={fill} />
)

type IconProps = { type: string; x: number; y: number; s?: number; opacity?: number }

export function WeatherIcon({ type, x, y, s = 40, opacity }: IconProps) {
  const color = TYPE_COLOR[type] ?? MUTED
  // Repeats one stroke on the x axis, turned by `step` degrees each time. Eight strokes that begin
  // away from the centre make the sun's rays; three that pass through it make the six arms of a
  // snowflake.
  const turns = (count: number, step: number, from: number, to: number) =>
    Array.from({ length: count }, (_, i) => <path key={i} d={`M${from} 0H${to}`} transform={`rotate(${step * i})`} />)
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`} opacity={opacity}>
      {type === "阴" && <Cloud fill={color} />}
      {type === "雨" && <Cloud fill="#9fb0cc" />}
      <g stroke={color} strokeWidth={0.07} strokeLinecap="round">
        {type === "晴" && (
          <>
            <circle r={0.24} fill={color} stroke="none" />
            {turns(8, 45, 0.34, 0.46)}
          </>
        )}
        {type === "雨" && [-0.2, 0, 0.2].map(dx => <path key={dx} d={`M${dx} .22L${dx - 0.06} .42`} />)}
        {!["晴", "阴", "雨"].includes(type) && turns(3, 60, -0.4, 0.4)}
      </g>
    </g>
  )
}
