// What both cuts of the creators film share: the clock on the music's bars, the colours, the ground with its ruler, the
// short film by the sea that every chapter works on, and the controls of chapter four. Each cut measures text its own way.
import { clamp, type SceneInput, seeded } from "@quenlomir/scene"
import type { ReactNode, SVGProps } from "react"

/** The width of a line in pixels. */
declare function tw(text: string, size: number, weight?: number): number

/**
 * Layout numbers count in pixels of this picture, except inside the film and the mark, which have
 * their own units.
 */
export const [W, H] = [1080, 1920]
/** Nothing that has to be read lies outside: the apps lay their buttons and texts there. */
export const [L, R] = [72, 875]

// Time, in seconds of the whole film

export const BEAT = 60 / 140.005
export const BAR = 4 * BEAT
/** The second of a beat; both count from 0. */
export const bt = (bar: number, beat = 0) => (bar + beat / 4) * BAR

export const lerp = (a: number, b: number, t: number) => a + (b - a) * t
/**
 * Goes from 0 to 1 over the window and stays at the nearer end outside it, so callers need no
 * checks of their own. `seconds` must not be 0.
 */
export const win = (T: number, start: number, seconds: number) => clamp((T - start) / seconds)
/**
 * The curve alone would reach only about 0.999 at 1 and fall below 0 for a negative x, so both
 * ends are set exactly. `Mark` relies on this with `play > 0`.
 */
export const oExpo = (x: number) => (x <= 0 ? 0 : x >= 1 ? 1 : 1 - 2 ** (-10 * x))
export const oCubic = (x: number) => 1 - (1 - clamp(x)) ** 3
export function ioCubic(x: number): number {
  const v = clamp(x)
  return v < 0.5 ? 4 * v ** 3 : 1 - (2 - 2 * v) ** 3 / 2
}

/**
 * The `%` of JavaScript keeps the sign of a: -1 % 10 is -1. Adding b and taking the remainder
 * again gives 9, so things that wrap also do so for negative numbers. b must be positive.
 */
export const modulo = (a: number, b: number) => ((a % b) + b) % b
/**
 * It is 1 on the beat, and with the usual decay about 0.05 is left just before the next, so the
 * return to 1 reads as a hit.
 */
export const beatPulse = (T: number, decay = 0.14) => Math.exp(-modulo(T, BEAT) / decay)
export const barPulse = (T: number, decay = 0.22) => Math.exp(-modulo(T, BAR) / decay)

/** A chapter's card shrinks into a badge just before the next bar. */
export const chapterK = (T: number, start: number) => oExpo(win(T, start + 2.7 * BEAT, 1.15 * BEAT))

// Colours

/** Of "#rrggbb", or of what `mix` has made. */
export function rgb(color: string): number[] {
  // `mix` writes whole channels, so each run of digits is one channel; a decimal would be split in
  // two. Keeping three drops an opacity, if there is one.
  if (!color.startsWith("#")) return (color.match(/\d+/g) ?? []).slice(0, 3).map(Number)
  // All six digits are needed: for a short "#fff" the last slice is empty and gives NaN.
  return [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
}

/**
 * The result is again a colour that `rgb` reads, so mixes can be nested, as `Sea` does for its
 * waves. t is not clamped here.
 */
export function mix(a: string, b: string, t: number): string {
  const to = rgb(b)
  return `rgb(${rgb(a)
    .map((channel, i) => Math.round(lerp(channel, to[i], t)))
    .join()})`
}

export const alpha = (color: string, opacity: number) => `rgba(${rgb(color).join()},${opacity.toFixed(3)})`

export const PAPER = "#F2F3EF"
export const INK = "#15241E"
export const LIME = "#C9F65A"

// Params

export const str = (value: unknown, fallback: string) => (typeof value === "string" && value.trim() ? value : fallback)
export const list = (value: unknown, fallback: readonly string[]): readonly string[] =>
  Array.isArray(value) && value.length ? value.map(String) : fallback
/**
 * Spreading goes by code points, so a character stored as a surrogate pair stays whole.
 */
export const chars = (text: string) => [...text]

// Drawing

export type Ctx = {
  T: number
  ink: string
  paper: string
  lime: string
  muted: string
  font: string
  mono: string
}

export type Params = SceneInput["params"]

export function contextOf({ params, frame, fps, theme, fonts }: SceneInput): Ctx {
  // `startFrame` lets a clip begin later in the film: at 30 fps, a start of 300 and frame 15 give
  // 10.5 s. A start that is missing or not a number counts as 0.
  const T = ((Number(params.startFrame) || 0) + frame) / fps
  // Each system has one of these. The text's own face stands after them, for characters that they lack.
  const mono = `"SF Mono", Menlo, Monaco, Consolas, "DejaVu Sans Mono", ${fonts.text}, monospace`
  // The theme's background becomes the ink and its text the paper. So the "dark" mode of
  // `Backdrop` shows the theme as it is, and "paper" turns it round.
  const { background: ink, text: paper, accent: lime, muted } = theme
  return { T, ink, paper, lime, muted, font: fonts.text, mono }
}

export function Picture({ c, children }: { c: Ctx; children: ReactNode }) {
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: c.ink, fontFamily: c.font }}>
      <svg viewBox={`0 0 ${W} ${H}`} preserveAspectRatio="xMidYMid slice" width="100%" height="100%">
        {children}
      </svg>
    </div>
  )
}

