// What the shaders do for a pixel, for the sketch: walls with their windows, roofs, and the ground with its traffic.
// All that changes slowly (fog, the wall's colour, the size of a pixel) is worked out once for a stretch of a row.
import { type Bld, CELL, type CityState, EXT, type Vec3 } from "./city-model.tsx"
import { lerp } from "./clock.tsx"
import { type Brush, fogAt, fract, type Lens, linear, pixel, type Sheet, SKETCH_W, unit } from "./sketch-lens.tsx"

export function inksOf({ pal }: CityState) {
  const fields = ["wallTop", "wallBot", "roof", "win", "winAcc", "winOff", "edge", "fog"] as const
  const street = ["ground", "road", "traffic", "trafficAcc"] as const
  const inks = [...fields, ...street].map(field => [field, linear(pal[field])])
  return Object.fromEntries(inks) as Record<(typeof fields | typeof street)[number], Vec3>
}

export type Easel = { sheet: Sheet; lens: Lens; st: CityState; inks: ReturnType<typeof inksOf> }

const single = Math.fround

/** The shaders' hashes, in their precision, so that the same windows are lit. */
function hash3(a: number, b: number, c: number): number {
  // Each step is rounded to single, since fract keeps the small digits, in which double precision
  // would differ and light other windows.
  const x = fract(single(single(a) * single(0.1031)))
  const y = fract(single(single(b) * single(0.103)))
  const z = fract(single(single(c) * single(0.0973)))
  const shift = single(33.33)
  const pair = single(single(x * single(y + shift)) + single(y * single(x + shift)))
  const dot = single(pair + single(z * single(z + shift)))
  return fract(single(single(single(x + dot) + single(y + dot)) * single(z + dot)))
}

function hash1(value: number): number {
  const p = fract(value * 0.1031)
  return fract(2 * (p * (p + 33.33)) ** 2)
}

/**
 * Also the length of a row in the table: a wall so wide that u / 1.35 reaches 7 inside its margin
 * would read the next row's windows.
 */
const WINDOW_COLUMNS = 7
/**
 * Kept from frame to frame, so h and bias must not change for an id. Faces come as 3, -3, 7 and
 * -7, at least 4 apart; times 20, that keeps the keys distinct while the ids span fewer than 80.
 */
const facades = new Map<number, Float32Array>()

/** Three numbers for each window of a wall: the share of lit windows at which it comes on, its hB, its accent. */
function facade({ id, bias, h }: Bld, face: number): Float32Array {
  const key = id + 20 * face
  const known = facades.get(key)
  if (known) return known
  const windows = new Float32Array(3 * WINDOW_COLUMNS * Math.ceil(h / 1.8))
  const seed = single(id)
  for (let i = 0; i < windows.length / 3; i++) {
    const column = i % WINDOW_COLUMNS
    const row = Math.floor(i / WINDOW_COLUMNS)
    const density = (0.26 + 0.5 * bias) * (hash3(row, 53 * seed, face) < 0.78 ? 1 : 0.15)
    // Dividing by the density here spares the brush that work: hash < density * share becomes a
    // plain comparison with share, and the table holds for every moment. With a bias of 0.5 the
    // full density is 0.51, so a hash of 0.255 comes on once share passes 0.5.
    windows[3 * i] = hash3(column + single(single(17.3) * face), row, 911 * seed) / density
    windows[3 * i + 1] = hash3(single(1.7) * row, column + face, single(331 * seed) + 5)
    windows[3 * i + 2] = hash3(column, single(single(3.1) * row) + face, 77 * seed) < 0.07 ? 1 : 0
  }
  facades.set(key, windows)
  return windows
}

