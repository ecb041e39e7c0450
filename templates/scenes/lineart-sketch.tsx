// 线稿生长：一株植物先被逐笔画出，再长出叶子和火花，最后标题落在一旁；适合想法成形与创作步骤的开场。
// title 主标题、kicker 左上标识、note 底部说明、palette 配色。
import { clamp, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * The component reads the default texts and the themes back from here. A palette option takes
 * effect through the theme whose id equals its value, so the two lists must stay in step. The
 * limits 18, 24 and 34 are repeated in the calls of clipped.
 */
export const meta = {
  title: "线稿生长",
  category: "故事插画",
  aesthetic: "线稿手绘",
  techniques: ["路径描绘", "重复轮廓", "错位标注"],
  bestFor: ["想法成形", "自然观察", "创作步骤"],
  notFor: ["精确工程制图", "长篇正文"],
  slots: ["title", "kicker", "note", "palette"],
  params: {
    title: { label: "主标题", type: "text", default: "让想法慢慢生长", maxLength: 18, help: "建议不超过 12 字" },
    kicker: { label: "左上标识", type: "text", default: "灵感 / 01", maxLength: 24 },
    note: { label: "底部说明", type: "text", default: "从一条线，长成一片风景。", maxLength: 34 },
    palette: {
      label: "配色",
      type: "select",
      options: [
        { value: "paper", label: "素描纸" },
        { value: "midnight", label: "夜蓝图" },
        { value: "clay", label: "陶土" },
        { value: "mint", label: "薄荷" },
      ],
      help: "留空跟随制作设定的配色",
    },
  },
  themes: [
    { id: "paper", name: "素描纸", background: "#F3EFE4", accent: "#C05B3F", text: "#263039", muted: "#71807E" },
    { id: "midnight", name: "夜蓝图", background: "#17242C", accent: "#E5B56C", text: "#F1EAD9", muted: "#9CB1AE" },
    { id: "clay", name: "陶土", background: "#EBD9C7", accent: "#A24435", text: "#372D2C", muted: "#87736A" },
    { id: "mint", name: "薄荷", background: "#DBEBE3", accent: "#347F68", text: "#233D36", muted: "#6B8F83" },
  ],
  license: { spdx: "MIT", attribution: true, commercial: true, redistribution: true },
}

/**
 * The whole picture follows from three shares, draw, bloom and text, and nothing is remembered
 * between frames. The text block is measured from the bottom up: the note's height is known first,
 * and the title gets what remains.
 */
export default function LineartSketch(input: SceneInput) {
  const { frame, durationInFrames, aspect, sentences, params, fonts } = input
  const { t, box, reveal } = useScene(input)
  const { width: W, height: H } = box
  // A palette that is empty or matches no id falls through to the theme of the scene.
  const theme = meta.themes.find(({ id }) => id === params.palette) ?? input.theme
  const own = ownWords(input)
  // A given text is cut to the limit, and an empty one is replaced by the template's own words. In
  // a scene that is neither Chinese nor English those words are "", so the title stays blank.
  const title = clipped(params.title, 18, own(meta.params.title.default, "Let it grow"))
  const kicker = clipped(params.kicker, 24, own(meta.params.kicker.default, "IDEA / 01"))
  const note = clipped(params.note, 34, own(meta.params.note.default, "From one line to a landscape."))

  const last = sentences.length - 1
  // The three beats overlap. Without narration at t = 0.8, draw is finished, bloom is at 0.32 /
  // 0.65, about 0.49, and text has yet to start, since its beat begins at 0.96.
  const [draw, bloom, text] = [0, 1, 2].map(beat => {
    if (last < 0) return clamp((t - beat * 0.48) / 0.65)
    // Beats without a sentence of their own share the last one, half a second apart. With one
    // sentence the offsets are 0, 0.5 and 1; with two, the text follows the second by 0.5; with
    // three or more, all are 0.
    return reveal(Math.min(beat, last), { offset: Math.max(0, beat - last) * 0.5, seconds: 0.65 })
  })

  const wide = aspect === "landscape"
  // Side by side, the art begins at 0.49 W, just right of the text, which ends at 0.47 W. Stacked,
  // it ends at 0.59 H, above the text at 0.62 H. Change both objects together or they overlap.
  const art = wide
    ? { left: 0.49 * W, top: 0.03 * H, width: 0.48 * W, height: 0.89 * H }
    : { left: 0.07 * W, top: 0.04 * H, width: 0.86 * W, height: 0.55 * H }
  const block = wide
    ? { left: 0.05 * W, top: 0.17 * H, width: 0.42 * W }
    : { left: 0.07 * W, top: 0.62 * H, width: 0.86 * W }

  // A long title becomes smaller rather than push the note out of the box.
  const kickerSize = clamp(0.021 * W, 17, 27)
  const noteSize = clamp(0.028 * W, 21, 31)
  // The note has a fixed size, so its lines can be counted before the title is fitted.
  const noteLines = linesOf(measured(note), block.width / noteSize)
  // 75 is the sum of the fixed distances in the markup below: 22 above the rule, 3 for the rule,
  // 26 above the title and 24 above the note. The factors 1.2 and 1.45 are the line heights there,
  // and the kicker is counted as one line.
  const room = H - block.top - kickerSize * 1.2 - 75 - noteLines * noteSize * 1.45
  const titleLargest = wide ? clamp(W / 13, 34, 80) : clamp(W / 9, 34, 65)
  // 1.16 has to equal the title's line height below, or the fitted height is not the drawn one.
  const titleSize = fittingSize(title, titleLargest, block.width, room, 1.16)

  // The outer element fills the frame and carries the background, while the inner one keeps to the
  // box. The fade takes the last nine frames: with 9 left the opacity is 1, and on the final
  // frame, with 1 left, it is 1/9.
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: fonts.text,
        opacity: clamp((durationInFrames - frame) / 9),
      }}
    >
      <div style={{ position: "absolute", left: box.left, top: box.top, width: W, height: H }}>
        <Plant draw={draw} bloom={bloom} theme={theme} style={{ position: "absolute", ...art }} />
        <div style={{ ...WRAP, position: "absolute", ...block }}>
          <div
            style={{
              fontSize: kickerSize,
              fontWeight: 800,
              lineHeight: 1.2,
              letterSpacing: "0.17em",
              color: theme.accent,
            }}
          >
            {kicker}
          </div>
          <div
            style={{
              width: Math.min(100, 0.15 * W),
              height: 3,
              marginTop: 22,
              background: theme.accent,
              transform: `scaleX(${draw})`,
              transformOrigin: "left",
            }}
          />
          <div style={{ opacity: text }}>
            <div
              style={{
                marginTop: 26,
                fontSize: titleSize,
                fontWeight: 800,
                lineHeight: 1.16,
                letterSpacing: "-0.045em",
                transform: `translateY(${(1 - text) * 24}px)`,
              }}
            >
              {breakable(title, block.width / titleSize)}
            </div>
            <div style={{ marginTop: 24, fontSize: noteSize, lineHeight: 1.45, color: theme.muted }}>
              {breakable(note, block.width / noteSize)}
            </div>
          </div>
        </div>
      </div>
    </div>
  )
}

