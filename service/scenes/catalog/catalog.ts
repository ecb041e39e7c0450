// One numbered catalogue over the built-in templates (T), the samples (S) and the workspace's own templates (U).
// Every call reads the files afresh.
import { existsSync } from "node:fs"
import { join } from "node:path"
import type { ParamSpec } from "../../../contracts/code/scene-code.ts"
import { errorSaying } from "../../../contracts/failure.ts"
import { readJson } from "../../base/common.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
import { catalogueFile, recipeFields } from "./catalogue-file.ts"
import { editDistance } from "./edit-distance.ts"
import { templateFolder } from "./template-folder.ts"
import { readRegistry, type TemplateRegistry, type WorkspaceTemplate } from "./template-registry.ts"

export {
  catalogLanguageFilter,
  filterCatalogLanguage,
  type LanguageFilter,
  PROMPT_LOCALES,
  promptLocale,
  promptText,
  uiPromptLocale,
} from "./catalog-language.ts"
export {
  type MakingNotes,
  sampleHowMade,
  samplePromptFiles,
  samplePrompts,
  templateHowMade,
  templatePromptFile,
} from "./making-notes.ts"
export { resolveSampleVideo } from "./sample-video.ts"
export { readRegistry, registerWorkspaceTemplate } from "./template-registry.ts"

/**
 * The id doubles as the name of the module file, which sceneModuleLookup relies on.
 */
export type BuiltinTemplate = {
  no: string
  id: string
  title: string
  language: string
  category: string
  aesthetic: string
  bestFor: string[]
  slots: string[]
  license: Record<string, unknown>
  params?: Record<string, ParamSpec | string>
  [field: string]: unknown
}

/**
 * A sample has no id of its own; resolveCatalogRef uses its number as one.
 */
export type SampleEntry = {
  no: string
  title: string
  language: string
  languages?: string[]
  dir: string
  storyboard?: string
  settings?: string
  source?: string
  codeDir?: string
  templates?: string[]
  license?: { verified?: boolean; [field: string]: unknown }
  video?: { local?: string; url?: string }
  [field: string]: any
}

type CatalogCandidate = { no: string; id: string; title: string }

/**
 * The kind tells the three apart, so checking it also narrows the type of the entry.
 */
type Resolved<Kind, Source, Entry> = CatalogCandidate & { kind: Kind; source: Source; entry: Entry }
export type CatalogItem =
  | Resolved<"template", "builtin", BuiltinTemplate>
  | Resolved<"sample", "sample", SampleEntry>
  | Resolved<"user-template", "workspace", WorkspaceTemplate>

/**
 * These are minimum widths for padding. A longer number keeps all its digits.
 */
const NUMBER_WIDTHS: Record<string, number> = { T: 2, S: 3, U: 2 }

/** T7, t07 and "t 7" are one number. */
export function normalizeCatalogNo(ref: unknown): string | null {
  // Leading zeros are dropped before the padding, so "s7" and "S0007" both give "S007". "T00"
  // leaves a single 0 and is refused by the next line.
  const [, letter, digits] = /^\s*([tsu])[-\s]?0*(\d{1,4})\s*$/i.exec(String(ref ?? "")) ?? []
  if (!letter || Number(digits) === 0) return null
  const kind = letter.toUpperCase()
  return kind + digits.padStart(NUMBER_WIDTHS[kind], "0")
}

export async function builtinTemplates(): Promise<BuiltinTemplate[]> {
  return (await readJson(join(templateFolder(), "index.json"))).templates
}

export async function sampleEntries(): Promise<SampleEntry[]> {
  // Only a missing file counts as having no samples. A damaged or unreadable one must still fail,
  // or its samples would vanish silently.
  const { samples } = await readJson<{ samples: SampleEntry[] }>(catalogueFile()).catch(error => {
    // An installation may come without samples.
    if (error.code === "ENOENT") return { samples: [] }
    throw error
  })
  // recipeFields throws on an invalid field, so a single bad entry makes the whole read fail.
  return samples.map(sample => ({ ...sample, ...recipeFields(sample) }))
}

/** What a number or a template's id names. */
export async function resolveCatalogRef(ref: unknown): Promise<CatalogItem> {
  // A failed read of the registry is kept rather than thrown, so that built-in templates and
  // samples can still be found. It surfaces below only when a U number is asked for.
  let registryError: unknown
  const [templates, samples, registry] = await Promise.all([
    builtinTemplates(),
    sampleEntries(),
    readRegistry().catch((error): Pick<TemplateRegistry, "templates"> => {
      registryError = error
      return { templates: [] }
    }),
  ])
  // The order decides when an id occurs twice: find takes the first match, so a built-in template
  // comes before a workspace one.
  const items: CatalogItem[] = [
    ...templates.map(entry => ({ ...namesOf(entry), kind: "template" as const, source: "builtin" as const, entry })),
    ...registry.templates.map(entry => ({
      ...namesOf(entry),
      kind: "user-template" as const,
      source: "workspace" as const,
      entry,
    })),
    ...samples.map(entry => ({
      ...namesOf({ ...entry, id: entry.no }),
      kind: "sample" as const,
      source: "sample" as const,
      entry,
    })),
  ]

  const number = normalizeCatalogNo(ref)
  if (number?.startsWith("U") && registryError) throw registryError
  const id = typeof ref === "string" ? ref.trim() : ""
  // A reference that reads as a number is not tried as an id. The empty id of a reference that is
  // not a string matches nothing, and samples answer to their number alone.
  const found = number
    ? items.find(({ no }) => no === number)
    : items.find(item => id && item.kind !== "sample" && item.id === id)
  if (found) return found
  throw missing(ref, items)
}

