// Chapter 4: the lesson in a player. It plays, is dragged to the question, goes on by single frames, and plays on.
import { clamp, lerp } from "@quenlomir/scene"
import { B, type Ctx, EK, FPS, IK, K, type Layers, Ln, Note, type P, Write, wob } from "./board.tsx"
import { Card, Rail, shrinkOf } from "./cards.tsx"
import { Cursor, Lesson, lessonAt, type Timing } from "./lesson.tsx"

declare function textW(text: string, size: number, weight?: number): number
/** The times of the replayed lesson, in frames of the player's clip. */
declare const LESSON_T: Timing
/** The clip's length, and where the drag lets go, in seconds. */
declare const PLAYER_LEN: number
/**
 * Besides the playhead, the key for single frames and the hand's resting place are positioned from
 * this value, so they move along when it changes.
 */
declare const PLAYER_STOP: number
declare const CHIP_FONT: number
/**
 * The steps are matched by index with STEP_BEATS, which has four entries; a fifth step would have
 * no start. The titles also serve as React keys and must differ.
 */
declare const LIVE_TEXT: { live: string; frame: string; steps: readonly { title: string; sub: string }[]; size: number }

const PLAYER = { x: 110, y: 150, width: 1200, height: 675 }
/**
 * The track is 774 units long, and knobX turns seconds into a place on it.
 */
const BAR = { y: 890, from: 236, to: 1010 }
const PLAY_KEY: P = [150, BAR.y]

/** Beats: play is pressed, the drag begins and ends, two single frames, play again. */
const [PLAY, GRAB, LET_GO, FRAME_1, FRAME_2, RESUME] = [4.9, 9, 12, 13, 13.75, 14.6]
/** When each line beside the player comes. */
const STEP_BEATS = [5.2, 9.2, 12.4, 14.8]

/**
 * Rounds to hundredths once and splits afterwards. Were the parts rounded one by one, 59.999 could
 * come out as 60 seconds; this way it is 6000 hundredths, "01:00.00". Negative times show as zero.
 */
export function fmt(seconds: number): string {
  const t = Math.round(100 * Math.max(0, seconds))
  const digits = (n: number) => String(n).padStart(2, "0")
  return `${digits(Math.floor(t / 6000))}:${digits(Math.floor(t / 100) % 60)}.${digits(t % 100)}`
}

/** The second that the player shows. The drag overshoots, as one does who looks for a place. */
export function playhead(f: number): number {
  // Seconds gone by since a beat, and zero before it, so it can be added before its beat has come.
  const since = (beat: number) => Math.max(0, f - B(beat)) / FPS
  // The time reached by playing when the drag begins. The drag starts from this very value, so the
  // picture doesn't jump when the knob is seized.
  const grabbed = (B(GRAB) - B(PLAY)) / FPS
  if (f < B(GRAB)) return since(PLAY)
  // With a stop at 9.1 and a clip of 16.5 seconds this is 12.5. The minimum keeps the overshoot
  // inside a shorter clip.
  const farthest = Math.min(PLAYER_LEN, PLAYER_STOP + 3.4)
  // Two moves in one: the inner lerp carries the time out to the farthest point by beat 10.6, and
  // the outer one brings it back to the stop between 10.8 and 11.8. The gaps are the moments in
  // which the hand rests.
  if (f < B(LET_GO))
    return lerp(lerp(grabbed, farthest, IK(f, GRAB + 0.2, 10.6)), PLAYER_STOP, IK(f, 10.8, LET_GO - 0.2))
  // Counts the key presses so far: 0, 1 or 2. They stay in the sum after play resumes, so the clip
  // goes on from the frame that was reached.
  const frames = Number(f >= B(FRAME_1)) + Number(f >= B(FRAME_2))
  return Math.min(PLAYER_LEN, PLAYER_STOP + frames / FPS + since(RESUME))
}

/**
 * The playhead is worked out once and handed to the lesson, the controls and the hand, which
 * therefore agree in each frame. The lesson gets it as a frame of the clip, not of the chapter.
 */
