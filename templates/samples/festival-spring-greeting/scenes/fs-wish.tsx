// 新春贺卡的年份与祝福：撕下除夕那页日历，窗花里走出生肖；红纸写上祝福，落款、盖印、放烟花。
// part 选画面（date 年份 / greet 贺卡）；年月日、干支、生肖都写在参数里，不会自己推算；以 Cue 结尾的是旁白里的卡点词。
import type { SceneInput } from "@quenlomir/scene"

// kit ../film-kit/drawing.tsx
import { clamp } from "@quenlomir/scene"
import type { ReactNode, SVGProps } from "react"

const W = 1920
const H = 1080

/**
 * With clamp holding v within 0 to 1, this eases with flat ends, so a fade built on it starts and
 * stops without a jerk: sm(0.25) is 0.0625 * 2.5, about 0.16, and sm(0.5) is 0.5. Callers pass (t
 * - start) / duration unclamped.
 */
const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Quick at first, then settling: half way through, the value is already 0.875.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const f1 = (v: number) => Math.round(v * 10) / 10
const f3 = (v: number) => Math.round(v * 1000) / 1000
const range = (count: number) => Array.from({ length: count }, (_, i) => i)

/** A template for path data and transforms that writes its numbers with one decimal. */
const path = (texts: TemplateStringsArray, ...numbers: number[]) =>
  texts.reduce((written, text, i) => written + f1(numbers[i - 1]) + text)

/**
 * Estimates the width without measuring glyphs, so it gives the same result wherever the scene is
 * rendered. Characters up to U+00FF count 0.58 of the size, others 1.02: "丁未年" at size 56 comes to
 * 3 * 1.02 * 56, about 171 pixels. Spreading the string counts a surrogate pair once.
 */
const textWidth = (text: string, size: number) =>
  size * [...text].reduce((sum, character) => sum + (character.codePointAt(0)! <= 0xff ? 0.58 : 1.02), 0)

/** The attributes of an unfilled line. */
const pen = (stroke: string, strokeWidth: number, strokeOpacity?: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeOpacity, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/** The whole picture: it fits itself into a frame of any size. */
function Svg({ children, opacity = 1 }: { children: ReactNode; opacity?: number }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={{ position: "absolute", inset: 0, opacity }}>
      {children}
    </svg>
  )
}

/** A scene's root. */
function Frame({ background, children }: { background: string; children: ReactNode }) {
  return <div style={{ position: "absolute", inset: 0, overflow: "hidden", background }}>{children}</div>
}

type CentredProps = Omit<SVGProps<SVGTextElement>, "x" | "y"> & { x?: number; y?: number; font: string; size: number }

/** Text centred on its point both ways. */
function Centred({ x = 0, y = 0, font, size, ...rest }: CentredProps) {
  // These are spread before the rest of the props, so a caller's own fontWeight, such as the
  // calendar's 800, replaces the 700 here.
  const type = { fontFamily: font, fontSize: f1(size), fontWeight: 700 }
  return <text x={f1(x)} y={f1(y)} textAnchor="middle" dominantBaseline="central" {...type} {...rest} />
}
// end of kit

// kit ../film-kit/timing.tsx
import type { SceneMeta, Sentence } from "@quenlomir/scene"

