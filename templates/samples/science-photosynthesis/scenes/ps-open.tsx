// The film's frame: the question what a tree is made of with the willow in its pot, the title, and the answer at the end.

export const meta = {
  title: "提问、片名与小结",
  description: "开场提问和柳树实验（hook）、片名（title），以及结尾的小结（recap）。",
  params: {
    part: "hook、title 或 recap",
    questionLines: {
      label: "问题",
      type: "list",
      default: ["一棵大树的木头，", "是从哪里来的？"],
      min: 1,
      max: 3,
      maxLength: 12,
      help: "一行一句，最后一行用强调色",
    },
    weightTag: { label: "大树的重量", type: "text", default: "5 吨木头", maxLength: 8 },
    answerNo: { label: "错的答案", type: "text", default: "泥土", maxLength: 6 },
    answerNoNote: { label: "错在哪里", type: "text", default: "几乎没有少", maxLength: 12 },
    answerYes: { label: "对的答案", type: "text", default: "空气", maxLength: 6 },
    answerYesNote: { label: "对在哪里", type: "text", default: "里面的二氧化碳", maxLength: 12 },
    noCue: { label: "错答案卡点词", type: "text", default: "泥土", maxLength: 6 },
    yesCue: { label: "对答案卡点词", type: "text", default: "空气", maxLength: 6 },
    gasFormula: { label: "气体的化学式", type: "text", default: "CO2", maxLength: 8, help: "飞进树冠的分子" },
    exTitle: {
      label: "实验标题",
      type: "text",
      default: "柳树实验 · 1648 年发表",
      maxLength: 18,
      help: "留空就没有实验，旁白两句即可",
    },
    exYears: { label: "实验几年", type: "number", default: 5, min: 1, max: 50, step: 1 },
    yearWord: { label: "年份的写法", type: "text", default: "第 {n} 年", maxLength: 8, help: "{n} 换成年数" },
    treeLabel: { label: "小树的名字", type: "text", default: "柳树", maxLength: 4 },
    treeFrom: { label: "小树开始有多重（千克）", type: "number", default: 2.3, step: 0.1 },
    treeTo: { label: "小树后来有多重（千克）", type: "number", default: 76.7, step: 0.1 },
    soilLabel: { label: "土的名字", type: "text", default: "泥土", maxLength: 4 },
    soilStart: { label: "土有多重（千克）", type: "number", default: 90.7, step: 0.1 },
    soilLoss: { label: "土少了多少（克）", type: "number", default: 57, step: 1 },
    soilLossWord: { label: "减少的写法", type: "text", default: "少了 {n} 克", maxLength: 12, help: "{n} 换成克数" },
    treeCue: { label: "树长成卡点词", type: "text", default: "七十六点七", maxLength: 6 },
    soilCue: { label: "土的卡点词", type: "text", default: "泥土只少了", maxLength: 6 },
    title1: { label: "片名", type: "text", default: "光合作用", maxLength: 8 },
    subtitle: { label: "副标题", type: "text", default: "叶子里的小厨房", maxLength: 16 },
    footnote: { label: "小字说明", type: "text", default: "分子和细胞都是示意图，大小不按同一比例", maxLength: 30 },
    recapIn: { label: "用到的三样", type: "list", default: ["阳光", "水", "二氧化碳"], min: 3, max: 3, maxLength: 5 },
    recapOut: { label: "做出的两样", type: "list", default: ["糖", "氧气"], min: 2, max: 2, maxLength: 5 },
    recapInIcons: {
      label: "用到的三样的图标",
      type: "list",
      default: ["sun", "drop", "CO2"],
      min: 3,
      max: 3,
      maxLength: 10,
      help: "sun、drop、sugar、cell、leaf，或一个化学式",
    },
    recapOutIcons: { label: "做出的两样的图标", type: "list", default: ["sugar", "O2"], min: 2, max: 2, maxLength: 10 },
    giftLabels: { label: "两张卡片", type: "list", default: ["呼吸的氧气", "吃的粮食"], min: 2, max: 2, maxLength: 8 },
    giftCues: { label: "卡片卡点词", type: "list", default: ["呼吸的氧气", "吃的粮食"], min: 2, max: 2, maxLength: 6 },
    closing: { label: "结束语", type: "text", default: "从一片叶子开始", maxLength: 8 },
    closingCue: { label: "结束语卡点词", type: "text", default: "都从一片", maxLength: 6 },
    closingSub: { label: "结束语下的小字", type: "text", default: "阳光把空气和水变成大树", maxLength: 16 },
  },
}

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneComponent, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The design size of the picture. Coordinates in the parts below are given in this 1920 × 1080
 * space, and intoFrame alone adapts it to the real frame, so positions must not be worked out from
 * props.width or props.height.
 */
const W = 1920
const H = 1080

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first, then slowing to a stop: halfway through its time it has already covered 1 - 0.5³
 * = 0.875 of the way. The clamp holds it at 0 before the start and at 1 afterwards, so callers can
 * pass raw time differences.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * The fraction p is not clamped here. A value outside 0 to 1 runs past a or b, so callers pass
 * fractions that are already eased or wrapped.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  // This calls a hook, so cues has to run unconditionally at the top of a component. Hook, Title,
  // Recap and Experiment each call it for themselves before they return anything.
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // One sentence with word timings is enough to switch the lag off for cue times. Without any,
  // 0.08 s is added to each cue time that is found. The sentence starts given by start() get the
  // lag in both cases.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    at(phrase: string, fallback: number, occurrence = 0): number {
      // An empty phrase skips the lookup, so clearing a cue field in the parameters means that the
      // beat uses its fallback time.
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      // The test is against undefined and not for truthiness, because a cue at second 0 is a valid
      // time. The fallback is returned as it is, without the lag.
      return spoken === undefined ? fallback : spoken + lag
    },
    start(i: number, fallback: number): number {
      // Narration may have fewer sentences than a part asks for. The index then yields undefined,
      // and the caller's fallback, usually reckoned from an earlier beat, keeps the order of the
      // scene.
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string counts as a value and stays empty. Hook relies on this: a cleared exTitle
  // drops the whole experiment. The default from meta steps in just for a missing value or one of
  // another type.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): string[] {
  // Candidates in order of preference: the given value, then the default. Anything that is not an
  // array is dropped here, so a bare string does not get split into characters.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  // The first list with entries wins, so an empty list from the user gives the default one. The
  // limits min and max from meta are not enforced here, which is why callers slice the result or
  // guard an index with an empty string.
  return (lists.find(one => one.length) ?? []).map(String)
}

