// The live player: a film that is restyled, sought and sped up while it plays, from the keyboard and on the beat.
import { type SceneInput, useCanvas } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { FILM_SECONDS, type FP, filmFrame, SEGS } from "./city-film.tsx"
import {
  alpha,
  at,
  BEAT,
  beatOf,
  clamp,
  hit,
  inExpo,
  inOut,
  type Kit,
  kit,
  lerp,
  Mark,
  MONO,
  mix,
  ONE_LINE,
  outExpo,
  STAGE,
  Stage,
  txt,
} from "./kit.tsx"

/**
 * Draws one frame of the live player purely from the beat of that frame, with no state held
 * between frames. The beat is turned into a film second by one function, and that second drives
 * the canvas, the clock, the handle, the lit segment and the voice bars, so they can't drift
 * apart. The key presses are fixed beats: each sinks a cap and, from the same beat, changes the
 * palette, the voice or the pace. LiveCut carries the wording and palettes of one cut, while the
 * captions and titles come in through the scene's props.
 */
export type LiveCut = {
  palettes: FP[]
  segments: string[]
  colours: string
  narration: [on: string, off: string]
  pace: string
}

/**
 * Beats, in rising order. LiveScene counts how many have passed and uses the count as an index
 * into PRESETS, so PRESETS needs one entry more than there are presses here.
 */
const C_PRESSES = [12, 14, 16, 18]
/** Which palette each press of C brings in, after the film's own. */
const PRESETS = [0, 2, 4, 6, 3]
/**
 * From this beat the voice bars fall flat and the label changes from the first narration text to
 * the second.
 */
const V_PRESS = 25
/**
 * Has to lie after the last beat of DRAG, because secondAt counts the normal pace from the end of
 * the drag up to here and the faster pace from here on.
 */
const PACE_PRESS = 28
/** The drag along the film: beats, and the seconds under the handle. */
const DRAG = [
  [19.4, 0],
  [20.2, 13],
  [23.3, 17],
  [23.8, 6.8],
  [24, 6.8],
]

/**
 * Fractions of a second are dropped, not rounded: 75.8 gives "1:15", and 6.8 gives "0:06".
 */
const clock = (s: number) => `${Math.floor(s / 60)}:${String(Math.floor(s % 60)).padStart(2, "0")}`

/** A cap sinks as its key is pressed, and comes up again. */
const pressed = (b: number, press: number) => outExpo(hit(b, press - 0.12, 0.12)) * (1 - hit(b, press + 0.2, 0.5))

/** The film's second: it plays, follows the drag, and plays on from there at its pace. */
function secondAt(b: number): number {
  // The first and last beat of the drag split the time line in three: playing, dragged, and
  // playing on.
  const [from, to] = [DRAG[0][0], DRAG[DRAG.length - 1][0]]
  // The film waits on its second 1 until beat 2, then gains BEAT seconds with each beat; at beat
  // 10 it stands at 1 + 8 * BEAT.
  const before = 1 + Math.max(0, b - 2) * BEAT
  if (b < from) return before
  if (b >= to) {
    // Beats since the drag, those after the pace press counting one and a half times. At beat 30
    // that is 4 + 1.5 * 2 = 7, so the film is at 6.8 + 7 * BEAT. Both terms meet at beat 28, so
    // the second doesn't jump when the pace changes.
    const rest = Math.min(b, PACE_PRESS) - to + 1.5 * Math.max(0, b - PACE_PRESS)
    return DRAG[DRAG.length - 1][1] + rest * BEAT
  }
  // The first point that is still ahead. It is at least 1 because b has already reached the first
  // point, so DRAG[next - 1] exists.
  const next = DRAG.findIndex(([beat]) => b < beat)
  const [[a, s], [z, e]] = [DRAG[next - 1], DRAG[next]]
  // The 0 in the first row of DRAG is not used as a second: the drag starts from wherever the film
  // has played to by then, 1 + 17.4 * BEAT, so the handle doesn't leap as it is grabbed.
  const start = next === 1 ? 1 + (from - 2) * BEAT : s
  // Each stretch is eased on its own. At beat 22 the stretch from 20.2 to 23.3 is 1.8 / 3.1, about
  // 0.58, of its way from second 13 to 17 before easing. The last two points share 6.8, which
  // holds the handle still before the film plays on.
  return lerp(start, e, inOut((b - a) / (z - a)))
}

