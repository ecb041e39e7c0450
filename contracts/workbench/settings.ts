/*
 * Describes the settings of a film once, in Zod, and derives the TypeScript types and a JSON
 * Schema from that description. Smaller schemas for speech, colours, outro and scene maps are put
 * together in `baseSettingsSchema`, and `settingsSchema` adds the rules that compare fields with
 * each other. Parsing fills in defaults and keeps unknown keys at the top level, while the strict
 * objects inside refuse them. Whoever parses with the base schema alone gets no check of the
 * picture's size as a pair, of repeated range ids or of the number of scene pictures.
 */
import * as z from "zod"
import { visualStyles } from "../board/components.ts"
import { outroStyleChoices, outroVariants } from "../film/outro-variants.ts"
import { toJsonSchema } from "../json-schema.ts"
import { assetIdSchema, hexColorSchema, recordKeySchema } from "../keys.ts"
import { engineSettings, localEngineIds, speechEngines } from "./speech-engines.ts"

/**
 * Used by the rule in `settingsSchema` and by the JSON Schema, so that both state the same limit.
 */
export const MAX_SCENE_ASSETS = 120
/** How far music gives way to speech where a film's settings don't say it. */
export const MUSIC_DUCK_DB = -12
/**
 * Looked for in the program's name, where none of them may stand.
 */
const PLACEHOLDERS = ["{text}", "{out}", "{voice}", "{rate}"]

/**
 * The keys are the values of `aspectPreset`; a new preset needs its size here, or the check in
 * `settingsSchema` has nothing to compare with.
 */
export const ASPECT_SIZES = {
  "16:9": [1920, 1080],
  "9:16": [1080, 1920],
  "1:1": [1080, 1080],
} as const
/**
 * The sizes that are allowed while no preset is chosen. 1280 by 720 is in this list only, so it
 * can't be combined with the preset `16:9`.
 */
const FREE_SIZES = [...Object.values(ASPECT_SIZES), [1280, 720]] as const

const serviceAddressSchema = z
  .string()
  .refine(isServiceAddress, { message: "服务地址只支持不含凭证和查询参数的 http 或 https 网址" })

function isServiceAddress(text: string) {
  // `new URL` throws for a text that isn't an address; asking first turns that into an ordinary
  // refusal.
  if (!URL.canParse(text)) return false
  const { protocol, username, password, search, hash } = new URL(text)
  return (protocol === "http:" || protocol === "https:") && !(username || password || search || hash)
}

/** A map from scene or sentence ids. The record type alone would drop a key `__proto__` without a word. */
function keyed<Value extends z.ZodType>(value: Value) {
  // Has to run before the record type, which would already have dropped the key.
  return z.preprocess(
    (input, ctx) => {
      // Asks for an own key because ordinary objects inherit `__proto__`, and `in` would refuse
      // them all.
      if (typeof input === "object" && input !== null && Object.hasOwn(input, "__proto__")) {
        ctx.issues.push({ code: "custom", message: "编号不能使用保留名称：__proto__", path: ["__proto__"], input })
      }
      return input
    },
    z.record(recordKeySchema, value),
  )
}

/**
 * Extra keys are kept here, but `rangeThemeSchema` takes the same four fields into a strict object
 * and refuses others.
 */
export const settingsThemeSchema = z.looseObject({
  background: hexColorSchema,
  accent: hexColorSchema,
  text: hexColorSchema,
  muted: hexColorSchema,
})

const rangePointSchema = z.strictObject({
  sceneId: recordKeySchema,
  sentenceId: recordKeySchema.optional(),
  at: z.number().min(0).max(1).describe("在该句（未给 sentenceId 时为该幕）中的位置，0 为开头，1 为结尾"),
})

/**
 * A range may change a single colour, but `{}` is refused, as is a theme whose values are all
 * undefined. That ids differ can't be seen from one entry; `settingsSchema` checks it over the
 * list.
 */
export const rangeThemeSchema = z.strictObject({
  id: z.string().regex(/^rt-[a-z0-9]{1,24}$/),
  start: rangePointSchema,
  end: rangePointSchema,
  theme: z
    .strictObject(settingsThemeSchema.shape)
    .partial()
    .refine(theme => Object.values(theme).some(Boolean), { message: "至少给一个色值" }),
  quote: z.string().max(80).optional(),
})

export const sceneAssetSelectionSchema = z.strictObject({
  assetId: assetIdSchema,
  fit: z.enum(["contain", "cover"]).optional(),
})

export const platformSchema = z.enum(["douyin", "channels", "xiaohongshu", "bilibili", "generic"])

/**
 * Strict and without a field for a key, so an `apiKey` in here is refused, not stored. `model` is
 * trimmed before its length is checked: a text of blanks fails.
 */
