// Draws the dots with three.js: each a solid disc with a soft light around it. On z = 0 a unit is a pixel of the frame.
import * as THREE from "three"
import { type RGB, win } from "./clock.tsx"
import type { PartArgs } from "./cut.tsx"
import { field1, N2, N3, type Particle, particle1, T1 } from "./particles.tsx"

/** Far enough for the sphere in the preview, beside the middle of the frame, to look round. */
const DISTANCE = 1800
/** How many times wider the light is than its dot. */
const HALO = 3

/**
 * A dot at z = 0 keeps its size in pixels, and one nearer the camera grows: at z = 900, half the
 * distance, it is twice as large. SPREAD comes from the material's defines.
 */
const VERTEX = `
attribute float aAccent, aAlpha, aSize;
uniform vec3 uFg, uAccent;
varying vec4 vColor;
void main() {
  vec4 place = modelViewMatrix * vec4(position, 1.0);
  gl_Position = projectionMatrix * place;
  gl_PointSize = aSize * SPREAD * ${DISTANCE}.0 / -place.z;
  vColor = vec4(mix(uFg, uAccent, aAccent), aAlpha);
}`
/**
 * SHAPE is an expression put in by pointMaterial; it may use away, which is 0 in the middle of the
 * point and 1 at its rim. The colour is converted before it is multiplied by alpha, as the
 * blending expects premultiplied colour.
 */
const FRAGMENT = `
uniform float uHalo;
varying vec4 vColor;
void main() {
  float away = 2.0 * length(gl_PointCoord - 0.5);
  float alpha = vColor.a * SHAPE;
  if (alpha < 0.004) discard;
  gl_FragColor = vec4(vColor.rgb, 1.0);
  #include <colorspace_fragment>
  gl_FragColor *= alpha;
}`

/**
 * toFixed keeps the decimal point, so that 3 reaches the shader as the float 3.0.
 */
function pointMaterial(spread: number, shape: string, blending: THREE.Blending) {
  return new THREE.ShaderMaterial({
    vertexShader: VERTEX,
    fragmentShader: FRAGMENT,
    defines: { SPREAD: spread.toFixed(1), SHAPE: shape },
    uniforms: { uFg: { value: new THREE.Color() }, uAccent: { value: new THREE.Color() }, uHalo: { value: 0 } },
    transparent: true,
    premultipliedAlpha: true,
    depthTest: false,
    depthWrite: false,
    blending,
  })
}

/**
 * Runs once for each canvas, so W and H stay as they were at the first call.
 */
function makeStage(canvas: HTMLCanvasElement, W: number, H: number) {
  const renderer = new THREE.WebGLRenderer({ canvas, alpha: true, preserveDrawingBuffer: true })
  renderer.setPixelRatio(1)
  renderer.setSize(W, H, false)
  renderer.setClearColor(0x000000, 0)

  const geometry = new THREE.BufferGeometry()
  // Room for the largest count from the start; later frames only refill the arrays and change the
  // range that is drawn.
  for (const [name, size] of Object.entries({ position: 3, aAccent: 1, aAlpha: 1, aSize: 1 })) {
    geometry.setAttribute(name, new THREE.BufferAttribute(new Float32Array(size * N3), size))
  }
  const core = pointMaterial(1, "smoothstep(1.0, 0.3, away)", THREE.NormalBlending)
  const halo = pointMaterial(HALO, "0.14 * uHalo * pow(max(0.0, 1.0 - away), 2.0)", THREE.AdditiveBlending)
  // Both layers share one geometry. There is no depth test, so the order counts: light first,
  // discs over it.
  const points = [halo, core].map(material => new THREE.Points(geometry, material))
  // The bounds three.js would cull by are not recomputed when the dots move.
  for (const one of points) one.frustumCulled = false
  // The angle at which H exactly fills the view at z = 0, about 33.4 degrees for 1080.
  const camera = new THREE.PerspectiveCamera((2 * Math.atan(H / 2 / DISTANCE) * 180) / Math.PI, W / H, 10, 2 * DISTANCE)
  camera.position.z = DISTANCE
  return { renderer, scene: new THREE.Scene().add(...points), camera, geometry, core, halo }
}

/**
 * One renderer for each canvas, kept only as long as the canvas itself.
 */
const stages = new WeakMap<HTMLCanvasElement, ReturnType<typeof makeStage>>()

function stage(canvas: HTMLCanvasElement, W: number, H: number) {
  if (!stages.has(canvas)) stages.set(canvas, makeStage(canvas, W, H))
  return stages.get(canvas)!
}

const setColor = (color: THREE.Color, [r, g, b]: RGB) => color.setRGB(r / 255, g / 255, b / 255, THREE.SRGBColorSpace)

/**
 * Scratch space that particle1 fills anew for each dot, so its values are copied out at once.
 */
const one: Particle = [0, 0, 0, 0, 0, 0]

export function drawDots(canvas: HTMLCanvasElement | null, { g, W, H, pal }: PartArgs) {
  if (!canvas) return
  const { renderer, scene, camera, geometry, core, halo } = stage(canvas, W, H)
  const { position, aAccent, aAlpha, aSize } = geometry.attributes
  const fade = 1 - win(g, T1.end - 0.25, 0.25)
  const context = { g, W, H, field: field1() }
  // Those that are still hidden cost nothing.
  const count = g < T1.run ? 0 : g < T1.expand ? N2 : N3
  // With no dots the render below still runs and clears the canvas.
  scene.visible = count > 0
  geometry.setDrawRange(0, count)
  for (let i = 0; i < count; i++) {
    particle1(i, context, one)
    position.array[3 * i] = one[0]
    position.array[3 * i + 1] = one[1]
    position.array[3 * i + 2] = one[2]
    aAccent.array[i] = one[3]
    aAlpha.array[i] = one[4] * fade
    aSize.array[i] = one[5]
  }
  // three.js uploads a changed array only when it is flagged.
  for (const attribute of [position, aAccent, aAlpha, aSize]) attribute.needsUpdate = true
  for (const { uniforms } of [core, halo]) {
    setColor(uniforms.uFg.value, pal.text)
    setColor(uniforms.uAccent.value, pal.accent)
    uniforms.uHalo.value = g < T1.lift ? 0.5 : 1
  }
  renderer.render(scene, camera)
}
