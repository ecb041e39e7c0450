import { film } from "./film.ts"

/** It stood at `offset` when the clock stood at `origin`; milliseconds for an animation, seconds for a medium. */
export type Course = { origin: number; offset: number; rate: number; active: boolean }

export const timeOf = ({ origin, offset, rate, active }: Course) =>
  active ? offset + (film.now - origin) * rate : offset