/**
 * Coordinates belong to the 1000 by 900 view box. The path starts at the foot, because the dash
 * that reveals it grows from the path's start.
 */
const STEM = "M500 795C495 640 516 485 505 270"
/**
 * Each branch starts at the stem and runs outward, for the same reason.
 */
const BRANCHES = [
  "M504 618C378 607 322 557 245 470",
  "M509 535C612 515 680 445 733 360",
  "M506 415C423 387 384 316 373 223",
]
/**
 * The points are the ends of the three branches and the tip of the stem, so a moved path needs its
 * leaf moved too. The x values serve as React keys and must differ; turn is in degrees.
 */
const LEAVES = [
  { x: 245, y: 470, turn: -29 },
  { x: 733, y: 360, turn: 26 },
  { x: 373, y: 223, turn: -30 },
  { x: 505, y: 270, turn: 0 },
]

/**
 * Both shares run from 0 to 1: draw uncovers the lines, and bloom brings in leaves, ground line
 * and spark.
 */
type PlantProps = {
  draw: number
  bloom: number
  theme: SceneInput["theme"]
  style: { position: "absolute"; left: number; top: number; width: number; height: number }
}

/**
 * With pathLength 1 a dash is a share of its path, so at draw = 0.25 a quarter of every line
 * shows, whatever its length; the gap of 2 keeps a second dash out. At draw = 0 the lines are
 * omitted, as round caps would leave dots. A leaf scales about its own origin, the joint, from
 * 0.25 to 1, so it stays attached while it grows.
 */
