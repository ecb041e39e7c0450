// Numbered steps on a line that fills as the narration comes to them.
import { ease, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * Nothing below enforces the limits in the help text: further steps make the columns narrower
 * while the labels stay at 42 pixels. With the empty default list only the heading is drawn.
 */
export const meta = {
  params: {
    heading: { label: "标题", type: "text", default: "" },
    steps: { label: "步骤", type: "list", default: [], help: "四步以内、每步八个字以内最好看" },
  },
}

const CIRCLE = 108
const LINE = 6

export default function ProcessSteps(input: SceneInput) {
  const { frame, fps, durationInFrames, aspect, theme, sentences, progress, params } = input
  const { box } = useScene(input)
  const isPortrait = aspect === "portrait"
  const heading = String(params.heading ?? "")
  const steps = Array.isArray(params.steps) ? params.steps.map(String) : []

  // Spreads the steps over the sentences in groups, rounded up: five steps over three sentences
  // make groups of two, so steps 0 and 1 go with the first sentence, 2 and 3 with the second, 4
  // with the third. The inner floor of 1 avoids a division by zero when there are no sentences.
  const perSentence = Math.max(1, Math.ceil(steps.length / Math.max(1, sentences.length)))
  // The line and the circles both read these values, one per step, so they move together.
  const shown = steps.map((_, i) => ease(progress(sentences[Math.floor(i / perSentence)]?.id ?? "", i % perSentence)))
  const column = box.width / Math.max(1, steps.length)
  // In a landscape box 1600 wide, four steps get columns of 400 and centres 200, 600, 1000 and
  // 1400 from its left edge.
  const centers = steps.map((_, i) =>
    isPortrait
      ? { x: box.left + 70, y: box.top + 240 + 190 * i }
      : { x: box.left + column * (i + 0.5), y: box.top + 380 },
  )
  const [first, last] = [centers[0], centers.at(-1)]
  // One of the two differences is zero in either layout, so the sum is the line's length. A single
  // step gives 0.
  const length = first && last ? last.x - first.x + last.y - first.y : 0
  // The first step has no stretch of line before it, hence the 1 taken off. With 1, 1, 0.5 and 0
  // shown, 1.5 of three stretches are filled and the line ends midway between the second and third
  // circles.
  const reached = Math.max(0, shown.reduce((sum, one) => sum + one, 0) - 1)
  // Draws the muted track and then the accent fill from the same starting point. Both come before
  // the circles in the markup, so the circles cover them.
  const line = (size: number, background: string) =>
    first && (
      <div
        style={{
          position: "absolute",
          left: first.x - LINE / 2,
          top: first.y - LINE / 2,
          width: isPortrait ? LINE : size,
          height: isPortrait ? size : LINE,
          borderRadius: LINE / 2,
          background,
        }}
      />
    )

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        opacity: 1 - ease((frame - (durationInFrames - 10)) / 10),
      }}
    >
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: box.top,
          fontSize: sizeWithin(heading, isPortrait ? 64 : 76, box.width),
          fontWeight: 800,
          whiteSpace: "nowrap",
          opacity: ease(frame / (0.6 * fps)),
        }}
      >
        {heading}
      </div>
      {line(length, `${theme.muted}33`)}
      {line((reached / Math.max(1, steps.length - 1)) * length, theme.accent)}
      {steps.map((step, i) => {
        const { x, y } = centers[i]
        // Fill and number swap colours together at the halfway point, so the number does not take
        // on the colour of its circle.
        const isFilled = shown[i] > 0.5
        // A portrait label starts 70 + 90 = 160 from the box's left edge, which is why its width
        // is the box's less 160.
        return (
          <div key={i}>
            <div
              style={{
                position: "absolute",
                left: x - CIRCLE / 2,
                top: y - CIRCLE / 2,
                width: CIRCLE,
                height: CIRCLE,
                boxSizing: "border-box",
                display: "grid",
                placeItems: "center",
                borderRadius: "50%",
                border: `4px solid ${shown[i] > 0 ? theme.accent : `${theme.muted}66`}`,
                background: isFilled ? theme.accent : theme.background,
                fontSize: 46,
                fontWeight: 900,
                color: isFilled ? theme.background : theme.muted,
                transform: `scale(${0.75 + 0.25 * shown[i]})`,
              }}
            >
              {i + 1}
            </div>
            <div
              style={{
                position: "absolute",
                left: isPortrait ? x + 90 : x - column / 2,
                top: isPortrait ? y - 30 : y + 90,
                width: isPortrait ? box.width - 160 : column,
                textAlign: isPortrait ? "left" : "center",
                textWrap: "balance",
                fontSize: 42,
                fontWeight: 800,
                opacity: 0.2 + 0.8 * shown[i],
              }}
            >
              {step}
            </div>
          </div>
        )
      })}
    </div>
  )
}

// kit ../texts.tsx
/** A little more than bold type takes, in ems. */
const emsOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : /[A-Zmw%]/.test(character) ? 0.72 : 0.56), 0)

/** The size, or the largest one below it at which the text fits into so many pixels. */
const sizeWithin = (text: string, size: number, width: number) => Math.min(size, width / Math.max(1, emsOf(text)))
// end of kit
