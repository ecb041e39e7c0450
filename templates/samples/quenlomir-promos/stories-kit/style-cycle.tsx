// Chapter 3: the same shot of the same page in ink wash, line art, pixels and cut paper, and back.
import { clamp, ease, easeInOut, useCanvas } from "@quenlomir/scene"
import type { ChapterProps, Copy, Cut } from "./cut.tsx"
import { Grain, Note, noteLines } from "./furniture.tsx"
import { InkWorld } from "./ink-world.tsx"
import { Actors, Page, type Style, THIRD_LINE } from "./page.tsx"
import { drawPixelFrame, mosaicAt } from "./pixels.tsx"
import { stateFor } from "./state.tsx"
import { FULL, f1, H, mix, type Pal, rgba, sm, VIEW, W, win } from "./tools.tsx"
import { PageTurn } from "./turn.tsx"

/**
 * Nothing is defined here: the film module that takes in this code must have its own CUT, because
 * the note's place, the story line and its rate are read from it while drawing.
 */
declare const CUT: Cut

/** On the beats of the waltz, three in two seconds. */
export const STY = {
  line0: 31.333,
  line1: 32.7,
  px0: 34.667,
  px1: 36.2,
  turn0: 38,
  turn1: 39.4,
  ink0: 41.333,
  ink1: 43.4,
}

/**
 * Stacks three layers in paint order: the picture, the style names, the note. The note stands
 * fully from 32.95 to 40.85 and is gone at 41.3, just before the ink blots start at 41.333.
 */
export function StyleCycle(props: ChapterProps) {
  const { T, pal, copy, sans } = props
  const { x, y, from, sizes } = CUT.notes.ch3
  const a = win(T, from, 41.3, 0.55, 0.45)
  return (
    <>
      <Picture {...props} />
      <Chips {...props} />
      <Note lines={noteLines(copy.notes.ch3, sizes)} {...{ a, x, y, pal, sans }} rot={-1} />
    </>
  )
}

/**
 * Chooses by the film's second which drawing of page 3 shows. The tests run in time order and each
 * relies on the earlier ones having failed, so a new stretch has to go in at its place.
 */
function Picture({ T, pal, copy, frame }: ChapterProps) {
  const page = (style: Style, id: string, more = {}) => (
    <Page page={3} {...{ T, style, pal, copy, frame, id }} {...more} />
  )
  const through = (from: number, to: number) => (T - from) / (to - from)
  if (T < STY.line0 || T >= STY.ink1) return page("ink", "p3")
  if (T < STY.line1) {
    const q = through(STY.line0, STY.line1)
    // The strokes are complete at q = 0.8, while the wash above them is still fading, so the last
    // fifth uncovers a finished drawing.
    const draw = clamp(1.25 * q)
    const left = 1 - sm(0.35, 1, q)
    // On black, so that the screen adds the strokes and nothing else.
    const strokes = { draw, pal: { ...pal, ink: "#000000" }, grain: 0, textFade: 0 }
    return (
      <>
        {page("line", "p3l", { draw })}
        <div style={{ ...FULL, opacity: left }}>{page("ink", "p3")}</div>
        <div style={{ ...FULL, opacity: sm(0, 0.3, q) * left, mixBlendMode: "screen" }}>
          {page("line", "p3s", strokes)}
        </div>
      </>
    )
  }
  if (T < STY.px0) return page("line", "p3l")
  if (T < STY.px1) return <Mosaic {...{ T, pal, copy, frame }} q={through(STY.px0, STY.px1)} />
  if (T < STY.turn0) return page("pixel", "p3x")
  if (T < STY.turn1) {
    return (
      <PageTurn
        p={through(STY.turn0, STY.turn1)}
        under={page("paper", "p3p")}
        over={page("pixel", "p3x")}
        pal={pal}
        id="t3"
      />
    )
  }
  if (T < STY.ink0) return page("paper", "p3p")
  // The blots cover the paper page's own grain and sentence, so both are painted once more above
  // them; without that the sentence would vanish under the ink.
  return (
    <>
      {page("paper", "p3p")}
      <InkBlots T={T} pal={pal} q={clamp(through(STY.ink0, STY.ink1))} />
      <Grain pal={pal} id="p3bg" />
      <ThirdLine {...{ T, pal, copy }} />
    </>
  )
}

const ThirdLine = ({ T, pal, copy }: { T: number; pal: Pal; copy: Copy }) =>
  copy.story[2] ? CUT.story({ rows: copy.story[2], start: THIRD_LINE, rate: CUT.rate, alpha: 1 }, T, pal) : null

type MosaicProps = { T: number; pal: Pal; copy: Copy; frame: number; q: number }

