// 数值轨迹：至多五个数值画成柱状、折线或环形图，数字随图形一起长到位；都在 0 到 100 内时脚注标明是示意数据，否则刻度跟随数值。
// heading 标题、mode 图表类型、labels 标签、values 数值（JSON 数字，单位写进标题）、language 脚注语言、palette 配色。
import { clamp, ease, type SceneInput, useScene } from "@quenlomir/scene"

export const meta = {
  title: "数值轨迹",
  category: "指标",
  aesthetic: "数据动画",
  techniques: ["数值插值", "路径描画", "扇区展开"],
  bestFor: ["少量数据的趋势", "三类占比", "阶段比较"],
  notFor: ["精确报表", "超过五组的数据"],
  slots: ["language", "heading", "mode", "labels", "values", "palette"],
  params: {
    language: {
      label: "语言",
      type: "select",
      options: [
        { value: "zh", label: "中文" },
        { value: "en", label: "English" },
      ],
      help: "留空跟随这一幕的文字",
    },
    heading: { label: "标题", type: "text", default: "样本节奏", maxLength: 16 },
    mode: {
      label: "图表类型",
      type: "select",
      default: "bar",
      options: [
        { value: "bar", label: "柱状" },
        { value: "line", label: "折线" },
        { value: "pie", label: "饼图" },
      ],
    },
    labels: {
      label: "标签",
      type: "list",
      default: ["晨", "午", "暮", "夜"],
      max: 5,
      maxLength: 5,
      help: "与数值一一对应",
    },
    values: {
      label: "数值",
      type: "list",
      item: "number",
      default: [28, 64, 42, 86],
      max: 5,
      help: "都在 0 到 100 内时按 0 到 100 画，否则刻度跟随数值",
    },
    palette: {
      label: "配色",
      type: "select",
      options: [
        { value: "electric", label: "电光蓝" },
        { value: "paper", label: "暖纸红" },
        { value: "citrus", label: "青柠夜" },
        { value: "plum", label: "紫梅" },
      ],
      help: "留空跟随制作设定的配色",
    },
  },
  themes: [
    { id: "electric", name: "电光蓝", background: "#081827", accent: "#4DE1CF", text: "#F3FAFC", muted: "#92AFC0" },
    { id: "paper", name: "暖纸红", background: "#F7F0E5", accent: "#C4493D", text: "#25262B", muted: "#707579" },
    { id: "citrus", name: "青柠夜", background: "#162322", accent: "#E4F66B", text: "#F5F7E8", muted: "#A5B8AD" },
    { id: "plum", name: "紫梅", background: "#271B32", accent: "#E9A8F7", text: "#FCF5FF", muted: "#BCA7C6" },
  ],
  license: { spdx: "MIT", attribution: true, commercial: true, redistribution: true },
}

export default function ChartMotion(input: SceneInput) {
  const { sentences, params, fonts } = input
  const { t, box, fadeOut } = useScene(input)
  const { width: W, height: H } = box
  const theme = meta.themes.find(({ id }) => id === params.palette) ?? input.theme
  const own = ownWords(input)
  const heading = clipped(params.heading, 16, own(meta.params.heading.default, "A day's rhythm"))
  const values = valuesOf(params.values)
  const labels: unknown[] = Array.isArray(params.labels) ? params.labels : []
  const items = values.map((value, i) => ({
    value,
    label: clipped(labels[i], 5, own(LABELS.zh, LABELS.en, [])[i] ?? ""),
  }))
  const scale = scaleOf(values)

  const start = sentences[0]?.start ?? 0
  const appear = ease((t - start) / 0.55)
  const change = ease((t - start - 0.5) / 1.35)
  const unit = Math.min(W / 1000, H / 650)
  const small = Math.max(18 * unit, 22)
  // Letters stand a little apart.
  const headingWidth = W / 1.05
  const headingSize = fittingSize(heading, Math.min(72 * unit, W / 8), headingWidth, H * 0.145, 1.1)
  // A ring has no place for what is below zero.
  const Chart = params.mode === "pie" && scale.low === 0 ? Donut : Plot

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: fonts.text,
        opacity: fadeOut(),
      }}
    >
      <div style={{ position: "absolute", left: box.left, top: box.top, width: W, height: H }}>
        <div
          style={{
            ...WRAP,
            position: "relative",
            zIndex: 1,
            fontSize: headingSize,
            fontWeight: 900,
            lineHeight: 1.1,
            letterSpacing: "0.03em",
            opacity: appear,
          }}
        >
          {breakable(heading, headingWidth / headingSize)}
        </div>
        <svg
          viewBox={`0 0 ${W} ${H}`}
          fill={theme.text}
          textAnchor="middle"
          style={{ position: "absolute", inset: 0, width: W, height: H, overflow: "visible" }}
        >
          <rect y={H * 0.16} width={W} height={2 * unit} fill={theme.muted} opacity={0.4} />
          <Chart
            items={items}
            scale={scale}
            isLine={params.mode === "line"}
            appear={appear}
            change={change}
            width={W}
            height={H}
            unit={unit}
            small={small}
            theme={theme}
          />
          <text y={H} textAnchor="start" fontSize={small * 0.72} fill={theme.muted} opacity={appear}>
            {Chart === Plot || scale.isCommon ? footnoteOf(scale, own) : ""}
          </text>
        </svg>
      </div>
    </div>
  )
}

