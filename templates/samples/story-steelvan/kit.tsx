// The kit of "John Henry, the Steel Driver". `npm run kit` copies it into every scene; edit it here.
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
 * `meta` and `MEDIA` are declared for the type checker only; this code never assigns them. The
 * module that holds the kit must have both in scope, or `defaultOf` and `plate` throw as soon as
 * they read them.
 */
declare const meta: SceneMeta
declare const MEDIA: Record<string, string>

// ---- The common kit of the illustrated films: cues, params, plates, easing. Nothing in it knows this tale.

export const W = 1920
/**
 * Every coordinate in the kit counts in this 1920 × 1080 frame, whatever the size of the film;
 * `Root` alone converts to the real size.
 */
export const H = 1080
export const FULL: CSSProperties = { position: "absolute", inset: 0 }

/** A camera position: scale, then the shift in pixels. */
export type Shot = readonly [scale: number, x: number, y: number]

/** The narration's times. Every lookup has a second to fall back on, so a rewritten narration loses no picture. */
export function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = s.seconds
  return {
    s,
    t: s.t,
    dur,
    // An empty phrase goes straight to the fallback without a lookup. `??` and not `||` matters
    // here, because a cue at second 0 is a valid answer and must not be replaced.
    at: (phrase: string, fallback = 0, occurrence = 0) => (phrase ? (s.cue(phrase, occurrence) ?? fallback) : fallback),
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    // Without a fallback of its own, the end of a sentence that isn't there is the end of the
    // scene, so what hangs on it stays to the last frame.
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
  }
}

/**
 * Gives undefined both for a key that `meta.params` lacks and for a spec that is no object. `txt`,
 * `num` and `list` then end with their own last resort: "", 0 or [].
 */
