// The edit-studio film, last scene: the export, and what the film has shown.

export const meta = {
  title: "7 · Export",
  description: "The export tells that it is older than the work; then three features and the name.",
  params: {
    caption: { label: "Caption", type: "text", default: "The export knows what has changed" },
    pillars: {
      label: "Three features",
      type: "list",
      item: [
        { key: "title", label: "Title" },
        { key: "sub", label: "Line" },
      ],
    },
    workTitle: { label: "Work's name", type: "text", default: "Launch plan" },
    credit: { label: "Small line at the end", type: "text", default: "Made with Sorvane · sample S106, yours to copy" },
  },
}

import type { SceneInput } from "@quenlomir/scene"

// kit ../studio-kit/kit.tsx
import type { CSSProperties, ReactNode } from "react"

/**
 * Seconds in one beat at 124 beats a minute, about 0.484; a bar of four beats is about 1.935 s.
 * Moves below are timed in beats, so a change here moves them all together.
 */
const BEAT = 60 / 124
const BAR = 4 * BEAT
const MONO = '"SF Mono", Menlo, Monaco, Consolas, monospace'

/**
 * With no bounds given the result is held to 0..1, which the easing curves and `hit` rely on.
 */
const clamp = (v: number, a = 0, b = 1) => Math.min(b, Math.max(a, v))
/**
 * `t` is not clamped: a value outside 0..1 runs past `a` or `b`, so callers pass an eased or
 * clamped progress.
 */
const lerp = (a: number, b: number, t: number) => a + (b - a) * t
/** The progress of a move that starts at beat `at` and lasts `len` beats. */
const hit = (b: number, at: number, len = 1) => clamp((b - at) / len)

/**
 * Fast start, slow end: half way through the time, 1 - 2^-5 ≈ 0.97 of the way is done. The branch
 * for x >= 1 gives an exact 1, because the curve itself stops at 1 - 2^-10 ≈ 0.999.
 */
const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))
/**
 * The mirror of `outExpo`, slow and then sudden. Without the branch for x <= 0, a move that has
 * not begun would already show 2^-10 of its way.
 */
const inExpo = (x: number) => (x <= 0 ? 0 : 2 ** (10 * clamp(x) - 10))
/**
 * Cubic at both ends. The halves meet at 0.5, where 4 × 0.5³ and 1 - 1³ / 2 both give 0.5.
 */
function inOut(x: number): number {
  const t = clamp(x)
  return t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2
}

/** Beats since the scene's first bar line, in the exact time of the music. */
function beatOf({ params, frame, fps }: SceneInput): number {
  // `f0` is a number of frames added to the scene's own, `bar0` a number of bars taken off; a
  // missing or non-numeric one counts as 0. With f0 300, bar0 5 and 30 fps, frame 0 is 10 s -
  // 9.677 s = 0.323 s, or beat 0.67. The result can be negative.
  return (((Number(params.f0) || 0) + frame) / fps - (Number(params.bar0) || 0) * BAR) / BEAT
}

/**
 * Exactly six digits, because `channelsOf` cuts at fixed places and `alpha` appends two more.
 * Short forms such as #fff and colour names do not match.
 */
const HEX = /^#[0-9a-f]{6}$/i
const channelsOf = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
/**
 * Takes 0..255 and does not clamp; the padding keeps 10 as "0a", without which the joined colour
 * would lose a digit.
 */
const hexOf = (value: number) => Math.round(value).toString(16).padStart(2, "0")

/**
 * Blends channel by channel, `t` 0 giving `a` and 1 giving `b`. The default background and ink at
 * 0.045: 10 → 20, 13 → 23, 14 → 24, so #141718.
 */
function mix(a: string, b: string, t: number): string {
  const to = channelsOf(b)
  return `#${channelsOf(a)
    .map((channel, i) => hexOf(lerp(channel, to[i], t)))
    .join("")}`
}

/**
 * Appends the opacity as a fourth pair of digits: 0.5 becomes 128, "80". `hex` must have six
 * digits, or the result is no valid colour.
 */
const alpha = (hex: string, a: number) => hex + hexOf(clamp(a) * 255)

/**
 * Panels and lines are mixed from the background and the ink, so they keep their faint contrast
 * under a light theme as well as a dark one.
 */
