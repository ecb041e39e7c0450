// Keys that play, seek and select are heard everywhere in the workbench and in its player. A control that was reached by
// keyboard keeps those that it answers itself. After a click the focus is only where the pointer was, and they mean the film.

const PRESSED =
  'button, summary, input, audio, video, [role="button"], [role="checkbox"], [role="switch"], [role="radio"], [role="tab"]'
const STEPPED = 'input, audio, video, [role="slider"], [role="separator"], [role="radio"]'
const STEPS = ["arrowleft", "arrowright", "arrowup", "arrowdown", "home", "end", "pageup", "pagedown"]

type Target = Partial<Pick<Element, "matches">> | null

/** `target` is that of a key event: the element that has the focus. */
export function keepsKey(target: Target, key: string): boolean {
  const name = key.toLowerCase()
  const controls = name === " " ? PRESSED : STEPS.includes(name) ? STEPPED : null
  return controls !== null && target?.matches?.(`:is(${controls}):focus-visible`) === true
}
