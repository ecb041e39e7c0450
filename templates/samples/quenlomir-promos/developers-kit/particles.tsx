// Every dot of chapter 1 as a function of the second: a flat sunflower, a sphere, a denser one, and a galaxy.
import { noise3d } from "@quenlomir/scene"
import { inOut, kick, lerp, outExpo, win } from "./clock.tsx"

/** The dots before the code is edited, after it, and in the end. */
const N0 = 64
export const N2 = 2000
export const N3 = 24000

export const T1 = {
  panes: 11.6,
  code: 12,
  run: 15.6,
  edit: 16.8,
  bloom: 17.4,
  lift: 19.2,
  expand: 21.6,
  dense: 22.2,
  galaxy: 24,
  end: 26.4,
}
export const PREVIEW = { x: 1230, y: 320, w: 590, h: 660 }

/** The golden angle. The sunflower's 137.5 degrees are near enough for a dot to lift straight, but 24,000 show spokes. */
const GOLD = Math.PI * (3 - Math.sqrt(5))
const UNIT = PREVIEW.w / 120

/** x, y and z from the middle of the frame, y upwards; the share of the accent; opacity; size. */
export type Particle = number[]
const particle = (): Particle => [0, 0, 0, 0, 0, 0]
const [tmp, tmpB] = [particle(), particle()]

type Ctx1 = { g: number; W: number; H: number; field: (x: number, y: number, z: number) => number }

let noise: Ctx1["field"] | undefined
export const field1 = () => (noise ??= noise3d(20261003))

function set6(out: Particle, x: number, y: number, z: number, accent: number, alpha: number, size: number) {
  out[0] = x
  out[1] = y
  out[2] = z
  out[3] = accent
  out[4] = alpha
  out[5] = size
}

function blend(out: Particle, from: Particle, to: Particle, t: number, count: number) {
  for (let i = 0; i < count; i++) out[i] = lerp(from[i], to[i], t)
}

/** Yaw turns about the upright axis; a positive pitch then shows the scene from above. */
function rot(out: Particle, yaw: number, pitch: number) {
  const [x, y] = [out[0], out[1]]
  const z = out[2] * Math.cos(yaw) - x * Math.sin(yaw)
  out[0] = x * Math.cos(yaw) + out[2] * Math.sin(yaw)
  out[1] = y * Math.cos(pitch) - z * Math.sin(pitch)
  out[2] = y * Math.sin(pitch) + z * Math.cos(pitch)
}

let slots: Uint16Array | undefined

/** The dots that are there already go to the nearest free place of the dense sphere; the new ones fill the rest. */
function denseSlots(): Uint16Array {
  const found = new Uint16Array(N3)
  const isTaken = new Uint8Array(N3)
  const heightOf = (i: number, n: number) => 1 - (2 * i + 1) / n
  for (let i = 0; i < N2; i++) {
    const z = heightOf(i, N2)
    const s = Math.sqrt(1 - z * z)
    const middle = Math.round(((i + 0.5) * N3) / N2)
    let [best, closest] = [-1, -2]
    for (let j = Math.max(0, middle - 90); j < Math.min(N3, middle + 90); j++) {
      if (isTaken[j]) continue
      const zj = heightOf(j, N3)
      const cosine = z * zj + s * Math.sqrt(1 - zj * zj) * Math.cos((j - i) * GOLD)
      if (cosine > closest) [best, closest] = [j, cosine]
    }
    found[i] = best
    isTaken[best] = 1
  }
  let next = 0
  for (let i = N2; i < N3; i++) {
    while (isTaken[next]) next++
    found[i] = next++
  }
  return found
}

export const denseIndex = (i: number) => (slots ??= denseSlots())[i]

export function flat(i: number, { g, W, H }: Ctx1, out: Particle) {
  const a = ((137.5 * i + 15 * Math.max(0, g - T1.run)) * Math.PI) / 180
  const r = 1.3 * Math.sqrt(i) * UNIT
  const [px, py] = [PREVIEW.x + PREVIEW.w / 2, PREVIEW.y + PREVIEW.h / 2]
  set6(out, px + r * Math.cos(a) - W / 2, H / 2 - (py + r * Math.sin(a)), 0, 1, 1, 2 * UNIT)
}

type Ball = { R: number; cx: number; cy: number; yaw: number; pitch: number }

/** Place i of n on a sphere; the first is the pole that faces the viewer before the turn. */
export function sphere(i: number, n: number, { R, cx, cy, yaw, pitch }: Ball, out: Particle) {
  const z = 1 - (2 * (i + 0.5)) / n
  const s = Math.sqrt(Math.max(0, 1 - z * z))
  const a = i * GOLD
  set6(out, R * s * Math.cos(a), -R * s * Math.sin(a), R * z, 0, 1, 0)
  rot(out, yaw, pitch)
  out[0] += cx
  out[1] += cy
}