function kit({ theme }: SceneInput) {
  // Each colour falls back on its own, so one malformed entry leaves the rest of the theme in
  // force.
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
  // The cast allows a lookup by any string. `pillars` declares no default, hence the optional
  // chaining below.
  const declared: Record<string, { default?: unknown }> = meta.params as Record<string, object>
  // A null counts as missing too, and a key with neither value nor default gives "" and not the
  // word "undefined".
  return String(params[key] ?? declared[key]?.default ?? "")
}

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

/**
 * The children are laid out in 1920×1080 units and scaled by the width alone: a frame 960 wide
 * gives 0.5. The outer box clips what runs over and paints the background where the stage does not
 * reach.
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
 * The width follows from `h` by the 69:66 of the view box, so 40 high is about 41.8 wide. Overflow
 * stays visible because the triangle's stroke reaches about 86.3, past the box's right edge at 85.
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
  // `y` is the middle of the row, not its top: the translate of -50% below lifts the row by half
  // its height, whatever the text size.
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

// kit ../studio-kit/deliver.tsx
type Pillar = { title?: string; sub?: string }
/**
 * Holds the wording and the sizes that have to suit it. The beats are written in the components,
 * so a cut cannot change the timing.
 */
type DeliverCut = {
  label: string
  /** The mock work's sentence, around its weekday. */
  task: [before: string, day: string, after: string]
  taskSize: number
  /**
   * The first entry shows until beat 2, the second from then on; `button` and `download` are read
   * the same way.
   */
  status: [exported: string, changed: string]
  button: [first: string, again: string]
  download: [first: string, older: string]
  note: string
  brand: string
  /**
   * Used only when the scene's parameters hold no array under `pillars`.
   */
  pillars: Pillar[]
  caption: { size: number; spacing: number }
  /**
   * `side` is the button's padding left and right, so its width follows from the text.
   */
  main: { size: number; side: number }
  other: { size: number; side: number }
  /**
   * `step` is the distance between the centres of neighbouring columns. It should stay above
   * `width`, or the columns overlap: 600 and 580 leave 20 between them.
   */
  column: { step: number; width: number }
  title: { size: number; spacing: number }
  sub: number
  /**
   * The letter spacing of the last line; its text comes from the `credit` parameter.
   */
  credit: number
}

const AMBER = "#E8B860"

type ViewProps = { props: SceneInput; C: Kit; b: number; cut: DeliverCut }

/**
 * Takes no beat, as it is a still picture. Apart from the accent its colours are fixed, so it does
 * not follow the theme's background or ink.
 */
function Thumbnail({ props, C, cut }: Omit<ViewProps, "b">) {
  // The day stands apart so that it alone takes the accent. The lit tile below is fixed at index
  // 2, the third of five; another weekday here does not move it.
  const [before, day, after] = cut.task
  return (
    <div
      style={at(50, 50, {
        ...ONE_LINE,
        width: 560,
        height: 315,
        borderRadius: 14,
        overflow: "hidden",
        background: mix("#0B1012", C.lime, 0.08),
      })}
    >
      <div style={at(50, 56, { color: "#8A9691", fontSize: 22 })}>{txt(props, "workTitle")}</div>
      <div style={at(50, 106, { color: "#F2F3EF", fontSize: cut.taskSize, fontWeight: 800 })}>
        {before}
        <span style={{ color: C.lime }}>{day}</span>
        {after}
      </div>
      {[0, 1, 2, 3, 4].map(i => (
        <div
          key={i}
          style={at(50 + 88 * i, 200, {
            width: 76,
            height: 70,
            borderRadius: 10,
            background: i === 2 ? C.lime : "#1A2426",
          })}
        />
      ))}
    </div>
  )
}

