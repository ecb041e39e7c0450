// Plain values as they come from outside: from a file, a request or a message.

export type Fields = Record<string, unknown>

export const isRecord = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/** What is no record has no fields. */
export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {})

/** What is no list has no items. */
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** A text that is more than white space. */
export const isFilled = (value: unknown): value is string => typeof value === "string" && value.trim() !== ""

export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value)

export const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high)
