// Three throws at the same speed. Every path, ball and mark is computed; the texts never change the computation.
import { clamp, ease, type SceneInput, useScene } from "@quenlomir/scene"
import type { ReactNode } from "react"

/**
 * The defaults here are what paramOf falls back on when the storyboard sets nothing. The lists
 * have fixed lengths because the drawing pairs their entries by index with things at fixed places:
 * six ticks across, four ticks up, three angles. Only the words change with them; another tick
 * text does not move its grid line. The entry for stage is a bare string, not an object, so it
 * carries no default.
 */
export const meta = {
  title: "抛体运动：角度和射程",
  params: {
    stage: "第几幕的画面，1 到 5；条件和轨迹不变",
    eyebrow: { label: "眉题", type: "text", default: "" },
    headline: { label: "标题", type: "text", default: "" },
    descriptions: {
      label: "各幕说明",
      type: "list",
      min: 5,
      max: 5,
      default: [
        "三十度、四十五度、六十度",
        "速度、重力、高度都相同",
        "放慢两倍多来看",
        "看看落在横轴的哪里",
        "为什么四十五度最远",
      ],
    },
    footerTitle: { label: "页脚", type: "text", default: "抛体运动" },
    footerCount: { label: "总幕数", type: "text", default: " / 05" },
    xAxisLabel: { label: "横轴", type: "text", default: "x / m" },
    yAxisLabel: { label: "纵轴", type: "text", default: "y / m" },
    xTickLabels: { label: "横轴刻度", type: "list", min: 6, max: 6, default: ["0", "2", "4", "6", "8", "10"] },
    yTickLabels: { label: "纵轴刻度", type: "list", min: 4, max: 4, default: ["1", "2", "3", "4"] },
    angleLabels: { label: "三个角度", type: "list", min: 3, max: 3, default: ["30°", "45°", "60°"] },
    variableNote: { label: "变量说明", type: "text", default: "只改变角度" },
    conditions: {
      label: "四个条件",
      type: "list",
      min: 4,
      max: 4,
      default: [
        { label: "初速度", value: "10 m/s" },
        { label: "重力加速度", value: "10 m/s²" },
        { label: "起点和落点", value: "一样高" },
        { label: "空气阻力", value: "不计" },
      ],
      item: [
        { key: "label", label: "名称", type: "text" },
        { key: "value", label: "内容", type: "text" },
      ],
    },
    landingLabel: { label: "落点说明", type: "text", default: "30° 和 60° 落在同一点" },
    clockNote: { label: "时钟说明", type: "text", default: "三条轨迹同一个时钟" },
    pairedRangeLabel: { label: "相同的射程", type: "text", default: "30° 和 60°：约 8.66 m" },
    maximumRangeLabel: { label: "最大的射程", type: "text", default: "45°：10 m" },
    rangeFormula: { label: "射程公式", type: "text", default: "射程 R = v₀² sin(2θ) / g" },
    angleFormulas: {
      label: "代入两个角度",
      type: "list",
      min: 2,
      max: 2,
      default: ["30° → sin 60°", "60° → sin 120°"],
    },
    equalRangeLabel: { label: "相等", type: "text", default: "正弦相等，射程相等" },
    maximumFormula: { label: "最远的角度", type: "text", default: "45° → sin 90° = 1，最远" },
  },
}

/** Metres and seconds. */
const V = 10
/**
 * V² / G is 10 m, the range at 45°. The default texts quote figures that follow from these two
 * constants, such as 10 m and about 8.66 m, so a new value here needs new texts as well.
 */
const G = 10
/**
 * The launch point, 0 m on both axes, in units of the 1100 by 650 viewBox. Axes writes 105 and 565
 * out in some of its paths, so moving the origin means changing those too.
 */
const ORIGIN = { x: 105, y: 565 }
/**
 * The order counts: the index also picks the angle's label, and pictures 4 and 5 take entry 1 as
 * the 45° throw. Picture 5 colours its two formulas with entries 0 and 2.
 */
const FLIGHTS = [
  { angle: 30, color: "#7ae4cc" },
  { angle: 45, color: "#f5c76c" },
  { angle: 60, color: "#e88fb0" },
]
/**
 * Besides filling the panel, this is the text colour on the bright pills.
 */
const NIGHT = "#162940"
const CARD = "#243c52"

/**
 * The speed is split into a constant part across and a part up that gravity uses up. Launch and
 * landing are equally high, so a flight lasts twice its climb. At 30° that is 2 · 5 / 10 = 1 s at
 * 8.66 m/s across; at 60° it is 1.73 s at 5 m/s. Both land 8.66 m away.
 */
