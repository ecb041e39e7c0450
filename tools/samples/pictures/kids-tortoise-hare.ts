// The tortoise and the hare: watercolour. The day runs from a clear morning to a golden evening.
import type { Carried, Picture } from "../paint/source.ts"
import { finish } from "./kids-tortoise-hare/finish.ts"
import { path } from "./kids-tortoise-hare/path.ts"
import { stickers } from "./kids-tortoise-hare/poses.ts"
import { start } from "./kids-tortoise-hare/start.ts"

export const pictures: Record<string, Picture> = {
  "bg-start": { paint: start, seed: 12 },
  "bg-path": { paint: path },
  "bg-finish": { paint: finish },
  ...stickers,
}

export const modules: Record<string, Carried> = { "kt-race": { pictures: Object.keys(pictures) } }