export function Ch4(ctx: Ctx): Layers {
  const { f, c } = ctx
  const shown = EK(f, 3.8, 4.6)
  const t = playhead(f)
  const scale = 0.86
  // Centres the lesson's box of 1050 by 752 in the player. Scaled by 0.86 it is 903 wide, which
  // leaves (1200 - 903) / 2 = 148.5 on either side and puts x at 258.5.
  const inset = { x: PLAYER.x + (PLAYER.width - 1050 * scale) / 2, y: PLAYER.y + (PLAYER.height - 752 * scale) / 2 }
  const col = { line: c.chalk, accent: c.lime, faint: c.chalk, back: c.screen, label: c.chalk }
  // Neither the drag nor the single frames count as playing, so from GRAB to RESUME the button
  // shows its triangle and the chip is dimmed.
  const isPlaying = (B(PLAY) <= f && f < B(GRAB)) || f >= B(RESUME)
  return {
    under: shown > 0 && (
      <g opacity={shown} transform={`translate(0 ${(40 * (1 - shown)).toFixed(2)})`}>
        <rect {...PLAYER} rx={20} fill={c.screen} stroke={c.chalk} strokeOpacity={0.2} strokeWidth={2} />
      </g>
    ),
    chalk: (
      <>
        <BigPlay ctx={ctx} />
        <Card ctx={ctx} ch={4} />
        {shown > 0 && (
          <g opacity={shown}>
            <Lesson ctx={ctx} {...inset} s={scale} st={lessonAt(Math.round(t * FPS), LESSON_T)} col={col} />
          </g>
        )}
        <Steps ctx={ctx} />
      </>
    ),
    ui: (
      <>
        {shown > 0 && (
          <g opacity={shown}>
            <Controls ctx={ctx} t={t} isPlaying={isPlaying} />
            <FrameKey ctx={ctx} />
            <Chip ctx={ctx} right={PLAYER.x + PLAYER.width - 22} y={PLAYER.y + 20} isOn={isPlaying}>
              {LIVE_TEXT.live}
            </Chip>
          </g>
        )}
        <Hand ctx={ctx} t={t} />
        <Rail ctx={ctx} ch={4} op={shrinkOf(4, f)} />
      </>
    ),
  }
}

/**
 * The large play sign of the opening is gone by beat 3.7, just before the player starts to appear
 * at 3.8.
 */
function BigPlay({ ctx: { f, c } }: { ctx: Ctx }) {
  const op = 1 - EK(f, 3.05, 3.7)
  const q = K(f, 1, 2.5)
  const corners: P[] = [
    [1460, 350],
    [1730, 520],
    [1460, 690],
    [1460, 350],
  ]
  // The first corner is repeated at the end to close the triangle. Because of the slice,
  // `corners[i]` is the corner before `to`, and the three wobbly sides join into one line that is
  // drawn in a single go.
  const sides = corners.slice(1).flatMap((to, i) => wob(...corners[i], ...to, 20 + i, 4, 12))
  return (
    op > 0 && (
      <g opacity={op}>
        <path d={`M${corners.join("L")}Z`} fill={c.lime} opacity={0.16 * clamp(3 * q - 2)} />
        <Ln pts={sides} p={clamp(1.15 * q)} stroke={c.lime} w={16} />
      </g>
    )
  )
}

/**
 * Seconds to a place on the track, held within its ends: 9.1 of 16.5 seconds lies at about 663.
 */
const knobX = (t: number) => lerp(BAR.from, BAR.to, clamp(t / PLAYER_LEN))

