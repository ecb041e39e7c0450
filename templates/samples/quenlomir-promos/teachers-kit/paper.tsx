// What is paper: the teacher's handout with the marks that are put on it, and the cards of the files.
import { clamp, lerp } from "@quenlomir/scene"
import { type Ctx, FX, Ln, MATH, type P, sample, shift, wob } from "./board.tsx"

/** A stretch of one line of the handout. */
export declare type Span = { line: number }
/**
 * `x` and `y` are the upper left corner, in the sheet's own units.
 */
export type Box = { x: number; y: number; w: number; h: number }

/** The handout in units of its own, of which the scenes place it with a scale. */
export type Sheet = { w: number; h: number; left: number; size: number; weight: number }
declare const PG: Sheet
declare const LINES: readonly { t: string; y: number }[]
declare const FORMULA_BOX: Box
declare const FORMULA_Y: number
/**
 * `underline` is the distance from a line's baseline down to its underline.
 */
declare const PAGE_TEXT: { head: string; no: string; title: string; caption: string; underline: number }
declare function spanBox(span: Span): Box
/** How far the ink of a highlight goes on after its words. */
declare function inkAfter(span: Span): number
declare const FILES: readonly { title: string; badge: string; name: string }[]
declare function textW(text: string, size: number, weight?: number): number
declare function fitSize(text: string, size: number, maxWidth: number, weight?: number): number

/**
 * Each `p` runs from 0 to 1 and is shared by the spans of its entry, which are marked in turn.
 * `crop` is the height at which the sheet is cut off, and `scan` the way of a dark band down the
 * page.
 */
export type PageMarks = {
  crop?: number
  u?: { spans: readonly Span[]; p: number }[]
  hl?: { spans: readonly Span[] | "formula"; p: number }[]
  leader?: { y: number; x: number; p: number }[]
  scan?: number
}

type PageProps = { ctx: Ctx; x: number; y: number; s: number; op?: number; m?: PageMarks }

/**
 * Draws the print first, then underlines, highlights, leaders and the scanning band, so a
 * highlight covers an underline beneath it. Everything but the two shadow sheets is clipped to the
 * cropped page.
 */
export function Page({ ctx, x, y, s, op = 1, m = {} }: PageProps) {
  if (op <= 0) return null
  const { c, sans } = ctx
  const { crop = PG.h, u = [], hl = [], leader = [], scan = 0 } = m
  // Ids hold for the entire document, so a fixed one would let two pages share a clip.
  const id = ctx.id()
  const sheet = { width: PG.w, height: crop, rx: 8 }
  const small = { fontSize: 17, fill: c.inkMuted }
  return (
    <g transform={`${shift(x, y)} scale(${s.toFixed(4)})`} opacity={op} fontFamily={sans}>
      <rect {...sheet} x={12} y={16} opacity={0.3} />
      <rect {...sheet} x={5} y={7} opacity={0.2} />
      <clipPath id={id}>
        <rect {...sheet} />
      </clipPath>
      <g clipPath={`url(#${id})`}>
        <rect width={PG.w} height={PG.h} fill={c.paper} />
        <text x={PG.left} y={58} {...small} fontWeight={500} letterSpacing={1}>
          {PAGE_TEXT.head}
        </text>
        <text x={PG.w - PG.left} y={58} {...small} textAnchor="end">
          {PAGE_TEXT.no}
        </text>
        <rect x={PG.left} y={72} width={PG.w - 2 * PG.left} height={1.6} fill={c.inkMuted} opacity={0.5} />
        <text x={PG.left} y={138} fontSize={38} fontWeight={800} fill={c.ink}>
          {PAGE_TEXT.title}
        </text>
        {LINES.map((_, line) => (
          <PageLine key={line} line={line} fill={c.ink} />
        ))}
        <Boxed box={FORMULA_BOX} fill={c.inkFaint} opacity={0.55} />
        <Formulas fill={c.ink} />
        <Figure ctx={ctx} />
        {u.flatMap(({ spans, p }, i) =>
          spans.map((span, j) => {
            const { x, w } = spanBox(span)
            const base = LINES[span.line].y + PAGE_TEXT.underline
            const pts = wob(x - 2, base, x + w + 2, base + 1.5, i * 7 + j, 1.6, 12)
            // Hands the progress on from span to span: with three spans, p = 0.5 gives 1.5, so the
            // first is drawn, the second half drawn and the third not begun.
            const drawn = clamp(p * spans.length - j)
            return <Ln key={`${i}-${j}`} pts={pts} p={drawn} stroke={c.ink} w={3.4} op={0.9} />
          }),
        )}
        {hl.map(({ spans, p }, i) => (
          <Highlight key={i} ctx={ctx} spans={spans} p={p} />
        ))}
        {leader.map(({ x, y, p }, i) => {
          // Runs from the right edge of the sheet inwards to `x`, so the leader seems to come in
          // from outside. These `x` and `y` are the mark's and hide those of the page.
          const pts: P[] = [
            [PG.w, y],
            [x, y],
          ]
          return p > 0 && <Ln key={i} pts={pts} p={p} stroke={c.ink} w={2.4} op={0.75} dash="3 7" />
        })}
        {scan > 0 && scan < 1 && (
          <rect y={lerp(-60, crop, scan)} width={PG.w} height={60} fill={c.ink} opacity={0.12} />
        )}
      </g>
    </g>
  )
}

