/** The nearest value from 0 to 1. */
export const clamp = (value: number) => Math.min(1, Math.max(0, value))
