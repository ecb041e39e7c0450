// The end of chapter 5: the page becomes a film in a player, the fable a paragraph, and the paragraph the brand's mark.
import { clamp, ease, lerp, seeded, useCanvas } from "@quenlomir/scene"
import { Bug, HaloDefs } from "./bug.tsx"
import type { ChapterProps, Copy, Cut } from "./cut.tsx"
import { Grain, Note } from "./furniture.tsx"
import { Page } from "./page.tsx"
import { zoom } from "./scene-grid.tsx"
import { spline, stateFor } from "./state.tsx"
import { sprite } from "./swarm.tsx"
import { FULL, f1, glide, H, mix, nz, type Pal, type Point, place, sm, VIEW, W, win } from "./tools.tsx"

declare const CUT: Cut

/** Seconds of the shorter cut. From `fly0` on, the longer one is `CUT.late` behind. */
export const END = {
  pull0: 63.2,
  pull1: 65.2,
  fly0: 69.6,
  bars0: 70.6,
  fly1: 72.1,
  mark0: 72.3,
  mark1: 73.8,
}

/** The brand's mark, on a square of 100 units: three bars, and a key that plays. */
const MARK_BARS = [
  [16, 20, 68],
  [16, 43.5, 68],
  [16, 67, 41.4],
]
/**
 * The height of each bar in units of the mark; the rows of `MARK_BARS` hold left, top and width.
 */
const MARK_STROKE = 13
/**
 * The left edge, the middle height and the full height of the triangle.
 */
const MARK_KEY = { x: 64.5, cy: 73.5, h: 22.75 }
/**
 * The triangle is 0.9 of its height wide, so 0.45 is the middle of its width. The firefly's point
 * is laid on this centre.
 */
const KEY_CENTRE: Point = [MARK_KEY.x + 0.45 * MARK_KEY.h, MARK_KEY.cy]
const PLAY_ROUNDING = 2.73

/**
 * Pixels of the picture for one unit of the mark: a bar 13 units high ends at 53.3.
 */
const UNIT = 4.1
const MARK_MIDDLE = 455
const MARK_GAP = 60

/** Mark and name stand in the middle as one group. */
export function closing(name: string) {
  // The mark spans 69 units, from the bars' left edge at 16 to the tip of the key at about 85.
  // With a name 400 wide the group is 282.9 + 60 + 400 = 742.9, and starts 371.45 left of the
  // middle.
  const left = W / 2 - (69 * UNIT + MARK_GAP + CUT.ending.nameWidth(name)) / 2
  // The corner of the mark's square, not of its first bar: the bars begin 16 units further right.
  const [tx, ty] = [left - 16 * UNIT, MARK_MIDDLE - 53 * UNIT]
  const key: Point = [tx + KEY_CENTRE[0] * UNIT, ty + KEY_CENTRE[1] * UNIT]
  return { nameLeft: left + 69 * UNIT + MARK_GAP, tx, ty, key }
}

/** The firefly: from the moon in the player to the end of the paragraph, and on into the mark. */
export function flightAt(t: number, copy: Copy): Point {
  // Until `mark0` she follows a curve through three timed points, then goes straight to the key.
  // The straight part starts from the same `end` as the curve's last point, so a change to one
  // must keep them equal.
  const { player, x, middles, widths } = CUT.ending
  const size = player.w / W
  // 52 beyond the end of the third block, at the height of its middle.
  const end: Point = [x + widths(copy)[2] + 52, middles[2]]
  if (t >= END.mark0) {
    const { key } = closing(copy.brand.name)
    const toMark = glide(END.mark0, END.mark1, t)
    return [lerp(end[0], key[0], toMark), lerp(end[1], key[1], toMark)]
  }
  // The first point is a place on the full page, shrunk into the player. The second is passed at
  // about 70.98, which is 0.55 of the way in time.
  const keys = [
    [END.fly0, player.x + 1390 * size, player.y + 292 * size],
    [lerp(END.fly0, END.fly1, 0.55), 1500, 640],
    [END.fly1, ...end],
  ] as const
  return spline(keys, t)
}

