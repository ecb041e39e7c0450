// What the thirteen shots share: the stage and its camera, the paper figures, the pond, the tadpoles and the puzzle of
// their mother.
import {
  assets,
  clamp,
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
 * These declarations give types and no values, so `meta` and `MEDIA` must be in scope when
 * `declared` or `art` runs. Nothing reads them while the module loads, which lets the pure helpers
 * be imported on their own.
 */
declare const meta: SceneMeta
declare const MEDIA: Record<string, string>

export const W = 1920
export const H = 1080
/** The surface of the pond, on its plate. */
export const WL = 333

export const INK = "#3b2a1e"
export const PAPER = "#fffaf0"
export const CORAL = "#f2665c"
export const SUN = "#ffc93c"
export const SKY = "#bfe6f2"
export const GREEN = "#9ccc3c"
export const DEEP = "#2f7d6d"
/** The colour of each clue: its chip, its flying piece, its ring on the mother. */
export const CHIP = ["#ffb300", "#4fa3e0", "#66bb6a", "#f2665c"]

/**
 * Smoothstep: it starts and ends with no speed, so motions join without a jerk. A quarter of the
 * way in gives 0.0625 * 2.5 = 0.156. The clamp makes times before and after the motion rest at its
 * ends.
 */
export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first and slow at the end: half the time already covers 0.875 of the way.
 */
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/** Overshoots on its way from 0 to 1. */
export const back = (v: number, k = 1.9) => 1 + (k + 1) * (clamp(v) - 1) ** 3 + k * (clamp(v) - 1) ** 2
/**
 * Does not clamp `p`, so values outside 0 to 1 run past the ends; callers ease or clamp first.
 */
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** Rises from second `a` and falls from second `b`, each over `f` seconds. */
export const win = (t: number, a: number, b: number, f = 0.25) => sm((t - a) / f) * (1 - sm((t - b) / f))
export const times = <T,>(count: number, make: (i: number) => T) => Array.from({ length: count }, (_, i) => make(i))
/**
 * SVG applies the list from right to left: scale and turn happen about the figure's own origin,
 * and only then is it moved. Figures are therefore drawn around (0, 0).
 */
export const placed = (x: number, y: number, scale: number | string = 1, turn = 0) =>
  `translate(${x} ${y}) rotate(${turn}) scale(${scale})`

/**
 * Both colours must be written as "#rrggbb", since the channels are cut out by position; the short
 * "#rgb" form or a name would give NaN. Halfway from "#000000" to "#ffffff" is "rgb(128, 128,
 * 128)".
 */
export function lerpColor(a: string, b: string, p: number): string {
  const channel = (text: string, i: number) => Number.parseInt(text.slice(1 + 2 * i, 3 + 2 * i), 16)
  return `rgb(${times(3, i => Math.round(mix(channel(a, i), channel(b, i), clamp(p)))).join(", ")})`
}

// Words and params

/** Every beat hangs on the narration, with a second to fall back on when the words have been changed. */
export function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = s.seconds
  return {
    s,
    t: s.t,
    dur,
    // An empty phrase goes straight to the fallback without a lookup. The `??` keeps a cue found
    // at second 0, which `||` would throw away.
    at: (phrase: string, fallback = 0, occurrence = 0) => (phrase ? (s.cue(phrase, occurrence) ?? fallback) : fallback),
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    endAll: (fallback = dur) => s.sentence(Number.MAX_SAFE_INTEGER)?.end ?? fallback,
  }
}

