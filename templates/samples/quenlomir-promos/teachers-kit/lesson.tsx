// The lesson that is made from the handout: a ball thrown sideways, its two shadows, its path and the formulas.
// Beside it the rows that say where each scene comes from, and the small signs of the film.
import { clamp, ease, lerp } from "@quenlomir/scene"
import {
  Arrow,
  backOut,
  type Ctx,
  FX,
  KF,
  Ln,
  MATH,
  type P,
  type Pal,
  QuoteFX,
  Reveal,
  sample,
  shift,
  Write,
} from "./board.tsx"
import { Badge, badgeW, type SceneCards } from "./cards.tsx"
import { Speed } from "./paper.tsx"

/**
 * May be undefined, in which case the rows set their titles in the theme's sans.
 */
declare const CHALK_FACE: string | undefined
declare const SCENES: SceneCards
declare function textW(text: string, size: number, weight?: number): number
declare const LESSON_TEXT: { sideways: string; down: string; sidewaysY: number }
/** Where the title and the quote begin, unless they follow what stands before them. */
export type RowText = { source: string; found: string; missed: string; titleX?: number; quoteX?: number }
declare const ROW_TEXT: RowText

/** When the narration says what, in frames of its chapter: the description, its two cues, and the last sentence. */
export type Timing = Record<"a1" | "e1" | "a2" | "e2" | "cH" | "cV", number>

/**
 * Progress of the parts of the figure. `tau` is a share of the whole flight, so 1 means step KMAX;
 * `hd` and `vd` count the shadows on the two axes in the same shares, while the others run from
 * nothing to fully drawn.
 */
export type LessonState = Record<"tau" | "axes" | "hd" | "vd" | "curve" | "fx" | "fy", number>
/**
 * The colours come from the caller, so the same figure can stand on different grounds. `back`
 * fills the panel behind the formulas and should match what lies under the lesson.
 */
export type LessonCol = Record<"line" | "accent" | "faint" | "back" | "label", string>

/** The figure has room for seven equal steps of time. */
export const KMAX = 7
/**
 * Equal steps across, from the origin at 150. Step 7 lands on 976, just inside the end of the axis
 * at 985.
 */
export const LX = (k: number) => 150 + 118 * k
/**
 * The drop grows with the square of the step: k = 3 gives 170 + 90 = 260, and k = 7 gives 660,
 * still above the end of the axis at 722.
 */
export const LY = (k: number) => 170 + 10 * k * k
/** The formulas' widths in parts of their size. */
export const FXW = { x: 2.55, y: 3.35 }

/** The ball flies in slow motion while it is described; the path and the formulas follow with the last sentence. */
export function lessonAt(f: number, { a1, e1, a2, e2, cH, cV }: Timing): LessonState {
  // The flight fills the time from a1 to e1. Subtracting one step below means that the shadow of
  // step k starts to appear when the ball reaches k and is complete one step later.
  const tau = KF(f, a1, e1)
  // A step is marked only after the ball has passed it.
  const passed = clamp(tau - 1 / KMAX)
  // Takes shares of the last sentence. With a2 = 329 and e2 = 389 the path is drawn from 329 to
  // 359, the first formula from 354.2 to 371 and the second from 371 to 389.
  const last = (from: number, to: number) => KF(f, lerp(a2, e2, from), lerp(a2, e2, to))
  // The shadows wait for two things, the ball and the voice, and the smaller progress wins. Those
  // on the horizontal axis use the time from cH to cV, the others from cV to e1. As `passed` ends
  // at 6/7, neither gets beyond six steps.
  return {
    tau,
    axes: ease(KF(f, a1 - 44, a1 - 14)),
    hd: Math.min(passed, KF(f, cH, cV)),
    vd: Math.min(passed, KF(f, cV, e1)),
    curve: last(0, 0.5),
    fx: last(0.42, 0.7),
    fy: last(0.7, 1),
  }
}

/**
 * `x` and `y` place the figure in the units of its parent, `s` scales it, and `labels` set to
 * false leaves out the two captions.
 */
type LessonProps = { ctx: Ctx; x: number; y: number; s: number; st: LessonState; col: LessonCol; labels?: boolean }

/**
 * Draws one moment of the lesson from `st` alone and holds no time of its own. That is why the
 * player can jump back and forth: the same state gives the same picture.
 */
