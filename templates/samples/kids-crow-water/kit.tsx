// What the nine shots share: timing, camera and pictures, the stage, and the words and signs above it.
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
 * Declared without a value, so loading this module does not touch them. txt and art read them when
 * called, which lets the test import the kit with neither defined.
 */
declare const meta: SceneMeta
declare const MEDIA: Record<string, string>

export const W = 1920
export const H = 1080

export const INK = "#3b2a1e"
export const PAPER = "#fffaf0"
export const WATER = "#5bb8f0"
export const DEEP = "#2f8fd8"
export const SUN = "#ffcf4a"
export const CORAL = "#f2665c"
export const SAND = "#f3cf7a"
export const SHADOW = "#6b4218"
export const GLASS_EDGE = "#6f9db3"

/**
 * The easing curves clamp their progress first, so they hold still before 0 and after 1. This one
 * is flat at both ends: 0.25 gives 0.0625 × 2.5, about 0.156.
 */
export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Quick at first, then settling: halfway through it has already reached 1 - 0.5³ = 0.875. levelAt
 * raises the water with it.
 */
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
export const in2 = (v: number) => clamp(v) ** 2
/** Overshoots on its way from 0 to 1. */
export const back = (v: number, k = 1.9) => 1 + (k + 1) * (clamp(v) - 1) ** 3 + k * (clamp(v) - 1) ** 2
/**
 * p is not clamped, so a value outside 0 to 1 runs past a or b.
 */
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** Rises from second `a` and falls from second `b`, each over `f` seconds. */
export const win = (t: number, a: number, b: number, f = 0.25) => sm((t - a) / f) * (1 - sm((t - b) / f))
/** A wobble that starts at 1 and dies away; `d` is the seconds since it began. */
export const spring = (d: number, k = 6, w = 18) => (d < 0 ? 0 : Math.exp(-k * d) * Math.cos(w * d))
export const times = <T,>(count: number, make: (i: number) => T) => Array.from({ length: count }, (_, i) => make(i))

/** Every beat hangs on the narration, with a second to fall back on when the words have been changed. */
export function cues(props: SceneInput) {
  const { t, seconds: dur, cue, sentence } = useScene(props)
  return {
    t,
    dur,
    // An empty phrase goes straight to the fallback without a lookup. The ?? keeps a cue at second
    // 0, which || would throw away.
    at: (phrase: string, fallback = 0, occurrence = 0) => (phrase ? (cue(phrase, occurrence) ?? fallback) : fallback),
    start: (i: number, fallback = 0) => sentence(i)?.start ?? fallback,
    // Without a sentence i, the end is taken to be the end of the whole scene unless the caller
    // gives another second.
    end: (i: number, fallback = dur) => sentence(i)?.end ?? fallback,
  }
}

export type Kit = ReturnType<typeof cues> & { fonts: Fonts }

/**
 * A string parameter wins even when it is empty, so a blanked label stays blank. A value of
 * another type is passed over for the declared default. With neither, the result is "", for which
 * PopText and Bubble draw nothing.
 */
export function txt(props: SceneInput, key: string): string {
  const value = props.params[key]
  if (typeof value === "string") return value
  const declared = meta.params?.[key]
  return String((typeof declared === "object" ? declared.default : undefined) ?? "")
}

/** A scene's own asset of the same name replaces a painted picture. */
export function art(props: SceneInput, name: string): SceneAsset | undefined {
  // Gives undefined when neither source has the name; Crow then draws nothing.
  return assets(props)[name] ?? (MEDIA[name] ? { src: MEDIA[name], kind: "image" } : undefined)
}

/** Width over height of each sticker. */
export const ART: Record<string, number> = {
  "crow-stand": 0.8222,
  "crow-think": 0.8208,
  "crow-fly": 1.0588,
  "crow-reach": 1.5031,
  "crow-push": 1.3458,
  "crow-carry": 1.2101,
  "crow-drink": 1.6667,
}

export const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: "100%", height: "100%" }

export function Shot({ children }: { children: ReactNode }) {
  return <div style={{ ...FULL, background: SAND }}>{children}</div>
}

/** A picture of 1920 × 1080, scaled into a frame of any size. */
export function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio lets the whole picture fit, and the rest is split evenly on both sides. A
  // frame of 1080 × 1920 gives 0.5625, a picture 607.5 high and 656.25 free above it. The shift is
  // in frame pixels because it stands before the scale and the origin is the top left corner.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return { position: "absolute", left: 0, top: 0, width: W, height: H, transform: place, transformOrigin: "0 0" }
}

/** Looks at a point, as nearly as it can without showing an edge of the picture. */
export function aim(s: number, qx: number, qy: number) {
  // Half the width and height of what is visible at zoom s; the centre must stay that far from
  // each edge. At s = 2 that is 480 and 270, so a look at (1900, 0) stops at (1440, 270), returned
  // as the offset (480, -270) from the middle. It needs s of at least 1, since below that the
  // limits cross.
  const [hw, hh] = [W / 2 / s, H / 2 / s]
  return { s, x: clamp(qx, hw, W - hw) - W / 2, y: clamp(qy, hh, H - hh) - H / 2 }
}

