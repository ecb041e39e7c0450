/*
 * Watches an element for pointer activity with a single timer. A move or a press wakes it and
 * restarts a countdown of 2.5 seconds; when that runs out, or the pointer leaves, it rests again.
 */
import { type RefObject, useEffect, useState } from "react"

/** Whether the pointer is away or hasn't moved for a while. */
export function useResting(container: RefObject<HTMLElement | null>): boolean {
  const [isResting, setResting] = useState(true)
  useEffect(() => {
    const element = container.current
    // The element has to be there when the effect runs, as only another ref object runs it again.
    if (!element) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const rest = () => {
      clearTimeout(timer)
      setResting(true)
    }
    const wake = () => {
      clearTimeout(timer)
      setResting(false)
      timer = setTimeout(rest, 2500)
    }
    element.addEventListener("pointermove", wake)
    element.addEventListener("pointerdown", wake)
    element.addEventListener("pointerleave", rest)
    return () => {
      clearTimeout(timer)
      element.removeEventListener("pointermove", wake)
      element.removeEventListener("pointerdown", wake)
      element.removeEventListener("pointerleave", rest)
    }
  }, [container])
  return isResting
}
