// 新春贺卡的三个习俗，一张红边剪纸卡讲一个：桃木板换成红春联；竹子丢进火里爆开；一家人守到十二点。
// part 选画面（couplet 贴春联 / firecracker 放爆竹 / vigil 守岁）；no、heading 编号与名字；以 Cue 结尾的是旁白里的卡点词。
import type { SceneInput } from "@quenlomir/scene"
import type { ReactNode } from "react"

// kit ../film-kit/drawing.tsx
import { clamp } from "@quenlomir/scene"
import type { SVGProps } from "react"

/**
 * Width in user units of the view box. Positions in the scenes are written for this frame of 1920
 * by 1080, and Svg scales the result to the real size.
 */
const W = 1920
const H = 1080

/**
 * Eases in and out: 0.25 gives 0.156, 0.5 gives 0.5. Held to 0 and 1 outside its range, so scenes
 * can pass (t - moment) / seconds without checking whether the moment has come.
 */
const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Starts fast and settles: halfway through the time it has covered 0.875 of the way.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Not clamped, so a `p` outside 0 to 1 goes beyond the ends; callers ease or clamp it first.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p
/**
 * One decimal keeps path data short; finer values such as scales and opacities go through f3.
 */
const f1 = (v: number) => Math.round(v * 10) / 10
const f3 = (v: number) => Math.round(v * 1000) / 1000
const range = (count: number) => Array.from({ length: count }, (_, i) => i)

/** A template for path data and transforms that writes its numbers with one decimal. */
const path = (texts: TemplateStringsArray, ...numbers: number[]) =>
  texts.reduce((written, text, i) => written + f1(numbers[i - 1]) + text)

/**
 * An estimate without measuring the font: 0.58 of the size for code points up to 0xff and 1.02 for
 * others. Two Chinese characters at size 30 count as 61.2 units.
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

/**
 * x and y are replaced by plain numbers because Centred rounds them before writing.
 */
type CentredProps = Omit<SVGProps<SVGTextElement>, "x" | "y"> & { x?: number; y?: number; font: string; size: number }

/** Text centred on its point both ways. */
function Centred({ x = 0, y = 0, font, size, ...rest }: CentredProps) {
  // The caller's attributes are spread after these, so a fontWeight of 800 passed in wins over the
  // 700 here.
  const type = { fontFamily: font, fontSize: f1(size), fontWeight: 700 }
  return <text x={f1(x)} y={f1(y)} textAnchor="middle" dominantBaseline="central" {...type} {...rest} />
}
// end of kit

// kit ../film-kit/timing.tsx
import type { SceneMeta, Sentence } from "@quenlomir/scene"

/**
 * Reads `meta`, which is set up further down in the module; this works because the function runs
 * at render time, after the module has loaded. A parameter declared as a bare text, such as
 * `part`, has no default and gives undefined.
 */