function defaultOf(key: string): unknown {
  // `meta` is a const declared further down the module, so this must not run while the module is
  // still loading; calls made during rendering come late enough. A parameter given as a plain
  // string, such as `part`, has no default and yields undefined.
  const spec = (meta as SceneMeta).params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/** An empty text stays empty. */
function txt({ params }: SceneInput, key: string): string {
  // Only a string counts as set: a number passed for a text parameter is ignored in favour of the
  // default. A key without a default gives an empty string.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}
/**
 * Both sides of each sentence comparison go through this, so a difference in spacing or line
 * breaks doesn't lose a measured time. Null and undefined become an empty string.
 */
const norm = (text: unknown) => String(text ?? "").replace(/[\s\p{White_Space}]/gu, "")

const entriesOf = ({ params }: SceneInput, key: string): string[] =>
  Array.isArray(params[key]) ? params[key].map(String) : []

/** Entries "numbers|sentence", by sentence. An edited sentence no longer finds its entry, and is estimated. */
function measuredTable(props: SceneInput, key: string): Map<string, string> {
  const table = new Map<string, string>()
  for (const entry of entriesOf(props, key)) {
    // Only the first bar separates, so a sentence may itself contain bars. An entry without one is
    // dropped, and of two entries for the same sentence the later wins.
    const bar = entry.indexOf("|")
    if (bar >= 0) table.set(norm(entry.slice(bar + 1)), entry.slice(0, bar))
  }
  return table
}

/** Looks the phrase up in the entries "seconds|phrase|sentence". */
function measuredCue(props: SceneInput, phrase: string): number | undefined {
  for (const entry of entriesOf(props, "voiceCues")) {
    // The sentence is whatever follows the second bar, joined again in case it held bars of its
    // own. The word is compared as written with a phrase from which `at` has already removed the
    // whitespace.
    const [seconds, word, ...rest] = entry.split("|")
    if (word !== phrase || !Number.isFinite(Number(seconds))) continue
    // The seconds in an entry count from the start of its sentence, so they mean nothing until
    // that sentence is found. If it no longer exists, the loop goes on to later entries, and
    // running out of them returns undefined, which sends `at` on to its next source.
    const sentence = props.sentences.find(({ text }) => norm(text) === norm(rest.join("|")))
    if (sentence) return sentence.start + Number(seconds)
  }
}

/** A sentence's sound goes on for about this long after its last word. */
const VOICE_TAIL = 0.35

/** In scene seconds: measured if it can be, else from word times, else estimated with `lead` seconds of silence first. */
function voiceOf(props: SceneInput, lead: number) {
  const { sentences } = props
  const leads = measuredTable(props, "voiceLeads")

  function onset(sentence: Sentence): number {
    // A sentence without an entry gives Number(undefined), which is NaN, so a missing lead and an
    // unreadable one both end in the default `lead`.
    const measured = Number(leads.get(norm(sentence.text)))
    return sentence.start + (Number.isFinite(measured) ? measured : lead)
  }

  /** The voice's onset in sentence `i`. */
  function start(i: number, fallback: number): number {
    const sentence = sentences[i]
    // Word times are asked first here and the measured lead after them, while `at` asks the
    // measured cues first. The fallback serves only when the sentence itself doesn't exist, for
    // example a second sentence in a narration of one.
    return sentence ? (sentence.words?.[0]?.start ?? onset(sentence)) : fallback
  }

  const end = (i: number, fallback: number): number => sentences[i]?.end ?? fallback

  /** The first saying of a phrase. */
  function at(phrase: string | undefined, fallback: number): number {
    const wanted = norm(phrase)
    // An emptied cue must stop here: every string includes the empty string, so the search below
    // would otherwise match the first sentence and ignore the caller's fallback.
    if (!wanted) return fallback
    const measured = measuredCue(props, wanted)
    if (measured !== undefined) return measured
    // The phrase has to lie within one sentence; one that runs across two isn't found and takes
    // the fallback.
    const sentence = sentences.find(({ text }) => norm(text).includes(wanted))
    if (!sentence) return fallback
    const text = norm(sentence.text)
    // indexOf counts UTF-16 units, so the part before the phrase is spread to turn its length into
    // characters, the unit used for the word lengths and for the estimate below.
    const position = [...text.slice(0, text.indexOf(wanted))].length
    // Takes the first word that ends beyond the phrase's position, so a phrase that begins in the
    // middle of a word gets that word's start.
    const word = sentence.words?.find(one => one.index + [...one.text].length > position)
    const from = onset(sentence)
    // Without word times the characters are spread evenly over the spoken part. For a sentence
    // from 2 s to 5 s with a lead of 0.42, speech runs from 2.42 to 4.65; a phrase after 5 of 10
    // characters falls at 2.42 + 2.23 * 0.5, about 3.54 s.
    return word?.start ?? from + ((sentence.end - VOICE_TAIL - from) * position) / [...text].length
  }

  return { t: props.frame / props.fps, dur: props.durationInFrames / props.fps, start, end, at }
}
// end of kit

// kit
const CREAM = "#fff3dc"
const VERMILION = "#e0321f"
const CINNABAR = "#c8231a"
const INK = "#5a0d0a"
const EMBER = "#ff9a2e"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const LAST_FONTS = '"LXGW WenKai", serif, "Noto Serif CJK SC"'
/**
 * The browser goes through such a list glyph by glyph, so a character missing from one font is
 * taken from a later one.
 */
const KAI = `"Kaiti SC", "STKaiti", "KaiTi", "Kaiti TC", "BiauKai", ${LAST_FONTS}`
const XING = `"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`
const SEAL = `"Weibei SC", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`

type Colors = { background: string; text: string; accent: string; muted: string }

/**
 * The `||` makes an empty theme colour fall back as well, not just a missing one.
 */
const colors = ({ theme }: SceneInput): Colors => ({
  background: theme?.background || "#8a1414",
  text: theme?.text || "#fff2d6",
  accent: theme?.accent || "#f4c24f",
  muted: theme?.muted || "#f3b9a0",
})

/** Scales a colour "#rrggbb"; any other stays as it is. */
function shade(hex: string, f: number): string {
  // Accepts six hex digits with or without the "#" and with blanks around them. Short forms and
  // colour names fail the test and come back unscaled, so a background given that way has no
  // darker edge and its flower no darker disc.
  const digits = /^\s*#?([0-9a-f]{6})\s*$/i.exec(hex)?.[1]
  if (!digits) return hex
  // For example "#8a1414" by 0.62: 138 becomes 86 and 20 becomes 12, giving "#560c0c". The limit
  // of 255 matters for factors above 1, and the padding below keeps 12 as "0c", without which the
  // colour would lose a digit.
  const scaled = [0, 2, 4].map(at => Math.min(255, Math.round(Number.parseInt(digits.slice(at, at + 2), 16) * f)))
  return `#${scaled.map(level => level.toString(16).padStart(2, "0")).join("")}`
}

/** An empty list stays empty. */
function list({ params }: SceneInput, key: string): string[] {
  // The default replaces a value that isn't a list. A list shorter than the default is not topped
  // up, so readers that index into it must expect undefined.
  const items = Array.isArray(params[key]) ? params[key] : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

/**
 * Seconds of silence assumed at the head of a sentence that has neither word times nor a measured
 * lead.
 */
const VOICE_LEAD = 0.42
const timing = (props: SceneInput) => voiceOf(props, VOICE_LEAD)

/**
 * Runs from 0 to 1 but overshoots on the way, peaking near 1.09 at about 0.59, which gives the
 * small bounce. Anything that must not exceed its final size has to cap it, as `leap` does.
 */
const outBack = (v: number) => 1 + 2.6 * (clamp(v) - 1) ** 3 + 1.6 * (clamp(v) - 1) ** 2
const chars = (text: unknown) => [...String(text)]

/**
 * Blanks and full-width punctuation, which `rowXs` gives about half a square so that they don't
 * tear a gap in the row.
 */
const NARROW = /[\s“”‘’·，、：；。！？（）]/

/** The centres of a row's characters, the whole row centred on `cx`. */
function rowXs(text: string, size: number, cx: number, track = 1.04): number[] {
  // Characters are placed one by one because each has its own entrance. "新春" at size 100 round 960
  // gives two widths of 104, a left edge at 856 and centres at 908 and 1012.
  const widths = [...text].map(character => {
    if (NARROW.test(character)) return 0.55 * size * track
    return (character.codePointAt(0)! <= 0xff ? 0.62 : 1) * size * track
  })
  let left = cx - widths.reduce((sum, width) => sum + width, 0) / 2
  return widths.map(width => {
    // `left` moves to the character's right edge first, so the centre lies half a width back from
    // it. The map depends on running in order.
    left += width
    return left - width / 2
  })
}

// ---- Ground ----

const MEANDER = "M8 8 H88 V88 H24 V24 H72 V72 H40 V40 H56"

/** What every scene refers to. `k` is the scene's prefix, which begins every id in it. */
function Defs({ k, c }: { k: string; c: Colors }) {
  // A filter region by default reaches only a tenth beyond the shape. A wide blur would be cut off
  // there in a visible box, so the region grows by `margin` percent on all sides.
  const wide = (margin: number) => ({
    x: `${-margin}%`,
    y: `${-margin}%`,
    width: `${100 + 2 * margin}%`,
    height: `${100 + 2 * margin}%`,
  })
  // The drop filter cuts a dark flood to the shifted outline and lays the picture on top, so its
  // shadow has a hard edge like paper on paper. The grain filter ignores what it is applied to: it
  // makes noise of one warm colour whose opacity comes from the three noise channels.
  return (
    <defs>
      <filter id={`${k}grain`} filterUnits="userSpaceOnUse" x={0} y={0} width={W} height={H}>
        <feTurbulence type="fractalNoise" baseFrequency={0.9} numOctaves={2} seed={11} />
        <feColorMatrix values="0 0 0 0 1  0 0 0 0 0.85  0 0 0 0 0.6  0.22 0.22 0.22 0 -0.24" />
      </filter>
      <filter id={`${k}drop`} x="-10%" y="-10%" width="125%" height="125%" colorInterpolationFilters="sRGB">
        <feOffset in="SourceAlpha" dx={5} dy={8} result="below" />
        <feFlood floodColor="#2a0503" floodOpacity={0.38} />
        <feComposite in2="below" operator="in" />
        <feMerge>
          <feMergeNode />
          <feMergeNode in="SourceGraphic" />
        </feMerge>
      </filter>
      <filter id={`${k}glow`} {...wide(100)} colorInterpolationFilters="sRGB">
        <feGaussianBlur stdDeviation={26} />
      </filter>
      <filter id={`${k}soft`} {...wide(60)} colorInterpolationFilters="sRGB">
        <feGaussianBlur stdDeviation={7} />
      </filter>
      <radialGradient id={`${k}bg`} cx={0.5} cy={0.45} r={0.75}>
        <stop offset={0} stopColor={c.background} />
        <stop offset={0.7} stopColor={shade(c.background, 0.78)} />
        <stop offset={1} stopColor={shade(c.background, 0.55)} />
      </radialGradient>
      <pattern id={`${k}huiwen`} patternUnits="userSpaceOnUse" width={96} height={96}>
        <path d={MEANDER} fill="none" stroke={c.accent} strokeWidth={3} opacity={0.5} />
      </pattern>
    </defs>
  )
}

function Backdrop({ k, pattern = 0.05 }: { k: string; pattern?: number }) {
  // Needs a `Defs` with the same `k` in the picture, since all three fills and filters are found
  // by id. The last rectangle has no fill of its own because the grain filter replaces it entirely
  // with noise, and it comes last so that the grain lies over the pattern too.
  return (
    <>
      <rect width={W} height={H} fill={`url(#${k}bg)`} />
      {pattern > 0 && <rect width={W} height={H} fill={`url(#${k}huiwen)`} opacity={pattern} />}
      <rect width={W} height={H} filter={`url(#${k}grain)`} opacity={0.55} />
    </>
  )
}

// ---- Text ----

type ChipProps = {
  x: number
  y: number
  text?: string
  size?: number
  color: string
  bg: string
  font: string
  opacity?: number
  scale?: number
  stroke?: string
}

/** A rounded label. */
function Chip(props: ChipProps) {
  const { x, y, text, size = 36, color, bg, font, opacity = 1, scale = 1, stroke = color } = props
  if (opacity <= 0 || !text) return null
  // The padding is 0.65 of the size at either end. For "丁未年" at 56 the plate is about 171 + 73 =
  // 244 pixels wide, and x and y are its middle.
  const width = textWidth(text, size) + 1.3 * size
  const plate = { x: f1(-width / 2), y: f1(-0.86 * size), width: f1(width), height: f1(1.72 * size), rx: f1(size / 2) }
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(scale)})`} opacity={f3(opacity)}>
      <rect {...plate} {...pen(stroke, 2.5, 0.7)} fill={bg} />
      <Centred font={font} size={size} fill={color}>
        {text}
      </Centred>
    </g>
  )
}

type InkCharProps = {
  ch: string
  x: number
  y: number
  size: number
  /**
   * The moment, in scene seconds, at which the character begins to land; `t` is the current time
   * on the same clock.
   */
  start: number
  t: number
  color: string
  font?: string
  weight?: number
  opacity?: number
}

/** One character that lands like a fresh brush stroke. */
function InkChar({ ch, x, y, size, start, t, color, font = XING, weight = 700, opacity = 1 }: InkCharProps) {
  if (t < start - 0.02) return null
  // Landing takes 0.32 s. The size grows from 0.6 through a slight overshoot of about 1.04 to 1,
  // while the opacity, at 2.2 times the pace, is full after some 0.15 s, so the bounce is seen on
  // solid ink.
  const p = clamp((t - start) / 0.32)
  const place = `translate(${f1(x)} ${f1(y)}) scale(${f3(0.6 + 0.4 * outBack(p))})`
  return (
    <g transform={place} opacity={f3(opacity * clamp(2.2 * p))}>
      <Centred font={font} size={size} fontWeight={weight} fill={color}>
        {ch}
      </Centred>
    </g>
  )
}

type InkRowProps = Omit<InkCharProps, "ch" | "x"> & { text: string; cx: number; track?: number; gap: number }

/** These stand in the left half of their square, of which `rowXs` leaves them only a half. */
const LEFT_MARK = /[，、：；。！？]/

/** A centred row, one character every `gap` seconds. */
function InkRow({ text, cx, track, gap, start, ...rest }: InkRowProps) {
  const xs = rowXs(text, rest.size, cx, track)
  return chars(text).map((ch, j) => {
    // The mark's ink lies left of the centre of its square, so centring the square would push it
    // against the character before it. A fifth of the size to the right brings it back towards the
    // middle of its narrow place.
    const x = xs[j] + (LEFT_MARK.test(ch) ? 0.2 * rest.size : 0)
    return <InkChar key={j} {...rest} ch={ch} x={x} start={start + gap * j} />
  })
}

/** Font size and centres of a seal's characters; the right column is read first. */
function sealLayout(count: number) {
  // Positions are on the seal's own square of 100 units, centred on 0. With three characters the
  // first two fill the right column and the third stands at the top of the left. An empty text
  // takes the single layout, of which nothing is then drawn.
  if (count > 2) return { size: 34, xs: [21, 21, -21, -21], ys: [-16, 24, -16, 24] }
  return count === 2 ? { size: 38, xs: [0, 0], ys: [-18, 24] } : { size: 60, xs: [0], ys: [2] }
}

type SealProps = {
  cx: number
  cy: number
  size: number
  text: string
  color?: string
  paper?: string
  opacity?: number
}

/** Pressed down as its opacity rises. */
function Seal({ cx, cy, size, text, color = CINNABAR, paper = CREAM, opacity = 1 }: SealProps) {
  if (opacity <= 0) return null
  const label = chars(text).slice(0, 4)
  const { size: font, xs, ys } = sealLayout(label.length)
  // The drawing is 100 units wide, hence size / 100. The opacity also drives the press: at 0 the
  // seal is 1.25 times its size, at 1 exactly its size, so a seal of 86 at half opacity is scaled
  // by 0.86 * 1.125, about 0.97.
  const scale = (size / 100) * (1.25 - 0.25 * opacity)
  return (
    <g transform={`translate(${f1(cx)} ${f1(cy)}) rotate(-3) scale(${scale.toFixed(4)})`} opacity={f3(opacity)}>
      <rect x={-50} y={-50} width={100} height={100} rx={8} fill={color} />
      <rect x={-43} y={-43} width={86} height={86} rx={4} {...pen(paper, 3)} />
      {label.map((character, i) => (
        <Centred key={i} x={xs[i]} y={ys[i]} font={SEAL} size={font} fill={paper}>
          {character}
        </Centred>
      ))}
    </g>
  )
}

/** How far a label has come in by its moment, with a small leap. */
const leap = (since: number, seconds: number) => Math.min(1, outBack(since / seconds))
// end of kit

// kit papercut.tsx
import { seeded } from "@quenlomir/scene"

/** A point by the angle of a clock's hand: 0 degrees is at the top. */
const clock = (cx: number, cy: number, r: number, degrees: number) =>
  [cx + r * Math.sin((degrees * Math.PI) / 180), cy - r * Math.cos((degrees * Math.PI) / 180)] as const

function sector(cx: number, cy: number, r: number, a0: number, a1: number): string {
  // An SVG arc whose two ends coincide draws nothing, so a full turn is made of two half circles.
  // The limit lies just under 360 because the written coordinates are rounded and the ends could
  // meet a little earlier.
  if (a1 - a0 >= 359.9)
    return path`M${cx - r} ${cy} A${r} ${r} 0 1 1 ${cx + r} ${cy} A${r} ${r} 0 1 1 ${cx - r} ${cy} Z`
  // The flag before the sweep selects the longer arc, and must switch at 180 degrees, or the fan
  // would fold back to its small side half way through opening.
  const [[x0, y0], [x1, y1]] = [clock(cx, cy, r, a0), clock(cx, cy, r, a1)]
  return path`M${cx} ${cy} L${x0} ${y0} A${r} ${r} 0 ${a1 - a0 > 180 ? 1 : 0} 1 ${x1} ${y1} Z`
}

/** A rim of `n` round crowns with sharp notches between them. */
function scallop(cx: number, cy: number, r: number, n: number, depth: number): string {
  // Samples the rim every 2 degrees, from 0 to 360. The sine falls to zero every 360 / n degrees,
  // and there the radius is `r - depth`: with r 260, depth 13 and n 28 it swings between 247 and
  // 260, with a notch about every 13 degrees. Many more crowns would leave too few samples for a
  // round shape.
  const points = range(181).map(i => {
    const radius = r - depth * (1 - Math.abs(Math.sin((n * i * Math.PI) / 180)))
    const [x, y] = clock(cx, cy, radius, 2 * i)
    return path`${x} ${y}`
  })
  return `M${points.join(" L")} Z`
}

// ---- Window flowers ----

type ChuanghuaProps = {
  k: string
  /**
   * Must differ between flowers that share a `k`, because it names the clip path and the mask.
   */
  uid: string
  cx: number
  cy: number
  r: number
  color: string
  hole: string
  /**
   * Number of holes in the main rings; the rim gets twice as many crowns.
   */
  n?: number
  /**
   * Opening progress: nothing is drawn up to 0, and from 1 on the flower is fully open.
   */
  p?: number
  spin?: number
  /**
   * Radius of the middle disc as a share of `r`. The disc is painted over the lace, so at 0.6 it
   * hides the ring of small beads at 0.57.
   */
  center?: number
  children?: ReactNode
}

/** A window flower that opens clockwise, like folded paper. The lace turns by `spin`, the centre stays. */
function Chuanghua(props: ChuanghuaProps) {
  const { k, uid, cx, cy, r, color, hole, n = 12, p = 1, spin = 0, center = 0.5, children } = props
  if (p <= 0) return null
  const id = k + uid
  // Bounds both the mask and the coloured square that shows through it. A tenth more than the
  // radius leaves room for the rim, and the two turn together.
  const square = { x: f1(cx - 1.1 * r), y: f1(cy - 1.1 * r), width: f1(2.2 * r), height: f1(2.2 * r) }
  // The nesting decides what moves. The fan clip lies outside the turning group, so opening starts
  // at the top whatever the spin; the children lie outside it too, so the animal stays upright.
  // The shadow filter is outermost and therefore follows the finished cut, holes included. In the
  // mask, white keeps the paper and black removes it.
  return (
    <g filter={`url(#${k}drop)`}>
      <clipPath id={`${id}fan`}>
        <path d={sector(cx, cy, 1.08 * r, 0, Math.max(0.1, 360 * out3(p)))} />
      </clipPath>
      <g clipPath={`url(#${id}fan)`}>
        <g transform={spin ? path`rotate(${spin} ${cx} ${cy})` : undefined}>
          <mask id={`${id}m`} maskUnits="userSpaceOnUse" {...square}>
            <path d={scallop(cx, cy, r, 2 * n, 0.05 * r)} fill="#fff" />
            <Lace cx={cx} cy={cy} r={r} n={n} />
            <circle cx={cx} cy={cy} r={f1(center * r)} fill="#000" />
          </mask>
          <rect {...square} fill={color} mask={`url(#${id}m)`} />
        </g>
        <circle cx={cx} cy={cy} r={f1(center * r)} fill={hole} />
        <circle cx={cx} cy={cy} r={f1(center * r - 10)} {...pen(color, 3, 0.7)} />
        {children}
      </g>
    </g>
  )
}

/** The holes of the lace, ring by ring. */
function Lace({ cx, cy, r, n }: { cx: number; cy: number; r: number; n: number }) {
  // Gives rounded centres for circles and unrounded ones for transforms, which `path` rounds
  // itself. `angle` turns a hole outwards along its radius.
  const ring = (count: number, distance: number, turned = 0) =>
    range(count).map(i => {
      const angle = (360 * i) / count + turned
      const [x, y] = clock(cx, cy, distance * r, angle)
      return { cx: f1(x), cy: f1(y), x, y, angle }
    })
  // Half a step of a ring of `n`, which puts one ring's holes in the gaps of the next.
  const between = 180 / n
  const diamond = path`M0 ${-0.05 * r} L${0.035 * r} 0 L0 ${0.05 * r} L${-0.035 * r} 0 Z`
  // Order matters, as this is painted into a mask. The white discs at 0.9 cover most of the black
  // ones at 0.86 and leave thin crescents on the side towards the middle. Shapes without a fill
  // are black by default and so cut holes as well.
  return (
    <>
      {ring(n, 0.86, between).map(({ cx: x, cy: y }, i) => (
        <circle key={`c${i}`} cx={x} cy={y} r={f1(0.075 * r)} fill="#000" />
      ))}
      {ring(n, 0.9, between).map(({ cx: x, cy: y }, i) => (
        <circle key={`w${i}`} cx={x} cy={y} r={f1(0.062 * r)} fill="#fff" />
      ))}
      {ring(n, 0.7).map(({ x, y, angle }, i) => (
        <ellipse
          key={`p${i}`}
          rx={f1(0.05 * r)}
          ry={f1(0.12 * r)}
          transform={path`translate(${x} ${y}) rotate(${angle})`}
        />
      ))}
      {ring(n, 0.72, between).map(({ x, y, angle }, i) => (
        <path key={`d${i}`} d={diamond} transform={path`translate(${x} ${y}) rotate(${angle})`} />
      ))}
      {ring(2 * n, 0.57).map(({ cx: x, cy: y }, i) => (
        <circle key={`o${i}`} cx={x} cy={y} r={f1(0.022 * r)} />
      ))}
    </>
  )
}

// ---- Hung up for the festival ----

type LanternProps = {
  k: string
  x: number
  y: number
  s?: number
  swing?: number
  /**
   * From 0, unlit, to 1: it drives the halo, the warm tint over the body and the label, which
   * stays faintly visible at a quarter of its strength when unlit.
   */
  glow?: number
  label?: string
  color?: string
  gold: string
}

function Lantern({ k, x, y, s = 1, swing = 0, glow = 1, label = "", color = VERMILION, gold }: LanternProps) {
  // The ribs start close together at the caps and bulge with the body: the ends sit at 0.55 of dx,
  // and the curve's middle, half way to its control point, at 0.865, so the outer ribs pass
  // through about 67 of the body's 118.
  const ribs = [-78, -40, 0, 40, 78].map(dx => path`M${0.55 * dx} -98 Q${1.18 * dx} 0 ${0.55 * dx} 98`)
  const tassels = [-24, -12, 0, 12, 24].map(dx => path`M${dx} 118 L${1.15 * dx} 196`)
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) rotate(${f1(swing)}) scale(${f3(s)})`}>
      <path d="M0 -260 V-108" {...pen(gold, 4)} />
      {glow > 0 && <circle r={170} fill={EMBER} opacity={f3(0.45 * glow)} filter={`url(#${k}glow)`} />}
      <rect x={-46} y={-118} width={92} height={22} rx={5} fill={gold} />
      <ellipse rx={118} ry={100} fill={color} />
      <ellipse rx={118} ry={100} fill="#ffd08a" opacity={f3(0.32 * glow)} />
      <path d={ribs.join(" ")} {...pen(gold, 3, 0.75)} />
      {label && (
        <Centred
          y={6}
          font={XING}
          size={84}
          fill={gold}
          stroke={CINNABAR}
          strokeWidth={7}
          paintOrder="stroke"
          opacity={f3(0.25 + 0.75 * glow)}
        >
          {label}
        </Centred>
      )}
      <rect x={-46} y={96} width={92} height={22} rx={5} fill={gold} />
      <path d={tassels.join(" ")} {...pen(gold, 4)} />
    </g>
  )
}

