// Two lines of a poem, each with its own sentence, beside a morning landscape in the film's colours.
import { type SceneInput, useScene } from "@quenlomir/scene"
import { Img } from "remotion"

/**
 * lineSentenceIndices and art are described by bare strings rather than by objects with a default;
 * their fallbacks stand in the component. The limit of 2 for lines and translations is enforced
 * again in textsOf.
 */
export const meta = {
  params: {
    kicker: { label: "眉题", type: "text", default: "新写小诗" },
    title: { label: "诗题", type: "text", default: "" },
    lines: { label: "诗句", type: "list", default: [], max: 2 },
    translations: { label: "诗句的译文", type: "list", default: [], max: 2, help: "可以不填；写在诗句下面" },
    lineSentenceIndices: "每句诗跟第几句旁白出现，从 0 数起；不写就是 0 和 1",
    art: "stream 画溪水，别的都画山和太阳",
  },
}

const SERIF = `"Noto Serif CJK SC", "Songti SC", serif`

/**
 * The helpers further down are constants, not hoisted functions. Using them here works because the
 * component runs after the whole module has been evaluated; calling them at the top level above
 * their definitions would throw.
 */
export default function MorningVerse(input: SceneInput) {
  const { theme, params } = input
  const { t, seconds, box, reveal, fadeOut } = useScene(input)
  // Translations belong to lines by position, so a translation for the second line alone needs a
  // blank entry before it.
  const [lines, translations] = [params.lines, params.translations].map(textsOf)
  const indices = Array.isArray(params.lineSentenceIndices) ? params.lineSentenceIndices : []
  // A line without an index takes its own number: with [2], the first line follows sentence 2 and
  // the second line sentence 1.
  const sentenceOf = (line: number) => Number(indices[line] ?? line)
  // Both landscapes return a pair: the picture that is there from the start, and the part added
  // with the second line. Any art other than exactly "stream" gives the mountains.
  const [picture, added] = params.art === "stream" ? streamOf(theme) : mountainsOf(theme)
  // The picture begins at 57 percent of the box width, so text kept to this room ends about there.
  const room = 0.55 * box.width
  // The letters stand 0.12 em apart; the longer line sets the size of both.
  const size = Math.min(...lines.map(line => sizeWithin(line, 76, room - 0.12 * 76 * [...line].length)))

  // The two drawings share one box, one viewBox and one slow zoom from 1 towards 1.05. They have
  // to stay identical in these, or the lit path would drift off the path beneath it. The first is
  // shown at 0.88 throughout; the second is multiplied by the reveal of the second line's
  // sentence.
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: SERIF,
        opacity: fadeOut(),
      }}
    >
      {[picture, added].map((drawing, i) => (
        <Img
          key={i}
          src={pictureSource(520, 600, drawing)}
          style={{
            position: "absolute",
            left: box.left + 0.57 * box.width,
            top: box.top + 0.06 * box.height,
            width: 0.43 * box.width,
            height: 0.86 * box.height,
            objectFit: "contain",
            opacity: 0.88 * (i ? reveal(sentenceOf(1), { seconds: 1.4 }) : 1),
            transform: `scale(${1 + (0.05 * t) / seconds})`,
          }}
        />
      ))}
      <div
        style={{
          position: "absolute",
          left: box.left + 0.025 * box.width,
          top: box.top + 0.12 * box.height,
          width: 0.58 * box.width,
          whiteSpace: "nowrap",
        }}
      >
        <div
          style={{ fontSize: 28, fontWeight: 700, letterSpacing: "0.23em", color: theme.accent, opacity: reveal(0) }}
        >
          {String(params.kicker ?? meta.params.kicker.default)}
        </div>
        <div style={{ marginTop: 20, fontSize: 43, color: theme.muted, opacity: reveal(0) }}>
          {String(params.title ?? "")}
        </div>
        <div style={{ width: 78, height: 3, marginTop: 28, background: theme.accent, opacity: 0.8 }} />
        {lines.map((line, i) => {
          // One value drives opacity and shift, and the translation sits in the same block, so it
          // arrives together with its line.
          const on = reveal(sentenceOf(i), { seconds: 0.85 })
          return (
            <div key={i} style={{ marginTop: i ? 19 : 45, opacity: on, transform: `translateY(${(1 - on) * 18}px)` }}>
              <div
                style={{
                  fontSize: size,
                  fontWeight: 700,
                  letterSpacing: "0.12em",
                  lineHeight: 1.45,
                }}
              >
                {line}
              </div>
              {translations[i] && (
                <div
                  style={{
                    marginTop: 4,
                    fontSize: sizeWithin(translations[i], 31, room),
                    letterSpacing: "0.01em",
                    lineHeight: 1.35,
                    color: theme.muted,
                  }}
                >
                  {translations[i]}
                </div>
              )}
            </div>
          )
        })}
      </div>
    </div>
  )
}

/**
 * A value that is not a list gives no lines at all, even a single string. Extra entries are
 * dropped, since the scene has just one picture part to go with a second line.
 */
