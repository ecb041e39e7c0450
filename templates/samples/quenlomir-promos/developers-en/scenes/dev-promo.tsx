// The film for developers, English cut. What both languages share stands in ../developers-kit.
import type { SceneInput } from "@quenlomir/scene"

/**
 * Some limits follow from the drawing: two lines because LINES_AT holds two moments, and 21
 * templates because three rows of seven tiles turn into three bars of seven segments. Raising such
 * a number here needs a change in the drawing as well.
 */
export const meta = {
  title: "The film for developers",
  description: "Code becomes a picture, a note becomes an edit, a frame is always the same, and a template is forked.",
  aspects: ["landscape"],
  params: {
    part: "Which part of the film the scene draws: open, ch1, ch2, ch3, ch4 or outro",
    start: "The second of the film at which the scene begins; it keeps the scene on the beat",
    chapters: "The four chapters, {no, title}, for the bar at the top",
    no: { label: "Number on the chapter's title", type: "text", maxLength: 2 },
    title: { label: "Chapter's title", type: "text", maxLength: 18 },
    sub: { label: "Line typed under the title", type: "text", maxLength: 60 },
    lines: { label: "The typed claim", type: "list", max: 2 },
    brand: { label: "Name under the mark", type: "text", maxLength: 24 },
    heads: { label: "Headlines", type: "list", max: 3 },
    libs: { label: "Libraries", type: "list", max: 6 },
    note: { label: "Note on the picture", type: "text", maxLength: 24 },
    agents: { label: "Line about agents", type: "text", maxLength: 90 },
    detNote: { label: "Note under the verdict", type: "text", maxLength: 70 },
    conclusionSub: { label: "Line under the conclusion", type: "text", maxLength: 50 },
    files: { label: "What a video is made of", type: "list", max: 3 },
    templates: { label: "Templates on the wall", type: "list", max: 21 },
    samples: { label: "Line about sample films", type: "text", maxLength: 70 },
    forkName: { label: "Name of the new folder", type: "text", maxLength: 16 },
    forkId: { label: "Number of the forked template", type: "text", maxLength: 3 },
    name: { label: "Name at the end", type: "text", maxLength: 24 },
    tagline: { label: "Tagline", type: "text", maxLength: 50 },
    cta: { label: "Closing note", type: "longtext", maxLength: 140 },
  },
}

/**
 * These values are tied to the length of the English words. At 0.09 s a character, the 23
 * characters of the first claim take 2.07 s and are done at 3.27 s, before the second line starts
 * at 4.8 s; its 25 characters end at 7.05 s, just before the sweep at 7.2 s. The six library tags
 * start at 18 s and follow 0.15 s apart, so the last one starts at 18.75 s, before the dots lift
 * at 19.2 s.
 */
const CUT: Cut = {
  brand: "Sorvane",
  badgeLeft: 226,
  titleSize: 140,
  typeStep: 0.09,
  libsAt: 18,
  climax: { size: 100, pitch: 124, pad: 1450 },
  verdictSize: 76,
  conclusionSize: 132,
  words: {
    preview: "preview",
    points: "24,000 points",
    oneNote: "1 note at",
    backAt: "back at",
    firstRun: "first run",
    secondRun: "second run",
    overlay: "overlay → difference |A − B|",
    verdict: "Pixel-identical",
    source: "This film’s source",
    sourceParts: "storyboard, project, scene code · xz",
    video: "Exported at 720p",
    sliver: "The source is just this sliver",
    scale: "Bars are to scale · measured 2026-12-27",
    yourVideo: "your video",
    editable: "editable",
  },
}

/**
 * One module serves all the scenes: params.part chooses the part that is drawn, and params.start
 * puts the scene's own frames on the clock of the whole film.
 */
export default function Scene(input: SceneInput) {
  return <DeveloperFilm {...input} />
}

// kit copy.ts
const COPY: Copy = {
  chapters: [
    { no: "01", title: "Scenes are code" },
    { no: "02", title: "Point and ask" },
    { no: "03", title: "Same every time" },
    { no: "04", title: "Fork a template" },
  ],
  open: { lines: ["Your agent writes code.", "Now it writes video, too."], brand: "Sorvane" },
  ch1: {
    sub: "frame => picture",
    heads: [
      "A scene is just TSX.",
      "three, p5 and Canvas 2D built in",
      "Your agent writes code.\nYour computer draws it.",
    ],
    libs: ["three", "p5", "Canvas 2D", "SVG", "KaTeX", "@react-three/fiber"],
  },
  ch2: {
    sub: "your note → your agent → the new picture",
    heads: ["Point at it. Say it.", "There it is. Same second."],
    note: "Raise the sun",
    agents: "Claude Code, Codex and others connect over MCP.",
  },
  ch3: {
    sub: "render(1234) === render(1234)",
    heads: ["Same frame, rendered twice", "One 64-second video", "Store code, not video."],
    detNote: "Only the frame number matters: no clock.",
    conclusionSub: "Plays live whenever you watch.",
    files: ["storyboard.json", "scenes/*.tsx"],
  },
  ch4: {
    sub: "list_templates()",
    heads: ["Scene templates, MIT-licensed.", "Fork it. Make it yours."],
    templates: [
      "title-statement",
      "three-points",
      "compare-two",
      "process-steps",
      "semantic-cards",
      "relation-map",
      "metrics-cards",
      "story-illustration",
      "typography-stage",
      "formula-board",
      "mv-lyric-pulse",
      "lineart-sketch",
      "pixel-stage",
      "ink-wash",
      "kinetic-type",
      "chart-motion",
      "timeline-rail",
      "keynote-reveal",
      "map-route",
      "zoom-scale",
      "ui-morph",
    ],
    samples: "Whole sample films can be forked too",
    forkName: "my-intro",
    forkId: "T15",
  },
  outro: {
    name: "Sorvane",
    tagline: "Let your agent write the frames.",
    cta: "This film is a sample in the library.\nFork it, and change a line.",
  },
}
// end of kit

// kit ../developers-kit/cut.tsx
type Chapter = { no: string; title: string }

/** What a storyboard may say otherwise. `heads` are a chapter's headlines. */
type Copy = {
  chapters: Chapter[]
  /**
   * Two lines are drawn, at the two moments of LINES_AT. A missing one becomes an empty line, and
   * a third is ignored.
   */
  open: { lines: string[]; brand: string }
  /**
   * The first two heads are plain headlines; the third is the large claim over the galaxy, and
   * each line break in it starts a line that comes two beats later.
   */
  ch1: { sub: string; heads: string[]; libs: string[] }
  ch2: { sub: string; heads: string[]; note: string; agents: string }
  ch3: { sub: string; heads: string[]; detNote: string; conclusionSub: string; files: string[] }
  /**
   * forkId is a letter and a number counted from 1. The number picks the tile to mark, so it has
   * to agree with the order of templates.
   */
  ch4: { sub: string; heads: string[]; templates: string[]; samples: string; forkName: string; forkId: string }
  /**
   * Without a cta the closing note is drawn as an empty string, as textOr falls back to its own
   * default.
   */
  outro: { name: string; tagline: string; cta?: string }
}

/** Sizes and places that the other script needs changed, and the words inside the drawings. */
type Cut = {
  brand: string
  /**
   * Left edge of the chapter's badge in the top bar. The brand name starts at 104 and is not
   * measured, so a longer name needs a larger value here.
   */
  badgeLeft: number
  titleSize: number
  /** Seconds for each typed character of the opening. */
  typeStep: number
  /** When the names of the libraries appear. */
  libsAt: number
  /**
   * Letter size and distance between the lines of the claim that ends chapter 1, and the width of
   * the dark patch behind it, all in stage pixels.
   */
  climax: { size: number; pitch: number; pad: number }
  verdictSize: number
  conclusionSize: number
  /**
   * A Record over a closed set of keys, so the type checker reports a language that leaves one of
   * them out.
   */
  words: Record<
    | "preview"
    | "points"
    | "oneNote"
    | "backAt"
    | "firstRun"
    | "secondRun"
    | "overlay"
    | "verdict"
    | "source"
    | "sourceParts"
    | "video"
    | "sliver"
    | "scale"
    | "yourVideo"
    | "editable",
    string
  >
}

/** What every part of the film is drawn from. */
type PartArgs = {
  /**
   * Seconds since the start of the film, not of the scene. All the times in T1 to T5 and
   * CHAPTER_STARTS are on this clock.
   */
  g: number
  /**
   * Size of the stage in its own units, at least 1920 by 1080. The whole stage is scaled to the
   * real frame afterwards, so fixed positions can be used here.
   */
  W: number
  H: number
  pal: Pal
  font: string
  /**
   * The scene's params as they came in, of unknown type. They are read through textOr and listOr,
   * which supply the film's own words.
   */
  props: Readonly<Record<string, unknown>>
}

/**
 * Only null and undefined fall back to the film's own words; a number such as 0 is kept and
 * becomes "0".
 */
const textOr = (value: unknown, own = "") => String(value ?? own)
/**
 * A given list replaces the own one as a whole and is not filled up, even if it is shorter. An
 * entry such as heads[2] may therefore be undefined, and those who read it have to allow for that.
 */
const listOr = (value: unknown, own: readonly string[]) => (Array.isArray(value) ? value.map(String) : own)
// end of kit

// kit ../developers-kit/clock.tsx
import { clamp, type Theme } from "@quenlomir/scene"
import type { CSSProperties } from "react"

/**
 * Seconds per beat, which makes 100 beats a minute. The chapters begin on whole beats: 9.6 s is
 * beat 16, 26.4 s is beat 44 and 48 s is beat 80.
 */
const BEAT = 0.6
/** Where the four chapters begin, and where the last one ends. */
const CHAPTER_STARTS = [9.6, 26.4, 36, 48, 57.6]
/** How long a chapter's title stands before it makes room. */
const IDENT_OUT = 1.8

/** From 0 to 1 within a beat; a frame that falls on a beat belongs to it, whatever its second is rounded to. */
const beatPhase = (g: number) => (((g / BEAT + 1e-6) % 1) + 1) % 1
/** 1 on every beat of the drum, and gone before the next. */
const kick = (g: number) => Math.exp((-beatPhase(g) * BEAT) / 0.13)
/**
 * Blinks the cursors in time with the music: on for 0.3 s, off for 0.3 s. It depends on g alone,
 * so a frame drawn again shows the same cursor.
 */
const isFirstHalf = (g: number) => beatPhase(g) < 0.5

/**
 * t is not limited. A value past 1 runs on beyond b, as the light strip in Ident does in its last
 * moments, so callers that need an end stop bring t into range themselves.
 */
const lerp = (a: number, b: number, t: number) => a + (b - a) * t
/**
 * Fast at first, then settling: half of the time gives 1 - 2^-5, about 0.97. It limits x itself
 * and returns exactly 0 and 1 at the ends, which the code relies on where it leaves out an element
 * at 0 or takes the typing cursor away at 1.
 */
const outExpo = (x: number) => (x <= 0 ? 0 : x >= 1 ? 1 : 1 - 2 ** (-10 * x))
/**
 * Slow at both ends and limited to 0 to 1: 0.25 gives 0.0625, 0.5 gives 0.5 and 0.75 gives 0.9375.
 */
function inOut(x: number): number {
  const t = clamp(x)
  return t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2
}

/**
 * The share of a stretch of time that has passed, held at 0 before it and at 1 after it. For a
 * start of 8.35 and a length of 0.5, second 8.6 gives 0.5. The length must not be 0.
 */
const win = (t: number, start: number, length: number) => clamp((t - start) / length)
/** Comes within `fadeIn` seconds after the start, and goes within `fadeOut` before the end. */
const span = (t: number, start: number, end: number, fadeIn: number, fadeOut: number) =>
  Math.min(win(t, start, fadeIn), clamp((end - t) / fadeOut))

/** How many characters stand there once a share of the text is typed. */
const typed = (share: number, length: number) => Math.floor(clamp(share) * length + 1e-6)

/**
 * Red, green and blue from 0 to 255, as in the hex colours. After mix they may be fractions; css
 * rounds them only when the string is made.
 */
type RGB = readonly number[]
type Pal = Record<"bg" | "deep" | "panel" | "line" | "dim" | "muted" | "text" | "accent" | "ink", RGB>

/**
 * Works channel by channel on the sRGB numbers, with t = 0 giving a and t = 1 giving b.
 */
const mix = (a: RGB, b: RGB, t: number): RGB => a.map((channel, i) => lerp(channel, b[i], t))
const css = (color: RGB, alpha = 1) =>
  `rgba(${color.map(channel => Math.round(channel)).join(",")},${+alpha.toFixed(4)})`

/**
 * Expects colours as # and six hex digits, read in pairs from places 1, 3 and 5: #15241E gives 21,
 * 36, 30. A three-digit colour would end in NaN. The tones for panels and lines are mixed from
 * background towards text, so they keep their contrast in a light theme as in a dark one.
 */
function palette({ background, accent, text, muted }: Theme): Pal {
  const rgb = (hex: string) => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16))
  const [bg, paper, grey] = [rgb(background), rgb(text), rgb(muted)]
  const tone = (share: number) => mix(bg, paper, share)
  const panels = { bg, deep: tone(0.006), panel: tone(0.085), line: tone(0.2), ink: bg }
  return { ...panels, dim: mix(bg, grey, 0.62), muted: grey, text: paper, accent: rgb(accent) }
}

/**
 * Two decimals are enough for a drawing and keep the path strings short; the plus sign turns the
 * text back into a number, which drops trailing zeros.
 */
const n2 = (value: number) => +value.toFixed(2)

const place = (left: number, top: number): CSSProperties => ({ position: "absolute", left, top })
const FULL: CSSProperties = { position: "absolute", inset: 0 }
/** One line in the middle of the frame. */
const centred = (top: number): CSSProperties => ({
  position: "absolute",
  insetInline: 0,
  top,
  textAlign: "center",
  whiteSpace: "pre",
})
// end of kit

// kit ../developers-kit/code.tsx
/** Each system has one of these, and a character of all of them is 0.602 em wide. */
const MONO = 'Menlo, "DejaVu Sans Mono", "Lucida Console", "Noto Sans CJK SC", "Microsoft YaHei", monospace'
/**
 * The ranges of characters that take a full em, mainly Chinese, Japanese and Korean ones and
 * full-width signs. There is no g flag, so test() keeps no position between calls.
 */
const WIDE = /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60\uffe0-\uffe6]/

/** What a character takes of its size. */
const cw = (char: string) => (WIDE.test(char) ? 1 : 0.602)
/**
 * Adds up fixed widths instead of measuring, so marks and cursors can be placed while rendering.
 * Spreading the string counts a surrogate pair as one character. Ten Latin characters make 6.02
 * em, which is right only in the MONO fonts.
 */
const emWidth = (text: string) => [...text].reduce((sum, char) => sum + cw(char), 0)

/**
 * These words go into TOKEN as alternatives, with word boundaries around them, so "format" is not
 * taken for "for".
 */
const KEYWORDS = "const|let|return|export|default|function|import|from|for|of|if|new|type"
/**
 * The first alternative that fits wins, so the order matters. A comment comes before the signs
 * that make it up, a string swallows any // inside it, and keywords come before names. The last
 * group takes any single character, so a line is covered without gaps. The g flag is needed by
 * matchAll, and u by \p{L}.
 */
const TOKEN = new RegExp(
  [
    String.raw`(?<comment>\/\/.*)`,
    '(?<string>"[^"]*"|“[^”]*”|`[^`]*`)',
    String.raw`(?<tag><\/?[A-Za-z][\w.]*|\/>)`,
    `(?<keyword>\\b(?:${KEYWORDS})\\b)`,
    String.raw`(?<number>\b\d[\w.]*)`,
    String.raw`(?<name>[\p{L}\w$]+|\s+)`,
    "(?<sign>.)",
  ].join("|"),
  "gu",
)

/**
 * Just one of the named groups is defined in each match, and its name is the kind of the token.
 * The texts put together give the line again, which keeps the colours in step with the characters.
 */
const tokenize = (line: string) =>
  [...line.matchAll(TOKEN)].map(({ 0: text, groups = {} }) => ({
    text,
    kind: Object.keys(groups).find(kind => groups[kind] !== undefined)!,
  }))

/**
 * Names, spaces and any kind not listed here take the plain text colour through the last return.
 */
function tokenTone(kind: string, pal: Pal): RGB {
  if (kind === "comment") return pal.muted
  if (kind === "string" || kind === "number") return pal.accent
  if (kind === "keyword") return mix(pal.accent, pal.muted, 0.55)
  if (kind === "sign") return mix(pal.text, pal.muted, 0.7)
  return kind === "tag" ? mix(pal.text, pal.accent, 0.45) : pal.text
}

const tokColor = (kind: string, pal: Pal) => css(tokenTone(kind, pal))

/** One colour for each character. */
const wallColors = (line: string, pal: Pal): RGB[] =>
  tokenize(line).flatMap(({ text, kind }) => [...text].map(() => tokenTone(kind, pal)))

/**
 * White space has to be kept as it is: the code is indented with spaces, and emWidth counts each
 * of them at full width.
 */
const mono = (size: number): CSSProperties => ({ fontFamily: MONO, fontSize: size, whiteSpace: "pre" })

