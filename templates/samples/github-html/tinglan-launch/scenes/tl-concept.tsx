// Concept: the accent word of a headline decodes, then the camera pans to a line that is typed with the music.

export const meta = {
  title: "三 · 一句话的主意",
  description: "标题里的重点词从乱码变成真字，镜头横移到搜索框，一句话随音符打出来。",
  params: {
    lead: {
      label: "标题前半句",
      type: "text",
      default: "会上说的话，",
      maxLength: 24,
      locales: { en: { label: "Headline" } },
    },
    accent: {
      label: "解码的重点词",
      type: "text",
      default: "自动成文",
      maxLength: 16,
      locales: { en: { label: "Word that decodes" } },
    },
    typed: {
      label: "打出来的一行",
      type: "text",
      default: "录音 → 纪要 → 有人去做",
      maxLength: 24,
      help: "箭头会用强调色",
      locales: { en: { label: "Typed line", help: "Arrows take the accent colour" } },
    },
  },
}

// kit
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * A beat lasts about 0.484 s and a bar about 1.935 s. The pan starts at bar 1.5 (≈ 2.90 s) and the
 * typing at bar 2 (≈ 3.87 s); the decoding is timed in plain seconds and does not follow the
 * tempo.
 */
const BPM = 124
const BEAT = 60 / BPM
const BAR = 4 * BEAT
const W = 1920
const H = 1080

/** The scene's second and length, and how many beats of the whole film have passed. */
function clock({ params, frame, fps, durationInFrames }: SceneInput) {
  const beat = ((Number(params.f0) || 0) + frame) / fps / BEAT
  return { t: frame / fps, dur: durationInFrames / fps, beat }
}

// Easings

type Ease = (p: number) => number
/**
 * A cubic: half the time gives 0.875. It is gentler than p3o, which has reached 0.9375 by then.
 */
const p2o: Ease = p => 1 - (1 - p) ** 3
const p3o: Ease = p => 1 - (1 - p) ** 4
const p3io: Ease = p => (p < 0.5 ? 8 * p ** 4 : 1 - (2 - 2 * p) ** 4 / 2)

/**
 * Holds a progress at 0 before its cue and at 1 after it, which the easings rely on.
 */
const clamp01 = (v: number) => Math.min(1, Math.max(0, v))

/** Irregular, but the same for the same integer: at least 0 and below 1. */
function hash(n: number): number {
  // Math.imul keeps the products in 32 bits; a plain multiplication would lose low bits to
  // rounding and mix them less well.
  let x = Math.imul(n ^ 0x9e3779b9, 0x85ebca6b)
  x = Math.imul(x ^ (x >>> 13), 0xc2b2ae35)
  x ^= x >>> 16
  // The shift by 0 makes the number unsigned. Without it, half the results would be negative and
  // decoded would look up characters at negative indexes.
  return (x >>> 0) / 2 ** 32
}

// Params

function defaultOf(key: string): unknown {
  // The wider type allows a lookup by any string; an undeclared key gives undefined, and txt then
  // returns an empty string.
  const declared: Record<string, { default?: unknown }> = meta.params
  return declared[key]?.default
}