/** Squeezes a strip about its middle line, as when it is turned over. */
const flipped = (x: number, flip: number) => `translate(${f1(x)} 0) scale(${f3(flip)} 1) translate(${f1(-x)} 0)`

type CoupletProps = {
  k: string
  x: number
  y: number
  w: number
  h: number
  text: string
  /**
   * Landing time of each character, by position; a character without one counts as starting at 0.
   */
  starts: number[]
  t: number
  gold: string
  ink: string
  paper?: string
  size?: number
  opacity?: number
  /**
   * 1 shows the strip flat and 0 edge-on. The squeeze is centred on `x`, so the strip stays where
   * it hangs.
   */
  flip?: number
}

/** A strip of paper that is written from the top; `x` is its middle. */
function Couplet(props: CoupletProps) {
  const { k, x, y, w, h, text, starts, t, gold, ink, paper = VERMILION, opacity = 1, flip = 1 } = props
  // Height given to each character, with the maximum guarding against division by zero for an
  // empty text. Four characters on 560 pixels get 140 each, centred 70, 210, 350 and 490 below the
  // top.
  const step = h / Math.max(1, chars(text).length)
  const size = props.size ?? Math.min(0.78 * w, 0.82 * step)
  return (
    <g transform={flipped(x, flip)} opacity={f3(opacity)}>
      <rect x={f1(x - w / 2)} y={f1(y)} width={w} height={h} fill={paper} filter={`url(#${k}drop)`} />
      <rect x={f1(x - w / 2 + 8)} y={f1(y + 8)} width={w - 16} height={h - 16} {...pen(gold, 3, 0.8)} />
      {chars(text).map((ch, i) => (
        <InkChar key={i} ch={ch} x={x} y={y + step * (i + 0.5)} size={size} start={starts[i] ?? 0} t={t} color={ink} />
      ))}
    </g>
  )
}

