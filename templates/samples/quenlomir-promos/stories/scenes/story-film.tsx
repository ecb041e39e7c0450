// 给写故事的人的介绍片，中文版。片中的话来自分镜；下面的默认值只用于没有分镜的场景。
import { clamp, ease } from "@quenlomir/scene"

/**
 * Describes the scene's parameters. The dotted keys are paths into the `copy` object that copyOf
 * reads further down, so a field renamed here has to be renamed there, in the Copy type and in
 * COPY as well.
 */
export const meta = {
  title: "故事片",
  description: "一则萤火虫的寓言，像绘本一样分五章讲完，同时看见一个故事怎样变成一支片子。",
  aspects: ["landscape"],
  params: {
    t0: "这一幕从全片的第几秒开始：0、14、28、44 或 60",
    wave: "配乐前 80 秒的响度，64 个 0 到 1 的数",
    "copy.chapters": "五章，{no, title}",
    "copy.story": { label: "故事的六句话", type: "list", max: 6 },
    "copy.paragraph": { label: "结尾的整段故事（三行）", type: "list", max: 3 },
    "copy.notes.ch1": { label: "第一章的便签", type: "list", max: 2 },
    "copy.notes.ch2": { label: "第二章的文字", type: "list", max: 4 },
    "copy.notes.ch3": { label: "第三章的便签", type: "list", max: 2 },
    "copy.notes.ch4": { label: "第四章的便签", type: "list", max: 2 },
    "copy.notes.ch5": { label: "第五章的两句话", type: "list", max: 2 },
    "copy.styles": { label: "四种画风的名字", type: "list", max: 4 },
    "copy.brand.name": { label: "片尾名字", type: "text", maxLength: 6 },
    "copy.brand.latin": { label: "片尾拉丁字母名字", type: "text", maxLength: 16 },
    "copy.brand.tagline": { label: "标语", type: "text", maxLength: 10 },
  },
}

// Linux 的通用衬线体没有汉字，没有最后一个名字就会换成黑体。
const KAI = '"Kaiti SC", "STKaiti", "KaiTi", "BiauKai", "LXGW WenKai", serif, "Noto Serif CJK SC"'

/**
 * Left edge, top and largest size of the sentence on a page; StoryText shrinks longer sentences
 * from this size.
 */
const STORY = { x: 118, y: 918, size: 62 }
/**
 * One top for each of the paragraph's three rows, 80 apart. `wide` is the room a row may fill, and
 * the first two bars of the closing mark start out with exactly this width.
 */
const PARAGRAPH = { x: 120, tops: [794, 874, 954], size: 50, wide: 1680 }

type StoryTextProps = {
  text: string
  start: number
  T: number
  x: number
  y: number
  size: number
  pal: Pal
  rate?: number
  alpha?: number
}

/**
 * Shows one sentence, letter after letter. Letter i starts i * rate seconds after `start` and
 * takes half a second, so the 19 characters of the first sentence, started at 1.4, are complete at
 * 1.4 + 18 * 0.15 + 0.5 = 4.6.
 */
function StoryText({ text, start, T, x, y, size, pal, rate = 0.15, alpha = 1 }: StoryTextProps) {
  if (T < start || alpha <= 0) return null
  // Spreading splits by code points, so a character outside the basic plane stays whole; indexing
  // the string would cut it into two halves.
  const letters = [...text]
  // The factor 1.05 counts the letter spacing of 0.05em. At size 62 a sentence of 25 characters
  // needs 1627.5 and keeps its size; one of 26 needs 1692.6 and is scaled down to 1684.
  const fontSize = fitted(size, 1.05 * letters.length, 1684)
  const type = { ...CUT.face, fontSize, letterSpacing: "0.05em", lineHeight: 1.3, whiteSpace: "pre" } as const
  const textShadow = inkGlow(pal, [22, 0.95], [8, 0.9])
  return (
    <div style={{ ...place(x, y), ...type, color: pal.paper, opacity: alpha, textShadow }}>
      {letters.map((letter, i) => {
        // Before its turn a letter is held at 0 but still takes up its room in the row, so the
        // letters already visible do not shift when the next one comes.
        const q = clamp((T - start - i * rate) / 0.5)
        return (
          <Piece key={i} q={q} rise={(1 - ease(q)) * 10}>
            {letter}
          </Piece>
        )
      })}
    </div>
  )
}

/**
 * Counts characters rather than UTF-16 units, in step with the way StoryText splits its text.
 * Missing text counts as 0.
 */
const lengthOf = (text: string | undefined) => [...(text ?? "")].length
/**
 * A block may be one string or several rows; the rows are joined without a space. A block that is
 * not there gives an empty string.
 */
const blockText = (copy: Copy, at: number) => rowsOf(copy.paragraph[at]).join("")

/** 换了更长的文字，整段一起变小。 */
const paragraphSize = (copy: Copy) =>
  fitted(PARAGRAPH.size, Math.max(...[0, 1, 2].map(at => lengthOf(blockText(copy, at)))), PARAGRAPH.wide)

/**
 * What this film decides for itself; the shared drawing code below reads it by name. Members that
 * need CUT.face are functions, so they run after the object exists; reading CUT directly in the
 * literal would throw.
 */
const CUT: Cut = {
  end: 80,
  late: 0,
  rate: 0.15,
  // STORY and T are spread after the line's own values, so place and size come from this film and
  // a StoryLine cannot override them.
  story: ({ rows, ...line }, T, pal) => <StoryText text={rowsOf(rows).join("")} {...line} {...STORY} T={T} pal={pal} />,
  face: { fontFamily: KAI },
  title: { fontSize: 52, letterSpacing: "0.08em" },
  column: { line: { fontSize: 66, lineHeight: 1.18 }, gap: 26, scenes: /(\d+ *幕)/, width: 470, from: 22.9 },
  notes: {
    ch1: { x: 1296, y: 540, from: 9.2, sizes: [] },
    ch3: { x: 1180, y: 760, from: 32.4, sizes: [38, 25] },
    ch4: { x: 1150, y: 744, from: 55, sizes: [38, 24] },
  },
  ending: {
    player: { x: 250, y: 164, w: 870 },
    caption: { top: 690, fontSize: 46, letterSpacing: "0.06em" },
    // This film shows the lines beside the player as they come; the hook exists so that a film can
    // break or change them.
    aside: lines => lines,
    x: PARAGRAPH.x,
    middles: PARAGRAPH.tops.map(top => top + 0.5 * PARAGRAPH.size),
    // The first two rows fill the whole width. The last has its natural length, with 0.04 for the
    // letter spacing: 24 characters at size 50 give 1.04 * 24 * 50 = 1248. The firefly lands just
    // after that end.
    widths: copy => [PARAGRAPH.wide, PARAGRAPH.wide, 1.04 * lengthOf(blockText(copy, 2)) * paragraphSize(copy)],
    // Rows 0 and 1 are stretched to equal width by letter spacing, row 2 is set with a fixed one.
    // With 32 characters of size 50 the first row has 1680 - 1600 = 80 left for 31 gaps, about 2.6
    // each.
    block: (copy, at, pal) => {
      const text = blockText(copy, at)
      const size = paragraphSize(copy)
      const count = lengthOf(text)
      const spacing = at === 2 ? 0.04 * size : (PARAGRAPH.wide - count * size) / Math.max(1, count - 1)
      const type = { ...CUT.face, fontSize: size, lineHeight: `${PARAGRAPH.size}px`, letterSpacing: spacing } as const
      return (
        <div style={{ ...place(PARAGRAPH.x, PARAGRAPH.tops[at]), ...type, whiteSpace: "pre", color: pal.paper }}>
          {text}
        </div>
      )
    },
    // One em of the size 178 used for the name below, per character; closing centres mark and name
    // with it. Two characters give 356. Change both numbers together.
    nameWidth: name => 178 * lengthOf(name),
    name: ({ brand }, left, middle, sans, pal) => (
      <g fill={pal.paper} dominantBaseline="central">
        <text x={left} y={middle - 40} fontSize={178} style={CUT.face}>
          {brand.name}
        </text>
        <text
          x={left + 6}
          y={middle + 92}
          fontSize={60}
          fontWeight={700}
          letterSpacing={3}
          fontFamily={sans}
          opacity={0.88}
        >
          {brand.latin}
        </text>
      </g>
    ),
    tagline: { fontFamily: KAI, fontSize: 56, letterSpacing: 24, shift: 12, half: () => 180 },
    // Takes the fourth chapter's second note and swaps its opening words, if it has them, for a
    // shorter label. A missing note gives an empty credit.
    credit: ({ notes }) => (notes.ch4?.[1] ?? "").replace(/^正在播放：/, "音乐 "),
    creditSize: 22,
  },
}

// kit copy.ts
const COPY: Copy = {
  chapters: [
    { no: "01", title: "写故事" },
    { no: "02", title: "自动分镜" },
    { no: "03", title: "换个画风" },
    { no: "04", title: "配上音乐" },
    { no: "05", title: "先看，再导出" },
  ],
  story: [
    "从前有一只小小的萤火虫，只有一点点光。",
    "她想飞过河，去看一看月亮。",
    "可是那天晚上，云把月亮遮住了。",
    "她飞回草丛，叫醒了所有的伙伴。",
    "一点一点的光，飞到河上，",
    "聚成了她想看的那轮月亮。",
  ],
  notes: {
    ch1: ["文字由你来写，", "画面自己长出来"],
    ch2: ["一个故事", "分成 4 幕", "每一幕都会动", "脚本由你选的云端 agent 写 · 配音和渲染在你的电脑上"],
    ch3: ["故事不变，换个画风和节奏", "场景模板和内置样片，挑一个，换上你的文字"],
    ch4: ["9 首原创配乐，不必署名", "正在播放：第二个月亮 · 澄幕 · 原创"],
    ch5: ["这支片子，就来自这一段话", "样片打开就播，不用下载和渲染"],
  },
  styles: ["水墨", "线描", "像素", "剪纸"],
  // 整个故事再写一遍，三行最后变成标志的三条。
  paragraph: [
    "从前有一只小小的萤火虫，只有一点点光。她想飞过河，去看一看月亮。",
    "可是那天晚上，云把月亮遮住了。她飞回草丛，叫醒了所有的伙伴。",
    "一点一点的光，飞到河上，聚成了她想看的那轮月亮。",
  ],
  brand: { name: "澄幕", latin: "Sorvane", tagline: "实时成片" },
}
// end of kit

// kit ../stories-kit/tools.tsx
import { easeInOut, lerp } from "@quenlomir/scene"
import type { CSSProperties } from "react"

/**
 * The stage on which the drawing code places things. StoryFilm scales it as a whole to the real
 * frame, so coordinates elsewhere can stay in these units.
 */
const W = 1920
const H = 1080

/** Everything is painted in these four, and in mixes of them with each other, black and white. */
type Pal = { ink: string; paper: string; glow: string; mist: string }
/**
 * Read-only, so a cached curve or point can be handed out to many callers without one changing it
 * for another.
 */
type Point = readonly [x: number, y: number]
/** A quadratic Bézier curve: start, control point, end. */
type Curve = readonly [Point, Point, Point]

/**
 * One map for the paths, lists, canvases and React elements alike. A key has to name its kind and
 * whatever the result depends on; two builders sharing a key would get each other's value.
 */
const store = new Map<string, unknown>()

/** For what never changes: built on first use, kept as long as the module lives. */
function cached<T>(key: string, build: () => T): T {
  // Asks whether the key is there instead of whether the value is truthy, so a builder that
  // returns undefined or 0 is not run again.
  if (!store.has(key)) store.set(key, build())
  // The map forgets types, so the cast trusts that one key is used with one type.
  return store.get(key) as T
}

/**
 * Reads the three byte pairs of a #rrggbb string. A pair that cannot be parsed counts as 0, so the
 * short form #fff does not work as white: it gives 255, 15, 0.
 */
const channels = (hex: string) => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16) || 0)

/**
 * Mixes channel by channel and returns #rrggbb, so the result can be mixed again. Half way from
 * #000000 to #ffffff is 127.5, rounded to 128: #808080. Padding keeps a small channel at two
 * digits.
 */
function mix(a: string, b: string, t: number): string {
  const to = channels(b)
  const mixed = channels(a).map((from, i) => Math.round(lerp(from, to[i], clamp(t))))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

/**
 * Four fixed decimals keep a very small alpha out of exponent notation, and the clamp lets callers
 * pass sums that overshoot.
 */
const rgba = (colour: string, alpha: number) => `rgba(${channels(colour).join(",")},${clamp(alpha).toFixed(4)})`

/**
 * A tenth of a unit is fine enough for the stage and keeps the path strings short: 12.34 becomes
 * 12.3.
 */
const f1 = (value: number) => Math.round(value * 10) / 10
const at = ([x, y]: Point) => `${f1(x)} ${f1(y)}`

/** 0 up to `a`, 1 from `b`, smooth between. */
function sm(a: number, b: number, x: number): number {
  // `a` and `b` must differ, or the division has no sense. The curve is flat at both ends and
  // passes 0.5 half way; a quarter of the way gives 0.0625 * 2.5 = 0.156.
  const u = clamp((x - a) / (b - a))
  return u * u * (3 - 2 * u)
}

/** How far a stretch of time has gone, gently at both ends. */
const glide = (from: number, to: number, T: number) => easeInOut((T - from) / (to - from))

/** Visible from `a` to `b`, with both fades inside. */
const win = (T: number, a: number, b: number, fadeIn: number, fadeOut: number) =>
  clamp((T - a) / fadeIn) * clamp((b - T) / fadeOut)

/** Smooth noise of a time, from about -1 to 1; every `k` has a course of its own. */
const nz = (t: number, k: number) => 0.6 * Math.sin(1.7 * t + 12.9898 * k) + 0.4 * Math.sin(2.9 * t + 78.233 * k + 1.3)

/** A point of a curve. */
function qb([a, b, c]: Curve, t: number): Point {
  // The three weights add up to 1, so the point stays between the three given ones. At t = 0.5
  // they are 0.25, 0.5 and 0.25: the control point pulls the curve but is not on it.
  const [u, v, w] = [(1 - t) ** 2, 2 * t * (1 - t), t * t]
  return [u * a[0] + v * b[0] + w * c[0], u * a[1] + v * b[1] + w * c[1]]
}

/**
 * Straight between two points. With t from 0 to 1 it stays on the segment; growing uses it to
 * shorten a curve's control points.
 */
const towards = (a: Point, b: Point, t: number): Point => [lerp(a[0], b[0], t), lerp(a[1], b[1], t)]

/**
 * The curve itself as an SVG path, for strokes of one width; taper gives the filled outline
 * instead.
 */
const line = ([a, b, c]: Curve) => `M${at(a)}Q${at(b)} ${at(c)}`

const TAPER_STEPS = 9

/** The outline of a brush stroke along a curve; `width` is its whole width at 0 to 1 of the way. */
function taper(curve: Curve, width: (s: number) => number): string {
  // Walks the curve in nine steps and sets a point on either side, half the width away at a right
  // angle to the direction there. The result is a closed polygon, so a stroke can be filled
  // instead of stroked.
  const [a, b, c] = curve
  const sides = Array.from({ length: TAPER_STEPS + 1 }, (_, i) => {
    const s = i / TAPER_STEPS
    const [x, y] = qb(curve, s)
    // dx and dy are half the curve's derivative. The factor does not matter, since the next lines
    // divide by the length and keep the direction.
    const dx = (1 - s) * (b[0] - a[0]) + s * (c[0] - b[0])
    const dy = (1 - s) * (b[1] - a[1]) + s * (c[1] - b[1])
    // Where the direction vanishes, as in a curve whose points coincide, the divisor becomes 1 and
    // both sides fall on the same point instead of turning into NaN.
    const half = width(s) / 2 / (Math.hypot(dx, dy) || 1)
    return { left: at([x - dy * half, y + dx * half]), right: at([x + dy * half, y - dx * half]) }
  })
  const there = sides.map(side => side.left)
  // The second side runs backwards so that the outline goes once around. In the same order as the
  // first it would cross itself.
  const back = sides.map(side => side.right).reverse()
  return `M${[...there, ...back].join("L")}Z`
}

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }
/**
 * Spread into an svg element. A `style` set after the spread replaces this one as a whole, which
 * is why Grain repeats FULL in its own.
 */
const VIEW = { width: W, height: H, viewBox: `0 0 ${W} ${H}`, style: FULL }

const place = (left: number, top: number): CSSProperties => ({
  position: "absolute",
  left: f1(left),
  top: f1(top),
})

/** What keeps a text readable on any picture. */
const inkGlow = (pal: Pal, ...glows: [blur: number, alpha: number][]) =>
  glows.map(([blur, alpha]) => `0 0 ${f1(blur)}px ${rgba(pal.ink, alpha)}`).join(", ")
// end of kit

// kit ../stories-kit/cut.tsx
import type { ReactNode } from "react"

/** A sentence of the fable: one row of text, or several. */
type Rows = string | readonly string[]
/**
 * `no` is text and not a number, so that 01 keeps its zero.
 */
type Chapter = { no: string; title: string }
/**
 * Order carries meaning here: a sentence's index is that of its entry in LINES, and the four style
 * names follow the pictures of chapter 3: wash, line, pixels, paper.
 */
type Copy = {
  chapters: readonly Chapter[]
  story: readonly Rows[]
  notes: Readonly<Record<string, readonly string[]>>
  styles: readonly string[]
  paragraph: readonly Rows[]
  brand: Readonly<Record<string, string>>
}

/** A story line on a page: when its first word starts, and how much later each next one. */
type StoryLine = { rows: Rows; start: number; rate: number; alpha: number }
/** Where a margin note stands, when it comes, and the sizes of its lines. */
type NotePlace = { x: number; y: number; from: number; sizes: readonly number[] }

/** What a chapter is drawn from; `T` is the second of the film. */
type ChapterProps = { T: number; pal: Pal; copy: Copy; frame: number; sans: string }

/**
 * What one film settles for itself while the drawing code stays the same. Layout numbers are in
 * stage units of 1920 by 1080 and times are seconds of the whole film.
 */
type Cut = {
  /** The film's length in seconds. */
  end: number
  /** How many seconds later than in the shorter cut the player leaves at the end. */
  late: number
  /** Seconds from one word, or character, of the story to the next. */
  rate: number
  /**
   * Lets a film set its sentences in its own way, by character or by word; Page, the mosaic and
   * the ink blots go through it so that the sentence looks the same in each.
   */
  story: (line: StoryLine, T: number, pal: Pal) => ReactNode
  /** The story's face, for titles and the column of chapter 2. */
  face: CSSProperties
  /** Declares the face, if the module carries it. */
  faces?: () => ReactNode
  title: CSSProperties
  /**
   * `scenes` needs exactly one capturing group: Column splits a line with it and colours the odd
   * pieces. Without the group the match would drop out of the text; with two, the count of pieces
   * would shift.
   */
  column: { line: CSSProperties; gap: number; scenes: RegExp; width: number; from: number }
  notes: { ch1: NotePlace; ch3: NotePlace; ch4: NotePlace }
  ending: Ending
}

/**
 * Shared by the paragraph's blocks, the firefly's last flight and the bars that become the mark.
 * They meet only if `x`, `middles` and `widths` describe where `block` really sets its text.
 */
type Ending = {
  player: { x: number; y: number; w: number }
  caption: CSSProperties
  /** Of the note beside the player. */
  aside: (lines: readonly string[]) => readonly string[]
  /** Where the paragraph's three blocks begin, and the middle of each. */
  x: number
  /**
   * Vertical centres, since bars and firefly are placed by their middle while the text is placed
   * by its top: 794 + 25 = 819 for the first row.
   */
  middles: readonly number[]
  widths: (copy: Copy) => readonly number[]
  block: (copy: Copy, at: number, pal: Pal) => ReactNode
  /**
   * Has to agree with the font size used in `name`; closing centres the whole group from this
   * width before anything is drawn.
   */
  nameWidth: (name: string) => number
  name: (copy: Copy, left: number, middle: number, sans: string, pal: Pal) => ReactNode
  /**
   * `half` is the distance from the middle to the rules beside the tagline. `shift` moves the text
   * right by half its letter spacing, 12 of 24 here, because the spacing after the last letter
   * would pull it off centre.
   */
  tagline: CSSProperties & { shift: number; half: (text: string) => number }
  credit: (copy: Copy) => string
  creditSize: number
}

/** A size at which a text of about `ems` of that size keeps within its room. */
const fitted = (size: number, ems: number, room: number) => size * clamp(room / Math.max(1, ems * size), 0.2, 1)

