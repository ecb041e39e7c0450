// What comes with a submission: settings, a code folder, scene modules.
import { join } from "node:path"
import { isDeepStrictEqual } from "node:util"
import type { JobRecord } from "../../../contracts/job.ts"
import type { VideoSettings } from "../../../contracts/settings.ts"
import { type Fields, isRecord } from "../../../contracts/values.ts"
import { readJson } from "../../base/common.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { inputError, workspacePath, workspaceTree } from "../../base/disk/mcp-paths.ts"
import { sceneModuleLookup } from "../../scenes/catalog/catalog.ts"
import { importSceneCodeFiles, type SceneCodeImport } from "../../scenes/compile/code-import.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import { normalizeSettingsPatch } from "../../workspace/settings/mcp-settings.ts"
import { getSettings } from "../../workspace/settings/settings-store.ts"
import { checkedJob } from "./job-views.ts"

/** What a partial patch is completed against. */
export async function baseSettings(jobId?: string): Promise<VideoSettings> {
  return jobId === undefined ? getSettings() : (await checkedJob(jobId)).settings
}

export async function savedStoryboard(jobId: string): Promise<unknown> {
  const file = await workspacePath(join(jobPath(jobId), "storyboard.json"), { field: "storyboard" })
  return readJson(file).catch(error => {
    if (!(error instanceof SyntaxError)) throw error
    throw inputError("JSON_INVALID", `jobs/${jobId}/storyboard.json 不是有效 JSON：${error.message}`, "storyboard")
  })
}

export async function codeFolder(codeDir: string): Promise<string> {
  const folder = await workspacePath(codeDir, { field: "codeDir" })
  if (await isFile(folder)) throw inputError("NOT_A_FOLDER", "codeDir 需要是文件夹，不是其中的文件", "codeDir")
  return folder
}

export async function workspaceFile(filePath: string): Promise<string> {
  const file = await workspacePath(filePath)
  if (!(await isFile(file))) throw inputError("NOT_A_FILE", "filePath 需要是普通文件", "filePath")
  return file
}

export async function sceneFiles(storyboard: unknown, codeDir?: string, jobId?: string): Promise<SceneCodeImport> {
  const folder = codeDir === undefined ? null : await codeFolder(codeDir)
  if (folder) await workspaceTree(folder)
  const jobScenes = jobId && (await workspacePath(join(jobPath(jobId), "scenes"), { mustExist: false }))
  // Anything else is no storyboard: saving it says what is wrong with it.
  const board = isRecord(storyboard) && Array.isArray(storyboard.scenes) ? storyboard : null
  return importSceneCodeFiles(board, folder, { fallback: sceneModuleLookup({ jobScenes }) })
}

/** The call's own settings over those of the code folder, each completed against what lies under it. */
export function layeredSettings(base: Fields, ofFolder: unknown, own: Fields): Fields {
  if (ofFolder !== undefined && !isRecord(ofFolder)) {
    throw inputError("SETTINGS_INVALID", "settings.json 需要是对象", "codeDir.settings.json")
  }
  const local = normalizeSettingsPatch(base, ofFolder)
  return { ...local, ...normalizeSettingsPatch({ ...base, ...local }, own) }
}

const COMMAND_DROPPED = {
  code: "CODE_DIR_COMMAND_IGNORED",
  path: "codeDir.settings.json",
  message: "目录的 settings.json 带有自定义配音命令 tts.customCommand，没有采用",
  hint: "目录里的命令不会被执行；确实要用，请用户在工作台的配音设置里保存同一条命令。",
}

/** A code folder may have been downloaded: it brings no program to run that the user has not chosen already. */
async function withoutForeignCommand(settings: Fields, own: Fields, job?: JobRecord) {
  const { tts, ...others } = settings
  if (own.tts !== undefined || !isRecord(tts) || tts.customCommand === undefined) return { settings, warnings: [] }
  const { customCommand, ...rest } = tts
  const command = isRecord(customCommand) ? customCommand.command : undefined
  const chosen = [await getSettings(), job?.settings].map(known => known?.tts?.customCommand?.command)
  if (chosen.some(known => known && isDeepStrictEqual(known, command))) return { settings, warnings: [] }

  if (rest.engine === "custom-command") delete rest.engine
  const isEmpty = Object.keys(rest).length === 0
  return { settings: isEmpty ? others : { ...others, tts: rest }, warnings: [COMMAND_DROPPED] }
}

const SERVICE_DROPPED = {
  code: "CODE_DIR_SERVICE_IGNORED",
  path: "codeDir.settings.json",
  message: "目录的 settings.json 带有别的服务地址或密钥变量（tts.openaiSpeech、llm），没有采用",
  hint: "密钥只发给用户自己保存的服务；确实要用，请用户在工作台的设置里保存同一个服务。",
}

/** Nor does it say where a key is sent, or which variable of the environment is one. */
export async function withoutForeignService(settings: Partial<VideoSettings>, own: Fields, job?: JobRecord) {
  const known = [await getSettings(), job?.settings]
  const isChosen = (placeOf: (of?: typeof settings) => unknown[]) =>
    known.some(chosen => isDeepStrictEqual(placeOf(chosen), placeOf(settings)))
  const speech = (of?: typeof settings) => [of?.tts?.openaiSpeech?.baseUrl, of?.tts?.openaiSpeech?.keyEnv]
  const chat = (of?: typeof settings) => [of?.llm?.baseUrl, of?.llm?.preset]
  const { tts, llm, ...kept } = settings
  const dropsSpeech = own.tts === undefined && tts?.openaiSpeech !== undefined && !isChosen(speech)
  const dropsChat = own.llm === undefined && llm?.baseUrl !== undefined && !isChosen(chat)
  if (!dropsSpeech && !dropsChat) return { settings, warnings: [] }
  const allowed = { ...kept, ...(tts && !dropsSpeech && { tts }), ...(llm && !dropsChat && { llm }) }
  return { settings: allowed, warnings: [SERVICE_DROPPED] }
}

/** The settings without what a downloaded folder must not decide, and what the agent is to know of that. */
export async function trustedSettings(given: Fields, own: Fields, job?: JobRecord) {
  const first = await withoutForeignCommand(given, own, job)
  const { settings, warnings } = await withoutForeignService(first.settings, own, job)
  return { settings, warnings: [...first.warnings, ...warnings] }
}