export function wallBrush({ sheet: { pixels }, lens, st, inks }: Easel, bld: Bld, normal: Vec3): Brush {
  const { pos, corner, right, down } = lens
  const { wallTop, wallBot, win, winAcc, winOff, edge, fog } = inks
  // The axis that the wall faces, and the one that runs across it.
  const n = normal[0] ? 0 : 2
  const a = 2 - n
  const width = n ? bld.w : bld.d
  // The signed way from the camera to the wall's plane along n. Divided by the ray's part along n
  // it gives the depth, as the multiples of the lens's rays are depths.
  const toPlane = (n ? bld.z + (normal[2] * bld.d) / 2 : bld.x + (normal[0] * bld.w) / 2) - pos[n]
  const camU = pos[a] - (n ? bld.x : bld.z) + width / 2
  // Gives about 0.985 for walls facing +z, 0.931 for +x, 0.82 for -x and 0.72 for -z.
  const shade = 0.72 + 0.34 * Math.max(0, 0.62 * normal[0] + 0.78 * normal[2]) + (normal[0] < 0 ? 0.1 : 0)
  const on = unit((st.wave - bld.dist) * 5)
  const share = st.lit * on
  const glow = st.exposure * (1 + 0.6 * st.pulse)
  const top = bld.h
  let windows: Float32Array | undefined

  return (y, from, to, middle) => {
    // Made at the first open stretch, so a wall that is wholly hidden costs no hashing.
    windows ??= facade(bld, 3 * normal[0] + 7 * normal[2])
    const rayN = corner[n] + y * down[n]
    const rayA = corner[a] + y * down[a]
    const rayY = corner[1] + y * down[1]
    const stepN = right[n]
    const stepA = right[a]
    const camY = pos[1]
    // Depth is taken at the middle of the whole face, not of this stretch, so that parts of a row
    // split by a nearer building get the same haze.
    const midN = rayN + middle * stepN
    const depth = toPlane / midN
    const slantA = (rayA + middle * stepA) / midN
    const slantY = rayY / midN
    // How far u moves from one pixel to its neighbours across and down, added up: the change of
    // rayA / rayN times the depth of the plane. Lines and panes are softened by it.
    const pixelU = Math.abs(depth) * (Math.abs(stepA - slantA * stepN) + Math.abs(down[a] - slantA * down[n]))
    const pixelV = Math.abs(depth) * (Math.abs(slantY * stepN) + Math.abs(down[1] - slantY * down[n]))
    const sharpU = 1 / pixelU
    const sharpV = 1 / pixelV
    // Windows smaller than a pixel would shimmer, so panes fade out as a pixel grows from 0.35 to
    // 1.05 of a window's cell, and mean puts their average light on the wall instead.
    const aa = unit((0.5 * (pixelU / 1.35 + pixelV / 1.8) - 0.35) / 0.7)
    const haze = fogAt(depth)
    const height = unit((camY + depth * rayY) / 64)
    const rise = height * (1.26 - 0.26 * height)
    const shine = glow * (1 - 0.4 * haze)
    const mean = (0.26 + 0.5 * bld.bias) * 0.14 * share * aa
    const lineWeight = 0.1 * (1 - haze)
    const r0 = lerp(lerp(lerp(wallBot[0], wallTop[0], rise) * shade, fog[0], haze), win[0] * shine, mean * (1 - haze))
    const g0 = lerp(lerp(lerp(wallBot[1], wallTop[1], rise) * shade, fog[1], haze), win[1] * shine, mean * (1 - haze))
    const b0 = lerp(lerp(lerp(wallBot[2], wallTop[2], rise) * shade, fog[2], haze), win[2] * shine, mean * (1 - haze))
    const plain = pixel(r0, g0, b0)

    for (let x = from, at = y * SKETCH_W + from; x < to; x++, at++) {
      const t = toPlane / (rayN + x * stepN)
      const u = camU + t * (rayA + x * stepA)
      const v = camY + t * rayY
      const toSide = Math.min(u, width - u)
      // Is 1 on the edge and 0 one pixel inside, so the line stays about as wide on the screen at
      // any distance.
      const sideLine = 1 - toSide * sharpU
      const topLine = 1 - (top - v) * sharpV
      const line = Math.max(sideLine, topLine)
      if (line > 0) {
        const k = unit(line) * lineWeight
        pixels[at] = pixel(r0 + edge[0] * k, g0 + edge[1] * k, b0 + edge[2] * k)
        continue
      }
      const column = (u / 1.35) | 0
      const row = ((v - 1.2) / 1.8) | 0
      // Half a pane less the way from its middle, in pixels; the added 0.5 makes it half covered
      // when its border runs through the pixel's middle.
      const across = (0.378 - Math.abs(u - column * 1.35 - 0.675)) * sharpU + 0.5
      const up = (0.468 - Math.abs(v - 1.2 - row * 1.8 - 0.972)) * sharpV + 0.5
      // The lower 1.2, the upper 1 and 0.6 at each side stay blank. The test on v must come before
      // the table is read, as |0 cuts towards zero and gives row 0 just below 1.2 as well.
      if (across <= 0 || up <= 0 || v < 1.2 || v > top - 1 || toSide < 0.6) {
        pixels[at] = plain
        continue
      }
      const pane = Math.min(across, 1) * Math.min(up, 1) * (1 - aa)
      const index = 3 * (row * WINDOW_COLUMNS + column)
      const hB = windows[index + 1]
      let lit = windows[index] < share ? 1 : 0
      // The windows with the highest hB, about 14 in 100, go over from their steady state to
      // blinking as flicker rises; on keeps the blinking dark until the wave arrives.
      if (hB >= 0.86) lit = lerp(lit, blinks(hB, st.beat) ? on : 0, st.flicker)
      const light = windows[index + 2] ? winAcc : win
      const power = shine * (windows[index + 2] ? 1 : 0.55 + 0.45 * hB)
      const bright = pane * lit
      const dull = pane * (1 - lit) * 0.5 * (1 - haze)
      pixels[at] = pixel(
        r0 + (light[0] * power + fog[0] * 0.4 * haze - r0) * bright + (winOff[0] - r0) * dull,
        g0 + (light[1] * power + fog[1] * 0.4 * haze - g0) * bright + (winOff[1] - g0) * dull,
        b0 + (light[2] * power + fog[2] * 0.4 * haze - b0) * bright + (winOff[2] - b0) * dull,
      )
    }
  }
}