/**
 * Gives callers one shape to work with: a single string becomes a list of one, and a missing entry
 * an empty list.
 */
const rowsOf = (rows: Rows | undefined): readonly string[] => (typeof rows === "string" ? [rows] : (rows ?? []))

/** Letters that come one after another: each fades in, clears, and rises to its place. */
function Piece({ q, rise, children }: { q: number; rise: number; children: string }) {
  // Once a letter has arrived it carries neither filter nor transform, so text at rest is drawn
  // sharp and without the cost of a blur. Half way in, the blur is 4.5 pixels.
  const arriving =
    q < 1 ? { filter: `blur(${((1 - q) * 9).toFixed(1)}px)`, transform: `translateY(${rise.toFixed(1)}px)` } : {}
  return <span style={{ display: "inline-block", whiteSpace: "pre", opacity: q, ...arriving }}>{children}</span>
}
// end of kit

// kit ../stories-kit/landscape.tsx
import { seeded } from "@quenlomir/scene"

/** Looks at a point of the bank layer, `z` times enlarged. */
type Cam = { x: number; y: number; z: number }
/** A layer's point (x, y) shows at (x·s + ox, y·s + oy). */
type LT = { s: number; ox: number; oy: number }

/** How much of the camera's movement each layer takes part in. */
const K = { moon: 0.12, cloud: 0.22, far: 0.34, near: 0.48, river: 0.72, bank: 1 }

/**
 * The stage point lerp(W / 2, x, depth) comes to the middle of the frame. For the river (0.72) and
 * a camera at x = 1160 with z = 1.62, s is 1.4464, the middle looks at 1104, and ox is 960 -
 * 1.4464 * 1104 = -636.8.
 */
function layer({ x, y, z }: Cam, depth: number): LT {
  const s = 1 + (z - 1) * depth
  return { s, ox: W / 2 - s * lerp(W / 2, x, depth), oy: H / 2 - s * lerp(H / 2, y, depth) }
}

/**
 * The way from layer units to the frame, for what is drawn outside a layer's group: the firefly,
 * her trail, the swarm on its canvas.
 */
const toScreen = ({ s, ox, oy }: LT, [x, y]: Point): Point => [x * s + ox, y * s + oy]
/**
 * The same mapping as toScreen, written as an SVG matrix. The scale keeps four decimals, since it
 * is multiplied by coordinates in the thousands.
 */
const layerTransform = ({ s, ox, oy }: LT) => `matrix(${s.toFixed(4)} 0 0 ${s.toFixed(4)} ${f1(ox)} ${f1(oy)})`

/**
 * In layer coordinates. The drawn moon lies in the slow moon layer and the moon of fireflies in
 * the bank layer, so the two share a place on the screen when the camera is at rest.
 */
const MOON = { x: 1390, y: 292 }
const MOON_R = 118

/**
 * Positions come from a fixed seed. The power of 1.3 draws the heights towards the top of the sky,
 * and the filter runs after the draws, so changing the gap for the title leaves the remaining
 * stars where they are.
 */
const stars = () =>
  cached("stars", () => {
    const r = seeded("stars")
    const all = Array.from({ length: 110 }, () => ({
      x: r() * W,
      y: 14 + r() ** 1.3 * 520,
      r: 0.8 + 1.5 * r(),
      ph: r() * 10,
    }))
    // The chapter's title stands there, and a star in pixels is as large as an i's dot.
    return all.filter(({ x, y }) => x < 90 || x > 780 || y < 50 || y > 140)
  })

/**
 * `salt` picks the cloud's shape and its drift, and serves as its React key, so two clouds must
 * not share one.
 */
type Cloud = { w: number; h: number; bumps: number; salt: number; open: Point; shut: Point }

/** The clouds wait at `open`, and meet before the moon at `shut`. */
const CLOUDS: Cloud[] = [
  { w: 860, h: 190, bumps: 6, salt: 1, open: [2050, 232], shut: [1500, 232] },
  { w: 560, h: 120, bumps: 5, salt: 2, open: [330, 250], shut: [600, 262] },
  { w: 700, h: 180, bumps: 5, salt: 3, open: [760, 380], shut: [1270, 330] },
  { w: 480, h: 120, bumps: 4, salt: 4, open: [2010, 420], shut: [1640, 408] },
]

/**
 * `cover` slides the cloud from open to shut in a straight line; a slow drift of up to 14 units
 * across and 5 down is added, so clouds move even when the cover stands still.
 */
function cloudAt({ open, shut, salt }: Cloud, cover: number, T: number): Point {
  return [
    lerp(open[0], shut[0], cover) + 14 * nz(0.06 * T, salt),
    lerp(open[1], shut[1], cover) + 5 * nz(0.05 * T, salt + 9),
  ]
}

/** Round lobes above, a long shallow belly below, around the origin. */
const cloudPath = (w: number, h: number, bumps: number, salt: number) =>
  cached(`cloud ${w} ${h} ${bumps} ${salt}`, () => {
    // Seeded by salt alone, so one salt at another size gives a related shape. The cache key holds
    // all four arguments.
    const r = seeded(`cloud-${salt}`)
    // The paper clouds ask for one bump fewer for their second sheet; at least one lobe is kept,
    // so the division by count cannot fail.
    const count = Math.max(1, bumps)
    const widths = Array.from({ length: count }, () => 0.75 + 0.5 * r())
    const whole = widths.reduce((sum, width) => sum + width, 0)
    const foot = 0.3 * h
    let x = -w / 2
    let path = `M${at([x, foot])}`
    for (const [i, share] of widths.entries()) {
      // Each random share is scaled by the sum of shares, so that the lobes together span exactly
      // w, however they were drawn.
      const step = (w * share) / whole
      // Sine over the lobe's place: the middle lobes rise highest and the outer ones stay low,
      // which gives the cloud its round back.
      const swell = Math.sin((Math.PI * (i + 0.5)) / count)
      const top = foot - h * (0.45 + 0.72 * swell) * (0.86 + 0.28 * r())
      // Inner lobes meet above the foot and leave notches; the last one comes down to the foot,
      // where the belly curve takes over and closes the shape at the start.
      const next = i < count - 1 ? foot - 0.5 * h * Math.sin((Math.PI * (i + 1)) / count) : foot
      path += `C${at([x - 0.1 * step, top])} ${at([x + 1.08 * step, top])} ${at([x + step, next])}`
      x += step
    }
    return `${path}C${at([0.3 * w, 0.62 * h])} ${at([-0.28 * w, 0.56 * h])} ${at([-w / 2, foot])}Z`
  })

/**
 * Three sines of different lengths make the skyline. Their sum plus 0.35 lies between -0.6 and
 * 1.3, so the far ridge with base 575 and amp 92 stays between about 455 and 630. The brush
 * strokes call this too, to start below the crest.
 */
const ridgeHeight = (base: number, amp: number, salt: number, x: number) =>
  base -
  amp *
    (0.55 * Math.sin(0.0021 * x + salt) +
      0.3 * Math.sin(0.0057 * x + 2.1 * salt) +
      0.1 * Math.sin(0.013 * x + 3.7 * salt) +
      0.35)

const ridgeLine = (base: number, amp: number, salt: number) =>
  cached(`ridge ${base} ${amp} ${salt}`, () => {
    // 126 points, 34 apart, run from -1100 to 3150. The wide margin keeps the ends of the ridge
    // out of sight when the camera moves.
    const points = Array.from({ length: 126 }, (_, i): Point => {
      const x = -1100 + 34 * i
      return [x, ridgeHeight(base, amp, salt, x)]
    })
    return `M${points.map(at).join("L")}`
  })

/**
 * Closes the line far below the frame at the same x as its last and first point; with other
 * numbers the sides would slant.
 */
const ridge = (base: number, amp: number, salt: number) => `${ridgeLine(base, amp, salt)}L3150 1400L-1100 1400Z`

const FAR = [575, 92, 1.3] as const
const NEAR = [648, 58, 2.7] as const
const RIVER = { x: -1100, y: 682, width: 4300, height: 420 }

/**
 * The bank's top edge stays within 15 units of 896. Grass reads the same function, so the blades
 * stand on the edge wherever it is changed.
 */
const bankHeight = (x: number) => 896 + 9 * Math.sin(0.0062 * x + 0.4) + 6 * Math.sin(0.017 * x)

const bankEdge = () => {
  const points = Array.from({ length: 106 }, (_, i): Point => [-1100 + 40 * i, bankHeight(-1100 + 40 * i)])
  return `M${points.map(at).join("L")}`
}

const BANK = /* @__PURE__ */ (() => `${bankEdge()}L3100 1400L-1100 1400Z`)()
/** Without the two straight lines that close it below. */
const BANK_EDGE = /* @__PURE__ */ (() => BANK.split("L").slice(0, -2).join("L"))()

/** Blades of grass along the bank, each a start, a bend and a tip. */
const grass = () =>
  cached("grass", () => {
    // Each blade starts 12 to 38 units below the edge, so its root is hidden in the bank, and
    // rises 26 to 80. The bend point leans by a fifth at 0.6 of the height, which curves the blade
    // near its tip.
    const r = seeded("grass")
    return Array.from({ length: 260 }, () => {
      const x = -700 + 3400 * r()
      const y = bankHeight(x) + 12 + 26 * r()
      const [lean, height] = [-26 + 52 * r(), 26 + 54 * r()]
      return [[x, y] as Point, [x + 0.2 * lean, y - 0.6 * height] as Point, [x + lean, y - height] as Point] as const
    })
  })
// end of kit

// kit ../stories-kit/reeds.tsx
type Leaf = { s: number; dir: number; len: number; lift: number }
/**
 * A stalk from (bx, by) up by `h`, its tip shifted sideways by `lean`. `ph` gives it a sway of its
 * own, `w` its breadth, and `hero` marks the firefly's reed, which is there before the bank grows.
 */
type Reed = {
  bx: number
  by: number
  h: number
  lean: number
  w: number
  ph: number
  plume: boolean
  hero?: boolean
  leaves: Leaf[]
}

/**
 * Fixed by hand, because the first shot and the firefly's seat depend on it. Its tip rests near
 * (548, 505). It must stay the first of the list: perch takes index 0.
 */
const HERO_REED: Reed = {
  bx: 500,
  by: 995,
  h: 490,
  lean: 48,
  w: 6.2,
  ph: 0.3,
  plume: false,
  hero: true,
  leaves: [
    { s: 0.3, dir: -1, len: 165, lift: 0.55 },
    { s: 0.48, dir: 1, len: 140, lift: 0.4 },
  ],
}

const reeds = (): Reed[] =>
  cached("reeds", () => {
    // The order of the draws is the order of the fields: another order would be another bank.
    const r = seeded("reeds-v2")
    // The number of leaves is drawn first, then three values for each. They alternate left and
    // right, beginning on the left, and join the stalk between 0.2 and 0.65 of its height.
    const leafSet = () =>
      Array.from({ length: r() < 0.5 ? 3 : 2 }, (_, j): Leaf => {
        const s = 0.2 + 0.45 * r()
        return { s, dir: j % 2 ? 1 : -1, len: 90 + 120 * r(), lift: 0.25 + 0.5 * r() }
      })
    const near = Array.from({ length: 18 }, (): Reed => {
      const bx = 140 + 880 * r()
      // 1 at x = 520 and 0 from 700 units away. A reed there grows 120 taller; one at 1020 gains
      // 120 * (1 - 500 / 700), about 34. This makes the clump highest around the firefly.
      const nearness = 1 - Math.min(1, Math.abs(bx - 520) / 700)
      const by = 985 + 45 * r()
      const h = 230 + 200 * r() + 120 * nearness
      const lean = -60 + 130 * r()
      return { bx, by, h, lean, w: 4 + 2.5 * r(), ph: 20 * r(), plume: r() < 0.7, leaves: leafSet() }
    })
    // Candidates across the whole width; those between 120 and 1040 are dropped because the near
    // clump stands there. The test comes right after the first draw, so a dropped reed uses up one
    // random number.
    const far = Array.from({ length: 40 }, (): Reed | null => {
      const bx = -760 + 3600 * r()
      if (bx > 120 && bx < 1040) return null
      const by = 975 + 60 * r()
      const h = 110 + 260 * r()
      const lean = -50 + 100 * r()
      return { bx, by, h, lean, w: 3.2 + 2.4 * r(), ph: 20 * r(), plume: r() < 0.6, leaves: leafSet() }
    })
    // The order is relied on elsewhere: 0 is the firefly's reed, 1 to 18 the near clump, the rest
    // the far ones. Reeds picks its colours by these positions.
    return [HERO_REED, ...near, ...far.filter(reed => reed !== null)]
  })

function reedCurve({ bx, by, h, lean, ph }: Reed, T: number): Curve {
  // At most about 3.5 percent of the height. The foot stays still, the bend takes a quarter of the
  // sway and the tip all of it, so the reed bends rather than slides.
  const sway = 0.035 * h * nz(0.42 * T, ph)
  const tip = bx + lean + sway
  return [
    [bx, by],
    [bx + 0.16 * lean + 0.25 * sway, by - 0.56 * h],
    [tip, by - h],
  ]
}

/**
 * The leaf starts on the stalk as it stands at this moment, so it follows the sway; pass the curve
 * of the same T. Its own flutter is added to the tip and differs with its height `s`.
 */
function leafCurve(stalk: Curve, { s, dir, len, lift }: Leaf, T: number, ph: number): Curve {
  const [x, y] = qb(stalk, s)
  const sway = 0.05 * len * nz(0.5 * T, ph + 7 * s)
  return [
    [x, y],
    [x + 0.42 * dir * len, y - (lift + 0.34) * len],
    [x + 0.92 * dir * len + sway, y - (lift - 0.12) * len + sway],
  ]
}

type ReedGeo = { stalk: Curve; leaves: Curve[]; plume: Curve[]; w: number; hero?: boolean }

/** The bank grows in the film's first nine seconds, outwards from the firefly's reed. */
function reedGeo(T: number): ReedGeo[] {
  // Recomputed from T on each call, with nothing kept between frames, so frames can be drawn in
  // any order or by themselves.
  return reeds().map((reed, i) => {
    const full = reedCurve(reed, T)
    // Farther reeds start later: one at x = 1720 begins 4.6 * 1200 / 2400 = 2.3 seconds after 2.7.
    // The step of 0.12 by index keeps neighbours from rising in line.
    const start = 2.7 + (4.6 * Math.abs(reed.bx - 520)) / 2400 + 0.12 * (i % 5)
    const g = reed.hero ? 1 : sm(start, start + 1.8, T)
    return g < 1 ? growing(reed, full, g, T) : grown(reed, full, T)
  })
}

/**
 * The stalk is cut at `g` in the way a Bézier curve is split, so the shorter stalk lies exactly on
 * the full one and nothing jumps when `grown` takes over.
 */
function growing({ leaves, ph, w }: Reed, full: Curve, g: number, T: number): ReedGeo {
  // A leaf waits until the stalk has passed its joint by a little: one at s = 0.45 opens after g =
  // 0.5. Without the wait it would hang in the air.
  const open = leaves.filter(({ s }) => s < 0.9 * g)
  return {
    stalk: [full[0], towards(full[0], full[1], g), qb(full, g)],
    leaves: open.map(leaf => {
      const [from, bend, tip] = leafCurve(full, leaf, T, ph)
      // The leaf is fully out when the stalk is 0.35 past its joint. The highest joint is below
      // 0.65, so the leaves are complete by g = 1.
      const k = clamp((g - leaf.s) / 0.35)
      return [from, towards(from, bend, k), towards(from, tip, k)]
    }),
    plume: [],
    w: w * (0.4 + 0.6 * g),
  }
}

function grown({ leaves, ph, w, plume, lean, hero }: Reed, full: Curve, T: number): ReedGeo {
  // The plume hangs from the stalk's tip, so it moves with the sway without any motion of its own
  // across.
  const [x, y] = full[2]
  // The strands fall to the side the reed leans to.
  const d = lean >= 0 ? 1 : -1
  const droop = 1 + 0.18 * nz(0.45 * T, ph)
  // Four strands fan out: their length grows by 7 from one to the next and `q` runs from -7.5 to
  // 7.5, which spreads the ends. The lengths breathe by up to 18 percent with the wind.
  const strand = (j: number): Curve => {
    const l = (34 + 7 * j) * droop
    const q = 5 * (j - 1.5)
    return [
      [x, y],
      [x + d * (0.7 * l + q), y + 4 + 0.4 * q],
      [x + d * (0.9 * l + q), y + 0.95 * l],
    ]
  }
  return {
    stalk: full,
    leaves: leaves.map(leaf => leafCurve(full, leaf, T, ph)),
    plume: plume ? [0, 1, 2, 3].map(strand) : [],
    w,
    hero,
  }
}
// end of kit

// kit ../stories-kit/bug.tsx
type Hero = {
  /** In the bank layer. */
  p: Point
  /** Degrees by which her head is raised. */
  ang: number
  /** 0 sits, 1 flies. */
  fly: number
  /**
   * Factor on the opacity of her halo and lamp. It carries the breathing light on the reed and the
   * pulse while she calls.
   */
  glow: number
  /**
   * Multiplied by the layer's scale when she is drawn; 0 makes her vanish into the moon of lights.
   */
  scale: number
  /** Turned round, so that she looks to the right. */
  right?: boolean
}

/**
 * The drawings that are made of SVG shapes. Pixel art is painted on a canvas instead, without this
 * firefly.
 */
type Manner = "ink" | "line" | "paper"

/**
 * Defines the glow gradient that Bug refers to by id. It must be rendered with the same `id` in
 * the same document, or her halo has no fill.
 */
function HaloDefs({ id, pal }: { id: string; pal: Pal }) {
  const stops = [
    [0, 0.95],
    [0.25, 0.5],
    [0.6, 0.14],
    [1, 0],
  ]
  return (
    <defs>
      <radialGradient id={`${id}-ffhalo`}>
        {stops.map(([offset, opacity]) => (
          <stop key={offset} offset={offset} stopColor={pal.glow} stopOpacity={opacity} />
        ))}
      </radialGradient>
    </defs>
  )
}

type BugProps = { h: Hero; L: LT; pal: Pal; id: string; style: Manner }