type FireworkProps = {
  x: number
  y: number
  /**
   * Progress of the burst, which may run past 1: the spokes grow until 1.1, fading starts at 0.55
   * and is complete at 1.35, so nothing visible is cut off at 1.4.
   */
  p: number
  r?: number
  color: string
  color2: string
  n?: number
  seed: string
}

/** Sinks a little as it fades. */
function Firework({ x, y, p, r = 150, color, color2, n = 16, seed }: FireworkProps) {
  if (p <= 0 || p >= 1.4) return null
  // The generator is made anew from the same seed in each frame, and the spokes keep their places
  // because the draws follow in the same order. Changing the number or order of the random() calls
  // changes every later spoke.
  const random = seeded(seed)
  const reach = r * out3(p / 1.1)
  return (
    <g transform={path`translate(${x} ${y + 40 * sm((p - 0.5) / 0.9)})`} opacity={f3(1 - sm((p - 0.55) / 0.8))}>
      {range(n).map(i => {
        // Spokes are spread evenly and then pushed on by up to 0.2 radians. With 16 of them they
        // are about 0.39 apart, so the jitter doesn't let one overtake the next.
        const angle = (2 * Math.PI * i) / n + 0.2 * random()
        const length = reach * (0.8 + 0.3 * random())
        const [dx, dy] = [length * Math.cos(angle), length * Math.sin(angle)]
        return (
          <g key={i}>
            <path d={path`M${0.55 * dx} ${0.55 * dy} L${dx} ${dy}`} {...pen(i % 2 ? color2 : color, 5)} />
            <circle cx={f1(1.12 * dx)} cy={f1(1.12 * dy)} r={5} fill={color} />
          </g>
        )
      })}
    </g>
  )
}

