// A week's review on one long bookshelf. The camera stands before a part of the shelf in each shot, and rushes along it
// across the cuts: what lies between two parts is drawn alike by both scenes, so the cut cannot be seen.
import { clamp, type SceneInput, seeded } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Builds the entry for one text param. The fallback given here is also what `txt` shows when the
 * scene gets no string for that key, so it has to read well on screen.
 */
const text = (label: string, en: string, fallback: string, maxLength: number) =>
  ({ label, type: "text", default: fallback, maxLength, locales: { en: { label: en } } }) as const

/**
 * Besides describing the params, this table supplies the fallbacks: `defaults` points at the same
 * object, and `txt`, `entries` and `num` look keys up in it. A key renamed here must be renamed in
 * the scenes too, and in the storyboard's props.
 */
export const meta = {
  title: "一周回顾",
  description: "一排长书架上的五站：片头、本周事项、演示、数字和片尾。切点落在每分钟 100 拍的小节线上。",
  params: {
    shot: {
      label: "画面",
      type: "number",
      default: 0,
      min: 0,
      max: 5,
      help: "0 片头，1 本周事项，2 演示，3 数字（数完后停住），4 只有停住的数字，5 片尾",
      locales: { en: { label: "Shot" } },
    },
    f0: {
      label: "起始帧",
      type: "number",
      default: 0,
      min: 0,
      max: 100000,
      help: "这一幕之前的影片帧数，动作因此落在音乐的拍子上",
      locales: { en: { label: "First film frame" } },
    },
    logoChar: text("标志字", "Letter on the book", "借", 2),
    product: text("产品名", "Product", "随手借", 16),
    sprintLabel: text("回顾类型", "Kind of review", "每周回顾", 24),
    sprintName: text("本周主题", "This week", "扫码借书，上线了", 32),
    dateRange: text("日期", "Dates", "3 月 9 日 – 3 月 13 日", 32),
    platform: text("平台与版本", "Platform and version", "手机版 2.4", 24),
    overviewEyebrow: text("事项小标题", "Line above the heading", "这一周", 24),
    overviewTitle: text("事项标题", "Heading of the items", "我们做完了三件事", 32),
    items: {
      label: "三件事",
      type: "list",
      default: [
        { text: "拿起手机，扫码就能借书", highlight: "不用排队" },
        { text: "快到期时，自动提醒还书", highlight: "提前三天" },
        { text: "没看完的书，一点就续借", highlight: "再读两周" },
      ],
      min: 3,
      max: 3,
      maxLength: 48,
      item: [
        { key: "text", label: "事项" },
        { key: "highlight", label: "印章上的短语" },
      ],
      locales: { en: { label: "Three items" } },
    },
    demoLabel: text("演示标题", "Heading of the demonstration", "借一本试试", 24),
    demoRef: text("需求编号", "Requirement", "需求 127", 24),
    steps: {
      label: "四个步骤",
      type: "list",
      default: ["拿起想看的书", "扫一扫条形码", "确认借阅", "带它回家"],
      min: 4,
      max: 4,
      maxLength: 24,
      locales: { en: { label: "Four steps" } },
    },
    scanHint: text("扫描提示", "Hint of the scanner", "对准书上的条形码", 24),
    bookTitle: text("书名", "Book", "海边的灯塔", 24),
    bookShelf: text("书架位置", "Shelf", "二楼 · B 区 12 架", 28),
    bookStock: text("余量", "Copies left", "还有 2 本", 24),
    confirmText: text("确认按钮", "Button", "借这本", 16),
    loanTerm: text("借期", "Loan period", "借期 30 天，可续借 1 次", 32),
    successText: text("成功提示", "Success", "借好了", 16),
    dueText: text("归还日期", "Due date", "4 月 12 日前归还", 28),
    loanNote: text("提醒说明", "Reminder", "到期前三天提醒你", 32),
    summaryEyebrow: text("数字小标题", "Line above the numbers' heading", "这一周的数字", 24),
    summaryTitle: text("数字标题", "Heading of the numbers", "借书，方便多了", 32),
    stats: {
      label: "三个数字",
      type: "list",
      default: [
        { value: "18", unit: "", label: "项需求上线" },
        { value: "5", unit: "本", label: "一次能借走" },
        { value: "96", unit: "%", label: "一次就扫成功" },
      ],
      min: 3,
      max: 3,
      maxLength: 24,
      item: [
        { key: "value", label: "数字" },
        { key: "unit", label: "单位" },
        { key: "label", label: "说明" },
      ],
      locales: { en: { label: "Three numbers" } },
    },
    creditsTitle: text("片尾标题", "Heading of the credits", "谢谢一起做完的人", 32),
    credits: {
      label: "三行名单",
      type: "list",
      default: [
        { category: "设计", names: "小满、阿周" },
        { category: "开发", names: "老顾、米粒、大川" },
        { category: "说明", names: "应用、人名和数字均为虚构" },
      ],
      min: 3,
      max: 3,
      maxLength: 48,
      item: [
        { key: "category", label: "类别" },
        { key: "names", label: "名字" },
      ],
      locales: { en: { label: "Three rows of credits" } },
    },
  },
}

// Params

const defaults: Record<string, { default?: unknown }> = meta.params

/**
 * Any string is kept as it is, even an empty one, so a text can be blanked on purpose. A missing
 * value or one of another type gives way to the default.
 */
function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaults[key]?.default ?? "")
}

/**
 * An empty list counts as missing and brings back the default. The cast checks nothing about the
 * items themselves, which is why the callers give their fields defaults when they take them apart.
 */
function entries<Item>({ params }: SceneInput, key: string): Item[] {
  const value = params[key]
  return (Array.isArray(value) && value.length ? value : defaults[key]?.default) as Item[]
}

/**
 * A missing param turns into NaN and so falls back to the default; a numeric string such as "3" is
 * accepted. The last `|| 0` keeps NaN from leaving this function.
 */
function num({ params }: SceneInput, key: string): number {
  const value = Number(params[key])
  return Number.isFinite(value) ? value : Number(defaults[key]?.default) || 0
}

// Time

const BEAT = 0.6
/** The first bar line falls this long before the film. */
const LEAD = 0.068

/** How many beats have passed since the bar line on which the scene begins. */
function beatOf(input: SceneInput): number {
  // Converts a frame of the whole film into beats of 0.6 s, counted from the bar line that falls
  // before the film starts. Frame 0 is therefore at beat 0.113, not 0.
  const beatAt = (frame: number) => (frame / input.fps + LEAD) / BEAT
  const first = num(input, "f0")
  // The bar is chosen from the scene's first frame alone, so the beat climbs on past 4, 8 and 12
  // instead of starting again. With f0 = 142 at 30 fps the scene starts at beat 8.002 of the film;
  // the nearest bar line is 8, which leaves 0.002. Rounding, not flooring, is needed because a cut
  // on a whole frame may fall just before its bar line.
  return beatAt(first + input.frame) - 4 * Math.round(beatAt(first) / 4)
}

