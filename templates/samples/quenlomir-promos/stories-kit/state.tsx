// What each of the five pages shows at a second of the film: camera, clouds, firefly, and whether her friends are out.
import { clamp, lerp } from "@quenlomir/scene"
import type { Hero } from "./bug.tsx"
import { type Cam, MOON } from "./landscape.tsx"
import { reedCurve, reeds } from "./reeds.tsx"
import { glide, nz, type Pal, type Point, qb, sm } from "./tools.tsx"

export type State = {
  T: number
  cam: Cam
  /** 0 leaves the moon clear, 1 hides it. */
  cover: number
  hero?: Hero
  dim: number
  swarm: boolean
  /** How far the picture has spread from the firefly's light, 0 to 1. */
  spread: number
}

export type WorldProps = { S: State; pal: Pal; id: string }

type Key = readonly [T: number, x: number, y: number]

/** A smooth way through timed points. It meets each at its time, and rests at both ends. */
export function spline(keys: readonly Key[], T: number): Point {
  const next = keys.findIndex(([time]) => T < time)
  if (next <= 0) {
    const [, x, y] = keys.at(next)!
    return [x, y]
  }
  const [a, b] = [keys[next - 1], keys[next]]
  const span = b[0] - a[0]
  const u = (T - a[0]) / span
  const slope = (i: number, axis: 1 | 2) => {
    const [before, after] = [keys[i - 1], keys[i + 1]]
    return before && after ? (after[axis] - before[axis]) / (after[0] - before[0]) : 0
  }
  const along = (axis: 1 | 2) =>
    (2 * u ** 3 - 3 * u ** 2 + 1) * a[axis] +
    (u ** 3 - 2 * u ** 2 + u) * span * slope(next - 1, axis) +
    (3 * u ** 2 - 2 * u ** 3) * b[axis] +
    (u ** 3 - u ** 2) * span * slope(next, axis)
  return [along(1), along(2)]
}

const REST: Cam = { x: 960, y: 540, z: 1 }

/** Shots of a page: between two of them the camera glides. */
type Shot = readonly [T: number, x: number, y: number, z: number]

function camera(shots: readonly Shot[], T: number): Cam {
  const next = shots.findIndex(([time]) => T < time)
  if (next <= 0) {
    const [, x, y, z] = shots.at(next)!
    return { x, y, z }
  }
  const [a, b] = [shots[next - 1], shots[next]]
  const u = glide(a[0], b[0], T)
  // Evenly in logarithm, or a push would seem to speed up.
  return { x: lerp(a[1], b[1], u), y: lerp(a[2], b[2], u), z: Math.exp(lerp(Math.log(a[3]), Math.log(b[3]), u)) }
}

const TAKE_OFF = 12.2
/** Where her friends wake up around her, when, and when she leaves with them. */
const CALL = { x: 612, y: 806, from: 45.9, to: 49.6 }
/** She flies into the moon of lights, from where the ending calls her. */
const HOME = 68.4

const FLIGHTS: Record<number, readonly Key[]> = {
  // After her first moment off the reed.
  2: [
    [13, 650, 470],
    [14, 790, 420],
    [15.6, 950, 500],
    [17.4, 1120, 440],
    [19.4, 1200, 396],
    [22, 1160, 430],
    [25, 1215, 390],
    [28, 1170, 420],
  ],
  3: [
    [24, 1090, 420],
    [28, 1040, 440],
    [31, 985, 470],
    [35, 1030, 445],
    [41.8, 1012, 455],
    [45, 1000, 470],
  ],
  4: [
    [43.2, 1008, 459],
    [44, 1004, 465],
    [44.8, 850, 610],
    [CALL.from, CALL.x, CALL.y],
    [CALL.to, CALL.x, CALL.y],
    [51.4, 800, 560],
    [53.6, 1060, 420],
    [56, 1130, 385],
    [60, 1105, 410],
  ],
  5: [
    [59, 1090, 420],
    [62, 1130, 395],
    [66.6, 1110, 405],
    [HOME, MOON.x, MOON.y],
  ],
}

