// A sample copied into the workspace, ready to become a new work.
import { copyFile } from "node:fs/promises"
import { join, relative, sep } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { appDir } from "../../base/disk/paths.ts"
import { prepareBoardWithSettings } from "../../production/works/storyboard-import.ts"
import type { SampleEntry } from "../../scenes/catalog/catalog.ts"
import {
  localizedField,
  pickSampleLanguage,
  readSampleTexts,
  sampleLanguages,
} from "../../scenes/catalog/sample-locale.ts"
import { templateFolder } from "../../scenes/catalog/template-folder.ts"
import { isSceneCode } from "../../scenes/code/scene-code.ts"
import { inFreshFolder, writeNew, writeNewJson } from "./fresh-folder.ts"

/**
 * Paths lie in the new folder, and codeDir is that same folder. sourceText is the path of the
 * written file, present when the sample has a source.
 */
export type SampleFork = {
  kind: "sample"
  no: string
  language: string
  directory: string
  relativeDirectory: string
  codeDir: string
  modules: string[]
  templates: string[]
  storyboard: string
  settings: string
  sourceText?: string
  next: string
}

/**
 * Language, texts, modules and package files are all worked out before inFreshFolder is called, so
 * a sample with missing parts fails without a folder having been started for it. The folder name
 * defaults to the number in lower case, S095 becoming s095.
 */
export async function forkSample(sample: SampleEntry, name?: unknown, requested?: unknown): Promise<SampleFork> {
  const { no, license, video, note, templates = [] } = sample
  const languages = sampleLanguages(sample)
  // Both null and undefined mean that no language was requested. Another value has to be one the
  // sample offers, or it is refused here rather than replaced by a default.
  if (requested != null && !languages.includes(requested as string)) {
    const params = { no, languages: languages.join("、") }
    throw failure("SAMPLE_LANGUAGES_OFFERED", { code: "SAMPLE_LANGUAGE", params, path: "language", status: 400 })
  }
  const language = pickSampleLanguage(sample, requested)
  const { storyboard, settings, sourceText } = await readSample(sample, language)
  const modules = await findModules(sample, storyboard.prepared)
  const packageFiles = await packageFilesOf(sample)

  return inFreshFolder("works", name ?? no.toLowerCase(), async ({ directory, relativeDirectory }) => {
    const inside = (file: string) => join(directory, file)
    // Modules from the sample's folder and from the shared template folder land side by side.
    // Their names come from a Set, so no two copies collide.
    for (const { module, file } of modules) await copyFile(file, inside(`${module}.tsx`))
    for (const { name, file } of packageFiles) await copyFile(file, inside(name))
    await writeNewJson(inside("storyboard.json"), storyboard.written)
    await writeNewJson(inside("settings.json"), settings)
    if (sourceText !== null) await writeNew(inside("source.md"), sourceText)
    await copyFile(join(templateFolder(), "LICENSE"), inside("LICENSE"))
    // Records where the copy came from. Language fields are added only when there was a choice of
    // more than one.
    await writeNewJson(inside("sample.json"), {
      no,
      title: localizedField(sample, "title", language),
      from: sample.dir,
      ...(languages.length > 1 && { language, languages }),
      templates,
      license,
      video,
      ...(note && { note }),
    })
    return {
      kind: "sample",
      no,
      language,
      directory,
      relativeDirectory,
      codeDir: directory,
      modules: modules.map(({ module }) => module),
      templates,
      storyboard: inside("storyboard.json"),
      settings: inside("settings.json"),
      ...(sourceText !== null && { sourceText: inside("source.md") }),
      next: nextStep(relativeDirectory),
    }
  })
}

async function readSample(sample: SampleEntry, language: string) {
  const texts = await readSampleTexts(sample, language).catch(error => {
    if (error.code !== "ENOENT") throw error
    // The missing file is reported relative to the app folder and with forward slashes, so the
    // message reads the same on each platform.
    const path = relative(appDir(), error.path).replaceAll(sep, "/")
    throw failure("SAMPLE_FILES_MISSING", { params: { no: sample.no, path }, path: "id", status: 404 })
  })
  const board = JSON.parse(texts.storyboardText)
  const settings = texts.settingsText ? JSON.parse(texts.settingsText) : {}
  const sourceText = sample.source ? texts.sourceText : null
  // Works on clones because the parsed originals are still needed afterwards: the board may be
  // written as it was, and the settings are merged with the prepared ones.
  const prepared = prepareBoardWithSettings(structuredClone(board), sourceText ?? "", structuredClone(settings))
  // A version 3 board is written as the sample has it; an older one is written in its prepared
  // form. Modules are looked up in the prepared board in both cases. Prepared settings win over
  // the sample's where both set a key.
  return {
    storyboard: { written: board.contractVersion === 3 ? board : prepared.board, prepared: prepared.board },
    settings: { ...settings, ...prepared.settings },
    sourceText,
  }
}

async function findModules({ no, codeDir }: SampleEntry, board: any) {
  // Several scenes may use one module, so the Set keeps each name once.
  const names = new Set<string>(board.scenes.filter(isSceneCode).map((scene: any) => scene.component.params.module))
  // The sample's own folder comes first, so its module wins over a template of the same name.
  const folders = codeDir ? [join(appDir(), codeDir), templateFolder()] : [templateFolder()]
  const modules: { module: string; file: string }[] = []
  for (const module of names) {
    const files = folders.map(folder => join(folder, `${module}.tsx`))
    const present = await Promise.all(files.map(isFile))
    // Picks the first folder that has the file: [false, true] gives index 1, the template folder.
    // With none present indexOf gives -1, the file is undefined, and the fork fails before
    // copying.
    const file = files[present.indexOf(true)]
    if (!file) {
      const details = { code: "SAMPLE_FILES_MISSING", path: "id", status: 404 }
      throw failure("SAMPLE_MODULE_MISSING", { ...details, params: { no, module } })
    }
    modules.push({ module, file })
  }
  return modules
}

/** The sample's own packages, for those of its modules that use some. */
async function packageFilesOf({ codeDir }: SampleEntry) {
  // Without a package.json a lock file alone is not copied. With one, the lock file is added if it
  // exists.
  if (!codeDir || !(await isFile(join(appDir(), codeDir, "package.json")))) return []
  const files = ["package.json", "package-lock.json"].map(name => ({ name, file: join(appDir(), codeDir, name) }))
  const present = await Promise.all(files.map(({ file }) => isFile(file)))
  return files.filter((_, i) => present[i])
}

/**
 * Text for the caller, with the new folder filled in: what to edit, then how to compile it. It
 * also says that sample copies get no U number.
 */
const nextStep = (directory: string) =>
  `改 storyboard.json 的标题、旁白与 props，或改同目录 TSX；再 make_video({storyboard: <storyboard.json 的内容>, codeDir: "${directory}", settings: <settings.json 的内容>, sourceText: <source.md 的文本>, compileOnly: true})，把 wait_job 的 play.url 给用户看。样片副本不登记 U 号。`