/**
 * Starts and stops at zero speed, and is 0.5 at p = 0.5. `onTheWay` relies on that middle value to
 * meet the neighbouring scene at the cut.
 */
const smooth = (p: number) => clamp(p) ** 2 * (3 - 2 * clamp(p))
/**
 * Fast at first and slow at the end. It clamps p itself, as must each curve that is handed to
 * `landed`, which passes on values below 0 and above 1.
 */
const out = (p: number) => 1 - (1 - clamp(p)) ** 3
/** Overshoots a little, and settles. */
const spring = (p: number) => (p <= 0 ? 0 : p >= 1 ? 1 : 1 + 2.2 * (p - 1) ** 3 + 1.2 * (p - 1) ** 2)
/**
 * Not clamped, so a p above 1 goes past b. That is how the overshoot of `spring`, about 5 % at its
 * highest, reaches positions.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** Arrives on its beat. */
const landed = (beat: number, at: number, beats = 0.7, ease = out) => ease((beat - at + 0.4) / beats)

// Texts

const CJK = /[\u3000-\u9fff\uff00-\uffef]/
/**
 * An estimate made without measuring the font: a full-width character counts 1, a capital, digit
 * or percent sign 0.66, and the rest 0.54. "需求 127" gives 2 + 0.54 + 3 × 0.66 = 4.52.
 */
const ems = (line: string) =>
  [...line].reduce((sum, c) => sum + (CJK.test(c) ? 1 : /[A-Z0-9%]/.test(c) ? 0.66 : 0.54), 0)

/** The size at which a line has room. */
const fitted = (line: string, size: number, width: number) => Math.min(size, width / Math.max(1, ems(line)))

/** One or two lines, parted where the sentence pauses, or at the space nearest to its middle. */
function broken(line: string, room: number): string[] {
  // `room` is in ems, not pixels. A line that fits is left whole, even if it contains a comma.
  if (ems(line) <= room) return [line]
  // The lazy first group stops at the earliest pause mark and keeps it on the first line. Text has
  // to follow the mark, so a mark at the very end gives no empty second line. "拿起手机，扫码就能借书" is 11
  // ems wide, more than the 8.2 allowed on a card, and becomes "拿起手机，" and "扫码就能借书".
  const parts = line.match(/^(.+?[，、：,:])\s*(.+)$/)
  if (parts) return parts.slice(1)
  const gaps = [...line.matchAll(/\s/g)].map(({ index }) => index)
  const middle = line.length / 2
  // Of two spaces equally far from the middle the earlier one wins, since the comparison is
  // strict. Text without spaces is cut at its middle, with the odd character on the first line.
  const at = gaps.length
    ? gaps.reduce((a, b) => (Math.abs(b - middle) < Math.abs(a - middle) ? b : a))
    : Math.ceil(middle)
  // The space at which the line was cut would otherwise indent the second line.
  return [line.slice(0, at), line.slice(at).trim()]
}

/**
 * `width` does two jobs: it limits the font size and it is the box in which centred text is
 * centred. The children have to be a plain string because their width is estimated from the
 * characters.
 */
type LineProps = { x: number; y: number; size: number; width: number; children: string; style?: CSSProperties }

/** One line whose letters stand on y. */
function Line({ x, y, size, width, children, style }: LineProps) {
  // `size` is an upper limit; a long text shrinks until its estimated width fits, and does not
  // wrap.
  const fontSize = fitted(children, size, width)
  // With a line height of 1.4 the letters stand roughly 1.1 font sizes below the top of the box.
  // Changing one of the two numbers shifts every text in the film against its y.
  const place = {
    position: "absolute",
    left: x,
    top: y - 1.1 * fontSize,
    width,
    lineHeight: 1.4,
    whiteSpace: "pre",
  } as const
  // The caller's style is spread last, so it can override the placing and the size as well as add
  // colour and weight.
  return <div style={{ ...place, fontSize, ...style }}>{children}</div>
}

// The shelf

const [W, H] = [1920, 1080]
/**
 * One whole frame in the film's own pixels. `SprintReview` scales it to the real size, so the
 * shots can be laid out in 1920 × 1080 throughout.
 */
const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }
/**
 * The y of the board's upper edge, on which things stand. The phone's height, the bag's resting
 * place and the clipping of the cards are fitted to it, so it can't be moved alone.
 */
const BOARD = 985
/** From one part of the shelf to the next: half-way, none of either part is in the picture. */
const STEP = 2 * W
const SPINES = ["#24554C", "#3F8F86", "#E9B44C", "#C96F4A", "#8A4B3C", "#5E7FA3", "#D9C7A3", "#7C9A6B", "#33475B"]
const CARD = "#FFFCF4"

/** For each part of the shelf: how tall its books are, and where it has none, seen from its middle. */
const PARTS: { tall: number; bare: readonly (readonly [number, number])[] }[] = [
  { tall: 1, bare: [[-700, -215]] },
  { tall: 0.62, bare: [] },
  { tall: 0.62, bare: [[-160, 900]] },
  { tall: 0.62, bare: [[-900, 900]] },
  { tall: 1, bare: [[470, 560]] },
]

/**
 * `x` is a position along the whole shelf, not in the frame, and `height` is the height before a
 * part's `tall` is applied. `bands` is 0, 1 or 2.
 */
type Book = { x: number; width: number; height: number; color: string; bands: number; tilt: number }

/** The books on one stretch of 480 pixels, the same in every scene. */
function booksOn(stretch: number): Book[] {
  // The seed depends on the stretch number alone, so two scenes that show the same stretch at a
  // cut get the same books. The order of the random draws matters as well: one draw more or less
  // changes the books that follow it in the stretch.
  const random = seeded(811 + 37 * stretch)
  const books: Book[] = []
  // Stops when 26 pixels or fewer are left, which avoids a sliver of a book at the end and leaves
  // a small gap there instead.
  for (let x = 480 * stretch; x < 480 * (stretch + 1) - 26; ) {
    // Between 34 and 78 wide, but cut to what is left, so that no book runs into the next stretch,
    // which is made independently.
    const width = Math.min(34 + 44 * random(), 480 * (stretch + 1) - x)
    const color = SPINES[Math.floor(random() * SPINES.length)]
    books.push({ x, width, height: 270 + 150 * random(), color, bands: Math.floor(3 * random()), tilt: random() })
    x += width
  }
  return books
}