function Controls({ ctx, t, isPlaying }: { ctx: Ctx; t: number; isPlaying: boolean }) {
  const { c, sans } = ctx
  const { a1, e1, a2, e2 } = LESSON_T
  const [x, y] = PLAY_KEY
  const time = { fontFamily: sans, fontSize: 30, fontWeight: 600, style: { fontVariantNumeric: "tabular-nums" } }
  // Shared by the bars. An attribute written after the spread wins, which is how the played part
  // gets its own colour.
  const track = { y: BAR.y - 5, height: 10, rx: 5, fill: c.chalk }
  return (
    <>
      <circle cx={x} cy={y} r={36} fill={c.lime} />
      <path
        d={
          isPlaying ? `M${x - 13} ${y - 15}h9v30h-9zM${x + 4} ${y - 15}h9v30h-9z` : `M${x - 10} ${y - 17}l29 17l-29 17z`
        }
        fill={c.ink}
      />
      <rect x={BAR.from} width={BAR.to - BAR.from} {...track} opacity={0.2} />
      {[
        [a1, e1],
        [a2, e2],
      ].map(([from, to]) => {
        // Marks a stretch in which the replayed lesson is narrated. LESSON_T counts frames while
        // knobX takes seconds, hence the division. This `x` hides the one of the play key.
        const x = knobX(from / FPS)
        return <rect key={from} x={x} width={knobX(to / FPS) - x} {...track} opacity={0.3} />
      })}
      <rect x={BAR.from} width={knobX(t) - BAR.from} {...track} fill={c.lime} />
      <circle cx={knobX(t)} cy={BAR.y} r={16} fill={c.paper} />
      <text x={1050} y={BAR.y + 11} fill={c.chalk} {...time}>
        {fmt(t)}
        <tspan opacity={0.6}>{` / ${fmt(PLAYER_LEN)}`}</tspan>
      </text>
    </>
  )
}

type ChipProps = { ctx: Ctx; right: number; y: number; isOn: boolean; children: string }

/**
 * The right edge is fixed and the chip grows to the left with its text.
 */
function Chip({ ctx, right, y, isOn, children }: ChipProps) {
  const { f, c } = ctx
  // Of the 62 units, 42 lie before the text, where the dot sits, and 20 after it. Weight and size
  // must match those of the drawn text, or the margin is off.
  const width = textW(children, CHIP_FONT, 700) + 62
  const look = { fontFamily: ctx.sans, fontSize: CHIP_FONT, fontWeight: 700 }
  const height = CHIP_FONT + 22
  return (
    <>
      <rect x={right - width} y={y} width={width} height={height} rx={height / 2} fill={c.card} />
      <circle
        cx={right - width + 26}
        cy={y + height / 2}
        r={7}
        fill={c.lime}
        opacity={isOn ? 0.7 + 0.3 * Math.sin(0.2 * f) : 0.3}
      />
      <text
        x={right - width + 42}
        y={y + height / 2 + 0.36 * CHIP_FONT}
        fill={c.chalk}
        opacity={isOn ? 1 : 0.6}
        {...look}
      >
        {children}
      </text>
    </>
  )
}

/** The arrow key, pressed once for each frame. */
function FrameKey({ ctx }: { ctx: Ctx }) {
  const { f, c } = ctx
  const op = EK(f, LET_GO + 0.3, LET_GO + 0.7) * (1 - EK(f, RESUME - 0.1, RESUME + 0.3))
  if (op <= 0) return null
  // Down for 0.3 of a beat from each press, the very beats at which playhead adds a frame.
  const pressed = [FRAME_1, FRAME_2].some(beat => f >= B(beat) && f < B(beat + 0.3))
  // A pressed key moves 5 units down. The darker base beneath has a fixed place, so less of it
  // shows.
  const [x, y] = [knobX(PLAYER_STOP), 762 + (pressed ? 5 : 0)]
  const arrow: P[] = [
    [x - 15, y],
    [x + 15, y],
  ]
  return (
    <g opacity={op}>
      <rect x={x - 38} y={729} width={76} height={76} rx={16} fill={c.inkMuted} />
      <rect x={x - 38} y={y - 38} width={76} height={70} rx={16} fill={pressed ? c.lime : c.paper} />
      <Ln pts={arrow} stroke={c.ink} w={6} />
      <path
        d={`M${x + 4} ${y - 12}l12 12l-12 12`}
        fill="none"
        stroke={c.ink}
        strokeWidth={6}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <Note ctx={ctx} x={x + 56} y={774} size={32} weight={700} fill={c.chalk} op={1}>
        {LIVE_TEXT.frame}
      </Note>
    </g>
  )
}

