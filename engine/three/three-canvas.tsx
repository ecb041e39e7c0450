import { Canvas, type CanvasProps } from "@react-three/fiber"
import { Suspense, useCallback, useContext, useLayoutEffect, useRef, useState } from "react"
import { MediaContext } from "../timeline/contexts/media-context.ts"
import { continueRender, delayRender } from "../timeline/delay/delays.ts"
import { Held } from "../timeline/film/held.tsx"
import { useCurrentFrame } from "../timeline/frame/use-current-frame.ts"
import { createMeasure } from "./measure.ts"
import { Painter } from "./painter.tsx"

export type ThreeCanvasProps = Omit<CanvasProps, "resize"> & { width: number; height: number }

/** A 3D scene whose picture belongs to the film's frame: one for each frame, complete before the frame is taken. */
export function ThreeCanvas({ width, height, style, gl, children, ...rest }: ThreeCanvasProps) {
  for (const [name, value] of Object.entries({ width, height })) {
    if (!(typeof value === "number" && value > 0)) throw TypeError(`<ThreeCanvas> ${name} must be a number above 0`)
  }
  // Another frame must reach the scene's own React tree.
  useCurrentFrame()
  const isDrawn = useContext(MediaContext)?.mode === "draw"
  const [measure] = useState(createMeasure)
  useLayoutEffect(() => {
    if (width && height) measure.again()
  }, [measure, width, height])

  const onReady = useFirstScene(measure.isVisible)

  const mode: Partial<CanvasProps> = isDrawn ? { dpr: window.devicePixelRatio, gl: keepsPicture(gl) } : { gl }
  return (
    <Canvas
      {...mode}
      {...rest}
      // Whatever the scene asks for: it moves with the film.
      frameloop={isDrawn ? "never" : "demand"}
      resize={measure.options}
      style={{ width, height, ...style }}
    >
      <Suspense fallback={<Held />}>
        <Painter onReady={onReady}>{children}</Painter>
      </Suspense>
    </Canvas>
  )
}

/** Holds the frame until the scene stands, which is set up a while after its canvas. What is not shown never has one. */
function useFirstScene(isVisible: () => boolean): () => void {
  const isReady = useRef(false)
  const release = useRef(() => {})
  useLayoutEffect(() => {
    if (isReady.current || !isVisible()) return
    const handle = delayRender("a 3D scene that is being set up")
    release.current = () => continueRender(handle)
    return release.current
  }, [isVisible])
  return useCallback(() => {
    isReady.current = true
    release.current()
  }, [])
}

/** The picture must outlast the moment in which it was drawn: the frame is taken later. */
function keepsPicture(gl: CanvasProps["gl"]): CanvasProps["gl"] {
  const isOptions = gl === undefined || (typeof gl === "object" && !("render" in gl))
  return isOptions ? { preserveDrawingBuffer: true, ...gl } : gl
}
