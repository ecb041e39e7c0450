/*
 * Sets an English line whose words slide up one after another, above a Chinese line that fades in.
 * `Words` derives a share from 0 to 1 for each word from the frame, and `Rising` only turns such a
 * share into an offset, so other callers can give it a timing of their own.
 */
import type { CSSProperties } from "react"
import { useCurrentFrame } from "remotion"
import { ease } from "./look.ts"

type WordsProps = { english: string; chinese: string; begin?: number; style?: CSSProperties }

/** One thought in two languages; its words rise out of their line. */
export function Words({ english, chinese, begin = 14, style }: WordsProps) {
  const frame = useCurrentFrame()
  const below = ease(frame, begin + 12, begin + 34)
  return (
    <div style={{ position: "absolute", ...style }}>
      <div style={{ fontSize: 92, fontWeight: 680, letterSpacing: -2.4, lineHeight: 1.12 }}>
        {english.split(" ").map((word, index) => (
          <Rising key={index} share={ease(frame, begin + index * 3, begin + 24 + index * 3)}>
            {word}&nbsp;
          </Rising>
        ))}
      </div>
      <div style={{ fontSize: 44, fontWeight: 380, letterSpacing: 3, marginTop: 20, opacity: below * 0.72 }}>
        {chinese}
      </div>
    </div>
  )
}

/**
 * At share 0 the content sits 115% of its height lower, because the padding, which leaves room for
 * descenders, is part of the visible box too.
 */
export function Rising({ share, children }: { share: number; children: React.ReactNode }) {
  return (
    <span style={{ display: "inline-block", overflow: "hidden", verticalAlign: "top", paddingBottom: "0.12em" }}>
      <span style={{ display: "inline-block", transform: `translateY(${(1 - share) * 115}%)` }}>{children}</span>
    </span>
  )
}
