// The kit of "The Four Crossings". `npm run kit` copies it into every scene; edit it here.
import {
  assets,
  clamp,
  drawFrame,
  easeInOut,
  pulse,
  type SceneAsset,
  type SceneInput,
  type SceneMeta,
  seeded,
  useScene,
} from "@quenlomir/scene"
import { useLoader, useThree } from "@react-three/fiber"
import { ThreeCanvas } from "@remotion/three"
import {
  type ComponentType,
  type CSSProperties,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
} from "react"
import { Img } from "remotion"
import {
  BackSide,
  BufferAttribute,
  CanvasTexture,
  Color,
  DataTexture,
  DoubleSide,
  type InstancedMesh,
  Object3D,
  PerspectiveCamera,
  PlaneGeometry,
  SphereGeometry,
  SRGBColorSpace,
  TextureLoader,
  Vector2,
  Vector3,
} from "three"

/**
 * These names are only declared for the type checker. Their values must exist as globals by the
 * time a function reads them; the tests supply `meta` in that way.
 */
declare const meta: SceneMeta
declare const GEO: Geo
declare const MEDIA: Record<string, string>
declare const SLOTS: Record<string, string>
declare const GRID_SPECS: readonly GridSpec[]

// ---- The stage

export const W = 1920
export const H = 1080
export const FULL: CSSProperties = { position: "absolute", inset: 0 }

/** The army on the march. */
export const RED = "#e03b2f"
export const GOLD = "#e8b65c"
/** Its pursuers. */
export const BLUE = "#4f7ba8"
export const RIVER = "#7fc1d6"
export const INK = "#0b0d10"

/** The armies that pursue it, each in a blue of its own. */
export const ARMY = {
  sichuan: "#5f9aa8",
  yunnan: "#7a6fb0",
  central: "#3b5f94",
  guizhou: "#6f8aa6",
  hunan: "#5a7ea0",
  guangxi: "#6a86a8",
}

export type Bbox = readonly [west: number, south: number, east: number, north: number]
/** Longitude and latitude in degrees, or x and y in pixels of the stage. */
export type Point = readonly [x: number, y: number]

/**
 * Eases between 0 and 1 with a flat start and end, and clamps first, so callers may pass a raw
 * quotient such as (t - a) / f. At 0.25 it gives 0.0625 × 2.5 ≈ 0.156.
 */
export function sm(v: number): number {
  const k = clamp(v)
  return k * k * (3 - 2 * k)
}
/**
 * Does not clamp `k`: a share outside 0 to 1 runs past `a` or `b`, so callers clamp or ease it
 * beforehand where that matters.
 */
export const mix = (a: number, b: number, k: number) => a + (b - a) * k
/** Rises over `f` seconds from second `a`, and falls as long from second `b`. */
export const win = (t: number, a: number, b: number, f = 0.3) => sm((t - a) / f) * (1 - sm((t - b) / f))

/** What the storyboard sets, else the module's default. An empty text is a choice and stays. */
function param(p: SceneInput, key: string): unknown {
  // A parameter's entry may be an object with a `default` or a bare text that merely documents it;
  // the latter supplies no value. A `null` from the storyboard counts as not set, because of the
  // `??` below.
  const spec = meta.params?.[key]
  return p.params[key] ?? (typeof spec === "object" ? spec.default : undefined)
}
export const txt = (p: SceneInput, key: string) => String(param(p, key) ?? "")

export function list<Item>(p: SceneInput, key: string): readonly Item[] {
  // A value that is not an array becomes an empty list, so callers can map over the result
  // directly. The items themselves are not checked: `Item` is the caller's word.
  const value = param(p, key)
  return Array.isArray(value) ? value : []
}

/** The narration's times. A phrase that is not spoken falls back to the start of its paragraph. */
export function cues(p: SceneInput) {
  const s = useScene(p)
  const lines = Array.isArray(p.params.narrationLines) ? p.params.narrationLines : []
  // Finds a paragraph by its first eight characters in the narration. If the line is empty or its
  // head is not spoken, the sentence with the same index gives the time, and 0 is the last resort.
  const start = (i: number) => {
    const head = String(lines[i] ?? "").slice(0, 8)
    return (head ? s.cue(head) : undefined) ?? s.sentence(i)?.start ?? 0
  }
  // An empty phrase skips the search and goes straight to the paragraph `i`. `||` would be wrong
  // in place of `??` here, since a cue at second 0 is a valid time.
  const at = (phrase: string, i = 0) => (phrase ? s.cue(phrase) : undefined) ?? start(i)
  return { s, t: s.t, dur: s.seconds, start, at }
}

/** How the stage of 1920 × 1080 lies in the film's frame, which may have another size. */
function fitOf({ width, height }: SceneInput) {
  // The smaller ratio keeps the whole stage in view, and the rest becomes equal margins. A frame
  // of 1080 × 1920 gives a scale of 0.5625, left 0 and top (1920 - 607.5) / 2 = 656.25.
  const scale = Math.min(width / W, height / H)
  return { scale, left: (width - W * scale) / 2, top: (height - H * scale) / 2 }
}

type StageProps = { p: SceneInput; fade?: number; children: ReactNode }

export function Stage({ p, fade = 10, children }: StageProps) {
  const { scale, left, top } = fitOf(p)
  // The picture rises over the first 8 frames and falls over the last `fade`, whichever is lower.
  // With 240 frames and a fade of 10 it is still full at frame 229 and reaches 0 at frame 239, the
  // last one.
  const opacity = Math.min(clamp(p.frame / 8), clamp((p.durationInFrames - p.frame - 1) / fade))
  const transform = scale === 1 ? undefined : `translate(${left}px, ${top}px) scale(${scale})`
  const look = { background: p.theme.background, color: p.theme.text, fontFamily: p.fonts.text, lineHeight: 1.2 }
  return (
    <div style={{ ...FULL, overflow: "hidden", ...look }}>
      <div style={{ position: "absolute", width: W, height: H, overflow: "hidden", transform, transformOrigin: "0 0" }}>
        <div style={{ ...FULL, opacity }}>{children}</div>
      </div>
    </div>
  )
}

export const Layer = ({
  opacity = 1,
  style,
  children,
}: {
  opacity?: number
  style?: CSSProperties
  children?: ReactNode
}) => <div style={{ ...FULL, opacity, ...style }}>{children}</div>

export function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} preserveAspectRatio="none" width={W} height={H} style={{ ...FULL, ...style }}>
      {children}
    </svg>
  )
}

/** Darkens the picture under the chapter line and the captions. */
export function Shade({ strength = 0.5 }: { strength?: number }) {
  const dark = (alpha: number) => `rgba(4,7,11,${alpha})`
  return (
    <Layer
      style={{ background: `linear-gradient(${dark(strength)}, ${dark(0)} 30%, ${dark(0)} 65%, ${dark(0.92)})` }}
    />
  )
}

// ---- Texts

/** Under small letters that may stand before a pale sky. */
const DARK_RIM = "0 0 4px #000, 0 0 10px #000, 0 2px 12px #000"
export const SHADOW = "0 2px 8px #000, 0 0 20px #000000b0"

type TextProps = {
  p: SceneInput
  x: number
  y: number
  size?: number
  color?: string
  style?: CSSProperties
  children?: ReactNode
}

/** Stays in the frame's content, clear of the captions. */
export function Text({ p, x, y, size = 32, color = p.theme.text, style, children }: TextProps) {
  const fit = fitOf(p)
  // The content box is given in pixels of the film's frame, so it is converted to stage pixels
  // before it limits `x` and `y`. Half a line is kept free below the text: with a bottom of 900, a
  // scale of 1 and a size of 32, the top is at most 852. The room is for one line; longer texts
  // need a smaller `y`.
  const left = Math.max(x, (p.layout.content.left - fit.left) / fit.scale)
  const top = Math.min(y, (p.layout.content.bottom - fit.top) / fit.scale - 1.5 * size)
  const type = { fontSize: size, fontWeight: 600, color, textShadow: SHADOW }
  return <div style={{ position: "absolute", left, top, ...type, ...style }}>{children}</div>
}

export function Header({ p, date = txt(p, "date") }: { p: SceneInput; date?: string }) {
  const corner: CSSProperties = { position: "absolute", right: 110, top: 94, fontSize: 30, textShadow: DARK_RIM }
  return (
    <>
      <Text p={p} x={100} y={80} size={45}>
        {txt(p, "chapter")}
      </Text>
      <div style={{ ...corner, color: GOLD }}>{date}</div>
    </>
  )
}

