// The authored form of a work, storyboard.json; what may draw its scenes stands in components.ts. Types are inferred from
// the schemas and declared nowhere else.
import * as z from "zod"
import { transitionOutSchema } from "../film/transitions.ts"
import { type JsonSchema, strictOutput, toJsonSchema } from "../json-schema.ts"
import { assetIdSchema, hexColorSchema, recordKeySchema } from "../keys.ts"
import { componentSchema } from "./components.ts"
import { MAX_SCENES } from "./duration-budget.ts"
import { SCENE_TITLE_LENGTH } from "./short-title.ts"

export { stripNulls, toJsonSchema } from "../json-schema.ts"
export {
  CLIP_COMPONENTS,
  COMPONENT_NAMES,
  type Component,
  type ComponentId,
  componentContentParams,
  componentIds,
  componentSchema,
  componentSlots,
  componentStyles,
  metricSchema,
  SCENE_CODE_MODULE_PATTERN,
  SCENE_SLOT_PATTERN,
  templateSlots,
  type VisualStyle,
  visualStyles,
} from "./components.ts"
export { diagramEdgeShape, diagramNodeShape, diagramShape } from "./diagram.ts"
export { MAX_SCENES } from "./duration-budget.ts"
export { type VisualKind, visualKindSchema, visualKinds } from "./visuals.ts"

/**
 * The only version that `storyboardSchema` accepts; a board with any other number fails at
 * `contractVersion`.
 */
export const CONTRACT_VERSION = 3

/**
 * Any slot name that is not empty passes here. Whether the component takes it, and whether it is
 * bound twice, is checked in `validateStoryboardDetailed`.
 */
export const sceneAssetSchema = z.strictObject({
  slot: z.string().min(1),
  assetId: assetIdSchema.describe("导入素材后得到的编号，不是文件路径"),
  fit: z.enum(["contain", "cover"]).optional(),
  kind: z.enum(["image", "svg", "video", "audio"]).optional(),
})

/**
 * The end must lie after the start, and a missing start counts as 0: 2 to 9.5 passes, while an end
 * of 0 without a start is refused, as is an end equal to the start. The issue is placed on
 * `endSeconds`.
 */
export const clipReferenceSchema = z
  .strictObject({
    assetId: assetIdSchema,
    startSeconds: z.number().min(0).optional(),
    endSeconds: z.number().optional(),
    maxSeconds: z.literal([30, 60]).optional(),
    slot: z.enum(["left", "right", "top", "bottom", "full", "pip"]).optional(),
    fit: z.enum(["contain", "cover", "blur"]).optional(),
    enter: z.enum(["fade", "pop", "slide", "cut"]).optional(),
    exit: z.enum(["fade", "pop", "slide", "cut"]).optional(),
    audio: z.enum(["keep", "mute", "duck"]).optional(),
    captions: z.boolean().optional(),
  })
  .refine(clip => clip.endSeconds === undefined || clip.endSeconds > (clip.startSeconds ?? 0), {
    path: ["endSeconds"],
    message: "视频出点必须晚于入点",
  })

/**
 * `seconds` is required only for "fixed" and may be left out in the other modes. Where it is given
 * it must be above 0.
 */
const durationSchema = z
  .strictObject({ mode: z.enum(["narration", "clip", "fixed"]), seconds: z.number().positive().optional() })
  .refine(duration => duration.mode !== "fixed" || duration.seconds !== undefined, {
    path: ["seconds"],
    message: "fixed 时长需要 seconds",
  })

export const sceneSchema = z.strictObject({
  id: recordKeySchema,
  title: z.string().min(1).max(SCENE_TITLE_LENGTH).describe("屏显标题，建议 18 字以内"),
  kicker: z.string().optional().describe("标题上方的小字，建议 20 字以内"),
  bullets: z.array(z.string()).optional().describe("屏显要点，每条建议 20 字以内"),
  narration: z.string().max(450).describe("配音稿；由系统断句"),
  sourceQuote: z.string().optional().describe("支撑本幕的原文，逐字连续摘录"),
  sourceFigure: z.string().optional().describe("要展示的文档插图编号，例如 fig-1"),
  component: componentSchema.describe("画面由哪个组件来画"),
  assets: z.array(sceneAssetSchema).optional(),
  hold: z.number().min(0).optional().describe("旁白结束后多停留的秒数"),
  transition: transitionOutSchema.optional().describe("本幕如何交给下一幕"),
  clip: clipReferenceSchema.optional(),
  duration: durationSchema.optional().describe("不写则与旁白等长"),
  lyricRange: z.array(z.int().min(0)).length(2).optional().describe("本幕显示的歌词行：[起, 止)"),
})

/**
 * Shared by the music as a whole and by each of its changes, so both take the same moods.
 */
const moodSchema = z.enum(["calm", "bright", "tense"])
/**
 * A change names its scene by id; that the scene exists can only be checked in `storyboardSchema`,
 * which sees both.
 */
const musicSchema = z.strictObject({
  mood: moodSchema.optional(),
  energy: z.enum(["flat", "rise", "build-drop"]).optional(),
  tempo: z.number().min(40).max(180).optional(),
  changes: z.array(z.strictObject({ sceneId: recordKeySchema, mood: moodSchema })).optional(),
  genre: z.string().optional(),
  durationSeconds: z.number().positive().optional(),
})

/**
 * The id has its own pattern here, 1 to 100 letters, digits, "_" or "-", and not `assetIdSchema`.
 */