type TxtProps = {
  x: number
  y: number
  s: number
  children: ReactNode
  fill: string
  w?: number
  anchor?: "start" | "middle" | "end"
  ls?: number
  op?: number
  font?: string
  tr?: string
}

/**
 * Without `font`, the face is inherited from `Picture`. `pre` keeps runs of spaces, which SVG text
 * would otherwise collapse.
 */
export function Txt({ x, y, s, children, fill, w = 900, anchor = "start", ls = 0, op = 1, font, tr }: TxtProps) {
  const type = { fontSize: s, fontWeight: w, textAnchor: anchor, letterSpacing: ls, fontFamily: font }
  return (
    <text x={x} y={y} fill={fill} opacity={op} transform={tr} style={{ whiteSpace: "pre" }} {...type}>
      {children}
    </text>
  )
}

/** A rectangle with round corners. */
export const Box = ({ r, ...rest }: SVGProps<SVGRectElement> & { r?: number }) => <rect rx={r} {...rest} />

/**
 * SVG applies the list from right to left: the point (x, y) moves to the origin, the scale acts
 * there, and the point moves back, so it stays in place.
 */
export const scaledAt = (x: number, y: number, sx: number, sy = sx) =>
  `translate(${x} ${y}) scale(${sx} ${sy}) translate(${-x} ${-y})`

type BackdropProps = { c: Ctx; mode: "dark" | "paper"; salt: string; ghost?: string }

/**
 * The salt goes into the gradient's id and the motes' seed. Two backdrops in one document need
 * different salts, or their ids would clash.
 */
export function Backdrop({ c, mode, salt, ghost }: BackdropProps) {
  const isDark = mode === "dark"
  const [base, line] = isDark ? [c.ink, c.paper] : [c.paper, c.ink]
  const glow = isDark ? mix(c.ink, c.paper, 0.075) : mix(c.paper, "#FFFFFF", 0.5)
  const pulse = 0.5 * beatPulse(c.T) + 0.8 * barPulse(c.T)
  // This counts on the same salt giving the same sequence at each draw: then a mote keeps its
  // start, size and speed, and only T moves it. The number and order of the random() calls matter,
  // as one more call would change the motes after it.
  const random = seeded(`cf-motes-${salt}`)
  const motes = Array.from({ length: 34 }, () => {
    const [x, y, speed] = [random() * W, random() * H, 14 + 40 * random()]
    const [r, opacity, isLime] = [1.5 + 3.5 * random(), 0.08 + 0.2 * random(), random() < 0.28]
    return { x, y: modulo(y - speed * c.T, H), r, opacity, fill: isLime && isDark ? c.lime : line }
  })
  return (
    <>
      <radialGradient id={`cf-bg-${salt}`} cx="44%" cy="44%" r="70%">
        <stop offset="0" stopColor={glow} />
        <stop offset="1" stopColor={base} />
      </radialGradient>
      <rect width={W} height={H} fill={base} />
      <rect width={W} height={H} fill={`url(#cf-bg-${salt})`} />
      <g stroke={line} strokeWidth={1.5} opacity={0.035 + 0.025 * pulse}>
        {Array.from({ length: 10 }, (_, i) => (
          <path key={i} d={`M${120 * i} 0V${H}`} />
        ))}
        {Array.from({ length: 17 }, (_, i) => (
          <path key={i} d={`M0 ${120 * i}H${W}`} />
        ))}
      </g>
      {motes.map(({ x, y, r, opacity, fill }, i) => (
        <circle key={i} cx={x} cy={y} r={r} fill={fill} opacity={opacity * (1 + 0.6 * pulse)} />
      ))}
      {ghost && (
        <text
          x={36 + 24 * Math.sin(0.35 * c.T)}
          y={1900}
          fontSize={660}
          fontWeight={900}
          letterSpacing={-20}
          fill="none"
          stroke={line}
          strokeWidth={3}
          opacity={0.075}
        >
          {ghost}
        </text>
      )}
    </>
  )
}

