// The kit of the lychee film. `npm run kit` copies it into every scene; edit it here.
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
 * These three are only declared, so the type checker accepts the names but no value is created
 * here. Whatever module the kit is copied into has to supply them: `meta` gives parameter defaults
 * to `defaultOf`, `MEDIA` gives fallback pictures to `slot`, and `GLYPHS` gives outlines to
 * `Brush`.
 */
declare const meta: SceneMeta
declare const MEDIA: Record<string, string>
/**
 * Maps a character to SVG path data drawn in a box about 1000 units wide, because `Brush` scales
 * it by `size / 1000`. A character without an entry is set as text in the `HAN` fonts.
 */
declare const GLYPHS: Record<string, string>

/**
 * Positions, wrap lengths and margins below are counted in this frame, whatever the film's real
 * size; `Root` does the one conversion.
 */
export const W = 1920
export const H = 1080
export const FULL: CSSProperties = { position: "absolute", inset: 0 }

export const RED = "#c8323c"
export const GOLD = "#e8b65c"
export const INK = "#0c0a09"
export const PAPER = "#f4ead8"
export const JADE = "#7fb7a4"
export const SERIF = 'Georgia, "Times New Roman", "Noto Serif", serif'
/** For a character that the module carries no outline of. */
const HAN = '"LXGW WenKai", "Kaiti SC", KaiTi, STKaiti, serif, "Noto Serif CJK SC"'

/** The look of a plate in each weather. */
export const GRADES: Record<string, string> = {
  clear: "",
  sun: "brightness(1.12) saturate(1.35) contrast(1.06) sepia(.18)",
  rain: "brightness(.6) saturate(.55) contrast(1.12) hue-rotate(-8deg)",
  fog: "brightness(1.02) saturate(.4) contrast(.72)",
  night: "brightness(.36) saturate(.55) contrast(1.2) hue-rotate(18deg)",
  snow: "brightness(.55) saturate(.35) contrast(1.1)",
  dusk: "brightness(.85) saturate(1.2) sepia(.35) contrast(1.05)",
}

/**
 * Fallback labels for `weatherName`, under the same keys as `GRADES`; a kind added to one table
 * needs an entry in the other.
 */
const WEATHER_NAME: Record<string, string> = {
  sun: "烈日",
  rain: "暴雨",
  fog: "山雾",
  night: "黑夜",
  snow: "风雪",
  dusk: "黄昏",
  clear: "晴",
}

// ---- Times and params. Every beat has a second to fall back on, so a rewritten narration loses no picture.

export function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = s.seconds
  return {
    s,
    t: s.t,
    dur,
    // An empty phrase skips the lookup and takes the fallback. `??` rather than `||` keeps a cue
    // at second 0, which is a valid time.
    at: (phrase: string, fallback = 0) => (phrase ? (s.cue(phrase) ?? fallback) : fallback),
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    // A sentence that does not exist ends with the scene by default, while its start falls back to
    // 0, so a beat tied to it spans the whole scene.
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    endAll: (fallback = dur) => props.sentences.at(-1)?.end ?? fallback,
  }
}

/**
 * Gives undefined when the parameter is not declared or its spec is not an object; `txt` turns
 * that into an empty string and `list` into an empty array.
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

/** An empty list counts as not set. */
export function list(props: SceneInput, key: string): readonly unknown[] {
  const value = props.params[key]
  if (Array.isArray(value) && value.length) return value
  const preset = defaultOf(key)
  return Array.isArray(preset) ? preset : []
}

export type Row = Readonly<Record<string, unknown>>
/** A field of a list's entry, as text. */
export const field = (row: unknown, key: string) => String((row as Row | null)?.[key] ?? "")

/**
 * Fills `{name}` marks: `fmt("{n} li", { n: 3 })` gives "3 li". A name without a value becomes
 * empty text, but 0 is kept. Only letters, digits and underscores count as a name, so `{a-b}`
 * stays as written.
 */
