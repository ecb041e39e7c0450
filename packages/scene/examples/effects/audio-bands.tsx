/*
 * Draws one bar for each band value that audioFeatures gives for the frame. The bars share a
 * bottom edge at 170, right on top of the 4 pixel line at 166, so they grow upwards from it. Each
 * label hangs from the lower edge of its bar and doesn't add to the bar's height.
 */
import { audioFeatures, type SceneInput } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

/**
 * Matched to the band values by index, so there must be an entry for each value: destructuring a
 * missing one would throw. The labels are also the React keys and have to differ.
 */
const BANDS = [
  { label: "LOW", color: "#ff7a59" },
  { label: "MID", color: "#ffc857" },
  { label: "HIGH", color: "#5ce1c6" },
]

/** Three bars that stand on one line. In silence there are none. */
export default function Spectrum(input: SceneInput) {
  const { bands } = audioFeatures(input)
  // Three bars of 140 with two gaps of 60 take 540 pixels, so the centred line of 660 reaches 60
  // beyond them on either side.
  return (
    <AbsoluteFill style={{ background: "#14161c", fontFamily: input.fonts.text }}>
      <div
        style={{
          position: "absolute",
          bottom: 166,
          left: "50%",
          width: 660,
          marginLeft: -330,
          height: 4,
          background: "#333846",
        }}
      />
      <div
        style={{
          position: "absolute",
          bottom: 170,
          width: "100%",
          display: "flex",
          alignItems: "flex-end",
          justifyContent: "center",
          gap: 60,
        }}
      >
        {bands.map((band, i) => {
          const { label, color } = BANDS[i]
          // Runs from 25 to 335 pixels: a band of 0.1 gives 25 + 0.4 * 310 = 149, and from 0.25 on
          // the bar stays at its full height.
          const height = 25 + Math.min(1, 4 * band) * 310
          return (
            <div
              key={label}
              style={{ position: "relative", width: 140, height, borderRadius: "12px 12px 0 0", background: color }}
            >
              <div
                style={{
                  position: "absolute",
                  top: "100%",
                  width: "100%",
                  paddingTop: 28,
                  textAlign: "center",
                  color: "#a9b0c0",
                  fontSize: 28,
                  fontWeight: 600,
                  letterSpacing: 6,
                  textIndent: 6,
                }}
              >
                {label}
              </div>
            </div>
          )
        })}
      </div>
    </AbsoluteFill>
  )
}
