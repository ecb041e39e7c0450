// A sample's recipe: a Markdown file that tells how to adapt the sample, cut into sections.
import { readFileSync, realpathSync, statSync } from "node:fs"
import path from "node:path"
import { codeOf, type ErrorKey, failure } from "../../../contracts/failure.ts"
import { isFilled } from "../../../contracts/values.ts"
import { isPathBelow } from "../../base/disk/mcp-paths.ts"
import { appDir } from "../../base/disk/paths.ts"
import { recipeFields, safeRelativePath } from "./catalogue-file.ts"

type RecipeSection = { title: string; body: string }
export type RecipeView = { language: "zh" | "en"; summary: string; sections: RecipeSection[] }

/** The language that a request names for recipes. */
export function recipeLanguage<Value>(language: Value): Value {
  // Leaving the language out is no error, so undefined and null come back as they are. Only the
  // two exact codes count: en-US is refused.
  if (language === undefined || language === null || language === "zh" || language === "en") return language
  throw failure("RECIPE_LANGUAGE_INVALID", { code: "INVALID_LANGUAGE", path: "language", status: 400 })
}

const unusable = (key: ErrorKey) => failure(key, { code: "SAMPLE_PATH_INVALID", path: "path" })

/** The real path of a file of the application; a link may not lead out of it. */
export function sampleSourcePath(relative: unknown, root = appDir()): string {
  if (!safeRelativePath(relative)) throw unusable("SAMPLE_PATH_OUTSIDE")
  // Both sides are resolved through their links before they are compared; otherwise a root that is
  // itself a link would make its own files seem to lie outside. A missing file makes realpathSync
  // throw ENOENT, and englishFile relies on that code.
  const top = realpathSync(root)
  const file = realpathSync(path.join(top, relative))
  if (!isPathBelow(top, file)) throw unusable("SAMPLE_LINK_OUTSIDE")
  return file
}

type Sample = { no?: unknown; [field: string]: unknown }
type Options = { root?: string; locale?: unknown }

export const recipeView = async (sample: Sample, options: Options = {}) => recipeViewSync(sample, options)

export function recipeViewSync(sample: Sample, { root = appDir(), locale }: Options = {}): RecipeView | null {
  const { recipe } = recipeFields(sample)
  if (!recipe) return null
  // Null stands both for English not being wanted and for no English file; either way the recipe
  // itself is read and reported as zh below.
  const translated = wantsEnglish(locale) ? englishFile(recipe, root) : null
  const file = translated ?? sampleSourcePath(recipe, root)
  if (!statSync(file).isFile())
    throw failure("SAMPLE_RECIPE_NOT_FILE", { code: "SAMPLE_RECIPE_INVALID", path: "recipe" })
  const sections = sectionsOf(readFileSync(file, "utf8").replaceAll("\r\n", "\n"))
  // sectionsOf returns at least one section, even for an empty file, so the first one can be read
  // without a test.
  return { language: translated ? "en" : "zh", summary: plainText(sections[0].body), sections }
}

/**
 * zh, zh-CN and ZH_tw keep the recipe as it is, while any other filled locale, such as fr, asks
 * for the English file.
 */
const wantsEnglish = (locale: unknown) => isFilled(locale) && !/^zh(?:[-_]|$)/i.test(locale.trim())

function englishFile(recipe: string, root: string): string | null {
  try {
    // The translation lies beside the recipe: a/b/recipe.md leads to a/b/recipe.en.md. It passes
    // the same path checks, and only a missing file counts as no translation; a link that leads
    // outside still throws.
    return sampleSourcePath(path.posix.join(path.posix.dirname(recipe), "recipe.en.md"), root)
  } catch (error) {
    if (codeOf(error) === "ENOENT") return null
    throw error
  }
}

function sectionsOf(text: string): RecipeSection[] {
  const sections: RecipeSection[] = []
  let fenced = false
  for (const line of text.split("\n")) {
    // The fence is noted before the heading test, so a line such as "## note" inside a code block
    // stays body text.
    if (/^\s*(?:```|~~~)/.test(line)) fenced = !fenced
    const heading = fenced ? null : /^#{2,6}\s+(.+?)\s*#*\s*$/.exec(line)
    const current = sections.at(-1)
    // Lines above the first heading have no section to go to and are dropped.
    if (heading) sections.push({ title: plainText(heading[1]), body: "" })
    else if (current) current.body += `${line}\n`
  }
  // The only section of a text without headings; its level-one heading is the recipe's title.
  if (!sections.length) sections.push({ title: "", body: text.replace(/^#\s.*(?:\n|$)/, "") })
  return sections.map(({ title, body }) => ({ title, body: body.trim() }))
}

/**
 * Images go before links, because the link pattern would also match an image and leave its
 * exclamation mark. White space is folded late, since the line-start pattern needs the line
 * breaks. "> **Note** [here](x)" becomes "Note here".
 */
function plainText(markdown: string): string {
  return markdown
    .replace(/!\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/<[^>]*>/g, "")
    .replace(/^[\s#>*+-]+/gm, "")
    .replace(/[`*_~]/g, "")
    .replace(/\s+/g, " ")
    .trim()
}
