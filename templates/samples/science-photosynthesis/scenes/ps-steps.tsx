// Inside one chloroplast: light splits water on the left, and on the right a cycle makes sugar.

export const meta = {
  title: "两步做饭",
  description: "放大的叶绿体：左边光反应把水拆开，右边循环拼出糖。",
  params: {
    part: "steps",
    stepNames: { label: "两步的名字", type: "list", default: ["光反应", "暗反应"], min: 2, max: 2, maxLength: 6 },
    stepPlaces: {
      label: "在哪里进行",
      type: "list",
      default: ["在绿色圆片上", "在圆片之间"],
      min: 2,
      max: 2,
      maxLength: 6,
    },
    cycleLabel: { label: "循环的名字", type: "text", default: "循环", maxLength: 6 },
    darkNote: { label: "第二步的说明", type: "text", default: "不直接用光，白天也在做", maxLength: 14 },
    lightCues: {
      label: "第一步卡点词",
      type: "list",
      default: ["把水拆开", "放出氧气", "存下能量"],
      min: 3,
      max: 3,
      maxLength: 6,
      help: "依次是：水拆开、氧气离开、能量送往右边",
    },
    darkCues: {
      label: "第二步卡点词",
      type: "list",
      default: ["一圈圈转", "二氧化碳", "拼成了糖"],
      min: 3,
      max: 3,
      maxLength: 6,
      help: "依次是：循环加快、二氧化碳进来、糖出来",
    },
    inLabels: { label: "进来的标签", type: "list", default: ["H2O", "CO2"], min: 2, max: 2, maxLength: 8 },
    outLabels: { label: "出来的标签", type: "list", default: ["O2", "糖"], min: 2, max: 2, maxLength: 8 },
    energyLabel: { label: "能量的标签", type: "text", default: "能量送过去", maxLength: 10 },
  },
}

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The size of the drawing's own coordinate space. Fixed positions such as GRANA, WHEEL and the
 * stream end points are in these units, and intoFrame alone turns them into real pixels, so
 * changing W or H would leave them in the wrong place.
 */
const W = 1920
const H = 1080

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first, then settling: half way through the time, 0.5 gives 1 - 0.5³ = 0.875.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not clamp p. A stream that has not begun passes a negative p and gets a point before its
 * start, which is harmless because loopAlpha hides the particle then.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // One sentence with word timings is enough to drop the lag for the whole narration. Without any,
  // each time found by cue is moved by VOICE_LAG.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // An empty phrase skips the search, so a blank or missing cue word means the fallback. The lag
    // is added to a found time only: the fallbacks that Steps passes are built on start(), which
    // already contains VOICE_LAG, and would otherwise be delayed twice.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // A fallback is returned as it is, without the lag, so callers can chain it from an earlier
    // start.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // A string is kept even when it is empty, so a label can be blanked on purpose. A value of
  // another type gives way to the default in meta, and a key without a default gives an empty
  // text.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Takes the first list that has entries, the given one before the default, so an empty list counts
 * as not set. A list that is too short is not filled up, which is why callers read its entries
 * with ?? "".
 */
function list({ params }: SceneInput, key: string): string[] {
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return (lists.find(one => one.length) ?? []).map(String)
}

/**
 * The cast is needed because the entries of meta.params differ: part is a plain string, and
 * reading default from it gives undefined.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default

/** The colour p of the way from one to the other. */
function blend(from: string, to: string, p: number): string {
  // Works on hex colours only. If either colour is in another notation, the result is from,
  // unblended. For example #dbe3c8 to #3e9b4f at 0.7 gives rgb(109,177,115).
  const [a, b] = [channelsOf(from), channelsOf(to)]
  return a && b ? `rgb(${a.map((v, i) => Math.round(mix(v, b[i], p))).join()})` : from
}

function channelsOf(color: string): number[] | undefined {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  // Short notation is doubled digit by digit before it is cut into pairs: #1af becomes 11aaff and
  // then 17, 170, 255. Names and rgb() texts do not match and end as undefined.
  const pairs = (digits?.length === 3 ? digits.replace(/./g, "$&$&") : digits)?.match(/../g)
  return pairs?.map(pair => Number.parseInt(pair, 16))
}

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio keeps the whole picture visible, and the rest of the frame is shared equally
  // on both sides. A frame of 1080 × 1920 gives a scale of 0.5625, a picture 607.5 high and a
  // shift down of 656.25.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  // The shift is reckoned from the top left corner, so the origin must be there too; the CSS
  // default, the centre, would misplace the scaled picture.
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