function flight(angle: number) {
  const radians = (angle * Math.PI) / 180
  const [across, up] = [V * Math.cos(radians), V * Math.sin(radians)]
  const total = (2 * up) / G
  /** In the drawing: 88 units are a metre across, 100 a metre up. */
  const point = (time: number) => {
    // A time outside the flight gives its nearer end. Callers rely on this: 9 s is later than the
    // end of all three flights, so point(9) is the landing point. Without the clamp the ball would
    // sink below the axis.
    const at = clamp(time, 0, total)
    // SVG counts y downward, so the height is subtracted. The 45° throw peaks after 0.707 s, 5 m
    // across and 2.5 m up: x = 105 + 440 = 545, y = 565 - 250 = 315.
    return { x: ORIGIN.x + 88 * across * at, y: ORIGIN.y - 100 * (up * at - (G * at * at) / 2) }
  }
  return { total, point }
}

/**
 * Samples the path from launch up to a given time, as the points string of a polyline. FlightPaths
 * passes the ball's own time, so the line ends at the ball's centre.
 */
function trajectory(angle: number, until: number): string {
  const { total, point } = flight(angle)
  const end = clamp(until, 0, total)
  // A whole flight gets 80 pieces and a part of it a proportional share, 40 for half, so the curve
  // stays equally smooth while it grows. The minimum of 1 is for end = 0, where zero pieces would
  // make the next line divide 0 by 0.
  const pieces = Math.max(1, Math.ceil((80 * end) / total))
  // One point more than there are pieces, so both ends are included and the last point lies at end
  // itself.
  const points = Array.from({ length: pieces + 1 }, (_, k) => point((end * k) / pieces))
  return points.map(({ x, y }) => `${x.toFixed(2)},${y.toFixed(2)}`).join(" ")
}

/**
 * The stage number picks both the picture and the line of description. Two opacities, a and b,
 * bring each picture in by halves, and only picture 3 also reads the clock t.
 */