const soundtrackSchema = z.strictObject({
  assetId: z.string().regex(/^[A-Za-z0-9_-]{1,100}$/),
  lyrics: z.array(z.strictObject({ text: z.string(), start: z.number().min(0), end: z.number().min(0) })),
  beats: z.array(z.number()).optional(),
  bpm: z.number().optional(),
})

const paletteSchema = z.strictObject({
  primary: hexColorSchema,
  colors: z.array(hexColorSchema),
  source: z.enum(["logo", "first-figure"]),
})

/**
 * The object states what each field may hold; the refinement after it checks what spans fields,
 * and runs once the fields themselves are sound. The upper limit of scenes is in the object, but
 * the lower one is in the refinement, because it depends on the soundtrack and on what the only
 * scene is.
 */
export const storyboardSchema = z
  .strictObject({
    contractVersion: z.literal(CONTRACT_VERSION),
    title: z.string().min(1).max(60).describe("影片主标题，建议 22 字以内"),
    subtitle: z.string().optional(),
    sourceTitle: z.string().optional(),
    sourceUrl: z.string().optional(),
    scenes: z.array(sceneSchema).max(MAX_SCENES).describe("按播放顺序"),
    music: musicSchema.optional(),
    soundtrack: soundtrackSchema.optional().describe("给出时为歌曲影片，画面按歌曲计时"),
    palette: paletteSchema.optional(),
  })
  .superRefine(({ scenes, music, soundtrack }, ctx) => {
    // Adds an issue and goes on, so one parse reports all broken references. The path leads to the
    // field at fault, from which the validation derives the scene.
    const refuse = (path: (string | number)[], message: string) => ctx.addIssue({ code: "custom", path, message })
    const ids = new Set<string>()
    for (const [index, { id, lyricRange }] of scenes.entries()) {
      // The later scene is the one refused: with the same id at 0 and 2, the issue is at
      // scenes.2.id.
      if (ids.has(id)) refuse(["scenes", index, "id"], `场景编号重复：${id}`)
      ids.add(id)
      if (lyricRange && !soundtrack) refuse(["scenes", index, "lyricRange"], "lyricRange 需要 soundtrack")
    }
    // Must follow the loop over the scenes: `ids` has to be complete, or a change naming a later
    // scene would be refused.
    for (const [index, { sceneId }] of (music?.changes ?? []).entries()) {
      if (!ids.has(sceneId)) {
        refuse(["music", "changes", index, "sceneId"], `配乐变化引用了不存在的场景：${sceneId}`)
      }
    }
    // Undefined when there are no scenes, hence the optional access below.
    const [only] = scenes
    const mayStandAlone = soundtrack || only?.clip || only?.component.id === "external.remotion"
    if (scenes.length < 2 && !mayStandAlone) {
      refuse(["scenes"], `请使用 2～${MAX_SCENES} 个场景；单段用户视频可单幕`)
    }
  })

export type Scene = z.infer<typeof sceneSchema>
export type Storyboard = z.infer<typeof storyboardSchema>

/** Where the content of a field of earlier versions belongs now (its scenes' `type`, `nodes` and the like are migrated). */
export const REMOVED_FIELDS: Record<string, string> = {
  capability: "capability 已改为 component：{id, params}",
  role: "role 已移到 component.params.role（仅 classic.card）",
  sentences: "sentences 已移除：旁白只写在 narration，由系统断句",
  durationMode: "durationMode 已移到 duration.mode",
  fixedSeconds: "fixedSeconds 已移到 duration.seconds",
  transitionOut: "transitionOut 已改名为 transition",
  transitions: "transitions 已移到各幕的 transition，写在转出的那一幕",
  revealAt: "revealAt 已移除：图示按节点顺序揭示",
  particleTrack: "particleTrack 已移除，请改写为 scene.code 幕",
  profile: "profile 已移到制作设定的 visualStyle",
  profileSettings: "profileSettings 已移到制作设定",
  outro: "outro 已移到制作设定的 brandOutro",
}

/** Not voiced and without captions: such a scene lasts its fixed seconds. */
export function isPureVisualScene(scene: { narration?: unknown; duration?: unknown; [field: string]: unknown }) {
  // Takes scenes that have not been parsed, so a missing or null duration is read as an empty one
  // and each value is tested for its type.
  const { mode, seconds } = (scene.duration ?? {}) as { mode?: unknown; seconds?: unknown }
  const silent = typeof scene.narration === "string" && !scene.narration.trim()
  // Zero seconds do not count: a silent scene needs a length of its own.
  return silent && mode === "fixed" && typeof seconds === "number" && seconds > 0
}

/** The storyboard as it is offered to a drafting model, whose scenes may use only the given components. */
export function buildAiSchema({ ids }: { ids: readonly string[] }): JsonSchema {
  const schema = toJsonSchema(storyboardSchema)
  delete schema.properties.contractVersion // the caller adds it
  // The JSON form of the component union has one option per component, each with its id as a
  // constant.
  const { component } = schema.properties.scenes.items.properties
  // Options are only taken away, so an id that matches none of them adds nothing.
  component.oneOf = component.oneOf.filter((option: JsonSchema) => ids.includes(option.properties.id.const))
  // Comes last because it makes every remaining property required, with null for what is left out.
  // If `contractVersion` were deleted after this, it would still be listed as required.
  return strictOutput(schema)
}
