// Into the leaf: a lens that goes down to one chloroplast, and the plant with all that goes in and comes out.

export const meta = {
  title: "走进叶片",
  description: "镜头从叶片一路放大到叶绿体（zoom），再看什么进叶子（in）、什么从叶子出来（out）。",
  params: {
    part: "zoom、in 或 out",
    zoomTitle: { label: "放大的标题", type: "text", default: "越放越大", maxLength: 8 },
    levelNames: {
      label: "三级的名字",
      type: "list",
      default: ["叶片", "细胞", "叶绿体"],
      min: 3,
      max: 3,
      maxLength: 6,
    },
    levelSizes: {
      label: "三级有多大",
      type: "list",
      default: ["长约 6 厘米", "约 0.05 毫米", "约 0.007 毫米"],
      min: 3,
      max: 3,
      maxLength: 10,
    },
    zoomCues: {
      label: "放大卡点词",
      type: "list",
      default: ["放大一看", "再放大", "叶绿体"],
      min: 3,
      max: 3,
      maxLength: 6,
      help: "依次是：看见细胞、走近一个细胞、叶绿体的名字",
    },
    viewWidths: {
      label: "镜头里有多宽",
      type: "list",
      default: ["5 厘米", "0.3 毫米", "0.06 毫米", "0.008 毫米"],
      min: 4,
      max: 4,
      maxLength: 8,
    },
    viewWord: { label: "宽度的写法", type: "text", default: "宽 {w}", maxLength: 10, help: "{w} 换成宽度" },
    chloroTag: { label: "叶绿体的标签", type: "text", default: "叶绿体", maxLength: 6 },
    kitchen: { label: "大标签", type: "text", default: "植物的厨房", maxLength: 8 },
    kitchenCue: { label: "大标签卡点词", type: "text", default: "厨房", maxLength: 6 },
    inTitle: { label: "进来的标题", type: "text", default: "进来的", maxLength: 6 },
    inNames: { label: "进来的三样", type: "list", default: ["二氧化碳", "水", "阳光"], min: 3, max: 3, maxLength: 5 },
    inFormulas: { label: "前两样的化学式", type: "list", default: ["CO2", "H2O"], min: 2, max: 2, maxLength: 8 },
    inNotes: {
      label: "三样怎么进来",
      type: "list",
      default: ["从气孔钻进来", "由根吸上来", "照在叶片上"],
      min: 3,
      max: 3,
      maxLength: 12,
    },
    inCues: {
      label: "进来的卡点词",
      type: "list",
      default: ["二氧化碳", "导管", "能量"],
      min: 3,
      max: 3,
      maxLength: 6,
      help: "依次是：分子飞进气孔、水沿导管上升、能量到齐",
    },
    energyNote: { label: "能量的说明", type: "text", default: "用光来加工", maxLength: 10 },
    plantLabels: {
      label: "植物上的标签",
      type: "list",
      default: ["气孔", "导管", "根", "叶绿体"],
      min: 4,
      max: 4,
      maxLength: 6,
    },
    outTitle: { label: "出来的标题", type: "text", default: "出来的", maxLength: 6 },
    outNames: { label: "出来的两样", type: "list", default: ["糖", "氧气"], min: 2, max: 2, maxLength: 5 },
    outFormulas: { label: "两样的化学式", type: "list", default: ["C6H12O6", "O2"], min: 2, max: 2, maxLength: 10 },
    outNotes: {
      label: "两样去哪里",
      type: "list",
      default: ["顺着茎送到全身", "从气孔飘进空气"],
      min: 2,
      max: 2,
      maxLength: 12,
    },
    outCues: {
      label: "出来的卡点词",
      type: "list",
      default: ["做出了糖", "从气孔"],
      min: 2,
      max: 2,
      maxLength: 6,
      help: "依次是：糖送往全身、氧气离开气孔",
    },
  },
}

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneComponent, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The drawings below count in this space, except for those inside the lens, whose origin is the
 * centre of the lens.
 */
const W = 1920
const H = 1080

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Used for arrivals: most of the way is covered early, 0.875 at half time. Values before and after
 * the beat are clamped, so no caller has to check whether it has begun.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * A straight blend that runs on beyond both ends if p does, so p has to be clamped before.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  // A React hook, so cues may not be called conditionally. Flow reaches it twice in a render,
  // directly and through flowBeats, in the same order each time.
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // Asks whether any sentence carries word times. If so, cues are taken as they are; if not, they
  // are moved back to the first sound.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // undefined means that the phrase was not found, or that it was empty. In both cases the
    // fallback is returned without a lag, since it derives from start(), which has added one.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // The fallback keeps a scene running without narration: in Zoom the sections then begin at
    // 0.4, 2.6 and 9.1 seconds.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // A text that was emptied on purpose remains empty; the default replaces a value that is no
  // string.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * An empty list counts as not given, so the default takes its place. A list that is merely too
 * short is returned as it is, which is why readers write names[i] ?? "".
 */
function list({ params }: SceneInput, key: string): string[] {
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return (lists.find(one => one.length) ?? []).map(String)
}

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  // A missing part becomes the text "undefined", which is no key, and so leads to the first part
  // like any unknown name. hasOwn keeps inherited names such as toString from being taken for a
  // part.
  const asked = String(input.params.part)
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

/**
 * part is a bare string and has no default property, so asking for it gives undefined, as does an
 * unknown key.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // Fits the whole picture and centres it. In a square frame of 1080 the factor is 0.5625, and
  // 236.25 pixels remain above and below.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  // At the full size no transform is set at all; otherwise the shift assumes that the scale starts
  // from the upper left corner.
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

/**
 * The viewBox equals the size of the element, so layers laid over each other, such as the two in
 * Flow, line up unit by unit.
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
  // Spreading the string walks by whole characters, so a character made of two code units counts
  // once. 约 0.05 毫米 has 3 wide and 6 narrow characters: 3 + 6 × 0.56 = 6.36 sizes, or 229 at size
  // 36, within its room of 270.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
  return Math.min(size, room / width)
}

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

/**
 * Measures children as text, so numbers must be turned into strings first, as Levels does. The rim
 * is painted before the fill and leaves the letters at full weight; here it sets the chloroplast's
 * name off from the leaf.
 */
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
const EDGE = "rgba(46,110,60,.22)"
const LEAF = "#3e9b4f"
const LEAF2 = "#79c25d"
const LEAF3 = "#a9da7c"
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
/**
 * Carbon dioxide has this grey for its frame and its formula, next to the blue of water.
 */
const CO2C = "#56606f"
const SOIL = "#b07c52"
const C_ATOM = "#3b4352"
const O_ATOM = "#e2513b"

const DEG = Math.PI / 180

/** Goes a tenth too far, and comes back. */
function outBack(v: number): number {
  // Overshoots to about 1.1 and settles at 1; at v = 0 the terms 1 - 2.7 + 1.7 cancel out, so a
  // scaled thing starts from nothing.
  const left = clamp(v) - 1
  return 1 + 2.7 * left ** 3 + 1.7 * left ** 2
}

/** How far something has come that begins just before its word. */
const arrived = (t: number, at: number, seconds = 0.45) => out3((t - at + 0.1) / seconds)

