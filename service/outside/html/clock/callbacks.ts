// The page's timers and frame callbacks, which wait here until the film reaches them.
import { film, TOLERANCE } from "./film.ts"
import { page } from "./real-page.ts"
import { hint, used } from "./report.ts"
import { replace } from "./take-over.ts"

export type Callback = (...args: unknown[]) => unknown
type Timer = { id: number; callback: Callback; due: number; repeat: number; args: unknown[] }

/**
 * One counter numbers timers and frame callbacks alike, so an id stands for one or the other and
 * clearTimeout given a frame's id removes nothing.
 */
let lastId = 0
export const timers = new Map<number, Timer>()
export const frameCallbacks = new Map<number, Callback>()

export function takeOverCallbacks() {
  for (const name of ["setTimeout", "setInterval"]) {
    replace(page, name, (handler: unknown, ms?: unknown, ...args: unknown[]) => {
      used.add(name)
      if (typeof handler !== "function") hint("STRING_TIMER", "字符串定时器受 CSP 限制；请改成函数回调。")
      const callback = typeof handler === "function" ? (handler as Callback) : () => {}
      // A missing, negative or unreadable delay becomes 1 ms. With 0, a timer that sets itself
      // again would hold advanceFrame at one film time for ever, and an interval would count as a
      // single shot.
      const delay = Math.max(1, Number(ms) || 0)
      const id = ++lastId
      timers.set(id, { id, callback, due: film.now + delay, repeat: name === "setInterval" ? delay : 0, args })
      return id
    })
  }
  for (const name of ["clearTimeout", "clearInterval"]) replace(page, name, (id: number) => void timers.delete(id))
  replace(page, "requestAnimationFrame", (callback: Callback) => {
    used.add("requestAnimationFrame")
    if (typeof callback !== "function") throw new TypeError("rAF callback must be a function")
    frameCallbacks.set(++lastId, callback)
    return lastId
  })
  replace(page, "cancelAnimationFrame", (id: number) => void frameCallbacks.delete(id))
}

/**
 * Only picks the timer; advanceFrame moves its due time or deletes it before running it, and then
 * asks again. With timers 1, 2 and 3 due at 10, 5 and 5 and `until` at 16, the answer is 2.
 */
export function nextTimer(until: number): Timer | undefined {
  let first: Timer | undefined
  // In the order of their ids, so the older wins a tie.
  for (const timer of timers.values())
    if (timer.due <= until + TOLERANCE && !(first && first.due <= timer.due)) first = timer
  return first
}
