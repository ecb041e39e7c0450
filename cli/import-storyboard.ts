/*
 * Turns a storyboard file, with optional scene modules, source text and settings, into a work that
 * is compiled and checked. The inputs are read before anything is created, so a file that can't be
 * read leaves no new work behind. After that the work's id leads through the compile, the check of
 * the scenes and the printed paths. Scenes that fail don't throw: they make `ok` false and are
 * listed in the answer.
 */
import { basename, join } from "node:path"
import { codeOf, failure, refusal } from "../contracts/failure.ts"
import { isRecord } from "../contracts/values.ts"
import type { JobRecord } from "../contracts/work/job.ts"
import { readJson } from "../service/base/common.ts"
import { assertEnoughText, cleanText, readDocument } from "../service/documents/document-text.ts"
import { voiceOfFolder } from "../service/narration/seeds/code-dir-seed.ts"
import { createImportedStoryboardJob } from "../service/production/works/storyboard-import.ts"
import { sceneModuleLookup } from "../service/scenes/catalog/catalog.ts"
import { isSceneCode } from "../service/scenes/code/scene-code.ts"
import { importSceneCodeFiles, type ModuleLookup } from "../service/scenes/compile/code-import.ts"
import { jobPath } from "../service/workspace/jobs/job-store.ts"
import { untilWhole } from "../service/workspace/jobs/unfinished-work.ts"
import { normalizeSettingsPatch } from "../service/workspace/settings/mcp-settings.ts"
import { checkedScenes } from "./broken-scenes.ts"
import { distinctFindings, warningLines } from "./findings.ts"
import { say, shownSeconds } from "./language.ts"
import { runProduction } from "./run-production.ts"
import { namedFile, namedFolder } from "./workspace-file.ts"

type Files = { storyboard: string; codeDir?: string; source?: string; settings?: string }

export async function importStoryboard(files: Files) {
  const storyboard = await readRecord(files.storyboard, "storyboard")
  // The test is for undefined and not for falsy, so an empty path that was given goes to the file
  // lookup instead of counting as left out.
  const given = files.settings === undefined ? {} : await readSettings(files.settings)
  const sourceText = files.source === undefined ? undefined : await readSource(await namedFile(files.source, "source"))
  const codeDir = files.codeDir === undefined ? null : await namedFolder(files.codeDir, "codeDir")
  // The settings that were read don't go to `createWork` directly; they reach it only as part of
  // what this call returns. The warnings are taken out first, so that the rest can be spread into
  // the input.
  const { warnings: voiceWarnings, ...voice } = await voiceOfFolder(codeDir, storyboard, given)
  // Only a missing module gets the hint about the folder. The same error object is thrown on, so
  // its code and stack stay as they were.
  const work = await createWork({ storyboard, codeDir, sourceText, ...voice }).catch(error => {
    if (codeOf(error) !== "CODE_MODULE_MISSING") throw error
    throw Object.assign(error, { englishHint: "--with-code names the folder that holds each scene's <module>.tsx." })
  })
  // The work exists by now even if its compile fails, so the error carries its id for whoever
  // reports it.
  const made = await runProduction(work.id, { compileOnly: true }).catch(error => {
    throw Object.assign(error, { jobId: work.id })
  })
  const { id, title, status, duration, importWarnings = [] } = made
  // The compile checks the storyboard anew, and forgets what was found on the way in.
  const warnings = distinctFindings([...voiceWarnings, ...(work.importWarnings ?? []), ...importWarnings])
  // The check belongs to the compile that has just ended, so this has to come after
  // `runProduction`.
  const { errors, lines } = await checkedScenes(id)
  const jobDir = jobPath(id)
  const seconds = shownSeconds(duration)
  const body = { ok: !errors.length, jobId: id, title, status, duration, jobDir, warnings }
  return {
    body: errors.length ? { ...body, errors } : body,
    text: [
      say(`已导入「${title}」，${seconds} 秒，作品编号 ${id}。`, `Imported “${title}”, ${seconds} s, as work ${id}.`),
      say(
        "从现在起以作品自己的这份分镜和幕代码为准，请在这里修改：",
        "From now on the work's own copy of storyboard and scenes counts. Edit it here:",
      ),
      `  ${join(jobDir, "storyboard.json")}`,
      `  ${join(jobDir, "scenes")}`,
      say(`播放：sorvane open ${id}`, `Play:   sorvane open ${id}`),
      say(`导出：sorvane export ${id}`, `Export: sorvane export ${id}`),
      ...warningLines(warnings),
      ...lines,
    ].join("\n"),
  }
}

/**
 * The length is judged after cleaning, so characters that the cleaning removes don't help a text
 * over the minimum.
 */
async function readSource(file: string): Promise<string> {
  const text = cleanText(await readDocument(file))
  assertEnoughText(text, basename(file))
  return text
}

/** A new work with its scene modules, not compiled yet. */
export async function createWork(input: {
  storyboard: any
  codeDir: string | null
  settings?: Record<string, unknown>
  sourceText?: string
  narrationSeed?: Record<string, unknown>
}): Promise<JobRecord> {
  const { codeDir, ...board } = input
  // The modules are resolved before the job is made, so one that is missing stops the import while
  // there is nothing to clean up.
  const code = await importSceneCodeFiles(board.storyboard, codeDir, { fallback: await lookupFor(input) })
  // The copy needs the folder of the new job, so it can't come first. Until it is done the record
  // stands without its code, which is why both steps run inside one `untilWhole`.
  return untilWhole(async () => {
    const work = await createImportedStoryboardJob({ ...board, codeWarnings: code.warnings })
    await code.copyTo(jobPath(work.id))
    return work
  })
}

/** Templates need no folder. Without one and with modules of the user's own, the gate says how to name it. */
async function lookupFor({ storyboard, codeDir }: { storyboard: any; codeDir: string | null }) {
  const lookup: ModuleLookup = sceneModuleLookup()
  if (codeDir) return lookup
  const scenes: any[] = (storyboard?.scenes ?? []).filter(isSceneCode)
  const modules: unknown[] = scenes.map(scene => scene.component.params?.module)
  const folders = await Promise.all(modules.map(module => (typeof module === "string" ? lookup(module) : null)))
  // One module that isn't found is enough to give up the lookup: two scenes with the folders
  // `["a", null]` give null. Without scenes of code the list is empty, `every` is true and the
  // lookup is returned.
  return folders.every(Boolean) ? lookup : null
}

/** Colours that are left out are those of the film's template. */
async function readSettings(name: string) {
  const settings = await readRecord(name, "settings")
  // A file can be valid JSON and still hold just a number or a string, which parsing alone lets
  // through.
  if (!isRecord(settings)) throw failure("SETTINGS_INVALID", { path: "settings", status: 400 })
  return normalizeSettingsPatch({}, settings)
}

async function readRecord(name: string, field: string) {
  // This stands outside the `try`, so that its own refusals pass unchanged.
  const file = await namedFile(name, field)
  try {
    return await readJson(file)
  } catch (error) {
    if (codeOf(error) === "EISDIR") {
      throw refusal("JSON_FILE_IS_FOLDER", { code: "JSON_INVALID", path: field, params: { file: name } })
    }
    // Only text that doesn't parse is reworded as invalid JSON; other failures to read keep their
    // own error.
    if (!(error instanceof SyntaxError)) throw error
    const params = { file: name, reason: error.message }
    throw refusal("JSON_FILE_INVALID", { code: "JSON_INVALID", path: field, params })
  }
}
