// A brand's name with its logo and line, in one of four treatments. The whole design plays over the outro's length.
import type { CSSProperties, ReactNode } from "react"
import type { CustomBrand } from "../../contracts/film/outro-render.ts"
import type { OutroVariant } from "../../contracts/film/outro-variants.ts"
import { AbsoluteFill, Img, useCurrentFrame, useVideoConfig } from "../../engine/timeline/index.ts"
import { FONT_STACK } from "../fonts.ts"
import { easeOut, ramp } from "./outro-motion.ts"

/**
 * All times below are seconds of this design length, not of the film; CustomOutro stretches or
 * squeezes them to fit the composition.
 */
const DESIGN_SECONDS = 4.9
const GROUND = "#090E16"
const TEXT = "#F5F4EC"

type Span = readonly [from: number, to: number]
type Treatment = {
  accent: string
  /** The colour of the light behind the name. */
  light: string
  /** When the treatment unfolds and when the name appears, in seconds of the design. */
  reveal: Span
  text: Span
  Layer: (stage: Stage) => ReactNode
}

/**
 * What CustomOutro works out once per frame and spreads into the layer, the brand and the
 * attribution, so that they share one clock and one scale.
 */
type Stage = {
  t: number
  width: number
  height: number
  /** Pixels of a design unit. */
  u: number
  accent: string
  reveal: number
}

/**
 * The Record type demands an entry for each variant. The name may start before the treatment has
 * unfolded: for ribbon at 1.25 while the reveal runs until 1.5.
 */
const TREATMENTS: Record<OutroVariant, Treatment> = {
  "made-with": { accent: "#C9F65A", light: "#1B3134", reveal: [0.35, 1.5], text: [1.6, 2.65], Layer: Rings },
  ribbon: { accent: "#C9F65A", light: "#1B3134", reveal: [0.35, 1.5], text: [1.25, 2.65], Layer: Ribbons },
  ignite: { accent: "#FF6358", light: "#3C1D25", reveal: [0.35, 1.75], text: [1.6, 2.65], Layer: Sparks },
  ember: { accent: "#FF9B58", light: "#352923", reveal: [0.35, 2.3], text: [1.6, 3.3], Layer: Embers },
}

type CustomOutroProps = { variant: OutroVariant; custom: CustomBrand; website?: string }

export function CustomOutro({ variant, custom, website = "" }: CustomOutroProps) {
  const frame = useCurrentFrame()
  const { width, height, durationInFrames } = useVideoConfig()
  // The last frame has index durationInFrames - 1, so frame 146 of 147 lands exactly on 4.9. The
  // lower bound of 1 avoids dividing by zero in a composition of one frame.
  const t = (frame / Math.max(1, durationInFrames - 1)) * DESIGN_SECONDS
  const { accent, light, reveal: revealed, text, Layer } = TREATMENTS[variant]
  // The shorter side counts as 1080 units: 1920 by 1080 and 1080 by 1920 both give 1, and 3840 by
  // 2160 gives 2.
  const u = Math.min(width, height) / 1080
  const stage: Stage = { t, width, height, u, accent, reveal: easeOut(ramp(t, ...revealed)) }
  // Later children lie over earlier ones, so the light and the layer stay behind the texts. The
  // closing fade only dims the whole to 1 - 0.24 = 0.76. A showAttribution left undefined counts
  // as shown.
  return (
    <AbsoluteFill
      style={{
        overflow: "hidden",
        backgroundColor: GROUND,
        color: TEXT,
        fontFamily: FONT_STACK,
        textAlign: "center",
        opacity: ramp(t, 0, 0.45) * (1 - 0.24 * ramp(t, 4.55, DESIGN_SECONDS)),
      }}
    >
      <AbsoluteFill
        style={{ background: `radial-gradient(ellipse farthest-corner at 50% 47%, ${light} 0%, ${GROUND} 69%)` }}
      />
      <Layer {...stage} />
      <Brand {...stage} custom={custom} shown={easeOut(ramp(t, ...text))} />
      {custom.showAttribution !== false && <Attribution {...stage} website={website} />}
    </AbsoluteFill>
  )
}

/**
 * Square pictures count as narrow too: 1080 / 1080 is 1, while 1920 / 1080 is about 1.78.
 */
const isNarrow = ({ width, height }: Stage) => width / height < 1.2

/**
 * Sets only the horizontal place and the stacking; the caller adds top or bottom. The gap is in
 * pixels, already scaled by u.
 */
