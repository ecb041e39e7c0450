import { closeWaysOut } from "../contracts/workbench/ways-out.ts"
import { claimModelContext } from "./player-agent.ts"

/** Scene code runs in the user's own browser here, where no supervisor watches it. Call this before any of it does. */
export function confinePage(): void {
  // The check after a compile has told the scene's author already.
  closeWaysOut(() => {})
  claimModelContext()

  // p5 listens for the device's sensors, which the player's frame is denied: the browser would complain of every sketch.
  const listen = window.addEventListener
  window.addEventListener = (...given: Parameters<typeof listen>) => {
    if (!/^device(orientation|motion)$/.test(given[0])) listen(...given)
  }

  // It may not go to a file of its own session: that would be a page without these precautions.
  const prevent = Function.prototype.call.bind(Event.prototype.preventDefault)
  const { navigation } = window as { navigation?: EventTarget }
  navigation?.addEventListener("navigate", event => prevent(event), true)
}
