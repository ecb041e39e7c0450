// What lies on a page beside its picture: the paper's grain, the chapter's mark and the notes in the margin.
import { clamp, ease, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"
import type { Chapter, Cut } from "./cut.tsx"
import { cached, FULL, f1, H, inkGlow, mix, type Pal, place, rgba, sm, VIEW, W } from "./tools.tsx"

/**
 * Declared here without a value, which has to be supplied from outside. ChapterMark reads it while
 * rendering, so it must exist by the first render rather than when the module loads.
 */
declare const CUT: Cut

/**
 * The key names no palette because only places and opacities are drawn here. Grain adds the colour
 * and keeps its own elements under a key that holds `pal.paper`.
 */
const fibres = () =>
  cached("fibres", () => {
    const r = seeded("fibers")
    return Array.from({ length: 220 }, () => {
      // The draws happen in the order written, so one more `r()` or a swap would move every fibre
      // after it. Half a turn is enough for the angle, as a line looks the same from either end.
      // With `r()` between 0 and 1, lengths run from 6 to 32 and opacities from 0.02 to 0.07.
      const [x, y, angle, length, opacity] = [r() * W, r() * H, r() * Math.PI, 6 + 26 * r(), 0.02 + 0.05 * r()]
      return { d: `M${f1(x)} ${f1(y)}l${f1(length * Math.cos(angle))} ${f1(length * Math.sin(angle))}`, opacity }
    })
  })

/**
 * `id` prefixes the filter, pattern and gradient, since such ids count for the whole document and
 * two grains on one page need different ones. At zero opacity nothing is rendered, so the noise
 * isn't computed either.
 */
export function Grain({ pal, opacity = 1, id }: { pal: Pal; opacity?: number; id: string }) {
  if (opacity <= 0) return null
  // The colour matrix makes all noise white with alpha 0.16 - 0.22 × its own alpha: 0.5 gives
  // 0.05, and the last rect halves that. The filter region matches the tile, so the stitched noise
  // repeats without a seam. The edge stops name no colour and are therefore black. The radius is
  // 0.75 of the box, so the middle of a side gets about 0.07 and a corner about 0.36.
  return (
    <svg {...VIEW} style={{ ...FULL, opacity, pointerEvents: "none" }}>
      <defs>
        {/* One tile for the whole page: noise costs by the pixel. */}
        <filter id={`${id}-noise`} filterUnits="userSpaceOnUse" x={0} y={0} width={480} height={540}>
          <feTurbulence type="fractalNoise" baseFrequency={0.85} numOctaves={1} seed={2} stitchTiles="stitch" />
          <feColorMatrix values="0 0 0 0 1  0 0 0 0 1  0 0 0 0 1  0 0 0 -0.22 0.16" />
        </filter>
        <pattern id={`${id}-tile`} patternUnits="userSpaceOnUse" width={480} height={540}>
          <rect width={480} height={540} filter={`url(#${id}-noise)`} />
        </pattern>
        <radialGradient id={`${id}-edge`} r={0.75}>
          <stop offset={0.6} stopOpacity={0} />
          <stop offset={1} stopOpacity={0.42} />
        </radialGradient>
      </defs>
      {cached(`fibres ${pal.paper}`, () => (
        <g stroke={pal.paper}>
          {fibres().map(({ d, opacity }, i) => (
            <path key={i} d={d} opacity={opacity.toFixed(3)} />
          ))}
        </g>
      ))}
      <rect width={W} height={H} fill={`url(#${id}-edge)`} />
      <rect width={W} height={H} fill={`url(#${id}-tile)`} opacity={0.5} />
    </svg>
  )
}

export type Mark = Chapter & { t0: number; sans: string }

/**
 * Everything follows from `T`, so any frame can be drawn by itself. With `t0` at 14 the number
 * rises from 14.1 to 14.7, and the rule and title come from 14.35 to 15.05. Nothing here fades the
 * mark out again; whoever renders it has to take it away.
 */
export function ChapterMark({ no, title, t0, T, pal, sans }: Mark & { T: number; pal: Pal }) {
  const [a, b] = [sm(t0 + 0.1, t0 + 0.7, T), sm(t0 + 0.35, t0 + 1.05, T)]
  const number = { font: `800 46px ${sans}`, letterSpacing: "0.04em", color: pal.glow, opacity: a }
  // Used as both a text shadow and a box shadow, so it must keep to the form both accept: offsets,
  // blur and colour, with no spread or inset.
  const shadow = inkGlow(pal, [16, 0.9])
  return (
    <div
      style={{
        ...place(104, 70),
        display: "flex",
        alignItems: "center",
        gap: 20,
        whiteSpace: "pre",
        textShadow: shadow,
      }}
    >
      <span style={{ ...number, transform: `translateY(${f1((1 - a) * 12)}px)` }}>{no}</span>
      <span
        style={{
          width: f1(58 * b),
          height: 3,
          borderRadius: 2,
          background: pal.paper,
          opacity: 0.75,
          boxShadow: shadow,
        }}
      />
      <span style={{ ...CUT.face, ...CUT.title, color: pal.paper, opacity: b }}>{title}</span>
    </div>
  )
}

export type NoteLine = { t: string; s: number; b?: boolean; tone?: number }
type NoteProps = {
  lines: readonly NoteLine[]
  /** How much of it has come. */
  a: number
  x: number
  y: number
  pal: Pal
  sans: string
  rot?: number
  /**
   * Includes the padding: 600 leaves 600 - 92 - 30 = 478 for the text. Lines don't wrap, so a
   * longer one runs over the edge.
   */
  w?: number
  extra?: ReactNode
}

/**
 * Opacity is full once `a` reaches about 0.71, while the slide goes on until 1. The shift stands
 * before the rotation, so the note moves straight up the page and not along its own tilt.
 */
export function Note({ lines, a, x, y, pal, sans, rot = -1.2, w, extra }: NoteProps) {
  if (a <= 0) return null
  const { ink, paper, glow, mist } = pal
  // The left padding of 92 makes room for the round badge, which starts at 26, is 44 wide and so
  // leaves a gap of 22 before the text.
  return (
    <div
      style={{
        ...place(x, y),
        width: w,
        boxSizing: "border-box",
        padding: "22px 30px 24px 92px",
        borderRadius: 6,
        background: paper,
        boxShadow: "0 14px 34px rgba(0,0,0,0.45)",
        opacity: clamp(1.4 * a),
        transform: `translateY(${f1((1 - ease(a)) * 26)}px) rotate(${rot}deg)`,
        transformOrigin: "0 50%",
        fontFamily: sans,
      }}
    >
      <span
        style={{
          position: "absolute",
          left: "42%",
          top: -12,
          width: 96,
          height: 26,
          background: rgba(mist, 0.55),
          transform: "rotate(3deg)",
        }}
      />
      <svg width={44} height={44} style={place(26, 26)}>
        <circle cx={22} cy={22} r={22} fill={ink} />
        <path d="M17 13L31 22L17 31Z" fill={glow} stroke={glow} strokeWidth={2.5} strokeLinejoin="round" />
      </svg>
      {lines.map(({ t, s, b, tone }, i) => (
        <div
          key={i}
          style={{
            marginTop: i ? 8 : 0,
            fontSize: s,
            fontWeight: b ? 800 : 500,
            lineHeight: 1.32,
            whiteSpace: "pre",
            color: tone === undefined ? ink : mix(ink, mist, tone),
          }}
        >
          {t}
        </div>
      ))}
      {extra}
    </div>
  )
}

/** A heading, and smaller lines below it. */
export const noteLines = (lines: readonly string[] = [], sizes: readonly number[]): NoteLine[] =>
  lines.slice(0, sizes.length).map((t, i) => (i ? { t, s: sizes[i], tone: 0.45 } : { t, s: sizes[i], b: true }))
