// 《登鹳雀楼》的一句诗：念到哪个字，毛笔就在田字格里写哪个字；下面画出这一句的景象。
// poem 整首诗，pinyin 拼音，lineIndex 第几句，art 画面（落日 / 大河 / 远方 / 登高），beat 关键一刻在第几个字。
import type { SceneInput } from "@quenlomir/scene"

// kit
import { clamp, type Fonts, noise2d, type SceneMeta, type Sentence, seeded } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// ---- The film's look ----

const INK = "#1d2b2a"
const INK_SOFT = "#3f5552"
const PAPER = "#f7f0dd"
const SEAL = "#c23b2a"
const GOLD = "#e9b44c"
const RIVER = "#c99a46"
const RIVER_LIGHT = "#f6dc98"
const SEA = "#7fb2c2"
const ROOF = "#24484f"
const ROOF_LIGHT = "#3c6d72"
const PILLAR = "#b5402c"
const WALL = "#f1e6cc"
const STONE = "#e3dccb"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const LAST_FONTS = '"LXGW WenKai", serif, "Noto Serif CJK SC"'
/**
 * The same font list goes to the canvas that cuts a character into strokes and to the SVG text
 * those strokes uncover. If the two differed, the mask would follow another face's shapes than the
 * one on screen.
 */
const POEM_FONT = `"Kaiti SC", "STKaiti", "KaiTi", "BiauKai", "Songti SC", ${LAST_FONTS}`

/** Seconds of silence assumed at the head of a sentence that nobody has measured. */
const VOICE_LEAD = 0.3

// ---- Narration timing (needs `meta` and VOICE_LEAD) ----

function defaultOf(key: string): unknown {
  // `meta` is declared near the end of the module. Reading it here works because this body runs
  // when a scene is drawn, after the module has been evaluated; a call from a top-level constant
  // of the kit would come too early.
  const spec = (meta as SceneMeta).params?.[key]
  // A parameter declared as bare text, as `part` is, has no default and gives undefined. The
  // readers below turn that into an empty text, 0 or an empty list.
  return typeof spec === "object" ? spec.default : undefined
}

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // An empty string given by the user is kept and does not bring back the default, so a cue word
  // can be blanked on purpose. A missing or non-text value falls back.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function num({ params }: SceneInput, key: string): number {
  // Null and undefined join the empty string here, because `Number("")` is 0 and would otherwise
  // pass the test below as a real zero instead of giving way to the default.
  const value = params[key] ?? ""
  // Numbers written as text are accepted, so "3" gives 3, while "abc" is not finite and takes the
  // default. The result is neither rounded nor limited; callers such as `Line` do both before
  // using it as an index.
  return value !== "" && Number.isFinite(Number(value)) ? Number(value) : Number(defaultOf(key) ?? 0)
}

/** An empty list stands for the default. */
function list({ params }: SceneInput, key: string): string[] {
  const value = params[key]
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  // Items are turned into text one by one, so a number typed into a list can still be split and
  // compared as a string.
  return Array.isArray(items) ? items.map(String) : []
}

/**
 * There is no `g` flag on purpose of use: a global pattern would remember its last position
 * between calls of `test`, and this one is shared by several functions.
 */
const HAN = /\p{Script=Han}/u
/**
 * Spreading goes by code point, so a rare character stored as two UTF-16 units still counts as
 * one. Punctuation, digits and Latin letters drop out.
 */
const hanChars = (text: unknown) => [...String(text ?? "")].filter(character => HAN.test(character))
/**
 * Only white space is removed; punctuation stays. Both sides of a comparison must pass through
 * here, and a sentence whose comma was changed no longer equals its old key.
 */
const norm = (text: unknown) => String(text ?? "").replace(/[\s\p{White_Space}]/gu, "")

/** Entries "numbers|sentence", by sentence. An edited sentence no longer finds its entry, and is estimated. */
function measuredTable(props: SceneInput, key: string): Map<string, string> {
  const table = new Map<string, string>()
  for (const entry of list(props, key)) {
    // The cut is made at the first bar, so further bars belong to the sentence.
    const bar = entry.indexOf("|")
    // An entry without a bar is skipped. Of two entries for the same sentence, the later one
    // replaces the earlier. "0.12|白日 依山尽" is stored as "白日依山尽" with the value "0.12".
    if (bar >= 0) table.set(norm(entry.slice(bar + 1)), entry.slice(0, bar))
  }
  return table
}

/** Looks the phrase up in the entries "seconds|phrase|sentence". */
function measuredCue(props: SceneInput, phrase: string): number | undefined {
  for (const entry of list(props, "voiceCues")) {
    // The sentence may itself contain bars, so everything after the second field is collected and
    // joined again below.
    const [seconds, word, ...rest] = entry.split("|")
    // `phrase` arrives already normalised from `at`, while `word` is compared as it is written in
    // the entry.
    if (word !== phrase || !Number.isFinite(Number(seconds))) continue
    const sentence = props.sentences.find(({ text }) => norm(text) === norm(rest.join("|")))
    // The measured seconds count from the sentence's own start, so moving a sentence moves its
    // cues with it. If the sentence is not found, the loop goes on to later entries for the same
    // phrase.
    if (sentence) return sentence.start + Number(seconds)
  }
}

/** The first timed word that ends behind a position of the sentence. */
const wordAt = ({ words }: Sentence, position: number) =>
  words?.find(({ index, text }) => index + [...text].length > position)

/** When the narration says what, in scene seconds: measured if it can be, else from word times, else estimated. */
function cues(props: SceneInput) {
  const { sentences } = props
  const leads = measuredTable(props, "voiceLeads")
  const characterTimes = measuredTable(props, "voiceChars")

  function onset(sentence: Sentence): number {
    // A sentence without an entry gives `Number(undefined)`, which is NaN, and takes VOICE_LEAD. A
    // sentence that starts at 2 is thus assumed to be heard from 2.3; with a measured "0.12" it is
    // 2.12.
    const lead = Number(leads.get(norm(sentence.text)))
    return sentence.start + (Number.isFinite(lead) ? lead : VOICE_LEAD)
  }

  /** The voice's onset in sentence `i`. */
  function start(i: number, fallback: number): number {
    const sentence = sentences[i]
    // The first timed word comes before the measured lead here, and the assumed lead is the last
    // resort. `fallback` is used only when the sentence does not exist.
    return sentence ? (sentence.words?.[0]?.start ?? onset(sentence)) : fallback
  }

  const end = (i: number, fallback: number): number => sentences[i]?.end ?? fallback

  /** One onset for each Han character of sentence `i`. */
  function chars(i: number): number[] {
    const sentence = sentences[i]
    // `Line` relies on this empty list: it then spaces the characters out by itself.
    if (!sentence) return []
    const text = norm(sentence.text)
    // Positions count code points of the text without white space, and punctuation keeps its
    // place. "白日，依" gives 0, 1 and 3, so a comma still takes its share when words are looked up.
    const positions = [...text].flatMap((character, position) => (HAN.test(character) ? [position] : []))
    const measured = characterTimes.get(text)?.split(",").map(Number)
    // The measurement is taken whole or not at all. Four numbers for five characters, or one that
    // cannot be read, would shift every later character, so the row is dropped and the next source
    // is tried.
    if (measured?.length === positions.length && measured.every(Number.isFinite)) {
      return measured.map(seconds => sentence.start + seconds)
    }
    // Characters inside one timed word share that word's start. A position beyond the last word
    // falls back to the start of the sentence.
    if (sentence.words?.length) return positions.map(position => wordAt(sentence, position)?.start ?? sentence.start)
    const from = onset(sentence)
    // The writing should end a little before the sentence does. The floor of 0.2 seconds keeps the
    // onsets rising even when a sentence is shorter than its lead.
    const to = Math.max(from + 0.2, sentence.end - 0.15)
    // Dividing by the count, not by the count less one, leaves the last character its own share of
    // time. Five Han characters between 0.3 and 2.0 begin at 0.3, 0.64, 0.98, 1.32 and 1.66.
    return positions.map((_, nth) => from + ((to - from) * nth) / positions.length)
  }

  /** The first saying of a phrase. */
  function at(phrase: string | undefined, fallback: number): number {
    const wanted = norm(phrase)
    // An empty phrase must stop here, because every text includes the empty string and the first
    // sentence would match.
    if (!wanted) return fallback
    const measured = measuredCue(props, wanted)
    if (measured !== undefined) return measured
    // This search ignores sentence borders neither way: the phrase has to lie within one sentence,
    // and the earliest such sentence is taken.
    const sentence = sentences.find(({ text }) => norm(text).includes(wanted))
    if (!sentence) return fallback
    const text = norm(sentence.text)
    // `indexOf` counts UTF-16 units while word positions count code points, so the text before the
    // phrase is spread to convert one into the other.
    const position = [...text.slice(0, text.indexOf(wanted))].length
    const from = onset(sentence)
    // Without word times, the phrase is placed by its share of the text. In a sentence heard from
    // 4.3 to 8.3, a phrase at position 5 of 10 is expected at 4.3 + 4 × 5 / 10 = 6.3.
    return wordAt(sentence, position)?.start ?? from + ((sentence.end - from) * position) / [...text].length
  }

  // Times are in seconds of the scene, derived from the frame alone, so a frame looks the same
  // whichever order frames are drawn in.
  return { t: props.frame / props.fps, dur: props.durationInFrames / props.fps, start, end, chars, at }
}

// ---- Brush writing (needs INK, INK_SOFT, PAPER, SEAL, GOLD and POEM_FONT) ----

const W = 1920
const H = 1080

type Point = readonly [x: number, y: number]

/**
 * Smoothstep: flat at both ends and limited to 0..1, so callers may pass times far before or after
 * the change. A quarter of the way gives about 0.16, half gives 0.5.
 */
const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Both branches give 0.5 at the middle, and the speed is zero at either end. Chained moves
 * therefore come to a short rest where they meet.
 */
const inOut3 = (v: number) => (v < 0.5 ? 4 * clamp(v) ** 3 : 1 - (2 - 2 * clamp(v)) ** 3 / 2)
/**
 * Starts at 0, overshoots to about 1.09 near v = 0.59 and settles at 1, which makes labels and
 * signs pop.
 */
const outBack = (v: number) => 1 + 2.6 * (clamp(v) - 1) ** 3 + 1.6 * (clamp(v) - 1) ** 2
/**
 * Not clamped: a `p` outside 0..1 runs past the two values, so callers pass an eased or limited
 * one.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p
const f1 = (v: number) => Math.round(v * 10) / 10
const f3 = (v: number) => Math.round(v * 1000) / 1000
/**
 * Scales need more decimals than positions, because they multiply coordinates up to 1000 units
 * wide. A scale of 0.145 rounded to one decimal would shrink a character by a third.
 */
const f4 = (v: number) => Math.round(v * 10000) / 10000
const range = (count: number) => Array.from({ length: count }, (_, i) => i)

/** Mixes two colours "#rrggbb". */
function hexMix(a: string, b: string, p: number): string {
  // Reads two digits at offsets 1, 3 and 5, so the colour must have the six-digit form; "#fff" or
  // a colour name would give NaN.
  const channel = (colour: string, at: number) => Number.parseInt(colour.slice(at, at + 2), 16)
  const mixed = [1, 3, 5].map(at => Math.round(mix(channel(a, at), channel(b, at), clamp(p))))
  // Padding keeps two digits for small values, for example 5 as "05"; without it the string would
  // be too short for a colour. Black and white mixed at 0.5 give 127.5, rounded to 128, hence
  // "#808080".
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

/** A scene's opacity: never below 70 %, because scenes meet in cross-fades. */
const edgeFade = (t: number, dur: number, a = 0.3, b = 0.35) => 0.7 + 0.3 * Math.min(sm(t / a), sm((dur - t) / b))

/** A template for path data and transforms that writes its numbers with one decimal. */
const path = (texts: TemplateStringsArray, ...numbers: number[]) =>
  texts.reduce((written, text, i) => written + f1(numbers[i - 1]) + text)

/**
 * A guess by character class, made without measuring any font: Latin-1 characters count 0.56 of
 * the size, others 1.02. "三楼" at size 28 comes to 2 × 1.02 × 28, about 57.
 */
const textWidth = (text: string, size: number) =>
  size * [...text].reduce((sum, character) => sum + (character.codePointAt(0)! <= 0xff ? 0.56 : 1.02), 0)

function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  const whole: CSSProperties = { position: "absolute", inset: 0, overflow: "hidden", ...style }
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={whole}>
      {children}
    </svg>
  )
}

/** A straight stroke in the glyph's square of 1000 units: path, width and length. */
type Stroke = { d: string; w: number; len: number }
/** `times` holds each stroke's start and duration, in seconds from the brush's first touch. */
type Plan = { paths: string[]; widths: number[]; times: [start: number, duration: number][]; total: number }

/** Side of the raster on which a character is taken apart. A pixel is named by row × N + column. */
const N = 100
/**
 * Pixel 205 lies in column 5 of row 2.
 */
const columnOf = (pixel: number) => pixel % N
const rowOf = (pixel: number) => Math.floor(pixel / N)

