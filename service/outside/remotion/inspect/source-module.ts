// What one source file of a project imports and registers, read from its syntax tree.
import { type SceneCodeDiagnostic, scanSceneCode } from "../../../scenes/code/scene-code.ts"
import { lineColumn, parseTsx, type TsxNode, type TsxTree, walkTsx } from "../../../scenes/code/tsx-tree.ts"
import { isBareSpecifier } from "../remotion-resolve.ts"

type Place = { file: string; line: number; column: number }

/**
 * `readSourceModule` leaves `resolved` and `resolutionError` unset; `importFinding` reads both to
 * judge the import.
 */
export type ImportRecord = Place & { specifier: string; bare: boolean; resolved?: string; resolutionError?: string }
export type FrameworkName = Place & { name: string }

/** A call of `registerRoot`. */
export type Registration = Place & {
  /** The text of its argument. */
  root: string | null
  /** Where that component comes from. */
  rootSource: string
  /**
   * `default` for a default import, `*` for a namespace, and null if the argument is not an
   * imported name.
   */
  imported: string | null
}

type SourceModule = {
  imports: ImportRecord[]
  names: FrameworkName[]
  registrations: Registration[]
  findings: SceneCodeDiagnostic[]
}

/**
 * Keyed by local name: `import { A as B } from "./x"` maps `B` to the specifier `./x` and the
 * imported name `A`.
 */
type Bindings = Map<string, { specifier: string; imported: string }>

const DECLARATIONS = ["ImportDeclaration", "ExportNamedDeclaration", "ExportAllDeclaration"]
/** Rules for scene modules that say nothing about the modules of a project. */
const SCENE_RULES = ["CODE_DEFAULT_EXPORT_MISSING", "CODE_IMPORT_FORBIDDEN"]

/**
 * Parses once and shares the tree with the scene rules, then collects imports, framework names and
 * registrations in a single walk.
 */
export function readSourceModule(text: string, file: string, packages: ReadonlySet<string>): SourceModule {
  const tree = parseTsx(text, file.endsWith("x") ? "tsx" : "ts")
  const findings = scanSceneCode(text, file, packages, tree)
    .filter(({ code }) => !SCENE_RULES.includes(code))
    .map(finding => ({ ...finding, file, column: finding.column ?? null }))
  const module: SourceModule = { imports: [], names: [], registrations: [], findings }
  // Gathered before the walk, because an import may stand below the call that uses it.
  const bindings = bindingsOf(tree)
  const at = ({ start }: { start: number }): Place => ({ file, ...lineColumn(tree, start) })

  walkTsx(tree.program, node => {
    const specifier = importedBy(node)
    if (specifier !== null) module.imports.push({ specifier, bare: isBareSpecifier(specifier), ...at(node) })
    // Only named bindings are recorded, so `import * as R from "remotion"` adds an import but no
    // names.
    if (specifier === "remotion") {
      for (const binding of namedBindings(node)) module.names.push({ name: takenName(binding), ...at(binding) })
    }
    if (node.type !== "CallExpression" || !isRegisterRoot(node.callee, bindings)) return
    const [argument] = node.arguments as TsxNode[]
    // For `registerRoot(Root)` with `import { Root } from "./Root"`, the source is `./Root` and
    // the imported name `Root`. An argument that is no plain identifier has no name, finds no
    // binding, and falls back to this file.
    const bound = bindings.get(argument?.name)
    const root = argument ? text.slice(argument.start, argument.end) : null
    module.registrations.push({
      root,
      rootSource: bound?.specifier ?? file,
      imported: bound?.imported ?? null,
      ...at(node),
    })
  })

  // A syntax error may leave no tree. The file is still the entry, and its author must hear of that error.
  const call = tree.errors.length && !module.registrations.length && /\bregisterRoot\s*\(/.exec(text)
  // Found by text alone, so the argument is unknown and `root` stays null; the position is that of
  // the word `registerRoot`.
  if (call) module.registrations.push({ root: null, rootSource: file, imported: null, ...at({ start: call.index }) })
  return module
}

function bindingsOf({ program }: TsxTree): Bindings {
  const bindings: Bindings = new Map()
  for (const { type, source, specifiers } of program.body as TsxNode[]) {
    if (type !== "ImportDeclaration") continue
    for (const binding of specifiers as TsxNode[]) {
      const whole = binding.type === "ImportDefaultSpecifier" ? "default" : "*"
      const imported = binding.type === "ImportSpecifier" ? takenName(binding) : whole
      bindings.set(binding.local.name, { specifier: source.value, imported })
    }
  }
  return bindings
}

const isTypeOnly = ({ importKind, exportKind }: TsxNode) => importKind === "type" || exportKind === "type"

function importedBy(node: TsxNode): string | null {
  // Type-only declarations vanish when compiled and need no module. An export without a source,
  // such as `export const a = 1`, also gives null.
  if (DECLARATIONS.includes(node.type)) return isTypeOnly(node) ? null : textOf(node.source)
  if (node.type === "ImportExpression") return node.options ? null : textOf(node.source)
  const isRequire = node.type === "CallExpression" && node.callee.name === "require" && node.arguments.length === 1
  return isRequire ? textOf(node.arguments[0]) : null
}

function textOf(node: TsxNode | null): string | null {
  // A template without expressions is as fixed as a string, so the path in import(`./a`) can still
  // be read.
  if (node?.type === "TemplateLiteral" && !node.expressions.length) return node.quasis[0].value.cooked
  return node?.type === "Literal" && typeof node.value === "string" ? node.value : null
}

/**
 * Type-only members are dropped one by one: `import { type A, B }` leaves `B`.
 */
const namedBindings = ({ specifiers = [] }: TsxNode) =>
  (specifiers as TsxNode[]).filter(node => /^(Im|Ex)portSpecifier$/.test(node.type) && !isTypeOnly(node))

/** The name under which the other module exports it. */
function takenName({ imported, local }: TsxNode): string {
  // A re-export has no `imported`; its `local` is the other module's name, `a` in `export { a as b
  // } from "./x"`. A name written as a string literal carries `value` instead of `name`.
  const { name, value } = imported ?? local
  return name ?? value
}

function isRegisterRoot(callee: TsxNode, bindings: Bindings): boolean {
  const isMember = callee.type === "MemberExpression"
  const bound = bindings.get(isMember ? callee.object.name : callee.name)
  if (bound?.specifier !== "remotion") return false
  if (!isMember) return bound.imported === "registerRoot"
  // The computed form is excluded because in `R[registerRoot]` the property is a variable that
  // merely has the same name.
  return bound.imported === "*" && !callee.computed && callee.property.name === "registerRoot"
}
