// What the film's four modules share: time, camera and pictures, then the lettering, signs and props drawn over them.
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
 * Ambient declarations emit no code, so both names must exist in the scope where the film runs.
 * They are read only inside declared() and slot(), so loading the module does not need them.
 */
declare const meta: SceneMeta
declare const MEDIA: Record<string, string>

/**
 * Some literals below are set for this stage and do not follow these constants, such as the 1120
 * at which Confetti drops a piece, 40 below the lower edge.
 */
export const W = 1920
export const H = 1080

export const INK = "#5b3a24"
export const CREAM = "#fff7e8"
export const SUN = "#ffc93c"
export const PEACH = "#ff9f6b"
export const SKY = "#4fb3e8"
export const LEAF = "#7cc66b"
export const ROSE = "#ff6f91"
export const BERRY = "#e8475f"
export const GOLD = "#ffb627"
export const WATER = "#5cc3e6"

/**
 * Smoothstep: flat at both ends, and held at 0 or 1 outside them. sm(0.25) is 0.0625 × 2.5, about
 * 0.16.
 */
export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first, then slowing to rest: half the time covers 1 - 0.5 ** 3 = 0.875 of the way.
 */
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/** Overshoots on its way from 0 to 1. */
export const pop = (v: number) => 1 + 2.9 * (clamp(v) - 1) ** 3 + 1.9 * (clamp(v) - 1) ** 2
/** A step from 0 to 1 that wobbles before it rests. */
export const spring = (v: number, k = 9, damp = 4.5) => (v <= 0 ? 0 : 1 - Math.exp(-damp * v) * Math.cos(k * v))
/**
 * p is not clamped here, so a p outside 0 to 1 runs past a or b.
 */
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** Rises from second `a` and falls from second `b`, each over `f` seconds. */
export const win = (t: number, a: number, b: number, f = 0.25) => sm((t - a) / f) * (1 - sm((t - b) / f))
/**
 * Calls make in rising order of i. The particle effects below rely on that order, since they take
 * seeded numbers inside the callback.
 */
export const times = <T,>(count: number, make: (i: number) => T) => Array.from({ length: count }, (_, i) => make(i))

function declared(key: string): unknown {
  // Only the object form of a parameter carries a default; any other form reads as undefined,
  // which txt() and list() turn into an empty result.
  const param = meta.params?.[key]
  return typeof param === "object" ? param.default : undefined
}

export function txt(props: SceneInput, key: string): string {
  const value = props.params[key]
  // An empty string from the scene is still a string and is kept. A number or a missing key goes
  // to the declared default instead.
  return typeof value === "string" ? value : String(declared(key) ?? "")
}

export function list(props: SceneInput, key: string): unknown[] {
  const [value, standard] = [props.params[key], declared(key)]
  // Unlike txt(), an empty value does not count here: an empty array falls through to the declared
  // one. The items are not checked, so the caller has to test their types.
  if (Array.isArray(value) && value.length) return value
  return Array.isArray(standard) ? standard : []
}

/** Fills each `{name}` of a text. */
export const fmt = (template: string, values: Record<string, string | number>) =>
  template.replace(/\{(\w+)\}/g, (_, name) => String(values[name] ?? ""))

/** A scene's own picture replaces the painted one of the same name. */
export function slot(props: SceneInput, name: string): SceneAsset | undefined {
  // With neither source the result is undefined. CamPlate and Plate then draw an empty box, and
  // Sticker draws nothing.
  return assets(props)[name] ?? (MEDIA[name] ? { src: MEDIA[name], kind: "image" } : undefined)
}

/** Every beat hangs on the narration, with a second to fall back on when the words have been changed. */
export function cues(props: SceneInput) {
  const s = useScene(props)
  const { t, seconds: dur, cue, sentence } = s
  return {
    s,
    t,
    dur,
    // `??` keeps a cue at second 0, which `||` would replace by the fallback. An empty phrase
    // never reaches cue().
    at: (phrase: string, fallback = 0) => (phrase ? (cue(phrase, 0) ?? fallback) : fallback),
    start: (i: number, fallback = 0) => sentence(i)?.start ?? fallback,
    // The defaults of start and end differ on purpose of use: a sentence that is not found spans
    // the whole scene, from 0 to dur.
    end: (i: number, fallback = dur) => sentence(i)?.end ?? fallback,
    endAll: (fallback = dur) => sentence(Number.MAX_SAFE_INTEGER)?.end ?? fallback,
  }
}

export type Cues = ReturnType<typeof cues>