const column = (gap: number): CSSProperties => ({
  position: "absolute",
  left: "8%",
  right: "8%",
  display: "flex",
  flexDirection: "column",
  alignItems: "center",
  gap,
})

/**
 * Two progress values drive this block: reveal lifts the column by 60 units and brings in the
 * logo, while shown fades in the name and tagline on their own schedule.
 */
function Brand({ custom, shown, ...stage }: Stage & { custom: CustomBrand; shown: number }) {
  const { width, height, u, reveal } = stage
  const { name, tagline, logo } = custom
  const narrow = isNarrow(stage)
  const side = (narrow ? 190 : 210) * u
  // Above the attribution at its tallest. Beside the longest texts the logo gives way, so that they stay clear of it.
  const free = 0.53 * height - (narrow ? 105 + 116 : 75 + 128) * u
  // The column is centred at 47%, so its height may be twice the free space below that line. At
  // 1920 by 1080, free is 572.4 - 203 = 369.4 and the limit 2 * 361.4 = 722.8 pixels. Only the
  // logo can shrink to meet it: it has minHeight 0, and the texts have flexShrink 0. The 105 and
  // 75 in free repeat the bottom offsets in Attribution and must change with them.
  return (
    <div
      style={{
        ...column((narrow ? 28 : 32) * u),
        top: "47%",
        maxHeight: custom.showAttribution === false ? undefined : 2 * (free - 8 * u),
        transform: `translateY(-50%) translateY(${(1 - reveal) * 60 * u}px)`,
      }}
    >
      {logo && (
        <Img
          src={logo}
          style={{
            width: side,
            height: side,
            minHeight: 0,
            objectFit: "contain",
            opacity: reveal,
            transform: `scale(${0.75 + 0.25 * reveal})`,
          }}
        />
      )}
      <div
        style={{
          flexShrink: 0,
          maxWidth: 0.8 * width,
          fontSize: (narrow ? 65 : 78) * u,
          fontWeight: 650,
          lineHeight: 1.16,
          overflowWrap: "anywhere",
          textShadow: `0 0 ${36 * u}px #00000088`,
          opacity: shown,
        }}
      >
        {name.trim()}
      </div>
      {tagline && (
        <div
          style={{
            flexShrink: 0,
            maxWidth: 0.76 * width,
            fontSize: (narrow ? 32 : 38) * u,
            lineHeight: 1.35,
            overflowWrap: "anywhere",
            opacity: 0.85 * shown,
          }}
        >
          {tagline}
        </div>
      )}
    </div>
  )
}

/** An address may have hundreds of characters; more lines of it would run into the name. */
const TWO_LINES: CSSProperties = {
  display: "-webkit-box",
  WebkitBoxOrient: "vertical",
  WebkitLineClamp: 2,
  overflow: "hidden",
}

/**
 * Anchored at the bottom, so a second line of the address grows upwards, into the room Brand
 * leaves for it. Its fade from 2.75 to 3.55 is the same in all treatments. An empty website leaves
 * just the first line.
 */
function Attribution({ website, ...stage }: Stage & { website: string }) {
  const { t, u } = stage
  const narrow = isNarrow(stage)
  return (
    <div
      style={{
        ...column(12 * u),
        bottom: (narrow ? 105 : 75) * u,
        fontSize: (narrow ? 25 : 28) * u,
        letterSpacing: 1.2 * u,
        overflowWrap: "anywhere",
        opacity: 0.66 * ramp(t, 2.75, 3.55),
      }}
    >
      <div>Made with Sorvane 澄幕</div>
      {website && <div style={TWO_LINES}>{website}</div>}
    </div>
  )
}

/** A round element by its middle. */
const disc = (x: number, y: number, size: number): CSSProperties => ({
  position: "absolute",
  left: x - size / 2,
  top: y - size / 2,
  width: size,
  height: size,
  boxSizing: "border-box",
  borderRadius: "50%",
})

/**
 * Two concentric rings grow at different rates: as reveal goes from 0 to 1, the outer goes from
 * 372 to 672 units across and the inner from 301 to 473.
 */
function Rings({ width, height, u, accent, reveal }: Stage) {
  const ring = (size: number, scale: number, opacity: number) => (
    <div
      style={{
        ...disc(0.5 * width, 0.46 * height, size * u),
        border: `${2 * u}px solid ${accent}`,
        transform: `scale(${scale})`,
        opacity,
      }}
    />
  )
  return (
    <>
      {ring(600, 0.62 + 0.5 * reveal, 0.22 * reveal)}
      {ring(430, 0.7 + 0.4 * reveal, 0.3 * reveal)}
    </>
  )
}

