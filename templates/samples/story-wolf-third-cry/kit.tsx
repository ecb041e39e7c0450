// The kit of "The Boy Who Cried Wolf". `npm run kit` copies it into every scene; edit it here.
import {
  assets,
  clamp,
  easeInOut,
  Media,
  type SceneAsset,
  type SceneInput,
  type SceneMeta,
  seeded,
  useCanvas,
  useScene,
} from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Supplied by the module that this code is copied into. `declare` emits nothing at run time, so a
 * scene without one of these three names throws a ReferenceError as soon as that name is read.
 */
declare const meta: SceneMeta
declare const MEDIA: Record<string, string>
declare const GLYPHS: Record<string, string>

/**
 * Size of the frame in pixels, and also the coordinate system of a plate at scale 1. The camera,
 * `Svg` and `Root` all reckon with it.
 */
export const W = 1920
export const H = 1080
export const FULL: CSSProperties = { position: "absolute", inset: 0 }

export const GOLD = "#ffd27a"
/** The rings of a shout by day. */
export const EMBER = "#ff9c4a"
export const MOON = "#dfe9ff"
export const INK = "#05070d"
export const PAPER = "#fff4e0"
export const WOLF = "#9dff7a"

export type Point = readonly [x: number, y: number]

// ---- Times and params. Every beat has a second to fall back on, so a rewritten narration loses no picture.

export function cues(props: SceneInput) {
  // Called on each render, since `useScene` is a hook: call `cues` at the top of a component and
  // not inside a condition.
  const s = useScene(props)
  const dur = s.seconds
  return {
    s,
    t: s.t,
    dur,
    // `??` and not `||`, because a cue at second 0 is a real time and must not fall through to the
    // fallback. An empty phrase is never looked up.
    at: (phrase: string, fallback = 0) => (phrase ? (s.cue(phrase) ?? fallback) : fallback),
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    // A missing sentence ends with the scene, where a missing start gives 0. Together they make an
    // absent sentence span the whole scene.
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
  }
}

/** The addresses of the clips that this page has decoded. */
const VIDEO_URLS = new Map<string, string>()

/** The picture that was put into a slot, else the one that the module carries. */
export function slot(props: SceneInput, name: string): SceneAsset | undefined {
  const own = assets(props)[name]
  if (own) return own
  const carried = MEDIA[name]
  if (!carried) return undefined
  // Anything that is not a video data URL goes out unchanged as an image, so a carried clip has to
  // start with exactly this prefix.
  if (!carried.startsWith("data:video/")) return { src: carried, kind: "image" }
  // Scenes render once per frame. Keeping the URL by slot name means the clip is decoded once and
  // its `src` stays the same from frame to frame.
  let src = VIDEO_URLS.get(name)
  if (!src) {
    // The part after the first comma is base64. `atob` returns one character per byte, so the
    // character codes are the bytes: a payload of `AAAA` becomes three zero bytes.
    const bytes = Uint8Array.from(atob(carried.slice(carried.indexOf(",") + 1)), char => char.charCodeAt(0))
    src = URL.createObjectURL(new Blob([bytes], { type: "video/mp4" }))
    VIDEO_URLS.set(name, src)
  }
  return { src, kind: "video" }
}

/** An empty text is a choice and stays; anything that is no text gives the default. */
export function txt(props: SceneInput, key: string): string {
  const value = props.params[key]
  if (typeof value === "string") return value
  // Reached when the param is missing or no string. Only a spec in object form has a default to
  // read; a numeric default of 3 comes back as "3", and no default at all gives the empty text.
  const spec = meta.params?.[key]
  return String((typeof spec === "object" ? spec.default : undefined) ?? "")
}

/**
 * An empty string is still a string and is returned as it is; the fallback is for a missing or
 * non-text param.
 */
export function mode(props: SceneInput, fallback: string): string {
  return typeof props.params.mode === "string" ? props.params.mode : fallback
}

/**
 * Decides by absence: one character from U+3400 to U+9FFF makes the whole line non-Latin, and
 * everything else, digits and the empty text included, passes. `Brush` picks its way of writing by
 * this.
 */
export const isLatin = (text: string) => !/[\u3400-\u9fff]/.test(text)

/**
 * Smoothstep: the slope is zero at both ends, so a fade starts and stops without a jerk. 0.25
 * gives 0.0625 × 2.5, about 0.156, and 0.5 gives 0.5.
 */
export function sm(v: number): number {
  const p = clamp(v)
  return p * p * (3 - 2 * p)
}
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
export const in2 = (v: number) => clamp(v) ** 2
/**
 * Does not clamp `p`: a value outside 0 to 1 runs past `a` or `b`.
 */
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** Rises over `f` seconds from second `a`, and falls as long from second `b`. */
export const win = (t: number, a: number, b: number, f = 0.25) => sm((t - a) / f) * (1 - sm((t - b) / f))
/**
 * Rises like `win` but stays up. `f` must be above 0 in both: with 0, the moment `t === a` gives 0
 * / 0, and the NaN reaches the styles.
 */
export const after = (t: number, a: number, f = 0.2) => sm((t - a) / f)
/**
 * Takes the lower of the two ramps, so a scene shorter than both fades never reaches full. With
 * `dur` 0.3 the middle is sm(0.75), about 0.84.
 */
