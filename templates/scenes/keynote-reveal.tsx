// 产品揭示：先报出名字和主张，再由一道光从左到右扫出一件灯一样的物件，最后标签围上来；适合虚构产品和概念亮相。
// heading 产品名称、claim 核心主张、kicker 页眉标识、points 环绕标签、palette 配色。
import { clamp, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * The limits given here are repeated as plain numbers in the component: 12, 24 and 24 in its calls
 * of clipped, 10 and 3 in labelsOf. Change them together. The defaults are also read at run time,
 * as the Chinese wording that own may pick.
 */
export const meta = {
  title: "产品揭示",
  category: "语义卡",
  aesthetic: "发布会",
  techniques: ["中央主物", "遮罩显影", "光扫轮廓"],
  bestFor: ["虚构产品亮相", "概念发布", "单一主张"],
  notFor: ["参数对照表", "复杂产品细节"],
  slots: ["heading", "claim", "kicker", "points", "palette"],
  params: {
    heading: { label: "产品名称", type: "text", default: "光序", maxLength: 12, help: "虚构产品名称" },
    claim: { label: "核心主张", type: "text", default: "让光，跟随你的节奏。", maxLength: 24 },
    kicker: { label: "页眉标识", type: "text", default: "新品亮相 / 01", maxLength: 24 },
    points: { label: "环绕标签", type: "list", default: ["柔和光域", "轻触即亮", "静默陪伴"], max: 3, maxLength: 10 },
    palette: {
      label: "配色",
      type: "select",
      options: [
        { value: "ivory", label: "象牙" },
        { value: "navy", label: "海军蓝" },
        { value: "sage", label: "鼠尾草" },
        { value: "rose", label: "浅蔷薇" },
      ],
      help: "留空跟随制作设定的配色",
    },
  },
  themes: [
    { id: "ivory", name: "象牙", background: "#F3F0E7", accent: "#AA4A35", text: "#27343C", muted: "#84908E" },
    { id: "navy", name: "海军蓝", background: "#162331", accent: "#E7B45B", text: "#F3EEE2", muted: "#9BABBA" },
    { id: "sage", name: "鼠尾草", background: "#E2EADF", accent: "#4D826D", text: "#293F38", muted: "#779184" },
    { id: "rose", name: "浅蔷薇", background: "#F2E4E1", accent: "#A95467", text: "#3F3540", muted: "#9A858D" },
  ],
  license: { spdx: "MIT", attribution: true, commercial: true, redistribution: true },
}

export default function KeynoteReveal(input: SceneInput) {
  const { aspect, sentences, params, fonts } = input
  const { t, box, reveal, fadeOut } = useScene(input)
  const { width: w, height: h } = box
  // An absent or unknown palette matches no id, so the scene keeps the colours of its input.
  const theme = meta.themes.find(({ id }) => id === params.palette) ?? input.theme
  const own = ownWords(input)
  const heading = clipped(params.heading, 12, own(meta.params.heading.default, "Lumen"))
  const claim = clipped(params.claim, 24, own(meta.params.claim.default, "Light at your own pace."))
  const kicker = clipped(params.kicker, 24, own(meta.params.kicker.default, "INTRODUCING / 01"))
  const points = labelsOf(params.points, own)
  const wide = aspect === "landscape"

  const last = sentences.length - 1
  // Copy, lamp and labels each follow one sentence, and beats beyond the last sentence share it at
  // half-step offsets. One sentence gives offsets 0, 0.5 and 1; two give sentence 0, then sentence
  // 1 at 0 and at 0.5. Without sentences, last is -1 and the beats start at 0, 0.52 and 1.04 on
  // the clock.
  const [name, object, details] = [0, 1, 2].map(beat => {
    if (last < 0) return clamp((t - beat * 0.52) / 0.6)
    return reveal(Math.min(beat, last), { offset: Math.max(0, beat - last) * 0.5, seconds: 0.6 })
  })

  const copy = wide
    ? { left: 0.06 * w, top: 0.29 * h, width: 0.35 * w }
    : { left: 0.07 * w, top: 0.11 * h, width: 0.86 * w }
  // The wide panel begins left of where the copy may end, but the square drawing is centred in it.
  // In a box of 1600 by 900 the copy ends at 656 at most, and the 765 wide drawing starts at about
  // 698.
  const panel = wide
    ? { left: 0.38 * w, top: 0.06 * h, width: 0.59 * w, height: 0.85 * h }
    : { left: 0.04 * w, top: 0.35 * h, width: 0.92 * w, height: 0.43 * h }
  const gap = wide ? 0 : 14
  const smallSize = clamp(0.021 * w, 17, 25)

  // A long name becomes smaller rather than break inside a word or run into the object.
  const claimSize = clamp(0.031 * w, 23, 35)
  // A claim with a word wider than the column counts as infinitely many lines, which leaves the
  // name no room and takes it to its smallest size.
  const claimHeight = linesOf(measured(claim), copy.width / claimSize) * claimSize * 1.4
  // The 48 is the rule between name and claim with its margins: 19 + 5 + 24. It must follow those
  // styles.
  const room = (wide ? 0.92 * h : panel.top) - copy.top - gap - 48 - claimHeight
  const nameLargest = wide ? clamp(w / 9, 56, 128) : clamp(w / 4, 56, 92)
  const nameSize = fittingSize(heading, nameLargest, copy.width, room, 1.1)
  // The estimated right end of the copy, never beyond its column. In the wide layout the labels
  // keep to the right of it.
  const copyRight = copy.left + Math.min(copy.width, Math.max(emsOf(heading) * nameSize, emsOf(claim) * claimSize))

  // Each label has its own stretch, in which it may take two lines.
  const slot = (wide ? 0.21 : 0.29) * w
  // All labels take the size of the one that needs the smallest. Of the 62 pixels, 32 match the
  // label's maxWidth and 30 are for the dot and the gap. The height of 2.7 admits two lines of 1.3
  // each, but not three. With no labels this is Infinity, which nothing then uses.
  const labelSize = Math.min(...points.map(point => fittingSize(point, smallSize, slot - 62, 2.7 * smallSize, 1.3)))
  const kickerEms = emsOf(kicker) + 0.15 * kicker.length
  // The kicker shrinks to stay on one line, but not below 0.024 of the height unless smallSize is
  // lower still. At that size two lines of 1.2 end at 0.04 + 0.0576 = 0.0976 of the height, just
  // above the rule at 0.105.
  const kickerSize = Math.min(smallSize, Math.max(0.024 * h, (0.88 * w) / kickerEms))

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: fonts.text,
        opacity: fadeOut(9),
      }}
    >
      <div style={{ position: "absolute", left: box.left, top: box.top, width: w, height: h }}>
        <div
          style={{
            position: "absolute",
            left: 0.06 * w,
            top: 0.04 * h,
            width: 0.88 * w,
            fontSize: kickerSize,
            fontWeight: 800,
            lineHeight: 1.2,
            letterSpacing: "0.15em",
            color: theme.accent,
          }}
        >
          {kicker}
        </div>
        <div
          style={{
            position: "absolute",
            left: 0.06 * w,
            top: 0.105 * h,
            width: 0.88 * w,
            height: 2,
            background: theme.muted,
            opacity: 0.4,
          }}
        />
        <Lamp progress={object} theme={theme} style={{ position: "absolute", ...panel }} />
        <div style={{ ...WRAP, position: "absolute", ...copy, paddingTop: gap, opacity: name }}>
          <div style={{ fontSize: nameSize, fontWeight: 900, lineHeight: 1.1, letterSpacing: "-0.08em" }}>
            {breakable(heading, copy.width / nameSize)}
          </div>
          <div style={{ width: Math.min(112, 0.2 * w), height: 5, marginTop: 19, background: theme.accent }} />
          <div style={{ marginTop: 24, fontSize: claimSize, lineHeight: 1.4, color: theme.muted }}>
            {breakable(claim, copy.width / claimSize)}
          </div>
        </div>
        {points.map((point, i) => {
          // A single label goes to the middle; the division would give 0 / 0 for it. Three labels
          // get 0, 0.5 and 1.
          const spread = points.length === 1 ? 0.5 : i / (points.length - 1)
          const half = Math.min(slot, emsOf(point) * labelSize + 62) / 2
          const left = wide
            ? Math.max((0.43 + 0.46 * spread) * w, copyRight + half)
            : Math.max((0.12 + 0.64 * spread) * w, half)
          // The middle one stands below the lamp's foot.
          const top = (!wide ? 0.82 : spread === 0.5 ? 0.87 : 0.71 + 0.14 * spread) * h
          // All labels share one progress, so they fade in together while rising 16 pixels to
          // their place.
          return (
            <div
              key={i}
              style={{
                position: "absolute",
                left,
                top,
                width: "max-content",
                maxWidth: slot - 32,
                display: "flex",
                gap: 9,
                fontSize: labelSize,
                fontWeight: 700,
                lineHeight: 1.3,
                opacity: details,
                transform: `translate(-50%, ${(1 - details) * 16}px)`,
              }}
            >
              <span style={{ color: theme.accent }}>●</span>
              {point}
            </div>
          )
        })}
      </div>
    </div>
  )
}

