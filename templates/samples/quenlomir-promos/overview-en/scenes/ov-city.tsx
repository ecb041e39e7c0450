// Chapters 2 to 5 of the overview film. Its words stand here at the top, its start (OverviewCity) at the very end.
import { clamp, ease, type SceneInput, seeded } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"
import { getRemotionEnvironment } from "remotion"
import * as THREE from "three"

/**
 * Draws chapters 2 to 5 of a film in which a computed city plays, is recoloured, gains a moon and
 * is exported. OverviewCity turns the frame number into a bar number b, and the chapter parameter
 * picks a component that maps b to a CityState and lays text over it. CityView paints that state
 * with three.js shaders, or in software where no graphics card is found, so the two painters must
 * be changed together. The building list, window tables, sketch buffers and the result of the card
 * test live at module level and are reused between frames.
 */
export const meta = {
  title: "Overview film: the night city, chapters 02 to 05",
  description:
    "One computed city plays live, is tweaked, is changed by an agent and is exported, on the music's clock.",
  aspects: ["landscape"],
  params: {
    chapter: "2 to 5: which chapter is drawn",
    startFrame: "The scene's first frame in the whole film",
    grid: "The music's beats, {beat0, beat} in seconds",
    sentence: {
      label: "The line",
      type: "text",
      default: "At night the city lights come alive, one by one",
      maxLength: 60,
      help: "Chapters 02 and 03",
    },
    prompt: {
      label: "What the agent is told",
      type: "text",
      default: "Raise the moon on the right and flash the windows on the beat",
      maxLength: 80,
      help: "Chapter 04",
    },
    file: { label: "Name of the file", type: "text", default: "night-city.mp4", maxLength: 24, help: "Chapter 05" },
    tagline: {
      label: "Closing line",
      type: "text",
      default: "Write it. Watch it, live.",
      maxLength: 32,
      help: "Chapter 05",
    },
  },
}

/**
 * The order is that of the columns in PALETTE_COLORS and of the star strengths in PALETTES, so a
 * new palette needs an entry in all three places at the same position.
 */
const PALETTE_NAMES = ["Night", "Paper", "Teal", "Rose"]
const TAG_SPACING = "0.02em"

/**
 * The accent texts are looked up inside their lines by indexOf, so sublineAccent and captionAccent
 * must stay exact substrings of subline and caption. If one no longer matches, the line is still
 * drawn, but without its coloured part.
 */
const LIVE_COPY = {
  headline: "This is no video file.",
  subline: "Each frame is drawn live on your computer.",
  sublineAccent: "drawn live",
  caption: "A sample plays live. No download, no render.",
  captionAccent: "plays live.",
  example: "Our example work: 26 seconds",
  exampleTitle: "Start with an idea",
  data: "Its data: storyboard, project and scene code",
  video: "The same film, exported as MP4",
  about: "about",
  footnote: "Bars are to scale. Sizes measured locally with gzip on 2026-12-26. The picture is drawn live by code.",
  lineLabel: "THE LINE YOU WROTE",
  keyPhrase: "It’s live",
  status: (frame: string) => `playing live · frame ${frame} · 30 fps`,
  sizes: { subline: 56, caption: 68, about: 52, footnote: 28, lineLabel: 28, sentence: 58 },
}

/**
 * The position in this list joins four things: the action's text, its start in ACTION_BARS, its
 * row on the screen and its entry in the values that ChapterTweak builds. Reorder them together.
 */
const ACTIONS = ["Swap the colours", "Voice on or off", "Change the pace", "Jump to any frame"]
const TWEAK_COPY = {
  colors: "Look",
  voice: "Voice",
  pace: "Pace",
  on: "On",
  off: "Off",
  frame: (frame: string) => `Frame ${frame}`,
  actionSize: 54,
}

/**
 * The three figures appear at the three bars listed in ChapterAgent, in this order. The third gets
 * a moving meter in place of its note, which is why its note can stay empty.
 */
const AGENT_COPY = {
  headline: "Your agent writes the frames.",
  working: "Rewriting the scene code…",
  done: "Updated. Click to watch.",
  playing: "Playing live",
  updated: "Updated",
  tools: "Claude Code, Codex and others connect over MCP, with 15 tools.",
  where:
    "Code and storyboards come from the agent you choose (a cloud model). Voice and rendering happen on your computer.",
  trademarks: "Claude Code and Codex are trademarks of their owners.\nSorvane is not affiliated with their makers.",
  figures: [
    { num: "Built-in", unit: "scene templates", note: "Open source: fork and edit them" },
    { num: "Curated", unit: "licensed samples", note: "Every licence verified" },
    { num: "9", unit: "music tracks", note: "" },
  ],
}
const AGENT_LAYOUT = {
  headlineTop: 146,
  headlineStep: 0.04,
  headlineSpacing: "-0.01em",
  terminalHeight: 596,
  figuresTop: 690,
  // Characters per bar. From 17 characters up the length cancels out, and the prompt takes about
  // 1.06 bars however long it is: 61 characters give 57.5 a bar. Shorter prompts are typed at 16 a
  // bar and finish sooner. Both ways the text is complete before the cursor goes at bar 36.2.
  typingRate: (length: number) => Math.max(16, length / 1.06),
}

// biome-ignore format: seven to a line
const TEMPLATE_NAMES = [
  "Big statement", "Three points", "Side by side", "Step by step", "Concept card", "Relation diagram", "Figure cards",
  "Story illustration", "Verse stage", "Formula board", "Lyrics and beat", "Growing sketch", "Pixel stage", "Ink mountains",
  "Kinetic type", "Trail of values", "Time scale", "Product reveal", "Sketched route", "Scales of a concept", "Morphing interface",
]

const TAKE_COPY = {
  button: "Export MP4",
  drawing: "Exporting (sped up)",
  headline: "Yours to take anywhere.",
  saved: "Picture, voice, captions and music in one file, made on your computer.",
  name: "Sorvane",
  taglineAccent: "live.",
}

// kit ../overview-kit/clock.tsx
const W = 1920
/**
 * The stage's size in pixels. Fixed coordinates throughout, such as the centre 960, are written
 * for 1920 by 1080, so changing W and H alone would not rescale the layout.
 */
const H = 1080

const INK = "#15241E"
const DEEP = "#08100D"
const PAPER = "#F2F3EF"
const LIME = "#C9F65A"
const MUTE = "#8FA39A"
const WARM = "#FFE9BF"

/** The brand mark's play key, on the mark's square of 100 units. */
const MARK_PLAY = { x: 64.5, cy: 73.5, h: 22.75 }
/**
 * Stroke width in the units of the mark. Key and Mark draw their triangles with a stroke of the
 * fill's colour and round joins, so a corner is rounded by half of this and the shape grows by the
 * same amount.
 */
const PLAY_ROUNDING = 2.73

/**
 * Starts fast and settles: 0 at 0, about 0.97 at 0.5. The first branch makes the end exactly 1,
 * where the formula alone would stop at 1 - 2 ** -10, about 0.999, and leave a trace of the old
 * state.
 */
const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))
const inCubic = (x: number) => clamp(x) ** 3
/**
 * Does not limit t. ChapterTake relies on that when it passes a negative `nearing` to pull the
 * camera back beyond its starting point.
 */
const lerp = (a: number, b: number, t: number) => a + (b - a) * t

/**
 * Slow at both ends and steepest in the middle. 0.25 gives 4 * 0.25 ** 3 = 0.0625, 0.75 gives
 * 0.9375, and the two halves meet at 0.5.
 */
function inOut(x: number): number {
  const t = clamp(x)
  return t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2
}

/**
 * Expects six hexadecimal digits, with or without the #. Two digits at a time become a channel, so
 * #15241E with alpha 0.5 gives rgba(21,36,30,0.5). A three-digit colour would yield NaN channels,
 * which CSS drops.
 */