/** Four segments, of which the current chapter's is lit. */
export function Progress({ c, idx, dark, op = 1 }: { c: Ctx; idx: number; dark: boolean; op?: number }) {
  return (
    <g opacity={op}>
      {[0, 1, 2, 3].map(i => {
        const isLit = i === idx
        const fill = isLit ? (dark ? c.lime : c.ink) : dark ? PAPER : INK
        return (
          <Box key={i} x={L + 52 * i} y={362} width={44} height={7} r={3.5} fill={fill} opacity={isLit ? 1 : 0.2} />
        )
      })}
    </g>
  )
}

/** The time line scrolls with the music, and its playhead jumps on each beat. */
export function Ruler({ c, tone }: { c: Ctx; tone: "dark" | "paper" | "card" }) {
  const { T } = c
  const color = tone === "dark" ? PAPER : INK
  // Ticks are numbered in half beats from the start of the film, so a tick keeps its number and
  // its key while it scrolls. Four seconds to each side make 600 px at 150 px a second, more than
  // the 540 to either edge.
  const step = BEAT / 2
  const first = Math.floor((T - 4) / step)
  const ticks = Array.from({ length: Math.ceil((T + 4) / step) - first + 1 }, (_, i) => first + i)
  const pl = beatPulse(T, 0.1)
  return (
    <>
      <rect y={1639.25} width={W} height={1.5} fill={color} opacity={0.1} />
      {ticks.map(k => {
        const x = 540 + (k * step - T) * 150
        if (x < -10 || x > 1090) return null
        // Multiples of 8 are bar lines, the other even ticks are beats and the odd ones half
        // beats. Ticks before 0 work too, as -8 % 8 gives -0, which equals 0.
        const height = k % 8 === 0 ? 46 : k % 2 === 0 ? 24 : 12
        const opacity = (k % 8 === 0 ? 0.34 : 0.2) * clamp(1 - Math.abs(x - 540) / 560)
        return (
          <Box
            key={k}
            x={x - 1.5}
            y={1640 - height / 2}
            width={3}
            height={height}
            r={1.5}
            fill={color}
            opacity={opacity}
          />
        )
      })}
      <g fill={tone === "dark" ? c.lime : c.ink} opacity={0.75}>
        <Box x={537} y={1640 - (80 + 20 * pl) / 2} width={6} height={80 + 20 * pl} r={3} />
        <circle cx={540} cy={1640 - 46 - 10 * pl} r={8} />
      </g>
    </>
  )
}

// The short film by the sea, 360 by 640, of which any moment can be drawn

export type Pal = { name: string; bg: string; accent: string; text: string }
export const PAL_IDS = ["original", "ocean", "amber", "rose", "violet", "jade"] as const
export type PalId = (typeof PAL_IDS)[number]
export const PAL_COLORS: Record<PalId, Omit<Pal, "name">> = {
  original: { bg: "#0E2633", accent: "#FFC861", text: "#F5F4EC" },
  ocean: { bg: "#0D1621", accent: "#4FA3FF", text: "#F5F4EC" },
  amber: { bg: "#21190D", accent: "#FFB547", text: "#F5F4EC" },
  rose: { bg: "#210D11", accent: "#FF6B8A", text: "#F5F4EC" },
  violet: { bg: "#120D21", accent: "#A98BFF", text: "#F5F4EC" },
  jade: { bg: "#0D211C", accent: "#3FD8B0", text: "#F5F4EC" },
}