/**
 * Returns SVG shapes, so it has to be placed inside an `svg`. `y` is the foot of the book. The
 * body is drawn one pixel in from either side, which leaves a thin line between neighbours.
 */
function Spine({ x, width, height, color, bands, y = BOARD }: Omit<Book, "tilt"> & { y?: number }) {
  const top = y - height
  const pale = "rgba(255,250,235,.62)"
  return (
    <g>
      <rect x={x + 1} y={top} width={width - 2} height={height} rx={5} fill={color} />
      <rect x={x + 1} y={top} width={Math.min(9, width / 4)} height={height} rx={4} fill="rgba(255,255,255,.16)" />
      <rect x={x + width - 8} y={top} width={7} height={height} rx={4} fill="rgba(20,30,25,.2)" />
      {bands > 0 && <rect x={x + 1} y={top + 26} width={width - 2} height={5} fill={pale} />}
      {bands > 0 && <rect x={x + 1} y={y - 40} width={width - 2} height={5} fill={pale} />}
      {bands === 2 && <rect x={x + width / 2 - 4} y={top + 60} width={8} height={0.36 * height} rx={4} fill={pale} />}
    </g>
  )
}

/** A book that reaches into a bare place is made narrower, so that a gap is exactly as wide as it should be. */
function besideGaps(book: Book): Book[] {
  // Finds the part whose middle is nearest. The clamp gives books beyond either end of the row to
  // the first or last part. The books' height changes half-way between two parts, where both
  // scenes draw the same stretch.
  const part = clamp(Math.round((book.x - W / 2) / STEP), 0, PARTS.length - 1)
  const middle = part * STEP + W / 2
  // Measured from the part's middle, like the `bare` ranges. For the range from -700 to -215, a
  // book from -720 to -660 keeps its left 20 pixels, one from -240 to -190 keeps its right 25, and
  // one that lies inside is dropped.
  let [from, to] = [book.x - middle, book.x + book.width - middle]
  for (const [a, b] of PARTS[part].bare) {
    if (from < a) to = Math.min(to, a)
    else if (to > b) from = Math.max(from, b)
    else if (from < b) return []
  }
  // What remains of a trimmed book is dropped if it is narrower than 16 pixels. The position is
  // turned back into one along the shelf, which `Shelf` also uses as the key.
  return to - from < 16 ? [] : [{ ...book, x: middle + from, width: to - from, height: book.height * PARTS[part].tall }]
}

/** The shelf around the frame that begins at `left`, and beyond it, as the camera may come near to one side. */
function Shelf({ left }: { left: number }) {
  // Nine stretches make 4320 pixels. Starting two before the one at the frame's left edge, they
  // reach at least 960 pixels past the frame on both sides. Close to the first card the picture
  // begins about 358 pixels to the left of the frame, so this margin is needed.
  const first = Math.floor(left / 480) - 2
  const books = Array.from({ length: 9 }, (_, i) => first + i).flatMap(booksOn)
  // The view box starts at `left` and the element is placed at `left`, so the board, like the
  // books, is given in shelf positions. It runs one frame further on either side.
  const board = { x: left - W, width: 3 * W }
  return (
    <svg viewBox={`${left} 0 ${W} ${H}`} style={{ ...FULL, left, overflow: "visible" }}>
      {books.flatMap(besideGaps).map(book => (
        <Spine key={book.x} {...book} />
      ))}
      <rect {...board} y={BOARD} height={26} fill="#8A5A3A" />
      <rect {...board} y={BOARD} height={6} fill="#A9734C" />
      <rect {...board} y={BOARD + 26} height={200} fill="#CDBDA3" />
    </svg>
  )
}

/** The sun through a window: it lies on the wall, which is further away than the books. */
function Wall({ left, ground }: { left: number; ground: string }) {
  // The wall moves at 0.35 of the camera's speed, which makes it look further away. The pattern
  // repeats every 1600 pixels, so the remainder can jump back without being seen. The added 1600
  // puts one copy to the left of the frame, from where it can come into view.
  const shift = ((left * 0.35) % 1600) + 1600
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FULL, background: ground }}>
      {[0, 1600, 3200, 4800].map(x => (
        <g key={x} transform={`translate(${x - shift} 0) skewX(-18)`} fill="rgba(255,255,255,.38)">
          {[0, 1, 2, 3].map(i => (
            <rect key={i} x={620 + 300 * (i % 2)} y={i < 2 ? -60 : 330} width={276} height={366} />
          ))}
        </g>
      ))}
    </svg>
  )
}

/** Where the camera is on its way along the shelf: it leaves before the cut and arrives after it. */
function onTheWay(input: SceneInput, part: number): number {
  // The two terms are fractions of a step. At the scene's start `arriving` is smooth(0.5) - 1 =
  // -0.5 and reaches 0 after 0.42 s; `leaving` starts 0.42 s before the end and gets to 0.5 at the
  // cut. Going from part 0 to part 1, both scenes thus place the camera at 1920. Change the 0.84
  // in one term and the cut becomes visible.
  const [t, end] = [input.frame / input.fps, input.durationInFrames / input.fps]
  const arriving = part === 0 ? 0 : smooth(0.5 + t / 0.84) - 1
  const leaving = part === PARTS.length - 1 ? 0 : smooth(0.5 - (end - t) / 0.84)
  return STEP * (arriving + leaving)
}

// The film's own book

type CoverProps = {
  /**
   * The left edge, which stays where it is while the book turns and widens to the right.
   */
  x: number
  /**
   * The foot of the book, so `BOARD` makes it stand on the shelf.
   */
  y: number
  /**
   * From 0, where just the back shows, to 1, where the cover does.
   */
  turn: number
  color: string
  children?: ReactNode
  width?: number
  height?: number
}

/** Turned to the wall it shows its back, 90 wide; turned to us, its cover. */
function Volume({ x, y, turn, color, children, width = 390, height = 540 }: CoverProps) {
  // A full turn stops at about 84°, short of a right angle, so a strip of the back some 10 pixels
  // wide remains beside the cover and the book keeps its thickness.
  const angle = (turn * Math.PI) / 2.15
  // The widths of the two sides as seen from the front. The cover is laid out at its full width
  // and then squeezed to `front`, so its children need not know about the turn; below one pixel it
  // is left out.
  const [back, front] = [90 * Math.cos(angle), width * Math.sin(angle)]
  return (
    <div style={{ position: "absolute", left: x, top: y - height, width: back + front, height }}>
      <div
        style={{ position: "absolute", width: back, height, background: color, borderRadius: 6, overflow: "hidden" }}
      >
        <div style={{ position: "absolute", inset: 0, background: "rgba(20,10,5,.2)", opacity: turn }} />
        <div
          style={{ position: "absolute", left: 0, right: 0, top: 40, height: 8, background: "rgba(255,250,235,.7)" }}
        />
        <div
          style={{ position: "absolute", left: 0, right: 0, bottom: 56, height: 8, background: "rgba(255,250,235,.7)" }}
        />
      </div>
      {front > 1 && (
        <div
          style={{
            position: "absolute",
            left: back,
            width,
            height,
            transform: `scaleX(${front / width})`,
            transformOrigin: "0 0",
            background: color,
            borderRadius: "4px 12px 12px 4px",
            boxShadow: "inset 14px 0 18px -10px rgba(0,0,0,.35)",
            overflow: "hidden",
          }}
        >
          {children}
        </div>
      )}
    </div>
  )
}

