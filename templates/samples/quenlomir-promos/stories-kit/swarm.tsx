// Fifteen hundred fireflies that wake in the reeds, fly up, and become a moon.
import { clamp, lerp, seeded } from "@quenlomir/scene"
import { K, layer, MOON, toScreen } from "./landscape.tsx"
import type { Ctx } from "./pixels.tsx"
import { reedCurve, reeds } from "./reeds.tsx"
import type { State } from "./state.tsx"
import { type Curve, cached, mix, nz, type Pal, type Point, qb, rgba, sm } from "./tools.tsx"

/** `wake` and `launch` are seconds of the film; `home`, `target` and the curve's `c` lie in the bank layer. */
export type Fly = {
  /**
   * Start of the flight; until launch the fly hovers around it.
   */
  home: Point
  target: Point
  c: Point
  sky: Point
  wake: number
  launch: number
  dur: number
  ph: number
  fr: number
  sz: number
  /**
   * 1 or 0, used as a factor: 0 cancels the later move to `sky` without a branch.
   */
  scatter: number
}

const COUNT = 1500
const RADIUS = 150
/** The first to wake are those around the firefly. */
const CALLER: Point = [612, 806]

/**
 * Built once from a fixed seed, so frames can be drawn in any order and still find the same swarm.
 * Adding or moving a call of r() changes the values drawn after it.
 */
export const flies = (): Fly[] =>
  cached("flies", () => {
    const r = seeded("flies-v2")
    const bank = reeds()
    return Array.from({ length: COUNT }, (): Fly => {
      const home = homeOf(r, () => reedCurve(bank[Math.floor(r() * bank.length)], 46))
      const angle = 2 * Math.PI * r()
      // The square root spreads flies evenly over the disc; a plain r() would crowd the centre.
      // About a tenth land outside it, between 162 and 229.5 from the middle, as a loose rim.
      const radius = r() < 0.1 ? RADIUS * (1.08 + 0.45 * r()) : RADIUS * Math.sqrt(r())
      const target: Point = [MOON.x + radius * Math.cos(angle), MOON.y + radius * Math.sin(angle)]
      const far = Math.hypot(home[0] - CALLER[0], home[1] - CALLER[1])
      const wake = 45.9 + 0.0016 * far + 0.4 * r()
      // Half a second of light at home is the least before leaving, even for a late waker.
      const launch = Math.max(wake + 0.5, 48.3 + 2.2 * r() + 0.00045 * far)
      const dur = 2.6 + 1.5 * r()
      const [dx, dy] = [target[0] - home[0], target[1] - home[1]]
      const length = Math.hypot(dx, dy) || 1
      const bend = (220 + 320 * r()) * (r() < 0.82 ? 1 : -1)
      const c: Point = [
        (home[0] + target[0]) / 2 - (dy / length) * bend,
        (home[1] + target[1]) / 2 + (dx / length) * bend,
      ]
      const scatter = r() < 0.34 ? 1 : 0
      const [ph, fr, sz] = [10 * r(), 0.35 + 0.9 * r(), 0.7 + 0.9 * r()]
      return { home, target, c, wake, launch, dur, scatter, ph, fr, sz, sky: [2304 * r() - 192, 40 + 560 * r()] }
    })
  })

/**
 * The stalk comes as a function so that random numbers for it are drawn only when this fly sits on
 * a reed, about 62 times in 100.
 */
function homeOf(r: () => number, stalk: () => Curve): Point {
  if (r() >= 0.62) return [-200 + 2400 * r(), 900 + 110 * r()]
  const [x, y] = qb(stalk(), 0.3 + 0.7 * r())
  return [x + 30 * (r() - 0.5), y + 20 * (r() - 0.5)]
}

/** Dark, then lit at home, then on the way, then part of the moon; a third of them later spread over the sky. */
export function flyAt(fly: Fly, T: number): { x: number; y: number; a: number } {
  const { home, target, c, sky, wake, launch, dur, ph, fr, scatter } = fly
  if (T <= wake) return { x: home[0], y: home[1], a: 0 }
  // 0 before launch and 1 after arrival, so one curve formula serves waiting, flying and staying.
  const way = clamp((T - launch) / dur)
  const [x, y] = qb([home, c, target], way * way * (3 - 2 * way))
  const flicker = 0.72 + 0.28 * Math.sin(2 * Math.PI * fr * T + ph)
  // The phase also staggers the scattering: with ph = 0 it runs from 63 to 67, with ph = 10 from
  // 65.5 to 70.
  const away = scatter * sm(63 + 0.25 * ph, 67 + 0.3 * ph, T)
  const restless = way < 1 ? 4 : 7
  return {
    x: lerp(x, sky[0], away) + restless * nz(0.8 * T, ph),
    y: lerp(y, sky[1], away) + restless * nz(0.7 * T, ph + 5),
    a: clamp((T - wake) / 0.35) * flicker * (1 - 0.35 * away),
  }
}

