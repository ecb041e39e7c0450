// The wall of the built-in scene templates: two rings of tiles that turn against each other.
import { clamp } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"
import { FULL, INK, LIME, lerp, outExpo, PAPER, place, rgba } from "./clock.tsx"
import { twoDigits } from "./furniture.tsx"

declare const TEMPLATE_NAMES: readonly string[]

/**
 * `m` is the index from 0. It decides the ring, the place in it and the motif, while `no` counts
 * from 1.
 */
export type Tpl = { no: string; name: string; m: number }

/**
 * The order of the names matters, because a motif is found by index: moving a name gives it
 * another drawing.
 */
export const TEMPLATES: Tpl[] = TEMPLATE_NAMES.map((name, m) => ({ no: `T${twoDigits(m + 1)}`, name, m }))

/**
 * The perspective belongs to the shared parent, so the tiles are seen from one eye point.
 * `collapse` runs from 0, the wall in place, to 1, where it has come forward and vanished.
 */
export function TemplateWall({ b, collapse }: { b: number; collapse: number }) {
  return (
    <div style={{ ...FULL, perspective: 1100, perspectiveOrigin: "50% 40%" }}>
      {TEMPLATES.map(template => (
        <Tile key={template.no} b={b} collapse={collapse} template={template} />
      ))}
    </div>
  )
}

function Tile({ b, collapse, template: { no, name, m } }: { b: number; collapse: number; template: Tpl }) {
  // Tiles 0 to 10 form the upper ring and the following ten the lower one.
  const isLower = m >= 11
  const count = isLower ? 10 : 11
  // Signed distance from the middle of the ring, in tiles. Tile 5 is at 0 in the upper ring; the
  // lower ring has an even count, so its tiles 15 and 16 are at -0.5 and 0.5.
  const fromMiddle = (isLower ? m - 11 : m) - (count - 1) / 2
  // Tiles are 360 / 11 = 32.7 degrees apart above and 36 below. The rings turn 5 degrees a bar in
  // opposite directions from bar 39 on, and the lower one starts 16 degrees ahead so that the
  // columns don't line up.
  const angle = (fromMiddle * 360) / count + (isLower ? 16 + 5 * (b - 39) : -5 * (b - 39))
  // The near part of a ring is behind the viewer or shows its back.
  if (Math.abs(angle) > 130) return null
  // The wall comes up from 900 pixels further back during the first half bar, and moves 700
  // towards the viewer as it collapses.
  const depth = lerp(-900, 0, outExpo((b - 39) / 0.5)) + 700 * collapse
  // Light spreads from the middle to both sides, 0.05 bar per tile, and the lower ring follows
  // 0.12 later. An upper tile five places out starts at 39.1 + 0.25 = 39.35.
  const lit = clamp((b - 39.1 - 0.05 * Math.abs(fromMiddle) - (isLower ? 0.12 : 0)) / 0.06)
  // The accent moves on every half bar, and marks every fifth tile that is already lit. At bar 40,
  // 80 % 5 = 0 picks tiles 0, 5, 10, 15 and 20.
  const isAccent = lit > 0.5 && m % 5 === Math.floor(2 * b) % 5
  // The order of the transforms makes the ring. Read from the right, the tile is pushed back by
  // the radius of 1150, turned about the ring's axis, and then moved with the whole ring by
  // `depth`. It therefore faces inwards, to the viewer. The rows start at 40 and 440, which leaves
  // 60 between tiles of 340.
  const tile: CSSProperties = {
    ...place(960 - 260, 400 + (isLower ? 40 : -360)),
    boxSizing: "border-box",
    width: 520,
    height: 340,
    borderRadius: 26,
    background: rgba("#12201B", 0.97),
    border: `3px solid ${isAccent ? rgba(LIME, 0.9) : rgba(PAPER, 0.14 + 0.22 * lit)}`,
    boxShadow: isAccent ? `0 0 50px ${rgba(LIME, 0.3)}` : undefined,
    opacity: 1 - collapse,
    backfaceVisibility: "hidden",
    transform: `translateZ(${depth}px) rotateY(${angle}deg) translateZ(-1150px)`,
  }
  // The motif's box of 260 by 180 is fitted into 520 by 280. Height is the limit, so it is scaled
  // by 280 / 180 = 1.56 and centred.
  return (
    <div style={tile}>
      <svg width={520} height={280} viewBox="0 0 260 180" style={{ ...place(0, 6), opacity: 0.25 + 0.75 * lit }}>
        <Motif m={m} c={rgba(PAPER, 0.85)} a={LIME} />
      </svg>
      <div
        style={{ position: "absolute", left: 30, bottom: 20, fontSize: 38, lineHeight: 0.9, opacity: 0.4 + 0.6 * lit }}
      >
        <b style={{ color: LIME }}>{no}</b> {name}
      </div>
    </div>
  )
}

