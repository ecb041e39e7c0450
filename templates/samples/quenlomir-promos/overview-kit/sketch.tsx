// A whole frame of the sketched city: buildings and ground as pixels, then wireframe, moon, stars and bloom.
import {
  type Bld,
  CELL,
  type CityState,
  EXT,
  FACES,
  layout,
  MOON_SIZE,
  moonColor,
  moonPlace,
  PAPERP,
  starPlaces,
  type Vec3,
} from "./city-model.tsx"
import { blurInto, canvasOf } from "./city-stage.tsx"
import { LIME, PAPER, rgba } from "./clock.tsx"
import { type Easel, groundBrush, inksOf, roofBrush, wallBrush } from "./sketch-brushes.tsx"
import {
  type Lens,
  lensOf,
  linear,
  paintFace,
  paintRow,
  type Seen,
  SKETCH_H,
  SKETCH_W,
  screenX,
  screenY,
  seen,
  toned,
  unit,
} from "./sketch-lens.tsx"

function makePad() {
  const image = new ImageData(SKETCH_W, SKETCH_H)
  // The sheet's pixels look into the image's own bytes, so what the brushes write is in the image
  // without a copy. The packed colours come out as red, green, blue, alpha on a little-endian
  // machine.
  const sheet = { pixels: new Int32Array(image.data.buffer), painted: new Uint16Array(SKETCH_W * SKETCH_H) }
  return { image, sheet, glow: canvasOf(SKETCH_W / 4, SKETCH_H / 4), stars: starPlaces() }
}

/**
 * One pad serves every canvas; a frame is finished within one call and wipes the sheet first, so
 * no pixels carry over.
 */
let pad: ReturnType<typeof makePad> | undefined

export function sketchCity(canvas: HTMLCanvasElement | null, st: CityState, corner: number) {
  const context = canvas?.getContext("2d")
  if (!canvas || !context) return
  pad ??= makePad()
  const { image, sheet, glow, stars } = pad
  const lens = lensOf(st.cam)
  const easel = { sheet, lens, st, inks: inksOf(st) }
  const standing = layout().filter(bld => bld.dist <= st.reveal && isInView(lens, bld))
  // The solid radius has to be 1/14 past a building: at dist 0.5 it turns solid beyond about
  // 0.571. Until then it counts as wired, so no building is in both lists.
  const isSolid = (bld: Bld) => (st.solidR - bld.dist) * 7 > 0.5

  sheet.pixels.fill(0)
  sheet.painted.fill(0)
  paintSolids(easel, standing.filter(isSolid))
  // Replaces the canvas, alpha included, so it has to come before all drawing; open sky stays
  // transparent for destination-over to fill.
  context.putImageData(image, 0, 0)
  context.save()
  if (st.solidR < 1.45) {
    const wired = standing.filter(bld => !isSolid(bld))
    drawWireframe(context, easel, wired)
  }
  context.globalCompositeOperation = "destination-over"
  drawSky(context, easel, stars)
  // The bloom is a blur of the canvas itself, hence after the sky. The palette is compared by
  // identity: a copy of PAPERP would get the bloom.
  if (st.pal !== PAPERP) {
    context.globalCompositeOperation = "screen"
    context.drawImage(blurInto(glow, canvas, 1.6, 0.89).canvas, 0, 0, SKETCH_W, SKETCH_H)
  }
  if (corner > 0) cutCorners(context, corner)
  context.restore()
}

function cutCorners(context: CanvasRenderingContext2D, radius: number) {
  context.globalCompositeOperation = "destination-out"
  context.fillStyle = "black"
  context.beginPath()
  context.rect(0, 0, SKETCH_W, SKETCH_H)
  context.roundRect(0, 0, SKETCH_W, SKETCH_H, radius)
  // By even-odd, the rect and the rounded rect in one path leave just the corners between them to
  // erase.
  context.fill("evenodd")
}

function isInView(lens: Lens, { x, z, h }: Bld): boolean {
  const reach = CELL * lens.focal
  const foot = seen(lens, x, 0, z)
  const top = seen(lens, x, h, z)
  // Both sides are multiplied by the depth, which avoids dividing by one near zero. The margin,
  // reach, allows one CELL sideways at any depth.
  const isBeside = (point: Seen, side: number) => side * point.x > (point.depth * SKETCH_W) / 2 + reach
  return !(isBeside(foot, 1) && isBeside(top, 1)) && !(isBeside(foot, -1) && isBeside(top, -1))
}

/** The faces that are turned to the camera. */
function facesOf({ pos }: Lens, { x, z, w, d, h }: Bld) {
  return FACES.filter(({ normal }) =>
    normal[1] ? pos[1] > h : normal[0] ? normal[0] * (pos[0] - x) > w / 2 : normal[2] * (pos[2] - z) > d / 2,
  )
}

const cornersOf = (lens: Lens, { x, z, w, d }: Bld, height: number, corners: Vec3[]) =>
  corners.map(corner => seen(lens, x + corner[0] * w, corner[1] * height, z + corner[2] * d))

