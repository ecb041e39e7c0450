// A title card: one stamped line with an amber word, and a rule that opens under it.

export const meta = {
  title: "标题卡",
  description: "一句话一个词一个词盖在纸上，下面展开一道琥珀色的线。",
  params: {
    text: {
      label: "标题",
      type: "text",
      default: "一周的研究 *摊在* 一页纸上",
      maxLength: 60,
      help: "空格分词，用星号包住的词是强调色",
      locales: { en: { label: "Title", help: "Asterisks around a word give it the accent colour" } },
    },
    sub: { label: "副标题", type: "text", default: "", maxLength: 40, locales: { en: { label: "Sub-line" } } },
    subDigits: {
      label: "副标题前滚动的数字",
      type: "text",
      default: "",
      maxLength: 10,
      locales: { en: { label: "Digits that roll before it" } },
    },
    fontSize: { label: "字号", type: "number", default: 128, min: 40, max: 220, locales: { en: { label: "Size" } } },
    f0: "这一幕在影片里的起始帧（每秒 30 帧）；由分镜设置",
  },
}

// kit
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Results stay within 0 to 1, so fades built on it can run past their time range without giving an
 * invalid opacity.
 */
const clamp01 = (v: number) => Math.min(1, Math.max(0, v))
const lerp = (a: number, b: number, t: number) => a + (b - a) * t

// Time

type Ease = (t: number) => number

/** The timing function cubic-bezier(x1, y1, x2, y2). */
function bez(x1: number, y1: number, x2: number, y2: number): Ease {
  // One coordinate of the curve at parameter u, with the end points fixed at 0 and 1. The same
  // formula serves x (given x1, x2) and y (given y1, y2).
  const at = (a: number, b: number, u: number) => 3 * a * u * (1 - u) ** 2 + 3 * b * u ** 2 * (1 - u) + u ** 3
  return t => {
    // The ends are returned exactly rather than approximated by the search below, so an eased
    // motion starts at exactly 0 and rests at exactly 1.
    if (t <= 0 || t >= 1) return clamp01(t)
    let [low, high] = [0, 1]
    // The input t is an x on the curve, so the matching u has to be searched for. Bisection works
    // because x never falls as u grows while x1 and x2 lie within 0 to 1. Twenty halvings leave a
    // gap of about one millionth.
    for (let step = 0; step < 20; step++) {
      const middle = (low + high) / 2
      if (at(x1, x2, middle) < t) low = middle
      else high = middle
    }
    return at(y1, y2, (low + high) / 2)
  }
}

/**
 * Shared curves, built once when the module loads. settle and fly have a first y above 1, so they
 * overshoot before coming back: settle gives about 1.06 at u = 0.5. Don't feed them to values that
 * must not exceed their end.
 */
const E = {
  push: /* @__PURE__ */ bez(0.5, 0, 0.25, 1),
  roll: /* @__PURE__ */ bez(0.2, 0.7, 0.2, 1),
  settle: /* @__PURE__ */ bez(0.3, 1.5, 0.5, 1),
  fly: /* @__PURE__ */ bez(0.2, 1.2, 0.4, 1),
  word: /* @__PURE__ */ bez(0.2, 0.8, 0.2, 1),
  soft: /* @__PURE__ */ bez(0.4, 0, 0.6, 1),
  // Both halves give 0.5 at t = 0.5, so there is no jump where they meet.
  inOutQuad: (t: number) => (t < 0.5 ? 2 * t * t : 1 - (2 - 2 * t) ** 2 / 2),
  outCubic: (t: number) => 1 - (1 - t) ** 3,
}

/** Through the points of a rising list, and no further than its ends. */
function interp(value: number, points: readonly number[], results: readonly number[], ease?: Ease): number {
  // Besides holding the first result, this ensures that the index found below is at least 1, which
  // makes next - 1 a valid index.
  if (value <= points[0]) return results[0]
  const next = points.findIndex(point => value <= point)
  // No point reaches the value, so it lies past the end and the last result holds.
  if (next < 0) return results[results.length - 1]
  const t = (value - points[next - 1]) / (points[next] - points[next - 1] || 1)
  // The easing applies to each segment separately, not to the whole list. For example, 7 in [0, 4,
  // 10] with results [0, 0.85, 0] is halfway through the second segment and gives 0.425 without
  // easing.
  return lerp(results[next - 1], results[next], ease ? ease(t) : t)
}

