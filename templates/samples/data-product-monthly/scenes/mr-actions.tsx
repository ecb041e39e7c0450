// What the team does next: a card for each thing, with who does it, what it should move, and how far.

export const meta = {
  params: {
    voiceCues: { label: "卡点实测", type: "list", default: [], help: "自动填写：秒|卡点词|句子" },
    voiceLeads: { label: "开口实测", type: "list", default: [], help: "自动填写：秒|句子" },
    brand: { label: "产品名", type: "text", default: "初月清单", maxLength: 8 },
    period: { label: "报告名", type: "text", default: "2025年9月月报", maxLength: 12 },
    sampleTag: { label: "示例标记", type: "text", default: "示例数据", maxLength: 8, help: "留空就不显示" },
    pageTitle: { label: "页名", type: "text", default: "下个月", maxLength: 8 },
    heading: { label: "大标题", type: "text", default: "十月只做三件事", maxLength: 14 },
    goal: { label: "右上小字", type: "text", default: "10月31日再看数字", maxLength: 16 },
    titles: {
      label: "要做的事",
      type: "list",
      default: ["陪新人走七天", "把价格说清楚", "先试用再付钱"],
      min: 1,
      max: 3,
      maxLength: 9,
    },
    notes: {
      label: "怎么做",
      type: "list",
      default: ["每天一个小任务，七天学会建清单", "付费页只留一个价格，写明能退款", "新用户免费用满七天，到期前提醒"],
      min: 1,
      max: 3,
      maxLength: 28,
    },
    owners: { label: "谁来做", type: "list", default: ["产品组", "设计组", "增长组"], min: 1, max: 3, maxLength: 6 },
    metrics: {
      label: "看哪个数",
      type: "list",
      default: ["七日留存", "付费率", "免费试用"],
      min: 1,
      max: 3,
      maxLength: 10,
    },
    from: { label: "现在", type: "list", item: "number", default: [22, 15, 0], min: 1, max: 3 },
    to: { label: "目标", type: "list", item: "number", default: [26, 18, 7], min: 1, max: 3 },
    units: { label: "单位", type: "list", default: ["%", "%", " 天"], min: 1, max: 3, maxLength: 4 },
    bases: {
      label: "影响多少人的基数",
      type: "list",
      item: "number",
      default: [9600, 4320, 0],
      min: 1,
      max: 3,
      help: "0 就只写下面的文字",
    },
    impacts: {
      label: "带来什么",
      type: "list",
      default: ["人留过第一周", "人付费", "不用先掏钱"],
      min: 1,
      max: 3,
      maxLength: 16,
    },
  },
}

// kit ../report-kit/report.tsx
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Stage units, not frame pixels: the positions further down are written for a canvas of this size,
 * and Stage turns it into the real frame. A change here alters the scale, but not the coordinates
 * written as plain numbers, such as the 1920 in `x0`.
 */
const W = 1920
const H = 1080

// Curves

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first, then slow: at a half it has covered 1 − 0.5³ = 0.875 of the way. The clamp lets
 * callers pass times from before the start or after the end.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes too far, and comes back: by 8 % as it stands. */
function outBack(v: number, c = 1.5): number {
  // `left` runs from −1 to 0. At −1 the terms give 1 − (c + 1) + c = 0, and at 0 they vanish, so
  // both ends are exact whatever `c` is. With 1.5 the peak is at `left` = −0.4: 1 − 0.16 + 0.24 =
  // 1.08.
  const left = clamp(v) - 1
  return 1 + (c + 1) * left ** 3 + c * left ** 2
}