function Bug({ h, L, pal, id, style }: BugProps) {
  const { ink, paper, glow, mist } = pal
  // Position goes through the bank layer and her body is then drawn around (0, 0), so the shapes
  // below can use small fixed numbers.
  const [sx, sy] = toScreen(L, h.p)
  const s = L.s * h.scale
  // The beat follows the way she makes, so she beats her wings as fast in a slow replay.
  const flap = h.fly > 0 ? Math.sin(0.05 * h.p[0] + 0.03 * h.p[1]) : 0
  // Angles in degrees, folded at -22 and -8. In flight they open by 18 and 12 and beat by 26 and
  // 22 around that, each part multiplied by `fly`, so they open gradually at take-off.
  const wings = [-22 - h.fly * (18 + 26 * flap), -8 - h.fly * (12 + 22 * flap)]
  const isLine = style === "line"
  const lit = mix(glow, paper, 0.3)
  const body = isLine ? "none" : mix(ink, mist, 0.34)
  const edge = isLine ? paper : mix(paper, mist, 0.4)

  // A close-up enlarges the light by only a part, or it would flood the frame.
  const halo = s <= 1 ? s : 1 + 0.3 * (s - 1)
  // 57.3 is about 180 / π. The light sits slightly along the direction of her body and has to turn
  // with her.
  const turn = h.ang / 57.3
  const [gx, gy] = [1.5 * s * Math.cos(turn), 1.5 * s * Math.sin(turn)]
  const disc = (radius: number, opacity: number) => (
    <circle cx={f1(gx)} cy={f1(gy)} r={f1(radius * halo)} fill={`url(#${id}-ffhalo)`} opacity={opacity * h.glow} />
  )
  const size = s * (style === "paper" ? 1.1 : 1)
  // Takes whole path strings, so that several legs or both feelers can go into one element with
  // one style.
  const stroke = (d: string, colour: string, width: number, opacity = 1): ReactNode => (
    <path d={d} fill="none" stroke={colour} strokeWidth={width} strokeLinecap="round" opacity={opacity} />
  )
  // Both hind wings turn around the same joint at (-12, -6), whatever their own centre; that point
  // keeps them attached to the body while they beat.
  const hindWing = (
    cx: number,
    cy: number,
    rx: number,
    ry: number,
    angle: number,
    fill: number,
    line: [number, number],
  ) => (
    <ellipse
      {...{ cx, cy, rx, ry }}
      transform={`rotate(${f1(angle)} -12 -6)`}
      fill={paper}
      fillOpacity={fill}
      stroke={edge}
      strokeWidth={line[0]}
      strokeOpacity={line[1]}
    />
  )
  return (
    <g transform={`translate(${f1(sx)} ${f1(sy)})`}>
      {disc(150, 0.3)}
      {disc(46, 0.85)}
      <g transform={`scale(${((h.right ? -1 : 1) * size).toFixed(3)} ${size.toFixed(3)}) rotate(${f1(h.ang)})`}>
        {h.fly > 0 && (
          <g opacity={clamp(1.5 * h.fly)}>
            {hindWing(-4, -11, 13, 4.4, wings[0], 0.2, [0.6, 0.65])}
            {hindWing(-5, -10, 11, 3.8, wings[1], 0.14, [0.5, 0.55])}
          </g>
        )}
        <ellipse cx={2} cy={0} rx={8.6} ry={6} fill={lit} />
        <ellipse cx={3} cy={-0.6} rx={5} ry={3.3} fill={mix(glow, "#ffffff", 0.55)} opacity={0.6 + 0.4 * h.glow} />
        {stroke("M-2.5 -5.2Q-0.9 0 -2.5 5.2M2.2 -5.8Q4 0 2.2 5.8", mix(glow, ink, 0.4), 0.7, 0.45)}
        {stroke("M-15 2.4Q-9 5.4 -2.5 3.8", glow, 0.9, 0.28 * h.glow)}
        {h.fly < 0.5 && stroke("M-15 3L-18 8.6M-11 3.6L-11.8 9.6M-7 3.4L-4.8 9", edge, 0.75)}
        <path
          d="M-16.5 -3.5C-13 -10.5 -2.5 -11 2.5 -5.5C-2.5 -1.6 -11 -0.8 -16.5 -3.5Z"
          transform={`rotate(${f1(-22 * h.fly)} -15 -4)`}
          fill={body}
          stroke={edge}
          strokeWidth={0.8}
        />
        <ellipse
          cx={-17.5}
          cy={-2.6}
          rx={5.2}
          ry={4}
          fill={isLine ? "none" : mix(ink, mist, 0.22)}
          stroke={edge}
          strokeWidth={0.8}
        />
        <circle cx={-22.2} cy={-0.6} r={3.1} fill={body} stroke={edge} strokeWidth={0.8} />
        <circle cx={-23.3} cy={-1.3} r={1.15} fill={paper} />
        <circle cx={-23.6} cy={-1.4} r={0.5} fill={ink} />
        {stroke("M-22.8 -3.2Q-27.3 -11.7 -33.8 -13.2M-21.6 -3.6Q-23.1 -12.6 -27.6 -16.4", edge, 0.8)}
      </g>
    </g>
  )
}
// end of kit

// kit ../stories-kit/state.tsx
type State = {
  /**
   * Second of the film, kept beside the derived values because reeds, clouds and water compute
   * their own motion from it.
   */
  T: number
  cam: Cam
  /** 0 leaves the moon clear, 1 hides it. */
  cover: number
  /**
   * Optional: the drawing code tests for it, and without it neither the firefly nor the spreading
   * mask is drawn.
   */
  hero?: Hero
  /**
   * Opacity of the dark veil that Actors lays over the landscape and under the firefly, so that
   * she stands out.
   */
  dim: number
  swarm: boolean
  /** How far the picture has spread from the firefly's light, 0 to 1. */
  spread: number
}

/**
 * `id` prefixes the names of gradients, filters and masks. Two worlds on screen together need
 * different ones, or one would paint with the other's colours.
 */
type WorldProps = { S: State; pal: Pal; id: string }

/**
 * Keys must be in rising order of time, without two at the same time: spline searches for the
 * first later key and divides by the distance between neighbours.
 */
type Key = readonly [T: number, x: number, y: number]

/** A smooth way through timed points. It meets each at its time, and rests at both ends. */
function spline(keys: readonly Key[], T: number): Point {
  // 0 means T lies before the first key and -1 after the last. at() turns both into the right end:
  // at(0) is the first key, at(-1) the last.
  const next = keys.findIndex(([time]) => T < time)
  if (next <= 0) {
    const [, x, y] = keys.at(next)!
    return [x, y]
  }
  const [a, b] = [keys[next - 1], keys[next]]
  const span = b[0] - a[0]
  const u = (T - a[0]) / span
  // Speed at a key is the straight line between its neighbours. In the flight of page 3 the key at
  // 31 has (1030 - 1040) / (35 - 28) = -1.43 units a second across. End keys lack a neighbour and
  // get 0, hence the rest.
  const slope = (i: number, axis: 1 | 2) => {
    const [before, after] = [keys[i - 1], keys[i + 1]]
    return before && after ? (after[axis] - before[axis]) / (after[0] - before[0]) : 0
  }
  // A cubic through both keys with the given speeds. The speeds are per second, so they are
  // multiplied by the span to fit u, which runs from 0 to 1.
  const along = (axis: 1 | 2) =>
    (2 * u ** 3 - 3 * u ** 2 + 1) * a[axis] +
    (u ** 3 - 2 * u ** 2 + u) * span * slope(next - 1, axis) +
    (3 * u ** 2 - 2 * u ** 3) * b[axis] +
    (u ** 3 - u ** 2) * span * slope(next, axis)
  return [along(1), along(2)]
}

/**
 * The whole stage without enlargement: every layer maps to itself, since the scale is 1 and the
 * offsets are 0.
 */
const REST: Cam = { x: 960, y: 540, z: 1 }

/** Shots of a page: between two of them the camera glides. */
type Shot = readonly [T: number, x: number, y: number, z: number]

function camera(shots: readonly Shot[], T: number): Cam {
  // Shots need rising times like the keys of spline. Before the first and after the last the
  // camera stands still.
  const next = shots.findIndex(([time]) => T < time)
  if (next <= 0) {
    const [, x, y, z] = shots.at(next)!
    return { x, y, z }
  }
  const [a, b] = [shots[next - 1], shots[next]]
  // Eased between each pair of shots, so the camera comes to rest at each of them; spline, in
  // contrast, flies through its inner keys.
  const u = glide(a[0], b[0], T)
  // Evenly in logarithm, or a push would seem to speed up.
  return { x: lerp(a[1], b[1], u), y: lerp(a[2], b[2], u), z: Math.exp(lerp(Math.log(a[3]), Math.log(b[3]), u)) }
}

/**
 * She leaves the reed inside page 1, and heroPos, heroOf and the first flight all take this same
 * moment; a separate number in one of them would make her jump.
 */
const TAKE_OFF = 12.2
/** Where her friends wake up around her, when, and when she leaves with them. */
const CALL = { x: 612, y: 806, from: 45.9, to: 49.6 }
/** She flies into the moon of lights, from where the ending calls her. */
const HOME = 68.4

/**
 * Ways for each page in bank coordinates. The tables begin before their page does, page 3 at 24
 * for a cut at 28, because the trail and the angle look back in time and the small view of page 3
 * plays earlier seconds.
 */
const FLIGHTS: Record<number, readonly Key[]> = {
  // After her first moment off the reed.
  2: [
    [13, 650, 470],
    [14, 790, 420],
    [15.6, 950, 500],
    [17.4, 1120, 440],
    [19.4, 1200, 396],
    [22, 1160, 430],
    [25, 1215, 390],
    [28, 1170, 420],
  ],
  3: [
    [24, 1090, 420],
    [28, 1040, 440],
    [31, 985, 470],
    [35, 1030, 445],
    [41.8, 1012, 455],
    [45, 1000, 470],
  ],
  4: [
    [43.2, 1008, 459],
    [44, 1004, 465],
    [44.8, 850, 610],
    [CALL.from, CALL.x, CALL.y],
    [CALL.to, CALL.x, CALL.y],
    [51.4, 800, 560],
    [53.6, 1060, 420],
    [56, 1130, 385],
    [60, 1105, 410],
  ],
  5: [
    [59, 1090, 420],
    [62, 1130, 395],
    [66.6, 1110, 405],
    [HOME, MOON.x, MOON.y],
  ],
}

/** On the right side of her reed, a little below its tip. */
function perch(T: number): Point {
  // Takes the reed as it sways at T, so she rides with it. 0.9 is along the curve, near the tip.
  const [x, y] = qb(reedCurve(reeds()[0], T), 0.9)
  return [x + 12, y]
}

function heroPos(page: number, T: number): Point {
  // On the reed she follows it exactly, without the wandering noise added below.
  if (page === 1 && T < TAKE_OFF) return perch(T)
  // The first flight goes on over the cut from page 1 to page 2.
  const keys = page < 3 ? [[TAKE_OFF, ...perch(TAKE_OFF)] as const, ...FLIGHTS[2]] : (FLIGHTS[page] ?? FLIGHTS[5])
  const [x, y] = spline(keys, T)
  const isCalling = page === 4 && T > CALL.from && T < CALL.to
  // Strength of her wandering. It grows from 0 over 1.5 seconds after take-off, so she leaves the
  // seat without a jump, and falls to 0.3 while she calls her friends.
  const drift = isCalling ? 0.3 : page < 3 ? sm(TAKE_OFF, TAKE_OFF + 1.5, T) : 1
  return [x + 11 * drift * nz(0.9 * T, 3), y + 9 * drift * nz(1.1 * T, 8)]
}

function heroOf(page: number, T: number): Hero {
  const p = heroPos(page, T)
  if (page === 1 && T < TAKE_OFF) {
    // She clings to her reed, head up.
    return { p, ang: 84, fly: 0, glow: 0.82 + 0.18 * Math.sin(1.9 * T), scale: 1.5 }
  }
  // Where she was 0.12 seconds ago, computed afresh instead of remembered, so the angle is right
  // on a frame drawn by itself.
  const [bx, by] = heroPos(page, T - 0.12)
  // Positive when she rises, since y grows downwards. The 60 added to the distance damps the
  // angle: 10 up and 15 across gives about 7.6 degrees instead of 33.7.
  const climb = (Math.atan2(by - p[1], 60 + Math.abs(p[0] - bx)) * 180) / Math.PI
  const fly = page === 1 ? clamp((T - TAKE_OFF) / 0.5) : 1
  // On the way back to the reeds at the start of page 4 she faces left; from the call on she faces
  // right like elsewhere in flight.
  const isGoingBack = page === 4 && T < CALL.from
  const isCalling = page === 4 && T >= CALL.from && T < CALL.to
  const glow = isCalling ? 0.75 + 0.25 * Math.sin(4.2 * (T - CALL.from)) : page === 3 ? 0.8 + 0.1 * nz(T, 1) : 1
  // Once in the moon of lights she is one of them, and the ending draws her where it needs her.
  const scale = page === 5 ? 1.5 * (1 - sm(HOME - 0.5, HOME, T)) : 1.5
  return { p, ang: clamp(climb, -35, 35), fly, glow, scale, right: !isGoingBack }
}

/**
 * Neighbouring pages join: page 1 ends on the view with which page 2 starts, and page 3 on the
 * first view of page 4. Changing one of these means changing its partner. Page 5 starts close up
 * because the page turn hides the cut.
 */
const SHOTS: Record<number, readonly Shot[]> = {
  1: [
    [1.8, 590, 500, 3.1],
    [11.6, 960, 540, 1],
  ],
  2: [
    [14, 960, 540, 1],
    [17.2, 1160, 470, 1.62],
    [20, 1080, 510, 1.12],
  ],
  3: [
    [28, 960, 540, 1],
    [43.8, 1010, 520, 1.07],
  ],
  4: [
    [44, 1010, 520, 1.07],
    [46.6, 660, 840, 1.78],
    [48.8, 680, 846, 1.9],
    [52.4, 960, 540, 1],
  ],
  5: [
    [60, 1250, 400, 1.5],
    [63.6, 960, 540, 1],
  ],
}

/**
 * Covers for the first three pages. Page 2 lets the clouds come near, page 3 closes them by 31.6;
 * stateFor takes 1 for a page that is not listed, so the drawn moon stays hidden after that.
 */
const COVER: Record<number, (T: number) => number> = {
  1: () => 0,
  2: T => 0.22 * sm(15, 28, T),
  3: T => lerp(0.6, 1, sm(28.1, 31.6, T)),
}

/**
 * Written so that the veil has no step between pages: page 3 ends at 0.26 where page 4 begins, and
 * page 4 settles at 0.26 + 0.08 - 0.22 = 0.12, the value of page 5.
 */
const DIM: Record<number, (T: number) => number> = {
  3: T => 0.26 * sm(28.4, 31.6, T),
  4: T => 0.26 + 0.08 * sm(44, 46, T) - 0.22 * sm(50, 54.5, T),
  5: () => 0.12,
}

/** The same page at the same time is always the same picture. */
function stateFor(page: number, T: number): State {
  // Collects in one object what depends on page and time. The styles draw from it, which is why a
  // change of style keeps the camera, the clouds and the firefly where they are.
  return {
    T,
    cam: SHOTS[page] ? camera(SHOTS[page], T) : REST,
    cover: (COVER[page] ?? (() => 1))(T),
    hero: heroOf(page, T),
    dim: (DIM[page] ?? (() => 0))(T),
    swarm: page > 3,
    spread: page === 1 ? sm(0.2, 8.6, T) : 1,
  }
}
// end of kit

// kit ../stories-kit/ink-strokes.tsx
/** Short slanting strokes that begin just under a ridge. */
const strokesFor = (base: number, amp: number, salt: number) =>
  cached(`cun${base}`, () => {
    // Strokes begin 8 to 38 units under the crest given by ridgeHeight. The cache key holds the
    // base alone, so two ridges with the same base would share their strokes.
    const r = seeded(`cun-${base}`)
    return Array.from({ length: 90 }, () => {
      const x = -1000 + 4000 * r()
      const y = ridgeHeight(base, amp, salt, x) + 8 + 30 * r()
      const l = 18 + 46 * r()
      const sign = r() < 0.5 ? -1 : 1
      return { x, y, dx: sign * l * (0.35 + 0.4 * r()), dy: l, w: 1.6 + 2.6 * r(), o: 0.08 + 0.14 * r() }
    })
  })

/** The soft dabs that a cloud is built from, its lit heads last. */
const puffs = (w: number, h: number, salt: number) =>
  cached(`puffs ${salt}`, () => {
    // 26 dabs on 13 places: indexes 0 to 12 form the body, 13 to 25 the lit heads above it.
    // InkWorld paints them in this order, so the light lies on top.
    const r = seeded(`puffs-${salt}`)
    return Array.from({ length: 26 }, (_, i) => {
      const along = ((i % 13) + 0.2 + 0.6 * r()) / 13 - 0.5
      // 1 in the middle and near 0 at the sides, so the dabs rise highest at the cloud's centre.
      const swell = Math.cos(Math.PI * along)
      const lit = i >= 13
      return {
        cx: f1(along * 0.92 * w),
        cy: f1(0.2 * h - (lit ? 0.62 : 0.26) * h * swell * (0.7 + 0.5 * r())),
        rx: f1(w * (lit ? 0.07 + 0.05 * r() : 0.12 + 0.08 * r())),
        ry: f1(h * (lit ? 0.2 + 0.12 * r() : 0.26 + 0.3 * swell)),
        lit,
      }
    })
  })

/** Trees on the far bank, dabbed in with the tip of the brush. */
const trees = () =>
  cached("trees", () => {
    // 210 trees in front of the near ridge, standing on y = 688, a little below the river's upper
    // edge at 682.
    const r = seeded("trees")
    return Array.from({ length: 210 }, () => {
      const x = -900 + 3700 * r()
      // Two waves along the bank make groves and gaps. Where the sum is low the height is held at
      // a quarter, so the row thins out without breaking.
      const grove = Math.sin(0.0047 * x + 0.8) + 0.6 * Math.sin(0.013 * x)
      const height = (10 + 26 * r()) * Math.max(0.25, 0.62 + 0.5 * grove)
      const dab: Curve = [
        [x, 688],
        [x + 3 - 6 * r(), 688 - 0.5 * height],
        [x + 4 - 8 * r(), 688 - height],
      ]
      return {
        d: taper(dab, s => 0.62 * height * Math.sin(Math.PI * Math.min(1, 0.18 + 0.82 * s)) ** 0.8 + 0.4),
        o: 0.35 + 0.4 * r(),
      }
    })
  })

/** Long flat strokes of the brush on the water. */
const ripples = () =>
  cached("ripples", () => {
    const r = seeded("ripples")
    return Array.from({ length: 64 }, () => {
      // One number places a ripple near or far: a greater depth is lower in the picture and gives
      // a thicker stroke. That link makes the water look flat and receding.
      const depth = r()
      return {
        x: -900 + 3700 * r(),
        y: 694 + 250 * depth ** 1.2,
        l: 60 + 260 * r(),
        w: 1.4 + 3.6 * depth,
        o: 0.08 + 0.2 * r(),
        k: r() * 40,
      }
    })
  })
// end of kit

// kit ../stories-kit/spread.tsx
/** Drops around her: where, how much later than the first, and how large. */
const DROPS = [
  [0, 0, 0, 1],
  [-150, 90, 0.01, 0.7],
  [170, 60, 0.02, 0.72],
  [60, -150, 0.03, 0.68],
  [-110, -120, 0.04, 0.6],
  [-300, 210, 0.1, 0.62],
  [350, 150, 0.13, 0.66],
  [240, -260, 0.16, 0.7],
  [-330, -190, 0.2, 0.6],
]
/** So many are there from the first frame. */
const FIRST = 5

function Spread({ S, id, children }: { S: State; id: string; children: ReactNode }) {
  // When the picture has spread fully, the children are drawn without a mask, which would cost
  // time in each later frame and show nothing new. The same happens if there is no firefly to
  // spread from.
  if (S.spread >= 1 || !S.hero) return <g>{children}</g>
  // The mask works in frame coordinates, so her place has to go through the camera first; the
  // drops then follow her during the opening shot.
  const [x, y] = toScreen(layer(S.cam, K.bank), S.hero.p)
  return (
    <g>
      <defs>
        <radialGradient id={`${id}-drop`}>
          <stop offset={0} stopColor="#fff" />
          <stop offset={0.45} stopColor="#fff" />
          <stop offset={0.75} stopColor="#fff" stopOpacity={0.4} />
          <stop offset={1} stopColor="#fff" stopOpacity={0} />
        </radialGradient>
        <mask id={`${id}-spread`} maskUnits="userSpaceOnUse" x={0} y={0} width={W} height={H}>
          {DROPS.map(([dx, dy, delay, size], i) => {
            // A late drop starts at its delay and still ends at 1. With a delay of 0.2, a spread
            // of 0.6 gives 0.5. The circles then also move outwards, up to 2.6 times their first
            // distance.
            const q = clamp((S.spread - delay) / (1 - delay))
            const reach = 1 + 1.6 * q
            return (
              <circle
                key={i}
                cx={f1(x + dx * reach)}
                cy={f1(y + dy * reach)}
                r={f1(size * ((i < FIRST ? 300 : 0) + 2700 * q ** 1.5))}
                fill={`url(#${id}-drop)`}
              />
            )
          })}
        </mask>
      </defs>
      <g mask={`url(#${id}-spread)`}>{children}</g>
    </g>
  )
}
// end of kit