export function declared(key: string): unknown {
  const spec = meta.params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/**
 * A string that has been set wins even when it is empty, so a text can be blanked on purpose. Any
 * other type gives way to the declared default, and a missing default becomes "".
 */
export function txt(props: SceneInput, key: string): string {
  const value = props.params[key]
  return typeof value === "string" ? value : String(declared(key) ?? "")
}

/**
 * An empty array counts as set and stays empty. Only a value that is no array at all falls back to
 * the declared list, and then to [].
 */
export function list(props: SceneInput, key: string): readonly unknown[] {
  const value = props.params[key]
  if (Array.isArray(value)) return value
  const usual = declared(key)
  return Array.isArray(usual) ? usual : []
}

export const cueList = (props: SceneInput, key: string) => list(props, key).map(String)

/**
 * Needs at least one plain letter and no character from U+3400 to U+9FFF, so mixed text and bare
 * digits both count as not Latin and are measured at one em per character.
 */
export const latin = (text: string) => !/[\u3400-\u9fff]/.test(text) && /[A-Za-z]/.test(text)

/** By the class of a letter, its width in a bold sans-serif face. */
export const LETTER_EM: readonly (readonly [letters: RegExp, em: number])[] = [
  [/[il.,:;!|'’]/, 0.3],
  [/[fjtr()-]/, 0.4],
  [/[mw]/, 0.88],
  [/[MW]/, 0.95],
  [/[A-Z]/, 0.7],
  [/[0-9]/, 0.6],
  [/ /, 0.26],
  [/\?/, 0.5],
]

/**
 * The first matching class decides, and a letter outside them all counts 0.6. "Plop!" gives 0.7 +
 * 0.3 + 0.6 + 0.6 + 0.3 = 2.5 em. The patterns carry no `g` flag, which would make `test` remember
 * a position between letters.
 */
export const latinEm = (text: string) =>
  [...text].reduce((sum, letter) => sum + (LETTER_EM.find(([letters]) => letters.test(letter))?.[1] ?? 0.6), 0)

/** The size asked for, or less where the text would not fit into `room`. */
export function fitted(text: string, size: number, room: number): number {
  // Spreading counts code points, so a character stored as a surrogate pair is one em and not two.
  // An empty text has zero ems and keeps its size instead of dividing by zero.
  const em = latin(text) ? latinEm(text) : [...text].length
  return em ? Math.min(size, room / em) : size
}

// Pictures

/** A scene's own asset of the same name replaces a painted picture. */
export function art(props: SceneInput, name: string): SceneAsset | undefined {
  // With neither source the result is undefined, on which `Sticker` draws nothing and `Plate`
  // leaves its plain background.
  return assets(props)[name] ?? (MEDIA[name] ? { src: MEDIA[name], kind: "image" } : undefined)
}

/** The tadpoles' five forms, in the order in which they grow. */
export const STAGE = ["tad0", "tad1", "tad2", "tad3", "tad4"]

/**
 * Of each sticker: width over height, the share that its shadow takes on either side and above and below, and how high
 * it is beside the others.
 */
export type Geometry = { aspect: number; px: number; py: number; rawH: number }
/**
 * `aspect` belongs to the whole picture with its shadow margins, while the heights passed to
 * `Sticker` and `spot` mean the visible body alone. Both convert by way of `py`, so a new picture
 * needs its margins measured too.
 */
export const ART: Record<string, Geometry> = {
  duck: { aspect: 1.7330677290836654, px: 0.028735632183908046, py: 0.027888446215139442, rawH: 273 },
  duckling: { aspect: 1.1096938775510203, px: 0.028735632183908046, py: 0.02806122448979592, rawH: 192 },
  fish: { aspect: 1.6384180790960452, px: 0.028735632183908046, py: 0.02824858757062147, rawH: 258 },
  frogmom: { aspect: 1.0494571773220749, px: 0.028735632183908046, py: 0.027744270205066344, rawH: 347 },
  goose: { aspect: 1.2340425531914894, px: 0.028735632183908046, py: 0.028368794326241134, rawH: 517 },
  tad0: { aspect: 2.409972299168975, px: 0.028735632183908046, py: 0.027700831024930747, rawH: 140 },
  tad1: { aspect: 1.839323467230444, px: 0.028735632183908046, py: 0.02748414376321353, rawH: 185 },
  tad2: { aspect: 1.851063829787234, px: 0.028735632183908046, py: 0.027659574468085105, rawH: 189 },
  tad3: { aspect: 1.3122171945701357, px: 0.028735632183908046, py: 0.02865761689291101, rawH: 200 },
  tad4: { aspect: 1.0545454545454545, px: 0.028735632183908046, py: 0.027878787878787878, rawH: 234 },
  turtle: { aspect: 2.196969696969697, px: 0.028735632183908046, py: 0.027777777777777776, rawH: 299 },
}

/**
 * An unknown name gets 140, the same as "tad0", and so `grownTo` returns its height unchanged.
 * "tad4" beside a tadpole of 70 stands 70 * 234 / 140 = 117 high.
 */
export const rawH = (name: string) => ART[name]?.rawH || 140
/** How high a form stands beside a plain tadpole of height `h`. */
export const grownTo = (name: string, h: number) => (h * rawH(name)) / rawH("tad0")

/** A point of a sticker's visible body, by its fractions, where the sticker stands with its foot at (x, y). */
export function spot(name: string, x: number, y: number, h: number, fx: number, fy: number, flip = false) {
  // Dividing by 1 - 2 * py turns the body's height into that of the picture, `aspect` makes it a
  // width, and 1 - 2 * px takes the side margins off again. A flip mirrors `fx` within this width.
  // This must agree with the box in `Sticker`, though it knows nothing of rotation or squash.
  const { aspect, px, py } = ART[name] ?? { aspect: 1, px: 0, py: 0 }
  const w = (h * aspect * (1 - 2 * px)) / (1 - 2 * py)
  return { x: x - w / 2 + w * (flip ? 1 - fx : fx), y: y - h + h * fy, w }
}

// The stage

export const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: "100%", height: "100%" }

/** The root of every shot: a stage of 1920 × 1080, scaled into the frame. */
export function Shot({ props, opacity = 1, children }: { props: SceneInput; opacity?: number; children: ReactNode }) {
  // The smaller ratio wins, so the whole stage stays visible and the spare room shows the
  // background. A frame of 1080 × 1920 gives a scale of 0.5625, a stage 607.5 high and 656.25
  // pixels free above it.
  const fit = Math.min(props.width / W, props.height / H)
  // The offsets are in frame pixels because the translation stands before the scale; with the
  // origin at the top left corner they need no further correction.
  const place = `translate(${(props.width - W * fit) / 2}px, ${(props.height - H * fit) / 2}px) scale(${fit})`
  const stage: CSSProperties = { position: "absolute", width: W, height: H, transform: place, transformOrigin: "0 0" }
  return (
    <div style={{ ...FULL, overflow: "hidden", background: SKY, opacity }}>
      <div style={{ ...stage, overflow: "hidden" }}>{children}</div>
    </div>
  )
}

/** 1 within the shot, and less over its first `inS` and last `outS` seconds. */
export const fadeEdges = (t: number, dur: number, inS = 0, outS = 0) =>
  Math.min(inS ? sm(t / inS) : 1, outS ? sm((dur - t) / outS) : 1)

/**
 * Brings the "paper" filter that the paper figures name in `url(#paper)`, so `Bubble`, `Burst`,
 * `Tiles` and `Tag` belong inside it. The viewBox lets its children use stage coordinates.
 */
export function Svg({ opacity, children }: { opacity?: number; children: ReactNode }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FULL, overflow: "visible", opacity }} aria-hidden="true">
      <defs>
        <filter id="paper" x="-20%" y="-20%" width="140%" height="160%">
          <feDropShadow dx="0" dy="5" stdDeviation="4" floodColor="#3b2a1e" floodOpacity=".28" />
        </filter>
      </defs>
      {children}
    </svg>
  )
}

/** Zoom, and how far the middle of the view lies from the middle of the stage. */
export type View = { s: number; x: number; y: number }

