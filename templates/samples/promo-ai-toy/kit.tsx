// What the shots share: the stage and its camera, the toy's lights and voice, bubbles, labels, the mark and the icons.
import {
  assets,
  clamp,
  easeInOut,
  type Fonts,
  Media,
  type SceneAsset,
  type SceneInput,
  type SceneMeta,
  seeded,
  useScene,
} from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Declared for the type checker alone: the surrounding module has to supply both values, or
 * reading them throws.
 */
declare const meta: SceneMeta
declare const MEDIA: Record<string, string>

/**
 * All coordinates in this kit are pixels of this stage; `Shot` scales it to the size of the film.
 */
export const W = 1920
export const H = 1080

export const CREAM = "#fbf3e4"
export const HONEY = "#f2c27b"
export const AMBER = "#ffc86e"
export const MIST = "#8db4d6"
export const CORAL = "#ef8a6d"
export const NIGHT = "#141a2e"
export const COCOA = "#5a3b2e"
export const LEAF = "#8fb87a"

/** One of the toy's eyes: its centre and radii on the plate. */
export type Eye = { x: number; y: number; rx: number; ry: number }

/**
 * Eases in and out with no speed at either end, and holds 0 and 1 outside the range.
 */
export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** Overshoots a little on its way from 0 to 1. */
export const pop = (v: number) => 1 + 2.2 * (clamp(v) - 1) ** 3 + 1.2 * (clamp(v) - 1) ** 2
/** 1 between a and b, with `f` seconds to come and to go. */
export const win = (t: number, a: number, b: number, f = 0.25) => sm((t - a) / f) * (1 - sm((t - b) / f))
/**
 * Both lengths divide, so they must be above 0. The smaller fade wins when the two overlap.
 */
export const fadeEdges = (t: number, dur: number, inS = 0.2, outS = 0.2) => Math.min(sm(t / inS), sm((dur - t) / outS))

export function defaultOf(key: string): unknown {
  const declared = meta.params?.[key]
  return typeof declared === "object" ? declared.default : undefined
}

export function txt(props: SceneInput, key: string): string {
  // An empty text is kept as a choice. Any other kind of value, a number included, gives the
  // default.
  const value = props.params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

export function list(props: SceneInput, key: string): unknown[] {
  const filled = (value: unknown) => Array.isArray(value) && value.length > 0
  // The first filled list wins, so an empty one counts as not set. The entries are passed on
  // unchecked.
  const found = [props.params[key], defaultOf(key)].find(filled)
  return (found as unknown[] | undefined) ?? []
}

export function num(props: SceneInput, key: string, fallback: number): number {
  // The declared default is not looked up here; the caller's `fallback` stands in. Null and an
  // empty text convert to 0 and count as given, while undefined and words give NaN.
  const value = Number(props.params[key])
  return Number.isFinite(value) ? value : fallback
}

/** The texts of one row of a list; nothing when the row is no record. */
export function row(value: unknown): Record<string, string> | undefined {
  // `typeof null` is "object" too, hence the second test. An array passes, with its indexes as
  // keys.
  if (typeof value !== "object" || value === null) return
  // Values become texts, so { a: 1, b: null } turns into { a: "1", b: "" } and no reader has to
  // handle a missing value.
  return Object.fromEntries(Object.entries(value).map(([key, text]) => [key, String(text ?? "")]))
}

/** A picture that the user binds to the scene replaces the painted one. */
export function slot(props: SceneInput, name: string): SceneAsset | undefined {
  // A bound asset comes first, then the built-in picture; without either the result is undefined
  // and `Plate` draws no picture.
  return assets(props)[name] ?? (MEDIA[name] ? { src: MEDIA[name], kind: "image" } : undefined)
}

/**
 * Removes all white space, so that a phrase is still found when the text breaks or spaces it
 * differently.
 */
const solid = (text: string) => text.replace(/\s/g, "")

/** Every beat hangs on the narration, with a second to fall back on when the words have been changed. */
export function cues(props: SceneInput) {
  const s = useScene(props)
  return {
    s,
    t: s.t,
    dur: s.seconds,
    // `??` replaces a missing cue only, so a phrase spoken at second 0 keeps its time.
    at: (phrase: string, fallback = 0) => s.cue(phrase) ?? fallback,
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    // Without that sentence the scene's own end is used, so something that waits for it still has
    // a time to end at.
    end: (i: number, fallback = s.seconds) => s.sentence(i)?.end ?? fallback,
    endAll: (fallback = s.seconds) => s.sentence(1e6)?.end ?? fallback,
    // Gives an index for `talk`, or -1. The empty phrase is ruled out first, as every text
    // includes it and the first sentence would match. `talk` finds no sentence at -1 and skips it.
    find: (phrase: string) =>
      phrase ? props.sentences.findIndex(({ text }) => solid(text).includes(solid(phrase))) : -1,
  }
}

/** How brightly the toy's eyes shine, 0 to 1, while it says the sentences `indexes`: they flash with every word. */
export function talk(props: SceneInput, indexes: readonly number[], t: number, idle = 0.35): number {
  let level = idle
  for (const i of indexes) {
    const said = props.sentences[i]
    // The window is wider than the fade below, which is over 0.25 seconds after the end, so
    // leaving it causes no jump in the light.
    if (!said || t < said.start - 0.05 || t > said.end + 0.35) continue
    // Rises within 0.15 seconds from just before the sentence, and begins to fall 0.1 seconds
    // after it.
    const body = win(t, said.start - 0.05, said.end + 0.1, 0.15)
    const u = t - said.start
    const flicker = 0.5 + 0.5 * Math.abs(Math.sin(11 * u) * Math.sin(4.3 * u + 0.7))
    // Without word times a flicker made of two sines takes the place of the flashes. The 0 keeps
    // `Math.max` from giving -Infinity when the list of words is empty.
    const pulse = said.words ? Math.max(0, ...said.words.map(({ start }) => flash(t - start))) : flicker
    // The largest value wins, so sentences that overlap do not add up, and `idle` stays the lower
    // limit.
    level = Math.max(level, 0.62 * body + 0.38 * pulse * body)
  }
  return clamp(level)
}

/**
 * 1 when the word starts, 0.37 after 0.16 seconds. At 0.6 seconds about 0.02 is left and is cut
 * off.
 */
const flash = (since: number) => (since >= 0 && since < 0.6 ? Math.exp(-since / 0.16) : 0)

/**
 * Estimated width in ems: characters up to U+00FF count 0.58, all others 1.02. `fitted` and the
 * width of a `Bubble` both rest on it, so a change here alters both.
 */
const letters = (text: string) => [...text].reduce((sum, char) => sum + (char <= "\u00ff" ? 0.58 : 1.02), 0)

/** The size at which a line fits into `room`, at most `size`. */
export const fitted = (text: string, size: number, room: number, spacing = 0) =>
  Math.min(size, Math.max(8, (room - [...text].length * spacing) / Math.max(1, letters(text))))

export const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: "100%", height: "100%" }

