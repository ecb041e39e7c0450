/*
 * Holds the zod schemas for transitions at two stages: as a project declares them, and as they
 * stand in a compiled timeline. The value lists at the top feed both the schemas and the
 * TypeScript types. The declared side is strict and refuses unknown keys. It is built once for a
 * declaration on a scene and then extended with a place for the project's list. The compiled side
 * describes frames, windows and warnings, and checks the shape of the fields, not whether their
 * numbers agree.
 */
import * as z from "zod"
import { outroVariants } from "./outro-variants.ts"

/**
 * `as const` keeps the literal values, from which the types at the end of the file are made.
 */
export const transitionKinds = ["cut", "crossfade", "handoff", "wipe"] as const
export const transitionOverlaps = ["anchor", "trim"] as const
export const transitionEasings = ["smoothstep"] as const
export const sceneElements = ["background", "kicker", "title", "bullets", "particles", "captions"] as const

/**
 * Both ends of the feather range are allowed: 0 and 1 pass, 1.01 doesn't. The keys of this shape
 * also decide which parameter names a wipe accepts.
 */
export const wipeParamsSchema = z.strictObject({
  direction: z.enum(["left", "right", "up", "down"]).optional(),
  feather: z.number().min(0).max(1).optional(),
})

/**
 * lightPhase may be left out, but once given it needs both booleans.
 */
export const handoffParamsSchema = z.strictObject({
  lightPhase: z.strictObject({ from: z.boolean(), to: z.boolean() }).optional(),
})

/**
 * Accepts an empty object and refuses any key, so params: {} is fine on a cut.
 */
const noParamsSchema = z.strictObject({})

// Captions run on a track of their own and are never carried across.
const shareable = z.enum(sceneElements).exclude(["captions"])
/**
 * Loose, so extra keys on an entry pass, unlike extra keys on the declaration itself.
 */
const sharedElementSchema = z.union([
  shareable,
  z.looseObject({
    from: shareable,
    to: shareable,
    morph: z.looseObject({ from: z.string(), to: z.string() }).optional(),
  }),
])

/**
 * Spread into all four kinds. Optional here means absent or undefined; a null overlap fails, so it
 * has to be replaced before the schema is applied.
 */
const common = {
  overlap: z.enum(transitionOverlaps).optional(),
  sharedElements: z.array(sharedElementSchema).optional(),
  shared: z.array(z.unknown()).optional(),
  easing: z.literal(transitionEasings).optional(),
  transitionVisual: z.unknown().optional(),
}
const moving = z.number().gt(0)

/** A declaration that stands on its outgoing scene, whose place in the film locates it. */
export const transitionOutSchema = z.discriminatedUnion("kind", [
  z.strictObject({ kind: z.literal("cut"), duration: z.literal(0), ...common, params: noParamsSchema.optional() }),
  z.strictObject({ kind: z.literal("crossfade"), duration: moving, ...common, params: noParamsSchema.optional() }),
  z
    .strictObject({ kind: z.literal("handoff"), duration: moving, ...common, params: handoffParamsSchema.optional() })
    .refine(({ sharedElements, shared }) => sharedElements?.length || shared?.length, {
      path: ["sharedElements"],
      message: "handoff 需要 sharedElements 或 shared 节点声明",
    }),
  z.strictObject({ kind: z.literal("wipe"), duration: moving, ...common, params: wipeParamsSchema.optional() }),
])

// Whether `after` and `between` name a real boundary is judged against the scenes, where the answer can say what is wrong.
const place = { after: z.unknown().optional(), between: z.unknown().optional() }
/**
 * The names depend on the order of the options above. The handoff carries a refinement, which
 * safeExtend keeps, so it must stay matched with the third one.
 */
const [cut, crossfade, handoff, wipe] = transitionOutSchema.options

/** A declaration of the project's own list. */
export const transitionSchema = z.discriminatedUnion("kind", [
  cut.extend(place),
  crossfade.extend(place),
  handoff.safeExtend(place),
  wipe.extend(place),
])

/**
 * Judges the entries one by one. Repeated boundaries and mixed overlaps pass here.
 */
