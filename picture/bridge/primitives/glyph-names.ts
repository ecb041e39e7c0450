/*
 * Joins two name lists into one frozen list, visual kinds first.
 */
import { visualKinds } from "../../../contracts/board/visuals.ts"
import { DOT_MATRIX_GLYPHS } from "../../brand/particle-symbols.ts"

export const PARTICLE_GLYPHS = Object.freeze([...visualKinds, ...DOT_MATRIX_GLYPHS] as const)