function num({ params }: SceneInput, key: string): number {
  // Takes the first finite number among the given value and the default, and 0 if neither is one.
  // A given 0 is finite and therefore kept. Numeric strings are accepted too, since toNumber
  // converts them.
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  const asked = String(input.params.part)
  // Object.hasOwn keeps inherited names such as "toString" from counting as a part. A missing or
  // unknown value falls to the first key, so the order of the keys in PsOpen decides the default
  // scene.
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  // The part is rendered as a component and not called as a function, so its hooks belong to it
  // and not to Part.
  return <Asked {...input} />
}

/**
 * The defaults live once, in meta, and the readers above look them up by the same key. A key that
 * meta does not list gives undefined, which ends as an empty string, an empty list or 0.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
/**
 * Undefined and objects, arrays included, become NaN so that num moves on to the next candidate.
 * Without the object test, Number([]) would slip through as 0. Null is not caught by it and
 * converts to 0.
 */
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio makes the whole picture fit, and the rest of the frame is split evenly on
  // both sides. In a frame of 1080 × 1920 the fit is 0.5625, the picture is 607.5 high, and it is
  // moved down by (1920 - 607.5) / 2 = 656.25.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  // The offset is reckoned from the top left corner, so the scaling must start there too; the CSS
  // default, the centre, would shift the picture. At the design size no transform is needed.
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

