// The city as the chapters place it: sky, buildings, bloom, and a flash or a veil over them.
import { getRemotionEnvironment } from "remotion"
import { type CityState, PAPERP } from "./city-model.tsx"
import { drawCity } from "./city-stage.tsx"
import { DEEP, H, LIME, rgba, W } from "./clock.tsx"
import { sketchCity } from "./sketch.tsx"
import { SKETCH_H, SKETCH_W } from "./sketch-lens.tsx"

function hasGraphicsCard(): boolean {
  const gl = document.createElement("canvas").getContext("webgl2", { failIfMajorPerformanceCaveat: true })
  if (!gl) return false
  const name = gl.getParameter(gl.getExtension("WEBGL_debug_renderer_info")?.UNMASKED_RENDERER_WEBGL ?? gl.RENDERER)
  gl.getExtension("WEBGL_lose_context")?.loseContext()
  return !/swiftshader|llvmpipe|software|basic render/i.test(name)
}

let lacksCard: boolean | undefined

/** An export has time, and always takes the shaders. */
const isSketched = () => (lacksCard ??= !getRemotionEnvironment().isRendering && !hasGraphicsCard())

/** How light is laid over the city. The processor needs three frames' time to blend two layers, or to round one. */
export const lightBlend = () => (isSketched() ? "normal" : "screen")

const FILL = { position: "absolute", left: 0, top: 0, width: "100%", height: "100%" } as const

type CityViewProps = { st: CityState; flash?: number; width?: number; corner?: number }

/** Fills a box that is `width` wide and rounded by `corner`. */
export function CityView({ st, flash = 0, width = W, corner = 0 }: CityViewProps) {
  const { skyTop, skyHor, fog } = st.pal
  const sky = `linear-gradient(${skyTop} 0%, ${skyTop} 18%, ${skyHor} 58%, ${fog} 100%)`
  const light = `${rgba("#FFF8E6", flash)}, ${rgba(LIME, 0.35 * flash)} 60%, transparent`
  return (
    <div style={{ ...FILL, overflow: isSketched() ? undefined : "hidden", borderRadius: corner, background: sky }}>
      {isSketched() ? (
        <canvas
          ref={canvas => sketchCity(canvas, st, (corner * SKETCH_W) / width)}
          width={SKETCH_W}
          height={SKETCH_H}
          style={FILL}
        />
      ) : (
        <ShadedCity st={st} />
      )}
      {flash > 0.002 && (
        <div
          style={{ ...FILL, background: `radial-gradient(70% 60% at 50% 55%, ${light})`, mixBlendMode: lightBlend() }}
        />
      )}
      {st.dark > 0 && <div style={{ ...FILL, borderRadius: corner, background: DEEP, opacity: st.dark }} />}
    </div>
  )
}

function ShadedCity({ st }: { st: CityState }) {
  const canvases: (HTMLCanvasElement | null)[] = [null, null]
  const attach = (index: number) => (canvas: HTMLCanvasElement | null) => {
    canvases[index] = canvas
    if (canvases[0] && canvases[1]) drawCity(canvases[0], canvases[1], st)
  }
  const mixBlendMode = st.pal === PAPERP ? "multiply" : "screen"
  return (
    <>
      <canvas ref={attach(0)} width={W} height={H} style={FILL} />
      <canvas ref={attach(1)} width={W} height={H} style={{ ...FILL, mixBlendMode }} />
    </>
  )
}
