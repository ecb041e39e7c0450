import { readFile } from "node:fs/promises"
import { createImportedStoryboardJob } from "../service/production/storyboard-import.ts"
import { sceneModuleLookup } from "../service/scenes/catalog.ts"
import { importSceneCodeFiles, type ModuleLookup } from "../service/scenes/code-import.ts"
import { isSceneCode } from "../service/scenes/scene-code.ts"
import { readJson } from "../service/workspace/common.ts"
import { jobPath } from "../service/workspace/job-store.ts"
import { inputError } from "../service/workspace/mcp-paths.ts"
import { runProduction } from "./run-production.ts"
import { namedFile, namedFolder } from "./workspace-file.ts"

export async function importStoryboard(files: {
  storyboard: string
  codeDir?: string
  source?: string
  settings?: string
}) {
  const storyboard = await readRecord(files.storyboard, "storyboard")
  const settings = files.settings === undefined ? {} : await readRecord(files.settings, "settings")
  const sourceText =
    files.source === undefined ? undefined : await readFile(await namedFile(files.source, "source"), "utf8")
  const codeDir = files.codeDir === undefined ? null : await namedFolder(files.codeDir, "codeDir")
  const code = await importSceneCodeFiles(storyboard, codeDir, { fallback: await lookupFor(storyboard, codeDir) })

  const { id } = await createImportedStoryboardJob({ storyboard, settings, sourceText, codeWarnings: code.warnings })
  await code.copyTo(jobPath(id))
  const work = await runProduction(id, { compileOnly: true })
  const warnings: { message?: string }[] = work.importWarnings ?? []
  return {
    body: {
      ok: true,
      jobId: id,
      title: work.title,
      status: work.status,
      duration: work.duration,
      jobDir: jobPath(id),
      warnings,
    },
    text: [
      `已导入并编译「${work.title}」，${work.duration} 秒。`,
      ...warnings.map(({ message }) => `注意：${message}`),
      `作品：${jobPath(id)}`,
      `导出：sorvane export ${id}`,
    ].join("\n"),
  }
}

/** Templates need no folder. Without one and with modules of the user's own, the gate says how to name it. */
async function lookupFor(storyboard: any, codeDir: string | null): Promise<ModuleLookup | null> {
  const lookup = sceneModuleLookup()
  if (codeDir) return lookup
  const modules: unknown[] = (storyboard?.scenes ?? [])
    .filter(isSceneCode)
    .map((scene: any) => scene.component.params?.module)
  const folders = await Promise.all(modules.map(module => (typeof module === "string" ? lookup(module) : null)))
  return folders.every(Boolean) ? lookup : null
}

async function readRecord(name: string, field: string) {
  const file = await namedFile(name, field)
  try {
    return await readJson(file)
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error
    throw inputError("JSON_INVALID", `${name} 不是有效的 JSON：${error.message}`, field)
  }
}
