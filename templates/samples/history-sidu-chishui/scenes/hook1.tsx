// The cold open: thirty red dots, four hundred blue blocks round them, and the gap through which the dots leave.
import type { SceneInput, SceneMeta } from "@quenlomir/scene"

// kit
import { clamp, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// ---- The stage

const W = 1920
const H = 1080
const FULL: CSSProperties = { position: "absolute", inset: 0 }

/** The army on the march. */
const RED = "#e03b2f"
const GOLD = "#e8b65c"
/** Its pursuers. */
const BLUE = "#4f7ba8"
/** Longitude and latitude in degrees, or x and y in pixels of the stage. */
type Point = readonly [x: number, y: number]

/**
 * Eases with a flat start and end. The value is held to 0..1 first, so times before or after a
 * movement give 0 or 1. A quarter of the way gives 0.0625 * 2.5 = 0.156, half gives 0.5.
 */
function sm(v: number): number {
  const k = clamp(v)
  return k * k * (3 - 2 * k)
}
const mix = (a: number, b: number, k: number) => a + (b - a) * k

/** What the storyboard sets, else the module's default. An empty text is a choice and stays. */
function param(p: SceneInput, key: string): unknown {
  // meta is declared further down, which works because it is read when a scene renders and not
  // when the module loads. A key described by a mere string, such as narrationLines, has no
  // default and gives undefined, which txt turns into an empty text.
  const spec = meta.params?.[key]
  return p.params[key] ?? (typeof spec === "object" ? spec.default : undefined)
}
const txt = (p: SceneInput, key: string) => String(param(p, key) ?? "")

/** The narration's times. A phrase that is not spoken falls back to the start of its paragraph. */
function cues(p: SceneInput) {
  const s = useScene(p)
  const lines = Array.isArray(p.params.narrationLines) ? p.params.narrationLines : []
  // Takes the first eight characters of paragraph i as a cue, then the start of sentence i, then
  // 0, so that a time comes out even without narration.
  const start = (i: number) => {
    const head = String(lines[i] ?? "").slice(0, 8)
    return (head ? s.cue(head) : undefined) ?? s.sentence(i)?.start ?? 0
  }
  // An empty phrase skips the search and goes straight to the paragraph's start. ?? keeps a cue at
  // second 0.
  const at = (phrase: string, i = 0) => (phrase ? s.cue(phrase) : undefined) ?? start(i)
  return { s, t: s.t, dur: s.seconds, start, at }
}

/** How the stage of 1920 × 1080 lies in the film's frame, which may have another size. */
function fitOf({ width, height }: SceneInput) {
  // The smaller ratio keeps the whole stage visible and centres it between equal margins. A frame
  // of 1080 × 1920 gives scale 0.5625, left 0 and top (1920 - 607.5) / 2 = 656.25.
  const scale = Math.min(width / W, height / H)
  return { scale, left: (width - W * scale) / 2, top: (height - H * scale) / 2 }
}

type StageProps = { p: SceneInput; fade?: number; children: ReactNode }

function Stage({ p, fade = 10, children }: StageProps) {
  const { scale, left, top } = fitOf(p)
  // Fades in from 0 over eight frames and fades out so that the last frame has opacity 0. With a
  // fade of 1, as Hook1 uses, the last frame but one is still full.
  const opacity = Math.min(clamp(p.frame / 8), clamp((p.durationInFrames - p.frame - 1) / fade))
  const transform = scale === 1 ? undefined : `translate(${left}px, ${top}px) scale(${scale})`
  const look = { background: p.theme.background, color: p.theme.text, fontFamily: p.fonts.text, lineHeight: 1.2 }
  return (
    <div style={{ ...FULL, overflow: "hidden", ...look }}>
      <div style={{ position: "absolute", width: W, height: H, overflow: "hidden", transform, transformOrigin: "0 0" }}>
        <div style={{ ...FULL, opacity }}>{children}</div>
      </div>
    </div>
  )
}

function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} preserveAspectRatio="none" width={W} height={H} style={{ ...FULL, ...style }}>
      {children}
    </svg>
  )
}

// ---- Texts

/** Under small letters that may stand before a pale sky. */
const DARK_RIM = "0 0 4px #000, 0 0 10px #000, 0 2px 12px #000"
const SHADOW = "0 2px 8px #000, 0 0 20px #000000b0"

type TextProps = {
  p: SceneInput
  x: number
  y: number
  size?: number
  color?: string
  style?: CSSProperties
  children?: ReactNode
}

