// The outro goes on from the wall of templates: its 21 tiles close into the three bars of the brand mark.
import { centred, css, FULL, inOut, kick, lerp, outExpo, place, win } from "./clock.tsx"
import { type Copy, type PartArgs, textOr } from "./cut.tsx"
import { fitted } from "./furniture.tsx"
import { MARK_BARS, MARK_BOUNDS, MARK_STROKE, Mark } from "./mark.tsx"

declare const COPY: Copy

/**
 * Seconds of the film. The tiles have merged at 58.25, just after the play key's start, and the
 * lift begins at 58.6, so only Mark has to follow it.
 */
const T5 = { merge: 57.9, play: 58.2, name: 58.8, tag: 59.4, cta: 60, fade: 63.2, end: 64 }
const OUTRO_MARK_H = 300

/**
 * Pixels for each unit of the mark, about 4.55, and the corner that centres the mark across the
 * frame with its middle at 42% of the height.
 */
function outroMark(W: number, H: number) {
  const s = OUTRO_MARK_H / MARK_BOUNDS.height
  return { left: W / 2 - (MARK_BOUNDS.width * s) / 2, top: 0.42 * H - OUTRO_MARK_H / 2, s }
}

/** Seven segments make a bar. */
export function segRect(i: number, W: number, H: number, gap: number) {
  const { left, top, s } = outroMark(W, H)
  // Tiles 0 to 6 make the first bar, 7 to 13 the second, and the rest the third.
  const [x, y, width] = MARK_BARS[Math.min(2, Math.floor(i / 7))]
  // The third bar is shorter, so its tiles are narrower: about 27 pixels against 44.
  const seventh = (width * s) / 7
  return {
    x: left + (x - MARK_BOUNDS.x) * s + (i % 7) * seventh + gap / 2,
    y: top + (y - MARK_BOUNDS.y) * s,
    w: seventh - gap,
    h: MARK_STROKE * s,
  }
}

export function Outro({ g, W, H, pal, font, props }: PartArgs) {
  const merge = inOut(win(g, T5.merge, 0.35))
  const since = g - T5.play
  // Nothing before its time, then full size at once, a swell to about 1.06 after 0.05 seconds, and
  // back to 1. Both exponentials start at 1 and cancel, so the swell begins without a jump.
  const play = since < 0 ? 0 : 1 + 0.12 * (Math.exp(-9 * since) - Math.exp(-40 * since))
  const { left, top, s } = outroMark(W, H)
  const lift = 70 * inOut(win(g, T5.name - 0.2, 0.6))
  // The foot of the mark after the lift; the lines of text hang from it and rise along.
  const below = top + OUTRO_MARK_H - lift
  const light = css(pal.accent, 0.07 * merge + (since >= 0 ? 0.04 * kick(g) : 0))
  const lines = [
    { at: T5.name, top: 30, size: 92, text: textOr(props.name, COPY.outro.name), rise: 30, weight: 800, spacing: 0.02 },
    {
      at: T5.tag,
      top: 166,
      size: 46,
      text: textOr(props.tagline, COPY.outro.tagline),
      rise: 24,
      weight: 600,
      spacing: 0.06,
    },
    { at: T5.cta, top: 270, size: 30, text: textOr(props.cta, COPY.outro.cta), rise: 0, weight: 500, spacing: 0 },
  ]
  // In the order of the lines above.
  const colors = [pal.text, pal.accent, pal.muted]
  return (
    <div style={{ ...FULL, opacity: 1 - win(g, T5.fade, T5.end - T5.fade) }}>
      <div
        style={{
          ...place(W / 2 - 520, 120),
          width: 1040,
          height: 700,
          background: `radial-gradient(50% 50%, ${light}, ${css(pal.accent, 0)} 70%)`,
        }}
      />
      {merge < 1 ? (
        Array.from({ length: 21 }, (_, i) => {
          // The gap closes from 4 pixels to 0 as the tiles merge.
          const { x, y, w, h } = segRect(i, W, H, 4 * (1 - merge))
          // The outer corners of a bar grow round, all others square.
          const [square, round] = [4 * (1 - merge), lerp(4, (MARK_STROKE * s) / 2, merge)]
          const [first, last] = [i % 7 === 0 ? round : square, i % 7 === 6 ? round : square]
          const borderRadius = `${first}px ${last}px ${last}px ${first}px`
          return (
            <div key={i} style={{ ...place(x, y), width: w, height: h, borderRadius, background: css(pal.text) }} />
          )
        })
      ) : (
        <Mark
          left={left}
          top={top - lift}
          height={OUTRO_MARK_H}
          pal={pal}
          play={play}
          glow={since >= 0 ? 0.5 + 0.5 * kick(g) : 0}
        />
      )}
      {lines.map(({ at, top: under, size, text, rise, weight, spacing }, i) => (
        <div
          key={at}
          style={{
            ...centred(below + under),
            fontFamily: font,
            fontWeight: weight,
            fontSize: fitted(size, text, 1600),
            letterSpacing: `${spacing}em`,
            lineHeight: i < 2 ? 1.2 : 1.5,
            color: css(colors[i]),
            opacity: win(g, at, i < 2 ? 0.4 : 0.5),
            transform: `translateY(${rise * (1 - outExpo((g - at) / 0.5))}px)`,
          }}
        >
          {text}
        </div>
      ))}
    </div>
  )
}