/**
 * The bounds are the first and last pixel indices, both inclusive, so a part one pixel wide has
 * `x0` equal to `x1`.
 */
type InkPart = { pixels: number[]; x0: number; x1: number; y0: number; y1: number }

/** The patches that hang together, without specks. */
function connectedParts(ink: number[]): InkPart[] {
  // This set is both the ink still to be visited and the membership test. `delete` returns true
  // once for a pixel, which checks and marks it in a single step, so no pixel can join two parts.
  const unseen = new Set(ink)
  const parts: InkPart[] = []
  for (const seed of ink) {
    if (!unseen.delete(seed)) continue
    const pixels = [seed]
    // The array grows while it is being walked, and `for...of` also visits what is pushed during
    // the loop. It serves as the queue of a flood fill, without recursion that could run deep on a
    // large patch.
    for (const pixel of pixels) {
      for (const down of [-1, 0, 1]) {
        for (const right of [-1, 0, 1]) {
          // The column is checked separately because pixel names wrap: one step right of pixel 199
          // is 200, which lies at the left edge of the next row. Rows need no check, since names
          // above or below the raster are not in the set.
          const column = columnOf(pixel) + right
          const neighbour = pixel + down * N + right
          if (column >= 0 && column < N && unseen.delete(neighbour)) pixels.push(neighbour)
        }
      }
    }
    // Patches under five pixels are mostly crumbs of anti-aliasing, and a stroke for each would
    // waste writing time. Whatever lies there still appears when the glyph settles.
    if (pixels.length < 5) continue
    const [xs, ys] = [pixels.map(columnOf), pixels.map(rowOf)]
    parts.push({ pixels, x0: Math.min(...xs), x1: Math.max(...xs), y0: Math.min(...ys), y1: Math.max(...ys) })
  }
  return parts
}

/** A part too large for one stroke is written band by band from the top, each band from the left. */
function piecesOf(part: InkPart): InkPart[] {
  const height = part.y1 - part.y0
  // A part that is narrow or low in either direction already resembles one stroke. Only when both
  // sides exceed 30 pixels is it cut.
  if (part.x1 - part.x0 <= 30 || height <= 30) return [part]
  // One band for about 18 rows: a part 60 rows high gets 3 bands. Heights just above 30 get 2, and
  // even a part that fills the raster gets no more than 5.
  const bands = clamp(Math.round(height / 18), 2, 5)
  // The bottom row divides out to exactly `bands`, one past the last index; the minimum puts it
  // into the last band instead of losing it.
  const bandOf = (pixel: number) => Math.min(bands - 1, Math.floor(((rowOf(pixel) - part.y0) * bands) / height))
  // A band can cut a shape into separate islands, for instance the two legs of a frame, so each
  // band is searched for connected parts again. Crumbs left by the cut are dropped there too.
  return range(bands).flatMap(band =>
    connectedParts(part.pixels.filter(pixel => bandOf(pixel) === band)).sort((a, b) => a.x0 - b.x0),
  )
}

/** The stroke along a piece's main direction: rightward if it is flat, downward if it is steep. */
function strokeOf({ pixels }: InkPart): Stroke {
  const sum = (values: number[]) => values.reduce((a, b) => a + b, 0)
  // The centre of gravity of the pixels; the stroke's axis runs through it.
  const mx = sum(pixels.map(columnOf)) / pixels.length
  const my = sum(pixels.map(rowOf)) / pixels.length
  const offsets = pixels.map(pixel => [columnOf(pixel) - mx, rowOf(pixel) - my])
  // Half the arctangent of these two sums is the direction in which the pixels spread most, the
  // principal axis of their covariance. An axis has no sense of forward, so the next lines choose
  // one.
  const angle =
    Math.atan2(2 * sum(offsets.map(([dx, dy]) => dx * dy)), sum(offsets.map(([dx, dy]) => dx * dx - dy * dy))) / 2
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  // Pieces up to about 60 degrees from the horizontal count as flat and are judged by their x
  // direction, steeper ones by y. At -80 degrees, cos 0.17 is less than 0.58 × 0.98, so the sine
  // decides; it is negative, and the axis is turned to run down.
  const leading = Math.abs(cos) >= 0.58 * Math.abs(sin) ? cos : sin
  const [ux, uy] = leading < 0 ? [-cos, -sin] : [cos, sin]
  const along = offsets.map(([dx, dy]) => dx * ux + dy * uy)
  // The greatest distance of a pixel from the axis, at least 1 so that a line one pixel thick
  // still gets a brush with some body.
  const spread = Math.max(1, ...offsets.map(([dx, dy]) => Math.abs(dy * ux - dx * uy)))
  // The stroke reaches 1.5 pixels past the outermost pixel centres, so the ends of the shape are
  // covered as well.
  const [from, to] = [Math.min(...along) - 1.5, Math.max(...along) + 1.5]
  // Pixels become glyph units at ten to one. The full width would be 20 units per pixel of spread;
  // 22 plus 40 leaves a margin for the blurred edge of the mask. A spread of 3 gives 106, and from
  // 14 on it stays at 348.
  return {
    d: path`M${10 * (mx + ux * from)} ${10 * (my + uy * from)} L${10 * (mx + ux * to)} ${10 * (my + uy * to)}`,
    w: f1(Math.min(spread, 14) * 22 + 40),
    len: 10 * (to - from),
  }
}

/** Strokes that cover a character of any font, top to bottom and left to right. It is not the true stroke order. */
function rasterStrokes(character: string, font: string): Stroke[] | undefined {
  // Where `OffscreenCanvas` does not exist this line throws, which `strokesOrSweep` catches. A
  // missing context, or a character with hardly any ink, returns undefined and leads to the same
  // sweep.
  const context = new OffscreenCanvas(N, N).getContext("2d")
  if (!context) return
  // Bold, 90 pixels, centred on 50 with the baseline at 85: a tenth of the size and place at which
  // `Glyph` sets its text (900, 500, 850). Changing one without the other would move the strokes
  // off the character.
  context.font = `700 90px ${font}`
  context.textAlign = "center"
  context.textBaseline = "alphabetic"
  context.fillStyle = "#000"
  context.fillText(character, 50, 85)
  const { data } = context.getImageData(0, 0, N, N)
  // The fourth byte of each pixel is its alpha. The threshold of 90 out of 255 drops the faint
  // fringe that would otherwise join neighbouring strokes.
  const ink = range(N * N).filter(pixel => data[4 * pixel + 3] > 90)
  if (ink.length < 8) return
  // Parts whose tops differ by less than 6 rows count as side by side and go from left to right;
  // otherwise the higher one is first. The order survives the cutting, because `flatMap` keeps the
  // pieces of a part together.
  return connectedParts(ink)
    .sort((a, b) => (Math.abs(a.y0 - b.y0) < 6 ? a.x0 - b.x0 : a.y0 - b.y0))
    .flatMap(piecesOf)
    .map(strokeOf)
}

/** Four sweeps that uncover any character from the top. */
const sweep = (): Stroke[] => [250, 440, 630, 820].map(y => ({ d: `M140 ${y} L860 ${y}`, w: 250, len: 720 }))

/**
 * Shared by all scenes on the page. Strokes depend on font and character alone, whereas
 * `strokePlan` runs for each character of each frame; without this cache every frame would
 * rasterise the line again.
 */
const STROKES = /* @__PURE__ */ new Map<string, Stroke[]>()

function strokesOrSweep(character: string, font: string): Stroke[] {
  try {
    // Undefined from the raster and an exception end in the same four sweeps, so callers get a
    // usable, non-empty list either way.
    return rasterStrokes(character, font) ?? sweep()
  } catch {
    // There is no canvas outside a browser page; the character is still written, only more plainly.
    return sweep()
  }
}

/** A character's strokes spread over `total` seconds, the longer ones taking longer. */
function strokePlan(character: string, font: string, total: number): Plan {
  const strokes = STROKES.get(font + character) ?? strokesOrSweep(character, font)
  // The fallback sweep is stored too, so a character keeps the same strokes in later frames
  // instead of changing them halfway through its writing.
  STROKES.set(font + character, strokes)
  const pause = 0.02
  // Unscaled seconds: a stroke of 300 units takes 0.18, and from 850 units on it stays at 0.4, so
  // one long stroke cannot use up the whole character.
  const durations = strokes.map(({ len }) => clamp(0.06 + (0.4 * len) / 1000, 0.06, 0.4))
  // The time taken by the first `count` strokes with their pauses. It serves as the start of
  // stroke `count` and, for the full number, as the whole length.
  const rawSum = (count: number) => durations.slice(0, count).reduce((sum, seconds) => sum + seconds + pause, 0)
  // Stretches or squeezes the raw times to `total`. Strokes of 300 and 800 units take 0.18 and
  // 0.38, with pauses 0.6; for a total of 0.42 the scale is 0.7, and the second stroke starts at
  // 0.14. The tiny floor prevents a division by zero.
  const scale = total / Math.max(0.000001, rawSum(strokes.length))
  return {
    paths: strokes.map(({ d }) => d),
    widths: strokes.map(({ w }) => w),
    times: durations.map((seconds, i) => [rawSum(i) * scale, seconds * scale]),
    total: rawSum(strokes.length) * scale,
  }
}

/** The filters of writing, once in each scene. `k` is the scene's prefix, which begins every id in it. */
function WriteDefs({ k }: { k: string }) {
  // The margins, in per cent of the filtered shape, are what the blur or the displacement may
  // spill into; beyond the region it is cut off with a hard edge. `region(20)` starts at -20% and
  // is 140% wide.
  const region = (x: number, y = x) => ({
    x: `${-x}%`,
    y: `${-y}%`,
    width: `${100 + 2 * x}%`,
    height: `${100 + 2 * y}%`,
  })
  // Every source has one colour, so linear light would change nothing, and converting to it is slow.
  return (
    <defs colorInterpolationFilters="sRGB">
      <filter id={`${k}mblur`} {...region(20)}>
        <feGaussianBlur stdDeviation={14} />
      </filter>
      <filter id={`${k}dry`} {...region(5)}>
        <feTurbulence type="fractalNoise" baseFrequency={0.05} numOctaves={2} seed={9} result="grain" />
        <feDisplacementMap in="SourceGraphic" in2="grain" scale={4} />
      </filter>
      <filter id={`${k}bleed`} {...region(30)}>
        <feGaussianBlur stdDeviation={12} />
      </filter>
      <filter id={`${k}soft`} {...region(50)}>
        <feGaussianBlur stdDeviation={18} />
      </filter>
      <filter id={`${k}cloud`} {...region(30, 60)}>
        <feGaussianBlur stdDeviation={16} />
      </filter>
    </defs>
  )
}

function StrokeMask({ k, id, t, plan, settle }: { k: string; id: string; t: number; plan: Plan; settle: number }) {
  // The mask reaches 300 units beyond the character's square on each side, so that the halo and
  // broad stroke ends are not clipped at the square.
  const area = { x: -300, y: -300, width: 1600, height: 1600 }
  return (
    <mask id={id} maskUnits="userSpaceOnUse" {...area}>
      <g filter={`url(#${k}mblur)`} fill="none" stroke="#fff" strokeLinecap="round">
        {/* A filter's region ignores stroke widths: without this box it would cut a lone flat stroke to a line. */}
        <rect width={1000} height={1000} stroke="none" />
        {plan.times.map(([start, duration], i) => {
          // Strokes follow the plan's times, and each eases in and out by itself. Before its start
          // `drawn` is 0 and the path is left out, since a dash of no length could still show its
          // round cap as a dot.
          const drawn = inOut3((t - start) / duration)
          // With the path length declared as 1, one dash covers the whole stroke whatever its real
          // length. Shifting it by 1 - drawn shows just the first part: at 0.25 drawn the offset
          // is 0.75.
          const dash = { pathLength: 1, strokeDasharray: "1 1", strokeDashoffset: f3(1 - drawn) }
          return drawn > 0 && <path key={i} d={plan.paths[i]} strokeWidth={plan.widths[i]} {...dash} />
        })}
      </g>
      {settle > 0 && <rect {...area} fill="#fff" opacity={f3(settle)} />}
    </mask>
  )
}

type GlyphProps = {
  /**
   * This prefix must be the one given to `WriteDefs` in the same scene, because the filter
   * references are built from it.
   */
  k: string
  /** Names the mask: unique on the page. */
  id: string
  ch: string
  x: number
  y: number
  size: number
  /** Seconds since the brush first touched. */
  t: number
  plan: Plan
  fill?: string
  font: string
}

