// The edit-studio film, sixth scene: the player returns to the changed second.

export const meta = {
  title: "6 · It plays on",
  description: "The player stands on the second that changed, and plays on from there.",
  params: {
    headline: { label: "Headline", type: "text", default: "Same second, new word" },
    caption: { label: "Caption", type: "text", default: "It plays on from where you were" },
    before: { label: "Sentence before", type: "text", default: "Launch on Monday" },
    after: { label: "Sentence after", type: "text", default: "Launch on Wednesday" },
    sceneTitle: { label: "Scene's title", type: "text", default: "This week" },
  },
}

import type { SceneInput } from "@quenlomir/scene"

// kit ../studio-kit/kit.tsx
import type { CSSProperties, ReactNode } from "react"

/**
 * One beat is 60 / 124 ≈ 0.484 s. build.mjs derives its frame offsets from the same tempo, so both
 * must change together or the moves drift off the cuts.
 */
const BEAT = 60 / 124
const BAR = 4 * BEAT
const MONO = '"SF Mono", Menlo, Monaco, Consolas, monospace'

/**
 * NaN passes straight through, so missing numbers must become 0 before they get here, as in
 * beatOf.
 */
const clamp = (v: number, a = 0, b = 1) => Math.min(b, Math.max(a, v))
const lerp = (a: number, b: number, t: number) => a + (b - a) * t
/** The progress of a move that starts at beat `at` and lasts `len` beats. */
const hit = (b: number, at: number, len = 1) => clamp((b - at) / len)

/**
 * Fast start, slow finish. The formula alone would end at 1 - 2^-10 ≈ 0.999, so the first branch
 * lands a finished move exactly on 1. Negative input gives 0.
 */
const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))
/**
 * Slow start, fast finish. Without the first branch a move that has not begun would already stand
 * at about 0.001.
 */
const inExpo = (x: number) => (x <= 0 ? 0 : 2 ** (10 * clamp(x) - 10))

/** Beats since the scene's first bar line, in the exact time of the music. */
function beatOf({ params, frame, fps }: SceneInput): number {
  // Start frame plus local frame gives film time; the time of bar `bar0` is then taken off. With
  // bar0 22, build.mjs sets f0 to round(1277.42) = 1277, so frame 0 at 30 fps is about beat -0.03.
  // The moves below must therefore bear slightly negative beats.
  return (((Number(params.f0) || 0) + frame) / fps - (Number(params.bar0) || 0) * BAR) / BEAT
}

/**
 * Six digits only: channelsOf reads fixed positions and alpha appends two more digits, so a short
 * form such as #fff would break both.
 */
const HEX = /^#[0-9a-f]{6}$/i
const channelsOf = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
/**
 * Expects 0 to 255. The padding keeps a channel two digits wide, so 5 becomes "05" and the joined
 * colour stays well formed.
 */
const hexOf = (value: number) => Math.round(value).toString(16).padStart(2, "0")

function mix(a: string, b: string, t: number): string {
  // Blends channel by channel; t = 0 gives `a` and t = 1 gives `b`. With the fallback colours,
  // `panel` has red 10 + 232 * 0.045 = 20.44, and the whole colour is #141718.
  const to = channelsOf(b)
  return `#${channelsOf(a)
    .map((channel, i) => hexOf(lerp(channel, to[i], t)))
    .join("")}`
}

/**
 * `hex` must have six digits, as the opacity is added as a fourth pair: alpha("#C9F65A", 0.25) is
 * "#C9F65A40".
 */
const alpha = (hex: string, a: number) => hex + hexOf(clamp(a) * 255)

function kit({ theme }: SceneInput) {
  // A theme colour in any other notation is replaced by the fallback, so the mixes below cannot
  // produce NaN channels.
  const themed = (color: string | undefined, fallback: string) => (color && HEX.test(color) ? color : fallback)
  const [bg, ink] = [themed(theme?.background, "#0A0D0E"), themed(theme?.text, "#F2F3EF")]
  return {
    bg,
    ink,
    mute: themed(theme?.muted, "#8A9691"),
    lime: themed(theme?.accent, "#C9F65A"),
    panel: mix(bg, ink, 0.045),
    panel2: mix(bg, ink, 0.085),
    line: mix(bg, ink, 0.16),
  }
}

type Kit = ReturnType<typeof kit>

