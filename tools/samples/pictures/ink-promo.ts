// The characters that the ink film writes with a brush.
import { brushTable } from "../paint/outlines.ts"
import type { Carried } from "../paint/source.ts"

const NAME = "澄幕"

export const modules: Record<string, Carried> = {
  "ink-open": { tables: brushTable(NAME) },
  "ink-finale": { tables: brushTable(`${NAME}以字作画`) },
}