/**
 * The view box equals the box of FILL, so one SVG unit is one CSS pixel of the stage, and SVG
 * drawings line up with HTML such as StageTitle. Drawings may run over the edge here; PaperStage
 * does the clipping.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

// Texts

type Anchor = "start" | "middle" | "end"

/** The size at which a text fits into its room. Chinese characters are square, all others about half as wide. */
function fitted(size: number, text: string, room = Number.POSITIVE_INFINITY): number {
  // Spreading the text counts a character outside the basic plane once, not as two halves. An
  // empty text has width 0, and the division then gives Infinity, so the size stays as asked. With
  // a room of 210 and a size of 40, two Chinese characters keep 40, while six are reduced to 35.
  // Letter spacing is not counted.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
  return Math.min(size, room / width)
}

/**
 * Here y is the baseline of the text, not its top. The child must be a plain string because fitted
 * counts its characters.
 */
type LabelProps = {
  x: number
  y: number
  color: string
  children: string
  size?: number
  anchor?: Anchor
  weight?: number
  spacing?: number
  opacity?: number
  /** Smaller type where the text would be wider. */
  room?: number
  /** The colour of a rim that sets the letters off from what lies behind them. */
  halo?: string
}

function Label({ children, size = 34, anchor = "start", weight = 600, spacing = 1, room, ...rest }: LabelProps) {
  const { x, y, color, opacity, halo } = rest
  return (
    <text
      x={x}
      y={y}
      fill={color}
      opacity={opacity}
      textAnchor={anchor}
      fontSize={fitted(size, children, room)}
      fontWeight={weight}
      letterSpacing={spacing}
      {...(halo && { stroke: halo, strokeWidth: 8, strokeLinejoin: "round", paintOrder: "stroke" })}
    >
      {children}
    </text>
  )
}
// end of kit

// kit
const INK = "#1f3b2b"
const MUTED = "#5b7262"
const PAPER = "#fbf9ee"
const PANEL = "rgba(255,255,255,.82)"
/**
 * Must stay in hex notation, as must SUGAR: StageTitle hands both to blend, which would otherwise
 * leave the title in its pale colour.
 */
const LEAF = "#3e9b4f"
const LEAF_DARK = "#2b6b39"
const SUN = "#f5b301"
const SUN2 = "#ffd84d"
const SUN_SOFT = "#fff1b8"
/** Blue, orange and red stand for water, sugar and oxygen, and for nothing else. */
const WATER = "#2f8ad6"
const SUGAR = "#ef951c"
const OXY = "#e2513b"
const SUGAR_TEXT = "#a85f00"
const ENERGY_TEXT = "#8a5a00"
const CO2C = "#56606f"
const C_ATOM = "#3b4352"
const O_ATOM = "#e2513b"

/**
 * For Math.cos and Math.sin, which take radians. SVG's rotate() takes degrees and must not be
 * given this factor.
 */
const DEG = Math.PI / 180

/** How far something has come that begins just before its word. */
const arrived = (t: number, at: number, seconds = 0.45) => out3((t - at + 0.1) / seconds)

/** Where a particle of a stream is on its way: from 0 to 1, again and again, and negative before the stream begins. */
const phase = (t: number, from: number, rate: number, offset: number) => ((t - from) * rate + offset) % 1

/** A particle comes and goes softly, and is not there before its stream. */
const loopAlpha = (k: number, out = 0.15) => sm(k / 0.12) * sm((1 - k) / out)

// The ground