/** A missing text is the default; an empty one stays empty. */
const txt = ({ params }: SceneInput, key: string) => {
  // The cast allows a lookup by any string. A key that is neither passed nor declared ends as an
  // empty string.
  const declared: Record<string, { default?: unknown }> = meta.params as Record<string, object>
  return String(params[key] ?? declared[key]?.default ?? "")
}

/**
 * Scene coordinates are written for this 1920 × 1080 area; Stage fits it to the real output.
 */
const STAGE: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }
/**
 * `more` is spread last, so it can override the position as well as add to it.
 */
const at = (left: number, top: number, more?: CSSProperties): CSSProperties => ({
  position: "absolute",
  left,
  top,
  ...more,
})
const ONE_LINE: CSSProperties = { whiteSpace: "nowrap" }

function Stage({ props, C, children }: { props: SceneInput; C: Kit; children: ReactNode }) {
  // The scale depends on width alone, and its origin must be the top left corner or the area would
  // shift. In a frame of another shape the outer box clips what is too tall, or shows background
  // below.
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: C.bg, fontFamily: props.fonts.text }}>
      <div style={{ ...STAGE, transform: `scale(${props.width / 1920})`, transformOrigin: "0 0", color: C.ink }}>
        {children}
      </div>
    </div>
  )
}

function Mark({ h, ink, lime }: { h: number; ink: string; lime: string }) {
  // The width keeps the viewBox ratio, so h = 40 gives about 41.8. Overflow stays visible because
  // the triangle's stroke reaches past the right edge of the box at 85.
  return (
    <svg
      viewBox="16 20 69 66"
      height={h}
      width={(h * 69) / 66}
      style={{ display: "block", flex: "none", overflow: "visible" }}
    >
      <rect x={16} y={20} width={68} height={13} rx={6.5} fill={ink} />
      <rect x={16} y={43.5} width={68} height={13} rx={6.5} fill={ink} />
      <rect x={16} y={67} width={41.4} height={13} rx={6.5} fill={ink} />
      <path
        d="M64.5 62.13L84.98 73.5L64.5 84.88Z"
        fill={lime}
        stroke={lime}
        strokeWidth={2.73}
        strokeLinejoin="round"
      />
    </svg>
  )
}
// end of kit

// kit ../studio-kit/plan.tsx
/** `marker` stands before a weekday where it is written as a numeral; elsewhere weekdays are words. */
type Week = { marker: string; days: { short: string; full: string }[]; due: string; size: number }

/** The earliest weekday that a sentence names, or -1. */
function dayOf(text: string, { marker, days }: Week): number {
  // Splitting on spaces means whole words must match exactly: "Monday," with its comma is not
  // found.
  const words = text.split(" ")
  // The search runs in the order of `days`, not of the text, so a sentence with both Wednesday and
  // Monday yields 0.
  return days.findIndex(({ full }) => (marker ? text.includes(marker + full) : words.includes(full)))
}

type SentenceProps = { text: string; day: number; week: Week; accent: string; glow?: number }

/** The weekday is in the accent colour, and underlined where `glow` is given. */
function Sentence({ text, day, week, accent, glow }: SentenceProps) {
  // A `day` of -1 leaves this undefined, so nothing is highlighted.
  const full = week.days[day]?.full
  const type = { fontSize: week.size, fontWeight: 800 }
  if (!week.marker) {
    // `glow` must lie in 0 to 1, as it becomes the last two digits of the colour: 0.5 gives "80".
    // Zero still counts as given; only undefined removes the underline.
    const line =
      glow === undefined
        ? {}
        : { textDecoration: `underline 12px ${accent}${hexOf(255 * glow)}`, textUnderlineOffset: 18 }
    // Each word after the first brings its own leading space, and `pre` keeps these spaces from
    // collapsing.
    return (
      <text x={150} y={400} fill="#F2F3EF" {...type} style={{ whiteSpace: "pre" }}>
        {text.split(" ").map((word, i) => (
          <tspan key={i}>
            {i ? " " : ""}
            {word === full ? (
              <tspan fill={accent} style={line}>
                {word}
              </tspan>
            ) : (
              word
            )}
          </tspan>
        ))}
      </text>
    )
  }
  const characters = [...text]
  // indexOf counts UTF-16 units but the tspans count code points, so the text up to the end of the
  // marker is spread and counted again. The result points at the character after the marker.
  const at = full ? [...text.slice(0, text.indexOf(week.marker + full) + week.marker.length)].length : -1
  return (
    <>
      <text x={150} y={400} fill="#F2F3EF" {...type}>
        {characters.map((character, i) => (
          <tspan key={i} fill={i === at ? accent : undefined}>
            {character}
          </tspan>
        ))}
      </text>
      {glow !== undefined && at >= 0 && (
        <rect x={150 + 124 * at - 6} y={424} width={136} height={12} rx={6} fill={accent} opacity={glow} />
      )}
    </>
  )
}

