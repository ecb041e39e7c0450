// Every stroke and dab of the ink wash, laid down once.
import { seeded } from "@quenlomir/scene"
import { ridgeHeight } from "./landscape.tsx"
import { type Curve, cached, f1, taper } from "./tools.tsx"

/** Short slanting strokes that begin just under a ridge. */
export const strokesFor = (base: number, amp: number, salt: number) =>
  cached(`cun${base}`, () => {
    const r = seeded(`cun-${base}`)
    return Array.from({ length: 90 }, () => {
      const x = -1000 + 4000 * r()
      const y = ridgeHeight(base, amp, salt, x) + 8 + 30 * r()
      const l = 18 + 46 * r()
      const sign = r() < 0.5 ? -1 : 1
      return { x, y, dx: sign * l * (0.35 + 0.4 * r()), dy: l, w: 1.6 + 2.6 * r(), o: 0.08 + 0.14 * r() }
    })
  })

/** The soft dabs that a cloud is built from, its lit heads last. */
export const puffs = (w: number, h: number, salt: number) =>
  cached(`puffs ${salt}`, () => {
    const r = seeded(`puffs-${salt}`)
    return Array.from({ length: 26 }, (_, i) => {
      const along = ((i % 13) + 0.2 + 0.6 * r()) / 13 - 0.5
      const swell = Math.cos(Math.PI * along)
      const lit = i >= 13
      return {
        cx: f1(along * 0.92 * w),
        cy: f1(0.2 * h - (lit ? 0.62 : 0.26) * h * swell * (0.7 + 0.5 * r())),
        rx: f1(w * (lit ? 0.07 + 0.05 * r() : 0.12 + 0.08 * r())),
        ry: f1(h * (lit ? 0.2 + 0.12 * r() : 0.26 + 0.3 * swell)),
        lit,
      }
    })
  })

/** Trees on the far bank, dabbed in with the tip of the brush. */
export const trees = () =>
  cached("trees", () => {
    const r = seeded("trees")
    return Array.from({ length: 210 }, () => {
      const x = -900 + 3700 * r()
      const grove = Math.sin(0.0047 * x + 0.8) + 0.6 * Math.sin(0.013 * x)
      const height = (10 + 26 * r()) * Math.max(0.25, 0.62 + 0.5 * grove)
      const dab: Curve = [
        [x, 688],
        [x + 3 - 6 * r(), 688 - 0.5 * height],
        [x + 4 - 8 * r(), 688 - height],
      ]
      return {
        d: taper(dab, s => 0.62 * height * Math.sin(Math.PI * Math.min(1, 0.18 + 0.82 * s)) ** 0.8 + 0.4),
        o: 0.35 + 0.4 * r(),
      }
    })
  })

/** Long flat strokes of the brush on the water. */
export const ripples = () =>
  cached("ripples", () => {
    const r = seeded("ripples")
    return Array.from({ length: 64 }, () => {
      const depth = r()
      return {
        x: -900 + 3700 * r(),
        y: 694 + 250 * depth ** 1.2,
        l: 60 + 260 * r(),
        w: 1.4 + 3.6 * depth,
        o: 0.08 + 0.2 * r(),
        k: r() * 40,
      }
    })
  })