type BrushProps = { p: SceneInput; text: string; x: number; y: number; size?: number; progress?: number }

/** A title that is wiped in from the left. */
export function Brush({ p, text, x, y, size = 128, progress = 1 }: BrushProps) {
  const line: CSSProperties = { fontWeight: 900, letterSpacing: 14, whiteSpace: "nowrap" }
  // The inset cuts from the right, so a progress of 0.25 hides the right 75%. Without the clamp, a
  // progress above 1 would give a negative inset.
  const wiped = `inset(0 ${100 - 100 * clamp(progress)}% 0 0)`
  return (
    <Text p={p} x={x} y={y} size={size} style={{ ...line, WebkitTextStroke: `1.2px ${GOLD}`, clipPath: wiped }}>
      {text}
    </Text>
  )
}

/**
 * The locale is fixed so that the separators do not depend on the machine that renders.
 */
export const grouped = (value: number) => Math.round(value).toLocaleString("en-US")

type CounterProps = {
  p: SceneInput
  x: number
  y: number
  from: number
  to: number
  progress: number
  unit: string
  opacity?: number
}

/**
 * The number itself is eased and then rounded: from 30000 to 20000 it shows 25,000 at half
 * progress. Tabular figures share one width, which keeps the unit behind them from trembling while
 * the digits change.
 */
export function Counter({ p, x, y, from, to, progress, unit, opacity }: CounterProps) {
  return (
    <Text p={p} x={x} y={y} size={82} style={{ fontWeight: 900, fontVariantNumeric: "tabular-nums", opacity }}>
      {grouped(mix(from, to, sm(progress)))}
      <span style={{ fontSize: 28, marginLeft: 16 }}>{unit}</span>
    </Text>
  )
}

type CardProps = {
  p: SceneInput
  x: number
  y: number
  title: string
  body: string
  progress?: number
  width?: number
}

export function ArchiveCard({ p, x, y, title, body, progress = 1, width = 400 }: CardProps) {
  const k = sm(progress)
  const place: CSSProperties = { position: "absolute", left: x, top: y, width, boxSizing: "border-box" }
  // The two digits added to the colour are its opacity in hex, here 232 of 255. This works only
  // while the theme's background is a six-digit hex colour; `Seal` relies on the same.
  const look = { padding: "22px 28px", borderLeft: `3px solid ${GOLD}`, background: `${p.theme.background}e8` }
  return (
    <div style={{ ...place, ...look, opacity: k, transform: `translateY(${18 * (1 - k)}px)` }}>
      <div style={{ fontSize: 25, color: p.theme.muted, marginBottom: 12 }}>{title}</div>
      <div style={{ fontSize: 38, fontWeight: 750 }}>{body}</div>
    </div>
  )
}

type SealProps = { p: SceneInput; text: string; x: number; y: number; progress: number }

/** A stamp that lands on the picture. */
export function Seal({ p, text, x, y, progress }: SealProps) {
  const k = sm(progress)
  const type = { fontSize: 58, fontWeight: 900, letterSpacing: 8, color: p.theme.accent, whiteSpace: "nowrap" } as const
  const look = { padding: "15px 27px", border: `5px double ${p.theme.accent}`, background: `${p.theme.background}dc` }
  const transform = `rotate(-5deg) scale(${1 + 0.25 * (1 - k)})`
  return <div style={{ position: "absolute", left: x, top: y, ...type, ...look, opacity: k, transform }}>{text}</div>
}

type VoteProps = { p: SceneInput; progress: number; opposition: number }

/** The votes for the attack, and the one against it. */
export function VoteDots({ p, progress, opposition }: VoteProps) {
  // The 24 dots stand in three rows of eight, 46 pixels apart, from (145, 385) to (467, 477). The
  // single dot below them lies in the same picture, so its opacity is `opposition` times
  // `progress` and it cannot show before the others do.
  return (
    <Svg style={{ opacity: progress }}>
      {Array.from({ length: 24 }, (_, i) => (
        <circle
          key={i}
          cx={145 + 46 * (i % 8)}
          cy={385 + 46 * Math.floor(i / 8)}
          r={10}
          fill={p.theme.muted}
          opacity={0.85}
        />
      ))}
      <circle cx={145} cy={590} r={15} fill={RED} opacity={opposition} />
    </Svg>
  )
}

type SignProps = {
  p: SceneInput
  x: number
  y: number
  size?: number
  color?: string
  spacing?: number
  halo?: number
  anchor?: "start" | "middle" | "end"
  weight?: number
  children?: ReactNode
}

/** A name on a map, with a rim that keeps it readable. */
export function Sign({
  p,
  x,
  y,
  size = 29,
  color = p.theme.text,
  spacing,
  halo = 7,
  anchor,
  weight = 650,
  children,
}: SignProps) {
  // `paintOrder` puts the stroke behind the fill. In the usual order half of the wide rim would
  // cover the letters from inside.
  const rim = { stroke: p.theme.background, strokeWidth: halo, strokeLinejoin: "round", paintOrder: "stroke" } as const
  const type = { fontFamily: p.fonts.text, fontSize: size, fontWeight: weight, letterSpacing: spacing }
  return (
    <text x={x} y={y} fill={color} textAnchor={anchor} {...rim} style={type}>
      {children}
    </text>
  )
}

// ---- Maps

export type Place = { lon: number; lat: number; kind: string }
/**
 * The parts are optional because a module may carry just some of them. Without rivers, provinces,
 * places or crossings a map simply draws less, but `Map2D` needs the plate it is asked for, and a
 * path without `points` needs its entry in `routeSamples`.
 */
export type Geo = {
  plates?: Record<string, { bbox: Bbox }>
  places?: Record<string, Place>
  rivers?: Record<string, { lines: readonly (readonly Point[])[] }>
  provinces?: readonly (readonly Point[])[]
  routeSamples?: Record<string, readonly Point[]>
  crossings?: Record<string, readonly { point: Point; u: number }[]>
}

/** `key` is a place of `GEO`. */
export type PlaceLabel = { key: string; label: string; dx?: number; dy?: number; size?: number }
/**
 * `points`, when given, are the line and get smoothed; otherwise `key` names an entry of
 * `GEO.routeSamples`, which is walked as it is. `key` also picks the crossings that ripple, so a
 * path with its own points may still carry one.
 */
export type Path = {
  key?: string
  points?: readonly Point[]
  u: number
  opacity?: number
  width?: number
  color?: string
  dash?: string
}
/** An enemy unit that moves along its route to share `u`, or stands at its point. */
export type Unit = {
  label: string
  strength: string
  color?: string
  route?: readonly Point[]
  point?: Point
  u?: number
  /**
   * Scales a sway: at 1 the unit swings 8 pixels to either side and tilts by 6 degrees; 0 keeps it
   * still.
   */
  miss?: number
  /**
   * Runs from 0 to 1. Above 0 the unit's sign gives way to six pieces that drift apart and fade.
   */
  shatter?: number
}
export type View = { from: Bbox; to: Bbox; progress: number }

/** Where a point lies on the picture that covers the box from edge to edge. */
export function proj([west, south, east, north]: Bbox, width = W, height = H) {
  // Latitude grows northwards but pixels grow downwards, hence `north - lat`. In the box [100, 20,
  // 110, 30], the point [102.5, 27.5] lands on (480, 270). Points outside the box are not clamped
  // and land beyond the picture, so that lines can leave it.
  return ([lon, lat]: Point): Point => [
    ((lon - west) / (east - west)) * width,
    ((north - lat) / (north - south)) * height,
  ]
}

/** The part of a map that is in view. */
export function boxOf({ from, to, progress }: View): Bbox {
  const k = easeInOut(progress)
  return [mix(from[0], to[0], k), mix(from[1], to[1], k), mix(from[2], to[2], k), mix(from[3], to[3], k)]
}

/** Makes a box fill the frame that the whole map filled. */
export function camera(base: Bbox, [west, south, east, north]: Bbox): CSSProperties {
  // The transform applies from right to left: the box's north-west corner moves to the origin,
  // then the picture is enlarged around it. For a base of [100, 20, 110, 30] and a box of [102,
  // 22, 108, 28], the shift is (384, 216) and the scale 10 / 6; the box's right edge at 1536 then
  // comes to (1536 - 384) × 10 / 6 = 1920.
  const [x, y] = proj(base)([west, north])
  const scale = [(base[2] - base[0]) / (east - west), (base[3] - base[1]) / (north - south)]
  return { transform: `scale(${scale.join()}) translate(${-x}px, ${-y}px)`, transformOrigin: "0 0" }
}