function PaperStage({ children, sun = 1, input }: { children: ReactNode; sun?: number; input: SceneInput }) {
  const glow = "rgba(255,226,120,.55) 0%, rgba(255,236,160,.22) 22%, rgba(255,236,160,0) 42%"
  return (
    <div style={{ position: "absolute", inset: 0, background: PAPER, color: INK, fontFamily: input.fonts.text }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        <div style={{ ...FILL, background: `linear-gradient(${PAPER} 0%, #f3f6e2 62%, #e8f1d4 100%)` }} />
        <div style={{ ...FILL, background: `radial-gradient(circle at 92% 6%, ${glow})`, opacity: sun }} />
        <Svg>
          {[-80, 440, 960, 1480].map(x => (
            <path
              key={x}
              d={`M${x} 1120C${x + 200} 880 ${x + 260} 700 ${x + 500} 560`}
              fill="none"
              stroke={LEAF}
              strokeOpacity={0.06}
              strokeWidth={3}
            />
          ))}
        </Svg>
        <div style={FILL}>{children}</div>
      </div>
    </div>
  )
}

// Labels and arrows

function textWidth(text: string, size: number): number {
  // An estimate from character counts, made without measuring in the browser, so Tag knows the
  // width of its box while rendering. The factors differ from those in fitted, and everything
  // above U+00FF counts as wide here.
  return [...text].reduce((sum, char) => sum + (char <= "\u00ff" ? 0.58 : 1.02), 0) * size
}

type TagProps = {
  x: number
  y: number
  text: string
  color?: string
  bg?: string
  size?: number
  opacity?: number
  anchor?: "start" | "middle" | "end"
  textColor?: string
}

function Tag({ x, y, text, color = LEAF_DARK, bg = PANEL, size = 30, opacity = 1, ...rest }: TagProps) {
  const { anchor = "middle", textColor = color } = rest
  // The extra 1.2 sizes are the padding, 0.6 on each side. Five Chinese characters at size 36 make
  // 183.6 + 43.2 = 226.8.
  const width = textWidth(text, size) + 1.2 * size
  // The anchor says which point of the box lies at x. The text itself is centred in the box
  // whatever the anchor.
  const left = x - { start: 0, middle: width / 2, end: width }[anchor]
  return (
    <g opacity={opacity}>
      <rect
        x={left}
        y={y - 1.08 * size}
        width={width}
        height={1.62 * size}
        rx={0.5 * size}
        fill={bg}
        stroke={color}
        strokeOpacity={0.55}
        strokeWidth={2.5}
      />
      <Label x={left + width / 2} y={y + 0.08 * size} size={size} weight={700} anchor="middle" color={textColor}>
        {text}
      </Label>
    </g>
  )
}

// Formulas

/** The elements of a formula in their order, each with its number of atoms. */
function parseFormula(formula: string): [element: string, count: number][] {
  // An element without a figure counts once, because the empty match falls back to 1. A leading
  // coefficient and any text that is not an element symbol are passed over, so a Chinese word
  // gives an empty list.
  return [...formula.matchAll(/([A-Z][a-z]?)(\d*)/g)].map(([, element, digits]) => [element, Number(digits || 1)])
}

type ChemProps = {
  x: number
  y: number
  formula: string
  size?: number
  color?: string
  anchor?: "start" | "middle" | "end"
  weight?: number
  opacity?: number
}

/** A formula with its figures lowered; a figure at its start is a coefficient. */
function Chem({ x, y, formula, size = 60, color = INK, anchor = "middle", weight = 800, opacity }: ChemProps) {
  // The first run takes a leading number together with the letters after it, so a coefficient
  // never becomes a run of its own: 6CO2 splits into 6CO and 2, and H2O into H, 2 and O.
  const runs = formula.match(/^\d*\D*|\d+|\D+/g) ?? []
  // Holds how far the previous run was lowered. SVG adds each dy to the position reached so far,
  // so every run needs the difference and not its own depth.
  let lowered = 0
  return (
    <text x={x} y={y} fontSize={size} fontWeight={weight} fill={color} opacity={opacity} textAnchor={anchor}>
      {runs.map((run, i) => {
        // Run 0 is never lowered, which keeps a coefficient on the line. At size 40 the runs of
        // H2O have depths 0, 9.6 and 0, so their dy values are 0, 9.6 and -9.6; without the last
        // step back the O would hang low.
        const depth = i && /^\d/.test(run) ? 0.24 * size : 0
        const dy = depth - lowered
        lowered = depth
        return (
          <tspan key={i} dy={dy} fontSize={depth ? 0.62 * size : size}>
            {run}
          </tspan>
        )
      })}
    </text>
  )
}

// Molecules. `id` names the shades of the layer that they are drawn in, and `s` is about an atom's width.

const ATOM_R: Record<string, number> = { C: 0.58, O: 0.62, H: 0.4 }

/**
 * X serves every element that has no entry of its own. The keys become part of the gradient ids,
 * so AtomDefs and shadeOf must both go through this table.
 */
const SHADES: Record<string, readonly [inner: string, outer: string]> = {
  C: ["#6e7789", C_ATOM],
  O: ["#ff8e78", O_ATOM],
  H: ["#ffffff", "#e4ebe6"],
  X: ["#b6e09a", LEAF],
}

/**
 * Points to a gradient from AtomDefs, so an AtomDefs with the same id has to be in the document.
 * Steps places one with the id st, and its molecules and atoms use that id.
 */
const shadeOf = (id: string, element: string) => `url(#${id}-${element in SHADES ? element : "X"})`

/**
 * The gradients are measured relative to the shape they fill, so one per element fits atoms of any
 * radius. The centre lies up and to the left, which makes the light seem to come from there.
 */
function AtomDefs({ id }: { id: string }) {
  return (
    <defs>
      {Object.entries(SHADES).map(([key, [inner, outer]]) => (
        <radialGradient key={key} id={`${id}-${key}`} cx={0.35} cy={0.32} r={0.75}>
          <stop offset={0} stopColor={inner} />
          <stop offset={1} stopColor={outer} />
        </radialGradient>
      ))}
    </defs>
  )
}

type AtomProps = { id: string; el: string; x: number; y: number; s: number; opacity?: number }

function Atom({ id, el, x, y, s, opacity }: AtomProps) {
  const rim = el === "H" ? { stroke: "#8d9b93", strokeWidth: 2 } : { stroke: "rgba(0,0,0,.18)", strokeWidth: 1.5 }
  return <circle cx={x} cy={y} r={(ATOM_R[el] ?? 0.55) * s} fill={shadeOf(id, el)} opacity={opacity} {...rim} />
}

type BondProps = { x1: number; y1: number; x2: number; y2: number; s: number; double?: boolean }

function Bond({ x1, y1, x2, y2, s, double }: BondProps) {
  const length = Math.hypot(x2 - x1, y2 - y1)
  const [nx, ny] = [(-(y2 - y1) / length) * 0.1 * s, ((x2 - x1) / length) * 0.1 * s]
  return (
    <g stroke="#9aa59e" strokeWidth={(double ? 0.09 : 0.11) * s} strokeLinecap="round">
      {(double ? [1, -1] : [0]).map(k => (
        <line key={k} x1={x1 + k * nx} y1={y1 + k * ny} x2={x2 + k * nx} y2={y2 + k * ny} />
      ))}
    </g>
  )
}

/**
 * Positions are in units of s, from the centre of the molecule. Scale shrinks the atom alone, not
 * its distance from the centre.
 */
type Ball = readonly [element: string, x: number, y: number, scale?: number]
/**
 * Bonds hold indexes into balls, so reordering the balls means renumbering the bonds. One double
 * flag applies to all bonds of the shape.
 */
type Shape = { balls: readonly Ball[]; bonds: readonly (readonly [from: number, to: number])[]; double?: boolean }

/**
 * The first corner is at the top because of the -90, and the others follow clockwise, since y
 * grows downwards.
 */
const hexagon = (r: number) =>
  Array.from({ length: 6 }, (_, i) => [r * Math.cos((60 * i - 90) * DEG), r * Math.sin((60 * i - 90) * DEG)] as const)

/**
 * The radius must equal the one Molecule passes to Hexagon, 1.05 in units of s, or the atoms would
 * leave the corners of the drawn ring.
 */
const RING = /* @__PURE__ */ hexagon(1.05)

/**
 * In C6H12O6 the side carbon comes first, so corner i of the ring is ball i + 1, and the bond from
 * 6 to 0 ties the last corner to it. The ring's own edges are not listed as bonds, because
 * Molecule draws them as a polygon.
 */
const SHAPES: Record<string, Shape> = {
  CO2: {
    balls: [
      ["O", -1.15, 0],
      ["C", 0, 0],
      ["O", 1.15, 0],
    ],
    bonds: [
      [0, 1],
      [1, 2],
    ],
    double: true,
  },
  H2O: {
    balls: [
      ["O", 0, -0.12],
      ["H", -0.78, 0.6],
      ["H", 0.78, 0.6],
    ],
    bonds: [
      [0, 1],
      [0, 2],
    ],
  },
  O2: {
    balls: [
      ["O", -0.55, 0],
      ["O", 0.55, 0],
    ],
    bonds: [[0, 1]],
    double: true,
  },
  C6H12O6: {
    balls: [
      ["C", RING[5][0] - 0.2, RING[5][1] - 0.85, 0.75],
      ...RING.map(([x, y], i): Ball => [i ? "C" : "O", x, y, 0.8]),
    ],
    bonds: [[6, 0]],
  },
}

/** Of a formula without a shape of its own: a cluster of its atoms. */
function clusterOf(formula: string): Shape {
  // At most three atoms of each element, and six in all after the slice below, so large counts do
  // not swamp the picture. NH3 gives N, H, H, H.
  const elements = parseFormula(formula).flatMap(([element, count]) => Array<string>(Math.min(count, 3)).fill(element))
  const balls = elements.slice(0, 6).map((element, i): Ball => {
    // The first atom sits in the middle and the others around it, 2.4 radians apart, which gives
    // up to five of them separate places.
    const r = i ? 0.75 : 0
    return [element, r * Math.cos(2.4 * i), r * Math.sin(2.4 * i)]
  })
  return { balls, bonds: [] }
}

type MoleculeProps = {
  id: string
  formula: string
  x: number
  y: number
  s?: number
  angle?: number
  opacity?: number
}

function Molecule({ id, formula, x, y, s = 40, angle = 0, opacity }: MoleculeProps) {
  // An own-property check, so a formula typed as a word such as constructor does not pick up
  // something inherited from Object.
  const { balls, bonds, double } = Object.hasOwn(SHAPES, formula) ? SHAPES[formula] : clusterOf(formula)
  return (
    <g transform={`translate(${x} ${y}) rotate(${angle})`} opacity={opacity}>
      {formula === "C6H12O6" && <Hexagon r={1.05 * s} width={0.14 * s} />}
      {bonds.map(([a, b]) => {
        // Bonds are drawn before the atoms so that the atoms cover their ends. Coordinates are
        // relative to the centre, as the group around them does the moving and turning.
        const ends = { x1: balls[a][1] * s, y1: balls[a][2] * s, x2: balls[b][1] * s, y2: balls[b][2] * s }
        return <Bond key={`${a}-${b}`} {...ends} s={s} double={double} />
      })}
      {balls.map(([el, bx, by, scale = 1], i) => (
        <Atom key={i} id={id} el={el} x={bx * s} y={by * s} s={scale * s} />
      ))}
    </g>
  )
}

function Hexagon({ r, width }: { r: number; width: number }) {
  // Each corner is a pair, which turns into "x,y" when joined, the form that points expects.
  const points = hexagon(r).join(" ")
  return <polygon points={points} fill={SUN_SOFT} stroke={SUGAR} strokeWidth={width} strokeLinejoin="round" />
}

type TokenProps = { x: number; y: number; s?: number; opacity?: number }

/**
 * The ring's radius of 1.5 s leaves room for the pair inside, which reaches 0.55 + 0.62 = 1.17 s
 * from the centre.
 */
function O2Bubble({ id, x, y, s = 18, opacity }: TokenProps & { id: string }) {
  return (
    <g opacity={opacity}>
      <circle
        cx={x}
        cy={y}
        r={1.5 * s}
        fill="#fff"
        fillOpacity={0.5}
        stroke={OXY}
        strokeOpacity={0.45}
        strokeWidth={2}
      />
      <Molecule id={id} formula="O2" x={x} y={y} s={s} />
    </g>
  )
}

/** A sugar molecule from afar. */
function SugarHex({ x, y, s = 24, opacity }: TokenProps) {
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <Hexagon r={s} width={Math.max(2, 0.16 * s)} />
    </g>
  )
}

