// What the thirteen shots share: the stage with its camera and paper stickers, the props, and the weather.
import {
  assets,
  clamp,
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

/**
 * These two names are bound outside this module and read only inside functions. Importing the kit
 * for its arithmetic does not touch them, but a call of declared needs meta, and art needs MEDIA
 * when the scene has no picture of that name.
 */
declare const meta: SceneMeta
declare const MEDIA: Record<string, string>

export const W = 1920
export const H = 1080

export const INK = "#3b2a1e"
export const PAPER = "#fffaf0"
export const CORAL = "#f2665c"
export const SUN = "#ffc93c"
export const SKY = "#8fd3f4"
export const BROWN = "#8d6e63"

/**
 * Eases at both ends: the slope is zero at 0 and at 1, and a quarter of the way gives 0.156.
 */
export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Starts fast and settles: halfway in, the value is already 0.875.
 */
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/** Overshoots on its way from 0 to 1. */
export const back = (v: number, k = 1.9) => 1 + (k + 1) * (clamp(v) - 1) ** 3 + k * (clamp(v) - 1) ** 2
/**
 * Does not clamp `p`, so a share outside 0 to 1 goes on past the ends. Callers that need a limit
 * clamp first, as lerpColor does.
 */
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** Rises from second `a` and falls from second `b`, each over `f` seconds. */
export const win = (t: number, a: number, b: number, f = 0.25) => sm((t - a) / f) * (1 - sm((t - b) / f))
/** A wobble that starts at 1 and dies away; `d` is the seconds since it began. */
export const spring = (d: number, k = 6, w = 18) => (d < 0 ? 0 : Math.exp(-k * d) * Math.cos(w * d))
export const times = <T,>(count: number, make: (i: number) => T) => Array.from({ length: count }, (_, i) => make(i))
/**
 * Stays within 0 and 1 for negative values too: -0.25 gives 0.75. The looping props use it to
 * start again without keeping any state.
 */
const fraction = (v: number) => v - Math.floor(v)
/**
 * One decimal is enough for path points and keeps the long path strings short.
 */
const rounded = (v: number) => Number(v.toFixed(1))

/**
 * Reads two hex digits at each of positions 1, 3 and 5, so both inputs must have the form #rrggbb.
 * The result is an rgb() string and cannot be passed in again as a colour. A `p` beyond 1 stops at
 * `b`.
 */
export function lerpColor(a: string, b: string, p: number): string {
  const channels = (colour: string) => [1, 3, 5].map(at => Number.parseInt(colour.slice(at, at + 2), 16))
  const [from, to] = [channels(a), channels(b)]
  return `rgb(${from.map((value, i) => Math.round(mix(value, to[i], clamp(p)))).join(", ")})`
}

/** Every beat hangs on the narration, with a second to fall back on when the words have been changed. */
export function cues(props: SceneInput) {
  // A hook runs here, so cues has to be called while a component renders, and not inside a
  // condition or a loop.
  const s = useScene(props)
  const { t, seconds: dur, cue, sentence } = s
  return {
    s,
    t,
    dur,
    // An empty phrase goes straight to the fallback without a search. The `??` keeps a cue found
    // at second 0, which `||` would throw away.
    at: (phrase: string, fallback = 0, occurrence = 0) => (phrase ? (cue(phrase, occurrence) ?? fallback) : fallback),
    start: (i: number, fallback = 0) => sentence(i)?.start ?? fallback,
    end: (i: number, fallback = dur) => sentence(i)?.end ?? fallback,
    endAll: (fallback = dur) => sentence(Number.MAX_SAFE_INTEGER)?.end ?? fallback,
  }
}

/** Keeps the beats in their order, whatever is said when. */
export function chain(values: readonly number[], gap = 0.25): number[] {
  const chained: number[] = []
  // Each beat is compared with the already shifted one before it, so a delay passes down the row:
  // 3, 2, 2.1 with a gap of 0.4 become 3, 3.4, 3.8. The first beat is left as it is, and so is one
  // that comes late enough.
  for (const value of values) chained.push(chained.length ? Math.max(value, chained[chained.length - 1] + gap) : value)
  return chained
}

/**
 * Only a parameter declared as an object carries a default. An absent one gives undefined, which
 * txt turns into an empty string and list into an empty array.
 */
function declared(key: string): unknown {
  const param = meta.params?.[key]
  return typeof param === "object" ? param.default : undefined
}

/**
 * An empty string that was passed in counts as given and hides the default. A value of another
 * type, such as a number, is passed over for the default.
 */
export function txt(props: SceneInput, key: string): string {
  const value = props.params[key]
  return typeof value === "string" ? value : String(declared(key) ?? "")
}

/**
 * Takes the first of the two that is an array, so an empty array passed in wins over the declared
 * one.
 */
export function list(props: SceneInput, key: string): unknown[] {
  const value = [props.params[key], declared(key)].find(Array.isArray)
  return value ?? []
}

export const cueList = (props: SceneInput, key: string) => list(props, key).map(String)

/**
 * Layers spread this box first and their own style after it, so that later keys can override it.
 */
export const FRAME: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type ShotProps = { input: SceneInput; background?: string; opacity?: number; children: ReactNode }

/** The root of every shot: a stage of 1920 × 1080, scaled into the frame. */
export function Shot({ input, background = SKY, opacity = 1, children }: ShotProps) {
  // The smaller ratio keeps the whole stage in view, and what is left over is split evenly. An
  // input of 1080 × 1920 gives 0.5625 and leaves 656.25 pixels above and below, filled by the
  // background of the outer div.
  const fit = Math.min(input.width / W, input.height / H)
  const transform = `translate(${(input.width - W * fit) / 2}px, ${(input.height - H * fit) / 2}px) scale(${fit})`
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background, opacity }}>
      <div style={{ ...FRAME, overflow: "hidden", transformOrigin: "0 0", transform }}>{children}</div>
    </div>
  )
}

/**
 * Carries the `paper` filter that the props name by url(#paper), so they have to be drawn inside
 * an Svg to get their shadow. The filter area reaches further down than up because the shadow
 * falls downwards. Shapes may leave the stage here, and the frames around it cut them off.
 */
export function Svg({ children, style }: { children: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} preserveAspectRatio="none" style={{ ...FRAME, overflow: "visible", ...style }}>
      <defs>
        <filter id="paper" x="-20%" y="-20%" width="140%" height="160%">
          <feDropShadow dx={0} dy={5} stdDeviation={4} floodColor={INK} floodOpacity={0.28} />
        </filter>
      </defs>
      {children}
    </svg>
  )
}