/** Looks at a point of the picture, as nearly as it can without showing an edge. */
export function camera(cx: number, cy: number, s: number) {
  // The offset that brings cx to the middle is held between W - W * s and 0, so the scaled picture
  // still covers the stage. This needs s of at least 1. For cy = 1080 at s = 1.5, y would be 540 -
  // 1620 = -1080, and the limit 1080 - 1620 makes it -540.
  const x = clamp(W / 2 - cx * s, W - W * s, 0)
  const y = clamp(H / 2 - cy * s, H - H * s, 0)
  // Both strings hold the same move, so drawings under `svg` stay on the picture under `css`. The
  // CSS form needs a transform origin of "0 0", as CamPlate sets, because HTML boxes scale about
  // their middle by default.
  return { css: `translate(${x}px, ${y}px) scale(${s})`, svg: `translate(${x} ${y}) scale(${s})` }
}

export type Cam = ReturnType<typeof camera>
/** Second, then the point looked at and the zoom. */
export type CamKey = readonly [t: number, cx: number, cy: number, s: number]

/** What the camera looks at, and its zoom. */
export function camAt(t: number, keys: readonly CamKey[]): [cx: number, cy: number, s: number] {
  // Takes the first key at or after t, so every key before it lies earlier than t. That keeps the
  // span below positive even when the keys are out of order.
  const next = keys.findIndex(([second]) => second >= t)
  // Past the last key findIndex gives -1, and at(-1) is the last key, so the camera rests there.
  // The list must hold at least one key, or there is nothing to take apart.
  const [until, cx, cy, s] = keys.at(next)!
  // 0 means t is not after the first key, -1 that it is after all of them: both hold one view
  // without easing.
  if (next <= 0) return [cx, cy, s]
  const [from, x, y, zoom] = keys[next - 1]
  // The floor of 0.001 s bounds the division for keys that nearly coincide. With keys at 2 and 5,
  // t = 3.5 gives 1.5 / 3, halfway before easing.
  const p = easeInOut((t - from) / Math.max(0.001, until - from))
  return [mix(x, cx, p), mix(y, cy, p), mix(zoom, s, p)]
}

/**
 * Layers that share this box lie exactly over each other in stage coordinates, and the later
 * sibling is painted on top.
 */
export const FRAME: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background?: string; edges?: readonly [number, number]; children: ReactNode }

/**
 * The root of every scene: a stage of 1920 × 1080, scaled into the frame. `edges` are the seconds of the fades at its
 * two ends. The shortest of them only soften a cut: a picture that is gone for one frame would flash.
 */
export function Stage({ input, background = CREAM, edges, children }: StageProps) {
  const { frame, fps, durationInFrames, width, height } = input
  // The smaller ratio shows the whole stage and leaves the rest to the background. A frame of 1080
  // × 1920 gives min(0.5625, 1.78) = 0.5625, and the stage, 607.5 high, starts at 656.25.
  const fit = Math.min(width / W, height / H)
  const transform = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  const [t, dur] = [frame / fps, durationInFrames / fps]
  // Without `edges` there is no fade at all; the default lengths of fadeEdges apply only to direct
  // calls.
  const fade = edges ? fadeEdges(t, dur, ...edges) : 1
  // Each half of the scene looks at its own edge. With edges of [0.05, 0.3] the scene opens at an
  // opacity of 0.75 but still fades out towards 0.
  const isCut = edges && edges[t < dur / 2 ? 0 : 1] < 0.1
  const opacity = isCut ? mix(0.75, 1, fade) : fade
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background, opacity }}>
      <div style={{ ...FRAME, overflow: "hidden", transformOrigin: "0 0", transform }}>{children}</div>
    </div>
  )
}

/**
 * The smaller of the two ramps wins, so a scene shorter than both fades together peaks below 1
 * instead of jumping. The lengths must be above 0, since they divide.
 */
export const fadeEdges = (t: number, dur: number, inS = 0.2, outS = 0.18) => Math.min(sm(t / inS), sm((dur - t) / outS))

type PictureProps = { asset?: SceneAsset; frame: number }

/**
 * The outer box stays put and clips; the inner one carries the camera. Moving the clip along with
 * the picture would let a zoomed picture spill over.
 */
export function CamPlate({ asset, frame, cam }: PictureProps & { cam: Cam }) {
  return (
    <div style={{ ...FRAME, overflow: "hidden" }}>
      <div style={{ ...FRAME, transformOrigin: "0 0", transform: cam.css }}>
        {asset && <Media asset={asset} frame={frame} fit="cover" />}
      </div>
    </div>
  )
}

type Push = readonly [scale: number, x: number, y: number]
type PlateProps = PictureProps & { p: number; from?: Push; to?: Push; origin?: string; opacity?: number }