/**
 * The viewBox equals the design size, so one SVG unit is one CSS pixel of the stage, and drawings
 * line up with the absolutely placed texts beside them.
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
  // The width in units of the type size. Spreading the string counts code points, so a character
  // outside the basic plane counts once and not as two halves. Letter spacing is not part of the
  // estimate.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
  // The size can shrink but does not grow beyond what was asked. A text of 30 Chinese characters
  // with a room of 900 gets 900 / 30 = 30 instead of 36. Empty text divides by 0, which gives
  // Infinity, and the asked size stays.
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
 * The text must be one string, because fitted measures it character by character. With a halo, the
 * stroke is painted before the fill, so the letters keep their full shape and just the outer half
 * of the rim shows. Without one, no stroke attributes are added.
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

/** Page text whose characters rise into place one after another. */
function Reveal({ text, p }: { text: string; p: number }) {
  // Split by code points, so that no character is torn in two when each gets a span of its own.
  const chars = [...text]
  return chars.map((char, i) => {
    // The progress is cut into as many slots as there are characters, plus three. Character i
    // moves while p goes from i / (n + 3) to (i + 1) / (n + 3). With four characters the last one
    // arrives between 3/7 and 4/7, so the text stands complete before p reaches 1.
    const q = clamp(p * (chars.length + 3) - i)
    const arrival = { opacity: sm(q), transform: `translateY(${(1 - out3(q)) * 16}px)` }
    // Transforms have no effect on plain inline elements, hence inline-block. In such a box a lone
    // space would collapse to no width, so it is replaced with a non-breaking one.
    return (
      <span key={i} style={{ display: "inline-block", ...arrival }}>
        {char === " " ? "\u00a0" : char}
      </span>
    )
  })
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
/**
 * The darker brother of SUGAR, for words in the sugar colour; the lighter one is used for shapes
 * and lines.
 */
const SUGAR_TEXT = "#a85f00"
const CO2C = "#56606f"
const SOIL = "#b07c52"
const SOIL2 = "#8d6040"
const TRUNK = "#8a5a3b"
const TRUNK2 = "#6e4630"
const OK = "#2f9a50"
const ERR = "#d8463a"
const C_ATOM = "#3b4352"
/**
 * The same value as OXY, so the balls in a molecule match the oxygen arrow, card and label. Change
 * the two together.
 */
const O_ATOM = "#e2513b"

const DEG = Math.PI / 180

/** Goes a tenth too far, and comes back. */
function outBack(v: number): number {
  // Both ends are exact: 1 - 2.7 + 1.7 = 0 at the start and 1 at the end. The peak of about 1.1
  // lies near v = 0.58. A caller that uses it as a size has to allow for that extra tenth.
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
  // The last stop is the same yellow with an alpha of 0, so the glow thins out without changing
  // its hue on the way.
  const glow = "rgba(255,226,120,.55) 0%, rgba(255,236,160,.22) 22%, rgba(255,236,160,0) 42%"
  // The outer box covers the real frame with the paper colour, so the margins around a scaled
  // picture do not stay bare. The inner box clips, because Svg lets its content overflow and
  // molecules or leaves could otherwise show in those margins.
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
  // An estimate for sizing a box around a text, with factors a little larger than those in fitted.
  // The border also lies elsewhere: anything beyond Latin-1 counts as wide here, so a sign like ≈
  // takes 1.02 of the size.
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
  // The text plus 0.6 of the type size as padding on either side. For "≈ 5 吨木头" at size 40 the
  // estimate is 5.82 × 40 = 232.8, and the box becomes 280.8 wide.
  const width = textWidth(text, size) + 1.2 * size
  // The anchor tells which point of the box x stands for. The text itself is centred in the box in
  // each case, so an error in the estimated width is shared by both sides.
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
  // A dart of almost no length has no usable direction, and its head, which does not scale with p,
  // would sit at the start before the drawing begins.
  if (q <= 0.01) return null
  // Without a bend the control point is the midpoint, which makes the curve a straight line, so
  // straight and curved darts share one path.
  const bend = by ?? [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]
  // The first part of a curve is a curve too: its own bend and end lie on the lines between the whole one's points.
  const between = (a: readonly number[], b: readonly number[]) => [mix(a[0], b[0], q), mix(a[1], b[1], q)]
  // This splits a quadratic curve at q. From x = 1432 to 1530 with q = 0.5, the bend is 1481, turn
  // is 1456.5, the point on the second half is 1505.5, and the tip lands at 1481, halfway along.
  const turn = between(from, bend)
  const tip = between(turn, between(bend, to))
  // At its end a quadratic curve runs in the direction from its control point to its end point, so
  // the head follows the bend while the dart is growing.
  const angle = Math.atan2(tip[1] - turn[1], tip[0] - turn[0])
  const [ux, uy] = [Math.cos(angle), Math.sin(angle)]
  // The shaft ends where the head begins. Drawn up to the tip, its round cap and its width would
  // stick out beyond the point of the triangle.
  const neck = [tip[0] - head * ux, tip[1] - head * uy]
  // A point beside the neck, at right angles to the direction of the dart. Called with plus and
  // minus 0.55 of the head, it gives a triangle 1.1 times as wide as it is long.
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
  // C6H12O6 gives C 6, H 12 and O 6. An element without digits yields an empty string, which
  // counts as 1. A figure at the start belongs to no element and is passed over, and a text
  // without capital letters gives an empty list.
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
  // The first run takes leading digits together with the letters after them, then digits and
  // letters alternate. CO2 becomes "CO" and "2", while 6CO2 becomes "6CO" and "2", so the
  // coefficient stays at full size.
  const runs = formula.match(/^\d*\D*|\d+|\D+/g) ?? []
  // In SVG a dy stays in force for the text that follows, so each run moves by the difference from
  // the one before. At size 40 the 2 in CO2 goes down by 9.6, and a letter after it would come up
  // by 9.6. The variable is updated inside the map, so the runs must be handled in order.
  let lowered = 0
  return (
    <text x={x} y={y} fontSize={size} fontWeight={weight} fill={color} opacity={opacity} textAnchor={anchor}>
      {runs.map((run, i) => {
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
 * Each key becomes part of a gradient's id in AtomDefs. X is the stand-by for elements without
 * shades of their own, so it must stay in the table.
 */
const SHADES: Record<string, readonly [inner: string, outer: string]> = {
  C: ["#6e7789", C_ATOM],
  O: ["#ff8e78", O_ATOM],
  H: ["#ffffff", "#e4ebe6"],
  X: ["#b6e09a", LEAF],
}

/**
 * The reference works when an AtomDefs with the same id is on the page. Otherwise the fill points
 * at nothing and the ball loses its shading.
 */
const shadeOf = (id: string, element: string) => `url(#${id}-${element in SHADES ? element : "X"})`

/**
 * Gradient ids hold for the whole document, not for one svg. Each part therefore has its own
 * prefix, "hk", "tt" or "rc", and passes the same prefix to its molecules.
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
  // Hydrogen is nearly white and would be lost on the pale paper, so it gets an opaque grey rim;
  // the other atoms have a faint shadow line.
  const rim = el === "H" ? { stroke: "#8d9b93", strokeWidth: 2 } : { stroke: "rgba(0,0,0,.18)", strokeWidth: 1.5 }
  return <circle cx={x} cy={y} r={(ATOM_R[el] ?? 0.55) * s} fill={shadeOf(id, el)} opacity={opacity} {...rim} />
}

type BondProps = { x1: number; y1: number; x2: number; y2: number; s: number; double?: boolean }

function Bond({ x1, y1, x2, y2, s, double }: BondProps) {
  const length = Math.hypot(x2 - x1, y2 - y1)
  // The normal of the bond, 0.1 of s long. A double bond draws its lines at plus and minus this
  // vector, 0.2 of s apart, which is 4.4 units at s = 22. The two ends must differ, since the
  // length is a divisor.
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
 * Positions are in units of s, measured from the centre of the molecule. The optional scale
 * changes the size of one ball and leaves its position alone.
 */
type Ball = readonly [element: string, x: number, y: number, scale?: number]
/**
 * Bonds name their ends by index into balls, so reordering or inserting a ball means adjusting the
 * bonds of the same shape.
 */
type Shape = { balls: readonly Ball[]; bonds: readonly (readonly [from: number, to: number])[]; double?: boolean }

/**
 * The corners start at the top, because y points down and the first angle is -90 degrees, and go
 * clockwise on the screen. Index 5 is therefore the upper left corner.
 */
const hexagon = (r: number) =>
  Array.from({ length: 6 }, (_, i) => [r * Math.cos((60 * i - 90) * DEG), r * Math.sin((60 * i - 90) * DEG)] as const)

/**
 * The radius of 1.05 has to agree with the one that Molecule gives to Hexagon, or the balls no
 * longer sit on the corners of the drawn ring.
 */
const RING = /* @__PURE__ */ hexagon(1.05)

/**
 * The sugar is a simplified picture: an oxygen at the top of the ring, five carbons on the other
 * corners, and the sixth carbon outside it. That one is ball 0, bonded to ball 6, the ring's upper
 * left corner. The ring's own edges come from Hexagon and are not listed as bonds.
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
  // At most three atoms of an element and six in all are shown, to keep the cluster small. CH4
  // thus becomes one carbon and three hydrogens.
  const elements = parseFormula(formula).flatMap(([element, count]) => Array<string>(Math.min(count, 3)).fill(element))
  const balls = elements.slice(0, 6).map((element, i): Ball => {
    // The first atom sits in the middle and the others around it at one distance. A step of 2.4
    // radians, about 137.5 degrees, gives the up to five outer atoms separate directions. Without
    // a recognised element the shape is empty and nothing is drawn.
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
  // Object.hasOwn keeps a text that happens to match an inherited property name from being taken
  // for a known shape. Any other formula is turned into a cluster, so the formula fields accept
  // more than the four shapes above.
  const { balls, bonds, double } = Object.hasOwn(SHAPES, formula) ? SHAPES[formula] : clusterOf(formula)
  // Painting order matters: ring first, then bonds, then balls, so that the balls cover the ends
  // of the bonds. The rotation comes after the shift, which makes the molecule spin about its own
  // centre.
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
  // Each corner is a pair, and an array turns into "x,y" when joined, which is the form that the
  // points attribute takes.
  const points = hexagon(r).join(" ")
  return <polygon points={points} fill={SUN_SOFT} stroke={SUGAR} strokeWidth={width} strokeLinejoin="round" />
}

type TokenProps = { x: number; y: number; s?: number; opacity?: number }

/**
 * The balls of O2 reach 0.55 + 0.62 = 1.17 of s from the centre, so the bubble's radius of 1.5 s
 * encloses them with some room to spare.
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
  // Two curves lead down from and back up to the tip at 1.3 s above the origin, with a half circle
  // below between them. The origin is the centre of the round part, not the middle of the whole
  // drop.
  const path = `M0 ${-1.3 * s}C${0.35 * s} ${-0.8 * s} ${s} ${-0.5 * s} ${s} 0A${s} ${s} 0 0 1 ${-s} 0C${-s} ${-0.5 * s} ${-0.35 * s} ${-0.8 * s} 0 ${-1.3 * s}Z`
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <path d={path} fill={WATER} stroke="#fff" strokeOpacity={0.6} strokeWidth={2} />
    </g>
  )
}

function Mark({ x, y, ok = true, s = 26, opacity }: TokenProps & { ok?: boolean }) {
  const [a, b] = [0.42 * s, 0.36 * s]
  // The tick is one line with a corner; the cross needs a second move command. Both use the same
  // measures, so the two marks look equally large at the same s.
  const stroke = ok ? `M${-a} ${0.04 * s}L${-0.1 * s} ${b}L${a} ${-b}` : `M${-b} ${-b}L${b} ${b}M${b} ${-b}L${-b} ${b}`
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <circle r={s} fill={ok ? OK : ERR} />
      <path d={stroke} fill="none" stroke="#fff" strokeWidth={0.2 * s} strokeLinecap="round" strokeLinejoin="round" />
    </g>
  )
}

// The plant

type SunProps = { x: number; y: number; r?: number; t?: number; opacity?: number }

/**
 * The motion depends on t alone: 12 degrees of turning per second, and rays whose length swings by
 * 0.12 r, each shifted against its neighbour. The same frame therefore gives the same picture, in
 * whatever order frames are rendered. The halo reaches 2.1 r, so leave that much room around it.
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
  const L = len * clamp(grow)
  // A leaf that has not yet begun to grow is left out, since the minimum stroke widths below would
  // otherwise show as a dot.
  if (L < 1) return null
  const w = 0.3 * L
  // Control points for one edge of the blade; the other edge mirrors them. The path runs out along
  // the first edge and back along the second, so there the far control point comes first. At the
  // middle the blade reaches about 0.84 w to each side, which is 142 units for a leaf 560 long.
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

/** The crown's circles, measured in crown widths from its centre. */
const CROWN: readonly (readonly [dx: number, dy: number, r: number, color: 0 | 1 | 2])[] = [
  [0, -0.18, 0.62, 0],
  [-0.52, 0.05, 0.5, 1],
  [0.52, 0.02, 0.52, 2],
  [-0.25, 0.3, 0.5, 0],
  [0.3, 0.32, 0.48, 1],
  [-0.75, 0.32, 0.36, 2],
  [0.78, 0.3, 0.36, 0],
  [0, 0.42, 0.5, 2],
  [-0.42, -0.42, 0.4, 1],
  [0.42, -0.4, 0.42, 2],
  [0, -0.62, 0.36, 1],
]
/**
 * The last number in each row of CROWN is an index into this list, so it needs at least three
 * entries.
 */
const GREENS = [LEAF, LEAF2, "#5fb257"]

/** The height of the crown's centre above the ground is this part of the tree's. */
const CROWN_AT = 0.42 + 0.55 * 0.46

type TreeProps = { x: number; base: number; h?: number; grow?: number; sway?: number }

/** A tree that grows from the ground up: the wood first, then the crown, circle by circle. */
function Tree({ x, base, h = 640, grow = 1, sway = 0 }: TreeProps) {
  // Growth has two overlapping phases: the wood is finished at 0.45, and the leaves begin at 0.3.
  // The crown thus starts to swell while the trunk is still rising.
  const wood = sm(grow / 0.45)
  const leaves = clamp((grow - 0.3) / 0.7)
  // Just the trunk's height follows the growth; its width and the crown's measure are fixed from
  // the start. At h = 760 the full trunk is about 319 high and 65 wide, and the crown's unit is
  // about 350.
  const [trunk, tw, cw] = [0.42 * h * wood, 0.085 * h, 0.46 * h]
  // The centre of the crown does not move while the tree grows; the circles swell in place. Circle
  // i starts 0.04 later than the one before, and the last, with i = 10, reaches 1.4 - 0.4 = 1 just
  // as the leaves do. The radius is held at 0 or more.
  const crown = base - CROWN_AT * h
  return (
    <g>
      <ellipse cx={x} cy={base + 6} rx={0.38 * h} ry={0.035 * h} fill={SOIL} opacity={0.35} />
      <g opacity={wood} fill="none" strokeLinecap="round">
        {[-1, 1].map(d => (
          <path
            key={d}
            d={`M${x + 0.3 * tw * d} ${base - 4}Q${x + 1.4 * tw * d} ${base + 4} ${x + 2.4 * tw * d} ${base + 18}`}
            stroke={TRUNK2}
            strokeWidth={0.32 * tw}
          />
        ))}
      </g>
      <path
        d={`M${x - tw / 2} ${base}L${x + tw / 2} ${base}L${x + 0.38 * tw} ${base - trunk}L${x - 0.38 * tw} ${base - trunk}Z`}
        fill={TRUNK}
      />
      <g opacity={wood} stroke={TRUNK} strokeLinecap="round">
        <line x1={x} y1={base - 0.7 * trunk} x2={x - 0.38 * cw} y2={base - 1.15 * trunk} strokeWidth={0.32 * tw} />
        <line x1={x} y1={base - 0.82 * trunk} x2={x + 0.4 * cw} y2={base - 1.22 * trunk} strokeWidth={0.3 * tw} />
      </g>
      {CROWN.map(([dx, dy, r, color], i) => (
        <circle
          key={i}
          cx={x + dx * cw + 3 * Math.sin(sway + i)}
          cy={crown + dy * cw}
          r={Math.max(0, r * cw * outBack(1.4 * leaves - 0.04 * i))}
          fill={GREENS[color]}
          stroke={LEAF_DARK}
          strokeOpacity={0.18}
          strokeWidth={2}
        />
      ))}
    </g>
  )
}

/** A band of grass from one side to the other, a little higher in the middle. */
function Meadow({ left, right, y }: { left: number; right: number; y: number }) {
  // The control point lies 30 above the ends, so the curve itself rises by half of that, 15, in
  // the middle.
  const path = `M${left} ${y}Q${(left + right) / 2} ${y - 30} ${right} ${y}L${right} ${y + 40}L${left} ${y + 40}Z`
  return <path d={path} fill="#cfe3a8" opacity={0.8} />
}
// end of kit

const filled = (pattern: string, n: number) => (pattern || "{n}").replace("{n}", () => String(n))

/**
 * Keeps a figure after the point even for whole numbers, so 5 shows as 5.0 and the text does not
 * lose characters while a weight counts up.
 */
const oneDecimal = (v: number) => (Math.round(v * 10) / 10).toFixed(1)

/**
 * Used by Hook for the tree and the meadow, and by GasIntoCrown as its target. The mound of soil
 * in Hook and the heights in Wood are written as plain numbers that fit a base of 868, so moving
 * the ground means changing those too.
 */
const TREE = { x: 520, base: 868, h: 760 }

function Hook(props: SceneInput) {
  const { t, start, at } = cues(props)
  // Each fallback builds on the beat before it. With no narration at all the three sentences start
  // at 0.4, 4.6 and 7.6 s, and the two answers come at 5.4 and 6.4 s.
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 4.2)
  const s2 = start(2, s1 + 3)
  const noT = at(txt(props, "noCue"), s1 + 0.8)
  const yesT = at(txt(props, "yesCue"), s1 + 1.8)
  // Starts 0.1 s before the word, the same moment at which the stream of molecules is mounted, so
  // the stream enters at an opacity of 0 and does not pop in. The formula in the answer card fades
  // in with it.
  const flow = sm((t - yesT + 0.1) / 0.5)
  // Each line starts 0.5 s after the one above and takes 0.9 s to appear. The accent colour goes
  // to the last line if there is more than one; a single line stays in the ink colour.
  const lines = list(props, "questionLines")
  const gas = txt(props, "gasFormula")
  return (
    <PaperStage input={props}>
      <Svg>
        <AtomDefs id="hk" />
        <Meadow left={60} right={980} y={TREE.base} />
        <Tree {...TREE} grow={sm((t - 0.05) / 1.6)} sway={1.4 * t} />
        <g opacity={arrived(t, noT)}>
          <path d="M370 872Q520 828 670 872Z" fill={SOIL} />
          <Mark x={695} y={846} s={24} ok={false} />
        </g>
        <Wood x={TREE.x} text={txt(props, "weightTag")} opacity={out3((t - s0 - 1.6) / 0.5)} />
        {t > yesT - 0.1 && <GasIntoCrown id="hk" t={t} from={yesT} formula={gas} opacity={flow} />}
        <Answer y={392} p={arrived(t, noT)} text={txt(props, "answerNo")} note={txt(props, "answerNoNote")} />
        <Answer y={500} p={arrived(t, yesT)} text={txt(props, "answerYes")} note={txt(props, "answerYesNote")} ok>
          <Chem x={1640} y={514} formula={gas} size={40} color={CO2C} opacity={flow} />
        </Answer>
        {txt(props, "exTitle") && <Experiment props={props} from={s2} />}
      </Svg>
      <div style={{ position: "absolute", left: 1000, width: 860, top: 96, fontSize: 70, fontWeight: 900 }}>
        {lines.map((line, i) => (
          <div key={i} style={{ lineHeight: 1.25, letterSpacing: 3, color: i && i === lines.length - 1 ? LEAF : INK }}>
            <Reveal text={line} p={sm((t - s0 + 0.1 - 0.5 * i) / 0.9)} />
          </div>
        ))}
      </div>
    </PaperStage>
  )
}

/** How much wood the tree has whose trunk stands at x. */
function Wood({ x, text, opacity }: { x: number; text: string; opacity: number }) {
  // Across, the pointer and the tag are placed relative to the trunk, while their heights are
  // absolute and suit a trunk that stands at 868. The tag is centred, so a longer text spreads to
  // the left over the pointer as well as to the right.
  return (
    <g opacity={opacity} transform={`translate(${x} 0)`}>
      <line x1={32} y1={734} x2={112} y2={702} stroke={MUTED} strokeWidth={3} />
      <Tag x={250} y={684} text={`≈ ${text}`} size={40} color={TRUNK2} textColor={INK} />
    </g>
  )
}

type GasProps = {
  id: string
  t: number
  from: number
  formula: string
  opacity: number
  origin?: readonly [x: number, y: number]
}

function GasIntoCrown({ id, t, from, formula, opacity, origin = [930, 220] }: GasProps) {
  // The target is taken from TREE whoever calls this; a caller chooses the origin of the stream
  // and its clock.
  const crown = TREE.base - CROWN_AT * TREE.h
  return Array.from({ length: 7 }, (_, i) => {
    // One trip takes 1 / 0.32, about 3.1 s, and the seven molecules are a seventh of a trip apart.
    // At the start they are already spread along the way, which is why the caller's opacity has to
    // fade them in together.
    const k = phase(t, from, 0.32, i / 7)
    const x = mix(origin[0] + 30 * (i % 3), TREE.x + 40 * (i % 3), k)
    // The molecules leave 66 apart and end 34 apart, centred on the crown, so the stream narrows
    // as it arrives. The sine lifts the path by up to 40 in the middle and adds nothing at either
    // end.
    const y = mix(origin[1] + 66 * i, crown + 34 * (i - 3), k) - 40 * Math.sin(Math.PI * k)
    // Fades in over the first 12 percent of the trip and out over the last 20. This hides the jump
    // from 1 back to 0, and a negative k gives 0.
    const shown = loopAlpha(k, 0.2) * opacity
    return <Molecule key={i} id={id} formula={formula} x={x} y={y} s={22} angle={120 * k + 30 * i} opacity={shown} />
  })
}

type AnswerProps = { y: number; p: number; text: string; note: string; ok?: boolean; children?: ReactNode }

function Answer({ y, p, text, note, ok = false, children }: AnswerProps) {
  // One value drives both the fade and the slide of 50 units from the right. Children are inside
  // the group, so the formula moves along with its card. The rooms of the two labels keep them
  // apart: the answer ends by 1164, the note begins at 1180.
  return (
    <g opacity={p} transform={`translate(${(1 - p) * 50} 0)`}>
      <rect
        x={1000}
        y={y - 46}
        width={820}
        height={88}
        rx={22}
        fill={PANEL}
        stroke={ok ? OK : ERR}
        strokeOpacity={0.5}
        strokeWidth={2.5}
      />
      <Label x={1040} y={y + 14} size={44} weight={800} color={ok ? LEAF_DARK : INK} room={124}>
        {text}
      </Label>
      <Label x={1180} y={y + 12} color={MUTED} room={380}>
        {note}
      </Label>
      <Mark x={1770} y={y - 2} ok={ok} />
      {children}
    </g>
  )
}

/** A willow grew for years in a pot that only got water: the scales tell what it took from the soil. */
function Experiment({ props, from }: { props: SceneInput; from: number }) {
  const { t, at } = cues(props)
  const treeT = at(txt(props, "treeCue"), from + 3.2)
  const soilT = at(txt(props, "soilCue"), from + 5.2)
  const card = out3((t - from + 0.1) / 0.5)
  // Growth begins 0.3 s after the card and is complete 0.6 s after the tree's cue. With from = 7.6
  // and the cue at 10.8 it runs for 3.5 s, until 11.4. The floor of 0.5 s prevents a division by
  // zero, or by a negative time, if the cue comes before the card.
  const grown = sm((t - from - 0.3) / Math.max(0.5, treeT + 0.3 - from))
  const years = num(props, "exYears")
  // Counts whole years completed: with five years, half the growth shows year 2. The small
  // addition keeps a product that rounding left just under a whole number from showing a year too
  // few, and the minimum caps the result at the given number.
  const year = Math.min(years, Math.floor(grown * years + 0.001))
  // The displayed weight uses the same fraction as the sapling and the year, so the three stay in
  // step. Halfway between 2.3 and 76.7 it reads 39.5.
  const [treeFrom, treeTo] = [num(props, "treeFrom"), num(props, "treeTo")]
  return (
    <g opacity={card} transform={`translate(0 ${(1 - card) * 40})`}>
      <rect x={1000} y={580} width={820} height={300} rx={26} fill={PANEL} stroke={EDGE} strokeWidth={2.5} />
      <Label x={1290} y={646} size={36} weight={700} color={MUTED} room={500}>
        {txt(props, "exTitle")}
      </Label>
      <path d="M1052 760L1240 760L1222 860L1070 860Z" fill="#9aa7a0" stroke="#6f7c75" strokeWidth={3} />
      <ellipse cx={1146} cy={760} rx={94} ry={16} fill={SOIL} stroke={SOIL2} strokeWidth={2} />
      <WillowSapling x={1146} y={758} k={grown} t={t} />
      <Label x={1146} y={824} size={30} weight={800} anchor="middle" color="#fff" room={140}>
        {filled(txt(props, "yearWord"), year)}
      </Label>
      <Label x={1290} y={738} weight={700} color={MUTED} room={96}>
        {txt(props, "treeLabel")}
      </Label>
      <text x={1400} y={742} fontSize={46} fontWeight={800} fill={LEAF_DARK}>
        {`${oneDecimal(treeFrom)} → `}
        <tspan fill={OK}>{oneDecimal(mix(treeFrom, treeTo, grown))}</tspan> kg
      </text>
      <g opacity={out3((t - soilT + 0.1) / 0.4)}>
        <Label x={1290} y={818} weight={700} color={MUTED} room={96}>
          {txt(props, "soilLabel")}
        </Label>
        <text x={1400} y={822} fontSize={40} fontWeight={800} fill={TRUNK2}>
          {`${oneDecimal(num(props, "soilStart"))} kg\u3000`}
          <tspan fill={ERR}>{filled(txt(props, "soilLossWord"), num(props, "soilLoss"))}</tspan>
        </text>
      </g>
    </g>
  )
}

/** It stands on (x, y) and is grown to the fraction k; its twigs hang and sway. */
function WillowSapling({ x, y, k, t }: { x: number; y: number; k: number; t: number }) {
  const top = y - 40 - 110 * k
  // From three twigs up to seven, so the divisor n - 1 below is at least 2. The fan is divided
  // anew when a twig is added, which shifts the ones already there.
  const n = 3 + Math.round(4 * k)
  return (
    <g strokeLinecap="round" fill="none">
      <line x1={x} y1={y} x2={x} y2={top} stroke={TRUNK} strokeWidth={4 + 7 * k} />
      {Array.from({ length: n }, (_, i) => {
        // Spreads the twigs evenly from -1.2 to 1.2 radians about the vertical, whatever their
        // number.
        const a = (i / (n - 1) - 0.5) * 2.4
        const [bx, by] = [x + Math.sin(a) * (20 + 50 * k), top + 6]
        // The end hangs below the bend, lower as the tree grows, and swings by 3 units with a
        // delay per twig. The leaves are placed on the straight line from bend to end, close to
        // the twig but not exactly on its curve.
        const [ex, ey] = [bx + 30 * k * Math.sin(a) + 3 * Math.sin(1.5 * t + i), by + 40 + 70 * k]
        return (
          <g key={i}>
            <path d={`M${x} ${top}Q${bx} ${by - 20} ${ex} ${ey}`} stroke={LEAF} strokeWidth={3} />
            {[0.4, 0.6, 0.8, 1].map(q => (
              <g key={q} transform={`translate(${mix(bx, ex, q)} ${mix(by, ey, q)}) rotate(${20 * a})`}>
                <ellipse rx={4} ry={9} fill={LEAF2} />
              </g>
            ))}
          </g>
        )
      })}
    </g>
  )
}

function Title(props: SceneInput) {
  const { t } = cues(props)
  // The start lies 0.05 s before the scene, so the very first frame is already a little above 0.
  // The sun, the streams and the characters of the title share this value; the subtitle and the
  // footnote follow at 0.5 and 0.9 s.
  const a = sm((t + 0.05) / 0.6)
  const gas = txt(props, "gasFormula")
  const footnote = txt(props, "footnote")
  return (
    <PaperStage input={props}>
      <Svg>
        <Sun x={430} y={290} r={86} t={t} opacity={a} />
        {[0, 1, 2, 3].map(i => {
          // Four dots of light travel from the sun towards the large leaf, a quarter of a trip
          // apart, each taking about 1.7 s.
          const k = phase(t, 0, 0.6, i / 4)
          return (
            <circle
              key={i}
              cx={mix(470, 600, k)}
              cy={mix(350, 600, k)}
              r={9}
              fill={SUN}
              opacity={loopAlpha(k, 0.2) * a}
            />
          )
        })}
        <path
          d="M250 900Q290 880 300 860"
          fill="none"
          stroke={LEAF_DARK}
          strokeWidth={10}
          strokeLinecap="round"
          opacity={a}
        />
        <AtomDefs id="tt" />
        {Array.from({ length: 7 }, (_, i) => {
          // The clock is put 3 s ahead, so the stream looks as if it had been running before the
          // scene began: the first molecule enters at k = 0.78. The leaves are painted afterwards
          // and cover the molecules that arrive.
          const k = phase(t + 3, 0, 0.26, i / 7)
          const place = { x: mix(1900, 500, k), y: mix(810 + 60 * (i % 3), 770, k) - 20 * Math.sin(Math.PI * k) }
          const angle = 150 * k + 40 * i
          return (
            <Molecule key={i} id="tt" formula={gas} {...place} s={32} angle={angle} opacity={loopAlpha(k, 0.2) * a} />
          )
        })}
        <Leaf x={280} y={860} len={560} angle={-48} grow={sm((t - 0.1) / 0.9)} />
        <Leaf x={300} y={870} len={330} angle={-112} color={LEAF3} grow={sm((t - 0.3) / 0.9)} />
      </Svg>
      <div style={{ position: "absolute", left: 860, width: 1000, top: 300 }}>
        <div style={{ fontSize: 156, fontWeight: 900, letterSpacing: 14, lineHeight: 1.1 }}>
          <Reveal text={txt(props, "title1")} p={a} />
        </div>
        <div
          style={{
            marginTop: 30,
            fontSize: 56,
            fontWeight: 800,
            letterSpacing: 4,
            color: LEAF,
            opacity: sm((t - 0.5) / 0.6),
          }}
        >
          {txt(props, "subtitle")}
        </div>
        <div
          style={{
            marginTop: 28,
            fontSize: fitted(36, footnote, 900),
            letterSpacing: 2,
            color: MUTED,
            opacity: sm((t - 0.9) / 0.6),
          }}
        >
          {footnote}
        </div>
      </div>
    </PaperStage>
  )
}

/**
 * The base equals that of TREE, as Wood sets its tag at fixed heights that suit this ground line.
 */
const RECAP_TREE = { x: 470, base: 868, h: 740 }
/** Where the icons of the chain stand, and how far each lies right of its slot: three inputs, two outputs. */
const SLOTS = [1010, 1170, 1350, 1570, 1720]
/**
 * One entry per slot, in the order of SLOTS. The labels of the three inputs use a fixed 20
 * instead, while those of the two outputs share the shift of their icon.
 */
const ICON_AT = [20, 10, 20, 14, 40]

function Recap(props: SceneInput) {
  const { t, start, at } = cues(props)
  const s0 = start(0, 0.4)
  const gifts = list(props, "giftCues")
  // A missing cue becomes an empty phrase, which makes at return the fallback. The first time
  // drives more than its card: the stream of gas fades out in the half second before it, and the
  // oxygen dart begins to grow around it.
  const [g0, g1] = [at(gifts[0] ?? "", s0 + 1), at(gifts[1] ?? "", s0 + 2.4)]
  const closingT = at(txt(props, "closingCue"), s0 + 3.6)
  // The chain builds up by itself, without cues: one link every 0.18 s from 0.1 s on, the fifth
  // complete at 1.22 s. The plus signs and the arrow use the index of the item that they lead to,
  // and so appear with it.
  const chain = (i: number) => out3((t - 0.1 - 0.18 * i) / 0.4)
  // Slots, icons, names and colours are matched by index, so the first list must hold three
  // entries and the second two. Longer lists are cut; a shorter first list would move the outputs
  // into the slots of the inputs.
  const icons = [...list(props, "recapInIcons").slice(0, 3), ...list(props, "recapOutIcons").slice(0, 2)]
  const names = [...list(props, "recapIn").slice(0, 3), ...list(props, "recapOut").slice(0, 2)]
  // The two dotted darts leave from beside this height, one above and one below. With these
  // measures it comes to about 370.
  const crown = RECAP_TREE.base - CROWN_AT * RECAP_TREE.h
  const labels = list(props, "giftLabels")
  // The const assertion keeps textAlign as the literal "center"; as a plain string it would not
  // fit the type of the style.
  const written = { opacity: sm((t - closingT) / 0.6), textAlign: "center" } as const
  return (
    <PaperStage input={props}>
      <Svg>
        <AtomDefs id="rc" />
        <Meadow left={40} right={900} y={RECAP_TREE.base} />
        <Sun x={110} y={110} r={46} t={t} />
        <Tree {...RECAP_TREE} sway={1.4 * t} />
        <GasIntoCrown
          id="rc"
          t={t + 3}
          from={0}
          formula={txt(props, "gasFormula")}
          opacity={1 - sm((t - g0 + 0.5) / 0.5)}
          origin={[1500, 340]}
        />
        <Wood x={RECAP_TREE.x} text={txt(props, "weightTag")} opacity={out3((t - s0 - 1.6) / 0.5)} />
        {icons.map((kind, i) => (
          <g key={i} opacity={chain(i)}>
            <ChainIcon kind={kind} x={SLOTS[i] + ICON_AT[i]} y={172} t={t} />
            <Label
              x={SLOTS[i] + (i < 3 ? 20 : ICON_AT[i])}
              y={250}
              size={36}
              weight={700}
              anchor="middle"
              color={[INK, INK, INK, SUGAR_TEXT, OXY][i]}
              room={150}
            >
              {names[i] ?? ""}
            </Label>
          </g>
        ))}
        {[1, 2, 4].map(i => (
          <text
            key={i}
            x={SLOTS[i] - (i === 4 ? 50 : 62)}
            y={184}
            fontSize={40}
            textAnchor="middle"
            fill={MUTED}
            opacity={chain(i)}
          >
            +
          </text>
        ))}
        <Dart from={[SLOTS[2] + 82, 172]} to={[SLOTS[3] - 40, 172]} color={LEAF} width={6} p={chain(3)} />
        <Dart
          from={[RECAP_TREE.x + 150, crown + 40]}
          by={[800, 380]}
          to={[998, 470]}
          color={OXY}
          dash="2 12"
          opacity={0.7}
          p={sm((t - g0 + 0.05) / 0.6)}
        />
        <Dart
          from={[RECAP_TREE.x + 150, crown - 60]}
          by={[1110, 250]}
          to={[1610, 314]}
          color={SUGAR}
          dash="2 12"
          opacity={0.7}
          p={sm((t - g1 + 0.05) / 0.6)}
        />
        <Gift x={1190} p={arrived(t, g0)} color={OXY} text={labels[0] ?? ""}>
          <Lungs x={-40} y={-20} s={66} breathe={Math.sin(2.4 * t)} />
          {[0, 1, 2].map(j => {
            // The bubbles start with the card and rise by 150 units in 2 s each, a third of a trip
            // apart. A bubble whose trip has not begun has a negative phase, which loopAlpha turns
            // into an opacity of 0.
            const k = phase(t, g0, 0.5, j / 3)
            return (
              <O2Bubble key={j} id="rc" x={95 + 18 * (j % 2)} y={50 - 150 * k} s={13} opacity={loopAlpha(k, 0.2)} />
            )
          })}
        </Gift>
        <Gift x={1610} p={arrived(t, g1)} color={SUGAR} text={labels[1] ?? ""}>
          <Foods x={0} y={-20} s={52} />
        </Gift>
      </Svg>
      <div style={{ position: "absolute", left: 980, width: 860, top: 660, ...written }}>
        <div
          style={{
            fontSize: fitted(96, txt(props, "closing"), 780),
            fontWeight: 900,
            letterSpacing: 10,
            color: LEAF_DARK,
            lineHeight: 1.25,
          }}
        >
          <Reveal text={txt(props, "closing")} p={sm((t - closingT) / 0.9)} />
        </div>
        <div
          style={{
            marginTop: 14,
            fontSize: 40,
            fontWeight: 700,
            letterSpacing: 4,
            color: SUGAR_TEXT,
            opacity: sm((t - closingT - 0.8) / 0.6),
          }}
        >
          {txt(props, "closingSub")}
        </div>
      </div>
    </PaperStage>
  )
}

/**
 * The names listed in the help text are tried first, and anything else is drawn as a formula. The
 * molecule uses the shades of "rc", so this belongs in a layer that has that AtomDefs, as Recap's
 * does.
 */
function ChainIcon({ kind, x, y, t }: { kind: string; x: number; y: number; t: number }) {
  if (kind === "sun") return <Sun x={x} y={y - 2} r={26} t={t} />
  if (kind === "drop") return <Drop x={x} y={y + 4} s={24} />
  if (kind === "sugar") return <SugarHex x={x} y={y - 2} s={30} />
  // A leaf is placed by its stalk and not by its middle. Shifting it 40 left and 14 down centres a
  // leaf of 80 at this angle on the slot.
  if (kind === "leaf") return <Leaf x={x - 40} y={y + 14} len={80} angle={-20} />
  // Formulas of more than four characters are drawn smaller, so C6H12O6 gets 20 and CO2 gets 26,
  // to fit between the neighbouring slots.
  if (kind !== "cell") return <Molecule id="rc" formula={kind} x={x} y={y - 2} s={kind.length > 4 ? 20 : 26} />
  return (
    <g>
      <circle cx={x} cy={y} r={30} fill="#f2e3ef" stroke="#b07aa6" strokeWidth={4} />
      <circle cx={x + 6} cy={y - 4} r={10} fill="#b07aa6" />
    </g>
  )
}

function Gift({
  x,
  p,
  color,
  text,
  children,
}: {
  x: number
  p: number
  color: string
  text: string
  children: ReactNode
}) {
  // The origin is moved to the centre of the card before scaling, so the card grows from 85
  // percent about its own middle, and children give their positions from there. In its final size
  // it spans 320 to 620 in height, which is what the ends of Recap's darts are set to.
  return (
    <g opacity={p} transform={`translate(${x} 470) scale(${0.85 + 0.15 * p})`}>
      <rect
        x={-185}
        y={-150}
        width={370}
        height={300}
        rx={28}
        fill={PANEL}
        stroke={color}
        strokeOpacity={0.55}
        strokeWidth={3}
      />
      {children}
      <Label x={0} y={118} size={40} weight={800} anchor="middle" color={INK} room={330}>
        {text}
      </Label>
    </g>
  )
}

function Lungs({ x, y, s, breathe }: { x: number; y: number; s: number; breathe: number }) {
  // The outline of the right half only; the left one is the same path mirrored by a scale of -1.
  // The windpipe lies on the axis and is drawn once, outside the loop.
  const lobe = [
    `M${0.2 * s} ${-0.35 * s}C${0.35 * s} ${-1.05 * s} ${0.75 * s} ${-0.95 * s} ${0.98 * s} ${-0.3 * s}`,
    `C${1.2 * s} ${0.3 * s} ${1.2 * s} ${0.9 * s} ${1.02 * s} ${0.98 * s}`,
    `C${0.75 * s} ${1.05 * s} ${0.35 * s} ${0.75 * s} ${0.24 * s} ${0.55 * s}Z`,
  ].join("")
  // With breathe between -1 and 1 the size swings by 5 percent about the given point, and the
  // strokes scale along with it.
  return (
    <g transform={`translate(${x} ${y}) scale(${1 + 0.05 * breathe})`} stroke="#c9707a" strokeLinecap="round">
      {[1, -1].map(side => (
        <g key={side} transform={`scale(${side} 1)`}>
          <path d={lobe} fill="#f4a5ad" strokeWidth={3} strokeLinejoin="round" />
          <path d={`M0 ${-0.2 * s}Q${0.1 * s} ${0.02 * s} ${0.5 * s} ${0.12 * s}`} fill="none" strokeWidth={0.12 * s} />
        </g>
      ))}
      <line y1={-1.1 * s} y2={-0.2 * s} strokeWidth={0.16 * s} />
    </g>
  )
}

/** An apple, a bowl of rice and a loaf. */
function Foods({ x, y, s }: { x: number; y: number; s: number }) {
  // The apple and the loaf are written in multiples of s, while the bowl uses unit coordinates
  // under a scale of 0.9 s. Its stroke width is therefore also in units: 0.06 becomes about 2.8 at
  // s = 52.
  return (
    <g transform={`translate(${x} ${y})`} strokeLinecap="round" strokeLinejoin="round">
      <g transform={`translate(${-1.9 * s} 0)`}>
        <circle cx={-0.24 * s} cy={0.16 * s} r={0.52 * s} fill="#e8503e" />
        <circle cx={0.24 * s} cy={0.16 * s} r={0.52 * s} fill="#e8503e" />
        <path
          d={`M0 ${-0.4 * s}Q${0.02 * s} ${-0.75 * s} ${0.16 * s} ${-0.95 * s}`}
          fill="none"
          stroke={TRUNK}
          strokeWidth={0.1 * s}
        />
        <Leaf x={0.06 * s} y={-0.62 * s} len={0.6 * s} angle={-12} />
      </g>
      <g transform={`scale(${0.9 * s})`}>
        <path d="M-.9 .02C-.75 -.8 .75 -.8 .9 .02Z" fill="#fffdf2" stroke="#cfc8b0" strokeWidth={0.06} />
        <path d="M-1 0L1 0C.95 .5 .65 .8 .4 .85L-.4 .85C-.65 .8 -.95 .5 -1 0Z" fill={WATER} />
      </g>
      <g transform={`translate(${1.95 * s} 0)`}>
        <path
          d={`M${-0.62 * s} ${0.72 * s}L${-0.62 * s} ${-0.1 * s}C${-1.05 * s} ${-0.75 * s} ${1.05 * s} ${-0.75 * s} ${0.62 * s} ${-0.1 * s}L${0.62 * s} ${0.72 * s}Z`}
          fill="#fbe7c1"
          stroke="#e9b464"
          strokeWidth={0.2 * s}
        />
        <path
          d={`M${-0.72 * s} ${0.82 * s}L${-0.72 * s} ${-0.06 * s}C${-1.25 * s} ${-0.88 * s} ${1.25 * s} ${-0.88 * s} ${0.72 * s} ${-0.06 * s}L${0.72 * s} ${0.82 * s}Z`}
          fill="none"
          stroke="#b27a2c"
          strokeWidth={3}
        />
      </g>
    </g>
  )
}

export default function PsOpen(props: SceneInput) {
  // The keys are the values that the part parameter accepts. Hook stands first and is therefore
  // what a missing or unknown value shows, so keep the order when adding a part.
  return <Part input={props} parts={{ hook: Hook, title: Title, recap: Recap }} />
}
