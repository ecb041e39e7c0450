import type { BuildFailure } from "esbuild"
import { isRecord } from "../../../../contracts/values.ts"
import type { SceneCodeDiagnostic } from "../../../scenes/code/scene-code.ts"
import { diagnosticsOf } from "../../../scenes/compile/compile-findings.ts"
import { finding, missingExport } from "../inspect/inspection-findings.ts"

const FORBIDDEN_HINT = "工程只能导入所在仓库内的文件和已安装的依赖，不能使用 Node.js 内置模块。"

/** A pattern in an import may have found thousands of files. */
const MAX_FINDINGS = 50

/** What a failed build tells the project's author, each with its file and line. */
export function buildFindings(error: unknown, entryFile: string): SceneCodeDiagnostic[] {
  const { errors } = error as Partial<BuildFailure>
  if (!errors?.length) return diagnosticsOf(error, entryFile)
  return errors.slice(0, MAX_FINDINGS).map(message => {
    const { text, location, detail } = message
    const place = {
      file: location?.file || entryFile,
      line: location?.line ?? null,
      column: location && location.column + 1,
    }
    // The plugin has worded it already.
    if (isRecord(detail) && detail.code) return { ...(detail as SceneCodeDiagnostic), ...place }
    const reason = /^CODE_IMPORT_FORBIDDEN:(.*)$/s.exec(text)?.[1]
    if (reason !== undefined) return finding("CODE_IMPORT_FORBIDDEN", reason.trim(), FORBIDDEN_HINT, place)
    const name = /^No matching export in "external-facade:remotion" for import "(.+)"$/.exec(text)?.[1]
    if (name) return { ...missingExport({ name, file: place.file, line: 0, column: 0 }), ...place }
    return { ...diagnosticsOf({ errors: [message] }, entryFile)[0], ...place }
  })
}
