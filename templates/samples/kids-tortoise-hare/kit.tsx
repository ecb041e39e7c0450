// What the eleven shots share: the beat that the tortoise walks on, the stage, the drawn pieces and the race bar.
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

declare const meta: SceneMeta
declare const MEDIA: Record<string, string>

export const W = 1920
export const H = 1080

export const INK = "#3b2a1e"
export const PAPER = "#fffaf0"
export const ORANGE = "#f07c3c"
export const SUN = "#ffc93c"
export const LEAF = "#6fae3f"
export const SKYBLUE = "#7cc7ec"
export const RED = "#e85a4f"
export const BLUE = "#4aa3df"
export const VIOLET = "#9c6ade"
export const DREAM = "#4a7fc1"
export const FOOTSTEP = "#a0662b"

/** Seconds between two beats of the score, which counts from the film's first frame. */
export const BEAT = 60 / 90
/** Where figures stand at the start and at the finish. */
export const GROUND = 930

/**
 * Eases in and out: the slope is zero at both ends, and values outside 0 to 1 are held there,
 * which lets callers pass in unclamped progress. At 0.5 it gives 0.25 * 2 = 0.5.
 */
export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Starts fast and settles slowly; at 0.5 it has already reached 1 - 0.125 = 0.875.
 */
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/** Overshoots on its way from 0 to 1. */
export const back = (v: number, k = 1.9) => 1 + (k + 1) * (clamp(v) - 1) ** 3 + k * (clamp(v) - 1) ** 2
/**
 * p is not clamped here, so a value outside 0 to 1 runs past a or b. Callers that need to stop at
 * the ends clamp first, as barX does.
 */
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/**
 * Using floor rather than a remainder keeps the result from 0 up to 1 for negative input too:
 * -0.25 gives 0.75.
 */
export const frac = (v: number) => v - Math.floor(v)
export const times = <T,>(count: number, make: (i: number) => T) => Array.from({ length: count }, (_, i) => make(i))

/** Straight lines through the points (xs, ys), level beyond both ends. */
export function interp(v: number, xs: number[], ys: number[]): number {
  // Handling the first point here means that the search below can only find index 1 or later, so i
  // - 1 always exists.
  if (v <= xs[0]) return ys[0]
  // Takes the first point at or beyond v, so xs must be in ascending order and ys must have the
  // same length.
  const i = xs.findIndex(x => v <= x)
  if (i < 0) return ys[ys.length - 1]
  // For xs 0, 10, 20 and ys 0, 40, 70, v = 15 picks i = 2 and goes 5 / 10 of the way from 40 to
  // 70, giving 55. The lower bound on the divisor guards against points that almost coincide.
  return mix(ys[i - 1], ys[i], (v - xs[i - 1]) / Math.max(1e-6, xs[i] - xs[i - 1]))
}

/** The foot rests for 62 % of a beat, then moves, and lands on the next one. */
export const stepCurve = (u: number) => Math.floor(u) + sm((frac(u) - 0.62) / 0.38)

/** The steps between two seconds of a scene that begins at second `gs` of the film. */
export function steps(gs: number, t: number, from: number, until = 1e9) {
  // The beat already under way when the walk begins, counted on the film's clock because from is
  // in scene seconds. With gs 1 and from 0 it is floor(1.5) = 1, so the landing on beat 2, a third
  // of a second into the scene, is the first one counted.
  const first = Math.floor((gs + from) / BEAT)
  // Capping t at until freezes u, so n, frame and beat all keep their last values after the walk.
  // Before the walk u is too small, and the lower bound of 0 on n hides that.
  const u = (gs + Math.min(t, until)) / BEAT
  // The end is exclusive. Outside the walk, since becomes 9, well past the quarter of a second in
  // which RaceBar lifts the tortoise, so a standing figure does not hop.
  const walking = from <= t && t < until
  return {
    n: Math.max(0, stepCurve(u) - first),
    walking,
    /** Seconds since the last landing. */
    since: walking ? frac(u) * BEAT : 9,
    frame: Math.floor(u) % 2,
    beat: Math.floor(u),
    total: Math.max(1, stepCurve((gs + until) / BEAT) - first),
  }
}

/**
 * Takes the frame from steps, which alternates between 0 and 1 on successive beats. Both names are
 * also keys of ART, which Sticker needs for the width.
 */
