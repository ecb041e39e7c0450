/*
 * Gathers scattered particles into the sign that the parameters name, with a label in the corner
 * of the content box. The sign forms over 1.4 seconds from the first sentence, while the label
 * fades in over the default second; both leave with the same closing fade.
 */
import { ParticleGlyph, type ParticleGlyphName, particleGlyphs, type SceneInput, useScene } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

/** Particles that gather into a sign while the first sentence is spoken. */
export default function GlyphDemo(input: SceneInput) {
  const { frame, seed, width, height, theme, fonts, params } = input
  const { box, portrait, reveal, fadeOut } = useScene(input)
  // A missing or unknown name becomes "wallet", and the label below defaults to this checked name.
  const name = particleGlyphs.includes(params.name as ParticleGlyphName) ? (params.name as ParticleGlyphName) : "wallet"
  const { label = name } = params as { label?: string }
  // Measured on the whole picture, not the box: 1920 by 1080 gives about 605, 1080 by 1920 gives
  // 540.
  const size = Math.min(width, height) * (portrait ? 0.5 : 0.56)
  return (
    <AbsoluteFill style={{ background: theme.background }}>
      <ParticleGlyph
        from="scatter"
        name={name}
        progress={reveal(0, { seconds: 1.4 })}
        frame={frame}
        seed={seed}
        x={box.centerX}
        y={box.centerY}
        size={size}
        accent={theme.accent}
        halo
        opacity={fadeOut()}
      />
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: box.top,
          color: theme.text,
          fontFamily: fonts.text,
          fontSize: 0.16 * size,
          fontWeight: 800,
          lineHeight: 1,
          opacity: reveal(0) * fadeOut(),
        }}
      >
        {label}
      </div>
    </AbsoluteFill>
  )
}