/** How bright a scene is: at its edges it only dims, so that a cut never passes through a dark frame. */
function fadeEdges(t: number, dur: number, a = 0.12, b = 0.3, least = 0.7): number {
  // The smaller of the two ramps counts, so the later one takes over by itself. This scene passes
  // 0.05 for `a`: at 0.025 s the first ramp is at a half, and the result is 0.7 + 0.3 × 0.5 =
  // 0.85.
  return least + (1 - least) * Math.min(sm(t / a), sm((dur - t) / b))
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string is kept and not replaced by the default; that is how an empty `sampleTag`
  // takes the tag out of the headline. A missing value, or one of another type, falls back to
  // `meta`.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

const list = (props: SceneInput, key: string): string[] => entries(props, key).map(String)

/** An empty list stands for the default one. */
function entries({ params }: SceneInput, key: string): unknown[] {
  // The first list with something in it is taken whole; the two are not merged. If the input gives
  // one title, the other default titles do not come in. When both are empty, as with `voiceCues`,
  // the result is an empty list.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return lists.find(({ length }) => length) ?? []
}

function defaultOf(key: string): unknown {
  const params: Record<string, unknown> = meta.params
  return (params[key] as { default?: unknown } | undefined)?.default
}

// Narration

/** From the start of a sentence to its first sound, where nobody has measured it. */
const VOICE_LEAD = 0.4

/**
 * Takes out whitespace, so that a space or a line break does not keep a phrase from matching. Both
 * sides of a comparison have to go through it.
 */
const squash = (text?: string) => (text ?? "").replace(/\s+/g, "")

type Habits = { lead?: number; stored?: (word: string) => string }

/**
 * The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. The tables
 * `voiceLeads` ("0.4|sentence") and `voiceCues` ("1.2|word|sentence") hold until their sentence is worded anew.
 */
function cues(props: SceneInput, { lead = VOICE_LEAD, stored = squash }: Habits = {}) {
  const { frame, fps, durationInFrames } = props
  const sentences = props.sentences.map(one => ({ ...one, spoken: squash(one.text) }))
  // Reversing makes the sentence the key and its seconds the value. A reworded sentence no longer
  // finds its key, and `voiceOf` goes back to `lead`. Of two entries for one sentence, the later
  // holds.
  const leads = new Map(list(props, "voiceLeads").map(entry => fieldsOf(entry, 2).reverse() as [string, string]))
  const table = list(props, "voiceCues").map(entry => fieldsOf(entry, 3))

  const voiceOf = ({ start, spoken }: (typeof sentences)[number]) => {
    // NaN stands for "not measured", so that a measured 0 still counts and is not replaced by
    // `lead`.
    const measured = Number(leads.get(spoken) ?? Number.NaN)
    return start + (Number.isFinite(measured) ? measured : lead)
  }

  // Tries the closest source first: a measured cue, then the time of the word, then a place
  // estimated from the length of the sentence. An empty phrase, or one that no sentence holds,
  // gives `fallback`.
  function at(phrase: string, fallback: number): number {
    const wanted = squash(phrase)
    if (!wanted) return fallback
    for (const [seconds, word, text] of table) {
      // Word and whole sentence both have to match. A row made for an earlier wording is passed
      // over, and the search goes on.
      const sentence = stored(word) === wanted && sentences.find(({ spoken }) => spoken === text)
      if (sentence && Number.isFinite(Number(seconds))) return sentence.start + Number(seconds)
    }
    const sentence = sentences.find(({ spoken }) => spoken.includes(wanted))
    if (!sentence) return fallback
    const { spoken, end, words } = sentence
    const index = [...spoken.slice(0, spoken.indexOf(wanted))].length
    // The first word that ends beyond `index` is the one the phrase starts in, even if it starts
    // in the middle of it: a word at 4 with two characters covers 4 and 5.
    const word = words?.find(one => one.index + [...one.text].length > index)
    // Without word times, the phrase is placed by its share of the characters. For a sentence from
    // 2 to 7 s, a lead of 0.4 and a phrase at 5 of 20 characters: 2.4 + 4.6 × 0.25 = 3.55 s.
    return word?.start ?? mix(voiceOf(sentence), end, index / Math.max(1, [...spoken].length))
  }

  return {
    t: frame / fps,
    dur: durationInFrames / fps,
    at,
    // `fallback` is for a sentence that does not exist; one without word times still has its own
    // start plus the lead. So a scene with fewer sentences than beats runs on.
    start(i: number, fallback: number): number {
      const sentence = sentences[i]
      return sentence ? (sentence.words?.[0]?.start ?? voiceOf(sentence)) : fallback
    },
    end: (i: number, fallback: number) => sentences[i]?.end ?? fallback,
  }
}

/** The last field is a sentence, which may hold bars itself. */
function fieldsOf(entry: string, count: number): string[] {
  const parts = entry.split("|")
  // Missing fields become empty strings, so the result has `count` entries in any case.
  // "1.2|word|a|b" with a count of 3 gives "1.2", "word" and "a|b".
  return [...Array.from({ length: count - 1 }, (_, i) => parts[i] ?? ""), squash(parts.slice(count - 1).join("|"))]
}

// Numbers

function group(v: number, digits = 0): string {
  // Splits the absolute value, so that the grouping sees digits alone; the sign comes back below.
  // −1234.5 with one digit becomes −1,234.5. With no digits `decimals` is undefined, and the point
  // is left out.
  const [whole, decimals] = Math.abs(v).toFixed(digits).split(".")
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ",")
  return `${v < 0 ? "−" : ""}${grouped}${decimals ? `.${decimals}` : ""}`
}

