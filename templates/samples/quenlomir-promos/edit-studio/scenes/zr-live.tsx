// The edit-studio film, third scene: the live player, driven from the keyboard.

export const meta = {
  title: "三 · 实时预览",
  description: "一支片子边播边换配色、拖进度、关旁白、调快慢。",
  params: {
    word: { label: "大字", type: "text", default: "实时预览" },
    sub: { label: "副标题", type: "text", default: "播到哪一帧，就画哪一帧" },
    captions: { label: "字幕", type: "list", item: [{ key: "text", label: "Text" }] },
    filmTitle: { label: "片中短片的标题", type: "text", default: "不夜之城" },
  },
}

import type { SceneInput } from "@quenlomir/scene"

// kit ../studio-kit/kit.tsx
import type { CSSProperties, ReactNode } from "react"

/**
 * One beat lasts about 0.484 seconds, so a bar is about 1.935. The cue numbers further down are
 * beats, while the film's own times are seconds; multiplying by BEAT goes from the first to the
 * second.
 */
const BEAT = 60 / 124
const BAR = 4 * BEAT
const MONO = '"SF Mono", Menlo, Monaco, Consolas, monospace'

/**
 * With the default limits this keeps a value in 0 to 1. The easings, hit, alpha and rgba lean on
 * it, so callers may hand them progress that is below 0 or past 1.
 */
const clamp = (v: number, a = 0, b = 1) => Math.min(b, Math.max(a, v))
const lerp = (a: number, b: number, t: number) => a + (b - a) * t
/** The progress of a move that starts at beat `at` and lasts `len` beats. */
const hit = (b: number, at: number, len = 1) => clamp((b - at) / len)

/**
 * Fast start, long settling: 0.5 already gives 0.969. The formula alone would stop at 0.999, so 1
 * is returned outright and finished moves land exactly on their end value.
 */
const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))
/**
 * The mirror of outExpo: it stays near 0 and rushes at the end, 0.5 giving 0.031. The case for 0
 * is needed because the formula alone would start at 0.001.
 */
const inExpo = (x: number) => (x <= 0 ? 0 : 2 ** (10 * clamp(x) - 10))
/**
 * Slow at both ends and symmetric about the middle: 0.25 gives 0.0625, 0.5 gives 0.5 and 0.75
 * gives 0.9375.
 */
function inOut(x: number): number {
  const t = clamp(x)
  return t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2
}

/** Beats since the scene's first bar line, in the exact time of the music. */
function beatOf({ params, frame, fps }: SceneInput): number {
  // f0 shifts the frame count and bar0 is a position in bars; a missing or non-numeric value
  // counts as 0. With both at 0 and 30 fps, frame 30 is beat 2.07. With bar0 at 2, eight beats
  // come off and the result is negative until that bar line, so users of it must cope with
  // negative beats.
  return (((Number(params.f0) || 0) + frame) / fps - (Number(params.bar0) || 0) * BAR) / BEAT
}

/**
 * Six digits exactly, since channelsOf reads fixed positions and alpha appends two more digits. A
 * short form such as #fff would break both.
 */
const HEX = /^#[0-9a-f]{6}$/i
const channelsOf = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
/**
 * The padding keeps two digits per channel: 7 becomes "07". The value has to lie in 0 to 255, as
 * 256 would come out as three digits and spoil the colour.
 */
const hexOf = (value: number) => Math.round(value).toString(16).padStart(2, "0")

/**
 * Blends channel by channel, t = 0 giving a and 1 giving b: black and white at 0.5 make 127.5,
 * rounded to 128, so #808080. t is not clamped here and must already be in 0 to 1.
 */
function mix(a: string, b: string, t: number): string {
  const to = channelsOf(b)
  return `#${channelsOf(a)
    .map((channel, i) => hexOf(lerp(channel, to[i], t)))
    .join("")}`
}

/**
 * Appends the opacity as a fourth pair of digits, 0.5 becoming "80". The colour must be in the
 * six-digit form, which themed and the palette rows provide.
 */
const alpha = (hex: string, a: number) => hex + hexOf(clamp(a) * 255)

/**
 * Colours from the theme are taken over if they are six-digit hex; anything else falls back to the
 * built-in one. The panels and lines are mixed from background towards text, so they stand out on
 * a dark theme and on a light one.
 */
function kit({ theme }: SceneInput) {
  const themed = (color: string | undefined, fallback: string) => (color && HEX.test(color) ? color : fallback)
  const [bg, ink] = [themed(theme?.background, "#0A0D0E"), themed(theme?.text, "#F2F3EF")]
  return {
    bg,
    ink,
    mute: themed(theme?.muted, "#8A9691"),
    lime: themed(theme?.accent, "#C9F65A"),
    panel: mix(bg, ink, 0.045),
    panel2: mix(bg, ink, 0.085),
    line: mix(bg, ink, 0.16),
  }
}

type Kit = ReturnType<typeof kit>

/** A missing text is the default; an empty one stays empty. */
const txt = ({ params }: SceneInput, key: string) => {
  const declared: Record<string, { default?: unknown }> = meta.params as Record<string, object>
  return String(params[key] ?? declared[key]?.default ?? "")
}

const STAGE: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }
const at = (left: number, top: number, more?: CSSProperties): CSSProperties => ({
  position: "absolute",
  left,
  top,
  ...more,
})
const ONE_LINE: CSSProperties = { whiteSpace: "nowrap" }

/**
 * Children are laid out on a 1920 by 1080 sheet and scaled as a whole by the width: 1280 wide
 * gives a factor of 0.667. The height plays no part in the factor. The origin must be the top left
 * corner, or the scaled sheet would shift away from the frame.
 */
function Stage({ props, C, children }: { props: SceneInput; C: Kit; children: ReactNode }) {
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: C.bg, fontFamily: props.fonts.text }}>
      <div style={{ ...STAGE, transform: `scale(${props.width / 1920})`, transformOrigin: "0 0", color: C.ink }}>
        {children}
      </div>
    </div>
  )
}

/**
 * The width follows from the viewBox ratio, 41.8 for a height of 40. The stroke round the triangle
 * reaches slightly past the right edge of the viewBox, and the visible overflow keeps it from
 * being cut.
 */
function Mark({ h, ink, lime }: { h: number; ink: string; lime: string }) {
  return (
    <svg
      viewBox="16 20 69 66"
      height={h}
      width={(h * 69) / 66}
      style={{ display: "block", flex: "none", overflow: "visible" }}
    >
      <rect x={16} y={20} width={68} height={13} rx={6.5} fill={ink} />
      <rect x={16} y={43.5} width={68} height={13} rx={6.5} fill={ink} />
      <rect x={16} y={67} width={41.4} height={13} rx={6.5} fill={ink} />
      <path
        d="M64.5 62.13L84.98 73.5L64.5 84.88Z"
        fill={lime}
        stroke={lime}
        strokeWidth={2.73}
        strokeLinejoin="round"
      />
    </svg>
  )
}
// end of kit