/**
 * Drawn for the 800 by 800 viewBox of Lamp and symmetric about x = 400. Its open lower end runs
 * from 328 to 472 at y = 640, exactly where the foot's path begins, so the two must be moved
 * together.
 */
const SHELL =
  "M400 91C533 91 641 209 641 354C641 470 552 516 505 566C482 591 474 615 472 640H328" +
  "C326 615 318 591 295 566C248 516 159 470 159 354C159 209 267 91 400 91Z"

type LampProps = {
  progress: number
  theme: SceneInput["theme"]
  style: { position: "absolute"; left: number; top: number; width: number; height: number }
}

/**
 * The lamp is drawn whole from the start inside a nested svg, whose growing width cuts it off on
 * the right. That svg has no viewBox, so widening it uncovers the shapes without stretching them.
 * The shadow and the glow lie outside it and fade in instead.
 */
function Lamp({ progress, theme, style }: LampProps) {
  const { background, accent, text, muted } = theme
  // Two such scenes can be in the picture at once: equal names then mean equal colours.
  const colors = [text, muted, accent].join("").replaceAll("#", "-")
  // An id holds for the whole page, so it carries each colour the gradients use. The background is
  // left out because neither gradient contains it.
  const [shell, light] = [`lamp-shell${colors}`, `lamp-light${colors}`]
  // In viewBox units: at progress 0.5 the lamp is visible up to x = 400. The bright line runs 36
  // units behind this edge and goes away at 0.99, so it does not stay on the finished lamp.
  const edge = 800 * progress
  return (
    <svg viewBox="0 0 800 800" style={style}>
      <defs>
        <linearGradient id={shell} x1="0" y1="0" x2="1" y2="1">
          <stop offset="0" stopColor={text} stopOpacity={0.92} />
          <stop offset="0.48" stopColor={muted} stopOpacity={0.62} />
          <stop offset="1" stopColor={text} stopOpacity={0.95} />
        </linearGradient>
        <radialGradient id={light}>
          <stop offset="0" stopColor={accent} stopOpacity={0.72} />
          <stop offset="1" stopColor={accent} stopOpacity={0} />
        </radialGradient>
      </defs>
      <ellipse cx={400} cy={706} rx={268} ry={39} fill={text} opacity={0.1 * progress} />
      <circle cx={400} cy={384} r={255 + 28 * progress} fill={`url(#${light})`} opacity={progress} />
      {edge > 0 && (
        <svg width={edge} height={800} overflow="hidden">
          <ellipse cx={400} cy={350} rx={245} ry={259} fill={muted} opacity={0.16} />
          <path d={SHELL} fill={`url(#${shell})`} />
          <path
            d="M250 333C168 232 262 112 397 144"
            fill="none"
            stroke={background}
            strokeWidth={12}
            strokeLinecap="round"
            opacity={0.65}
          />
          <ellipse cx={400} cy={340} rx={192} ry={202} fill={background} opacity={0.92} />
          <ellipse cx={400} cy={340} rx={157} ry={166} fill={accent} opacity={0.16} />
          <ellipse cx={400} cy={340} rx={111} ry={119} fill={accent} opacity={0.5} />
          <ellipse cx={400} cy={340} rx={68} ry={72} fill={background} opacity={0.78} />
          <path d="M328 640H472L503 676Q400 706 297 676Z" fill={`url(#${shell})`} />
        </svg>
      )}
      {progress > 0 && progress < 0.99 && (
        <path d={`M${edge - 36} 90V700`} stroke={accent} strokeWidth={7} opacity={0.6} />
      )}
    </svg>
  )
}

