/*
 * Finds out how long a medium lasts by loading its metadata into an element outside the page,
 * while a delay holds the frame. Components share `known`, which has the pending promise of an
 * address first and its number later, so requests that overlap wait for one probe. When the
 * promise resolves, the hook renders again and takes the number from there.
 */
import { useLayoutEffect, useState } from "react"
import { continueRender, delayRender } from "../delay/delays.ts"

type Kind = "audio" | "video"

const known = new Map<string, Promise<number> | number>()

/**
 * The length of a medium in seconds, asked for only when `wanted`; undefined until it is known. `onFailure` keeps its
 * identity.
 */
export function useMediumLength(
  kind: Kind,
  src: string,
  wanted: boolean,
  patience: number | undefined,
  onFailure: (error: Error) => void,
): number | undefined {
  const [, setAnswered] = useState(0)
  useLayoutEffect(() => {
    const length = wanted ? lengthOf(kind, src) : 0
    // Nothing to wait for: the length is unwanted or already known.
    if (typeof length === "number") return
    let gone = false
    const handle = delayRender(`reading the length of ${src}`, { timeoutInMilliseconds: patience })
    length.then(() => gone || setAnswered(count => count + 1), onFailure).finally(() => continueRender(handle))
    return () => {
      gone = true
      continueRender(handle)
    }
  }, [kind, src, wanted, patience, onFailure])
  const length = known.get(src)
  return wanted && typeof length === "number" ? length : undefined
}

function lengthOf(kind: Kind, src: string): Promise<number> | number {
  const earlier = known.get(src)
  if (earlier !== undefined) return earlier
  const reading = new Promise<number>((resolve, reject) => {
    const probe = document.createElement(kind)
    probe.preload = "metadata"
    probe.onloadedmetadata = () => {
      known.set(src, probe.duration)
      resolve(probe.duration)
      probe.removeAttribute("src")
    }
    probe.onerror = () => {
      // Without this, later requests would get the rejected promise instead of a new try.
      known.delete(src)
      reject(mediaError(kind, src, probe))
    }
    probe.src = src
  })
  // The probe's events come only after this has run, so the promise cannot replace the number they
  // store.
  known.set(src, reading)
  return reading
}

export function mediaError(kind: Kind, src: string, element: HTMLMediaElement): Error {
  const { code, message } = element.error ?? {}
  // Of a file that isn't there the browser says that its format is wrong.
  const isTold = message && code !== MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED
  const reason = isTold ? message : "it is missing or no medium that the browser can play"
  return Error(`The ${kind} ${src.slice(0, 300)} cannot be loaded: ${reason}`)
}