// kit ../studio-kit/city-film.tsx
import { noise3d, seeded } from "@quenlomir/scene"

/** How the title stands in the opening. */
type TitleLook = { by: "word" | "character"; tagline: string }

type Ctx = CanvasRenderingContext2D
type FP = {
  name: string
  chip: string
  sky0: string
  sky1: string
  hor: string
  neon: string
  neon2: string
  warm: string
  dot: string
}

/**
 * The film is drawn in these units whatever the size of the canvas; filmFrame scales them to fit.
 */
const [VW, VH] = [1600, 900]
const FILM_SECONDS = 18
/**
 * Boundaries of the three segments in seconds. The last must equal FILM_SECONDS, because LiveScene
 * divides the segment lengths by it to fill the progress bar.
 */
const SEGS = [0, 6, 12, 18]

/**
 * The columns are neon, sky0, sky1, hor, neon2, warm and dot, in the order palettes unpacks them.
 * Rows are matched to names by position, and PRESETS points at them by index, so moving a row
 * changes both.
 */
const PAL_ROWS = [
  ["#FFD58A", "#04060C", "#121B30", "#E8A85A", "#7FB8FF", "#FFF1D6", "#E9D9B8"],
  ["#C9F65A", "#020703", "#0A2412", "#8FE03A", "#3FD8B0", "#F2FFD6", "#BCE89A"],
  ["#4FA3FF", "#01040E", "#06204A", "#2C78FF", "#7CF0FF", "#E0F0FF", "#9CC8FF"],
  ["#FFB547", "#0A0401", "#341505", "#FF7A1F", "#FF4F30", "#FFEBD0", "#FFC98A"],
  ["#FF6B8A", "#0B0106", "#360A22", "#FF2F77", "#B07BFF", "#FFE0EA", "#FFA8C0"],
  ["#A98BFF", "#05030E", "#1E1046", "#7B4DFF", "#FF7BD5", "#EFE6FF", "#C9B6FF"],
  ["#3FD8B0", "#010807", "#05302A", "#1FB894", "#B8FF6A", "#DDFFF4", "#9DEBD5"],
]

/** The film's own gold night, then the player's presets. */
const palettes = (names: readonly string[]): FP[] =>
  PAL_ROWS.map(([neon, sky0, sky1, hor, neon2, warm, dot], i) => ({
    name: names[i] ?? "",
    chip: neon,
    sky0,
    sky1,
    hor,
    neon,
    neon2,
    warm,
    dot,
  }))

// Everything irregular is drawn once, from one generator and in this order

const RNG = /* @__PURE__ */ seeded(20261005)
/**
 * The comma after Item is needed in a .tsx file, where a bare <Item> would be read as a JSX tag.
 */
const times = <Item,>(count: number, make: (i: number) => Item) => Array.from({ length: count }, (_, i) => make(i))

/**
 * Four draws per star, 720 in total, come off the generator before the buildings get theirs.
 * Changing the count, or the order of the properties, alters everything drawn from RNG below.
 */
const STARS = /* @__PURE__ */ times(180, () => ({
  x: VW * RNG(),
  y: 520 * RNG(),
  r: 0.6 + 1.7 * RNG(),
  ph: 6.28 * RNG(),
}))

type Bld = { x: number; w: number; h: number; seed: number; antenna: boolean }

/**
 * Lays buildings from left to right with gaps of 4 to 22 and takes five draws for each. The power
 * of 1.4 favours low roofs: a draw of 0.5 gives 38% of the height range. In the three calls below,
 * span ends the row before n does, even with the narrowest buildings.
 */
function layer(n: number, wMin: number, wMax: number, hMin: number, hMax: number, span: number): Bld[] {
  const buildings: Bld[] = []
  for (let x = -200; x < span && buildings.length < n; ) {
    const w = wMin + RNG() * (wMax - wMin)
    const h = hMin + RNG() ** 1.4 * (hMax - hMin)
    const seed = 100 * RNG()
    buildings.push({ x, w, h, seed, antenna: RNG() < 0.25 })
    x += w + 4 + 18 * RNG()
  }
  return buildings
}

/**
 * From far to near: nearer rows have larger windows, move faster and are brighter. The index in
 * this array is the d that building receives, so the order decides both the painting sequence and
 * the trim.
 */
const LAYERS = /* @__PURE__ */ [
  { blds: layer(80, 34, 80, 110, 300, 2600), cell: 10, base: 700, speed: 6, dim: 0.38, haze: 0.55 },
  { blds: layer(50, 60, 120, 200, 430, 2600), cell: 15, base: 740, speed: 16, dim: 0.7, haze: 0.25 },
  { blds: layer(26, 120, 210, 300, 560, 2600), cell: 22, base: 800, speed: 34, dim: 1, haze: 0 },
]
/**
 * place is built first, so its four draws come before those for warm and a. Merging the two
 * objects in another order would change the picture.
 */
const BOKEH = /* @__PURE__ */ times(18, () => {
  const place = { x: VW * RNG(), y: 560 + 340 * RNG(), r: 22 + 60 * RNG(), ph: 6.28 * RNG() }
  return { ...place, warm: RNG() < 0.5, a: 0.1 + 0.16 * RNG() }
})
/**
 * The parity of the index picks one of the two entries in LANES, so the cars split evenly between
 * both directions.
 */
const CARS = /* @__PURE__ */ times(110, i => ({
  lane: i % 2,
  ph: RNG(),
  sp: 0.07 + 0.06 * RNG(),
  len: 0.03 + 0.05 * RNG(),
}))
const N3 = /* @__PURE__ */ noise3d(11)
/**
 * Spreads 1700 points evenly over a unit sphere: y falls in equal steps, q is the radius of the
 * circle at that height, and each point turns 2.399963 radians further round the axis. y stops
 * just short of 1 and -1. Noise above 0.08 marks a point as land.
 */
const GLOBE = /* @__PURE__ */ times(1700, i => {
  const y = 1 - (2 * (i + 0.5)) / 1700
  const q = Math.sqrt(1 - y * y)
  const [x, z] = [q * Math.cos(2.399963 * i), q * Math.sin(2.399963 * i)]
  return { x, y, z, land: N3(1.7 * x, 1.7 * y, 1.7 * z) > 0.08 }
})
/**
 * Holds positions in GLOBE, not the points themselves; ARCS picks its two ends from here, so that
 * arcs begin and end on land. It must not be empty, as the ends would then be undefined.
 */
const LANDS = /* @__PURE__ */ GLOBE.flatMap(({ land }, i) => (land ? [i] : []))
const ARCS = /* @__PURE__ */ times(11, () => {
  const [start, end] = [LANDS[Math.floor(RNG() * LANDS.length)], LANDS[Math.floor(RNG() * LANDS.length)]]
  return [start, end, RNG()] as const
})
/**
 * tw lies between -0.8 and 0.8. Its size sets how far a stream curls on the way in and its sign
 * picks the colour.
 */
