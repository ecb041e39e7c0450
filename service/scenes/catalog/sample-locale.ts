// A sample's languages. The primary one is complete; every other one is a small file that says only what differs.
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import { type Fields, fieldsOf, isFilled, isRecord } from "../../../contracts/values.ts"
import { appDir } from "../../base/disk/paths.ts"

type SampleLanguages = { language?: unknown; languages?: unknown }
type SampleFiles = SampleLanguages & { dir?: string; storyboard?: string; settings?: string; source?: string }

/**
 * The storyboard and settings are already complete for the language; localeText is the language
 * file as read, with no content for the primary language.
 */
export type SampleTexts = {
  language: string
  storyboardText: string
  settingsText: string
  sourceText: string
  localeText: string
}

export const SAMPLE_LANGUAGES = Object.freeze(["zh", "en"] as const)

/**
 * What a language file may change in the settings. validateSampleLocale reports every other key,
 * so those stay the same in all languages.
 */
const SETTINGS_KEYS = [
  "voice",
  "speechRate",
  "tts",
  "sceneHolds",
  "sentencePauses",
  "sentenceGapSeconds",
  "captionStyle",
]
const SCENE_TEXTS = ["title", "narration", "sourceQuote"]
/**
 * The scene's id and component are not among them: a language changes the wording, the hold and
 * single props, not which component is shown.
 */
const SCENE_KEYS = [...SCENE_TEXTS, "hold", "props"]
const BOARD_TEXTS = ["title", "subtitle", "sourceTitle"]

/** The primary language first. */
export function sampleLanguages({ language, languages }: SampleLanguages): string[] {
  // A Set keeps the first place of a repeated code, so the primary stays in front: zh with the
  // list en, zh gives zh, en.
  const all = [language, ...(Array.isArray(languages) ? languages : [])]
  return [...new Set(all.filter((code): code is string => typeof code === "string" && code !== ""))]
}

/**
 * Keeps the part before the first hyphen or underscore: en-US and EN_gb both give en. Whether a
 * sample has that language is decided in pickSampleLanguage.
 */
export const baseLanguage = (value: unknown): string =>
  String(value ?? "")
    .trim()
    .toLowerCase()
    .split(/[-_]/)[0]

export function pickSampleLanguage(entry: SampleLanguages, requested?: unknown): string {
  const base = baseLanguage(requested)
  // A language that the sample lacks is no error: asking a zh and en sample for fr gives its
  // primary language.
  return sampleLanguages(entry).includes(base) ? base : (entry.language as string)
}

export function localizedField(entry: Fields, field: "title" | "poster" | "video", language: string): any {
  // The plural field holds the values by language, so title looks in titles first. Only own keys
  // count, which keeps inherited names from passing as languages; without a match the shared field
  // is used.
  const values = entry[`${field}s`]
  return isRecord(values) && Object.hasOwn(values, language) ? values[language] : entry[field]
}

type Numbered = SampleLanguages & { no: string }

/** The name of a language version, and of its recorded narration. */
export const seedIdFor = ({ no, language: primary }: Numbered, language = primary) =>
  language === primary ? no : `${no}-${language}`

export function parseSeedId(id: unknown): { no: string; language: string | null } | null {
  // An id that does not match falls back to an empty array, which leaves the number undefined and
  // makes the answer null.
  const [, no, language = null] = /^(S\d{3,})(?:-([a-z]{2}))?$/.exec(String(id)) ?? []
  return no ? { no, language } : null
}

/** In `only`, a number stands for all its languages and a seed id with a suffix for that one. */
export function seedTargets<Entry extends Numbered & { license?: { verified?: boolean } }>(
  samples: readonly Entry[],
  only?: readonly string[],
) {
  // The licence filter runs first, so naming a sample in only cannot bring in one that is not
  // verified. For a sample in zh and en, S001 selects two targets and S001-en one.
  return samples
    .filter(({ license }) => license?.verified === true)
    .flatMap(sample =>
      sampleLanguages(sample).map(language => ({ sample, language, seedId: seedIdFor(sample, language) })),
    )
    .filter(({ sample, seedId }) => !only || only.includes(sample.no) || only.includes(seedId))
}

export const localeFile = ({ dir }: { dir?: string }, language: string) => `${dir}/locales/${language}.json`