/**
 * The frame printed on the cover, which centres its content. `Title` puts a letter in it and
 * `Credits` a drawing, so the book is recognised when it comes back.
 */
const RING: CSSProperties = {
  position: "absolute",
  inset: 26,
  border: "4px solid rgba(255,250,235,.65)",
  borderRadius: 8,
  display: "flex",
  alignItems: "center",
  justifyContent: "center",
  color: CARD,
  fontWeight: 700,
}

// The shots. Everything is placed in the frame that the camera has when it stands still.

type ShotProps = { input: SceneInput; beat: number }

function Title({ input, beat }: ShotProps) {
  const { accent, muted } = input.theme
  // `landed` starts 0.4 beats early, so the fall lasts from beat 0.6 to 1.4. The squared curve
  // speeds up until the book hits the board.
  const fall = landed(beat, 1, 0.8, p => clamp(p) ** 2)
  // Starts at 1.4, the very moment the fall ends, and lifts the book by up to 14 pixels for half a
  // beat. If the fall's timing changes, this has to follow.
  const knock = Math.sin(clamp((beat - 1.4) / 0.5) * Math.PI) * 14
  const logo = txt(input, "logoChar")
  // The texts come up from 34 pixels below, half a beat apart: the product at 2.5, then the line
  // above it, the week's theme and the dates at 4. The book has finished turning by beat 2.7.
  const rise = (at: number): CSSProperties => {
    const p = landed(beat, at)
    return { opacity: p, transform: `translateY(${34 * (1 - p)}px)` }
  }
  return (
    <>
      <Volume x={285} y={mix(-40, BOARD, fall) - knock} turn={landed(beat, 2.2, 0.9, smooth)} color={accent}>
        <div style={{ ...RING, fontSize: fitted(logo, 230, 250) }}>{logo}</div>
      </Volume>
      <Line x={830} y={150} size={50} width={960} style={{ ...rise(3), color: accent, fontWeight: 700 }}>
        {txt(input, "sprintLabel")}
      </Line>
      <Line x={822} y={335} size={190} width={980} style={{ ...rise(2.5), fontWeight: 800 }}>
        {txt(input, "product")}
      </Line>
      <Line x={830} y={436} size={66} width={980} style={{ ...rise(3.5), fontWeight: 600 }}>
        {txt(input, "sprintName")}
      </Line>
      <Line x={830} y={512} size={40} width={980} style={{ ...rise(4), color: muted }}>
        {`${txt(input, "dateRange")}　${txt(input, "platform")}`}
      </Line>
    </>
  )
}

/**
 * `opacity` lets the caller hide the heading on top of its own entrance; in the overview it
 * follows the camera's zoom.
 */
type HeadingProps = ShotProps & { eyebrow: string; title: string; opacity?: number }

function Heading({ input, beat, eyebrow, title, opacity = 1 }: HeadingProps) {
  // The given opacity also feeds the shift, so a heading that fades sinks a little too. It may go
  // below 0, as at a zoom of 1.3, where the overview passes -1; CSS draws that as 0.
  const p = landed(beat, 1) * opacity
  const shown = { opacity: p, transform: `translateY(${26 * (1 - p)}px)` }
  return (
    <>
      <Line x={130} y={130} size={40} width={1660} style={{ ...shown, color: input.theme.accent, fontWeight: 700 }}>
        {eyebrow}
      </Line>
      <Line x={126} y={232} size={86} width={1660} style={{ ...shown, fontWeight: 800 }}>
        {title}
      </Line>
    </>
  )
}

/**
 * Left edges of cards 540 wide, with gaps of 40 and margins of 110. Their centres, 380, 960 and
 * 1540, are the x values in `nearCards`, so the two tables belong together.
 */
const CARDS = [110, 690, 1270]

/** Three cards are drawn out of the row of books, and each is stamped on the next bar line. */
function Overview({ input, beat }: ShotProps) {
  const { accent, muted } = input.theme
  const items = entries<{ text: string; highlight: string }>(input, "items")
  const cards = CARDS.map((x, i) => {
    // A list with fewer than three items still gives three cards, the missing ones without text.
    const { text: what = "", highlight = "" } = items[i] ?? {}
    // The cards rise at beats 2, 6 and 10, half a bar before their stamps at 4, 8 and 12. The
    // spring carries a card some 35 pixels above its place before it settles.
    const up = landed(beat, 2 + 4 * i, 0.9, spring)
    const stamp = landed(beat, 4 + 4 * i, 0.5, p => clamp(p) ** 3)
    const lines = broken(what, 8.2)
    // Both lines take the size of the one that needs the smaller, so a card doesn't mix two sizes.
    const size = Math.min(...lines.map(line => fitted(line, 56, 450)))
    // A card starts at 1000, just below the board's edge at 985, where the surrounding box cuts it
    // off completely.
    const place = { position: "absolute", left: x, top: mix(1000, 330, up), width: 540, height: 560 } as const
    return (
      <div key={x} style={{ ...place, background: CARD, borderRadius: 14, boxShadow: "0 16px 34px rgba(60,40,20,.2)" }}>
        <div
          style={{ position: "absolute", left: 0, right: 0, top: 104, height: 4, background: accent, opacity: 0.7 }}
        />
        {[206, 308].map(top => (
          <div key={top} style={{ position: "absolute", left: 0, right: 0, top, height: 2, background: "#C9D8DC" }} />
        ))}
        <div style={{ position: "absolute", left: 44, top: 22, fontSize: 58, fontWeight: 800, color: muted }}>
          {i + 1}
        </div>
        {lines.map((line, at) => (
          <Line key={at} x={44} y={184 + 102 * at} size={size} width={460} style={{ fontWeight: 700 }}>
            {line}
          </Line>
        ))}
        {stamp > 0 && (
          <div
            style={{
              position: "absolute",
              right: 34,
              top: 12,
              padding: "4px 20px 6px",
              border: `6px solid ${accent}`,
              borderRadius: 12,
              color: accent,
              background: CARD,
              fontSize: fitted(highlight, 46, 320),
              fontWeight: 800,
              whiteSpace: "pre",
              opacity: Math.min(1, 3 * stamp),
              transform: `rotate(-5deg) scale(${mix(1.9, 1, stamp)})`,
            }}
          >
            {highlight}
          </div>
        )}
      </div>
    )
  })
  // The outer box ends at -1080 + 2065 = 985, the board's edge, and so hides a card that hasn't
  // risen yet. On the other sides it reaches a whole frame further, because the camera's close
  // views show what lies outside the frame. The inner box undoes the offset, so the cards keep
  // frame coordinates.
  return (
    <div style={{ position: "absolute", left: -W, top: -H, width: 3 * W, height: H + BOARD, overflow: "hidden" }}>
      <div style={{ ...FULL, left: W, top: H }}>{cards}</div>
    </div>
  )
}