/** Looks at a point, as nearly as it can without showing an edge of the plate. */
export function aim(s: number, qx: number, qy: number): View {
  // Half the width and height of the stage that the zoom leaves in view; the centre must keep that
  // far from each edge. At zoom 1 the range shrinks to the middle, so the point asked for has no
  // effect. Below 1 the lower limit would pass the upper one, so `s` should be at least 1.
  const [hw, hh] = [W / 2 / s, H / 2 / s]
  return { s, x: clamp(qx, hw, W - hw) - W / 2, y: clamp(qy, hh, H - hh) - H / 2 }
}

/**
 * Repeats the transform of `Camera` as arithmetic, for things drawn outside it that must point at
 * something within. A change to one needs the same change in the other. The camera's shake is not
 * included.
 */
export const toScreen = ({ s, x, y }: View, wx: number, wy: number) => ({
  x: W / 2 + s * (wx - W / 2 - x),
  y: H / 2 + s * (wy - H / 2 - y),
})

/**
 * Between two views from `aim` the blend shows no edge either, as long as `p` stays within 0 and
 * 1: the room to move grows faster than linearly at first. From zoom 1 at x 0 to zoom 2 at x 480,
 * the half is zoom 1.5 at x 240, where 320 would be allowed.
 */
export const camMix = (a: View, b: View, p: number): View => ({
  s: mix(a.s, b.s, p),
  x: mix(a.x, b.x, p),
  y: mix(a.y, b.y, p),
})

export function Camera({
  s = 1,
  x = 0,
  y = 0,
  shake = "none",
  children,
}: Partial<View> & { shake?: string; children: ReactNode }) {
  // The shake sits on the outer box, so it is measured in stage pixels and does not grow with the
  // zoom. Inside, the shift is applied before the scale about the middle, which brings the point
  // (x, y) off centre to the middle of the view.
  return (
    <div style={{ ...FULL, overflow: "hidden", transform: shake }}>
      <div style={{ ...FULL, transform: `scale(${s}) translate(${-x}px, ${-y}px)` }}>{children}</div>
    </div>
  )
}

export function Plate({ props, name }: { props: SceneInput; name: string }) {
  const asset = art(props, name)
  return (
    <div style={{ ...FULL, background: SKY }}>{asset && <Media asset={asset} frame={props.frame} fit="cover" />}</div>
  )
}

/** The foot of its visible body stands at (x, y), and `h` is that body's height. */
export type StickerProps = {
  props: SceneInput
  name: string
  x: number
  y: number
  h: number
  flip?: boolean
  rot?: number
  sx?: number
  sy?: number
  opacity?: number
}

export function Sticker({ props, name, x, y, h, flip = false, rot = 0, sx = 1, sy = 1, opacity = 1 }: StickerProps) {
  const asset = art(props, name)
  // A missing picture is not an error: the figure is simply left out. Zero or negative height or
  // opacity ends here too, before it can produce an odd box.
  if (!asset || opacity <= 0 || h <= 0) return null
  const { aspect, py } = ART[name] ?? { aspect: 1, py: 0 }
  // The picture is taller than the body by the shadow above and below. A "tad4" body of 117 needs
  // a picture about 123.9 high.
  const height = h / (1 - 2 * py)
  const width = height * aspect
  // The top lies one shadow margin above the body's top, which puts the lower end of the body
  // exactly at `y`.
  const box: CSSProperties = { position: "absolute", left: x - width / 2, top: y - h - height * py, width, height }
  // The mirroring happens before the turn, so a positive `rot` is clockwise on the screen whether
  // flipped or not. The origin below is the foot, which keeps a figure on the ground while it
  // squashes or leans.
  const transform = `rotate(${rot}deg) scale(${flip ? -sx : sx}, ${sy})`
  return (
    <div style={{ ...box, opacity, transform, transformOrigin: `50% ${(1 - py) * 100}%` }}>
      <Media asset={asset} frame={props.frame} fit="contain" />
    </div>
  )
}

// Paper figures

export type Lettered = { fonts: Fonts; text: string; x: number; y: number; p: number }
export const bold = (fonts: Fonts) => ({ fontFamily: fonts.text, fontWeight: 900, textAnchor: "middle" }) as const

export type BubbleProps = Lettered & {
  size?: number
  tail?: "left" | "right" | "none"
  color?: string
  wobble?: number
}

export function Bubble({ x, y, text, p, fonts, size = 120, tail = "left", color = CORAL, wobble = 0 }: BubbleProps) {
  if (p <= 0 || !text) return null
  // The width follows the number of characters, with a minimum for short texts. At size 120, three
  // characters give 223.2 + 72 = 295.2, while a single one would give 146.4 and is raised to 150.
  const [w, h] = [Math.max(1.25 * size, 0.62 * size * [...text].length + 0.6 * size), 1.05 * size]
  const side = tail === "left" ? -1 : 1
  return (
    <g transform={placed(x, y, back(p), wobble)} opacity={clamp(4 * p)} filter="url(#paper)">
      <rect x={-w / 2} y={-h / 2} width={w} height={h} rx={h / 2} fill={PAPER} />
      {tail !== "none" && (
        <>
          <circle cx={side * 0.42 * w} cy={0.62 * h} r={0.13 * size} fill={PAPER} />
          <circle cx={side * 0.58 * w} cy={0.9 * h} r={0.08 * size} fill={PAPER} />
        </>
      )}
      <text {...bold(fonts)} y={0.3 * size} fontSize={0.78 * size} fill={color}>
        {text}
      </text>
    </g>
  )
}

/**
 * Builds a closed star outline around (0, 0), a quarter wider than high. Even points reach out and
 * odd ones stay at 0.62 of the radius. The uneven reach comes from a sine of the index and not
 * from chance, so the shape does not flicker from frame to frame.
 */
export function jagged(r: number): string {
  const points = times(22, i => {
    const [angle, reach] = [(2 * Math.PI * i) / 22, i % 2 ? 0.62 * r : r * (1 + 0.12 * Math.sin(2.3 * i))]
    return `${(1.25 * reach * Math.cos(angle)).toFixed(1)} ${(reach * Math.sin(angle)).toFixed(1)}`
  })
  return `M${points.join("L")}Z`
}