type ConfettiProps = {
  n?: number
  seed: string
  frame: number
  /**
   * Left, top, right and bottom of the area, in that order.
   */
  box?: number[]
  colors: string[]
  opacity?: number
  speed?: number
}

const STAR = "M0 -9 L2.5 -2.5 L9 0 L2.5 2.5 L0 9 L-2.5 2.5 L-9 0 L-2.5 -2.5 Z"

function Confetti({ n = 40, seed, frame, box, colors, opacity = 1, speed = 1 }: ConfettiProps) {
  const [left, top, right, bottom] = box ?? [0, -40, 1920, 1080]
  const random = seeded(seed)
  const t = frame / 30
  // The extra 80 pixels let a piece start 40 above the area and leave 40 below it, so the jump
  // back to the top happens out of sight when the area spans the whole frame.
  const span = bottom - top + 80
  // Each piece takes the same number of random values whether it becomes a star or a rectangle.
  // Position is computed from the frame alone, with nothing kept between frames, so frames may be
  // rendered in any order.
  const bit = (i: number) => {
    const from = left + random() * (right - left)
    const fall = (40 + 70 * random()) * speed
    const phase = random()
    const [width, height] = [8 + 10 * random(), 12 + 12 * random()]
    const x = from + 26 * Math.sin(t * (1 + random()) + 9 * phase)
    const turn = (t * (90 + 200 * random()) + 360 * phase) % 360
    // With the default area the span is 1200. A piece with phase 0.5 falling at 75 pixels a second
    // has gone 600 + 750 after 10 s, which wraps to 150 and puts it at -40 + 150 - 40 = 70.
    const y = top + ((phase * span + t * fall) % span) - 40
    const place = { fill: colors[i % colors.length], transform: path`translate(${x} ${y}) rotate(${turn})` }
    // The second transform replaces the one in `place`, so it has to repeat it before adding the
    // scale.
    if (i % 3 === 0) return <path key={i} d={STAR} {...place} transform={`${place.transform} scale(1.3)`} />
    return <rect key={i} x={f1(-width / 2)} y={f1(-height / 2)} width={f1(width)} height={f1(height)} {...place} />
  }
  return <g opacity={f3(opacity)}>{range(n).map(bit)}</g>
}

type PlumProps = { x: number; y: number; r?: number; color: string; center: string; rot?: number; opacity?: number }

function Plum({ x, y, r = 22, color, center, rot = 0, opacity = 1 }: PlumProps) {
  return (
    <g transform={path`translate(${x} ${y}) rotate(${rot})`} opacity={f3(opacity)}>
      {range(5).map(i => {
        // The petals sit 0.62 of `r` from the middle and are half of `r` in radius, so neighbours
        // overlap into one blossom that reaches 1.12 times `r`.
        const [cx, cy] = clock(0, 0, 0.62 * r, 72 * i)
        return <circle key={i} cx={f1(cx)} cy={f1(cy)} r={f1(0.5 * r)} fill={color} />
      })}
      <circle r={f1(0.26 * r)} fill={center} />
    </g>
  )
}

// ---- The animal of the year ----

const GOAT_BODY = [
  "M-120 -10 C-126 -54 -98 -80 -60 -78 C-10 -88 50 -84 92 -70 C122 -60 138 -34 128 -6 C124 26 108 46 84 52",
  "C30 62 -30 62 -80 56 C-108 50 -118 24 -120 -10 Z",
  "M-92 40 L-100 132 H-78 L-62 48 Z M-40 48 L-44 136 H-22 L-14 50 Z M48 50 L50 136 H72 L76 48 Z",
  "M88 40 L104 128 H126 L110 34 Z M-118 -30 Q-152 -42 -146 -78 Q-122 -76 -112 -50 Z",
].join(" ")
/**
 * In the same coordinates as the body but a path of its own, because the head turns about the neck
 * at (100, -70) when the goat nods.
 */
