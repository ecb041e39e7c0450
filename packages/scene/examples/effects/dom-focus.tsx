/*
 * Sets three cards in a row and moves a point of focus along them between frames 10 and 78. A
 * card's distance from that point decides its blur, opacity and scale together, so the sharpest
 * card is also the largest and the most opaque.
 */
import { easeInOut, type SceneInput, timeline } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

const CARDS = [
  { text: "NEAR", background: "linear-gradient(160deg, #ffb88c, #de6262)" },
  { text: "MIDDLE", background: "linear-gradient(160deg, #c6a7f2, #6f5bd0)" },
  { text: "FAR", background: "linear-gradient(160deg, #9bd8e8, #3a7ca5)" },
]

/** The focus travels from the first card to the last, as a lens would pull it. */
export default function Focus({ frame, width, fonts }: SceneInput) {
  const { q } = timeline(frame, {
    q: [
      { frame: 10, value: 0 },
      { frame: 78, value: 1, ease: easeInOut },
    ],
  })
  return (
    <AbsoluteFill
      style={{
        background: "#16141f",
        flexDirection: "row",
        alignItems: "center",
        justifyContent: "center",
        gap: "4%",
        fontFamily: fonts.text,
      }}
    >
      {CARDS.map(({ text, background }, i) => {
        // 2 * q runs from index 0 to index 2, the last card, so the factor must follow the number
        // of cards. At q = 0.5 the distances are 1, 0 and 1: the middle card is sharp at scale
        // 1.08, its neighbours have 5 pixels of blur, opacity 0.8 and scale 0.99.
        const distance = Math.abs(i - 2 * q)
        return (
          <div
            key={text}
            style={{
              display: "flex",
              alignItems: "flex-end",
              boxSizing: "border-box",
              width: "23%",
              height: "52%",
              padding: 36,
              borderRadius: 24,
              background,
              color: "#ffffff",
              fontSize: 0.028 * width,
              fontWeight: 800,
              letterSpacing: 2,
              filter: `blur(${5 * distance}px)`,
              opacity: 1 - 0.2 * distance,
              transform: `scale(${1.08 - 0.09 * distance})`,
            }}
          >
            {text}
          </div>
        )
      })}
    </AbsoluteFill>
  )
}