function defaultOf(key: string): unknown {
  const spec = meta.params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/** An empty text is a choice and stays; anything that is no text gives the default. */
export function txt(props: SceneInput, key: string): string {
  const value = props.params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Numerals written as text are accepted, so "12" gives 12. Undefined has to become NaN first to
 * reach the default; null and "" convert to 0 and therefore count as given.
 */
export function num(props: SceneInput, key: string): number {
  const value = props.params[key]
  const given = value === undefined ? Number.NaN : Number(value)
  return Number.isFinite(given) ? given : Number(defaultOf(key) ?? 0)
}

/** An empty list counts as not set. */
export function list(props: SceneInput, key: string): readonly unknown[] {
  const value = props.params[key]
  if (Array.isArray(value) && value.length) return value
  const preset = defaultOf(key)
  return Array.isArray(preset) ? preset : []
}

/** The picture that was put into a slot, else the plate that the module carries. */
export function plate(props: SceneInput, name: string): SceneAsset | undefined {
  return assets(props)[name] ?? (MEDIA[name] ? { src: MEDIA[name], kind: "image" } : undefined)
}

/**
 * Smoothstep: the slope is 0 at both ends, so movements and fades built on it start and stop
 * without a jerk. For v = 0.25 it gives 0.0625 × 2.5 = 0.156.
 */
export function sm(v: number): number {
  const p = clamp(v)
  return p * p * (3 - 2 * p)
}
/**
 * Starts fast and settles gently: halfway through, at 0.5, it has already covered 0.875 of the
 * way.
 */
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * `p` is not clamped, so a value outside 0 to 1 runs past `a` or `b`; callers clamp or ease it
 * beforehand.
 */
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** Rises over `f` seconds from second `a`, and falls as long from second `b`. */
export const win = (t: number, a: number, b: number, f = 0.25) => sm((t - a) / f) * (1 - sm((t - b) / f))
/** A length of 0 leaves that edge alone. */
export const fadeEdges = (t: number, dur: number, inS = 0.15, outS = 0.15) =>
  Math.min(inS ? sm(t / inS) : 1, outS ? sm((dur - t) / outS) : 1)

type PlateProps = {
  asset: SceneAsset | undefined
  /**
   * Handed on to `Media` only; the camera move follows `p` alone.
   */
  frame: number
  p: number
  from?: Shot
  to?: Shot
  opacity?: number
  origin?: string
}

/**
 * Moves a picture from one `Shot` to another as `p` runs from 0 to 1. The default shots are both
 * larger than the frame, because the picture needs spare margin for the shift: at scale 1.12 about
 * the centre it overhangs by 115 px left and right and 65 px above and below, so a shift of -20,
 * -10 bares no edge. Custom shots need the same margin.
 */
export function Plate({
  asset,
  frame,
  p,
  from = [1.04, 0, 0],
  to = [1.12, -20, -10],
  opacity = 1,
  origin = "50% 50%",
}: PlateProps) {
  if (!asset || opacity <= 0) return null
  const [scale, x, y] = from.map((value, i) => mix(value, to[i], easeInOut(clamp(p))))
  // CSS applies the rightmost transform first, so the picture is scaled and then moved. The shift
  // thus stays in frame pixels and doesn't grow with the scale.
  const camera = { ...FULL, transform: `translate(${x}px, ${y}px) scale(${scale})`, transformOrigin: origin }
  return (
    <div style={{ ...FULL, overflow: "hidden", opacity }}>
      <div style={camera}>
        <Media asset={asset} frame={frame} fit="cover" />
      </div>
    </div>
  )
}

/**
 * The viewBox makes one SVG unit one frame pixel, so drawings share coordinates with the HTML
 * layers. `style` is spread last and can override the placement or add a blend mode, as `Lamp`
 * does.
 */
export function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={{ ...FULL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

export function Finish({ vignette = 0.6 }: { vignette?: number }) {
  // The ellipse reaches 100% in the corners, so only they get the full `vignette`. The middle of
  // each side lies at about 71%, which is (71 - 48) / 52 = 0.44 of it, or an alpha of 0.26 with
  // the default 0.6.
  const rim = `radial-gradient(ellipse at 50% 50%, rgba(10,6,3,0) 48%, rgba(10,6,3,${vignette}) 100%)`
  return <div style={{ ...FULL, background: rim, pointerEvents: "none" }} />
}

type RootProps = { of: SceneInput; background?: string; opacity?: number; children: ReactNode }

/** The root of a scene. All inside it is laid out in W × H pixels; a film of another size shows that frame whole. */
export function Root({ of: { width, height }, background = INK, opacity = 1, children }: RootProps) {
  // The smaller ratio wins, so nothing is cropped and `background` fills the bars that are left
  // over.
  const scale = Math.min(width / W, height / H)
  // The transform works about the middle of the W × H box, so the shift only has to bring the two
  // centres together. A 1080 × 1080 film gives a shift of (-420, 0) and a scale of 0.5625. At the
  // native size no transform is set at all.
  const fit =
    width === W && height === H ? undefined : `translate(${(width - W) / 2}px, ${(height - H) / 2}px) scale(${scale})`
  return (
    <div style={{ ...FULL, overflow: "hidden", background, opacity }}>
      <div style={{ position: "absolute", width: W, height: H, overflow: "hidden", transform: fit }}>{children}</div>
    </div>
  )
}

/** Whatever moves or fades as one. */
export function Layer({ children, ...style }: { children?: ReactNode } & CSSProperties) {
  // Every prop except `children` is taken as a CSS property, and it comes after `FULL`, so a layer
  // may also replace its own `inset` or `position`.
  return <div style={{ ...FULL, ...style }}>{children}</div>
}

// ---- This film: palette and lettering

export const INK = "#16110d"
export const PAPER = "#f1e4c8"
export const RUST = "#c2502e"
export const OCHRE = "#e0a646"
export const SLATE = "#6f8796"

export const CONDENSED =
  '"DIN Condensed", "Oswald", "Arial Narrow", "PingFang SC", "Hiragino Sans GB", sans-serif, "Noto Sans CJK SC"'
export const SERIF = 'Georgia, "Times New Roman", "Songti SC", "STSong", serif, "Noto Serif CJK SC"'
export const DISPLAY =
  '"Superclarendon", "Rockwell", "Roboto Slab", Georgia, "Songti SC", "STSong", serif, "Noto Serif CJK SC"'

/** The width of a text in characters; a Chinese one counts as `k`. */
export function cjkLen(text: string, k = 1.9): number {
  // Spreading the text splits it by code points, so a surrogate pair counts once. Whatever lies
  // outside these three ranges counts as 1, Hangul included. "AB中" comes to 1 + 1 + 1.9 = 3.9.
  const isWide = (char: string) => /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/.test(char)
  return [...text].reduce((sum, char) => sum + (isWide(char) ? k : 1), 0)
}

type Anchor = "start" | "middle" | "end"
type PosterProps = {
  text: string
  x: number
  /** The baseline. */
  y: number
  /**
   * The size wanted; `room` can only make it smaller.
   */
  size: number
  fill?: string
  weight?: number
  spacing?: number
  anchor?: Anchor
  opacity?: number
  outline?: number
  /** A longer line shrinks to it. */
  room?: number
}

/** A line of the narrow poster face, in capitals. It takes the same width in every font that stands in for it. */
export function Poster(props: PosterProps) {
  const { text, x, y, fill = PAPER, weight = 700, spacing = 4, anchor = "middle", opacity, outline = 0 } = props
  if (!text) return null
  // An estimate, half the font size per character plus the spacing, which `textLength` then forces
  // on whatever font is found. "HAMMER" at size 100 with spacing 4 is 300 + 24 = 324 px.
  const natural = cjkLen(text) * props.size * 0.5 + [...text].length * spacing
  // Size, spacing and length all shrink by the same factor, which keeps the proportions. With 324
  // px of text and a room of 162, `k` is 0.5 and the size drops from 100 to 50. Without `room` the
  // limit is the frame width, wherever `x` lies.
  const k = Math.min(1, (props.room ?? W) / natural)
  return (
    <text
      x={x}
      y={y}
      fill={fill}
      fontFamily={CONDENSED}
      fontWeight={weight}
      fontSize={props.size * k}
      letterSpacing={spacing * k}
      textLength={natural * k}
      lengthAdjust="spacingAndGlyphs"
      textAnchor={anchor}
      opacity={opacity}
      stroke={outline ? INK : undefined}
      strokeWidth={outline}
      paintOrder="stroke"
    >
      {text.toUpperCase()}
    </text>
  )
}

type CaptionProps = {
  children: string
  x: number
  y: number
  size?: number
  color?: string
  opacity?: number
  align?: "left" | "center" | "right"
  spacing?: number
  font?: string
  /**
   * Counts only for `align` "center"; the other two take their width from the text.
   */
  width?: number
}

export function Caption(props: CaptionProps) {
  const { children, x, y, size = 30, color = PAPER, opacity = 1, align = "left", spacing = 4 } = props
  const { font = CONDENSED, width = 1600 } = props
  if (!children || opacity <= 0) return null
  // `x` is the left edge, the middle or the right edge of the text, depending on `align`. Centring
  // needs a box of known width: x = 960 and 1600 wide starts at 160. As the line never wraps, one
  // longer than that box starts at its left edge and runs over on the right.
  const place = { left: { left: x }, center: { left: x - width / 2, width }, right: { right: W - x } }[align]
  return (
    <div
      style={{
        position: "absolute",
        top: y,
        ...place,
        textAlign: align,
        color,
        opacity,
        fontFamily: font,
        fontSize: size,
        letterSpacing: spacing,
        lineHeight: 1.1,
        whiteSpace: "nowrap",
        textTransform: "uppercase",
        textShadow: "0 2px 12px rgba(0,0,0,.85)",
      }}
    >
      {children}
    </div>
  )
}

/** A line of small print in the lower left corner. */
export function Footnote({ text, opacity }: { text: string; opacity: number }) {
  if (!text || opacity <= 0) return null
  // `as const` keeps values such as "absolute" and "nowrap" as literal types; as plain strings
  // they would not fit the `style` prop.
  const box = { position: "absolute", left: 96, top: 852, padding: "6px 14px", whiteSpace: "nowrap" } as const
  const type = { fontFamily: SERIF, fontStyle: "italic", fontSize: 24, color: PAPER } as const
  return <div style={{ ...box, ...type, background: "rgba(16,11,8,.72)", opacity }}>{text}</div>
}

type StampProps = {
  x: number
  y: number
  text: string
  size?: number
  /**
   * Progress of the blow: nothing is drawn at 0, and at 1 the stamp rests at its full tilt.
   */
  p: number
  color?: string
  /**
   * Colours both the lettering and the thin inner frame.
   */
  ink?: string
  rotate?: number
  anchor?: Anchor
  /** A longer text makes a smaller stamp. */
  room?: number
}

export function Stamp({
  x,
  y,
  text,
  p,
  color = RUST,
  ink = PAPER,
  rotate = -3,
  anchor = "middle",
  ...given
}: StampProps) {
  if (p <= 0 || !text) return null
  // The width in units of the font size: 0.52 per character, and 1.2 for the margins. "STEEL"
  // gives 3.8, so at size 40 the stamp is 152 px wide and 60 px high; a room of 114 brings the
  // size down to 30.
  const wide = cjkLen(text) * 0.52 + 1.2
  const size = Math.min(given.size ?? 40, (given.room ?? W) / wide)
  const [w, h] = [wide * size, 1.5 * size]
  // Measured from the group's origin at (x, y), which is also the point the stamp scales and turns
  // about. With "start" or "end" it therefore swings about its side edge and not its middle.
  const left = { start: 0, middle: -w / 2, end: -w }[anchor]
  // The stamp comes down from 2.2 times its size and tilts as it lands. At p = 0.5, `k` is 0.875,
  // which makes the scale 1.15 and the default tilt -2.6 degrees. Opacity runs ahead and is full
  // by p = 1/3, so the landing itself is seen solid.
  const k = out3(p)
  return (
    <g transform={`translate(${x} ${y}) scale(${1 + 1.2 * (1 - k)}) rotate(${rotate * k})`} opacity={clamp(3 * p)}>
      <rect x={left} y={-h / 2} width={w} height={h} fill={color} stroke={INK} strokeWidth={3} />
      <rect
        x={left + 6}
        y={6 - h / 2}
        width={w - 12}
        height={h - 12}
        fill="none"
        stroke={ink}
        strokeWidth={2}
        opacity={0.6}
      />
      <text
        x={left + w / 2}
        y={0.36 * size}
        fill={ink}
        fontFamily={CONDENSED}
        fontWeight={700}
        fontSize={size}
        letterSpacing={0.08 * size}
        textAnchor="middle"
        textLength={w - size}
        lengthAdjust="spacingAndGlyphs"
      >
        {text.toUpperCase()}
      </text>
    </g>
  )
}

type WoodtypeProps = {
  text: string
  x: number
  /** The baseline. */
  y: number
  size: number
  fill?: string
  /**
   * How much of the wipe is done. It defaults to 1, so lettering without it simply stands there.
   */
  p?: number
  anchor?: Anchor
  /** Unique in the scene. */
  id: string
  spacing?: number
  stroke?: string
  font?: string
  weight?: number
  rough?: boolean
  italic?: boolean
  /** A longer line shrinks to it. */
  room?: number
}

/** Lettering as from worn wooden type, wiped in from the left. */
export function Woodtype(props: WoodtypeProps) {
  const { text, x, y, fill = PAPER, p = 1, anchor = "middle", id, spacing = 2, stroke = INK } = props
  const { font = DISPLAY, weight = 900, rough = true, italic = false } = props
  if (!text || p <= 0) return null
  // Estimated width in font sizes: 0.68 for a Latin letter, 1.5 × 0.68 = 1.02 for a Chinese one.
  // "JOHN HENRY" has 10 characters, hence 6.8; a wanted size of 100 with a room of 510 becomes 75.
  const ems = cjkLen(text, 1.5) * 0.68
  const size = Math.min(props.size, (props.room ?? W) / ems)
  // The extra 400 px keep the shadow and the roughened edges of centred lettering inside the clip,
  // but they also take up part of the wipe. A centred line of 680 px has a clip of 1080 with 200
  // spare on each side, so letters begin to show at about p = 0.19 and are complete at about 0.81.
  const width = ems * size + 400
  const left = { start: x - 40, middle: x - width / 2, end: x - width }[anchor]
  // Shared by the shadow and the face, so the two copies are set identically and differ only in
  // offset and paint.
  const type = {
    fontFamily: font,
    fontWeight: weight,
    fontSize: size,
    letterSpacing: spacing,
    fontStyle: italic ? "italic" : undefined,
    textAnchor: anchor,
    textLength: ems * size,
    lengthAdjust: "spacingAndGlyphs",
  } as const
  return (
    <g>
      <clipPath id={`${id}-w`}>
        <rect x={left} y={y - 1.2 * size} width={width * clamp(p)} height={1.6 * size} />
      </clipPath>
      <filter id={`${id}-r`} x="-5%" y="-20%" width="110%" height="140%">
        <feTurbulence type="fractalNoise" baseFrequency={0.9} numOctaves={1} seed={4} result="n" />
        <feDisplacementMap
          in="SourceGraphic"
          in2="n"
          scale={Math.max(2, 0.035 * size)}
          xChannelSelector="R"
          yChannelSelector="G"
        />
      </filter>
      <g clipPath={`url(#${id}-w)`}>
        <text {...type} x={x + 0.05 * size} y={y + 0.06 * size} fill="#000" opacity={0.55}>
          {text}
        </text>
        <text
          {...type}
          x={x}
          y={y}
          fill={fill}
          stroke={stroke}
          strokeWidth={0.025 * size}
          paintOrder="stroke"
          filter={rough ? `url(#${id}-r)` : undefined}
        >
          {text}
        </text>
      </g>
    </g>
  )
}

// ---- Beats: the seconds of a scene at which the music strikes

function isNumeral(entry: unknown): boolean {
  // Checked before `Number` is trusted, since null, false and a blank string would all turn into 0
  // and add a beat at the very start.
  const isWritten = typeof entry === "number" || (typeof entry === "string" && entry.trim() !== "")
  return isWritten && Number.isFinite(Number(entry))
}

export function beatList({ params: { beats } }: SceneInput, fallback: readonly number[]): readonly number[] {
  // The order is kept as given and not sorted. `lastBeat` searches from the end of the list, so
  // the beats must be in ascending order.
  const given = Array.isArray(beats) ? beats.filter(isNumeral).map(Number) : []
  return given.length ? given : fallback
}

/** The last beat whose time has come, and the seconds since then. */
export function lastBeat(t: number, beats: readonly number[]) {
  // The tiny allowance lets a frame time that falls short of its beat by a rounding error still
  // count as on it. With beats [1, 2.5] and t = 3 the result is i = 1, d = 0.5. Before the first
  // beat `i` is -1 and `d` is infinite, which `hit` and `shakeAt` both read as rest.
  const i = beats.findLastIndex(beat => beat <= t + 1e-6)
  return { d: i < 0 ? Number.POSITIVE_INFINITY : t - beats[i], i }
}

/** How strongly a blow is still felt. */
export const hit = (d: number, len = 0.35) => (d >= 0 && d < len ? (1 - d / len) ** 2 : 0)

/**
 * Gives a CSS transform that dies away in a straight line over `len` seconds, or undefined when
 * all is still. Half of the way through a default shake, at d = 0.15, it moves at most 5 px
 * sideways and 4 px up or down.
 */
export function shakeAt(t: number, beats: readonly number[], power = 10, len = 0.3): string | undefined {
  const { d, i } = lastBeat(t, beats)
  if (!(d < len)) return undefined
  const k = (1 - d / len) * power
  // Seeded by the number of the beat: each blow gets its own phase, yet the same `t` gives the
  // same offset however often or in whatever order frames are rendered.
  const r = seeded(9100 + i)()
  return `translate(${Math.sin(95 * d + 6 * r) * k}px, ${0.8 * Math.cos(80 * d + 3 * r) * k}px)`
}

// ---- Sparks, steam and dust

/** A canvas over the whole frame, drawn anew each time. */
export function Sheet({ draw, opacity }: { draw: (pen: CanvasRenderingContext2D) => void; opacity?: number }) {
  const canvas = useCanvas(0, draw)
  const style = { ...FULL, width: "100%", height: "100%", pointerEvents: "none", opacity } as const
  // The bitmap is fixed at W × H and stretched by CSS, so the drawing code works in frame pixels
  // like everything else.
  return <canvas ref={canvas} width={W} height={H} style={style} />
}

/**
 * `at` has to lie between 0 and 1; `addColorStop` throws outside that range.
 */
type Stops = readonly (readonly [at: number, color: string])[]

/**
 * The gradient ends exactly at the rim of the circle. A last stop with alpha 0 therefore leaves no
 * visible edge, which is how the sparks' glow and the steam use it.
 */
export function disc(pen: CanvasRenderingContext2D, x: number, y: number, r: number, stops: Stops): void {
  const light = pen.createRadialGradient(x, y, 0, x, y, r)
  for (const [at, color] of stops) light.addColorStop(at, color)
  pen.fillStyle = light
  pen.beginPath()
  pen.arc(x, y, r, 0, 2 * Math.PI)
  pen.fill()
}

type SparksProps = {
  t: number
  beats: readonly number[]
  x: number
  y: number
  n?: number
  /**
   * Half the opening angle in radians: sparks leave up to this far to either side of `dir`.
   */
  spread?: number
  /**
   * In radians, with y growing downwards; the default of -π/2 points straight up.
   */
  dir?: number
  speed?: number
  life?: number
  seed?: number
  scale?: number
}

/** A burst of sparks on every beat. */
export function Sparks(props: SparksProps) {
  const {
    t,
    beats,
    x,
    y,
    n = 44,
    spread = 1.4,
    dir = -Math.PI / 2,
    speed = 1,
    life = 0.75,
    seed = 3,
    scale = 1,
  } = props
  // Between bursts no canvas is mounted at all.
  if (!beats.some(beat => t >= beat && t - beat <= life)) return null
  const burst = (pen: CanvasRenderingContext2D, a: number, j: number) => {
    // The generator restarts from the same seed at every frame, so spark `i` of beat `j` keeps its
    // path as its age grows and needs no stored state. `j` must be the position in the whole beat
    // list, not among the live beats, or a burst would change shape when an older one ends.
    const random = seeded(seed * 131 + j * 17)
    for (let i = 0; i < n; i++) {
      // All four numbers are drawn before the `continue` below. Skipping them for a dead spark
      // would shift the sequence and make the remaining sparks jump.
      const [u1, u2, u3, u4] = [random(), random(), random(), random()]
      // A spark lives between 45% and 100% of `life`, so the burst thins out and doesn't vanish at
      // once.
      const own = life * (0.45 + 0.55 * u3)
      if (a > own) continue
      const angle = dir + (u1 - 0.5) * 2 * spread
      const v = (500 + 1300 * u2) * speed * scale
      const at = (age: number) => {
        // The distance under drag: speed decays by exp(-2.2 × age), and the way approaches v /
        // 2.2. A spark that starts at 1100 px per second flies at most 500 px from its own speed;
        // the fall is added separately below.
        const way = (v * (1 - Math.exp(-2.2 * age))) / 2.2
        return [x + Math.cos(angle) * way, y + Math.sin(angle) * way + 900 * scale * age ** 2] as const
      }
      const q = a / own
      // The colour cools with age from rgb(255, 255, 220) to rgb(255, 150, 60).
      const [green, blue] = [150 + 105 * (1 - q), 60 + 160 * (1 - q) ** 2].map(Math.round)
      pen.strokeStyle = `rgba(255,${green},${blue},${0.95 * (1 - q ** 2)})`
      pen.lineWidth = (1.2 + 2.6 * u4) * scale * (0.5 + 0.5 * Math.exp(-2.2 * a))
      pen.beginPath()
      // The streak runs from where the spark was 0.035 s ago to where it is now, so it shortens as
      // the spark slows. The lower limit of 0 keeps a newborn streak from starting behind its
      // source.
      pen.moveTo(...at(Math.max(0, a - 0.035)))
      pen.lineTo(...at(a))
      pen.stroke()
    }
    // The round glow at the source belongs to the first 0.12 s only.
    if (a >= 0.12) return
    disc(pen, x, y, 120 * scale, [
      [0, `rgba(255,250,225,${0.9 * (1 - a / 0.12)})`],
      [1, "rgba(255,170,60,0)"],
    ])
  }
  const draw = (pen: CanvasRenderingContext2D) => {
    // Overlapping sparks add up their light and so grow brighter where they cross.
    pen.globalCompositeOperation = "lighter"
    pen.lineCap = "round"
    for (const [j, beat] of beats.entries()) if (t >= beat && t - beat <= life) burst(pen, t - beat, j)
  }
  return <Sheet draw={draw} />
}

type SteamProps = {
  t: number
  x: number
  y: number
  /**
   * Puffs per second.
   */
  rate?: number
  life?: number
  size?: number
  seed?: number
  /**
   * Pixels a puff is carried sideways over its whole life; a negative value carries it to the
   * left.
   */
  drift?: number
  opacity?: number
  startAt?: number
}

export function Steam(props: SteamProps) {
  const { t, x, y, rate = 3, life = 2.2, size = 1, seed = 2, drift = 60, opacity = 1, startAt = 0 } = props
  if (rate <= 0 || opacity <= 0 || t < startAt) return null
  const draw = (pen: CanvasRenderingContext2D) => {
    // Puff `i` is born at `startAt` + i / `rate`, so the live ones follow from `t` alone. At t = 5
    // with the defaults the loop runs from 8 to 15; puff 8 is 2.33 s old, past the life of 2.2,
    // and is dropped by the age check.
    const last = Math.floor((t - startAt) * rate)
    for (let i = Math.max(0, Math.floor((t - life - startAt) * rate)); i <= last; i++) {
      const a = t - startAt - i / rate
      if (a < 0 || a > life) continue
      // Seeded by the puff's own number, so it keeps its shape while others come and go.
      const random = seeded(seed * 977 + i)
      const [u1, u2, u3] = [random(), random(), random()]
      const q = a / life
      // Scatter at birth is at most 15 px either way. The drift and the sway both grow with age,
      // so the plume is narrow at its source and loosens as it rises.
      const px = x + (u1 - 0.5) * 30 + drift * q + Math.sin(2 * a + i) * 12 * q
      const py = y - (90 + 60 * u2) * a * size
      disc(pen, px, py, (30 + 120 * q) * size * (0.7 + 0.5 * u3), [
        [0, `rgba(240,232,214,${0.55 * (1 - q) * opacity})`],
        [1, "rgba(240,232,214,0)"],
      ])
    }
  }
  return <Sheet draw={draw} />
}

type DustProps = {
  t: number
  n?: number
  beams?: readonly number[]
  seed?: number
  opacity?: number
  /**
   * Multiplies the climb: 0 leaves the motes hovering and a negative value lets them sink.
   */
  rise?: number
  color?: string
}

/**
 * The remainder in JavaScript keeps the sign of the value, hence the second step: -10 in 1080
 * becomes 1070. Motes that leave on one side thus come back on the other.
 */
const wrap = (value: number, size: number) => ((value % size) + size) % size

/** Motes that shine in the columns of light. */
export function Dust({ t, n = 180, beams = [], seed = 5, opacity = 1, rise = 1, color = "255,226,170" }: DustProps) {
  if (opacity <= 0) return null
  const draw = (pen: CanvasRenderingContext2D) => {
    // All motes share one sequence that restarts at each frame. The number and order of the draws
    // below fix who gets what, so changing them rearranges the whole picture.
    const random = seeded(seed)
    for (let i = 0; i < n; i++) {
      const [x0, y0, s, phase] = [random() * W, random() * H, random(), random() * 6.283]
      const x = wrap(x0 + 40 * Math.sin(0.35 * t + phase) + t * (8 + 14 * s), W)
      const y = wrap(y0 - t * (10 + 16 * s) * rise + 18 * Math.cos(0.5 * t + phase), H)
      // The nearest beam decides, fading to 0.37 at 260 px from its middle. The floor of 0.25
      // keeps motes faintly visible in the dark and is also the result when there are no beams.
      const light = Math.max(0.25, ...beams.map(beam => Math.exp(-(((x - beam) / 260) ** 2))))
      // `color` is a bare "r,g,b" triple because it is put inside `rgba()`; a hex colour would not
      // work here.
      pen.fillStyle = `rgba(${color},${(0.12 + 0.55 * light) * (0.4 + 0.6 * s)})`
      pen.beginPath()
      pen.arc(x, y, 0.8 + 2.2 * s, 0, 2 * Math.PI)
      pen.fill()
    }
  }
  return <Sheet draw={draw} opacity={opacity} />
}

// ---- Light

export function Flash({ amount, color = "255,214,150" }: { amount: number; color?: string }) {
  // The screen blend can only brighten the picture, so a flash too weak to see can be left out
  // altogether.
  if (amount <= 0.001) return null
  return <div style={{ ...FULL, background: `rgb(${color})`, opacity: amount, mixBlendMode: "screen" }} />
}

/**
 * `cone` sets the strength of the downward beam, not its width, and 0 removes it. `angle` turns
 * the beam about the lamp, in degrees.
 */
type LampProps = { t: number; x: number; y: number; power?: number; cone?: number; seed?: number; angle?: number }

/** The light of an oil lamp. Lamps of one picture need different seeds, which name their gradients. */
export function Lamp({ t, x, y, power = 1, cone = 1, seed = 1, angle = 0 }: LampProps) {
  // The waves sum to a value between 0.72 and 1, so the light never exceeds `power`. It depends on
  // `t` and `seed` alone: frames repeat exactly, and lamps with different seeds don't flicker in
  // step.
  const flicker =
    0.86 + 0.1 * Math.sin(11 * t + 2 * seed) * Math.sin(6.3 * t + seed) + 0.04 * Math.sin(23 * t + 5 * seed)
  const a = power * flicker
  return (
    <Svg style={{ mixBlendMode: "screen" }}>
      <defs>
        <radialGradient id={`halo${seed}`}>
          <stop stopColor="#fff4d0" stopOpacity={0.95 * a} />
          <stop offset=".25" stopColor="#ffc46a" stopOpacity={0.45 * a} />
          <stop offset="1" stopColor="#ff9a30" stopOpacity={0} />
        </radialGradient>
        <linearGradient id={`cone${seed}`} x2="0" y2="1">
          <stop stopColor="#ffd28a" stopOpacity={0.38 * a * cone} />
          <stop offset="1" stopColor="#ffb050" stopOpacity={0} />
        </linearGradient>
      </defs>
      {cone > 0 && (
        <path
          d={`M${x - 26} ${y + 10}H${x + 26}L${x + 330} ${y + 820}H${x - 330}Z`}
          fill={`url(#cone${seed})`}
          transform={`rotate(${angle} ${x} ${y})`}
        />
      )}
      <circle cx={x} cy={y} r={260} fill={`url(#halo${seed})`} />
    </Svg>
  )
}

/** Rays of light from a point: how many, where the first one points, and how long they are. */
export function Rays({ x, y, turn, length }: { x: number; y: number; turn: number; length: number }) {
  // Four rays a quarter turn apart, with `turn` in radians. They set no stroke colour, so the
  // element around them must supply one or they stay invisible.
  return [0, 1, 2, 3].map(i => {
    const angle = turn + (i * Math.PI) / 2
    const end = { x2: x + Math.cos(angle) * length, y2: y + Math.sin(angle) * length }
    return <line key={i} x1={x} y1={y} {...end} strokeWidth={4} strokeLinecap="round" />
  })
}

// ---- The machine

const [STEEL, DARK, BRASS] = ["#9aa7ad", "#2a2622", "#c99a4a"]

type Spokes = { x: number; y: number; count: number; turn: number; r: number; color: string; width: number }
/**
 * Spreads `count` lines evenly over the full circle. `turn` is in radians and, with y pointing
 * down, a growing value turns them clockwise.
 */
export function Spokes({ x, y, count, turn, r, color, width }: Spokes) {
  return Array.from({ length: count }, (_, i) => {
    const angle = turn + (i * 2 * Math.PI) / count
    const end = { x2: x + Math.cos(angle) * r, y2: y + Math.sin(angle) * r }
    return <line key={i} x1={x} y1={y} {...end} stroke={color} strokeWidth={width} />
  })
}

/**
 * `spin` is in radians; the road wheels turn at half of it. `flip` mirrors the whole machine,
 * which also reverses the sense in which its wheels turn.
 */
type SteamDrillProps = {
  x: number
  y: number
  scale?: number
  stroke: number
  spin: number
  gauge?: number
  flip?: boolean
}

/** Drawn about the middle of its cylinder; `stroke` drives the piston and `spin` the flywheel. */
export function SteamDrill({ x, y, scale = 1, stroke, spin, gauge = 0.5, flip = false }: SteamDrillProps) {
  // The rod shows 120 units at stroke 0 and 190 at stroke 1; `stroke` is not clamped.
  const rod = 120 + 70 * stroke
  // 54 is the outer face of the cylinder's front cover. The chuck, the drill steel and its point
  // are all placed from `tip`, so they travel with the rod: the point lies at 474 for stroke 0 and
  // at 544 for stroke 1.
  const tip = 54 + rod
  // The needle sweeps from -2.4 to -0.2 radians as `gauge` goes from 0 to 1; the default 0.5 gives
  // -1.3, just right of upright.
  const needle = -2.4 + 2.2 * gauge
  // The crank pin circles 40 units from the flywheel's centre, and a bar is drawn from it to the
  // chuck. `stroke` and `spin` come in separately and the bar stretches to join them, so the
  // caller has to keep them in step: the pin is farthest right at spin 0, which suits stroke 1.
  const crank = { x: -60 + 40 * Math.cos(spin), y: -110 + 40 * Math.sin(spin) }
  return (
    <g transform={`translate(${x} ${y}) scale(${flip ? -scale : scale} ${scale})`} stroke={INK} strokeWidth={4}>
      <rect x={-330} y={70} width={520} height={34} fill={DARK} />
      {[-250, 110].map(wheel => (
        <g key={wheel}>
          <circle cx={wheel} cy={128} r={58} fill={DARK} />
          <circle cx={wheel} cy={128} r={44} fill="none" stroke={STEEL} strokeWidth={8} />
          <Spokes x={wheel} y={128} count={4} turn={spin / 2} r={44} color={STEEL} width={6} />
          <circle cx={wheel} cy={128} r={10} fill={BRASS} />
        </g>
      ))}
      <rect x={-330} y={-250} width={150} height={320} rx={16} fill="#5d6870" />
      {[-200, -130, -60, 10].map(seam => (
        <path key={seam} d={`M-330 ${seam}H-180`} strokeWidth={3} />
      ))}
      {Array.from({ length: 7 }, (_, i) => (
        <path key={i} d={`M${-320 + 7 * i} -238V58`} strokeWidth={2} opacity={0.6 - 0.07 * i} />
      ))}
      <path d="M-186 -238V58" stroke={OCHRE} strokeWidth={5} />
      <rect x={-290} y={-360} width={70} height={115} fill={DARK} />
      <rect x={-300} y={-372} width={90} height={20} fill={DARK} />
      <circle cx={-255} cy={-160} r={34} fill={PAPER} />
      <path
        d={`M-255 -160l${26 * Math.cos(needle)} ${26 * Math.sin(needle)}`}
        stroke={RUST}
        strokeWidth={6}
        strokeLinecap="round"
      />
      <path d="M-180 -120H-120V-40" fill="none" strokeWidth={20} />
      <path d="M-180 -120H-120V-40" fill="none" stroke={BRASS} strokeWidth={14} />
      <rect x={-150} y={-40} width={200} height={84} rx={10} fill="#77838a" />
      <rect x={-150} y={-52} width={24} height={108} fill={DARK} />
      <rect x={30} y={-52} width={24} height={108} fill={DARK} />
      {[14, 24, 34].map(line => (
        <path key={line} d={`M-120 ${line}H26`} strokeWidth={2} opacity={0.6} />
      ))}
      <path d="M-120 -34H26" stroke={OCHRE} strokeWidth={5} />
      <rect x={54} y={-9} width={rod} height={18} fill={STEEL} />
      <rect x={tip - 10} y={-30} width={40} height={60} fill={DARK} />
      <rect x={tip + 30} y={-7} width={230} height={14} fill={STEEL} />
      <path d={`M${tip + 260} -12L${tip + 300} 0L${tip + 260} 12Z`} fill={STEEL} />
      <circle cx={-60} cy={-110} r={62} fill="none" strokeWidth={16} />
      <circle cx={-60} cy={-110} r={62} fill="none" stroke={BRASS} strokeWidth={8} />
      <Spokes x={-60} y={-110} count={6} turn={spin} r={60} color={INK} width={6} />
      <circle cx={-60} cy={-110} r={12} fill={BRASS} />
      <path d={`M${crank.x} ${crank.y}L${tip + 10} 0`} stroke={DARK} strokeWidth={10} strokeLinecap="round" />
    </g>
  )
}