export const FW = 360

function waveAt(i: number, t: number): string {
  // A higher i is a nearer wave: lower in the picture, taller, shorter in length and faster. From
  // i = 0 to 3 the base goes from 410 to 584 and the length from 190 to 100.
  const [base, amp, length, speed] = [410 + 58 * i, 6 + 4.5 * i, 190 - 30 * i, 0.5 + 0.32 * i]
  const points = Array.from({ length: 32 }, (_, k) => {
    const x = 12 * k
    const swell = amp * Math.sin((2 * Math.PI * x) / length + 2 * Math.PI * t * speed + 1.7 * i)
    const ripple = 0.35 * amp * Math.sin((2 * Math.PI * x) / (0.47 * length) - 3.1 * t * speed)
    return `L${x} ${(base + swell + ripple).toFixed(1)}`
  })
  // The outline is closed along the bottom for the fill. Its points run to x = 372, beyond the
  // film's 360, so the stroke down the right side falls outside the frame's clip.
  return `M0 640L0 ${base}${points.join("")}L372 640Z`
}

/** Sky, sun, birds and sea. */
export function Sea({ id, t, pal }: { id: string; t: number; pal: Pal }) {
  const sunY = 372 - 150 * oCubic(clamp(t / 5.5)) + 4 * Math.sin(1.3 * t)
  return (
    <>
      <linearGradient id={`${id}-sky`} x2="0" y2="1">
        <stop offset="0" stopColor={pal.bg} />
        <stop offset="0.5" stopColor={mix(pal.bg, pal.accent, 0.3)} />
        <stop offset="1" stopColor={mix(pal.accent, pal.text, 0.3)} />
      </linearGradient>
      <radialGradient id={`${id}-sun`}>
        <stop offset="0" stopColor={pal.accent} stopOpacity={0.55} />
        <stop offset="1" stopColor={pal.accent} stopOpacity={0} />
      </radialGradient>
      <rect width={FW} height={396} fill={`url(#${id}-sky)`} />
      <circle cx={232} cy={sunY} r={130} fill={`url(#${id}-sun)`} />
      <circle cx={232} cy={sunY} r={56} fill={pal.accent} />
      {[0, 1, 2].map(i => {
        // The wrap is 420 wide and shifted by 30, so a bird flies from -30 to 390 and jumps back
        // while it is outside the film's 360.
        const [x, y] = [modulo(30 + 70 * i + t * (14 + 5 * i), 420) - 30, 150 + 34 * i + 6 * Math.sin(2 * t + i)]
        const sz = 1 - 0.2 * i
        const d = `M${x - 9 * sz} ${y - 4 * sz}Q${x - 4 * sz} ${y - 7 * sz} ${x} ${y}Q${x + 4 * sz} ${y - 7 * sz} ${x + 9 * sz} ${y - 4 * sz}`
        return (
          <path key={i} d={d} fill="none" stroke={pal.text} strokeWidth={2.4} strokeLinecap="round" opacity={0.7} />
        )
      })}
      <rect y={392} width={FW} height={248} fill={mix(pal.bg, pal.accent, 0.5)} />
      {[0, 1, 2, 3].map(i => {
        const d = waveAt(i, t)
        // Black grows from 0.08 to 0.38 and the accent shrinks from 0.4 to 0.13, so nearer waves
        // are darker. Being drawn later, they cover the foot of those behind.
        const fill = mix(mix(pal.bg, "#000000", 0.08 + 0.1 * i), pal.accent, 0.4 - 0.09 * i)
        return (
          <g key={i}>
            <path d={d} fill={fill} />
            <path d={d} fill="none" stroke={pal.text} strokeWidth={1.6} opacity={0.3 - 0.04 * i} />
          </g>
        )
      })}
      {[0, 1, 2, 3, 4, 5].map(i => {
        const half = 46 - 6 * i
        const place = { x: 232 + 8 * Math.sin(2.2 * t + i) - half, y: 400 + 14 * i, width: 2 * half, height: 3.5 }
        const opacity = (0.9 - 0.1 * i) * (0.6 + 0.4 * Math.sin(3 * t + 1.3 * i))
        return <Box key={i} {...place} r={1.75} fill={mix(pal.accent, pal.text, 0.5)} opacity={opacity} />
      })}
    </>
  )
}