/** The frame of the film; `frame` is the scene's. */
const globalFrame = ({ params, frame }: SceneInput) => (Number(params.f0) || 0) + frame

// Params

const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

function kitDefault(key: string): unknown {
  const declared = (meta.params as Record<string, unknown>)[key]
  // A parameter declared as a bare string, such as f0, has no default and yields undefined, as
  // does an undeclared key.
  return isPlain(declared) ? declared.default : undefined
}

function str({ params }: SceneInput, key: string, fallback = String(kitDefault(key) ?? "")): string {
  // An empty string counts as a given value and is kept; only a missing or non-string parameter
  // takes the fallback.
  return typeof params[key] === "string" ? params[key] : fallback
}

function listOf({ params }: SceneInput, key: string): unknown[] {
  const value = Array.isArray(params[key]) ? params[key] : kitDefault(key)
  return Array.isArray(value) ? value : []
}

const PROJECT_KEYS = ["title", "desc", "owner", "client", "field", "tags", "age"] as const
type Project = Record<Exclude<(typeof PROJECT_KEYS)[number], "tags">, string> & { tags: string[] }

function fieldOf(record: unknown, key: string): string {
  const value = isPlain(record) ? record[key] : undefined
  // Numbers are accepted as well as strings, so an age of 3 becomes "3". Anything else, including
  // an array, becomes an empty string.
  return typeof value === "string" || typeof value === "number" ? String(value) : ""
}

/** The texts of the app that the film shows. */
function kitText(props: SceneInput) {
  const given = isPlain(props.params.ui) ? props.params.ui : {}
  const ui = (name: string) => (typeof given[name] === "string" ? given[name] : String(kitDefault(`ui.${name}`) ?? ""))
  const list = (name: string): string[] => {
    const value = Array.isArray(given[name]) ? given[name] : kitDefault(`ui.${name}`)
    return Array.isArray(value) ? value.map(String) : []
  }
  const projects = listOf(props, "projects").map(entry => {
    const texts = Object.fromEntries(PROJECT_KEYS.map(key => [key, fieldOf(entry, key)])) as Record<string, string>
    // Tags arrive as one string split at the middle dot. "a · b ·" gives "a", "b" and an empty
    // piece, which the filter on the next line drops, so no tags means an empty list.
    const tags = texts.tags.split("·").map(tag => tag.trim())
    return { ...texts, tags: tags.filter(Boolean) } as Project
  })
  return {
    ui,
    list,
    projects,
    logo: ui("logo"),
    brand: ui("brand"),
    nav: list("nav"),
    demo: ui("demo"),
    live: ui("live"),
    members: list("members"),
    search: ui("search"),
    filter: ui("filter"),
    all: ui("all"),
    stats: ui("stats"),
    count: (n: number) => ui("count").replace("{n}", () => String(n)),
    sections: list("sections"),
    owner: ui("owner"),
    client: ui("client"),
    questions: ui("questions"),
    experiments: ui("experiments"),
    papers: ui("papers"),
  }
}

// Colours and faces

const HEX = /^#[0-9a-f]{6}$/i
/**
 * Reads the pairs at positions 1, 3 and 5, so the colour must have the form #rrggbb. A three-digit
 * colour would give NaN.
 */
const channels = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

