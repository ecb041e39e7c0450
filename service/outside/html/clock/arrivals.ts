// What the page has asked for and does not have yet. The film waits for it.
import { film } from "./film.ts"
import { real, realPause } from "./real-page.ts"
import { hint } from "./report.ts"

const ARRIVAL_WAIT_MS = 5000

/** With their addresses. */
const arriving = new Map<Promise<unknown>, string>()
const givenUp = new Set<string>()

/** The same address is not waited for again once it has let the clock down. */
export function expect<Thing>(arrival: Promise<Thing>, from: unknown = ""): Promise<Thing> {
  const address = String((from as Request)?.url ?? from).split(/[?#]/)[0]
  if (givenUp.has(address)) return arrival
  const forget = () => void arriving.delete(settled)
  const settled: Promise<void> = arrival.then(forget, forget)
  arriving.set(settled, address)
  return arrival
}

export const eventOf = (target: EventTarget, ...names: string[]) =>
  new Promise(done => {
    for (const name of names) target.addEventListener(name, done, { once: true })
  })

/** A page that draws what it has loaded must find the clock where it stood when it asked, or a replay outruns it. */
export async function arrivals() {
  const since = real.now()
  while (arriving.size) {
    const left = ARRIVAL_WAIT_MS - (real.now() - since)
    if (left <= 0) {
      const [address] = arriving.values()
      // The viewer has the words.
      hint("LOAD_SLOW", address.slice(-200))
      for (const late of arriving.values()) givenUp.add(late)
      arriving.clear()
    } else {
      await Promise.race([Promise.all(arriving.keys()), realPause(left)])
      // The page may now ask for the next thing.
      await realPause()
    }
  }
  film.anchor.real += real.now() - since
}