const STREAMS = /* @__PURE__ */ times(150, () => ({
  a: 6.28 * RNG(),
  ph: RNG(),
  sp: 0.18 + 0.16 * RNG(),
  tw: 1.6 * (RNG() - 0.5),
}))
const WARP = /* @__PURE__ */ times(110, () => ({ a: 6.28 * RNG(), ph: RNG(), sp: 0.35 + 0.4 * RNG() }))

// Drawing

const frac = (x: number) => x - Math.floor(x)
/**
 * A repeatable value in 0 to 1 from three numbers. A window gets the same one on each frame
 * without storing it, and RNG is left untouched during drawing.
 */
const hash = (a: number, b: number, c: number) => frac(43758.5453 * Math.sin(12.9898 * a + 78.233 * b + 37.719 * c))
const rgb = (hex: string) => [1, 3, 5].map(i => Number.parseInt(hex.slice(i, i + 2), 16))
/**
 * The opacity is clamped, so fades that overshoot stay valid. The colour has to be #rrggbb.
 */
const rgba = (hex: string, a: number) => `rgba(${rgb(hex).join()},${clamp(a)})`

/**
 * The last stop is the same colour at opacity 0, and canvas extends it past the radius. The
 * corners of the square therefore stay invisible and no edge shows.
 */
function soft(ctx: Ctx, x: number, y: number, r: number, color: string, a: number): void {
  const light = ctx.createRadialGradient(x, y, 0, x, y, r)
  light.addColorStop(0, rgba(color, a))
  light.addColorStop(1, rgba(color, 0))
  ctx.fillStyle = light
  ctx.fillRect(x - r, y - r, 2 * r, 2 * r)
}

/**
 * horY must lie between 0 and VH, since addColorStop throws for offsets outside 0 to 1. A horizon
 * at 520 puts the middle stop at 0.578.
 */
function sky(ctx: Ctx, P: FP, horY: number): void {
  const ground = ctx.createLinearGradient(0, 0, 0, VH)
  ground.addColorStop(0, P.sky0)
  ground.addColorStop(horY / VH, P.sky1)
  ground.addColorStop(1, P.sky0)
  ctx.fillStyle = ground
  ctx.fillRect(0, 0, VW, VH)
}

type Point = readonly [x: number, y: number]

/**
 * One path is stroked three times, from a wide faint halo to a narrow core mixed halfway to white.
 * With w = 4.5 the widths are 18, 8.1 and 3.15. The first lineTo on an empty path acts as a
 * moveTo. Callers may pass empty or one-point runs, which draw nothing.
 */
function glowLine(ctx: Ctx, points: Point[], color: string, w: number, a: number): void {
  if (points.length < 2) return
  ctx.beginPath()
  for (const point of points) ctx.lineTo(...point)
  for (const [opacity, width, tint] of [
    [0.18, 4, color],
    [0.45, 1.8, color],
    [1, 0.7, mix(color, "#FFFFFF", 0.5)],
  ] as const) {
    ctx.strokeStyle = rgba(tint, opacity * a)
    ctx.lineWidth = width * w
    ctx.stroke()
  }
}

function line(ctx: Ctx, from: Point, to: Point, color: string, width: number): void {
  ctx.beginPath()
  ctx.moveTo(...from)
  ctx.lineTo(...to)
  ctx.strokeStyle = color
  ctx.lineWidth = width
  ctx.stroke()
}

function disc(ctx: Ctx, x: number, y: number, r: number, color: string): void {
  ctx.beginPath()
  ctx.arc(x, y, r, 0, 2 * Math.PI)
  ctx.fillStyle = color
  ctx.fill()
}

/**
 * Overlapping light adds up instead of covering. Switch back with normal before painting solid
 * shapes: dark ones would hardly show in this mode.
 */
const additive = (ctx: Ctx) => {
  ctx.globalCompositeOperation = "lighter"
}
const normal = (ctx: Ctx) => {
  ctx.globalCompositeOperation = "source-over"
}

/**
 * Opacity swings between low and low + more, at an offset of its own for each star. stretch
 * spreads the stars down the frame: their y is below 520, so 1.6 takes them to 832 at most.
 */
function stars(ctx: Ctx, color: string, stretch: number, [low, more, rate]: readonly number[], lt: number): void {
  for (const { x, y, r, ph } of STARS) {
    ctx.fillStyle = rgba(color, low + more * Math.abs(Math.sin(rate * lt + ph)))
    ctx.fillRect(x, stretch * y, r, r)
  }
}

/** A neon sun over a grid, and the title that lights up piece by piece. */
function sceneOpen(ctx: Ctx, P: FP, lt: number, font: string, title: string): void {
  sky(ctx, P, 520)
  additive(ctx)
  soft(ctx, 800, 520, 760, P.hor, 0.45)
  stars(ctx, P.warm, 0.9, [0.25, 0.35, 1.5], lt)
  normal(ctx)
  const R = 190 + 6 * Math.sin(2 * lt)
  ctx.save()
  ctx.beginPath()
  // On a canvas, where y points down, the way from π to 2π runs over the top, so the clip keeps
  // the upper half of the disc. The save and restore around it limit the clip to the sun.
  ctx.arc(800, 490, R, Math.PI, 2 * Math.PI)
  ctx.clip()
  const sun = ctx.createLinearGradient(0, 520 - R, 0, 520)
  sun.addColorStop(0, P.warm)
  sun.addColorStop(0.55, P.neon)
  sun.addColorStop(1, P.hor)
  ctx.fillStyle = sun
  ctx.fillRect(800 - R, 490 - R, 2 * R, R)
  ctx.fillStyle = P.sky1
  // Seven bands in the sky colour cut the sun, growing from 4 to 13.6 high. They slide down 18
  // units a second and start over after 22, the distance between them.
  for (let i = 0; i < 7; i++) ctx.fillRect(800 - R, 490 - 0.55 * R + 22 * i + ((18 * lt) % 22), 2 * R, 4 + 1.6 * i)
  ctx.restore()
  additive(ctx)
  soft(ctx, 800, 460, 1.9 * R, P.neon, 0.35)
  // The lines stand 10 apart at the horizon and 150 apart at the bottom edge, which gives the
  // perspective. Dividing by 17 and not 16 leaves the outermost lines faintly visible.
  for (let k = -16; k <= 16; k++) {
    line(ctx, [800 + 10 * k, 520], [800 + 150 * k, 900], rgba(P.neon, 0.5 * (1 - Math.abs(k) / 17)), 1.6)
  }
  for (let i = 0; i < 16; i++) {
    const z = frac(i / 16 + 0.32 * lt)
    // The power bunches lines near the horizon and speeds them up as they approach: z = 0.5 gives
    // 592, not the midpoint 710.
    const y = 520 + 380 * z ** 2.4
    line(ctx, [0, y], [VW, y], rgba(P.neon, 0.15 + 0.6 * z), 0.8 + 2.2 * z)
  }
  soft(ctx, 800, 520, 900, P.neon2, 0.08)
  for (const { a, ph, sp } of WARP) {
    const d = frac(ph + sp * lt)
    // Squaring d makes the streaks accelerate outwards. They begin invisible, because opacity
    // follows d, and wrap round near a radius of 1130, where they have left the frame.
    const r0 = 30 + 1100 * d * d
    // Inside this loop the name hides the CSS helper at from the top of the module. The 0.6
    // flattens the circle to an ellipse.
    const at = (r: number): Point => [800 + r * Math.cos(a), 460 + 0.6 * r * Math.sin(a)]
    line(ctx, at(r0), at(r0 + 20 + 90 * d), rgba(a % 2 < 1 ? P.warm : P.neon2, 0.8 * d), 0.6 + 2.4 * d)
  }
  normal(ctx)
  ctx.textBaseline = "alphabetic"
  writeTitle(ctx, P, lt, font, title)
  // writeTitle sets alignment and font for itself, so both are set again here, after it has run.
  ctx.textAlign = "center"
  ctx.font = `600 30px ${MONO}`
  ctx.fillStyle = rgba(P.neon, 0.9 * clamp((lt - 2.2) / 0.6))
  // TITLE is a const declared near the end of the module. Reading it here works because drawing
  // happens after the module has run; reading it in a module-level initialiser above would throw.
  ctx.fillText(TITLE.tagline, 800, 846)
}