export function Burst({ x, y, text, p, fonts, r = 170, rot = -8 }: Lettered & { r?: number; rot?: number }) {
  if (p <= 0 || !text) return null
  // Latin text gets a narrower room, 1.6 radii against 2.5. With a radius of 170, "Plop!" is
  // limited to 272 / 2.5 = 108.8 instead of 132.6. The first test also guarantees a letter, so
  // `latinEm` is not zero here.
  const size = latin(text) ? Math.min(0.78 * r, (1.6 * r) / latinEm(text)) : fitted(text, 0.78 * r, 2.5 * r)
  return (
    <g transform={placed(x, y, back(clamp(1.6 * p), 2.6), rot)} filter="url(#paper)">
      <path d={jagged(r)} transform="scale(1.1)" fill={PAPER} />
      <path d={jagged(r)} fill={SUN} />
      <text
        {...bold(fonts)}
        y={size / 3}
        fontSize={size}
        letterSpacing={latin(text) ? 0 : -4}
        fill={CORAL}
        stroke={PAPER}
        strokeWidth={10}
        strokeLinejoin="round"
        paintOrder="stroke"
      >
        {text}
      </text>
    </g>
  )
}

export const TILE_COLORS = [CORAL, "#ffb300", "#4fa3e0", "#66bb6a", "#ab7ad6"]

/**
 * `x` is the middle of the tile, `p` its progress in dropping, and `turn` its lean in degrees at
 * this moment.
 */
export type Tile = { text: string; x: number; w: number; p: number; turn: number }
export type TilesProps = Omit<Lettered, "p"> & { size: number; t: number; at: number; gap?: number; stagger?: number }

/** A title of paper tiles that drop in: one for each Chinese character, or for each word of another script. */
export function Tiles({ text, x, y, size, t, at, fonts, gap = 1.12, stagger = 0.13 }: TilesProps) {
  // Neighbouring tiles lean to opposite sides, the first one to the left.
  const side = (i: number) => (i % 2 ? 1 : -1)
  const isLatin = latin(text)
  const font = isLatin ? 0.6 * size : 0.76 * size
  // Runs of spaces make no empty tiles. In other scripts each code point is a tile, and so is a
  // space.
  const words = isLatin ? text.split(/\s+/).filter(Boolean) : [...text]
  const widths = words.map(word => (isLatin ? latinEm(word) * font + 0.42 * size : size))
  const space = isLatin ? 0.16 * size : (gap - 1) * size
  // The row is centred on `x`. Three characters at size 100 with the usual gap take 300 + 2 * 12 =
  // 324, which puts the middle of the third at x - 162 + 224 + 50 = x + 112.
  const total = widths.reduce((sum, w) => sum + w, 0) + space * (words.length - 1)
  const tiles = words.map((word, i): Tile => {
    const before = widths.slice(0, i).reduce((sum, w) => sum + w + space, 0)
    // Each tile takes half a second and starts `stagger` after the one before, or 1.5 times that
    // for words. By default the third character starts 0.26 seconds after `at`.
    const p = clamp((t - at - i * stagger * (isLatin ? 1.5 : 1)) / 0.5)
    // The amount of lean repeats after three tiles. It eases to 60 % of this value as the tile
    // lands, so a settled title is still slightly crooked.
    const lean = isLatin ? 3 + (i % 3) : 4 + 2 * (i % 3)
    return {
      text: word,
      x: x - total / 2 + before + widths[i] / 2,
      w: widths[i],
      p,
      turn: side(i) * lean * (1 - 0.4 * p),
    }
  })
  return (
    <>
      {tiles.map(({ text: word, x: cx, w, p, turn }, i) => (
        <g
          key={i}
          transform={placed(cx, y - (1 - back(p, 2.2)) * 260, 1, turn)}
          opacity={clamp(4 * p)}
          filter="url(#paper)"
        >
          <rect x={-w / 2 - 7} y={-size / 2 - 7} width={w + 14} height={size + 14} rx={0.16 * size} fill={PAPER} />
          <rect x={-w / 2} y={-size / 2} width={w} height={size} rx={0.13 * size} fill={TILE_COLORS[i % 5]} />
          <text {...bold(fonts)} y={isLatin ? 0.36 * font : 0.29 * size} fontSize={font} fill={PAPER}>
            {word}
          </text>
        </g>
      ))}
    </>
  )
}

export type TagProps = Lettered & {
  size?: number
  color?: string
  fill?: string
  rot?: number
  anchor?: "middle" | "start"
}

export function Tag({
  x,
  y,
  text,
  p,
  fonts,
  size = 40,
  color = INK,
  fill = PAPER,
  rot = -3,
  anchor = "middle",
}: TagProps) {
  if (p <= 0 || !text) return null
  // Characters up to U+00FF count 0.58 em and others a full one; this is a rougher measure than
  // `latinEm`. "abc" at size 40 makes a tag (1.74 + 0.9) * 40 = 105.6 wide.
  const ems = [...text].reduce((sum, letter) => sum + (letter.charCodeAt(0) <= 0xff ? 0.58 : 1), 0)
  const [w, h] = [(ems + 0.9) * size, 1.55 * size]
  // With "start", `x` is the left edge of the paper and the tag grows and turns about that edge.
  // The text stays centred on the paper in both cases.
  const left = anchor === "middle" ? -w / 2 : 0
  return (
    <g transform={placed(x, y, back(p, 2), rot)} opacity={clamp(4 * p)} filter="url(#paper)">
      <rect x={left} y={-h / 2} width={w} height={h} rx={0.3 * h} fill={fill} />
      <text {...bold(fonts)} x={left + w / 2} y={0.36 * size} fontSize={size} fill={color}>
        {text}
      </text>
    </g>
  )
}

