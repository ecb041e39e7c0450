// Chapter 1 around the typed line: the card of a new work, the documents beside it, and the flight into the distance.
import { clamp } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"
import {
  centred,
  DEEP,
  FULL,
  H,
  INK,
  inCubic,
  inOut,
  LIME,
  lerp,
  outExpo,
  PAPER,
  place,
  rgba,
  risen,
  W,
} from "./clock.tsx"
import { Accented, Grain, glow, Key, Tag } from "./furniture.tsx"
import { type Bokeh, drawBokeh, drawGrid } from "./write-lights.tsx"

/**
 * Types only, with no value behind them: the scene that takes in this kit must define COPY at its
 * own top level, as ov-type.tsx does. captionAccent has to be an exact part of caption, or
 * Accented finds nothing and leaves the caption in one colour.
 */
declare const COPY: { header: string; caption: string; captionAccent: string; button: string }
declare const INPUT: { height: number; captionSpacing: string }

/**
 * In bars of the whole film. The typed row has to leave the card at the same moment as WriteStage
 * starts to show the flying pieces, so both read this constant; two different values would show
 * the sentence twice or not at all for a few frames.
 */
export const TAKE_OFF = 8.05

/**
 * Anything but a filled array gives the fallback. The cut to four holds for both, because docPos
 * has four rows and DocCard would fail on a fifth index.
 */
export const docsOr = (value: unknown, fallback: string[]) =>
  (Array.isArray(value) && value.length ? value.map(String) : fallback).slice(0, 4)

/**
 * `typed` is put inside the input card, so it tilts and fades with it and counts its position from
 * the card's corner. `flying` lies over the whole stage and counts from the stage's corner.
 */
type WriteStageProps = { b: number; font: string; docs: string[]; lamps: Bokeh[]; typed: ReactNode; flying: ReactNode }

/**
 * Later children paint over earlier ones: lights and grid at the back, then grain, documents,
 * caption, card, flying pieces and the closing flash, with the tag still readable on top. Each
 * layer is a pure function of b, so frames can be drawn in any order.
 */
export function WriteStage({ b, font, docs, lamps, typed, flying }: WriteStageProps) {
  const background = `${glow("70% 60% at 50% 55%", "#1C342C", 0.85)}, ${DEEP}`
  const flash = clamp((b - 9.6) / 0.15)
  return (
    <div style={{ ...FULL, overflow: "hidden", background, fontFamily: font, color: PAPER }}>
      {b < 8.8 && <canvas ref={canvas => drawBokeh(canvas, b, lamps)} width={W} height={H} style={FULL} />}
      {b > 8.4 && <canvas ref={canvas => drawGrid(canvas, b)} width={W} height={H} style={FULL} />}
      <Grain seed="write" opacity={0.035} />
      {b >= 6 && b < 8 && (
        <div style={{ ...FULL, perspective: 1400, perspectiveOrigin: "50% 48%" }}>
          {docs.map((kind, i) => (
            <DocCard key={i} b={b} i={i} kind={kind} />
          ))}
        </div>
      )}
      {b >= 6 && b < TAKE_OFF && <WriteCaption b={b} />}
      <InputCard b={b} docs={docs} typed={typed} />
      {b >= TAKE_OFF && b < 9.9 && flying}
      {flash > 0 && <div style={{ ...FULL, background: glow("60% 40% at 50% 40%", LIME, 0.55 * flash, 100) }} />}
      <Tag n={1} font={font} />
    </div>
  )
}

function WriteCaption({ b }: { b: number }) {
  // Reaches 1 at b = 6.12. The exit factor falls from 7.9 to 8.02, so the caption is already
  // invisible when TAKE_OFF unmounts it.
  const q = outExpo((b - 6) / 0.12)
  const type = { fontSize: 64, fontWeight: 800, letterSpacing: INPUT.captionSpacing }
  return (
    <div style={{ ...centred(150), ...type, ...risen(q, 16), opacity: q * (1 - clamp((b - 7.9) / 0.12)) }}>
      <Accented text={COPY.caption} accents={[COPY.captionAccent]} />
    </div>
  )
}