/** A smooth line through all points. */
export function curve(points: readonly Point[]): Point[] {
  // The first and last stretch lack an outer neighbour, so the end point stands in for it. At
  // least one point is needed; a single one yields a line of just that point.
  const at = (i: number) => points[clamp(i, 0, points.length - 1)]
  const line = points.slice(1).flatMap((_, i) => {
    const [a, b, c, d] = [at(i - 1), at(i), at(i + 1), at(i + 2)]
    return Array.from({ length: 24 }, (_, j): Point => {
      const s = j / 24
      // A Catmull-Rom spline between `b` and `c`, with `a` and `d` setting the slopes at both
      // ends. At `s` = 0 it is exactly `b` and at 1 exactly `c`, which is why the line passes
      // through the given points.
      const on = (k: 0 | 1) =>
        0.5 *
        (2 * b[k] +
          (c[k] - a[k]) * s +
          (2 * a[k] - 5 * b[k] + 4 * c[k] - d[k]) * s ** 2 +
          (3 * b[k] - a[k] - 3 * c[k] + d[k]) * s ** 3)
      return [on(0), on(1)]
    })
  })
  // The stretches stop at 23/24, so the final point has to be added. Three points give 2 × 24 + 1
  // = 49.
  return [...line, at(points.length)]
}

/** A line that is walked at an even pace. */
export function route(points: readonly Point[], smooth = true) {
  // Lengths are measured in the unit of the points, degrees or pixels, so "even" refers to that
  // unit. Everything below shares `line`, `lengths` and `total`, which are worked out once per
  // route.
  const line = smooth ? curve(points) : points
  const lengths = line.slice(1).map(([x, y], i) => Math.hypot(x - line[i][0], y - line[i][1]))
  const total = lengths.reduce((sum, length) => sum + length, 0)

  const along = (u: number): Point => {
    // Walks the stretches and uses up the distance. With lengths of 3 and 6, a share of 0.5 leaves
    // 4.5; the first stretch takes 3, and 1.5 / 6 puts the point a quarter into the second.
    let left = clamp(u) * total
    for (const [i, length] of lengths.entries()) {
      if (left > length) left -= length
      else {
        // Repeated points make a stretch of length 0, and dividing by it would give NaN.
        const k = length ? left / length : 0
        return [mix(line[i][0], line[i + 1][0], k), mix(line[i][1], line[i + 1][1], k)]
      }
    }
    // Reached when there are no stretches, as with a single point, or when rounding leaves a tiny
    // remainder at the very end.
    return line[line.length - 1]
  }
  // Yields `steps` + 1 points at equal distances, so the bends of the line are met only
  // approximately: a low count cuts them. `steps` must be at least 1. Each point walks the line
  // from its start, which makes a high count on a long line costly.
  const upTo = (u: number, steps: number) => Array.from({ length: steps + 1 }, (_, i) => along((clamp(u) * i) / steps))
  return { along, upTo, pathUpTo: (u: number) => polyline(upTo(u, 180)) }
}

export const polyline = (points: readonly Point[]) =>
  points.map(([x, y]) => `${x.toFixed(2)},${y.toFixed(2)}`).join(" ")

/**
 * These must match the keys of `GEO.rivers` letter for letter; rivers not listed here are drawn
 * faintly.
 */
const GREAT_RIVERS = ["赤水河", "乌江", "金沙江", "长江"]

function RiverLines({ bbox }: { bbox: Bbox }) {
  const on = proj(bbox)
  return Object.entries(GEO.rivers ?? {}).map(([name, { lines }]) => (
    <g
      key={name}
      fill="none"
      stroke={RIVER}
      strokeLinecap="round"
      strokeLinejoin="round"
      opacity={GREAT_RIVERS.includes(name) ? 0.95 : 0.3}
    >
      {lines.map((line, i) => {
        const [points, width] = [polyline(line.map(on)), name === "赤水河" ? 4 : 2.2]
        // The glow: as a filter it would be computed anew in every frame.
        return (
          <g key={i}>
            <polyline points={points} strokeWidth={width + 6} strokeOpacity={0.16} />
            <polyline points={points} strokeWidth={width} />
          </g>
        )
      })}
    </g>
  ))
}

/**
 * Sizes by `kind`; other kinds get 26, and a label's own `size` goes before both.
 */
const LABEL_SIZES: Record<string, number> = { capital: 34, city: 30 }

export function Places({ p, bbox, labels }: { p: SceneInput; bbox: Bbox; labels: readonly PlaceLabel[] }) {
  const on = proj(bbox)
  return labels.map(({ key, label, dx = 12, dy = -12, size }) => {
    const place = GEO.places?.[key]
    // A key that `GEO` lacks is left out quietly, and so is a place that the current view has
    // moved out of the frame.
    if (!place) return null
    const [x, y] = on([place.lon, place.lat])
    if (x < 0 || x > W || y < 0 || y > H) return null
    // The font size also serves as the width of one character when the label is kept off the right
    // edge: four characters at 30 may start no further right than 1810 - 120 = 1690.
    const height = size ?? LABEL_SIZES[place.kind] ?? 26
    const mark = place.kind === "ferry" ? `M${x} ${y - 7}l7 13h-14z` : `M${x - 4} ${y - 4}h8v8h-8z`
    // In this order, so that a long name starts at the left edge.
    const left = Math.max(100, Math.min(x + dx, 1810 - label.length * height))
    return (
      <g key={key}>
        <path d={mark} fill={GOLD} />
        <Sign p={p} x={left} y={clamp(y + dy, 175, 880)} size={height}>
          {label}
        </Sign>
      </g>
    )
  })
}

type EnemyProps = { p: SceneInput; x: number; y: number; t?: number; size?: number } & Unit

function Enemy({ p, x, y, label, strength, color = BLUE, t = 0, size = 1, miss = 0, shatter = 0 }: EnemyProps) {
  // The sway comes from `t` alone, so a frame looks the same however often it is drawn. Side step
  // and tilt run at different speeds, which keeps the motion from looking like a plain pendulum.
  const place = `translate(${x + 8 * miss * Math.sin(5 * t)} ${y}) rotate(${6 * miss * Math.sin(4 * t)}) scale(${size})`
  const pieces = () =>
    Array.from({ length: 6 }, (_, i) => {
      // Three columns and two rows around the unit's centre. The first piece, at a `shatter` of
      // 0.5, lies at (-82, -37.5), and at 1 it has moved to (-132, -62.5) while the group's
      // opacity reaches 0.
      const [dx, dy] = [((i % 3) - 1) * (32 + 100 * shatter), (Math.floor(i / 3) - 0.5) * (25 + 100 * shatter)]
      return <rect key={i} x={dx - 13} y={dy - 10} width={26} height={20} fill={color} />
    })
  const type = { fontFamily: p.fonts.text, textAnchor: "middle" } as const
  return (
    <g transform={place} opacity={1 - shatter}>
      {shatter > 0 ? (
        pieces()
      ) : (
        <>
          <path d="M-170 3H-110M-126 -11L-108 3L-126 17" fill="none" stroke={color} strokeWidth={5} />
          <rect x={-90} y={-35} width={180} height={76} rx={7} fill={color} stroke="#d7e6ef" strokeOpacity={0.5} />
          <path d="M-82 -28l18 18m0 -18l-18 18" stroke="#ecf2f6" strokeWidth={2} />
          <text x={12} y={-8} fontSize={25} fontWeight={700} fill="#fff" style={type}>
            {label}
          </text>
          <text y={25} fontSize={19} fill="#ecf2f6" style={type}>
            {strength}
          </text>
        </>
      )}
    </g>
  )
}

function MarchPath({ path, on }: { path: Path; on: (point: Point) => Point }) {
  const { key = "", points, u, opacity = 1, width = 5, color = RED, dash } = path
  // Given points are smoothed, while the samples of `GEO` are taken as they are.
  const { along, upTo } = points ? route(points) : route(GEO.routeSamples![key], false)
  if (u <= 0) return null
  // The line is measured in degrees and projected afterwards. A share `u` therefore means the same
  // spot whatever box is in view, and it can be compared with the `u` of a crossing.
  const line = polyline(upTo(u, 240).map(on))
  const [x, y] = on(along(u))
  const stroke = { points: line, fill: "none", strokeLinecap: "round", strokeLinejoin: "round" } as const
  return (
    <g opacity={opacity}>
      <polyline {...stroke} stroke="#180e10" strokeWidth={width + 5} />
      <polyline {...stroke} stroke={color} strokeWidth={width} strokeDasharray={dash} />
      {u < 1 && (
        <>
          <circle cx={x} cy={y} r={20} fill={RED} opacity={0.25} />
          <circle cx={x} cy={y} r={8} fill={GOLD} />
        </>
      )}
      {(GEO.crossings?.[key] ?? []).map((crossing, i) => (
        <Ripple key={i} at={on(crossing.point)} k={(u - crossing.u) / 0.12} />
      ))}
    </g>
  )
}

