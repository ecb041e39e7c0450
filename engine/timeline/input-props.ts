/** The input properties of the render, also keys that the composition doesn't know; nothing outside a render. */
export function getInputProps<T extends Record<string, unknown> = Record<string, unknown>>(): T {
  const setup = typeof window === "undefined" ? undefined : window.sorvane_setup
  return (setup?.inputProps ?? {}) as T
}
