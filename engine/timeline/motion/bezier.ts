/** The timing curve of CSS `cubic-bezier()`: y at the x that is asked for; beyond its ends it goes straight on. */
export function bezier(x1: number, y1: number, x2: number, y2: number): (x: number) => number {
  if (!(x1 >= 0 && x1 <= 1 && x2 >= 0 && x2 <= 1)) throw Error("Easing.bezier(): x1 and x2 must lie between 0 and 1")
  const ax = 1 + 3 * x1 - 3 * x2
  const bx = 3 * x2 - 6 * x1
  const cx = 3 * x1
  const ay = 1 + 3 * y1 - 3 * y2
  const by = 3 * y2 - 6 * y1
  const cy = 3 * y1
  const xAt = (t: number) => ((ax * t + bx) * t + cx) * t
  const slopeAt = (t: number) => (3 * ax * t + 2 * bx) * t + cx

  const parameterAt = (x: number) => {
    let t = x
    for (let step = 0; step < 8; step++) {
      const error = xAt(t) - x
      if (Math.abs(error) < 1e-12) return t
      const slope = slopeAt(t)
      if (Math.abs(slope) < 1e-6) break
      t -= error / slope
    }
    // Where the curve is flat, Newton's steps run away; halving always arrives.
    let low = 0
    let high = 1
    for (let step = 0; step < 60; step++) {
      t = (low + high) / 2
      if (xAt(t) < x) low = t
      else high = t
    }
    return t
  }

  const before = slopeAtEnd(x1, y1, x2, y2)
  const after = slopeAtEnd(1 - x2, 1 - y2, 1 - x1, 1 - y1)
  return x => {
    if (x1 === y1 && x2 === y2) return x
    if (x <= 0) return x * before
    if (x >= 1) return 1 + (x - 1) * after
    const t = parameterAt(x)
    return ((ay * t + by) * t + cy) * t
  }
}

/** The direction at an end, to the next point or, when that lies on the end, to the one behind it; both as seen from there. */
function slopeAtEnd(nearX: number, nearY: number, farX: number, farY: number): number {
  if (nearX > 0) return nearY / nearX
  return nearY === 0 && farX > 0 ? farY / farX : 0
}