function writeTitle(ctx: Ctx, P: FP, lt: number, font: string, title: string): void {
  const byWord = TITLE.by === "word"
  // Spreading the string splits by code point, so a character outside the basic plane stays in one
  // piece, which split("") would not ensure.
  const pieces = byWord ? title.toUpperCase().split(" ") : [...title]
  // Must come before the widths are taken, because measureText uses the current font.
  ctx.font = `900 ${byWord ? 132 : 150}px ${font}`
  ctx.textAlign = byWord ? "left" : "center"
  const widths = pieces.map(piece => (byWord ? ctx.measureText(piece).width : 170))
  // Centres the row on 800. Words are left-aligned with measured widths and gaps of 46; characters
  // are centred in slots of 170, so x is the middle of the first slot. Four characters stand at
  // 545, 715, 885 and 1055.
  let x = byWord
    ? 800 - (widths.reduce((a, b) => a + b, 0) + 46 * (pieces.length - 1)) / 2
    : 800 - 85 * (pieces.length - 1)
  ctx.shadowColor = P.neon
  ctx.shadowBlur = 40
  for (const [i, piece] of pieces.entries()) {
    // The pieces start one after another and take half a second each. By character, the fourth
    // starts at 1.55 and is done at 2.05, just before the tagline starts at 2.2. While it fades
    // in, a piece drops from 750 to 780.
    const a = clamp((lt - 0.8 - (byWord ? 0.4 : 0.25) * i) / 0.5)
    if (a > 0) {
      ctx.fillStyle = rgba(P.warm, a)
      ctx.fillText(piece, x, 780 - 30 * (1 - a))
    }
    x += widths[i] + (byWord ? 46 : 0)
  }
  // Without this reset the tagline and everything drawn after it would carry the glow too.
  ctx.shadowBlur = 0
}

/**
 * Four control points per lane for the curve in onLane. The ends lie outside the frame, so cars
 * enter and leave unseen.
 */
const LANES: readonly (readonly Point[])[] = [
  [
    [-120, 900],
    [480, 760],
    [1040, 700],
    [1720, 640],
  ],
  [
    [-120, 940],
    [500, 800],
    [1060, 735],
    [1720, 672],
  ],
]

/**
 * A cubic Bézier curve: u = 0 is the first point and 1 the last. At 0.5 the weights are 1/8, 3/8,
 * 3/8 and 1/8, which puts lane 0 at (770, 740).
 */
function onLane(lane: number, u: number): Point {
  const v = 1 - u
  const weights = [v ** 3, 3 * v * v * u, 3 * v * u * u, u ** 3]
  const axis = (i: 0 | 1) => LANES[lane].reduce((sum, point, k) => sum + weights[k] * point[i], 0)
  return [axis(0), axis(1)]
}

function building(ctx: Ctx, P: FP, { w, h, seed, antenna }: Bld, x: number, d: number, lt: number): void {
  const { cell, base, dim } = LAYERS[d]
  const roof = base - h
  // Farther rows are mixed closer to the lighter sky, at 0.55, 0.35 and 0.15, so they sink into
  // the distance.
  ctx.fillStyle = mix(P.sky0, P.sky1, 0.55 - 0.2 * d)
  ctx.fillRect(x, roof, w, VH - roof)
  if (d > 0) {
    ctx.fillStyle = rgba(P.neon, 0.55 * dim)
    ctx.fillRect(x, roof, w, 2)
    ctx.fillStyle = rgba(P.hor, 0.18 * dim)
    ctx.fillRect(x + w - 3, roof, 3, VH - roof)
  }
  const [cols, rows] = [Math.max(1, Math.floor((w - 8) / cell)), Math.floor((h - 10) / cell)]
  const side = 0.46 * cell
  for (let i = 0; i < cols; i++) {
    for (let j = 0; j < rows; j++) {
      const v = hash(seed, i, j)
      // The threshold drifts between 0.30 and 0.54. Windows above 0.54 stay lit, those below 0.30
      // stay dark, and those between switch slowly. Of the dark ones, those under 0.2 are skipped
      // altogether.
      const isLit = v > 0.42 + 0.12 * Math.sin(0.8 * lt + seed + 0.7 * j)
      if (!isLit && v < 0.2) continue
      const color = v > 0.85 ? P.neon : mix(P.warm, P.dot, v)
      ctx.fillStyle = isLit ? rgba(color, dim * (0.55 + 0.45 * v)) : rgba(P.dot, 0.08 * dim)
      ctx.fillRect(x + 5 + i * cell, roof + 6 + j * cell, side, side)
    }
  }
  // The farthest row has neither antennas nor neon trim.
  if (!antenna || d === 0) return
  const isOn = Math.sin(4 * lt + seed) > 0
  ctx.fillStyle = rgba(P.neon2, isOn ? 1 : 0.25)
  ctx.fillRect(x + w / 2 - 2, roof - 26, 4, 26)
  if (!isOn) return
  additive(ctx)
  soft(ctx, x + w / 2, roof - 26, 22, P.neon2, 0.8)
  normal(ctx)
}