const SPRITE = 64

/** A soft round glow. */
export const sprite = (colour: string) =>
  cached(`sprite ${colour}`, () => {
    const canvas = document.createElement("canvas")
    canvas.width = canvas.height = SPRITE
    const o = canvas.getContext("2d")!
    const half = SPRITE / 2
    const shine = o.createRadialGradient(half, half, 0, half, half, half)
    for (const [stop, alpha] of [
      [0, 1],
      [0.18, 0.72],
      [0.45, 0.22],
      [1, 0],
    ]) {
      shine.addColorStop(stop, rgba(colour, alpha))
    }
    o.fillStyle = shine
    o.fillRect(0, 0, SPRITE, SPRITE)
    return canvas
  })

/**
 * Light is added up, so crowded flies merge into a bright disc. Alpha and blend mode are put back
 * at the end because the context keeps them.
 */
export function drawSwarm(ctx: Ctx, S: State, pal: Pal): void {
  const { T, cam } = S
  const L = layer(cam, K.bank)
  const [glow, core] = [sprite(pal.glow), sprite(mix(pal.glow, "#ffffff", 0.6))]
  const stamp = (image: HTMLCanvasElement, x: number, y: number, w: number, h: number, alpha: number) => {
    ctx.globalAlpha = clamp(alpha)
    ctx.drawImage(image, x - w / 2, y - h / 2, w, h)
  }
  ctx.clearRect(0, 0, 1920, 1080)
  ctx.globalCompositeOperation = "lighter"
  for (const fly of flies()) {
    const { x, y, a } = flyAt(fly, T)
    if (a <= 0.01) continue
    const [sx, sy] = toScreen(L, [x, y])
    // The margin of 60 pixels keeps a glow that still reaches into the frame while its centre is
    // outside.
    if (sx < -60 || sx > 1980 || sy < -60 || sy > 1140) continue
    const size = fly.sz * L.s
    stamp(glow, sx, sy, 26 * size, 26 * size, 0.5 * a)
    stamp(core, sx, sy, 5.5 * size, 5.5 * size, a)
  }
  // Rises from 51.5 to 54.5, then falls to 0.7 between 63 and 64, when the first flies begin to
  // scatter.
  const formed = sm(51.5, 54.5, T) * (T > 63 ? 1 - 0.3 * sm(63, 64, T) : 1)
  if (formed > 0) {
    moonGlow(ctx, S, pal, formed)
    const water = layer(cam, K.river)
    for (let i = 0; i < 16; i++) {
      const [x, y] = toScreen(water, [MOON.x + 20 * nz(1.1 * T, 2 * i), 702 + 12.5 * i])
      stamp(glow, x, y, (120 - 5 * i) * water.s, 12, formed * (0.32 - 0.015 * i))
    }
  }
  ctx.globalAlpha = 1
  ctx.globalCompositeOperation = "source-over"
}

/**
 * Painted while drawSwarm's additive mode is on, so it brightens the flies beneath instead of
 * covering them.
 */
function moonGlow(ctx: Ctx, { cam }: State, { glow, paper }: Pal, formed: number): void {
  const L = layer(cam, K.bank)
  const [x, y] = toScreen(L, [MOON.x, MOON.y])
  const R = 520 * L.s
  const shine = ctx.createRadialGradient(x, y, 0, x, y, R)
  shine.addColorStop(0, rgba(mix(glow, paper, 0.6), 0.5 * formed))
  shine.addColorStop(0.22, rgba(mix(glow, paper, 0.3), 0.2 * formed))
  shine.addColorStop(0.55, rgba(glow, 0.06 * formed))
  shine.addColorStop(1, rgba(glow, 0))
  ctx.globalAlpha = 1
  ctx.fillStyle = shine
  ctx.fillRect(x - R, y - R, 2 * R, 2 * R)
}
