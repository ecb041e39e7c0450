// The user's preferences: what was saved lies over the installed defaults, which are never written.
import { readFileSync } from "node:fs"
import { mkdir, readFile, rename } from "node:fs/promises"
import { dirname, join } from "node:path"
import zhCN from "zod/v4/locales/zh-CN.js"
import { type StoryboardIssue, storyboardIssueSentence } from "../../../contracts/board/storyboard-diagnostics.ts"
import { errorSaying, refusal, type Sentence, sentenceOf } from "../../../contracts/failure.ts"
import { isRecord } from "../../../contracts/values.ts"
import { settingsSchema, type VideoSettings } from "../../../contracts/workbench/settings.ts"
import { readJson, writeJson } from "../../base/common.ts"
import { withFileLock } from "../../base/disk/file-lock.ts"
import { appDir, configFile, settingsFile } from "../../base/disk/paths.ts"
import { resolveLlmSettings } from "./llm-settings.ts"
import { resolveMusicSelection } from "./music-choice.ts"
import { reusableDefaults } from "./topic-templates.ts"
import { normalizeVoiceSettings } from "./voice-settings.ts"

/** What the schema library itself finds is said in the users' language too. */
const { localeError } = zhCN()

/**
 * Keyed by the top-level settings field. A label replaces the field's name at the start of an
 * error message, and a hint replaces the general one that points to the schema.
 */
const FIELDS = new Map<string, { label?: string; hint?: string }>([
  ["voiceMuted", { label: "旁白静音开关" }],
  ["sceneHolds", { label: "场景额外停留时间" }],
  ["sentencePauses", { label: "句间停顿（每句 0～5 秒）" }],
  ["brandOutro", { label: "品牌片尾" }],
  ["brandOutroCustom", { label: "品牌名称与标志" }],
  ["tts", { label: "配音 Provider" }],
  ["telemetry", { label: "本机匿名计数开关" }],
  ["platform", { label: "发布平台" }],
  [
    "theme",
    { hint: "theme 需要 background、accent、text、muted 四个 #RRGGBB 色值；MCP 可只给要改的字段，其余沿用原配色。" },
  ],
  [
    "aspectPreset",
    {
      hint: "只传 aspectPreset 可自动设置尺寸；若同时传 width、height，请使用 16:9=1920×1080、9:16=1080×1920、1:1=1080×1080。",
    },
  ],
  ["musicFile", { hint: "随包曲库写 library:<id>；自己的音乐先用 import_music 导入，再用返回的 musicFile。" }],
])

/**
 * The overlay is shallow: a saved theme replaces the default theme as a whole. Nothing is
 * validated on this path.
 */
export async function getSettings(): Promise<VideoSettings> {
  return { ...(await readJson<VideoSettings>(configFile("settings.json"))), ...(await readSaved()).settings }
}

/** A file that does not parse reads as none: the next save puts it aside. */
async function readSaved(): Promise<{ settings?: Partial<VideoSettings>; isDamaged?: boolean }> {
  // Undefined is kept for a missing file, so that an empty one still goes to the parser and counts
  // as damaged.
  const text = await readFile(settingsFile(), "utf8").catch(error => {
    if (error.code === "ENOENT") return undefined
    throw error
  })
  if (text === undefined) return {}
  try {
    const settings = JSON.parse(text)
    // Valid JSON that is no record, such as "[]", falls through to the warning.
    if (isRecord(settings)) return { settings }
  } catch {
    // Reported below like every other content that is no settings record.
  }
  console.warn(`保存的设置无法读取，已改用默认设置：${settingsFile()}`)
  return { isDamaged: true }
}

/**
 * Saves the complete merged record, installed defaults included, and not just the changed keys. A
 * key cleared with null is absent from the file, so a later read shows its installed default again
 * if it has one.
 */
export async function updateSettings(change: Record<string, unknown>): Promise<VideoSettings> {
  if (!isRecord(change)) return validateSettings(change)
  // This has to come before the merge, which can set the flag to true and would then hide a wrong
  // value such as "yes" from the validation.
  if (Object.hasOwn(change, "reviewConfigured") && typeof change.reviewConfigured !== "boolean") {
    throw refusal("REVIEW_RECORD_INVALID")
  }
  // Keys that belong to one work are removed before validation, so even a faulty value in them
  // does not refuse the change.
  const merged = async () => validateSettings(reusableDefaults(merge(await getSettings(), change)))
  // Checked before anything is created; read again inside the lock, so that two saves of different keys both stay.
  await merged()
  const file = settingsFile()
  // The lock file lies in the same folder, so the folder must exist before the lock is taken.
  await mkdir(dirname(file), { recursive: true })
  return withFileLock(`${file}.lock`, async () => {
    const settings = await merged()
    // The damaged file is moved before the write, which would otherwise destroy its content. An
    // earlier ".damaged" copy is replaced.
    if ((await readSaved()).isDamaged) await rename(file, `${file}.damaged`)
    await writeJson(file, settings)
    return settings
  })
}

