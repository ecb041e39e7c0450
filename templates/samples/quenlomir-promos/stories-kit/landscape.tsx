// One night landscape for every picture of the film: what stands where, and how its layers follow the camera.
import { lerp, seeded } from "@quenlomir/scene"
import { at, cached, f1, H, nz, type Point, W } from "./tools.tsx"

/** Looks at a point of the bank layer, `z` times enlarged. */
export type Cam = { x: number; y: number; z: number }
/** A layer's point (x, y) shows at (x·s + ox, y·s + oy). */
export type LT = { s: number; ox: number; oy: number }

/** How much of the camera's movement each layer takes part in. */
export const K = { moon: 0.12, cloud: 0.22, far: 0.34, near: 0.48, river: 0.72, bank: 1 }

export function layer({ x, y, z }: Cam, depth: number): LT {
  const s = 1 + (z - 1) * depth
  return { s, ox: W / 2 - s * lerp(W / 2, x, depth), oy: H / 2 - s * lerp(H / 2, y, depth) }
}

export const toScreen = ({ s, ox, oy }: LT, [x, y]: Point): Point => [x * s + ox, y * s + oy]
export const layerTransform = ({ s, ox, oy }: LT) => `matrix(${s.toFixed(4)} 0 0 ${s.toFixed(4)} ${f1(ox)} ${f1(oy)})`

export const MOON = { x: 1390, y: 292 }
export const MOON_R = 118

export const stars = () =>
  cached("stars", () => {
    const r = seeded("stars")
    const all = Array.from({ length: 110 }, () => ({
      x: r() * W,
      y: 14 + r() ** 1.3 * 520,
      r: 0.8 + 1.5 * r(),
      ph: r() * 10,
    }))
    // The chapter's title stands there, and a star in pixels is as large as an i's dot.
    return all.filter(({ x, y }) => x < 90 || x > 780 || y < 50 || y > 140)
  })

type Cloud = { w: number; h: number; bumps: number; salt: number; open: Point; shut: Point }

/** The clouds wait at `open`, and meet before the moon at `shut`. */
export const CLOUDS: Cloud[] = [
  { w: 860, h: 190, bumps: 6, salt: 1, open: [2050, 232], shut: [1500, 232] },
  { w: 560, h: 120, bumps: 5, salt: 2, open: [330, 250], shut: [600, 262] },
  { w: 700, h: 180, bumps: 5, salt: 3, open: [760, 380], shut: [1270, 330] },
  { w: 480, h: 120, bumps: 4, salt: 4, open: [2010, 420], shut: [1640, 408] },
]

export function cloudAt({ open, shut, salt }: Cloud, cover: number, T: number): Point {
  return [
    lerp(open[0], shut[0], cover) + 14 * nz(0.06 * T, salt),
    lerp(open[1], shut[1], cover) + 5 * nz(0.05 * T, salt + 9),
  ]
}

/** Round lobes above, a long shallow belly below, around the origin. */
export const cloudPath = (w: number, h: number, bumps: number, salt: number) =>
  cached(`cloud ${w} ${h} ${bumps} ${salt}`, () => {
    const r = seeded(`cloud-${salt}`)
    const count = Math.max(1, bumps)
    const widths = Array.from({ length: count }, () => 0.75 + 0.5 * r())
    const whole = widths.reduce((sum, width) => sum + width, 0)
    const foot = 0.3 * h
    let x = -w / 2
    let path = `M${at([x, foot])}`
    for (const [i, share] of widths.entries()) {
      const step = (w * share) / whole
      const swell = Math.sin((Math.PI * (i + 0.5)) / count)
      const top = foot - h * (0.45 + 0.72 * swell) * (0.86 + 0.28 * r())
      const next = i < count - 1 ? foot - 0.5 * h * Math.sin((Math.PI * (i + 1)) / count) : foot
      path += `C${at([x - 0.1 * step, top])} ${at([x + 1.08 * step, top])} ${at([x + step, next])}`
      x += step
    }
    return `${path}C${at([0.3 * w, 0.62 * h])} ${at([-0.28 * w, 0.56 * h])} ${at([-w / 2, foot])}Z`
  })

export const ridgeHeight = (base: number, amp: number, salt: number, x: number) =>
  base -
  amp *
    (0.55 * Math.sin(0.0021 * x + salt) +
      0.3 * Math.sin(0.0057 * x + 2.1 * salt) +
      0.1 * Math.sin(0.013 * x + 3.7 * salt) +
      0.35)

export const ridgeLine = (base: number, amp: number, salt: number) =>
  cached(`ridge ${base} ${amp} ${salt}`, () => {
    const points = Array.from({ length: 126 }, (_, i): Point => {
      const x = -1100 + 34 * i
      return [x, ridgeHeight(base, amp, salt, x)]
    })
    return `M${points.map(at).join("L")}`
  })

export const ridge = (base: number, amp: number, salt: number) => `${ridgeLine(base, amp, salt)}L3150 1400L-1100 1400Z`

export const FAR = [575, 92, 1.3] as const
export const NEAR = [648, 58, 2.7] as const
export const RIVER = { x: -1100, y: 682, width: 4300, height: 420 }

const bankHeight = (x: number) => 896 + 9 * Math.sin(0.0062 * x + 0.4) + 6 * Math.sin(0.017 * x)

const bankEdge = () => {
  const points = Array.from({ length: 106 }, (_, i): Point => [-1100 + 40 * i, bankHeight(-1100 + 40 * i)])
  return `M${points.map(at).join("L")}`
}

export const BANK = /* @__PURE__ */ (() => `${bankEdge()}L3100 1400L-1100 1400Z`)()
/** Without the two straight lines that close it below. */
export const BANK_EDGE = /* @__PURE__ */ (() => BANK.split("L").slice(0, -2).join("L"))()

/** Blades of grass along the bank, each a start, a bend and a tip. */
export const grass = () =>
  cached("grass", () => {
    const r = seeded("grass")
    return Array.from({ length: 260 }, () => {
      const x = -700 + 3400 * r()
      const y = bankHeight(x) + 12 + 26 * r()
      const [lean, height] = [-26 + 52 * r(), 26 + 54 * r()]
      return [[x, y] as Point, [x + 0.2 * lean, y - 0.6 * height] as Point, [x + lean, y - height] as Point] as const
    })
  })