const textsOf = (value: unknown): string[] => (Array.isArray(value) ? value.slice(0, 2).map(String) : [])

/** Each landscape, and what the second line adds to it: here the path lights up. */
const mountainsOf = ({ accent, text, muted }: SceneInput["theme"]) => [
  `
  <circle cx="395" cy="115" r="69" fill="${accent}" opacity=".57"/>
  <path d="M0 360L102 240L183 297L290 125L410 288L520 170V600H0Z" fill="${muted}" opacity=".2"/>
  <path d="M0 436L105 315L197 365L287 235L415 375L520 283V600H0Z" fill="${accent}" opacity=".22"/>
  <path d="M0 505Q130 440 260 481T520 455" stroke="${text}" stroke-width="16" opacity=".27"/>
  <circle cx="412" cy="236" r="80" stroke="${accent}" stroke-width="3" opacity=".35"/>
  <circle cx="412" cy="236" r="116" stroke="${accent}" stroke-width="2" opacity=".18"/>`,
  `<path d="M0 505Q130 440 260 481T520 455" stroke="${accent}" stroke-width="44" opacity=".25"/>
  <path d="M0 505Q130 440 260 481T520 455" stroke="${accent}" stroke-width="16"/>`,
]

/** Water and trees; then the birds, with the light that they bring. */
const streamOf = ({ accent, text, muted }: SceneInput["theme"]) => [
  `
  <path d="M35 490C130 390 235 440 300 342S430 290 490 138" stroke="${muted}" stroke-width="75" opacity=".3"/>
  <path d="M25 520C130 420 235 470 300 372S430 320 490 168" stroke="${muted}" stroke-width="5" opacity=".8"/>
  <path d="M130 410L128 110M152 425L154 60M178 450L177 175M185 248L225 214M174 207L126 178M149 155L99 117"
    stroke="${text}" stroke-width="8" opacity=".5"/>`,
  `<circle cx="376" cy="112" r="56" fill="${accent}" opacity=".57"/>
  <path d="M314 120q22 -25 44 0q22 -25 44 0M375 87q16.5 -19 33 0q16 -19 32 0"
    stroke="${text}" stroke-width="5" opacity=".8"/>`,
]

// kit ../texts.tsx
/** A little more than bold type takes, in ems. */
const emsOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : /[A-Zmw%]/.test(character) ? 0.72 : 0.56), 0)

/** The size, or the largest one below it at which the text fits into so many pixels. */
const sizeWithin = (text: string, size: number, width: number) => Math.min(size, width / Math.max(1, emsOf(text)))
// end of kit

// kit ../landscape.tsx
/** A drawing as a picture, three pixels for each of its units. Its sides and its foot fade into the page. */
function pictureSource(width: number, height: number, drawing: string): string {
  // The viewBox keeps the drawing's own units while the pixel size is tripled, 520 by 600 becoming
  // 1560 by 1800, so the picture stays sharp when it is enlarged.
  const size = `width="${3 * width}" height="${3 * height}" viewBox="0 0 ${width} ${height}"`
  // These are inherited by the shapes: a path without its own fill remains a bare stroke, so areas
  // have to name their fill.
  const style = `fill="none" stroke-linecap="round" stroke-linejoin="round" preserveAspectRatio="none"`
  const stops = (...at: [number, string][]) =>
    at.map(([offset, color]) => `<stop offset="${offset}" stop-color="${color}"/>`).join("")
  // Masks work by brightness: white shows, black hides. The sides fade over the first 8 and the
  // last 6 percent, the foot over the last 22; x2 and y2 turn that gradient upright. With
  // userSpaceOnUse the mask region follows the canvas; the default follows the bounding box, which
  // leaves out stroke widths and could clip the broad strokes.
  const fades = `
    <linearGradient id="sides">${stops([0, "#000"], [0.08, "#fff"], [0.94, "#fff"], [1, "#000"])}</linearGradient>
    <linearGradient id="foot" x2="0" y2="1">${stops([0.78, "#fff"], [1, "#000"])}</linearGradient>
    <mask id="by-sides" maskUnits="userSpaceOnUse"><rect width="${width}" height="${height}" fill="url(#sides)"/></mask>
    <mask id="by-foot" maskUnits="userSpaceOnUse"><rect width="${width}" height="${height}" fill="url(#foot)"/></mask>`
  // An element takes one mask attribute here, so two groups are nested and their effects multiply:
  // half faded at the side and half at the foot leaves a quarter.
  const faded = `<g mask="url(#by-sides)"><g mask="url(#by-foot)">${drawing}</g></g>`
  // The namespace is required because an SVG loaded as an image is parsed as XML. For the same
  // reason the drawing must be well-formed markup; one unclosed tag would lose the whole picture.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${size} ${style}>${fades}${faded}</svg>`
  // Without encoding, the first # of a colour or of url(#sides) would start a URL fragment and cut
  // the picture off. Each image is a document of its own, so the repeated ids do not clash.
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
}
// end of kit
