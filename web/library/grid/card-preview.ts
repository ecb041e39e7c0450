// A card plays on its cover while the pointer or the keyboard rests on it.
import { byId } from "../../common/elements.ts"
import type { SampleGroup } from "../../samples/sample-types.ts"
import { t } from "../../text/i18n.ts"
import type { LibraryContext } from "../library-context.ts"
import { cardOf, previewsOnHover } from "./sample-card.ts"
import { groupAt } from "./sample-grid.ts"

/**
 * Starts a preview once the pointer or the keyboard focus has rested on a card for half a second,
 * and stops it shortly after they leave. Listeners sit on the grid, and crossed reduces their
 * events to those that pass a card's edge. enter and leave share two timers and clear both before
 * setting one, so no start and stop are pending together. ops.clearHover lets the grid cancel them
 * before it redraws.
 */
const HOVER_DELAY = 500
const LEAVE_DELAY = 120

export function cardPreview({ host, lib, ops, preview }: LibraryContext): void {
  let hoverTimer: number | undefined
  let leaveTimer: number | undefined
  const coverOf = (group: SampleGroup) => cardOf(group)?.querySelector(".cover") ?? null

  function startPreview(group: SampleGroup, card: HTMLElement, { fromKeyboard = false } = {}): void {
    void preview.start(group.items[group.active].no, card.querySelector(".cover")!, {
      onState(state, detail) {
        card.classList.toggle("previewing", state === "preparing" || state === "playing")
        if (state === "stopped") return ops.setHint(group)
        if (state === "preparing") return ops.setHint(group, detail || t("library.preparing"))
        if (state === "error") return ops.setHint(group, t("library.playFailed", { error: detail }))
        ops.setHint(group, t("library.playingMuted"))
        // The other states have returned above, so a watch is marked when playback begins and not
        // for an attempt that fails.
        host.mark("watch")
        if (fromKeyboard) ops.announce(t("library.previewTitle", { title: group.title }), true)
      },
    })
  }

  /** The card whose edge the event crosses. */
  function crossed({ target, relatedTarget }: PointerEvent | FocusEvent): SampleGroup | undefined {
    // Moving from the cover to the title of one card gives the same group twice and so no
    // crossing. Coming from outside the cards, the related target has no group and the entered one
    // is returned.
    const group = groupAt(lib, target)
    return group === groupAt(lib, relatedTarget) ? undefined : group
  }

  function enter(event: PointerEvent | FocusEvent): void {
    const group = crossed(event)
    const fromKeyboard = event.type === "focusin"
    if (!group || !previewsOnHover(group)) return
    // Focus that a mouse press puts on a button does not usually match :focus-visible, so a click
    // is not taken for keyboard browsing.
    if (fromKeyboard && !(event.target as Element).matches(":focus-visible")) return
    ops.clearHover()
    if (preview.isActive(coverOf(group))) return
    // The leave timer is gone, and the card that was left must not play on.
    preview.stop()
    hoverTimer = window.setTimeout(() => {
      // Looked up when the timer fires, since the card may have been redrawn or filtered away
      // during the delay.
      const card = cardOf(group)
      if (card && !document.querySelector("dialog[open]")) startPreview(group, card, { fromKeyboard })
    }, HOVER_DELAY)
  }

  function leave(event: PointerEvent | FocusEvent): void {
    if (!crossed(event)) return
    ops.clearHover()
    // Returning to the same card within 120 ms clears this timer, and its preview plays on without
    // a restart.
    leaveTimer = window.setTimeout(preview.stop, LEAVE_DELAY)
  }

  ops.clearHover = () => {
    clearTimeout(hoverTimer)
    clearTimeout(leaveTimer)
  }
  const grid = byId("libraryGrid")
  // These events bubble, unlike pointerenter and focus, so the grid hears them for cards drawn
  // later as well.
  for (const type of ["pointerover", "focusin"] as const) grid.addEventListener(type, enter)
  for (const type of ["pointerout", "focusout"] as const) grid.addEventListener(type, leave)
}
