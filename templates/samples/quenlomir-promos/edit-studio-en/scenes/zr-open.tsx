// The edit-studio film, first scene: a render that stalls.

export const meta = {
  title: "1 · Render it again?",
  description: "A render that hardly moves, and the question that everybody has asked.",
  params: {
    hook: { label: "Question", type: "text", default: "Render it all again for one word?" },
    progressLabel: { label: "Word beside the progress", type: "text", default: "Rendering" },
  },
}

import type { SceneInput } from "@quenlomir/scene"

// kit ../studio-kit/kit.tsx
import type { CSSProperties, ReactNode } from "react"

const BEAT = 60 / 124
/**
 * Four beats, about 1.94 s; bar0 is counted in this unit.
 */
const BAR = 4 * BEAT
const MONO = '"SF Mono", Menlo, Monaco, Consolas, monospace'

const clamp = (v: number, a = 0, b = 1) => Math.min(b, Math.max(a, v))
const lerp = (a: number, b: number, t: number) => a + (b - a) * t
/** The progress of a move that starts at beat `at` and lasts `len` beats. */
const hit = (b: number, at: number, len = 1) => clamp((b - at) / len)

/**
 * Used for entrances: most of the way is covered at once, and the end is reached exactly because 1
 * is returned outright.
 */
const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))
/**
 * Used for the exit: it stays near 0 for most of the move and shoots up in the last part.
 */
const inExpo = (x: number) => (x <= 0 ? 0 : 2 ** (10 * clamp(x) - 10))

/** Beats since the scene's first bar line, in the exact time of the music. */
function beatOf({ params, frame, fps }: SceneInput): number {
  // Seconds on the film's clock minus the start of bar bar0, expressed in beats. At fps 30 with f0
  // and bar0 unset, frame 60 is 2 s, or about 4.13 beats.
  return (((Number(params.f0) || 0) + frame) / fps - (Number(params.bar0) || 0) * BAR) / BEAT
}

const HEX = /^#[0-9a-f]{6}$/i
const channelsOf = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
const hexOf = (value: number) => Math.round(value).toString(16).padStart(2, "0")

function mix(a: string, b: string, t: number): string {
  const to = channelsOf(b)
  return `#${channelsOf(a)
    .map((channel, i) => hexOf(lerp(channel, to[i], t)))
    .join("")}`
}

const alpha = (hex: string, a: number) => hex + hexOf(clamp(a) * 255)

function kit({ theme }: SceneInput) {
  // Guards the colour arithmetic below, which reads six hex digits at fixed positions.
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
  // Looks up the given value, then the default declared in meta, then falls back to an empty
  // string, so the key must be spelt as in meta.params.
  return String(params[key] ?? declared[key]?.default ?? "")
}

const STAGE: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }
const at = (left: number, top: number, more?: CSSProperties): CSSProperties => ({
  position: "absolute",
  left,
  top,
  ...more,
})

function Stage({ props, C, children }: { props: SceneInput; C: Kit; children: ReactNode }) {
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: C.bg, fontFamily: props.fonts.text }}>
      <div style={{ ...STAGE, transform: `scale(${props.width / 1920})`, transformOrigin: "0 0", color: C.ink }}>
        {children}
      </div>
    </div>
  )
}

/** Shows a line from left to right. */
const wiped = (p: number): CSSProperties => ({ clipPath: `inset(-20% ${100 - 100 * p}% -20% 0)` })
// end of kit

// kit ../studio-kit/open.tsx
type OpenCut = { top: number; size: number; spacing: number; caret: number; below: number }

/**
 * The progress row appears at beat 0, the question is wiped in from 1.5, a pulse sets in at 4, and
 * from 7.25 the picture zooms and fades under a flash that ends at beat 8.
 */
