// Chapter 1: a question, then the handout is dropped in and becomes four scenes.
import { clamp, lerp } from "@quenlomir/scene"
import { Arrow, B, backOut, type Ctx, EK, IK, K, type Layers, Ln, Note, type P, Write, wob } from "./board.tsx"
import { Card, Rail, shrinkOf, Thumb, Tile } from "./cards.tsx"
import { Check, Cloud, Cursor } from "./lesson.tsx"
import { FileCard, Page } from "./paper.tsx"
import { exitOf, MarkedLine } from "./stage.tsx"

/** The two lines; what is struck out of the second, from end to end; and what is put in its place. */
declare const HOOK: {
  size: number
  lines: [string, string]
  /**
   * Spread straight into wob, so the order of the four numbers matters.
   */
  strike: [x0: number, y0: number, x1: number, y1: number]
  /**
   * The tip of the insertion mark; the inserted word is centred on its x.
   */
  caret: P
  insert: { text: string; y: number }
}
declare const DROP_TEXT: Record<"zone" | "prompt" | "loaded" | "extracted" | "drafted" | "online" | "note", string> & {
  zoneSpacing: number
  /**
   * How far apart the files wait on the left, from one to the next.
   */
  fileStep: number
  noteY: number
}
/**
 * Where the handout comes to rest, and its scale there.
 */
declare const PAGE1: { x: number; y: number; s: number }

/**
 * The middle of the drop zone. The box in DropZone, 760 by 570 from (1000, 230), has to stay
 * centred here, since the dragged file, the words and the check mark all aim at this point.
 */
const ZONE: P = [1380, 515]
/**
 * A tile takes 0.7 of a beat and the next starts after 0.65, so they just overlap. The first
 * starts as the scan of the handout ends. Tile and Thumb sit in different layers and are held
 * together only by using the same beats and places.
 */
const TILE_BEATS = [15.9, 16.55, 17.2, 17.85]

export function Ch1(ctx: Ctx): Layers {
  const { f, c } = ctx
  // The zone and the two files left over fade together, while the handout starts to grow at 13.3.
  const gone = EK(f, 13.2, 13.8)
  const zone = EK(f, 10.2, 10.9) * (1 - gone)
  // Starts on the beat on which the dragged file arrives, and stays at 1 after beat 13. So `flash
  // > 0` means that the file has been dropped.
  const flash = K(f, 11.8, 13)
  const arrow = wob(694, 455, 744, 455, 2, 1.4, 6)
  return {
    under: (
      <>
        {zone > 0 && <DropZone ctx={ctx} z={zone} flash={flash} />}
        {/* The file that is picked up comes to the top. */}
        {(f < B(10.6) ? [0, 1, 2] : [1, 2, 0]).map(i => (
          <FlyingFile key={i} ctx={ctx} i={i} gone={gone} />
        ))}
        <Handout ctx={ctx} />
        <DraftChip ctx={ctx} q={EK(f, 14.2, 14.8)} />
        {TILE_BEATS.map((t, i) => (
          <Tile key={t} ctx={ctx} x={760 + 264 * i} y={290} i={i} p={EK(f, t, t + 0.7)} />
        ))}
      </>
    ),
    chalk: (
      <>
        <Hook ctx={ctx} />
        <Card ctx={ctx} ch={1} />
        {zone > 0 && <DropWords ctx={ctx} z={zone} flash={flash} />}
        <Arrow pts={arrow} p={EK(f, 15.6, 16.1)} stroke={c.lime} w={6} size={16} />
        {TILE_BEATS.map((t, i) => (
          <Thumb key={t} ctx={ctx} x={760 + 264 * i} y={290} k={i} p={EK(f, t + 0.2, t + 0.9)} />
        ))}
        <MarkedLine ctx={ctx} which="drop" p={K(f, 19, 20.4)} under={EK(f, 20.4, 20.9)} />
      </>
    ),
    ui: (
      <>
        <Note ctx={ctx} x={762} y={DROP_TEXT.noteY} size={30} fill={c.muted} op={EK(f, 20.8, 21.5)}>
          {DROP_TEXT.note}
        </Note>
        {zone > 0 && flash > 0 && (
          <g opacity={zone}>
            <Check x={ZONE[0]} y={440} r={40} c={c} p={clamp(2.5 * flash)} />
            <Note
              ctx={ctx}
              x={ZONE[0]}
              y={636}
              size={32}
              fill={c.chalk}
              op={0.8 * clamp(3 * flash - 1)}
              anchor="middle"
            >
              {DROP_TEXT.extracted}
            </Note>
          </g>
        )}
        <DropCursor ctx={ctx} />
        <Rail ctx={ctx} ch={1} op={shrinkOf(1, f)} />
      </>
    ),
  }
}

