/*
 * Turns the loudness of the frame into an amplitude and draws one random offset within it. Grid
 * and box move by the same offset, while the box also tilts with x and throws its shadow the
 * opposite way. The grid reaches 70 pixels beyond the picture, so its edges stay outside while it
 * shakes.
 */
import { audioFeatures, type SceneInput, seeded } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

const LINES = "linear-gradient(#2f4858 2px, transparent 2px), linear-gradient(90deg, #2f4858 2px, transparent 2px)"

/** The louder the song, the harder the picture shakes. A seed with the frame in it gives every frame its own offset. */
export default function Shake(input: SceneInput) {
  // An rms of 0.1 gives 0.4 * 24 = 9.6 pixels; from 0.25 on it stays at 24.
  const amplitude = Math.min(1, 4 * audioFeatures(input).rms) * 24
  const random = seeded(`${input.seed}:${input.frame}`)
  // Taking off 0.5 centres a draw between 0 and 1, so the offset is at most half the amplitude
  // either way. The first draw is x and the second y; swapping them changes the picture.
  const x = (random() - 0.5) * amplitude
  const y = (random() - 0.5) * amplitude
  return (
    <AbsoluteFill style={{ background: "#12212b" }}>
      <AbsoluteFill
        style={{
          inset: -70,
          width: "auto",
          height: "auto",
          background: LINES,
          backgroundSize: "70px 70px",
          transform: `translate(${x}px, ${y}px)`,
        }}
      />
      <AbsoluteFill style={{ alignItems: "center", justifyContent: "center" }}>
        <div
          style={{
            width: "46%",
            height: "46%",
            border: "10px solid #f6ae2d",
            background: "#12212bd9",
            boxShadow: `${-2 * x}px ${-2 * y}px 0 #f2641980`,
            transform: `translate(${x}px, ${y}px) rotate(${0.12 * x}deg)`,
          }}
        />
      </AbsoluteFill>
    </AbsoluteFill>
  )
}
