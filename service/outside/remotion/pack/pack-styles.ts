// The files that a project's style sheets name.
import type { OnResolveArgs, OnResolveResult } from "esbuild"
import { refusal } from "../../../../contracts/failure.ts"
import { finding } from "../inspect/inspection-findings.ts"
import { slashed } from "../project-files.ts"
import { isBareSpecifier, isMissingFile, relativeFile } from "../remotion-resolve.ts"
import type { Packing } from "./pack-plugin.ts"

export const LEFT_OUT_SHEET = "external-left-out"

/** For a `url()` or an `@import`. Throws its refusals. */
export function resolveStyleAddress({ path, importer, kind }: OnResolveArgs, packing: Packing): OnResolveResult {
  const { resolver } = packing
  if (/^https:\/\//i.test(path) || (kind === "url-token" && /^(data:|#)/i.test(path))) return { path, external: true }
  if (/^[a-z][a-z0-9+.-]*:|\\/i.test(path))
    throw refusal("PROJECT_STYLE_ADDRESS_INVALID", { params: { address: path } })
  // `dot.svg?v=1#a` gives the name `dot.svg` and the suffix `?v=1#a`. Both parts may be empty and
  // the second takes line breaks too, so there is a match for every address.
  const [, name, suffix] = /^([^?#]*)(.*)$/s.exec(path)!
  try {
    return { path: resolver.alias(name, importer) ?? relativeFile(packing, importer, name), suffix }
  } catch (error) {
    if (kind !== "import-rule" || !isBareSpecifier(name) || !isMissingFile(error)) throw error
  }
  // A plain sheet of a package is a file like any other. Tailwind's have been compiled, or could not be.
  const sheet = /^(?!tailwindcss\/).*\.css$/.test(name) ? resolver.installed(name, importer) : null
  // A name without `.css` at its end, such as `waves`, was never looked up and goes on to the
  // warning.
  if (sheet?.endsWith(".css")) return { path: sheet, suffix }
  packing.warnings.push(leftOut(name, slashed(packing.root, importer)))
  // esbuild does not read a path in a custom namespace from disk, so the content has to come from
  // a load handler for this one.
  return { path: name, namespace: LEFT_OUT_SHEET }
}

export const leftOut = (name: string, file: string) =>
  finding(
    "EXTERNAL_STYLE_IMPORT_SKIPPED",
    `已略过 @import "${name}"：画面里缺少它的样式`,
    "工程的构建配置不会运行；需要这些样式时，先用工程自己的工具生成 CSS 文件再导入。",
    {
      severity: "warning",
      file,
      messageEn: `@import "${name}" was left out: its styles are missing from the picture.`,
      hintEn: "The project's build configuration is not run. Generate a CSS file with its own tools and import that.",
    },
  )

/**
 * It carries the same code as `leftOut`, so a filter by code finds both and only the words tell
 * them apart.
 */
export const unreadTailwind = (reason: string, file: string) =>
  finding(
    "EXTERNAL_STYLE_IMPORT_SKIPPED",
    `这个样式表里的 Tailwind 无法编译，画面里缺少它的类：${reason}`,
    "按提示修正样式表后保存，会自动重试。",
    {
      severity: "warning",
      file,
      messageEn: `Tailwind can't compile this style sheet, and its classes are missing from the picture: ${reason}`,
      hintEn: "Correct the style sheet and save it.",
    },
  )
