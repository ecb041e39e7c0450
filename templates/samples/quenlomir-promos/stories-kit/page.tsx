// One page of the picture book: a world in one of four styles, the firefly, the story's line.
import { clamp, useCanvas } from "@quenlomir/scene"
import { Bug, HaloDefs, type Hero, type Manner } from "./bug.tsx"
import type { Copy, Cut, StoryLine } from "./cut.tsx"
import { ChapterMark, Grain, type Mark } from "./furniture.tsx"
import { InkWorld } from "./ink-world.tsx"
import { K, type LT, layer, toScreen } from "./landscape.tsx"
import { LineWorld } from "./line-world.tsx"
import { PaperWorld } from "./paper-world.tsx"
import { drawPixelFrame } from "./pixels.tsx"
import { heroPos, type State, stateFor } from "./state.tsx"
import { drawSwarm } from "./swarm.tsx"
import { FULL, f1, H, mix, type Pal, VIEW, W, win } from "./tools.tsx"

/**
 * Only the type is declared here, so the value has to exist as a global at run time. storyLineFor
 * reads its rate, and Page calls its story function to draw the line.
 */
declare const CUT: Cut

export type Style = Manner | "pixel"

/** Page 3 keeps its line through all the styles: the story stays, only the pictures change. */
export const THIRD_LINE = 28.35

/** The sentences of the fable: on which page, from when to when. */
const LINES = [
  { page: 1, start: 1.4, end: 13.9 },
  { page: 2, start: 14.5, end: 99 },
  { page: 3, start: THIRD_LINE, end: 99 },
  { page: 4, start: 44.4, end: 49.8 },
  { page: 4, start: 50.1, end: 99 },
  { page: 5, start: 60.1, end: 99 },
]

/**
 * The first entry of this page that has not ended yet wins, and its start is not tested. So a line
 * is handed over before it begins: on page 4 at T = 49.9 the sentence ending at 49.8 is over, and
 * the one starting at 50.1 is returned already.
 */
export function storyLineFor(page: number, T: number, copy: Copy): StoryLine | undefined {
  const i = LINES.findIndex(line => line.page === page && T < line.end)
  // The index in LINES is also the index in copy.story, so both lists must keep the same order.
  // Where no entry matches, findIndex gives -1, the lookup gives undefined, and the page has no
  // line.
  const rows = copy.story[i]
  if (!rows) return undefined
  return { rows, start: LINES[i].start, rate: CUT.rate, alpha: win(T, -99, LINES[i].end, 1, 0.4) }
}

/**
 * Counted in segments of 0.05 seconds, so the trail shows the last 1.1 seconds of flight.
 */
const TRAIL = 22

function Trail({ page, T, hero, L, pal }: { page: number; T: number; hero: Hero; L: LT; pal: Pal }) {
  // Nothing is remembered between frames: the past positions are worked out again from the time,
  // so a single frame can be drawn without those before it. They all go through the present
  // camera, which keeps the trail fixed to the landscape while the view moves.
  const points = Array.from({ length: TRAIL + 1 }, (_, k) => toScreen(L, heroPos(page, T - 0.05 * k)))
  return (
    <g stroke={pal.glow} strokeLinecap="round">
      {points.slice(1).map(([x, y], k) => {
        // Because of the slice, segment k joins points k and k + 1. The factor falls from 1 at the
        // firefly to 1/22 at the far end, and thins both width and opacity.
        const left = 1 - k / TRAIL
        return (
          <path
            key={k}
            d={`M${f1(points[k][0])} ${f1(points[k][1])}L${f1(x)} ${f1(y)}`}
            strokeWidth={f1(3.2 * left * Math.min(1.6, L.s))}
            opacity={(0.42 * left * hero.fly).toFixed(3)}
          />
        )
      })}
    </g>
  )
}

type ActorsProps = { page: number; S: State; pal: Pal; id: string; style: Manner; trail?: boolean }

/** The dark veil, and the firefly over it. */
export function Actors({ page, S, pal, id, style, trail }: ActorsProps) {
  // She is placed in the bank's layer, the one her reed stands in, so the two stay together under
  // camera moves.
  const L = layer(S.cam, K.bank)
  return (
    <>
      {S.dim > 0 && <rect width={W} height={H} fill={mix(pal.ink, "#000000", 0.6)} opacity={S.dim.toFixed(3)} />}
      {trail && S.hero && S.hero.fly > 0.3 && <Trail page={page} T={S.T} hero={S.hero} L={L} pal={pal} />}
      {S.hero && (
        <>
          <HaloDefs id={`${id}h`} pal={pal} />
          <Bug h={S.hero} L={L} pal={pal} id={`${id}h`} style={style} />
        </>
      )}
    </>
  )
}

type PageProps = {
  page: number
  T: number
  style: Style
  pal: Pal
  copy: Copy
  frame: number
  mini?: boolean
  /** Pages that are drawn together never share it. */
  id: string
  /**
   * Only the line style uses this.
   */
  draw?: number
  mark?: Mark
  textFade?: number
  grain?: number
}

export function Page({ page, T, style, pal, copy, frame, mini, id, draw = 1, mark, textFade = 1, grain }: PageProps) {
  const S = stateFor(page, T)
  const line = storyLineFor(page, T, copy)
  // The line style is chosen further down, before this is used, so here it does not matter that it
  // would get InkWorld.
  const World = style === "paper" ? PaperWorld : InkWorld
  return (
    <div style={{ ...FULL, overflow: "hidden", background: pal.ink }}>
      {style === "pixel" ? (
        <canvas
          width={W}
          height={H}
          style={FULL}
          ref={useCanvas(frame, context => drawPixelFrame(context, S, pal, 8, "pixel"))}
        />
      ) : (
        <svg {...VIEW}>
          {style === "line" ? <LineWorld S={S} pal={pal} id={id} draw={draw} /> : <World S={S} pal={pal} id={id} />}
          <Actors page={page} S={S} pal={pal} id={id} style={style} trail />
        </svg>
      )}
      {style === "ink" && S.swarm && (
        <canvas width={W} height={H} style={FULL} ref={useCanvas(frame, context => drawSwarm(context, S, pal))} />
      )}
      <Grain pal={pal} id={`${id}g`} opacity={grain ?? (mini ? 0 : 1)} />
      {line &&
        textFade > 0 &&
        CUT.story({ ...line, start: mini ? T - 20 : line.start, alpha: line.alpha * clamp(textFade) }, T, pal)}
      {mark && <ChapterMark {...mark} T={T} pal={pal} />}
    </div>
  )
}