/** The water when the march reaches a river. */
function Ripple({ at: [x, y], k }: { at: Point; k: number }) {
  // `k` is 0 when the march reaches the crossing and 1 after another 0.12 of the route: a crossing
  // at 0.4 ripples until 0.52 and is half through at 0.46. It follows the march and not the clock,
  // so a march that halts holds its ripple too.
  if (k < 0 || k >= 1) return null
  return (
    <g opacity={1 - k} transform={`translate(${x} ${y})`}>
      <ellipse rx={35 + 90 * k} ry={14 + 35 * k} fill={RIVER} opacity={0.65 * (1 - k)} />
      <circle r={18 + 75 * k} fill="none" stroke="#eaffff" strokeWidth={10 * (1 - k)} />
      <circle r={12 * (1 - k)} fill="#fff" />
    </g>
  )
}

type MapProps = {
  p: SceneInput
  /**
   * Picks the plate whose box places everything on the map. The picture comes from `slot` and has
   * to cover that same box, or lines and names will not lie on it.
   */
  name?: string
  slot?: string
  labels?: readonly PlaceLabel[]
  paths?: readonly Path[]
  enemy?: readonly Unit[]
  /** Enlarges the units of a map that is shown small. */
  unitSize?: number
  /** x, y, width and height of a ring round the army. */
  pocket?: readonly [number, number, number, number]
  view?: View
  opacity?: number
  style?: CSSProperties
}

export function Map2D({ p, name = "chishui", slot = "map", labels = [], paths = [], enemy = [], ...rest }: MapProps) {
  const { pocket, view, unitSize, opacity = 1, style } = rest
  if (opacity <= 0) return null
  const base = GEO.plates![name].bbox
  // Only the picture is enlarged: lines and names keep their size.
  const bbox = view ? boxOf(view) : base
  const on = proj(bbox)
  // A unit's route is projected before it is measured, so its pace is even in pixels of the view,
  // unlike that of a march. Without a route the unit needs a `point`.
  const placeOf = ({ route: way, point, u = 0 }: Unit) => (way ? route(way.map(on)).along(u) : on(point!))
  return (
    <Layer opacity={opacity} style={{ overflow: "hidden", ...style }}>
      <Layer style={camera(base, bbox)}>
        <Img src={assetOf(p, slot)} style={{ ...FULL, width: W, height: H, objectFit: "fill" }} />
      </Layer>
      <Svg>
        <g opacity={0.17} fill="none" stroke={p.theme.text} strokeWidth={1.3} strokeDasharray="7 9">
          {GEO.provinces?.map((line, i) => (
            <polyline key={i} points={polyline(line.map(on))} />
          ))}
        </g>
        <RiverLines bbox={bbox} />
        {enemy.map((unit, i) => {
          const [x, y] = placeOf(unit)
          return <Enemy key={i} p={p} x={x} y={y} t={p.frame / p.fps} size={unitSize} {...unit} />
        })}
        {paths.map((path, i) => (
          <MarchPath key={i} path={path} on={on} />
        ))}
        <Places p={p} bbox={bbox} labels={labels} />
        {pocket && (
          <rect
            x={pocket[0]}
            y={pocket[1]}
            width={pocket[2]}
            height={pocket[3]}
            rx={80}
            fill="none"
            stroke={GOLD}
            strokeWidth={3}
            strokeDasharray="16 12"
          />
        )}
      </Svg>
    </Layer>
  )
}

// ---- Grids: heights and depths that are stored as grey pictures

export type GridSpec = {
  /** The picture, by its slot. */
  slot: string
  /**
   * The name under which `Ground` hands the grid to the scene.
   */
  key: string
  width: number
  height: number
  /** What black and white stand for: metres, or 0 and 1. */
  elevMin: number
  elevMax: number
  /**
   * Optional because the depth of a plate needs no place on earth. `ground`, `terrainGeometry` and
   * the camera do need it.
   */
  bbox?: Bbox
}
/**
 * `values` holds `width` × `height` numbers. Those from a picture run from 0 to 1; `gridOf` turns
 * them into the unit of its spec.
 */
type Raw = { width: number; height: number; values: ArrayLike<number> }
/** Row by row from the north-west corner. */
export type Grid = GridSpec & Raw
export type Grids = Record<string, Grid>

/** The address of a slot's picture: the storyboard's, else the one that the module carries. */
export function assetOf(p: SceneInput, slot: string): string {
  const given: SceneAsset | undefined = assets(p)[slot]
  return given?.src ?? MEDIA[SLOTS[slot]]
}

/**
 * Blends the four values around a position, where 0 and 1 are the first and last column or row.
 * That is why `width - 1` is used: a picture two pixels wide has its middle at 0.5, halfway
 * between both. `u` and `v` must lie within 0 to 1; `sample` sees to that for others.
 */
export function sampleGrid({ width, height, values }: Raw, u: number, v: number): number {
  const [x, y] = [u * (width - 1), v * (height - 1)]
  const [left, top] = [Math.floor(x), Math.floor(y)]
  // At the last column or row there is no further neighbour. Without the limit, the right
  // neighbour would be the first value of the next row.
  const at = (dx: number, dy: number) => values[Math.min(top + dy, height - 1) * width + Math.min(left + dx, width - 1)]
  return mix(mix(at(0, 0), at(1, 0), x - left), mix(at(0, 1), at(1, 1), x - left), y - top)
}
export const sample = (grid: Raw, u: number, v: number) => sampleGrid(grid, clamp(u), clamp(v))

/** The grid that a grey picture holds. */
export function gridOf(spec: GridSpec, raw: Raw): Grid {
  // The size is that of the spec, not of the picture, which is resampled to fit. Both sides must
  // be at least 2, since a side of 1 would divide 0 by 0.
  const { width, height, elevMin, elevMax } = spec
  const values = new Float32Array(width * height)
  for (let n = 0; n < values.length; n++) {
    // A large grid takes long to fill, so the host hears from the loop once every 32768 values,
    // starting with the first.
    if (n % 32768 === 0) pulse()
    const level = sampleGrid(raw, (n % width) / (width - 1), Math.floor(n / width) / (height - 1))
    values[n] = mix(elevMin, elevMax, level)
  }
  return { ...spec, values }
}

function pixelsOf(image: HTMLImageElement): Raw {
  const { width, height } = image
  const values = new Float32Array(width * height)
  pulse()
  // Pixels can be read only from a canvas, so the image is drawn on one of its own size. `values`
  // is filled in the callback and returned right after, which counts on `drawFrame` running it at
  // once.
  drawFrame(Object.assign(document.createElement("canvas"), { width, height }), 0, context => {
    context.drawImage(image, 0, 0)
    const { data } = context.getImageData(0, 0, width, height)
    // Each pixel has four bytes, and in a grey picture the first three are equal, so red is
    // enough. A byte knows 256 levels: a range of 1000 m comes in steps of about 4 m.
    for (let n = 0; n < values.length; n++) values[n] = data[4 * n] / 255
  })
  return { width, height, values }
}

export type SceneProps = { p: SceneInput; grids: Grids }

/** Decodes the module's grids once, then draws the scene with them. They are always those of the module itself. */
export function Ground({ p, scene: Scene }: { p: SceneInput; scene: ComponentType<SceneProps> }) {
  const pictures = useLoader(
    TextureLoader,
    GRID_SPECS.map(({ slot }) => MEDIA[SLOTS[slot]]),
  )
  // Decoding goes through whole pictures, so it hangs on `pictures` alone and not on `p`, which
  // changes from frame to frame. `useLoader` keeps the order of its addresses, so picture `i`
  // belongs to spec `i`.
  const grids = useMemo(
    () => Object.fromEntries(GRID_SPECS.map((spec, i) => [spec.key, gridOf(spec, pixelsOf(pictures[i].image))])),
    [pictures],
  )
  return <Scene p={p} grids={grids} />
}

// ---- Plates: painted pictures in slight relief