// The pond

export const BEAMS = [
  [380, 90, 0],
  [640, 60, 1.3],
  [900, 120, 2.1],
  [1180, 70, 0.7],
  [1450, 100, 2.8],
]

export function Rays({ t, top = WL, glow = 1 }: { t: number; top?: number; glow?: number }) {
  return (
    <Svg>
      <linearGradient id="ray" x2="0" y2="1">
        <stop offset="0" stopColor="#fffbe0" stopOpacity=".55" />
        <stop offset="1" stopColor="#fffbe0" stopOpacity="0" />
      </linearGradient>
      {BEAMS.map(([x, w, ph]) => {
        // The phase from `BEAMS` keeps the beams out of step. The lower end sways twice as far as
        // the upper one, so a beam seems to swing from the surface and not to slide.
        const sway = 40 * Math.sin(0.5 * t + ph)
        const foot = x + 2 * sway
        const beam = `M${x + sway} ${top}H${x + w + sway}L${foot + w + 360} ${top + 760}H${foot + 180}Z`
        return <path key={x} d={beam} fill="url(#ray)" opacity={(0.25 + 0.18 * Math.sin(0.8 * t + 2 * ph)) * glow} />
      })}
    </Svg>
  )
}

export function Caustics({
  t,
  top = WL,
  seed = 4,
  opacity = 1,
}: {
  t: number
  top?: number
  seed?: number
  opacity?: number
}) {
  // Rendering starts a fresh generator from the seed, so each frame gets the same spots and only
  // `t` moves them. Adding or reordering calls of `r` would rearrange the whole pattern.
  const r = seeded(seed)
  const spots = times(38, () => ({ x: 1920 * r(), y: top + 20 + 260 * r(), s: 0.5 + r(), ph: 6.28 * r() }))
  return (
    <Svg opacity={opacity}>
      {spots.map(({ x, y, s, ph }, i) => {
        // Drifts to the right at 14 * s pixels a second, larger spots faster, and comes back at
        // the left edge. The remainder keeps x below the stage's width however long the shot
        // lasts.
        const place = placed((x + 14 * t * s + W) % W, y + 8 * Math.sin(1.3 * t + ph), 1, 12 * Math.sin(t + ph))
        const light = 0.18 + 0.22 * Math.abs(Math.sin(1.7 * t + ph))
        return <ellipse key={i} transform={place} rx={26 * s} ry={7 * s} fill="#fffde8" opacity={light} />
      })}
    </Svg>
  )
}

export type BubblesProps = {
  t: number
  seed?: number
  n?: number
  x0?: number
  x1?: number
  bottom?: number
  top?: number
  size?: number
}

export function Bubbles({ t, seed = 7, n = 18, x0 = 0, x1 = W, bottom = H, top = WL + 10, size = 1 }: BubblesProps) {
  const r = seeded(seed)
  // The height of the climb, by which the speed is divided below; `bottom` must lie under `top`.
  const span = bottom - top
  const bubbles = times(n, () => ({
    x: x0 + r() * (x1 - x0),
    v: 50 + 70 * r(),
    radius: (5 + 12 * r()) * size,
    ph: r(),
  }))
  return (
    <Svg>
      {bubbles.map(({ x, v, radius, ph }, i) => {
        // The share of the climb done so far, starting over at 1. With the usual span of 737 a
        // bubble of 70 pixels a second takes about 10.5 seconds. The random phase spreads the
        // bubbles over the height from the first frame on.
        const q = ((t * v) / span + ph) % 1
        // Fades in over the first sixth and out over the last, which hides the jump from the top
        // back to the bottom.
        const opacity = 0.85 * Math.min(1, 6 * q, 6 * (1 - q))
        return (
          <g key={i} transform={placed(x + 10 * Math.sin(2 * t + i), bottom - q * span)} opacity={opacity}>
            <circle r={radius} fill="rgba(255,255,255,.18)" stroke="#f4fffb" strokeWidth={2.5} />
            <circle cx={-0.35 * radius} cy={-0.35 * radius} r={0.25 * radius} fill="#fff" />
          </g>
        )
      })}
    </Svg>
  )
}

export type WeedsProps = { t: number; side?: "both" | "left" | "right"; seed?: number; dark?: number }

/** Blades in front of everything, at the lower corners. */
export function Weeds({ t, side = "both", seed = 12, dark = 0.55 }: WeedsProps) {
  const r = seeded(seed)
  const cluster = (x0: number, dir: number) =>
    times(6, i => ({ x: x0 + dir * 34 * i + 20 * r(), h: 260 + 300 * r(), w: 22 + 16 * r(), ph: 6.28 * r(), c: r() }))
  // Both clusters draw on one generator, the left one first. The left blades are thus the same for
  // "both" and "left", while the right ones change shape between "both" and "right".
  const blades = [...(side === "right" ? [] : cluster(-20, 1)), ...(side === "left" ? [] : cluster(1940, -1))]
  return (
    <Svg opacity={dark}>
      {blades.map(({ x, h, w, ph, c }, i) => {
        // The tip follows the middle by 0.8 radians and swings wider, which makes the blade bend
        // like something soft.
        const [middle, tip] = [46 * Math.sin(1.1 * t + ph), 70 * Math.sin(1.1 * t + ph - 0.8)]
        const [bend, waist] = [x + 0.6 * middle, 1090 - 0.55 * h]
        // The foot lies at 1090, ten pixels below the stage, so the cut end is out of sight.
        const left = `M${x - w / 2} 1090Q${bend - w / 2} ${waist} ${x + tip} ${1090 - h}`
        const right = `Q${bend + w / 2} ${waist} ${x + w / 2} 1090Z`
        return <path key={i} d={left + right} fill={c > 0.5 ? "#2e6b3a" : "#3d7f45"} />
      })}
    </Svg>
  )
}