export const fadeEdges = (t: number, dur: number, inS = 0.2, outS = 0.2) => Math.min(sm(t / inS), sm((dur - t) / outS))

/** The jolt of a blow or a shout, in pixels. */
export function shake(t: number, at: number, power = 14, len = 0.5): Point {
  const d = t - at
  // Outside its window the jolt is exactly zero, so callers can add it on every frame without
  // testing the time.
  if (d < 0 || d > len) return [0, 0]
  // The power falls in a straight line to 0 at `len`, so the picture comes to rest without a jump.
  // It begins at once, though: at `d` = 0 the shift is [0, 0.7 × power], 9.8 px down by default.
  const k = (1 - d / len) * power
  return [Math.sin(83 * d) * k, Math.cos(67 * d) * k * 0.7]
}

/** The slow drift of a camera in the hand. */
export const handheld = (t: number, amp = 4, seed = 1): Point => [
  Math.sin(0.9 * t + seed) * amp + Math.sin(2.3 * t + 2 * seed) * amp * 0.35,
  Math.cos(0.7 * t + 3 * seed) * amp * 0.7,
]

/** The sum of shifts, each with its share. */
export const sum = (...shifts: readonly (readonly [shift: Point, share: number])[]): Point => [
  shifts.reduce((x, [shift, share]) => x + shift[0] * share, 0),
  shifts.reduce((y, [shift, share]) => y + shift[1] * share, 0),
]

// ---- Pictures and the camera. It places and sizes a plain box: a transformed picture is not drawn the same each time.

export type Camera = readonly [scale: number, left: number, top: number]
/** What a camera looks at from a second on: the focus is a point of the plate. */
export type Key = readonly [second: number, zoom: number, x: number, y: number]

/**
 * Needs at least one key, sorted by second. Before the first key the camera holds the first, after
 * the last it holds the last, and a single key is a still camera.
 */
export function cam(t: number, keys: readonly Key[], shift: Point = [0, 0]): Camera {
  const last = keys.length - 1
  // `k < last` keeps `keys[k + 1]` in range. At a second where two stretches meet the earlier one
  // wins, at its end. Two keys with the same second therefore make a cut: that second still shows
  // the first key, and the time after it starts from the second.
  const i = keys.findIndex((key, k) => k < last && key[0] <= t && t <= keys[k + 1][0])
  const outside = t < keys[0][0] ? keys[0] : keys[last]
  const [from, to] = i < 0 ? [outside, outside] : [keys[i], keys[i + 1]]
  // The test avoids 0 / 0 when both ends are the same key or share a second.
  const u = to[0] > from[0] ? easeInOut(clamp((t - from[0]) / (to[0] - from[0]))) : 1
  const [s, x, y] = [1, 2, 3].map(k => mix(from[k], to[k], u))
  // Centres the focus, then holds the plate over the whole screen: `left` stays between W - W × s
  // and 0. At zoom 2, x = 960 gives -960, while x = 100 would give 760 and is held at 0. This
  // needs a zoom of at least 1. The shift comes after the limit, so a jolt still shows at an edge;
  // at zoom 1 there is no spare picture to cover it.
  const left = Math.min(0, Math.max(W - W * s, W / 2 - x * s)) + shift[0]
  const top = Math.min(0, Math.max(H - H * s, H / 2 - y * s)) + shift[1]
  return [s, left, top]
}

/** Where a point of the plate is on the screen. */
export const sp = ([s, left, top]: Camera, x: number, y: number): Point => [left + x * s, top + y * s]

type ShotProps = {
  /**
   * Without an asset the shot draws a dusk gradient, so a scene with an empty slot still has a
   * ground to stand on.
   */
  asset: SceneAsset | undefined
  frame: number
  c: Camera
  opacity?: number
  children?: ReactNode
}

/**
 * Children sit inside the scaled box. An `Svg` there is stretched with it and is drawn in plate
 * coordinates; pixel positions of plain elements are not scaled. To place something outside the
 * shot, use `sp` with the same camera.
 */
export function Shot({ asset, frame, c: [s, left, top], opacity = 1, children }: ShotProps) {
  if (opacity <= 0) return null
  const box = { position: "absolute", left, top, width: W * s, height: H * s } as const
  return (
    <div style={{ ...FULL, overflow: "hidden", opacity }}>
      <div style={box}>
        {asset ? (
          <Media asset={asset} frame={frame} fit="cover" />
        ) : (
          <div style={{ ...FULL, background: "linear-gradient(#1b2440, #3a3050 60%, #20283a)" }} />
        )}
        {children}
      </div>
    </div>
  )
}

/**
 * Scale first, then pixels to the right and down.
 */
type Shift3 = readonly [scale: number, x: number, y: number]
type Move = {
  /**
   * Progress of the move, held to 0 to 1 before the easing.
   */
  p: number
  from?: Shift3
  to?: Shift3
  /**
   * Two percentages with a space between. They are parsed as numbers, so words such as "center"
   * would give NaN.
   */
  origin?: string
  shift?: Point
  ease?: (p: number) => number
}