/**
 * A negative width is an error in SVG, so it is held at zero. What isn't named here goes to the
 * rectangle as it is.
 */
const Boxed = ({
  box: { x, y, w, h },
  rx = 8,
  ...look
}: {
  box: Box
  rx?: number
  fill?: string
  opacity?: number
}) => <rect x={x} y={y} width={Math.max(0, w)} height={h} rx={rx} {...look} />

/**
 * Serves the print and the highlight alike. Because both take the same place and size from here,
 * the light copy lies exactly on the dark words.
 */
function PageLine({ line, fill }: { line: number; fill: string }) {
  const { t, y } = LINES[line]
  return (
    <text x={PG.left} y={y} fontSize={PG.size} fontWeight={PG.weight} fill={fill}>
      {t}
    </text>
  )
}

/**
 * Drawn twice for the same reason as PageLine: once in ink, and once in paper colour inside a
 * highlight.
 */
function Formulas({ fill }: { fill: string }) {
  return (
    <>
      <FX x={128} y={FORMULA_Y} size={34} fill={fill} which="x" />
      <FX x={330} y={FORMULA_Y} size={34} fill={fill} which="y" />
    </>
  )
}

/** Bands of ink that grow over the words, one after another; what they cover turns light. */
function Highlight({ ctx, spans, p }: { ctx: Ctx; spans: readonly Span[] | "formula"; p: number }) {
  if (p <= 0) return null
  const { ink, paper } = ctx.c
  const isFormula = spans === "formula"
  // The formula is treated as a single band. Its line of -1 is never looked up, because that case
  // draws Formulas and not a PageLine.
  const bands = isFormula
    ? [{ box: FORMULA_BOX, after: 8, line: -1 }]
    : spans.map(span => ({ box: spanBox(span), after: inkAfter(span), line: span.line }))
  return bands.map(({ box, after, line }, j) => {
    // The bands take turns, as the underlines do: of two bands the second begins at p = 0.5.
    const q = clamp(p * bands.length - j)
    if (q <= 0) return null
    const id = ctx.id()
    // Starts 4 units before the words and grows to the right: 200 wide with 8 after it measures
    // 104 at half its progress. The same box is the clip for the light text, so letters turn light
    // just where the ink has arrived.
    const band = { ...box, x: box.x - 4, w: (box.w + after) * q }
    return (
      <g key={j}>
        <Boxed box={band} rx={5} fill={ink} />
        <clipPath id={id}>
          <Boxed box={band} rx={5} />
        </clipPath>
        <g clipPath={`url(#${id})`}>{isFormula ? <Formulas fill={paper} /> : <PageLine line={line} fill={paper} />}</g>
      </g>
    )
  })
}