/** Everything that keeps a language file from being applied. */
export function validateSampleLocale(locale: unknown, board: Fields, language: string): string[] {
  // Problems are collected and returned, not thrown; an empty list means that the file can be
  // applied. A locale that is no record ends the check here, because nothing further could be read
  // from it.
  if (!isRecord(locale)) return ["语言文件需要是 JSON 对象"]
  const problems: string[] = []
  if (locale.language !== language) problems.push(`language 应为 ${language}`)
  for (const key of BOARD_TEXTS) {
    if (locale[key] !== undefined && typeof locale[key] !== "string") problems.push(`${key} 需要是文字`)
  }
  const { settings, scenes } = locale
  if (settings !== undefined && !isRecord(settings)) problems.push("settings 需要是对象")
  for (const key of Object.keys(isRecord(settings) ? settings : {})) {
    if (SETTINGS_KEYS.includes(key)) continue
    problems.push(`settings.${key} 不能按语言覆盖（只允许 ${SETTINGS_KEYS.join("、")}）`)
  }
  if (!isRecord(scenes)) return [...problems, "scenes 需要是以幕 id 为键的对象"]
  return [...problems, ...Object.entries(scenes).flatMap(([id, change]) => sceneProblems(id, change, board))]
}

function sceneProblems(id: string, change: unknown, board: Fields): string[] {
  const scene = scenesOf(board).find(candidate => candidate.id === id)
  // A language file can change scenes of the primary storyboard but not add any, so an unknown id
  // is a problem and its content is not looked at.
  if (!scene) return [`scenes.${id} 不在主语言分镜里`]
  if (!isRecord(change)) return [`scenes.${id} 需要是对象`]
  const { hold, props } = change
  const problems = Object.keys(change)
    .filter(key => !SCENE_KEYS.includes(key))
    .map(key => `scenes.${id}.${key} 不能按语言覆盖`)
  for (const key of SCENE_TEXTS) {
    if (change[key] !== undefined && typeof change[key] !== "string") problems.push(`scenes.${id}.${key} 需要是文字`)
  }
  // Zero passes. Number.isFinite converts nothing, so the text "2" is refused along with NaN and
  // Infinity.
  if (hold !== undefined && !(Number.isFinite(hold) && (hold as number) >= 0)) {
    problems.push(`scenes.${id}.hold 需要是非负秒数`)
  }
  if (props === undefined) return problems
  if (!isRecord(props)) problems.push(`scenes.${id}.props 需要是对象`)
  // applySampleLocale merges the props into the component's params, so a scene without params has
  // no place to receive them.
  if (!isRecord(fieldsOf(scene.component).params)) problems.push(`scenes.${id} 没有组件参数，不能覆盖 props`)
  return problems
}

/**
 * A board without a list of scenes counts as having none, so each scene id in a language file is
 * then reported as unknown.
 */
const scenesOf = (board: Fields): Fields[] => (Array.isArray(board?.scenes) ? board.scenes : [])

/** Once it is checked. */
type Overlay = Fields & { scenes: Record<string, Fields>; settings?: Fields }

/** The complete storyboard and settings of another language. */
export function applySampleLocale(
  storyboard: Fields,
  settings: Fields,
  locale: unknown,
  language: string,
): { board: Fields; settings: Fields } {
  // This must come first: the code below casts the locale to Overlay and reads it without further
  // tests. All problems go into one error.
  const problems = validateSampleLocale(locale, storyboard, language)
  if (problems.length) {
    const params = { language, reason: problems.join("；") }
    throw failure("SAMPLE_LOCALE_DAMAGED", { code: "SAMPLE_LOCALE_INVALID", status: 500, params })
  }
  // Working on clones leaves the caller's storyboard and locale unchanged, and the board shares no
  // nested objects with either.
  const overlay = structuredClone(locale) as Overlay
  const board = structuredClone(storyboard)
  copyPresent(overlay, board, BOARD_TEXTS)
  for (const scene of scenesOf(board)) {
    const id = String(scene.id)
    // A scene that the file does not mention keeps the primary texts.
    if (!Object.hasOwn(overlay.scenes, id)) continue
    const change = overlay.scenes[id]
    copyPresent(change, scene, [...SCENE_TEXTS, "hold"])
    // They are split again from the new narration.
    if (change.narration !== undefined) delete scene.sentences
    const params = fieldsOf(fieldsOf(scene.component).params)
    // Params is part of the cloned board, so assigning to it changes the result. Props are merged
    // in depth, and a language file names only those that differ.
    if (isRecord(change.props)) params.props = merged(fieldsOf(params.props), change.props)
  }
  // Settings are replaced key by key, not merged in depth as props are: an overlay with tts
  // replaces the whole tts value.
  return { board, settings: { ...structuredClone(settings), ...overlay.settings } }
}