function OpenScene({ props, cut }: { props: SceneInput; cut: OpenCut }) {
  const b = beatOf(props)
  const C = kit(props)
  const appear = outExpo(hit(b, 0, 0.8))
  const reveal = outExpo(hit(b, 1.5, 1.1))
  // Creeps from 11 to 13.2 over seven beats. The bar uses the exact value, while the rounded label
  // changes just twice, to 12 near beat 1.6 and to 13 near beat 4.8.
  const percent = 11 + 2.2 * clamp(b / 7)
  // Moves on every half beat, a full turn in two beats. The extra + 4 and second remainder keep
  // the index valid before beat 0: at b = -0.2 the first remainder is -1 and the index becomes 3.
  const spinner = "◐◓◑◒"[((Math.floor(2 * b) % 4) + 4) % 4]
  // Jumps to 1 on each beat and dies away quickly. As it starts at beat 4, b % 1 is never negative
  // here.
  const kick = b >= 4 ? Math.exp(-7 * (b % 1)) : 0
  const end = hit(b, 7.25, 0.75)
  // Two sets of 1 px lines, 60 px apart, that cross to form a grid.
  const grid = ["90deg", "0deg"].map(
    side => `repeating-linear-gradient(${side}, ${C.line} 0 1px, transparent 1px 60px)`,
  )
  // Clear in the middle and solid background from 58 percent outwards. It has to come first in the
  // background list, since the first layer is painted on top and hides the outer grid.
  const vignette = `radial-gradient(circle at 50% 48%, ${alpha(C.bg, 0)}, ${C.bg} 58%)`
  // The caret waits until the wipe is nearly done, about beat 1.87, and is then on for the first
  // 55 percent of each beat, so it first shows at beat 2.
  const isCaretOn = reveal > 0.9 && b % 1 < 0.55
  // The inner group carries the slow zoom, which reaches 1.16 at beat 8. The pulsing edge and the
  // closing flash lie outside it, so they keep to the frame and are not faded along with it.
  return (
    <Stage props={props} C={C}>
      <div
        style={{
          ...STAGE,
          opacity: 1 - 0.6 * end,
          transform: `scale(${1 + (0.04 * b) / 8 + 0.12 * inExpo(end)})`,
          transformOrigin: "960px 560px",
        }}
      >
        <div style={{ ...STAGE, background: [vignette, ...grid].join(), opacity: 0.45 * appear }} />
        <div
          style={at(0, cut.top + 24 * (1 - reveal), {
            ...wiped(reveal),
            width: 1920,
            textAlign: "center",
            fontSize: cut.size,
            fontWeight: 800,
            letterSpacing: cut.spacing,
          })}
        >
          {txt(props, "hook")}
          <span
            style={{
              display: "inline-block",
              width: 10,
              height: cut.caret,
              marginLeft: 14,
              marginBottom: -cut.below,
              background: C.lime,
              opacity: isCaretOn ? 1 : 0,
            }}
          />
        </div>
        <div style={at(560, 640 + 20 * (1 - appear), { width: 800, opacity: appear * (1 - 0.35 * reveal) })}>
          <div
            style={{ display: "flex", justifyContent: "space-between", color: C.mute, fontFamily: MONO, fontSize: 30 }}
          >
            <span>
              <span style={{ marginRight: 14, color: C.ink }}>{spinner}</span>
              {txt(props, "progressLabel")}…
            </span>
            <span>{Math.round(percent)}%</span>
          </div>
          <div style={{ height: 14, marginTop: 18, borderRadius: 7, overflow: "hidden", background: C.panel2 }}>
            <div style={{ width: `${percent}%`, height: 14, borderRadius: 7, background: C.mute }} />
          </div>
        </div>
      </div>
      <div style={{ ...STAGE, boxShadow: `inset 0 0 ${160 + 120 * kick}px ${alpha(C.lime, 0.05 + 0.07 * kick)}` }} />
      <div style={{ ...STAGE, background: C.lime, opacity: 0.9 * inExpo(hit(b, 7.4, 0.6)) }} />
    </Stage>
  )
}
// end of kit

const CUT: OpenCut = { top: 372, size: 92, spacing: 0, caret: 86, below: 10 }

export default function Scene(props: SceneInput) {
  // The cut holds layout numbers only; the wording comes from the parameters through txt.
  return <OpenScene props={props} cut={CUT} />
}