/** Cuts to another view between two seconds, and comes slowly nearer while it lasts. */
export function cutTo(t: number, from: number, to: number, [s, x, y]: number[], wide: ReturnType<typeof aim>) {
  // The zoom grows by 2% of s each second: 1.5 becomes 1.59 after three seconds. Second `to`
  // already belongs to the wide view, so back-to-back cuts do not overlap.
  return t >= from && t < to ? aim(s * (1 + 0.02 * (t - from)), x, y) : wide
}

/**
 * Gives an offset in pixels that shrinks evenly to zero over `len` seconds. The two unequal
 * frequencies keep the path from being a straight line. It starts with a jolt, because the cosine
 * is 1 at d = 0: [0, 11.2] at the default power.
 */
export function shakeAt(t: number, at: number, power = 16, len = 0.4): [number, number] {
  const d = t - at
  if (d < 0 || d > len) return [0, 0]
  const k = (1 - d / len) * power
  return [k * Math.sin(95 * d), 0.7 * k * Math.cos(73 * d)]
}

export type CameraProps = { s?: number; x?: number; y?: number; shake?: [number, number]; children: ReactNode }

/**
 * Takes the s, x and y that aim returns: the inner layer moves that point to the middle and then
 * enlarges around it. The shake sits on the outer layer, outside the zoom, so it covers the same
 * distance at any s.
 */
export function Camera({ s = 1, x = 0, y = 0, shake = [0, 0], children }: CameraProps) {
  return (
    <div style={{ ...FULL, overflow: "hidden", transform: `translate(${shake[0]}px, ${shake[1]}px)` }}>
      <div style={{ ...FULL, transform: `scale(${s}) translate(${-x}px, ${-y}px)` }}>{children}</div>
    </div>
  )
}

export function Plate({ props, name }: { props: SceneInput; name: string }) {
  return (
    <div style={{ ...FULL, background: SAND }}>
      <Media asset={art(props, name)} frame={props.frame} fit="cover" />
    </div>
  )
}

/** (x, y) lies between the feet, and `h` is the height. */
export type CrowProps = {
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
  shadow?: boolean
}

export function Crow({ props, name, x, y, h, ...pose }: CrowProps) {
  const { flip = false, rot = 0, sx = 1, sy = 1, opacity = 1, shadow = true } = pose
  const asset = art(props, name)
  if (!asset || opacity <= 0 || h <= 0) return null
  // The width follows from the height, so crow-fly at h = 200 is about 212 wide. A name that ART
  // lacks gets a square box.
  const w = h * (ART[name] ?? 1)
  const shade = { left: x - 0.32 * w, top: y - 10, width: 0.64 * w, height: 22, opacity: 0.22 * opacity }
  const box = { left: x - w / 2, top: y - h, width: w, height: h, opacity }
  // The scale acts before the rotation, so a flipped crow still leans clockwise for a positive
  // rot. Both work from the bottom middle of the box, which keeps the feet at (x, y) while the
  // bird is squashed or tilted. The shadow is a separate element and stays flat.
  const transform = `rotate(${rot}deg) scale(${flip ? -sx : sx}, ${sy})`
  return (
    <>
      {shadow && <div style={{ position: "absolute", ...shade, borderRadius: "50%", background: SHADOW }} />}
      <div style={{ position: "absolute", ...box, transformOrigin: "50% 100%", transform }}>
        <Media asset={asset} frame={props.frame} fit="contain" />
      </div>
    </>
  )
}

export const GROUND = 880
/** The bottle: its middle, half the width and the height of its body, half the width of its neck. */
export const BX = 1130
export const BW = 106
export const BH = 200
export const NW = 40
/** How high above the ground the neck begins and ends. */
export const SHOULDER = 258
export const BTOP = 330
/**
 * y grows downwards, so heights above the ground are subtracted: 880 - 330 = 550.
 */
export const MOUTH_Y = GROUND - BTOP
export const ROCK = { x: 900, top: 652 }
export const PILE = { x: 690, y: GROUND }
/** The water stands at level 2 of 10, and each stone lifts it by one. */
export const LEVEL0 = 2
/**
 * Starting at 2, eight stones reach 10, the top of both levelY and Gauge. dropTimes builds eight
 * landings and piledStones eight stones beyond the three that stay, so this number cannot change
 * alone.
 */
export const STONES = 8

/**
 * Level 0 lies at 866 and level 10 at 562, 12 below the mouth, so one level is 30.4 pixels. Levels
 * outside 0 to 10 are held at the ends.
 */
export const levelY = (level: number) => GROUND - 14 - (BTOP - 26) * clamp(level / 10)

