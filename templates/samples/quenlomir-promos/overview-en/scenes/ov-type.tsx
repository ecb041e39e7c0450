// The opening and chapter 1 of the overview film. The page lays out every text: letters that are not typed yet are
// there, but transparent, so that no line ever jumps.
import { clamp, type SceneInput, seeded } from "@quenlomir/scene"
import { type CSSProperties, Fragment, type ReactNode } from "react"

/**
 * The names under `params` are the keys that filmClock and OverviewType read, so both sides must
 * change together. The defaults of `sentence` and `docs` serve a second time as fallbacks in the
 * code, for when no usable value comes in.
 */
export const meta = {
  title: "Overview film: opening and chapter 01",
  description:
    "The tagline is typed and its caret becomes a play key; a line is written into a new work and flies off as lights.",
  aspects: ["landscape"],
  params: {
    chapter: "0 is the opening, 1 is chapter 01",
    startFrame: "The scene's first frame in the whole film",
    grid: "The music's beats, {beat0, beat} in seconds",
    sentence: {
      label: "The line",
      type: "text",
      default: "At night the city lights come alive, one by one",
      maxLength: 60,
    },
    docs: { label: "Kinds of document", type: "list", default: ["PDF", "DOCX", "HTML", "MD"], max: 4 },
  },
}

const DEFAULT_SENTENCE = meta.params.sentence.default
/**
 * The first line is typed letter by letter in Hook; the second is dropped in whole by DroppedLine
 * at bar 1.
 */
const TAGLINE = ["Write it.", "Watch it, live."]
/**
 * `captionAccent` has to occur letter for letter in `caption`. Accented looks it up with indexOf
 * and leaves the caption in one colour when it isn't found.
 */
const COPY = {
  header: "New work: write a line, or drop a document",
  caption: "One thought, or a whole document",
  captionAccent: "or a whole document",
  button: "Start making",
}
/**
 * The height also decides where the typed line stands, because the card is centred on y = 520: its
 * top is 520 - 185 = 335, and the line begins 98 below that, at 433. FlyingWord has this 433
 * written out, so a new height needs a new number there.
 */
const INPUT = { height: 370, captionSpacing: "-0.01em" }
const TAG_SPACING = "normal"

const TEXT_FONT = 56
const TEXT_LINE = 1.24
const TEXT_W = 920
/** Bars between two letters of a word. */
const LETTER = 0.02

// kit ../overview-kit/clock.tsx
const W = 1920
const H = 1080

const INK = "#15241E"
const DEEP = "#08100D"
const PAPER = "#F2F3EF"
const LIME = "#C9F65A"
const MUTE = "#8FA39A"
const WARM = "#FFE9BF"

/** The brand mark's play key, on the mark's square of 100 units. */
const MARK_PLAY = { x: 64.5, cy: 73.5, h: 22.75 }
const PLAY_ROUNDING = 2.73

/**
 * Rises fast and settles: at x = 0.1 it is already at 0.5. The branch for x >= 1 gives exactly 1,
 * where the formula would stop just short of it at about 0.999. Negative x gives 0, so callers can
 * pass times before their start.
 */
const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))
const inCubic = (x: number) => clamp(x) ** 3
const lerp = (a: number, b: number, t: number) => a + (b - a) * t

/**
 * Slow at both ends. The two cubic halves meet at t = 0.5, where both give 0.5, so there is no
 * jump. Input outside 0..1 is held at the ends, which flight relies on for the negative times of
 * its trail.
 */
function inOut(x: number): number {
  const t = clamp(x)
  return t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2
}

/**
 * Needs six hex digits: "#C9F65A" at alpha 0.5 becomes rgba(201,246,90,0.5). A three-digit colour
 * would leave the last channel without digits and give NaN.
 */