// kit ../stories-kit/ink-world.tsx
function InkWorld({ S, pal, id }: WorldProps) {
  // The ink wash landscape, painted from back to front: sky, moon, clouds, ridges, river, bank,
  // reeds. Each part sits in a group with its layer's matrix. The plain ink rectangle under Spread
  // is what shows where the picture has not yet arrived.
  const { ink, paper, mist } = pal
  // A scale from ink to mist. Washes has the same one, so a tone means the same colour in shapes
  // and in gradients.
  const tone = (t: number) => mix(ink, mist, t)
  const [moon, cloud, far, near, river, bank] = [K.moon, K.cloud, K.far, K.near, K.river, K.bank].map(depth =>
    layer(S.cam, depth),
  )
  const url = (name: string) => `url(#${id}-${name})`
  // What is left of the moonlight: 1 under a clear sky, 0.1 when clouds hide the moon. It dims the
  // shine around the moon and its reflection on the water.
  const light = 1 - 0.9 * S.cover

  return (
    <g>
      <HaloDefs id={id} pal={pal} />
      <Washes pal={pal} id={id} />
      <rect width={W} height={H} fill={ink} />
      <Spread S={S} id={id}>
        <rect width={W} height={H} fill={url("sky")} />
        {stars().map(({ x, y, r, ph }, i) => (
          <circle
            key={i}
            cx={f1(x)}
            cy={f1(y)}
            r={f1(r)}
            fill={paper}
            opacity={f1(10 * (0.5 + 0.3 * nz(0.7 * S.T, ph))) / 10}
          />
        ))}
        <g transform={layerTransform(moon)}>
          <circle cx={MOON.x} cy={MOON.y} r={430} fill={url("shine")} opacity={0.45 + 0.55 * light} />
          <g opacity={1 - sm(0.45, 1, S.cover)}>
            <circle cx={MOON.x} cy={MOON.y} r={MOON_R} fill={url("moon")} />
            <path d={MARIA} fill={mix(paper, mist, 0.5)} opacity={0.32} />
          </g>
        </g>
        <g transform={layerTransform(cloud)}>
          {CLOUDS.map(one => {
            // A cloud's drift is added inside the cloud layer, so a push of the camera enlarges it
            // with the cloud.
            const [x, y] = cloudAt(one, S.cover, S.T)
            return (
              <g key={one.salt} transform={`translate(${f1(x)} ${f1(y)})`}>
                {puffs(one.w, one.h, one.salt).map(({ cx, cy, rx, ry, lit }, j) => (
                  <ellipse key={j} {...{ cx, cy, rx, ry }} fill={url(lit ? "lit" : "puff")} />
                ))}
              </g>
            )
          })}
        </g>
        <Ridge L={layerTransform(far)} shape={FAR} fill={url("far")} pal={pal} rim={0.2} />
        <rect y={f1(toScreen(far, [0, 560])[1])} width={W} height={f1(190 * far.s)} fill={url("haze")} />
        <Ridge L={layerTransform(near)} shape={NEAR} fill={url("near")} pal={pal} rim={0.34} />
        <g transform={layerTransform(near)}>
          {cached(`trees ${ink}`, () => (
            <g fill={mix(ink, "#000000", 0.25)}>
              {trees().map(({ d, o }, i) => (
                <path key={i} d={d} opacity={o.toFixed(2)} />
              ))}
            </g>
          ))}
        </g>
        <g transform={layerTransform(river)}>
          <rect {...RIVER} fill={url("river")} />
          <Water T={S.T} light={light} pal={pal} />
        </g>
        <g transform={layerTransform(bank)}>
          <path d={BANK} fill={mix(ink, "#000000", 0.35)} />
          <path d={BANK_EDGE} fill="none" stroke={tone(0.5)} strokeWidth={3} opacity={0.35} />
          <Grass colour={mix(ink, "#000000", 0.3)} rim={tone(0.34)} />
          <Reeds S={S} pal={pal} />
        </g>
      </Spread>
    </g>
  )
}

type StopOf = [offset: number, colour: string, opacity: number]

/**
 * The gradients of InkWorld. Names here and in its url calls must match, since a reference that
 * finds nothing leaves the shape without that fill.
 */
function Washes({ pal, id }: { pal: Pal; id: string }) {
  const { ink, paper, mist } = pal
  const tone = (t: number) => mix(ink, mist, t)
  const fade = (name: string, stops: StopOf[], more = {}) => (
    <linearGradient id={`${id}-${name}`} x1={0} y1={0} x2={0} y2={1} {...more}>
      {stops.map(([offset, colour, opacity]) => (
        <stop key={offset} offset={offset} stopColor={colour} stopOpacity={opacity} />
      ))}
    </linearGradient>
  )
  // Ties a gradient to heights in the layer instead of the shape's own box. The ridges reach down
  // to 1400, and a gradient over that box would show little more than its upper part in the frame.
  const fixed = (y1: number, y2: number) => ({ gradientUnits: "userSpaceOnUse", y1, y2 })
  return (
    <defs>
      {fade("sky", [
        [0, mix(ink, "#000000", 0.3), 1],
        [0.42, tone(0.16), 1],
        [0.68, tone(0.5), 1],
        [1, tone(0.2), 1],
      ])}
      {fade(
        "far",
        [
          [0, tone(0.3), 1],
          [0.28, tone(0.42), 0.85],
          [1, tone(0.6), 0],
        ],
        fixed(470, 700),
      )}
      {fade(
        "near",
        [
          [0, tone(0.06), 1],
          [0.4, tone(0.2), 0.96],
          [1, tone(0.48), 0.25],
        ],
        fixed(580, 720),
      )}
      {fade(
        "river",
        [
          [0, tone(0.56), 1],
          [0.3, tone(0.34), 1],
          [1, tone(0.08), 1],
        ],
        fixed(682, 990),
      )}
      {fade("haze", [
        [0, mist, 0],
        [0.5, mix(mist, paper, 0.3), 0.34],
        [1, mist, 0],
      ])}
      <radialGradient id={`${id}-shine`}>
        <stop offset={0} stopColor={mix(mist, paper, 0.7)} stopOpacity={0.62} />
        <stop offset={0.3} stopColor={mix(mist, paper, 0.4)} stopOpacity={0.3} />
        <stop offset={1} stopColor={mist} stopOpacity={0} />
      </radialGradient>
      {["puff", "lit"].map(name => (
        <radialGradient key={name} id={`${id}-${name}`} cx={0.5} cy={name === "lit" ? 0.42 : 0.5}>
          <stop
            offset={0}
            stopColor={name === "lit" ? mix(mist, paper, 0.35) : tone(0.52)}
            stopOpacity={name === "lit" ? 0.5 : 1}
          />
          <stop
            offset={0.55}
            stopColor={name === "lit" ? mist : tone(0.5)}
            stopOpacity={name === "lit" ? 0.22 : 0.86}
          />
          <stop offset={1} stopColor={tone(0.5)} stopOpacity={0} />
        </radialGradient>
      ))}
      <radialGradient id={`${id}-moon`} cx={0.42} cy={0.4} r={0.62}>
        <stop offset={0} stopColor={paper} />
        <stop offset={0.75} stopColor={mix(paper, mist, 0.1)} />
        <stop offset={1} stopColor={mix(paper, mist, 0.42)} />
      </radialGradient>
    </defs>
  )
}

function Water({ T, light, pal }: { T: number; light: number; pal: Pal }) {
  // One light colour and the same dark one twice: chosen by index modulo 3, a third of the ripples
  // are light.
  const colours = [mix(pal.mist, pal.paper, 0.4), ...[0, 1].map(() => mix(pal.ink, "#000000", 0.45))]
  return (
    <>
      {ripples().map(({ x, y, l, w, o, k }, i) => {
        // Each ripple slides to and fro by up to 22 units in a rhythm of its own, given by `k`.
        const from = x + 22 * nz(0.25 * T, k)
        const stroke: Curve = [
          [from, y],
          [from + l / 2, y + 2.5],
          [from + l, y - 1],
        ]
        return (
          <path key={i} d={taper(stroke, s => w * Math.sin(Math.PI * s) ** 0.7)} fill={colours[i % 3]} opacity={o} />
        )
      })}
      {Array.from({ length: 15 }, (_, i) => {
        // The moon's reflection, 15 strokes one below the other. The first is about 150 wide, the
        // last 66, each breathing by up to 18 percent around 0.82 of that.
        const width = (150 - 6 * i) * (0.82 + 0.18 * nz(0.9 * T, i))
        const x = MOON.x - width / 2 + (6 + 1.6 * i) * nz(0.7 * T, i + 20)
        const y = 698 + 15.5 * i
        // Anchored on the moon's x in the river layer, so the reflection can shift against the
        // moon when the camera moves sideways.
        const stroke: Curve = [
          [x, y],
          [x + width / 2, y + 3],
          [x + width, y],
        ]
        return (
          <path
            key={i}
            d={taper(stroke, s => (4 + 0.5 * i) * Math.sin(Math.PI * s) ** 0.6)}
            fill={pal.paper}
            opacity={(0.78 - 0.036 * i) * light}
          />
        )
      })}
    </>
  )
}

/** The moon's seas. */
const MARIA =
  "M1342 262c18 -22 46 -20 58 -4s-6 34 -28 34s-42 -12 -30 -30ZM1412 318c14 -14 40 -12 44 4s-14 30 -32 26s-24 -18 -12 -30ZM1366 342c10 -8 26 -4 26 8s-16 16 -26 10s-10 -12 0 -18Z"

/**
 * `shape` holds base, amplitude and salt in the order that ridge, ridgeLine and strokesFor take
 * them; it is spread into all three.
 */
type RidgeProps = { L: string; shape: readonly [number, number, number]; fill: string; pal: Pal; rim: number }

function Ridge({ L, shape, fill, pal, rim }: RidgeProps) {
  const dark = mix(pal.ink, "#000000", 0.5)
  // The finished elements are kept, not just the numbers. React gets the same object again on the
  // next frame and can skip the 90 paths. Ink is in the key because the colour is baked in.
  const strokes = cached(`ridge strokes ${shape[0]} ${pal.ink}`, () => (
    <g fill={dark}>
      {strokesFor(...shape).map(({ x, y, dx, dy, w, o }, i) => {
        // The bend lies a fifth across and 0.6 down, so the stroke falls steeply first and then
        // sweeps to the side.
        const stroke: Curve = [
          [x, y],
          [x + 0.2 * dx, y + 0.6 * dy],
          [x + dx, y + dy],
        ]
        return (
          <path
            key={i}
            d={taper(stroke, s => 2.2 * w * Math.sin(Math.PI * (0.1 + 0.9 * s)) + 0.3)}
            opacity={(0.8 * o).toFixed(3)}
          />
        )
      })}
    </g>
  ))
  return (
    <g transform={L}>
      <path d={ridge(...shape)} fill={fill} />
      {/* Ink gathers at the crest of a wet wash. */}
      {[62, 52, 43, 34, 26, 18, 11, 4].map(width => (
        <path
          key={width}
          d={ridgeLine(...shape)}
          transform={`translate(0 ${width / 2})`}
          fill="none"
          stroke={dark}
          strokeWidth={width}
          opacity={0.2 * rim}
        />
      ))}
      {strokes}
    </g>
  )
}

/**
 * 260 blades kept as one element per colour. They do not sway, so the same element serves for the
 * whole film.
 */
const Grass = ({ colour, rim }: { colour: string; rim: string }) =>
  cached(`grass ${colour}`, () => (
    <g>
      {grass().map((blade, i) => (
        <path
          key={i}
          d={taper(blade, s => 4.4 * (1 - s) + 0.5)}
          fill={i % 4 ? colour : rim}
          opacity={i % 4 ? 1 : 0.7}
        />
      ))}
    </g>
  ))

/** A brush that is set down, pressed, and lifted at the tip. */
const pressed = (width: number) => (s: number) => width * Math.sin(Math.PI * Math.min(1, 0.12 + 0.88 * s)) ** 0.8 + 0.4

function Reeds({ S, pal }: { S: State; pal: Pal }) {
  const { ink, paper, mist } = pal
  // Those that stand apart are further off, and paler.
  const colours = [...[0.5, 0.34, 0.42].map(t => mix(ink, "#000000", t)), mix(ink, "#000000", 0.15), ink]
  // Index 0 is the firefly's reed and lighter than the rest. 1 to 18 take the first three dark
  // tones in turn, and the far ones from 19 on the two paler tones at positions 3 and 4.
  return reedGeo(S.T).map(({ stalk, leaves, plume, w, hero }, i) => (
    <g key={i} fill={hero ? mix(ink, mist, 0.16) : colours[i > 18 ? 3 + (i % 2) : i % 3]}>
      <path
        d={[...leaves.map(leaf => taper(leaf, pressed(w + 5))), taper(stalk, s => (w + 2.4) * (1 - 0.7 * s))].join("")}
      />
      {plume.map((strand, j) => (
        <path
          key={j}
          d={line(strand)}
          fill="none"
          stroke={mix(mist, paper, 0.3)}
          strokeWidth={f1(4.4 - 0.6 * j)}
          strokeLinecap="round"
          opacity={0.5}
        />
      ))}
    </g>
  ))
}
// end of kit

// kit ../stories-kit/line-world.tsx
const WATER_LINES = [700, 728, 762, 806, 858]

/**
 * One path string for 70 short slanting strokes, so they cost a single element. They start around
 * y = 668, on the slope of the near ridge.
 */
const hatching = () =>
  cached("hatch", () => {
    const r = seeded("hatch")
    return Array.from({ length: 70 }, () => {
      const x = -900 + 3900 * r()
      const l = 16 + 30 * r()
      return `M${f1(x)} ${f1(668 + 10 * Math.sin(0.01 * x))}l${f1(-0.6 * l)} ${f1(l)}`
    }).join("")
  })

/**
 * The same landscape in outlines that can draw themselves: `draw` goes from 0, nothing, towards 1.
 * Strokes and fill are set on the outer group, so a shape that needs another fill must say so.
 */
function LineWorld({ S, pal, id, draw }: WorldProps & { draw: number }) {
  const { ink, paper } = pal
  // Gives each part its own stretch of the drawing. The far ridge with delay 0.25 and span 0.5
  // begins at draw = 0.25 and is finished at 0.75.
  const p = (delay: number, span = 0.45) => clamp((draw - delay) / span)
  // Hands the layer's scale to the painter, which divides line widths by it. The pen thus keeps
  // its width on screen while the camera moves in.
  const Layer = (depth: number, paint: (s: number) => ReactNode) => {
    const L = layer(S.cam, depth)
    return <g transform={layerTransform(L)}>{paint(L.s)}</g>
  }
  // The whole line counts as 1, so that its dash can grow from its start.
  const traced = (key: string | number, d: string, width: number, progress: number, opacity = 0.9, more = {}) => (
    <path
      key={key}
      d={d}
      pathLength={1}
      strokeWidth={width.toFixed(2)}
      strokeDasharray="1 1"
      strokeDashoffset={(1 - progress).toFixed(4)}
      opacity={opacity}
      {...more}
    />
  )
  // Builds a list of elements from a count; the painter must set the keys, as it alone knows the
  // index.
  const times = (count: number, paint: (i: number) => ReactNode) => Array.from({ length: count }, (_, i) => paint(i))
  const geo = reedGeo(S.T)

  return (
    <g fill="none" stroke={paper} strokeLinecap="round" strokeLinejoin="round">
      <rect width={W} height={H} fill={ink} stroke="none" />
      <HaloDefs id={id} pal={pal} />
      {stars().map(({ x, y }, i) => (
        <path
          key={i}
          d={`M${f1(x - 4)} ${f1(y)}h8M${f1(x)} ${f1(y - 4)}v8`}
          strokeWidth={1.2}
          opacity={0.5 * p(0.1 + 0.04 * (i % 7), 0.2)}
        />
      ))}
      {Layer(K.moon, s => (
        <>
          {traced("moon", circle(MOON.x, MOON.y, MOON_R), 2.6 / s, p(0.05))}
          {traced("ring", circle(MOON.x, MOON.y, MOON_R + 26), 1.2 / s, 1, 0.35 * p(0.15), {
            strokeDasharray: "0.02 0.03",
          })}
          {times(3, i => {
            // Three short arcs inside the moon, stepping right and up by 22 and 30 units.
            const [x, y] = [MOON.x - 70 + 22 * i, MOON.y + 50 - 30 * i]
            return traced(i, `M${x} ${y}Q${x + 30} ${y - 12} ${x + 60} ${y}`, 1.4 / s, p(0.2 + 0.05 * i), 0.45)
          })}
        </>
      ))}
      {Layer(K.cloud, s =>
        CLOUDS.map((cloud, i) => {
          const { w, h, bumps, salt } = cloud
          // Same place as in the other styles, since it comes from cover and T alone; the clouds
          // therefore stay put when one style gives way to the next.
          const [x, y] = cloudAt(cloud, S.cover, S.T)
          const curl = `M${f1(-0.3 * w)} ${f1(0.1 * h)}Q${f1(-0.15 * w)} ${f1(-0.2 * h)} 0 ${f1(0.1 * h)}`
          // A traced cloud hides what lies behind it.
          const solid = { fill: ink, fillOpacity: p(0.3 + 0.05 * i) }
          return (
            <g key={salt} transform={`translate(${f1(x)} ${f1(y)})`}>
              {traced("cloud", cloudPath(w, h, bumps, salt), 2.4 / s, p(0.18 + 0.05 * i), 0.9, solid)}
              {traced("curl", curl, 1.4 / s, p(0.35 + 0.05 * i), 0.5)}
            </g>
          )
        }),
      )}
      {Layer(K.far, s => traced("far", ridgeLine(...FAR), 2.2 / s, p(0.25, 0.5), 0.75))}
      {Layer(K.near, s => (
        <>
          {traced("near", ridgeLine(...NEAR), 2.4 / s, p(0.32, 0.5), 0.85)}
          <path d={hatching()} strokeWidth={1.3 / s} strokeLinecap="butt" opacity={0.32 * p(0.5, 0.3)} />
        </>
      ))}
      {Layer(K.river, s => (
        <>
          {WATER_LINES.map((y, i) =>
            traced(y, `M-1000 ${y}H3000`, 1.5 / s, 1, (0.5 - 0.06 * i) * p(0.4 + 0.04 * i, 0.3), {
              strokeDasharray: `${0.05 + 0.01 * i} ${0.03 + 0.01 * i}`,
              strokeDashoffset: (-0.004 * S.T * (i + 1)).toFixed(5),
            }),
          )}
          {times(12, i => (
            <path
              key={i}
              d={`M${f1(MOON.x - (60 - 4 * i) + 10 * nz(S.T, i))} ${712 + 14 * i}h${120 - 8 * i}`}
              strokeWidth={2 / s}
              opacity={(0.6 - 0.03 * i) * p(0.5, 0.3)}
            />
          ))}
        </>
      ))}
      {Layer(K.bank, s => (
        <>
          {traced("bank", BANK_EDGE, 2.4 / s, p(0.45))}
          {geo.map(({ stalk, leaves, plume }, i) => (
            <g key={i}>
              {traced("stalk", line(stalk), 2.1 / s, p(0.5 + 0.03 * (i % 9), 0.35))}
              {leaves.map((leaf, j) => traced(j, line(leaf), 1.6 / s, p(0.62 + 0.03 * (i % 7), 0.3), 0.8))}
              {plume.map((strand, j) => traced(`p${j}`, line(strand), 1.2 / s, p(0.7, 0.25), 0.55))}
            </g>
          ))}
        </>
      ))}
    </g>
  )
}

/**
 * The arc ends 0.01 before its start, because SVG leaves out an arc whose ends coincide. Z closes
 * the tiny gap, and as a path the circle can be traced by its dash.
 */
const circle = (x: number, y: number, r: number) => `M${x} ${y - r}a${r} ${r} 0 1 1 -0.01 0Z`
// end of kit

// kit ../stories-kit/paper-world.tsx
/** A leaf is widest in its first half, and ends in a point. */
const leafWidth = (width: number) => (s: number) =>
  width * Math.max(0, Math.sin(Math.PI * Math.min(1, 1.15 * s))) ** 0.6 + 0.3

/**
 * A strip of paper with a scalloped top. The points between the scallops stand still at `y`, while
 * the control points rise and fall with T, so the waves rock in place instead of travelling.
 */
function wave(i: number, y: number, T: number): string {
  let top = `M-1100 ${y}`
  // 47 pieces of 90 units reach from -1100 to 3130, past the strip's lower corners at 3100 and far
  // outside the frame.
  for (let x = -1100; x <= 3100; x += 90) {
    top += `Q${x + 45} ${f1(y - 10 - 2 * i + 4 * Math.sin(0.9 * T + 0.012 * x + i))} ${x + 90} ${y}`
  }
  return `${top}L3100 ${y + 40 + 12 * i}L-1100 ${y + 40 + 12 * i}Z`
}

