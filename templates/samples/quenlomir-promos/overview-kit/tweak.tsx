// Chapter 3: chapter 2 plays again in a window, while a pointer changes colours, voice and pace and drags the playhead.
import { clamp } from "@quenlomir/scene"
import type { CSSProperties } from "react"
import { PALETTES } from "./city-model.tsx"
import { DEEP, inOut, kick, LIME, lerp, MUTE, outExpo, PAPER, place, rgba } from "./clock.tsx"
import { Slate, Tag, twoDigits } from "./furniture.tsx"
import { drummedState, fourDigits, Layer, MONO, ROW, win } from "./live.tsx"
import { CityWindow, Desk, type Frame, follow, heightOf, mixFrame, Pointer, type Stop, WHOLE } from "./props.tsx"

declare const ACTIONS: readonly string[]
declare const TWEAK_COPY: Record<"colors" | "voice" | "pace" | "on" | "off", string> & {
  actionSize: number
  frame: (frame: string) => string
}

/** The control bar. Controls and the pointer's clicks both follow from these numbers. */
const CTL = {
  pad: 28,
  gap: 16,
  swatch: 36,
  colorsLabel: 84,
  voiceLabel: 70,
  toggle: 66,
  voiceGap: 14,
  bars: 41,
  paceLabel: 62,
  paceGap: 18,
  slider: 180,
  value: 72,
  divider: 1.5,
}
/**
 * Width of the colour section with its padding: 56 + 84 + 4 × 52 = 348. The 4 stands for the four
 * swatches, so another palette needs a change here as well.
 */
const CTL_A = 2 * CTL.pad + CTL.colorsLabel + 4 * (CTL.gap + CTL.swatch)
const CTL_B = 2 * CTL.pad + CTL.voiceLabel + 2 * CTL.voiceGap + CTL.toggle + CTL.bars
/**
 * Centre of swatch i: 146, 198, 250 and 302. The last one's edge at 320 plus the padding of 28
 * gives CTL_A.
 */
const swatchX = (i: number) => CTL.pad + CTL.colorsLabel + CTL.gap + CTL.swatch / 2 + i * (CTL.swatch + CTL.gap)
const voiceX = CTL_A + CTL.divider + CTL.pad
const toggleX = voiceX + CTL.voiceLabel + CTL.voiceGap + CTL.toggle / 2
const paceX = CTL_A + CTL_B + 2 * CTL.divider + CTL.pad
const sliderX0 = paceX + CTL.paceLabel + CTL.paceGap
/**
 * Comes to 720 + 180 + 72 + 28 = 1000, which CTL_LEFT then centres under the player.
 */
const CTL_WIDTH = sliderX0 + CTL.slider + CTL.value + CTL.pad
/**
 * Distances below the player. The control bar is 76 high after a gap of 24, and this is its
 * middle; HEAD_Y is the middle of the 6 pixel timeline, another 34 further down.
 */
const CTL_ROW = 24 + 76 / 2
const HEAD_Y = 24 + 76 + 34 + 3

const PLAYER: Frame = { left: 672, top: 140, width: 1152 }
const PLAYER_BOTTOM = PLAYER.top + heightOf(PLAYER)
const CTL_LEFT = PLAYER.left + (PLAYER.width - CTL_WIDTH) / 2

// When the pointer does what.
const ACTION_BARS = [27.25, 29.2, 30.5, 31.7, 35]
/**
 * Four clicks, half a bar apart. The fourth brings back the first palette.
 */
const SWAPS = [27.5, 28, 28.5, 29]
const [VOICE_OFF, VOICE_ON] = [29.5, 30.25]
const [PACE_FROM, PACE_TO] = [30.75, 31.25]
// At this speed no frame of the drag falls into the black before the drop.
const [DRAG_FROM, DRAG_BACK, DRAG_ON, DRAG_TO] = [32, 32.72, 33, 33.5]

/**
 * Pace shown by the knob and the label. It eases from 1 to 2, while playedBar raises its speed in
 * a straight line; they agree at both ends.
 */
const paceAt = (b: number) => lerp(1, 2, inOut((b - PACE_FROM) / (PACE_TO - PACE_FROM)))
/**
 * The slider covers paces from 0.75 to 2. Pace 1 is at 720 + 180 × 0.25 / 1.25 = 756, and pace 2
 * at its right end, 900.
 */
