// What the scenes of the archer and the ten suns share: timing and pictures, brush lettering and seals, the sun-birds
// with the arrows and feathers, and the weather.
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
  useCanvas,
  useScene,
} from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

declare const meta: SceneMeta
/** The module's own pictures, and the outlines of the characters that its own texts draw. */
declare const MEDIA: Record<string, string>
declare const GLYPHS: Record<string, string>

export const W = 1920
export const H = 1080

export const RED = "#e8402c"
export const GOLD = "#ffc93c"
export const AMBER = "#ff9f1c"
export const INK = "#2a1a10"
export const PAPER = "#fff4e0"

/**
 * Starts and ends with no speed, so a fade or move built on it has no visible jerk; 0.25 gives
 * 0.0625 × 2.5 = 0.156. Input outside 0 to 1 is held at the ends.
 */
export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Quick at first, then settling: half the time already covers 0.875 of the way.
 */
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/** Overshoots on its way from 0 to 1. */
export const outBack = (v: number) => 1 + 3.2 * (clamp(v) - 1) ** 3 + 2.2 * (clamp(v) - 1) ** 2
/**
 * `p` is not clamped, so a share outside 0 to 1 runs past `a` or `b`.
 */
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** Rises from second `a` and falls from second `b`, each over `f` seconds. */
export const win = (t: number, a: number, b: number, f = 0.25) => sm((t - a) / f) * (1 - sm((t - b) / f))
/**
 * The smaller of the two fades counts, so a scene shorter than both together peaks below 1 instead
 * of jumping.
 */
export const fadeEdges = (t: number, dur: number, inS = 0.15, outS = 0.15) =>
  Math.min(sm(t / inS), sm((dur - t) / outS))
/** At a cut the picture gets darker, but never black: the film would flicker. */
export const dimmed = (share: number) => 0.55 + 0.45 * share
/**
 * `make` runs in index order. Callers that draw random numbers in it depend on that, since another
 * order would hand the numbers to other items. The comma in `<T,>` keeps the type parameter from
 * being read as a tag.
 */
export const times = <T,>(count: number, make: (i: number) => T) => Array.from({ length: count }, (_, i) => make(i))
export const rad = (degrees: number) => (degrees * Math.PI) / 180

/** How far a decaying tremble has moved the picture. */
export function tremble(t: number, at: number, power = 14, len = 0.45): readonly [dx: number, dy: number] | undefined {
  // The strength falls in a straight line to 0 at `len`, so the picture comes to rest without a
  // jump. At the first instant the sine is 0 and the cosine 1: with a power of 14 the move is 0
  // across and 14 × 0.7 = 9.8 down.
  const d = t - at
  if (d < 0 || d > len) return undefined
  const k = (1 - d / len) * power
  return [Math.sin(90 * d) * k, Math.cos(70 * d) * k * 0.7]
}

/** The same as a CSS translation of a whole scene. */
export function shake(t: number, at: number, power = 14, len = 0.45): string | undefined {
  // Outside the tremble the result stays undefined, which leaves the element without a transform.
  const move = tremble(t, at, power, len)
  return move && `translate(${move.map(length => `${length.toFixed(2)}px`).join(", ")})`
}

// Words and params

/** Every beat hangs on the narration, with a second to fall back on when the words have been changed. */
export function cues(input: SceneInput) {
  const s = useScene(input)
  const dur = s.seconds
  return {
    s,
    t: s.t,
    dur,
    // An empty phrase goes straight to the fallback. `??` rather than `||` keeps a cue that falls
    // on second 0.
    at: (phrase: string, fallback = 0) => (phrase ? (s.cue(phrase) ?? fallback) : fallback),
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    endAll: (fallback = dur) => s.sentence(Number.MAX_SAFE_INTEGER)?.end ?? fallback,
  }
}

/**
 * A default is found only where the param is described by an object; a param given in another
 * form, or not described, yields undefined.
 */
export function declared(key: string): unknown {
  const spec = meta.params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/**
 * A string from the input wins even when it is empty, so a text can be switched off. Other types
 * are ignored in favour of the declared default, which is turned into a string.
 */
export function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(declared(key) ?? "")
}

/**
 * Unlike an empty string in `txt`, an empty array counts as not given and brings back the declared
 * list. Callers get an array in either case, but its entries are unchecked.
 */
export function list({ params }: SceneInput, key: string): readonly unknown[] {
  const value = params[key]
  if (Array.isArray(value) && value.length) return value
  const usual = declared(key)
  return Array.isArray(usual) ? usual : []
}

/**
 * Takes its fallback from the caller and does not look at the declared default.
 */
export const mode = ({ params }: SceneInput, fallback: string) =>
  typeof params.mode === "string" ? params.mode : fallback

/** A scene's own asset replaces a painted picture. */
export function slot(input: SceneInput, name: string): SceneAsset | undefined {
  // The result is undefined when neither source has the name; `Plate` then paints a plain gradient
  // in place of the picture.
  return assets(input)[name] ?? (MEDIA[name] ? { src: MEDIA[name], kind: "image" } : undefined)
}

// The stage

export const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: "100%", height: "100%" }

/**
 * The root of every scene: a stage of 1920 × 1080, scaled into the frame. At its own size it is not transformed, since a
 * transformed picture is not drawn alike each time.
 */
export function Stage({ input, opacity = 1, moved, children }: StageProps) {
  // The smaller ratio lets the whole stage fit and centres it. A frame of 1080 × 1080 gives
  // min(0.5625, 1) = 0.5625, so the stage is 1080 × 607.5 and starts 236.25 from the top. The
  // offsets are reckoned for scaling from the top left corner, hence the `transformOrigin` below.
  const fit = Math.min(input.width / W, input.height / H)
  const place = `translate(${(input.width - W * fit) / 2}px, ${(input.height - H * fit) / 2}px) scale(${fit})`
  const isItsSize = input.width === W && input.height === H
  const stage: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H, overflow: "hidden" }
  return (
    <div style={{ ...FULL, overflow: "hidden", background: INK, opacity }}>
      <div style={{ ...stage, transform: isItsSize ? undefined : place, transformOrigin: "0 0" }}>
        <div style={{ ...FULL, transform: moved }}>{children}</div>
      </div>
    </div>
  )
}
/**
 * `moved` is a CSS transform, such as `shake` returns. It acts inside the scaled stage, so its
 * lengths are stage units, and what it pushes over the edge is cut off.
 */
export type StageProps = { input: SceneInput; opacity?: number; moved?: string; children: ReactNode }

/** Scale and shift. */
export type View = readonly [scale: number, x: number, y: number]
/**
 * `p` is the progress of the camera from `from` to `to`, eased inside `Plate`.
 */
