// The films of Mido share the child and the two plates; the boat is this film's own.
import type { Carried, Picture } from "../paint/source.ts"
import { boat } from "./mido/boat.ts"
import { shared } from "./mido/shared.ts"

export const pictures: Record<string, Picture> = {
  ...shared,
  boat: { paint: boat, size: [1774, 887], width: 1200 },
}

const carried: Carried = { pictures: Object.keys(pictures) }

export const modules = { "mido-2-1": carried, "mido-2-2": carried }