/** The camera comes near to each card in turn, and sees them all at the end. */
function nearCards(beat: number): { x: number; y: number; zoom: number } {
  // Each move takes 1.3 beats. The first one ends at 2.8, and the camera then stays until 5.5,
  // which covers the stamp at beat 4. The whole row is in view again from beat 14, before the
  // camera leaves for the next part.
  const views = [
    { at: 1.5, x: 380, y: 560, zoom: 1.3 },
    { at: 5.5, x: 960, y: 560, zoom: 1.3 },
    { at: 9.5, x: 1540, y: 560, zoom: 1.3 },
    { at: 12.7, x: W / 2, y: H / 2, zoom: 1 },
  ]
  // Each view is blended over the result of those before it, starting from the whole frame. The
  // list must therefore stay in order of time, as a later view that has been reached replaces the
  // earlier ones. No case is needed for the time between moves.
  return views.reduce(
    (now, { at, x, y, zoom }) => {
      // 0 before the move and 1 after it, so a view that is still to come changes nothing.
      const p = smooth((beat - at) / 1.3)
      return { x: mix(now.x, x, p), y: mix(now.y, y, p), zoom: mix(now.zoom, zoom, p) }
    },
    { x: W / 2, y: H / 2, zoom: 1 },
  )
}

/**
 * Bar widths in units; a gap of 1.4 units follows each bar.
 */
const BARS = [3, 1, 2, 1, 1, 3, 2, 1, 3, 1, 1, 2, 3, 1, 2, 1, 1, 2, 1, 3]

function Barcode({ x, y, width, height }: { x: number; y: number; width: number; height: number }) {
  // The widths add up to 35 and the twenty gaps to 28, so 63 units share the given width: at 230
  // pixels one unit is about 3.65. The last gap is counted too, which leaves the right edge
  // slightly empty.
  const unit = width / BARS.reduce((sum, bar) => sum + bar + 1.4, 0)
  let at = x
  return BARS.map((bar, i) => {
    // Taken before `at` moves on, since the bar starts where the previous gap ended.
    const left = at
    at += (bar + 1.4) * unit
    return <rect key={i} x={left} y={y} width={bar * unit} height={height} fill="#1B2421" />
  })
}

/** The book that is borrowed: waves under a sun, which suit many titles, and a barcode. */
function Borrowed({ input, x, y, tilt }: { input: SceneInput; x: number; y: number; tilt: number }) {
  // Drawn at one view box unit per pixel, with x and y at its upper left corner. `Demo` uses it
  // twice with the same pose, on the shelf and on the phone's screen, so the two copies have to
  // look the same.
  const title = txt(input, "bookTitle")
  return (
    <svg
      viewBox="0 0 350 480"
      style={{
        position: "absolute",
        left: x,
        top: y,
        width: 350,
        height: 480,
        rotate: `${tilt}deg`,
        overflow: "visible",
      }}
    >
      <rect x={8} y={10} width={350} height={480} rx={10} fill="rgba(50,30,15,.2)" />
      <rect width={350} height={480} rx={10} fill="#2F6F86" />
      <circle cx={236} cy={176} r={54} fill="#F3B64E" />
      {[0, 1, 2].map(i => (
        <path
          key={i}
          d={`M0 ${226 + 30 * i}q44 ${i % 2 ? 22 : -22} 88 0t88 0t88 0t86 0V${330}H0Z`}
          fill={["#4F97A8", "#3B8296", "#25586B"][i]}
        />
      ))}
      <rect y={326} width={350} height={154} rx={10} fill="#25586B" />
      <text x={26} y={72} fontSize={fitted(title, 50, 300)} fontWeight={800} fill={CARD}>
        {title}
      </text>
      <rect x={42} y={346} width={266} height={108} rx={6} fill={CARD} />
      <Barcode x={60} y={360} width={230} height={80} />
    </svg>
  )
}

/** It comes for the book, which goes between its back and its front. */
function Bag({ x, in: shown, children }: { x: number; in: number; children: ReactNode }) {
  // Comes up from 1200, below the picture, to 655. The drawing begins 90 higher and is 420 tall,
  // so its bottom then stands at 985, on the board.
  const y = mix(H + 120, BOARD - 330, shown)
  // Each piece of cloth is an SVG of its own with the same box. A single one could not have the
  // book, which is a separate element, between its layers.
  const cloth = (d: string, fill: string) => (
    <svg
      viewBox="0 0 440 420"
      style={{ position: "absolute", left: x - 40, top: y - 90, width: 440, height: 420, overflow: "visible" }}
    >
      <path d={d} fill={fill} />
    </svg>
  )
  // The order is the depth: the back and its handle, then the book, then the front and the near
  // handle. The book is drawn even while the bag is away, as it is on the scene from the
  // beginning.
  return (
    <>
      {shown > 0 && cloth("M16 90h408l16 40H0ZM130 96q0-130 90-130t90 130h-22q0-106-68-106t-68 106Z", "#B98B4E")}
      {children}
      {shown > 0 && cloth("M0 130h440l-14 272q-2 18-20 18H34q-18 0-20-18Z", "#E9B44C")}
      {shown > 0 && cloth("M120 130h22c0 120 156 120 156 0h22c0 150-200 150-200 0Z", "#B98B4E")}
    </>
  )
}

/**
 * 66 + 919 = 985, so the phone stands on the board.
 */
const PHONE = { x: 1330, y: 66, width: 452, height: 919 }
/**
 * The phone less a rim of 16, in frame coordinates: 420 × 887 at (1346, 82). What is drawn on the
 * screen counts from this corner, so positions from the frame must have it subtracted.
 */
const SCREEN = { x: PHONE.x + 16, y: PHONE.y + 16, width: PHONE.width - 32, height: PHONE.height - 32 }