const knobX = (pace: number) => sliderX0 + (CTL.slider * (pace - 0.75)) / 1.25
/**
 * The timeline shows bars 10 to 26, the span of chapter 2, at 72 pixels a bar. Bar 17.5 is at 672
 * + 540 = 1212.
 */
const headX = (bar: number) => PLAYER.left + (PLAYER.width * (bar - 10)) / 16

/** The bar of chapter 2 under the playhead: it runs from the drop to the end, and is then dragged back and forth. */
export function playedBar(b: number): number {
  // After the release the film plays on from 17.5, where the drag ended, still at double pace.
  if (b >= DRAG_TO) return 17.5 + 2 * (b - DRAG_TO)
  const dragged: [number, number][] = [
    [DRAG_FROM, 26],
    [DRAG_BACK, 12.4],
    [DRAG_ON, 12.4],
    [DRAG_TO, 17.5],
  ]
  if (b >= DRAG_FROM) return follow(b, dragged)
  // The square is the distance gained while the speed climbs from 1 to 2, and the last term adds
  // the extra bar per bar from then on. At bar 32 this gives 25 + 0.25 + 0.75 = 26, exactly where
  // the drag picks up. Changing the pace or drag times breaks that join unless the first drag
  // value changes too.
  const speedingUp = clamp(b - PACE_FROM, 0, PACE_TO - PACE_FROM)
  return b - 7 + speedingUp ** 2 + Math.max(0, b - PACE_TO)
}

function pointerStops(): Stop[] {
  // `x` counts from the left edge of the control bar, as in the drawing of Controls, so the
  // pointer meets what is drawn there.
  const onControl = (bar: number, x: number): Stop => [bar, CTL_LEFT + x, PLAYER_BOTTOM + CTL_ROW]
  const onHead = (bar: number): Stop => [bar, headX(playedBar(bar)), PLAYER_BOTTOM + HEAD_Y]
  // The pointer rests on a swatch from just before a click until just after it. It visits swatches
  // 1, 2, 3 and 0, the same order in which ChapterTweak counts the palettes. During the drag its
  // stops come from playedBar, which keeps it on the playhead.
  return [
    [27.2, CTL_LEFT + 420, 1040],
    ...SWAPS.flatMap((bar, i) => [bar - 0.04, bar + 0.16].map(at => onControl(at, swatchX((i + 1) % 4)))),
    onControl(VOICE_OFF - 0.04, toggleX),
    onControl(VOICE_ON + 0.16, toggleX),
    ...[PACE_FROM, PACE_TO, 31.6].map(bar => onControl(bar, knobX(paceAt(bar)))),
    ...[DRAG_FROM, DRAG_BACK, DRAG_ON, DRAG_TO].map(onHead),
    [34, headX(17.5) + 40, 1010],
  ]
}

type TweakProps = { b: number; beatSec: number; font: string; sentence: string }