type Scale = { low: number; high: number; isCommon: boolean }

/** Values within 0 to 100 are drawn on that scale. Others set their own, which always holds zero. */
function scaleOf(values: number[]): Scale {
  const [low, high] = [Math.min(0, ...values), Math.max(0, ...values)]
  return low === 0 && high <= 100 ? { low, high: 100, isCommon: true } : { low, high, isCommon: false }
}

function footnoteOf({ low, high, isCommon }: Scale, own: OwnWords): string {
  if (isCommon) return own("示意数据 · 0—100", "Illustrative data · 0–100", "0–100")
  const [from, to] = [low, high].map(value => numeral(value, value))
  return own(`刻度：${from} 至 ${to}`, `Scale: ${from} to ${to}`, `${from} … ${to}`)
}

type ChartProps = {
  items: { value: number; label: string }[]
  scale: Scale
  isLine: boolean
  /** The way in, then from the starting shape to the true one. */
  appear: number
  change: number
  width: number
  height: number
  unit: number
  small: number
  theme: SceneInput["theme"]
}

/** Bars, or a line with dots, over four grid lines. */
function Plot({ items, scale, isLine, appear, change, width, height, unit, small, theme }: ChartProps) {
  const [left, right, top, bottom] = [width * 0.11, width * 0.92, height * 0.31, height * 0.79]
  const step = (right - left) / items.length
  const bar = step * 0.48
  const labelSize = Math.min(small, ...items.map(({ label }) => step / emsOf(label)))
  // The numbers of negative bars stand below them.
  const floor = scale.low < 0 ? bottom - 1.1 * small - 12 * unit : bottom
  const heightOf = (value: number) => floor - ((value - scale.low) / (scale.high - scale.low)) * (floor - top)
  const zero = heightOf(0)
  const points = items.map(({ value, label }, i) => {
    const shown = value * (0.28 + 0.72 * change) * ease((1.35 * appear - 0.09 * i) / 0.72)
    return { label, number: numeral(shown, value), x: left + step * (i + 0.5), y: heightOf(shown) }
  })
  const largest = isLine ? small : small * 1.1
  const numberSize = Math.min(largest, ...items.map(({ value }) => (0.94 * step) / emsOf(numeral(value, value))))
  const isLast = (i: number) => i === items.length - 1

  return (
    <>
      {[0, 1, 2, 3].map(line => (
        <rect
          key={line}
          x={left}
          y={bottom - ((bottom - top) * line) / 3 - unit / 2}
          width={right - left}
          height={unit}
          fill={theme.muted}
          opacity={0.16}
        />
      ))}
      {zero < bottom && (
        <rect x={left} y={zero - unit} width={right - left} height={2 * unit} fill={theme.muted} opacity={0.6} />
      )}
      <g opacity={appear}>
        {isLine && (
          <polyline
            points={points.map(({ x, y }) => `${x},${y}`).join(" ")}
            fill="none"
            stroke={theme.accent}
            strokeWidth={5 * unit}
            strokeLinecap="round"
            strokeLinejoin="round"
          />
        )}
        {points.map(({ x, y, number, label }, i) => (
          <g key={i}>
            {isLine ? (
              <circle
                cx={x}
                cy={y}
                r={10 * unit}
                fill={theme.accent}
                stroke={theme.background}
                strokeWidth={3 * unit}
              />
            ) : (
              // The ground under a translucent bar keeps the grid lines from showing through it.
              [theme.background, isLast(i) ? theme.accent : theme.muted].map((fill, layer) => (
                <rect
                  key={layer}
                  x={x - bar / 2}
                  y={Math.min(y, zero)}
                  width={bar}
                  height={Math.abs(zero - y)}
                  rx={bar * 0.12}
                  fill={fill}
                  opacity={layer && !isLast(i) ? 0.5 : 1}
                />
              ))
            )}
            {/* The ground around the digits parts a steep line that runs through them. */}
            <text
              x={x}
              y={isLine ? y - 19 * unit : y > zero ? y + 12 * unit + 0.75 * numberSize : y - 12 * unit}
              fontSize={numberSize}
              fontWeight={800}
              stroke={theme.background}
              strokeWidth={isLine ? 8 * unit : 0}
              paintOrder="stroke"
            >
              {number}
            </text>
            <text x={x} y={bottom + 42 * unit} fontSize={labelSize}>
              {label}
            </text>
          </g>
        ))}
      </g>
    </>
  )
}