export type PlateProps = {
  picture?: SceneAsset
  frame: number
  p: number
  from?: View
  to?: View
  opacity?: number
  /** Two percentages: what the scale leaves in its place. */
  origin?: string
  /**
   * Added to the place after scaling, in stage units. It takes the pair from `tremble` as it is,
   * and undefined means no shift.
   */
  shift?: readonly [dx: number, dy: number]
  children?: ReactNode
}

/** The picture of a scene and what rides on it. The camera's move is laid out as a box of another size. */
export function Plate({
  picture,
  frame,
  p,
  from = [1.03, 0, 0],
  to = [1.1, -20, -10],
  opacity = 1,
  ...rest
}: PlateProps) {
  if (opacity <= 0) return null
  const { origin = "50% 50%", shift = [0, 0], children } = rest
  const k = easeInOut(p)
  // Scale, x and y share one eased progress, so zoom and drift start and stop together.
  const [s, x, y] = [0, 1, 2].map(i => mix(from[i], to[i], k))
  // `origin` must be two percentages: a keyword such as "center" would parse to NaN and spoil the
  // position.
  const [px, py] = origin.split(" ").map(share => Number.parseFloat(share) / 100)
  // Enlarging a box pushes its right and bottom edges out, so the box is moved back by the share
  // that `origin` names. With the default end view, s = 1.1 and x = -20: 0.5 × 1920 × -0.1 - 20 =
  // -116, while the box is 2112 wide and still reaches 1996, past the right edge.
  const left = px * W * (1 - s) + x + shift[0]
  const top = py * H * (1 - s) + y + shift[1]
  return (
    <div style={{ ...FULL, overflow: "hidden", opacity }}>
      <div style={{ position: "absolute", left, top, width: W * s, height: H * s }}>
        {picture ? (
          <Media asset={picture} frame={frame} fit="cover" style={FULL} />
        ) : (
          <div style={{ ...FULL, background: "linear-gradient(#ffe2b8, #f6a55a 60%, #c89a68)" }} />
        )}
        {children}
      </div>
    </div>
  )
}

/**
 * Drawings use stage coordinates whatever the size of the box around them. Inside a `Plate` the
 * drawing therefore grows and drifts with the picture, and a point keeps its spot on it.
 */
export function Svg({ style, children }: { style?: CSSProperties; children: ReactNode }) {
  return (
    <svg
      viewBox={`0 0 ${W} ${H}`}
      preserveAspectRatio="none"
      style={{ ...FULL, overflow: "visible", ...style }}
      aria-hidden="true"
    >
      {children}
    </svg>
  )
}

/** What every drawing of suns, feathers, flashes and seals fills itself with. */
export function Defs() {
  // The offset serves as the React key, so the offsets within one gradient must differ.
  const stops = (...colours: (readonly [offset: number, colour: string, opacity?: number])[]) =>
    colours.map(([offset, colour, opacity = 1]) => (
      <stop key={offset} offset={offset} stopColor={colour} stopOpacity={opacity} />
    ))
  // The shapes refer to these by id, so `Defs` has to be in the same document as the birds,
  // feathers, flashes and seals. Renaming an id here means changing the `url(#…)` that uses it.
  // The fixed noise seed keeps the rough edge of a seal from changing between frames.
  return (
    <defs>
      <filter id="rough">
        <feTurbulence type="fractalNoise" baseFrequency="0.035" numOctaves="2" seed="7" result="n" />
        <feDisplacementMap in="SourceGraphic" in2="n" scale="7" xChannelSelector="R" yChannelSelector="G" />
      </filter>
      <radialGradient id="sunGlow">
        {stops([0, "#fff6c8", 0.95], [0.35, GOLD, 0.55], [0.7, AMBER, 0.16], [1, "#ff7a1c", 0])}
      </radialGradient>
      <radialGradient id="sunBody" cx="0.42" cy="0.38" r="0.7">
        {stops([0, "#fff7d6"], [0.45, "#ffd84f"], [1, "#ff9a2e"])}
      </radialGradient>
      <radialGradient id="flash">{stops([0, "#ffffff"], [0.3, "#fff3b8", 0.9], [1, GOLD, 0])}</radialGradient>
      <linearGradient id="feather" x2="0" y2="1">
        {stops([0, "#fff3b0"], [0.5, GOLD], [1, "#ff8c22"])}
      </linearGradient>
    </defs>
  )
}

/**
 * Clear in the middle and out to 52% of the radius, then darkening to `dark` at the corners.
 */
export const Finish = ({ dark = 0.38 }: { dark?: number }) => (
  <div style={{ ...FULL, background: `radial-gradient(transparent 52%, rgba(40,20,8,${dark}))` }} />
)

export type NoteProps = {
  text: string
  x: number
  y: number
  size?: number
  color?: string
  opacity?: number
  align?: "left" | "center"
  fonts: Fonts
}

export function Note({
  text,
  x,
  y,
  size = 30,
  color = "rgba(255,244,224,.92)",
  opacity = 1,
  align = "left",
  fonts,
}: NoteProps) {
  if (!text || opacity <= 0) return null
  // A centred note spans the whole stage and ignores `x`.
  const place: CSSProperties = align === "center" ? { left: 0, width: W, textAlign: "center" } : { left: x }
  const type: CSSProperties = { fontFamily: fonts.text, fontSize: size, fontWeight: 600, whiteSpace: "nowrap" }
  const shadow = "0 2px 10px rgba(40,20,8,.7)"
  return (
    <div
      style={{
        position: "absolute",
        top: y,
        ...place,
        ...type,
        color,
        opacity,
        textShadow: shadow,
        letterSpacing: isLatin(text) ? 1 : 4,
      }}
    >
      {text}
    </div>
  )
}

// Brush lettering and seals

export const SERIF = 'Georgia, "Times New Roman", "Noto Serif", serif'
/** For a character that the module has no outline of. */
export const KAI =
  '"Kaiti SC", STKaiti, KaiTi, "楷体", BiauKai, "Kaiti TC", "AR PL UKai CN", "Songti SC", STSong, SimSun, "LXGW WenKai", "Noto Serif CJK SC", "Source Han Serif SC", serif'

/**
 * One character from U+3400 to U+9FFF is enough to make a text not Latin. The name covers more
 * than Latin letters: digits, an empty text, and kana or hangul also pass and take the route of
 * one sweeping line.
 */
export const isLatin = (text: string) => !/[\u3400-\u9fff]/.test(text)

