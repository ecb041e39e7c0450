// The night city as numbers: its palettes, its buildings, the camera's path and its state at any bar.
import { clamp, seeded } from "@quenlomir/scene"
import { inCubic, inOut, lerp, outExpo } from "./clock.tsx"

declare const PALETTE_NAMES: readonly string[]

export type Vec3 = [number, number, number]

export const lerp3 = (a: Vec3, b: Vec3, t: number) => a.map((value, i) => lerp(value, b[i], t)) as Vec3

/** White for anything but six hexadecimal digits. */
export function hexRGB(hex: string): Vec3 {
  const digits = /^#?([0-9a-f]{6})$/i.exec(hex)?.[1] ?? "ffffff"
  return [0, 2, 4].map(at => Number.parseInt(digits.slice(at, at + 2), 16) / 255) as Vec3
}

// biome-ignore format: a table, with a column for each palette
const PALETTE_COLORS = {
  skyTop:     ["#040907", "#F2F3EF", "#0E1E22", "#1A0C12"],
  skyHor:     ["#26443A", "#DCE1D8", "#4A7472", "#6A3446"],
  wallTop:    ["#31533F", "#C9D0C6", "#33585A", "#4A2633"],
  wallBot:    ["#101D18", "#AEB8AE", "#142629", "#1C0E15"],
  roof:       ["#27412F", "#D9DED5", "#2A4A4C", "#3A1E29"],
  win:        ["#FFE9BF", "#26352F", "#FFE1A8", "#FFD7C8"],
  winAcc:     ["#C9F65A", "#15241E", "#C9F65A", "#FFB3C7"],
  winOff:     ["#1B2E27", "#B9C2B8", "#1F3A3D", "#2B1720"],
  edge:       ["#DDE6DC", "#15241E", "#E6F0EC", "#F4E3E8"],
  fog:        ["#1E3530", "#E4E8E0", "#2C4D4E", "#46222F"],
  ground:     ["#070F0C", "#D3D9CF", "#10211F", "#150A0F"],
  road:       ["#101D19", "#C2CABF", "#183031", "#22121A"],
  traffic:    ["#FFE2B0", "#15241E", "#FFD9A0", "#FFC8B8"],
  trafficAcc: ["#C9F65A", "#3D5248", "#C9F65A", "#FF8FB0"],
}

export type Pal = Record<keyof typeof PALETTE_COLORS, string> & { name: string; stars: number }

export const PALETTES = [1, 0, 0.5, 0.7].map((stars, column) => {
  const colors = Object.entries(PALETTE_COLORS).map(([field, row]) => [field, row[column]])
  return { ...Object.fromEntries(colors), name: PALETTE_NAMES[column], stars } as Pal
})
export const [NIGHT, PAPERP, DUSK, ROSE] = PALETTES

export const CELL = 12
export const GN = 34
export const EXT = (CELL * GN) / 2

/** `dist` is the plot's distance from the centre, 1 at the city's edge; `id` and `bias` decide its windows. */
export type Bld = { x: number; z: number; w: number; d: number; h: number; id: number; dist: number; bias: number }

let buildings: Bld[] | undefined

export function layout(): Bld[] {
  if (buildings) return buildings
  const r = seeded("quenlomir-night-city")
  buildings = []
  for (let ix = 0; ix < GN; ix++) {
    for (let iz = 0; iz < GN; iz++) buildings.push(...plot(ix, iz, r))
  }
  return buildings
}

/** Any other order of draws gives another city. */
function plot(ix: number, iz: number, r: () => number): Bld[] {
  const [roll, roll2, roll3, roll4, roll5] = [r(), r(), r(), r(), r()]
  const isAvenue = ix === 16 || ix === 17
  if (isAvenue || roll < 0.05) return []
  const [cx, cz] = [ix, iz].map(index => (index + 0.5) * CELL - EXT)
  const dist = Math.hypot(cx, cz) / EXT
  const core = Math.exp(-3.2 * dist ** 2)
  const split = roll2 < 0.32 && dist > 0.25
  const foot = CELL - 3.4
  const w = split ? foot / 2 - 0.5 : foot - 2.2 * roll3
  return (split ? [-1, 1] : [0]).map(side => {
    let h = 5 + 74 * core * (0.32 + 0.68 * roll5 ** 1.4) + 10 * r()
    if (dist < 0.55 && r() < 0.06) h *= 1.75
    const x = cx + side * (foot / 4 + 0.1)
    return { x, z: cz, w, d: foot - 2.2 * roll4, h: Math.max(4, h), id: r(), dist, bias: r() }
  })
}

/** The sides of a unit box without its floor, each counter-clockwise as seen from outside. */
// biome-ignore format: a table
export const FACES: { normal: Vec3; corners: Vec3[] }[] = [
  { normal: [0, 1, 0],  corners: [[-0.5, 1, -0.5], [-0.5, 1, 0.5], [0.5, 1, 0.5], [0.5, 1, -0.5]] },
  { normal: [1, 0, 0],  corners: [[0.5, 0, 0.5], [0.5, 0, -0.5], [0.5, 1, -0.5], [0.5, 1, 0.5]] },
  { normal: [-1, 0, 0], corners: [[-0.5, 0, -0.5], [-0.5, 0, 0.5], [-0.5, 1, 0.5], [-0.5, 1, -0.5]] },
  { normal: [0, 0, 1],  corners: [[-0.5, 0, 0.5], [0.5, 0, 0.5], [0.5, 1, 0.5], [-0.5, 1, 0.5]] },
  { normal: [0, 0, -1], corners: [[0.5, 0, -0.5], [-0.5, 0, -0.5], [-0.5, 1, -0.5], [0.5, 1, -0.5]] },
]