/** A template in a few strokes, in a box of 260 by 180; c is the ink and a the accent. */
export function Motif({ m, c, a }: { m: number; c: string; a: string }) {
  // The helpers below take their colour from `c` unless told otherwise, so a motif has to name
  // just its accents.
  const box = (x: number, y: number, width: number, height: number, rx: number, fill = c, opacity = 1) => (
    <rect {...{ x, y, width, height, rx, fill, opacity }} />
  )
  const outline = (
    x: number,
    y: number,
    width: number,
    height: number,
    rx: number,
    line = 3,
    stroke = c,
    opacity = 1,
  ) => <rect {...{ x, y, width, height, rx, stroke, opacity }} fill="none" strokeWidth={line} />
  // A radius of half the height gives round ends at any height.
  const bar = (x: number, y: number, w: number, h = 8, fill = c, opacity = 1) => box(x, y, w, h, h / 2, fill, opacity)
  const dot = (cx: number, cy: number, r: number, fill = c) => <circle {...{ cx, cy, r, fill }} />
  const shape = (d: string, opacity: number) => <path d={d} fill={c} opacity={opacity} />
  // `more` is spread last and can override the round caps. The dashed route needs that, as round
  // caps would fill most of the gaps between its dashes.
  const line = (d: string, strokeWidth: number, stroke = c, more = {}) => (
    <path {...{ d, stroke, strokeWidth }} fill="none" strokeLinecap="round" strokeLinejoin="round" {...more} />
  )
  const letters = (text: string, x: number, y: number, style: CSSProperties) => (
    <text {...{ x, y, style }} fill={c}>
      {text}
    </text>
  )
  // Flattens one level, so `draw` may return a single stroke or a list of them.
  const times = (count: number, draw: (i: number) => ReactNode | ReactNode[]) =>
    Array.from({ length: count }, (_, i) => draw(i)).flat()
  const inkBut = (isAccent: boolean) => (isAccent ? a : c)

  // biome-ignore format: a table, with a row for each template
  const motifs: (() => ReactNode[])[] = [
    () => [bar(30, 50, 200, 26), bar(30, 92, 140, 26, a), bar(30, 140, 90, 6, c, 0.5)],
    () => times(3, i => [dot(44, 50 + 40 * i, 9, inkBut(i === 0)), bar(66, 46 + 40 * i, 150 - 20 * i)]),
    () => [outline(26, 36, 98, 120, 10), box(136, 36, 98, 120, 10, a, 0.9), bar(45, 60, 60), bar(155, 60, 60, 8, INK)],
    () => [outline(24, 74, 58, 44, 8), outline(100, 74, 58, 44, 8), box(176, 74, 58, 44, 8, a),
      outline(176, 74, 58, 44, 8, 3, a), line("M86 96h10M162 96h10", 3)],
    () => [outline(84, 46, 92, 92, 46, 4, a), dot(130, 92, 16, a), bar(40, 160, 180, 6, c, 0.6)],
    () => [line("M60 60L130 130L200 50M50 140L130 130L210 140", 2, c, { opacity: 0.6 }),
      dot(60, 60, 9), dot(200, 50, 9), dot(130, 130, 14, a), dot(50, 140, 9), dot(210, 140, 9)],
    () => times(3, i => [outline(24 + 74 * i, 40, 64, 110, 10, 2.5, c, 0.7),
      bar(36 + 74 * i, 70, 40, 22, inkBut(i === 1))]),
    () => [dot(190, 60, 22, a), shape("M10 160L80 90L120 130L170 80L250 160Z", 0.85)],
    () => times(4, i => bar(i % 2 ? 70 : 50, 40 + 30 * i, i % 2 ? 120 : 160, 10, inkBut(i === 1))),
    () => [letters("∑x²", 130, 118, { font: "italic 64px serif", textAnchor: "middle" }), bar(60, 140, 140, 4, a)],
    () => times(18, i => {
      // Half the height of a sound bar, between 14 and 48, so that it grows evenly up and down
      // from y = 100.
      const half = 14 + 34 * Math.abs(Math.sin(0.9 * i))
      return box(24 + 12 * i, 100 - half, 7, 2 * half, 3, inkBut(i === 8))
    }),
    () => [line("M24 150C70 40 120 170 160 80S230 60 236 120", 4), dot(236, 120, 8, a)],
    () => times(40, i => {
      // Column and row of cell i in a grid of 8 by 5. The pattern shifts with the row: the top row
      // fills columns 0, 1, 5 and 6. Empty cells return false, which React draws as nothing.
      const [x, y] = [i % 8, Math.floor(i / 8)]
      return (x + 3 * y) % 5 < 2 && box(44 + 22 * x, 38 + 22 * y, 18, 18, 0, inkBut(i % 7 === 0))
    }),
    () => [shape("M0 150Q60 70 110 120T260 100V180H0Z", 0.35), shape("M0 170Q80 100 150 150T260 140V180H0Z", 0.8),
      dot(70, 58, 14, a)],
    () => [letters("Aa", 22, 130, { fontSize: 92, fontWeight: 900 }), box(160, 64, 70, 70, 0, a)],
    () => [bar(20, 160, 216, 3, c, 0.5), line("M20 150L70 120L110 132L160 70L236 48", 5, a)],
    () => [bar(20, 96, 220, 4, c, 0.6), ...times(4, i => dot(40 + 60 * i, 98, i === 2 ? 14 : 9, inkBut(i === 2)))],
    () => [box(40, 40, 180, 110, 14, c, 0.25), box(40, 40, 110, 110, 14, a)],
    () => [line("M30 150C90 150 80 60 150 70S210 40 230 50", 4, c, { strokeDasharray: "10 9", strokeLinecap: "butt" }),
      dot(30, 150, 9), dot(230, 50, 12, a)],
    () => [90, 64, 40, 18].map(r => outline(130 - r, 96 - 0.7 * r, 2 * r, 1.4 * r, 6, 3, inkBut(r === 18))),
    () => [box(30, 44, 90, 100, 22, c, 0.8), box(140, 70, 90, 50, 12, a)],
  ]
  // There are 21 motifs, one per tile of the two rings. An index outside the table gets the last
  // one. Just the chosen row is run, because rows are functions.
  return (motifs[m] ?? motifs[20])().map((stroke, i) => <g key={i}>{stroke}</g>)
}
