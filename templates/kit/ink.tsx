// What the ink templates share: the brush's fonts, seals, and the canvas that everything is painted on.
import { clamp, type SceneInput, seeded } from "@quenlomir/scene"
import { isValidElement, type ReactNode } from "react"

/** How far a stretch that starts at `a` and lasts `d` seconds has come at t. */
export const seg = (t: number, a: number, d: number) => clamp((t - a) / d)

export const FONT =
  '"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", "Songti SC", "LXGW WenKai", serif, "Noto Serif CJK SC"'
export const SEAL_FONT =
  '"Weibei SC", "Kaiti SC", "STKaiti", "KaiTi", "Songti SC", "LXGW WenKai", serif, "Noto Serif CJK SC"'

/** Font size and places of the characters on a seal of 100 by 100, by their number. */
const SEAL_TEXT: { size: number; places: [x: number, y: number][] }[] = [
  { size: 60, places: [[0, 20]] },
  {
    size: 38,
    places: [
      [0, -8],
      [0, 34],
    ],
  },
  {
    size: 34,
    places: [
      [21, -6],
      [21, 34],
      [-21, -6],
      [-21, 34],
    ],
  },
]

/** Texts with letters side by side are set as words, not character by character. */
export const hasWords = (text: string) => /[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}]{2}/u.test(text)

const WIDTHS = new Map<string, number>()

/** In the brush's font; a guess where nothing can be measured. */
export function emsOf(text: string): number {
  if (!WIDTHS.has(text)) {
    const context = typeof OffscreenCanvas === "undefined" ? null : newLayer(1, 1)
    if (context) context.font = `700 100px ${FONT}`
    WIDTHS.set(text, context ? context.measureText(text).width / 100 : 0.62 * text.length)
  }
  return WIDTHS.get(text) as number
}

/** What stands on a seal of 100 by 100, and where. */
export function sealText(label: string) {
  if (!hasWords(label) && [...label].length <= 4) {
    const { size, places } = SEAL_TEXT[Math.min([...label].length, 3) - 1]
    return { size, pieces: [...label].map((text, i) => ({ text, x: places[i][0], y: places[i][1] })) }
  }
  const words = label.split(/\s+/)
  const size = Math.min(44, 68 / words.length, 74 / Math.max(...words.map(emsOf)))
  return {
    size,
    pieces: words.map((text, i) => ({ text, x: 0, y: size * (1.1 * (i - (words.length - 1) / 2) + 0.34) })),
  }
}

// Painting. The picture is written as SVG, which browsers without a graphics card draw too slowly for smooth play: it
// is painted on one canvas instead, and what no frame changes is painted once and kept.

type Props = Record<string, any>
type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D
export type Box = {
  x: number
  y: number
  width: number
  height: number
  /** Moved by whole pixels, which nobody sees in mist and which is much faster. */
  isSoft?: boolean
  /** Other in most frames, so that only the last one is kept, and painted at a third of its size. */
  isFluid?: boolean
}
/** A component that draws the same for the same texts and numbers, all of it within its box. */
type Still = ((props: any) => ReactNode) & { box: (props: any) => Box }
type Bitmap = { image: OffscreenCanvas; x: number; y: number; scale: number; isSoft?: boolean }

type Brush = {
  context: Context
  /** Where the picture's units lie on the canvas. */
  view: { left: number; top: number; scale: number }
  /** What shapes take over from the groups around them. */
  style: Props
  /** Gradients, filters and masks by their ids. */
  named: Map<string, Props>
  memory: Memory
}

type Memory = {
  look: string
  /** How many still pieces were painted. */
  count: number
  stills: Map<unknown, Map<string, Bitmap>>
  layers: Map<string, OffscreenCanvas>
  shifts: Map<string, Shifts>
}
const memories = new WeakMap<HTMLCanvasElement, Memory>()

export function still<P>(box: (props: P) => Box, draw: (props: P) => ReactNode) {
  return Object.assign(draw, { box })
}

type CanvasProps = {
  input: SceneInput
  /** The picture's own size. In frames of another shape it is cropped, or lies whole on the ground. */
  size: [width: number, height: number]
  isWhole?: boolean
  /** Colours: what was painted with others is painted anew. */
  look: string
  ground: ReactNode
  /** How much of the picture is seen on the ground. */
  shown: number
  /** What later frames will show: painted ahead, piece by piece. */
  next?: ReactNode
  children: ReactNode
}