function Plant({ draw, bloom, theme, style }: PlantProps) {
  const { accent, text, muted } = theme
  return (
    <svg viewBox="0 0 1000 900" fill="none" strokeLinecap="round" strokeLinejoin="round" style={style}>
      <g stroke={muted} strokeWidth={2}>
        <circle cx={500} cy={440} r={367} strokeDasharray="4 13" opacity={0.55} />
        <circle cx={500} cy={440} r={315} opacity={0.35} />
      </g>
      <g stroke={muted} strokeWidth={20} opacity={0.18} transform="translate(7 6)">
        {[STEM, ...BRANCHES].map(path => (
          <path key={path} d={path} />
        ))}
      </g>
      <path d="M350 807Q500 824 650 807" stroke={accent} strokeWidth={5} opacity={bloom} />
      {draw > 0 &&
        [STEM, ...BRANCHES].map((path, i) => (
          <path
            key={path}
            d={path}
            pathLength={1}
            strokeDasharray={`${draw} 2`}
            stroke={text}
            strokeWidth={i ? 10 : 15}
          />
        ))}
      {LEAVES.map(({ x, y, turn }) => (
        <g
          key={x}
          transform={`translate(${x} ${y}) rotate(${turn}) scale(${0.25 + 0.75 * bloom})`}
          stroke={text}
          opacity={bloom}
        >
          <path d="M0 0C-62 -42 -72 -124 -11 -178C46 -128 48 -46 0 0Z" fill={accent} fillOpacity={0.25} stroke="none" />
          <path d="M0 0C38 -58 112 -62 161 -11C112 34 42 38 0 0Z" strokeWidth={8} />
          <path d="M0 0Q-14 -92 -11 -178M0 0Q84 -22 161 -11" strokeWidth={4} opacity={0.6} />
        </g>
      ))}
      <g opacity={bloom}>
        <circle cx={792} cy={177} r={37} fill={accent} opacity={0.12} />
        <path d="M754 177H830M792 139V215" stroke={accent} strokeWidth={4} />
      </g>
    </svg>
  )
}

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Walks lists and objects to any depth and keeps the strings. Null, numbers and booleans yield
 * nothing.
 */
const textsIn = (value: unknown): string[] =>
  typeof value === "string" ? [value] : Object.values(value ?? {}).flatMap(textsIn)

/** Frequent in other languages that are written with Latin letters, and hardly ever English. */
const ELSEWHERE = new Set(
  `le la les des du et une est dans pour sur der die das und ist ein eine den von mit für auf nicht el los las del que es
una con por para il che di della sono per o os da uma não em het een van zijn dit och att som av är`.split(/\s/),
)
/**
 * Weighed against ELSEWHERE, with which it shares no word. Entries must be lower case, as the text
 * is lowered before the lookup.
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
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  // The patterns need the g flag: with it the length is the number of matches. No match gives
  // null, hence the 0.
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  // Latin is counted in runs, roughly words, but Han in single characters.
  const latin = count(/\p{sc=Latn}+/gu)
  // Kana and Hangul weigh five each, so that a few outvote the Han characters around them:
  // "こんにちは世界" gives 25 against 2 and is not taken for Chinese.
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  // A tie goes to Chinese, and so does a scene without any text, where all counts are 0.
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  // "Le jardin de la ville" has two foreign words and no English one, so it is "other". "Café in
  // the city" has one against two and stays "en", as does a text with no listed word at all.
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

/**
 * The language is settled once for the scene; the function returned merely picks.
 */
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
  // Stays a prefix of the text: the count goes on rising past the limit, so no later, narrower
  // character can slip in.
  let kept = ""
  let thirds = 0
  for (const character of text) {
    thirds += NARROW.test(character) ? 1 : 3
    if (thirds <= 3 * length) kept += character
  }
  // An uncut text leaves here, as does one cut after a Han character, which needs no whole word
  // and gets no ellipsis.
  if (kept === text || !NARROW.test(kept.slice(-1))) return kept || fallback
  const isInWord = /^[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]/u.test(text.slice(kept.length))
  // With a limit of 3, "Hello world" is kept as "Hello wor" and goes back to "Hello". A single
  // word longer than the limit would vanish this way, so it is cut inside instead.
  const words = (isInWord && kept.replace(/[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]+$/u, "")) || kept
  return `${words.replace(/[\s,.:;-]+$/, "")}…`
}
// end of kit

const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation, particles and measure words stay with the one before. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  // The segments cover the whole text, blanks included, so the words joined together give the text
  // back.
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    // An opening bracket or quote starts a word and then draws the next segment to itself.
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const last = words.at(-1) ?? ""
    const isCounted = segment.length === 1 && /[一两二三四五六七八九十几每]$/.test(last)
    const joins = (!isWordLike && !opens) || PARTICLE.test(segment) || isCounted || /[\p{Ps}\p{Pi}]$/u.test(last)
    // The first segment has nothing before it to join, even when it is punctuation.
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
  // Steps down by 2% and gives up near 40% of the largest size, so a very long text may still
  // exceed the height.
  while (size > largest * 0.4 && linesOf(words, width / size) * lineHeight * size > height) size *= 0.98
  return size
}

const measured = (text: string) => wordsOf(text).map(emsOf)

/**
 * Fills lines greedily: widths 4, 3 and 5 in lines of 8 make two lines. No words at all count as
 * one line.
 */
function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
    // An infinite count fails every height and so forces a smaller size, where the line holds more
    // ems.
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
  // Han characters and emoji alike lie above this bound. The order of the tests below matters: I,
  // J, M and W must be met before the general capitals.
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}