function Bolt({ x, y, s = 22, opacity }: TokenProps) {
  // A flat list of x and y in turn, six corners in units of s.
  const zigzag = [0.12, -0.75, -0.42, 0.1, -0.06, 0.1, -0.14, 0.75, 0.42, -0.14, 0.06, -0.14].map(v => v * s)
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <circle r={1.05 * s} fill={SUN2} stroke={SUN} strokeWidth={2.5} />
      <polygon points={zigzag.join(" ")} fill={ENERGY_TEXT} />
    </g>
  )
}

// The plant

type SunProps = { x: number; y: number; r?: number; t?: number; opacity?: number }

/**
 * The motion depends on t alone, with no state kept between frames, so a frame looks the same in
 * whatever order frames are rendered. The rays turn 12 degrees a second, and their tips move
 * between 1.5 r and 1.74 r, each a little out of step with its neighbour.
 */
function Sun({ x, y, r = 70, t = 0, opacity }: SunProps) {
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <circle r={2.1 * r} fill={SUN_SOFT} opacity={0.55} />
      <g transform={`rotate(${12 * t})`} stroke={SUN} strokeWidth={0.13 * r} strokeLinecap="round">
        {Array.from({ length: 12 }, (_, i) => (
          <line key={i} y1={-1.25 * r} y2={-r * (1.62 + 0.12 * Math.sin(3 * t + i))} transform={`rotate(${30 * i})`} />
        ))}
      </g>
      <circle r={r} fill={SUN2} stroke={SUN} strokeWidth={0.08 * r} />
    </g>
  )
}
// end of kit