export function ChapterTweak({ b, beatSec, font, sentence }: TweakProps) {
  if (b < 27) return <Slate n={3} s={b - 26} font={font} />
  const bar = playedBar(b)
  // Counts the clicks so far. After the fourth, 4 % 4 leads back to palette 0.
  const palette = SWAPS.filter(at => b >= at).length % 4
  // 1 is on and 0 is off. It falls at bar 29.5 and rises again at 30.25, and the values between
  // drive the crossfades.
  const voice = 1 - outExpo((b - VOICE_OFF) / 0.1) + outExpo((b - VOICE_ON) / 0.1)
  const isDragging = b >= DRAG_FROM && b < DRAG_TO
  const shown = outExpo((b - 27.15) / 0.25)
  // The same sum as the cuts of the storyboard, 0.4198 being the time of bar 0. With beats of
  // 0.42858 s, bar 26 gives frame 1350, the end of chapter 2.
  const frame = Math.round(30 * (0.4198 + 4 * beatSec * bar))
  // The order must match ACTIONS, because Actions pairs them by index.
  const values = [
    PALETTES[palette].name,
    voice > 0.5 ? TWEAK_COPY.on : TWEAK_COPY.off,
    paceText(b),
    TWEAK_COPY.frame(fourDigits(frame)),
  ]
  // Two clocks meet here. The controls and the pointer run on the film's own bar `b`, while the
  // city and its caption run on the replayed `bar`. The palette is set after the spread so that it
  // replaces the one in the drummed state.
  return (
    <Desk seed="tweak" font={font}>
      <Layer opacity={shown}>
        <Actions b={b} values={values} />
        <Controls b={b} palette={palette} voice={voice} drum={kick(b, beatSec)} />
        <Timeline x={headX(bar) - PLAYER.left} isDragging={isDragging} />
      </Layer>
      <CityWindow
        frame={mixFrame(WHOLE, PLAYER, inOut((b - 27) / 0.35))}
        st={{ ...drummedState(bar, beatSec), pal: PALETTES[palette] }}
      >
        <Subtitle sentence={sentence} voice={voice} bar={bar} />
      </CityWindow>
      <Pointer
        b={b}
        stops={pointerStops()}
        clicks={[...SWAPS, VOICE_OFF, VOICE_ON, PACE_FROM, DRAG_FROM]}
        isHeld={isDragging || (b >= PACE_FROM && b < PACE_TO)}
        opacity={win(b, 27.2, 34, 0.1, 0.2)}
      />
      <Tag n={3} font={font} />
    </Desk>
  )
}

/** The player knows paces in quarters. */
const paceText = (b: number) => `${Math.round(4 * paceAt(b)) / 4}×`

function Actions({ b, values }: { b: number; values: string[] }) {
  return ACTIONS.map((action, i) => {
    // An action is active until the next one's bar, so ACTION_BARS needs one entry more than there
    // are actions. The last entry, 35, lies past the chapter's end at 34, which keeps the last
    // action lit.
    const active = outExpo((b - ACTION_BARS[i]) / 0.15) - outExpo((b - ACTION_BARS[i + 1]) / 0.15)
    // An action still to come is dimmer, at 0.24, than one already done, at 0.42.
    const opacity = lerp(b < ACTION_BARS[i] ? 0.24 : 0.42, 1, active)
    return (
      <div key={i} style={{ ...place(96 + 14 * active, 186 + 158 * i), opacity }}>
        <div style={{ fontSize: TWEAK_COPY.actionSize, fontWeight: 800, lineHeight: "76px" }}>{action}</div>
        <div style={{ fontSize: 30, fontWeight: 600, color: active > 0.5 ? LIME : PAPER }}>
          {`${twoDigits(i + 1)}  ${values[i]}`}
        </div>
      </div>
    )
  })
}

/** The line stays as a caption when the voice is off. */
function Subtitle({ sentence, voice, bar }: { sentence: string; voice: number; bar: number }) {
  const pill = { padding: "8px 24px", borderRadius: 12, background: rgba(DEEP, 0.82), fontSize: 32, fontWeight: 600 }
  // The opacity follows the replayed bar and not the film, so dragging the playhead also hides or
  // shows the caption. The sound waves and the cross share `voice` in opposite directions, and one
  // fades into the other.
  return (
    <div style={{ position: "absolute", left: 0, right: 0, bottom: 36, ...ROW, justifyContent: "center" }}>
      <div style={{ ...ROW, gap: 14, ...pill, opacity: win(bar, 20.3, 25.6, 0.1, 0.2) }}>
        <svg width={40} height={32} fill="none" strokeWidth={3} strokeLinecap="round" strokeLinejoin="round">
          <path d="M3 12H9L17 5V27L9 20H3Z" fill={PAPER} stroke={PAPER} />
          <path d="M24 11Q28 16 24 21M30 6Q38 16 30 26" stroke={rgba(LIME, voice)} />
          <path d="M25 11L35 21M35 11L25 21" stroke={rgba(PAPER, 1 - voice)} />
        </svg>
        {sentence}
      </div>
    </div>
  )
}

