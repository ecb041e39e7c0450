/*
 * Finds the latest beat up to the frame's time and derives from its age a pulse that sets the
 * ring's size and glow. Nothing is kept between frames, so they can be drawn in any order.
 */
import type { SceneInput } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

/** A ring that swells on every beat of a song and rests elsewhere. */
export default function Pulse({ frame, fps, params }: SceneInput) {
  const t = frame / fps
  const beats = (params.beats ?? []) as number[]
  // Beats are in seconds and must be in rising order, or the last match isn't the latest beat.
  const last = beats.findLast(beat => beat <= t)
  // The pulse is 1 on the beat and about 0.3 a tenth of a second later, which takes the scale from
  // 1.28 to about 1.08.
  const pulse = last === undefined ? 0 : Math.exp(-12 * (t - last))
  return (
    <AbsoluteFill
      style={{
        background: "radial-gradient(circle at 50% 46%, #2b1630, #110a18 68%)",
        alignItems: "center",
        justifyContent: "center",
      }}
    >
      <div
        style={{
          width: 270,
          height: 270,
          borderRadius: "50%",
          border: "14px solid #ff5d8f",
          boxShadow: `0 0 ${20 + 80 * pulse}px #ff5d8f, inset 0 0 ${20 + 80 * pulse}px #ff5d8f80`,
          transform: `scale(${1 + 0.28 * pulse})`,
        }}
      />
    </AbsoluteFill>
  )
}