const GOAT_HEAD = [
  "M80 -70 Q96 -128 132 -150 Q168 -170 196 -146 Q214 -128 206 -104 Q196 -86 168 -88 Q148 -84 132 -46 Z",
  "M196 -98 Q200 -70 176 -48 Q170 -74 180 -94 Z M128 -142 Q98 -154 82 -132 Q106 -116 128 -130 Z",
].join(" ")

type GoatProps = { cx: number; cy: number; s?: number; color: string; hole: string; nod?: number }

function Goat({ cx, cy, s = 1, color, hole, nod = 0 }: GoatProps) {
  const crescents = [10, 40, 70].map(x => `M${x - 14} -40 Q${x} -64 ${x + 14} -40 Q${x} -50 ${x - 14} -40 Z`)
  const triangles = range(7).map(i => `M${22 * i - 50} 22 h22 l-11 -16 Z`)
  // Eye and ornaments are painted in `hole`, not cut out, so that colour must match the disc
  // behind the goat to look like openings. A nod of 1 turns the head, horn and eye together by 6
  // degrees.
  return (
    <g transform={`translate(${f1(cx)} ${f1(cy)}) scale(${s.toFixed(4)})`} fill={color}>
      <path d={GOAT_BODY} />
      <g transform={path`rotate(${6 * nod} 100 -70)`}>
        <path d={GOAT_HEAD} />
        <path d="M150 -156 C120 -214 50 -196 64 -146 C70 -128 90 -130 86 -146" {...pen(color, 20)} />
        <circle cx={172} cy={-128} r={9} fill={hole} />
      </g>
      <circle cx={-60} cy={-20} r={34} {...pen(hole, 9)} />
      <path d="M-76 -20 A16 16 0 0 1 -44 -20 M96 -40 Q118 -10 98 20" {...pen(hole, 9)} />
      <path d={[...crescents, ...triangles].join(" ")} fill={hole} />
    </g>
  )
}

type ZodiacProps = {
  cx: number
  cy: number
  r: number
  zodiac: string
  /** "goat" draws it for any animal, "char" never. */
  art: string
  color: string
  hole: string
  nod?: number
}

/** The goat as a paper cut; any other animal as its character. */
function Zodiac({ cx, cy, r, zodiac, art, color, hole, nod = 0 }: ZodiacProps) {
  // Any `art` other than "goat" or "char" acts as automatic, where the character decides. The
  // drawing is scaled by r / 230 and moved a little to the left because the head reaches farther
  // out than the tail.
  if (art === "goat" || (art !== "char" && zodiac.trim() === "羊")) {
    return <Goat cx={cx - 0.08 * r} cy={cy + 0.02 * r} s={r / 230} color={color} hole={hole} nod={nod} />
  }
  return (
    <Centred x={cx} y={cy + 0.04 * r} font={XING} size={1.25 * r} fill={color}>
      {chars(zodiac)[0]}
    </Centred>
  )
}
// end of kit

export const meta = {
  title: "新春贺卡 · 年份与祝福",
  params: {
    part: "用法：date 年份 / greet 贺卡（改画面请改代码）",
    voiceLeads: {
      label: "开口补偿（自动测量）",
      type: "list",
      default: [],
      help: "制作脚本实测：“秒|句子原文”；改了旁白自动失效",
    },
    voiceCues: {
      label: "卡点时间（自动测量）",
      type: "list",
      default: [],
      help: "制作脚本实测：“句内秒|卡点词|句子原文”；改了旁白自动失效",
    },
    zodiac: { label: "生肖", type: "text", default: "羊", maxLength: 1, help: "羊有剪纸画，其他生肖写成大字" },
    zodiacArt: {
      label: "生肖画法",
      type: "select",
      default: "auto",
      options: [
        { value: "auto", label: "自动" },
        { value: "goat", label: "剪纸羊" },
        { value: "char", label: "大字" },
      ],
    },
    year: { label: "公历年份", type: "text", default: "2027", maxLength: 4 },
    month: { label: "月份", type: "text", default: "二月", maxLength: 4 },
    day: { label: "日", type: "text", default: "6", maxLength: 2 },
    weekday: { label: "星期", type: "text", default: "星期六", maxLength: 4 },
    lunar: { label: "日历底栏", type: "text", default: "正月初一 · 春节", maxLength: 10 },
    prevDay: { label: "撕下那页的日", type: "text", default: "5", maxLength: 2 },
    prevWeekday: { label: "撕下那页的星期", type: "text", default: "星期五", maxLength: 4 },
    prevLunar: {
      label: "撕下那页的底栏",
      type: "text",
      default: "腊月廿九 · 除夕",
      maxLength: 10,
      help: "2027 年腊月只有 29 天，除夕是廿九",
    },
    ganzhi: { label: "干支年", type: "text", default: "丁未年", maxLength: 4 },
    zodiacLabel: { label: "生肖年", type: "text", default: "羊年", maxLength: 4 },
    dateCue: { label: "撕日历的卡点词", type: "text", default: "二月六日", maxLength: 8 },
    ganzhiCue: { label: "干支出现的卡点词", type: "text", default: "丁未", maxLength: 6 },
    zodiacCue: { label: "生肖窗花展开的卡点词", type: "text", default: "羊年", maxLength: 6 },
    yearLine: { label: "贺卡顶上的年份", type: "text", default: "2027 · 丁未羊年", maxLength: 14 },
    greet: {
      label: "祝福语（两条，先右后左）",
      type: "list",
      default: ["三羊开泰", "喜气洋洋"],
      min: 1,
      max: 2,
      maxLength: 5,
    },
    greetCues: {
      label: "祝福语的卡点词",
      type: "list",
      default: ["三羊开泰", "喜气洋洋"],
      max: 2,
      maxLength: 6,
      help: "旁白里对应的词；留空按顺序出现",
    },
    signature: { label: "落款", type: "text", default: "小满一家", maxLength: 10 },
    signOff: { label: "落款后缀", type: "text", default: "敬贺", maxLength: 4 },
    signCue: { label: "落款出现的卡点词", type: "text", default: "拜年", maxLength: 6 },
    sealText: { label: "印文", type: "text", default: "新春", maxLength: 4 },
    lanternText: { label: "灯笼上的字", type: "list", default: ["吉", "祥"], max: 2, maxLength: 1 },
  },
}

export default function FsWish(props: SceneInput) {
  // Anything but "greet", a missing value included, shows the calendar.
  return props.params.part === "greet" ? <GreetScene {...props} /> : <DateScene {...props} />
}

const LIGHT_GOLD = "#ffd98a"
const NUMBER_FONT = '"Avenir Next Condensed", "DIN Condensed", "Helvetica Neue", Arial, sans-serif'

type CalPageProps = {
  x: number
  y: number
  w: number
  h: number
  year: string
  month: string
  day: string
  weekday: string
  lunar: string
}

