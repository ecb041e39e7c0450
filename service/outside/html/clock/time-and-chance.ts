// The page's clocks show the film's second, and its chance falls the same way each time.
import { EPOCH, film } from "./film.ts"
import { readClock } from "./pulse.ts"
import { page } from "./real-page.ts"
import { hint, used } from "./report.ts"
import { attempt, replace, use } from "./take-over.ts"

/**
 * Starts the same at each load, so a replay draws the same numbers in the same order. It must not
 * be 0, which the shifts below would leave at 0 for ever. Math.random and getRandomValues share
 * it, so a call to one moves the other on.
 */
let chance = 0x7175656e

export function takeOverTime() {
  replace(performance, "now", () => use("performance.now", readClock()))
  replace(performance, "timeOrigin", EPOCH)
  // A proxy passes on everything else, such as Date.parse and the prototype, so `instanceof` still
  // holds for dates made either way.
  const VirtualDate = new Proxy(Date, {
    // Only a call without arguments reads the clock. `kind` is the class being built, so a page's
    // subclass of Date keeps its own prototype.
    construct: (date, args, kind) =>
      use("Date", Reflect.construct(date, args.length ? args : [EPOCH + readClock()], kind)),
    apply: date => use("Date", new date(EPOCH + film.now).toString()),
  })
  // The definition passes through the proxy to the browser's own Date, so a script that reaches
  // that one by a date's `constructor` reads the film's time too.
  replace(VirtualDate, "now", () => use("Date.now", EPOCH + readClock()))
  replace(page, "Date", VirtualDate)
  attempt("TIMELINE_MONITOR", "无法监测 document.timeline；预览仍可继续。", () => {
    const { timeline } = document
    const get = () => {
      used.add("document.timeline")
      hint("DOCUMENT_TIMELINE", "document.timeline 未接管；建议使用 rAF 时间参数或 performance.now()。")
      return timeline
    }
    Object.defineProperty(document, "timeline", { get, configurable: true })
  })
}

function nextChance() {
  chance ^= chance << 13
  chance ^= chance >>> 17
  chance ^= chance << 5
  // The shifts leave a signed number; this makes -1 into 4294967295, so that dividing by 2 ** 32
  // stays within 0 and 1, without reaching 1.
  return chance >>> 0
}

export function takeOverChance() {
  replace(Math, "random", () => use("Math.random", nextChance() / 2 ** 32))
  if (!page.crypto) return
  replace(page.crypto, "getRandomValues", (array: Uint8Array) => {
    used.add("crypto.getRandomValues")
    const isInteger = ArrayBuffer.isView(array) && /int/i.test(array[Symbol.toStringTag] ?? "")
    if (!isInteger) throw new TypeError("Expected an integer TypedArray")
    if (array.byteLength > 65536) throw new DOMException("getRandomValues exceeds 65536 bytes", "QuotaExceededError")
    // Looks at the same memory from the array's own offset, so a subarray fills its part and
    // leaves its neighbours alone.
    const bytes = new Uint8Array(array.buffer, array.byteOffset, array.byteLength)
    for (let i = 0; i < bytes.length; i++) bytes[i] = nextChance() & 255
    return array
  })
}
