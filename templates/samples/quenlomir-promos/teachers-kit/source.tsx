// Chapter 3: every scene is held against the handout. Three are found there, one is not.
import { clamp, easeInOut, lerp } from "@quenlomir/scene"
import { type Ctx, EK, IK, K, type Layers, Ln, Note, type P, sample, Write, wob } from "./board.tsx"
import { Card, Rail, type SceneCards, shrinkOf } from "./cards.tsx"
import { ROWS, Row } from "./lesson.tsx"
import { type Box, Page, type PageMarks, type Sheet, type Span } from "./paper.tsx"
import { dimmed, exitOf, MarkedLine } from "./stage.tsx"

declare const PG: Sheet
declare const FORMULA_BOX: Box
declare const SCENES: SceneCards
declare const SOURCE_TEXT: { miss: string; sub: string; subY: number }
/** What the first two scenes cite, and where on the page their line ends. */
declare const CITED: readonly { spans: Span[]; x: number; y: number }[]

/**
 * Page units become board units through `s`: a page 600 wide ends at 100 + 1.3 * 600 = 880.
 * pageEdge() derives that, so the connectors and the probe follow when the page is moved or
 * scaled.
 */
const PAGE3 = { x: 100, y: 150, s: 1.3 }
/**
 * Counted in page units. The sheet ends below the last line of text and above the figure, on the
 * board at 150 + 1.3 * 570 = 891.
 */
const CROP = 570
const pageEdge = () => PAGE3.x + PAGE3.s * PG.w
/**
 * These go with targets() by index. Row i, its connector, leader, ink and check mark count from
 * MATCH_BEATS[i], so another cited row needs a beat here and a wider test than i < 3 in Ch3.
 */
const MATCH_BEATS = [5.6, 7.2, 8.8]

const rowY = (i: number) => ROWS.y0 + i * (ROWS.h + ROWS.gap)

/** The page point that each of the first three rows leads to, and what is inked there. */
const targets = (): { x: number; y: number; spans: readonly Span[] | "formula" }[] => {
  const { x, y, w, h } = FORMULA_BOX
  return [...CITED, { x: x + w, y: y + h / 2, spans: "formula" }]
}

export function Ch3(ctx: Ctx): Layers {
  const { f, c } = ctx
  const exit = exitOf(ctx)
  const n = IK(f, 3.8, 4.6)
  const away = dimmed(EK(f, 16.6, 17.3), 500)
  const cited = targets().map((target, i) => ({ ...target, at: MATCH_BEATS[i] }))
  // The steps of a match overlap so that the eye is led along. For the match at beat 5.6 the
  // connector runs to 6.2, the leader goes on inside the page from 6.15, the ink grows from 6.5 to
  // 7.1, and the row's check mark comes from 7.0.
  const marks: PageMarks = {
    crop: CROP,
    leader: cited.map(({ x, y, at }) => ({ y, x: x + 6, p: EK(f, at + 0.55, at + 0.95) })),
    hl: cited.map(({ spans, at }) => ({ spans, p: EK(f, at + 0.9, at + 1.5) })),
    scan: K(f, 10.9, 12.2),
  }
  const probe: P[] = [
    [ROWS.x, rowY(3) + 58],
    [pageEdge(), rowY(3) + 58],
  ]
  return {
    under: (
      <g {...away}>
        <Page
          ctx={ctx}
          x={lerp(-900, PAGE3.x, n)}
          y={PAGE3.y + 200 * exit}
          s={PAGE3.s}
          op={clamp(2 * n) * (1 - exit)}
          m={marks}
        />
        {SCENES.map((_, i) => {
          // The fourth row has no entry in MATCH_BEATS, so the index test has to come before the
          // lookup. Its miss starts at 12.2, the beat on which the page's scan band ends.
          const hit = i < 3 ? K(f, MATCH_BEATS[i] + 1.4, MATCH_BEATS[i] + 1.9) : 0
          const st = { hit, miss: i === 3 ? K(f, 12.2, 12.7) : 0 }
          const p = EK(f, 3.7 + 0.35 * i, 4.5 + 0.35 * i) * (1 - exit)
          return <Row key={i} ctx={ctx} x={ROWS.x} y={rowY(i)} i={i} p={p} st={st} />
        })}
      </g>
    ),
    chalk: (
      <>
        <QuoteAndTick ctx={ctx} />
        <Card ctx={ctx} ch={3} />
        <g {...away}>
          {cited.map(({ y, at }, i) => (
            <Connector key={at} from={rowY(i) + 58} to={PAGE3.y + PAGE3.s * y} p={EK(f, at, at + 0.6)} color={c.lime} />
          ))}
          <Ln pts={probe} p={EK(f, 10.4, 11)} stroke={c.chalk} w={3.5} op={0.7} dash="8 10" />
          <Write
            ctx={ctx}
            x={ROWS.x + 405}
            y={rowY(3) + ROWS.h + 58}
            text={SOURCE_TEXT.miss}
            size={40}
            fill={c.chalk}
            anchor="middle"
            p={K(f, 12.6, 13.8)}
            op={1 - exit}
          />
        </g>
        <MarkedLine ctx={ctx} which="source" p={K(f, 16.9, 18.3)} under={EK(f, 18.2, 18.7)} />
      </>
    ),
    ui: (
      <>
        <Note
          ctx={ctx}
          x={960}
          y={SOURCE_TEXT.subY}
          size={40}
          fill={c.chalk}
          op={0.8 * EK(f, 18.6, 19.3)}
          anchor="middle"
        >
          {SOURCE_TEXT.sub}
        </Note>
        <Rail ctx={ctx} ch={3} op={shrinkOf(3, f)} />
      </>
    ),
  }
}

/** From a row to the page, with a dot where it arrives. */
function Connector({ from, to, p, color }: { from: number; to: number; p: number; color: string }) {
  // x runs evenly while y is eased, so the line leaves the row and meets the page almost level.
  // Both ends are sampled, which puts the last point exactly under the dot.
  const pts = sample(u => [lerp(ROWS.x, pageEdge(), u), lerp(from, to, easeInOut(u))], 24)
  return (
    <>
      <Ln pts={pts} p={p} stroke={color} w={4.5} />
      {p >= 1 && <circle cx={pageEdge()} cy={to} r={7} fill={color} />}
    </>
  )
}

function QuoteAndTick({ ctx }: { ctx: Ctx }) {
  const { f, c } = ctx
  const op = 1 - EK(f, 3.05, 3.7)
  const q = K(f, 1, 2.4)
  // Two strokes share the corner at (1520, 600) and are joined into one list, so a single p draws
  // the short one first and then the long one. Drawing starts at q = 0.31 and is done at 0.94.
  const tick = [...wob(1450, 520, 1520, 600, 3, 2, 8), ...wob(1520, 600, 1700, 400, 6, 3, 14)]
  return (
    op > 0 && (
      <g opacity={op}>
        <Write ctx={ctx} x={1250} y={640} text="“" size={320} fill={c.chalk} p={clamp(2 * q)} />
        <Ln pts={tick} p={clamp(1.6 * q - 0.5)} stroke={c.lime} w={16} />
      </g>
    )
  )
}
