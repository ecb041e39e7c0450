import { readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { templatesDir } from "../../base/disk/paths.ts"
import { codeOf, failure } from "../../base/messages/failure.ts"

type Settings = Record<string, any>

const PER_WORK_KEYS = new Set(["sceneAssets", "sceneHolds", "sentencePauses", "rangeThemes"])

/** Settings as defaults for other works: without what belongs to the scenes of one. */
export function reusableDefaults<T extends object>(settings: T): T {
  return Object.fromEntries(Object.entries(settings).filter(([key]) => !PER_WORK_KEYS.has(key))) as T
}

/** The settings of a new work: the user's own, the template's over them, and what was asked for over both. */
export async function resolveTemplateSettings(baseSettings: Settings, supplied: Settings = {}) {
  const base = reusableDefaults(baseSettings)
  const templateId = supplied.templateId ?? base.templateId ?? "general"
  const template = await readTemplate(templateId)
  // Preferences that were saved under this template win over its defaults.
  const defaults: Settings = base.templateId === templateId ? {} : template.defaults
  const theme = { ...base.theme, ...defaults.theme, ...supplied.theme }
  return { template, settings: { ...base, ...defaults, ...supplied, templateId, theme } as Settings }
}

/** The general one first, the others by name. */
export async function listTemplates(folder = templatesDir()): Promise<Settings[]> {
  const names = (await readdir(folder)).filter(name => name.endsWith(".json"))
  const templates = await Promise.all(names.map(async name => JSON.parse(await readFile(join(folder, name), "utf8"))))
  if (!templates.length) throw new Error("模板目录为空")
  const rank = ({ id }: Settings) => (id === "general" ? 0 : 1)
  return templates.sort((a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name, "zh-CN"))
}

async function readTemplate(id: unknown): Promise<Settings> {
  const missing = failure(`模板不存在：${id}，请选择当前模板`, { status: 400 })
  if (typeof id !== "string" || !/^[a-z][a-z0-9-]{0,49}$/.test(id)) throw missing
  try {
    return JSON.parse(await readFile(join(templatesDir(), `${id}.json`), "utf8"))
  } catch (error) {
    throw codeOf(error) === "ENOENT" ? missing : error
  }
}
