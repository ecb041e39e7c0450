// Which scene modules are accepted. Sources are read, never run.
import { FORBIDDEN_IDENTIFIERS, importVerdict } from "./scene-rules.ts"
import { isReference } from "./tsx-references.ts"
import { lineColumn, parseTsx, type TsxNode, walkTsx } from "./tsx-tree.ts"

export * from "./scene-rules.ts"
export { isReference }

export type SceneCodeDiagnostic = {
  code: string
  message: string
  hint: string
  /** From 1; null when the finding has no place. */
  line: number | null
  column?: number | null
  file?: string
  /** The refused interface or import. */
  api?: string
  [detail: string]: unknown
}

/** Every finding of a module, in the order of its source; none when it passes. */
export function scanSceneCode(
  source: string,
  fileName = "scene.tsx",
  packages: ReadonlySet<string> = new Set(),
  tree = parseTsx(source),
): SceneCodeDiagnostic[] {
  // After a syntax error the tree is no evidence for the other rules.
  if (tree.errors.length) {
    // A failure without a position has a null start; line and column are then both null.
    return tree.errors.map(({ message, start }) => ({
      code: "CODE_COMPILE_ERROR",
      message,
      hint: "修正 TSX 语法后重新提交；这里只做语法转换，不做类型检查。",
      ...(start === null ? { line: null, column: null } : lineColumn(tree, start)),
      file: fileName,
    }))
  }

  const found: SceneCodeDiagnostic[] = []
  let hasDefault = false
  const lineOf = (node: TsxNode) => lineColumn(tree, node.start).line
  const refuse = (node: TsxNode, [api, label]: Refusal) => {
    const line = lineOf(node)
    found.push({
      code: "CODE_FORBIDDEN_API",
      message: `第 ${line} 行使用了 ${api}（${label}）`,
      hint: "幕代码只能用 frame/fps/sentences/progress 计算画面；需要伪随机请用 seeded(props.seed)，需要时间请用 props.frame。",
      line,
      api,
    })
  }

  // Findings are pushed as the walk meets their nodes. `import(...)` does not count as an import
  // declaration: dynamicLoading refuses it whatever module it names.
  walkTsx(tree.program, node => {
    const specifier = importedModule(node)
    const verdict = specifier === null ? null : importVerdict(specifier, packages)
    if (verdict) {
      const line = lineOf(node)
      const message = `第 ${line} 行${verdict.message}`
      found.push({ code: "CODE_IMPORT_FORBIDDEN", message, hint: verdict.hint, line, api: `import ${specifier}` })
    }
    if (isDefaultExport(node)) hasDefault = true
    const refusal = dynamicLoading(node) ?? forbiddenUse(node)
    if (refusal) refuse(node, refusal)
  })

  // Known only after the whole walk, so this finding comes last and has no line.
  if (!hasDefault) {
    found.push({
      code: "CODE_DEFAULT_EXPORT_MISSING",
      message: "幕代码缺少默认导出组件",
      hint: "用 `export default function Scene(props: SceneInput) { ... }` 导出本幕组件。",
      line: null,
    })
  }
  return found
}

type Refusal = [api: string, label: string]

/**
 * Type-only imports and re-exports count too. `export const a = 1` has a null source and names no
 * module.
 */
function importedModule(node: TsxNode): string | null {
  if (!["ImportDeclaration", "ExportNamedDeclaration", "ExportAllDeclaration"].includes(node.type)) return null
  return typeof node.source?.value === "string" ? node.source.value : null
}

/**
 * An exported name may be an identifier or a string, so `export { a as "default" }` counts as
 * well.
 */
function isDefaultExport(node: TsxNode): boolean {
  if (node.type === "ExportSpecifier") return (node.exported.name ?? node.exported.value) === "default"
  return node.type === "ExportDefaultDeclaration" || node.type === "TSExportAssignment"
}

function dynamicLoading(node: TsxNode): Refusal | null {
  if (node.type === "ImportExpression") return ["import()", "动态加载模块"]
  if (node.type === "MetaProperty" && node.meta.name === "import") return ["import.meta", "模块环境信息"]
  return null
}

const STREAMING = "从网络流式加载 WASM；请把 .wasm 随自带库打包"

/**
 * The cheap look at the name comes before isReference, which tells a use or binding of the name
 * from a mere property key such as `x.Date`. hasOwn keeps names like `constructor` from matching
 * what the table inherits. Math and WebAssembly are judged by member: `Math.max(1)` passes,
 * `Math.random()` is refused, and `const m = Math` is refused because later uses of `m` are not
 * followed.
 */
function forbiddenUse(node: TsxNode): Refusal | null {
  if (!isName(node)) return null
  const { name } = node
  const isForbidden = Object.hasOwn(FORBIDDEN_IDENTIFIERS, name)
  if (!isForbidden && name !== "Math" && name !== "WebAssembly") return null
  if (!isReference(node)) return null
  if (isForbidden) return [usage(node), FORBIDDEN_IDENTIFIERS[name]]

  const member = namedMember(node)
  if (name === "Math") {
    if (member === null) return ["Math", "把 Math 当作值传递会绕过随机数扫描"]
    return member === "random" ? ["Math.random", "随机数"] : null
  }
  if (member === null) return ["WebAssembly", "把 WebAssembly 当作值传递会绕过流式加载扫描"]
  return member === "instantiateStreaming" || member === "compileStreaming"
    ? [`WebAssembly.${member}`, STREAMING]
    : null
}

const isName = (node: TsxNode) => node.type === "Identifier" || node.type === "JSXIdentifier"

/**
 * Wording for the finding: `new Date(1)` gives "new Date", `Date.now()` gives "Date.now", and
 * `Date['now']()` falls through to "Date". A name always has a parent, as the program node is the
 * root.
 */
function usage(node: TsxNode): string {
  const parent = node.parent!
  if (parent.type === "NewExpression" && parent.callee === node) return `new ${node.name}`
  if (isMemberAccess(parent) && parent.object === node && !parent.computed) {
    return `${node.name}.${parent.property.type === "PrivateIdentifier" ? "#" : ""}${parent.property.name}`
  }
  return node.name
}

/** The member that is read from an object, when the source names it. */
function namedMember(node: TsxNode): string | null {
  // `x[Math]` makes Math the key and not the object, so no member is named.
  const parent = node.parent!
  if (!isMemberAccess(parent) || parent.object !== node) return null
  if (!parent.computed) return parent.property.name
  // `Math['PI']` gives "PI"; `Math[key]` gives null, which the caller takes as passing the object
  // on.
  return typeof parent.property.value === "string" ? parent.property.value : null
}

/**
 * A JSX member has no `computed` field; undefined then reads as a member named in the source.
 */
const isMemberAccess = (node: TsxNode) => node.type === "MemberExpression" || node.type === "JSXMemberExpression"