function Controls({ b, palette, voice, drum }: { b: number; palette: number; voice: number; drum: number }) {
  const knob = knobX(paceAt(b))
  // The bar's middle is at CTL_ROW, and the viewBox starts at -38. So y = 0 is the middle line on
  // which the controls are drawn.
  const bar: CSSProperties = {
    ...place(CTL_LEFT, PLAYER_BOTTOM + CTL_ROW - 38),
    borderRadius: 38,
    background: "#12201B",
    boxShadow: `0 0 0 1.5px ${rgba(PAPER, 0.14)}`,
  }
  // Five strokes of 5 at steps of 9 take 4 × 9 + 5 = 41, the width reserved as CTL.bars.
  const soundBarsX = toggleX + CTL.toggle / 2 + CTL.voiceGap
  return (
    <svg width={CTL_WIDTH} height={76} viewBox={`0 -38 ${CTL_WIDTH} 76`} style={bar}>
      <g fill={MUTE} fontSize={28} fontWeight={600} dominantBaseline="central">
        <text x={CTL.pad}>{TWEAK_COPY.colors}</text>
        <text x={voiceX}>{TWEAK_COPY.voice}</text>
        <text x={paceX}>{TWEAK_COPY.pace}</text>
        <text x={CTL_WIDTH - CTL.pad + 8} textAnchor="end" fill={PAPER}>
          {paceText(b)}
        </text>
      </g>
      {[voiceX, paceX].map(x => (
        <rect key={x} x={x - CTL.pad - CTL.divider} y={-22} width={CTL.divider} height={44} fill={rgba(PAPER, 0.14)} />
      ))}
      {PALETTES.map((pal, i) => (
        <g key={i} transform={`translate(${swatchX(i)} 0)`}>
          <circle r={CTL.swatch / 2} fill={pal.skyHor} stroke={rgba(PAPER, 0.3)} />
          <circle r={6} fill={pal.win} />
          {i === palette && <circle r={CTL.swatch / 2 + 5} fill="none" stroke={LIME} strokeWidth={3} />}
        </g>
      ))}
      <g strokeLinecap="round">
        <path d={`M${toggleX - 15} 0h30`} stroke="#3A4A44" strokeWidth={36} />
        <path d={`M${toggleX - 15} 0h30`} stroke={rgba(LIME, voice)} strokeWidth={36} />
        <circle cx={toggleX + lerp(-15, 15, voice)} r={13} fill={voice > 0.5 ? DEEP : PAPER} />
        {[0, 1, 2, 3, 4].map(i => {
          // Half the height of a stroke, from 3 up to 14 on a full beat. With the voice off it is
          // 0, and the round caps leave a row of dots.
          const half = voice * (3 + 11 * Math.abs(Math.sin(14 * b + 1.9 * i)) * (0.5 + 0.5 * drum))
          const stroke = voice > 0.5 ? LIME : MUTE
          return <path key={i} d={`M${soundBarsX + 2.5 + 9 * i} ${-half}V${half}`} stroke={stroke} strokeWidth={5} />
        })}
        <path d={`M${sliderX0} 0h${CTL.slider}`} stroke={rgba(PAPER, 0.2)} strokeWidth={6} />
        <path d={`M${sliderX0} 0H${knob}`} stroke={LIME} strokeWidth={6} />
        <circle cx={knob} r={13} fill={PAPER} />
      </g>
    </svg>
  )
}

function Timeline({ x, isDragging }: { x: number; isDragging: boolean }) {
  // `x` counts from the player's left edge, while headX counts from the screen's, hence the
  // subtraction for the labels. A bar lasts 1.71432 s: second 20 is bar 11.42, about 102 pixels
  // in. The labels and the knob reach beyond the 6 pixel box, so overflow has to be visible.
  return (
    <svg width={PLAYER.width} height={6} overflow="visible" style={place(PLAYER.left, PLAYER_BOTTOM + HEAD_Y - 3)}>
      <rect width={PLAYER.width} height={6} rx={3} fill={rgba(PAPER, 0.18)} />
      <rect width={x} height={6} rx={3} fill={LIME} />
      <circle cx={x} cy={3} r={isDragging ? 15 : 11} fill={isDragging ? LIME : PAPER} />
      <g fontFamily={MONO} fontSize={28} fill={MUTE} textAnchor="middle">
        {[20, 25, 30, 35, 40, 45].map(second => (
          <text key={second} x={headX((second - 0.4198) / 1.71432) - PLAYER.left} y={54}>{`0:${second}`}</text>
        ))}
      </g>
    </svg>
  )
}