/** One character under the brush: uncovered stroke by stroke, then settling while its wet halo dries. */
function Glyph({ k, id, ch, x, y, size, t, plan, fill = INK, font }: GlyphProps) {
  // Before the first touch nothing is rendered; the guide cell drawn by `WriteLine` stays empty.
  if (t < 0) return null
  // The strokes only approximate the character, so a white sheet fades into the mask at the end
  // and brings out whatever they missed. With a total of 0.42 seconds this runs from 0.38 to 0.54.
  const settle = clamp((t - plan.total + 0.04) / 0.16)
  // The halo is at full strength while writing and fades during the 0.8 seconds after the last
  // stroke.
  const wet = 1 - clamp((t - plan.total) / 0.8)
  const scale = size / 900
  // Once settled, the mask is dropped altogether, so the finished character is drawn whole and
  // costs no mask in the frames that follow.
  const mask = settle < 1 ? `url(#${id})` : undefined
  // The same text is drawn under two filters, first as a blurred halo, then with its roughened
  // edge. SVG applies a group's filter before its mask, so the halo too stays within what the
  // brush has uncovered.
  const inked = (filter: string, opacity?: number) => (
    <g mask={mask} opacity={opacity} filter={`url(#${k}${filter})`}>
      <text x={500} y={850} textAnchor="middle" fontFamily={font} fontSize={900} fontWeight={700} fill={fill}>
        {ch}
      </text>
    </g>
  )
  // Puts the point (500, 520) of the glyph's square on (x, y). Text set at baseline 850 then sits
  // centred in the guide cell around the same point.
  return (
    <g transform={`translate(${f1(x - 500 * scale)} ${f1(y - 520 * scale)}) scale(${f4(scale)})`}>
      {mask && <StrokeMask k={k} id={id} t={t} plan={plan} settle={settle} />}
      {wet > 0 && inked("bleed", f3(0.3 * wet))}
      {inked("dry")}
    </g>
  )
}

/** The ruled square of a copybook. */
function GuideCell({ x, y, side, opacity }: { x: number; y: number; side: number; opacity: number }) {
  const half = side / 2
  const cross = path`M${x - half} ${y} H${x + half} M${x} ${y - half} V${y + half}`
  return (
    <g opacity={f3(opacity)} fill="none" stroke={SEAL}>
      <rect x={f1(x - half)} y={f1(y - half)} width={f1(side)} height={f1(side)} strokeOpacity={0.45} strokeWidth={2} />
      <path d={cross} strokeOpacity={0.25} strokeWidth={1.5} strokeDasharray="6 6" />
    </g>
  )
}

type WriteLineProps = {
  k: string
  chars: string[]
  /** Pinyin, a syllable for each character. */
  py?: string[]
  /** The scene second of each character. */
  times: number[]
  t: number
  cx: number
  cy: number
  size?: number
  maxWidth?: number
  font?: string
  fill?: string
  fonts: Fonts
  pySize?: number
  writeSec?: number
  plate?: boolean
}

/** A centred line of any length, written into ruled cells as the voice reaches each character. */
function WriteLine(props: WriteLineProps) {
  const { k, chars, py = [], times, t, cx, cy, fonts, font = POEM_FONT, fill = INK } = props
  const { size = 130, maxWidth = 1500, pySize = 36, writeSec = 0.42, plate = true } = props
  // An empty line ends here, before the division by the number of characters.
  if (!chars.length) return null
  // The spacing shrinks only when the line would outgrow `maxWidth`. At size 128 the step is
  // 156.16 for five or seven characters; twelve would need 1874, so they get 1500 / 12 = 125.
  const step = Math.min(1.22 * size, maxWidth / chars.length)
  // The cell shrinks with the step and leaves a gap between neighbours: a step of 125 gives a side
  // of about 113.6.
  const side = Math.min(size, step / 1.1)
  // The centre of the first character, not its left edge. Five characters with a step of 156.16
  // around 960 start at 647.68.
  const x0 = cx - (step * (chars.length - 1)) / 2
  const first = times[0] ?? 0
  // The plate and the empty cells fade in during the half second before the first character is
  // spoken, so that the paper is there when the brush arrives.
  const shown = out3((t - first + 0.5) / 0.5)
  // The plate grows upward by this much, and not at all when there is no pinyin.
  const pinyinRoom = py.length ? 1.5 * pySize : 0
  const pinyinStyle = { fontFamily: fonts.text, fontSize: pySize, fontWeight: 600, fill: INK_SOFT }
  return (
    <g>
      {plate && (
        <rect
          x={f1(x0 - 0.62 * step)}
          y={f1(cy - 0.78 * side - pinyinRoom)}
          width={f1((chars.length + 0.24) * step)}
          height={f1(1.5 * side + pinyinRoom)}
          rx={26}
          fill="rgba(250,246,232,.78)"
          stroke="rgba(29,43,42,.12)"
          strokeWidth={2}
          opacity={f3(shown)}
        />
      )}
      {chars.map((ch, i) => {
        const x = x0 + i * step
        // Seconds since this character's brush touched. The brush comes 0.08 seconds ahead of the
        // voice, so that ink is visible when the sound is heard. A character without a time
        // follows at 0.3 seconds a piece.
        const local = t - (times[i] ?? first + 0.3 * i) + 0.08
        // Called in each frame; the costly part, the strokes, comes from the cache, and only the
        // timing is worked out again.
        const plan = strokePlan(ch, font, writeSec)
        return (
          <g key={i}>
            {py[i] && (
              <text
                x={f1(x)}
                y={f1(cy - 0.72 * side)}
                textAnchor="middle"
                opacity={f3(sm(local / 0.3))}
                {...pinyinStyle}
              >
                {py[i]}
              </text>
            )}
            <GuideCell x={x} y={cy} side={side} opacity={0.5 * shown} />
            <Glyph id={`${k}g${i}`} y={cy} size={1.02 * side} t={local} {...{ k, ch, x, plan, fill, font }} />
          </g>
        )
      })}
    </g>
  )
}

type Leader = { color: string; opacity: number; width: number; dash: string; dot: string; dotRadius: number }
/**
 * The leader used when a film's own tag passes none; this film passes INK_LEADER.
 */
const GOLD_LEADER: Leader = { color: GOLD, opacity: 0.85, width: 3, dash: "7 7", dot: GOLD, dotRadius: 7 }

type TagProps = {
  x: number
  y: number
  text?: string
  size?: number
  p?: number
  /** The point that a leader line runs to. */
  to?: Point
  color?: string
  bg?: string
  border?: string
  font?: string
}

/** A rounded label that pops in with `p`. Each film's `Tag` is this with the film's font and, if it likes, colours. */
function BaseTag(props: TagProps & { font: string; leader?: Leader }) {
  const { x, y, text, size = 38, p = 1, to, color = INK, font, leader = GOLD_LEADER } = props
  const { bg = "rgba(255,214,140,.96)", border = "rgba(255,240,200,.9)" } = props
  // Callers pass an unlimited `p`: negative until the word is spoken, then growing past 1. A tag
  // whose moment has not come, or that has no text, draws neither label nor leader.
  if (p <= 0 || !text) return null
  // "白日" at size 34 is estimated at 69.4, and 1.1 times the size is added as padding, giving a
  // pill about 107 wide and 54 high.
  const [width, height] = [textWidth(text, size) + 1.1 * size, 1.6 * size]
  // Centred on the origin, because the scale in the transform below works from there; a pill
  // placed at (x, y) directly would slide while it pops in.
  const pill = { x: f1(-width / 2), y: f1(-height / 2), width: f1(width), height: f1(height), rx: f1(height / 2) }
  return (
    <g opacity={f3(clamp(1.6 * p))}>
      {to && (
        <>
          <path
            d={path`M${x} ${y} L${to[0]} ${to[1]}`}
            stroke={leader.color}
            strokeOpacity={leader.opacity}
            strokeWidth={leader.width}
            strokeDasharray={leader.dash}
          />
          <circle cx={f1(to[0])} cy={f1(to[1])} r={leader.dotRadius} fill={leader.dot} />
        </>
      )}
      <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(outBack(p))})`}>
        <rect {...pill} fill={bg} stroke={border} strokeWidth={2} />
        <text y={f1(0.36 * size)} textAnchor="middle" fontFamily={font} fontSize={size} fontWeight={700} fill={color}>
          {text}
        </text>
      </g>
    </g>
  )
}

// ---- This film's poem, labels and landscape ----

/** Up to four lines of Han characters, and each line's pinyin syllables. */
function poemOf(props: SceneInput) {
  // Non-Han characters go first and empty lines after them, so a line of punctuation alone does
  // not take up one of the four places.
  const lines = list(props, "poem").map(hanChars)
  return {
    lines: lines.filter(line => line.length).slice(0, 4),
    py: list(props, "pinyin").map(line => line.split(/\s+/).filter(Boolean)),
  }
}

function SceneRoot({ opacity, children }: { opacity: number; children: ReactNode }) {
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: PAPER, opacity }}>{children}</div>
  )
}

const INK_LEADER: Leader = { color: INK, opacity: 0.55, width: 2.5, dash: "6 7", dot: SEAL, dotRadius: 6 }

function Tag({ fonts, font = fonts.text, size = 34, ...rest }: TagProps & { fonts: Fonts }) {
  // The colours are settled here because `BaseTag` would otherwise fill in its own golden
  // defaults. They are passed on after the rest of the props, so an explicitly undefined colour is
  // replaced as well.
  const { bg = "rgba(250,245,230,.92)", border = "rgba(29,43,42,.35)" } = rest
  return <BaseTag {...rest} {...{ font, size, bg, border }} leader={INK_LEADER} />
}

/** The attributes of centred, bold text. */
const lettering = (fontFamily: string, size: number, fill: string) =>
  ({ fontFamily, fontSize: f1(size), fontWeight: 700, fill, textAnchor: "middle" }) as const

/** The attributes of an unfilled line. */
const pen = (stroke: string, width: number, opacity?: number) => ({
  fill: "none",
  stroke,
  strokeWidth: f1(width),
  strokeOpacity: opacity === undefined ? undefined : f3(opacity),
})

/** The attributes of a rectangle. */
const box = (x: number, y: number, width: number, height: number, rx?: number) => ({
  x: f1(x),
  y: f1(y),
  width: f1(width),
  height: f1(height),
  rx,
})

/** The attributes of an ellipse. */
const oval = (cx: number, cy: number, rx: number, ry: number) => ({
  cx: f1(cx),
  cy: f1(cy),
  rx: f1(rx),
  ry: f1(ry),
})

/** The dashes of a line of sight, running away from the eye. */
const sightDashes = (t: number) => ({ strokeDasharray: "14 12", strokeDashoffset: f1(-40 * t) })

/**
 * Takes the first two components and ignores the rest, so river points that carry a width can be
 * drawn directly. The path stays open; callers add the Z. An empty list would give a bare "M".
 */
const through = (points: readonly (readonly number[])[]) => `M${points.map(([x, y]) => path`${x} ${y}`).join(" L")}`

/**
 * Read from right to left: the point goes to the origin, the scale applies, and the point goes
 * back, so (x, y) itself does not move. With x 216 and a factor of 0.6, a spot at 300 lands on 216
 * + 84 × 0.6 = 266.4.
 */
const scaleAbout = (x: number, y: number, sx: number, sy = sx) =>
  `translate(${f1(x)} ${f1(y)}) scale(${f4(sx)} ${f4(sy)}) translate(${f1(-x)} ${f1(-y)})`

type GradientProps = {
  id: string
  colors: string[]
  /** Evenly spaced when left out. */
  offsets?: number[]
  opacities?: number[]
  /** The direction across the filled shape: downward when left out. */
  towards?: Point
  /** From one height of the picture to another, whatever the shape. */
  span?: [from: number, to: number]
}

/**
 * Needs at least two colours when `offsets` is left out, since the even spacing divides by their
 * number less one.
 */
function Gradient({ id, colors, offsets, opacities, towards = [0, 1], span }: GradientProps) {
  // With a span the ends are picture coordinates, so a colour stays at its height while the shape
  // changes. Without one they are fractions of the filled shape's bounding box.
  const course = span
    ? { gradientUnits: "userSpaceOnUse", y1: f1(span[0]), x2: 0, y2: f1(span[1]) }
    : { y1: 0, x2: towards[0], y2: towards[1] }
  return (
    <linearGradient id={id} x1={0} {...course}>
      {colors.map((color, i) => (
        <stop
          key={i}
          offset={f3(offsets?.[i] ?? i / (colors.length - 1))}
          stopColor={color}
          stopOpacity={opacities?.[i]}
        />
      ))}
    </linearGradient>
  )
}

/** A sheet of paper over the whole frame, darkening to `shade`. */
function Paper({ k, shade, towards }: { k: string; shade: string; towards?: Point }) {
  return (
    <>
      <Gradient id={`${k}paper`} colors={["#fbf5e3", shade]} towards={towards} />
      <rect width={W} height={H} fill={`url(#${k}paper)`} />
    </>
  )
}

/** Here and below, `warm` runs from 0 (noon) to 1 (sunset). */
function Sky({ k, warm = 0, horizon = 700 }: { k: string; warm?: number; horizon?: number }) {
  // The zenith goes at most 85 % of the way to the sunset colour, while the two lower colours go
  // all the way, so some of the noon blue stays overhead.
  const top = hexMix("#6fb1dc", "#e9a861", 0.85 * warm)
  const middle = hexMix("#b9dcef", "#f7c77e", warm)
  const low = hexMix("#fbf1d4", "#ffe3a6", warm)
  const offsets = [0, clamp((0.6 * horizon) / H), clamp(horizon / H), 1]
  return (
    <g>
      <Gradient id={`${k}sky`} colors={[top, middle, low, low]} offsets={offsets} />
      <rect {...box(-50, -400, 2020, 1880)} fill={`url(#${k}sky)`} />
    </g>
  )
}

