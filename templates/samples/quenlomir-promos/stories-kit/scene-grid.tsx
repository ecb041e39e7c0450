// Chapter 2: the page shrinks into a wall of the film's first four scenes, and the view goes on into the third.
import { clamp, ease, lerp } from "@quenlomir/scene"
import type { ChapterProps, Cut } from "./cut.tsx"
import { Grain } from "./furniture.tsx"
import { Page } from "./page.tsx"
import { FULL, f1, glide, H, inkGlow, mix, type Pal, place, sm, W } from "./tools.tsx"

declare const CUT: Cut

/**
 * Film seconds: the page shrinks into the wall between out0 and out1, and the view goes into the
 * third cell between in0 and in1.
 */
export const GRID = { out0: 19.6, out1: 21.2, in0: 26.7, in1: 28 }

const SMALL = 0.29
const GAP = 26
const LEFT = 690
const TOP = 236
const RIGHT = LEFT + SMALL * W + GAP
const LOWER = TOP + SMALL * H + GAP
const CELLS = [
  [LEFT, TOP],
  [RIGHT, TOP],
  [LEFT, LOWER],
  [RIGHT, LOWER],
]

/** From one size to the other evenly in logarithm, so that it looks even. */
export const zoom = (from: number, to: number, t: number) => Math.exp(lerp(Math.log(from), Math.log(to), t))

/** What each cell shows: the third arrives at chapter 3's first frame as the view arrives in it. */
export const timeIn = (cell: number, T: number) =>
  [9.6 + 0.35 * (T - GRID.out0), T, 28 - 0.15 * (28 - T), 53.4 + 0.45 * (T - GRID.out0)][cell - 1]

export function Grid({ T, pal, copy, frame, sans }: ChapterProps) {
  const out = glide(GRID.out0, GRID.out1, T)
  const push = glide(GRID.in0, GRID.in1, T)
  // Grows from 1 to 1 / 0.29, about 3.45, which brings the third cell to exactly full size.
  const view = zoom(SMALL, 1, push) / SMALL
  // Moves the wall so that the third cell's corner travels from its place to the frame's corner.
  // At push 0 both offsets are 0; at push 1 x is 0 - 690 / 0.29, about -2379.
  const [x, y] = [lerp(LEFT, 0, push) - view * LEFT, lerp(LOWER, 0, push) - view * LOWER]
  const leaving = 1 - sm(GRID.in0 + 0.1, GRID.in0 + 0.8, T)

  const cell = (n: number) => {
    const [left, top] = CELLS[n - 1]
    // Page 2 is the one that fills the frame when the chapter opens, so it is there from the start
    // and shrinks into its cell.
    const isFirst = n === 2
    const delay = n === 1 ? 0 : n === 3 ? 0.25 : 0.5
    // The others come in as the shrinking ends: cell 1 from 20.65, cell 3 from 20.9 and cell 4
    // from 21.15, each within 0.6 seconds.
    const a = isFirst ? 1 : ease(clamp((T - GRID.out1 + 0.55 - delay) / 0.6))
    const opacity = a * (n === 3 ? 1 : leaving)
    // An invisible cell is left out altogether, which saves drawing a whole page.
    if (opacity <= 0) return null
    const scale = isFirst ? zoom(1, SMALL, out) : SMALL
    const [dx, dy] = isFirst ? [left * out, top * out] : [left, top + (1 - a) * 30]
    const place = `translate(${f1(dx)}px, ${f1(dy)}px) scale(${scale.toFixed(4)})`
    // While the view goes in, the third page gains its grain and loses its story line, and at push
    // 1 Page leaves the line out. Page 2 sheds its grain as it shrinks.
    const text = n === 3 ? { grain: push, textFade: 1 - push } : { grain: isFirst ? 1 - out : 0 }
    return (
      <div key={n} style={{ ...FULL, transform: place, transformOrigin: "0 0", opacity }}>
        <Page page={n} T={timeIn(n, T)} style="ink" {...{ pal, copy, frame }} mini id={`c${n}`} {...text} />
        <CellFrame {...{ n, T, pal, sans }} shown={isFirst ? out : 1} />
      </div>
    )
  }
  // Page 2 comes last in the list so that it covers the other cells while it is still large.
  return (
    <div style={{ ...FULL, overflow: "hidden", background: mix(pal.ink, "#000000", 0.25) }}>
      <Grain pal={pal} id="gg" />
      <div
        style={{
          ...FULL,
          transform: `translate(${f1(x)}px, ${f1(y)}px) scale(${view.toFixed(4)})`,
          transformOrigin: "0 0",
        }}
      >
        {[1, 4, 3, 2].map(cell)}
      </div>
      <Column {...{ T, pal, copy, sans }} />
    </div>
  )
}

