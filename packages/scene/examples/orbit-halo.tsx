/*
 * Frames one value and its caption with a halo of three rings, both centred in the content box.
 * The reveal of the first sentence sets the opacity of halo and text alike, so they arrive
 * together. The closing fade sits on a layer around both, which leaves the background opaque to
 * the end.
 */
import { OrbitHalo, type SceneInput, useScene } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

/** One large number, framed by orbits. */
export default function HaloDemo(input: SceneInput) {
  const { frame, seed, theme, fonts, params } = input
  // The cast checks nothing, and the defaults replace only undefined: an empty text stays empty.
  const { value = "3", caption = "条轨道" } = params as { value?: string; caption?: string }
  const { box, reveal, fadeOut } = useScene(input)
  // Every size follows from the box height: 800 gives a halo of 496, digits of about 208 and a
  // caption of about 45 pixels.
  const size = 0.62 * box.height
  const arrived = reveal(0)
  return (
    <AbsoluteFill style={{ background: theme.background, color: theme.text, fontFamily: fonts.text }}>
      <AbsoluteFill style={{ opacity: fadeOut() }}>
        <OrbitHalo
          frame={frame}
          seed={seed}
          x={box.centerX}
          y={box.centerY}
          size={size}
          rings={3}
          dots={6}
          accent={theme.accent}
          opacity={arrived}
        />
        <div
          style={{
            position: "absolute",
            left: box.centerX,
            top: box.centerY,
            transform: "translate(-50%, -50%)",
            textAlign: "center",
            whiteSpace: "nowrap",
            lineHeight: 1.1,
            opacity: arrived,
          }}
        >
          <div style={{ fontSize: 0.42 * size, fontWeight: 850 }}>{value}</div>
          <div style={{ fontSize: 0.09 * size, color: theme.muted }}>{caption}</div>
        </div>
      </AbsoluteFill>
    </AbsoluteFill>
  )
}