export function Canvas({ input, size, isWhole, look, ground, shown, next, children }: CanvasProps) {
  const { width, height } = input
  const [W, H] = size
  const place = { position: "absolute", left: 0, top: 0, width, height } as const
  const fitted = (fit: string, node: ReactNode) => (
    <svg viewBox={`0 0 ${W} ${H}`} preserveAspectRatio={`xMidYMid ${fit}`} style={place}>
      {node}
    </svg>
  )
  if (typeof OffscreenCanvas === "undefined") {
    return (
      <>
        {fitted("slice", ground)}
        {fitted(
          isWhole ? "meet" : "slice",
          <svg width={W} height={H} opacity={shown}>
            {children}
          </svg>,
        )}
      </>
    )
  }

  const draw = (canvas: HTMLCanvasElement | null) => {
    const context = canvas?.getContext("2d")
    if (!canvas || !context) return
    const full = `${look} ${canvas.width} ${canvas.height}`
    const known = memories.get(canvas)
    const memory =
      known?.look === full ? known : { look: full, count: 0, stills: new Map(), layers: new Map(), shifts: new Map() }
    memories.set(canvas, memory)

    const brush = (ratio: number, opacity = 1): Brush => {
      const scale = ratio * (canvas.width / width)
      const view = { left: (canvas.width - W * scale) / 2, top: (canvas.height - H * scale) / 2, scale }
      context.setTransform(scale, 0, 0, scale, view.left, view.top)
      return { context, view, style: { opacity }, named: new Map(), memory }
    }
    const { count } = memory
    const cover = Math.max(width / W, height / H)
    const fit = isWhole ? Math.min(width / W, height / H) : cover
    context.globalCompositeOperation = "source-over"
    paint(brush(cover), ground)
    const picture = brush(fit)
    context.save()
    context.beginPath()
    context.rect(0, 0, W, H)
    context.clip()
    paint(picture, children)
    context.restore()
    if (shown < 1) paint(brush(cover, 1 - shown), ground)
    // One new piece is enough work for a frame.
    if (memory.count === count) prepare(brush(fit), next)
  }
  return (
    <canvas
      ref={draw}
      lang="zh-CN"
      width={Math.round(width * devicePixelRatio)}
      height={Math.round(height * devicePixelRatio)}
      style={place}
    />
  )
}

function paint(brush: Brush, node: ReactNode): void {
  if (Array.isArray(node)) for (const child of node) paint(brush, child)
  if (!isValidElement<Props>(node)) return
  const { type, props } = node
  if (isStill(type)) paintStill(brush, type, props)
  else if (typeof type === "function") paint(brush, (type as (props: Props) => ReactNode)(props))
  else if (props.id) brush.named.set(props.id, { type, ...props })
  else if (typeof type !== "string" || type === "defs") paint(brush, props.children)
  else if (props.mask) paintMasked(brush, props)
  else paintShape(brush, type, props)
}

const isStill = (type: unknown): type is Still => typeof type === "function" && "box" in type

/** Paints the first still piece that is missing, and tells whether there was one. */
function prepare(brush: Brush, node: ReactNode): boolean {
  if (Array.isArray(node)) return node.some(child => prepare(brush, child))
  if (!isValidElement<Props>(node)) return false
  const { type, props } = node
  if (isStill(type)) return !bitmapOf(brush, type, props).isKnown
  if (typeof type === "function") return prepare(brush, (type as (props: Props) => ReactNode)(props))
  if (props.id) brush.named.set(props.id, { type, ...props })
  return !props.id && prepare(brush, props.children)
}

function paintStill(brush: Brush, type: Still, props: Props) {
  const { context, style } = brush
  const { image, x, y, scale, isSoft } = bitmapOf(brush, type, props)
  const place = context
    .getTransform()
    .translate(x, y)
    .scale(1 / scale)
  const whole = (value: number) => (isSoft || Math.abs(value - Math.round(value)) < 0.01 ? Math.round(value) : value)
  const isUpright = Math.abs(place.a - 1) < 1e-4 && Math.abs(place.d - 1) < 1e-4 && !place.b
  context.save()
  if (isUpright) context.setTransform(1, 0, 0, 1, whole(place.e), whole(place.f))
  else {
    context.setTransform(place)
    // Only what shrinks needs more than its nearest pixels, which costs much.
    context.imageSmoothingQuality = Math.hypot(place.a, place.b) < 0.9 ? "medium" : "low"
  }
  context.globalAlpha = style.opacity ?? 1
  context.drawImage(image, 0, 0)
  context.restore()
}

