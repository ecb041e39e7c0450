// The reeds on the bank. The first of them is the firefly's.
import { clamp, seeded } from "@quenlomir/scene"
import { type Curve, cached, nz, qb, sm, towards } from "./tools.tsx"

/**
 * s is the place on the stalk, 0 at the foot and 1 at the tip; dir is -1 for left and 1 for right;
 * lift is a share of the length.
 */
type Leaf = { s: number; dir: number; len: number; lift: number }
export type Reed = {
  bx: number
  by: number
  h: number
  lean: number
  w: number
  ph: number
  plume: boolean
  hero?: boolean
  leaves: Leaf[]
}

/**
 * Must stay first in the list, since perch takes the reed at index 0 for the firefly's seat.
 */
const HERO_REED: Reed = {
  bx: 500,
  by: 995,
  h: 490,
  lean: 48,
  w: 6.2,
  ph: 0.3,
  plume: false,
  hero: true,
  leaves: [
    { s: 0.3, dir: -1, len: 165, lift: 0.55 },
    { s: 0.48, dir: 1, len: 140, lift: 0.4 },
  ],
}

export const reeds = (): Reed[] =>
  cached("reeds", () => {
    // The order of the draws is the order of the fields: another order would be another bank.
    const r = seeded("reeds-v2")
    const leafSet = () =>
      Array.from({ length: r() < 0.5 ? 3 : 2 }, (_, j): Leaf => {
        const s = 0.2 + 0.45 * r()
        return { s, dir: j % 2 ? 1 : -1, len: 90 + 120 * r(), lift: 0.25 + 0.5 * r() }
      })
    const near = Array.from({ length: 18 }, (): Reed => {
      const bx = 140 + 880 * r()
      // Reeds near x = 520 stand taller, by up to 120 units: one at 870 has a nearness of 0.5 and
      // gains 60.
      const nearness = 1 - Math.min(1, Math.abs(bx - 520) / 700)
      const by = 985 + 45 * r()
      const h = 230 + 200 * r() + 120 * nearness
      const lean = -60 + 130 * r()
      return { bx, by, h, lean, w: 4 + 2.5 * r(), ph: 20 * r(), plume: r() < 0.7, leaves: leafSet() }
    })
    const far = Array.from({ length: 40 }, (): Reed | null => {
      const bx = -760 + 3600 * r()
      // Leaves the strip of the near reeds free. A rejected reed has used up one draw only, so
      // changing these bounds also changes the reeds drawn after it.
      if (bx > 120 && bx < 1040) return null
      const by = 975 + 60 * r()
      const h = 110 + 260 * r()
      const lean = -50 + 100 * r()
      return { bx, by, h, lean, w: 3.2 + 2.4 * r(), ph: 20 * r(), plume: r() < 0.6, leaves: leafSet() }
    })
    return [HERO_REED, ...near, ...far.filter(reed => reed !== null)]
  })

/**
 * The foot stays put, the bend takes a quarter of the sway and the tip all of it.
 */
export function reedCurve({ bx, by, h, lean, ph }: Reed, T: number): Curve {
  const sway = 0.035 * h * nz(0.42 * T, ph)
  const tip = bx + lean + sway
  return [
    [bx, by],
    [bx + 0.16 * lean + 0.25 * sway, by - 0.56 * h],
    [tip, by - h],
  ]
}

/**
 * Rooted on the swaying stalk, so the leaf moves along with it. The bend lies higher than the tip,
 * which makes the leaf arch over: with a length of 140 and a lift of 0.4 the bend is 103.6 above
 * the root and the tip 39.2, before sway.
 */
export function leafCurve(stalk: Curve, { s, dir, len, lift }: Leaf, T: number, ph: number): Curve {
  const [x, y] = qb(stalk, s)
  const sway = 0.05 * len * nz(0.5 * T, ph + 7 * s)
  return [
    [x, y],
    [x + 0.42 * dir * len, y - (lift + 0.34) * len],
    [x + 0.92 * dir * len + sway, y - (lift - 0.12) * len + sway],
  ]
}

export type ReedGeo = { stalk: Curve; leaves: Curve[]; plume: Curve[]; w: number; hero?: boolean }

/** The bank grows in the film's first nine seconds, outwards from the firefly's reed. */
export function reedGeo(T: number): ReedGeo[] {
  return reeds().map((reed, i) => {
    const full = reedCurve(reed, T)
    // The distance from x = 520 sets the delay: a reed at 1720 is 1200 away and waits 2.3 seconds
    // more, starting at 5.0. The last term staggers neighbours in the list by up to 0.48.
    const start = 2.7 + (4.6 * Math.abs(reed.bx - 520)) / 2400 + 0.12 * (i % 5)
    // The firefly's reed is full-grown from the start, because she sits on it from the first
    // frame.
    const g = reed.hero ? 1 : sm(start, start + 1.8, T)
    return g < 1 ? growing(reed, full, g, T) : grown(reed, full, T)
  })
}

/**
 * The three stalk points are the exact first part of the full curve, so the reed grows along its
 * final shape and does not jump when grown takes over.
 */
function growing({ leaves, ph, w }: Reed, full: Curve, g: number, T: number): ReedGeo {
  const open = leaves.filter(({ s }) => s < 0.9 * g)
  return {
    stalk: [full[0], towards(full[0], full[1], g), qb(full, g)],
    leaves: open.map(leaf => {
      const [from, bend, tip] = leafCurve(full, leaf, T, ph)
      // A leaf is open 0.35 after its place on the stalk. The highest possible place is 0.65, so
      // even that leaf is fully open at g = 1.
      const k = clamp((g - leaf.s) / 0.35)
      return [from, towards(from, bend, k), towards(from, tip, k)]
    }),
    plume: [],
    w: w * (0.4 + 0.6 * g),
  }
}

function grown({ leaves, ph, w, plume, lean, hero }: Reed, full: Curve, T: number): ReedGeo {
  const [x, y] = full[2]
  // The plume hangs to the side the reed leans to.
  const d = lean >= 0 ? 1 : -1
  const droop = 1 + 0.18 * nz(0.45 * T, ph)
  const strand = (j: number): Curve => {
    const l = (34 + 7 * j) * droop
    const q = 5 * (j - 1.5)
    return [
      [x, y],
      [x + d * (0.7 * l + q), y + 4 + 0.4 * q],
      [x + d * (0.9 * l + q), y + 0.95 * l],
    ]
  }
  return {
    stalk: full,
    leaves: leaves.map(leaf => leafCurve(full, leaf, T, ph)),
    plume: plume ? [0, 1, 2, 3].map(strand) : [],
    w,
    hero,
  }
}
