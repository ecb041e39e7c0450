// 示意路线：标记沿一条折线走过三到五站，走近哪一站，哪一站就亮起；是概念图，脚注标明不是地图。
// heading 标题、stops 站点、language 脚注语言、palette 配色。
import { clamp, ease, type SceneInput, useScene } from "@quenlomir/scene"

export const meta = {
  title: "示意路线",
  category: "关系",
  aesthetic: "地图路线",
  techniques: ["SVG 路径描画", "站点接力"],
  bestFor: ["步骤走向", "抽象旅程", "概念之间的连接"],
  notFor: ["真实地理导航", "地图比例展示"],
  slots: ["language", "heading", "stops", "palette"],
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
    heading: { label: "标题", type: "text", default: "从想法到画面", maxLength: 17 },
    stops: {
      label: "站点",
      type: "list",
      default: ["收集", "编排", "成形", "呈现"],
      min: 3,
      max: 5,
      maxLength: 8,
      help: "少于三站时用默认站点",
    },
    palette: {
      label: "配色",
      type: "select",
      options: [
        { value: "navy", label: "午夜航线" },
        { value: "sand", label: "沙丘" },
        { value: "forest", label: "森林" },
        { value: "violet", label: "暮紫" },
      ],
      help: "留空跟随制作设定的配色",
    },
  },
  themes: [
    { id: "navy", name: "午夜航线", background: "#0C1C30", accent: "#F7C96A", text: "#F2F6FA", muted: "#92ACBB" },
    { id: "sand", name: "沙丘", background: "#F1E9D9", accent: "#D36944", text: "#25323B", muted: "#77858A" },
    { id: "forest", name: "森林", background: "#17332E", accent: "#BEF094", text: "#F1F8E8", muted: "#9AB8AB" },
    { id: "violet", name: "暮紫", background: "#2B2345", accent: "#FFB6DA", text: "#FFF6FC", muted: "#B7AACA" },
  ],
  license: { spdx: "MIT", attribution: true, commercial: true, redistribution: true },
}

