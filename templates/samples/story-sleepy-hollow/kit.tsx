// The kit of "The Legend of Sleepy Hollow". `npm run kit` copies it into every scene; edit it here.
import {
  assets,
  clamp,
  easeInOut,
  Media,
  noise2d,
  type SceneAsset,
  type SceneInput,
  type SceneMeta,
  seeded,
  useCanvas,
  useScene,
} from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The scene that takes a copy of the kit supplies this itself. defaultOf looks up the defaults of
 * its params here, so a key without an entry has no default.
 */
declare const meta: SceneMeta
declare const MEDIA: Record<string, string>
/**
 * Silhouettes by name. Sil divides the wanted height by 1000, so a path is drawn 1000 units high
 * with its foot at y = 1000; w serves to find its middle.
 */
declare const SIL: Record<string, { w: number; h: number; d: string }>

// ---- Time, params and easing

export const W = 1920
export const H = 1080
export const FULL: CSSProperties = { position: "absolute", inset: 0 }

/** The narration's times. Every lookup has a second to fall back on, so a rewritten narration loses no picture. */
export function cues(props: SceneInput) {
  // useScene is a hook, so cues belongs at the top of a component, outside conditions and loops.
  const s = useScene(props)
  const dur = s.seconds
  // An empty phrase is not looked up at all. The ?? keeps a cue at second 0, which || would
  // replace by the fallback.
  const at = (phrase: string, fallback = 0) => (phrase ? (s.cue(phrase) ?? fallback) : fallback)
  const start = (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback
  return {
    s,
    t: s.t,
    dur,
    at,
    start,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    // The index lies beyond the end of any real narration, so this counts on sentence() to answer
    // with the last one; where it gives nothing, the fallback stands in.
    endAll: (fallback = dur) => s.sentence(Number.MAX_SAFE_INTEGER)?.end ?? fallback,
    /** When the words of a param are said; else the start of a sentence; else a second. */
    beat: (key: string, sentence: number, second: number) => at(txt(props, key), start(sentence, second)),
  }
}

/**
 * An unknown key, or an entry that is no object, gives undefined; txt turns that into an empty
 * text and list into an empty array.
 */
function defaultOf(key: string): unknown {
  const spec = meta.params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/** An empty text is a choice and stays; anything that is no text gives the default. */
export function txt(props: SceneInput, key: string): string {
  const value = props.params[key]
  // The test is by type, not by truth: a number such as 5 gives the default, while "" passes. The
  // result is a string in either case.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/** An empty list counts as not set. */
export function list(props: SceneInput, key: string): readonly unknown[] {
  const value = props.params[key]
  // The array itself is handed back, not a copy, and its entries are unchecked, so the caller has
  // to convert them before use.
  if (Array.isArray(value) && value.length) return value
  const preset = defaultOf(key)
  return Array.isArray(preset) ? preset : []
}

/** The picture that was put into a slot, else the one that the module carries. */
export function slot(props: SceneInput, name: string): SceneAsset | undefined {
  // A slot that is filled in neither place gives undefined, which Plate accepts and draws as
  // nothing.
  return assets(props)[name] ?? (MEDIA[name] ? { src: MEDIA[name], kind: "image" } : undefined)
}

/**
 * Smoothstep: the slope is 0 at both ends, so a movement starts and stops softly. 0.25 gives
 * 0.0625 × 2.5 = 0.156, and 0.5 stays 0.5. The clamp comes first, since the cubic turns back
 * outside 0 to 1.
 */
export function sm(v: number): number {
  const p = clamp(v)
  return p * p * (3 - 2 * p)
}
/**
 * Starts fast and settles: halfway through it has already reached 1 - 0.5³ = 0.875.
 */
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * p is not clamped here, so a value outside 0 to 1 runs past a or b; callers clamp or ease it
 * first.
 */
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** Rises from 0 to 1 within `d` seconds from second `a`. */
export const ramp = (t: number, a: number, d: number) => clamp((t - a) / d)
/** Rises over `f` seconds from second `a`, and falls as long from second `b`. */
export const win = (t: number, a: number, b: number, f = 0.25) => sm((t - a) / f) * (1 - sm((t - b) / f))
/** Outside its own time a scene stays whole, so that it never darkens in a transition. */
export const fadeEdges = (t: number, dur: number, inS = 0.2, outS = 0.18) =>
  Math.min(t < 0 ? 1 : sm(t / inS), t > dur ? 1 : sm((dur - t) / outS))
/** The remainder, also of a negative value from 0 up to `span`. */
export const wrap = (value: number, span: number) => ((value % span) + span) % span

// ---- Palette and lettering

export const INK = "#07090d"
export const PAPER = "#efe6d2"
export const AMBER = "#e8862a"
export const EMBER = "#ffb45a"
export const MOON = "#ebe8d8"
/**
 * The browser takes for each character the first family that has it, so Latin letters come from
 * the front of the list and Chinese ones fall through to a later family.
 */
export const SERIF =
  'Baskerville, "Big Caslon", "Hoefler Text", Georgia, "Times New Roman", "Songti SC", "STSong", serif, "Noto Serif CJK SC"'

/** The size at which a line fits its room; `em` is how wide a letter is. */
export function fitted(text: string, size: number, room: number, em = 0.8): number {
  // CJK characters and fullwidth forms fill about a whole em, whatever em was given for the narrow
  // letters.
  const isWide = (char: string) => /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/.test(char)
  // Spreading the text splits it by code points, so a character made of a surrogate pair is
  // counted once.
  const ems = [...text].reduce((sum, char) => sum + (isWide(char) ? 1.1 : em), 0)
  // Shrinks but does not enlarge. In a room of 1600, 40 narrow letters make 32 ems and give 50 px.
  // An empty text divides by 0, and Infinity loses to size.
  return Math.min(size, room / ems)
}

// ---- The stage

type RootProps = { of: SceneInput; background?: string; opacity?: number; transform?: string; children: ReactNode }

/** The root of a scene. All inside it is laid out in W × H pixels; a film of another size shows that frame whole. */
export function Root({ of: { width, height }, background = INK, opacity = 1, transform, children }: RootProps) {
  // The smaller ratio wins, so neither side is cut. A film of 1080 × 1920 gives min(0.5625, 1.78)
  // = 0.5625, with bars above and below.
  const scale = Math.min(width / W, height / H)
  // Scaling works around the centre of the box, so the shift has to carry centre to centre: for
  // 1080 × 1920 it is -420 and 420, which takes (960, 540) to (540, 960). At the native size no
  // transform is set at all.
  const fit =
    width === W && height === H ? undefined : `translate(${(width - W) / 2}px, ${(height - H) / 2}px) scale(${scale})`
  // The outer box fills the film and colours the bars around the frame; the inner one cuts off
  // whatever is drawn beyond W × H.
  return (
    <div style={{ ...FULL, overflow: "hidden", background, opacity }}>
      <div style={{ position: "absolute", width: W, height: H, overflow: "hidden", transform: fit }}>
        {transform ? <Layer transform={transform}>{children}</Layer> : children}
      </div>
    </div>
  )
}

/** Whatever moves or fades as one. */
export function Layer({ children, ...style }: { children?: ReactNode } & CSSProperties) {
  // Every prop except the children is a CSS property, and it is spread after FULL, so a caller may
  // also override position or inset.
  return <div style={{ ...FULL, ...style }}>{children}</div>
}

/**
 * The viewBox equals the frame, so SVG units and the CSS pixels inside Root are the same. Shapes
 * may reach past the edges; Root cuts them.
 */
export function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={{ ...FULL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/**
 * Clear up to 42% of the way out, then darker towards the corners. It covers what was painted
 * earlier, so it goes last in a scene.
 */
export function Finish({ vignette = 0.6 }: { vignette?: number }) {
  const rim = `radial-gradient(ellipse at 50% 50%, rgba(0,0,0,0) 42%, rgba(0,0,0,${vignette}) 100%)`
  return <div style={{ ...FULL, background: rim, pointerEvents: "none" }} />
}

/** A canvas over the whole frame, drawn anew each time. */
export function Sheet({ draw, opacity }: { draw: (pen: CanvasRenderingContext2D) => void; opacity?: number }) {
  // draw is a new closure at each render and holds that frame's time. The drawers here restart
  // their random series inside it, so a frame looks the same whichever frames were rendered
  // before.
  const canvas = useCanvas(0, draw)
  const style = { ...FULL, width: "100%", height: "100%", pointerEvents: "none", opacity } as const
  return <canvas ref={canvas} width={W} height={H} style={style} />
}

// ---- The camera over a plate

export type Shot = readonly [scale: number, x: number, y: number]
/**
 * s scales about the centre of the frame; x and y are pixels, added after the scaling and so not
 * scaled themselves.
 */
type Framing = { s: number; x: number; y: number }
/** `pt` tells where a point of the plate, given in fractions of it, stands on the screen. */
export type Camera = Framing & { pt: (fx: number, fy: number) => readonly [x: number, y: number] }

export const framed = ({ s, x, y }: Framing): Camera => ({
  s,
  x,
  y,
  // Must agree with the box in Plate, or marks slide off the picture. With s = 1.2, x = 30 and y =
  // 0, pt(0.75, 0.5) gives 480 × 1.2 + 960 + 30 = 1566 and 540.
  pt: (fx, fy) => [(fx * W - W / 2) * s + W / 2 + x, (fy * H - H / 2) * s + H / 2 + y],
})

/**
 * Moves from one shot to the other while p runs from 0 to 1. p is clamped before the easing, so
 * the camera rests on a shot outside that time.
 */
export function camera(p: number, from: Shot, to: Shot, ease: (v: number) => number = easeInOut): Camera {
  const k = ease(clamp(p))
  // Both shots hold scale, x and y in the same order, which lets one index pair their values.
  const [s, x, y] = from.map((value, i) => mix(value, to[i], k))
  return framed({ s, x, y })
}

/**
 * Gives a at w = 0 and b at w = 1. pt is built anew from the blended values, so it fits the
 * blended picture.
 */
export const blendCam = (a: Framing, b: Framing, w: number): Camera =>
  framed({ s: mix(a.s, b.s, w), x: mix(a.x, b.x, w), y: mix(a.y, b.y, w) })

type PlateProps = { asset: SceneAsset | undefined; frame: number; cam: Framing; opacity?: number }

/** Sized by layout: under a scaling transform a picture's pixels depend on what was drawn before. */
export function Plate({ asset, frame, cam: { s, x, y }, opacity = 1 }: PlateProps) {
  if (!asset) return null
  // The same mapping as pt in framed, as a box: s = 1.2 makes it 2304 wide with left = -192 + x.
  // The frame stays covered while x keeps within ±192, which is (s - 1) × W / 2.
  const box = { width: W * s, height: H * s, left: (W - W * s) / 2 + x, top: (H - H * s) / 2 + y }
  return (
    <div style={{ position: "absolute", ...box, opacity }}>
      <Media asset={asset} frame={frame} fit="cover" />
    </div>
  )
}

/**
 * Gives a CSS transform for a jolt that starts at second at and dies away within len seconds.
 * Outside that time it is a shift of 0 px, so it can be passed on unconditionally.
 */
export function shake(t: number, at: number, power = 18, len = 0.5): string {
  const d = t - at
  // The strength falls in a straight line from power to 0. At d = 0 the sine is 0 and the cosine
  // 1, so the jolt begins with a vertical jump of 18 × 0.7 = 12.6 px.
  const k = d >= 0 && d <= len ? (1 - d / len) * power : 0
  return `translate(${Math.sin(90 * d) * k}px, ${Math.cos(70 * d) * k * 0.7}px)`
}

// ---- Light, leaves and motes

export const flicker = (t: number, seed = 0) =>
  0.93 + 0.09 * noise2d(97 + seed)(5.5 * t, seed) + 0.05 * Math.sin(19 * t + 3 * seed) * Math.sin(7.3 * t + seed)

type GlowProps = { x: number; y: number; r: number; t: number; seed?: number; color?: string; strength?: number }

/**
 * color is a bare "r,g,b" text because it is put into rgba() with several alphas. The x and y are
 * the centre of the light.
 */
export function Glow({ x, y, r, t, seed = 0, color = "255,170,80", strength = 0.55 }: GlowProps) {
  // Depends on nothing but time and seed, so two lights with the same seed flicker in step; give
  // neighbours different seeds.
  const f = flicker(t, seed)
  const rr = r * (0.94 + 0.1 * f)
  // The light has faded out at 70% of the radius, so the edge of the disc does not show. Size and
  // alpha follow the same flicker and breathe together.
  const light = `rgba(${color},${strength * f}) 0%, rgba(${color},${strength * f * 0.35}) 30%, rgba(${color},0) 70%`
  const disc = { left: x - rr, top: y - rr, width: 2 * rr, height: 2 * rr }
  const background = `radial-gradient(circle closest-side, ${light})`
  return <div style={{ position: "absolute", ...disc, background, mixBlendMode: "screen", pointerEvents: "none" }} />
}

/**
 * Leaves picks from these with floor(random × 5), so a change in their number needs a change there
 * too.
 */
const LEAF_COLORS = ["#a8471c", "#c9741f", "#7a2f17", "#d79a2c", "#5e3a1c"]

type LeavesProps = {
  frame: number
  amount?: number
  wind?: number
  seed?: number
  n?: number
  opacity?: number
  size?: number
  fall?: number
}

/**
 * Position, turn and size of each leaf are computed from the frame number and the seed; nothing is
 * carried over from one frame to the next.
 */
export function Leaves(props: LeavesProps) {
  const { frame, amount = 1, wind = 1, seed = 3, n = 60, opacity = 1, size = 1, fall = 1 } = props
  // Frames are counted as 30 to the second: frame 45 is 1.5 s.
  const t = frame / 30
  const draw = (pen: CanvasRenderingContext2D) => {
    const random = seeded(seed)
    for (let i = 0; i < n; i++) {
      const [x, y, s, phase] = [random() * (W + 400), random() * H, random(), random() * 6.28]
      const [spin, color] = [(random() - 0.5) * 6, LEAF_COLORS[Math.floor(random() * 5)]]
      // The skip comes after all six random numbers of the leaf are drawn. Thus another amount
      // adds or removes leaves at the end of the series and leaves the others where they are.
      if (i / n > amount) continue
      const length = (10 + 16 * s) * size
      pen.save()
      // The path is wider than the frame by 200 px on each side and 60 px above and below, so a
      // leaf jumps back to the start out of sight.
      pen.translate(
        wrap(x + wind * (180 + 260 * s) * t + 50 * Math.sin(1.7 * t + phase), W + 400) - 200,
        wrap(y + fall * (50 + 70 * s) * t + 34 * Math.sin(2.3 * t + phase), H + 120) - 60,
      )
      pen.rotate(phase + spin * t)
      // Squeezing the height makes the leaf seem to turn over. The floor of 0.25 keeps it from
      // vanishing when seen edge-on.
      pen.scale(1, 0.25 + 0.75 * Math.abs(Math.cos(3.1 * t + phase)))
      pen.globalAlpha = 0.55 + 0.45 * s
      pen.fillStyle = color
      pen.beginPath()
      // Two curves from tip to tip. A quadratic curve reaches half the height of its control
      // point, so the leaf is 0.55 of length thick on each side.
      pen.moveTo(-length, 0)
      pen.quadraticCurveTo(0, -1.1 * length, length, 0)
      pen.quadraticCurveTo(0, 1.1 * length, -length, 0)
      pen.fill()
      pen.restore()
    }
  }
  return <Sheet draw={draw} opacity={opacity} />
}

type MotesProps = {
  frame: number
  kind?: string
  amount?: number
  seed?: number
  opacity?: number
  x0?: number
  x1?: number
  y0?: number
  y1?: number
  n?: number
}

/** Embers and wisps that rise, or snow that falls, within a box. */
export function Motes(props: MotesProps) {
  const { frame, kind = "ember", amount = 1, seed = 5, opacity = 1, x0 = 0, x1 = W, y0 = 0, y1 = H, n = 140 } = props
  const t = frame / 30
  // Any kind other than "wisp" and "snow" is drawn as embers.
  const [isWisp, isSnow] = [kind === "wisp", kind === "snow"]
  const draw = (pen: CanvasRenderingContext2D) => {
    // The length of the kind shifts the seed: with seed 5 embers use 10, while wisps and snow,
    // both of four letters, use 9.
    const random = seeded(seed + kind.length)
    for (let i = 0; i < n; i++) {
      const [fx, fy, s, phase] = [random(), random(), random(), random() * 6.28]
      if (i / n > amount) continue
      // Pixels per second, where negative rises: wisps 12 to 26, embers 50 to 120; snow falls at
      // 60 to 140. The same s sets speed and size, so larger ones are faster.
      const speed = isWisp ? -(12 + 14 * s) : isSnow ? 60 + 80 * s : -(50 + 70 * s)
      const sway = isWisp ? 60 * Math.sin(0.7 * t + phase) : 24 * Math.sin(1.4 * t + phase)
      // Leaving one side of the box means entering at the other. The box needs a width and a
      // height above 0, as a remainder by 0 is NaN.
      const x = x0 + wrap(fx * (x1 - x0) + sway + (isSnow ? 30 * t : 0), x1 - x0)
      const y = y0 + wrap(fy * (y1 - y0) + speed * t, y1 - y0)
      const size = isWisp ? 2 + 3 * s : isSnow ? 1.6 + 3.2 * s : 1.2 + 2.2 * s
      if (isWisp) {
        const light = pen.createRadialGradient(x, y, 0, x, y, 6 * size)
        light.addColorStop(0, `rgba(190,255,220,${0.75 * (0.5 + 0.5 * Math.sin(2.2 * t + 3 * phase))})`)
        light.addColorStop(1, "rgba(120,220,200,0)")
        pen.fillStyle = light
      } else if (isSnow) {
        pen.fillStyle = `rgba(240,246,255,${0.5 + 0.45 * s})`
      } else {
        // The squared sine is not negative, so an ember glimmers between alpha 0.45 and 0.95 and
        // does not go out.
        pen.fillStyle = `rgba(255,${Math.round(130 + 90 * s)},60,${0.45 + 0.5 * Math.sin(6 * t + phase) ** 2})`
      }
      pen.beginPath()
      pen.arc(x, y, isWisp ? 6 * size : size, 0, 2 * Math.PI)
      pen.fill()
    }
  }
  return <Sheet draw={draw} opacity={opacity} />
}

/** A four-pointed glint, which grows and goes while `p` runs from 0 to 1. */
export function Sparkle({ x, y, size, p }: { x: number; y: number; size: number; p: number }) {
  if (p <= 0 || p >= 1) return null
  // Half a sine wave: size and opacity are 0 at both ends and full at p = 0.5.
  const k = Math.sin(Math.PI * p)
  const r = size * k
  // The control points lie close to the centre, which draws the sides inwards and leaves four thin
  // points.
  const c = 0.12 * r
  const star = `M0 ${-r}Q${c} ${-c} ${r} 0Q${c} ${c} 0 ${r}Q${-c} ${c} ${-r} 0Q${-c} ${-c} 0 ${-r}Z`
  return (
    <g transform={`translate(${x.toFixed(1)} ${y.toFixed(1)}) rotate(${90 * p})`} opacity={k}>
      <circle r={1.6 * r} fill="#ffd27a" opacity={0.25} />
      <path d={star} fill="#fff4cf" />
    </g>
  )
}

// ---- Cards and callouts

type CardProps = {
  x: number
  y: number
  title: string
  sub?: string
  p: number
  align?: "left" | "right" | "center"
  size?: number
  color?: string
  accent?: string
}

/**
 * One progress p drives the whole entrance: the rule grows and the title rises with k, and the
 * line below follows later.
 */
export function Card(props: CardProps) {
  const { x, y, title, sub = "", p, align = "left", color = PAPER, accent = AMBER } = props
  if (p <= 0 || !title) return null
  const k = out3(p)
  const size = fitted(title, props.size ?? 64, 1600)
  // x is the left edge, the right edge or the middle, as align says. A centred card gets a box of
  // 1600 px, the same room that the title is fitted to.
  const place = { left: { left: x }, right: { right: W - x }, center: { left: x - 800, width: 1600 } }[align]
  const rule = { left: "0 auto 14px 0", right: "0 0 14px auto", center: "0 auto 14px" }[align]
  const type = { color, fontFamily: SERIF, textShadow: "0 3px 16px rgba(0,0,0,.9)" }
  const line = { fontSize: size, letterSpacing: 0.08 * size, lineHeight: 1.05, textTransform: "uppercase" } as const
  // The card is fully opaque at p = 0.625. The sub line starts at p = 0.3 and is complete at 0.8.
  return (
    <div
      style={{
        position: "absolute",
        top: y,
        ...place,
        textAlign: align,
        whiteSpace: "nowrap",
        ...type,
        opacity: sm(1.6 * p),
      }}
    >
      <div style={{ width: 260 * k, height: 2, background: accent, margin: rule }} />
      <div style={{ ...line, position: "relative", top: 18 * (1 - k) }}>{title}</div>
      {sub && (
        <div
          style={{
            fontSize: 0.42 * size,
            fontStyle: "italic",
            letterSpacing: 3,
            marginTop: 10,
            opacity: 0.85 * sm((p - 0.3) / 0.5),
          }}
        >
          {sub}
        </div>
      )}
    </div>
  )
}

type CalloutProps = {
  from: readonly [number, number]
  to: readonly [number, number]
  label: string
  p: number
  color?: string
  size?: number
}

/** A line from a detail of the painting to its label. */
export function Callout({ from: [x, y], to: [toX, toY], label, p, color = PAPER, size = 30 }: CalloutProps) {
  if (p <= 0) return null
  // The line arrives at p = 1 / 1.4, about 0.71; the label fades in from 0.45 to 0.85, so it shows
  // up while the line is slowing down at its end.
  const k = out3(clamp(1.4 * p))
  // The label goes on the far side of the line's end. When the line runs to the left, the text is
  // anchored by its right edge and grows away from the line.
  const place = toX < x ? { right: W - toX + 12 } : { left: toX + 12 }
  const type = { color, fontFamily: SERIF, fontSize: size, letterSpacing: 4, textTransform: "uppercase" } as const
  return (
    <>
      <Svg>
        <line x1={x} y1={y} x2={mix(x, toX, k)} y2={mix(y, toY, k)} stroke={color} strokeWidth={2} opacity={0.85} />
        <circle cx={x} cy={y} r={6} fill="none" stroke={color} strokeWidth={2} opacity={0.9 * sm(4 * p)} />
      </Svg>
      <div
        style={{
          position: "absolute",
          top: toY - 0.7 * size,
          ...place,
          ...type,
          whiteSpace: "nowrap",
          textShadow: "0 2px 12px rgba(0,0,0,.95)",
          opacity: sm((p - 0.45) / 0.4),
        }}
      >
        {label}
      </div>
    </>
  )
}

// ---- The night: moon, clouds, fog and lightning

type MoonProps = { x: number; y: number; r?: number; opacity?: number; glow?: number; tint?: string; id?: string }

/** Every instance of these in one picture needs an `id` of its own, as their gradients are named after it. */
export function Moon({ x, y, r = 70, opacity = 1, glow = 1, tint = MOON, id = "moon" }: MoonProps) {
  // Offsets and radius as fractions of the moon's radius. The first number also serves as the key,
  // so no two may share it.
  const seas = [
    [-0.3, -0.2, 0.28],
    [0.25, 0.1, 0.22],
    [-0.05, 0.35, 0.18],
    [0.3, -0.32, 0.12],
  ]
  return (
    <g opacity={opacity}>
      <radialGradient id={`${id}-halo`}>
        <stop offset="0" stopColor={tint} stopOpacity={0.55 * glow} />
        <stop offset=".25" stopColor={tint} stopOpacity={0.18 * glow} />
        <stop offset="1" stopColor={tint} stopOpacity={0} />
      </radialGradient>
      <radialGradient id={`${id}-disc`} cx=".42" cy=".4">
        <stop offset="0" stopColor="#fff" />
        <stop offset=".7" stopColor={tint} />
        <stop offset="1" stopColor={tint} stopOpacity={0.9} />
      </radialGradient>
      <circle cx={x} cy={y} r={7 * r} fill={`url(#${id}-halo)`} />
      <circle cx={x} cy={y} r={r} fill={`url(#${id}-disc)`} />
      {seas.map(([dx, dy, size]) => (
        <circle key={dx} cx={x + dx * r} cy={y + dy * r} r={size * r} fill="#8d8a7c" opacity={0.16} />
      ))}
    </g>
  )
}

type CloudsProps = {
  t: number
  seed?: number
  count?: number
  y?: number
  h?: number
  speed?: number
  color?: string
  opacity?: number
  light?: number
  id?: string
}

/**
 * For each puff: offset as fractions of the cloud's width and height, then factors for its own
 * width and height. The first number is the key and must differ.
 */
const PUFFS = [
  [0, 0, 1, 1],
  [-0.32, 0.25, 0.6, 0.8],
  [0.3, 0.18, 0.55, 0.9],
  [0.05, -0.3, 0.5, 0.7],
]

/**
 * Gives SVG elements without an svg of its own, so it has to stand inside Svg. The light is a pale
 * ellipse near the top of each cloud.
 */
export function Clouds(props: CloudsProps) {
  const { t, seed = 1, count = 8, y = 40, h = 360, speed = 14, color = "24,30,44" } = props
  const { opacity = 0.85, light = 0, id = "cl" } = props
  const random = seeded(seed)
  const clouds = Array.from({ length: count }, () => {
    const [x, cy, w, hh] = [random() * 1.6 * W, y + random() * h, 360 + 700 * random(), 36 + 70 * random()]
    const [v, alpha] = [speed * (0.6 + 0.8 * random()), 0.45 + 0.5 * random()]
    // A centre runs from -576 to 2496 and then starts again on the left. With x = 3000 and 100 px
    // of drift, wrap gives 28 and cx = -548.
    return { cx: wrap(x + v * t, 1.6 * W) - 0.3 * W, cy, w, hh, alpha }
  })
  return (
    <g opacity={opacity}>
      <radialGradient id={`${id}-g`}>
        <stop offset="0" stopColor={`rgb(${color})`} />
        <stop offset=".6" stopColor={`rgb(${color})`} stopOpacity={0.55} />
        <stop offset="1" stopColor={`rgb(${color})`} stopOpacity={0} />
      </radialGradient>
      <radialGradient id={`${id}-l`}>
        <stop offset="0" stopColor="#b9c6d8" stopOpacity={0.5} />
        <stop offset="1" stopColor="#b9c6d8" stopOpacity={0} />
      </radialGradient>
      {clouds.map(({ cx, cy, w, hh, alpha }) => (
        <g key={cy} opacity={alpha}>
          {PUFFS.map(([dx, dy, sw, sh]) => (
            <ellipse
              key={dx}
              cx={cx + dx * w}
              cy={cy + dy * hh}
              rx={0.5 * w * sw}
              ry={hh * sh}
              fill={`url(#${id}-g)`}
            />
          ))}
          {light > 0 && (
            <ellipse cx={cx} cy={cy - 0.45 * hh} rx={0.42 * w} ry={0.35 * hh} fill={`url(#${id}-l)`} opacity={light} />
          )}
        </g>
      ))}
    </g>
  )
}

type FogProps = {
  t: number
  amount?: number
  y0?: number
  y1?: number
  layers?: number
  speed?: number
  tint?: string
  seed?: number
  id?: string
}

/** Fog that flows in a band of the frame, and thins out below it; its nearer layers are faster. */
export function Fog(props: FogProps) {
  const {
    t,
    amount = 1,
    y0 = 620,
    y1 = 1080,
    layers = 3,
    speed = 30,
    tint = "200,210,222",
    seed = 2,
    id = "fog",
  } = props
  if (amount <= 0) return null
  const random = seeded(seed * 7 + 1)
  const color = `rgb(${tint})`
  // Seven banks for each layer, dealt out in turn by i % layers. Each bank draws its six random
  // numbers before depth is applied.
  const banks = Array.from({ length: layers * 7 }, (_, i) => {
    const [x, fy, w, h] = [random() * 1.8 * W, random(), 520 + 680 * random(), 90 + 120 * random()]
    const [phase, alpha] = [random() * 6.28, 0.25 + 0.4 * random()]
    // With three layers depth is 1/3, 2/3 or 1; at speed 30 that makes 25, 35 and 45 px per
    // second, and the deeper value also gives larger banks.
    const depth = ((i % layers) + 1) / layers
    return {
      alpha,
      cx: wrap(x + speed * (0.5 + depth) * t, 1.8 * W) - 0.4 * W,
      cy: y0 + fy * (y1 - y0) + 18 * Math.sin(0.4 * t + phase),
      rx: w * (0.7 + 0.5 * depth),
      ry: h * (0.7 + 0.5 * depth),
    }
  })
  // When the band ends above the lower edge, a mirrored strip of 160 px is added: for y1 = 900 it
  // runs from 900 to 1060, densest at 900, so the ground haze does not stop with a hard line.
  return (
    <Svg style={{ opacity: Math.min(1, amount), pointerEvents: "none" }}>
      <linearGradient id={`${id}-v`} x2="0" y2="1">
        <stop offset="0" stopColor={color} stopOpacity={0} />
        <stop offset="1" stopColor={color} stopOpacity={0.22} />
      </linearGradient>
      <radialGradient id={`${id}-b`}>
        <stop offset="0" stopColor={color} stopOpacity={0.6} />
        <stop offset=".55" stopColor={color} stopOpacity={0.22} />
        <stop offset="1" stopColor={color} stopOpacity={0} />
      </radialGradient>
      <rect y={y0} width={W} height={y1 - y0} fill={`url(#${id}-v)`} />
      {y1 < H && <rect y={-y1 - 160} width={W} height={160} transform="scale(1 -1)" fill={`url(#${id}-v)`} />}
      {banks.map(({ alpha, ...place }) => (
        <ellipse key={alpha} {...place} fill={`url(#${id}-b)`} opacity={alpha} />
      ))}
    </Svg>
  )
}

type FlashProps = { t: number; at: number; len?: number; peak?: number; color?: string }

export function Flash({ t, at, len = 0.35, peak = 1, color = "255,248,232" }: FlashProps) {
  const d = t - at
  if (d < 0 || d > len) return null
  // Falls with the square of the time left: halfway through len a quarter of peak remains.
  return <Layer background={`rgba(${color},${peak * (1 - d / len) ** 2})`} pointerEvents="none" />
}

/** A double flash, with a bolt that belongs to its second. */
export function Lightning({ t, at, x = 1200, strength = 1 }: { t: number; at: number; x?: number; strength?: number }) {
  const d = t - at
  if (d < 0 || d > 0.45) return null
  // Full for 0.08 s, a dip to 0.25, a second flash of 0.8, then a fall from 0.5 to 0 at d = 0.44.
  const level = (d < 0.08 ? 1 : d < 0.16 ? 0.25 : d < 0.24 ? 0.8 : 0.5 * Math.max(0, 1 - (d - 0.24) / 0.2)) * strength
  // The seed comes from the second of the strike, so the bolt keeps its shape through all frames
  // of a flash, while a strike at another hundredth of a second gets another one.
  const random = seeded(Math.round(100 * at))
  const bolt: string[] = []
  for (let [px, py] = [x, 0]; py < 620; ) {
    bolt.push(`${px},${py}`)
    px += (random() - 0.5) * 120
    py += 40 + 60 * random()
  }
  return (
    <>
      <Layer background={`rgba(215,228,255,${0.5 * level})`} mixBlendMode="screen" pointerEvents="none" />
      <Svg>
        <polyline points={bolt.join(" ")} fill="none" stroke="#f4f7ff" strokeWidth={4} opacity={level} />
      </Svg>
    </>
  )
}

// ---- The land: dead trees, ridges, riders and pumpkins

type Branches = { w: number; d: string }
/**
 * Shared by all rows of trees. An entry stays valid because the same seed and height lead to the
 * same tree; the lists are handed out as they are and must not be changed.
 */
const TREE_CACHE = /* @__PURE__ */ new Map<string, readonly Branches[]>()

/** One dead tree that grows up from (0, 0): for each depth of branches their width and their paths. */
export function treePaths(seed: number, height: number): readonly Branches[] {
  const key = `${seed}:${height}`
  const known = TREE_CACHE.get(key)
  if (known) return known
  const random = seeded(seed)
  const groups: string[][] = Array.from({ length: 7 }, () => [])
  const grow = (fromX: number, fromY: number, towards: number, length: number, depth: number) => {
    // The depth limit matches the seven groups, so groups[depth] exists. Twigs under 6 px are left
    // out, which ends the branching earlier on small trees.
    if (depth > 6 || length < 6) return
    let [x, y, angle] = [fromX, fromY, towards]
    let d = `M${Math.round(x)} ${Math.round(y)}`
    for (let step = 0; step < 3; step++) {
      angle += (random() - 0.5) * 0.5
      x += (Math.cos(angle) * length) / 3
      y += (Math.sin(angle) * length) / 3
      d += `L${Math.round(x)} ${Math.round(y)}`
    }
    groups[depth].push(d)
    // Below depth 1 the && skips random(), so no number is used up there. Changing this condition
    // reshuffles the rest of the tree.
    const children = depth < 2 && random() > 0.5 ? 3 : 2
    for (let k = 0; k < children; k++) {
      // Centres the fan: two children stand at -0.5 and 0.5, three at -1, 0 and 1, each times 0.45
      // to 0.95 radians.
      const spread = (k - (children - 1) / 2) * (0.45 + 0.5 * random())
      const jitter = (random() - 0.5) * 0.3
      grow(x, y, angle + spread + jitter, length * (0.64 + 0.16 * random()), depth + 1)
    }
  }
  grow(0, 0, -Math.PI / 2 + (random() - 0.5) * 0.2, 0.34 * height, 0)
  // One path for each depth, as all its branches share a stroke width: for height 520 it is 23.4,
  // then 14.5, then 9.0. Depths that were not reached are dropped.
  const tree = groups
    .map((paths, depth) => ({ w: height * 0.045 * 0.62 ** depth, d: paths.join("") }))
    .filter(({ d }) => d)
  TREE_CACHE.set(key, tree)
  return tree
}

type TreeRowProps = {
  t: number
  speed?: number
  y?: number
  seed?: number
  count?: number
  height?: number
  color?: string
  opacity?: number
  spread?: number
}

export function TreeRow(props: TreeRowProps) {
  const { t, speed = 60, y = 1000, seed = 11, count = 7, height = 520 } = props
  const { color = "#05070b", opacity = 1, spread = 1 } = props
  const random = seeded(seed)
  const span = 1.5 * W * spread
  const trees = Array.from({ length: count }, (_, i) => {
    // Every tree has a slot of span / count to itself and starts within the first 60% of it, so
    // trees do not bunch up by chance.
    const [x, h] = [((i + 0.6 * random()) * span) / count, height * (0.7 + 0.5 * random())]
    // Rounding the height and own gives the tree the same cache key in each frame.
    return { x: wrap(x - speed * t, span) - 0.2 * W, h: Math.round(h), own: Math.floor(1000 * random()) }
  })
  return (
    <g opacity={opacity} fill="none" stroke={color} strokeLinecap="round" strokeLinejoin="round">
      {trees.map(({ x, h, own }) => (
        <g key={`${own}:${h}`} transform={`translate(${x} ${y})`}>
          {treePaths(seed * 100 + own, h).map(({ w, d }) => (
            <path key={w} d={d} strokeWidth={w} />
          ))}
        </g>
      ))}
    </g>
  )
}

type RidgeProps = {
  y?: number
  amp?: number
  seed?: number
  color?: string
  rough?: number
  opacity?: number
  shift?: number
}

/** A hilly horizon, filled down to the lower edge. */
export function Ridge(props: RidgeProps) {
  const { y = 820, amp = 60, seed = 4, color = "#04060a", rough = 1, opacity = 1, shift = 0 } = props
  const noise = noise2d(seed)
  const points = [`-40,${H + 10}`]
  for (let x = -40; x <= W + 40; x += 24) {
    // Hills about 520 px long, with ripples of 140 px and 18% of the height on top. A growing
    // shift moves the land to the left.
    const hills = noise(((x + shift) / 520) * rough, 0) * amp
    points.push(`${x},${y + hills + noise(((x + shift) / 140) * rough, 3) * amp * 0.18}`)
  }
  return <polygon points={[...points, `${W + 40},${H + 10}`].join(" ")} fill={color} opacity={opacity} />
}

type SilProps = {
  name: string
  x: number
  y: number
  h: number
  flip?: boolean
  rot?: number
  fill?: string
  opacity?: number
}

/** A silhouette whose middle stands on (x, y). */
export function Sil({ name, x, y, h, flip = false, rot = 0, fill = "#040508", opacity = 1 }: SilProps) {
  // hasOwn keeps a name such as "constructor" from finding something inherited from Object.
  const shape = Object.hasOwn(SIL, name) ? SIL[name] : undefined
  if (!shape || opacity <= 0) return null
  const k = h / 1000
  // Read from right to left: the middle of the foot goes to the origin, then the shape is scaled
  // or mirrored, turned, and set on (x, y). So flipping and turning do not move the foot.
  const place = `translate(${x} ${y}) rotate(${rot}) scale(${flip ? -k : k} ${k}) translate(${-shape.w / 2} -1000)`
  return (
    <g opacity={opacity} transform={place}>
      <path d={shape.d} fill={fill} fillRule="evenodd" />
    </g>
  )
}

/** Makes a still silhouette ride: a bounce in pixels, and a rocking in degrees. */
export const gallop = (t: number, rate = 2.6, amp = 1) => ({
  dy: -Math.abs(Math.sin(Math.PI * rate * t)) * 14 * amp,
  rot: 3.2 * amp * Math.sin(2 * Math.PI * rate * t + 0.6),
})

type PumpkinProps = {
  x: number
  y: number
  r: number
  t: number
  rot?: number
  light?: number
  carved?: boolean
  opacity?: number
  id?: string
}

/**
 * Offset and half width for a radius of 1. The outer ribs come first and the middle one last, as
 * later ones are painted over earlier ones.
 */
const RIBS = [
  [-0.62, 0.42],
  [0.62, 0.42],
  [-0.33, 0.55],
  [0.33, 0.55],
  [0, 0.6],
]
/** For a radius of 1. */
const CARVED =
  "M-.5-.12L-.32-.42L-.14-.12ZM.14-.12L.32-.42L.5-.12ZM-.07.02L0-.12L.07.02ZM-.56.2Q0 .7 .56 .2L.42.3L.28.2L.14.34L0 .24L-.14.34L-.28.2L-.42.3Z"

export function Pumpkin(props: PumpkinProps) {
  const { x, y, r, t, rot = 0, light = 1, carved = true, opacity = 1, id = "pk" } = props
  // light scales the flicker, so at 0 the halo is gone and the carved face falls to its base
  // opacity of 0.55.
  const f = flicker(t, 5) * light
  return (
    <g transform={`translate(${x} ${y}) rotate(${rot})`} opacity={opacity}>
      <radialGradient id={`${id}-halo`}>
        <stop offset="0" stopColor="#ffb45a" stopOpacity={0.55 * f} />
        <stop offset="1" stopColor="#ff8a2a" stopOpacity={0} />
      </radialGradient>
      <radialGradient id={`${id}-skin`} cx=".4" cy=".35">
        <stop offset="0" stopColor="#ffb347" />
        <stop offset=".55" stopColor="#e2701c" />
        <stop offset="1" stopColor="#8a3409" />
      </radialGradient>
      <radialGradient id={`${id}-fire`}>
        <stop offset="0" stopColor="#fff3b0" />
        <stop offset=".6" stopColor="#ffc244" />
        <stop offset="1" stopColor="#ff7a18" />
      </radialGradient>
      {light > 0 && <circle r={3.2 * r} fill={`url(#${id}-halo)`} />}
      <path
        d={`M${-0.07 * r} ${-0.8 * r}Q${-0.04 * r} ${-1.02 * r} ${0.12 * r} ${-1.1 * r}L${0.2 * r} ${-1.02 * r}Q${0.08 * r} ${-0.96 * r} ${0.1 * r} ${-0.78 * r}Z`}
        fill="#4a5a22"
      />
      {RIBS.map(([dx, rx]) => (
        <ellipse
          key={dx}
          cx={dx * r}
          rx={rx * r}
          ry={0.86 * r}
          fill={`url(#${id}-skin)`}
          stroke="#6b2806"
          strokeWidth={0.025 * r}
        />
      ))}
      {carved && (
        <path d={CARVED} transform={`scale(${r})`} fill={`url(#${id}-fire)`} opacity={0.55 + 0.45 * clamp(f)} />
      )}
    </g>
  )
}