/**
 * Traces the outline from the bottom left up over the shoulder to the mouth and back down the
 * right side. With an inset, the walls and the neck move inwards by that much; Svg uses an inset
 * of 10 to clip what is inside the glass.
 */
export function bottlePath(inset = 0): string {
  const [bw, nw, base] = [BW - inset, NW - inset, GROUND - 0.6 * inset]
  // Any inset lowers the top by the same 4 pixels, whatever its size.
  const [top, body, neck] = [inset ? MOUTH_Y + 4 : MOUTH_Y, GROUND - BH, GROUND - SHOULDER]
  return `M${BX - bw + 18} ${base} Q${BX - bw} ${base} ${BX - bw} ${base - 22} V${body}
    C${BX - bw} ${body - 52} ${BX - nw} ${neck + 30} ${BX - nw} ${neck} V${top} H${BX + nw} V${neck}
    C${BX + nw} ${neck + 30} ${BX + bw} ${body - 52} ${BX + bw} ${body} V${base - 22}
    Q${BX + bw} ${base} ${BX + bw - 18} ${base} Z`
}

/**
 * Holds the gradients, the paper filter and the clip that Bottle, Pebble, Pile, Rock, the sun and
 * the signs refer to by id. Those parts must be drawn inside it, and renaming an id here breaks
 * them.
 */
export function Svg({ children }: { children: ReactNode }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} preserveAspectRatio="none" style={FULL}>
      <defs>
        <filter id="paper" x="-25%" y="-25%" width="150%" height="160%">
          <feDropShadow dx={0} dy={5} stdDeviation={4} floodColor={INK} floodOpacity={0.25} />
        </filter>
        <linearGradient id="glass">
          <stop offset={0} stopColor="#bfe6f2" stopOpacity={0.6} />
          <stop offset={0.3} stopColor="#ffffff" stopOpacity={0.1} />
          <stop offset={0.7} stopColor="#ffffff" stopOpacity={0.06} />
          <stop offset={1} stopColor="#9fd0e2" stopOpacity={0.6} />
        </linearGradient>
        <linearGradient id="water" x2={0} y2={1}>
          <stop offset={0} stopColor="#7fd0fa" stopOpacity={0.9} />
          <stop offset={1} stopColor={DEEP} stopOpacity={0.92} />
        </linearGradient>
        <radialGradient id="stone" cx={0.35} cy={0.3} r={0.8}>
          <stop offset={0} stopColor="#dcd8d2" />
          <stop offset={0.55} stopColor="#a09c9a" />
          <stop offset={1} stopColor="#6e6b70" />
        </radialGradient>
        <radialGradient id="sunglow">
          <stop offset={0} stopColor="#fffbe6" stopOpacity={0.25} />
          <stop offset={0.5} stopColor="#ffe95c" stopOpacity={0.5} />
          <stop offset={1} stopColor={SUN} stopOpacity={0} />
        </radialGradient>
        <linearGradient id="rockg" x2={1} y2={1}>
          <stop offset={0} stopColor="#dcbf98" />
          <stop offset={0.5} stopColor="#b99670" />
          <stop offset={1} stopColor="#8d6a4c" />
        </linearGradient>
        <clipPath id="inner">
          <path d={bottlePath(10)} />
        </clipPath>
      </defs>
      {children}
    </svg>
  )
}

export type LineProps = { d: string; color: string; width: number; opacity?: number; dash?: string }

export function Line({ d, color, width, opacity, dash }: LineProps) {
  const round = { strokeLinecap: "round", strokeLinejoin: "round" } as const
  return (
    <path d={d} fill="none" stroke={color} strokeWidth={width} strokeDasharray={dash} opacity={opacity} {...round} />
  )
}

/**
 * Leaves the path open so that callers can go on with it: starPath closes it, and Contents runs it
 * down and around to make the body of water.
 */
export const polyline = (points: number[][]) =>
  `M${points.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join("L")}`

/**
 * Read from right to left: scale, then turn, then move. Scale and turn work around (0, 0), so a
 * shape passed through here should be drawn around its own origin.
 */
export const placed = (x: number, y: number, scale = 1, rot = 0) =>
  `translate(${x} ${y}) rotate(${rot}) scale(${scale})`

export function starPath(points: number, tip: number, waist: number): string {
  const corners = times(2 * points, i => {
    // Even corners are tips and odd ones lie at the waist; the first points straight up. Five
    // points make ten corners, 36 degrees apart.
    const [angle, r] = [(Math.PI * i) / points, i % 2 ? waist : tip]
    return [r * Math.sin(angle), -r * Math.cos(angle)]
  })
  return `${polyline(corners)}Z`
}

/** A drop of water, `h` high around (x, y), its pointed end up. */
export function Drop({ x, y, h, color, opacity }: { x: number; y: number; h: number; color: string; opacity: number }) {
  const d = "M0 -15 C4 -8 10 -1 10 5 A10 10 0 0 1 -10 5 C-10 -1 -4 -8 0 -15 Z"
  // The path runs from -15 to 15, so it is 30 high and h / 30 brings it to the wanted height.
  return <path d={d} transform={placed(x, y, h / 30)} fill={color} opacity={opacity} />
}

