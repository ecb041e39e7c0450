// When the control that has the keyboard disappears, the browser leaves the focus with the page's body, and whoever has no
// pointer begins again at the top. The next item takes it, or else what had opened the place that is gone.

const CONTROLS = "a[href], button, input, select, textarea, summary, [tabindex='0']"
const REMEMBERED = 8

/** Where a control stood, from the inside out. */
type Place = { control: HTMLElement; path: { parent: Element; index: number }[] }

function placeOf(control: HTMLElement): Place {
  const path = []
  for (let child: Element = control; child.parentElement; child = child.parentElement) {
    path.push({ parent: child.parentElement, index: [...child.parentElement.children].indexOf(child) })
  }
  return { control, path }
}

const isShown = (element: Element) => element.isConnected && element.checkVisibility({ visibilityProperty: true })
const takesFocus = (element: Element) => isShown(element) && !element.matches(":disabled, [inert] *, [tabindex='-1']")
const controlsIn = (element: Element) =>
  [element, ...element.querySelectorAll(CONTROLS)].filter(found => found.matches(CONTROLS) && takesFocus(found))

/** The one that has moved up into the place, or else the last before it. */
function neighbour({ parent, index }: Place["path"][number]): Element | undefined {
  const children = [...parent.children]
  return children.slice(index).flatMap(controlsIn)[0] ?? children.slice(0, index).flatMap(controlsIn).at(-1)
}

export function keepFocusInPlace(doc: Document = document): void {
  let current: Place | undefined
  let isChecking = false
  const pressed: Place[] = []

  function remember(): void {
    const focused = doc.activeElement
    // A pointer finds its own way, and a moved focus would take the film's keys from it.
    const isReached = focused instanceof HTMLElement && focused !== doc.body && focused.matches(":focus-visible")
    current = isReached ? placeOf(focused) : undefined
  }

  function successor({ path }: Place): Element | undefined {
    const remaining = path.filter(({ parent }) => isShown(parent))
    const [nearest, ...wider] = remaining
    const opener = () =>
      pressed
        .toReversed()
        .filter(({ control }) => !control.closest("dialog:not([open])"))
        .map(({ control, path }) => {
          if (takesFocus(control)) return control
          const stood = path.find(({ parent }) => isShown(parent))
          return stood && neighbour(stood)
        })
        .find(Boolean)
    return (nearest && neighbour(nearest)) ?? opener() ?? wider.map(neighbour).find(Boolean)
  }

  function check(): void {
    isChecking = false
    const focused = doc.activeElement
    if (!current || (focused !== doc.body && focused !== current.control)) return
    if (!isShown(current.control)) (successor(current) as HTMLElement | undefined)?.focus()
    // Left on purpose. One that is disabled while it works gets the focus back.
    else if (focused === doc.body && !current.control.matches(":disabled")) current = undefined
  }

  doc.addEventListener("focusin", remember)
  doc.addEventListener("keydown", remember, { capture: true })
  doc.addEventListener("pointerdown", () => (current = undefined), { capture: true })
  doc.addEventListener(
    "click",
    ({ detail }) => {
      if (detail || !current) return
      pressed.push(current)
      if (pressed.length > REMEMBERED) pressed.shift()
    },
    { capture: true },
  )
  // In the next frame: by then whoever redraws a list has put the focus back where it belongs.
  new MutationObserver(() => {
    if (!current || isChecking) return
    isChecking = true
    requestAnimationFrame(check)
  }).observe(doc.body, { subtree: true, childList: true, attributeFilter: ["hidden", "open", "class"] })
}
