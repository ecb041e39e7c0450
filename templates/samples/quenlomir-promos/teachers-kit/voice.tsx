// Chapter 2: the handout's lesson is spoken, and the figure and the marks on the paper follow the voice.
import { clamp, ease, lerp } from "@quenlomir/scene"
import { type Ctx, EK, IK, K, KF, type Layers, Note } from "./board.tsx"
import { Card, Rail, shrinkOf } from "./cards.tsx"
import { Lesson, lessonAt, Mic, type Timing } from "./lesson.tsx"
import { Page, type Span } from "./paper.tsx"
import { dimmed, exitOf, MarkedLine } from "./stage.tsx"

declare const VOICE_TEXT: Record<"handout" | "lesson" | "voice" | "sub", string> & { subY: number }
/** The left end and the width of the voice's pill. */
declare const VOICE_PILL: { x: number; width: number }
declare const MARKS: Record<"steady" | "falling" | "combined", Span[]>

/**
 * At this scale the page is 800 * 0.92 = 736 high, the height of PANE, and both begin at y = 168.
 * Change one and the other has to follow, or their edges no longer line up.
 */
const PAGE2 = { x: 110, y: 168, s: 0.92 }
const PANE = { x: 760, y: 168, width: 1050, height: 736 }

export function Ch2(ctx: Ctx, timing: Timing): Layers {
  const { f, c } = ctx
  const { a1, e1, a2, e2, cH, cV } = timing
  const exit = exitOf(ctx)
  const n = IK(f, 3.8, 4.6)
  const w = EK(f, 3.85, 4.75)
  // Counted from the end of the last sentence, not from a beat, because the narration decides when
  // this chapter's work is done. Page and lesson start to fade 12 frames after it, and the closing
  // line starts 6 frames later.
  const away = dimmed(ease(KF(f, e2 + 12, e2 + 34)), 520)
  const heading = { ctx, y: 150, size: 22, weight: 600, fill: c.chalk, op: 0.55, ls: 1 }
  // Underlines start 4 frames before their cue, so that the pen is already moving when the words
  // are heard. The third set has no cue of its own and hangs on the start of the second sentence.
  const u = [
    { spans: MARKS.steady, p: KF(f, cH - 4, cH + 26) },
    { spans: MARKS.falling, p: KF(f, cV - 4, cV + 26) },
    { spans: MARKS.combined, p: KF(f, a2 + 12, a2 + 46) },
  ]
  // The lesson is laid out 1050 wide and 752 high. Fitted to a height of 736 it is scaled by 0.979
  // and becomes about 1028 wide, which leaves 11 on either side once it is centred below.
  const ls = PANE.height / 752
  const col = { line: c.chalk, accent: c.lime, faint: c.chalk, back: c.board, label: c.chalk }
  const struck = ease(KF(f, e2 + 60, e2 + 80))
  return {
    under: (
      <g {...away}>
        <Page
          ctx={ctx}
          x={lerp(-700, PAGE2.x, n)}
          y={PAGE2.y + 180 * exit}
          s={PAGE2.s}
          op={clamp(2 * n) * (1 - exit)}
          m={{ u }}
        />
        {n > 0 && (
          <g opacity={n * (1 - exit)}>
            <Note {...heading} x={112}>
              {VOICE_TEXT.handout}
            </Note>
            <Note {...heading} x={762}>
              {VOICE_TEXT.lesson}
            </Note>
            <VoicePill ctx={ctx} w={w} isSpeaking={(a1 <= f && f <= e1) || (a2 <= f && f <= e2)} />
          </g>
        )}
      </g>
    ),
    chalk: (
      <>
        <SoundWave ctx={ctx} />
        <Card ctx={ctx} ch={2} />
        <g {...away}>
          {w > 0 && (
            <rect
              {...PANE}
              rx={16}
              fill="none"
              stroke={c.chalk}
              strokeWidth={2.4}
              opacity={0.32}
              pathLength={1}
              strokeDasharray={w < 1 ? `${w.toFixed(4)} 1` : undefined}
            />
          )}
          <Lesson
            ctx={ctx}
            x={PANE.x + (PANE.width - 1050 * ls) / 2}
            y={PANE.y}
            s={ls}
            st={lessonAt(f, timing)}
            col={col}
          />
        </g>
        <MarkedLine ctx={ctx} which="voice" p={KF(f, e2 + 18, e2 + 56)} under={ease(KF(f, e2 + 52, e2 + 66))} />
      </>
    ),
    ui: (
      <>
        {struck > 0 && (
          <g opacity={struck}>
            <Mic x={960} y={352} s={2.4} stroke={c.lime} off={struck} />
          </g>
        )}
        <Note ctx={ctx} x={960} y={VOICE_TEXT.subY} size={40} fill={c.chalk} op={0.8 * struck} anchor="middle">
          {VOICE_TEXT.sub}
        </Note>
        <Rail ctx={ctx} ch={2} op={shrinkOf(2, f)} />
      </>
    ),
  }
}

function SoundWave({ ctx: { f, c } }: { ctx: Ctx }) {
  const op = 1 - EK(f, 3.05, 3.7)
  const h = K(f, 1, 2.6)
  return (
    op > 0 && (
      <g opacity={op} stroke={c.lime} strokeWidth={14} strokeLinecap="round">
        {Array.from({ length: 15 }, (_, i) => {
          const env = Math.sin(((i + 0.5) / 15) * Math.PI)
          // Bars start from left to right: bar 0 at h = 0, bar 14 at h = 0.51. The factor 2.2
          // leaves the last bar enough time, since it is full at h = 0.96.
          const q = clamp(2.2 * h - (1.2 * i) / 15)
          const height = (30 + 190 * env * (0.62 + 0.38 * Math.sin(0.21 * f + 1.7 * i))) * ease(q)
          return q > 0 && <path key={i} d={`M${1330 + 33 * i} ${(520 - height / 2).toFixed(1)}v${height.toFixed(1)}`} />
        })}
      </g>
    )
  )
}

/** Its bars move while somebody speaks. */
function VoicePill({ ctx, w, isSpeaking }: { ctx: Ctx; w: number; isSpeaking: boolean }) {
  const { f, c } = ctx
  // The middle of the pill is 186 + 46 / 2 = 209, the height around which the bars below are
  // centred. Move one and the other has to move as well.
  const pill = { ...VOICE_PILL, y: 186, height: 46, rx: 23 }
  return (
    <g opacity={w}>
      <rect {...pill} fill={c.card} stroke={c.lime} strokeOpacity={isSpeaking ? 0.8 : 0.25} strokeWidth={2} />
      {[0, 1, 2, 3, 4].map(i => {
        // The first factor lies between 0 and 1 and the second between 0.1 and 1, so a bar is 6 to
        // 22 high and stays inside the pill. Two different speeds keep the pattern from repeating
        // soon.
        const level = Math.abs(Math.sin(0.37 * f + 1.3 * i)) * (0.55 + 0.45 * Math.sin(0.13 * f + 2.1 * i))
        const height = isSpeaking ? 6 + 16 * level : 5
        const bar = { x: VOICE_PILL.x + 20 + 10 * i, y: 209 - height / 2, width: 5, height, rx: 2.5 }
        return <rect key={i} {...bar} fill={c.lime} opacity={isSpeaking ? 1 : 0.5} />
      })}
      <Note
        ctx={ctx}
        x={1772}
        y={217}
        size={22}
        weight={700}
        fill={isSpeaking ? c.lime : c.chalk}
        op={isSpeaking ? 1 : 0.7}
        anchor="end"
      >
        {VOICE_TEXT.voice}
      </Note>
    </g>
  )
}
