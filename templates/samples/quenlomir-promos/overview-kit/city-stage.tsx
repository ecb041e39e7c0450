// Draws a state of the city with three.js: one mesh for all buildings, and a bloom from two small copies of the frame.
import { clamp } from "@quenlomir/scene"
import * as THREE from "three"
import {
  type CityState,
  FACES,
  FOG_DENSITY,
  hexRGB,
  layout,
  MOON_SIZE,
  moonColor,
  moonPlace,
  PAPERP,
  starPlaces,
} from "./city-model.tsx"
import { BLD_FRAG, BLD_VERT, GLOW_VERT, GND_FRAG, GND_VERT, MOON_FRAG } from "./city-shaders.tsx"
import { H, LIME, PAPER, W } from "./clock.tsx"

/**
 * The digits are tagged as sRGB, so three.js converts them to its working colour space; without
 * the tag it would take them as already linear.
 */
export const setColor = (color: THREE.Color, hex: string) => color.setRGB(...hexRGB(hex), THREE.SRGBColorSpace)

/**
 * Joins the boxes of `layout()` into one indexed geometry, so the city is a single draw. Faces do
 * not share corners, because a shared vertex could hold just one normal.
 */
export function cityGeometry(): THREE.BufferGeometry {
  const values: Record<string, number[]> = { position: [], normal: [], aLocal: [], aSize: [], aInfo: [] }
  const indices: number[] = []
  for (const { x, z, w, d, h, id, dist, bias } of layout()) {
    for (const { normal, corners } of FACES) {
      // Read before the pushes below: `position` holds three numbers a vertex, so after one face
      // its 12 numbers give 4, and the second face gets the triangles 4, 5, 6 and 4, 6, 7.
      const first = values.position.length / 3
      indices.push(first, first + 1, first + 2, first, first + 2, first + 3)
      for (const corner of corners) {
        values.position.push(x + corner[0] * w, corner[1] * h, z + corner[2] * d)
        values.normal.push(...normal)
        values.aLocal.push(...corner)
        values.aSize.push(w, h, d)
        values.aInfo.push(id, dist, bias, 0)
      }
    }
  }
  const geometry = new THREE.BufferGeometry().setIndex(indices)
  for (const [name, list] of Object.entries(values)) {
    geometry.setAttribute(name, new THREE.Float32BufferAttribute(list, name === "aInfo" ? 4 : 3))
  }
  return geometry
}

/** Every uniform of the three materials; a text is a colour. */
function uniformsOf(st: CityState) {
  const { pal } = st
  const both = { uReveal: st.reveal, uSolidR: st.solidR, uPulse: st.pulse, uFogD: FOG_DENSITY, uFog: pal.fog }
  const windows = { uBeat: st.beat, uLit: st.lit, uWave: st.wave, uFlicker: st.flicker, uExposure: st.exposure }
  // `slice(0, 7)` keeps the # and six digits and drops what follows, such as an alpha pair.
  const panes = { uWin: pal.win, uWinAcc: pal.winAcc, uWinOff: pal.winOff.slice(0, 7) }
  const walls = { uWallTop: pal.wallTop, uWallBot: pal.wallBot, uRoof: pal.roof, uEdge: pal.edge }
  const cars = { uPhase: st.phase, uTrafficOn: st.traffic, uTraffic: pal.traffic, uTrafficAcc: pal.trafficAcc }
  // The moon's alpha is full from a third on: `st.moon` at 0.2 gives 0.6, and at 0.5 it is clamped
  // to 1.
  return {
    bld: { ...both, ...windows, ...panes, ...walls, uScan: st.scan, uScanC: LIME },
    gnd: { ...both, ...cars, uGround: pal.ground, uRoad: pal.road, uLine: pal.edge, uScanC: LIME },
    moon: { uColor: moonColor(pal), uAlpha: clamp(3 * st.moon) },
  }
}

/**
 * Creates a uniform at its first value and afterwards rewrites it in place. A name has to keep its
 * kind: a text sent to one that began as a number would reach `setColor` without a colour object.
 */
function setUniforms({ uniforms }: THREE.ShaderMaterial, values: Record<string, number | string>) {
  for (const [name, value] of Object.entries(values)) {
    uniforms[name] ??= { value: typeof value === "string" ? new THREE.Color() : 0 }
    if (typeof value === "string") setColor(uniforms[name].value, value)
    else uniforms[name].value = value
  }
}

export const canvasOf = (width: number, height: number) =>
  Object.assign(document.createElement("canvas"), { width, height })