export const fmt = (template: string, values: Readonly<Record<string, unknown>>) =>
  template.replace(/\{(\w+)\}/g, (_, name) => String(values[name] ?? ""))

/**
 * The first row of the `names` list with this kind wins. A row without a label falls back to the
 * built-in name, whereas an empty label is kept. An unknown kind gives undefined.
 */
export function weatherName(props: SceneInput, kind: string): string | undefined {
  const named = list(props, "names").find(row => field(row, "kind") === kind) as Row | undefined
  return named?.label == null ? WEATHER_NAME[kind] : String(named.label)
}

/** The picture that was put into a slot, else the plate that the module carries. */
export function slot(props: SceneInput, name: string): SceneAsset | undefined {
  return assets(props)[name] ?? (MEDIA[name] ? { src: MEDIA[name], kind: "image" } : undefined)
}

/**
 * True for text without a character from U+3400 to U+9FFF, so digits, punctuation and the empty
 * string count as Latin. One Chinese character in a mixed line sends the whole line down the
 * Chinese path in `Brush`, `Seal` and `Note`.
 */
export const isLatin = (text: string) => !/[\u3400-\u9fff]/.test(text)

/** The estimated width of a line that a system font sets. */
export function latinWidth(text: string, size: number, spacing = 0): number {
  // Rough width of a character as a share of the font size. Capitals are tested before the narrow
  // and wide lists, so "M" and "I" both count 0.7.
  const share = (char: string) => {
    if (char === " ") return 0.25
    if (/[A-Z]/.test(char)) return 0.7
    if ("il.,'’:;!|·".includes(char)) return 0.3
    if ("mw".includes(char)) return 0.8
    return /\d/.test(char) ? 0.58 : 0.5
  }
  // Spacing is added after the last character too. "Mi 2" at size 100 without spacing gives 70 +
  // 30 + 25 + 58 = 183.
  return [...text].reduce((sum, char) => sum + spacing + size * share(char), 0)
}

/**
 * Smoothstep: flat at both ends and clamped outside 0 to 1. An input of 0.25 gives 0.0625 × 2.5,
 * about 0.156.
 */
export function sm(v: number): number {
  const p = clamp(v)
  return p * p * (3 - 2 * p)
}
/**
 * Fast start and soft landing: halfway through the time, 0.875 of the way is done.
 */
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not clamp `p`, so a value outside 0 to 1 runs past `a` or `b`; callers clamp first where
 * that matters.
 */
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/**
 * The smaller of the two ramps wins, so a scene too short for both fades never jumps. With the
 * defaults it is 0 at `t = 0`, 0.5 after 0.1 s, and 0 again at `dur`.
 */
export const fadeEdges = (t: number, dur: number, inS = 0.2, outS = 0.18) => Math.min(sm(t / inS), sm((dur - t) / outS))

/**
 * A CSS transform for a jolt that starts at second `at` and dies away linearly over `len`. Since
 * the cosine starts at 1, the first frame is already displaced: 12.6px down at the default power
 * of 18. Outside the window it returns "none".
 */
export function shake(t: number, at: number, power = 18, len = 0.5): string {
  const d = t - at
  if (d < 0 || d > len) return "none"
  const k = (1 - d / len) * power
  return `translate(${Math.sin(90 * d) * k}px, ${Math.cos(70 * d) * k * 0.7}px)`
}

// ---- Layers

type RootProps = { of: SceneInput; background?: string; opacity: number; transform?: string; children: ReactNode }