/** What lies under water shows only faintly. */
export function Floating({ wl = WL, ...sticker }: StickerProps & { wl?: number }) {
  // Both copies are cut at this same line, one from below and one from above, so they meet without
  // gap or overlap. They need identical sticker props, or the body would break at the surface.
  const line = wl + 3
  return (
    <>
      <div style={{ ...FULL, clipPath: `inset(0 0 ${H - line}px 0)` }}>
        <Sticker {...sticker} />
      </div>
      <div style={{ ...FULL, clipPath: `inset(${line}px 0 0 0)`, opacity: 0.42 }}>
        <Sticker {...sticker} />
      </div>
    </>
  )
}

/**
 * `age` counts seconds since the event and may be negative, which the effects take as not yet
 * begun.
 */
export type Ageing = { x: number; y: number; age: number }

export function Ripple({ x, y, age, size = 90, wl = 1 }: Ageing & { size?: number; wl?: number }) {
  // The last ring starts at 0.5 and lives 0.9 seconds, so nothing is left after 1.4. Longer delays
  // or lives need a later limit.
  if (age < 0 || age > 1.4) return null
  return (
    <>
      {[0, 0.25, 0.5].map(delay => {
        const q = clamp((age - delay) / 0.9)
        if (q <= 0 || q >= 1) return null
        // Each ring grows from 0.3 to 1.3 times `size`. Here `wl` is a factor for how flat the
        // ellipse is, not a height on the plate as in `Floating`.
        const rx = size * (0.3 + q)
        const line = { fill: "none", stroke: "#fff", strokeWidth: 5 * (1 - q), opacity: 1 - q }
        return <ellipse key={delay} cx={x} cy={y} rx={rx} ry={0.22 * wl * rx} {...line} />
      })}
    </>
  )
}

export function Splash({ x, y, age, size = 1 }: Ageing & { size?: number }) {
  // Drops follow a throw with gravity: a steady rise less 900 * age ** 2. At size 1 the inner ones
  // start at 220 pixels a second, peak after about 0.12 seconds and are 400 pixels below their
  // start at 0.8, when they have faded out.
  if (age < 0 || age > 0.8) return null
  return (
    <>
      {[-3, -2, -1, 1, 2, 3].map(i => (
        <ellipse
          key={i}
          cx={x + 38 * i * size * age}
          cy={y - (260 - 40 * Math.abs(i)) * size * age + 900 * size * age ** 2}
          rx={9 * size}
          ry={13 * size}
          fill="#e9fbff"
          stroke="#fff"
          strokeWidth={2}
          opacity={1 - age / 0.8}
        />
      ))}
    </>
  )
}

export type TwinkleProps = { x: number; y: number; p: number; size?: number; color?: string }

export function Twinkle({ x, y, p, size = 22, color = "#fffde7" }: TwinkleProps) {
  if (p <= 0 || p >= 1) return null
  // A star of four points: the curves between them have their control point in the centre, which
  // pulls the sides inwards.
  const star = `M0 ${-size}Q0 0 ${size} 0Q0 0 0 ${size}Q0 0 ${-size} 0Q0 0 0 ${-size}Z`
  return <path d={star} transform={placed(x, y, Math.sin(p * Math.PI), 90 * p)} fill={color} />
}

/** A ring of twinkles that flies out from a point, for one second. */
export function Sparkle({ x, y, age, r = 140 }: Ageing & { r?: number }) {
  if (age < 0 || age > 1) return null
  // The twinkles reach their full distance at 0.7 seconds and finish their own life there, since
  // `age` also serves as their progress from 0 to 1.
  const far = r * out3(age / 0.7)
  return (
    <>
      {times(10, i => {
        const angle = (i * Math.PI) / 5 + 0.3
        const [cx, cy] = [x + far * Math.cos(angle), y + 0.8 * far * Math.sin(angle)]
        const color = i % 3 ? "#fffde7" : "#ffe082"
        return <Twinkle key={i} x={cx} y={cy} p={age} size={i % 2 ? 22 : 34} color={color} />
      })}
      <circle
        cx={x}
        cy={y}
        r={0.9 * r * out3(age / 0.5)}
        fill="none"
        stroke="#fff"
        strokeWidth={10 * (1 - age)}
        opacity={1 - age}
      />
    </>
  )
}

/** Signs of singing that drift up and to the left. */
export function Notes({
  x,
  y,
  t,
  on = 1,
  text = "♪",
}: {
  x: number
  y: number
  t: number
  on?: number
  text?: string
}) {
  if (on <= 0) return null
  return (
    <g opacity={on}>
      {times(3, i => {
        // The notes are a third of a cycle apart, and a cycle lasts 1 / 0.7, about 1.43 seconds.
        // Their opacity is zero at both ends, so the return to the start is not seen.
        const q = (0.7 * t + i / 3) % 1
        const place = { x: x - 90 * q + 18 * Math.sin(9 * q + i), y: y - 170 * q, opacity: Math.sin(q * Math.PI) }
        const ink = { fill: i === 1 ? "#4fa3e0" : CORAL, stroke: PAPER, strokeWidth: 6, paintOrder: "stroke" }
        return (
          <text key={i} {...place} {...ink} fontSize={52 - 6 * i} fontWeight={900}>
            {text}
          </text>
        )
      })}
    </g>
  )
}

/** Places behind a leader of 90 pixels' height, and how large each is beside it. */
export const CREW = [
  { dx: 0, dy: 0, k: 1, ph: 0 },
  { dx: -170, dy: -70, k: 0.78, ph: 1.7 },
  { dx: -150, dy: 80, k: 0.74, ph: 3.1 },
  { dx: -300, dy: 10, k: 0.66, ph: 4.4 },
  { dx: -290, dy: -130, k: 0.6, ph: 5.3 },
]