function makeStage(canvas: HTMLCanvasElement) {
  // `preserveDrawingBuffer` keeps the pixels after the page has shown them, so the canvas can
  // still be copied or captured later.
  const renderer = new THREE.WebGLRenderer({
    canvas,
    antialias: true,
    alpha: true,
    preserveDrawingBuffer: true,
    powerPreference: "high-performance",
  })
  // Cleared to transparent, so the gradient that `CityView` lays behind the canvas shows as the
  // sky.
  renderer.setClearColor(0x000000, 0)
  renderer.setPixelRatio(1)
  renderer.setSize(W, H, false)

  const seeThrough = { transparent: true, depthWrite: false }
  const bld = new THREE.ShaderMaterial({ vertexShader: BLD_VERT, fragmentShader: BLD_FRAG, transparent: true })
  const gnd = new THREE.ShaderMaterial({ vertexShader: GND_VERT, fragmentShader: GND_FRAG })
  const moonMat = new THREE.ShaderMaterial({ vertexShader: GLOW_VERT, fragmentShader: MOON_FRAG, ...seeThrough })
  const starMat = new THREE.PointsMaterial({ color: PAPER, size: 2.2, sizeAttenuation: false, ...seeThrough })

  const sky = new THREE.BufferGeometry()
  sky.setAttribute("position", new THREE.Float32BufferAttribute(starPlaces().flat(), 3))
  const stars = new THREE.Points(sky, starMat)
  const moon = new THREE.Mesh(new THREE.PlaneGeometry(1, 1), moonMat)
  const ground = new THREE.Mesh(new THREE.PlaneGeometry(9000, 9000).rotateX(-Math.PI / 2), gnd)
  const city = new THREE.Mesh(cityGeometry(), bld)
  // three.js draws the opaque ground first, then the transparent objects by this order: stars,
  // moon, and the city at 0. The buildings thus blend over the lights behind them.
  stars.renderOrder = -2
  moon.renderOrder = -1
  moon.scale.setScalar(MOON_SIZE)
  ground.frustumCulled = false
  city.frustumCulled = false

  const scene = new THREE.Scene().add(stars, moon, ground, city)
  const camera = new THREE.PerspectiveCamera(42, W / H, 1, 9000)
  const [small, tiny] = [4, 10].map(part => canvasOf(W / part, H / part))
  return { renderer, scene, camera, bld, gnd, moon, moonMat, stars, starMat, small, tiny }
}

export type Stage = ReturnType<typeof makeStage>

/**
 * Keyed by canvas, so later frames reuse the renderer and geometry, and a stage can be collected
 * together with its canvas.
 */
const stages = new WeakMap<HTMLCanvasElement, Stage>()

export function stage(canvas: HTMLCanvasElement): Stage {
  if (!stages.has(canvas)) stages.set(canvas, makeStage(canvas))
  return stages.get(canvas)!
}

export function drawCity(canvas: HTMLCanvasElement | null, bloomCanvas: HTMLCanvasElement | null, st: CityState) {
  if (!canvas) return
  const { renderer, scene, camera, bld, gnd, moon, moonMat, starMat, small, tiny } = stage(canvas)
  const uniforms = uniformsOf(st)
  setUniforms(bld, uniforms.bld)
  setUniforms(gnd, uniforms.gnd)
  setUniforms(moonMat, uniforms.moon)
  camera.fov = st.cam.fov
  // A new `fov` has no effect until the matrix is computed again.
  camera.updateProjectionMatrix()
  camera.position.set(...st.cam.pos)
  camera.lookAt(...st.cam.look)
  moon.position.set(...moonPlace(st.moon))
  // Copied after `lookAt`, so the flat moon lies parallel to the picture in this frame's view and
  // not the last one's.
  moon.quaternion.copy(camera.quaternion)
  starMat.opacity = 0.75 * st.pal.stars
  renderer.render(scene, camera)

  const bloom = bloomCanvas?.getContext("2d")
  if (!bloom) return
  // Compared by identity: a copy of `PAPERP` would get the full bloom. On paper the two opacities
  // fall to 0.1125 and 0.0825.
  const strength = st.pal === PAPERP ? 0.15 : 1
  // The two copies are joined while they are small: enlarging is what takes the time.
  const joined = blurInto(small, canvas, 2, 0.75 * strength)
  // Lays the 192 by 108 copy, enlarged, over the 480 by 270 one. Its 3 pixels of blur span about
  // 30 of the film's, against 8 for the other.
  joined.drawImage(blurInto(tiny, canvas, 3, 0.55 * strength).canvas, 0, 0, small.width, small.height)
  bloom.clearRect(0, 0, W, H)
  bloom.imageSmoothingQuality = "high"
  bloom.drawImage(small, 0, 0, W, H)
}

export function blurInto(copy: HTMLCanvasElement, frame: HTMLCanvasElement, pixels: number, opacity: number) {
  const context = copy.getContext("2d")!
  context.clearRect(0, 0, copy.width, copy.height)
  // Filter and opacity are undone before the context is returned, or they would also apply to what
  // `drawCity` draws into it next.
  context.save()
  context.filter = `blur(${pixels}px)`
  context.globalAlpha = opacity
  context.drawImage(frame, 0, 0, copy.width, copy.height)
  context.restore()
  return context
}
