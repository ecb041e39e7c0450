// The product's own outro: its mark, its name and its address, in one of three styles. It plays in real time and holds
// its last picture. Nothing here is a gradient or a blur, so that a frame drawn twice is the same to the pixel.
import type { CSSProperties, ReactNode } from "react"
import config from "../../config/brand-outro.json" with { type: "json" }
import type { OutroLocale } from "../../contracts/film/outro-render.ts"
import type { MadeWithStyle } from "../../contracts/film/outro-variants.ts"
import { AbsoluteFill, useCurrentFrame, useVideoConfig } from "../../engine/timeline/index.ts"
import { getAspect } from "../components/layout.ts"
import {
  Address,
  Bars,
  type Box,
  Glow,
  Ground,
  Mark,
  PlayKey,
  Wordmark,
  type WordmarkSwitches,
} from "./made-with-parts.tsx"
import { BRAND_ACCENT, BRAND_PAPER, MARK_BARS, MARK_BOUNDS, MARK_STROKE } from "./mark.ts"
import { easeInOut, easeOut, ramp } from "./outro-motion.ts"
import { lerp } from "./particle-math.ts"

const INK = "#07090A"

export type MadeWithOutroProps = {
  showEnglish?: boolean
  showChinese?: boolean
  style?: MadeWithStyle
  /** The picture is the same in both languages. */
  locale?: OutroLocale
}

/**
 * What one frame is drawn from. The styles hold no state of their own and take their timing and
 * measures from these values, so frames can be drawn in any order.
 */
type Stage = {
  /** Seconds since the outro began. */
  t: number
  width: number
  height: number
  /** Pixels of a design unit. */
  u: number
  wide: boolean
  wordmark: WordmarkSwitches
}

/**
 * Function declarations are hoisted, so the table can name the styles before they appear. The
 * Record type demands an entry for each MadeWithStyle.
 */
const STYLES: Record<MadeWithStyle, (stage: Stage) => ReactNode> = { still: Still, lamp: Lamp, line: Line }

export function MadeWithOutro({
  showEnglish,
  showChinese,
  style = config.madeWith.style as MadeWithStyle,
}: MadeWithOutroProps) {
  const frame = useCurrentFrame()
  // The shorter side counts as 1080 design units, so `u` is 1 at 1920 by 1080 and at 1080 by 1920,
  // and 0.667 at 1280 by 720.
  const { width, height, fps } = useVideoConfig()
  // The configured style is only cast to its type, so an unknown name can arrive at run time and
  // falls back to Still. The own-property test also keeps inherited names such as toString out.
  const Style = Object.hasOwn(STYLES, style) ? STYLES[style] : Still
  // Dividing by fps gives seconds, so the timings hold at any frame rate. An explicit false for a
  // language survives, as `??` turns to the configuration only for null or undefined.
  return (
    <Style
      t={frame / fps}
      width={width}
      height={height}
      u={Math.min(width, height) / 1080}
      wide={getAspect(width, height) === "landscape"}
      wordmark={{
        showEnglish: showEnglish ?? config.madeWith.showEnglish,
        showChinese: showChinese ?? config.madeWith.showChinese,
      }}
    />
  )
}

/** The mark's bars are drawn one after another, the play key pops in, and name and address follow. */
function Still({ t, width, height, u, wordmark }: Stage) {
  const bars = MARK_BARS.map(([x, y, w], i): Box => {
    // The bars start at 0.1, 0.24 and 0.38 s and take 0.5 s each, so they overlap and the last is
    // full at 0.88 s. Widths stay in mark units, which the view box in Mark scales.
    const start = 0.1 + 0.14 * i
    return { x, y, w: w * easeOut(ramp(t, start, start + 0.5)), h: MARK_STROKE }
  })
  const playIn = easeOut(ramp(t, 0.78, 1.12))
  const textIn = easeOut(ramp(t, 1.05, 1.65))
  return (
    <Ground width={width} height={height} color={INK} light={["#111A1B", "#0A0E0F", INK]}>
      <Glow
        color={BRAND_ACCENT}
        x={width / 2}
        y={height / 2 - 0.2 * 1080 * u}
        side={1.1 * 1080 * u}
        opacity={0.09 * playIn}
      />
      <AbsoluteFill style={{ alignItems: "center", justifyContent: "center" }}>
        <Mark size={170 * u} bars={bars} play={playIn} color={BRAND_PAPER} playColor={BRAND_ACCENT} />
        <div style={{ marginTop: 54 * u, opacity: textIn, transform: `translateY(${(1 - textIn) * 16 * u}px)` }}>
          <Wordmark {...wordmark} size={86 * u} color={BRAND_PAPER} />
        </div>
        <div style={{ marginTop: 34 * u, opacity: easeOut(ramp(t, 1.5, 2.2)) }}>
          <Address size={36 * u} color="rgba(242,243,239,.8)" />
        </div>
      </AbsoluteFill>
    </Ground>
  )
}