type SunProps = { k: string; x: number; y: number; r?: number; warm?: number; rays?: number; t?: number }

function Sun({ k, x, y, r = 70, warm = 0, rays = 0, t = 0 }: SunProps) {
  const glow = hexMix("#fff3c4", "#ffb35a", warm)
  const ray = (i: number) => {
    // Fourteen rays share the circle evenly, and the whole fan turns by 0.05 radians a second.
    const direction = (2 * Math.PI * i) / 14 + 0.05 * t
    // A ray's length swings between 3.6 and 6.4 radii, about 223 to 397 for a radius of 62. The
    // offset by `i` keeps the rays out of step.
    const length = r * (5 + 1.4 * Math.sin(2.3 * i + 0.8 * t))
    // Each ray is a thin triangle from the sun's centre, a tenth of a radian wide; the disc
    // painted later covers its tip.
    const corner = (angle: number) => [x + length * Math.cos(angle), y + length * Math.sin(angle)]
    return <path key={i} d={`${through([[x, y], corner(direction - 0.05), corner(direction + 0.05)])} Z`} />
  }
  return (
    <g>
      <radialGradient id={`${k}sunglow`}>
        <stop offset={0} stopColor={glow} stopOpacity={0.85} />
        <stop offset={0.35} stopColor={glow} stopOpacity={0.35} />
        <stop offset={1} stopColor={glow} stopOpacity={0} />
      </radialGradient>
      {rays > 0 && (
        <g opacity={f3(0.32 * rays)} fill={glow}>
          {range(14).map(ray)}
        </g>
      )}
      <circle cx={f1(x)} cy={f1(y)} r={f1(4.2 * r)} fill={`url(#${k}sunglow)`} />
      <circle cx={f1(x)} cy={f1(y)} r={f1(r)} fill={hexMix("#fffbe8", "#ffe2a0", warm)} />
    </g>
  )
}

type RidgeShape = {
  seed: string
  base: number
  amp: number
  freq?: number
  x0?: number
  x1?: number
  step?: number
  /** Summits that must be there; the height is a fraction of `amp`. */
  peaks?: [x: number, height: number, width: number][]
  /** A factor on the height at each x. */
  env?: (x: number) => number
}

/** A mountain line grown from noise: two ridged octaves and a plain one. */
function ridgePoints(shape: RidgeShape): Point[] {
  const { seed, base, amp, freq = 1, x0 = -60, x1 = 1980, step = 16, peaks = [], env = () => 1 } = shape
  const noise = noise2d(seed)
  const points: Point[] = []
  // The points run from left to right at a fixed step. `Ridge` depends on that order, since it
  // closes the shape below the first and the last of them.
  for (let x = x0; x <= x1; x += step) {
    const u = (x / 1000) * freq
    // One minus the absolute noise has its crest where the noise crosses zero, which gives sharp
    // edges instead of round hills. The third, finest part is plain noise and only roughens the
    // line.
    let height =
      0.55 * (1 - Math.abs(noise(1.6 * u, 0))) +
      0.3 * (1 - Math.abs(noise(4.1 * u, 3.7))) +
      0.15 * (0.5 * noise(11 * u, 9.1) + 0.5)
    for (const [at, summit, width] of peaks) {
      // A quarter of the noise is added on top of a wanted summit, so it looks grown but also ends
      // higher than asked. Where the noise gives 0.6, a summit of 1.04 becomes 1.19. The maximum
      // keeps the noise wherever the peak has fallen below it.
      height = Math.max(height, summit * Math.exp(-(((x - at) / width) ** 2)) + 0.25 * height)
    }
    // Heights count upward while y counts downward, hence the subtraction. An amplitude of 340 on
    // a base of 880 with a height of 1.19 puts the crest near y 475.
    points.push([x, base - amp * height * env(x)])
  }
  return points
}

type RidgeProps = {
  k: string
  id: string
  pts: Point[]
  base: number
  top: string
  foot: string
  /** How brightly the low sun lights the edge. */
  rim?: number
  rimColor?: string
  opacity?: number
  haze?: number
  texture?: boolean
}

/** Air before a far ridge. It thins out above `top`, where it would otherwise rule a line across the sky. */
function Haze({ id, top, bottom, opacity }: { id: string; top: number; bottom: number; opacity: number }) {
  // The gradient fades in over these 90 units above the summit; the rectangle starts equally far
  // up, so the haze begins at zero opacity.
  const thinning = 90
  return (
    <>
      <Gradient id={id} colors={["#fdf3dc", "#fdf3dc"]} opacities={[0, opacity]} span={[top - thinning, top]} />
      <rect {...box(-60, top - thinning, 2040, bottom - top + thinning)} fill={`url(#${id})`} />
    </>
  )
}

function Ridge(props: RidgeProps) {
  const { k, id, pts, base, top, foot, rim = 0, rimColor = GOLD, opacity = 1, haze = 0, texture = true } = props
  // The smallest y is the highest point. The colours run from there to `base`, not to the bottom
  // of the body, so the foot colour is reached where the mountain visibly ends.
  const summit = Math.min(...pts.map(([, y]) => y))
  const line = through(pts)
  // The body is closed at y 1120, below the frame's 1080, so its lower edge stays out of sight
  // when the picture is moved slightly. At least one point is required.
  const body = `${through([[pts[0][0], 1120], ...pts, [pts.at(-1)![0], 1120]])} Z`
  const fold = pts.map(([x, y], i) => [x, y + 22 + 10 * Math.sin(0.9 * i)])
  return (
    <g opacity={f3(opacity)}>
      <Gradient
        id={k + id}
        colors={[top, hexMix(top, foot, 0.55), foot]}
        offsets={[0, 0.55, 1]}
        span={[summit, base]}
      />
      <path d={body} fill={`url(#${k}${id})`} />
      {texture && <path d={through(fold)} {...pen(hexMix(top, "#112233", 0.35), 3, 0.22)} />}
      <path d={line} {...pen(hexMix(top, "#0d2a2a", 0.4), 2.5, 0.45)} />
      {rim > 0 && <path d={line} {...pen(rimColor, 4, 0.9 * rim)} />}
      {haze > 0 && <Haze id={`${k}${id}haze`} top={summit} bottom={base + 60} opacity={haze} />}
    </g>
  )
}

/** A Catmull-Rom curve through the points, in `seg` steps from each to the next; every component is smoothed alike. */
function smooth(pts: number[][], seg = 10): number[][] {
  const last = pts.length - 1
  // Each gap between points gives `seg` samples, and the final point is added at the end. Eight
  // points at 12 steps come to 7 × 12 + 1 = 85 samples.
  const samples = range(last * seg).map(sample => {
    const i = Math.floor(sample / seg)
    const u = (sample % seg) / seg
    return pts[i].map((p1, axis) => {
      // At either end the missing neighbour is replaced by the end point itself, so the curve
      // needs no extra points outside the list.
      const [p0, p2, p3] = [Math.max(0, i - 1), i + 1, Math.min(last, i + 2)].map(at => pts[at][axis])
      // The quadratic and cubic terms of the spline. At u = 0 they vanish and the result is
      // exactly `p1`, so the curve passes through the given points, widths included.
      const bend = (2 * p0 - 5 * p1 + 4 * p2 - p3) * u ** 2 + (3 * p1 - p0 - 3 * p2 + p3) * u ** 3
      return 0.5 * (2 * p1 + (p2 - p0) * u + bend)
    })
  })
  return [...samples, pts[last]]
}

type RiverProps = {
  k: string
  id: string
  /** The centreline as [x, y, width], from the near end to the far one, as the water flows. */
  pts: number[][]
  flow?: number
  reveal?: number
  color?: string
  light?: string
  lines?: number
  speed?: number
  glint?: number
}

function River(props: RiverProps) {
  const { k, id, pts, flow = 0, reveal = 1, color = RIVER, light = RIVER_LIGHT } = props
  const { lines = 5, speed = 120, glint = 0 } = props
  const whole = smooth(pts, 12)
  // Cutting the finished samples, not the control points, keeps the shape still while the river
  // grows. At least two samples remain, because one alone has no direction. Of 85 samples, a
  // reveal of 0.35 keeps 30.
  const centre = whole.slice(0, Math.max(2, Math.round(whole.length * clamp(reveal))))
  /** The centreline moved across the water: 1 and -1 are the banks. */
  const beside = (side: number, wave = 0) =>
    centre.map(([x, y, width], i) => {
      // The direction at a sample comes from its two neighbours; at the ends the sample stands in
      // for the neighbour it lacks.
      const [before, after] = [centre[i - 1] ?? centre[i], centre[i + 1] ?? centre[i]]
      const [dx, dy] = [after[0] - before[0], after[1] - before[1]]
      // Half the local width times `side`, divided by the length of the direction vector so that
      // the offset does not depend on sample spacing. The `|| 1` covers coinciding neighbours. The
      // ripple is scaled by the width too, so it calms down in the distance.
      const reach = ((side + wave * Math.sin(1.5 * i + 9 * side - 1.6 * flow)) * width) / 2 / (Math.hypot(dx, dy) || 1)
      // Turning (dx, dy) by a right angle gives (-dy, dx), which points across the water.
      return [x - dy * reach, y + dx * reach]
    })
  const ys = centre.map(([, y]) => y)
  // One bank is walked forward and the other back, so the outline goes round the water; without
  // the reversal it would cross itself. The current lines use the same offsets between -0.7 and
  // 0.7, and their dashes move towards the far end as `flow` grows.
  return (
    <g>
      <Gradient
        id={k + id}
        colors={[hexMix(color, "#f3e2b8", 0.45), color]}
        span={[Math.min(...ys), Math.max(...ys)]}
      />
      <path d={`${through([...beside(1), ...beside(-1).reverse()])} Z`} fill={`url(#${k}${id})`} />
      {/* Without the sky in it, yellow water looks like a dirt road. */}
      {[0.86, 0.6, 0.34].map(side => (
        <path
          key={side}
          d={`${through([...beside(side, 0.05), ...beside(-side, 0.05).reverse()])} Z`}
          fill="#a5d3dc"
          opacity={0.3}
        />
      ))}
      <path d={through(beside(1))} {...pen("#8a6526", 2.5, 0.35)} />
      {range(lines).map(j => (
        <path
          key={j}
          d={through(beside(-0.7 + (1.4 * j) / Math.max(1, lines - 1), 0.07))}
          {...pen(light, 2.5 + (j % 2), 0.55 + 0.25 * glint)}
          strokeLinecap="round"
          strokeDasharray={`${34 + 12 * (j % 3)} ${70 + 20 * (j % 2)}`}
          strokeDashoffset={f1(-flow * speed * (0.85 + 0.1 * (j % 3)) - 37 * j)}
        />
      ))}
    </g>
  )
}

// The tower's measures are fractions of its height; `from` and `to` count up from its base line.
const STOREYS = [
  { from: 0.12, to: 0.3, width: 0.44 },
  { from: 0.37, to: 0.52, width: 0.38 },
  { from: 0.6, to: 0.73, width: 0.32 },
]
/**
 * The upper three fill the gaps between storeys and beneath the roof: 0.3 to 0.37 lies between the
 * first storey's top and the second's foot. The lowest is a skirt across the first storey, so
 * eaves are drawn after the storeys.
 */
const EAVES = [
  { from: 0.17, to: 0.21, width: 0.5, tips: 0.62 },
  { from: 0.3, to: 0.37, width: 0.4, tips: 0.66 },
  { from: 0.52, to: 0.6, width: 0.34, tips: 0.58 },
  { from: 0.73, to: 0.8, width: 0.28, tips: 0.52 },
]

/** Where a tower stands, and whether only its dashed outline is left. */
type Site = { cx: number; base: number; h: number; ghost?: boolean }

/**
 * A ghost gets a dashed outline and no fill, so whatever is behind it shows through; otherwise the
 * part is filled without an outline.
 */
const solid = (fill: string, ghost?: boolean) => (ghost ? { ...pen(INK, 3, 0.5), strokeDasharray: "10 8" } : { fill })

function Platform({ cx, base, h, ghost }: Site) {
  // The top, 0.12 of the height, is also where the first storey begins; the two measures have to
  // change together.
  const top = base - 0.12 * h
  const outline = path`M${cx - 0.42 * h} ${base} H${cx + 0.42 * h} L${cx + 0.36 * h} ${top} H${cx - 0.36 * h} Z`
  const course = (i: number) => {
    const half = (0.42 - 0.012 * i) * h
    return <path key={i} d={path`M${cx - half} ${base - 0.02 * (i + 1) * h} H${cx + half}`} {...pen("#b9ae96", 1.5)} />
  }
  return (
    <>
      <path d={outline} {...solid(STONE, ghost)} />
      {!ghost && range(5).map(course)}
      {!ghost && <rect {...box(cx - 0.05 * h, top, 0.1 * h, 0.12 * h)} fill="#8d6a3f" opacity={0.55} />}
    </>
  )
}

