// The furniture of a chapter: its title card, the rail of all four, and the tiles of the drafted scenes.
import { clamp, lerp } from "@quenlomir/scene"
import { Arrow, backOut, type Ctx, EK, FX, IK, K, Ln, MATH, type P, sample, shift, Write, wob } from "./board.tsx"

/**
 * Widths measured here place things side by side: the title after the number in Card, and the
 * badge around its label.
 */
declare function textW(text: string, size: number, weight?: number): number
declare function fitSize(text: string, size: number, maxWidth: number, weight?: number): number
declare const CHALK_FACE: string | undefined
/** By chapter; `at` is the beat on which the card begins. */
export type ChapterCards = Record<number, { at: number; no: string; title: string; sub: string }>
/**
 * Card looks a chapter up here by its number and draws nothing when there is no entry.
 */
declare const CARDS: ChapterCards
/** The `quote` of a scene that cites the formulas is missing. */
export type SceneCards = readonly { n: number; title: string; tpl: string; quote?: string }[]
/**
 * Tile takes a scene by its place in this list, counted from 0, and prints the scene's own `n` on
 * the badge, so the order here is the order of the tiles.
 */
declare const SCENES: SceneCards
/**
 * `underline` holds the heights of the line's left and right ends and `sub` the baseline of the
 * subtitle, both measured from the number's baseline before the card is scaled.
 */
declare const CARD_LOOK: { underline: [from: number, to: number]; sub: number }
declare const TILE_LOOK: { titleY: number; titleSize: (title: string) => number; tplSize: (line: string) => number }
declare const tplLine: (name: string) => string
declare const badgeLabel: (n: number) => string

/** From the middle of the board into its corner, just before the chapter's first thing arrives. */
export const shrinkOf = (ch: number, f: number) => (ch === 1 ? IK(f, 9.6, 10.4) : IK(f, 3.15, 3.85))

/**
 * The parts are laid out around the number's baseline at (0, 0), and the group's transform carries
 * them from (172, 590) at full size to (96, 101) at 0.236. Their times overlap: the title starts
 * at `at` + 0.45, while the number is still being written until `at` + 0.75.
 */
export function Card({ ctx, ch }: { ctx: Ctx; ch: number }) {
  const card = CARDS[ch]
  if (!card) return null
  const { f, c, sans } = ctx
  const { at, no, title, sub } = card
  const sh = shrinkOf(ch, f)
  const size = fitSize(title, 140, 780)
  // The title starts 40 after the end of the number. The size and weight measured here must match
  // those of the number's Write below, or the gap changes.
  const tx = textW(no, 260, 900) + 40
  const tw = textW(title, size)
  const [from, to] = CARD_LOOK.underline
  const subIn = EK(f, at + 2.25, at + 3.05)
  // The underline thickens from 7.5 to 10 while the card shrinks, so it ends 10 × 0.236 = 2.36
  // wide on the board and not 1.77. The subtitle fades out with the same shrink.
  return (
    <g transform={`${shift(lerp(172, 96, sh), lerp(590, 101, sh))} scale(${lerp(1, 0.236, sh).toFixed(4)})`}>
      <Write ctx={ctx} x={0} y={0} text={no} size={260} weight={900} fill={c.lime} p={K(f, at - 0.45, at + 0.75)} />
      <Write ctx={ctx} x={tx} y={-24} text={title} size={size} fill={c.chalk} p={K(f, at + 0.45, at + 1.9)} />
      <Ln
        pts={wob(tx, from, tx + tw, to, ch, 3.2)}
        p={EK(f, at + 1.8, at + 2.45)}
        stroke={c.lime}
        w={lerp(7.5, 10, sh)}
      />
      {subIn > 0 && sh < 1 && (
        <text
          x={tx + 4}
          y={CARD_LOOK.sub}
          fontFamily={sans}
          fontSize={38}
          fontWeight={500}
          fill={c.chalk}
          opacity={subIn * (1 - sh) * 0.8}
        >
          {sub}
        </text>
      )}
    </g>
  )
}

export function Rail({ ctx: { c, sans }, ch, op }: { ctx: Ctx; ch: number; op: number }) {
  if (op <= 0) return null
  return (
    <g opacity={op} fontFamily={sans} fontSize={24} letterSpacing={1} textAnchor="end">
      {[1, 2, 3, 4].map(i => {
        // The right edge of a number, as the text is anchored at its end: 1638 for the first, 1824
        // for the fourth. The bar under the current one reaches 30 back from here.
        const x = 1824 - (4 - i) * 62
        const isHere = i === ch
        const look = isHere ? { fontWeight: 800, fill: c.lime } : { fontWeight: 600, fill: c.chalk, opacity: 0.38 }
        return (
          <g key={i}>
            <text x={x} y={94} {...look}>{`0${i}`}</text>
            {isHere && <rect x={x - 30} y={104} width={30} height={4} rx={2} fill={c.lime} />}
          </g>
        )
      })}
    </g>
  )
}

/**
 * The 28 leaves 14 on either side, because Badge centres the label.
 */
export const badgeW = (n: number) => textW(badgeLabel(n), 21, 800) + 28

export function Badge({ ctx: { c, sans }, x, y, n }: { ctx: Ctx; x: number; y: number; n: number }) {
  const label = { fontFamily: sans, fontSize: 21, fontWeight: 800, fill: c.ink }
  return (
    <>
      <rect x={x} y={y} width={badgeW(n)} height={36} rx={18} fill={c.lime} />
      <text x={x + badgeW(n) / 2} y={y + 25} textAnchor="middle" {...label}>
        {badgeLabel(n)}
      </text>
    </>
  )
}

