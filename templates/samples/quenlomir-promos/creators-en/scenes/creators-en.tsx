// The creators film, English cut: four chapters and an outro, upright, on the bars of its music.
import { clamp, type SceneInput } from "@quenlomir/scene"

/**
 * Entries with label, type, default and limits describe single inputs, while the plain strings
 * only say what a param holds. The defaults repeat fallbacks that stand in the code, such as FILM
 * and the second argument of str, so a changed default has to be changed there too. The limit of
 * three captions matches the three time slots in FilmFrame.
 */
export const meta = {
  title: "Sorvane for creators (vertical, English)",
  description:
    "One line becomes a film, any frame is a drag away, one word changes it, and one film has many cuts; then an outro.",
  aspects: ["portrait"],
  params: {
    part: "c1, c2, c3, c4 or outro: which part of the film this scene is. Set by the build; changed in code.",
    startFrame:
      "The scene's first frame in the whole film, which keeps it on the beat. Change it together with the durations.",
    chapter: { label: "Chapter number", type: "text", default: "01", maxLength: 2 },
    chapterTitle: { label: "Chapter title", type: "text", default: "One line, one film", maxLength: 24 },
    filmTitle: { label: "Sample film title", type: "text", default: "Summer sea", maxLength: 14 },
    filmLines: {
      label: "Sample film captions",
      type: "list",
      default: ["The first wave is cold", "Nobody wants to go home", "See you next weekend"],
      max: 3,
      maxLength: 24,
    },
    ask: "Chapter one: the question above the typed request.",
    prompt: "Chapter one: the request, up to three lines.",
    headline: "Chapter one: the headline. Chapters two and three: two texts, plain and highlighted.",
    claim: "Chapter one: two lines in the coloured block.",
    chips: "Chapter one: three short chips.",
    note: "Chapter one: two small lines.",
    liveLabel: "Chapter one: what stands before the live frame number.",
    frameLabel: "Chapter two: the label above the frame number.",
    side: "Chapter two: two lines beside the film.",
    callout: "Chapter two: points at the first word of the film's title.",
    file: "Chapter three: the file on the code panel.",
    before: "Chapter three: the film's title before the edit.",
    after: "Chapter three: the film's title after the edit.",
    swapNote: "Chapter three: the line under the old and the new word.",
    compiling: "Chapter three: first line of the pill while the scene compiles.",
    compilingWhere: "Chapter three: its second line.",
    updated: "Chapter three: the pill after the update.",
    statement: "Chapter three: a lead line and a highlighted line.",
    footnote: "Chapter three: two small lines.",
    heads: "Chapter four: three headlines, on colours, voice and pace.",
    tracks: "Chapter four: labels of the voice and the music track.",
    onOff: "Chapter four: labels of the switch.",
    finale: "Chapter four: a first line and a highlighted line.",
    footer: "Chapter four: a small line at the end.",
    kicker: "Outro: the line above the figures.",
    stats: "Outro: up to three figures, each with value, label and note (one text or two).",
    brand: "Outro: the product's name.",
    tagline: "Outro: two lines.",
  },
}

// kit ../creators-kit/kit.tsx
import { seeded } from "@quenlomir/scene"
import type { ReactNode, SVGProps } from "react"

/**
 * Positions throughout are in this 1080 by 1920 space, which Picture maps to the real size through
 * its viewBox. Many literals are derived from it: 540 is the middle of the picture, and 473 is
 * about the middle between L and R, (72 + 875) / 2.
 */
const [W, H] = [1080, 1920]
/** Nothing that has to be read lies outside: the apps lay their buttons and texts there. */
const [L, R] = [72, 875]

// Time, in seconds of the whole film

const BEAT = 60 / 140.005
/**
 * One bar lasts about 1.714 s, so the film's 28 bars take 48 s. Beats may be fractions: bt(2, 1.5)
 * is 2.375 bars, or 4.07 s.
 */
const BAR = 4 * BEAT
/** The second of a beat; both count from 0. */
const bt = (bar: number, beat = 0) => (bar + beat / 4) * BAR

/**
 * Values of t beyond 0 to 1 would overshoot both ends, so callers pass progress that has already
 * been limited.
 */
const lerp = (a: number, b: number, t: number) => a + (b - a) * t
/**
 * Turns film time into progress: 0 before start, 1 once the given seconds have passed. With a
 * start of bt(12, 3) and 0.24 seconds, it gives 0.5 at 0.12 s after that beat. Nearly every
 * movement is this value put through one of the easings below.
 */
const win = (T: number, start: number, seconds: number) => clamp((T - start) / seconds)
/**
 * Half the way is done at x = 0.1 and about 97 percent at 0.5, which gives the hard arrivals on
 * the beat. The ends are set by hand because the formula stops at 0.999 for x = 1, while callers
 * test for exactly 0 or 1 to decide whether something is drawn.
 */
const oExpo = (x: number) => (x <= 0 ? 0 : x >= 1 ? 1 : 1 - 2 ** (-10 * x))
/**
 * Limits its own input, so raw quotients can be passed. It starts fast and settles softly: 0.5
 * gives 0.875.
 */
const oCubic = (x: number) => 1 - (1 - clamp(x)) ** 3
/**
 * Slow at both ends: 0.25 gives 0.0625 and 0.75 gives 0.9375. It serves moves that start and stop
 * in view, such as the dragged playhead.
 */
function ioCubic(x: number): number {
  const v = clamp(x)
  return v < 0.5 ? 4 * v ** 3 : 1 - (2 - 2 * v) ** 3 / 2
}

/**
 * JavaScript's % keeps the sign of its left side, so a second step brings the result into 0 to b.
 * A mote that has drifted to y = -10 comes back at 1910 instead of staying above the picture.
 */
const modulo = (a: number, b: number) => ((a % b) + b) % b
/**
 * Is 1 on the beat and falls to 37 percent after decay seconds; with 0.14 about 5 percent is left
 * when the next beat comes. It counts from second 0 of the film, so T must be film time, not scene
 * time, or the pulses leave the beat.
 */
const beatPulse = (T: number, decay = 0.14) => Math.exp(-modulo(T, BEAT) / decay)
/**
 * The same pulse for the first beat of a bar. Backdrop adds both, so the start of a bar shows more
 * strongly than the other beats.
 */
const barPulse = (T: number, decay = 0.22) => Math.exp(-modulo(T, BAR) / decay)

/** A chapter's card shrinks into a badge just before the next bar. */
const chapterK = (T: number, start: number) => oExpo(win(T, start + 2.7 * BEAT, 1.15 * BEAT))

// Colours

/** Of "#rrggbb", or of what `mix` has made. */
function rgb(color: string): number[] {
  // Nested mixes, as in the wave fills of Sea, hand the result of mix back to this function. The
  // first three runs of digits are taken as channels, which holds because mix rounds them: a
  // decimal point would split one channel into two.
  if (!color.startsWith("#")) return (color.match(/\d+/g) ?? []).slice(0, 3).map(Number)
  // Reads two hex digits at each of the offsets 1, 3 and 5, so "#C9F65A" becomes 201, 246, 90. The
  // short form with three digits does not fit these offsets.
  return [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
}

/**
 * Blends channel by channel and returns an rgb() string, which rgb can read again. Black and white
 * at 0.5 give 127.5 per channel, rounded to rgb(128,128,128).
 */
function mix(a: string, b: string, t: number): string {
  const to = rgb(b)
  return `rgb(${rgb(a)
    .map((channel, i) => Math.round(lerp(channel, to[i], t)))
    .join()})`
}

/**
 * Three decimals keep long fractions out of the attribute: INK at 0.12 becomes
 * rgba(21,36,30,0.120).
 */
const alpha = (color: string, opacity: number) => `rgba(${rgb(color).join()},${opacity.toFixed(3)})`

/**
 * These three colours are fixed, while c.paper, c.ink and c.lime come from the theme. A changed
 * theme therefore moves the fields of Ctx but not the shapes drawn with these constants, such as
 * the ruler's ticks or the unlit progress segments.
 */
const PAPER = "#F2F3EF"
const INK = "#15241E"
const LIME = "#C9F65A"

// Params

const str = (value: unknown, fallback: string) => (typeof value === "string" && value.trim() ? value : fallback)
/**
 * A missing or empty list falls back as a whole; a short one is kept as it is. Callers therefore
 * cut long lists with slice and give a missing second text an empty default, as in [plain, marked
 * = ""].
 */
const list = (value: unknown, fallback: readonly string[]): readonly string[] =>
  Array.isArray(value) && value.length ? value.map(String) : fallback
/**
 * Spreading splits by code point, so a character stored as two UTF-16 units stays whole when the
 * request is typed, measured or sent flying.
 */
const chars = (text: string) => [...text]

// Drawing

type Ctx = {
  /**
   * Seconds since the start of the whole film, not of this scene. It is compared directly with
   * bt(...), so a chapter can be written in the bars of the music.
   */
  T: number
  ink: string
  paper: string
  lime: string
  muted: string
  font: string
  mono: string
}

type Params = SceneInput["params"]

function contextOf({ params, frame, fps, theme, fonts }: SceneInput): Ctx {
  // A missing or unreadable startFrame counts as 0. With 514 and 30 frames per second, the scene's
  // first frame has T = 17.13 s, next to bt(10) at 17.14, where chapter three begins. A wrong
  // startFrame shifts the whole choreography, as no part keeps a clock of its own.
  const T = ((Number(params.startFrame) || 0) + frame) / fps
  // Each system has one of these. The text's own face stands after them, for characters that they lack.
  const mono = `"SF Mono", Menlo, Monaco, Consolas, "DejaVu Sans Mono", ${fonts.text}, monospace`
  // The theme is taken as a dark one: its background becomes ink and its text colour becomes
  // paper. Chapter two gets its light look by swapping the two in Backdrop, not by another theme.
  const { background: ink, text: paper, accent: lime, muted } = theme
  return { T, ink, paper, lime, muted, font: fonts.text, mono }
}

/**
 * The slice setting fills the frame and crops what stands over if its shape differs from 9 by 16.
 * The font family is set on this outer box, and each Txt without a font of its own inherits it.
 */
function Picture({ c, children }: { c: Ctx; children: ReactNode }) {
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: c.ink, fontFamily: c.font }}>
      <svg viewBox={`0 0 ${W} ${H}`} preserveAspectRatio="xMidYMid slice" width="100%" height="100%">
        {children}
      </svg>
    </div>
  )
}

/**
 * Here y is the text's baseline and w is the font weight, whereas w is a width in FilmProps. An
 * undefined font leaves the inherited family in place.
 */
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
 * White space is kept as given, so the drawn line agrees with widths that were measured blank by
 * blank. Letter spacing is not part of what tw measures, so a line with ls runs wider or narrower
 * than its measured width.
 */
function Txt({ x, y, s, children, fill, w = 900, anchor = "start", ls = 0, op = 1, font, tr }: TxtProps) {
  const type = { fontSize: s, fontWeight: w, textAnchor: anchor, letterSpacing: ls, fontFamily: font }
  return (
    <text x={x} y={y} fill={fill} opacity={op} transform={tr} style={{ whiteSpace: "pre" }} {...type}>
      {children}
    </text>
  )
}

/** A rectangle with round corners. */
const Box = ({ r, ...rest }: SVGProps<SVGRectElement> & { r?: number }) => <rect rx={r} {...rest} />

