/** Seconds to the millisecond, and shares to a tenth of a percent. */
export const thousandths = (value: number): number => Math.round(value * 1000) / 1000