/**
 * The draw is made anew twice in a beat; 4 * hB shifts the moment, so the windows do not all
 * change together.
 */
const blinks = (hB: number, beat: number) => hash3(97 * hB, Math.floor(2 * beat + 4 * hB), 3) >= 0.5

/** The depth of a level plane in a row, and where on the plane that row begins and how it goes on. */
function levelRow({ pos, corner, right, down }: Lens, height: number, y: number) {
  const rayY = corner[1] + y * down[1]
  const depth = (height - pos[1]) / rayY
  const rayX = corner[0] + y * down[0]
  const rayZ = corner[2] + y * down[2]
  const stepX = depth * right[0]
  const stepZ = depth * right[2]
  const pixelX = Math.abs(stepX) + Math.abs(depth * (down[0] - (rayX * down[1]) / rayY))
  const pixelZ = Math.abs(stepZ) + Math.abs(depth * (down[2] - (rayZ * down[1]) / rayY))
  return { depth, x0: pos[0] + depth * rayX, z0: pos[2] + depth * rayZ, stepX, stepZ, pixelX, pixelZ }
}

export function roofBrush({ sheet: { pixels }, lens, inks: { roof, edge, fog } }: Easel, bld: Bld): Brush {
  return (y, from, to) => {
    const { depth, x0, z0, stepX, stepZ, pixelX, pixelZ } = levelRow(lens, bld.h, y)
    const haze = fogAt(depth)
    const r = lerp(roof[0] * 1.08, fog[0], haze)
    const g = lerp(roof[1] * 1.08, fog[1], haze)
    const b = lerp(roof[2] * 1.08, fog[2], haze)
    for (let x = from; x < to; x++) {
      const toX = (bld.w / 2 - Math.abs(x0 + x * stepX - bld.x)) / pixelX
      const toZ = (bld.d / 2 - Math.abs(z0 + x * stepZ - bld.z)) / pixelZ
      const line = unit(1.05 - Math.min(toX, toZ)) * 0.16 * (1 - haze)
      pixels[y * SKETCH_W + x] = pixel(r + edge[0] * line, g + edge[1] * line, b + edge[2] * line)
    }
  }
}