/**
 * x and y are the upper left corner of the text; the gutter hangs 2.3 times the size to the left
 * of it.
 */
type CodeLineProps = {
  text: string
  x: number
  y: number
  size: number
  pal: Pal
  /** The share of the line that stands there. */
  reveal?: number
  gutter?: string | number
  gutterColor?: string
  /** The part of the text that is marked. */
  mark?: string
  /**
   * From 0 to 1. It drives both the tint and the ring of the mark, so that they fade together.
   */
  markAmount?: number
  opacity?: number
}

/**
 * Draws one line of code from absolute positions, with its gutter, an optional mark and a typing
 * cursor. The share in reveal comes from the caller's clock; nothing is kept here between frames.
 */
function CodeLine({ text, x, y, size, pal, reveal = 1, mark, markAmount = 0, opacity = 1, ...rest }: CodeLineProps) {
  const type = { ...mono(size), lineHeight: 1, opacity }
  const gutter = { ...place(x - 2.3 * size, y), ...type, color: rest.gutterColor ?? css(pal.dim) }
  // Before the line is typed, its number already stands there at half strength, so the editor does
  // not look empty and the gutter does not jump.
  if (reveal <= 0) return <div style={{ ...gutter, opacity: opacity / 2 }}>{rest.gutter}</div>

  // The first place where the marked text occurs. If it does not occur, -1 keeps the mark from
  // being drawn at all.
  const at = mark ? text.indexOf(mark) : -1
  const ring = `0 0 0 ${1.5 * markAmount}px ${css(pal.accent, 0.7 * markAmount)}`
  const box = { height: 1.44 * size, borderRadius: 5, background: css(pal.accent, 0.22 * markAmount), boxShadow: ring }
  // While typing, the text is laid out whole and cut from the right, and the cursor is put at the
  // same share of the computed width. With 40 Latin characters at size 25 and a reveal of 0.5,
  // that is 40 · 0.602 · 25 · 0.5 = 301 px, plus 3 px of air. The cut is looser above and below,
  // so that tall letters and tails are not clipped.
  const isTyping = reveal < 1
  return (
    <>
      <div style={{ ...gutter, width: 1.6 * size, textAlign: "right" }}>{rest.gutter}</div>
      {mark && at >= 0 && markAmount > 0 && (
        <div
          style={{
            ...place(x + emWidth(text.slice(0, at)) * size - 4, y - 0.22 * size),
            ...box,
            width: emWidth(mark) * size + 8,
            opacity,
          }}
        />
      )}
      <div
        style={{
          ...place(x, y),
          ...type,
          clipPath: isTyping ? `inset(-20% ${100 * (1 - clamp(reveal))}% -20% 0)` : undefined,
        }}
      >
        {tokenize(text).map(({ text: token, kind }, i) => (
          <span key={i} style={{ color: tokColor(kind, pal) }}>
            {token}
          </span>
        ))}
      </div>
      {isTyping && (
        <div
          style={{
            ...place(x + emWidth(text) * size * reveal + 3, y - 0.12 * size),
            width: 0.55 * size,
            height: 1.24 * size,
            background: css(pal.accent),
            opacity,
          }}
        />
      )}
    </>
  )
}
// end of kit

// kit ../developers-kit/mark.tsx
const MARK_STROKE = 13
/** Left, top and width of each bar. */
const MARK_BARS = [
  [16, 20, 68],
  [16, 43.5, 68],
  [16, 67, 41.4],
]
/**
 * The play key is a triangle with an upright left edge at x, its tip to the right, and cy halfway
 * up.
 */
const MARK_PLAY = { x: 64.5, cy: 73.5, h: 22.75 }
/**
 * The box, in the mark's own units, from which its place and scale are reckoned. The first bar
 * starts in its upper left corner at (16, 20). A mark 300 px high has a scale of 300 / 66, about
 * 4.55.
 */
const MARK_BOUNDS = { x: 16, y: 20, width: 69, height: 66 }
/**
 * Width of the stroke drawn around the triangle. With round joins it gives the key its soft
 * corners, and half of it sticks out on each side.
 */
const PLAY_ROUNDING = 2.73
const PLAY_LENGTH = 0.9 * MARK_PLAY.h
/**
 * The point about which the key grows. It lies 0.35 of the length from the upright edge, close to
 * the triangle's centroid at one third, so the key does not seem to slide while it swells.
 */
const PLAY_ORIGIN = { x: MARK_PLAY.x + 0.35 * PLAY_LENGTH, y: MARK_PLAY.cy }

const playPath = () => {
  const { x, cy, h } = MARK_PLAY
  return `M${x} ${n2(cy - h / 2)}L${n2(x + PLAY_LENGTH)} ${cy}L${x} ${n2(cy + h / 2)}Z`
}

/**
 * The radius is held to half of the shorter side. A bar of 13 by 13 with a radius of 6.5 is thus a
 * circle, which is how a growing bar can begin as a dot. The path runs clockwise from the upper
 * left.
 */
function roundedRect(x: number, y: number, w: number, h: number, r: number): string {
  const q = Math.min(r, w / 2, h / 2)
  const arc = (toX: number, toY: number) => `A${n2(q)} ${n2(q)} 0 0 1 ${n2(toX)} ${n2(toY)}`
  const top = `M${n2(x + q)} ${n2(y)}H${n2(x + w - q)}${arc(x + w, y + q)}V${n2(y + h - q)}`
  return `${top}${arc(x + w - q, y + h)}H${n2(x + q)}${arc(x, y + h - q)}V${n2(y + q)}${arc(x + q, y)}Z`
}

/** 1 in a bar, 2 in the play key, else 0. */
function markHit(mx: number, my: number): 0 | 1 | 2 {
  // A bar is a line with round ends: a point is inside if it is no farther than r from the bar's
  // axis. For the first bar the axis runs from (22.5, 26.5) to (77.5, 26.5), so the corner (16,
  // 20) is 9.2 away and outside, as the rounding wants.
  const r = MARK_STROKE / 2
  for (const [x, y, width] of MARK_BARS) {
    if ((mx - clamp(mx, x + r, x + width - r)) ** 2 + (my - y - r) ** 2 <= r * r) return 1
  }
  const { x, cy, h } = MARK_PLAY
  const pad = PLAY_ROUNDING / 2
  // Half the height of the key at this x: the full h / 2 at the upright edge, and 0 at the tip.
  // The pad adds the part of the stroke that lies outside the triangle.
  const half = (h / 2) * (1 - (mx - x) / PLAY_LENGTH)
  return mx >= x - pad && mx <= x + PLAY_LENGTH + pad && Math.abs(my - cy) <= half + pad ? 2 : 0
}

type MarkProps = {
  left: number
  top: number
  /**
   * Height in pixels of the whole MARK_BOUNDS box. The width follows from it as 69 / 66.
   */
  height: number
  pal: Pal
  /** How far each bar has grown. */
  bars?: number[]
  /** The size of the play key. */
  play?: number
  barColor?: string
  glow?: number
  opacity?: number
}

/**
 * Draws the mark as one SVG in its own units. The viewBox does the scaling, and overflow stays
 * visible because the stroke and the glow of the key reach beyond the box.
 */
function Mark({ left, top, height, pal, bars = [], play = 1, barColor, glow = 0, opacity = 1 }: MarkProps) {
  const { x, y, width, height: tall } = MARK_BOUNDS
  const scale = height / tall
  // SVG applies these from right to left: the origin is moved to 0, scaled there and moved back.
  // The glow sits inside the grown group, so its 1.5 multiplies the key's own size.
  const grownBy = (factor: number) =>
    `translate(${PLAY_ORIGIN.x} ${PLAY_ORIGIN.y}) scale(${factor}) translate(${-PLAY_ORIGIN.x} ${-PLAY_ORIGIN.y})`
  return (
    <svg
      width={width * scale}
      height={height}
      viewBox={`${x} ${y} ${width} ${tall}`}
      style={{ ...place(left, top), overflow: "visible", opacity }}
    >
      {MARK_BARS.map(([barX, barY, barWidth], i) => {
        // A bar without a value counts as fully grown, so the empty default list gives the
        // finished mark.
        const grown = clamp(bars[i] ?? 1)
        if (!grown) return null
        // Never shorter than the stroke is wide, so a bar appears as a dot and then stretches to
        // the right. Its opacity is full after a third of the growth.
        const d = roundedRect(barX, barY, Math.max(MARK_STROKE, barWidth * grown), MARK_STROKE, MARK_STROKE / 2)
        return <path key={i} d={d} fill={barColor ?? css(pal.text)} opacity={Math.min(1, 3 * grown)} />
      })}
      {play > 0 && (
        <g transform={grownBy(play)} fill={css(pal.accent)}>
          {glow > 0 && (
            <path
              d={playPath()}
              transform={grownBy(1.5)}
              opacity={0.35 * glow}
              style={{ filter: `blur(${3 * glow}px)` }}
            />
          )}
          <path d={playPath()} stroke={css(pal.accent)} strokeWidth={PLAY_ROUNDING} strokeLinejoin="round" />
        </g>
      )}
    </svg>
  )
}
// end of kit

// kit ../developers-kit/furniture.tsx
import { type ReactNode, useMemo } from "react"

/** A size at which each line of a text keeps to its room; a capital is about 0.62 em wide. */
function fitted(size: number, text: string, room: number): number {
  // An estimate in em, kept a little wide for full-width characters, and based on cw so that both
  // tell wide characters apart in the same way.
  const em = (line: string) => [...line].reduce((sum, char) => sum + (cw(char) === 1 ? 1.02 : 0.58), 0)
  // The widest line decides for all of them, and the size asked for is never exceeded. A title of
  // 15 Latin letters is 8.7 em: 1230 / 8.7 is about 141, so 140 stands. With 18 letters it shrinks
  // to about 118. An empty text divides by 0, gives Infinity, and keeps its size.
  return Math.min(size, room / Math.max(...text.split("\n").map(em)))
}

/**
 * The last backdrop that was computed. It does not depend on the time, so a scene computes its
 * pixels once and then reuses them for each frame.
 */
let ground: { key: string; pixels: ImageData } | undefined

/** Lighter in the middle, with a faint grid of dots; noise of less than a level keeps it free of bands. */
function backdropPixels(W: number, H: number, pal: Pal): ImageData {
  // All that the picture depends on goes into the key, so a change of size or theme makes a new
  // one.
  const key = JSON.stringify([W, H, pal])
  if (ground?.key === key) return ground.pixels
  const pixels = new ImageData(W, H)
  const light = mix(pal.bg, pal.panel, 0.8)
  for (let y = 0, at = 0; y < H; y++) {
    for (let x = 0; x < W; x++, at += 4) {
      // The squared distance from a point slightly above the middle, in an ellipse of 0.62 W by
      // 0.7 H. At 1 and beyond, the light is 0 and the plain background remains.
      const away = ((x / W - 0.5) / 0.62) ** 2 + ((y / H - 0.46) / 0.7) ** 2
      const lit = Math.max(0, 1 - away) ** 1.5
      const isDot = x % 48 < 2 && y % 48 < 2
      // Computed from x and y instead of drawn at random, so that the same frame gives the same
      // pixels. It lies from 0 to just under 1.
      const noise = ((x * 7919 + y * 104729 + ((x * y) % 613) * 31) % 97) / 97
      for (let c = 0; c < 3; c++) {
        const level = lerp(pal.bg[c], light[c], lit)
        // The pixel array rounds to whole levels, and the noise decides which way: a level of 21.3
        // becomes 21 where the noise is under 0.2 and 22 where it is more. A smooth slope is
        // broken up in this way instead of showing steps.
        pixels.data[at + c] = (isDot ? lerp(level, pal.line[c], 0.3 + 0.3 * lit) : level) + noise
      }
      pixels.data[at + 3] = 255
    }
  }
  ground = { key, pixels }
  return pixels
}

function Backdrop({ pal, W, H }: { pal: Pal; W: number; H: number }) {
  // React calls a ref function that is new in each render again each time, first with null and
  // then with the canvas. That is what repaints it, and why null has to be allowed for.
  const draw = (canvas: HTMLCanvasElement | null) => {
    canvas?.getContext("2d")?.putImageData(backdropPixels(W, H, pal), 0, 0)
  }
  return <canvas ref={draw} width={W} height={H} style={FULL} />
}

/** Takes no room, so that a line stays where it is when the cursor leaves it. */
function Cursor({ pal, isShown = true }: { pal: Pal; isShown?: boolean }) {
  return (
    <span style={{ position: "absolute", color: css(pal.accent), fontFamily: MONO, opacity: Number(isShown) }}>▍</span>
  )
}

type IdentProps = { g: number; at: number; no: string; title: string; sub: string; pal: Pal; font: string }

/** The title with which a chapter opens; it leaves towards the chapter's name in the bar. */
function Ident({ g, at, no, title, sub, pal, font }: IdentProps) {
  // Seconds since the chapter began. The title starts to leave at 1.8 s and is gone at 2.22 s, so
  // nothing is lost when the component returns null after 2.3 s.
  const t = g - at
  if (t < 0 || t > IDENT_OUT + 0.5) return null
  // The added 0.35 is a head start: on the chapter's first frame the number is already at 0.91, so
  // the cut does not land on an empty picture. The scan line gets 0.15 for the same reason.
  const number = outExpo(0.35 + t / 0.42)
  const rise = outExpo((t - 0.08) / 0.45)
  const scan = outExpo(0.15 + t / 0.7)
  const out = inOut(win(t, IDENT_OUT, 0.42))
  // The line under the title is typed between 0.45 s and 0.95 s. The small addition keeps a full
  // share from being floored to one letter less.
  const letters = Math.floor(clamp((t - 0.45) / 0.5) * [...sub].length + 0.001)
  const { accent, muted, line, text } = pal
  const sweep = `transparent, ${css(accent, 0.16)} 70%, ${css(accent, 0.5)} 96%, ${css(accent, 0)}`
  const giant = { color: "transparent", WebkitTextStroke: `2px ${css(line, 0.9)}`, letterSpacing: "-0.04em" }
  const glow = `0 0 ${30 + 30 * kick(g)}px ${css(accent, 0.28)}`
  // Uncovers the number from left to right. The right inset goes from 100% at 0 to -80px at 1, and
  // the other sides stay at -80px, so that the glow outside the letters is not cut off.
  const uncovered = `inset(-80px calc(${100 * (1 - number)}% - ${80 * number}px) -80px -80px)`
  return (
    <div style={{ ...FULL, opacity: 1 - out }}>
      {t < 0.4 && (
        <div
          style={{
            ...place(0, lerp(-160, 1080, t / 0.38) - 80),
            width: "100%",
            height: 160,
            background: `linear-gradient(${sweep})`,
          }}
        />
      )}
      <div
        style={{
          position: "absolute",
          right: 40 - 30 * t,
          top: 60,
          ...mono(820),
          fontWeight: 700,
          lineHeight: 1,
          ...giant,
          opacity: number,
        }}
      >
        {no}
      </div>
      <div
        style={{
          ...place(150, 300),
          transformOrigin: "0 0",
          transform: `translate(${-60 * out}px, ${-160 * out}px) scale(${1 - 0.55 * out})`,
        }}
      >
        <div style={{ ...mono(26), letterSpacing: "0.3em", color: css(muted), opacity: number, marginBottom: 6 }}>
          {`// CHAPTER ${no}`}
        </div>
        <div style={{ display: "flex", alignItems: "baseline", gap: 54, lineHeight: 1, whiteSpace: "pre" }}>
          <div
            style={{
              ...mono(250),
              fontWeight: 700,
              letterSpacing: "-0.03em",
              color: css(accent),
              textShadow: glow,
              clipPath: uncovered,
            }}
          >
            {no}
          </div>
          {/* Its own lower edge, with room for the tails of letters. */}
          <div style={{ clipPath: "inset(-0.3em -1em -0.16em)", fontSize: fitted(CUT.titleSize, title, 1230) }}>
            <div
              style={{
                fontFamily: font,
                fontWeight: 900,
                letterSpacing: "0.01em",
                color: css(text),
                opacity: rise,
                transform: `translateY(${70 * (1 - rise)}px)`,
              }}
            >
              {title}
            </div>
          </div>
        </div>
        <div
          style={{
            position: "relative",
            width: 1620 * scan,
            height: 3,
            marginTop: 34,
            background: `linear-gradient(90deg, ${css(accent, 0.15)}, ${css(accent)})`,
          }}
        >
          {scan < 1 && (
            <div
              style={{
                position: "absolute",
                right: -4,
                top: -9,
                width: 8,
                height: 21,
                borderRadius: 4,
                background: css(accent),
                boxShadow: `0 0 26px ${css(accent, 0.9)}`,
              }}
            />
          )}
        </div>
        <div style={{ ...mono(36), marginTop: 30, color: css(muted), opacity: win(t, 0.45, 0.3) }}>
          {[...sub].slice(0, letters).join("")}
          <Cursor pal={pal} isShown={letters < [...sub].length || isFirstHalf(g)} />
        </div>
      </div>
    </div>
  )
}

type HudProps = {
  g: number
  pal: Pal
  font: string
  chapterIndex: number
  chapters: readonly Chapter[]
  /**
   * The frame of the whole film, shown as the counter on the right, so it runs on from scene to
   * scene.
   */
  frame: number
  opacity: number
}