function PaperWorld({ S, pal, id }: WorldProps) {
  // The landscape as layers of cut paper. The outer `cut` filter roughens the edges of the sheets
  // together, `sh` gives each sheet its shadow, and the fibre rectangle lies over the whole at low
  // opacity.
  const { ink, paper, mist } = pal
  const tone = (t: number) => mix(ink, mist, t)
  const pale = (t: number) => mix(mist, paper, t)
  const url = (name: string) => `url(#${id}-${name})`
  // The shadow filter sits on the outer group and the camera's matrix on the inner one, so the
  // shadow keeps its offset of 9 on screen however far the layer is enlarged.
  const sheet = (depth: number, paint: (s: number) => ReactNode) => {
    const L = layer(S.cam, depth)
    return (
      <g filter={url("sh")}>
        <g transform={layerTransform(L)}>{paint(L.s)}</g>
      </g>
    )
  }
  // A light line along a sheet's edge that suggests the paper's thickness; divided by the scale to
  // stay 2.4 wide on screen.
  const lip = (d: string, s: number) => (
    <path d={d} fill="none" stroke={paper} strokeWidth={(2.4 / s).toFixed(2)} opacity={0.35} />
  )
  return (
    <g>
      <defs>
        <filter id={`${id}-sh`} x="-10%" y="-10%" width="120%" height="140%">
          <feDropShadow dx={0} dy={9} stdDeviation={9} floodColor="#000000" floodOpacity={0.62} />
        </filter>
        <filter id={`${id}-cut`} filterUnits="userSpaceOnUse" x={-50} y={-50} width={W + 100} height={H + 100}>
          <feTurbulence type="fractalNoise" baseFrequency={0.06} numOctaves={2} seed={21} result="noise" />
          <feDisplacementMap in="SourceGraphic" in2="noise" scale={3} xChannelSelector="R" yChannelSelector="G" />
        </filter>
        <filter id={`${id}-fiber`} filterUnits="userSpaceOnUse" x={0} y={0} width={W} height={H}>
          <feTurbulence type="fractalNoise" baseFrequency="0.7 0.18" numOctaves={3} seed={5} />
          <feColorMatrix values="0 0 0 0 1  0 0 0 0 1  0 0 0 0 1  1.1 0 0 0 -0.5" />
        </filter>
        <linearGradient id={`${id}-psky`} x1={0} y1={0} x2={0} y2={1}>
          <stop offset={0} stopColor={mix(ink, "#000000", 0.25)} />
          <stop offset={1} stopColor={tone(0.2)} />
        </linearGradient>
        <radialGradient id={`${id}-pmoon`} cx={0.42} cy={0.38} r={0.7}>
          <stop offset={0} stopColor={paper} />
          <stop offset={1} stopColor={pale(0.6)} />
        </radialGradient>
      </defs>
      <HaloDefs id={id} pal={pal} />
      <rect width={W} height={H} fill={url("psky")} />
      {stars().map(
        ({ x, y, r }, i) =>
          i % 2 === 0 && <circle key={i} cx={f1(x)} cy={f1(y)} r={f1(1.5 * r)} fill={paper} opacity={0.6} />,
      )}
      <g filter={url("cut")}>
        {sheet(K.moon, () => (
          <circle cx={MOON.x} cy={MOON.y} r={MOON_R} fill={url("pmoon")} />
        ))}
        {sheet(K.cloud, () =>
          CLOUDS.map((cloud, i) => {
            // A second, smaller sheet lies on each cloud, with one bump fewer. Its salt is 10
            // higher, which gives it another outline than the cloud below.
            const { w, h, bumps, salt } = cloud
            const [x, y] = cloudAt(cloud, S.cover, S.T)
            return (
              <g key={salt} transform={`translate(${f1(x)} ${f1(y)})`}>
                <path d={cloudPath(w, h, bumps, salt)} fill={pale(0.62 - 0.08 * i)} />
                <path
                  d={cloudPath(0.7 * w, 0.62 * h, bumps - 1, salt + 10)}
                  transform={`translate(${f1(0.08 * w)} ${f1(0.2 * h)})`}
                  fill={pale(0.42 - 0.06 * i)}
                />
              </g>
            )
          }),
        )}
        {sheet(K.far, s => (
          <>
            <path d={ridge(...FAR)} fill={pale(0.3)} />
            {lip(ridgeLine(...FAR), s)}
          </>
        ))}
        {sheet(K.near, s => (
          <>
            <path d={ridge(...NEAR)} fill={tone(0.62)} />
            {lip(ridgeLine(...NEAR), s)}
          </>
        ))}
        {sheet(K.river, () => (
          <>
            <rect {...RIVER} fill={tone(0.4)} />
            {[704, 738, 782, 834].map((y, i) => (
              <path
                key={y}
                d={wave(i, y, S.T)}
                fill={tone(0.36 - 0.08 * i)}
                stroke={paper}
                strokeWidth={1.6}
                strokeOpacity={0.22}
              />
            ))}
            {Array.from({ length: 7 }, (_, i) => (
              <rect
                key={i}
                x={MOON.x - (90 - 10 * i)}
                y={712 + 22 * i}
                width={180 - 20 * i}
                height={7}
                rx={3.5}
                fill={paper}
                opacity={(0.7 - 0.07 * i) * (1 - 0.6 * S.cover)}
              />
            ))}
          </>
        ))}
        {sheet(K.bank, s => (
          <>
            <path d={BANK} fill={tone(0.16)} />
            {lip(BANK_EDGE, s)}
          </>
        ))}
        {sheet(K.bank, () =>
          reedGeo(S.T).map(({ stalk, leaves, w }, i) => (
            <g key={i}>
              <path d={taper(stalk, s => (w + 3) * (1 - 0.72 * s))} fill={mix(ink, "#000000", 0.3)} />
              <path d={leaves.map(leaf => taper(leaf, leafWidth(w + 4))).join("")} fill={tone(0.08 + 0.06 * (i % 3))} />
            </g>
          )),
        )}
      </g>
      <rect width={W} height={H} filter={url("fiber")} opacity={0.12} />
    </g>
  )
}
// end of kit

// kit ../stories-kit/pixels.tsx
type Ctx = CanvasRenderingContext2D
type Rgb = readonly [r: number, g: number, b: number]
/**
 * `w` and `h` are the small canvas's own pixels, not stage units.
 */
type Base = { c: HTMLCanvasElement; w: number; h: number }

/**
 * Keeps a Path2D for as long as the module lives, keyed by its full text. Use it for shapes that
 * stay the same; the swaying reeds build theirs anew, or each frame would leave new entries
 * behind.
 */
const path2d = (d: string) => cached(`path ${d}`, () => new Path2D(d))

/**
 * One canvas per key, reused from frame to frame. Setting a canvas's width or height clears it
 * even when the number is the same, so both are set only on a change. Whoever asks for the key
 * next paints over the content.
 */
function canvasFor(key: string, w: number, h: number): HTMLCanvasElement {
  const canvas = cached(`canvas ${key}`, () => document.createElement("canvas"))
  if (canvas.width !== w) canvas.width = w
  if (canvas.height !== h) canvas.height = h
  return canvas
}

/**
 * quantize reads the pixels back in each frame, and the flag tells the browser to keep them where
 * reading is quick. It counts at the first getContext of a canvas; later calls return the same
 * context.
 */
const contextOf = (canvas: HTMLCanvasElement) => canvas.getContext("2d", { willReadFrequently: true })!

/**
 * Paints the landscape on a small canvas, either filled for pixel art or in outlines for the start
 * of the mosaic. The scale is baked into the transform, so the coordinates below are the same
 * layer units as in the SVG styles.
 */
function paintWorld(o: Ctx, S: State, pal: Pal, scale: number, mode: "fill" | "line"): void {
  const { ink, paper, mist } = pal
  const isLine = mode === "line"
  // Replaces the transform instead of adding to it, so each layer starts afresh. dx and dy are in
  // layer units and are scaled with the layer; the clouds use them for their place.
  const set = ({ s, ox, oy }: LT, dx = 0, dy = 0) =>
    o.setTransform(scale * s, 0, 0, scale * s, scale * (ox + s * dx), scale * (oy + s * dy))
  const fill = (path: Path2D, colour: string) => {
    o.fillStyle = colour
    o.fill(path)
  }
  const stroke = (path: Path2D, width: number, colour = paper) => {
    o.strokeStyle = colour
    o.lineWidth = width
    o.stroke(path)
  }
  const [moon, cloud, far, near, river, bank] = [K.moon, K.cloud, K.far, K.near, K.river, K.bank].map(depth =>
    layer(S.cam, depth),
  )

  // The context comes back from the last frame with its settings, so transform and line style are
  // put right before the background is filled.
  o.resetTransform()
  o.lineCap = o.lineJoin = "round"
  o.fillStyle = isLine ? ink : skyOf(o, pal, scale)
  o.fillRect(0, 0, W * scale, H * scale)
  o.fillStyle = paper
  for (const { x, y, ph } of stars()) {
    // Leaves out nearly half of the stars, chosen by their phase, so it is the same ones in each
    // frame. The rest take one pixel of the small canvas, on a whole position to stay crisp.
    if ((7 * ph) % 1 < 0.55) o.fillRect(Math.floor(x * scale), Math.floor(y * scale), 1, 1)
  }

  set(moon)
  o.beginPath()
  o.arc(MOON.x, MOON.y, MOON_R, 0, 2 * Math.PI)
  if (isLine) {
    o.strokeStyle = paper
    o.lineWidth = 2.6
    o.stroke()
  } else o.fill()

  for (const [i, one] of CLOUDS.entries()) {
    set(cloud, ...cloudAt(one, S.cover, S.T))
    const outline = path2d(cloudPath(one.w, one.h, one.bumps, one.salt))
    // In outline mode the cloud is filled with ink first, which hides the moon and the clouds
    // behind it as in the line drawing.
    fill(outline, isLine ? ink : mix(ink, mist, 0.45 + 0.04 * i))
    if (isLine) stroke(outline, 2.4 / cloud.s)
  }

  set(far)
  if (isLine) stroke(path2d(ridgeLine(...FAR)), 2.2 / far.s)
  else fill(path2d(ridge(...FAR)), mix(ink, mist, 0.38))
  set(near)
  if (isLine) stroke(path2d(ridgeLine(...NEAR)), 2.4 / near.s)
  else fill(path2d(ridge(...NEAR)), mix(ink, mist, 0.18))

  set(river)
  if (isLine) {
    // Alpha stays on the context, so it has to return to 1 before the bank is painted.
    o.globalAlpha = 0.5
    stroke(path2d(WATER_LINES.map(y => `M-1000 ${y}H3000`).join("")), 1.5 / river.s)
    o.globalAlpha = 1
  } else {
    o.fillStyle = mix(ink, mist, 0.3)
    o.fillRect(RIVER.x, RIVER.y, RIVER.width, RIVER.height)
    o.fillStyle = paper
    // Clouds take the moon off the water too.
    o.globalAlpha = 1 - 0.6 * S.cover
    // Nine bars, 110 down to 30 wide. The rounding moves them in steps of 8 units, one pixel of
    // the art at rest, so they hop like hand-set pixels.
    for (let i = 0; i < 9; i++) {
      const width = 110 - 10 * i
      o.fillRect(MOON.x - width / 2 + 8 * Math.round(2 * nz(1.2 * S.T, i)), 704 + 20 * i, width, 8)
    }
    o.globalAlpha = 1
  }

  set(bank)
  if (isLine) stroke(path2d(BANK_EDGE), 2.4 / bank.s)
  else fill(path2d(BANK), mix(ink, "#000000", 0.3))
  for (const { stalk, leaves, plume, w } of reedGeo(S.T)) {
    // One stroke for the stalk with its leaves; the plumes are left out here.
    if (isLine) {
      stroke(new Path2D([stalk, ...leaves].map(line).join("")), 2.1 / bank.s)
      continue
    }
    const dark = mix(ink, "#000000", 0.5)
    fill(new Path2D(taper(stalk, s => (w + 3) * (1 - 0.7 * s))), dark)
    for (const leaf of leaves) fill(new Path2D(taper(leaf, leafWidth(w + 2))), dark)
    // At this size one thick strand stands for the whole plume. Reeds without one have an empty
    // list.
    if (plume.length) stroke(new Path2D(line(plume[0])), 5, mix(ink, mist, 0.6))
  }
  o.resetTransform()
}

/**
 * The gradient is laid out in the small canvas's pixels, since it is used while the transform is
 * reset.
 */
function skyOf(o: Ctx, { ink, mist }: Pal, scale: number): CanvasGradient {
  const sky = o.createLinearGradient(0, 0, 0, H * scale)
  sky.addColorStop(0, mix(ink, "#000000", 0.3))
  sky.addColorStop(0.6, mix(ink, mist, 0.32))
  sky.addColorStop(1, mix(ink, mist, 0.2))
  return sky
}

/** The nearest colour of the palette for every pixel; of two that are equally near, the earlier. */
function quantize(o: Ctx, w: number, h: number, palette: readonly Rgb[]): void {
  // Works on the canvas's raw pixels, four bytes each, and writes them back in one go. The cost
  // grows with pixels times palette, which 240 by 135 keeps low.
  const image = o.getImageData(0, 0, w, h)
  const { data } = image
  for (let i = 0; i < data.length; i += 4) {
    let [least, nearest] = [Number.POSITIVE_INFINITY, palette[0]]
    for (const colour of palette) {
      const [r, g, b] = [data[i] - colour[0], data[i + 1] - colour[1], data[i + 2] - colour[2]]
      // Differences are weighted by how strongly the eye takes each channel, green most. The
      // square root is left out, as it would not change which colour is nearest.
      const distance = 0.3 * r * r + 0.59 * g * g + 0.11 * b * b
      if (distance < least) [least, nearest] = [distance, colour]
    }
    // Alpha is set to 255, so edges softened by the canvas come out as full colours.
    data.set([nearest[0], nearest[1], nearest[2], 255], i)
  }
  o.putImageData(image, 0, 0)
}

/**
 * Twelve colours from the theme, darkest first. The order matters in a tie, because quantize keeps
 * the first of two equal distances.
 */
const pixelPalette = ({ ink, paper, glow, mist }: Pal): Rgb[] =>
  [
    mix(ink, "#000000", 0.55),
    mix(ink, "#000000", 0.3),
    ink,
    ...[0.14, 0.26, 0.4, 0.55, 0.75].map(t => mix(ink, mist, t)),
    mist,
    mix(mist, paper, 0.5),
    paper,
    glow,
  ].map(hex => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16)) as unknown as Rgb)

/**
 * Stage units that one pixel of the base canvas covers: outlines are painted at 960 by 540, pixel
 * art at 240 by 135. The stage has to be divisible by both numbers.
 */
const NATIVE = { line: 2, pixel: 8 }
type BaseKind = keyof typeof NATIVE

function baseCanvas(kind: BaseKind, S: State, pal: Pal): Base {
  const [w, h] = [W / NATIVE[kind], H / NATIVE[kind]]
  const c = canvasFor(kind, w, h)
  const o = contextOf(c)
  // Pixel art is reduced to the palette after painting, which also takes away the half tones of
  // smoothed edges. The outlines keep them.
  paintWorld(o, S, pal, 1 / NATIVE[kind], kind === "pixel" ? "fill" : "line")
  if (kind === "pixel") quantize(o, w, h, pixelPalette(pal))
  return { c, w, h }
}

function drawPixelFrame(ctx: Ctx, S: State, pal: Pal, block: number, kind: BaseKind): void {
  // Paints the base picture afresh, then brings it to the stage: directly when a block is no
  // larger than its pixels, otherwise by way of a smaller canvas with one pixel per block.
  const { c, w, h } = baseCanvas(kind, S, pal)
  const native = NATIVE[kind]
  // Off, so that enlarging gives hard squares. The small canvas turns it on for the opposite step,
  // where many pixels are averaged into one.
  ctx.imageSmoothingEnabled = false
  if (block <= native) {
    ctx.drawImage(c, 0, 0, w * native, h * native)
    return
  }
  // Rounded up, so a block size that does not divide the stage leaves no bare strip: at 23, 1920 /
  // 23 is 83.5, and 84 columns reach past the right edge.
  const [mw, mh] = [Math.ceil(W / block), Math.ceil(H / block)]
  const mosaic = canvasFor("mosaic", mw, mh)
  const o = contextOf(mosaic)
  o.imageSmoothingEnabled = true
  o.imageSmoothingQuality = "high"
  o.clearRect(0, 0, mw, mh)
  o.drawImage(c, 0, 0, W / block, H / block)
  ctx.drawImage(mosaic, 0, 0, mw, mh, 0, 0, mw * block, mh * block)
}

/** Blocks that grow on the line drawing, and shrink again as pixel art. */
function mosaicAt(q: number, ease: (t: number) => number): { block: number; kind: BaseKind } {
  // The halves meet at blocks of 40, where little of the picture can be told, so the change from
  // outlines to colour passes as part of the effect. The end at 8 equals the size of the still
  // pixel page that follows.
  return q < 0.5
    ? { block: Math.round(lerp(2, 40, ease(2 * q))), kind: "line" }
    : { block: Math.round(lerp(40, 8, ease(2 * q - 1))), kind: "pixel" }
}
// end of kit

// kit ../stories-kit/swarm.tsx
/** `wake` and `launch` are seconds of the film; `home`, `target` and the curve's `c` lie in the bank layer. */
type Fly = {
  /**
   * Also the place from which the distance to the caller, and with it the time of waking, is
   * measured.
   */
  home: Point
  /**
   * Place in the moon of lights around MOON, at the end of the path.
   */
  target: Point
  /**
   * Control point of the flight, set beside the middle of the way so that the path bows.
   */
  c: Point
  /**
   * Where a scattering fly drifts in the end; drawn for the others too, though their factor of 0
   * leaves it without effect.
   */
  sky: Point
  wake: number
  launch: number
  dur: number
  /**
   * Phase from 0 to 10. It shifts the flicker and the noise and delays the scattering, so flies do
   * not move in step.
   */
  ph: number
  /**
   * Flickers per second, from 0.35 up to 1.25.
   */
  fr: number
  sz: number
  scatter: number
}

const COUNT = 1500
const RADIUS = 150
/** The first to wake are those around the firefly. */
const CALLER: Point = [612, 806]

const flies = (): Fly[] =>
  cached("flies", () => {
    // One generator feeds the whole loop. A fly on a reed uses more numbers than one on the
    // ground, so a change to homeOf alters the flies that follow as well.
    const r = seeded("flies-v2")
    const bank = reeds()
    return Array.from({ length: COUNT }, (): Fly => {
      // Reeds are taken as they stand at second 46, when the waking begins. One fixed moment lets
      // the seats be cached, though the reeds go on swaying.
      const home = homeOf(r, () => reedCurve(bank[Math.floor(r() * bank.length)], 46))
      const angle = 2 * Math.PI * r()
      const radius = r() < 0.1 ? RADIUS * (1.08 + 0.45 * r()) : RADIUS * Math.sqrt(r())
      const target: Point = [MOON.x + radius * Math.cos(angle), MOON.y + radius * Math.sin(angle)]
      const far = Math.hypot(home[0] - CALLER[0], home[1] - CALLER[1])
      // Waking runs outwards from the caller: a fly 1000 units away lights between 47.5 and 47.9,
      // one close by from 45.9 on.
      const wake = 45.9 + 0.0016 * far + 0.4 * r()
      const launch = Math.max(wake + 0.5, 48.3 + 2.2 * r() + 0.00045 * far)
      const dur = 2.6 + 1.5 * r()
      const [dx, dy] = [target[0] - home[0], target[1] - home[1]]
      // A fly whose home were its target would give a length of 0; 1 keeps the division sound.
      const length = Math.hypot(dx, dy) || 1
      // 220 to 540 units to one side of the straight way, for 82 in 100 the same side, so the
      // swarm streams as one body with a few strays.
      const bend = (220 + 320 * r()) * (r() < 0.82 ? 1 : -1)
      const c: Point = [
        (home[0] + target[0]) / 2 - (dy / length) * bend,
        (home[1] + target[1]) / 2 + (dx / length) * bend,
      ]
      const scatter = r() < 0.34 ? 1 : 0
      const [ph, fr, sz] = [10 * r(), 0.35 + 0.9 * r(), 0.7 + 0.9 * r()]
      return { home, target, c, wake, launch, dur, scatter, ph, fr, sz, sky: [2304 * r() - 192, 40 + 560 * r()] }
    })
  })

function homeOf(r: () => number, stalk: () => Curve): Point {
  // The others sit on the ground in a strip from 900 to 1010, which lies around and under the edge
  // of the bank. Those on reeds take the upper 70 percent of the stalk.
  if (r() >= 0.62) return [-200 + 2400 * r(), 900 + 110 * r()]
  const [x, y] = qb(stalk(), 0.3 + 0.7 * r())
  return [x + 30 * (r() - 0.5), y + 20 * (r() - 0.5)]
}