export default function Projectile(input: SceneInput) {
  const { theme, params, progress } = input
  const { t, sentence, reveal } = useScene(input)
  const text = (key: string) => String(paramOf(params, key) ?? "")
  // The cast is not checked at run time, so a storyboard value for such a key has to be a list.
  // Single entries may be missing; Label then draws an empty text.
  const texts = (key: string) => paramOf(params, key) as (string | undefined)[]
  // The fallback to 1 is needed because meta has no default for stage.
  const stage = Number(paramOf(params, "stage") ?? 1)
  const a = ease(reveal(0, { seconds: 0.7 }))
  // The second half waits for the second sentence. The optional chaining lets a storyboard with
  // only one sentence get past this line.
  const b = ease(progress(sentence(1)?.id ?? "", 0, 0.8))
  const angleLabels = texts("angleLabels")

  // The pictures are functions, so only the chosen one is computed. A stage without an entry
  // leaves the axes standing alone.
  const pictures: Record<number, () => ReactNode> = {
    1: () => (
      <>
        {FLIGHTS.map(({ angle, color }, i) => {
          const radians = (angle * Math.PI) / 180
          // Both directions use the same 400 units, so the arms show the true angles, unlike the
          // paths, whose scales differ. At 60° the tip is at x = 105 + 200 = 305 and y = 565 - 346
          // = 219.
          const tip = { x: ORIGIN.x + 400 * Math.cos(radians), y: ORIGIN.y - 400 * Math.sin(radians) }
          // Index 0 is falsy, so the 30° arm comes in with a and the other two together with b.
          return (
            <g key={angle} opacity={i ? b : a}>
              <path d={`M${ORIGIN.x} ${ORIGIN.y}L${tip.x} ${tip.y}`} stroke={color} strokeWidth={13} />
              <circle cx={tip.x} cy={tip.y} r={15} fill={color} />
              <Label
                x={tip.x + 36}
                y={tip.y + 14}
                text={angleLabels[i]}
                size={66}
                width={200}
                weight={850}
                color={color}
              />
            </g>
          )
        })}
        <g opacity={b}>
          <Label x={610} y={505} text={text("variableNote")} size={44} width={440} color={theme.text} />
        </g>
      </>
    ),
    // Two columns and two rows: an odd index goes right, an index from 2 up goes down. Card 3
    // therefore sits at 620, 365. The upper row comes with a, the lower one with b.
    2: () =>
      (paramOf(params, "conditions") as { label?: string; value?: string }[]).map(({ label, value }, i) => (
        <g key={i} opacity={i < 2 ? a : b} transform={`translate(${i % 2 ? 620 : 170} ${i < 2 ? 178 : 365})`}>
          <rect width={340} height={132} rx={22} fill={CARD} stroke={theme.accent} strokeWidth={2} />
          <Label x={22} y={42} text={label} size={28} width={296} weight={400} color={theme.muted} />
          <Label x={22} y={93} text={value} size={43} width={296} weight={850} color={theme.text} />
        </g>
      )),
    3: () => {
      const longest = flight(60).total
      // Scene time becomes flight time, 2.25 times slower and starting at 0.55 s. The longest
      // flight, 1.73 s, thus takes about 3.9 s on screen. At t = 2.5 the fraction is 1.95 / 3.9 =
      // 0.5, so the balls are 0.87 s into their flights.
      const time = clamp((t - 0.55) / (2.25 * longest)) * longest
      // The dashed line and the dot need only the landing point of the 30° throw, because the 60°
      // throw lands on the same x, about 867.
      return (
        <>
          <FlightPaths time={time} />
          <g opacity={b}>
            <Label x={650} y={118} text={text("landingLabel")} size={32} width={430} color={theme.text} />
            <path
              d={`M${flight(30).point(9).x} 138V${ORIGIN.y - 32}`}
              stroke={theme.text}
              strokeWidth={3}
              strokeDasharray="8 10"
            />
            <circle cx={flight(30).point(9).x} cy={ORIGIN.y} r={16} fill="#f3f7f9" />
          </g>
          <Label x={650} y={668} text={text("clockNote")} size={28} width={430} weight={400} color={theme.muted} />
        </>
      )
    },
    4: () => {
      // With the scale of 88 units a metre, the shared landing is at about 867 and the 45° one at
      // 985.
      const [paired, farthest] = [flight(30).point(9).x, flight(45).point(9).x]
      // With full set, the time of 0 has no effect and whole paths are drawn. The two pills end at
      // the same right edge: 610 + 445 = 801 + 254 = 1055.
      return (
        <>
          <g opacity={a}>
            <FlightPaths time={0} full angleLabels={angleLabels} />
            <path d={`M${paired} 520V590`} stroke={theme.text} strokeWidth={3} strokeDasharray="8 8" />
            <Pill x={610} y={118} width={445} height={72} fill="#29485a" baseline={48}>
              {{ text: text("pairedRangeLabel"), size: 36, color: theme.text }}
            </Pill>
          </g>
          <g opacity={b}>
            <path d={`M${farthest} 490V590`} stroke={FLIGHTS[1].color} strokeWidth={4} strokeDasharray="8 8" />
            <Pill x={801} y={212} width={254} height={72} fill={FLIGHTS[1].color} baseline={49}>
              {{ text: text("maximumRangeLabel"), size: 38, color: NIGHT }}
            </Pill>
          </g>
        </>
      )
    },
    // The formulas are plain texts and compute nothing. They agree with the paths: 10² · sin 60° /
    // 10 = 8.66, and sin 120° has the same value.
    5: () => (
      <>
        <g opacity={a}>
          <rect x={162} y={185} width={770} height={114} rx={22} fill={CARD} stroke={theme.accent} strokeWidth={3} />
          <Label
            x={547}
            y={256}
            text={text("rangeFormula")}
            size={47}
            width={720}
            weight={850}
            color={theme.text}
            anchor="middle"
          />
          <Label x={265} y={389} text={texts("angleFormulas")[0]} size={33} width={380} color={FLIGHTS[0].color} />
          <Label x={670} y={389} text={texts("angleFormulas")[1]} size={33} width={400} color={FLIGHTS[2].color} />
          <path d="M466 410H650" stroke={theme.muted} strokeWidth={4} strokeDasharray="10 10" />
          <Label
            x={550}
            y={457}
            text={text("equalRangeLabel")}
            size={28}
            width={700}
            weight={400}
            color={theme.muted}
            anchor="middle"
          />
        </g>
        <g opacity={b}>
          <Pill x={285} y={482} width={535} height={70} fill={FLIGHTS[1].color} baseline={49}>
            {{ text: text("maximumFormula"), size: 39, color: NIGHT }}
          </Pill>
        </g>
      </>
    ),
  }

  // Stages count from 1 and the descriptions from 0, hence the minus 1. Stage 2 gives a footer
  // ending in 02 / 05 by default. Axes comes before the picture, so the grid lies beneath it.
  return (
    <LessonPage
      input={input}
      color={theme.text}
      eyebrow={text("eyebrow")}
      headline={text("headline")}
      description={texts("descriptions")[stage - 1] ?? ""}
      footer={`${text("footerTitle")} · ${String(stage).padStart(2, "0")}${text("footerCount")}`}
      panel={{ fill: NIGHT, shadow: "#050d1c66" }}
    >
      <Axes
        color={theme.muted}
        names={[text("xAxisLabel"), text("yAxisLabel")]}
        xTicks={texts("xTickLabels")}
        yTicks={texts("yTickLabels")}
      />
      {pictures[stage]?.()}
    </LessonPage>
  )
}