/** A scene's own picture replaces the painted one of the same name. */
export function art(props: SceneInput, name: string): SceneAsset | undefined {
  // With neither picture the result is undefined: Plate then shows bare sky and Sticker draws
  // nothing.
  return assets(props)[name] ?? (MEDIA[name] ? { src: MEDIA[name], kind: "image" } : undefined)
}

/** Width over height of the whole picture, and the shares of its width and height that each margin takes. */
export const ART: Record<string, readonly [aspect: number, side: number, ends: number]> = {
  "farmer-aha": [0.8802, 0.0369, 0.0325],
  "farmer-laugh": [1.0234, 0.0326, 0.0334],
  "farmer-sit": [0.8282, 0.0392, 0.0325],
  "farmer-sleep": [1.0475, 0.0325, 0.034],
  "farmer-throw": [0.7499, 0.0436, 0.0327],
  "farmer-walk": [0.7443, 0.0436, 0.0325],
  "rabbit-daze": [0.9577, 0.0343, 0.0328],
  "rabbit-dizzy": [1.0161, 0.0329, 0.0335],
  "rabbit-run": [0.9988, 0.0329, 0.0329],
  stump: [1.2703, 0.0325, 0.0413],
}
/**
 * A picture without measurements counts as square and without margins, so its feet are taken to be
 * at its very bottom.
 */
const artOf = (name: string) => ART[name] ?? [1, 0, 0]

/**
 * The plate is cropped to fill the stage, unlike a sticker, which is always fitted whole into its
 * box.
 */
export function Plate({ props, name }: { props: SceneInput; name: string }) {
  const asset = art(props, name)
  return (
    <div style={{ ...FRAME, background: SKY }}>{asset && <Media asset={asset} frame={props.frame} fit="cover" />}</div>
  )
}

/** The feet stand on (x, y), and `h` is the height of what is to be seen, without the margins. */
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

export function Sticker({ props, name, x, y, h, flip, rot = 0, sx = 1, sy = 1, opacity = 1 }: StickerProps) {
  const asset = art(props, name)
  if (!asset || opacity <= 0 || h <= 0) return null
  const [aspect, , ends] = artOf(name)
  // Grows the visible height to that of the whole picture, margins included. A stump with h = 190
  // gets a box about 207 high and 263 wide.
  const height = h / (1 - 2 * ends)
  const width = height * aspect
  // The lower margin hangs below y by height * ends, which puts the visible feet exactly on y.
  const box = { left: x - width / 2, top: y - h - height * ends, width, height, opacity }
  // The scale acts before the turn, and both act about the feet. A mirrored sticker therefore
  // still leans the way `rot` says, and a squash through `sy` does not lift it off the ground.
  const transform = `rotate(${rot}deg) scale(${flip ? -sx : sx}, ${sy})`
  return (
    <div style={{ position: "absolute", ...box, transformOrigin: `50% ${100 * (1 - ends)}%`, transform }}>
      <Media asset={asset} frame={props.frame} fit="contain" />
    </div>
  )
}

/** A point of a sticker, in shares of its visible width and height from the upper left. */
export function spot(name: string, x: number, y: number, h: number, fx: number, fy: number, flip = false) {
  // Uses the same margins as Sticker, so props can be pinned to a hand or a head. It knows nothing
  // of `rot`, `sx` or `sy`: for a turned or squashed sticker the caller has to add these.
  const [aspect, side, ends] = artOf(name)
  // Visible width only. For the stump at h = 190 it is about 246, so a share of 0.6 lies 24.6 to
  // the right of x, or to the left when flipped.
  const w = (h * aspect * (1 - 2 * side)) / (1 - 2 * ends)
  return { x: x - w / 2 + w * (flip ? 1 - fx : fx), y: y - h + h * fy, w }
}

type Shake = readonly [x: number, y: number] | undefined
export type CameraProps = { s?: number; x?: number; y?: number; shake?: Shake; children: ReactNode }

/**
 * The shift acts before the zoom, so x and y are stage units measured from the middle, as aim
 * returns them. The shake sits on the outer frame and is not enlarged by the zoom. Its default
 * steps in when the function shake returns undefined.
 */
export function Camera({ s = 1, x = 0, y = 0, shake = [0, 0], children }: CameraProps) {
  return (
    <div style={{ ...FRAME, overflow: "hidden", transform: `translate(${shake[0]}px, ${shake[1]}px)` }}>
      <div style={{ ...FRAME, transformOrigin: "50% 50%", transform: `scale(${s}) translate(${-x}px, ${-y}px)` }}>
        {children}
      </div>
    </div>
  )
}

/** Looks at a point, as nearly as it can without showing an edge of the plate. */
export function aim(s: number, qx: number, qy: number) {
  // Half of what the camera sees at this zoom. At 1.28 that is 750 by 421.875, so the centre may
  // lie at 750 to 1170 across and 421.875 to 658.125 down; a look at (1080, 700) gives x = 120 and
  // y = 118.125. `s` must be at least 1, or the lower limit passes the upper one. At exactly 1 the
  // camera cannot move.
  const [hw, hh] = [W / 2 / s, H / 2 / s]
  return { s, x: clamp(qx, hw, W - hw) - W / 2, y: clamp(qy, hh, H - hh) - H / 2 }
}

export function shake(t: number, at: number, power = 22, len = 0.45): Shake {
  const d = t - at
  // Outside its time there is no shake at all, and Camera falls back to standing still.
  if (d < 0 || d > len) return undefined
  // The strength falls in a straight line from `power` to 0. The cosine makes the blow start with
  // a full vertical push, [0, 15.4] by default, while the sideways part starts at 0. Everything
  // follows from `t`, so frames can be drawn in any order.
  const k = (1 - d / len) * power
  return [k * Math.sin(95 * d), 0.7 * k * Math.cos(73 * d)]
}

/**
 * A length of 0 turns that fade off and avoids dividing by it. Taking the lesser of the two keeps
 * a short shot right when its fades overlap.
 */
export const fadeEdges = (t: number, dur: number, inS = 0, outS = 0) =>
  Math.min(inS ? sm(t / inS) : 1, outS ? sm((dur - t) / outS) : 1)

