// Chapter 5: the moonlit city is exported and becomes a file; then the brand mark, on which the film ends.
import { clamp, ease } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"
import { moonlitState } from "./agent.tsx"
import {
  centred,
  FULL,
  INK,
  inCubic,
  inOut,
  kick,
  LIME,
  lerp,
  MARK_PLAY,
  MUTE,
  outExpo,
  PAPER,
  PLAY_ROUNDING,
  place,
  rgba,
  risen,
} from "./clock.tsx"
import { glow, Slate, Tag } from "./furniture.tsx"
import { fourDigits, Layer, MONO, type RiseProps, ROW, win } from "./live.tsx"
import { CityWindow, DEEP_SHADOW, Desk, type Frame, heightOf, mixFrame, Pointer, type Stop, WHOLE } from "./props.tsx"

declare function Rise(props: RiseProps): ReactNode
declare const TAKE_COPY: Record<"headline" | "button" | "drawing" | "saved" | "name" | "taglineAccent", string>

export const MARK_STROKE = 13
/** Left, top and width. */
export const MARK_BARS = [
  [16, 20, 68],
  [16, 43.5, 68],
  [16, 67, 41.4],
]
export const MARK_BOUNDS = { x: 16, y: 20, width: 69, height: 66 }
/**
 * The point about which the play key is scaled. Without it the key would grow out of the origin of
 * the drawing.
 */
export const MARK_PLAY_ORIGIN = { x: MARK_PLAY.x + 0.9 * 0.35 * MARK_PLAY.h, y: MARK_PLAY.cy }
/**
 * The key's left edge at 64.5 clears the short third bar, which ends at 16 + 41.4 = 57.4. Its
 * corners are sharp here; the round-joined stroke in Mark softens them.
 */
export const playPath = () => "M64.5 62.13L84.97 73.5L64.5 84.88Z"

/**
 * In bars of the whole film, like `b`. The chapter itself runs from bar 44 to 51.
 */
const [EXPORT_CLICK, EXPORT_DONE, CLOSING] = [45.5, 46.5, 48]
const FILE: Frame = { left: 580, top: 270, width: 760 }
/**
 * The button's centre. The pointer's stops and the progress panel are placed from it too, so they
 * move along with it.
 */
const BUTTON = { x: 960, y: 850 }

type TakeProps = { b: number; gf: number; total: number; beatSec: number; font: string; file: string; tagline: string }

export function ChapterTake({ b, gf, total, beatSec, font, file, tagline }: TakeProps) {
  // The first bar of the chapter belongs to the slate, whose own clock `s` runs from 0 to 1.
  if (b < 45) return <Slate n={5} s={b - 44} font={font} />
  if (b >= CLOSING) {
    // The last half second stands still, and the player stays on it.
    const drum = total - gf > 15 && b < 50.25 ? kick(b, beatSec) : 0
    return <Closing b={b} drum={drum} font={font} tagline={tagline} />
  }
  // One value drives the whole change at EXPORT_DONE: the window shrinks from WHOLE to FILE, the
  // file card appears behind it, and the progress panel goes away as soon as it exceeds 0.
  const packed = outExpo((b - EXPORT_DONE) / 0.45)
  // Each stop is a bar, then x and y. Two stops at the same place hold the pointer still from
  // 45.45 to 45.7, around the click at 45.5.
  const stops: Stop[] = [
    [45, 1300, 1020],
    [45.45, BUTTON.x + 60, BUTTON.y + 8],
    [45.7, BUTTON.x + 60, BUTTON.y + 8],
    [46.1, 1200, 1000],
  ]
  // The card comes before the window, so the window lies on top of it. The layer fades from bar
  // 47.8 and is gone by 48, when Closing takes over. The button stays 0.1 bar after the click so
  // that its pressed state can be seen.
  return (
    <Desk seed="take" font={font}>
      <Layer opacity={1 - inCubic((b - 47.8) / 0.2)}>
        {packed > 0 && <FileCard b={b} file={file} />}
        <CityWindow frame={mixFrame(WHOLE, FILE, packed)} st={moonlitState(b, beatSec, (b - 45) / 3 - 1.6)} />
        {b < EXPORT_CLICK + 0.1 ? <ExportButton b={b} /> : packed <= 0 && <ExportProgress b={b} total={total} />}
        <Pointer b={b} stops={stops} clicks={[EXPORT_CLICK]} opacity={win(b, 45, 46.1, 0.1, 0.2)} />
        <Tag n={5} font={font} />
      </Layer>
    </Desk>
  )
}

function ExportButton({ b }: { b: number }) {
  const q = outExpo((b - 45) / 0.2)
  // `place` puts the corner at BUTTON, and the translate of -50% turns that into the centre. It
  // has to stay in front of the scale. From the click on, the scale drops to 0.93 and the button
  // looks pressed.
  const button: CSSProperties = {
    ...place(BUTTON.x, BUTTON.y),
    padding: "22px 52px",
    borderRadius: 22,
    background: LIME,
    boxShadow: DEEP_SHADOW,
    color: INK,
    fontSize: 48,
    fontWeight: 800,
    opacity: q,
    transform: `translate(-50%, -50%) scale(${b >= EXPORT_CLICK ? 0.93 : lerp(0.8, 1, q)})`,
  }
  return <div style={button}>{TAKE_COPY.button}</div>
}

/**
 * The hairline is a spread shadow and not a border, so it adds nothing to the size of the box.
 */
const CARD_LOOK = { background: "#12201B", boxShadow: `0 0 0 1.5px ${rgba(PAPER, 0.16)}, ${DEEP_SHADOW}` }

