// Writes a film's line of the catalogue. What can be read off its folder is never typed.
import { existsSync } from "node:fs"
import { join, relative, sep } from "node:path"
import { ASPECT_SIZES } from "../../contracts/workbench/settings.ts"
import { readJson } from "../../service/base/common.ts"
import { appDir } from "../../service/base/disk/paths.ts"
import { samplePreviewDurations } from "../../service/samples/preview-durations.ts"
import { builtinTemplates, type SampleEntry, sampleEntries } from "../../service/scenes/catalog/catalog.ts"
import { englishLine, recipeFields } from "../../service/scenes/catalog/catalogue-file.ts"
import { SAMPLE_LANGUAGES } from "../../service/scenes/catalog/sample-locale.ts"
import { changeEntry } from "./catalogue.ts"
import { enterScratchWorkspace, statusOf } from "./command.ts"
import { filmFolder } from "./film-folder.ts"

const USAGE = `usage: npm run enter <film> ['{"summary": "…"}'] [verified]
The fields are laid over the film's line; null takes one out. A new film needs "no" and "language".`

/**
 * The licence of a film that has no line yet; fields given by the caller are laid over it.
 */
const UNVERIFIED = { verified: false, content: "project-original" }

/** Null for what the film has not. */
export async function fieldsOfFolder({ dir, language }: Pick<SampleEntry, "dir" | "language">) {
  // Gives the path relative to the app folder, written with forward slashes, and null when nothing
  // exists there.
  const pathOf = (name: string) => (existsSync(join(appDir(), dir, name)) ? `${dir}/${name}` : null)
  // A missing file reads as an empty object, so a folder without a storyboard yields no modules
  // instead of an error.
  const read = async (name: string) => (pathOf(name) ? readJson(join(appDir(), dir, name)) : {})
  const [board, settings] = [await read("storyboard.json"), await read("settings.json")]
  const others = SAMPLE_LANGUAGES.filter(other => other !== language && pathOf(`locales/${other}.json`))
  const used: string[] = (board.scenes ?? []).flatMap((scene: any) => scene.component?.params?.module ?? [])
  const modules = [...new Set(used)]
  // A module counts as a built-in template only if the film has no scenes/<id>.tsx of its own,
  // which takes precedence over a template with the same id.
  const templates = (await builtinTemplates()).filter(({ id }) => modules.includes(id) && !pathOf(`scenes/${id}.tsx`))
  // The ratio is found below by cross-multiplying, which avoids comparing rounded quotients: 1280
  // × 720 matches a size of 1920 × 1080, as 1920 · 720 equals 1080 · 1280.
  const { width = 1920, height = 1080, musicFile } = settings
  return {
    languages: others.length ? [language, ...others] : null,
    storyboard: pathOf("storyboard.json"),
    settings: pathOf("settings.json"),
    source: pathOf("source.md"),
    codeDir: pathOf("scenes"),
    modules,
    templates: templates.map(({ no }) => no),
    ratio: Object.entries(ASPECT_SIZES).find(([, [w, h]]) => w * height === h * width)?.[0] ?? null,
    music: musicFile || null,
    recipe: pathOf("recipe.md"),
  }
}

/** Those of the storyboard and its overlays, unless the line has titles of its own. */
async function titlesOf({ dir, language, languages, storyboard, title, titles }: Partial<SampleEntry>) {
  const own = title ?? (storyboard && (await readJson(join(appDir(), storyboard))).title)
  // The zh-Hant title is kept from the line even when the film has no locale file for it, so it is
  // laid over the others at the end.
  const script = titles?.["zh-Hant"] && { "zh-Hant": titles["zh-Hant"] }
  if (!languages) return { title: own, titles: script || null }
  // The film's own language takes the title found above. Another language takes the line's title
  // first, and its locale file is read only if the line has none.
  const titleIn = async (one: string) =>
    one === language ? own : (titles?.[one] ?? (await readJson(join(appDir(), dir!, `locales/${one}.json`))).title)
  const pairs = await Promise.all(languages.map(async one => [one, await titleIn(one)]))
  return { title: own, titles: { ...Object.fromEntries(pairs), ...script } }
}

export async function enterFilm(folder: string, given: Partial<SampleEntry> = {}): Promise<SampleEntry> {
  // Written with forward slashes on every platform, so that it can be compared with the dir of the
  // entries.
  const dir = relative(appDir(), folder).replaceAll(sep, "/")
  const entries = await sampleEntries()
  const before = entries.find(entry => entry.dir === dir)
  const { no = "", language } = { ...before, ...given }
  // The number is S and at least three digits: S042 passes, S42 does not. A new film has no
  // earlier line to supply either field, so both must be given.
  if (!/^S\d{3,}$/.test(no) || !language) throw new Error(USAGE)
  if (before && before.no !== no) throw new Error(`${dir} is ${before.no}: a film keeps its number`)
  // The film's own line is left out by identity, so entering a film again under its number is no
  // clash.
  const holder = entries.find(entry => entry.no === no && entry !== before)
  if (holder) throw new Error(`${no} is the number of ${holder.dir}`)

  const found = await fieldsOfFolder({ dir, language })
  // Merged on its own, because the spread below would replace the licence whole: giving only
  // verified must not lose the content field.
  const license = { ...(before?.license ?? UNVERIFIED), ...given.license }
  // Later spreads win: the old line, then what the folder shows, then what was given. A null from
  // the folder therefore clears a value that the old line still had, such as the path of a file
  // since removed.
  const draft = { no, title: null, titles: null, language, dir, ...before, ...found, ...given, license }
  // The checks and lookups below get a copy in which null has become undefined, while the draft
  // keeps its nulls for changeEntry.
  const entry = Object.fromEntries(
    Object.entries(draft).map(([key, value]) => [key, value ?? undefined]),
  ) as SampleEntry
  // One line that is refused would make the whole catalogue unreadable.
  recipeFields(entry)
  if (license.verified && !englishLine(entry)) {
    throw new Error(`${no} needs a line for readers of English, in ENGLISH_USES of catalogue-file.ts`)
  }
  const seconds = (await samplePreviewDurations(entry))[language]
  const approxSeconds = seconds && Number(seconds.toFixed(1))
  // The titles are spread after the draft, so they replace its title and titles, including the
  // null defaults. 12.34 seconds are entered as 12.3.
  return changeEntry(no, { ...draft, ...(await titlesOf(entry)), approxSeconds })
}

export const main = ([asked, ...rest]: string[]) =>
  statusOf(async () => {
    if (!asked) throw new Error(USAGE)
    // The first argument after the film that is not the word verified is taken as the JSON, so the
    // two may come in either order.
    const given = JSON.parse(rest.find(arg => arg !== "verified") ?? "{}")
    if (rest.includes("verified")) given.license = { ...given.license, verified: true }
    enterScratchWorkspace()
    console.log(JSON.stringify(await enterFilm(await filmFolder(asked), given), null, 2))
  })