export function Lesson({ ctx, x, y, s, st, col, labels = true }: LessonProps) {
  const tau = st.tau * KMAX
  // The small tolerance keeps a step from being missed when the multiplication by seven falls just
  // short of a whole number. Step 7 is left out, since the ball itself comes to rest there. At tau
  // = 3.5 this is [1, 2, 3].
  const reached = [1, 2, 3, 4, 5, 6].filter(k => k <= tau + 1e-6)
  const frame = `${shift(x, y)} scale(${s.toFixed(4)})`
  const letter = { fontFamily: MATH, fontSize: 38, fontStyle: "italic", fill: col.line }
  // Both axes begin at the ball's starting point, LX(0) and LY(0). Changing the origin means
  // changing it here, in the shadows and in those two functions alike.
  const axes: P[][] = [
    [
      [150, 170],
      [985, 170],
    ],
    [
      [150, 170],
      [150, 722],
    ],
  ]
  // Later elements cover earlier ones, so the ball comes after the shadows, the rings and the
  // path, and the panel with the formulas comes last. The arrow of the starting speed fades to 0.4
  // of its strength by tau = 1.2, when the ball has left it behind.
  return (
    <g transform={frame}>
      {st.axes > 0 && (
        <g opacity={clamp(2 * st.axes)} fill="none" stroke={col.line}>
          <rect x={38} y={170} width={112} height={46} strokeWidth={3} />
          {[0, 1, 2, 3, 4].map(i => (
            <path key={i} d={`M${48 + 24 * i} 216l18 -46`} strokeWidth={2} opacity={0.45} />
          ))}
        </g>
      )}
      {axes.map((pts, i) => (
        <Arrow key={i} pts={pts} p={st.axes} stroke={col.line} w={3} op={0.85} size={16} />
      ))}
      {st.axes >= 1 && (
        <>
          <text x={1000} y={182} {...letter}>
            x
          </text>
          <text x={120} y={748} {...letter}>
            y
          </text>
        </>
      )}
      {reached.map(k => (
        <Shadow key={`x${k}`} from={[LX(k), 170]} to={[LX(k), LY(k)]} col={col} q={clamp(7 * st.hd - (k - 1))}>
          {t => [LX(k - 1) + 118 * t, 150 - 14 * Math.sin(Math.PI * t)]}
        </Shadow>
      ))}
      {reached.map(k => (
        <Shadow key={`y${k}`} from={[150, LY(k)]} to={[LX(k), LY(k)]} col={col} q={clamp(7 * st.vd - (k - 1))}>
          {t => [128 - 14 * Math.sin(Math.PI * t), lerp(LY(k - 1), LY(k), t)]}
        </Shadow>
      ))}
      <g fill="none" stroke={col.line} strokeWidth={2.6}>
        {tau > 0.05 && <circle cx={LX(0)} cy={LY(0)} r={15} opacity={0.5} />}
        {reached.map(k => (
          <circle key={k} cx={LX(k)} cy={LY(k)} r={15} opacity={0.55} />
        ))}
      </g>
      <Ln pts={sample(t => [LX(t * KMAX), LY(t * KMAX)], 60)} p={st.curve} stroke={col.accent} w={5.5} />
      {st.axes > 0.6 && (
        <g opacity={clamp(3 * (st.axes - 0.6)) * (1 - 0.6 * clamp(tau / 1.2))}>
          <Arrow
            pts={[
              [150, 170],
              [250, 170],
            ]}
            stroke={col.accent}
            w={4.5}
            size={16}
          />
          <Speed x={184} y={214} size={32} small={20} drop={7} fill={col.line} />
        </g>
      )}
      {st.axes > 0 && <circle cx={LX(tau)} cy={LY(tau)} r={16} fill={col.accent} />}
      {labels && <Captions ctx={ctx} st={st} fill={col.label} />}
      {st.fx > 0 && <FormulaPanel ctx={ctx} st={st} col={col} />}
    </g>
  )
}

/**
 * `from` is the foot on the axis and `to` the ball's place. The child is a function, not an
 * element: it takes 0 to 1 and returns the point of the hop from the previous foot to this one.
 */
type ShadowProps = { from: P; to: P; col: LessonCol; q: number; children: (t: number) => P }

/** Where the ball's position falls on an axis, and the hop to it from the one before. */
function Shadow({ from, to, col, q, children: hop }: ShadowProps) {
  // The callers pass 7 * progress - (k - 1), clamped, which lets the steps appear in turn: at a
  // progress of 0.3 that is 2.1, so steps 1 and 2 are complete and step 3 stands at 0.1.
  return (
    q > 0 && (
      <g opacity={q}>
        <Ln pts={[from, to]} stroke={col.faint} w={2} dash="5 9" />
        <circle cx={from[0]} cy={from[1]} r={7} fill={col.accent} />
        <Ln pts={sample(hop, 12)} stroke={col.line} w={2} op={0.6} />
      </g>
    )
  )
}

