// What comes with a submission: settings, a code folder, scene modules.
import { join } from "node:path"
import { failure, refusal } from "../../../contracts/failure.ts"
import { type Fields, isRecord } from "../../../contracts/values.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { readJson } from "../../base/common.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { workspacePath, workspaceTree } from "../../base/disk/mcp-paths.ts"
import { sceneModuleLookup } from "../../scenes/catalog/catalog.ts"
import { importSceneCodeFiles, type SceneCodeImport } from "../../scenes/compile/code-import.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import { normalizeSettingsPatch } from "../../workspace/settings/mcp-settings.ts"
import { getSettings } from "../../workspace/settings/settings-store.ts"
import { checkedJob } from "./job-views.ts"

/** What a partial patch is completed against. */
export async function baseSettings(jobId?: string): Promise<VideoSettings> {
  // Without a work, the patch rests on the general settings; with one, on the settings that the
  // work itself holds.
  return jobId === undefined ? getSettings() : (await checkedJob(jobId)).settings
}

export async function savedStoryboard(jobId: string): Promise<unknown> {
  const file = await workspacePath(join(jobPath(jobId), "storyboard.json"), { field: "storyboard" })
  return readJson(file).catch(error => {
    // Only text that is not valid JSON becomes a refusal the agent can act on. Other errors, such
    // as a failed read, go on unchanged.
    if (!(error instanceof SyntaxError)) throw error
    const params = { file: `jobs/${jobId}/storyboard.json`, reason: error.message }
    throw refusal("JSON_FILE_INVALID", { code: "JSON_INVALID", path: "storyboard", params })
  })
}

/**
 * The path is resolved within the workspace first, and the test for a file runs on the resolved
 * one. workspaceFile does the same with the opposite test.
 */
export async function codeFolder(codeDir: string): Promise<string> {
  const folder = await workspacePath(codeDir, { field: "codeDir" })
  if (await isFile(folder)) throw failure("NOT_A_FOLDER", { path: "codeDir", status: 400 })
  return folder
}

export async function workspaceFile(filePath: string): Promise<string> {
  const file = await workspacePath(filePath)
  if (!(await isFile(file))) throw failure("NOT_A_FILE", { path: "filePath", status: 400 })
  return file
}

export async function sceneFiles(storyboard: unknown, codeDir?: string, jobId?: string): Promise<SceneCodeImport> {
  const folder = codeDir === undefined ? null : await codeFolder(codeDir)
  // The result is not used. The call is awaited so that anything it throws stops the import before
  // scene files are taken from the folder.
  if (folder) await workspaceTree(folder)
  // A work may not have a scenes folder yet, so its absence is no error here.
  const jobScenes = jobId && (await workspacePath(join(jobPath(jobId), "scenes"), { mustExist: false }))
  // Anything else is no storyboard: saving it says what is wrong with it.
  const board = isRecord(storyboard) && Array.isArray(storyboard.scenes) ? storyboard : null
  return importSceneCodeFiles(board, folder, { fallback: sceneModuleLookup({ jobScenes }) })
}

/** The call's own settings over those of the code folder, each completed against what lies under it. */
export function layeredSettings(base: Fields, ofFolder: unknown, own: Fields): Fields {
  // undefined stands for a folder without settings and passes. Any other value that is not a
  // record is refused under the name of the file it came from.
  if (ofFolder !== undefined && !isRecord(ofFolder)) {
    const details = { code: "SETTINGS_INVALID", path: "codeDir.settings.json" }
    throw refusal("FIELD_NOT_RECORD", { ...details, params: { field: "settings.json" } })
  }
  const local = normalizeSettingsPatch(base, ofFolder)
  // The spread replaces whole top-level keys. If the folder sets theme.accent and the call sets
  // theme.text, the call's theme takes the place of the folder's, so the accent can survive only
  // because the call's patch is completed against a base that already includes the folder's
  // settings. With fps 24 below and 30 above, 30 stands.
  return { ...local, ...normalizeSettingsPatch({ ...base, ...local }, own) }
}
