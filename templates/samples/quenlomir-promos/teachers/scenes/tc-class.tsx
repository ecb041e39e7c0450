// The teachers' film in Chinese. Its words stand here at the top.
import type { SceneInput } from "@quenlomir/scene"

/**
 * Film reads these three and falls back to chapter 1, offset 0 and the scene's own length. A
 * chapter cut into two scenes passes the same chapterFrames twice with different offsets, so its
 * clock runs on across the cut.
 */
export const meta = {
  title: "教师介绍片",
  description: "一堂四章的黑板课：拖进讲义、本地配音、有据可查、现场播放，最后是品牌标志。",
  params: {
    chapter: "1 到 4 是四章，5 是落版；只在分镜里改",
    offset: "本幕第一帧在这一章里的位置，用于跨两幕的一章",
    chapterFrames: "这一章的总帧数，章末按它擦黑板",
  },
}

/** 划掉的是第二行的第 4 到第 7 个字。 */
const HOOK = {
  size: 112,
  lines: ["讲义写好了", "接下来从头录课？"] as [string, string],
  strike: [836, 610, 1310, 602] as [number, number, number, number],
  caret: [1072, 660] as const,
  insert: { text: "拖进来就行", y: 528 },
}

/**
 * With `at` = -0.3 the number starts at beat -0.75, so it is already 62 percent written on the
 * chapter's first frame. Chapter 1 waits until 6.4, because its opening lines are gone at 5.95.
 * Chapter 5 has no entry, and Card draws nothing for it.
 */
const CARDS: ChapterCards = {
  1: { at: 6.4, no: "01", title: "拖进讲义", sub: "PDF 或 Word 都可以" },
  2: { at: -0.3, no: "02", title: "本地配音", sub: "在你的电脑上开口讲" },
  3: { at: -0.3, no: "03", title: "有据可查", sub: "每一幕从哪句来" },
  4: { at: -0.3, no: "04", title: "现场播放", sub: "有人举手就停下" },
}

/**
 * The order counts: FlyingFile drags the first entry into the drop zone and leaves the other two
 * lying there.
 */
const FILES = [
  { title: "讲义 07", badge: "PDF", name: "讲义07.pdf" },
  { title: "教案", badge: "DOCX", name: "教案.docx" },
  { title: "小测验", badge: "MD", name: "小测验.md" },
]

/**
 * `underline` is the distance from a line's baseline down to the stroke under it, in page units.
 */
const PAGE_TEXT = {
  head: "高一物理 · 第四章 抛体运动",
  no: "讲义07",
  title: "第一节　平抛运动",
  caption: "图1　平抛运动的示意图",
  underline: 9,
}

// 后面的标记按字数定位，改字时要一起改。
const LINES = [
  "条件：沿水平方向抛出",
  "小球只受重力作用。它的运动可以看作",
  "两个运动在同时进行：水平方向的匀速",
  "直线运动加上竖直方向的自由落体运动。",
  "它们互不影响，用时相同，合起来的",
  "轨迹是一条抛物线。",
].map((t, i) => ({ t, y: 184 + 36 * i }))
LINES.push({ t: "x 是水平距离，y 是下落的高度，", y: 488 }, { t: "t 是抛出后经过的时间。", y: 526 })

/**
 * Characters are counted from 0 and punctuation counts too: the colon is character 2, so the quote
 * begins at 3 and its seven characters reach the end of the line.
 */
const THROWN = [{ line: 0, from: 3, n: 7 }]
/**
 * A span cannot run over a line's end, so a phrase that wraps is given as two spans in reading
 * order. The underlines and the ink are drawn in that order. `steady` serves twice, underlined in
 * chapter 2 and inked in chapter 3.
 */
const MARKS = {
  steady: [
    { line: 2, from: 10, n: 7 },
    { line: 3, from: 0, n: 4 },
  ],
  falling: [{ line: 3, from: 6, n: 11 }],
  combined: [
    { line: 4, from: 12, n: 4 },
    { line: 5, from: 0, n: 8 },
  ],
}

/** 最后一句在讲义里找不到，也不对。 */
const SCENES = [
  { n: 1, title: "水平抛出", tpl: "线稿生长", quote: "沿水平方向抛出" },
  { n: 2, title: "两个运动", tpl: "双栏对比", quote: "水平方向的匀速直线运动" },
  { n: 3, title: "两条公式", tpl: "公式板" },
  { n: 4, title: "飞多久？", tpl: "大字结论", quote: "高度加倍，时间也加倍" },
]

/**
 * `fileStep` is the distance between the parked files, which puts them at x = 330, 450 and 570.
 * `zoneSpacing` is letter spacing, and `noteY` is the baseline of the chapter's last note.
 */
const DROP_TEXT = {
  zone: "澄幕 SORVANE",
  prompt: "拖到这里",
  loaded: "已载入",
  extracted: "文字在你自己的电脑上提取",
  drafted: "分镜由你选的云端 agent 起草",
  online: "这一步要联网",
  note: "场景用模板搭成，每一幕都能再改",
  zoneSpacing: 2,
  fileStep: 120,
  noteY: 826,
}

/**
 * `satisfies` checks the shape and still keeps the four key names, which MarkedLine uses as the
 * type of `which`. `under` holds board heights and not distances, so a line that is moved by
 * changing `y` needs new values there as well.
 */
const MARKED = {
  drop: {
    text: "一份讲义，变成四个场景",
    part: "四个场景",
    x: 760,
    y: 742,
    size: 64,
    anchor: "start",
    under: [762, 758],
    beyond: 0,
  },
  voice: {
    text: "配音和字幕，都在本机完成",
    part: "本机完成",
    x: 960,
    y: 500,
    size: 92,
    anchor: "middle",
    under: [532, 526],
    beyond: 6,
  },
  source: {
    text: "每个场景，都出自讲义",
    part: "都出自讲义",
    x: 960,
    y: 520,
    size: 118,
    anchor: "middle",
    under: [556, 550],
    beyond: 6,
  },
  close: {
    text: "一份讲义变成一堂课",
    part: "变成一堂课",
    x: 960,
    y: 712,
    size: 72,
    anchor: "middle",
    under: [738, 734],
    beyond: 6,
  },
} satisfies Record<string, Marked>

/**
 * `subY` lies below the struck-out microphone, which takes the place above the closing line once
 * the speech is over.
 */
const VOICE_TEXT = {
  handout: "你的讲义",
  lesson: "动起来的课",
  voice: "本地配音",
  sub: "不用录音，不上传音频，字幕跟着真实的语音走",
  subY: 606,
}
/**
 * The pill ends at 1606 + 184 = 1790, 20 short of the pane's right edge. Its label is set to end
 * at 1772, and its bars begin 20 in from the left.
 */
const VOICE_PILL = { x: 1606, width: 184 }

/** 旁白第一句里第二、第三个分句的开头。 */
const CUES = { sideways: "水平方向", down: "竖直方向" }
/**
 * `sidewaysY` is in the lesson's own units. The hops over the horizontal axis rise to 136, so a
 * caption at 124 stands clear of them.
 */
const LESSON_TEXT = { sideways: "水平：每步一样远", down: "竖直：越落越快", sidewaysY: 124 }

/**
 * With both positions given, Row does not measure. Measured, the title would begin at 26 + 84.3 +
 * 18 = 128.3 and the quote at 26 + 52 + 14 = 92, close to the 124 and 90 used here.
 */
const ROW_TEXT: RowText = { source: "原文", found: "找到出处", missed: "未找到出处", titleX: 124, quoteX: 90 }
const SOURCE_TEXT = { miss: "请你核对这一句，由你来决定", sub: "对不上的，会标出来请你核对", subY: 630 }

/**
 * The steps go with STEP_BEATS by index, so a new step needs a beat as well.
 */
const LIVE_TEXT = {
  live: "实时绘制",
  frame: "走一帧",
  size: 60,
  steps: [
    { title: "点播放", sub: "不用先导出" },
    { title: "随处拖", sub: "直接跳到学生问的地方" },
    { title: "逐帧看", sub: "按一下键，走一帧" },
    { title: "接着播", sub: "全班看懂了再往下讲" },
  ],
}

/** 第四章重放这堂课的时间，按帧计。 */
const LESSON_T = { a1: 27, e1: 192, a2: 204, e2: 324, cH: 75, cV: 131 }
/**
 * In seconds. At 30 frames a second that is 360 frames, and LESSON_T ends at 324, so the finished
 * figure stands for a little more than a second.
 */
const PLAYER_LEN = 12
/**
 * Where the drag lets go: lesson frame 168, with the ball at 7 * 141 / 165 = 5.98 steps. The first
 * single frame brings it to 6.02, so one press makes the sixth mark appear. Change this or
 * LESSON_T and that effect is lost.
 */
const PLAYER_STOP = 5.6
const CHIP_FONT = 28

/**
 * `gap` is a part of the type size. It moves the closing quotation mark away from the raised 2
 * before it.
 */
const QUOTE = { separator: "，", gap: 0.14 }
const PAGE1 = { x: 110, y: 158, s: 0.92 }
/**
 * Both in the card's own units, before it shrinks: the heights of the underline's left and right
 * end, and the baseline of the line below the title.
 */
const CARD_LOOK = { underline: [20, 13] as [number, number], sub: 100 }
const TILE_LOOK = {
  titleY: 110,
  // Four characters at 40 take 160 of the tile's inner width of 210. Longer titles drop to 34,
  // which holds six.
  titleSize: (title: string) => (title.length > 4 ? 34 : 40),
  tplSize: (_line: string) => 20,
}
const tplLine = (name: string) => `模板 · ${name}`
const badgeLabel = (n: number) => `场景${n}`

/**
 * `x` and `y` say where the leader stops: the end of the quoted line, a little above its baseline.
 * The first is 48 + 280 = 328 and 184 - 9 = 175. The second quote wraps, and its leader goes to
 * the end of its first line.
 */
const CITED = [
  { spans: THROWN, x: 48 + 10 * 28, y: LINES[0].y - 9 },
  { spans: MARKS.steady, x: 48 + 17 * 28, y: LINES[2].y - 9 },
]

// The mark is 69 units wide, and the name counts as two characters of 150.
const [MARK_UNIT, NAME_GAP] = [3.3, 54]
/**
 * Mark, gap and name are centred as one block: 227.7 + 54 + 300 = 581.7 wide, so it begins at
 * 669.15 and the name at 950.85.
 */
const lockupLeft = 960 - (69 * MARK_UNIT + NAME_GAP + 300) / 2
const nameX = lockupLeft + 69 * MARK_UNIT + NAME_GAP
/**
 * `y` is the height of the mark's middle. In `names`, `at` is the beat on which a name comes, and
 * `slide` is how far to the left of its place it starts.
 */
const LOCKUP = {
  left: lockupLeft,
  y: 430,
  unit: MARK_UNIT,
  names: [
    { text: "澄幕", x: nameX, y: 404 + 0.38 * 150, size: 150, weight: 900, ls: 0, op: 1, at: 2.8, slide: 22 },
    { text: "Sorvane", x: nameX + 6, y: 514 + 0.357 * 56, size: 56, weight: 700, ls: 3, op: 0.86, at: 3.1, slide: 0 },
  ],
}

// kit
import { useScene } from "@quenlomir/scene"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const KAI = '"Kaiti SC", "STKaiti", "KaiTi", "BiauKai", "LXGW WenKai", "Songti SC", serif, "Noto Serif CJK SC"'
const CHALK_FACE = KAI

/** A Chinese character is as wide as it is high; the letters and digits among them are counted as 0.68 of that. */
function textW(text: string, size: number, _weight?: number): number {
  // Spreading the string splits it by code points, so a character outside the basic plane counts
  // once. The class covers ASCII from the space to the tilde, plus the middle dot. "PDF" at 24
  // gives 3 * 0.68 * 24 = 49.
  const widths = [...text].map(glyph => (/[ -~·]/.test(glyph) ? 0.68 : 1))
  return widths.reduce((sum, width) => sum + width, 0) * size
}

/** Chinese titles are written for their room. */
const fitSize = (_text: string, size: number, _maxWidth?: number, _weight?: number) => size

/** The left and right end of a part of a written line. */
function partSpan(
  line: string,
  part: string,
  x: number,
  size: number,
  anchor: "start" | "middle" = "start",
): [number, number] {
  // For the closing line of chapter 3, ten characters at 118 are 1180 wide, so centred on 960 it
  // begins at 370. The marked part starts after five characters, which gives 960 to 1550.
  const x0 = anchor === "middle" ? x - textW(line, size) / 2 : x
  // A part that does not occur has index -1. Held at 0 it leaves an empty slice, and the span then
  // begins where the line begins.
  const left = x0 + textW(line.slice(0, Math.max(0, line.indexOf(part))), size)
  return [left, left + textW(part, size)]
}

// The handout

const PG = { w: 600, h: 800, left: 48, size: 28, weight: 500 }
/**
 * The baseline both formulas share. It has to stay inside FORMULA_BOX, which reaches from 386 to
 * 442.
 */
const FORMULA_Y = 425
/**
 * Serves three ends: the tinted field on the page, the ink that covers the formulas, and the point
 * where the third leader stops, at x = 504.
 */
const FORMULA_BOX = { x: 104, y: 386, w: 400, h: 56 }

/** `n` characters of a line, counted from `from`. */
type Span = { line: number; from: number; n: number }

const spanBox = ({ line, from, n }: Span) => ({
  x: PG.left + from * PG.size,
  y: LINES[line].y - 26,
  w: n * PG.size,
  h: 35,
})

/**
 * Added to the width of the ink. Highlight starts its band 4 to the left of the words, so 8 leaves
 * 4 on the right too.
 */
const inkAfter = (_span: Span) => 8

/** The first sentence describes the motion, the second puts it together. */
function timingOf(input: SceneInput, offset: number) {
  // Either may be missing. A scene without narration has no sentences, and the fixed frames below
  // then stand in for both.
  const [first, second] = input.sentences
  const { cue } = useScene(input)
  // Sentence times count from the start of the scene, the rest of the chapter from its own first
  // frame. The spoken scene of chapter 2 begins 119 frames into it, so a sentence at 1 second
  // falls on frame 149.
  const frameOf = (seconds: number) => seconds * 30 + offset
  // Five beats, 118.4 frames: the storyboard gives the card of chapter 2 that length as a scene of
  // its own.
  const cardEnd = (5 * 1800) / 76
  const a1 = first ? frameOf(first.start) : cardEnd + 12
  const e1 = first ? frameOf(first.end) : cardEnd + 220
  // Built on e1 and not on cardEnd, so a single spoken sentence still gets an ending that follows
  // it.
  const a2 = second ? frameOf(second.start) : e1 + 20
  const e2 = second ? frameOf(second.end) : e1 + 150
  // A cue that is not found falls at a share of the first sentence. Without narration a1 is 130.4
  // and e1 is 338.4, so 0.32 gives frame 197 and 0.66 gives 267.7, which keeps the two in order.
  const cueOr = (phrase: string, share: number) => {
    const seconds = cue(phrase)
    return seconds === undefined ? a1 + share * (e1 - a1) : frameOf(seconds)
  }
  return { a1, e1, a2, e2, cH: cueOr(CUES.sideways, 0.32), cV: cueOr(CUES.down, 0.66) }
}
// end of kit

