/*
 * Lays two faces of equal size over each other and turns both by one angle that runs from 0 to 180
 * degrees. Each face subtracts its own starting angle, and the hidden backs let one face show at a
 * time.
 */
import { easeInOut, type SceneInput, timeline } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

/**
 * back is the turn at which a face looks straight at the viewer. At turn 180 the first face stands
 * at 180 and is hidden, while the second stands at 180 - 180 = 0 and reads the right way round.
 */
const FACES = [
  { text: "QUESTION", back: 0, background: "#fbf7ee", color: "#1f2a44" },
  { text: "DISCOVERY", back: 180, background: "#3d5af1", color: "#ffffff" },
]

/** Each face turns by itself and hides its back, so the card needs no shared 3D space. */
export default function Flip({ frame, fonts }: SceneInput) {
  const { turn } = timeline(frame, {
    turn: [
      { frame: 10, value: 0 },
      { frame: 78, value: 180, ease: easeInOut },
    ],
  })
  return (
    <AbsoluteFill style={{ background: "#1f2a44", fontFamily: fonts.text }}>
      {FACES.map(({ text, back, background, color }) => (
        <AbsoluteFill key={text} style={{ alignItems: "center", justifyContent: "center" }}>
          <div
            style={{
              display: "grid",
              placeItems: "center",
              width: 820,
              height: 460,
              borderRadius: 28,
              background,
              color,
              fontSize: 104,
              fontWeight: 800,
              letterSpacing: 2,
              backfaceVisibility: "hidden",
              transform: `perspective(1000px) rotateY(${turn - back}deg)`,
            }}
          >
            {text}
          </div>
        </AbsoluteFill>
      ))}
    </AbsoluteFill>
  )
}