/** By the class of a letter, how far it moves the line on. The first that fits counts. */
export const ADVANCES: readonly (readonly [letters: RegExp, em: number])[] = [
  [/ /, 0.25],
  [/[MW]/, 0.95],
  [/[A-Z]/, 0.74],
  [/[il.,'’:;!|·]/, 0.3],
  [/[mw]/, 0.86],
  [/[0-9]/, 0.62],
]

/**
 * An estimate that needs no font, so it is the same on any machine. The spacing is added after the
 * last letter too. With a size of 1 the result is in ems, which is how the seal and the counter
 * use it to fit their texts.
 */
export const latinWidth = (text: string, size: number, spacing = 0) =>
  [...text].reduce((sum, letter) => {
    // The order of the table matters: M meets its own class of 0.95 before the general one for
    // capitals. Letters without a class, mostly small ones, take 0.58.
    const em = ADVANCES.find(([letters]) => letters.test(letter))?.[1] ?? 0.58
    return sum + spacing + size * em
  }, 0)

export type BrushProps = {
  text: string
  x: number
  y: number
  /** The edge of a character's box. */
  size: number
  fill?: string
  p?: number
  /**
   * `vertical` and `gap` matter to `Characters` only, and `maxWidth` to `LatinLine` only; the
   * other branch ignores them.
   */
  vertical?: boolean
  /** Unique among the letterings of a frame. */
  id: string
  /**
   * The step from one character to the next in a horizontal line, as a share of `size`.
   */
  gap?: number
  shadow?: boolean
  align?: "start" | "middle" | "end"
  maxWidth?: number
  stroke?: string
}

/**
 * The share of the line's width that lies to the left of `x`.
 */
export const ALIGNED = { start: 0, middle: 0.5, end: 1 }

/** Text as a brush writes it: Chinese character by character, other scripts in one sweep. */
export function Brush({ text, p = 1, shadow = true, ...rest }: BrushProps) {
  if (!text || p <= 0) return null
  // The shadow belongs to the group around the clipped or masked text, so it follows just the part
  // written so far.
  const style = shadow ? { filter: "drop-shadow(0 5px 12px rgba(42,20,8,.45))" } : undefined
  return (
    <g style={style}>
      {isLatin(text) ? <LatinLine text={text} p={p} {...rest} /> : <Characters text={text} p={p} {...rest} />}
    </g>
  )
}

/** Every machine has another serif: the line is always as long as it was reckoned. */
export function LatinLine({
  text,
  x,
  y,
  size,
  fill = PAPER,
  p = 1,
  id,
  align = "start",
  maxWidth = 0,
  stroke,
}: BrushProps) {
  // The letters are set at 0.62 of `size`, since `size` is the height of a box as for a Chinese
  // character.
  const natural = latinWidth(text, size * 0.62, size * 0.01)
  // Shrinks a line that is too long but does not stretch a short one; a `maxWidth` of 0 sets no
  // limit. A natural width of 1000 with a limit of 800 gives 0.8.
  const k = maxWidth && natural > maxWidth ? maxWidth / natural : 1
  // Font, spacing and width take the same factor, so the reckoned width still belongs to the font.
  const [font, spacing, width] = [size * 0.62 * k, size * 0.01 * k, natural * k]
  const left = x - width * ALIGNED[align]
  // Sets the letters about the middle of the box. For a size of 100 the font is 62 and the
  // baseline lies 50 + 22.32 = 72.32 below `y`.
  const baseline = y + size * 0.5 + font * 0.36
  const type = { fontFamily: SERIF, fontWeight: 700, fontSize: font, letterSpacing: spacing }
  const outline = stroke
    ? { stroke, strokeWidth: font * 0.06, paintOrder: "stroke", strokeLinejoin: "round" as const }
    : {}
  // The clip grows to the right with `p` and uncovers the finished line. It reaches 0.3 of the
  // font size beyond both ends, so that overhanging strokes are not cut. It is found by id: two
  // letterings with the same `id` would get each other's clip. `textLength` makes the browser fit
  // its own font to the reckoned width.
  return (
    <>
      <clipPath id={`${id}-clip`}>
        <rect
          x={left - 0.3 * font}
          y={baseline - 1.1 * font}
          width={(width + 0.6 * font) * clamp(p)}
          height={1.5 * font}
        />
      </clipPath>
      <text
        x={left}
        y={baseline}
        textLength={width}
        lengthAdjust="spacingAndGlyphs"
        fill={fill}
        clipPath={`url(#${id}-clip)`}
        style={type}
        {...outline}
      >
        {text}
      </text>
    </>
  )
}

/** Five passes of a broad brush, from the top left to the bottom right of a character's box. */
export const SWEEP = `M${[80, 320, 550, 790, 1030].map(y => `-80 ${y}L1040 ${y}`).join("L")}`

/**
 * Draws each character in a box of 1000 units scaled to `size`, behind a mask that a broad stroke
 * along `SWEEP` opens. The stroke is 255 wide and its passes lie at most 240 apart, so they
 * overlap and a finished character has no gaps.
 */
export function Characters({
  text,
  x,
  y,
  size,
  fill = PAPER,
  p = 1,
  vertical = false,
  id,
  gap = 0.96,
  align = "start",
  stroke,
}: BrushProps) {
  // Spreading splits by code point, so a character stored as a surrogate pair stays whole.
  const characters = [...text]
  // The last character adds its full size, not its step: three at a size of 100 take (2 × 0.96 +
  // 1) × 100 = 292.
  const total = ((characters.length - 1) * gap + 1) * size
  // In a vertical line `x` is the left edge of the column, and `align` has no effect.
  const left = vertical ? x : x - total * ALIGNED[align]
  // The width is in units of the 1000 box, so at a size of 100 it is 6. The fill is painted over
  // the stroke, which leaves its outer half in sight.
  const outline = stroke ? { stroke, strokeWidth: 60, strokeLinejoin: "round" as const } : {}
  return characters.map((character, i) => {
    // The characters are written one after the other, sharing `p` equally. With four characters
    // and p = 0.6 the product is 2.4, so the first two are complete, the third is at 0.4 and the
    // fourth is not drawn yet.
    const q = clamp(p * characters.length - i)
    if (q <= 0) return null
    const [cx, cy] = vertical ? [x, y + i * size * 1.06] : [left + i * size * gap, y]
    // A character without an outline is set as text in `KAI`, at 1000 units so that it fills the
    // same box.
    const path = Object.hasOwn(GLYPHS, character) ? GLYPHS[character] : undefined
    // The sweep counts as 100 long and is one dash of 100, so the offset decides how much shows: q
    // = 0.4 gives 60 and uncovers the first 40%. The index in the mask's id keeps the characters
    // of one lettering apart.
    return (
      <g key={i} transform={`translate(${cx} ${cy}) scale(${size / 1000})`}>
        <mask id={`${id}-${i}`} maskUnits="userSpaceOnUse" x={-150} y={-150} width={1300} height={1300}>
          <path
            d={SWEEP}
            fill="none"
            stroke="#fff"
            strokeWidth={255}
            strokeLinejoin="round"
            pathLength={100}
            strokeDasharray={100}
            strokeDashoffset={100 * (1 - q)}
          />
        </mask>
        <g mask={`url(#${id}-${i})`} fill={fill}>
          {path ? (
            <>
              {stroke && <path d={path} {...outline} />}
              <path d={path} />
            </>
          ) : (
            <text
              x={500}
              y={1000}
              textAnchor="middle"
              style={{ fontFamily: KAI, fontWeight: 700, fontSize: 1000 }}
              paintOrder="stroke"
              {...outline}
            >
              {character}
            </text>
          )}
        </g>
      </g>
    )
  })
}

export type SealProps = { x: number; y: number; text: string; size?: number; p: number; id: string; color?: string }

/** Stamps down from above, slightly turned. */
export function Seal({ x, y, text, size = 110, p, id, color = RED }: SealProps) {
  if (p <= 0 || !text) return null
  // Lands upright at its own size: halfway k is 0.875, so the turn is -0.625 degrees and the scale
  // 1.175. Both kinds of seal are drawn about the origin, which makes `x` and `y` the centre. The
  // opacity is full after a third of the time.
  const k = out3(p)
  const stamp = `translate(${x} ${y}) rotate(${-5 + 5 * k}) scale(${1 + 1.4 * (1 - k)})`
  return (
    <g transform={stamp} opacity={clamp(3 * p)}>
      {isLatin(text) ? (
        <LatinSeal text={text.toUpperCase()} size={size} color={color} />
      ) : (
        <SealGrid text={text} size={size} id={id} color={color} />
      )}
    </g>
  )
}

export function LatinSeal({ text, size, color }: { text: string; size: number; color: string }) {
  // The letters are at most 0.34 of the seal high, and smaller when the word would exceed 0.82 of
  // its width. For a size of 110 and a word of 4 em, 90.2 / 4 = 22.55 beats 37.4. The 0.02 must
  // match the letter spacing below; the lower bound of 0.01 avoids dividing by zero.
  const font = Math.min(0.34 * size, (0.82 * size) / Math.max(0.01, latinWidth(text, 1, 0.02)))
  return (
    <>
      <rect
        x={-size / 2}
        y={-0.32 * size}
        width={size}
        height={0.64 * size}
        rx={0.1 * size}
        fill={color}
        filter="url(#rough)"
      />
      <text
        y={0.36 * font}
        textAnchor="middle"
        fill={PAPER}
        style={{ fontFamily: SERIF, fontWeight: 700, fontSize: font, letterSpacing: 0.02 * font }}
      >
        {text}
      </text>
    </>
  )
}

/** Read from the right, each column from top to bottom. */
export function SealGrid({ text, size, id, color }: { text: string; size: number; id: string; color: string }) {
  const characters = [...text]
  // Three or more characters stand in two columns. Four make two rows with cells of half the seal.
  const columns = characters.length > 2 ? 2 : 1
  const rows = Math.ceil(characters.length / columns)
  const cell = size / Math.max(columns, rows)
  const [left, inner] = [-size / 2, size - 12]
  return (
    <>
      <rect x={left} y={left} width={size} height={size} rx={0.12 * size} fill={color} filter="url(#rough)" />
      <rect
        x={left + 6}
        y={left + 6}
        width={inner}
        height={inner}
        rx={0.09 * size}
        fill="none"
        stroke={PAPER}
        strokeWidth={3}
        opacity={0.75}
      />
      {characters.map((character, i) => {
        // Filling starts in the rightmost column. With four characters, numbers 0 and 1 go to
        // column 1 and numbers 2 and 3 to column 0.
        const column = columns - 1 - Math.floor(i / rows)
        // 0.78 of the cell with 0.11 on either side centres the character across its cell.
        const place = { x: left + (column + 0.11) * cell, y: left + ((i % rows) + 0.1) * cell, size: 0.78 * cell }
        // Drawn complete from the start, as the stamping moves the whole seal. The index goes into
        // the id because each `Brush` here numbers its single character 0.
        return <Brush key={i} text={character} {...place} id={`${id}${i}`} shadow={false} />
      })}
    </>
  )
}

// Sun-birds, arrows and feathers

export type Mood = "happy" | "sleepy" | "worried" | "joy"
export type SunBirdProps = {
  x: number
  y: number
  r?: number
  t: number
  /** Keeps a row of birds out of step. */
  phase?: number
  mood?: Mood
  glow?: number
  /**
   * The scale of the crown; at 0 it is left out.
   */
  rays?: number
  /**
   * The strength of the wing beat; at 0 the wings are held still at 20 degrees.
   */
  flap?: number
  opacity?: number
  tilt?: number
  /**
   * Above 0 the bird gets wider and flatter: 1 makes it 1.12 of `r` wide and 0.88 high. Negative
   * values stretch it upward.
   */
  squash?: number
}

export const ORANGE = "#d9661a"

/** One ray of the crown, in radii of its bird. */
export function petal(i: number): string {
  // Long and short rays alternate by index.
  const reach = i % 2 ? 1.43 : 1.32
  const at = (radius: number, angle: number) =>
    `${(radius * Math.cos(angle)).toFixed(3)} ${(radius * Math.sin(angle)).toFixed(3)}`
  // The foot of a ray starts just outside the body's radius of 1 and spans 0.44 radians, about 25
  // degrees. The crown sets its rays 30 degrees apart, so a small gap stays between them.
  return `M${at(1.02, -0.22)}Q${at(1.2, -0.12)} ${at(reach, 0)}Q${at(1.2, 0.12)} ${at(1.02, 0.22)}Z`
}

export function SunEyes({ mood, open }: { mood: Mood; open: number }) {
  const line = { fill: "none", stroke: INK, strokeWidth: 0.07, strokeLinecap: "round" } as const
  // Sleepy and joyful eyes are curved lines and do not blink. The others are ellipses flattened by
  // `open`; worried ones get a brow whose inner end is higher. `side` mirrors the shapes.
  return [-1, 1].map(side => {
    const x = 0.3 * side
    if (mood === "sleepy") return <path key={side} d={`M${x - 0.15} -.12Q${x} .04 ${x + 0.15} -.12`} {...line} />
    if (mood === "joy") return <path key={side} d={`M${x - 0.15} -.06Q${x} -.28 ${x + 0.15} -.06`} {...line} />
    return (
      <g key={side}>
        <g transform={`translate(${x} -.12) scale(1 ${open})`}>
          <ellipse rx={0.12} ry={0.16} fill={INK} />
          <circle cx={0.04} cy={-0.06} r={0.045} fill="#fff" />
        </g>
        {mood === "worried" && <path d={`M${x + 0.16 * side} -.34L${x - 0.12 * side} -.46`} {...line} />}
      </g>
    )
  })
}

export function SunBird({ x, y, r = 56, t, phase = 0, mood = "happy", ...rest }: SunBirdProps) {
  const { glow = 1, rays = 1, flap = 1, opacity = 1, tilt = 0, squash = 0 } = rest
  if (opacity <= 0 || r <= 0) return null
  // Swings between -2 and 42 degrees at full `flap`. `phase` goes into the wings, the blink, the
  // glow and the crown with different factors, so birds with different phases differ in more than
  // one movement.
  const wing = 20 + Math.sin(11 * t + 7 * phase) * 22 * flap
  // The eyes close to 0.15 of their height for 0.12 seconds in a cycle of 3.1.
  const open = (t + 2.3 * phase) % 3.1 < 0.12 ? 0.15 : 1
  const edge = { stroke: ORANGE, strokeWidth: 0.04, strokeLinejoin: "round" } as const
  const size = `${(r * (1 + 0.12 * squash)).toFixed(3)} ${(r * (1 - 0.12 * squash)).toFixed(3)}`
  // Inside this group one unit is the bird's radius, stroke widths included. The order is the
  // layering: the body comes after crown, legs, wings and tuft and covers their roots, and the
  // face comes last. The wing on the left is a mirror image, so one angle lifts both.
  return (
    <g transform={`translate(${x} ${y}) rotate(${tilt}) scale(${size})`} opacity={opacity}>
      {glow > 0 && <circle r={2.6 * (1 + 0.05 * Math.sin(3 * t + 5 * phase))} fill="url(#sunGlow)" opacity={glow} />}
      {rays > 0 && (
        <g transform={`rotate(${18 * t + 40 * phase}) scale(${rays})`}>
          {times(12, i => (
            <path key={i} d={petal(i)} transform={`rotate(${30 * i})`} fill={i % 2 ? AMBER : GOLD} {...edge} />
          ))}
        </g>
      )}
      {[-0.22, 0, 0.22].map(leg => (
        <path
          key={leg}
          d={`M${leg} .86V1.16M${leg - 0.08} 1.16H${leg + 0.1}`}
          stroke={ORANGE}
          strokeWidth={0.06}
          strokeLinecap="round"
        />
      ))}
      {[-1, 1].map(side => (
        <g key={side} transform={`translate(${0.86 * side} .05) scale(${side} 1) rotate(${-wing})`}>
          <path
            d="M-.08 -.1C.2 -.4 .62 -.36 .86 -.1C.66 .02 .58 .1 .42 .22C.24 .3 .04 .24 -.08 .12Z"
            fill={GOLD}
            {...edge}
          />
          <path d="M.14 -.04Q.4 -.16 .62 -.1M.14 .08Q.32 .06 .46 .06" fill="none" {...edge} />
        </g>
      ))}
      {[-1, 0, 1].map(i => (
        <path
          key={i}
          d={`M${0.08 * i} -.9C${0.1 * i - 0.1} -1.1 ${0.24 * i - 0.06} -1.26 ${0.34 * i + 0.1} -1.24C${0.3 * i + 0.08} -1.1 ${0.2 * i + 0.08} -1 ${0.08 * i + 0.08} -.9Z`}
          fill={AMBER}
          {...edge}
        />
      ))}
      <circle r={1} fill="url(#sunBody)" {...edge} />
      {[-0.52, 0.52].map(cheek => (
        <circle key={cheek} cx={cheek} cy={0.2} r={0.14} fill="#ff7a6b" opacity={0.55} />
      ))}
      <SunEyes mood={mood} open={open} />
      <path d="M-.13 .08H.13L0 .3Z" fill="#ff8a1e" {...edge} />
      {mood === "worried" && <ellipse cy={0.44} rx={0.09} ry={0.07} fill="#6b2a14" />}
    </g>
  )
}

export function Feather({
  x,
  y,
  s = 1,
  rot = 0,
  opacity = 1,
}: {
  x: number
  y: number
  s?: number
  rot?: number
  opacity?: number
}) {
  if (opacity <= 0) return null
  // Four pairs of barbs, with each line going 6 out and 6 up from the shaft.
  const barbs = [-14, -6, 2, 10].map(v => `M0 ${v}L-6 ${v - 6}M0 ${v}L6 ${v - 6}`).join("")
  return (
    <g transform={`translate(${x.toFixed(1)} ${y.toFixed(1)}) rotate(${rot.toFixed(1)}) scale(${s})`} opacity={opacity}>
      <path d="M0 -26C11 -16 12 4 0 26C-12 4 -11 -16 0 -26Z" fill="url(#feather)" />
      <path d={`M0 -30V28${barbs}`} fill="none" stroke={ORANGE} strokeWidth={1.6} strokeLinecap="round" />
    </g>
  )
}

export type BurstProps = {
  t: number
  at: number
  x: number
  y: number
  floor?: number
  seed?: number
  n?: number
  fall?: number
  scale?: number
}

/** What becomes of a sun that is hit: feathers that drift down to the sea. */
export function FeatherBurst({ t, at, x, y, floor = 960, seed = 1, n = 16, fall = 3.6, scale = 1 }: BurstProps) {
  // The burst keeps no state: place, turn and opacity follow from the time since the hit, so
  // frames can be drawn in any order.
  const d = t - at
  if (d < 0 || d > fall + 1.2) return null
  // Starting the generator anew at each render gives the feathers the same random values from
  // frame to frame. Adding a draw or changing the order of the fields below changes the look of
  // every burst.
  const r = seeded(seed * 97 + 13)
  const feathers = times(n, () => ({
    a: 2 * Math.PI * r(),
    v: 120 + 260 * r(),
    sw: 20 + 50 * r(),
    ph: 6 * r(),
    s: 0.7 + 0.7 * r(),
    k: 0.75 + 0.5 * r(),
  }))
  // The outward throw is over after 0.35 seconds.
  const b = out3(d / 0.35)
  return feathers.map(({ a, v, sw, ph, s, k }, i) => {
    const [dx, dy] = [Math.cos(a) * v * b, Math.sin(a) * v * 0.6 * b]
    // The fall starts 0.2 seconds after the hit and lasts 0.75 to 1.25 times `fall`, so 2.7 to 4.5
    // seconds by default. The feathers thus land one by one.
    const q = clamp((d - 0.2) / (fall * k))
    const swing = Math.sin(2.4 * d + ph)
    // The sway grows over 0.6 seconds, so the feathers leave from the point that was hit. The drop
    // covers what is left between the thrown height and `floor`, so q = 1 lies exactly on it.
    // After landing, a feather fades within half a second.
    return (
      <Feather
        key={i}
        x={x + dx + swing * sw * clamp(d / 0.6)}
        y={y + dy + sm(q) * (floor - y - dy)}
        s={s * scale}
        rot={swing * 35 + 20 * a}
        opacity={q < 1 ? clamp(d / 0.08) : clamp(1 - (d - 0.2 - fall * k) / 0.5)}
      />
    )
  })
}

export type RipplesProps = { t: number; at: number; x: number; floor: number; seed?: number; fall?: number; n?: number }

export function Ripples({ t, at, x, floor, seed = 1, fall = 3.6, n = 6 }: RipplesProps) {
  const r = seeded(seed * 31 + 7)
  // Uses the same delay and range of fall times as `FeatherBurst`, so the rings open while
  // feathers land, provided both get the same `at` and `fall`. The draws are separate, so a ring
  // does not belong to a particular feather. Centres lie within 180 of `x`.
  const rings = times(n, () => ({ lands: at + 0.2 + fall * (0.75 + 0.5 * r()), cx: x + (r() - 0.5) * 360 }))
  return rings.map(({ lands, cx }, i) => {
    const d = t - lands
    if (d < 0 || d > 1.4) return null
    const k = out3(d / 1.4)
    // The ring gets thinner and fainter as it widens, and is gone at 1.4 seconds.
    const line = { fill: "none", stroke: "#fff6dc", strokeWidth: 3 * (1 - k), opacity: 0.9 * (1 - k) }
    return <ellipse key={i} cx={cx} cy={floor + 8} rx={10 + 70 * k} ry={3 + 14 * k} {...line} />
  })
}

export type ArrowProps = {
  t: number
  from: number
  hit: number
  x0: number
  y0: number
  x1: number
  y1: number
  /**
   * The height of the curve's control point above the higher end. The curve passes below that
   * point: between ends of equal height it rises by half of this, 70 for the default.
   */
  lift?: number
}

export function Arrow({ t, from, hit, x0, y0, x1, y1, lift = 140 }: ArrowProps) {
  // 0 at the shot and 1 at the hit. The lower bound keeps the division finite when both fall on
  // the same second. The extra quarter up to 1.25 is for the trail to fade.
  const d = (t - from) / Math.max(0.05, hit - from)
  if (d < 0 || d > 1.25) return null
  const [cx, cy] = [(x0 + x1) / 2, Math.min(y0, y1) - lift]
  // A point on the quadratic Bézier curve from start to target, for a share of 0 to 1.
  const on = (u: number) => {
    const [a, b, c] = [(1 - u) ** 2, 2 * u * (1 - u), u ** 2]
    return [a * x0 + b * cx + c * x1, a * y0 + b * cy + c * y1]
  }
  const u = clamp(d)
  // The point 0.02 further back on the curve gives the direction in which the arrow is turned.
  const [[x, y], [bx, by]] = [on(u), on(Math.max(0, u - 0.02))]
  const turn = (Math.atan2(y - by, x - bx) * 180) / Math.PI
  // The trail covers up to the last 0.45 of the curve, and its start stays at the bow until the
  // arrow is further than that.
  const tail = Math.max(0, u - 0.45)
  const trail = `M${times(15, i =>
    on(mix(tail, u, i / 14))
      .map(v => v.toFixed(1))
      .join(" "),
  ).join("L")}`
  const line = { fill: "none", strokeLinecap: "round", strokeLinejoin: "round" } as const
  // From the hit on, the arrow itself is gone and the trail stands still while it fades: at d =
  // 1.125 its opacity is 0.5. The arrow's tip lies 24 ahead of the point on the curve.
  return (
    <g opacity={d > 1 ? 1 - (d - 1) / 0.25 : 1}>
      <path d={trail} stroke="#fff6cf" strokeWidth={10} opacity={0.35} {...line} />
      <path d={trail} stroke={GOLD} strokeWidth={4} opacity={0.9} {...line} />
      {d <= 1 && (
        <g transform={`translate(${x.toFixed(1)} ${y.toFixed(1)}) rotate(${turn.toFixed(1)})`}>
          <path d="M-86 0H0" stroke="#8a5a34" strokeWidth={6} strokeLinecap="round" />
          <path d="M24 0L0 -9L5 0L0 9Z" fill="#e6ebf0" stroke="#6d7a86" strokeWidth={1.5} />
          <path d="M-62 0L-76 -12H-96L-84 0L-96 12H-76Z" fill="#fffdf6" stroke="#c9bfae" strokeWidth={1.5} />
        </g>
      )}
    </g>
  )
}

export function HitFlash({ t, at, x, y, r = 70 }: { t: number; at: number; x: number; y: number; r?: number }) {
  const d = t - at
  if (d < 0 || d > 0.9) return null
  const k = out3(d / 0.9)
  const a = 1 - k
  const rays = times(8, i => {
    const angle = rad(45 * i) + 0.3
    // The rays move outward and lengthen: with r = 70 they reach from 63 to 98 at first and from
    // 147 to 280 at the end.
    const [near, far] = [r * (0.9 + 1.2 * k), r * (1.4 + 2.6 * k)]
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
    return `M${near * cos} ${near * sin}L${far * cos} ${far * sin}`
  })
  const line = { fill: "none", stroke: "#fff6cf", strokeLinecap: "round", opacity: a } as const
  return (
    <g transform={`translate(${x} ${y})`}>
      <circle r={r * (1 + 3 * k)} fill="url(#flash)" opacity={a} />
      <circle r={r * (0.8 + 2.6 * k)} strokeWidth={8 * a} {...line} />
      <path d={rays.join("")} strokeWidth={6 * a} {...line} />
    </g>
  )
}

export function Twinkle({
  x,
  y,
  s = 1,
  opacity = 1,
  color = "#fff6dc",
}: {
  x: number
  y: number
  s?: number
  opacity?: number
  color?: string
}) {
  if (opacity <= 0) return null
  // Four points that reach 22 from the centre, so `s` scales a star 44 across.
  const star = "M0 -22Q3 -3 22 0Q3 3 0 22Q-3 3 -22 0Q-3 -3 0 -22Z"
  return <path d={star} transform={`translate(${x} ${y}) scale(${s})`} fill={color} opacity={opacity} />
}

export function Cloud({ x, y, s = 1, opacity = 1 }: { x: number; y: number; s?: number; opacity?: number }) {
  if (opacity <= 0) return null
  const puffs =
    "M-118 40C-152 40 -154 -4 -118 -6C-120 -44 -70 -54 -54 -32C-40 -76 34 -84 48 -36C74 -58 118 -40 110 -4C150 -4 154 40 118 40Z"
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`} opacity={opacity}>
      <path d={puffs} fill="#fff8ea" stroke="#d9b48c" strokeWidth={4} strokeLinejoin="round" />
      <path d="M-104 26Q0 34 104 26" fill="none" stroke="#ecd6b8" strokeWidth={9} strokeLinecap="round" />
    </g>
  )
}

/**
 * The index is the number, so the first entry is there to keep 一 at 1.
 */
export const NUMERALS = ["", "一", "二", "三", "四", "五", "六", "七", "八", "九", "十"]

export type CounterProps = {
  count: number
  t: number
  changedAt?: number
  x?: number
  y?: number
  opacity?: number
  label: string
  numerals?: readonly string[]
}

/** How many suns are left in the sky. */
export function SunCounter({
  count,
  t,
  changedAt = -9,
  x = 70,
  y = 64,
  opacity = 1,
  label,
  numerals = NUMERALS,
}: CounterProps) {
  if (opacity <= 0) return null
  // Jumps to 1.35 when the count changes and shrinks back within 0.35 seconds. The default of -9
  // puts the change long before the scene, so nothing pops at the start.
  const pop = t < changedAt ? 1 : 1 + 0.35 * Math.max(0, 1 - (t - changedAt) / 0.35)
  // Keeps the label within 440 units and at most 30 high. A Chinese character counts 1.13 em, one
  // for itself and the rest for the letter spacing of 4 at that size. Twenty of them give 440 /
  // 22.6 = 19.5.
  const font = Math.min(30, 440 / Math.max(1, isLatin(label) ? latinWidth(label, 1) : [...label].length * 1.13))
  // The numeral's id is fixed, so a frame has room for one counter. A count beyond the numerals is
  // written in digits, while the row below stays at ten suns, lit from the left.
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <rect x={-20} y={-16} width={640} height={156} rx={34} fill="#fff8ea" stroke="#b9793a" strokeWidth={3} />
      <g transform={`translate(66 62) scale(${pop})`}>
        <circle r={54} fill={RED} stroke="#a62a1a" strokeWidth={4} />
        <Brush text={numerals[count] ?? String(count)} x={0} y={-44} size={88} align="middle" shadow={false} id="cnt" />
      </g>
      <text
        x={150}
        y={34}
        fill="#6b4423"
        style={{ font: `700 ${font}px "PingFang SC", "Noto Sans SC", sans-serif`, letterSpacing: 4 }}
      >
        {label}
      </text>
      {times(10, i => (
        <g key={i} transform={`translate(${170 + 44 * i} 90)`}>
          {i < count ? (
            <>
              <g transform={`rotate(${30 * t})`}>
                {times(8, j => (
                  <path
                    key={j}
                    d="M20 0H25"
                    transform={`rotate(${45 * j})`}
                    stroke={AMBER}
                    strokeWidth={4}
                    strokeLinecap="round"
                  />
                ))}
              </g>
              <circle r={17} fill={GOLD} stroke={ORANGE} strokeWidth={2.5} />
            </>
          ) : (
            <circle r={17} fill="#b8a898" opacity={0.4} />
          )}
        </g>
      ))}
    </g>
  )
}

// The weather

/** `at` is when it begins to grow within the whole network. */
export type Crack = { d: string; w: number; at: number; o: number }

/** A field of dried mud in perspective: far rows lie close together. */
export function crackPaths(seed: number, [x0, y0, x1, y1]: readonly number[], cols = 13, rows = 6): Crack[] {
  // One generator serves the grid and then the edges, in a fixed order, so an extra draw anywhere
  // changes everything after it.
  const r = seeded(seed)
  const [cx, cy, w, h] = [(x0 + x1) / 2, (y0 + y1) / 2, x1 - x0, y1 - y0]
  const grid = times(rows + 1, j => {
    const v = j / rows
    // The square term packs the far rows: halfway down the count, v = 0.5 gives 0.1125 + 0.275, so
    // just 39% of the height is used. The rows also widen from 0.68 to 1.04 of the field's width
    // towards the viewer.
    const [height, half] = [y0 + h * (0.45 * v ** 2 + 0.55 * v), mix(0.34, 0.52, v) * w]
    return times(cols + 1, i => {
      const x = cx + (i / cols - 0.5) * 2 * half + ((r() - 0.5) * w * 0.75) / cols
      // The first and last row keep their height, which leaves the field with straight upper and
      // lower borders.
      return [x, height + (j > 0 && j < rows ? ((r() - 0.5) * h * 0.7) / rows : 0)]
    })
  })
  // Half the diagonal, which turns distances from the middle into shares.
  const far = Math.hypot(w / 2, h / 2)
  const edge = (a: number[], b: number[], v: number, isBorder: boolean): Crack[] => {
    // About one edge in seven is left out, so that some plates of mud run together. An empty array
    // stands for it and vanishes in the final flattening.
    if (r() < 0.14) return []
    // A bend near the middle of the edge, up to 7 sideways and 4 up or down, keeps the crack from
    // being a ruled line.
    const mx = (a[0] + b[0]) / 2 + (r() - 0.5) * 14
    const my = (a[1] + b[1]) / 2 + (r() - 0.5) * 8
    // Vertical distance weighs 1.6 times as much, in keeping with the flattened perspective.
    const distance = Math.hypot(mx - cx, (my - cy) * 1.6) / far
    const d = `M${[a, [mx, my], b].map(point => point.map(value => value.toFixed(1)).join(" ")).join("L")}`
    // Nearer cracks are wider, and those on the border fainter. The start grows with the distance
    // from the middle, plus or minus 0.06 so that the front is not an even ring.
    return [{ d, w: mix(1.6, 4.4, v), at: clamp(distance * 0.75 + (r() - 0.5) * 0.12), o: isBorder ? 0.35 : 0.9 }]
  }
  const across = times(rows + 1, j =>
    times(cols, i => edge(grid[j][i], grid[j][i + 1], j / rows, j === 0 || j === rows)),
  )
  const along = times(rows, j =>
    times(cols + 1, i => edge(grid[j][i], grid[j + 1][i], (j + 0.5) / rows, i === 0 || i === cols)),
  )
  // Two levels go: the rows, and the arrays of none or one crack that `edge` returns.
  return [...across, ...along].flat(2)
}

export function Cracks({ paths, p, opacity = 1 }: { paths: readonly Crack[]; p: number; opacity?: number }) {
  if (p <= 0 || opacity <= 0) return null
  return (
    <g opacity={opacity} fill="none" strokeLinecap="round" strokeLinejoin="round">
      {paths.map(({ d, w, at, o }, i) => {
        // A crack takes a fifth of the whole progress to grow. One with `at` 0 grows from p = 0 to
        // 0.2, and one with `at` 1 from 0.8 to 1; without the factor 1.25 the last ones would not
        // finish.
        const q = clamp((1.25 * p - at) / 0.25)
        if (q <= 0) return null
        // With the length counted as 1, a single dash uncovers the crack from its first point,
        // whatever its real length.
        const grown = { d, pathLength: 1, strokeDasharray: 1, strokeDashoffset: 1 - q }
        return (
          <g key={i} opacity={o}>
            <path {...grown} transform="translate(0 1.5)" stroke="rgba(255,238,208,.7)" strokeWidth={w + 3} />
            <path {...grown} stroke="#5d3417" strokeWidth={w} />
          </g>
        )
      })}
    </g>
  )
}

/** Bands that shimmer over the horizon. Shifted copies of the picture would not be drawn alike each time. */
export function HeatHaze({
  t,
  y0,
  y1,
  amount = 1,
  n = 9,
}: {
  t: number
  y0: number
  y1: number
  amount?: number
  n?: number
}) {
  if (amount <= 0) return null
  const band = (y1 - y0) / n
  return (
    <Svg>
      {times(n, i => {
        // A band climbs from `y1` to `y0` in about 4.5 seconds and starts over. Its opacity is 0
        // at both ends, so the jump back is not seen. The index spreads the bands evenly over the
        // climb.
        const k = (0.22 * t + i / n) % 1
        const y = y1 - k * (y1 - y0)
        // 25 points 80 apart run from 0 to 1920, the full width of the stage.
        const points = times(
          25,
          j => `${80 * j} ${(y + Math.sin(0.9 * j + 4.2 * t + 1.7 * i) * band * 0.18).toFixed(1)}`,
        )
        const line = { fill: "none", stroke: "#fff6dc", strokeWidth: 0.32 * band, strokeLinecap: "round" } as const
        return <path key={i} d={`M${points.join("L")}`} {...line} opacity={Math.sin(Math.PI * k) * 0.22 * amount} />
      })}
    </Svg>
  )
}

export type HeatLinesProps = {
  t: number
  x0: number
  x1: number
  y: number
  n?: number
  amount?: number
  seed?: number
}

export function HeatLines({ t, x0, x1, y, n = 9, amount = 1, seed = 4 }: HeatLinesProps) {
  if (amount <= 0) return null
  const r = seeded(seed)
  // The same seed at each render keeps a line's place, phase and height, so that only time moves
  // it.
  const lines = times(n, () => ({ x: x0 + r() * (x1 - x0), ph: r(), h: 90 + 90 * r() }))
  return lines.map(({ x, ph, h }, i) => {
    const k = (0.55 * t + ph) % 1
    // Two curves, one bulging right and one left, each half of `h` high. The wave rises 160 in a
    // cycle and, like the haze, is invisible when it wraps.
    const wave = `M${x} ${y - 160 * k}q12 ${-h / 4} 0 ${-h / 2}q-12 ${-h / 4} 0 ${-h / 2}`
    const line = { fill: "none", stroke: "#fff3d2", strokeWidth: 5, strokeLinecap: "round" } as const
    return <path key={i} d={wave} {...line} opacity={Math.sin(Math.PI * k) * 0.55 * amount} />
  })
}

export type RainProps = { frame: number; amount?: number; angle?: number; seed?: number; opacity?: number }

export function Rain({ frame, amount = 1, angle = 0.16, seed = 3, opacity = 1 }: RainProps) {
  const r = seeded(seed)
  // The drops are the same in each frame, as the seed is; their movement is reckoned from the
  // frame number alone.
  const drops = times(420, () => ({ x: r() * W * 1.3, y: r() * H, l: 26 + 50 * r(), v: 1300 + 1100 * r(), z: r() }))
  const canvas = useCanvas(frame, context => {
    context.lineCap = "round"
    for (const [i, drop] of drops.entries()) {
      // Thins the rain from the end of the list, so drops that stay keep their paths when `amount`
      // changes.
      if (i / 420 > amount) continue
      // `v` is the distance in 30 frames: 1500 moves a drop by 50 per frame. The height wraps
      // after 1200 and runs from -60 to 1140, so the return happens outside the picture.
      const y = ((drop.y + (drop.v * frame) / 30) % 1200) - 60
      // 2496 is 1.3 × 1920, the range in which the drops are spread. The surplus, shifted left by
      // 288, covers both sides while the drops slant.
      const x = ((drop.x - y * angle) % 2496) - 288
      context.strokeStyle = `rgba(214,232,255,${0.25 + 0.45 * drop.z})`
      context.lineWidth = 1 + 2 * drop.z
      context.beginPath()
      context.moveTo(x, y)
      // The streak leans by the same `angle` as the path, so a drop falls along its own line.
      context.lineTo(x - drop.l * angle, y + drop.l)
      context.stroke()
    }
  })
  // Checked after `useCanvas` has been called, since React wants hooks called in every render,
  // visible or not.
  return opacity <= 0 ? null : <canvas ref={canvas} width={W} height={H} style={{ ...FULL, opacity }} />
}

export function NightSky({
  t,
  amount = 1,
  moonX = 1560,
  moonY = 170,
}: {
  t: number
  amount?: number
  moonX?: number
  moonY?: number
}) {
  if (amount <= 0) return null
  const r = seeded(91)
  // A fixed seed holds the stars in place in the upper 420 of the stage; only their brightness
  // changes, shifted by index so that they do not blink together.
  const stars = times(60, () => ({ x: W * r(), y: 420 * r(), s: r() }))
  const night = "linear-gradient(rgba(18,28,78,.88), rgba(34,50,110,.55))"
  // The blue multiplies with what is painted before it, so this belongs after the picture. Stars
  // and moon lie above it and keep their own colours.
  return (
    <>
      <div style={{ ...FULL, background: night, mixBlendMode: "multiply", opacity: amount }} />
      <Svg style={{ opacity: amount }}>
        {stars.map(({ x, y, s }, i) => (
          <Twinkle key={i} x={x} y={y} s={0.18 + 0.3 * s} opacity={0.35 + 0.6 * Math.abs(Math.sin(2 * t + i))} />
        ))}
        <circle cx={moonX} cy={moonY} r={120} fill="#fff3c4" opacity={0.18} />
        <circle cx={moonX} cy={moonY} r={90} fill="#fff3c4" opacity={0.25} />
        <circle cx={moonX} cy={moonY} r={70} fill="#fff3c4" />
      </Svg>
    </>
  )
}

export function Heat({ amount = 1, t = 0 }: { amount?: number; t?: number }) {
  if (amount <= 0) return null
  const tint = "linear-gradient(#ffc07c, #ffdeaa 60%, #ffebcc)"
  const light = "radial-gradient(circle at 50% 10%, #fff0b0, transparent 65%)"
  // Two layers over the picture: a warm tint that multiplies, and a glow from the top that
  // brightens. The glow has half the strength and wavers by 5%, between 0.475 and 0.525 at full
  // `amount`.
  return (
    <>
      <div style={{ ...FULL, background: tint, mixBlendMode: "multiply", opacity: amount }} />
      <div
        style={{
          ...FULL,
          background: light,
          mixBlendMode: "screen",
          opacity: amount * 0.5 * (1 + 0.05 * Math.sin(3 * t)),
        }}
      />
    </>
  )
}