type PillProps = {
  x: number
  y: number
  width: number
  height: number
  fill: string
  /**
   * Measured from the top of the pill down to the baseline of its text, so it has to be adjusted
   * along with the text size.
   */
  baseline: number
  /**
   * A plain object, not an element, which is why callers write double braces.
   */
  children: { text: string; size: number; color: string }
}

/**
 * The radius of half the height makes round ends, and the text keeps 16 units free on either side.
 * A pill 445 wide gives its text 413. The children are spread first, so the position, width and
 * weight set here win.
 */
function Pill({ x, y, width, height, fill, baseline, children }: PillProps) {
  return (
    <>
      <rect x={x} y={y} width={width} height={height} rx={height / 2} fill={fill} />
      <Label {...children} x={x + width / 2} y={y + baseline} width={width - 32} weight={900} anchor="middle" />
    </>
  )
}

type AxesProps = {
  color: string
  names: [x: string, y: string]
  xTicks: (string | undefined)[]
  yTicks: (string | undefined)[]
}

/**
 * Grid lines are placed by the metre values in the two arrays, with the same 88 and 100 units as
 * in flight. If one scale changes, the other must follow, or the paths no longer match the ticks.
 */
function Axes({ color, names, xTicks, yTicks }: AxesProps) {
  const label = { color, weight: 400, width: 90 }
  return (
    <>
      {[0, 2, 4, 6, 8, 10].map((metres, i) => {
        const x = ORIGIN.x + 88 * metres
        return (
          <g key={metres}>
            <path d={`M${x} 140V565`} stroke={color} strokeWidth={2} opacity={0.09} />
            <g opacity={0.75}>
              <Label {...label} x={x} y={618} text={xTicks[i]} size={28} anchor="middle" />
            </g>
          </g>
        )
      })}
      {[1, 2, 3, 4].map((metres, i) => {
        // The 4 m line falls at y = 165. The highest path, at 60°, peaks at 3.75 m or y = 190, so
        // it stays inside the grid.
        const y = ORIGIN.y - 100 * metres
        return (
          <g key={metres}>
            <path d={`M105 ${y}H1010`} stroke={color} strokeWidth={2} opacity={0.09} />
            <g opacity={0.65}>
              <Label {...label} x={73} y={y + 8} text={yTicks[i]} size={28} anchor="middle" />
            </g>
          </g>
        )
      })}
      <path d="M105 135V565H1010" stroke={color} strokeWidth={5} />
      <Label {...label} x={1024} y={575} text={names[0]} size={28} />
      <Label {...label} x={62} y={112} text={names[1]} size={28} />
    </>
  )
}

/**
 * The time is in seconds of flight, not of the scene. Passing angleLabels is what turns on the
 * names at the peaks.
 */
type FlightPathsProps = { time: number; full?: boolean; angleLabels?: (string | undefined)[] }

function FlightPaths({ time, full = false, angleLabels }: FlightPathsProps) {
  // Before the throw nothing is drawn; otherwise three balls would lie stacked on the origin.
  if (!full && time <= 0) return null
  return FLIGHTS.map(({ angle, color }, i) => {
    const { total, point } = flight(angle)
    // One clock for all, but each ball stops at its own landing. At 1.2 s the 30° ball has been
    // lying still since 1 s while the others still fly.
    const at = full ? total : Math.min(total, time)
    // The path is symmetric, so its peak comes at half the flight time.
    const [ball, peak] = [point(at), point(total / 2)]
    return (
      <g key={angle}>
        <polyline points={trajectory(angle, at)} stroke={color} strokeWidth={angle === 45 ? 8 : 6} />
        {!full && <circle cx={ball.x} cy={ball.y} r={14} fill={color} stroke="#101d2e" strokeWidth={5} />}
        {angleLabels && (
          <Label x={peak.x + 22} y={peak.y - 22} text={angleLabels[i]} size={31} width={120} color={color} />
        )}
      </g>
    )
  })
}