/** Figure 1, as a textbook draws it. */
function Figure({ ctx: { c } }: { ctx: Ctx }) {
  // Across evenly, down with the square, from (140, 604) to (470, 750), just above the ground line
  // at 752. Halfway it is at (305, 640.5). The dashed path and the three pale balls use the same
  // function and can't drift apart.
  const path = (u: number): P => [140 + 330 * u, 604 + 146 * u * u]
  return (
    <>
      <g fill="none" stroke={c.ink} strokeWidth={2}>
        <rect x={48} y={612} width={84} height={30} />
        {[0, 1, 2, 3].map(i => (
          <path key={i} d={`M${56 + 20 * i} 642l14 -30`} opacity={0.5} />
        ))}
        <Ln pts={sample(path, 30)} stroke={c.ink} w={2} dash="6 7" />
        {[0.25, 0.5, 0.75].map(u => (
          <circle key={u} cx={path(u)[0]} cy={path(u)[1]} r={7} opacity={0.6} />
        ))}
        <path d="M140 604h74M206 598L215 604L206 610" strokeWidth={2.4} />
        <path d="M48 752H552" />
      </g>
      <circle cx={140} cy={604} r={9} fill={c.ink} />
      <Speed x={186} y={592} size={20} small={13} drop={4} fill={c.ink} />
      <text x={PG.w / 2} y={786} fontSize={17} fill={c.inkMuted} textAnchor="middle">
        {PAGE_TEXT.caption}
      </text>
    </>
  )
}

type SpeedProps = { x: number; y: number; size: number; small: number; drop: number; fill: string }

/** The speed with which the ball is thrown. */
export function Speed({ x, y, size, small, drop, fill }: SpeedProps) {
  // The zero is a nested, smaller span pushed down by `drop`, which doesn't follow `size`. A
  // caller that changes the size has to choose `small` and `drop` to suit, as in 20, 13 and 4 here
  // and 32, 20 and 7 in the lesson.
  return (
    <text x={x} y={y} fontFamily={MATH} fontSize={size} fontStyle="italic" fill={fill}>
      v
      <tspan fontSize={small} fontStyle="normal" dy={drop}>
        0
      </tspan>
    </text>
  )
}

type FileCardProps = { ctx: Ctx; x: number; y: number; rot: number; s: number; i: number; op?: number; label?: number }

/**
 * Drawn around its centre, so turning and scaling keep the card at (x, y). `label` fades the
 * file's name beneath it, and an index without a file draws nothing.
 */
export function FileCard({ ctx, x, y, rot, s, i, op = 1, label = 1 }: FileCardProps) {
  const file = FILES[i]
  if (op <= 0 || !file) return null
  const { c, sans } = ctx
  // The upper right corner is cut off; a small triangle in a darker tone fills it as the folded
  // corner.
  const outline = "M-120 -170H84L130 -124V160A10 10 0 0 1 120 170H-120A10 10 0 0 1 -130 160V-160A10 10 0 0 1 -120 -170Z"
  const placed = `${shift(x, y, 1)} rotate(${rot.toFixed(2)}) scale(${s.toFixed(4)})`
  return (
    <g transform={placed} opacity={op} fontFamily={sans}>
      <rect x={-120} y={-156} width={260} height={340} rx={10} opacity={0.3} />
      <path d={outline} fill={c.paper} />
      <path d="M84 -170V-124H130Z" fill={c.inkFaint} />
      <text x={-104} y={-106} fontSize={fitSize(file.title, 28, 196, 800)} fontWeight={800} fill={c.ink}>
        {file.title}
      </text>
      {Array.from({ length: 7 }, (_, k) => {
        // Bars in place of text, 205, 205, 170, 205, 205, 170 and 110 wide. The last is tested
        // first, since by the remainder alone it would be a long one.
        const width = k === 6 ? 110 : k % 3 === 2 ? 170 : 205
        return <rect key={k} x={-104} y={-74 + 26 * k} width={width} height={9} rx={4.5} fill={c.inkFaint} />
      })}
      <rect x={-106} y={106} width={textW(file.badge, 24, 800) + 30} height={40} rx={20} fill={c.ink} />
      <text x={-91} y={134} fontSize={24} fontWeight={800} fill={c.lime}>
        {file.badge}
      </text>
      {label > 0 && (
        <text y={218} fontSize={24} fontWeight={500} fill={c.chalk} opacity={0.72 * label} textAnchor="middle">
          {file.name}
        </text>
      )}
    </g>
  )
}