export type FilmProps = {
  c: Ctx
  id: string
  x: number
  y: number
  w: number
  t: number
  pal: Pal
  title: string
  lines: readonly string[]
  rot?: number
  shadow?: boolean
  live?: string
}

type FilmFrameProps = Omit<FilmProps, "c" | "title" | "live"> & {
  /** A caption is as large as it has room. */
  captionSize: (line: string) => number
  children: ReactNode
  /**
   * Drawn last and outside the clip, so it may reach over the film's edge, while `children` are
   * clipped and lie below the caption. Both count in the film's units.
   */
  over?: ReactNode
}

/** The film's round frame, its caption and its bar; the cut draws kicker and title. */
export function FilmFrame({
  id,
  x,
  y,
  w,
  t,
  pal,
  lines,
  rot = 0,
  shadow = true,
  captionSize,
  children,
  over,
}: FilmFrameProps) {
  // Captions and bar loop every ten seconds: at t = 12 the first caption is back and the bar
  // stands at 64 of 320. `Sea` gets the full t, so the water does not jump at the loop.
  const tt = modulo(t, 10)
  // The fade below lists 3.4 and 6.7 again, so change them together. The first caption waits until
  // second 1, and a missing line draws no caption at all.
  const at = tt < 3.4 ? 0 : tt < 6.7 ? 1 : 2
  const line = lines[at] ?? ""
  const size = captionSize(line)
  // Leaves 18 units on each side of the text. Size and weight must match those of the `Txt` below,
  // or the pill would not fit.
  const width = tw(line, size, 700) + 36
  // The rotation stands before the scale in the list, so its centre is in outer pixels: half of w,
  // and half of the height w * 16 / 9.
  const turn = rot ? ` rotate(${rot} ${w / 2} ${(w * 16) / 18})` : ""
  return (
    <g transform={`translate(${x} ${y})${turn} scale(${w / FW})`}>
      {shadow && <Box x={10} y={26} width={FW} height={640} r={30} fill="#000" opacity={0.32} />}
      <clipPath id={`${id}-c`}>
        <Box width={FW} height={640} r={28} />
      </clipPath>
      <g clipPath={`url(#${id}-c)`}>
        <Sea id={id} t={t} pal={pal} />
        {children}
        {line && (
          <g opacity={win(tt, [1, 3.4, 6.7][at], 0.25)}>
            <Box x={180 - width / 2} y={530} width={width} height={42} r={21} fill="#000" opacity={0.38} />
            <Txt x={180} y={559} s={size} w={700} anchor="middle" fill={pal.text}>
              {line}
            </Txt>
          </g>
        )}
        <Box x={20} y={616} width={320} height={5} r={2.5} fill={pal.text} opacity={0.22} />
        <Box x={20} y={616} width={32 * tt} height={5} r={2.5} fill={pal.accent} />
      </g>
      <Box width={FW} height={640} r={28} fill="none" stroke={pal.text} strokeOpacity={0.16} strokeWidth={2} />
      {over}
    </g>
  )
}

// Chapter two: the playhead is dragged along the film

const SCRUB = [
  [bt(6), 0.18],
  [bt(6, 2), 0.64],
  [bt(7), 0.3],
  [bt(7, 2), 0.88],
  [bt(8), 0.12],
]

export function scrubAt(T: number): number {
  // The comparison is strict, so a time exactly on a line starts the leg from there. Index 0 means
  // before the first leg and -1 after the last, and both hold still.
  const next = SCRUB.findIndex(([at]) => T < at)
  if (next === 0) return SCRUB[0][1]
  if (next < 0) return SCRUB[SCRUB.length - 1][1]
  const [[ta, pa], [tb, pb]] = [SCRUB[next - 1], SCRUB[next]]
  // Each leg waits 0.06 s, then eases to arrive on the next line. At bt(6, 1) the window is 46%
  // through, the ease gives about 0.40, and the position is about 0.36.
  return lerp(pa, pb, ioCubic(win(T, ta + 0.06, tb - ta - 0.06)))
}

// Chapter four: one film in many cuts