function Hud({ g, pal, font, chapterIndex, chapters, frame, opacity }: HudProps) {
  if (opacity <= 0) return null
  // May be undefined if the storyboard brings fewer chapters; the badge is then left out and the
  // rest of the bar still stands.
  const current = chapters[chapterIndex]
  // Comes in as the big title flies towards this place: in chapter 1 from 11.5 s, 0.1 s after the
  // title starts to leave, until 11.8 s.
  const badge = clamp((g - CHAPTER_STARTS[chapterIndex] - IDENT_OUT - 0.1) / 0.3)
  const name = { fontFamily: font, fontSize: 21, fontWeight: 600, letterSpacing: "0.04em", color: css(pal.muted) }
  return (
    <div style={{ ...FULL, opacity, whiteSpace: "pre" }}>
      <Mark left={64} top={42} height={24} pal={pal} />
      <div style={{ ...place(104, 41), ...name, lineHeight: "26px" }}>{CUT.brand}</div>
      {current && (
        <div
          style={{
            ...place(CUT.badgeLeft, 40),
            display: "flex",
            alignItems: "baseline",
            gap: 12,
            lineHeight: "28px",
            opacity: badge,
            transform: `translateX(${-16 * (1 - badge)}px)`,
          }}
        >
          <span style={{ ...mono(21), color: css(pal.dim) }}>/</span>
          <span style={{ ...mono(22), fontWeight: 700, color: css(pal.accent) }}>{current.no}</span>
          <span style={{ fontFamily: font, fontSize: 22, fontWeight: 700, color: css(pal.text) }}>{current.title}</span>
        </div>
      )}
      <div
        style={{
          position: "absolute",
          right: 64,
          top: 42,
          display: "flex",
          alignItems: "center",
          gap: 22,
          ...mono(19),
          lineHeight: 1.1,
        }}
      >
        {chapters.map(({ no }, i) => {
          // The share of chapter i that has passed, 0 before it and 1 after it. A fifth chapter
          // has no end in CHAPTER_STARTS, so its sum is NaN, and || 0 is there to draw that as an
          // empty bar.
          const share = clamp((g - CHAPTER_STARTS[i]) / (CHAPTER_STARTS[i + 1] - CHAPTER_STARTS[i])) || 0
          const isCurrent = i === chapterIndex
          const color = css(isCurrent ? pal.accent : share >= 1 ? pal.muted : pal.dim)
          return (
            <div key={i} style={{ color, fontWeight: isCurrent ? 700 : 400 }}>
              {no}
              <div style={{ width: 46, height: 3, marginTop: 6, background: css(pal.line) }}>
                <div style={{ width: 46 * share, height: 3, background: css(isCurrent ? pal.accent : pal.muted) }} />
              </div>
            </div>
          )
        })}
        <span style={{ marginLeft: 14, color: css(pal.muted), fontVariantNumeric: "tabular-nums" }}>
          {`f ${String(frame).padStart(4, "0")}`}
        </span>
      </div>
    </div>
  )
}

type HeadlineProps = {
  g: number
  at: number
  /**
   * The second at which the headline is gone, not the one at which it starts to go. Two headlines
   * in the same place may therefore share this moment.
   */
  until: number
  text?: string
  x?: number
  y: number
  size: number
  pal: Pal
  font: string
  color?: string
  align?: "left" | "center"
  weight?: number
  sub?: string
  subColor?: string
  subFont?: string
}

/**
 * Shows one headline from at to until, on the clock of the film. All its motion is worked out from
 * g, so it can be entered at any frame.
 */
function Headline({ g, at, until, text = "", x = 0, y, size, pal, font, align = "left", ...rest }: HeadlineProps) {
  const { color = css(pal.text), weight = 900, sub, subColor = css(pal.muted), subFont } = rest
  // Fades in over 0.32 s and out over the last 0.22 s before until. As opacity is 0 at both ends,
  // the next headline can start at this one's end without lying over it.
  const opacity = span(g, at, until, 0.32, 0.22)
  if (opacity <= 0) return null
  // Rises the last 48 px into place, and leaves by another 24 px upwards during the same 0.22 s in
  // which it fades.
  const offset = 48 * (1 - outExpo((g - at) / 0.5)) - 24 * outExpo((g - until + 0.22) / 0.22)
  const fontSize = fitted(size, text, 1720)
  const type = { fontFamily: font, fontWeight: weight, fontSize, lineHeight: 1.12, letterSpacing: "0.005em" }
  // Reckoned from size and not from fontSize, so the line below keeps its size when a long
  // headline is shrunk to fit.
  const subline = { marginTop: 0.22 * size, fontFamily: subFont, fontSize: (subFont ? 0.3 : 0.34) * size }
  return (
    <div
      style={{
        ...(align === "center" ? centred(y) : place(x, y)),
        ...type,
        whiteSpace: "pre",
        color,
        opacity,
        transform: `translateY(${offset}px)`,
      }}
    >
      {text}
      {sub && <div style={{ ...subline, fontWeight: 500, color: subColor }}>{sub}</div>}
    </div>
  )
}

type PaneProps = {
  x: number
  y: number
  w: number
  h: number
  title: string
  pal: Pal
  opacity?: number
  right?: string
  glow?: number
  /**
   * The colour of the window as a channel list, since css adds the transparency; the panel tone is
   * taken without it.
   */
  bg?: RGB
  children?: ReactNode
}

/** An editor's window; what it holds is placed from its upper left corner. */
function Pane({ x, y, w, h, title, pal, opacity = 1, right, glow = 0, bg = pal.panel, children }: PaneProps) {
  const shadows = [`0 0 0 1.5px ${css(pal.line)}`, "0 30px 80px rgba(0,0,0,0.35)"]
  if (glow > 0) shadows.push(`0 0 ${60 * glow}px ${css(pal.accent, 0.25 * glow)}`)
  const box = { width: w, height: h, borderRadius: 18, background: css(bg, 0.94), boxShadow: shadows.join() }
  const label = { ...mono(19), lineHeight: 1.1, color: css(pal.muted) }
  const bar = { background: css(pal.deep, 0.5), borderBottom: `1.5px solid ${css(pal.line)}` }
  // The children come first and the title bar after them, so whatever reaches into the upper 48 px
  // is covered by the bar. Positions inside count from the window's corner and have to leave room
  // for it.
  return (
    <div style={{ ...place(x, y), ...box, opacity, overflow: "hidden" }}>
      {children}
      <div style={{ ...place(0, 0), width: w, height: 48, boxSizing: "border-box", ...bar }} />
      {[22, 46, 70].map((left, i) => {
        const background = i === 2 ? css(pal.accent, 0.9) : css(pal.dim, 0.7)
        return <div key={left} style={{ ...place(left, 17), width: 14, height: 14, borderRadius: 7, background }} />
      })}
      <div style={{ ...place(110, 15), ...label }}>{title}</div>
      <div style={{ position: "absolute", right: 22, top: 15, ...label }}>{right}</div>
    </div>
  )
}

type SunflowerProps = {
  n: number
  rotDeg: number
  /**
   * Width and height in pixels of a square that shows 120 units. With 2000 dots the outermost lies
   * 1.3 · √1999, about 58 units from the middle, and so just fits.
   */
  size: number
  pal: Pal
  /** Its middle. */
  x: number
  y: number
  /** Every so manieth dot has the accent; all of them without it. */
  accentEvery?: number
  opacity?: number
  /** Draws the dots together, or apart. */
  grow?: number
}

/** Dot i lies 1.3·√i from the middle, each 137.5 degrees further: what the code of chapter 1 draws. */
function Sunflower({ n, rotDeg, size, pal, x, y, accentEvery = 0, opacity = 1, grow = 1 }: SunflowerProps) {
  // Made into strings here so that the memo below can compare them. The palette is a new object in
  // each render and would make it useless as a dependency.
  const [accent, other] = [css(pal.accent), css(pal.text, 0.92)]
  // With a fixed angle, the thousands of circles are built once and kept. Where rotDeg changes
  // with the time, they are built anew for each frame.
  const dots = useMemo(() => {
    return Array.from({ length: n }, (_, i) => {
      const [angle, r] = [((137.5 * i + rotDeg) * Math.PI) / 180, 1.3 * Math.sqrt(i) * grow]
      const fill = !accentEvery || i % accentEvery === 0 ? accent : other
      return <circle key={i} cx={n2(r * Math.cos(angle))} cy={n2(r * Math.sin(angle))} r={1} fill={fill} />
    })
  }, [n, rotDeg, grow, accentEvery, accent, other])
  return (
    <svg
      width={size}
      height={size}
      viewBox="-60 -60 120 120"
      style={{ ...place(x - size / 2, y - size / 2), overflow: "visible", opacity }}
    >
      {dots}
    </svg>
  )
}
// end of kit

// kit ../developers-kit/wall.tsx
// The code behind the opening: the lines of this very film that draw its dots, its mark and its clock.

const WALL = [
  "export default function Scene({ frame, fps, theme, params }: SceneInput) { const g = Number(params.start) + frame / fps; return <Film g={g} pal={palette(theme)} /> }",
  "const outExpo = x => (x <= 0 ? 0 : x >= 1 ? 1 : 1 - 2 ** (-10 * x)); const kick = g => Math.exp(-((g / BEAT) % 1) * BEAT / 0.13) // the drum",
  "for (let i = 0; i < 24000; i++) { particle(i, g, out); position.set(out.slice(0, 3), 3 * i); alpha[i] = out[4] * fade; size[i] = out[5] }",
  '<svg viewBox="-60 -60 120 120">{dots.map(i => <circle key={i} r={1} cx={1.3 * Math.sqrt(i)} style={{ rotate: 137.5 * i + frame / 2 + "deg" }} />)}</svg>',
  "const [z, turn] = [1 - (2 * i + 1) / 24000, i * GOLD]; const s = Math.sqrt(1 - z * z); return [R * s * Math.cos(turn), -R * s * Math.sin(turn), R * z]",
  "function markHit(x, y) { for (const [left, top, width] of MARK_BARS) if (near(x, y, left, top, width) <= STROKE / 2) return 1; return inPlayKey(x, y) ? 2 : 0 }",
  'import { clamp, noise3d, type SceneInput } from "@quenlomir/scene"; import * as THREE from "three"; const field = noise3d(20261003)',
  "const arm = (0.5 + 0.5 * Math.cos(2 * (angle - 3.2 * Math.log(u + 0.03)))) ** 2.2; out.accent = arm > 0.72 && u < 0.55 ? 1 : Number(slot % 9 === 0)",
  'storyboard.scenes.map(({ id, component }) => ({ id, module: component.params.module, start: component.params.props.start, cut: "hard" }))',
  "const sweepX = lerp(-120, W + 120, inOut(win(g, 7.2, 1.15))); cells.filter(cell => cell.x < sweepX).forEach(cell => light(cell, markHit(cell.x, cell.y)))",
  "uniforms.uAccent.value.setRGB(...accent, THREE.SRGBColorSpace); renderer.setClearColor(0x000000, 0); renderer.clear(); renderer.render(scene, camera)",
  "const Headline = ({ g, at, until, text }) => <h1 style={{ opacity: span(g, at, until, 0.32, 0.22), translate: [0, rise(g - at)] }}>{text}</h1>",
  "const typed = [...line].slice(0, Math.floor((g - start) / TYPE_STEP)).join(String()); return <p>{typed}<Cursor isShown={beatPhase(g) < 0.5} /></p>",
  "export const span = (t, start, end, fadeIn, fadeOut) => Math.min(win(t, start, fadeIn), clamp((end - t) / fadeOut)) // nothing is kept between frames",
  "const yaw = 0.55 * (g - LIFT); const pitch = -0.32; const radius = lerp(flat, 200, inOut(win(g, LIFT + 0.9, 1.2))) * (1 + 0.025 * kick(g))",
  'const sky = useMemo(() => new THREE.BufferGeometry().setAttribute("position", new THREE.Float32BufferAttribute(stars(seed).flat(), 3)), [seed])',
  "assert.deepEqual(await draw(1234), await draw(1234)); assert.equal(Math.max(...difference(first, second)), 0) // the same frame, twice, is the same picture",
  "<path d={roundedRect(x, y, Math.max(13, width * grown), 13, 6.5)} fill={theme.text} opacity={Math.min(1, 3 * grown)} /> // a bar grows from a dot",
  "tiles.forEach((tile, i) => { const m = inOut((g - COLLAPSE - 0.04 * (i % 7) - 0.07 * Math.floor(i / 7)) / 0.8); move(tile, segRect(i), m) })",
]
// end of kit

// kit ../developers-kit/opening.tsx
const SIZE = 20
/**
 * Width of one mono character, 12.04 px. It has to go with cw, as the cells of the mosaic replace
 * the characters of the wall one for one.
 */
const CELL = SIZE * 0.602
const ROW = 30
const LEFT = 30
/**
 * Pixels a second by which the wall of code moves upwards until the sweep begins.
 */
const SPEED = 18
/**
 * The sweep starts on beat 12 and takes 1.15 s, until SWEPT. The place of the mark is worked out
 * for the scroll at just this moment.
 */
const SWEEP = 7.2
const SWEPT = 8.35
const LINES_AT = [1.2, 4.8]

/** The distance from bar to bar is six rows, and each bar covers three of them. */
function mosaicPlace(W: number, H: number) {
  // Two bars are 23.5 units apart and shall be 180 px apart, so a unit is about 7.66 px. A bar is
  // then 99.6 px thick, which takes in the middles of three rows at a distance of 30 px.
  const scale = (6 * ROW) / (MARK_BARS[1][1] - MARK_BARS[0][1])
  const [height, stroke] = [MARK_BOUNDS.height * scale, MARK_STROKE * scale]
  // The middle of the topmost row once the wall stands still. The scroll is then 18 · 7.2 = 129.6
  // px, which leaves 9.6 px over, so the middle lies at 5.4.
  const firstRow = ROW / 2 - ((SPEED * SWEEP) % ROW)
  // Where the middle of the first bar would be if the mark stood exactly with its centre at 0.41
  // of the height.
  const wanted = 0.41 * H - height / 2 + stroke / 2
  // Moved to the nearest middle of a row, so that each bar covers whole rows. At a height of 1080,
  // the wanted 239.8 becomes 245.4, and the mark starts at about 195.6.
  const top = Math.round((wanted - firstRow) / ROW) * ROW + firstRow - stroke / 2
  return { scale, height, top, left: W / 2 - (MARK_BOUNDS.width / 2) * scale }
}

/**
 * Paints the whole wall anew: mosaic cells to the left of sweepX, code to the right. It is called
 * as a ref in each render, and with null when the canvas is taken away.
 */
function drawWall(canvas: HTMLCanvasElement | null, { g, W, H, pal }: PartArgs, sweepX: number) {
  const context = canvas?.getContext("2d")
  if (!context) return
  const { scale, left, top } = mosaicPlace(W, H)
  // The scroll stops when the sweep starts. If it went on, the rows would no longer match the
  // place that mosaicPlace gives to the mark.
  const scroll = SPEED * Math.min(g, SWEEP)
  // The first line of the wall that can still be seen. Its row starts between -30 and 0, and the
  // loop draws two rows more than fit, so no gap opens at the bottom.
  const first = Math.floor(scroll / ROW)
  const isSweeping = g > SWEEP && g < SWEPT
  const pulse = 0.9 + 0.1 * kick(g) * win(g, SWEPT, 0.5)
  context.clearRect(0, 0, W, H)
  context.font = `${SIZE}px ${MONO}`
  context.textBaseline = "top"
  const box = (color: RGB, alpha: number, x: number, y: number, w: number, h: number) => {
    context.fillStyle = css(color, alpha)
    context.fillRect(x, y, w, h)
  }

  for (let r = 0; r < Math.ceil(H / ROW) + 2; r++) {
    const y = ROW * (r + first) - scroll
    const middle = y + ROW / 2
    // Only cells whose middle has been passed. Before the sweep sweepX is -120, so this loop draws
    // nothing; afterwards it runs across the full width.
    for (let x = LEFT; x < W && x + CELL / 2 < sweepX; x += CELL) {
      // 1 at the light and 0 from 160 px behind it, which lets fresh cells glow in the accent and
      // then cool to their own colour.
      const near = clamp(1 - (sweepX - x - CELL / 2) / 160)
      // Takes the middle of the cell back into the units of the mark, the reverse of how the mark
      // is placed, so that markHit can tell which part it belongs to.
      const mx = MARK_BOUNDS.x + (x + CELL / 2 - left) / scale
      const hit = markHit(mx, MARK_BOUNDS.y + (middle - top) / scale)
      if (hit === 2) box(pal.accent, 0.95, x + 1, y + 3, CELL - 2, 24)
      else if (hit) box(mix(pal.text, pal.accent, 0.6 * near), pulse, x + 1, y + 3, CELL - 2, 24)
      else box(mix(pal.dim, pal.accent, near), 0.16 + 0.5 * near, x + CELL / 2 - 1.5, middle - 1.5, 3, 3)
    }

    // Behind the claim the code is fainter.
    const strength = Math.abs(middle - 0.47 * H) < 190 ? 0.105 : 0.3
    // The lines repeat when the wall is higher than the list is long.
    const line = WALL[(first + r) % WALL.length]
    const colors = wallColors(line, pal)
    let x = LEFT
    // Walks by whole characters, as wallColors does, so that i finds the colour that belongs to
    // the character.
    for (const [i, char] of [...line].entries()) {
      const center = x + (cw(char) * SIZE) / 2
      // A character goes at the moment when the light passes its middle. Spaces are not drawn, but
      // x still moves on by their width below.
      if (char !== " " && center >= sweepX && x < W) {
        // Characters up to 90 px ahead of the light are already lit by it, and only while it is
        // moving.
        const ahead = isSweeping ? clamp(1 - (center - sweepX) / 90) : 0
        context.fillStyle = ahead ? css(mix(pal.dim, pal.accent, ahead), 0.3 + 0.6 * ahead) : css(colors[i], strength)
        context.fillText(char, x, y + 5)
      }
      x += cw(char) * SIZE
    }
  }
}