/**
 * The lower border gives up as many pixels as the cap moves down, 3 at full depth, so the key
 * seems to sink into its base. Below 0.05 it is drawn as fully at rest, which keeps the dark
 * lettering and the glow off a cap that has barely moved.
 */
function Key({ k, down, C, w = 62 }: { k: string; down: number; C: Kit; w?: number }) {
  const isDown = down > 0.05
  return (
    <span
      style={{
        display: "inline-flex",
        alignItems: "center",
        justifyContent: "center",
        boxSizing: "border-box",
        minWidth: w,
        height: 62,
        padding: "0 12px",
        border: `2px solid ${isDown ? C.lime : C.line}`,
        borderBottomWidth: isDown ? 5 - 3 * down : 5,
        borderRadius: 12,
        background: isDown ? mix(C.panel2, C.lime, down) : C.panel2,
        boxShadow: isDown ? `0 0 ${30 * down}px ${alpha(C.lime, 0.5)}` : undefined,
        color: isDown ? C.bg : C.ink,
        fontFamily: MONO,
        fontSize: 30,
        fontWeight: 700,
        translate: `0 ${isDown ? 3 * down : 0}px`,
      }}
    >
      {k}
    </span>
  )
}

/**
 * The same 16:9 shape as the 1600 by 900 canvas inside it, which is stretched to fill this box;
 * another ratio would distort the film. The bar and the row of controls take their left edge and
 * width from here too.
 */
const PLAYER = { x: 300, y: 150, w: 1320, h: 742.5 }

type ControlProps = { C: Kit; k: string; down: number; opacity: number; children: ReactNode }

const Control = ({ C, k, down, opacity, children }: ControlProps) => (
  <div style={{ display: "flex", alignItems: "center", gap: 18, opacity }}>
    <Key k={k} down={down} C={C} />
    {children}
  </div>
)

/** The voice as it would be heard; off, it is flat. */
function Voice({ C, t, level }: { C: Kit; t: number; level: number }) {
  // Twenty bars, ten units apart, fill the 200 units of the view box.
  return (
    <svg viewBox="0 0 200 50" width={200} height={50}>
      {Array.from({ length: 20 }, (_, i) => {
        // Between 4 and 44 high, so a bar stays inside the 50 units, and at level 0 all are 4. The
        // movement comes from the film's second and not from the beat, so the bars run with the
        // drag and speed up with the pace.
        const height = 4 + 40 * level * Math.abs(Math.sin(1.3 * i + 5 * t) * Math.cos(0.4 * i + 2 * t))
        return (
          <rect
            key={i}
            x={10 * i}
            y={25 - height / 2}
            width={6}
            height={height}
            rx={3}
            fill={level > 0.1 ? C.lime : C.mute}
          />
        )
      })}
    </svg>
  )
}

/**
 * The cut's palettes have to reach index 6, the highest in PRESETS, and its segments are matched
 * by position with the edges in SEGS.
 */