const PAL_BEATS = ["original", "ocean", "rose", "jade"] as const

/** The film's own clock, which follows the pace, so that any frame can be drawn alone. */
export function filmClock4(T: number): number {
  // Film time adds up the pace over the seconds passed; T times the current pace would jump at
  // each change. `cutAt` names the same lines and paces, so change both together.
  const [a, b, e] = [bt(19), bt(19, 2), bt(20)]
  if (T <= a) return T - bt(17) + 2.2
  // Min and max confine each pace to its own half bar. At bt(20), 0.8 × 0.857 + 1.3 × 0.857 is
  // about 1.8, which on top of the 5.628 at bt(19) makes 7.428.
  const paced = 0.8 * (Math.min(T, b) - a) + 1.3 * Math.max(0, Math.min(T, e) - b)
  return a - bt(17) + 2.2 + paced + Math.max(0, T - e)
}

/** What is set at a moment of the chapter. */
export function cutAt(T: number) {
  // A time exactly on a line belongs to what begins there.
  const bar = Math.floor(T / BAR + 1e-6)
  // Whole beats since bar 17, held within 0 to 3: the division fits the number to the range of
  // `clamp` and the product takes it back. At 1.5 beats it is 1, which picks "ocean".
  const beat = clamp(Math.floor((T - bt(17)) / BEAT + 1e-6) / 3) * 3
  const palette: PalId = bar < 17 ? "original" : bar === 17 ? PAL_BEATS[Math.round(beat)] : "jade"
  const isSilent = T >= bt(18, 2) && T < bt(19)
  const pace = T < bt(19) || T >= bt(20) ? 1 : T < bt(19, 2) ? 0.8 : 1.3
  const flash = bar === 17 ? Math.exp(-modulo(T - bt(17), BEAT) / 0.12) : 0
  return { bar, palette, isSilent, pace, flash }
}

export function MuteBadge() {
  return (
    <>
      <circle cx={582} cy={588} r={34} fill="#000" opacity={0.5} />
      <path d="M566 578h10l12-10v40l-12-10h-10Z" fill={PAPER} />
      <path d="M594 576l16 24M610 576l-16 24" stroke={PAPER} strokeWidth={4} strokeLinecap="round" />
    </>
  )
}

export function Swatches({ c, current, children }: { c: Ctx; current: PalId; children: ReactNode }) {
  return (
    <>
      {PAL_IDS.map((id, i) => {
        const x = 106 + 84 * i
        // 19.1 is 27 × cos 45°, so the ends of the path lie on the circle and its arc fills the
        // lower right half with the accent.
        const { bg, accent } = PAL_COLORS[id]
        return (
          <g key={id}>
            <circle cx={x} cy={1166} r={27} fill={bg} />
            <path d={`M${x + 19.1} ${1166 - 19.1}A27 27 0 0 1 ${x - 19.1} ${1166 + 19.1}Z`} fill={accent} />
            {id === current && <circle cx={x} cy={1166} r={36} fill="none" stroke={c.lime} strokeWidth={5} />}
          </g>
        )
      })}
      {children}
    </>
  )
}

type LevelsProps = { c: Ctx; row: number; isOn: boolean; from: number; count: number }

export function Levels({ c, row, isOn, from, count }: LevelsProps) {
  const fill = isOn ? (row ? c.paper : c.lime) : c.muted
  return Array.from({ length: count }, (_, i) => {
    // The product stays within 0 and 1, so lit bars are 6 to 34 high. It depends on T, row and i
    // alone, with no memory of earlier frames.
    const level = Math.abs(Math.sin(c.T * (5.3 + 2.1 * row) + 0.9 * i) * Math.cos(2.3 * c.T + 0.37 * i))
    const height = isOn ? 6 + 28 * level : 3
    const place = { x: from + 16 * i, y: 1142 + 48 * row - height / 2, width: 9, height }
    return <Box key={i} {...place} r={4.5} fill={fill} opacity={isOn ? 0.9 : 0.5} />
  })
}

export function Toggle({ c, isOn, label }: { c: Ctx; isOn: boolean; label: string }) {
  return (
    <>
      <Box x={542} y={1133} width={140} height={66} r={33} fill={isOn ? c.lime : alpha(PAPER, 0.18)} />
      <circle cx={isOn ? 649 : 575} cy={1166} r={25} fill={isOn ? c.ink : c.paper} />
      <Txt x={702} y={1181} s={42} fill={c.paper}>
        {label}
      </Txt>
    </>
  )
}