function ParallaxMesh({ image, depth }: { image: string; depth: Grid }) {
  const picture = useLoader(TextureLoader, image)
  picture.colorSpace = SRGBColorSpace
  const relief = useOwn(() => {
    // Slightly larger than the view: with a lens of 44° at a distance of 7.1, the eye sees 2 × 7.1
    // × tan 22° ≈ 5.74 units of height. The rest is a margin that keeps the edges out of sight
    // while the camera drifts.
    const plane = new PlaneGeometry(10.85, 6.104, 200, 112)
    // 200 × 112 segments have 201 × 113 vertices, stored row by row from the top left, as the grid
    // is. These divisors must change together with the segments above. A depth of 1 comes 0.22
    // units towards the camera.
    raise(plane, "setZ", i => 0.22 * sample(depth, (i % 201) / 200, Math.floor(i / 201) / 112))
    return plane
  }, [depth])
  return (
    <mesh geometry={relief}>
      <meshBasicMaterial map={picture} toneMapped={false} />
    </mesh>
  )
}

/** Moves every vertex, and tells the host that a long frame goes on. */
function raise(plane: PlaneGeometry, set: "setY" | "setZ", heightOf: (i: number) => number) {
  const { position } = plane.attributes
  for (let i = 0; i < position.count; i++) {
    if (i % 4096 === 0) pulse()
    position[set](i, heightOf(i))
  }
  pulse()
  // The normals still describe the flat plane, and light would fall on it as if it had no relief.
  // This has to follow the loop, as it reads the new positions.
  plane.computeVertexNormals()
  pulse()
}

/** Made once for what it depends on, and freed with the component. */
function useOwn<Thing extends { dispose(): void }>(make: () => Thing, on: readonly unknown[]): Thing {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller names them
  const thing = useMemo(make, on)
  // The clean-up runs when `thing` is replaced and when the component goes. Geometries and
  // textures keep memory on the graphics card that is not freed by dropping the object.
  useEffect(() => () => thing.dispose(), [thing])
  return thing
}

/** Gives a 3D canvas the camera of this frame. */
function Eye({ of }: { of: PerspectiveCamera }) {
  const own = useThree(state => state.camera) as PerspectiveCamera
  // Without a list of dependencies this runs after every render, since each frame brings a new
  // camera. `copy` takes over the lens with its projection matrix too, and `false` leaves children
  // out.
  useLayoutEffect(() => {
    own.copy(of, false)
    own.updateMatrixWorld()
  })
  return null
}

function aimed(lens: [fov: number, near: number, far: number], from: Point3, at: Point3): PerspectiveCamera {
  const eye = new PerspectiveCamera(lens[0], W / H, lens[1], lens[2])
  eye.position.set(...from)
  // `lookAt` turns the camera from where it stands, so the position has to be set first.
  eye.lookAt(...at)
  // This camera belongs to no scene that would update it. `TerrainLabels` projects with its
  // matrices directly, and they would be stale without this call.
  eye.updateMatrixWorld()
  return eye
}
type Point3 = [x: number, y: number, z: number]

type PlateProps = { p: SceneInput; slot: string; depth: Grid; move: number; opacity?: number; style?: CSSProperties }

/** The camera drifts over the plate while `move` runs from 0 to 1. */
export function ParallaxPlate({ p, slot, depth, move, opacity = 1, style }: PlateProps) {
  if (opacity <= 0) return null
  const k = easeInOut(move)
  // The eye slides 0.09 units sideways, a little down, and closer from 7.1 to 6.96, while it keeps
  // looking at the middle. Near parts of the relief then shift against far ones.
  const eye = aimed([44, 0.1, 100], [mix(-0.045, 0.045, k), mix(0.015, -0.018, k), mix(7.1, 6.96, k)], [0, 0, 0])
  return (
    <Layer opacity={opacity} style={style}>
      <ThreeCanvas width={W} height={H} dpr={1} gl={{ antialias: false, alpha: true }}>
        <Eye of={eye} />
        <ParallaxMesh image={assetOf(p, slot)} depth={depth} />
      </ThreeCanvas>
    </Layer>
  )
}

// ---- The terrain. A unit is a kilometre; heights count twice.

const EAST = 98
const NORTH = 110.574
const UP = 0.002

/** Seconds, the point that is looked at, the height above it, and where the camera stands from there. */
export type CameraKey = readonly [
  t: number,
  lon: number,
  lat: number,
  altMeters: number,
  /** 0 is south of the point, 90 east. */
  bearing: number,
  pitch: number,
]

export function ground(height: Grid, [lon, lat]: Point): Vector3 {
  const [west, south, east, north] = height.bbox!
  // The box's centre is the origin, x runs east and z south. The north-west corner has `u` = `v` =
  // 0 and so lies at negative x and z. Outside the box x and z run on, but the height stays that
  // of the nearest edge.
  const [u, v] = [(lon - west) / (east - west), (north - lat) / (north - south)]
  return new Vector3((u - 0.5) * (east - west) * EAST, sample(height, u, v) * UP, (v - 0.5) * (north - south) * NORTH)
}

/** A vertex for every second value: the grey pictures hold no more, and each triangle costs time in every frame. */
export function terrainGeometry({ bbox, width, height, values }: Grid): PlaneGeometry {
  const [west, south, east, north] = bbox!
  // Width and height must be odd for these to be whole numbers: 5 values give 2 segments and 3
  // vertices.
  const [across, down] = [(width - 1) / 2, (height - 1) / 2]
  const plane = new PlaneGeometry((east - west) * EAST, (north - south) * NORTH, across, down)
  pulse()
  // Lays the plane flat with its upper edge to the north, as `ground` has it. It must come before
  // `raise`, which sets y: on the upright plane that would overwrite the extent from north to
  // south.
  plane.rotateX(-Math.PI / 2)
  // Vertices are counted in rows of `across` + 1 and values in rows of `width`. With a width of 5,
  // vertex 4 is row 1, column 1, and reads value 2 × 5 + 2 = 12.
  raise(plane, "setY", i => values[2 * Math.floor(i / (across + 1)) * width + 2 * (i % (across + 1))] * UP)
  return plane
}

export function camera3D(height: Grid, keys: readonly CameraKey[], t: number, end: number): PerspectiveCamera {
  // Finds the keys before and after `t`, which must be in order of time, with at least one given.
  // For keys at 0, 4 and 9 and a `t` of 5, `a` ends at 4 and `b` at 9. Past the last key both are
  // that key, and the camera rests there.
  let [a, b] = [keys[0], keys[0]]
  for (const key of keys.slice(1)) {
    b = key
    if (t <= key[0]) break
    a = key
  }
  // The lower limit avoids a division by 0 when `a` and `b` are the same key or share a time.
  const k = easeInOut((t - a[0]) / Math.max(0.001, b[0] - a[0]))
  // Every number of the key is blended plainly, the bearing included. From 350 to 10 the camera
  // would swing back through 180; writing 370 turns it the short way.
  const [, lon, lat, altMeters, bearing, pitch] = a.map((value, i) => mix(value, b[i], k))
  const target = ground(height, [lon, lat])
  // Goes from 0 to 1 over the last two seconds before `end`, raising the camera by 22% and its
  // pitch by 5°. An altitude of 6.5 thus ends at 7.93.
  const lift = sm((t - (end - 2)) / 2)
  const alt = (altMeters / 1000) * (1 + 0.22 * lift)
  const radians = Math.PI / 180
  // The altitude and the pitch fix how far away the camera stands on the ground: 6.5 / tan 48° ≈
  // 5.85. The pitch must stay above 0, where the distance would become infinite, and with the 5°
  // added it should stay below 90.
  const distance = alt / Math.tan((pitch + 5 * lift) * radians)
  const x = target.x + Math.sin(bearing * radians) * distance
  const z = target.z + Math.cos(bearing * radians) * distance
  const y = clearOf(height, target, [x, target.y + alt, z])
  return aimed([48, 0.05, 180], [x, y, z], [target.x, target.y + 0.15, target.z])
}

/** The height from which no ridge hides the target. */
function clearOf(height: Grid, target: Vector3, [x, y, z]: Point3): number {
  const [west, south, east, north] = height.bbox!
  // Checks 16 spots on the line from the target to the eye. It starts at 1, since the division by
  // `q` below fails at the target itself.
  for (let j = 1; j <= 16; j++) {
    const q = j / 16
    // Turns x back into a share of the grid, the reverse of what `ground` does; the next line does
    // so for z.
    const u = mix(target.x, x, q) / ((east - west) * EAST) + 0.5
    const v = mix(target.z, z, q) / ((north - south) * NORTH) + 0.5
    // The line must clear the ground by 0.12 units, and by up to 0.62 near the eye.
    const wanted = sample(height, u, v) * UP + 0.12 + 0.5 * q
    // Raising the eye lifts the line at share `q` by just that share, so the shortfall is divided
    // by it: 0.5 too low at a quarter of the way costs 2 units of height. `y` can only grow, so
    // spots checked earlier stay clear.
    y += Math.max(0, wanted - mix(target.y, y, q)) / q
  }
  return y
}