/**
 * Top-level keys of the change replace the current ones whole. The review flag only ever moves
 * towards true: a stored true survives an incoming false, and a change that names review sets it
 * unless the flag arrives as false.
 */
function merge(current: VideoSettings, change: Record<string, unknown>): VideoSettings {
  const merged = { ...current, ...change } as VideoSettings
  // Once somebody has chosen, a form that sends untouched review controls does not undo it.
  const choosesReview = Object.hasOwn(change, "review") && change.reviewConfigured !== false
  if (current.reviewConfigured === true || choosesReview) merged.reviewConfigured = true
  return merged
}

/** The record as the contract reads it; a key set to null is cleared. */
export function validateSettings(input: unknown): VideoSettings {
  const value = normalizeVoiceSettings(input)
  // Looks at the record while its nulls are still there, so a null language is refused, whereas
  // other null keys are dropped before the schema sees them.
  if (isRecord(value)) checkUiLanguage(value)
  const parsed = settingsSchema.safeParse(isRecord(value) ? withoutNulls(value) : value, { error: localeError })
  if (!parsed.success) throw contractError(parsed.error.issues, value)
  // Both checks need the parsed record, because they follow its values to the music library and
  // the preset list.
  checkMusic(parsed.data)
  checkLlm(parsed.data)
  return parsed.data
}

/**
 * The list of languages is read on each check that gets this far, so an added locale counts at
 * once. "system" is accepted without being in the list.
 */
function checkUiLanguage({ uiLanguage }: Record<string, unknown>): void {
  if (uiLanguage === undefined || uiLanguage === "system") return
  const { locales } = JSON.parse(readFileSync(join(appDir(), "web", "locales", "index.json"), "utf8"))
  if (locales.some(({ code }: { code: string }) => code === uiLanguage)) return
  throw refusal("UI_LANGUAGE_UNSUPPORTED", { code: "SETTINGS_INVALID", path: "settings.uiLanguage" })
}

/**
 * Makes one error out of all issues. The first supplies the message, path and hint, and the full
 * list goes along in errors. An issue at sceneHolds, a gets the label of sceneHolds and the path
 * "settings.sceneHolds.a".
 */
function contractError(issues: StoryboardIssue[], settings: unknown): Error {
  // An issue with the record as a whole has an empty path and is filed under "settings".
  const fieldOf = ({ path }: { path: PropertyKey[] }) => String(path[0] ?? "settings")
  const [first] = issues
  const field = fieldOf(first)
  const { label = field, hint = `按 sorvane://schema/settings 中的 ${field} 类型、可选值与范围修改。` } =
    FIELDS.get(field) ?? {}
  const errors = issues.map(issue => ({
    code: "SETTINGS_INVALID",
    path: `settings.${issue.path.join(".")}`,
    message: issue.message,
    hint: FIELDS.get(fieldOf(issue))?.hint ?? hint,
    ...(isRecord(settings) && sentenceFor(issue, settings)),
  }))
  const details = { code: "SETTINGS_INVALID", status: 400, path: errors[0].path, errors, hint }
  return errorSaying(`${label}：${first.message}`, { ...details, ...sentenceOf(errors[0]) })
}

/** The schema's own words are for agents: a page says the same in its reader's language. */
function sentenceFor(issue: StoryboardIssue, settings: unknown): Sentence {
  const field = issue.path.join(".")
  const { errorKey = "SCHEMA_INVALID", params } = storyboardIssueSentence(issue, settings, field)
  const keys = (issue.keys ?? []).join(", ")
  // Params from the diagnosis come last and win over the general ones of the same name.
  return { errorKey, params: { field, keys, expected: String(issue.expected), ...params } }
}

/**
 * Resolves the choice only to see whether it is refused; the result is dropped. The caught error
 * keeps its own message and gains the code, path and hint of a settings error.
 */
function checkMusic({ musicFile }: VideoSettings): void {
  if (!musicFile) return
  try {
    resolveMusicSelection(musicFile)
  } catch (error) {
    throw Object.assign(error as Error, {
      code: "SETTINGS_INVALID",
      status: 400,
      path: "settings.musicFile",
      hint: "读 sorvane://music，使用其中的 library:<id>，或先用 import_music 导入自己的音乐。",
      docs: "sorvane://guide/music",
    })
  }
}

function checkLlm(settings: VideoSettings): void {
  const { llm } = settings
  if (!llm) return
  const { provider, baseUrl, model } = resolveLlmSettings(settings)
  // In resolveLlmSettings a named provider wins over the one a preset implies, so a contradiction
  // between them would go unnoticed without this test.
  if (llm.preset && llm.provider && llm.provider !== "openai-compatible") {
    throw refusal("LLM_PRESET_PROVIDER")
  }
  // Judged on the resolved values, so an address and model from the preset count as much as the
  // user's own.
  if (provider === "openai-compatible" && !(baseUrl && model)) {
    throw refusal("LLM_SETTINGS_INCOMPLETE")
  }
}

/**
 * Only top-level nulls go; a null deeper down is left for the schema to judge.
 */
function withoutNulls(value: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(value).filter(([, member]) => member !== null))
}
