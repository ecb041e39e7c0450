// All that an agent is told about one sample. Files are named only inside the workspace.
import { realpath } from "node:fs/promises"
import path from "node:path"
import { readJson } from "../base/common.ts"
import { workspacePath } from "../base/disk/mcp-paths.ts"
import { appDir, workspaceDir } from "../base/disk/paths.ts"
import {
  builtinTemplates,
  type MakingNotes,
  promptText,
  resolveSampleVideo,
  type SampleEntry,
  sampleHowMade,
  samplePromptFiles,
} from "../scenes/catalog/catalog.ts"
import { recipeFields } from "../scenes/catalog/catalogue-file.ts"
import { recipeView } from "../scenes/catalog/recipe.ts"
import { sampleLanguages } from "../scenes/catalog/sample-locale.ts"

/**
 * A caller that already holds the making notes passes them as files and spares a second read.
 */
type Options = { locale?: string | null; files?: ReadonlyMap<string, MakingNotes> }

/**
 * Gives the entry together with what is worked out from it. The locale chooses the language of
 * prompt, recipe and making notes; without one, the sample's own language does.
 */
export async function sampleDetail(sample: SampleEntry, { locale, files }: Options = {}) {
  const { no, storyboard } = sample
  const language = locale || sample.language
  const [templates, notes, storyboardSummary] = await Promise.all([
    builtinTemplates(),
    files ?? samplePromptFiles(),
    summarize(storyboard),
  ])
  const data = notes.get(no)
  const prompt = promptText(data?.prompt as any, language)
  const languages = sampleLanguages(sample)
  // The raw entry is spread first so that the later keys replace its own. Were it spread last, the
  // bare template numbers and the unfiltered video paths would come back.
  return {
    ...sample,
    kind: sample.kind || "sample",
    ...recipeFields(sample),
    recipeView: await recipeView(sample, { locale: language }),
    languages,
    templates: (sample.templates ?? []).map(used => {
      const template = templates.find(known => known.no === used)
      // A number without a known template is still listed, with nothing but its number.
      return { no: used, ...(template && { id: template.id, title: template.title, language: template.language }) }
    }),
    storyboardSummary,
    video: await publicVideo(sample),
    ...(prompt && { prompt }),
    howMade: sampleHowMade(data, no, language),
    howTo: howTo(no, languages),
  }
}

async function summarize(storyboard?: string) {
  if (!storyboard) return null
  try {
    const { title, scenes } = await readJson(path.join(appDir(), storyboard))
    // The count covers all scenes, the titles at most twelve: 15 scenes give scenes 15 and 12
    // titles.
    return { title, scenes: scenes.length, sceneTitles: scenes.slice(0, 12).map((scene: any) => scene.title) }
  } catch {
    // A storyboard that is missing, malformed or without scenes costs only the summary, not the
    // whole detail.
    return null
  }
}

async function publicVideo({ video = {} }: SampleEntry) {
  const { local } = video
  const file = await resolveSampleVideo(local)
  // A plain relative locator such as tea/film.mp4 is kept even if no file is found; localPath then
  // is null.
  return {
    ...video,
    local: isPlainRelative(local) ? local : await sampleWorkspacePath(local),
    localPath: await sampleWorkspacePath(file),
  }
}

function isPlainRelative(locator: unknown): locator is string {
  if (typeof locator !== "string" || !locator) return false
  // Both notations are tested whatever the platform, so C:\film.mp4 counts as absolute on Linux
  // too.
  if (path.posix.isAbsolute(locator) || path.win32.isAbsolute(locator)) return false
  // Only a whole segment counts: a..b/film.mp4 passes, a/../film.mp4 does not.
  return !locator.split(/[\\/]/).includes("..")
}

/** Relative to the workspace; nothing for a file elsewhere. */
async function sampleWorkspacePath(file: string | null | undefined): Promise<string | null> {
  if (!file) return null
  try {
    const confined = await workspacePath(file, { mustExist: false })
    // realpath throws when the workspace folder does not exist yet, and the answer is then null.
    return path.relative(await realpath(workspaceDir()), confined).replaceAll(path.sep, "/")
  } catch {
    return null
  }
}

function howTo(no: string, languages: readonly string[]): string {
  const several = languages.length > 1
  // For zh and en this yields language:"zh|en", a choice for the agent to make and not a value to
  // pass on.
  const choice = several ? `, language:"${languages.join("|")}"` : ""
  const note = several ? "（多语言样片按 language 复制该语言的完整分镜，缺省为主语言）" : ""
  return `fork_template({id:"${no}", name${choice}}) 把分镜、设定、原文与全部幕代码复制到工作区 works/<name>/${note}；换内容后 make_video({storyboard, codeDir, settings, sourceText})。`
}