export const transitionsSchema = z.array(transitionSchema)

/**
 * A whole number, though not necessarily a positive one.
 */
const frame = z.int()
/**
 * transitionIndex ties a window to its transition. That start comes before end isn't checked.
 */
const windowSchema = z.object({ transitionIndex: frame, start: frame, end: frame })

/**
 * Both overlaps must be present, with null for none; leaving the key out fails.
 */
const timelineSegmentSchema = z.object({
  index: frame,
  sceneId: z.string(),
  start: frame,
  end: frame,
  durationInFrames: frame,
  visibleStart: frame,
  overlapIn: windowSchema.nullable(),
  overlapOut: windowSchema.nullable(),
  exclusiveStart: frame,
  exclusiveEnd: frame,
})

/**
 * Narrower than a declaration: overlap, easing and params are required, and shared elements are
 * objects, not bare names. Of the two scene indexes only inIndex may be null.
 */
const resolvedTransitionSchema = z.object({
  index: frame,
  kind: z.enum(transitionKinds),
  overlap: z.enum(transitionOverlaps),
  from: z.string(),
  to: z.string(),
  outIndex: frame,
  inIndex: frame.nullable(),
  duration: z.number(),
  durationInFrames: frame,
  sharedElements: z.array(z.looseObject({ from: z.string(), to: z.string() })),
  params: z.record(z.string(), z.unknown()),
  easing: z.string(),
  transitionVisual: z.unknown(),
  start: frame,
  end: frame,
  particleHandoff: z.object({ from: z.string(), to: z.string() }).optional(),
  nodeIds: z.array(z.unknown()).optional(),
  nodeHandoffs: z.array(z.unknown()).optional(),
})

const outroWindowSchema = z.looseObject({
  variant: z.enum(outroVariants),
  version: z.number().optional(),
  durationInFrames: frame,
  start: frame,
  visibleStart: frame,
  originalStart: frame,
  end: frame,
})

/**
 * `code` selects the variant. The caption frames are all optional, and the schema doesn't tie them
 * to `side`, so a reader must check each before using it.
 */
const timelineWarningSchema = z.discriminatedUnion("code", [
  z.object({
    code: z.literal("HANDOFF_FALLBACK_CROSSFADE"),
    transitionIndex: frame,
    from: z.string(),
    to: z.string(),
    requestedKind: z.literal("handoff"),
    resolvedKind: z.literal("crossfade"),
    reason: z.string(),
  }),
  z.object({
    code: z.literal("CAPTION_IN_OVERLAP"),
    side: z.enum(["outgoing", "incoming"]),
    scene: z.string(),
    caption: z.string(),
    captionEnd: frame.optional(),
    overlapLocalStart: frame.optional(),
    captionStart: frame.optional(),
    overlapLocalEnd: frame.optional(),
  }),
])

/**
 * fps has to be a whole number, so 29.97 is refused. brandOutro is null when there is none, not
 * missing. The policy isn't compared with the overlaps of the transitions.
 */
export const compiledTimelineSchema = z.object({
  policy: z.enum(transitionOverlaps),
  fps: frame,
  segments: z.array(timelineSegmentSchema),
  transitions: z.array(resolvedTransitionSchema),
  brandOutro: outroWindowSchema.nullable(),
  totalDurationInFrames: frame,
  contentDurationInFrames: frame,
  warnings: z.array(timelineWarningSchema),
})

/**
 * Adding a kind to the list widens this type, and records keyed by it, such as the accepted
 * parameters, then fail to compile until they have an entry for it.
 */
export type TransitionKind = (typeof transitionKinds)[number]
export type TransitionOverlap = (typeof transitionOverlaps)[number]
export type CompiledTimeline = z.infer<typeof compiledTimelineSchema>
export type TimelineSegment = z.infer<typeof timelineSegmentSchema>
export type ResolvedTransition = z.infer<typeof resolvedTransitionSchema>
export type OutroWindow = z.infer<typeof outroWindowSchema>
export type TimelineWarning = z.infer<typeof timelineWarningSchema>