export type Stone = { x: number; y: number; r: number; rot?: number; opacity?: number }

/**
 * Fills rows of three from the floor up, giving 3, 3 and 2 stones, with each second row shifted by
 * 20 to sit over the gaps. The index is also the landing order, since Contents shows the first
 * `landed` slots. Each stone uses four draws in the order x, y, r, rot; another draw or another
 * order moves the stones that follow.
 */
export function restingPlaces(): Required<Omit<Stone, "opacity">>[] {
  const draw = seeded("crow-slots")
  return times(STONES, i => {
    const [row, column] = [Math.floor(i / 3), i % 3]
    return {
      x: BX + 64 * (column - 1) + 18 * (draw() - 0.5) + 20 * (row % 2),
      y: GROUND - 44 - 50 * row - 6 * draw(),
      r: 30 + 6 * draw(),
      rot: 360 * draw(),
    }
  })
}

export function piledStones(): Stone[] {
  const draw = seeded("crow-pile")
  // The rows go from the ground to the top, 6 + 4 + 1 = 11 stones, each row centred on the pile.
  // Pile relies on this order to take stones away from the top.
  return [6, 4, 1].flatMap((count, row) =>
    times(count, k => ({
      x: PILE.x + 46 * (k - (count - 1) / 2) + 10 * (draw() - 0.5),
      y: GROUND - 16 - 30 * row,
      r: 22 + 5 * draw(),
      rot: 360 * draw(),
    })),
  )
}

/** Where the stones come to rest in the bottle. */
export const SLOTS = restingPlaces()
/**
 * Computed once when the module loads, so each frame shows the same stones.
 */
export const PILE_STONES = piledStones()

export function Pebble({ x, y, r, rot = 0, opacity = 1 }: Stone) {
  if (opacity <= 0) return null
  return (
    <g transform={placed(x, y, 1, rot)} opacity={opacity}>
      <ellipse rx={r} ry={0.78 * r} fill="url(#stone)" stroke="#5c5960" strokeWidth={2.5} />
      <ellipse cx={-0.3 * r} cy={-0.3 * r} rx={0.28 * r} ry={0.14 * r} fill="#fff" opacity={0.35} />
    </g>
  )
}

export type BottleProps = {
  t: number
  level: number
  landed?: number
  /**
   * `slot` is an index into SLOTS and must be from 0 to 7. `p` runs from 0 at the mouth to 1 at
   * rest.
   */
  falling?: { slot: number; p: number }[]
  ripple?: number
  glint?: number
  tilt?: number
  sparkle?: number
}

/**
 * Painted from back to front: shadow, contents, glass, rim and highlights, so the water shows
 * through the glass. Tilting turns everything around the middle of the base. The rim's width of 98
 * is twice the neck's 40 plus 9, written out, so it has to follow a change of NW.
 */
export function Bottle({ glint = 0, tilt = 0, sparkle = 0, ...contents }: BottleProps) {
  const { t } = contents
  const edge = { stroke: GLASS_EDGE, strokeLinejoin: "round" } as const
  return (
    <g transform={`rotate(${tilt} ${BX} ${GROUND})`}>
      <ellipse cx={BX + 30} cy={GROUND + 4} rx={BW * 1.35} ry={20} fill={SHADOW} opacity={0.22} />
      <Contents {...contents} />
      <path d={bottlePath()} fill="url(#glass)" strokeWidth={6} {...edge} />
      <rect x={BX - NW - 9} y={MOUTH_Y - 12} width={98} height={20} rx={10} fill="#dff4fa" strokeWidth={5} {...edge} />
      <Line d={`M${BX - BW + 26} ${GROUND - 40} V${GROUND - BH + 6}`} color="#fff" width={12} opacity={0.55} />
      <Line d={`M${BX - NW + 14} ${GROUND - SHOULDER + 10} V${MOUTH_Y + 22}`} color="#fff" width={7} opacity={0.5} />
      {glint > 0 && (
        <path
          d={starPath(4, 46, 9)}
          transform={placed(BX - BW + 30, GROUND - BH - 10, back(glint), 60 * t)}
          fill="#fff"
          opacity={win(glint, 0, 0.8, 0.2)}
        />
      )}
      {sparkle > 0 &&
        times(6, i => {
          // The stars circle the mouth, 60 degrees apart, on a path flattened to 0.45 of its width
          // so that it seems to lie level.
          const [a, d] = [(2 * Math.PI * i) / 6 + t, 70 + 12 * Math.sin(4 * t + i)]
          const [x, y] = [BX + d * Math.cos(a), MOUTH_Y - 20 + 0.45 * d * Math.sin(a)]
          const transform = placed(x, y, 0.5 + 0.3 * Math.sin(6 * t + i))
          return <path key={i} d={starPath(4, 22, 5)} transform={transform} fill="#ffe45c" opacity={sparkle} />
        })}
    </g>
  )
}