/** The root of a scene. All inside it is laid out in W × H pixels; a film of another size shows that frame whole. */
export function Root({ of: { width, height }, background = INK, opacity, transform, children }: RootProps) {
  // The smaller ratio keeps the whole frame visible, and `background` fills what is left over: a
  // 1080 × 1920 film gets scale 0.5625 and a picture 607.5 pixels high.
  const scale = Math.min(width / W, height / H)
  // Scaling happens around the centre of the inner box, so the translation only has to bring the
  // two centres together. For 1280 × 720 it moves by -320 and -180, which puts the centre at 640,
  // 360, and scales by 2/3.
  const fit =
    width === W && height === H ? undefined : `translate(${(width - W) / 2}px, ${(height - H) / 2}px) scale(${scale})`
  return (
    <div style={{ ...FULL, overflow: "hidden", background, opacity, transform }}>
      <div style={{ position: "absolute", width: W, height: H, overflow: "hidden", transform: fit }}>{children}</div>
    </div>
  )
}

/** A full-frame box: a colour, a gradient, or whatever moves as one. */
export function Layer({ children, ...style }: { children?: ReactNode } & CSSProperties) {
  // `style` is spread after `FULL`, so a caller may override `position` or `inset` as well as add
  // to them.
  return <div style={{ ...FULL, ...style }}>{children}</div>
}

/**
 * A camera position. `x` and `y` are pixels of the frame and are not multiplied by the scale,
 * because the transform lists the translation before the scale.
 */
export type Shot = readonly [scale: number, x: number, y: number]
type PlateProps = {
  asset: SceneAsset | undefined
  frame: number
  p: number
  from?: Shot
  to?: Shot
  filter?: string
  opacity?: number
  origin?: string
}

export function Plate(props: PlateProps) {
  // The default move stays covered at its edges: scale 1.14 overhangs the frame by about 134px at
  // each side and 75px above and below, more than the shift of 30 and 12. Custom shots need the
  // same margin, or the plate's edge comes into view.
  const { asset, frame, p, from = [1.04, 0, 0], to = [1.14, -30, -12], filter = "", opacity = 1 } = props
  // `p` is clamped before easing, so the camera rests on `from` before the move and on `to` after
  // it.
  const [s, x, y] = from.map((value, i) => mix(value, to[i], easeInOut(clamp(p))))
  const camera = {
    ...FULL,
    filter: filter || undefined,
    transform: `translate(${x}px, ${y}px) scale(${s})`,
    transformOrigin: props.origin ?? "50% 50%",
  }
  if (opacity <= 0) return null
  return (
    <div style={{ ...FULL, overflow: "hidden", opacity }}>
      <div style={camera}>{asset && <Media asset={asset} frame={frame} fit="cover" />}</div>
    </div>
  )
}

/**
 * Shares the frame's coordinates through `viewBox`. Overflow is visible so that glows and strokes
 * may run past the edge; `Root` does the final cropping.
 */