/** Dark, then lit at home, then on the way, then part of the moon; a third of them later spread over the sky. */
function flyAt(fly: Fly, T: number): { x: number; y: number; a: number } {
  const { home, target, c, sky, wake, launch, dur, ph, fr, scatter } = fly
  // Dark flies leave before the heavier sums. drawSwarm skips them by their alpha of 0.
  if (T <= wake) return { x: home[0], y: home[1], a: 0 }
  const way = clamp((T - launch) / dur)
  // Smooth in time along the path: slow at launch and arrival. Half of `dur` brings the fly to the
  // curve's middle.
  const [x, y] = qb([home, c, target], way * way * (3 - 2 * way))
  const flicker = 0.72 + 0.28 * Math.sin(2 * Math.PI * fr * T + ph)
  const away = scatter * sm(63 + 0.25 * ph, 67 + 0.3 * ph, T)
  // Tremble in units: 4 until arrival and 7 once in the moon, which keeps the disc alive.
  const restless = way < 1 ? 4 : 7
  return {
    x: lerp(x, sky[0], away) + restless * nz(0.8 * T, ph),
    y: lerp(y, sky[1], away) + restless * nz(0.7 * T, ph + 5),
    a: clamp((T - wake) / 0.35) * flicker * (1 - 0.35 * away),
  }
}

const SPRITE = 64

/** A soft round glow. */
const sprite = (colour: string) =>
  cached(`sprite ${colour}`, () => {
    // Drawn once per colour and then stamped, because thousands of gradients in each frame would
    // be slow. Canvas edges are at alpha 0, so the stamp shows no square.
    const canvas = document.createElement("canvas")
    canvas.width = canvas.height = SPRITE
    const o = canvas.getContext("2d")!
    const half = SPRITE / 2
    const shine = o.createRadialGradient(half, half, 0, half, half, half)
    for (const [stop, alpha] of [
      [0, 1],
      [0.18, 0.72],
      [0.45, 0.22],
      [1, 0],
    ]) {
      shine.addColorStop(stop, rgba(colour, alpha))
    }
    o.fillStyle = shine
    o.fillRect(0, 0, SPRITE, SPRITE)
    return canvas
  })

function drawSwarm(ctx: Ctx, S: State, pal: Pal): void {
  const { T, cam } = S
  // The swarm shares the firefly's layer, so she and her friends move together under the camera.
  const L = layer(cam, K.bank)
  const [glow, core] = [sprite(pal.glow), sprite(mix(pal.glow, "#ffffff", 0.6))]
  // Clamped because products of flicker and fading are passed in, and the canvas ignores an alpha
  // outside 0 to 1 and would keep the last one.
  const stamp = (image: HTMLCanvasElement, x: number, y: number, w: number, h: number, alpha: number) => {
    ctx.globalAlpha = clamp(alpha)
    ctx.drawImage(image, x - w / 2, y - h / 2, w, h)
  }
  ctx.clearRect(0, 0, 1920, 1080)
  ctx.globalCompositeOperation = "lighter"
  for (const fly of flies()) {
    const { x, y, a } = flyAt(fly, T)
    // Skips flies that are dark or nearly so before any projection is done; before 45.9 this drops
    // the whole swarm.
    if (a <= 0.01) continue
    const [sx, sy] = toScreen(L, [x, y])
    if (sx < -60 || sx > 1980 || sy < -60 || sy > 1140) continue
    const size = fly.sz * L.s
    stamp(glow, sx, sy, 26 * size, 26 * size, 0.5 * a)
    stamp(core, sx, sy, 5.5 * size, 5.5 * size, a)
  }
  const formed = sm(51.5, 54.5, T) * (T > 63 ? 1 - 0.3 * sm(63, 64, T) : 1)
  if (formed > 0) {
    moonGlow(ctx, S, pal, formed)
    // The reflection lies in the river layer, below the moon's x: 16 flat glows from y = 702 to
    // 889.5, narrowing from 120 to 45 and fading from 0.32 to 0.095.
    const water = layer(cam, K.river)
    for (let i = 0; i < 16; i++) {
      const [x, y] = toScreen(water, [MOON.x + 20 * nz(1.1 * T, 2 * i), 702 + 12.5 * i])
      stamp(glow, x, y, (120 - 5 * i) * water.s, 12, formed * (0.32 - 0.015 * i))
    }
  }
  ctx.globalAlpha = 1
  ctx.globalCompositeOperation = "source-over"
}

function moonGlow(ctx: Ctx, { cam }: State, { glow, paper }: Pal, formed: number): void {
  const L = layer(cam, K.bank)
  const [x, y] = toScreen(L, [MOON.x, MOON.y])
  // Scaled with the layer, so the glow keeps its size against the moon. The square filled below
  // just encloses the circle, whose rim has alpha 0.
  const R = 520 * L.s
  const shine = ctx.createRadialGradient(x, y, 0, x, y, R)
  shine.addColorStop(0, rgba(mix(glow, paper, 0.6), 0.5 * formed))
  shine.addColorStop(0.22, rgba(mix(glow, paper, 0.3), 0.2 * formed))
  shine.addColorStop(0.55, rgba(glow, 0.06 * formed))
  shine.addColorStop(1, rgba(glow, 0))
  ctx.globalAlpha = 1
  ctx.fillStyle = shine
  ctx.fillRect(x - R, y - R, 2 * R, 2 * R)
}
// end of kit

// kit ../stories-kit/furniture.tsx
const fibres = () =>
  cached("fibres", () => {
    // 220 short hairs at random angles. Taking x, y, angle, length and opacity in one list fixes
    // the order of the draws.
    const r = seeded("fibers")
    return Array.from({ length: 220 }, () => {
      const [x, y, angle, length, opacity] = [r() * W, r() * H, r() * Math.PI, 6 + 26 * r(), 0.02 + 0.05 * r()]
      return { d: `M${f1(x)} ${f1(y)}l${f1(length * Math.cos(angle))} ${f1(length * Math.sin(angle))}`, opacity }
    })
  })

/**
 * Paper texture over a page: fibres, darker edges and fine noise. The noise tile of 480 by 540
 * fits the stage 4 times across and twice down, so it ends flush at the borders. `id` must differ
 * between grains shown together.
 */
function Grain({ pal, opacity = 1, id }: { pal: Pal; opacity?: number; id: string }) {
  // The small pages pass 0 and skip the noise filter altogether, which is the costly part.
  if (opacity <= 0) return null
  return (
    <svg {...VIEW} style={{ ...FULL, opacity, pointerEvents: "none" }}>
      <defs>
        {/* One tile for the whole page: noise costs by the pixel. */}
        <filter id={`${id}-noise`} filterUnits="userSpaceOnUse" x={0} y={0} width={480} height={540}>
          <feTurbulence type="fractalNoise" baseFrequency={0.85} numOctaves={1} seed={2} stitchTiles="stitch" />
          <feColorMatrix values="0 0 0 0 1  0 0 0 0 1  0 0 0 0 1  0 0 0 -0.22 0.16" />
        </filter>
        <pattern id={`${id}-tile`} patternUnits="userSpaceOnUse" width={480} height={540}>
          <rect width={480} height={540} filter={`url(#${id}-noise)`} />
        </pattern>
        <radialGradient id={`${id}-edge`} r={0.75}>
          <stop offset={0.6} stopOpacity={0} />
          <stop offset={1} stopOpacity={0.42} />
        </radialGradient>
      </defs>
      {cached(`fibres ${pal.paper}`, () => (
        <g stroke={pal.paper}>
          {fibres().map(({ d, opacity }, i) => (
            <path key={i} d={d} opacity={opacity.toFixed(3)} />
          ))}
        </g>
      ))}
      <rect width={W} height={H} fill={`url(#${id}-edge)`} />
      <rect width={W} height={H} fill={`url(#${id}-tile)`} opacity={0.5} />
    </svg>
  )
}

type Mark = Chapter & { t0: number; sans: string }

/**
 * Number, rule and title come in one after the other, the number from 0.1 to 0.7 seconds after
 * `t0`, rule and title from 0.35 to 1.05. `t0` is the chapter's start in the film.
 */
function ChapterMark({ no, title, t0, T, pal, sans }: Mark & { T: number; pal: Pal }) {
  const [a, b] = [sm(t0 + 0.1, t0 + 0.7, T), sm(t0 + 0.35, t0 + 1.05, T)]
  const number = { font: `800 46px ${sans}`, letterSpacing: "0.04em", color: pal.glow, opacity: a }
  const shadow = inkGlow(pal, [16, 0.9])
  return (
    <div
      style={{
        ...place(104, 70),
        display: "flex",
        alignItems: "center",
        gap: 20,
        whiteSpace: "pre",
        textShadow: shadow,
      }}
    >
      <span style={{ ...number, transform: `translateY(${f1((1 - a) * 12)}px)` }}>{no}</span>
      <span
        style={{
          width: f1(58 * b),
          height: 3,
          borderRadius: 2,
          background: pal.paper,
          opacity: 0.75,
          boxShadow: shadow,
        }}
      />
      <span style={{ ...CUT.face, ...CUT.title, color: pal.paper, opacity: b }}>{title}</span>
    </div>
  )
}

/**
 * `s` is the font size, `b` makes the line bold, and `tone` moves the colour from ink towards
 * mist; without a tone the line is pure ink.
 */
type NoteLine = { t: string; s: number; b?: boolean; tone?: number }
type NoteProps = {
  lines: readonly NoteLine[]
  /** How much of it has come. */
  a: number
  x: number
  y: number
  pal: Pal
  sans: string
  rot?: number
  w?: number
  extra?: ReactNode
}

/**
 * A slip of paper with a tape, a play sign and lines of text. It slides up by 26 units as `a` goes
 * to 1; the opacity is ahead of it and full from about a = 0.71.
 */
function Note({ lines, a, x, y, pal, sans, rot = -1.2, w, extra }: NoteProps) {
  if (a <= 0) return null
  const { ink, paper, glow, mist } = pal
  return (
    <div
      style={{
        ...place(x, y),
        width: w,
        boxSizing: "border-box",
        padding: "22px 30px 24px 92px",
        borderRadius: 6,
        background: paper,
        boxShadow: "0 14px 34px rgba(0,0,0,0.45)",
        opacity: clamp(1.4 * a),
        transform: `translateY(${f1((1 - ease(a)) * 26)}px) rotate(${rot}deg)`,
        transformOrigin: "0 50%",
        fontFamily: sans,
      }}
    >
      <span
        style={{
          position: "absolute",
          left: "42%",
          top: -12,
          width: 96,
          height: 26,
          background: rgba(mist, 0.55),
          transform: "rotate(3deg)",
        }}
      />
      <svg width={44} height={44} style={place(26, 26)}>
        <circle cx={22} cy={22} r={22} fill={ink} />
        <path d="M17 13L31 22L17 31Z" fill={glow} stroke={glow} strokeWidth={2.5} strokeLinejoin="round" />
      </svg>
      {lines.map(({ t, s, b, tone }, i) => (
        <div
          key={i}
          style={{
            marginTop: i ? 8 : 0,
            fontSize: s,
            fontWeight: b ? 800 : 500,
            lineHeight: 1.32,
            whiteSpace: "pre",
            color: tone === undefined ? ink : mix(ink, mist, tone),
          }}
        >
          {t}
        </div>
      ))}
      {extra}
    </div>
  )
}

/** A heading, and smaller lines below it. */
const noteLines = (lines: readonly string[] = [], sizes: readonly number[]): NoteLine[] =>
  lines.slice(0, sizes.length).map((t, i) => (i ? { t, s: sizes[i], tone: 0.45 } : { t, s: sizes[i], b: true }))
// end of kit

// kit ../stories-kit/turn.tsx
const CORNERS: Point[] = [
  [0, 0],
  [W, 0],
  [W, H],
  [0, H],
]

/** The corner has gone to `Cp`; the page folds on the line through `M` with the normal `n`. */
function curl(p: number) {
  // Returns the flat remainder `A`, the folded part `flap` and the fold itself. Both u = 0 and u =
  // 1 are whole states: at 0 nothing is folded, at 1 the flap lies wholly left of the frame.
  const u = easeInOut(clamp(p))
  const Cp: Point = [lerp(W, -1.2 * W, u), lerp(H, 0.6 * H, u) - Math.sin(Math.PI * u) * 0.25 * H]
  // A crease lies midway between where a point was and where it has gone, at a right angle to the
  // line joining them; M and n say just that.
  const M: Point = [(W + Cp[0]) / 2, (H + Cp[1]) / 2]
  // At the very start the corner has not moved and the length is 0. With 1 instead, n is (0, 0),
  // each distance is 0, and the whole page counts as flat.
  const length = Math.hypot(W - Cp[0], H - Cp[1]) || 1
  const n: Point = [(W - Cp[0]) / length, (H - Cp[1]) / length]
  // Signed distance from the fold, positive on the side of the lifted corner.
  const side = ([x, y]: Point) => (x - M[0]) * n[0] + (y - M[1]) * n[1]
  const part = (isKept: (distance: number) => boolean): Point[] =>
    CORNERS.flatMap((a, i) => {
      const b = CORNERS[(i + 1) % CORNERS.length]
      const [from, to] = [side(a), side(b)]
      const t = from / (from - to)
      const crossing: Point[] = isKept(from) === isKept(to) ? [] : [[lerp(a[0], b[0], t), lerp(a[1], b[1], t)]]
      return isKept(from) ? [a, ...crossing] : crossing
    })
  // Reflection on the fold: twice the distance back along the normal. The old corner (W, H) lands
  // on Cp this way.
  const mirrored = (q: Point): Point => [q[0] - 2 * side(q) * n[0], q[1] - 2 * side(q) * n[1]]
  return { A: part(distance => distance <= 0), flap: part(distance => distance > 0).map(mirrored), M, n, Cp, u }
}

type PageTurnProps = { p: number; under: ReactNode; over: ReactNode; pal: Pal; id: string }

/**
 * Draws the page below, the flat rest of the upper page cut to shape, and the blank back of the
 * flap with its shadow. The upper page is clipped, not bent, so its drawing does not change while
 * it turns.
 */
function PageTurn({ p, under, over, pal, id }: PageTurnProps) {
  const { A, flap, M, n, Cp, u } = curl(p)
  if (u <= 0.001) return over
  const outline = (points: Point[]) => points.map(at).join(" ")
  const clip = `polygon(${A.map(([x, y]) => `${f1(x)}px ${f1(y)}px`).join(",")})`
  // Turns two points into the end points of a linear gradient, so that shade and paper tone run
  // across the fold at whatever angle it has.
  const along = (from: Point, to: Point) => ({ x1: f1(from[0]), y1: f1(from[1]), x2: f1(to[0]), y2: f1(to[1]) })
  return (
    <>
      {under}
      {A.length > 2 && <div style={{ ...FULL, clipPath: clip }}>{over}</div>}
      <svg {...VIEW}>
        <defs>
          <linearGradient
            id={`${id}-shade`}
            gradientUnits="userSpaceOnUse"
            {...along(M, [M[0] - 260 * n[0], M[1] - 260 * n[1]])}
          >
            <stop offset={0} stopOpacity={0.5} />
            <stop offset={1} stopOpacity={0} />
          </linearGradient>
          <linearGradient id={`${id}-back`} gradientUnits="userSpaceOnUse" {...along(M, Cp)}>
            <stop offset={0} stopColor={mix(pal.paper, pal.mist, 0.55)} />
            <stop offset={0.35} stopColor={pal.paper} />
            <stop offset={1} stopColor={mix(pal.paper, pal.mist, 0.2)} />
          </linearGradient>
          <filter id={`${id}-lift`} x="-20%" y="-20%" width="140%" height="140%">
            <feDropShadow dx={-10} dy={8} stdDeviation={14} floodColor="#000000" floodOpacity={0.5} />
          </filter>
        </defs>
        {A.length > 2 && (
          <polygon points={outline(A)} fill={`url(#${id}-shade)`} opacity={0.6 * Math.sin(Math.PI * u)} />
        )}
        {flap.length > 2 && <polygon points={outline(flap)} fill={`url(#${id}-back)`} filter={`url(#${id}-lift)`} />}
      </svg>
    </>
  )
}
// end of kit

// kit ../stories-kit/page.tsx
import { useCanvas } from "@quenlomir/scene"

/**
 * Decides in Page between a canvas for pixels and SVG for the rest.
 */
type Style = Manner | "pixel"

/** Page 3 keeps its line through all the styles: the story stays, only the pictures change. */
const THIRD_LINE = 28.35

/** The sentences of the fable: on which page, from when to when. */
const LINES = [
  { page: 1, start: 1.4, end: 13.9 },
  { page: 2, start: 14.5, end: 99 },
  { page: 3, start: THIRD_LINE, end: 99 },
  { page: 4, start: 44.4, end: 49.8 },
  { page: 4, start: 50.1, end: 99 },
  { page: 5, start: 60.1, end: 99 },
]

/**
 * The sentence a page shows at T. The index found in LINES is used in copy.story as well, so both
 * lists must keep the same order.
 */
function storyLineFor(page: number, T: number, copy: Copy): StoryLine | undefined {
  const i = LINES.findIndex(line => line.page === page && T < line.end)
  // Without a matching line the index is -1 and this is undefined, the same as for a story with
  // fewer sentences; the page then shows no text.
  const rows = copy.story[i]
  if (!rows) return undefined
  // The start of -99 means no fade in, since the letters bring their own. The fade out takes the
  // last 0.4 seconds: page 4's first line, which ends at 49.8, is at 0.5 at 49.6.
  return { rows, start: LINES[i].start, rate: CUT.rate, alpha: win(T, -99, LINES[i].end, 1, 0.4) }
}

/**
 * Pieces of the trail; at 0.05 seconds each it reaches back 1.1 seconds.
 */
const TRAIL = 22

function Trail({ page, T, hero, L, pal }: { page: number; T: number; hero: Hero; L: LT; pal: Pal }) {
  // Asks heroPos for past moments instead of storing them. All points use the present camera, so
  // the tail stays attached to the landscape when the view moves.
  const points = Array.from({ length: TRAIL + 1 }, (_, k) => toScreen(L, heroPos(page, T - 0.05 * k)))
  return (
    <g stroke={pal.glow} strokeLinecap="round">
      {points.slice(1).map(([x, y], k) => {
        const left = 1 - k / TRAIL
        return (
          <path
            key={k}
            d={`M${f1(points[k][0])} ${f1(points[k][1])}L${f1(x)} ${f1(y)}`}
            strokeWidth={f1(3.2 * left * Math.min(1.6, L.s))}
            opacity={(0.42 * left * hero.fly).toFixed(3)}
          />
        )
      })}
    </g>
  )
}

type ActorsProps = { page: number; S: State; pal: Pal; id: string; style: Manner; trail?: boolean }

/** The dark veil, and the firefly over it. */
function Actors({ page, S, pal, id, style, trail }: ActorsProps) {
  // Kept apart from the worlds because ink, line and paper share it, and because the blots draw it
  // a second time. The halo gets an id with an added h, distinct from the world's own.
  const L = layer(S.cam, K.bank)
  return (
    <>
      {S.dim > 0 && <rect width={W} height={H} fill={mix(pal.ink, "#000000", 0.6)} opacity={S.dim.toFixed(3)} />}
      {trail && S.hero && S.hero.fly > 0.3 && <Trail page={page} T={S.T} hero={S.hero} L={L} pal={pal} />}
      {S.hero && (
        <>
          <HaloDefs id={`${id}h`} pal={pal} />
          <Bug h={S.hero} L={L} pal={pal} id={`${id}h`} style={style} />
        </>
      )}
    </>
  )
}

type PageProps = {
  page: number
  T: number
  style: Style
  pal: Pal
  copy: Copy
  frame: number
  mini?: boolean
  /** Pages that are drawn together never share it. */
  id: string
  draw?: number
  mark?: Mark
  textFade?: number
  grain?: number
}

/**
 * One page in one style: landscape, firefly, swarm, grain, sentence and chapter mark from bottom
 * to top. A `mini` page starts its sentence 20 seconds in the past, so that it stands complete,
 * and has no grain unless `grain` is given.
 */