export default function MapRoute(input: SceneInput) {
  const { aspect, sentences, params, fonts } = input
  const { t, box, fadeOut } = useScene(input)
  const { width: W, height: H } = box
  const theme = meta.themes.find(({ id }) => id === params.palette) ?? input.theme
  const own = ownWords(input)
  const heading = clipped(params.heading, 17, own(meta.params.heading.default, "Idea to picture"))
  const stops = stopsOf(params.stops, own)
  const portrait = aspect === "portrait"
  const unit = Math.min(W / 1000, H / 660)

  const points = stops.map((_, i) => {
    const share = i / (stops.length - 1)
    return portrait
      ? { x: W * [0.25, 0.72, 0.34, 0.68, 0.3][i], y: H * (0.27 + 0.6 * share) }
      : { x: W * (0.1 + 0.8 * share), y: H * [0.59, 0.36, 0.68, 0.4, 0.61][i] }
  })
  const travel = ease((t - (sentences[0]?.start ?? 0)) / 1.9)
  const { marker, position } = walk(points, travel)
  const passed = [...points.slice(0, Math.floor(position) + 1), marker]
  const room = portrait ? 0.55 * W : 0.31 * W
  const largest = Math.min(33 * unit, portrait ? 0.23 * W : (0.36 * W) / stops.length)
  const labelSize = Math.min(largest, ...stops.map(stop => room / emsOf(stop)))

  /** The middle of a name's baseline: inside the bend, or where the route does not run through it. */
  const labelAt = (i: number): Point => {
    const { x, y } = points[i]
    const side = i % 2 ? -1 : 1
    const half = (emsOf(stops[i]) * labelSize) / 2
    // A long name at the edge moves in rather than leave the box.
    const [inside, aside] = portrait
      ? [
          { x: x + side * (25 * unit + half), y: y - 24 * unit },
          { x: x + side * (70 * unit + half), y: y + 0.35 * labelSize },
        ]
      : [
          { x: clamp(x, half, W - half), y: y + (i % 2 ? 60 : -40) * unit },
          { x: clamp(x, half, W - half), y: y + (i % 2 ? -36 : 60) * unit },
        ]
    const centre = { x: inside.x, y: inside.y - 0.38 * labelSize }
    return passes(points, centre, half + 4 * unit, labelSize / 2 + 4 * unit) ? aside : inside
  }

  const headingSize = fittingSize(heading, Math.min(70 * unit, W / 8), W, H * 0.135, 1.1)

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
          }}
        >
          {breakable(heading, W / headingSize)}
        </div>
        <svg
          viewBox={`0 0 ${W} ${H}`}
          fill="none"
          strokeLinecap="round"
          strokeLinejoin="round"
          style={{ position: "absolute", inset: 0, width: W, height: H, overflow: "visible" }}
        >
          <rect y={H * 0.15} width={W} height={2 * unit} fill={theme.muted} opacity={0.45} />
          <g stroke={theme.muted} strokeWidth={unit} strokeLinecap="butt" opacity={0.14}>
            {[0, 1, 2].map(k => (
              <ellipse
                key={k}
                cx={0.5 * W}
                cy={0.57 * H}
                rx={(0.3 + 0.17 * k) * W}
                ry={(0.16 + 0.12 * k) * H}
                strokeDasharray={`${4 * unit} ${12 * unit}`}
              />
            ))}
          </g>
          <polyline points={pathOf(points)} stroke={theme.muted} strokeWidth={8 * unit} opacity={0.45} />
          {travel > 0 && <polyline points={pathOf(passed)} stroke={theme.accent} strokeWidth={8 * unit} />}
          {points.map(({ x, y }, i) => {
            return (
              <g key={i} opacity={ease(4 * (position - i + 0.14))}>
                <circle
                  cx={x}
                  cy={y}
                  r={17 * unit}
                  fill={theme.background}
                  stroke={theme.accent}
                  strokeWidth={5 * unit}
                />
                <circle cx={x} cy={y} r={6 * unit} fill={theme.accent} />
                <text {...labelAt(i)} textAnchor="middle" fontSize={labelSize} fontWeight={800} fill={theme.text}>
                  {stops[i]}
                </text>
              </g>
            )
          })}
          <circle cx={marker.x} cy={marker.y} r={12 * unit} fill={theme.accent} opacity={travel} />
          <text y={H} fontSize={Math.max(17 * unit, 18)} letterSpacing="0.1em" fill={theme.muted}>
            {own("示意路线 · 非地理地图", "Concept route · not a geographic map")}
          </text>
        </svg>
      </div>
    </div>
  )
}

type Point = { x: number; y: number }

const pathOf = (points: Point[]) => points.map(({ x, y }) => `${x},${y}`).join(" ")

/** Where the marker is after a share of the route, also as a position among the stops: 1.5 is between two and three. */
function walk(points: Point[], share: number): { marker: Point; position: number } {
  const lengths = points.slice(1).map((to, i) => Math.hypot(to.x - points[i].x, to.y - points[i].y))
  let left = share * lengths.reduce((sum, length) => sum + length, 0)
  let segment = 0
  while (segment < lengths.length - 1 && left > lengths[segment]) left -= lengths[segment++]
  const part = clamp(left / lengths[segment])
  const [from, to] = [points[segment], points[segment + 1]]
  return {
    marker: { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part },
    position: segment + part,
  }
}

/** Whether the route enters the box that reaches so far from its centre. */
function passes(points: Point[], centre: Point, across: number, down: number): boolean {
  return Array.from({ length: 400 }, (_, i) => walk(points, i / 399).marker).some(
    ({ x, y }) => Math.abs(x - centre.x) < across && Math.abs(y - centre.y) < down,
  )
}

function stopsOf(value: unknown, own: OwnWords): string[] {
  const given: unknown[] = Array.isArray(value) ? value.slice(0, 5) : []
  if (given.length < 3)
    return own(meta.params.stops.default, ["Collect", "Arrange", "Shape", "Show"], ["1", "2", "3", "4"])
  return given.map((stop, i) => clipped(stop, 8, `${own("站点", "Stop ")}${i + 1}`))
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
