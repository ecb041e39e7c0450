// How people stand. A child's legs are short.
import type { Placing } from "../../paint/brush.ts"
import { limb, type Pose } from "../../paint/figure.ts"

export const SHORT = [limb("40 380, 46 470, 46 560"), limb("-38 380, -44 470, -44 560")]
export const LONG = [limb("46 480, 56 640, 56 860"), limb("-44 480, -54 640, -54 860")]
export const RUNNING = [limb("46 470, 190 590, 110 780"), limb("-44 470, -110 640, -260 760")]
export const WALKING = [limb("46 480, 110 640, 130 850"), limb("-44 480, -70 660, -150 840")]

export const standing = (at: Placing): Pose => ({
  at,
  near: { through: limb("-40 62, -56 190, -30 300"), hand: "closed" },
  far: { through: limb("50 60, 84 190, 70 300"), hand: "closed" },
  legs: SHORT,
})

/** Both hands at the mouth, for a shout that is to carry. */
export const CUPPED = {
  near: { through: limb("-74 78, -24 172, 74 20"), hand: "open", bend: 14, handSize: 0.9 },
  far: { through: limb("50 60, 130 110, 112 4"), hand: "open", bend: 0, handSize: 0.9 },
} as const