function moved({ p, from = [1.04, 0, 0], to = [1.12, -20, -10], origin = "50% 50%", shift, ease = easeInOut }: Move) {
  const k = ease(clamp(p))
  // Turns the percentages into plate pixels: "50% 50%" becomes 960 and 540.
  const [ox, oy] = origin.split(" ").map((share, i) => (Number.parseFloat(share) / 100) * [W, H][i])
  const s = mix(from[0], to[0], k)
  const x = mix(from[1], to[1], k) + (shift?.[0] ?? 0)
  const y = mix(from[2], to[2], k) + (shift?.[1] ?? 0)
  // `ox * (1 - s)` keeps the origin in place while the plate grows. At scale 1.12 it is 960 ×
  // -0.12 = -115.2, and 960 × 1.12 - 115.2 is 960 again. Unlike `cam`, nothing here limits the
  // result, so `from`, `to` and `shift` must leave the frame covered.
  return [s, ox * (1 - s) + x, oy * (1 - s) + y] as const
}

/** A picture with one move over its whole time. */
export function Plate({ asset, frame, opacity, children, ...move }: Omit<ShotProps, "c"> & Move) {
  return (
    <Shot asset={asset} frame={frame} c={moved(move)} opacity={opacity}>
      {children}
    </Shot>
  )
}

/**
 * Follows a point of a `Plate`. It runs the same `moved`, so it needs the same `p` and the same
 * move settings, or the point slides off the picture. The result is read as screen x, screen y,
 * scale.
 */
export function camPoint([px, py]: Point, p: number, move: Omit<Move, "p"> = {}): Shift3 {
  const [s, left, top] = moved({ p, ...move })
  return [left + px * s, top + py * s, s]
}

/**
 * Its units are frame pixels whatever size its parent has. Overflow is visible, so shapes may
 * reach past the edge; the clipping is done by `Shot` or `Root`.
 */