function bitmapOf(brush: Brush, type: Still, props: Props): Bitmap & { isKnown: boolean } {
  const { memory, view } = brush
  const pieces = memory.stills.get(type) ?? new Map<string, Bitmap>()
  memory.stills.set(type, pieces)
  const key = Object.values(props)
    .filter(value => typeof value !== "object" && typeof value !== "function")
    .join()
  const known = pieces.get(key)
  if (known) return { ...known, isKnown: true }

  const box = type.box(props)
  const share = box.isFluid ? 1 / 3 : 1
  const [left, top, scale] = [view.left * share, view.top * share, view.scale * share]
  const x = Math.floor(left + box.x * scale)
  const y = Math.floor(top + box.y * scale)
  const right = Math.ceil(left + (box.x + box.width) * scale)
  const bottom = Math.ceil(top + (box.y + box.height) * scale)
  const context = newLayer(right - x, bottom - y)
  context.setTransform(scale, 0, 0, scale, left - x, top - y)
  paint({ ...brush, context, style: {} }, type(props))
  const bitmap = { image: context.canvas, x: (x - left) / scale, y: (y - top) / scale, scale, isSoft: box.isSoft }
  if (box.isFluid) pieces.clear()
  else memory.count++
  pieces.set(key, bitmap)
  return { ...bitmap, isKnown: false }
}

function newLayer(width: number, height: number, willReadFrequently = false) {
  const canvas = new OffscreenCanvas(Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height)))
  return canvas.getContext("2d", { willReadFrequently }) as OffscreenCanvasRenderingContext2D
}

/** An empty layer that frames have in common: a new one costs as much as its first painting. */
function layerOf({ layers }: Memory, name: string, width: number, height: number) {
  const known = layers.get(name)
  const [w, h] = [Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height))]
  const context = known?.width === w && known.height === h ? known.getContext("2d") : newLayer(w, h)
  const layer = context as OffscreenCanvasRenderingContext2D
  layers.set(name, layer.canvas)
  layer.resetTransform()
  layer.globalCompositeOperation = "source-over"
  layer.globalAlpha = 1
  layer.imageSmoothingEnabled = true
  layer.clearRect(0, 0, w, h)
  return layer
}

/** All masks are soft, so they are painted at a quarter of their size, smoothed to a half, and then only enlarged. */
function paintMasked(brush: Brush, props: Props) {
  const { context, memory, named, style } = brush
  const mask = named.get(nameIn(props.mask)) as Props
  const { a, d, e, f } = context.getTransform()
  const left = Math.max(0, Math.floor(e + a * mask.x))
  const top = Math.max(0, Math.floor(f + d * mask.y))
  const width = Math.min(context.canvas.width, Math.ceil(e + a * (mask.x + mask.width))) - left
  const height = Math.min(context.canvas.height, Math.ceil(f + d * (mask.y + mask.height))) - top
  if (width <= 0 || height <= 0) return
  const painted = (name: string, share: number, node: ReactNode, style: Props) => {
    const layer = layerOf(memory, name, width * share, height * share)
    layer.setTransform(a * share, 0, 0, d * share, (e - left) * share, (f - top) * share)
    paint({ ...brush, context: layer, style }, node)
    return layer
  }
  const picture = painted(mask.id, 1, props.children, style)
  const shape = painted(`${mask.id} shape`, 0.25, mask.children, {})
  // Taking away what lies outside is several times faster than keeping what lies inside.
  const outside = layerOf(memory, `${mask.id} outside`, width / 2, height / 2)
  outside.fillRect(0, 0, outside.canvas.width, outside.canvas.height)
  outside.globalCompositeOperation = "destination-out"
  outside.scale(2, 2)
  outside.drawImage(shape.canvas, 0, 0)
  picture.setTransform(2, 0, 0, 2, 0, 0)
  picture.globalAlpha = 1
  picture.globalCompositeOperation = "destination-out"
  picture.imageSmoothingEnabled = false
  picture.drawImage(outside.canvas, 0, 0)
  context.save()
  context.resetTransform()
  context.globalAlpha = 1
  context.drawImage(picture.canvas, left, top)
  context.restore()
}

const nameIn = (reference: string) => reference.slice(5, -1)