function rgba(hex: string, alpha: number): string {
  const digits = hex.replace(/^#/, "")
  const [r, g, b] = [0, 2, 4].map(at => Number.parseInt(digits.slice(at, at + 2), 16))
  return `rgba(${r},${g},${b},${alpha})`
}

/**
 * Indexed by the beat's place within its bar, so the length of four belongs to the modulo in kick.
 */
const BEAT_WEIGHTS = [0.65, 0.8, 0.5, 1]

/** The drum: peaks on every beat, most on the fourth, and dies away at once. */
function kick(b: number, beatSec: number): number {
  // `b` counts bars of four beats, so 4 * b counts beats. Bar 1.75 is beat 7, the fourth of its
  // bar.
  const beat = Math.floor(4 * b)
  // The second `+ 4) % 4` keeps the index in range before the music starts: at b = -0.1 the beat
  // is -1, which becomes 3 rather than -1. The strength falls by a factor of e every 0.12 seconds,
  // so at the default tempo about 3% is left when the next beat comes.
  return BEAT_WEIGHTS[((beat % 4) + 4) % 4] * Math.exp((-(4 * b - beat) * beatSec) / 0.12)
}

/** Where a scene's frame lies in the whole film. */
function filmClock({ frame, fps, params }: SceneInput) {
  const grid = (params.grid ?? {}) as { beat0?: unknown; beat?: unknown }
  // `beat` is the length of one beat in seconds. The fallbacks apply to null and undefined; a 0
  // from the params is kept as it is.
  const beatSec = Number(grid.beat ?? 0.42858)
  const startFrame = Number(params.startFrame ?? 0)
  const gf = startFrame + frame
  // `b` is the time in bars since the first beat, and nearly every animation here is timed by it.
  // It is negative before that beat: with the defaults, film frame 0 lies at (0 - 0.4198) /
  // 1.71432, about -0.245.
  return { startFrame, gf, beatSec, b: (gf / fps - Number(grid.beat0 ?? 0.4198)) / (4 * beatSec) }
}

/**
 * An empty string falls back too. A string of mere spaces passes, and Write then finds no words in
 * it.
 */
const textOr = (value: unknown, fallback: string) => (typeof value === "string" && value ? value : fallback)

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

const place = (left: number, top: number): CSSProperties => ({ position: "absolute", left, top })

/** One line in the middle of the stage. */
const centred = (top: number): CSSProperties => ({
  ...place(0, top),
  width: W,
  textAlign: "center",
  whiteSpace: "pre",
})

/** Fades in while it comes up from `distance` pixels below. */
const risen = (q: number, distance: number): CSSProperties => ({
  opacity: q,
  transform: `translateY(${(1 - q) * distance}px)`,
})
// end of kit

// kit
// The chapters in English. All that the two languages share stands in ../overview-kit.

const CHAPTERS = ["Write", "Play live", "Tweak", "Your agent", "Take it"]

/** At most six words each: a card stands for one bar. */
const SUBTITLES = [
  "Start with a single line",
  "Every frame is drawn right now",
  "Change it while it plays",
  "Just say what should change",
  "Export an MP4 when it’s right",
]

/**
 * `sublineAt` is in bars after the card's start; the other two are pixels.
 */
const CARD = { sublineLeft: 708, sublineAt: 0.18, haloWidth: 480 }

const NAME_STYLE = {
  position: "absolute",
  left: 700,
  top: 424,
  fontSize: 158,
  fontWeight: 800,
  lineHeight: 1.2,
  letterSpacing: "-0.02em",
} as const

/** The words of a text and the runs of white space between them; `word` counts the words, and is -1 for a run. */
function piecesOf(text: string) {
  // "Play live" gives "Play" (word 0, index 0), a space (word -1, index 4) and "live" (word 1,
  // index 5). The index is unique within the text, so WordRise can use it as the key, while the
  // word number sets the delay.
  let word = 0
  return [...text.matchAll(/\s+|\S+/g)].map(({ 0: piece, index }) => ({
    piece,
    index,
    word: piece.trim() ? word++ : -1,
  }))
}
// end of kit

// kit ../overview-kit/furniture.tsx
const twoDigits = (n: number) => String(n).padStart(2, "0")

/** A soft ellipse of light, such as "60% 50% at 50% 52%", that is gone at `end` percent. */
const glow = (ellipse: string, hex: string, alpha: number, end = 75) =>
  `radial-gradient(${ellipse}, ${rgba(hex, alpha)}, transparent ${end}%)`

function Grain({ seed, opacity = 0.05 }: { seed: string; opacity?: number }) {
  // The generator starts afresh from the seed on each render, so the specks hold still from frame
  // to frame. Each circle takes four numbers in a fixed order; one more call in between would move
  // all the later specks.
  const r = seeded(seed)
  return (
    <svg width={W} height={H} style={FULL} fill={PAPER}>
      {Array.from({ length: 260 }, (_, i) => (
        <circle key={i} cx={r() * W} cy={r() * H} r={0.6 + 1.4 * r()} fillOpacity={opacity * (0.4 + r())} />
      ))}
    </svg>
  )
}

/** A text with some of its words in another colour. */
function Accented({ text, accents, color = LIME }: { text: string; accents: string[]; color?: string }) {
  const [accent, ...others] = accents
  // Each accent is searched for only behind the one before, so `accents` must be in the order of
  // the text. At the first that is missing or empty, the rest of the text comes back plain and any
  // accents after it are dropped.
  const at = accent ? text.indexOf(accent) : -1
  if (at < 0) return text
  return (
    <>
      {text.slice(0, at)}
      <span style={{ color }}>{accent}</span>
      <Accented text={text.slice(at + accent.length)} accents={others} color={color} />
    </>
  )
}

/** A triangle with round corners. */
function Key({ points, color, rounding }: { points: string; color: string; rounding: number }) {
  // The rounding comes from a stroke in the fill's own colour with round joins. It makes the
  // triangle larger by half of `rounding` on every side.
  return <polygon points={points} fill={color} stroke={color} strokeWidth={rounding} strokeLinejoin="round" />
}

/** The card with which chapter n opens, s bars after its start. */
function Slate({ n, s, font }: { n: number; s: number; font: string }) {
  // The light starts 0.04 bars in and takes 0.34 bars. `front` is its x on the stage, from 150 to
  // 670, and is shared by the clip and the light bar so that the fill ends exactly under the
  // light.
  const sweep = outExpo((s - 0.04) / 0.34)
  const front = 150 + 520 * sweep
  const background = `${glow("55% 70% at 22% 52%", "#2A4A3E", 0.9, 70)}, ${INK}`
  // Spread over two text elements, `children` included: an outline and, on top of it, a filled
  // copy clipped at `front`. Both must have the same geometry or the fill would not cover its
  // outline.
  const number = { x: 150, y: 640, fontSize: 400, fontWeight: 800, letterSpacing: -12, children: twoDigits(n) }
  const label = { fontSize: 26, fontWeight: 600, letterSpacing: "0.34em", color: MUTE, opacity: clamp(s / 0.1) }
  const subline = { fontSize: 44, fontWeight: 500, color: rgba(PAPER, 0.72) }
  // The SVG ids carry the chapter number because ids hold for the whole document, and two slates
  // with equal ids could pick up each other's clip or blur.
  return (
    <div style={{ ...FULL, background, fontFamily: font, color: PAPER, whiteSpace: "pre" }}>
      <Grain seed={`slate-${n}`} />
      <svg width={W} height={H} style={FULL}>
        <clipPath id={`slate-${n}-fill`}>
          <rect width={front} height={H} />
        </clipPath>
        <filter id={`slate-${n}-blur`} x="-150%" y="-10%" width="400%" height="120%">
          <feGaussianBlur stdDeviation={9} />
        </filter>
        <text {...number} fill="none" stroke={rgba(PAPER, 0.55)} strokeWidth={2.5} />
        <text {...number} fill={PAPER} clipPath={`url(#slate-${n}-fill)`} />
        {sweep < 0.995 && (
          <g fill={LIME} opacity={1 - 0.7 * sweep}>
            <rect x={front - 14} y={300} width={28} height={380} opacity={0.5} filter={`url(#slate-${n}-blur)`} />
            <rect x={front - 3} y={300} width={6} height={380} />
          </g>
        )}
      </svg>
      <div style={{ ...place(158, 236), ...label }}>{`CHAPTER ${twoDigits(n)} / 05`}</div>
      <ChapterName text={CHAPTERS[n - 1]} s={s} />
      <div style={{ ...place(CARD.sublineLeft, 640), ...subline, ...risen(outExpo((s - CARD.sublineAt) / 0.1), 14) }}>
        {SUBTITLES[n - 1]}
      </div>
      <Rail n={n} s={s} />
    </div>
  )
}

function Rail({ n, s }: { n: number; s: number }) {
  return (
    <div style={{ ...place(158, 896), width: 1604, display: "flex", gap: 22, fontSize: 22 }}>
      {CHAPTERS.map((name, i) => {
        const isCurrent = i + 1 === n
        const isPast = i + 1 < n
        const color = isCurrent ? PAPER : rgba(PAPER, isPast ? 0.5 : 0.3)
        const accent = isCurrent ? LIME : color
        // How much of the bar is filled: 1 for past chapters, 0 for those to come, and for the
        // current one a run that starts 0.05 bars in and lasts 0.6 bars.
        const filled = isCurrent ? outExpo((s - 0.05) / 0.6) : Number(isPast)
        return (
          <div key={i} style={{ flex: 1, color, fontWeight: isCurrent ? 700 : 500 }}>
            <span style={{ color: accent, marginRight: 10 }}>{twoDigits(i + 1)}</span>
            {name}
            <div style={{ marginTop: 14, borderRadius: 2, background: rgba(PAPER, 0.14) }}>
              <div style={{ width: `${100 * filled}%`, height: 4, borderRadius: 2, background: accent }} />
            </div>
          </div>
        )
      })}
    </div>
  )
}

function Tag({ n, font, a = 1 }: { n: number; font: string; a?: number }) {
  // A dark halo and dark shadows lie behind the tag so that it stays readable over bright parts of
  // the scene.
  const halo = `radial-gradient(closest-side, ${rgba(DEEP, 0.62)}, transparent)`
  const textShadow = `0 0 4px ${DEEP}, 0 0 10px ${DEEP}`
  // The current dot is lime, those before it are brighter than those after it, so the row shows
  // progress as well as place.
  const dotColor = (k: number) => (k === n ? LIME : rgba(PAPER, k < n ? 0.55 : 0.22))
  return (
    <div style={{ ...place(72, 52), opacity: a, fontFamily: font, fontSize: 26, whiteSpace: "pre" }}>
      <div style={{ ...place(-60, -34), width: CARD.haloWidth, height: 104, background: halo }} />
      <div style={{ position: "relative", display: "flex", alignItems: "center", gap: 14, textShadow }}>
        <span style={{ fontWeight: 800, color: LIME, letterSpacing: TAG_SPACING }}>{twoDigits(n)}</span>
        <span style={{ fontWeight: 700, color: PAPER }}>{CHAPTERS[n - 1]}</span>
        <span style={{ display: "flex", gap: 7, marginLeft: 8 }}>
          {[1, 2, 3, 4, 5].map(k => (
            <span key={k} style={{ width: k === n ? 22 : 7, height: 7, borderRadius: 4, background: dotColor(k) }} />
          ))}
        </span>
      </div>
    </div>
  )
}
// end of kit

// kit ../overview-kit/hook.tsx
const HOOK_FONT = 168

/** On for the first half of each beat, and all the time before the first. */
const blink = (b: number) => (4 * b) % 1 < 0.55

/**
 * The timetable that the opening's parts share, in bars: the second line lands at 1, the light
 * fills it from 1.04 to 1.46, and the key grows from 1.5. The caret stays on from 0.25 to 1.5,
 * while there is typing and landing, and blinks with the beat otherwise.
 */
function hookBeats(b: number) {
  return {
    slam: outExpo((b - 1) / 0.1),
    sweep: outExpo((b - 1.04) / 0.42),
    playQ: outExpo((b - 1.5) / 0.12),
    isCaretOn: (b >= 0.25 && b < 1.5) || blink(b),
  }
}

function HookGround({ b, font, children }: { b: number; font: string; children: ReactNode }) {
  // The landing brightens the light from 0.55 to its full 1, in step with DroppedLine, since both
  // take `slam` from hookBeats.
  const light = glow("60% 50% at 50% 52%", "#1A3029", 0.55 + 0.45 * hookBeats(b).slam)
  return (
    <div style={{ ...FULL, background: `${light}, ${DEEP}`, fontFamily: font, color: PAPER }}>
      <Grain seed="hook" opacity={0.04} />
      {children}
    </div>
  )
}

/** The caret, grown into the brand's play key; for an SVG. */
function HookKey({ b, beatSec, x, y }: { b: number; beatSec: number; x: number; y: number }) {
  const { playQ } = hookBeats(b)
  if (playQ <= 0) return null
  const { h } = MARK_PLAY
  // The scale is applied about the point (x, y), close to the triangle's centre of mass, so the
  // key swells in place with each beat. Fully grown and between beats it is about 3.4 * 22.75 = 77
  // pixels high.
  return (
    <g transform={`translate(${x} ${y}) scale(${(3.4 + 0.3 * kick(b, beatSec)) * (0.4 + 0.6 * playQ)})`}>
      <filter id="hook-glow" x="-70%" y="-70%" width="240%" height="240%">
        <feGaussianBlur stdDeviation={18} />
      </filter>
      <circle r={40} fill={LIME} opacity={0.22 * clamp((b - 1.5) / 0.5)} filter="url(#hook-glow)" />
      <g opacity={playQ}>
        <Key
          points={`${-0.35 * h},${-h / 2} ${0.55 * h},0 ${-0.35 * h},${h / 2}`}
          color={LIME}
          rounding={PLAY_ROUNDING}
        />
      </g>
    </g>
  )
}

function HookWordmark({ b, top, text }: { b: number; top: number; text: string }) {
  // The wide letter spacing is part of the look; the text rises from bar 1.62, while the key is
  // settling.
  const type = { fontSize: 34, fontWeight: 600, letterSpacing: "0.42em", color: rgba(PAPER, 0.7) }
  return <div style={{ ...centred(top), ...type, ...risen(outExpo((b - 1.62) / 0.16), 12) }}>{text}</div>
}
// end of kit

// kit ../overview-kit/write-lights.tsx
/** The bar on which word or character i lands: one on each eighth note. */
const keyAt = (i: number) => 3.5 + i * 0.125

/** `at` is the word or character that lights it. */
type Bokeh = { x: number; y: number; r: number; a: number; warm: boolean; at: number; drift: number }

/**
 * `per` lamps belong to each of the n words: with 7 per word, lamps 0 to 6 light with word 0 and
 * lamps 7 to 13 with word 1. The lamps are built anew on each render, and the fixed seed keeps
 * them where they were.
 */
function bokehs(n: number, per = 5): Bokeh[] {
  const r = seeded("ov-bokeh")
  return Array.from({ length: n * per }, (_, i) => {
    // Far lamps are small, bright and slow, near ones large and faint. Both branches draw the same
    // number of random values, so the choice for one lamp doesn't shift the values of the next.
    const far = r() < 0.6
    return {
      x: 60 + 1800 * r(),
      y: 120 + 820 * r(),
      r: far ? 10 + 22 * r() : 34 + 60 * r(),
      a: far ? 0.35 + 0.4 * r() : 0.12 + 0.18 * r(),
      warm: r() > 0.14,
      at: Math.floor(i / per),
      drift: far ? 0.3 : 1,
    }
  })
}

type Context = CanvasRenderingContext2D

/**
 * Clears before the callers decide whether to draw. A caller that then returns early leaves an
 * empty canvas and not the last frame's picture. The null covers a ref called without an element.
 */
function cleared(canvas: HTMLCanvasElement | null): Context | null {
  const context = canvas?.getContext("2d") ?? null
  context?.clearRect(0, 0, W, H)
  return context
}

/**
 * Adds the stops to the gradient it is given and returns that same object, so that it can be used
 * inside a call.
 */
function fading(gradient: CanvasGradient, hex: string, ...stops: [at: number, alpha: number][]) {
  for (const [at, alpha] of stops) gradient.addColorStop(at, rgba(hex, alpha))
  return gradient
}

function disc(context: Context, x: number, y: number, radius: number, fill: string | CanvasGradient) {
  context.fillStyle = fill
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.fill()
}

function drawBokeh(canvas: HTMLCanvasElement | null, b: number, lamps: Bokeh[]) {
  const context = cleared(canvas)
  // The lamps go out between bars 8.2 and 8.8, which is when WriteStage stops rendering this
  // canvas.
  const fade = 1 - clamp((b - 8.2) / 0.6)
  if (!context || fade <= 0) return
  for (const lamp of lamps.filter(({ at }) => b >= keyAt(at))) {
    // A lamp comes up over a quarter of a bar from the moment its word lands: word 2 lands at 3.5
    // + 2 * 0.125 = 3.75, so its lamps are full at bar 4.
    const alpha = lamp.a * outExpo((b - keyAt(lamp.at)) / 0.25) * fade
    // A sway of 10 pixels plus a steady move to the left, 6 pixels a bar; `drift` cuts both to 0.3
    // for far lamps, which gives depth. The drift counts from bar 3, where the slate ends.
    const x = lamp.x + (Math.sin(0.9 * b + lamp.at) * 10 - (b - 3) * 6) * lamp.drift
    const y = lamp.y - (b - 3) * 4 * lamp.drift
    const light = context.createRadialGradient(x, y, 0, x, y, lamp.r)
    disc(context, x, y, lamp.r, fading(light, lamp.warm ? WARM : LIME, [0, alpha], [0.62, 0.55 * alpha], [1, 0]))
  }
}

/**
 * The y of whatever lies at camera height, 60, at any depth. Ground 900 ahead lands at 430 + 900 *
 * 60 / 900 = 490. onStage divides by z, so its callers leave out depths below 40.
 */
const HORIZON = 430

/** A point Y above the ground and z ahead of the camera. */
const onStage = (X: number, Y: number, z: number) => [960 + (900 * X) / z, HORIZON + (900 * (60 - Y)) / z] as const

/**
 * On an empty path the first lineTo only sets the starting point, so no moveTo is needed. The line
 * width is taken from the context, and callers have to set it before.
 */
function strokeThrough(context: Context, points: (readonly [number, number])[], style: string | CanvasGradient) {
  context.strokeStyle = style
  context.beginPath()
  for (const point of points) context.lineTo(...point)
  context.stroke()
}

function drawGrid(canvas: HTMLCanvasElement | null, b: number) {
  const context = cleared(canvas)
  // The grid fades in from 8.4 to 8.8, just as the lamps fade out, and both canvases are mounted
  // during that time.
  const gridA = clamp((b - 8.4) / 0.4)
  if (!context || gridA <= 0) return
  // How far the camera has travelled: a steady 380 a bar from 8.4, and from 9.15 a rush that adds
  // 2600 by bar 10. At bar 10 that makes 608 + 2600 = 3208.
  const camZ = 380 * (b - 8.4) + 2600 * inCubic((b - 9.15) / 0.85)

  context.lineWidth = 1.4
  // The half step of 50 puts the camera between two lines, at X = -50 and X = 50. These lines run
  // along the view, so the camera's travel doesn't change them and they need no camZ.
  for (let i = -14; i <= 14; i++) {
    // Depth 6000 lands at y = 439, just below the horizon, and 45 at 1630, well below the stage,
    // so the lines run out of the picture.
    const [far, near] = [6000, 45].map(z => onStage(100 * i + 50, 0, z))
    const nearing = context.createLinearGradient(0, far[1], 0, near[1])
    strokeThrough(context, [far, near], fading(nearing, LIME, [0, 0], [1, 0.38 * gridA]))
  }
  // The cross lines stand at fixed multiples of 100 in the world, and the 60 next ones ahead of
  // the camera are drawn. That makes them stream past as camZ grows.
  for (let j = Math.ceil(camZ / 100); j < camZ / 100 + 60; j++) {
    // At camZ = 1000 the first line would have depth 0 and a division by zero.
    if (100 * j - camZ < 40) continue
    const [, y] = onStage(0, 0, 100 * j - camZ)
    const across = [0, W].map(x => [x, y] as const)
    // Lines fade towards the horizon, where they crowd together: at y = 490 the factor is 60 / 120
    // = 0.5.
    strokeThrough(context, across, rgba(LIME, 0.3 * gridA * clamp((y - HORIZON) / 120)))
  }
  // The order is the painting order: the ring over the grid, the pillars over the ring, the haze
  // over all of them.
  drawImpact(context, (b - 9.02) / 0.7, gridA)
  drawPillars(context, b, camZ, gridA)
  // The haze is strongest at 0.6 of its 230 pixels, y = 428, which is practically on the horizon.
  context.fillStyle = fading(context.createLinearGradient(0, 290, 0, 520), LIME, [0, 0], [0.6, 0.14 * gridA], [1, 0])
  context.fillRect(0, 290, W, 230)
}

/**
 * `ring` is the share of the shock wave's run; outside 0..1 nothing is drawn. The circle is
 * centred 3000 ahead of the camera, so it moves along with it.
 */
function drawImpact(context: Context, ring: number, gridA: number) {
  if (ring <= 0 || ring >= 1) return
  const radius = 120 + 3200 * outExpo(ring)
  // 97 points for 96 steps: the last repeats the first and so closes the circle.
  const points = Array.from({ length: 97 }, (_, k) => (k / 96) * 2 * Math.PI)
    .map(angle => [radius * Math.cos(angle), 3000 + radius * Math.sin(angle)])
    .filter(([, z]) => z >= 40)
    .map(([X, z]) => onStage(X, 0, z))
  context.lineWidth = 3
  strokeThrough(context, points, rgba(LIME, 0.85 * (1 - ring) * gridA))
}

function drawPillars(context: Context, b: number, camZ: number, gridA: number) {
  const r = seeded("ov-grid-pillars")
  for (let i = 0; i < 420; i++) {
    // All five values are drawn before anything is skipped. If a `continue` came first, a pillar
    // that goes out of sight would change the places and heights of all those after it.
    const [ix, iz, hh, warm, jitter] = [Math.floor(26 * r()) - 13, Math.floor(60 * r()), r(), r() > 0.14, r()]
    // These two columns stand at about X = -50 and 50, on either side of the camera, and are left
    // free so that it has a lane to fly through.
    const isAvenue = ix === 0 || ix === -1
    const X = 100 * ix + 50 + (jitter - 0.5) * 30
    const Z = 300 + 100 * iz
    const z = Z - camZ
    // Pillars rise as the wave reaches them: the delay grows with the distance from the world
    // point (0, 3000), by 0.7 bars per 3200. One that stands 1600 away starts at 9.05 + 0.35 = 9.4
    // and is full at 9.7.
    const grow = outExpo((b - 9.05 - (Math.hypot(X, Z - 3000) / 3200) * 0.7) / 0.3)
    if (isAvenue || grow <= 0 || z < 40) continue
    const [x, foot] = onStage(X, 0, z)
    // Squaring `hh` makes most pillars low and a few tall, and height falls off to the sides. With
    // hh = 0.5 at X = 900 it is 30 + 130 * 0.37, about 78.
    const [, top] = onStage(X, (30 + 520 * hh ** 2 * Math.exp(-Math.abs(X) / 900)) * grow, z)
    if (x < -80 || x > W + 80) continue

    const width = clamp((900 * 26) / z, 1.5, 14)
    // The last factor lets pillars dissolve before they reach the camera, from depth 320 down to
    // 60, so none pops out of the picture at the cut at 40.
    const alpha = clamp(1.5 * grow) * gridA * clamp((z - 60) / 260)
    const color = warm ? WARM : LIME
    const rising = context.createLinearGradient(0, foot, 0, top)
    context.fillStyle = fading(rising, color, [0, 0.8 * alpha], [0.7, 0.35 * alpha], [1, 0])
    context.fillRect(x - width / 2, top, width, foot - top)
    disc(context, x, foot, clamp(0.6 * width, 1.4, 7), rgba(color, alpha))
  }
}
// end of kit

// kit ../overview-kit/write.tsx
const TAKE_OFF = 8.05

/**
 * The cut at four matches docPos, which has four rows. DocCard takes its place from there by
 * index, and a fifth kind would find no row. An empty list falls back like a missing one.
 */
const docsOr = (value: unknown, fallback: string[]) =>
  (Array.isArray(value) && value.length ? value.map(String) : fallback).slice(0, 4)

type WriteStageProps = { b: number; font: string; docs: string[]; lamps: Bokeh[]; typed: ReactNode; flying: ReactNode }

function WriteStage({ b, font, docs, lamps, typed, flying }: WriteStageProps) {
  const background = `${glow("70% 60% at 50% 55%", "#1C342C", 0.85)}, ${DEEP}`
  const flash = clamp((b - 9.6) / 0.15)
  // The canvas refs are new functions on each render, so React calls them again each time, and
  // that is what redraws the canvases. A ref made stable, with useCallback say, would stop the
  // drawing.
  return (
    <div style={{ ...FULL, overflow: "hidden", background, fontFamily: font, color: PAPER }}>
      {b < 8.8 && <canvas ref={canvas => drawBokeh(canvas, b, lamps)} width={W} height={H} style={FULL} />}
      {b > 8.4 && <canvas ref={canvas => drawGrid(canvas, b)} width={W} height={H} style={FULL} />}
      <Grain seed="write" opacity={0.035} />
      {b >= 6 && b < 8 && (
        <div style={{ ...FULL, perspective: 1400, perspectiveOrigin: "50% 48%" }}>
          {docs.map((kind, i) => (
            <DocCard key={i} b={b} i={i} kind={kind} />
          ))}
        </div>
      )}
      {b >= 6 && b < TAKE_OFF && <WriteCaption b={b} />}
      <InputCard b={b} docs={docs} typed={typed} />
      {b >= TAKE_OFF && b < 9.9 && flying}
      {flash > 0 && <div style={{ ...FULL, background: glow("60% 40% at 50% 40%", LIME, 0.55 * flash, 100) }} />}
      <Tag n={1} font={font} />
    </div>
  )
}

function WriteCaption({ b }: { b: number }) {
  // `opacity` comes after the spread of `risen` on purpose: it replaces the plain fade-in with one
  // that also fades out from 7.9 to 8.02, before the caption is removed at TAKE_OFF.
  const q = outExpo((b - 6) / 0.12)
  const type = { fontSize: 64, fontWeight: 800, letterSpacing: INPUT.captionSpacing }
  return (
    <div style={{ ...centred(150), ...type, ...risen(q, 16), opacity: q * (1 - clamp((b - 7.9) / 0.12)) }}>
      <Accented text={COPY.caption} accents={[COPY.captionAccent]} />
    </div>
  )
}

/** From the input card's centre: x, y, depth, turn and tilt. */
const docPos = [
  [-840, -120, -220, 22, -7],
  [-760, 150, -40, 14, 5],
  [840, -130, -220, -22, 6],
  [770, 140, -40, -14, -4],
]

function DocCard({ b, i, kind }: { b: number; i: number; kind: string }) {
  // The sheets come in one after another, a beat apart: the fourth starts at bar 6.75.
  const q = outExpo((b - 6 - 0.25 * i) / 0.3)
  if (q <= 0) return null
  const [x, y, z, turn, tilt] = docPos[i]
  // Subtracting half the width and height makes docPos refer to the sheet's centre: the first
  // sheet has its left edge at 960 - 840 - 120 = 0. It flies in from depth -2600, drifts back by
  // 30 a bar, and is gone by bar 8.
  const sheet: CSSProperties = {
    ...place(960 + x - 120, 520 + y - 160),
    width: 240,
    height: 320,
    opacity: clamp(2 * q) * (1 - clamp((b - 7.6) / 0.4)),
    transform: `translateZ(${lerp(-2600, z, q) - (b - 6) * 30}px) rotateY(${turn}deg) rotateZ(${tilt}deg)`,
  }
  // Inside what moves, so that it is blurred once and not in every frame.
  const paper: CSSProperties = {
    position: "absolute",
    inset: 0,
    borderRadius: 14,
    background: PAPER,
    boxShadow: "0 30px 60px rgba(0,0,0,0.5)",
    filter: z < -100 ? "blur(2px)" : undefined,
  }
  // Two stops at the same 50% give a hard diagonal: the outer half has the ground's dark colour,
  // so the sheet's corner looks folded over.
  const fold = `linear-gradient(225deg, ${DEEP} 50%, #C8CEC4 50%)`
  return (
    <div style={sheet}>
      <div style={paper}>
        <div style={{ ...place(196, 0), width: 44, height: 44, background: fold }} />
        <div style={{ ...place(24, 26), fontSize: 46, fontWeight: 800, color: INK, letterSpacing: "-0.01em" }}>
          {kind}
        </div>
        {[180, 160, 186, 120, 176, 150, 96].map((width, k) => {
          // The first bar is darker than the others and reads as a heading.
          const background = rgba(INK, k ? 0.16 : 0.42)
          return <div key={k} style={{ ...place(24, 108 + 26 * k), width, height: 9, borderRadius: 5, background }} />
        })}
      </div>
    </div>
  )
}

/**
 * One window for the card and its button, so that both shrink and spring back in the same frames.
 */
const isPressed = (b: number) => b >= 8 && b < 8.12

function InputCard({ b, docs, typed }: { b: number; docs: string[]; typed: ReactNode }) {
  const cardIn = outExpo((b - 3) / 0.35)
  const tilt = inOut((b - 3) / 3)
  // The card starts to leave at 8.1, shortly after its letters went transparent at TAKE_OFF, and
  // is dropped from the tree at 8.6.
  const leave = inCubic((b - 8.1) / 0.5)
  if (leave >= 1) return null
  // The left edge, 370, centres the 1180 wide card. With the line's own offset of 44 this gives
  // the 414 written out in FlyingWord.
  const card: CSSProperties = {
    ...place(370, 520 - INPUT.height / 2),
    width: 1180,
    height: INPUT.height,
    borderRadius: 30,
    background: `linear-gradient(160deg, ${rgba("#2A4639", 0.97)}, ${rgba("#13221C", 0.97)})`,
    boxShadow: `inset 0 0 0 1.5px ${rgba(PAPER, 0.2)}, 0 40px 80px rgba(0,0,0,0.55)`,
    opacity: cardIn * (1 - leave),
    transformOrigin: "50% 60%",
    transform: `translateY(${(1 - cardIn) * 140 + leave * 260}px) rotateX(${lerp(14, 4, tilt) + leave * 40}deg)
      rotateY(${lerp(-11, -3, tilt)}deg) scale(${lerp(0.94, 1.02, tilt) * (isPressed(b) ? 0.985 : 1)})`,
  }
  const row: CSSProperties = { position: "absolute", left: 44, display: "flex", alignItems: "center", gap: 12 }
  const chip = { padding: "6px 14px", borderRadius: 10, border: `1.5px solid ${rgba(PAPER, 0.25)}` }
  return (
    <div style={{ ...FULL, perspective: 1600, perspectiveOrigin: "50% 45%", whiteSpace: "pre" }}>
      <div style={card}>
        {b >= 5.5 && b < 6.1 && <Sheen left={lerp(-300, 1260, inOut((b - 5.5) / 0.55))} />}
        <div style={{ ...row, top: 34, fontSize: 26, color: rgba(PAPER, 0.58) }}>
          <span style={{ width: 12, height: 12, borderRadius: 6, background: LIME }} />
          {COPY.header}
        </div>
        {typed}
        <div style={{ ...row, bottom: 36, fontSize: 22, fontWeight: 700, color: rgba(PAPER, 0.7) }}>
          {docs.map((kind, i) => (
            <span key={i} style={chip}>
              {kind}
            </span>
          ))}
        </div>
        <GenerateButton b={b} />
      </div>
    </div>
  )
}

function Sheen({ left }: { left: number }) {
  // The strip is skewed and runs from outside the card to outside it; the wrapper cuts it to the
  // card's rounded corners.
  const background = `linear-gradient(90deg, transparent, ${rgba(PAPER, 0.14)}, transparent)`
  return (
    <div style={{ position: "absolute", inset: 0, borderRadius: 30, overflow: "hidden" }}>
      <div style={{ ...place(left, 0), width: 220, height: "100%", background, transform: "skewX(-18deg)" }} />
    </div>
  )
}

function GenerateButton({ b }: { b: number }) {
  // The ring spreads to 30 pixels from bar 8 while its colour fades out, over 0.3 bars. Beyond
  // that its alpha stays 0, so it needs no end condition.
  const ring = (b - 8) / 0.3
  const button: CSSProperties = {
    position: "absolute",
    right: 40,
    bottom: 30,
    display: "flex",
    alignItems: "center",
    gap: 12,
    padding: "14px 30px",
    borderRadius: 16,
    background: LIME,
    color: INK,
    fontSize: 32,
    fontWeight: 800,
    transform: isPressed(b) ? "scale(0.93)" : undefined,
    boxShadow: b >= 8 ? `0 0 0 ${30 * outExpo(ring)}px ${rgba(LIME, 0.35 * (1 - clamp(ring)))}` : undefined,
  }
  return (
    <div style={button}>
      {COPY.button}
      <svg width={22} height={24}>
        <Key points="3,2 20,12 3,22" color={INK} rounding={3} />
      </svg>
    </div>
  )
}

/** Flashes in the middle of what has landed `since` bars ago. */
function Spark({ since }: { since: number }) {
  // `since` is negative until the word lands. Halfway, at 0.07, the spark has opacity 0.5 and
  // scale 3.1.
  if (since < 0 || since >= 0.14) return null
  const dot = { width: 8, height: 8, margin: -4, borderRadius: 4, background: LIME, boxShadow: `0 0 18px ${LIME}` }
  const flash = { opacity: 1 - since / 0.14, transform: `scale(${1 + 30 * since})` }
  return <span style={{ position: "absolute", left: "50%", top: "50%", ...dot, ...flash }} />
}

/** A piece of the line at t of its flight: how far away, how far above its straight way, and how much still text. */
function flight(t: number) {
  // z goes from 1 to 10, and the layer is scaled by 1 / z. At t = 0.5 that gives z = 5.5 and a
  // lift of 140 / 5.5, about 25 pixels. The text turns into light between t = 0.2 and 0.4, and the
  // light goes out from 0.85.
  const e = inOut(t)
  const z = 1 + 9 * e
  const asText = 1 - clamp((t - 0.2) / 0.2)
  return { z, lift: (Math.sin(e * Math.PI) * 140) / z, asText, opacity: 1 - clamp((t - 0.85) / 0.15) }
}

/**
 * The radius as it appears on the stage: 2 while all is text, and for pure light from 14 at z = 1
 * down to 3.2 at z = 10.
 */
const lightRadius = (z: number, asText: number) => Math.max(2, (12 / z) * (1 - asText) + 2)
// end of kit

export default function OverviewType(input: SceneInput) {
  const { params, fonts } = input
  const { b, beatSec } = filmClock(input)
  // Without the param the opening is shown; any number other than 0 leads to Write.
  if (Number(params.chapter ?? 0) === 0) return <Hook b={b} beatSec={beatSec} font={fonts.text} />
  const docs = docsOr(params.docs, meta.params.docs.default)
  return <Write b={b} font={fonts.text} sentence={textOr(params.sentence, DEFAULT_SENTENCE)} docs={docs} />
}

function WordRise({ text, s, at, step }: { text: string; s: number; at: number; step: number }) {
  return piecesOf(text).map(({ piece, index, word }) => {
    // A transform has no effect on a plain inline span, hence inline-block. The runs of white
    // space stay inline with `pre`, so the gaps between the words keep their width.
    const style = { display: "inline-block", ...risen(outExpo((s - at - word * step) / 0.12), 36) }
    return (
      <span key={index} style={word < 0 ? { whiteSpace: "pre" } : style}>
        {piece}
      </span>
    )
  })
}

function ChapterName({ text, s }: { text: string; s: number }) {
  return (
    <div style={NAME_STYLE}>
      <WordRise text={text} s={s} at={0.1} step={0.0625} />
    </div>
  )
}

type CaretProps = { on: boolean; w?: number; h?: string; bottom?: string; o?: number }

/** Takes no room in its line. */
function Caret({ on, w = 12, h = "0.95em", bottom = "-0.14em", o = 1 }: CaretProps) {
  // The box is zero wide and tall and the bar hangs from it absolutely, so the letters don't move
  // when the caret blinks or goes on.
  return (
    <span style={{ position: "relative", display: "inline-block", width: 0, height: 0 }}>
      {on && (
        <span style={{ position: "absolute", left: 6, bottom, width: w, height: h, background: LIME, opacity: o }} />
      )}
    </span>
  )
}

function Hook({ b, beatSec, font }: { b: number; beatSec: number; font: string }) {
  const { playQ, isCaretOn } = hookBeats(b)
  // One letter each sixteenth note from the first beat of bar 0.25 on; the ninth and last letter
  // comes at 0.25 + 8 * 0.0625 = 0.75.
  const typedAt = (i: number) => 0.25 + i * 0.0625
  const letters = [...TAGLINE[0]]
  const typed = letters.filter((_, i) => b >= typedAt(i)).length
  // The caret of the first line. From bar 1 the one beside the second line takes over, a rect in
  // the SVG that fades by 1 - playQ as the key grows in its place.
  const caret = <Caret on={b < 1 && isCaretOn} />
  const type = { fontSize: HOOK_FONT, fontWeight: 800, lineHeight: 1, letterSpacing: "-0.02em", whiteSpace: "pre" }
  return (
    <HookGround b={b} font={font}>
      <div style={{ ...place(0, 292), width: W, display: "flex", justifyContent: "center", ...type }}>
        <div>
          <div style={{ height: HOOK_FONT * 1.06 }}>
            {typed === 0 && caret}
            {letters.map((letter, i) => (
              <Fragment key={i}>
                <span style={{ opacity: outExpo((b - typedAt(i)) / 0.05) }}>{letter}</span>
                {i === typed - 1 && caret}
              </Fragment>
            ))}
          </div>
          <div style={{ display: "flex", gap: 22 }}>
            <DroppedLine b={b} />
            <svg width={96} height={HOOK_FONT} overflow="visible">
              {b >= 1 && isCaretOn && (
                <rect x={6} y={0.07 * HOOK_FONT} width={12} height={0.95 * HOOK_FONT} fill={LIME} opacity={1 - playQ} />
              )}
              <HookKey b={b} beatSec={beatSec} x={30} y={0.53 * HOOK_FONT} />
            </svg>
          </div>
        </div>
      </div>
      <HookWordmark b={b} top={726} text="SORVANE" />
    </HookGround>
  )
}

/** Lands as an outline, which a light fills from the left. */
function DroppedLine({ b }: { b: number }) {
  const { slam, sweep } = hookBeats(b)
  const landing = { transformOrigin: "50% 55%", transform: `scale(${lerp(1.14, 1, slam)})` }
  // The light's position and the clip of the filled copy come from the same `sweep`: at 0.5 the
  // light stands at 50% and the right half is cut off. The outline copy stays in the flow and
  // gives the box its width, even while it is hidden.
  const front = `${100 * sweep}%`
  const light = { width: 6, height: "1.15em", marginLeft: -3, background: LIME, opacity: 1 - 0.6 * sweep }
  return (
    <div style={{ position: "relative", visibility: b < 1 ? "hidden" : undefined, ...landing }}>
      <div style={{ color: "transparent", WebkitTextStroke: `2.5px ${rgba(PAPER, 0.8)}` }}>{TAGLINE[1]}</div>
      <div style={{ ...place(0, 0), clipPath: `inset(-40px ${100 * (1 - sweep)}% -40px -4px)` }}>{TAGLINE[1]}</div>
      {sweep < 0.99 && <div style={{ position: "absolute", left: front, top: "-0.06em", ...light }} />}
    </div>
  )
}

function Write({ b, font, sentence, docs }: { b: number; font: string; sentence: string; docs: string[] }) {
  // The slate fills the bar before 3, so its own clock starts at bar 2.
  if (b < 3) return <Slate n={1} s={b - 2} font={font} />
  // The filter removes the empty strings that split gives for white space at either end; they
  // would otherwise take a word's time slot.
  const words = sentence.split(/\s+/).filter(Boolean)
  const typed = <TypedLine b={b} words={words} />
  // Words leave 0.035 bars apart and fly for 0.9. In the default line of ten words the last leaves
  // at 8.365 and is gone at 9.265.
  const flying = words.map((_, i) => (
    <FlyingWord key={i} words={words} i={i} t={clamp((b - TAKE_OFF - 0.035 * i) / 0.9)} />
  ))
  return <WriteStage b={b} font={font} docs={docs} lamps={bokehs(words.length, 7)} typed={typed} flying={flying} />
}

/**
 * Used by TypedLine and by every layer of FlyingWord. Both must wrap the line in the same places,
 * or the words would jump as they take off.
 */
const TEXT_BOX: CSSProperties = {
  width: TEXT_W,
  fontSize: TEXT_FONT,
  fontWeight: 600,
  lineHeight: TEXT_LINE,
  letterSpacing: "-0.005em",
  whiteSpace: "normal",
}

/**
 * The space stands outside the inline block, so a line breaks between words and not inside one.
 * The relative position is the anchor for the spark and the light.
 */
const Word = ({ children }: { children: ReactNode }) => (
  <>
    <span style={{ position: "relative", display: "inline-block", whiteSpace: "nowrap" }}>{children}</span>{" "}
  </>
)

/**
 * A word has 0.125 bars and a letter 0.02, so from the eighth letter on (7 * 0.02 = 0.14) a long
 * word is still being typed when the next begins.
 */
const letterAt = (i: number, j: number) => keyAt(i) + j * LETTER

function TypedLine({ b, words }: { b: number; words: string[] }) {
  const typed = words.map((word, i) => [...word].filter((_, j) => b >= letterAt(i, j)).length)
  // -1 while nothing is typed; the caret then stands before the first word.
  const last = typed.findLastIndex(count => count > 0)
  const isDone = typed.at(-1) === [...(words.at(-1) ?? "")].length
  // Steady while the line is being typed, then blinking with the beat, and off from bar 8, when
  // the button is pressed.
  const caret = <Caret on={b < 8 && (!isDone || blink(b))} w={6} h="1.08em" bottom="-0.2em" />
  // At TAKE_OFF the letters turn transparent in the same frame in which the flying words appear
  // over them.
  return (
    <div style={{ ...place(44, 98), ...TEXT_BOX }}>
      {last < 0 && caret}
      {words.map((word, i) => (
        <Word key={i}>
          {[...word].map((letter, j) => (
            <Fragment key={j}>
              <span style={{ opacity: b < TAKE_OFF ? outExpo((b - letterAt(i, j)) / 0.06) : 0 }}>{letter}</span>
              {i === last && j === typed[i] - 1 && caret}
            </Fragment>
          ))}
          <Spark since={b - keyAt(i)} />
        </Word>
      ))}
    </div>
  )
}

/** Each layer holds the line up to this word, of which only the word shows: so it starts where it was typed. */
function FlyingWord({ words, i, t }: { words: string[]; i: number; t: number }) {
  if (t >= 1) return null
  const { asText, opacity } = flight(t)
  const before = words.slice(0, i).map((word, at) => <Word key={at}>{word}</Word>)

  // k is the layer's place in the trail: it shows the word's flight 0.04 * k earlier, a little
  // smaller each time.
  function layer(k: number, textOpacity: number, dotOpacity: number) {
    const { z, lift } = flight(t - 0.04 * k)
    // The layer will be shrunk by 1 / z, so the radius is multiplied by z here to come out at the
    // intended size on the stage.
    const radius = lightRadius(z, asText) * (1 - 0.18 * k) * z
    const background = rgba(i % 4 === 2 ? LIME : WARM, dotOpacity * opacity)
    const dot = { width: 2 * radius, height: 2 * radius, margin: -radius, borderRadius: "50%", background }
    // The origin is the stage point (960, 430) seen from the box at (414, 433). That is the
    // vanishing point of onStage, so the words fly to where the grid's lines meet. If the box
    // moves, these numbers move too.
    const away = {
      transformOrigin: `${960 - 414}px ${HORIZON - 433}px`,
      transform: `translateY(${-lift}px) scale(${1 / z})`,
    }
    // The layer is hidden as a whole and its visible children switch themselves back on. The
    // earlier words thus still take up room and push this word to its place. A trail layer's word
    // stays hidden but gives its light the width to centre on.
    return (
      <div key={k} style={{ ...place(414, 433), ...TEXT_BOX, ...away, visibility: "hidden" }}>
        {before}
        <Word>
          <span style={{ visibility: textOpacity > 0 ? "visible" : undefined, color: rgba(PAPER, textOpacity) }}>
            {words[i]}
          </span>
          <span style={{ position: "absolute", left: "50%", top: "52%", visibility: "visible", ...dot }} />
        </Word>
      </div>
    )
  }

  // The trail exists only once the word has begun to turn into light. The oldest layer comes first
  // and is painted lowest, and the light weakens backwards: a factor of 0.45 for k = 1, 0.15 for k
  // = 3.
  const trail = asText < 1 ? [3, 2, 1].map(k => layer(k, 0, 0.6 * (1 - asText) * (1 - k / 4))) : []
  return [...trail, layer(0, asText, t > 0 ? 1 - 0.8 * asText : 0)]
}