// kit ../teachers-kit/board.tsx
import { clamp, ease, easeInOut, lerp, noise2d, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"

type P = readonly [x: number, y: number]

/** `paper`, `ink` and what is named after it belong to the handout; `card` to the dark cards; `screen` to the player. */
type Pal = Record<
  "board" | "chalk" | "lime" | "muted" | "paper" | "ink" | "card" | "inkMuted" | "inkFaint" | "screen",
  string
>

/** `f` counts the chapter's frames, `total` is their number, and `id` gives a new element id at each call. */
type Ctx = { f: number; c: Pal; sans: string; pre: string; total: number; id: () => string }

/** From back to front: paper and cards, what is written in chalk, crisp signs. */
type Layers = { under?: ReactNode; chalk?: ReactNode; ui?: ReactNode }

const W = 1920
const H = 1080
const FPS = 30
/** The frames of one beat: the music has 76 a minute. */
const BEAT = (60 * FPS) / 76
const MATH = '"Times New Roman", Times, "Noto Serif", serif'

/** The frame of a beat. */
const B = (beat: number) => beat * BEAT

/** How far frame f is between two frames. */
const KF = (f: number, a: number, b: number) => clamp((f - a) / Math.max(1, b - a))
/** How far frame f is between two beats. */
const K = (f: number, a: number, b: number) => clamp((f - B(a)) / (B(b) - B(a)))
/**
 * Arguments are beats, not frames. Where a moment comes from the narration it is already a frame,
 * and KF has to be used instead.
 */
const EK = (f: number, a: number, b: number) => ease(K(f, a, b))
const IK = (f: number, a: number, b: number) => easeInOut(K(f, a, b))

/** Shoots a little past its end. */
function backOut(t: number): number {
  // Runs from -1 to 0, so the curve gives 0 at the start and 1 at the end. Between them it peaks
  // at about 1.07 near t = 0.62. Input outside 0 to 1 is held at the ends.
  const x = clamp(t) - 1
  return 1 + 2.35 * x ** 3 + 1.35 * x ** 2
}

const shift = (x: number, y: number, digits = 2) => `translate(${x.toFixed(digits)} ${y.toFixed(digits)})`

// Strokes

/** The first part of a line, measured along it. */
function partial(pts: readonly P[], p: number): P[] {
  // A copy is returned, so the caller's list stays untouched. Fewer than two points have no length
  // to measure.
  if (p >= 1 || pts.length < 2) return [...pts]
  const lengths = pts.slice(1).map(([x, y], i) => Math.hypot(x - pts[i][0], y - pts[i][1]))
  // Counts down the length that is still to be drawn. With segments of 30 and 10 and p = 0.5 it
  // starts at 20, so the first segment is cut at two thirds and the second is not reached.
  let left = clamp(p) * lengths.reduce((sum, length) => sum + length, 0)
  // An empty list tells Ln and Head that there is nothing to draw yet.
  if (left <= 0) return []
  const drawn = [pts[0]]
  for (const [i, length] of lengths.entries()) {
    // Two equal points in a row have a length of 0. Taking 1 here avoids dividing by it, and the
    // walk goes on to the next segment.
    const t = length ? Math.min(1, left / length) : 1
    drawn.push([lerp(pts[i][0], pts[i + 1][0], t), lerp(pts[i][1], pts[i + 1][1], t)])
    left -= length
    if (left <= 0) break
  }
  return drawn
}

/**
 * Needs at least one point. One decimal keeps the path data short.
 */
const pathOf = (pts: readonly P[]) => `M${pts.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join("L")}`

/**
 * Gives n + 1 points with both ends included, so n has to be at least 1.
 */
const sample = (fn: (u: number) => P, n: number): P[] => Array.from({ length: n + 1 }, (_, i) => fn(i / n))

/** A line as a hand draws it. */
function wob(x0: number, y0: number, x1: number, y1: number, seed: number, amp: number, n = 18): P[] {
  // The noise is made from the seed and read along the stroke, not along time. The frame does not
  // enter, so a stroke keeps its shape while it is being drawn. Strokes that should look different
  // need different seeds.
  const noise = noise2d(`stroke-${seed}`)
  // Equal ends give a length of 0. Taking 1 instead keeps the division below from failing.
  const length = Math.hypot(x1 - x0, y1 - y0) || 1
  // A step of one unit at right angles to the line. For a line from (0, 0) to (100, 0) it is (0,
  // 1), so the shake goes up and down and not along the stroke.
  const across = [(y0 - y1) / length, (x1 - x0) / length]
  return sample(u => {
    // The shake covers the same stretch of noise whatever the length, so a long line bends in
    // wider waves than a short one. The ends are shifted as well and need not meet the given
    // points exactly.
    const off = amp * noise(u * 2.6, 0)
    return [lerp(x0, x1, u) + off * across[0], lerp(y0, y1, u) + off * across[1]]
  }, n)
}

type Stroke = { pts: readonly P[]; p?: number; stroke: string; w: number; op?: number }

/**
 * `p` is not used here. The caller has already cut the points, and `line` adds just the look.
 */
const lineOf = (pts: readonly P[], { stroke, w, op = 1 }: Stroke) => ({
  d: pathOf(pts),
  fill: "none",
  stroke,
  strokeWidth: w,
  strokeLinecap: "round" as const,
  strokeLinejoin: "round" as const,
  opacity: op,
})

function Ln({ dash, ...line }: Stroke & { dash?: string }) {
  // Growth comes from cutting the points and not from a dash offset. That leaves strokeDasharray
  // free for lines that are really dashed, whose dashes stay in place while the line grows.
  const drawn = partial(line.pts, line.p ?? 1)
  return drawn.length > 1 && <path {...lineOf(drawn, line)} strokeDasharray={dash} />
}

/** The arrowhead at the drawn end of a stroke. */
function Head({ size, ...line }: Stroke & { size: number }) {
  const drawn = partial(line.pts, line.p ?? 1)
  // The head appears when 92 percent of the stroke is drawn. Earlier it would ride along a line
  // that is still short.
  if (drawn.length < 2 || (line.p ?? 1) < 0.92) return null
  const [x, y] = drawn.at(-1)!
  // The direction is taken from two points back where there are that many, which steadies the head
  // on a wavy stroke. A straight arrow has two points and uses its first.
  const from = drawn.at(-3) ?? drawn[0]
  const angle = Math.atan2(y - from[1], x - from[0])
  // Each barb goes back from the tip, turned by 0.55 radians, about 32 degrees, to one side.
  const barb = (turn: number): P => [x - size * Math.cos(angle + turn), y - size * Math.sin(angle + turn)]
  return <path {...lineOf([barb(-0.55), [x, y], barb(0.55)], line)} />
}

/**
 * Line and head get the same points and the same p, and both cut them with partial(), so the head
 * sits exactly on the drawn end.
 */
function Arrow({ size, ...line }: Stroke & { size: number }) {
  return (
    <>
      <Ln {...line} />
      <Head {...line} size={size} />
    </>
  )
}

// Writing

type RevealProps = {
  ctx: Ctx
  x0: number
  /**
   * The baseline. The uncovering window is placed around it by means of `size`.
   */
  y: number
  w: number
  size: number
  p: number
  tip?: string
  children: ReactNode
}

/** Uncovers a line from its left end, behind a dot of chalk. */
function Reveal({ ctx, x0, y, w, size, p, tip, children }: RevealProps) {
  if (p <= 0) return null
  // A finished line is whole, however its width was measured.
  if (p >= 1) return children
  // Clip ids must not repeat within the SVG, so one is taken from the shared counter. The window
  // starts one type size to the left of the line and reaches from 1.15 sizes above the baseline to
  // 0.45 below, so that brush shapes and descenders are not cut.
  const id = ctx.id()
  return (
    <>
      <clipPath id={id}>
        <rect x={x0 - size} y={y - 1.15 * size} width={size + w * p} height={1.6 * size} />
      </clipPath>
      <g clipPath={`url(#${id})`}>{children}</g>
      {tip && <circle cx={x0 + w * p} cy={y - 0.3 * size} r={Math.max(1.6, 0.045 * size)} fill={tip} opacity={0.75} />}
    </>
  )
}

type WriteProps = {
  ctx: Ctx
  x: number
  y: number
  text: string
  size: number
  p?: number
  fill: string
  family?: string
  weight?: number
  anchor?: "start" | "middle" | "end"
  op?: number
  ls?: number
}

/**
 * Nothing is drawn at p = 0, even while the surrounding group is visible. Reveal writes the line
 * from its left end, whatever the anchor is.
 */
function Write({ ctx, x, y, text, size, p = 1, fill, family, weight = 700, anchor, op = 1, ls = 0 }: WriteProps) {
  if (p <= 0 || op <= 0) return null
  // Letter spacing is added once per character, as the browser does, or the chalk dot would run
  // ahead of or behind the glyphs.
  const w = textW(text, size, weight) + ls * [...text].length
  // The anchor is worked out from the measured width instead of being left to SVG. The text and
  // the uncovering window thus start at the same x even if the measure is slightly off.
  const x0 = x - w * (anchor === "middle" ? 0.5 : anchor === "end" ? 1 : 0)
  const font = { fontFamily: family ?? CHALK_FACE ?? ctx.sans, fontSize: size, fontWeight: weight, letterSpacing: ls }
  return (
    <g opacity={op}>
      <Reveal ctx={ctx} x0={x0} y={y} w={w} size={size} p={p} tip={fill}>
        <text x={x0} y={y} fill={fill} {...font}>
          {text}
        </text>
      </Reveal>
    </g>
  )
}

type NoteProps = {
  ctx: Ctx
  x: number
  y: number
  size: number
  fill: string
  op: number
  anchor?: "middle" | "end"
  weight?: number
  ls?: number
  children: string
}

/** One plain line in the film's own font. */
function Note({ ctx, x, y, size, fill, op, anchor, weight = 500, ls, children }: NoteProps) {
  // Unlike Write this leaves the anchor to SVG and does not measure, so it can fade but not be
  // written.
  if (op <= 0) return null
  const look = { fontFamily: ctx.sans, fontSize: size, fontWeight: weight, letterSpacing: ls }
  return (
    <text x={x} y={y} fill={fill} opacity={op} textAnchor={anchor} {...look}>
      {children}
    </text>
  )
}

/** The spans of a formula. What is small is moved by `dy`, and the next span moves back. */
function XSpans({ size }: { size: number }) {
  // In SVG a dy moves the letters that follow as well. At size 34 the 0 goes down by 6.8, and t
  // has to go up by 6.8 to stand on the baseline again.
  const up = { fontStyle: "normal" }
  return (
    <>
      x<tspan {...up}> = </tspan>v
      <tspan {...up} fontSize={0.62 * size} dy={0.2 * size}>
        0
      </tspan>
      <tspan dy={-0.2 * size}>t</tspan>
    </>
  )
}

function YSpans({ size }: { size: number }) {
  // Ends raised by 0.42 of the size, since nothing follows inside it. Whoever sets more text
  // behind it has to come down by the same amount, as QuoteFX does with its closing mark.
  const up = { fontStyle: "normal" }
  return (
    <>
      y<tspan {...up}> = ½</tspan>gt
      <tspan {...up} fontSize={0.62 * size} dy={-0.42 * size}>
        2
      </tspan>
    </>
  )
}

type FXProps = { x: number; y: number; size: number; fill: string; which: "x" | "y"; family?: string; op?: number }

/** How far a ball thrown sideways has flown, or how deep it has fallen. */
function FX({ x, y, size, fill, which, family = MATH, op = 1 }: FXProps) {
  // xmlSpace keeps the spaces around the equals signs, which would otherwise be at the mercy of
  // white space handling.
  return (
    <text
      x={x}
      y={y}
      fontSize={size}
      fontFamily={family}
      fontStyle="italic"
      fill={fill}
      opacity={op}
      xmlSpace="preserve"
    >
      {which === "x" ? <XSpans size={size} /> : <YSpans size={size} />}
    </text>
  )
}

function QuoteFX({ x, y, size, fill, sans }: { x: number; y: number; size: number; fill: string; sans: string }) {
  // Sets the formulas in serif italics inside a line of the film's sans face, so both kinds of
  // type share one text element and follow each other without being measured.
  const math = { fontFamily: MATH, fontStyle: "italic" }
  return (
    <text x={x} y={y} fontSize={size} fontFamily={sans} fontWeight={600} fill={fill} xmlSpace="preserve">
      “
      <tspan {...math}>
        <XSpans size={size} />
      </tspan>
      {QUOTE.separator}
      <tspan {...math}>
        <YSpans size={size} />
      </tspan>
      <tspan dx={QUOTE.gap * size} dy={0.42 * size}>
        ”
      </tspan>
    </text>
  )
}

// The board

const table = <T,>(seed: string, length: number, entry: (r: () => number, i: number) => T): T[] => {
  // One generator serves the whole table, and entries draw from it in the order of their fields. A
  // field that is added or moved therefore changes what comes after it. The tables are built once
  // on loading, so the board looks the same in each frame.
  const r = seeded(seed)
  return Array.from({ length }, (_, i) => entry(r, i))
}

/**
 * Wide, flat and very faint: 2 to 4 percent of chalk, turned by -24 to 6 degrees.
 */
const SMUDGES = /* @__PURE__ */ table("smudges", 11, r => ({
  x: W * r(),
  y: H * r(),
  rx: 220 + 300 * r(),
  ry: 60 + 110 * r(),
  o: 0.018 + 0.026 * r(),
  r: -24 + 30 * r(),
}))

/**
 * Squaring the random number makes small specks more frequent. Radii lie between 0.7 and 2.2.
 */
const SPECKS = /* @__PURE__ */ table("specks", 90, r => ({
  x: W * r(),
  y: H * r(),
  r: 0.7 + 1.5 * r() ** 2,
  o: 0.05 + 0.13 * r(),
}))

/** Up and down across the board, as the eraser went. */
const SMEARS = /* @__PURE__ */ table("smears", 44, (r, i) => ({
  cx: 45 * i,
  cy: 540 + 300 * Math.sin((i / 43) * Math.PI * 4.2),
  rx: 210 + 70 * r(),
  ry: 230 + 70 * r(),
  o: 0.016 + 0.014 * r(),
}))

const ALL = { x: 0, y: 0, width: W, height: H }

/** The wavy edge behind the eraser: everything left of it is gone. */
function wipedPath(wipeX: number): string {
  // 29 points, 40 apart, go from -20 to 1100, past both the top and the bottom of the board. The
  // edge swings by 26 around wipeX - 36, so it keeps 10 to 62 behind the eraser's centre.
  const edge = Array.from({ length: 29 }, (_, i) => {
    const y = 40 * i - 20
    return `${(wipeX - 36 + 26 * Math.sin(y / 83 + wipeX / 140)).toFixed(1)} ${y}`
  })
  // Closed through x = -20. At the last position, 2160, the edge is beyond 2098 and the whole
  // board is covered. At the first, -140, it lies outside the board.
  return `M-20 -20L${edge.join("L")}L-20 1100Z`
}

/**
 * Ids carry the chapter's prefix. While the eraser is under way two masks are added: one uncovers
 * fresh smears up to 30 behind its centre, fading in over 190, the other hides the content that
 * has been wiped.
 */
function Defs({ ctx: { c, pre }, wipeX }: { ctx: Ctx; wipeX?: number }) {
  // In the chalk filter the matrix turns noise into grain: alpha is 2.15 - 2.6 * noise, so strokes
  // stay whole where the noise is below 0.44 and are worn through above 0.83. The fixed seed keeps
  // the grain still from frame to frame.
  return (
    <defs>
      <radialGradient id={`${pre}-glow`} cx="50%" cy="44%" r="62%">
        <stop offset="0" stopColor={c.chalk} stopOpacity={0.075} />
        <stop offset="1" stopColor={c.chalk} stopOpacity={0} />
      </radialGradient>
      <radialGradient id={`${pre}-vig`} cx="50%" cy="50%" r="75%">
        <stop offset="0.55" stopColor="#000" stopOpacity={0} />
        <stop offset="1" stopColor="#000" stopOpacity={0.42} />
      </radialGradient>
      <radialGradient id={`${pre}-smudge`}>
        <stop offset="0" stopColor={c.chalk} />
        <stop offset="1" stopColor={c.chalk} stopOpacity={0} />
      </radialGradient>
      <linearGradient id={`${pre}-smear`}>
        <stop offset="0" stopColor={c.chalk} stopOpacity={0} />
        <stop offset="0.15" stopColor={c.chalk} />
        <stop offset="0.85" stopColor={c.chalk} />
        <stop offset="1" stopColor={c.chalk} stopOpacity={0} />
      </linearGradient>
      <filter id={`${pre}-chalk`} filterUnits="userSpaceOnUse" {...ALL} colorInterpolationFilters="sRGB">
        <feTurbulence type="fractalNoise" baseFrequency={1.05} numOctaves={1} seed={11} result="noise" />
        <feColorMatrix in="noise" values="0 0 0 0 0  0 0 0 0 0  0 0 0 0 0  0 0 0 -2.6 2.15" result="grain" />
        <feComposite in="SourceGraphic" in2="grain" operator="in" result="worn" />
        <feDisplacementMap in="worn" in2="noise" scale={2.4} xChannelSelector="R" yChannelSelector="G" />
      </filter>
      {wipeX !== undefined && (
        <>
          <linearGradient id={`${pre}-erasedG`} gradientUnits="userSpaceOnUse" x1={wipeX - 220} x2={wipeX - 30}>
            <stop offset="0" stopColor="#fff" />
            <stop offset="1" stopColor="#000" />
          </linearGradient>
          <mask id={`${pre}-erased`} maskUnits="userSpaceOnUse" {...ALL}>
            <rect {...ALL} fill={`url(#${pre}-erasedG)`} />
          </mask>
          <mask id={`${pre}-wipe`} maskUnits="userSpaceOnUse" {...ALL}>
            <rect {...ALL} fill="#fff" />
            <path d={wipedPath(wipeX)} fill="#000" />
          </mask>
        </>
      )}
    </defs>
  )
}

/** `push` brings the board's dust slowly nearer; `smearIn` is what is left of the last wipe. */
function Board({ ctx, push, smearIn, wipeX }: { ctx: Ctx; push: number; smearIn: number; wipeX?: number }) {
  const { c, pre } = ctx
  const isWiping = wipeX !== undefined
  // During a wipe the smears are at full strength and the mask decides where they show. The next
  // chapter starts with the same smears at 1 and lets them fade, so the cut between the two is not
  // seen.
  const smear = isWiping ? 1 : smearIn
  return (
    <>
      <rect {...ALL} fill={c.board} />
      <g transform={`translate(960 540) scale(${(1 + push).toFixed(5)}) translate(-960 -540)`}>
        <rect {...ALL} fill={`url(#${pre}-glow)`} />
        {SMUDGES.map(({ x, y, rx, ry, o, r }, i) => {
          const turned = `rotate(${r} ${x} ${y})`
          return (
            <ellipse
              key={i}
              cx={x}
              cy={y}
              rx={rx}
              ry={ry}
              opacity={o}
              fill={`url(#${pre}-smudge)`}
              transform={turned}
            />
          )
        })}
        {SPECKS.map(({ x, y, r, o }, i) => (
          <circle key={i} cx={x} cy={y} r={r} opacity={o} fill={c.chalk} />
        ))}
      </g>
      {smear > 0 && (
        <g opacity={smear} mask={isWiping ? `url(#${pre}-erased)` : undefined}>
          {SMEARS.map(({ cx, cy, rx, ry, o }, i) => (
            <ellipse key={i} cx={cx} cy={cy} rx={rx} ry={ry} opacity={o} fill={`url(#${pre}-smudge)`} />
          ))}
        </g>
      )}
      <rect {...ALL} fill={`url(#${pre}-vig)`} />
    </>
  )
}

function Eraser({ x, q }: { x: number; q: number }) {
  // Drawn around its own centre so that it can be tilted there. Its height follows the same sine,
  // with the factor 4.2, as SMEARS, which makes the smears lie along its path.
  const body = { x: -74, y: -160, width: 148, height: 320, rx: 18 }
  return (
    <g transform={`${shift(x, 540 + 300 * Math.sin(q * Math.PI * 4.2), 1)} rotate(-10)`}>
      <rect {...body} opacity={0.28} transform="translate(10 14)" />
      <rect {...body} fill="#2B3A33" />
      <rect {...body} width={44} rx={14} fill="#D9DBD3" />
      <rect x={-40} y={-160} width={10} height={320} fill="#B9BCB3" />
      <rect x={-6} y={-132} width={56} height={264} rx={12} fill="#22302A" />
    </g>
  )
}
// end of kit

// kit ../teachers-kit/paper.tsx
type Box = { x: number; y: number; w: number; h: number }

/**
 * Everything here is in page units and Page scales it. Each p runs from 0 to 1, and what is left
 * out is not drawn.
 */
type PageMarks = {
  crop?: number
  /**
   * One entry is one phrase. Its spans share a single p and are underlined one after the other.
   */
  u?: { spans: readonly Span[]; p: number }[]
  hl?: { spans: readonly Span[] | "formula"; p: number }[]
  /**
   * A dotted line at height `y`, from the page's right edge in to `x`.
   */
  leader?: { y: number; x: number; p: number }[]
  /**
   * How far the reading band has come down. At 0 and at 1 it is not drawn, so it does not rest at
   * either end.
   */
  scan?: number
}

type PageProps = { ctx: Ctx; x: number; y: number; s: number; op?: number; m?: PageMarks }

function Page({ ctx, x, y, s, op = 1, m = {} }: PageProps) {
  if (op <= 0) return null
  const { c, sans } = ctx
  const { crop = PG.h, u = [], hl = [], leader = [], scan = 0 } = m
  // The clip cuts the page at `crop` with its rounded corners, and lines, figure and marks are
  // drawn inside it. The two shadows come before it, since they have to stick out.
  const id = ctx.id()
  // Used for both shadows and for the clip, so a cropped page casts a cropped shadow.
  const sheet = { width: PG.w, height: crop, rx: 8 }
  const small = { fontSize: 17, fill: c.inkMuted }
  return (
    <g transform={`${shift(x, y)} scale(${s.toFixed(4)})`} opacity={op} fontFamily={sans}>
      <rect {...sheet} x={12} y={16} opacity={0.3} />
      <rect {...sheet} x={5} y={7} opacity={0.2} />
      <clipPath id={id}>
        <rect {...sheet} />
      </clipPath>
      <g clipPath={`url(#${id})`}>
        <rect width={PG.w} height={PG.h} fill={c.paper} />
        <text x={PG.left} y={58} {...small} fontWeight={500} letterSpacing={1}>
          {PAGE_TEXT.head}
        </text>
        <text x={PG.w - PG.left} y={58} {...small} textAnchor="end">
          {PAGE_TEXT.no}
        </text>
        <rect x={PG.left} y={72} width={PG.w - 2 * PG.left} height={1.6} fill={c.inkMuted} opacity={0.5} />
        <text x={PG.left} y={138} fontSize={38} fontWeight={800} fill={c.ink}>
          {PAGE_TEXT.title}
        </text>
        {LINES.map((_, line) => (
          <PageLine key={line} line={line} fill={c.ink} />
        ))}
        <Boxed box={FORMULA_BOX} fill={c.inkFaint} opacity={0.55} />
        <Formulas fill={c.ink} />
        <Figure ctx={ctx} />
        {u.flatMap(({ spans, p }, i) =>
          spans.map((span, j) => {
            const { x, w } = spanBox(span)
            const base = LINES[span.line].y + PAGE_TEXT.underline
            // The seed gives each stroke its own shake as long as a phrase has no more than seven
            // spans.
            const pts = wob(x - 2, base, x + w + 2, base + 1.5, i * 7 + j, 1.6, 12)
            // Spreads one p over the spans in turn. With two spans and p = 0.75 the first is whole
            // and the second half drawn.
            const drawn = clamp(p * spans.length - j)
            return <Ln key={`${i}-${j}`} pts={pts} p={drawn} stroke={c.ink} w={3.4} op={0.9} />
          }),
        )}
        {hl.map(({ spans, p }, i) => (
          <Highlight key={i} ctx={ctx} spans={spans} p={p} />
        ))}
        {leader.map(({ x, y, p }, i) => {
          // The edge comes first, so the line grows inwards from where the connector from the row
          // arrives.
          const pts: P[] = [
            [PG.w, y],
            [x, y],
          ]
          return p > 0 && <Ln key={i} pts={pts} p={p} stroke={c.ink} w={2.4} op={0.75} dash="3 7" />
        })}
        {scan > 0 && scan < 1 && (
          <rect y={lerp(-60, crop, scan)} width={PG.w} height={60} fill={c.ink} opacity={0.12} />
        )}
      </g>
    </g>
  )
}

/**
 * Holds the width at 0 or more, because a negative one is an error in SVG.
 */
const Boxed = ({
  box: { x, y, w, h },
  rx = 8,
  ...look
}: {
  box: Box
  rx?: number
  fill?: string
  opacity?: number
}) => <rect x={x} y={y} width={Math.max(0, w)} height={h} rx={rx} {...look} />

/**
 * Drawn once in ink and again in the paper's colour inside a highlight. Both must use the same
 * place and font, or the light letters would not lie on the dark ones.
 */
function PageLine({ line, fill }: { line: number; fill: string }) {
  const { t, y } = LINES[line]
  return (
    <text x={PG.left} y={y} fontSize={PG.size} fontWeight={PG.weight} fill={fill}>
      {t}
    </text>
  )
}

/**
 * Shared by the page and by Highlight for the same reason as PageLine: the light copy has to fall
 * exactly on the dark one.
 */
function Formulas({ fill }: { fill: string }) {
  return (
    <>
      <FX x={128} y={FORMULA_Y} size={34} fill={fill} which="x" />
      <FX x={330} y={FORMULA_Y} size={34} fill={fill} which="y" />
    </>
  )
}

/** Bands of ink that grow over the words, one after another; what they cover turns light. */
function Highlight({ ctx, spans, p }: { ctx: Ctx; spans: readonly Span[] | "formula"; p: number }) {
  if (p <= 0) return null
  const { ink, paper } = ctx.c
  const isFormula = spans === "formula"
  // The formulas are not a line of LINES, so their band carries line -1. It is not looked up,
  // because isFormula chooses Formulas below.
  const bands = isFormula
    ? [{ box: FORMULA_BOX, after: 8, line: -1 }]
    : spans.map(span => ({ box: spanBox(span), after: inkAfter(span), line: span.line }))
  return bands.map(({ box, after, line }, j) => {
    // Bands take turns, as the underlines do. A band that has not begun is skipped before it takes
    // a clip id.
    const q = clamp(p * bands.length - j)
    if (q <= 0) return null
    const id = ctx.id()
    // Grows from its left edge. For the formula box it starts at x = 100 and ends at 100 + 408 =
    // 508 when q is 1.
    const band = { ...box, x: box.x - 4, w: (box.w + after) * q }
    return (
      <g key={j}>
        <Boxed box={band} rx={5} fill={ink} />
        <clipPath id={id}>
          <Boxed box={band} rx={5} />
        </clipPath>
        <g clipPath={`url(#${id})`}>{isFormula ? <Formulas fill={paper} /> : <PageLine line={line} fill={paper} />}</g>
      </g>
    )
  })
}

/** Figure 1, as a textbook draws it. */
function Figure({ ctx: { c } }: { ctx: Ctx }) {
  // Even steps sideways and squares downwards. It ends at (470, 750), just above the ground line
  // at 752.
  const path = (u: number): P => [140 + 330 * u, 604 + 146 * u * u]
  return (
    <>
      <g fill="none" stroke={c.ink} strokeWidth={2}>
        <rect x={48} y={612} width={84} height={30} />
        {[0, 1, 2, 3].map(i => (
          <path key={i} d={`M${56 + 20 * i} 642l14 -30`} opacity={0.5} />
        ))}
        <Ln pts={sample(path, 30)} stroke={c.ink} w={2} dash="6 7" />
        {[0.25, 0.5, 0.75].map(u => (
          <circle key={u} cx={path(u)[0]} cy={path(u)[1]} r={7} opacity={0.6} />
        ))}
        <path d="M140 604h74M206 598L215 604L206 610" strokeWidth={2.4} />
        <path d="M48 752H552" />
      </g>
      <circle cx={140} cy={604} r={9} fill={c.ink} />
      <Speed x={186} y={592} size={20} small={13} drop={4} fill={c.ink} />
      <text x={PG.w / 2} y={786} fontSize={17} fill={c.inkMuted} textAnchor="middle">
        {PAGE_TEXT.caption}
      </text>
    </>
  )
}

type SpeedProps = { x: number; y: number; size: number; small: number; drop: number; fill: string }

/** The speed with which the ball is thrown. */
function Speed({ x, y, size, small, drop, fill }: SpeedProps) {
  // The 0 hangs `drop` below the baseline. Nothing follows it, so the shift does not have to be
  // undone.
  return (
    <text x={x} y={y} fontFamily={MATH} fontSize={size} fontStyle="italic" fill={fill}>
      v
      <tspan fontSize={small} fontStyle="normal" dy={drop}>
        0
      </tspan>
    </text>
  )
}

type FileCardProps = { ctx: Ctx; x: number; y: number; rot: number; s: number; i: number; op?: number; label?: number }

function FileCard({ ctx, x, y, rot, s, i, op = 1, label = 1 }: FileCardProps) {
  // An index without a file draws nothing instead of failing on its title.
  const file = FILES[i]
  if (op <= 0 || !file) return null
  const { c, sans } = ctx
  // 260 by 340 around (0, 0), with the top right corner cut off by 46. Being centred, the sheet
  // turns and shrinks about its middle.
  const outline = "M-120 -170H84L130 -124V160A10 10 0 0 1 120 170H-120A10 10 0 0 1 -130 160V-160A10 10 0 0 1 -120 -170Z"
  const placed = `${shift(x, y, 1)} rotate(${rot.toFixed(2)}) scale(${s.toFixed(4)})`
  return (
    <g transform={placed} opacity={op} fontFamily={sans}>
      <rect x={-120} y={-156} width={260} height={340} rx={10} opacity={0.3} />
      <path d={outline} fill={c.paper} />
      <path d="M84 -170V-124H130Z" fill={c.inkFaint} />
      <text x={-104} y={-106} fontSize={fitSize(file.title, 28, 196, 800)} fontWeight={800} fill={c.ink}>
        {file.title}
      </text>
      {Array.from({ length: 7 }, (_, k) => {
        // Stands for seven lines of text: two long ones and a shorter one in turn, and the last,
        // at 110, as the end of a paragraph.
        const width = k === 6 ? 110 : k % 3 === 2 ? 170 : 205
        return <rect key={k} x={-104} y={-74 + 26 * k} width={width} height={9} rx={4.5} fill={c.inkFaint} />
      })}
      <rect x={-106} y={106} width={textW(file.badge, 24, 800) + 30} height={40} rx={20} fill={c.ink} />
      <text x={-91} y={134} fontSize={24} fontWeight={800} fill={c.lime}>
        {file.badge}
      </text>
      {label > 0 && (
        <text y={218} fontSize={24} fontWeight={500} fill={c.chalk} opacity={0.72 * label} textAnchor="middle">
          {file.name}
        </text>
      )}
    </g>
  )
}
// end of kit

// kit ../teachers-kit/cards.tsx
/** By chapter; `at` is the beat on which the card begins. */
type ChapterCards = Record<number, { at: number; no: string; title: string; sub: string }>

/** From the middle of the board into its corner, just before the chapter's first thing arrives. */
const shrinkOf = (ch: number, f: number) => (ch === 1 ? IK(f, 9.6, 10.4) : IK(f, 3.15, 3.85))

function Card({ ctx, ch }: { ctx: Ctx; ch: number }) {
  const card = CARDS[ch]
  if (!card) return null
  const { f, c, sans } = ctx
  const { at, no, title, sub } = card
  // The same value moves the card, scales it, thickens its underline and fades its second line, so
  // these end together. Rail takes its opacity from shrinkOf too and comes in as the card leaves
  // the middle.
  const sh = shrinkOf(ch, f)
  const size = fitSize(title, 140, 780)
  // The title follows the measured number: "01" at 260 is 353.6 wide, so it begins at 393.6.
  const tx = textW(no, 260, 900) + 40
  const tw = textW(title, size)
  const [from, to] = CARD_LOOK.underline
  // Comes after number, title and underline, and goes again while the card shrinks. At a scale of
  // 0.236 its 38 units would be 9 high.
  const subIn = EK(f, at + 2.25, at + 3.05)
  return (
    <g transform={`${shift(lerp(172, 96, sh), lerp(590, 101, sh))} scale(${lerp(1, 0.236, sh).toFixed(4)})`}>
      <Write ctx={ctx} x={0} y={0} text={no} size={260} weight={900} fill={c.lime} p={K(f, at - 0.45, at + 0.75)} />
      <Write ctx={ctx} x={tx} y={-24} text={title} size={size} fill={c.chalk} p={K(f, at + 0.45, at + 1.9)} />
      <Ln
        pts={wob(tx, from, tx + tw, to, ch, 3.2)}
        p={EK(f, at + 1.8, at + 2.45)}
        stroke={c.lime}
        w={lerp(7.5, 10, sh)}
      />
      {subIn > 0 && sh < 1 && (
        <text
          x={tx + 4}
          y={CARD_LOOK.sub}
          fontFamily={sans}
          fontSize={38}
          fontWeight={500}
          fill={c.chalk}
          opacity={subIn * (1 - sh) * 0.8}
        >
          {sub}
        </text>
      )}
    </g>
  )
}

function Rail({ ctx: { c, sans }, ch, op }: { ctx: Ctx; ch: number; op: number }) {
  if (op <= 0) return null
  return (
    <g opacity={op} fontFamily={sans} fontSize={24} letterSpacing={1} textAnchor="end">
      {[1, 2, 3, 4].map(i => {
        // Right ends, because the numbers are anchored at their end: 1638, 1700, 1762 and 1824.
        const x = 1824 - (4 - i) * 62
        const isHere = i === ch
        const look = isHere ? { fontWeight: 800, fill: c.lime } : { fontWeight: 600, fill: c.chalk, opacity: 0.38 }
        return (
          <g key={i}>
            <text x={x} y={94} {...look}>{`0${i}`}</text>
            {isHere && <rect x={x - 30} y={104} width={30} height={4} rx={2} fill={c.lime} />}
          </g>
        )
      })}
    </g>
  )
}

/**
 * Text plus 14 on either side: 2.68 * 21 + 28 = 84.3 for a label of two characters and a digit.
 * Badge and Row both need it, so it is measured in one place.
 */
const badgeW = (n: number) => textW(badgeLabel(n), 21, 800) + 28

function Badge({ ctx: { c, sans }, x, y, n }: { ctx: Ctx; x: number; y: number; n: number }) {
  const label = { fontFamily: sans, fontSize: 21, fontWeight: 800, fill: c.ink }
  return (
    <>
      <rect x={x} y={y} width={badgeW(n)} height={36} rx={18} fill={c.lime} />
      <text x={x + badgeW(n) / 2} y={y + 25} textAnchor="middle" {...label}>
        {badgeLabel(n)}
      </text>
    </>
  )
}

function Tile({ ctx, x, y, i, p }: { ctx: Ctx; x: number; y: number; i: number; p: number }) {
  const scene = SCENES[i]
  if (p <= 0 || !scene) return null
  const { c, sans } = ctx
  // The middle of a tile of 250 by 330. Scaling goes through it, so the tile grows in place and
  // not out of the board's corner.
  const [cx, cy] = [x + 125, y + 165]
  const grown = `translate(${cx} ${cy}) scale(${lerp(0.9, 1, backOut(p)).toFixed(4)}) translate(${-cx} ${-cy})`
  // Made once, since the size may depend on the finished line.
  const line = tplLine(scene.tpl)
  const title = { fontFamily: CHALK_FACE ?? sans, fontSize: TILE_LOOK.titleSize(scene.title), fontWeight: 700 }
  return (
    <g opacity={clamp(2 * p)} transform={grown}>
      <rect x={x} y={y} width={250} height={330} rx={18} fill={c.card} />
      <rect
        x={x}
        y={y}
        width={250}
        height={330}
        rx={18}
        fill="none"
        stroke={c.chalk}
        strokeOpacity={0.16}
        strokeWidth={2}
      />
      <Badge ctx={ctx} x={x + 20} y={y + 22} n={scene.n} />
      <text x={x + 20} y={y + TILE_LOOK.titleY} fill={c.chalk} {...title}>
        {scene.title}
      </text>
      <rect x={x + 20} y={y + 138} width={210} height={130} rx={10} fill={c.board} opacity={0.7} />
      <text x={x + 20} y={y + 308} fontFamily={sans} fontSize={TILE_LOOK.tplSize(line)} fontWeight={500} fill={c.muted}>
        {line}
      </text>
    </g>
  )
}

/** A small chalk picture in the well of the tile at (x, y). */
function Thumb({ ctx, x, y, k, p }: { ctx: Ctx; x: number; y: number; k: number; p: number }) {
  if (p <= 0) return null
  // Fully there at p = 0.71. Split also draws its arrows with it, so they are done before the
  // tile's time is up.
  const q = clamp(1.4 * p)
  // By index, in the order of SCENES; whatever has no picture of its own gets the stopwatch. The
  // origin handed on lies 5 to the right of the well's left edge and 2 below its top.
  const Picture = [Throw, Split, BothFormulas][k] ?? Stopwatch
  return (
    <g opacity={q}>
      <Picture ctx={ctx} ox={x + 25} oy={y + 140} q={q} />
    </g>
  )
}

type ThumbProps = { ctx: Ctx; ox: number; oy: number; q: number }

function Throw({ ctx: { f, c }, ox, oy }: ThumbProps) {
  const path = (t: number): P => [ox + 52 + 140 * t, oy + 30 + 86 * t * t]
  // Flies once in 70 frames and then starts again. It reads the chapter's clock and not q, so it
  // is already moving while the picture fades in.
  const [x, y] = path((f % 70) / 70)
  return (
    <>
      <rect x={ox + 6} y={oy + 34} width={40} height={14} fill="none" stroke={c.chalk} strokeWidth={2.4} />
      <Ln pts={sample(path, 20)} stroke={c.chalk} w={2.4} op={0.8} dash="5 7" />
      <circle cx={x} cy={y} r={8} fill={c.lime} />
    </>
  )
}

function Split({ ctx: { c }, ox, oy, q }: ThumbProps) {
  // Both arrows leave from one point and share q, which shows the two motions as happening at the
  // same time.
  const from: P = [ox + 50, oy + 32]
  return (
    <>
      <Arrow pts={[from, [ox + 170, oy + 32]]} p={q} stroke={c.lime} w={4} size={14} />
      <Arrow pts={[from, [ox + 50, oy + 112]]} p={q} stroke={c.chalk} w={4} size={14} />
      <circle cx={from[0]} cy={from[1]} r={7} fill={c.chalk} />
    </>
  )
}

function BothFormulas({ ctx: { c }, ox, oy }: ThumbProps) {
  return (
    <>
      <FX x={ox + 22} y={oy + 52} size={34} fill={c.chalk} which="x" />
      <FX x={ox + 22} y={oy + 102} size={34} fill={c.chalk} which="y" />
    </>
  )
}

function Stopwatch({ ctx: { f, c }, ox, oy }: ThumbProps) {
  const [x, y] = [ox + 60, oy + 68]
  // One turn in 40 frames. Subtracting a quarter turn makes the hand start at the top.
  const angle = (f / 40) * 2 * Math.PI - Math.PI / 2
  const hand = `M${x} ${y}L${(x + 30 * Math.cos(angle)).toFixed(1)} ${(y + 30 * Math.sin(angle)).toFixed(1)}`
  return (
    <>
      <circle cx={x} cy={y} r={42} fill="none" stroke={c.chalk} strokeWidth={3} />
      <rect x={ox + 52} y={oy + 14} width={16} height={10} rx={3} fill={c.chalk} />
      <path d={hand} stroke={c.lime} strokeWidth={4} strokeLinecap="round" />
      <text
        x={ox + 118}
        y={oy + 80}
        fontFamily={MATH}
        fontSize={34}
        fontStyle="italic"
        fill={c.chalk}
        xmlSpace="preserve"
      >
        t<tspan fontStyle="normal"> = ?</tspan>
      </text>
    </>
  )
}
// end of kit

// kit ../teachers-kit/lesson.tsx
/** Where the title and the quote begin, unless they follow what stands before them. */
type RowText = { source: string; found: string; missed: string; titleX?: number; quoteX?: number }

/** When the narration says what, in frames of its chapter: the description, its two cues, and the last sentence. */
type Timing = Record<"a1" | "e1" | "a2" | "e2" | "cH" | "cV", number>

/**
 * Shares from 0 to 1: the flight, the axes, the marks on the horizontal and on the vertical axis,
 * the path, and the two formulas. Lesson draws from these alone, so any moment can be shown
 * without the ones before it.
 */
type LessonState = Record<"tau" | "axes" | "hd" | "vd" | "curve" | "fx" | "fy", number>
/**
 * `back` fills the panel behind the formulas and has to match the ground on which the lesson
 * stands: the board in chapter 2, the player's screen in chapter 4.
 */
type LessonCol = Record<"line" | "accent" | "faint" | "back" | "label", string>

/** The figure has room for seven equal steps of time. */
const KMAX = 7
/**
 * Each step goes 118 to the right, while the height goes 170, 180, 210, 260 and so on: the drop
 * grows by 10, 30, 50. At step 7 the ball is at (976, 660), still inside the figure's 1050 by 752.
 */
const LX = (k: number) => 150 + 118 * k
const LY = (k: number) => 170 + 10 * k * k
/** The formulas' widths in parts of their size. */
const FXW = { x: 2.55, y: 3.35 }

/** The ball flies in slow motion while it is described; the path and the formulas follow with the last sentence. */
function lessonAt(f: number, { a1, e1, a2, e2, cH, cV }: Timing): LessonState {
  // Not eased, because equal times have to give equal steps on the horizontal axis.
  const tau = KF(f, a1, e1)
  // A step is marked only after the ball has passed it.
  const passed = clamp(tau - 1 / KMAX)
  // Places the ending as shares of the last sentence. With a2 = 204 and e2 = 324 the path runs
  // from 204 to 264, the first formula from 254.4 to 288 and the second from there to 324.
  const last = (from: number, to: number) => KF(f, lerp(a2, e2, from), lerp(a2, e2, to))
  return {
    tau,
    axes: ease(KF(f, a1 - 44, a1 - 14)),
    hd: Math.min(passed, KF(f, cH, cV)),
    vd: Math.min(passed, KF(f, cV, e1)),
    curve: last(0, 0.5),
    fx: last(0.42, 0.7),
    fy: last(0.7, 1),
  }
}

type LessonProps = { ctx: Ctx; x: number; y: number; s: number; st: LessonState; col: LessonCol; labels?: boolean }

function Lesson({ ctx, x, y, s, st, col, labels = true }: LessonProps) {
  // From here on tau counts steps of time, 0 to 7, and may lie between two of them.
  const tau = st.tau * KMAX
  // The small allowance keeps a step that is reached exactly from being lost to rounding. Step 7
  // is left out, since the ball itself comes to rest there.
  const reached = [1, 2, 3, 4, 5, 6].filter(k => k <= tau + 1e-6)
  const frame = `${shift(x, y)} scale(${s.toFixed(4)})`
  const letter = { fontFamily: MATH, fontSize: 38, fontStyle: "italic", fill: col.line }
  // Both start at the edge of the table, (150, 170), where the ball leaves it.
  const axes: P[][] = [
    [
      [150, 170],
      [985, 170],
    ],
    [
      [150, 170],
      [150, 722],
    ],
  ]
  return (
    <g transform={frame}>
      {st.axes > 0 && (
        <g opacity={clamp(2 * st.axes)} fill="none" stroke={col.line}>
          <rect x={38} y={170} width={112} height={46} strokeWidth={3} />
          {[0, 1, 2, 3, 4].map(i => (
            <path key={i} d={`M${48 + 24 * i} 216l18 -46`} strokeWidth={2} opacity={0.45} />
          ))}
        </g>
      )}
      {axes.map((pts, i) => (
        <Arrow key={i} pts={pts} p={st.axes} stroke={col.line} w={3} op={0.85} size={16} />
      ))}
      {st.axes >= 1 && (
        <>
          <text x={1000} y={182} {...letter}>
            x
          </text>
          <text x={120} y={748} {...letter}>
            y
          </text>
        </>
      )}
      {reached.map(k => (
        <Shadow key={`x${k}`} from={[LX(k), 170]} to={[LX(k), LY(k)]} col={col} q={clamp(7 * st.hd - (k - 1))}>
          {t => [LX(k - 1) + 118 * t, 150 - 14 * Math.sin(Math.PI * t)]}
        </Shadow>
      ))}
      {reached.map(k => (
        <Shadow key={`y${k}`} from={[150, LY(k)]} to={[LX(k), LY(k)]} col={col} q={clamp(7 * st.vd - (k - 1))}>
          {t => [128 - 14 * Math.sin(Math.PI * t), lerp(LY(k - 1), LY(k), t)]}
        </Shadow>
      ))}
      <g fill="none" stroke={col.line} strokeWidth={2.6}>
        {tau > 0.05 && <circle cx={LX(0)} cy={LY(0)} r={15} opacity={0.5} />}
        {reached.map(k => (
          <circle key={k} cx={LX(k)} cy={LY(k)} r={15} opacity={0.55} />
        ))}
      </g>
      <Ln pts={sample(t => [LX(t * KMAX), LY(t * KMAX)], 60)} p={st.curve} stroke={col.accent} w={5.5} />
      {st.axes > 0.6 && (
        <g opacity={clamp(3 * (st.axes - 0.6)) * (1 - 0.6 * clamp(tau / 1.2))}>
          <Arrow
            pts={[
              [150, 170],
              [250, 170],
            ]}
            stroke={col.accent}
            w={4.5}
            size={16}
          />
          <Speed x={184} y={214} size={32} small={20} drop={7} fill={col.line} />
        </g>
      )}
      {st.axes > 0 && <circle cx={LX(tau)} cy={LY(tau)} r={16} fill={col.accent} />}
      {labels && <Captions ctx={ctx} st={st} fill={col.label} />}
      {st.fx > 0 && <FormulaPanel ctx={ctx} st={st} col={col} />}
    </g>
  )
}

type ShadowProps = { from: P; to: P; col: LessonCol; q: number; children: (t: number) => P }

/** Where the ball's position falls on an axis, and the hop to it from the one before. */
function Shadow({ from, to, col, q, children: hop }: ShadowProps) {
  // `q` is the opacity of the whole mark. Lesson gives 7 * hd - (k - 1), so mark k begins when
  // mark k - 1 is complete. The hop is passed as a function and sampled here, because the two axes
  // bend it in different directions.
  return (
    q > 0 && (
      <g opacity={q}>
        <Ln pts={[from, to]} stroke={col.faint} w={2} dash="5 9" />
        <circle cx={from[0]} cy={from[1]} r={7} fill={col.accent} />
        <Ln pts={sample(hop, 12)} stroke={col.line} w={2} op={0.6} />
      </g>
    )
  )
}

function Captions({ ctx, st, fill }: { ctx: Ctx; st: LessonState; fill: string }) {
  // hd and vd stop at 6/7, one step behind the ball. The factor 1.6 completes a caption at 0.625,
  // where a plain share would leave its end unwritten.
  const { sideways, down, sidewaysY } = LESSON_TEXT
  return (
    <>
      <Write ctx={ctx} x={290} y={sidewaysY} text={sideways} size={36} fill={fill} p={clamp(1.6 * st.hd)} />
      <Write ctx={ctx} x={182} y={474} text={down} size={36} fill={fill} p={clamp(1.6 * st.vd)} />
    </>
  )
}

function FormulaPanel({ ctx, st, col }: { ctx: Ctx; st: LessonState; col: LessonCol }) {
  // The panel is filled before it is outlined, so what lies behind does not show through the
  // formulas. The formulas are no plain strings and textW cannot measure them, so their width
  // comes from FXW: 44 * 2.55 = 112 for the first.
  const panel = { x: 300, y: 588, width: 350, height: 128, rx: 12 }
  return (
    <>
      <g opacity={clamp(3 * st.fx)}>
        <rect {...panel} fill={col.back} />
        <rect {...panel} fill="none" stroke={col.line} strokeOpacity={0.45} strokeWidth={2} />
      </g>
      <Reveal ctx={ctx} x0={334} y={640} w={44 * FXW.x} size={44} p={st.fx} tip={col.line}>
        <FX x={334} y={640} size={44} fill={col.line} which="x" />
      </Reveal>
      <Reveal ctx={ctx} x0={334} y={696} w={44 * FXW.y} size={44} p={st.fy} tip={col.line}>
        <FX x={334} y={696} size={44} fill={col.line} which="y" />
      </Reveal>
    </>
  )
}

// Where a scene comes from

const ROWS = { x: 1000, y0: 150, h: 142, gap: 36 }

/**
 * Both run from 0 to 1. Ch3 gives each row one or the other, and Row itself does not rule out
 * both.
 */
type RowState = { hit: number; miss: number }

type RowProps = { ctx: Ctx; x: number; y: number; i: number; p: number; st: RowState }

function Row({ ctx, x, y, i, p, st: { hit, miss } }: RowProps) {
  // A scene without a quote, here the third, is shown with the two formulas in its place.
  const scene = SCENES[i]
  if (p <= 0 || !scene) return null
  const { c, sans } = ctx
  // The edge turns dashed as soon as the miss begins; only the sign beside it fades in.
  const edge =
    miss > 0
      ? { strokeOpacity: 0.55, strokeWidth: 2.4, strokeDasharray: "10 9" }
      : { strokeOpacity: 0.16, strokeWidth: 2 }
  // Without a given position the title follows the measured badge, which is 26 in from the edge,
  // with 18 between them.
  const titleX = x + (ROW_TEXT.titleX ?? 26 + badgeW(scene.n) + 18)
  const quoteX = x + (ROW_TEXT.quoteX ?? 26 + textW(ROW_TEXT.source, 26, 500) + 14)
  return (
    <g opacity={clamp(1.6 * p)} transform={shift(lerp(60, 0, ease(p)), 0, 1)} fontFamily={sans}>
      <rect x={x} y={y} width={810} height={ROWS.h} rx={18} fill={c.card} stroke={c.chalk} {...edge} />
      <Badge ctx={ctx} x={x + 26} y={y + 24} n={scene.n} />
      <text x={titleX} y={y + 54} fontFamily={CHALK_FACE ?? sans} fontSize={40} fontWeight={700} fill={c.chalk}>
        {scene.title}
      </text>
      <text x={x + 26} y={y + 114} fontSize={26} fontWeight={500} fill={c.muted}>
        {ROW_TEXT.source}
      </text>
      {scene.quote ? (
        <text x={quoteX} y={y + 114} fontSize={28} fontWeight={600} fill={c.chalk}>{`“${scene.quote}”`}</text>
      ) : (
        <QuoteFX x={quoteX} y={y + 114} size={28} fill={c.chalk} sans={sans} />
      )}
      <g textAnchor="middle">
        {hit > 0 && <Found c={c} x={x + 740} y={y + 58} hit={hit} />}
        {miss > 0 && <Missed c={c} x={x + 740} y={y + 58} miss={miss} />}
      </g>
    </g>
  )
}

const MARK_LABEL = { fontSize: 22, fontWeight: 700 }

function Found({ c, x, y, hit }: { c: Pal; x: number; y: number; hit: number }) {
  // Drawn around (0, 0) and moved by the group, so the sign grows from its own centre. That centre
  // is 58 below the row's top, the height at which the connector leaves the row. The label waits
  // until hit is 0.25.
  const check = {
    fill: "none",
    stroke: c.ink,
    strokeWidth: 6,
    strokeLinecap: "round",
    strokeLinejoin: "round",
  } as const
  return (
    <>
      <g opacity={clamp(2 * hit)} transform={`translate(${x} ${y}) scale(${backOut(hit).toFixed(3)})`}>
        <circle r={30} fill={c.lime} />
        <path d="M-13 1L-4 10L13 -9" {...check} />
      </g>
      <text x={x} y={y + 64} {...MARK_LABEL} fill={c.lime} opacity={clamp(2 * hit - 0.5)}>
        {ROW_TEXT.found}
      </text>
    </>
  )
}

function Missed({ c, x, y, miss }: { c: Pal; x: number; y: number; miss: number }) {
  // Uses the circle and the label height of Found, but fades in without the spring and stays chalk
  // instead of lime.
  return (
    <g opacity={clamp(2 * miss)} fill={c.chalk}>
      <circle cx={x} cy={y} r={30} fill="none" stroke={c.chalk} strokeWidth={3} strokeDasharray="7 6" />
      <text x={x} y={y + 13} fontSize={36} fontWeight={800}>
        ?
      </text>
      <text x={x} y={y + 64} {...MARK_LABEL}>
        {ROW_TEXT.missed}
      </text>
    </g>
  )
}

// Signs

/** Its tip lies at (x, y); `down` presses it. */
function Cursor({ x, y, down, c }: { x: number; y: number; down: number; c: Pal }) {
  // The tip is the origin, so pressing shrinks the hand towards the point it touches and does not
  // move that point.
  return (
    <g transform={`${shift(x, y, 1)} scale(${(1 - 0.1 * down).toFixed(3)})`}>
      {down > 0 && <circle r={34 * down} fill="none" stroke={c.lime} strokeWidth={3} opacity={1 - 0.6 * down} />}
      <path
        d="M0 0V40L11 30L19 48L27 44L19 27H34Z"
        fill={c.paper}
        stroke={c.ink}
        strokeWidth={2.6}
        strokeLinejoin="round"
      />
    </g>
  )
}

function Mic({ x, y, s, stroke, off = 0 }: { x: number; y: number; s: number; stroke: string; off?: number }) {
  // `off` is the opacity of the stroke across it and not its length. At 0 the microphone is whole.
  return (
    <g
      transform={`translate(${x} ${y}) scale(${s})`}
      fill="none"
      stroke={stroke}
      strokeWidth={2.6}
      strokeLinecap="round"
    >
      <rect x={-6} y={-14} width={12} height={20} rx={6} />
      <path d="M-11 0A11 11 0 0 0 11 0M0 11V17M-6 17H6" />
      {off > 0 && <path d="M-14 -14L14 16" opacity={off} />}
    </g>
  )
}

function Check({ x, y, r, c, p }: { x: number; y: number; r: number; c: Pal; p: number }) {
  if (p <= 0) return null
  // The tick is given in parts of r, so one drawing serves any size.
  const line = `M${-0.42 * r} ${0.02 * r}L${-0.12 * r} ${0.32 * r}L${0.44 * r} ${-0.3 * r}`
  const stroke = { stroke: c.ink, strokeWidth: 0.2 * r, strokeLinecap: "round", strokeLinejoin: "round" } as const
  return (
    <g transform={`translate(${x} ${y}) scale(${backOut(p).toFixed(3)})`} opacity={clamp(2 * p)}>
      <circle r={r} fill={c.lime} />
      <path d={line} fill="none" {...stroke} />
    </g>
  )
}

function Cloud({ x, y, s, fill }: { x: number; y: number; s: number; fill: string }) {
  return (
    <path
      d="M-14 11A8.5 8.5 0 0 1 -13 -6A12 12 0 0 1 9.5 -7A9.2 9.2 0 0 1 13 11Z"
      transform={`translate(${x} ${y}) scale(${s})`}
      fill={fill}
    />
  )
}
// end of kit

// kit ../teachers-kit/stage.tsx
/** A closing line, the words of it that are underlined, the heights of that line's ends, and how far it goes beyond. */
type Marked = {
  text: string
  /**
   * Found with indexOf, so if the words stand in the line twice the first place counts.
   */
  part: string
  x: number
  y: number
  size: number
  anchor: "start" | "middle"
  /**
   * Heights on the board for the left and the right end, so the line may slope.
   */
  under: [from: number, to: number]
  beyond: number
}

/** How each line is drawn: its seed, how far it shakes, and its width. */
const UNDERLINES = { drop: [9, 2.4, 7], voice: [5, 3, 9], source: [8, 3, 10], close: [12, 2.4, 8] } as const

function MarkedLine({ ctx, which, p, under }: { ctx: Ctx; which: keyof typeof MARKED; p: number; under: number }) {
  const { text, part, x, y, size, anchor, under: heights, beyond } = MARKED[which]
  const [seed, amp, w] = UNDERLINES[which]
  // The ends come from the measure and not from the browser. A font whose characters are not as
  // wide as textW says would move the underline off its words.
  const [left, right] = partSpan(text, part, x, size, anchor)
  const pts = wob(left - beyond, heights[0], right + beyond, heights[1], seed, amp)
  return (
    <>
      <Write ctx={ctx} x={x} y={y} text={text} size={size} fill={ctx.c.chalk} anchor={anchor} p={p} />
      <Ln pts={pts} p={under} stroke={ctx.c.lime} w={w} />
    </>
  )
}

/** What steps back behind a closing line: c is 0 while it is at work, and 1 when the line is there. */
function dimmed(c: number, centreY: number) {
  // At c = 1 what lies behind is scaled to 0.965 and keeps a tenth of its opacity, so it stays
  // visible as a ground for the closing line.
  const zoom = (1 - 0.035 * c).toFixed(5)
  const centre = `${W / 2} ${centreY}`
  return { opacity: 1 - 0.9 * c, transform: `translate(${centre}) scale(${zoom}) translate(-${W / 2} -${centreY})` }
}

// A chapter's last second and a half: the page slides away, and the eraser follows.
const [EXIT, WIPE] = [45, 31]

/**
 * Done after 24 frames, at total - 21. The eraser starts at total - 31, so for ten frames both are
 * under way and the board does not stand still between them.
 */
const exitOf = ({ f, total }: Ctx) => easeInOut(KF(f, total - EXIT, total - EXIT + 24))

/** Where the eraser stands, from beyond one edge of the board to beyond the other. */
function wipeAt(f: number, total: number): { x: number; q: number } | undefined {
  // No value means no wipe: Film then leaves out eraser and masks, and Board falls back to the
  // smears of the last chapter.
  if (f < total - WIPE) return undefined
  // Reaches 1 on the chapter's last frame, total - 1, where x is 1920 + 240 = 2160 and the board
  // is empty.
  const q = KF(f, total - WIPE, total - 1)
  return { x: lerp(-140, W + 240, q), q }
}
// end of kit

// kit ../teachers-kit/drop.tsx
const ZONE: P = [1380, 515]
/**
 * One for each scene. The first comes on the beat on which the scan of the handout ends.
 */
const TILE_BEATS = [15.9, 16.55, 17.2, 17.85]

function Ch1(ctx: Ctx): Layers {
  const { f, c } = ctx
  const gone = EK(f, 13.2, 13.8)
  // Opens from 10.2 and closes with `gone`. The product goes up and down again, and at 0 neither
  // the zone nor its words and check mark are drawn.
  const zone = EK(f, 10.2, 10.9) * (1 - gone)
  // Starts on 11.8, when the dragged file arrives. It drives the zone's glow, the change of words
  // and the check mark.
  const flash = K(f, 11.8, 13)
  // Bridges the gap between the page, which ends at 110 + 0.92 * 600 = 662, and the first tile at
  // 760.
  const arrow = wob(694, 455, 744, 455, 2, 1.4, 6)
  return {
    under: (
      <>
        {zone > 0 && <DropZone ctx={ctx} z={zone} flash={flash} />}
        {/* The file that is picked up comes to the top. */}
        {(f < B(10.6) ? [0, 1, 2] : [1, 2, 0]).map(i => (
          <FlyingFile key={i} ctx={ctx} i={i} gone={gone} />
        ))}
        <Handout ctx={ctx} />
        <DraftChip ctx={ctx} q={EK(f, 14.2, 14.8)} />
        {TILE_BEATS.map((t, i) => (
          <Tile key={t} ctx={ctx} x={760 + 264 * i} y={290} i={i} p={EK(f, t, t + 0.7)} />
        ))}
      </>
    ),
    chalk: (
      <>
        <Hook ctx={ctx} />
        <Card ctx={ctx} ch={1} />
        {zone > 0 && <DropWords ctx={ctx} z={zone} flash={flash} />}
        <Arrow pts={arrow} p={EK(f, 15.6, 16.1)} stroke={c.lime} w={6} size={16} />
        {TILE_BEATS.map((t, i) => (
          <Thumb key={t} ctx={ctx} x={760 + 264 * i} y={290} k={i} p={EK(f, t + 0.2, t + 0.9)} />
        ))}
        <MarkedLine ctx={ctx} which="drop" p={K(f, 19, 20.4)} under={EK(f, 20.4, 20.9)} />
      </>
    ),
    ui: (
      <>
        <Note ctx={ctx} x={762} y={DROP_TEXT.noteY} size={30} fill={c.muted} op={EK(f, 20.8, 21.5)}>
          {DROP_TEXT.note}
        </Note>
        {zone > 0 && flash > 0 && (
          <g opacity={zone}>
            <Check x={ZONE[0]} y={440} r={40} c={c} p={clamp(2.5 * flash)} />
            <Note
              ctx={ctx}
              x={ZONE[0]}
              y={636}
              size={32}
              fill={c.chalk}
              op={0.8 * clamp(3 * flash - 1)}
              anchor="middle"
            >
              {DROP_TEXT.extracted}
            </Note>
          </g>
        )}
        <DropCursor ctx={ctx} />
        <Rail ctx={ctx} ch={1} op={shrinkOf(1, f)} />
      </>
    ),
  }
}

function Hook({ ctx }: { ctx: Ctx }) {
  const { f, c } = ctx
  const h = EK(f, 5.3, 5.95)
  // From beat 5.95 on nothing is left of the opening, and the card follows at about 6.
  if (h >= 1) return null
  const { size, lines, strike, caret, insert } = HOOK
  const [mid, tip] = caret
  const line = { ctx, x: 960, size, fill: c.chalk, anchor: "middle" } as const
  // The tip stands at x = 1072, the middle of the struck words. They run from 848 to 1296, because
  // eight characters of 112 centred on 960 begin at 512 and the fourth starts 336 later.
  const sign: P[] = [
    [mid - 26, tip + 30],
    [mid, tip],
    [mid + 26, tip + 30],
  ]
  // Sign and inserted words share one p, so they are written at the same time.
  const added = K(f, 3.05, 3.85)
  return (
    <g opacity={1 - h} transform={`translate(0 ${(-34 * h).toFixed(2)})`}>
      <Write {...line} y={392} text={lines[0]} p={K(f, -0.3, 1.1)} />
      <Write {...line} y={652} text={lines[1]} p={K(f, 0.9, 2.5)} />
      <Ln pts={wob(...strike, 4, 4, 24)} p={EK(f, 2.8, 3.2)} stroke={c.lime} w={10} />
      <Ln pts={sign} p={added} stroke={c.lime} w={7} />
      <Write {...line} x={mid} y={insert.y} text={insert.text} size={80} fill={c.lime} p={added} />
    </g>
  )
}

/** The way of the dragged file into the drop zone. */
const arcPoint = ([x, y]: P, q: number): P => {
  // A quadratic curve with its middle control point halfway across and at height 300. From (330,
  // 520) it passes (855, 409) at q = 0.5 and ends on the zone.
  const bend = (from: number, over: number, to: number) => (1 - q) ** 2 * from + 2 * q * (1 - q) * over + q ** 2 * to
  return [bend(x, (x + ZONE[0]) / 2, ZONE[0]), bend(y, 300, ZONE[1])]
}

function FlyingFile({ ctx, i, gone }: { ctx: Ctx; i: number; gone: number }) {
  const { f } = ctx
  // The files come half a beat apart, on 7, 7.5 and 8.
  const start = 7 + i / 2
  const arrived = K(f, start, start + 0.7)
  if (arrived <= 0) return null
  const p = backOut(arrived)
  // The same beats as shrinkOf for chapter 1, so the files move aside while the card goes into its
  // corner.
  const aside = IK(f, 9.6, 10.4)
  // Blends three places: outside the board, the row, and the parking place on the left. The last
  // blend is applied on top, so at aside = 1 the other two no longer count.
  const fly = (from: number, row: number, left: number) => lerp(lerp(from, row, p), left, aside)
  const [tx, ty, tr] = [1545 + (i - 1) * 150, 470 + Math.abs(i - 1) * 22, (i - 1) * 7]
  // File 0 is parked at (330, 520). DropCursor starts its drag from the same numbers, which have
  // to be changed together.
  const [lx, ly] = [330 + i * DROP_TEXT.fileStep, 520 + 10 * i]
  const place = { x: fly(tx + 700, tx, lx), y: fly(ty - 90, ty, ly), rot: fly(tr + 22, tr, (i - 1) * 5) }
  // The files that stay behind fade to 0.55 when the first is picked up, and leave with the zone.
  if (i > 0) {
    const op = (1 - 0.45 * EK(f, 10.6, 11.1)) * (1 - gone)
    return <FileCard ctx={ctx} i={i} {...place} s={0.82} op={op} label={0} />
  }
  const dq = IK(f, 10.6, 11.8)
  const dropped = K(f, 11.8, 12.3)
  const arc = arcPoint([lx, ly], dq)
  // Takes the file over to the arc within the first tenth of the drag. By beat 10.6 it is parked
  // where the arc begins, so there is no jump.
  const onArc = clamp(10 * dq)
  const [x, y] = [lerp(place.x, arc[0], onArc), lerp(place.y, arc[1], onArc)]
  // Shrinks a little on the way and then to 55 percent while it dissolves in the zone.
  const s = lerp(0.82, 0.74, dq) * (1 - 0.45 * dropped)
  return <FileCard ctx={ctx} i={0} x={x} y={y} rot={lerp(place.rot, 0, dq)} s={s} op={1 - dropped} label={0} />
}

function DropZone({ ctx, z, flash }: { ctx: Ctx; z: number; flash: number }) {
  const { c } = ctx
  // Its centre, (1380, 515), is ZONE. The scaling below and the arc's end rely on that.
  const box = { x: 1000, y: 230, width: 760, height: 570, rx: 28 }
  const grown = `translate(${ZONE}) scale(${lerp(0.96, 1, z).toFixed(4)}) translate(${-ZONE[0]} ${-ZONE[1]})`
  // The edge jumps to 5 at the drop and settles back to 3 as flash runs out.
  const stroke = { stroke: c.lime, strokeWidth: flash > 0 ? lerp(5, 3, flash) : 3, strokeDasharray: "18 14" }
  return (
    <g opacity={z} transform={grown}>
      {flash > 0 && <rect {...box} fill={c.lime} opacity={0.07 * (1 - flash) + 0.025} />}
      <rect {...box} fill="none" {...stroke} opacity={0.85} />
      <Note
        ctx={ctx}
        x={ZONE[0]}
        y={282}
        size={24}
        weight={700}
        fill={c.chalk}
        op={0.55}
        anchor="middle"
        ls={DROP_TEXT.zoneSpacing}
      >
        {DROP_TEXT.zone}
      </Note>
    </g>
  )
}

function DropWords({ ctx, z, flash }: { ctx: Ctx; z: number; flash: number }) {
  const { c } = ctx
  const word = { ctx, x: ZONE[0], fill: c.chalk, anchor: "middle" } as const
  // An arrow from top to bottom above the prompt. Both fade out by flash = 0.33, and the new words
  // fade in from 0.1, so one gives way to the other.
  const down: P[] = [
    [ZONE[0], 400],
    [ZONE[0], 470],
  ]
  return (
    <g opacity={z}>
      <g opacity={1 - clamp(3 * flash)}>
        <Arrow pts={down} stroke={c.chalk} w={6} op={0.6} size={20} />
        <Write {...word} y={570} text={DROP_TEXT.prompt} size={64} op={0.7} />
      </g>
      <g opacity={clamp(3 * flash - 0.3)}>
        <Write {...word} y={560} text={DROP_TEXT.loaded} size={72} p={clamp(2.4 * flash - 0.3)} />
      </g>
    </g>
  )
}

function DropCursor({ ctx: { f, c } }: { ctx: Ctx }) {
  const op = clamp(2 * K(f, 10.1, 10.5)) * (1 - K(f, 11.9, 12.3))
  const near = EK(f, 10.1, 10.55)
  // Uses the arc and the beats of the dragged file, so the hand stays 24 to the right of its
  // middle and 36 below all the way.
  const [x, y] = arcPoint([330, 520], IK(f, 10.6, 11.8))
  // The press begins at 10.45, before the file moves at 10.6, and ends at 11.8 when it has
  // arrived.
  const down = K(f, 10.45, 10.7) * (1 - K(f, 11.8, 12))
  return (
    op > 0 && (
      <g opacity={op}>
        <Cursor x={lerp(490, x + 24, near)} y={lerp(700, y + 36, near)} down={down} c={c} />
      </g>
    )
  )
}

/** Grows out of the drop zone into its place, and is read from top to bottom. */
function Handout({ ctx }: { ctx: Ctx }) {
  const { f } = ctx
  const q = IK(f, 13.3, 14.2)
  const exit = exitOf(ctx)
  // Starts small inside the drop zone. `exit` enters through the target height, so the same lerp
  // carries the page down by 160 at the chapter's end.
  const [x, y, s] = [lerp(1260, PAGE1.x, q), lerp(355, PAGE1.y + 160 * exit, q), lerp(0.4, PAGE1.s, q)]
  return <Page ctx={ctx} x={x} y={y} s={s} op={clamp(3 * q) * (1 - exit)} m={{ scan: K(f, 14.7, 15.9) }} />
}

function DraftChip({ ctx, q }: { ctx: Ctx; q: number }) {
  const { c } = ctx
  // Spans 760 to 1802, exactly the row of four tiles below it: the last begins at 1552 and is 250
  // wide.
  const pill = { x: 760, y: 158, width: 1042, height: 80, rx: 40 }
  return (
    q > 0 && (
      <g opacity={q} transform={`translate(${(40 * (1 - q)).toFixed(2)} 0)`}>
        <rect {...pill} fill={c.card} />
        <rect {...pill} fill="none" stroke={c.lime} strokeOpacity={0.75} strokeWidth={2} />
        <Cloud x={812} y={194} s={1.15} fill={c.lime} />
        <Note ctx={ctx} x={858} y={210} size={32} weight={700} fill={c.chalk} op={1}>
          {DROP_TEXT.drafted}
        </Note>
        <Note ctx={ctx} x={1772} y={208} size={26} fill={c.muted} op={1} anchor="end">
          {DROP_TEXT.online}
        </Note>
      </g>
    )
  )
}
// end of kit

// kit ../teachers-kit/voice.tsx
const PAGE2 = { x: 110, y: 168, s: 0.92 }
/**
 * Begins at the page's top and is as high as the page, 800 * 0.92 = 736.
 */
const PANE = { x: 760, y: 168, width: 1050, height: 736 }

function Ch2(ctx: Ctx, timing: Timing): Layers {
  const { f, c } = ctx
  const { a1, e1, a2, e2, cH, cV } = timing
  const exit = exitOf(ctx)
  const n = IK(f, 3.8, 4.6)
  // Draws the pane's outline. The path counts as 1 long, so a dash of w shows that share of it. At
  // 1 the dash is dropped, which leaves a closed outline without a seam.
  const w = EK(f, 3.85, 4.75)
  // The speech sets the time. Its length differs from one recording to the next, so the fade
  // counts from e2 and not from a beat.
  const away = dimmed(ease(KF(f, e2 + 12, e2 + 34)), 520)
  const heading = { ctx, y: 150, size: 22, weight: 600, fill: c.chalk, op: 0.55, ls: 1 }
  // Each underline takes 30 frames around its cue, the third 34. They go by the same Timing as the
  // lesson, so paper and figure change together.
  const u = [
    { spans: MARKS.steady, p: KF(f, cH - 4, cH + 26) },
    { spans: MARKS.falling, p: KF(f, cV - 4, cV + 26) },
    { spans: MARKS.combined, p: KF(f, a2 + 12, a2 + 46) },
  ]
  // Fitted by height, 736 / 752 = 0.979. What is left of the width, about 22, is split between
  // both sides.
  const ls = PANE.height / 752
  const col = { line: c.chalk, accent: c.lime, faint: c.chalk, back: c.board, label: c.chalk }
  // The microphone is crossed out 60 frames after the last word, when the closing line has been
  // written since frame 56. It also brings in the note below.
  const struck = ease(KF(f, e2 + 60, e2 + 80))
  return {
    under: (
      <g {...away}>
        <Page
          ctx={ctx}
          x={lerp(-700, PAGE2.x, n)}
          y={PAGE2.y + 180 * exit}
          s={PAGE2.s}
          op={clamp(2 * n) * (1 - exit)}
          m={{ u }}
        />
        {n > 0 && (
          <g opacity={n * (1 - exit)}>
            <Note {...heading} x={112}>
              {VOICE_TEXT.handout}
            </Note>
            <Note {...heading} x={762}>
              {VOICE_TEXT.lesson}
            </Note>
            <VoicePill ctx={ctx} w={w} isSpeaking={(a1 <= f && f <= e1) || (a2 <= f && f <= e2)} />
          </g>
        )}
      </g>
    ),
    chalk: (
      <>
        <SoundWave ctx={ctx} />
        <Card ctx={ctx} ch={2} />
        <g {...away}>
          {w > 0 && (
            <rect
              {...PANE}
              rx={16}
              fill="none"
              stroke={c.chalk}
              strokeWidth={2.4}
              opacity={0.32}
              pathLength={1}
              strokeDasharray={w < 1 ? `${w.toFixed(4)} 1` : undefined}
            />
          )}
          <Lesson
            ctx={ctx}
            x={PANE.x + (PANE.width - 1050 * ls) / 2}
            y={PANE.y}
            s={ls}
            st={lessonAt(f, timing)}
            col={col}
          />
        </g>
        <MarkedLine ctx={ctx} which="voice" p={KF(f, e2 + 18, e2 + 56)} under={ease(KF(f, e2 + 52, e2 + 66))} />
      </>
    ),
    ui: (
      <>
        {struck > 0 && (
          <g opacity={struck}>
            <Mic x={960} y={352} s={2.4} stroke={c.lime} off={struck} />
          </g>
        )}
        <Note ctx={ctx} x={960} y={VOICE_TEXT.subY} size={40} fill={c.chalk} op={0.8 * struck} anchor="middle">
          {VOICE_TEXT.sub}
        </Note>
        <Rail ctx={ctx} ch={2} op={shrinkOf(2, f)} />
      </>
    ),
  }
}

function SoundWave({ ctx: { f, c } }: { ctx: Ctx }) {
  const op = 1 - EK(f, 3.05, 3.7)
  const h = K(f, 1, 2.6)
  return (
    op > 0 && (
      <g opacity={op} stroke={c.lime} strokeWidth={14} strokeLinecap="round">
        {Array.from({ length: 15 }, (_, i) => {
          // A half wave across the fifteen bars: 1 for the middle one and 0.1 for the outer two.
          const env = Math.sin(((i + 0.5) / 15) * Math.PI)
          // Each bar waits 0.08 longer than the one before it. The last starts at h = 0.51 and is
          // done at 0.96, before h ends.
          const q = clamp(2.2 * h - (1.2 * i) / 15)
          // At most 30 + 190 = 220. The path below starts half of that above 520, so bars grow
          // both ways from one axis.
          const height = (30 + 190 * env * (0.62 + 0.38 * Math.sin(0.21 * f + 1.7 * i))) * ease(q)
          return q > 0 && <path key={i} d={`M${1330 + 33 * i} ${(520 - height / 2).toFixed(1)}v${height.toFixed(1)}`} />
        })}
      </g>
    )
  )
}

/** Its bars move while somebody speaks. */
function VoicePill({ ctx, w, isSpeaking }: { ctx: Ctx; w: number; isSpeaking: boolean }) {
  const { f, c } = ctx
  // rx is half of the height, which makes round ends. The bars and the label are placed for y =
  // 186.
  const pill = { ...VOICE_PILL, y: 186, height: 46, rx: 23 }
  return (
    <g opacity={w}>
      <rect {...pill} fill={c.card} stroke={c.lime} strokeOpacity={isSpeaking ? 0.8 : 0.25} strokeWidth={2} />
      {[0, 1, 2, 3, 4].map(i => {
        // Moves between 0 and 1. The phase grows by 1.3 and 2.1 from bar to bar, so neighbours do
        // not rise together.
        const level = Math.abs(Math.sin(0.37 * f + 1.3 * i)) * (0.55 + 0.45 * Math.sin(0.13 * f + 2.1 * i))
        // Between sentences a bar rests at 5, as high as it is wide: with its rounding of 2.5 it
        // is a dot.
        const height = isSpeaking ? 6 + 16 * level : 5
        const bar = { x: VOICE_PILL.x + 20 + 10 * i, y: 209 - height / 2, width: 5, height, rx: 2.5 }
        return <rect key={i} {...bar} fill={c.lime} opacity={isSpeaking ? 1 : 0.5} />
      })}
      <Note
        ctx={ctx}
        x={1772}
        y={217}
        size={22}
        weight={700}
        fill={isSpeaking ? c.lime : c.chalk}
        op={isSpeaking ? 1 : 0.7}
        anchor="end"
      >
        {VOICE_TEXT.voice}
      </Note>
    </g>
  )
}
// end of kit

// kit ../teachers-kit/source.tsx
const PAGE3 = { x: 100, y: 150, s: 1.3 }
/**
 * Hides the figure, which starts near 595, and keeps the two lines of explanation that end at 526.
 */
const CROP = 570
const pageEdge = () => PAGE3.x + PAGE3.s * PG.w
/**
 * Read by index together with targets() and the first three rows.
 */
const MATCH_BEATS = [5.6, 7.2, 8.8]

/**
 * Steps of 142 + 36 = 178: the rows start at 150, 328, 506 and 684.
 */
const rowY = (i: number) => ROWS.y0 + i * (ROWS.h + ROWS.gap)

/** The page point that each of the first three rows leads to, and what is inked there. */
const targets = (): { x: number; y: number; spans: readonly Span[] | "formula" }[] => {
  // The formulas are entered from the right at half height: (504, 414) on the page, 688 down on
  // the board.
  const { x, y, w, h } = FORMULA_BOX
  return [...CITED, { x: x + w, y: y + h / 2, spans: "formula" }]
}

function Ch3(ctx: Ctx): Layers {
  const { f, c } = ctx
  const exit = exitOf(ctx)
  const n = IK(f, 3.8, 4.6)
  const away = dimmed(EK(f, 16.6, 17.3), 500)
  // Keeps a target and its beat together, so marks and connectors cannot drift apart in time.
  const cited = targets().map((target, i) => ({ ...target, at: MATCH_BEATS[i] }))
  // Page draws these in its own units, while the connectors are drawn on the board. They meet at
  // the page's edge because Ch3 turns the same y into 150 + 1.3 * y.
  const marks: PageMarks = {
    crop: CROP,
    leader: cited.map(({ x, y, at }) => ({ y, x: x + 6, p: EK(f, at + 0.55, at + 0.95) })),
    hl: cited.map(({ spans, at }) => ({ spans, p: EK(f, at + 0.9, at + 1.5) })),
    scan: K(f, 10.9, 12.2),
  }
  // The fourth row's search: level, dashed and without a dot at its end. It comes on 10.4, just
  // before the page is scanned from 10.9.
  const probe: P[] = [
    [ROWS.x, rowY(3) + 58],
    [pageEdge(), rowY(3) + 58],
  ]
  return {
    under: (
      <g {...away}>
        <Page
          ctx={ctx}
          x={lerp(-900, PAGE3.x, n)}
          y={PAGE3.y + 200 * exit}
          s={PAGE3.s}
          op={clamp(2 * n) * (1 - exit)}
          m={marks}
        />
        {SCENES.map((_, i) => {
          // Comes 0.1 beat before the ink is complete, so the answer seems to follow from the mark
          // on the page.
          const hit = i < 3 ? K(f, MATCH_BEATS[i] + 1.4, MATCH_BEATS[i] + 1.9) : 0
          const st = { hit, miss: i === 3 ? K(f, 12.2, 12.7) : 0 }
          // Rows come 0.35 of a beat apart. The fourth is in place at 5.55, just before the first
          // match at 5.6. They leave with the page, since exit takes p back to 0.
          const p = EK(f, 3.7 + 0.35 * i, 4.5 + 0.35 * i) * (1 - exit)
          return <Row key={i} ctx={ctx} x={ROWS.x} y={rowY(i)} i={i} p={p} st={st} />
        })}
      </g>
    ),
    chalk: (
      <>
        <QuoteAndTick ctx={ctx} />
        <Card ctx={ctx} ch={3} />
        <g {...away}>
          {cited.map(({ y, at }, i) => (
            <Connector key={at} from={rowY(i) + 58} to={PAGE3.y + PAGE3.s * y} p={EK(f, at, at + 0.6)} color={c.lime} />
          ))}
          <Ln pts={probe} p={EK(f, 10.4, 11)} stroke={c.chalk} w={3.5} op={0.7} dash="8 10" />
          <Write
            ctx={ctx}
            x={ROWS.x + 405}
            y={rowY(3) + ROWS.h + 58}
            text={SOURCE_TEXT.miss}
            size={40}
            fill={c.chalk}
            anchor="middle"
            p={K(f, 12.6, 13.8)}
            op={1 - exit}
          />
        </g>
        <MarkedLine ctx={ctx} which="source" p={K(f, 16.9, 18.3)} under={EK(f, 18.2, 18.7)} />
      </>
    ),
    ui: (
      <>
        <Note
          ctx={ctx}
          x={960}
          y={SOURCE_TEXT.subY}
          size={40}
          fill={c.chalk}
          op={0.8 * EK(f, 18.6, 19.3)}
          anchor="middle"
        >
          {SOURCE_TEXT.sub}
        </Note>
        <Rail ctx={ctx} ch={3} op={shrinkOf(3, f)} />
      </>
    ),
  }
}

/** From a row to the page, with a dot where it arrives. */
function Connector({ from, to, p, color }: { from: number; to: number; p: number; color: string }) {
  // The ends are level because the height is eased and the width is not. 24 pieces are enough to
  // look like a curve.
  const pts = sample(u => [lerp(ROWS.x, pageEdge(), u), lerp(from, to, easeInOut(u))], 24)
  return (
    <>
      <Ln pts={pts} p={p} stroke={color} w={4.5} />
      {p >= 1 && <circle cx={pageEdge()} cy={to} r={7} fill={color} />}
    </>
  )
}

function QuoteAndTick({ ctx }: { ctx: Ctx }) {
  const { f, c } = ctx
  const op = 1 - EK(f, 3.05, 3.7)
  const q = K(f, 1, 2.4)
  // The first piece's end and the second's start are shaken separately and may lie slightly apart.
  // Ln joins them, since they are one list.
  const tick = [...wob(1450, 520, 1520, 600, 3, 2, 8), ...wob(1520, 600, 1700, 400, 6, 3, 14)]
  return (
    op > 0 && (
      <g opacity={op}>
        <Write ctx={ctx} x={1250} y={640} text="“" size={320} fill={c.chalk} p={clamp(2 * q)} />
        <Ln pts={tick} p={clamp(1.6 * q - 0.5)} stroke={c.lime} w={16} />
      </g>
    )
  )
}
// end of kit

// kit ../teachers-kit/live.tsx
const PLAYER = { x: 110, y: 150, width: 1200, height: 675 }
/**
 * In board units. The ends stand for second 0 and second PLAYER_LEN, and knobX turns one into the
 * other.
 */
const BAR = { y: 890, from: 236, to: 1010 }
const PLAY_KEY: P = [150, BAR.y]

/** Beats: play is pressed, the drag begins and ends, two single frames, play again. */
const [PLAY, GRAB, LET_GO, FRAME_1, FRAME_2, RESUME] = [4.9, 9, 12, 13, 13.75, 14.6]
/** When each line beside the player comes. */
const STEP_BEATS = [5.2, 9.2, 12.4, 14.8]

function fmt(seconds: number): string {
  // Rounded to hundredths before it is split, so a carry goes through: 59.999 becomes 6000 and
  // reads 01:00.00. 5.6 reads 00:05.60. Negative time counts as 0.
  const t = Math.round(100 * Math.max(0, seconds))
  const digits = (n: number) => String(n).padStart(2, "0")
  return `${digits(Math.floor(t / 6000))}:${digits(Math.floor(t / 100) % 60)}.${digits(t % 100)}`
}

/** The second that the player shows. The drag overshoots, as one does who looks for a place. */
function playhead(f: number): number {
  // Seconds since a beat, and 0 before it, so a term can be added before its time has come.
  const since = (beat: number) => Math.max(0, f - B(beat)) / FPS
  // What the player shows when the drag starts: 4.1 beats after play, 3.24 seconds. The drag has
  // to begin from this value, or the picture would jump.
  const grabbed = (B(GRAB) - B(PLAY)) / FPS
  if (f < B(GRAB)) return since(PLAY)
  // 5.6 + 3.4 = 9 seconds, held within the length of the player.
  const farthest = Math.min(PLAYER_LEN, PLAYER_STOP + 3.4)
  if (f < B(LET_GO))
    return lerp(lerp(grabbed, farthest, IK(f, GRAB + 0.2, 10.6)), PLAYER_STOP, IK(f, 10.8, LET_GO - 0.2))
  // Comparisons become 0 or 1, so the count steps from 0 to 2 and each press adds a thirtieth of a
  // second.
  const frames = Number(f >= B(FRAME_1)) + Number(f >= B(FRAME_2))
  // Until RESUME since() is 0 and the picture stands still. Afterwards it runs on and stops at the
  // end of the lesson.
  return Math.min(PLAYER_LEN, PLAYER_STOP + frames / FPS + since(RESUME))
}

function Ch4(ctx: Ctx): Layers {
  const { f, c } = ctx
  const shown = EK(f, 3.8, 4.6)
  // The picture, the knob, the clock and the hand all take their time from here. lessonAt depends
  // on the frame alone, so dragging back shows an earlier state without any replay.
  const t = playhead(f)
  const scale = 0.86
  // Centres the lesson in the player: 903 by 646.7 inside 1200 by 675 leaves 148.5 at the sides
  // and 14.1 above and below.
  const inset = { x: PLAYER.x + (PLAYER.width - 1050 * scale) / 2, y: PLAYER.y + (PLAYER.height - 752 * scale) / 2 }
  const col = { line: c.chalk, accent: c.lime, faint: c.chalk, back: c.screen, label: c.chalk }
  // False during the drag and the single frames as well, although the picture moves there.
  const isPlaying = (B(PLAY) <= f && f < B(GRAB)) || f >= B(RESUME)
  return {
    under: shown > 0 && (
      <g opacity={shown} transform={`translate(0 ${(40 * (1 - shown)).toFixed(2)})`}>
        <rect {...PLAYER} rx={20} fill={c.screen} stroke={c.chalk} strokeOpacity={0.2} strokeWidth={2} />
      </g>
    ),
    chalk: (
      <>
        <BigPlay ctx={ctx} />
        <Card ctx={ctx} ch={4} />
        {shown > 0 && (
          <g opacity={shown}>
            <Lesson ctx={ctx} {...inset} s={scale} st={lessonAt(Math.round(t * FPS), LESSON_T)} col={col} />
          </g>
        )}
        <Steps ctx={ctx} />
      </>
    ),
    ui: (
      <>
        {shown > 0 && (
          <g opacity={shown}>
            <Controls ctx={ctx} t={t} isPlaying={isPlaying} />
            <FrameKey ctx={ctx} />
            <Chip ctx={ctx} right={PLAYER.x + PLAYER.width - 22} y={PLAYER.y + 20} isOn={isPlaying}>
              {LIVE_TEXT.live}
            </Chip>
          </g>
        )}
        <Hand ctx={ctx} t={t} />
        <Rail ctx={ctx} ch={4} op={shrinkOf(4, f)} />
      </>
    ),
  }
}

function BigPlay({ ctx: { f, c } }: { ctx: Ctx }) {
  const op = 1 - EK(f, 3.05, 3.7)
  const q = K(f, 1, 2.5)
  // The first corner is repeated at the end, so that slice(1) gives three sides and the stroke
  // comes back to its start.
  const corners: P[] = [
    [1460, 350],
    [1730, 520],
    [1460, 690],
    [1460, 350],
  ]
  // Each side gets its own seed. The list is drawn as one stroke, finished at q = 0.87, and the
  // fill comes in from 0.67.
  const sides = corners.slice(1).flatMap((to, i) => wob(...corners[i], ...to, 20 + i, 4, 12))
  return (
    op > 0 && (
      <g opacity={op}>
        <path d={`M${corners.join("L")}Z`} fill={c.lime} opacity={0.16 * clamp(3 * q - 2)} />
        <Ln pts={sides} p={clamp(1.15 * q)} stroke={c.lime} w={16} />
      </g>
    )
  )
}

/**
 * 5.6 of 12 seconds lies at 236 + 774 * 0.467 = 597. Times beyond the ends stay on the bar.
 */
const knobX = (t: number) => lerp(BAR.from, BAR.to, clamp(t / PLAYER_LEN))

function Controls({ ctx, t, isPlaying }: { ctx: Ctx; t: number; isPlaying: boolean }) {
  const { c, sans } = ctx
  // The stretches in which somebody speaks are shown lighter on the track. LESSON_T is in frames,
  // hence the division by FPS below.
  const { a1, e1, a2, e2 } = LESSON_T
  const [x, y] = PLAY_KEY
  // Figures of equal width keep the clock from trembling while it runs.
  const time = { fontFamily: sans, fontSize: 30, fontWeight: 600, style: { fontVariantNumeric: "tabular-nums" } }
  // Shared by the track, the spoken stretches and the played part. The last sets its own fill
  // after the spread, so the lime wins.
  const track = { y: BAR.y - 5, height: 10, rx: 5, fill: c.chalk }
  return (
    <>
      <circle cx={x} cy={y} r={36} fill={c.lime} />
      <path
        d={
          isPlaying ? `M${x - 13} ${y - 15}h9v30h-9zM${x + 4} ${y - 15}h9v30h-9z` : `M${x - 10} ${y - 17}l29 17l-29 17z`
        }
        fill={c.ink}
      />
      <rect x={BAR.from} width={BAR.to - BAR.from} {...track} opacity={0.2} />
      {[
        [a1, e1],
        [a2, e2],
      ].map(([from, to]) => {
        const x = knobX(from / FPS)
        return <rect key={from} x={x} width={knobX(to / FPS) - x} {...track} opacity={0.3} />
      })}
      <rect x={BAR.from} width={knobX(t) - BAR.from} {...track} fill={c.lime} />
      <circle cx={knobX(t)} cy={BAR.y} r={16} fill={c.paper} />
      <text x={1050} y={BAR.y + 11} fill={c.chalk} {...time}>
        {fmt(t)}
        <tspan opacity={0.6}>{` / ${fmt(PLAYER_LEN)}`}</tspan>
      </text>
    </>
  )
}

type ChipProps = { ctx: Ctx; right: number; y: number; isOn: boolean; children: string }

function Chip({ ctx, right, y, isOn, children }: ChipProps) {
  const { f, c } = ctx
  // Measured because the chip is held by its right edge: four characters give 4 * 28 + 62 = 174,
  // and a longer label grows to the left.
  const width = textW(children, CHIP_FONT, 700) + 62
  const look = { fontFamily: ctx.sans, fontSize: CHIP_FONT, fontWeight: 700 }
  const height = CHIP_FONT + 22
  return (
    <>
      <rect x={right - width} y={y} width={width} height={height} rx={height / 2} fill={c.card} />
      <circle
        cx={right - width + 26}
        cy={y + height / 2}
        r={7}
        fill={c.lime}
        opacity={isOn ? 0.7 + 0.3 * Math.sin(0.2 * f) : 0.3}
      />
      <text
        x={right - width + 42}
        y={y + height / 2 + 0.36 * CHIP_FONT}
        fill={c.chalk}
        opacity={isOn ? 1 : 0.6}
        {...look}
      >
        {children}
      </text>
    </>
  )
}

/** The arrow key, pressed once for each frame. */
function FrameKey({ ctx }: { ctx: Ctx }) {
  const { f, c } = ctx
  // There from 12.3 until play is pressed again, so it covers both single frames.
  const op = EK(f, LET_GO + 0.3, LET_GO + 0.7) * (1 - EK(f, RESUME - 0.1, RESUME + 0.3))
  if (op <= 0) return null
  // Held for 0.3 of a beat, about 7 frames. The two presses are 0.75 apart, so the key comes up
  // between them.
  const pressed = [FRAME_1, FRAME_2].some(beat => f >= B(beat) && f < B(beat + 0.3))
  // Stands above the place where the knob was let go. A press lowers the cap by 5, while the base
  // behind it stays where it is.
  const [x, y] = [knobX(PLAYER_STOP), 762 + (pressed ? 5 : 0)]
  const arrow: P[] = [
    [x - 15, y],
    [x + 15, y],
  ]
  return (
    <g opacity={op}>
      <rect x={x - 38} y={729} width={76} height={76} rx={16} fill={c.inkMuted} />
      <rect x={x - 38} y={y - 38} width={76} height={70} rx={16} fill={pressed ? c.lime : c.paper} />
      <Ln pts={arrow} stroke={c.ink} w={6} />
      <path
        d={`M${x + 4} ${y - 12}l12 12l-12 12`}
        fill="none"
        stroke={c.ink}
        strokeWidth={6}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <Note ctx={ctx} x={x + 56} y={774} size={32} weight={700} fill={c.chalk} op={1}>
        {LIVE_TEXT.frame}
      </Note>
    </g>
  )
}

/** What a class can do with it, one line for each move. */
function Steps({ ctx }: { ctx: Ctx }) {
  const { f, c, sans } = ctx
  // -1 before the first beat, which hides every step.
  const current = STEP_BEATS.findLastIndex(beat => f >= B(beat))
  return LIVE_TEXT.steps.map(({ title, sub }, i) => {
    const [at, y] = [STEP_BEATS[i], 240 + 168 * i]
    // A step fades to half when the next begins. The last has none, and 99 beats lie beyond the
    // chapter's 24, so it stays bright.
    const isOver = EK(f, STEP_BEATS[i + 1] ?? 99, (STEP_BEATS[i + 1] ?? 99) + 0.5)
    const { size } = LIVE_TEXT
    return (
      <g key={title} opacity={i <= current ? 1 - 0.5 * isOver : 0}>
        <Write ctx={ctx} x={1370} y={y} text={title} size={size} fill={c.chalk} p={K(f, at, at + 0.9)} />
        <Ln
          pts={wob(1368, y + 20, 1372 + textW(title, size), y + 17, 30 + i, 2)}
          p={EK(f, at + 0.8, at + 1.3)}
          stroke={c.lime}
          w={6 * (1 - isOver) + 0.01}
        />
        <text
          x={1372}
          y={y + 68}
          fontFamily={sans}
          fontSize={30}
          fontWeight={500}
          fill={c.chalk}
          opacity={0.8 * EK(f, at + 0.9, at + 1.5)}
        >
          {sub}
        </text>
      </g>
    )
  })
}

function Hand({ ctx: { f, c }, t }: { ctx: Ctx; t: number }) {
  const op = EK(f, 4.2, 4.5) * (1 - EK(f, 15, 15.5))
  if (op <= 0) return null
  // While this holds, the hand is tied to the knob and takes its movement from playhead().
  const isDragging = B(GRAB) <= f && f < B(LET_GO)
  const play: P = [PLAY_KEY[0] + 6, PLAY_KEY[1] + 6]
  // A resting place below the bar, to the left, so the hand does not hide the knob during the
  // single frames.
  const aside: P = [knobX(PLAYER_STOP) - 180, BAR.y + 70]
  const knob: P = [knobX(t) + 2, BAR.y + 2]
  const between = (a: P, b: P, q: number): P => [lerp(a[0], b[0], q), lerp(a[1], b[1], q)]
  // Each part starts where the one before it ends: from below to the play key, on to the knob,
  // along with it, and aside and back to the key. The hand is there at 14.5, just before it
  // presses at 14.6.
  const way = (): P => {
    if (f < B(PLAY + 0.3)) return between([420, 1010], play, EK(f, 4.2, PLAY - 0.1))
    if (f < B(GRAB)) return between(play, knob, IK(f, PLAY + 0.4, GRAB - 0.2))
    if (isDragging) return knob
    return between(between(knob, aside, IK(f, LET_GO, LET_GO + 0.8)), play, IK(f, 13.9, RESUME - 0.1))
  }
  // Fully down on the beat itself, held for 0.12 and released by 0.35 after it.
  const press = (beat: number) => K(f, beat - 0.12, beat) * (1 - K(f, beat + 0.12, beat + 0.35))
  // Like a press, but it lasts from the start of the drag to its end. The largest of the three
  // wins below, and they do not overlap.
  const held = K(f, GRAB - 0.12, GRAB) * (1 - K(f, LET_GO, LET_GO + 0.2))
  const [x, y] = way()
  return (
    <g opacity={op}>
      <Cursor x={x} y={y} down={Math.max(press(PLAY), press(RESUME), held)} c={c} />
    </g>
  )
}
// end of kit

// kit ../teachers-kit/close.tsx
// The mark stands on a square of 100 units.
const MARK_STROKE = 13
/** Left, top and width. */
const MARK_BARS = [
  [16, 20, 68],
  [16, 43.5, 68],
  [16, 67, 41.4],
]
/**
 * The box of bars and play sign together. LOCKUP counts on the same width of 69.
 */
const MARK_BOUNDS = { x: 16, y: 20, width: 69, height: 66 }
/**
 * Width of a stroke in the fill's colour with round joins, which rounds the corners of the
 * triangle.
 */
const PLAY_ROUNDING = 2.73
const MARK_PLAY = { x: 64.5, cy: 73.5, h: 22.75 }
/**
 * About a third of the way from the flat side to the tip, near the triangle's centre of gravity,
 * so it seems to grow from its middle: 64.5 + 7.17 = 71.67.
 */
const MARK_PLAY_ORIGIN = { x: MARK_PLAY.x + 0.9 * 0.35 * MARK_PLAY.h, y: MARK_PLAY.cy }
/**
 * Written out for MARK_PLAY: 73.5 plus and minus half of 22.75, and a depth of 0.9 * 22.75. If
 * those numbers change this has to follow, since it does not read them.
 */
const playPath = () => "M64.5 62.13L84.97 73.5L64.5 84.88Z"

function Coda(ctx: Ctx, total: number): Layers {
  const { f } = ctx
  // There is no eraser here. Everything fades over 13 frames and is gone on the last, total - 1.
  const op = 1 - clamp((f - (total - 14)) / 13)
  return {
    chalk: op > 0 && (
      <g opacity={op}>
        <MarkedLine ctx={ctx} which="close" p={K(f, 3.9, 5.6)} under={EK(f, 5.5, 6)} />
      </g>
    ),
    ui: op > 0 && (
      <g opacity={op}>
        <Mark ctx={ctx} />
        {LOCKUP.names.map(({ text, x, y, size, weight, ls, op, at, slide }) => {
          // Name and slide share q, so a name stops moving when it is fully there.
          const q = EK(f, at, at + 0.6)
          const look = { fontFamily: ctx.sans, fontSize: size, fontWeight: weight, letterSpacing: ls }
          return (
            q > 0 && (
              <text key={text} x={x - slide * (1 - q)} y={y} fill={ctx.c.chalk} opacity={op * q} {...look}>
                {text}
              </text>
            )
          )
        })}
      </g>
    ),
  }
}

function Mark({ ctx: { f, c } }: { ctx: Ctx }) {
  const { left, y, unit } = LOCKUP
  const { x: ox, y: oy } = MARK_PLAY_ORIGIN
  // Moves the 100-unit square so that the mark's visible left side is at `left` and its middle at
  // `y`: 669.15 - 52.8 = 616.35 and 430 - 174.9 = 255.1.
  const corner = [left - MARK_BOUNDS.x * unit, y - (MARK_BOUNDS.y + MARK_BOUNDS.height / 2) * unit]
  const key = K(f, 2.35, 2.6)
  // The play sign springs up from about a third of its size, after the third bar is complete at
  // 2.1.
  const scale = lerp(0.35, 1, backOut(K(f, 2.35, 2.85)))
  return (
    <g transform={`translate(${corner.map(n => n.toFixed(2))}) scale(${unit.toFixed(4)})`}>
      {MARK_BARS.map(([x, top, full], i) => {
        // Bars follow each other 0.7 of a beat apart, from 0.15, 0.85 and 1.55.
        const g = K(f, 0.15 + 0.7 * i, 0.7 + 0.7 * i)
        // Starts as wide as the bar is high, which with full rounding is a dot, and grows to the
        // right.
        const width = lerp(MARK_STROKE, full, ease(g))
        return (
          g > 0 && (
            <rect key={top} x={x} y={top} width={width} height={MARK_STROKE} rx={MARK_STROKE / 2} fill={c.chalk} />
          )
        )
      })}
      {key > 0 && (
        <path
          d={playPath()}
          transform={`translate(${ox} ${oy}) scale(${scale.toFixed(4)}) translate(${-ox} ${-oy})`}
          fill={c.lime}
          stroke={c.lime}
          strokeWidth={PLAY_ROUNDING}
          strokeLinejoin="round"
          opacity={clamp(2 * key)}
        />
      )}
    </g>
  )
}
// end of kit

// kit ../teachers-kit/film.tsx
const rgb = (hex: string) => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16))