/** Opens as one large and several thin slices and turns into the true shares. */
function Donut({ items, scale, appear, change, width, height, unit, small, theme }: ChartProps) {
  const [x, y, radius] = [width * 0.5, height * 0.53, Math.min(width, height) * 0.28]
  const shown = items.map(({ value }, i) => value * change + ((1 - change) * (i ? 4 : 24) * scale.high) / 100)
  const sum = shown.reduce((total, value) => total + value, 0)
  // Nothing but zeros: the ring closes instead of keeping its shares to the end.
  const total = Math.max(sum, items.some(({ value }) => value > 0) ? 0 : 1) || 1
  const before = (i: number) => shown.slice(0, i).reduce((part, value) => part + value, 0) / total
  const rim = (share: number) => {
    const angle = (share - 0.25) * 2 * Math.PI
    return `${x + radius * Math.cos(angle)} ${y + radius * Math.sin(angle)}`
  }
  const room = (0.8 * width) / items.length
  const labelSize = Math.min(
    0.85 * small,
    ...items.map(
      ({ label, value }) => room / (emsOf(`${label} `) + Math.max(emsOf("100"), emsOf(numeral(value, value)))),
    ),
  )
  const sumText = numeral(sum, ...items.map(({ value }) => value))
  const sumSize = Math.min(small * 1.8, (radius * 0.96) / emsOf(sumText))
  const colorOf = (i: number) => (i === items.length - 1 ? theme.accent : theme.muted)

  return (
    <>
      <g stroke={theme.background} strokeWidth={5 * unit}>
        {shown.map((value, i) => {
          const share = value / total
          const look = {
            fill: colorOf(i),
            opacity: i === items.length - 1 ? appear : appear * (0.36 + 0.1 * i),
          }
          if (share <= 0) return null
          if (share >= 1 - 1e-7) return <circle key={i} cx={x} cy={y} r={radius} {...look} />
          const [from, to] = [rim(before(i)), rim(before(i) + share)]
          const arc = `A ${radius} ${radius} 0 ${share > 0.5 ? 1 : 0} 1 ${to}`
          return <path key={i} d={`M ${x} ${y} L ${from} ${arc} Z`} strokeLinejoin="round" {...look} />
        })}
      </g>
      <circle cx={x} cy={y} r={radius * 0.53} fill={theme.background} />
      <text x={x} y={y + (sumSize * 0.65) / 1.8} fontSize={sumSize} fontWeight={900} opacity={appear}>
        {sumText}
      </text>
      {items.map(({ label, value }, i) => (
        <text
          key={i}
          x={width * (0.1 + ((i + 0.5) * 0.8) / items.length)}
          y={height * 0.91}
          fontSize={labelSize}
          fill={colorOf(i)}
          opacity={appear}
        >
          {`${label} ${numeral(shown[i], value)}`}
        </text>
      ))}
    </>
  )
}

const LABELS = { zh: ["晨", "午", "暮", "夜", "次"], en: ["Dawn", "Noon", "Dusk", "Night", "Next"] }

function valuesOf(value: unknown): number[] {
  const values: unknown[] = Array.isArray(value) && value.length ? value.slice(0, 5) : meta.params.values.default
  return values.map(value => {
    const number = typeof value === "string" && value.trim() ? Number(value.replace(/[,\s%％$€£¥￥]/g, "")) : value
    return typeof number === "number" && Number.isFinite(number) ? number : 0
  })
}