function Storey({ cx, base, h, ghost, from, to, width, light }: Site & (typeof STOREYS)[number] & { light: number }) {
  // The wall is split into six bays, which the pillars and windows share, so they stay aligned at
  // whatever width is given.
  const [left, top, height, bay] = [cx - (width * h) / 2, base - to * h, (to - from) * h, (width * h) / 6]
  const wall = <rect {...box(left, top, 6 * bay, height)} {...solid(hexMix(WALL, "#ffe08a", light), ghost)} />
  if (ghost) return wall
  const railing = box(left - 0.03 * h, top + 0.88 * height, 6 * bay + 0.06 * h, 0.12 * height)
  const pane = hexMix("#7d5a35", "#ffd56a", light)
  return (
    <>
      {wall}
      {range(7).map(c => (
        <rect key={c} {...box(left + c * bay - 0.006 * h, top, 0.012 * h, height)} fill={PILLAR} />
      ))}
      {range(6).map(c => {
        // The opening takes 0.56 of the bay after a margin of 0.22, which leaves the same margin
        // on its right.
        const opening = box(left + (c + 0.22) * bay, top + 0.18 * height, 0.56 * bay, 0.5 * height)
        return <rect key={c} {...opening} fill={pane} opacity={0.55} />
      })}
      <path d={path`M${railing.x} ${railing.y} h${railing.width}`} {...pen(PILLAR, Math.max(2, 0.007 * h))} />
      <rect {...railing} fill={PILLAR} opacity={0.25} />
    </>
  )
}

function Eave({ cx, base, h, ghost, from, to, width, tips }: Site & (typeof EAVES)[number]) {
  // `edge` is the lower line and has the larger y. All heights below are built from `rise`, so a
  // flatter eave also curls less.
  const [edge, crest, rise] = [base - from * h, base - to * h, (to - from) * h]
  // The tips reach farther out than the lower edge and lie above it, while the control points sit
  // above the crest. That is what bends the corners upward.
  const [half, reach, tipY, shoulderY] = [(width * h) / 2, (tips * h) / 2, crest + 0.55 * rise, crest - 0.25 * rise]
  const lowerEdge = path`M${cx - half} ${edge} L${cx + half} ${edge}`
  const outline = [
    lowerEdge,
    path`Q${cx + 0.78 * reach} ${shoulderY} ${cx + reach} ${tipY}`,
    path`Q${cx} ${crest - 0.5 * rise} ${cx - reach} ${tipY}`,
    path`Q${cx - 0.78 * reach} ${shoulderY} ${cx - half} ${edge} Z`,
  ].join(" ")
  const sheen = path`M${cx - 0.96 * reach} ${tipY + 4} Q${cx} ${crest - 0.42 * rise} ${cx + 0.96 * reach} ${tipY + 4}`
  return (
    <>
      <path d={outline} {...solid(ROOF, ghost)} />
      {!ghost && <path d={sheen} {...pen(ROOF_LIGHT, Math.max(2, 0.008 * h))} />}
      {!ghost && <path d={lowerEdge} {...pen(GOLD, Math.max(2, 0.006 * h))} />}
    </>
  )
}

function Roof({ cx, base, h, ghost }: Site) {
  // Turns fractions of the tower's height, counted from its axis and its base line, into a
  // coordinate pair, so the path texts below hold for any size.
  const at = (across: number, up: number) => path`${cx + across * h} ${base - up * h}`
  const outline = [
    `M${at(-0.26, 0.8)} Q${at(-0.2, 0.88)} ${at(-0.12, 0.97)} L${at(0.12, 0.97)}`,
    `Q${at(0.2, 0.88)} ${at(0.26, 0.8)} Q${at(0, 0.77)} ${at(-0.26, 0.8)} Z`,
  ].join(" ")
  // `side` is -1 or 1 and only changes the sign of the horizontal fractions, so both ridge ends
  // are mirror images.
  const curl = (side: number) => `M${at(0.12 * side, 0.97)} Q${at(0.15 * side, 1.005)} ${at(0.125 * side, 1.02)}`
  const gilding = pen(GOLD, Math.max(3, 0.01 * h))
  return (
    <>
      <path d={outline} {...solid(ROOF, ghost)} />
      {!ghost && <path d={`M${at(-0.13, 0.97)} L${at(0.13, 0.97)}`} {...gilding} />}
      {!ghost && [-1, 1].map(side => <path key={side} d={curl(side)} {...gilding} strokeLinecap="round" />)}
    </>
  )
}

type TowerProps = Site & {
  /** The storey that is lit, from 1; 0 is none. */
  lit?: number
  litP?: number
  /** A factor on the width. */
  wf?: number
}

function Tower({ lit = 0, litP = 1, wf = 1, ...site }: TowerProps) {
  const { cx, base, h, ghost } = site
  // Storeys count from 1, so 0 looks up index -1 and finds nothing, which means no light. The
  // comparison below is by object identity with the entry of STOREYS.
  const bright = ghost ? undefined : STOREYS[lit - 1]
  // The squeeze acts on x alone, around the tower's axis. Heights stay as given, so a storey can
  // still be found from `base` and `h`.
  return (
    <g transform={wf === 1 ? undefined : scaleAbout(cx, 0, wf, 1)}>
      <Platform {...site} />
      {STOREYS.map((storey, i) => (
        <Storey key={i} {...site} {...storey} light={storey === bright ? litP : 0} />
      ))}
      {EAVES.map((eave, i) => (
        <Eave key={i} {...site} {...eave} />
      ))}
      <Roof {...site} />
      {bright && (
        <circle
          cx={f1(cx)}
          cy={f1(base - (h * (bright.from + bright.to)) / 2)}
          r={f1(0.2 * h)}
          fill="#ffe7a0"
          opacity={f3(0.18 * litP)}
        />
      )}
    </g>
  )
}

type PoetProps = { x: number; y: number; s?: number; face?: number; opacity?: number }

/** A figure `s` tall with its feet at (x, y); `face` -1 turns it to the left. */
function Poet({ x, y, s = 60, face = 1, opacity = 1 }: PoetProps) {
  // The figure is drawn 100 units tall with its feet at the origin. A negative x scale mirrors it
  // about its own axis, so turning it round does not move it.
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3((face * s) / 100)} ${f3(s / 100)})`} opacity={f3(opacity)}>
      <path d="M-22 0 L-14 -62 Q0 -70 14 -62 L22 0 Z" fill="#2f5d8a" />
      <path d="M-14 -62 Q0 -70 14 -62 L10 -40 L-10 -40 Z" fill="#244a70" />
      <path d="M10 -55 L34 -46" {...pen("#2f5d8a", 9)} strokeLinecap="round" />
      <circle cy={-80} r={13} fill="#f0d2b0" />
      <path d="M-13 -86 Q0 -102 13 -86 L13 -84 L-13 -84 Z" fill={INK} />
      <path d="M10 -92 L26 -98" {...pen(INK, 4)} strokeLinecap="round" />
    </g>
  )
}

type BirdsProps = {
  t: number
  n?: number
  x0?: number
  y0?: number
  dx?: number
  speed?: number
  s?: number
  seed?: string
  color?: string
  opacity?: number
}

function Birds(props: BirdsProps) {
  const { t, n = 5, x0 = 300, y0 = 260, dx = 70, speed = 40, s = 1 } = props
  const { seed = "birds", color = "#2a3a38", opacity = 0.8 } = props
  // A new generator for each drawing, so the same birds come out in every frame. Kept between
  // frames, it would move on and the flock would jump.
  const random = seeded(seed)
  const bird = (i: number) => {
    // Four random numbers are drawn for a bird in a fixed order: place, height, phase, size.
    // Inserting or swapping a draw changes this bird and those after it.
    const x = x0 + 160 * random() + i * dx + speed * t
    const level = y0 + 70 * random() - 6 * i
    const phase = 6 * random()
    const size = s * (0.7 + 0.5 * random())
    const y = level + 8 * Math.sin(1.3 * t + phase)
    // About 1.4 wing beats a second. The same phase drives the slow bobbing, and it differs from
    // bird to bird so that they do not flap together.
    const beat = Math.sin(9 * t + phase)
    const [tip, elbow] = [y - 6 * beat * size, y - (14 * beat + 4) * size]
    const wings = path`M${x - 22 * size} ${tip} Q${x - 10 * size} ${elbow} ${x} ${y} Q${x + 10 * size} ${elbow} ${x + 22 * size} ${tip}`
    return <path key={i} d={wings} {...pen(color, 3.2 * size)} strokeLinecap="round" />
  }
  return <g opacity={opacity}>{range(n).map(bird)}</g>
}

/** Each item is [x, y, width, drift per second]. */
type CloudsProps = { k: string; t: number; items: number[][]; color?: string; opacity?: number }

function Clouds({ k, t, items, color = "#ffffff", opacity = 0.8 }: CloudsProps) {
  return (
    <g filter={`url(#${k}cloud)`} opacity={opacity} fill={color}>
      {items.map(([from, y, width, drift], i) => {
        const x = from + drift * t
        return (
          <g key={i}>
            <ellipse {...oval(x, y, width, 0.22 * width)} />
            <ellipse {...oval(x - 0.35 * width, y - 0.1 * width, 0.45 * width, 0.2 * width)} />
            <ellipse {...oval(x + 0.3 * width, y - 0.08 * width, 0.4 * width, 0.18 * width)} />
          </g>
        )
      })}
    </g>
  )
}

type PlainProps = { k: string; top: number; color?: string; near?: string }

function Plain({ k, top, color = "#c9b779", near = "#9d9a5b" }: PlainProps) {
  return (
    <g>
      <Gradient id={`${k}plain`} colors={[hexMix(color, "#fbf1d4", 0.45), near]} />
      <rect {...box(-60, top, 2040, 1140 - top)} fill={`url(#${k}plain)`} />
      {range(7).map(i => {
        // The power gathers the lines near the horizon and spreads them towards the viewer. With
        // `top` at 598, the first lies about 14 units below it and the seventh about 384.
        const y = top + ((i + 1) / 8) ** 1.7 * (H - top)
        return <path key={i} d={path`M-60 ${y} L1980 ${y + 6}`} {...pen("#7e7a44", 2 + 0.4 * i, 0.12 + 0.02 * i)} />
      })}
    </g>
  )
}

type TreesProps = {
  x0: number
  x1: number
  y: number
  s?: number
  seed?: string
  color?: string
  n?: number
  /** The centreline of a river that crosses the row: no tree stands in its water. */
  river?: number[][]
}

function Trees({ x0, x1, y, s = 1, seed = "trees", color = "#3e6b4f", n = 14, river }: TreesProps) {
  const random = seeded(seed)
  const water = river ? smooth(river) : []
  const tree = (i: number) => {
    // The row has `n` slots, and a tree moves by at most 0.6 of its own, so trees are irregular
    // but keep their order.
    const x = x0 + ((x1 - x0) * (i + 0.6 * random())) / n
    const height = (26 + 22 * random()) * s
    const green = hexMix(color, "#7fae7a", 0.5 * random())
    // This test comes after the three random draws. A tree left out for the water has then used up
    // its numbers, and the others keep their places when the river is changed. The margin of 6
    // keeps trunks off the bank.
    if (water.some(([wx, wy, width]) => Math.hypot(wx - x, wy - y) < width / 2 + 6)) return null
    return (
      <g key={i}>
        <rect {...box(x - 2 * s, y - 0.4 * height, 4 * s, 0.4 * height)} fill="#5b4a32" />
        <ellipse {...oval(x, y - 0.62 * height, 0.34 * height, 0.42 * height)} fill={green} />
      </g>
    )
  }
  return <g>{range(n).map(tree)}</g>
}
// end of kit

