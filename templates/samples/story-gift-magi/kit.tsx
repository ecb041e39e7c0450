// The kit of "The Gift of the Magi". `npm run kit` copies it into every scene; edit it here.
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
 * These four names are only declared here, so the scope around the kit must supply them before a
 * function that reads one is called.
 */
declare const meta: SceneMeta
declare const MEDIA: Record<string, string>
/**
 * For each character: first its advance in thousandths of an em, which `layout` reads, then its
 * outline as SVG path data, which `Type` draws.
 */
declare const GLYPHS: Partial<Record<Face, Record<string, readonly (number | string)[]>>>
/**
 * The key is two neighbouring characters joined, such as `AV`; the value is added to the advance
 * of the first one, so a negative number pulls the pair together.
 */
declare const KERN: Partial<Record<Face, Record<string, number>>>

// ---- The common kit of the illustrated films: cues, params, plates, easing. Nothing in it knows this tale.

export const W = 1920
/**
 * `Panel` and `Divider` write half of the width as a plain 960, so a change of the frame size has
 * to be carried over to them by hand.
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
    // An empty phrase goes straight to the fallback and is never looked up. `??` rather than `||`
    // lets a cue at second 0 count as found.
    at: (phrase: string, fallback = 0) => (phrase ? (s.cue(phrase) ?? fallback) : fallback),
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    // A sentence that does not exist ends with the scene and, by the default above, starts at 0,
    // so it spans the whole scene unless the caller says otherwise.
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    endAll: (fallback = dur) => props.sentences.at(-1)?.end ?? fallback,
  }
}

function defaultOf(key: string): unknown {
  const spec = meta.params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/** An empty text is a choice and stays; anything that is no text gives the default. */
