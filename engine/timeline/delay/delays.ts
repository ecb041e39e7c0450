// What holds the frame that is being drawn, and what made it fail. One list for the page: every copy of a scene's code
// and the engine's own pictures and videos write into it.

/** Each hold with the timer that ends it. */
const delays = new Map<number, ReturnType<typeof setTimeout>>()
const waiting = new Set<() => void>()
/** Timers that should wait longer end at once. */
const LONGEST_TIMER = 2 ** 31 - 1
let lastHandle = 0
let failure: { error: Error } | undefined

export type DelayOptions = { timeoutInMilliseconds?: number }

/** Holds every frame until `continueRender` is called with the answer. Outside a render there is nothing to hold. */
export function delayRender(label = "delayRender() without a label", options: DelayOptions = {}): number {
  const handle = ++lastHandle
  const setup = renderSetup()
  if (!setup) return handle
  const limit = options.timeoutInMilliseconds ?? setup.timeoutInMilliseconds
  const error = Error(`The frame was held by "${label}" for more than ${limit} ms: continueRender() was not called`)
  delays.set(
    handle,
    setTimeout(() => cancelRender(error), Math.min(limit, LONGEST_TIMER)),
  )
  return handle
}

/** Lets go of what `delayRender` holds; a second call changes nothing. */
export function continueRender(handle: number): void {
  if (typeof handle !== "number") {
    throw TypeError(`continueRender() takes the number that delayRender() answered, but got ${String(handle)}`)
  }
  clearTimeout(delays.get(handle))
  if (delays.delete(handle)) wake()
}

/** Fails the render with this error; outside a render, the page is told of it. */
export function cancelRender(reason: unknown): void {
  const error = reason instanceof Error ? reason : Error(textOf(reason))
  if (renderSetup()) {
    failure ??= { error }
    wake()
  } else globalThis.reportError?.(error)
}

/** Whether anything holds the frame; with a handle, only what came after it counts. */
export function isHeld(after = 0): boolean {
  for (const handle of delays.keys()) if (handle > after) return true
  return false
}

export function latestDelay(): number {
  return lastHandle
}

export function currentFailure(): Error | undefined {
  return failure?.error
}

/** Forgets a failure and everything that still held the frame it belongs to. */
export function clearFailure(): void {
  failure = undefined
  for (const timer of delays.values()) clearTimeout(timer)
  delays.clear()
}

/** Resolves when a hold ended or the render failed. */
export function nextRelease(): Promise<void> {
  return new Promise(resolve => waiting.add(resolve))
}

function renderSetup() {
  return typeof window === "undefined" ? undefined : window.sorvane_setup
}

function wake() {
  const ready = [...waiting]
  waiting.clear()
  for (const resolve of ready) resolve()
}

function textOf(reason: unknown): string {
  if (typeof reason === "string") return reason
  if (reason && typeof reason === "object" && "message" in reason) return String(reason.message)
  return String(reason)
}
