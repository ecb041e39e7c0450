import { interpolate } from "./interpolate.ts"

export type SpringConfig = { damping: number; mass: number; stiffness: number; overshootClamping: boolean }

export type SpringOptions = {
  frame: number
  fps: number
  config?: Partial<SpringConfig>
  from?: number
  to?: number
  /** Stretches the movement to this length. */
  durationInFrames?: number
  /** How close to its end the movement must stay to count as over. */
  durationRestThreshold?: number
  delay?: number
  reverse?: boolean
}

const DEFAULTS: SpringConfig = { damping: 10, mass: 1, stiffness: 100, overshootClamping: false }

/** A movement as of a weight on a spring, from `from` to `to`. */
export function spring(options: SpringOptions): number {
  const { frame, fps, from = 0, to = 1, durationInFrames, delay = 0, reverse = false } = options
  const config = completed(options.config)
  checkNumber("frame", frame)
  checkRate(fps)
  if (durationInFrames !== undefined && !(durationInFrames > 0)) {
    throw RangeError(`spring(): durationInFrames must be above 0, but is ${durationInFrames}`)
  }

  const natural =
    reverse || durationInFrames !== undefined
      ? measureSpring({ fps, config, threshold: options.durationRestThreshold })
      : Infinity
  const length = durationInFrames ?? natural
  const running = reverse ? length + delay - frame : frame - delay
  if (durationInFrames !== undefined && running > durationInFrames) return to
  const passed = durationInFrames === undefined ? running : (running * natural) / durationInFrames

  const value = positionAt(Math.max(0, passed) / fps, config)
  const reached = config.overshootClamping ? Math.min(1, value) : value
  return from === 0 && to === 1 ? reached : interpolate(reached, [0, 1], [from, to])
}

export type MeasureSpringOptions = { fps: number; config?: Partial<SpringConfig>; threshold?: number }

/** The number of frames after which the spring stays within `threshold` of its end. */
export function measureSpring({ fps, config, threshold = 0.005 }: MeasureSpringOptions): number {
  checkNumber("threshold", threshold)
  checkRate(fps)
  if (threshold <= 0) return Infinity
  if (threshold >= 1) return 0
  const full = completed(config)
  const isFar = (frame: number) => Math.abs(positionAt(frame / fps, full) - 1) >= threshold
  let frame = 0
  while (swingAt(frame / fps, full) >= threshold) frame++
  // The swing's bound may lie above the threshold for a while after the movement itself came to rest.
  while (frame > 0 && !isFar(frame - 1)) frame--
  return frame
}

/** How far a damped weight, drawn by a spring from 0 to 1 and at rest in the beginning, has come after some seconds. */
function positionAt(seconds: number, { damping, mass, stiffness }: SpringConfig): number {
  const frequency = Math.sqrt(stiffness / mass)
  const ratio = damping / (2 * Math.sqrt(stiffness * mass))
  // Damping beyond the point where the swinging ends doesn't slow the movement further: creeping helps no animation.
  if (ratio >= 1) return 1 - Math.exp(-frequency * seconds) * (1 + frequency * seconds)
  const damped = frequency * Math.sqrt(1 - ratio * ratio)
  const phase = damped * seconds
  const decay = Math.exp(-ratio * frequency * seconds)
  return 1 - decay * (Math.cos(phase) + ((ratio * frequency) / damped) * Math.sin(phase))
}

/** The most that the weight can be away from its end from this time on. */
function swingAt(seconds: number, config: SpringConfig): number {
  const { damping, mass, stiffness } = config
  const ratio = damping / (2 * Math.sqrt(stiffness * mass))
  if (ratio >= 1) return Math.abs(positionAt(seconds, config) - 1)
  return Math.exp(-ratio * Math.sqrt(stiffness / mass) * seconds) / Math.sqrt(1 - ratio * ratio)
}

function completed(config: Partial<SpringConfig> = {}): SpringConfig {
  const given = Object.entries(config).filter(([, value]) => value !== undefined)
  const full: SpringConfig = { ...DEFAULTS, ...Object.fromEntries(given) }
  for (const name of ["damping", "mass", "stiffness"] as const) {
    if (full[name] > 0 && Number.isFinite(full[name])) continue
    throw RangeError(`spring(): ${name} must be above 0, or the movement never ends, but is ${String(full[name])}`)
  }
  return full
}

function checkRate(fps: unknown) {
  checkNumber("fps", fps)
  if ((fps as number) <= 0) throw RangeError(`spring(): fps must be above 0, but is ${fps}`)
}

function checkNumber(name: string, value: unknown) {
  if (typeof value === "number" && Number.isFinite(value)) return
  throw TypeError(`spring(): ${name} must be a finite number, but is ${String(value)}`)
}
