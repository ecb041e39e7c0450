// After the update the player stands on the same second, with the new word, and plays on.
import type { SceneInput } from "@quenlomir/scene"
import {
  alpha,
  at,
  BEAT,
  beatOf,
  hit,
  inExpo,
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
import { dayOf, PlanFilm, type Week } from "./plan.tsx"

/**
 * Draws the player after the update, each value worked out from the beat of the frame. The picture
 * is PlanFilm with the new sentence, while the old sentence is read only to find the tile from
 * which the highlight slides. The film's second is held until beat 2 and then runs on, moving the
 * clock, the handle and the lit segment together. Over this lies a headline that starts large in
 * the middle and docks at the top left, where the caption then joins it.
 */
export type ResumeCut = {
  week: Week
  updated: string
  /** Around the two equal times; the last stands after them where the language needs it. */
  times: [stopped: string, resumed: string, after?: string]
  /**
   * The size is the one before docking, after which it is 36; the letter spacing goes from the
   * first value to the second along the way.
   */
  headline: { size: number; spacing: [from: number, to: number] }
  caption: { size: number; spacing: number }
}

const P = { x: 300, y: 150, w: 1320, h: 742 }
/**
 * Edges in seconds: six edges make five segments. The last, 48, is also written out wherever a
 * second is turned into a place on the bar, so a new length has to be changed there as well.
 */
const SEGMENTS = [0, 9, 17, 27, 37, 48]
/**
 * Also printed as the fixed text 0:23.4 in the badge and twice in the line below the bar; those
 * don't follow a change made here.
 */
const STOP = 23.4

export function ResumeScene({ props, cut }: { props: SceneInput; cut: ResumeCut }) {
  const b = beatOf(props)
  const C = kit(props)
  // The added 1 keeps the fraction of the beat between 0 and 1 even for a negative beat, so the
  // pulse never exceeds 1.
  const kick = Math.exp(-7 * (((b % 1) + 1) % 1))
  const slam = outExpo(b / 0.45)
  // Drives place, size, spacing and the dark veil of the headline together, from beat 4. The mark,
  // the colour and the anchor switch at its half.
  const dock = outExpo(hit(b, 4, 0.8))
  const capIn = outExpo(hit(b, 4.6, 0.5))
  const out = inExpo(hit(b, 15.4, 0.6))
  const isPlaying = b >= 2
  // Stands at 23.4 through the first two beats, while the highlight slides to its new tile, and at
  // beat 6 is 23.4 + 4 * BEAT.
  const time = STOP + Math.max(0, b - 2) * BEAT
  // May be -1 when the old sentence names no weekday; it is raised to 0 where it is passed on, so
  // PlanFilm still gets a tile to start from.
  const oldDay = dayOf(txt(props, "before"), cut.week)
  // Padded to four characters, so 7 reads 0:07.0 and the width stays the same. The minute is a
  // fixed 0, which holds for times under 60 seconds.
  const clock = `0:${time.toFixed(1).padStart(4, "0")}`
  const small = { color: C.mute, fontSize: 28 }
  const large = { fontFamily: MONO, fontSize: 40, fontWeight: 700 }
  const [stopped, resumed, after] = cut.times
  const ring = { r: 1500 * outExpo(b / 1.6), rest: Math.max(0, 1 - b / 2.5) }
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
            // The list is walked from its second edge, so index i here is the edge before end. For
            // i = 2 the segment runs from 17 to 27, which puts it at 467.5 with a width of 275 - 4
            // = 271.
            const start = SEGMENTS[i]
            // The end is excluded, so on a shared edge only the later segment is lit.
            const isCurrent = time >= start && time < end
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
