// A page that runs a film reports every second. One that is caught in a loop falls silent.

// Ticks are counted, not time: a computer that slept, or a busy workbench, has not missed any report.
const TICK_MS = 1000
export const SILENT_TICKS = 10
export const SILENT_TICKS_AT_START = 60

/** Whoever hears of the page sets the count back to 0. */
export function watchSilence(
  page: { silentTicks: number },
  { signal, mayLast, onSilent }: { signal: AbortSignal; mayLast(): number; onSilent(): void },
): void {
  function tick(): void {
    if (!document.hidden && ++page.silentTicks >= mayLast()) onSilent()
  }
  const forgive = () => {
    page.silentTicks = 0
  }
  window.addEventListener("focus", forgive, { signal })
  window.addEventListener("blur", forgive, { signal })
  document.addEventListener("visibilitychange", forgive, { signal })
  const timer = setInterval(tick, TICK_MS)
  signal.addEventListener("abort", () => clearInterval(timer))
}