export function Tile({ ctx, x, y, i, p }: { ctx: Ctx; x: number; y: number; i: number; p: number }) {
  const scene = SCENES[i]
  if (p <= 0 || !scene) return null
  const { c, sans } = ctx
  const [cx, cy] = [x + 125, y + 165]
  // Grows about the tile's middle. backOut peaks at about 1.066 near p = 0.62, so the scale runs
  // from 0.9 to about 1.007 and settles at 1.
  const grown = `translate(${cx} ${cy}) scale(${lerp(0.9, 1, backOut(p)).toFixed(4)}) translate(${-cx} ${-cy})`
  // The same line is printed and handed to `tplSize`, so its size is chosen from the text that is
  // shown.
  const line = tplLine(scene.tpl)
  const title = { fontFamily: CHALK_FACE ?? sans, fontSize: TILE_LOOK.titleSize(scene.title), fontWeight: 700 }
  return (
    <g opacity={clamp(2 * p)} transform={grown}>
      <rect x={x} y={y} width={250} height={330} rx={18} fill={c.card} />
      <rect
        x={x}
        y={y}
        width={250}
        height={330}
        rx={18}
        fill="none"
        stroke={c.chalk}
        strokeOpacity={0.16}
        strokeWidth={2}
      />
      <Badge ctx={ctx} x={x + 20} y={y + 22} n={scene.n} />
      <text x={x + 20} y={y + TILE_LOOK.titleY} fill={c.chalk} {...title}>
        {scene.title}
      </text>
      <rect x={x + 20} y={y + 138} width={210} height={130} rx={10} fill={c.board} opacity={0.7} />
      <text x={x + 20} y={y + 308} fontFamily={sans} fontSize={TILE_LOOK.tplSize(line)} fontWeight={500} fill={c.muted}>
        {line}
      </text>
    </g>
  )
}

/** A small chalk picture in the well of the tile at (x, y). */
export function Thumb({ ctx, x, y, k, p }: { ctx: Ctx; x: number; y: number; k: number; p: number }) {
  if (p <= 0) return null
  // The picture is complete at p = 0.71, a little before p itself ends.
  const q = clamp(1.4 * p)
  // Places 0 to 2 have pictures of their own; the fourth tile, and any further one, gets the
  // stopwatch.
  const Picture = [Throw, Split, BothFormulas][k] ?? Stopwatch
  // The well in Tile starts at (x + 20, y + 138), so a picture's origin lies 5 right of that
  // corner and 2 below it. If the well moves, this has to follow.
  return (
    <g opacity={q}>
      <Picture ctx={ctx} ox={x + 25} oy={y + 140} q={q} />
    </g>
  )
}

type ThumbProps = { ctx: Ctx; ox: number; oy: number; q: number }

function Throw({ ctx: { f, c }, ox, oy }: ThumbProps) {
  // Even steps across and squared steps down give the curve of a fall: from the origin, t = 0.5 is
  // at (122, 51.5) and t = 1 at (192, 116). Even there the ball, with its radius of 8, stays
  // inside the well of 210 by 130.
  const path = (t: number): P => [ox + 52 + 140 * t, oy + 30 + 86 * t * t]
  // The throw starts over every 70 frames, so frame 105 shows it halfway. The dashed line comes
  // from the same function, which keeps the ball on it.
  const [x, y] = path((f % 70) / 70)
  return (
    <>
      <rect x={ox + 6} y={oy + 34} width={40} height={14} fill="none" stroke={c.chalk} strokeWidth={2.4} />
      <Ln pts={sample(path, 20)} stroke={c.chalk} w={2.4} op={0.8} dash="5 7" />
      <circle cx={x} cy={y} r={8} fill={c.lime} />
    </>
  )
}

/**
 * Both arrows get the same `q`, so the one of 120 and the one of 80 finish together, and their
 * heads show from q = 0.92. The dot comes last to cover the common start.
 */
function Split({ ctx: { c }, ox, oy, q }: ThumbProps) {
  const from: P = [ox + 50, oy + 32]
  return (
    <>
      <Arrow pts={[from, [ox + 170, oy + 32]]} p={q} stroke={c.lime} w={4} size={14} />
      <Arrow pts={[from, [ox + 50, oy + 112]]} p={q} stroke={c.chalk} w={4} size={14} />
      <circle cx={from[0]} cy={from[1]} r={7} fill={c.chalk} />
    </>
  )
}

function BothFormulas({ ctx: { c }, ox, oy }: ThumbProps) {
  return (
    <>
      <FX x={ox + 22} y={oy + 52} size={34} fill={c.chalk} which="x" />
      <FX x={ox + 22} y={oy + 102} size={34} fill={c.chalk} which="y" />
    </>
  )
}

function Stopwatch({ ctx: { f, c }, ox, oy }: ThumbProps) {
  const [x, y] = [ox + 60, oy + 68]
  // One turn takes 40 frames. The quarter turn taken off puts the start at the top, and as y grows
  // downwards the hand runs clockwise: at frame 10 it points right.
  const angle = (f / 40) * 2 * Math.PI - Math.PI / 2
  const hand = `M${x} ${y}L${(x + 30 * Math.cos(angle)).toFixed(1)} ${(y + 30 * Math.sin(angle)).toFixed(1)}`
  return (
    <>
      <circle cx={x} cy={y} r={42} fill="none" stroke={c.chalk} strokeWidth={3} />
      <rect x={ox + 52} y={oy + 14} width={16} height={10} rx={3} fill={c.chalk} />
      <path d={hand} stroke={c.lime} strokeWidth={4} strokeLinecap="round" />
      <text
        x={ox + 118}
        y={oy + 80}
        fontFamily={MATH}
        fontSize={34}
        fontStyle="italic"
        fill={c.chalk}
        xmlSpace="preserve"
      >
        t<tspan fontStyle="normal"> = ?</tspan>
      </text>
    </>
  )
}