export function txt(props: SceneInput, key: string): string {
  const value = props.params[key]
  // `String` and the empty text make the result a string even if the param has no default or has a
  // number as its default: 25 comes back as `25`.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/** An empty list counts as not set. */
export function list(props: SceneInput, key: string): readonly unknown[] {
  // Only the list itself is checked and not its items, which is why callers get `unknown` and have
  // to test each one.
  const value = props.params[key]
  if (Array.isArray(value) && value.length) return value
  const preset = defaultOf(key)
  return Array.isArray(preset) ? preset : []
}

/** The picture that was put into a slot, else the plate that the module carries. */
export function slot(props: SceneInput, name: string): SceneAsset | undefined {
  // With neither source the result is undefined, and `Plate` and `Panel` then draw nothing.
  return assets(props)[name] ?? (MEDIA[name] ? { src: MEDIA[name], kind: "image" } : undefined)
}

/**
 * Eases in and out with no speed at either end: 0.25 gives 0.156, 0.5 gives 0.5 and 0.75 gives
 * 0.844. The clamp comes first because the cubic turns back outside 0 to 1.
 */
export function sm(v: number): number {
  const p = clamp(v)
  return p * p * (3 - 2 * p)
}
/**
 * Starts fast and settles slowly: halfway through, 1 - 0.5 ** 3 = 0.875 of the way is done.
 */
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not clamp: a `p` outside 0 to 1 runs past `a` or `b`, so callers that need the range clamp
 * `p` first.
 */
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** Rises over `f` seconds from second `a`, and falls as long from second `b`. */
export const win = (t: number, a: number, b: number, f = 0.25) => sm((t - a) / f) * (1 - sm((t - b) / f))
/**
 * The smaller of the two ramps wins, so the value is 0 at both ends of the scene. If the scene is
 * too short for both ramps, it never reaches 1.
 */
export const fadeEdges = (t: number, dur: number, inS = 0.2, outS = 0.18) => Math.min(sm(t / inS), sm((dur - t) / outS))

/**
 * Scale and shift share one eased progress. `translate` stands before `scale`, so the shift stays
 * in unscaled pixels: -20 moves the picture by 20 pixels at any scale, where the other order would
 * make it 22.4 at a scale of 1.12.
 */
function moveBetween(from: Shot, to: Shot, p: number): string {
  const [scale, x, y] = from.map((value, i) => mix(value, to[i], easeInOut(clamp(p))))
  return `translate(${x}px, ${y}px) scale(${scale})`
}

type PlateProps = {
  asset: SceneAsset | undefined
  frame: number
  p: number
  from?: Shot
  to?: Shot
  opacity?: number
  origin?: string
}

/**
 * The default move is a slow push in. Its scale stays above 1 so that the shift uncovers no edge:
 * at 1.12 the picture overhangs the frame by 115 pixels left and right and 65 above and below, far
 * more than the shift of 20 and 10.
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
  return (
    <div style={{ ...FULL, overflow: "hidden", opacity }}>
      <div style={{ ...FULL, transform: moveBetween(from, to, p), transformOrigin: origin }}>
        <Media asset={asset} frame={frame} fit="cover" />
      </div>
    </div>
  )
}

/**
 * The view box makes one SVG unit one layout pixel, so shapes in here and boxes outside share
 * coordinates. `style` is spread last and may override the placing.
 */
export function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={{ ...FULL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/**
 * The middle stays clear up to 46% of the way out; from there the black grows to `vignette`, which
 * it reaches in the corners.
 */
export function Finish({ vignette = 0.55 }: { vignette?: number }) {
  return (
    <div
      style={{
        ...FULL,
        background: `radial-gradient(ellipse at 50% 50%, rgba(0,0,0,0) 46%, rgba(0,0,0,${vignette}) 100%)`,
      }}
    />
  )
}

type RootProps = { of: SceneInput; background: string; opacity: number; transform?: string; children: ReactNode }

/** The root of a scene. All inside it is laid out in W × H pixels; a film of another size shows that frame whole. */
export function Root({ of: { width, height }, background, opacity, transform, children }: RootProps) {
  // The smaller ratio lets the whole frame fit; the strips left over show `background`.
  const scale = Math.min(width / W, height / H)
  // CSS scales about the centre of the box, so the shift only has to bring the two centres
  // together. A film of 1080 × 1920 gets a scale of 0.5625 and a shift of -420 and 420 pixels.
  const fit =
    width === W && height === H ? undefined : `translate(${(width - W) / 2}px, ${(height - H) / 2}px) scale(${scale})`
  // The caller's `transform`, for instance the one from `shake`, goes on the outer box, so it
  // never replaces the fit on the inner one.
  return (
    <div style={{ ...FULL, overflow: "hidden", background, opacity, transform }}>
      <div style={{ position: "absolute", width: W, height: H, overflow: "hidden", transform: fit }}>{children}</div>
    </div>
  )
}

// ---- This film: palette and lettering

export const INK = "#0e0b09"
export const GOLD = "#e8c27a"
export const CREAM = "#f6ecd9"
/** For a line with a character that the scene has no outline of. */
export const SERIF = '"STIX Two Text", Georgia, "Times New Roman", "Songti SC", "STSong", serif, "Noto Serif CJK SC"'

/** Upright or italic. */
export type Face = "b" | "i"
export type Point = readonly [x: number, y: number]
type Align = "start" | "middle" | "end"

/**
 * `%` keeps the sign of a negative number in JavaScript. Adding `size` and taking the remainder
 * again brings the result into 0 to `size`: `wrap(-5, 20)` is 15.
 */
export const wrap = (value: number, size: number) => ((value % size) + size) % size
const isDigit = (char: string) => char >= "0" && char <= "9"

/** The estimated width, in thousandths of an em, of a line that a system font sets. */
export function latinWidth(text: string): number {
  // The order of the tests matters: M and W are also capitals, so the wide letters must be caught
  // before the general test for capitals.
  const widthOf = (char: string) => {
    // Han characters, kana and full-width forms fill a whole em.
    if (/[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/.test(char)) return 1000
    if (char === " ") return 250
    if ("mwMW".includes(char)) return 800
    if (/[A-Z]/.test(char)) return 690
    if ("il.,'’:;!|".includes(char)) return 280
    return isDigit(char) ? 500 : 480
  }
  // Spreading the text splits it by code point, so a character stored as a surrogate pair is
  // counted once.
  return [...text].reduce((sum, char) => sum + widthOf(char), 0)
}

/** Where the characters of a line stand, in thousandths of an em. With `mono` all digits take equal cells. */
export function layout(text: string, face: Face, tracking: number, mono: boolean) {
  const glyphs = GLYPHS[face] ?? {}
  const kerning = KERN[face] ?? {}
  const chars = [...text]
  const xs: number[] = []
  // One character without an outline gives up the whole line, so that two typefaces never mix in
  // it. `xs` is then empty: look at `ok` before reading it. A space needs no outline.
  if (!chars.every(char => char === " " || glyphs[char])) {
    return { ok: false, chars, xs, width: latinWidth(text) + tracking * chars.length }
  }
  // The cell is as wide as the widest digit of the face; a digit without an outline counts as 0.
  const cell = Math.max(...[..."0123456789"].map(digit => Number(glyphs[digit]?.[0] ?? 0)))
  let pen = 0
  for (const [i, char] of chars.entries()) {
    // A space that has no entry takes 250, the same as in `latinWidth`.
    const own = Number(glyphs[char]?.[0] ?? 250)
    const advance = mono && isDigit(char) ? cell : own
    // A narrow digit stands in the middle of its cell: a 1 of 300 in a cell of 500 is moved by
    // 100. Without `mono` both widths are equal and the shift is 0.
    xs.push(pen + (advance - own) / 2)
    // Kerning looks at the next character, so the last one gets none.
    pen += advance + tracking + (i < chars.length - 1 ? (kerning[char + chars[i + 1]] ?? 0) : 0)
  }
  // The loop adds tracking after the last character too. It is taken off again, so that a centred
  // line is not pushed to the left.
  return { ok: true, chars, xs, width: pen - tracking }
}

/**
 * `size` is the em in pixels, `tracking` is in thousandths of an em, and `p` runs from 0 to 1 as
 * the line appears. A `maxWidth` of 0 sets no limit. The `id` names the clip path of a wipe, so
 * two wiping lines with the same `id` would refer to the same name.
 */
type TypeProps = {
  /** Unique in the scene. */
  id: string
  text: string
  x: number
  /** The baseline. */
  y: number
  size: number
  face?: Face
  fill?: string
  align?: Align
  tracking?: number
  p?: number
  mode?: "rise" | "wipe" | "fade"
  maxWidth?: number
  opacity?: number
  shadow?: boolean
  mono?: boolean
}

/** One line, set from the scene's own outlines, so that it is the same on every machine. */
export function Type(props: TypeProps) {
  const { id, text, x, y, size, face = "b", fill = CREAM, align = "start", tracking = 0, p = 1 } = props
  const { mode = "rise", maxWidth = 0, opacity = 1, shadow = true, mono = false } = props
  if (!text || p <= 0 || opacity <= 0) return null
  const { ok, chars, xs, width } = layout(text, face, tracking, mono)
  // `k` is the number of pixels in a thousandth of an em. A line that is too long shrinks to
  // `maxWidth`, and a short one is never stretched: 2270 units at size 100 make 227 pixels, so a
  // limit of 200 lowers `k` from 0.1 to 0.088.
  const k = maxWidth && (width * size) / 1000 > maxWidth ? maxWidth / width : size / 1000
  const left = x - width * k * { start: 0, middle: 0.5, end: 1 }[align]
  // Outlined letters that rise carry their own opacity. A line in the system font cannot be split
  // into letters here, so its rise becomes a fade of the whole group.
  const fades = mode === "fade" || (mode === "rise" && !ok)
  const letter = (char: string, i: number) => {
    // The letters start one after another and each takes 5 steps of the `chars.length + 5` in all.
    // With 10 letters at `p` 0.5 the clock stands at 7.5: letters 0 to 2 have arrived, 3 to 7 are
    // on their way and 8 and 9 are not drawn yet. The five extra steps let the last letter arrive
    // before `p` is 1.
    const risen = mode === "rise" ? out3((p * (chars.length + 5) - i) / 5) : 1
    // A space must leave here, because it may have no entry in `GLYPHS` to read an outline from.
    if (char === " " || risen <= 0) return null
    // A letter starts 22% of the size below its baseline and climbs. The scale does not flip the
    // outline, so its y axis must already point down.
    const place = `translate(${left + xs[i] * k} ${y + (1 - risen) * 0.22 * size}) scale(${k})`
    return <path key={i} d={String(GLYPHS[face]?.[char][1])} transform={place} fill={fill} opacity={risen} />
  }
  // The font size is taken from `k` and not from `size`, so that the fallback text shrinks to
  // `maxWidth` as the outlines do.
  const font = {
    fontFamily: SERIF,
    fontSize: 1000 * k,
    letterSpacing: tracking * k,
    ...(face === "b" ? { fontWeight: 600 } : { fontWeight: 400, fontStyle: "italic" }),
  }
  // The window of a wipe begins 20 pixels before the line and ends 20 after it, and it starts 1.2
  // sizes above the baseline, which leaves room for strokes that reach past their advance. The
  // shadow lies on the outer group, so it is cast by what the window lets through.
  return (
    <g
      opacity={opacity * (fades ? sm(p) : 1)}
      style={shadow ? { filter: "drop-shadow(0 4px 14px rgba(0,0,0,.7))" } : undefined}
    >
      {mode === "wipe" && (
        <clipPath id={`${id}-w`}>
          <rect x={left - 20} y={y - 1.2 * size} width={(width * k + 40) * clamp(p)} height={(ok ? 1.7 : 1.6) * size} />
        </clipPath>
      )}
      <g clipPath={mode === "wipe" ? `url(#${id}-w)` : undefined}>
        {ok ? (
          chars.map(letter)
        ) : (
          <text x={left} y={y} fill={fill} style={font}>
            {text}
          </text>
        )}
      </g>
    </g>
  )
}

/** A gold line that opens from the diamond in its middle. */
export function Rule({ x, y, w, p, color = GOLD }: { x: number; y: number; w: number; p: number; color?: string }) {
  if (p <= 0) return null
  // Each half of the line stops 14 pixels short of the centre, which leaves a gap around the
  // diamond of 7 pixels each way.
  const half = (out3(p) * w) / 2
  return (
    <g opacity={clamp(2 * p)}>
      <line x1={x - half} y1={y} x2={x - 14} y2={y} stroke={color} strokeWidth={1.6} />
      <line x1={x + 14} y1={y} x2={x + half} y2={y} stroke={color} strokeWidth={1.6} />
      <path d={`M${x} ${y - 7}l7 7l-7 7l-7 -7Z`} fill={color} />
    </g>
  )
}

type MoneyProps = {
  id: string
  value: number
  x: number
  y: number
  size: number
  t: number
  bumpAt?: number
  fill?: string
  align?: Align
  opacity?: number
}

/**
 * `mono` keeps the digits in equal cells, so that the figures do not jitter while the sum counts
 * up or down.
 */
export function Money({ value, t, bumpAt = -9, fill = GOLD, ...line }: MoneyProps) {
  // Rounding to whole cents comes before the split, because 0.29 * 100 is slightly less than 29
  // and would otherwise show as 28 cents. A negative sum shows as zero.
  const cents = Math.max(0, Math.round(value * 100))
  const text = `$${Math.floor(cents / 100)}.${String(cents % 100).padStart(2, "0")}`
  // The figure swells to 1.08 at `bumpAt` and is back at 1 a quarter of a second before and after;
  // an eighth of a second away it is 1.04. The default of -9 keeps the bump out of a scene that
  // starts at 0.
  const bump = 1 + 0.08 * Math.max(0, 1 - Math.abs(t - bumpAt) / 0.25)
  return (
    <g transform={scaledAbout(line.x, line.y, bump)}>
      <Type {...line} text={text} fill={fill} mono />
    </g>
  )
}

// ---- Camera and light

export const scaledAbout = (x: number, y: number, scale: number) =>
  `translate(${x} ${y}) scale(${scale}) translate(${-x} ${-y})`

/**
 * `k` is plain progress from 0 to 1, since `moveBetween` does the easing. `extra` is written after
 * the camera move, so a shift in it is scaled along with the picture.
 */
type StageProps = { k: number; from?: Shot; to?: Shot; origin?: string; extra?: string; children: ReactNode }

/** The camera: the plate and all that belongs to its picture move together. */
export function Stage({
  k,
  from = [1, 0, 0],
  to = [1.08, 0, 0],
  origin = "50% 50%",
  extra = "",
  children,
}: StageProps) {
  return (
    <div style={{ ...FULL, overflow: "hidden" }}>
      <div style={{ ...FULL, transform: `${moveBetween(from, to, k)} ${extra}`, transformOrigin: origin }}>
        {children}
      </div>
    </div>
  )
}

/** A later drawing of a plate, and how much of it shows yet. */
type Later = readonly [name: string, shown: number]

/** What a slot shows at this moment, back to front. A picture of the user's own stays throughout. */
export function drawings(of: SceneInput, name: string, later: readonly Later[]) {
  const first = { name, asset: slot(of, name), opacity: 1 }
  // The later drawings belong to the built-in plate, so they are dropped when the user has put in
  // a picture.
  if (assets(of)[name]) return [first]
  const all = [first, ...later.map(([next, shown]) => ({ name: next, asset: slot(of, next), opacity: clamp(shown) }))]
  // Whatever lies under the last fully opaque drawing cannot be seen and is not rendered:
  // opacities of 1, 1 and 0.4 leave the second and third. The first drawing is opaque, so the
  // index is never -1.
  return all.slice(all.findLastIndex(({ opacity }) => opacity === 1))
}

/** A slot's plate held still, for a camera to move. */
export function Backdrop({ of, name, later = [] }: { of: SceneInput; name: string; later?: readonly Later[] }) {
  // Equal shots at scale 1 switch off the drift that `Plate` has by default; otherwise it would
  // add to the move of a surrounding `Stage`.
  const still = { frame: of.frame, p: 0, from: [1, 0, 0], to: [1, 0, 0] } as const
  return drawings(of, name, later).map(drawing => <Plate key={drawing.name} {...still} {...drawing} />)
}

type PanelProps = {
  asset: SceneAsset | undefined
  frame: number
  side: "left" | "right"
  /** How far down the picture the window looks, at the start and at the end: 0 to 627. */
  y0: number
  y1: number
  p: number
  dx?: number
  opacity?: number
  zoom?: readonly [number, number]
}

/** An upright picture seen through one half of the frame. */
export function Panel({ asset, frame, side, y0, y1, p, dx = 0, opacity = 1, zoom = [1, 1] }: PanelProps) {
  if (!asset || opacity <= 0) return null
  const k = easeInOut(clamp(p))
  const y = mix(y0, y1, k)
  const half = { position: "absolute", left: side === "left" ? 0 : 960, top: 0, width: 960, height: H } as const
  // The upright picture is 960 × 1707, about 9:16, and slides up by `y`. The window is 1080 high,
  // so at 1707 - 1080 = 627 the lower edge of the picture is reached.
  const picture = { position: "absolute", left: 0, top: -y, width: 960, height: 1707 } as const
  // The zoom is centred on 480 across and `y + 540` down, which is the middle of the window in the
  // picture's own coordinates. The centre therefore travels with the pan, and the zoom does not
  // pull the view up or down.
  return (
    <div style={{ ...half, overflow: "hidden", opacity, transform: `translateX(${dx}px)` }}>
      <div
        style={{ ...picture, transform: `scale(${mix(zoom[0], zoom[1], k)})`, transformOrigin: `480px ${y + 540}px` }}
      >
        <Media asset={asset} frame={frame} fit="cover" />
      </div>
    </div>
  )
}

type PortraitProps = Omit<PanelProps, "asset" | "frame"> & { of: SceneInput; name: string; later?: readonly Later[] }

/** A slot's upright picture in its panel. */
export function Portrait({ of, name, later = [], ...panel }: PortraitProps) {
  // `name` is taken out to serve as the React key, so the names in `later` must differ from each
  // other and from the slot's own.
  return drawings(of, name, later).map(({ name: key, ...drawing }) => (
    <Panel key={key} {...panel} {...drawing} frame={of.frame} />
  ))
}

/** The gold line between two panels, drawn from the top. */
export function Divider({ p }: { p: number }) {
  return p > 0 ? <line x1={960} y1={0} x2={960} y2={H * p} stroke={GOLD} strokeWidth={2.5} opacity={0.85} /> : null
}

/** The caption over a panel. */
export function Label({ id, text, x, p }: { id: string; text: string; x: number; p: number }) {
  // A tracking of 200 at size 30 puts 6 pixels between the letters.
  return <Type id={id} text={text} x={x} y={92} size={30} fill={GOLD} align="middle" tracking={200} mode="fade" p={p} />
}

/**
 * The swing fades in a straight line to nothing after `len` seconds. The two axes run at different
 * speeds, so the frame does not swing along one line. Outside that time the result is undefined,
 * which leaves the element without a transform.
 */
export function shake(t: number, at: number, power = 12, len = 0.45): string | undefined {
  const d = t - at
  if (d < 0 || d > len) return undefined
  const k = (1 - d / len) * power
  return `translate(${Math.sin(90 * d) * k}px, ${Math.cos(70 * d) * 0.7 * k}px)`
}

/**
 * `color` is three numbers with commas and no brackets, because `Glow` adds a different alpha to
 * it for each stop.
 */
type GlowProps = { x: number; y: number; r: number; t: number; amount?: number; color?: string; seed?: number }

/** The flickering light of a gas lamp or a candle. */
export function Glow({ x, y, r, t, amount = 1, color = "255,186,96", seed = 1 }: GlowProps) {
  if (amount <= 0) return null
  // The brightness stays between 0.72 and 1. It depends on `t` and `seed` alone, so a frame drawn
  // again looks the same, and lamps with different seeds do not flicker in step.
  const flicker =
    0.86 + 0.1 * Math.sin(9.1 * t + 1.7 * seed) * Math.sin(5.3 * t + seed) + 0.04 * Math.sin(23 * t + 3 * seed)
  // The light ends at 70% of the radius, so the edge of the disc never shows.
  const stops = `rgba(${color},.75) 0%, rgba(${color},.28) 22%, rgba(${color},.08) 48%, rgba(${color},0) 70%`
  const disc = {
    position: "absolute",
    left: x - r,
    top: y - r,
    width: 2 * r,
    height: 2 * r,
    borderRadius: "50%",
  } as const
  return (
    <div
      style={{
        ...disc,
        background: `radial-gradient(circle closest-side, ${stops})`,
        mixBlendMode: "screen",
        opacity: amount * flicker,
      }}
    />
  )
}

type WashProps = { color: string; opacity: number; blend?: CSSProperties["mixBlendMode"] }

/** A colour or a gradient over the whole frame. Plates are tinted with this and never with a filter. */
export function Wash({ color, opacity, blend = "normal" }: WashProps) {
  return opacity > 0 ? <div style={{ ...FULL, background: color, opacity, mixBlendMode: blend }} /> : null
}

type SparkleProps = { x: number; y: number; size: number; t: number; at: number; len?: number; color?: string }

export function Sparkle({ x, y, size, t, at, len = 0.7, color = "#fffbe8" }: SparkleProps) {
  // `d` is the part of its life that the sparkle has behind it; at 0 and at 1 it is gone.
  const d = (t - at) / len
  if (d <= 0 || d >= 1) return null
  const swell = Math.sin(Math.PI * d)
  const s = size * (0.3 + 0.7 * swell)
  // The inner corners lie at 0.16 of the reach on both axes, which gives the star its four thin
  // points.
  const a = 0.16 * s
  return (
    <g
      transform={`translate(${x} ${y}) rotate(${40 * d})`}
      opacity={swell}
      style={{ filter: "drop-shadow(0 0 8px rgba(255,240,200,.9))" }}
    >
      <path d={`M0 ${-s}L${a} ${-a}L${s} 0L${a} ${a}L0 ${s}L${-a} ${a}L${-s} 0L${-a} ${-a}Z`} fill={color} />
      <circle r={1.6 * a} fill={color} />
    </g>
  )
}

type GlintsProps = { pts: readonly Point[]; t: number; from: number; size?: number; period?: number; seed?: number }

/** Points that twinkle in turn, each once in a period. */
export function Glints({ pts, t, from, size = 26, period = 1.6, seed = 1 }: GlintsProps) {
  // The generator starts afresh on each render and every point draws one number before it can
  // return, so each point keeps its phase from frame to frame.
  const random = seeded(seed)
  const glint = ([x, y]: Point, i: number) => {
    const phase = period * random()
    if (t < from + 0.4 * phase) return null
    // 37 * i % 10 runs through all ten digits, so the sizes vary from 0.7 to 1.15 of `size`
    // without a visible order: point 1 gets 7, a factor of 1.05.
    const own = size * (0.7 + (0.5 * ((37 * i) % 10)) / 10)
    // `wrap` turns the time into a second within the point's own period. The sparkle takes the
    // first 0.6 of it, so with a period of 1.6 the point then stays dark for a second.
    return <Sparkle key={i} x={x} y={y} size={own} t={wrap(t - from - phase, period)} at={0} len={0.6} />
  }
  return <g>{pts.map(glint)}</g>
}

// ---- Canvas layers. Their seconds are frames at 30 a second.

type SheetProps = { frame: number; draw: (pen: CanvasRenderingContext2D, t: number) => void; style: CSSProperties }

export function Sheet({ frame, draw, style }: SheetProps) {
  // The hook has to stand before the early return, because React needs the same hooks in the same
  // order on every render.
  const canvas = useCanvas(frame, pen => draw(pen, frame / 30))
  if (style.opacity === 0) return null
  return (
    <canvas
      ref={canvas}
      width={W}
      height={H}
      style={{ ...FULL, width: "100%", height: "100%", pointerEvents: "none", ...style }}
    />
  )
}

export function dot(pen: CanvasRenderingContext2D, x: number, y: number, r: number, color: string) {
  pen.fillStyle = color
  pen.beginPath()
  pen.arc(x, y, r, 0, 2 * Math.PI)
  pen.fill()
}

type SnowProps = {
  frame: number
  amount?: number
  wind?: number
  seed?: number
  region?: readonly [x: number, y: number, width: number, height: number]
  opacity?: number
  size?: number
}

export function Snow({ frame, amount = 1, wind = 40, seed = 3, region, opacity = 1, size = 1 }: SnowProps) {
  const draw = (pen: CanvasRenderingContext2D, t: number) => {
    if (region) {
      pen.beginPath()
      pen.rect(...region)
      pen.clip()
    }
    // Seeding again for every frame gives each flake the same start, depth and phase. Its place
    // then follows from `t` alone, so frames can be drawn in any order.
    const random = seeded(seed)
    // Flakes are added in a fixed order, so raising `amount` leaves those already falling where
    // they are. At 0.5 there are 171.
    for (let i = 0; i < 340 && i / 340 <= amount; i++) {
      const [x0, y0, depth, phase] = [W * random(), H * random(), random(), 6.28 * random()]
      const sway = Math.sin(t * (0.6 + depth) + phase) * (10 + 26 * depth)
      // The range is 40 pixels wider than the frame and starts at -20, so a flake jumps to the
      // other side while it is out of sight.
      const x = wrap(x0 + wind * (0.4 + depth) * t + sway, W + 40) - 20
      // Near flakes fall faster: from 40 pixels a second at depth 0 up to 150 at depth 1. Their
      // radius grows in the same way, from 0.8 to 4.
      const y = wrap(y0 + (40 + 110 * depth ** 2) * t, H + 40) - 20
      const r = (0.8 + 3.2 * depth ** 2) * size
      dot(pen, x, y, r, `rgba(240,245,255,${0.25 + 0.55 * depth})`)
      if (depth > 0.8) dot(pen, x, y, 2.4 * r, "rgba(240,245,255,0.12)")
    }
  }
  return <Sheet frame={frame} draw={draw} style={{ opacity }} />
}

type HairFlowProps = {
  frame: number
  x: number
  top: number
  len: number
  width?: number
  p?: number
  seed?: number
  opacity?: number
  color?: string
}

/** A lock of long hair with a wave running down it. */
export function HairFlow({
  frame,
  x,
  top,
  len,
  width = 220,
  p = 1,
  seed = 4,
  opacity = 1,
  color = "150,92,48",
}: HairFlowProps) {
  const draw = (pen: CanvasRenderingContext2D, t: number) => {
    const length = len * clamp(p)
    if (length <= 2) return
    const random = seeded(seed)
    // The strands are built once and stroked twice, so that the dark lock and its shine follow the
    // same curve. Another call to `random` in here would change every strand after it.
    const strands = Array.from({ length: 46 }, () => {
      const [across, phase, sway] = [random() - 0.5, 6.28 * random(), 10 + 22 * random()]
      const [thickness, shade] = [0.8 + 2.2 * random(), random()]
      const line = new Path2D()
      line.moveTo(x + across * 0.55 * width, top)
      for (let k = 1; k <= 24; k++) {
        const v = k / 24
        // The swing grows from the root to the tip, from about 0.3 to 1.3 times `sway`.
        const wave = Math.sin(7 * v + 1.6 * t + phase) * sway * (0.3 + v)
        // The lock widens on its way down, from 0.55 of `width` at the root to 1.25 at the tip,
        // before the wave is added.
        line.lineTo(x + across * width * (0.55 + 0.7 * v) + wave, top + length * v)
      }
      return { line, thickness, shade }
    })
    // Fine strands alone read as scratches on the picture: they are the shine on broad, dark locks.
    const [red, green, blue] = color.split(",").map(Number)
    // All the broad locks are drawn before any shine. In a single loop, a later lock would cover
    // the shine of the earlier ones.
    for (const { line, thickness, shade } of strands) {
      const dark = 0.5 + 0.35 * shade
      pen.strokeStyle = `rgb(${dark * red},${0.75 * dark * green},${0.75 * dark * blue})`
      // At the default width of 220 the locks are 14 to 23 pixels broad, against 0.8 to 3 for the
      // shine.
      pen.lineWidth = 0.05 * width + 4 * thickness
      pen.stroke(line)
    }
    for (const { line, thickness, shade } of strands) {
      const bright = 0.75 + 0.5 * shade
      pen.strokeStyle = `rgba(${bright * red + 20},${bright * green},${bright * blue},${0.15 + 0.35 * shade})`
      pen.lineWidth = thickness
      pen.stroke(line)
    }
    // The lock fades out towards both ends.
    const ends = pen.createLinearGradient(0, top, 0, top + length)
    // `at % 1` is 0 for both 0 and 1, so the two ends are transparent, and the lock is solid from
    // 12% to 70% of its length.
    for (const at of [0, 0.12, 0.7, 1]) ends.addColorStop(at, at % 1 ? "#000" : "transparent")
    // In this mode the fill adds no colour: it keeps what is already drawn only where the gradient
    // is opaque. It works on the whole canvas, so anything else on the same sheet would be erased
    // too.
    pen.globalCompositeOperation = "destination-in"
    pen.fillStyle = ends
    pen.fillRect(0, 0, W, H)
    // Puts back the normal mode, so that later strokes on this pen add colour again.
    pen.globalCompositeOperation = "source-over"
  }
  return <Sheet frame={frame} draw={draw} style={{ opacity }} />
}

// ---- Things of metal

const stopsOf = (colors: Record<number, string>) =>
  Object.entries(colors).map(([percent, color]) => (
    <stop key={percent} offset={Number(percent) / 100} stopColor={color} />
  ))

/** The gradients that coins, clocks, chains and scissors name: put it at the head of their layer. */
export function Defs() {
  // `Coin`, `Clock` and `ChainLinks` reach these gradients by id, so a new name here must be
  // changed there too. JavaScript lists whole-number keys in rising order, so the stops come out
  // in the order a gradient needs.
  return (
    <defs>
      <radialGradient id="cu" cx="38%" cy="32%" r="75%">
        {stopsOf({ 0: "#f0b27c", 45: "#b86a3c", 100: "#5e2f17" })}
      </radialGradient>
      <radialGradient id="ag" cx="36%" cy="30%" r="78%">
        {stopsOf({ 0: "#ffffff", 40: "#c9ccd2", 100: "#62666e" })}
      </radialGradient>
      <radialGradient id="au" cx="35%" cy="30%" r="80%">
        {stopsOf({ 0: "#fff3c4", 35: "#e2ad4c", 75: "#9a6420", 100: "#5a3510" })}
      </radialGradient>
      <radialGradient id="dial" cx="45%" cy="40%" r="70%">
        {stopsOf({ 0: "#fdf8ec", 80: "#efe2c6", 100: "#cdb98f" })}
      </radialGradient>
      <radialGradient id="wood" cx="40%" cy="35%" r="80%">
        {stopsOf({ 0: "#7a4a2a", 70: "#3e2412", 100: "#1e1008" })}
      </radialGradient>
      <linearGradient id="pt" x1="0" y1="0" x2="1" y2="1">
        {stopsOf({ 0: "#ffffff", 50: "#b9c2cc", 100: "#6d7682" })}
      </linearGradient>
      <linearGradient id="blade" x1="0" y1="0" x2="0" y2="1">
        {stopsOf({ 0: "#f4f6f8", 50: "#9aa3ad", 100: "#4c535c" })}
      </linearGradient>
    </defs>
  )
}

/** A head in profile, for a coin of radius 100. */
const RELIEF =
  "M-26 54C-20 36-24 26-36 12C-52-12-38-50-4-52C20-54 34-38 34-20L44 0L35 4C38 20 32 30 16 28C14 38 20 46 26 54Q0 62-26 54Z"

type CoinProps = { x: number; y: number; r: number; kind?: "penny" | "silver"; rot?: number; opacity?: number }

/**
 * Every measure is a fraction of `r`, and the head is scaled by `r / 100`, so a coin keeps its
 * proportions at any size.
 */
export function Coin({ x, y, r, kind = "penny", rot = 0, opacity = 1 }: CoinProps) {
  const [metal, rim] = kind === "penny" ? ["url(#cu)", "#4a2210"] : ["url(#ag)", "#4d5158"]
  return (
    <g transform={`translate(${x} ${y}) rotate(${rot})`} opacity={opacity}>
      <circle cx={0.12 * r} cy={0.18 * r} r={1.02 * r} fill="rgba(0,0,0,.45)" />
      <circle r={r} fill={metal} stroke={rim} strokeWidth={0.06 * r} />
      <circle r={0.8 * r} fill="none" stroke="rgba(255,255,255,.28)" strokeWidth={0.05 * r} />
      <circle
        r={0.8 * r}
        fill="none"
        stroke="rgba(0,0,0,.25)"
        strokeWidth={0.03 * r}
        strokeDasharray={`${0.05 * r} ${0.07 * r}`}
      />
      <path
        d={RELIEF}
        transform={`scale(${r / 100})`}
        fill="rgba(0,0,0,.16)"
        stroke="rgba(255,255,255,.18)"
        strokeWidth={3}
      />
    </g>
  )
}

/**
 * Twelve comes first because the index times 30 degrees gives the place, and 0 degrees is the top.
 */
const NUMERALS = ["XII", "I", "II", "III", "IIII", "V", "VI", "VII", "VIII", "IX", "X", "XI"]

type Dial = { cx: number; cy: number; r: number }
type ClockProps = Dial & {
  h: number
  m: number
  s: number
  kind?: "pocket" | "wall"
  opacity?: number
  ghost?: boolean
  open?: number
}

/** The point at `reach` radii from the centre, `degrees` clockwise from twelve. */
function onDial({ cx, cy, r }: Dial, degrees: number, reach: number): Point {
  // Sine goes to x and cosine to y, with a minus because y grows downwards in SVG. At 90 degrees
  // the point lies straight to the right, at three o'clock.
  const angle = (degrees * Math.PI) / 180
  return [cx + Math.sin(angle) * reach * r, cy - Math.cos(angle) * reach * r]
}

/**
 * The result is spread straight into a `line`. A negative `from` starts beyond the centre, which
 * gives the second hand its short tail.
 */
function ray(dial: Dial, degrees: number, from: number, to: number, width: number) {
  const [[x1, y1], [x2, y2]] = [onDial(dial, degrees, from), onDial(dial, degrees, to)]
  return { x1, y1, x2, y2, strokeWidth: width * dial.r }
}

/** A pocket watch or a wall clock; as a `ghost`, only the dashed outline of the watch. */
export function Clock({ h, m, s, kind = "pocket", opacity = 1, ghost = false, open = 1, ...dial }: ClockProps) {
  if (opacity <= 0) return null
  const { cx, cy, r } = dial
  if (ghost) {
    return (
      <g opacity={opacity} fill="none" stroke={GOLD} strokeWidth={3} strokeDasharray="10 9">
        <circle cx={cx} cy={cy} r={1.12 * r} />
        <circle cx={cx} cy={cy - 1.3 * r} r={0.16 * r} />
        <circle cx={cx} cy={cy} r={0.9 * r} strokeDasharray="3 10" />
      </g>
    )
  }
  const glass = `M${cx - 0.7 * r} ${cy - 0.55 * r}A${0.95 * r} ${0.95 * r} 0 0 1 ${cx + 0.35 * r} ${cy - 0.88 * r}`
  // The order is the stacking: shadow, case, face, hands, glass. The hour hand moves on with the
  // minutes, so 14:30 puts it at (2 + 0.5) * 30 = 75 degrees. `open` only sets how strongly the
  // glass shines.
  return (
    <g opacity={opacity}>
      <circle cx={cx + 0.08 * r} cy={cy + 0.14 * r} r={1.2 * r} fill="rgba(0,0,0,.45)" />
      {kind === "pocket" ? <PocketCase {...dial} /> : <WallCase {...dial} />}
      <ClockFace {...dial} />
      <line {...ray(dial, ((h % 12) + m / 60) * 30, 0, 0.46, 0.05)} stroke="#1c2740" strokeLinecap="round" />
      <line {...ray(dial, (m + s / 60) * 6, 0, 0.72, 0.032)} stroke="#1c2740" strokeLinecap="round" />
      <line {...ray(dial, s * 6, -0.16, 0.8, 0.012)} stroke="#9b2c1e" strokeLinecap="round" />
      <circle cx={cx} cy={cy} r={0.04 * r} fill="#1c2740" />
      <circle cx={cx} cy={cy} r={0.018 * r} fill={GOLD} />
      <path
        d={glass}
        fill="none"
        stroke="rgba(255,255,255,.45)"
        strokeWidth={0.05 * r}
        strokeLinecap="round"
        opacity={0.5 * open}
      />
    </g>
  )
}

/**
 * The gold disc is larger than the face that is drawn over it, so only a rim of it stays visible.
 */
function PocketCase({ cx, cy, r }: Dial) {
  return (
    <>
      <circle cx={cx} cy={cy - 1.32 * r} r={0.17 * r} fill="none" stroke="url(#au)" strokeWidth={0.07 * r} />
      <rect x={cx - 0.1 * r} y={cy - 1.22 * r} width={0.2 * r} height={0.16 * r} rx={0.04 * r} fill="url(#au)" />
      <circle cx={cx} cy={cy} r={1.13 * r} fill="url(#au)" stroke="#5a3510" strokeWidth={0.02 * r} />
      <circle cx={cx} cy={cy} r={r} fill="none" stroke="rgba(255,240,200,0.6)" strokeWidth={0.025 * r} />
    </>
  )
}

function WallCase({ cx, cy, r }: Dial) {
  return (
    <>
      <circle cx={cx} cy={cy} r={1.16 * r} fill="url(#wood)" stroke="#120904" strokeWidth={0.02 * r} />
      <circle cx={cx} cy={cy} r={1.02 * r} fill="none" stroke="url(#au)" strokeWidth={0.06 * r} />
    </>
  )
}

function ClockFace(dial: Dial) {
  const { cx, cy, r } = dial
  // Every fifth tick is an hour: it starts further in and is more than twice as thick.
  const tick = (i: number) => (i % 5 ? ray(dial, i * 6, 0.86, 0.92, 0.007) : ray(dial, i * 6, 0.8, 0.92, 0.018))
  const numeral = (text: string, i: number) => {
    const [x, y] = onDial(dial, i * 30, 0.66)
    // The limit of 0.3 radii narrows only long numerals such as VIII. The baseline is set 0.065
    // radii below the point, so that the numeral sits around it and not on top of it.
    const style = { size: 0.17 * r, fill: "#231a12", shadow: false, maxWidth: 0.3 * r }
    return <Type key={text} id={`numeral${i}`} text={text} x={x} y={y + 0.065 * r} align="middle" {...style} />
  }
  return (
    <>
      <circle cx={cx} cy={cy} r={0.97 * r} fill="url(#dial)" />
      {Array.from({ length: 60 }, (_, i) => (
        <line key={i} {...tick(i)} stroke="#2a2018" />
      ))}
      {NUMERALS.map(numeral)}
    </>
  )
}

/** The centres and directions of links that lie `pitch` apart along a line of points. */
export function linksAlong(pts: readonly Point[], pitch: number) {
  // `reached[i]` is the length of the line up to point i: 0, 30 and 65 for a corner of 30 and 35.
  // At least two points are needed, since each link lies on a stretch between two.
  const reached = [0]
  for (let i = 1; i < pts.length; i++) {
    reached.push(reached[i - 1] + Math.hypot(pts[i][0] - pts[i - 1][0], pts[i][1] - pts[i - 1][1]))
  }
  const last = pts.length - 1
  return Array.from({ length: Math.floor(reached[last] / pitch) + 1 }, (_, k) => {
    // Finds the end of the stretch that holds link k. Index 0 is skipped because the stretch
    // begins at `j - 1`, and the last point is always accepted in case rounding puts the link a
    // hair beyond the end.
    const j = reached.findIndex((length, i) => i === last || (i > 0 && length >= k * pitch))
    const [[x0, y0], [x1, y1]] = [pts[j - 1], pts[j]]
    // The part of the stretch that is covered: a link at 40 on the corner above is (40 - 30) / 35
    // = 0.29 along the second one. The floor of 1e-6 avoids a division by zero where two points
    // coincide.
    const q = (k * pitch - reached[j - 1]) / Math.max(1e-6, reached[j] - reached[j - 1])
    return { x: mix(x0, x1, q), y: mix(y0, y1, q), turn: (Math.atan2(y1 - y0, x1 - x0) * 180) / Math.PI }
  })
}

type ChainLinksProps = {
  pts: readonly Point[]
  link?: number
  p?: number
  shine?: number
  opacity?: number
  width?: number
}

/** The platinum chain, laid link by link up to `p`. `shine` is the place of a highlight along it, from 0 to 1. */
export function ChainLinks({ pts, link = 28, p = 1, shine = -1, opacity = 1, width = 5 }: ChainLinksProps) {
  if (p <= 0 || opacity <= 0) return null
  const links = linksAlong(pts, link)
  const count = links.length - 1
  // The first link shows as soon as `p` is above 0, and the last one at 1: of 4 links, 2 lie there
  // at 0.5. Open rings and flat bars take turns, and both are longer than the pitch, so neighbours
  // overlap like a real chain.
  return (
    <g opacity={opacity} style={{ filter: "drop-shadow(0 3px 6px rgba(0,0,0,.6))" }}>
      {links.slice(0, Math.floor(count * clamp(p)) + 1).map(({ x, y, turn }, k) => {
        // The highlight falls off as a bell curve: a ninth of the chain away from `shine` it is
        // down to 0.37, and below 0.05 it is not drawn at all. A negative `shine` turns it off.
        const lit = shine >= 0 ? Math.exp(-(((k / Math.max(1, count) - shine) * 9) ** 2)) : 0
        return (
          <g key={k} transform={`translate(${x} ${y}) rotate(${turn})`}>
            {k % 2 ? (
              <rect
                x={-0.6 * link}
                y={-0.55 * width}
                width={1.2 * link}
                height={1.1 * width}
                rx={0.55 * width}
                fill="url(#pt)"
              />
            ) : (
              <ellipse rx={0.62 * link} ry={0.34 * link} fill="none" stroke="url(#pt)" strokeWidth={width} />
            )}
            {lit > 0.05 && (
              <ellipse
                rx={0.5 * link}
                ry={0.3 * link}
                fill="#fff"
                opacity={0.85 * lit}
                style={{ filter: "blur(3px)" }}
              />
            )}
          </g>
        )
      })}
    </g>
  )
}