function Mosaic({ T, pal, copy, frame, q }: MosaicProps) {
  // `block` and `kind` come as a pair: the line drawing coarsens up to q = 0.5, then the pixel art
  // sharpens.
  const { block, kind } = mosaicAt(q, ease)
  const S = stateFor(3, T)
  return (
    <div style={{ ...FULL, background: pal.ink }}>
      <canvas
        width={W}
        height={H}
        style={FULL}
        ref={useCanvas(frame, context => drawPixelFrame(context, S, pal, block, kind))}
      />
      <Grain pal={pal} id="p3mg" />
      <ThirdLine {...{ T, pal, copy }} />
    </div>
  )
}

const BLOTS = [
  { x: 1012, y: 455, delay: 0, size: 1 },
  { x: 430, y: 820, delay: 0.14, size: 0.85 },
  { x: 1560, y: 300, delay: 0.22, size: 0.8 },
  { x: 1500, y: 940, delay: 0.3, size: 0.75 },
  { x: 300, y: 260, delay: 0.36, size: 0.7 },
]

/** Drops of ink run over the cut paper, and inside them the picture is wash again. */
function InkBlots({ T, pal, q }: { T: number; pal: Pal; q: number }) {
  const S = stateFor(3, T)
  // A drop waits until q passes its delay and then has the rest of the time, so they finish
  // together at q = 1: with a delay of 0.3, q = 0.65 is half its way. Drops still at radius 0 are
  // left out.
  const blots = BLOTS.map(({ x, y, delay, size }) => ({
    cx: x,
    cy: y,
    r: f1(1700 * size * easeInOut(clamp((q - delay) / (1 - delay)))),
  })).filter(({ r }) => r > 0)
  return (
    <svg {...VIEW}>
      <defs>
        <filter id="p3rough" filterUnits="userSpaceOnUse" x={-400} y={-400} width={W + 800} height={H + 800}>
          <feTurbulence type="fractalNoise" baseFrequency={0.007} numOctaves={4} seed={31} result="noise" />
          <feDisplacementMap in="SourceGraphic" in2="noise" scale={190} xChannelSelector="R" yChannelSelector="G" />
          <feGaussianBlur stdDeviation={7} />
        </filter>
        <mask id="p3blots" maskUnits="userSpaceOnUse" x={0} y={0} width={W} height={H}>
          <rect width={W} height={H} fill="#000" />
          <g filter="url(#p3rough)" fill="#fff">
            {blots.map(blot => (
              <circle key={blot.cx} {...blot} />
            ))}
          </g>
        </mask>
      </defs>
      <g mask="url(#p3blots)">
        <InkWorld S={S} pal={pal} id="p3b" />
        <Actors page={3} S={S} pal={pal} id="p3b" style="ink" />
      </g>
      <g
        filter="url(#p3rough)"
        fill="none"
        stroke={mix(pal.ink, "#000000", 0.5)}
        strokeWidth={34}
        opacity={0.55 * (1 - q)}
      >
        {blots.map(blot => (
          <circle key={blot.cx} {...blot} />
        ))}
      </g>
    </svg>
  )
}

/** The next style's name lights shortly after its picture has begun to come. */
export function styleAt(T: number): number {
  // The first threshold still ahead gives the index: at T = 35 that is 35.017, so 1, the second
  // name. From 41.783 on none is ahead, findIndex gives -1, and the floor of 0 lights the first
  // name again.
  const next = [STY.line0 + 0.45, STY.px0 + 0.35, STY.turn0 + 0.45, STY.ink0 + 0.45].findIndex(from => T < from)
  return Math.max(0, next)
}

function Chips({ T, pal, copy, sans }: ChapterProps) {
  const shown = win(T, 30.5, 42, 0.5, 0.5)
  if (shown <= 0) return null
  const { ink, paper } = pal
  const box = { position: "absolute", right: 96, top: 72, display: "flex", gap: 14, opacity: shown } as const
  return (
    <div style={{ ...box, transform: `translateY(${f1(-(1 - ease(shown)) * 14)}px)` }}>
      {copy.styles.slice(0, 4).map((name, i) => {
        // The current name is dark on paper colour; the others have the pair turned round.
        const [ground, text, border] =
          i === styleAt(T) ? [paper, ink, paper] : [rgba(ink, 0.72), paper, rgba(paper, 0.45)]
        const pill = {
          padding: "10px 24px",
          borderRadius: 30,
          border: `2px solid ${border}`,
          background: ground,
          color: text,
        }
        return (
          <span key={i} style={{ ...pill, font: `700 30px ${sans}`, whiteSpace: "pre" }}>
            {name}
          </span>
        )
      })}
    </div>
  )
}