/** A lit paper screen, on which two shadows of the mark come together. */
function Lamp({ t, width, height, u, wide, wordmark }: Stage) {
  const shade = "#1C211B"
  // One value drives the shadows, the scale and the mark's opacity, so they settle together at 1.5
  // s. Halfway, at 0.825 s, it is 0.5: the first shadow stands 11 units right and 6 down at
  // opacity 0.11. At 1 both shadows are invisible.
  const near = easeInOut(ramp(t, 0.15, 1.5))
  const textIn = easeOut(ramp(t, 1.1, 1.8))
  const shadow = (right: number, down: number, opacity: number): CSSProperties => ({
    position: "absolute",
    top: 0,
    left: 0,
    transform: `translate(${lerp(right, 0, near) * u}px, ${lerp(down, 0, near) * u}px)`,
    opacity: opacity * (1 - near),
  })
  const size = 190 * u
  // The third Mark is the one in normal flow, so it gives the wrapper its size. The shadows are
  // laid over the same box and, coming first, are painted beneath it.
  return (
    <Ground width={width} height={height} color="#E6DFCF" light={["#F6F1E6", "#ECE5D6", "#D6CCB8"]}>
      <Glow
        color="#FFF8E6"
        x={width / 2 + 14 * u * Math.sin(0.9 * t)}
        y={height / 2}
        side={2.2 * 1080 * u}
        opacity={0.55 + 0.25 * easeOut(ramp(t, 0, 1.2))}
      />
      <AbsoluteFill
        style={{
          flexDirection: wide ? "row" : "column",
          alignItems: "center",
          justifyContent: "center",
          gap: (wide ? 64 : 56) * u,
        }}
      >
        <div style={{ position: "relative", transform: `scale(${lerp(1.08, 1, near)})` }}>
          <Mark size={size} color={shade} playColor={shade} style={shadow(22, 12, 0.22)} />
          <Mark size={size} color={shade} playColor={shade} style={shadow(-12, -6, 0.14)} />
          <Mark
            size={size}
            color={shade}
            playColor="#6E9F1C"
            style={{ position: "relative", opacity: lerp(0.3, 1, near) }}
          />
        </div>
        <div style={textColumn(wide, 28 * u)}>
          <div style={{ opacity: textIn, transform: `translateY(${(1 - textIn) * 14 * u}px)` }}>
            <Wordmark {...wordmark} size={86 * u} color={shade} />
          </div>
          <div style={{ opacity: easeOut(ramp(t, 1.5, 2.2)) }}>
            <Address size={36 * u} color="#3F443A" />
          </div>
        </div>
      </AbsoluteFill>
    </Ground>
  )
}