export function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={{ ...FULL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

type RootProps = { of: SceneInput; opacity?: number; children: ReactNode }

/** The root of a scene. All inside it is laid out in W × H pixels; a film of another size shows that frame whole. */
export function Root({ of: { width, height }, opacity, children }: RootProps) {
  // The smaller ratio, so that the frame fits both ways and the rest stays `INK`.
  const scale = Math.min(width / W, height / H)
  // Scaling works from the centre of the box, so the translation has only to bring the two centres
  // together. A film of 1080 × 1920 gives translate(-420px, 420px) and scale 0.5625, which puts
  // the centre at 540, 960.
  const fit =
    width === W && height === H ? undefined : `translate(${(width - W) / 2}px, ${(height - H) / 2}px) scale(${scale})`
  return (
    <div style={{ ...FULL, overflow: "hidden", background: INK, opacity }}>
      <div style={{ position: "absolute", width: W, height: H, overflow: "hidden", transform: fit }}>{children}</div>
    </div>
  )
}

// ---- Lettering

const SWEEPS = "M-80 80L1040 80L-80 320L1040 320L-80 550L1040 550L-80 790L1040 790L-80 1030L1040 1030"
/**
 * The widest that a line of lettering may get, in pixels. Both ways of writing in `Brush` shrink
 * the type to keep within it.
 */
const ROOM = 1680
const LATIN = 'Georgia, "Times New Roman", serif'
/** For a character that the module carries no outline of. */
const HAN = '"LXGW WenKai", "Kaiti SC", KaiTi, STKaiti, serif, "Noto Serif CJK SC"'

type BrushProps = {
  text: string
  x: number
  y: number
  size: number
  fill?: string
  /**
   * How much of the line is written, from 0 to 1.
   */
  p?: number
  /** Unique in the scene. */
  id: string
  /**
   * The step from one character to the next as a share of the size. Latin text does not use it.
   */
  gap?: number
  align?: "start" | "middle" | "end"
  glow?: string
}

/** A line that a brush writes, one character after the other. */
export function Brush(props: BrushProps) {
  const { text, x, y, fill = PAPER, p = 1, id, gap = 0.98, align = "start", glow = "" } = props
  if (!text || p <= 0) return null
  const shadows = glow
    ? `drop-shadow(0 0 3px rgba(30,15,5,.85)) drop-shadow(0 0 18px ${glow}) drop-shadow(0 6px 16px rgba(0,0,0,.6))`
    : "drop-shadow(0 6px 16px rgba(0,0,0,.55))"
  // The share of the line's width that lies to the left of `x`.
  const share = { start: 0, middle: 0.5, end: 1 }[align]
  if (isLatin(text)) {
    // Reckons 0.56 of the type size for each letter. 30 letters at size 200 would need 30 × 124 ×
    // 0.56 = 2083 px, so `k` is 0.806 and the type shrinks from 124 to 100, which makes 1680.
    const k = Math.min(1, ROOM / (text.length * props.size * 0.62 * 0.56))
    const size = props.size * 0.62 * k
    const type = { fontFamily: LATIN, fontWeight: 700, fontSize: size, letterSpacing: 0.08 * size }
    // Latin text fades in as a whole and is full from `p` of about 0.71. `textLength` forces the
    // reckoned width, so the alignment holds whatever font is found. The baseline comes from the
    // size asked for, so a shrunk line keeps its height on the screen.
    return (
      <g style={{ filter: shadows }} opacity={clamp(1.4 * p)}>
        <text
          x={x - share * text.length * size * 0.56}
          y={y + props.size * 0.62}
          textLength={text.length * size * 0.56}
          lengthAdjust="spacingAndGlyphs"
          fill={fill}
          style={type}
        >
          {text}
        </text>
      </g>
    )
  }
  // Spreading splits by code point, so a character outside the basic plane stays whole.
  const chars = [...text]
  // The width of the line in characters: all but the last advance by `gap`. Four at 0.98 make
  // 3.94.
  const ems = (chars.length - 1) * gap + 1
  const size = Math.min(props.size, ROOM / ems)
  const left = x - share * ems * size
  const character = (char: string, i: number) => {
    // Shares `p` out in order. With four characters and `p` = 0.6 the product is 2.4: two are
    // finished, the third is at 0.4 and the fourth has not begun. A space draws nothing but keeps
    // its turn and its room.
    const q = clamp(p * chars.length - i)
    if (q <= 0 || char === " ") return null
    // Glyphs are drawn in a square of 1000 units and scaled to size. The mask uncovers them along
    // one zigzag stroke whose length is declared as 100, so a `q` of 0.4 leaves an offset of 60
    // and shows the first 40. Its rows are at most 240 apart and the stroke is 255 wide, so they
    // overlap. Mask ids hold for the whole document, hence the demand for a unique `id`.
    return (
      <g key={i} transform={`translate(${left + i * size * gap} ${y}) scale(${size / 1000})`}>
        <mask id={`${id}-${i}`} maskUnits="userSpaceOnUse" x={-150} y={-150} width={1300} height={1300}>
          <path
            d={SWEEPS}
            pathLength={100}
            fill="none"
            stroke="#fff"
            strokeWidth={255}
            strokeDasharray={100}
            strokeDashoffset={100 * (1 - q)}
          />
        </mask>
        <g mask={`url(#${id}-${i})`} fill={fill}>
          {GLYPHS[char] ? (
            <path d={GLYPHS[char]} />
          ) : (
            <text x={500} y={860} fontSize={960} textAnchor="middle" fontFamily={HAN}>
              {char}
            </text>
          )}
        </g>
      </g>
    )
  }
  return <g style={{ filter: shadows }}>{chars.map(character)}</g>
}

// ---- The shout. How far its rings get is how much the village still believes.

type EchoProps = {
  t: number
  at: number
  x: number
  y: number
  /** Degrees, clockwise from the right. */
  dir?: number
  /**
   * Degrees to either side of `dir`, so the arc spans twice this. At most 180.
   */
  spread?: number
  /**
   * Belief from 0 to 1: it drives both the opacity and the width of the rings.
   */
  strength?: number
  /**
   * Keep it at 12 or below: the width of a ring carries the factor 34 - 3 × i, which turns
   * negative at i = 12.
   */
  n?: number
  /**
   * Seconds between one ring and the next.
   */
  gap?: number
  speed?: number
  maxR?: number
  color?: string
  /** The radius at which the rings shatter. */
  breakAt?: number
  seed?: number
  /**
   * Adds a dark edge under the rings and turns off the screen blend, which hardly shows on a
   * bright sky.
   */
  day?: boolean
}

const RADIAN = Math.PI / 180

export function Echo(props: EchoProps) {
  const { t, at, x, y, dir = 0, spread = 38, strength = 1, n = 5, gap = 0.26, speed = 900, maxR = 1500 } = props
  const { color = GOLD, breakAt = 0, seed = 1, day = false } = props
  if (t < at || strength <= 0) return null
  // On the screen y grows downwards, so a growing angle turns clockwise.
  const on = (angle: number, r: number): Point => [x + Math.cos(angle * RADIAN) * r, y + Math.sin(angle * RADIAN) * r]
  const ring = (i: number) => {
    // The age of this ring. Everything below follows from it and the seeds, so any frame can be
    // drawn alone.
    const d = t - at - i * gap
    if (d <= 0) return null
    // The ring slows as it goes: after 1 second it is at 40 + 900 × 0.917 = 865 px, not 940.
    const r = 40 + speed * d * (1 - 0.25 * clamp(d / 3))
    if (r > maxR) return null
    // Progress of the shattering, complete 260 px beyond `breakAt`. A `breakAt` of 0 leaves the
    // ring whole.
    const k = breakAt > 0 && r > breakAt ? clamp((r - breakAt) / 260) : 0
    const isBroken = breakAt > 0 && r > breakAt
    // The factors in turn: strength, a fade that reaches 0 just at `maxR` so that no ring pops
    // out, a quick rise over 0.1 s, later rings fainter, and the loss through shattering.
    const a = Math.min(1, 1.15 * strength) * (1 - (r / maxR) ** 1.6) * clamp(d / 0.1) * (1 - 0.07 * i) * (1 - k)
    if (a <= 0.01) return null
    const w = (34 - 3 * i) * (0.45 + 0.55 * strength) * (1 - (0.5 * r) / maxR)
    if (isBroken) {
      // Seeded anew on every frame with the same number, so each shard keeps its own throw and
      // only `r` and `k` move it.
      const random = seeded(seed * 31 + i * 7)
      // Each shard covers 0.7 of its ninth of the arc; the remaining 0.3 is the crack. The drop
      // grows with the square of `k`, like a fall.
      const shards = Array.from({ length: 9 }, (_, j) => {
        const [j1, j2] = [random(), random()]
        const jit = (j1 - 0.5) * 2
        const [from, to] = [j / 9, (j + 0.7) / 9].map(u => dir - spread + 2 * spread * u)
        const aside = Math.cos(((from + to) / 2) * RADIAN) * 40 * k * jit
        const drop = 140 * k ** 2 * (0.6 + j2)
        const ends = [from, to].map(angle => on(angle, r + jit * 40 * k))
        return `M${ends.map(([px, py]) => `${px + aside} ${py + drop}`).join("L")}`
      }).join("")
      return (
        <g key={i} opacity={a}>
          <path d={shards} stroke={color} strokeWidth={2 * w * (1 - 0.4 * k)} opacity={0.3} />
          <path d={shards} stroke="#fffaf0" strokeWidth={0.45 * w * (1 - 0.4 * k)} />
        </g>
      )
    }
    const random = seeded(seed * 53 + i * 11)
    const dust = Array.from({ length: 22 }, (_, j) => {
      const [u, v, s] = [random(), random(), random()]
      const [px, py] = on(dir - spread + 2 * spread * u, r + (v - 0.5) * w * 3)
      const twinkle = 0.4 + 0.6 * Math.abs(Math.sin(9 * d + j))
      return <circle key={j} cx={px} cy={py} r={1.2 + s * w * 0.16} fill="#fffbe8" opacity={a * twinkle * 0.8} />
    })
    // A point in a template string prints as "x,y", which path syntax accepts. Each half arc spans
    // `spread` degrees.
    const [from, to] = [on(dir - spread, r), on(dir + spread, r)]
    const [far] = [on(dir, r)]
    // Two arcs, since one cannot go all the way round.
    const arc = `M${from}A${r} ${r} 0 0 1 ${far}A${r} ${r} 0 0 1 ${to}`
    // Wide faint strokes under narrow bright ones make the glow without a filter.
    return (
      <g key={i}>
        {dust}
        <g opacity={a}>
          {day && <path d={arc} stroke="#7a3a08" strokeWidth={1.25 * w} opacity={0.35} />}
          <path d={arc} stroke={color} strokeWidth={4.5 * w} opacity={0.14} />
          <path d={arc} stroke={color} strokeWidth={2.2 * w} opacity={0.3} />
          <path d={arc} stroke={color} strokeWidth={w} opacity={0.75} />
          <path d={arc} stroke="#fffaf0" strokeWidth={Math.max(2, 0.32 * w)} />
        </g>
      </g>
    )
  }
  return (
    <g fill="none" strokeLinecap="round" style={day ? undefined : { mixBlendMode: "screen" }}>
      {Array.from({ length: n }, (_, i) => ring(i))}
    </g>
  )
}

// ---- What moves before and in the picture

type GrassProps = {
  t: number
  side?: "both" | "left" | "right" | "bottom"
  color?: string
  height?: number
  wind?: number
  n?: number
  seed?: number
  /**
   * Sideways shift in pixels for a moving camera. Taller blades take more of it, which reads as
   * depth.
   */
  drift?: number
  opacity?: number
  rim?: string
}

export function Grass(props: GrassProps) {
  const { t, side = "both", color = "#0d140c", height = 260, wind = 1, n = 34, seed = 3, drift = 0 } = props
  const { opacity = 1, rim = "" } = props
  if (opacity <= 0) return null
  // The same seed on every render gives each blade the same shape and place. The order of the
  // draws matters: one more call in the loop changes all blades after it.
  const random = seeded(seed)
  const place = (u: number) => ({ left: u * 520, right: W - u * 520, both: u * W, bottom: u * W })[side]
  const blades = Array.from({ length: n }, (_, i) => {
    const [u, h, bw] = [random(), 0.45 + 0.7 * random(), 10 + 22 * random()]
    const [ph, lean] = [6 * random(), (random() - 0.5) * 0.5]
    const x = place(u) + drift * (0.6 + h)
    const tall = height * h * (side === "bottom" ? 0.7 : 1)
    // Two waves of different tempo, so the sway does not look like a pendulum. `wind` sets both
    // the tempo and the reach; at 0 the blade keeps only its lean.
    const waves = 0.6 * Math.sin(1.7 * wind * t + ph) + 0.25 * Math.sin(3.1 * wind * t + 2 * ph)
    const sway = waves * 70 * wind + 120 * lean
    // The tip takes the full sway, the bend 0.35 of it and the root none, so the blade bends from
    // the ground. Roots lie 10 px below the frame, out of sight.
    const [tx, ty, cx, cy] = [x + sway, H - tall, x + 0.35 * sway, H - 0.55 * tall]
    const right = `Q${cx + 0.4 * bw} ${cy} ${x + bw} ${H + 10}`
    return (
      <g key={i}>
        <path d={`M${x - bw} ${H + 10}Q${cx - 0.4 * bw} ${cy} ${tx} ${ty}${right}Z`} fill={color} />
        {rim && <path d={`M${tx} ${ty}${right}`} fill="none" stroke={rim} strokeWidth={2} opacity={0.55} />}
      </g>
    )
  })
  return <Svg style={{ opacity }}>{blades}</Svg>
}

type MistProps = {
  t: number
  y0?: number
  y1?: number
  /**
   * Bare "r,g,b" numbers, here and in the other parts that build `rgb(...)` from it; a hex colour
   * would not work.
   */
  color?: string
  amount?: number
  n?: number
  speed?: number
  /**
   * Also names the gradient. Two mists of different colour in one scene need different seeds.
   */
  seed?: number
}

export function Mist(props: MistProps) {
  const { t, y0 = 500, y1 = 800, color = "255,255,255", amount = 0.35, n = 7, speed = 18, seed = 5 } = props
  if (amount <= 0) return null
  const random = seeded(seed)
  return (
    <Svg>
      <radialGradient id={`mist${seed}`}>
        <stop stopColor={`rgb(${color})`} />
        <stop offset="1" stopColor={`rgb(${color})`} stopOpacity={0} />
      </radialGradient>
      {Array.from({ length: n }, (_, i) => {
        // A bank that drifts past 2420 comes back at -500 through the remainder below. This holds
        // for a `speed` of 0 or more, because the remainder keeps the sign of its left side.
        const [x0, y, rx] = [random() * (W + 800) - 400, y0 + random() * (y1 - y0), 300 + 420 * random()]
        const [ry, v, ph] = [40 + 70 * random(), 0.5 + random(), 6 * random()]
        return (
          <ellipse
            key={i}
            cx={((x0 + t * speed * v) % (W + 1000)) - 500}
            cy={y + 10 * Math.sin(0.3 * t + ph)}
            rx={rx}
            ry={ry}
            fill={`url(#mist${seed})`}
            opacity={amount * (0.5 + 0.5 * Math.sin(0.4 * t + ph) ** 2)}
          />
        )
      })}
    </Svg>
  )
}

type RaysProps = {
  t: number
  x: number
  y: number
  color?: string
  amount?: number
  n?: number
  /**
   * The full angle of the fan, unlike the half angle in `Echo`: 70 around 120 gives beams between
   * 85 and 155 degrees.
   */
  spread?: number
  dir?: number
  length?: number
  /**
   * Names both gradients too, so give each set of rays in a scene its own seed.
   */
  seed?: number
}

export function Rays(props: RaysProps) {
  const { t, x, y, color = "255,226,160", amount = 0.5, n = 7, spread = 70, dir = 120, length = 2200, seed = 2 } = props
  if (amount <= 0) return null
  const random = seeded(seed)
  const on = (angle: number) => [x + Math.cos(angle * RADIAN) * length, y + Math.sin(angle * RADIAN) * length] as const
  // The shared gradient runs from the source to this point, so all beams thin out along the middle
  // direction.
  const [x2, y2] = on(dir)
  return (
    <Svg style={{ mixBlendMode: "screen" }}>
      <linearGradient id={`ray${seed}`} gradientUnits="userSpaceOnUse" x1={x} y1={y} x2={x2} y2={y2}>
        <stop stopColor={`rgb(${color})`} stopOpacity={0.9} />
        <stop offset="1" stopColor={`rgb(${color})`} stopOpacity={0} />
      </linearGradient>
      <radialGradient id={`raysrc${seed}`}>
        <stop stopColor={`rgb(${color})`} stopOpacity={0.9} />
        <stop offset="1" stopColor={`rgb(${color})`} stopOpacity={0} />
      </radialGradient>
      <circle cx={x} cy={y} r={340} fill={`url(#raysrc${seed})`} opacity={0.7 * amount} />
      {Array.from({ length: n }, (_, i) => {
        const [a, hw, ph] = [dir + (random() - 0.5) * spread, 2 + 5 * random(), 6 * random()]
        // Each beam swings by up to 2.5 degrees in its own phase.
        const turned = a + 2.5 * Math.sin(0.25 * t + ph)
        return (
          <path
            key={i}
            d={`M${x} ${y}L${on(turned - hw)}L${on(turned + hw)}Z`}
            fill={`url(#ray${seed})`}
            opacity={amount * (0.25 + 0.2 * Math.sin(0.7 * t + ph))}
          />
        )
      })}
    </Svg>
  )
}

type MotesProps = {
  t: number
  n?: number
  color?: string
  size?: number
  amount?: number
  /**
   * Left, top, right, bottom. The height must not be 0, since the rise is wrapped by it.
   */
  area?: readonly [number, number, number, number]
  rise?: number
  glow?: boolean
  seed?: number
}

/** Specks in the air, or fireflies. */
export function Motes(props: MotesProps) {
  const { t, n = 40, color = "255,236,180", size = 3, amount = 1, area = [0, 0, W, H], rise = 12 } = props
  const { glow = false, seed = 9 } = props
  if (amount <= 0) return null
  const random = seeded(seed)
  const [ax, ay, bx, by] = area
  const hh = by - ay
  return (
    <Svg style={{ mixBlendMode: "screen" }}>
      {Array.from({ length: n }, (_, i) => {
        const [x, y, s] = [ax + random() * (bx - ax), ay + random() * hh, 0.5 + random()]
        const [ph, v] = [6 * random(), 0.5 + random()]
        const cx = x + 40 * Math.sin(0.6 * v * t + ph)
        // A speck that leaves at the top returns at the bottom. The second remainder is needed
        // because the first can be negative: 100 - 300 = -200 becomes 880 in a height of 1080.
        const cy = ay + ((((y - ay - rise * v * t) % hh) + hh) % hh)
        // Fireflies go fully dark for half of each wave; plain specks never sink below 0.2.
        const twinkle = glow ? Math.max(0, Math.sin(1.3 * v * t + 3 * ph)) : 0.6 + 0.4 * Math.sin(2 * t + ph)
        return (
          <g key={i} opacity={amount * twinkle} fill={`rgb(${color})`}>
            {glow && <circle cx={cx} cy={cy} r={6 * size * s} opacity={0.18} />}
            <circle cx={cx} cy={cy} r={size * s} />
          </g>
        )
      })}
    </Svg>
  )
}

type GlowProps = { x: number; y: number; r: number; color?: string; amount?: number }

/**
 * A plain box, not an SVG shape, so it goes beside an `Svg` and not inside one.
 */
export function Glow({ x, y, r, color = "255,190,110", amount = 1 }: GlowProps) {
  if (amount <= 0) return null
  // The gradient is measured to the corner of the box, so the rim of the circle lies at about 71%.
  // Reaching 0 at 72% lets the light die out there without a hard edge. The list prints with
  // commas, as CSS wants it.
  const stops = [
    [0.95, 0],
    [0.45, 25],
    [0.12, 55],
    [0, 72],
  ].map(([alpha, share]) => `rgba(${color},${alpha}) ${share}%`)
  const box = {
    position: "absolute",
    left: x - r,
    top: y - r,
    width: 2 * r,
    height: 2 * r,
    borderRadius: "50%",
  } as const
  return (
    <div style={{ ...box, background: `radial-gradient(circle, ${stops})`, opacity: amount, mixBlendMode: "screen" }} />
  )
}

type EyesProps = {
  t: number
  at: number
  x: number
  y: number
  gap?: number
  size?: number
  color?: string
  /**
   * Pixels by which the left eye is raised and the right one lowered.
   */
  tilt?: number
}

/** Two eyes that open in the dark, and blink once. */
export function Eyes({ t, at, x, y, gap = 70, size = 16, color = WOLF, tilt = 6 }: EyesProps) {
  const on = sm((t - at) / 0.35)
  if (on <= 0) return null
  const blinking = t - at - 1.9
  // The blink comes 1.9 s after the opening starts and lasts 0.16 s. The eyes are squashed to 0.12
  // of their height, halo included, and not hidden.
  const open = blinking > 0 && blinking < 0.16 ? 0.12 : 1
  const breath = 0.85 + 0.15 * Math.sin(3.2 * (t - at))
  return (
    <Svg style={{ mixBlendMode: "screen" }}>
      <radialGradient id="eye">
        <stop stopColor={color} stopOpacity={0.9} />
        <stop offset="1" stopColor={color} stopOpacity={0} />
      </radialGradient>
      {[-1, 1].map(k => (
        <g key={k} transform={`translate(${x + (k * gap) / 2} ${y + k * tilt}) scale(1 ${open})`} opacity={on * breath}>
          <circle r={7 * size} fill="url(#eye)" opacity={0.35} />
          <ellipse rx={1.25 * size} ry={0.62 * size} fill={color} transform={`rotate(${-12 * k})`} />
          <ellipse rx={0.5 * size} ry={0.3 * size} fill="#f6ffe8" transform={`rotate(${-12 * k})`} />
        </g>
      ))}
    </Svg>
  )
}

type BirdsProps = {
  t: number
  at: number
  x: number
  y: number
  n?: number
  spread?: number
  seed?: number
  color?: string
  scale?: number
}

/** Small birds, flung up into the air. */
export function Birds(props: BirdsProps) {
  const { t, at, x, y, n = 9, spread = 220, seed = 4, color = "#1d2318", scale = 1 } = props
  const d = t - at
  if (d < 0 || n <= 0) return null
  const random = seeded(seed)
  const paths = Array.from({ length: n }, () => {
    const [dx, vx, vy] = [(random() - 0.5) * spread, (random() - 0.3) * 160, 120 + 140 * random()]
    const [ph, s] = [6 * random(), 0.7 + 0.6 * random()]
    // Thrown up at 120 to 260 px a second and slowed by the square term; the slowest turn back
    // after 120 / 36 = 3.3 s, when the fade has begun.
    const [bx, by] = [x + dx + vx * d, y - vy * d + 18 * d ** 2]
    const z = 9 * s * scale
    // The lift of both wing tips, about 3.5 beats a second, each bird in its own phase.
    const f = z * Math.sin(22 * d + ph)
    return `M${bx - z} ${by - f}Q${bx - 0.4 * z} ${by - 2} ${bx} ${by}Q${bx + 0.4 * z} ${by - 2} ${bx + z} ${by - f}`
  })
  // Full for 3 seconds, gone after 4.
  return (
    <Svg style={{ opacity: clamp(1 - (d - 3)) }}>
      <path d={paths.join("")} fill="none" stroke={color} strokeWidth={2.4 * scale} strokeLinecap="round" />
    </Svg>
  )
}

type SmokeProps = {
  t: number
  x: number
  y: number
  n?: number
  color?: string
  amount?: number
  height?: number
  seed?: number
  lean?: number
}

/** The smoke of a chimney; inside an `Svg`. */
export function Smoke(props: SmokeProps) {
  const { t, x, y, n = 6, color = "235,235,240", amount = 0.5, height = 240, seed = 8, lean = 40 } = props
  if (amount <= 0) return null
  const random = seeded(seed)
  // Seed and place together keep the gradients of several chimneys apart.
  const id = `smk${seed}-${Math.round(x)}`
  return (
    <g>
      <radialGradient id={id}>
        <stop stopColor={`rgb(${color})`} stopOpacity={0.7} />
        <stop offset=".6" stopColor={`rgb(${color})`} stopOpacity={0.25} />
        <stop offset="1" stopColor={`rgb(${color})`} stopOpacity={0} />
      </radialGradient>
      {Array.from({ length: n }, (_, i) => {
        const [ph, s] = [random(), 0.7 + 0.6 * random()]
        // The life of a puff from 0 to 1, over in 6.25 s and then begun again. Its opacity is 0 at
        // both ends, so the leap back to the chimney is not seen.
        const k = (0.16 * t + ph) % 1
        const r = (16 + 50 * k) * s
        return (
          <ellipse
            key={i}
            cx={x + 14 * Math.sin(5 * k + i) + lean * k ** 2}
            cy={y - k * height}
            rx={r}
            ry={0.8 * r}
            fill={`url(#${id})`}
            opacity={amount * Math.sin(Math.PI * k)}
          />
        )
      })}
    </g>
  )
}

/**
 * Drawn around 0, 0 with a reach of 30, so that `Glint` can scale it before moving it into place.
 */
const STAR = "M0 -30C3 -7 7 -3 30 0C7 3 3 7 0 30C-3 7 -7 3 -30 0C-7 -3 -3 -7 0 -30Z"

type GlintProps = { x: number; y: number; s?: number; opacity?: number; color?: string }

/** A four-pointed twinkle; inside an `Svg`. */
export function Glint({ x, y, s = 1, opacity = 1, color = "#fffbe8" }: GlintProps) {
  if (opacity <= 0) return null
  const id = `gl${Math.round(x)}${Math.round(y)}`
  return (
    <g opacity={opacity} style={{ mixBlendMode: "screen" }}>
      <radialGradient id={id}>
        <stop stopColor={color} stopOpacity={0.5} />
        <stop offset="1" stopColor={color} stopOpacity={0} />
      </radialGradient>
      <circle cx={x} cy={y} r={34 * s} fill={`url(#${id})`} />
      <path d={STAR} transform={`translate(${x} ${y}) scale(${s})`} fill={color} />
    </g>
  )
}

// ---- The finish

type GradeProps = { tint: string; amount?: number; lift?: string; liftAmount?: number }

/**
 * Both layers blend with what is already painted, so this belongs after the pictures. Multiply can
 * only darken, and a white tint changes nothing; screen then lifts the shadows.
 */
export function Grade({ tint, amount = 1, lift = "", liftAmount = 0 }: GradeProps) {
  return (
    <>
      {amount > 0 && <div style={{ ...FULL, background: tint, opacity: amount, mixBlendMode: "multiply" }} />}
      {lift && liftAmount > 0 && (
        <div style={{ ...FULL, background: lift, opacity: liftAmount, mixBlendMode: "screen" }} />
      )}
    </>
  )
}

type FilmProps = { frame: number; vignette?: number; grain?: number; bars?: number; black?: number }

/** Vignette, grain, the bars of a wide screen, and the fade to black. */
export function Film({ frame, vignette = 0.45, grain = 0.07, bars = 54, black = 0 }: FilmProps) {
  const canvas = useCanvas(frame, pen => {
    // The seed comes from the frame number: the grain changes from frame to frame, yet the same
    // frame drawn twice looks the same.
    const random = seeded(frame * 7919 + 17)
    // A quarter of the frame each way. Stretched to full size, one grain covers 4 × 4 px and needs
    // a sixteenth of the random numbers.
    const picture = pen.createImageData(480, 270)
    for (let i = 0; i < picture.data.length; i += 4) {
      const grey = Math.round(random() * 255)
      picture.data[i] = grey
      picture.data[i + 1] = grey
      picture.data[i + 2] = grey
      // New image data is transparent, so without this the grain would not show.
      picture.data[i + 3] = 255
    }
    pen.putImageData(picture, 0, 0)
  })
  const edge = `radial-gradient(ellipse farthest-corner at 50% 46%, rgba(0,0,0,0) 48%, rgba(0,0,0,${vignette}) 100%)`
  // `bars` is the height of each bar, so the picture loses twice that.
  const bar = { position: "absolute", left: 0, width: W, height: bars, background: INK } as const
  // The order is the stacking: the bars lie above the grain and stay even, and the black comes
  // last so that it covers everything. Put `Film` last in the scene.
  return (
    <>
      <div style={{ ...FULL, background: edge }} />
      <canvas
        ref={canvas}
        width={480}
        height={270}
        style={{ ...FULL, width: "100%", height: "100%", opacity: grain, mixBlendMode: "overlay" }}
      />
      {bars > 0 && (
        <>
          <div style={{ ...bar, top: 0 }} />
          <div style={{ ...bar, bottom: 0 }} />
        </>
      )}
      {black > 0 && <div style={{ ...FULL, background: INK, opacity: black }} />}
    </>
  )
}
