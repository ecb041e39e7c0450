import type { Root } from "react-dom/client"
import { currentFailure, isHeld, nextRelease } from "../delay/delays.ts"
import { fontsLoaded } from "./fonts.ts"
import { flush, hasPendingWork, turn } from "./idle.ts"
import { picturesLoaded } from "./pictures.ts"

export type Drawing = {
  root: Root
  /** Where the picture stands. */
  container: HTMLElement
  /** Canvases that are painted when all else is done; each answers whether it could. */
  painters: Set<() => boolean>
}

/** Effects, fonts and pictures need a few rounds, and on a busy machine one of them may outlast any limit of time. */
const ORDINARY_ROUNDS = 10

/**
 * Resolves when the page has come to rest: nothing is left to draw, and nothing that came after the hold `since` delays
 * the frame. Rejects with what failed in the meantime.
 */
export async function comeToRest({ root, container, painters }: Drawing, since = 0): Promise<void> {
  const limit = window.sorvane_setup!.timeoutInMilliseconds
  let start = performance.now()
  let rounds = 0
  for (;;) {
    flush()
    await turn()
    const failure = currentFailure()
    if (failure) throw failure
    if (isHeld(since)) {
      await nextRelease()
      start = performance.now()
      rounds = 0
      continue
    }
    const isBusy = hasPendingWork(root) || (await fontsLoaded()) || (await picturesLoaded(container))
    if (!isBusy && [...painters].every(paint => paint()) && !isHeld(since)) return
    if (++rounds > ORDINARY_ROUNDS && performance.now() - start > limit) {
      throw Error("The frame never came to rest: components changed their state again and again")
    }
  }
}
