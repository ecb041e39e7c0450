// 新春贺卡的开场与引子：年兽最怕三样东西，怕一样就缩一圈；传说说完，三朵窗花展开三个老习俗。
// part 选画面（hook 年兽 / title 引子）；topics 三个习俗；以 Cue 结尾的是旁白里的卡点词。
import type { SceneInput } from "@quenlomir/scene"

// kit ../film-kit/drawing.tsx
import { clamp } from "@quenlomir/scene"
import type { ReactNode, SVGProps } from "react"

const W = 1920
const H = 1080

/**
 * Smoothstep: the value is clamped first, then eased at both ends, so 0.25 gives about 0.156 and
 * 0.5 gives 0.5. Callers pass raw expressions such as (t - start) / seconds and rely on the clamp
 * for moments before and after the move.
 */
const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Starts fast and slows into 1: halfway through the time it already stands at 0.875.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p
/**
 * One decimal is enough for positions but far too coarse for scales and opacities, which go
 * through `f3` or `toFixed(4)`.
 */
const f1 = (v: number) => Math.round(v * 10) / 10
const f3 = (v: number) => Math.round(v * 1000) / 1000
const range = (count: number) => Array.from({ length: count }, (_, i) => i)

/** A template for path data and transforms that writes its numbers with one decimal. */
const path = (texts: TemplateStringsArray, ...numbers: number[]) =>
  texts.reduce((written, text, i) => written + f1(numbers[i - 1]) + text)

/**
 * An estimate without measuring the font: characters up to U+00FF count 0.58 of the size, others
 * 1.02. Four Chinese characters at size 30 come to 122.4. Spreading the string keeps characters
 * outside the basic plane whole, so they count once.
 */
const textWidth = (text: string, size: number) =>
  size * [...text].reduce((sum, character) => sum + (character.codePointAt(0)! <= 0xff ? 0.58 : 1.02), 0)

