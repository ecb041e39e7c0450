import { readFileSync } from "node:fs"
import { configFile } from "../../base/disk/paths.ts"

export type Tier = "hard" | "style"
export type FloorGroup = { tier: Tier; [floor: string]: number | boolean | string }
type FloorOverrides = Record<string, Record<string, unknown>>

/** How a finding is taken, by its code. */
type FloorRule = {
  tier: Tier
  /** The floor that it is measured against: group, dot, key. */
  floor?: string
  overridable: boolean
}

export type DimensionRow = {
  /** Also the group whose floors stand in the rule. */
  id: string
  dimension: string
  perception: string
  /** Names floors in braces. */
  rule: string
  codes: string[]
  source: string
  tests: string[]
  coverage: string
  tier: Tier
  severity: "error" | "warning"
  hint: string
}

type PerceptualConfig = {
  schemaVersion: number
  floors: Record<string, FloorGroup>
  byGenre: Record<string, FloorOverrides>
  byProfile: Record<string, FloorOverrides>
  rules: Record<string, FloorRule>
  dimensions: DimensionRow[]
  /** Only documented. */
  additionalRows: DimensionRow[]
}

/** The installed floors that finished films are measured against. */
export const perceptualConfig: PerceptualConfig = JSON.parse(readFileSync(configFile("perceptual-floors.json"), "utf8"))