/** The time of day over the whole terrain. `base` tints its picture. */
const LIGHTS = {
  cold: { sky: "#758594", horizon: "#c5cdd1", fog: "#8a9da9", sun: "#e2ecf4", intensity: 2.1, base: "#ffffff" },
  dawn: { sky: "#20485e", horizon: "#91b6bf", fog: "#6b939f", sun: "#c9e7ef", intensity: 2, base: "#f2f9ff" },
  sunset: { sky: "#15233e", horizon: "#d97e51", fog: "#b68175", sun: "#ffd0a1", intensity: 2.2, base: "#fff5eb" },
  night: { sky: "#070c27", horizon: "#34466c", fog: "#304263", sun: "#91b4f5", intensity: 1.6, base: "#99acd3" },
  torch: { sky: "#060912", horizon: "#4b3835", fog: "#46424b", sun: "#ffcd9c", intensity: 1.8, base: "#c5bdbe" },
}
/**
 * A new entry in `LIGHTS` is a new mood. The ground's picture, the terrain's glow and the layers
 * over the sky also ask for "night" or "torch" by name.
 */
export type Mood = keyof typeof LIGHTS

function SkyDome({ eye, mood }: { eye: PerspectiveCamera; mood: Mood }) {
  const dome = useOwn(() => {
    const sphere = new SphereGeometry(140, 48, 24)
    const { position } = sphere.attributes
    const [sky, horizon, colours] = [
      new Color(LIGHTS[mood].sky),
      new Color(LIGHTS[mood].horizon),
      new Float32Array(3 * position.count),
    ]
    for (let i = 0; i < position.count; i++) {
      // `lerp` changes the colour it is called on, so `horizon` is cloned for each vertex. Up to a
      // height of -7 the colour is that of the horizon, and from 84 upwards it is fully that of
      // the sky.
      horizon
        .clone()
        .lerp(sky, sm((position.getY(i) / 140 + 0.05) / 0.65))
        .toArray(colours, 3 * i)
    }
    return sphere.setAttribute("color", new BufferAttribute(colours, 3))
  }, [mood])
  // The dome moves with the eye, so its radius of 140 stays within the far limit of 180. It is
  // seen from inside, hence `BackSide`, and drawn first without writing depth, so that the terrain
  // comes out in front of it.
  return (
    <mesh geometry={dome} position={eye.position} renderOrder={-10}>
      <meshBasicMaterial vertexColors side={BackSide} depthWrite={false} fog={false} toneMapped={false} />
    </mesh>
  )
}

/**
 * Keys of `GEO.rivers` again; a name that is not found there draws nothing.
 */
const DRAPED = ["赤水河", "金沙江", "乌江", "湘江"]

/** The ground's picture with the rivers drawn over it. Draped on a mesh of their own they would double the work. */
function groundTexture(image: HTMLImageElement, bbox: Bbox, mood: Mood): CanvasTexture {
  const { width, height } = image
  const canvas = Object.assign(document.createElement("canvas"), { width, height })
  const [line, glow] = mood === "night" ? ["#45627d", "#42658044"] : ["#659caf", "#7fc1d644"]
  drawFrame(canvas, 0, context => {
    // Drawn before the scale is set, so the image keeps its own pixels.
    context.drawImage(image, 0, 0)
    // `proj` answers in pixels of the stage, whatever size the image has. An image of 3840 × 2160
    // is scaled by 2, and the lines grow with it.
    context.scale(width / W, height / H)
    Object.assign(context, { lineWidth: 2.5, lineCap: "round", strokeStyle: line, shadowBlur: 3, shadowColor: glow })
    for (const name of DRAPED) {
      for (const points of GEO.rivers?.[name]?.lines ?? []) {
        context.beginPath()
        // The first `lineTo` after `beginPath` merely sets the starting point, so no `moveTo` is
        // needed.
        for (const point of points) context.lineTo(...proj(bbox)(point))
        context.stroke()
      }
    }
  })
  pulse()
  const texture = new CanvasTexture(canvas)
  texture.colorSpace = SRGBColorSpace
  texture.anisotropy = 2
  return texture
}

type Dice = readonly [s0: number, s1: number]

function placedOn(height: Grid, eye: PerspectiveCamera, [lon, lat]: Point, [s0, s1]: Dice) {
  // The dice, from 0 to 1, move a figure off its line by at most half of these degrees, about 0.03
  // units eastwards or westwards. It then takes the height of the ground at its new spot.
  const at = ground(height, [lon + (s1 - 0.5) * 0.00065, lat + (s0 - 0.5) * 0.00045])
  // The size grows with the distance, so that figures look about equally large from near and far:
  // 0.048 at 20 units. Below 7.5 and above about 35 units it stays at its limit.
  return { at, size: clamp(0.0024 * eye.position.distanceTo(at), 0.018, 0.085) }
}

type ColumnProps = {
  height: Grid
  eye: PerspectiveCamera
  path: ReturnType<typeof route>
  dice: readonly Dice[]
  progress: number
  enemy?: boolean
  children: ReactNode
}

/** Figures along a route, evenly spread; one that runs past the end comes in again at the start. */
function Column({ height, eye, path, dice, progress, enemy = false, children }: ColumnProps) {
  const mesh = useRef<InstancedMesh>(null)
  // Runs after every render, because progress and eye change with each frame. The figures'
  // matrices are written directly, without a React element for each figure.
  useLayoutEffect(() => {
    const figure = new Object3D()
    dice.forEach((pair, i) => {
      // The outer steps bring negative shares back into range, which a single `%` would leave
      // negative. A faint copy that starts at a progress of -0.005 gives -0.0041 for its first
      // figure with a die of 0, and comes out at 0.9959.
      const u = (((i / dice.length + 0.82 * progress + 0.003 * pair[0]) % 1) + 1) % 1
      const { at, size } = placedOn(height, eye, path.along(u), pair)
      const r = enemy ? size : 1.3 * size
      // Lifted by its own radius, so that a figure stands on the ground instead of being sunk into
      // it.
      figure.position.set(at.x, at.y + r + 0.018, at.z)
      if (enemy) figure.scale.set(1.8 * r, 1.5 * r, 1.8 * r)
      else figure.scale.setScalar(r)
      figure.updateMatrix()
      mesh.current!.setMatrixAt(i, figure.matrix)
    })
    // Without this flag the graphics card keeps the matrices of an earlier frame.
    mesh.current!.instanceMatrix.needsUpdate = true
  })
  // Culling is off, because the bounds that three keeps for the mesh do not follow the figures as
  // they move.
  return (
    <instancedMesh ref={mesh} args={[undefined, undefined, dice.length]} frustumCulled={false}>
      {children}
    </instancedMesh>
  )
}

type MarchersProps = {
  height: Grid
  eye: PerspectiveCamera
  seed: string
  points: readonly Point[]
  progress: number
  enemy?: boolean
  night?: boolean
  amount?: number
}

function Marchers({ height, eye, seed, points, progress, enemy = false, night = false, amount = 64 }: MarchersProps) {
  const dice = useMemo(() => {
    // Seeded, so that each figure gets the same dice in every frame, even if frames are rendered
    // separately. With `Math.random` the column would flicker.
    const next = seeded(`${seed}:${enemy ? "enemy" : "red"}`)
    return Array.from({ length: amount }, (): Dice => [next(), next()])
  }, [seed, enemy, amount])
  // Callers may build a new array in each render. Compared as text, equal points keep the same
  // route, and its curve is not worked out anew in every frame.
  const way = JSON.stringify(points)
  const path = useMemo(() => route(JSON.parse(way)), [way])
  const color = enemy ? BLUE : RED
  // The red side draws this column three times with the same dice: once solid, and twice faintly,
  // a little behind, as a trail.
  const column = { height, eye, path, dice }
  return (
    <>
      <Column {...column} progress={progress} enemy={enemy}>
        {enemy ? <boxGeometry /> : <sphereGeometry args={[1, 7, 5]} />}
        <meshLambertMaterial color={color} emissive={color} emissiveIntensity={night ? 0.05 : 0.45} />
      </Column>
      {!enemy &&
        [1, 2].map(step => (
          <Column key={step} {...column} progress={progress - 0.0025 * step}>
            <sphereGeometry args={[1, 6, 4]} />
            <meshBasicMaterial color={color} transparent opacity={0.17 / step} depthWrite={false} />
          </Column>
        ))}
    </>
  )
}

