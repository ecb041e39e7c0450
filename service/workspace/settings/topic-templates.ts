/*
 * Loads topic templates from a folder of JSON files and holds each to a strict schema. They serve
 * in two ways: as a layer of default settings for a new work, and as text that tells a
 * storyboard's author how to treat the topic. Loading is all or nothing, so one bad file also
 * stops a new work's settings from being resolved. The filter for keys of a single work is shared
 * with the saving of preferences.
 */
import { readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import * as z from "zod"
import { visualStyles } from "../../../contracts/board/components.ts"
import { visualKindSchema } from "../../../contracts/board/visuals.ts"
import { refusal } from "../../../contracts/failure.ts"
import { hexColorSchema } from "../../../contracts/keys.ts"
import { baseSettingsSchema } from "../../../contracts/workbench/settings.ts"
import { templatesDir } from "../../base/disk/paths.ts"

type Settings = Record<string, any>

const prose = z.string().min(1).max(1500)
const side = z.literal([1920, 1080, 1280, 720])
const colour = hexColorSchema

/**
 * Strict objects refuse unknown keys, so a misspelt one fails instead of being ignored. Each
 * default may be left out, but a theme that is given needs all four colours.
 */
export const templateSchema = z.strictObject({
  schemaVersion: z.literal(1),
  id: z.string().regex(/^[a-z][a-z0-9-]{0,49}$/),
  version: z.int().min(1),
  name: z.string().min(1).max(50),
  description: prose,
  audience: prose,
  strategy: z.strictObject({
    structure: z.array(prose).min(2).max(8),
    tone: prose,
    visuals: z
      .array(visualKindSchema)
      .min(1)
      .refine(visuals => new Set(visuals).size === visuals.length, "不能重复"),
  }),
  defaults: z
    .strictObject({
      width: side,
      height: side,
      targetSeconds: z.int().min(30).max(1800),
      speechRate: z.int().min(120).max(360),
      visualStyle: z.enum(visualStyles),
      presenter: z.boolean(),
      typographyPreset: z.enum(["poetry", "science"]),
      brandOutro: baseSettingsSchema.shape.brandOutro,
      musicFile: z.literal(""),
      theme: z.strictObject({ background: colour, accent: colour, text: colour, muted: colour }),
    })
    .partial(),
})

type TopicTemplate = z.infer<typeof templateSchema>

const PER_WORK_KEYS = new Set(["sceneAssets", "sceneHolds", "sentencePauses", "rangeThemes"])

/** Settings as defaults for other works: without what belongs to the scenes of one. */
export function reusableDefaults<T extends object>(settings: T): T {
  // Builds a new object with only the top level filtered; the values themselves are shared with
  // the input.
  return Object.fromEntries(Object.entries(settings).filter(([key]) => !PER_WORK_KEYS.has(key))) as T
}

/** The settings of a new work: the user's own, the template's over them, and what was asked for over both. */
export async function resolveTemplateSettings(baseSettings: Settings, supplied: Settings = {}) {
  // Only the user's preferences are stripped. Scene keys in what was asked for stay, since they
  // belong to this very work.
  const base = reusableDefaults(baseSettings)
  const templateId = supplied.templateId ?? base.templateId ?? "general"
  const template = (await listTemplates()).find(({ id }) => id === templateId)
  if (!template) throw refusal("TOPIC_TEMPLATE_UNKNOWN", { params: { id: templateId } })
  // Preferences that were saved under this template win over its defaults.
  const defaults: Settings = base.templateId === templateId ? {} : template.defaults
  // Merged colour by colour, because the spread below would replace a theme whole. Asking for an
  // accent alone keeps the other three colours of the layers beneath.
  const theme = { ...base.theme, ...defaults.theme, ...supplied.theme }
  // The id and the merged theme come last so that no layer overrides them. With a speechRate of
  // 200 in the preferences and 240 in the template, the work gets 240, or 200 if the preferences
  // were saved under this same template. A value asked for beats both.
  return { template, settings: { ...base, ...defaults, ...supplied, templateId, theme } as Settings }
}

/** The general one first, the others by name. */
export async function listTemplates(folder = templatesDir()): Promise<TopicTemplate[]> {
  const templates: TopicTemplate[] = []
  // Other kinds of files are skipped. Sorting the names fixes which of several bad files is
  // reported first.
  for (const name of (await readdir(folder)).filter(name => name.endsWith(".json")).sort()) {
    const template = validateTemplate(JSON.parse(await readFile(join(folder, name), "utf8")))
    // Tying the file name to the id also keeps ids unique within the folder.
    if (name !== `${template.id}.json`) {
      throw refusal("TOPIC_TEMPLATE_MISNAMED", { params: { id: template.id } })
    }
    templates.push(template)
  }
  if (!templates.length) throw refusal("TOPIC_TEMPLATES_MISSING")
  // Gives the general template the lower rank, so names decide only among the others.
  const rank = ({ id }: TopicTemplate) => (id === "general" ? 0 : 1)
  return templates.sort((a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name, "zh-CN"))
}

export function validateTemplate(template: unknown): TopicTemplate {
  const { error } = templateSchema.safeParse(template)
  // The given object itself is returned, not the parsed copy, so anything the schema would convert
  // is not applied.
  if (!error) return template as TopicTemplate
  // All issues are joined into one reason, each led by its place, such as "/defaults/musicFile".
  const reason = error.issues.map(({ path, message }) => `/${path.join("/")} ${message}`).join("；")
  throw refusal("TOPIC_TEMPLATE_INVALID", { params: { reason } })
}

/** What the author of a storyboard is told about the topic. */
export function templateInstruction(template?: unknown): string {
  if (!template) return "采用成熟、清晰的通用文档讲解语气。"
  // The argument may be anything, so it is validated here again, and a malformed template is
  // refused rather than written into the text.
  const { name, version, audience, strategy } = validateTemplate(template)
  return [
    `题材模板：${name}（v${version}）`,
    `受众：${audience}`,
    `叙事顺序：${strategy.structure.join(" → ")}`,
    `语气与约束：${strategy.tone}`,
    `图示不适用时的备选形态视觉：${strategy.visuals.join("、")}。仅使用适合原文的物体；参与者、步骤、方向和界面内容优先按图示规则表达。`,
    "模板只决定讲法，不能覆盖来源事实与格式约束。",
  ].join("\n")
}