export function Paces({ c, current }: { c: Ctx; current: number }) {
  return [0.8, 1, 1.3].map((pace, i) => {
    // Compared exactly, so `current` must be one of these three numbers, as the pace from `cutAt`
    // is. Another value, such as 1.15, lights none.
    const isCurrent = pace === current
    const look = isCurrent ? { fill: c.lime, stroke: c.lime } : { fill: "none", stroke: PAPER, strokeOpacity: 0.35 }
    return (
      <g key={pace}>
        <Box x={L + 180 * i} y={1132} width={160} height={70} r={35} strokeWidth={3} {...look} />
        <Txt x={L + 180 * i + 80} y={1181} s={42} anchor="middle" fill={isCurrent ? c.ink : c.paper}>
          {`${pace}×`}
        </Txt>
      </g>
    )
  })
}

/** The music drops: a ring of rays bursts over the chapter's card. */
export function Burst({ c, y, k }: { c: Ctx; y: number; k: number }) {
  // The burst has faded to nothing after 0.55 s, so no ray is cut short when they are taken away
  // here.
  if (c.T >= bt(16) + 0.6) return null
  const q = oCubic(win(c.T, bt(16), 0.55))
  return (
    <g opacity={(1 - q) * (1 - k)} stroke={c.ink} strokeLinecap="round">
      {Array.from({ length: 28 }, (_, i) => {
        const angle = (2 * Math.PI * i) / 28 + 0.11
        const [from, length] = [140 + 520 * q, 90 + 260 * (1 - q)]
        const [dx, dy] = [Math.cos(angle), Math.sin(angle)]
        const d = `M${300 + from * dx} ${y + from * dy}l${length * dx} ${length * dy}`
        return <path key={i} d={d} strokeWidth={i % 2 ? 6 : 12} opacity={0.5} />
      })}
    </g>
  )
}

const VERSIONS: [palette: PalId, pace: number, degrees: number][] = [
  ["rose", 1.3, -10.5],
  ["ocean", 0.8, -3.5],
  ["original", 1, 3.5],
  ["jade", 1.15, 10.5],
]

/** Where each of the four versions stands: on one pile, then in an arc. */
export function fanOf(T: number, pivotY: number) {
  // Until the second beat of bar 20 this is 0, which makes all the angles 0 and puts the four in
  // one place. The sway is multiplied by it too, so the pile lies still.
  const fan = oExpo(win(T, bt(20, 1), 0.4))
  return VERSIONS.map(([palette, pace, degrees], i) => {
    const rot = degrees * fan + 1.2 * Math.sin(2.2 * (T - bt(21)) + i) * fan
    // The centres lie on a circle of 1145 px around (473, pivotY). Without sway, 10.5° gives a cx
    // of about 682 and a cy about 1126 above the pivot.
    const a = (rot * Math.PI) / 180
    const place = { cx: 473 + 1145 * Math.sin(a), cy: pivotY - 1145 * Math.cos(a) }
    // At bt(20) the four stand at 2.2, 3.3, 4.4 and 5.5 s, and from there each runs at its own
    // pace.
    return { palette, rot, ...place, t: 2.2 + (T - bt(20)) * pace + 1.1 * i }
  })
}

// The outro

/** The mark's bars (left, top, width) and its play key, on a square of 100 units. */
const MARK_BARS = [
  [16, 20, 68],
  [16, 43.5, 68],
  [16, 67, 41.4],
]
/**
 * The height of a bar and also the width it starts with. With round ends that is a dot, the one
 * `Encore` closes upon.
 */
const MARK_STROKE = 13
/**
 * (x, y) is the point about which the key grows and the middle of its glow. `rounding` is the
 * width of a stroke with round joins, which softens the corners.
 */
const PLAY = { d: "M64.5 62.13L84.98 73.5L64.5 84.88Z", x: 71.67, y: 73.5, rounding: 2.73 }

/** Where the film stands at the end, larger than in any chapter. */
export const ENCORE = { x: 300, y: 285, w: 480 }

