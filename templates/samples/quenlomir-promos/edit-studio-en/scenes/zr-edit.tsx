// The edit-studio film, fifth scene: one word is changed where it is seen.

export const meta = {
  title: "5 · Change one word",
  description: "A work is paused; its scene, its sentence and its file are at hand, and one word is changed.",
  params: {
    label: { label: "Corner label", type: "text", default: "Change one word" },
    before: { label: "Sentence before", type: "text", default: "Launch on Monday" },
    after: { label: "Sentence after", type: "text", default: "Launch on Wednesday" },
    sceneTitle: { label: "Scene's title", type: "text", default: "This week" },
    file: { label: "Scene's file", type: "text", default: "scenes/plan.tsx" },
  },
}

import type { SceneInput } from "@quenlomir/scene"

// kit ../studio-kit/kit.tsx
import type { CSSProperties, ReactNode } from "react"

/**
 * About 0.484 s, one beat at 124 a minute. The beat numbers throughout this scene are turned into
 * time by this value alone.
 */
const BEAT = 60 / 124
const BAR = 4 * BEAT
const MONO = '"SF Mono", Menlo, Monaco, Consolas, monospace'

/**
 * Bounds default to 0..1. The opacities and progress values below count on that, since `hexOf`
 * does not limit its input.
 */
const clamp = (v: number, a = 0, b = 1) => Math.min(b, Math.max(a, v))
/**
 * Extrapolates when `t` leaves 0..1. `tileX(lerp(from, day, slide))` uses it on tile indexes, so
 * fractions are expected there.
 */
const lerp = (a: number, b: number, t: number) => a + (b - a) * t
/** The progress of a move that starts at beat `at` and lasts `len` beats. */
const hit = (b: number, at: number, len = 1) => clamp((b - at) / len)

/**
 * Covers most of the way at once and then settles: 0.97 at half time. It gives exactly 0 before
 * the start and exactly 1 from the end, so a finished move rests on its target.
 */
const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))

/** Beats since the scene's first bar line, in the exact time of the music. */
function beatOf({ params, frame, fps }: SceneInput): number {
  // Frames plus `f0`, in seconds, less `bar0` bars, then divided into beats. With both at 0 and 30
  // fps, frame 30 is 1 s, or beat 2.07. Values that are not numbers count as 0.
  return (((Number(params.f0) || 0) + frame) / fps - (Number(params.bar0) || 0) * BAR) / BEAT
}

/**
 * Only the six-digit form passes, since the helpers below slice it by position and append an
 * opacity to it.
 */
const HEX = /^#[0-9a-f]{6}$/i
const channelsOf = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
/**
 * For 0..255 only: a larger value would give three digits and spoil the colour. Small ones are
 * padded, so 5 is "05".
 */
const hexOf = (value: number) => Math.round(value).toString(16).padStart(2, "0")

/**
 * Both colours must be six-digit hex. The result is again of that form, so it can be passed on to
 * `mix` or `alpha`.
 */
function mix(a: string, b: string, t: number): string {
  const to = channelsOf(b)
  return `#${channelsOf(a)
    .map((channel, i) => hexOf(lerp(channel, to[i], t)))
    .join("")}`
}

/**
 * Gives an eight-digit colour, so its result must not go back into `alpha`, which would add two
 * digits more.
 */
const alpha = (hex: string, a: number) => hex + hexOf(clamp(a) * 255)

function kit({ theme }: SceneInput) {
  // A missing or malformed theme colour is replaced singly; the others stay as given.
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
  const declared: Record<string, { default?: unknown }> = meta.params as Record<string, object>
  // Null is treated as missing, and a number becomes its text. An unknown key gives "".
  return String(params[key] ?? declared[key]?.default ?? "")
}

const STAGE: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }
/**
 * Later keys win, so `more` may replace position, left or top.
 */
const at = (left: number, top: number, more?: CSSProperties): CSSProperties => ({
  position: "absolute",
  left,
  top,
  ...more,
})
const ONE_LINE: CSSProperties = { whiteSpace: "nowrap" }

/**
 * Everything inside is placed in 1920×1080 units from the top left; the scale depends on the
 * frame's width only, so 1280 wide gives 0.667.
 */
