/** Makes the element a disclosure menu, and answers what closes it. */
export function installOpenMenu(menu: HTMLElement | null, doc: Document = document): (() => void) | undefined {
  const panel = menu?.querySelector<HTMLElement>(".home-open-options")
  const toggle = [...(menu?.querySelectorAll("button") ?? [])].find(button => !panel?.contains(button))
  if (!menu || !panel || !toggle) return undefined

  const setOpen = (open: boolean) => {
    panel.hidden = !open
    toggle.ariaExpanded = String(open)
  }
  const close = () => setOpen(false)
  const closeToToggle = () => {
    close()
    toggle.focus()
  }
  toggle.addEventListener("click", () => setOpen(Boolean(panel.hidden)))
  // Before the entry acts: a dialog that it opens gives the keyboard back to whatever had it.
  panel.addEventListener("click", closeToToggle, { capture: true })
  for (const type of ["pointerdown", "click"]) {
    doc.addEventListener(type, ({ target }) => menu.contains(target as Node) || close())
  }
  doc.addEventListener("keydown", ({ key }) => key === "Escape" && !panel.hidden && closeToToggle())
  return close
}