export const llmSettingsSchema = z.strictObject({
  provider: z.enum(["codex-cli", "claude-cli", "gemini-cli", "openai-compatible"]).optional(),
  preset: z.enum(["deepseek", "moonshot", "minimax", "dashscope", "openai", "custom"]).optional(),
  model: z.string().trim().min(1).max(200).optional(),
  effort: z.enum(["low", "medium", "high", "xhigh", "max", "ultra"]).optional(),
  baseUrl: serviceAddressSchema.optional(),
  structuredOutput: z.enum(["json_schema", "json_object"]).optional(),
})

/**
 * `keyEnv` takes only what can be a variable's name: `SPEECH_KEY` passes, a text with a hyphen
 * doesn't.
 */
const openaiSpeechSchema = z.strictObject({
  baseUrl: serviceAddressSchema,
  model: z.string().trim().min(1).max(200),
  voice: z.string().trim().min(1).max(100),
  format: z.enum(["wav", "mp3"]),
  keyEnv: z
    .string()
    .regex(/^[A-Za-z_][A-Za-z0-9_]*$/)
    .optional()
    .describe("存放密钥的环境变量名；密钥本身不写入设定"),
})

/**
 * The command is a list of arguments with the program first. NUL is refused because an argument of
 * a process can't contain it. The longest timeout is 2,400,000 ms, which is 40 minutes.
 */
const customCommandSchema = z
  .strictObject({
    command: z.array(z.string().regex(/^[^\0]*$/)).min(1),
    input: z.enum(["stdin", "arg"]),
    timeoutMs: z.int().min(1).max(2_400_000),
  })
  .superRefine(({ command, input }, ctx) => {
    // This rule also runs for an empty list, after the minimum length has already failed, so the
    // program needs a default.
    const [program = ""] = command
    // A placeholder may be a part of an argument, as in `--file={out}`.
    const holds = (placeholder: string) => command.some(argument => argument.includes(placeholder))
    // The program must be fixed: `say-{voice}` is refused, since the settings would otherwise
    // decide by a value which file is run.
    if (!program.trim() || PLACEHOLDERS.some(placeholder => program.includes(placeholder)) || !holds("{out}")) {
      ctx.addIssue({ code: "custom", path: ["command"], message: "命令需要可执行文件和 {out} 输出占位" })
    }
    // Separate from the check above, so one command can get both issues. With `stdin` no `{text}`
    // is demanded.
    if (input === "arg" && !holds("{text}")) {
      ctx.addIssue({ code: "custom", path: ["command"], message: "arg 输入需要 {text} 占位" })
    }
  })

export const ttsSettingsSchema = z
  .strictObject({
    engine: z.enum(engineSettings).optional(),
    provider: z.enum(localEngineIds).optional(),
    fallback: z.boolean().optional(),
    openaiSpeech: openaiSpeechSchema.optional(),
    customCommand: customCommandSchema.optional(),
  })
  .superRefine((tts, ctx) => {
    // `configuration` names the key of this object that the engine depends on. For `openai-speech`
    // that is `openaiSpeech`, and the issue is put on that key. An engine without such a key, or
    // no engine, passes.
    const needed = tts.engine && speechEngines[tts.engine].configuration
    if (!needed || tts[needed]) return
    ctx.addIssue({ code: "custom", path: [needed], message: `${tts.engine} 需要 ${needed} 配置` })
  })

/**
 * The name is stored without outer blanks. The logo's limit counts characters of the data address;
 * base64 takes four for three bytes, so the picture can have about 525 kB.
 */
const customOutroSchema = z.strictObject({
  name: z.string().trim().min(1).max(48),
  tagline: z.string().trim().max(100).optional(),
  // Embedded, never a path: rendering stays offline and reads no arbitrary file.
  logo: z
    .string()
    .max(700_000)
    .regex(/^data:image\/(?:png|jpeg|webp);base64,[A-Za-z0-9+/]+={0,2}$/)
    .optional(),
  showAttribution: z.boolean().optional(),
})

