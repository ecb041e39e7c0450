// The opening's ground, films, play key and wordmark. The tagline between them is each language's own.
import { clamp } from "@quenlomir/scene"
import type { ReactNode } from "react"
import {
  centred,
  DEEP,
  FULL,
  kick,
  LIME,
  MARK_PLAY,
  outExpo,
  PAPER,
  PLAY_ROUNDING,
  place,
  rgba,
  risen,
} from "./clock.tsx"
import { Grain, glow, Key } from "./furniture.tsx"

declare const MEDIA: Record<string, string>

export const HOOK_FONT = 168

/** On for the first half of each beat, and all the time before the first. */
export const blink = (b: number) => (4 * b) % 1 < 0.55

export function hookBeats(b: number) {
  return {
    slam: outExpo((b - 1) / 0.1),
    sweep: outExpo((b - 1.04) / 0.42),
    playQ: outExpo((b - 1.5) / 0.12),
    isCaretOn: (b >= 0.25 && b < 1.5) || blink(b),
  }
}

export function HookGround({ b, font, children }: { b: number; font: string; children: ReactNode }) {
  const light = glow("60% 50% at 50% 52%", "#1A3029", 0.55 + 0.45 * hookBeats(b).slam)
  return (
    <div style={{ ...FULL, background: `${light}, ${DEEP}`, fontFamily: font, color: PAPER }}>
      <Grain seed="hook" opacity={0.04} />
      <Films b={b} />
      {children}
    </div>
  )
}

const FILM = { width: 440, height: 248, distance: 468 }

/** Films that come with the product pass above and below the tagline, five in each row. */
function Films({ b }: { b: number }) {
  return Object.entries(MEDIA).map(([name, src], i) => {
    const isAbove = i < 5
    const left = -150 + FILM.distance * (i % 5) + (isAbove ? -32 : 32) * b
    const style = { ...place(left, isAbove ? -24 : 840), width: FILM.width, height: FILM.height, borderRadius: 16 }
    return <img key={name} src={src} alt="" style={style} />
  })
}

/** The caret, grown into the brand's play key; for an SVG. */
export function HookKey({ b, beatSec, x, y }: { b: number; beatSec: number; x: number; y: number }) {
  const { playQ } = hookBeats(b)
  if (playQ <= 0) return null
  const { h } = MARK_PLAY
  return (
    <g transform={`translate(${x} ${y}) scale(${(3.4 + 0.3 * kick(b, beatSec)) * (0.4 + 0.6 * playQ)})`}>
      <filter id="hook-glow" x="-70%" y="-70%" width="240%" height="240%">
        <feGaussianBlur stdDeviation={18} />
      </filter>
      <circle r={40} fill={LIME} opacity={0.22 * clamp((b - 1.5) / 0.5)} filter="url(#hook-glow)" />
      <g opacity={playQ}>
        <Key
          points={`${-0.35 * h},${-h / 2} ${0.55 * h},0 ${-0.35 * h},${h / 2}`}
          color={LIME}
          rounding={PLAY_ROUNDING}
        />
      </g>
    </g>
  )
}

export function HookWordmark({ b, top, text }: { b: number; top: number; text: string }) {
  const type = { fontSize: 34, fontWeight: 600, letterSpacing: "0.42em", color: rgba(PAPER, 0.7) }
  return <div style={{ ...centred(top), ...type, ...risen(outExpo((b - 1.62) / 0.16), 12) }}>{text}</div>
}
