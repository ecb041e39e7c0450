// Redrawing a part of a panel while the user works in it: only what changed is written, and the focus stays.

const written = new WeakMap<Element, string>()

const IDENTITY = ["zr", "noteId", "sceneId", "sentenceId", "themeKey", "status"]

const identityOf = ({ tagName, dataset }: HTMLElement) =>
  JSON.stringify([tagName, ...IDENTITY.map(name => dataset[name])])

const controlsLike = (container: Element, identity: string) =>
  [...container.querySelectorAll<HTMLElement>("button, input, select, textarea, summary")].filter(
    control => identityOf(control) === identity,
  )

/** When `rewrite` replaces the control that has the focus, its successor gets the focus and the caret. */
export function keepingFocus(container: Element, rewrite: () => void) {
  const focused = document.activeElement as HTMLInputElement | null
  if (!focused || !container.contains(focused)) return rewrite()
  const identity = identityOf(focused)
  const position = controlsLike(container, identity).indexOf(focused)
  const { selectionStart, selectionEnd } = focused

  rewrite()
  if (document.activeElement === focused) return
  const successor = controlsLike(container, identity)[position] as HTMLInputElement | undefined
  successor?.focus({ preventScroll: true })
  if (typeof selectionStart === "number") successor?.setSelectionRange(selectionStart, selectionEnd)
}

export function fill(slot: Element, html: string) {
  if (written.get(slot) === html) return
  written.set(slot, html)
  keepingFocus(slot, () => {
    slot.innerHTML = html
  })
}

/** Makes a list hold one element for each markup. An element whose markup is unchanged stays as it is. */
export function fillList(list: Element, items: readonly string[]) {
  const wanted = new Set(items)
  const kept = new Map<string, Element>()
  for (const child of [...list.children]) {
    const html = written.get(child) ?? ""
    if (wanted.has(html) && !kept.has(html)) kept.set(html, child)
    else child.remove()
  }

  const template = document.createElement("template")
  let next = list.firstElementChild
  for (const html of items) {
    let element = kept.get(html)
    kept.delete(html)
    if (!element) {
      template.innerHTML = html
      element = template.content.children[0]
      written.set(element, html)
    }
    if (element === next) next = element.nextElementSibling
    else list.insertBefore(element, next)
  }
}

/** Changes the text where it stands: a new node would make every `:has()` rule around it look again. */
export function setText(element: Element, text: string) {
  const { firstChild, lastChild } = element
  if (!(firstChild instanceof Text) || firstChild !== lastChild) element.textContent = text
  else if (firstChild.data !== text) firstChild.data = text
}

/** A line that takes no room while it has nothing to say. */
export function showLine(line: HTMLElement, text: string) {
  setText(line, text)
  line.hidden = !text
}

/** Some engines end a composition before the key that ended it, which then only shows in the key code. */
export const isComposing = (event: KeyboardEvent) => event.isComposing || event.keyCode === 229

export function capturePointer(element: Element, { pointerId }: PointerEvent) {
  try {
    element.setPointerCapture(pointerId)
  } catch {
    // A synthetic pointer cannot be captured, and its drag works without.
  }
}
