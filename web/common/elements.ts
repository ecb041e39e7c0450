// The few things that every view does with elements. Text always goes in as text, never as markup.

/** An element of the page's own markup; its absence is a fault of the build. */
export function byId<Found extends HTMLElement = HTMLElement>(id: string): Found {
  const found = document.getElementById(id)
  if (!found) throw new Error(`The page has no element #${id}`)
  return found as Found
}

export function element<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className = "", text?: string) {
  const made = document.createElement(tag)
  if (made instanceof HTMLButtonElement) made.type = "button"
  if (className) made.className = className
  if (text !== undefined) made.textContent = text
  return made
}

/** The same text is not written again: a live region would repeat it, and a selection in it would be lost. */
export function writeText(target: HTMLElement, text: string): void {
  if (target.textContent !== text) target.textContent = text
}

/** Hidden while it has nothing to say. */
export function showText(target: HTMLElement, text: string): void {
  writeText(target, text)
  target.hidden = !text
}

/** As if the user had deleted it, so that Ctrl+Z brings the text back. The field has the focus. */
export function emptyField(field: HTMLInputElement | HTMLTextAreaElement): void {
  field.select()
  document.execCommand("delete")
}

/**
 * With the keyboard every step through a closed list is a change. There the choice counts on Enter, or when the list is left.
 */
export function onChoice(list: HTMLSelectElement, take: () => unknown): void {
  let isStepping = false
  let isWaiting = false
  const settle = () => {
    if (isWaiting) take()
    isWaiting = false
  }
  list.addEventListener("keydown", event => {
    // These open the list, and what is chosen in there is meant.
    isStepping = !event.altKey && event.key !== " " && event.key !== "Enter"
    if (event.key !== "Enter" || !isWaiting) return
    event.preventDefault()
    settle()
  })
  list.addEventListener("pointerdown", () => {
    isStepping = false
  })
  list.addEventListener("change", () => {
    isWaiting = true
    if (!isStepping) settle()
  })
  list.addEventListener("blur", settle)
}

/** Runs a button's action once at a time, and gives the button its keyboard focus back afterwards. */
export async function whileDisabled(button: HTMLElement & { disabled: boolean }, action: () => unknown): Promise<void> {
  if (button.disabled) return
  const focused = document.activeElement === button
  button.disabled = true
  try {
    await action()
  } finally {
    button.disabled = false
    if (focused && document.activeElement === document.body) button.focus({ preventScroll: true })
  }
}

/** A menu closes on a click elsewhere and on Escape, which gives the focus back to its button. */
export function closeMenuOnLeave(menu: HTMLDetailsElement, inside: Node = menu): void {
  const doc = menu.ownerDocument
  doc.addEventListener("click", event => {
    if (!event.composedPath().includes(inside)) menu.open = false
  })
  // A click into the player's frame reaches this page only as a loss of focus.
  doc.defaultView?.addEventListener("blur", () => {
    if (doc.activeElement instanceof HTMLIFrameElement) menu.open = false
  })
  const closeOnEscape = (event: KeyboardEvent) => {
    if (event.key !== "Escape" || !menu.open) return
    event.preventDefault()
    menu.open = false
    menu.querySelector("summary")?.focus()
  }
  doc.addEventListener("keydown", closeOnEscape, { capture: true })
}

/** Hands over the first file of a drop. Dragged text is left to the field that it is dropped on. */
export function onDroppedFile(zone: HTMLElement, take: (file: File) => unknown): void {
  for (const type of ["dragenter", "dragover"] as const) {
    zone.addEventListener(type, event => {
      if (event.dataTransfer?.types.includes("text/plain") && !event.dataTransfer.types.includes("Files")) return
      event.preventDefault()
      zone.classList.add("dragging")
    })
  }
  zone.addEventListener("dragleave", ({ relatedTarget }) => {
    if (!zone.contains(relatedTarget as Node | null)) zone.classList.remove("dragging")
  })
  zone.addEventListener("drop", event => {
    zone.classList.remove("dragging")
    const file = event.dataTransfer?.files[0]
    if (!file) return
    event.preventDefault()
    take(file)
  })
}