function Hook({ ctx }: { ctx: Ctx }) {
  const { f, c } = ctx
  const h = EK(f, 5.3, 5.95)
  if (h >= 1) return null
  const { size, lines, strike, caret, insert } = HOOK
  const [mid, tip] = caret
  const line = { ctx, x: 960, size, fill: c.chalk, anchor: "middle" } as const
  const sign: P[] = [
    [mid - 26, tip + 30],
    [mid, tip],
    [mid + 26, tip + 30],
  ]
  // The mark and the new word share this progress and appear together, just before the strike is
  // finished at 3.2.
  const added = K(f, 3.05, 3.85)
  // The first line starts at beat -0.3, so about a fifth of it is already written on frame 0. The
  // strike waits for the second line, which is finished at 2.5.
  return (
    <g opacity={1 - h} transform={`translate(0 ${(-34 * h).toFixed(2)})`}>
      <Write {...line} y={392} text={lines[0]} p={K(f, -0.3, 1.1)} />
      <Write {...line} y={652} text={lines[1]} p={K(f, 0.9, 2.5)} />
      <Ln pts={wob(...strike, 4, 4, 24)} p={EK(f, 2.8, 3.2)} stroke={c.lime} w={10} />
      <Ln pts={sign} p={added} stroke={c.lime} w={7} />
      <Write {...line} x={mid} y={insert.y} text={insert.text} size={80} fill={c.lime} p={added} />
    </g>
  )
}

/** The way of the dragged file into the drop zone. */
const arcPoint = ([x, y]: P, q: number): P => {
  // A quadratic curve pulled up towards y = 300. Its middle point lies halfway across, so x moves
  // evenly with `q`: from (330, 520), q = 0.5 gives (855, 408.75).
  const bend = (from: number, over: number, to: number) => (1 - q) ** 2 * from + 2 * q * (1 - q) * over + q ** 2 * to
  return [bend(x, (x + ZONE[0]) / 2, ZONE[0]), bend(y, 300, ZONE[1])]
}

/**
 * The files fly in half a beat apart, form a row on the right, and move aside to the left. Files 1
 * and 2 then dim to 0.55 and leave with `gone`; file 0 is dragged along the arc and vanishes in
 * the zone.
 */
function FlyingFile({ ctx, i, gone }: { ctx: Ctx; i: number; gone: number }) {
  const { f } = ctx
  const start = 7 + i / 2
  const arrived = K(f, start, start + 0.7)
  if (arrived <= 0) return null
  const p = backOut(arrived)
  const aside = IK(f, 9.6, 10.4)
  // Two moves in one: `p` brings the file from its start into the row, then `aside` takes it from
  // there to the left. The last file has landed by 8.7, before `aside` begins at 9.6.
  const fly = (from: number, row: number, left: number) => lerp(lerp(from, row, p), left, aside)
  const [tx, ty, tr] = [1545 + (i - 1) * 150, 470 + Math.abs(i - 1) * 22, (i - 1) * 7]
  const [lx, ly] = [330 + i * DROP_TEXT.fileStep, 520 + 10 * i]
  const place = { x: fly(tx + 700, tx, lx), y: fly(ty - 90, ty, ly), rot: fly(tr + 22, tr, (i - 1) * 5) }
  if (i > 0) {
    const op = (1 - 0.45 * EK(f, 10.6, 11.1)) * (1 - gone)
    return <FileCard ctx={ctx} i={i} {...place} s={0.82} op={op} label={0} />
  }
  const dq = IK(f, 10.6, 11.8)
  const dropped = K(f, 11.8, 12.3)
  const arc = arcPoint([lx, ly], dq)
  // Until the drag starts this is 0 and the file keeps to `place`; from a tenth of the way on, the
  // arc alone counts. The arc begins where `place` has come to rest, so nothing jumps.
  const onArc = clamp(10 * dq)
  const [x, y] = [lerp(place.x, arc[0], onArc), lerp(place.y, arc[1], onArc)]
  // While it fades, the file shrinks to 0.74 × 0.55 = 0.41, close to the 0.4 at which the handout
  // later starts to grow.
  const s = lerp(0.82, 0.74, dq) * (1 - 0.45 * dropped)
  return <FileCard ctx={ctx} i={0} x={x} y={y} rot={lerp(place.rot, 0, dq)} s={s} op={1 - dropped} label={0} />
}

