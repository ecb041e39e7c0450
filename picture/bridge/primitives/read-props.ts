// Scene code passes what it likes; only finite numbers count.

export function numberOr(value: unknown, fallback: number): number {
  return typeof value === "number" && Number.isFinite(value) ? value : fallback
}

export function unitOr(value: unknown, fallback: number): number {
  return Math.min(1, Math.max(0, numberOr(value, fallback)))
}

export const ACCENT = Object.freeze({ dark: "#C9F65A", light: "#78A31B" })
export const SECONDARY = Object.freeze({ dark: "#57D9E8", light: "#157B89" })
