// 时间刻度：事件沿一条带刻度的时间线逐点亮起，强调色的线从第一个事件长到最后一个；适合短时间线与历程。
// heading 标题、events 事件 {time 时间, label 事件}、language 说明语言、palette 配色。
import { ease, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * The component reads this object too: themes supplies the palettes, and the defaults of heading
 * and events are the Chinese fallbacks, so an edit here changes what is drawn.
 */
export const meta = {
  title: "时间刻度",
  category: "步骤",
  aesthetic: "时间线",
  techniques: ["逐点揭示", "刻线推进"],
  bestFor: ["虚构项目历程", "事件先后", "短时间线"],
  notFor: ["精确日期计算", "超过五个事件"],
  slots: ["language", "heading", "events", "palette"],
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
    heading: { label: "标题", type: "text", default: "一段创作旅程", maxLength: 18 },
    events: {
      label: "事件",
      type: "list",
      item: [
        { key: "time", label: "时间", type: "text" },
        { key: "label", label: "事件", type: "text" },
      ],
      default: [
        { time: "01", label: "发现线索" },
        { time: "02", label: "整理思路" },
        { time: "03", label: "形成画面" },
      ],
      max: 5,
      maxLength: 12,
      help: "时间不超过 8 字，事件不超过 12 字",
    },
    palette: {
      label: "配色",
      type: "select",
      options: [
        { value: "archive", label: "纸本档案" },
        { value: "night", label: "深蓝夜" },
        { value: "mint", label: "薄荷" },
        { value: "rose", label: "玫瑰灰" },
      ],
      help: "留空跟随制作设定的配色",
    },
  },
  themes: [
    { id: "archive", name: "纸本档案", background: "#F3EBDD", accent: "#C7653F", text: "#282D31", muted: "#818078" },
    { id: "night", name: "深蓝夜", background: "#0E1B2B", accent: "#F1BD66", text: "#F6F4E9", muted: "#8FA4B3" },
    { id: "mint", name: "薄荷", background: "#132A29", accent: "#78E0BE", text: "#EAF8F1", muted: "#9ABBB3" },
    { id: "rose", name: "玫瑰灰", background: "#31252B", accent: "#F2A4AD", text: "#FFF0ED", muted: "#BBA5AA" },
  ],
  license: { spdx: "MIT", attribution: true, commercial: true, redistribution: true },
}