function smokePuff(): DataTexture {
  const data = new Uint8Array(64 * 64 * 4).fill(255)
  for (let i = 0; i < 64 * 64; i++) {
    const off = Math.hypot((i % 64) - 31.5, Math.floor(i / 64) - 31.5) / 31.5
    // White throughout, with an opacity that falls from the centre to 0 at the rim; halfway out it
    // is about 78 of 255. The clamp keeps the corners, which lie beyond the rim, from a negative
    // base.
    data[4 * i + 3] = Math.round(255 * Math.max(0, 1 - off) ** 1.7)
  }
  const texture = new DataTexture(data, 64, 64)
  texture.needsUpdate = true
  return texture
}

/** Gun flashes and smoke along a ridge east of Tucheng. */
function RidgeBattle({
  height,
  eye,
  seed,
  elapsed,
}: {
  height: Grid
  eye: PerspectiveCamera
  seed: string
  elapsed: number
}) {
  const smokePicture = useOwn(smokePuff, [])
  const guns = useMemo(() => {
    const next = seeded(`${seed}:ridge`)
    return Array.from({ length: 10 }, () => [next(), next(), next()] as const)
  }, [seed])
  // Comes after the hooks, since React needs the same hooks in every render, also before the
  // battle begins.
  if (elapsed < 0) return null
  return guns.map(([r0, r1, r2], i) => {
    const at = ground(height, [106.03 + 0.024 * r0, 28.265 + 0.012 * r1])
    const scale = clamp(0.009 * eye.position.distanceTo(at), 0.07, 0.24)
    // Each gun fires every 1.9 seconds, shifted by up to 1.7 so that they do not fire together. At
    // 3 seconds with an `r2` of 0.5 the phase is 3.85 - 3.8 = 0.05, and the flash stands at 0.72.
    const phase = (elapsed + 1.7 * r2) % 1.9
    const flash = Math.max(0, 1 - phase / 0.18)
    // Swells within 0.25 seconds and is gone exactly at 1.9, so the next round starts without a
    // jump.
    const smoke = sm(phase / 0.25) * (1 - sm((phase - 1.3) / 0.6))
    return (
      <group key={i} position={[at.x, at.y + 0.08, at.z]}>
        <mesh scale={scale * (0.7 + flash)}>
          <sphereGeometry args={[1, 8, 6]} />
          <meshBasicMaterial color="#ffe5a4" transparent opacity={flash} />
        </mesh>
        {[0, 1, 2].map(j => (
          <sprite
            key={j}
            position={[0.055 * phase * (r0 - 0.3), scale * (0.55 * j + 2 * phase), 0]}
            scale={scale * (2.8 + 2 * phase + 0.3 * j)}
          >
            <spriteMaterial
              map={smokePicture}
              color={j ? "#6c7075" : "#c1b2a1"}
              opacity={0.65 * smoke}
              transparent
              depthWrite={false}
            />
          </sprite>
        ))}
      </group>
    )
  })
}

type FireProps = { at: Vector3; eye: PerspectiveCamera; phase?: number; strength?: number }

function CampFire({ at, eye, phase = 0, strength = 1 }: FireProps) {
  const scale = clamp(0.0045 * eye.position.distanceTo(at), 0.025, 0.12)
  // Callers add an index to the time, so that neighbouring fires do not flicker in step.
  const flicker = 1 + 0.18 * Math.sin(19 * phase)
  return (
    <group position={[at.x, at.y + 0.035, at.z]}>
      <mesh rotation-x={-Math.PI / 2}>
        <circleGeometry args={[4 * scale, 16]} />
        <meshBasicMaterial color="#ff8a38" transparent opacity={0.16 * strength} depthWrite={false} />
      </mesh>
      <mesh position-y={0.8 * scale} scale={[scale, 2.8 * scale * flicker, scale]}>
        <coneGeometry args={[1, 1, 7]} />
        <meshBasicMaterial color="#ffb653" transparent opacity={strength} />
      </mesh>
      <mesh position-y={0.5 * scale} scale={0.65 * scale}>
        <sphereGeometry args={[1, 7, 5]} />
        <meshBasicMaterial color="#ffe5ac" transparent opacity={strength} />
      </mesh>
    </group>
  )
}

type Banks = { height: Grid; from: Point; to: Point }

function banksOf({ height, from, to }: Banks) {
  const [a, b] = [ground(height, from), ground(height, to)]
  // `turn` rotates about the vertical so that an object's own z axis points from `a` to `b`; a
  // bank due east gives 90°. `length` includes the difference in height.
  return { a, b, turn: Math.atan2(b.x - a.x, b.z - a.z), length: a.distanceTo(b) }
}

function Bridge(banks: Banks) {
  const { height, from, to } = banks
  const { a, b, turn, length } = banksOf(banks)
  // The deck is level and takes its height from the ground midway between the banks, not from the
  // banks themselves.
  const middle = ground(height, [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2])
  return (
    <group position={[(a.x + b.x) / 2, middle.y + 0.06, (a.z + b.z) / 2]} rotation-y={turn}>
      {Array.from({ length: 28 }, (_, i) => (
        <mesh key={i} position-z={(i / 27 - 0.5) * length}>
          <boxGeometry args={[0.08, 0.025, (0.92 * length) / 28]} />
          <meshLambertMaterial color="#88775e" />
        </mesh>
      ))}
    </group>
  )
}

type BoatsProps = Banks & { eye: PerspectiveCamera; count: number; move: number; t: number; burnAt?: number }

/** Boats that shuttle between the banks, a seventh of the way apart, until they are burnt. */
function Boats({ eye, count, move, t, burnAt = Infinity, ...banks }: BoatsProps) {
  const { height, from, to } = banks
  const { a, b, turn } = banksOf(banks)
  // A `burnAt` of `Infinity`, the default, makes this and the flame 0, so the boats never burn.
  const burn = sm((t - burnAt) / 1.35)
  // The flame is full after 0.15 seconds, starts to sink at 0.65 and is out at 1.45. The hull
  // disappears at 1.35, while the last of the flame still covers it.
  const flame = sm((t - burnAt) / 0.15) * (1 - sm((t - burnAt - 0.65) / 0.8))
  const boat = (i: number) => {
    // Counts crossings, and the second half of each cycle runs backwards. A `move` from 0 to 1
    // makes four crossings; at 0.3 the first boat is at 1.2, so on its way back at 0.8.
    const cycle = (4 * move + i / 7) % 2
    const u = cycle < 1 ? cycle : 2 - cycle
    const water = ground(height, [mix(from[0], to[0], u), mix(from[1], to[1], u)])
    // The height is that of the ground under the boat, and 0.07 units between the lanes keep boats
    // from passing through each other.
    const at = new Vector3(mix(a.x, b.x, u), water.y + 0.025, mix(a.z, b.z, u) + 0.07 * (i - 3))
    return (
      <group key={i}>
        {burn < 1 && (
          <group position={at} rotation-y={turn} scale={clamp(eye.position.distanceTo(at) / 9, 0.55, 2)}>
            <mesh position-y={0.04}>
              <boxGeometry args={[0.045, 0.035, 0.16]} />
              <meshLambertMaterial color={burn > 0.1 ? "#503a29" : "#d5ba83"} />
            </mesh>
          </group>
        )}
        {flame > 0 && <CampFire at={at} eye={eye} phase={t + i} strength={flame} />}
      </group>
    )
  }
  const fire = (j: number) => {
    // Three fires stand on each bank, on opposite sides of the two end points.
    const [bank, side] = j < 3 ? [a, 0.07] : [b, -0.07]
    const at = new Vector3(bank.x + ((j % 3) - 1) * 0.11, bank.y, bank.z + side)
    return <CampFire key={j} at={at} eye={eye} phase={t + j} strength={0.85} />
  }
  return (
    <>
      {Array.from({ length: count }, (_, i) => boat(i))}
      {count > 0 && [0, 1, 2, 3, 4, 5].map(fire)}
    </>
  )
}

/** On the pass of Loushan. */
function Flag({ height, eye, t }: { height: Grid; eye: PerspectiveCamera; t: number }) {
  // The spot is fixed, so the flag suits only a grid whose box contains it.
  const at = ground(height, [106.9, 28.05])
  return (
    <group position={at} scale={clamp(eye.position.distanceTo(at) / 9, 0.65, 1.8)}>
      <mesh position-y={0.32}>
        <cylinderGeometry args={[0.009, 0.009, 0.64, 6]} />
        <meshBasicMaterial color="#d8c8a8" />
      </mesh>
      <group rotation-y={0.12 * Math.sin(2 * t)}>
        <mesh position={[0.14, 0.54, 0]}>
          <planeGeometry args={[0.28, 0.17]} />
          <meshBasicMaterial color={RED} side={DoubleSide} />
        </mesh>
      </group>
    </group>
  )
}