/** A night city in dots, and an elevated road whose cars draw trails of light. */
function sceneCity(ctx: Ctx, P: FP, lt: number, rate: number): void {
  sky(ctx, P, 640)
  additive(ctx)
  soft(ctx, 1220, 190, 260, P.warm, 0.18)
  normal(ctx)
  disc(ctx, 1220, 190, 44, rgba(P.warm, 0.9))
  stars(ctx, P.warm, 0.75, [0.2, 0.3, 1.3], lt)
  additive(ctx)
  soft(ctx, 800, 640, 900, P.hor, 0.4)
  for (let k = 0; k < 3; k++) {
    const x = 300 + 520 * k
    const angle = -Math.PI / 2 + 0.45 * Math.sin(0.5 * lt + 2.1 * k)
    const far = (turn: number, reach: number): Point => [
      x + reach * Math.cos(angle + turn),
      700 + reach * Math.sin(angle + turn),
    ]
    const beam = ctx.createLinearGradient(x, 700, ...far(0, 700))
    beam.addColorStop(0, rgba(k === 1 ? P.neon2 : P.neon, 0.22))
    beam.addColorStop(1, rgba(P.neon, 0))
    ctx.beginPath()
    // The corners go round the beam in order, narrow at the lamp and wide at the far end; another
    // order would make the outline cross itself.
    for (const point of [[x - 6, 700] as Point, far(-0.06, 760), far(0.06, 760), [x + 6, 700] as Point])
      ctx.lineTo(...point)
    ctx.fillStyle = beam
    ctx.fill()
  }
  normal(ctx)
  // Painted from back to front. Haze goes over its own row before the next row is drawn, so it
  // veils what lies behind and leaves nearer buildings clear.
  for (const [d, { blds, base, speed, haze }] of LAYERS.entries()) {
    const off = (speed * lt) % 2400
    for (const bld of blds) {
      // A building that has gone past -260 reappears 2600 further right. The widest is 210, so its
      // right edge is already beyond -50 and the jump is not seen.
      const x = bld.x - off + (bld.x - off < -260 ? 2600 : 0)
      if (x + bld.w >= -20 && x <= VW + 20) building(ctx, P, bld, x, d, lt)
    }
    if (!haze) continue
    const band = ctx.createLinearGradient(0, base - 260, 0, base)
    band.addColorStop(0, rgba(P.hor, 0))
    band.addColorStop(1, rgba(P.hor, 0.35 * haze))
    ctx.fillStyle = band
    ctx.fillRect(0, base - 260, VW, 260)
  }
  ctx.beginPath()
  for (let i = 0; i <= 20; i++) {
    const [x, y] = onLane(0, i / 20)
    ctx.lineTo(x, y - 18)
  }
  // Runs back from right to left, so the upper and lower edges form one closed band for the road.
  // Going left to right again would twist it.
  for (let i = 20; i >= 0; i--) {
    const [x, y] = onLane(1, i / 20)
    ctx.lineTo(x, y + 30)
  }
  ctx.fillStyle = mix(P.sky0, "#000000", 0.3)
  ctx.fill()
  additive(ctx)
  for (const { lane, ph, sp, len } of CARS) {
    const direction = lane ? -1 : 1
    // Computed from the time alone, so a frame can be drawn without the ones before it. frac also
    // wraps the negative values of the opposite lane: -0.2 becomes 0.8.
    const u = frac(ph + direction * sp * rate * lt)
    const length = len * (0.8 + 0.6 * rate)
    const points: Point[] = []
    for (let k = 0; k <= 8; k++) {
      const uu = u - (direction * length * k) / 8
      // The trail is cut at the end of the lane, where the curve stops. If fewer than two points
      // remain, glowLine draws nothing.
      if (uu < 0 || uu > 1) break
      points.push(onLane(lane, uu))
    }
    glowLine(ctx, points, lane ? P.warm : P.neon, lerp(4.5, 1.4, u), 0.9)
  }
  for (const { x, y, r, ph, warm, a } of BOKEH) {
    // Adding 3200 keeps the left side of the remainder positive. The centres wrap between -100 and
    // 1700, and radii stay under 82, so a light has left the frame when it jumps.
    soft(ctx, ((x - 40 * rate * lt + 3200) % 1800) - 100, y + 8 * Math.sin(lt + ph), r, warm ? P.warm : P.neon, a)
  }
  normal(ctx)
}