function mix(a: string, b: string, t: number): string {
  const [from, to] = [rgb(a), rgb(b)]
  // Needs colours in the form #rrggbb, because rgb reads three fixed pairs. Mixing black and white
  // at 0.42 gives 107, written 6b. Small values are padded to two digits, or the result would be
  // too short.
  const channels = from.map((level, i) => Math.round(level + (to[i] - level) * t))
  return `#${channels.map(level => level.toString(16).padStart(2, "0")).join("")}`
}

function paletteOf({ background, accent, text, muted }: SceneInput["theme"]): Pal {
  // The handout turns the board around: its paper has the colour of the chalk and its ink that of
  // the board. The shades between are mixed from the same two, so a new theme carries through.
  return {
    board: background,
    chalk: text,
    lime: accent,
    muted,
    paper: text,
    ink: background,
    card: mix(background, text, 0.075),
    inkMuted: mix(background, text, 0.42),
    inkFaint: mix(background, text, 0.8),
    screen: mix(background, "#000000", 0.28),
  }
}

function layersOf(chapter: number, ctx: Ctx, timing: Timing): Layers {
  // Ch1, Ch2 and the others are called as functions and not rendered as components, since they
  // return three layers and not one element.
  if (chapter === 1) return Ch1(ctx)
  if (chapter === 2) return Ch2(ctx, timing)
  if (chapter === 3) return Ch3(ctx)
  // Any other number ends up at the closing mark.
  return chapter === 4 ? Ch4(ctx) : Coda(ctx, ctx.total)
}

