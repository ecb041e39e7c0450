import { type Ref, type RefCallback, type RefObject, useCallback, useRef } from "react"

/** One element for two: `own` for the engine, and the caller's ref. The callback goes to the element. */
export function useSharedRef<T>(outer: Ref<T> | undefined): [own: RefObject<T | null>, attach: RefCallback<T>] {
  const own = useRef<T>(null)
  const attach = useCallback(
    (element: T | null) => {
      own.current = element
      if (outer && typeof outer === "object") outer.current = element
      const leave = typeof outer === "function" ? outer(element) : undefined
      if (typeof leave !== "function") return
      return () => {
        own.current = null
        leave()
      }
    },
    [outer],
  )
  return [own, attach]
}
