/*
 * Turns an unknown answer into a typed film verdict or throws. The schema settles shapes, lengths
 * and ranges; the function then checks what depends on the film, namely its scene ids.
 */
import * as z from "zod"
import { refusal } from "./refusal.ts"

export const dimensionIds = ["subject", "composition", "text", "sync", "hook", "color"] as const

const text = z.string().trim().min(1).max(1800)
const score = z.number().min(0).max(10)

export const filmReviewSchema = z.strictObject({
  score,
  weakestSceneId: z.string().min(1),
  reason: text,
  suggestion: text,
  repeatedCompositions: z.array(z.strictObject({ sceneIds: z.array(z.string()).min(2), reason: text })).max(120),
  dimensions: z.array(z.strictObject({ id: z.enum(dimensionIds), score: score.nullable(), reason: text })).length(6),
  remainingIssues: z.array(text).max(30),
  limitations: z.array(text).min(1).max(30),
})

export type FilmReviewVerdict = z.infer<typeof filmReviewSchema>

export function validateFilmReview(value: unknown, sceneIds: readonly string[]): FilmReviewVerdict {
  const verdict = filmReviewSchema.parse(value)
  const isScene = (id: string) => sceneIds.includes(id)
  // Six entries with six different ids mean that each dimension is judged exactly once. A
  // repetition needs two different scenes: ["a", "a"] passes the schema's minimum of two but fails
  // here.
  const isSound =
    isScene(verdict.weakestSceneId) &&
    verdict.repeatedCompositions.every(({ sceneIds }) => new Set(sceneIds).size >= 2 && sceneIds.every(isScene)) &&
    new Set(verdict.dimensions.map(({ id }) => id)).size === dimensionIds.length
  if (!isSound) throw refusal("REVIEW_SCENE_OR_DIMENSION_INVALID")
  return verdict
}
