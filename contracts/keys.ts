import * as z from "zod"

/** Scene ids, sentence ids and diagram node ids: safe as keys of any record. */
export const recordKeySchema = z.string().regex(/^(?!(?:__proto__|constructor|prototype)$)[A-Za-z0-9_-]{1,100}$/)

/** A picture, video or sound of the workspace library. */
export const assetIdSchema = z.string().regex(/^[0-9a-f]{24}-[0-9a-f]{12}$/)

export const hexColorSchema = z.string().regex(/^#[0-9A-Fa-f]{6}$/)