export function LiveScene({ props, cut }: { props: SceneInput; cut: LiveCut }) {
  const b = beatOf(props)
  const C = kit(props)
  const slam = outExpo(b / 0.45)
  const dock = outExpo(hit(b, 2.6, 0.9))
  const open = outExpo(hit(b, 2.4, 1.2))
  // At beat 15 two presses have passed, so the palette is PRESETS[2], number 4, and the one before
  // it PRESETS[1], number 2.
  const presses = C_PRESSES.filter(beat => b >= beat).length
  const pal = cut.palettes[PRESETS[presses]]
  // Progress of the latest change of palette. Before the first press it is 1, which leaves prev
  // null and avoids reading a press at index -1.
  const swap = presses ? hit(b, C_PRESSES[presses - 1], 0.9) : 1
  const prev = swap < 1 ? cut.palettes[PRESETS[presses - 1]] : null
  const t = secondAt(b)
  // This rate goes to filmFrame only. The speed of the second itself is the 1.5 in secondAt, and
  // the label below is a third place that states the pace.
  const rate = 1 + 0.9 * outExpo(hit(b, PACE_PRESS, 0.6))
  // The 24 is the last beat of DRAG written out; the round grip would outstay or leave the drag
  // early if only one of them changed.
  const isDragged = b >= DRAG[0][0] && b < 24
  const film = { w: 1600, h: 900, t, rate, pal, prev, swap, font: props.fonts.text, title: txt(props, "filmTitle") }
  const canvas = useCanvas(props.frame, ctx => filmFrame(ctx, film))
  const voice = 1 - outExpo(hit(b, V_PRESS, 0.4))
  // 1 on the beat and about 0.03 half a beat later. The second modulo keeps the fraction positive
  // before beat 0: -0.25 becomes 0.75.
  const kick = Math.exp(-7 * (((b % 1) + 1) % 1))
  const bar = { x: PLAYER.x, y: 926, w: PLAYER.w }
  // The clamp keeps the handle on the bar even when the second runs past the end of the film.
  const handle = bar.x + (bar.w * clamp(t, 0, FILM_SECONDS)) / FILM_SECONDS
  const controls = outExpo(hit(b, 10.6, 0.8))
  const captions = Array.isArray(props.params.captions) ? (props.params.captions as { text?: unknown }[]) : []
  // The captions share the 28 beats from beat 4 evenly: with four, each has seven beats, and beat
  // 12 shows index 1. The last one stays afterwards. Before beat 4, or with an empty list, the
  // index is negative, so caption is undefined and no line is drawn.
  const caption = captions[Math.min(captions.length - 1, Math.floor(((b - 4) / 28) * captions.length))]
  const out = inExpo(hit(b, 31.4, 0.6))
  const small = { color: C.mute, fontSize: 28 }
  return (
    <Stage props={props} C={C}>
      <div
        style={{
          ...STAGE,
          background: `radial-gradient(circle at 50% 50%, ${alpha(pal.chip, 0.1 + 0.06 * kick)}, transparent 65%)`,
        }}
      />
      <div style={{ ...STAGE, opacity: 1 - 0.6 * out, transform: `scale(${1 - 0.04 * out})` }}>
        <div
          style={at(PLAYER.x, PLAYER.y, {
            width: PLAYER.w,
            height: PLAYER.h,
            borderRadius: 18,
            overflow: "hidden",
            boxShadow: `0 40px 140px rgba(0,0,0,.8), 0 0 ${40 + 40 * kick}px ${alpha(pal.chip, 0.25)}`,
            opacity: clamp(3 * open),
            transform: `scale(${lerp(0.3, 1, open)}, ${lerp(0.06, 1, open)})`,
          })}
        >
          <canvas ref={canvas} width={1600} height={900} style={{ display: "block", width: "100%", height: "100%" }} />
          <div
            style={{
              position: "absolute",
              right: 24,
              top: 22,
              padding: "8px 18px",
              borderRadius: 10,
              background: "rgba(0,0,0,.6)",
              color: C.lime,
              fontFamily: MONO,
              fontSize: 28,
            }}
          >
            ▶ {clock(t)} / {clock(FILM_SECONDS)}
          </div>
          {caption && (
            <div
              style={{
                position: "absolute",
                left: 0,
                right: 0,
                bottom: 26,
                textAlign: "center",
                fontSize: 34,
                fontWeight: 700,
                textShadow: "0 2px 10px #000",
              }}
            >
              {String(caption.text ?? "")}
            </div>
          )}
        </div>
        <div style={{ opacity: outExpo(hit(b, 4, 0.8)) }}>
          {cut.segments.map((name, i) => {
            // The third segment stays lit after its end, so the bar still shows a current part
            // once the film has run out.
            const isCurrent = t >= SEGS[i] && (t < SEGS[i + 1] || i === 2)
            // Six pixels are left free as the gap to the next segment.
            const width = (bar.w * (SEGS[i + 1] - SEGS[i])) / FILM_SECONDS - 6
            return (
              <div
                key={name}
                style={at(bar.x + (bar.w * SEGS[i]) / FILM_SECONDS, bar.y, {
                  width,
                  height: 44,
                  boxSizing: "border-box",
                  paddingLeft: 16,
                  border: `2px solid ${isCurrent ? alpha(C.lime, 0.7) : C.line}`,
                  borderRadius: 8,
                  background: isCurrent ? mix(C.panel2, C.lime, 0.16) : C.panel2,
                  color: isCurrent ? C.ink : C.mute,
                  fontSize: 28,
                  lineHeight: "38px",
                })}
              >
                {name}
              </div>
            )
          })}
          <div
            style={at(handle - 3, bar.y - 12, {
              width: 6,
              height: 68,
              borderRadius: 3,
              background: C.lime,
              boxShadow: `0 0 18px ${C.lime}`,
            })}
          />
          {isDragged && (
            <div
              style={at(handle - 26, bar.y - 4, {
                width: 52,
                height: 52,
                boxSizing: "border-box",
                borderRadius: 26,
                border: `4px solid ${C.ink}`,
                background: alpha(C.lime, 0.35),
              })}
            />
          )}
        </div>
        <div
          style={at(PLAYER.x, 996, {
            display: "flex",
            alignItems: "center",
            justifyContent: "space-between",
            width: PLAYER.w,
          })}
        >
          <Control C={C} k="C" down={Math.max(...C_PRESSES.map(beat => pressed(b, beat)))} opacity={controls}>
            <span style={{ width: 30, height: 30, borderRadius: 15, background: pal.chip }} />
            <span style={small}>{cut.colours}</span>
            <span style={{ fontSize: 30, fontWeight: 700 }}>{pal.name}</span>
          </Control>
          <Control C={C} k="V" down={pressed(b, V_PRESS)} opacity={controls}>
            <Voice C={C} t={t} level={voice} />
            <span style={small}>{cut.narration[b >= V_PRESS ? 1 : 0]}</span>
          </Control>
          <Control C={C} k="]" down={pressed(b, PACE_PRESS)} opacity={controls}>
            <span style={small}>{cut.pace}</span>
            <span style={{ color: b >= PACE_PRESS ? C.lime : C.ink, fontFamily: MONO, fontSize: 34, fontWeight: 700 }}>
              {b >= PACE_PRESS ? "1.5×" : "1×"}
            </span>
          </Control>
        </div>
      </div>
      <div style={{ ...STAGE, background: C.bg, opacity: 0.5 * (1 - open) }} />
      <div
        style={at(lerp(960, 110, dock), lerp(500, 76, dock), {
          ...ONE_LINE,
          display: "flex",
          alignItems: "center",
          gap: 16,
          color: dock > 0.5 ? C.lime : C.ink,
          fontSize: lerp(190, 36, dock),
          fontWeight: 900,
          letterSpacing: lerp(0, 2, dock),
          opacity: slam,
          translate: `${-50 * (1 - dock)}% -50%`,
          scale: String(1.4 - 0.4 * slam),
          textShadow: dock > 0.5 ? undefined : `0 0 70px ${alpha(C.lime, 0.45)}`,
        })}
      >
        {dock > 0.5 && <Mark h={40} ink={C.ink} lime={C.lime} />}
        {txt(props, "word")}
      </div>
      <div
        style={{
          ...ONE_LINE,
          position: "absolute",
          right: 110,
          top: 76,
          fontSize: 44,
          fontWeight: 800,
          opacity: outExpo(hit(b, 3.6, 0.6)),
          translate: "0 -50%",
        }}
      >
        {txt(props, "sub")}
      </div>
      <div
        style={{ ...STAGE, background: C.ink, opacity: Math.max(0, 1 - Math.max(0, b) / 0.25) * (b < 0.25 ? 1 : 0) }}
      />
    </Stage>
  )
}