function mixHex(a: string, b: string, t: number): string {
  const to = channels(b)
  // Each channel moves from a towards b by t: black and white at 0.5 give 127.5, rounded to 128,
  // hence #808080. The padding below keeps small channels at two digits, so 5 becomes "05".
  const mixed = channels(a).map((value, i) => Math.round(lerp(value, to[i], t)))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

const rgba = (color: string, alpha: number) => `rgba(${channels(color).join()},${alpha})`

function palette(props: SceneInput) {
  const { theme } = props
  // Only six-digit hex passes, because the mixing below can read nothing else. Each colour falls
  // back on its own, so one unusable theme value leaves the others in force.
  const themed = (color: string | undefined, fallback: string) => (color && HEX.test(color) ? color : fallback)
  const paper = themed(theme?.background, "#f2eee6")
  const ink = themed(theme?.text, "#13110f")
  const amber = themed(theme?.accent, "#955905")
  return {
    tx: kitText(props),
    paper,
    ink,
    amber,
    muted: themed(theme?.muted, "#65635f"),
    page: mixHex(paper, "#ffffff", 0.42),
    card: mixHex(paper, "#ffffff", 0.72),
    field: mixHex(paper, "#ffffff", 0.85),
    line: mixHex(paper, ink, 0.12),
    faint: mixHex(paper, ink, 0.06),
    amberSoft: mixHex(paper, amber, 0.18),
    amberLite: mixHex(amber, "#ffffff", 0.25),
  }
}

/**
 * A single match anywhere in a text is enough to count. The pattern has no g flag, so repeated
 * test calls carry no state between them.
 */
const CJK = /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/
const SANS = '"Inter", "PingFang SC", "Noto Sans CJK SC", "Microsoft YaHei", system-ui, sans-serif'
const MONO = '"JetBrains Mono", Menlo, Consolas, "DejaVu Sans Mono", "Noto Sans CJK SC", monospace'
const SERIF = '"Source Han Serif SC", "Songti SC", "Noto Serif CJK SC", "SimSun", Georgia, serif'
const LATIN_SERIF = 'Georgia, "Noto Serif", "Times New Roman", serif'
const accentFont = (text: string) => (CJK.test(text) ? SERIF : LATIN_SERIF)

// The frame

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }

