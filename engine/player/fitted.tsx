/*
 * Measures the space around the film and scales the film's box into it. The children are laid out
 * at the full size given and shrunk or enlarged by a transform alone, so their own layout doesn't
 * depend on the player's size.
 */
import { type ReactNode, type Ref, useLayoutEffect, useRef, useState } from "react"

type FittedProps = { width: number; height: number; children: ReactNode; ref?: Ref<HTMLDivElement> }

/** Draws its children in a box of the given size, scaled to the largest that fits and centred. */
export function Fitted({ width, height, children, ref }: FittedProps) {
  const space = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState({ width, height })

  // A layout effect measures before the browser paints, so the unscaled first guess isn't seen.
  useLayoutEffect(() => {
    const element = space.current!
    const { width, height } = element.getBoundingClientRect()
    setSize({ width, height })
    const observer = new ResizeObserver(([entry]) => setSize(entry!.contentRect))
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  // 1920 by 1080 in a space of 960 by 600 gives 0.5, the smaller ratio, and leaves 30 pixels above
  // and below.
  const scale = Math.min(size.width / width, size.height / height)
  const left = (size.width - width * scale) / 2
  const top = (size.height - height * scale) / 2
  const transform = `translate(${left}px, ${top}px) scale(${scale})`
  return (
    <div ref={space} className="sorvane-player-space">
      <div ref={ref} className="sorvane-player-film" style={{ width, height, transform }}>
        {children}
      </div>
    </div>
  )
}