/** One page of a tear-off calendar. */
function CalPage({ x, y, w, h, year, month, day, weekday, lunar }: CalPageProps) {
  // Width moves the text, which is centred on this, but the vertical offsets below are fixed
  // numbers for a page 715 high; changing `h` alone leaves the lines where they are.
  const middle = x + w / 2
  // The plain strip 30 high covers the lower rounded corners of the red header, which would
  // otherwise show cream notches. A day of one digit is set at 300, a longer one at 250 so that it
  // fits the width.
  return (
    <g>
      <rect x={x} y={y} width={w} height={h} rx={12} fill={CREAM} />
      <rect x={x} y={y} width={w} height={150} rx={12} fill={CINNABAR} />
      <rect x={x} y={y + 120} width={w} height={30} fill={CINNABAR} />
      <Centred x={middle} y={y + 80} font={KAI} size={78} fontWeight={800} fill={CREAM} letterSpacing={4}>
        {year}
      </Centred>
      <Centred x={middle} y={y + 210} font={KAI} size={58} fontWeight={800} fill={INK}>
        {month}
      </Centred>
      <Centred
        x={middle}
        y={y + 410}
        font={NUMBER_FONT}
        size={chars(day).length === 1 ? 300 : 250}
        fontWeight={800}
        fill={CINNABAR}
      >
        {day}
      </Centred>
      <Centred x={middle} y={y + 585} font={KAI} size={46} fill={INK} opacity={0.8}>
        {weekday}
      </Centred>
      <path d={path`M${x + 40} ${y + 632} H${x + w - 40}`} {...pen(CINNABAR, 3, 0.6)} strokeDasharray="10 8" />
      <Centred x={middle} y={y + 668} font={KAI} size={44} fontWeight={800} fill={CINNABAR}>
        {lunar}
      </Centred>
    </g>
  )
}

/** One sentence: the day, the year's name and its animal. */
function DateScene(props: SceneInput) {
  const { t, start, at } = timing(props)
  const c = colors(props)
  const k = `fd${props.seed}`
  // The fallbacks below count from the voice's onset, so a narration that says none of the cue
  // words still brings the date, the year's name and the animal in that order, 1.6, 3.2 and 4.6 s
  // in.
  const s0 = start(0, 0.5)
  const dateT = at(txt(props, "dateCue"), s0 + 1.6)
  const ganzhiT = at(txt(props, "ganzhiCue"), s0 + 3.2)
  const zodiacT = at(txt(props, "zodiacCue"), s0 + 4.6)
  // Drives the idle motion, the turning lace and the nodding, counted at 30 frames a second. The
  // cues go by `t`, which uses the real frame rate.
  const clockTime = props.frame / 30
  const hole = shade(c.background, 0.62)
  // Centred on the cue: it starts 0.25 s before the word, is half way on it and done 0.25 s after.
  const come = sm((t - zodiacT + 0.25) / 0.5)
  // Shared by the flower and the animal so that both keep one centre. The same 1390 and 530 are
  // written out in the transform that scales the animal about that point, and all must be moved
  // together.
  const flower = { cx: 1390, cy: 530, color: c.accent, hole }
  const grown = f1(0.6 + 0.4 * outBack(come))
  // The flower opens from 0.2 s before the voice and takes 1.3 s, while its animal waits for its
  // own cue; until then the middle is an empty disc. The year's name follows the animal by 0.2 s.
  return (
    <Frame background={c.background}>
      <Svg>
        <Defs k={k} c={c} />
        <Backdrop k={k} />
        <Calendar props={props} k={k} t={t} dateT={dateT} gold={c.accent} />
        <Chip
          x={1390}
          y={170}
          text={txt(props, "ganzhi")}
          size={56}
          color="#3d0a0a"
          bg={c.accent}
          stroke={c.accent}
          font={props.fonts.text}
          opacity={out3((t - ganzhiT + 0.05) / 0.3)}
          scale={leap(t - ganzhiT, 0.4)}
        />
        <Chuanghua k={k} uid="z" {...flower} r={260} n={14} p={(t - s0 + 0.2) / 1.3} spin={3 * clockTime} center={0.6}>
          <g transform={`translate(1390 530) scale(${grown}) translate(-1390 -530)`} opacity={f3(come)}>
            <Zodiac
              {...flower}
              r={150}
              zodiac={txt(props, "zodiac")}
              art={txt(props, "zodiacArt")}
              nod={Math.sin(2.2 * clockTime) * come}
            />
          </g>
        </Chuanghua>
        <InkRow
          text={txt(props, "zodiacLabel")}
          cx={1390}
          track={1.08}
          y={862}
          size={84}
          start={zodiacT + 0.2}
          gap={0.1}
          t={t}
          color={c.text}
        />
        <Confetti
          n={16}
          seed={`${k}cf`}
          frame={props.frame}
          colors={[c.accent, LIGHT_GOLD]}
          speed={0.6}
          opacity={0.5 * sm((t - zodiacT) / 0.6)}
        />
      </Svg>
    </Frame>
  )
}

type CalendarProps = { props: SceneInput; k: string; t: number; dateT: number; gold: string }

/**
 * The place of the pad, from which the pages, the tear's pivot and the binding rings are derived.
 * The dashed circle is not: its centre, 720 and 585, equals x + w / 2 and y + 410, where the page
 * prints its day, and has to follow by hand.
 */
const PAD = { x: 470, y: 175, w: 500, h: 715 }

/** The page of the eve swings about its upper left corner and falls. */
function Calendar({ props, k, t, dateT, gold }: CalendarProps) {
  const text = (key: string) => txt(props, key)
  // Both pages take year and month from here; only the day, the weekday and the bottom line
  // differ. The torn page therefore has to belong to the same month as the new one.
  const page = { ...PAD, year: text("year"), month: text("month") }
  // Starts 0.35 s before the cue and lasts 0.8 s, so the page is visibly coming off as the word is
  // spoken.
  const tear = clamp((t - dateT + 0.35) / 0.8)
  // Squaring makes the page gather speed as it drops. On the cue, tear is about 0.44 and fall
  // 0.19, so the page has sunk some 100 of its 520 pixels and turned about 5 of its 28 degrees.
  const fall = tear ** 2
  const torn = path`translate(${-60 * fall} ${520 * fall}) rotate(${-28 * fall} ${PAD.x} ${PAD.y})`
  // The circle round the new day waits until 0.3 s after the cue, when the old page is nearly
  // gone, and is complete half a second later.
  const ring = sm((t - dateT - 0.3) / 0.5)
  // The new page lies underneath from the beginning and is uncovered, not faded in. The old one
  // fades over the last two fifths of the tear and is then left out. The rings are drawn after
  // both, so the page slips out from under them.
  return (
    <>
      <g opacity={f3(sm(t / 0.4))}>
        <g filter={`url(#${k}drop)`}>
          <rect x={PAD.x + 14} y={PAD.y + 14} width={PAD.w} height={PAD.h} rx={12} fill={shade(CREAM, 0.85)} />
          <CalPage {...page} day={text("day")} weekday={text("weekday")} lunar={text("lunar")} />
        </g>
        {fall < 1 && (
          <g transform={torn} opacity={f1(1 - sm((tear - 0.6) / 0.4))}>
            <CalPage {...page} day={text("prevDay")} weekday={text("prevWeekday")} lunar={text("prevLunar")} />
          </g>
        )}
      </g>
      {range(4).map(i => (
        <rect key={i} x={PAD.x + 70 + 120 * i} y={145} width={20} height={56} rx={10} fill={gold} />
      ))}
      {ring > 0 && (
        <circle
          cx={720}
          cy={585}
          r={f1(146 + 8 * Math.sin(props.frame / 10))}
          {...pen(gold, 6)}
          strokeLinecap="butt"
          strokeDasharray="18 14"
          opacity={f1(0.8 * ring)}
        />
      )}
    </>
  )
}