export function Finale({ T, pal, copy, frame, sans }: ChapterProps) {
  // Two clocks run from here on: `T` is the film's second, `t` the same moment in the shorter cut.
  // If `CUT.late` is 2, her flight at `t` 69.6 starts when `T` is 71.6. The player's arrival is
  // timed by `T`, its leaving and all that follows by `t`.
  const t = T - CUT.late
  // Counted back from the film's own end, so the fade out keeps its place however late the cut
  // runs. It is complete 0.05 seconds before the end.
  const leaving = 1 - sm(CUT.end - 0.75, CUT.end - 0.05, T)
  const caption = win(T, 65.1, 70 + CUT.late, 0.6, 0.5)
  const drift = sm(72, 74.5, t) * leaving
  return (
    <div style={{ ...FULL, overflow: "hidden", background: mix(pal.ink, "#000000", 0.25) }}>
      <Grain pal={pal} id="eg" />
      <Player {...{ T, pal, copy, frame, sans }} />
      {caption > 0 && (
        <div
          style={{
            ...FULL,
            ...CUT.face,
            ...CUT.ending.caption,
            textAlign: "center",
            color: pal.glow,
            opacity: caption,
          }}
        >
          {copy.notes.ch5?.[0]}
        </div>
      )}
      {[0, 1, 2].map(j => {
        // Each block starts 0.22 seconds after the one before and takes 0.9, so the third melts
        // from 71.04 to 71.94. `Closing` uses the same formula for its bars; change both, or text
        // and bar part company.
        const melt = clamp((t - END.bars0 - 0.22 * j) / 0.9)
        // The text is gone at a melt of 0.625, when 1.6 times it reaches 1, so the bar is alone
        // for the last part of its growth.
        const opacity = sm(65.5 + 0.35 * j, 66.1 + 0.35 * j, T) * (1 - clamp(1.6 * melt)) * leaving
        const filter = melt > 0 ? `blur(${f1(6 * melt)}px)` : undefined
        return (
          opacity > 0 && (
            <div key={j} style={{ ...FULL, opacity, filter }}>
              {CUT.ending.block(copy, j, pal)}
            </div>
          )
        )
      })}
      {drift > 0 && (
        <canvas
          width={W}
          height={H}
          style={{ ...FULL, opacity: drift }}
          ref={useCanvas(frame, context => drawDrifting(context, t, pal))}
        />
      )}
      <Closing {...{ t, pal, copy, sans }} leaving={leaving} />
    </div>
  )
}

/**
 * Shrinks the running page 5 into a player, then fades it out while the firefly has already set
 * off.
 */
function Player({ T, pal, copy, frame, sans }: ChapterProps) {
  const { player, aside } = CUT.ending
  const staying = 1 - sm(69.4, 70.4, T - CUT.late)
  // Once it has faded, the page is no longer drawn at all.
  if (staying <= 0) return null
  const pull = glide(END.pull0, END.pull1, T)
  // From 64.8 to 65.5, across the end of the pull. The page's story text fades by the same amount
  // as the controls come.
  const controls = sm(END.pull1 - 0.4, END.pull1 + 0.3, T)
  const chrome = controls * staying
  const scale = zoom(1, player.w / W, pull)
  // With the origin at the top left, the translation alone sets the corner. The radius is divided
  // by the scale because the transform shrinks it too: at a scale of 0.6 it is 60, which shows as
  // 36.
  const frameStyle = {
    ...FULL,
    transform: `translate(${f1(player.x * pull)}px, ${f1(player.y * pull)}px) scale(${scale.toFixed(4)})`,
    transformOrigin: "0 0",
    opacity: staying,
    overflow: "hidden",
    borderRadius: f1((36 * pull) / scale),
    boxShadow: pull > 0 ? `0 40px 120px rgba(0,0,0,${(0.6 * pull).toFixed(3)})` : undefined,
  }
  // Takes only the second line of the note, since the first is the caption; `aside` may break it
  // into several. Without a note there are no lines.
  const lines = aside(copy.notes.ch5?.slice(1, 2) ?? []).map(t => ({ t, s: 36, b: true }))
  // The progress bar covers chapter 5 alone, which starts at 60. With an end of 82 it is half
  // full, 780 of 1560, at second 71.
  const length = CUT.end - 60
  return (
    <>
      <div style={frameStyle}>
        <Page page={5} T={T} style="ink" {...{ pal, copy, frame }} id="p5" textFade={1 - controls} />
        {chrome > 0 && (
          <svg width={W} height={150} style={{ ...place(0, H - 150), opacity: chrome }}>
            <defs>
              <linearGradient id="p5band" x1={0} y1={0} x2={0} y2={1}>
                <stop offset={0} stopColor={pal.ink} stopOpacity={0} />
                <stop offset={1} stopColor={pal.ink} stopOpacity={0.9} />
              </linearGradient>
            </defs>
            <rect width={W} height={150} fill="url(#p5band)" />
            <circle cx={110} cy={86} r={44} fill={pal.glow} />
            <path d="M98 64L130 86L98 108Z" fill={pal.ink} stroke={pal.ink} strokeWidth={6} strokeLinejoin="round" />
            <rect x={190} y={80} width={1560} height={12} rx={6} fill={pal.paper} opacity={0.3} />
            <rect x={190} y={80} width={f1(1560 * clamp((T - 60) / length))} height={12} rx={6} fill={pal.glow} />
          </svg>
        )}
      </div>
      {chrome > 0 && (
        <div style={{ ...place(player.x + player.w + 56, player.y + 90), opacity: chrome }}>
          <Note lines={lines} a={sm(66.2, 66.9, T) * staying} x={0} y={0} pal={pal} sans={sans} rot={1.2} />
        </div>
      )}
    </>
  )
}

