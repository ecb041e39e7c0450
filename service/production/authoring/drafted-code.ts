// The scene modules of a draft: those that the model wrote, and the templates that it named.
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { SCENE_CODE_MODULE_PATTERN } from "../../../contracts/board/components.ts"
import { type Fields, isRecord } from "../../../contracts/values.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { compileSceneCode } from "../../scenes/compile/scene-compiler.ts"
import { scenesOf } from "./description-result.ts"
import { sceneTemplatesDir } from "./installed-sections.ts"

/**
 * Compared with `length`, so it counts UTF-16 units, and exactly 60,000 passes. The hint of
 * `FILE_INVALID` repeats the number: change both together.
 */
const MAX_CODE_LENGTH = 60_000

const FILES_INVALID = {
  code: "CODE_FILES_INVALID",
  message: "sceneFiles 必须是数组",
  hint: "没有新幕代码时返回空数组。",
}
const FILE_INVALID = {
  code: "CODE_FILE_INVALID",
  message: "幕代码的 module、code 或文件大小无效",
  hint: "module 用小写字母、数字、连字符；每个模块只提交一次，代码不超过 60000 字符。",
}
const moduleMissing = (sceneId: unknown, module: unknown) => ({
  code: "CODE_MODULE_MISSING",
  sceneId,
  module,
  message: `缺少幕代码模块 ${module}`,
  hint: "选择模板索引中的模块，或在 sceneFiles 提供同名 TSX。",
})

/** Only such a name ever becomes part of a path. */
const isModuleName = (name: unknown): name is string => typeof name === "string" && SCENE_CODE_MODULE_PATTERN.test(name)

/** Every module is compiled and none is run or stored. */
export async function checkDraftedCode(board: unknown, sceneFiles: unknown) {
  // Holds the submitted modules first and the templates that scenes name later. Its keys also
  // serve to find a name submitted twice.
  const modules = new Map<string, string>()
  // Errors are gathered, not thrown. Without an array of files the scenes are still checked, since
  // they may do with templates alone.
  const errors: object[] = Array.isArray(sceneFiles) ? [] : [FILES_INVALID]
  for (const file of Array.isArray(sceneFiles) ? sceneFiles : []) {
    const { module, code }: Fields = isRecord(file) ? file : {}
    // Of two valid files with one name the first stays and the second is an error. A file refused
    // for its length was never entered, so its name is still free.
    const isValid = isModuleName(module) && !modules.has(module) && typeof code === "string"
    if (isValid && code.length <= MAX_CODE_LENGTH) modules.set(module, code)
    else errors.push({ ...FILE_INVALID, module })
  }

  for (const { id, component } of scenesOf(board)) {
    if (!isRecord(component) || component.id !== "scene.code") continue
    const module = isRecord(component.params) ? component.params.module : undefined
    // Submitted code comes before a template of the same name. A template once read is in the map,
    // so a second scene that names it does not read it again.
    const code = isModuleName(module) ? (modules.get(module) ?? (await templateCode(module))) : undefined
    // A name that breaks the pattern ends here too, as no file is looked for; past this test
    // `module` is known to be a string.
    if (code === undefined) errors.push(moduleMissing(id, module))
    else modules.set(module as string, code)
  }

  // This also compiles submitted modules that no scene names. Each finding gets its module's name,
  // as the diagnostics of all modules land in one list.
  for (const [module, code] of modules) {
    const compiled = await compileSceneCode(code, { fileName: `scenes/${module}.tsx` })
    if (!compiled.ok) errors.push(...compiled.diagnostics.map(finding => ({ ...finding, module })))
  }
  // `modules` still contains those that failed to compile: look at `errors` before using it.
  return { modules, errors }
}

/**
 * The name goes into the path unchecked here, so callers must have passed it through
 * `isModuleName`.
 */
const templateCode = (module: string) => unlessMissing(readFile(join(sceneTemplatesDir(), `${module}.tsx`), "utf8"))
