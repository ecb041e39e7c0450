import { bezier } from "./bezier.ts"

export type EasingFunction = (t: number) => number

const ease = bezier(0.42, 0, 1, 1)

/** Curves for `interpolate`: each leads from 0 at 0 to 1 at 1. Beyond that they go on, or stay where they cannot. */
export const Easing = {
  step0: (t: number) => (t > 0 ? 1 : 0),
  step1: (t: number) => (t >= 1 ? 1 : 0),
  linear: (t: number) => t,
  ease: (t: number) => ease(t),
  quad: (t: number) => t * t,
  cubic: (t: number) => t * t * t,
  poly:
    (n: number): EasingFunction =>
    t =>
      (Number.isInteger(n) ? t : Math.max(0, t)) ** n,
  sin: (t: number) => 1 - Math.cos((t * Math.PI) / 2),
  circle: (t: number) => 1 - Math.sqrt(Math.max(0, 1 - t * t)),
  exp: (t: number) => 2 ** (10 * (t - 1)),
  /** Swings `bounciness` times about the start before it leaves. */
  elastic(bounciness = 1): EasingFunction {
    const turns = bounciness * Math.PI
    return t => 1 - Math.cos((t * Math.PI) / 2) ** 3 * Math.cos(t * turns)
  },
  /** Pulls back before it goes. */
  back:
    (s = 1.70158): EasingFunction =>
    t =>
      t * t * ((s + 1) * t - s),
  bounce(t: number): number {
    const length = 2.75
    const arc = (middle: number, height: number) => {
      const rest = t - middle / length
      return 7.5625 * rest * rest + height
    }
    if (t < 1 / length) return arc(0, 0)
    if (t < 2 / length) return arc(1.5, 0.75)
    if (t < 2.5 / length) return arc(2.25, 0.9375)
    return arc(2.625, 0.984375)
  },
  bezier,
  in: (easing: EasingFunction): EasingFunction => easing,
  out:
    (easing: EasingFunction): EasingFunction =>
    t =>
      1 - easing(1 - t),
  inOut:
    (easing: EasingFunction): EasingFunction =>
    t =>
      t < 0.5 ? easing(t * 2) / 2 : 1 - easing((1 - t) * 2) / 2,
}