type ShotProps = { input: SceneInput; background: string; opacity: number; children: ReactNode }

/** The root of every shot. The stage keeps its size and is fitted into whatever frame the film has. */
export function Shot({ input, background, opacity, children }: ShotProps) {
  // A film of 1080 × 1920 gives 1080 / 1920 = 0.5625: the stage fills the width and is 607.5 px
  // high, with 656.25 px above and below.
  const fit = Math.min(input.width / W, input.height / H)
  const [left, top] = [(input.width - W * fit) / 2, (input.height - H * fit) / 2]
  // The box is placed at its unscaled size. Scaling about the top left corner, as below, keeps
  // `left` and `top` right.
  const stage: CSSProperties = { position: "absolute", left, top, width: W, height: H, overflow: "hidden" }
  return (
    <div style={{ ...FULL, overflow: "hidden", background, opacity }}>
      <div style={{ ...stage, transform: `scale(${fit})`, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

export function Svg({ children, style }: { children: ReactNode; style?: CSSProperties }) {
  // The view box matches the stage, so one unit is one stage pixel when the parent fills it.
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FULL, overflow: "visible", pointerEvents: "none", ...style }}>
      {children}
    </svg>
  )
}

/** Scale and shift of the camera. */
export type View = readonly [scale: number, x: number, y: number]
export type PlateProps = {
  asset?: SceneAsset
  frame: number
  p: number
  from?: View
  to?: View
  origin?: string
  opacity?: number
  children?: ReactNode
}

/** A painted picture under a slow camera. What lies on it as `children` moves with it. */
export function Plate({ asset, frame, p, from = [1.02, 0, 0], to = [1.1, -20, -10], ...rest }: PlateProps) {
  const { origin = "50% 50%", opacity = 1, children } = rest
  const k = easeInOut(clamp(p))
  // Scale, x and y are mixed pairwise, so both views must keep that order. A scale of 1.1 about
  // the middle overlaps the stage by 96 px at the sides and 54 px above and below; a larger shift
  // would bare the edge.
  const [scale, x, y] = from.map((value, i) => mix(value, to[i], k))
  return (
    <div style={{ ...FULL, overflow: "hidden", opacity }}>
      <div style={{ ...FULL, transform: `translate(${x}px, ${y}px) scale(${scale})`, transformOrigin: origin }}>
        {asset && <Media asset={asset} frame={frame} fit="cover" style={{ width: "100%", height: "100%" }} />}
        {children}
      </div>
    </div>
  )
}

/** Light that is added to the plate: an ellipse about (x, y). */
export type GlowProps = { x: number; y: number; rx: number; ry: number; color: string; opacity: number }

export function Glow({ x, y, rx, ry, color, opacity }: GlowProps) {
  // Centre and radii are stage pixels, so the parent must fill the stage. The colour has run out
  // at 70% of the radii.
  const background = `radial-gradient(ellipse ${rx}px ${ry}px at ${x}px ${y}px, ${color}, transparent 70%)`
  // "screen" can only brighten, so the dark parts of the gradient leave no trace on the plate.
  return <div style={{ ...FULL, background, opacity, mixBlendMode: "screen" }} />
}

export type Stop = readonly [offset: number, color: string, opacity: number]

/**
 * The offset serves as the key, so no two stops of a gradient may share one.
 */
export const stops = (list: readonly Stop[]) =>
  list.map(([offset, color, opacity]) => <stop key={offset} offset={offset} stopColor={color} stopOpacity={opacity} />)

/**
 * `id` prefixes the gradients' names. These are looked up across the document, so two glows shown
 * at once need different ids.
 */
export type EyeGlowProps = { eyes: readonly Eye[]; level: number; id: string; tint?: string; core?: string }

export function EyeGlow({ eyes, level, id, tint = AMBER, core = "#fff4d6" }: EyeGlowProps) {
  // Eyes that are practically out add no elements, and the plate shows as painted.
  if (level <= 0.01) return null
  return (
    <Svg>
      <defs>
        <radialGradient id={`${id}-halo`}>
          {stops([
            [0, tint, 0.9],
            [0.35, tint, 0.35],
            [1, tint, 0],
          ])}
        </radialGradient>
        <radialGradient id={`${id}-iris`} cx={0.45} cy={0.42} r={0.62}>
          {stops([
            [0, core, 1],
            [0.45, tint, 1],
            [0.85, tint, 0.55],
            [1, tint, 0],
          ])}
        </radialGradient>
      </defs>
      {eyes.map(({ x, y, rx, ry }) => (
        <g key={x}>
          <ellipse
            cx={x}
            cy={y}
            rx={4.2 * rx}
            ry={3.6 * ry}
            fill={`url(#${id}-halo)`}
            opacity={0.55 * level}
            style={{ mixBlendMode: "screen" }}
          />
          <ellipse cx={x} cy={y} rx={1.02 * rx} ry={1.02 * ry} fill={`url(#${id}-iris)`} opacity={0.92 * level} />
          <circle cx={x - 0.28 * rx} cy={y - 0.32 * ry} r={Math.max(2, 0.2 * rx)} fill="#fff" opacity={0.85 * level} />
        </g>
      ))}
    </Svg>
  )
}

/**
 * Seconds between two rings, and seconds that a ring lasts; three or four are alive at a time.
 */
const RING = { every: 0.32, lives: 1.1 }

export type RipplesProps = {
  x: number
  y: number
  t: number
  /** How loud the toy is at a second of the scene. */
  speaking: (t: number) => number
  color?: string
  r0?: number
  max?: number
  angle?: number
  spread?: number
  id: string
}

/** Sound waves. A ring lives on when the toy has stopped speaking. */
export function Ripples({
  x,
  y,
  t,
  speaking,
  color = AMBER,
  r0 = 30,
  max = 190,
  angle = 0,
  spread = 70,
  id,
}: RipplesProps) {
  // The numbers of the rings that may still be alive. At second 2 they are 2 to 6, born from 0.64
  // to 1.92; the first of them is already 1.36 seconds old and drops out below.
  const [first, last] = [Math.floor((t - RING.lives) / RING.every), Math.floor(t / RING.every)]
  // Degrees run clockwise from the right, as y points down on the stage.
  const point = (r: number, degrees: number) => {
    const a = (degrees * Math.PI) / 180
    return `${x + r * Math.cos(a)} ${y + r * Math.sin(a)}`
  }
  const rings = Array.from({ length: last - first + 1 }, (_, i) => {
    // Births lie on a fixed grid of seconds and not on frames, so a ring keeps its identity and
    // its key from frame to frame. Early in a scene some of them lie before second 0, and
    // `speaking` is asked about those too.
    const born = (first + i) * RING.every
    const age = t - born
    // Loudness is taken at the ring's birth, not now. Asking for the present would make all rings
    // vanish the moment the toy falls silent.
    const strength = age >= 0 && age <= RING.lives ? speaking(born) : 0
    if (strength < 0.5) return null
    const r = mix(r0, max, out3(age / RING.lives))
    // An arc beyond 180 degrees needs the large-arc flag, else the short way round would be drawn.
    const arc = `M${point(r, angle - spread / 2)}A${r} ${r} 0 ${spread > 180 ? 1 : 0} 1 ${point(r, angle + spread / 2)}`
    return <path key={born} d={arc} opacity={clamp((1 - age / RING.lives) * (strength - 0.45) * 1.6)} />
  })
  return (
    <Svg>
      <g
        id={id}
        fill="none"
        stroke={color}
        strokeWidth={5}
        strokeLinecap="round"
        style={{ filter: "drop-shadow(0 0 8px rgba(255,200,110,.7))" }}
      >
        {rings}
      </g>
    </Svg>
  )
}

export function starPath(cx: number, cy: number, r: number, inner = 0.46, rot = -90): string {
  const corner = (i: number) => {
    // Ten corners, 36 degrees apart, alternate between the tip and the inner radius. Starting at
    // -90 degrees puts the first tip at the top.
    const [a, d] = [((rot + 36 * i) * Math.PI) / 180, i % 2 ? r * inner : r]
    return `${(cx + d * Math.cos(a)).toFixed(1)},${(cy + d * Math.sin(a)).toFixed(1)}`
  }
  return `M${Array.from({ length: 10 }, (_, i) => corner(i)).join("L")}Z`
}

export type StarProps = { x: number; y: number; r: number; fill?: string; opacity?: number; rot?: number }

export function Star({ x, y, r, fill = AMBER, opacity = 1, rot = 0 }: StarProps) {
  // `rot` is counted from upright. The outline has the colour of the fill and rounds the corners,
  // which adds about 0.11 * `r` all round.
  return (
    <path
      d={starPath(x, y, r, 0.48, -90 + rot)}
      fill={fill}
      stroke={fill}
      strokeWidth={0.22 * r}
      strokeLinejoin="round"
      opacity={opacity}
    />
  )
}

export type StarBurstProps = {
  x: number
  y: number
  t: number
  born: number
  count?: number
  seed?: number
  spread?: number
  rise?: number
  colors?: readonly string[]
  size?: number
}

export function StarBurst({ x, y, t, born, count = 26, seed = 7, spread = 520, rise = 620, ...rest }: StarBurstProps) {
  const { colors = [AMBER, "#fff1c2", HONEY, "#ffd9a0"], size = 1 } = rest
  if (t < born) return null
  // Seeded anew at each rendering, so every star finds its own path again in the next frame.
  const u = seeded(seed)
  const stars = Array.from({ length: count }, (_, i) => {
    // All seven numbers are drawn before a star can be left out. Leaving earlier would shift the
    // numbers of the stars after it, and they would jump.
    const [dx, up, delay] = [(u() - 0.5) * spread, rise * (0.45 + 0.55 * u()), 0.5 * u()]
    const [s, spin, tw, wob] = [(10 + 16 * u()) * size, (u() - 0.5) * 140, 6.28 * u(), 20 + 40 * u()]
    // Each star has its own clock, which starts up to half a second after `born`.
    const a = t - born - delay
    // The fade below starts at 2.4 seconds and takes 1.2, so a star is invisible by 3.6 and can
    // go.
    if (a < 0 || a > 3.6) return null
    // The flight eases out and stops at 2.2 seconds; after that only the sway, the twinkle and the
    // spin go on.
    const k = out3(a / 2.2)
    return (
      <Star
        key={delay}
        x={x + dx * k + Math.sin(2 * a + tw) * wob * k}
        y={y - up * k}
        r={s * (0.4 + 0.6 * out3(a / 0.3))}
        fill={colors[i % colors.length]}
        opacity={(1 - sm((a - 2.4) / 1.2)) * (0.65 + 0.35 * Math.sin(7 * a + tw))}
        rot={spin * a}
      />
    )
  })
  return (
    <Svg>
      <g style={{ filter: "drop-shadow(0 0 10px rgba(255,214,140,.85))" }}>{stars}</g>
    </Svg>
  )
}

export type MotesProps = {
  t: number
  count?: number
  seed?: number
  /** Red, green and blue. */
  color?: string
  area?: readonly [x0: number, y0: number, x1: number, y1: number]
  opacity?: number
  size?: number
}

/** Motes of warm light that rise slowly and come back in at the bottom. */
export function Motes({ t, count = 40, seed = 3, color = "255,222,160", area = [0, 0, W, H], ...rest }: MotesProps) {
  const { opacity = 1, size = 1 } = rest
  const [x0, y0, x1, y1] = area
  const u = seeded(seed)
  const motes = Array.from({ length: count }, () => {
    // Five numbers per mote in a fixed order; another draw in between would rearrange the picture
    // for every seed.
    const [x, y, s, ph, v] = [u(), u(), u(), 6.28 * u(), 0.3 + 0.7 * u()]
    // Measured in heights of the area. The fastest mote needs 1 / 0.025 = 40 seconds for one
    // passage. Only the fraction is used below: -0.2 becomes 0.8, which is how a mote comes back
    // at the bottom.
    const height = y - 0.025 * v * t
    return (
      <circle
        key={x}
        cx={x0 + x * (x1 - x0) + 18 * Math.sin(0.8 * t + ph)}
        cy={y0 + (height - Math.floor(height)) * (y1 - y0)}
        r={(1.5 + 3.5 * s) * size}
        fill={`rgba(${color},${0.25 + 0.5 * Math.abs(Math.sin(1.3 * t + ph))})`}
      />
    )
  })
  return (
    <Svg>
      <g opacity={opacity}>{motes}</g>
    </Svg>
  )
}

/**
 * The keys are the tones that `Bubble` accepts, as its `tone` type is derived from them.
 */
const TONES = {
  light: { background: "#fffaf2", border: "rgba(90,59,46,.18)", shadow: "0 12px 34px rgba(0,0,0,.28)" },
  amber: {
    background: "#fff3dc",
    border: AMBER,
    shadow: "0 0 34px rgba(255,200,110,.55), 0 10px 30px rgba(0,0,0,.25)",
  },
  night: { background: "rgba(250,244,232,.94)", border: "rgba(90,59,46,.18)", shadow: "0 12px 34px rgba(0,0,0,.28)" },
}

export type BubbleProps = {
  x: number
  y: number
  text: string
  p: number
  /** How much of the text is typed. */
  type?: number
  /** Where the speaker is. */
  tail?: readonly [x: number, y: number]
  tone?: keyof typeof TONES
  size?: number
  fonts: Fonts
  width?: number
  /** A thought instead of words. */
  dots?: boolean
  id: string
}

export function Bubble({ x, y, text, p, type = 1, tail = [0, 0], tone = "light", size = 36, ...rest }: BubbleProps) {
  const { fonts, width, dots = false, id } = rest
  if (p <= 0 || !text) return null
  // 1.4 times the size is left for the rounded ends. Two full-width characters at 36 px give 73.44
  // + 50.4 = 123.84; beyond 760 px the pill stops growing and the text shrinks instead.
  const w = width ?? Math.min(760, letters(text) * size + 1.4 * size)
  const h = 2.1 * size
  // The pill swells to about 1.05 of its size before it settles. The tail is not scaled with it
  // and therefore waits until the pill is more than half grown.
  const k = pop(p)
  const { background, border, shadow } = TONES[tone]
  // Rounding up shows the first character as soon as typing begins. The rest is rendered hidden
  // and keeps its width, so the centred line does not slide while it is typed.
  const shown = Math.ceil(clamp(type) * [...text].length)
  // The origin lies on the lower edge at the speaker's x, so the bubble seems to grow out of the
  // one who speaks.
  const pill: CSSProperties = {
    position: "absolute",
    left: x,
    top: y,
    width: w,
    height: h,
    boxSizing: "border-box",
    borderRadius: h / 2,
    background,
    border: `3px solid ${border}`,
    boxShadow: shadow,
    display: "flex",
    alignItems: "center",
    justifyContent: "center",
    transform: `scale(${k})`,
    transformOrigin: `${((tail[0] - x) / w) * 100}% 100%`,
  }
  // The room is the pill less 0.9 of the size, so a line in a pill of its own width keeps `size`
  // and one in a narrower pill is made smaller.
  const type_: CSSProperties = {
    fontFamily: fonts.text,
    fontWeight: 700,
    fontSize: fitted(text, size, w - 0.9 * size, 1),
    color: COCOA,
    letterSpacing: 1,
    whiteSpace: "pre",
  }
  // The tail's path is left open and starts 2 px inside the pill, so its fill covers the border
  // there and no line separates the two.
  return (
    <div style={{ ...FULL, opacity: clamp(3 * p) }}>
      {dots && <ThoughtDots p={p} tail={tail} to={[x + 0.2 * w, y + h]} background={background} />}
      <div style={pill}>
        <span style={type_}>
          {[...text].slice(0, shown).join("")}
          <span style={{ visibility: "hidden" }}>{[...text].slice(shown).join("")}</span>
        </span>
      </div>
      {!dots && k > 0.5 && (
        <Svg>
          <path
            id={id}
            d={`M${x + 0.22 * w} ${y + h - 2}L${tail[0]} ${tail[1]}L${x + 0.42 * w} ${y + h - 2}`}
            fill={background}
            stroke={border}
            strokeWidth={2}
          />
        </Svg>
      )}
    </div>
  )
}

type Point = readonly [x: number, y: number]

/** The smallest is nearest to the one who thinks, and comes first. */
function ThoughtDots({ p, tail, to, background }: { p: number; tail: Point; to: Point; background: string }) {
  return [0, 1, 2].map(i => {
    const d = 12 + 8 * i
    // The centres lie at a quarter, a half and three quarters of the way from the thinker to the
    // bubble. Half the diameter is taken off because `left` and `top` place the corner.
    const [left, top] = tail.map((from, axis) => mix(from, to[axis], (i + 1) / 4) - d / 2)
    const dot = { left, top, width: d, height: d, borderRadius: "50%", boxShadow: "0 6px 18px rgba(0,0,0,.25)" }
    // Diameters of 12, 20 and 28 px serve as keys. The dots begin to show at a `p` of 0, 0.15 and
    // 0.3, one after the other.
    return <div key={d} style={{ position: "absolute", ...dot, background, opacity: clamp(4 * p - 0.6 * i) }} />
  })
}

export type MarkProps = { x: number; y: number; size: number; glow?: number; id: string }

/** The brand's mark: the toy's head. Its eyes are lit as `glow` says. */
export function Mark({ x, y, size, glow = 1, id }: MarkProps) {
  // Drawn about 0, 0 for a size of 100 and then scaled. The result is a group, so it belongs
  // inside an `Svg`, and `id` must be unique there for the gradient. Above a glow of 0.5 the
  // pupils change from dark to light.
  return (
    <g transform={`translate(${x} ${y}) scale(${size / 100})`}>
      <defs>
        <radialGradient id={`${id}-e`}>
          {stops([
            [0, "#fff4d6", 1],
            [0.55, AMBER, 1],
            [1, AMBER, 0],
          ])}
        </radialGradient>
      </defs>
      {[-1, 1].map(side => (
        <ellipse
          key={side}
          rx={13}
          ry={17}
          fill={MIST}
          transform={`translate(${side * 26} -44) rotate(${side * 18})`}
        />
      ))}
      <g fill={CREAM}>
        <ellipse cy={-2} rx={40} ry={33} />
        {Array.from({ length: 12 }, (_, i) => {
          // Twelve tufts, 30 degrees apart, sit on an ellipse a little inside the head's rim and
          // make it woolly.
          const a = (i * Math.PI) / 6
          return <circle key={i} cx={37 * Math.cos(a)} cy={-2 + 30 * Math.sin(a)} r={11} />
        })}
      </g>
      <ellipse cy={-2} rx={33} ry={26} fill={HONEY} />
      {[-12, 12].map(at => (
        <g key={at}>
          <circle cx={at} cy={-4} r={13 * (0.8 + 0.4 * glow)} fill={`url(#${id}-e)`} opacity={0.9 * glow} />
          <circle cx={at} cy={-4} r={5.2} fill={glow > 0.5 ? "#fff4d6" : COCOA} />
        </g>
      ))}
      <path d="M-6 9Q0 15 6 9" fill="none" stroke={COCOA} strokeWidth={2.6} strokeLinecap="round" />
    </g>
  )
}

export type WordProps = {
  x: number
  y: number
  text: string
  size: number
  fill?: string
  weight?: number
  anchor?: "start" | "middle" | "end"
  fonts: Fonts
  opacity?: number
  spacing?: number
  round?: boolean
}

export function Word({ x, y, text, size, fill = CREAM, weight = 900, anchor = "start", fonts, ...rest }: WordProps) {
  const { opacity = 1, spacing = 4, round = true } = rest
  // An empty text adds no element. Otherwise the result is an SVG text whose `y` is the baseline,
  // so it has to stand inside an `Svg`.
  if (!text) return null
  // A stroke in the fill's colour makes the letters heavier and rounder, by 0.03 of the size on
  // each side.
  const edge: CSSProperties = round
    ? { stroke: fill, strokeWidth: 0.06 * size, strokeLinejoin: "round", paintOrder: "stroke" }
    : {}
  return (
    <text
      x={x}
      y={y}
      fontFamily={fonts.text}
      fontSize={size}
      fontWeight={weight}
      textAnchor={anchor}
      letterSpacing={spacing}
      fill={fill}
      opacity={opacity}
      style={edge}
    >
      {text}
    </text>
  )
}

export type ChipProps = {
  x: number
  y: number
  text: string
  p: number
  fonts: Fonts
  size?: number
  bg?: string
  color?: string
  icon?: ReactNode
}

export function Chip({
  x,
  y,
  text,
  p,
  fonts,
  size = 26,
  bg = "rgba(255,250,242,.92)",
  color = COCOA,
  icon,
}: ChipProps) {
  if (p <= 0 || !text) return null
  // Follows the overshoot of `pop`: the chip rises 18 px, goes about 1 px too far and comes back,
  // while its scale runs from 0.85 to 1.
  const k = pop(p)
  const capsule: CSSProperties = {
    position: "absolute",
    left: x,
    top: y,
    display: "flex",
    alignItems: "center",
    gap: 0.4 * size,
    padding: `${0.36 * size}px ${0.8 * size}px`,
    borderRadius: 2 * size,
    background: bg,
    boxShadow: "0 10px 28px rgba(0,0,0,.22)",
    color,
    fontFamily: fonts.text,
    fontWeight: 700,
    fontSize: size,
    whiteSpace: "nowrap",
    opacity: clamp(3 * p),
    transform: `translateY(${(1 - k) * 18}px) scale(${0.85 + 0.15 * k})`,
    transformOrigin: "0 50%",
  }
  return (
    <div style={capsule}>
      {icon}
      {text}
    </div>
  )
}

export function Finish({ vignette = 0.45, tint = "0,0,0" }: { vignette?: number; tint?: string }) {
  // `tint` is put into `rgba()`, so it has to be three numbers with commas, not a hex colour. The
  // middle stays clear up to 52%, and `vignette` is the opacity at the rim.
  const background = `radial-gradient(ellipse at center, rgba(${tint},0) 52%, rgba(${tint},${vignette}) 100%)`
  return <div style={{ ...FULL, background, pointerEvents: "none" }} />
}

export type NoteProps = {
  children?: ReactNode
  x: number
  y: number
  size?: number
  color?: string
  opacity?: number
  fonts: Fonts
  align?: "left" | "right"
  shadow?: boolean
}

/** Small print. */
export function Note({ children, x, y, size = 20, color = "rgba(251,243,228,.72)", opacity = 1, ...rest }: NoteProps) {
  const { fonts, align = "left", shadow = true } = rest
  if (!children) return null
  // With "right", `x` is where the line ends: 1880 gives `right: 40`. The parent therefore has to
  // be as wide as the stage.
  const line: CSSProperties = {
    position: "absolute",
    top: y,
    ...(align === "right" ? { right: W - x } : { left: x }),
    fontFamily: fonts.text,
    fontSize: size,
    letterSpacing: 2,
    whiteSpace: "nowrap",
    color,
    opacity,
    textShadow: shadow ? "0 2px 8px rgba(0,0,0,.55)" : undefined,
  }
  return <div style={line}>{children}</div>
}

/**
 * Like the icons below, drawn about 0, 0 to fit the view box of `MiniIcon`, which runs from -32 to
 * 32.
 */
export const HEART =
  "M0 19C-8 12 -20.5 4 -20.5 -8C-20.5 -16 -14 -20 -9 -20C-5 -20 -1.5 -17 0 -13C1.5 -17 5 -20 9 -20C14 -20 20.5 -16 20.5 -8C20.5 4 8 12 0 19Z"
export const MOON = "M6 -24A24 24 0 1 0 24 6A19 19 0 1 1 6 -24Z"

/**
 * Spread into an element as its outline. Attributes written after the spread override it, and a
 * child's own stroke wins over the group's.
 */
const line = (color: string, strokeWidth = 2.4) =>
  ({ stroke: color, strokeWidth, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/**
 * A function, so that the outline and the eyes can be set for the size it is shown at. The inner
 * group switches the stroke off, else the eyes and the nose would grow by it.
 */
export const rabbit = (stroke = 2.4, eye = 2.4) => (
  <g fill="#fff" {...line(COCOA, stroke)}>
    <ellipse cx={-9} cy={-16} rx={5.5} ry={13} transform="rotate(-8 -9 -16)" />
    <ellipse cx={9} cy={-16} rx={5.5} ry={13} transform="rotate(8 9 -16)" />
    <ellipse cy={9} rx={19} ry={16} />
    <g stroke="none">
      <circle cx={-7} cy={7} r={eye} fill={COCOA} />
      <circle cx={7} cy={7} r={eye} fill={COCOA} />
      <circle cy={13} r={2.4} fill={CORAL} />
    </g>
    <path d="M-4 17Q-2 19 0 16Q2 19 4 17" fill="none" strokeWidth={1.6} />
  </g>
)

/**
 * Without `outline` the body has no stroke at all. The spout is not part of it; the icon adds
 * that.
 */
export const whaleBody = (outline?: string) => (
  <g>
    <path
      d="M-27 6C-27 -8 -14 -14 0 -13C12 -12 16 -2 21 -6C23 -8 22 -14 18 -19C24 -19 27 -16 27 -12C29 -16 32 -18 32 -18C32 -10 30 -2 26 4C22 14 12 19 -2 19C-16 19 -27 16 -27 6Z"
      fill={MIST}
      {...(outline ? line(outline) : {})}
    />
    <circle cx={-17} cy={3} r={2.2} fill={COCOA} />
  </g>
)

/**
 * The icing needs its own `line`, as it would otherwise take the thin dark stroke of the group.
 */
const cakeIcon = (
  <g {...line(COCOA)}>
    <rect x={-22} y={-4} width={44} height={26} rx={5} fill="#fff4e8" />
    <path d="M-22 4Q-16 14 -11 5Q-5 14 0 5Q5 14 11 5Q16 14 22 4" fill="none" {...line(CORAL, 5)} />
    <rect x={-3} y={-19} width={6} height={15} fill={MIST} strokeWidth={1.6} />
    <path d="M0 -31C5 -25 4 -20 0 -20C-4 -20 -5 -25 0 -31Z" fill={AMBER} stroke="none" />
  </g>
)

/**
 * Each seed's position is a text that serves both as its key and as its shift, so no two may be
 * equal.
 */
const berryIcon = (
  <g>
    <path d="M-20 -9C-14 -18 14 -18 20 -9C22 6 8 20 0 25C-8 20 -22 6 -20 -9Z" fill="#e8505b" {...line("#a83a42")} />
    <path d="M-15 -15L-6 -14L0 -24L6 -14L15 -15L7 -7L0 -11L-7 -7Z" fill={LEAF} {...line(LEAF, 2)} />
    {["-9 0", "0 3", "9 0", "-4 11", "5 11"].map(at => (
      <ellipse key={at} rx={1.4} ry={2.2} fill="#ffe7a8" transform={`translate(${at})`} />
    ))}
  </g>
)

/**
 * Built once when the module loads, so `line`, `rabbit`, `whaleBody` and the two icon constants
 * have to be defined above it.
 */
const ICONS: Record<string, ReactNode> = {
  rabbit: rabbit(),
  moon: <path d={MOON} fill={AMBER} {...line("#d99a3c")} />,
  whale: (
    <g>
      {whaleBody("#5f86a8")}
      <path d="M-8 -17C-8 -24 -13 -27 -17 -24M-8 -17C-8 -24 -3 -27 1 -24" fill="none" {...line(MIST, 3)} />
    </g>
  ),
  apple: (
    <g>
      <path
        d="M0 -12C8 -19 24 -15 22 2C21 15 10 25 0 20C-10 25 -21 15 -22 2C-24 -15 -8 -19 0 -12Z"
        fill="#e2483d"
        {...line("#a8302a")}
      />
      <path d="M0 -12Q0 -20 4 -26" fill="none" {...line(COCOA, 3)} />
      <path d="M4 -19Q10 -28 20 -25Q15 -16 4 -19Z" fill={LEAF} />
    </g>
  ),
  cake: cakeIcon,
  tooth: (
    <path
      d="M-17 -18C-10 -24 -5 -18 0 -18C5 -18 10 -24 17 -18C24 -10 17 2 14 10C12 18 12 24 8 24C3 24 5 8 0 8C-5 8 -3 24 -8 24C-12 24 -12 18 -14 10C-17 2 -24 -10 -17 -18Z"
      fill="#fff"
      {...line(COCOA)}
    />
  ),
  berry: berryIcon,
  lock: (
    <g {...line(COCOA)}>
      <path d="M-10 -4V-13A10 10 0 0 1 10 -13V-4" fill="none" strokeWidth={4} />
      <rect x={-17} y={-4} width={34} height={27} rx={6} fill={HONEY} />
      <path d="M0 7V13" strokeWidth={4.5} />
    </g>
  ),
  heart: <path d={HEART} fill={CORAL} {...line("#c9604a")} />,
  book: (
    <g fill="#fff8ec" {...line(COCOA)}>
      <path d="M0 -12C-8 -19 -18 -19 -26 -16V15C-18 12 -8 12 0 19Z" />
      <path d="M0 -12C8 -19 18 -19 26 -16V15C18 12 8 12 0 19Z" />
    </g>
  ),
}

/**
 * An unknown `kind` shows the book. `Object.hasOwn` keeps a word such as "constructor" from
 * finding something inherited, which could not be drawn.
 */
export function MiniIcon({ kind, size = 40 }: { kind: string; size?: number }) {
  return (
    <svg viewBox="-32 -32 64 64" width={size} height={size} style={{ overflow: "visible", flex: "none" }}>
      {Object.hasOwn(ICONS, kind) ? ICONS[kind] : ICONS.book}
    </svg>
  )
}