const ball: Ball = { R: 0, cx: 0, cy: 0, yaw: 0, pitch: -0.32 }

function placeBall({ g, W, H }: Ctx1) {
  const grown = outExpo((g - T1.expand) / 0.9)
  const first = (1.3 * Math.sqrt(N2) * UNIT) / 2
  ball.yaw = 0.55 * (g - T1.lift)
  ball.cx = lerp(PREVIEW.x + PREVIEW.w / 2 - W / 2, 330, grown)
  ball.cy = lerp(H / 2 - (PREVIEW.y + PREVIEW.h / 2), 40, grown)
  ball.R = (lerp(first, 200, inOut(win(g, T1.lift + 0.9, 1.2))) + 130 * grown) * (1 + 0.025 * kick(g))
}

/** The state of dot i at the context's second. */
export function particle1(i: number, ctx: Ctx1, out: Particle) {
  const { g } = ctx
  if (g < T1.lift) inPreview(i, ctx, out)
  else {
    placeBall(ctx)
    if (i < N2) lifted(i, ctx, out)
    else if (g < T1.expand) set6(out, 0, 0, 0, 0, 0, 0)
    else added(i, ctx, out)
    if (g >= T1.galaxy) intoGalaxy(i, ctx, out)
  }
}

function inPreview(i: number, ctx: Ctx1, out: Particle) {
  const { g } = ctx
  if (g < T1.run || i >= N2) return set6(out, 0, 0, 0, 0, 0, 0)
  flat(i, ctx, out)
  const born = i < N0 ? T1.run + (0.3 * i) / N0 : T1.bloom + 0.85 * Math.sqrt((i - N0) / (N2 - N0))
  const grown = outExpo((g - born) / 0.25)
  out[4] = grown
  out[5] = 2 * UNIT * (0.4 + 0.6 * grown + (i % 9 ? 0 : 0.25 * kick(g)))
}

function lifted(i: number, ctx: Ctx1, out: Particle) {
  const { g } = ctx
  flat(i, ctx, tmp)
  if (g < T1.dense) sphere(i, N2, ball, out)
  else sphere(denseIndex(i), N3, ball, out)
  if (g >= T1.dense && g < T1.dense + 1.6) {
    sphere(i, N2, ball, tmpB)
    blend(out, tmpB, out, inOut((g - T1.dense - (0.4 * i) / N2) / 1.1), 3)
  }
  const m = inOut((g - T1.lift - 0.45 * Math.sqrt(i / N2)) / 0.75)
  blend(out, tmp, out, m, 3)
  const isBright = i % 5 === 0
  out[3] = isBright ? 1 : 1 - m
  out[4] = 1
  out[5] = lerp(tmp[5], 4.2, m) * (isBright ? 1 + 0.5 * kick(g) : 1)
}

function added(i: number, { g }: Ctx1, out: Particle) {
  const j = denseIndex(i)
  sphere(j, N3, ball, out)
  const grown = outExpo((g - T1.dense - 0.1 - (1.3 * j) / N3) / 0.35)
  out[3] = Number(j % 7 === 0)
  out[4] = 0.85 * grown
  out[5] = 3.4 * (0.5 + 0.5 * grown)
}

function intoGalaxy(i: number, { g, field }: Ctx1, out: Particle) {
  for (let c = 0; c < 6; c++) tmpB[c] = out[c]
  const j = denseIndex(i)
  const u = (j + 0.5) / N3
  const t = g - T1.galaxy
  const rho = 640 * Math.sqrt(u)
  const a = j * GOLD + (0.55 / (0.18 + Math.sqrt(u))) * t
  const arm = (0.5 + 0.5 * Math.cos(2 * (a - 3.2 * Math.log(u + 0.03)))) ** 2.2
  const accent = arm > 0.72 && u < 0.55 ? 1 : Number(j % 9 === 0)
  const height = field(0.013 * j, 0, 0.2 * t) * 26 * (1 - u)
  set6(out, rho * Math.cos(a), height, rho * Math.sin(a), accent, 0.25 + 0.75 * arm, 3.2 + 1.6 * arm * (1 - u))
  rot(out, 0.08 * t, 0.9 - 0.1 * inOut(win(g, T1.galaxy, 4)))
  out[0] += 300
  out[1] -= 10
  const s = inOut((t - 0.5 * u) / 1.15)
  if (s < 1) {
    blend(out, tmpB, out, s, 6)
    out[1] += Math.sin(Math.PI * s) * 60 * (((7919 * j) % 100) / 100 - 0.5)
  }
  out[5] *= 1 + 0.35 * kick(g) * out[3]
}