function ExportProgress({ b, total }: { b: number; total: number }) {
  // Starts when the button leaves, at bar 45.6, and ends at 46.4, which leaves 0.1 bar before the
  // window is packed. The same value gives the frame count and the width of the bar.
  const done = inOut((b - EXPORT_CLICK - 0.1) / 0.8)
  // The panel is 800 wide plus 40 of padding on either side, 880 together, so starting 440 left of
  // BUTTON.x centres it under the window.
  return (
    <div
      style={{
        ...place(BUTTON.x - 440, BUTTON.y - 68),
        width: 800,
        padding: "30px 40px",
        borderRadius: 22,
        ...CARD_LOOK,
      }}
    >
      <div style={{ ...ROW, justifyContent: "space-between", fontSize: 32, fontWeight: 700 }}>
        {TAKE_COPY.drawing}
        <span style={{ font: `28px ${MONO}` }}>{`${fourDigits(Math.round(done * total))} / ${fourDigits(total)}`}</span>
      </div>
      <div style={{ marginTop: 22, borderRadius: 5, background: rgba(PAPER, 0.16) }}>
        <div style={{ width: `${100 * done}%`, height: 10, borderRadius: 5, background: LIME }} />
      </div>
    </div>
  )
}

function FileCard({ b, file }: { b: number; file: string }) {
  // Leaves 24 pixels around the window at the left, top and right. Of the 190 extra in height, 166
  // remain below the window for the file name and the format line.
  const card = { ...place(FILE.left - 24, FILE.top - 24), width: FILE.width + 48, height: heightOf(FILE) + 190 }
  const below = FILE.top + heightOf(FILE)
  const headline = { ...centred(112), fontSize: 68, fontWeight: 800 }
  return (
    <>
      <Rise text={TAKE_COPY.headline} b={b} at={EXPORT_DONE + 0.1} step={0.03} style={headline} />
      <div style={{ ...card, borderRadius: 36, ...CARD_LOOK }} />
      <div style={{ ...centred(below + 22), fontSize: 52, fontWeight: 800 }}>
        <span style={{ color: LIME }}>✓ </span>
        {file}
      </div>
      <div style={{ ...centred(below + 104), font: `28px ${MONO}`, color: MUTE }}>MP4 · 1920 × 1080 · 30 fps</div>
      <div style={{ ...centred(910), fontSize: 34, color: rgba(PAPER, 0.72), ...risen(outExpo((b - 47) / 0.15), 14) }}>
        {TAKE_COPY.saved}
      </div>
    </>
  )
}

function Closing({ b, drum, font, tagline }: { b: number; drum: number; font: string; tagline: string }) {
  // Bars since the closing began. The parts follow one another on this clock: the mark's bars from
  // 0, the key at 0.45, the name at 0.6 and the tagline at 1, which is film bar 49.
  const s = b - CLOSING
  // The green glow and the play key share this value, so the light rises together with the key.
  // Since it also multiplies the drum's 10 per cent, a beat can't show a key that has not come in
  // yet.
  const keyIn = ease((s - 0.45) / 0.2)
  const background = `${glow("34% 52% at 50% 34%", LIME, 0.1 * keyIn, 100)}, ${glow("75% 80%", "#111A1B", 1, 100)}, #07090A`
  const name = { ...centred(520), fontSize: 104, fontWeight: 700, letterSpacing: "-0.015em", lineHeight: 1 }
  const line = { ...centred(684), fontSize: 56, fontWeight: 600, color: rgba(PAPER, 0.86) }
  return (
    <div style={{ ...FULL, background, fontFamily: font, color: PAPER }}>
      <Mark s={s} keyScale={keyIn * (1 + 0.1 * drum)} />
      <div style={{ ...name, ...risen(ease((s - 0.6) / 0.35), 16) }}>{TAKE_COPY.name}</div>
      <Rise text={tagline} b={b} at={49} style={line} accent={TAKE_COPY.taglineAccent} />
    </div>
  )
}

/** Its bars are drawn one after another, and the play key pops in. */
function Mark({ s, keyScale }: { s: number; keyScale: number }) {
  const { x, y, width, height } = MARK_BOUNDS
  const origin = MARK_PLAY_ORIGIN
  // The mark is drawn at three times its size, so half its width on screen is 1.5 × 69 = 103.5 and
  // the left edge is at 856.5.
  const style = place(960 - 1.5 * width, 262)
  return (
    <svg
      width={3 * width}
      height={3 * height}
      viewBox={`${x} ${y} ${width} ${height}`}
      overflow="visible"
      style={style}
    >
      {MARK_BARS.map(([left, top, length], i) => {
        // The bars start 0.08 apart and take 0.3 each. The third is complete at 0.46, just as the
        // key begins to pop.
        const drawn = length * ease((s - 0.08 * i) / 0.3)
        // A bar narrower than its stroke would lose its round ends, so it begins as a full dot and
        // fades in until its length catches up. With 6.5 drawn, it is 13 wide at half opacity.
        const bar = { x: left, y: top, width: Math.max(drawn, MARK_STROKE), height: MARK_STROKE, rx: MARK_STROKE / 2 }
        return <rect key={i} {...bar} fill={PAPER} opacity={clamp(drawn / MARK_STROKE)} />
      })}
      <path
        d={playPath()}
        fill={LIME}
        stroke={LIME}
        strokeWidth={PLAY_ROUNDING}
        strokeLinejoin="round"
        transform={`translate(${origin.x} ${origin.y}) scale(${keyScale}) translate(${-origin.x} ${-origin.y})`}
      />
    </svg>
  )
}