/** A turning globe of data, with arcs of light from shore to shore. */
function sceneGlobe(ctx: Ctx, P: FP, lt: number): void {
  const R = 270
  sky(ctx, P, 450)
  stars(ctx, P.dot, 1.6, [0.2, 0.3, 1], lt)
  additive(ctx)
  soft(ctx, 800, 470, 2.3 * R, P.hor, 0.35)
  for (const { a, ph, sp, tw } of STREAMS) {
    const p = frac(ph + sp * lt)
    const at = (q: number, turn: number): Point => {
      // Squaring q makes the streams speed up as they fall from 980 towards 278, just outside the
      // globe.
      const r = lerp(980, 1.03 * R, q * q)
      return [800 + r * Math.cos(a + tw * turn), 470 + 0.7 * r * Math.sin(a + tw * turn)]
    }
    line(
      ctx,
      at(p, p),
      at(Math.min(1, p + 0.05), p + 0.05),
      rgba(tw > 0 ? P.neon : P.neon2, 0.15 + 0.7 * p),
      1 + 1.5 * p,
    )
  }
  normal(ctx)
  const [rot, tilt] = [0.38 * lt, 0.38]
  // Turns the point about the vertical axis, then tilts it, and projects without perspective. For
  // a point on the unit sphere depth runs from -1 to 1, with positive values facing the viewer.
  const project = ({ x, y, z }: { x: number; y: number; z: number }) => {
    const [x1, z1] = [x * Math.cos(rot) + z * Math.sin(rot), z * Math.cos(rot) - x * Math.sin(rot)]
    const y2 = y * Math.cos(tilt) - z1 * Math.sin(tilt)
    return { at: [800 + R * x1, 470 + R * y2] as Point, depth: y * Math.sin(tilt) + z1 * Math.cos(tilt) }
  }
  // Covers most of the stars and streams behind the globe, so it has to come after them and before
  // the points.
  disc(ctx, 800, 470, R, rgba(P.sky0, 0.85))
  for (const point of GLOBE) {
    const { at, depth } = project(point)
    const front = (depth + 1) / 2
    if (point.land) {
      const side = depth > 0 ? 2.2 + 2 * front : 1.4
      ctx.fillStyle = depth > 0 ? rgba(mix(P.neon, P.warm, 0.5 * front), 0.35 + 0.65 * front) : rgba(P.neon, 0.12)
      ctx.fillRect(at[0] - side / 2, at[1] - side / 2, side, side)
    } else if (depth > -0.2) {
      ctx.fillStyle = rgba(P.dot, 0.1 + 0.2 * front)
      ctx.fillRect(...at, 1.4, 1.4)
    }
  }
  additive(ctx)
  // The peak at stop 0.25 falls at 1.0025 R, right on the rim of the globe, and fades both ways
  // from there.
  const air = ctx.createRadialGradient(800, 470, 0.92 * R, 800, 470, 1.25 * R)
  for (const [stop, opacity] of [
    [0, 0],
    [0.25, 0.35],
    [1, 0],
  ])
    air.addColorStop(stop, rgba(P.neon, opacity))
  ctx.fillStyle = air
  ctx.fillRect(800 - 1.3 * R, 470 - 1.3 * R, 2.6 * R, 2.6 * R)
  for (const [k, [start, end, phase]] of ARCS.entries()) {
    const [A, B] = [GLOBE[start], GLOBE[end]]
    const hp = frac(0.45 * lt + phase)
    let run: Point[] = []
    let head: Point | undefined
    for (let s = 0; s <= 24; s++) {
      const u = s / 24
      const point = { x: lerp(A.x, B.x, u), y: lerp(A.y, B.y, u), z: lerp(A.z, B.z, u) }
      // Points on the straight line between the two shores are pushed out to the sphere and
      // lifted, by nothing at the ends and by 0.28 in the middle. The 1 stands in for a length of
      // 0, which occurs if the line passes through the centre.
      const out = (1 + 0.28 * Math.sin(Math.PI * u)) / (Math.hypot(point.x, point.y, point.z) || 1)
      const { at, depth } = project({ x: out * point.x, y: out * point.y, z: out * point.z })
      // Behind the globe the arc breaks: the visible stretch so far is drawn and a new one begins.
      // Otherwise a straight stroke would join the two sides of the gap.
      if (depth < -0.15) {
        glowLine(ctx, run, P.neon2, 1.2, 0.55)
        run = []
        continue
      }
      run.push(at)
      // Samples are 1/24 apart, so half a step finds the one nearest the travelling light: hp =
      // 0.5 picks s = 12. If that sample is hidden, head stays undefined and no light is drawn.
      if (Math.abs(u - hp) < 1 / 48) head = at
    }
    glowLine(ctx, run, k % 3 ? P.neon2 : P.warm, 1.2, 0.55)
    if (head) soft(ctx, ...head, 26, P.warm, 0.95)
  }
  ctx.save()
  ctx.translate(800, 470)
  ctx.rotate(-0.22)
  ctx.beginPath()
  ctx.ellipse(0, 0, 1.55 * R, 0.36 * R, 0, 0, 2 * Math.PI)
  ctx.strokeStyle = rgba(P.neon2, 0.55)
  ctx.lineWidth = 2
  ctx.stroke()
  for (let i = 0; i < 3; i++) {
    const angle = 0.9 * lt + 2.09 * i
    soft(ctx, 1.55 * R * Math.cos(angle), 0.36 * R * Math.sin(angle), 20, P.warm, 0.9)
  }
  ctx.restore()
  normal(ctx)
}

function drawFilm(ctx: Ctx, P: FP, t: number, rate: number, font: string, title: string): void {
  // Times from 12 on stay in the last segment, even past the end of the film.
  const segment = t < SEGS[1] ? 0 : t < SEGS[2] ? 1 : 2
  const lt = t - SEGS[segment]
  // A slow zoom from 1 to 1.05 over six seconds. The two translations around the scale keep the
  // centre of the frame fixed.
  const z = 1 + (0.05 * lt) / 6
  ctx.save()
  ctx.translate(800, 450)
  ctx.scale(z, z)
  ctx.translate(-800, -450)
  if (segment === 0) sceneOpen(ctx, P, lt, font, title)
  else if (segment === 1) sceneCity(ctx, P, lt, rate)
  else sceneGlobe(ctx, P, lt)
  ctx.restore()
  const edge = ctx.createRadialGradient(800, 450, 315, 800, 450, 1040)
  edge.addColorStop(0, "rgba(0,0,0,0)")
  edge.addColorStop(1, "rgba(0,0,0,.55)")
  ctx.fillStyle = edge
  ctx.fillRect(0, 0, VW, VH)
  // A flash of the warm colour opens each segment, fading from 0.5 to nothing in 0.2 seconds. It
  // depends on the film's time, so dragging into those moments shows it as well.
  if (lt >= 0.2) return
  ctx.fillStyle = rgba(P.warm, 0.5 * (1 - lt / 0.2))
  ctx.fillRect(0, 0, VW, VH)
}

type Frame = {
  w: number
  h: number
  t: number
  rate: number
  pal: FP
  prev: FP | null
  swap: number
  font: string
  title: string
}

/** The new palette grows from the middle, with a ring of light on its edge. */
function filmFrame(ctx: Ctx, { w, h, t, rate, pal, prev, swap, font, title }: Frame): void {
  // scale multiplies the transform already in place, so a context that keeps an earlier scale
  // would shrink or grow the film further. LiveScene passes 1600 by 900, for which the factor is
  // 1.
  ctx.scale(w / VW, h / VH)
  drawFilm(ctx, pal, t, rate, font, title)
  if (!prev || swap >= 1) return
  // The radius ends at 1000, beyond the corners at about 918, so the old palette is gone before
  // the swap is over.
  const r = 1000 * inOut(swap)
  ctx.save()
  ctx.beginPath()
  ctx.rect(0, 0, VW, VH)
  ctx.arc(800, 450, r, 0, 2 * Math.PI)
  // With the even-odd rule the rectangle minus the circle remains, so the old palette is drawn
  // over the new one outside the circle alone. The clip is lifted before the ring is stroked.
  ctx.clip("evenodd")
  drawFilm(ctx, prev, t, rate, font, title)
  ctx.restore()
  additive(ctx)
  for (const [color, opacity, width] of [
    [pal.warm, 0.9, 10],
    [pal.neon, 0.5, 40],
  ] as const) {
    ctx.beginPath()
    ctx.arc(800, 450, r, 0, 2 * Math.PI)
    ctx.strokeStyle = rgba(color, opacity * (1 - swap))
    ctx.lineWidth = width
    ctx.stroke()
  }
  normal(ctx)
}
// end of kit

// kit ../studio-kit/live.tsx
import { useCanvas } from "@quenlomir/scene"

/**
 * segments follows the order of SEGS, and its names serve as React keys, so they must differ.
 * palettes must reach the highest index in PRESETS, which is 6.
 */
type LiveCut = {
  palettes: FP[]
  segments: string[]
  colours: string
  narration: [on: string, off: string]
  pace: string
}

/**
 * Ascending beats, two apart, so a swap of 0.9 beats ends before the next begins. PRESETS needs
 * one entry more than this list, for the time before the first press.
 */
const C_PRESSES = [12, 14, 16, 18]
/** Which palette each press of C brings in, after the film's own. */
const PRESETS = [0, 2, 4, 6, 3]
const V_PRESS = 25
const PACE_PRESS = 28
/** The drag along the film: beats, and the seconds under the handle. */
const DRAG = [
  [19.4, 0],
  [20.2, 13],
  [23.3, 17],
  [23.8, 6.8],
  [24, 6.8],
]