function defaultOf(key: string): unknown {
  const spec = (meta as SceneMeta).params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/** An empty text stays empty. */
function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // The default steps in just for a value that is not a string. An editor can therefore clear a
  // label, and Chip then draws nothing.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}
/**
 * Strips white space throughout and turns null or undefined into an empty text, so sentences can
 * be compared however they were spaced.
 */
const norm = (text: unknown) => String(text ?? "").replace(/[\s\p{White_Space}]/gu, "")

const entriesOf = ({ params }: SceneInput, key: string): string[] =>
  Array.isArray(params[key]) ? params[key].map(String) : []

/** Entries "numbers|sentence", by sentence. An edited sentence no longer finds its entry, and is estimated. */
function measuredTable(props: SceneInput, key: string): Map<string, string> {
  const table = new Map<string, string>()
  for (const entry of entriesOf(props, key)) {
    // Cut at the first bar, so the sentence itself may hold bars. "0.31|新年 好" is stored as 新年好
    // with the value "0.31"; an entry without a bar is passed over, and of two for the same
    // sentence the later wins.
    const bar = entry.indexOf("|")
    if (bar >= 0) table.set(norm(entry.slice(bar + 1)), entry.slice(0, bar))
  }
  return table
}

/** Looks the phrase up in the entries "seconds|phrase|sentence". */
function measuredCue(props: SceneInput, phrase: string): number | undefined {
  for (const entry of entriesOf(props, "voiceCues")) {
    // A sentence that contains bars was cut up too; joining `rest` puts it back together.
    const [seconds, word, ...rest] = entry.split("|")
    // `phrase` arrives with its white space already removed. Entries for other phrases, or whose
    // seconds are not a number, are passed over.
    if (word !== phrase || !Number.isFinite(Number(seconds))) continue
    // If the sentence has been edited no text matches, and the search goes on; when no entry fits,
    // the function ends with undefined and `at` turns to its estimates.
    const sentence = props.sentences.find(({ text }) => norm(text) === norm(rest.join("|")))
    // The measured seconds count from the beginning of the sentence, so its start is added to get
    // scene time.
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
    // A sentence without an entry gives NaN here, which selects the general `lead` in the next
    // step.
    const measured = Number(leads.get(norm(sentence.text)))
    return sentence.start + (Number.isFinite(measured) ? measured : lead)
  }

  /** The voice's onset in sentence `i`. */
  function start(i: number, fallback: number): number {
    const sentence = sentences[i]
    // The best source comes first: the time of the first word, then the measured or assumed
    // silence before the voice, and the fallback when the scene has no such sentence.
    return sentence ? (sentence.words?.[0]?.start ?? onset(sentence)) : fallback
  }

  const end = (i: number, fallback: number): number => sentences[i]?.end ?? fallback

  /** The first saying of a phrase. */
  function at(phrase: string | undefined, fallback: number): number {
    const wanted = norm(phrase)
    // An empty phrase would be found in any sentence at position 0, so it has to leave here. This
    // is how a cleared cue parameter falls back to its default moment.
    if (!wanted) return fallback
    // A measured time goes ahead of word times and estimates.
    const measured = measuredCue(props, wanted)
    if (measured !== undefined) return measured
    const sentence = sentences.find(({ text }) => norm(text).includes(wanted))
    if (!sentence) return fallback
    const text = norm(sentence.text)
    // Counted in whole characters, not in UTF-16 units, to match the character counts used for the
    // words and for the sentence's length below.
    const position = [...text.slice(0, text.indexOf(wanted))].length
    // The first word that ends beyond the position, which is the one the phrase begins in.
    const word = sentence.words?.find(one => one.index + [...one.text].length > position)
    const from = onset(sentence)
    // Without word times the characters are taken to be spoken evenly between onset and end, less
    // the tail. From 2.42 to an end of 6, a phrase at character 5 of 10 is put at 2.42 + 3.23 *
    // 0.5, about 4.04 seconds.
    return word?.start ?? from + ((sentence.end - VOICE_TAIL - from) * position) / [...text].length
  }

  // Frames are turned into seconds here, so the scenes compare `t` with these moments directly.
  return { t: props.frame / props.fps, dur: props.durationInFrames / props.fps, start, end, at }
}
// end of kit

// kit
const CREAM = "#fff3dc"
const PAPER = "#fbe6c2"
const VERMILION = "#e0321f"
const CINNABAR = "#c8231a"
const INK = "#5a0d0a"
const WOOD = "#d79a5a"
const EMBER = "#ff9a2e"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const LAST_FONTS = '"LXGW WenKai", serif, "Noto Serif CJK SC"'
/**
 * Tried from left to right, so the brush faces come first and the general families stand at the
 * end.
 */
const XING = `"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`

type Colors = { background: string; text: string; accent: string; muted: string }

/**
 * An empty colour in the theme counts as missing, because `||` passes over it as well as over
 * undefined.
 */
const colors = ({ theme }: SceneInput): Colors => ({
  background: theme?.background || "#8a1414",
  text: theme?.text || "#fff2d6",
  accent: theme?.accent || "#f4c24f",
  muted: theme?.muted || "#f3b9a0",
})

/** Scales a colour "#rrggbb"; any other stays as it is. */
function shade(hex: string, f: number): string {
  // Six digits with or without the "#" and with spaces around them; short forms and colour names
  // do not match and come back unchanged.
  const digits = /^\s*#?([0-9a-f]{6})\s*$/i.exec(hex)?.[1]
  if (!digits) return hex
  // Each channel is scaled and capped at 255, so a factor above 1 cannot spill into a third digit.
  // "#8a1414" at 0.55 gives 76, 11 and 11.
  const scaled = [0, 2, 4].map(at => Math.min(255, Math.round(Number.parseInt(digits.slice(at, at + 2), 16) * f)))
  // The padding matters for small levels: 11 is "b" and has to be written "0b", which makes the
  // example "#4c0b0b".
  return `#${scaled.map(level => level.toString(16).padStart(2, "0")).join("")}`
}

/**
 * Seconds of silence assumed before the voice in a sentence that was not measured.
 */
const VOICE_LEAD = 0.42
const timing = (props: SceneInput) => voiceOf(props, VOICE_LEAD)

/**
 * Overshoots before it settles: 0 at 0, 1.075 at 0.5, a peak of about 1.09 near 0.59, then back to
 * 1. Callers that cannot bear more than 1 cap it, as `leap` does.
 */
const outBack = (v: number) => 1 + 2.6 * (clamp(v) - 1) ** 3 + 1.6 * (clamp(v) - 1) ** 2
/**
 * Splits by code points, so a rare character stored as two units stays whole and counts once in
 * the layout.
 */
const chars = (text: unknown) => [...String(text)]

// ---- Ground ----

const MEANDER = "M8 8 H88 V88 H24 V24 H72 V72 H40 V40 H56"

/** What every scene refers to. `k` is the scene's prefix, which begins every id in it. */
function Defs({ k, c }: { k: string; c: Colors }) {
  // Room around a shape for its blur, in percent of its own size: a margin of 100 gives a region
  // from -100% that is 300% wide. With too little the glow would end in a straight edge.
  const wide = (margin: number) => ({
    x: `${-margin}%`,
    y: `${-margin}%`,
    width: `${100 + 2 * margin}%`,
    height: `${100 + 2 * margin}%`,
  })
  // The grain ignores the shape it is set on and fills its whole region, the full frame, with
  // noise, so whoever uses it on a part has to clip it. The shadow is the shape's alpha moved by 5
  // and 8, tinted, with the shape merged back on top.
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
  // The ground first, then the faint meander, then the grain over both. It relies on the ids from
  // Defs with the same `k`.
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
  // Without text there would still be a plate of 1.3 sizes, so an empty label leaves out the whole
  // chip.
  if (opacity <= 0 || !text) return null
  // Room of 0.65 sizes on either side of the estimated text: two Chinese characters at size 30 get
  // 61.2 + 39 = 100.2 units.
  const width = textWidth(text, size) + 1.3 * size
  // Laid around the origin, so that `scale` grows the chip from its middle.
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
   * Scene seconds, on the same clock as `t`.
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
  // Mounted slightly early, while its opacity is still 0.
  if (t < start - 0.02) return null
  // The landing lasts 0.32 seconds. Opacity is full at p = 0.45, before the growth from 0.6 has
  // settled, so the small overshoot is seen in solid colour.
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

// ---- Cards ----

type CardProps = {
  k: string
  x: number
  y: number
  w: number
  h: number
  gold: string
  dark?: boolean
  opacity?: number
  children?: ReactNode
}

/** The sheet of cut paper that carries a scene. */
function Card({ k, x, y, w, h, gold, dark = false, opacity = 1, children }: CardProps) {
  // Paper and line change together: the dark sheet takes the gold for its border and corners, the
  // light one the red.
  const paper = dark ? "#3d0a0a" : PAPER
  const line = dark ? gold : CINNABAR
  // One shape for paper, clip and grain, so their edges and rounded corners coincide.
  const sheet = { x, y, width: w, height: h, rx: 14 }
  // Each entry is a corner and the signs that mirror the one ornament, drawn for the upper left,
  // into it.
  const corners = [
    [x + 16, y + 16, 1, 1],
    [x + w - 16, y + 16, -1, 1],
    [x + 16, y + h - 16, 1, -1],
    [x + w - 16, y + h - 16, -1, -1],
  ]
  // The grain is clipped because its filter covers the frame. The clip path, named `k` + "card",
  // also serves FirecrackerScene for its glow. Children are not clipped, so what moves beyond the
  // sheet stays visible unless it fades.
  return (
    <g opacity={f3(opacity)}>
      <rect {...sheet} fill={paper} filter={`url(#${k}drop)`} />
      <clipPath id={`${k}card`}>
        <rect {...sheet} />
      </clipPath>
      <g clipPath={`url(#${k}card)`}>
        <rect {...sheet} filter={`url(#${k}grain)`} opacity={dark ? 0.25 : 0.5} />
      </g>
      <rect x={x + 16} y={y + 16} width={w - 32} height={h - 32} rx={8} {...pen(line, 3, 0.65)} />
      {corners.map(([cx, cy, sx, sy]) => (
        <g key={`${sx}${sy}`} transform={`translate(${cx} ${cy}) scale(${sx} ${sy})`}>
          <path d="M0 0 H90 Q60 14 46 46 Q14 60 0 90 Z" fill={line} />
          <circle cx={30} cy={30} r={10} fill={paper} />
          <path d="M62 8 Q50 22 40 24 M8 62 Q22 50 24 40" {...pen(paper, 5)} />
        </g>
      ))}
      {children}
    </g>
  )
}

type HeadingProps = {
  x: number
  y: number
  no: string
  text: string
  color: string
  numColor: string
  numBg: string
  font: string
  p?: number
}

/** A number on a disc and a name, sliding in from the left. */
function Heading({ x, y, no, text, color, numColor, numBg, font, p = 1 }: HeadingProps) {
  // Also covers the time before the start, since Custom passes a raw and possibly negative
  // progress.
  if (p <= 0) return null
  // The name begins at x = 54, clear of the disc of radius 34; it is not shortened, so its length
  // rests on the limit in `meta`.
  const name = { fontFamily: XING, fontWeight: 700, fontSize: 64, fill: color }
  return (
    <g transform={path`translate(${x - 30 * (1 - out3(p))} ${y})`} opacity={f3(out3(p))}>
      <circle r={34} fill={numBg} />
      <Centred y={2} font={font} size={38} fontWeight={800} fill={numColor}>
        {no}
      </Centred>
      <text x={54} y={2} dominantBaseline="central" {...name}>
        {text}
      </text>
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

/** A rim of `n` round crowns with sharp notches between them. */
function scallop(cx: number, cy: number, r: number, n: number, depth: number): string {
  // Steps of 2 degrees around the full turn, with the last point on the first. The round window's
  // rim of 40 crowns has 4.5 samples for each, which is still enough to read as crowns.
  const points = range(181).map(i => {
    // Swings between r - depth and r: for the beast's head that is 282 to 300, for the window's
    // rim 324 to 334.
    const radius = r - depth * (1 - Math.abs(Math.sin((n * i * Math.PI) / 180)))
    const [x, y] = clock(cx, cy, radius, 2 * i)
    return path`${x} ${y}`
  })
  return `M${points.join(" L")} Z`
}

// ---- The year beast ----

const Mirrored = ({ children }: { children: ReactNode }) => (
  <>
    <g>{children}</g>
    <g transform="scale(-1 1)">{children}</g>
  </>
)

type BeastProps = {
  /**
   * The shadow filter of this prefix has to be in Defs, and the blur named "soft" as well whenever
   * `glare` is above 0.
   */
  k: string
  cx: number
  cy: number
  s?: number
  color: string
  hole: string
  mouth?: number
  glare?: number
  /**
   * Goes from 0 to 1 and narrows the eyes. Spirit raises it within 0.4 seconds of the first bang.
   */
  fear?: number
  opacity?: number
}

/**
 * Works in fixed coordinates around the face, so size is a matter of `s` alone. Horns and ears
 * precede the head, which hides their roots; features in `hole` come last and have to match the
 * paper behind to look cut out.
 */
function Beast(props: BeastProps) {
  const { k, cx, cy, s = 1, color, hole, mouth = 0, glare = 0, fear = 0, opacity = 1 } = props
  if (opacity <= 0) return null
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

/**
 * Covers the right side of the face; the mirrored copy supplies the left. The lids' handles close
 * in by 40 and 20 units per unit of squint, and the pupil loses half its radius at 1, though Beast
 * passes at most 0.55 for a fear of 1.
 */
function HalfFace({ color, hole, glare, squint }: HalfFaceProps) {
  return (
    <g fill={hole}>
      <path d="M22 -104 Q70 -176 176 -128 Q138 -138 110 -118 Q88 -134 64 -118 Q42 -122 22 -104 Z" />
      <path d={path`M34 -52 Q86 ${-104 + 40 * squint} 146 -60 Q90 ${-14 - 20 * squint} 34 -52 Z`} />
      <circle cx={92} cy={-56} r={f1(19 * (1 - 0.5 * squint))} fill={glare > 0 ? "#fff2b0" : color} />
      <circle cx={150} cy={30} r={40} {...pen(hole, 11)} />
      <path d="M128 30 A22 22 0 0 1 172 30" {...pen(hole, 11)} />
      {range(9).map(i => {
        // The curls sit 24 degrees apart from -60 to 132. Together with their mirror images they
        // fill twelve places, since those up to 60 degrees on either side fall on each other.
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
  // In these scenes the mouth is 0.2, which lowers the jaw by 8 units. The separate lip line needs
  // more than 0.2 and so does not appear there.
  const jaw = 40 * mouth
  const lip = 170 + 1.6 * jaw
  // The lip's curve is copied as a parabola, highest at the sides, so the roots follow its edge;
  // the second tooth from either side is drawn longer as a fang.
  const tooth = (i: number) => {
    const x = 32 * i - 128
    const y = 120 + 0.9 * 26 * (1 - (x / 162) ** 2)
    return path`M${x - 13} ${y - 2} H${x + 13} L${x} ${y + (i === 1 || i === 7 ? 46 : 22)} Z`
  }
  return (
    <>
      <path d={path`M-162 112 Q0 ${150 + jaw} 162 112 Q0 ${214 + 2.2 * jaw} -162 112 Z`} fill={hole} />
      <path d={range(9).map(tooth).join(" ")} fill={color} />
      {mouth > 0.2 && <path d={path`M-150 ${lip} Q0 ${228 + 2.2 * jaw} 150 ${lip}`} {...pen(color, 9)} />}
    </>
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
   * One landing time per character, in scene seconds and reading order; CoupletScene works them
   * out for both strips together.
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
  // Cell height; counting an empty text as one character avoids a division by zero.
  const step = h / Math.max(1, chars(text).length)
  // The longer the line, the smaller the writing: on the strip of 116 by 520, nine characters get
  // cells of 57.8 and a size of 47.4.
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

type PeachBoardProps = { k: string; x: number; y: number; w: number; h: number; opacity?: number; flip?: number }

/** The board of peach wood that hung where couplets hang now, with a door guardian on it. */
function PeachBoard({ k, x, y, w, h, opacity = 1, flip = 1 }: PeachBoardProps) {
  if (opacity <= 0) return null
  // The grain sags by 14 at its handle and ends 6 higher on the right than on the left, so the
  // lines do not look ruled.
  const grain = [0.18, 0.42, 0.66, 0.86].map(
    v => path`M${x - w / 2 + 10} ${y + v * h} Q${x} ${y + v * h + 14} ${x + w / 2 - 10} ${y + v * h - 6}`,
  )
  const brows = path`M${x - 0.14 * w} ${y + 0.2 * h} l${0.1 * w} 6 M${x + 0.14 * w} ${y + 0.2 * h} l${-0.1 * w} 6`
  // Shared by both sides of the robe, which narrows from 0.6 of the width at the hem to 0.24 at
  // the neck.
  const [hem, neck] = [y + 0.7 * h, y + 0.32 * h]
  const robe = path`M${x - 0.3 * w} ${hem} L${x - 0.12 * w} ${neck} H${x + 0.12 * w} L${x + 0.3 * w} ${hem} Z`
  return (
    <g transform={flipped(x, flip)} opacity={f3(opacity)}>
      <rect x={f1(x - w / 2)} y={f1(y)} width={w} height={h} rx={6} fill={WOOD} filter={`url(#${k}drop)`} />
      <path d={grain.join(" ")} {...pen("#a8693a", 3, 0.6)} />
      <circle cx={f1(x)} cy={f1(y + 0.22 * h)} r={f1(0.2 * w)} {...pen(INK, 5)} />
      <path d={`${brows} ${robe}`} {...pen(INK, 5)} />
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
  // Scenes mount bursts from the beginning with a raw progress; this keeps them away before their
  // moment and after it.
  if (p <= 0 || p >= 1) return null
  const a = out3(p)
  // The inner ends travel from 0.25 r to 0.75 r and the outer ones from 0.45 r to 1.45 r, so the
  // spokes lengthen as they fly off. Leave room for nearly half of `r` beyond the radius.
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

type FireworkProps = {
  x: number
  y: number
  p: number
  r?: number
  color: string
  color2: string
  n?: number
  seed: string
}

/** Sinks a little as it fades. */
function Firework({ x, y, p, r = 150, color, color2, n = 16, seed }: FireworkProps) {
  // The end lies at 1.4, where the fade from 0.55 to 1.35 is over.
  if (p <= 0 || p >= 1.4) return null
  // The same seed on each render gives the same rays, which is why the figure grows instead of
  // flickering. Give neighbouring fireworks different seeds.
  const random = seeded(seed)
  const reach = r * out3(p / 1.1)
  return (
    <g transform={path`translate(${x} ${y + 40 * sm((p - 0.5) / 0.9)})`} opacity={f3(1 - sm((p - 0.55) / 0.8))}>
      {range(n).map(i => {
        // A little is added to the even spacing, and the next draw varies the length; keep the two
        // in this order to keep the look.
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

type FirecrackersProps = {
  k: string
  x: number
  y: number
  n?: number
  gap?: number
  /** How many have gone off, from the bottom. */
  popped?: number
  /**
   * Times of the bangs from the bottom upwards. FirecrackerScene derives `popped` from the same
   * list, so a cracker disappears in the moment its burst begins.
   */
  popT?: number[]
  t?: number
  /** Where the red paper comes to lie; without it none is seen. */
  ground?: number
  gold: string
}

function Firecrackers(props: FirecrackersProps) {
  const { k, x, y, n = 12, gap = 44, popped = 0, popT = [], t = 0, ground, gold } = props
  // From y = 250 and 44 apart, the twelve hang down to 734. The index counted from the bottom
  // links a cracker to its time.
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
          // A missing time falls back to `t` itself, which makes this 0 and keeps the scraps away.
          const since = t - (popT[fromBottom] ?? t)
          return since > 0 && <Scraps key={i} seed={`scraps${i}`} {...{ x, ground, since, gold }} from={level} />
        })}
      {crackers.map(({ i, fromBottom, side, level }) => {
        const bang = { x: x + 40 * side, y: level - 20, r: 70, color: gold, n: 10, width: 5, rot: 17 * i }
        // A burst lasts 0.45 seconds; Burst itself handles the time before and after.
        return popT[fromBottom] !== undefined && <Burst key={i} {...bang} p={(t - popT[fromBottom]) / 0.45} />
      })}
    </g>
  )
}

type ScrapsProps = { seed: string; x: number; from: number; ground: number; since: number; gold: string }

/** What is left of a firecracker: red paper, which flutters down and stays. */
function Scraps({ seed, x, from, ground, since, gold }: ScrapsProps) {
  // Rebuilt with the cracker's own seed on each render, so its scraps neither jump between frames
  // nor copy those of the next cracker.
  const random = seeded(seed)
  return range(4).map(i => {
    const [aside, depth, turn, size] = range(4).map(() => random())
    // Between half a second and a second for draws from 0 to 1, and then held, so the paper stays
    // on the ground to the end of the scene.
    const fall = clamp(since / (0.5 + 0.5 * depth))
    // The drift eases while the drop speeds up. A scrap lands up to 44 units above `ground`,
    // depending on the same draw that sets how long it falls.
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
  box?: number[]
  colors: string[]
  opacity?: number
  speed?: number
}

const STAR = "M0 -9 L2.5 -2.5 L9 0 L2.5 2.5 L0 9 L-2.5 2.5 L-9 0 L-2.5 -2.5 Z"

function Confetti({ n = 40, seed, frame, box, colors, opacity = 1, speed = 1 }: ConfettiProps) {
  const [left, top, right, bottom] = box ?? [0, -40, 1920, 1080]
  const random = seeded(seed)
  // Assumes 30 frames a second, as Flames and LitWindow do; at another rate the drift runs faster
  // or slower than the narration.
  const t = frame / 30
  // The extra 80 hides the wrap: pieces leave 40 units below the box and come in 40 above it.
  const span = bottom - top + 80
  // The draws come first and in a fixed number, then the shape is chosen. An early return between
  // them would shift the course of the pieces that follow.
  const bit = (i: number) => {
    const from = left + random() * (right - left)
    const fall = (40 + 70 * random()) * speed
    const phase = random()
    const [width, height] = [8 + 10 * random(), 12 + 12 * random()]
    const x = from + 26 * Math.sin(t * (1 + random()) + 9 * phase)
    const turn = (t * (90 + 200 * random()) + 360 * phase) % 360
    // With the window's box from 200 to 800 and a speed of 0.4, pieces cross a span of 680 and
    // begin again; the remainder keeps them in it however long the scene is.
    const y = top + ((phase * span + t * fall) % span) - 40
    const place = { fill: colors[i % colors.length], transform: path`translate(${x} ${y}) rotate(${turn})` }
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
        // Centres at 0.62 r and petals of 0.5 r: with r = 30 on the window frame, the flower
        // reaches out 33.6 units.
        const [cx, cy] = clock(0, 0, 0.62 * r, 72 * i)
        return <circle key={i} cx={f1(cx)} cy={f1(cy)} r={f1(0.5 * r)} fill={color} />
      })}
      <circle r={f1(0.26 * r)} fill={center} />
    </g>
  )
}
// end of kit

export const meta = {
  title: "新春贺卡 · 三个习俗",
  params: {
    part: "用法：couplet 贴春联 / firecracker 放爆竹 / vigil 守岁（改画面请改代码）",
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
    no: { label: "编号", type: "text", default: "1", maxLength: 2 },
    heading: { label: "小标题", type: "text", default: "贴春联", maxLength: 5 },

    upper: { label: "上联（贴右边）", type: "text", default: "天增岁月人增寿", maxLength: 9 },
    lower: { label: "下联（贴左边）", type: "text", default: "春满乾坤福满门", maxLength: 9 },
    banner: { label: "横批", type: "text", default: "四季平安", maxLength: 4 },
    doorChar: { label: "门上的斗方字", type: "text", default: "福", maxLength: 1 },
    upperTag: { label: "上联标签", type: "text", default: "上联", maxLength: 4 },
    lowerTag: { label: "下联标签", type: "text", default: "下联", maxLength: 4 },
    boardCue: { label: "桃木板出现的卡点词", type: "text", default: "桃木板", maxLength: 6 },
    boardLabel: { label: "桃木板的名字", type: "text", default: "桃符", maxLength: 6 },
    boardNote: { label: "桃木板的用处", type: "text", default: "驱邪避灾", maxLength: 6 },
    boardNoteCue: { label: "用处出现的卡点词", type: "text", default: "驱邪", maxLength: 6 },
    paperCue: { label: "变红纸的卡点词", type: "text", default: "红纸", maxLength: 6 },
    wordsCue: { label: "“吉祥话”标签的卡点词", type: "text", default: "吉祥话", maxLength: 6 },
    wordsLabel: { label: "“吉祥话”标签", type: "text", default: "写上吉祥话", maxLength: 6 },
    coupletCue: { label: "横批与斗方出现的卡点词", type: "text", default: "春联", maxLength: 6 },
    coupletLabel: { label: "春联标签", type: "text", default: "桃符变春联", maxLength: 6 },

    bambooCue: { label: "竹子落下的卡点词", type: "text", default: "竹子", maxLength: 6 },
    fireCue: { label: "火变旺的卡点词", type: "text", default: "火里烧", maxLength: 6 },
    crackCue: { label: "竹节炸开的卡点词", type: "text", default: "爆开", maxLength: 6 },
    popCue: { label: "拟声出现的卡点词", type: "text", default: "噼里啪啦", maxLength: 6 },
    pop: { label: "爆竹拟声", type: "text", default: "噼啪！", maxLength: 5 },
    scareCue: { label: "邪祟逃跑的卡点词", type: "text", default: "吓跑", maxLength: 6 },
    spiritLabel: { label: "邪祟标签", type: "text", default: "邪祟", maxLength: 4 },
    bambooLabel: { label: "竹子标签", type: "text", default: "真竹子", maxLength: 6 },
    laterLabel: { label: "右边鞭炮的标签", type: "text", default: "后来：火药鞭炮", maxLength: 8 },

    familyCue: { label: "一家人出现的卡点词", type: "text", default: "一家人", maxLength: 6 },
    oldCue: { label: "“旧岁”卡点词", type: "text", default: "旧岁", maxLength: 6 },
    newCue: { label: "“新年”卡点词（钟敲十二下）", type: "text", default: "新年", maxLength: 6 },
    nameCue: { label: "大字出现的卡点词", type: "text", default: "守岁", maxLength: 6 },
    oldLabel: { label: "旧岁标签", type: "text", default: "送走旧岁", maxLength: 6 },
    newLabel: { label: "新年标签", type: "text", default: "迎来新年", maxLength: 6 },
    stamp: { label: "收束大字", type: "text", default: "守岁", maxLength: 3 },
  },
}

/**
 * Picks the picture by `part`. A value that is neither "firecracker" nor "vigil", a missing one
 * included, shows the couplets.
 */
export default function FsCustoms(props: SceneInput) {
  if (props.params.part === "firecracker") return <FirecrackerScene {...props} />
  return props.params.part === "vigil" ? <VigilScene {...props} /> : <CoupletScene {...props} />
}

/**
 * Shared by card and heading. The sheet ends at x = 1770 and y = 908, which leaves the bottom of
 * the frame free.
 */
const CARD = { x: 150, y: 56, w: 1620, h: 852 }
const WRITING = "#2a0605"
const NIGHT = "#2a0707"

/**
 * `behind` is drawn on the card but beneath the heading and the children; the vigil puts its
 * fireworks there. `k` has to be the prefix that the children use, because Defs is written here.
 */
type CustomProps = { props: SceneInput; k: string; s0: number; dark?: boolean; behind?: ReactNode; children: ReactNode }

/** The card of every custom, with its number and name. */
function Custom({ props, k, s0, dark = false, behind, children }: CustomProps) {
  const { t } = timing(props)
  const c = colors(props)
  // The disc and its number swap roles on dark paper: a gold disc with a dark number instead of a
  // red one with a cream number.
  const heading = dark
    ? { color: c.accent, numColor: "#3d0a0a", numBg: c.accent }
    : { color: CINNABAR, numColor: CREAM, numBg: CINNABAR }
  // The card fades in over the first 0.4 seconds of the scene, whatever the voice does, while the
  // heading starts 0.3 seconds before the first sentence is heard and takes half a second.
  return (
    <Frame background={c.background}>
      <Svg>
        <Defs k={k} c={c} />
        <Backdrop k={k} />
        <Card k={k} {...CARD} gold={c.accent} dark={dark} opacity={sm(t / 0.4)}>
          {behind}
          <Heading
            x={CARD.x + 110}
            y={CARD.y + 98}
            no={txt(props, "no")}
            text={txt(props, "heading")}
            {...heading}
            font={props.fonts.text}
            p={(t - s0 + 0.3) / 0.5}
          />
          {children}
        </Card>
      </Svg>
    </Frame>
  )
}

// ---- Couplets ----

/** Two sentences: the boards of peach wood beside the door; then the red paper that took their place. */
function CoupletScene(props: SceneInput) {
  const { t, start, at } = timing(props)
  const c = colors(props)
  // The seed sets this scene's ids apart from those of another scene of the same kind in the same
  // document.
  const k = `fc${props.seed}`
  // The phrase to listen for is itself a parameter. If it is cleared or the narration lacks it,
  // the fallback applies.
  const cue = (key: string, fallback: number) => at(txt(props, key), fallback)
  const s0 = start(0, 0.5)
  // The fallbacks build on one another: without a second sentence it is set 5 seconds after the
  // first, and the moments of the second half move along.
  const s1 = start(1, s0 + 5)
  const boardT = cue("boardCue", s0 + 1.2)
  // Here the label's own text is the phrase, so renaming the board also changes what is searched
  // for in the narration.
  const nameT = cue("boardLabel", s0 + 2.6)
  const useT = cue("boardNoteCue", s0 + 3.8)
  const paperT = cue("paperCue", s1 + 1.6)
  const wordsT = cue("wordsCue", s1 + 0.9)
  const coupletT = cue("coupletCue", s1 + 3)

  // Index 0 is the upper line and hangs on the right at x = 1270, index 1 the lower one on the
  // left at 650. Strips, tags and starts all follow this order.
  const lines = [txt(props, "upper"), txt(props, "lower")]
  const [upper, lower] = lines.map(line => chars(line).length)
  // At most 0.14 seconds between characters, less for long lines, so that both strips are written
  // within 1.6 seconds. Twice seven characters get 0.114, twice nine get 0.089; the floor of 1
  // covers two empty lines.
  const gap = Math.min(0.14, 1.6 / Math.max(1, upper + lower))
  // The turn runs from 0.1 before paperT to 0.4 after it. At 0.35 the strip has regained about 95
  // percent of its width, so the first character lands on nearly flat paper.
  const writeT = paperT + 0.35
  // Moment of the last character of the lower line; an empty lower line has none, and the cue
  // alone decides.
  const lastT = lower ? writeT + (upper + lower - 1) * gap : coupletT
  // The banner and the squares on the door wait for both the word and the last character, even if
  // the word is spoken sooner.
  const bannerT = Math.max(coupletT, lastT)
  const label = { font: props.fonts.text }
  // Painted from back to front: door, squares, banner, strips, tags. In `starts` the lower line's
  // index goes on from the upper one's length, so the two are written one after the other. At the
  // sides, chips share a place: the older one fades out around the cue that begins the next stage.
  return (
    <Custom props={props} k={k} s0={s0}>
      <Door k={k} gold={c.accent} />
      {range(2).map(i => (
        <DoorSquare
          key={i}
          x={866 + 188 * i}
          q={outBack((t - bannerT - 0.2 - 0.12 * i) / 0.45)}
          ch={txt(props, "doorChar")}
          gold={c.accent}
        />
      ))}
      <Banner k={k} text={txt(props, "banner")} t={t} start={bannerT} />
      {lines.map((text, i) => (
        <Strip
          key={i}
          k={k}
          x={i ? 650 : 1270}
          t={t}
          dropT={boardT + 0.15 * i}
          turn={clamp((t - paperT + 0.1) / 0.5)}
          sway={Math.sin(5 * (t - boardT) + i) * 6 * (1 - sm((t - boardT) / 1.4))}
          text={text}
          starts={chars(text).map((_, j) => writeT + (i * upper + j) * gap)}
          gold={c.accent}
        />
      ))}
      {["upperTag", "lowerTag"].map((key, i) => {
        // The second tag waits until the upper line is written: with seven characters and a gap of
        // 0.114 that is 0.8 seconds after the first.
        const opacity = out3((t - writeT - i * upper * gap) / 0.3)
        const tag = { x: i ? 650 : 1270, y: 862, size: 30, color: CINNABAR, bg: CREAM, opacity }
        return <Chip key={key} {...label} {...tag} text={txt(props, key)} />
      })}
      <Chip
        {...label}
        x={390}
        y={560}
        text={txt(props, "boardLabel")}
        size={46}
        color={CREAM}
        bg="#8a5a2b"
        stroke={WOOD}
        opacity={out3((t - nameT + 0.05) / 0.35) * (1 - sm((t - paperT) / 0.3))}
        scale={leap(t - nameT, 0.4)}
      />
      <Chip
        {...label}
        x={390}
        y={560}
        text={txt(props, "coupletLabel")}
        size={42}
        color={CREAM}
        bg={CINNABAR}
        stroke={c.accent}
        opacity={out3((t - coupletT) / 0.35)}
        scale={leap(t - coupletT, 0.4)}
      />
      <Chip
        {...label}
        x={1530}
        y={560}
        text={txt(props, "boardNote")}
        size={40}
        color="#6b3d16"
        bg={CREAM}
        stroke={WOOD}
        opacity={out3((t - useT + 0.05) / 0.35) * (1 - sm((t - wordsT + 0.1) / 0.3))}
      />
      <Chip
        {...label}
        x={1530}
        y={560}
        text={txt(props, "wordsLabel")}
        size={40}
        color={CINNABAR}
        bg={CREAM}
        opacity={out3((t - wordsT) / 0.35)}
      />
    </Custom>
  )
}

function Door({ k, gold }: { k: string; gold: string }) {
  // The leaves begin at 775 and 963 and are 182 wide, which puts their middles at 866 and 1054,
  // exactly where CoupletScene sets the squares. Moving one needs the other moved too.
  return (
    <>
      <path d="M580 214 Q960 150 1340 214 L1300 236 H620 Z" fill={CINNABAR} filter={`url(#${k}drop)`} />
      {range(17).map(i => (
        <circle key={i} cx={640 + 40 * i} cy={232} r={12} fill={CINNABAR} />
      ))}
      <rect x={760} y={300} width={400} height={570} fill="#5a0f0b" filter={`url(#${k}drop)`} />
      {range(2).map(d => (
        <g key={d}>
          <rect x={775 + 188 * d} y={316} width={182} height={554} fill="#7a1712" />
          <g fill={gold} opacity={0.9}>
            {range(15).map(i => (
              <circle key={i} cx={800 + 188 * d + 66 * (i % 3)} cy={384 + 96 * Math.floor(i / 3)} r={9} />
            ))}
          </g>
          <circle cx={930 + 60 * d} cy={610} r={26} {...pen(gold, 7)} />
          <circle cx={930 + 60 * d} cy={586} r={13} fill={gold} />
        </g>
      ))}
    </>
  )
}

function DoorSquare({ x, q, ch, gold }: { x: number; q: number; ch: string; gold: string }) {
  // `q` has already been through outBack, so it is 0 before the start and rises to about 1.09; the
  // cap of 1.2 is not reached.
  if (q <= 0) return null
  return (
    <g transform={`translate(${x} 470) scale(${f3(Math.min(1.2, q))})`}>
      <rect x={-62} y={-62} width={124} height={124} {...pen(gold, 4)} fill={VERMILION} transform="rotate(45)" />
      <Centred y={4} font={XING} size={92} fill={WRITING}>
        {ch}
      </Centred>
    </g>
  )
}

function Banner({ k, text, t, start }: { k: string; text: string; t: number; start: number }) {
  // One progress for both opacity and width: the paper unrolls from the middle at x = 960 to 350
  // units.
  const q = out3((t - start - 0.05) / 0.4)
  if (q <= 0) return null
  const characters = chars(text)
  return (
    <g opacity={f3(q)}>
      <rect x={f1(960 - 175 * q)} y={246} width={f1(350 * q)} height={56} fill={VERMILION} filter={`url(#${k}drop)`} />
      {characters.map((ch, i) => {
        // Cells of 70 spread about the middle: four characters stand at 855, 925, 995 and 1065,
        // all within the paper.
        const x = 960 + (i - (characters.length - 1) / 2) * 70
        // Writing starts 0.2 seconds after the banner, when the paper is already most of the way
        // open.
        return <InkChar key={i} ch={ch} x={x} y={275} size={48} start={start + 0.2 + 0.08 * i} t={t} color={WRITING} />
      })}
    </g>
  )
}

type StripProps = {
  k: string
  x: number
  t: number
  /**
   * Scene seconds when the strip begins to fall; the left one follows 0.15 later than the right.
   */
  dropT: number
  /** Peach wood until the middle of the turn, red paper after it. */
  turn: number
  /**
   * Degrees about the middle of the top edge, dying out within 1.4 seconds of the drop.
   */
  sway: number
  text: string
  starts: number[]
  gold: string
}

/**
 * One strip through both stages, so wood and paper share place, size and flip and can be exchanged
 * without a jump.
 */
function Strip({ k, x, t, dropT, turn, sway, text, starts, gold }: StripProps) {
  const drop = out3((t - dropT) / 0.55)
  if (drop <= 0) return null
  // Falls from -260, where its 520 units end above the card's top half, to its place at 300.
  const y = 300 - 560 * (1 - drop)
  // The cosine narrows the strip to nothing at a turn of 0.5 and widens it again: 0.25 and 0.75
  // both give 0.71. The exchange of wood for paper falls on the narrowest point, and the floor of
  // 0.02 keeps the scale from reaching 0.
  const strip = { k, x, y, w: 116, h: 520, flip: Math.max(0.02, Math.abs(Math.cos(Math.PI * turn))) }
  return (
    <g transform={path`rotate(${sway} ${x} ${y})`}>
      {turn < 0.5 ? (
        <PeachBoard {...strip} />
      ) : (
        <Couplet {...strip} text={text} starts={starts} t={t} gold={gold} ink={WRITING} />
      )}
    </g>
  )
}

// ---- Firecrackers ----

const GREEN = { color: "#3f8a3a", light: "#9fd38a" }

/** Two sentences: bamboo thrown into a fire; then its bangs, which drive an evil spirit away. */
function FirecrackerScene(props: SceneInput) {
  const { t, start, at } = timing(props)
  const c = colors(props)
  const k = `fb${props.seed}`
  const cue = (key: string, fallback: number) => at(txt(props, key), fallback)
  const s0 = start(0, 0.5)
  // Fallback for a scene with one sentence; the string of firecrackers and the spirit appear from
  // here on.
  const s1 = start(1, s0 + 4)
  const bambooT = cue("bambooCue", s0 + 1.4)
  const fireT = cue("fireCue", s0 + 2.4)
  // Starts the joints bursting, the jump of the flames and the four bursts along the pole.
  const crackT = cue("crackCue", s1 + 0.8)
  const popT = cue("popCue", s1 + 1.4)
  const scareT = cue("scareCue", s1 + 3.2)

  // The pole needs 0.6 seconds to fall and has landed when its word is said at the latest. If the
  // word comes late it still starts 0.2 seconds after the voice, so the fire is not empty for
  // long.
  const drop = out3((t - Math.min(bambooT - 0.6, s0 + 0.2)) / 0.6)
  // The bangs throw the fire up by 60 units; after the spirit has been scared it settles to 36
  // within a second.
  const flare = 60 * sm((t - crackT) / 0.3) * (1 - 0.4 * sm(t - scareT))
  // The stages add up: 60 at first, 120 once the voice has begun, 240 at its cue and 300 with the
  // flare. As sums of eased parts they may overlap or change places without a jump.
  const height = 60 + 60 * sm((t - s0) / 0.6) + 120 * sm((t - fireT) / 0.6) + flare
  // Twelve times to match the default count of Firecrackers. They spread over the stretch up to
  // just after the spirit flees: with 1.8 seconds between the cues the step is 0.2 and the last
  // bang comes 0.3 after scareT. The floor of 0.12 holds if the cues fall close together or in the
  // wrong order.
  const pops = range(12).map(i => popT - 0.1 + i * Math.max(0.12, (scareT - popT + 0.6) / 12))
  // The times rise, so the count of those past is also the first index not yet gone off, which is
  // how Firecrackers reads it.
  const popped = pops.filter(time => time <= t).length
  const label = { font: props.fonts.text }
  // The bamboo lies before the flames in the order, so the fire burns over it. The four bursts
  // follow the line of the pole, 0.22 seconds apart. `ground` is 812, the foot of the flames, so
  // the scraps come to rest on the same level.
  return (
    <Custom props={props} k={k} s0={s0}>
      {/* The glow ends with the card. */}
      <g clipPath={`url(#${k}card)`}>
        <circle
          cx={700}
          cy={760}
          r={260}
          fill={EMBER}
          opacity={f3(0.18 + 0.25 * sm((t - fireT) / 0.6))}
          filter={`url(#${k}glow)`}
        />
      </g>
      <g transform={path`translate(0 ${-640 * (1 - drop)})`}>
        <Bamboo k={k} x0={430} y0={420} x1={900} y1={760} crack={clamp((t - crackT + 0.05) / 0.9)} {...GREEN} />
      </g>
      <Flames x={700} y={812} h={height} frame={props.frame} gold={c.accent} n={6} />
      <path d="M480 816 H920 L900 846 H500 Z" fill="#6b3d16" />
      <path d="M520 790 L880 840 M540 840 L860 786" {...pen("#8a5a2b", 22)} />
      {range(4).map(i => (
        <Burst
          key={i}
          x={mix(500, 860, (i + 0.5) / 4)}
          y={mix(470, 735, (i + 0.5) / 4)}
          p={(t - crackT - 0.22 * i) / 0.5}
          r={120}
          color={i % 2 ? c.accent : VERMILION}
          n={14}
          width={8}
          rot={13 * i}
        />
      ))}
      <Bangs text={txt(props, "pop")} t={t} start={popT} />
      <Chip
        {...label}
        x={430}
        y={330}
        text={txt(props, "bambooLabel")}
        size={36}
        color={CREAM}
        bg={GREEN.color}
        stroke={GREEN.light}
        opacity={out3((t - bambooT - 0.4) / 0.3) * (1 - sm((t - crackT) / 0.3))}
      />
      <g opacity={f3(out3((t - s1 + 0.2) / 0.5))}>
        <Firecrackers k={k} x={1300} y={250} popped={popped} popT={pops} t={t} ground={812} gold={c.accent} />
      </g>
      <Chip
        {...label}
        x={1300}
        y={846}
        text={txt(props, "laterLabel")}
        size={34}
        color={CREAM}
        bg={CINNABAR}
        stroke={c.accent}
        opacity={out3((t - s1 - 0.3) / 0.4)}
      />
      <Spirit k={k} t={t} comeT={s1} popT={popT} scareT={scareT} text={txt(props, "spiritLabel")} {...label} />
    </Custom>
  )
}

type FlamesProps = { x: number; y: number; h: number; frame: number; gold: string; n?: number }

function Flames({ x, y, h, frame, gold, n = 5 }: FlamesProps) {
  // Below two units the curves would be mere slivers at the foot.
  if (h <= 2) return null
  const t = frame / 30
  return range(n).map(i => {
    // Feet 52 apart around `x`: six flames stand from 130 left of it to 130 right.
    const foot = x + (i - (n - 1) / 2) * 52
    // The first factor gives each flame its own lasting height by its index, the second lets it
    // flicker by 8 percent over time.
    const height = h * (0.65 + 0.35 * Math.sin(1.7 * i + 1)) * (1 + 0.08 * Math.sin(9 * t + 2.1 * i))
    const half = 46 + 10 * Math.sin(2.3 * i)
    const tip = 12 * Math.sin(6 * t + i)
    // One curve up from the left foot to the leaning tip and one down to the right foot. `belly`
    // and `bend` place the handles, and `top` is the share of the height that the tip reaches.
    const flame = (width: number, belly: number, bend: number, top: number, lean: number) =>
      [
        path`M${foot - width} ${y} Q${foot - belly} ${y - bend * height} ${foot + lean} ${y - top * height}`,
        path`Q${foot + belly} ${y - bend * height} ${foot + width} ${y} Z`,
      ].join(" ")
    // The gold core uses the same curve at 0.45 of the width and 0.6 of the height, and leans 0.6
    // as far, so it stays within its flame.
    return (
      <g key={i}>
        <path d={flame(half, 0.9 * half, 0.55, 1, tip)} fill={i % 2 ? VERMILION : EMBER} />
        <path d={flame(0.45 * half, 0.4 * half, 0.35, 0.6, 0.6 * tip)} fill={gold} />
      </g>
    )
  })
}

type BambooProps = {
  k: string
  x0: number
  y0: number
  x1: number
  y1: number
  nodes?: number
  /**
   * From 0 to 1 for the pole as a whole; the joints share this time among themselves.
   */
  crack?: number
  color: string
  light: string
}

/** A pole whose joints burst one after another, from the end at (x1, y1) back. */
function Bamboo({ k, x0, y0, x1, y1, nodes = 5, crack = 0, color, light }: BambooProps) {
  // The pole is built lying along the x axis from the origin and then turned into place. From
  // (430, 420) to (900, 760) it is 580 long, with five joints of 116, at about 36 degrees.
  const length = Math.hypot(x1 - x0, y1 - y0)
  const joint = length / nodes
  const turn = (Math.atan2(y1 - y0, x1 - x0) * 180) / Math.PI
  // Leaves at the far end, placed from `length` in the pole's own coordinates, so they turn with
  // it. They do not move when the joints burst.
  const leaves = [
    path`M${length - 10} -20 Q${length + 50} -90 ${length + 120} -70 Q${length + 50} -50 ${length - 4} -10 Z`,
    path`M${length - 20} 10 Q${length + 60} 40 ${length + 110} 90 Q${length + 40} 70 ${length - 14} 22 Z`,
  ]
  return (
    <g transform={path`translate(${x0} ${y0}) rotate(${turn})`} filter={`url(#${k}drop)`}>
      {range(nodes).map(i => {
        // Each joint takes a fifth of the time when there are five. The last one opens while
        // `crack` goes from 0 to 0.2, the first from 0.8 to 1; before its share a joint stays at
        // 0, afterwards at 1.
        const cracked = clamp(crack * nodes - (nodes - 1 - i))
        // Neighbours jump to opposite sides, 14 units at the end, which breaks up the line of the
        // pole.
        const aside = (i % 2 ? 14 : -14) * cracked
        // The turn follows the jump, up to 8.4 degrees either way, about the middle of the joint.
        const place = path`translate(${i * joint + 6 * cracked} ${aside}) rotate(${0.6 * aside} ${joint / 2} 0)`
        return (
          <g key={i} transform={place}>
            <rect y={-30} width={f1(joint - 6)} height={60} rx={10} fill={color} />
            <rect x={8} y={-18} width={f1(joint - 22)} height={10} rx={5} fill={light} opacity={0.55} />
            <rect x={f1(joint - 12)} y={-34} width={12} height={68} rx={5} fill={shade(color, 0.7)} />
          </g>
        )
      })}
      <path d={leaves.join(" ")} fill={color} />
    </g>
  )
}

const Bangs = ({ text, t, start }: { text: string; t: number; start: number }) =>
  [470, 920].map((x, i) => {
    // Plain seconds since the word's own start; the second word comes half a second after the
    // first.
    const q = (t - start - 0.5 * i) / 1
    // A word stands for 1.5 seconds, fading over the last 0.6 of them.
    if (q <= 0 || q >= 1.5) return null
    // The two lean 10 degrees in opposite ways, each about its own x, and rise 40 units as they
    // grow.
    return (
      <g key={x} transform={path`rotate(${i ? 10 : -10} ${x} 420)`} opacity={f3(1 - sm((q - 0.9) / 0.6))}>
        <Centred
          x={x}
          y={(i ? 380 : 470) - 40 * out3(q)}
          font={XING}
          size={88 * (0.6 + 0.4 * outBack(2 * q))}
          fill={CINNABAR}
        >
          {text}
        </Centred>
      </g>
    )
  })

type SpiritProps = {
  k: string
  t: number
  comeT: number
  popT: number
  scareT: number
  text: string
  font: string
}

/** A small beast that trembles at the bangs and runs off the card. */
function Spirit({ k, t, comeT, popT, scareT, text, font }: SpiritProps) {
  // One eased value for the whole escape; path, size and both fades hang on it, so they end
  // together.
  const flee = sm((t - scareT) / 0.9)
  // Appears with the second sentence and stays solid until 0.6 of the way, at x = 1752, close to
  // the card's edge. The fade from there matters because the card does not clip its children.
  const opacity = out3((t - comeT - 0.1) / 0.4) * (1 - sm((flee - 0.6) / 0.4))
  if (opacity <= 0) return null
  // Shaking begins with the bangs and grows over 0.3 seconds to 4 units. It ends at scareT, when
  // the flight takes over.
  const trembling = t > comeT && t < scareT ? Math.sin(30 * t) * 4 * sm((t - popT) / 0.3) : 0
  const [x, y] = [mix(1560, 1880, flee), mix(560, 470, flee) + trembling]
  // It shrinks from 0.4 to 0.26 as if running into the distance. The holes take the paper's
  // colour, so that they look cut through.
  const beast = { s: mix(0.4, 0.26, flee), color: CINNABAR, hole: PAPER, mouth: 0.2, fear: sm((t - popT) / 0.4) }
  return (
    <g opacity={f3(opacity)}>
      <Beast k={k} cx={x} cy={y} {...beast} />
      <Chip x={x} y={y + 170} text={text} size={34} color={CINNABAR} bg={CREAM} font={font} opacity={1 - flee} />
    </g>
  )
}

// ---- The vigil ----

const WARM = "#ffd27a"

/** One sentence: a family sits up until the clock strikes twelve. */
function VigilScene(props: SceneInput) {
  const { t, start, at } = timing(props)
  const c = colors(props)
  const k = `fv${props.seed}`
  const cue = (key: string, fallback: number) => at(txt(props, key), fallback)
  const s0 = start(0, 0.5)
  const familyT = cue("familyCue", s0 + 0.6)
  const oldT = cue("oldCue", s0 + 2.6)
  // The turn of the year: clock, fireworks and both labels hang on this one moment.
  const newT = cue("newCue", s0 + 3.6)
  const nameT = cue("nameCue", s0 + 4.8)
  const label = { x: 1360, font: props.fonts.text, stroke: c.accent }
  // The progress counts 1.2 seconds per unit and a firework lives to 1.4, so each is seen for 1.68
  // seconds after its delay. The seed includes the index, which gives every one its own rays.
  const fireworks = FIREWORKS.map(([x, y, delay], j) => (
    <Firework
      key={j}
      x={x}
      y={y}
      p={(t - newT - delay) / 1.2}
      r={j % 2 ? 150 : 110}
      color={c.accent}
      color2={VERMILION}
      seed={`${k}fw${j}`}
    />
  ))
  // Fireworks go in as `behind`, so the window and the clock cover them. At midnight the old
  // year's label is dimmed to 0.45 and not removed, which keeps the arrow between the two labels
  // meaningful.
  return (
    <Custom props={props} k={k} s0={s0} dark behind={fireworks}>
      <LitWindow k={k} t={t} frame={props.frame} familyT={familyT} gold={c.accent} />
      <Clock k={k} t={t} s0={s0} newT={newT} gold={c.accent} font={props.fonts.text} />
      <Chip
        {...label}
        y={656}
        text={txt(props, "oldLabel")}
        size={42}
        color={CREAM}
        bg="#5a1410"
        opacity={out3((t - oldT) / 0.35) * (1 - 0.55 * sm((t - newT) / 0.4))}
      />
      <path d="M1360 702 V742 M1346 728 L1360 742 L1374 728" {...pen(c.accent, 4, f3(sm((t - oldT - 0.2) / 0.4)))} />
      <Chip
        {...label}
        y={790}
        text={txt(props, "newLabel")}
        size={46}
        color="#3d0a0a"
        bg={c.accent}
        opacity={out3((t - newT) / 0.3)}
        scale={Math.min(1.08, outBack((t - newT) / 0.45))}
      />
      <Stamp text={txt(props, "stamp")} q={(t - nameT + 0.05) / 0.45} gold={c.accent} />
    </Custom>
  )
}

/** Each is [x, y, seconds after midnight]. */
const FIREWORKS = [
  [1080, 220, 0],
  [1530, 200, 0.25],
  [1300, 150, 0.5],
  [430, 210, 0.7],
  [1640, 330, 0.95],
]

/** Each is [x, y, size], about the middle of the table's top. */
const FAMILY = [
  [-150, 0, 1],
  [-50, -12, 1.05],
  [60, -8, 0.95],
  [150, 8, 0.7],
]

type LitWindowProps = { k: string; t: number; frame: number; familyT: number; gold: string }

function LitWindow({ k, t, frame, familyT, gold }: LitWindowProps) {
  // The light comes on with the family's word and also scales the steam, the drifting specks and
  // the people's swaying, so the room is still while it is dark.
  const lit = sm((t - familyT + 0.1) / 0.5)
  const clockTime = frame / 30
  // The box around the round window: its middle is (740, 500) and its radius 300. Clip, glow,
  // frame and rim repeat these numbers, so they have to change together.
  const square = { x: 440, y: 200, width: 600, height: 600 }
  // What is inside the room is clipped to the circle; the gold frame, rim and plum flowers come
  // after it and cover the cut edge.
  return (
    <>
      <circle cx={740} cy={500} r={340} fill={WARM} opacity={f3(0.25 * lit)} filter={`url(#${k}glow)`} />
      <clipPath id={`${k}win`}>
        <circle cx={740} cy={500} r={300} />
      </clipPath>
      <radialGradient id={`${k}warm`} cx={0.5} cy={0.55} r={0.6}>
        <stop offset={0} stopColor={WARM} />
        <stop offset={1} stopColor="#e07a2a" />
      </radialGradient>
      <g clipPath={`url(#${k}win)`}>
        <rect {...square} fill={NIGHT} />
        <rect {...square} fill={`url(#${k}warm)`} opacity={f3(lit)} />
        <rect x={510} y={610} width={460} height={30} rx={8} fill="#5a0f0b" />
        <path d="M540 640 h22 v140 h-22 Z M918 640 h22 v140 h-22 Z M700 610 Q740 570 780 610 Z" fill="#5a0f0b" />
        {range(3).map(i => {
          // Three wisps of steam above the pot on the table, the middle one 6 units higher.
          const [x, y] = [714 + 20 * i, 584 - 6 * (i % 2)]
          const bend = 10 + 4 * Math.sin(3 * clockTime + i)
          return (
            <path key={i} d={path`M${x} ${y} Q${x + 8} ${y - bend} ${x + 16} ${y}`} {...pen(CREAM, 3, f3(0.6 * lit))} />
          )
        })}
        {FAMILY.map(([dx, dy, size], i) => {
          // The four come in one after another, 0.12 seconds apart.
          const q = out3((t - familyT - 0.12 * i) / 0.4)
          // They rise 30 units into place at the table's top, y = 610, and then sway by at most 3,
          // each at its own point of the wave.
          const y = 610 + dy + 30 * (1 - q) + Math.sin(1.4 * clockTime + 1.7 * i) * 3 * lit
          return (
            <g key={i} transform={`translate(${740 + dx} ${f1(y)}) scale(${size})`} fill="#4a0c09" opacity={f3(q)}>
              <path d="M-52 0 Q-50 -96 0 -100 Q50 -96 52 0 Z" />
              <circle cy={-138} r={38} />
            </g>
          )
        })}
        <Confetti
          n={14}
          seed={`${k}sp`}
          frame={frame}
          box={[440, 200, 1040, 800]}
          colors={[CREAM, gold]}
          speed={0.4}
          opacity={0.45 * lit}
        />
      </g>
      <circle cx={740} cy={500} r={300} {...pen(gold, 16)} filter={`url(#${k}drop)`} />
      <path d={scallop(740, 500, 334, 40, 10)} {...pen(gold, 4, 0.7)} />
      {[45, 135, 225, 315].map(angle => {
        // On the diagonals at 320, just outside the frame's middle line. The same angle turns the
        // flower, so each has a petal pointing outwards.
        const [x, y] = clock(740, 500, 320, angle)
        return <Plum key={angle} x={x} y={y} r={30} color={VERMILION} center={gold} rot={angle} />
      })}
    </>
  )
}

type ClockProps = { k: string; t: number; s0: number; newT: number; gold: string; font: string }

/** From three minutes to twelve to the strike at `newT`. */
function Clock({ k, t, s0, newT, gold, font }: ClockProps) {
  // Minutes relative to twelve, from -3 up to 0, and held there afterwards. With midnight 3.6
  // seconds after the voice, 1.8 seconds in gives -1.5. At least half a second is allowed for the
  // way, which also rules out a division by zero when the cues coincide.
  const minutes = 3 * clamp((t - s0) / Math.max(0.5, newT - s0)) - 3
  const struck = t >= newT
  // A hop of 6 units at the strike that dies away within 0.3 seconds.
  const jump = struck ? 6 * Math.max(0, 1 - (t - newT) / 0.3) : 0
  // The hands turn by the degrees of a real clock, 6 a minute for the long one and 0.5 for the
  // short one, so at -1.5 they stand at -9 and -0.75 and both point straight up at midnight.
  return (
    <g transform={path`translate(1360 ${410 - jump})`}>
      <circle r={168} {...pen(gold, 12)} fill={NIGHT} filter={`url(#${k}drop)`} />
      {struck && <circle r={168} fill={gold} opacity={f3(0.5 * (1 - sm((t - newT) / 0.6)))} />}
      {range(12).map(i => {
        // Every third mark, a quarter of the dial, is thicker and begins farther in.
        const [width, from] = i % 3 ? [5, 136] : [9, 122]
        return <path key={i} d={`M0 ${-from} V-150`} {...pen(gold, width)} transform={`rotate(${30 * i})`} />
      })}
      {/* The hands stand between its figures at midnight. */}
      <Centred x={9} y={-92} font={font} size={40} fontWeight={800} fill={gold} letterSpacing={18}>
        12
      </Centred>
      <path d="M0 0 V-78" {...pen(CREAM, 12)} transform={path`rotate(${0.5 * minutes})`} />
      <path d="M0 0 V-126" {...pen(CREAM, 7)} transform={path`rotate(${6 * minutes})`} />
      <circle r={12} fill={gold} />
    </g>
  )
}

function Stamp({ text, q, gold }: { text: string; q: number; gold: string }) {
  // `q` is raw progress here, unlike in DoorSquare; the leap and the fade are both derived from it
  // below.
  if (q <= 0) return null
  const characters = chars(text)
  // Half the plate's width: 62 for each character, which sit 124 apart, plus a margin of 30. Two
  // characters give a plate 308 wide, three give 432.
  const half = 62 * characters.length + 30
  return (
    <g transform={`translate(740 794) scale(${f3(Math.min(1.1, outBack(q)))})`} opacity={f3(out3(q))}>
      <rect x={-half} y={-58} width={2 * half} height={116} rx={14} {...pen(gold, 5)} fill={VERMILION} />
      {characters.map((ch, i) => (
        <Centred key={i} x={(i - (characters.length - 1) / 2) * 124} y={4} font={XING} size={96} fill={CREAM}>
          {ch}
        </Centred>
      ))}
    </g>
  )
}
