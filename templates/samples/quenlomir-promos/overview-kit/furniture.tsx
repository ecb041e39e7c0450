// What every chapter has: its ground, its card, the rail of all five, and the tag in the corner.
import { clamp, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { DEEP, FULL, H, INK, LIME, MUTE, outExpo, PAPER, place, rgba, risen, W } from "./clock.tsx"

/**
 * These lines are types alone: the values must be in scope when a component runs. `CHAPTERS` and
 * `SUBTITLES` hold chapter n at index n - 1.
 */
declare const CHAPTERS: readonly string[]
declare const SUBTITLES: readonly string[]
declare const CARD: { sublineLeft: number; sublineAt: number; haloWidth: number }
declare const TAG_SPACING: string
declare function ChapterName(props: { text: string; s: number }): ReactNode

export const twoDigits = (n: number) => String(n).padStart(2, "0")

/** A soft ellipse of light, such as "60% 50% at 50% 52%", that is gone at `end` percent. */
export const glow = (ellipse: string, hex: string, alpha: number, end = 75) =>
  `radial-gradient(${ellipse}, ${rgba(hex, alpha)}, transparent ${end}%)`

/**
 * The dots are drawn anew each frame but stand still, because the same seed gives the same
 * numbers. Their order counts: one more `r()` in the loop would shift every later dot.
 */
export function Grain({ seed, opacity = 0.05 }: { seed: string; opacity?: number }) {
  const r = seeded(seed)
  return (
    <svg width={W} height={H} style={FULL} fill={PAPER}>
      {Array.from({ length: 260 }, (_, i) => (
        <circle key={i} cx={r() * W} cy={r() * H} r={0.6 + 1.4 * r()} fillOpacity={opacity * (0.4 + r())} />
      ))}
    </svg>
  )
}

/** A text with some of its words in another colour. */
export function Accented({ text, accents, color = LIME }: { text: string; accents: string[]; color?: string }) {
  // Takes the accents one at a time and searches for the next just in the text after the last, so
  // they must be listed in reading order. One that is missing ends the search, and those after it
  // stay plain.
  const [accent, ...others] = accents
  // An empty accent counts as not found; `indexOf` would report it at 0 and put an empty span
  // there.
  const at = accent ? text.indexOf(accent) : -1
  if (at < 0) return text
  return (
    <>
      {text.slice(0, at)}
      <span style={{ color }}>{accent}</span>
      <Accented text={text.slice(at + accent.length)} accents={others} color={color} />
    </>
  )
}

/** A triangle with round corners. */
export function Key({ points, color, rounding }: { points: string; color: string; rounding: number }) {
  // The round corners come from the stroke, which also makes the shape larger by half of
  // `rounding` on each side: 8 adds 4.
  return <polygon points={points} fill={color} stroke={color} strokeWidth={rounding} strokeLinejoin="round" />
}

/** The card with which chapter n opens, s bars after its start. */
export function Slate({ n, s, font }: { n: number; s: number; font: string }) {
  // Starts 0.04 bars in and takes 0.34, most of it at once: halfway, at s = 0.21, it is already at
  // 0.969.
  const sweep = outExpo((s - 0.04) / 0.34)
  // Serves as the width of the clip and as the place of the light bar, so the fill ends just where
  // the bar stands. It goes from 150, the number's left edge, to 670.
  const front = 150 + 520 * sweep
  const background = `${glow("55% 70% at 22% 52%", "#2A4A3E", 0.9, 70)}, ${INK}`
  // Spread into both the outlined and the filled text, which must coincide for the sweep to look
  // like one number being filled. The ids below carry n, so slates of different chapters do not
  // share a clip.
  const number = { x: 150, y: 640, fontSize: 400, fontWeight: 800, letterSpacing: -12, children: twoDigits(n) }
  const label = { fontSize: 26, fontWeight: 600, letterSpacing: "0.34em", color: MUTE, opacity: clamp(s / 0.1) }
  const subline = { fontSize: 44, fontWeight: 500, color: rgba(PAPER, 0.72) }
  return (
    <div style={{ ...FULL, background, fontFamily: font, color: PAPER, whiteSpace: "pre" }}>
      <Grain seed={`slate-${n}`} />
      <svg width={W} height={H} style={FULL}>
        <clipPath id={`slate-${n}-fill`}>
          <rect width={front} height={H} />
        </clipPath>
        <filter id={`slate-${n}-blur`} x="-150%" y="-10%" width="400%" height="120%">
          <feGaussianBlur stdDeviation={9} />
        </filter>
        <text {...number} fill="none" stroke={rgba(PAPER, 0.55)} strokeWidth={2.5} />
        <text {...number} fill={PAPER} clipPath={`url(#slate-${n}-fill)`} />
        {sweep < 0.995 && (
          <g fill={LIME} opacity={1 - 0.7 * sweep}>
            <rect x={front - 14} y={300} width={28} height={380} opacity={0.5} filter={`url(#slate-${n}-blur)`} />
            <rect x={front - 3} y={300} width={6} height={380} />
          </g>
        )}
      </svg>
      <div style={{ ...place(158, 236), ...label }}>{`CHAPTER ${twoDigits(n)} / 05`}</div>
      <ChapterName text={CHAPTERS[n - 1]} s={s} />
      <div style={{ ...place(CARD.sublineLeft, 640), ...subline, ...risen(outExpo((s - CARD.sublineAt) / 0.1), 14) }}>
        {SUBTITLES[n - 1]}
      </div>
      <Rail n={n} s={s} />
    </div>
  )
}

/**
 * Shows the chapters side by side, with a bar under each name: full for those that are past, empty
 * for those to come, and filling with `s` for chapter n.
 */
export function Rail({ n, s }: { n: number; s: number }) {
  return (
    <div style={{ ...place(158, 896), width: 1604, display: "flex", gap: 22, fontSize: 22 }}>
      {CHAPTERS.map((name, i) => {
        // `i` counts from 0 and `n` from 1.
        const isCurrent = i + 1 === n
        const isPast = i + 1 < n
        const color = isCurrent ? PAPER : rgba(PAPER, isPast ? 0.5 : 0.3)
        const accent = isCurrent ? LIME : color
        // `Number` turns past into 1 and future into 0. The current bar starts at s = 0.05 and
        // takes 0.6 bars, so at 0.35 it is 97 percent full.
        const filled = isCurrent ? outExpo((s - 0.05) / 0.6) : Number(isPast)
        return (
          <div key={i} style={{ flex: 1, color, fontWeight: isCurrent ? 700 : 500 }}>
            <span style={{ color: accent, marginRight: 10 }}>{twoDigits(i + 1)}</span>
            {name}
            <div style={{ marginTop: 14, borderRadius: 2, background: rgba(PAPER, 0.14) }}>
              <div style={{ width: `${100 * filled}%`, height: 4, borderRadius: 2, background: accent }} />
            </div>
          </div>
        )
      })}
    </div>
  )
}

/**
 * The halo is positioned, so the row over it needs `position: "relative"`; without it the halo
 * would be painted on top of the text.
 */
export function Tag({ n, font, a = 1 }: { n: number; font: string; a?: number }) {
  const halo = `radial-gradient(closest-side, ${rgba(DEEP, 0.62)}, transparent)`
  const textShadow = `0 0 4px ${DEEP}, 0 0 10px ${DEEP}`
  // For n = 3 the dots 1 and 2 are half bright, 3 is lime and wide, and 4 and 5 are faint.
  const dotColor = (k: number) => (k === n ? LIME : rgba(PAPER, k < n ? 0.55 : 0.22))
  return (
    <div style={{ ...place(72, 52), opacity: a, fontFamily: font, fontSize: 26, whiteSpace: "pre" }}>
      <div style={{ ...place(-60, -34), width: CARD.haloWidth, height: 104, background: halo }} />
      <div style={{ position: "relative", display: "flex", alignItems: "center", gap: 14, textShadow }}>
        <span style={{ fontWeight: 800, color: LIME, letterSpacing: TAG_SPACING }}>{twoDigits(n)}</span>
        <span style={{ fontWeight: 700, color: PAPER }}>{CHAPTERS[n - 1]}</span>
        <span style={{ display: "flex", gap: 7, marginLeft: 8 }}>
          {[1, 2, 3, 4, 5].map(k => (
            <span key={k} style={{ width: k === n ? 22 : 7, height: 7, borderRadius: 4, background: dotColor(k) }} />
          ))}
        </span>
      </div>
    </div>
  )
}