/**
 * The shadows' progress ends at 6/7, so without the factor of 1.6 the captions would never be
 * written to their end. With it they are complete at 0.625.
 */
function Captions({ ctx, st, fill }: { ctx: Ctx; st: LessonState; fill: string }) {
  const { sideways, down, sidewaysY } = LESSON_TEXT
  return (
    <>
      <Write ctx={ctx} x={290} y={sidewaysY} text={sideways} size={36} fill={fill} p={clamp(1.6 * st.hd)} />
      <Write ctx={ctx} x={182} y={474} text={down} size={36} fill={fill} p={clamp(1.6 * st.vd)} />
    </>
  )
}

/**
 * The panel is fully there once a third of the first formula's progress has passed, so the writing
 * soon has its ground. The widths to reveal come from FXW: 44 * 2.55 = 112.2 for the first and 44
 * * 3.35 = 147.4 for the second.
 */
function FormulaPanel({ ctx, st, col }: { ctx: Ctx; st: LessonState; col: LessonCol }) {
  const panel = { x: 300, y: 588, width: 350, height: 128, rx: 12 }
  return (
    <>
      <g opacity={clamp(3 * st.fx)}>
        <rect {...panel} fill={col.back} />
        <rect {...panel} fill="none" stroke={col.line} strokeOpacity={0.45} strokeWidth={2} />
      </g>
      <Reveal ctx={ctx} x0={334} y={640} w={44 * FXW.x} size={44} p={st.fx} tip={col.line}>
        <FX x={334} y={640} size={44} fill={col.line} which="x" />
      </Reveal>
      <Reveal ctx={ctx} x0={334} y={696} w={44 * FXW.y} size={44} p={st.fy} tip={col.line}>
        <FX x={334} y={696} size={44} fill={col.line} which="y" />
      </Reveal>
    </>
  )
}

// Where a scene comes from

export const ROWS = { x: 1000, y0: 150, h: 142, gap: 36 }

/**
 * Progress of the two marks at the right of a row. Zero draws nothing, and a `miss` above zero
 * also makes the row's border dashed.
 */
export type RowState = { hit: number; miss: number }

type RowProps = { ctx: Ctx; x: number; y: number; i: number; p: number; st: RowState }

/**
 * `i` picks the scene, and an index without one draws nothing. The row slides in from 60 units to
 * the right while it fades in, and is opaque at p = 0.625. A scene with an empty quote shows the
 * formulas in its place.
 */
export function Row({ ctx, x, y, i, p, st: { hit, miss } }: RowProps) {
  const scene = SCENES[i]
  if (p <= 0 || !scene) return null
  const { c, sans } = ctx
  const edge =
    miss > 0
      ? { strokeOpacity: 0.55, strokeWidth: 2.4, strokeDasharray: "10 9" }
      : { strokeOpacity: 0.16, strokeWidth: 2 }
  // `??` binds more loosely than `+`, so the whole sum is the fallback: margin, measured badge,
  // gap. The next line does the same with the source label, measured in the size and weight in
  // which it is drawn below.
  const titleX = x + (ROW_TEXT.titleX ?? 26 + badgeW(scene.n) + 18)
  const quoteX = x + (ROW_TEXT.quoteX ?? 26 + textW(ROW_TEXT.source, 26, 500) + 14)
  return (
    <g opacity={clamp(1.6 * p)} transform={shift(lerp(60, 0, ease(p)), 0, 1)} fontFamily={sans}>
      <rect x={x} y={y} width={810} height={ROWS.h} rx={18} fill={c.card} stroke={c.chalk} {...edge} />
      <Badge ctx={ctx} x={x + 26} y={y + 24} n={scene.n} />
      <text x={titleX} y={y + 54} fontFamily={CHALK_FACE ?? sans} fontSize={40} fontWeight={700} fill={c.chalk}>
        {scene.title}
      </text>
      <text x={x + 26} y={y + 114} fontSize={26} fontWeight={500} fill={c.muted}>
        {ROW_TEXT.source}
      </text>
      {scene.quote ? (
        <text x={quoteX} y={y + 114} fontSize={28} fontWeight={600} fill={c.chalk}>{`“${scene.quote}”`}</text>
      ) : (
        <QuoteFX x={quoteX} y={y + 114} size={28} fill={c.chalk} sans={sans} />
      )}
      <g textAnchor="middle">
        {hit > 0 && <Found c={c} x={x + 740} y={y + 58} hit={hit} />}
        {miss > 0 && <Missed c={c} x={x + 740} y={y + 58} miss={miss} />}
      </g>
    </g>
  )
}

const MARK_LABEL = { fontSize: 22, fontWeight: 700 }