function Demo({ input, beat }: ShotProps) {
  const { accent, muted, text: ink } = input.theme
  const steps = entries<string>(input, "steps")
  // The beats on which the four steps begin. The book's movements and the changes of screen are
  // written out separately below and have to be moved along with them.
  const starts = [1, 3, 6, 9]
  // A step becomes the current one 0.2 beats before its beat. Up to beat 0.8 the result is -1, so
  // none is marked; at beat 3 two have begun and the result is 1.
  const now = starts.filter(at => beat >= at - 0.2).length - 1
  const lift = landed(beat, 1, 1, spring)
  // Rises from 2.7 to 3.6 and falls again from 5.4 to 6.3. In between it is 1, and the book stands
  // still behind the phone to be scanned.
  const behind = smooth((beat - 2.7) / 0.9) - smooth((beat - 5.4) / 0.9)
  // The book's way into the bag, from beat 9.3 to 10.9, when the bag has already landed.
  const home = smooth((beat - 9.3) / 1.6)
  // At rest y is 505, which puts the foot of the 480 tall book on the board. Behind the phone x is
  // 1381, which centres its 350 pixels in the phone's 452. On its way into the bag the sine lifts
  // it in an arc of 190, and it ends at 455 + 20 = 475, leaning by -4 + 7 = 3°.
  const book = {
    // It stands over the place of the bag before that comes.
    x: mix(mix(900, PHONE.x + 51, behind), 835, smooth((beat - 8) / 0.9)),
    y: mix(505, 455, lift) - 60 * behind + 20 * home - 190 * Math.sin(home * Math.PI),
    tilt: mix(0, -4, lift) * (1 - behind) + 7 * home,
  }
  const heading = landed(beat, 1)
  return (
    <>
      <Line x={130} y={148} size={40} width={620} style={{ opacity: heading, color: accent, fontWeight: 700 }}>
        {txt(input, "demoRef")}
      </Line>
      <Line x={126} y={250} size={84} width={1060} style={{ opacity: heading, fontWeight: 800 }}>
        {txt(input, "demoLabel")}
      </Line>
      {steps.slice(0, 4).map((step, i) => {
        // The current step has the accent colour and a badge that shrinks from 1.25 to its normal
        // size. Steps before it get a tick, and those to come stay pale because their `p` is still
        // 0.
        const active = i === now
        const p = landed(beat, starts[i], 0.5)
        const top = 330 + 92 * i
        return (
          <div key={i} style={{ opacity: mix(0.42, 1, p) }}>
            <div
              style={{
                position: "absolute",
                left: 130,
                top,
                width: 62,
                height: 62,
                borderRadius: 31,
                background: active ? accent : p > 0 ? ink : muted,
                color: CARD,
                fontSize: 34,
                fontWeight: 800,
                lineHeight: "62px",
                textAlign: "center",
                scale: String(active ? mix(1.25, 1, out((beat - starts[i]) / 0.6)) : 1),
              }}
            >
              {i < now ? "✓" : i + 1}
            </div>
            <Line x={216} y={top + 46} size={48} width={600} style={{ fontWeight: active ? 800 : 600 }}>
              {step}
            </Line>
          </div>
        )
      })}
      <Bag x={830} in={landed(beat, 9, 0.8, spring)}>
        <Borrowed input={input} {...book} />
      </Bag>
      <div
        style={{
          position: "absolute",
          left: PHONE.x,
          top: PHONE.y,
          width: PHONE.width,
          height: PHONE.height,
          borderRadius: 58,
          background: "#1B2421",
          boxShadow: "0 24px 50px rgba(50,30,15,.3)",
        }}
      />
      <div
        style={{
          position: "absolute",
          left: SCREEN.x,
          top: SCREEN.y,
          width: SCREEN.width,
          height: SCREEN.height,
          borderRadius: 44,
          background: CARD,
          overflow: "hidden",
        }}
      >
        {beat < 5.6 ? (
          <Scanner input={input} beat={beat}>
            <Borrowed input={input} x={book.x - SCREEN.x} y={book.y - SCREEN.y} tilt={book.tilt} />
          </Scanner>
        ) : beat < 8.8 ? (
          <Confirm input={input} beat={beat} />
        ) : (
          <Done input={input} beat={beat} />
        )}
      </div>
    </>
  )
}

/** The phone looks through itself: what lies behind it is on its screen. */
function Scanner({ input, beat, children }: ShotProps & { children: ReactNode }) {
  // From here the corners turn green and the laser is gone. `Demo` keeps this screen until beat
  // 5.6, so the result can be seen for a whole beat.
  const found = beat > 4.6
  // Swings between 650 and 770, within the corners of the viewfinder, and passes the centre on the
  // beat.
  const laser = 710 + 60 * Math.sin(beat * Math.PI)
  const color = found ? "#5FD08A" : CARD
  // The layers must stay in this order: the first one covers the phone's screen, on it comes the
  // copy of the book, then a veil that darkens both, and on top the viewfinder and the hint.
  return (
    <>
      <div style={{ position: "absolute", inset: 0, background: "#CDBB9C" }} />
      {children}
      <div style={{ position: "absolute", inset: 0, background: "rgba(15,25,22,.25)" }} />
      <svg viewBox={`0 0 ${SCREEN.width} ${SCREEN.height}`} style={{ position: "absolute", inset: 0 }}>
        <path
          d="M50 660v-26q0-16 16-16h40M314 618h40q16 0 16 16v26M370 766v26q0 16-16 16h-40M106 808h-40q-16 0-16-16v-26"
          fill="none"
          stroke={color}
          strokeWidth={9}
          strokeLinecap="round"
        />
        {!found && <rect x={64} y={laser} width={292} height={6} rx={3} fill={input.theme.accent} />}
      </svg>
      <Centred y={150} size={34} color={CARD}>
        {txt(input, "scanHint")}
      </Centred>
    </>
  )
}

/**
 * For texts on the phone: y counts from the top of the screen, not of the frame, and 24 pixels
 * stay free on either side.
 */
function Centred({ y, size, color, children }: { y: number; size: number; color: string; children: string }) {
  return (
    <Line x={24} y={y} size={size} width={SCREEN.width - 48} style={{ color, textAlign: "center", fontWeight: 700 }}>
      {children}
    </Line>
  )
}