/** The fields alone. Keys that are not declared here belong to other parts of the system and are kept. */
export const baseSettingsSchema = z.looseObject({
  sampleLanguage: z.enum(["system", "zh", "en"]).default("system"),
  tutorialSeen: z.boolean().optional(),
  telemetry: z.strictObject({ enabled: z.boolean().default(false) }).default({ enabled: false }),
  llm: llmSettingsSchema.optional(),
  exportResolution: z.enum(["1080p", "2160p"]).optional(),
  aspectPreset: z.enum(["16:9", "9:16", "1:1"]).optional(),
  platform: platformSchema.optional().describe("发布平台：画面为它的界面留出安全区"),
  width: z.literal([1920, 1080, 1280, 720]),
  height: z.literal([1920, 1080, 1280, 720]),
  fps: z.literal([24, 25, 30, 60]),
  targetSeconds: z.number().min(30).max(1800).describe("目标时长（秒）"),
  voice: z.string().min(1).max(100),
  speechRate: z.number().min(120).max(360),
  narration: z.boolean().describe("false 表示没有旁白层；只想静音用 voiceMuted"),
  voiceMuted: z.boolean().optional().describe("旁白照常合成，时长与字幕不变，只是听不到"),
  tts: ttsSettingsSchema.optional(),
  presenter: z.boolean().describe("横屏画面右侧为真人出镜留白"),
  showSourceBadge: z.boolean().default(false),
  visualStyle: z.enum(visualStyles).optional(),
  review: z.enum(["off", "auto", "strict"]).default("off"),
  typographyPreset: z.enum(["poetry", "science"]).optional(),
  language: z.enum(["zh", "en"]).optional().describe("成片语言，用于片尾"),
  brandOutro: z.enum(["off", ...outroVariants]).optional(),
  outroMusic: z.boolean().optional(),
  outroStyle: z.enum(outroStyleChoices).optional(),
  brandOutroCustom: customOutroSchema.optional(),
  shareUrl: z.string().max(2048).optional().describe("片尾显示的网址"),
  musicFile: z
    .string()
    .regex(/^(?:[^./\\][^/\\]*)?$/)
    .optional()
    .describe("library:<编号>、library:none 或已导入的音乐文件名"),
  musicVolume: z.number().min(0).max(0.5),
  musicDuckDb: z
    .number()
    .min(-30)
    .max(0)
    .optional()
    .describe(`旁白时配乐压低多少 dB；默认 ${MUSIC_DUCK_DB}，建议 -14 到 -10`),
  sfx: z.boolean().optional(),
  concurrency: z.number().min(1).max(8),
  theme: settingsThemeSchema,
  direction: z.string().max(1500).optional().describe("用户的创作方向，写入编稿要求"),
  sceneHolds: keyed(z.number().min(0).max(8)).optional().describe("场景编号到额外停留秒数"),
  sentencePauses: keyed(z.number().min(0).max(5)).optional().describe("句子编号到句后额外停顿秒数"),
  rangeThemes: z.array(rangeThemeSchema).max(60).optional().describe("分段配色；后面的覆盖前面的"),
  sentenceGapSeconds: z.number().min(0).max(2).optional(),
  captionStyle: z.enum(["clean", "box"]).optional(),
  maxDurationSeconds: z.number().min(10).max(1800).nullable().optional(),
  sceneAssets: keyed(sceneAssetSelectionSchema).optional().describe("场景编号（或图示节点的 media 键）到配图"),
  templateId: z
    .string()
    .regex(/^[a-z][a-z0-9-]{0,49}$/)
    .nullable()
    .optional(),
})

export const settingsSchema = baseSettingsSchema.superRefine((settings, ctx) => {
  // The two optional fields get empty defaults so that the counts below work without them.
  const { aspectPreset, width, height, rangeThemes = [], sceneAssets = {} } = settings
  const fits = ([w, h]: readonly [number, number]) => w === width && h === height
  // Width and height have passed their own lists by now, yet 1920 by 1920 would pass those too;
  // only the pair decides. A preset demands exactly its size, otherwise one of the free sizes will
  // do.
  if (aspectPreset ? !fits(ASPECT_SIZES[aspectPreset]) : !FREE_SIZES.some(fits)) {
    ctx.addIssue(
      aspectPreset
        ? { code: "custom", path: ["aspectPreset"], message: "画面比例预设与尺寸不匹配" }
        : { code: "custom", path: ["width"], message: "请选择支持的画面尺寸" },
    )
  }
  // A set keeps each id once, so it is smaller than the list as soon as one repeats.
  if (new Set(rangeThemes.map(range => range.id)).size < rangeThemes.length) {
    ctx.addIssue({ code: "custom", path: ["rangeThemes"], message: "区间配色编号重复" })
  }
  if (Object.keys(sceneAssets).length > MAX_SCENE_ASSETS) {
    ctx.addIssue({
      code: "custom",
      path: ["sceneAssets"],
      message: `at most ${MAX_SCENE_ASSETS} scene assets are allowed`,
    })
  }
})

/**
 * The type after parsing: fields with a default, such as `review`, are always present in it,
 * though the input may leave them out.
 */
export type VideoSettings = z.infer<typeof settingsSchema>
/**
 * Picking the four names leaves out the open index that the loose object brings along.
 */
export type Theme = Pick<z.infer<typeof settingsThemeSchema>, "background" | "accent" | "text" | "muted">

/**
 * Built once, when the module is loaded.
 */
export const settingsJsonSchema = withAssetLimit(toJsonSchema(settingsSchema))

// The count is judged by a rule across fields, which a JSON Schema made from the fields does not know.
function withAssetLimit(schema: Record<string, any>) {
  // Changes the given schema in place. If `sceneAssets` were renamed in the fields but not here,
  // this would throw while the module is loading.
  schema.properties.sceneAssets.maxProperties = MAX_SCENE_ASSETS
  return schema
}
