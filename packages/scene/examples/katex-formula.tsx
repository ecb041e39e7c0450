/*
 * Typesets a LaTeX string with KaTeX and centres it in the scene's box, with an optional caption
 * below. Both share one opacity and one upward shift.
 */
import { lerp, type SceneInput, useScene } from "@quenlomir/scene"
import katex from "katex"
import { useMemo } from "react"
import { AbsoluteFill } from "remotion"

/** A formula that rises into place with the first sentence. A malformed one fails the scene instead of showing red text. */
export default function KatexFormula(input: SceneInput) {
  // The cast checks nothing at run time, and the defaults replace undefined but not null. An empty
  // caption leaves out its line.
  const { latex = "e^{i\\pi} + 1 = 0", caption = "" } = input.params as { latex?: string; caption?: string }
  const { box, reveal, fadeOut } = useScene(input)
  // The markup depends on latex alone, so the memo saves typesetting it again on each frame.
  const html = useMemo(
    () => katex.renderToString(latex, { displayMode: true, output: "html", throwOnError: true }),
    [latex],
  )
  // At 0 the block is transparent and 40 pixels low, at 0.5 it is 20 pixels low, and at 1 it rests
  // in place.
  const arrived = reveal(0, { seconds: 0.8 })
  return (
    <AbsoluteFill style={{ background: input.theme.background, color: input.theme.text, fontFamily: input.fonts.text }}>
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: box.top,
          width: box.width,
          height: box.height,
          display: "flex",
          flexDirection: "column",
          alignItems: "center",
          justifyContent: "center",
          gap: 28,
          opacity: arrived * fadeOut(),
          transform: `translateY(${lerp(40, 0, arrived)}px)`,
        }}
      >
        {/* biome-ignore lint/security/noDangerouslySetInnerHtml: KaTeX escapes what it typesets */}
        <div style={{ fontSize: 0.12 * box.height }} dangerouslySetInnerHTML={{ __html: html }} />
        {caption && <div style={{ color: input.theme.muted, fontSize: 0.05 * box.height }}>{caption}</div>}
      </div>
    </AbsoluteFill>
  )
}
