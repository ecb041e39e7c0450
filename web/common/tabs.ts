const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 }

/** The arrow keys choose the next tab of the list, and the one that is chosen is the list's only stop for the Tab key. */
export function steerTabs(list: HTMLElement): void {
  list.addEventListener("keydown", event => {
    const tabs = [...list.querySelectorAll<HTMLElement>('[role="tab"]:not([hidden])')]
    const at = tabs.indexOf(event.target as HTMLElement)
    if (at < 0 || !STEPS[event.key]) return
    event.preventDefault()
    const next = tabs.at((at + STEPS[event.key]) % tabs.length)
    next?.click()
    next?.focus()
  })
}

export function markTab(tab: HTMLElement, isChosen: boolean): void {
  Object.assign(tab, { ariaSelected: String(isChosen), tabIndex: isChosen ? 0 : -1 })
}