/** A picture with a slow push of its own. */
export function Plate({ asset, frame, p, origin = "center", opacity = 1, ...way }: PlateProps) {
  // The shift must stay within what the zoom adds at each side. At 1.1 about the middle that is 96
  // px across and 54 down, more than the 20 and 8 moved; at 1.03 it is about 29 and 16. A custom
  // push has to keep the same balance or an edge shows.
  const { from = [1.03, 0, 0], to = [1.1, -20, -8] } = way
  const [scale, x, y] = from.map((value, i) => mix(value, to[i], easeInOut(p)))
  const transform = `translate(${x}px, ${y}px) scale(${scale})`
  return (
    <div style={{ ...FRAME, opacity, transformOrigin: origin, transform }}>
      {asset && <Media asset={asset} frame={frame} fit="cover" />}
    </div>
  )
}

type StickerProps = PictureProps & {
  x: number
  y: number
  w: number
  /** Height over width. */
  ratio: number
  flip?: boolean
  rotate?: number
  opacity?: number
  origin?: string
  scale?: number
}

/** (x, y) is its upper left corner. */
export function Sticker({ asset, frame, x, y, w, ratio, ...pose }: StickerProps) {
  // The default origin is the middle of the lower edge, so turning and scaling leave the foot of
  // the picture where it stands.
  const { flip = false, rotate = 0, opacity = 1, origin = "50% 100%", scale = 1 } = pose
  if (!asset || opacity <= 0) return null
  const box = { left: x, top: y, width: w, height: w * ratio, opacity }
  // The mirror is the negative horizontal scale. It applies before the rotation, so a positive
  // angle turns clockwise whichever way the picture faces.
  const transform = `rotate(${rotate}deg) scale(${flip ? -scale : scale}, ${scale})`
  return (
    <div style={{ position: "absolute", ...box, transformOrigin: origin, transform }}>
      <Media asset={asset} frame={frame} fit="contain" />
    </div>
  )
}

/**
 * Holds the "lift" shadow that Sticky refers to by id, so Sticky has to be drawn inside this
 * element. The filter's region is widened, mostly downwards, to keep the shadow from being cut
 * off. Drawings may run over the stage's edge here, and Stage clips them.
 */
export function Svg({ children }: { children: ReactNode }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FRAME, overflow: "visible" }}>
      <defs>
        <filter id="lift" x="-20%" y="-30%" width="140%" height="170%">
          <feDropShadow dx={0} dy={8} stdDeviation={5} floodColor={INK} floodOpacity={0.28} />
        </filter>
      </defs>
      {children}
    </svg>
  )
}

export function Vignette({ amount = 0.35 }: { amount?: number }) {
  // Clear up to 55 % of the way to the corners, which get the full amount. The middle of a side
  // lies at about 71 %, so it gets about a third of it.
  const background = `radial-gradient(ellipse at center, rgba(80,40,10,0) 55%, rgba(80,40,10,${amount}) 100%)`
  return <div style={{ ...FRAME, background }} />
}

/**
 * Read from right to left: a drawing is scaled and turned about its own (0, 0), then moved. Shapes
 * that use this are therefore drawn around or from their own origin.
 */
export const placed = (x: number, y: number, scale = 1, turn = 0) =>
  `translate(${x} ${y}) rotate(${turn}) scale(${scale})`

export const isHan = (char: string) => /[\u3400-\u9fff]/.test(char)
/**
 * Adds the full-width forms and the two commonest Chinese stops: they take a full square but do
 * not make a text count as Chinese.
 */
const isWide = (char: string) => /[\u3400-\u9fff\uff01-\uff5e\u3001\u3002]/.test(char)
const hasHan = (text: string) => [...text].some(isHan)