function Confirm({ input, beat }: ShotProps) {
  const { accent, muted, text: ink } = input.theme
  // With its lead of 0.4 beats this starts at 5.6, exactly when `Demo` switches to this screen, so
  // the whole of the movement is seen.
  const up = landed(beat, 6, 0.7)
  // The button shrinks to 0.94 and is back at full size by beat 8.5, before the screen changes at
  // 8.8.
  const press = beat > 8 ? 1 - 0.06 * Math.sin(clamp((beat - 8) / 0.5) * Math.PI) : 1
  // The spot of the finger starts 0.2 beats before the button gives way and ends together with it.
  // It grows around (210, 742), the button's centre, and fades; at 0 and at 1 it isn't drawn.
  const touch = clamp((beat - 7.8) / 0.7)
  return (
    <div style={{ position: "absolute", inset: 0, transform: `translateY(${260 * (1 - up)}px)`, opacity: up }}>
      <svg viewBox="0 0 350 326" style={{ position: "absolute", left: 85, top: 96, width: 250, height: 233 }}>
        <rect width={350} height={326} rx={14} fill="#2F6F86" />
        <circle cx={236} cy={130} r={54} fill="#F3B64E" />
        <path d="M0 200q44-22 88 0t88 0t88 0t86 0V312q0 14-14 14H14q-14 0-14-14Z" fill="#25586B" />
      </svg>
      <Centred y={410} size={48} color={ink}>
        {txt(input, "bookTitle")}
      </Centred>
      <Centred y={472} size={32} color={muted}>
        {txt(input, "bookShelf")}
      </Centred>
      <Centred y={526} size={32} color={muted}>
        {txt(input, "bookStock")}
      </Centred>
      <Centred y={650} size={30} color={ink}>
        {txt(input, "loanTerm")}
      </Centred>
      <div
        style={{
          position: "absolute",
          left: 36,
          right: 36,
          top: 690,
          height: 104,
          borderRadius: 52,
          background: accent,
          scale: String(press),
        }}
      />
      <Centred y={756} size={42} color={CARD}>
        {txt(input, "confirmText")}
      </Centred>
      {touch > 0 && touch < 1 && (
        <div
          style={{
            position: "absolute",
            left: 210 - 60 * touch,
            top: 742 - 60 * touch,
            width: 120 * touch,
            height: 120 * touch,
            borderRadius: "50%",
            background: "rgba(255,255,255,.6)",
            opacity: 1 - touch,
          }}
        />
      )}
    </div>
  )
}

function Done({ input, beat }: ShotProps) {
  const { muted, text: ink } = input.theme
  // This begins at beat 8.6, before the screen appears at 8.8, so the disc is already near its
  // full size in the first picture rather than growing from nothing.
  const ring = landed(beat, 9, 0.6, spring)
  // Starts on beat 9 and uncovers the tick. The path's length is declared as 1, so one dash covers
  // it and the offset 1 - check hides the rest, whatever its real length.
  const check = out((beat - 9) / 0.6)
  return (
    <>
      <svg
        viewBox="0 0 200 200"
        style={{ position: "absolute", left: 90, top: 190, width: 240, height: 240, scale: String(ring) }}
      >
        <circle cx={100} cy={100} r={96} fill="#3F9A68" />
        <path
          d="M56 104l30 30 60-66"
          fill="none"
          stroke={CARD}
          strokeWidth={17}
          strokeLinecap="round"
          strokeLinejoin="round"
          pathLength={1}
          strokeDasharray={1}
          strokeDashoffset={1 - check}
        />
      </svg>
      <Centred y={540} size={66} color={ink}>
        {txt(input, "successText")}
      </Centred>
      <Centred y={622} size={40} color={ink}>
        {txt(input, "dueText")}
      </Centred>
      <Centred y={690} size={32} color={muted}>
        {txt(input, "loanNote")}
      </Centred>
    </>
  )
}

/**
 * `value` is a number in the storyboard and a string in the param's defaults, so `Stats` converts
 * it before use.
 */
type Stat = { value: number | string; unit: string; label: string }

/** Each number is counted in books. A share fills a row of twenty. */
function Stats({ input, beat }: ShotProps) {
  const { accent, muted } = input.theme
  return entries<Stat>(input, "stats")
    .slice(0, 3)
    .map(({ value, unit = "", label = "" }, i) => {
      // Text that isn't a number, and anything below zero, counts as 0.
      const target = Math.max(0, Math.round(Number(value) || 0))
      // The three numbers count one after another, from beat 1 to 3, 3 to 5 and 5 to 7. So the
      // last one stands still before the books hop at beat 8.
      const counted = out((beat - 1 - 2 * i) / 2)
      const shown = Math.round(target * counted)
      const share = unit.trim() === "%"
      // A share has 20 places of 5 % each; any other number gets one book per unit. The lower
      // limit of 1 keeps the width below from dividing by zero, and with the upper one a number
      // above 40 still counts to its full value beside 40 books.
      const slots = share ? 20 : clamp(target, 1, 40)
      const width = Math.min(96, 500 / slots)
      const left = 130 + 590 * i
      // Based on the final number, not on the one shown, so the type keeps its size when a second
      // digit appears. The unit is set at 0.42 of the size and is counted accordingly.
      const size = Math.min(230, 490 / (ems(String(target)) + 0.42 * ems(unit)))
      // Made anew for every picture from a fixed seed, so that the books keep their colours and
      // heights from frame to frame.
      const random = seeded(50 + i)
      return (
        <div key={i} style={{ opacity: landed(beat, 1 + 2 * i, 0.5) }}>
          <div
            style={{
              position: "absolute",
              left,
              top: 275,
              fontSize: size,
              fontWeight: 800,
              lineHeight: 1.2,
              whiteSpace: "pre",
              fontVariantNumeric: "tabular-nums",
            }}
          >
            {shown}
            <span style={{ fontSize: 0.42 * size, color: accent, marginLeft: 10 }}>{unit}</span>
          </div>
          <Line x={left + 4} y={610} size={48} width={500} style={{ fontWeight: 700, color: muted }}>
            {label}
          </Line>
          <svg viewBox={`0 0 ${W} ${H}`} style={FULL}>
            {Array.from({ length: slots }, (_, at) => {
              // Both are drawn for each place, whether used or not, so that `tone` and `tall` stay
              // in step along the row.
              const [tone, tall] = [random(), random()]
              const height = share ? 250 : 200 + 90 * tall
              // A wave from left to right: the delay grows with the distance from the left edge,
              // by 0.4 beats per 600 pixels, and runs on through all three groups. Each book jumps
              // 22 pixels within half a beat.
              const hop = -22 * Math.sin(clamp((beat - 8 - (0.02 * (left + at * width)) / 30) / 0.5) * Math.PI)
              const x = left + at * width
              // How far this place is filled. A share of 96 % makes 19.2 places: nineteen are full
              // and the last has 0.2. It follows the rounded number, so it agrees with the digits,
              // while the counted books use the unrounded one and grow smoothly.
              const full = share ? clamp((shown / 100) * slots - at) : clamp(target * counted - at)
              const color = share ? accent : SPINES[Math.floor(tone * SPINES.length)]
              // Scaling alone would pull a book towards the top of the picture. The shift by BOARD
              // × (1 - scale) cancels this at the foot, so it grows upwards from the board.
              return (
                <g key={at} transform={`translate(0 ${hop})`}>
                  {share && (
                    <rect
                      x={x + 2}
                      y={BOARD - height}
                      width={width - 4}
                      height={height}
                      rx={4}
                      fill="rgba(60,40,25,.16)"
                    />
                  )}
                  {share ? (
                    <rect
                      x={x + 2}
                      y={BOARD - height * full}
                      width={width - 4}
                      height={height * full}
                      rx={4}
                      fill={color}
                    />
                  ) : (
                    <g transform={`translate(0 ${BOARD * (1 - out(full))}) scale(1 ${out(full)})`}>
                      <Spine x={x} width={width} height={height} color={color} bands={1} />
                    </g>
                  )}
                </g>
              )
            })}
          </svg>
        </div>
      )
    })
}

