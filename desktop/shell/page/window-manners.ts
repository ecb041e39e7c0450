// What makes a browser's window behave like an application's.
import type { PageChannels } from "./channels.ts"
import { SAVE_CHANNEL } from "./protocol.ts"

/** New window, new tab, print, save page, source, open file, history, downloads. */
const BROWSER_KEYS = /^[ntpsuohj]$/i

export function installWindowManners(channels: PageChannels): void {
  // These run after the page's own listeners, which are nearer to the target.
  addEventListener("keydown", event => {
    const isCommand = (event.ctrlKey || event.metaKey) && !event.altKey && BROWSER_KEYS.test(event.key)
    if (isCommand || event.key === "F12") event.preventDefault()
  })
  addEventListener("contextmenu", event => {
    const isText = (event.target as Element).closest?.("input, textarea, [contenteditable]") || String(getSelection())
    if (!isText) event.preventDefault()
  })
  addEventListener("click", event => {
    const link = (event.target as Element).closest?.<HTMLAnchorElement>("a[href]")
    if (!link || link.origin !== location.origin || event.defaultPrevented) return
    if (link.hasAttribute("download")) {
      event.preventDefault()
      void channels.ask(SAVE_CHANNEL, { url: link.href, name: link.download })
    } else if (link.target === "_blank") {
      event.preventDefault()
      location.assign(link.href)
    }
  })
}
