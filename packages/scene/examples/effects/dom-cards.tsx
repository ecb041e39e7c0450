/*
 * Lays three overlapping cards in a stack and swings the first about its left edge, from 0 to -155
 * degrees between frames 8 and 72. One angle drives both the rotation and the moment when that
 * card's text is hidden, while the other cards stay still and are uncovered.
 */
import { easeInOut, type SceneInput, timeline } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

/**
 * The order sets the stacking: zIndex is the length minus the index, so 3, 2 and 1, and the first
 * entry lies on top and turns. Titles double as React keys and must differ.
 */
const CARDS = [
  { title: "Observe", color: "#f4d35e" },
  { title: "Connect", color: "#ee964b" },
  { title: "Create", color: "#f95738" },
]

/** A small stack whose front card opens like a cover. */
export default function Cards({ frame, fonts }: SceneInput) {
  const { turn } = timeline(frame, {
    turn: [
      { frame: 8, value: 0 },
      { frame: 72, value: -155, ease: easeInOut },
    ],
  })
  // The left margin equals the card width, so the centred pair of margin and stack puts the hinge
  // on the middle line and leaves the cover room to open to the left.
  return (
    <AbsoluteFill
      style={{ background: "#0d3b46", alignItems: "center", justifyContent: "center", fontFamily: fonts.text }}
    >
      <div style={{ position: "relative", width: 460, height: 310, marginLeft: 460 }}>
        {CARDS.map(({ title, color }, i) => (
          <div
            key={title}
            style={{
              position: "absolute",
              left: 20 * i,
              top: 16 * i,
              zIndex: CARDS.length - i,
              boxSizing: "border-box",
              width: 460,
              height: 310,
              padding: 40,
              borderRadius: 18,
              background: color,
              color: "#14262b",
              boxShadow: "0 18px 40px #00000040",
              transformOrigin: "left center",
              transform: i === 0 ? `perspective(1400px) rotateY(${turn}deg)` : undefined,
            }}
          >
            {/* Past the edge the cover shows its blank inside. */}
            <div style={{ visibility: i === 0 && turn < -90 ? "hidden" : undefined }}>
              <div style={{ fontSize: 24, fontWeight: 600, letterSpacing: 4 }}>FIELD NOTES / 0{i + 1}</div>
              <div style={{ position: "absolute", bottom: 32, fontSize: 76, fontWeight: 800, letterSpacing: -3 }}>
                {title}
              </div>
            </div>
          </div>
        ))}
      </div>
    </AbsoluteFill>
  )
}