/**
 * One car's light along its lane, with s counting cars: it comes up over rise, holds until from
 * and is gone at to. With 0.1 and 0.18 for these, an s of 0.14 gives a half.
 */
const carAt = (s: number, rise: number, from: number, to: number) =>
  unit(fract(s) / rise) * unit((to - fract(s)) / (to - from))

/** How much of a pixel a stripe covers, `away` from its middle. */
const stripe = (away: number, half: number, size: number) =>
  unit((half - Math.abs(away)) / size + 0.5) * unit((2 * half) / size)

export function groundBrush({ sheet: { pixels }, lens, st, inks }: Easel): Brush {
  return (y, from, to) => {
    const { depth, x0, z0, stepX, stepZ, pixelX, pixelZ } = levelRow(lens, 0, y)
    // Rows at or above the horizon stay transparent, and the sky is drawn behind them later.
    if (depth < 0 || depth > 4500) return
    const haze = fogAt(depth)
    const { ground, road, edge, traffic, trafficAcc, fog } = inks
    const onRoad = (light: Vec3, amount: number, power: number) =>
      pixel(
        lerp(lerp(road[0], light[0] * power, amount), fog[0], haze),
        lerp(lerp(road[1], light[1] * power, amount), fog[1], haze),
        lerp(lerp(road[2], light[2] * power, amount), fog[2], haze),
      )
    pixels.fill(onRoad(ground, 1, 1), y * SKETCH_W + from, y * SKETCH_W + to)
    if (st.solidR <= 0) return

    const empty = onRoad(road, 0, 1)
    for (let column = from; column < to; column++) {
      const x = x0 + column * stepX
      const z = z0 + column * stepZ
      if (Math.abs(x) > EXT || Math.abs(z) > EXT) continue
      const laneX = ((x + EXT) / CELL + 0.5) | 0
      const laneZ = ((z + EXT) / CELL + 0.5) | 0
      const offX = x + EXT - laneX * CELL
      const offZ = z + EXT - laneZ * CELL
      let car = 0
      let isAccent = false
      let dash = 0
      if (Math.abs(x) < CELL) {
        const lane = Math.sign(x) * (Math.abs(x) < 6 ? 3 : 9)
        // The sign of x sends the two sides in opposite directions. The whole part of s is the
        // number of a car and travels with it, so its accent does not change on the way.
        const s = 0.035 * z + Math.sign(x) * 1.6 * st.phase + 0.31 * lane
        car = stripe(x - lane, 0.275, pixelX) * carAt(s, 0.03, 0.1, 0.18)
        isAccent = car > 0 && hash1(Math.floor(s) + lane) >= 0.7
        dash = fract(0.05 * z) < 0.5 ? 0 : 0.25 * stripe(x, 0.175, pixelX)
      } else if (Math.abs(offX) < 1.7) {
        const s = 0.045 * z + Math.sign(offX) * 1.3 * st.phase + 9 * hash1(7.1 * laneX + Math.sign(offX))
        car = stripe(Math.abs(offX) - 0.8, 0.22, pixelX) * carAt(s, 0.04, 0.07, 0.13)
        isAccent = car > 0 && hash1(Math.floor(s) + 13 * laneX) >= 0.82
      } else if (Math.abs(offZ) < 1.7) {
        const s = 0.045 * x + Math.sign(offZ) * 1.1 * st.phase + 9 * hash1(3.7 * laneZ + Math.sign(offZ))
        car = stripe(Math.abs(offZ) - 0.8, 0.22, pixelZ) * carAt(s, 0.04, 0.07, 0.13)
      } else continue

      const at = y * SKETCH_W + column
      if (car > 0) pixels[at] = onRoad(isAccent ? trafficAcc : traffic, car * st.traffic, 1 + 0.5 * st.pulse)
      else pixels[at] = dash > 0 ? onRoad(edge, dash, 1) : empty
    }
  }
}
