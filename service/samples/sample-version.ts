// One language of a sample, or of a built-in template's example: its texts, and the digest of all that it is made from.
import { createHash } from "node:crypto"
import { readFile } from "node:fs/promises"
import { join, relative } from "node:path"
import { refusal } from "../../contracts/failure.ts"
import { appDir } from "../base/disk/paths.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"
import { narrationSeedDigest, type SeedOptions } from "../narration/seeds/narration-seed.ts"
import { type CatalogItem, resolveCatalogRef } from "../scenes/catalog/catalog.ts"
import {
  baseLanguage,
  localizedField,
  pickSampleLanguage,
  readSampleTexts,
  type SampleTexts,
  seedIdFor,
} from "../scenes/catalog/sample-locale.ts"
import { templateExampleBoard } from "../scenes/catalog/template-examples.ts"
import { templateFolder } from "../scenes/catalog/template-folder.ts"
import { files } from "./sample-files.ts"

export type LibraryRef = Extract<CatalogItem, { kind: "template" | "sample" }>
/**
 * codeDir is an absolute path here, unlike in the catalogue entry; modules are names that
 * builtinModule turns into files.
 */
export type SampleContent = SampleTexts & { codeDir?: string; modules: string[] }

/**
 * Refuses what has no place in the library: a user's own template, and a sample whose licence is
 * not marked with exactly true. The latter answers 404, as if it did not exist.
 */
export async function libraryRef(ref: unknown): Promise<LibraryRef> {
  const item = await resolveCatalogRef(ref)
  if (item.kind === "user-template") throw refusal("SAMPLE_OR_TEMPLATE_REQUIRED")
  if (item.kind === "sample" && item.entry.license?.verified !== true) {
    throw refusal("SAMPLE_UNLICENSED", { status: 404 })
  }
  return item
}

/**
 * A sample picks from the languages it has. A template knows two outcomes: English when that is
 * asked for, otherwise the language of its entry.
 */
export function chosenLanguage({ kind, entry }: LibraryRef, asked: unknown): string {
  if (kind === "sample") return pickSampleLanguage(entry, asked)
  return baseLanguage(asked) === "en" ? "en" : entry.language
}

/** The catalogue names its templates in Chinese only: in English the example's own title stands for one. */
export function titleIn(item: LibraryRef, language: string): string {
  if (item.kind === "sample") return localizedField(item.entry, "title", language)
  return language === "en" ? templateExampleBoard(item.entry, { language }).title : item.title
}

export const builtinModule = (name: string) => join(templateFolder(), `${name}.tsx`)

export async function readSample(item: LibraryRef, asked?: string): Promise<SampleContent> {
  if (item.kind === "sample") {
    const { codeDir, modules = [] } = item.entry
    // A sample without a code folder keeps codeDir unset instead of pointing at the application
    // folder, and sampleDigest then reads no folder.
    return { ...(await readSampleTexts(item.entry, asked)), codeDir: codeDir && join(appDir(), codeDir), modules }
  }
  const language = asked === "en" ? "en" : item.entry.language
  // A template has no stored storyboard, so its example is built in the chosen language. Its own
  // id is the only module, which brings its component file into the digest.
  const storyboardText = JSON.stringify(templateExampleBoard(item.entry, { withDefaults: true, language }))
  return { language, storyboardText, settingsText: "", sourceText: "", localeText: "", modules: [item.id] }
}

/**
 * Joins the texts, the narration seed, the sample's own code and the built-in modules into one
 * SHA-256. A change in one of them makes prepareSampleLive pass over the job it has recorded.
 */
export async function sampleDigest(item: LibraryRef, { root }: SeedOptions = {}, asked?: string): Promise<string> {
  const { language, storyboardText, settingsText, sourceText, codeDir, modules } = await readSample(item, asked)
  const seed = item.kind === "sample" ? await narrationSeedDigest(seedIdFor(item.entry, language), root) : ""
  // The fixed words at the front are part of the digest: changing them makes all earlier digests
  // invalid at once.
  const hash = createHash("sha256").update(
    `sample-narration-data-v2${storyboardText}${settingsText}${sourceText}${seed}`,
  )
  // Paths are taken relative to the code folder, so a renamed file changes the digest but another
  // place of installation does not. The order in which files() lists them counts too.
  for (const file of codeDir ? await files(codeDir) : [])
    hash.update(relative(codeDir!, file)).update(await readFile(file))
  // A module without a built-in file adds nothing instead of failing.
  for (const name of modules) hash.update((await unlessMissing(readFile(builtinModule(name)))) ?? "")
  return hash.digest("hex")
}