export default function TimelineRail(input: SceneInput) {
  const { aspect, sentences, params, fonts } = input
  const { t, box, reveal, fadeOut } = useScene(input)
  const { width: W, height: H } = box
  // An empty or unknown palette falls back to the theme of the input. The ids in themes have to
  // equal the option values of palette.
  const theme = meta.themes.find(({ id }) => id === params.palette) ?? input.theme
  // Must come before heading and events, whose fallbacks depend on the language it settles.
  const own = ownWords(input)
  const heading = clipped(params.heading, 18, own(meta.params.heading.default, "How it was made"))
  const events = eventsOf(params.events, own)
  const portrait = aspect === "portrait"
  // Sizes scale with the tighter side: a box of 1600 by 900 gives min(1.6, 1.34), so 1.34.
  const unit = Math.min(W / 1000, H / 670)

  /** A place on the rail, from 0 to 1. */
  const place = (share: number) =>
    portrait ? { x: 0.19 * W, y: H * (0.24 + 0.67 * share) } : { x: W * (0.09 + 0.82 * share), y: 0.55 * H }
  // Three events stand at shares 0, 0.5 and 1. The lower bound of 1 keeps a single event from
  // dividing zero by zero and puts it at the start of the rail.
  const placeOf = (i: number) => place(i / Math.max(1, events.length - 1))
  // The accent line starts with the first sentence, or at 0 without one, and takes 1.9 s whatever
  // the number of events.
  const grown = ease((t - (sentences[0]?.start ?? 0)) / 1.9)
  const last = sentences.length - 1
  // Events beyond the last sentence share it, 0.12 s apart: with three sentences and five events,
  // events 3 and 4 follow event 2 by 0.12 and 0.24 s.
  const valueAt = (i: number) => {
    if (last < 0) return ease((t - 0.43 * i) / 0.65)
    return reveal(Math.min(i, last), { offset: Math.max(0, i - last) * 0.12, seconds: 0.65 })
  }

  // Texts centred on the outer events end at the edges of the box.
  const room = portrait ? 0.81 * W - 34 * unit : 0.18 * W
  // eventsOf returns at least one event, so these divisions by the count hold.
  const timeSize = Math.min(52 * unit, portrait ? 0.17 * W : (0.28 * W) / events.length)
  // One size for all times, set by the widest one. Unlike the labels, times stay on one line and
  // have no lower bound.
  const times = Math.min(timeSize, ...events.map(({ time }) => room / emsOf(time)))
  const labelSize = Math.min(34 * unit, portrait ? 0.07 * W : W / events.length / 5)
  // The height of 2.6 label sizes admits two lines at 1.25 each. The smallest result serves all
  // labels, so they look alike.
  const labels = Math.min(...events.map(({ label }) => fittingSize(label, labelSize, room, labelSize * 2.6, 1.25)))

  // Letters stand a little apart.
  const headingWidth = W / 1.06
  // emsOf knows nothing of letter spacing, so the heading is fitted to a width about 6% narrower
  // than the box. Its height limit of 0.125 H keeps it above the rule drawn at 0.14 H.
  const headingSize = fittingSize(heading, Math.min(72 * unit, W / 8), headingWidth, H * 0.125, 1.1)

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
            letterSpacing: "0.04em",
          }}
        >
          {breakable(heading, headingWidth / headingSize)}
        </div>
        <svg
          viewBox={`0 0 ${W} ${H}`}
          style={{ position: "absolute", inset: 0, width: W, height: H, overflow: "visible" }}
        >
          <rect y={H * 0.14} width={W} height={2 * unit} fill={theme.muted} opacity={0.5} />
          {Array.from({ length: 18 }, (_, i) => {
            // The 18 ticks divide the rail evenly and do not depend on the events: the middle one
            // of three events falls between ticks 8 and 9.
            const { x, y } = place(i / 17)
            const [width, height] = portrait ? [18 * unit, 2 * unit] : [2 * unit, 18 * unit]
            // A rect is placed by its top left corner; half its size is taken off to centre it on
            // the rail.
            const corner = { x: x - width / 2, y: y - height / 2 }
            return <rect key={i} {...corner} width={width} height={height} fill={theme.muted} opacity={0.25} />
          })}
          {events.length > 1 && (
            <>
              <Line from={place(0)} to={place(1)} color={theme.muted} width={4 * unit} opacity={0.4} />
              {grown > 0 && <Line from={place(0)} to={place(grown)} color={theme.accent} width={6 * unit} />}
            </>
          )}
          {events.map(({ time, label }, i) => {
            // SVG text does not wrap by itself, so linesOf makes the lines and each tspan sets x
            // again to return to the start. The first row has a dy of 0, later rows move down by
            // one line height.
            const { x, y } = placeOf(i)
            const left = portrait ? x + 34 * unit : x
            return (
              <g key={i} textAnchor={portrait ? "start" : "middle"} opacity={valueAt(i)}>
                <circle
                  cx={x}
                  cy={y}
                  r={(i === events.length - 1 ? 13 : 10) * unit}
                  fill={theme.accent}
                  stroke={theme.background}
                  strokeWidth={4 * unit}
                />
                <text x={left} y={y - (portrait ? 8 : 34) * unit} fontSize={times} fontWeight={900} fill={theme.accent}>
                  {time}
                </text>
                <text y={y + (portrait ? 34 : 62) * unit} fontSize={labels} fontWeight={700} fill={theme.text}>
                  {linesOf(wordsOf(label), room / labels).map((line, row) => (
                    <tspan key={row} x={left} dy={row && labels * 1.25}>
                      {line}
                    </tspan>
                  ))}
                </text>
              </g>
            )
          })}
          <text y={H} fontSize={Math.max(16 * unit, 18)} letterSpacing="0.16em" fill={theme.muted}>
            {own(`编年 / ${events.length} 个节点`, `CHRONICLE / ${events.length} MOMENTS`)}
          </text>
        </svg>
      </div>
    </div>
  )
}

/**
 * In pixels of the box, since the viewBox has the same width and height as the drawing.
 */
type Point = { x: number; y: number }
type LineProps = { from: Point; to: Point; color: string; width: number; opacity?: number }

/**
 * A round cap paints a dot even on a line of no length, hence the caller's test that grown is
 * above 0.
 */
function Line({ from, to, color, width, opacity }: LineProps) {
  return (
    <line
      x1={from.x}
      y1={from.y}
      x2={to.x}
      y2={to.y}
      stroke={color}
      strokeWidth={width}
      strokeLinecap="round"
      opacity={opacity}
    />
  )
}

/**
 * Also the source of the times for a scene in neither Chinese nor English, which then shows 01 to
 * 03 without labels.
 */
const MAKING = [
  { time: "01", label: "Find a clue" },
  { time: "02", label: "Sort ideas" },
  { time: "03", label: "Draw it" },
]

function eventsOf(value: unknown, own: OwnWords) {
  // The limit of five holds here whatever the editor lets through.
  const entries: unknown[] = Array.isArray(value) ? value.slice(0, 5) : []
  const events = entries.flatMap((entry, i) => {
    // Entries that are not objects are dropped, but i still counts them: after a null, an entry
    // without a time is numbered 02.
    if (typeof entry !== "object" || !entry) return []
    const { time, label } = entry as Record<string, unknown>
    return {
      time: clipped(time, 8, String(i + 1).padStart(2, "0")),
      label: clipped(label, 12, own("未命名节点", "Untitled")),
    }
  })
  return events.length
    ? events
    : own(
        meta.params.events.default,
        MAKING,
        MAKING.map(({ time }) => ({ time, label: "" })),
      )
}

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Collects strings at any depth of lists and objects. Numbers and booleans have no values to walk
 * and add nothing.
 */
