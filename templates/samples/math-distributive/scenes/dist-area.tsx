// Where the law comes from: a rectangle that is cut in two, its letters, and what the usual mistake leaves out.

export const meta = {
  title: "用面积看懂乘法分配律",
  description: "一个长方形沿格线剪成橙色和蓝色两块，两块的面积加起来还是原来那么多。公共的因数是紫色。",
  params: {
    part: "这一幕讲什么：hook（提问和片名）、area（剪开长方形）、letters（换成字母）、mistake（常见错误）",
    aColor: { label: "第一个加数的颜色", type: "color", default: "#ec7a1c", help: "每一幕都用同一个颜色" },
    bColor: { label: "第二个加数的颜色", type: "color", default: "#2f7bd6", help: "每一幕都用同一个颜色" },

    hookX: { label: "一个因数", type: "number", default: 38, min: 2, max: 999, step: 1, group: "提问" },
    hookY: { label: "要拆开的数", type: "number", default: 101, min: 2, max: 9999, step: 1, group: "提问" },
    title: { label: "片名", type: "text", default: "乘法分配律", maxLength: 10, group: "提问" },
    subtitle: { label: "副标题", type: "text", default: "拆开来乘，又快又准", maxLength: 24, group: "提问" },
    noColumnLabel: { label: "不列竖式", type: "text", default: "不列竖式", maxLength: 8, group: "提问" },
    timerSecs: { label: "倒数几秒", type: "number", default: 3, min: 1, max: 9, step: 1, group: "提问" },
    timerLabel: { label: "倒数说明", type: "text", default: "三秒", maxLength: 6, group: "提问" },
    columnCue: { label: "竖式卡点词", type: "text", default: "不列竖式", maxLength: 8, group: "提问" },
    timerCue: { label: "倒数卡点词", type: "text", default: "三秒", maxLength: 8, group: "提问" },
    titleCue: { label: "片名卡点词", type: "text", default: "乘法分配律", maxLength: 8, group: "提问" },

    areaChip: { label: "小标签", type: "text", default: "数格子", maxLength: 8, group: "剪开长方形" },
    a: {
      label: "左边几列",
      type: "number",
      default: 4,
      min: 1,
      max: 9,
      step: 1,
      help: "左右合起来最好不超过 12",
      group: "剪开长方形",
    },
    b: { label: "右边几列", type: "number", default: 3, min: 1, max: 9, step: 1, group: "剪开长方形" },
    c: { label: "几行", type: "number", default: 5, min: 1, max: 8, step: 1, group: "剪开长方形" },
    sideLabel: {
      label: "长和宽",
      type: "list",
      default: ["长", "宽"],
      min: 2,
      max: 2,
      maxLength: 3,
      group: "剪开长方形",
    },
    braceCue: { label: "长卡点词", type: "text", default: "四加三", maxLength: 8, group: "剪开长方形" },
    heightCue: { label: "宽卡点词", type: "text", default: "宽是五", maxLength: 8, group: "剪开长方形" },
    mergeCue: { label: "合并卡点词", type: "text", default: "七乘五", maxLength: 8, group: "剪开长方形" },
    totalCue: { label: "总数卡点词", type: "text", default: "三十五", maxLength: 8, group: "剪开长方形" },
    leftCue: { label: "左块卡点词", type: "text", default: "四乘五", maxLength: 8, group: "剪开长方形" },
    rightCue: { label: "右块卡点词", type: "text", default: "三乘五", maxLength: 8, group: "剪开长方形" },
    sumCue: { label: "相加卡点词", type: "text", default: "加起来", maxLength: 8, group: "剪开长方形" },
    equalCue: { label: "合拢卡点词", type: "text", default: "还是", maxLength: 8, group: "剪开长方形" },

    lettersChip: { label: "小标签", type: "text", default: "换成字母", maxLength: 8, group: "字母" },
    letters: {
      label: "三个字母",
      type: "list",
      default: ["a", "b", "c"],
      min: 3,
      max: 3,
      maxLength: 1,
      help: "小写字母，小结里用同样的",
      group: "字母",
    },
    ruleTitle: { label: "定律名", type: "text", default: "乘法分配律", maxLength: 10, group: "字母" },
    ruleText: {
      label: "定律",
      type: "text",
      default: "两个数的和乘一个数，可以把它们分别乘这个数，再相加。",
      maxLength: 40,
      group: "字母",
    },
    lettersCue: { label: "字母卡点词", type: "text", default: "换成字母", maxLength: 8, group: "字母" },
    topCue: { label: "左式卡点词", type: "text", default: "先加再乘", maxLength: 8, group: "字母" },
    equalsCue: { label: "右式卡点词", type: "text", default: "分别乘", maxLength: 8, group: "字母" },
    ruleCue: { label: "定律卡点词", type: "text", default: "每个数", maxLength: 8, group: "字母" },

    mistakeChip: { label: "小标签", type: "text", default: "小心", maxLength: 8, group: "常见错误" },
    ma: { label: "第一个加数", type: "number", default: 4, min: 1, max: 8, step: 1, group: "常见错误" },
    mb: { label: "第二个加数", type: "number", default: 3, min: 1, max: 8, step: 1, group: "常见错误" },
    mc: { label: "乘几", type: "number", default: 5, min: 2, max: 7, step: 1, group: "常见错误" },
    missLabel: {
      label: "少了几格",
      type: "text",
      default: "少了 {n} 格",
      maxLength: 12,
      help: "{n} 是算出来的格数",
      group: "常见错误",
    },
    onceLabel: { label: "只加一次", type: "text", default: "只加了一次", maxLength: 8, group: "常见错误" },
    wrongCue: { label: "对比卡点词", type: "text", default: "忘了括号", maxLength: 8, group: "常见错误" },
    mulFirstCue: { label: "错误卡点词", type: "text", default: "先算", maxLength: 8, group: "常见错误" },
    wrongValCue: { label: "错误结果卡点词", type: "text", default: "十九", maxLength: 8, group: "常见错误" },
    onceCue: { label: "一次卡点词", type: "text", default: "只加了一次", maxLength: 8, group: "常见错误" },
    missCue: { label: "缺格卡点词", type: "text", default: "少了", maxLength: 8, group: "常见错误" },
    eachCue: { label: "分别乘卡点词", type: "text", default: "都要乘", maxLength: 8, group: "常见错误" },
  },
}

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneComponent, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Every coordinate and size below is given on this stage of W by H units, whatever the real frame
 * measures; intoFrame does the only conversion to frame pixels, so scene code can use plain
 * numbers such as x = 960 for the middle.
 */
const W = 1920
const H = 1080

/** For figures and letters that stand for numbers. The last name is there for Linux. */
const SERIF = '"Times New Roman", Times, "Noto Serif", Georgia, "DejaVu Serif", serif'

/** The colours of a frame: `bg` and `text`, and one for each role letter of a formula. */
type Colors = { bg: string; text: string } & Record<string, string>

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Starts fast and slows into its end: half the time already gives 0.875. The clamp makes it 0
 * before the start and 1 after the end, so callers can pass raw time differences, negative ones
 * included.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not limit p itself. The callers hand in an eased value that already lies between 0 and 1; a
 * raw time ratio here would run past b.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/**
 * Slow at both ends: the first half is 4p³ and the second is its mirror image, so 0.25 gives
 * 0.0625, 0.75 gives 0.9375, and the halves meet at 0.5. Camera moves and gliding shapes use it
 * because they both leave and reach a resting place.
 */
function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** Goes 8 % too far, and comes back. */
function back(v: number): number {
  // `left` runs from -1 to 0, which makes the result 0 at the start and 1 at the end. The peak is
  // at left = -0.4, that is v = 0.6, where 1 - 0.16 + 0.24 = 1.08. Change one factor alone and the
  // start is no longer 0.
  const left = clamp(v) - 1
  return 1 + 2.5 * left ** 3 + 1.5 * left ** 2
}

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // One sentence with word entries is enough to take the cue times as they are. Without any, the
  // found times are moved on by the lag between the start of a recording and its first sound.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // Seconds at which a phrase is spoken. An empty phrase is not looked up at all, so clearing a
    // cue param selects the fallback, and the fallback gets no lag because it is already a time in
    // the scene. `occurrence` is handed on to the lookup for phrases that come more than once.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // Unlike `at`, this adds the lag whether or not there are word entries, because a sentence's
    // start marks its recording and not its first sound. A scene with fewer sentences gets the
    // fallback unchanged.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string counts as a given text and stays empty, so a label can be blanked on purpose.
  // Anything that is not a string, a number included, is replaced by the default from `meta`.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): string[] {
  // The param comes first and the default second, and the first list with entries wins. An empty
  // list therefore counts as not given, whereas txt accepts an empty string. The result is empty
  // only when neither list has entries, which is why callers still write `?? ""` for an entry.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return (lists.find(one => one.length) ?? []).map(String)
}

