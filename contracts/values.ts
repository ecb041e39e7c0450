// Plain values as they come from outside: from a file, a request or a message.

export type Fields = Record<string, unknown>

export const isRecord = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value)

export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value)