function paintSolids(easel: Easel, solids: Bld[]) {
  const { sheet, lens } = easel
  // On a grid, nothing can hide a building that is fewer blocks away.
  const blocksTo = ({ x, z }: Bld) => Math.abs(x - lens.pos[0]) + Math.abs(z - lens.pos[2])
  // Near ones go first because paintRow leaves painted pixels alone; the ground comes after them
  // all and takes what is still open.
  for (const bld of solids.sort((a, b) => blocksTo(a) - blocksTo(b))) {
    for (const { normal, corners } of facesOf(lens, bld)) {
      const brush = normal[1] ? roofBrush(easel, bld) : wallBrush(easel, bld, normal)
      paintFace(sheet, cornersOf(lens, bld, bld.h, corners), brush)
    }
  }
  const ground = groundBrush(easel)
  for (let y = 0; y < SKETCH_H; y++) paintRow(sheet, y, 0, SKETCH_W, ground)
}

function strokeLines(context: CanvasRenderingContext2D, lines: Seen[][], light: Vec3, alpha: number) {
  context.beginPath()
  for (const line of lines) {
    // Dividing by a depth near or below zero would throw a point far off or mirror it, so such a
    // line is left out whole. The rest share one path, so crossings do not add up their alpha.
    if (line.some(({ depth }) => depth < 1)) continue
    context.moveTo(screenX(line[0]), screenY(line[0]))
    for (let i = 1; i < line.length; i++) context.lineTo(screenX(line[i]), screenY(line[i]))
  }
  context.strokeStyle = `rgba(${light.map(toned)},${alpha})`
  context.stroke()
}

function drawWireframe(context: CanvasRenderingContext2D, { lens, st, inks }: Easel, wired: Bld[]) {
  const radius = st.reveal * EXT
  const streets: Seen[][] = []
  for (let at = -EXT; at <= EXT; at += CELL) {
    if (Math.abs(at) >= radius) continue
    // Half the chord of the reveal circle: a radius of 5 and at = 3 give 4. The test above keeps
    // the root real.
    const half = Math.min(EXT, Math.sqrt(radius ** 2 - at ** 2))
    streets.push([seen(lens, at, 0, -half), seen(lens, at, 0, half)])
    streets.push([seen(lens, -half, 0, at), seen(lens, half, 0, at)])
  }
  strokeLines(context, streets, inks.edge, 0.1 * unit(1 - 4 * st.solidR))

  const walls: Seen[][] = []
  const roofs: Seen[][] = []
  const scanned: Seen[][] = []
  for (const bld of st.scan > 0 ? wired : []) {
    const isWhole = st.scan >= bld.h
    for (const { normal, corners } of facesOf(lens, bld)) {
      // With scan at 12, a building of 30 gets walls up to 12, their side c to d in lime and no
      // roof; one of 10 is whole and can show its roof.
      const [a, b, c, d] = cornersOf(lens, bld, Math.min(bld.h, st.scan), corners)
      if (!normal[1]) walls.push([d, a, b])
      if (!normal[1] && !isWhole) scanned.push([c, d])
      if (normal[1] && isWhole) roofs.push([a, b, c, d, a])
    }
  }
  strokeLines(context, walls, inks.edge, 0.19)
  strokeLines(context, roofs, inks.edge, 0.45)

  const ring = Array.from({ length: 97 }, (_, k) => (k / 48) * Math.PI)
  const rim = ring.map(angle => seen(lens, radius * Math.cos(angle), 0, radius * Math.sin(angle)))
  context.lineWidth = 2
  strokeLines(context, scanned, linear(LIME), 0.6)
  context.lineWidth = 5
  if (st.reveal <= 1.45) strokeLines(context, [rim], linear(LIME), 0.3)
}

function drawSky(context: CanvasRenderingContext2D, { lens, st }: Easel, stars: Vec3[]) {
  const moon = seen(lens, ...moonPlace(st.moon))
  if (st.moon > 0 && moon.depth > 1) {
    const [x, y, radius] = [screenX(moon), screenY(moon), ((MOON_SIZE / 2) * lens.focal) / moon.depth]
    const light = context.createRadialGradient(x, y, 0, x, y, radius)
    // The last factor falls from 1 at 0.7 to 0 at the rim, so the square filled below shows no
    // edge. Up to 0.15 the disc is full, since a gradient holds its first stop's colour before
    // that stop; by 0.162 the halo is down to about 0.43.
    const halo = (r: number) => (0.55 * Math.exp(-4 * r) + 0.18 * Math.exp(-1.6 * r)) * unit((1 - r) / 0.3)
    for (const r of [0.15, 0.162, 0.25, 0.35, 0.5, 0.7, 0.85, 1]) {
      light.addColorStop(r, `rgba(${linear(moonColor(st.pal))},${(r > 0.15 ? halo(r) : 1) * unit(3 * st.moon)})`)
    }
    context.fillStyle = light
    context.fillRect(x - radius, y - radius, 2 * radius, 2 * radius)
  }
  context.fillStyle = rgba(PAPER, 0.75 * st.pal.stars)
  for (const star of stars.map(place => seen(lens, ...place))) {
    // The depth test also drops stars behind the camera, which the division would mirror into
    // view.
    if (star.depth > 3000) context.fillRect(screenX(star), screenY(star), 1.1, 1.1)
  }
}
