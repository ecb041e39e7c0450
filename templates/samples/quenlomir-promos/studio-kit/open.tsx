// The opening: a render that stalls, and the question that everybody has asked.
import type { SceneInput } from "@quenlomir/scene"
import { alpha, at, beatOf, clamp, hit, inExpo, kit, MONO, outExpo, STAGE, Stage, txt, wiped } from "./kit.tsx"

/**
 * Draws the opening from the beat alone: a progress bar that hardly moves, then a line of text
 * wiped in over it, and at the end a flash in the accent colour. The cut supplies only the
 * measurements of that line and its caret, since the wording comes from the scene's props. Once
 * the line is revealed the progress block dims, and the edge of the picture starts to pulse on the
 * beat from beat 4.
 */
export type OpenCut = { top: number; size: number; spacing: number; caret: number; below: number }

export function OpenScene({ props, cut }: { props: SceneInput; cut: OpenCut }) {
  const b = beatOf(props)
  const C = kit(props)
  const appear = outExpo(hit(b, 0, 0.8))
  const reveal = outExpo(hit(b, 1.5, 1.1))
  // Creeps from 11 to 13.2 over seven beats and then stands; at beat 3.5 it is 12.1, printed as
  // 12%.
  const percent = 11 + 2.2 * clamp(b / 7)
  // Two steps a beat. Adding 4 before the second modulo keeps the index valid for a negative beat:
  // step -1 becomes 3.
  const spinner = "◐◓◑◒"[((Math.floor(2 * b) % 4) + 4) % 4]
  const kick = b >= 4 ? Math.exp(-7 * (b % 1)) : 0
  const end = hit(b, 7.25, 0.75)
  const grid = ["90deg", "0deg"].map(
    side => `repeating-linear-gradient(${side}, ${C.line} 0 1px, transparent 1px 60px)`,
  )
  // Listed before the grid in the background, so it paints on top and fades the lines out towards
  // the edges.
  const vignette = `radial-gradient(circle at 50% 48%, ${alpha(C.bg, 0)}, ${C.bg} 58%)`
  // Lit for the first 55% of each beat. Only its opacity changes, so the centred line doesn't
  // shift as it blinks.
  const isCaretOn = reveal > 0.9 && b % 1 < 0.55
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
