/*
 * Turns a declaration into a composition record. `declared` fills gaps with 0 and checks nothing;
 * `resolveMetadata` builds on it, lets `calculateMetadata` override values, and throws on a size,
 * rate or length that can't be used.
 */
import type { CompositionRecord } from "../film-page.ts"
import type { Declaration } from "./composition.tsx"

/** The composition as declared. */
export function declared(declaration: Declaration): CompositionRecord {
  const { id, width = 0, height = 0, fps = 0, durationInFrames = 0, defaultProps = {} } = declaration
  return { id, width, height, fps, durationInFrames, defaultProps, props: defaultProps }
}

/** The composition as it is drawn with these input properties. */
export async function resolveMetadata(
  declaration: Declaration,
  inputProps: Record<string, unknown>,
): Promise<CompositionRecord> {
  const record = declared(declaration)
  // The merge is shallow: an input property replaces a default of the same name whole, nested
  // objects included.
  const given = { ...record.defaultProps, ...inputProps }
  const calculated = await declaration.calculateMetadata?.({
    props: given,
    defaultProps: record.defaultProps,
    compositionId: record.id,
    abortSignal: new AbortController().signal,
    isRendering: true,
  })
  const { id, defaultProps } = record
  const size = (name: "width" | "height" | "fps" | "durationInFrames") => {
    // Only null or undefined falls back to the declaration, so a calculated width of 0 throws. The
    // raw declaration is read so that the error shows undefined, not the 0 of `declared`.
    const value = calculated?.[name] ?? declaration[name]
    // An fps of 29.97 passes, a width of 1280.5 doesn't.
    const whole = name === "fps" || Number.isInteger(value)
    if (typeof value === "number" && Number.isFinite(value) && value > 0 && whole) return value
    const rule = name === "fps" ? "a number above 0" : "a whole number above 0"
    throw Error(`The ${name} of the composition "${id}" must be ${rule}, but is ${String(value)}`)
  }
  return {
    id,
    width: size("width"),
    height: size("height"),
    fps: size("fps"),
    durationInFrames: size("durationInFrames"),
    defaultProps,
    props: calculated?.props ?? given,
  }
}
