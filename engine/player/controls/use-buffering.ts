import { useEffect, useState } from "react"

/** True once media have kept a playing film waiting long enough to be noticed. */
export function useBuffering(playing: boolean, isWaiting: () => boolean): boolean {
  const [isBuffering, setBuffering] = useState(false)
  useEffect(() => {
    if (!playing) return
    let waited = 0
    const timer = setInterval(() => {
      waited = isWaiting() ? waited + 1 : 0
      setBuffering(waited >= 3)
    }, 100)
    return () => {
      clearInterval(timer)
      setBuffering(false)
    }
  }, [playing, isWaiting])
  return isBuffering
}