function Stage({ props, C, children }: { props: SceneInput; C: Kit; children: ReactNode }) {
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: C.bg, fontFamily: props.fonts.text }}>
      <div style={{ ...STAGE, transform: `scale(${props.width / 1920})`, transformOrigin: "0 0", color: C.ink }}>
        {children}
      </div>
    </div>
  )
}

/**
 * `h` sets the height and 69:66 the width. The last bar ends at 57.4 to leave room for the
 * triangle, whose stroke slightly passes the view box and is therefore not clipped.
 */
function Mark({ h, ink, lime }: { h: number; ink: string; lime: string }) {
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

/** The film's section marker at the top left. */
function Corner({ C, y, opacity = 1, children }: { C: Kit; y: number; opacity?: number; children: ReactNode }) {
  // The row is centred on `y` by the translate below, so the mark and the text share a middle
  // line.
  const type = { color: C.lime, fontSize: 36, fontWeight: 900, letterSpacing: 2 }
  return (
    <div
      style={at(110, y, { ...ONE_LINE, display: "flex", alignItems: "center", gap: 16, opacity, translate: "0 -50%" })}
    >
      <Mark h={40} ink={C.ink} lime={C.lime} />
      <span style={type}>{children}</span>
    </div>
  )
}
// end of kit

// kit ../studio-kit/plan.tsx
/** `marker` stands before a weekday where it is written as a numeral; elsewhere weekdays are words. */
type Week = { marker: string; days: { short: string; full: string }[]; due: string; size: number }

/** The earliest weekday that a sentence names, or -1. */
function dayOf(text: string, { marker, days }: Week): number {
  // Without a marker only whole words count, so "Monday," with its comma is not found; with one, a
  // match anywhere in the text will do. The search runs through `days`, so "Friday or Monday"
  // gives 0, the day first in the week and not in the sentence.
  const words = text.split(" ")
  return days.findIndex(({ full }) => (marker ? text.includes(marker + full) : words.includes(full)))
}

/** About where the middle of the weekday stands in the picture: letters are a little over half as wide as they are high. */
function dayX(text: string, week: Week): number {
  // With no weekday found the index is -1, the lookup gives undefined, and the result is 150, the
  // left edge of the sentence.
  const full = week.days[dayOf(text, week)]?.full ?? ""
  const start = full ? text.indexOf(week.marker + full) + week.marker.length : 0
  // For "Launch on Monday" at size 116 the day starts at 10 and has 6 letters: 150 + 13 × 116 ×
  // 0.56 ≈ 994 in the picture's 1600 units. After a marker the characters count as full squares.
  return 150 + (start + full.length / 2) * week.size * (week.marker ? 1 : 0.56)
}

/**
 * `day` is an index into `week.days`; -1 is allowed and leaves the sentence without a highlight.
 * `glow` must lie in 0..1.
 */
type SentenceProps = { text: string; day: number; week: Week; accent: string; glow?: number }

/** The weekday is in the accent colour, and underlined where `glow` is given. */
function Sentence({ text, day, week, accent, glow }: SentenceProps) {
  const full = week.days[day]?.full
  const type = { fontSize: week.size, fontWeight: 800 }
  // Weekdays as words are found by splitting at spaces, and a word that occurs twice is coloured
  // twice. The space is put back before every word but the first, and "pre" keeps it from
  // collapsing.
  if (!week.marker) {
    // The glow goes into the underline's colour as an opacity: 0.5 becomes "80". `accent`
    // therefore has to be six-digit hex.
    const line =
      glow === undefined
        ? {}
        : { textDecoration: `underline 12px ${accent}${hexOf(255 * glow)}`, textUnderlineOffset: 18 }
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
  // Spread into whole characters, so that one made of two UTF-16 units is not split between two
  // tspans.
  const characters = [...text]
  // `indexOf` counts UTF-16 units, so the text before the day is spread and counted again to match
  // `characters`. Only the single character right after the marker is coloured. Inside this
  // function the name hides the style helper `at`.
  const at = full ? [...text.slice(0, text.indexOf(week.marker + full) + week.marker.length)].length : -1
  // The underline assumes 124 units a character, whatever `week.size` says, and overhangs by 6 on
  // each side: 124 + 12 = 136. Another size needs new numbers here.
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
   * Drives the growing bars and the pulse of the underline. `EditScene` passes a constant, which
   * is what makes the picture look paused.
   */
  t: number
  accent: string
  font: string
  title: string
  week: Week
  /** The highlight comes from here. */
  oldDay?: number
  /**
   * 0 puts the highlight on the old day, 1 on the new one; left out, it is 1.
   */
  slide?: number
}

/**
 * Tiles are 232 wide with 30 between them. Five end at 150 + 4 × 262 + 232 = 1430, inside the 1600
 * of the picture. `i` may be a fraction while the highlight travels.
 */
const tileX = (i: number) => 150 + 262 * i

function PlanFilm({ text, t, accent, font, title, week, oldDay, slide = 1 }: PlanProps) {
  const named = dayOf(text, week)
  // It is the presence of `oldDay` that counts, not the value of `slide`: it also turns on the
  // underline and hides the small bars.
  const isSliding = oldDay !== undefined
  // A slide needs a target, so an unknown day becomes the first tile. Without a slide -1 is kept,
  // and the highlighted tile is then not drawn at all.
  const day = isSliding ? Math.max(0, named) : named
  const from = Math.max(0, oldDay ?? day)
  const label = (i: number) => week.marker + week.days[i].short
  // The label changes at half way, when the highlight is nearer to the new tile.
  const shown = slide > 0.5 ? day : from
  // From Monday to Wednesday at half way: index 1, so x = 412. Without a slide both ends are the
  // same day.
  const x = tileX(lerp(from, day, slide))
  // The grey tiles come first and the highlight is painted over them, so it covers their labels as
  // it passes. The small bars grow one after another, 0.1 later for each tile, and have reached
  // full length at the `t` of 6.4 used here.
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

// kit ../studio-kit/edit.tsx
type EditCut = {
  week: Week
  /**
   * Shown twice: as the label of the first card under the player, and before the scene's title in
   * the panel.
   */
  scene: string
  /**
   * `scene`, `line` and `file` must differ from one another, because `Moment` uses these labels as
   * React keys.
   */
  line: string
  file: string
  edit: string
  field: string
  unsaved: string
  save: string
  saving: string
}

/**
 * 1160 × 652.5 is 16:9, so the 1600×900 picture fits at 0.725 without being cropped. A new width
 * needs the matching height.
 */
const PLAYER = { x: 110, y: 150, w: 1160, h: 652.5 }
/**
 * Begins 40 to the right of where the player ends at rest, 110 + 1160 = 1270. Before beat 5.8 the
 * player stands over part of this place.
 */
const PANEL = { x: 1310, y: 150, w: 500, h: 820 }
/**
 * The beat on which the save button is pressed. `Editor` and `Pointer` both read it, so the button
 * and the arrow give way together; the pointer's path has to reach the button before it.
 */
const PRESS = 12
/** Until the editor comes, the work has the stage to itself: so far to the right, and then it makes room. */
const ALONE = 270

/** What the field holds: the old day is selected, then the new one is typed over it. */
function fieldAt(b: number, before: string, after: string, week: Week) {
  // A sentence that names no weekday gives "".
  const [from, to] = [before, after].map(text => week.days[dayOf(text, week)]?.full ?? "")
  // With no old day the insertion point is the end of the sentence, so the new day is typed on
  // there.
  const start = from ? before.indexOf(week.marker + from) + week.marker.length : before.length
  // Typing takes 1.5 beats whatever the length. "Wednesday" has 9 letters, a sixth of a beat each:
  // at beat 9.1 four stand, "Wedn", and the last arrives near 9.83. The inner maximum avoids a
  // division by zero for an empty day; the outer one keeps `slice` from a negative end, which
  // would count from the back.
  const typed = [...to].slice(0, Math.max(0, Math.floor((b - 8.5) / (1.5 / Math.max(1, [...to].length))) + 1)).join("")
  const [head, tail] = [before.slice(0, start), before.slice(start + from.length)]
  if (b < 8.5) return { head, word: from, tail, isSelected: b >= 7.5 }
  // Once the day is complete the whole of `after` takes over, so any other difference between the
  // two sentences appears at that moment. If `after` names no weekday, this happens at once at
  // beat 8.5.
  return typed === to
    ? { head: after, word: "", tail: "", isSelected: false }
    : { head, word: typed, tail, isSelected: false }
}

/**
 * Made for three cells: the flex weights below have three entries, and each cell's place in the
 * list sets its beat.
 */
type MomentProps = { C: Kit; b: number; x: number; cells: [label: string, value: string, isCode: boolean][] }

function Moment({ C, b, x, cells }: MomentProps) {
  return (
    <div style={at(x, 836, { ...ONE_LINE, display: "flex", gap: 16 })}>
      {cells.map(([label, value, isCode], i) => {
        // The cards rise in turn at beats 3, 4 and 5, while the pointer rests on the sentence.
        const e = outExpo(hit(b, 3 + i, 0.6))
        // The border is lit for one beat, until the next card comes, so one card at most is marked
        // as new.
        const isNew = b >= 3 + i && b < 4 + i
        return (
          <div
            key={label}
            style={{
              boxSizing: "border-box",
              flex: [0.9, 1.5, 1.2][i],
              width: 376,
              height: 134,
              padding: "20px 24px",
              border: `2px solid ${isNew ? alpha(C.lime, 0.7) : C.line}`,
              borderRadius: 16,
              overflow: "hidden",
              background: C.panel,
              opacity: e,
              transform: `translateY(${30 * (1 - e)}px)`,
            }}
          >
            <div style={{ color: C.mute, fontSize: 28 }}>{label}</div>
            <div
              style={{
                marginTop: 10,
                color: isCode ? C.lime : C.ink,
                fontFamily: isCode ? MONO : undefined,
                fontSize: isCode ? 28 : 32,
                fontWeight: 700,
              }}
            >
              {value}
            </div>
          </div>
        )
      })}
    </div>
  )
}

type EditorProps = { props: SceneInput; C: Kit; b: number; cut: EditCut; children?: ReactNode }

function Editor({ props, C, b, cut }: EditorProps) {
  // Slides in 120 units from the right between beats 6 and 6.8, just after the player has begun to
  // make room.
  const e = outExpo(hit(b, 6, 0.8))
  const { head, word, tail, isSelected } = fieldAt(b, txt(props, "before"), txt(props, "after"), cut.week)
  // Beat 10 follows the last typed letter at about 9.83, so the warning and the lit button do not
  // come before the change is complete.
  const isChanged = b >= 10
  // Drops to 0.94 on the press and springs back, to about 0.995 half a beat later.
  const press = b >= PRESS ? 1 - 0.06 * Math.exp(-5 * (b - PRESS)) : 1
  // The bar is full at beat 14.8, shortly before `EditScene` stops the clock at 15.
  const progress = hit(b, PRESS, 2.8)
  // Two blinks a beat, lit for 55% of each. It pauses while the old day is selected, from 7.5 to
  // 8.5, and ends at 11, together with the field's bright border.
  const isCaretOn = b >= 7 && b < 11 && !isSelected && (b * 2) % 1 < 0.55
  // Stays in the line and only turns transparent; removing it would shift the letters after it by
  // 3 units at each blink.
  const caret = (
    <span
      style={{
        display: "inline-block",
        width: 3,
        height: 46,
        marginBottom: -8,
        background: isCaretOn ? C.lime : "transparent",
      }}
    />
  )
  const label: CSSProperties = { color: C.mute, fontSize: 28 }
  // Shared by the button's three texts so that they lie exactly on each other; the line height
  // equals the button's 92 and centres them.
  const button: CSSProperties = {
    position: "absolute",
    inset: 0,
    fontSize: 38,
    fontWeight: 900,
    lineHeight: "92px",
    textAlign: "center",
  }
  // While saving, the text is there twice, ink on the dim button and dark on lime. The upper copy
  // is clipped from the right, by 75% at a progress of 0.25, so the letters change colour where
  // the edge passes. The warning holds its place at opacity 0 before beat 10, which keeps the
  // button from moving.
  return (
    <div
      style={at(PANEL.x, PANEL.y, {
        boxSizing: "border-box",
        width: PANEL.w,
        height: PANEL.h,
        padding: "30px 32px",
        border: `2px solid ${C.line}`,
        borderRadius: 20,
        background: C.panel,
        opacity: e,
        transform: `translateX(${120 * (1 - e)}px)`,
      })}
    >
      <div style={{ fontSize: 36, fontWeight: 800 }}>{cut.edit}</div>
      <div style={{ ...label, marginTop: 26 }}>
        {cut.scene} · {txt(props, "sceneTitle")}
      </div>
      <div style={{ height: 2, margin: "26px 0", background: C.line }} />
      <div style={label}>{cut.field}</div>
      <div
        style={{
          minHeight: 190,
          marginTop: 14,
          padding: "20px 22px",
          border: `2px solid ${b >= 7 && b < 11 ? C.ink : C.line}`,
          borderRadius: 12,
          background: C.bg,
          fontSize: 46,
          fontWeight: 700,
          lineHeight: 1.5,
        }}
      >
        {head}
        {word && (
          <span style={isSelected ? { background: C.lime, color: C.bg } : { color: b >= 8.5 ? C.lime : undefined }}>
            {word}
          </span>
        )}
        {caret}
        {tail}
      </div>
      <div style={{ position: "absolute", left: 32, right: 32, bottom: 34 }}>
        <div
          style={{
            display: "flex",
            alignItems: "center",
            gap: 14,
            color: "#E8B860",
            fontSize: 28,
            opacity: isChanged ? outExpo(hit(b, 10, 0.4)) : 0,
          }}
        >
          <span style={{ width: 12, height: 12, borderRadius: 6, background: "#E8B860" }} />
          {cut.unsaved}
        </div>
        <div
          style={{
            position: "relative",
            height: 92,
            marginTop: 20,
            borderRadius: 16,
            overflow: "hidden",
            background: b >= PRESS ? alpha(C.lime, 0.35) : isChanged ? C.lime : C.panel2,
            boxShadow: b >= PRESS ? `0 0 ${30 + 50 * progress}px ${alpha(C.lime, 0.45)}` : undefined,
            scale: String(press),
          }}
        >
          {b < PRESS ? (
            <div style={{ ...button, color: isChanged ? C.bg : C.mute }}>{cut.save}</div>
          ) : (
            <>
              <div style={{ ...button, color: C.ink }}>{cut.saving}</div>
              <div
                style={{
                  ...button,
                  background: C.lime,
                  color: C.bg,
                  clipPath: `inset(0 ${100 - 100 * progress}% 0 0)`,
                }}
              >
                {cut.saving}
              </div>
            </>
          )}
        </div>
      </div>
    </div>
  )
}

/** The pointer goes where something is about to happen. */
function Pointer({ C, b, word }: { C: Kit; b: number; word: number }) {
  // Each entry is a beat and a place on the stage, in rising order of beats. Two entries with the
  // same place are a rest, as from 2 to 5.8 on the word. The last beat, 20, lies past the 15 at
  // which the clock stops, so a next entry is found.
  const way = [
    [1, 1700, 1000],
    [2, word, 450],
    [5.8, word, 450],
    [7, 1700, 600],
    [10.4, 1700, 600],
    [11.6, 1580, 905],
    [20, 1580, 905],
  ]
  // Before beat 1 the search gives 0, which has no entry before it; raising it to 1 keeps the
  // pointer at the first place.
  const next = Math.max(
    1,
    way.findIndex(([beat]) => b < beat),
  )
  const [[a, x0, y0], [z, x1, y1]] = [way[next - 1], way[next]]
  // Each leg has its own easing. At beat 6.4, half way from 5.8 to 7, p is 0.97, so from a word at
  // 1101 the pointer is already near 1681.
  const p = outExpo((b - a) / (z - a))
  // Shrinks to 0.86 on the press. With the origin at 0 0 the arrow's tip stays on its point while
  // the rest contracts.
  const press = b >= PRESS ? 1 - 0.14 * Math.exp(-6 * (b - PRESS)) : 1
  return (
    <svg
      width={40}
      height={50}
      style={at(lerp(x0, x1, p), lerp(y0, y1, p), {
        overflow: "visible",
        opacity: hit(b, 1, 0.4),
        scale: String(press),
        transformOrigin: "0 0",
      })}
    >
      <path
        d="M0 0V38L10 29L17 45L24 42L17 26H30Z"
        fill={C.ink}
        stroke={C.bg}
        strokeWidth={2.5}
        strokeLinejoin="round"
      />
    </svg>
  )
}

function EditScene({ props, cut }: { props: SceneInput; cut: EditCut }) {
  // The picture holds still on the last beat, where the music does.
  const b = Math.min(15, beatOf(props))
  const C = kit(props)
  // The player shows this sentence to the end; `after` is read by `Editor` alone, as the scene
  // closes while the update is still running.
  const before = txt(props, "before")
  const found = outExpo(hit(b, 2, 0.7))
  // The ring starts 40 units too wide on each side at beat 2 and closes on the tile by 2.7.
  const ring = 40 * (1 - found)
  // The tile of the day that will change.
  const day = Math.max(0, dayOf(before, cut.week))
  // From the picture's units to the stage's: 1160 / 1600 = 0.725.
  const scale = PLAYER.w / 1600
  const aside = ALONE * (1 - outExpo(hit(b, 5.8, 0.8)))
  // Grows by 1.5% from beat 12 to 15. The fixed point of the zoom, 1560 by 880, lies on the save
  // button, so the pointer stays on it.
  const zoom = 1 + 0.015 * hit(b, 12, 3)
  // The ring repeats the tile numbers of `PlanFilm` (150, 262, 520, 232, 250) times the scale,
  // plus 14 all round; the two have to be changed together. The pointer's word is given with the
  // full `ALONE`, since the player has not moved aside while the pointer rests there.
  return (
    <Stage props={props} C={C}>
      <div style={{ ...STAGE, transform: `scale(${zoom})`, transformOrigin: "1560px 880px" }}>
        <Corner C={C} y={80} opacity={outExpo(hit(b, 0, 0.5))}>
          {txt(props, "label")}
        </Corner>
        <div
          style={at(PLAYER.x + aside, PLAYER.y, {
            boxSizing: "border-box",
            width: PLAYER.w,
            height: PLAYER.h,
            border: `2px solid ${C.line}`,
            borderRadius: 18,
            overflow: "hidden",
            opacity: outExpo(hit(b, 0, 0.6)),
          })}
        >
          <PlanFilm
            text={before}
            t={6.4}
            accent="#8FB7C9"
            font={props.fonts.text}
            title={txt(props, "sceneTitle")}
            week={cut.week}
          />
          <div
            style={{
              position: "absolute",
              right: 24,
              top: 22,
              padding: "8px 18px",
              borderRadius: 10,
              background: "rgba(0,0,0,.6)",
              fontFamily: MONO,
              fontSize: 30,
            }}
          >
            ❚❚ 0:23.4
          </div>
          <div
            style={at((150 + 262 * day) * scale - 14 - ring, 520 * scale - 14 - ring, {
              width: 232 * scale + 28 + 2 * ring,
              height: 250 * scale + 28 + 2 * ring,
              boxSizing: "border-box",
              border: `5px solid ${C.lime}`,
              borderRadius: 24,
              opacity: found,
            })}
          />
        </div>
        <Moment
          C={C}
          b={b}
          x={PLAYER.x + aside}
          cells={[
            [cut.scene, txt(props, "sceneTitle"), false],
            [cut.line, before, false],
            [cut.file, txt(props, "file"), true],
          ]}
        />
        <Editor props={props} C={C} b={b} cut={cut} />
        <Pointer C={C} b={b} word={PLAYER.x + ALONE + dayX(before, cut.week) * scale} />
      </div>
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
 * The time in `line` repeats the one written on the paused player in `EditScene`, so a change to
 * one needs the other.
 */
const CUT: EditCut = {
  week: WEEK,
  scene: "Scene 3",
  line: "Sentence at 0:23.4",
  file: "File",
  edit: "Edit",
  field: "Line 1",
  unsaved: "Changes not saved yet",
  save: "Save and update",
  saving: "Updating…",
}

/**
 * Nothing is remembered between frames: the same props give the same picture, in whatever order
 * they are asked for.
 */
export default function Scene(props: SceneInput) {
  return <EditScene props={props} cut={CUT} />
}