function Open(args: PartArgs) {
  const { g, W, H, pal, font, props } = args
  const lines = listOr(props.lines, COPY.open.lines)
  const sweep = inOut(win(g, SWEEP, SWEPT - SWEEP))
  // Starts and ends 120 px outside the frame. So all the code still stands at a sweep of 0, and
  // none of it is left at 1.
  const sweepX = lerp(-120, W + 120, sweep)
  const post = win(g, SWEPT, 0.5)
  const mosaic = mosaicPlace(W, H)
  const push = 1 + 0.04 * inOut(win(g, 1.2, 6))
  const shade = `${css(pal.bg, 0.92)}, ${css(pal.bg, 0.7)} 55%, ${css(pal.bg, 0)}`
  const claim = { fontFamily: font, fontWeight: 900, lineHeight: 1, letterSpacing: "0.01em" }
  return (
    <>
      <canvas ref={canvas => drawWall(canvas, args, sweepX)} width={W} height={H} style={FULL} />
      {sweep < 1 && (
        <div style={{ ...FULL, clipPath: `inset(0 0 0 ${Math.max(0, sweepX)}px)` }}>
          <div style={{ ...FULL, transform: `scale(${push})`, transformOrigin: "50% 47%" }}>
            <div
              style={{
                ...place(0, 0.47 * H - 210),
                width: W,
                height: 420,
                background: `radial-gradient(52% 50%, ${shade})`,
              }}
            />
            {LINES_AT.map((at, i) => {
              const line = [...(lines[i] ?? "")]
              // Characters typed so far. The small addition matters on frames that fall exactly on
              // a step, where the division may come out a hair too low.
              const count = Math.max(0, Math.floor((g - at) / CUT.typeStep + 1e-6))
              // Number() turns the comparison into 0 or 1, so the cursor stays with the first line
              // until 4.8 s and then moves to the second.
              const hasCursor = i === Number(g >= LINES_AT[1])
              // The cursor stands still before the first line and while a line is being typed, and
              // blinks with the beat once the line is complete.
              const isShown = (i === 0 && g < at) || count < line.length || isFirstHalf(g)
              const top = 0.47 * H + [-150, 10][i]
              const color = css(i ? pal.accent : pal.text)
              // Measured on the whole line and not on the typed part, or the letters would shrink
              // while the line grows.
              const fontSize = fitted(112, line.join(""), W - 160)
              return (
                <div key={at} style={{ ...centred(top), ...claim, fontSize, color }}>
                  {line.slice(0, count).join("")}
                  {hasCursor && <Cursor pal={pal} isShown={isShown} />}
                  {/* What is still to come keeps its room, so that the line does not move while it is typed. */}
                  <span style={{ visibility: "hidden" }}>{line.slice(count).join("")}</span>
                </div>
              )
            })}
          </div>
        </div>
      )}
      {sweep > 0 && sweep < 1 && (
        <>
          <div
            style={{
              ...place(sweepX - 220, 0),
              width: 220,
              height: H,
              background: `linear-gradient(90deg, ${css(pal.accent, 0)}, ${css(pal.accent, 0.14)})`,
            }}
          />
          <div
            style={{
              ...place(sweepX - 2, 0),
              width: 4,
              height: H,
              background: css(pal.accent),
              boxShadow: `0 0 30px 6px ${css(pal.accent, 0.7)}`,
            }}
          />
        </>
      )}
      <div
        style={{
          ...centred(mosaic.top + mosaic.height + 56),
          fontFamily: font,
          fontWeight: 800,
          fontSize: 64,
          letterSpacing: "0.03em",
          lineHeight: 1.2,
          color: css(pal.text),
          opacity: post,
          transform: `translateY(${24 * (1 - outExpo(post))}px)`,
        }}
      >
        {textOr(props.brand, COPY.open.brand)}
      </div>
    </>
  )
}
// end of kit

// kit ../developers-kit/particles.tsx
import { noise3d } from "@quenlomir/scene"

/** The dots before the code is edited, after it, and in the end. */
const N0 = 64
const N2 = 2000
/**
 * The number of dots for which the buffers are made. It has to stay below 65,536, as denseSlots
 * keeps the places in 16 bits, and above N2, whose dots are part of it.
 */
const N3 = 24000

/**
 * All but panes fall on a beat: run at 15.6 s is beat 26, and galaxy at 24 s is beat 40. They have
 * to keep this order, since a dot's state is chosen by comparing g with them one after the other.
 */
const T1 = {
  panes: 11.6,
  code: 12,
  run: 15.6,
  edit: 16.8,
  bloom: 17.4,
  lift: 19.2,
  expand: 21.6,
  dense: 22.2,
  galaxy: 24,
  end: 26.4,
}
const PREVIEW = { x: 1230, y: 320, w: 590, h: 660 }

/** The golden angle. The sunflower's 137.5 degrees are near enough for a dot to lift straight, but 24,000 show spokes. */
const GOLD = Math.PI * (3 - Math.sqrt(5))
/**
 * Pixels for one unit of the sunflower's viewBox, 590 / 120 or about 4.92, so that the WebGL dots
 * lie where the SVG in the shown code would put them.
 */
const UNIT = PREVIEW.w / 120

/** x, y and z from the middle of the frame, y upwards; the share of the accent; opacity; size. */
type Particle = number[]
const particle = (): Particle => [0, 0, 0, 0, 0, 0]
/**
 * Scratch space, shared so that no arrays are made for each of 24,000 dots in each frame. lifted
 * keeps the flat place in tmp and the loose sphere in tmpB; intoGalaxy uses tmpB again once lifted
 * is done with it.
 */
const [tmp, tmpB] = [particle(), particle()]

type Ctx1 = { g: number; W: number; H: number; field: (x: number, y: number, z: number) => number }

let noise: Ctx1["field"] | undefined
/**
 * Made at first use and then kept. The fixed seed gives the same field in each run, and so the
 * same frame.
 */
const field1 = () => (noise ??= noise3d(20261003))

function set6(out: Particle, x: number, y: number, z: number, accent: number, alpha: number, size: number) {
  out[0] = x
  out[1] = y
  out[2] = z
  out[3] = accent
  out[4] = alpha
  out[5] = size
}

/**
 * out may be the same array as from or to, because each entry is read before it is written. A
 * count of 3 blends the place alone, and 6 the colour, opacity and size too.
 */
function blend(out: Particle, from: Particle, to: Particle, t: number, count: number) {
  for (let i = 0; i < count; i++) out[i] = lerp(from[i], to[i], t)
}

/** Yaw turns about the upright axis; a positive pitch then shows the scene from above. */
function rot(out: Particle, yaw: number, pitch: number) {
  // x and y are saved because out is overwritten step by step, and out[2] is set last because the
  // new x still needs the old z. With a quarter turn of yaw, (R, 0, 0) goes to (0, 0, -R), away
  // from the viewer.
  const [x, y] = [out[0], out[1]]
  const z = out[2] * Math.cos(yaw) - x * Math.sin(yaw)
  out[0] = x * Math.cos(yaw) + out[2] * Math.sin(yaw)
  out[1] = y * Math.cos(pitch) - z * Math.sin(pitch)
  out[2] = y * Math.sin(pitch) + z * Math.cos(pitch)
}

/**
 * The finding of places is the same for each frame, so it is done once and kept.
 */
let slots: Uint16Array | undefined

/** The dots that are there already go to the nearest free place of the dense sphere; the new ones fill the rest. */
function denseSlots(): Uint16Array {
  const found = new Uint16Array(N3)
  const isTaken = new Uint8Array(N3)
  // Has to be the formula that sphere uses for z, as the nearness is worked out for places on that
  // same spiral.
  const heightOf = (i: number, n: number) => 1 - (2 * i + 1) / n
  for (let i = 0; i < N2; i++) {
    const z = heightOf(i, N2)
    const s = Math.sqrt(1 - z * z)
    // The place of the dense spiral at the same height as dot i: with twelve places to each old
    // dot, dot 100 looks around place 1206.
    const middle = Math.round(((i + 0.5) * N3) / N2)
    // A cosine is at least -1, so -2 lets the first free place be taken whatever it is.
    let [best, closest] = [-1, -2]
    // Searches 90 places to either side instead of all 24,000. No more than 14 earlier dots have a
    // range that overlaps this one, so a free place is always found.
    for (let j = Math.max(0, middle - 90); j < Math.min(N3, middle + 90); j++) {
      if (isTaken[j]) continue
      const zj = heightOf(j, N3)
      // The cosine of the angle between the two directions, as the product of two unit vectors;
      // the largest one belongs to the nearest place.
      const cosine = z * zj + s * Math.sqrt(1 - zj * zj) * Math.cos((j - i) * GOLD)
      if (cosine > closest) [best, closest] = [j, cosine]
    }
    found[i] = best
    isTaken[best] = 1
  }
  // The new dots take what is left, in rising order. As many places are free as there are new
  // dots, so each place is used exactly once.
  let next = 0
  for (let i = N2; i < N3; i++) {
    while (isTaken[next]) next++
    found[i] = next++
  }
  return found
}

const denseIndex = (i: number) => (slots ??= denseSlots())[i]

/**
 * Dot i on the flat disc in the preview. It turns by 15 degrees a second, which is the frame / 2
 * of the shown code at 30 frames a second. The size is the diameter of a circle with r = 1.
 */
function flat(i: number, { g, W, H }: Ctx1, out: Particle) {
  const a = ((137.5 * i + 15 * Math.max(0, g - T1.run)) * Math.PI) / 180
  const r = 1.3 * Math.sqrt(i) * UNIT
  // The middle of the preview in pixels from the upper left corner. The line below moves it to the
  // middle of the frame and turns y upwards, as the camera sees it.
  const [px, py] = [PREVIEW.x + PREVIEW.w / 2, PREVIEW.y + PREVIEW.h / 2]
  set6(out, px + r * Math.cos(a) - W / 2, H / 2 - (py + r * Math.sin(a)), 0, 1, 1, 2 * UNIT)
}

/**
 * Radius and centre in pixels from the middle of the frame, y upwards, and two angles in radians.
 */
type Ball = { R: number; cx: number; cy: number; yaw: number; pitch: number }

/** Place i of n on a sphere; the first is the pole that faces the viewer before the turn. */
function sphere(i: number, n: number, { R, cx, cy, yaw, pitch }: Ball, out: Particle) {
  // Equal steps in height give equal areas on a sphere, so the dots lie evenly. The sine has a
  // minus sign because flat counts its angle downwards; with both the same way round, a dot rises
  // almost straight up.
  const z = 1 - (2 * (i + 0.5)) / n
  const s = Math.sqrt(Math.max(0, 1 - z * z))
  const a = i * GOLD
  // Only the place is of use here: accent, opacity and size are set by lifted and added
  // afterwards.
  set6(out, R * s * Math.cos(a), -R * s * Math.sin(a), R * z, 0, 1, 0)
  rot(out, yaw, pitch)
  out[0] += cx
  out[1] += cy
}

/**
 * Shared by all the dots of a frame. placeBall has to fill it in before sphere reads it.
 */
const ball: Ball = { R: 0, cx: 0, cy: 0, yaw: 0, pitch: -0.32 }

function placeBall({ g, W, H }: Ctx1) {
  const grown = outExpo((g - T1.expand) / 0.9)
  // Half the radius of the flat disc, about 143 px. The ball starts at this size, grows to 200
  // between 20.1 s and 21.3 s, and gains another 130 when the preview opens to the full frame.
  const first = (1.3 * Math.sqrt(N2) * UNIT) / 2
  ball.yaw = 0.55 * (g - T1.lift)
  // From the middle of the preview to a place right of the centre, on the same curve with which
  // Chapter1 opens the pane. The ball and its window therefore move together.
  ball.cx = lerp(PREVIEW.x + PREVIEW.w / 2 - W / 2, 330, grown)
  ball.cy = lerp(H / 2 - (PREVIEW.y + PREVIEW.h / 2), 40, grown)
  ball.R = (lerp(first, 200, inOut(win(g, T1.lift + 0.9, 1.2))) + 130 * grown) * (1 + 0.025 * kick(g))
}

/** The state of dot i at the context's second. */
function particle1(i: number, ctx: Ctx1, out: Particle) {
  // The state is worked out from g alone, so frames may be drawn in any order. From the galaxy on,
  // the sphere is computed first all the same, because the flight into the galaxy starts from it.
  const { g } = ctx
  if (g < T1.lift) inPreview(i, ctx, out)
  else {
    placeBall(ctx)
    if (i < N2) lifted(i, ctx, out)
    else if (g < T1.expand) set6(out, 0, 0, 0, 0, 0, 0)
    else added(i, ctx, out)
    if (g >= T1.galaxy) intoGalaxy(i, ctx, out)
  }
}

function inPreview(i: number, ctx: Ctx1, out: Particle) {
  const { g } = ctx
  // Dots that are not there yet get opacity 0 and size 0; only the first 2000 belong to the
  // preview.
  if (g < T1.run || i >= N2) return set6(out, 0, 0, 0, 0, 0, 0)
  flat(i, ctx, out)
  // The first 64 appear within 0.3 s of the run, the others from 17.4 s on. The square root goes
  // with the radius, so the disc widens evenly: dot 548 is a quarter of the way by count, half by
  // time, and comes at 17.825 s.
  const born = i < N0 ? T1.run + (0.3 * i) / N0 : T1.bloom + 0.85 * Math.sqrt((i - N0) / (N2 - N0))
  const grown = outExpo((g - born) / 0.25)
  out[4] = grown
  // A dot starts at 40% of its size, and each ninth one swells with the drum.
  out[5] = 2 * UNIT * (0.4 + 0.6 * grown + (i % 9 ? 0 : 0.25 * kick(g)))
}

function lifted(i: number, ctx: Ctx1, out: Particle) {
  const { g } = ctx
  flat(i, ctx, tmp)
  // From the dense moment on, the dot belongs to another place on a finer spiral. The step below
  // hides this change.
  if (g < T1.dense) sphere(i, N2, ball, out)
  else sphere(denseIndex(i), N3, ball, out)
  // Moves from the loose to the dense place. The last dot waits 0.4 s and takes 1.1 s, so all have
  // arrived after 1.5 s and the blend can be left out from 1.6 s on.
  if (g >= T1.dense && g < T1.dense + 1.6) {
    sphere(i, N2, ball, tmpB)
    blend(out, tmpB, out, inOut((g - T1.dense - (0.4 * i) / N2) / 1.1), 3)
  }
  // The lift from the disc to the ball, from the middle outwards: the outermost dots wait 0.45 s
  // and are there after 1.2 s.
  const m = inOut((g - T1.lift - 0.45 * Math.sqrt(i / N2)) / 0.75)
  blend(out, tmp, out, m, 3)
  const isBright = i % 5 === 0
  // On the disc all dots have the accent. While they rise, four in five turn to the text colour
  // and each fifth keeps it.
  out[3] = isBright ? 1 : 1 - m
  out[4] = 1
  out[5] = lerp(tmp[5], 4.2, m) * (isBright ? 1 + 0.5 * kick(g) : 1)
}

function added(i: number, { g }: Ctx1, out: Particle) {
  const j = denseIndex(i)
  sphere(j, N3, ball, out)
  // The new dots spread over the ball along the spiral from pole to pole, from 22.3 s to 23.6 s.
  // Until then they are placed but fully transparent.
  const grown = outExpo((g - T1.dense - 0.1 - (1.3 * j) / N3) / 0.35)
  out[3] = Number(j % 7 === 0)
  out[4] = 0.85 * grown
  out[5] = 3.4 * (0.5 + 0.5 * grown)
}