export function Contents({ t, level, landed = 0, falling = [], ripple = 0 }: BottleProps) {
  const wy = levelY(level)
  const surface = polyline(
    times(25, i => {
      // 25 points span the full body from 1024 to 1236. In the narrow neck the line is still this
      // wide, and the clip cuts off what lies beyond the glass. The swell is 3 pixels at rest; a
      // ripple of 1 makes it 12 and adds a second wave of 4.
      const x = BX - BW + (2 * BW * i) / 24
      return [x, wy + (3 + 9 * ripple) * Math.sin(0.045 * x + 3.2 * t) + 4 * ripple * Math.sin(0.11 * x - 5 * t)]
    }),
  )
  // Drawn twice, solid behind the water and at half strength in front, so that stones under water
  // look tinted but remain visible.
  const stones = (opacity: number) => SLOTS.slice(0, landed).map((s, i) => <Pebble key={i} {...s} opacity={opacity} />)
  return (
    <g clipPath="url(#inner)">
      <rect x={BX - BW} y={MOUTH_Y} width={2 * BW} height={BTOP} fill="#f2fbff" opacity={0.55} />
      {stones(1)}
      <path d={`${surface} V${GROUND + 4} H${BX - BW} Z`} fill="url(#water)" />
      <Line d={surface} color="#e6f9ff" width={5} opacity={0.85} />
      {stones(0.5)}
      {falling.map(({ slot, p }) => {
        // Sideways motion is even while the fall speeds up: at p = 0.5 the stone is halfway across
        // but a quarter of the way down. At p = 1 its place, size and turn equal those of the
        // slot, so it can change from falling to landed without a jump. The clip hides it until it
        // passes the mouth.
        const { x, y, r, rot } = SLOTS[slot]
        return <Pebble key={slot} x={mix(BX, x, p)} y={mix(MOUTH_Y - 20, y, in2(p))} r={r} rot={rot * p} />
      })}
      {times(7, i => {
        // Seeding by index on every render gives a bubble the same speed, start, place and size in
        // each frame, so t alone moves it.
        const draw = seeded(`bub${i}`)
        const cycle = 2.2 + 1.5 * draw()
        // The drawn offset puts the bubbles out of step. A cycle lasts 2.2 to 3.7 seconds and then
        // starts again at the bottom.
        const ph = ((t + draw() * cycle) % cycle) / cycle
        const y = mix(GROUND - 30, wy + 8, ph)
        // Bubbles start at 850 and normally end 8 below the surface, so this matters just when the
        // water is lower than that start, under about level 0.5.
        if (y <= wy) return null
        const x = BX - BW + 30 + draw() * (2 * BW - 60) + 6 * Math.sin(3 * t + i)
        return <circle key={i} cx={x} cy={y} r={3 + 4 * draw()} fill="#fff" opacity={0.45 * (1 - ph)} />
      })}
    </g>
  )
}

/** `left` stones are still to be carried; three more always stay. */
export function Pile({ left, glow = 0 }: { left: number; glow?: number }) {
  // `left` = 8 shows all 11 stones. Each one less removes the last in the list, so the top goes
  // first, and 0 leaves three at the left end of the bottom row.
  return (
    <g>
      <ellipse cx={PILE.x + 10} cy={GROUND + 2} rx={170} ry={18} fill={SHADOW} opacity={0.2} />
      {glow > 0 && <ellipse cx={PILE.x} cy={GROUND - 8} rx={200} ry={90} fill="url(#sunglow)" opacity={glow} />}
      {PILE_STONES.slice(0, 3 + left).map((stone, i) => (
        <Pebble key={i} {...stone} />
      ))}
    </g>
  )
}

export function Rock() {
  // The rock is 880 - 652 = 228 high, measured down from its top. The outline and the grass follow
  // this value, but the shading and cracks are fixed numbers, so a change of ROCK.top means
  // redrawing them.
  const foot = GROUND - ROCK.top
  const outline = `M-165 ${foot} C-182 180 -172 130 -158 96 C-160 34 -136 5 -60 2 Q5 -6 70 2
    C112 10 130 52 138 96 C162 132 170 190 160 ${foot} Z`
  return (
    <g transform={placed(ROCK.x, ROCK.top)}>
      <ellipse cx={20} cy={foot + 4} rx={175} ry={20} fill={SHADOW} opacity={0.24} />
      <path d={outline} fill="url(#rockg)" stroke="#7d5a3e" strokeWidth={4} strokeLinejoin="round" />
      <path d="M-150 76 Q-144 12 -58 8 Q5 0 68 8 Q98 16 112 40 L58 60 L-20 52 L-92 82 Z" fill="#f0dcb8" opacity={0.4} />
      <path d="M-167 168 L-104 186 L-30 172 L52 150 L138 104 Q168 150 158 226 H-163 Z" fill="#6b4a32" opacity={0.16} />
      <Line d="M-128 52 Q-108 20 -56 17 Q0 11 56 16" color="#f6e6c8" width={8} opacity={0.7} />
      <Line d="M-156 98 l34 10 l26 -6 l22 18" color="#6b4a32" width={4} opacity={0.55} />
      <Line d="M62 58 l-16 30 l14 22 l-10 28 m10 -28 l26 6" color="#6b4a32" width={4} opacity={0.55} />
      <Line d="M-18 224 l8 -30 l-14 -20 l10 -18" color="#6b4a32" width={4} opacity={0.55} />
      <Line
        d={`M-166 ${foot} q-4 -26 -20 -38 m24 38 q2 -34 -4 -52 m10 52 q4 -24 18 -36`}
        color="#6f9a3c"
        width={6}
        opacity={0.6}
      />
    </g>
  )
}

