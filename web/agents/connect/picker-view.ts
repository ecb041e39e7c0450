// Draws the picker again and again without taking the keyboard, an open fold or an open list from the user.
import { pickerMarkup } from "./picker-markup.ts"
import type { PickerState } from "./picker-state.ts"

export const providerAt = (node: Element) => node.closest<HTMLElement>("[data-provider]")?.dataset.provider ?? ""

export function createPickerView(root: HTMLElement, state: PickerState) {
  const all = <Found extends HTMLElement>(selector: string) => [...root.querySelectorAll<Found>(selector)]
  const folds = () => all<HTMLDetailsElement>("[data-connect-detail]")
  // Outlives the rebuilds, so a fold that disappears and later returns is as the user left it.
  const opened = new Map<string | undefined, boolean>()
  let drawn = ""
  /** The control that had the keyboard. It may be disabled for a draw or two. */
  let focused: { provider: string; action?: string } | undefined

  function draw(): void {
    const markup = pickerMarkup(state)
    // Equal markup leaves the elements in place, and with them focus and scroll position.
    if (markup !== drawn) rebuild(markup)
    for (const radio of all<HTMLInputElement>('[type="radio"]')) radio.checked = radio.value === state.selected
    for (const select of all<HTMLSelectElement>("select")) select.value = state.browser ?? ""
    showOutput()
  }

  function rebuild(markup: string): void {
    const active = document.activeElement as HTMLElement
    // Focus on the body keeps the old memory, because removing or disabling a focused control can
    // drop the focus there. Focus elsewhere on the page clears it, so a redraw doesn't pull the
    // user back.
    if (root.contains(active)) focused = { provider: providerAt(active), action: active.dataset.action }
    else if (active !== document.body) focused = undefined
    // Must come before `innerHTML`, which discards the old folds.
    for (const { dataset, open } of folds()) opened.set(dataset.connectDetail, open)
    root.innerHTML = drawn = markup
    for (const fold of folds()) fold.open = opened.get(fold.dataset.connectDetail) ?? false
    // Outside a tile the provider is "", which differs from undefined, so without a remembered
    // control nothing is focused.
    const near = all("[data-action]:not(:disabled)").filter(control => providerAt(control) === focused?.provider)
    ;(near.find(({ dataset }) => dataset.action === focused?.action) ?? near[0])?.focus({ preventScroll: true })
  }

  function showOutput(): void {
    const text = state.activity?.output ?? ""
    for (const box of all("[data-connect-output]")) {
      // Skipping equal text keeps the place the user scrolled to.
      if (box.textContent === text) continue
      box.textContent = text
      box.scrollTop = box.scrollHeight
    }
  }

  return { draw, showOutput }
}