/**
 * `t` is in seconds of the shorter cut, while `leaving` was already worked out from the film's own
 * second.
 */
type ClosingProps = { t: number; pal: Pal; copy: Copy; sans: string; leaving: number }

/**
 * Paints the bars first and the firefly after them, so she stays on top when she becomes the key.
 */
function Closing({ t, pal, copy, sans, leaving }: ClosingProps) {
  const { name = "", tagline = "" } = copy.brand
  const { ending } = CUT
  const toMark = glide(END.mark0, END.mark1, t)
  const { nameLeft, tx, ty } = closing(name)
  // Name, tagline and credit come one after another, the first once the mark is complete at 73.8.
  const [nameIn, taglineIn, creditIn] = [sm(74, 74.8, t), sm(75, 75.8, t), sm(76.6, 77.4, t)]
  // `shift` and `half` are measures and not CSS, so they are taken out before the rest serves as
  // the style.
  const { shift, half, ...type } = ending.tagline
  const inner = half(tagline)
  // Two thin lines beside the tagline, each growing from its outer end towards the text. Half way
  // in they are 75 wide, and the right one has its start moved 75 outwards, so its outer end stays
  // still.
  const rule = { y: 735, width: f1(150 * taglineIn), height: 2, fill: pal.mist }
  return (
    <svg {...VIEW} opacity={leaving} fontFamily={sans}>
      {ending.widths(copy).map((width, j) => {
        // The growth of the bar, on the timing of the melting text but eased.
        const g = ease(clamp((t - END.bars0 - 0.22 * j) / 0.9))
        if (g <= 0) return null
        // There are three bars, so `widths` must not give more than three numbers.
        const [x, y, w] = MARK_BARS[j]
        // Grows to 32 in the paragraph, then to 53.3 in the mark.
        const h = lerp(30 * g + 2, MARK_STROKE * UNIT, toMark)
        // Each measure goes from the place of the text block to that of the mark's bar. The width
        // never falls below the height, so a bar that has just begun is a dot and not an upright
        // sliver.
        const box = {
          x: f1(lerp(ending.x, tx + x * UNIT, toMark)),
          y: f1(lerp(ending.middles[j] - 15 * g, ty + y * UNIT, toMark)),
          width: f1(Math.max(h, lerp(width * g, w * UNIT, toMark))),
          height: f1(h),
          rx: f1(h / 2),
        }
        return <rect key={j} {...box} fill={pal.paper} opacity={clamp(1.3 * g)} />
      })}
      <Flyer t={t} pal={pal} copy={copy} toMark={toMark} />
      {nameIn > 0 && (
        <g opacity={nameIn} transform={`translate(${f1(-(1 - nameIn) * 26)} 0)`}>
          {ending.name(copy, nameLeft, MARK_MIDDLE, sans, pal)}
        </g>
      )}
      {taglineIn > 0 && (
        <g opacity={taglineIn}>
          <rect x={W / 2 - inner - 150} {...rule} />
          <rect x={f1(W / 2 + inner + 150 * (1 - taglineIn))} {...rule} />
          <text x={W / 2 + shift} y={736} textAnchor="middle" dominantBaseline="central" fill={pal.paper} style={type}>
            {tagline}
          </text>
        </g>
      )}
      <text
        x={W / 2}
        y={1010}
        textAnchor="middle"
        fontSize={ending.creditSize}
        fill={pal.paper}
        opacity={0.55 * creditIn}
      >
        {ending.credit(copy)}
      </text>
    </svg>
  )
}