/** `edge` is the width of a paper-coloured outline. */
export type LetteringProps = {
  text: string
  size: number
  color: string
  fonts: Fonts
  x?: number
  y?: number
  edge?: number
  weight?: number
}

export function Lettering({ text, size, color, fonts, x = 0, y = 0, edge, weight = 900 }: LetteringProps) {
  // The stroke is painted before the fill, which then covers its inner half. The visible rim is
  // therefore half of `edge`: 17.6 shows as 8.8 pixels.
  const outline = edge
    ? ({ stroke: PAPER, strokeWidth: edge, strokeLinejoin: "round", paintOrder: "stroke" } as const)
    : {}
  const font = { fontFamily: fonts.text, fontWeight: weight, fontSize: size }
  // y is the baseline of the text and not its middle, which is why Bubble and Tiles pass 0.3 of
  // their size to centre a character.
  return (
    <text x={x} y={y} textAnchor="middle" fill={color} {...font} {...outline}>
      {text}
    </text>
  )
}

export type GaugeProps = { level: number; p: number; flash?: number; fonts: Fonts; label: string; full?: number }

export function Gauge({ level, p, flash = 0, fonts, label, full = 0 }: GaugeProps) {
  if (p <= 0) return null
  const tube = { x: 44, y: 84, width: 44, height: 270, rx: 18 }
  // Mark 10 is the top of the tube at 84 and mark 0 the bottom at 354; level 2 gives 84 + 270 ×
  // 0.8 = 300. The water is a rectangle as tall as the tube that starts there, and the clip cuts
  // off its overhang.
  const yOf = (mark: number) => tube.y + tube.height * (1 - clamp(mark / 10))
  const fy = yOf(level)
  return (
    <g transform={`${placed(1735, 110, back(p))} translate(-75 0)`} opacity={clamp(3 * p)} filter="url(#paper)">
      <rect width={150} height={380} rx={24} fill={PAPER} transform="rotate(2 75 190)" />
      <Lettering text={label} x={75} y={52} size={40} color={DEEP} fonts={fonts} />
      <rect {...tube} fill="#eaf6fd" stroke="#a9d5ef" strokeWidth={4} />
      <clipPath id="gclip">
        <rect {...tube} />
      </clipPath>
      <rect x={tube.x} y={fy} width={tube.width} height={tube.height} fill={WATER} clipPath="url(#gclip)" />
      {times(11, i => {
        // Marks 0, 5 and 10 are longer and thicker than the rest.
        const [right, width] = i % 5 ? [110, 3.5] : [122, 5]
        // The slack of 0.01 lights a mark when the level is a hair short of it, at 2.99 for mark
        // 3.
        return <Line key={i} d={`M94 ${yOf(i)} H${right}`} color={level >= i - 0.01 ? DEEP : "#b8b0a4"} width={width} />
      })}
      <Drop x={66} y={fy - 17} h={26} color={DEEP} opacity={0.9} />
      {flash > 0 && <rect x={30} y={fy - 16} width={92} height={32} rx={16} fill="#fff3a8" opacity={0.8 * flash} />}
      {full > 0 && (
        <path
          d={starPath(5, 27.3, 13)}
          transform={placed(66, 70 - 10 * full, back(full))}
          fill={SUN}
          stroke="#d99a1c"
          strokeWidth={3}
          strokeLinejoin="round"
        />
      )}
    </g>
  )
}

/** `bump` is the seconds since the count last changed. */
export function Counter({ n, bump, p, fonts }: { n: number; bump: number; p: number; fonts: Fonts }) {
  if (p <= 0) return null
  // The pop-in and the bump multiply, so a new count swells the sign by up to 18% and then wobbles
  // out. A negative bump adds nothing, because spring gives 0 before its start.
  const scale = back(p) * (1 + 0.18 * spring(bump, 7, 16))
  return (
    <g transform={placed(200, 150, scale)} opacity={clamp(3 * p)} filter="url(#paper)">
      <rect x={-110} y={-62} width={240} height={124} rx={62} fill={PAPER} />
      <Pebble x={-46} y={0} r={36} rot={20} />
      <Lettering text={`×${n}`} x={52} y={26} size={78} color={INK} fonts={fonts} />
    </g>
  )
}