export const meta = {
  title: "登鹳雀楼 · 一句诗",
  params: {
    voiceCues: { label: "卡点实测时间（自动测量）", type: "list", default: [] },
    voiceLeads: { label: "配音开口补偿（自动测量）", type: "list", default: [] },
    voiceChars: {
      label: "逐字时间（自动测量）",
      type: "list",
      default: [],
      help: "制作脚本实测写入；改了旁白自动失效，回退按字数匀开",
    },
    part: "由分镜指定：line",
    poem: {
      label: "整首诗（每行一句）",
      type: "list",
      default: ["白日依山尽", "黄河入海流", "欲穷千里目", "更上一层楼"],
      min: 2,
      max: 4,
      maxLength: 7,
      help: "五言或七言都可以，书写按字数自动排",
    },
    pinyin: {
      label: "拼音（每行一句）",
      type: "list",
      default: ["bái rì yī shān jìn", "huáng hé rù hǎi liú", "yù qióng qiān lǐ mù", "gèng shàng yì céng lóu"],
      max: 4,
      help: "音节用空格隔开，与字一一对应；留空不显示",
    },
    lineIndex: { label: "本幕是第几句", type: "number", default: 0, min: 0, max: 3, help: "从 0 数" },
    art: {
      label: "意境画面",
      type: "select",
      default: "sunset",
      options: [
        { value: "sunset", label: "落日远山" },
        { value: "river", label: "大河入海" },
        { value: "far", label: "望向远方" },
        { value: "climb", label: "登高望远" },
      ],
    },
    beat: {
      label: "关键一刻在第几个字",
      type: "number",
      default: 2,
      min: 0,
      max: 6,
      help: "从 0 数：落日碰到山顶 / 河流到海 / 视线推到最远",
    },
    tags: {
      label: "画面上的词",
      type: "list",
      default: ["白日", "山"],
      max: 2,
      maxLength: 6,
      help: "落日、大河画面：念到这个词时在画面上标出来（第 1 个标太阳 / 河，第 2 个标山 / 海），必须是本句里的词",
    },
    marks: {
      label: "远方的路牌",
      type: "list",
      default: ["十里", "百里", "千里"],
      min: 3,
      max: 3,
      maxLength: 4,
      help: "望向远方画面：随本句前三个字依次立起",
    },
    lineLabels: {
      label: "左上角句序",
      type: "list",
      default: ["第一句", "第二句", "第三句", "第四句"],
      min: 4,
      max: 4,
      maxLength: 6,
    },
    floorLabels: {
      label: "楼层名",
      type: "list",
      default: ["一楼", "二楼", "三楼"],
      min: 3,
      max: 3,
      maxLength: 4,
      help: "登高望远画面用",
    },
    seeLabels: {
      label: "每层看到的",
      type: "list",
      default: ["只看见城墙", "越过城墙，看见黄河", "越过山丘，望到天边"],
      min: 3,
      max: 3,
      maxLength: 12,
      help: "登高望远画面用",
    },
    sideTitle: { label: "左栏标题", type: "text", default: "从侧面看视线", maxLength: 10 },
    windowTitle: { label: "右栏标题", type: "text", default: "从楼上往外看", maxLength: 10 },
    legend: {
      label: "图例（看得见 / 被挡住）",
      type: "list",
      default: ["看得见", "被挡住"],
      min: 2,
      max: 2,
      maxLength: 5,
    },
    climbCue: {
      label: "登到顶层的卡点词",
      type: "text",
      default: "高一层",
      maxLength: 6,
      help: "登高望远画面：第 2 句念到这个词时登上最高层",
    },
    compareCue: { label: "三条视线对比的卡点词", type: "text", default: "比一比", maxLength: 6 },
  },
}

export default function StorkPoem(props: SceneInput) {
  return <Line {...props} />
}

/** What every picture is given. */
type Art = {
  k: string
  t: number
  dur: number
  /** The second of each character of the line. */
  times: number[]
  /** The second of the line's key moment. */
  beatT: number
  /** The second at which a word is spoken. */
  tagAt: (word?: string) => number
  props: SceneInput
}

/**
 * A time in seconds beyond the end of a scene of ordinary length: a tag whose word is not spoken
 * keeps a negative `p` and stays hidden.
 */
const NEVER = 99

function pictureOf(art: string) {
  // An unknown or empty value falls through to the sunset, so there is a picture in any case.
  if (art === "river") return RiverArt
  if (art === "far") return Far
  return art === "climb" ? Climb : Sunset
}

/** The first sentence is the line itself. */
function Line(props: SceneInput) {
  const { t, dur, chars, at } = cues(props)
  // The prefix comes from the scene's seed. Two scenes that are on the page together in a
  // cross-fade need different ones, or their gradients, masks and filters would be mixed up.
  const k = `sp${props.seed}`
  const { lines, py } = poemOf(props)
  // Rounded and limited to the lines that exist. With no lines at all the inner maximum gives 0
  // instead of -1, and the next line falls back to an empty list.
  const index = clamp(Math.round(num(props, "lineIndex")), 0, Math.max(0, lines.length - 1))
  const line = lines[index] ?? []
  const said = chars(0)
  // Characters beyond those narrated go on at 0.3 seconds each after the last known one. If three
  // are known and the last is at 1.2, the fourth gets 1.5 and the fifth 1.8. Without narration the
  // first is at 0.7.
  const times = line.map((_, i) => said[i] ?? (said.at(-1) ?? 0.4) + 0.3 * (i - said.length + 1))
  // The beat is limited to the line's length, so a beat of 6 in a line of five characters means
  // the last one. An empty line has no times and takes 1.
  const beatT = times[clamp(Math.round(num(props, "beat")), 0, line.length - 1)] ?? 1
  const tagAt = (word = "") => {
    // The word is first looked for in the line itself, whose character times are the ones the
    // brush uses. The test for an empty word is needed because every text starts with the empty
    // string.
    const found = line.findIndex((_, i) => word && line.slice(i).join("").startsWith(word))
    // Not found gives index -1, and `times[-1]` is undefined, so the whole narration is searched
    // next.
    return times[found] ?? at(word, NEVER)
  }
  const Picture = pictureOf(txt(props, "art"))
  // The climbing picture has panels from y 264 down, so its writing is smaller and higher: at size
  // 100 the plate with pinyin ends at 244. At the larger setting it would end near 304 and cover
  // their top.
  const place = Picture === Climb ? { cy: 172, size: 100, pySize: 32 } : { cy: 212, size: 128, pySize: 36 }
  return (
    <SceneRoot opacity={edgeFade(t, dur)}>
      <Svg>
        <WriteDefs k={k} />
        <Picture {...{ k, t, dur, times, beatT, tagAt, props }} />
        <Badge label={list(props, "lineLabels")[index]} index={index} count={lines.length} opacity={sm(t / 0.4)} />
        <WriteLine k={k} chars={line} py={py[index]} times={times} t={t} cx={960} {...place} fonts={props.fonts} />
      </Svg>
    </SceneRoot>
  )
}

function Badge({ label, index, count, opacity }: { label?: string; index: number; count: number; opacity: number }) {
  return (
    <g opacity={f3(opacity)}>
      <rect {...box(60, 52, 196, 64, 32)} {...pen(INK, 2, 0.2)} fill="rgba(250,246,232,.88)" />
      <text x={92} y={96} {...lettering(POEM_FONT, 38, SEAL)} textAnchor="start">
        {label}
      </text>
      {range(count).map(i => (
        <circle key={i} cx={78 + 30 * i} cy={142} r={9} fill={i <= index ? SEAL : "rgba(29,43,42,.25)"} />
      ))}
    </g>
  )
}

/** The label of one of the `tags`, which pops in when its word is spoken. */
function WordTag({ art, nth, ...place }: { art: Art; nth: number; x: number; y: number; to: Point }) {
  // A missing entry gives undefined, which `tagAt` reads as an empty word and `Tag` as no text, so
  // nothing is drawn.
  const word = list(art.props, "tags")[nth]
  return <Tag {...place} text={word} p={(art.t - art.tagAt(word)) / 0.4} fonts={art.props.fonts} />
}

// biome-ignore format: one shape a line
const SUNSET = {
  clouds: [[380, 420, 230, 8], [1600, 360, 260, -6], [900, 330, 160, 5]],
  river: [[960, 1120, 300], [1000, 1010, 190], [1080, 930, 110], [1150, 880, 50]],
  far: ridgePoints({ seed: "far-sunset", base: 720, amp: 210, freq: 0.9, peaks: [[420, 0.8, 220]] }),
  middle: ridgePoints({ seed: "mid-sunset", base: 880, amp: 340, freq: 0.7, step: 14, peaks: [[1150, 1.04, 150], [1560, 0.55, 200]] }),
  near: ridgePoints({ seed: "near-sunset", base: 1080, amp: 330, freq: 0.8, step: 14, peaks: [[160, 1, 260], [1840, 0.9, 220]] }),
}

/** The sun's course is laid out for a summit at y 560; noise raises the real one, and the course goes up with it. */
const SUN_LIFT = 560 - Math.min(...SUNSET.middle.map(([, y]) => y))

/** The sun touches the peak on the beat, and sinks behind it. */
function Sunset(art: Art) {
  const { k, t, dur, times, beatT } = art
  const t0 = times[0] ?? 0.4
  // The sunset is finished half a second before the scene ends, so the last frames hold still in
  // the cross-fade.
  const endT = dur - 0.5
  const warm = 0.12 + 0.78 * sm((t - t0 + 0.3) / (endT - t0))
  // Two eased moves that meet at 504 on the beat. With a radius of 62 the lower edge is then at
  // 566, just over the summit of 560. At 662 the upper edge is at 600, so the disc is fully behind
  // the peak. SUN_LIFT is subtracted where the sun is drawn.
  const sunY =
    t < beatT
      ? mix(400, 504, inOut3((t - t0 + 0.6) / (beatT - t0 + 0.6)))
      : mix(504, 662, inOut3((t - beatT) / Math.max(0.5, endT - beatT)))
  // The rays open after the first character and close again while the sun's centre goes from 560
  // to 620, that is, as it passes below the summit. A fan left on would shine out from behind the
  // mountain.
  const rays = sm((t - t0) / 1.2) * (1 - sm((sunY - 560) / 60))
  const reflection = 0.35 + 0.4 * warm * (1 - sm((sunY - 560) / 80))
  // Painting order makes the sunset: the sun comes after the far ridge and before the middle one,
  // so it sinks in front of the former and behind the latter.
  return (
    <g>
      <Sky k={k} warm={warm} horizon={760} />
      <Clouds k={k} t={t} items={SUNSET.clouds} color={hexMix("#ffffff", "#ffd9a0", warm)} opacity={0.75} />
      <Sun k={k} x={1150} y={sunY - SUN_LIFT} r={62} warm={warm} rays={rays} t={t} />
      <Ridge
        k={k}
        id="far"
        pts={SUNSET.far}
        base={760}
        top={hexMix("#8fbcbc", "#c9a27a", 0.6 * warm)}
        foot="#e8dcc0"
        rim={0.5 * warm}
        haze={0.25}
      />
      <Ridge
        k={k}
        id="middle"
        pts={SUNSET.middle}
        base={900}
        top={hexMix("#2f7f86", "#4a6f6a", 0.4 * warm)}
        foot={hexMix("#c7a35e", "#c98a4a", warm)}
        rim={0.3 + 0.7 * warm}
      />
      <Birds t={t} n={4} x0={420} y0={470} dx={60} speed={36} s={1.1} seed="sunset" opacity={0.75} />
      <River k={k} id="river" pts={SUNSET.river} flow={t} speed={60} lines={4} glint={warm} />
      <ellipse {...oval(1090, 960, 36 + 20 * warm, 8)} fill="#fff1c2" opacity={f3(reflection)} />
      <Ridge
        k={k}
        id="near"
        pts={SUNSET.near}
        base={1080}
        top={hexMix("#1f5e57", "#2c4f45", 0.4 * warm)}
        foot="#6f6a3a"
        rim={0.2 + 0.5 * warm}
      />
      <Trees x0={60} x1={700} y={1010} s={1.1} seed="sunset-trees" />
      <g opacity={f3(1 - sm((sunY - 580) / 50))}>
        <WordTag art={art} nth={0} x={1440} y={sunY - SUN_LIFT - 40} to={[1218, sunY - SUN_LIFT]} />
      </g>
      <WordTag art={art} nth={1} x={760} y={480} to={[1030, 600]} />
    </g>
  )
}

// biome-ignore format: one shape a line
const TO_THE_SEA = {
  clouds: [[900, 300, 220, 10], [1500, 380, 200, 7], [200, 420, 180, 6]],
  river: [[160, 1140, 420], [420, 960, 330], [820, 860, 230], [1000, 770, 150], [1090, 694, 90], [1250, 632, 46], [1440, 598, 24], [1560, 586, 14]],
  ridge: ridgePoints({ seed: "far-river", base: 600, amp: 120, freq: 0.8, x1: 1400, step: 14, peaks: [[300, 0.9, 200]], env: x => 1 - sm((x - 700) / 600) }),
}