/**
 * The circle and its tick are drawn around their own origin, so they grow from the centre of the
 * mark. The label stays outside that group, or it would swell along; it starts to show at hit =
 * 0.25 and is full at 0.75. Row's group centres it under the mark.
 */
function Found({ c, x, y, hit }: { c: Pal; x: number; y: number; hit: number }) {
  const check = {
    fill: "none",
    stroke: c.ink,
    strokeWidth: 6,
    strokeLinecap: "round",
    strokeLinejoin: "round",
  } as const
  return (
    <>
      <g opacity={clamp(2 * hit)} transform={`translate(${x} ${y}) scale(${backOut(hit).toFixed(3)})`}>
        <circle r={30} fill={c.lime} />
        <path d="M-13 1L-4 10L13 -9" {...check} />
      </g>
      <text x={x} y={y + 64} {...MARK_LABEL} fill={c.lime} opacity={clamp(2 * hit - 0.5)}>
        {ROW_TEXT.found}
      </text>
    </>
  )
}

/**
 * Fades in without the swelling of the found mark, and puts its label at the same 64 units below
 * the centre so that the rows line up.
 */
function Missed({ c, x, y, miss }: { c: Pal; x: number; y: number; miss: number }) {
  return (
    <g opacity={clamp(2 * miss)} fill={c.chalk}>
      <circle cx={x} cy={y} r={30} fill="none" stroke={c.chalk} strokeWidth={3} strokeDasharray="7 6" />
      <text x={x} y={y + 13} fontSize={36} fontWeight={800}>
        ?
      </text>
      <text x={x} y={y + 64} {...MARK_LABEL}>
        {ROW_TEXT.missed}
      </text>
    </g>
  )
}

// Signs

/** Its tip lies at (x, y); `down` presses it. */
export function Cursor({ x, y, down, c }: { x: number; y: number; down: number; c: Pal }) {
  // The outline starts at 0,0, so shrinking to 0.9 when pressed leaves the tip exactly on its
  // target.
  return (
    <g transform={`${shift(x, y, 1)} scale(${(1 - 0.1 * down).toFixed(3)})`}>
      {down > 0 && <circle r={34 * down} fill="none" stroke={c.lime} strokeWidth={3} opacity={1 - 0.6 * down} />}
      <path
        d="M0 0V40L11 30L19 48L27 44L19 27H34Z"
        fill={c.paper}
        stroke={c.ink}
        strokeWidth={2.6}
        strokeLinejoin="round"
      />
    </g>
  )
}

/**
 * `off` is the opacity of the stroke that crosses the microphone out. The line width lies inside
 * the scaled group and so grows with `s`.
 */
export function Mic({ x, y, s, stroke, off = 0 }: { x: number; y: number; s: number; stroke: string; off?: number }) {
  return (
    <g
      transform={`translate(${x} ${y}) scale(${s})`}
      fill="none"
      stroke={stroke}
      strokeWidth={2.6}
      strokeLinecap="round"
    >
      <rect x={-6} y={-14} width={12} height={20} rx={6} />
      <path d="M-11 0A11 11 0 0 0 11 0M0 11V17M-6 17H6" />
      {off > 0 && <path d="M-14 -14L14 16" opacity={off} />}
    </g>
  )
}

/**
 * Every measure is a part of `r`, so the tick keeps its shape at any size: r = 50 draws it from
 * (-21, 1) over (-6, 16) to (22, -15).
 */
export function Check({ x, y, r, c, p }: { x: number; y: number; r: number; c: Pal; p: number }) {
  if (p <= 0) return null
  const line = `M${-0.42 * r} ${0.02 * r}L${-0.12 * r} ${0.32 * r}L${0.44 * r} ${-0.3 * r}`
  const stroke = { stroke: c.ink, strokeWidth: 0.2 * r, strokeLinecap: "round", strokeLinejoin: "round" } as const
  return (
    <g transform={`translate(${x} ${y}) scale(${backOut(p).toFixed(3)})`} opacity={clamp(2 * p)}>
      <circle r={r} fill={c.lime} />
      <path d={line} fill="none" {...stroke} />
    </g>
  )
}

/**
 * The flat underside lies 11 * s below `y`, which matters when it is lined up with text.
 */
export function Cloud({ x, y, s, fill }: { x: number; y: number; s: number; fill: string }) {
  return (
    <path
      d="M-14 11A8.5 8.5 0 0 1 -13 -6A12 12 0 0 1 9.5 -7A9.2 9.2 0 0 1 13 11Z"
      transform={`translate(${x} ${y}) scale(${s})`}
      fill={fill}
    />
  )
}