/** Widths of bold letters in em; the first class that holds a letter counts. */
const LETTERS: readonly (readonly [RegExp, number])[] = [
  [/[il.,:;!|'’]/, 0.3],
  [/[fjtr()]/, 0.4],
  [/[mw]/, 0.88],
  [/[MW]/, 0.95],
  [/[A-Z]/, 0.7],
  [/\d/, 0.6],
  [/ /, 0.26],
  [/\?/, 0.5],
  [/[—–]/, 0.7],
]

/**
 * Anything without a class, such as "a" or an accented letter, counts 0.6 em.
 */
export const latinWidth = (char: string) => LETTERS.find(([letters]) => letters.test(char))?.[1] ?? 0.6
export const latinEm = (text: string) => [...text].reduce((sum, char) => sum + latinWidth(char), 0)

/**
 * Text with a Han character keeps its size, whatever the room; roomy() is the one that measures
 * it. For letters, "Mi!" in 100 px gives 100 / 1.55, about 64.5.
 */
export const fitSize = (text: string, size: number, maxWidth: number) =>
  !text || hasHan(text) ? size : Math.min(size, maxWidth / Math.max(1, latinEm(text)))

/** The size at which lettering of any script keeps within its room, outline included. */
export function roomy(text: string, size: number, room: number): number {
  // 1.04 is one square plus the default spacing of Sticky, and 0.61 is its 0.58 with the same
  // spacing, rounded up. A wider spacing is not counted. Four Han characters make 4.16 em, so a
  // room of 300 gives about 72.
  const em = hasHan(text)
    ? [...text].reduce((sum, char) => sum + (isWide(char) ? 1.04 : 0.61), 0)
    : 1.12 * latinEm(text)
  return Math.min(size, room / Math.max(1, em))
}

const face = (fonts: Fonts, size: number) => ({ fontFamily: fonts.text, fontWeight: 900, fontSize: size })

type LetterProps = {
  text: string
  size: number
  fill: string
  stroke: string
  outline: string
  inner?: number
  fonts: Fonts
  anchor?: Anchor
  spacing?: number
}

/** Two layers of one text about the middle of its line: the outer one is all outline. */
function Letters({ text, size, fill, stroke, outline, inner = 0.12, fonts, anchor = "middle", spacing }: LetterProps) {
  // Text hangs on its baseline, so it is lowered by 0.36 of its size to put the middle of the
  // glyphs at y = 0. Turning and popping then happen about that middle.
  const type = { ...face(fonts, size), textAnchor: anchor, letterSpacing: spacing, y: 0.36 * size }
  // The stroke is painted before the fill, so a thick outline grows outwards and does not eat into
  // the glyph. At size 100 the outer layer reaches 10 px out and the inner one 6, which leaves a
  // rim of 4; `inner` must stay below 0.2 to show one.
  const edge = { strokeLinejoin: "round", paintOrder: "stroke" } as const
  return (
    <>
      <text {...type} {...edge} fill={outline} stroke={outline} strokeWidth={0.2 * size}>
        {text}
      </text>
      <text {...type} {...edge} fill={fill} stroke={stroke} strokeWidth={inner * size}>
        {text}
      </text>
    </>
  )
}

type Anchor = "start" | "middle" | "end"

/**
 * `maxWidth` shrinks only text without Han characters. Chinese is drawn at the given size, so fit
 * it with roomy() beforehand.
 */
export type StickyProps = {
  text: string
  x: number
  y: number
  size: number
  fill?: string
  stroke?: string
  p?: number
  fonts: Fonts
  anchor?: Anchor
  spacing?: number
  outline?: string
  tilt?: number
  maxWidth?: number
}

/** Sticker lettering. Chinese comes character by character; letters differ in width, so their line comes whole. */
export function Sticky({ text, x, y, size, p = 1, fonts, anchor = "middle", spacing = 0.04, ...look }: StickyProps) {
  const { fill = SUN, stroke = "#fff", outline = INK, tilt = 0, maxWidth = Number.POSITIVE_INFINITY } = look
  const colours = { fill, stroke, outline, fonts }
  if (!text || p <= 0) return null
  if (!hasHan(text)) {
    // The factor 1.25 completes the entry at p = 0.8 and leaves a rest before p reaches 1. The
    // whole line then moves as one piece.
    const [q, sz] = [clamp(1.25 * p), Math.min(size, maxWidth / Math.max(0.1, latinEm(text)))]
    const turn = -(0.4 * tilt + 3 * (1 - out3(q)))
    return (
      <g filter="url(#lift)">
        <g transform={placed(x, y, pop(q / 0.85), turn)}>
          <Letters {...colours} text={text} size={sz} anchor={anchor} spacing={0.5 * spacing * sz} />
        </g>
      </g>
    )
  }
  const characters = [...text]
  // Each character gets its own advance, so digits within Chinese stand closer. At size 100 "第3筐"
  // takes 104, 60.32 and 104, which makes 268.32.
  const advances = characters.map(char => (isWide(char) ? 1 : 0.58) * size * (1 + spacing))
  const width = advances.reduce((sum, advance) => sum + advance, 0)
  // Running sums of the advances give each left side: 0, 104 and 164.32 in that case. They cover
  // the full text from the start, so characters already shown do not shift as later ones come.
  const lefts = advances.map((_, i) => advances.slice(0, i).reduce((sum, advance) => sum + advance, 0))
  // Centred on 960, that line begins at 960 - 134.16 = 825.84. Each glyph is then placed by the
  // middle of its advance.
  const first = x - { start: 0, middle: width / 2, end: width }[anchor]
  return (
    <g filter="url(#lift)">
      {characters.map((char, i) => {
        // Each character has a window of its own, one after the other, and the last closes at p =
        // 0.8. With four characters, p = 0.5 gives 2.5 - i: two are done, the third is halfway and
        // the fourth is not drawn.
        const q = clamp(1.25 * characters.length * p - i)
        if (q <= 0) return null
        // Neighbours lean opposite ways: they start 4 degrees beyond `tilt` and settle on it.
        const turn = (i % 2 ? 1 : -1) * (tilt + 4 * (1 - out3(q)))
        return (
          <g key={i} transform={placed(first + lefts[i] + advances[i] / 2, y, pop(q / 0.85), turn)}>
            <Letters {...colours} text={char} size={size} />
          </g>
        )
      })}
    </g>
  )
}

type BadgeProps = { label: string; x?: number; y?: number; p: number; fonts: Fonts; color?: string }

export function Badge({ label, x = 90, y = 70, p, fonts, color = SKY }: BadgeProps) {
  if (p <= 0 || !label) return null
  // Widths belong to the font size of 50 used below: 50 for a Han character, 27.5 for others, and
  // 90 for the round ends. Change them together. "第3筐" gives 217.5.
  const width = [...label].reduce((sum, char) => sum + (isHan(char) ? 50 : 27.5), 90)
  // Slides in from 60 px to the left while growing from its upper left corner, and is opaque after
  // a third of p.
  return (
    <g transform={placed(x - 60 * (1 - out3(p)), y, pop(p))} opacity={clamp(3 * p)}>
      <rect width={width} height={92} rx={46} fill={color} stroke={INK} strokeWidth={7} />
      <rect x={10} y={8} width={width - 20} height={30} rx={15} fill="#fff" opacity={0.25} />
      <text
        x={width / 2}
        y={64}
        {...face(fonts, 50)}
        textAnchor="middle"
        fill="#fff"
        stroke={INK}
        strokeWidth={9}
        strokeLinejoin="round"
        paintOrder="stroke"
      >
        {label}
      </text>
    </g>
  )
}

type QMarkProps = { x: number; y: number; size?: number; p?: number; color?: string; fonts: Fonts; rot?: number }

export function QMark({ x, y, size = 80, p = 1, color = ROSE, fonts, rot = 0 }: QMarkProps) {
  if (p <= 0) return null
  return (
    <g transform={placed(x, y, pop(p), rot)} opacity={clamp(3 * p)}>
      <Letters text="？" size={size} fill={color} stroke="#fff" outline={INK} inner={0.1} fonts={fonts} />
    </g>
  )
}

type BubbleProps = {
  x: number
  y: number
  w: number
  h: number
  tail?: readonly [x: number, y: number]
  p: number
  thought?: boolean
  fill?: string
  children?: ReactNode
}

export function Bubble({ x, y, w, h, tail, p, thought = false, fill = CREAM, children }: BubbleProps) {
  if (p <= 0) return null
  // Half the height gives round ends on a low bubble; 70 caps the corners of a tall one.
  const r = Math.min(h / 2, 70)
  const [mx, my] = [x + w / 2, y + h / 2]
  const edge = { fill, stroke: INK, strokeLinejoin: "round" } as const
  // The order of layers hides the joint. The outlined tail comes first, the box covers its base,
  // and the bare tail is painted again 3 px higher to wipe out the border across the opening.
  const speech = tail && !thought ? tailPath(tail, { x, y, w, h, r }) : undefined
  // Moves the middle to the origin, scales, and moves it back, so the bubble grows from its
  // middle. Children use stage coordinates and grow with it.
  return (
    <g transform={`translate(${mx} ${my}) scale(${pop(p)}) translate(${-mx} ${-my})`} opacity={clamp(4 * p)}>
      {speech && <path d={speech} {...edge} strokeWidth={6} />}
      <rect x={x} y={y} width={w} height={h} rx={r} {...edge} strokeWidth={6} />
      {speech && <path d={speech} fill={fill} transform="translate(0 -3)" />}
      {thought &&
        tail &&
        [0.75, 0.47, 0.19].map((share, i) => {
          const [cx, cy] = [mix(tail[0], mx, share), mix(tail[1], y + h, share)]
          return <circle key={share} cx={cx} cy={cy} r={10 + 8 * i} {...edge} strokeWidth={5} />
        })}
      {children}
    </g>
  )
}

function tailPath([tx, ty]: readonly [number, number], box: { x: number; y: number; w: number; h: number; r: number }) {
  const { x, y, w, h, r } = box
  // Keeps the middle of the base between the rounded corners, which needs w of at least 2 * r. In
  // a box at (100, 100) of 400 × 200 with r = 70, a tip at x = 50 gets its base at 170.
  const bx = clamp(tx, x + r, x + w - r)
  // The tail leaves by the lower side if its tip is below the middle, else by the upper one. The
  // base lies 4 px inside the box so that no gap opens.
  const base = ty > y + h / 2 ? y + h - 4 : y + 4
  const middle = (base + ty) / 2
  return `M${bx - 34} ${base} Q${(bx + tx) / 2} ${middle} ${tx} ${ty} Q${bx + 10} ${middle} ${bx + 34} ${base}`
}

type StarProps = { x: number; y: number; r: number; fill?: string; rot?: number; opacity?: number }

export function Star({ x, y, r, fill = "#fff6c9", rot = 0, opacity = 1 }: StarProps) {
  if (r <= 0) return null
  // The control points sit close to the middle, which draws the sides inwards between the four
  // tips. A larger share makes a plumper star.
  const c = 0.16 * r
  const d = `M0 ${-r} Q${c} ${-c} ${r} 0 Q${c} ${c} 0 ${r} Q${-c} ${c} ${-r} 0 Q${-c} ${-c} 0 ${-r} Z`
  return <path d={d} transform={placed(x, y, 1, rot)} fill={fill} opacity={opacity} />
}

type BurstProps = {
  t: number
  at: number
  x: number
  y: number
  n?: number
  radius?: number
  seed?: number
  colors?: readonly string[]
}

const BURST_COLORS = ["#fff6c9", SUN, ROSE, SKY, LEAF]

export function Burst({ t, at, x, y, n = 10, radius = 160, seed = 1, colors = BURST_COLORS }: BurstProps) {
  const d = t - at
  // Ends at 1.2 s, just when the opacity below reaches 0, so no star vanishes while visible.
  if (d < 0 || d > 1.2) return null
  // The generator starts afresh from the seed on each render, so a star keeps its direction and
  // size from frame to frame. An extra draw in the loop would change the stars after it.
  const [draw, k] = [seeded(seed), out3(d / 0.9)]
  return times(n, i => {
    const a = (2 * Math.PI * i) / n + 0.5 * draw()
    // The stars stop spreading at 0.9 s but go on fading. With draws from 0 to 1, a radius of 160
    // ends between 88 and 184.
    const distance = radius * (0.55 + 0.6 * draw()) * k
    const r = (14 + 16 * draw()) * (1 - 0.4 * k)
    const [sx, sy] = [x + distance * Math.cos(a), y + distance * Math.sin(a)]
    const opacity = 1 - sm((d - 0.6) / 0.6)
    return (
      <Star key={i} x={sx} y={sy} r={r} fill={colors[i % colors.length]} rot={200 * d + 20 * i} opacity={opacity} />
    )
  })
}

type TwinklesProps = {
  t: number
  n?: number
  seed?: number
  /** Two corners. */
  box?: readonly [x0: number, y0: number, x1: number, y1: number]
  color?: string
  amount?: number
}

export function Twinkles({ t, n = 18, seed = 3, box = [0, 0, W, H], color = "#fffbe6", amount = 1 }: TwinklesProps) {
  if (amount <= 0) return null
  const [draw, [x0, y0, x1, y1]] = [seeded(seed), box]
  return (
    <g opacity={amount}>
      {times(n, i => {
        // Four draws for each star, in this order, fix its place, phase and size; only `t` changes
        // between frames.
        const [x, y, phase, size] = [x0 + draw() * (x1 - x0), y0 + draw() * (y1 - y0), 6.28 * draw(), 6 + 12 * draw()]
        // Half of each cycle of about 2.9 s is cut to 0, and the cube narrows the rest to a short
        // flash. Between flashes a star keeps 40 % of its size and a quarter of its opacity.
        const tw = Math.max(0, Math.sin(2.2 * t + phase)) ** 3
        return <Star key={i} x={x} y={y} r={size * (0.4 + 0.6 * tw)} fill={color} rot={20} opacity={0.25 + 0.75 * tw} />
      })}
    </g>
  )
}

const CONFETTI = [SUN, ROSE, SKY, LEAF, PEACH, "#b28dff"]

export function Confetti({ t, at, n = 70, seed = 9 }: { t: number; at: number; n?: number; seed?: number }) {
  if (t < at) return null
  const draw = seeded(seed)
  return times(n, i => {
    // Each piece takes its six numbers before the test that may drop it. Returning earlier would
    // shift the sequence and make the other pieces jump.
    const [x0, delay, speed] = [W * draw(), 0.8 * draw(), 260 + 260 * draw()]
    const [sway, phase, width] = [30 + 50 * draw(), 6.28 * draw(), 14 + 12 * draw()]
    const k = t - at - delay
    // Falls at a steady speed from 40 px above the stage. The slowest piece, at 260 px a second,
    // needs about 4.5 s for the 1160 px, after a delay of up to 0.8 s.
    const y = -40 + speed * k
    if (k < 0 || y > 1120) return null
    const transform = placed(x0 + sway * Math.sin(3 * k + phase), y, 1, 260 * k + 40 * phase)
    const box = { x: -width / 2, y: -0.3 * width, width, height: 0.6 * width, rx: 3 }
    return <rect key={i} {...box} transform={transform} fill={CONFETTI[i % CONFETTI.length]} />
  })
}

type SweatProps = { t: number; at: number; x: number; y: number; n?: number; seed?: number }

export function Sweat({ t, at, x, y, n = 3, seed = 2 }: SweatProps) {
  const d = t - at
  if (d < 0 || d > 1.1) return null
  const draw = seeded(seed)
  return times(n, i => {
    const dir = i % 2 ? 1 : -1
    // Drops leave by turns to the left and right, the first to the left, and upwards, since y
    // grows downwards.
    const [vx, vy] = [dir * (120 + 90 * draw()), -(160 + 120 * draw())]
    // The squared term is gravity of 840 px per second squared. A drop that starts at 160 upwards
    // turns after about 0.19 s, some 15 px higher.
    const transform = placed(x + vx * d, y + vy * d + 420 * d * d, 1 - 0.3 * d, 30 * dir)
    const drop = "M0 -24 C6 -10 16 -2 16 9 A16 15 0 0 1 -16 9 C-16 -2 -6 -10 0 -24 Z"
    const opacity = 1 - sm((d - 0.7) / 0.4)
    return <path key={i} d={drop} transform={transform} fill="#a8e0ff" stroke={INK} strokeWidth={4} opacity={opacity} />
  })
}

type PointerProps = { x: number; y: number; angle?: number; p?: number; tap?: number; scale?: number }

/** A hand whose finger points at (x, y); `tap` counts its taps. */
export function Pointer({ x, y, angle = 0, p = 1, tap = 0, scale = 1 }: PointerProps) {
  if (p <= 0) return null
  const edge = { stroke: INK, strokeWidth: 7, strokeLinejoin: "round" } as const
  // One whole step of `tap` is one tap, and whole numbers are at rest. The hand first draws back
  // 14 px, then pushes forward by as much.
  const push = 14 * Math.sin(2 * Math.PI * tap)
  // The finger is drawn pointing right with its tip at (0, 0). The shift stands after the turn, so
  // it runs along the finger, and before the scale, so it stays in stage pixels. At rest the tip
  // stops 6 px short of the target, and a tap carries it 8 px past.
  const transform = `${placed(x, y, 1, angle)} translate(${-(push + 6)} 0) scale(${pop(p) * scale})`
  return (
    <g transform={transform} opacity={clamp(3 * p)}>
      <path
        d="M-214 -44 Q-160 -62 -112 -48 L-92 -18 H-17 A17 17 0 0 1 -17 16 H-92 V40 Q-160 62 -214 46 Z"
        fill="#ffd9b8"
        {...edge}
      />
      <rect x={-146} y={12} width={60} height={26} rx={13} fill="#ffd9b8" {...edge} />
      <rect x={-156} y={34} width={56} height={24} rx={12} fill="#ffd9b8" {...edge} />
      <rect x={-255} y={-55} width={50} height={110} rx={14} fill={SKY} {...edge} />
    </g>
  )
}

export function Bulb({
  x,
  y,
  size = 1,
  on = 1,
  p = 1,
}: {
  x: number
  y: number
  size?: number
  on?: number
  p?: number
}) {
  // `p` brings the bulb in, while `on` lights it: glow and rays follow `on` gradually, but the
  // glass changes colour at once above 0.5.
  if (p <= 0) return null
  const glass = "M-20 46 C-22 22 -46 8 -46 -15 A46 46 0 0 1 46 -15 C46 8 22 22 20 46 Z"
  const edge = { stroke: INK, strokeWidth: 7, strokeLinejoin: "round" } as const
  return (
    <g transform={placed(x, y, pop(p) * size)} opacity={clamp(3 * p)}>
      <g transform="translate(0 -10)">
        <circle r={74} fill={GOLD} opacity={0.35 * on} />
        {times(8, i => {
          // The rays grow outwards from a fixed inner end, from 18 to 32 long, as `on` goes from 0
          // to 1.
          const ray = { y1: -78, y2: -(96 + 14 * on), transform: `rotate(${45 * i})` }
          return <line key={i} {...ray} stroke={GOLD} strokeWidth={10} strokeLinecap="round" opacity={on} />
        })}
      </g>
      <rect x={-24} y={42} width={48} height={22} rx={6} fill="#9aa3ab" {...edge} />
      <path d={glass} fill={on > 0.5 ? "#fff3a6" : "#f4efe2"} {...edge} />
      <path d="M-18 -8 L-8 -24 L0 -8 L8 -24 L18 -8" fill="none" stroke={INK} strokeWidth={5} opacity={0.6} />
    </g>
  )
}

type SteelyardProps = { x: number; y: number; len?: number; tilt?: number; sag?: number; scale?: number }

/** Hangs from (x, y), where its cord meets the beam. */
export function Steelyard({ x, y, len = 260, tilt = 0, sag = 0, scale = 1 }: SteelyardProps) {
  const bend = sag * len * 0.22
  // The beam is `len` long, with 0.28 of it left of the cord. For 260 it runs from -72.8 to 187.2.
  // `sag` bends the long arm down, and 0 leaves it straight.
  const beam = `M${-0.28 * len} 0 Q${0.2 * len} ${bend} ${0.72 * len} ${1.6 * bend}`
  const line = { fill: "none", stroke: INK, strokeLinecap: "round" } as const
  const [px, py, hx] = [0.5 * len, 1.1 * bend, -0.2 * len]
  // The cord stays outside the turned group and hangs straight, while beam, weight and hook turn
  // together about the point where it meets the beam. A positive `tilt` lowers the long arm.
  return (
    <g transform={placed(x, y, scale)}>
      <path d="M0 -60 V0" {...line} strokeWidth={5} />
      <g transform={`rotate(${tilt})`}>
        <path d={beam} {...line} strokeWidth={16} />
        <path d={beam} {...line} stroke="#d99a4e" strokeWidth={9} />
        {[0.3, 0.45, 0.6, 0.75].map(f => (
          <circle key={f} cx={mix(-0.28 * len, 0.72 * len, f)} cy={1.2 * bend * f} r={2.5} fill={INK} />
        ))}
        <path d={`M${px} ${py} v46`} {...line} strokeWidth={4} />
        <path
          d={`M${px - 20} ${py + 46} h40 l-6 36 h-28 Z`}
          fill="#6d7b8a"
          stroke={INK}
          strokeWidth={5}
          strokeLinejoin="round"
        />
        <path d={`M${hx} 0 v40`} {...line} strokeWidth={4} />
        <path d={`M${hx} 40 v12 a10 12 0 0 0 20 0`} {...line} strokeWidth={5} />
      </g>
    </g>
  )
}

/**
 * Picked by (seed + tone) % 4, so the sum must be a whole number of at least 0, and the 4 must
 * follow the length of this list.
 */
const GREYS = ["#a9b4be", "#b8b0a6", "#9fb0b3", "#c2bcb2"]

/** The same seed gives the same pebble. */
export function Stone({ x, y, r, seed, tone = 0 }: { x: number; y: number; r: number; seed: number; tone?: number }) {
  // The first draw flattens the stone and the next nine shape its rim; their order is part of what
  // a seed stands for.
  const draw = seeded(seed)
  const squash = 0.72 + 0.12 * draw()
  const points = times(9, i => {
    const [angle, radius] = [(2 * Math.PI * i) / 9, r * (0.88 + 0.16 * draw())]
    return [Number((radius * Math.cos(angle)).toFixed(1)), Number((radius * Math.sin(angle) * squash).toFixed(1))]
  })
  // The points serve as control points, and the curves meet halfway between neighbours. Both
  // curves run along the same side there, so their joints show no corner.
  const bends = points.map(([px, py], i) => {
    const [nx, ny] = points[(i + 1) % 9]
    return `Q${px} ${py} ${(px + nx) / 2} ${(py + ny) / 2}`
  })
  const gloss = { cx: -0.3 * r, cy: -0.28 * r * squash, rx: 0.34 * r, ry: 0.16 * r }
  return (
    <g transform={placed(x, y)}>
      <path
        d={`M${points[0].join(" ")} ${bends.join(" ")} Z`}
        fill={GREYS[(seed + tone) % 4]}
        stroke={INK}
        strokeWidth={4.5}
      />
      <ellipse {...gloss} fill="#fff" opacity={0.45} />
    </g>
  )
}

/**
 * Drawn about its middle. At the default size the body narrows from 75 px each side at the top to
 * 60 at the bottom. The rim comes last and covers the upper ends of the weave; it makes the whole
 * 12 px wider than `w`.
 */
export function Basket({ x, y, w = 150, h = 92 }: { x: number; y: number; w?: number; h?: number }) {
  const weave = { stroke: "#b07a33", strokeWidth: 3 }
  const edge = { stroke: INK, strokeWidth: 5, strokeLinejoin: "round" } as const
  return (
    <g transform={placed(x, y)}>
      <path d={`M${-w / 2} ${-h / 2} H${w / 2} L${0.4 * w} ${h / 2} H${-0.4 * w} Z`} fill="#e7b96a" {...edge} />
      {[-0.3, -0.1, 0.1, 0.3].map(k => (
        <line key={k} x1={k * w} y1={-h / 2} x2={0.82 * k * w} y2={h / 2} {...weave} />
      ))}
      {[-0.2, 0.1, 0.35].map(k => {
        const half = w * (0.5 - 0.05 * (k + 0.5))
        return <line key={k} x1={-half} y1={k * h} x2={half} y2={k * h} {...weave} />
      })}
      <rect x={-w / 2 - 6} y={-h / 2 - 10} width={w + 12} height={16} rx={8} fill="#d29b4c" {...edge} />
    </g>
  )
}