function paintShape(brush: Brush, type: string, props: Props) {
  const { context, style } = brush
  context.save()
  for (const [, name, list] of (props.transform ?? "").matchAll(/(\w+)\(([^)]+)\)/g)) {
    const [a, b = name === "scale" ? a : 0, c = 0] = list.split(/[ ,]+/).map(Number)
    if (name === "translate") context.translate(a, b)
    else if (name === "scale") context.scale(a, b)
    else {
      context.translate(b, c)
      context.rotate((a * Math.PI) / 180)
      context.translate(-b, -c)
    }
  }
  const opacity = (style.opacity ?? 1) * (props.opacity ?? 1)
  if (props.filter) {
    const inner = { ...brush, style: { ...style, opacity: 1 } }
    paintFiltered(inner, opacity, brush.named.get(nameIn(props.filter)) as Props, type, props)
  } else if (type === "g") paint({ ...brush, style: { ...style, ...props, opacity } }, props.children)
  else if (opacity > 0) paintOutline(brush, type, props, { ...style, ...props, opacity })
  context.restore()
}

function paintOutline({ context, named }: Brush, type: string, props: Props, style: Props) {
  const { fill = "#000000", stroke = "none", strokeWidth = 1 } = style
  context.globalAlpha = style.opacity
  context.lineWidth = strokeWidth
  context.lineCap = style.strokeLinecap ?? "butt"
  context.lineJoin = style.strokeLinejoin ?? "miter"
  context.strokeStyle = style.strokeOpacity ? withOpacity(stroke, style.strokeOpacity) : stroke
  if (type === "text") {
    const text = [props.children].flat().join("")
    const { x = 0, y = 0 } = props
    const { fontSize } = style
    context.font = `${style.fontStyle ?? ""} ${style.fontWeight ?? 400} ${fontSize}px ${style.fontFamily}`
    context.textAlign = style.textAnchor === "middle" ? "center" : style.textAnchor === "end" ? "right" : "left"
    context.letterSpacing = `${Number.parseFloat(style.letterSpacing ?? "0") * fontSize}px`
    if (stroke !== "none") context.strokeText(text, x, y)
    context.fillStyle = fill
    context.fillText(text, x, y)
    return
  }

  const { x, y, width, height } = boundsOf(type, props)
  const path = new Path2D(type === "path" ? props.d : "")
  if (type === "rect") path.roundRect(x, y, width, height, props.rx ?? 0)
  else if (type !== "path") path.ellipse(x + width / 2, y + height / 2, width / 2, height / 2, 0, 0, 2 * Math.PI)
  if (fill.startsWith("url(")) {
    const gradient = named.get(nameIn(fill)) as Props
    const isRound = gradient.type === "radialGradient"
    // Round washes follow the shape's proportions.
    const stretch = isRound ? height / width : 1
    const [cx, cy] = [x + width * (gradient.cx ?? 0.5), (y + height * (gradient.cy ?? 0.5)) / stretch]
    const wash = isRound
      ? context.createRadialGradient(cx, cy, 0, cx, cy, width * (gradient.r ?? 0.5))
      : context.createLinearGradient(x, y, gradient.y2 ? x : x + width, gradient.y2 ? y + height : y)
    for (const { props: stop } of [gradient.children].flat()) {
      wash.addColorStop(stop.offset, withOpacity(stop.stopColor, stop.stopOpacity ?? 1))
    }
    context.fillStyle = wash
    if (stretch !== 1) {
      context.scale(1, stretch)
      context.fillRect(x, y / stretch, width, height / stretch)
    } else context.fill(path)
  } else if (fill !== "none") {
    context.fillStyle = fill
    context.fill(path)
  }
  if (stroke === "none") return
  const unit = style.pathLength ? lengthOf(props.d) / style.pathLength : 1
  const dashes: number[] = (style.strokeDasharray?.match(/[\d.]+/g) ?? []).map(Number)
  context.setLineDash(dashes.map(dash => dash * unit))
  context.lineDashOffset = style.strokeDashoffset ?? 0
  context.stroke(path)
}

const withOpacity = (color: string, opacity: number) =>
  `${color}${Math.round(opacity * 255)
    .toString(16)
    .padStart(2, "0")}`

