// What every film of the series carries.
import type { Picture } from "../../paint/source.ts"
import { poses } from "./child.ts"
import { room } from "./room.ts"
import { yard } from "./yard.ts"

export const shared: Record<string, Picture> = {
  sheet: { paint: poses, size: [1272, 1236], width: 1272 },
  yard: { paint: yard },
  table: { paint: room },
}
