// What an attempt at drafting leaves in its folder.
import { join } from "node:path"
import { readJson } from "../../base/common.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"

/**
 * These names connect one attempt with the next: under a new name, the records already in a folder
 * are no longer found.
 */
export const CANDIDATE_FILE = "storyboard.candidate.json"
export const SCENE_FILES_FILE = "description-scene-files.candidate.json"
export const PLAN_FILE = "description-plan.json"
export const PROVENANCE_FILE = "description-source.json"
export const VALIDATION_FILE = "description-validation.json"

/**
 * Each call replaces the whole record; nothing is merged with what an earlier attempt wrote.
 */
export const writeRecord = (folder: string, name: string, value: unknown) =>
  replaceFile(join(folder, name), JSON.stringify(value, null, 2))

/**
 * `Value` is asserted, not checked, so a caller must not rely on the shape of what it reads.
 */
export const readRecord = <Value>(folder: string, name: string) => unlessMissing(readJson<Value>(join(folder, name)))

/** As the last attempt proposed them, valid or not. */
export const proposedSceneFiles = async (folder: string) =>
  (await readRecord<{ module: string; code: string }[]>(folder, SCENE_FILES_FILE)) ?? []
