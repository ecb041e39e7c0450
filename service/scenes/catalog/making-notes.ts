// How samples and templates were made: the files behind their prompts and how-made views.
import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { isRecord } from "../../../contracts/values.ts"
import { readJson } from "../../base/common.ts"
import { appDir } from "../../base/disk/paths.ts"
import { type PromptTexts, promptLocale } from "./catalog-language.ts"
import { type HowMade, howMadeView } from "./how-made.ts"
import { templateFolder } from "./template-folder.ts"

export type MakingNotes = { prompt?: unknown; [field: string]: unknown }

/** By sample number. A file that cannot be read counts as absent. */
export async function samplePromptFiles(): Promise<Map<string, MakingNotes>> {
  // The three parts are joined onto the application folder, so the prompts are read from the
  // installation and not from the user's workspace.
  const folder = join(appDir(), "templates", "samples", "prompts")
  // A folder that cannot be read gives an empty list, so the caller gets an empty map and no
  // error. The pattern admits S001.json but neither S01.json nor S0001.json, and the sort fixes
  // the map's order whatever order the disk gives.
  const names = (await readdir(folder).catch(() => [])).filter(name => /^S\d{3}\.json$/.test(name)).sort()
  const files = await Promise.all(names.map(name => readJson(join(folder, name)).catch(() => null)))
  const notes = new Map<string, MakingNotes>()
  for (const [i, name] of names.entries()) {
    // Promise.all keeps the order of the names, so files[i] belongs to this name. The key is the
    // first four characters, S001 for S001.json.
    if (isRecord(files[i])) notes.set(name.slice(0, 4), files[i])
  }
  return notes
}

export async function samplePrompts(): Promise<Map<string, PromptTexts>> {
  const prompts = new Map<string, PromptTexts>()
  for (const [no, { prompt }] of await samplePromptFiles()) {
    if (isRecord(prompt)) prompts.set(no, prompt)
  }
  return prompts
}

export async function templatePromptFile(no: unknown): Promise<MakingNotes | null> {
  // The number becomes part of a path, so its shape is checked before the join: T07 and T123 pass,
  // T7 or a text with a slash gives null.
  if (typeof no !== "string" || !/^T\d{2,3}$/.test(no)) return null
  return readJson(join(templateFolder(), "prompts", `${no}.json`)).catch(() => null)
}

export function sampleHowMade(
  data: unknown,
  no: string,
  locale?: unknown,
  { generic = true }: { generic?: boolean } = {},
): HowMade {
  return howMadeView(data, { code: promptLocale(locale) ?? "en", no, root: appDir(), generic })
}

/** Of a template's notes only what must be prepared before it can be reproduced. */
export function templateHowMade(data: unknown, no: string, locale?: unknown): { howMade?: { requirements: string } } {
  const { requirements } = sampleHowMade(data, no, locale, { generic: false })
  // Without requirements the key itself is left out, so merging the result into another object
  // adds nothing.
  return requirements ? { howMade: { requirements } } : {}
}