const BODY = { cx: 960, cy: 500, rx: 800, ry: 345 }
/**
 * Shared by Wheel, by the label at its centre and by the height at which EnergyStream arrives. The
 * other streams around it have fixed end points near its rim and must be moved along with it.
 */
const WHEEL = { x: 1390, y: 520, r: 150 }
/**
 * The centres of the stacks. Their x values serve as React keys and must differ. The oxygen and
 * energy streams pick a stack with i % 3, so a fourth one would get no particles until that is
 * changed, and WaterStream ends at fixed coordinates below the first.
 */
const GRANA = [
  [430, 560],
  [620, 470],
  [800, 580],
] as const

/**
 * Works out all the times first and then draws everything as a function of t. To retime a step,
 * change its cue or fallback here, not the stream that shows it.
 */
function Steps(props: SceneInput) {
  const { t, start, at } = cues(props)
  const s0 = start(0, 0.4)
  // Each fallback hangs on the start before it, so a missing sentence still follows the real
  // timing of the previous one. With no sentences at all the starts are 0.4, 3.4 and 10.8 seconds.
  const s1 = start(1, s0 + 3)
  const s2 = start(2, s1 + 7.4)
  const [lightCues, darkCues] = [list(props, "lightCues"), list(props, "darkCues")]
  // The order of a cue list carries its meaning: entry 0 is the split, 1 the oxygen, 2 the energy.
  // Without any narration these fall on 6, 7.2 and 8.4 seconds.
  const splitT = at(lightCues[0] ?? "", s1 + 2.6)
  const oxygenT = at(lightCues[1] ?? "", s1 + 3.8)
  const energyT = at(lightCues[2] ?? "", s1 + 5)
  const cycleT = at(darkCues[0] ?? "", s2 + 1.6)
  const co2T = at(darkCues[1] ?? "", s2 + 4.2)
  const sugarT = at(darkCues[2] ?? "", s2 + 5.6)
  // Together with the 0.1 inside arrived, each half starts to light up 0.2 seconds before its
  // sentence and is full 0.25 seconds after it.
  const [light, dark] = [arrived(t, s1 - 0.1), arrived(t, s2 - 0.1)]
  const body = sm((t - 0.05) / 0.7)
  // Entry 0 belongs to the left half and entry 1 to the right. These are captions only: the
  // molecules in the streams have their formulas written into the code and do not follow a changed
  // label.
  const [inLabels, outLabels] = [list(props, "inLabels"), list(props, "outLabels")]
  // The order is the order of painting. Stacks and wheel come before the streams that touch them,
  // so particles pass in front, and the titles come after the whole SVG to lie on top of the
  // membrane.
  return (
    <PaperStage input={props}>
      <Svg>
        <AtomDefs id="st" />
        <Body opacity={body} />
        <Sun x={150} y={120} r={58} t={t} opacity={0.4 + 0.6 * light} />
        <g opacity={0.75 * light} stroke={SUN} strokeWidth={5} strokeDasharray="14 12" strokeDashoffset={-60 * t}>
          {GRANA.map(([x, y]) => (
            <line key={x} x1={200} y1={170} x2={x - 70} y2={y - 30} />
          ))}
        </g>
        {GRANA.map(([x, y], i) => (
          <Granum key={x} x={x} y={y} glow={light * (0.6 + 0.4 * Math.sin(3 * t + i))} s={0.5 + 0.5 * body} />
        ))}
        <WaterStream t={t} from={s1} splitT={splitT} opacity={light} />
        <Chem x={120} y={742} formula={inLabels[0] ?? ""} size={40} color={WATER} opacity={light} />
        <OxygenStream t={t} from={oxygenT} />
        <Chem x={90} y={370} formula={outLabels[0] ?? ""} size={44} color={OXY} opacity={arrived(t, oxygenT)} />
        <EnergyStream t={t} from={energyT} />
        <Tag
          x={1000}
          y={330}
          text={txt(props, "energyLabel")}
          size={36}
          color={ENERGY_TEXT}
          bg={SUN_SOFT}
          opacity={arrived(t, energyT) * (1 - sm((t - s2 - 0.3) / 0.5))}
        />
        <g opacity={dark}>
          <Wheel turn={Math.max(0, t - s2) * (60 + 60 * sm((t - cycleT) / 0.6))} />
          <Tag x={1310} y={742} text={txt(props, "darkNote")} size={32} color={MUTED} />
          <Label x={WHEEL.x} y={534} size={40} weight={900} anchor="middle" color={SUGAR_TEXT} room={210}>
            {txt(props, "cycleLabel")}
          </Label>
        </g>
        <Co2Stream t={t} from={co2T} />
        <Chem x={1760} y={250} formula={inLabels[1] ?? ""} size={40} color={CO2C} opacity={arrived(t, co2T)} />
        <SugarStream t={t} from={sugarT} />
        <g opacity={arrived(t, sugarT)}>
          <SugarHex x={1770} y={690} s={34} />
          <Label x={1814} y={704} size={40} weight={900} color={SUGAR_TEXT}>
            {outLabels[1] ?? ""}
          </Label>
        </g>
      </Svg>
      {[light, dark].map((on, i) => (
        <StageTitle key={i} props={props} i={i} shown={out3((t - s0 - 0.4 - 0.4 * i) / 0.5)} on={on} />
      ))}
    </PaperStage>
  )
}

