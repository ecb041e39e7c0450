// What an inspection says about the imports, versions and interfaces that it has met.
import { join } from "node:path"
import { messageOf } from "../../../base/common.ts"
import type { SceneCodeDiagnostic as Finding } from "../../../scenes/code/scene-code.ts"
import { importVerdict, packageName, SCENE_CODE_HOST_LIBRARIES } from "../../../scenes/code/scene-rules.ts"
import { type ProjectResolver, relativeFile } from "../remotion-resolve.ts"
import type { FrameworkName, ImportRecord, Registration } from "./source-module.ts"

export type PackageVersion = { package: string; requested: string; host: string | null; matches: boolean }

/**
 * `fields` is spread last, so it can replace the empty line and column and even the hint, and it
 * may add keys such as `severity` or `file`.
 */
export const finding = (code: string, message: string, hint: string, fields: object = {}): Finding => ({
  code,
  message,
  hint,
  line: null,
  column: null,
  ...fields,
})

/**
 * Does not look at `matches`, so picking out the mismatches is left to the caller.
 */
export const versionWarning = ({ package: name, requested, host }: PackageVersion) =>
  finding(
    "EXTERNAL_VERSION_MISMATCH",
    `${name} 工程要求 ${requested}，宿主使用 ${host}`,
    "具名导入存在时可继续；请在隔离页验证兼容性。",
    {
      severity: "warning",
      file: "package.json",
      package: name,
      messageEn: `The project asks for ${name} ${requested}; Sorvane's engine stands in for ${host}.`,
      hintEn: "You can go on. Check the picture.",
    },
  )

export const missingExport = ({ name, file, line, column }: FrameworkName) =>
  finding(
    "EXTERNAL_REMOTION_EXPORT_MISSING",
    `宿主 remotion 不导出 ${name}`,
    "换成宿主已有 API，或由宿主维护者升级 Remotion 后重试。",
    { file, line, column, api: name },
  )

/**
 * Serves no entry, several entries and a wrong choice alike. For a.ts and b.ts without a choice,
 * the message counts 2 and the hint lists both. With no entry there is nothing to list, so an
 * error key is added and the English hint is blanked.
 */
export const invalidEntry = (entries: Registration[], chosen?: string) =>
  finding(
    "EXTERNAL_ENTRY_INVALID",
    `找到 ${entries.length} 个 registerRoot 入口${chosen ? `，所选入口无效：${chosen}` : ""}`,
    `请选择入口：${entries.map(({ file }) => file).join("、")}；CLI 使用 --entry <文件>。`,
    entries.length ? {} : { errorKey: "EXTERNAL_ENTRY_NONE", englishHint: "" },
  )

/** Outside projects may use what scene modules may not; the page governs it while they run. */
export function capabilityWarning(capability: Finding): Finding {
  const { api = "" } = capability
  // The pattern is anchored and ends at a word boundary: `fetch` and `new XMLHttpRequest` match,
  // `window.fetch` and `fetchData` do not. A finding without `api` is tested as an empty text, so
  // it only has its severity lowered.
  if (!/^(fetch|(new )?XMLHttpRequest)\b/.test(api)) return { ...capability, severity: "warning" }
  return {
    ...capability,
    severity: "warning",
    code: "EXTERNAL_NETWORK_REQUIRED",
    message: `需要联网：${api} 的 HTTPS 资源；离线时无法加载。`,
    messageEn: `Internet required for HTTPS resources used by ${api}; unavailable offline.`,
    hint: "公网 HTTPS 资源可在线加载；离线使用时可将数据、字体或媒体放入工程。",
    hintEn: "Public HTTPS resources can load online. Store data, fonts or media in the project for offline use.",
  }
}

/** The sentence for the reader says it all, in his language; the message is for those who read the service's own. */
export const missingPackage = (name: string, folder: string, fields: object = {}) =>
  finding(
    "EXTERNAL_DEPENDENCY_MISSING",
    `工程缺少依赖 ${name}`,
    `请在 ${folder} 执行 npm install ${name}，或用工程自己的包管理器安装；宿主不会自动安装。`,
    { errorKey: "EXTERNAL_DEPENDENCY_MISSING", params: { package: name, folder }, englishHint: "", ...fields },
  )

type Project = { root: string; readRoot: string; resolver: ProjectResolver; packages: ReadonlySet<string> }

/** Nothing for an import that is allowed. */
export function importFinding(record: ImportRecord, project: Project): Finding | null {
  const { specifier, file, resolved, resolutionError } = record
  const { root, readRoot, resolver, packages } = project
  // An earlier resolution error outranks the checks below. The record goes in as `fields`, which
  // gives the finding its file, line and column.
  if (resolutionError) {
    const hint = `允许读取范围：${readRoot}；保留 realpath 边界，不能读取仓库外文件。`
    return finding("CODE_IMPORT_FORBIDDEN", resolutionError, hint, record)
  }
  if (resolved !== undefined) return null
  try {
    // `record.file` is relative to the project, so it is joined to `root` before the specifier is
    // resolved against it. A file that is found ends the matter; an empty result falls through to
    // the rules for packages.
    if (!record.bare && relativeFile(project, join(root, file), specifier)) return null
  } catch (error) {
    // The exception becomes a finding, so one bad import does not stop the inspection of the
    // others.
    return finding(
      "CODE_IMPORT_FORBIDDEN",
      messageOf(error),
      `允许读取范围：${readRoot}；将辅助文件放在仓库内。`,
      record,
    )
  }
  const name = packageName(specifier)
  // The prefix is tested on the package name, but the list on the whole specifier: a subpath
  // counts as supplied by the host only if it is listed itself. Otherwise the project must have
  // the package installed.
  if (name.startsWith("@remotion/") && !SCENE_CODE_HOST_LIBRARIES.includes(specifier)) {
    if (resolver.installed(specifier, join(root, file))) return null
    return missingPackage(name, root, { ...record, package: name, hostAvailable: false })
  }
  const verdict = importVerdict(specifier, packages)
  return verdict && finding("CODE_IMPORT_FORBIDDEN", verdict.message, verdict.hint, record)
}