/**
 * Cuts to whole seconds: 6.8 reads 0:06 and 75 reads 1:15.
 */
const clock = (s: number) => `${Math.floor(s / 60)}:${String(Math.floor(s % 60)).padStart(2, "0")}`

/** A cap sinks as its key is pressed, and comes up again. */
const pressed = (b: number, press: number) => outExpo(hit(b, press - 0.12, 0.12)) * (1 - hit(b, press + 0.2, 0.5))

/** The film's second: it plays, follows the drag, and plays on from there at its pace. */
function secondAt(b: number): number {
  const [from, to] = [DRAG[0][0], DRAG[DRAG.length - 1][0]]
  // Holds at second 1 until beat 2 and then runs in real time, reaching about 9.42 when the drag
  // begins at beat 19.4.
  const before = 1 + Math.max(0, b - 2) * BEAT
  if (b < from) return before
  if (b >= to) {
    // Beats since the drag ended, counted one and a half times after the pace key. At beat 30 that
    // is 4 + 3 = 7 beats, so second 10.19.
    const rest = Math.min(b, PACE_PRESS) - to + 1.5 * Math.max(0, b - PACE_PRESS)
    return DRAG[DRAG.length - 1][1] + rest * BEAT
  }
  // The first entry later than b ends the current leg. The two returns above guarantee that one
  // exists and that it is not entry 0.
  const next = DRAG.findIndex(([beat]) => b < beat)
  const [[a, s], [z, e]] = [DRAG[next - 1], DRAG[next]]
  // The first leg starts from where playback had got to, not from the 0 in the table, so the
  // picture does not jump as the handle is grabbed.
  const start = next === 1 ? 1 + (from - 2) * BEAT : s
  // Each leg is eased separately, so the handle slows at every entry. Beat 21.75, halfway from 13
  // to 17, gives 15; the last leg has equal ends and holds still.
  return lerp(start, e, inOut((b - a) / (z - a)))
}

function Key({ k, down, C, w = 62 }: { k: string; down: number; C: Kit; w?: number }) {
  // Below this threshold the cap keeps its resting look, which hides the faint tail of a press.
  const isDown = down > 0.05
  return (
    <span
      style={{
        display: "inline-flex",
        alignItems: "center",
        justifyContent: "center",
        boxSizing: "border-box",
        minWidth: w,
        height: 62,
        padding: "0 12px",
        border: `2px solid ${isDown ? C.lime : C.line}`,
        borderBottomWidth: isDown ? 5 - 3 * down : 5,
        borderRadius: 12,
        background: isDown ? mix(C.panel2, C.lime, down) : C.panel2,
        boxShadow: isDown ? `0 0 ${30 * down}px ${alpha(C.lime, 0.5)}` : undefined,
        color: isDown ? C.bg : C.ink,
        fontFamily: MONO,
        fontSize: 30,
        fontWeight: 700,
        translate: `0 ${isDown ? 3 * down : 0}px`,
      }}
    >
      {k}
    </span>
  )
}

/**
 * The height keeps the 16:9 shape of the 1600 by 900 canvas, so stretching the canvas to the box
 * does not distort it.
 */
const PLAYER = { x: 300, y: 150, w: 1320, h: 742.5 }

type ControlProps = { C: Kit; k: string; down: number; opacity: number; children: ReactNode }

const Control = ({ C, k, down, opacity, children }: ControlProps) => (
  <div style={{ display: "flex", alignItems: "center", gap: 18, opacity }}>
    <Key k={k} down={down} C={C} />
    {children}
  </div>
)

/** The voice as it would be heard; off, it is flat. */
function Voice({ C, t, level }: { C: Kit; t: number; level: number }) {
  return (
    <svg viewBox="0 0 200 50" width={200} height={50}>
      {Array.from({ length: 20 }, (_, i) => {
        // Bars are between 4 and 44 high in a box of 50. At level 0 just the 4 is left, which
        // makes the flat line. t is the film's second, so the bars follow the drag too.
        const height = 4 + 40 * level * Math.abs(Math.sin(1.3 * i + 5 * t) * Math.cos(0.4 * i + 2 * t))
        return (
          <rect
            key={i}
            x={10 * i}
            y={25 - height / 2}
            width={6}
            height={height}
            rx={3}
            fill={level > 0.1 ? C.lime : C.mute}
          />
        )
      })}
    </svg>
  )
}