function Body({ opacity }: { opacity: number }) {
  // The names in BODY are those of the SVG attributes, so it can be spread straight into the
  // ellipse. The smaller ellipse inside makes the border look double, and the first one, larger
  // and 12 lower, acts as a shadow.
  const { cx, cy, rx, ry } = BODY
  return (
    <g opacity={opacity}>
      <ellipse cx={cx} cy={cy + 12} rx={rx + 14} ry={ry + 14} fill="rgba(43,107,57,.08)" />
      <ellipse {...BODY} fill="#d5edb0" stroke={LEAF_DARK} strokeWidth={8} />
      <ellipse
        cx={cx}
        cy={cy}
        rx={rx - 22}
        ry={ry - 20}
        fill="#eef8dc"
        stroke={LEAF}
        strokeWidth={3}
        strokeOpacity={0.6}
      />
      <line
        x1={cx + 40}
        y1={cy - ry + 50}
        x2={cx + 40}
        y2={cy + ry - 50}
        stroke={LEAF_DARK}
        strokeWidth={3}
        strokeDasharray="10 12"
        opacity={0.35}
      />
    </g>
  )
}

/**
 * Everything is drawn around 0, 0, so the stack grows from its own centre while Steps raises s
 * from 0.5 to 1. The discs are 22 high at steps of 28, which leaves gaps of 6.
 */
