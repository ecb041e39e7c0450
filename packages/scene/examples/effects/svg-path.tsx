import { easeInOut, type SceneInput, timeline } from "@quenlomir/scene"

const CURVE = "M170 410 C300 250 450 230 580 330 S900 520 1110 355"

/** A path of normalised length needs no measuring: its dash is as long as itself. */
export default function PathReveal({ frame }: SceneInput) {
  const { q } = timeline(frame, {
    q: [
      { frame: 0, value: 0 },
      { frame: 75, value: 1, ease: easeInOut },
    ],
  })
  return (
    <svg viewBox="0 0 1280 720" style={{ position: "absolute", width: "100%", height: "100%", background: "#101a2b" }}>
      <g fill="none" strokeWidth="12" strokeLinecap="round">
        <path d={CURVE} stroke="#22314d" />
        {/* A round cap would show as a dot before the line begins. */}
        {q > 0 && <path d={CURVE} stroke="#6ee7b7" pathLength={1} strokeDasharray="1 1" strokeDashoffset={1 - q} />}
      </g>
      <circle cx="170" cy="410" r="15" fill="#6ee7b7" />
      <circle cx="1110" cy="355" r="15" fill={q === 1 ? "#6ee7b7" : "#22314d"} />
    </svg>
  )
}