/** (x, y) is the top of the leader, and `h` the height that it has as a plain tadpole. */
export type SwarmProps = {
  props: SceneInput
  t: number
  x: number
  y: number
  h: number
  stage: number
  /** From this form (0) to the next (1). */
  morph?: number
  dir?: number
  n?: number
  tilt?: number
  speed?: number
  /**
   * The place in `CREW` of a single member to show; a negative number shows them all.
   */
  only?: number
}

export function Swarm({
  props,
  t,
  x,
  y,
  h,
  stage,
  morph = 0,
  dir = 1,
  n = 5,
  tilt = 0,
  speed = 1,
  only = -1,
}: SwarmProps) {
  const p = clamp(morph)
  // Swells by up to 16 % halfway through a change of form and is back at 1 at both ends.
  const pop = 1 + 0.16 * Math.sin(p * Math.PI)
  // The index is stored before the filter and the reversal, so a member keeps its phase and key
  // whether shown alone or in the group. `n` beyond the length of `CREW` adds nobody, and `only`
  // finds nobody at or beyond `n`.
  const members = CREW.map((member, i) => ({ ...member, i })).slice(0, n)
  // Later elements cover earlier ones, so the reversal puts the leader in front.
  const seen = members.filter(({ i }) => only < 0 || i === only).reverse()
  return (
    <>
      {seen.map(({ dx, dy, k, ph, i }) => {
        // Distances scale with the leader: at a height of 45 they are half of those in `CREW`. The
        // gentle drift of 16 and 12 pixels does not scale. A negative `dir` puts the followers on
        // the other side.
        const u = x + (dx * dir * h) / 90 + 16 * Math.sin(0.9 * t + ph)
        const v = y + (dy * h) / 90 + 12 * Math.cos(1.1 * t + ph)
        const wig = Math.sin(9 * speed * t + 3 * ph)
        const form = (s: number, opacity: number) => {
          // There is no form after 4, so a swarm at stage 4 should keep `morph` at 0; otherwise
          // its last form fades with nothing in its place.
          if (opacity <= 0.001 || s > 4) return null
          // Forms differ in height, so the foot is set at the top plus this height. That keeps the
          // tops together while one form fades into the next.
          const high = grownTo(STAGE[s], h * k)
          const rot = wig * (s === 4 ? 1.5 : 4) + tilt
          const [sx, sy] = [pop * (1 + 0.03 * wig), pop * (1 - 0.03 * wig)]
          const pose = { x: u, y: v + high, h: high, flip: dir < 0, rot, sx, sy, opacity }
          return <Sticker key={`${i}-${s}`} props={props} name={STAGE[s]} {...pose} />
        }
        return [form(stage, 1 - p), form(stage + 1, p)]
      })}
    </>
  )
}

// The puzzle of the mother

export type Card = { x: number; y: number; s: number }
/**
 * Shared default for `slot`; a card drawn elsewhere must pass its own position there, or pieces
 * fly to the wrong place.
 */
export const CARD: Card = { x: 1470, y: 34, s: 0.92 }

/** The middle of a chip on the card. */
export const slot = (i: number, card = CARD) => ({ x: card.x + card.s * (63 + 100 * i), y: card.y + card.s * 409 })

/**
 * A piece flies for 1.6 seconds, and its chip starts to fill 0.05 seconds before it lands and is
 * full at 1.9. The overlap matters because `FlyPiece` draws nothing once `fly` is 1.
 */
export const clueTiming = (t: number, at: number) => ({
  fly: clamp((t - at) / 1.6),
  got: clamp((t - at - 1.55) / 0.35),
})

/**
 * Clues already found are 1, the next one has the share `extra`, and the rest are 0: gotArr(2,
 * 0.5) gives [1, 1, 0.5, 0].
 */
export const gotArr = (have: number, extra = 0) => times(4, i => (i < have ? 1 : i === have ? extra : 0))

export function FrogPortrait({ got, done }: { got: readonly number[]; done: number }) {
  const isWhole = done > 0.5
  // Scales a part about (210, pivotY) and not about the card's corner: the inner group moves that
  // point to the origin and the outer one moves it back. The calls below follow the order of
  // painting, not of the clues: legs, belly, eyes, mouth for 2, 1, 0, 3.
  const part = (i: number, pivotY: number, marks: ReactNode) =>
    got[i] > 0 && (
      <g transform={placed(210, pivotY, back(got[i], 2.4))} opacity={clamp(3 * got[i])}>
        <g transform={placed(-210, -pivotY)}>{marks}</g>
      </g>
    )
  const leg = { fill: isWhole ? "#86b52c" : "#9ccc3c", stroke: "#5d8a1c", strokeWidth: 5 }
  const toes = { fill: "none", stroke: "#5d8a1c", strokeWidth: 5, strokeLinecap: "round" } as const
  const outline = { stroke: isWhole ? "#5d8a1c" : "#b9b09d", strokeDasharray: isWhole ? undefined : "16 12" }
  // The question mark drops to 0.35 as soon as each clue has begun to show, then disappears along
  // with `done`.
  const asking = (1 - done) * (got.every(share => share > 0) ? 0.35 : 1)
  return (
    <>
      <ellipse
        cx={210}
        cy={215}
        rx={118}
        ry={88}
        fill={lerpColor("#e3ddcf", GREEN, done)}
        strokeWidth={6}
        {...outline}
      />
      {done < 1 && (
        <text x={210} y={250} textAnchor="middle" fontSize={110} fontWeight={900} fill="#b9b09d" opacity={asking}>
          ?
        </text>
      )}
      {part(
        2,
        285,
        <>
          <ellipse rx={58} ry={34} transform={placed(112, 262, 1, -20)} {...leg} />
          <ellipse rx={58} ry={34} transform={placed(308, 262, 1, 20)} {...leg} />
          <path d="M70 290l-26 18M70 290l-10 26M70 290l8 26" {...toes} />
          <path d="M350 290l26 18M350 290l10 26M350 290l-8 26" {...toes} />
          <rect x={160} y={262} width={24} height={50} rx={12} {...leg} />
          <rect x={236} y={262} width={24} height={50} rx={12} {...leg} />
        </>,
      )}
      {part(1, 240, <ellipse cx={210} cy={240} rx={70} ry={50} fill="#fffaf0" stroke="#e6dcc4" strokeWidth={4} />)}
      {part(
        0,
        128,
        [160, 260].map(x => (
          <g key={x}>
            <circle cx={x} cy={128} r={38} fill={isWhole ? GREEN : "#c8e39a"} stroke="#5d8a1c" strokeWidth={5} />
            <circle cx={x} cy={126} r={26} fill="#fff" />
            <circle cx={x + 3} cy={128} r={14} fill={INK} />
            <circle cx={x + 8} cy={122} r={5} fill="#fff" />
          </g>
        )),
      )}
      {part(
        3,
        190,
        <path d="M140 182Q210 232 280 182" fill="#ff8a80" stroke="#7a3b2e" strokeWidth={7} strokeLinecap="round" />,
      )}
    </>
  )
}