function intoGalaxy(i: number, { g, field }: Ctx1, out: Particle) {
  // The sphere's state has to be set aside, as set6 below overwrites out with the galaxy's.
  for (let c = 0; c < 6; c++) tmpB[c] = out[c]
  const j = denseIndex(i)
  const u = (j + 0.5) / N3
  const t = g - T1.galaxy
  // The root of the share spreads the dots evenly over a disc of 640 px; without it they would
  // crowd in the middle.
  const rho = 640 * Math.sqrt(u)
  // The inside turns faster than the rim: about 3 radians a second near the centre and 0.47 at the
  // edge.
  const a = j * GOLD + (0.55 / (0.18 + Math.sqrt(u))) * t
  // The factor 2 in the cosine makes two arms, and the logarithm winds them into a spiral. The
  // power narrows the bright part.
  const arm = (0.5 + 0.5 * Math.cos(2 * (a - 3.2 * Math.log(u + 0.03)))) ** 2.2
  const accent = arm > 0.72 && u < 0.55 ? 1 : Number(j % 9 === 0)
  const height = field(0.013 * j, 0, 0.2 * t) * 26 * (1 - u)
  set6(out, rho * Math.cos(a), height, rho * Math.sin(a), accent, 0.25 + 0.75 * arm, 3.2 + 1.6 * arm * (1 - u))
  rot(out, 0.08 * t, 0.9 - 0.1 * inOut(win(g, T1.galaxy, 4)))
  out[0] += 300
  out[1] -= 10
  // Inner dots leave first and outer ones up to 0.5 s later; each takes 1.15 s, so all are in the
  // galaxy after 1.65 s.
  const s = inOut((t - 0.5 * u) / 1.15)
  if (s < 1) {
    blend(out, tmpB, out, s, 6)
    // Spreads the paths by up to 30 px up or down, with a value worked out from j. The sine is 0
    // at both ends, so start and goal stay exact.
    out[1] += Math.sin(Math.PI * s) * 60 * (((7919 * j) % 100) / 100 - 0.5)
  }
  out[5] *= 1 + 0.35 * kick(g) * out[3]
}
// end of kit

// kit ../developers-kit/stage.tsx
import * as THREE from "three"

/** Far enough for the sphere in the preview, beside the middle of the frame, to look round. */
const DISTANCE = 1800
/** How many times wider the light is than its dot. */
const HALO = 3

/**
 * At the plane z = 0 a size of 1 is one pixel; nearer dots grow, and one at z = 200 is drawn 1800
 * / 1600, or 1.125 times as large. SPREAD widens the square for the halo.
 */
const VERTEX = `
attribute float aAccent, aAlpha, aSize;
uniform vec3 uFg, uAccent;
varying vec4 vColor;
void main() {
  vec4 place = modelViewMatrix * vec4(position, 1.0);
  gl_Position = projectionMatrix * place;
  gl_PointSize = aSize * SPREAD * ${DISTANCE}.0 / -place.z;
  vColor = vec4(mix(uFg, uAccent, aAccent), aAlpha);
}`
/**
 * away is 0 in the middle of the point and 1 at its rim, and SHAPE turns it into opacity. The
 * colour is changed to the output colour space first and multiplied by alpha afterwards, as the
 * material says its alpha is premultiplied.
 */
const FRAGMENT = `
uniform float uHalo;
varying vec4 vColor;
void main() {
  float away = 2.0 * length(gl_PointCoord - 0.5);
  float alpha = vColor.a * SHAPE;
  if (alpha < 0.004) discard;
  gl_FragColor = vec4(vColor.rgb, 1.0);
  #include <colorspace_fragment>
  gl_FragColor *= alpha;
}`

/**
 * The core and the halo differ only in spread, shape and blending. The depth test is off, so dots
 * do not cut square holes into the soft edges of those behind them.
 */
function pointMaterial(spread: number, shape: string, blending: THREE.Blending) {
  return new THREE.ShaderMaterial({
    vertexShader: VERTEX,
    fragmentShader: FRAGMENT,
    defines: { SPREAD: spread.toFixed(1), SHAPE: shape },
    uniforms: { uFg: { value: new THREE.Color() }, uAccent: { value: new THREE.Color() }, uHalo: { value: 0 } },
    transparent: true,
    premultipliedAlpha: true,
    depthTest: false,
    depthWrite: false,
    blending,
  })
}

function makeStage(canvas: HTMLCanvasElement, W: number, H: number) {
  // The canvas is transparent, so the preview's panel shows behind the dots. The drawing buffer is
  // kept, so the picture can still be read after the render call.
  const renderer = new THREE.WebGLRenderer({ canvas, alpha: true, preserveDrawingBuffer: true })
  renderer.setPixelRatio(1)
  // The false leaves the element's CSS size alone, which React sets through its style.
  renderer.setSize(W, H, false)
  renderer.setClearColor(0x000000, 0)

  const geometry = new THREE.BufferGeometry()
  // The buffers are made once at full length. drawDots fills the front part of them and sets the
  // draw range to match.
  for (const [name, size] of Object.entries({ position: 3, aAccent: 1, aAlpha: 1, aSize: 1 })) {
    geometry.setAttribute(name, new THREE.BufferAttribute(new Float32Array(size * N3), size))
  }
  const core = pointMaterial(1, "smoothstep(1.0, 0.3, away)", THREE.NormalBlending)
  const halo = pointMaterial(HALO, "0.14 * uHalo * pow(max(0.0, 1.0 - away), 2.0)", THREE.AdditiveBlending)
  const points = [halo, core].map(material => new THREE.Points(geometry, material))
  // The places are rewritten in each frame while three.js keeps the bounding sphere it once
  // computed, so culling by it could hide the dots.
  for (const one of points) one.frustumCulled = false
  // The opening angle at which the frame's height just fills the view at DISTANCE, about 33.4
  // degrees for 1080. One unit at z = 0 is then one pixel, so the dots can be placed in pixels.
  const camera = new THREE.PerspectiveCamera((2 * Math.atan(H / 2 / DISTANCE) * 180) / Math.PI, W / H, 10, 2 * DISTANCE)
  camera.position.z = DISTANCE
  return { renderer, scene: new THREE.Scene().add(...points), camera, geometry, core, halo }
}

/**
 * One renderer for each canvas, as drawDots is called with the same canvas in each frame. The weak
 * map does not hold on to a canvas that is gone.
 */
const stages = new WeakMap<HTMLCanvasElement, ReturnType<typeof makeStage>>()

/**
 * W and H count only at the first call for a canvas; later calls get the stage as it was made.
 */
function stage(canvas: HTMLCanvasElement, W: number, H: number) {
  if (!stages.has(canvas)) stages.set(canvas, makeStage(canvas, W, H))
  return stages.get(canvas)!
}

/**
 * The palette is in sRGB. Naming the colour space lets three.js convert to its linear working
 * space, and the fragment shader goes the other way at the end.
 */
const setColor = (color: THREE.Color, [r, g, b]: RGB) => color.setRGB(r / 255, g / 255, b / 255, THREE.SRGBColorSpace)

/**
 * Filled by particle1 for one dot after another; its values have to be copied into the buffers
 * before the next call.
 */
const one: Particle = [0, 0, 0, 0, 0, 0]

/**
 * Computes each dot on the CPU for this second and renders once. Like the wall of code, it is run
 * as a ref in each render.
 */
function drawDots(canvas: HTMLCanvasElement | null, { g, W, H, pal }: PartArgs) {
  if (!canvas) return
  const { renderer, scene, camera, geometry, core, halo } = stage(canvas, W, H)
  const { position, aAccent, aAlpha, aSize } = geometry.attributes
  const fade = 1 - win(g, T1.end - 0.25, 0.25)
  const context = { g, W, H, field: field1() }
  // Those that are still hidden cost nothing.
  const count = g < T1.run ? 0 : g < T1.expand ? N2 : N3
  scene.visible = count > 0
  geometry.setDrawRange(0, count)
  for (let i = 0; i < count; i++) {
    particle1(i, context, one)
    position.array[3 * i] = one[0]
    position.array[3 * i + 1] = one[1]
    position.array[3 * i + 2] = one[2]
    aAccent.array[i] = one[3]
    aAlpha.array[i] = one[4] * fade
    aSize.array[i] = one[5]
  }
  // Without this flag three.js would go on drawing the values that were uploaded before.
  for (const attribute of [position, aAccent, aAlpha, aSize]) attribute.needsUpdate = true
  for (const { uniforms } of [core, halo]) {
    setColor(uniforms.uFg.value, pal.text)
    setColor(uniforms.uAccent.value, pal.accent)
    uniforms.uHalo.value = g < T1.lift ? 0.5 : 1
  }
  renderer.render(scene, camera)
}
// end of kit

// kit ../developers-kit/chapter1.tsx
/** "§" stands for the number of dots. */
const CODE1 = [
  "export default ({ frame }: SceneInput) => (",
  '  <svg viewBox="-60 -60 120 120">',
  "    {Array.from({ length: § }, (_, i) => (",
  "      <circle r={1} cx={1.3 * Math.sqrt(i)}",
  '        style={{ rotate: 137.5 * i + frame / 2 + "deg" }} />',
  "    ))}</svg>)",
]
/**
 * The first two characters belong to the look of a diff and are cut off when drawn, as the plus
 * sign stands in the gutter. The turn of 0.0183 a frame is 0.55 a second, the yaw that placeBall
 * uses.
 */
const CODE1_ADD = [
  "+ const ball = new THREE.SphereGeometry(200, 50, 39)",
  "+ export const Ball = ({ frame }: SceneInput) =>",
  "+   <points geometry={ball} rotation-y={0.0183 * frame} />",
]

/** 64 is deleted, then 2000 is typed. */
function countAt(g: number): string {
  // The digits go within 0.2 s: halfway through, "6" is left. Typing starts at 17.05 s and ends at
  // 17.25 s, before the new dots bloom at 17.4 s. In between, the text is empty for a moment.
  const deleted = typed((g - T1.edit) / 0.2, 2)
  return deleted < 2 ? "64".slice(0, 2 - deleted) : "2000".slice(0, typed((g - T1.edit - 0.25) / 0.2, 4))
}

function Chapter1(args: PartArgs) {
  const { g, W, H, pal, font, props } = args
  const heads = listOr(props.heads, COPY.ch1.heads)
  const panesIn = outExpo((g - T1.panes) / 0.6)
  const editorOut = inOut(win(g, T1.expand, 0.7))
  // The same curve as in placeBall, so that the window and the ball grow as one.
  const grown = outExpo((g - T1.expand) / 0.9)
  // The preview's rectangle on its way to the full frame, each of the four values from its own
  // start to its own end.
  const [x, y, w, h] = [
    [PREVIEW.x, 0],
    [PREVIEW.y, 0],
    [PREVIEW.w, W],
    [PREVIEW.h, H],
  ].map(([from, to]) => lerp(from, to, grown))
  const previewOpacity = panesIn * (1 - grown)
  const slide = `translateX(${80 * (1 - panesIn)}px)`
  // Counts from the moment the code runs, at 30 frames a second, so the number shown fits the
  // frame / 2 by which the disc turns.
  const frame = Math.max(0, Math.round((g - T1.run) * 30))
  const label = { ...mono(19), lineHeight: 1.1 }
  return (
    <>
      <div
        style={{
          ...place(x, y),
          width: w,
          height: h,
          borderRadius: 18 * (1 - grown),
          background: css(pal.deep, 0.85),
          boxShadow: `0 0 0 1.5px ${css(pal.line)}`,
          opacity: previewOpacity,
          transform: slide,
        }}
      />
      <canvas ref={canvas => drawDots(canvas, args)} width={W} height={H} style={FULL} />
      <div style={{ ...FULL, opacity: previewOpacity }}>
        <div style={{ ...place(x + 22, y + 18), ...label, color: css(pal.muted) }}>
          {`${CUT.words.preview}  frame ${String(frame).padStart(3, "0")}`}
        </div>
        {g >= T1.run && <div style={{ ...place(x + w - 120, y + 18), ...label, color: css(pal.accent) }}>● live</div>}
      </div>
      <Editor g={g} pal={pal} opacity={panesIn * (1 - editorOut)} shift={-80 * (1 - panesIn) - 140 * editorOut} />
      <div style={{ ...place(100, 880), display: "flex", gap: 16, opacity: 1 - editorOut }}>
        {listOr(props.libs, COPY.ch1.libs).map((lib, i) => {
          // The tags follow each other by a quarter of a beat, 0.15 s.
          const shown = outExpo((g - CUT.libsAt - (i * BEAT) / 4) / 0.3)
          const [color, background, ring] = i
            ? [css(pal.text), css(pal.panel, 0.9), css(pal.line)]
            : [css(pal.ink), css(pal.accent), css(pal.accent)]
          const tag = { ...mono(25), lineHeight: 1.2, padding: "10px 20px", borderRadius: 30, color, background }
          const rise = `translateY(${22 * (1 - shown)}px)`
          return (
            <div key={i} style={{ ...tag, boxShadow: `0 0 0 1.5px ${ring}`, opacity: shown, transform: rise }}>
              {lib}
            </div>
          )
        })}
      </div>
      <Headline g={g} at={T1.code} until={T1.lift} text={heads[0]} x={100} y={140} size={92} pal={pal} font={font} />
      <Headline
        g={g}
        at={T1.lift}
        until={T1.expand + 0.1}
        text={heads[1]}
        x={100}
        y={140}
        size={92}
        pal={pal}
        font={font}
      />
      {g >= T1.expand && <Climax {...args} text={heads[2] ?? ""} shade={grown} />}
    </>
  )
}

function Editor({ g, pal, opacity, shift }: Pick<PartArgs, "g" | "pal"> & { opacity: number; shift: number }) {
  // Goes both into the line of code and into the text to be marked, so the mark is found and gets
  // the right width while the digits change.
  const count = countAt(g)
  const added = outExpo((g - T1.lift) / 0.3)
  return (
    <div style={{ ...FULL, opacity, transform: `translateX(${shift}px)` }}>
      <Pane x={100} y={320} w={1080} h={g < T1.lift ? 400 : 520} title="scenes/intro.tsx" right="TSX" pal={pal} />
      {CODE1.map((line, i) => (
        <CodeLine
          key={i}
          text={line.replace("§", count)}
          x={188}
          y={402 + 42 * i}
          size={25}
          pal={pal}
          gutter={i + 1}
          reveal={outExpo((g - T1.code - i * BEAT) / 0.32)}
          mark={i === 2 ? `length: ${count}` : undefined}
          markAmount={span(g, T1.edit - 0.3, T1.lift - 0.3, 0.12, 0.4)}
        />
      ))}
      {g >= T1.lift - 0.1 && (
        <>
          <div
            style={{
              ...place(102, 642),
              width: 1076,
              height: 140,
              background: css(pal.accent, 0.06 * added),
              borderTop: `1px solid ${css(pal.accent, 0.25)}`,
            }}
          />
          {CODE1_ADD.map((line, i) => (
            <CodeLine
              key={line}
              text={line.slice(2)}
              x={188}
              y={660 + 42 * i}
              size={25}
              pal={pal}
              gutter="+"
              gutterColor={css(pal.accent)}
              reveal={outExpo((g - T1.lift - 0.3 * i) / 0.3)}
            />
          ))}
        </>
      )}
    </div>
  )
}

function Climax({ g, H, pal, font, text, shade }: PartArgs & { text: string; shade: number }) {
  const { size, pitch, pad } = CUT.climax
  const fill = `${css(pal.bg, 0.86)}, ${css(pal.bg, 0.6)} 50%, ${css(pal.bg, 0)}`
  const caption = `render(frame) → 1920×1080 · 30 fps · ${CUT.words.points}`
  // Fitted over all the lines together, so that they share one size.
  const fontSize = fitted(size, text, 1680)
  // Dots pass behind the letters.
  const shadow = `0 0 6px ${css(pal.bg)}, 0 0 22px ${css(pal.bg)}`
  return (
    <>
      <div
        style={{
          ...place(0, 300),
          width: pad,
          height: H - 300,
          background: `radial-gradient(70% 70% at 22% 70%, ${fill})`,
          opacity: shade * (1 - win(g, T1.end - 0.3, 0.3)),
        }}
      />
      {text.split("\n").map((line, i) => {
        // The first line comes at 22.2 s, with the dense ball, and the second two beats later at
        // 23.4 s.
        const at = T1.expand + 0.6 + 2 * i * BEAT
        const isAnswer = i === 1
        return (
          <div
            key={i}
            style={{
              ...place(120, 560 + pitch * i),
              fontFamily: font,
              fontWeight: 900,
              fontSize,
              lineHeight: 1,
              whiteSpace: "pre",
              color: css(isAnswer ? pal.accent : pal.text),
              textShadow: isAnswer ? `${shadow}, 0 0 ${40 + 30 * kick(g)}px ${css(pal.accent, 0.25)}` : shadow,
              opacity: span(g, at, T1.end - 0.1, 0.3, 0.3),
              transform: `translateY(${60 * (1 - outExpo((g - at) / 0.5))}px)`,
            }}
          >
            {line}
          </div>
        )
      })}
      <div
        style={{
          ...place(124, 880),
          ...mono(26),
          color: css(pal.muted),
          textShadow: shadow,
          opacity: span(g, T1.galaxy, T1.end - 0.1, 0.4, 0.3),
        }}
      >
        {caption}
      </div>
    </>
  )
}
// end of kit

// kit ../developers-kit/chapter2.tsx
const T2 = { panes: 28.35, note: 28.8, agent: 30, change: 33, end: 36 }

const FILM = { x: 100, y: 300, w: 960, h: 628 }
const AGENT = { x: 1100, y: 300, w: 720, h: 628 }
/** The picture inside the film's window, between its title and its time line. */
const VIEW = { y: 48, h: 510 }
/**
 * Height of the horizon inside the picture. The sea is drawn after the sun, so the low sun, which
 * reaches down to 322 + 56 = 378, sinks partly behind it.
 */