type PlanProps = {
  text: string
  /**
   * Seconds. They drive the pulse of the underline while the highlight slides, and the growth of
   * the small bars otherwise.
   */
  t: number
  /**
   * Must be a six-digit hex colour, because it goes through `mix` and gets opacity digits
   * appended.
   */
  accent: string
  font: string
  title: string
  week: Week
  /** The highlight comes from here. */
  oldDay?: number
  slide?: number
}

/**
 * A tile is 232 wide with a gap of 30. Fractions are allowed, which lets the highlight stand
 * between two tiles.
 */
const tileX = (i: number) => 150 + 262 * i

function PlanFilm({ text, t, accent, font, title, week, oldDay, slide = 1 }: PlanProps) {
  const named = dayOf(text, week)
  // Presence decides, not value: an `oldDay` of 0 is a real starting tile.
  const isSliding = oldDay !== undefined
  // While sliding, a sentence without a weekday falls back to the first tile so that the highlight
  // stays on screen. Otherwise -1 is kept and hides it.
  const day = isSliding ? Math.max(0, named) : named
  const from = Math.max(0, oldDay ?? day)
  const label = (i: number) => week.marker + week.days[i].short
  // The label changes halfway through the slide, so it suits the nearer end.
  const shown = slide > 0.5 ? day : from
  // From Monday (0) to Wednesday (2), a slide of 0.5 gives tile 1 and x = 412.
  const x = tileX(lerp(from, day, slide))
  // Sentence receives `named` rather than `day`, so the fallback tile never colours a word. The
  // highlight is drawn after the tiles in order to cover them.
  return (
    <svg
      viewBox="0 0 1600 900"
      width="100%"
      height="100%"
      preserveAspectRatio="xMidYMid slice"
      fontFamily={font}
      style={{ display: "block" }}
    >
      <rect width={1600} height={900} fill={mix("#0B1012", accent, 0.08)} />
      <text x={150} y={170} fontSize={44} fill="#8A9691">
        {title}
      </text>
      <Sentence
        text={text}
        day={named}
        week={week}
        accent={accent}
        glow={isSliding ? 0.5 + 0.5 * Math.abs(Math.sin(4 * t)) : undefined}
      />
      {week.days.map((_, i) => (
        <g key={i}>
          <rect x={tileX(i)} y={520} width={232} height={250} rx={22} fill="#1A2426" stroke="#2C383A" strokeWidth={3} />
          <text x={tileX(i) + 116} y={610} fontSize={48} fontWeight={700} textAnchor="middle" fill="#8A9691">
            {label(i)}
          </text>
          {!isSliding && i !== day && (
            <rect x={tileX(i) + 56} y={680} width={120 * clamp(t / 2 - 0.1 * i)} height={10} rx={5} fill="#2C383A" />
          )}
        </g>
      ))}
      {day >= 0 && (
        <g fill="#0B1012" textAnchor="middle">
          <rect x={x} y={520} width={232} height={250} rx={22} fill={accent} stroke={accent} strokeWidth={3} />
          <text x={x + 116} y={610} fontSize={48} fontWeight={700}>
            {label(shown)}
          </text>
          <text x={x + 116} y={700} fontSize={40} fontWeight={800}>
            {week.due}
          </text>
        </g>
      )}
    </svg>
  )
}
// end of kit

// kit ../studio-kit/resume.tsx
type ResumeCut = {
  week: Week
  updated: string
  /** Around the two equal times; the last stands after them where the language needs it. */
  times: [stopped: string, resumed: string, after?: string]
  /**
   * The letter spacing runs from the first value to the second as the headline moves to the
   * corner.
   */
  headline: { size: number; spacing: [from: number, to: number] }
  caption: { size: number; spacing: number }
}

/**
 * The player's frame, centred across the stage: 300 + 1320 + 300 = 1920. The timeline below shares
 * its left edge and width.
 */