/** From the input card's centre: x, y, depth, turn and tilt. */
const docPos = [
  [-840, -120, -220, 22, -7],
  [-760, 150, -40, 14, 5],
  [840, -130, -220, -22, 6],
  [770, 140, -40, -14, -4],
]

function DocCard({ b, i, kind }: { b: number; i: number; kind: string }) {
  // Cards start a quarter of a bar apart: the first at 6, the fourth at 6.75, landed at 7.05.
  // Before its start a card has q exactly 0 and is not rendered.
  const q = outExpo((b - 6 - 0.25 * i) / 0.3)
  if (q <= 0) return null
  const [x, y, z, turn, tilt] = docPos[i]
  // The offsets of 120 and 160 are half the sheet's size, so docPos speaks of centres: card 0 gets
  // left 960 - 840 - 120 = 0 and top 520 - 120 - 160 = 240. Depth runs from -2600 to z, and the
  // extra 30 pixels per bar keep a landed card slowly receding.
  const sheet: CSSProperties = {
    ...place(960 + x - 120, 520 + y - 160),
    width: 240,
    height: 320,
    opacity: clamp(2 * q) * (1 - clamp((b - 7.6) / 0.4)),
    transform: `translateZ(${lerp(-2600, z, q) - (b - 6) * 30}px) rotateY(${turn}deg) rotateZ(${tilt}deg)`,
  }
  // Inside what moves, so that it is blurred once and not in every frame.
  const paper: CSSProperties = {
    position: "absolute",
    inset: 0,
    borderRadius: 14,
    background: PAPER,
    boxShadow: "0 30px 60px rgba(0,0,0,0.5)",
    filter: z < -100 ? "blur(2px)" : undefined,
  }
  // The gradient runs from the top right corner to the bottom left, so half of the square takes
  // the stage's dark colour and looks cut away, while the grey half reads as the folded flap.
  const fold = `linear-gradient(225deg, ${DEEP} 50%, #C8CEC4 50%)`
  return (
    <div style={sheet}>
      <div style={paper}>
        <div style={{ ...place(196, 0), width: 44, height: 44, background: fold }} />
        <div style={{ ...place(24, 26), fontSize: 46, fontWeight: 800, color: INK, letterSpacing: "-0.01em" }}>
          {kind}
        </div>
        {[180, 160, 186, 120, 176, 150, 96].map((width, k) => {
          const background = rgba(INK, k ? 0.16 : 0.42)
          return <div key={k} style={{ ...place(24, 108 + 26 * k), width, height: 9, borderRadius: 5, background }} />
        })}
      </div>
    </div>
  )
}

/**
 * Shared by the card and its button so that both shrink in the same frames. The end is exclusive:
 * at 8.12 they are back at full size.
 */
const isPressed = (b: number) => b >= 8 && b < 8.12

function InputCard({ b, docs, typed }: { b: number; docs: string[]; typed: ReactNode }) {
  // Three overlapping moves make up the transform: the entry ends at 3.35, the slow straightening
  // lasts until 6, and the exit starts at 8.1. Halfway through the straightening, at 4.5, the card
  // stands at rotateX 9, rotateY -7 and scale 0.98.
  const cardIn = outExpo((b - 3) / 0.35)
  const tilt = inOut((b - 3) / 3)
  const leave = inCubic((b - 8.1) / 0.5)
  if (leave >= 1) return null
  const card: CSSProperties = {
    ...place(370, 520 - INPUT.height / 2),
    width: 1180,
    height: INPUT.height,
    borderRadius: 30,
    background: `linear-gradient(160deg, ${rgba("#2A4639", 0.97)}, ${rgba("#13221C", 0.97)})`,
    boxShadow: `inset 0 0 0 1.5px ${rgba(PAPER, 0.2)}, 0 40px 80px rgba(0,0,0,0.55)`,
    opacity: cardIn * (1 - leave),
    transformOrigin: "50% 60%",
    transform: `translateY(${(1 - cardIn) * 140 + leave * 260}px) rotateX(${lerp(14, 4, tilt) + leave * 40}deg)
      rotateY(${lerp(-11, -3, tilt)}deg) scale(${lerp(0.94, 1.02, tilt) * (isPressed(b) ? 0.985 : 1)})`,
  }
  const row: CSSProperties = { position: "absolute", left: 44, display: "flex", alignItems: "center", gap: 12 }
  const chip = { padding: "6px 14px", borderRadius: 10, border: `1.5px solid ${rgba(PAPER, 0.25)}` }
  return (
    <div style={{ ...FULL, perspective: 1600, perspectiveOrigin: "50% 45%", whiteSpace: "pre" }}>
      <div style={card}>
        {b >= 5.5 && b < 6.1 && <Sheen left={lerp(-300, 1260, inOut((b - 5.5) / 0.55))} />}
        <div style={{ ...row, top: 34, fontSize: 26, color: rgba(PAPER, 0.58) }}>
          <span style={{ width: 12, height: 12, borderRadius: 6, background: LIME }} />
          {COPY.header}
        </div>
        {typed}
        <div style={{ ...row, bottom: 36, fontSize: 22, fontWeight: 700, color: rgba(PAPER, 0.7) }}>
          {docs.map((kind, i) => (
            <span key={i} style={chip}>
              {kind}
            </span>
          ))}
        </div>
        <GenerateButton b={b} />
      </div>
    </div>
  )
}

