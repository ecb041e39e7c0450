// What a sample's making notes tell its viewers, in one language. The makers' own evidence is never part of it.
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { isRecord } from "../../../contracts/values.ts"
import { appDir } from "../../base/disk/paths.ts"

/**
 * A tool row whose step is not in this list is dropped by toolRow.
 */
export const HOW_MADE_STEPS = ["storyboard", "code", "voice", "music", "visuals", "edit"]
export const HOW_MADE_WHERE = ["local", "cloud"]
export const ROUND_LANGUAGES = ["zh-CN", "en"]

/**
 * Also the filter and the key order of a lesson as shown: lessonView copies these fields and
 * leaves out whatever else the notes hold.
 */
const LESSON_KEYS = [
  "id",
  "when",
  "request",
  "problem",
  "change",
  "principle",
  "cost",
  "counterexample",
  "verification",
] as const
const PAGE_LANGUAGES = ["zh-CN", "en", "zh-Hant", "ja", "ko", "es", "de", "fr", "pt-BR"]

type Lesson = Partial<Record<(typeof LESSON_KEYS)[number], string>> & { id: string; principle: string }
type ToolRow = { step: string; tool: string; model?: string; where?: string }
export type HowMade = {
  tools?: ToolRow[]
  rounds?: string[]
  reproduce?: string
  requirements?: string
  lessons?: Lesson[]
}

type HowMadeOptions = {
  /** The language wanted. */
  code: string
  /** The number of the sample or template. */
  no: string
  root?: string
  /** Stands a general text in for a missing one on how to reproduce the film. */
  generic?: boolean
}

/**
 * Accepts anything: notes that are not a record count as empty, and a part with nothing to show
 * loses its key instead of appearing empty.
 */
export function howMadeView(data: unknown, { code, no, root = appDir(), generic = true }: HowMadeOptions): HowMade {
  const notes = isRecord(data) ? data : {}
  const tools = recordsOf(notes.tools).flatMap(toolRow)
  const rounds = recordsOf(notes.rounds).flatMap(round => roundText(round, code))
  const reproduce = inLanguage(notes.reproduce, code) || (generic ? genericReproduce(root, code, no) : "")
  const requirements = inLanguage(notes.requirements, code)
  const lessons = lessonView(notes.lessons, code)
  return {
    ...(tools.length && { tools }),
    ...(rounds.length && { rounds }),
    ...(reproduce && { reproduce }),
    ...(requirements && { requirements }),
    ...(lessons.length && { lessons }),
  }
}

/**
 * Whatever is not a string counts as an empty text, so the callers need a single test.
 */
const text = (value: unknown) => (typeof value === "string" ? value.trim() : "")

const recordsOf = (value: unknown): Record<string, unknown>[] => (Array.isArray(value) ? value.filter(isRecord) : [])

/**
 * Looks at own keys alone, so a code like "constructor" does not reach an inherited member.
 */
const own = (texts: unknown, language: string) =>
  isRecord(texts) && Object.hasOwn(texts, language) ? texts[language] : undefined

const inLanguage = (texts: unknown, code: string) =>
  text(own(texts, code)) || text(own(texts, "en")) || text(own(texts, "zh-CN"))

/**
 * Returns a list so that flatMap can drop a bad row. An unknown place costs the row only that
 * field; a missing tool or unknown step costs the whole row.
 */
function toolRow({ step, tool, model, where }: Record<string, unknown>): ToolRow[] {
  if (!text(tool) || !HOW_MADE_STEPS.includes(step as string)) return []
  const row: ToolRow = { step: step as string, tool: text(tool) }
  if (text(model)) row.model = text(model)
  if (HOW_MADE_WHERE.includes(where as string)) row.where = where as string
  return [row]
}

/**
 * Rounds exist in two languages, so "zh-Hant" reads the "zh-CN" wording and "ja" the English one.
 */
export const roundsLanguage = (code: string) => (/^zh/i.test(code) ? "zh-CN" : "en")

function roundText(round: Record<string, unknown>, code: string): string[] {
  const first = roundsLanguage(code)
  const second = first === "en" ? "zh-CN" : "en"
  const wording = text(round[first]) || text(round[second])
  return wording ? [wording] : []
}

export function lessonView(lessons: unknown, code: string): Lesson[] {
  // The list is chosen as a whole, so languages are not mixed within it. An empty list in the
  // wanted language counts as found and stops the search.
  const rows = own(lessons, code) ?? own(lessons, "en") ?? own(lessons, "zh-CN")
  return recordsOf(rows)
    .map(
      row => Object.fromEntries(LESSON_KEYS.map(key => [key, text(row[key])]).filter(([, value]) => value)) as Lesson,
    )
    .filter(({ id, principle }) => id && principle)
}

/**
 * Lives as long as the process, so a changed dictionary is not read again. Empty results are kept
 * too.
 */
const genericTexts = new Map<string, string>()

export function genericReproduce(root: string, code: string, no: string): string {
  for (const language of [code, "en"]) {
    const wording = genericText(root, language)
    // The replacement is a function because replaceAll would give "$" sequences in a plain string
    // a special meaning.
    if (wording) return wording.replaceAll("{no}", () => no)
  }
  return `fork_template({id:"${no}"})`
}

function genericText(root: string, language: string): string {
  // Any other code must not become part of a path.
  if (!PAGE_LANGUAGES.includes(language)) return ""
  // Encoding the pair as JSON keeps root and language apart whatever characters they contain.
  const key = JSON.stringify([root, language])
  const known = genericTexts.get(key)
  // Compared with undefined because an empty string is a valid remembered result.
  if (known !== undefined) return known
  const found = text(readDictionary(join(root, "web", "locales", language, "library.json")).howMadeReproduceGeneric)
  genericTexts.set(key, found)
  return found
}

/**
 * A missing or malformed file gives an empty record, so genericReproduce moves on to English and
 * then to the bare command.
 */
function readDictionary(file: string): Record<string, unknown> {
  try {
    const texts = JSON.parse(readFileSync(file, "utf8"))
    return isRecord(texts) ? texts : {}
  } catch {
    return {}
  }
}