/**
 * Read from right to left: the point moves to the origin, the scale is applied, and the point
 * moves back, so it stays in place while everything around it grows. A separate sy allows
 * squashing, which PromptBox uses to close its box like a lid.
 */
const scaledAt = (x: number, y: number, sx: number, sy = sx) =>
  `translate(${x} ${y}) scale(${sx} ${sy}) translate(${-x} ${-y})`

/**
 * The salt does two jobs: it seeds the motes, so chapters get different patterns, and it names the
 * gradient, so its id has to be unique within one drawing.
 */
type BackdropProps = { c: Ctx; mode: "dark" | "paper"; salt: string; ghost?: string }

function Backdrop({ c, mode, salt, ghost }: BackdropProps) {
  const isDark = mode === "dark"
  const [base, line] = isDark ? [c.ink, c.paper] : [c.paper, c.ink]
  const glow = isDark ? mix(c.ink, c.paper, 0.075) : mix(c.paper, "#FFFFFF", 0.5)
  // On the first beat of a bar both pulses are 1 and this is 1.3; on the next beat it is about
  // 0.61. Grid and motes brighten by it.
  const pulse = 0.5 * beatPulse(c.T) + 0.8 * barPulse(c.T)
  // The generator is made anew for each frame from the same text, so a mote has the same start,
  // speed and size in every frame and only T moves it. Without the fixed seed the motes would jump
  // about.
  const random = seeded(`cf-motes-${salt}`)
  const motes = Array.from({ length: 34 }, () => {
    // Each mote takes six numbers from the generator in a fixed order. Adding, removing or moving
    // a random() call changes all motes that follow.
    const [x, y, speed] = [random() * W, random() * H, 14 + 40 * random()]
    const [r, opacity, isLime] = [1.5 + 3.5 * random(), 0.08 + 0.2 * random(), random() < 0.28]
    // The position is computed from T rather than stepped, so a single frame can be drawn without
    // those before it. The speed of 14 to 54 units per second points upwards, and modulo brings a
    // mote back in at the bottom. Lime ones keep their colour on dark ground only.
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
function Progress({ c, idx, dark, op = 1 }: { c: Ctx; idx: number; dark: boolean; op?: number }) {
  return (
    <g opacity={op}>
      {[0, 1, 2, 3].map(i => {
        const isLit = i === idx
        // The unlit segments use the fixed colours and the lit one the theme's; on paper the lit
        // one is ink, because lime would hardly stand out there.
        const fill = isLit ? (dark ? c.lime : c.ink) : dark ? PAPER : INK
        return (
          <Box key={i} x={L + 52 * i} y={362} width={44} height={7} r={3.5} fill={fill} opacity={isLit ? 1 : 0.2} />
        )
      })}
    </g>
  )
}

/** The time line scrolls with the music, and its playhead jumps on each beat. */
function Ruler({ c, tone }: { c: Ctx; tone: "dark" | "paper" | "card" }) {
  const { T } = c
  const color = tone === "dark" ? PAPER : INK
  const step = BEAT / 2
  // Ticks are numbered by half beats from the start of the film. Four seconds to either side are
  // 600 units at 150 per second, a little more than the 540 between the playhead and the edge.
  const first = Math.floor((T - 4) / step)
  const ticks = Array.from({ length: Math.ceil((T + 4) / step) - first + 1 }, (_, i) => first + i)
  const pl = beatPulse(T, 0.1)
  return (
    <>
      <rect y={1639.25} width={W} height={1.5} fill={color} opacity={0.1} />
      {ticks.map(k => {
        // A tick stands at 540 at the moment it sounds and moves left by 150 units per second. One
        // that is due in 2 s stands at 840.
        const x = 540 + (k * step - T) * 150
        if (x < -10 || x > 1090) return null
        // Eight half beats make a bar, so multiples of 8 are tallest, other even numbers are
        // beats, and odd ones lie between beats. Negative numbers, which occur in the first four
        // seconds, work too, since -8 % 8 is -0 and equals 0.
        const height = k % 8 === 0 ? 46 : k % 2 === 0 ? 24 : 12
        // The ticks fade with their distance and reach zero at 560 units, just outside the
        // picture, so none appears or vanishes with a jump.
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

type Pal = { name: string; bg: string; accent: string; text: string }
/**
 * The order of this list is the order of the swatches in chapter four. PalId is derived from it,
 * so a new id makes the compiler ask for its colours in PAL_COLORS and its name in PAL_NAMES.
 */
const PAL_IDS = ["original", "ocean", "amber", "rose", "violet", "jade"] as const
type PalId = (typeof PAL_IDS)[number]
const PAL_COLORS: Record<PalId, Omit<Pal, "name">> = {
  original: { bg: "#0E2633", accent: "#FFC861", text: "#F5F4EC" },
  ocean: { bg: "#0D1621", accent: "#4FA3FF", text: "#F5F4EC" },
  amber: { bg: "#21190D", accent: "#FFB547", text: "#F5F4EC" },
  rose: { bg: "#210D11", accent: "#FF6B8A", text: "#F5F4EC" },
  violet: { bg: "#120D21", accent: "#A98BFF", text: "#F5F4EC" },
  jade: { bg: "#0D211C", accent: "#3FD8B0", text: "#F5F4EC" },
}

/**
 * The small film is always drawn 360 units wide and then scaled by w / FW. To point at something
 * inside it from outside, as Part2 does, multiply its inner position by the same factor and add
 * the film's x or y.
 */
const FW = 360

function waveAt(i: number, t: number): string {
  // From back to front the waves lie lower, are higher and shorter, and move faster: wave 0 rests
  // at 410 with a height of 6, wave 3 at 584 with 19.5. That difference gives the sea its depth.
  const [base, amp, length, speed] = [410 + 58 * i, 6 + 4.5 * i, 190 - 30 * i, 0.5 + 0.32 * i]
  // Points 12 units apart run from 0 to 372, past the film's edge at 360, so the closing side and
  // its outline stay outside the clip.
  const points = Array.from({ length: 32 }, (_, k) => {
    const x = 12 * k
    const swell = amp * Math.sin((2 * Math.PI * x) / length + 2 * Math.PI * t * speed + 1.7 * i)
    // The ripple has 35 percent of the height and runs against the swell, as its time term has the
    // other sign. The surface thus keeps changing its shape instead of sliding along as one piece.
    const ripple = 0.35 * amp * Math.sin((2 * Math.PI * x) / (0.47 * length) - 3.1 * t * speed)
    return `L${x} ${(base + swell + ripple).toFixed(1)}`
  })
  return `M0 640L0 ${base}${points.join("")}L372 640Z`
}

/** Sky, sun, birds and sea. */
function Sea({ id, t, pal }: { id: string; t: number; pal: Pal }) {
  // The sun climbs from 372 to 222 within 5.5 s, quickly at first, and then bobs by 4 units. It is
  // drawn before the sea, whose top edge at 392 hides its lower part at the start, so the order of
  // the shapes matters.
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
        // A bird wraps over 420 units, from -30 to 390, so the jump back happens outside the 360
        // units that are visible. The further ones are smaller and a little faster.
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
        // Waves nearer to the viewer get more black and less accent: the accent's share goes from
        // 0.4 for wave 0 to 0.13 for wave 3.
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
        // The glints on the water shimmer out of step through 1.3 * i. The first one swings
        // between 0.18 and 0.9, so none goes out entirely.
        const opacity = (0.9 - 0.1 * i) * (0.6 + 0.4 * Math.sin(3 * t + 1.3 * i))
        return <Box key={i} {...place} r={1.75} fill={mix(pal.accent, pal.text, 0.5)} opacity={opacity} />
      })}
    </>
  )
}

type FilmProps = {
  c: Ctx
  /**
   * Names the gradients and the clip path inside the film. Several films can stand in one drawing,
   * as in Strip or the finale, so a repeated id would make one film use another's sky or outline.
   */
  id: string
  x: number
  y: number
  w: number
  /**
   * The film's own seconds, independent of c.T. Each chapter derives it in its own way: from the
   * scrub position, from a changing pace or from plain film time.
   */
  t: number
  pal: Pal
  title: string
  lines: readonly string[]
  rot?: number
  shadow?: boolean
  /**
   * When left out or empty, no badge is drawn over the film's corner.
   */
  live?: string
}

type FilmFrameProps = Omit<FilmProps, "c" | "title" | "live"> & {
  /** A caption is as large as it has room. */
  captionSize: (line: string) => number
  children: ReactNode
  /**
   * Drawn after the clipped group and the border, so it lies on top and is not cut by the round
   * corners.
   */
  over?: ReactNode
}

/** The film's round frame, its caption and its bar; the cut draws kicker and title. */
function FilmFrame({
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
  // The captions and the bar repeat after ten seconds, while Sea gets the unwrapped t. In a longer
  // run the sun therefore stays up instead of rising again. A bar width of 32 * tt reaches its
  // full 320 at ten seconds.
  const tt = modulo(t, 10)
  // The same limits, 3.4 and 6.7, appear again where the caption fades in, and both places must
  // agree. The first caption waits until second 1, which leaves the title alone for a moment.
  const at = tt < 3.4 ? 0 : tt < 6.7 ? 1 : 2
  // With fewer than three captions the later slots are empty, and then neither text nor its dark
  // pill is drawn.
  const line = lines[at] ?? ""
  const size = captionSize(line)
  // The pill is measured from the text, with 18 units on either side. The caption's limit of 290
  // makes it at most 326, inside the film's 360.
  const width = tw(line, size, 700) + 36
  // The turning point is the film's centre in outer units, because the rotation stands before the
  // scale: at a width of 250 it is (125, 222.2), half of 250 by 444.4. fanOf and Part4 place their
  // films by that same centre.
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

function scrubAt(T: number): number {
  // Finds the first mark that still lies ahead. Index 0 means that dragging has not begun, and -1
  // that it is over; both hold the nearest end value, so the lookup of the previous mark below is
  // always valid.
  const next = SCRUB.findIndex(([at]) => T < at)
  if (next === 0) return SCRUB[0][1]
  if (next < 0) return SCRUB[SCRUB.length - 1][1]
  const [[ta, pa], [tb, pb]] = [SCRUB[next - 1], SCRUB[next]]
  // The playhead rests for 0.06 s on each mark before it moves on. At bt(6, 1), half way from 0.18
  // to 0.64 in time, the window is at 0.46, the easing gives about 0.40, and the position is 0.36,
  // or second 3.6 of the film.
  return lerp(pa, pb, ioCubic(win(T, ta + 0.06, tb - ta - 0.06)))
}

// Chapter four: one film in many cuts

const PAL_BEATS = ["original", "ocean", "rose", "jade"] as const

/** The film's own clock, which follows the pace, so that any frame can be drawn alone. */
function filmClock4(T: number): number {
  // The film runs at 0.8 for the first half of bar 19, at 1.3 for the second, and at normal pace
  // outside it. These limits must be those of pace in cutAt, or the pill would show a pace that
  // the picture does not have.
  const [a, b, e] = [bt(19), bt(19, 2), bt(20)]
  if (T <= a) return T - bt(17) + 2.2
  // Each half adds its elapsed time times its pace, so the clock never jumps at a limit. By the
  // end of the bar it has gained 0.8 * 0.857 + 1.3 * 0.857 = 1.80 s, where normal pace would give
  // 1.71.
  const paced = 0.8 * (Math.min(T, b) - a) + 1.3 * Math.max(0, Math.min(T, e) - b)
  return a - bt(17) + 2.2 + paced + Math.max(0, T - e)
}

/** What is set at a moment of the chapter. */
function cutAt(T: number) {
  // A time exactly on a line belongs to what begins there.
  const bar = Math.floor(T / BAR + 1e-6)
  // Whole beats since bar 17, held to 0 to 3: dividing by 3 fits them into the range of clamp, and
  // multiplying by 3 brings them back. The small addition keeps a time that rounding left just
  // below a beat from counting as the beat before.
  const beat = clamp(Math.floor((T - bt(17)) / BEAT + 1e-6) / 3) * 3
  // Bar 17 changes colour on each beat, through original, ocean, rose and jade. Jade then stays,
  // so the bars on voice and pace start from the last colour shown.
  const palette: PalId = bar < 17 ? "original" : bar === 17 ? PAL_BEATS[Math.round(beat)] : "jade"
  // The voice goes off for the second half of bar 18, which drives the switch, the level bars and
  // the badge on the film together.
  const isSilent = T >= bt(18, 2) && T < bt(19)
  const pace = T < bt(19) || T >= bt(20) ? 1 : T < bt(19, 2) ? 0.8 : 1.3
  const flash = bar === 17 ? Math.exp(-modulo(T - bt(17), BEAT) / 0.12) : 0
  return { bar, palette, isSilent, pace, flash }
}

/**
 * Placed in picture units over the film that Part4 draws at x 308 with a width of 330. If that
 * film moves, this badge, the pace pill and the flashing border have to move with it.
 */
function MuteBadge() {
  return (
    <>
      <circle cx={582} cy={588} r={34} fill="#000" opacity={0.5} />
      <path d="M566 578h10l12-10v40l-12-10h-10Z" fill={PAPER} />
      <path d="M594 576l16 24M610 576l-16 24" stroke={PAPER} strokeWidth={4} strokeLinecap="round" />
    </>
  )
}

function Swatches({ c, current, children }: { c: Ctx; current: PalId; children: ReactNode }) {
  return (
    <>
      {PAL_IDS.map((id, i) => {
        // Six swatches at steps of 84 end at x = 526, and the palette's name starts at 596. The
        // row offers all palettes, although the film steps through only four of them.
        const x = 106 + 84 * i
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

function Levels({ c, row, isOn, from, count }: LevelsProps) {
  const fill = isOn ? (row ? c.paper : c.lime) : c.muted
  return Array.from({ length: count }, (_, i) => {
    // Two waves of different speed are multiplied, which looks irregular and yet depends on T and
    // i alone, so a frame always gives the same bars. The result lies in 0 to 1 and makes heights
    // of 6 to 34; a silent track shows flat marks of 3.
    const level = Math.abs(Math.sin(c.T * (5.3 + 2.1 * row) + 0.9 * i) * Math.cos(2.3 * c.T + 0.37 * i))
    const height = isOn ? 6 + 28 * level : 3
    const place = { x: from + 16 * i, y: 1142 + 48 * row - height / 2, width: 9, height }
    return <Box key={i} {...place} r={4.5} fill={fill} opacity={isOn ? 0.9 : 0.5} />
  })
}

/**
 * The knob's two places lie one radius of the track inside each end: 542 + 33 = 575 and 542 + 140
 * - 33 = 649.
 */
function Toggle({ c, isOn, label }: { c: Ctx; isOn: boolean; label: string }) {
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

function Paces({ c, current }: { c: Ctx; current: number }) {
  return [0.8, 1, 1.3].map((pace, i) => {
    // Compared exactly, which works because cutAt returns the same literals. A pace added there
    // needs an entry in this list, or no pill lights up.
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
function Burst({ c, y, k }: { c: Ctx; y: number; k: number }) {
  // Ends the burst shortly after its 0.55 s are over. There is no lower limit because chapter four
  // itself starts at bar 16.
  if (c.T >= bt(16) + 0.6) return null
  const q = oCubic(win(c.T, bt(16), 0.55))
  return (
    <g opacity={(1 - q) * (1 - k)} stroke={c.ink} strokeLinecap="round">
      {Array.from({ length: 28 }, (_, i) => {
        const angle = (2 * Math.PI * i) / 28 + 0.11
        // The rays move outwards from 140 to 660 units and shrink from 350 to 90 as q goes from 0
        // to 1. Fading by 1 - k as well makes sure that none is left when the card has become a
        // badge.
        const [from, length] = [140 + 520 * q, 90 + 260 * (1 - q)]
        const [dx, dy] = [Math.cos(angle), Math.sin(angle)]
        const d = `M${300 + from * dx} ${y + from * dy}l${length * dx} ${length * dy}`
        return <path key={i} d={d} strokeWidth={i % 2 ? 6 : 12} opacity={0.5} />
      })}
    </g>
  )
}

/**
 * Later entries are drawn over earlier ones, so the order decides which film lies on top of the
 * pile. The degrees are 7 apart and even around zero, which keeps the arc upright.
 */
const VERSIONS: [palette: PalId, pace: number, degrees: number][] = [
  ["rose", 1.3, -10.5],
  ["ocean", 0.8, -3.5],
  ["original", 1, 3.5],
  ["jade", 1.15, 10.5],
]

/** Where each of the four versions stands: on one pile, then in an arc. */
function fanOf(T: number, pivotY: number) {
  // At 0 all four films share one place and stand upright; at 1 they are spread. The sway below is
  // multiplied by it too, so the pile keeps still until it opens.
  const fan = oExpo(win(T, bt(20, 1), 0.4))
  return VERSIONS.map(([palette, pace, degrees], i) => {
    const rot = degrees * fan + 1.2 * Math.sin(2.2 * (T - bt(21)) + i) * fan
    const a = (rot * Math.PI) / 180
    // The centres lie on a circle of radius 1145 around a point far below. With the pivot at 2090,
    // a film at 0 degrees has its centre at (473, 945); at 10.5 degrees it is at about (682, 964),
    // further right and slightly lower.
    const place = { cx: 473 + 1145 * Math.sin(a), cy: pivotY - 1145 * Math.cos(a) }
    // The films start 1.1 s apart and run at their own pace, so the four cuts never show the same
    // moment side by side as copies would.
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
 * Thickness of the bars, and also the width from which each one grows: a square of 13 with a
 * radius of 6.5 is a dot. Encore closes the film to that same dot.
 */
const MARK_STROKE = 13
/**
 * The values x and y are the point from which the key grows and its glow spreads; y = 73.5 is the
 * middle of the third bar, 67 + 13 / 2. The rounding is a stroke width, which softens the corners
 * through round joins.
 */
const PLAY = { d: "M64.5 62.13L84.98 73.5L64.5 84.88Z", x: 71.67, y: 73.5, rounding: 2.73 }

/** Where the film stands at the end, larger than in any chapter. */
const ENCORE = { x: 300, y: 285, w: 480 }

/** The film plays once more, whole. Then it closes upon the dot from which the mark is written. */
function Encore({ c, children }: { c: Ctx; children: ReactNode }) {
  const { T } = c
  // The film leaves the drawing at bt(25, 2), the moment at which Mark draws its first bar as a
  // dot in the same place. The two limits have to stay equal for the handover to be seamless.
  if (T < bt(24) || T >= bt(25, 2)) return null
  const come = oExpo(win(T, bt(24), 0.34))
  // Starts one beat before the handover and lasts one beat, so the film is fully closed exactly
  // when the mark takes over.
  const close = ioCubic(win(T, bt(25, 1), BEAT))
  const dot = 5 * MARK_STROKE
  // Goes from the whole film, 480 by 853, to a square of 65 at (367.5, 475). That is the start of
  // the first bar under the mark's own transform: 287.5 + 5 * 16 and 375 + 5 * 20. A changed place
  // or scale in Mark must be repeated here.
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
function Mark({ c }: { c: Ctx }) {
  const { T } = c
  const play = oExpo(win(T, bt(26), 0.22))
  // Over 0.6 s the glow widens from a radius of 80 to 500 and its opacity falls from 0.9 to 0.27,
  // so it flares up with the key and then stays as a faint light.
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
          // The bars follow each other by half a beat: bt(25, 2), bt(25, 2.5) and bt(25, 3). The
          // key then comes at bt(26), on the first beat of the next bar.
          const start = bt(25, 2 + 0.5 * i)
          if (T < start) return null
          // Growth starts at the stroke's width rather than at zero, so a bar is first a full dot
          // and then a line with round ends.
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

/**
 * The form after statsOf has cleaned the input: texts are always present, if perhaps empty, and
 * note is a list even where the param gave one text or none.
 */
type Stat = { value: string; label: string; note: string[] }

/** Up to three figures; only a missing list falls back. */
function statsOf(value: unknown, fallback: readonly unknown[]): Stat[] {
  // Unlike list, an empty array is accepted here and shows no figures at all.
  return (Array.isArray(value) ? value : fallback).slice(0, 3).map(entry => {
    // A null or missing entry counts as an empty object, so it gives empty texts instead of an
    // error.
    const { value, label, note } = (entry ?? {}) as Record<string, unknown>
    // Numbers are allowed as well, so a value of 9 works like "9". Anything else becomes empty
    // text, and empty notes are filtered out below, which lets Figures place the label by the
    // number of notes.
    const text = (part: unknown) => (typeof part === "string" || typeof part === "number" ? String(part) : "")
    return {
      value: text(value),
      label: text(label),
      note: (Array.isArray(note) ? note : [note]).map(text).filter(Boolean),
    }
  })
}
// end of kit

// Measuring text

/** Advance widths of the app's Latin face in thousandths of an em, two base-36 digits for each character from the blank on. */
const ADV: Record<number, string> = {
  "500":
    "787lbxhyfwnokh6l8o8of8fw7l8x7kapfwfwfwfwfwfwfwfwfwfw7k7lfwfwfwcfozi7i6hnkbfheok7ks9u82hkeupilklsgylshkfafmkih3q5gzg8fy96ap96fwc28ifwh8dnh8fy9xh8hf7i7ifj7iqbhfgzh8h8brdianhfenmff3eod9aofbaofw",
  "600":
    "787pckhyfwobkn6y9090f6fw7r8w7ob3fwfwfwfwfwfwfwfwfwfw7o7rfwfwfwctoyioibhqkcfieyk6l0aa8lhzf6ptm1lvh3lvhvfaftkrhjqhhqgrg096b396fwbr99g9hedyheg9abhehq7v7vgc7vqohqh5hehec2dpbahqf7n2fkf8dgatfbatfw",
  "700":
    "787udbhyfwp2ku7e9f9ff2fw7x8w7tbjfwfwfwfwfwfwfwfwfwfw7t7xfwfwfwd9oyj8ihhukcfkf9k4l9at97igfjq7mllzh9lzi8fbg1l0i2qvimheg397bj97fwbfa5gnhkechkglarhki28b8ah88ar3i2hdhkhkcfdyc2i2fvnsg2fvdpayfbayfw",
  "800":
    "787ydwi5fypnlh7q9o9of0g2888v7xbvg2g2g2g2g2g2g2g2g2g27x83g2g2g2dmoxjoilhxkdfff4kbl9bh9hirfuqimvm2hem2ihfng8l0imrsjahvgi94bv94fackatgyhpenhpgvb3hpib8n8mhq8lreibhihphpcpe5ceibgdohgqgddvbgesbgg2",
  "900":
    "7882ekieg1qcm7849z9zexga8l8u81cagagagagagagagagagaga8189gagagae1oxk6iqi1kef9ezkklac89sj3g6qvn6m5hkm5itg1gfl1jasvk3iggz90ca90eldwbmhbhvezhvh6bhhvim9190ib8zrsimhphvhvd1edcsimgzpahigye3c1e5c1ga",
}
/**
 * Widths in ems for common characters outside the tables, which cover codes 32 to 126.
 */
const EXTRA: Record<string, number> = { "·": 0.289, "—": 1, "–": 0.5, "×": 0.586, "’": 0.25, "…": 0.867 }

function advance(character: string, weight: number): number {
  const code = character.codePointAt(0)!
  // Outside the tables a width is listed or estimated: a full em for codes above 0x2e80, where the
  // East Asian scripts lie, and 0.6 for others. Text in other scripts is thus fitted only roughly.
  if (code < 32 || code > 126) return EXTRA[character] ?? (code > 0x2e80 ? 1 : 0.6)
  // Picks the table nearest to the weight: 800 passes 750 at index 1, and 900 - 100 * 1 is 800.
  // Weights below 550 give -1 and use the table for 500.
  const row = [850, 750, 650, 550].findIndex(least => weight >= least)
  // Two digits per character: "A" has code 65, so its pair starts at 2 * (65 - 32) = 66.
  const at = 2 * (code - 32)
  return Number.parseInt(ADV[row < 0 ? 500 : 900 - 100 * row].slice(at, at + 2), 36) / 1000
}

/**
 * Adds up advances without asking the browser, so layout is known while the scene is being
 * computed. Widths grow in proportion to size, which lets callers measure at size 1 and divide the
 * room by the result. Kerning is not counted.
 */
function tw(text: string, size: number, weight = 900): number {
  return chars(text).reduce((sum, character) => sum + advance(character, weight) * size, 0)
}

/** The largest size, up to the given one, at which a line has room. */
function fit(text: string, size: number, room: number, weight = 900): number {
  const width = tw(text, size, weight)
  return width > room ? (size * room) / width : size
}

/**
 * One size for all lines, set by the widest, so that lines that belong together match. With no
 * lines it returns the given size.
 */
const fitAll = (lines: readonly string[], size: number, room: number, weight = 900) =>
  Math.min(size, ...lines.map(line => fit(line, size, room, weight)))

/** One line if it has room, else two of nearly the same width. */
function balance2(text: string, size: number, room: number, weight = 900): string[] {
  const words = text.split(/\s+/).filter(Boolean)
  const whole = words.join(" ")
  // A single word is returned whole even if it is too wide; ChapterMark shrinks it afterwards with
  // fitAll.
  if (words.length < 2 || tw(whole, size, weight) <= room) return [whole]
  // Tries each gap between words, so four words give three candidates.
  const breaks = words.slice(1).map((_, i) => [words.slice(0, i + 1).join(" "), words.slice(i + 1).join(" ")])
  const widths = breaks.map(lines => Math.max(...lines.map(line => tw(line, size, weight))))
  // Takes the break whose longer line is shortest, and the first one on a tie. That longer line
  // decides the type size, so this choice also keeps the letters as large as possible.
  return breaks[widths.indexOf(Math.min(...widths))]
}

// Text that arrives

type SlamProps = {
  c: Ctx
  text: string
  x: number
  y: number
  s: number
  fill: string
  /**
   * Film second at which the first word starts; word i follows i * stagger later.
   */
  at: number
  stagger?: number
  dur?: number
  w?: number
  /**
   * Distance below its final baseline at which a word starts.
   */
  from?: number
}

/** Words slam in one after another. */
function Slam({ c, text, x, y, s, fill, at, stagger = 0.07, dur = 0.24, w = 900, from = 70 }: SlamProps) {
  // The pen moves on for words that are still hidden too, so each word lands in its final place
  // and none shifts when the next arrives.
  let pen = x
  return text
    .split(" ")
    .filter(Boolean)
    .map((word, i) => {
      const [left, width] = [pen, tw(word, s, w)]
      pen += width + tw(" ", s, w)
      const q = oExpo(win(c.T, at + i * stagger, dur))
      // A word is left out until its time has come, which also makes it safe to mount a Slam long
      // before its start.
      if (q <= 0) return null
      // Each word shrinks from 1.3 to 1 around its own centre, so the neighbours stay untouched.
      const tr = scaledAt(left + width / 2, y, 1 + 0.3 * (1 - q))
      return (
        <Txt key={i} x={left} y={y + (1 - q) * from} s={s} w={w} fill={fill} op={clamp(1.6 * q)} tr={tr}>
          {word}
        </Txt>
      )
    })
}

type BlockProps = {
  c: Ctx
  id: string
  text: string
  x: number
  base: number
  s: number
  /**
   * Progress from 0 to 1, already eased by the caller; the block has no timing of its own.
   */
  q: number
  fill: string
  ink: string
  pad?: number
}

/** A coloured block wipes open and shows its line. */
function Block({ id, text, x, base, s, q, fill, ink, pad = 18 }: BlockProps) {
  if (q <= 0) return null
  // Box and clip share this rectangle, so the text is uncovered by the growing edge and does not
  // move. The box reaches from 0.98 of the size above the baseline to 0.29 below it, which leaves
  // room for descenders.
  const place = { x, y: base - 0.98 * s, width: (tw(text, s) + 2 * pad) * q, height: 1.27 * s }
  return (
    <>
      <Box {...place} r={10} fill={fill} />
      <clipPath id={id}>
        <rect {...place} />
      </clipPath>
      <g clipPath={`url(#${id})`}>
        <Txt x={x + pad} y={base} s={s} fill={ink}>
          {text}
        </Txt>
      </g>
    </>
  )
}

type ChapterMarkProps = { c: Ctx; no: string; title: string; k: number; enter: number; dark: boolean }

/** At k = 0 a card that fills the screen, at k = 1 a badge. */
function ChapterMark({ c, no, title, k, enter, dark }: ChapterMarkProps) {
  // One rectangle serves as card and badge: from the full picture it shrinks to 100 by 68 at (72,
  // 272). k moves the shape, while enter drives the card's first appearance.
  const block = { x: lerp(0, L, k), y: lerp(0, 272, k), width: lerp(W, 100, k), height: lerp(H, 68, k) }
  // The large title is gone at k = 0.28 and the small one begins at 0.72, so the two never overlap
  // during the quick shrink. The line with the chapter count is gone at a third.
  const [bigT, smallT, kick] = [1 - clamp(k / 0.28), clamp((k - 0.72) / 0.28), 1 - clamp(3 * k)]
  // The number ends centred in the badge, which is 100 wide, so its width is measured at its final
  // size of 46.
  const numberX = lerp(52, L + (100 - tw(no, 46)) / 2, k)
  const numberY = lerp(920, 322, k)
  const lines = balance2(title, 110, R - L)
  const size = fitAll(lines, 110, R - L)
  const wiped = oCubic(clamp((enter - 0.1) / 0.5))
  return (
    <>
      <Box {...block} r={lerp(0, 14, k)} fill={mix(c.lime, dark ? c.lime : c.ink, clamp((k - 0.45) / 0.4))} />
      <clipPath id={`cf-blk-${no}`}>
        <Box {...block} r={lerp(0, 14, k)} />
      </clipPath>
      <g clipPath={`url(#cf-blk-${no})`}>
        <Txt
          x={numberX}
          y={numberY}
          s={lerp(560, 46, k)}
          ls={lerp(-30, 0, k)}
          fill={mix(c.ink, dark ? c.ink : c.lime, clamp((k - 0.5) / 0.4))}
          tr={scaledAt(numberX, numberY, 1 + (1 - oExpo(1.6 * enter)) * 0.28)}
        >
          {no}
        </Txt>
      </g>
      {bigT > 0 &&
        lines.map((line, i) => {
          // A second line needs the space above, so two lines stand at 1062 and 1180, while a
          // single one takes the lower place and keeps its distance to the rule under it.
          const base = lines.length > 1 ? 1062 + 118 * i : 1180
          const id = `cf-title-${no}-${i}`
          // The second line opens 0.08 after the first, measured on enter's scale from 0 to 1 and
          // not in seconds.
          const shown = oCubic(clamp((enter - 0.1 - 0.08 * i) / 0.5))
          return (
            <g key={id} opacity={bigT}>
              <clipPath id={id}>
                <rect x={68} y={base - 130} width={(tw(line, size) + 20) * shown} height={170} />
              </clipPath>
              <g clipPath={`url(#${id})`}>
                <Txt x={L} y={base} s={size} fill={c.ink}>
                  {line}
                </Txt>
              </g>
            </g>
          )
        })}
      {smallT > 0 && (
        <Txt
          x={194 - 16 * (1 - smallT)}
          y={322}
          s={fit(title, 46, R - 194, 800)}
          w={800}
          fill={dark ? c.paper : c.ink}
          op={smallT}
        >
          {title}
        </Txt>
      )}
      {kick > 0 && (
        <g opacity={kick}>
          <rect x={L} y={1240} width={140 * wiped} height={16} fill={c.ink} />
          <Txt x={L} y={420} s={44} w={800} ls={6} fill={c.ink}>
            {`CHAPTER ${no}  /  04`}
          </Txt>
        </g>
      )}
    </>
  )
}

// The short film

const PAL_NAMES: Record<PalId, string> = {
  original: "Original",
  ocean: "Ocean",
  amber: "Amber",
  rose: "Rose",
  violet: "Violet",
  jade: "Jade",
}
const palOf = (id: PalId): Pal => ({ name: PAL_NAMES[id], ...PAL_COLORS[id] })

/** The first word stands alone: later chapters point at it and change it. */
function filmTitleLines(title: string): { lines: string[]; size: number } {
  // A title of one word gives one line, which Part2 checks in order to place its callout. "Summer
  // sea" becomes "Summer" and "sea", and a longer rest stays together on line two.
  const [first = "", ...rest] = title.split(/\s+/).filter(Boolean)
  const lines = rest.length ? [first, rest.join(" ")] : [first]
  return { lines, size: fitAll(lines, 64, 300) }
}

/**
 * A limit of 290 and the frame's padding of 36 keep the pill inside the film.
 */
const captionSize = (line: string) => fit(line, 22, 290, 700)

function Film(props: FilmProps) {
  const { c, t, pal, title, live } = props
  const { lines, size } = filmTitleLines(title)
  // The badge is measured anew for each frame, so it widens when the frame number gains a digit.
  const badge = live && (
    <>
      <Box x={16} y={16} width={tw(live, 22, 800) + 50} height={40} r={20} fill="#000" opacity={0.45} />
      <circle cx={36} cy={36} r={6.5} fill={c.lime} opacity={0.55 + 0.45 * beatPulse(c.T, 0.2)} />
      <Txt x={52} y={44} s={22} w={800} fill={PAPER}>
        {live}
      </Txt>
    </>
  )
  return (
    <FilmFrame {...props} captionSize={captionSize} over={badge}>
      <Txt x={30} y={86} s={20} w={800} ls={5} fill={pal.accent}>
        WEEKEND VLOG
      </Txt>
      {lines.map((line, i) => {
        // The title's lines arrive at 0.15 and 0.29 s of the film's time. Chapters that start the
        // film at 2.2 s therefore show a finished title. It uses t rather than the looped time, so
        // the title does not arrive again after ten seconds.
        const q = oExpo(clamp((t - 0.15 - 0.14 * i) / 0.35))
        return (
          <Txt key={i} x={30} y={150 + 66 * i + 30 * (1 - q)} s={size} fill={pal.text} op={q}>
            {line}
          </Txt>
        )
      })}
    </FilmFrame>
  )
}

const FILM = {
  title: "Summer sea",
  lines: ["The first wave is cold", "Nobody wants to go home", "See you next weekend"],
}
/**
 * Shared by all parts, so the same title and captions appear in each. Part3 takes only the
 * captions from it and sets the title itself.
 */
const filmOf = (p: Params) => ({ title: str(p.filmTitle, FILM.title), lines: list(p.filmLines, FILM.lines) })

// Chapter one: a line is typed, sent, and plays

const BOX = { x: L, y: 450, width: R - L, height: 500 }
/**
 * The request is sent at 0.86 s. Button press, closing box, flying letters and opening film all
 * count from here, so moving it moves them together.
 */
const SEND = bt(0, 2)

type PartProps = { c: Ctx; p: Params }

function PromptBox({ c, p, prompt, size }: PartProps & { prompt: readonly string[]; size: number }) {
  const { T } = c
  // The box shuts within 0.14 s, and this value both squashes it vertically and fades it out.
  const open = 1 - oCubic(win(T, SEND, 0.14))
  if (open <= 0) return null
  const push = 0.94 + 0.06 * oCubic(win(T, 0, SEND))
  const total = prompt.reduce((sum, line) => sum + chars(line).length, 0)
  // The first frame already shows all but the last 18 characters, and one more comes every
  // sixteenth of a beat. The default request has 36: it starts at 18 and is complete after 0.48 s,
  // well before SEND. A request shorter than 18 starts empty.
  const typed = Math.min(total, Math.max(0, total - 18) + Math.floor(T / (BEAT / 16)))
  const hint = T < SEND ? beatPulse(T, 0.16) : 0
  // The count of typed characters is used up line by line; a line beyond it gets a count of zero
  // or less and stays empty.
  let left = typed
  const shown = prompt.map(line => {
    const part = chars(line).slice(0, Math.max(0, left)).join("")
    left -= chars(line).length
    return part
  })
  // The caret follows the last line that has text. If nothing is typed yet the search gives -1,
  // and the first line is used.
  const caretLine = Math.max(0, shown.findLastIndex(Boolean))
  // Steady while typing, then on for 60 percent of each beat.
  const isCaretOn = typed < total || modulo(T, BEAT) < 0.6 * BEAT
  // FlyingLetters repeats these baselines and the left edge of 116. They must stay equal, or the
  // letters would jump when they leave the box.
  const baseOf = (i: number) => 646 + i * Math.round(1.16 * size)
  const ask = str(p.ask, "What film do you have in mind?")
  // A bell-shaped dip around SEND: the button is at 84 percent at that moment and back to about 94
  // percent 0.06 s before and after it. On earlier beats the hint swells it slightly.
  const press = 1 - 0.16 * Math.exp(-(((T - SEND) / 0.06) ** 2)) + 0.06 * hint
  return (
    <g transform={scaledAt(473, 700, push, push * open)} opacity={clamp(1.5 * open)}>
      <ellipse cx={473} cy={700} rx={560} ry={420} fill="url(#cf-glow1)" opacity={0.7 + 0.3 * hint} />
      <Box {...BOX} r={48} fill={mix(c.ink, c.paper, 0.075)} stroke={PAPER} strokeOpacity={0.2} strokeWidth={2.5} />
      <Txt x={116} y={530} s={fit(ask, 38, 715, 700)} w={700} fill={c.muted}>
        {ask}
      </Txt>
      {shown.map((line, i) => (
        <Txt key={i} x={116} y={baseOf(i)} s={size} fill={c.paper}>
          {line}
        </Txt>
      ))}
      {isCaretOn && (
        <rect
          x={116 + tw(shown[caretLine], size) + 6}
          y={baseOf(caretLine) - 0.82 * size}
          width={9}
          height={0.98 * size}
          fill={c.lime}
        />
      )}
      <g transform={scaledAt(812, 892, press)}>
        <circle cx={812} cy={892} r={46} fill={c.lime} />
        <path
          d="M812 914V871M793 889L812 870L831 889"
          fill="none"
          stroke={c.ink}
          strokeWidth={9}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      </g>
    </g>
  )
}

/** The request's letters fly into the film. */
function FlyingLetters({ c, prompt, size }: { c: Ctx; prompt: readonly string[]; size: number }) {
  const { T } = c
  // Letters exist from SEND for 0.42 s. The last of 36 starts 0.21 s after SEND and needs 0.17, so
  // it is done in time.
  if (T <= SEND || T >= SEND + 0.42) return null
  let i = -1
  return prompt.flatMap((line, row) => {
    let pen = 116
    return chars(line).map(letter => {
      // Counts across all lines, and spaces count too though they are not drawn. It sets the delay
      // and the landing column, so the letters leave in reading order.
      const at = ++i
      const x = pen
      pen += tw(letter, size)
      // Each letter starts 0.006 s after the one before it and lands in one of nine columns from x
      // = 433 to 513, in the middle of the opening film.
      const q = oCubic(win(T, SEND + 0.006 * at, 0.17))
      if (q >= 1 || letter === " ") return null
      const y = 646 + row * Math.round(1.16 * size)
      return (
        <Txt
          key={at}
          x={lerp(x, 433 + 10 * (at % 9), q)}
          y={lerp(y, 624.67, q)}
          s={size * (1 - 0.85 * q)}
          fill={mix(PAPER, LIME, q)}
          op={1 - q ** 0.6}
        >
          {letter}
        </Txt>
      )
    })
  })
}

function Claim({ c, lines }: { c: Ctx; lines: readonly string[] }) {
  // Room of 416 plus the block's margins ends at 528, left of the docked film at 568.
  const size = fitAll(lines, 124, 416)
  const width = Math.max(...lines.map(line => tw(line, size))) + 40
  const gap = Math.round(1.08 * size)
  // Top margin, letter height, the gaps between baselines, descenders and bottom margin. Two lines
  // at size 100 give 30 + 76 + 108 + 14 + 28 = 256.
  const height = 30 + 0.76 * size + gap * (lines.length - 1) + 0.14 * size + 28
  const q = oExpo(win(c.T, bt(1, 0.5), 0.22))
  // Progress of one sweep of light at bar 4. It is drawn strictly between 0 and 1, so nothing is
  // left of it before or after.
  const sh = win(c.T, bt(4), 0.5)
  if (q <= 0) return null
  return (
    <>
      <Box x={L} y={532} width={width * q} height={height} r={10} fill={c.lime} />
      <clipPath id="cf-claim">
        <Box x={L} y={532} width={width * q} height={height} r={10} />
      </clipPath>
      <g clipPath="url(#cf-claim)">
        {lines.map((line, i) => (
          <Txt key={i} x={92} y={532 + 30 + 0.76 * size + i * gap} s={size} fill={c.ink}>
            {line}
          </Txt>
        ))}
        {sh > 0 && sh < 1 && (
          <rect
            x={L - 200 + (width + 400) * sh}
            y={492}
            width={80}
            height={height + 80}
            fill="url(#cf-shine)"
            opacity={0.6}
            transform={`translate(0 ${532 + height / 2}) skewX(-18) translate(0 ${-532 - height / 2})`}
          />
        )}
      </g>
    </>
  )
}

function Chips({ c, chips }: { c: Ctx; chips: readonly string[] }) {
  return chips.slice(0, 3).map((chip, i) => {
    // The chips come 1.5 beats apart, on beats 0, 1.5 and 3 of bar 2. In bar 4 they light up one
    // per beat, which is what lit follows.
    const q = oExpo(win(c.T, bt(2, 1.5 * i), 0.25))
    if (q <= 0) return null
    const lit = oExpo(win(c.T, bt(4, i), 0.16))
    const size = fit(chip, 40, 408, 800)
    const y = 856 + 78 * i
    return (
      <g key={i} opacity={q} transform={`translate(${-40 * (1 - q)} 0)`}>
        <Box
          x={L}
          y={y}
          width={tw(chip, size, 800) + 48}
          height={66}
          r={33}
          fill={mix(c.ink, c.lime, 0.1 + 0.9 * lit)}
          stroke={c.lime}
          strokeWidth={3}
        />
        <Txt x={96} y={y + 46} s={size} w={800} fill={mix(c.paper, c.ink, lit)}>
          {chip}
        </Txt>
      </g>
    )
  })
}

/**
 * Opens without a card: ChapterMark gets k = 1, so the film starts with the request at once. The
 * gradients cf-glow1 and cf-shine are defined here and used inside PromptBox and Claim, which
 * therefore cannot be drawn elsewhere without them.
 */
function Part1({ c, p }: PartProps) {
  const { T } = c
  const no = str(p.chapter, "01")
  const prompt = list(p.prompt, ["A short film", "about a summer", "by the sea"]).slice(0, 3)
  const size = fitAll(prompt, 88, 715)
  const open = oExpo(win(T, SEND + 0.04, 0.34))
  const dock = oExpo(win(T, bt(1), 0.34))
  // The film opens large in the middle and moves right at bar 1, to x 568 with a width of 300. Its
  // right edge at 868 stays within R, and the left is free for headline, claim and chips.
  const film = { x: lerp(238, 568, dock), y: lerp(374, 548, dock), w: lerp(470, 300, dock) }
  const height = (film.w * 16) / 9
  // The film's clock starts with its opening and is held at 0 before that.
  const ft = Math.max(0, T - (SEND + 0.04))
  // The number is the film's own time at 30 frames per second. When it appears at bar 3, 4.25 s
  // have run, so it starts at 127. Before that the film carries no badge.
  const live = T >= bt(3) ? `${str(p.liveLabel, "Live · frame")} ${Math.floor(30 * ft)}` : undefined
  const headline = str(p.headline, "You say one line")
  const note = list(p.note, [
    "Your own agent writes the scenes.",
    "Voice and pictures are made on your computer.",
  ]).slice(0, 2)
  const noteIn = oCubic(win(T, bt(3, 2), 0.3))
  return (
    <>
      <Backdrop c={c} mode="dark" salt="c1" ghost={no} />
      <radialGradient id="cf-glow1">
        <stop offset="0" stopColor={c.lime} stopOpacity={0.26} />
        <stop offset="1" stopColor={c.lime} stopOpacity={0} />
      </radialGradient>
      <linearGradient id="cf-shine">
        <stop offset="0" stopColor="#fff" stopOpacity={0} />
        <stop offset="0.5" stopColor="#fff" stopOpacity={0.55} />
        <stop offset="1" stopColor="#fff" stopOpacity={0} />
      </linearGradient>
      <ChapterMark c={c} no={no} title={str(p.chapterTitle, "One line, one film")} k={1} enter={1} dark />
      <Progress c={c} idx={0} dark />
      <g transform={scaledAt(473, 760, 1 + 0.012 * ioCubic(win(T, bt(1), bt(5) - bt(1))))}>
        <PromptBox c={c} p={p} prompt={prompt} size={size} />
        {open > 0 && (
          <>
            <clipPath id="cf-open">
              <rect
                x={film.x - 20}
                y={film.y + height / 2 - ((height + 80) * open) / 2}
                width={film.w + 60}
                height={(height + 80) * open}
              />
            </clipPath>
            <g clipPath="url(#cf-open)">
              <Film c={c} id="cf-f1" {...film} t={ft} pal={palOf("original")} {...filmOf(p)} live={live} />
            </g>
            {open < 1 && (
              <rect
                x={film.x - 10}
                y={film.y + height / 2 - 3}
                width={film.w + 20}
                height={6}
                fill={c.lime}
                opacity={1 - open}
              />
            )}
          </>
        )}
        <FlyingLetters c={c} prompt={prompt} size={size} />
        <Slam c={c} text={headline} x={L} y={500} s={fit(headline, 104, R - L)} fill={c.paper} at={bt(1)} />
        <Claim c={c} lines={list(p.claim, ["A film", "plays"]).slice(0, 2)} />
        <Chips c={c} chips={list(p.chips, ["No stock clips", "No timeline", "No waiting"])} />
        {noteIn > 0 && (
          <g opacity={noteIn}>
            <rect x={L} y={1104} width={791 * noteIn} height={2} fill={PAPER} opacity={0.25} />
            {note.map((line, i) => (
              <Txt key={i} x={L} y={1150 + 42 * i} s={fitAll(note, 30, 791, 600)} w={600} fill={c.muted}>
                {line}
              </Txt>
            ))}
          </g>
        )}
      </g>
      <Ruler c={c} tone="dark" />
    </>
  )
}

// Chapter two: any frame is a drag away

function Strip({ c, p, pos }: PartProps & { pos: number }) {
  const { T } = c
  const shown = oCubic(win(T, bt(6) - 0.9 * BEAT, 0.3))
  // Maps 0 to 1 onto the strip from L to R: 0.64 stands at 586. The strip has ten pictures for ten
  // seconds, and 586 lies on the seventh, which shows second 6.5, close to the 6.4 in the film
  // above.
  const x = L + (R - L) * pos
  // The ring around the handle stays 0.25 s after the last mark, so that letting go can be seen.
  const isDragged = T >= bt(6) && T < bt(8) + 0.25
  return (
    <g opacity={shown}>
      <Box x={64} y={1106} width={819} height={108} r={14} fill={INK} opacity={0.08} />
      {Array.from({ length: 10 }, (_, i) => (
        <g key={i}>
          <clipPath id={`cf-thc${i}`}>
            <Box x={L + 81 * i} y={1112} width={74} height={96} r={8} />
          </clipPath>
          <g clipPath={`url(#cf-thc${i})`}>
            <Film
              c={c}
              id={`cf-th${i}`}
              x={L + 81 * i}
              y={1102}
              w={74}
              t={i + 0.5}
              pal={palOf("original")}
              shadow={false}
              {...filmOf(p)}
            />
          </g>
        </g>
      ))}
      <Box x={L} y={1096} width={Math.max(0, x - L)} height={5} r={2.5} fill={c.ink} />
      <Box x={x - 3} y={1088} width={6} height={126} r={3} fill={c.ink} />
      {isDragged && (
        <circle
          cx={x}
          cy={1088}
          r={38 + 5 * Math.sin(9 * T)}
          fill={alpha(INK, 0.12)}
          stroke={c.ink}
          strokeOpacity={0.5}
          strokeWidth={3}
        />
      )}
      <circle cx={x} cy={1088} r={18} fill={c.ink} />
      <circle cx={x} cy={1088} r={7.5} fill={c.lime} />
    </g>
  )
}

function Part2({ c, p }: PartProps) {
  const { T } = c
  const no = str(p.chapter, "02")
  const k = chapterK(T, bt(5))
  // The content is mounted 1.1 beats before bar 6, while the card, drawn after it, is shrinking
  // and uncovers it. Mounting it at the bar itself would show an empty ground.
  const show = bt(6) - 1.1 * BEAT
  const pos = scrubAt(T)
  // One position drives all: ten film seconds for the whole strip, from which the picture, the
  // frame number and the time are derived. Position 0.25 gives 2.5 s, frame 75 and 00:02.50.
  const tm = 10 * pos
  const { title, lines } = filmOf(p)
  const scale = 300 / FW
  const word = filmTitleLines(title)
  const wordW = tw(word.lines[0], word.size)
  // The centre of the title's first word, found from its place in the film: left edge 30, baseline
  // 150, and 0.36 of the size up to the middle of the letters. Scaled by 300 / 360 and shifted, it
  // becomes a point in the picture. A title moved in Film needs the same change here.
  const [wcx, wcy] = [L + (30 + wordW / 2) * scale, 545 + (150 - 0.36 * word.size) * scale]
  const [plain, marked = ""] = list(p.headline, ["Drag to", "any frame"])
  // Both texts are measured at size 1, so dividing the room by the sum gives the size at which
  // they fit together. The room is 743 and not the full 803, as the blank and the block's padding
  // are not in the sum.
  const HS = Math.min(104, 743 / (tw(plain, 1) + tw(marked, 1)))
  const side = list(p.side, ["Let go, and", "there it is"]).slice(0, 2)
  const sideSize = fitAll(side, 50, 459, 800)
  const numIn = oExpo(win(T, bt(6), 0.3))
  const two = (n: number) => String(Math.floor(n)).padStart(2, "0")
  const focus = oExpo(win(T, bt(8, 2), 0.3))
  // The ring starts 22 units wider and 14 higher on each side and closes in on the word as focus
  // reaches 1.
  const [rx, ry] = [(wordW / 2 + 16) * scale + 22 * (1 - focus), 0.5 * word.size * scale + 14 * (1 - focus)]
  const callout = str(p.callout, "Change this word")
  const calloutSize = fit(callout, 36, 274, 800)
  // With two title lines the callout stands under the second, at 545 + 234 * 0.83 = 740, so as not
  // to cover it. With one it stands 30 below the ring.
  const py = (word.lines.length > 1 ? 545 + 234 * scale : wcy + ry + 30) + 16 * (1 - focus)
  // The film grows by 5 percent around the word's centre. The ring is drawn outside the scaled
  // group, and this fixed point keeps it on the word.
  const zoom = 1 + 0.05 * ioCubic(win(T, bt(8, 2), bt(10) - bt(8, 2)))
  return (
    <>
      <Backdrop c={c} mode="paper" salt="c2" ghost={no} />
      {T >= show && (
        <>
          <Slam c={c} text={plain} x={L} y={490} s={HS} fill={c.ink} at={bt(6) - 0.06} />
          <Block
            c={c}
            id="cf-h2"
            text={marked}
            x={L + tw(`${plain} `, HS)}
            base={490}
            s={HS}
            q={oExpo(win(T, bt(6, 1), 0.25))}
            fill={c.ink}
            ink={c.lime}
          />
          <g opacity={oCubic(win(T, show, 0.3))} transform={scaledAt(wcx, wcy, zoom)}>
            <Film c={c} id="cf-f2" x={L} y={545} w={300} t={tm} pal={palOf("original")} title={title} lines={lines} />
          </g>
          <g opacity={numIn} transform={`translate(${40 * (1 - numIn)} 0)`}>
            <Txt x={418} y={636} s={46} w={800} ls={2} fill={INK} op={0.7}>
              {str(p.frameLabel, "FRAME")}
            </Txt>
            <Txt x={410} y={790} s={150} fill={c.ink}>
              {Math.round(30 * tm)}
            </Txt>
            <Txt x={416} y={856} s={40} w={700} font={c.mono} fill={INK} op={0.55}>
              {`00:${two(tm)}.${two((tm % 1) * 100)}`}
            </Txt>
            <rect x={416} y={898} width={420} height={3} fill={INK} opacity={0.2} />
          </g>
          {side.map((line, i) => (
            <Slam
              key={i}
              c={c}
              text={line}
              x={416}
              y={968 + 64 * i}
              s={sideSize}
              w={800}
              fill={c.ink}
              at={bt(7, i)}
              stagger={0.06}
              from={30}
            />
          ))}
          <Strip c={c} p={p} pos={pos} />
          {focus > 0 && (
            <g opacity={focus} fill="none">
              <Box x={wcx - rx} y={wcy - ry} width={2 * rx} height={2 * ry} r={ry} stroke={c.ink} strokeWidth={6} />
              <Box
                x={wcx - rx - 9}
                y={wcy - ry - 9}
                width={2 * rx + 18}
                height={2 * ry + 18}
                r={ry + 9}
                stroke={c.lime}
                strokeWidth={5}
              />
              <path d={`M${wcx} ${wcy + ry + 9}V${py}`} stroke={c.lime} strokeWidth={5} strokeLinecap="round" />
              <Box x={86} y={py} width={tw(callout, calloutSize, 800) + 40} height={62} r={31} fill={c.ink} />
              <Txt x={106} y={py + 43} s={calloutSize} w={800} fill={c.lime}>
                {callout}
              </Txt>
            </g>
          )}
        </>
      )}
      <ChapterMark
        c={c}
        no={no}
        title={str(p.chapterTitle, "Stop at any frame")}
        k={k}
        enter={win(T, bt(5), 0.6 * BAR)}
        dark={false}
      />
      <Progress c={c} idx={1} dark={false} op={k} />
      <Ruler c={c} tone={k < 0.5 ? "card" : "paper"} />
    </>
  )
}

// Chapter three: one word is edited in the scene's code

type Tok = [text: string, color: string]
/**
 * Advance of one character in ems, taken as equal for all monospaced faces in Ctx. The code lines,
 * the selection, the caret and the dashed link are placed by counting characters with it.
 */
const MONO = 0.602

/** Blanks are placed by the fixed advance, never left to the drawing. */
function CodeRow({ c, x, y, size, tokens }: { c: Ctx; x: number; y: number; size: number; tokens: Tok[] }) {
  let pen = x
  return tokens.map(([text, color], i) => {
    // Leading blanks move the token to the right and are then trimmed from the text; " waves" at
    // size 36 starts 21.7 units after the pen.
    const left = pen + (text.length - text.trimStart().length) * size * MONO
    pen += text.length * size * MONO
    return (
      <Txt key={i} x={left} y={y} s={size} w={500} font={c.mono} fill={color}>
        {text.trim()}
      </Txt>
    )
  })
}

/** The words that changed, and those around them. */
function wordDiff(before: string, after: string) {
  const [a, b] = [before.split(" "), after.split(" ")]
  // Stops one word short of the shorter text, so both sides keep at least one word to delete and
  // to type, even if the texts are equal.
  const least = Math.min(a.length, b.length) - 1
  let i = 0
  while (i < least && a[i] === b[i]) i++
  let j = 0
  // Compares from the end but does not go back into words that the first loop has used. For
  // "Summer sea" and "Winter sea" the result is from "Summer", to "Winter" and tail " sea".
  while (j < least - i && a[a.length - 1 - j] === b[b.length - 1 - j]) j++
  const [head, tail] = [a.slice(0, i).join(" "), a.slice(a.length - j).join(" ")]
  return {
    head: head && `${head} `,
    from: a.slice(i, a.length - j).join(" "),
    to: b.slice(i, b.length - j).join(" "),
    tail: tail && ` ${tail}`,
  }
}

/**
 * The moment of change, at 23.14 s. Code colour, film title, pills, big words and closing
 * statement all turn on it.
 */
const UPDATE = bt(13, 2)

function CodePanel({ c, p, d, before }: PartProps & { d: ReturnType<typeof wordDiff>; before: string }) {
  const { T } = c
  const panelIn = oExpo(win(T, bt(11) - 1.1 * BEAT, 0.4))
  // Selecting, deleting and typing follow on beats 1, 2 and 3 of bar 12. Each is finished before
  // the next beat, and the tests below rely on that order.
  const select = win(T, bt(12, 1), 0.08)
  const del = oCubic(win(T, bt(12, 2), 0.2))
  const type = win(T, bt(12, 3), 0.24)
  // The indent, the whole line and two spare characters must fit into 743. "Summer sea" makes 29
  // characters, which would allow 42.6, so the limit of 36 holds. Part3 repeats this formula for
  // its link line, so both have to change together.
  const size = Math.min(36, 743 / ((2 + `<Title>${before}</Title>`.length + 2) * MONO))
  const adv = size * MONO
  const [lx, x2] = [L + 36, L + 36 + 2 * adv]
  // The 7 is the length of the opening Title tag, which is followed by the words that stay.
  const wordX = x2 + adv * (7 + d.head.length)
  // The word is cut from its end, as with a backspace key. Rounding up keeps its last letter until
  // deletion is complete.
  const shownFrom = d.from.slice(0, Math.ceil(d.from.length * (1 - del)))
  const shownTo = d.to.slice(0, Math.ceil(d.to.length * type))
  // Typing wins over deleting, and deleting over the untouched word, so the latest step that has
  // begun decides.
  const edited = type > 0 ? shownTo : del > 0 ? shownFrom : d.from
  // The rest of the line starts here and moves as the word shrinks and grows, as in a real editor.
  const after = wordX + adv * edited.length
  const isWorked = T >= bt(12, 2) && T < bt(12, 3) + 0.3
  // The caret is steady while keys are pressed and blinks on the beat otherwise; it disappears
  // with the update.
  const isCaretOn = T >= bt(12) && T < UPDATE && (isWorked || modulo(T, BEAT) < 0.55 * BEAT)
  // The new word is lime until the update and fades to paper in half a second. The selected word
  // is ink, because its ground is lime.
  const wordColor = type > 0 ? mix(LIME, PAPER, clamp((T - UPDATE) / 0.5)) : select > 0.5 && del <= 0 ? c.ink : c.paper
  const closing = (name: string): Tok[] => [
    ["</", c.muted],
    [name, c.lime],
    [">", c.muted],
  ]
  return (
    <g opacity={panelIn} transform={`translate(0 ${50 * (1 - panelIn)})`}>
      <Box
        x={L}
        y={524}
        width={R - L}
        height={250}
        r={24}
        fill={mix(c.ink, "#000000", 0.42)}
        stroke={PAPER}
        strokeOpacity={0.14}
        strokeWidth={2}
      />
      {[0, 1, 2].map(i => (
        <circle key={i} cx={104 + 24 * i} cy={556} r={6.5} fill={PAPER} opacity={0.22} />
      ))}
      <Txt x={190} y={565} s={26} w={500} font={c.mono} fill={c.muted}>
        {str(p.file, "scenes/sea.tsx")}
      </Txt>
      <rect x={L} y={584} width={R - L} height={1.5} fill={PAPER} opacity={0.1} />
      <CodeRow
        c={c}
        x={lx}
        y={640}
        size={size}
        tokens={[
          ["<", c.muted],
          ["Sea", c.lime],
          [" waves", c.muted],
          ["={3}>", c.paper],
        ]}
      />
      <CodeRow
        c={c}
        x={x2}
        y={694}
        size={size}
        tokens={[
          ["<", c.muted],
          ["Title", c.lime],
          [">", c.muted],
          [d.head, c.paper],
        ]}
      />
      {select > 0 && del <= 0 && (
        <Box
          x={wordX - 3}
          y={694 - 0.94 * size}
          width={adv * d.from.length + 6}
          height={1.28 * size}
          r={6}
          fill={c.lime}
          opacity={select}
        />
      )}
      <Txt x={wordX} y={694} s={size} w={700} font={c.mono} fill={wordColor}>
        {edited}
      </Txt>
      <CodeRow c={c} x={after} y={694} size={size} tokens={[[d.tail, c.paper], ...closing("Title")]} />
      <CodeRow c={c} x={lx} y={748} size={size} tokens={closing("Sea")} />
      {isCaretOn && <rect x={after + 1} y={694 - 0.94 * size} width={4} height={1.22 * size} fill={c.lime} />}
    </g>
  )
}

/** The old word is struck out, and the new one stands under it. */
function BigWords({ c, p, d }: PartProps & { d: ReturnType<typeof wordDiff> }) {
  const { T } = c
  const swapIn = oExpo(win(T, bt(12, 1), 0.22))
  // Fades out just before the update, since the statement arrives in the same area at that moment.
  const swapOut = 1 - oCubic(win(T, UPDATE - 0.12, 0.14))
  if (swapIn <= 0 || swapOut <= 0) return null
  const strike = oCubic(win(T, bt(12, 2), 0.12))
  const arrow = oExpo(win(T, bt(12, 3), 0.2))
  // Both words get one size, the smaller of what each allows, so they read as a pair.
  const size = Math.min(110, fit(d.from, 110, 523), fit(d.to, 110, 427))
  const note = str(p.swapNote, "One word, and nothing else")
  const head = `M${386 + 18 * arrow} 986L${406 + 18 * arrow} 1006L${386 + 18 * arrow} 1026`
  return (
    <g opacity={swapOut}>
      <Txt x={350} y={912 + 40 * (1 - swapIn)} s={size} fill={c.paper} op={swapIn * (1 - 0.6 * strike)}>
        {d.from}
      </Txt>
      <Box x={340} y={912 - 0.37 * size} width={(tw(d.from, size) + 22) * strike} height={12} r={6} fill={c.lime} />
      <path
        d={`M354 1006h${50 * arrow}${head}`}
        fill="none"
        stroke={c.lime}
        strokeWidth={8}
        strokeLinecap="round"
        strokeLinejoin="round"
        opacity={arrow}
      />
      <Txt x={446} y={1046} s={size} fill={c.lime} op={arrow} tr={scaledAt(446, 1006, 0.7 + 0.3 * arrow)}>
        {d.to}
      </Txt>
      <Txt x={352} y={1120} s={fit(note, 36, 523, 700)} w={700} fill={c.muted} op={swapIn}>
        {note}
      </Txt>
    </g>
  )
}

function Compiling({ c, p }: PartProps) {
  // The pill has a fixed width, so both texts are fitted to 128 units to stay beside the spinner.
  // The spinner turns twice a second and takes its angle from T.
  const [first, second] = [str(p.compiling, "Compiling"), str(p.compilingWhere, "on this computer")]
  return (
    <>
      <Box x={89} y={956} width={200} height={76} r={38} fill="#000" opacity={0.66} />
      <path
        d="M124 980a14 14 0 1 1-14 14"
        fill="none"
        stroke={c.lime}
        strokeWidth={4}
        strokeLinecap="round"
        transform={`rotate(${(720 * (c.T - bt(13))) % 360} 124 994)`}
      />
      <Txt x={152} y={990} s={fit(first, 24, 128, 800)} w={800} fill={c.paper}>
        {first}
      </Txt>
      <Txt x={152} y={1017} s={fit(second, 20, 128, 600)} w={600} fill={c.muted}>
        {second}
      </Txt>
    </>
  )
}

function Part3({ c, p }: PartProps) {
  const { T } = c
  const no = str(p.chapter, "03")
  const k = chapterK(T, bt(10))
  const [before, after] = [str(p.before, "Summer sea"), str(p.after, "Winter sea")]
  const d = wordDiff(before, after)
  // Switches the title in the film at one instant; the light border, which decays from here, marks
  // the change.
  const isUpdated = T >= UPDATE
  const flash = isUpdated ? Math.exp(-(T - UPDATE) / 0.25) : 0
  const [plain, marked = ""] = list(p.headline, ["Scenes are", "code"])
  // Here the blank between the two texts is in the sum, so the headline may use the full width
  // from L to R.
  const HS = Math.min(120, (R - L) / (tw(plain, 1) + tw(" ", 1) + tw(marked, 1)))
  const filmIn = oExpo(win(T, bt(11, 2), 0.3))
  const link = oCubic(win(T, bt(11, 2), 0.3))
  const size = Math.min(36, 743 / ((2 + `<Title>${before}</Title>`.length + 2) * MONO))
  // The middle of the old word in the code line: 2 characters of indent, 7 of the tag, the head
  // and half the word. For "Summer" at size 36 this is 108 + 21.67 * 12 = 368. The dashed line
  // runs from there down to the film.
  const linkX = L + 36 + size * MONO * (9 + d.head.length + d.from.length / 2)
  const updated = str(p.updated, "Updated")
  const updatedSize = fit(updated, 28, 174)
  const [lead, claim = ""] = list(p.statement, ["Change a word,", "keep the film"])
  const footnote = list(p.footnote, [
    "The rest of the film stays as it is.",
    "You are back at the second that changed.",
  ]).slice(0, 2)
  return (
    <>
      <Backdrop c={c} mode="dark" salt="c3" ghost={no} />
      {T >= bt(11) - 1.1 * BEAT && (
        <>
          <Slam c={c} text={plain} x={L} y={490} s={HS} fill={c.paper} at={bt(11) - 0.06} />
          <Slam c={c} text={marked} x={L + tw(`${plain} `, HS)} y={490} s={HS} fill={c.lime} at={bt(11, 1)} />
          <CodePanel c={c} p={p} d={d} before={before} />
          <g opacity={filmIn} transform={`translate(${-40 * (1 - filmIn)} 0)`}>
            <Film
              c={c}
              id="cf-f3"
              x={L}
              y={796}
              w={234}
              t={T - bt(11) + 2.2}
              pal={palOf("original")}
              title={isUpdated ? after : before}
              lines={filmOf(p).lines}
            />
            {flash > 0.01 && (
              <Box
                x={L - 8}
                y={788}
                width={250}
                height={432}
                r={34}
                fill="none"
                stroke={c.lime}
                strokeWidth={8}
                opacity={flash}
              />
            )}
          </g>
          {link > 0 && (
            <path
              d={`M${linkX} 774C${linkX} 790 137 780 137 ${796 + 24 * link}`}
              fill="none"
              stroke={c.lime}
              strokeWidth={3}
              strokeDasharray="8 10"
              opacity={0.6 * link}
            />
          )}
          {T >= bt(13) && !isUpdated && <Compiling c={c} p={p} />}
          {isUpdated && T < bt(15) && (
            <g opacity={clamp((bt(15) - T) / 0.2) * oExpo(win(T, UPDATE, 0.2))}>
              <Box
                x={189 - (tw(updated, updatedSize) + 40) / 2}
                y={964}
                width={tw(updated, updatedSize) + 40}
                height={56}
                r={28}
                fill={c.lime}
              />
              <Txt x={189} y={1002} s={updatedSize} anchor="middle" fill={c.ink}>
                {updated}
              </Txt>
            </g>
          )}
          <BigWords c={c} p={p} d={d} />
          <Slam c={c} text={lead} x={340} y={930} s={fit(lead, 60, 531)} fill={c.paper} at={UPDATE} stagger={0.06} />
          <Block
            c={c}
            id="cf-s2"
            text={claim}
            x={330}
            base={1052}
            s={fit(claim, 88, 495)}
            q={oExpo(win(T, bt(14), 0.26))}
            fill={c.lime}
            ink={c.ink}
            pad={20}
          />
          {footnote.map((line, i) => (
            <Txt
              key={i}
              x={340}
              y={1146 + 40 * i}
              s={fitAll(footnote, 30, 531, 600)}
              w={600}
              fill={c.muted}
              op={oCubic(win(T, bt(15), 0.3))}
            >
              {line}
            </Txt>
          ))}
        </>
      )}
      <ChapterMark
        c={c}
        no={no}
        title={str(p.chapterTitle, "Change one word")}
        k={k}
        enter={win(T, bt(10), 0.6 * BAR)}
        dark
      />
      <Progress c={c} idx={2} dark op={k} />
      <Ruler c={c} tone={k < 0.5 ? "card" : "dark"} />
    </>
  )
}

// Chapter four: one film in many cuts

function Controls({ c, p, now, q }: PartProps & { now: ReturnType<typeof cutAt>; q: number }) {
  const tracks = list(p.tracks, ["Voice", "Music"]).slice(0, 2)
  const [on, off = ""] = list(p.onOff, ["On", "Off"])
  const { name } = palOf(now.palette)
  return (
    <g opacity={q}>
      {now.bar <= 17 && (
        <Swatches c={c} current={now.palette}>
          <Txt x={596} y={1182} s={fit(name, 44, 279, 800)} w={800} fill={c.paper}>
            {name}
          </Txt>
        </Swatches>
      )}
      {now.bar === 18 && (
        <>
          {[0, 1].map(row => {
            // The second track, the music, is on throughout; the first follows the switch.
            const isOn = row === 1 || !now.isSilent
            return (
              <g key={row}>
                <Txt x={L} y={1154 + 48 * row} s={fitAll(tracks, 34, 106, 800)} w={800} fill={isOn ? c.paper : c.muted}>
                  {tracks[row] ?? ""}
                </Txt>
                <Levels c={c} row={row} isOn={isOn} from={192} count={20} />
              </g>
            )
          })}
          <Toggle c={c} isOn={!now.isSilent} label={now.isSilent ? off : on} />
        </>
      )}
      {now.bar === 19 && <Paces c={c} current={now.pace} />}
    </g>
  )
}

function Part4({ c, p }: PartProps) {
  const { T } = c
  const no = str(p.chapter, "04")
  const k = chapterK(T, bt(16))
  const show = bt(17) - 1.1 * BEAT
  const preIn = oCubic(win(T, show, 0.3))
  // The single source for palette, voice and pace in this frame, so film, border, badge and
  // controls cannot disagree.
  const now = cutAt(T)
  const pal = palOf(now.palette)
  const isFinale = T >= bt(20)
  const heads = list(p.heads, ["Other colours", "With voice, or not", "Slower or faster"]).slice(0, 3)
  // Bars 16 and 17 use the first headline, 18 the second and 19 the third. From bar 20 the finale
  // is drawn instead.
  const headAt = now.bar <= 17 ? 0 : now.bar - 17
  // The bar in which the current headline and its controls begin, so both arrive anew at each
  // change.
  const start = bt(17 + headAt)
  const [first, second = ""] = list(p.finale, ["One film,", "many cuts"])
  // The second text has room for 763, as its block adds 18 on either side.
  const finaleSize = Math.min(96, fit(first, 96, R - L), fit(second, 96, 763))
  const footer = str(p.footer, "Colours, voice and pace: each is one setting")
  const film = filmOf(p)
  return (
    <>
      <Backdrop c={c} mode="dark" salt="c4" ghost={no} />
      {T >= show && (
        <>
          <radialGradient id="cf-pglow">
            <stop offset="0" stopColor={pal.accent} stopOpacity={0.3} />
            <stop offset="0.55" stopColor={pal.accent} stopOpacity={0.08} />
            <stop offset="1" stopColor={pal.accent} stopOpacity={0} />
          </radialGradient>
          <ellipse
            cx={473}
            cy={830}
            rx={660}
            ry={700}
            fill="url(#cf-pglow)"
            opacity={(0.75 + 0.25 * now.flash) * preIn}
          />
          {!isFinale && (
            <>
              <Slam
                key={headAt}
                c={c}
                text={heads[headAt] ?? ""}
                x={L}
                y={490}
                s={fitAll(heads, 108, R - L)}
                fill={c.paper}
                at={start - 0.04}
              />
              <g opacity={preIn} transform={`translate(0 ${40 * (1 - preIn)})`}>
                <Film c={c} id="cf-f4" x={308} y={528} w={330} t={filmClock4(T)} pal={pal} {...film} />
                {now.flash > 0.02 && (
                  <Box
                    x={298}
                    y={518}
                    width={350}
                    height={606.7}
                    r={36}
                    fill="none"
                    stroke={pal.accent}
                    strokeWidth={8}
                    opacity={now.flash}
                  />
                )}
                {now.isSilent && <MuteBadge />}
                {now.pace !== 1 && (
                  <>
                    <Box x={520} y={556} width={96} height={52} r={26} fill={c.lime} />
                    <Txt x={568} y={593} s={30} anchor="middle" fill={c.ink}>
                      {`${now.pace}×`}
                    </Txt>
                  </>
                )}
              </g>
              <Controls c={c} p={p} now={now} q={oExpo(win(T, start, 0.22))} />
            </>
          )}
          {isFinale && (
            <>
              <Slam c={c} text={first} x={L} y={466} s={finaleSize} fill={c.paper} at={bt(20) - 0.04} />
              <Block
                c={c}
                id="cf-fin"
                text={second}
                x={L}
                base={466 + 1.22 * finaleSize}
                s={finaleSize}
                q={oExpo(win(T, bt(20, 1), 0.25))}
                fill={c.lime}
                ink={c.ink}
              />
              {fanOf(T, 2090).map(({ palette, cx, cy, rot, t }, i) => (
                <Film
                  key={i}
                  c={c}
                  id={`cf-v${i}`}
                  x={cx - 125}
                  y={cy - 2000 / 9}
                  w={250}
                  t={t}
                  pal={palOf(palette)}
                  rot={rot}
                  {...film}
                />
              ))}
              <Txt
                x={L}
                y={466 + 1.22 * finaleSize + 74}
                s={fit(footer, 30, R - L, 700)}
                w={700}
                fill={c.muted}
                op={oCubic(win(T, bt(21), 0.3))}
              >
                {footer}
              </Txt>
            </>
          )}
        </>
      )}
      <ChapterMark
        c={c}
        no={no}
        title={str(p.chapterTitle, "One film, many cuts")}
        k={k}
        enter={win(T, bt(16), 0.6 * BAR)}
        dark
      />
      <Burst c={c} y={760} k={k} />
      <Progress c={c} idx={3} dark op={k} />
      <Ruler c={c} tone={k < 0.5 ? "card" : "dark"} />
    </>
  )
}

// Outro: what comes with it, then the mark

const STATS = [
  { value: "Ready", label: "Scene templates" },
  { value: "9", label: "Music tracks", note: "Cleared for commercial use" },
  {
    value: "Live",
    label: "Sample films",
    note: ["Every licence is verified", "They play without a download or a render"],
  },
]

function Figures({ c, p }: PartProps) {
  const { T } = c
  // The figures slide out in the last 0.14 s before bar 24 and are then dropped, just as Encore
  // brings in the film.
  const left = oCubic(win(T, bt(24) - 0.14, 0.14))
  if (left >= 1) return null
  return (
    <g opacity={1 - left} transform={`translate(${-60 * left} 0)`}>
      <Slam
        c={c}
        text={str(p.kicker, "It comes with")}
        x={L}
        y={430}
        s={48}
        w={800}
        fill={c.muted}
        at={bt(22) - 0.05}
        stagger={0.05}
        from={20}
      />
      {statsOf(p.stats, STATS).map(({ value, label, note }, i) => {
        // The figures come 1.5 beats apart within bar 22.
        const q = oExpo(win(T, bt(22, 1.5 * i), 0.3))
        if (q <= 0) return null
        const y = 620 + 200 * i
        const notes = note.slice(0, 2)
        const size = fit(value, 200, 250)
        // The label moves up as notes are added under it, by 46, 50 or 62. The cut to two notes
        // above keeps the index inside this list. The second figure with one note has its label at
        // 820 - 50 = 770 and the note at 816.
        const ly = y - [46, 50, 62][notes.length]
        return (
          <g key={i} opacity={clamp(1.5 * q)} transform={`translate(${80 * (1 - q)} 0)`}>
            <Txt x={64} y={y} s={size} ls={(-6 * size) / 200} fill={c.lime}>
              {value}
            </Txt>
            <Txt x={334} y={ly} s={fit(label, 56, 537)} fill={c.paper}>
              {label}
            </Txt>
            {notes.map((line, j) => (
              <Txt key={j} x={337} y={ly + 46 + 38 * j} s={fitAll(notes, 30, 537, 600)} w={600} fill={c.muted}>
                {line}
              </Txt>
            ))}
          </g>
        )
      })}
    </g>
  )
}

function Outro({ c, p }: PartProps) {
  const { T } = c
  const brand = str(p.brand, "Sorvane")
  const tagline = list(p.tagline, ["Say it in a line.", "Keep every frame."]).slice(0, 2)
  const size = fitAll(tagline, 62, R - L, 800)
  // The name follows one beat after the play key, and the tagline two beats after the name. The
  // whole picture then fades and is dark 0.05 s before bar 28.
  const nameIn = oExpo(win(T, bt(26, 1), 0.3))
  const lineIn = oCubic(win(T, bt(26, 3), 0.35))
  return (
    <g opacity={1 - win(T, bt(28) - 0.45, 0.4)}>
      <Backdrop c={c} mode="dark" salt="outro" />
      <Figures c={c} p={p} />
      <Encore c={c}>
        <Film c={c} id="cf-f6" {...ENCORE} t={2 + T - bt(24)} pal={palOf("original")} shadow={false} {...filmOf(p)} />
      </Encore>
      {T >= bt(25, 2) - 0.05 && (
        <>
          <Mark c={c} />
          <Txt
            x={540}
            y={980 + 30 * (1 - nameIn)}
            s={fit(brand, 92, R - L, 800)}
            w={800}
            anchor="middle"
            fill={c.paper}
            op={nameIn}
          >
            {brand}
          </Txt>
          <g opacity={lineIn}>
            <rect x={540 - 230 * lineIn} y={1030} width={460 * lineIn} height={2} fill={LIME} opacity={0.5} />
            {tagline.map((line, i) => (
              <Txt key={i} x={540} y={1106 + i * Math.round(1.2 * size)} s={size} w={800} anchor="middle" fill={c.lime}>
                {line}
              </Txt>
            ))}
          </g>
        </>
      )}
      <Ruler c={c} tone="dark" />
    </g>
  )
}

/**
 * The outro is missing from this map on purpose of the lookup below, which falls back to it.
 */
const PARTS = new Map([
  ["c1", Part1],
  ["c2", Part2],
  ["c3", Part3],
  ["c4", Part4],
])

/**
 * Draws one frame from its input alone: contextOf turns the frame number into film time and theme
 * colours, the part param selects a component, and that component works out what is visible at
 * this time. Nothing is remembered between frames, so they can be rendered in any order. Code that
 * keeps state or reads a clock would break this.
 */
export default function CreatorsEn(input: SceneInput) {
  const c = contextOf(input)
  // A missing part means chapter one, while any name that is not in the map, "outro" among them,
  // gives the Outro.
  const Part = PARTS.get(str(input.params.part, "c1")) ?? Outro
  return (
    <Picture c={c}>
      <Part c={c} p={input.params} />
    </Picture>
  )
}