/** The film plays once more, whole. Then it closes upon the dot from which the mark is written. */
export function Encore({ c, children }: { c: Ctx; children: ReactNode }) {
  const { T } = c
  // It ends on the very line where `Mark` starts its first bar, so the dot is handed over with
  // neither gap nor overlap.
  if (T < bt(24) || T >= bt(25, 2)) return null
  const come = oExpo(win(T, bt(24), 0.34))
  const close = ioCubic(win(T, bt(25, 1), BEAT))
  const dot = 5 * MARK_STROKE
  // 287.5, 375 and 5 repeat the translate and scale of the group in `Mark` and must change with
  // them. The frame ends at (367.5, 475) as a dot of 65, just where the first bar begins.
  const frame = {
    x: lerp(ENCORE.x, 287.5 + 5 * MARK_BARS[0][0], close),
    y: lerp(ENCORE.y, 375 + 5 * MARK_BARS[0][1], close),
    width: lerp(ENCORE.w, dot, close),
    height: lerp((ENCORE.w * 16) / 9, dot, close),
    r: lerp(38, dot / 2, close),
  }
  return (
    <g opacity={come} transform={`translate(${120 * (1 - come)} 0)`}>
      <clipPath id="cf-encore">
        <Box {...frame} />
      </clipPath>
      <g clipPath="url(#cf-encore)">{children}</g>
      <Box {...frame} fill={c.paper} opacity={close ** 3} />
    </g>
  )
}

/** The mark is written on the beat, and its play key pops in on the next bar. */
export function Mark({ c }: { c: Ctx }) {
  const { T } = c
  // Exactly 0 until bar 26, which keeps the key out of the picture. Then the key grows from about
  // 0.3 of its size and is opaque once this reaches 0.625.
  const play = oExpo(win(T, bt(26), 0.22))
  const glow = clamp((T - bt(26)) / 0.6)
  return (
    <>
      {T >= bt(26) && (
        <>
          <radialGradient id="cf-mglow">
            <stop offset="0" stopColor={c.lime} stopOpacity={0.4} />
            <stop offset="1" stopColor={c.lime} stopOpacity={0} />
          </radialGradient>
          <circle
            cx={287.5 + 5 * PLAY.x}
            cy={375 + 5 * PLAY.y}
            r={80 + 420 * oCubic(glow)}
            fill="url(#cf-mglow)"
            opacity={0.9 * (1 - 0.7 * glow)}
          />
        </>
      )}
      <g transform="translate(287.5 375) scale(5)">
        {MARK_BARS.map(([x, y, width], i) => {
          const start = bt(25, 2 + 0.5 * i)
          if (T < start) return null
          // Each bar grows from a dot to its full width. The third stops at 41.4, so it ends at x
          // = 57.4, short of the key at 64.5.
          const grown = lerp(MARK_STROKE, width, oExpo(win(T, start, 0.2)))
          return <Box key={i} x={x} y={y} width={grown} height={MARK_STROKE} r={MARK_STROKE / 2} fill={c.paper} />
        })}
        {play > 0 && (
          <path
            d={PLAY.d}
            fill={c.lime}
            stroke={c.lime}
            strokeWidth={PLAY.rounding}
            strokeLinejoin="round"
            opacity={clamp(1.6 * play)}
            transform={scaledAt(PLAY.x, PLAY.y, 0.3 + 0.7 * play)}
          />
        )}
      </g>
    </>
  )
}

export type Stat = { value: string; label: string; note: string[] }

/** Up to three figures; only a missing list falls back. */
export function statsOf(value: unknown, fallback: readonly unknown[]): Stat[] {
  // An empty list stays empty, and a null entry becomes a figure whose parts are all blank.
  return (Array.isArray(value) ? value : fallback).slice(0, 3).map(entry => {
    const { value, label, note } = (entry ?? {}) as Record<string, unknown>
    // Numbers are kept, so 0 becomes "0", while null or an object becomes blank. A single note is
    // wrapped in a list below, and blank notes are dropped.
    const text = (part: unknown) => (typeof part === "string" || typeof part === "number" ? String(part) : "")
    return {
      value: text(value),
      label: text(label),
      note: (Array.isArray(note) ? note : [note]).map(text).filter(Boolean),
    }
  })
}
