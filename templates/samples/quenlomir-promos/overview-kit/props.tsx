// What the chapters 3 to 5 share: the city in a window, and the pointer that works the controls.
import { clamp } from "@quenlomir/scene"
import type { ReactNode } from "react"
import type { CityState } from "./city-model.tsx"
import { CityView } from "./city-view.tsx"
import { DEEP, FULL, H, INK, inOut, LIME, lerp, outExpo, PAPER, place, rgba, W } from "./clock.tsx"
import { Grain, glow } from "./furniture.tsx"

/** A box in the picture's own proportions. */
export type Frame = { left: number; top: number; width: number }

export const WHOLE: Frame = { left: 0, top: 0, width: W }
export const heightOf = ({ width }: Frame) => Math.round((width * H) / W)

export function mixFrame(a: Frame, b: Frame, t: number): Frame {
  return { left: lerp(a.left, b.left, t), top: lerp(a.top, b.top, t), width: lerp(a.width, b.width, t) }
}

export const DEEP_SHADOW = "0 30px 70px rgba(0,0,0,0.5)"

export function Desk({ seed, font, children }: { seed: string; font: string; children: ReactNode }) {
  // CSS puts the first background layer on top and allows a plain colour just in the last one, so
  // DEEP has to come after the glow.
  const background = `${glow("70% 80% at 30% 40%", "#1C362D", 0.95)}, ${DEEP}`
  return (
    <div style={{ ...FULL, overflow: "hidden", background, fontFamily: font, color: PAPER, whiteSpace: "pre" }}>
      <Grain seed={seed} opacity={0.035} />
      {children}
    </div>
  )
}

type WindowProps = { frame: Frame; st: CityState; opacity?: number; children?: ReactNode }

export function CityWindow({ frame, st, opacity, children }: WindowProps) {
  const box = { ...place(frame.left, frame.top), width: frame.width, height: heightOf(frame) }
  // The corners straighten as the window grows to the whole picture: 150 short of W gives a radius
  // of 11, 300 or more gives 22. The box does not clip its content, so CityView needs the radius
  // too.
  const borderRadius = 22 * clamp((W - frame.width) / 300)
  const boxShadow = `0 0 0 1.5px ${rgba(PAPER, 0.14)}, ${DEEP_SHADOW}`
  return (
    <div style={{ ...box, borderRadius, boxShadow, opacity }}>
      <CityView st={st} width={frame.width} corner={borderRadius} />
      {children}
    </div>
  )
}

/** A value at some bars, in their order. */
export type Keys = [bar: number, value: number][]

/** Moves gently from each key to the next. */
export function follow(b: number, keys: Keys): number {
  // The first key after b ends the current stretch. Before the first key this is 0 and past the
  // last it is -1, and at() turns both into the end value to hold. Keys must be sorted and not
  // empty. With b = 3 and keys at 2 and 4, inOut gets 0.5. Two keys at one bar make a jump,
  // without a division by zero.
  const next = keys.findIndex(([bar]) => b < bar)
  if (next <= 0) return keys.at(next)![1]
  const [[from, start], [to, end]] = [keys[next - 1], keys[next]]
  return lerp(start, end, inOut((b - from) / (to - from)))
}

export type Stop = [bar: number, x: number, y: number]

type PointerProps = { b: number; stops: Stop[]; clicks: number[]; isHeld?: boolean; opacity: number }

export function Pointer({ b, stops, clicks, isHeld, opacity }: PointerProps) {
  const [x, y] = [1, 2].map(axis =>
    follow(
      b,
      stops.map(stop => [stop[0], stop[axis]]),
    ),
  )
  // The share of the ring's life that has passed since the latest click; clicks must be in rising
  // order. A click at bar 4 gives 0.5 at 4.11: the ring is half faded, and the arrow, pressed up
  // to 0.35, is back at full size.
  const ripple = (b - (clicks.findLast(bar => bar <= b) ?? 0)) / 0.22
  const radius = 14 + 30 * outExpo(ripple)
  // The arrow's tip is the middle of the viewBox, so shifting by 60 puts it on the stop, and
  // scaling leaves it there.
  return (
    <svg width={120} height={120} viewBox="-60 -60 120 120" style={{ ...place(x - 60, y - 60), opacity }}>
      {ripple < 1 && <circle r={radius} fill="none" stroke={rgba(LIME, 1 - ripple)} strokeWidth={4} />}
      <path
        d="M0 0V39L10 30L17 46L24 43L17 27H30Z"
        transform={`scale(${isHeld || ripple < 0.35 ? 0.86 : 1})`}
        fill={PAPER}
        stroke={INK}
        strokeWidth={2.5}
        strokeLinejoin="round"
      />
    </svg>
  )
}