function boundsOf(type: string, { x = 0, y = 0, width, height, cx = 0, cy = 0, r, rx = r, ry = r, d }: Props): Box {
  if (type === "rect") return { x, y, width, height }
  if (type !== "path") return { x: cx - rx, y: cy - ry, width: 2 * rx, height: 2 * ry }
  const numbers: number[] = d.match(/-?[\d.]+/g).map(Number)
  const [xs, ys] = [0, 1].map(axis => numbers.filter((_, i) => i % 2 === axis))
  const [left, top] = [Math.min(...xs), Math.min(...ys)]
  return { x: left, y: top, width: Math.max(...xs) - left, height: Math.max(...ys) - top }
}

function lengthOf(d: string): number {
  const path = document.createElementNS("http://www.w3.org/2000/svg", "path")
  path.setAttribute("d", d)
  return path.getTotalLength()
}

// Filters

function paintFiltered(brush: Brush, opacity: number, filter: Props, type: string, props: Props) {
  const { context, style } = brush
  const matrix = context.getTransform()
  const unit = Math.hypot(matrix.a, matrix.b)
  const steps = [filter.children].flat().filter(Boolean) as { type: string; props: Props }[]
  const step = (name: string) => steps.find(({ type }) => type === name)?.props
  const [noise, shift, blur] = [step("feTurbulence"), step("feDisplacementMap"), step("feGaussianBlur")]
  const deviation = (blur?.stdDeviation ?? 0) * unit
  const strokeWidth = props.strokeWidth ?? style.strokeWidth ?? 0
  const { left, top, width, height } = reachOf(context, type, props, 3 * deviation + (strokeWidth + 10) * unit)
  if (width <= 0 || height <= 0) return

  // What is blurred is painted smaller.
  const small = deviation ? 2 ** -Math.max(0, Math.floor(Math.log2(deviation))) : 1
  const share = noise ? 1 : small
  const layer = newLayer(width * share, height * share, Boolean(shift))
  layer.setTransform(new DOMMatrix().scale(share).translate(-left, -top).multiply(matrix))
  if (step("feColorMatrix")) paintNoise(layer, steps, unit)
  else paintShape({ ...brush, context: layer }, type, { ...props, filter: undefined, transform: undefined, opacity: 1 })
  if (noise && shift) displace(layer, shiftsOf(brush, noise, unit, shift.scale * unit))

  let { canvas } = layer
  if (deviation) {
    const soft = newLayer(width * small, height * small)
    soft.filter = `blur(${deviation * small}px)`
    soft.scale(small / share, small / share)
    soft.drawImage(canvas, 0, 0)
    canvas = soft.canvas
  }
  context.setTransform(1 / small, 0, 0, 1 / small, left, top)
  context.globalAlpha = opacity
  context.drawImage(canvas, 0, 0)
}

/** The pixels that a shape can touch; of groups nobody knows. */
function reachOf(context: Context, type: string, props: Props, margin: number) {
  const { width, height } = context.canvas
  if (type === "g") return { left: 0, top: 0, width, height }
  const { a, d, e, f } = context.getTransform()
  const bounds = boundsOf(type, props)
  const left = Math.max(0, Math.floor(e + a * bounds.x - margin))
  const top = Math.max(0, Math.floor(f + d * bounds.y - margin))
  const right = Math.min(width, Math.ceil(e + a * (bounds.x + bounds.width) + margin))
  const bottom = Math.min(height, Math.ceil(f + d * (bounds.y + bounds.height) + margin))
  return { left, top, width: right - left, height: bottom - top }
}

/**
 * Gradient noise around 0, one value for each pixel of a tile that fits on to itself: `cells` (a power of two) along
 * each side, then octaves that are half as strong and twice as fine.
 */
function noiseTile(seed: string, octaves: number, cells: number, width: number, height: number): Float32Array {
  const random = seeded(seed)
  const cos = new Float32Array(256)
  const sin = new Float32Array(256)
  const order = new Uint8Array(256)
  for (let i = 0; i < 256; i++) {
    const angle = 2 * Math.PI * random()
    cos[i] = Math.cos(angle)
    sin[i] = Math.sin(angle)
    order[i] = 256 * random()
  }
  const tile = new Float32Array(width * height)
  for (let octave = 0, n = cells, strength = 0.5; octave < octaves; octave++, n *= 2, strength /= 2) {
    for (let py = 0, i = 0; py < height; py++) {
      const y0 = Math.floor((py * n) / height)
      const fy = (py * n) / height - y0
      const sy = fy * fy * (3 - 2 * fy)
      const y1 = (y0 + 1) % n
      for (let px = 0; px < width; px++, i++) {
        const x0 = Math.floor((px * n) / width)
        const fx = (px * n) / width - x0
        const left = order[x0 & 255]
        const right = order[((x0 + 1) % n) & 255]
        const a = order[(left + y0) & 255]
        const b = order[(right + y0) & 255]
        const c = order[(left + y1) & 255]
        const d = order[(right + y1) & 255]
        const top = cos[a] * fx + sin[a] * fy
        const bottom = cos[c] * fx + sin[c] * (fy - 1)
        const sx = fx * fx * (3 - 2 * fx)
        const upper = top + (cos[b] * (fx - 1) + sin[b] * fy - top) * sx
        const lower = bottom + (cos[d] * (fx - 1) + sin[d] * (fy - 1) - bottom) * sx
        tile[i] += (upper + (lower - upper) * sy) * strength
      }
    }
  }
  return tile
}