const SEA = 350

/** Where the sun stands, before and after the edit. */
const SUN = { x: 610, low: 322, high: 128, r: 56 }
/**
 * The place of the note on the time line. filmSecond stops at second 7 and TimeLine puts its dot
 * there, so the three have to be changed together.
 */
const NOTE_AT = "0:07"

/** From the evening to the morning. */
const SKY = [
  { top: [38, 36, 72], low: [196, 92, 74], sea: [34, 40, 74], glow: [255, 150, 96], boat: [20, 20, 40] },
  { top: [92, 172, 208], low: [250, 226, 170], sea: [38, 116, 140], glow: [255, 240, 186], boat: [22, 48, 62] },
]

/**
 * day goes from 0, the evening, to 1, the morning, and t is the second of the small film. As the
 * boat and the waves use t alone, they stand still whenever that film does.
 */
function SeaFilm({ day, t }: { day: number; t: number }) {
  const tone = (key: keyof (typeof SKY)[0]) => css(mix(SKY[0][key], SKY[1][key], day))
  const sunY = lerp(SUN.low, SUN.high, day)
  const boat = `translate(${n2(250 + 9 * t)} ${n2(SEA + 46 + 3 * Math.sin(1.7 * t))}) rotate(${n2(2 * Math.sin(1.3 * t))})`
  return (
    <svg width={FILM.w} height={VIEW.h} viewBox={`0 0 ${FILM.w} ${VIEW.h}`} style={place(0, VIEW.y)}>
      <linearGradient id="dev-sky" x2="0" y2="1">
        <stop stopColor={tone("top")} />
        <stop offset="0.72" stopColor={tone("low")} />
      </linearGradient>
      <radialGradient id="dev-sun">
        <stop stopColor={tone("glow")} stopOpacity={0.65} />
        <stop offset="1" stopColor={tone("glow")} stopOpacity={0} />
      </radialGradient>
      <rect width={FILM.w} height={VIEW.h} fill="url(#dev-sky)" />
      <circle cx={SUN.x} cy={sunY} r={250} fill="url(#dev-sun)" />
      <circle cx={SUN.x} cy={sunY} r={SUN.r} fill={tone("glow")} />
      <path d={`M0 ${SEA}L0 300Q90 250 190 292T400 ${SEA}Z`} fill={css(mix(SKY[0].boat, SKY[1].sea, 0.6 * day))} />
      <rect y={SEA} width={FILM.w} height={VIEW.h - SEA} fill={tone("sea")} />
      {Array.from({ length: 13 }, (_, i) => {
        // The strips of light get narrower downwards, from 150 to 54 at full width, and each one
        // swings at its own phase.
        const width = (150 - 8 * i) * (0.75 + 0.25 * Math.sin(1.9 * t + 1.7 * i))
        const x = SUN.x - width / 2 + 14 * Math.sin(t + 2.3 * i)
        return (
          <rect key={i} x={x} y={SEA + 8 + 11 * i} width={width} height={4} rx={2} fill={tone("glow")} opacity={0.6} />
        )
      })}
      <g transform={boat} fill={tone("boat")}>
        <path d="M-74 0H78L52 30H-50Z" />
        <path d="M-3 -158H3V0H-3Z" />
        <path d="M10 -150Q78 -84 66 -14H10Z" fill={css(mix([214, 170, 160], [255, 252, 240], day))} />
        <path d="M-10 -126Q-56 -70 -54 -14H-10Z" fill={css(mix([176, 128, 134], [226, 226, 216], day))} />
      </g>
    </svg>
  )
}

/** A ring around the sun, an arrow upwards, and what is to be done. */
function Note({ g, pal, font, text }: Pick<PartArgs, "g" | "pal" | "font"> & { text: string }) {
  // With pathLength set to 1, the dash is the share of the ring that is drawn, and the gap of 2 is
  // long enough that no second dash appears.
  const ring = inOut(win(g, T2.note, 0.45))
  const arrow = inOut(win(g, T2.note + 0.4, 0.25))
  const opacity = 1 - win(g, T2.change, 0.3)
  // Split into whole characters for typing. The part still to come is laid out but hidden, so the
  // bubble has its final width from the start.
  const letters = [...text]
  const stroke = { fill: "none", stroke: css(pal.accent), strokeWidth: 6, strokeLinecap: "round" } as const
  const bubble = { padding: "14px 24px", borderRadius: 16, background: css(pal.accent), color: css(pal.ink) }
  const fontSize = fitted(36, text, 380)
  // The note is placed in the window, the sun in the picture below its title, so VIEW.y has to be
  // added.
  const cy = VIEW.y + SUN.low - 4
  return (
    <div style={{ ...FULL, opacity }}>
      <svg width={FILM.w} height={FILM.h} style={place(0, 0)}>
        <ellipse
          cx={SUN.x}
          cy={cy}
          rx={88}
          ry={78}
          pathLength={1}
          strokeDasharray={`${ring} 2`}
          transform={`rotate(-100 ${SUN.x} ${cy})`}
          {...stroke}
        />
        {arrow > 0 && (
          <path d={`M${SUN.x} ${cy - 96}v${-90 * arrow}m-22 24l22 -24l22 24`} strokeLinejoin="round" {...stroke} />
        )}
      </svg>
      {g >= T2.note + 0.3 && (
        <div style={{ ...place(120, 96), ...bubble, fontFamily: font, fontWeight: 800, fontSize, whiteSpace: "pre" }}>
          {letters.slice(0, typed((g - T2.note - 0.4) / 0.5, letters.length)).join("")}
          <span style={{ visibility: "hidden" }}>
            {letters.slice(typed((g - T2.note - 0.4) / 0.5, letters.length)).join("")}
          </span>
        </div>
      )}
    </div>
  )
}

/** The film stands while there is a note on it, and goes on when the new picture is there. */
const filmSecond = (g: number) => 7 + Math.min(0, g - T2.note) + Math.max(0, g - T2.change)

function TimeLine({ g, pal }: { g: number; pal: Pal }) {
  // The chapter opens at second 4.6, stands at 7 from 28.8 s to 33 s and reaches 10 at the end.
  const second = filmSecond(g)
  const [left, width, y] = [88, 730, VIEW.y + VIEW.h + 34]
  // The line stands for 20 seconds, so second 7 lies at 88 + 730 · 7 / 20 = 343.5.
  const noteX = left + (width * 7) / 20
  const at = left + (width * second) / 20
  // As in a player, the two bars of the pause sign show while the film runs, and the triangle
  // while it stands.
  const isPlaying = g < T2.note || g >= T2.change
  const flash = span(g, T2.change, T2.change + 1.2, 0.1, 1)
  return (
    <svg width={FILM.w} height={FILM.h} style={place(0, 0)} fill={css(pal.text)}>
      {isPlaying ? (
        <path d={`M36 ${y - 13}h8v26h-8zM52 ${y - 13}h8v26h-8z`} />
      ) : (
        <path d={`M38 ${y - 14}l24 14l-24 14z`} />
      )}
      <rect x={left} y={y - 3} width={width} height={6} rx={3} fill={css(pal.line)} />
      <rect x={left} y={y - 3} width={at - left} height={6} rx={3} />
      {g >= T2.note && <circle cx={noteX} cy={y} r={9 + 16 * flash} fill={css(pal.accent, 1 - 0.6 * flash)} />}
      <circle cx={at} cy={y} r={11} />
      <text x={FILM.w - 34} y={y + 10} textAnchor="end" style={mono(28)}>
        {`0:${String(Math.floor(second + 1e-6)).padStart(2, "0")}`}
      </text>
    </svg>
  )
}

function AgentPane({ g, pal, note }: { g: number; pal: Pal; note: string }) {
  const { words } = CUT
  // The curly quotes are part of TOKEN's strings, so the note gets the colour of a string.
  const quoted = `“${note}”`
  const room = AGENT.w - 72
  // The agent's lines come on the beat. Beat 5 is 33 s, the same as T2.change, so the line that
  // reports success comes with the new picture.
  const beat = (n: number) => T2.agent + n * BEAT
  const lines = [
    { at: beat(0), y: 88, text: "› get_job({ jobId })" },
    { at: beat(1), y: 136, text: `  ${words.oneNote} ${NOTE_AT}` },
    { at: beat(1) + 0.2, y: 184, text: `  ${quoted}` },
    { at: beat(2), y: 262, text: "› scenes/sea.tsx" },
    { at: beat(2) + 0.3, y: 318, text: "- const SUN_Y = 0.92", back: pal.muted },
    { at: beat(3), y: 374, text: "+ const SUN_Y = 0.37", back: pal.accent },
    { at: beat(4), y: 452, text: "› make_video({ jobId, notes })" },
    { at: beat(5), y: 508, text: `✓ ${words.backAt} ${NOTE_AT}`, isDone: true },
  ]
  const isWaiting = g < T2.agent
  return (
    <Pane {...AGENT} title="agent · MCP" pal={pal} glow={span(g, T2.agent, T2.change, 0.3, 0.3)}>
      {isWaiting && (
        <div style={{ ...place(36, 88), ...mono(30), lineHeight: 1, color: css(pal.muted) }}>
          {"› "}
          <Cursor pal={pal} isShown={isFirstHalf(g)} />
        </div>
      )}
      {lines.map(({ at, y, text, back, isDone }) => {
        const reveal = outExpo((g - at) / 0.35)
        if (!reveal) return null
        const band = { width: AGENT.w, height: 54, background: back && css(back, 0.13 * reveal) }
        // A line that is too long for the window is made smaller. At size 30 there is room for
        // 21.6 em, or 35 Latin characters.
        const size = Math.min(30, room / emWidth(text))
        return (
          <div key={text}>
            {back && <div style={{ ...place(0, y - 12), ...band }} />}
            {isDone ? (
              <div style={{ ...place(36, y), ...mono(size), lineHeight: 1, color: css(pal.accent), opacity: reveal }}>
                {text}
              </div>
            ) : (
              <CodeLine text={text} x={36} y={y} size={size} pal={pal} reveal={reveal} />
            )}
          </div>
        )
      })}
    </Pane>
  )
}

function Chapter2({ g, W, pal, font, props }: PartArgs) {
  const heads = listOr(props.heads, COPY.ch2.heads)
  const note = textOr(props.note, COPY.ch2.note)
  const agents = textOr(props.agents, COPY.ch2.agents)
  const filmIn = outExpo((g - T2.panes) / 0.6)
  const agentIn = outExpo((g - T2.panes - 0.2) / 0.6)
  // The picture changes from evening to morning within 0.7 s; the sun's height and all the colours
  // hang on this one value.
  const day = inOut(win(g, T2.change, 0.7))
  const head = { g, x: 100, y: 130, size: 92, pal, font }
  const glow = span(g, T2.change, T2.end, 0.2, 0.5) * (0.7 + 0.3 * kick(g))
  return (
    <>
      <div style={{ ...FULL, opacity: filmIn, transform: `translateX(${-80 * (1 - filmIn)}px)` }}>
        <Pane {...FILM} title="sea · live" pal={pal} glow={glow}>
          <SeaFilm day={day} t={filmSecond(g)} />
          <TimeLine g={g} pal={pal} />
          {g >= T2.note && <Note g={g} pal={pal} font={font} text={note} />}
        </Pane>
      </div>
      <div style={{ ...FULL, opacity: agentIn, transform: `translateX(${80 * (1 - agentIn)}px)` }}>
        <AgentPane g={g} pal={pal} note={note} />
        <div
          style={{
            ...place(100, 962),
            fontFamily: font,
            fontSize: fitted(32, agents, W - 200),
            fontWeight: 600,
            whiteSpace: "pre",
            color: css(pal.muted),
          }}
        >
          {agents}
        </div>
      </div>
      <Headline {...head} at={T2.panes} until={T2.change} text={heads[0]} />
      <Headline {...head} at={T2.change} until={T2.end} text={heads[1]} />
    </>
  )
}
// end of kit

// kit ../developers-kit/chapter3.tsx
/** The last line, which is whole 2.25 seconds after `end2`, has to stand long enough to be read. */
const T3 = { pair: 38.1, merge: 38.7, equal: 39.9, size: 41.7, slam: 42, lens: 42.6, end2: 44.4, end: 48 }

/**
 * The number shown in the labels, which also turns both discs by half of it in degrees, as the
 * code of chapter 1 does.
 */
const FRAME = 1234
/**
 * y is the middle of the panels and not their upper edge; panelBox does the sum.
 */
const PANEL = { w: 620, h: 400, y: 545 }
/** Measured on this film itself; its README tells how. */
const SOURCE_KB = 27
const VIDEO_MB = 17
const BAR = { x: 640, w: 1160, h: 68 }

const panelBox = (x: number) => ({ ...place(x - PANEL.w / 2, PANEL.y - PANEL.h / 2), width: PANEL.w, height: PANEL.h })

function Twice({ g, pal, font, note }: Omit<PartArgs, "props"> & { note: string }) {
  const { words, verdictSize } = CUT
  const pairIn = outExpo((g - T3.pair) / 0.5)
  const stays = 1 - inOut(win(g, T3.size - 0.3, 0.5))
  const merge = inOut(win(g, T3.merge, 1.2))
  const equal = win(g, T3.equal, 0.3)
  // The two panels stand 180 px apart at first and both end at 960. The second is blended by
  // difference, so once they coincide each pixel is taken from itself and the picture goes black.
  // The isolated group around them keeps the backdrop out of that sum.
  const panels = [560, 1360].map(from => lerp(from, 960, merge))
  const ring = `0 0 0 2px ${css(pal.accent, equal)}, 0 0 ${40 + 30 * kick(g)}px ${css(pal.accent, 0.2 * equal)}`
  const labels = { top: PANEL.y - PANEL.h / 2 - 44, opacity: (1 - win(g, T3.merge, 0.3)) * pairIn }
  const overlay = span(g, T3.merge + 0.2, T3.equal + 0.1, 0.3, 0.2)
  const verdict = { fontFamily: font, fontWeight: 900, fontSize: fitted(verdictSize, words.verdict, PANEL.w - 30) }
  return (
    <>
      <div
        style={{
          ...FULL,
          isolation: "isolate",
          opacity: pairIn * stays,
          transform: `translateY(${30 * (1 - pairIn)}px)`,
        }}
      >
        {panels.map((x, i) => (
          <div
            key={i}
            style={{
              ...panelBox(x),
              borderRadius: 14,
              overflow: "hidden",
              background: css(pal.deep),
              mixBlendMode: i ? "difference" : undefined,
            }}
          >
            <Sunflower n={N2} rotDeg={FRAME / 2} size={340} pal={pal} x={PANEL.w / 2} y={PANEL.h / 2} accentEvery={5} />
          </div>
        ))}
      </div>
      {[560, 1360].map((x, i) => (
        <div
          key={x}
          style={{
            ...place(x - PANEL.w / 2, labels.top),
            width: PANEL.w,
            ...mono(22),
            color: css(pal.muted),
            opacity: labels.opacity,
          }}
        >
          <span style={{ color: css(pal.text) }}>{`render(${FRAME})`}</span>
          {`  ${[words.firstRun, words.secondRun][i]}`}
        </div>
      ))}
      <div style={{ ...centred(775), ...mono(24), color: css(pal.muted), opacity: overlay }}>{words.overlay}</div>
      <div style={{ ...panelBox(960), borderRadius: 14, boxShadow: ring, opacity: stays }} />
      <div
        style={{
          ...centred(493),
          ...verdict,
          lineHeight: 1.2,
          color: css(pal.accent),
          opacity: equal * stays,
          transform: `scale(${1.08 - 0.08 * outExpo((g - T3.equal) / 0.4)})`,
        }}
      >
        {words.verdict}
      </div>
      <div style={{ ...centred(615), ...mono(30), color: css(pal.text), opacity: equal * stays }}>max |A − B| = 0</div>
      <div
        style={{
          ...centred(785),
          fontFamily: font,
          fontSize: 27,
          color: css(pal.muted),
          opacity: win(g, T3.equal + 0.3, 0.3) * stays,
        }}
      >
        {note}
      </div>
    </>
  )
}