/** The film's book goes back to its place. */
function Credits({ input, beat }: ShotProps) {
  const { accent } = input.theme
  // Turns from cover to back between beats 2.9 and 3.9, because the gap in the shelf is 90 wide,
  // just enough for the back.
  const turn = 1 - smooth((beat - 2.9) / 1)
  // Moves the book to 1430, which is the left edge of the last part's bare place: 960 + 470. The
  // value and the entry in `PARTS` must agree.
  const home = landed(beat, 4, 0.7, smooth)
  // Until this starts at beat 3.8 the foot is at 555, above the tallest books, whose tops reach
  // 565. The fall speeds up and ends at 4.3, together with the move sideways.
  const drop = landed(beat, 4.2, 0.5, p => clamp(p) ** 2)
  const product = landed(beat, 5)
  const name = txt(input, "product")
  return (
    <>
      <Line x={130} y={150} size={76} width={1100} style={{ opacity: landed(beat, 1), fontWeight: 800 }}>
        {txt(input, "creditsTitle")}
      </Line>
      {entries<{ category: string; names: string }>(input, "credits")
        .slice(0, 3)
        .map(({ category = "", names = "" }, i) => {
          // The rows follow each other by half a beat, at 1.5, 2 and 2.5, and slide in from the
          // left.
          const p = landed(beat, 1.5 + 0.5 * i)
          const shown = { opacity: p, transform: `translateX(${-40 * (1 - p)}px)` }
          const y = 270 + 96 * i
          return (
            <div key={i}>
              <Line x={134} y={y} size={38} width={180} style={{ ...shown, color: accent, fontWeight: 700 }}>
                {category}
              </Line>
              <Line x={330} y={y + 3} size={50} width={860} style={{ ...shown, fontWeight: 700 }}>
                {names}
              </Line>
            </div>
          )
        })}
      <Volume
        x={mix(1290, 1430, home)}
        y={mix(BOARD - 430, BOARD, drop)}
        turn={turn}
        color={accent}
        height={470}
        width={340}
      >
        <div style={RING}>
          <svg viewBox="0 0 100 100" width={150}>
            <path d="M28 8h44v84L50 70 28 92Z" fill={CARD} />
          </svg>
        </div>
      </Volume>
      <Line
        x={1240}
        y={440}
        size={110}
        width={470}
        style={{
          opacity: product,
          transform: `translateY(${30 * (1 - product)}px)`,
          textAlign: "center",
          fontWeight: 800,
          color: accent,
        }}
      >
        {name}
      </Line>
    </>
  )
}

/**
 * The part of the shelf for each value of `shot`. Shots 3 and 4 share part 3, which is why later
 * values differ by one from their part.
 */
const SHOTS = [0, 1, 2, 3, 3, 4]

export default function SprintReview(input: SceneInput) {
  const shot = clamp(Math.round(num(input, "shot")), 0, SHOTS.length - 1)
  const part = SHOTS[shot]
  // Shot 4 shows the numbers at rest: at beat 99 the entrances, the counting and the hop are long
  // over, so the same drawing code serves both.
  const beat = shot === 4 ? 99 : beatOf(input)
  const way = onTheWay(input, part)
  // The frame's left edge along the shelf. It equals part × STEP while the camera stands still.
  const left = part * STEP + way
  // Fits the whole frame into the given size without distortion; the next line centres it. What is
  // left over at the sides shows the outer background.
  const fit = Math.min(input.width / W, input.height / H)
  const place = `translate(${(input.width - W * fit) / 2}px, ${(input.height - H * fit) / 2}px) scale(${fit})`
  const ground = `linear-gradient(${input.theme.background}, #EADCC4)`
  const of = { input, beat }
  const near = part === 1 ? nearCards(beat) : { x: W / 2, y: H / 2, zoom: 1 }
  // Moves the point (near.x, near.y) to the middle of the frame. For the first card that is 960 -
  // 380 × 1.3 = 466 across and 540 - 560 × 1.3 = -188 down; with the whole frame in view both are
  // 0.
  const camera = `translate(${W / 2 - near.x * near.zoom}px, ${H / 2 - near.y * near.zoom}px) scale(${near.zoom})`
  // The shot's content moves with the shelf, at the same speed. At a cut `way` is half a step, a
  // whole frame, so the content is out of the picture when the scenes change.
  const moved: CSSProperties = { ...FULL, transform: `translateX(${-way}px)` }
  const type = { color: input.theme.text, fontFamily: input.fonts.text }
  // Painting order matters here. The wall lies outside the camera's zoom, as it is far away. The
  // overview comes before the shelf, so the books cover the lower edges of its cards; the other
  // shots come after it and stand in front.
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: "#EADCC4", ...type }}>
      <div style={{ ...FULL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>
        <Wall left={left} ground={ground} />
        <div style={{ ...FULL, transform: camera, transformOrigin: "0 0" }}>
          {part === 1 && (
            <div style={moved}>
              <Heading
                {...of}
                eyebrow={txt(input, "overviewEyebrow")}
                title={txt(input, "overviewTitle")}
                opacity={1 - (near.zoom - 1) / 0.15}
              />
              <Overview {...of} />
            </div>
          )}
          <div style={{ ...FULL, transform: `translateX(${-left}px)` }}>
            <Shelf left={left} />
          </div>
          <div style={moved}>
            {part === 0 && <Title {...of} />}
            {part === 2 && <Demo {...of} />}
            {part === 3 && (
              <>
                <Heading {...of} eyebrow={txt(input, "summaryEyebrow")} title={txt(input, "summaryTitle")} />
                <Stats {...of} />
              </>
            )}
            {part === 4 && <Credits {...of} />}
          </div>
        </div>
      </div>
    </div>
  )
}