/** The attributes of an unfilled line. */
const pen = (stroke: string, strokeWidth: number, strokeOpacity?: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeOpacity, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/** The whole picture: it fits itself into a frame of any size. */
function Svg({ children, opacity = 1 }: { children: ReactNode; opacity?: number }) {
  // With SVG's default aspect rule the picture is scaled to fit and centred, so a frame that is
  // not 16:9 shows the background of `Frame` beside it.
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
  // The weight is a default: `rest` is spread after `type` in the element, so a `fontWeight` from
  // the caller, as `InkChar` passes, wins over 700.
  const type = { fontFamily: font, fontSize: f1(size), fontWeight: 700 }
  return <text x={f1(x)} y={f1(y)} textAnchor="middle" dominantBaseline="central" {...type} {...rest} />
}
// end of kit

// kit ../film-kit/timing.tsx
import type { SceneMeta, Sentence } from "@quenlomir/scene"

/**
 * `meta` is declared further down as a constant. That works because it is read when a scene
 * renders, after the module has finished loading; a call at the top level above `meta` would
 * throw.
 */
function defaultOf(key: string): unknown {
  const spec = (meta as SceneMeta).params?.[key]
  // A parameter described by a bare string, such as `part`, has no default and gives undefined.
  return typeof spec === "object" ? spec.default : undefined
}

/** An empty text stays empty. */
function txt({ params }: SceneInput, key: string): string {
  // Anything but a string, a missing value included, falls back to the default in `meta`, and to
  // an empty text if there is none.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}
/**
 * Sentences are compared without white space, so respacing the narration does not lose its
 * measured times. The two classes overlap but are not equal: \s adds U+FEFF, and White_Space adds
 * U+0085. The u flag is needed for \p.
 */
const norm = (text: unknown) => String(text ?? "").replace(/[\s\p{White_Space}]/gu, "")

/**
 * Unlike `list`, this does not fall back to `meta`: a value that is not an array counts as no
 * measurements.
 */
const entriesOf = ({ params }: SceneInput, key: string): string[] =>
  Array.isArray(params[key]) ? params[key].map(String) : []

/** Entries "numbers|sentence", by sentence. An edited sentence no longer finds its entry, and is estimated. */
function measuredTable(props: SceneInput, key: string): Map<string, string> {
  const table = new Map<string, string>()
  for (const entry of entriesOf(props, key)) {
    // The cut is made at the first bar, so a sentence may contain bars of its own. Entries without
    // a bar are skipped, and of two entries for the same sentence the later one wins.
    const bar = entry.indexOf("|")
    if (bar >= 0) table.set(norm(entry.slice(bar + 1)), entry.slice(0, bar))
  }
  return table
}

/** Looks the phrase up in the entries "seconds|phrase|sentence". */
function measuredCue(props: SceneInput, phrase: string): number | undefined {
  for (const entry of entriesOf(props, "voiceCues")) {
    // The sentence is the last field and may contain bars, which the split breaks up; `rest` is
    // joined with bars again before the comparison.
    const [seconds, word, ...rest] = entry.split("|")
    // The phrase arrives from `at` already stripped of white space. Entries for other phrases, or
    // whose seconds are not a finite number, are passed over.
    if (word !== phrase || !Number.isFinite(Number(seconds))) continue
    // If the sentence has been edited there is no match, and the search goes on with the next
    // entry. When none is left the function returns undefined, and `at` turns to its other
    // sources.
    const sentence = props.sentences.find(({ text }) => norm(text) === norm(rest.join("|")))
    // The measured seconds count from the start of the sentence, not of the scene.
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
    // A sentence without an entry gives Number(undefined), which is NaN, and so takes `lead`. A
    // sentence that starts at 4 with a measured lead of 0.3 begins to sound at 4.3; unmeasured,
    // with a lead of 0.42, at 4.42.
    const measured = Number(leads.get(norm(sentence.text)))
    return sentence.start + (Number.isFinite(measured) ? measured : lead)
  }

  /** The voice's onset in sentence `i`. */
  function start(i: number, fallback: number): number {
    const sentence = sentences[i]
    // The first word's time is preferred to the measured or estimated onset. The fallback serves a
    // scene with fewer sentences than the drawing expects.
    return sentence ? (sentence.words?.[0]?.start ?? onset(sentence)) : fallback
  }

  const end = (i: number, fallback: number): number => sentences[i]?.end ?? fallback

  /** The first saying of a phrase. */
  function at(phrase: string | undefined, fallback: number): number {
    const wanted = norm(phrase)
    // Every text contains the empty string, so without this line a blank cue would match the first
    // sentence instead of using the fallback.
    if (!wanted) return fallback
    // The sources are tried in order of precision: the measured cue, then the time of the word,
    // then an even spread over the sentence.
    const measured = measuredCue(props, wanted)
    if (measured !== undefined) return measured
    const sentence = sentences.find(({ text }) => norm(text).includes(wanted))
    if (!sentence) return fallback
    const text = norm(sentence.text)
    // indexOf counts UTF-16 units. Cutting the text there and spreading it turns the position into
    // a count of whole characters, the unit in which the word ends and the sentence length are
    // counted below.
    const position = [...text.slice(0, text.indexOf(wanted))].length
    // The first word that ends beyond the position is the one in which the phrase begins, so a
    // phrase that starts in the middle of a word gets that word's start. A word at index 3 with
    // two characters ends at 5 and covers position 4.
    const word = sentence.words?.find(one => one.index + [...one.text].length > position)
    const from = onset(sentence)
    // Without word times the characters are taken as evenly spoken between the onset and the end
    // less the tail. With an onset of 0.42 and an end of 4.77, four seconds remain; a phrase at
    // position 5 of 10 falls at 2.42.
    return word?.start ?? from + ((sentence.end - VOICE_TAIL - from) * position) / [...text].length
  }

  return { t: props.frame / props.fps, dur: props.durationInFrames / props.fps, start, end, at }
}
// end of kit

// kit
const VERMILION = "#e0321f"
const CINNABAR = "#c8231a"
const EMBER = "#ff9a2e"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const LAST_FONTS = '"LXGW WenKai", serif, "Noto Serif CJK SC"'
const XING = `"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`

type Colors = { background: string; text: string; accent: string; muted: string }

/**
 * `||` makes an empty theme colour count as missing too. Colours that are to be shaded should be
 * six-digit hex, since `shade` returns other notations unchanged.
 */
const colors = ({ theme }: SceneInput): Colors => ({
  background: theme?.background || "#8a1414",
  text: theme?.text || "#fff2d6",
  accent: theme?.accent || "#f4c24f",
  muted: theme?.muted || "#f3b9a0",
})

/** Scales a colour "#rrggbb"; any other stays as it is. */
function shade(hex: string, f: number): string {
  // The # may be missing and spaces around the digits are allowed. Three-digit hex, names and
  // rgb() do not match.
  const digits = /^\s*#?([0-9a-f]{6})\s*$/i.exec(hex)?.[1]
  if (!digits) return hex
  // Each channel is scaled by itself and capped at 255, so factors above 1 lighten without
  // overflowing two digits. "#8a1414" at 0.7 becomes 97, 14, 14, which is "#610e0e"; the padding
  // keeps the zero in "0e".
  const scaled = [0, 2, 4].map(at => Math.min(255, Math.round(Number.parseInt(digits.slice(at, at + 2), 16) * f)))
  return `#${scaled.map(level => level.toString(16).padStart(2, "0")).join("")}`
}

/** An empty list stays empty. */
function list({ params }: SceneInput, key: string): string[] {
  // A value that is not an array takes the default from `meta`. The result may be shorter than the
  // picture needs, so callers must cope with a missing entry.
  const items = Array.isArray(params[key]) ? params[key] : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

/**
 * The silence assumed before the voice when a sentence has neither word times nor a measured lead.
 */
const VOICE_LEAD = 0.42
const timing = (props: SceneInput) => voiceOf(props, VOICE_LEAD)

/**
 * Runs from 0 to 1 but overshoots: it peaks at about 1.09 near 0.59 and then settles. Used as a
 * scale it gives a small bounce; where a value must not pass 1, cap it as `leap` does.
 */
const outBack = (v: number) => 1 + 2.6 * (clamp(v) - 1) ** 3 + 1.6 * (clamp(v) - 1) ** 2
/**
 * Splits by code point, as `rowXs` does, so the characters and their positions share the same
 * index.
 */
const chars = (text: unknown) => [...String(text)]

/**
 * Marks and white space that get about half a square. `rowXs` tests this before the Latin width,
 * so a space takes 0.55 of the size and not 0.62.
 */
const NARROW = /[\s“”‘’·，、：；。！？（）]/

/** The centres of a row's characters, the whole row centred on `cx`. */
function rowXs(text: string, size: number, cx: number, track = 1.04): number[] {
  const widths = [...text].map(character => {
    if (NARROW.test(character)) return 0.55 * size * track
    return (character.codePointAt(0)! <= 0xff ? 0.62 : 1) * size * track
  })
  // `left` starts at the left edge of the row and is moved past each character before its centre
  // is returned. Two full characters at size 100 and track 1 around 960 start at 860 and get the
  // centres 910 and 1010.
  let left = cx - widths.reduce((sum, width) => sum + width, 0) / 2
  return widths.map(width => {
    left += width
    return left - width / 2
  })
}

// ---- Ground ----

const MEANDER = "M8 8 H88 V88 H24 V24 H72 V72 H40 V40 H56"

/** What every scene refers to. `k` is the scene's prefix, which begins every id in it. */
function Defs({ k, c }: { k: string; c: Colors }) {
  // A blur reaches beyond the shape's box and would be cut off at the default filter region. A
  // margin of 100 gives a region from -100% with a width of 300%.
  const wide = (margin: number) => ({
    x: `${-margin}%`,
    y: `${-margin}%`,
    width: `${100 + 2 * margin}%`,
    height: `${100 + 2 * margin}%`,
  })
  // In the grain filter the colour is constant and the noise sets the alpha, 0.22 times the sum of
  // its channels less 0.24, so specks appear where that sum exceeds about 1.09. In the drop
  // filter, inputs that are not named take the result just before them: the composite takes the
  // flood and the first merge node takes the composite. `SourceGraphic` is merged last so that it
  // lies above its shadow.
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

/**
 * Needs a `Defs` with the same `k` in the drawing, since the gradient, the pattern and the grain
 * are found by those ids.
 */
function Backdrop({ k, pattern = 0.05 }: { k: string; pattern?: number }) {
  // The grain comes last so that it covers the colour and the pattern alike. Its rectangle has no
  // fill because the filter makes its own picture and does not use the source.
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
  /**
   * May be missing, as when a list of labels is shorter than the drawing expects; the chip is then
   * not drawn.
   */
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
  // The padding is 0.65 of the size on either side: four Chinese characters at size 30 give 122.4
  // + 39 = 161.4.
  const width = textWidth(text, size) + 1.3 * size
  // The plate is laid out around the origin, so the scale in the group grows the chip from its
  // middle.
  const plate = { x: f1(-width / 2), y: f1(-0.86 * size), width: f1(width), height: f1(1.72 * size), rx: f1(size / 2) }
  // `pen` sets the fill to "none", so `fill` has to follow it; the other way round the plate would
  // be see-through.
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
   * In scene seconds, like `t`; the component keeps no state, and the same `t` gives the same
   * picture.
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
  // Before its moment the character is absent. In the last 0.02 seconds it exists, but its
  // progress and therefore its opacity are still 0.
  if (t < start - 0.02) return null
  const p = clamp((t - start) / 0.32)
  // The scale goes from 0.6 to about 1.04 and back to 1 over 0.32 seconds. The opacity rises 2.2
  // times as fast, so the character is solid after about 0.15 seconds, before it has finished
  // settling.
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
  // The whole row is laid out at once, so characters appear in their final places and the row does
  // not shift as it is written.
  const xs = rowXs(text, rest.size, cx, track)
  return chars(text).map((ch, j) => {
    // A full-width mark moves right by 0.2 of the size, because its ink sits left of the middle on
    // which `Centred` places it.
    const x = xs[j] + (LEFT_MARK.test(ch) ? 0.2 * rest.size : 0)
    // `rest` goes first so that the character's own position and its staggered start are not
    // overwritten.
    return <InkChar key={j} {...rest} ch={ch} x={x} start={start + gap * j} />
  })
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
  // An SVG arc whose two ends coincide draws nothing, so the full circle is made of two half arcs.
  // The limit is a little under 360 because the ends of a nearly closed arc may round to the same
  // point.
  if (a1 - a0 >= 359.9)
    return path`M${cx - r} ${cy} A${r} ${r} 0 1 1 ${cx + r} ${cy} A${r} ${r} 0 1 1 ${cx - r} ${cy} Z`
  const [[x0, y0], [x1, y1]] = [clock(cx, cy, r, a0), clock(cx, cy, r, a1)]
  // The large-arc flag must change above 180 degrees, or the fan would jump to the smaller side
  // halfway through its opening. The sweep flag 1 keeps it clockwise.
  return path`M${cx} ${cy} L${x0} ${y0} A${r} ${r} 0 ${a1 - a0 > 180 ? 1 : 0} 1 ${x1} ${y1} Z`
}

/** A rim of `n` round crowns with sharp notches between them. */
function scallop(cx: number, cy: number, r: number, n: number, depth: number): string {
  // 181 points, two degrees apart, with the last on top of the first. A much larger `n` would
  // leave too few points per crown: 24 crowns get 7.5 steps each.
  const points = range(181).map(i => {
    // The sine is 0 at the notches and 1 at the crowns, so the radius runs between r - depth and
    // r. The beast's rim, with 300 and 18, runs between 282 and 300.
    const radius = r - depth * (1 - Math.abs(Math.sin((n * i * Math.PI) / 180)))
    const [x, y] = clock(cx, cy, radius, 2 * i)
    return path`${x} ${y}`
  })
  return `M${points.join(" L")} Z`
}

// ---- Window flowers ----

type ChuanghuaProps = {
  k: string
  uid: string
  /**
   * Must differ between flowers that share a `k`, since the ids of the clip and the mask are built
   * from the two; otherwise one flower would be cut by the shape of another.
   */
  cx: number
  cy: number
  r: number
  color: string
  /**
   * Fills the centre disc. The holes of the lace are truly cut out by the mask and show whatever
   * lies behind.
   */
  hole: string
  n?: number
  p?: number
  spin?: number
  /**
   * The radius of the centre disc as a share of `r`.
   */
  center?: number
  children?: ReactNode
}

/** A window flower that opens clockwise, like folded paper. The lace turns by `spin`, the centre stays. */
function Chuanghua(props: ChuanghuaProps) {
  const { k, uid, cx, cy, r, color, hole, n = 12, p = 1, spin = 0, center = 0.5, children } = props
  if (p <= 0) return null
  const id = k + uid
  // Reaches 1.1 of the radius on every side, so the rim fits inside. The mask and the coloured
  // sheet it cuts use the same square.
  const square = { x: f1(cx - 1.1 * r), y: f1(cy - 1.1 * r), width: f1(2.2 * r), height: f1(2.2 * r) }
  // The order of the groups matters. The shadow is outermost, so it follows the paper already cut;
  // the fan clip is outside the rotation, so it opens from the top whatever the spin; the children
  // are outside it too and stay upright. In the mask white keeps the paper and black removes it.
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
  // Gives each point twice: rounded for circle attributes, and raw with its angle for the `path`
  // transforms, which do their own rounding.
  const ring = (count: number, distance: number, turned = 0) =>
    range(count).map(i => {
      const angle = (360 * i) / count + turned
      const [x, y] = clock(cx, cy, distance * r, angle)
      return { cx: f1(x), cy: f1(y), x, y, angle }
    })
  // Half a step of a ring of `n`, 15 degrees for 12, which sets these holes between the petals.
  const between = 180 / n
  const diamond = path`M0 ${-0.05 * r} L${0.035 * r} 0 L0 ${0.05 * r} L${-0.035 * r} 0 Z`
  // At the rim a black disc is cut and a smaller white one, set further out, puts most of the
  // paper back, so a crescent remains open. The white ring must therefore follow the black one.
  // Shapes without a fill are black by default and so cut holes as well.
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

// ---- The year beast ----

const Mirrored = ({ children }: { children: ReactNode }) => (
  <>
    <g>{children}</g>
    <g transform="scale(-1 1)">{children}</g>
  </>
)

type BeastProps = {
  k: string
  cx: number
  cy: number
  s?: number
  color: string
  hole: string
  mouth?: number
  glare?: number
  /**
   * From 0 to 1; it narrows the eyes through the `squint` of `HalfFace`.
   */
  fear?: number
  opacity?: number
}

function Beast(props: BeastProps) {
  const { k, cx, cy, s = 1, color, hole, mouth = 0, glare = 0, fear = 0, opacity = 1 } = props
  if (opacity <= 0) return null
  // The scale has four decimals because it changes slowly over a large shape: a step of 0.0001
  // moves the rim, at radius 300, by 0.03 units. The face is drawn around x = 0, so side parts are
  // written for the right half and mirrored, and the halo of the glare goes below the eyes.
  return (
    <g transform={`translate(${f1(cx)} ${f1(cy)}) scale(${s.toFixed(4)})`} opacity={f3(opacity)}>
      <g filter={`url(#${k}drop)`}>
        <Mirrored>
          <path d="M58 -188 C80 -250 126 -336 214 -372 C186 -318 182 -236 132 -170 Z" fill={color} />
          <path d="M118 -236 L150 -246 M140 -276 L170 -290 M160 -316 L188 -330" {...pen(hole, 9)} />
          <path d="M196 -150 Q262 -208 318 -176 Q286 -116 214 -112 Z" fill={color} />
          <path d="M232 -150 L296 -166" {...pen(hole, 8)} />
        </Mirrored>
        <path d={scallop(0, 10, 300, 22, 18)} fill={color} />
      </g>
      <ellipse cy={10} rx={220} ry={214} {...pen(hole, 10)} />
      {glare > 0 && (
        <g fill="#fff2b0" opacity={f3(0.5 * glare)} filter={`url(#${k}soft)`}>
          <circle cx={92} cy={-56} r={34} />
          <circle cx={-92} cy={-56} r={34} />
        </g>
      )}
      <Mirrored>
        <HalfFace color={color} hole={hole} glare={glare} squint={0.55 * fear} />
      </Mirrored>
      <path d="M0 -196 Q22 -160 0 -126 Q-22 -160 0 -196 Z" fill={hole} />
      <path d="M-40 -150 Q-18 -144 -12 -118 M40 -150 Q18 -144 12 -118" {...pen(hole, 8)} />
      <path d="M-62 26 Q0 -16 62 26 Q58 58 34 70 Q0 52 -34 70 Q-58 58 -62 26 Z" fill={hole} />
      <ellipse cx={26} cy={40} rx={11} ry={8} fill={color} />
      <ellipse cx={-26} cy={40} rx={11} ry={8} fill={color} />
      <Mouth color={color} hole={hole} mouth={mouth} />
    </g>
  )
}

type HalfFaceProps = { color: string; hole: string; glare: number; squint: number }

function HalfFace({ color, hole, glare, squint }: HalfFaceProps) {
  // With full fear the squint is 0.55: the control point of the upper lid falls from -104 to -82,
  // that of the lower one rises from -14 to -25, and the pupil shrinks from 19 to 13.8. The pupil
  // follows the eye in the drawing because it lies on its dark shape.
  return (
    <g fill={hole}>
      <path d="M22 -104 Q70 -176 176 -128 Q138 -138 110 -118 Q88 -134 64 -118 Q42 -122 22 -104 Z" />
      <path d={path`M34 -52 Q86 ${-104 + 40 * squint} 146 -60 Q90 ${-14 - 20 * squint} 34 -52 Z`} />
      <circle cx={92} cy={-56} r={f1(19 * (1 - 0.5 * squint))} fill={glare > 0 ? "#fff2b0" : color} />
      <circle cx={150} cy={30} r={40} {...pen(hole, 11)} />
      <path d="M128 30 A22 22 0 0 1 172 30" {...pen(hole, 11)} />
      {range(9).map(i => {
        // The angles run from -60 to 132. In the mirrored copy those up to 60 fall on each other,
        // so the two halves together show a curl every 24 degrees from -132 to 132 and leave the
        // chin free.
        const angle = 24 * i - 60
        const [x, y] = clock(0, 10, 268, angle)
        return (
          <path key={i} d="M-16 0 Q0 -26 16 0 Q0 -10 -16 0 Z" transform={path`translate(${x} ${y}) rotate(${angle})`} />
        )
      })}
    </g>
  )
}

/** The lower jaw drops; the teeth stay with the upper one. */
function Mouth({ color, hole, mouth }: { color: string; hole: string; mouth: number }) {
  // At full opening the jaw is 40, which moves the control point of the lower edge from 214 to 302
  // and the ends of the lip line from 170 to 234.
  const jaw = 40 * mouth
  const lip = 170 + 1.6 * jaw
  const tooth = (i: number) => {
    const x = 32 * i - 128
    // The teeth follow a shallow parabola: the middle one hangs from about 143, the outer ones at
    // x = ±128 from about 129.
    const y = 120 + 0.9 * 26 * (1 - (x / 162) ** 2)
    // Teeth 1 and 7, at x = -96 and 96, are the fangs, 46 long instead of 22.
    return path`M${x - 13} ${y - 2} H${x + 13} L${x} ${y + (i === 1 || i === 7 ? 46 : 22)} Z`
  }
  // The line of the lower lip appears once the mouth is more than a fifth open; below that there
  // is little room for it.
  return (
    <>
      <path d={path`M-162 112 Q0 ${150 + jaw} 162 112 Q0 ${214 + 2.2 * jaw} -162 112 Z`} fill={hole} />
      <path d={range(9).map(tooth).join(" ")} fill={color} />
      {mouth > 0.2 && <path d={path`M-150 ${lip} Q0 ${228 + 2.2 * jaw} 150 ${lip}`} {...pen(color, 9)} />}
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
  glow?: number
  label?: string
  color?: string
  gold: string
}

/**
 * The origin is the middle of the body, about which the lantern also turns, and the cord is part
 * of the turning group. The default label takes the place of a missing list entry, and an empty
 * one draws no text.
 */
function Lantern({ k, x, y, s = 1, swing = 0, glow = 1, label = "", color = VERMILION, gold }: LanternProps) {
  const ribs = [-78, -40, 0, 40, 78].map(dx => path`M${0.55 * dx} -98 Q${1.18 * dx} 0 ${0.55 * dx} 98`)
  const tassels = [-24, -12, 0, 12, 24].map(dx => path`M${dx} 118 L${1.15 * dx} 196`)
  // `glow` runs from 0 to 1 and drives the halo, the light on the paper and the label together.
  // Unlit, the halo is left out and the label still shows at a quarter of its opacity.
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
   * One moment per character, in scene seconds. A character without an entry starts at 0 and so
   * stands there already written.
   */
  starts: number[]
  t: number
  gold: string
  ink: string
  paper?: string
  size?: number
  opacity?: number
  flip?: number
}

/** A strip of paper that is written from the top; `x` is its middle. */
function Couplet(props: CoupletProps) {
  const { k, x, y, w, h, text, starts, t, gold, ink, paper = VERMILION, opacity = 1, flip = 1 } = props
  // The floor of 1 avoids a division by zero for an empty text, which gives a blank strip.
  const step = h / Math.max(1, chars(text).length)
  // The smaller of the limits by width and by height keeps the characters inside the paper: a
  // strip of 118 by 420 with two characters would take 92.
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

// ---- Bangs and sparks ----

type BurstProps = {
  x: number
  y: number
  p: number
  r?: number
  color: string
  n?: number
  width?: number
  rot?: number
}

function Burst({ x, y, p, r = 90, color, n = 12, width = 6, rot = 0 }: BurstProps) {
  // Outside its progress nothing is drawn, so callers can pass raw times, negative before the bang
  // and above 1 after it.
  if (p <= 0 || p >= 1) return null
  const a = out3(p)
  // Both ends of a spoke fly outwards, the outer one faster, so the spokes also grow. At r = 90
  // they run from 22.5–40.5 at first to 67.5–130.5 at the end, while the core shrinks to nothing.
  const [from, to] = [r * (0.25 + 0.5 * a), r * (0.45 + a)]
  const spokes = range(n).map(i => {
    const [cos, sin] = [Math.cos((2 * Math.PI * i) / n), Math.sin((2 * Math.PI * i) / n)]
    return path`M${from * cos} ${from * sin} L${to * cos} ${to * sin}`
  })
  return (
    <g transform={path`translate(${x} ${y}) rotate(${rot})`} opacity={f3(1 - sm((p - 0.45) / 0.55))}>
      <path d={spokes.join(" ")} {...pen(color, width)} />
      <circle r={f1(0.3 * r * (1 - a))} fill={color} />
    </g>
  )
}

type FirecrackersProps = {
  k: string
  x: number
  y: number
  n?: number
  gap?: number
  /** How many have gone off, from the bottom. */
  popped?: number
  /**
   * The moments of the bangs, indexed from the bottom like `popped`; the two must agree, or a
   * cracker would burst while it still hangs or vanish without a burst.
   */
  popT?: number[]
  t?: number
  /** Where the red paper comes to lie; without it none is seen. */
  ground?: number
  gold: string
}

function Firecrackers(props: FirecrackersProps) {
  const { k, x, y, n = 12, gap = 44, popped = 0, popT = [], t = 0, ground, gold } = props
  // `i` counts from the top and sets place and side; `fromBottom` sets the order of the bangs.
  // With five crackers the lowest has i = 4 and fromBottom = 0 and goes first. The cord is drawn
  // to match and shortens with every pop.
  const crackers = range(n).map(i => ({ i, fromBottom: n - 1 - i, side: i % 2 ? 1 : -1, level: y + i * gap }))
  return (
    <g>
      <path
        d={path`M${x} ${y - 70} V${y + gap * Math.max(0, n - popped)} M${x - 30} ${y - 70} Q${x} ${y - 110} ${x + 30} ${y - 70}`}
        {...pen(gold, 5)}
      />
      <g filter={`url(#${k}drop)`}>
        {crackers.map(
          ({ i, fromBottom, side, level }) =>
            fromBottom >= popped && (
              <g key={i} transform={path`translate(${x} ${level}) rotate(${58 * side})`}>
                <rect x={-18} y={-58} width={36} height={58} rx={6} fill={VERMILION} />
                <path d="M-18 -50 h36 v8 h-36 Z M-18 -16 h36 v8 h-36 Z" fill={gold} />
                <path d="M0 -58 V-74" {...pen(gold, 3)} />
              </g>
            ),
        )}
      </g>
      {ground !== undefined &&
        crackers.map(({ i, fromBottom, level }) => {
          // A cracker without a moment gets `since` 0 and leaves no scraps.
          const since = t - (popT[fromBottom] ?? t)
          return since > 0 && <Scraps key={i} seed={`scraps${i}`} {...{ x, ground, since, gold }} from={level} />
        })}
      {crackers.map(({ i, fromBottom, side, level }) => {
        // The burst is moved sideways because the cracker leans out from the cord by 58 degrees;
        // the rotation by 17 degrees per cracker keeps the bursts from looking alike.
        const bang = { x: x + 40 * side, y: level - 20, r: 70, color: gold, n: 10, width: 5, rot: 17 * i }
        // `Burst` draws between 0 and 1, so each bang is seen for 0.45 seconds.
        return popT[fromBottom] !== undefined && <Burst key={i} {...bang} p={(t - popT[fromBottom]) / 0.45} />
      })}
    </g>
  )
}

type ScrapsProps = { seed: string; x: number; from: number; ground: number; since: number; gold: string }

/** What is left of a firecracker: red paper, which flutters down and stays. */
function Scraps({ seed, x, from, ground, since, gold }: ScrapsProps) {
  // The generator is made anew from the same seed for each drawing, and the pieces hold no state.
  // Their places depend on `since` alone, so frames can be drawn in any order.
  const random = seeded(seed)
  return range(4).map(i => {
    // Four draws per piece, in a fixed order. Adding or moving one changes the look of the pieces
    // that follow.
    const [aside, depth, turn, size] = range(4).map(() => random())
    // A piece takes between 0.5 and 1 second, the longer the higher it comes to rest, as `depth`
    // sets both.
    const fall = clamp(since / (0.5 + 0.5 * depth))
    // The square makes the fall speed up, while the drift to the side eases in and out. At the end
    // the pieces lie up to 44 above the ground, which makes a heap and not a line.
    const [dx, y] = [400 * (aside - 0.5) * sm(fall), mix(from, ground - 44 * depth, fall ** 2)]
    const r = 6 + 4 * size
    return (
      <path
        key={i}
        d={path`M${-r} -4 L${r} -6 L${0.8 * r} 5 L${-r} 6 Z`}
        fill={[VERMILION, CINNABAR, gold, VERMILION][i]}
        transform={`translate(${f1(x + dx)} ${f1(y)}) rotate(${f1(360 * turn + 300 * (1 - fall))})`}
      />
    )
  })
}

type ConfettiProps = {
  n?: number
  seed: string
  frame: number
  /**
   * Left, top, right and bottom, in that order.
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
  // The 80 extra units are 40 above and 40 below the box, so a bit leaves the box before it wraps
  // round. The default box gives a span of 1200, from -80 to 1120.
  const span = bottom - top + 80
  // Every bit draws seven numbers whether it becomes a star or a slip of paper. Keep the count and
  // the order equal for both, or the later bits would change places.
  const bit = (i: number) => {
    const from = left + random() * (right - left)
    const fall = (40 + 70 * random()) * speed
    const phase = random()
    const [width, height] = [8 + 10 * random(), 12 + 12 * random()]
    const x = from + 26 * Math.sin(t * (1 + random()) + 9 * phase)
    const turn = (t * (90 + 200 * random()) + 360 * phase) % 360
    // `phase` spreads the bits over the whole span at the start, and the remainder brings one that
    // has fallen through back to the top.
    const y = top + ((phase * span + t * fall) % span) - 40
    const place = { fill: colors[i % colors.length], transform: path`translate(${x} ${y}) rotate(${turn})` }
    // `transform` is written after `place` so that it replaces the one inside, adding the
    // enlargement for the star.
    if (i % 3 === 0) return <path key={i} d={STAR} {...place} transform={`${place.transform} scale(1.3)`} />
    // The slip is centred on the origin, so that it turns about its own middle.
    return <rect key={i} x={f1(-width / 2)} y={f1(-height / 2)} width={f1(width)} height={f1(height)} {...place} />
  }
  return <g opacity={f3(opacity)}>{range(n).map(bit)}</g>
}
// end of kit

export const meta = {
  title: "新春贺卡 · 年兽开场与引子",
  params: {
    part: "用法：hook 年兽开场 / title 引子（改画面请改代码）",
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
    question: { label: "开场问题", type: "text", default: "“年”真是怪兽吗？", maxLength: 12 },
    monsterCue: { label: "年兽张嘴的卡点词", type: "text", default: "怪兽", maxLength: 6 },
    legendTag: { label: "传说角标", type: "text", default: "民间传说", maxLength: 6 },
    fearCues: {
      label: "三样克星的卡点词",
      type: "list",
      default: ["红色", "火光", "响声"],
      min: 3,
      max: 3,
      maxLength: 6,
      help: "依次出红春联、亮灯笼、炸鞭炮",
    },
    fearLabels: {
      label: "三样克星的标签",
      type: "list",
      default: ["怕红色", "怕火光", "怕响声"],
      min: 3,
      max: 3,
      maxLength: 5,
    },
    lanternText: { label: "灯笼上的字", type: "list", default: ["福", "春"], max: 2, maxLength: 1 },
    stripText: { label: "两侧红纸条上的字", type: "list", default: ["平安", "吉祥"], max: 2, maxLength: 4 },
    pop: { label: "爆竹拟声", type: "text", default: "噼啪！", maxLength: 5 },
    title: { label: "引子标题", type: "text", default: "年俗的由来", maxLength: 6 },
    titleCue: { label: "标题出现的卡点词", type: "text", default: "由来", maxLength: 6 },
    topics: {
      label: "三个习俗（窗花下的名字）",
      type: "list",
      default: ["贴春联", "放爆竹", "守岁"],
      min: 1,
      max: 3,
      maxLength: 4,
    },
    topicGlyphs: { label: "窗花中心的字", type: "list", default: ["联", "竹", "岁"], max: 3, maxLength: 1 },
    topicsCue: { label: "窗花展开的卡点词", type: "text", default: "老习俗", maxLength: 6 },
    legendCue: { label: "年兽退场的卡点词", type: "text", default: "传说归传说", maxLength: 8 },
  },
}

export default function FsLegend(props: SceneInput) {
  // Any other value, a missing one included, shows the beast.
  return props.params.part === "title" ? <Title {...props} /> : <Hook {...props} />
}

const LIGHT_GOLD = "#ffd98a"

/** Two sentences: is the year a monster; then the three things that it fears. */
function Hook(props: SceneInput) {
  const { t, start, at } = timing(props)
  const c = colors(props)
  // The prefix differs from the one in `Title`, so the ids of the two pictures stay apart even
  // with the same seed on one page.
  const k = `fh${props.seed}`
  // The fallbacks build on one another, so the picture also runs without narration: the sentences
  // begin at 0.5 and 3.7 and the roar comes at 2.1.
  const s0 = start(0, 0.5)
  const s1 = start(1, s0 + 3.2)
  const monsterT = at(txt(props, "monsterCue"), s0 + 1.6)
  const cues = list(props, "fearCues")
  // Mapping over the three fallbacks gives three moments however short the list of cues is; a
  // missing cue makes `at` return its fallback. Without narration they are 4.5, 5.6 and 6.7.
  const fears = [0.8, 1.9, 3].map((fallback, i) => at(cues[i], s1 + fallback))
  // The order is fixed by the drawing, whatever the cue words say: strips, lanterns, crackers.
  const [redT, fireT, bangT] = fears
  // Later elements lie on top, so the strips and lanterns are behind the beast while the bangs and
  // the labels are in front. The whole picture fades in over the first half second.
  return (
    <Frame background={c.background}>
      <Svg opacity={sm(t / 0.5)}>
        <Defs k={k} c={c} />
        <Backdrop k={k} />
        <InkRow
          text={txt(props, "question")}
          cx={960}
          y={118}
          size={84}
          start={s0 + 0.05}
          gap={0.07}
          t={t}
          color={c.text}
        />
        <Chip
          x={960}
          y={206}
          text={txt(props, "legendTag")}
          size={30}
          color={c.accent}
          bg={shade(c.background, 0.7)}
          font={props.fonts.text}
          opacity={out3((t - s0 - 0.6) / 0.4)}
        />
        <RedStrips k={k} t={t} redT={redT} texts={list(props, "stripText")} gold={c.accent} />
        <Lanterns
          k={k}
          frame={props.frame}
          lit={sm((t - fireT + 0.05) / 0.35)}
          labels={list(props, "lanternText")}
          c={c}
        />
        <FrightenedBeast k={k} t={t} unfoldT={s0 - 0.3} monsterT={monsterT} fears={fears} c={c} />
        <Bangs k={k} t={t} bangT={bangT} pop={txt(props, "pop")} c={c} />
        {fears.map((fearT, i) => (
          <Chip
            key={i}
            x={660 + 300 * i}
            y={884}
            text={list(props, "fearLabels")[i]}
            size={40}
            color={c.text}
            bg={shade(c.background, 0.62)}
            stroke={c.accent}
            font={props.fonts.text}
            opacity={out3((t - fearT - 0.1) / 0.3)}
            scale={leap(t - fearT - 0.1, 0.4)}
          />
        ))}
      </Svg>
    </Frame>
  )
}

type RedStripsProps = { k: string; t: number; redT: number; texts: string[]; gold: string }

function RedStrips({ k, t, redT, texts, gold }: RedStripsProps) {
  const red = sm((t - redT + 0.1) / 0.5)
  if (red <= 0) return null
  // Four moments, matching the limit of four characters for this text in `meta`. The writing
  // begins while the strip is still sliding down.
  const starts = [0.25, 0.4, 0.55, 0.7].map(after => redT + after)
  return [520, 1400].map((x, i) => {
    // The strip starts 420 higher, its own height, and drops within half a second; the second
    // follows 0.12 seconds after the first.
    const raised = 420 * (1 - out3((t - redT - 0.12 * i) / 0.5))
    const strip = { k, x, y: 290 - raised, w: 118, h: 420, t, starts, gold, ink: gold, size: 84, opacity: red }
    // A missing text leaves the strip blank, and the pair stays symmetrical.
    return <Couplet key={x} {...strip} text={texts[i] ?? ""} />
  })
}

type LanternsProps = { k: string; frame: number; lit: number; labels: string[]; c: Colors }

/** Unlit, their paper is barely lighter than the wall. */
const Lanterns = ({ k, frame, lit, labels, c }: LanternsProps) =>
  [240, 1680].map((x, i) => (
    <Lantern
      key={x}
      k={k}
      x={x}
      y={370}
      s={0.95}
      swing={5 * Math.sin((1.6 * frame) / 30 + 2 * i)}
      glow={lit}
      label={labels[i]}
      color={lit > 0 ? VERMILION : shade(c.background, 1.1)}
      gold={c.accent}
    />
  ))

type FrightenedBeastProps = { k: string; t: number; unfoldT: number; monsterT: number; fears: number[]; c: Colors }

/** Unfolds, roars, and gets smaller with each fear. */
function FrightenedBeast({ k, t, unfoldT, monsterT, fears, c }: FrightenedBeastProps) {
  const [redT, fireT, bangT] = fears
  const unfold = out3((t - unfoldT) / 0.9)
  // Not a whole number: each fear adds its share over 0.45 seconds, so size, height and squint
  // move smoothly from 0 to 3.
  const count = fears.reduce((sum, fearT) => sum + sm((t - fearT) / 0.45), 0)
  const jolts = fears.filter(fearT => fearT < t && t < fearT + 0.6).map(fearT => t - fearT)
  // Each jolt starts at sin(0) = 0 and fades to nothing after 0.6 seconds, so the beast does not
  // jump sideways at either end. Jolts that overlap add up.
  const shake = jolts.reduce((sum, since) => sum + 14 * (1 - since / 0.6) * Math.sin(46 * since), 0)
  // The roar adds 5 percent and each fear takes away 13 percent of the full size: 1.05 × 0.61 ×
  // 0.92 is about 0.59. `Title` starts its beast at that scale and at the height 570 - 120 = 450,
  // so change them together.
  const size = (1 + 0.05 * sm((t - monsterT) / 0.4)) * (1 - 0.13 * count)
  // Three factors: opening just before the cue, closing by 70 percent at the first fear, and shut
  // completely at the third. The glare loses 60 percent at the second.
  const mouth = sm((t - monsterT + 0.1) / 0.3) * (1 - 0.7 * sm((t - redT) / 0.4)) * (1 - sm((t - bangT) / 0.3))
  const glare = sm((t - monsterT) / 0.3) * (1 - 0.6 * sm((t - fireT) / 0.4))
  // Read from the right: the axis at 960 moves to the origin, the width is scaled there, and the
  // beast is put back with the shake and the rise. Scaling without this would unfold it from the
  // left edge of the picture.
  const place = `translate(${f1(960 + shake)} ${f1(-40 * count)}) scale(${unfold.toFixed(4)} 1) translate(-960 0)`
  return (
    <>
      <g transform={place}>
        <Beast
          k={k}
          cx={960}
          cy={570}
          s={0.92 * size}
          color={c.accent}
          hole={shade(c.background, 0.82)}
          mouth={mouth}
          glare={glare}
          fear={sm(count / 2)}
        />
      </g>
      {unfold < 1 && <path d="M960 250 V870" {...pen(c.accent, 3, f3(0.6 * (1 - unfold)))} />}
    </>
  )
}

/** Two strings of crackers under the lanterns, and their sound. */
function Bangs({ k, t, bangT, pop, c }: { k: string; t: number; bangT: number; pop: string; c: Colors }) {
  // Five moments for the five crackers of each string, from 0.05 seconds before the cue to 0.59
  // after it. Change this number and `n` below together.
  const popT = range(5).map(j => bangT - 0.05 + 0.16 * j)
  // The moments ascend, so the count of those already past is also the number gone from the
  // bottom.
  const popped = popT.filter(time => time <= t).length
  // The strings fade in from half a second before the cue and are fully there before the first
  // bang.
  return (
    <>
      <g opacity={f3(out3((t - bangT + 0.5) / 0.4))}>
        {[240, 1680].map(x => (
          <Firecrackers key={x} k={k} x={x} y={660} n={5} gap={38} popped={popped} popT={popT} t={t} gold={c.accent} />
        ))}
      </g>
      {[440, 1480].map((x, i) => {
        const q = (t - bangT - 0.1 - 0.15 * i) / 0.9
        // The sound word fades between q = 1 and 1.6, so it is left out just when it has become
        // invisible, 1.44 seconds after it came.
        if (q <= 0 || q >= 1.6) return null
        return (
          <g key={x} transform={path`rotate(${i ? 8 : -8} ${x} 700)`}>
            <Centred
              x={x}
              y={700 - 30 * out3(q)}
              font={XING}
              size={76 * (0.7 + 0.3 * outBack(2 * q))}
              fill={c.text}
              opacity={f1(1 - sm((q - 1) / 0.6))}
            >
              {pop}
            </Centred>
          </g>
        )
      })}
    </>
  )
}

/** One sentence: the legend is put aside, and the customs come. */
function Title(props: SceneInput) {
  const { t, start, at } = timing(props)
  const c = colors(props)
  const k = `ft${props.seed}`
  const s0 = start(0, 0.5)
  const topicsT = at(txt(props, "topicsCue"), s0 + 1.6)
  const titleT = at(txt(props, "titleCue"), s0 + 3.2)
  // The beast leaves at its cue, but at the earliest 0.6 seconds before the flowers open, so a
  // long pause does not leave the stage empty. Without narration the flowers open at 2.1 and it
  // leaves at 1.5.
  const leaveT = Math.max(at(txt(props, "legendCue"), s0), topicsT - 0.6)
  // The layout has room for three flowers, 470 apart, and more entries are dropped. Three stand at
  // 490, 960 and 1430, two at 725 and 1195.
  const topics = list(props, "topics").slice(0, 3)
  const away = sm((t - leaveT) / 1.1)
  // Half the length of the line under the title, which grows from the middle to both sides.
  const rule = 330 * sm((t - titleT - 0.5) / 0.4)
  // There is no fade-in here, unlike in `Hook`, so the beast is there from the first frame. It
  // shrinks into the upper right corner and stays as a faint shape at 0.15 opacity. A topic
  // without its own glyph shows the first character of its name.
  return (
    <Frame background={c.background}>
      <Svg>
        <Defs k={k} c={c} />
        <Backdrop k={k} />
        {/* As small and as high as its three fears have left it. */}
        <Beast
          k={k}
          cx={mix(960, 1700, away)}
          cy={mix(450, 190, away)}
          s={mix(0.59, 0.3, away)}
          fear={1}
          color={c.accent}
          hole={shade(c.background, 0.82)}
          opacity={0.9 - 0.75 * sm((t - leaveT - 0.3) / 0.8)}
        />
        {topics.map((topic, i) => (
          <Topic
            key={i}
            k={k}
            uid={`t${i}`}
            x={960 + (i - (topics.length - 1) / 2) * 470}
            r={topics.length === 1 ? 230 : 190}
            name={topic}
            glyph={list(props, "topicGlyphs")[i] ?? chars(topic)[0]}
            q={(t - topicsT - 0.38 * i) / 0.8}
            spin={(4 * props.frame) / 30}
            c={c}
            font={props.fonts.text}
          />
        ))}
        <InkRow
          text={txt(props, "title")}
          cx={960}
          track={1.08}
          y={180}
          size={104}
          start={titleT - 0.1}
          gap={0.09}
          t={t}
          color={c.text}
        />
        {rule > 0 && <path d={path`M${960 - rule} 258 H${960 + rule}`} {...pen(c.accent, 4)} />}
        <Confetti
          n={18}
          seed={`${k}cf`}
          frame={props.frame}
          colors={[c.accent, LIGHT_GOLD]}
          speed={0.6}
          opacity={0.5 * sm(t - topicsT)}
        />
      </Svg>
    </Frame>
  )
}

type TopicProps = {
  k: string
  uid: string
  x: number
  r: number
  name: string
  glyph: string
  /**
   * Raw progress, negative before the flower opens and growing past 1 afterwards; each part clamps
   * it for itself.
   */
  q: number
  spin: number
  c: Colors
  font: string
}

function Topic({ k, uid, x, r, name, glyph, q, spin, c, font }: TopicProps) {
  const flower = { k, uid, cx: x, cy: 520, r, color: c.accent, hole: shade(c.background, 0.72), center: 0.46 }
  // The parts overlap in time: the paper opens from 0 to 1, the glyph appears from 0.6 to 1 and
  // the name from 0.7 to 1.1. The glyph is a child of the flower, so it is revealed by the fan but
  // does not turn with the lace.
  return (
    <g>
      <Chuanghua {...flower} p={q} spin={spin}>
        <Centred x={x} y={526} font={XING} size={0.62 * r} fill={c.text} opacity={f3(sm((q - 0.6) / 0.4))}>
          {glyph}
        </Centred>
      </Chuanghua>
      <Chip
        x={x}
        y={520 + r + 62}
        text={name}
        size={44}
        color={c.text}
        bg={shade(c.background, 0.62)}
        stroke={c.accent}
        font={font}
        opacity={out3((q - 0.7) / 0.4)}
      />
    </g>
  )
}