export const walkPicture = (frame: number) => (frame === 1 ? "tort-walk2" : "tort-walk1")

/** Every beat hangs on the narration, with a second to fall back on when the words have been changed. */
export function cues(props: SceneInput) {
  const s = useScene(props)
  // Parameters may arrive as text, so "12.5" becomes 12.5. A missing value becomes NaN, which is
  // turned into 0 below; the scene then counts beats from its own start.
  const gs = Number(props.params.gs)
  return {
    s,
    t: s.t,
    dur: s.seconds,
    gs: Number.isFinite(gs) ? gs : 0,
    // An empty phrase skips the lookup. The ?? matters, because a cue at second 0 is a valid
    // answer and must not be replaced by the fallback.
    at: (phrase: string, fallback = 0, occurrence = 0) => (phrase ? (s.cue(phrase, occurrence) ?? fallback) : fallback),
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    endAll: (fallback = s.seconds) => s.sentence(1e6)?.end ?? fallback,
  }
}

/**
 * Bundles what a shot needs into one object: everything from cues, the untouched props for Sticker
 * and Plate, and the fonts as F for the lettering.
 */
export const ctx = (props: SceneInput) => ({ ...cues(props), props, F: props.fonts })

/**
 * Only a parameter declared as an object can carry a default. For the others this gives undefined,
 * which txt turns into an empty string and list into an empty array.
 */
export function defaultOf(key: string): unknown {
  const declared = meta.params?.[key]
  return typeof declared === "object" ? declared.default : undefined
}

export function txt(props: SceneInput, key: string): string {
  // An empty string counts as given, so a scene can blank a text on purpose. A value of another
  // type is ignored in favour of the declared default.
  const value = props.params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

export function list(props: SceneInput, key: string): unknown[] {
  // The first of the two that is an array wins whole; they are not merged. An empty array in the
  // scene's parameters therefore hides the default. Elements are not checked, hence unknown[].
  const found = [props.params[key], defaultOf(key)].find(Array.isArray)
  return found ?? []
}

/** A scene's own asset of the same name replaces a painted picture. */
export function art(props: SceneInput, name: string): SceneAsset | undefined {
  // When neither source has the name the result is undefined, and callers must cope: Plate paints
  // plain sky and Sticker draws nothing.
  return assets(props)[name] ?? (MEDIA[name] ? { src: MEDIA[name], kind: "image" } : undefined)
}

/** Width over height of each sticker. */
export const ART: Record<string, number> = {
  "hare-brag": 0.5217,
  "hare-run": 1.0352,
  "hare-sleep": 2.2685,
  "hare-shock": 0.6863,
  "hare-shy": 0.5152,
  "tort-walk1": 1.1833,
  "tort-walk2": 1.2413,
  "tort-wave": 0.8358,
  "tort-medal": 0.932,
  owl: 0.7215,
  squirrel: 0.9484,
  deer: 0.8097,
  bear: 0.6573,
  hedgehog: 0.8148,
}

export const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: "100%", height: "100%" }