/**
 * Builds an SVG transform attribute, without units. A shape drawn around its own origin is scaled,
 * then turned in degrees, and last moved to (x, y).
 */
export const placed = (x: number, y: number, scale = 1, turn = 0) =>
  `translate(${x} ${y}) rotate(${turn}) scale(${scale})`

/**
 * One Latin letter is enough, but a single Chinese character rules it out. Digits or signs alone
 * count as not Latin and are measured one full width each by most callers.
 */
export const latin = (text: string) => /[a-z]/i.test(text) && !/[\u3400-\u9fff]/.test(text)

/** Widths of bold letters in em; the first class that holds a letter counts. */
const LETTERS: readonly (readonly [RegExp, number])[] = [
  [/[il.,:;!|'’]/, 0.3],
  [/[fjtr()-]/, 0.4],
  [/[mw]/, 0.88],
  [/[MW]/, 0.95],
  [/[A-Z]/, 0.7],
  [/\d/, 0.6],
  [/ /, 0.26],
  [/\?/, 0.5],
]

/**
 * Letters outside the classes, such as a or e, count 0.6. "Hi!" comes to 0.7 + 0.3 + 0.3 = 1.3, to
 * be multiplied by the font size. The patterns must stay without the g flag, or `test` would carry
 * its position from one letter to the next.
 */
export const latinEm = (text: string) =>
  [...text].reduce((sum, char) => sum + (LETTERS.find(([letters]) => letters.test(char))?.[1] ?? 0.6), 0)

type LetteringProps = {
  text: string
  size: number
  color: string
  fonts: Fonts
  x?: number
  y?: number
  edge?: number
  spacing?: number
}

export function Lettering({ text, size, color, fonts, x = 0, y = 0, edge, spacing }: LetteringProps) {
  // The rim is painted before the fill, so a thick edge grows outwards and does not eat into the
  // letters.
  const rim = edge ? ({ stroke: PAPER, strokeWidth: edge, strokeLinejoin: "round", paintOrder: "stroke" } as const) : {}
  const font = { fontFamily: fonts.text, fontWeight: 900, fontSize: size, letterSpacing: spacing }
  return (
    <text x={x} y={y} textAnchor="middle" fill={color} {...font} {...rim}>
      {text}
    </text>
  )
}

type BubbleProps = {
  x: number
  y: number
  text: string
  p: number
  size?: number
  tail?: "left" | "right" | "none"
  fonts: Fonts
  color?: string
  wobble?: number
}

export function Bubble({ x, y, text, p, size = 120, tail = "left", fonts, color = CORAL, wobble = 0 }: BubbleProps) {
  // At p = 0 the scale from `back` is 0 as well, so the bubble grows out of nothing without a
  // jump.
  if (p <= 0 || !text) return null
  // Widens with each character but never gets narrower than 1.25 times the size, so one character
  // still sits in a rounded pill. At size 120, three characters give 295.2.
  const w = Math.max(1.25 * size, 0.62 * size * [...text].length + 0.6 * size)
  const h = 1.05 * size
  const side = tail === "left" ? -1 : 1
  return (
    <g transform={placed(x, y, back(p), wobble)} opacity={clamp(4 * p)} filter="url(#paper)">
      {tail !== "none" && (
        <>
          <circle cx={side * 0.42 * w} cy={0.62 * h} r={0.13 * size} fill={PAPER} />
          <circle cx={side * 0.58 * w} cy={0.9 * h} r={0.08 * size} fill={PAPER} />
        </>
      )}
      <rect x={-w / 2} y={-h / 2} width={w} height={h} rx={h / 2} fill={PAPER} />
      <Lettering text={text} y={0.3 * size} size={0.78 * size} color={color} fonts={fonts} />
    </g>
  )
}

type BurstProps = { x: number; y: number; text: string; p: number; fonts: Fonts; r?: number; rot?: number }

export function Burst({ x, y, text, p, fonts, r = 170, rot = -8 }: BurstProps) {
  if (p <= 0 || !text) return null
  const points = times(22, i => {
    // Even points are tips and odd ones are notches. The sine makes the tips uneven by up to 12
    // percent, yet depends only on `i`, so the outline does not flicker between frames. All of it
    // is stretched 1.25 times sideways to make room for the text.
    const [a, rr] = [(2 * Math.PI * i) / 22, i % 2 ? 0.62 * r : r * (1 + 0.12 * Math.sin(2.3 * i))]
    return `${rounded(1.25 * rr * Math.cos(a))} ${rounded(rr * Math.sin(a))}`
  }).join(" L")
  const isLatin = latin(text)
  // The text is fitted to the burst, with a limit on its size. At r = 170 up to three Chinese
  // characters stand at 132.6, and four shrink to 99.45.
  const size = isLatin
    ? Math.min(0.78 * r, (1.6 * r) / latinEm(text))
    : Math.min(0.78 * r, (2.34 * r) / [...text].length)
  return (
    <g transform={placed(x, y, back(1.6 * p, 2.6), rot)} filter="url(#paper)">
      <path d={`M${points} Z`} fill={PAPER} transform="scale(1.1)" />
      <path d={`M${points} Z`} fill={SUN} />
      <Lettering
        text={text}
        y={isLatin ? size / 3 : (0.26 / 0.78) * size}
        size={size}
        color={CORAL}
        fonts={fonts}
        edge={10}
        spacing={isLatin ? undefined : -4}
      />
    </g>
  )
}

type TagProps = {
  x: number
  y: number
  text: string
  p: number
  fonts: Fonts
  size?: number
  color?: string
  fill?: string
  rot?: number
  anchor?: "middle" | "start"
}

export function Tag({ x, y, text, p, fonts, size = 40, anchor = "middle", ...look }: TagProps) {
  const { color = INK, fill = PAPER, rot = -3 } = look
  if (p <= 0 || !text) return null
  const w = [...text].reduce((sum, char) => sum + (char <= "\u00ff" ? 0.58 : 1) * size, 0.9 * size)
  const h = 1.55 * size
  // With "start" the left edge lies on x, so the tag pops out of that edge; otherwise it grows
  // from its middle.
  const left = anchor === "middle" ? -w / 2 : 0
  return (
    <g transform={placed(x, y, back(p, 2), rot)} opacity={clamp(4 * p)} filter="url(#paper)">
      <rect x={left} y={-h / 2} width={w} height={h} rx={0.3 * h} fill={fill} />
      <Lettering text={text} x={left + w / 2} y={0.36 * size} size={size} color={color} fonts={fonts} />
    </g>
  )
}

/**
 * Tiles picks from these with i % 5, so a change in their number must be made there too.
 */
const TILES = [CORAL, "#ffb300", "#4fa3e0", "#66bb6a", "#ab7ad6"]

type TilesProps = {
  text: string
  x: number
  y: number
  size: number
  t: number
  at: number
  fonts: Fonts
  gap?: number
  stagger?: number
}

/** A title of paper tiles that fall one by one: a tile for each character, or for each word of Latin letters. */
export function Tiles({ text, x, y, size: wanted, t, at, fonts, gap = 1.12, stagger = 0.13 }: TilesProps) {
  const isLatin = latin(text)
  // Splitting by words drops empty parts, so doubled spaces make no blank tile. The spread keeps a
  // character made of a surrogate pair in one piece.
  const parts = isLatin ? text.split(/\s+/).filter(Boolean) : [...text]
  // Widths are functions of the size because the title is measured twice, at the wanted size and
  // at the final one. Each of them is proportional to the size, so one division is enough to make
  // it fit.
  const widthAt = (size: number) =>
    isLatin ? parts.map(word => latinEm(word) * 0.6 * size + 0.42 * size) : parts.map(() => size)
  const between = (size: number) => (isLatin ? 0.16 : gap - 1) * size
  // Starting at minus one gap cancels the gap counted after the last tile: four characters at 200
  // take 4 * 200 + 3 * 24 = 872.
  const lengthAt = (size: number) => widthAt(size).reduce((sum, width) => sum + width + between(size), -between(size))
  // A longer title than the frame can hold is set smaller.
  const size = wanted * Math.min(1, 1760 / lengthAt(wanted))
  const widths = widthAt(size)
  const letter = isLatin ? { size: 0.6 * size, y: 0.216 * size } : { size: 0.76 * size, y: 0.29 * size }
  return parts.map((part, i) => {
    // Each tile falls for half a second. Words wait half as long again as characters, so the third
    // word starts 0.39 seconds after `at` by default.
    const p = clamp((t - at - i * stagger * (isLatin ? 1.5 : 1)) / 0.5)
    if (p <= 0) return null
    // Starts at the left edge of the centred title and adds the tiles and gaps before this one.
    const left = widths.slice(0, i).reduce((sum, width) => sum + width + between(size), x - lengthAt(size) / 2)
    // Neighbours lean to opposite sides, and each lean settles to 60 percent as the tile lands:
    // the first character goes from -4 to -2.4 degrees.
    const tilt = (isLatin ? 3 + (i % 3) : 4 + 2 * (i % 3)) * (1 - 0.4 * p) * (i % 2 ? 1 : -1)
    // The tile starts 260 above its place. Where `back` goes beyond 1 the sign turns, so the tile
    // dips below the line before it comes to rest.
    const [w, drop] = [widths[i], (1 - back(p, 2.2)) * -260]
    return (
      <g key={i} transform={placed(left + w / 2, y + drop, 1, tilt)} opacity={clamp(4 * p)} filter="url(#paper)">
        <rect x={-w / 2 - 7} y={-size / 2 - 7} width={w + 14} height={size + 14} rx={0.16 * size} fill={PAPER} />
        <rect x={-w / 2} y={-size / 2} width={w} height={size} rx={0.13 * size} fill={TILES[i % 5]} />
        <Lettering text={part} {...letter} color={PAPER} fonts={fonts} />
      </g>
    )
  })
}

/**
 * Ten points alternate between the outer and the inner radius, 36 degrees apart. The first is at
 * -90 degrees, which is straight up because y grows downwards.
 */
export function starPath(r: number, inner = 0.45): string {
  const points = times(10, i => {
    const [a, rr] = [((-90 + 36 * i) * Math.PI) / 180, i % 2 ? inner * r : r]
    return `${rounded(rr * Math.cos(a))} ${rounded(rr * Math.sin(a))}`
  })
  return `M${points.join(" L")} Z`
}

type StarRingProps = {
  x: number
  y: number
  t: number
  n?: number
  rx?: number
  ry?: number
  size?: number
  speed?: number
  opacity?: number
}

export function StarRing({ x, y, t, n = 5, rx = 120, ry = 34, size = 26, speed = 1.4, opacity = 1 }: StarRingProps) {
  if (opacity <= 0) return null
  return (
    <g opacity={opacity}>
      {times(n, i => {
        // `speed` counts turns per second, and i / n spreads the stars evenly round the ring.
        const a = 2 * Math.PI * (speed * t + i / n)
        // The lower half of the ellipse counts as near: stars there grow to 1.15 of the size, and
        // those at the top shrink to 0.65, which makes the flat ring look tilted.
        const depth = (Math.sin(a) + 1) / 2
        const transform = placed(x + rx * Math.cos(a), y + ry * Math.sin(a), 1, 220 * t + 40 * i)
        const edge = { stroke: PAPER, strokeWidth: 5, strokeLinejoin: "round" } as const
        const d = starPath(size * (0.65 + 0.5 * depth))
        return <path key={i} d={d} transform={transform} fill={i % 2 ? SUN : "#ffe082"} {...edge} />
      })}
    </g>
  )
}

type FlowerProps = { x: number; y: number; p: number; t: number; size?: number; color?: string; seed?: number }

/**
 * `p` opens the flower while `t` keeps it turning by 50 degrees a second. The seed only shifts the
 * starting angle, so that flowers side by side do not turn alike. The centre is drawn last to
 * cover the inner ends of the petals.
 */
export function Flower({ x, y, p, t, size = 46, color = "#ff8a80", seed = 0 }: FlowerProps) {
  if (p <= 0) return null
  const edge = { stroke: PAPER, strokeWidth: 4 }
  return (
    <g transform={placed(x, y, back(p, 2.2), 50 * t + 37 * seed)} filter="url(#paper)">
      {times(5, i => (
        <ellipse
          key={i}
          cy={-0.55 * size}
          rx={0.36 * size}
          ry={0.52 * size}
          transform={`rotate(${72 * i})`}
          fill={color}
          {...edge}
        />
      ))}
      <circle r={0.3 * size} fill={SUN} {...edge} />
    </g>
  )
}

export function Puff({ x, y, age, size = 40 }: { x: number; y: number; age: number; size?: number }) {
  if (age < 0 || age > 0.6) return null
  // Growth and fading share this one value, so the dust bursts out quickly and is fully clear when
  // it is removed at 0.6 seconds.
  const k = out3(age / 0.6)
  return (
    <g opacity={0.85 * (1 - k)}>
      {[-1, 0, 1].map(i => {
        // The outer two drift from 0.6 to 1.6 sizes away, while the middle one stays in line and
        // sits a little higher.
        const [cx, cy] = [x + i * size * (0.6 + k), y - 0.3 * size * k - (i ? 0 : 0.2 * size)]
        return <circle key={i} cx={cx} cy={cy} r={size * (0.35 + 0.5 * k)} fill="#efe3cf" />
      })}
    </g>
  )
}

type SpeedLinesProps = { x: number; y: number; t: number; amount?: number; length?: number }

export function SpeedLines({ x, y, t, amount = 1, length = 260 }: SpeedLinesProps) {
  if (amount <= 0) return null
  return (
    <g opacity={amount} stroke={PAPER} strokeLinecap="round">
      {times(5, i => {
        // Nine runs a second, with each row 0.37 of a run further on, so that the rows do not
        // start together.
        const q = fraction(9 * t + 0.37 * i)
        // The lines trail to the left of x, which suits a figure that moves right. A run begins 60
        // behind it and fades out by the time it is `length` further back.
        const [x1, row] = [x - 60 - q * length, y - 90 + 42 * i]
        const line = { x1, y1: row, x2: x1 - 0.55 * length, y2: row }
        return <line key={i} {...line} strokeWidth={9 - 2 * (i % 3)} opacity={1 - q} />
      })}
    </g>
  )
}

export function Sweat({ x, y, t }: { x: number; y: number; t: number }) {
  return [0, 1].map(i => {
    // The second drop is half a cycle behind, so one is in flight while the other fades.
    const q = fraction(2.2 * t + 0.5 * i)
    // Each drop flies 70 to the left along an arc that is 50 high in the middle and ends at the
    // height where it began.
    const [dx, dy] = [x - 30 - 70 * q - 30 * i, y - 20 - 50 * Math.sin(Math.PI * q)]
    return (
      <path
        key={i}
        d="M0 -15 C4 -7 7.5 -1 7.5 6 A7.5 8 0 0 1 -7.5 6 C-7.5 -1 -4 -7 0 -15 Z"
        transform={placed(dx, dy, 1, -50 - 40 * q)}
        fill="#9ad8ff"
        stroke={PAPER}
        strokeWidth={4}
        opacity={1 - q}
      />
    )
  })
}

export function Twinkle({ x, y, p, size = 22 }: { x: number; y: number; p: number; size?: number }) {
  // The sine used for the scale is 0 at both limits, so the star appears and vanishes without a
  // jump.
  if (p <= 0 || p >= 1) return null
  const c = 0.16 * size
  // The control points lie close to the centre and pull the four sides inwards, which leaves thin
  // points.
  const d = `M0 ${-size} Q${c} ${-c} ${size} 0 Q${c} ${c} 0 ${size} Q${-c} ${c} ${-size} 0 Q${-c} ${-c} 0 ${-size} Z`
  return <path d={d} transform={placed(x, y, Math.sin(Math.PI * p), 90 * p)} fill="#fffde7" />
}

/** Its origin is the middle of the handle. */
export function Hoe({ x, y, rot = 0, scale = 1 }: { x: number; y: number; rot?: number; scale?: number }) {
  // Drawn twice: first with a broad paper stroke, then plain once the paper under the handle is
  // down. This way one rim runs round the whole tool and none crosses the joint.
  const blade = "M118 -30 L172 -24 L196 66 L126 68 Z"
  return (
    <g transform={placed(x, y, scale, rot)} filter="url(#paper)">
      <path d={blade} fill="#8f9aa3" stroke={PAPER} strokeWidth={20} strokeLinejoin="round" />
      <rect x={-150} y={-11} width={300} height={22} rx={11} fill={PAPER} />
      <path d={blade} fill="#8f9aa3" />
      <rect x={-146} y={-7} width={292} height={14} rx={7} fill="#b07b4a" />
    </g>
  )
}

type ButterflyProps = { x: number; y: number; t: number; flap?: number; scale?: number; rot?: number }

export function Butterfly({ x, y, t, flap = 1, scale = 1, rot = 0 }: ButterflyProps) {
  // The wings keep at least a quarter of their width, so they never shrink to a line. `flap`
  // multiplies the time, so it should stay constant within a shot, or the wings jump to another
  // phase.
  const open = 0.25 + 0.75 * Math.abs(Math.cos((6 + 16 * flap) * t))
  const edge = { stroke: PAPER, strokeWidth: 4, strokeLinejoin: "round" } as const
  return (
    <g transform={placed(x, y, scale, rot)} filter="url(#paper)">
      {[-1, 1].map(side => (
        <g key={side} transform={`scale(${side * open} 1)`}>
          <path d="M4 4 C20 2 52 12 46 34 C40 52 14 44 4 14 Z" fill="#ff8a80" {...edge} />
          <path d="M4 0 C10 -40 56 -58 68 -34 C74 -12 40 10 4 6 Z" fill="#ffa726" {...edge} />
          <circle cx={46} cy={-26} r={8} fill="#fff" />
        </g>
      ))}
      <rect x={-4} y={-22} width={8} height={48} rx={4} fill={INK} />
      <path
        d="M-2 -20 Q-8 -40 -20 -42 M2 -20 Q8 -40 20 -42"
        fill="none"
        stroke={INK}
        strokeWidth={3}
        strokeLinecap="round"
      />
    </g>
  )
}

/**
 * The rays pulse between 0.2 and 1 in opacity on their own, while the glass stays solid. The glass
 * is drawn after the socket and overlaps its upper edge.
 */
export function Bulb({ x, y, p, t }: { x: number; y: number; p: number; t: number }) {
  if (p <= 0) return null
  return (
    <g transform={placed(x, y, back(p, 2.4))} filter="url(#paper)">
      <g opacity={0.6 + 0.4 * Math.sin(9 * t)}>
        {times(8, i => (
          <rect key={i} x={-5} y={-118} width={10} height={30} rx={5} fill={SUN} transform={`rotate(${45 * i})`} />
        ))}
      </g>
      <rect x={-24} y={30} width={48} height={30} rx={8} fill="#9aa3ab" stroke={PAPER} strokeWidth={5} />
      <circle cy={-20} r={56} fill={PAPER} />
      <circle cy={-20} r={48} fill="#fff3a6" />
    </g>
  )
}

type SkyTintProps = { night?: number; dusk?: number; grey?: number; cold?: number }

export function SkyTint({ night = 0, dusk = 0, grey = 0, cold = 0 }: SkyTintProps) {
  // Each row holds an amount, then colour and strength at the top, then at the bottom. Later rows
  // lie over earlier ones, so night darkens whatever dusk has coloured.
  const layers = [
    [dusk, "255, 140, 80", 0.35, "255, 190, 120", 0.18],
    [grey, "92, 104, 120", 0.55, "70, 80, 96", 0.32],
    [cold, "180, 200, 225", 0.4, "225, 235, 248", 0.25],
    [night, "14, 24, 66", 0.72, "20, 28, 60", 0.55],
  ] as const
  return layers.map(([amount, top, topAlpha, bottom, bottomAlpha]) => {
    if (amount <= 0) return null
    // The amount scales both ends alike: half a night gives 0.36 at the top and 0.275 at the
    // bottom. The layers are divs, so they belong beside an Svg and not inside one.
    const background = `linear-gradient(rgba(${top}, ${topAlpha * amount}), rgba(${bottom}, ${bottomAlpha * amount}))`
    return <div key={top} style={{ ...FRAME, background }} />
  })
}

type DiscProps = { x: number; y: number; r?: number; opacity?: number }

/**
 * Only the rays are in the turning group, at 25 degrees a second; the face is drawn outside it and
 * stays upright.
 */
export function SunDisc({ x, y, r = 70, t, opacity = 1 }: DiscProps & { t: number }) {
  if (opacity <= 0) return null
  return (
    <g transform={placed(x, y)} opacity={opacity} filter="url(#paper)">
      <g transform={`rotate(${25 * t})`} fill="#ffb300">
        {times(12, i => (
          <path
            key={i}
            d={`M${-0.14 * r} ${-1.18 * r} H${0.14 * r} L0 ${-1.62 * r} Z`}
            transform={`rotate(${30 * i})`}
          />
        ))}
      </g>
      <circle r={1.08 * r} fill={PAPER} />
      <circle r={r} fill={SUN} />
      {[-1, 1].map(side => (
        <g key={side}>
          <circle cx={0.32 * r * side} cy={-0.05 * r} r={0.09 * r} fill={INK} />
          <circle cx={0.55 * r * side} cy={0.2 * r} r={0.13 * r} fill="#ff8a65" opacity={0.7} />
        </g>
      ))}
      <path
        d={`M${-0.3 * r} ${0.28 * r} Q0 ${0.52 * r} ${0.3 * r} ${0.28 * r}`}
        fill="none"
        stroke={INK}
        strokeWidth={0.07 * r}
        strokeLinecap="round"
      />
    </g>
  )
}

/** A sickle that sleeps. */
export function MoonDisc({ x, y, r = 62, opacity = 1 }: DiscProps) {
  if (opacity <= 0) return null
  // Both arcs bulge to the left between the same two ends. The wider radius of the second makes it
  // flatter, so the body is left between about -0.8 r and -0.28 r, and the eye has to fit in
  // there.
  const sickle = `M${0.2 * r} ${-r} A${r} ${r} 0 0 0 ${0.2 * r} ${r} A${1.28 * r} ${1.28 * r} 0 0 1 ${0.2 * r} ${-r} Z`
  const eye = `M${-0.62 * r} ${-0.05 * r} q${0.14 * r} ${0.12 * r} ${0.28 * r} 0`
  return (
    <g transform={placed(x, y, 1, -18)} opacity={opacity} filter="url(#paper)">
      <path d={sickle} fill="#fff3b0" stroke={PAPER} strokeWidth={6} strokeLinejoin="round" />
      <path d={eye} fill="none" stroke={INK} strokeWidth={0.07 * r} strokeLinecap="round" />
    </g>
  )
}

export function NightStars({ t, opacity = 1, seed = 11 }: { t: number; opacity?: number; seed?: number }) {
  if (opacity <= 0) return null
  // The generator starts afresh from the seed at each render, which puts every star back in the
  // same place.
  const draw = seeded(seed)
  return (
    <g opacity={opacity}>
      {times(46, i => {
        // Three draws per star, in this order. One more draw, or another order, would move the
        // whole sky.
        const [x, y, s] = [W * draw(), 380 * draw(), draw()]
        // Each star is one radian ahead of the one before, so they do not twinkle together, and
        // none falls below 0.45.
        const lit = 0.45 + 0.55 * Math.abs(Math.sin(1.6 * t + i))
        return <path key={i} d={starPath(4 + 7 * s, 0.5)} transform={placed(x, y)} fill="#fff6c8" opacity={lit} />
      })}
    </g>
  )
}

/**
 * Start, height and scale. The start also serves as the React key, so no two may be equal.
 */
const CLOUDS = [
  [180, 120, 1],
  [760, 70, 0.8],
  [1380, 150, 1.15],
  [1900, 90, 0.9],
]

type CloudsProps = { t: number; speed?: number; opacity?: number; dark?: number }

export function Clouds({ t, speed = 18, opacity = 1, dark = 0 }: CloudsProps) {
  if (opacity <= 0) return null
  return (
    <g opacity={opacity} fill={lerpColor("#ffffff", "#8a95a5", dark)} filter="url(#paper)">
      {CLOUDS.map(([x0, y, scale], i) => {
        // A cloud runs from -250 to 2170 and then starts again; both ends are off the stage, so
        // the jump is not seen. Each further cloud is faster by a quarter of the base speed. The
        // remainder keeps its sign, so the way travelled must not be negative.
        const x = ((x0 + t * speed * (1 + 0.25 * i)) % 2420) - 250
        return (
          <g key={x0} transform={placed(x, y, scale)}>
            <ellipse cy={20} rx={110} ry={34} />
            <circle cx={-40} cy={4} r={42} />
            <circle cx={24} cy={-8} r={56} />
            <circle cx={78} cy={14} r={34} />
          </g>
        )
      })}
    </g>
  )
}

type FallProps = { frame: number; amount?: number; seed?: number }

export function Rain({ frame, amount = 1, seed = 3 }: FallProps) {
  const ref = useCanvas(frame, context => {
    // Seeded inside the callback, so each frame gets the same drops again and only `frame` moves
    // them.
    const draw = seeded(seed)
    context.lineCap = "round"
    for (let i = 0; i < 260; i++) {
      const [x0, y0, length, speed, near] = [
        1.2 * W * draw(),
        H * draw(),
        26 + 40 * draw(),
        1100 + 700 * draw(),
        draw(),
      ]
      // Drops are taken in order, so a growing amount adds new ones and leaves the others on their
      // course. At 0.5 the last one drawn has i = 130.
      if (i / 260 > amount) continue
      // The speed is in pixels a second, with thirty frames to the second. A drop wraps from 40
      // below the stage to 40 above it.
      const y = ((y0 + (speed * frame) / 30) % (H + 80)) - 40
      // The sideways shift per pixel of fall is the 0.12 that also slants the streak, so a drop
      // travels along its own line. Changing one means changing the other.
      const x = ((x0 - 0.12 * y) % (1.2 * W)) - 0.1 * W
      context.strokeStyle = `rgba(214, 236, 255, ${0.45 + 0.4 * near})`
      context.lineWidth = 2 + 3 * near
      context.beginPath()
      context.moveTo(x, y)
      context.lineTo(x - 0.12 * length, y + length)
      context.stroke()
    }
  })
  return <canvas ref={ref} width={W} height={H} style={FRAME} />
}

export function Snow({ frame, amount = 1, seed = 5 }: FallProps) {
  const ref = useCanvas(frame, context => {
    const [draw, seconds] = [seeded(seed), frame / 30]
    for (let i = 0; i < 150; i++) {
      // All four values are drawn for each flake in a fixed order, which keeps its size, speed and
      // sway the same from frame to frame.
      const [x0, y0, s, phase] = [W * draw(), H * draw(), draw(), 6.28 * draw()]
      if (i / 150 > amount) continue
      // `s` sets speed, size and brightness together, so large flakes fall faster, up to 130
      // pixels a second, and seem nearer.
      const y = (y0 + (60 + 70 * s) * seconds) % H
      // A sway of 30 either way with a phase of its own, on top of a common drift to the right.
      const x = (x0 + 30 * Math.sin(1.4 * seconds + phase) + 15 * seconds) % W
      context.fillStyle = `rgba(255, 255, 255, ${0.75 + 0.25 * s})`
      context.beginPath()
      context.arc(x, y, 3 + 6 * s, 0, 2 * Math.PI)
      context.fill()
    }
  })
  return <canvas ref={ref} width={W} height={H} style={FRAME} />
}

export function Wind({ t, amount = 1, seed = 9 }: { t: number; amount?: number; seed?: number }) {
  if (amount <= 0) return null
  const draw = seeded(seed)
  // Written in relative commands only, so the whole curl moves with its starting point.
  const gust = "q60 -56 120 -28 t120 28 q60 34 120 28 t120 -28 q70 -50 40 -92 q-34 -34 -62 0 q-10 28 16 34"
  return (
    <g opacity={amount}>
      {times(4, i => {
        const q = fraction(0.9 * t + 0.27 * i)
        const start = `M${-400 + q * (W + 800)} ${180 + 150 * i}`
        const line = { fill: "none", stroke: PAPER, strokeWidth: 8, strokeLinecap: "round" } as const
        // The opacity is 0 at both ends of a run, which hides the leap from the right back to the
        // left.
        return <path key={i} d={`${start} ${gust}`} {...line} opacity={0.8 * Math.sin(Math.PI * q)} />
      })}
      {times(18, i => {
        const [y0, v, phase, pick] = [120 + 700 * draw(), 0.5 + 0.7 * draw(), draw(), draw()]
        // Each leaf has its own pace and phase, between 0.3 and 0.72 crossings a second, so the
        // leaves do not travel in a row.
        const q = fraction(0.6 * v * t + phase)
        // The path runs from 80 before the stage to 80 after it, so a leaf wraps out of sight.
        const transform = placed(-80 + q * (W + 160), y0 + 40 * Math.sin(12 * q + i), 1, 900 * q + 30 * i)
        const leaf = { rx: 16, ry: 8, stroke: PAPER, strokeWidth: 3 }
        return <ellipse key={i} {...leaf} transform={transform} fill={pick > 0.5 ? "#9ccc65" : "#ffb74d"} />
      })}
    </g>
  )
}

/** Back to front: base line, full height, colour, and the width of a blade. */
const BANDS = [
  [900, 430, "#8bc34a", 46],
  [985, 560, "#7cb342", 54],
  [1100, 720, "#558b2f", 64],
] as const

type GrassProps = { t: number; growth: number; sway?: number; clearTo?: number; seed?: number }

/** Weeds that grow from nothing to a man's height; left of `clearTo` they are mown. */
export function Grass({ t, growth, sway = 1, clearTo = -1, seed = 21 }: GrassProps) {
  if (growth <= 0.001) return null
  return (
    <Svg>
      <g filter="url(#paper)">
        {BANDS.map(([line, full, color, step], li) => {
          // Each band has its own seed, so the three rows do not repeat one another's blades.
          const draw = seeded(seed + li)
          // The ground line comes up from below the stage and is in place at a growth of about
          // 0.286, so the soil rises first and the blades do the rest.
          const base = H + 40 - (H + 40 - line) * Math.min(1, 3.5 * growth)
          const blades = times(Math.ceil((W + 200) / step) + 1, i => {
            const x0 = -100 + i * step
            // Judged by the middle of the blade. A mown one keeps 8 percent of its height as
            // stubble.
            const mown = x0 + step / 2 < clearTo ? 0.08 : 1
            // Both draws are made for mown blades too, so the weeds still standing keep their
            // shape while `clearTo` moves. Full growth gives 62 to 100 percent of the band's
            // height.
            const height = full * growth * (0.62 + 0.38 * draw()) * mown
            // A fixed lean of up to 13 either way, plus a sway whose phase moves on with each
            // blade, so that a wave runs through the field.
            const lean = (draw() - 0.5) * 26 + 14 * sway * Math.sin(2.1 * t + 0.7 * i + li)
            return `L${x0} ${rounded(base)} L${rounded(x0 + step / 2 + lean)} ${rounded(base - height)} L${x0 + step} ${rounded(base)}`
          }).join(" ")
          const d = `M-100 ${H + 40} ${blades} L${W + 120} ${H + 40} Z`
          const edge = { stroke: lerpColor(color, "#ffffff", 0.35), strokeWidth: 3, strokeLinejoin: "round" } as const
          return <path key={color} d={d} fill={color} {...edge} />
        })}
      </g>
    </Svg>
  )
}

type CalendarProps = {
  day: number
  /** The day on which this calendar was hung up: no page before it is torn off. */
  first?: number
  x?: number
  y?: number
  fonts: Fonts
  format: string
  title: string
  rate?: number
  opacity?: number
}

export function Calendar({ day, x = 1560, y = 70, fonts, format, title, ...more }: CalendarProps) {
  const { first = 1, rate = 1, opacity = 1 } = more
  if (opacity <= 0) return null
  // The small addition keeps a day that arithmetic left a hair below a whole number from showing
  // the page before.
  const n = Math.max(1, Math.floor(day + 1e-6))
  // dayClock gives a rate of 0 when time stands still; the floor keeps the divisions below finite.
  const pace = Math.max(rate, 0.01)
  // Seconds that a torn page stays in flight. From two days a second on, it is gone within 0.9 of
  // a day, before the next one leaves: at rate 6 it has 0.15 seconds.
  const span = Math.min(0.45, 0.9 / pace)
  // A format without {n} puts all its words before the number, which is still drawn.
  const [before = "", after = ""] = format.split("{n}").map(part => part.trim())
  const page = (number: number) => (
    <>
      <rect y={60} width={300} height={190} rx={14} fill={PAPER} />
      <PageText before={before} number={number} after={after} fonts={fonts} />
    </>
  )
  return (
    <g transform={placed(x, y)} opacity={opacity} filter="url(#paper)">
      <rect x={-8} y={-8} width={316} height={266} rx={20} fill={PAPER} />
      <rect width={300} height={250} rx={14} fill={PAPER} />
      {page(n)}
      <path d="M0 66 V14 A14 14 0 0 1 14 0 H286 A14 14 0 0 1 300 14 V66 Z" fill={CORAL} />
      <Lettering
        text={title}
        x={150}
        y={46}
        size={Math.min(34, 250 / (latin(title) ? 1.2 * latinEm(title) : 1.2 * [...title].length))}
        color={PAPER}
        fonts={fonts}
        spacing={6}
      />
      {[60, 150, 240].map(ring => (
        <rect
          key={ring}
          x={ring - 7}
          y={-18}
          width={14}
          height={34}
          rx={7}
          fill="#5d4037"
          stroke={PAPER}
          strokeWidth={4}
        />
      ))}
      {[1, 2, 3].map(k => {
        const prev = n - k + 1
        // Seconds since that day began, reckoned back at the present rate. On day 5.3 at rate 1
        // the page of day 4 has been flying for 0.3 of its 0.45 seconds, so it is 120 to the left
        // and 200 up.
        const age = (day - prev) / pace
        if (prev <= first || age < 0 || age > span) return null
        const q = age / span
        const transform = `translate(${-180 * q} ${-300 * q}) rotate(${-35 * q} 150 150)`
        return (
          <g key={k} transform={transform} opacity={1 - q ** 0.7}>
            {page(prev - 1)}
          </g>
        )
      })}
    </g>
  )
}

type PageTextProps = { before: string; number: number; after: string; fonts: Fonts }

function PageText({ before, number, after, fonts }: PageTextProps) {
  // Words in other scripts count one em for each character.
  const em = (text: string) => (latin(text) ? latinEm(text) : [...text].length)
  // Long words beside the number, or a long number, are set smaller.
  const k = Math.min(1, 264 / (44 * (em(before) + em(after)) + 70 * String(number).length + 16))
  const word = { fill: BROWN, fontSize: 44 * k }
  return (
    <text x={150} y={190} textAnchor="middle" fontFamily={fonts.text} fontWeight={900}>
      <tspan {...word}>{before}</tspan>
      <tspan dx={8} dy={6} fill={CORAL} fontSize={112 * k}>
        {number}
      </tspan>
      <tspan dx={8} dy={-6} {...word}>
        {after}
      </tspan>
    </text>
  )
}

/**
 * Keys must be in rising order of seconds, because dayClock takes the first one that is not yet
 * past.
 */
export type DayKey = readonly [second: number, day: number]

/** The day at a second, and the days that pass in one. Long stretches start slowly, and go faster and faster. */
export function dayClock(t: number, keys: readonly DayKey[], accel = 1.8): { day: number; rate: number } {
  if (!keys.length) return { day: 1, rate: 0 }
  // Also makes sure that a key exists before the one found below, so keys[next - 1] is valid.
  if (t <= keys[0][0]) return { day: keys[0][1], rate: 0 }
  // At the very second of a key the stretch that ends there still counts, with q = 1, so the rate
  // is that of the arrival.
  const next = keys.findIndex(([second]) => second >= t)
  // After the last key the day stands still and no more pages are torn.
  if (next < 0) return { day: keys[keys.length - 1][1], rate: 0 }
  const [[t0, d0], [t1, d1]] = [keys[next - 1], keys[next]]
  const span = Math.max(0.001, t1 - t0)
  // Stretches of up to three days run evenly, and longer ones bend by `accel`. From day 3 to 30 in
  // four seconds with 2.2, halfway is 3 + 27 * 0.5 ** 2.2 = 8.876 and not 16.5.
  const [q, pow] = [(t - t0) / span, d1 - d0 > 3 ? accel : 1]
  // The rate is the slope of the day curve. Its share is kept at 0.02 or more, so that a slow
  // start does not report a standstill to Calendar; the day itself uses the true share.
  return { day: d0 + (d1 - d0) * q ** pow, rate: ((d1 - d0) * pow * Math.max(q, 0.02) ** (pow - 1)) / span }
}

/** How many hops have been made, at a rate that changes at the marks. */
export function hopPhase(t: number, marks: readonly (readonly [start: number, rate: number])[]): number {
  // Adds up the time spent at each rate. Multiplying `t` by the current rate would make the figure
  // leap whenever the rate changes. With 2.3 from 0, 3.2 from 3 and 0.9 from 5, second 6 gives 6.9
  // + 6.4 + 0.9 = 14.2.
  return marks.reduce((sum, [start, rate], i) => {
    // The last mark has no end, so its rate holds for good. Marks must be in rising order, since
    // each one ends where the next begins.
    const end = marks[i + 1]?.[0] ?? Number.POSITIVE_INFINITY
    return start >= t ? sum : sum + (Math.min(t, end) - start) * rate
  }, 0)
}