function labelsOf(value: unknown, own: OwnWords): string[] {
  // Entries that are blank or of another type become empty and are dropped before the cut to
  // three, so they do not use up a place.
  const labels = Array.isArray(value) ? value.map(label => clipped(label, 10, "")).filter(Boolean) : []
  if (labels.length) return labels.slice(0, 3)
  // The third argument is needed here: the usual empty string for other languages has no map,
  // which the component calls on the result.
  return own(meta.params.points.default, ["Soft glow", "One touch", "Silent"], [])
}

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Walks through lists and nested objects by their values. Null and numbers yield nothing.
 */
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
  // Without the filter, a palette id such as "navy" would count as an English word.
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  const latin = count(/\p{sc=Latn}+/gu)
  // Han is counted by character and Latin by word. Kana and Hangul weigh five each, so that
  // Japanese with many Han characters is not taken for Chinese: 光を見る gives 2 against 10.
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  // The double negation means letters of none of the scripts named, such as a Cyrillic or Greek
  // word.
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  // A tie counts as Chinese, and so does a scene with no text at all, where both sides are 0.
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  // An accented letter marks a word as foreign even when it is not in the list. The ß stands just
  // before à in Unicode and so needs its own place.
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  // A tie is English, as for a bare name with no word from either list.
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

/**
 * With two arguments the result is a string, empty for other languages. Any other type must bring
 * its own value for them.
 */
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
  // The count goes on past the limit and only grows, so kept is always an unbroken beginning of
  // text. The slice by kept.length below relies on that. A length of 12 admits 12 Han characters
  // or 36 Latin letters.
  let kept = ""
  let thirds = 0
  for (const character of text) {
    thirds += NARROW.test(character) ? 1 : 3
    if (thirds <= 3 * length) kept += character
  }
  // Text that fits is returned whole, and a cut after a wide character gets no ellipsis. Empty
  // text gives the fallback.
  if (kept === text || !NARROW.test(kept.slice(-1))) return kept || fallback
  const isInWord = /^[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]/u.test(text.slice(kept.length))
  // At length 10, "Light that follows you everywhere" is cut inside its last word and becomes
  // "Light that follows you…". If removing the broken word leaves nothing, the cut word is kept.
  const words = (isInWord && kept.replace(/[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]+$/u, "")) || kept
  return `${words.replace(/[\s,.:;-]+$/, "")}…`
}
// end of kit

const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation and particles stay with the word before them. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    // Three things join the word before: closing marks and blanks, a lone particle, and whatever
    // follows an opening bracket or quote. "Hi (you)!" becomes "Hi " and "(you)!". Joined again,
    // the words give the text unchanged.
    const joins = (!isWordLike && !opens) || PARTICLE.test(segment) || /[\p{Ps}\p{Pi}]$/u.test(words.at(-1) ?? "")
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
  // Steps of two percent, down to about 0.4 of the largest size, where it stops even if the text
  // still does not fit. A word of 4 ems in a width of 350 goes from 100 to about 86.8, the first
  // step at which the line holds 4 ems.
  while (size > largest * 0.4 && linesOf(words, width / size) * lineHeight * size > height) size *= 0.98
  return size
}

const measured = (text: string) => wordsOf(text).map(emsOf)

function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
    // Infinity makes any height check fail, so the callers go on shrinking rather than break a
    // word.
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
  // Compared by UTF-16 unit, so emoji, which begin with a surrogate, also count as one em.
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  // The order of the tests matters: I, J, M and W are capitals too, but have been answered above.
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}