/** The stage keeps its size and is fitted into whatever frame the film has. */
export function Stage({ input, children }: { input: SceneInput; children: ReactNode }) {
  // The smaller ratio keeps the whole stage visible. A frame of 1080 by 1920 gives min(0.5625,
  // 1.78) = 0.5625, so the stage becomes 1080 by 607.5.
  const fit = Math.min(input.width / W, input.height / H)
  // Half of the leftover space goes on each side; in that same frame top is 656.25. The bands show
  // the sky colour of the outer box.
  const [left, top] = [(input.width - W * fit) / 2, (input.height - H * fit) / 2]
  // The element keeps its full layout size and is only scaled. Its origin must be the top left
  // corner, or left and top would no longer mark the corner of the scaled picture.
  const stage: CSSProperties = { position: "absolute", left, top, width: W, height: H }
  return (
    <div style={{ ...FULL, overflow: "hidden", background: SKYBLUE }}>
      <div style={{ ...stage, transform: `scale(${fit})`, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

export const root = (children: ReactNode) => (
  <div style={{ ...FULL, overflow: "hidden", background: SKYBLUE }}>{children}</div>
)

/** Looks at a point, as nearly as it can without showing an edge of the picture. */
export function aim(s: number, qx: number, qy: number) {
  // Half the width and height that remain visible at zoom s: at s = 2 they are 480 and 270.
  const [hw, hh] = [W / 2 / s, H / 2 / s]
  // Keeps the view's centre at least half a view from each border, then converts it to an offset
  // from the stage's centre, which is what Camera takes. At s = 2, qx = 1900 is held at 1440 and x
  // becomes 480. s must be at least 1, since below that the lower limit passes the upper one.
  return { s, x: clamp(qx, hw, W - hw) - W / 2, y: clamp(qy, hh, H - hh) - H / 2 }
}

export const shaken = (x: number, y: number) => `translate(${x}px, ${y}px)`

export type CameraProps = { s?: number; x?: number; y?: number; shake?: string; children: ReactNode }

/**
 * The zoom is about the centre, and the translation is applied before the scale, so x and y are
 * unzoomed stage pixels as returned by aim. The shake is on the outer box, so its pixels are not
 * multiplied by s.
 */
export function Camera({ s = 1, x = 0, y = 0, shake = "none", children }: CameraProps) {
  return (
    <div style={{ ...FULL, overflow: "hidden", transform: shake }}>
      <div style={{ ...FULL, transform: `scale(${s}) translate(${-x}px, ${-y}px)` }}>{children}</div>
    </div>
  )
}

/**
 * The viewBox equals the stage, so inside a Stage one SVG unit is one stage pixel and drawings
 * share coordinates with stickers. The caller's style is spread last and can override the
 * defaults.
 */
export function Svg({ children, style }: { children: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FULL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** The sun goes from east, on the left, to west. */
export const sunAt = (p: number) => ({ x: mix(190, 1070, p), y: 420 - 190 * Math.sin(Math.PI * clamp(p)) })

export function Dusk({ warm }: { warm: number }) {
  if (warm <= 0) return null
  // warm multiplies each alpha, so the whole tint fades in evenly; at 0.5 the top stop has an
  // alpha of 0.17.
  const stops = [
    `rgba(255,140,60,${0.34 * warm}) 0%`,
    `rgba(255,170,90,${0.2 * warm}) 55%`,
    `rgba(120,60,90,${0.16 * warm}) 100%`,
  ]
  return <div style={{ ...FULL, background: `linear-gradient(180deg, ${stops.join()})` }} />
}

export function Plate({ props, name }: { props: SceneInput; name: string }) {
  const asset = art(props, name)
  // Plain sky stands in for a missing picture, so that whatever is layered on top still has a
  // background.
  if (!asset) return <div style={{ ...FULL, background: SKYBLUE }} />
  return (
    <div style={FULL}>
      <Media
        asset={asset}
        frame={props.frame}
        fit="cover"
        style={{ width: "100%", height: "100%", objectFit: "cover" }}
      />
    </div>
  )
}

/** (x, y) lies between the feet, and `h` is the height. */
export type StickerProps = {
  props: SceneInput
  /**
   * Looked up twice: by art for the picture and in ART for its proportions.
   */
  name: string
  x: number
  y: number
  h: number
  flip?: boolean
  rot?: number
  /**
   * Horizontal and vertical stretch, both measured from the feet, so a squashed figure stays on
   * the ground.
   */
  sx?: number
  sy?: number
  opacity?: number
  shadow?: boolean
}

export function Sticker({ props, name, x, y, h, ...pose }: StickerProps) {
  const { flip = false, rot = 0, sx = 1, sy = 1, opacity = 1, shadow = true } = pose
  const asset = art(props, name)
  if (!asset || opacity <= 0 || h <= 0) return null
  // Only the height is given; the width follows from ART. At h = 400, "hare-run" is about 414
  // wide. A name without an entry gets a square box, within which the picture is contained.
  const w = h * (ART[name] ?? 1)
  // The offset of 0.035 h is half the shadow's height, which centres it on the ground line. It is
  // a sibling of the picture's box, so it neither tilts nor stretches with the pose.
  const shade = { left: x - 0.42 * w, top: y - 0.035 * h, width: 0.84 * w, height: 0.07 * h, borderRadius: "50%" }
  const dark = "radial-gradient(closest-side, rgba(70,45,20,.32), rgba(70,45,20,0))"
  // Puts the middle of the bottom edge at (x, y). The transform origin below is the same point, so
  // turning and stretching pivot on the feet.
  const box = { left: x - w / 2, top: y - h, width: w, height: h }
  // The rightmost function applies first: the figure is mirrored and then turned, so a positive
  // rot leans it clockwise whether or not it is flipped.
  const transform = `rotate(${rot}deg) scale(${flip ? -sx : sx}, ${sy})`
  return (
    <>
      {shadow && <div style={{ position: "absolute", ...shade, opacity, background: dark }} />}
      <div style={{ position: "absolute", ...box, opacity, transformOrigin: "50% 100%", transform }}>
        <Media asset={asset} frame={props.frame} fit="contain" />
      </div>
    </>
  )
}

/**
 * For the SVG transform attribute, hence no units. Children are scaled and turned about their own
 * origin before being moved, so pieces should be drawn around (0, 0).
 */
export const placed = (x: number, y: number, scale = 1, rot = 0) =>
  `translate(${x} ${y}) rotate(${rot}) scale(${scale})`

export type LetteringProps = { text: string; x?: number; y: number; size: number; color: string; fonts: Fonts }

/** Large words. `edge` is the width of a paper rim beneath them. */
export function Lettering({ text, x = 0, y, size, color, fonts, edge = 0 }: LetteringProps & { edge?: number }) {
  // A stroke straddles the outline, so half of edge shows outside the letter. Painting the stroke
  // first lets the fill cover the inner half, and a wide rim does not thin the letters.
  const rim = edge ? { stroke: PAPER, strokeWidth: edge, strokeLinejoin: "round" as const, paintOrder: "stroke" } : {}
  return (
    <text
      x={x}
      y={y}
      textAnchor="middle"
      fontFamily={fonts.text}
      fontWeight={900}
      fontSize={size}
      fill={color}
      {...rim}
    >
      {text}
    </text>
  )
}

/**
 * p is the progress of the entrance: nothing is drawn at 0 or below, and the piece is at its final
 * size at 1.
 */
export type WordProps = { x: number; y: number; text: string; p: number; size?: number; fonts: Fonts }

export type BubbleProps = WordProps & { tail?: "left" | "right" | "down"; color?: string }

export function Bubble({ x, y, text, p, size = 84, tail = "left", fonts, color = ORANGE }: BubbleProps) {
  if (p <= 0 || !text) return null
  // The width is estimated from the character count, not measured. Spreading the text counts code
  // points, so a surrogate pair counts once. Three characters at size 84 give 247 + 75.6, about
  // 323.
  const w = size * [...text].length * 0.98 + size * 0.9
  const h = size * 1.55
  const side = { left: -1, right: 1, down: 0 }[tail]
  // With "down", side is 0, so the tail hangs from the middle and its tip points straight down.
  const tx = 0.3 * w * side
  // The tail is drawn before the body, with its base 6 units inside it. The small borderless
  // rectangle drawn later hides the body's outline where the two meet, so they read as one shape.
  const corners = `M${tx - 22} ${h / 2 - 6} L${tx + 60 * side} ${h / 2 + 52} L${tx + 24} ${h / 2 - 6} Z`
  const line = { fill: PAPER, stroke: INK, strokeWidth: 5 }
  return (
    <g transform={placed(x, y, back(p))} opacity={clamp(3 * p)}>
      <path d={corners} {...line} strokeLinejoin="round" />
      <rect x={-w / 2} y={-h / 2} width={w} height={h} rx={h / 2.2} {...line} />
      <rect x={tx - 20} y={h / 2 - 12} width={40} height={14} fill={PAPER} />
      <Lettering text={text} y={0.36 * size} size={size} color={color} fonts={fonts} />
    </g>
  )
}

export type PopProps = WordProps & { fill?: string; rot?: number; opacity?: number }

/**
 * The factor 2.4 given to back makes the word swell to about 1.18 times its size before it
 * settles, against about 1.12 with the default used by Bubble and Tag.
 */
export function Pop({ x, y, text, p, size = 150, fonts, fill = ORANGE, rot = -6, opacity = 1 }: PopProps) {
  if (p <= 0 || !text || opacity <= 0) return null
  return (
    <g transform={placed(x, y, back(p, 2.4), rot)} opacity={clamp(3 * p) * opacity}>
      <Lettering text={text} y={0.35 * size} size={size} color={fill} fonts={fonts} edge={0.14 * size} />
    </g>
  )
}

/**
 * Tiles picks from this list with i % 6 and Confetti from its longer copy with i % 7, so a change
 * in the number of colours must be matched in both.
 */
export const TILE_COLORS = [ORANGE, LEAF, BLUE, SUN, RED, VIOLET]

export type TilesProps = { text: string; x: number; y: number; size: number; t: number; at: number; fonts: Fonts }

/** One paper tile for each character; they fall one after another from second `at`. */
export function Tiles({ text, x, y, size, t, at, fonts }: TilesProps) {
  const characters = [...text]
  return characters.map((character, i) => {
    // Each tile starts 0.12 s after the one before and takes 0.45 s, so five tiles are all in
    // place 0.93 s after at.
    const p = clamp((t - at - 0.12 * i) / 0.45)
    if (p <= 0) return null
    // Centres the row on x: four characters sit at -1.5, -0.5, 0.5 and 1.5 steps. A step of 1.16
    // sizes leaves a gap of 0.16.
    const cx = x + (i - (characters.length - 1) / 2) * 1.16 * size
    // Neighbours lean opposite ways. The small sway depends on t rather than p, so it goes on
    // after the tile has landed.
    const rot = (i % 2 ? 4 : -4) + 1.5 * Math.sin(2 * t + i)
    const square = { width: size, height: size, rx: 0.16 * size }
    return (
      <g key={i} transform={placed(cx, y - (1 - out3(p)) * 260, back(p), rot)} opacity={clamp(4 * p)}>
        <rect x={-size / 2 + 6} y={-size / 2 + 10} {...square} fill="rgba(60,40,20,.25)" />
        <rect x={-size / 2} y={-size / 2} {...square} fill={TILE_COLORS[i % 6]} stroke={PAPER} strokeWidth={8} />
        <Lettering text={character} y={0.34 * size} size={0.74 * size} color={PAPER} fonts={fonts} />
      </g>
    )
  })
}

export type TagProps = WordProps & { rot?: number; fill?: string; color?: string }

export function Tag({ x, y, text, p, fonts, size = 56, rot = -2, fill = PAPER, color = INK }: TagProps) {
  if (p <= 0 || !text) return null
  const w = size * [...text].length + 1.2 * size
  const h = 1.7 * size
  return (
    <g transform={placed(x, y, back(p), rot)} opacity={clamp(3 * p)}>
      <rect x={-w / 2 + 6} y={-h / 2 + 8} width={w} height={h} rx={18} fill="rgba(60,40,20,.22)" />
      <rect x={-w / 2} y={-h / 2} width={w} height={h} rx={18} fill={fill} stroke={INK} strokeWidth={4} />
      <Lettering text={text} y={0.36 * size} size={size} color={color} fonts={fonts} />
    </g>
  )
}

export type SpeedProps = { x: number; y: number; h: number; k: number; t: number; seed?: number }

export function SpeedLines({ x, y, h, k, t, seed = 3 }: SpeedProps) {
  if (k <= 0) return null
  // The generator is made anew on every render, so the same seed gives the same lines in every
  // frame and only t and k move them.
  const draw = seeded(seed)
  return (
    <g opacity={clamp(k)}>
      {times(9, i => {
        // Each line uses three draws in a fixed order: height, length, then phase. Adding or
        // reordering a draw changes the look of the lines.
        const dy = (draw() - 0.5) * h
        const length = 140 + 260 * draw()
        // The front end slides 120 units to the left three times a second and then jumps back,
        // staying between 60 and 180 units behind x.
        const x2 = x - 60 - frac(3 * t + draw()) * 120
        const line = { x1: x2 - length * k, x2, y1: y + dy, y2: y + dy }
        return <line key={i} {...line} stroke={PAPER} strokeWidth={7} strokeLinecap="round" opacity={0.85} />
      })}
    </g>
  )
}

export type DustProps = { x: number; y: number; t: number; at: number; n?: number; seed?: number; size?: number }

export function Dust({ x, y, t, at, n = 7, seed = 5, size = 1 }: DustProps) {
  const d = t - at
  // A puff lives 1.4 s, and its circles have faded out completely by then, so removing them does
  // not show.
  if (d < 0 || d > 1.4) return null
  const draw = seeded(seed)
  const p = d / 1.4
  return times(n, i => {
    // Half a turn only: the cosine spreads the puffs to both sides, while the sine is never
    // negative, so their centres do not sink below y.
    const angle = Math.PI * draw()
    const reach = (60 + 140 * draw()) * out3(p)
    const r = (22 + 30 * draw()) * size * (0.5 + p)
    // Later circles are set further left, 30 units apiece, which leaves a trail behind a runner
    // heading right.
    const [cx, cy] = [x - Math.cos(angle) * reach - 30 * i * size, y - Math.sin(angle) * reach * 0.45]
    return <circle key={i} cx={cx} cy={cy} r={r} fill="#f3e2c3" opacity={0.85 * (1 - p)} />
  })
}

export type SnoreProps = {
  x: number
  y: number
  gs: number
  t: number
  from: number
  until?: number
  fonts: Fonts
  letter: string
  scale?: number
}

/** Swells and bursts once in four beats of the score. */
export function Snore({ x, y, gs, t, from, until = 1e9, fonts, letter, scale = 1 }: SnoreProps) {
  if (t < from || t > until) return null
  // Counted in film seconds, so a snore that continues over a cut keeps its place. One cycle lasts
  // 4 * BEAT, about 2.67 s.
  const cycle = (gs + t) / (4 * BEAT)
  const phase = frac(cycle)
  // Reaches full size at phase 0.82 and holds it until the bubble bursts at 0.86.
  const grow = sm(phase / 0.82)
  const [cx, cy] = [x + 26 * scale * grow, y - 8 * scale * grow]
  // Length of the burst's rays: 60 at phase 0.86, growing to nearly 82 when they vanish at 0.95,
  // before scale is applied.
  const reach = 60 * scale * (1 + 4 * (phase - 0.86))
  return (
    <g>
      {phase <= 0.86 && (
        <g>
          <circle
            cx={cx}
            cy={cy}
            r={(10 + 46 * grow) * scale}
            fill="rgba(190,230,255,.55)"
            stroke="rgba(255,255,255,.95)"
            strokeWidth={4}
          />
          <circle
            cx={cx - 16 * scale * grow}
            cy={cy - 18 * scale * grow}
            r={9 * scale * grow}
            fill="rgba(255,255,255,.9)"
          />
        </g>
      )}
      {phase > 0.86 && phase < 0.95 && (
        <g
          transform={placed(x + 26 * scale, y - 8 * scale)}
          opacity={1 - (phase - 0.86) / 0.09}
          stroke={PAPER}
          strokeWidth={5}
          strokeLinecap="round"
        >
          {times(6, i => {
            const [cos, sin] = [Math.cos((i * Math.PI) / 3) * reach, Math.sin((i * Math.PI) / 3) * reach]
            return <line key={i} x1={0.7 * cos} y1={0.7 * sin} x2={cos} y2={sin} />
          })}
        </g>
      )}
      {times(3, i => {
        // Three letters share the cycle a third apart. Each is fully transparent at both ends of
        // its rise, so its jump back to the start is not seen.
        const z = frac(cycle + i / 3)
        return (
          <text
            key={i}
            x={x - 20 * scale + 90 * scale * z + 14 * Math.sin(6 * z + i)}
            y={y - 70 * scale - 170 * scale * z}
            fontFamily={fonts.text}
            fontWeight={900}
            fontSize={(34 + 30 * z) * scale}
            fill={DREAM}
            stroke={PAPER}
            strokeWidth={6}
            paintOrder="stroke"
            opacity={sm(z / 0.2) * (1 - sm((z - 0.7) / 0.3))}
          >
            {letter}
          </text>
        )
      })}
    </g>
  )
}

export const CONFETTI = [...TILE_COLORS, PAPER]

export function Confetti({ t, at, seed = 11, n = 70 }: { t: number; at: number; seed?: number; n?: number }) {
  const d = t - at
  if (d < 0) return null
  const draw = seeded(seed)
  return times(n, i => {
    const x0 = 1920 * draw()
    // Each piece has its own delay of up to 1.2 s; until that has passed, fallen is negative and
    // the piece is not drawn.
    const fallen = d - 1.2 * draw()
    const speed = 160 + 220 * draw()
    const w = 14 + 14 * draw()
    const phase = 6 * draw()
    const y = -40 + speed * fallen
    // This exit must stay after the five draws. A hidden piece then uses up as many numbers as a
    // visible one, and the others do not change when it appears or leaves.
    if (fallen < 0 || y > 1120) return null
    const x = x0 + 50 * Math.sin(2.4 * fallen + phase)
    const turn = `rotate(${(160 * fallen + 60 * phase) % 360} ${x + w / 2} ${y})`
    return <rect key={i} x={x} y={y} width={w} height={0.55 * w} fill={CONFETTI[i % 7]} transform={turn} />
  })
}

export type SunProps = { x: number; y: number; t: number; r?: number; warm?: number }

export function SunDisc({ x, y, t, r = 70, warm = 0 }: SunProps) {
  // warm acts as a switch here, not a blend: at exactly 0.5 the disc is still yellow.
  const color = warm > 0.5 ? "#ff9a3c" : SUN
  const halo = warm > 0.5 ? "rgba(255,150,70,.22)" : "rgba(255,230,140,.25)"
  return (
    <g transform={placed(x, y)}>
      <circle r={2.2 * r} fill={halo} />
      {times(12, i => {
        const angle = (i * Math.PI) / 6 + 0.25 * t
        // The rays start clear of the disc, and their outer ends pulse between 1.47 and 1.63
        // radii, each out of step with its neighbour through i.
        const [from, to] = [1.25 * r, r * (1.55 + 0.08 * Math.sin(3 * t + i))]
        const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
        const ray = { x1: from * cos, y1: from * sin, x2: to * cos, y2: to * sin }
        return <line key={i} {...ray} stroke={color} strokeWidth={9} strokeLinecap="round" />
      })}
      <circle r={r} fill={color} stroke="#f6a623" strokeWidth={5} />
      <circle cx={-0.3 * r} cy={-0.1 * r} r={0.09 * r} fill={INK} />
      <circle cx={0.3 * r} cy={-0.1 * r} r={0.09 * r} fill={INK} />
      <path
        d={`M${-0.3 * r} ${0.25 * r} Q0 ${0.5 * r} ${0.3 * r} ${0.25 * r}`}
        stroke={INK}
        strokeWidth={5}
        strokeLinecap="round"
        fill="none"
      />
    </g>
  )
}

/** The race across the top of the frame, from the start line to the finish. */
export const BAR = { x0: 300, x1: 1620, y: 82 }
/**
 * Clamped so that a runner stays on the track: 0.5 gives 960, and anything above 1 stays at 1620.
 */
export const barX = (v: number) => mix(BAR.x0, BAR.x1, clamp(v))

export type HeadProps = { x: number; y: number; s?: number }

/**
 * The ears are mirrored through side and drawn before the face, so the head covers their lower
 * ends.
 */
export function HareHead({ x, y, s = 1 }: HeadProps) {
  return (
    <g transform={placed(x, y, s)}>
      {[-1, 1].map(side => (
        <g key={side} transform={`rotate(${12 * side} ${11 * side} -34)`}>
          <ellipse cx={11 * side} cy={-34} rx={9} ry={24} fill={PAPER} stroke={INK} strokeWidth={3} />
          <ellipse cx={11 * side} cy={-34} rx={4} ry={15} fill="#f7a8b8" />
        </g>
      ))}
      <circle r={22} fill={PAPER} stroke={INK} strokeWidth={3} />
      <circle cx={-8} cy={-3} r={3.4} fill={INK} />
      <circle cx={8} cy={-3} r={3.4} fill={INK} />
      <circle cy={6} r={3} fill="#f48aa0" />
      <circle cx={-14} cy={7} r={4} fill="#f7b7c4" opacity={0.8} />
      <circle cx={14} cy={7} r={4} fill="#f7b7c4" opacity={0.8} />
    </g>
  )
}

export function TortHead({ x, y, s = 1 }: HeadProps) {
  return (
    <g transform={placed(x, y, s)} strokeLinecap="round">
      <path d="M-30 10 A26 22 0 0 1 22 10 Z" fill="#d9a441" stroke={INK} strokeWidth={3} />
      <path d="M-20 4 L-10 -8 L4 -8 L12 4" fill="none" stroke="#a8762a" strokeWidth={3} />
      <circle cx={24} cy={-6} r={15} fill="#8cc152" stroke={INK} strokeWidth={3} />
      <path d="M22 -8 Q25 -11 28 -8" fill="none" stroke={INK} strokeWidth={3} />
      <path d="M21 0 Q26 4 31 0" fill="none" stroke={INK} strokeWidth={2.5} />
      {[-26, 6].map(left => (
        <rect key={left} x={left} y={10} width={10} height={8} rx={3} fill="#8cc152" stroke={INK} strokeWidth={2} />
      ))}
    </g>
  )
}

export type RaceProps = {
  /** How far each runner is, from 0 to 1. */
  hare: number
  tort: number
  /** How hard the hare runs, from 0 to 1. */
  hv?: number
  /** Seconds since the tortoise's last landing. */
  hop?: number
  /** Of the bar's entrance. */
  p?: number
  t: number
  /**
   * Drives the stars around the tortoise: none at 0, and full opacity from a third onwards.
   */
  won?: number
  hareZ?: boolean
  fonts: Fonts
}

export function RaceBar({ hare, tort, hv = 0, hop = 9, p = 1, t, won = 0, hareZ = false, fonts }: RaceProps) {
  if (p <= 0) return null
  const { x0, x1, y } = BAR
  const [hareX, tortX] = [barX(hare), barX(tort)]
  // One half sine wave: up 7 units at hop = 0.125 and back down at 0.25. The default of 9 means no
  // hop.
  const bounce = hop < 0.25 ? -7 * Math.sin((Math.PI * hop) / 0.25) : 0
  // The absolute value keeps the bob on one side, so the hare's head only rises from its line.
  // Below a small effort it stays still.
  const bob = hv > 0.2 ? 5 * Math.abs(Math.sin(18 * t)) : 0
  const pole = { y1: 116, y2: 44, stroke: "#7a5230", strokeWidth: 5 }
  return (
    <g transform={`translate(0 ${-(1 - out3(p)) * 170})`} strokeLinecap="round">
      <rect x={180} y={26} width={1560} height={112} rx={56} fill="rgba(255,250,240,.9)" stroke={INK} strokeWidth={4} />
      <line x1={x0} x2={x1} y1={y} y2={y} stroke="#d8b98a" strokeWidth={12} />
      <line x1={x0} x2={x1} y1={y} y2={y} stroke={PAPER} strokeWidth={3} strokeDasharray="14 16" strokeLinecap="butt" />
      <line x1={238} x2={238} {...pole} />
      <path d="M240 44 L282 56 L240 68 Z" fill={LEAF} stroke={INK} strokeWidth={3} />
      <line x1={1682} x2={1682} {...pole} />
      <Chequers x={1684} y={44} w={11} h={10} />
      <rect x={1684} y={44} width={44} height={30} fill="none" stroke={INK} strokeWidth={2.5} />
      <line x1={x0} x2={tortX} y1={84} y2={84} stroke={LEAF} strokeWidth={6} opacity={0.8} />
      {hv > 0 && (
        <g opacity={clamp(hv)} stroke={ORANGE} strokeWidth={4}>
          {times(3, i => (
            <line key={i} x1={hareX - 34 - 4 * i} x2={hareX - 84 - 70 * hv} y1={y - 30 + 9 * i} y2={y - 30 + 9 * i} />
          ))}
        </g>
      )}
      <HareHead x={hareX} y={60 - bob} s={1.15} />
      {hareZ && (
        <text
          x={hareX + 22}
          y={30 - 16 * frac(0.6 * t)}
          fontFamily={fonts.text}
          fontWeight={900}
          fontSize={26}
          fill={DREAM}
          opacity={1 - frac(0.6 * t)}
        >
          z
        </text>
      )}
      <TortHead x={tortX} y={106 + bounce} s={1.2} />
      {won > 0 && (
        <g opacity={clamp(3 * won)} fontSize={24} textAnchor="middle" fill={SUN} stroke={INK} strokeWidth={1.5}>
          {times(6, i => {
            const angle = (i * Math.PI) / 3 + 1.5 * t
            // The ring breathes between 36 and 56 units. The vertical part is flattened to 0.7
            // below, which makes the orbit an ellipse.
            const r = 46 + 10 * Math.sin(4 * t + i)
            return (
              <text key={i} x={tortX + Math.cos(angle) * r} y={112 + 0.7 * Math.sin(angle) * r}>
                ★
              </text>
            )
          })}
        </g>
      )}
    </g>
  )
}

/** The cells of a finish flag, three rows of four. */
export function Chequers({ x, y, w, h }: { x: number; y: number; w: number; h: number }) {
  return times(12, i => {
    // Cell 5 is row 1, column 1; the sum is even, so it is paper. Adding the row shifts the
    // pattern by one on each line, which makes the colours alternate downwards too.
    const [row, column] = [Math.floor(i / 4), i % 4]
    const color = (row + column) % 2 ? INK : PAPER
    return <rect key={i} x={x + column * w} y={y + row * h} width={w} height={h} fill={color} />
  })
}