function Sizes({ g, W, H, pal, font }: Omit<PartArgs, "props">) {
  const { words } = CUT
  const out = inOut(win(g, T3.end2 - 0.2, 0.5))
  const slam = outExpo((g - T3.slam) / 0.45)
  const lens = outExpo((g - T3.lens) / 0.5)
  const pulse = kick(g)
  // True to the scale of the lower bar, 27 KB out of 17 MB would be 1160 · 27 / 17408, about 1.8
  // px. The lower limit of 2 px keeps it visible.
  const sliver = Math.max(2, (BAR.w * SOURCE_KB) / (VIDEO_MB * 1024))
  const figure = { ...mono(104), fontWeight: 700, lineHeight: 1 }
  const label = { fontFamily: font, fontSize: 28, fontWeight: 700, color: css(pal.text), whiteSpace: "pre" } as const
  const small = { ...label, fontSize: 22, fontWeight: 400, color: css(pal.muted) }
  const stripes = `${css(pal.text, 0.55)} 0 2px, ${css(pal.text, 0.22)} 2px 8px`
  return (
    <div style={{ ...FULL, opacity: win(g, T3.size, 0.4) * (1 - out), transform: `translateY(${-40 * out}px)` }}>
      <div style={{ ...place(130, 416), ...figure, color: css(pal.accent) }}>{`${SOURCE_KB} KB`}</div>
      <div style={{ ...place(134, 530), ...label }}>{words.source}</div>
      <div style={{ ...place(134, 570), ...small }}>{words.sourceParts}</div>
      <div
        style={{
          ...place(BAR.x, 446),
          width: sliver,
          height: BAR.h,
          background: css(pal.accent),
          boxShadow: `0 0 ${18 + 16 * pulse}px ${css(pal.accent, 0.9)}`,
        }}
      />
      <div style={{ ...place(130, 666), ...figure, color: css(pal.text) }}>{`${VIDEO_MB} MB`}</div>
      <div style={{ ...place(134, 780), ...label }}>{words.video}</div>
      <div
        style={{
          ...place(BAR.x, 696),
          width: BAR.w * slam,
          height: BAR.h,
          borderRadius: 3,
          background: `repeating-linear-gradient(90deg, ${stripes})`,
        }}
      />
      {slam > 0 && slam < 1 && (
        <div
          style={{
            ...place(BAR.x + BAR.w * slam - 3, 690),
            width: 6,
            height: 80,
            background: css(pal.text),
            boxShadow: `0 0 24px ${css(pal.text, 0.8)}`,
          }}
        />
      )}
      {lens > 0 && (
        <>
          <div
            style={{
              ...place(595, 434),
              width: 92,
              height: 92,
              borderRadius: 46,
              boxShadow: `inset 0 0 0 2px ${css(pal.accent)}`,
              opacity: lens * (0.6 + 0.4 * pulse),
              transform: `scale(${1.6 - 0.6 * lens})`,
            }}
          />
          <svg width={W} height={H} style={{ ...FULL, opacity: lens }}>
            <path
              d={`M686 460L780 370H${780 + 70 * clamp(lens)}`}
              fill="none"
              stroke={css(pal.accent, 0.8)}
              strokeWidth={2}
            />
          </svg>
          <div style={{ ...place(870, 348), ...label, fontSize: 30, color: css(pal.accent), opacity: lens }}>
            {words.sliver}
          </div>
        </>
      )}
      <div style={{ ...place(640, 780), ...small }}>{words.scale}</div>
    </div>
  )
}

function Chapter3({ props, ...args }: PartArgs) {
  const { g, W, H, pal, font } = args
  const heads = listOr(props.heads, COPY.ch3.heads)
  const head = { g, x: 100, y: 130, size: 92, pal, font }
  // With two files, the second is whole at 46.65 s. The line starts to fade at 47.65 s, which
  // leaves one second to read it.
  const closing = T3.end2 + 1.2
  // Each block is taken away just when its own fade ends: the pair at 41.9 s and the sizes at 44.7
  // s.
  return (
    <>
      {g >= T3.pair && g < T3.size + 0.2 && <Twice {...args} note={textOr(props.detNote, COPY.ch3.detNote)} />}
      {g >= T3.size && g < T3.end2 + 0.3 && <Sizes {...args} />}
      <Headline {...head} at={T3.pair} until={T3.equal} text={heads[0]} />
      <Headline {...head} at={T3.size} until={T3.end2} text={heads[1]} />
      {g >= T3.end2 && (
        <Sunflower
          n={N2}
          rotDeg={12 * (g - T3.end2)}
          size={1500}
          pal={pal}
          x={W / 2}
          y={H / 2}
          opacity={0.07 * win(g, T3.end2, 0.8)}
        />
      )}
      <Headline
        {...head}
        at={T3.end2 + 0.1}
        until={T3.end - 0.1}
        text={heads[2]}
        align="center"
        y={340}
        size={CUT.conclusionSize}
        sub={textOr(props.conclusionSub, COPY.ch3.conclusionSub)}
      />
      {g >= closing && (
        <div
          style={{
            ...centred(700),
            ...mono(32),
            color: css(pal.muted),
            opacity: span(g, closing, T3.end - 0.1, 0.3, 0.25),
            transform: `translateY(${20 * (1 - outExpo((g - closing) / 0.5))}px)`,
          }}
        >
          {`${CUT.words.yourVideo} = `}
          {listOr(props.files, COPY.ch3.files).map((file, i) => (
            <span key={i}>
              {i > 0 && " + "}
              <span
                style={{
                  padding: "4px 12px",
                  borderRadius: 8,
                  color: css(pal.accent),
                  background: css(pal.panel),
                  boxShadow: `0 0 0 1.5px ${css(pal.line)}`,
                  opacity: win(g, T3.end2 + 1.4 + i * BEAT, 0.25),
                }}
              >
                {file}
              </span>
            </span>
          ))}
        </div>
      )}
    </>
  )
}
// end of kit

// kit ../developers-kit/motif.tsx
import { Fragment, type SVGProps } from "react"

/**
 * The pens handed to a motif. They take shares of the tile, so a motif does not need to know its
 * size in pixels.
 */
type Draw = {
  t: number
  h: number
  A: string
  F: string
  D: string
  text: (alpha: number) => string
  /** Positions and sizes are shares of the tile's width and height; radii and widths of lines are pixels. */
  bar: (
    x: number,
    y: number,
    w: number,
    h: number,
    fill: string,
    r?: number,
    more?: SVGProps<SVGRectElement>,
  ) => ReactNode
  dot: (x: number, y: number, r: number, fill: string) => ReactNode
  line: (points: number[][], stroke: string, more?: SVGProps<SVGPolylineElement>) => ReactNode
  /**
   * Letters and numbers in turn, as in an SVG path. The numbers have to come in pairs of x and y,
   * so commands with other arguments do not work here.
   */
  path: (d: (string | number)[], fill: string, opacity: number) => ReactNode
  words: (x: number, y: number, size: number, children: ReactNode, more?: SVGProps<SVGTextElement>) => ReactNode
}

/**
 * Gives each round its own key, so the motifs can return plain lists.
 */
const upTo = (count: number, draw: (i: number) => ReactNode) =>
  Array.from({ length: count }, (_, i) => <Fragment key={i}>{draw(i)}</Fragment>)

const ROUTE = [
  [0.15, 0.75],
  [0.3, 0.35],
  [0.45, 0.6],
  [0.6, 0.25],
  [0.78, 0.7],
]
const NODES = [
  [0.2, 0.3],
  [0.5, 0.22],
  [0.8, 0.38],
  [0.35, 0.72],
  [0.68, 0.7],
]
/**
 * Pairs of indices into NODES; a change in the order of the nodes moves the lines.
 */
const EDGES = [
  [0, 1],
  [1, 2],
  [0, 3],
  [1, 4],
  [3, 4],
  [2, 4],
]

const wave = (t: number) => 0.5 + 0.5 * Math.sin(t)

/**
 * A motif belongs to a template by its place alone: the third picture goes with the third name in
 * the list, whatever that name is.
 */
const MOTIFS: ((draw: Draw) => ReactNode)[] = [
  ({ t, bar, A, F, D }) => [
    bar(0.14, 0.28, 0.62, 0.14, F),
    bar(0.14, 0.5, 0.4, 0.08, D),
    bar(0.14, 0.64, 0.5 * (0.7 + 0.3 * wave(t)), 0.08, A),
  ],
  ({ t, bar, dot, A, F, D }) =>
    upTo(3, i => [
      dot(0.2, 0.28 + 0.22 * i, 6, i === Math.floor(t % 3) ? A : F),
      bar(0.3, 0.25 + 0.22 * i, 0.52 - 0.08 * i, 0.07, D),
    ]),
  ({ t, bar, A, F, D }) => [
    bar(0.12, 0.2, 0.34, 0.62, D, 6),
    bar(0.54, 0.2, 0.34, 0.62, D, 6),
    bar(0.17, 0.62 - 0.3 * wave(t), 0.24, 0.3 * wave(t) + 0.14, F),
    bar(0.59, 0.45, 0.24, 0.31, A),
  ],
  ({ t, bar, line, A, F, D }) =>
    upTo(3, i => [
      bar(0.1 + 0.3 * i, 0.38, 0.2, 0.26, i === Math.floor(t % 3) ? A : F, 5),
      i < 2 &&
        line(
          [
            [0.32 + 0.3 * i, 0.51],
            [0.38 + 0.3 * i, 0.51],
          ],
          D,
        ),
    ]),
  ({ t, bar, A, text }) =>
    upTo(3, i =>
      bar(0.16 + 0.12 * i, 0.22 + 0.1 * i, 0.5, 0.42, i === 2 ? A : text(0.2 + 0.25 * i), 6, {
        opacity: i === 2 ? 0.9 : 1,
        style: { transformOrigin: "50% 50%", transform: `rotate(${(i - 1) * 6 + 2 * Math.sin(t)}deg)` },
      }),
    ),
  ({ t, dot, line, A, F, D }) => [
    upTo(EDGES.length, i =>
      line(
        EDGES[i].map(node => NODES[node]),
        D,
        { strokeWidth: 1.5 },
      ),
    ),
    upTo(NODES.length, i => dot(NODES[i][0], NODES[i][1], i === 1 ? 7 + 1.5 * Math.sin(2 * t) : 5, i === 1 ? A : F)),
  ],
  ({ t, bar, words, A, D }) => [
    words(0.12, 0.62, 0.42, 40 + Math.floor((7 * t) % 60), { textAnchor: "start", fontWeight: 800, style: mono(0) }),
    bar(0.62, 0.3, 0.26, 0.1, A),
    bar(0.62, 0.48, 0.18, 0.1, D),
  ],
  ({ t, h, dot, path, A, F }) => [
    dot(0.72, 0.3 + 0.04 * Math.sin(t), 0.12 * h, A),
    path(["M", 0, 0.86, "Q", 0.25, 0.42, 0.5, 0.7, "T", 1, 0.6, "L", 1, 1, 0, 1, "Z"], F, 0.85),
  ],
  ({ words, A }) =>
    words(
      0.5,
      0.7,
      0.56,
      <>
        A<tspan fill={A}>a</tspan>
      </>,
      { fontWeight: 900 },
    ),
  ({ h, words, A }) =>
    words(
      0.5,
      0.66,
      0.36,
      <>
        ∑ x
        <tspan fill={A} fontSize={0.2 * h} dy={-0.14 * h}>
          2
        </tspan>
      </>,
      { fontStyle: "italic", fontFamily: "Georgia, serif" },
    ),
  ({ t, bar, A, F }) =>
    upTo(11, i => {
      const tall = 0.12 + 0.5 * Math.abs(Math.sin(2 * t + 0.7 * i))
      return bar(0.1 + 0.075 * i, 0.5 - tall / 2, 0.04, tall, i % 4 === 1 ? A : F, 2)
    }),
  ({ t, line, A, F }) => [
    line(ROUTE, F, { strokeWidth: 2 }),
    line(ROUTE.slice(0, 2 + Math.floor(t % 4)), A, { strokeWidth: 3 }),
  ],
  ({ t, bar, A, F, D }) =>
    upTo(28, i => {
      const [x, y] = [i % 7, Math.floor(i / 7)]
      // Each ninth cell of a slanted count has the accent, and the pattern moves on twice per unit
      // of t. The others make a chequerboard.
      const fill = (x + 3 * y + Math.floor(2 * t)) % 9 === 0 ? A : (x + y) % 2 ? F : D
      return bar(0.13 + 0.108 * x, 0.2 + 0.16 * y, 0.085, 0.12, fill, 1)
    }),
  ({ dot, path, A, F }) => [
    path(
      ["M", 0, 0.8, "Q", 0.2, 0.3, 0.38, 0.62, 0.55, 0.2, 0.75, 0.55, 0.88, 0.4, 1, 0.6, "L", 1, 1, 0, 1, "Z"],
      F,
      0.75,
    ),
    dot(0.24, 0.28, 5, A),
  ],
  ({ t, words, A }) =>
    words(
      0.5,
      0.72,
      0.62,
      <>
        GO<tspan fill={A}>!</tspan>
      </>,
      { fontWeight: 900, letterSpacing: -2, dx: 6 * Math.sin(2 * t) },
    ),
  ({ t, bar, A, F }) =>
    upTo(5, i => {
      const tall = 0.16 + 0.5 * wave(1.3 * t + 1.1 * i)
      return bar(0.15 + 0.145 * i, 0.84 - tall, 0.09, tall, i === 3 ? A : F)
    }),
  ({ t, dot, line, A, F, D }) => [
    line(
      [
        [0.08, 0.55],
        [0.92, 0.55],
      ],
      D,
    ),
    upTo(4, i => (i === Math.floor(t % 4) ? dot(0.16 + 0.23 * i, 0.55, 8, A) : dot(0.16 + 0.23 * i, 0.55, 5, F))),
  ],
  ({ t, bar, A, F, D }) => [
    bar(0.14, 0.22, 0.72, 0.56, D, 6),
    bar(0.14, 0.22, 0.72 * wave(t), 0.56, F, 6),
    bar(0.13 + 0.72 * wave(t), 0.18, 0.02, 0.64, A, 1),
  ],
  ({ dot, line, A, F }) => [
    line(
      [
        [0.14, 0.7],
        [0.35, 0.4],
        [0.6, 0.62],
        [0.84, 0.28],
      ],
      A,
      { strokeWidth: 3, strokeDasharray: "6 7" },
    ),
    dot(0.14, 0.7, 6, F),
    dot(0.84, 0.28, 7, A),
  ],
  ({ t, bar, A, F }) =>
    upTo(3, i => {
      // Three outlines a third of a round apart. Each grows from the middle, fades to 0.4 and
      // starts again.
      const z = (0.4 * t + i / 3) % 1
      const outline = { stroke: i ? F : A, strokeWidth: 2, opacity: 1 - 0.6 * z }
      return bar(0.5 - 0.4 * z, 0.5 - 0.42 * z, 0.8 * z, 0.84 * z, "none", 4, outline)
    }),
  ({ t, h, bar, A }) => {
    // Width and height change against each other, from 0.36 by 0.64 to 0.76 by 0.4, so the shape
    // seems to turn from a card into a wide button.
    const [wide, tall] = [0.36 + 0.4 * wave(t), 0.4 + 0.24 * (1 - wave(t))]
    return bar(0.5 - wide / 2, 0.5 - tall / 2, wide, tall, A, 0.2 * h * (1 - wave(t)) + 6)
  },
]

function Motif({ k, w, h, g, pal }: { k: number; w: number; h: number; g: number; pal: Pal }) {
  const text = (alpha: number) => css(pal.text, alpha)
  const [A, F, D] = [css(pal.accent), text(0.88), css(pal.dim)]
  const at = ([x, y]: number[]) => `${n2(x * w)} ${n2(y * h)}`
  // The 0.7 for each tile sets the motifs apart in time, so that they do not all move in step.
  const draw: Draw = {
    t: 1.2 * g + 0.7 * k,
    h,
    A,
    F,
    D,
    text,
    bar: (x, y, wide, tall, fill, r = 3, more) => (
      <rect x={n2(x * w)} y={n2(y * h)} width={n2(wide * w)} height={n2(tall * h)} rx={r} fill={fill} {...more} />
    ),
    dot: (x, y, r, fill) => <circle cx={n2(x * w)} cy={n2(y * h)} r={n2(r)} fill={fill} />,
    line: (points, stroke, more) => (
      <polyline
        points={points.map(at).join(" ")}
        fill="none"
        stroke={stroke}
        strokeWidth={2.5}
        strokeLinecap="round"
        strokeLinejoin="round"
        {...more}
      />
    ),
    // Takes every other number as an x, to be scaled by the width, and the rest as y. In a tile of
    // 214 by 116, "M", 0, 0.86 becomes M 0 99.76.
    path(d, fill, opacity) {
      let isAcross = false
      const scaled = d.map(part => {
        if (typeof part === "string") return part
        isAcross = !isAcross
        return n2(part * (isAcross ? w : h))
      })
      return <path d={scaled.join(" ")} fill={fill} opacity={opacity} />
    },
    // The size is put in after the motif's own style and so wins over it. That is why a motif can
    // pass mono(0) to get only the font.
    words: (x, y, size, children, { style, ...more } = {}) => (
      <text x={n2(x * w)} y={n2(y * h)} fill={F} textAnchor="middle" {...more} style={{ ...style, fontSize: size * h }}>
        {children}
      </text>
    ),
  }
  // A tile beyond the list gets the last motif instead of none. A motif may return one element or
  // a list, which the flat() below makes alike.
  const parts = MOTIFS[Math.min(k, MOTIFS.length - 1)](draw)
  return (
    <svg width={w} height={h} viewBox={`0 0 ${w} ${h}`} style={FULL}>
      {[parts].flat().map((part, i) => (
        <Fragment key={i}>{part}</Fragment>
      ))}
    </svg>
  )
}
// end of kit

// kit ../developers-kit/chapter4.tsx
const T4 = { tiles: 50, fork: 52.2, samples: 54.6, collapse: 56.4, end: 57.6 }

