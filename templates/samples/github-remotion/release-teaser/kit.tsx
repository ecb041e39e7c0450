// The film's clock and curve, its ring, and how its letters come into focus. Everything is timed in picture frames, those
// of a 59.94 fps animation, and laid out on a canvas of 960 × 540.
import { clamp, type SceneInput, useCanvas } from "@quenlomir/scene"

export const PICTURE_FPS = 60000 / 1001
/** The film's cuts in picture frames; build.mjs has the same table. */
export const CUTS = [0, 104, 208, 326, 446, 610, 960]

export const lerp = (a: number, b: number, t: number) => a + (b - a) * t

// cubic-bezier(0.5, 0, 0.2, 1), the one curve of all motion

const bezier = (a: number, b: number, u: number) => 3 * a * u * (1 - u) ** 2 + 3 * b * u ** 2 * (1 - u) + u ** 3

export function curve(x: number): number {
  let [low, high] = [0, 1]
  for (let step = 0; step < 24; step++) {
    const middle = (low + high) / 2
    if (bezier(0.5, 0.2, middle) < x) low = middle
    else high = middle
  }
  return bezier(0, 1, (low + high) / 2)
}

export const progress = (f: number, from: number, to: number) => clamp((f - from) / (to - from))
export const ease = (f: number, from: number, to: number) => curve(progress(f, from, to))

// Vectors: x to the right, y downwards, z towards the viewer

export type Vector = readonly [x: number, y: number, z: number]

export const dot = (a: Vector, b: Vector) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]

export function unit(v: Vector): Vector {
  const length = Math.hypot(...v) || 1
  return [v[0] / length, v[1] / length, v[2] / length]
}

export function normalOf([a, b, c]: readonly Vector[]): Vector {
  const [u, v] = [b, c].map(to => [to[0] - a[0], to[1] - a[1], to[2] - a[2]])
  return unit([u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]])
}

export function meanOf(vectors: readonly Vector[]): Vector {
  const mean = (axis: 0 | 1 | 2) => vectors.reduce((sum, v) => sum + v[axis], 0) / vectors.length
  return [mean(0), mean(1), mean(2)]
}

/** Turned about x, then y, then z, each by the right-hand rule. */
export function rotate([x, y, z]: Vector, rx: number, ry: number, rz: number): Vector {
  const [y1, z1] = [y * Math.cos(rx) - z * Math.sin(rx), y * Math.sin(rx) + z * Math.cos(rx)]
  const [x2, z2] = [x * Math.cos(ry) + z1 * Math.sin(ry), z1 * Math.cos(ry) - x * Math.sin(ry)]
  return [x2 * Math.cos(rz) - y1 * Math.sin(rz), x2 * Math.sin(rz) + y1 * Math.cos(rz), z2]
}

/** The same turn for many vectors, without their sines. */
export function rotator(rx: number, ry: number, rz: number): (v: Vector) => Vector {
  const axes: Vector[] = [
    [1, 0, 0],
    [0, 1, 0],
    [0, 0, 1],
  ]
  const [i, j, k] = axes.map(axis => rotate(axis, rx, ry, rz))
  return ([x, y, z]) => [i[0] * x + j[0] * y + k[0] * z, i[1] * x + j[1] * y + k[1] * z, i[2] * x + j[2] * y + k[2] * z]
}

// The ring: a band of 320°, whose eight corners are cut

export type Face = {
  vertices: readonly Vector[]
  normal: Vector
  centre: Vector
  bevel: boolean
  /** The normals on the face's first and second section, for shading that is round. */
  edges?: readonly [Vector, Vector]
}

const RADIAN = Math.PI / 180

const PROFILE = [
  [144, 32],
  [210, 32],
  [220, 22],
  [220, -22],
  [210, -32],
  [144, -32],
  [134, -22],
  [134, 22],
]

