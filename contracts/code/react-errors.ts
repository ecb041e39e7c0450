// The React that draws films is the fast one, whose errors are numbers. Authors and their agents need the words.

const UNCALLED = "A component is probably not exported or imported under this name."
/**
 * Ends the four texts about hooks that differ between renders: 300, 310, 311 and 467.
 */
const HOOK_ORDER = "Call every hook on every frame: before any early return, and outside conditions and loops."

/** By React's number; `%s` stands for the error's next argument. */
const WORDS: Record<string, string> = {
  31: "Objects are not valid as a React child (found: %s). Show one of its fields, or turn it into text.",
  60: "An element can have either children or dangerouslySetInnerHTML, not both.",
  61: "dangerouslySetInnerHTML must have the form { __html: … }.",
  62: "The style prop takes an object such as { color: 'red' }, not a text.",
  91: "dangerouslySetInnerHTML makes no sense on a <textarea>.",
  92: "A <textarea> can have either defaultValue or children, not both.",
  93: "A <textarea> can have at most one child.",
  130: `Element type is invalid: expected a tag name or a component, but got: %s.%s ${UNCALLED}`,
  137: "<%s> is a void element: it can have neither children nor dangerouslySetInnerHTML.",
  150: "An iterable child gave no iterator.",
  151: "An iterable child gave no iterator.",
  185: "Maximum update depth exceeded: an effect sets state on every run. Compute the value from the frame instead.",
  200: "The target of a portal is not a DOM element.",
  284: "A ref must be a function, an object from useRef, or null.",
  299: "The target container is not a DOM element.",
  300: `Rendered fewer hooks than the frame before. ${HOOK_ORDER}`,
  301: "Too many re-renders: state is set while rendering. Compute the value from the frame instead.",
  306: "A lazy component resolved to: %s. It must resolve to a component.%s",
  308: "Context can only be read while a component is rendering.",
  310: `Rendered more hooks than the frame before. ${HOOK_ORDER}`,
  311: `Hooks were called in another order than the frame before. ${HOOK_ORDER}`,
  321: "Invalid hook call: hooks work only inside the body of a component or of another hook.",
  407: "useSyncExternalStore needs getServerSnapshot here.",
  438: "use() takes a promise or a context, but got: %s.",
  440: "A function from useEffectEvent can't be called while rendering.",
  460: "use() was called inside try/catch, which swallowed its signal to wait.",
  467: `A hook was called that the first render did not call. ${HOOK_ORDER}`,
  474: "useActionState was updated while rendering.",
  479: "Optimistic state can't be updated while rendering.",
  482: "A component can't be async, nor make a new promise for use() on every render.",
  483: "Hooks don't work inside an async component.",
  485: "Form state can't be updated while rendering.",
  525: "An element of another version of React was rendered: a package brings its own copy of React.",
}

/**
 * The address runs to the next white space, and the closing sentence is optional, so a message cut
 * after its address still matches. The `g` flag puts every numbered error of a longer message into
 * words, and the text around them stays.
 */
const NUMBERED = /Minified React error #(\d+); visit (\S+)(?: for the full message.*?helpful warnings\.)?/g

/** Any other text stays as it is. */
export function reactErrorsInWords(message: string): string {
  // The replacement is a function because its result goes in literally. As a string, an argument
  // such as `$&` would be read as a replacement pattern.
  return message.replace(NUMBERED, (_, number: string, address: string) => {
    // Splits at `&` before decoding, so an encoded `%26` inside an argument doesn't end it early.
    const args = [...address.matchAll(/args\[\]=([^&]*)/g)].map(([, value]) => decoded(value))
    // Each `%s` takes the next argument, and a missing one becomes empty. Error 130 with the
    // arguments `undefined` and an empty text reads "but got: undefined. A component is
    // probably…". The list is used up by this, so it is built anew for each error.
    const words = WORDS[number]?.replace(/%s/g, () => args.shift() ?? "")
    // A number that has no entry in WORDS keeps its address, where the reader can look it up.
    return words ?? `React could not draw this (its error ${number}, explained at ${address}).`
  })
}

/** A message that was cut may end inside an escape. */
function decoded(value: string): string {
  // decodeURIComponent throws on a malformed escape. Without the catch, a value such as `cut%2`
  // would replace the scene's error with one about decoding.
  try {
    return decodeURIComponent(value)
  } catch {
    return value
  }
}
