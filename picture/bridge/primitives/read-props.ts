// Scene code passes what it likes; only finite numbers count.
import { clamp } from "../../clamp.ts"

export function numberOr(value: unknown, fallback: number): number {
  return typeof value === "number" && Number.isFinite(value) ? value : fallback
}

export function unitOr(value: unknown, fallback: number): number {
  return clamp(numberOr(value, fallback))
}

export const ACCENT = Object.freeze({ dark: "#C9F65A", light: "#78A31B" })
export const SECONDARY = Object.freeze({ dark: "#57D9E8", light: "#157B89" })