function txt({ params }: SceneInput, key: string): string {
  // An empty string counts as a given value and stays empty; only a non-string takes the default.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

// Texts

const CJK_RE = /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/

/** In font sizes; the first class that matches holds. */
const WIDTHS: [RegExp, number][] = [
  [/[\u3000-\u9fff\uff00-\uffef]/, 1],
  [/ /, 0.28],
  [/[mwMW]/, 0.84],
  [/[A-Z0-9]/, 0.64],
  [/[il.,'’:;!|·]/, 0.28],
]

/** Estimated, never measured: the layout is the same on every machine. */
function textWidth(text: string, size: number, spacing = 0): number {
  // Characters outside the classes, the arrow among them, count as 0.54 of the size. At size 104
  // with spacing 2 a full-width character is 106 wide and an arrow about 58.
  const factor = (character: string) => WIDTHS.find(([members]) => members.test(character))?.[1] ?? 0.54
  return [...text].reduce((width, character) => width + spacing + size * factor(character), 0)
}

/** The size at which a line has room. */
const fitted = (text: string, size: number, width: number, spacing = 0) =>
  Math.min(size, (size * width) / Math.max(1, textWidth(text, size, spacing)))

// Colours and pieces

function palette({ theme }: SceneInput) {
  // Six-digit hex is required because the scene appends two alpha digits to accent for its glow; a
  // short hex or a colour name would make that gradient invalid.
  const themed = (color: string | undefined, fallback: string) =>
    color && /^#[0-9a-f]{6}$/i.test(color) ? color : fallback
  return {
    bg: themed(theme?.background, "#070A14"),
    ink: themed(theme?.text, "#F8FAFC"),
    mute: themed(theme?.muted, "#94A3B8"),
    accent: themed(theme?.accent, "#18D9E8"),
    green: "#22C55E",
    lime: "#7BEA5A",
    purple: "#A78BFA",
    violet: "#7C3AED",
    gold: "#EDCB50",
    red: "#EF4444",
  }
}

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A box of 1920 × 1080, scaled into the middle of the frame. */
function Stage({ props, background, children }: { props: SceneInput; background?: string; children: ReactNode }) {
  const { width, height, fonts } = props
  const { bg, ink } = palette(props)
  // Taking the smaller ratio fits the whole box into the frame. The rest is split evenly on both
  // sides and shows the background.
  const k = Math.min(width / W, height / H)
  return (
    <div
      style={{
        position: "absolute",
        left: 0,
        top: 0,
        width,
        height,
        overflow: "hidden",
        background: background ?? bg,
        color: ink,
        fontFamily: fonts.text,
        WebkitFontSmoothing: "antialiased",
      }}
    >
      <div
        style={{
          ...FULL,
          left: (width - W * k) / 2,
          top: (height - H * k) / 2,
          transform: `scale(${k})`,
          transformOrigin: "0 0",
        }}
      >
        {children}
      </div>
    </div>
  )
}

function Vignette() {
  // Clear up to 48% of the way out, then darkening towards the edges. It has to come after the
  // other layers to shade them.
  return <div style={{ ...FULL, background: "radial-gradient(ellipse at center, transparent 48%, rgba(0,0,0,.55))" }} />
}
// end of kit

const GLYPHS = "听说记写问答时会议音声文字句段落件事办理清单题目"
const GLYPHS_LATIN = "abcdefghkmnoprstuvxyz"
/**
 * The typed line is drawn at this size and cursorX is estimated with it, so the view can follow
 * the caret only while both use the same value.
 */
const SIZE = 104

/** Character i settles in its turn; until then it changes 30 times a second. */
function decoded(accent: string, t: number): string {
  // One CJK character in the word is enough to choose the CJK pool, whose glyphs are as wide as
  // the characters they stand in for.
  const pool = [...(CJK_RE.test(accent) ? GLYPHS : GLYPHS_LATIN)]
  // Counted from seconds and not from frames, so the flicker is no faster in a film with a higher
  // frame rate.
  const f = Math.floor(30 * t)
  return [...accent]
    .map((character, i) => {
      // Blanks hold the places until the decoding starts at 0.48 s.
      if (t < 0.48) return " "
      // The first character settles at 0.70 s and the fourth at 1.36 s. The hash takes both the
      // tick and the place, so a glyph changes over time and along the word, yet a given frame
      // always shows the same ones.
      return t >= 0.48 + 0.22 * (i + 1) ? character : pool[Math.floor(hash(31 * f + 7 * i) * pool.length)]
    })
    .join("")
}

/**
 * Two boards lie side by side in a layer twice the stage's width: the headline on the left, the
 * bar on the right. The headline rises and decodes, pan slides the layer by one stage width, and
 * then the line is typed. All of it follows from t alone, so frames can be rendered in any order.
 */
export default function Concept(props: SceneInput) {
  const { t } = clock(props)
  const C = palette(props)
  const [lead, accent, typed] = ["lead", "accent", "typed"].map(key => txt(props, key))
  const rise = p3o(clamp01(t / 0.7))
  // Starts when the last character of decoded has settled, so 0.48 and 0.22 must match the values
  // there. Four characters give 1.36 s, and the glow is full at 1.66 s. Above 0, the word also
  // changes from the monospace font and the accent colour to the text font and lime.
  const settled = clamp01((t - (0.48 + 0.22 * [...accent].length)) / 0.3)
  // Takes 0.7 s and ends at about 3.60 s, so the view is at rest before the first character
  // appears at 3.87 s.
  const pan = p3io(clamp01((t - 1.5 * BAR) / 0.7))
  const characters = [...typed]
  // A quarter of a beat, about 0.121 s for each character.
  const step = BEAT / 4
  // The + 1 shows the first character exactly on bar 2 and not one step later. The default line
  // has 14 characters, so the last one appears 13 steps on, at about 5.44 s.
  const count = t < 2 * BAR ? 0 : Math.min(characters.length, Math.floor((t - 2 * BAR) / step) + 1)
  const shown = characters.slice(0, count).join("")
  // 170 is the bar's left edge and 56 its inner padding, both repeated in the styles below; they
  // must change together.
  const cursorX = 170 + 56 + textWidth(shown, SIZE, 2)
  // Once the caret passes 0.66 * 1920 ≈ 1267, the layer moves left by the excess and the caret
  // stays near that place. The default line ends at about 1315, a shift of some 48. A short line
  // gives 0 and moves nothing.
  const follow = Math.max(0, cursorX - 0.66 * W)
  // The bar's glow starts one step after the last character appears, so that character gets its
  // full length first. An empty line counts as complete from the start, and its glow begins at bar
  // 2.
  const done = count === characters.length ? p2o(clamp01((t - (2 * BAR + characters.length * step)) / 0.4)) : 0
  const isTyping = count > 0 && count < characters.length
  // Steady while typing. Before and after, it changes state 2.4 times a second, so it is on for
  // about 0.42 s and off for as long.
  const isCaretOn = isTyping || Math.floor(2.4 * t) % 2 === 0
  const glows = [
    `radial-gradient(ellipse at 30% 45%, ${C.accent}21, transparent 55%)`,
    `radial-gradient(ellipse at 80% 60%, ${C.lime}1a, transparent 55%)`,
  ]
  // The lead and the accent are fitted as one line. Ten full-width characters need 1060 and keep
  // size 104; sixteen would need 1696 and shrink to about 97.
  const headline = Math.min(104, fitted(`${lead}${accent}`, 104, 1580, 2))
  // The glow moves by only 120 while the boards move by 1920, which makes it look far away. Its
  // box reaches 180 past the right edge, so that shift never uncovers the edge.
  return (
    <Stage props={props} background="linear-gradient(135deg, #171C22, #0C2A2E 55%, #0D2415)">
      <div
        style={{
          position: "absolute",
          inset: "-60px -180px -60px -60px",
          background: glows.join(),
          transform: `translateX(${-120 * pan}px)`,
        }}
      />
      <div style={{ ...FULL, width: 2 * W, transform: `translateX(${-W * pan - follow * pan}px)` }}>
        <div style={{ ...FULL, opacity: 1 - 0.6 * pan, transform: `translateX(${-260 * pan}px)` }}>
          <div
            style={{
              position: "absolute",
              left: 150,
              top: 470 + 40 * (1 - rise),
              display: "flex",
              gap: 18,
              whiteSpace: "pre",
              fontSize: headline,
              fontWeight: 800,
              letterSpacing: 2,
              lineHeight: 1.3,
              opacity: rise,
            }}
          >
            <span>{lead}</span>
            <span
              style={
                settled > 0
                  ? { color: C.lime, textShadow: `0 0 ${30 * settled}px ${C.lime}` }
                  : { color: C.accent, fontFamily: "ui-monospace, Menlo, 'DejaVu Sans Mono', monospace" }
              }
            >
              {decoded(accent, t)}
            </span>
          </div>
        </div>
        <div style={{ ...FULL, left: W, transform: `scale(${0.92 + 0.08 * pan})`, transformOrigin: "30% 50%" }}>
          <div
            style={{
              position: "absolute",
              left: 170,
              top: (H - 184) / 2,
              minWidth: textWidth(typed, SIZE, 2) + 2 * 56 + 60,
              height: 184,
              boxSizing: "border-box",
              padding: "0 56px",
              borderRadius: 92,
              border: "2px solid rgba(255,255,255,.14)",
              background: "rgba(5,12,14,.72)",
              boxShadow: `0 40px 90px rgba(0,0,0,.5), 0 0 ${60 * done}px ${C.lime}`,
              display: "flex",
              alignItems: "center",
              whiteSpace: "pre",
              fontSize: SIZE,
              fontWeight: 700,
              letterSpacing: 2,
            }}
          >
            {/* The whole line gives the bar its width, wherever letters run wider than the estimate. */}
            <span style={{ marginRight: 18, visibility: "hidden" }}>{typed}</span>
            <div style={{ position: "absolute", left: 56, top: 0, height: 180, display: "flex", alignItems: "center" }}>
              {characters.slice(0, count).map((character, i) => (
                <span key={i} style={{ color: character === "→" ? C.accent : C.ink }}>
                  {character}
                </span>
              ))}
              <span
                style={{
                  flex: "none",
                  width: 8,
                  height: 92,
                  marginLeft: 10,
                  borderRadius: 4,
                  background: C.lime,
                  opacity: isCaretOn ? 1 : 0,
                }}
              />
            </div>
          </div>
        </div>
      </div>
      <Vignette />
    </Stage>
  )
}