function copyPresent(from: Fields, to: Fields, keys: string[]): void {
  // An undefined value is skipped, so it cannot wipe out the primary text.
  for (const key of keys) if (from[key] !== undefined) to[key] = from[key]
}

function merged(base: unknown, change: unknown): unknown {
  // Records are merged at every depth; as soon as one side is no record, the change replaces the
  // base. {a: 1, b: {c: 2, d: 3}} changed by {b: {c: 9}} gives {a: 1, b: {c: 9, d: 3}}.
  if (!isRecord(base) || !isRecord(change)) return change
  const keys = Object.entries(change)
  return { ...base, ...Object.fromEntries(keys.map(([key, value]) => [key, merged(own(base, key), value)])) }
}

const own = (record: Fields, key: string) => (Object.hasOwn(record, key) ? record[key] : undefined)

export async function readSampleTexts(
  entry: SampleFiles,
  requested?: unknown,
  { root = appDir() }: { root?: string } = {},
): Promise<SampleTexts> {
  // An entry without a path yields no text, while a path whose file cannot be read rejects the
  // whole call.
  const read = (path?: string) => (path ? readFile(join(root, path), "utf8") : "")
  const [storyboardText, settingsText, sourceText] = await Promise.all(
    [entry.storyboard, entry.settings, entry.source].map(read),
  )
  const language = pickSampleLanguage(entry, requested)
  // The primary language returns the files' text unparsed. For another language the storyboard and
  // settings are parsed, overlaid and written again, so their layout can differ from the files.
  if (language === entry.language) return { language, storyboardText, settingsText, sourceText, localeText: "" }

  const localeText = await read(localeFile(entry, language))
  const settings = settingsText ? JSON.parse(settingsText) : {}
  const whole = applySampleLocale(JSON.parse(storyboardText), settings, JSON.parse(localeText), language)
  return {
    language,
    storyboardText: JSON.stringify(whole.board),
    settingsText: JSON.stringify(whole.settings),
    sourceText,
    localeText,
  }
}

const MAX_LANGUAGES_TEXT = 4096
const MAX_LANGUAGES = 32

/** The preferred languages that a page sends as JSON text. */
export function browserLanguages(value: unknown): string[] {
  // The length is tested before parsing, which bounds the work for one request. Text that is no
  // JSON or no list gives an empty list.
  if (typeof value !== "string" || value.length > MAX_LANGUAGES_TEXT) return []
  try {
    const list: unknown = JSON.parse(value)
    // Entries that are not text are removed before the cut, so they do not use up the 32 places.
    return Array.isArray(list) ? list.filter(item => typeof item === "string").slice(0, MAX_LANGUAGES) : []
  } catch {
    return []
  }
}

/** Only the first preferred language counts. */
export function resolveSampleLocale(languages: readonly unknown[] = [], fallback: unknown = "en"): "zh" | "en" {
  // The first filled entry decides even when zh follows later: fr, zh gives en. The fallback
  // counts only when no entry is filled.
  const preferred = languages.find(isFilled)
  const language = preferred ?? (typeof fallback === "string" ? fallback : "en")
  return language.trim().toLowerCase().startsWith("zh") ? "zh" : "en"
}

export async function sampleLocaleState(
  { sampleLanguage }: { sampleLanguage?: unknown },
  { languages = [], fallback = "en" }: { languages?: readonly unknown[]; fallback?: unknown } = {},
) {
  const systemLocale = resolveSampleLocale(languages, fallback)
  const { zh, en } = JSON.parse(await readFile(join(appDir(), "config", "tutorial.json"), "utf8"))
  const isSampleNumber = (value: unknown) => typeof value === "string" && /^S\d{3}$/.test(value)
  if (!isSampleNumber(zh) || !isSampleNumber(en)) throw failure("TUTORIAL_SAMPLES_MISSING")
  // A stored zh or en wins over the preferred languages; any other value follows systemLocale,
  // which is returned beside it in both cases.
  const locale = sampleLanguage === "zh" || sampleLanguage === "en" ? sampleLanguage : systemLocale
  return { locale, systemLocale, tutorial: { zh, en } }
}
