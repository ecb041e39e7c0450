/*
 * Sets one line of text in particles, sized to fit the content box. Gathering follows the first
 * sentence, whereas dissolving follows the scene's length: with 90 frames at 30 fps it starts
 * after frame 60.
 */
import { ParticleText, type SceneInput, useScene } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

/** A line that gathers from particles with the first sentence and dissolves in the scene's last second. */
export default function TextDemo(input: SceneInput) {
  const { frame, fps, durationInFrames, seed, theme } = input
  const { text = "澄幕 Sorvane" } = input.params as { text?: string }
  const { box, reveal } = useScene(input)
  // Counts code points, so an emoji of two UTF-16 units is one character in the font size.
  const characters = [...text].length
  return (
    <AbsoluteFill style={{ background: theme.background }}>
      <ParticleText
        text={text}
        fontSize={Math.min((box.width / Math.max(4, characters)) * 1.5, 0.32 * box.height)}
        frame={frame}
        seed={seed}
        x={box.centerX}
        y={box.centerY}
        progress={reveal(0, { seconds: 1.6 })}
        dissolve={Math.max(0, (frame - (durationInFrames - fps)) / fps)}
        color={theme.text}
        highlight={theme.accent}
      />
    </AbsoluteFill>
  )
}