export function createRing(count: number): Face[] {
  const section = (i: number): Vector[] => {
    const angle = (-18 + (i * 320) / count) * RADIAN
    return PROFILE.map(([radius, height]) => [radius * Math.cos(angle), radius * Math.sin(angle), height])
  }
  const face = (vertices: readonly Vector[], bevel = false): Face => {
    return { vertices, normal: normalOf(vertices), centre: meanOf(vertices), bevel }
  }
  const half = (160 / count) * RADIAN
  const sides = Array.from({ length: count }, (_, i) => {
    const [here, next] = [section(i), section(i + 1)]
    return PROFILE.map((_, j) => {
      const k = (j + 1) % PROFILE.length
      const side = face([here[j], here[k], next[k], next[j]], j % 2 === 1)
      return { ...side, edges: [rotate(side.normal, 0, 0, -half), rotate(side.normal, 0, 0, half)] as const }
    })
  })
  return [...sides.flat(), face(section(0).reverse()), face(section(count))]
}

const RING = /* @__PURE__ */ createRing(96)

/** Where the ring is, and how it is turned and lit, at a picture frame of the film. */
export function ringPose(frame: number) {
  const f = clamp(frame, 0, 959)
  const travel = progress(f, 0, 610)
  const R = ease(f, 602, 702)
  return {
    x: 480 + (1 - R) * (18 - 26 * travel),
    y: (-200 + 100 * travel) * (1 - R) + 270 * R,
    scale: (2.78 - 0.32 * travel) * (1 - R) + 1.08 * R,
    rx: (0.4 - 0.1 * travel) * (1 - R) + 0.14 * R,
    ry: (-0.55 + 0.12 * travel) * (1 - R) - 0.16 * R,
    rz: (-0.42 + 0.22 * travel) * (1 - R) - 0.13 * R,
    lightAngle: -0.8 + (1.1 * f) / 960,
    opacity: ease(f, 0, 48) * (1 - ease(f, 858, 946)),
  }
}

/** The eye is 1100 in front of the canvas. */
export function project(v: Vector, scale: number, x: number, y: number): readonly [x: number, y: number] {
  const p = 1100 / Math.max(300, 1100 - v[2] * scale)
  return [x + v[0] * scale * p, y + v[1] * scale * p]
}

export const rgb = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

type RingProps = { f: number; accent: string; surface: string; intensity: number }

/** What a face looks like whose normal is n: a dark body, the accent's light, and a neutral highlight. */
export function shader({ f, accent, surface, intensity }: RingProps) {
  const { lightAngle, opacity } = ringPose(f)
  const [A, S] = [rgb(accent), rgb(surface)]
  const key = unit([0.95 * Math.cos(lightAngle), 0.6, 0.3])
  const rim = unit([-0.8, -0.5, 0.18])
  const between = unit([key[0], key[1], key[2] + 1])
  const k = intensity * opacity
  return (n: Vector, bevel: boolean) => {
    const light = 0.36 * Math.max(0, dot(n, key)) ** 3 + 0.16 * Math.max(0, dot(n, rim)) ** 6
    const highlight = 0.68 * 180 * Math.max(0, dot(n, between)) ** (bevel ? 26 : 48)
    const channels = S.map((body, c) => Math.round(Math.min(255, 0.19 * body + k * (A[c] * light + highlight))))
    return `rgb(${channels.join()})`
  }
}