/** The river unrolls, and reaches the sea on the beat. */
function RiverArt(art: Art) {
  const { k, t, dur, times, beatT } = art
  const t0 = times[0] ?? 0.4
  // Starts at 35 % and is complete on the beat. With the first character at 0.5 and the beat at
  // 1.5 it runs from 0.2 to 1.5. The floor of 0.6 seconds keeps the river from shooting out when
  // the beat is the first character.
  const reveal = 0.35 + 0.65 * out3((t - t0 + 0.3) / Math.max(0.6, beatT - t0 + 0.3))
  // The sea brightens from just before the beat, so it answers the arrival of the water.
  const sea = sm((t - beatT + 0.1) / 0.8)
  const push = sm(t / dur)
  return (
    <g transform={`${path`translate(${-60 * push} ${-20 * push})`} ${scaleAbout(1500, 580, 1 + 0.06 * push)}`}>
      <Sky k={k} warm={0.08} horizon={600} />
      <Sun k={k} x={420} y={300} r={46} rays={0.6} t={t} />
      <Clouds k={k} t={t} items={TO_THE_SEA.clouds} opacity={0.85} />
      <Gradient id={`${k}sea`} colors={[SEA, SEA, SEA]} offsets={[0, 0.3, 1]} opacities={[0, 1, 1]} towards={[1, 0]} />
      <rect {...box(900, 572, 1180, 36)} fill={`url(#${k}sea)`} opacity={f3(0.45 + 0.5 * sea)} />
      {range(7).map(i => (
        <path
          key={i}
          d={path`M${1120 + 120 * i + ((30 * t) % 60)} ${584 + 8 * (i % 3)} h50`}
          {...pen("#ffffff", 3, 0.6 * sea)}
          strokeLinecap="round"
        />
      ))}
      <Ridge k={k} id="far" pts={TO_THE_SEA.ridge} base={610} top="#7fb3b0" foot="#e5dcbf" haze={0.2} />
      <Plain k={k} top={598} />
      <Trees x0={60} x1={560} y={760} s={0.8} seed="river-a" n={10} />
      <Trees x0={1300} x1={1900} y={720} s={0.6} seed="river-b" n={12} />
      <River k={k} id="river" pts={TO_THE_SEA.river} reveal={reveal} flow={t} speed={140} lines={6} />
      <Boats t={t} reveal={reveal} />
      <Birds t={t} x0={500} y0={380} speed={45} seed="river" opacity={0.7} />
      <WordTag art={art} nth={0} x={560} y={690} to={[640, 900]} />
      <WordTag art={art} nth={1} x={1700} y={480} to={[1680, 584]} />
    </g>
  )
}

/** They sail down to the sea, smaller as they go. */
function Boats({ t, reveal }: { t: number; reveal: number }) {
  // The same points and the same 12 steps as in `River`, so the boats ride on the centreline that
  // is drawn.
  const centre = smooth(TO_THE_SEA.river, 12)
  return range(4).map(i => {
    // Four boats a quarter of the course apart, each taking 1 / 0.12, about 8.3 seconds, before it
    // starts again. The factor `reveal` holds them back to the part of the river that has
    // unrolled.
    const along = ((0.12 * t + i / 4) % 1) * reveal
    // A cross-fade draws the scene before its first frame, where `along` is negative.
    const place = clamp(along) * (centre.length - 1)
    // Stops at the last but one sample, because the mix below also reads the one after it.
    const sample = Math.min(centre.length - 2, Math.floor(place))
    const [x, y, width] = centre[sample].map((from, axis) => mix(from, centre[sample + 1][axis], place - sample))
    // The size follows the width of the water, within limits: at a width of 420 it is held at 1.3,
    // and at 14 it does not fall below 0.16, so a boat at sea remains visible.
    const scale = clamp(width / 170, 0.16, 1.3)
    // The opacity rises over the first sixth of the course, which hides the jump when a boat
    // returns from the sea to the near end.
    return (
      <g
        key={i}
        transform={`${path`translate(${x} ${y}) rotate(${3 * Math.sin(2 * t + i)})`} scale(${f3(scale)})`}
        opacity={f3(sm(6 * along))}
      >
        <path d="M-56 12 q14 8 28 0 t28 0 t28 0 t28 0" {...pen("#ffffff", 5, 0.8)} strokeLinecap="round" />
        <path d="M-44 -10 Q0 2 48 -14 L34 8 H-30 Z" fill="#7a5532" />
        <path d="M0 -6 V-92" {...pen("#5b4a32", 5)} />
        <path d="M4 -90 Q46 -56 40 -20 L4 -16 Z" {...pen(INK, 2, 0.4)} fill="#fffaf0" />
        <path d="M6 -66 L36 -58 M5 -42 L42 -38" {...pen("#b5402c", 2.5, 0.7)} />
      </g>
    )
  })
}

// biome-ignore format: one shape a line
const DISTANCE = {
  clouds: [[380, 300, 210, 9], [1250, 360, 240, -7], [760, 430, 150, 5]],
  farthest: ridgePoints({ seed: "far-c", base: 602, amp: 50, freq: 2.2 }),
  farther: ridgePoints({ seed: "far-b", base: 604, amp: 80, freq: 1.6 }),
  far: ridgePoints({ seed: "far-a", base: 606, amp: 120, freq: 1.1 }),
}

/** The screen height of a depth from 0 (the horizon) to 1 (the viewer's feet). */
const depth = (z: number) => 600 + 480 * z ** 2.2

/** The first three characters raise the distance signs; the last one opens the horizon. */
function Far({ k, t, dur, times, beatT, props }: Art) {
  const t0 = times[0] ?? 0.4
  const lastT = times.at(-1) ?? beatT + 0.6
  const horizon = out3((t - lastT + 0.1) / 0.9)
  // The gaze sets out 0.2 seconds before the first character and, when the line lasts half a
  // second or more, arrives 0.2 seconds before the last one, just ahead of the opening horizon.
  const gaze = out3((t - t0 + 0.2) / Math.max(0.5, lastT - t0))
  const marks = list(props, "marks")
  // Next to the face of the poet drawn below at (370, 1090) with size 240, whose head centre is at
  // y 898. Moving or scaling the poet means moving this point as well.
  const eye = [408, 894]
  // A point on its way from the eye to (x, y). At a gaze of 0 the whole cone collapses into the
  // eye, so it grows out of it.
  const towards = (x: number, y: number) => [mix(eye[0], x, gaze), mix(eye[1], y, gaze)]
  // The landscape zooms around (960, 600), which keeps the horizon in place. Cone, sight line,
  // poet and railing are outside that group, so the viewer's place stays fixed while the distance
  // comes nearer.
  return (
    <g>
      <g transform={scaleAbout(960, 600, 1 + 0.32 * inOut3((t - t0 + 0.2) / (dur - t0)))}>
        <Sky k={k} warm={0.18} horizon={600} />
        <Sun k={k} x={1560} y={250} r={44} rays={0.5} t={t} />
        <Clouds k={k} t={t} items={DISTANCE.clouds} />
        <Ridge
          k={k}
          id="c"
          pts={DISTANCE.farthest}
          base={610}
          top="#a7c6c2"
          foot="#efe4c6"
          haze={0.25}
          texture={false}
          opacity={horizon}
        />
        <Ridge
          k={k}
          id="b"
          pts={DISTANCE.farther}
          base={610}
          top="#8db8b4"
          foot="#e9dcbc"
          haze={0.15}
          texture={false}
          opacity={0.4 + 0.6 * horizon}
        />
        <Ridge k={k} id="a" pts={DISTANCE.far} base={610} top="#5f9c98" foot="#e2d3a8" haze={0.1} />
        <Plain k={k} top={604} />
        {range(17).map(i => (
          <path key={i} d={path`M${960 + 4 * (i - 8)} 606 L${960 + 260 * (i - 8)} 1120`} {...pen("#857c45", 2, 0.2)} />
        ))}
        {range(10).map(i => (
          <path key={i} d={path`M-60 ${depth((i + 1) / 10)} H1980`} {...pen("#857c45", 1.5 + 0.3 * i, 0.15)} />
        ))}
        <path d={path`M${960 - 1000 * horizon} 605 H${960 + 1000 * horizon}`} {...pen(GOLD, 5, 0.9 * horizon)} />
        {[0.62, 0.34, 0.12].map((z, i) => (
          <Sign
            key={z}
            z={z}
            side={i === 1 ? -1 : 1}
            text={marks[i]}
            p={(t - (times[i] ?? beatT) + 0.1) / 0.45}
            color={i === 2 ? SEAL : INK}
            glow={i === 2 ? 0.5 * horizon : 0}
          />
        ))}
        <Birds t={t} n={3} x0={700} y0={460} dx={60} speed={30} s={0.8} seed="far" opacity={0.6} />
      </g>
      <path d={`${through([eye, towards(560, 604), towards(1360, 604)])} Z`} fill="#fff1b8" opacity={f3(0.4 * gaze)} />
      <path d={through([eye, towards(960, 606)])} {...pen(SEAL, 5, 0.75)} {...sightDashes(t)} />
      <Poet x={370} y={1090} s={240} />
      <Balustrade />
    </g>
  )
}

/** The railing of the storey from which the poet looks out. */
function Balustrade() {
  return (
    <g>
      {range(13).map(i => (
        <rect key={i} {...box(160 * i - 14, 1020, 28, 60)} fill={PILLAR} />
      ))}
      <rect {...box(-20, 1012, 1960, 20)} fill={PILLAR} />
      <rect {...box(-20, 1012, 1960, 5)} fill={GOLD} opacity={0.8} />
    </g>
  )
}

type SignProps = { z: number; side: number; text?: string; p: number; color: string; glow: number }

function Sign({ z, side, text, p, color, glow }: SignProps) {
  // Nearer signs are larger: depth 0.62 gives a scale of about 1, and 0.12 gives about 0.6.
  const scale = 0.5 + 0.8 * z
  // The sign's origin is the foot of its post on the plain. Scaling around it makes the sign
  // spring up from the ground, and the distance from the middle shrinks with depth like the road
  // lines.
  const foot = path`translate(${960 + side * (60 + 330 * z ** 2 + 80 * scale)} ${depth(z)})`
  return (
    <g transform={`${foot} scale(${f3(scale * outBack(p))})`} opacity={f3(clamp(2 * p))}>
      {glow > 0 && <circle cy={-173} r={120} fill="#fff3b8" opacity={f3(glow)} />}
      <rect {...box(-6, -150, 12, 150)} fill="#7a5532" />
      <rect {...box(-90, -212, 180, 78, 10)} {...pen(SEAL, 4)} fill={PAPER} />
      <text y={-157} {...lettering(POEM_FONT, 52, color)}>
        {text}
      </text>
    </g>
  )
}

const GROUND = 890

/** The side view's height above the ground line: city wall, river, hill, flat land and far mountains. */
function terrain(x: number): number {
  // These borders are repeated as plain numbers in the drawing of the wall and the river and in
  // the targets of LOOKOUTS, so moving something here means moving it there too.
  if (x >= 370 && x <= 392) return 140
  if (x > 470 && x < 590) return -8
  // A squared cosine over 600 to 720: it is 100 high at 660 and runs out flat at both feet.
  if (x >= 600 && x <= 720) return 100 * Math.cos((((x - 660) / 60) * Math.PI) / 2) ** 2
  // The mountains rise between 890 and 950 and then stay at 200, since the clamp holds the angle
  // at a right angle. Everything else is level ground.
  return x >= 890 ? 200 * Math.sin((clamp((x - 890) / 60) * Math.PI) / 2) ** 1.5 : 0
}

/** Whether the ground at `x` can be seen from the eye (ex, ey). */
function visible(ex: number, ey: number, x: number): boolean {
  // Screen heights are used from here on, so a larger y is lower.
  const targetY = GROUND - terrain(x)
  // Samples every 4 units, leaving out both ends so that the target does not hide itself. The step
  // must stay smaller than the narrowest obstacle, the wall of 22, or the line could slip through
  // it.
  for (let s = ex + 6; s < x - 2; s += 4) {
    // The line of sight at `s` must not be below the surface; half a unit is allowed for rounding.
    // From the eye (300, 776) to the river at 580, the line is at 806.5 when it passes 370, while
    // the wall's top is at 750, so the river is hidden.
    if (mix(ey, targetY, (s - ex) / (x - ex)) > GROUND - terrain(s) + 0.5) return false
  }
  return true
}

const SIDE_PANEL = box(60, 264, 960, 656, 26)
const WINDOW_PANEL = box(1050, 264, 810, 656, 26)
/**
 * The eyes in LOOKOUTS are fixed numbers that match this tower: the second storey's middle is 890
 * - 0.445 × 560, about 641. A change of height, base or width factor leaves them behind.
 */
const SIDE_TOWER = { cx: 216, base: GROUND, h: 560, wf: 0.6 }
const groundAt = (x: number): Point => [x, GROUND - terrain(x)]
/** The land from the foot of the wall to the panel's edge. */
const LAND = range(327).map(i => groundAt(368 + 2 * i))

/** For each storey: the eye, the farthest spot of the lowland that it sees, and the colour of its line. */
const LOOKOUTS: { eye: Point; target: Point; color: string }[] = [
  { eye: [300, 776], target: [370, 782], color: "#2f5d8a" },
  { eye: [290, 641], target: groundAt(580), color: "#1f7a63" },
  { eye: [280, 517], target: groundAt(886), color: SEAL },
]

/** Between values given for the three storeys, at a level from 0 (the first) to 2 (the top). */
const atLevel = (level: number, [low, middle, high]: number[]) =>
  level < 1 ? mix(low, middle, level) : mix(middle, high, level - 1)