function Stage({ props, bg, children }: { props: SceneInput; bg: string; children: ReactNode }) {
  // The smaller ratio fits the whole 1920 by 1080 frame inside the output. In a 1080 by 1920
  // portrait it is 0.5625, giving a picture 607.5 high, centred 656.25 from the top, with bg
  // filling the rest.
  const fit = Math.min(props.width / 1920, props.height / 1080)
  // The offsets are in output pixels, so the translation precedes the scale, and they assume the
  // top left transform origin set below.
  const place = `translate(${(props.width - 1920 * fit) / 2}px, ${(props.height - 1080 * fit) / 2}px) scale(${fit})`
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: bg }}>
      <div style={{ ...FULL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

/** Warm light that swells before a cut and sinks after it. Both scenes draw their half. */
function Flash({ g, cuts }: { g: number; cuts: readonly number[] }) {
  // Each cut lights ten frames: for 275 the glow starts at 270, peaks at 0.85 on 274 and is gone
  // at 280. g must therefore be the film's frame, not the scene's. The leading 0 covers an empty
  // list.
  const opacity = Math.max(0, ...cuts.map(cut => interp(g - (cut - 5), [0, 4, 10], [0, 0.85, 0])))
  if (opacity <= 0.002) return null
  const light = "rgba(255,248,232,.98), rgba(255,240,212,.5) 55%, rgba(255,236,200,0) 80%"
  return <div style={{ ...FULL, opacity, background: `radial-gradient(ellipse at 50% 45%, ${light})` }} />
}

/**
 * f and delay count scene frames; size is the font size in pixels.
 */
type DigitRollProps = { value: string; f: number; delay?: number; size?: number; color: string }

/** Each digit runs once through all ten before it stops. */
function DigitRoll({ value, f, delay = 0, size = 30, color }: DigitRollProps) {
  // This one height sizes the visible window, the cells and the travel of the strip, so they must
  // change together for a digit to stop squarely in view.
  const line = 1.15 * size
  const type = { fontFamily: MONO, fontSize: size, lineHeight: `${line}px`, fontVariantNumeric: "tabular-nums" }
  return (
    <span style={{ display: "inline-flex", height: line, overflow: "hidden", color, whiteSpace: "pre", ...type }}>
      {[...value].map((character, k) => {
        // Separators such as commas stand still but still take an index, so they lengthen the
        // stagger of the digits after them.
        if (!/[0-9]/.test(character)) return <span key={k}>{character}</span>
        // Each digit rolls for 22 frames, starting 4 frames later per position. Its strip holds 0
        // to 9 twice and stops at cell 10 + digit, so a 7 passes one full set and lands on cell
        // 17.
        const t = interp(f, [delay + 4 * k, delay + 4 * k + 22], [0, 1], E.roll)
        return (
          <span key={k} style={{ transform: `translateY(${-(10 + Number(character)) * t * line}px)` }}>
            {Array.from({ length: 20 }, (_, digit) => (
              <span key={digit} style={{ display: "block", height: line }}>
                {digit % 10}
              </span>
            ))}
          </span>
        )
      })}
    </span>
  )
}
// end of kit

const parseWords = (text: string) =>
  text
    .split(/\s+/)
    .filter(Boolean)
    .map(word => {
      // Asterisks must enclose one whole word, since the text is already split at spaces. "*two
      // words*" becomes "*two" and "words*", which match nothing and keep their asterisks.
      const accent = /^\*(.+)\*$/.exec(word)?.[1]
      return { text: accent ?? word, accent: accent !== undefined }
    })

/**
 * The entrance and the closing fade run on the scene's own frame, while the flash uses the film's
 * frame, which depends on f0. Moving the scene in the film means changing f0 too, or the light
 * misses the cut.
 */
export default function TitleCard(props: SceneInput) {
  const f = props.frame
  const P = palette(props)
  const text = str(props, "text")
  // The digits are drawn only inside the sub-line, so they stay hidden while sub is empty.
  const [sub, digits] = [str(props, "sub"), str(props, "subDigits")]
  const size = Number(props.params.fontSize) || 128
  // The card fades over its last 8 frames: full opacity until end - 8, and 0.125 on the final
  // frame, end - 1.
  const end = props.durationInFrames
  const rule = bez(0.3, 0, 0.2, 1)
  const light = mixHex(P.paper, "#ffffff", 0.7)
  const glow = `radial-gradient(ellipse 550px 375px at 50% 42%, ${rgba(light, 0.85)}, ${rgba(light, 0)} 65%)`
  return (
    <Stage props={props} bg={P.paper}>
      <div
        style={{
          ...FULL,
          display: "flex",
          flexDirection: "column",
          alignItems: "center",
          justifyContent: "center",
          background: glow,
          opacity: clamp01((end - f) / 8),
        }}
      >
        <div
          style={{
            display: "flex",
            flexWrap: "wrap",
            justifyContent: "center",
            columnGap: CJK.test(text) ? "0.12em" : "0.26em",
            maxWidth: 1560,
            fontSize: size,
            lineHeight: 1.18,
            letterSpacing: "0.01em",
          }}
        >
          {parseWords(text).map((word, k) => {
            // Each word lands over 9 frames and starts 4 after the one before, so neighbours
            // overlap. The third word runs from frame 12 to 21, while the rule opens from 16 to
            // 34. As t rises, the word sharpens and shrinks from 1.28 to its normal size.
            const t = interp(f, [4 + 4 * k, 13 + 4 * k], [0, 1], E.word)
            // The face is chosen per word, so a mixed title can show both serif stacks, whereas
            // the column gap above is chosen once from the whole text.
            const plain = CJK.test(word.text) ? SERIF : LATIN_SERIF
            return (
              <span
                key={k}
                style={{
                  color: word.accent ? P.amber : P.ink,
                  fontFamily: word.accent ? accentFont(word.text) : plain,
                  fontWeight: word.accent ? 600 : 700,
                  whiteSpace: "pre",
                  opacity: t,
                  filter: t < 0.99 ? `blur(${7 * (1 - t)}px)` : undefined,
                  transform: `scale(${1.28 - 0.28 * t})`,
                }}
              >
                {word.text}
              </span>
            )
          })}
        </div>
        <div
          style={{
            flex: "none",
            width: 220,
            height: 6,
            marginTop: 40,
            borderRadius: 3,
            background: P.amber,
            transform: `scaleX(${interp(f, [16, 34], [0, 1], rule)})`,
          }}
        />
        {sub && (
          <div
            style={{
              display: "flex",
              alignItems: "baseline",
              gap: "0.4em",
              marginTop: 34,
              color: P.muted,
              fontFamily: MONO,
              fontSize: 28,
              letterSpacing: "0.12em",
              opacity: clamp01((f - 10) / 12),
            }}
          >
            {digits && <DigitRoll value={digits} f={f} delay={12} size={34} color={P.amber} />}
            <span style={{ fontFamily: SANS }}>{sub}</span>
          </div>
        )}
      </div>
      <Flash g={globalFrame(props)} cuts={[275, 465, 620, 775]} />
    </Stage>
  )
}