type TerrainProps = {
  p: SceneInput
  height: Grid
  keys: readonly CameraKey[]
  /** How far the scene's own march has come; the narration counts for more. */
  move?: number
  /** How many of the enemy's points have a column. */
  count?: number
  slot?: string
  /**
   * `redFrom` and `redTo` are more than the ends of the march: bridge and boats use them as their
   * banks, and the enemy's columns head for `redFrom`. `redRoute` replaces just the line that the
   * army walks.
   */
  redFrom?: Point
  redTo?: Point
  redRoute?: readonly Point[]
  enemyPoints?: readonly Point[]
  boats?: number
  bridge?: boolean
  mood?: Mood
  /**
   * In seconds of the scene, like `burnAt`. Left out, there is no battle.
   */
  battleAt?: number
  burnAt?: number
  flag?: boolean
  /** When the camera has risen to its last height. */
  end?: number
}
type TerrainMeshProps = TerrainProps & {
  eye: PerspectiveCamera
  mood: Mood
  redFrom: Point
  redTo: Point
}

const ROUGH = new Vector2(0.12, 0.12)

function TerrainMesh({ p, height, eye, mood, redFrom, redTo, ...rest }: TerrainMeshProps) {
  const { move = 0, count = 0, slot = "terrain", redRoute = [redFrom, redTo], enemyPoints = [] } = rest
  const [{ image }, normal] = useLoader(TextureLoader, [assetOf(p, slot), assetOf(p, "normal")])
  const picture = useOwn(() => groundTexture(image, height.bbox!, mood), [image, height, mood])
  const land = useOwn(() => terrainGeometry(height), [height])
  const t = p.frame / p.fps
  const { fog, sun, intensity, base } = LIGHTS[mood]
  // How much of each sentence has been spoken. With sentences from 0 to 2 and 2 to 6, second 3
  // gives 1 and 0.25. The lower limit covers a sentence without length.
  const heard = p.sentences.map(({ start, end }) => clamp((t - start) / Math.max(0.05, end - start)))
  // Sentences count equally, whatever their length. Without narration the sum is divided by 1 and
  // stays 0, so the march gets no further than 0.35.
  const speech = heard.reduce((sum, share) => sum + share, 0) / (heard.length || 1)
  const march = 0.35 * move + 0.65 * speech
  const seed = String(p.seed)
  const banks = { height, from: redFrom, to: redTo }
  const column = { height, eye, night: mood === "night" }
  return (
    <>
      <fogExp2 attach="fog" args={[fog, 0.011]} />
      <ambientLight color="#c1cbd8" intensity={0.35} />
      <directionalLight position={[-16, 18, 10]} color={sun} intensity={intensity} />
      <mesh geometry={land}>
        <meshLambertMaterial
          map={picture}
          normalMap={normal}
          normalScale={ROUGH}
          color={base}
          emissive="#ffffff"
          emissiveMap={picture}
          emissiveIntensity={mood === "night" ? 0.22 : 0.42}
        />
      </mesh>
      <Marchers {...column} seed={seed} points={redRoute} progress={march} />
      {enemyPoints.slice(0, count).map((from, i) => {
        // The enemy's route ends 48% of the way to the army's start, so the columns close in
        // without reaching it. From 105.9 towards 106.025 they stop at 105.96.
        const to: Point = [mix(from[0], redFrom[0], 0.48), mix(from[1], redFrom[1], 0.48)]
        return (
          <Marchers
            key={i}
            {...column}
            seed={`${seed}:${i}`}
            points={[from, to]}
            progress={0.55 * march}
            enemy
            amount={14}
          />
        )
      })}
      {rest.battleAt !== undefined && <RidgeBattle height={height} eye={eye} seed={seed} elapsed={t - rest.battleAt} />}
      {rest.bridge && <Bridge {...banks} />}
      <Boats {...banks} eye={eye} count={rest.boats ?? 0} move={move} t={t} burnAt={rest.burnAt} />
      {rest.flag && <Flag height={height} eye={eye} t={t} />}
    </>
  )
}

/** `point` is for what is no place of `GEO`. */
type TerrainLabel = { key?: string; point?: Point; label: string }

function TerrainLabels({ p, height, eye }: { p: SceneInput; height: Grid; eye: PerspectiveCamera }) {
  return (
    <Svg>
      {list<TerrainLabel>(p, "terrainLabels").map(({ key = "", point, label }) => {
        // A label without a `point` must name an existing place by its `key`.
        const { lon, lat } = point ? { lon: point[0], lat: point[1] } : GEO.places![key]
        const seen = ground(height, [lon, lat]).project(eye)
        // `project` answers from -1 to 1 with y upwards, and this turns it into pixels of the
        // stage: (0, 0) becomes (960, 540).
        const [x, y] = [(seen.x + 1) * 960, (1 - seen.y) * 540]
        // Drops points beyond the camera's range, and those too near the edges, the header or the
        // captions.
        if (seen.z < 0 || seen.z > 1 || x < 55 || x > 1865 || y < 160 || y > 785) return null
        // Labels on the right side run to the left, so that they do not leave the frame.
        const isRight = x > 980
        const [left, base] = [clamp(isRight ? x - 24 : x + 24, 140, 1240), clamp(y - 20, 190, 755)]
        return (
          <g key={label}>
            <circle cx={x} cy={y} r={4} fill={GOLD} />
            <path d={`M${x} ${y}L${left} ${base + 6}`} stroke={GOLD} strokeWidth={1.5} />
            <Sign p={p} x={left} y={base} anchor={isRight ? "end" : "start"}>
              {label}
            </Sign>
          </g>
        )
      })}
    </Svg>
  )
}

/** Runs out into the background, where the captions stand. */
const GROUND_MASK = "linear-gradient(#000 70%, transparent 84%)"

/** Drawn a little smaller and enlarged: that smooths the ridges, and an export without a graphics card gets done. */
const TERRAIN_SHARPNESS = 0.75

/** A flight over the ground of the module's height grid. */
export function Terrain3D(props: TerrainProps) {
  const { p, height, keys, mood = "cold", battleAt = Infinity, end = p.durationInFrames / p.fps } = props
  const { redFrom = [106.025, 28.281], redTo = [105.985, 28.282] } = props
  const t = p.frame / p.fps
  // One camera serves the 3D canvas, the sky, the sizes of the figures and the labels, so the
  // labels, drawn outside the canvas, stay on their places.
  const eye = camera3D(height, keys, t, end)
  const { sky, horizon } = LIGHTS[mood]
  // A short brightening at the first shot, from 0.12 down to 0 within 0.15 seconds. The comparison
  // comes first because an infinite `battleAt` would otherwise give an infinite opacity.
  const flash = t < battleAt ? 0 : 0.12 * Math.max(0, 1 - (t - battleAt) / 0.15)
  return (
    <Layer style={{ background: p.theme.background }}>
      <Layer style={{ maskImage: GROUND_MASK, WebkitMaskImage: GROUND_MASK }}>
        <ThreeCanvas
          width={W}
          height={H}
          dpr={TERRAIN_SHARPNESS}
          gl={{ antialias: false, alpha: true, toneMappingExposure: 1.1 }}
        >
          <Eye of={eye} />
          <SkyDome eye={eye} mood={mood} />
          <TerrainMesh {...props} eye={eye} mood={mood} redFrom={redFrom} redTo={redTo} />
        </ThreeCanvas>
      </Layer>
      <Layer style={{ background: `linear-gradient(${sky}, ${horizon} 11%, ${horizon}88 16%, ${horizon}00 24%)` }} />
      {mood === "night" && <div style={MOON} />}
      {mood === "torch" && <Layer style={{ background: "radial-gradient(22% 9% at 50% 23%, #c777352d, #c7773500)" }} />}
      <Layer opacity={flash} style={{ background: "#fff1d4" }} />
      <TerrainLabels p={p} height={height} eye={eye} />
    </Layer>
  )
}

/**
 * Lies on the stage and not in the 3D sky, so it keeps its place when the camera turns.
 */
const MOON: CSSProperties = {
  position: "absolute",
  left: 1510,
  top: 174,
  width: 29,
  height: 29,
  borderRadius: "50%",
  background: "#d1dded",
  boxShadow: "0 0 26px 6px #d1dded66",
  opacity: 0.8,
}