const textsIn = (value: unknown): string[] =>
  typeof value === "string" ? [value] : Object.values(value ?? {}).flatMap(textsIn)

/** Frequent in other languages that are written with Latin letters, and hardly ever English. */
const ELSEWHERE = new Set(
  `le la les des du et une est dans pour sur der die das und ist ein eine den von mit für auf nicht el los las del que es
una con por para il che di della sono per o os da uma não em het een van zijn dit och att som av är`.split(/\s/),
)
/**
 * Shares no word with ELSEWHERE, so a word counts for one side at most.
 */
const ENGLISH = new Set(
  "the and of to is are a in it for with was on that we you our your at by from how what".split(" "),
)

/**
 * What a template says of its own is Chinese, English, or left out, as `language` says or as most of what the scene
 * shows and speaks. A Japanese or Korean text holds Han characters too.
 */
function languageOf({ params, sentences }: SceneInput): "zh" | "en" | "other" {
  if (params.language === "zh" || params.language === "en") return params.language
  // Without the filter, values such as "night" or a colour code would count as Latin words and tip
  // a Chinese scene towards English.
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  const latin = count(/\p{sc=Latn}+/gu)
  // Han is counted by character, Latin by run of letters. Kana and Hangul weigh five each because
  // Japanese mixes them with Han: "物語の始まり" has 3 Han against 15, so it is not taken for Chinese.
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  // The double negation means letters of any script not listed, such as Cyrillic, counted by run.
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  // A scene without any text ends here as well, 0 against 0, and counts as Chinese.
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  // A tie, or no known word at all, gives English.
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

/**
 * With two arguments the third language gets an empty string; the generic form lets the caller
 * supply its own value for it.
 */
type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

function ownWords(input: SceneInput): OwnWords {
  const language = languageOf(input)
  // The language is settled once per call of ownWords; the returned function only picks. All its
  // arguments are evaluated beforehand.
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
  // A limit of 12 means 36 thirds: 12 Han characters or 36 Latin letters. The sum only grows, so
  // kept is a prefix of the text, which the slice by its length below relies on.
  for (const character of text) {
    thirds += NARROW.test(character) ? 1 : 3
    if (thirds <= 3 * length) kept += character
  }
  // A text cut after a Han character ends there without an ellipsis; one cut after a narrow
  // character goes on to the word handling.
  if (kept === text || !NARROW.test(kept.slice(-1))) return kept || fallback
  const isInWord = /^[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]/u.test(text.slice(kept.length))
  // With a limit of 8, "September and October 2024" is cut after "20". The next character is a
  // digit, so the piece goes and "September and October…" remains. If nothing would be left, the
  // cut word stays.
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
    // The segmenter gives spaces as segments of their own; here they end up at the close of the
    // word before, as in "Find ", "a ", "clue".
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
  const words = wordsOf(text)
  let size = largest
  const fits = () => {
    // The width needs its own test, because linesOf lets a word wider than the line stick out
    // instead of reporting it.
    const lines = linesOf(words, width / size)
    return lines.length * lineHeight * size <= height && lines.every(line => emsOf(line) * size <= width)
  }
  // Steps of 4% down to about 40% of the largest size; there it stops even if the text does not
  // fit.
  while (size > largest * 0.4 && !fits()) size *= 0.96
  return size
}

/** Lines of at most so many ems, as even as their number allows; only a longer word sticks out. */
function linesOf(words: string[], ems: number): string[] {
  const filled = (ems: number) =>
    words.reduce<string[]>((lines, word) => {
      const line = (lines.at(-1) ?? "") + word
      // The space at the end of a line takes no room in the test but stays in the text, ready for
      // the next word.
      if (lines.length && emsOf(line.trimEnd()) <= ems) lines[lines.length - 1] = line
      else lines.push(word)
      return lines
    }, [])
  const count = filled(ems).length
  // Takes the narrowest share that needs no extra line. Five words of 2 ems at a limit of 8 fill
  // lines of 8 and 2; at 0.8 the limit is 6.4 and they become 6 and 4, still two lines.
  const even = [0.5, 0.6, 0.7, 0.8, 0.9].find(share => filled(ems * share).length === count) ?? 1
  return filled(ems * even).map(line => line.trimEnd())
}

/** A little more than the boldest type takes, in ems. */
const emsOf = (text: string) => [...text].reduce((sum, character) => sum + widthOf(character), 0)

function widthOf(character: string): number {
  // These estimates alone decide where the labels break, as nothing is measured in the browser.
  // Too low a width would let the text run past its room.
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}