/** Stays in the frame's content, clear of the captions. */
function Text({ p, x, y, size = 32, color = p.theme.text, style, children }: TextProps) {
  const fit = fitOf(p)
  // The content area is given in frame pixels, so it is brought into stage units before comparing.
  // A text is moved right or up when it would leave the area, and one of size 110 keeps 165 units
  // above the bottom edge.
  const left = Math.max(x, (p.layout.content.left - fit.left) / fit.scale)
  const top = Math.min(y, (p.layout.content.bottom - fit.top) / fit.scale - 1.5 * size)
  const type = { fontSize: size, fontWeight: 600, color, textShadow: SHADOW }
  return <div style={{ position: "absolute", left, top, ...type, ...style }}>{children}</div>
}

function Header({ p, date = txt(p, "date") }: { p: SceneInput; date?: string }) {
  const corner: CSSProperties = { position: "absolute", right: 110, top: 94, fontSize: 30, textShadow: DARK_RIM }
  return (
    <>
      <Text p={p} x={100} y={80} size={45}>
        {txt(p, "chapter")}
      </Text>
      <div style={{ ...corner, color: GOLD }}>{date}</div>
    </>
  )
}
// end of kit

export const meta: SceneMeta = {
  title: "三万对四十万",
  description: "红点代表红军，蓝色方块代表追兵，按兵力比例排列。蓝圈合拢，天数往前走，红点从右边的缺口走出去。",
  params: {
    chapter: { label: "幕眉", type: "text", default: "三万对四十万" },
    date: { label: "日期", type: "text", default: "1935 · 贵州" },
    redCount: { label: "红军人数", type: "text", default: "3万" },
    blueCount: { label: "追兵人数", type: "text", default: "40万" },
    redLabel: { label: "红军标签", type: "text", default: "红军" },
    blueLabel: { label: "追兵标签", type: "text", default: "追兵" },
    dayLabel: { label: "天数格式", type: "text", default: "第 {n} 天" },
    days: { label: "悬念天数", type: "number", default: 70, min: 1, step: 1 },
    redCue: { label: "红点卡点", type: "text", default: "三万红军" },
    blueCue: { label: "合围卡点", type: "text", default: "四十万大军" },
    dayCue: { label: "计时卡点", type: "text", default: "七十天" },
    escapeCue: { label: "突围卡点", type: "text", default: "走了出去" },
    lostCue: { label: "追丢卡点", type: "text", default: "去了哪里" },
    conclusion: { label: "终态短句", type: "text", default: "走了出去" },
    narrationLines: "旁白的各个段落；卡点的词没有说到时，按段落开头计时。",
  },
}

const [CX, CY] = [960, 430]

/** Where the army's dots stand when so much of the way out is done. */
const dotAt = (i: number, u: number): Point => [
  CX + 16 * ((i % 6) - 2.5) + 790 * u,
  CY + 16 * (Math.floor(i / 6) - 2) - 60 * Math.sin((u * Math.PI) / 2),
]

/**
 * Four rings of 100 blocks close in on CX, CY after closedAt. leaving fades the blocks in the gap,
 * and lost sets the blocks swinging.
 */
function Blocks({ t, closedAt, leaving, lost }: { t: number; closedAt: number; leaving: number; lost: number }) {
  const appeared = sm((t - closedAt) / 0.8)
  return Array.from({ length: 400 }, (_, i) => {
    const ring = Math.floor(i / 100)
    const angle = ((i % 100) * 2 * Math.PI) / 100
    const scale = 0.68 + 0.105 * ring
    // Each ring starts 0.09 s after the one inside it, so the outermost has closed 0.27 + 0.65 =
    // 0.92 s after closedAt. The innermost then has radii of about 500 and 201, the outermost 731
    // and 294.
    const closed = sm((t - closedAt - 0.09 * ring) / 0.65)
    const x = CX + mix(1040, 735 * scale, closed) * Math.cos(angle)
    const y = CY + mix(650, 295 * scale, closed) * Math.sin(angle)
    // A block lies across the line to the centre, hence the 90 degrees. The swing reaches 0.23
    // radians, about 13 degrees, and 0.7 * i keeps neighbours out of step.
    const turn = (angle * 180) / Math.PI + 90 + ((lost * 0.23 * 180) / Math.PI) * Math.sin(3 * t + 0.7 * i)
    // True for angles within about 29.5 degrees of the right, which is 17 of a ring's 100 blocks.
    // They fade to 0.08 of their opacity and so stay faintly visible.
    const isGap = Math.cos(angle) > 0.87 && Math.abs(Math.sin(angle)) < 0.5
    return (
      <rect
        key={i}
        x={-10}
        y={-7}
        width={20}
        height={14}
        rx={2}
        fill={BLUE}
        transform={`translate(${x.toFixed(2)} ${y.toFixed(2)}) rotate(${turn.toFixed(2)})`}
        opacity={appeared * (isGap ? 1 - 0.92 * leaving : 1) * 0.87}
      />
    )
  })
}