export type CardProps = Card & { got: readonly number[]; done?: number; props: SceneInput; t: number; enter?: number }

export function PuzzleCard({ x, y, s = 1, got, done = 0, props, t, enter = 1 }: CardProps) {
  if (enter <= 0) return null
  const face = bold(props.fonts)
  const header = done > 0.5 ? "#7cb342" : CORAL
  const title = txt(props, "cardTitle")
  // Pulses between 0.33 and 0.55 once `done` is 1, and grows in with it before that.
  const halo = 0.55 * done * (0.6 + 0.4 * (0.5 + 0.5 * Math.sin(6 * t)))
  return (
    <Svg>
      <g transform={placed(x + (1 - out3(enter)) * 520, y, s, 2 - 2 * done)} filter="url(#paper)">
        {done > 0 && <rect x={-16} y={-16} width={452} height={492} rx={40} fill="#fff59d" opacity={halo} />}
        <rect x={-8} y={-8} width={436} height={476} rx={34} fill={PAPER} />
        <rect width={420} height={460} rx={28} fill="#fffdf6" stroke="#e8dcc2" strokeWidth={4} />
        <rect width={420} height={62} rx={28} fill={header} />
        <rect y={34} width={420} height={28} fill={header} />
        <text {...face} x={210} y={45} fontSize={fitted(title, 34, 340)} fill={PAPER} letterSpacing={6}>
          {title}
        </text>
        <g transform="translate(0 6)">
          <FrogPortrait got={got} done={done} />
        </g>
        {cueList(props, "clues")
          .slice(0, 4)
          .map((clue, i) => {
            // The chip reaches full strength when half of `got` has passed. Chips stand at (20 +
            // 100 * i, 376) and measure 86 × 66, which is where the 63 and 409 in `slot` come
            // from; move them together.
            const on = clamp(2 * got[i])
            // Clues of more than three characters start from the smaller size; either is then
            // fitted into 78 of the chip's 86 pixels. The hidden "?" ignores this and stays at 23.
            const size = fitted(clue, [...clue].length > 3 ? 18 : 23, 78)
            return (
              <g key={i} transform={placed(20 + 100 * i, 376)} opacity={0.35 + 0.65 * on}>
                <rect width={86} height={66} rx={14} fill={on > 0 ? CHIP[i] : "#efe8d8"} />
                <text {...face} x={43} y={44} fontSize={on > 0 ? size : 23} fill={on > 0 ? PAPER : "#b9b09d"}>
                  {on > 0 ? clue : "?"}
                </text>
              </g>
            )
          })}
      </g>
    </Svg>
  )
}

/** A piece of a jigsaw puzzle, with knobs to the right and below. */
export function jig(a: number): string {
  // The control points lie 1.6 * k outside the edge, and a curve with two such points reaches
  // three quarters of that. For a side of 100 a knob sticks out 21.6, beyond the square that `a`
  // describes.
  const k = 0.18 * a
  const knobs = [
    `L${a} ${0.35 * a}C${a + 1.6 * k} ${0.2 * a} ${a + 1.6 * k} ${0.8 * a} ${a} ${0.65 * a}`,
    `L${a} ${a}L${0.65 * a} ${a}C${0.8 * a} ${a + 1.6 * k} ${0.2 * a} ${a + 1.6 * k} ${0.35 * a} ${a}`,
  ]
  return `M0 0L${a} 0${knobs.join("")}L0 ${a}Z`
}

export type Spot = { x: number; y: number }
export type PieceProps = { from: Spot; to: Spot; p: number; i: number; text: string; fonts: Fonts }

export function FlyPiece({ from, to, p, i, text, fonts }: PieceProps) {
  if (p <= 0 || p >= 1) return null
  // One eased share drives place, size and turn, so they arrive together. The turn runs from -20
  // to 360 degrees, which leaves the piece upright at its goal.
  const q = sm(p)
  // Shrinks from 172.5 to 67.5 pixels, close to the size of a chip, so the handover is hardly
  // seen.
  const a = 150 * mix(1.15, 0.45, q)
  // An arc that stays below the upper edge.
  const [x, y] = [mix(from.x, to.x, q), Math.max(110, mix(from.y, to.y, q) - 220 * Math.sin(q * Math.PI))]
  return (
    <Svg>
      <g transform={placed(x, y, back(clamp(4 * p), 2.2), (1 - q) * -20 + 360 * q)} filter="url(#paper)">
        <g transform={placed(-a / 2, -a / 2)}>
          <path d={jig(a)} fill={PAPER} stroke={PAPER} strokeWidth={14} strokeLinejoin="round" />
          <path d={jig(a)} fill={CHIP[i]} />
          <text {...bold(fonts)} x={a / 2} y={0.6 * a} fontSize={fitted(text, 0.26 * a, 0.92 * a)} fill={PAPER}>
            {text}
          </text>
        </g>
      </g>
    </Svg>
  )
}
