// The render model of a work, stored as project.json: everything that draws, plays, mixes or checks a film reads it.
import * as z from "zod"
import {
  clipReferenceSchema,
  componentSchema,
  diagramEdgeShape,
  diagramNodeShape,
  diagramShape,
  metricSchema,
  sceneAssetSchema,
  visualStyles,
} from "../board/storyboard.ts"
import { visualKindSchema } from "../board/visuals.ts"
import type { SceneCodeProjection } from "../code/scene-code.ts"
import { platformSchema } from "../workbench/settings.ts"
import { outroVariants } from "./outro-variants.ts"
import { compiledTimelineSchema, transitionOutSchema, transitionsSchema } from "./transitions.ts"

export const sceneTypes = ["intro", "keypoints", "flow", "chart", "comparison", "outro"] as const

// An open record keeps keys that it does not declare (`beats`, `soundtrack`, a scene's notices), while its type lists
// only the declared ones, so that a misspelt field is still an error of the type check.
const open = <Shape extends z.ZodRawShape>(shape: Shape) => z.looseObject(shape) as unknown as z.ZodObject<Shape>

/**
 * At least one node is required, while edges must be present but may be an empty list, so a single
 * unconnected node is valid. A node's `media` is a key into the project's `sceneMedia`.
 */
export const renderDiagramSchema = diagramShape.extend({
  nodes: z.array(diagramNodeShape.extend({ media: z.string().optional() })).min(1),
  edges: z.array(diagramEdgeShape),
})

/** Frames are scene-local. `marks` holds one pair of frames for every character of `text` that is not white space. */
export const captionSchema = z.strictObject({
  text: z.string(),
  startFrame: z.number(),
  endFrame: z.number(),
  marks: z.array(z.tuple([z.number(), z.number()])).optional(),
})

/**
 * Used both for one scene and for a whole work. The sizes and the duration must be whole numbers
 * above zero, but fps may be fractional, such as 29.97. Being closed, the record refuses any key
 * not listed here.
 */
export const externalRemotionSchema = z.strictObject({
  kind: z.literal("remotion"),
  mode: z.enum(["in-place", "copied"]).optional(),
  sourceDir: z.string(),
  projectDir: z.string(),
  composition: z.string(),
  entry: z.string().optional(),
  width: z.int().positive(),
  height: z.int().positive(),
  fps: z.number().positive(),
  durationInFrames: z.int().positive(),
})

/**
 * The scene before timing: it has no frame count, audio or captions, which timedSceneSchema adds.
 * `diagram` may be null as well as absent, so readers must allow for both. `durationMode` and
 * `fixedSeconds` are validated independently of each other.
 */
export const renderSceneSchema = open({
  id: z.string(),
  type: z.enum(sceneTypes),
  kicker: z.string(),
  title: z.string(),
  bullets: z.array(z.string()),
  narration: z.string(),
  sourceQuote: z.string(),
  nodes: z.array(z.string()),
  metrics: z.array(metricSchema),
  visual: visualKindSchema.optional(),
  diagram: renderDiagramSchema.nullable().optional(),
  component: componentSchema.optional(),
  sentences: z.array(open({ id: z.string(), text: z.string() })).optional(),
  assets: z.array(sceneAssetSchema).optional(),
  transitionOut: transitionOutSchema.optional(),
  clip: clipReferenceSchema.optional(),
  durationMode: z.enum(["narration", "clip", "fixed"]).optional(),
  fixedSeconds: z.number().positive().optional(),
})

/**
 * The smallest valid range is start 0, end 1, and paragraphs count from 1. The two refinements
 * compare fields, which the single field checks cannot do: start 4 with end 4 is refused, and a
 * "closest-match" needs a quote that is more than white space. Each names a path so that the issue
 * lands on the field concerned.
 */
const sourceRangeSchema = z
  .strictObject({
    start: z.int().min(0),
    end: z.int().positive(),
    paragraph: z.int().positive(),
    method: z.enum(["exact", "normalized-whitespace", "closest-match"]),
    originalQuote: z.string().min(1).optional(),
    showSourceBadge: z.boolean().optional(),
  })
  .refine(range => range.end > range.start, { path: ["end"], message: "source range must be nonempty" })
  .refine(range => range.method !== "closest-match" || range.originalQuote?.trim(), {
    path: ["originalQuote"],
    message: "repair requires the original quote",
  })

/**
 * All four colours are optional here, whereas the project's own theme requires every one, so a
 * range may name just the accent.
 */
const themeRangeSchema = z.strictObject({
  id: z.string().optional(),
  from: z.number(),
  to: z.number(),
  theme: z.strictObject({
    background: z.string().optional(),
    accent: z.string().optional(),
    text: z.string().optional(),
    muted: z.string().optional(),
  }),
})

