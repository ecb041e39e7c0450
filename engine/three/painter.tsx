import { _roots, advance, flushSync, useThree } from "@react-three/fiber"
import { type ReactNode, useContext, useLayoutEffect, useState } from "react"
import { MediaContext } from "../timeline/contexts/media-context.ts"
import { useCurrentFrame } from "../timeline/frame/use-current-frame.ts"
import { useVideoConfig } from "../timeline/frame/use-video-config.ts"

/** Paints the scene around it: in a render when the frame is otherwise complete, in a player whenever the frame changes. */
export function Painter({ onReady, children }: { onReady(): void; children: ReactNode }) {
  const host = useContext(MediaContext)
  const seconds = useCurrentFrame() / useVideoConfig().fps
  const get = useThree(state => state.get)
  const [, touch] = useState(0)
  const finish = host?.mode === "draw" ? host.finish : undefined

  useLayoutEffect(() => {
    const { clock, invalidate } = get()
    // Left alone, the scene's clock tells the time on the wall. What is painted by `advance` gets its time there.
    clock.getDelta = () => {
      const passed = finish ? 0 : seconds - clock.elapsedTime
      clock.elapsedTime += passed
      return passed
    }
    // Effects may have moved the camera, which nobody else notices.
    if (!finish) invalidate()
  })

  useLayoutEffect(
    () =>
      finish?.(() => {
        // One update that can't wait takes all others along.
        flushSync(() => touch(count => count + 1))
        const state = get()
        if (isUpdating(state.gl.domElement)) return false
        advance(seconds, true, state)
        return true
      }),
    [finish, get, seconds],
  )
  useLayoutEffect(onReady, [onReady])
  return children
}

/** React has no public question for it; its root's record of pending work is one number that is 0 when all is drawn. */
function isUpdating(canvas: HTMLCanvasElement): boolean {
  const record = _roots.get(canvas)?.fiber as { pendingLanes?: number } | undefined
  return !!record?.pendingLanes
}