/** On the right side of her reed, a little below its tip. */
function perch(T: number): Point {
  const [x, y] = qb(reedCurve(reeds()[0], T), 0.9)
  return [x + 12, y]
}

export function heroPos(page: number, T: number): Point {
  if (page === 1 && T < TAKE_OFF) return perch(T)
  // The first flight goes on over the cut from page 1 to page 2.
  const keys = page < 3 ? [[TAKE_OFF, ...perch(TAKE_OFF)] as const, ...FLIGHTS[2]] : (FLIGHTS[page] ?? FLIGHTS[5])
  const [x, y] = spline(keys, T)
  const isCalling = page === 4 && T > CALL.from && T < CALL.to
  const drift = isCalling ? 0.3 : page < 3 ? sm(TAKE_OFF, TAKE_OFF + 1.5, T) : 1
  return [x + 11 * drift * nz(0.9 * T, 3), y + 9 * drift * nz(1.1 * T, 8)]
}

function heroOf(page: number, T: number): Hero {
  const p = heroPos(page, T)
  if (page === 1 && T < TAKE_OFF) {
    // She clings to her reed, head up.
    return { p, ang: 84, fly: 0, glow: 0.82 + 0.18 * Math.sin(1.9 * T), scale: 1.5 }
  }
  const [bx, by] = heroPos(page, T - 0.12)
  const climb = (Math.atan2(by - p[1], 60 + Math.abs(p[0] - bx)) * 180) / Math.PI
  const fly = page === 1 ? clamp((T - TAKE_OFF) / 0.5) : 1
  const isGoingBack = page === 4 && T < CALL.from
  const isCalling = page === 4 && T >= CALL.from && T < CALL.to
  const glow = isCalling ? 0.75 + 0.25 * Math.sin(4.2 * (T - CALL.from)) : page === 3 ? 0.8 + 0.1 * nz(T, 1) : 1
  // Once in the moon of lights she is one of them, and the ending draws her where it needs her.
  const scale = page === 5 ? 1.5 * (1 - sm(HOME - 0.5, HOME, T)) : 1.5
  return { p, ang: clamp(climb, -35, 35), fly, glow, scale, right: !isGoingBack }
}

const SHOTS: Record<number, readonly Shot[]> = {
  1: [
    [1.8, 590, 500, 3.1],
    [11.6, 960, 540, 1],
  ],
  2: [
    [14, 960, 540, 1],
    [17.2, 1160, 470, 1.62],
    [20, 1080, 510, 1.12],
  ],
  3: [
    [28, 960, 540, 1],
    [43.8, 1010, 520, 1.07],
  ],
  4: [
    [44, 1010, 520, 1.07],
    [46.6, 660, 840, 1.78],
    [48.8, 680, 846, 1.9],
    [52.4, 960, 540, 1],
  ],
  5: [
    [60, 1250, 400, 1.5],
    [63.6, 960, 540, 1],
  ],
}

const COVER: Record<number, (T: number) => number> = {
  1: () => 0,
  2: T => 0.22 * sm(15, 28, T),
  3: T => lerp(0.6, 1, sm(28.1, 31.6, T)),
}

const DIM: Record<number, (T: number) => number> = {
  3: T => 0.26 * sm(28.4, 31.6, T),
  4: T => 0.26 + 0.08 * sm(44, 46, T) - 0.22 * sm(50, 54.5, T),
  5: () => 0.12,
}

/** The same page at the same time is always the same picture. */
export function stateFor(page: number, T: number): State {
  return {
    T,
    cam: SHOTS[page] ? camera(SHOTS[page], T) : REST,
    cover: (COVER[page] ?? (() => 1))(T),
    hero: heroOf(page, T),
    dim: (DIM[page] ?? (() => 0))(T),
    swarm: page > 3,
    spread: page === 1 ? sm(0.2, 8.6, T) : 1,
  }
}