/** Where a particle of a stream is on its way: from 0 to 1, again and again, and negative before the stream begins. */
const phase = (t: number, from: number, rate: number, offset: number) => ((t - from) * rate + offset) % 1

/** A particle comes and goes softly, and is not there before its stream. */
const loopAlpha = (k: number, out = 0.15) => sm(k / 0.12) * sm((1 - k) / out)

// The ground

function PaperStage({ children, sun = 1, input }: { children: ReactNode; sun?: number; input: SceneInput }) {
  // The paper colour covers the whole frame and also the bars beside the picture; the inner div
  // clips what is drawn beyond 1920 × 1080.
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
  // Besides the boxes of Tag, this tells Row where a name ends and its formula can begin.
  // Estimates slightly on the wide side keep the two from touching.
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

/**
 * The box is built from the estimated width plus 0.6 sizes of margin on either side. The anchor
 * moves the box, and the text is then centred in it.
 */
function Tag({ x, y, text, color = LEAF_DARK, bg = PANEL, size = 30, opacity = 1, ...rest }: TagProps) {
  const { anchor = "middle", textColor = color } = rest
  const width = textWidth(text, size) + 1.2 * size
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

type DartProps = {
  from: readonly [x: number, y: number]
  to: readonly [x: number, y: number]
  /** What a curved one bends towards. */
  by?: readonly [x: number, y: number]
  color?: string
  width?: number
  head?: number
  opacity?: number
  dash?: string
  /** How much of it is drawn. */
  p?: number
}

function Dart({ from, to, by, color = INK, width = 5, head = 20, opacity = 1, dash, p = 1 }: DartProps) {
  const q = clamp(p)
  // A head of full size on a shaft of almost no length would look like a stray triangle.
  if (q <= 0.01) return null
  // Without a bend of its own the curve has it in the middle, which makes it straight. The arrow
  // in the summary of Outputs is such a case.
  const bend = by ?? [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]
  // The first part of a curve is a curve too: its own bend and end lie on the lines between the whole one's points.
  const between = (a: readonly number[], b: readonly number[]) => [mix(a[0], b[0], q), mix(a[1], b[1], q)]
  const turn = between(from, bend)
  // turn and tip are the bend and the end of the part drawn so far. For a straight arrow from 1560
  // to 1700 at q = 0.5, turn is at 1595 and tip at 1630.
  const tip = between(turn, between(bend, to))
  const angle = Math.atan2(tip[1] - turn[1], tip[0] - turn[0])
  const [ux, uy] = [Math.cos(angle), Math.sin(angle)]
  // The shaft ends where the head begins, a head's length before the tip, so its round cap is
  // hidden under the triangle.
  const neck = [tip[0] - head * ux, tip[1] - head * uy]
  const side = (w: number) => `${neck[0] - w * uy} ${neck[1] + w * ux}`
  return (
    <g opacity={opacity}>
      <path
        d={`M${from.join(" ")}Q${turn.join(" ")} ${neck.join(" ")}`}
        fill="none"
        stroke={color}
        strokeWidth={width}
        strokeLinecap="round"
        strokeDasharray={dash}
      />
      <path d={`M${tip.join(" ")}L${side(0.55 * head)}L${side(-0.55 * head)}Z`} fill={color} />
    </g>
  )
}

// Formulas

/** The elements of a formula in their order, each with its number of atoms. */
function parseFormula(formula: string): [element: string, count: number][] {
  // Serves the clusters for formulas without a drawn shape. Missing digits mean one atom: CO2
  // gives C 1 and O 2.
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
  // A coefficient stays joined to the letters that follow it, so that it is not lowered; the
  // figures after that form runs of their own.
  const runs = formula.match(/^\d*\D*|\d+|\D+/g) ?? []
  let lowered = 0
  return (
    <text x={x} y={y} fontSize={size} fontWeight={weight} fill={color} opacity={opacity} textAnchor={anchor}>
      {runs.map((run, i) => {
        const depth = i && /^\d/.test(run) ? 0.24 * size : 0
        // The shift counts from the previous run, so the letter after a lowered figure needs the
        // negative amount to get back to the baseline.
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

const SHADES: Record<string, readonly [inner: string, outer: string]> = {
  C: ["#6e7789", C_ATOM],
  O: ["#ff8e78", O_ATOM],
  H: ["#ffffff", "#e4ebe6"],
  X: ["#b6e09a", LEAF],
}

/**
 * Refers to a gradient by its id in the document. The id given here must match that of an
 * AtomDefs, or the atom has no shade to use.
 */
const shadeOf = (id: string, element: string) => `url(#${id}-${element in SHADES ? element : "X"})`

/**
 * Ids count for the whole document, not for one svg. The two layers of Flow therefore define their
 * shades under different ids.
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

/**
 * The radius is a share of s: an oxygen at s = 20 has 12.4, a hydrogen 8. Hydrogen is almost
 * white, so it has a darker rim than the others.
 */
function Atom({ id, el, x, y, s, opacity }: AtomProps) {
  const rim = el === "H" ? { stroke: "#8d9b93", strokeWidth: 2 } : { stroke: "rgba(0,0,0,.18)", strokeWidth: 1.5 }
  return <circle cx={x} cy={y} r={(ATOM_R[el] ?? 0.55) * s} fill={shadeOf(id, el)} opacity={opacity} {...rim} />
}

type BondProps = { x1: number; y1: number; x2: number; y2: number; s: number; double?: boolean }

/**
 * Divides by the length, so the two ends may not coincide. The resulting offset is at a right
 * angle to the bond: at s = 20 the lines of a double bond run 2 units to either side of the
 * middle.
 */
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

type Ball = readonly [element: string, x: number, y: number, scale?: number]
/**
 * The numbers in bonds point into balls. Coordinates are multiplied by s when drawn, so a shape
 * works at any size.
 */
type Shape = { balls: readonly Ball[]; bonds: readonly (readonly [from: number, to: number])[]; double?: boolean }

/**
 * Corner 0 points straight up, and the others follow clockwise in steps of 60°.
 */
const hexagon = (r: number) =>
  Array.from({ length: 6 }, (_, i) => [r * Math.cos((60 * i - 90) * DEG), r * Math.sin((60 * i - 90) * DEG)] as const)

/**
 * Computed while the module loads, so DEG and hexagon must stand above it. The annotation tells
 * bundlers that the call may be dropped if its result is unused.
 */
const RING = /* @__PURE__ */ hexagon(1.05)

/**
 * The keys must equal the formula text letter for letter, or clusterOf draws the molecule. In the
 * sugar, ball 0 is the one outside the ring and ring corners 0 to 5 are balls 1 to 6, so the bond
 * [6, 0] leads from corner 5 to it.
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
  // Caps an element at three atoms and the cluster at six. A text without any capital letter gives
  // no balls, and nothing is drawn.
  const elements = parseFormula(formula).flatMap(([element, count]) => Array<string>(Math.min(count, 3)).fill(element))
  const balls = elements.slice(0, 6).map((element, i): Ball => {
    // The first atom takes the centre, and the rest go round it at a distance of 0.75, each turned
    // 2.4 radians further.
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

/**
 * Painted from back to front: the sugar's hexagon, then bonds, then atoms, so that the ends of
 * bonds vanish under the balls. The hexagon's radius of 1.05 s equals that of RING, which puts the
 * atoms on its corners.
 */
function Molecule({ id, formula, x, y, s = 40, angle = 0, opacity }: MoleculeProps) {
  const { balls, bonds, double } = Object.hasOwn(SHAPES, formula) ? SHAPES[formula] : clusterOf(formula)
  return (
    <g transform={`translate(${x} ${y}) rotate(${angle})`} opacity={opacity}>
      {formula === "C6H12O6" && <Hexagon r={1.05 * s} width={0.14 * s} />}
      {bonds.map(([a, b]) => {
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
  // Joining the pairs turns each into x,y and puts spaces between them, which is the form that
  // points expects.
  const points = hexagon(r).join(" ")
  return <polygon points={points} fill={SUN_SOFT} stroke={SUGAR} strokeWidth={width} strokeLinejoin="round" />
}

type TokenProps = { x: number; y: number; s?: number; opacity?: number }

/**
 * The molecule reaches (0.55 + 0.62) s = 1.17 s from the middle and so stays inside the bubble of
 * 1.5 s.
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

function Drop({ x, y, s = 16, opacity }: TokenProps) {
  // The origin is the centre of the round part: a half circle of radius s closes the drop below,
  // and the tip is 1.3 s above. A path that is followed thus runs through the belly of the drop.
  const path = `M0 ${-1.3 * s}C${0.35 * s} ${-0.8 * s} ${s} ${-0.5 * s} ${s} 0A${s} ${s} 0 0 1 ${-s} 0C${-s} ${-0.5 * s} ${-0.35 * s} ${-0.8 * s} 0 ${-1.3 * s}Z`
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <path d={path} fill={WATER} stroke="#fff" strokeOpacity={0.6} strokeWidth={2} />
    </g>
  )
}

function Bolt({ x, y, s = 22, opacity }: TokenProps) {
  // Six corners as a flat row of x and y in turn. Separated by spaces alone, the twelve numbers
  // are read as pairs.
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
 * t turns the rays by 12° a second, and the i inside the sine makes them lengthen and shorten one
 * after another. Without t the sun stands still.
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

type LeafProps = { x: number; y: number; len?: number; angle?: number; color?: string; opacity?: number; grow?: number }

/** Where a pair of side veins leaves the midrib, and how far out it goes. */
const VEINS = [
  [0.25, 0.72],
  [0.45, 0.72],
  [0.65, 0.42],
]

/** It stands on its stalk's end, and points to the right at an angle of 0. */
function Leaf({ x, y, len = 200, angle = 0, color = LEAF2, opacity, grow = 1 }: LeafProps) {
  // The other measures derive from L, so a growing leaf keeps its proportions; below one unit it
  // is left out.
  const L = len * clamp(grow)
  if (L < 1) return null
  const w = 0.3 * L
  // Gives the two control points of one edge. For a length of 400, w is 120 and the points are
  // (100, ∓144) and (300, ∓126), which makes the leaf bulge by about 101 in the middle. The
  // outline goes out along one edge and back along the other, so the second pair is used in
  // reverse.
  const edge = (side: 1 | -1) => [0.25 * L, 1.2 * w * side, 0.75 * L, 1.05 * w * side]
  const [ax, ay, bx, by] = edge(-1)
  const [cx, cy, dx, dy] = edge(1)
  return (
    <g transform={`translate(${x} ${y}) rotate(${angle})`} opacity={opacity} fill="none" strokeLinecap="round">
      <path
        d={`M0 0C${ax} ${ay} ${bx} ${by} ${L} 0C${dx} ${dy} ${cx} ${cy} 0 0Z`}
        fill={color}
        stroke={LEAF_DARK}
        strokeOpacity={0.5}
        strokeWidth={Math.max(1.5, 0.012 * L)}
      />
      <line x2={0.95 * L} stroke={LEAF_DARK} strokeWidth={Math.max(1.5, 0.016 * L)} opacity={0.55} />
      {VEINS.flatMap(([k, reach]) =>
        [-w * reach, w * reach].map(side => (
          <path
            key={`${k}${side}`}
            d={`M${k * L} 0Q${(k + 0.08) * L} ${0.7 * side} ${(k + 0.17) * L} ${side}`}
            stroke={LEAF_DARK}
            strokeOpacity={0.4}
            strokeWidth={Math.max(1, 0.009 * L)}
          />
        )),
      )}
    </g>
  )
}

type ChloroplastProps = {
  x: number
  y: number
  rx?: number
  ry?: number
  angle?: number
  /** How much of the inside is seen. */
  detail?: number
  opacity?: number
  stacks?: number
}

function Chloroplast({ x, y, rx = 120, ry = 60, angle = 0, detail = 1, opacity, ...rest }: ChloroplastProps) {
  // At least two stacks, because the spacing below divides by n - 1.
  const n = Math.max(2, Math.round(rest.stacks ?? 5))
  const grana = Array.from({ length: n }, (_, i) => {
    const isOdd = i % 2 === 1
    // Stacks spread evenly over 0.62 of the half width and sit alternately high and low. With rx =
    // 120 and five of them they stand at -74.4, -37.2, 0, 37.2 and 74.4.
    return { gx: mix(-0.62, 0.62, i / (n - 1)) * rx, gy: (isOdd ? 0.18 : -0.16) * ry, discs: isOdd ? 5 : 4 }
  })
  return (
    <g transform={`translate(${x} ${y}) rotate(${angle})`} opacity={opacity}>
      <ellipse rx={rx} ry={ry} fill="#cfe9a6" stroke={LEAF_DARK} strokeWidth={Math.max(2, 0.03 * rx)} />
      <ellipse
        rx={0.93 * rx}
        ry={0.86 * ry}
        fill="#e3f3c4"
        stroke={LEAF}
        strokeOpacity={0.6}
        strokeWidth={Math.max(1.2, 0.015 * rx)}
      />
      <g opacity={detail}>
        {grana.slice(1).map(({ gx, gy }, i) => {
          // slice(1) moves the indexes by one, so grana[i] is the stack before the current one.
          // The thread leaves its right edge and ends at the left edge of the next, 0.085 rx from
          // either middle, with a slight sag.
          const { gx: fromX, gy: fromY } = grana[i]
          const start = `M${fromX + 0.085 * rx} ${fromY}`
          const bend = `Q${fromX + 0.2 * rx} ${fromY + 0.25 * ry}`
          const path = `${start}${bend} ${gx - 0.085 * rx} ${gy}`
          return <path key={i} d={path} fill="none" stroke={LEAF} strokeWidth={Math.max(1, 0.02 * rx)} />
        })}
        {grana.flatMap(({ gx, gy, discs }, i) =>
          Array.from({ length: discs }, (_, j) => (
            <rect
              key={`${i}-${j}`}
              x={gx - 0.085 * rx}
              y={gy + (0.17 * j - 0.36) * ry}
              width={0.17 * rx}
              height={0.13 * ry}
              rx={0.06 * ry}
              fill={LEAF}
              stroke={LEAF_DARK}
              strokeWidth={Math.max(0.8, 0.008 * rx)}
            />
          )),
        )}
      </g>
    </g>
  )
}

/** White text on a pill, made smaller where it would not fit. */
function Pill(props: { x: number; y: number; width: number; height: number; size: number; text: string }) {
  const { x, y, width, height, size, text } = props
  // The height is taken off the width because the round ends, half the height each, should stay
  // free of text. A pill of 620 × 124 leaves 496, and five characters at 58 fit without shrinking.
  const type = fitted(size, text, width - height)
  return (
    <g transform={`translate(${x} ${y})`}>
      <rect x={-width / 2} y={-height / 2} width={width} height={height} rx={height / 2} fill={LEAF} />
      <Label x={0} y={0.35 * type} size={type} weight={900} spacing={type / 10} anchor="middle" color="#fff">
        {text}
      </Label>
    </g>
  )
}
// end of kit

// The lens

const LENS = { x: 700, y: 478, r: 378 }
/**
 * The pictures are drawn to match this factor: the cells are 108 wide in one level and a single
 * cell is 600 in the next, and the chosen chloroplast with rx 52 becomes 312, close to the 330 of
 * the last. A new factor would need new sizes there.
 */
const ZOOM = 6
/** The chloroplast that the lens goes on into. */
const CHOSEN = { x: 150, y: -196, angle: -18 }
/** The spot of each level that is in the middle of the lens when the next one has come. */
const FOCUS = [
  [40, -60],
  [0, 0],
  [CHOSEN.x, CHOSEN.y],
  [0, 0],
]

/**
 * A background square round the origin. The inner levels use 1.2 lens radii, so the ground still
 * covers the lens when they stand at scale 1.
 */
const Field = ({ half, fill }: { half: number; fill: string }) => (
  <rect x={-half} y={-half} width={2 * half} height={2 * half} fill={fill} />
)

/**
 * Coordinates count from the centre of the lens. The second dot at (40, -60) is the point in FOCUS
 * on which this level closes in.
 */
function WholeLeaf() {
  return (
    <>
      <Field half={LENS.r} fill="#eef7dc" />
      <Leaf x={-360} y={300} len={900} angle={-36} />
      {[
        [-120, 40],
        [40, -60],
        [150, -180],
      ].map(([x, y]) => (
        <circle key={x} cx={x} cy={y} r={5} fill={LEAF_DARK} opacity={0.35} />
      ))}
    </>
  )
}

function Cells({ t }: { t: number }) {
  return (
    <>
      <Field half={1.2 * LENS.r} fill="#d9eeb8" />
      {Array.from({ length: 63 }, (_, i) => {
        // Nine cells to a row and seven rows, numbered from -3 to 3, so that cell 31 lies at (0,
        // 0), where the lens goes on.
        const row = Math.floor(i / 9) - 3
        // Every other row is shifted by half a pitch of 118, like bricks. For negative odd rows
        // the remainder is -1, which also counts as true.
        const x = 118 * ((i % 9) - 4) + (row % 2 ? 59 : 0)
        return (
          <g key={i} transform={`translate(${x} ${128 * row})`}>
            <rect
              x={-54}
              y={-59}
              width={108}
              height={118}
              rx={26}
              fill="#eef8dd"
              stroke={LEAF_DARK}
              strokeWidth={3}
              strokeOpacity={0.55}
            />
            {Array.from({ length: 7 }, (_, j) => {
              // Seven dots share the circle evenly. The term with i gives neighbouring cells
              // different positions, and t lets the dots drift by a quarter of a radian a second.
              const a = (2 * Math.PI * j) / 7 + 0.7 * i + 0.25 * t
              const place = `translate(${Math.cos(a) * 0.32 * 108} ${Math.sin(a) * 0.34 * 118}) rotate(${a / DEG})`
              return <ellipse key={j} rx={11} ry={7} fill={LEAF} transform={place} />
            })}
          </g>
        )
      })}
    </>
  )
}

/**
 * The order of drawing matters: wall, inner line, the pale middle and the round body come first,
 * then the drifting chloroplasts, then the chosen one with its glow, and its tag on top. glow and
 * tag are strengths from 0 to 1 that Zoom works out.
 */
function Cell({ t, glow, tag, name }: { t: number; glow: number; tag: number; name: string }) {
  return (
    <>
      <Field half={1.2 * LENS.r} fill="#d9eeb8" />
      <rect
        x={-300}
        y={-320}
        width={600}
        height={640}
        rx={90}
        fill="#f2fae6"
        stroke={LEAF_DARK}
        strokeWidth={10}
        strokeOpacity={0.55}
      />
      <rect
        x={-284}
        y={-304}
        width={568}
        height={608}
        rx={78}
        fill="none"
        stroke={LEAF}
        strokeWidth={3}
        strokeOpacity={0.5}
      />
      <ellipse cx={-20} cy={40} rx={170} ry={200} fill="#fff" opacity={0.65} />
      <circle cx={-170} cy={170} r={56} fill="#c7b8d8" stroke="#8c7aa6" strokeWidth={4} />
      {Array.from({ length: 15 }, (_, i) => {
        // The fraction of a lap grows by 0.018 a second, so a round takes about 56 seconds. The
        // remainder keeps it below 1.
        const a = 2 * Math.PI * ((i / 15 + 0.018 * t) % 1)
        const [x, y] = [225 * Math.cos(a), 245 * Math.sin(a)]
        // The chosen chloroplast stands still, as the lens needs a fixed target, but it lies close
        // to the track of the others. One that comes within 110 of it is left out, so none drifts
        // across it.
        if (Math.hypot(x - CHOSEN.x, y - CHOSEN.y) < 110) return null
        // A quarter turn added to the angle of the position lays the chloroplast along its track.
        const turned = a / DEG + 90
        return <Chloroplast key={i} x={x} y={y} rx={44} ry={24} angle={turned} detail={0.6} stacks={3} opacity={0.95} />
      })}
      <g transform={`translate(${CHOSEN.x} ${CHOSEN.y}) rotate(${CHOSEN.angle})`}>
        <ellipse rx={78} ry={50} fill={SUN2} opacity={0.55 * glow} />
        <Chloroplast x={0} y={0} rx={52} ry={29} detail={0.7} stacks={3} />
      </g>
      <g opacity={tag}>
        <line
          x1={CHOSEN.x + 40}
          y1={CHOSEN.y - 40}
          x2={CHOSEN.x + 110}
          y2={CHOSEN.y - 110}
          stroke={INK}
          strokeWidth={3}
        />
        <Tag x={260} y={-316} text={name} size={34} anchor="start" />
      </g>
    </>
  )
}

function InChloroplast({ t }: { t: number }) {
  return (
    <>
      <Field half={1.2 * LENS.r} fill="#f2fae6" />
      <Chloroplast x={0} y={0} rx={330} ry={190} angle={-8} />
      {Array.from({ length: 6 }, (_, i) => {
        // A particle crosses in four seconds, and the six are a sixth of the way apart. Its
        // opacity follows a half sine and is 0 at both ends, which hides the jump back to the
        // start.
        const k = phase(t, 0, 0.25, i / 6)
        const y = 150 * Math.sin(2 * Math.PI * k + i)
        return <circle key={i} cx={mix(-260, 260, k)} cy={y} r={6} fill={SUN} opacity={0.7 * Math.sin(Math.PI * k)} />
      })}
    </>
  )
}

/** What the lens shows at a level of magnification: each level grows out of the one before it. */
function levelAt(level: number, at: number) {
  // 0 means that this level is in full view, negative that it is still to come, positive that the
  // lens has gone beyond it. At level 1.5, for example, the cells are at 0.5 and the single cell
  // is at -0.5.
  const past = level - at
  // Levels outside this range would have opacity 0: a new one starts from nothing at -1, an old
  // one has faded by 0.75. Leaving them out saves drawing them.
  if (past <= -1 || past >= 1.2) return undefined
  // Powers keep two neighbours in a fixed ratio of 6 throughout. At level 1.5 the cells are scaled
  // by 2.45 and the single cell by 0.41, so 108 and 600 units both appear about 250 wide and blend
  // into each other.
  const scale = ZOOM ** past
  // The pan begins once the level is being left and is complete at 0.625, before the old picture
  // has quite faded.
  const pan = past > 0 ? sm(1.6 * past) : 0
  // A point v appears at scale × v, so this shift brings it to the centre as pan reaches 1. For
  // the chosen chloroplast at scale 6 the shift is (-900, 1176).
  const [x, y] = FOCUS[at].map(v => -scale * pan * v)
  return {
    opacity: past < 0 ? sm((past + 1) / 0.55) : 1 - sm(past / 0.75),
    transform: `translate(${x} ${y}) scale(${scale})`,
  }
}

/**
 * The beats add up to one number, level, and lens, scale text and list all read from it. Without
 * narration, the steps come at 4.2, 6.2 and 9.1 seconds, the tag at 7.8 and the big label at 10.3.
 */
function Zoom(props: SceneInput) {
  const { t, start, at } = cues(props)
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 2.2)
  const s2 = start(2, s1 + 6.5)
  const zoomCues = list(props, "zoomCues")
  const cellsT = at(zoomCues[0] ?? "", s1 + 1.6)
  const cellT = at(zoomCues[1] ?? "", s1 + 3.6)
  const tagT = at(zoomCues[2] ?? "", s1 + 5.2)
  const kitchenT = at(txt(props, "kitchenCue"), s2 + 1.2)
  // Each step adds a smooth 1, beginning 0.15 s before its beat and taking 0.95 s, so level runs
  // from 0 to 3. Steps that overlap simply add up, and the zoom does not jump. The last step
  // follows the third sentence, not a cue word.
  const level = [cellsT, cellT, s2].reduce((sum, step) => sum + sm((t - step + 0.15) / 0.95), 0)
  const leafIn = sm((t - 0.05) / 0.8)
  // Comes 0.4 s after the lens sets out for the single cell, and then breathes between 0.6 and 1.
  const glow = sm((t - cellT - 0.4) / 0.5) * (0.8 + 0.2 * Math.sin(3 * t))
  // The order is that of FOCUS and of the numbers passed to levelAt, so a level added here needs
  // its entry there. Those further in lie on top and fade in over the ones before.
  const views = [
    <WholeLeaf key="leaf" />,
    <Cells key="cells" t={t} />,
    <Cell key="cell" t={t} glow={glow} tag={out3((t - tagT + 0.1) / 0.4)} name={txt(props, "chloroTag")} />,
    <InChloroplast key="chloroplast" t={t} />,
  ]
  // Rounding changes the text halfway through a step: from level 0.5 on, the second width is
  // shown.
  const width = list(props, "viewWidths")[clamp(Math.round(level), 0, 3)] ?? ""
  // An emptied pattern falls back to the bare width. The width is given as a function because a
  // replacement string would treat signs such as $& specially.
  const view = (txt(props, "viewWord") || "{w}").replace("{w}", () => width)
  return (
    <PaperStage input={props}>
      <Svg>
        <clipPath id="lens">
          <circle r={LENS.r} />
        </clipPath>
        <g transform={`translate(${LENS.x} ${LENS.y})`}>
          <circle cy={10} r={LENS.r + 18} fill="rgba(40,80,40,.1)" />
          <g clipPath="url(#lens)" opacity={leafIn}>
            <Field half={LENS.r} fill="#eef7dc" />
            {views.map((one, i) => {
              // Undefined for levels out of range, in which case nothing is rendered; otherwise
              // the opacity and the transform for the group.
              const shown = levelAt(level, i)
              return (
                shown && (
                  <g key={i} {...shown}>
                    {one}
                  </g>
                )
              )
            })}
          </g>
          <g fill="none" opacity={leafIn}>
            <circle r={LENS.r} stroke={LEAF_DARK} strokeWidth={14} />
            <circle r={LENS.r + 9} stroke="#fff" strokeWidth={4} opacity={0.8} />
          </g>
        </g>
        <g opacity={leafIn}>
          <rect x={550} y={826} width={300} height={58} rx={29} fill={LEAF_DARK} />
          <Label x={700} y={866} size={30} weight={800} anchor="middle" color="#fff" room={260}>
            {view}
          </Label>
          <Label x={1210} y={232} size={40} weight={700} color={MUTED}>
            {txt(props, "zoomTitle")}
          </Label>
        </g>
        <Levels
          props={props}
          level={level}
          shown={[leafIn, out3((t - cellsT + 0.1) / 0.4), out3((t - tagT + 0.1) / 0.4)]}
        />
        <g
          opacity={out3((t - kitchenT + 0.1) / 0.5)}
          transform={`translate(1510 790) scale(${0.8 + 0.2 * outBack((t - kitchenT + 0.1) / 0.5)})`}
        >
          <Pill x={0} y={0} width={620} height={124} size={58} text={txt(props, "kitchen")} />
        </g>
      </Svg>
    </PaperStage>
  )
}

function Levels({ props, level, shown }: { props: SceneInput; level: number; shown: readonly number[] }) {
  const [names, sizes] = [list(props, "levelNames"), list(props, "levelSizes")]
  // The lens has four views but the list three rows: the field of cells and the single cell,
  // levels 1 and 2, share the second row. Hence the borders at 0.5 and 2.5, halfway through the
  // steps that change the row.
  const active = level < 0.5 ? 0 : level < 2.5 ? 1 : 2
  // Takes one row for each value in shown. p is both its opacity and how far it has slid in from
  // 40 units to the right; the dotted line below it waits for the next row to appear.
  return shown.map((p, i) => {
    const isActive = i === active
    const frame = isActive
      ? { fill: "#fff", stroke: LEAF, strokeWidth: 4 }
      : { fill: PANEL, stroke: EDGE, strokeWidth: 2 }
    return (
      <g key={i} opacity={p} transform={`translate(${(1 - p) * 40} ${330 + 132 * i})`}>
        {i < 2 && (
          <line
            x1={1252}
            y1={30}
            x2={1252}
            y2={100}
            stroke={LEAF}
            strokeWidth={4}
            strokeDasharray="4 8"
            opacity={0.6 * shown[i + 1]}
          />
        )}
        <rect x={1200} y={-52} width={620} height={104} rx={24} {...frame} />
        <circle cx={1252} r={22} fill={isActive ? LEAF : "#cfe3a8"} />
        <Label x={1252} y={10} size={28} weight={800} anchor="middle" spacing={0} color="#fff">
          {String(i + 1)}
        </Label>
        <Label x={1296} y={15} size={44} weight={800} color={isActive ? LEAF_DARK : INK} room={230}>
          {names[i] ?? ""}
        </Label>
        <Label x={1790} y={13} size={36} anchor="end" color={MUTED} room={270}>
          {sizes[i] ?? ""}
        </Label>
      </g>
    )
  })
}

// The plant: what goes in and what comes out

const BIG_LEAF = { x: 470, y: 430, len: 400, angle: -18 }

/** The point at the fraction u of the big leaf's midrib, `side` pixels below it. */
function leafPoint(u: number, side: number): [x: number, y: number] {
  // Turns the point (len × u, side) by the leaf's angle and adds its foot. For u = 0.5 and side =
  // -6 that is (470 + 190.2 - 1.9, 430 - 61.8 - 5.7), about (658, 362). If BIG_LEAF is moved,
  // whatever is derived from here follows.
  const [cos, sin] = [Math.cos(BIG_LEAF.angle * DEG), Math.sin(BIG_LEAF.angle * DEG)]
  return [BIG_LEAF.x + cos * BIG_LEAF.len * u - sin * side, BIG_LEAF.y + sin * BIG_LEAF.len * u + cos * side]
}

type Points = readonly (readonly [x: number, y: number])[]

/**
 * The place on the big leaf where the streams meet: light, gas and water end here, and sugar
 * starts here. It is computed at load, after BIG_LEAF and DEG.
 */
const KITCHEN = /* @__PURE__ */ leafPoint(0.5, -6)
const STOMA = /* @__PURE__ */ leafPoint(0.6, 150)
const SUN_AT = [150, 150] as const
/**
 * x is the distance from the foot of the stem at 470, while y is a position on the stage.
 */
const ROOTS: Points = [
  [-150, 880],
  [-60, 905],
  [40, 900],
  [140, 880],
]
/**
 * Starts at a root tip, 470 - 60 = 410 at a height of 905, climbs inside the stem and turns into
 * the leaf. The points before the last are fixed numbers, so they have to be adjusted by hand if
 * the stem moves.
 */
const XYLEM: Points = [[410, 905], [466, 760], [464, 600], [466, 436], KITCHEN]
const SUGAR_WAY: Points = [KITCHEN, [476, 440], [478, 760], [510, 890]]
/**
 * Three ways that begin at heights of 480, 590 and 700 on the right, draw together before the
 * stoma and pass through it to the chloroplast.
 */
const CO2_WAYS = /* @__PURE__ */ [0, 1, 2].map(
  (i): Points => [[930, 480 + 110 * i], [STOMA[0] + 40, STOMA[1] + 50 + 20 * i], STOMA, KITCHEN],
)

/** The point at the fraction k of a way. */
function along(points: Points, k: number): { x: number; y: number } {
  // Speed depends on true length, so a particle moves evenly over long and short pieces alike. A
  // way needs at least two points.
  const lengths = points.slice(1).map(([x, y], i) => Math.hypot(x - points[i][0], y - points[i][1]))
  let left = clamp(k) * lengths.reduce((sum, length) => sum + length, 0)
  let i = 0
  // Uses up whole pieces until the rest falls within one. The ways have (0, 0), (100, 0), (100,
  // 300) and k = 0.5: of 200 units the first piece takes 100, and the other 100 are a third of the
  // second, at (100, 100). The limit keeps a rounding remainder from running past the last piece.
  while (i < lengths.length - 1 && left > lengths[i]) left -= lengths[i++]
  const p = clamp(left / lengths[i])
  return { x: mix(points[i][0], points[i + 1][0], p), y: mix(points[i][1], points[i + 1][1], p) }
}

/** All beats of both parts. What belongs to the other part has long come, or never comes. */
function flowBeats(props: SceneInput, isIn: boolean) {
  // Without narration the three sentences begin at 0.4, 4.8 and 8.8 seconds.
  const { start, at } = cues(props)
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 4.4)
  const s2 = start(2, s1 + 4)
  const [inCues, outCues] = [list(props, "inCues"), list(props, "outCues")]
  // With -5 a thing has fully arrived in the first frame, and with 1e9 its opacity stays 0. Both
  // branches thus return the same keys, and the drawing needs no special case for beats of the
  // other part.
  const [before, never] = [-5, 1e9]
  return isIn
    ? {
        s0,
        co2: at(inCues[0] ?? "", s0 + 1.2),
        water: s1,
        vessel: at(inCues[1] ?? "", s1 + 2.2),
        sun: s2,
        energy: at(inCues[2] ?? "", s2 + 2.4),
        sugar: never,
        oxygen: never,
        bubbles: never,
      }
    : {
        s0,
        ...{ co2: before, water: before, vessel: before, sun: before, energy: before },
        sugar: at(outCues[0] ?? "", s0 + 1.6),
        oxygen: s1,
        bubbles: at(outCues[1] ?? "", s1 + 2) - 0.6,
      }
}

type Beats = ReturnType<typeof flowBeats>

/**
 * Draws both parts from one set of beats. The plant and its streams form the lower layer, the list
 * on the right the upper one. In the part on outputs the inputs go on flowing, but fainter.
 */
function Flow({ props, isIn }: { props: SceneInput; isIn: boolean }) {
  const { t } = cues(props)
  const beats = flowBeats(props, isIn)
  // The second layer adds an r to it. Inputs, Outputs and Products write the finished ids inr,
  // outr and out themselves, so a change here has to be made there too.
  const id = isIn ? "in" : "out"
  const [kx, ky] = KITCHEN
  const formulas = list(props, "inFormulas")
  const dim = isIn ? 1 : 0.55
  // While the inputs are explained, parts of the plant appear shortly before they are mentioned;
  // for the outputs the plant is complete from the start.
  const show = isIn
    ? {
        stoma: arrived(t, beats.co2 - 0.4),
        vessel: arrived(t, beats.vessel - 0.3),
        kitchen: arrived(t, beats.s0 - 0.2),
      }
    : { stoma: 1, vessel: 1, kitchen: 1 }
  return (
    <PaperStage input={props}>
      <Svg>
        <AtomDefs id={id} />
        <Sun x={SUN_AT[0]} y={SUN_AT[1]} r={62} t={t} opacity={0.55 + 0.45 * arrived(t, beats.sun)} />
        <Plant t={t} labels={list(props, "plantLabels")} show={show} />
        <g opacity={arrived(t, beats.sun) * dim}>
          <line
            x1={210}
            y1={210}
            x2={kx - 40}
            y2={ky - 30}
            stroke={SUN}
            strokeWidth={4}
            strokeDasharray="12 14"
            opacity={0.7}
          />
          {Array.from({ length: 5 }, (_, i) => {
            // This stream counts from second 0, not from its beat, so it is already in full flow
            // when the group around it fades in.
            const k = phase(t, 0, 0.55, i / 5)
            const { x, y } = along([SUN_AT, [kx - 30 + 12 * i, ky - 20]], k)
            return <circle key={i} cx={x} cy={y} r={10} fill={SUN} opacity={loopAlpha(k)} />
          })}
        </g>
        {t > beats.co2 - 0.1 &&
          Array.from({ length: 6 }, (_, n) => {
            const i = n % 3
            // Six molecules share three ways, two on each. The extra 0.5 puts the second of a pair
            // half a trip behind, and the thirds keep the ways out of step. A trip takes 3.3
            // seconds.
            const k = phase(t, beats.co2, 0.3, i / 3 + (n < 3 ? 0 : 0.5))
            const place = along(CO2_WAYS[i], k)
            // Before the stream begins, k can be negative; loopAlpha then gives 0, and along holds
            // the molecule at the start of its way. At the end of a trip it has faded, so the
            // return is not seen.
            const opacity = loopAlpha(k) * arrived(t, beats.co2) * dim
            const angle = 200 * k + 40 * i
            return (
              <Molecule key={n} id={id} formula={formulas[0] ?? ""} {...place} s={20} angle={angle} opacity={opacity} />
            )
          })}
        {t > beats.water - 0.1 &&
          Array.from({ length: 6 }, (_, i) => {
            // Six drops follow each other at equal distances, and one needs about 4.5 seconds from
            // root to leaf.
            const k = phase(t, beats.water, 0.22, i / 6)
            return <Drop key={i} {...along(XYLEM, k)} s={14} opacity={loopAlpha(k) * arrived(t, beats.water) * dim} />
          })}
        {isIn ? (
          <Bolt x={kx + 98} y={ky - 66} s={24} opacity={arrived(t, beats.energy)} />
        ) : (
          <Products t={t} beats={beats} />
        )}
      </Svg>
      <Svg>
        <AtomDefs id={`${id}r`} />
        {isIn ? <Inputs props={props} beats={beats} /> : <Outputs props={props} beats={beats} />}
      </Svg>
    </PaperStage>
  )
}

/** Sugar goes down the stem, oxygen out of the stoma. */
function Products({ t, beats }: { t: number; beats: Beats }) {
  // Drawn by Flow for the outputs alone, which is why the bubbles can use the fixed id out. The
  // line along the stem marks the sugar's route beneath its tokens.
  return (
    <>
      <line
        x1={478}
        y1={440}
        x2={480}
        y2={760}
        stroke={SUGAR}
        strokeWidth={6}
        opacity={0.6 * arrived(t, beats.sugar)}
      />
      {Array.from({ length: 5 }, (_, i) => {
        // A trip takes five seconds, with the five tokens a second apart.
        const k = phase(t, beats.sugar, 0.2, i / 5)
        return <SugarHex key={i} {...along(SUGAR_WAY, k)} s={17} opacity={loopAlpha(k) * arrived(t, beats.sugar)} />
      })}
      {Array.from({ length: 6 }, (_, i) => {
        const k = phase(t, beats.bubbles, 0.28, i / 6)
        // A drift of 190 to the right with a small sway; i shifts the sway from bubble to bubble.
        // Together with the rise of 260 below, the bubbles leave the stoma up and outwards.
        const x = STOMA[0] + 30 + 190 * k + 16 * Math.sin(8 * k + i)
        const y = STOMA[1] + 10 - 260 * k + 30 * (i % 3)
        return <O2Bubble key={i} id="out" x={x} y={y} s={13} opacity={loopAlpha(k) * arrived(t, beats.bubbles)} />
      })}
    </>
  )
}

type PlantProps = { t: number; labels: readonly string[]; show: { stoma: number; vessel: number; kitchen: number } }

/**
 * The leaves are drawn over the stem so that their stalks cover it, and the labels come last. The
 * order of labels is fixed: stoma, vessel, root, chloroplast; the root shares the visibility of
 * the vessel.
 */
function Plant({ t, labels, show }: PlantProps) {
  const [[kx, ky], [sx, sy]] = [KITCHEN, STOMA]
  return (
    <g>
      <rect x={60} y={760} width={860} height={158} rx={20} fill={SOIL} opacity={0.85} />
      <path d="M60 760Q490 734 920 760Z" fill="#9ccc6f" />
      <g fill="none" strokeLinecap="round">
        {ROOTS.map(([dx, y]) => (
          <path
            key={dx}
            d={`M470 760Q${470 + 0.4 * dx} ${(760 + y) / 2 + 10} ${470 + dx} ${y}`}
            stroke="#e7d2b0"
            strokeWidth={8}
          />
        ))}
        <path d="M470 760C458 600 480 410 470 290" stroke={LEAF_DARK} strokeWidth={26} />
        <path d="M466 764C454 600 476 410 466 310" stroke={WATER} strokeWidth={6} opacity={0.75 * show.vessel} />
      </g>
      <Leaf x={470} y={560} len={260} angle={196} color={LEAF3} />
      <Leaf x={470} y={300} len={170} angle={-118} />
      <Leaf {...BIG_LEAF} />
      <g opacity={show.kitchen}>
        <circle cx={kx} cy={ky} r={56} fill={SUN_SOFT} opacity={0.75 + 0.25 * Math.sin(3 * t)} />
        <Chloroplast x={kx} y={ky} rx={46} ry={26} angle={-18} detail={0.8} stacks={3} />
        <Label x={kx} y={ky - 68} size={34} weight={800} anchor="middle" color={LEAF_DARK} halo={LEAF3}>
          {labels[3] ?? ""}
        </Label>
      </g>
      <g opacity={show.stoma}>
        <line x1={sx} y1={sy - 92} x2={sx} y2={sy - 24} stroke={LEAF_DARK} strokeWidth={3} strokeDasharray="4 5" />
        <Stoma x={sx} y={sy} open={0.6 + 0.4 * Math.sin(2 * t)} />
        <Label x={sx - 44} y={sy + 12} size={36} weight={800} anchor="end" color={LEAF_DARK}>
          {labels[0] ?? ""}
        </Label>
      </g>
      <g opacity={show.vessel}>
        <Label x={436} y={650} size={36} weight={800} anchor="end" color={WATER}>
          {labels[1] ?? ""}
        </Label>
        <Label x={650} y={872} size={36} weight={800} color="#fff6e6">
          {labels[2] ?? ""}
        </Label>
      </g>
    </g>
  )
}

/** A pair of cells round a pore in the leaf's skin. */
function Stoma({ x, y, s = 30, open }: { x: number; y: number; s?: number; open: number }) {
  // The pore breathes but does not close: Plant passes 0.2 to 1 for open, so at s = 30 the half
  // height goes from 4.9 to 10.2. The lines of the two cells bend with it.
  const gap = s * (0.12 + 0.22 * open)
  return (
    <g transform={`translate(${x} ${y})`}>
      <ellipse rx={1.05 * s} ry={0.72 * s} fill={LEAF2} stroke={LEAF_DARK} strokeWidth={2.5} />
      <ellipse rx={0.62 * s} ry={gap} fill="#2a4a33" />
      {[-2.6, 2.6].map(side => (
        <path
          key={side}
          d={`M${-0.9 * s} 0Q0 ${side * gap} ${0.9 * s} 0`}
          fill="none"
          stroke={LEAF_DARK}
          strokeWidth={2}
          opacity={0.6}
        />
      ))}
    </g>
  )
}

// The lists beside the plant

function Inputs({ props, beats }: { props: SceneInput; beats: Beats }) {
  const { t } = cues(props)
  const [names, notes, formulas] = [list(props, "inNames"), list(props, "inNotes"), list(props, "inFormulas")]
  // An absent formula becomes an empty text, for which Row writes none and Molecule draws no
  // atoms.
  const [gas, liquid] = [formulas[0] ?? "", formulas[1] ?? ""]
  // What the three rows have in common; they stand 150 apart at 330, 480 and 630.
  const row = (i: number) => ({ y: 330 + 150 * i, name: names[i] ?? "", note: notes[i] ?? "" })
  return (
    <>
      <Label x={1000} y={200} size={56} weight={900} color={LEAF_DARK} opacity={arrived(t, beats.s0 - 0.3)}>
        {txt(props, "inTitle")}
      </Label>
      <Row {...row(0)} p={arrived(t, beats.co2 - 0.2)} lit={t < beats.water} accent={CO2C} formula={gas}>
        <Molecule id="inr" formula={gas} x={0} y={0} s={24} />
      </Row>
      <Row
        {...row(1)}
        p={arrived(t, beats.water)}
        lit={t >= beats.water && t < beats.sun}
        accent={WATER}
        formula={liquid}
      >
        <Molecule id="inr" formula={liquid} x={0} y={-4} s={28} />
      </Row>
      <Row {...row(2)} p={arrived(t, beats.sun)} lit={t >= beats.sun} accent={SUN}>
        <Sun x={0} y={0} r={20} t={t} />
      </Row>
      <g opacity={arrived(t, beats.energy)}>
        <rect x={1000} y={730} width={820} height={96} rx={24} fill={SUN_SOFT} stroke={SUN} strokeWidth={2.5} />
        <Bolt x={1070} y={778} />
        <Chem x={1150} y={792} formula={gas} size={40} color={CO2C} anchor="start" />
        <Label x={1260} y={792} size={40} weight={800} color={MUTED}>
          +
        </Label>
        <Chem x={1300} y={792} formula={liquid} size={40} color={WATER} anchor="start" />
        <Label x={1440} y={792} size={36} weight={800} color={ENERGY_TEXT} room={350}>
          {txt(props, "energyNote")}
        </Label>
      </g>
    </>
  )
}

/**
 * A strip at the top recalls what went in, using the input parameters, so both parts show the same
 * formulas. The two rows below take turns in being highlighted: the first until the oxygen beat,
 * the second from then on.
 */
function Outputs({ props, beats }: { props: SceneInput; beats: Beats }) {
  const { t } = cues(props)
  const [names, notes, formulas] = [list(props, "outNames"), list(props, "outNotes"), list(props, "outFormulas")]
  const [solid, gas] = [formulas[0] ?? "", formulas[1] ?? ""]
  const inputs = list(props, "inFormulas")
  return (
    <>
      <g opacity={0.85}>
        <rect x={1000} y={128} width={820} height={92} rx={22} fill={PANEL} stroke={EDGE} strokeWidth={2} />
        <Label x={1036} y={188} weight={800} color={MUTED} room={96}>
          {txt(props, "inTitle")}
        </Label>
        <Chem x={1150} y={190} formula={inputs[0] ?? ""} size={40} color={CO2C} anchor="start" />
        <Chem x={1296} y={190} formula={inputs[1] ?? ""} size={40} color={WATER} anchor="start" />
        {[1262, 1410].map(x => (
          <Label key={x} x={x} y={188} size={36} color={MUTED}>
            ·
          </Label>
        ))}
        <Sun x={1468} y={174} r={16} t={t} />
        <Dart from={[1560, 174]} to={[1700, 174]} color={LEAF} width={6} />
        <Chloroplast x={1760} y={174} rx={42} ry={24} detail={0.8} stacks={3} />
      </g>
      <Label x={1000} y={320} size={56} weight={900} color={SUGAR} opacity={arrived(t, beats.s0 - 0.3)}>
        {txt(props, "outTitle")}
      </Label>
      <Row
        y={450}
        name={names[0] ?? ""}
        note={notes[0] ?? ""}
        p={arrived(t, beats.sugar - 0.3)}
        lit={t < beats.oxygen}
        accent={SUGAR}
        formula={solid}
        formulaColor={SUGAR_TEXT}
      >
        <Molecule id="outr" formula={solid} x={0} y={4} s={26} />
      </Row>
      <Row
        y={610}
        name={names[1] ?? ""}
        note={notes[1] ?? ""}
        p={arrived(t, beats.oxygen)}
        lit={t >= beats.oxygen}
        accent={OXY}
        formula={gas}
      >
        <Molecule id="outr" formula={gas} x={0} y={0} s={28} />
      </Row>
    </>
  )
}

/**
 * children is the picture and must be drawn around (0, 0), since Row moves it to its place on the
 * left. formulaColor is for an accent too light for small type, as with sugar.
 */
type RowProps = {
  y: number
  p: number
  lit: boolean
  accent: string
  name: string
  note: string
  formula?: string
  formulaColor?: string
  children: ReactNode
}

/** One thing with its picture, its formula and where it comes from or goes to. */
function Row({ y, p, lit, accent, name, note, formula, formulaColor = accent, children }: RowProps) {
  // p fades the row in while it slides 50 units to the left. The formula stands 22 units behind
  // the estimated end of the name: four Chinese characters at 46 take 188, so it begins at 1150 +
  // 188 + 22 = 1360. The note is held to 320 units from the right edge and shrinks if longer.
  return (
    <g opacity={p} transform={`translate(${(1 - p) * 50} ${y})`}>
      <rect
        x={1000}
        y={-56}
        width={820}
        height={112}
        rx={26}
        fill={PANEL}
        stroke={accent}
        strokeOpacity={lit ? 0.75 : 0.35}
        strokeWidth={lit ? 3.5 : 2}
      />
      <g transform="translate(1070 0)">{children}</g>
      <Label x={1150} y={15} size={46} weight={800} color={INK}>
        {name}
      </Label>
      {formula && (
        <Chem
          x={1172 + textWidth(name, 46)}
          y={15}
          formula={formula}
          size={34}
          color={formulaColor}
          anchor="start"
          weight={700}
        />
      )}
      <Label x={1790} y={13} size={36} anchor="end" color={MUTED} room={320}>
        {note}
      </Label>
    </g>
  )
}

/**
 * Wrappers that fix isIn, so that both parts have the plain props of a scene. Defined outside of
 * PsLeaf, they stay the same components from render to render, and React does not mount them anew
 * for each frame.
 */
const In = (props: SceneInput) => <Flow props={props} isIn />
const Out = (props: SceneInput) => <Flow props={props} isIn={false} />

/**
 * zoom has to stay the first key, because Part falls back to it when part is missing or names
 * nothing known.
 */
export default function PsLeaf(props: SceneInput) {
  return <Part input={props} parts={{ zoom: Zoom, in: In, out: Out }} />
}
