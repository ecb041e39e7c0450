import type { CancelSignal } from "./types.ts"

export function makeCancelSignal(): { cancelSignal: CancelSignal; cancel: () => void } {
  const listeners: (() => void)[] = []
  let cancelled = false
  return {
    cancelSignal(onCancel) {
      if (cancelled) onCancel()
      else listeners.push(onCancel)
    },
    cancel() {
      if (cancelled) return
      cancelled = true
      for (const listener of listeners.splice(0)) listener()
    },
  }
}

export type Cancellation = {
  /** Settles like the work, or fails at once when the call is cancelled. */
  race<T>(work: Promise<T>): Promise<T>
  /** Fails when the call has been cancelled. */
  check(): void
  cancelled: Promise<never>
}

/** One call's view of its cancel signal. */
export function watchCancel(signal: CancelSignal | undefined): Cancellation {
  let error: Error | undefined
  const cancelled = new Promise<never>((_, reject) => {
    signal?.(() => {
      error = new Error("The render was cancelled")
      reject(error)
    })
  })
  cancelled.catch(() => {})
  return {
    cancelled,
    race: work => Promise.race([work, cancelled]),
    check() {
      if (error) throw error
    },
  }
}

export function abortSignalOf({ cancelled }: Cancellation): AbortSignal {
  const stop = new AbortController()
  cancelled.catch(error => stop.abort(error))
  return stop.signal
}