function ExportView({ props, C, b, cut }: ViewProps) {
  // Leaves from beat 7.4 to 8, rising 80 units while it fades, and is gone as the first feature of
  // `Recap` begins.
  const panelOut = inExpo(hit(b, 7.4, 0.6))
  const capIn = outExpo(hit(b, 0.4, 0.5))
  // The turn of the scene: from beat 2 the status, the button and the download text all switch to
  // their second wording.
  const isStale = b >= 2
  const flip = outExpo(hit(b, 2, 0.4))
  // Jumps to 1 at beats 2, 4 and 6 and decays in between, to e^-3 ≈ 0.05 one beat later. It drives
  // the button's glow and its size, 6% larger at the peak.
  const pulse = isStale ? Math.exp(-3 * ((b - 2) % 2)) : 0
  const [first, again] = cut.button
  // In the button, the old label turns absolute at beat 2, so it fades out over the new one while
  // the new one alone sets the width. Left in the flow, the two would stand side by side.
  return (
    <div
      style={{
        ...STAGE,
        opacity: outExpo(hit(b, 0, 0.6)) * (1 - panelOut),
        transform: `translateY(${-80 * panelOut}px)`,
      }}
    >
      <Corner C={C} y={76}>
        {cut.label}
      </Corner>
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
      <div
        style={at(260, 210, {
          boxSizing: "border-box",
          width: 1400,
          height: 700,
          border: `2px solid ${C.line}`,
          borderRadius: 24,
          background: C.panel,
          boxShadow: "0 40px 140px rgba(0,0,0,.8)",
        })}
      >
        <Thumbnail props={props} C={C} cut={cut} />
        <div style={at(660, 54, ONE_LINE)}>
          <div style={{ fontSize: 46, fontWeight: 800 }}>{txt(props, "workTitle")}</div>
          <div style={{ marginTop: 12, color: C.mute, fontFamily: MONO, fontSize: 26 }}>0:48 · 1920×1080 · MP4</div>
          <div
            style={{
              width: "fit-content",
              marginTop: 30,
              padding: "10px 18px",
              borderRadius: 10,
              background: alpha(AMBER, 0.14 * flip),
              color: isStale ? AMBER : C.mute,
              fontSize: 26,
            }}
          >
            {isStale ? `● ${cut.status[1]}` : `✓ ${cut.status[0]}`}
          </div>
        </div>
        <div style={at(50, 420, { ...ONE_LINE, right: 50, display: "flex", alignItems: "center", gap: 24 })}>
          <div
            style={{
              position: "relative",
              padding: `24px ${cut.main.side}px`,
              borderRadius: 16,
              background: C.lime,
              color: C.bg,
              fontSize: cut.main.size,
              fontWeight: 900,
              boxShadow: `0 0 ${20 + 50 * pulse}px ${alpha(C.lime, 0.3 + 0.4 * pulse)}`,
              scale: String(1 + 0.06 * pulse),
            }}
          >
            <span style={{ position: isStale ? "absolute" : "static", opacity: 1 - flip }}>{first}</span>
            {isStale && (
              <span style={{ display: "inline-block", opacity: flip, transform: `translateY(${16 * (1 - flip)}px)` }}>
                {again}
              </span>
            )}
          </div>
          <div
            style={{
              padding: `24px ${cut.other.side}px`,
              border: `2px solid ${C.line}`,
              borderRadius: 16,
              color: isStale ? C.mute : C.ink,
              fontSize: cut.other.size,
            }}
          >
            {cut.download[isStale ? 1 : 0]}
          </div>
        </div>
        <div
          style={at(50, 560, {
            right: 50,
            color: C.mute,
            fontSize: 28,
            lineHeight: 1.6,
            opacity: outExpo(hit(b, 2.6, 0.5)),
          })}
        >
          {cut.note}
        </div>
      </div>
    </div>
  )
}