/** How many decimals say what the value is: two, but more of a very small one. */
function decimalsOf(value: number): number {
  const most = clamp(1 - Math.floor(Math.log10(Math.abs(value) || 1)), 2, 20)
  const kept = Number(value.toFixed(most))
  let decimals = 0
  while (Number(kept.toFixed(decimals)) !== kept) decimals++
  return decimals
}

/** A number on its way to a value has as many decimals as that from the start. */
function numeral(shown: number, ...values: number[]): string {
  const decimals = Math.max(...values.map(decimalsOf))
  // Without adding zero, what rounds to nothing from below would read "-0".
  const rounded = Number(shown.toFixed(decimals)) + 0
  return rounded.toLocaleString("en-US", { minimumFractionDigits: decimals, maximumFractionDigits: decimals })
}

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

const textsIn = (value: unknown): string[] =>
  typeof value === "string" ? [value] : Object.values(value ?? {}).flatMap(textsIn)

/** Frequent in other languages that are written with Latin letters, and hardly ever English. */
const ELSEWHERE = new Set(
  `le la les des du et une est dans pour sur der die das und ist ein eine den von mit für auf nicht el los las del que es
una con por para il che di della sono per o os da uma não em het een van zijn dit och att som av är`.split(/\s/),
)
const ENGLISH = new Set(
  "the and of to is are a in it for with was on that we you our your at by from how what".split(" "),
)

/**
 * What a template says of its own is Chinese, English, or left out, as `language` says or as most of what the scene
 * shows and speaks. A Japanese or Korean text holds Han characters too.
 */
function languageOf({ params, sentences }: SceneInput): "zh" | "en" | "other" {
  if (params.language === "zh" || params.language === "en") return params.language
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  const latin = count(/\p{sc=Latn}+/gu)
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

function ownWords(input: SceneInput): OwnWords {
  const language = languageOf(input)
  return (zh: unknown, en: unknown, others: unknown = "") => ({ zh, en, other: others })[language] as any
}

/** Letters, digits and blanks: three take the place of one Han character, for which the limits are made. */
const NARROW = /[ -\u052f\u1e00-\u1fff\u2019]/

/** The trimmed text within its limit, ending after a whole word; the fallback when there is none. */
function clipped(value: unknown, length: number, fallback: string): string {
  // A year is often given as a number.
  const text = typeof value === "string" || Number.isFinite(value) ? String(value).trim() : ""
  let kept = ""
  let thirds = 0
  for (const character of text) {
    thirds += NARROW.test(character) ? 1 : 3
    if (thirds <= 3 * length) kept += character
  }
  if (kept === text || !NARROW.test(kept.slice(-1))) return kept || fallback
  const isInWord = /^[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]/u.test(text.slice(kept.length))
  const words = (isInWord && kept.replace(/[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]+$/u, "")) || kept
  return `${words.replace(/[\s,.:;-]+$/, "")}…`
}
// end of kit

const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation, particles and measure words stay with the one before. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const last = words.at(-1) ?? ""
    const isCounted = segment.length === 1 && /[一两二三四五六七八九十几每]$/.test(last)
    const joins = (!isWordLike && !opens) || PARTICLE.test(segment) || isCounted || /[\p{Ps}\p{Pi}]$/u.test(last)
    if (words.length && joins) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

/** The text as it is when a line holds it, or else with places to break it between words. */
const breakable = (text: string, ems = 0) =>
  emsOf(text) <= ems ? text : wordsOf(text).flatMap((word, i) => (i ? [<wbr key={i} />, word] : [word]))

/** The size, or the largest one below it at which the text fits with its words whole. */
function fittingSize(text: string, largest: number, width: number, height: number, lineHeight: number): number {
  const words = measured(text)
  let size = largest
  while (size > largest * 0.4 && linesOf(words, width / size) * lineHeight * size > height) size *= 0.98
  return size
}

const measured = (text: string) => wordsOf(text).map(emsOf)

function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
    if (word > ems) return Number.POSITIVE_INFINITY
    if (used + word > ems) {
      lines++
      used = 0
    }
    used += word
  }
  return lines
}

/** A little more than the boldest type takes, in ems. */
const emsOf = (text: string) => [...text].reduce((sum, character) => sum + widthOf(character), 0)

function widthOf(character: string): number {
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}