function drawRing(context: CanvasRenderingContext2D, props: RingProps): void {
  const { x, y, scale, rx, ry, rz } = ringPose(props.f)
  const turn = rotator(rx, ry, rz)
  const shade = shader(props)
  context.setTransform(1, 0, 0, 1, 0, 0)
  context.clearRect(0, 0, 1920, 1080)
  context.scale(2, 2)
  context.lineWidth = 0.45
  const turned = RING.map(face => ({ face, centre: turn(face.centre), normal: turn(face.normal) }))
  turned.sort((a, b) => a.centre[2] - b.centre[2])
  for (const { face, centre, normal } of turned) {
    const toEye = unit([-centre[0], -centre[1], 1100 / scale - centre[2]])
    if (dot(normal, toEye) <= 0) continue
    const points = face.vertices.map(vertex => project(turn(vertex), scale, x, y))
    let paint: string | CanvasGradient = shade(normal, face.bevel)
    if (face.edges) {
      const [a, b, c, d] = points
      paint = context.createLinearGradient((a[0] + b[0]) / 2, (a[1] + b[1]) / 2, (c[0] + d[0]) / 2, (c[1] + d[1]) / 2)
      for (const [at, edge] of face.edges.entries()) paint.addColorStop(at, shade(turn(edge), face.bevel))
    }
    context.beginPath()
    for (const point of points) context.lineTo(...point)
    context.closePath()
    context.fillStyle = context.strokeStyle = paint
    context.fill()
    // Closes the hairlines between neighbours.
    context.stroke()
  }
}

export function Ring(props: RingProps) {
  const ref = useCanvas(props.f, context => drawRing(context, props))
  const place = { position: "absolute", left: 0, top: 0, width: 960, height: 540 } as const
  return <canvas ref={ref} width={1920} height={1080} style={{ ...place, opacity: ringPose(props.f).opacity }} />
}

// Letters

/** As a reader counts them: a letter with its marks is one. */
export const graphemes = (text: string) =>
  Array.from(new Intl.Segmenter(undefined, { granularity: "grapheme" }).segment(text), ({ segment }) => segment)

/** A line's estimated width in font sizes. */
export function units(line: string): number {
  return graphemes(line).reduce((sum, letter) => {
    if (/\s/.test(letter)) return sum + 0.3
    if ("ilI.,'!|".includes(letter)) return sum + 0.29
    if ("MW@%".includes(letter)) return sum + 0.98
    return sum + (letter.codePointAt(0)! > 0x24f ? 1.02 : 0.63)
  }, 0)
}

/** The size at which a text of one or more lines has room. */
export function fitText(text: string, max = 48, width = 808): number {
  const lines = text.split("\n")
  return Math.min(max, width / Math.max(1, ...lines.map(units)), 220 / (1.15 * Math.max(1, lines.length)))
}

/** Letter i of n comes into focus from the middle of its line outwards, and goes from the ends inwards. */
export function charState(f: number, end: number, i: number, n: number) {
  const middle = (n - 1) / 2
  const d = middle > 0 ? Math.abs(i - middle) / middle : 0
  const enter = ease(f, 7 * d, 7 * d + 18)
  const exit = ease(f, end - 16 - 5 * d, end - 1 - 5 * d)
  return { opacity: enter * (1 - exit), blur: 5 * (1 - enter) + 3 * exit, y: 2 * (1 - enter) - 1.5 * exit }
}

/** What a scene needs of its params: each may be missing or of another kind. */
export function shotOf({ params, frame, fps }: Pick<SceneInput, "params" | "frame" | "fps">) {
  const shot = clamp(Math.round(Number(params.shot) || 0), 0, CUTS.length - 2)
  const light = Number(params.lightIntensity ?? 1)
  const f = (((Number(params.f0) || 0) + frame) / fps) * PICTURE_FPS
  const intensity = Number.isFinite(light) ? clamp(light, 0, 2) : 1
  return { shot, f, local: f - CUTS[shot], length: CUTS[shot + 1] - CUTS[shot], intensity }
}

export function palette(theme: SceneInput["theme"] | undefined) {
  const themed = (color: string | undefined, fallback: string) =>
    color && /^#[0-9a-f]{6}$/i.test(color) ? color : fallback
  return {
    background: themed(theme?.background, "#050709"),
    text: themed(theme?.text, "#F2F5F7"),
    muted: themed(theme?.muted, "#A4ADB5"),
    accent: themed(theme?.accent, "#9BC8DD"),
    surface: "#151C22",
  }
}
