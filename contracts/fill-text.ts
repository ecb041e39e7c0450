export type TextValues = Readonly<Record<string, string | number>>

/** Puts the values into their {name} placeholders; one without a value stays as it stands. */
export function fillText(text: string, values: TextValues): string {
  return text.replace(/\{(\w+)\}/g, (whole, name) => (Object.hasOwn(values, name) ? String(values[name]) : whole))
}