function Sheen({ left }: { left: number }) {
  const background = `linear-gradient(90deg, transparent, ${rgba(PAPER, 0.14)}, transparent)`
  return (
    <div style={{ position: "absolute", inset: 0, borderRadius: 30, overflow: "hidden" }}>
      <div style={{ ...place(left, 0), width: 220, height: "100%", background, transform: "skewX(-18deg)" }} />
    </div>
  )
}

function GenerateButton({ b }: { b: number }) {
  // Not clamped here, since outExpo and clamp both do it. At b = 8.03 it is 0.1, which gives a
  // ring 15 pixels wide at alpha 0.315; from 8.3 on the ring is fully transparent.
  const ring = (b - 8) / 0.3
  const button: CSSProperties = {
    position: "absolute",
    right: 40,
    bottom: 30,
    display: "flex",
    alignItems: "center",
    gap: 12,
    padding: "14px 30px",
    borderRadius: 16,
    background: LIME,
    color: INK,
    fontSize: 32,
    fontWeight: 800,
    transform: isPressed(b) ? "scale(0.93)" : undefined,
    boxShadow: b >= 8 ? `0 0 0 ${30 * outExpo(ring)}px ${rgba(LIME, 0.35 * (1 - clamp(ring)))}` : undefined,
  }
  return (
    <div style={button}>
      {COPY.button}
      <svg width={22} height={24}>
        <Key points="3,2 20,12 3,22" color={INK} rounding={3} />
      </svg>
    </div>
  )
}

/** Flashes in the middle of what has landed `since` bars ago. */
export function Spark({ since }: { since: number }) {
  // Needs a positioned parent, because the dot is placed at 50% of it. The test comes first since
  // a negative `since`, before the landing, would give an opacity above 1.
  if (since < 0 || since >= 0.14) return null
  const dot = { width: 8, height: 8, margin: -4, borderRadius: 4, background: LIME, boxShadow: `0 0 18px ${LIME}` }
  const flash = { opacity: 1 - since / 0.14, transform: `scale(${1 + 30 * since})` }
  return <span style={{ position: "absolute", left: "50%", top: "50%", ...dot, ...flash }} />
}

/** A piece of the line at t of its flight: how far away, how far above its straight way, and how much still text. */
export function flight(t: number) {
  // inOut clamps, so t may be negative: a point trailing behind the start simply rests at z = 1
  // with no lift.
  const e = inOut(t)
  const z = 1 + 9 * e
  const asText = 1 - clamp((t - 0.2) / 0.2)
  return { z, lift: (Math.sin(e * Math.PI) * 140) / z, asText, opacity: 1 - clamp((t - 0.85) / 0.15) }
}

/**
 * A piece that is still text gets radius 2; the light swells as the text fades and shrinks again
 * with distance, down to 3.2 at z = 10.
 */
export const lightRadius = (z: number, asText: number) => Math.max(2, (12 / z) * (1 - asText) + 2)