function Page({ page, T, style, pal, copy, frame, mini, id, draw = 1, mark, textFade = 1, grain }: PageProps) {
  const S = stateFor(page, T)
  const line = storyLineFor(page, T, copy)
  // Line art is chosen separately below, because LineWorld needs `draw` as well.
  const World = style === "paper" ? PaperWorld : InkWorld
  return (
    <div style={{ ...FULL, overflow: "hidden", background: pal.ink }}>
      {style === "pixel" ? (
        <canvas
          width={W}
          height={H}
          style={FULL}
          ref={useCanvas(frame, context => drawPixelFrame(context, S, pal, 8, "pixel"))}
        />
      ) : (
        <svg {...VIEW}>
          {style === "line" ? <LineWorld S={S} pal={pal} id={id} draw={draw} /> : <World S={S} pal={pal} id={id} />}
          <Actors page={page} S={S} pal={pal} id={id} style={style} trail />
        </svg>
      )}
      {style === "ink" && S.swarm && (
        <canvas width={W} height={H} style={FULL} ref={useCanvas(frame, context => drawSwarm(context, S, pal))} />
      )}
      <Grain pal={pal} id={`${id}g`} opacity={grain ?? (mini ? 0 : 1)} />
      {line &&
        textFade > 0 &&
        CUT.story({ ...line, start: mini ? T - 20 : line.start, alpha: line.alpha * clamp(textFade) }, T, pal)}
      {mark && <ChapterMark {...mark} T={T} pal={pal} />}
    </div>
  )
}
// end of kit

// kit ../stories-kit/style-cycle.tsx
/** On the beats of the waltz, three in two seconds. */
const STY = {
  line0: 31.333,
  line1: 32.7,
  px0: 34.667,
  px1: 36.2,
  turn0: 38,
  turn1: 39.4,
  ink0: 41.333,
  ink1: 43.4,
}

/**
 * The note and names lie outside Picture, so they run on undisturbed while the page beneath
 * changes style or turns.
 */
function StyleCycle(props: ChapterProps) {
  const { T, pal, copy, sans } = props
  const { x, y, from, sizes } = CUT.notes.ch3
  // Ends at 41.3 so that the slip is away before the ink runs. Its start comes from the film's
  // settings, 32.4 here.
  const a = win(T, from, 41.3, 0.55, 0.45)
  return (
    <>
      <Picture {...props} />
      <Chips {...props} />
      <Note lines={noteLines(copy.notes.ch3, sizes)} {...{ a, x, y, pal, sans }} rot={-1} />
    </>
  )
}

function Picture({ T, pal, copy, frame }: ChapterProps) {
  // `more` is spread last, so a caller can change the palette or switch off text and grain for a
  // single layer.
  const page = (style: Style, id: string, more = {}) => (
    <Page page={3} {...{ T, style, pal, copy, frame, id }} {...more} />
  )
  // Linear and not held at the ends; the calls sit behind tests of T, and the blots clamp it
  // themselves.
  const through = (from: number, to: number) => (T - from) / (to - from)
  if (T < STY.line0 || T >= STY.ink1) return page("ink", "p3")
  if (T < STY.line1) {
    const q = through(STY.line0, STY.line1)
    const draw = clamp(1.25 * q)
    // Share of the wash still showing: whole until q = 0.35, gone at 1. The screen layer takes the
    // same factor, so its strokes leave together with the wash.
    const left = 1 - sm(0.35, 1, q)
    // On black, so that the screen adds the strokes and nothing else.
    const strokes = { draw, pal: { ...pal, ink: "#000000" }, grain: 0, textFade: 0 }
    return (
      <>
        {page("line", "p3l", { draw })}
        <div style={{ ...FULL, opacity: left }}>{page("ink", "p3")}</div>
        <div style={{ ...FULL, opacity: sm(0, 0.3, q) * left, mixBlendMode: "screen" }}>
          {page("line", "p3s", strokes)}
        </div>
      </>
    )
  }
  if (T < STY.px0) return page("line", "p3l")
  if (T < STY.px1) return <Mosaic {...{ T, pal, copy, frame }} q={through(STY.px0, STY.px1)} />
  if (T < STY.turn0) return page("pixel", "p3x")
  // Both pages are drawn for the 1.4 seconds of the turn, with different ids, or the paper page's
  // filters would collide with the other's.
  if (T < STY.turn1) {
    return (
      <PageTurn
        p={through(STY.turn0, STY.turn1)}
        under={page("paper", "p3p")}
        over={page("pixel", "p3x")}
        pal={pal}
        id="t3"
      />
    )
  }
  if (T < STY.ink0) return page("paper", "p3p")
  return (
    <>
      {page("paper", "p3p")}
      <InkBlots T={T} pal={pal} q={clamp(through(STY.ink0, STY.ink1))} />
      <Grain pal={pal} id="p3bg" />
      <ThirdLine {...{ T, pal, copy }} />
    </>
  )
}

/**
 * The full sentence at the page's own start and rate, so its letters stand where Page had them. A
 * story with fewer than three sentences shows nothing.
 */
const ThirdLine = ({ T, pal, copy }: { T: number; pal: Pal; copy: Copy }) =>
  copy.story[2] ? CUT.story({ rows: copy.story[2], start: THIRD_LINE, rate: CUT.rate, alpha: 1 }, T, pal) : null

type MosaicProps = { T: number; pal: Pal; copy: Copy; frame: number; q: number }

function Mosaic({ T, pal, copy, frame, q }: MosaicProps) {
  const { block, kind } = mosaicAt(q, ease)
  // State for page 3 at the same T as the styles before and after, so the blocks dissolve the very
  // picture that was there.
  const S = stateFor(3, T)
  return (
    <div style={{ ...FULL, background: pal.ink }}>
      <canvas
        width={W}
        height={H}
        style={FULL}
        ref={useCanvas(frame, context => drawPixelFrame(context, S, pal, block, kind))}
      />
      <Grain pal={pal} id="p3mg" />
      <ThirdLine {...{ T, pal, copy }} />
    </div>
  )
}

/**
 * Centres in stage units; the first drop falls where the firefly is at 41.8, the rest follow later
 * and smaller.
 */
const BLOTS = [
  { x: 1012, y: 455, delay: 0, size: 1 },
  { x: 430, y: 820, delay: 0.14, size: 0.85 },
  { x: 1560, y: 300, delay: 0.22, size: 0.8 },
  { x: 1500, y: 940, delay: 0.3, size: 0.75 },
  { x: 300, y: 260, delay: 0.36, size: 0.7 },
]

/** Drops of ink run over the cut paper, and inside them the picture is wash again. */
function InkBlots({ T, pal, q }: { T: number; pal: Pal; q: number }) {
  // The mask shows the wash world where the drops are white. Rough edges come from shifting the
  // circles by noise and blurring them; the dark ring goes through the same filter, so it follows
  // the same ragged edge, and it fades out by q = 1.
  const S = stateFor(3, T)
  const blots = BLOTS.map(({ x, y, delay, size }) => ({
    cx: x,
    cy: y,
    r: f1(1700 * size * easeInOut(clamp((q - delay) / (1 - delay)))),
  })).filter(({ r }) => r > 0)
  return (
    <svg {...VIEW}>
      <defs>
        <filter id="p3rough" filterUnits="userSpaceOnUse" x={-400} y={-400} width={W + 800} height={H + 800}>
          <feTurbulence type="fractalNoise" baseFrequency={0.007} numOctaves={4} seed={31} result="noise" />
          <feDisplacementMap in="SourceGraphic" in2="noise" scale={190} xChannelSelector="R" yChannelSelector="G" />
          <feGaussianBlur stdDeviation={7} />
        </filter>
        <mask id="p3blots" maskUnits="userSpaceOnUse" x={0} y={0} width={W} height={H}>
          <rect width={W} height={H} fill="#000" />
          <g filter="url(#p3rough)" fill="#fff">
            {blots.map(blot => (
              <circle key={blot.cx} {...blot} />
            ))}
          </g>
        </mask>
      </defs>
      <g mask="url(#p3blots)">
        <InkWorld S={S} pal={pal} id="p3b" />
        <Actors page={3} S={S} pal={pal} id="p3b" style="ink" />
      </g>
      <g
        filter="url(#p3rough)"
        fill="none"
        stroke={mix(pal.ink, "#000000", 0.5)}
        strokeWidth={34}
        opacity={0.55 * (1 - q)}
      >
        {blots.map(blot => (
          <circle key={blot.cx} {...blot} />
        ))}
      </g>
    </svg>
  )
}

/** The next style's name lights shortly after its picture has begun to come. */
function styleAt(T: number): number {
  // A little after each change begins, 0.35 to 0.45 seconds, so that the new picture can be
  // recognized before its name lights. The list must stay in rising order for findIndex.
  const next = [STY.line0 + 0.45, STY.px0 + 0.35, STY.turn0 + 0.45, STY.ink0 + 0.45].findIndex(from => T < from)
  return Math.max(0, next)
}

function Chips({ T, pal, copy, sans }: ChapterProps) {
  // Fades in from 30.5 to 31, before the first change, and is gone at 42, while the ink still
  // runs.
  const shown = win(T, 30.5, 42, 0.5, 0.5)
  if (shown <= 0) return null
  const { ink, paper } = pal
  // Anchored on the right, so longer names extend the row to the left.
  const box = { position: "absolute", right: 96, top: 72, display: "flex", gap: 14, opacity: shown } as const
  return (
    <div style={{ ...box, transform: `translateY(${f1(-(1 - ease(shown)) * 14)}px)` }}>
      {copy.styles.slice(0, 4).map((name, i) => {
        const [ground, text, border] =
          i === styleAt(T) ? [paper, ink, paper] : [rgba(ink, 0.72), paper, rgba(paper, 0.45)]
        const pill = {
          padding: "10px 24px",
          borderRadius: 30,
          border: `2px solid ${border}`,
          background: ground,
          color: text,
        }
        return (
          <span key={i} style={{ ...pill, font: `700 30px ${sans}`, whiteSpace: "pre" }}>
            {name}
          </span>
        )
      })}
    </div>
  )
}
// end of kit

// kit ../stories-kit/scene-grid.tsx
const GRID = { out0: 19.6, out1: 21.2, in0: 26.7, in1: 28 }

/**
 * A small page is 0.29 of the stage, 556.8 by 313.2.
 */
const SMALL = 0.29
const GAP = 26
const LEFT = 690
const TOP = 236
/**
 * 690 + 556.8 + 26 = 1272.8. With the second column the grid ends at 1829.6, which leaves about 90
 * to the right edge.
 */
const RIGHT = LEFT + SMALL * W + GAP
/**
 * 236 + 313.2 + 26 = 575.2, so the lower row ends at 888.4.
 */
const LOWER = TOP + SMALL * H + GAP
const CELLS = [
  [LEFT, TOP],
  [RIGHT, TOP],
  [LEFT, LOWER],
  [RIGHT, LOWER],
]

/** From one size to the other evenly in logarithm, so that it looks even. */
const zoom = (from: number, to: number, t: number) => Math.exp(lerp(Math.log(from), Math.log(to), t))

/** What each cell shows: the third arrives at chapter 3's first frame as the view arrives in it. */
const timeIn = (cell: number, T: number) =>
  [9.6 + 0.35 * (T - GRID.out0), T, 28 - 0.15 * (28 - T), 53.4 + 0.45 * (T - GRID.out0)][cell - 1]

/**
 * Chapter 2's second half: page 2 shrinks into its cell while three others appear, then the view
 * moves into the third cell until that page fills the frame, ready for the cut to chapter 3 at 28.
 */
function Grid({ T, pal, copy, frame, sans }: ChapterProps) {
  const out = glide(GRID.out0, GRID.out1, T)
  const push = glide(GRID.in0, GRID.in1, T)
  // Enlargement of the whole grid: 1 at rest and 1 / 0.29 = 3.448 at the end, where a small page
  // is back at full size.
  const view = zoom(SMALL, 1, push) / SMALL
  // Moves the grid so that the third cell's corner goes from its place to (0, 0). At push = 1, x
  // is -3.448 * 690, about -2379, which cancels the cell's own offset.
  const [x, y] = [lerp(LEFT, 0, push) - view * LEFT, lerp(LOWER, 0, push) - view * LOWER]
  const leaving = 1 - sm(GRID.in0 + 0.1, GRID.in0 + 0.8, T)

  // Draws one numbered cell. Cell 2 is the running page and exists from the start, so it is
  // painted last, above the others, while it shrinks.
  const cell = (n: number) => {
    const [left, top] = CELLS[n - 1]
    const isFirst = n === 2
    const delay = n === 1 ? 0 : n === 3 ? 0.25 : 0.5
    // The new cells arrive around the end of the shrinking: 1 from 20.65, 3 from 20.9, 4 from
    // 21.15, each within 0.6 seconds.
    const a = isFirst ? 1 : ease(clamp((T - GRID.out1 + 0.55 - delay) / 0.6))
    // The third cell stays when the others leave, since the view ends in it.
    const opacity = a * (n === 3 ? 1 : leaving)
    if (opacity <= 0) return null
    const scale = isFirst ? zoom(1, SMALL, out) : SMALL
    const [dx, dy] = isFirst ? [left * out, top * out] : [left, top + (1 - a) * 30]
    const place = `translate(${f1(dx)}px, ${f1(dy)}px) scale(${scale.toFixed(4)})`
    // As the third page grows to full size its grain comes in and its sentence goes out, because
    // chapter 3 starts that sentence again from the first letter at 28.35.
    const text = n === 3 ? { grain: push, textFade: 1 - push } : { grain: isFirst ? 1 - out : 0 }
    return (
      <div key={n} style={{ ...FULL, transform: place, transformOrigin: "0 0", opacity }}>
        <Page page={n} T={timeIn(n, T)} style="ink" {...{ pal, copy, frame }} mini id={`c${n}`} {...text} />
        <CellFrame {...{ n, T, pal, sans }} shown={isFirst ? out : 1} />
      </div>
    )
  }
  return (
    <div style={{ ...FULL, overflow: "hidden", background: mix(pal.ink, "#000000", 0.25) }}>
      <Grain pal={pal} id="gg" />
      <div
        style={{
          ...FULL,
          transform: `translate(${f1(x)}px, ${f1(y)}px) scale(${view.toFixed(4)})`,
          transformOrigin: "0 0",
        }}
      >
        {[1, 4, 3, 2].map(cell)}
      </div>
      <Column {...{ T, pal, copy, sans }} />
    </div>
  )
}

type CellFrameProps = { n: number; T: number; pal: Pal; sans: string; shown: number }

/** The outline, the number, and a bar that fills as if the four scenes played in turn. */
function CellFrame({ n, T, pal, sans, shown }: CellFrameProps) {
  // Cell 1 plays from 22.2 to 23.3 and cell 4 from 25.5 to 26.6, just before the view sets off at
  // 26.7. Filled bars stay full and are dimmed.
  const q = clamp((T - 22.2 - 1.1 * (n - 1)) / 1.1)
  const isPlaying = q > 0 && q < 1
  // The third number leaves during the push, or it would stand huge in the frame.
  const numberAt = n === 3 ? 1 - sm(GRID.in0, GRID.in0 + 0.6, T) : 1
  const shadow =
    shown > 0 ? `0 ${f1(30 * shown)}px ${f1(80 * shown)}px rgba(0,0,0,${(0.6 * shown).toFixed(3)})` : undefined
  const outline = { ...FULL, outline: `${f1(6 * shown)}px solid ${pal.paper}`, opacity: 0.9 * shown }
  const number = { font: `800 96px ${sans}`, color: pal.glow, textShadow: inkGlow(pal, [30, 0.9]) }
  const bar = shown * (isPlaying ? 1 : 0.55) * (1 - sm(GRID.in0, GRID.in0 + 0.4, T))
  return (
    <>
      <div style={{ ...FULL, zIndex: -1, boxShadow: shadow }} />
      <div style={outline} />
      <div style={{ ...place(40, 30), ...number, opacity: shown * numberAt }}>{`0${n}`}</div>
      <div style={{ ...place(0, H - 22), width: f1(W * q), height: 22, background: pal.glow, opacity: bar }} />
    </>
  )
}

function Column({ T, pal, copy, sans }: Omit<ChapterProps, "frame">) {
  const { line, gap, scenes, width, from } = CUT.column
  // The first three notes are the large lines, the fourth the small print. Missing notes give no
  // lines and an empty aside.
  const [notes, aside] = [(copy.notes.ch2 ?? []).slice(0, 3), copy.notes.ch2?.[3] ?? ""]
  const later = { font: `500 27px/1.5 ${sans}`, color: mix(pal.paper, pal.mist, 0.35), width, marginTop: 46 }
  return (
    <div style={{ ...place(104, 300), opacity: 1 - sm(GRID.in0, GRID.in0 + 0.5, T) }}>
      {notes.map((text, i) => {
        // Lines follow at half a second: 21.3, 21.8, 22.3.
        const a = ease(clamp((T - 21.3 - 0.5 * i) / 0.6))
        const style = { ...CUT.face, ...line, marginTop: i ? gap : 0, color: pal.paper, opacity: a }
        return (
          <div key={i} style={{ ...style, transform: `translateX(${f1(-(1 - a) * 30)}px)` }}>
            {text.split(scenes).map((piece, k) => (
              // Every other piece is what the pattern has found.
              <span key={k} style={k % 2 ? { color: pal.glow } : undefined}>
                {piece}
              </span>
            ))}
          </div>
        )
      })}
      <div style={{ ...later, opacity: ease(clamp((T - from) / 0.6)) }}>
        {aside.split(" · ").map((part, i) => (
          <div key={i}>{part}</div>
        ))}
      </div>
    </div>
  )
}
// end of kit

// kit ../stories-kit/finale.tsx
/** Seconds of the shorter cut. From `fly0` on, the longer one is `CUT.late` behind. */
const END = {
  pull0: 63.2,
  pull1: 65.2,
  fly0: 69.6,
  bars0: 70.6,
  fly1: 72.1,
  mark0: 72.3,
  mark1: 73.8,
}

/** The brand's mark, on a square of 100 units: three bars, and a key that plays. */
const MARK_BARS = [
  [16, 20, 68],
  [16, 43.5, 68],
  [16, 67, 41.4],
]
/**
 * Thickness of a bar in mark units.
 */
const MARK_STROKE = 13
const MARK_KEY = { x: 64.5, cy: 73.5, h: 22.75 }
/**
 * Centre for placing and scaling the key: 0.45 of the height to the right of its left edge, half
 * of its breadth of 0.9.
 */
const KEY_CENTRE: Point = [MARK_KEY.x + 0.45 * MARK_KEY.h, MARK_KEY.cy]
const PLAY_ROUNDING = 2.73

/**
 * Stage units for one unit of the mark, so a bar of 68 becomes 278.8 wide.
 */
const UNIT = 4.1
const MARK_MIDDLE = 455
const MARK_GAP = 60

/** Mark and name stand in the middle as one group. */
function closing(name: string) {
  // 69 is the mark's breadth, from 16 at the bars to about 85 at the key's point. With a name of
  // 356 the group is 282.9 + 60 + 356 = 698.9 wide and begins at 610.55.
  const left = W / 2 - (69 * UNIT + MARK_GAP + CUT.ending.nameWidth(name)) / 2
  // Offset for the mark's own coordinates: its x of 16 falls on `left`, and its y of 53 on the
  // middle line.
  const [tx, ty] = [left - 16 * UNIT, MARK_MIDDLE - 53 * UNIT]
  const key: Point = [tx + KEY_CENTRE[0] * UNIT, ty + KEY_CENTRE[1] * UNIT]
  return { nameLeft: left + 69 * UNIT + MARK_GAP, tx, ty, key }
}

/** The firefly: from the moon in the player to the end of the paragraph, and on into the mark. */
function flightAt(t: number, copy: Copy): Point {
  // Same time basis as END. The flight takes three keys from the player's moon to the paragraph's
  // end; between 72.1 and 72.3 spline holds her there, and then she glides straight to the key's
  // centre.
  const { player, x, middles, widths } = CUT.ending
  const size = player.w / W
  // Just after the last character, in the middle of the third row: 120 + 1248 + 52 = 1420 and 979.
  // A longer text moves it along.
  const end: Point = [x + widths(copy)[2] + 52, middles[2]]
  if (t >= END.mark0) {
    const { key } = closing(copy.brand.name)
    const toMark = glide(END.mark0, END.mark1, t)
    return [lerp(end[0], key[0], toMark), lerp(end[1], key[1], toMark)]
  }
  // The first key is the moon's place inside the shrunken player, with size 870 / 1920 = 0.453:
  // about (880, 296). Page 5 has come to rest by then, so stage and screen coordinates agree.
  const keys = [
    [END.fly0, player.x + 1390 * size, player.y + 292 * size],
    [lerp(END.fly0, END.fly1, 0.55), 1500, 640],
    [END.fly1, ...end],
  ] as const
  return spline(keys, t)
}

/**
 * The ending from 63.2 on: the page becomes a player, the paragraph appears, its rows melt into
 * bars, and these form the mark. Times in `t` shift with CUT.late, those in `T` do not.
 */