export function starPlaces(): Vec3[] {
  const r = seeded("night-stars")
  return Array.from({ length: 900 }, () => {
    const azimuth = r() * 2 * Math.PI
    const elevation = 0.04 + 1.3 * r() ** 0.7
    const flat = 6000 * Math.cos(elevation)
    return [Math.cos(azimuth) * flat, 6000 * Math.sin(elevation), Math.sin(azimuth) * flat]
  })
}

export const FOG_DENSITY = 0.0031
export const MOON_SIZE = 520
export const moonPlace = (moon: number): Vec3 => [760, lerp(-120, 560, moon), -1500]
export const moonColor = (pal: Pal) => (pal === PAPERP ? "#FFFFFF" : "#F4F1E4")

export type Cam = { pos: Vec3; look: Vec3; fov: number }

export function orbit(theta: number, R: number, y: number, look: Vec3 = [0, 12, 0], fov = 40): Cam {
  return { pos: [Math.sin(theta) * R, y, Math.cos(theta) * R], look, fov }
}

export function mixCam(a: Cam, b: Cam, t: number): Cam {
  return { pos: lerp3(a.pos, b.pos, t), look: lerp3(a.look, b.look, t), fov: lerp(a.fov, b.fov, t) }
}

const AVENUE_END: Cam = { pos: [-2.5, 9, 250], look: [3, 17, 40], fov: 52 }
const AVENUE_MIDDLE: Cam = { pos: [-2.5, 15, 58], look: [3, 22, -140], fov: 46 }
const AVENUE_TOP: Cam = { pos: [3, 30, -40], look: [18, 28, -260], fov: 46 }
const AERIAL: Cam = { pos: [120, 330, 190], look: [0, 0, -30], fov: 42 }

/** Circles the wireframe, sinks, dives to the avenue, rushes up it and climbs over the whole city. */
export function liveCam(bb: number): Cam {
  const high = orbit(-0.95 + 0.07 * (bb - 11), 330 - 7 * (bb - 11), 175 - 6 * (bb - 11))
  const low = orbit(-0.55 + 0.06 * (bb - 14.7), 215, 62, [0, 36, -10], 44)
  if (bb < 14.7) return high
  if (bb < 18.75) return mixCam(high, low, inOut((bb - 14.7) / 2.2))
  if (bb < 20) return mixCam(low, AVENUE_END, inCubic((bb - 18.75) / 0.9))
  if (bb < 22) {
    const k = outExpo((bb - 20) / 1.6)
    const pos: Vec3 = [-2.5, lerp(9, 15, k), lerp(250, 70, k) - 6 * (bb - 20)]
    return { ...mixCam(AVENUE_END, AVENUE_MIDDLE, k), pos }
  }
  if (bb < 24) return mixCam(AVENUE_MIDDLE, AVENUE_TOP, inOut((bb - 22) / 2))
  return mixCam(AVENUE_TOP, AERIAL, inOut((bb - 24) / 2))
}

/** All that a frame of the city depends on. Radii count like a building's `dist`. */
export type CityState = {
  cam: Cam
  pal: Pal
  /** Buildings exist within this radius. */
  reveal: number
  /** The wireframe is drawn up to this height. */
  scan: number
  /** The city is solid within this radius, and wireframe outside it. */
  solidR: number
  /** The share of windows that are lit, within the radius `wave`. */
  lit: number
  wave: number
  /** How strongly some windows blink to the count `beat`. */
  flicker: number
  beat: number
  exposure: number
  /** The strength of the cars' lights, and how far they have driven. */
  traffic: number
  phase: number
  /** 0 is below the horizon, 1 high. */
  moon: number
  pulse: number
  /** The opacity of a veil over everything. */
  dark: number
}

/** The traffic's place from the drop on. */
export const trafficPhase = (bb: number) => 4.05 + 2.6 * (bb - 20)

export function liveState(bb: number): CityState {
  const built = { reveal: 1.5, scan: 999, solidR: 1.6, lit: 1, wave: 1.6, flicker: 0.5, exposure: 1, traffic: 1 }
  const state = { ...built, cam: liveCam(bb), pal: NIGHT, phase: 2.2 * bb, beat: 4 * bb, moon: 0, pulse: 0, dark: 0 }
  if (bb < 14.7) {
    const growing = { reveal: 1.48 * outExpo((bb - 11) / 1.6), scan: Math.max(0, 34 * (bb - 11.15)) }
    return { ...state, ...growing, solidR: 0, lit: 0, traffic: 0, flicker: 0 }
  }
  if (bb < 20) {
    const solidR = 1.6 * outExpo((bb - 14.7) / 0.9)
    return {
      ...state,
      solidR,
      wave: solidR,
      lit: 0.42 * clamp((bb - 14.8) / 0.5),
      traffic: clamp(bb - 15.5),
      flicker: bb > 18.75 ? 0.4 + 0.6 * clamp((bb - 18.75) / 0.6) : 0.15,
      phase: 0.9 * (bb - 15.5),
      dark: bb >= 19.5 ? 1 : 0,
    }
  }
  const wave = 0.05 + 1.55 * outExpo((bb - 20) / 0.6)
  return { ...state, wave, exposure: 1 + 0.5 * Math.exp(-5 * (bb - 20)), phase: trafficPhase(bb) }
}