/** She lands where the paragraph ends, and becomes the key that plays. */
function Flyer({ t, pal, copy, toMark }: { t: number; pal: Pal; copy: Copy; toMark: number }) {
  // `flightAt` has its first point at `fly0`, so there is nothing to place before then.
  if (t < END.fly0) return null
  const F = flightAt(t, copy)
  // Goes from 0 to 1 between 71.95 and 72.45, around the moment she arrives; the firefly fades out
  // as the key fades in.
  const landed = sm(END.fly1 - 0.15, END.fly1 + 0.35, t)
  const isFlying = t < END.fly1
  const k = 1.6 * (1 - 0.6 * landed)
  // A scaling about her own point, so that she changes size without moving: at x 1000 and k 1.6
  // the offset is -600, and 1.6 × 1000 - 600 is 1000 again.
  const L = { s: k, ox: F[0] * (1 - k), oy: F[1] * (1 - k) }
  // The height of the key, from 30 at the end of the paragraph to about 93.3 in the mark.
  const size = lerp(30, MARK_KEY.h * UNIT, toMark)
  // Pixels for one unit of the key, which opens from 0.4 of its size as she lands. At the end it
  // equals `UNIT`, so the key fits the bars.
  const unit = (size / MARK_KEY.h) * (0.4 + 0.6 * ease(landed))
  const { x, cy, h } = MARK_KEY
  const isOut = t < 80 && landed < 1
  return (
    <>
      {isOut && (
        <g opacity={1 - landed}>
          <defs>
            <radialGradient id="flyer">
              <stop offset={0} stopColor={pal.glow} stopOpacity={0.85} />
              <stop offset={0.35} stopColor={pal.glow} stopOpacity={0.25} />
              <stop offset={1} stopColor={pal.glow} stopOpacity={0} />
            </radialGradient>
          </defs>
          {stateFor(5, t + CUT.late).hero && (
            <>
              <HaloDefs id="flyerh" pal={pal} />
              <Bug
                h={{ p: F, ang: isFlying ? -12 : 0, fly: isFlying ? 1 : 0.3, glow: 1, scale: 1 }}
                {...{ L, pal }}
                id="flyerh"
                style="ink"
              />
            </>
          )}
          <circle cx={f1(F[0])} cy={f1(F[1])} r={70} fill="url(#flyer)" />
        </g>
      )}
      {landed > 0 && (
        <g
          transform={`translate(${f1(F[0])} ${f1(F[1])}) scale(${unit.toFixed(4)}) translate(${-KEY_CENTRE[0]} ${-KEY_CENTRE[1]})`}
          opacity={clamp(1.5 * landed)}
          fill={pal.glow}
        >
          <circle cx={KEY_CENTRE[0]} cy={KEY_CENTRE[1]} r={22 * (1 - 0.5 * toMark)} opacity={1 - 0.7 * toMark} />
          <path
            d={`M${x} ${cy - h / 2}L${x + 0.9 * h} ${cy}L${x} ${cy + h / 2}Z`}
            stroke={pal.glow}
            strokeWidth={PLAY_ROUNDING}
            strokeLinejoin="round"
          />
        </g>
      )}
    </>
  )
}

/** They rise and wander around the mark, and keep away from its middle. */
function drawDrifting(context: CanvasRenderingContext2D, t: number, pal: Pal): void {
  // The same seed for every frame gives each light the same start and pace again, so its place
  // depends on `t` alone and frames can be drawn in any order.
  const r = seeded("finale-flies")
  const image = sprite(pal.glow)
  context.globalCompositeOperation = "lighter"
  for (let i = 0; i < 70; i++) {
    // Five draws for each light, in this order; one more or fewer would move all the lights that
    // follow.
    const [x0, y0, ph, sz, v] = [r() * W, r() * H, 10 * r(), 10 + 22 * r(), 0.15 + 0.35 * r()]
    const x = x0 + nz(0.36 * v * t, ph) * 160
    // The rise counts from 72, when the canvas starts to fade in: at a pace of 0.5 a light has
    // climbed 9 pixels by 74, besides its wandering.
    const y = y0 - 9 * v * (t - 72) + nz(0.1 * t, ph + 7) * 90
    // Dividing the sideways distance by 1.6 makes the empty middle a wide ellipse, 416 to each
    // side and 260 up and down.
    const d = Math.hypot((x - 960) / 1.6, y - 520)
    // The first factor twinkles between 0.18 and 0.48. The second is 0 within a distance of 260, a
    // half at 390 and full from 520, so lights fade as they near the mark.
    context.globalAlpha = (0.18 + 0.3 * (0.5 + 0.5 * Math.sin((1 + v) * t + ph))) * clamp((d - 260) / 260)
    context.drawImage(image, x - sz / 2, y - sz / 2, sz, sz)
  }
}