// kit ../texts.tsx
import type { SceneMeta } from "@quenlomir/scene"

/** As the storyboard sets it, or else as `meta` does. */
function paramOf(params: Readonly<Record<string, unknown>>, key: string): unknown {
  const spec = (meta.params as SceneMeta["params"])?.[key]
  // Only null and undefined fall through to the default; an empty text set by the storyboard stays
  // empty. A list is taken as a whole, not filled up entry by entry.
  return params[key] ?? (typeof spec === "object" ? spec.default : undefined)
}

/** A little more than bold type takes, in ems. */
const emsOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : /[A-Zmw%]/.test(character) ? 0.72 : 0.56), 0)

/** The size, or the largest one below it at which the text fits into so many pixels. */
const sizeWithin = (text: string, size: number, width: number) => Math.min(size, width / Math.max(1, emsOf(text)))

type LabelProps = {
  x: number
  y: number
  text?: string
  size: number
  color: string
  /** Longer texts become smaller. */
  width: number
  weight?: number
  anchor?: "start" | "middle"
}

/**
 * The width is estimated from the characters, not measured. Twenty Chinese characters count as 20
 * ems, so in a width of 430 a size of 32 drops to 21.5. An empty text counts as 1 em, which avoids
 * dividing by zero.
 */
function Label({ x, y, text = "", size, color, width, weight = 800, anchor = "start" }: LabelProps) {
  return (
    <text x={x} y={y} textAnchor={anchor} fontSize={sizeWithin(text, size, width)} fontWeight={weight} fill={color}>
      {text}
    </text>
  )
}
// end of kit

// kit ../panel.tsx
type PageProps = {
  input: SceneInput
  /** Of the words. */
  color: string
  eyebrow: string
  headline: string
  description: string
  footer: string
  panel: { fill: string; shadow: string }
  /**
   * These are placed inside the svg, so they have to be SVG elements in viewBox units.
   */
  children: ReactNode
}

function LessonPage({ input, color, eyebrow, headline, description, footer, panel, children }: PageProps) {
  const { theme, fonts } = input
  const { box, fadeOut } = useScene(input)
  // The words take 560 pixels from box.left. The minimum of 630 holds the panel back when 36
  // percent of the box would put it further left.
  const left = Math.max(630, box.left + 0.36 * box.width)
  // The panel ends 12 pixels above the bottom of the box. The footer and the column of words take
  // their places from the same two values.
  const [top, height] = [box.top + 8, box.height - 20]
  // The svg may draw past its viewBox, as the clock note at y = 668 does. The panel around it does
  // the clipping, at its rounded edge.
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color,
        fontFamily: fonts.text,
        opacity: fadeOut(9),
      }}
    >
      <div
        style={{
          position: "absolute",
          left: box.left,
          top,
          width: 560,
          height: height - 70,
          display: "flex",
          flexDirection: "column",
          justifyContent: "center",
        }}
      >
        <div style={{ fontSize: 30, fontWeight: 800, letterSpacing: "0.12em", color: theme.accent }}>{eyebrow}</div>
        <div
          style={{
            marginTop: 34,
            fontSize: 72,
            fontWeight: 850,
            lineHeight: 1.13,
            letterSpacing: "-0.04em",
            textWrap: "balance",
          }}
        >
          {headline}
        </div>
        <div style={{ width: 86, height: 7, marginTop: 40, borderRadius: 4, background: theme.accent }} />
        <div style={{ marginTop: 34, fontSize: 38, lineHeight: 1.45, color: theme.muted, textWrap: "balance" }}>
          {description}
        </div>
      </div>
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: top + height - 44,
          fontSize: 28,
          letterSpacing: "0.08em",
          color: theme.muted,
        }}
      >
        {footer}
      </div>
      <div
        style={{
          position: "absolute",
          left,
          top,
          width: box.right - left,
          height,
          overflow: "hidden",
          borderRadius: 35,
          background: panel.fill,
          boxShadow: `0 28px 85px ${panel.shadow}`,
        }}
      >
        <svg
          viewBox="0 0 1100 650"
          width="100%"
          height="100%"
          fill="none"
          strokeLinecap="round"
          strokeLinejoin="round"
          style={{ overflow: "visible", fontFamily: fonts.text }}
        >
          {children}
        </svg>
      </div>
    </div>
  )
}
// end of kit
