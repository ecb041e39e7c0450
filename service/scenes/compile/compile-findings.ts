// What can go wrong while a scene is compiled, told to its author.
import { availableParallelism } from "node:os"
import type { BuildFailure, Metafile } from "esbuild"
import { messageOf } from "../../base/common.ts"
import type { SceneCodeDiagnostic } from "../code/scene-code.ts"
import { packageName, SCENE_CODE_MAX_BYTES, SCENE_CODE_RUNTIME_PACKAGE } from "../code/scene-rules.ts"

const MB = 1048576

/**
 * The message rounds the budget to whole seconds, so 15000 ms reads as 15 and anything below 500
 * ms reads as 0. The exact number stays in budgetMs for code that has to compare it.
 */
export function tooHeavy(budgetMs: number): SceneCodeDiagnostic {
  return {
    code: "CODE_COMPILE_TOO_HEAVY",
    message: `编译超过 ${Math.round(budgetMs / 1000)} 秒预算（本机 ${availableParallelism()} 核）已中止`,
    hint: "通常是自带库过大或解析到了整个依赖树：改用库的按需子路径、删掉不用的依赖；确需更久可设 PXN_SCENE_COMPILE_BUDGET_MS。",
    line: null,
    budgetMs,
  }
}

export function bundleTooLarge(metafile: Pick<Metafile, "outputs">, bytes: number): SceneCodeDiagnostic {
  const outputs = Object.entries(metafile.outputs)
  // A source map is an output of its own beside the code, so the first name without .map is taken.
  // The first entry stands in when no name qualifies; outputs must hold at least one.
  const [, output] = outputs.find(([name]) => !name.endsWith(".map")) ?? outputs[0]
  const sizes = new Map<string, number>()
  for (const [input, { bytesInOutput }] of Object.entries(output.inputs)) {
    const owner = ownerOf(input)
    // Bytes as they stand in the bundle, after unused code is dropped, summed over the files of
    // one owner.
    sizes.set(owner, (sizes.get(owner) ?? 0) + bytesInOutput)
  }
  const largest = [...sizes].sort((a, b) => b[1] - a[1]).slice(0, 3)
  const list = largest.map(([owner, size]) => `${owner} ${megabytes(size)} MB`).join("、")
  const limit = SCENE_CODE_MAX_BYTES / MB
  return {
    code: "CODE_BUNDLE_TOO_LARGE",
    message: `编译产物 ${megabytes(bytes)} MB，超过 ${limit} MB 上限；最大的部分：${list}`,
    hint: "去掉用不到的自带库或改用按需导入的子路径（例如只 import 用到的模块），或换体积更小的库；上限含随库内联的 WASM。",
    line: null,
    bytes,
    limitBytes: SCENE_CODE_MAX_BYTES,
  }
}

/**
 * Two decimals hide small excesses: 8388609 bytes is one over 8 MB and still reads as 8.00.
 */
const megabytes = (bytes: number) => (bytes / MB).toFixed(2)

function ownerOf(input: string): string {
  const segments = input.split(/[/\\]/)
  // The last node_modules counts, so a package nested in another is charged to itself:
  // node_modules/a/node_modules/b/x.js belongs to b.
  const installed = segments.lastIndexOf("node_modules")
  if (installed >= 0) return packageName(segments.slice(installed + 1).join("/"))
  return input.startsWith("quenlomir-") ? SCENE_CODE_RUNTIME_PACKAGE : "幕源码"
}

export function diagnosticsOf(error: unknown, fileName: string): SceneCodeDiagnostic[] {
  const message = messageOf(error)
  // Tested before the errors list, because a compiler that can't start says nothing about the
  // scene, and its author should not be sent to change code.
  if (/\bspawn\b.*\b(ENOENT|ENOTDIR|EACCES|EPERM)\b/.test(message)) {
    const hint =
      "本地画面编译器未能启动。请重新打开或更新应用；若仍失败，请提供此错误信息以检查安装包。无需修改幕代码。"
    return [{ code: "CODE_COMPILER_UNAVAILABLE", message, hint, line: null, file: fileName }]
  }
  const listed = (error as Partial<BuildFailure>).errors
  // A failure without a list, or with an empty one, becomes a single entry made from its message,
  // so the result is never empty.
  const errors = listed?.length ? listed : [{ text: message, location: null }]
  return errors.map(({ text, location }) => {
    // Refusals arrive as text that starts with their code: "CODE_WASM_FORBIDDEN: x" is split into
    // that code and the message "x". The second group also takes line breaks, so a long message
    // isn't cut.
    const refused = /^(CODE_[A-Z_]+):([\s\S]*)$/.exec(text)
    if (refused) {
      const hint =
        refused[1] === "CODE_WASM_FORBIDDEN"
          ? "WASM 须随自带库打包（.wasm 文件或库内联字节），不能经网络或查询串加载。"
          : "检查幕代码目录 package.json 与 node_modules；宿主库之外的依赖必须本机安装在该目录。"
      return { code: refused[1], message: refused[2].trim(), hint, line: location?.line ?? null }
    }
    // esbuild counts lines from 1 but columns from 0, hence the added one: column 11 is told as
    // 12. An empty file name falls back to fileName as a missing one does.
    return {
      code: "CODE_COMPILE_ERROR",
      message: text,
      hint: "修正 TSX 语法或类型标注后重新渲染；编译只做语法转换，不做类型检查。",
      line: location?.line ?? null,
      column: location ? location.column + 1 : null,
      file: location?.file || fileName,
    }
  })
}
