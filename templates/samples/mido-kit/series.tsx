// What the films of Mido share: the frame, the child, the plate for words and the beats that follow the voice.
// A film brings its palette `C`, the measures of its `PLATE` and the pictures `MEDIA`.
import { type SceneInput, useScene } from "@quenlomir/scene"
import type { ReactNode } from "react"

declare const C: { ink: string; paper: string; gold: string }
declare const PLATE: { y: number; size: number; opacity: number }
declare const MEDIA: Record<string, string>

export const clamp = (v: number) => Math.min(1, Math.max(0, v))
export const ease = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
export const lerp = (a: number, b: number, p: number) => a + (b - a) * p
export const times = <T,>(count: number, make: (i: number) => T) => Array.from({ length: count }, (_, i) => make(i))

/** A beat rises from 0 to 1 within `pace` seconds, from `d` seconds after its sentence begins. */
export function timing(props: SceneInput, pace: number) {
  const { frame, durationInFrames, sentences } = props
  const { t, seconds } = useScene(props)
  const start = (i: number) => sentences[i]?.start ?? 3 * i
  const end = (i: number) => sentences[i]?.end ?? start(i) + 2
  const at = (i: number, d = 0, dur = pace) => ease((t - start(i) - d) / dur)
  return { t, seconds, start, end, at, q: ease(frame / Math.max(1, durationInFrames - 1)) }
}

export type Timing = ReturnType<typeof timing>

/** Where the sheet has each pose of the child, its feet on the lower edge. */
const ART = {
  width: 1272,
  height: 1236,
  poses: [
    { x: 213, y: 11, w: 253, h: 593 },
    { x: 811, y: 15, w: 281, h: 598 },
    { x: 175, y: 629, w: 344, h: 589 },
    { x: 819, y: 711, w: 346, h: 498 },
  ],
}

export type SpriteProps = { pose?: number; x?: number; y?: number; h?: number }

/** The child, its feet at (x, y). */
export function Sprite({ pose = 0, x = 0, y = 0, h = 500 }: SpriteProps) {
  const part = ART.poses[pose]
  const w = (h * part.w) / part.h
  return (
    <svg x={x - w / 2} y={y - h} width={w} height={h} viewBox={`${part.x} ${part.y} ${part.w} ${part.h}`}>
      <title>米多</title>
      <image href={MEDIA.sheet} width={ART.width} height={ART.height} />
    </svg>
  )
}

export type TagProps = { text: string; x?: number; y?: number; size?: number; opacity?: number }

/** A line of words on a plate. */
export function Tag({ text, x = 960, y = PLATE.y, size = PLATE.size, opacity = 1 }: TagProps) {
  const w = 1.04 * text.length * size + 56
  return (
    <g opacity={opacity}>
      <rect x={x - w / 2} y={y - size} width={w} height={size + 28} rx={20} fill={C.paper} opacity={PLATE.opacity} />
      <text
        x={x}
        y={y}
        fontSize={size}
        fontWeight={800}
        fill={C.ink}
        fontFamily="Noto Sans SC,sans-serif"
        textAnchor="middle"
      >
        {text}
      </text>
    </g>
  )
}

export type NoteProps = {
  x: number
  y: number
  size?: number
  opacity?: number
  anchor?: "start" | "middle" | "end"
  weight?: number
  children: ReactNode
}

export function Note({ x, y, size = 40, opacity = 1, anchor = "middle", weight = 700, children }: NoteProps) {
  return (
    <text x={x} y={y} fontSize={size} fontWeight={weight} fill={C.ink} textAnchor={anchor} opacity={opacity}>
      {children}
    </text>
  )
}

/** While everybody guesses, the ring closes: at `p` = 1 the answer comes. */
export function Guess({ x, y, p }: { x: number; y: number; p: number }) {
  return (
    <g transform={`translate(${x} ${y}) rotate(-90)`} fill="none" stroke={C.gold} strokeWidth={12}>
      <circle r={44} fill={C.paper} strokeOpacity={0.35} />
      <circle r={44} pathLength={1} strokeDasharray={`${clamp(p)} 1`} />
      <circle r={22} fill={C.gold} stroke="none" />
    </g>
  )
}

/** The host's captions, in the colours of the series and low enough to leave the table free. */
const captionStyle = () => `
[data-band-captions] {
  top: auto !important; bottom: 60px !important; height: 115px !important; overflow: visible !important;
}
[data-band-captions] > * {
  font-size: 48px !important; line-height: 1.3 !important; max-height: 115px !important; padding: 12px 28px !important;
  background: rgba(255, 244, 221, 0.94) !important; color: #253B4A !important; text-shadow: none !important;
  border-radius: 16px !important; font-weight: 700 !important;
}`

/** Beyond the frame on each side, so that no edge of a plate shows when the camera moves. */
const BLEED = 48

/** A closer look at the point (x, y). */
export type View = { zoom: number; x: number; y: number }

/** Cuts closer between two seconds, and comes slowly nearer while it lasts. */
export function closer(t: number, from: number, to: number, { zoom, x, y }: View): View | undefined {
  if (t < from || t >= to) return
  const nearer = zoom * (1 + 0.004 * (t - from))
  const [w, h] = [960 / nearer, 540 / nearer]
  return { zoom: nearer, x: Math.min(1920 - w, Math.max(w, x)), y: Math.min(1080 - h, Math.max(h, y)) }
}

/** `zoom` and `dx` are the shot's camera; `words` keep their place while `near` looks closer at the `things`. */
export type Shot = {
  plate: string
  zoom: number
  dx?: number
  near?: View
  things?: ReactNode
  words?: ReactNode
}

export type StageProps = { props: SceneInput; episode: string; shot: Shot; defs?: ReactNode }

export function Stage({ props, episode, shot, defs }: StageProps) {
  const { plate, zoom, dx = 0, near = { zoom: 1, x: 960, y: 540 }, things, words } = shot
  return (
    <div style={{ position: "absolute", inset: 0, background: C.paper, overflow: "hidden" }}>
      <style>{captionStyle()}</style>
      <svg width="100%" height="100%" viewBox="0 0 1920 1080">
        <title>米多问科学</title>
        <defs>{defs}</defs>
        <g transform={`translate(${960 + dx} 500) scale(${zoom}) translate(-960 -500)`}>
          <g transform={`translate(960 540) scale(${near.zoom}) translate(${-near.x} ${-near.y})`}>
            <image
              href={plate}
              x={-BLEED}
              y={(-BLEED * 9) / 16}
              width={1920 + 2 * BLEED}
              height={1080 + (BLEED * 9) / 8}
              preserveAspectRatio="xMidYMid slice"
            />
            {things}
          </g>
          {words}
        </g>
        <text x={100} y={80} fontSize={30} fill={C.ink} fontFamily={props.fonts.text}>
          米多问科学 {episode}
        </text>
      </svg>
    </div>
  )
}