const TILE = { w: 214, h: 150, gap: 22, picture: 116 }
const STEP = { x: TILE.w + TILE.gap, y: TILE.h + TILE.gap }
/**
 * Has to stay at seven: segRect cuts each bar of the mark into seven, and a row of tiles becomes
 * one bar.
 */
const COLUMNS = 7
const TOP = 300
/**
 * The new folder's card. At its smaller scale the grid ends at about 1351 on a stage 1920 wide, so
 * the card at 1440 stands clear of it.
 */
const CARD = { x: 1440, y: 400, w: 360, h: 252 }

const gridLeft = (W: number) => (W - (COLUMNS * STEP.x - TILE.gap)) / 2
/**
 * The grid shrinks towards its left edge and TOP, which makes room on the right for the card.
 */
const gridScale = (g: number) => lerp(1, 0.74, inOut(win(g, T4.fork, 0.6)))

type TileProps = Omit<PartArgs, "props" | "font"> & { i: number; id: string; isForked: boolean }

function Tile({ i, id, isForked, g, W, H, pal }: TileProps) {
  const [column, row] = [i % COLUMNS, Math.floor(i / COLUMNS)]
  const scale = gridScale(g)
  // The tiles come an eighth of a beat apart, so the last of 21 starts at 51.5 s.
  const arrived = outExpo((g - T4.tiles - (i * BEAT) / 8) / 0.35)
  if (!arrived) return null
  // Each column waits 0.04 s more and each row 0.07 s. The last tile starts 0.38 s after the first
  // and is in place at 57.58 s, just before the chapter ends at 57.6 s.
  const m = inOut((g - T4.collapse - 0.04 * column - 0.07 * row) / 0.8)
  // The same place and the same gap of 4 with which Outro draws its segments at the start, so the
  // cut between the two scenes cannot be seen.
  const target = segRect(i, W, H, 4)
  const x = lerp(gridLeft(W) + column * STEP.x * scale, target.x, m)
  const y = lerp(TOP + row * STEP.y * scale, target.y, m)
  const [sx, sy] = [lerp(scale, target.w / TILE.w, m), lerp(scale, target.h / TILE.h, m)]
  // In the tile's own units, so that the corners stay round while it is squeezed.
  const corner = (squeezed: number) => lerp(12, (4 * scale) / squeezed, m) / scale
  const isMarked = isForked && g >= T4.fork
  const ring = css(isMarked ? pal.accent : pal.line, 1 - m)
  // The transform starts from the upper left corner, so the tile is moved by half its width and
  // back to set the vanishing point at its middle.
  const tilt = `translateX(${TILE.w / 2}px) perspective(800px) rotateX(${70 * (1 - arrived)}deg) translateX(${-TILE.w / 2}px)`
  return (
    <div
      style={{
        ...place(0, 0),
        width: TILE.w,
        height: TILE.h,
        overflow: "hidden",
        transformOrigin: "0 0",
        transform: `translate(${x}px, ${y}px) scale(${sx}, ${sy})${arrived < 1 ? ` ${tilt}` : ""}`,
        opacity: arrived * lerp(g >= T4.fork && !isForked ? 0.45 : 1, 1, m),
        borderRadius: `${corner(sx)}px / ${corner(sy)}px`,
        background: css(mix(pal.panel, pal.text, m)),
        boxShadow: m < 1 ? `0 0 0 ${1.5 / scale}px ${ring}` : undefined,
      }}
    >
      {m < 0.4 && (
        <div style={{ ...FULL, opacity: 1 - clamp(2.5 * m) }}>
          <Motif k={i} w={TILE.w} h={TILE.picture} g={g} pal={pal} />
          <div
            style={{
              position: "absolute",
              left: 12,
              right: 8,
              bottom: 9,
              ...mono(14.5),
              overflow: "hidden",
              textOverflow: "ellipsis",
              color: css(pal.muted),
            }}
          >
            <b style={{ color: css(pal.accent) }}>{`T${String(i + 1).padStart(2, "0")}`}</b>
            {` ${id}`}
          </div>
        </div>
      )}
    </div>
  )
}

type ForkProps = Omit<PartArgs, "props"> & { forked: number; name: string; file: string }

/** From the forked tile a line runs to a new folder. */
function Fork({ g, W, H, pal, font, forked, name, file }: ForkProps) {
  const scale = gridScale(g)
  // The middle of the forked tile's lower edge, in the shrunken grid. It is NaN if the id holds no
  // number, and the line is then not drawn.
  const x = gridLeft(W) + ((forked % COLUMNS) * STEP.x + TILE.w / 2) * scale
  const y = TOP + (Math.floor(forked / COLUMNS) * STEP.y + TILE.h) * scale
  // The height at which the line runs to the right, 34 px below the third row, so that it does not
  // cross the tiles.
  const turn = TOP + (3 * STEP.y - TILE.gap) * scale + 34
  const drawn = inOut(win(g, T4.fork + 0.9, 0.9))
  const letters = [...name]
  const count = typed((g - T4.fork - 1.9) / 0.6, letters.length)
  const glow = `0 0 ${40 + 30 * kick(g)}px ${css(pal.accent, 0.25)}`
  return (
    <>
      {Number.isFinite(x) && (
        <svg width={W} height={H} style={FULL}>
          <path
            d={`M${x} ${y}V${turn}H1290C1380 ${turn} 1380 526 ${CARD.x} 526`}
            pathLength={1}
            strokeDasharray={`${drawn} 2`}
            fill="none"
            stroke={css(pal.accent)}
            strokeWidth={3}
            strokeLinejoin="round"
          />
          <circle cx={x} cy={y} r={7} fill={css(pal.accent)} />
        </svg>
      )}
      <div
        style={{
          ...place(CARD.x, CARD.y),
          width: CARD.w,
          height: CARD.h,
          borderRadius: 16,
          overflow: "hidden",
          background: css(pal.panel),
          boxShadow: `0 0 0 2px ${css(pal.accent)}, ${glow}`,
          opacity: win(g, T4.fork + 1.5, 0.3),
          transform: `scale(${0.85 + 0.15 * outExpo((g - T4.fork - 1.5) / 0.4)})`,
        }}
      >
        <div style={{ ...place(22, 18), ...mono(19), color: css(pal.muted) }}>{`templates/${name}/`}</div>
        <div
          style={{
            ...place(22, 70),
            fontFamily: font,
            fontWeight: 900,
            fontSize: fitted(64, name, CARD.w - 70),
            whiteSpace: "pre",
            color: css(pal.text),
          }}
        >
          {letters.slice(0, count).join("")}
          <Cursor pal={pal} />
        </div>
        <div style={{ position: "absolute", left: 22, bottom: 20, ...mono(18), color: css(pal.accent) }}>
          {`${file}.tsx  · ${CUT.words.editable}`}
        </div>
      </div>
    </>
  )
}

function Chapter4({ props, ...args }: PartArgs) {
  const { g, W, pal, font } = args
  const own = COPY.ch4
  const templates = listOr(props.templates, own.templates)
  const heads = listOr(props.heads, own.heads)
  const [id, name] = [textOr(props.forkId, own.forkId), textOr(props.forkName, own.forkName)]
  // "T15" gives index 14, and "T0" is held at 0. An id without a number gives NaN: no tile is
  // marked, and the card falls back to the name kinetic-type.
  const forked = Math.max(0, Number.parseInt(id.slice(1), 10) - 1)
  const call = `› fork_template({ id: "${id}", name: "${name}" })`
  const left = gridLeft(W) + 6
  const head = { g, x: 100, y: 130, size: 92, pal, font }
  return (
    <>
      {templates.map((template, i) => (
        <Tile key={i} {...args} i={i} id={template} isForked={i === forked} />
      ))}
      <div style={{ ...FULL, opacity: 1 - win(g, T4.collapse, 0.4) }}>
        {g >= T4.fork + 0.8 && (
          <Fork {...args} forked={forked} name={name} file={templates[forked] ?? "kinetic-type"} />
        )}
        <CodeLine
          text={call}
          x={left}
          y={800}
          size={30}
          pal={pal}
          reveal={outExpo((g - T4.fork - 0.3) / 0.6)}
          mark={`"${id}"`}
          markAmount={span(g, T4.fork + 0.9, T4.end, 0.2, 0.3)}
        />
        <div
          style={{
            ...place(left, 870),
            fontFamily: font,
            fontWeight: 600,
            fontSize: 30,
            color: css(pal.muted),
            opacity: span(g, T4.samples, T4.end, 0.3, 0.3),
          }}
        >
          {textOr(props.samples, own.samples)}
        </div>
        <Headline {...head} at={T4.tiles} until={T4.fork} text={heads[0]} />
        <Headline {...head} at={T4.fork} until={T4.end} text={heads[1]} />
      </div>
    </>
  )
}
// end of kit

// kit ../developers-kit/outro.tsx
const T5 = { merge: 57.9, play: 58.2, name: 58.8, tag: 59.4, cta: 60, fade: 63.2, end: 64 }
const OUTRO_MARK_H = 300

/**
 * Where the finished mark stands. Both segRect and Outro take it from here, so the tiles of
 * chapter 4 land exactly on the mark.
 */
function outroMark(W: number, H: number) {
  const s = OUTRO_MARK_H / MARK_BOUNDS.height
  return { left: W / 2 - (MARK_BOUNDS.width * s) / 2, top: 0.42 * H - OUTRO_MARK_H / 2, s }
}

/** Seven segments make a bar. */
function segRect(i: number, W: number, H: number, gap: number) {
  const { left, top, s } = outroMark(W, H)
  // Tiles 0 to 6 make the first bar, 7 to 13 the second and the rest the third. Further tiles stay
  // on the third bar and lie over others there.
  const [x, y, width] = MARK_BARS[Math.min(2, Math.floor(i / 7))]
  const seventh = (width * s) / 7
  return {
    x: left + (x - MARK_BOUNDS.x) * s + (i % 7) * seventh + gap / 2,
    y: top + (y - MARK_BOUNDS.y) * s,
    w: seventh - gap,
    h: MARK_STROKE * s,
  }
}

function Outro({ g, W, H, pal, font, props }: PartArgs) {
  const merge = inOut(win(g, T5.merge, 0.35))
  const since = g - T5.play
  // A swell that dies away: 1 at the start, about 1.06 after 0.05 s, and back to 1. Before its
  // moment the key is 0 and not drawn.
  const play = since < 0 ? 0 : 1 + 0.12 * (Math.exp(-9 * since) - Math.exp(-40 * since))
  const { left, top, s } = outroMark(W, H)
  // The mark rises by 70 px from 58.6 s to 59.2 s to make room for the name, and the texts below
  // are placed from its moving lower edge.
  const lift = 70 * inOut(win(g, T5.name - 0.2, 0.6))
  const below = top + OUTRO_MARK_H - lift
  const light = css(pal.accent, 0.07 * merge + (since >= 0 ? 0.04 * kick(g) : 0))
  const lines = [
    { at: T5.name, top: 30, size: 92, text: textOr(props.name, COPY.outro.name), rise: 30, weight: 800, spacing: 0.02 },
    {
      at: T5.tag,
      top: 166,
      size: 46,
      text: textOr(props.tagline, COPY.outro.tagline),
      rise: 24,
      weight: 600,
      spacing: 0.06,
    },
    { at: T5.cta, top: 270, size: 30, text: textOr(props.cta, COPY.outro.cta), rise: 0, weight: 500, spacing: 0 },
  ]
  const colors = [pal.text, pal.accent, pal.muted]
  return (
    <div style={{ ...FULL, opacity: 1 - win(g, T5.fade, T5.end - T5.fade) }}>
      <div
        style={{
          ...place(W / 2 - 520, 120),
          width: 1040,
          height: 700,
          background: `radial-gradient(50% 50%, ${light}, ${css(pal.accent, 0)} 70%)`,
        }}
      />
      {merge < 1 ? (
        Array.from({ length: 21 }, (_, i) => {
          // The gap closes from 4 px to 0, so that the seven segments of a bar join. After that
          // the real mark takes their place.
          const { x, y, w, h } = segRect(i, W, H, 4 * (1 - merge))
          // The outer corners of a bar grow round, all others square.
          const [square, round] = [4 * (1 - merge), lerp(4, (MARK_STROKE * s) / 2, merge)]
          const [first, last] = [i % 7 === 0 ? round : square, i % 7 === 6 ? round : square]
          const borderRadius = `${first}px ${last}px ${last}px ${first}px`
          return (
            <div key={i} style={{ ...place(x, y), width: w, height: h, borderRadius, background: css(pal.text) }} />
          )
        })
      ) : (
        <Mark
          left={left}
          top={top - lift}
          height={OUTRO_MARK_H}
          pal={pal}
          play={play}
          glow={since >= 0 ? 0.5 + 0.5 * kick(g) : 0}
        />
      )}
      {lines.map(({ at, top: under, size, text, rise, weight, spacing }, i) => (
        <div
          key={at}
          style={{
            ...centred(below + under),
            fontFamily: font,
            fontWeight: weight,
            fontSize: fitted(size, text, 1600),
            letterSpacing: `${spacing}em`,
            lineHeight: i < 2 ? 1.2 : 1.5,
            color: css(colors[i]),
            opacity: win(g, at, i < 2 ? 0.4 : 0.5),
            transform: `translateY(${rise * (1 - outExpo((g - at) / 0.5))}px)`,
          }}
        >
          {text}
        </div>
      ))}
    </div>
  )
}
// end of kit

// kit ../developers-kit/film.tsx
const CHAPTERS = [Chapter1, Chapter2, Chapter3, Chapter4]

function chaptersOf(value: unknown): Chapter[] {
  // A list from the storyboard is used as it is, even if it is empty; only something that is no
  // list brings the film's own chapters.
  if (!Array.isArray(value)) return COPY.chapters
  return value.map(chapter => ({ no: textOr(chapter?.no), title: textOr(chapter?.title) }))
}

function DeveloperFilm({ frame, fps, width, height, params: props, theme, fonts }: SceneInput) {
  // The one clock from which all the motion is worked out. A missing or unreadable start counts as
  // 0, and the scene then plays from the beginning of the film.
  const g = (Number(props.start) || 0) + frame / fps
  // The stage is 1920 wide or 1080 high, and as large as the frame's shape allows.
  const fit = Math.min(width / 1920, height / 1080)
  // One side has its standard size and the other may be larger. A frame of 1280 by 720 gives 1920
  // by 1080, and one of 1080 by 1920 gives 1920 by 3413.
  const [W, H] = [Math.round(width / fit), Math.round(height / fit)]
  const pal = palette(theme)
  const font = fonts.text
  const chapters = chaptersOf(props.chapters)
  // -1 for any other part. The outro is then told apart by name, and all the rest, unknown names
  // too, shows the opening.
  const chapterIndex = ["ch1", "ch2", "ch3", "ch4"].indexOf(String(props.part))
  const args: PartArgs = { g, W, H, pal, font, props }
  return (
    <div style={{ ...FULL, overflow: "hidden", background: css(pal.bg) }}>
      <div
        style={{
          position: "absolute",
          width: W,
          height: H,
          overflow: "hidden",
          fontFamily: font,
          transform: fit === 1 ? undefined : `scale(${fit})`,
          transformOrigin: "0 0",
        }}
      >
        <Backdrop pal={pal} W={W} H={H} />
        {chapterIndex >= 0 ? (
          <ChapterFrame args={args} index={chapterIndex} chapters={chapters} frame={Math.round(g * fps)} />
        ) : props.part === "outro" ? (
          <Outro {...args} />
        ) : (
          <Open {...args} />
        )}
      </div>
    </div>
  )
}

type FrameProps = { args: PartArgs; index: number; chapters: Chapter[]; frame: number }

/** A chapter's picture comes as its title leaves. Chapters 2 and 3 are drawn slowly nearer. */
function ChapterFrame({ args, index, chapters, frame }: FrameProps) {
  const { g, pal, font, props } = args
  // Takes the chapter's own start and that of the next. The fourth chapter needs the fifth entry
  // of CHAPTER_STARTS for its end.
  const [start, end] = CHAPTER_STARTS.slice(index)
  // Seconds since the title began to leave, negative before that. The picture starts to show 0.2 s
  // earlier, so that the two cross over.
  const since = g - start - IDENT_OUT
  // Eases from 0 to 1 over the rest of the chapter and drives the slow growth by 3%, which ends as
  // the chapter does.
  const push = 0.5 - 0.5 * Math.cos(Math.PI * clamp(since / (end - start - IDENT_OUT)))
  const isPushed = index === 1 || index === 2
  const transform = isPushed ? `scale(${1 + 0.03 * push})` : undefined
  const Body = CHAPTERS[index]
  const chapter = chapters[index]
  return (
    <>
      <div style={{ ...FULL, opacity: clamp((since + 0.2) / 0.35), transform }}>
        <Body {...args} />
      </div>
      {chapter && (
        <Ident
          g={g}
          at={start}
          no={textOr(props.no || chapter.no)}
          title={textOr(props.title || chapter.title)}
          sub={textOr(props.sub)}
          pal={pal}
          font={font}
        />
      )}
      <Hud {...{ g, pal, font, chapters, frame }} chapterIndex={index} opacity={clamp(since / 0.3)} />
    </>
  )
}
// end of kit