// Layers and texts

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background: string; color: string; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame. All text takes its colour and font. */
function Stage({ input, background, color, opacity, children }: StageProps) {
  const { width, height, fonts } = input
  // The smaller ratio fits the whole stage in, and the space left over is halved. In a frame of
  // 1080 × 1920 it is 0.5625: the stage is 607.5 high and moves down by 656.25. The outer div
  // paints its background behind the free strips too.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return (
    <div
      style={{ position: "absolute", inset: 0, overflow: "hidden", background, color, fontFamily: fonts.text, opacity }}
    >
      <div style={{ ...FILL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

function Svg({ children, style }: { children: ReactNode; style?: CSSProperties }) {
  // With the viewBox as large as the element, one SVG unit is one stage pixel, so that shapes line
  // up with the HTML laid over them.
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** An estimate: Latin letters and figures are narrower than Chinese characters. */
function textWidth(text: string, size: number, narrow = 0.6): number {
  // "9月" at 30 gives (0.6 + 1.02) × 30 = 48.6. The result grows in proportion to `size`; `sizeFor`
  // needs that to find a fitting size with one division.
  return [...text].reduce((sum, char) => sum + (char <= "\u00ff" ? narrow : 1.02), 0) * size
}

/** The size at which a text has room. */
const sizeFor = (text: string, size: number, room: number) =>
  Math.min(size, (size * room) / Math.max(1, textWidth(text, size)))

type Anchor = "start" | "middle" | "end"

type LabelProps = {
  x: number
  y: number
  size?: number
  color?: string
  opacity?: number
  anchor?: Anchor
  font?: string
  weight?: number
  spacing?: number
  /** Figures that keep their places while they count. */
  tabular?: boolean
  children: ReactNode
}

/**
 * `y` is the baseline, not the middle. Whitespace is kept, which the two spaces after the slash in
 * Headline depend on.
 */
function Label({ x, y, size = 30, color = "currentColor", opacity, anchor, font, ...rest }: LabelProps) {
  const { weight = 700, spacing = 0, tabular = true, children } = rest
  const figures = tabular ? "tabular-nums" : undefined
  const type = { fontFamily: font, fontWeight: weight, letterSpacing: spacing, fontVariantNumeric: figures }
  return (
    <text
      x={x}
      y={y}
      fill={color}
      opacity={opacity}
      textAnchor={anchor}
      fontSize={size}
      style={{ ...type, whiteSpace: "pre" }}
    >
      {children}
    </text>
  )
}

/** Shows a text character by character, complete a little before `p` is 1. */
function Reveal({ text, p, style }: { text: string; p: number; style?: CSSProperties }) {
  const characters = [...text]
  return (
    <span style={style}>
      {characters.map((character, i) => {
        // The characters take turns: number `i` moves while `p` × (length + 3) goes from `i` to
        // `i` + 1. With seven of them, the last is in place at `p` = 0.7.
        const q = clamp(p * (characters.length + 3) - i)
        const rise = { opacity: sm(q), transform: `translateY(${(1 - out3(q)) * 16}px)` }
        // A transform has no effect on plain inline text, hence `inline-block`.
        return (
          <span key={i} style={{ display: "inline-block", whiteSpace: "pre", ...rise }}>
            {character}
          </span>
        )
      })}
    </span>
  )
}

type HeadlineProps = { props: SceneInput; mark: ReactNode; name: string; title?: string; opacity?: number }

/** Whose report it is, what it is called, the page, and that the figures are made up. */
function Headline({ props, mark, name, title, opacity }: HeadlineProps) {
  const [period, tag] = [txt(props, "period"), txt(props, "sampleTag")]
  // SVG does not flow texts one after another, so each start is worked out from the estimated
  // width before it. For a name of four Chinese characters: 160 + 122.4 + 18 = 300.4.
  const periodX = 160 + textWidth(name, 30) + 18
  const tagWidth = textWidth(tag, 24)
  return (
    <g opacity={opacity}>
      {mark}
      <Label x={160} y={84} weight={800}>
        {name}
      </Label>
      <Label x={periodX} y={84} size={26} color={MUTED} weight={600}>
        {period}
      </Label>
      {title && (
        <Label x={periodX + textWidth(period, 26) + 30} y={84} size={26} color={FAINT} weight={600}>
          {`/  ${title}`}
        </Label>
      )}
      {tag && (
        <>
          <rect
            x={1824 - tagWidth - 56}
            y={52}
            width={tagWidth + 56}
            height={44}
            rx={10}
            fill={TAG.bg}
            stroke={TAG.edge}
            strokeWidth={2}
          />
          <circle cx={1824 - tagWidth - 34} cy={74} r={6} fill={TAG.dot} />
          <Label x={1806} y={83} size={24} color={TAG.text} anchor="end" weight={800}>
            {tag}
          </Label>
        </>
      )}
    </g>
  )
}
// end of kit

// kit
const BG = "#f3f5f9"
const CARD = "#ffffff"
const INK = "#18202d"
/**
 * Headline uses this colour although it stands above; it runs when the scene is drawn, after the
 * whole module has been loaded.
 */
const MUTED = "#5c6778"
const FAINT = "#8a94a6"
const EDGE = "#dfe4ec"
const BRAND = "#3a5bf0"
const BRAND_SOFT = "#e7ecff"
const UP = "#11a05a"
const UP_SOFT = "#e3f6ec"
const PREV = "#a7b0bf"
const PALE = "#eef1f6"
const TAG = { bg: "#fff7e0", edge: "#f0c75e", dot: "#e3a008", text: "#8a6100" }

/** How what comes in goes too far: a little more than in other reports. */
const pop = (v: number) => outBack(v, 1.6)

// Numbers

function nums(props: SceneInput, key: string): number[] {
  // "9,600" is read as 9600. What is not a number is dropped and the rest move up, which matters
  // because `from`, `to` and `bases` are matched to the cards by position.
  const numbers = list(props, key).map(item => Number(item.replace(/[,\s]/g, "")))
  return numbers.filter(Number.isFinite)
}

const trim = (v: number, digits = 1) => String(Number(v.toFixed(digits)))

// Layers

/** The scene's stage. */
const Page = ({ input, opacity, children }: { input: SceneInput; opacity: number; children: ReactNode }) => (
  <Stage input={input} background={BG} color={INK} opacity={opacity}>
    <div style={{ ...FILL, background: `radial-gradient(at 50% 40%, #fbfcfe, ${BG} 70%, #eaeef4)` }} />
    {children}
  </Stage>
)

/** The moon at daybreak. */
function BrandMark({ x, y, s = 44 }: { x: number; y: number; s?: number }) {
  // Drawn in a unit square and scaled by `s`. The crescent is what the blue disc leaves of the
  // white one, so the order of the two circles matters.
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`}>
      <rect width={1} height={1} rx={0.26} fill={BRAND} />
      <circle cx={0.44} cy={0.56} r={0.24} fill="#fff" />
      <circle cx={0.55} cy={0.47} r={0.21} fill={BRAND} />
      <g stroke="#fff" strokeWidth={0.07} strokeLinecap="round" opacity={0.9}>
        {[-40, -10, 20].map(angle => (
          <path key={angle} d="M.14 0H.3" transform={`translate(.62 .4) rotate(${angle})`} />
        ))}
      </g>
    </g>
  )
}

type HeaderProps = { props: SceneInput; title?: string; opacity?: number }

const Header = ({ props, title, opacity }: HeaderProps) => (
  <Headline
    props={props}
    mark={<BrandMark x={96} y={50} s={46} />}
    name={txt(props, "brand")}
    title={title}
    opacity={opacity}
  />
)
// end of kit

const [CARD_W, STEP] = [540, 585]

export default function MrActions(props: SceneInput) {
  const { t, dur, start } = cues(props)
  const s0 = start(0, 0.4)
  // The titles decide how many cards there are. The other lists are read by index and may be
  // shorter: an empty text or a 0 stands in for what they lack.
  const titles = list(props, "titles").slice(0, 3)
  const [notes, owners, metrics, units, impacts] = ["notes", "owners", "metrics", "units", "impacts"].map(key =>
    list(props, key),
  )
  const [from, to, bases] = ["from", "to", "bases"].map(key => nums(props, key))
  // Sentence 0 belongs to the heading, sentence `i` + 1 to card `i`. Without narration `s0` is
  // 0.4, and three cards have their turns at 2.5, 6.7 and 10.9 s.
  const cardT = titles.map((_, i) => start(i + 1, s0 + 2.2 + 4.2 * i) - 0.1)
  // STEP is a card with its gap, and the last card has no gap, hence the − 45. Three cards take
  // 1710 and leave 105 at either side; a single one starts at 690.
  const x0 = (1920 - (STEP * titles.length - 45)) / 2
  const [heading, goal] = [txt(props, "heading"), txt(props, "goal")]
  // What `goal` leaves for the heading, with 60 between them. Fewer cards mean a larger `x0` and
  // less room: with one card and the default texts about 241 remain, and the heading shrinks from
  // 68 to about 34.
  const room = 1920 - 2 * x0 - textWidth(goal, 28) - 60

  const card = (title: string, i: number) => {
    // Negative before the card's turn. The curves clamp that to their start, so a waiting card is
    // already there, at an opacity of 0.42, 24 lower and scaled to 0.97.
    const since = t - cardT[i]
    const k = clamp(since / 0.5)
    // The highlight passes on when the next card starts. The last one has no successor and keeps
    // it to the end.
    const isLive = since >= 0 && t < (cardT[i + 1] ?? Number.POSITIVE_INFINITY)
    const [a, b, base, unit] = [from[i] ?? 0, to[i] ?? 0, bases[i] ?? 0, units[i] ?? ""]
    // Drives the figure, the bar and the estimate, so that they count in step, from 0.7 to 1.8 s
    // after the card's turn.
    const roll = out3((since - 0.7) / 1.1)
    const current = mix(a, b, roll)
    // Puts the larger value at 80 % of the track. From 22 to 26 the span is 32.5: grey ends at
    // 67.7 %, and blue grows from there to 80 %. From 30 to 24, blue grows from the target, at 64
    // %, back up to 80 %. The 1 avoids a division by zero when both are 0.
    const span = 1.25 * Math.max(a, b) || 1
    const share = (v: number) => `${(100 * v) / span}%`

    // 12.5 to 14 counts in tenths; 22 to 26 stays whole on the way, as both ends are.
    const isFine = Math.abs(b - a) < 5 && !(Number.isInteger(a) && Number.isInteger(b))
    // The two ends decide on the form, not `v`, so a figure that passes 1000 while it counts does
    // not change how it is written.
    const written = (v: number) =>
      (Math.max(Math.abs(a), Math.abs(b)) >= 1000 ? group(v) : trim(v, isFine ? 1 : 0)) + unit
    // Takes the change as percentage points of `base`: 9600 × 4 / 100 ends at 384. A base of 0
    // gives false, which `filter` removes, as it does a missing text, so that no stray space is
    // left.
    const impact = [base > 0 && `≈ +${group(((base * (b - a)) / 100) * roll)}`, impacts[i]].filter(Boolean).join(" ")

    // The live border is 1 px thicker, but with `border-box` the card keeps its outer size and
    // place.
    const frame = isLive
      ? { border: `3px solid ${BRAND}`, boxShadow: "0 18px 40px rgba(58,91,240,.16)" }
      : { border: `2px solid ${EDGE}`, boxShadow: "0 8px 22px rgba(30,45,80,.07)" }
    // Complete after 0.25 s. The pill for the impact spreads this and then sets an opacity of its
    // own, so the spread has to come first.
    const pill = { fontWeight: 800, whiteSpace: "nowrap", opacity: sm(k / 0.5) } as const
    const segment = { position: "absolute", top: 0, height: 16, borderRadius: 8 } as const
    return (
      <div
        key={i}
        style={{
          position: "absolute",
          boxSizing: "border-box",
          left: x0 + STEP * i,
          top: 256,
          width: CARD_W,
          height: 592,
          padding: "34px 40px",
          borderRadius: 26,
          background: CARD,
          ...frame,
          opacity: 0.42 + 0.58 * sm(k / 0.4),
          transform: `translateY(${24 * (1 - out3(k))}px) scale(${0.97 + 0.03 * pop(k)})`,
        }}
      >
        <div style={{ display: "flex", justifyContent: "space-between", alignItems: "center" }}>
          <div
            style={{
              width: 76,
              height: 76,
              borderRadius: 38,
              lineHeight: "76px",
              textAlign: "center",
              fontSize: 44,
              fontWeight: 900,
              color: isLive ? "#fff" : BRAND,
              background: isLive ? BRAND : BRAND_SOFT,
            }}
          >
            {i + 1}
          </div>
          <div style={{ ...pill, padding: "6px 20px", borderRadius: 22, fontSize: 24, color: MUTED, background: PALE }}>
            {owners[i] ?? ""}
          </div>
        </div>
        <div style={{ opacity: sm(k / 0.5) }}>
          <div style={{ marginTop: 22, fontSize: 48, fontWeight: 900, lineHeight: 1.25, whiteSpace: "nowrap" }}>
            {title}
          </div>
          <div style={{ marginTop: 8, height: 80, fontSize: 28, fontWeight: 600, lineHeight: 1.4, color: MUTED }}>
            {notes[i] ?? ""}
          </div>
          <div
            style={{
              marginTop: 18,
              padding: "14px 24px 22px",
              borderRadius: 18,
              background: "#f6f8fc",
              fontVariantNumeric: "tabular-nums",
            }}
          >
            <div style={{ fontSize: 26, color: MUTED }}>{metrics[i] ?? ""}</div>
            <div style={{ lineHeight: 1.2, whiteSpace: "pre" }}>
              {a !== 0 && <span style={{ fontSize: 40, color: FAINT }}>{`${written(a)} → `}</span>}
              <span style={{ fontSize: 64, fontWeight: 900, color: BRAND }}>{written(current)}</span>
            </div>
            <div style={{ position: "relative", marginTop: 12, height: 16, borderRadius: 8, background: "#e3e8f1" }}>
              <div style={{ ...segment, left: 0, width: share(Math.min(a, b)), background: PREV }} />
              <div
                style={{
                  ...segment,
                  left: share(Math.min(a, b)),
                  width: share(Math.abs(current - a)),
                  background: BRAND,
                }}
              />
              <div
                style={{
                  position: "absolute",
                  top: -6,
                  left: share(b),
                  width: 4,
                  height: 28,
                  background: INK,
                  opacity: 0.5,
                }}
              />
            </div>
          </div>
          <div
            style={{
              ...pill,
              display: "inline-block",
              marginTop: 18,
              padding: "6px 20px",
              borderRadius: 24,
              fontSize: 28,
              color: UP,
              background: UP_SOFT,
              fontVariantNumeric: "tabular-nums",
              opacity: sm((since - 0.9) / 0.5),
            }}
          >
            {impact}
          </div>
        </div>
      </div>
    )
  }

  // The heading row is inset by `x0` on both sides, which lines up its ends with the outer edges
  // of the cards.
  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.3)}>
      <Svg>
        <Header props={props} title={txt(props, "pageTitle")} />
      </Svg>
      <div
        style={{
          position: "absolute",
          left: x0,
          right: x0,
          top: 128,
          display: "flex",
          justifyContent: "space-between",
          alignItems: "baseline",
          whiteSpace: "nowrap",
        }}
      >
        <Reveal
          text={heading}
          p={sm((t - s0 + 0.1) / 0.8)}
          style={{ fontSize: sizeFor(heading, 68, room), fontWeight: 900, letterSpacing: 2 }}
        />
        <span style={{ fontSize: 28, fontWeight: 700, color: MUTED, opacity: out3((t - s0 + 0.1) / 0.5) }}>{goal}</span>
      </div>
      {titles.map(card)}
    </Page>
  )
}
