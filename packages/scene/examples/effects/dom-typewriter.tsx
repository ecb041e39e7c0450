import type { SceneInput } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

const TEXT = "Ideas become motion."

/** The frame alone says how much is typed and whether the cursor shows. */
export default function Typewriter({ frame, width, fonts }: SceneInput) {
  const typed = TEXT.slice(0, Math.max(0, Math.floor(frame / 3)))
  const blink = Math.floor(frame / 10) % 2 === 0
  return (
    <AbsoluteFill style={{ background: "#f5f1e8", alignItems: "center", justifyContent: "center" }}>
      <div
        style={{
          position: "relative",
          color: "#23252b",
          fontFamily: fonts.text,
          fontSize: 0.048 * width,
          fontWeight: 600,
          whiteSpace: "pre",
        }}
      >
        {/* The whole line keeps its place from the first letter on. */}
        <span style={{ visibility: "hidden" }}>{TEXT}▍</span>
        <span style={{ position: "absolute", left: 0 }}>
          {typed}
          <span style={{ color: "#d9482b", opacity: blink ? 1 : 0 }}>▍</span>
        </span>
      </div>
    </AbsoluteFill>
  )
}
