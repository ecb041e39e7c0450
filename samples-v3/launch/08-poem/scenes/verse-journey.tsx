// A wide landscape from the mountains to the water, along which the images of a poem appear.
import { ease, type SceneInput, useScene } from "@quenlomir/scene"
import { Img } from "remotion"

/**
 * The limit of four matches both the slice below and the number of entries in PLACES. Raising it
 * needs a new place as well, or the position of the fifth image would be NaN.
 */
export const meta = {
  params: {
    heading: { label: "标题", type: "text", default: "" },
    stages: { label: "意象", type: "list", default: [], max: 4, help: "从山到水，依次出现" },
  },
}

/** Where along the landscape they stand. */
const PLACES = [0.12, 0.36, 0.62, 0.86]

/**
 * One picture is stretched across the box, and the images of the poem are laid over it as ordinary
 * elements. They are placed by shares of the same box width, so they keep to their spots in the
 * landscape at different page sizes.
 */
export default function VerseJourney(input: SceneInput) {
  const { theme, fonts, params } = input
  const { t, seconds, box, reveal, fadeOut } = useScene(input)
  const heading = String(params.heading ?? "")
  // A value that is not a list leaves the landscape without images rather than failing.
  const stages = Array.isArray(params.stages) ? params.stages.slice(0, 4).map(String) : []

  // The factor given to panoramaOf is horizontal over vertical stretch. A box of 1600 by 800 gives
  // (1600 / 1100) / (416 / 430), about 1.5, so the sun gets a radius of about 41 units across and
  // 62 down, and both come out near 60 pixels. The zoom grows from the bottom edge, which keeps
  // the foot of the picture in place.
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: fonts.text,
        opacity: fadeOut(),
      }}
    >
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: box.top + 0.05 * box.height,
          fontSize: sizeWithin(heading, 67, box.width),
          fontWeight: 800,
          whiteSpace: "nowrap",
          opacity: ease(t / 0.6),
        }}
      >
        {heading}
      </div>
      <Img
        src={pictureSource(1100, 430, panoramaOf(theme, (box.width / 1100 / (0.52 * box.height)) * 430))}
        style={{
          position: "absolute",
          left: box.left,
          top: box.top + 0.32 * box.height,
          width: box.width,
          height: 0.52 * box.height,
          objectFit: "fill",
          opacity: 0.93,
          transform: `scale(${1 + (0.04 * t) / seconds})`,
          transformOrigin: "bottom",
        }}
      />
      {stages.map((stage, i) => {
        // All images hang on the first sentence. Their offsets grow by 0.7, the same number as the
        // duration, giving 0, 0.7, 1.4 and 2.1, so they come one after another.
        const on = reveal(0, { offset: 0.7 * i, seconds: 0.7 })
        // Subtracting 0.09, half the column width of 0.18, centres the column on its place: the
        // first runs from 0.03 to 0.21 of the width. Places lie at least 0.24 apart, so columns do
        // not touch, and sizeWithin shrinks a long word to its column.
        return (
          <div
            key={i}
            style={{
              position: "absolute",
              left: box.left + (PLACES[i] - 0.09) * box.width,
              top: box.top + 0.81 * box.height,
              width: 0.18 * box.width,
              display: "flex",
              flexDirection: "column",
              alignItems: "center",
              gap: 12,
              opacity: on,
              transform: `translateY(${(1 - on) * 16}px)`,
            }}
          >
            <div style={{ width: 10, height: 10, borderRadius: 5, background: theme.accent }} />
            <div style={{ fontSize: sizeWithin(stage, 33, 0.18 * box.width), fontWeight: 700, whiteSpace: "nowrap" }}>
              {stage}
            </div>
          </div>
        )
      })}
    </div>
  )
}

/** The picture is stretched to the page’s width; the sun stays round. */
const panoramaOf = ({ accent, text, muted }: SceneInput["theme"], stretch: number) => `
  <ellipse cx="950" cy="92" rx="${62 / stretch}" ry="62" fill="${accent}" opacity=".42"/>
  <path d="M0 325L115 187L210 264L335 99L468 268L565 216L695 335L1100 290V430H0Z" fill="${muted}" opacity=".22"/>
  <path d="M0 381Q180 333 315 365T600 360T1100 337" stroke="${accent}" stroke-width="9" opacity=".5"/>
  <path d="M0 405Q186 359 350 398T700 388T1100 364" stroke="${text}" stroke-width="3" opacity=".35"/>
  <path d="M880 170q22 -23 44 0q22 -23 44 0M975 145q15 -16 30 0q15 -16 30 0"
    stroke="${text}" stroke-width="5" opacity=".78"/>`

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
  // For this drawing that makes 3300 by 1290 pixels out of 1100 by 430 units.
  const size = `width="${3 * width}" height="${3 * height}" viewBox="0 0 ${width} ${height}"`
  // preserveAspectRatio="none" is what lets objectFit "fill" above really stretch the drawing; the
  // default would keep its proportions and leave empty bands.
  const style = `fill="none" stroke-linecap="round" stroke-linejoin="round" preserveAspectRatio="none"`
  const stops = (...at: [number, string][]) =>
    at.map(([offset, color]) => `<stop offset="${offset}" stop-color="${color}"/>`).join("")
  // Offsets are shares of the canvas, so here the left fade covers 88 units, the right one 66, and
  // the foot begins to fade at about 335 of 430. Whatever has to be seen in full should stay
  // inside these limits.
  const fades = `
    <linearGradient id="sides">${stops([0, "#000"], [0.08, "#fff"], [0.94, "#fff"], [1, "#000"])}</linearGradient>
    <linearGradient id="foot" x2="0" y2="1">${stops([0.78, "#fff"], [1, "#000"])}</linearGradient>
    <mask id="by-sides" maskUnits="userSpaceOnUse"><rect width="${width}" height="${height}" fill="url(#sides)"/></mask>
    <mask id="by-foot" maskUnits="userSpaceOnUse"><rect width="${width}" height="${height}" fill="url(#foot)"/></mask>`
  // The masks wrap the drawing as a whole, so sky, hills and water fade along the same edges.
  const faded = `<g mask="url(#by-sides)"><g mask="url(#by-foot)">${drawing}</g></g>`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${size} ${style}>${fades}${faded}</svg>`
  // The colours and mask references contain #, which has to be encoded inside a data URL.
  // morning-verse.tsx holds its own copy of this function, so a change here does not reach it.
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
}
// end of kit