function rgba(hex: string, alpha: number): string {
  const digits = hex.replace(/^#/, "")
  const [r, g, b] = [0, 2, 4].map(at => Number.parseInt(digits.slice(at, at + 2), 16))
  return `rgba(${r},${g},${b},${alpha})`
}

/**
 * Strength of the four beats of a bar. The index is the beat within the bar, so the list must keep
 * four entries to fit the % 4 in kick.
 */
const BEAT_WEIGHTS = [0.65, 0.8, 0.5, 1]

/** The drum: peaks on every beat, most on the fourth, and dies away at once. */
function kick(b: number, beatSec: number): number {
  // Four beats to a bar: b = 2.75 is beat 11, the fourth of its bar, with weight 1.
  const beat = Math.floor(4 * b)
  // The exponent is the seconds since the beat over 0.12, so at the default tempo about 3% is left
  // when the next beat comes. The double modulo keeps the index valid before the first beat: beat
  // -1 gives -1, then 3, then 3.
  return BEAT_WEIGHTS[((beat % 4) + 4) % 4] * Math.exp((-(4 * b - beat) * beatSec) / 0.12)
}

/** Where a scene's frame lies in the whole film. */
function filmClock({ frame, fps, params }: SceneInput) {
  // The parameters come from outside and may be missing, so each number below has its own
  // fallback. Timeline and ChapterTweak repeat the same first beat and bar length as plain
  // numbers.
  const grid = (params.grid ?? {}) as { beat0?: unknown; beat?: unknown }
  const beatSec = Number(grid.beat ?? 0.42858)
  const startFrame = Number(params.startFrame ?? 0)
  const gf = startFrame + frame
  // b counts bars from the first beat and is slightly negative before it. With the defaults at 30
  // fps, film frame 600 is second 20, and (20 - 0.4198) / 1.71432 gives bar 11.42, which lies in
  // chapter 2.
  return { startFrame, gf, beatSec, b: (gf / fps - Number(grid.beat0 ?? 0.4198)) / (4 * beatSec) }
}

/**
 * An empty text counts as missing too, so a cleared field shows the default line and not a gap in
 * the picture.
 */
const textOr = (value: unknown, fallback: string) => (typeof value === "string" && value ? value : fallback)

/**
 * Pixel size of the whole stage, unlike FILL further down, which follows the size of its parent
 * box.
 */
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

/** The same for a piece of a line, which comes from 0.3 of its size below. */
const raised = (q: number): CSSProperties => ({
  display: "inline-block",
  opacity: q,
  transform: `translateY(${0.3 * (1 - q)}em)`,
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
 * Shared by the opening card and the chapter tag: the left edge of the subtitle, the bar after the
 * card's start at which it rises, and the width of the dark halo behind the tag.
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
  // Counts through the map below in text order, and white space does not advance it. "Play live"
  // becomes Play with 0, a space with -1 and live with 1, which lets Rise delay words evenly
  // however they are spaced.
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

/**
 * Speckles the background with 260 faint dots. The draws start again from the same seed at each
 * render, so the grain stands still from frame to frame; a change in the order of the draws within
 * a circle moves the dots.
 */
function Grain({ seed, opacity = 0.05 }: { seed: string; opacity?: number }) {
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
  // Takes the accents from left to right: the rest of the list is searched for in the text behind
  // the first hit. They must therefore be listed in the order in which they occur.
  const [accent, ...others] = accents
  const at = accent ? text.indexOf(accent) : -1
  // Also the end of the recursion. When an accent is used up or not found, the remaining text
  // comes back plain, and accents listed after a missing one are not tried.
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
  return <polygon points={points} fill={color} stroke={color} strokeWidth={rounding} strokeLinejoin="round" />
}

/** The card with which chapter n opens, s bars after its start. */
function Slate({ n, s, font }: { n: number; s: number; font: string }) {
  // Runs from 0.04 to 0.38 bars after the start. It moves the edge up to which the number is
  // filled, and the bright line on that edge is removed shortly before the end, at 0.995.
  const sweep = outExpo((s - 0.04) / 0.34)
  const front = 150 + 520 * sweep
  const background = `${glow("55% 70% at 22% 52%", "#2A4A3E", 0.9, 70)}, ${INK}`
  // Both copies of the number, the outline and the filled one under the clip path, are spread from
  // this object, text included, so they cannot drift apart. The ids carry n because SVG ids count
  // for the whole page.
  const number = { x: 150, y: 640, fontSize: 400, fontWeight: 800, letterSpacing: -12, children: twoDigits(n) }
  const label = { fontSize: 26, fontWeight: 600, letterSpacing: "0.34em", color: MUTE, opacity: clamp(s / 0.1) }
  const subline = { fontSize: 44, fontWeight: 500, color: rgba(PAPER, 0.72) }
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

/**
 * Shows all five chapters, with the past ones full, the coming ones empty and the current one
 * filling up during the card. The width of 1604 leaves the same 158 pixels on the right as on the
 * left.
 */
function Rail({ n, s }: { n: number; s: number }) {
  return (
    <div style={{ ...place(158, 896), width: 1604, display: "flex", gap: 22, fontSize: 22 }}>
      {CHAPTERS.map((name, i) => {
        const isCurrent = i + 1 === n
        const isPast = i + 1 < n
        const color = isCurrent ? PAPER : rgba(PAPER, isPast ? 0.5 : 0.3)
        const accent = isCurrent ? LIME : color
        // For the current chapter an animated share, otherwise Number(false) or Number(true), so 0
        // or 1, which the bar's width multiplies by 100.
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

/**
 * The small marker that stays over a running chapter. The halo and the text shadow keep it
 * readable on the moving city, and `a` lets chapter 4 fade it out with the template wall.
 */
function Tag({ n, font, a = 1 }: { n: number; font: string; a?: number }) {
  const halo = `radial-gradient(closest-side, ${rgba(DEEP, 0.62)}, transparent)`
  const textShadow = `0 0 4px ${DEEP}, 0 0 10px ${DEEP}`
  // Three states by position: lime for the current chapter, a brighter grey for those done and a
  // dimmer one for those to come.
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

// kit ../overview-kit/city-model.tsx
type Vec3 = [number, number, number]

/**
 * Mixes component by component and, like lerp, goes beyond both ends when t leaves 0 to 1.
 */
const lerp3 = (a: Vec3, b: Vec3, t: number) => a.map((value, i) => lerp(value, b[i], t)) as Vec3

/** White for anything but six hexadecimal digits. */
function hexRGB(hex: string): Vec3 {
  // The match is undefined for a malformed text, and the fallback then gives [1, 1, 1]. #FFE9BF
  // gives 1, 0.914 and 0.749; these are screen values, not yet linear light.
  const digits = /^#?([0-9a-f]{6})$/i.exec(hex)?.[1] ?? "ffffff"
  return [0, 2, 4].map(at => Number.parseInt(digits.slice(at, at + 2), 16) / 255) as Vec3
}

// biome-ignore format: a table, with a column for each palette
const PALETTE_COLORS = {
  skyTop:     ["#040907", "#F2F3EF", "#0E1E22", "#1A0C12"],
  skyHor:     ["#26443A", "#DCE1D8", "#4A7472", "#6A3446"],
  wallTop:    ["#31533F", "#C9D0C6", "#33585A", "#4A2633"],
  wallBot:    ["#101D18", "#AEB8AE", "#142629", "#1C0E15"],
  roof:       ["#27412F", "#D9DED5", "#2A4A4C", "#3A1E29"],
  win:        ["#FFE9BF", "#26352F", "#FFE1A8", "#FFD7C8"],
  winAcc:     ["#C9F65A", "#15241E", "#C9F65A", "#FFB3C7"],
  winOff:     ["#1B2E27", "#B9C2B8", "#1F3A3D", "#2B1720"],
  edge:       ["#DDE6DC", "#15241E", "#E6F0EC", "#F4E3E8"],
  fog:        ["#1E3530", "#E4E8E0", "#2C4D4E", "#46222F"],
  ground:     ["#070F0C", "#D3D9CF", "#10211F", "#150A0F"],
  road:       ["#101D19", "#C2CABF", "#183031", "#22121A"],
  traffic:    ["#FFE2B0", "#15241E", "#FFD9A0", "#FFC8B8"],
  trafficAcc: ["#C9F65A", "#3D5248", "#C9F65A", "#FF8FB0"],
}

/**
 * The fields follow from the table's keys, so a new row in PALETTE_COLORS becomes a typed colour
 * of each palette without a change here.
 */
type Pal = Record<keyof typeof PALETTE_COLORS, string> & { name: string; stars: number }

/**
 * Turns the table on its side: the position in the list of star strengths is the column that is
 * read from each row. Paper gets 0 stars because its sky is light.
 */
const PALETTES = [1, 0, 0.5, 0.7].map((stars, column) => {
  const colors = Object.entries(PALETTE_COLORS).map(([field, row]) => [field, row[column]])
  return { ...Object.fromEntries(colors), name: PALETTE_NAMES[column], stars } as Pal
})
/**
 * Code compares palettes by identity, as in pal === PAPERP, to choose the moon's colour, the bloom
 * and the blend mode. Pass these objects on as they are; a copy with equal colours would be
 * treated like a dark palette.
 */
const [NIGHT, PAPERP, DUSK, ROSE] = PALETTES

const CELL = 12
const GN = 34
/**
 * Half the city's width, 204 units. The ground shader has 12, 17, 34 and 204 written out as
 * numbers, so CELL and GN cannot change without it.
 */
const EXT = (CELL * GN) / 2

/** `dist` is the plot's distance from the centre, 1 at the city's edge; `id` and `bias` decide its windows. */
type Bld = { x: number; z: number; w: number; d: number; h: number; id: number; dist: number; bias: number }

/**
 * Filled by the first call of layout and then shared by the shader geometry and the sketch. Treat
 * the list and its buildings as read-only, since both painters must see the same city.
 */
let buildings: Bld[] | undefined

/**
 * Walks the 34 by 34 plots column by column with a single stream of draws, so every building
 * depends on the draws of those before it. The cached list saves this work on later frames.
 */
function layout(): Bld[] {
  if (buildings) return buildings
  const r = seeded("quenlomir-night-city")
  buildings = []
  for (let ix = 0; ix < GN; ix++) {
    for (let iz = 0; iz < GN; iz++) buildings.push(...plot(ix, iz, r))
  }
  return buildings
}

/** Any other order of draws gives another city. */
function plot(ix: number, iz: number, r: () => number): Bld[] {
  // Five draws are taken before the plot can turn out empty, so the avenue's plots and the gaps
  // use up draws as well. Moving the early return above this line would change all the plots that
  // follow.
  const [roll, roll2, roll3, roll4, roll5] = [r(), r(), r(), r(), r()]
  const isAvenue = ix === 16 || ix === 17
  if (isAvenue || roll < 0.05) return []
  // The plot's middle: index 0 lies at -198, and 16 and 17 lie at -6 and 6, which makes the avenue
  // the strip from -12 to 12.
  const [cx, cz] = [ix, iz].map(index => (index + 0.5) * CELL - EXT)
  const dist = Math.hypot(cx, cz) / EXT
  // Makes the centre tall: 1 in the middle, about 0.04 at distance 1. The corner plots lie at
  // about 1.37, the largest distance that reveal, wave and solidR have to cover.
  const core = Math.exp(-3.2 * dist ** 2)
  const split = roll2 < 0.32 && dist > 0.25
  // Leaves 1.7 units on each side of a plot, the half width of a road in both painters. A larger
  // footprint would stand on the street.
  const foot = CELL - 3.4
  const w = split ? foot / 2 - 0.5 : foot - 2.2 * roll3
  // A split plot gives two slabs 3.8 wide, 2.25 to either side of the middle, with a gap of 0.7
  // between them; otherwise one building fills the footprint. Height, id and bias are drawn anew
  // for each slab.
  return (split ? [-1, 1] : [0]).map(side => {
    let h = 5 + 74 * core * (0.32 + 0.68 * roll5 ** 1.4) + 10 * r()
    // The second test draws only when the first holds, so the number of draws depends on the
    // distance. Swapping the two tests would shift the stream and give another city.
    if (dist < 0.55 && r() < 0.06) h *= 1.75
    const x = cx + side * (foot / 4 + 0.1)
    return { x, z: cz, w, d: foot - 2.2 * roll4, h: Math.max(4, h), id: r(), dist, bias: r() }
  })
}

/** The sides of a unit box without its floor, each counter-clockwise as seen from outside. */
// biome-ignore format: a table
const FACES: { normal: Vec3; corners: Vec3[] }[] = [
  { normal: [0, 1, 0],  corners: [[-0.5, 1, -0.5], [-0.5, 1, 0.5], [0.5, 1, 0.5], [0.5, 1, -0.5]] },
  { normal: [1, 0, 0],  corners: [[0.5, 0, 0.5], [0.5, 0, -0.5], [0.5, 1, -0.5], [0.5, 1, 0.5]] },
  { normal: [-1, 0, 0], corners: [[-0.5, 0, -0.5], [-0.5, 0, 0.5], [-0.5, 1, 0.5], [-0.5, 1, -0.5]] },
  { normal: [0, 0, 1],  corners: [[-0.5, 0, 0.5], [0.5, 0, 0.5], [0.5, 1, 0.5], [-0.5, 1, 0.5]] },
  { normal: [0, 0, -1], corners: [[0.5, 0, -0.5], [-0.5, 0, -0.5], [-0.5, 1, -0.5], [0.5, 1, -0.5]] },
]

/**
 * Places 900 points on a dome of radius 6000, between 0.04 and 1.34 radians above the horizon. The
 * radius has to stay below the camera's far plane of 9000.
 */
function starPlaces(): Vec3[] {
  const r = seeded("night-stars")
  return Array.from({ length: 900 }, () => {
    const azimuth = r() * 2 * Math.PI
    const elevation = 0.04 + 1.3 * r() ** 0.7
    const flat = 6000 * Math.cos(elevation)
    return [Math.cos(azimuth) * flat, 6000 * Math.sin(elevation), Math.sin(azimuth) * flat]
  })
}

/**
 * Read by the shaders as a uniform and by the sketch through its FOG table, so both painters fade
 * alike. At 323 units, which is 1 / 0.0031, about 63% of a surface is fog.
 */
const FOG_DENSITY = 0.0031
const MOON_SIZE = 520
/**
 * Rises from 120 units below the ground to 560 above it. The terminal in chapter 4 shows the
 * numbers -120 and 560 as code, so change them in both places.
 */
const moonPlace = (moon: number): Vec3 => [760, lerp(-120, 560, moon), -1500]
const moonColor = (pal: Pal) => (pal === PAPERP ? "#FFFFFF" : "#F4F1E4")

type Cam = { pos: Vec3; look: Vec3; fov: number }

/**
 * Places the camera on a circle about the vertical axis: theta 0 stands on the positive z side,
 * and a negative theta moves it towards negative x. The point looked at stays separate, so a move
 * can turn without aiming at the centre.
 */
function orbit(theta: number, R: number, y: number, look: Vec3 = [0, 12, 0], fov = 40): Cam {
  return { pos: [Math.sin(theta) * R, y, Math.cos(theta) * R], look, fov }
}

/**
 * Mixes the point looked at and not an angle. Both cameras may move while they are mixed, as
 * `high` and `low` do in liveCam.
 */
function mixCam(a: Cam, b: Cam, t: number): Cam {
  return { pos: lerp3(a.pos, b.pos, t), look: lerp3(a.look, b.look, t), fov: lerp(a.fov, b.fov, t) }
}

/**
 * The positions along the avenue keep x within the 24 units that are free of buildings; farther
 * out, at these low heights, the camera would run into walls.
 */
const AVENUE_END: Cam = { pos: [-2.5, 9, 250], look: [3, 17, 40], fov: 52 }
const AVENUE_MIDDLE: Cam = { pos: [-2.5, 15, 58], look: [3, 22, -140], fov: 46 }
const AVENUE_TOP: Cam = { pos: [3, 30, -40], look: [18, 28, -260], fov: 46 }
const AERIAL: Cam = { pos: [120, 330, 190], look: [0, 0, -30], fov: 42 }

/** Circles the wireframe, sinks, dives to the avenue, rushes up it and climbs over the whole city. */
function liveCam(bb: number): Cam {
  // Both orbits are computed for each bar and go on turning during the change from one to the
  // other. The branches below must stay in ascending order, because each relies on those above
  // having returned.
  const high = orbit(-0.95 + 0.07 * (bb - 11), 330 - 7 * (bb - 11), 175 - 6 * (bb - 11))
  const low = orbit(-0.55 + 0.06 * (bb - 14.7), 215, 62, [0, 36, -10], 44)
  if (bb < 14.7) return high
  if (bb < 18.75) return mixCam(high, low, inOut((bb - 14.7) / 2.2))
  // The dive is over at 19.65, within the black that begins at 19.5, so the cut to the avenue is
  // ready when the picture returns at bar 20.
  if (bb < 20) return mixCam(low, AVENUE_END, inCubic((bb - 18.75) / 0.9))
  if (bb < 22) {
    const k = outExpo((bb - 20) / 1.6)
    // Overrides the mixed position with a rush that goes on creeping forward by 6 units a bar. At
    // bar 22 it gives height 15 and z 70 - 12 = 58, exactly AVENUE_MIDDLE, so the next move starts
    // without a jump.
    const pos: Vec3 = [-2.5, lerp(9, 15, k), lerp(250, 70, k) - 6 * (bb - 20)]
    return { ...mixCam(AVENUE_END, AVENUE_MIDDLE, k), pos }
  }
  if (bb < 24) return mixCam(AVENUE_MIDDLE, AVENUE_TOP, inOut((bb - 22) / 2))
  return mixCam(AVENUE_TOP, AERIAL, inOut((bb - 24) / 2))
}

/** All that a frame of the city depends on. Radii count like a building's `dist`. */
type CityState = {
  cam: Cam
  /**
   * One of the PALETTES objects, compared by identity further down.
   */
  pal: Pal
  /** Buildings exist within this radius. */
  reveal: number
  /** The wireframe is drawn up to this height. */
  scan: number
  /** The city is solid within this radius, and wireframe outside it. */
  solidR: number
  /** The share of windows that are lit, within the radius `wave`. */
  lit: number
  /**
   * Windows come on out to this distance, with a soft edge of 0.2: at 0.2 inside the radius the
   * share is full.
   */
  wave: number
  /** How strongly some windows blink to the count `beat`. */
  flicker: number
  /**
   * Counted in beats, four to a bar. The blinking windows draw a new state twice in each of these.
   */
  beat: number
  /**
   * Multiplies the windows' light and not the walls'. Values above 1 are used for the burst at the
   * drop.
   */
  exposure: number
  /** The strength of the cars' lights, and how far they have driven. */
  traffic: number
  /**
   * Multiplied by a speed per kind of road in both painters. It must run on without jumps, or the
   * cars leap.
   */
  phase: number
  /** 0 is below the horizon, 1 high. */
  moon: number
  /**
   * The drum's share in a frame: it brightens lit windows by up to 60% and cars by up to 50% at 1.
   */
  pulse: number
  /** The opacity of a veil over everything. */
  dark: number
}

/** The traffic's place from the drop on. */
const trafficPhase = (bb: number) => 4.05 + 2.6 * (bb - 20)

/**
 * Maps a bar of chapter 2 to a whole city without memory of earlier frames, which is what lets
 * chapter 3 drag the bar backwards. The stages are wireframe to 14.7, solid with few lights to 20,
 * then the drop.
 */
function liveState(bb: number): CityState {
  // The finished city. 1.5 and 1.6 lie beyond the farthest building at about 1.37, and a scan
  // height of 999 lies above the tallest roof, so nothing is cut off.
  const built = { reveal: 1.5, scan: 999, solidR: 1.6, lit: 1, wave: 1.6, flicker: 0.5, exposure: 1, traffic: 1 }
  const state = { ...built, cam: liveCam(bb), pal: NIGHT, phase: 2.2 * bb, beat: 4 * bb, moon: 0, pulse: 0, dark: 0 }
  if (bb < 14.7) {
    // The wireframe spreads outwards for 1.6 bars while the scan climbs 34 units a bar from 11.15
    // on. Its height is held at 0 before that, and the sketch draws no walls while it is 0.
    const growing = { reveal: 1.48 * outExpo((bb - 11) / 1.6), scan: Math.max(0, 34 * (bb - 11.15)) }
    return { ...state, ...growing, solidR: 0, lit: 0, traffic: 0, flicker: 0 }
  }
  if (bb < 20) {
    // Drives both the solid walls and the wave of lights, so windows light up only where the
    // building is already solid.
    const solidR = 1.6 * outExpo((bb - 14.7) / 0.9)
    return {
      ...state,
      solidR,
      wave: solidR,
      lit: 0.42 * clamp((bb - 14.8) / 0.5),
      traffic: clamp(bb - 15.5),
      flicker: bb > 18.75 ? 0.4 + 0.6 * clamp((bb - 18.75) / 0.6) : 0.15,
      phase: 0.9 * (bb - 15.5),
      dark: bb >= 19.5 ? 1 : 0,
    }
  }
  // At the drop the lights start again from a small circle and reach the edge in 0.6 bars. The
  // traffic's place joins up: 0.9 * (20 - 15.5) = 4.05 is where trafficPhase begins, and from
  // there it runs at 2.6 a bar.
  const wave = 0.05 + 1.55 * outExpo((bb - 20) / 0.6)
  return { ...state, wave, exposure: 1 + 0.5 * Math.exp(-5 * (bb - 20)), phase: trafficPhase(bb) }
}
// end of kit

// kit ../overview-kit/city-shaders.tsx
// The city's shaders. Windows, wireframe and traffic follow from hashes and the state's numbers; there is no texture.
// They mix linear light. Written as it is, it would leave a night without forms, and fully converted a grey one.

/** How light becomes brightness on the screen. */
const TONE = 0.58

/**
 * Carries the corner within the unit box, and the building's size and draws, to the fragment
 * shader. Flat varyings keep id and normal exact over a wall; with interpolation, tiny differences
 * in id would change the hashes and scatter the windows.
 */
const BLD_VERT = `
attribute vec3 aLocal, aSize;
attribute vec4 aInfo;
varying vec3 vLocal;
flat varying vec3 vNormal, vSize;
flat varying vec4 vInfo;
varying float vDepth;
void main() {
  vLocal = aLocal; vNormal = normal; vSize = aSize; vInfo = aInfo;
  vec4 view = modelViewMatrix * vec4(position, 1.0);
  vDepth = -view.z;
  gl_Position = projectionMatrix * view;
}`

/**
 * Cuts a wall into window cells of 1.35 by 1.8 units and decides by hashes of cell, face and id
 * which are lit. A pane fills 0.22 to 0.78 of a cell across and 0.28 to 0.8 up. `solid` blends
 * from wireframe to wall, fog lies on top, and TONE comes last because the mixing is done in
 * linear light. facade, wallBrush and roofBrush rebuild this on the processor, so constants and
 * hash arguments must change there too.
 */
const BLD_FRAG = `
uniform float uBeat, uLit, uWave, uSolidR, uReveal, uScan, uFlicker, uPulse, uExposure, uFogD;
uniform vec3 uWallTop, uWallBot, uRoof, uWin, uWinAcc, uWinOff, uEdge, uFog, uScanC;
varying vec3 vLocal;
flat varying vec3 vNormal, vSize;
flat varying vec4 vInfo;
varying float vDepth;

float hash(float x, float y, float z) {
  vec3 p = fract(vec3(x, y, z) * vec3(0.1031, 0.1030, 0.0973));
  p += dot(p, p.yxz + 33.33);
  return fract((p.x + p.y) * p.z);
}

void main() {
  float id = vInfo.x, dist = vInfo.y, bias = vInfo.z, top = vSize.y;
  if (dist > uReveal) discard;

  // u runs across a wall and v up it, in world units.
  float roof = step(0.5, vNormal.y), wall = 1.0 - roof;
  bool facesX = abs(vNormal.x) > 0.5;
  float width = facesX ? vSize.z : vSize.x;
  float u = ((facesX ? vLocal.z : vLocal.x) + 0.5) * width;
  float v = vLocal.y * top;
  float toSide = min(u, width - u);

  float e = min(toSide, roof > 0.5 ? (0.5 - abs(vLocal.z)) * vSize.z : min(v, top - v));
  float edge = 1.0 - smoothstep(0.5, 1.7, e / max(fwidth(e), 1e-5));
  float toFloor = abs(fract(v / 4.0 + 0.5) - 0.5) * 4.0;
  float floorLine = wall * (1.0 - smoothstep(0.0, 1.3, toFloor / max(fwidth(v), 1e-5)));
  float wire = clamp(edge + 0.08 * floorLine, 0.0, 1.0) * 0.8 * step(v, uScan);
  float scanGlow = wall * exp(-1.4 * abs(v - uScan)) * step(uScan, top + 0.6);
  float solid = clamp((uSolidR - dist) * 7.0, 0.0, 1.0);

  float sun = max(0.0, dot(vNormal, normalize(vec3(0.62, 0.0, 0.78))));
  float shade = roof > 0.5 ? 1.08 : 0.72 + 0.34 * sun + 0.1 * step(0.5, -vNormal.x);
  vec3 surface = (roof > 0.5 ? uRoof : mix(uWallBot, uWallTop, pow(clamp(v / 64.0, 1e-5, 1.0), 0.8))) * shade;

  vec2 grid = vec2(u / 1.35, (v - 1.2) / 1.8), cell = floor(grid), inCell = grid - cell;
  float storeys = wall * step(1.2, v);
  float pane = step(0.22, inCell.x) * step(inCell.x, 0.78) * step(0.28, inCell.y) * step(inCell.y, 0.8);
  pane *= storeys * step(v, top - 1.0) * step(0.6, toSide);

  float face = 3.0 * vNormal.x + 7.0 * vNormal.z;
  float hA = hash(cell.x + 17.3 * face, cell.y, 911.0 * id);
  float hB = hash(1.7 * cell.y, cell.x + face, 331.0 * id + 5.0);
  float density = 0.26 + 0.5 * bias;
  float darkFloor = step(0.78, hash(cell.y, 53.0 * id, face));
  float on = clamp((uWave - dist) * 5.0, 0.0, 1.0);
  float share = density * (1.0 - 0.85 * darkFloor) * uLit * on;
  float lit = share > 0.0 ? step(hA, share) : 0.0;
  float blink = step(0.5, hash(97.0 * hB, floor(2.0 * uBeat + 4.0 * hB), 3.0));
  lit = mix(lit, blink * on, uFlicker * step(0.86, hB));
  vec3 light = hash(cell.x, 3.1 * cell.y + face, 77.0 * id) < 0.07 ? uWinAcc : uWin * (0.55 + 0.45 * hB);

  // Windows of a pixel or two would shimmer: they fade to their mean.
  float aa = clamp((fwidth(grid.x) + fwidth(grid.y) - 0.35) / 0.7, 0.0, 1.0);
  float litCover = mix(pane * lit, density * 0.58 * uLit * on * 0.3 * storeys, aa);
  float offCover = mix(pane * (1.0 - lit), 0.2 * wall, aa);
  light = mix(light, uWin * 0.8, aa);

  surface = mix(surface, uWinOff, 0.5 * offCover);
  surface = mix(surface, light * uExposure * (1.0 + 0.6 * uPulse), litCover);
  surface += uEdge * edge * (roof > 0.5 ? 0.16 : 0.1);

  vec3 color = mix(mix(uEdge, surface, solid), uScanC, scanGlow * 0.9 * (1.0 - solid));
  float alpha = mix(wire * (0.35 + 0.65 * exp(-0.0016 * vDepth)), 1.0, solid);
  alpha = max(alpha, scanGlow * 0.85 * (1.0 - solid));
  if (alpha < 0.01) discard;

  float fog = (1.0 - exp(-pow(vDepth * uFogD, 1.3))) * (1.0 - 0.6 * litCover);
  gl_FragColor = vec4(mix(color, uFog, fog * mix(0.3, 1.0, solid)), alpha);
  gl_FragColor.rgb = pow(gl_FragColor.rgb, vec3(${TONE}));
}`

/**
 * Hands on the world position, because the streets are computed from x and z and not from the
 * plane's own uv.
 */
const GND_VERT = `
varying vec2 vWorld;
varying float vDepth;
void main() {
  vec4 world = modelMatrix * vec4(position, 1.0), view = viewMatrix * world;
  vWorld = world.xz;
  vDepth = -view.z;
  gl_Position = projectionMatrix * view;
}`

/**
 * Draws streets from arithmetic: q counts streets from 0 to 34, whole numbers are the middle of a
 * road, and 16 to 18 is the avenue. A car is a short bright part of a period that moves with
 * uPhase, and the sign of the offset gives each side its own direction. groundBrush repeats the
 * roads, speeds and hash arguments, and both must stay equal for the traffic to match.
 */
const GND_FRAG = `
uniform float uPhase, uReveal, uSolidR, uTrafficOn, uPulse, uFogD;
uniform vec3 uGround, uRoad, uLine, uTraffic, uTrafficAcc, uFog, uScanC;
varying vec2 vWorld;
varying float vDepth;

float hash(float p) {
  p = fract(p * 0.1031);
  p *= p + 33.33;
  return fract(p * 2.0 * p);
}

float car(float s, float rise, float from, float to) {
  return smoothstep(0.0, rise, fract(s)) * (1.0 - smoothstep(from, to, fract(s)));
}

void main() {
  float x = vWorld.x, z = vWorld.y, r = length(vWorld) / 204.0;
  vec2 q = vWorld / 12.0 + 17.0;
  float inCity = step(r, 1.42) * step(0.0, min(q.x, q.y)) * step(max(q.x, q.y), 34.0);
  float avenue = step(16.0, q.x) * step(q.x, 18.0);
  // The nearest road on each axis, the way from its middle, and the direction in which that side drives.
  vec2 lane = floor(q + 0.5), off = (q - lane) * 12.0, way = sign(off);
  float road = max(avenue, step(min(abs(off.x), abs(off.y)), 1.7));
  float solid = clamp((uSolidR - r) * 7.0, 0.0, 1.0);

  vec2 lines = 1.0 - smoothstep(0.0, 1.6, abs(q - lane) / max(fwidth(q), 1e-5));
  vec3 color = mix(uGround, uRoad, road * solid * inCity);
  color = mix(color, uLine, 0.32 * max(lines.x, lines.y) * step(r, uReveal) * (1.0 - solid) * inCity);

  vec2 band = (1.0 - smoothstep(0.12, 0.32, abs(abs(off) - 0.8))) * (1.0 - avenue);
  float sZ = 0.045 * z + way.x * 1.3 * uPhase + 9.0 * hash(7.1 * lane.x + way.x);
  float sX = 0.045 * x + way.y * 1.1 * uPhase + 9.0 * hash(3.7 * lane.y + way.y);
  float avenueLane = sign(x) * (abs(x) < 6.0 ? 3.0 : 9.0);
  float sA = 0.035 * z + sign(x) * 1.6 * uPhase + 0.31 * avenueLane;
  float alongZ = band.x * car(sZ, 0.04, 0.07, 0.13);
  float alongX = band.y * car(sX, 0.04, 0.07, 0.13);
  float onAvenue = avenue * (1.0 - smoothstep(0.15, 0.4, abs(x - avenueLane))) * car(sA, 0.03, 0.1, 0.18);
  float accent = step(1e-4, alongZ) * step(0.82, hash(floor(sZ) + 13.0 * lane.x));
  accent += avenue * step(0.7, hash(floor(sA) + avenueLane));
  float cars = min(1.0, alongZ + alongX + onAvenue) * uTrafficOn * solid * inCity;
  color = mix(color, mix(uTraffic, uTrafficAcc, accent) * (1.0 + 0.5 * uPulse), cars);

  float dash = (1.0 - smoothstep(0.1, 0.25, abs(x))) * step(0.5, fract(0.05 * z));
  color = mix(color, uLine, 0.25 * dash * solid * inCity);
  color = mix(color, uScanC, 0.8 * exp(-60.0 * abs(r - uReveal)) * (1.0 - solid) * step(uReveal, 1.45));

  gl_FragColor = vec4(mix(color, uFog, 1.0 - exp(-pow(vDepth * uFogD, 1.3))), 1.0);
  gl_FragColor.rgb = pow(gl_FragColor.rgb, vec3(${TONE}));
}`

/**
 * Passes uv through so that MOON_FRAG can measure distance from the middle of its square.
 */
const GLOW_VERT = `
varying vec2 vUv;
void main() {
  vUv = uv;
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
}`

/**
 * r is 0 in the middle and 1 where the circle touches the square's sides. The disk ends at about
 * 0.16, and the halo is drawn down to 0 at 1, so the square's edge does not show.
 */
const MOON_FRAG = `
uniform vec3 uColor;
uniform float uAlpha;
varying vec2 vUv;
void main() {
  float r = 2.0 * length(vUv - 0.5);
  float disk = 1.0 - smoothstep(0.15, 0.162, r);
  float halo = (0.55 * exp(-4.0 * r) + 0.18 * exp(-1.6 * r)) * (1.0 - smoothstep(0.7, 1.0, r));
  float alpha = (disk + halo * (1.0 - disk)) * uAlpha;
  if (alpha < 0.003) discard;
  gl_FragColor = vec4(uColor, alpha);
}`
// end of kit

// kit ../overview-kit/city-stage.tsx
const setColor = (color: THREE.Color, hex: string) => color.setRGB(...hexRGB(hex), THREE.SRGBColorSpace)

/**
 * Packs the whole city into one mesh, so it takes one draw call. The four corners of a side are
 * not shared with its neighbours, since each side needs its own normal; a building has 20 vertices
 * and 30 indices.
 */
function cityGeometry(): THREE.BufferGeometry {
  const values: Record<string, number[]> = { position: [], normal: [], aLocal: [], aSize: [], aInfo: [] }
  const indices: number[] = []
  for (const { x, z, w, d, h, id, dist, bias } of layout()) {
    for (const { normal, corners } of FACES) {
      // The number of vertices so far, read before this side's four are added.
      const first = values.position.length / 3
      // Two triangles over the corners 0, 1, 2 and 0, 2, 3. They keep the counter-clockwise order
      // of FACES, without which the default culling would hide the outer side.
      indices.push(first, first + 1, first + 2, first, first + 2, first + 3)
      for (const corner of corners) {
        values.position.push(x + corner[0] * w, corner[1] * h, z + corner[2] * d)
        values.normal.push(...normal)
        values.aLocal.push(...corner)
        values.aSize.push(w, h, d)
        // The fourth number is filler for the vec4 attribute; it must match the item size of 4
        // below, or the draws would slip from one vertex to the next.
        values.aInfo.push(id, dist, bias, 0)
      }
    }
  }
  const geometry = new THREE.BufferGeometry().setIndex(indices)
  for (const [name, list] of Object.entries(values)) {
    geometry.setAttribute(name, new THREE.Float32BufferAttribute(list, name === "aInfo" ? 4 : 3))
  }
  return geometry
}

/** Every uniform of the three materials; a text is a colour. */
function uniformsOf(st: CityState) {
  const { pal } = st
  // Needed by the buildings and the ground alike, so that both show the same radius of the
  // wireframe and the same fog.
  const both = { uReveal: st.reveal, uSolidR: st.solidR, uPulse: st.pulse, uFogD: FOG_DENSITY, uFog: pal.fog }
  const windows = { uBeat: st.beat, uLit: st.lit, uWave: st.wave, uFlicker: st.flicker, uExposure: st.exposure }
  // The slice keeps the # and six digits, the form that hexRGB reads; eight digits would turn the
  // colour white.
  const panes = { uWin: pal.win, uWinAcc: pal.winAcc, uWinOff: pal.winOff.slice(0, 7) }
  const walls = { uWallTop: pal.wallTop, uWallBot: pal.wallBot, uRoof: pal.roof, uEdge: pal.edge }
  const cars = { uPhase: st.phase, uTrafficOn: st.traffic, uTraffic: pal.traffic, uTrafficAcc: pal.trafficAcc }
  return {
    bld: { ...both, ...windows, ...panes, ...walls, uScan: st.scan, uScanC: LIME },
    gnd: { ...both, ...cars, uGround: pal.ground, uRoad: pal.road, uLine: pal.edge, uScanC: LIME },
    moon: { uColor: moonColor(pal), uAlpha: clamp(3 * st.moon) },
  }
}

/**
 * Creates a uniform the first time its name appears and afterwards changes its value. A string
 * makes a THREE.Color that is reused, so a name must keep to text or number. drawCity calls this
 * before it renders, so the values exist when the shader is first used.
 */
function setUniforms({ uniforms }: THREE.ShaderMaterial, values: Record<string, number | string>) {
  for (const [name, value] of Object.entries(values)) {
    uniforms[name] ??= { value: typeof value === "string" ? new THREE.Color() : 0 }
    if (typeof value === "string") setColor(uniforms[name].value, value)
    else uniforms[name].value = value
  }
}

/**
 * Object.assign sets width and height on the element itself, and that clears a canvas; here it is
 * new and empty anyway.
 */
const canvasOf = (width: number, height: number) => Object.assign(document.createElement("canvas"), { width, height })

/**
 * Builds what stays the same between frames: renderer, meshes, materials and two small canvases
 * for the bloom. What changes from frame to frame is set in drawCity.
 */
function makeStage(canvas: HTMLCanvasElement) {
  const renderer = new THREE.WebGLRenderer({
    canvas,
    antialias: true,
    alpha: true,
    preserveDrawingBuffer: true,
    powerPreference: "high-performance",
  })
  // Clears to full transparency, because the sky is a CSS gradient behind the canvas and shows
  // where nothing is drawn.
  renderer.setClearColor(0x000000, 0)
  renderer.setPixelRatio(1)
  // The false leaves the canvas's CSS size alone, so FILL can shrink the picture to its box while
  // 1920 by 1080 pixels are drawn.
  renderer.setSize(W, H, false)

  // For the moon and the stars: they blend with what is behind and leave the depth buffer
  // untouched, so they cannot cut holes into things drawn later.
  const seeThrough = { transparent: true, depthWrite: false }
  const bld = new THREE.ShaderMaterial({ vertexShader: BLD_VERT, fragmentShader: BLD_FRAG, transparent: true })
  const gnd = new THREE.ShaderMaterial({ vertexShader: GND_VERT, fragmentShader: GND_FRAG })
  const moonMat = new THREE.ShaderMaterial({ vertexShader: GLOW_VERT, fragmentShader: MOON_FRAG, ...seeThrough })
  const starMat = new THREE.PointsMaterial({ color: PAPER, size: 2.2, sizeAttenuation: false, ...seeThrough })

  const sky = new THREE.BufferGeometry()
  sky.setAttribute("position", new THREE.Float32BufferAttribute(starPlaces().flat(), 3))
  const stars = new THREE.Points(sky, starMat)
  const moon = new THREE.Mesh(new THREE.PlaneGeometry(1, 1), moonMat)
  const ground = new THREE.Mesh(new THREE.PlaneGeometry(9000, 9000).rotateX(-Math.PI / 2), gnd)
  const city = new THREE.Mesh(cityGeometry(), bld)
  // Three.js draws the opaque ground first, then the transparent objects by this order: stars,
  // moon and, at the default 0, the city. The half-transparent wireframe must come last to blend
  // over the sky's lights.
  stars.renderOrder = -2
  moon.renderOrder = -1
  moon.scale.setScalar(MOON_SIZE)
  ground.frustumCulled = false
  city.frustumCulled = false

  const scene = new THREE.Scene().add(stars, moon, ground, city)
  // The 42 degrees are replaced for each frame. The near plane of 1 is also the depth at which the
  // sketch cuts its faces.
  const camera = new THREE.PerspectiveCamera(42, W / H, 1, 9000)
  // 480 by 270 and 192 by 108. A blur of a few pixels in these becomes wide when they are
  // enlarged, for a fraction of the work.
  const [small, tiny] = [4, 10].map(part => canvasOf(W / part, H / part))
  return { renderer, scene, camera, bld, gnd, moon, moonMat, stars, starMat, small, tiny }
}

type Stage = ReturnType<typeof makeStage>

/**
 * Keyed by the canvas, because a canvas has one WebGL context for life. The weak keys let a stage
 * go together with a canvas that the page has dropped.
 */
const stages = new WeakMap<HTMLCanvasElement, Stage>()

function stage(canvas: HTMLCanvasElement): Stage {
  if (!stages.has(canvas)) stages.set(canvas, makeStage(canvas))
  return stages.get(canvas)!
}

/**
 * Sets the state, renders, then builds the glow from the finished picture. Without a second canvas
 * the city is still drawn, just without bloom.
 */
function drawCity(canvas: HTMLCanvasElement | null, bloomCanvas: HTMLCanvasElement | null, st: CityState) {
  if (!canvas) return
  const { renderer, scene, camera, bld, gnd, moon, moonMat, starMat, small, tiny } = stage(canvas)
  const uniforms = uniformsOf(st)
  setUniforms(bld, uniforms.bld)
  setUniforms(gnd, uniforms.gnd)
  setUniforms(moonMat, uniforms.moon)
  camera.fov = st.cam.fov
  // Three.js does not notice a changed fov by itself; without this call the zoom would stay that
  // of an earlier frame.
  camera.updateProjectionMatrix()
  camera.position.set(...st.cam.pos)
  // Must follow the position, since the direction is worked out from where the camera stands.
  camera.lookAt(...st.cam.look)
  moon.position.set(...moonPlace(st.moon))
  // Turns the moon's square parallel to the picture plane, so the disk stays round. It copies the
  // camera's turn and thus has to come after lookAt.
  moon.quaternion.copy(camera.quaternion)
  starMat.opacity = 0.75 * st.pal.stars
  renderer.render(scene, camera)

  const bloom = bloomCanvas?.getContext("2d")
  if (!bloom) return
  // On the light palette the glow is multiplied onto the picture and not added, so a full one
  // would darken it widely.
  const strength = st.pal === PAPERP ? 0.15 : 1
  // The two copies are joined while they are small: enlarging is what takes the time.
  const joined = blurInto(small, canvas, 2, 0.75 * strength)
  // blurInto hands back the small canvas's context with blur and opacity already reset, so the
  // wider glow is added as it is. 3 pixels at a tenth of the size act like 30 on the stage,
  // against 8 for the narrow glow.
  joined.drawImage(blurInto(tiny, canvas, 3, 0.55 * strength).canvas, 0, 0, small.width, small.height)
  // The glow is partly transparent; without clearing, the last frame's would shine through.
  bloom.clearRect(0, 0, W, H)
  bloom.imageSmoothingQuality = "high"
  bloom.drawImage(small, 0, 0, W, H)
}

/**
 * Shrinks a frame into `copy`, blurred and weakened in one step. save and restore keep the filter
 * and the opacity from reaching the next drawing, which two callers do with the returned context
 * or its canvas.
 */
function blurInto(copy: HTMLCanvasElement, frame: HTMLCanvasElement, pixels: number, opacity: number) {
  const context = copy.getContext("2d")!
  context.clearRect(0, 0, copy.width, copy.height)
  context.save()
  context.filter = `blur(${pixels}px)`
  context.globalAlpha = opacity
  context.drawImage(frame, 0, 0, copy.width, copy.height)
  context.restore()
  return context
}
// end of kit

// kit ../overview-kit/sketch-lens.tsx
const SKETCH_W = 960
/**
 * Half the stage in each direction, so a quarter of the pixels to compute. wallBrush allows for
 * the doubled pixel size where it decides how far windows blur.
 */
const SKETCH_H = 540

/** The ray of pixel (x, y) is `corner + x * right + y * down`; its multiples are depths. */
type Lens = { pos: Vec3; ahead: Vec3; corner: Vec3; right: Vec3; down: Vec3; focal: number }

/**
 * Builds a camera without roll: `right` has no height, so a row of pixels meets a level plane at
 * one depth, which levelRow uses. The view must not be straight up or down, where `level` is 0 and
 * the divisions fail.
 */
function lensOf({ pos, look, fov }: Cam): Lens {
  const way = look.map((value, axis) => value - pos[axis])
  const ahead = way.map(value => value / Math.hypot(...way)) as Vec3
  const level = Math.hypot(ahead[0], ahead[2])
  // Pixels per unit at depth 1, from half the height and half the angle. A fov of 40 gives 270 /
  // tan 20°, about 742.
  const focal = SKETCH_H / 2 / Math.tan((fov * Math.PI) / 360)
  const right = [-ahead[2], 0, ahead[0]].map(value => value / level / focal) as Vec3
  const down = [ahead[0] * ahead[1], -level * level, ahead[2] * ahead[1]].map(value => value / level / focal) as Vec3
  // The ray through pixel (0, 0), set so that the sketch's middle, at 479.5 and 269.5, looks
  // straight ahead. Along `ahead` the ray measures exactly 1, which is why a multiple of it is a
  // depth.
  const corner = ahead.map((value, i) => value - (right[i] * (SKETCH_W - 1) + down[i] * (SKETCH_H - 1)) / 2) as Vec3
  return { pos, ahead, corner, right, down, focal }
}

type Seen = { x: number; y: number; depth: number }

/** A point of the world, measured from the camera; divided by its depth, it is pixels from the sketch's middle. */
function seen({ pos, ahead, right, down, focal }: Lens, x: number, y: number, z: number): Seen {
  // Undoes both scalings below at once: the first focal turns `right` and `down` back into unit
  // vectors, the second turns units into pixels. Not dividing by the depth yet keeps x and y
  // linear, as cutAtCamera needs.
  const dx = x - pos[0]
  const dy = y - pos[1]
  const dz = z - pos[2]
  return {
    x: (dx * right[0] + dz * right[2]) * focal * focal,
    y: (dx * down[0] + dy * down[1] + dz * down[2]) * focal * focal,
    depth: dx * ahead[0] + dy * ahead[1] + dz * ahead[2],
  }
}

/**
 * Valid only in front of the camera. Callers cut, skip or test points by depth first, since a
 * depth of 0 divides by zero and a negative one mirrors the point.
 */
const screenX = ({ x, depth }: Seen) => SKETCH_W / 2 + x / depth
const screenY = ({ y, depth }: Seen) => SKETCH_H / 2 + y / depth

/** A colour as the shaders get it, from 0 to 255. */
const linear = (hex: string) =>
  hexRGB(hex).map(value => 255 * (value < 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)) as Vec3

/** What the shaders make of a light from 0 to 255. */
const toned = (light: number) => 255 * (light / 255) ** TONE

/** The same in sixteenths of a step, because the dark ones lie far apart on the screen. */
const TONED = Uint8Array.from({ length: 16 * 255 + 1 }, (_, light) => Math.round(toned(light / 16)))
/**
 * Light beyond 255 takes the table's last entry. The sixteenths matter in the dark: light 1
 * already shows as about 10 of 255, while 1/16 shows as 2.
 */
const onScreen = (light: number) => TONED[light > 255 ? 16 * 255 : (16 * light) | 0]

/**
 * Packs the bytes in the order red, green, blue, alpha as a little-endian machine stores them,
 * with alpha full. The result is a signed number, which suits the Int32Array.
 */
const pixel = (r: number, g: number, b: number) => 0xff000000 | (onScreen(b) << 16) | (onScreen(g) << 8) | onScreen(r)

const unit = (value: number) => (value < 0 ? 0 : Math.min(value, 1))
/**
 * Counts up from the next lower whole number, as GLSL does: -0.25 gives 0.75. A remainder with %
 * would be negative and break the hashes and the cars left of the middle.
 */
const fract = (value: number) => value - Math.floor(value)

/**
 * Fog by whole units of depth, from the same formula as in the shaders, so no pixel row needs a
 * power and an exponential.
 */
const FOG = Float32Array.from({ length: 2048 }, (_, depth) => 1 - Math.exp(-((depth * FOG_DENSITY) ** 1.3)))
/**
 * Beyond 2047 units the fog is complete to the eye, and a negative depth lies above the horizon;
 * both count as full fog.
 */
const fogAt = (depth: number) => (depth >= 0 && depth < FOG.length ? FOG[depth | 0] : 1)

/** `painted` tells of each pixel how many can be skipped from there on; 0 is a pixel that is still open. */
type Sheet = { pixels: Int32Array; painted: Uint16Array }

/** Paints the pixels of row y from `from` up to `to`. `middle` is that of the whole face in this row. */
type Brush = (y: number, from: number, to: number, middle: number) => void

/** Hands the open stretches of a row to the brush, and closes them. */
function paintRow({ painted }: Sheet, y: number, from: number, to: number, brush: Brush) {
  // Callers pass from < to. The loop alternates between jumping over closed stretches and
  // collecting open ones, so the brush gets whole runs and not single pixels.
  const row = y * SKETCH_W
  let x = from
  while (x < to) {
    const start = x
    // The count may lead past `to`, because an earlier, wider face covered more of the row.
    if (painted[row + x]) {
      x += painted[row + x]
      continue
    }
    // Everything up to `to` will be closed when the call ends, so each pixel may already promise
    // the way to there. Painting 10 to 20 writes 10 at pixel 10 and 5 at pixel 15.
    for (; x < to && !painted[row + x]; x++) painted[row + x] = to - x
    brush(y, start, x, (from + to) / 2)
  }
  // Lengthens the jump at the start to where the loop really ended, so the next face beginning
  // here skips in one step. paintFace tests this same entry.
  painted[row + from] = x - from
}

/**
 * The left and right edge of the face in hand for each row. One pair serves all faces, which works
 * because paintFace fills the rows it reads and finishes one face before the next.
 */
const rowLeft = new Float32Array(SKETCH_H)
const rowRight = new Float32Array(SKETCH_H)

/** Paints what is still open of a face whose corners run counter-clockwise. */
function paintFace(sheet: Sheet, corners: Seen[], brush: Brush) {
  // Faces that reach behind depth 1 are cut first. If nothing is left, top stays 540 and bottom 0,
  // and no row is painted.
  const outline = corners.every(({ depth }) => depth >= 1) ? corners : cutAtCamera(corners)
  let top = SKETCH_H
  let bottom = 0
  for (let i = 0; i < outline.length; i++) {
    const a = outline[i]
    const b = outline[(i + 1) % outline.length]
    const ax = screenX(a)
    const ay = screenY(a)
    const by = screenY(b)
    // Infinite or NaN for a level edge, but such an edge has no rows between `first` and `end`, so
    // it is not used.
    const slope = (screenX(b) - ax) / (by - ay)
    // A row belongs to an edge when its middle, y + 0.5, lies between the ends: an edge from 10.4
    // starts with row 10, one from 10.6 with row 11. Neighbouring faces thus share no row and
    // leave none out.
    const first = Math.max(0, Math.round(Math.min(ay, by)))
    const end = Math.min(SKETCH_H, Math.round(Math.max(ay, by)))
    // With y pointing down, the edges of a counter-clockwise face run downwards on the left and
    // upwards on the right. Corners in the other order would swap the sides and nothing would be
    // painted.
    const side = by > ay ? rowLeft : rowRight
    for (let y = first; y < end; y++) side[y] = ax + (y + 0.5 - ay) * slope
    top = Math.min(top, first)
    bottom = Math.max(bottom, end)
  }
  for (let y = top; y < bottom; y++) {
    // Rounds to the pixel whose middle is inside and keeps the stretch within the sketch. An edge
    // far outside makes from >= to, and the row is skipped.
    const from = rowLeft[y] < 0 ? 0 : (rowLeft[y] + 0.5) | 0
    const to = rowRight[y] > SKETCH_W ? SKETCH_W : (rowRight[y] + 0.5) | 0
    // The second test drops rows that are closed over the face's whole width, which happens often
    // for buildings behind others.
    if (from < to && sheet.painted[y * SKETCH_W + from] < to - from) paintRow(sheet, y, from, to, brush)
  }
}

function cutAtCamera(corners: Seen[]): Seen[] {
  return corners.flatMap((a, i) => {
    const b = corners[(i + 1) % corners.length]
    // How far along the edge from a to b the depth is 1: from 3 to -1 it is (1 - 3) / (-1 - 3) =
    // 0.5. With equal depths the result is infinite or NaN, the comparison below fails, and no
    // corner is added.
    const t = (1 - a.depth) / (b.depth - a.depth)
    const crossing = t > 0 && t < 1 ? [{ x: a.x + (b.x - a.x) * t, y: a.y + (b.y - a.y) * t, depth: 1 }] : []
    // Keeps the corners in front and inserts the crossings in their order, so the cut face still
    // runs counter-clockwise. A face wholly behind gives an empty list.
    return a.depth >= 1 ? [a, ...crossing] : crossing
  })
}
// end of kit

// kit ../overview-kit/sketch-brushes.tsx
function inksOf({ pal }: CityState) {
  // The palette fields that the brushes use, turned into linear light once per frame. The brushes
  // mix in linear light like the shaders, and onScreen converts the result.
  const fields = ["wallTop", "wallBot", "roof", "win", "winAcc", "winOff", "edge", "fog"] as const
  const street = ["ground", "road", "traffic", "trafficAcc"] as const
  const inks = [...fields, ...street].map(field => [field, linear(pal[field])])
  return Object.fromEntries(inks) as Record<(typeof fields | typeof street)[number], Vec3>
}

/**
 * What the brushes of one frame have in common. The sheet is reused between frames; lens, state
 * and inks are new.
 */
type Easel = { sheet: Sheet; lens: Lens; st: CityState; inks: ReturnType<typeof inksOf> }

const single = Math.fround

/** The shaders' hashes, in their precision, so that the same windows are lit. */
function hash3(a: number, b: number, c: number): number {
  // Rounds the inputs, the constants and the steps to 32 bits as on the card. A hash magnifies
  // small differences, so one rounding fewer can light other windows than the shader does.
  const x = fract(single(single(a) * single(0.1031)))
  const y = fract(single(single(b) * single(0.103)))
  const z = fract(single(single(c) * single(0.0973)))
  const shift = single(33.33)
  // With the next line this is the shader's dot(p, p.yxz + 33.33), written out with its rounding.
  const pair = single(single(x * single(y + shift)) + single(y * single(x + shift)))
  const dot = single(pair + single(z * single(z + shift)))
  return fract(single(single(single(x + dot) + single(y + dot)) * single(z + dot)))
}

/**
 * The ground shader's hash in ordinary precision. It sets where the cars of a street start and
 * which have the accent colour.
 */
function hash1(value: number): number {
  const p = fract(value * 0.1031)
  return fract(2 * (p * (p + 33.33)) ** 2)
}

/**
 * The widest wall is 8.6 units, and 8.6 / 1.35 is 6.4, so seven columns hold the windows. A wider
 * footprint or a narrower cell needs more, or the columns would run into the next row.
 */
const WINDOW_COLUMNS = 7
/**
 * Kept for good, since a window's draws depend on neither time nor palette. A table is made when a
 * wall is first painted.
 */
const facades = new Map<number, Float32Array>()

/** Three numbers for each window of a wall: the share of lit windows at which it comes on, its hB, its accent. */
function facade({ id, bias, h }: Bld, face: number): Float32Array {
  // The face numbers are 3, -3, 7 and -7, so their shares of the key lie at least 80 apart. An id
  // from 0 to 1 therefore cannot reach the key of another face.
  const key = id + 20 * face
  const known = facades.get(key)
  if (known) return known
  const windows = new Float32Array(3 * WINDOW_COLUMNS * Math.ceil(h / 1.8))
  const seed = single(id)
  for (let i = 0; i < windows.length / 3; i++) {
    const column = i % WINDOW_COLUMNS
    const row = Math.floor(i / WINDOW_COLUMNS)
    // About a fifth of the floors draw 0.78 or more and keep 15% of their density, the shader's 1
    // - 0.85.
    const density = (0.26 + 0.5 * bias) * (hash3(row, 53 * seed, face) < 0.78 ? 1 : 0.15)
    // The shader asks whether hA is below density times the share. Dividing by the density here
    // leaves a threshold that holds for any share: hA 0.3 at density 0.51 gives 0.59, dark at a
    // share of 0.42 and lit at 1.
    windows[3 * i] = hash3(column + single(single(17.3) * face), row, 911 * seed) / density
    windows[3 * i + 1] = hash3(single(1.7) * row, column + face, single(331 * seed) + 5)
    windows[3 * i + 2] = hash3(column, single(single(3.1) * row) + face, 77 * seed) < 0.07 ? 1 : 0
  }
  facades.set(key, windows)
  return windows
}

/**
 * Prepares what is constant for one wall and returns the brush that paints its rows. Each pixel's
 * ray is cut with the wall's plane to find u across and v up, as the shader gets them from its
 * varyings.
 */
function wallBrush({ sheet: { pixels }, lens, st, inks }: Easel, bld: Bld, normal: Vec3): Brush {
  const { pos, corner, right, down } = lens
  const { wallTop, wallBot, win, winAcc, winOff, edge, fog } = inks
  // The axis that the wall faces, and the one that runs across it.
  const n = normal[0] ? 0 : 2
  // Swaps the two level axes: a wall facing x (0) runs along z (2), and the other way round.
  const a = 2 - n
  const width = n ? bld.w : bld.d
  // The signed way from the camera to the wall's plane along its normal's axis. Divided by the
  // ray's share on that axis it gives the depth, positive for a visible wall in front.
  const toPlane = (n ? bld.z + (normal[2] * bld.d) / 2 : bld.x + (normal[0] * bld.w) / 2) - pos[n]
  // The camera's own place in the wall's u, where 0 is the edge with the lower coordinate. Adding
  // depth times ray gives the u of a pixel.
  const camU = pos[a] - (n ? bld.x : bld.z) + width / 2
  const shade = 0.72 + 0.34 * Math.max(0, 0.62 * normal[0] + 0.78 * normal[2]) + (normal[0] < 0 ? 0.1 : 0)
  // The same soft edge as in the shader: 1 from 0.2 inside the wave, 0 outside it.
  const on = unit((st.wave - bld.dist) * 5)
  const share = st.lit * on
  const glow = st.exposure * (1 + 0.6 * st.pulse)
  const top = bld.h
  let windows: Float32Array | undefined

  return (y, from, to, middle) => {
    // Fetched at the first painted row, so a wall hidden behind others costs no hashes.
    windows ??= facade(bld, 3 * normal[0] + 7 * normal[2])
    const rayN = corner[n] + y * down[n]
    const rayA = corner[a] + y * down[a]
    const rayY = corner[1] + y * down[1]
    const stepN = right[n]
    const stepA = right[a]
    const camY = pos[1]
    const midN = rayN + middle * stepN
    // The multiple of the ray that reaches the wall is the depth. Fog and blur are taken once per
    // row at the middle of the whole face, so a wall looks the same when a nearer building hides
    // part of it.
    const depth = toPlane / midN
    const slantA = (rayA + middle * stepA) / midN
    const slantY = rayY / midN
    // The size of a pixel in wall units across, from the derivatives of u in x and y; it stands in
    // for the shader's fwidth. The next line does the same for the height.
    const pixelU = Math.abs(depth) * (Math.abs(stepA - slantA * stepN) + Math.abs(down[a] - slantA * down[n]))
    const pixelV = Math.abs(depth) * (Math.abs(slantY * stepN) + Math.abs(down[1] - slantY * down[n]))
    const sharpU = 1 / pixelU
    const sharpV = 1 / pixelV
    // 0 shows single windows, 1 their mean colour. The factor 0.5 makes up for sketch pixels being
    // twice as wide as the stage's, so windows melt at the same distance as in the shader.
    const aa = unit((0.5 * (pixelU / 1.35 + pixelV / 1.8) - 0.35) / 0.7)
    const haze = fogAt(depth)
    const height = unit((camY + depth * rayY) / 64)
    const rise = height * (1.26 - 0.26 * height)
    // Lit windows take only 40% of the fog, as in the shader, and so shine through the haze.
    const shine = glow * (1 - 0.4 * haze)
    // The average light of windows too small to draw. It is mixed into the wall's base colour and
    // grows with aa while the single panes fade.
    const mean = (0.26 + 0.5 * bld.bias) * 0.14 * share * aa
    const lineWeight = 0.1 * (1 - haze)
    // The wall's colour without panes or edges, in this order: height gradient, shade, fog, mean
    // window light. Computing it once per row leaves little to do per pixel.
    const r0 = lerp(lerp(lerp(wallBot[0], wallTop[0], rise) * shade, fog[0], haze), win[0] * shine, mean * (1 - haze))
    const g0 = lerp(lerp(lerp(wallBot[1], wallTop[1], rise) * shade, fog[1], haze), win[1] * shine, mean * (1 - haze))
    const b0 = lerp(lerp(lerp(wallBot[2], wallTop[2], rise) * shade, fog[2], haze), win[2] * shine, mean * (1 - haze))
    const plain = pixel(r0, g0, b0)

    for (let x = from, at = y * SKETCH_W + from; x < to; x++, at++) {
      // The depth anew for each pixel, because a wall seen at an angle recedes along the row.
      const t = toPlane / (rayN + x * stepN)
      const u = camU + t * (rayA + x * stepA)
      const v = camY + t * rayY
      const toSide = Math.min(u, width - u)
      const sideLine = 1 - toSide * sharpU
      const topLine = 1 - (top - v) * sharpV
      // Positive within about a pixel of the nearer side or the top. The edge is lighter and added
      // on top, and no window is looked up there.
      const line = Math.max(sideLine, topLine)
      if (line > 0) {
        const k = unit(line) * lineWeight
        pixels[at] = pixel(r0 + edge[0] * k, g0 + edge[1] * k, b0 + edge[2] * k)
        continue
      }
      const column = (u / 1.35) | 0
      const row = ((v - 1.2) / 1.8) | 0
      // How much of the pixel the pane covers across. 0.378 is half of 0.56 * 1.35 and 0.675 the
      // cell's middle; the next line uses half of 0.52 * 1.8 around 0.972. Scaling by sharpness
      // gives soft rims one pixel wide.
      const across = (0.378 - Math.abs(u - column * 1.35 - 0.675)) * sharpU + 0.5
      const up = (0.468 - Math.abs(v - 1.2 - row * 1.8 - 0.972)) * sharpV + 0.5
      // Plain wall: between panes, in the lowest 1.2 units, in the top unit and beside the
      // corners. Leaving here also keeps the lookup below within the table.
      if (across <= 0 || up <= 0 || v < 1.2 || v > top - 1 || toSide < 0.6) {
        pixels[at] = plain
        continue
      }
      const pane = Math.min(across, 1) * Math.min(up, 1) * (1 - aa)
      const index = 3 * (row * WINDOW_COLUMNS + column)
      const hB = windows[index + 1]
      // The stored threshold against the share for this frame, so lights come on one by one as the
      // share grows.
      let lit = windows[index] < share ? 1 : 0
      // The 14% of windows with a high draw also follow the beat; flicker sets how far the
      // blinking replaces their steady state.
      if (hB >= 0.86) lit = lerp(lit, blinks(hB, st.beat) ? on : 0, st.flicker)
      const light = windows[index + 2] ? winAcc : win
      const power = shine * (windows[index + 2] ? 1 : 0.55 + 0.45 * hB)
      const bright = pane * lit
      const dull = pane * (1 - lit) * 0.5 * (1 - haze)
      // Starts from the wall's colour and moves towards light or towards the dark pane, in
      // proportion to the covered part.
      pixels[at] = pixel(
        r0 + (light[0] * power + fog[0] * 0.4 * haze - r0) * bright + (winOff[0] - r0) * dull,
        g0 + (light[1] * power + fog[1] * 0.4 * haze - g0) * bright + (winOff[1] - g0) * dull,
        b0 + (light[2] * power + fog[2] * 0.4 * haze - b0) * bright + (winOff[2] - b0) * dull,
      )
    }
  }
}

/**
 * A new draw whenever 2 * beat + 4 * hB passes a whole number, so twice a beat. The offset by hB
 * keeps the windows from switching at the same moment.
 */
const blinks = (hB: number, beat: number) => hash3(97 * hB, Math.floor(2 * beat + 4 * hB), 3) >= 0.5

/** The depth of a level plane in a row, and where on the plane that row begins and how it goes on. */
function levelRow({ pos, corner, right, down }: Lens, height: number, y: number) {
  const rayY = corner[1] + y * down[1]
  // One depth for the row, since the camera does not roll. It is negative where the row looks away
  // from the plane, such as above the horizon for the ground.
  const depth = (height - pos[1]) / rayY
  const rayX = corner[0] + y * down[0]
  const rayZ = corner[2] + y * down[2]
  const stepX = depth * right[0]
  const stepZ = depth * right[2]
  // The width of a pixel on the plane: the step to the next column plus that to the next row. Near
  // the horizon it grows large, and thin stripes then fade in place of flickering.
  const pixelX = Math.abs(stepX) + Math.abs(depth * (down[0] - (rayX * down[1]) / rayY))
  const pixelZ = Math.abs(stepZ) + Math.abs(depth * (down[2] - (rayZ * down[1]) / rayY))
  return { depth, x0: pos[0] + depth * rayX, z0: pos[2] + depth * rayZ, stepX, stepZ, pixelX, pixelZ }
}

/**
 * Paints a roof as a level plane at the building's height. 1.08 and 0.16 are the shader's
 * brightness and edge strength for roofs, so keep them equal.
 */
function roofBrush({ sheet: { pixels }, lens, inks: { roof, edge, fog } }: Easel, bld: Bld): Brush {
  return (y, from, to) => {
    const { depth, x0, z0, stepX, stepZ, pixelX, pixelZ } = levelRow(lens, bld.h, y)
    const haze = fogAt(depth)
    const r = lerp(roof[0] * 1.08, fog[0], haze)
    const g = lerp(roof[1] * 1.08, fog[1], haze)
    const b = lerp(roof[2] * 1.08, fog[2], haze)
    for (let x = from; x < to; x++) {
      // The way to the nearest edge counted in pixels, so the rim keeps about one pixel of width
      // at any distance.
      const toX = (bld.w / 2 - Math.abs(x0 + x * stepX - bld.x)) / pixelX
      const toZ = (bld.d / 2 - Math.abs(z0 + x * stepZ - bld.z)) / pixelZ
      const line = unit(1.05 - Math.min(toX, toZ)) * 0.16 * (1 - haze)
      pixels[y * SKETCH_W + x] = pixel(r + edge[0] * line, g + edge[1] * line, b + edge[2] * line)
    }
  }
}

/**
 * The light of a car along its period: up over `rise`, full until `from`, gone at `to`. With 0.04,
 * 0.07 and 0.13, a place of 0.02 gives 0.5, 0.05 gives 1 and 0.1 gives 0.5.
 */
const carAt = (s: number, rise: number, from: number, to: number) =>
  unit(fract(s) / rise) * unit((to - fract(s)) / (to - from))

/** How much of a pixel a stripe covers, `away` from its middle. */
const stripe = (away: number, half: number, size: number) =>
  unit((half - Math.abs(away)) / size + 0.5) * unit((2 * half) / size)

function groundBrush({ sheet: { pixels }, lens, st, inks }: Easel): Brush {
  return (y, from, to) => {
    const { depth, x0, z0, stepX, stepZ, pixelX, pixelZ } = levelRow(lens, 0, y)
    // Above the horizon, or beyond the half width of the shader's ground plane. The pixels stay
    // transparent, and drawSky later fills in behind them.
    if (depth < 0 || depth > 4500) return
    const haze = fogAt(depth)
    const { ground, road, edge, traffic, trafficAcc, fog } = inks
    const onRoad = (light: Vec3, amount: number, power: number) =>
      pixel(
        lerp(lerp(road[0], light[0] * power, amount), fog[0], haze),
        lerp(lerp(road[1], light[1] * power, amount), fog[1], haze),
        lerp(lerp(road[2], light[2] * power, amount), fog[2], haze),
      )
    // Covers the whole stretch with ground first, so the loop below touches street pixels only.
    pixels.fill(onRoad(ground, 1, 1), y * SKETCH_W + from, y * SKETCH_W + to)
    if (st.solidR <= 0) return

    const empty = onRoad(road, 0, 1)
    for (let column = from; column < to; column++) {
      const x = x0 + column * stepX
      const z = z0 + column * stepZ
      // Outside the grid there are no streets. Inside it x + EXT is not negative, so | 0 rounds
      // down as intended.
      if (Math.abs(x) > EXT || Math.abs(z) > EXT) continue
      // The nearest street's index, 0 to 34. For x = 14 it is (218 / 12 + 0.5) | 0 = 18, and offX
      // is 218 - 216 = 2, just beside the road.
      const laneX = ((x + EXT) / CELL + 0.5) | 0
      const laneZ = ((z + EXT) / CELL + 0.5) | 0
      const offX = x + EXT - laneX * CELL
      const offZ = z + EXT - laneZ * CELL
      let car = 0
      let isAccent = false
      let dash = 0
      // The avenue comes first because the street line at x = 0 lies in its middle and would
      // otherwise be drawn as an ordinary road.
      if (Math.abs(x) < CELL) {
        // Two lanes on each side, 3 and 9 units from the middle. The sign also turns the phase
        // around below, so the sides drive in opposite directions.
        const lane = Math.sign(x) * (Math.abs(x) < 6 ? 3 : 9)
        const s = 0.035 * z + Math.sign(x) * 1.6 * st.phase + 0.31 * lane
        car = stripe(x - lane, 0.275, pixelX) * carAt(s, 0.03, 0.1, 0.18)
        isAccent = car > 0 && hash1(Math.floor(s) + lane) >= 0.7
        // Dashes of 10 units with gaps of 10 along the avenue's middle.
        dash = fract(0.05 * z) < 0.5 ? 0 : 0.25 * stripe(x, 0.175, pixelX)
      } else if (Math.abs(offX) < 1.7) {
        const s = 0.045 * z + Math.sign(offX) * 1.3 * st.phase + 9 * hash1(7.1 * laneX + Math.sign(offX))
        car = stripe(Math.abs(offX) - 0.8, 0.22, pixelX) * carAt(s, 0.04, 0.07, 0.13)
        // 13 * laneX keeps equal car numbers in different streets from sharing a colour. As s
        // moves with the phase, the whole part belongs to the car and not to the place.
        isAccent = car > 0 && hash1(Math.floor(s) + 13 * laneX) >= 0.82
      } else if (Math.abs(offZ) < 1.7) {
        const s = 0.045 * x + Math.sign(offZ) * 1.1 * st.phase + 9 * hash1(3.7 * laneZ + Math.sign(offZ))
        car = stripe(Math.abs(offZ) - 0.8, 0.22, pixelZ) * carAt(s, 0.04, 0.07, 0.13)
      } else continue

      const at = y * SKETCH_W + column
      if (car > 0) pixels[at] = onRoad(isAccent ? trafficAcc : traffic, car * st.traffic, 1 + 0.5 * st.pulse)
      else pixels[at] = dash > 0 ? onRoad(edge, dash, 1) : empty
    }
  }
}
// end of kit

// kit ../overview-kit/sketch.tsx
function makePad() {
  const image = new ImageData(SKETCH_W, SKETCH_H)
  // Both arrays describe the same pixels. `pixels` looks directly into the image's bytes, so
  // painting it is enough for putImageData to show the result.
  const sheet = { pixels: new Int32Array(image.data.buffer), painted: new Uint16Array(SKETCH_W * SKETCH_H) }
  return { image, sheet, glow: canvasOf(SKETCH_W / 4, SKETCH_H / 4), stars: starPlaces() }
}

/**
 * One set of buffers for all sketches, made at the first one. They are cleared at the start of a
 * sketch and copied out before it ends.
 */
let pad: ReturnType<typeof makePad> | undefined

/**
 * The drawing order carries the picture: solid faces and ground, wireframe on top, sky behind,
 * glow over everything, corners last. It does all its work in one call and leaves nothing for the
 * next frame.
 */
function sketchCity(canvas: HTMLCanvasElement | null, st: CityState, corner: number) {
  const context = canvas?.getContext("2d")
  if (!canvas || !context) return
  pad ??= makePad()
  const { image, sheet, glow, stars } = pad
  const lens = lensOf(st.cam)
  const easel = { sheet, lens, st, inks: inksOf(st) }
  const standing = layout().filter(bld => bld.dist <= st.reveal && isInView(lens, bld))
  // The middle of the shader's soft change. The sketch cannot draw a half-solid building, so it
  // switches from wire to wall here.
  const isSolid = (bld: Bld) => (st.solidR - bld.dist) * 7 > 0.5

  sheet.pixels.fill(0)
  sheet.painted.fill(0)
  paintSolids(easel, standing.filter(isSolid))
  // Overwrites the whole canvas, transparent pixels included, so the previous frame needs no
  // clearing.
  context.putImageData(image, 0, 0)
  context.save()
  // The farthest building, at about 1.37, turns solid when the radius passes 1.45, so no wireframe
  // is left from here on.
  if (st.solidR < 1.45) {
    const wired = standing.filter(bld => !isSolid(bld))
    drawWireframe(context, easel, wired)
  }
  // Draws behind what is there, which lets the moon and stars appear only in the pixels left
  // transparent.
  context.globalCompositeOperation = "destination-over"
  drawSky(context, easel, stars)
  if (st.pal !== PAPERP) {
    context.globalCompositeOperation = "screen"
    context.drawImage(blurInto(glow, canvas, 1.6, 0.89).canvas, 0, 0, SKETCH_W, SKETCH_H)
  }
  if (corner > 0) cutCorners(context, corner)
  context.restore()
}

/**
 * The even-odd rule fills what lies between the rectangle and the round one, that is the four
 * corners, and destination-out erases it. The caller's restore takes back the changed mode and
 * colour.
 */
function cutCorners(context: CanvasRenderingContext2D, radius: number) {
  context.globalCompositeOperation = "destination-out"
  context.fillStyle = "black"
  context.beginPath()
  context.rect(0, 0, SKETCH_W, SKETCH_H)
  context.roundRect(0, 0, SKETCH_W, SKETCH_H, radius)
  context.fill("evenodd")
}

function isInView(lens: Lens, { x, z, h }: Bld): boolean {
  // A margin of one block, larger than any footprint, because only the middle axis of a building
  // is tested.
  const reach = CELL * lens.focal
  const foot = seen(lens, x, 0, z)
  const top = seen(lens, x, h, z)
  const isBeside = (point: Seen, side: number) => side * point.x > (point.depth * SKETCH_W) / 2 + reach
  // Left out only if foot and top are both beyond the same side. A tower whose foot is to the left
  // and whose top is to the right may still cross the picture.
  return !(isBeside(foot, 1) && isBeside(top, 1)) && !(isBeside(foot, -1) && isBeside(top, -1))
}

/** The faces that are turned to the camera. */
function facesOf({ pos }: Lens, { x, z, w, d, h }: Bld) {
  // The roof shows from above its height, a wall from beyond its plane. The sides left out are
  // turned away, and the counter-clockwise rule of paintFace would not paint them anyway.
  return FACES.filter(({ normal }) =>
    normal[1] ? pos[1] > h : normal[0] ? normal[0] * (pos[0] - x) > w / 2 : normal[2] * (pos[2] - z) > d / 2,
  )
}

/**
 * The height is separate from the building so that the wireframe can ask for walls that reach only
 * as far as the scan.
 */
const cornersOf = (lens: Lens, { x, z, w, d }: Bld, height: number, corners: Vec3[]) =>
  corners.map(corner => seen(lens, x + corner[0] * w, corner[1] * height, z + corner[2] * d))

function paintSolids(easel: Easel, solids: Bld[]) {
  const { sheet, lens } = easel
  // On a grid, nothing can hide a building that is fewer blocks away.
  const blocksTo = ({ x, z }: Bld) => Math.abs(x - lens.pos[0]) + Math.abs(z - lens.pos[2])
  // Nearest first, since paintRow keeps what is already painted; farther buildings fill the gaps.
  // The sort changes the array it gets, which is a filtered copy and not the shared layout.
  for (const bld of solids.sort((a, b) => blocksTo(a) - blocksTo(b))) {
    for (const { normal, corners } of facesOf(lens, bld)) {
      const brush = normal[1] ? roofBrush(easel, bld) : wallBrush(easel, bld, normal)
      paintFace(sheet, cornersOf(lens, bld, bld.h, corners), brush)
    }
  }
  // Last, because the ground lies behind all buildings. It closes the remaining pixels of each
  // row.
  const ground = groundBrush(easel)
  for (let y = 0; y < SKETCH_H; y++) paintRow(sheet, y, 0, SKETCH_W, ground)
}

/**
 * One path and one stroke for the whole list, so lines that cross do not add up their opacity, and
 * the canvas has less to do.
 */
function strokeLines(context: CanvasRenderingContext2D, lines: Seen[][], light: Vec3, alpha: number) {
  context.beginPath()
  for (const line of lines) {
    // A line that reaches behind the camera is left out whole and not cut as faces are.
    if (line.some(({ depth }) => depth < 1)) continue
    context.moveTo(screenX(line[0]), screenY(line[0]))
    for (let i = 1; i < line.length; i++) context.lineTo(screenX(line[i]), screenY(line[i]))
  }
  context.strokeStyle = `rgba(${light.map(toned)},${alpha})`
  context.stroke()
}

function drawWireframe(context: CanvasRenderingContext2D, { lens, st, inks }: Easel, wired: Bld[]) {
  const radius = st.reveal * EXT
  const streets: Seen[][] = []
  for (let at = -EXT; at <= EXT; at += CELL) {
    if (Math.abs(at) >= radius) continue
    // Half the chord of the revealed circle at this street: with radius 100, a street at 60
    // reaches 80 to either side. The skip above keeps the root's argument positive.
    const half = Math.min(EXT, Math.sqrt(radius ** 2 - at ** 2))
    streets.push([seen(lens, at, 0, -half), seen(lens, at, 0, half)])
    streets.push([seen(lens, -half, 0, at), seen(lens, half, 0, at)])
  }
  // The street grid fades as the solid city spreads and is gone at a solid radius of 0.25.
  strokeLines(context, streets, inks.edge, 0.1 * unit(1 - 4 * st.solidR))

  const walls: Seen[][] = []
  const roofs: Seen[][] = []
  const scanned: Seen[][] = []
  for (const bld of st.scan > 0 ? wired : []) {
    const isWhole = st.scan >= bld.h
    for (const { normal, corners } of facesOf(lens, bld)) {
      // The corners run bottom, bottom, top, top on a wall, so [d, a, b] is one upright and the
      // foot, and [c, d] the upper edge. That edge glows while the scan is still below the roof.
      const [a, b, c, d] = cornersOf(lens, bld, Math.min(bld.h, st.scan), corners)
      if (!normal[1]) walls.push([d, a, b])
      if (!normal[1] && !isWhole) scanned.push([c, d])
      if (normal[1] && isWhole) roofs.push([a, b, c, d, a])
    }
  }
  strokeLines(context, walls, inks.edge, 0.19)
  strokeLines(context, roofs, inks.edge, 0.45)

  // 97 points, with the last one on the first, so the circle closes without an extra line.
  const ring = Array.from({ length: 97 }, (_, k) => (k / 48) * Math.PI)
  const rim = ring.map(angle => seen(lens, radius * Math.cos(angle), 0, radius * Math.sin(angle)))
  context.lineWidth = 2
  strokeLines(context, scanned, linear(LIME), 0.6)
  context.lineWidth = 5
  // The circle marks the front of the reveal and goes once that has passed the city, as in the
  // ground shader.
  if (st.reveal <= 1.45) strokeLines(context, [rim], linear(LIME), 0.3)
}

function drawSky(context: CanvasRenderingContext2D, { lens, st }: Easel, stars: Vec3[]) {
  // Measured like any point of the world, so its place follows the camera, but it is then painted
  // flat as a circle.
  const moon = seen(lens, ...moonPlace(st.moon))
  if (st.moon > 0 && moon.depth > 1) {
    const [x, y, radius] = [screenX(moon), screenY(moon), ((MOON_SIZE / 2) * lens.focal) / moon.depth]
    const light = context.createRadialGradient(x, y, 0, x, y, radius)
    // The halo of MOON_FRAG, with a straight fade in place of its smoothstep over the last 0.3.
    const halo = (r: number) => (0.55 * Math.exp(-4 * r) + 0.18 * Math.exp(-1.6 * r)) * unit((1 - r) / 0.3)
    // The gradient samples that curve at a few radii. The close pair 0.15 and 0.162 is the disk's
    // rim; the first stop also holds inwards to the middle.
    for (const r of [0.15, 0.162, 0.25, 0.35, 0.5, 0.7, 0.85, 1]) {
      light.addColorStop(r, `rgba(${linear(moonColor(st.pal))},${(r > 0.15 ? halo(r) : 1) * unit(3 * st.moon)})`)
    }
    context.fillStyle = light
    context.fillRect(x - radius, y - radius, 2 * radius, 2 * radius)
  }
  context.fillStyle = rgba(PAPER, 0.75 * st.pal.stars)
  for (const star of stars.map(place => seen(lens, ...place))) {
    // Half the stars' distance: it keeps those within 60 degrees of the view and drops the ones
    // beside and behind the camera, which would be mirrored into the picture.
    if (star.depth > 3000) context.fillRect(screenX(star), screenY(star), 1.1, 1.1)
  }
}
// end of kit

// kit ../overview-kit/city-view.tsx
function hasGraphicsCard(): boolean {
  // The browser returns null here when WebGL 2 would be missing or very slow, and the sketch is
  // used.
  const gl = document.createElement("canvas").getContext("webgl2", { failIfMajorPerformanceCaveat: true })
  if (!gl) return false
  const name = gl.getParameter(gl.getExtension("WEBGL_debug_renderer_info")?.UNMASKED_RENDERER_WEBGL ?? gl.RENDERER)
  // Browsers allow few live WebGL contexts at a time, so the one made for this test is given up at
  // once.
  gl.getExtension("WEBGL_lose_context")?.loseContext()
  // Some browsers offer a software renderer without complaint; its name gives it away.
  return !/swiftshader|llvmpipe|software|basic render/i.test(name)
}

/**
 * Undefined until the first question, then kept for the page's life, so the two painters do not
 * alternate within a film.
 */
let lacksCard: boolean | undefined

/** An export has time, and always takes the shaders. */
const isSketched = () => (lacksCard ??= !getRemotionEnvironment().isRendering && !hasGraphicsCard())

/** How light is laid over the city. The processor needs three frames' time to blend two layers, or to round one. */
const lightBlend = () => (isSketched() ? "normal" : "screen")

const FILL = { position: "absolute", left: 0, top: 0, width: "100%", height: "100%" } as const

type CityViewProps = { st: CityState; flash?: number; width?: number; corner?: number }

/** Fills a box that is `width` wide and rounded by `corner`. */
function CityView({ st, flash = 0, width = W, corner = 0 }: CityViewProps) {
  const { skyTop, skyHor, fog } = st.pal
  // The sky is CSS and lies behind the canvases, which are transparent where the city leaves it
  // free.
  const sky = `linear-gradient(${skyTop} 0%, ${skyTop} 18%, ${skyHor} 58%, ${fog} 100%)`
  // The flash is a warm core with a lime ring at 60%. The layer is left out below 0.002, so a
  // faded flash costs no blending.
  const light = `${rgba("#FFF8E6", flash)}, ${rgba(LIME, 0.35 * flash)} 60%, transparent`
  return (
    <div style={{ ...FILL, overflow: isSketched() ? undefined : "hidden", borderRadius: corner, background: sky }}>
      {isSketched() ? (
        <canvas
          ref={canvas => sketchCity(canvas, st, (corner * SKETCH_W) / width)}
          width={SKETCH_W}
          height={SKETCH_H}
          style={FILL}
        />
      ) : (
        <ShadedCity st={st} />
      )}
      {flash > 0.002 && (
        <div
          style={{ ...FILL, background: `radial-gradient(70% 60% at 50% 55%, ${light})`, mixBlendMode: lightBlend() }}
        />
      )}
      {st.dark > 0 && <div style={{ ...FILL, borderRadius: corner, background: DEEP, opacity: st.dark }} />}
    </div>
  )
}

/**
 * Draws with the shaders into two canvases, the city and its glow. The ref functions are new at
 * each render, so React calls them again after each one, and that is what repaints the canvas for
 * a new state.
 */
function ShadedCity({ st }: { st: CityState }) {
  const canvases: (HTMLCanvasElement | null)[] = [null, null]
  const attach = (index: number) => (canvas: HTMLCanvasElement | null) => {
    canvases[index] = canvas
    // The refs are set one after the other; drawing waits for the second, so the city is rendered
    // once per frame and not twice.
    if (canvases[0] && canvases[1]) drawCity(canvases[0], canvases[1], st)
  }
  // The glow adds light to the dark palettes; on the light one, adding would bleach the picture,
  // so it is multiplied.
  const mixBlendMode = st.pal === PAPERP ? "multiply" : "screen"
  return (
    <>
      <canvas ref={attach(0)} width={W} height={H} style={FILL} />
      <canvas ref={attach(1)} width={W} height={H} style={{ ...FILL, mixBlendMode }} />
    </>
  )
}
// end of kit

// kit ../overview-kit/example-scene.tsx
const EXAMPLE = { ground: "#F3EFE4", accent: "#C05B3F", ink: "#263039", muted: "#71807E" }

const STEM = "M500 795C495 640 516 485 505 270"
const BRANCHES = [
  "M504 618C378 607 322 557 245 470",
  "M509 535C612 515 680 445 733 360",
  "M506 415C423 387 384 316 373 223",
]
/**
 * x, y and turn of a leaf. The points are the ends of the three branches and the stem, so a
 * changed path needs its leaf moved as well. x serves as the React key and must stay distinct.
 */
const LEAVES = [
  [245, 470, -29],
  [733, 360, 26],
  [373, 223, -30],
  [505, 270, 0],
]

type ExampleProps = { title: string; draw: number; bloom: number; style: CSSProperties }

/**
 * `draw` grows the lines from 0 to 1: with pathLength 1 a dash of that length shows just that
 * part, and the gap of 2 is longer than the rest. `bloom` then opens the leaves and shows the
 * title.
 */
function ExampleScene({ title, draw, bloom, style }: ExampleProps) {
  const { ground, accent, ink, muted } = EXAMPLE
  const words = { ...place(36, 100), width: 230, fontSize: 42, fontWeight: 800, lineHeight: 1.16, color: ink }
  return (
    <div style={{ ...style, overflow: "hidden", background: ground, whiteSpace: "normal" }}>
      <div style={{ ...words, opacity: bloom }}>{title}</div>
      <svg
        viewBox="0 0 1000 900"
        fill="none"
        strokeLinecap="round"
        strokeLinejoin="round"
        style={{ position: "absolute", right: 10, top: 0, height: "100%" }}
      >
        <g stroke={muted} strokeWidth={2}>
          <circle cx={500} cy={440} r={367} strokeDasharray="4 13" opacity={0.55} />
          <circle cx={500} cy={440} r={315} opacity={0.35} />
        </g>
        <path d="M350 807Q500 824 650 807" stroke={accent} strokeWidth={5} opacity={bloom} />
        {[STEM, ...BRANCHES].map((path, i) => (
          <path
            key={path}
            d={path}
            pathLength={1}
            strokeDasharray={`${draw} 2`}
            stroke={ink}
            strokeWidth={i ? 10 : 15}
          />
        ))}
        {LEAVES.map(([x, y, turn]) => (
          <g
            key={x}
            transform={`translate(${x} ${y}) rotate(${turn}) scale(${0.25 + 0.75 * bloom})`}
            stroke={ink}
            opacity={bloom}
          >
            <path
              d="M0 0C-62 -42 -72 -124 -11 -178C46 -128 48 -46 0 0Z"
              fill={accent}
              fillOpacity={0.25}
              stroke="none"
            />
            <path d="M0 0C38 -58 112 -62 161 -11C112 34 42 38 0 0Z" strokeWidth={8} />
            <path d="M0 0Q-14 -92 -11 -178M0 0Q84 -22 161 -11" strokeWidth={4} opacity={0.6} />
          </g>
        ))}
      </svg>
    </div>
  )
}
// end of kit

// kit ../overview-kit/live.tsx
type RiseProps = {
  text: string
  b: number
  at: number
  /**
   * Bars between the starts of two words. The default is a sixteenth of a bar.
   */
  step?: number
  dur?: number
  style?: CSSProperties
  /**
   * Colours words that lie wholly inside this part of the text.
   */
  accent?: string
}

const MONO = "Menlo, 'SF Mono', Monaco, Consolas, monospace"

/** The example work that comes with the product, as measured: see source.md. */
const MEASURED = { kilobytes: 19, megabytes: 4.6 }

/** 1 between the bars a and z, with both fades inside. */
const win = (b: number, a: number, z: number, fi = 0.05, fo = 0.05) => clamp((b - a) / fi) * clamp((z - b) / fo)

const fourDigits = (frame: number) => String(frame).padStart(4, "0")

/** Not there at all while it is invisible. */
function Layer({ opacity, children }: { opacity: number; children: ReactNode }) {
  // Returns false at 0, which React draws as nothing. The children are not mounted then, so hidden
  // parts of a chapter cost little.
  return opacity > 0 && <div style={{ ...FULL, opacity }}>{children}</div>
}

/** Darkens the city behind a text: each stop is an opacity and where it lies, in percent. */
function veil(shape: string, ...stops: [alpha: number, at: number][]): string {
  const colors = stops.map(([alpha, at]) => `${rgba(DEEP, alpha)} ${at}%`)
  // A shape that ends in deg is an angle and makes a linear gradient; anything else is radial. The
  // stops must be given in ascending order of place.
  return `${shape.endsWith("deg") ? "linear" : "radial"}-gradient(${shape}, ${colors})`
}

/** From the drop on, the windows follow the drum. */
function drummedState(bb: number, beatSec: number) {
  const drum = kick(bb, beatSec)
  // Before the drop the state stays as liveState gives it. From bar 20 a full drum beat brings
  // flicker to 1 and pulse to 0.5, and between the beats both fall back.
  return bb < 20 ? liveState(bb) : { ...liveState(bb), flicker: 0.55 + 0.45 * Math.min(1, 1.2 * drum), pulse: drum / 2 }
}

type LiveProps = { b: number; gf: number; beatSec: number; font: string; sentence: string }

/**
 * Runs from bar 10 to 26: the card until 11, then layers that overlap the one city. Their bars
 * follow the stages of liveState, so shifting a stage there means shifting its texts here.
 */
function ChapterLive({ b, gf, beatSec, font, sentence }: LiveProps) {
  if (b < 11) return <Slate n={2} s={b - 10} font={font} />
  const drum = kick(b, beatSec)
  // The half bar of black before the drop. The tag goes too, so that only the growing line is
  // left.
  const isRising = b >= 19.5 && b < 20
  return (
    <div style={{ ...FULL, background: DEEP, fontFamily: font, color: PAPER, whiteSpace: "pre" }}>
      <CityView st={drummedState(b, beatSec)} flash={b < 20 ? 0 : 0.85 * Math.exp(-9 * (b - 20))} />
      <Layer opacity={win(b, 11, 14.05, 0.05, 0.1)}>
        <div style={{ ...FULL, background: veil("90deg", [0.85, 0], [0.5, 34], [0, 60]) }} />
      </Layer>
      <Layer opacity={win(b, 11, 13.97, 0.01, 0.08)}>
        <NotAVideo b={b} />
      </Layer>
      <Layer opacity={win(b, 14, 15.95, 0.03, 0.12)}>
        <PlayBadge b={b} />
      </Layer>
      <Layer opacity={win(b, 16, 18.72, 0.03, 0.1)}>
        <Sizes b={b} drum={drum} />
      </Layer>
      <Layer opacity={win(b, 11, 19.5, 0.1, 0.02)}>
        <HeadsUp gf={gf} drum={drum} />
      </Layer>
      {isRising && <Riser width={W * outExpo((b - 19.5) / 0.4)} />}
      {b >= 20 && b < 20.7 && <Streaks k={(b - 20) / 0.7} />}
      <Layer opacity={win(b, 22, 24, 0.04, 0.1)}>
        <UsersLine sentence={sentence} sweep={outExpo((b - 22.02) / 0.5)} />
      </Layer>
      <Layer opacity={win(b, 24, 25.85, 0.02, 0.1)}>
        <KeyPhrase gf={gf} sweep={outExpo((b - 24.05) / 0.45)} />
      </Layer>
      {!isRising && <Tag n={2} font={font} />}
    </div>
  )
}

function NotAVideo({ b }: { b: number }) {
  const { headline, subline, sublineAccent, sizes } = LIVE_COPY
  const large = { ...place(140, 380), fontSize: 118, fontWeight: 800, letterSpacing: "-0.01em" }
  const small = { ...place(146, 540), fontSize: sizes.subline, fontWeight: 600, color: rgba(PAPER, 0.9) }
  return (
    <>
      <Rise text={headline} b={b} at={11} style={large} />
      <Rise text={subline} b={b} at={12} style={small} accent={sublineAccent} />
    </>
  )
}

const Dot = ({ opacity = 1 }) => <span style={{ width: 10, height: 10, borderRadius: 5, background: LIME, opacity }} />

const ROW: CSSProperties = { display: "flex", alignItems: "center" }

function HeadsUp({ gf, drum }: { gf: number; drum: number }) {
  const type = { fontFamily: MONO, fontSize: 24, letterSpacing: "0.04em" }
  return (
    <div style={{ position: "absolute", right: 72, top: 54, ...ROW, gap: 18, ...type }}>
      <Dot opacity={0.5 + 0.5 * drum} />
      <span style={{ color: rgba(PAPER, 0.75) }}>render(t)</span>
      <span>{`frame ${fourDigits(gf)}`}</span>
    </div>
  )
}

/**
 * A play button that fills its ring, then bursts at 14.7, the bar at which liveState begins to
 * make the city solid.
 */
function PlayBadge({ b }: { b: number }) {
  const burst = clamp((b - 14.7) / 0.2)
  const scale = lerp(0.7, 1, outExpo((b - 14) / 0.15)) * (1 + 0.6 * burst)
  // 0.583 bars, so the ring is full at 14.66, just before the burst. 766.5 is its circumference, 2
  // * pi * 122.
  const filled = clamp((b - 14.08) / 0.583)
  const caption = { fontSize: LIVE_COPY.sizes.caption, fontWeight: 800, opacity: outExpo((b - 14.05) / 0.12) }
  return (
    <div style={{ ...FULL, background: veil("at 50% 46%", [0.75, 0], [0.35, 30], [0, 55]) }}>
      <svg width={W} height={H} style={FULL}>
        <g transform={`translate(960 470) scale(${scale})`} opacity={1 - burst} fill="none" strokeWidth={5}>
          <circle r={96} fill={LIME} />
          <circle r={122} stroke={rgba(PAPER, 0.18)} />
          {filled > 0 && (
            <circle
              r={122}
              stroke={PAPER}
              strokeLinecap="round"
              strokeDasharray={`${filled * 766.5} 766.5`}
              transform="rotate(-90)"
            />
          )}
          <Key points="-26,-40 44,0 -26,40" color={INK} rounding={8} />
        </g>
      </svg>
      <div style={{ ...centred(640), ...caption }}>
        <Accented text={LIVE_COPY.caption} accents={[LIVE_COPY.captionAccent]} />
      </div>
    </div>
  )
}

function Sizes({ b, drum }: { b: number; drum: number }) {
  const { example, exampleTitle, data, video, about, footnote, sizes } = LIVE_COPY
  const playing = { ...place(1120, 130), width: 728, height: 410, borderRadius: 22 }
  const label = { fontSize: 30, fontWeight: 600, color: MUTE, marginBottom: 14 }
  const value = { ...ROW, gap: 36, fontSize: 96, fontWeight: 800, letterSpacing: "-0.01em", lineHeight: 1.1 }
  // To the same scale as the video's bar, where 1100 pixels stand for 4.6 MB: 19 KB come to about
  // 4.5 pixels. The pulsing ring around it helps the eye find so small a mark.
  const tick = (1100 * MEASURED.kilobytes) / (1000 * MEASURED.megabytes)
  const roughly = (size: string) => (
    <span>
      <span style={{ fontSize: sizes.about }}>{about}</span> {size}
    </span>
  )
  return (
    <div style={{ ...FULL, background: veil("90deg", [0.92, 0], [0.82, 55], [0.3, 82], [0, 100]) }}>
      <Rise text={example} b={b} at={16} step={0.04} style={{ ...place(140, 250), fontSize: 60, fontWeight: 700 }} />
      <ExampleScene
        title={exampleTitle}
        draw={clamp((b - 15.9) / 0.7)}
        bloom={outExpo((b - 16.4) / 0.5)}
        style={playing}
      />
      <div style={{ ...place(140, 400), opacity: outExpo((b - 16.5) / 0.1) }}>
        <div style={label}>{data}</div>
        <div style={{ ...value, color: LIME }}>
          <svg width={40} height={40} viewBox="-20 -20 40 40" overflow="visible">
            <circle r={19 * (1 + 0.25 * drum)} fill="none" stroke={rgba(LIME, 0.6)} strokeWidth={2} />
            <rect x={-tick / 2} y={-6} width={tick} height={12} fill={LIME} />
          </svg>
          {roughly(`${MEASURED.kilobytes} KB`)}
        </div>
      </div>
      <div style={{ ...place(140, 610), opacity: outExpo((b - 17) / 0.1) }}>
        <div style={label}>{video}</div>
        <div style={value}>
          <span style={{ width: 1100 * outExpo((b - 17) / 0.7), height: 12, background: rgba(PAPER, 0.85) }} />
          <span style={{ opacity: clamp((b - 17.2) / 0.1) }}>{roughly(`${MEASURED.megabytes} MB`)}</span>
        </div>
      </div>
      <div
        style={{
          ...place(140, 820),
          fontSize: sizes.footnote,
          color: rgba(PAPER, 0.6),
          opacity: outExpo((b - 17.6) / 0.12),
        }}
      >
        {footnote}
      </div>
    </div>
  )
}

function Riser({ width }: { width: number }) {
  const boxShadow = `0 0 24px ${LIME}, 0 0 60px ${rgba(LIME, 0.6)}`
  return <div style={{ ...place((W - width) / 2, 538), width, height: 4, background: LIME, boxShadow }} />
}

/**
 * Light streaks that fly out of the middle during the 0.7 bars after the drop; k is the part of
 * that time gone by.
 */
function Streaks({ k }: { k: number }) {
  return (
    <svg width={W} height={H} style={{ ...FULL, mixBlendMode: lightBlend() }} strokeLinecap="round">
      {Array.from({ length: 46 }, (_, i) => {
        // A seed per streak and not one for all: angle and speed stay the same from frame to
        // frame, and only k moves the streak.
        const r = seeded(`streak-${i}`)
        const [angle, speed, length, width] = [2 * Math.PI * r(), 0.6 + 0.8 * r(), 120 + 260 * r(), 1.5 + 2.5 * r()]
        const at = (radius: number) => `${960 + radius * Math.cos(angle)} ${560 + 0.7 * radius * Math.sin(angle)}`
        const start = 80 + 1400 * k * speed
        const stroke = rgba(i % 5 ? WARM : LIME, 0.8 * (1 - k))
        return <path key={i} d={`M${at(start)}L${at(start + length)}`} stroke={stroke} strokeWidth={width} />
      })}
    </svg>
  )
}

/** Lit windows pass behind the letters. */
const textShadow = `0 0 4px ${DEEP}, 0 0 8px ${DEEP}, 0 2px 16px ${DEEP}`

function UsersLine({ sentence, sweep }: { sentence: string; sweep: number }) {
  // The soft edge of the mask is 10% wide and starts outside the text: sweep 0 puts it at -10% to
  // 0%, all hidden, and sweep 1 at 100% to 110%, all shown.
  const maskImage = `linear-gradient(90deg, #000 ${110 * sweep - 10}%, transparent ${110 * sweep}%)`
  const band = veil("closest-side", [0.7, 0], [0.7, 55], [0, 100])
  const label = { fontSize: LIVE_COPY.sizes.lineLabel, fontWeight: 700, letterSpacing: "0.4em", color: LIME }
  return (
    <>
      <div style={{ ...place(0, 640), width: W, height: 300, background: band }} />
      <div style={{ ...centred(712), ...label, textShadow }}>{LIVE_COPY.lineLabel}</div>
      <div style={{ ...centred(756), fontSize: LIVE_COPY.sizes.sentence, fontWeight: 700 }}>
        <span style={{ display: "inline-block", padding: "0 20px 20px", maskImage, textShadow }}>{sentence}</span>
      </div>
    </>
  )
}

function KeyPhrase({ gf, sweep }: { gf: number; sweep: number }) {
  // The clip edge travels from 360 to 1560, past both ends of the phrase, and uncovers the filled
  // letters over their outline.
  const front = 360 + 1200 * sweep
  const phrase = { x: 960, y: 600, fontSize: 230, fontWeight: 800, letterSpacing: 20, children: LIVE_COPY.keyPhrase }
  const status = { fontFamily: MONO, fontSize: 26, letterSpacing: "0.06em", color: rgba(PAPER, 0.75) }
  return (
    <>
      <svg width={W} height={H} style={FULL} textAnchor="middle">
        <clipPath id="key-phrase-fill">
          <rect width={front} height={H} />
        </clipPath>
        <text {...phrase} fill="none" stroke={rgba(PAPER, 0.8)} strokeWidth={3} />
        <text {...phrase} fill={PAPER} clipPath="url(#key-phrase-fill)" />
        {sweep < 0.99 && <rect x={front - 3} y={380} width={6} height={260} fill={LIME} opacity={1 - sweep} />}
      </svg>
      <div style={{ ...centred(660), ...status }}>
        <span style={{ padding: "8px 24px", borderRadius: 12, background: rgba(DEEP, 0.7) }}>
          {LIVE_COPY.status(fourDigits(gf))}
        </span>
      </div>
    </>
  )
}
// end of kit

// kit ../overview-kit/props.tsx
/** A box in the picture's own proportions. */
type Frame = { left: number; top: number; width: number }

const WHOLE: Frame = { left: 0, top: 0, width: W }
/**
 * Whole pixels at 16 to 9: a width of 1152 gives 648, and 760 gives 427.5, rounded to 428.
 */
const heightOf = ({ width }: Frame) => Math.round((width * H) / W)

function mixFrame(a: Frame, b: Frame, t: number): Frame {
  return { left: lerp(a.left, b.left, t), top: lerp(a.top, b.top, t), width: lerp(a.width, b.width, t) }
}

const DEEP_SHADOW = "0 30px 70px rgba(0,0,0,0.5)"

function Desk({ seed, font, children }: { seed: string; font: string; children: ReactNode }) {
  const background = `${glow("70% 80% at 30% 40%", "#1C362D", 0.95)}, ${DEEP}`
  return (
    <div style={{ ...FULL, overflow: "hidden", background, fontFamily: font, color: PAPER, whiteSpace: "pre" }}>
      <Grain seed={seed} opacity={0.035} />
      {children}
    </div>
  )
}

type WindowProps = { frame: Frame; st: CityState; opacity?: number; children?: ReactNode }

function CityWindow({ frame, st, opacity, children }: WindowProps) {
  const box = { ...place(frame.left, frame.top), width: frame.width, height: heightOf(frame) }
  // No rounding at full width, 22 pixels once the window is 300 narrower, so a window that shrinks
  // out of the full picture gets its corners gradually.
  const borderRadius = 22 * clamp((W - frame.width) / 300)
  const boxShadow = `0 0 0 1.5px ${rgba(PAPER, 0.14)}, ${DEEP_SHADOW}`
  return (
    <div style={{ ...box, borderRadius, boxShadow, opacity }}>
      <CityView st={st} width={frame.width} corner={borderRadius} />
      {children}
    </div>
  )
}

/** A value at some bars, in their order. */
type Keys = [bar: number, value: number][]

/** Moves gently from each key to the next. */
function follow(b: number, keys: Keys): number {
  // The first key after b. 0 means before the first key and -1 after the last; at(0) and at(-1)
  // then return exactly the end values, so the path holds still outside its keys.
  const next = keys.findIndex(([bar]) => b < bar)
  if (next <= 0) return keys.at(next)![1]
  const [[from, start], [to, end]] = [keys[next - 1], keys[next]]
  return lerp(start, end, inOut((b - from) / (to - from)))
}

type Stop = [bar: number, x: number, y: number]

type PointerProps = { b: number; stops: Stop[]; clicks: number[]; isHeld?: boolean; opacity: number }

function Pointer({ b, stops, clicks, isHeld, opacity }: PointerProps) {
  // Follows x and y separately over the same bars. Both ease in step, so the pointer moves in
  // straight lines from stop to stop.
  const [x, y] = [1, 2].map(axis =>
    follow(
      b,
      stops.map(stop => [stop[0], stop[axis]]),
    ),
  )
  // Bars since the latest click over 0.22. The clicks must ascend, because findLast takes the last
  // one that has passed. Before the first click the fallback 0 makes the value large, and no ring
  // is drawn.
  const ripple = (b - (clicks.findLast(bar => bar <= b) ?? 0)) / 0.22
  const radius = 14 + 30 * outExpo(ripple)
  return (
    <svg width={120} height={120} viewBox="-60 -60 120 120" style={{ ...place(x - 60, y - 60), opacity }}>
      {ripple < 1 && <circle r={radius} fill="none" stroke={rgba(LIME, 1 - ripple)} strokeWidth={4} />}
      <path
        d="M0 0V39L10 30L17 46L24 43L17 27H30Z"
        transform={`scale(${isHeld || ripple < 0.35 ? 0.86 : 1})`}
        fill={PAPER}
        stroke={INK}
        strokeWidth={2.5}
        strokeLinejoin="round"
      />
    </svg>
  )
}
// end of kit

// kit ../overview-kit/tweak.tsx
/** The control bar. Controls and the pointer's clicks both follow from these numbers. */
const CTL = {
  pad: 28,
  gap: 16,
  swatch: 36,
  colorsLabel: 84,
  voiceLabel: 70,
  toggle: 66,
  voiceGap: 14,
  bars: 41,
  paceLabel: 62,
  paceGap: 18,
  slider: 180,
  value: 72,
  divider: 1.5,
}
/**
 * Width of the colour group: twice the padding, the label, and four swatches with the gap before
 * each, 56 + 84 + 208 = 348.
 */
const CTL_A = 2 * CTL.pad + CTL.colorsLabel + 4 * (CTL.gap + CTL.swatch)
const CTL_B = 2 * CTL.pad + CTL.voiceLabel + 2 * CTL.voiceGap + CTL.toggle + CTL.bars
/**
 * The middle of swatch i: 146, 198, 250 and 302. Controls draws there and pointerStops clicks
 * there.
 */
const swatchX = (i: number) => CTL.pad + CTL.colorsLabel + CTL.gap + CTL.swatch / 2 + i * (CTL.swatch + CTL.gap)
const voiceX = CTL_A + CTL.divider + CTL.pad
const toggleX = voiceX + CTL.voiceLabel + CTL.voiceGap + CTL.toggle / 2
const paceX = CTL_A + CTL_B + 2 * CTL.divider + CTL.pad
const sliderX0 = paceX + CTL.paceLabel + CTL.paceGap
/**
 * The parts add up to 1000, so the bar stands 76 pixels in from either side of the player.
 */
const CTL_WIDTH = sliderX0 + CTL.slider + CTL.value + CTL.pad
const CTL_ROW = 24 + 76 / 2
/**
 * The middle of the playhead's line, 137 below the player: the gap, the control bar, another gap
 * and half the line's height.
 */
const HEAD_Y = 24 + 76 + 34 + 3

const PLAYER: Frame = { left: 672, top: 140, width: 1152 }
const PLAYER_BOTTOM = PLAYER.top + heightOf(PLAYER)
const CTL_LEFT = PLAYER.left + (PLAYER.width - CTL_WIDTH) / 2

// When the pointer does what.
const ACTION_BARS = [27.25, 29.2, 30.5, 31.7, 35]
/**
 * Four clicks, two beats apart. Each moves the palette on by one, and the fourth returns to the
 * first, which the rest of the chapter keeps.
 */
const SWAPS = [27.5, 28, 28.5, 29]
const [VOICE_OFF, VOICE_ON] = [29.5, 30.25]
const [PACE_FROM, PACE_TO] = [30.75, 31.25]
// At this speed no frame of the drag falls into the black before the drop.
const [DRAG_FROM, DRAG_BACK, DRAG_ON, DRAG_TO] = [32, 32.72, 33, 33.5]

const paceAt = (b: number) => lerp(1, 2, inOut((b - PACE_FROM) / (PACE_TO - PACE_FROM)))
/**
 * The slider covers paces from 0.75 to 2: pace 1 puts the knob at 756, pace 2 at its right end,
 * 900.
 */
const knobX = (pace: number) => sliderX0 + (CTL.slider * (pace - 0.75)) / 1.25
/**
 * The player shows bars 10 to 26, that is chapter 2, at 72 pixels a bar: bar 18 lies in the
 * middle, at 1248.
 */
const headX = (bar: number) => PLAYER.left + (PLAYER.width * (bar - 10)) / 16

/** The bar of chapter 2 under the playhead: it runs from the drop to the end, and is then dragged back and forth. */
function playedBar(b: number): number {
  // After the drag it plays on at double pace from where the pointer let go.
  if (b >= DRAG_TO) return 17.5 + 2 * (b - DRAG_TO)
  const dragged: [number, number][] = [
    [DRAG_FROM, 26],
    [DRAG_BACK, 12.4],
    [DRAG_ON, 12.4],
    [DRAG_TO, 17.5],
  ]
  if (b >= DRAG_FROM) return follow(b, dragged)
  // Bars spent with the pace rising, 0 to 0.5. A pace that climbs from 1 to 2 within half a bar
  // adds exactly this number squared, so 0.25 in the end.
  const speedingUp = clamp(b - PACE_FROM, 0, PACE_TO - PACE_FROM)
  // At 27 this is 20, the drop. At 32 it is 25 + 0.25 + 0.75 = 26, the first value of the drag, so
  // the playhead does not jump when the pointer takes it.
  return b - 7 + speedingUp ** 2 + Math.max(0, b - PACE_TO)
}

/**
 * Computes the stops from the layout and from playedBar, so a moved control takes the pointer with
 * it. The bars must ascend, since follow looks for the first one after b.
 */
function pointerStops(): Stop[] {
  const onControl = (bar: number, x: number): Stop => [bar, CTL_LEFT + x, PLAYER_BOTTOM + CTL_ROW]
  // The pointer and the playhead ease between the same bars with the same curve, so the pointer
  // stays on the head during the drag.
  const onHead = (bar: number): Stop => [bar, headX(playedBar(bar)), PLAYER_BOTTOM + HEAD_Y]
  return [
    [27.2, CTL_LEFT + 420, 1040],
    ...SWAPS.flatMap((bar, i) => [bar - 0.04, bar + 0.16].map(at => onControl(at, swatchX((i + 1) % 4)))),
    onControl(VOICE_OFF - 0.04, toggleX),
    onControl(VOICE_ON + 0.16, toggleX),
    ...[PACE_FROM, PACE_TO, 31.6].map(bar => onControl(bar, knobX(paceAt(bar)))),
    ...[DRAG_FROM, DRAG_BACK, DRAG_ON, DRAG_TO].map(onHead),
    [34, headX(17.5) + 40, 1010],
  ]
}

type TweakProps = { b: number; beatSec: number; font: string; sentence: string }

/**
 * Replays chapter 2 in a small player: `bar` is the place in that film, b the time in this one.
 * Texts and pointer follow b, the city and its caption follow `bar`.
 */
function ChapterTweak({ b, beatSec, font, sentence }: TweakProps) {
  if (b < 27) return <Slate n={3} s={b - 26} font={font} />
  const bar = playedBar(b)
  // The number of swaps so far, modulo 4, as an index into PALETTES.
  const palette = SWAPS.filter(at => b >= at).length % 4
  // 1 is on: it falls to 0 at the first click and comes back at the second. The switch, the
  // speaker and the sound bars share this value.
  const voice = 1 - outExpo((b - VOICE_OFF) / 0.1) + outExpo((b - VOICE_ON) / 0.1)
  const isDragging = b >= DRAG_FROM && b < DRAG_TO
  const shown = outExpo((b - 27.15) / 0.25)
  // filmClock turned round, with the default first beat and 30 fps: bar 20 is 34.7 seconds, so
  // frame 1041.
  const frame = Math.round(30 * (0.4198 + 4 * beatSec * bar))
  const values = [
    PALETTES[palette].name,
    voice > 0.5 ? TWEAK_COPY.on : TWEAK_COPY.off,
    paceText(b),
    TWEAK_COPY.frame(fourDigits(frame)),
  ]
  return (
    <Desk seed="tweak" font={font}>
      <Layer opacity={shown}>
        <Actions b={b} values={values} />
        <Controls b={b} palette={palette} voice={voice} drum={kick(b, beatSec)} />
        <Timeline x={headX(bar) - PLAYER.left} isDragging={isDragging} />
      </Layer>
      <CityWindow
        frame={mixFrame(WHOLE, PLAYER, inOut((b - 27) / 0.35))}
        st={{ ...drummedState(bar, beatSec), pal: PALETTES[palette] }}
      >
        <Subtitle sentence={sentence} voice={voice} bar={bar} />
      </CityWindow>
      <Pointer
        b={b}
        stops={pointerStops()}
        clicks={[...SWAPS, VOICE_OFF, VOICE_ON, PACE_FROM, DRAG_FROM]}
        isHeld={isDragging || (b >= PACE_FROM && b < PACE_TO)}
        opacity={win(b, 27.2, 34, 0.1, 0.2)}
      />
      <Tag n={3} font={font} />
    </Desk>
  )
}

/** The player knows paces in quarters. */
const paceText = (b: number) => `${Math.round(4 * paceAt(b)) / 4}×`

function Actions({ b, values }: { b: number; values: string[] }) {
  return ACTIONS.map((action, i) => {
    // Near 1 from this action's start to the next one's. The fifth number in ACTION_BARS ends the
    // fourth action.
    const active = outExpo((b - ACTION_BARS[i]) / 0.15) - outExpo((b - ACTION_BARS[i + 1]) / 0.15)
    // Dim before its turn, a little brighter afterwards, full while it lasts, so one can see what
    // is done.
    const opacity = lerp(b < ACTION_BARS[i] ? 0.24 : 0.42, 1, active)
    return (
      <div key={i} style={{ ...place(96 + 14 * active, 186 + 158 * i), opacity }}>
        <div style={{ fontSize: TWEAK_COPY.actionSize, fontWeight: 800, lineHeight: "76px" }}>{action}</div>
        <div style={{ fontSize: 30, fontWeight: 600, color: active > 0.5 ? LIME : PAPER }}>
          {`${twoDigits(i + 1)}  ${values[i]}`}
        </div>
      </div>
    )
  })
}

/** The line stays as a caption when the voice is off. */
function Subtitle({ sentence, voice, bar }: { sentence: string; voice: number; bar: number }) {
  // The caption's time is measured in the played bar, so it appears and goes again when the head
  // is dragged across it.
  const pill = { padding: "8px 24px", borderRadius: 12, background: rgba(DEEP, 0.82), fontSize: 32, fontWeight: 600 }
  return (
    <div style={{ position: "absolute", left: 0, right: 0, bottom: 36, ...ROW, justifyContent: "center" }}>
      <div style={{ ...ROW, gap: 14, ...pill, opacity: win(bar, 20.3, 25.6, 0.1, 0.2) }}>
        <svg width={40} height={32} fill="none" strokeWidth={3} strokeLinecap="round" strokeLinejoin="round">
          <path d="M3 12H9L17 5V27L9 20H3Z" fill={PAPER} stroke={PAPER} />
          <path d="M24 11Q28 16 24 21M30 6Q38 16 30 26" stroke={rgba(LIME, voice)} />
          <path d="M25 11L35 21M35 11L25 21" stroke={rgba(PAPER, 1 - voice)} />
        </svg>
        {sentence}
      </div>
    </div>
  )
}

function Controls({ b, palette, voice, drum }: { b: number; palette: number; voice: number; drum: number }) {
  const knob = knobX(paceAt(b))
  const bar: CSSProperties = {
    ...place(CTL_LEFT, PLAYER_BOTTOM + CTL_ROW - 38),
    borderRadius: 38,
    background: "#12201B",
    boxShadow: `0 0 0 1.5px ${rgba(PAPER, 0.14)}`,
  }
  // The five sound bars are 5 wide and 9 apart and take up the 41 pixels that CTL.bars reserves.
  const soundBarsX = toggleX + CTL.toggle / 2 + CTL.voiceGap
  return (
    <svg width={CTL_WIDTH} height={76} viewBox={`0 -38 ${CTL_WIDTH} 76`} style={bar}>
      <g fill={MUTE} fontSize={28} fontWeight={600} dominantBaseline="central">
        <text x={CTL.pad}>{TWEAK_COPY.colors}</text>
        <text x={voiceX}>{TWEAK_COPY.voice}</text>
        <text x={paceX}>{TWEAK_COPY.pace}</text>
        <text x={CTL_WIDTH - CTL.pad + 8} textAnchor="end" fill={PAPER}>
          {paceText(b)}
        </text>
      </g>
      {[voiceX, paceX].map(x => (
        <rect key={x} x={x - CTL.pad - CTL.divider} y={-22} width={CTL.divider} height={44} fill={rgba(PAPER, 0.14)} />
      ))}
      {PALETTES.map((pal, i) => (
        <g key={i} transform={`translate(${swatchX(i)} 0)`}>
          <circle r={CTL.swatch / 2} fill={pal.skyHor} stroke={rgba(PAPER, 0.3)} />
          <circle r={6} fill={pal.win} />
          {i === palette && <circle r={CTL.swatch / 2 + 5} fill="none" stroke={LIME} strokeWidth={3} />}
        </g>
      ))}
      <g strokeLinecap="round">
        <path d={`M${toggleX - 15} 0h30`} stroke="#3A4A44" strokeWidth={36} />
        <path d={`M${toggleX - 15} 0h30`} stroke={rgba(LIME, voice)} strokeWidth={36} />
        <circle cx={toggleX + lerp(-15, 15, voice)} r={13} fill={voice > 0.5 ? DEEP : PAPER} />
        {[0, 1, 2, 3, 4].map(i => {
          // The height wobbles with time and swells with the drum. Multiplied by the voice, the
          // bars shrink to dots when it is off.
          const half = voice * (3 + 11 * Math.abs(Math.sin(14 * b + 1.9 * i)) * (0.5 + 0.5 * drum))
          const stroke = voice > 0.5 ? LIME : MUTE
          return <path key={i} d={`M${soundBarsX + 2.5 + 9 * i} ${-half}V${half}`} stroke={stroke} strokeWidth={5} />
        })}
        <path d={`M${sliderX0} 0h${CTL.slider}`} stroke={rgba(PAPER, 0.2)} strokeWidth={6} />
        <path d={`M${sliderX0} 0H${knob}`} stroke={LIME} strokeWidth={6} />
        <circle cx={knob} r={13} fill={PAPER} />
      </g>
    </svg>
  )
}

/**
 * x is counted from the player's left edge, as the marks are. These turn seconds into bars with
 * the default first beat and bar length: second 20 is bar 11.42 and stands at 102 pixels.
 */
function Timeline({ x, isDragging }: { x: number; isDragging: boolean }) {
  return (
    <svg width={PLAYER.width} height={6} overflow="visible" style={place(PLAYER.left, PLAYER_BOTTOM + HEAD_Y - 3)}>
      <rect width={PLAYER.width} height={6} rx={3} fill={rgba(PAPER, 0.18)} />
      <rect width={x} height={6} rx={3} fill={LIME} />
      <circle cx={x} cy={3} r={isDragging ? 15 : 11} fill={isDragging ? LIME : PAPER} />
      <g fontFamily={MONO} fontSize={28} fill={MUTE} textAnchor="middle">
        {[20, 25, 30, 35, 40, 45].map(second => (
          <text key={second} x={headX((second - 0.4198) / 1.71432) - PLAYER.left} y={54}>{`0:${second}`}</text>
        ))}
      </g>
    </svg>
  )
}
// end of kit

// kit ../overview-kit/wall.tsx
type Tpl = { no: string; name: string; m: number }

/**
 * Numbers the names from T01 on; m is also the row of the template's drawing in Motif.
 */
const TEMPLATES: Tpl[] = TEMPLATE_NAMES.map((name, m) => ({ no: `T${twoDigits(m + 1)}`, name, m }))

/**
 * Two rings of tiles around the viewer. `perspective` must sit on this shared parent, or each tile
 * would get a vanishing point of its own.
 */
function TemplateWall({ b, collapse }: { b: number; collapse: number }) {
  return (
    <div style={{ ...FULL, perspective: 1100, perspectiveOrigin: "50% 40%" }}>
      {TEMPLATES.map(template => (
        <Tile key={template.no} b={b} collapse={collapse} template={template} />
      ))}
    </div>
  )
}

function Tile({ b, collapse, template: { no, name, m } }: { b: number; collapse: number; template: Tpl }) {
  // The first 11 tiles form the upper ring, the other 10 the lower one. count must match, or the
  // ring gets a gap or an overlap.
  const isLower = m >= 11
  const count = isLower ? 10 : 11
  // Steps from the ring's middle tile: -5 to 5 above, -4.5 to 4.5 below. This places the tiles
  // evenly and also delays their lighting outwards.
  const fromMiddle = (isLower ? m - 11 : m) - (count - 1) / 2
  // The rings turn against each other by 5 degrees a bar, and the lower one starts 16 degrees off
  // so that its tiles do not line up with those above.
  const angle = (fromMiddle * 360) / count + (isLower ? 16 + 5 * (b - 39) : -5 * (b - 39))
  // The near part of a ring is behind the viewer or shows its back.
  if (Math.abs(angle) > 130) return null
  const depth = lerp(-900, 0, outExpo((b - 39) / 0.5)) + 700 * collapse
  const lit = clamp((b - 39.1 - 0.05 * Math.abs(fromMiddle) - (isLower ? 0.12 : 0)) / 0.06)
  // A fifth of the tiles is lime at a time, and the choice moves on every half bar.
  const isAccent = lit > 0.5 && m % 5 === Math.floor(2 * b) % 5
  const tile: CSSProperties = {
    ...place(960 - 260, 400 + (isLower ? 40 : -360)),
    boxSizing: "border-box",
    width: 520,
    height: 340,
    borderRadius: 26,
    background: rgba("#12201B", 0.97),
    border: `3px solid ${isAccent ? rgba(LIME, 0.9) : rgba(PAPER, 0.14 + 0.22 * lit)}`,
    boxShadow: isAccent ? `0 0 50px ${rgba(LIME, 0.3)}` : undefined,
    opacity: 1 - collapse,
    backfaceVisibility: "hidden",
    transform: `translateZ(${depth}px) rotateY(${angle}deg) translateZ(-1150px)`,
  }
  return (
    <div style={tile}>
      <svg width={520} height={280} viewBox="0 0 260 180" style={{ ...place(0, 6), opacity: 0.25 + 0.75 * lit }}>
        <Motif m={m} c={rgba(PAPER, 0.85)} a={LIME} />
      </svg>
      <div
        style={{ position: "absolute", left: 30, bottom: 20, fontSize: 38, lineHeight: 0.9, opacity: 0.4 + 0.6 * lit }}
      >
        <b style={{ color: LIME }}>{no}</b> {name}
      </div>
    </div>
  )
}

/** A template in a few strokes, in a box of 260 by 180; c is the ink and a the accent. */
function Motif({ m, c, a }: { m: number; c: string; a: string }) {
  // Short helpers for the table below, which draws a template in a line or two. Colour and opacity
  // come last because they have defaults.
  const box = (x: number, y: number, width: number, height: number, rx: number, fill = c, opacity = 1) => (
    <rect {...{ x, y, width, height, rx, fill, opacity }} />
  )
  const outline = (
    x: number,
    y: number,
    width: number,
    height: number,
    rx: number,
    line = 3,
    stroke = c,
    opacity = 1,
  ) => <rect {...{ x, y, width, height, rx, stroke, opacity }} fill="none" strokeWidth={line} />
  const bar = (x: number, y: number, w: number, h = 8, fill = c, opacity = 1) => box(x, y, w, h, h / 2, fill, opacity)
  const dot = (cx: number, cy: number, r: number, fill = c) => <circle {...{ cx, cy, r, fill }} />
  const shape = (d: string, opacity: number) => <path d={d} fill={c} opacity={opacity} />
  const line = (d: string, strokeWidth: number, stroke = c, more = {}) => (
    <path {...{ d, stroke, strokeWidth }} fill="none" strokeLinecap="round" strokeLinejoin="round" {...more} />
  )
  const letters = (text: string, x: number, y: number, style: CSSProperties) => (
    <text {...{ x, y, style }} fill={c}>
      {text}
    </text>
  )
  const times = (count: number, draw: (i: number) => ReactNode | ReactNode[]) =>
    Array.from({ length: count }, (_, i) => draw(i)).flat()
  // Gives the accent to one part out of several, such as the first of three points.
  const inkBut = (isAccent: boolean) => (isAccent ? a : c)

  // biome-ignore format: a table, with a row for each template
  const motifs: (() => ReactNode[])[] = [
    () => [bar(30, 50, 200, 26), bar(30, 92, 140, 26, a), bar(30, 140, 90, 6, c, 0.5)],
    () => times(3, i => [dot(44, 50 + 40 * i, 9, inkBut(i === 0)), bar(66, 46 + 40 * i, 150 - 20 * i)]),
    () => [outline(26, 36, 98, 120, 10), box(136, 36, 98, 120, 10, a, 0.9), bar(45, 60, 60), bar(155, 60, 60, 8, INK)],
    () => [outline(24, 74, 58, 44, 8), outline(100, 74, 58, 44, 8), box(176, 74, 58, 44, 8, a),
      outline(176, 74, 58, 44, 8, 3, a), line("M86 96h10M162 96h10", 3)],
    () => [outline(84, 46, 92, 92, 46, 4, a), dot(130, 92, 16, a), bar(40, 160, 180, 6, c, 0.6)],
    () => [line("M60 60L130 130L200 50M50 140L130 130L210 140", 2, c, { opacity: 0.6 }),
      dot(60, 60, 9), dot(200, 50, 9), dot(130, 130, 14, a), dot(50, 140, 9), dot(210, 140, 9)],
    () => times(3, i => [outline(24 + 74 * i, 40, 64, 110, 10, 2.5, c, 0.7),
      bar(36 + 74 * i, 70, 40, 22, inkBut(i === 1))]),
    () => [dot(190, 60, 22, a), shape("M10 160L80 90L120 130L170 80L250 160Z", 0.85)],
    () => times(4, i => bar(i % 2 ? 70 : 50, 40 + 30 * i, i % 2 ? 120 : 160, 10, inkBut(i === 1))),
    () => [letters("∑x²", 130, 118, { font: "italic 64px serif", textAnchor: "middle" }), bar(60, 140, 140, 4, a)],
    () => times(18, i => {
      const half = 14 + 34 * Math.abs(Math.sin(0.9 * i))
      return box(24 + 12 * i, 100 - half, 7, 2 * half, 3, inkBut(i === 8))
    }),
    () => [line("M24 150C70 40 120 170 160 80S230 60 236 120", 4), dot(236, 120, 8, a)],
    () => times(40, i => {
      const [x, y] = [i % 8, Math.floor(i / 8)]
      return (x + 3 * y) % 5 < 2 && box(44 + 22 * x, 38 + 22 * y, 18, 18, 0, inkBut(i % 7 === 0))
    }),
    () => [shape("M0 150Q60 70 110 120T260 100V180H0Z", 0.35), shape("M0 170Q80 100 150 150T260 140V180H0Z", 0.8),
      dot(70, 58, 14, a)],
    () => [letters("Aa", 22, 130, { fontSize: 92, fontWeight: 900 }), box(160, 64, 70, 70, 0, a)],
    () => [bar(20, 160, 216, 3, c, 0.5), line("M20 150L70 120L110 132L160 70L236 48", 5, a)],
    () => [bar(20, 96, 220, 4, c, 0.6), ...times(4, i => dot(40 + 60 * i, 98, i === 2 ? 14 : 9, inkBut(i === 2)))],
    () => [box(40, 40, 180, 110, 14, c, 0.25), box(40, 40, 110, 110, 14, a)],
    () => [line("M30 150C90 150 80 60 150 70S210 40 230 50", 4, c, { strokeDasharray: "10 9", strokeLinecap: "butt" }),
      dot(30, 150, 9), dot(230, 50, 12, a)],
    () => [90, 64, 40, 18].map(r => outline(130 - r, 96 - 0.7 * r, 2 * r, 1.4 * r, 6, 3, inkBut(r === 18))),
    () => [box(30, 44, 90, 100, 22, c, 0.8), box(140, 70, 90, 50, 12, a)],
  ]
  // The rows are functions, so just the chosen drawing is built. They stand in the order of
  // TEMPLATE_NAMES, and a number without a row gets the last drawing.
  return (motifs[m] ?? motifs[20])().map((stroke, i) => <g key={i}>{stroke}</g>)
}
// end of kit

// kit ../overview-kit/agent.tsx
type StatProps = { b: number; at: number; num: string; unit: string; note: string; font: string; bars?: number }

/** What the preview really does. */
const CODE = [
  { t: "// scenes/night-city.tsx", c: "muted" },
  { t: "const moon = ease((b - 37) / 1.5)", c: "code" },
  { t: "const pulse = kick(b, beat)", c: "code" },
  { t: "city.windows *= 1 + 0.6 * pulse", c: "code" },
  { t: "city.moonY = lerp(-120, 560, moon)", c: "code" },
]
/**
 * When each line of CODE begins to be typed, one number to a line.
 */
const CODE_BARS = [36.2, 36.45, 36.6, 36.75, 36.9]

/** The finished city from low down, with what the agent adds. `nearing` moves the camera in. */
function moonlitState(b: number, beatSec: number, nearing: number): CityState {
  // Starts from the finished city at the end of chapter 2, just before bar 26, and replaces what
  // moves. The moon's curve and the pulse are the ones shown as code in the terminal, so both have
  // to change together.
  return {
    ...liveState(25.99),
    cam: { pos: [lerp(-70, -40, nearing), 78, lerp(260, 220, nearing)], look: [150, 150, -600], fov: 46 },
    moon: ease((b - 37) / 1.5),
    pulse: b >= 37.5 ? kick(b, beatSec) : 0,
    phase: trafficPhase(b),
    beat: 4 * b,
    exposure: 1,
    flicker: 0.3,
  }
}

type AgentProps = { b: number; beatSec: number; font: string; prompt: string }

/**
 * After the card, bars 35 to 39 show terminal and preview, and the wall of templates follows until
 * it collapses. The figures are added from 39.05, 41 and 42 on and stay.
 */
function ChapterAgent({ b, beatSec, font, prompt }: AgentProps) {
  if (b < 35) return <Slate n={4} s={b - 34} font={font} />
  // From 43.1 to 43.85, slow at first. It pulls the wall towards the viewer, fades it and the
  // figures, and brightens the play key that takes their place.
  const collapse = inCubic((b - 43.1) / 0.75)
  const { headlineTop, headlineStep, headlineSpacing, figuresTop } = AGENT_LAYOUT
  const headline = { ...place(96, headlineTop), fontSize: 76, fontWeight: 800, letterSpacing: headlineSpacing }
  return (
    <Desk seed="agent" font={font}>
      <Layer opacity={1 - clamp((b - 38.9) / 0.1)}>
        <Rise text={AGENT_COPY.headline} b={b} at={35} step={headlineStep} dur={0.08} style={headline} />
        <Terminal b={b} prompt={prompt} />
        <AgentNotes opacity={outExpo((b - 35.6) / 0.15)} />
        <Preview b={b} beatSec={beatSec} />
      </Layer>
      {b >= 39 && collapse < 1 && <TemplateWall b={b} collapse={collapse} />}
      <Layer opacity={b < 39 ? 0 : 1 - collapse}>
        <div style={{ ...FULL, background: veil("180deg", [0, 52], [0.92, 76]) }} />
        <div style={{ ...place(0, figuresTop), width: W, display: "flex", justifyContent: "center", gap: 110 }}>
          {[39.05, 41, 42].map((at, i) => {
            const bars = i === 2 ? kick(b, beatSec) : undefined
            return b >= at && <Stat key={at} b={b} at={at} font={font} bars={bars} {...AGENT_COPY.figures[i]} />
          })}
        </div>
      </Layer>
      {collapse > 0 && <Collapse collapse={collapse} />}
      <Tag n={4} font={font} a={1 - collapse} />
    </Desk>
  )
}

/**
 * Shared by the terminal's last line and the preview's badge, so the two report the end together.
 */
const doneAt = (b: number) => outExpo((b - 37.55) / 0.1)

function Terminal({ b, prompt }: { b: number; prompt: string }) {
  // Splits by code points, so typing does not stop in the middle of an emoji's surrogate pair.
  const characters = [...prompt]
  // Shows the first character at once at 35.02 and stops at the prompt's length. The default of 61
  // characters is complete at about 36.06.
  const typed = clamp(Math.floor((b - 35.02) * AGENT_LAYOUT.typingRate(characters.length)) + 1, 0, characters.length)
  // Steady while typing, then blinking with the first half of a beat, and gone at 36.2, when the
  // code begins.
  const hasCursor = b < 36 || (b < 36.2 && (4 * b) % 1 < 0.5)
  const terminal: CSSProperties = {
    ...place(96, 270),
    boxSizing: "border-box",
    width: 780,
    height: AGENT_LAYOUT.terminalHeight,
    padding: "24px 34px",
    borderRadius: 22,
    border: `1.5px solid ${rgba(PAPER, 0.12)}`,
    background: rgba("#0B1512", 0.92),
    boxShadow: DEEP_SHADOW,
    font: `29px/1.62 ${MONO}`,
    opacity: outExpo((b - 35) / 0.08),
    transform: `translateY(${30 * (1 - outExpo((b - 35) / 0.12))}px)`,
  }
  const cursor = { position: "absolute", width: 15, height: 34, margin: "7px 2px", background: LIME } as const
  // Drawn, because most fonts have ⏺ only as a coloured picture.
  const dot = { display: "inline-block", width: "1ch", height: "1ch", marginRight: "1ch", borderRadius: "50%" }
  const bullet = <span style={{ ...dot, background: LIME }} />
  return (
    <div style={terminal}>
      <div style={{ ...ROW, gap: 10, marginBottom: 14 }}>
        {[0, 1, 2].map(i => (
          <span key={i} style={{ width: 14, height: 14, borderRadius: 7, background: "#3A4A44" }} />
        ))}
      </div>
      <div style={{ whiteSpace: "pre-wrap", paddingLeft: "2ch", textIndent: "-2ch" }}>
        <span style={{ color: LIME }}>› </span>
        {characters.slice(0, typed).join("")}
        {hasCursor && <span style={cursor} />}
      </div>
      <div style={{ color: rgba(PAPER, 0.6), opacity: b >= 36.15 ? 1 : 0 }}>
        {bullet}
        {AGENT_COPY.working}
      </div>
      <div style={{ marginLeft: 8, paddingLeft: 26, borderLeft: `2px solid ${rgba(PAPER, 0.16)}` }}>
        {CODE.map(({ t, c }, i) => {
          // 128 characters a bar: the line for the moon, 33 long, takes a quarter of a bar. Before
          // its bar the count is held at 0, and the empty text renders nothing.
          const text = t.slice(0, Math.max(0, Math.ceil((b - CODE_BARS[i]) * 128)))
          return text && <CodeLine key={i} text={text} isMuted={c === "muted"} />
        })}
      </div>
      <div style={{ opacity: outExpo((b - 37.05) / 0.08) }}>
        {bullet}
        {"make_video({ compileOnly: true })"}
      </div>
      <div style={{ color: LIME, fontWeight: 700, opacity: doneAt(b) }}>{`✓ ${AGENT_COPY.done}`}</div>
    </div>
  )
}

function CodeLine({ text, isMuted }: { text: string; isMuted: boolean }) {
  if (isMuted) return <div style={{ color: rgba(PAPER, 0.45) }}>{text}</div>
  const colorOf = (token: string) => (token === "const" ? rgba(PAPER, 0.5) : /\d/.test(token) ? "#FFD9A0" : LIME)
  return (
    <div>
      {text.split(/(\b(?:const|lerp|ease|kick)\b|\d[\d.]*)/).map((piece, i) => (
        <span key={i} style={{ color: i % 2 ? colorOf(piece) : PAPER }}>
          {piece}
        </span>
      ))}
    </div>
  )
}

function AgentNotes({ opacity }: { opacity: number }) {
  // Below the terminal, with a gap of 28: 270 + 596 + 28 = 894. It follows the terminal's height
  // from AGENT_LAYOUT.
  const top = 270 + AGENT_LAYOUT.terminalHeight + 28
  return (
    <>
      <div style={{ ...place(100, top), fontSize: 25, lineHeight: 1.6, color: rgba(PAPER, 0.66), opacity }}>
        <Accented text={AGENT_COPY.tools} accents={["MCP", "15"]} color={PAPER} />
        <div>{AGENT_COPY.where}</div>
      </div>
      <div style={{ ...place(924, 806), fontSize: 18, color: rgba(PAPER, 0.42), opacity }}>{AGENT_COPY.trademarks}</div>
    </>
  )
}

function Preview({ b, beatSec }: { b: number; beatSec: number }) {
  const strip = {
    height: 56,
    padding: "0 22px",
    borderRadius: "22px 22px 0 0",
    background: "linear-gradient(rgba(0,0,0,0.5), transparent)",
  }
  const badge = { padding: "2px 14px", borderRadius: 16, background: LIME, color: INK, fontWeight: 800 }
  return (
    <CityWindow
      frame={{ left: 924, top: 270, width: 908 }}
      st={moonlitState(b, beatSec, clamp((b - 35) / 4))}
      opacity={outExpo((b - 35.02) / 0.1)}
    >
      <div style={{ position: "relative", ...ROW, gap: 10, fontSize: 22, fontWeight: 600, ...strip }}>
        <Dot />
        {AGENT_COPY.playing}
        <span style={{ ...badge, marginLeft: "auto", opacity: doneAt(b) }}>{AGENT_COPY.updated}</span>
      </div>
    </CityWindow>
  )
}

function Meter({ level, gap }: { level: number; gap: number }) {
  return (
    <div style={{ display: "flex", alignItems: "flex-end", gap: 6, height: 40, marginTop: gap }}>
      {Array.from({ length: 20 }, (_, i) => {
        // The sine gives the 20 bars uneven but fixed heights, and the level scales them, so the
        // pattern keeps its shape and reaches at most 38 of the 40 pixels.
        const height = 8 + 30 * Math.abs(Math.sin(1.37 * i + 2)) * (0.35 + 0.65 * level)
        const background = i % 4 ? rgba(PAPER, 0.55) : LIME
        return <span key={i} style={{ width: 10, height, borderRadius: 2, background }} />
      })}
    </div>
  )
}

function Collapse({ collapse }: { collapse: number }) {
  // The light grows from 60 to 480 pixels around the point (960, 500), where the play key grows
  // too.
  const radius = 60 + 420 * collapse
  const light = { width: 2 * radius, height: 2 * radius, background: glow("closest-side", LIME, 0.55 * collapse, 100) }
  return (
    <>
      <div style={{ ...place(960 - radius, 500 - radius), ...light }} />
      <svg width={W} height={H} style={FULL}>
        <g transform={`translate(960 500) scale(${0.4 + 3.2 * collapse})`} opacity={clamp(2 * collapse)}>
          <Key points="-14,-22 24,0 -14,22" color={LIME} rounding={5} />
        </g>
      </svg>
    </>
  )
}
// end of kit

// kit ../overview-kit/take.tsx
const MARK_STROKE = 13
/** Left, top and width. */
const MARK_BARS = [
  [16, 20, 68],
  [16, 43.5, 68],
  [16, 67, 41.4],
]
/**
 * Wide enough for the bars and the play key with its stroke. Mark uses it as the viewBox at three
 * times the size.
 */
const MARK_BOUNDS = { x: 16, y: 20, width: 69, height: 66 }
/**
 * The point within the triangle about which the key is scaled, so it pops out of its own middle
 * and not from the corner of the drawing.
 */
const MARK_PLAY_ORIGIN = { x: MARK_PLAY.x + 0.9 * 0.35 * MARK_PLAY.h, y: MARK_PLAY.cy }
/**
 * Written out from MARK_PLAY: half the height of 22.75 above and below 73.5 gives 62.13 and 84.88,
 * and 0.9 times the height gives the tip at 84.97. Change both together.
 */
const playPath = () => "M64.5 62.13L84.97 73.5L64.5 84.88Z"

/**
 * The bars of the click, of the finished export and of the end card. Button, progress, file card
 * and pointer take their times from these.
 */
const [EXPORT_CLICK, EXPORT_DONE, CLOSING] = [45.5, 46.5, 48]
const FILE: Frame = { left: 580, top: 270, width: 760 }
const BUTTON = { x: 960, y: 850 }

type TakeProps = { b: number; gf: number; total: number; beatSec: number; font: string; file: string; tagline: string }

/**
 * Button, progress and file card follow one another over a live city, and the closing card
 * replaces everything at 48. `total` is the film's last frame, which the progress counts up to.
 */
function ChapterTake({ b, gf, total, beatSec, font, file, tagline }: TakeProps) {
  if (b < 45) return <Slate n={5} s={b - 44} font={font} />
  if (b >= CLOSING) {
    // The last half second stands still, and the player stays on it.
    const drum = total - gf > 15 && b < 50.25 ? kick(b, beatSec) : 0
    return <Closing b={b} drum={drum} font={font} tagline={tagline} />
  }
  // 0 until the export is done, then it shrinks the full picture to the file's frame. The progress
  // panel shows while it is 0, so the two do not overlap.
  const packed = outExpo((b - EXPORT_DONE) / 0.45)
  const stops: Stop[] = [
    [45, 1300, 1020],
    [45.45, BUTTON.x + 60, BUTTON.y + 8],
    [45.7, BUTTON.x + 60, BUTTON.y + 8],
    [46.1, 1200, 1000],
  ]
  return (
    <Desk seed="take" font={font}>
      <Layer opacity={1 - inCubic((b - 47.8) / 0.2)}>
        {packed > 0 && <FileCard b={b} file={file} />}
        <CityWindow frame={mixFrame(WHOLE, FILE, packed)} st={moonlitState(b, beatSec, (b - 45) / 3 - 1.6)} />
        {b < EXPORT_CLICK + 0.1 ? <ExportButton b={b} /> : packed <= 0 && <ExportProgress b={b} total={total} />}
        <Pointer b={b} stops={stops} clicks={[EXPORT_CLICK]} opacity={win(b, 45, 46.1, 0.1, 0.2)} />
        <Tag n={5} font={font} />
      </Layer>
    </Desk>
  )
}

function ExportButton({ b }: { b: number }) {
  const q = outExpo((b - 45) / 0.2)
  // The two translate percentages centre the button on BUTTON whatever its text's width, so the
  // pointer's stops stay right in another language.
  const button: CSSProperties = {
    ...place(BUTTON.x, BUTTON.y),
    padding: "22px 52px",
    borderRadius: 22,
    background: LIME,
    boxShadow: DEEP_SHADOW,
    color: INK,
    fontSize: 48,
    fontWeight: 800,
    opacity: q,
    transform: `translate(-50%, -50%) scale(${b >= EXPORT_CLICK ? 0.93 : lerp(0.8, 1, q)})`,
  }
  return <div style={button}>{TAKE_COPY.button}</div>
}

const CARD_LOOK = { background: "#12201B", boxShadow: `0 0 0 1.5px ${rgba(PAPER, 0.16)}, ${DEEP_SHADOW}` }

function ExportProgress({ b, total }: { b: number; total: number }) {
  // Starts when the button disappears, 0.1 after the click, and is full at 46.4, just before the
  // file card comes.
  const done = inOut((b - EXPORT_CLICK - 0.1) / 0.8)
  return (
    <div
      style={{
        ...place(BUTTON.x - 440, BUTTON.y - 68),
        width: 800,
        padding: "30px 40px",
        borderRadius: 22,
        ...CARD_LOOK,
      }}
    >
      <div style={{ ...ROW, justifyContent: "space-between", fontSize: 32, fontWeight: 700 }}>
        {TAKE_COPY.drawing}
        <span style={{ font: `28px ${MONO}` }}>{`${fourDigits(Math.round(done * total))} / ${fourDigits(total)}`}</span>
      </div>
      <div style={{ marginTop: 22, borderRadius: 5, background: rgba(PAPER, 0.16) }}>
        <div style={{ width: `${100 * done}%`, height: 10, borderRadius: 5, background: LIME }} />
      </div>
    </div>
  )
}

function FileCard({ b, file }: { b: number; file: string }) {
  // 24 pixels wider than the picture on each side, with 190 more in height for the name and the
  // format below it.
  const card = { ...place(FILE.left - 24, FILE.top - 24), width: FILE.width + 48, height: heightOf(FILE) + 190 }
  const below = FILE.top + heightOf(FILE)
  const headline = { ...centred(112), fontSize: 68, fontWeight: 800 }
  return (
    <>
      <Rise text={TAKE_COPY.headline} b={b} at={EXPORT_DONE + 0.1} step={0.03} style={headline} />
      <div style={{ ...card, borderRadius: 36, ...CARD_LOOK }} />
      <div style={{ ...centred(below + 22), fontSize: 52, fontWeight: 800 }}>
        <span style={{ color: LIME }}>✓ </span>
        {file}
      </div>
      <div style={{ ...centred(below + 104), font: `28px ${MONO}`, color: MUTE }}>MP4 · 1920 × 1080 · 30 fps</div>
      <div style={{ ...centred(910), fontSize: 34, color: rgba(PAPER, 0.72), ...risen(outExpo((b - 47) / 0.15), 14) }}>
        {TAKE_COPY.saved}
      </div>
    </>
  )
}

function Closing({ b, drum, font, tagline }: { b: number; drum: number; font: string; tagline: string }) {
  // Bars since the end card began. The mark and the name count from here, while the tagline takes
  // the film's bar 49.
  const s = b - CLOSING
  // Brings in the key after the three bars are under way, and lights the glow behind it with the
  // same value.
  const keyIn = ease((s - 0.45) / 0.2)
  const background = `${glow("34% 52% at 50% 34%", LIME, 0.1 * keyIn, 100)}, ${glow("75% 80%", "#111A1B", 1, 100)}, #07090A`
  const name = { ...centred(520), fontSize: 104, fontWeight: 700, letterSpacing: "-0.015em", lineHeight: 1 }
  const line = { ...centred(684), fontSize: 56, fontWeight: 600, color: rgba(PAPER, 0.86) }
  return (
    <div style={{ ...FULL, background, fontFamily: font, color: PAPER }}>
      <Mark s={s} keyScale={keyIn * (1 + 0.1 * drum)} />
      <div style={{ ...name, ...risen(ease((s - 0.6) / 0.35), 16) }}>{TAKE_COPY.name}</div>
      <Rise text={tagline} b={b} at={49} style={line} accent={TAKE_COPY.taglineAccent} />
    </div>
  )
}

/** Its bars are drawn one after another, and the play key pops in. */
function Mark({ s, keyScale }: { s: number; keyScale: number }) {
  const { x, y, width, height } = MARK_BOUNDS
  const origin = MARK_PLAY_ORIGIN
  const style = place(960 - 1.5 * width, 262)
  return (
    <svg
      width={3 * width}
      height={3 * height}
      viewBox={`${x} ${y} ${width} ${height}`}
      overflow="visible"
      style={style}
    >
      {MARK_BARS.map(([left, top, length], i) => {
        // The bars start 0.08 apart and take 0.3 each, with their full lengths from MARK_BARS.
        const drawn = length * ease((s - 0.08 * i) / 0.3)
        // Not narrower than its height, so the round ends keep their shape; while the drawn length
        // is below that, the opacity grows in its place.
        const bar = { x: left, y: top, width: Math.max(drawn, MARK_STROKE), height: MARK_STROKE, rx: MARK_STROKE / 2 }
        return <rect key={i} {...bar} fill={PAPER} opacity={clamp(drawn / MARK_STROKE)} />
      })}
      <path
        d={playPath()}
        fill={LIME}
        stroke={LIME}
        strokeWidth={PLAY_ROUNDING}
        strokeLinejoin="round"
        transform={`translate(${origin.x} ${origin.y}) scale(${keyScale}) translate(${-origin.x} ${-origin.y})`}
      />
    </svg>
  )
}
// end of kit

export default function OverviewCity(input: SceneInput) {
  const { params, fonts, durationInFrames } = input
  const { b, gf, startFrame, beatSec } = filmClock(input)
  // The fallbacks come from meta, so the form's defaults and the film's cannot differ.
  const text = (key: "sentence" | "prompt" | "file" | "tagline") => textOr(params[key], meta.params[key].default)
  const shared = { b, beatSec, font: fonts.text }
  // Number also accepts a chapter given as text. A missing one counts as 2, and a number without a
  // case is drawn as chapter 2 as well.
  switch (Number(params.chapter ?? 2)) {
    case 3:
      return <ChapterTweak {...shared} sentence={text("sentence")} />
    case 4:
      return <ChapterAgent {...shared} prompt={text("prompt")} />
    case 5: {
      // Takes this scene's end as the film's end, which holds as long as chapter 5 is the last
      // scene.
      const total = startFrame + durationInFrames
      return <ChapterTake {...shared} gf={gf} total={total} file={text("file")} tagline={text("tagline")} />
    }
    default:
      return <ChapterLive {...shared} gf={gf} sentence={text("sentence")} />
  }
}

/** A line whose words come up one after another. */
function Rise({ text, b, at, step = 0.0625, dur = 0.12, style, accent }: RiseProps) {
  // The accent's place in the text as two positions, both -1 when there is none. No word can then
  // end at or before -1, so nothing is coloured.
  const from = accent ? text.indexOf(accent) : -1
  const to = from < 0 ? -1 : from + accent!.length
  return (
    <div style={{ whiteSpace: "pre", ...style }}>
      {piecesOf(text).map(({ piece, index, word }) => {
        // White space stays plain text between the words: inside an inline-block it would collapse
        // or move with a word.
        if (word < 0) return piece
        // A word is coloured when it lies wholly within the accent. For "Write it. Watch it,
        // live." and "live." that is the last word, full stop included.
        const color = index >= from && index + piece.length <= to ? LIME : undefined
        return (
          <span key={index} style={{ ...raised(outExpo((b - at - word * step) / dur)), color }}>
            {piece}
          </span>
        )
      })}
    </div>
  )
}

function ChapterName({ text, s }: { text: string; s: number }) {
  // The card's own bars serve as the time here, so the name starts 0.1 after the card and not at a
  // bar of the film.
  return <Rise text={text} b={s} at={0.1} style={NAME_STYLE} />
}

/**
 * `bars` decides what stands below the unit: undefined gives the note, and a number, even 0, gives
 * the meter, which must not vanish between two beats.
 */
function Stat({ b, at, num, unit, note, font, bars }: StatProps) {
  return (
    <div style={{ fontFamily: font, ...risen(outExpo((b - at) / 0.14), 30) }}>
      <div style={{ fontSize: 156, fontWeight: 800, color: LIME, letterSpacing: "-0.03em", lineHeight: 0.92 }}>
        {num}
      </div>
      <div style={{ marginTop: 12, fontSize: 44, fontWeight: 700, lineHeight: 1.2 }}>{unit}</div>
      {bars === undefined ? (
        <div style={{ marginTop: 10, fontSize: 28, color: rgba(PAPER, 0.62) }}>{note}</div>
      ) : (
        <Meter level={bars} gap={12} />
      )}
    </div>
  )
}