export function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={{ ...FULL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** The worn edge of seals; in every layer that holds one. */
export function Defs() {
  // `Seal` refers to the filter by the id "rough", so the two names must change together. The
  // noise seed is fixed, which keeps the edge from crawling between frames; a scale of 9 moves a
  // point by at most 4.5 units on either axis.
  return (
    <defs>
      <filter id="rough">
        <feTurbulence type="fractalNoise" baseFrequency={0.035} numOctaves={2} seed={7} result="n" />
        <feDisplacementMap in="SourceGraphic" in2="n" scale={9} xChannelSelector="R" yChannelSelector="G" />
      </filter>
    </defs>
  )
}

/**
 * `vignette` is the darkness reached in the corners; the inner 45% of the gradient stays clear.
 */
export function Finish({ vignette = 0.55 }: { vignette?: number }) {
  return <Layer background={`radial-gradient(ellipse, transparent 45%, rgba(0,0,0,${vignette}) 100%)`} />
}

// ---- Writing

const SWEEPS = "M-80 80L1040 80L-80 320L1040 320L-80 550L1040 550L-80 790L1040 790L-80 1030L1040 1030"

type BrushProps = {
  text: string
  /**
   * For Chinese text `x` and `y` are the top left corner of the first character. For a Latin line
   * `x` is the edge or middle chosen by `align`, and `y` is the top of a band `size` high in which
   * the letters are centred.
   */
  x: number
  y: number
  size: number
  fill?: string
  p?: number
  vertical?: boolean
  /** Unique in the scene. */
  id: string
  /**
   * Step from one character to the next as a multiple of the size, used only for horizontal
   * Chinese text; vertical text has its own step of 1.06.
   */
  gap?: number
  shadow?: boolean
  /**
   * This and the next three fields act on Latin lines only. `maxWidth` of 0 means no limit, and
   * `scale` makes Latin letters smaller than Chinese characters of the same nominal `size`.
   */
  align?: "start" | "middle" | "end"
  maxWidth?: number
  scale?: number
  italic?: boolean
  /** The height or width that a Chinese text may take; a longer one shrinks. */
  room?: number
}

/** Chinese characters are written by a brush one after the other; a Latin line is wiped in. */
export function Brush(props: BrushProps) {
  const { text, x, y, fill = PAPER, p = 1, vertical = false, id, gap = 0.96, shadow = true, align = "start" } = props
  const { maxWidth = 0, scale = 0.66, italic = false } = props
  if (!text || p <= 0) return null
  const style = shadow ? { filter: "drop-shadow(0 6px 18px rgba(0,0,0,.65))" } : undefined
  if (isLatin(text)) {
    // Layout rests on the estimated width, and `textLength` below then forces the real letters
    // into it. Alignment, shrinking and the wipe therefore agree whichever serif font is
    // installed.
    const natural = latinWidth(text, props.size * scale, props.size * 0.01)
    // Shrinks font and width together: a natural width of 500 with `maxWidth` 400 gives 0.8, so a
    // 66px font becomes 52.8px.
    const k = maxWidth && natural > maxWidth ? maxWidth / natural : 1
    const [size, width] = [props.size * scale * k, natural * k]
    const left = x - width * { start: 0, middle: 0.5, end: 1 }[align]
    // The baseline sits 0.36 of the font size below the middle of the band, which centres capitals
    // by eye. The clip rectangle starts 0.3 of the font size to the left and ends as far to the
    // right, so slanted or overhanging letters are not cut once `p` reaches 1.
    const base = y + 0.5 * props.size + 0.36 * size
    return (
      <g style={style}>
        <clipPath id={`${id}-l`}>
          <rect
            x={left - 0.3 * size}
            y={base - 1.1 * size}
            width={(width + 0.6 * size) * clamp(p)}
            height={1.5 * size}
          />
        </clipPath>
        <g clipPath={`url(#${id}-l)`}>
          <text
            x={left}
            y={base}
            fill={fill}
            fontFamily={SERIF}
            fontStyle={italic ? "italic" : undefined}
            fontSize={size}
            textLength={width}
            lengthAdjust="spacingAndGlyphs"
          >
            {text}
          </text>
        </g>
      </g>
    )
  }
  // Spreading splits by code point, so a character outside the basic plane is not torn into two
  // halves.
  const chars = [...text]
  const pitch = vertical ? 1.06 : gap
  const room = props.room ?? (vertical ? H - 40 - y : W - 40 - x)
  // A run of n characters takes (n - 1) × pitch + 1 sizes. Eight vertical characters from `y =
  // 100` have 940px by default and need 8.42 sizes, so a requested 200 shrinks to about 111.
  const size = Math.min(props.size, room / ((chars.length - 1) * pitch + 1))
  const character = (char: string, i: number) => {
    // Shares the progress out in turn: with four characters and `p` at 0.6 the value 2.4 finishes
    // two, leaves the third at 0.4 and skips the fourth. A space draws nothing but keeps its place
    // and its turn. The mask's thick zigzag stroke is one dash as long as the path, normalised to
    // 100, so lowering the offset from 100 to 0 uncovers the glyph from top to bottom.
    const q = clamp(p * chars.length - i)
    if (q <= 0 || char === " ") return null
    const [cx, cy] = vertical ? [x, y + i * size * pitch] : [x + i * size * pitch, y]
    return (
      <g key={i} transform={`translate(${cx} ${cy}) scale(${size / 1000})`}>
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
  return <g style={style}>{chars.map(character)}</g>
}

/**
 * `x` and `y` are the centre of the seal, not a corner as in `Brush`. `id` must be unique as well,
 * since the characters build their mask ids from it.
 */
type SealProps = { x: number; y: number; text: string; size?: number; p: number; id: string; color?: string }

/** A red seal that strikes the paper. */
export function Seal({ x, y, text, size = 120, p, id, color = RED }: SealProps) {
  if (p <= 0 || !text) return null
  // Drives the strike: the seal begins at 2.6 times its size, tilted by -4 degrees, and lands at 1
  // and 0. At `p` 0.5 it is already at scale 1.2 and -0.5 degrees, and it is fully opaque from a
  // third of the way.
  const k = out3(p)
  const chars = [...text]
  const isLabel = isLatin(text)
  // A Latin label gets a flat plate, while Chinese text keeps the square.
  const h = isLabel ? 0.64 * size : size
  const inset = isLabel ? 6 : 7
  const box = { x: -size / 2, y: -h / 2, width: size, height: h }
  // One or two characters stand in a single column, more in two. Columns fill from top to bottom,
  // the right one first, as in traditional writing: with four characters at size 120 the cells are
  // 60 wide, and the third character starts the left column.
  const columns = chars.length > 2 ? 2 : 1
  const rows = Math.ceil(chars.length / columns)
  const cell = size / Math.max(columns, rows)
  // Font size of a label: at most 0.36 of the seal, less if the capitals would pass 0.8 of its
  // width. Six capitals measure 4.32 at size 1, so on a 120 seal the type is 96 / 4.32, about 22.
  const type = Math.min(0.36 * size, (0.8 * size) / Math.max(0.01, latinWidth(text.toUpperCase(), 1, 0.02)))
  return (
    <g transform={`translate(${x} ${y}) scale(${1 + 1.6 * (1 - k)}) rotate(${4 * k - 4})`} opacity={clamp(3 * p)}>
      <rect {...box} rx={0.06 * size} fill={color} filter="url(#rough)" />
      <rect
        x={box.x + inset}
        y={box.y + inset}
        width={size - 2 * inset}
        height={h - 2 * inset}
        rx={0.04 * size}
        fill="none"
        stroke={PAPER}
        strokeWidth={3}
        opacity={0.7}
      />
      {isLabel ? (
        <text
          y={0.36 * type}
          textAnchor="middle"
          fill={PAPER}
          fontFamily={SERIF}
          fontWeight={700}
          fontSize={type}
          textLength={latinWidth(text.toUpperCase(), type, 0.02 * type)}
          lengthAdjust="spacingAndGlyphs"
        >
          {text.toUpperCase()}
        </text>
      ) : (
        chars.map((char, i) => (
          <Brush
            key={i}
            id={`${id}-${i}`}
            text={char}
            // A single column of two stands in the middle of its square.
            x={box.x + (columns === 1 ? (size - cell) / 2 : (1 - Math.floor(i / rows)) * cell) + 0.11 * cell}
            y={box.y + (i % rows) * cell + 0.1 * cell}
            size={0.78 * cell}
            shadow={false}
          />
        ))
      )}
    </g>
  )
}

type NoteProps = {
  text: string
  x: number
  y: number
  size?: number
  color?: string
  opacity?: number
  align?: "left" | "right"
  fonts: SceneInput["fonts"]
  spacing?: number
  serif?: boolean
}

/** One line of small print. */
export function Note(props: NoteProps) {
  const { text, x, y, color = "rgba(244,234,216,.78)", opacity = 1, align = "left", serif = false } = props
  if (text === "" || opacity <= 0) return null
  // Latin text is held to 1px of letter spacing even when the caller asks for more; wide tracking
  // is for Chinese lines.
  const spacing = isLatin(text) ? Math.min(1, props.spacing ?? 4) : (props.spacing ?? 4)
  const wide = isLatin(text) ? 0.5 : 1
  // Space in the direction the line grows, less a margin of 60. With `align` "right", `x` is the
  // right edge of the text.
  const room = align === "left" ? W - 60 - x : x - 60
  // Solves length × (`wide` × size + spacing) = room for the size, because the line never wraps.
  // Sixty Chinese characters from `x = 120` have 1740px, 29 apiece, so after 4 of spacing the type
  // is 25 instead of 26.
  const size = Math.min(props.size ?? 26, (room / Math.max(1, [...text].length) - spacing) / wide)
  return (
    <div
      style={{
        position: "absolute",
        top: y,
        ...(align === "left" ? { left: x } : { right: W - x }),
        textAlign: align,
        fontFamily: serif ? SERIF : props.fonts.text,
        fontStyle: serif ? "italic" : undefined,
        fontSize: size,
        letterSpacing: spacing,
        whiteSpace: "nowrap",
        textShadow: "0 2px 10px rgba(0,0,0,.8)",
        color,
        opacity,
      }}
    >
      {text}
    </div>
  )
}

// ---- Weather. The canvases count their seconds as frames at 30 a second.

type SheetProps = { frame: number; opacity: number; draw: (pen: CanvasRenderingContext2D, t: number) => void }

/**
 * The bitmap has the frame's fixed size and CSS stretches it, so `draw` works in W × H pixels. It
 * receives a time worked out from `frame` alone, which makes a frame come out the same in whatever
 * order frames are rendered.
 */
function Sheet({ frame, opacity, draw }: SheetProps) {
  const canvas = useCanvas(frame, pen => draw(pen, frame / 30))
  return <canvas ref={canvas} width={W} height={H} style={{ ...FULL, width: "100%", height: "100%", opacity }} />
}

type RainProps = { frame: number; amount?: number; angle?: number; seed?: number; opacity?: number }

export function Rain({ frame, amount = 1, angle = 0.22, seed = 3, opacity = 1 }: RainProps) {
  const draw = (pen: CanvasRenderingContext2D, t: number) => {
    // The generator restarts on each draw, so drop number i gets the same start, length and speed
    // in every frame and only `t` moves it. Drawing from it in another order, or a different
    // number of times per drop, rearranges the rain.
    const random = seeded(seed)
    pen.lineCap = "round"
    for (let i = 0; i < 520; i++) {
      const [x0, y0, l, v, z] = [random() * W * 1.3, random() * H, 30 + 70 * random(), 1500 + 1300 * random(), random()]
      // Cuts off the tail of the sequence, so changing `amount` adds or removes drops without
      // moving the others.
      if (i / 520 > amount) break
      // Wraps from 60px below the frame to 60px above it, so the jump happens out of sight.
      const y = ((y0 + v * t) % (H + 120)) - 60
      // The drop shifts sideways by `angle` for each pixel it falls, the same slope as its streak,
      // so it travels along its own line. Starts are spread over 1.3 widths and pulled left by
      // 0.15 to fill the edges that the slant would empty.
      const x = ((x0 - y * angle) % (1.3 * W)) - 0.15 * W
      pen.strokeStyle = `rgba(205,220,235,${0.18 + 0.4 * z})`
      pen.lineWidth = 0.8 + 1.8 * z
      pen.beginPath()
      pen.moveTo(x, y)
      pen.lineTo(x - l * angle, y + l)
      pen.stroke()
    }
  }
  return <Sheet frame={frame} opacity={opacity} draw={draw} />
}

type MoteKind = "snow" | "ash" | "ember" | "dust" | "pollen"
type MotesProps = { frame: number; kind?: MoteKind; amount?: number; seed?: number; opacity?: number }

export function Motes({ frame, kind = "snow", amount = 1, seed = 5, opacity = 1 }: MotesProps) {
  const draw = (pen: CanvasRenderingContext2D, t: number) => {
    // As in `Rain`, restarting the generator keeps each mote's identity between frames. Adding the
    // length of the kind's name gives, for instance, snow and embers different layouts from one
    // seed.
    const random = seeded(seed + kind.length)
    const rises = kind === "ember" || kind === "pollen"
    for (let i = 0; i < 260 && i / 260 <= amount; i++) {
      const [x0, y0, s, phase] = [random() * W, random() * H, random(), 6.28 * random()]
      // The table lists only the kinds with a speed of their own; ash, embers and pollen fall
      // through to the last expression. The radius below works the same way.
      const speed = { snow: 70 + 90 * s, dust: 25 }[kind as string] ?? 45 + 60 * s
      // The second `+ H` and remainder are for rising motes, since a JavaScript remainder keeps
      // the sign: a mote at 100 that has risen 300 gives -200, which becomes 880.
      const y = (((y0 + (rises ? -1 : 1) * speed * t) % H) + H) % H
      const drift = kind === "dust" ? 160 * t * (0.4 + s) : 20 * t
      const x = (x0 + 28 * Math.sin(1.3 * t + phase) + drift) % W
      pen.fillStyle = {
        snow: `rgba(245,248,255,${0.45 + 0.5 * s})`,
        ash: `rgba(70,64,60,${0.35 + 0.4 * s})`,
        ember: `rgba(255,${120 + 80 * s},60,${0.5 + 0.5 * Math.sin(6 * t + phase) ** 2})`,
        dust: `rgba(220,120,90,${0.25 + 0.35 * s})`,
        pollen: `rgba(255,226,150,${0.3 + 0.5 * s})`,
      }[kind]
      pen.beginPath()
      pen.arc(x, y, { snow: 1.5 + 3.5 * s, ember: 1.2 + 2.4 * s }[kind as string] ?? 1 + 2.2 * s, 0, 2 * Math.PI)
      pen.fill()
    }
  }
  return <Sheet frame={frame} opacity={opacity} draw={draw} />
}

/**
 * Four blurred bands drift at 40, 65, 90 and 115px a second over an even veil, each starting over
 * after 900px. `tint` is a bare "r,g,b" list, because it is pasted into `rgba()` with different
 * alphas.
 */
export function Fog({ t, amount = 1, tint = "232,236,238" }: { t: number; amount?: number; tint?: string }) {
  if (amount <= 0) return null
  return (
    <Layer opacity={amount} overflow="hidden">
      {[0, 1, 2, 3].map(i => (
        <div
          key={i}
          style={{
            position: "absolute",
            left: -600 + ((t * (40 + 25 * i) + 500 * i) % 900),
            top: 120 + 210 * i,
            width: 3200,
            height: 420,
            background: `radial-gradient(ellipse, rgba(${tint},${0.55 - 0.08 * i}) 0%, rgba(${tint},0) 70%)`,
            filter: "blur(30px)",
          }}
        />
      ))}
      <Layer background={`linear-gradient(rgba(${tint},.25), rgba(${tint},.55))`} />
    </Layer>
  )
}

export function Sun({ t, amount = 1, x = 1500, y = 160 }: { t: number; amount?: number; x?: number; y?: number }) {
  if (amount <= 0) return null
  // The glow breathes by 4% either way, about once in 2.9 seconds.
  const size = 1400 * (1 + 0.04 * Math.sin(2.2 * t))
  const light =
    "radial-gradient(circle closest-side, rgba(255,246,214,.95) 0%, rgba(255,196,96,.45) 18%, rgba(255,140,40,.12) 45%, transparent 70%)"
  const round = (cx: number, cy: number, d: number) =>
    ({ position: "absolute", left: cx - d / 2, top: cy - d / 2, width: d, height: d }) as const
  return (
    <Layer mixBlendMode="screen" opacity={amount}>
      <div style={{ ...round(x, y, size), background: light }} />
      {[0.35, 0.6, 0.82].map((k, i) => (
        <div
          key={k}
          style={{
            ...round(mix(x, W - x, k), mix(y, H - y, k), 80 + 60 * i),
            borderRadius: "50%",
            background: `rgba(255,${200 - 30 * i},${120 + 40 * i},.12)`,
          }}
        />
      ))}
      <Layer background="linear-gradient(200deg, rgba(255,170,60,.28), transparent 60%)" />
    </Layer>
  )
}

/**
 * Placeholder
 */
export function Night({ t, amount = 1, torch = true }: { t: number; amount?: number; torch?: boolean }) {
  if (amount <= 0) return null
  const random = seeded(91)
  const stars = Array.from({ length: 70 }, () => [random() * W, random() * 360, random()])
  const flicker = 0.75 + 0.25 * Math.sin(13 * t) * Math.sin(7.3 * t + 1)
  const fire = `radial-gradient(ellipse at 40% 85%, rgba(255,140,50,${0.32 * flicker}), transparent 55%)`
  return (
    <Layer opacity={amount}>
      <Layer background="linear-gradient(rgba(10,22,52,.55), rgba(6,10,24,.35))" mixBlendMode="multiply" />
      <Svg>
        {stars.map(([x, y, s], i) => (
          <circle
            key={i}
            cx={x}
            cy={y}
            r={0.6 + 1.4 * s}
            fill="#dfe8ff"
            opacity={0.3 + 0.6 * Math.abs(Math.sin(2 * t + i))}
          />
        ))}
        <circle
          cx={1580}
          cy={150}
          r={58}
          fill="#f3efe0"
          opacity={0.92}
          style={{ filter: "drop-shadow(0 0 40px rgba(240,236,210,.8))" }}
        />
      </Svg>
      {torch && <Layer background={fire} mixBlendMode="screen" />}
    </Layer>
  )
}

export function Lightning({ t, at, x = 1200 }: { t: number; at: number; x?: number }) {
  const d = t - at
  if (d < 0 || d > 0.45) return null
  const strikes: readonly [number, number][] = [
    [0.08, 1],
    [0.16, 0.25],
    [0.24, 0.8],
  ]
  const flash = strikes.find(([end]) => d < end)?.[1] ?? 0.5 * Math.max(0, 1 - (d - 0.24) / 0.2)
  const random = seeded(Math.round(at * 100))
  const points: string[] = []
  for (let px = x, py = 0; py < 640; ) {
    points.push(`${px},${py}`)
    px += (random() - 0.5) * 120
    py += 40 + 60 * random()
  }
  return (
    <>
      <Layer background={`rgba(220,230,255,${0.55 * flash})`} mixBlendMode="screen" />
      <Svg>
        <polyline
          points={points.join(" ")}
          fill="none"
          stroke="#f4f7ff"
          strokeWidth={4}
          opacity={flash}
          style={{ filter: "drop-shadow(0 0 16px #b8c8ff)" }}
        />
      </Svg>
    </>
  )
}

type WeatherProps = { kind: string; t: number; frame: number; amount?: number; seed?: number }

export function WeatherLayer({ kind, t, frame, amount = 1, seed = 1 }: WeatherProps) {
  if (amount <= 0) return null
  if (kind === "sun") {
    return (
      <>
        <Sun t={t} amount={amount} />
        <Motes frame={frame} kind="pollen" amount={0.4} opacity={0.8 * amount} seed={seed} />
      </>
    )
  }
  if (kind === "rain") {
    return (
      <>
        <Layer background="rgba(30,48,70,.35)" mixBlendMode="multiply" opacity={amount} />
        <Rain frame={frame} amount={amount} seed={seed} />
        <Fog t={t} amount={0.25 * amount} tint="150,165,180" />
      </>
    )
  }
  if (kind === "fog") return <Fog t={t} amount={amount} />
  if (kind === "night") return <Night t={t} amount={amount} />
  if (kind === "snow") {
    return (
      <>
        <Night t={t} amount={0.6 * amount} torch={false} />
        <Motes frame={frame} kind="snow" amount={amount} seed={seed} />
      </>
    )
  }
  return null
}