function Ribbons({ width, height, u, accent, reveal }: Stage) {
  // The band is half as wide again as the picture and overhangs it by a quarter on both sides,
  // which keeps its ends out of view when tilted. The shift comes after the rotation in the list,
  // so it runs along the tilted axis, from one picture width back to 0.
  const band: CSSProperties = {
    position: "absolute",
    left: -0.25 * width,
    width: 1.5 * width,
    transform: `rotate(-12deg) translateX(${-(1 - reveal) * width}px)`,
  }
  return (
    <>
      <div
        style={{
          ...band,
          top: 0.42 * height,
          height: 23 * u,
          background: `linear-gradient(90deg, transparent, ${accent}, #EAF7D2, ${accent}, transparent)`,
          filter: `blur(${8 * u}px)`,
          opacity: 0.38 * reveal,
        }}
      />
      <div
        style={{
          ...band,
          top: 0.44 * height,
          height: 2 * u,
          background: `linear-gradient(90deg, transparent, ${accent}, transparent)`,
          opacity: 0.7 * reveal,
        }}
      />
    </>
  )
}

/**
 * Positions, size and glow are in pixels, already multiplied by u; without a glow no shadow is
 * set.
 */
type Dot = { x: number; y: number; size: number; opacity: number; glow?: number }

/** A particle, placed by its top-left corner. */
const dot = (accent: string, { x, y, size, opacity, glow }: Dot, key: number) => (
  <div
    key={key}
    style={{
      position: "absolute",
      left: 0,
      top: 0,
      width: size,
      height: size,
      borderRadius: "50%",
      backgroundColor: accent,
      boxShadow: glow ? `0 0 ${glow}px ${accent}` : undefined,
      // A left and top of its own would make it jump from pixel to pixel.
      transform: `translate(${x}px, ${y}px)`,
      opacity,
    }}
  />
)

/**
 * In radians, about 137.5 degrees. Turning by it from one spark to the next spreads their
 * directions without lining them up in spokes.
 */
const GOLDEN_ANGLE = 2.39996

/**
 * Everything follows from the index, not from chance, so a frame looks the same whenever it is
 * rendered. The 28 sparks share seven distances, 90 to 522 units, and fly out from the middle as
 * reveal grows; spark 8 ends at 90 + 72 = 162 units and is 6 wide.
 */
function Sparks({ t, width, height, u, accent, reveal }: Stage) {
  const sparks = Array.from({ length: 28 }, (_, i): Dot => {
    const radius = (90 + 72 * (i % 7)) * u * reveal
    return {
      x: width / 2 + radius * Math.cos(GOLDEN_ANGLE * i),
      y: 0.43 * height + radius * Math.sin(GOLDEN_ANGLE * i),
      size: (4 + (i % 3)) * u,
      opacity: 0.8 * reveal * (1 - ramp(t, 3, DESIGN_SECONDS)),
    }
  })
  // The 90 and 22 after the accent are hexadecimal alpha digits, so an accent must be written as
  // six hex digits. The flare fades to 0.4, not to nothing, and does so by t alone.
  return (
    <>
      <div
        style={{
          ...disc(0.5 * width, 0.43 * height, 680 * u),
          background: `radial-gradient(circle farthest-corner, ${accent}90 0%, ${accent}22 36%, transparent 68%)`,
          filter: `blur(${24 * u}px)`,
          transform: `scale(${0.1 + 1.2 * reveal})`,
          opacity: 1 - 0.6 * ramp(t, 2.2, 4),
        }}
      />
      {sparks.map((spark, i) => dot(accent, spark, i))}
    </>
  )
}

/**
 * The remainders scatter the embers in a repeatable way; since 101 is prime, the 40 columns all
 * differ. Ember 1 sits at 67 / 101 of the width and rises from 0.83 to 0.40 of the height, while
 * ember 0 stays at 0.83.
 */
function Embers({ t, width, height, u, accent, reveal }: Stage) {
  const embers = Array.from(
    { length: 40 },
    (_, i): Dot => ({
      x: (((67 * i) % 101) / 101) * width,
      y: height * (0.83 - (((43 * i) % 67) / 100) * reveal),
      size: (2 + (i % 4)) * u,
      opacity: 0.65 * reveal * (1 - ramp(t, 3.8, DESIGN_SECONDS)),
      glow: 10 * u,
    }),
  )
  return embers.map((ember, i) => dot(accent, ember, i))
}