/** What a class can do with it, one line for each move. */
function Steps({ ctx }: { ctx: Ctx }) {
  const { f, c, sans } = ctx
  // The latest line whose beat has come, or -1 before the first, when all of them stay hidden.
  const current = STEP_BEATS.findLastIndex(beat => f >= B(beat))
  return LIVE_TEXT.steps.map(({ title, sub }, i) => {
    const [at, y] = [STEP_BEATS[i], 240 + 168 * i]
    // A line dims to half once the next one starts. The last has no next, so beat 99 stands in for
    // a moment that has to lie beyond the chapter's end.
    const isOver = EK(f, STEP_BEATS[i + 1] ?? 99, (STEP_BEATS[i + 1] ?? 99) + 0.5)
    const { size } = LIVE_TEXT
    return (
      <g key={title} opacity={i <= current ? 1 - 0.5 * isOver : 0}>
        <Write ctx={ctx} x={1370} y={y} text={title} size={size} fill={c.chalk} p={K(f, at, at + 0.9)} />
        <Ln
          pts={wob(1368, y + 20, 1372 + textW(title, size), y + 17, 30 + i, 2)}
          p={EK(f, at + 0.8, at + 1.3)}
          stroke={c.lime}
          w={6 * (1 - isOver) + 0.01}
        />
        <text
          x={1372}
          y={y + 68}
          fontFamily={sans}
          fontSize={30}
          fontWeight={500}
          fill={c.chalk}
          opacity={0.8 * EK(f, at + 0.9, at + 1.5)}
        >
          {sub}
        </text>
      </g>
    )
  })
}

/**
 * The hand appears at beat 4.2, presses play, drags the knob, steps aside for the single frames
 * and comes back to press play again.
 */
function Hand({ ctx: { f, c }, t }: { ctx: Ctx; t: number }) {
  const op = EK(f, 4.2, 4.5) * (1 - EK(f, 15, 15.5))
  if (op <= 0) return null
  const isDragging = B(GRAB) <= f && f < B(LET_GO)
  const play: P = [PLAY_KEY[0] + 6, PLAY_KEY[1] + 6]
  const aside: P = [knobX(PLAYER_STOP) - 180, BAR.y + 70]
  const knob: P = [knobX(t) + 2, BAR.y + 2]
  const between = (a: P, b: P, q: number): P => [lerp(a[0], b[0], q), lerp(a[1], b[1], q)]
  // The pieces have to meet where they change over. The first move ends at 4.8, before the press
  // at 4.9, and the second aims at a knob that is itself moving while the clip plays. After the
  // drag the hand goes aside until 12.8 and heads for the play key from 13.9.
  const way = (): P => {
    if (f < B(PLAY + 0.3)) return between([420, 1010], play, EK(f, 4.2, PLAY - 0.1))
    if (f < B(GRAB)) return between(play, knob, IK(f, PLAY + 0.4, GRAB - 0.2))
    if (isDragging) return knob
    return between(between(knob, aside, IK(f, LET_GO, LET_GO + 0.8)), play, IK(f, 13.9, RESUME - 0.1))
  }
  // Goes down shortly before the beat and comes up after it: for 14.6, down from 14.48 and up
  // between 14.72 and 14.95. The drag needs `held` instead, which stays down from beat 9 to 12.
  const press = (beat: number) => K(f, beat - 0.12, beat) * (1 - K(f, beat + 0.12, beat + 0.35))
  const held = K(f, GRAB - 0.12, GRAB) * (1 - K(f, LET_GO, LET_GO + 0.2))
  const [x, y] = way()
  return (
    <g opacity={op}>
      <Cursor x={x} y={y} down={Math.max(press(PLAY), press(RESUME), held)} c={c} />
    </g>
  )
}
