// The page that the lessons share: words on the left, a drawing of 1100 by 650 on a rounded panel on the right.
import { type SceneInput, useScene } from "@quenlomir/scene"
import type { ReactNode } from "react"

type PageProps = {
  input: SceneInput
  /** Of the words. */
  color: string
  eyebrow: string
  headline: string
  description: string
  footer: string
  /**
   * Both are CSS values; the shadow is only the colour, as its offsets are fixed below.
   */
  panel: { fill: string; shadow: string }
  /**
   * SVG elements, not HTML, in the drawing's own units. They inherit no fill and round line ends,
   * so a solid shape has to set its fill.
   */
  children: ReactNode
}

/**
 * Lays out everything from the box that useScene gives. The drawing is scaled evenly to fit the
 * panel and may spill over its viewBox, but the panel's rounded edge clips it.
 */
export function LessonPage({ input, color, eyebrow, headline, description, footer, panel, children }: PageProps) {
  const { theme, fonts } = input
  const { box, fadeOut } = useScene(input)
  // The words are 560 wide from the box's left edge. With a box at 110 and 1700 wide, they end at
  // 670 and the panel starts at 722; the minimum of 630 takes over in narrow boxes.
  const left = Math.max(630, box.left + 0.36 * box.width)
  // The panel ends 12 above the box's bottom. The words get 70 less than its height, which keeps
  // the footer's line, 44 above that end, free.
  const [top, height] = [box.top + 8, box.height - 20]
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color,
        fontFamily: fonts.text,
        opacity: fadeOut(9),
      }}
    >
      <div
        style={{
          position: "absolute",
          left: box.left,
          top,
          width: 560,
          height: height - 70,
          display: "flex",
          flexDirection: "column",
          justifyContent: "center",
        }}
      >
        <div style={{ fontSize: 30, fontWeight: 800, letterSpacing: "0.12em", color: theme.accent }}>{eyebrow}</div>
        <div
          style={{
            marginTop: 34,
            fontSize: 72,
            fontWeight: 850,
            lineHeight: 1.13,
            letterSpacing: "-0.04em",
            textWrap: "balance",
          }}
        >
          {headline}
        </div>
        <div style={{ width: 86, height: 7, marginTop: 40, borderRadius: 4, background: theme.accent }} />
        <div style={{ marginTop: 34, fontSize: 38, lineHeight: 1.45, color: theme.muted, textWrap: "balance" }}>
          {description}
        </div>
      </div>
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: top + height - 44,
          fontSize: 28,
          letterSpacing: "0.08em",
          color: theme.muted,
        }}
      >
        {footer}
      </div>
      <div
        style={{
          position: "absolute",
          left,
          top,
          width: box.right - left,
          height,
          overflow: "hidden",
          borderRadius: 35,
          background: panel.fill,
          boxShadow: `0 28px 85px ${panel.shadow}`,
        }}
      >
        <svg
          viewBox="0 0 1100 650"
          width="100%"
          height="100%"
          fill="none"
          strokeLinecap="round"
          strokeLinejoin="round"
          style={{ overflow: "visible", fontFamily: fonts.text }}
        >
          {children}
        </svg>
      </div>
    </div>
  )
}