function Recap({ props, C, b, cut, fade }: ViewProps & { fade: number }) {
  const given = props.params.pillars
  // An empty array is kept and shows no features; only a value that is no array brings the cut's
  // own. Three is the limit because the columns are placed around index 1. Fewer are not centred
  // again: two stand at 360 and 960.
  const pillars = (Array.isArray(given) ? given : cut.pillars).slice(0, 3) as Pillar[]
  const [brand, credit] = [outExpo(hit(b, 10.8, 0.6)), outExpo(hit(b, 11.8, 0.6))]
  const line = txt(props, "credit")
  return (
    <div style={{ ...STAGE, ...ONE_LINE, opacity: 1 - fade }}>
      {pillars.map(({ title, sub }, i) => {
        // One feature a beat, at 8, 9 and 10, before the name at 10.8 and the small line at 11.8.
        const start = 8 + i
        const e = outExpo(hit(b, start, 0.45))
        // The guard matters: before `start` the exponent would be positive, and one beat early the
        // glow would be e^4 ≈ 55 instead of 0.
        const glow = b >= start ? Math.exp(-4 * (b - start)) : 0
        // The left edge is the centre less half the width: with 600 and 580 the columns begin at
        // 70, 670 and 1270. Each shrinks from 1.5 times its size into place. The title keeps a
        // tint of the accent while the glow is above 0.3, about 0.3 beat.
        return (
          <div
            key={i}
            style={at(960 + (i - 1) * cut.column.step - cut.column.width / 2, 420, {
              width: cut.column.width,
              display: "flex",
              flexDirection: "column",
              alignItems: "center",
              opacity: e,
              transform: `translateY(-50%) scale(${lerp(1.5, 1, e)})`,
            })}
          >
            <div
              style={{
                width: 14,
                height: 14,
                borderRadius: 7,
                background: C.lime,
                boxShadow: `0 0 ${20 + 40 * glow}px ${C.lime}`,
              }}
            />
            <div
              style={{
                marginTop: 30,
                color: glow > 0.3 ? mix(C.ink, C.lime, glow) : C.ink,
                fontSize: cut.title.size,
                fontWeight: 900,
                letterSpacing: cut.title.spacing,
              }}
            >
              {title}
            </div>
            <div
              style={{ marginTop: 20, color: C.mute, fontSize: cut.sub, opacity: outExpo(hit(b, start + 0.4, 0.5)) }}
            >
              {sub}
            </div>
          </div>
        )
      })}
      <div
        style={at(0, 700 + 20 * (1 - brand), {
          width: 1920,
          display: "flex",
          alignItems: "center",
          justifyContent: "center",
          gap: 22,
          fontSize: 60,
          fontWeight: 800,
          letterSpacing: 2,
          opacity: brand,
        })}
      >
        <Mark h={64} ink={C.ink} lime={C.lime} />
        {cut.brand}
      </div>
      {line && (
        <div
          style={at(0, 890 + 12 * (1 - credit), {
            width: 1920,
            color: C.mute,
            fontSize: 28,
            letterSpacing: cut.credit,
            textAlign: "center",
            opacity: credit,
          })}
        >
          {line}
        </div>
      )}
    </div>
  )
}

function DeliverScene({ props, cut }: { props: SceneInput; cut: DeliverCut }) {
  const b = beatOf(props)
  const C = kit(props)
  // A flash on each beat until 15, down to 0.03 at the half beat. The double remainder serves
  // beats before the bar line: -0.25 becomes 0.75, where a plain % would stay negative and make
  // the glow exceed 1.
  const kick = b < 15 ? Math.exp(-7 * (((b % 1) + 1) % 1)) : 0
  // Over the last beat, 15 to 16, the recap fades out as the dark cover fades in.
  const fade = inOut(hit(b, 15, 1))
  // Both views are mounted from 7.8 to 8.2, but the first is invisible from 8 and the second until
  // 8, so they do not show through each other. The cover comes last in order to lie over
  // everything.
  return (
    <Stage props={props} C={C}>
      <div
        style={{
          ...STAGE,
          background: `radial-gradient(circle at 50% 52%, ${alpha(C.lime, 0.05 + 0.08 * kick)}, transparent 62%)`,
        }}
      />
      {b < 8.2 && <ExportView props={props} C={C} b={b} cut={cut} />}
      {b >= 7.8 && <Recap props={props} C={C} b={b} cut={cut} fade={fade} />}
      <div
        style={{ ...STAGE, background: "radial-gradient(ellipse at 50% 45%, #121A1B, #0A0D0E 70%)", opacity: fade }}
      />
    </Stage>
  )
}
// end of kit

const CUT: DeliverCut = {
  label: "Export",
  task: ["Launch on ", "Wednesday", ""],
  taskSize: 40,
  status: ["Exported", "Scene 3 has changed"],
  button: ["Export", "Export again"],
  download: ["Download", "Download the earlier version"],
  note: "The file was made before your last change. Playing shows the work as it is now; exporting again writes it into the file.",
  brand: "Sorvane",
  pillars: [
    { title: "Live preview", sub: "Frames without a render" },
    { title: "Precise edits", sub: "Find it, change it, play on" },
    { title: "Asset records", sub: "Every source is written down" },
  ],
  caption: { size: 52, spacing: 0 },
  main: { size: 36, side: 36 },
  other: { size: 30, side: 30 },
  column: { step: 600, width: 580 },
  title: { size: 72, spacing: 0 },
  sub: 30,
  credit: 1,
}

/**
 * The picture is worked out from the props alone, with no state or effects, so frames can be drawn
 * in any order.
 */
export default function Scene(props: SceneInput) {
  return <DeliverScene props={props} cut={CUT} />
}
