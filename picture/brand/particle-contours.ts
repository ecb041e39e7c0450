/*
 * Draws some of the particle symbols as thin outlines on a 2D canvas. drawContour looks the symbol
 * up in a table, moves the canvas into glyph units, sets the colours of the light or dark phase
 * and hands a pen to the trace it found. The traces may change stroke colour and line width
 * freely, because the canvas state is saved before and restored after them. Network, coins and
 * shield take their points from the shared particle shapes; the others carry their own numbers.
 */
import { TAU } from "./particle-math.ts"
import { COINS, NETWORK_EDGES, NETWORK_HUBS, networkControl, SHIELD } from "./particle-shapes.ts"
import type { GlyphSource } from "./particle-symbols.ts"

type Contour = {
  centerX: number
  centerY: number
  scale: number
  yaw: number
  alpha: number
  lightPhase: boolean
  secondary: string
}

/** The pen draws in glyph units; `width` turns pixels into them. */
type Pen = { context: CanvasRenderingContext2D; detail: string; width: (pixels: number) => number }

/** Traces a symbol with a thin flat line. Clouds and silhouettes have none, nor the symbols whose dots trace them. */
export function drawContour(context: CanvasRenderingContext2D, symbol: GlyphSource, contour: Contour): void {
  const trace = traces[symbol]
  const { centerX, centerY, yaw, alpha, lightPhase, secondary } = contour
  if (!trace || alpha <= 0) return
  // Line widths are scaled along with the drawing, so pixels are divided by the scale first. With
  // a contour scale of 100 this is 70, and 2 pixels become 0.029 glyph units.
  const scale = 0.7 * contour.scale
  const width = (pixels: number) => pixels / scale
  context.save()
  // The order matters: moving before scaling keeps the centre in pixels, and turning comes about
  // that centre.
  context.translate(centerX, centerY)
  context.rotate(0.08 * yaw)
  context.scale(scale, scale)
  context.globalAlpha = alpha * (lightPhase ? 0.82 : 0.72)
  context.strokeStyle = lightPhase ? "#102A35" : "#F5F4EC"
  context.lineWidth = width(lightPhase ? 2.4 : 2)
  context.lineCap = "round"
  context.lineJoin = "round"
  if (!lightPhase) {
    context.shadowColor = "rgba(245,244,236,.32)"
    // A canvas counts blur in pixels whatever its scale.
    context.shadowBlur = 11
  }
  trace({ context, detail: lightPhase ? "#0D7180" : secondary, width })
  context.restore()
}

const traces: Partial<Record<GlyphSource, (pen: Pen) => void>> = {
  network({ context, detail, width }) {
    context.lineWidth = width(1.45)
    // All edges go into one path and one stroke, so crossings do not add up under the partial
    // opacity. The hubs follow in the detail colour, over the ends of the edges.
    context.beginPath()
    for (const [edge, [from, to]] of NETWORK_EDGES.entries()) {
      const [controlX, controlY] = networkControl(edge)
      context.moveTo(NETWORK_HUBS[from][0], NETWORK_HUBS[from][1])
      context.quadraticCurveTo(controlX, controlY, NETWORK_HUBS[to][0], NETWORK_HUBS[to][1])
    }
    context.stroke()
    context.strokeStyle = detail
    context.lineWidth = width(2.2)
    for (const [x, y] of NETWORK_HUBS) strokeEllipse(context, x, y, 0.045, 0.045)
  },

  coins({ context }) {
    for (const [x, y] of COINS) strokeEllipse(context, x, y, 0.43, 0.22)
  },

  lock({ context }) {
    strokeBox(context, -0.62, -0.1, 1.24, 0.98, 0.1)
    context.beginPath()
    // From PI to TAU the arc runs over the top, as y points down. Its ends meet the body's upper
    // edge at y -0.1.
    context.arc(0, -0.1, 0.53, Math.PI, TAU)
    context.stroke()
  },

  compare({ context, detail }) {
    strokeBox(context, -0.94, -0.64, 0.74, 1.28, 0.08)
    strokeBox(context, 0.2, -0.64, 0.74, 1.28, 0.08)
    context.strokeStyle = detail
    // The third point turns back from the tip, which makes half an arrowhead. The upper arrow
    // points right, the lower one left.
    strokeLine(context, [-0.22, -0.2], [0.2, -0.2], [0.1, -0.29])
    strokeLine(context, [0.22, 0.22], [-0.2, 0.22], [-0.1, 0.13])
  },

  shield({ context }) {
    context.beginPath()
    // On an empty path the first lineTo only sets the starting point, so no moveTo is needed.
    // strokeLine relies on this too.
    for (const [x, y] of SHIELD) context.lineTo(x, y)
    context.closePath()
    context.stroke()
  },

  globe({ context }) {
    strokeEllipse(context, 0, 0, 0.9, 0.9)
    strokeEllipse(context, 0, 0, 0.9, 0.28)
    strokeEllipse(context, 0, 0, 0.34, 0.9)
  },

  book({ context }) {
    context.beginPath()
    context.moveTo(0, -0.62)
    context.quadraticCurveTo(-0.42, -0.79, -0.9, -0.58)
    context.lineTo(-0.9, 0.58)
    context.quadraticCurveTo(-0.42, 0.4, 0, 0.62)
    context.quadraticCurveTo(0.42, 0.4, 0.9, 0.58)
    context.lineTo(0.9, -0.58)
    context.quadraticCurveTo(0.42, -0.79, 0, -0.62)
    // The outline has returned to the top of the spine, and this last line draws the spine itself.
    context.lineTo(0, 0.62)
    context.stroke()
  },

  rocket({ context }) {
    context.beginPath()
    context.moveTo(0, -0.96)
    context.bezierCurveTo(0.54, -0.52, 0.5, 0.42, 0, 0.72)
    context.bezierCurveTo(-0.5, 0.42, -0.54, -0.52, 0, -0.96)
    context.closePath()
    context.stroke()
    strokeLine(context, [-0.35, 0.34], [-0.68, 0.72], [-0.15, 0.6])
    strokeLine(context, [0.35, 0.34], [0.68, 0.72], [0.15, 0.6])
  },
}

function strokeLine(context: CanvasRenderingContext2D, ...points: (readonly [x: number, y: number])[]) {
  context.beginPath()
  for (const [x, y] of points) context.lineTo(x, y)
  context.stroke()
}

function strokeEllipse(context: CanvasRenderingContext2D, x: number, y: number, rx: number, ry: number) {
  // Without a new path, this stroke would draw the earlier shapes again.
  context.beginPath()
  context.ellipse(x, y, rx, ry, 0, 0, TAU)
  context.stroke()
}

function strokeBox(context: CanvasRenderingContext2D, x: number, y: number, w: number, h: number, r: number) {
  context.beginPath()
  context.roundRect(x, y, w, h, r)
  context.stroke()
}