/**
 * Extending keeps the record open, so undeclared scene keys survive parsing here too. The
 * duration, audio source and captions are required, but an empty audio string and an empty caption
 * list are valid. Without a compiled timeline, contentLength sums these durations: scenes of 90
 * and 60 frames give 150.
 */
export const timedSceneSchema = renderSceneSchema.extend({
  sourceRange: sourceRangeSchema.nullable().optional(),
  durationInFrames: z.number(),
  audioSrc: z.string(),
  captions: z.array(captionSchema),
  sentenceCaptions: z.array(captionSchema).optional(),
  // The scene-code compiler writes this record and vouches for it.
  code: (z.any() as unknown as z.ZodType<SceneCodeProjection>).optional(),
  external: externalRemotionSchema.optional(),
  themeRanges: z.array(themeRangeSchema).optional(),
})

/**
 * Every metadata field must be present, though its text may be empty. Duration and audio flag are
 * optional because the same record also describes still images.
 */
export const sceneMediaAssetSchema = z.strictObject({
  assetId: z.string(),
  src: z.string(),
  fit: z.enum(["contain", "cover"]),
  alt: z.string(),
  width: z.number(),
  height: z.number(),
  kind: z.enum(["image", "svg", "video", "audio"]).optional(),
  fallbackSrc: z.string().optional(),
  durationSeconds: z.number().optional(),
  hasAudio: z.boolean().optional(),
  metadata: z.strictObject({
    kind: z.enum(["figma", "web", "local"]),
    url: z.string(),
    title: z.string(),
    credit: z.string(),
    license: z.string(),
    description: z.string(),
  }),
})

/**
 * Stricter than the scene media record: size and duration must be above zero, and the audio flag
 * must be given. `sourceVideo` is either true or absent; false is refused.
 */
export const clipMediaAssetSchema = z.strictObject({
  assetId: z.string(),
  src: z.string(),
  width: z.number().positive(),
  height: z.number().positive(),
  durationSeconds: z.number().positive(),
  hasAudio: z.boolean(),
  sourceVideo: z.literal(true).optional(),
  orientation: z.enum(["landscape", "portrait", "square"]),
})

/**
 * The top level is open, so a misspelt optional key passes parsing unnoticed and only the type
 * check catches it; nested closed records such as `music` refuse one. `brandOutro` is absent when
 * there is no outro, as its variants include no "off". Without a timeline, filmLength adds the
 * outro's frames to those of the scenes: 150 and 45 give 195.
 */
export const videoProjectSchema = open({
  title: z.string(),
  subtitle: z.string().optional(),
  sourceTitle: z.string().optional(),
  sourceUrl: z.string().optional(),
  transitions: transitionsSchema.optional(),
  timeline: compiledTimelineSchema.optional(),
  scenes: z.array(timedSceneSchema),
  external: externalRemotionSchema.optional(),
  fps: z.number(),
  width: z.number(),
  height: z.number(),
  presenter: z.boolean(),
  platform: platformSchema.optional(),
  visualStyle: z.enum(visualStyles).optional(),
  typographyPreset: z.enum(["poetry", "science"]).optional(),
  brandOutro: z
    .strictObject({
      variant: z.enum(outroVariants),
      version: z.literal([1, 2, 3, 4, 5]).optional(),
      durationInFrames: z.number(),
    })
    .optional(),
  // Keys: a scene id, `<sceneId>#<slot>`, or the media key of a diagram node.
  sceneMedia: z.record(z.string(), sceneMediaAssetSchema).optional(),
  clipMedia: z.record(z.string(), clipMediaAssetSchema).optional(),
  timelineAudioSrc: z.string().optional(),
  voiceMuted: z.boolean().optional(),
  captionStyle: z.enum(["clean", "box"]).optional(),
  theme: z.strictObject({ background: z.string(), accent: z.string(), text: z.string(), muted: z.string() }),
  music: z.strictObject({ src: z.string(), volume: z.number() }),
})

export type Caption = z.infer<typeof captionSchema>
export type RenderScene = z.infer<typeof renderSceneSchema>
/**
 * `code` has its full type here although parsing accepts any value for it, so a successful parse
 * proves nothing about that field's shape.
 */
export type TimedScene = z.infer<typeof timedSceneSchema>
export type SceneMediaAsset = z.infer<typeof sceneMediaAssetSchema>
export type ClipMediaAsset = z.infer<typeof clipMediaAssetSchema>
/**
 * Inferred from the schema, so a changed field reaches every user of the type, including the
 * length functions that pick `scenes`, `timeline` and `brandOutro` from it. Undeclared keys kept
 * by parsing do not appear in it.
 */
export type VideoProject = z.infer<typeof videoProjectSchema>
export type SceneType = (typeof sceneTypes)[number]