function Dot({ i, leaving }: { i: number; leaving: number }) {
  // dotAt sets the 30 dots out in six columns and five rows around the centre: dot 0 starts at
  // (920, 398) and ends 790 further right and 60 higher.
  const [x, y] = dotAt(i, leaving)
  const trail = Array.from({ length: 10 }, (_, j) => {
    // Ten short pieces follow the path already covered. Progress is held at 0, so a dot that has
    // just set off draws no line behind its start.
    const [from, to] = [dotAt(i, Math.max(0, leaving - 0.03 * (j + 1))), dotAt(i, Math.max(0, leaving - 0.03 * j))]
    const opacity = 0.48 * leaving * (1 - j / 10)
    return <path key={j} d={`M${from}L${to}`} strokeWidth={mix(3.6, 1.2, j / 9)} opacity={opacity} />
  })
  return (
    <g fill={RED}>
      <g stroke={RED} strokeLinecap="round">
        {trail}
      </g>
      <circle cx={x} cy={y} r={16} opacity={0.15} />
      <circle cx={x} cy={y} r={mix(4.5, 6, leaving)} />
    </g>
  )
}

export default function Hook1(p: SceneInput) {
  const { t, at } = cues(p)
  const [redAt, blueAt] = [at(txt(p, "redCue"), 0), at(txt(p, "blueCue"), 0)]
  // These three phrases fall back to the second paragraph, the two above to the first.
  const [dayAt, escapeAt, lostAt] = ["dayCue", "escapeCue", "lostCue"].map(key => at(txt(p, key), 1))
  // With the escape spoken at 10 s and the loss at 15 s the dots set off at 10.9 s and take 0.72 *
  // 4.1 = 2.95 s, so they are out before the blocks start to swing.
  const escapeStart = mix(escapeAt, lostAt, 0.18)
  const [red, blue] = [sm((t - redAt) / 0.35), sm((t - blueAt) / 0.8)]
  // The count runs until the escape is spoken. The minimum of 0.6 s keeps the divisor positive
  // when both cues fall together or in reverse order.
  const days = sm((t - dayAt) / Math.max(0.6, escapeAt - dayAt))
  const leaving = sm((t - escapeStart) / Math.max(0.75, 0.72 * (lostAt - escapeStart)))
  // Counts from 1 and not from 0. Halfway to 70 gives 35.5, shown as 36.
  const day = Math.round(mix(1, Number(txt(p, "days")), days))

  // Keeps the blocks behind a figure from showing between its digits.
  const cleared = `radial-gradient(closest-side, ${p.theme.background} 82%, ${p.theme.background}00)`
  const figure = { fontWeight: 900, fontVariantNumeric: "tabular-nums", background: cleared } as const
  const side = (x: number, color: string, count: string, label: string, opacity: number) => (
    <>
      <Text p={p} x={x} y={690} size={110} color={color} style={{ ...figure, opacity }}>
        {txt(p, count)}
      </Text>
      <Text p={p} x={x} y={813} size={27} color={p.theme.muted} style={{ letterSpacing: 8, opacity }}>
        {txt(p, label)}
      </Text>
    </>
  )
  return (
    <Stage p={p} fade={1}>
      <Svg>
        <ellipse cx={CX} cy={CY} rx={330} ry={172} fill={RED} opacity={0.035 * red} />
        <Blocks t={t} closedAt={blueAt} leaving={leaving} lost={sm((t - lostAt) / 0.6)} />
        <path
          d="M1008 430Q1350 430 1750 370"
          fill="none"
          stroke={RED}
          strokeWidth={2}
          strokeDasharray="6 10"
          opacity={0.18 * leaving}
        />
        <g opacity={red}>
          {Array.from({ length: 30 }, (_, i) => (
            <Dot key={i} i={i} leaving={leaving} />
          ))}
        </g>
      </Svg>
      <Header p={p} />
      {side(650, RED, "redCount", "redLabel", red)}
      {side(1070, BLUE, "blueCount", "blueLabel", blue)}
      <Text
        p={p}
        x={800}
        y={180}
        size={54}
        color={GOLD}
        style={{
          letterSpacing: 5,
          fontVariantNumeric: "tabular-nums",
          background: cleared,
          opacity: sm((t - dayAt) / 0.25),
        }}
      >
        {txt(p, "dayLabel").replace("{n}", String(day))}
      </Text>
      <Text p={p} x={1440} y={505} size={35} color={GOLD} style={{ opacity: leaving }}>
        {txt(p, "conclusion")}
      </Text>
    </Stage>
  )
}