/** Three lines are written and gather into the mark; its key is pressed, and name and address unfold behind it. */
function Line({ t, width, height, u, wide, wordmark }: Stage) {
  // Pixels per mark unit, 160 / 66 = 2.42 when `u` is 1. The box below is the mark centred in the
  // frame, before the shift that makes room for the text.
  const scale = (160 * u) / MARK_BOUNDS.height
  const mark = {
    left: (width - MARK_BOUNDS.width * scale) / 2,
    top: (height - MARK_BOUNDS.height * scale) / 2,
    right: (width + MARK_BOUNDS.width * scale) / 2,
    bottom: (height + MARK_BOUNDS.height * scale) / 2,
  }
  const spread = (wide ? 1100 : 760) * u
  const gathered = easeInOut(ramp(t, 1.05, 1.75))
  // Gathered lines are the mark's bars, so nothing has to take their place.
  const bars = MARK_BARS.map(([x, y, w], i): Box => {
    const start = 0.1 + 0.16 * i
    const written = easeOut(ramp(t, start, start + 0.65))
    // These are frame pixels, not mark units as in Still. Before gathering, the lines share a left
    // edge and lie 46 units apart around the middle; taking off 2 units centres their height of 4.
    // At 1 each term is the bar's own place, scaled.
    return {
      x: lerp((width - spread) / 2, mark.left + (x - MARK_BOUNDS.x) * scale, gathered),
      y: lerp(height / 2 + (i - 1) * 46 * u - 2 * u, mark.top + (y - MARK_BOUNDS.y) * scale, gathered),
      w: lerp(spread * [1, 0.9, 0.62][i] * written, w * scale, gathered),
      h: lerp(4 * u, MARK_STROKE * scale, gathered),
    }
  })
  const playIn = easeOut(ramp(t, 1.62, 1.9))
  // Half a sine wave: the key dips to 0.88 of its size at 2.05 s and is back at 1 by 2.2 s. It
  // starts at 1.9 s, when `playIn` has just finished.
  const press = 1 - 0.12 * Math.sin(Math.PI * ramp(t, 1.9, 2.2))
  const open = easeInOut(ramp(t, 2.05, 2.75))
  // Opens along one axis, while mark and text shift back by half of it. At 1920 by 1080 the mark
  // spans 876 to 1044; fully open, it has moved 300 left and the area ends at 1344, so the pair
  // from 576 to 1344 is centred on 960.
  const area = { width: wide ? 600 * u * open : width, height: wide ? height : 230 * u * open }
  // In a wide picture the text column has a fixed width and does not shrink, so the growing area
  // uncovers the text without squeezing it.
  return (
    <Ground width={width} height={height} color={INK} light={["#121A17", "#0A0F0E", INK]}>
      <Glow color={BRAND_ACCENT} x={width / 2} y={height / 2} side={1080 * u} opacity={0.1 * playIn} />
      {/* Mark and text stay centred together. They move as one by a transform, which knows parts of a pixel. */}
      <AbsoluteFill
        style={{ transform: wide ? `translateX(${-area.width / 2}px)` : `translateY(${-area.height / 2}px)` }}
      >
        <svg width={width} height={height} style={{ position: "absolute", overflow: "visible" }} aria-hidden="true">
          <g opacity={lerp(0.85, 1, gathered)}>
            <Bars boxes={bars} color={BRAND_PAPER} />
          </g>
          <g
            transform={`translate(${mark.left} ${mark.top}) scale(${scale}) translate(${-MARK_BOUNDS.x} ${-MARK_BOUNDS.y})`}
          >
            <PlayKey amount={playIn} press={press} color={BRAND_ACCENT} />
          </g>
        </svg>
        <div
          style={{
            position: "absolute",
            left: wide ? mark.right : 0,
            top: wide ? 0 : mark.bottom,
            ...area,
            overflow: "hidden",
            display: "flex",
            flexDirection: "column",
            justifyContent: wide ? "center" : "flex-start",
          }}
        >
          <div
            style={{
              ...textColumn(wide, 26 * u),
              ...(wide ? { width: 600 * u, marginLeft: 60 * u } : { marginTop: 52 * u }),
              flexShrink: 0,
              opacity: easeOut(ramp(t, 2.15, 2.75)),
            }}
          >
            <Wordmark {...wordmark} size={76 * u} color={BRAND_PAPER} />
            <Address size={34 * u} color={BRAND_ACCENT} />
          </div>
        </div>
      </AbsoluteFill>
    </Ground>
  )
}

/**
 * Being a const, this is not hoisted with a value; the styles can use it because they run only
 * after the module has loaded.
 */
const textColumn = (wide: boolean, gap: number): CSSProperties => ({
  display: "flex",
  flexDirection: "column",
  alignItems: wide ? "flex-start" : "center",
  gap,
})