function LiveScene({ props, cut }: { props: SceneInput; cut: LiveCut }) {
  const b = beatOf(props)
  const C = kit(props)
  const slam = outExpo(b / 0.45)
  const dock = outExpo(hit(b, 2.6, 0.9))
  const open = outExpo(hit(b, 2.4, 1.2))
  // The count of presses so far selects the palette. At beat 14.45 it is 2: pal is row 4, swap is
  // 0.5 and prev is row 2. Before the first press swap is 1 and prev null, so filmFrame draws the
  // film once.
  const presses = C_PRESSES.filter(beat => b >= beat).length
  const pal = cut.palettes[PRESETS[presses]]
  const swap = presses ? hit(b, C_PRESSES[presses - 1], 0.9) : 1
  const prev = swap < 1 ? cut.palettes[PRESETS[presses - 1]] : null
  const t = secondAt(b)
  const rate = 1 + 0.9 * outExpo(hit(b, PACE_PRESS, 0.6))
  // 24 is the beat of the last DRAG entry, where secondAt returns to playing; the two must change
  // together.
  const isDragged = b >= DRAG[0][0] && b < 24
  const film = { w: 1600, h: 900, t, rate, pal, prev, swap, font: props.fonts.text, title: txt(props, "filmTitle") }
  const canvas = useCanvas(props.frame, ctx => filmFrame(ctx, film))
  const voice = 1 - outExpo(hit(b, V_PRESS, 0.4))
  // 1 on the beat and 0.03 halfway to the next. The second remainder is for negative beats: -0.25
  // becomes 0.75, where a plain % would make the exponential greater than 1.
  const kick = Math.exp(-7 * (((b % 1) + 1) % 1))
  const bar = { x: PLAYER.x, y: 926, w: PLAYER.w }
  const handle = bar.x + (bar.w * clamp(t, 0, FILM_SECONDS)) / FILM_SECONDS
  const controls = outExpo(hit(b, 10.6, 0.8))
  const captions = Array.isArray(props.params.captions) ? (props.params.captions as { text?: unknown }[]) : []
  // Shares beats 4 to 32 equally: with four captions, beat 11 shows the second, and the last stays
  // on afterwards. Before beat 4, or with an empty list, the index is negative and no caption
  // appears.
  const caption = captions[Math.min(captions.length - 1, Math.floor(((b - 4) / 28) * captions.length))]
  const out = inExpo(hit(b, 31.4, 0.6))
  const small = { color: C.mute, fontSize: 28 }
  return (
    <Stage props={props} C={C}>
      <div
        style={{
          ...STAGE,
          background: `radial-gradient(circle at 50% 50%, ${alpha(pal.chip, 0.1 + 0.06 * kick)}, transparent 65%)`,
        }}
      />
      <div style={{ ...STAGE, opacity: 1 - 0.6 * out, transform: `scale(${1 - 0.04 * out})` }}>
        <div
          style={at(PLAYER.x, PLAYER.y, {
            width: PLAYER.w,
            height: PLAYER.h,
            borderRadius: 18,
            overflow: "hidden",
            boxShadow: `0 40px 140px rgba(0,0,0,.8), 0 0 ${40 + 40 * kick}px ${alpha(pal.chip, 0.25)}`,
            opacity: clamp(3 * open),
            transform: `scale(${lerp(0.3, 1, open)}, ${lerp(0.06, 1, open)})`,
          })}
        >
          <canvas ref={canvas} width={1600} height={900} style={{ display: "block", width: "100%", height: "100%" }} />
          <div
            style={{
              position: "absolute",
              right: 24,
              top: 22,
              padding: "8px 18px",
              borderRadius: 10,
              background: "rgba(0,0,0,.6)",
              color: C.lime,
              fontFamily: MONO,
              fontSize: 28,
            }}
          >
            ▶ {clock(t)} / {clock(FILM_SECONDS)}
          </div>
          {caption && (
            <div
              style={{
                position: "absolute",
                left: 0,
                right: 0,
                bottom: 26,
                textAlign: "center",
                fontSize: 34,
                fontWeight: 700,
                textShadow: "0 2px 10px #000",
              }}
            >
              {String(caption.text ?? "")}
            </div>
          )}
        </div>
        <div style={{ opacity: outExpo(hit(b, 4, 0.8)) }}>
          {cut.segments.map((name, i) => {
            // The last segment has no upper limit, so it stays highlighted if the time reaches the
            // end of the film.
            const isCurrent = t >= SEGS[i] && (t < SEGS[i + 1] || i === 2)
            // Each width leaves a gap of 6: six of eighteen seconds on a bar of 1320 make 440,
            // less 6 is 434.
            const width = (bar.w * (SEGS[i + 1] - SEGS[i])) / FILM_SECONDS - 6
            return (
              <div
                key={name}
                style={at(bar.x + (bar.w * SEGS[i]) / FILM_SECONDS, bar.y, {
                  width,
                  height: 44,
                  boxSizing: "border-box",
                  paddingLeft: 16,
                  border: `2px solid ${isCurrent ? alpha(C.lime, 0.7) : C.line}`,
                  borderRadius: 8,
                  background: isCurrent ? mix(C.panel2, C.lime, 0.16) : C.panel2,
                  color: isCurrent ? C.ink : C.mute,
                  fontSize: 28,
                  lineHeight: "38px",
                })}
              >
                {name}
              </div>
            )
          })}
          <div
            style={at(handle - 3, bar.y - 12, {
              width: 6,
              height: 68,
              borderRadius: 3,
              background: C.lime,
              boxShadow: `0 0 18px ${C.lime}`,
            })}
          />
          {isDragged && (
            <div
              style={at(handle - 26, bar.y - 4, {
                width: 52,
                height: 52,
                boxSizing: "border-box",
                borderRadius: 26,
                border: `4px solid ${C.ink}`,
                background: alpha(C.lime, 0.35),
              })}
            />
          )}
        </div>
        <div
          style={at(PLAYER.x, 996, {
            display: "flex",
            alignItems: "center",
            justifyContent: "space-between",
            width: PLAYER.w,
          })}
        >
          <Control C={C} k="C" down={Math.max(...C_PRESSES.map(beat => pressed(b, beat)))} opacity={controls}>
            <span style={{ width: 30, height: 30, borderRadius: 15, background: pal.chip }} />
            <span style={small}>{cut.colours}</span>
            <span style={{ fontSize: 30, fontWeight: 700 }}>{pal.name}</span>
          </Control>
          <Control C={C} k="V" down={pressed(b, V_PRESS)} opacity={controls}>
            <Voice C={C} t={t} level={voice} />
            <span style={small}>{cut.narration[b >= V_PRESS ? 1 : 0]}</span>
          </Control>
          <Control C={C} k="]" down={pressed(b, PACE_PRESS)} opacity={controls}>
            <span style={small}>{cut.pace}</span>
            <span style={{ color: b >= PACE_PRESS ? C.lime : C.ink, fontFamily: MONO, fontSize: 34, fontWeight: 700 }}>
              {b >= PACE_PRESS ? "1.5×" : "1×"}
            </span>
          </Control>
        </div>
      </div>
      <div style={{ ...STAGE, background: C.bg, opacity: 0.5 * (1 - open) }} />
      <div
        style={at(lerp(960, 110, dock), lerp(500, 76, dock), {
          ...ONE_LINE,
          display: "flex",
          alignItems: "center",
          gap: 16,
          color: dock > 0.5 ? C.lime : C.ink,
          fontSize: lerp(190, 36, dock),
          fontWeight: 900,
          letterSpacing: lerp(0, 2, dock),
          opacity: slam,
          translate: `${-50 * (1 - dock)}% -50%`,
          scale: String(1.4 - 0.4 * slam),
          textShadow: dock > 0.5 ? undefined : `0 0 70px ${alpha(C.lime, 0.45)}`,
        })}
      >
        {dock > 0.5 && <Mark h={40} ink={C.ink} lime={C.lime} />}
        {txt(props, "word")}
      </div>
      <div
        style={{
          ...ONE_LINE,
          position: "absolute",
          right: 110,
          top: 76,
          fontSize: 44,
          fontWeight: 800,
          opacity: outExpo(hit(b, 3.6, 0.6)),
          translate: "0 -50%",
        }}
      >
        {txt(props, "sub")}
      </div>
      <div
        style={{ ...STAGE, background: C.ink, opacity: Math.max(0, 1 - Math.max(0, b) / 0.25) * (b < 0.25 ? 1 : 0) }}
      />
    </Stage>
  )
}
// end of kit

const TITLE: TitleLook = { by: "character", tagline: "C I T Y   O F   L I G H T S" }

/**
 * Palette names go with the rows of PAL_ROWS in order; a missing one would come out as an empty
 * label. The first narration text shows until the V press and the second from then on.
 */
const CUT: LiveCut = {
  palettes: palettes(["原片色", "青柠", "深海", "琥珀", "玫瑰", "星云", "翡翠"]),
  segments: ["霓虹", "城市", "地球"],
  colours: "配色",
  narration: ["旁白开", "旁白关"],
  pace: "节奏",
}

export default function Scene(props: SceneInput) {
  return <LiveScene props={props} cut={CUT} />
}