function DropZone({ ctx, z, flash }: { ctx: Ctx; z: number; flash: number }) {
  const { c } = ctx
  const box = { x: 1000, y: 230, width: 760, height: 570, rx: 28 }
  const grown = `translate(${ZONE}) scale(${lerp(0.96, 1, z).toFixed(4)}) translate(${-ZONE[0]} ${-ZONE[1]})`
  // At the drop the outline jumps from 3 to 5 and eases back to 3.
  const stroke = { stroke: c.lime, strokeWidth: flash > 0 ? lerp(5, 3, flash) : 3, strokeDasharray: "18 14" }
  return (
    <g opacity={z} transform={grown}>
      {flash > 0 && <rect {...box} fill={c.lime} opacity={0.07 * (1 - flash) + 0.025} />}
      <rect {...box} fill="none" {...stroke} opacity={0.85} />
      <Note
        ctx={ctx}
        x={ZONE[0]}
        y={282}
        size={24}
        weight={700}
        fill={c.chalk}
        op={0.55}
        anchor="middle"
        ls={DROP_TEXT.zoneSpacing}
      >
        {DROP_TEXT.zone}
      </Note>
    </g>
  )
}

function DropWords({ ctx, z, flash }: { ctx: Ctx; z: number; flash: number }) {
  const { c } = ctx
  const word = { ctx, x: ZONE[0], fill: c.chalk, anchor: "middle" } as const
  const down: P[] = [
    [ZONE[0], 400],
    [ZONE[0], 470],
  ]
  // The prompt is gone at flash = 0.33, while the next words start to show at 0.1, so the two
  // cross briefly. The writing is finished at 0.54, which is beat 12.45.
  return (
    <g opacity={z}>
      <g opacity={1 - clamp(3 * flash)}>
        <Arrow pts={down} stroke={c.chalk} w={6} op={0.6} size={20} />
        <Write {...word} y={570} text={DROP_TEXT.prompt} size={64} op={0.7} />
      </g>
      <g opacity={clamp(3 * flash - 0.3)}>
        <Write {...word} y={560} text={DROP_TEXT.loaded} size={72} p={clamp(2.4 * flash - 0.3)} />
      </g>
    </g>
  )
}

function DropCursor({ ctx: { f, c } }: { ctx: Ctx }) {
  const op = clamp(2 * K(f, 10.1, 10.5)) * (1 - K(f, 11.9, 12.3))
  const near = EK(f, 10.1, 10.55)
  // The start and the beats must equal those of file 0 in FlyingFile, or the cursor drifts off the
  // file it drags.
  const [x, y] = arcPoint([330, 520], IK(f, 10.6, 11.8))
  // Pressed just before the drag starts at 10.6, and released from 11.8, as the file lands.
  const down = K(f, 10.45, 10.7) * (1 - K(f, 11.8, 12))
  return (
    op > 0 && (
      <g opacity={op}>
        <Cursor x={lerp(490, x + 24, near)} y={lerp(700, y + 36, near)} down={down} c={c} />
      </g>
    )
  )
}

/** Grows out of the drop zone into its place, and is read from top to bottom. */
function Handout({ ctx }: { ctx: Ctx }) {
  const { f } = ctx
  const q = IK(f, 13.3, 14.2)
  const exit = exitOf(ctx)
  // `exit` lowers the page by up to 160 while it fades.
  const [x, y, s] = [lerp(1260, PAGE1.x, q), lerp(355, PAGE1.y + 160 * exit, q), lerp(0.4, PAGE1.s, q)]
  return <Page ctx={ctx} x={x} y={y} s={s} op={clamp(3 * q) * (1 - exit)} m={{ scan: K(f, 14.7, 15.9) }} />
}

function DraftChip({ ctx, q }: { ctx: Ctx; q: number }) {
  const { c } = ctx
  // Spans the row of tiles below: both start at 760 and end at 1802, which is 760 + 3 × 264 + 250.
  const pill = { x: 760, y: 158, width: 1042, height: 80, rx: 40 }
  return (
    q > 0 && (
      <g opacity={q} transform={`translate(${(40 * (1 - q)).toFixed(2)} 0)`}>
        <rect {...pill} fill={c.card} />
        <rect {...pill} fill="none" stroke={c.lime} strokeOpacity={0.75} strokeWidth={2} />
        <Cloud x={812} y={194} s={1.15} fill={c.lime} />
        <Note ctx={ctx} x={858} y={210} size={32} weight={700} fill={c.chalk} op={1}>
          {DROP_TEXT.drafted}
        </Note>
        <Note ctx={ctx} x={1772} y={208} size={26} fill={c.muted} op={1} anchor="end">
          {DROP_TEXT.online}
        </Note>
      </g>
    )
  )
}