/** The second sentence climbs the tower: on the left its lines of sight, on the right what its window shows. */
function Climb({ k, t, times, props }: Art) {
  const { start, at } = cues(props)
  const floors = list(props, "floorLabels")
  // The climb begins with the second narrated sentence, or 0.6 seconds after the last character if
  // there is none.
  const firstT = start(1, (times.at(-1) ?? 0.4) + 0.6)
  const topT = at(txt(props, "climbCue"), firstT + 3)
  // Moving up takes 0.8 seconds around its moment, so the second storey must come at least that
  // long before the top or the two moves would overlap. Without a spoken floor name it lies
  // halfway: 3.5 for 2 and 5. A name heard at 4.6 is pulled to 4.2.
  const secondT = Math.min(at(floors[1], (firstT + topT) / 2), topT - 0.8)
  // The comparison waits until the top has been reached, even if its cue word is spoken earlier.
  const compareT = Math.max(at(txt(props, "compareCue"), topT + 2), topT + 0.8)
  // The sum of two moves from 0 to 1, so the level goes 0, 1, 2 and rests on whole numbers between
  // them. Each move is centred on its moment, at which the level is exactly halfway.
  const level = inOut3((t - secondT + 0.4) / 0.8) + inOut3((t - topT + 0.4) / 0.8)
  // The upper two looks open 0.3 seconds after their moment, when the climb is almost over, so the
  // line does not appear before the poet.
  const looks = [firstT, secondT + 0.3, topT + 0.3].map(time => out3((t - time) / 0.6))
  // Switches halfway up, since 0.5 rounds to 1. It is used as an index, and the level's range of 0
  // to 2 keeps it within the three storeys.
  const storey = Math.round(level)
  const sights = list(props, "seeLabels")
  const heading = { ...lettering(props.fonts.text, 34, INK), textAnchor: "start", y: 316 } as const
  return (
    <g>
      <Paper k={k} shade="#efe0bb" />
      <SideView {...{ k, t, level, looks }} compare={sm((t - compareT + 0.1) / 0.5)} />
      <text x={400} {...heading}>
        {txt(props, "sideTitle")}
      </text>
      <Legend words={list(props, "legend")} font={props.fonts.text} />
      {LOOKOUTS.map(({ color }, i) => (
        <g key={i} opacity={f3(looks[i])} transform={path`translate(${400 + 30 * (1 - looks[i])} ${500 - 62 * i})`}>
          <Tag x={70} y={0} size={28} text={floors[i]} color={PAPER} bg={color} border={color} fonts={props.fonts} />
          <text
            x={f1(102 + textWidth(floors[i] ?? "", 28) / 2)}
            y={11}
            {...lettering(props.fonts.text, 30, color)}
            textAnchor="start"
          >
            {sights[i]}
          </text>
        </g>
      ))}
      <rect {...WINDOW_PANEL} {...pen("#c9b48a", 3)} fill="#fffaf0" />
      <text x={1084} {...heading}>
        {txt(props, "windowTitle")}
      </text>
      <WindowView k={`${k}w`} t={t} level={level} />
      <Tag
        x={1750}
        y={304}
        size={28}
        text={floors[storey]}
        color={PAPER}
        bg={LOOKOUTS[storey].color}
        border={LOOKOUTS[storey].color}
        fonts={props.fonts}
      />
    </g>
  )
}

const SEEN = { ...pen("#f0a21f", 8), strokeLinecap: "round", strokeLinejoin: "round" } as const
const HIDDEN = { ...pen("#55666b", 4), strokeDasharray: "7 7" }

function Legend({ words, font }: { words: string[]; font: string }) {
  // The order fixes the meaning of the two words: the first names what is seen, the second what is
  // hidden.
  return [SEEN, HIDDEN].map((line, i) => (
    <g key={i} transform={`translate(836 ${298 + 34 * i})`}>
      <path d="M-14 0 h36" {...line} />
      <text x={36} y={9} fontFamily={font} fontSize={28} fontWeight={600} fill={INK_SOFT}>
        {words[i]}
      </text>
    </g>
  ))
}

/** The land cut into stretches that the eye sees, or does not. */
function stretchesFrom([ex, ey]: Point) {
  const stretches: { seen: boolean; points: Point[] }[] = []
  // The slice drops the first point, so the index `before` refers to the point just ahead of
  // `point` in the full list.
  LAND.slice(1).forEach((point, before) => {
    const seen = visible(ex, ey, point[0])
    // A new stretch starts with the previous point, so neighbours share it and no gap opens
    // between them. On the first pass there is no stretch yet, and undefined differs from either
    // answer.
    if (stretches.at(-1)?.seen !== seen) stretches.push({ seen, points: [LAND[before]] })
    stretches[stretches.length - 1].points.push(point)
  })
  return stretches
}

type SideViewProps = { k: string; t: number; level: number; looks: number[]; compare: number }

function SideView({ k, t, level, looks, compare }: SideViewProps) {
  // The moving eye, found separately for x and y between the three fixed ones. The stretches of
  // land are worked out from it afresh in each frame, so light and shadow slide along as the poet
  // climbs.
  const [x, y] = [0, 1].map(axis =>
    atLevel(
      level,
      LOOKOUTS.map(({ eye }) => eye[axis]),
    ),
  )
  // 1 on the storey itself and 0 from half a storey away. The lit storey therefore changes while
  // its light is out, and the sight lines fade across without two being strong at once.
  const nearness = (storey: number) => clamp(1 - 2 * Math.abs(level - storey))
  const storey = Math.round(level)
  return (
    <g>
      <clipPath id={`${k}side`}>
        <rect {...SIDE_PANEL} />
      </clipPath>
      <g clipPath={`url(#${k}side)`}>
        <Gradient id={`${k}air`} colors={["#e3f0f2", "#fdf6e0"]} />
        <rect {...SIDE_PANEL} fill={`url(#${k}air)`} />
        <SideLand k={k} />
        <Tower {...SIDE_TOWER} lit={storey + 1} litP={nearness(storey)} />
        <g opacity={f3(looks[0])}>
          {stretchesFrom([x, y]).map(({ seen, points }, i) => (
            <Stretch key={i} eye={[x, y]} seen={seen} points={points} />
          ))}
        </g>
        {LOOKOUTS.map(({ eye, target, color }, i) => {
          // The line grows from the eye to its target as the look opens.
          const tip = [mix(eye[0], target[0], looks[i]), mix(eye[1], target[1], looks[i])]
          // Outside the comparison only the line near the current level shows. `compare` then
          // raises the others to full strength, provided their own look has opened, and sets a
          // poet at each eye.
          return (
            <g key={i} opacity={f3(looks[i] * Math.max(nearness(i), compare))}>
              <path d={through([eye, tip])} {...pen(color, 5)} {...sightDashes(t)} />
              <circle cx={f1(tip[0])} cy={f1(tip[1])} r={9} {...pen(PAPER, 3)} fill={color} />
              <Poet x={eye[0] - 4} y={eye[1] + 45} s={56} opacity={compare} />
            </g>
          )
        })}
        <Poet x={x - 4} y={y + 45} s={56} />
      </g>
      <rect {...SIDE_PANEL} {...pen("#c9b48a", 3)} />
    </g>
  )
}

/** A seen stretch is lit from the eye; a hidden one lies in the shadow of what stands before it. */
function Stretch({ eye, seen, points }: { eye: Point; seen: boolean; points: Point[] }) {
  // Seen land is closed through the eye into a fan of light. Hidden land is closed on itself,
  // which fills the area between its profile and the straight line joining its ends.
  const line = through(points)
  return (
    <>
      <path
        d={seen ? `${through([eye, ...points])} Z` : `${line} Z`}
        fill={seen ? "#ffd766" : "#55666b"}
        opacity={seen ? 0.35 : 0.16}
      />
      <path d={line} {...(seen ? SEEN : HIDDEN)} />
    </>
  )
}

function SideLand({ k }: { k: string }) {
  return (
    <g>
      <Gradient id={`${k}land`} colors={["#2f7f86", "#5f9a78", "#8fa56a"]} span={[690, GROUND]} />
      <path d={`${through([[60, 920], [60, GROUND], ...LAND, [1020, 920]])} Z`} fill={`url(#${k}land)`} />
      <rect {...box(470, GROUND + 4, 120, 26)} fill={RIVER} />
      <path d={`M478 ${GROUND + 21} ${"q6.5 -6 13 0 t13 0 ".repeat(4)}`} {...pen(RIVER_LIGHT, 3)} />
      <Trees x0={745} x1={875} y={GROUND} s={0.6} seed="side" n={6} />
      <rect {...box(368, GROUND - 140, 26, 140)} fill="#9a9c94" />
      {range(9).map(i => (
        <path key={i} d={`M368 ${GROUND - 14 * (i + 1)} h26 m${i % 2 ? -9 : -17} 0 v14`} {...pen("#6f736e", 1.5)} />
      ))}
    </g>
  )
}

/** The window's opening; what it shows is drawn from its top left corner. */
const OPENING = box(1096, 356, 718, 518)
// biome-ignore format: one shape a line
const OUTSIDE = {
  mountains: ridgePoints({ seed: "window-far", base: 0, amp: 95, freq: 2.2, x1: 780, step: 10 }),
  hill: ridgePoints({ seed: "window-hill", base: 0, amp: 105, freq: 1.3, x1: 780, step: 10, peaks: [[230, 0.95, 150]] }),
  farRiver: [[800, 210, 70], [600, 150, 52], [500, 104, 30], [590, 58, 16], [500, 24, 8], [524, 1, 3]],
  nearRiver: [[-80, 52, 84], [200, 44, 88], [480, 54, 84], [800, 42, 80]],
}

/** The higher the eye, the lower the near things sink, and the more they uncover. */
function WindowView({ k, t, level }: { k: string; t: number; level: number }) {
  // Moves a whole layer down by the amount for the current level. The wall goes 110, 410, 500 in
  // an opening 518 high, so it all but leaves the view, while the far land rises from 250 to 170.
  // Halfway to the second storey the wall is at 260.
  const layer = (...heights: number[]) => path`translate(0 ${atLevel(level, heights)})`
  const warm = 0.15 + 0.25 * level
  return (
    <g>
      <clipPath id={`${k}view`}>
        <rect {...OPENING} />
      </clipPath>
      <g clipPath={`url(#${k}view)`}>
        <g transform={`translate(${OPENING.x} ${OPENING.y})`}>
          <Sky k={k} warm={warm} horizon={340} />
          <g transform={layer(250, 230, 170)}>
            <Sun k={k} x={520} y={-84} r={28} warm={warm} rays={level / 2} t={t} />
            <Ridge
              k={k}
              id="far"
              pts={OUTSIDE.mountains}
              base={10}
              top="#7fb3b4"
              foot="#ece0c2"
              rim={warm}
              texture={false}
            />
            <Gradient id={`${k}fields`} colors={["#ead9a6", "#a9ad68"]} />
            <rect {...box(0, 0, OPENING.width, 240)} fill={`url(#${k}fields)`} />
            <River k={k} id="far-river" pts={OUTSIDE.farRiver} flow={t} speed={30} lines={2} glint={1} />
            <Trees x0={30} x1={440} y={40} s={0.35} seed="window-a" n={14} />
            <Trees x0={90} x1={400} y={92} s={0.6} seed="window-b" n={8} />
          </g>
          <Birds t={t} n={3} x0={-40} y0={30} dx={50} speed={22} s={0.8} seed="window" />
          <g transform={layer(270, 285, 385)}>
            <Ridge k={k} id="hill" pts={OUTSIDE.hill} base={20} top="#2f7f76" foot="#b3ae6c" rim={0.5} />
            <Trees x0={20} x1={700} y={4} s={0.8} seed="window-c" n={13} />
            <River k={k} id="river" pts={OUTSIDE.nearRiver} flow={t} speed={70} lines={4} />
          </g>
          <g transform={layer(110, 410, 500)}>
            <CityWall />
          </g>
        </g>
      </g>
      <WindowFrame />
    </g>
  )
}

/** Hangs from its battlements at y 0. */
function CityWall() {
  // Odd rows start half a block later, 45 of 90 units, which gives the bond of a masonry wall.
  const joints = (row: number) =>
    range(9)
      .map(i => `M${90 * i + 45 * (row % 2)} ${40 * row} v40`)
      .join(" ")
  return (
    <g fill="#9a9c94">
      {range(7).map(i => (
        <rect key={i} {...box(112 * i - 14, -30, 74, 32, 3)} />
      ))}
      <rect {...box(0, 0, OPENING.width, 440)} />
      <rect {...box(0, 0, OPENING.width, 8)} fill="#b9bab0" />
      {range(11).map(row => (
        <path key={row} d={`M0 ${40 * row + 40} H${OPENING.width} ${joints(row)}`} {...pen("#6f736e", 2, 0.6)} />
      ))}
    </g>
  )
}

function WindowFrame() {
  const { x, y, width } = OPENING
  // Drawn for the left corner and mirrored for the right one. The frame's broad stroke is painted
  // afterwards and covers the ends of the fret and the cut edge of the view.
  const fret = "M0 84 H28 V28 H84 V0 M0 56 H56 V0"
  return (
    <g>
      <path d={fret} transform={`translate(${x} ${y})`} {...pen(PILLAR, 6)} />
      <path d={fret} transform={`translate(${x + width} ${y}) scale(-1 1)`} {...pen(PILLAR, 6)} />
      <rect {...OPENING} {...pen(PILLAR, 22)} strokeLinejoin="round" />
      <rect {...OPENING} {...pen(GOLD, 2, 0.8)} />
    </g>
  )
}