function Finale({ T, pal, copy, frame, sans }: ChapterProps) {
  const t = T - CUT.late
  // Everything but the background fades between 79.25 and 79.95, shortly before the film's last
  // frame.
  const leaving = 1 - sm(CUT.end - 0.75, CUT.end - 0.05, T)
  const caption = win(T, 65.1, 70 + CUT.late, 0.6, 0.5)
  const drift = sm(72, 74.5, t) * leaving
  return (
    <div style={{ ...FULL, overflow: "hidden", background: mix(pal.ink, "#000000", 0.25) }}>
      <Grain pal={pal} id="eg" />
      <Player {...{ T, pal, copy, frame, sans }} />
      {caption > 0 && (
        <div
          style={{
            ...FULL,
            ...CUT.face,
            ...CUT.ending.caption,
            textAlign: "center",
            color: pal.glow,
            opacity: caption,
          }}
        >
          {copy.notes.ch5?.[0]}
        </div>
      )}
      {[0, 1, 2].map(j => {
        // Same delay and length as the growth of bar j in Closing. The text blurs away as its bar
        // rises under it, so both must be changed together.
        const melt = clamp((t - END.bars0 - 0.22 * j) / 0.9)
        // Rows come 0.35 apart from 65.5 on. The factor 1.6 takes a row out when its melting is at
        // 0.625, well before the bar is complete.
        const opacity = sm(65.5 + 0.35 * j, 66.1 + 0.35 * j, T) * (1 - clamp(1.6 * melt)) * leaving
        const filter = melt > 0 ? `blur(${f1(6 * melt)}px)` : undefined
        return (
          opacity > 0 && (
            <div key={j} style={{ ...FULL, opacity, filter }}>
              {CUT.ending.block(copy, j, pal)}
            </div>
          )
        )
      })}
      {drift > 0 && (
        <canvas
          width={W}
          height={H}
          style={{ ...FULL, opacity: drift }}
          ref={useCanvas(frame, context => drawDrifting(context, t, pal))}
        />
      )}
      <Closing {...{ t, pal, copy, sans }} leaving={leaving} />
    </div>
  )
}

function Player({ T, pal, copy, frame, sans }: ChapterProps) {
  const { player, aside } = CUT.ending
  // Gone at 70.4, after the firefly has left it at 69.6; from then on nothing of page 5 is drawn.
  const staying = 1 - sm(69.4, 70.4, T - CUT.late)
  if (staying <= 0) return null
  const pull = glide(END.pull0, END.pull1, T)
  const controls = sm(END.pull1 - 0.4, END.pull1 + 0.3, T)
  // The control band needs both: it comes when the player has nearly its final size and goes with
  // it.
  const chrome = controls * staying
  const scale = zoom(1, player.w / W, pull)
  // The corner radius is divided by the scale because it is set before the shrinking; the result
  // on screen is 36 at the end.
  const frameStyle = {
    ...FULL,
    transform: `translate(${f1(player.x * pull)}px, ${f1(player.y * pull)}px) scale(${scale.toFixed(4)})`,
    transformOrigin: "0 0",
    opacity: staying,
    overflow: "hidden",
    borderRadius: f1((36 * pull) / scale),
    boxShadow: pull > 0 ? `0 40px 120px rgba(0,0,0,${(0.6 * pull).toFixed(3)})` : undefined,
  }
  const lines = aside(copy.notes.ch5?.slice(1, 2) ?? []).map(t => ({ t, s: 36, b: true }))
  // The progress bar covers chapter 5 alone, from 60 to the film's end, so at second 70 it is half
  // full.
  const length = CUT.end - 60
  return (
    <>
      <div style={frameStyle}>
        <Page page={5} T={T} style="ink" {...{ pal, copy, frame }} id="p5" textFade={1 - controls} />
        {chrome > 0 && (
          <svg width={W} height={150} style={{ ...place(0, H - 150), opacity: chrome }}>
            <defs>
              <linearGradient id="p5band" x1={0} y1={0} x2={0} y2={1}>
                <stop offset={0} stopColor={pal.ink} stopOpacity={0} />
                <stop offset={1} stopColor={pal.ink} stopOpacity={0.9} />
              </linearGradient>
            </defs>
            <rect width={W} height={150} fill="url(#p5band)" />
            <circle cx={110} cy={86} r={44} fill={pal.glow} />
            <path d="M98 64L130 86L98 108Z" fill={pal.ink} stroke={pal.ink} strokeWidth={6} strokeLinejoin="round" />
            <rect x={190} y={80} width={1560} height={12} rx={6} fill={pal.paper} opacity={0.3} />
            <rect x={190} y={80} width={f1(1560 * clamp((T - 60) / length))} height={12} rx={6} fill={pal.glow} />
          </svg>
        )}
      </div>
      {chrome > 0 && (
        <div style={{ ...place(player.x + player.w + 56, player.y + 90), opacity: chrome }}>
          <Note lines={lines} a={sm(66.2, 66.9, T) * staying} x={0} y={0} pal={pal} sans={sans} rot={1.2} />
        </div>
      )}
    </>
  )
}

type ClosingProps = { t: number; pal: Pal; copy: Copy; sans: string; leaving: number }

/**
 * Draws bars, firefly, name, tagline and credit of the closing picture in one SVG. Each has its
 * own stretch of time, so the order here decides overlap and not sequence.
 */
function Closing({ t, pal, copy, sans, leaving }: ClosingProps) {
  const { name = "", tagline = "" } = copy.brand
  const { ending } = CUT
  const toMark = glide(END.mark0, END.mark1, t)
  const { nameLeft, tx, ty } = closing(name)
  const [nameIn, taglineIn, creditIn] = [sm(74, 74.8, t), sm(75, 75.8, t), sm(76.6, 77.4, t)]
  // Takes out the two numbers that are no CSS; what remains can go to the text as its style.
  const { shift, half, ...type } = ending.tagline
  const inner = half(tagline)
  // The two rules grow outwards from beside the tagline to 150 units: the left one is drawn from
  // its far end, the right one's start moves in.
  const rule = { y: 735, width: f1(150 * taglineIn), height: 2, fill: pal.mist }
  return (
    <svg {...VIEW} opacity={leaving} fontFamily={sans}>
      {ending.widths(copy).map((width, j) => {
        // The bar spreads from the row's left edge over 0.9 seconds, beginning 0.22 after the one
        // above.
        const g = ease(clamp((t - END.bars0 - 0.22 * j) / 0.9))
        if (g <= 0) return null
        const [x, y, w] = MARK_BARS[j]
        // Grows from 2 to 32 with the melting text, then to the mark's thickness, 13 * 4.1 = 53.3.
        const h = lerp(30 * g + 2, MARK_STROKE * UNIT, toMark)
        const box = {
          x: f1(lerp(ending.x, tx + x * UNIT, toMark)),
          y: f1(lerp(ending.middles[j] - 15 * g, ty + y * UNIT, toMark)),
          width: f1(Math.max(h, lerp(width * g, w * UNIT, toMark))),
          height: f1(h),
          rx: f1(h / 2),
        }
        return <rect key={j} {...box} fill={pal.paper} opacity={clamp(1.3 * g)} />
      })}
      <Flyer t={t} pal={pal} copy={copy} toMark={toMark} />
      {nameIn > 0 && (
        <g opacity={nameIn} transform={`translate(${f1(-(1 - nameIn) * 26)} 0)`}>
          {ending.name(copy, nameLeft, MARK_MIDDLE, sans, pal)}
        </g>
      )}
      {taglineIn > 0 && (
        <g opacity={taglineIn}>
          <rect x={W / 2 - inner - 150} {...rule} />
          <rect x={f1(W / 2 + inner + 150 * (1 - taglineIn))} {...rule} />
          <text x={W / 2 + shift} y={736} textAnchor="middle" dominantBaseline="central" fill={pal.paper} style={type}>
            {tagline}
          </text>
        </g>
      )}
      <text
        x={W / 2}
        y={1010}
        textAnchor="middle"
        fontSize={ending.creditSize}
        fill={pal.paper}
        opacity={0.55 * creditIn}
      >
        {ending.credit(copy)}
      </text>
    </svg>
  )
}

/** She lands where the paragraph ends, and becomes the key that plays. */
function Flyer({ t, pal, copy, toMark }: { t: number; pal: Pal; copy: Copy; toMark: number }) {
  if (t < END.fly0) return null
  const F = flightAt(t, copy)
  // Runs from 71.95 to 72.45 around the landing at 72.1. The firefly fades out by it and the key
  // fades in, so the two cross over.
  const landed = sm(END.fly1 - 0.15, END.fly1 + 0.35, t)
  const isFlying = t < END.fly1
  const k = 1.6 * (1 - 0.6 * landed)
  // A transform that keeps her point where it is: F * k + F * (1 - k) = F. Bug expects bank
  // coordinates and a layer, while the flight is already in stage units.
  const L = { s: k, ox: F[0] * (1 - k), oy: F[1] * (1 - k) }
  // Height of the key in stage units: 30 at the end of the paragraph, 22.75 * 4.1 = 93.3 in the
  // mark.
  const size = lerp(30, MARK_KEY.h * UNIT, toMark)
  const unit = (size / MARK_KEY.h) * (0.4 + 0.6 * ease(landed))
  const { x, cy, h } = MARK_KEY
  const isOut = t < 80 && landed < 1
  return (
    <>
      {isOut && (
        <g opacity={1 - landed}>
          <defs>
            <radialGradient id="flyer">
              <stop offset={0} stopColor={pal.glow} stopOpacity={0.85} />
              <stop offset={0.35} stopColor={pal.glow} stopOpacity={0.25} />
              <stop offset={1} stopColor={pal.glow} stopOpacity={0} />
            </radialGradient>
          </defs>
          {stateFor(5, t + CUT.late).hero && (
            <>
              <HaloDefs id="flyerh" pal={pal} />
              <Bug
                h={{ p: F, ang: isFlying ? -12 : 0, fly: isFlying ? 1 : 0.3, glow: 1, scale: 1 }}
                {...{ L, pal }}
                id="flyerh"
                style="ink"
              />
            </>
          )}
          <circle cx={f1(F[0])} cy={f1(F[1])} r={70} fill="url(#flyer)" />
        </g>
      )}
      {landed > 0 && (
        <g
          transform={`translate(${f1(F[0])} ${f1(F[1])}) scale(${unit.toFixed(4)}) translate(${-KEY_CENTRE[0]} ${-KEY_CENTRE[1]})`}
          opacity={clamp(1.5 * landed)}
          fill={pal.glow}
        >
          <circle cx={KEY_CENTRE[0]} cy={KEY_CENTRE[1]} r={22 * (1 - 0.5 * toMark)} opacity={1 - 0.7 * toMark} />
          <path
            d={`M${x} ${cy - h / 2}L${x + 0.9 * h} ${cy}L${x} ${cy + h / 2}Z`}
            stroke={pal.glow}
            strokeWidth={PLAY_ROUNDING}
            strokeLinejoin="round"
          />
        </g>
      )}
    </>
  )
}

/** They rise and wander around the mark, and keep away from its middle. */
function drawDrifting(context: CanvasRenderingContext2D, t: number, pal: Pal): void {
  // Starts the same sequence again on each call, so the 70 lights keep their start, phase, size
  // and speed from frame to frame without being stored.
  const r = seeded("finale-flies")
  const image = sprite(pal.glow)
  context.globalCompositeOperation = "lighter"
  for (let i = 0; i < 70; i++) {
    const [x0, y0, ph, sz, v] = [r() * W, r() * H, 10 * r(), 10 + 22 * r(), 0.15 + 0.35 * r()]
    const x = x0 + nz(0.36 * v * t, ph) * 160
    // They rise from second 72 on, by 9 units times their speed; at 72, with the noise aside, a
    // light is at its drawn height.
    const y = y0 - 9 * v * (t - 72) + nz(0.1 * t, ph + 7) * 90
    // Distance in an ellipse 1.6 times as wide as high. Below 260 a light is invisible and from
    // 520 on full, which clears 416 units to either side for mark and name.
    const d = Math.hypot((x - 960) / 1.6, y - 520)
    context.globalAlpha = (0.18 + 0.3 * (0.5 + 0.5 * Math.sin((1 + v) * t + ph))) * clamp((d - 260) / 260)
    context.drawImage(image, x - sz / 2, y - sz / 2, sz, sz)
  }
}
// end of kit

// kit ../stories-kit/film.tsx
import type { SceneInput } from "@quenlomir/scene"

/** The page turn that leads from chapter 4 to chapter 5. */
const TURN5 = { a: 59.25, b: 60 }
/** The music whose loudness the bars of chapter 4 show. */
const WAVE_SECONDS = 80

/**
 * Arrays are objects as well and have to be ruled out, since the callers go on to read named
 * fields.
 */
const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/**
 * null, lists and other objects become an empty string, numbers their digits. This keeps things
 * that React cannot render out of the text.
 */
const textOf = (value: unknown) => (typeof value === "object" ? "" : String(value ?? ""))
const rowsIn = (value: unknown): Rows => (Array.isArray(value) ? value.map(textOf) : textOf(value))

/** What a storyboard leaves out, or gives in another shape, is said in the film's own words. */
function copyOf(given: unknown): Copy {
  // Parameters come from outside in unknown shape, so they are read piece by piece into a Copy
  // that the drawing code can rely on.
  if (!isRecord(given)) return COPY
  const { chapters, story, styles, paragraph, notes, brand } = given
  // A given list replaces the default as a whole: three sentences stay three and are not filled up
  // from COPY. Anything but an array gives the default.
  const list = <T,>(value: unknown, own: readonly T[], read: (one: unknown) => T) =>
    Array.isArray(value) ? value.map(read) : own
  // Here given entries are laid over the defaults key by key, so a brand with just a name keeps
  // the default tagline.
  const deeper = <T,>(value: unknown, own: Readonly<Record<string, T>>, read: (one: unknown, key: string) => T) => {
    const entries = Object.entries(isRecord(value) ? value : {})
    return { ...own, ...Object.fromEntries(entries.map(([key, one]) => [key, read(one, key)])) }
  }
  return {
    chapters: list(chapters, COPY.chapters, one => {
      // A chapter that is no record gets empty strings, and the mark is then drawn without words.
      const { no, title } = isRecord(one) ? one : {}
      return { no: textOf(no), title: textOf(title) }
    }),
    story: list(story, COPY.story, rowsIn),
    styles: list(styles, COPY.styles, textOf),
    paragraph: list(paragraph, COPY.paragraph, rowsIn),
    notes: deeper(notes, COPY.notes, (one, key) => list(one, COPY.notes[key] ?? [], textOf)),
    brand: deeper(brand, COPY.brand, textOf),
  }
}

/**
 * A function, so that CUT.end is read when needed. The numbers must agree with the starts that the
 * storyboard gives its five scenes.
 */
const chapters = () => [0, 14, 28, 44, 60, CUT.end]

/** 1 to 5; a time outside the film belongs to the last. */
function chapterAt(T: number): number {
  const starts = chapters()
  // Each chapter includes its start and excludes the next: 28 is chapter 3. At 80 the last start
  // has no successor, the comparison is false, and the -1 gives 5.
  const n = starts.findIndex((start, i) => start <= T && T < starts[i + 1])
  return n < 0 ? 5 : n + 1
}

function StoryFilm(input: SceneInput) {
  const { frame, fps, theme, fonts, params, width, height } = input
  // The scene is cut in five, but the drawing knows one clock: the scene's start plus its own
  // frames. Frame 60 at 30 a second in the scene from 28 is second 30.
  const T = (typeof params.t0 === "number" ? params.t0 : 0) + frame / fps
  // The four colours take over the theme's background, text, accent and muted tone; they have to
  // be #rrggbb for mix to read them.
  const pal: Pal = { ink: theme.background, paper: theme.text, glow: theme.accent, mist: theme.muted }
  const copy = copyOf(params.copy)
  // Values that are not numbers count as 0, and the rest is held to 0 to 1. Without a list the
  // music note shows no bars.
  const wave = Array.isArray(params.wave) ? params.wave.map(value => clamp(Number(value) || 0)) : []
  const sans = fonts.text
  // The smaller ratio fits the whole stage into the frame. In a frame of 1080 by 1080 it is
  // 0.5625; the picture is 607.5 high and the offset centres it 236.25 from the top.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: pal.ink }}>
      {CUT.faces?.()}
      <div style={{ ...FULL, overflow: "hidden", background: pal.ink, transform: place, transformOrigin: "0 0" }}>
        <Chapter {...{ T, pal, copy, frame, sans, wave }} />
      </div>
    </div>
  )
}

/**
 * Picks what is drawn by chapter. Chapters 2 and 5 begin as plain pages and hand over to Grid at
 * 19.6 and to Finale at 63.2, both of which start from that same full page.
 */
function Chapter({ wave, ...props }: ChapterProps & { wave: readonly number[] }) {
  const { T, pal, copy, frame, sans } = props
  const n = chapterAt(T)
  // Undefined when the copy has fewer chapters, and then no mark is drawn.
  const mark = copy.chapters[n - 1] && { ...copy.chapters[n - 1], t0: chapters()[n - 1], sans }
  const page = (number: number, more = {}) => (
    <Page page={number} T={T} style="ink" {...{ pal, copy, frame }} id={`p${number}`} {...more} />
  )
  // The last 0.75 seconds of chapter 4. The mark goes into the turning page so that it leaves with
  // it, and this branch returns before the common mark below.
  if (n === 4 && T >= TURN5.a) {
    const q = (T - TURN5.a) / (TURN5.b - TURN5.a)
    // The page beneath is frozen at second 60, the first frame of chapter 5, so the cut after the
    // turn shows no jump. The override works because `more` comes after T.
    return <PageTurn p={q} under={page(5, { T: TURN5.b })} over={page(4, { mark })} pal={pal} id="t4" />
  }
  return (
    <>
      {n === 1 && (
        <>
          {page(1)}
          <FirstNote {...props} />
        </>
      )}
      {n === 2 && (T < GRID.out0 ? page(2) : <Grid {...props} />)}
      {n === 3 && <StyleCycle {...props} />}
      {n === 4 && (
        <>
          {page(4)}
          <MusicNote {...props} wave={wave} />
        </>
      )}
      {n === 5 && (T < END.pull0 ? page(5) : <Finale {...props} />)}
      {mark && (
        <div style={{ opacity: n === 5 ? 1 - sm(69.4, 70.2, T - CUT.late) : 1 }}>
          <ChapterMark {...mark} T={T} pal={pal} />
        </div>
      )}
    </>
  )
}

function FirstNote({ T, pal, copy, sans }: ChapterProps) {
  // `sizes` is empty for this note; its sizes stand below, because here the smaller line comes
  // first and the heading second.
  const { x, y, from } = CUT.notes.ch1
  const [small = "", bold = ""] = copy.notes.ch1 ?? []
  const lines = [
    { t: small, s: 30, tone: 0.4 },
    { t: bold, s: 40, b: true },
  ]
  return <Note lines={lines} a={win(T, from, 13.75, 0.6, 0.4)} {...{ x, y, pal, sans }} />
}

/**
 * The note of chapter 4 with a loudness strip that fills with the film's clock. The strip is 512
 * wide, which is 64 bars at steps of 8.
 */
function MusicNote({ T, pal, copy, sans, wave }: ChapterProps & { wave: readonly number[] }) {
  const { x, y, from, sizes } = CUT.notes.ch4
  const bars = wave.length > 0 && (
    <svg width={512} height={44} style={{ display: "block", marginTop: 12 }}>
      {wave.map((v, i) => {
        // A bar turns dark when the music passes its middle. With 64 bars at second 60, (i + 0.5)
        // / 64 <= 0.75 holds for the first 48.
        const isPlayed = (i + 0.5) / wave.length <= T / WAVE_SECONDS
        // 4 to 42 units, so the quietest stretch still shows a dot and the loudest stays inside
        // the 44 of the strip.
        const height = 4 + 38 * v
        const fill = isPlayed ? pal.ink : mix(pal.paper, pal.mist, 0.55)
        return <rect key={i} x={8 * i} y={44 - height} width={5} height={height} rx={2.5} fill={fill} />
      })}
    </svg>
  )
  const a = win(T, from, 59.25, 0.6, 0.35)
  return <Note lines={noteLines(copy.notes.ch4, sizes)} a={a} {...{ x, y, pal, sans }} extra={bars} />
}
// end of kit

export default StoryFilm