export type WordProps = { x: number; y: number; text: string; p: number; size?: number; fonts: Fonts; color?: string }

/** `p` runs through the word's whole life: it pops in, holds and fades. */
export function PopText({ x, y, text, p, size = 110, fonts, color = CORAL, rot = -6 }: WordProps & { rot?: number }) {
  // The word grows in the first third of p, stays until 0.7 and has faded out at 1, so p must keep
  // running for it to leave. Bubble differs: it stays as long as p is 1.
  if (p <= 0 || p >= 1 || !text) return null
  return (
    <g transform={placed(x, y, back(clamp(3 * p)), rot)} opacity={1 - sm((p - 0.7) / 0.3)}>
      <Lettering text={text} size={size} color={color} fonts={fonts} edge={0.16 * size} />
    </g>
  )
}

export type BubbleProps = WordProps & { tail?: "left" | "right" }

export function Bubble({ x, y, text, p, size = 110, fonts, color = CORAL, tail = "left" }: BubbleProps) {
  if (p <= 0 || !text) return null
  // Spreading the text counts whole code points, so a character stored as two UTF-16 units counts
  // once. At size 110, three characters give 2.46 × 110, about 271; a single one would give 1.22 ×
  // size, so the minimum of 1.25 applies.
  const w = Math.max(1.25 * size, 0.62 * size * [...text].length + 0.6 * size)
  const h = 1.05 * size
  const side = tail === "left" ? -1 : 1
  return (
    <g transform={placed(x, y, back(p))} opacity={clamp(4 * p)} filter="url(#paper)">
      <circle cx={side * 0.42 * w} cy={0.62 * h} r={0.13 * size} fill={PAPER} />
      <circle cx={side * 0.58 * w} cy={0.9 * h} r={0.08 * size} fill={PAPER} />
      <rect x={-w / 2} y={-h / 2} width={w} height={h} rx={h / 2} fill={PAPER} />
      <Lettering text={text} y={0.3 * size} size={0.78 * size} color={color} fonts={fonts} />
    </g>
  )
}

export const TILE_COLORS = ["#f2665c", "#2f8fd8", "#ffb23c", "#7cb342", "#9c6ade", "#f28c38", "#3fb6a8"]
/**
 * Seven entries, matching the i % 7 in Tiles.
 */
export const TILE_TURNS = [-6, 4, -3, 6, -4, 3, -5]

export type TilesProps = {
  text: string
  x: number
  y: number
  size: number
  t: number
  at: number
  fonts: Fonts
  colors?: string[]
}

/** One paper tile for each character; they fall one after another from second `at`. */
export function Tiles({ text, x, y, size, t, at, fonts, colors = TILE_COLORS }: TilesProps) {
  const characters = [...text]
  const gap = 1.12 * size
  // Centres the row on x: three tiles of size 100 are 112 apart and start at x - 112.
  const first = x - ((characters.length - 1) * gap) / 2
  return characters.map((character, i) => {
    // Each tile starts 0.11 seconds after the one before and takes 0.45 seconds, so five are in
    // place 0.89 seconds after `at`.
    const p = clamp((t - at - 0.11 * i) / 0.45)
    if (p <= 0) return null
    const rot = TILE_TURNS[i % 7] + 1.2 * Math.sin(1.6 * t + i)
    const transform = placed(first + i * gap, y - 90 * (1 - out3(p)), back(p), rot)
    return (
      <g key={i} transform={transform} opacity={clamp(3 * p)} filter="url(#paper)">
        <rect
          x={-size / 2}
          y={-size / 2}
          width={size}
          height={size}
          rx={0.16 * size}
          fill={colors[i % colors.length]}
        />
        <Lettering text={character} y={0.3 * size} size={0.74 * size} color={PAPER} fonts={fonts} />
      </g>
    )
  })
}

export function Bulb({ x, y, p, t }: { x: number; y: number; p: number; t: number }) {
  if (p <= 0) return null
  // The bulb grows during the first half of p and lights up between 0.3 and 0.6, so the light
  // begins before it has its full size.
  const lit = sm((p - 0.3) / 0.3)
  return (
    <g transform={placed(x, y, back(clamp(2 * p)))}>
      {times(8, i => {
        const angle = (2 * Math.PI * i) / 8 - Math.PI / 2
        const ray = [70, 96 + 8 * Math.sin(8 * t + i)].map(r => [r * Math.cos(angle), r * Math.sin(angle)])
        return <Line key={i} d={polyline(ray)} color={SUN} width={9} opacity={lit} />
      })}
      <circle cy={-6} r={54} fill={lit > 0 ? "#fff3a8" : "#f3f0e6"} stroke={INK} strokeWidth={6} />
      <rect x={-24} y={44} width={48} height={30} rx={8} fill="#b9b6b0" stroke={INK} strokeWidth={5} />
      <Line d="M-16 6 Q0 -26 16 6" color="#f28c38" width={6} opacity={0.6 + 0.4 * lit} />
    </g>
  )
}