function Granum({ x, y, glow, s }: { x: number; y: number; glow: number; s: number }) {
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`}>
      <ellipse rx={90} ry={110} fill={SUN2} opacity={0.45 * glow} />
      {Array.from({ length: 6 }, (_, j) => (
        <rect
          key={j}
          x={-62}
          y={-84 + 28 * j}
          width={124}
          height={22}
          rx={11}
          fill={LEAF}
          stroke={LEAF_DARK}
          strokeWidth={2.5}
        />
      ))}
    </g>
  )
}

/** Water comes to the first stack, rests below it, and once it is split there its atoms fly apart. */
function WaterStream({ t, from, splitT, opacity }: { t: number; from: number; splitT: number; opacity: number }) {
  return [0, 1, 2].map(i => {
    // A round takes 1 / 0.3, about 3.3 seconds, and the thirds keep the three molecules about 1.1
    // seconds apart.
    const k = phase(t, from, 0.3, i / 3)
    // Reaches 1 when k is about 0.71, so the molecule has stopped moving before the split starts
    // at 0.72.
    const way = clamp(1.4 * k)
    const [x, y] = [mix(170, 400, way), mix(800, 710, way)]
    // Before splitT this stays 0 and the water fades out whole at the end of its round. Afterwards
    // the split runs from k = 0.72 to 0.92, overlapping the fade that loopAlpha begins at 0.85.
    const split = t > splitT ? clamp((k - 0.72) / 0.2) : 0
    // In degrees: the rocking widens from 4 to 14 to each side once splitting is under way.
    const rocking = Math.sin(9 * t + i) * (t > splitT ? 14 : 4)
    return (
      <g key={i} opacity={loopAlpha(k) * opacity}>
        {split < 0.05 ? (
          <Molecule id="st" formula="H2O" x={x} y={y} s={22} angle={rocking} />
        ) : (
          <>
            <Atom id="st" el="O" x={x - 4} y={y - 30 * split} s={22} />
            {[-1, 1].map(side => {
              // The hydrogens move from about 32 to 70 units out and vanish as split reaches 1,
              // while the oxygen rises by 30 and is left to the fade of the whole group.
              const away = side * (30 + 40 * split)
              return <Atom key={side} id="st" el="H" x={x + away} y={y + 20} s={22} opacity={1 - split} />
            })}
          </>
        )}
      </g>
    )
  })
}

/**
 * Both are in seconds on the scene's clock; from is when the stream's word falls.
 */
type StreamProps = { t: number; from: number }

function OxygenStream({ t, from }: StreamProps) {
  return Array.from({ length: 5 }, (_, i) => {
    const k = phase(t, from, 0.3, i / 5)
    // Five bubbles share three stacks, so the first two stacks send out two each and the last one.
    const [x, y] = GRANA[i % 3]
    const height = mix(y - 40, 420 + 40 * (i % 3), k) + 18 * Math.sin(7 * k + i)
    // The second factor holds the stream back until its word. The offset alone would let particles
    // show early: with 0.8, k turns positive 0.8 / 0.3, about 2.7 seconds, before from.
    const opacity = loopAlpha(k) * arrived(t, from)
    return <O2Bubble key={i} id="st" x={mix(x - 60, 70, k)} y={height} s={14} opacity={opacity} />
  })
}

function EnergyStream({ t, from }: StreamProps) {
  return Array.from({ length: 6 }, (_, i) => {
    const k = phase(t, from, 0.32, i / 6)
    const [x, y] = GRANA[i % 3]
    // Three lanes lead to heights 460, 520 and 580 at the wheel. The sine lifts the path by up to
    // 60 half way and is 0 at both ends, so start and goal stay exact.
    const height = mix(y, WHEEL.y + 60 * ((i % 3) - 1), k) - 60 * Math.sin(Math.PI * k)
    return <Bolt key={i} x={mix(x + 70, 1250, k)} y={height} s={18} opacity={loopAlpha(k) * arrived(t, from)} />
  })
}

function Co2Stream({ t, from }: StreamProps) {
  return Array.from({ length: 4 }, (_, i) => {
    const k = phase(t, from, 0.3, i / 4)
    // The lanes start 90 apart at the right edge and close to 20 apart at x = 1510, just inside
    // the rim of the wheel at 1540.
    const place = { x: mix(1840, 1510, k), y: mix(250 + 90 * i, 480 + 20 * i, k) }
    const opacity = loopAlpha(k) * arrived(t, from)
    return <Molecule key={i} id="st" formula="CO2" {...place} s={20} angle={160 * k} opacity={opacity} />
  })
}

function SugarStream({ t, from }: StreamProps) {
  return Array.from({ length: 4 }, (_, i) => {
    const k = phase(t, from, 0.28, i / 4)
    const opacity = loopAlpha(k) * arrived(t, from)
    // The path ends at 1770, 690, where Steps draws the larger resting hexagon, so each small one
    // fades out on top of it.
    return <SugarHex key={i} x={mix(1450, 1770, k)} y={mix(650, 690, k)} s={22} opacity={opacity} />
  })
}

/**
 * Turn is in degrees, clockwise. Steps draws the label in the middle outside this group, so it
 * stays upright while the wheel turns.
 */
function Wheel({ turn }: { turn: number }) {
  const { x, y, r } = WHEEL
  // Takes radians, and gives points relative to the hub because the group has already been moved
  // to WHEEL.
  const on = (radius: number, angle: number) => `${radius * Math.cos(angle)} ${radius * Math.sin(angle)}`
  return (
    <g transform={`translate(${x} ${y}) rotate(${turn})`}>
      <circle r={r} fill="#fff" fillOpacity={0.6} stroke={SUGAR} strokeWidth={5} />
      {[0, 120, 240].map(start => {
        // Each arc covers 75 degrees and leaves 45 free before the next, where its arrowhead goes,
        // 0.2 radians or about 11 degrees long. The flags 0 0 1 in the path mean the short way
        // round, clockwise; an arc of more than 180 degrees would need the first of the two flags
        // set.
        const [a, b] = [(start + 20) * DEG, (start + 95) * DEG]
        return (
          <g key={start}>
            <path
              d={`M${on(r, a)}A${r} ${r} 0 0 1 ${on(r, b)}`}
              fill="none"
              stroke={SUGAR}
              strokeWidth={14}
              strokeLinecap="round"
            />
            <path d={`M${on(r + 22, b)}L${on(r - 22, b)}L${on(r, b + 0.2)}Z`} fill={SUGAR} />
          </g>
        )
      })}
      {[60, 180, 300].map(angle => (
        <circle key={angle} cx={r * Math.cos(angle * DEG)} cy={r * Math.sin(angle * DEG)} r={14} fill={C_ATOM} />
      ))}
    </g>
  )
}

/** Pale at first, and in its full colour from when it is told of. It covers the membrane behind it. */
function StageTitle({ props, i, shown, on }: { props: SceneInput; i: number; shown: number; on: number }) {
  const pill = { padding: "8px 30px", borderRadius: 40, color: "#fff", letterSpacing: 3 }
  // The blend starts at 0.7, so a title that is not yet its turn is muted but already has its hue,
  // and reaches the full colour when on is 1. The index i also picks the place, the digit and the
  // texts from lists of two, so it must be 0 or 1.
  const background = blend("#dbe3c8", [LEAF, SUGAR][i], 0.7 + 0.3 * on)
  return (
    <div
      style={{ position: "absolute", left: [300, 1080][i], width: 620, top: 196, textAlign: "center", opacity: shown }}
    >
      <span style={{ display: "inline-block", fontSize: 44, fontWeight: 900, lineHeight: 1.2, ...pill, background }}>
        {`${"①②"[i]} ${list(props, "stepNames")[i] ?? ""}`}
      </span>
      <div style={{ marginTop: 8, fontSize: 36, fontWeight: 700, color: MUTED }}>
        {list(props, "stepPlaces")[i] ?? ""}
      </div>
    </div>
  )
}

export default function PsSteps(props: SceneInput) {
  return <Steps {...props} />
}