type CellFrameProps = { n: number; T: number; pal: Pal; sans: string; shown: number }

/** The outline, the number, and a bar that fills as if the four scenes played in turn. */
function CellFrame({ n, T, pal, sans, shown }: CellFrameProps) {
  // The bars run one after another for 1.1 seconds each: the third from 24.4 to 25.5, the fourth
  // until 26.6, just before the view starts moving at 26.7.
  const q = clamp((T - 22.2 - 1.1 * (n - 1)) / 1.1)
  const isPlaying = q > 0 && q < 1
  // Only the third number needs a fade of its own; the others vanish with their cells.
  const numberAt = n === 3 ? 1 - sm(GRID.in0, GRID.in0 + 0.6, T) : 1
  const shadow =
    shown > 0 ? `0 ${f1(30 * shown)}px ${f1(80 * shown)}px rgba(0,0,0,${(0.6 * shown).toFixed(3)})` : undefined
  const outline = { ...FULL, outline: `${f1(6 * shown)}px solid ${pal.paper}`, opacity: 0.9 * shown }
  const number = { font: `800 96px ${sans}`, color: pal.glow, textShadow: inkGlow(pal, [30, 0.9]) }
  const bar = shown * (isPlaying ? 1 : 0.55) * (1 - sm(GRID.in0, GRID.in0 + 0.4, T))
  // The shadow's negative z-index puts it under the page. The transform on the cell's div keeps it
  // inside that cell, or it would sink behind the wall's background.
  return (
    <>
      <div style={{ ...FULL, zIndex: -1, boxShadow: shadow }} />
      <div style={outline} />
      <div style={{ ...place(40, 30), ...number, opacity: shown * numberAt }}>{`0${n}`}</div>
      <div style={{ ...place(0, H - 22), width: f1(W * q), height: 22, background: pal.glow, opacity: bar }} />
    </>
  )
}

function Column({ T, pal, copy, sans }: Omit<ChapterProps, "frame">) {
  // The scenes pattern needs exactly one capturing group: split then puts the matches at the odd
  // places, which are the ones coloured below.
  const { line, gap, scenes, width, from } = CUT.column
  // Three notes at most, then the fourth entry as the aside. Without notes for this chapter the
  // column stays empty.
  const [notes, aside] = [(copy.notes.ch2 ?? []).slice(0, 3), copy.notes.ch2?.[3] ?? ""]
  const later = { font: `500 27px/1.5 ${sans}`, color: mix(pal.paper, pal.mist, 0.35), width, marginTop: 46 }
  return (
    <div style={{ ...place(104, 300), opacity: 1 - sm(GRID.in0, GRID.in0 + 0.5, T) }}>
      {notes.map((text, i) => {
        // The notes follow each other at 21.3, 21.8 and 22.3, sliding in from 30 units to the
        // left.
        const a = ease(clamp((T - 21.3 - 0.5 * i) / 0.6))
        const style = { ...CUT.face, ...line, marginTop: i ? gap : 0, color: pal.paper, opacity: a }
        return (
          <div key={i} style={{ ...style, transform: `translateX(${f1(-(1 - a) * 30)}px)` }}>
            {text.split(scenes).map((piece, k) => (
              // Every other piece is what the pattern has found.
              <span key={k} style={k % 2 ? { color: pal.glow } : undefined}>
                {piece}
              </span>
            ))}
          </div>
        )
      })}
      <div style={{ ...later, opacity: ease(clamp((T - from) / 0.6)) }}>
        {aside.split(" · ").map((part, i) => (
          <div key={i}>{part}</div>
        ))}
      </div>
    </div>
  )
}
