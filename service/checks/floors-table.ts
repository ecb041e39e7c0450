import table from "../../config/perceptual-floors.json" with { type: "json" }

export type FloorGroup = { tier: string; [floor: string]: number | boolean | string }
export type FloorOverrides = Record<string, Record<string, unknown>>

/** The installed floors that finished films are measured against. */
export const perceptualConfig: {
  schemaVersion: number
  floors: Record<string, FloorGroup>
  byGenre: Record<string, FloorOverrides>
  byProfile: Record<string, FloorOverrides>
} = table