/**
 * Tries the param, then the default, then 0. Numbers written as text pass, so "38" gives 38; text
 * that is no number turns into NaN and the search moves on to the default.
 */
function num({ params }: SceneInput, key: string): number {
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/** A whole number from `lo` to `hi`. */
const int = (props: SceneInput, key: string, lo: number, hi: number) => clamp(Math.round(num(props, key)), lo, hi)

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  // hasOwn keeps names that every object inherits, such as "toString", from being taken for a
  // scene. A missing param becomes the text "undefined", which is no key either, so it also leads
  // to the first entry; the order of `parts` thus decides the fallback.
  const asked = String(input.params.part)
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

/**
 * Reads the defaults from `meta` so that each value is written down once and the editor and the
 * scene agree. `part` is a plain string there and has no `default`, hence the optional steps,
 * which then yield undefined.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
/**
 * Objects and arrays are turned away first because Number([5]) would be 5, and a list would slip
 * through as a number. null passes this test and counts as 0.
 */
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// Colours

function rgba(color: string, alpha: number): string {
  // Only hex colours can be taken apart: "#2f7bd6" with 0.1 becomes "rgba(47,123,214,0.1)". A
  // colour in any other notation comes back unchanged, without the alpha.
  const channels = channelsOf(color)
  return channels ? `rgba(${channels.join()},${alpha})` : color
}

function channelsOf(color: string): number[] | undefined {
  // Accepts three or six hex digits in either case, with space around them. Short colours are
  // doubled digit by digit before they are split, so "#fa0" is read as ffaa00 and gives 255, 170,
  // 0. No match leaves `digits` undefined, and the optional steps carry that through to the
  // result.
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  const pairs = (digits?.length === 3 ? digits.replace(/./g, "$&$&") : digits)?.match(/../g)
  return pairs?.map(pair => Number.parseInt(pair, 16))
}

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio keeps the whole stage visible, and what is left over is halved to centre it.
  // In a frame of 1080 × 1920 the fit is 0.5625, the stage is 607.5 high, and it moves down by
  // 656.25. The origin has to be the top left corner, since the offsets are reckoned from there.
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
  // The outer box covers the entire frame, so the strips beside a scaled stage have the background
  // colour too. The inner box clips at the edge of the stage, which keeps shapes that slide or
  // zoom outwards out of those strips.
  return (
    <div style={{ position: "absolute", inset: 0, background: bg, color, fontFamily: input.fonts.text }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        {ground}
        <div style={{ ...FILL, opacity }}>{children}</div>
      </div>
    </div>
  )
}

/**
 * The viewBox has the same size as the box itself, so one SVG unit is one stage unit. That lets a
 * scene lay HTML text over its drawing and place both by the same coordinates.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** What the camera has in the middle of the picture, above the captions, and how near it is. */
type View = { x: number; y: number; zoom: number }

/**
 * At zoom 1 this view gives a shift of 0 and a scale of 1, so the camera changes nothing. Its y
 * lies above the stage's own middle at 540, and every other view is brought to this point as well.
 */
const WHOLE: View = { x: W / 2, y: 460, zoom: 1 }

/** The transform of all that the camera sees: it stands at the first view, and takes a way to each further one. */
function camera(t: number, first: View, ...ways: readonly (readonly [at: number, view: View, seconds?: number])[]) {
  // Each way starts from wherever the earlier ones have led by now, so they have to be listed in
  // order of time. One that has not begun has p = 0 and changes nothing; one that is over has p =
  // 1 and replaces the earlier view completely.
  let { x, y, zoom } = first
  for (const [at, view, seconds = 1.2] of ways) {
    const p = inOut((t - at) / seconds)
    x = mix(x, view.x, p)
    y = mix(y, view.y, p)
    zoom = mix(zoom, view.zoom, p)
  }
  // The scale acts first and the shift second: a point at x lands on x × zoom + 960 - x × zoom =
  // 960. So whatever the view looks at ends up at WHOLE, however near the camera is.
  return `translate(${WHOLE.x - x * zoom} ${WHOLE.y - y * zoom}) scale(${zoom})`
}

function Paper({ grid, opacity = 1 }: { grid: string; opacity?: number }) {
  // Every fourth line is heavier, which gives large squares of 192 units. The 41 upright lines run
  // from 0 to 1920, so both side edges have one; the 23 level lines end at 1056, the last multiple
  // of 48 on the stage.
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
  // An estimate, so nothing has to be measured in the page. The default "少了 16 格" counts 3 wide
  // characters and 4 narrow ones, 5.24 in all; a room of 236 would allow a size of 45, so 44
  // stays. Empty text divides by 0, which gives Infinity and leaves the size as asked. Letter
  // spacing is not counted.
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

/**
 * `y` is the baseline, so a caller that wants the text centred on a point adds about 0.36 of the
 * size to it. The child has to be one single string because fitted counts its characters. With a
 * halo, the stroke is painted under the fill and therefore does not eat into the letters.
 */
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
  // Spreading the string splits it by code points, so a character made of two UTF-16 units is not
  // torn apart.
  const chars = [...text]
  return chars.map((char, i) => {
    // The whole run is divided into length + 3 steps, and each character takes one step after the
    // one before it. With 5 characters there are 8 steps: the first arrives by p = 0.125 and the
    // last between 0.5 and 0.625. The spans are inline-block because a transform has no effect on
    // plain inline text, and a normal space would collapse inside one, hence the no-break space.
    const q = clamp(p * (chars.length + 3) - i)
    const arrival = { opacity: sm(q), transform: `translateY(${(1 - out3(q)) * 16}px)` }
    return (
      <span key={i} style={{ display: "inline-block", ...arrival }}>
        {char === " " ? "\u00a0" : char}
      </span>
    )
  })
}

/** The label in a scene's corner. */
function Chip({
  text,
  color,
  p = 1,
  x = 100,
  y = 64,
}: {
  text: string
  color: string
  p?: number
  x?: number
  y?: number
}) {
  // A character takes 36 units of type and 2 of spacing, and 32 units stay free on each side:
  // three characters give 178. This reckons with square characters, so Latin text leaves more
  // room. If the label's size or spacing changes, the 38 has to change too.
  const width = 38 * [...text].length + 64
  return (
    <g opacity={clamp(p)} transform={`translate(${x - (1 - clamp(p)) * 30} ${y})`}>
      <rect width={width} height={66} rx={14} fill={rgba(color, 0.1)} stroke={color} strokeWidth={3} />
      <Label x={width / 2} y={45} size={36} anchor="middle" weight={800} spacing={2} color={color}>
        {text}
      </Label>
    </g>
  )
}

// Marks

type SpanProps = { x1: number; y1: number; x2: number; y2: number; color: string; p?: number; width?: number }

/** A curly brace along a line. Drawn from left to right with side 1, it bulges downwards. */
function Brace({ x1, y1, x2, y2, color, p = 1, width = 5, side = 1 }: SpanProps & { side?: 1 | -1 }) {
  // Callers pass raw time ratios, which are negative before the beat, so the mark is left out
  // until there is something to draw. Past 1 the excess is cut off by `drawn`. The two ends must
  // not coincide, since the direction below is divided by their distance.
  if (p <= 0.005) return null
  const length = Math.hypot(x2 - x1, y2 - y1)
  const [ux, uy] = [(x2 - x1) / length, (y2 - y1) / length]
  // The radius of the bends. A short brace gets a fifth of its length, so the straight pieces
  // between the bends keep a positive length: at length 50 the radius is 10 and each piece runs
  // from 10 to 15 on its half.
  const d = Math.min(18, length / 5)
  // Turns a distance along the line and a distance away from it into a point. Away means a quarter
  // turn from the drawing direction: downwards for a line to the right, and to the right for a
  // line going up. The scenes draw their upright braces from bottom to top with side -1, which
  // makes them bulge to the left.
  const point = (along: number, off: number) => {
    const out = off * side
    return `${(x1 + along * ux - out * uy).toFixed(1)} ${(y1 + along * uy + out * ux).toFixed(1)}`
  }
  const middle = length / 2
  // Two mirrored halves that meet in the tip, which stands 2d away from the line, at most 36
  // units. Numbers set above a brace have to clear that depth. It is one continuous path, so
  // `drawn` can reveal it from its first end to its last.
  const path = [
    `M${point(0, 0)}Q${point(0, d)} ${point(d, d)}L${point(middle - d, d)}`,
    `Q${point(middle, d)} ${point(middle, 2 * d)}Q${point(middle, d)} ${point(middle + d, d)}`,
    `L${point(length - d, d)}Q${point(length, d)} ${point(length, 0)}`,
  ]
  return <path d={path.join("")} {...stroked(color, width)} {...drawn(p)} />
}

type ArrowProps = SpanProps & { head?: number; dash?: string }

function Arrow({ x1, y1, x2, y2, color, p = 1, width = 5, head = 18, dash }: ArrowProps) {
  if (p <= 0.005) return null
  // The tip travels along the line while the head is already complete, so the arrow grows instead
  // of being uncovered. The direction of the head comes from the two fixed ends, not from the
  // moving tip, and so it is steady even when the line has hardly any length.
  const [x, y] = [mix(x1, x2, out3(p)), mix(y1, y2, out3(p))]
  const backwards = Math.atan2(y1 - y2, x1 - x2)
  const barb = (turn: number) => `${x + head * Math.cos(backwards + turn)} ${y + head * Math.sin(backwards + turn)}`
  return (
    <g {...stroked(color, width)}>
      <line x1={x1} y1={y1} x2={x} y2={y} strokeDasharray={dash} />
      <path d={`M${barb(0.5)}L${x} ${y}L${barb(-0.5)}`} />
    </g>
  )
}

/**
 * `as const` keeps "round" a literal type, which the SVG attributes ask for, where a plain string
 * would be refused. Fill is off because these props go on open paths, which would otherwise be
 * filled with black.
 */
const stroked = (stroke: string, strokeWidth: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/** Draws a path only up to p. */
const drawn = (p: number) => ({ pathLength: 1, strokeDasharray: `${clamp(p)} 1`, opacity: p > 0.005 ? 1 : 0 })

// Formulas. "^a" before a token gives it the colour of the role a.

type Kind = "num" | "let" | "han" | "par" | "q" | "sp" | "op"
/**
 * `w` and `cx` are in the units of the formula's size, and `cx` is the middle of the token. `role`
 * is the letter after "^", or empty when there is none.
 */
type Token = { s: string; role: string; kind: Kind; w: number; cx: number }

/** Widths in em; of a `num`, `han` and `sp` for each character. */
const ADVANCE: Record<Kind, number> = { num: 0.61, let: 0.6, han: 1, par: 0.42, q: 0.56, sp: 0.28, op: 0.86 }

/**
 * Each match is one token with exactly one named group filled, and layoutF reads its kind from
 * that group's name. Digits and Chinese text are taken in runs, letters one at a time: "^aa" is
 * the letter a in role a. Characters that fit no group, capitals for instance, are passed over
 * without an error. matchAll needs the g flag and throws without it.
 */
const TOKEN =
  /(?:\^([a-z]))?(?:(?<num>\d+(?:\.\d+)?)|(?<let>[a-z])|(?<han>[\u4e00-\u9fff：，、。；！]+)|(?<par>[()（）])|(?<q>[?？])|(?<sp>\s+)|(?<op>[+×=≠÷−]))/g

/**
 * Full-width marks are drawn as their narrow forms, which fit the widths that ADVANCE gives for
 * brackets and question marks.
 */
const PLAIN: Record<string, string> = { "？": "?", "（": "(", "）": ")" }

/**
 * Places the tokens by the table of widths instead of measuring the page. That is what lets tokAt,
 * Tag and Chain find the same positions as Formula without drawing anything. At size 100,
 * "^a4+^b3" is 61 + 86 + 61 = 208 wide; anchored in the middle it begins 104 to the left of x.
 */
function layoutF(expr: string, size: number, x = 0, anchor: Anchor = "start") {
  const toks = [...expr.matchAll(TOKEN)].map(({ 1: role = "", groups = {} }): Token => {
    // The groups that did not match are undefined, so the first defined one gives both the kind
    // and the text.
    const [kind, s] = Object.entries(groups).find(([, text]) => text !== undefined) as [Kind, string]
    const count = kind === "num" || kind === "han" || kind === "sp" ? s.length : 1
    return { s: PLAIN[s] ?? s, role, kind, w: ADVANCE[kind] * size * count, cx: 0 }
  })
  const width = toks.reduce((sum, { w }) => sum + w, 0)
  const left = x - { start: 0, middle: width / 2, end: width }[anchor]
  let from = left
  // Walks from left to right and stores middles, not left edges, because Formula draws each token
  // with a middle anchor. A glyph that is narrower than its table width then sits centred in its
  // place.
  for (const tok of toks) {
    tok.cx = from + tok.w / 2
    from += tok.w
  }
  return { toks, width, left, right: left + width }
}

type FormulaProps = {
  expr: string
  x: number
  y: number
  size: number
  P: Colors
  /** How much of it is written. */
  p?: number
  anchor?: Anchor
  dim?: number
  /** How strongly a token is lit, by its place among all tokens. */
  glow?: Readonly<Record<number, number>>
  color?: string
  opacity?: number
}

function Formula({ expr, x, y, size, P, p = 1, anchor, dim = 0, glow = {}, color, opacity = 1 }: FormulaProps) {
  if (p <= 0 || opacity <= 0) return null
  // The glow is attached before the spaces are dropped, so its keys count all tokens, as tokIndex
  // and tokAt do. Filtering first would light the wrong token in any formula with a space.
  const toks = layoutF(expr, size, x, anchor).toks.map((tok, i) => ({ ...tok, g: glow[i] ?? 0 }))
  const written = toks.filter(({ kind }) => kind !== "sp")
  return (
    <g opacity={opacity * (1 - 0.55 * dim)} textAnchor="middle">
      {written.map(({ s, role, kind, cx, g }, i) => {
        // Each token takes two steps and starts one step after the one before, so neighbours
        // overlap. With 5 tokens there are 7 steps: the last starts at p = 4/7 and is finished at
        // 6/7. Tokens that are not due yet are left out, but their room is already kept by the
        // layout.
        const q = clamp((p * (written.length + 2) - i) / 2)
        if (q <= 0) return null
        // Signs without a role are paler than the numbers and ignore `color` as well. For the
        // others `color` wins, then the role's colour, then the text colour; an empty role finds
        // nothing in P and ends at the text colour.
        const isPlainSign = kind === "op" && !role
        const fill = isPlainSign ? rgba(P.text, 0.78) : (color ?? P[role] ?? P.text)
        const letter =
          kind === "let" ? { fontFamily: SERIF, fontStyle: "italic", fontWeight: 700 } : { fontWeight: 800 }
        const type = kind === "op" ? { fontWeight: 600, fontSize: 0.92 * size } : { ...letter, fontSize: size }
        const place = { x: cx, y: y + (kind === "par" ? 0.02 * size : 0) }
        // Grows from 0.6 through about 1.03 to 1, and a full glow adds 12 %. The scaling is
        // wrapped in a shift to the token's middle and back, because a bare scale would work from
        // the stage's corner and move the token across the picture.
        const grow = (0.6 + 0.4 * back(q)) * (1 + 0.12 * g)
        const middle = y - 0.35 * size
        return (
          <g
            key={i}
            opacity={sm(1.6 * q)}
            transform={`translate(${cx} ${middle}) scale(${grow}) translate(${-cx} ${-middle})`}
          >
            {g > 0.02 && (
              <text
                {...place}
                {...stroked(fill, 0.16 * size)}
                opacity={0.28 * clamp(g)}
                style={{ ...letter, fontSize: size }}
              >
                {s}
              </text>
            )}
            <text {...place} fill={fill} style={type}>
              {s}
            </text>
          </g>
        )
      })}
    </g>
  )
}

type ChainProps = Omit<FormulaProps, "expr" | "p"> & {
  /** Parts of the formula, each with the second at which it is written. */
  segs: readonly (readonly [expr: string, at: number])[]
  t: number
}

function Chain({ segs, t, x, size, anchor, ...rest }: ChainProps) {
  // The starting point comes from the joined formula, so the anchor applies to the finished line.
  // Each part then gets its own place by adding up widths, written or not; parts that appear later
  // do not push the earlier ones aside. `from` is moved on inside the map, so the parts have to be
  // handled in order.
  let from = layoutF(segs.map(([expr]) => expr).join(""), size, x, anchor).left
  return segs.map(([expr, at], i) => {
    const left = from
    from += layoutF(expr, size).width
    // A part takes 0.7 seconds to be written. Position and size are passed here, and `anchor` was
    // taken out of `rest`, because each part starts at its own left edge; handing the anchor on
    // would shift it twice.
    return <Formula key={i} expr={expr} x={left} size={size} p={clamp((t - at) / 0.7)} {...rest} />
  })
}
// end of kit

// kit
/** Also the role letters of the formulas: `a` and `b` are added, `c` multiplies both, `x` is wrong. */
type Pal = Colors & Record<"bg" | "text" | "muted" | "a" | "b" | "c" | "x" | "ok", string>

/**
 * The colours of the two added numbers come from the params, so that several scenes can share
 * them, while the common factor takes the theme's accent. The keys double as roles: "^a" in a
 * formula finds its colour under `a`.
 */
function pal({ theme, params }: SceneInput): Pal {
  const own = (key: string, fallback: string) => (typeof params[key] === "string" ? params[key] : fallback)
  const { background: bg, text, muted, accent: c } = theme
  return { bg, text, muted, a: own("aColor", "#ec7a1c"), b: own("bColor", "#2f7bd6"), c, x: "#d23b3b", ok: "#2c8f55" }
}

/** The squared paper stays through the whole film. */
function Frame({ input, children }: { input: SceneInput; children: ReactNode }) {
  const P = pal(input)
  return (
    <Stage input={input} color={P.text} bg={P.bg} ground={<Paper grid={rgba(P.muted, 0.14)} />}>
      {children}
    </Stage>
  )
}

/** The scene's clock with its cue params: a beat keeps its distance from the one before it. */
function beats(props: SceneInput) {
  const clock = cues(props)
  // Takes the name of a cue param, not the phrase itself. The word's time is used unless it falls
  // before `earliest`: with the left block at 8.0, a right cue heard at 8.2 is held back to 8.7.
  // So a changed narration can delay a beat, but cannot put it ahead of the one it builds on.
  const cue = (key: string, fallback: number, earliest = 0) => Math.max(earliest, clock.at(txt(props, key), fallback))
  return { ...clock, cue }
}

/** The three letters of the law, each a small one. */
function lettersOf({ params }: SceneInput): string[] {
  // Each place is judged by itself, so one bad entry does not discard the other two. Capitals,
  // longer texts and missing entries fall back, since the formulas recognise a to z only.
  const given = Array.isArray(params.letters) ? params.letters.map(String) : []
  return ["a", "b", "c"].map((letter, i) => (/^[a-z]$/.test(given[i]) ? given[i] : letter))
}

/** Which token of a formula shows this text for the k-th time, counted from 0. */
const tokIndex = (expr: string, text: string, k = 0) =>
  layoutF(expr, 1).toks.flatMap(({ s }, i) => (s === text ? [i] : []))[k] ?? 0

type Placed = { expr: string; size: number; x: number; y: number; anchor?: "start" | "middle" }

/** The middle and the width of one token of a formula that is drawn there. */
function tokAt({ expr, size, x, y, anchor }: Placed, i: number) {
  // Takes the same description that Formula is drawn with, so arcs, boxes and underlines follow
  // the formula when it moves or changes size. The y returned is the middle of the glyphs, 0.35 of
  // the size above the baseline. An index past the end gives the formula's own x and a width of 0.
  const tok = layoutF(expr, size, x, anchor).toks[i]
  return { x: tok?.cx ?? x, y: y - 0.35 * size, w: tok?.w ?? 0 }
}

type TagProps = { expr: string; x: number; y: number; size: number; P: Pal; p: number; color: string }

/** A framed formula around a point. */
function Tag({ expr, x, y, size, P, p, color }: TagProps) {
  if (p <= 0) return null
  // The frame grows with the formula: "4×5=20" is 4.16 em wide, and with 0.9 em of margin at size
  // 46 the box measures about 233. Everything is drawn around 0, 0 inside the group so that the
  // tag pops up from its own centre.
  const [w, h] = [layoutF(expr, size).width + 0.9 * size, 1.45 * size]
  return (
    <g opacity={clamp(2 * p)} transform={`translate(${x} ${y}) scale(${0.7 + 0.3 * back(p)})`}>
      <rect x={-w / 2} y={-h / 2} width={w} height={h} rx={0.3 * h} fill={P.bg} stroke={color} strokeWidth={4} />
      <Formula expr={expr} x={0} y={0.36 * size} size={size} P={P} anchor="middle" />
    </g>
  )
}

// Areas

type BlockProps = {
  x: number
  y: number
  w: number
  h: number
  color: string
  /** Unit squares; without them the block is plain. */
  cols?: number
  rows?: number
  build?: number
  fill?: number
  grid?: number
  /** Raised above the shadow that it leaves. */
  lift?: number
}

function Block({ x, y, w, h, color, cols = 0, rows = 0, build = 1, fill = 1, grid = 1, lift = 0 }: BlockProps) {
  // Without columns or rows n is 0 and the block is plain. The two forms build differently: a
  // plain one widens from its left edge, while one with cells has its full box from the start and
  // lets the cells appear inside it.
  const n = cols * rows
  // The `|| 1` is for plain blocks, which would otherwise divide by 0.
  const [cw, ch] = [w / (cols || 1), h / (rows || 1)]
  const solid = clamp(n ? 1.2 * build - 0.2 : build)
  // The plain box reaches its full width at build 0.87, a little before the end. The outline's
  // strength is `solid`: for a block with cells it stays at 0 until build 1/6, so the first cells
  // come before the frame around them.
  const box = { x, y, width: n ? w : w * clamp(1.15 * build), height: h, rx: 6 }
  return (
    <g>
      {lift > 0 && <rect {...box} x={x + 8} y={y + 12} opacity={0.1 * clamp(lift / 10)} />}
      <g transform={`translate(0 ${-lift})`}>
        <rect {...box} fill={rgba(color, 0.2 * fill * solid)} />
        {Array.from({ length: n }, (_, k) => {
          const q = clamp(build * (n + 6) - k)
          if (q <= 0) return null
          const scale = 0.4 + 0.6 * back(q / 3)
          const [width, height] = [cw * scale - 6, ch * scale - 6]
          // Counts down each column before going on to the next, so the rectangle grows to the
          // right. With 5 rows, k = 7 is column 1, row 2, both from 0. CountCells goes row by row
          // instead, so its numbers do not follow the order in which the cells were built.
          const [cx, cy] = [x + (Math.floor(k / rows) + 0.5) * cw, y + ((k % rows) + 0.5) * ch]
          return (
            <rect
              key={k}
              x={cx - width / 2}
              y={cy - height / 2}
              width={Math.max(0, width)}
              height={Math.max(0, height)}
              rx={5}
              fill={rgba(color, 0.3 * fill)}
              stroke={color}
              strokeOpacity={0.5 * grid}
              strokeWidth={2}
              opacity={q / 2}
            />
          )
        })}
        <rect {...box} fill="none" stroke={color} strokeWidth={5} opacity={solid} />
      </g>
    </g>
  )
}

type GhostProps = { x: number; y: number; w: number; h: number; color: string; p: number; hatch: number }

/** The place of cells that are missing. */
function Ghost({ x, y, w, h, color, p, hatch }: GhostProps) {
  // `p` brings the dashed outline and `hatch` the stripes, so a scene can show the empty place
  // first and stress it later. The pattern's id is fixed: a second ghost in the same page would be
  // hatched with the first one's pattern, whatever its own colour.
  if (p <= 0) return null
  const box = { x, y, width: w, height: h, rx: 4 }
  return (
    <g>
      <pattern id="missing" width={18} height={18} patternUnits="userSpaceOnUse" patternTransform="rotate(45)">
        <path d="M0 0V18" stroke={color} strokeWidth={5} strokeOpacity={0.5} />
      </pattern>
      <rect
        {...box}
        fill={rgba(color, 0.06 * p)}
        stroke={color}
        strokeOpacity={0.8 * p}
        strokeWidth={4}
        strokeDasharray="14 10"
      />
      <rect {...box} fill="url(#missing)" opacity={hatch} />
    </g>
  )
}

type CountProps = {
  x: number
  y: number
  cell: number
  cols: number
  rows: number
  p: number
  fade?: number
  size?: number
  color: string
}

/** Numbers the cells, row by row. */
function CountCells({ x, y, cell, cols, rows, p, fade = 1, size = 30, color }: CountProps) {
  if (p <= 0 || fade <= 0) return null
  const n = cols * rows
  return (
    <g opacity={fade}>
      {Array.from({ length: n }, (_, k) => {
        // The numbers come one after another in n + 3 steps. For 35 cells that makes 38 steps, and
        // the last number is there at p = 35/38, shortly before the end. The cells are taken to be
        // square, since one `cell` serves both directions.
        const q = clamp(p * (n + 3) - k)
        const [column, row] = [k % cols, Math.floor(k / cols)]
        return (
          <Label
            key={k}
            x={x + (column + 0.5) * cell}
            y={y + (row + 0.5) * cell + 0.36 * size}
            size={size}
            weight={800}
            spacing={0}
            anchor="middle"
            color={color}
            opacity={0.75 * q}
          >
            {String(k + 1)}
          </Label>
        )
      })}
    </g>
  )
}

// Marks

type MarkProps = { x: number; y: number; s: number; p: number; color: string }

/**
 * The stroke begins half of `s` to the left of x and ends half of it to the right, so the mark is
 * centred on x. It is one path, so it is drawn like a pen stroke: short side first, then the long
 * one.
 */
function Check({ x, y, s, p, color }: MarkProps) {
  return (
    <path
      d={`M${x - 0.5 * s} ${y}l${0.36 * s} ${0.36 * s}l${0.64 * s} ${-0.78 * s}`}
      {...stroked(color, 0.2 * s)}
      {...drawn(p)}
    />
  )
}

/**
 * One stroke after the other: the second gets 2p - 1, which stays at or below 0 until p = 0.5. The
 * line is 0.24 of the size but at most 12, so a cross of 36 has a line of 8.64 and one of 300 does
 * not turn into a block.
 */
function Cross({ x, y, s, p, color }: MarkProps) {
  const [d, line] = [s / 2, stroked(color, Math.min(12, 0.24 * s))]
  return (
    <g>
      <path d={`M${x - d} ${y - d}l${s} ${s}`} {...line} {...drawn(2 * p)} />
      <path d={`M${x + d} ${y - d}l${-s} ${s}`} {...line} {...drawn(2 * p - 1)} />
    </g>
  )
}

type ArcProps = {
  x1: number
  y1: number
  x2: number
  y2: number
  bend: number
  p: number
  color: string
  width?: number
  head?: number
}

/** A curved arrow from the number that multiplies to one that it multiplies. */
function Arc({ x1, y1, x2, y2, bend, p, color, width = 5, head = 16 }: ArcProps) {
  if (p <= 0.005) return null
  const u = clamp(p)
  // `bend` moves the control point of the curve, and the curve itself rises half as far: -120
  // lifts its middle 60 units above the midpoint of the two ends. Negative values bend upwards.
  const [cx, cy] = [(x1 + x2) / 2, (y1 + y2) / 2 + bend]
  // The point on the quadratic curve at v, found by blending twice. The path below is the same
  // curve, so the head sits on the line.
  const on = (v: number) => [mix(mix(x1, cx, v), mix(cx, x2, v), v), mix(mix(y1, cy, v), mix(cy, y2, v), v)]
  // The head points along the last short piece of the curve, from 0.04 before the tip to the tip
  // itself, and so turns with the bend. It is held back until u passes 0.15, while the line is
  // still too short to carry it.
  const [[x, y], [px, py]] = [on(u), on(Math.max(0, u - 0.04))]
  const backwards = Math.atan2(py - y, px - x)
  const barb = (turn: number) => `${x + head * Math.cos(backwards + turn)} ${y + head * Math.sin(backwards + turn)}`
  return (
    <g {...stroked(color, width)}>
      <path d={`M${x1} ${y1}Q${cx} ${cy} ${x2} ${y2}`} {...drawn(u)} />
      {u > 0.15 && <path d={`M${barb(0.45)}L${x} ${y}L${barb(-0.45)}`} />}
    </g>
  )
}

type TimerProps = {
  x: number
  y: number
  r: number
  p: number
  on: number
  secs: number
  label?: string
  color: string
}

/** A countdown: p is what is left of it. */
function Timer({ x, y, r, p, on, secs, label, color }: TimerProps) {
  // The ring is made of two half circles because an SVG arc whose start and end coincide is not
  // drawn. It begins at the top and runs clockwise, and `drawn` keeps only the first part of it,
  // so the end of the ring retreats to the top as p falls to 0.
  if (on <= 0) return null
  return (
    <g opacity={on} transform={`translate(${x} ${y})`}>
      <circle r={r} fill={rgba(color, 0.08)} stroke={rgba(color, 0.25)} strokeWidth={0.14 * r} />
      <path d={`M0 ${-r}A${r} ${r} 0 0 1 0 ${r}A${r} ${r} 0 0 1 0 ${-r}`} {...stroked(color, 0.14 * r)} {...drawn(p)} />
      <Label x={0} y={0.36 * r} size={r} weight={800} spacing={0} anchor="middle" color={color}>
        {String(secs)}
      </Label>
      {label && (
        <Label x={0} y={r + 52} size={40} weight={800} anchor="middle" color={color}>
          {label}
        </Label>
      )}
    </g>
  )
}

type CardProps = {
  x: number
  y: number
  w: number
  h: number
  color: string
  p: number
  fillA?: number
  stroke?: number
}

function Card({ x, y, w, h, color, p, fillA = 0.07, stroke = 4 }: CardProps) {
  // Only the frame: its text is placed by the scene on top, and does not share the rise of 20
  // units. Opacity is complete at p = 0.5, when the card is already near its place.
  if (p <= 0) return null
  return (
    <rect
      x={x}
      y={y + (1 - out3(p)) * 20}
      width={w}
      height={h}
      rx={22}
      fill={rgba(color, fillA)}
      stroke={color}
      strokeWidth={stroke}
      opacity={clamp(2 * p)}
    />
  )
}
// end of kit

export default function DistArea(props: SceneInput) {
  // `hook` stands first and is therefore what an unknown or missing `part` shows.
  return <Part input={props} parts={{ hook: Hook, area: Area, letters: Letters, mistake: Mistake }} />
}

// The question and the title

function Hook(props: SceneInput) {
  const { t, start, cue } = beats(props)
  const P = pal(props)
  const [x, y, secs] = [int(props, "hookX", 1, 9999), int(props, "hookY", 1, 99999), int(props, "timerSecs", 1, 9)]
  // The second sentence gives the answer, so the title waits for it. When nothing is spoken the
  // beats fall at 2 for the column, 3.2 for the countdown, 5.6 for the answer and 6.8 for the
  // title.
  const answerAt = start(1, 5.6)
  const columnAt = cue("columnCue", 2)
  const timerAt = cue("timerCue", 3.2, columnAt + 1)
  const titleAt = cue("titleCue", answerAt + 1.2, answerAt + 0.6)

  // The question starts to rise half a second before the title. `leaving` is 1 as long as the
  // column, the timer and the check are wanted and reaches 0 a tenth of a second before the title,
  // which is set in the middle of the stage that they must have cleared.
  const up = inOut((t - titleAt + 0.5) / 0.8)
  const leaving = 1 - sm((t - titleAt + 0.5) / 0.4)
  // The question has three places: the middle, then 320 units to the left when the column needs
  // the right half, then the middle again, smaller and higher, above the title. The outer mix
  // takes over from the inner one as `up` grows, so there is no jump if both moves overlap.
  const question = {
    expr: `^c${x}×${y}=?`,
    size: mix(170, 108, up),
    x: mix(mix(960, 640, inOut((t - columnAt) / 0.6)), 960, up),
    y: mix(500, 240, up),
    anchor: "middle",
  } as const
  // Starts 0.2 seconds ahead, so the very first frame already shows part of the question and not
  // an empty page.
  const written = clamp((t + 0.2) / 0.9)
  // The tokens are x, ×, y, = and ?, so 4 is the question mark. The dashed box is placed from this
  // and from the question's size, and so travels and shrinks with it.
  const asked = tokAt(question, 4)
  // Falls from 1 to 0 in `secs` seconds. The figure shown is rounded up, with a tiny amount taken
  // off first: after one of three seconds the product can come out a hair above 2, and rounding up
  // would then still show 3. At the end it shows 0.
  const left = clamp(1 - (t - timerAt) / secs)
  const emblem = clamp((t - titleAt - 0.3) / 1)
  const subtitle = sm((t - titleAt - 0.7) / 0.6)
  return (
    <Frame input={props}>
      <Svg>
        <Formula {...question} P={P} p={written} />
        <rect
          x={asked.x - 0.42 * question.size}
          y={question.y - 0.86 * question.size}
          width={0.84 * question.size}
          height={question.size}
          rx={14}
          fill="none"
          stroke={P.c}
          strokeWidth={5}
          strokeDasharray="14 10"
          opacity={0.8 * clamp(10 * written - 9)}
        />
        <Column x={x} y={y} P={P} p={clamp((t - columnAt - 0.1) / 0.9) * leaving} since={t - columnAt}>
          {txt(props, "noColumnLabel")}
        </Column>
        <Timer
          x={640}
          y={700}
          r={74}
          p={left}
          secs={Math.ceil(left * secs - 1e-6)}
          on={sm((t - timerAt + 0.2) / 0.3) * leaving}
          label={txt(props, "timerLabel")}
          color={P.c}
        />
        <Check x={810} y={690} s={64} color={P.ok} p={clamp((t - answerAt) / 0.5) * leaving} />
        {emblem > 0 && (
          <g transform="translate(960 770)">
            <Block x={-200} y={-55} w={250} h={110} color={P.a} build={emblem} />
            <Block x={60} y={-55} w={140} h={110} color={P.b} build={clamp(1.3 * emblem - 0.3)} />
            <Brace x1={-222} y1={55} x2={-222} y2={-55} color={P.c} p={2 * emblem - 1} side={-1} />
          </g>
        )}
      </Svg>
      <div style={{ position: "absolute", left: 0, right: 0, top: 400, textAlign: "center", whiteSpace: "nowrap" }}>
        <div style={{ fontSize: 156, fontWeight: 900, letterSpacing: 14, lineHeight: 1.1 }}>
          {t >= titleAt && <Reveal text={txt(props, "title")} p={sm(t - titleAt)} />}
        </div>
        <div
          style={{
            marginTop: 16,
            fontSize: 46,
            fontWeight: 700,
            letterSpacing: 4,
            color: rgba(P.text, 0.7),
            opacity: subtitle,
            transform: `translateY(${(1 - subtitle) * 12}px)`,
          }}
        >
          {txt(props, "subtitle")}
        </div>
      </div>
    </Frame>
  )
}

type ColumnProps = { x: number; y: number; P: Pal; p: number; since: number; children: string }

/** A multiplication in columns, scribbled in pencil and crossed out. */
function Column({ x, y, P, p, since, children }: ColumnProps) {
  // `p` is already multiplied by the scene's `leaving`, so the sum fades and its strokes run back
  // at the same time. `since` is plain time and only goes forward: the cross and the label keep
  // their state and vanish with the group.
  if (p <= 0) return null
  const pencil = stroked(rgba(P.text, 0.5), 5)
  // One line of scribble: 11 humps of 22 units, up and down in turn, 242 wide. Each further line
  // starts 50 units to the left and 68 lower, like the partial products of a real sum. There are
  // three lines and a row of question marks whatever the numbers are; nothing is calculated here.
  const row = (i: number) => {
    const humps = Array.from({ length: 11 }, (_, k) => `q11 ${k % 2 ? 12 : -12} 22 0`)
    return `M${1290 - 50 * i} ${560 + 68 * i}${humps.join("")}`
  }
  const digits = { size: 92, weight: 700, anchor: "end", color: rgba(P.text, 0.5) } as const
  return (
    <g opacity={p}>
      <Label x={1530} y={360} {...digits}>
        {String(x)}
      </Label>
      <Label x={1530} y={460} {...digits}>
        {`× ${y}`}
      </Label>
      <path d="M1230 492H1540" {...pencil} {...drawn(1.4 * p)} />
      {[0, 1, 2].map(i => (
        <path key={i} d={row(i)} {...pencil} {...drawn(3 * p - 0.5 * i)} />
      ))}
      <path d="M1190 732H1540" {...pencil} {...drawn(2 * p - 0.8)} />
      <Label x={1530} y={812} {...digits} size={80} spacing={14} opacity={clamp(2 * p - 1)}>
        ????
      </Label>
      <Cross x={1385} y={590} s={300} p={clamp((since - 0.9) / 0.5)} color={P.x} />
      <Label x={1385} y={876} size={52} weight={800} anchor="middle" color={P.x} opacity={sm((since - 1.2) / 0.4)}>
        {children}
      </Label>
    </g>
  )
}

// The rectangle of the next two parts stands in one place, so that a cut between them does not move it.

function geom(props: SceneInput) {
  const [a, b, c] = [int(props, "a", 1, 11), int(props, "b", 1, 11), int(props, "c", 1, 8)]
  // The largest square cell that keeps the rectangle within 700 × 500, and at most 100. For 4 + 3
  // columns and 5 rows all three limits give 100, so it is 700 × 500, with its corner at 200, 250
  // and the cut at x = 600. With 9 + 3 columns the width decides and the cell is 58.3.
  const cell = Math.min(100, 700 / (a + b), 500 / c)
  const [w, h] = [(a + b) * cell, c * cell]
  const [x, y] = [Math.round(550 - w / 2), Math.round(500 - h / 2)]
  return { a, b, c, cell, w, h, x, y, cut: x + a * cell }
}

/**
 * Shared by Area and Flip, so that the numbers at the sides look the same on both sides of the
 * cut.
 */
const NUMBER = { size: 58, weight: 800 } as const

function Area(props: SceneInput) {
  const { t, dur, start, cue } = beats(props)
  const P = pal(props)
  const { a, b, c, cell, w, h, x, y, cut } = geom(props)
  const sides = list(props, "sideLabel")

  // The first sentence covers the whole rectangle and the second the two pieces. Each beat below
  // names the one it has to follow. Silent, they fall at 1, 2.2, 3.4 and 4.6, then 7.4, 8.4, 9.6
  // and 11, with the card at 11.9.
  const cutAt = start(1, 6.4)
  const braceAt = cue("braceCue", 1)
  const heightAt = cue("heightCue", 2.2, braceAt + 0.8)
  const mergeAt = cue("mergeCue", 3.4, heightAt + 0.6)
  const countAt = mergeAt + 0.3
  const totalAt = cue("totalCue", 4.6, countAt + 0.8)
  const leftAt = cue("leftCue", cutAt + 1, cutAt + 0.6)
  const rightAt = cue("rightCue", cutAt + 2, leftAt + 0.7)
  const sumAt = cue("sumCue", cutAt + 3.2, rightAt + 0.6)
  const equalAt = cue("equalCue", cutAt + 4.6, sumAt + 0.8)
  const cardAt = equalAt + 0.9

  // Opens after the cut and closes again at `equalAt`, as the product of two ramps. Both blocks
  // move by this amount in opposite directions, so 26 makes an opening of 52. The braces, side
  // labels and tags add the same gap to their positions and have to keep doing so to stay with
  // their block.
  const gap = 26 * inOut((t - cutAt - 0.3) / 0.6) * (1 - inOut((t - equalAt) / 0.6))
  // In the end its sides stand as the letters find them.
  const leaving = sm((dur - t - 0.1) / 0.5)
  // Joins the two upper braces into one that shows the sum. Multiplying by `leaving` undoes this
  // between 0.6 and 0.1 seconds before the end, because Letters opens with separate braces and
  // numbers.
  const merge = inOut((t - mergeAt) / 0.6) * leaving
  const dim = 0.5 * sm((t - cardAt) / 0.5)
  // Progress counted in columns over both blocks, begun 0.6 seconds early so that the first frame
  // is not empty. For 4 + 3 the left block is complete at 4.44 and the right one starts at 3.6 and
  // ends at 6.6, so the growth passes over the cut without a pause.
  const built = clamp((t + 0.6) / 1.6) * (a + b)
  // The dashed line is complete 0.3 seconds after `cutAt`, exactly when the gap begins to open.
  // After `equalAt` its length shrinks back to the top while the blocks close.
  const snip = out3((t - cutAt + 0.2) / 0.5) * (1 - sm((t - equalAt - 0.3) / 0.4))
  // The tags shrink away within 0.3 seconds of `equalAt`, faster than the blocks close, so they do
  // not cover the joined rectangle.
  const tagged = (at: number) => clamp((t - at) / 0.45) * (1 - sm((t - equalAt) / 0.3))
  // Both lines of working share this, so they stay aligned at the left and step back together when
  // the card with the law appears. `dim` ends at 0.5, which leaves them at 72.5 % opacity.
  const column = { x: 1000, size: 64, P, t, dim }
  return (
    <Frame input={props}>
      <Svg>
        <Chip text={txt(props, "areaChip")} color={P.c} p={sm(t / 0.4)} />
        <g transform={camera(t, { x: x + w / 2 - 30, y: y + h / 2 - 20, zoom: 1.15 }, [mergeAt - 1.2, WHOLE])}>
          <Block x={x - gap} y={y} w={a * cell} h={h} color={P.a} cols={a} rows={c} build={clamp((0.9 * built) / a)} />
          <Block
            x={cut + gap}
            y={y}
            w={b * cell}
            h={h}
            color={P.b}
            cols={b}
            rows={c}
            build={clamp((built - 0.9 * a) / b)}
          />
          <CountCells
            {...{ x, y, cell }}
            cols={a + b}
            rows={c}
            size={Math.min(34, 0.42 * cell)}
            p={clamp((t - countAt) / 1.3)}
            fade={1 - sm((t - cutAt + 0.5) / 0.4)}
            color={P.text}
          />
          {snip > 0 && (
            <path d={`M${cut} ${y - 34}v${(h + 68) * snip}`} {...stroked(P.text, 5)} strokeDasharray="16 12" />
          )}
          <g opacity={1 - merge}>
            <Brace
              x1={x + 4 - gap}
              y1={y - 18}
              x2={cut - 4 - gap}
              y2={y - 18}
              side={-1}
              color={P.a}
              p={(t - braceAt) / 0.5}
            />
            <Label
              x={x + (a * cell) / 2}
              y={y - 62}
              {...NUMBER}
              anchor="middle"
              color={P.a}
              opacity={sm((t - braceAt - 0.2) / 0.3)}
            >
              {String(a)}
            </Label>
            <Brace
              x1={cut + 4}
              y1={y - 18}
              x2={x + w - 4}
              y2={y - 18}
              side={-1}
              color={P.b}
              p={(t - braceAt - 0.6) / 0.5}
            />
            <Label
              x={cut + (b * cell) / 2}
              y={y - 62}
              {...NUMBER}
              anchor="middle"
              color={P.b}
              opacity={sm((t - braceAt - 0.8) / 0.3)}
            >
              {String(b)}
            </Label>
          </g>
          <g opacity={merge}>
            <Brace x1={x + 4} y1={y - 18} x2={x + w - 4} y2={y - 18} side={-1} color={P.text} p={merge} />
            <Formula
              expr={`^a${a}+^b${b}=${a + b}`}
              x={x + w / 2}
              y={y - 62}
              size={56}
              P={P}
              p={merge}
              anchor="middle"
            />
          </g>
          <Label x={x + w + 26} y={y - 34} size={38} color={P.muted} opacity={sm((t - braceAt - 0.8) / 0.4)}>
            {sides[0] ?? ""}
          </Label>
          <Brace
            x1={x - 18 - gap}
            y1={y + h - 4}
            x2={x - 18 - gap}
            y2={y + 4}
            side={-1}
            color={P.c}
            p={(t - heightAt) / 0.5}
          />
          <Label
            x={x - 60 - gap}
            y={y + h / 2 + 20}
            {...NUMBER}
            anchor="end"
            color={P.c}
            opacity={sm((t - heightAt - 0.2) / 0.3)}
          >
            {String(c)}
          </Label>
          <Label
            x={x - 60 - gap}
            y={y + h / 2 + 70}
            size={38}
            anchor="end"
            color={P.muted}
            opacity={sm((t - heightAt - 0.4) / 0.4)}
          >
            {sides[1] ?? ""}
          </Label>
          <Tag
            expr={`^a${a}×^c${c}=${a * c}`}
            x={x + (a * cell) / 2 - gap}
            y={y + h / 2}
            size={46}
            P={P}
            color={P.a}
            p={tagged(leftAt)}
          />
          <Tag
            expr={`^b${b}×^c${c}=${b * c}`}
            x={cut + (b * cell) / 2 + gap}
            y={y + h / 2}
            size={46}
            P={P}
            color={P.b}
            p={tagged(rightAt)}
          />
        </g>
        <g opacity={leaving}>
          <Chain
            {...column}
            y={330}
            segs={[
              [`(^a${a}+^b${b})×^c${c}`, mergeAt - 0.2],
              [`=${a + b}×^c${c}`, mergeAt + 0.5],
              [`=${(a + b) * c}`, totalAt],
            ]}
          />
          <Chain
            {...column}
            y={480}
            segs={[
              [`^a${a}×^c${c}`, leftAt],
              [`+^b${b}×^c${c}`, rightAt],
              [`=${a * c}+${b * c}`, sumAt],
              [`=${(a + b) * c}`, equalAt],
            ]}
          />
          <Card x={970} y={590} w={860} h={190} color={P.c} p={clamp((t - cardAt) / 0.5)} />
          <Formula
            expr={`(^a${a}+^b${b})×^c${c}=^a${a}×^c${c}+^b${b}×^c${c}`}
            x={1400}
            y={712}
            size={64}
            P={P}
            anchor="middle"
            p={clamp((t - cardAt - 0.1) / 0.9)}
          />
        </g>
      </Svg>
    </Frame>
  )
}

// The law in letters

function Letters(props: SceneInput) {
  const { t, start, cue } = beats(props)
  const P = pal(props)
  // The same geometry as in Area, so at time 0 the rectangle stands where that part left it. It
  // reads a, b and c from the params, which means that both parts need the same values.
  const { a, b, c, cell, h, y } = geom(props)
  const [la, lb, lc] = lettersOf(props)
  const second = start(1, 7.6)
  const lettersAt = cue("lettersCue", 0.8)
  const topAt = cue("topCue", 2, lettersAt + 0.6)
  const equalsAt = cue("equalsCue", 4, topAt + 1)
  const ruleAt = cue("ruleCue", second + 0.6, second)

  // The rectangle breathes: the letters stand for any numbers.
  const breath = sm((t - lettersAt - 0.4) / 0.4) * (1 - sm((t - lettersAt - 2.8) / 0.5))
  // The three sides swing at different rates and from different starting points, so they do not
  // seem tied to each other. `breath` is the strength of the swing; when it has faded to 0 the
  // factors are exactly 1 and the original measures are back.
  const phase = 2.4 * (t - lettersAt - 0.4)
  const aw = a * cell * (1 + 0.32 * breath * Math.sin(phase))
  const bw = b * cell * (1 - 0.28 * breath * Math.sin(1.3 * phase + 1))
  const hh = h * (1 + 0.14 * breath * Math.sin(0.9 * phase + 2))
  // Worked out anew from the changing sides, so the rectangle swells around its middle and does
  // not drift. At rest, 4 + 3 columns of 100 give 550 - 350 = 200, the corner that Area uses.
  const [xx, yy] = [550 - (aw + bw) / 2, y + (h - hh) / 2]
  const cut = xx + aw
  const grid = 1 - sm((t - lettersAt) / 0.6)

  // Kept in one object because the formula is drawn from it and the arcs are measured from it. Two
  // copies that differed in size or place would leave the arcs pointing beside their letters.
  const law = { expr: `(^a${la}+^b${lb})×^c${lc}`, x: 1010, y: 360, size: 100 }
  // The arc to the second letter starts 0.45 seconds after the first, so they overlap. The glow on
  // the common factor grows with the first arc and drops to half its strength with the second.
  const [first, next] = [clamp((t - ruleAt) / 0.7), clamp((t - ruleAt - 0.45) / 0.7)]
  // Looks a letter up by its text and takes the first match, so the three letters have to differ
  // for each arc to find its own. In the default law, "c" is token 6, counted from 0 with the
  // brackets and signs.
  const placeOf = (letter: string, k = 0) => tokAt(law, tokIndex(law.expr, letter, k))
  const [from, toA, toB] = [placeOf(lc), placeOf(la), placeOf(lb)]
  const flip = { P, p: clamp((t - lettersAt) / 0.5) }
  return (
    <Frame input={props}>
      <Svg>
        <Chip text={txt(props, "lettersChip")} color={P.c} p={sm(t / 0.4)} />
        <Field x={xx} y={yy} w={aw} h={hh} cols={a} rows={c} color={P.a} grid={grid} bg={P.bg} />
        <Field x={cut} y={yy} w={bw} h={hh} cols={b} rows={c} color={P.b} grid={grid} bg={P.bg} />
        <Brace x1={xx + 4} y1={yy - 18} x2={cut - 4} y2={yy - 18} side={-1} color={P.a} />
        <Brace x1={cut + 4} y1={yy - 18} x2={cut + bw - 4} y2={yy - 18} side={-1} color={P.b} />
        <Brace x1={xx - 18} y1={yy + hh - 4} x2={xx - 18} y2={yy + 4} side={-1} color={P.c} />
        <Flip {...flip} x={xx + aw / 2} y={yy - 62} number={a} letter={la} color={P.a} />
        <Flip {...flip} x={cut + bw / 2} y={yy - 62} number={b} letter={lb} color={P.b} />
        <Flip {...flip} x={xx - 78} y={yy + hh / 2 + 20} number={c} letter={lc} color={P.c} />
        <Tag
          expr={`^a${la}×^c${lc}`}
          x={xx + aw / 2}
          y={yy + hh / 2}
          size={56}
          P={P}
          color={P.a}
          p={clamp((t - equalsAt - 0.2) / 0.45)}
        />
        <Tag
          expr={`^b${lb}×^c${lc}`}
          x={cut + bw / 2}
          y={yy + hh / 2}
          size={56}
          P={P}
          color={P.b}
          p={clamp((t - equalsAt - 1) / 0.45)}
        />

        <Formula
          {...law}
          P={P}
          p={clamp((t - topAt + 0.1) / 0.9)}
          glow={{ [tokIndex(law.expr, lc)]: first * (1 - 0.5 * next) }}
        />
        <Formula
          expr={`=^a${la}×^c${lc}+^b${lb}×^c${lc}`}
          x={1010}
          y={520}
          size={100}
          P={P}
          p={clamp((t - equalsAt) / 1.1)}
        />
        <Arc x1={from.x} y1={from.y - 62} x2={toA.x + 6} y2={toA.y - 66} bend={-120} p={first} color={P.c} />
        <Arc x1={from.x - 10} y1={from.y - 62} x2={toB.x + 6} y2={toB.y - 66} bend={-70} p={next} color={P.c} />
        <Card x={980} y={620} w={840} h={240} color={P.c} p={clamp((t - ruleAt - 0.2) / 0.5)} fillA={0.08} />
      </Svg>
      <div style={{ position: "absolute", left: 1020, top: 640, width: 780, opacity: clamp((t - ruleAt - 0.3) / 0.5) }}>
        <div style={{ fontSize: 54, fontWeight: 900, letterSpacing: 6, lineHeight: 1.25, color: P.c }}>
          {txt(props, "ruleTitle")}
        </div>
        <div style={{ marginTop: 10, fontSize: 40, fontWeight: 700, lineHeight: 1.45, textWrap: "balance" }}>
          <Reveal text={txt(props, "ruleText")} p={clamp((t - ruleAt - 0.6) / 1.6)} />
        </div>
      </div>
    </Frame>
  )
}

type FieldProps = {
  x: number
  y: number
  w: number
  h: number
  cols: number
  rows: number
  color: string
  grid: number
  bg: string
}

/** Cells that melt into one plain field. */
function Field({ grid, bg, cols, rows, ...block }: FieldProps) {
  // The plain field lies on top of the cells and fades in over them, with an opaque ground of its
  // own, so that neither the cells nor the paper's lines show through in the end. Both have the
  // same corners and outline, which makes the edge seem to stand still. Once grid is 0 the cells
  // are not drawn at all.
  const { x, y, w, h, color } = block
  const box = { x, y, width: w, height: h, rx: 6 }
  return (
    <g>
      {grid > 0 && <Block {...block} cols={cols} rows={rows} grid={grid} />}
      <g opacity={1 - grid}>
        <rect {...box} fill={bg} />
        <rect {...box} fill={rgba(color, 0.26)} stroke={color} strokeWidth={5} />
      </g>
    </g>
  )
}

type FlipProps = { x: number; y: number; number: number; letter: string; color: string; P: Pal; p: number }

/** A number that turns over and is a letter. */
function Flip({ x, y, number, letter, color, P, p }: FlipProps) {
  const open = Math.max(0.02, Math.abs(Math.cos(Math.PI * p)))
  return (
    <g transform={`translate(${x} ${y - 20}) scale(1 ${open})`}>
      {p <= 0.5 ? (
        <Label x={0} y={20} {...NUMBER} anchor="middle" color={color}>
          {String(number)}
        </Label>
      ) : (
        <Formula expr={letter} x={0} y={20} size={74} P={P} anchor="middle" color={color} />
      )}
    </g>
  )
}

// What the usual mistake leaves out

function Mistake(props: SceneInput) {
  const { t, start, cue } = beats(props)
  const P = pal(props)
  // The multiplier is at least 2, so the wrong picture lacks at least one row and there is
  // something to count.
  const [a, b, c] = [int(props, "ma", 1, 8), int(props, "mb", 1, 8), int(props, "mc", 2, 7)]
  const second = start(1, 7.6)
  // Silent, the beats fall at 3.2, 3.6 and 5.8 in the first sentence, and at 8.6, 9.8 and 11.6 in
  // the second. The minimum distances let the wrong blocks be built before their value is written,
  // and show the single row before the cells that it lacks.
  const wrongAt = cue("wrongCue", 3.2)
  const multiplyAt = cue("mulFirstCue", 3.6, wrongAt + 0.4)
  const valueAt = cue("wrongValCue", 5.8, multiplyAt + 1.4)
  const onceAt = cue("onceCue", second + 1, second + 0.3)
  const missAt = cue("missCue", second + 2.2, onceAt + 0.6)
  const eachAt = cue("eachCue", second + 4, missAt + 0.8)

  // Both pictures use this one cell size, so their areas can be compared by eye. For 4 + 3 columns
  // and 5 rows it is 70, the rectangle measures 490 × 350, and the two start at x = 275 and 1155,
  // centred under their formulas.
  const cell = Math.min(70, 490 / (a + b), 350 / c)
  const [w, h, top] = [(a + b) * cell, c * cell, 320]
  const [x1, x2] = [520 - w / 2, 1400 - w / 2]
  const bottom = top + h
  // Raises the single row of the first number while the narration speaks of it. The lift is
  // multiplied by 1 - miss, so the row settles again as the attention moves to the missing cells
  // above it.
  const once = clamp((t - onceAt) / 0.4)
  const miss = clamp((t - missAt) / 0.5)
  const struck = out3((t - valueAt - 0.5) / 0.5)

  const right = { expr: `(^a${a}+^b${b})×^c${c}`, x: 520, y: 225, size: 84, anchor: "middle" } as const
  // Without the brackets only the second number is multiplied: 4 + 3 × 5 = 19 instead of 35. The
  // picture shows the same sum, one row of 4 beside 5 rows of 3. The ghost covers the other c - 1
  // rows, and its label gives 4 × 4 = 16, just the difference.
  const wrong = { expr: `^a${a}+^b${b}×^c${c}`, x: 1400, y: 225, size: 84, anchor: "middle" } as const
  // The tokens are (, a, +, b, ), × and c, so 1 and 3 are the added numbers and 6 is the
  // multiplier. These places hold only as long as the expression above keeps its form.
  const [toA, toB, from] = [1, 3, 6].map(i => tokAt(right, i))
  // Here there are no brackets, so b is token 2 and c is token 4. Half a token's width on each
  // side takes the underline from the outer edge of one to the outer edge of the other, which
  // marks the product that is worked out first.
  const [line1, line2] = [tokAt(wrong, 2), tokAt(wrong, 4)]
  const [lineFrom, lineTo] = [line1.x - line1.w / 2, line2.x + line2.w / 2]
  const underlined = out3((t - multiplyAt - 0.5) / 0.5)
  return (
    <Frame input={props}>
      <Svg>
        <Chip text={txt(props, "mistakeChip")} color={P.c} p={sm(t / 0.4)} />
        <Formula {...right} P={P} p={clamp((t + 0.6) / 0.8)} />
        <Arc
          x1={from.x}
          y1={from.y - 52}
          x2={toA.x + 4}
          y2={toA.y - 56}
          bend={-90}
          p={clamp((t - eachAt) / 0.6)}
          color={P.c}
        />
        <Arc
          x1={from.x - 8}
          y1={from.y - 52}
          x2={toB.x + 4}
          y2={toB.y - 56}
          bend={-55}
          p={clamp((t - eachAt - 0.4) / 0.6)}
          color={P.c}
        />
        <Block x={x1} y={top} w={a * cell} h={h} color={P.a} cols={a} rows={c} build={clamp((t + 0.6) / 1.2)} />
        <Block x={x1 + a * cell} y={top} w={b * cell} h={h} color={P.b} cols={b} rows={c} build={clamp(t)} />

        <Label
          x={960}
          y={225}
          size={96}
          weight={700}
          anchor="middle"
          color={struck > 0 ? P.x : rgba(P.text, 0.55)}
          opacity={sm((t - wrongAt - 0.1) / 0.4)}
        >
          =
        </Label>
        {struck > 0 && <path d={`M985 147l${-50 * struck} ${96 * struck}`} {...stroked(P.x, 9)} />}

        <Formula {...wrong} P={P} p={clamp((t - multiplyAt + 0.3) / 0.8)} />
        {underlined > 0 && <path d={`M${lineFrom} 247H${mix(lineFrom, lineTo, underlined)}`} {...stroked(P.b, 7)} />}
        <Ghost
          x={x2}
          y={top}
          w={a * cell}
          h={h - cell}
          color={P.x}
          p={sm((t - multiplyAt - 1.6) / 0.4)}
          hatch={0.9 * miss}
        />
        <Block
          x={x2 + a * cell}
          y={top}
          w={b * cell}
          h={h}
          color={P.b}
          cols={b}
          rows={c}
          build={clamp(t - multiplyAt - 0.3)}
        />
        <Block
          x={x2}
          y={bottom - cell}
          w={a * cell}
          h={cell}
          color={P.a}
          cols={a}
          rows={1}
          build={clamp((t - multiplyAt - 1.2) / 0.6)}
          lift={6 * once * (1 - miss)}
        />

        <Chain
          x={520}
          y={bottom + 95}
          size={64}
          P={P}
          t={t}
          anchor="middle"
          segs={[
            [`${a + b}×^c${c}`, valueAt - 0.3],
            [`=${(a + b) * c}`, valueAt - 0.3],
          ]}
        />
        <Chain
          x={1400}
          y={bottom + 95}
          size={64}
          P={P}
          t={t}
          anchor="middle"
          segs={[
            [`^a${a}+${b * c}`, valueAt],
            [`=^x${a + b * c}`, valueAt],
          ]}
        />
        <Check x={750} y={bottom + 70} s={44} p={clamp((t - valueAt) / 0.5)} color={P.ok} />
        <Cross x={1640} y={bottom + 72} s={36} p={clamp((t - valueAt - 0.3) / 0.5)} color={P.x} />

        <g opacity={once}>
          <Arrow x1={x2 - 150} y1={bottom + 40} x2={x2 - 14} y2={bottom - cell / 2} p={once} color={P.a} />
          <Label x={x2 - 160} y={bottom + 92} size={40} weight={800} anchor="middle" color={P.a}>
            {txt(props, "onceLabel")}
          </Label>
        </g>
        <g
          opacity={miss}
          transform={`translate(${x2 + (a * cell) / 2} ${top + (h - cell) / 2}) scale(${0.8 + 0.2 * back(miss)})`}
        >
          <rect x={-130} y={-40} width={260} height={80} rx={20} fill={P.bg} stroke={P.x} strokeWidth={4} />
          <Label x={0} y={15} size={44} weight={800} anchor="middle" color={P.x} room={236}>
            {txt(props, "missLabel").replace("{n}", String(a * (c - 1)))}
          </Label>
        </g>
      </Svg>
    </Frame>
  )
}
