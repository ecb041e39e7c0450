/*
 * Fills in loosely typed scene props and paints the text as particles on a canvas. Each numeric
 * prop passes a finite-number check, so a missing, NaN or string value becomes a default before it
 * reaches the sampling or drawing code.
 */
import type { ParticleTextProps } from "@quenlomir/scene"
import { useVideoConfig } from "../../../engine/timeline/index.ts"
import { drawParticleText, sampleText } from "../../brand/particle-text.ts"
import { FONT_STACK } from "../../fonts.ts"
import { FrameCanvas } from "./frame-canvas.tsx"
import { numberOr, SECONDARY, unitOr } from "./read-props.ts"

export function ParticleText(props: ParticleTextProps & { secondary?: string }) {
  const { width, height } = useVideoConfig()
  // The floor also catches zero and negative sizes: 0 becomes 4, and `spread` then defaults to 16.
  const fontSize = Math.max(4, numberOr(props.fontSize, 96))
  const weight = Math.round(numberOr(props.weight, 800))
  const sample = sampleText(String(props.text ?? ""), fontSize, weight, FONT_STACK, numberOr(props.density, 34))
  const options = {
    sample,
    x: numberOr(props.x, width / 2),
    y: numberOr(props.y, height / 2),
    frame: numberOr(props.frame, 0),
    seed: numberOr(props.seed, 0),
    progress: unitOr(props.progress, 1),
    dissolve: unitOr(props.dissolve, 0),
    color: props.color ?? "#F5F4EC",
    highlight: props.highlight ?? props.secondary ?? SECONDARY.dark,
    spread: numberOr(props.spread, 4 * fontSize),
  }
  return <FrameCanvas opacity={unitOr(props.opacity, 1)} draw={context => drawParticleText(context, options)} />
}
