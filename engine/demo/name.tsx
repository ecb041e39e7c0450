/*
 * Shows a name whose letters rise one after another, a red dot that drops in beside them, and two
 * lines of text that fade in last. Each motion is a function of the scene's own frame, so the
 * order rests only on the start frames written here: 16 for the letters, 44 for the dot and 52 for
 * the lines.
 */
import { spring, useCurrentFrame, useVideoConfig } from "remotion"
import { ease, INK, PAPER, RED } from "./look.ts"
import { Scene } from "./scene.tsx"
import { Rising } from "./words.tsx"

const CENTRE: [x: number, y: number] = [960, 540]

export function Name() {
  const frame = useCurrentFrame()
  const { fps } = useVideoConfig()
  // At frame 44 the spring is at 0, which puts the dot 620 pixels above its place; until then its
  // opacity hides it. The light damping carries it slightly below its place before it rests.
  const fall = spring({ frame: frame - 44, fps, config: { damping: 10, stiffness: 120, mass: 0.8 } })
  // Begins as the seventh letter comes to rest, at 40 + 6 × 2 = 52.
  const last = ease(frame, 52, 74)
  return (
    <Scene background={PAPER} color={INK} from={CENTRE}>
      <div style={{ position: "absolute", width: "100%", top: 338, display: "flex", justifyContent: "center" }}>
        <div style={{ fontSize: 236, fontWeight: 740, letterSpacing: -9, lineHeight: 1.2, whiteSpace: "nowrap" }}>
          {[..."Sorvane"].map((letter, index) => (
            <Rising key={index} share={ease(frame, 16 + index * 2, 40 + index * 2)}>
              {letter}
            </Rising>
          ))}
        </div>
        <div
          style={{
            ...{ width: 40, height: 40, borderRadius: 20, background: RED, marginLeft: 22, marginTop: 190 },
            transform: `translateY(${(fall - 1) * 620}px)`,
            opacity: frame < 44 ? 0 : 1,
          }}
        />
      </div>
      <div style={{ position: "absolute", width: "100%", top: 660, textAlign: "center", opacity: last }}>
        <div style={{ fontSize: 38, fontWeight: 480 }}>Drawn frame by frame, on this computer.</div>
        <div style={{ fontSize: 32, fontWeight: 380, letterSpacing: 3, marginTop: 14, opacity: 0.7 }}>
          逐帧绘制，就在这台电脑上。
        </div>
      </div>
    </Scene>
  )
}