/** How far the pixels of a tile are moved. */
type Shifts = { side: number; across: Int16Array; down: Int16Array }

function shiftsOf({ memory }: Brush, noise: Props, unit: number, reach: number): Shifts {
  const key = [noise.seed, noise.baseFrequency, unit, reach].join()
  const known = memory.shifts.get(key)
  if (known) return known
  const side = Math.max(8, Math.round((8 * unit) / noise.baseFrequency))
  const [across, down] = ["x", "y"].map(
    axis =>
      new Int16Array(
        noiseTile(`${noise.seed}${axis}`, noise.numOctaves, 8, side, side).map(value => Math.round(value * reach)),
      ),
  )
  const shifts = { side, across, down }
  memory.shifts.set(key, shifts)
  return shifts
}

/** Every pixel comes from a place nearby: what a brush leaves on rough paper. */
function displace(layer: OffscreenCanvasRenderingContext2D, { side, across, down }: Shifts) {
  const { width, height } = layer.canvas
  const image = layer.getImageData(0, 0, width, height)
  const from = new Uint32Array(image.data.buffer)
  const to = new Uint32Array(from.length)
  for (let y = 0; y < height; y++) {
    const row = (y % side) * side
    for (let x = 0, at = row; x < width; x++, at++) {
      if (at === row + side) at = row
      const sx = x + across[at]
      const sy = y + down[at]
      if (sx >= 0 && sx < width && sy >= 0 && sy < height) to[y * width + x] = from[sy * width + sx]
    }
  }
  from.set(to)
  layer.putImageData(image, 0, 0)
}

/** Sheets of one colour whose density is noise; the last one lies lowest. */
function paintNoise(layer: OffscreenCanvasRenderingContext2D, steps: { type: string; props: Props }[], unit: number) {
  const sheets = steps.flatMap(({ type, props }, i) =>
    type === "feColorMatrix" ? [{ noise: steps[i - 1].props, values: props.values.split(" ").map(Number) }] : [],
  )
  const { width, height } = layer.canvas
  layer.resetTransform()
  for (const { noise, values } of sheets.reverse()) {
    const [fx, fy = fx] = String(noise.baseFrequency).split(" ").map(Number)
    const cells = fx > 0.1 ? 256 : 8
    // Large blotches are made small and enlarged.
    const step = Math.max(1, Math.floor(0.05 / fx))
    const [w, h] = [fx, fy].map(frequency => Math.round((cells * unit) / frequency / step))
    const channels = [0, 1, 2].filter(channel => values[15 + channel])
    const heights = noiseTile(`${noise.seed}`, noise.numOctaves, cells, w, h)
    // Filters mix light, not the numbers of colours.
    const [r, g, b] = [4, 9, 14].map(at => 255 * (1.055 * values[at] ** (1 / 2.4) - 0.055))
    const tile = newLayer(w, h)
    const image = tile.createImageData(w, h)
    for (let i = 0; i < w * h; i++) {
      let density = values[19]
      // The channels are one noise, read from places far apart.
      for (const channel of channels) {
        density += values[15 + channel] * (0.5 + heights[(i + channel * w * Math.floor(h / 3)) % (w * h)])
      }
      image.data[4 * i] = r
      image.data[4 * i + 1] = g
      image.data[4 * i + 2] = b
      image.data[4 * i + 3] = 255 * density
    }
    tile.putImageData(image, 0, 0)
    const pattern = layer.createPattern(tile.canvas, "repeat") as CanvasPattern
    pattern.setTransform(new DOMMatrix().scale(step))
    layer.fillStyle = pattern
    layer.fillRect(0, 0, width, height)
  }
}