function Film(input: SceneInput) {
  const { frame, durationInFrames, theme, fonts, params } = input
  // Rounded because it chooses the chapter by strict comparison, and a parameter may come as text.
  const chapter = Math.round(Number(params.chapter ?? 1))
  const offset = Number(params.offset ?? 0)
  // The chapter's length and not the scene's. Exit and wipe count back from it, so a scene that
  // ends in the middle of a chapter is not wiped.
  const total = Number(params.chapterFrames ?? durationInFrames)
  const f = frame + offset
  const pre = `tc${chapter}`
  // Starts at 0 in each rendering, and `pre` keeps the ids apart from those of other chapters.
  let ids = 0
  const ctx: Ctx = { f, c: paletteOf(theme), sans: fonts.text, pre, total, id: () => `${pre}-${ids++}` }

  // The closing chapter has no wipe; it fades out instead.
  const wipe = chapter >= 1 && chapter <= 4 ? wipeAt(f, total) : undefined
  // The first chapter starts on a board without smears. The others take over those of the wipe
  // before and lose them in 22 frames.
  const smearIn = chapter >= 2 ? 1 - clamp(f / 22) : 0
  // Grows evenly over the whole chapter to a scale of 1.045. It counts chapter frames, so it does
  // not start again at a cut within one.
  const push = 0.045 * clamp(f / Math.max(1, total))
  // timingOf runs for each chapter, although chapter 2 alone uses the result. Of the three layers
  // just `chalk` goes through the grain filter, and the wipe mask lies over all of them, while the
  // board and the eraser stay outside it.
  const { under, chalk, ui } = layersOf(chapter, ctx, timingOf(input, offset))
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: ctx.c.board }}>
      <svg width="100%" height="100%" viewBox={`0 0 ${W} ${H}`} preserveAspectRatio="xMidYMid slice">
        <Defs ctx={ctx} wipeX={wipe?.x} />
        <Board ctx={ctx} push={push} smearIn={smearIn} wipeX={wipe?.x} />
        <g mask={wipe && `url(#${pre}-wipe)`}>
          {under}
          <g filter={`url(#${pre}-chalk)`}>{chalk}</g>
          {ui}
        </g>
        {wipe && <Eraser {...wipe} />}
      </svg>
    </div>
  )
}
// end of kit

export default function TeachersFilm(input: SceneInput) {
  return <Film {...input} />
}
