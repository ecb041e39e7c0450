// The opening: a pizza is cut into sectors, and these fly into the place of a rectangle.

export const meta = {
  title: "披萨变长方形",
  description: "一张披萨切成若干等份，一块块飞进虚线长方形里，再出片名。",
  params: {
    pieces: { label: "切成几块", type: "number", default: 16, min: 4, max: 32, step: 2, help: "单数会进到双数" },
    question: { label: "问题", type: "text", default: "能拼成长方形吗？", maxLength: 14, help: "写在虚线框下面" },
    title: { label: "片名", type: "text", default: "圆的面积", maxLength: 10 },
    subtitle: { label: "副标题", type: "text", default: "把圆变成长方形", maxLength: 20 },
    rectCue: { label: "长方形卡点词", type: "text", default: "长方形", maxLength: 10, help: "说到它时虚线框出现" },
    goCue: { label: "起飞卡点词", type: "text", default: "拼起来", maxLength: 10, help: "说到它时切好的披萨飞进框里" },
    titleCue: { label: "片名卡点词", type: "text", default: "圆的面积", maxLength: 10, help: "说到它时出片名" },
  },
}

// kit
import { clamp, type SceneInput, seeded, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

const W = 1920
const H = 1080

/** For figures and letters that stand for numbers. The last name is there for Linux. */
const SERIF = '"Times New Roman", Times, "Noto Serif", Georgia, "DejaVu Serif", serif'

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p

function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** Goes 8 % too far, and comes back. */
function back(v: number): number {
  const left = clamp(v) - 1
  return 1 + 2.5 * left ** 3 + 1.5 * left ** 2
}

const fadeEdges = (t: number, dur: number, a = 0.3, b = 0.3) => Math.min(a ? sm(t / a) : 1, b ? sm((dur - t) / b) : 1)

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function num({ params }: SceneInput, key: string): number {
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// Colours

function rgba(color: string, alpha: number): string {
  const channels = channelsOf(color)
  return channels ? `rgba(${channels.join()},${alpha})` : color
}

function channelsOf(color: string): number[] | undefined {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  const pairs = (digits?.length === 3 ? digits.replace(/./g, "$&$&") : digits)?.match(/../g)
  return pairs?.map(pair => Number.parseInt(pair, 16))
}

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

type StageProps = {
  input: SceneInput
  color: string
  bg: string
  ground?: ReactNode
  opacity?: number
  children: ReactNode
}

/** The root of every scene. Its ground stays through the cuts; only what stands on it fades. */
function Stage({ input, color, bg, ground, opacity = 1, children }: StageProps) {
  return (
    <div style={{ position: "absolute", inset: 0, background: bg, color, fontFamily: input.fonts.text }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        {ground}
        <div style={{ ...FILL, opacity }}>{children}</div>
      </div>
    </div>
  )
}

function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** What the camera has in the middle of the picture, above the captions, and how near it is. */
type View = { x: number; y: number; zoom: number }

const WHOLE: View = { x: W / 2, y: 460, zoom: 1 }

/** The transform of all that the camera sees: it stands at the first view, and takes a way to each further one. */
function camera(t: number, first: View, ...ways: readonly (readonly [at: number, view: View, seconds?: number])[]) {
  let { x, y, zoom } = first
  for (const [at, view, seconds = 1.2] of ways) {
    const p = inOut((t - at) / seconds)
    x = mix(x, view.x, p)
    y = mix(y, view.y, p)
    zoom = mix(zoom, view.zoom, p)
  }
  return `translate(${WHOLE.x - x * zoom} ${WHOLE.y - y * zoom}) scale(${zoom})`
}

function Paper({ grid, opacity = 1 }: { grid: string; opacity?: number }) {
  const width = (i: number) => (i % 4 ? 1 : 1.6)
  return (
    <Svg style={{ opacity }}>
      <g stroke={grid}>
        {Array.from({ length: 41 }, (_, i) => (
          <line key={i} x1={48 * i} x2={48 * i} y1={0} y2={H} strokeWidth={width(i)} />
        ))}
        {Array.from({ length: 23 }, (_, i) => (
          <line key={i} x1={0} x2={W} y1={48 * i} y2={48 * i} strokeWidth={width(i)} />
        ))}
      </g>
    </Svg>
  )
}

// Texts

type Anchor = "start" | "middle" | "end"

/** The size at which a text fits into its room. Chinese characters are square, all others about half as wide. */
function fitted(size: number, text: string, room = Number.POSITIVE_INFINITY): number {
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
  const chars = [...text]
  return chars.map((char, i) => {
    const q = clamp(p * (chars.length + 3) - i)
    const arrival = { opacity: sm(q), transform: `translateY(${(1 - out3(q)) * 16}px)` }
    return (
      <span key={i} style={{ display: "inline-block", ...arrival }}>
        {char === " " ? "\u00a0" : char}
      </span>
    )
  })
}

const stroked = (stroke: string, strokeWidth: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeLinecap: "round", strokeLinejoin: "round" }) as const
// end of kit

// kit sectors.tsx
type Pal = Record<"bg" | "text" | "upper" | "lower" | "muted" | "grid", string>

/** The upper half of the circle and its edge have the work's accent, the lower half a colour of its own. */
function pal({ theme, params }: SceneInput): Pal {
  const { background, text, accent, muted } = theme
  const lower = typeof params.lowerColor === "string" ? params.lowerColor : "#1f9bc0"
  return { bg: background, text, upper: accent, lower, muted, grid: rgba(muted, 0.12) }
}

type FrameProps = { input: SceneInput; fadeIn?: number; fadeOut?: number; children: ReactNode }

/** The squared paper stays through the whole film. */
function Frame({ input, fadeIn = 0, fadeOut = 0, children }: FrameProps) {
  const c = pal(input)
  const [t, dur] = [input.frame / input.fps, input.durationInFrames / input.fps]
  return (
    <Stage
      input={input}
      color={c.text}
      bg={c.bg}
      ground={<Paper grid={c.grid} opacity={0.9} />}
      opacity={fadeEdges(t, dur, fadeIn, fadeOut)}
    >
      {children}
    </Stage>
  )
}

// Where a sector stands. Piece 0 lies above the leftward direction, and the numbers run clockwise over the top.

/** The place of its tip, and the direction of its middle line in radians: 0 is right, π/2 is down. */
type Pose = { x: number; y: number; rot: number }

const TAU = 2 * Math.PI

const circlePose = (i: number, n: number, cx: number, cy: number): Pose => ({
  x: cx,
  y: cy,
  rot: -Math.PI + ((i + 0.5) * TAU) / n,
})

/** A piece's place in its row of the figure, counted from the left. */
const placeInRow = (i: number, n: number) => (i < n / 2 ? i : n - 1 - i)

/** In the figure around `xc` whose upper arcs reach up to `top`. With a `gap`, the lower row has not yet closed up. */
function rowPose(i: number, n: number, R: number, xc: number, top: number, gap = 0): Pose {
  const { chord, height, left } = rowBox(n, R, xc)
  const at = placeInRow(i, n)
  if (i < n / 2) return { x: left + (at + 0.5) * chord, y: top + R, rot: -Math.PI / 2 }
  return { x: left + (at + 1) * chord, y: top + R - height + gap, rot: Math.PI / 2 }
}

/** Measures of the figure: a sector's chord, its height up to the chord, and the figure's left end. */
function rowBox(n: number, R: number, xc: number) {
  const chord = 2 * R * Math.sin(Math.PI / n)
  return { chord, height: R * Math.cos(Math.PI / n), left: xc - (n / 2 + 0.5) * (chord / 2) }
}

/** On the way from one pose to the other, picked up by as much as `lift`. */
function lerpPose(a: Pose, b: Pose, p: number, lift = 0): Pose {
  const q = inOut(p)
  return { x: mix(a.x, b.x, q), y: mix(a.y, b.y, q) - lift * Math.sin(Math.PI * q), rot: mix(a.rot, b.rot, q) }
}

/** Moved outwards along its middle line. */
const pulled = ({ x, y, rot }: Pose, by: number): Pose => ({
  x: x + Math.cos(rot) * by,
  y: y + Math.sin(rot) * by,
  rot,
})

const poseT = ({ x, y, rot }: Pose) =>
  `translate(${x.toFixed(2)} ${y.toFixed(2)}) rotate(${((rot * 360) / TAU).toFixed(3)})`

// Drawn with the tip at 0 and the middle line to the right

function arcD(R: number, n: number): string {
  const [x, y] = [R * Math.cos(Math.PI / n), R * Math.sin(Math.PI / n)].map(v => v.toFixed(3))
  return `M${x} -${y}A${R} ${R} 0 0 1 ${x} ${y}`
}

const sectorD = (R: number, n: number) => `${arcD(R, n)}L0 0Z`

type CutLinesProps = {
  cx: number
  cy: number
  R: number
  n: number
  /** The cuts to draw, one after another: cut k lies before piece k. */
  which: readonly number[]
  p: number
  color: string
  width?: number
}

function CutLines({ cx, cy, R, n, which, p, color, width = 3 }: CutLinesProps) {
  return (
    <g {...stroked(color, width)} opacity={0.95}>
      {which.map((k, place) => {
        const length = (R + 10) * out3(p * (which.length * 0.35 + 1) - place * 0.35)
        if (length <= 0) return null
        const a = -Math.PI + (k * TAU) / n
        return <line key={k} x1={cx} y1={cy} x2={cx + Math.cos(a) * length} y2={cy + Math.sin(a) * length} />
      })}
    </g>
  )
}

/** Stands once in each drawing that has a pizza. */
function PizzaDefs() {
  return (
    <defs>
      <radialGradient id="cheese" cx={0.45} cy={0.4} r={0.7}>
        <stop offset={0} stopColor="#fff2b0" />
        <stop offset={0.6} stopColor="#f6d064" />
        <stop offset={1} stopColor="#e8a83e" />
      </radialGradient>
    </defs>
  )
}

function Pizza({ R, seed = 7 }: { R: number; seed?: number }) {
  const r = seeded(seed)
  const spot = (reach: number) => {
    const a = r() * TAU
    const d = Math.sqrt(r()) * reach * R
    return { x: Math.cos(a) * d, y: Math.sin(a) * d }
  }
  const slices: { x: number; y: number; s: number }[] = []
  for (let tries = 0; tries < 40 && slices.length < 11; tries++) {
    const at = spot(0.7)
    const isFree = slices.every(({ x, y }) => Math.hypot(x - at.x, y - at.y) > 0.24 * R)
    if (isFree) slices.push({ ...at, s: R * (0.085 + r() * 0.025) })
  }
  const leaves = Array.from({ length: 18 }, () => ({ ...spot(0.78), tilt: r() * 180 }))
  return (
    <g>
      <circle r={R} fill="#c9853f" />
      <circle r={0.985 * R} fill="#e3a55a" />
      <circle r={0.86 * R} fill="#f2c24e" />
      <circle r={0.86 * R} fill="url(#cheese)" opacity={0.55} />
      {slices.map(({ x, y, s }, i) => (
        <g key={i}>
          <circle cx={x} cy={y} r={s} fill="#b8432f" />
          <circle cx={x - 0.25 * s} cy={y - 0.25 * s} r={0.35 * s} fill="#cf5a42" opacity={0.7} />
        </g>
      ))}
      {leaves.map(({ x, y, tilt }, i) => (
        <ellipse
          key={i}
          rx={0.03 * R}
          ry={0.014 * R}
          fill="#3f8f4a"
          transform={`translate(${x} ${y}) rotate(${tilt})`}
        />
      ))}
    </g>
  )
}

type SlicesProps = { n: number; R: number; poses: readonly Pose[]; id: string; edge?: number }

/** Real pieces of one pizza: each carries what lay on it in the whole. */
function Slices({ n, R, poses, id, edge = 1 }: SlicesProps) {
  const sector = sectorD(R, n)
  return (
    <g>
      <clipPath id={id}>
        <path d={sector} />
      </clipPath>
      {poses.map((pose, i) => (
        <g key={i} transform={poseT(pose)}>
          <g clipPath={`url(#${id})`}>
            <g transform={`rotate(${(-circlePose(i, n, 0, 0).rot * 360) / TAU})`}>
              <Pizza R={R} />
            </g>
          </g>
          <path d={sector} {...stroked("#7a4a1e", 1.5)} strokeOpacity={0.35 * edge} />
        </g>
      ))}
    </g>
  )
}
// end of kit

/** The pizza, and the figure that its pieces are laid out to. */
const HOOK = { cx: 500, cy: 500, R: 290, xc: 1330, top: 360 }

export default function CircleHook(props: SceneInput) {
  const { t, at, start, end } = cues(props)
  const c = pal(props)
  const { cx, cy, R, xc, top } = HOOK
  const n = Math.max(4, 2 * Math.round(num(props, "pieces") / 2))

  const asked = end(0, 3.2)
  const next = start(1, asked + 0.3)
  const rectAt = at(txt(props, "rectCue"), asked - 0.9)
  const cutAt = Math.max(rectAt + 0.5, asked - 0.2)
  const go = Math.max(cutAt + 1, at(txt(props, "goCue"), next))
  const titleAt = Math.max(go + 1, at(txt(props, "titleCue"), next + 2.2))

  const cut = clamp((t - cutAt) / 0.9)
  const wobble = 3 * (1 - sm((t - go) / 0.3)) * sm((t - cutAt - 0.9) / 0.3)
  const poses = Array.from({ length: n }, (_, i) => {
    const loose = pulled(circlePose(i, n, cx, cy), 7 * cut + wobble * Math.sin(7 * t + i))
    const delay = 0.06 * placeInRow(i, n) + (i < n / 2 ? 0 : 0.12)
    return lerpPose(loose, rowPose(i, n, R, xc, top), (t - go - delay) / 1.1, 90)
  })

  const arrival = out3(t / 0.7)
  const { chord, height } = rowBox(n, R, xc)
  const box = { x: xc - (n * chord) / 4, y: top + R - height, width: (n * chord) / 2, height }
  const asking = 1 - sm((t - go - 0.4) / 0.5)
  const reveal = sm((t - titleAt) / 1.2)

  return (
    <Frame input={props} fadeIn={0.2} fadeOut={0.3}>
      <Svg>
        <PizzaDefs />
        <g
          transform={camera(
            t,
            { x: cx, y: cy, zoom: 1.25 },
            [rectAt - 0.7, WHOLE, 0.9],
            [go + 1.5, { x: xc, y: 460, zoom: 1.3 }],
          )}
        >
          <g opacity={sm((t - rectAt) / 0.4) * (1 - sm((t - go - 1.2) / 0.5))}>
            <rect
              {...box}
              rx={4}
              fill={rgba(c.text, 0.04 * asking)}
              stroke={c.text}
              strokeOpacity={0.75}
              strokeWidth={4}
              strokeDasharray="18 14"
            />
            <g opacity={asking}>
              <text
                x={xc}
                y={box.y + height / 2 + 72}
                textAnchor="middle"
                fontSize={210}
                fontWeight={700}
                fontFamily={SERIF}
                fill={c.upper}
                transform={`rotate(${6 * back((t - rectAt) / 0.6) - 6} ${xc} ${box.y + height / 2})`}
              >
                ?
              </text>
              <Label x={xc} y={box.y + height + 84} size={52} anchor="middle" color={c.text} room={box.width}>
                {txt(props, "question")}
              </Label>
            </g>
          </g>
          <g opacity={arrival} transform={`translate(0 ${30 * (1 - arrival)})`}>
            <circle cx={cx + 8} cy={cy + 16} r={R} opacity={0.16 * (1 - sm((t - go) / 0.6))} />
            {cut > 0 ? (
              <Slices n={n} R={R} poses={poses} id="hook-slice" edge={cut} />
            ) : (
              <g transform={`translate(${cx} ${cy})`}>
                <Pizza R={R} />
              </g>
            )}
            <g opacity={1 - sm((t - go) / 0.25)}>
              <CutLines
                {...{ cx, cy, R, n }}
                which={Array.from({ length: n }, (_, k) => k)}
                p={cut}
                color={c.text}
                width={4}
              />
            </g>
          </g>
        </g>
      </Svg>
      <div style={{ position: "absolute", left: 0, right: 0, top: 72, textAlign: "center", whiteSpace: "nowrap" }}>
        <div style={{ fontSize: 116, fontWeight: 800, letterSpacing: 6, lineHeight: 1.2, opacity: reveal && 1 }}>
          <Reveal text={txt(props, "title")} p={reveal} />
        </div>
        <div
          style={{
            marginTop: 12,
            fontSize: 48,
            fontWeight: 500,
            letterSpacing: 4,
            color: c.muted,
            opacity: sm((t - titleAt - 0.9) / 0.6),
          }}
        >
          {txt(props, "subtitle")}
        </div>
      </div>
    </Frame>
  )
}