/** The light around a sun of radius `r`; its disc belongs to the plate. */
export function SunGlow({ x, y, r, t, heat = 1 }: { x: number; y: number; r: number; t: number; heat?: number }) {
  // The glow breathes around a size set by the heat: r = 100 at heat 1 swings between 282 and 342.
  // At heat 0 a smaller, paler glow remains and the rays are invisible.
  const reach = r * (2.6 + 0.25 * Math.sin(2.4 * t)) * (0.8 + 0.4 * heat)
  return (
    <g>
      <circle cx={x} cy={y} r={reach} fill="url(#sunglow)" opacity={0.55 + 0.35 * heat} />
      <g transform={placed(x, y, 1, 8 * t)} opacity={0.35 * heat} fill="#fffbd6">
        {times(12, i => {
          const tip = 2.3 * r + 20 * Math.sin(3 * t + i)
          return <path key={i} d={`M${1.25 * r} -10 L${tip} 0 L${1.25 * r} 10 Z`} transform={`rotate(${30 * i})`} />
        })}
      </g>
    </g>
  )
}

export type HeatWavesProps = {
  t: number
  n?: number
  x0?: number
  x1?: number
  y0?: number
  rise?: number
  opacity?: number
}

/** Drawn as lines and not as a filter, so that it looks the same on every machine. */
export function HeatWaves({ t, n = 9, x0 = 160, x1 = 1760, y0 = 900, rise = 320, opacity = 1 }: HeatWavesProps) {
  if (opacity <= 0) return null
  // One generator serves all the lines, four draws each, and restarts on every render. The lines
  // therefore keep their place and pace from frame to frame.
  const draw = seeded("heat")
  return (
    <g opacity={opacity}>
      {times(n, i => {
        const x = x0 + ((x1 - x0) * (i + 0.5)) / n + 80 * (draw() - 0.5)
        const cycle = 2.6 + 1.2 * draw()
        // The opacity below follows a sine of this phase, which is 0 at both ends, so the jump
        // back to the bottom is not seen.
        const ph = (t / cycle + draw()) % 1
        const amplitude = 10 + 8 * draw()
        // Fourteen points, 14 apart, make a thread 182 high. Halfway through, with the defaults,
        // it reaches from 740 up to 558.
        const thread = times(14, k => y0 - ph * rise - 14 * k).map(y => [
          x + amplitude * Math.sin(0.05 * y + 4 * t + i),
          y,
        ])
        return <Line key={i} d={polyline(thread)} color="#fffbea" width={4} opacity={0.55 * Math.sin(Math.PI * ph)} />
      })}
    </g>
  )
}

/** When the eight stones land. The score's xylophone steps are placed by this same function. */
export function dropTimes({ at, end, dur }: Pick<Kit, "at" | "end" | "dur">): number[] {
  // Each missing phrase falls back to a distance from the stone before, so one that is spoken late
  // carries the unspoken ones after it along.
  const first = at("扑通", 4)
  const second = at("两颗", first + 2.5)
  const third = at("三颗", second + 0.8)
  const fourth = at("四颗", third + 0.8)
  const fifth = at("来来回回", fourth + 1.5)
  // The last stone lands 0.3 seconds before the fifth sentence ends, but at least 3 seconds after
  // the fifth stone. That spreads the final four a second or more apart.
  const last = Math.max(fifth + 3, end(4, dur - 0.8) - 0.3)
  const drops = [first, second, third, fourth, ...times(4, i => mix(fifth, last, i / 3))]
  // Phrases may be spoken out of order or too close together, so each landing is pushed to at
  // least 0.6 seconds after the one before, as already corrected. It has to run from front to
  // back: 5, 2, 5.1 becomes 5, 5.6, 6.2.
  for (let i = 1; i < drops.length; i++) drops[i] = Math.max(drops[i], drops[i - 1] + 0.6)
  return drops
}

/**
 * Takes 22% of the gap before a landing, held between 0.16 and 0.32 seconds: a gap of 0.8 gives
 * 0.176. The first stone has no gap and gets the longest fall. With landings 0.6 apart or more, a
 * fall that ends on its landing begins after the previous stone is down.
 */
export const fallSeconds = (drops: number[]) =>
  drops.map((drop, i) => (i ? clamp(0.22 * (drop - drops[i - 1]), 0.16, 0.32) : 0.32))

/**
 * Each landing adds one level over half a second, and those still to come add 0 because out3
 * clamps. A quarter of a second after the first landing the level is 2.875.
 */
export const levelAt = (t: number, drops: number[]) => drops.reduce((sum, drop) => sum + out3((t - drop) / 0.5), LEVEL0)