/** Two sentences: the wishes; then who sends them. */
function GreetScene(props: SceneInput) {
  const { t, start, at } = timing(props)
  const c = colors(props)
  const k = `fg${props.seed}`
  const s0 = start(0, 0.5)
  // With a narration of one sentence the closing is placed 4 s after the first onset.
  const s1 = start(1, s0 + 4)
  const cues = list(props, "greetCues")
  // There is room for two strips. The first wish hangs on the right at 1450 and the second on the
  // left at 470, following the traditional reading order.
  const wishes = list(props, "greet").slice(0, 2)
  // Times the fireworks, and also the signature, which begins 0.6 s before this cue but no later
  // than 0.1 s after the second sentence starts, so that it is written by the time it is
  // mentioned.
  const signT = at(txt(props, "signCue"), s1 + 0.8)
  const clockTime = props.frame / 30
  const framed = sm(t / 0.6)
  // A wish without a cue word is looked up by its own text. If the narration doesn't contain that
  // either, the strips come 1.2 and 2.5 s after the onset. The flower opens 0.6 s before the voice
  // but not before 0.4 s, leaving the frame a moment to appear first.
  return (
    <Frame background={c.background}>
      <Svg>
        <Defs k={k} c={c} />
        <Backdrop k={k} pattern={0.07} />
        <rect x={60} y={40} width={1800} height={880} rx={18} {...pen(c.accent, 4, f3(0.55 * framed))} />
        <rect x={76} y={56} width={1768} height={848} rx={12} {...pen(c.accent, 1.5, f3(0.4 * framed))} />
        <InkRow
          text={txt(props, "yearLine")}
          cx={960}
          y={128}
          size={62}
          font={KAI}
          start={s0 - 0.3}
          gap={0.05}
          t={t}
          color={c.text}
        />
        {[190, 1730].map((x, i) => (
          <Lantern
            key={x}
            k={k}
            x={x}
            y={330}
            s={0.9}
            swing={6 * Math.sin(1.5 * clockTime + 2.4 * i)}
            glow={sm((t - s0 + 0.3) / 0.6)}
            label={list(props, "lanternText")[i]}
            gold={c.accent}
          />
        ))}
        {/* They fall behind the wishes, which stay legible. */}
        <Confetti
          n={34}
          seed={`${k}cf`}
          frame={props.frame}
          colors={[c.accent, LIGHT_GOLD, VERMILION]}
          opacity={0.8 * sm((t - s0) / 0.8)}
        />
        <Blossoms k={k} frame={props.frame} opacity={0.75 * sm(t - s0)} gold={c.accent} />
        <ZodiacFlower
          props={props}
          k={k}
          p={(t - Math.max(0.4, s0 - 0.6)) / 1.1}
          nod={Math.sin(2.2 * clockTime) * sm((t - s1) / 0.5)}
        />
        {wishes.map((wish, i) => (
          <Wish key={i} k={k} x={i ? 470 : 1450} text={wish} t={t} at={at(cues[i] || wish, s0 + 1.2 + 1.3 * i)} c={c} />
        ))}
        <Signature
          text={`${txt(props, "signature")}\u3000${txt(props, "signOff")}`.trim()}
          seal={txt(props, "sealText")}
          start={Math.min(signT - 0.6, s1 + 0.1)}
          t={t}
          color={c.text}
        />
        {FIREWORKS.map(([x, y, delay], i) => (
          <Firework
            key={i}
            x={x}
            y={y}
            p={(t - signT - delay) / 1.3}
            r={110}
            color={c.accent}
            color2={LIGHT_GOLD}
            seed={`${k}fw${i}`}
          />
        ))}
      </Svg>
    </Frame>
  )
}

/** Each is [x, y, seconds after the cue]. */
const FIREWORKS = [
  [330, 640, 0],
  [1590, 640, 0.3],
  [700, 230, 0.6],
  [1230, 230, 0.85],
]

function ZodiacFlower({ props, k, p, nod }: { props: SceneInput; k: string; p: number; nod: number }) {
  const c = colors(props)
  const flower = { cx: 960, cy: 505, color: c.accent, hole: shade(c.background, 0.62) }
  // One progress value drives both steps. At 0.5 the fan has already opened 0.875 of its turn, 315
  // degrees; then the animal fades in and is complete at 0.9. A spin of a tenth of a degree per
  // frame is 3 degrees a second at 30 frames.
  return (
    <Chuanghua k={k} uid="g" {...flower} r={290} n={16} p={p} spin={props.frame / 10} center={0.6}>
      <g opacity={f3(sm((p - 0.5) / 0.4))}>
        <Zodiac {...flower} r={170} zodiac={txt(props, "zodiac")} art={txt(props, "zodiacArt")} nod={nod} />
      </g>
    </Chuanghua>
  )
}

type WishProps = { k: string; x: number; text: string; t: number; at: number; c: Colors }

function Wish({ k, x, text, t, at, c }: WishProps) {
  // The paper arrives from 0.55 to 0.1 s before the cue, so it has come to rest just as the first
  // character begins.
  const p = out3((t - at + 0.55) / 0.45)
  if (p <= 0 || !text) return null
  // The strip drops its last 40 pixels while fading in. Five characters, the most the parameter
  // allows, get 560 / 5 = 112 pixels each, which still holds the fixed size of 104.
  const strip = { k, x, y: 225 - 40 * (1 - p), w: 132, h: 560, gold: c.accent, ink: "#2a0605", size: 104, opacity: p }
  // A new character begins every 0.14 s. The fourth starts 0.32 s after the cue and needs another
  // 0.32 s to settle.
  return <Couplet {...strip} text={text} starts={chars(text).map((_, j) => at - 0.1 + 0.14 * j)} t={t} />
}

type SignatureProps = { text: string; seal: string; start: number; t: number; color: string }

function Signature({ text, seal, start, t, color }: SignatureProps) {
  const size = 58
  const width = text ? 2 * (930 - rowXs(text, size, 930)[0]) + size : 0
  // The seal waits for the writing: seven characters put its start 0.09 * 7 + 0.15 = 0.78 s after
  // the first, and the press takes 0.25 s.
  const pressed = out3((t - start - 0.09 * chars(text).length - 0.15) / 0.25)
  return (
    <>
      <InkRow text={text} cx={930} y={872} size={size} start={start} gap={0.09} t={t} color={color} />
      <Seal cx={930 + width / 2 + 60} cy={868} size={86} text={seal} color="#d8261a" opacity={pressed} />
    </>
  )
}

type BlossomsProps = { k: string; frame: number; opacity: number; gold: string }

const Blossoms = ({ k, frame, opacity, gold }: BlossomsProps) =>
  range(7).map(i => {
    // Each blossom has a seed of its own, so changing how many there are or how one uses its
    // values leaves the others where they were.
    const random = seeded(`${k}pl${i}`)
    const [from, phase, r] = [120 + 1680 * random(), random(), 18 + 10 * random()]
    // Adding the index shifts the swaying of each blossom against the next, so they don't drift in
    // step.
    const x = from + 30 * Math.sin(frame / 30 + i)
    const y = ((1100 * phase + (46 * frame) / 30) % 1100) - 40
    return <Plum key={i} x={x} y={y} r={r} color="#ffb3a1" center={gold} rot={2 * frame + 40 * i} opacity={opacity} />
  })
