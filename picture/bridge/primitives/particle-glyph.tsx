/*
 * Turns the loose properties of scene code into complete settings for the particle drawing
 * functions and runs these inside a FrameCanvas. Both components take position, seed and frame
 * from usePlace, so a glyph and a separate halo with the same properties share one centre and
 * scale. The settings are worked out during render; the drawing happens later, in the canvas's
 * layout effect.
 */
import type { OrbitHaloProps, ParticleGlyphProps } from "@quenlomir/scene"
import { useVideoConfig } from "../../../engine/timeline/index.ts"
import {
  drawGlyph,
  drawOrbitDots,
  drawOrbitRings,
  type GlyphSource,
  glyphYaw,
  PARTICLE_TOKENS,
} from "../../brand/particle-symbols.ts"
import { FrameCanvas } from "./frame-canvas.tsx"
import { PARTICLE_GLYPHS } from "./glyph-names.ts"
import { ACCENT, numberOr, SECONDARY, unitOr } from "./read-props.ts"

export function ParticleGlyph(props: ParticleGlyphProps) {
  const place = usePlace(props)
  const to = glyphSource("name", props.name)
  // Without a starting glyph the morph runs from the glyph to itself.
  const from = glyphSource("from", props.from ?? props.name)
  const tone = props.tone === "light" ? "light" : "dark"
  const common = {
    ...place,
    accent: props.accent ?? ACCENT[tone],
    secondary: props.secondary ?? SECONDARY[tone],
  }
  // The particle count is held between 60 and 6000, so a request for 10 draws with 60.
  const glyph = {
    ...common,
    from,
    to,
    morph: unitOr(props.progress, 1),
    lightPhase: tone === "light",
    count: Math.min(6000, Math.max(60, numberOr(props.count, PARTICLE_TOKENS.particleCount))),
    contour: props.contour,
    // As if the morph were over, so that the glyph doesn't turn while it forms.
    yaw: props.stableYaw ? glyphYaw(place.frame, 1, place.seed) : undefined,
  }
  // A halo given as plain true yields an empty object here and so takes the default rings and
  // dots.
  const { rings, dots } = haloOf(props.halo)
  const halo = {
    ...common,
    rings: numberOr(rings, 3),
    dots: numberOr(dots, from === "network" || to === "network" ? 9 : 4),
  }
  return (
    <FrameCanvas
      opacity={unitOr(props.opacity, 1)}
      draw={context => {
        // The order sets the depth: rings lie behind the glyph, dots in front of it.
        if (props.halo) drawOrbitRings(context, halo)
        drawGlyph(context, glyph)
        if (props.halo) drawOrbitDots(context, halo)
      }}
    />
  )
}

export function OrbitHalo(props: OrbitHaloProps) {
  const halo = {
    ...usePlace(props),
    accent: props.accent ?? ACCENT.dark,
    secondary: props.secondary ?? SECONDARY.dark,
    rings: numberOr(props.rings, 3),
    dots: numberOr(props.dots, 4),
  }
  return (
    <FrameCanvas
      opacity={unitOr(props.opacity, 1)}
      draw={context => {
        drawOrbitRings(context, halo)
        drawOrbitDots(context, halo)
      }}
    />
  )
}

/**
 * Position defaults to the middle of the frame, and the scale never drops below 1.
 */
function usePlace({ frame, seed, x, y, size }: Pick<OrbitHaloProps, "frame" | "seed" | "x" | "y" | "size">) {
  const { width, height } = useVideoConfig()
  return {
    frame: numberOr(frame, 0),
    seed: numberOr(seed, 0),
    centerX: numberOr(x, width / 2),
    centerY: numberOr(y, height / 2),
    scale: Math.max(1, numberOr(size, 300)),
    portrait: height >= width,
  }
}

const haloOf = (halo: ParticleGlyphProps["halo"]) => (typeof halo === "object" && halo ? halo : {})

function glyphSource(field: string, value: unknown): GlyphSource {
  // "scatter" is accepted besides the listed glyphs. Other values throw during render, before
  // anything is drawn.
  if (value === "scatter" || (PARTICLE_GLYPHS as readonly unknown[]).includes(value)) return value as GlyphSource
  throw Error(`PARTICLE_GLYPH_UNKNOWN: ${field}=${String(value)}；可用 ${PARTICLE_GLYPHS.join("/")}`)
}