const P = { x: 300, y: 150, w: 1320, h: 742 }
/**
 * Bounds in seconds, ascending. The last one must equal the 48 that the timeline's positions are
 * divided by.
 */
const SEGMENTS = [0, 9, 17, 27, 37, 48]
/**
 * The same second is also written out as "0:23.4" in the markup below, so change them together.
 */
const STOP = 23.4

function ResumeScene({ props, cut }: { props: SceneInput; cut: ResumeCut }) {
  const b = beatOf(props)
  const C = kit(props)
  // A pulse that is 1 on the beat and about 0.03 half a beat later. The double remainder keeps the
  // phase within 0 to 1 when `b` is negative.
  const kick = Math.exp(-7 * (((b % 1) + 1) % 1))
  const slam = outExpo(b / 0.45)
  const dock = outExpo(hit(b, 4, 0.8))
  // Starts at beat 4.6, when the headline's move, begun at beat 4, is already over 99 % done, so
  // the two don't compete for the top line.
  const capIn = outExpo(hit(b, 4.6, 0.5))
  // Ends on beat 16, the end of the scene's four bars. It only dims the picture to 0.4 and shrinks
  // it to 0.95.
  const out = inExpo(hit(b, 15.4, 0.6))
  const isPlaying = b >= 2
  // Holds at 23.4 until beat 2, then runs in real time, reaching about 30.2 at beat 16.
  const time = STOP + Math.max(0, b - 2) * BEAT
  const oldDay = dayOf(txt(props, "before"), cut.week)
  // The fixed "0:" holds only below 60 seconds. The padding would turn "5.0" into "05.0".
  const clock = `0:${time.toFixed(1).padStart(4, "0")}`
  const small = { color: C.mute, fontSize: 28 }
  const large = { fontFamily: MONO, fontSize: 40, fontWeight: 700 }
  const [stopped, resumed, after] = cut.times
  // `rest` reaches 0 at beat 2.5, exactly when the ring is no longer drawn, so it thins out
  // instead of vanishing.
  const ring = { r: 1500 * outExpo(b / 1.6), rest: Math.max(0, 1 - b / 2.5) }
  // Order matters, as later layers cover earlier ones: the veil dims the player until the headline
  // docks, and the opening flash lies over everything for 0.2 beats. The tile slides during beats
  // 1 to 1.8, before playback starts at 2. Colour, logo and transform origin of the headline
  // switch when `dock` passes 0.5, at about beat 4.08.
  return (
    <Stage props={props} C={C}>
      <div style={{ ...STAGE, opacity: 1 - 0.6 * out, transform: `scale(${1 - 0.05 * out})` }}>
        <div
          style={{
            ...STAGE,
            background: `radial-gradient(circle at 50% 50%, ${alpha(C.lime, 0.06 + 0.08 * kick)}, transparent 62%)`,
          }}
        />
        {b < 2.5 && (
          <svg viewBox="0 0 1920 1080" style={STAGE}>
            <circle
              cx={960}
              cy={520}
              r={ring.r}
              fill="none"
              stroke={C.lime}
              strokeWidth={28 * ring.rest}
              opacity={ring.rest}
            />
          </svg>
        )}
        <div
          style={at(P.x, P.y, {
            boxSizing: "border-box",
            width: P.w,
            height: P.h,
            border: `2px solid ${C.lime}`,
            borderRadius: 18,
            overflow: "hidden",
            boxShadow: `0 40px 140px rgba(0,0,0,.8), 0 0 ${40 + 50 * kick}px ${alpha(C.lime, 0.25)}`,
            transform: `scale(${lerp(1.08, 1, outExpo(b / 0.8))})`,
          })}
        >
          <PlanFilm
            text={txt(props, "after")}
            oldDay={Math.max(0, oldDay)}
            t={time}
            slide={outExpo(hit(b, 1, 0.8))}
            accent={C.lime}
            font={props.fonts.text}
            title={txt(props, "sceneTitle")}
            week={cut.week}
          />
          <div
            style={{
              position: "absolute",
              right: 24,
              top: 22,
              padding: "8px 16px",
              borderRadius: 10,
              background: "rgba(0,0,0,.6)",
              color: isPlaying ? C.lime : "#F2F3EF",
              fontFamily: MONO,
              fontSize: 24,
            }}
          >
            {isPlaying ? `▶ ${clock}` : `✓ ${cut.updated} · 0:23.4`}
          </div>
        </div>
        <div style={{ ...STAGE, background: C.bg, opacity: 0.84 * (1 - dock) }} />
        <div
          style={at(lerp(960, 110, dock), lerp(500, 76, dock), {
            ...ONE_LINE,
            display: "flex",
            alignItems: "center",
            gap: 16,
            color: dock < 0.5 ? C.ink : C.lime,
            fontSize: lerp(cut.headline.size, 36, dock),
            fontWeight: 900,
            letterSpacing: lerp(...cut.headline.spacing, dock),
            opacity: slam,
            textShadow: dock < 0.5 ? `0 0 70px ${alpha(C.lime, 0.45)}` : undefined,
            transform: `translate(${-50 * (1 - dock)}%, -50%) scale(${1.4 - 0.4 * slam})`,
            transformOrigin: dock > 0.5 ? "0 50%" : "50% 50%",
          })}
        >
          {dock > 0.5 && <Mark h={40} ink={C.ink} lime={C.lime} />}
          {txt(props, "headline")}
        </div>
        <div
          style={at(620, 76 + 18 * (1 - capIn), {
            ...ONE_LINE,
            width: 1190,
            fontSize: cut.caption.size,
            fontWeight: 800,
            letterSpacing: cut.caption.spacing,
            textAlign: "right",
            opacity: capIn,
            translate: "0 -50%",
          })}
        >
          {txt(props, "caption")}
        </div>
        <div style={at(P.x, 920, { opacity: outExpo(hit(b, 0.5, 0.5)) })}>
          {SEGMENTS.slice(1).map((end, i) => {
            // `slice(1)` shifts the list by one, so index `i` here is the bound before `end`.
            const start = SEGMENTS[i]
            // Half-open, so a time on a bound belongs to one segment only. The current one changes
            // from 17–27 to 27–37 at about beat 9.4.
            const isCurrent = time >= start && time < end
            // The 4 pixels taken off the width form the gap: segment 17–27 starts at 467.5 and is
            // 271 wide.
            return (
              <div
                key={end}
                style={at((P.w * start) / 48, 0, {
                  boxSizing: "border-box",
                  width: (P.w * (end - start)) / 48 - 4,
                  height: 40,
                  border: `2px solid ${isCurrent ? alpha(C.lime, 0.7) : C.line}`,
                  borderRadius: 8,
                  background: isCurrent ? mix(C.panel2, C.lime, 0.16) : C.panel2,
                })}
              />
            )
          })}
          <div style={at((P.w * STOP) / 48 - 1, -8, { width: 2, height: 56, background: C.mute, opacity: 0.8 })} />
          <div
            style={at((P.w * time) / 48 - 2, -10, {
              width: 4,
              height: 60,
              borderRadius: 2,
              background: C.lime,
              boxShadow: `0 0 18px ${C.lime}`,
            })}
          />
        </div>
        <div
          style={at(0, 984, {
            ...ONE_LINE,
            width: 1920,
            display: "flex",
            alignItems: "baseline",
            justifyContent: "center",
            gap: 26,
            opacity: outExpo(hit(b, 0.8, 0.5)),
          })}
        >
          <span style={small}>{stopped}</span>
          <span style={{ ...large, color: C.mute }}>0:23.4</span>
          <span style={small}>{resumed}</span>
          <span style={{ ...large, color: C.lime }}>0:23.4</span>
          {after && <span style={small}>{after}</span>}
        </div>
      </div>
      <div style={{ ...STAGE, background: C.ink, opacity: Math.min(1, Math.max(0, 1 - b / 0.2)) }} />
    </Stage>
  )
}
// end of kit

const WEEK: Week = {
  marker: "",
  days: [
    ["Mon", "Monday"],
    ["Tue", "Tuesday"],
    ["Wed", "Wednesday"],
    ["Thu", "Thursday"],
    ["Fri", "Friday"],
  ].map(([short, full]) => ({ short, full })),
  due: "Launch",
  size: 116,
}

/**
 * `times` has no third entry here, so nothing follows the second clock.
 */
const CUT: ResumeCut = {
  week: WEEK,
  updated: "Updated",
  times: ["stopped at", "→ plays on from"],
  headline: { size: 124, spacing: [0, 0] },
  caption: { size: 52, spacing: 0 },
}

/**
 * The picture depends on the props alone, with no state kept between frames, so frames can be
 * drawn in any order.
 */
export default function Scene(props: SceneInput) {
  return <ResumeScene props={props} cut={CUT} />
}