const namesOf = ({ no, id, title }: CatalogCandidate): CatalogCandidate => ({ no, id, title })

/** For agents, who pick a number out of them. People are told to choose in the library. */
const missingWords = (ref: string, closest: string, ranges: string) =>
  `找不到模板或样片：${ref}。${closest}；现有编号 ${ranges}`

/**
 * Builds the error and leaves the throwing to the caller.
 */
function missing(ref: unknown, items: readonly CatalogItem[]): Error {
  const candidates = nearest(ref, items.map(namesOf))
  const letter = normalizeCatalogNo(ref)?.[0] ?? "T"
  const closest = candidates.length
    ? `最接近的是 ${candidates.map(({ no, title }) => `${no} ${title}`).join("、")}`
    : `还没有 ${letter} 号条目`
  // Numbers stay in the order of the catalogue. The ranges below take the first and last of them
  // without sorting, so they are right only while entries are listed in ascending order.
  const numbers = (kind: CatalogItem["kind"]) => items.filter(item => item.kind === kind).map(({ no }) => no)
  const samples = numbers("sample")
  const own = numbers("user-template")
  const ranges = [
    `T01～${numbers("template").at(-1) ?? "T01"}`,
    ...(samples.length ? [`${samples[0]}～${samples.at(-1)}（删掉的编号空着）`] : []),
    ...(own.length ? [`U01～${own.at(-1)}`] : []),
  ].join("、")

  const code = "TEMPLATE_MISSING"
  const sentence = { errorKey: "CATALOG_REF_UNKNOWN", params: { ref: String(ref ?? "") } }
  const message = missingWords(sentence.params.ref, closest, ranges)
  const hint = `编号写法 T07、t7、${samples[0] ?? "U1"} 都可以；也可以用模板 id。先 list_templates 查看全部编号。`
  const nextActions = [{ tool: "list_templates" }]
  // The same facts stand in this list and on the error itself; a change to one belongs in the
  // other too.
  const errors = [{ sceneId: null, path: "id", code, message, hint, candidates, nextActions, ...sentence }]
  return errorSaying(message, { code, status: 404, path: "id", hint, candidates, errors, ...sentence })
}

/** The three entries closest to a reference: by number among their kind, otherwise by what their names say. */
export function nearest<Entry extends CatalogCandidate>(ref: unknown, all: readonly Entry[]): Entry[] {
  const number = normalizeCatalogNo(ref)
  const text = String(ref ?? "")
    .trim()
    .toLowerCase()
  // With T01 to T07 present, T09 scores 2 for T07, 3 for T06 and 4 for T05, and these three are
  // returned. A number whose letter has no entries gives an empty list, for which missing has a
  // sentence of its own.
  const scored = number
    ? all
        .filter(({ no }) => no[0] === number[0])
        .map(entry => ({ entry, score: Math.abs(Number(entry.no.slice(1)) - Number(number.slice(1))) }))
    : all.map(entry => ({ entry, score: distanceToNames(text, entry) }))
  // Sorting touches the new array, not the caller's. Equal scores keep the order of the catalogue.
  return scored
    .sort((a, b) => a.score - b.score)
    .slice(0, 3)
    .map(({ entry }) => entry)
}

function distanceToNames(text: string, { id, title }: CatalogCandidate): number {
  const names = [id, title].filter(Boolean).map(name => String(name).toLowerCase())
  // Containment in either direction beats any count of edits: "map" scores 0 against
  // "relation-map". An empty text is kept out because every name contains it.
  if (text && names.some(name => name.includes(text) || text.includes(name))) return 0
  return Math.min(...names.map(name => editDistance(text, name)))
}

/**
 * Finds the folder that holds a module. A workspace copy never stands in for the built-in template whose name it
 * bears, and of several workspace templates the earliest wins: new registrations don't change how old works look.
 */
export function sceneModuleLookup({ jobScenes }: { jobScenes?: string | null } = {}) {
  // Holds the promise, not its result, so calls that overlap share one read. A lookup keeps the
  // catalogue it first read; a new one must be made to see later registrations.
  let catalogue: Promise<{ builtin: Set<string>; own: WorkspaceTemplate[] }> | undefined

  return async (module: string): Promise<string | null> => {
    const holdsModule = (folder: string) => existsSync(join(folder, `${module}.tsx`))
    // The job's own folder wins over the catalogue, which is not even read when the module is
    // found there.
    if (jobScenes && holdsModule(jobScenes)) return jobScenes
    catalogue ??= readModules()
    const { builtin, own } = await catalogue
    // Returns here even when the file is missing: going on to the workspace templates would let a
    // copy take the built-in's place.
    if (builtin.has(module)) return holdsModule(templateFolder()) ? templateFolder() : null
    for (const template of own) {
      if (template.module !== module) continue
      // A template whose folder cannot be resolved or lacks the file is passed over, and the next
      // one of that name gets its turn.
      const folder = await workspacePath(template.dir).catch(() => null)
      if (folder && holdsModule(folder)) return folder
    }
    return null
  }
}

/**
 * An unreadable registry counts as empty here, so works that use only built-in templates can still
 * be drawn. A failure to read the built-in ones is passed on.
 */
async function readModules() {
  const [builtin, registry] = await Promise.all([
    builtinTemplates(),
    readRegistry().catch((): Pick<TemplateRegistry, "templates"> => ({ templates: [] })),
  ])
  return { builtin: new Set(builtin.map(({ id }) => id)), own: registry.templates }
}
