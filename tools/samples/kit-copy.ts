// What a scene module gets of its film's kit: the declarations that it uses, and those that they use in turn.
import { parseSync } from "oxc-parser"
import { type TsxNode, walkTsx } from "../../service/scenes/code/tsx-tree.ts"

const BLOCK = /^\/\/ kit(?: (\S+\.tsx?))?\n(?:[\s\S]*?\n)??\/\/ end of kit$/gm
const COLUMNS = 120

/** A statement of the kit with the comments above it. */
type Piece = { text: string; declares: string[]; uses: Set<string> }
type Import = { local: string; from: string; clause: string; named: boolean; type: boolean }
export type Kit = { imports: Import[]; pieces: Piece[] }

/** Without `export`, so that nothing of the kit is part of what a module offers. */
export function unexported(file: string, source: string): string {
  const exports = statementsOf(file, source).filter(({ type }) => type.startsWith("Export"))
  return exports.reduceRight((text, { type, start, declaration }) => {
    if (type !== "ExportNamedDeclaration" || !declaration)
      throw new Error(`${file}: export names where they are declared`)
    return text.slice(0, start) + text.slice(declaration.start)
  }, source)
}

/** Takes the text that `unexported` gives. What it only `declare`s, each module brings itself. */
export function readKit(source: string): Kit {
  const kit: Kit = { imports: [], pieces: [] }
  let start = 0
  for (const statement of statementsOf("kit.tsx", source)) {
    const end = source.indexOf("\n", statement.end) + 1 || source.length
    const text = source.slice(start, end)
    if (statement.type === "ImportDeclaration") kit.imports.push(...importsOf(statement).filter(isOfPackage))
    else if (!statement.declare) kit.pieces.push({ text, declares: declaredBy(statement), uses: namesIn([statement]) })
    start = end
  }
  return kit
}

/** The files that a module's blocks name, relative to the film's folder: `// kit kit/city.tsx`, or kit.tsx. */
export const kitFilesOf = (source: string) => [...source.matchAll(BLOCK)].map(([, file = "kit.tsx"]) => file)

/** The module with its copies brought up to date; `kits` has one kit for each block. */
export function withKits(file: string, source: string, kits: Kit[]): string {
  const own = statementsOf(
    file,
    source.replace(BLOCK, block => block.replace(/[^\n]/g, "")),
  )
  const { taken, used } = neededBy(own, kits)
  const imported = own.flatMap(node => (node.type === "ImportDeclaration" ? importsOf(node) : []))
  const left = kits.values()
  return source.replace(BLOCK, block => {
    const kit: Kit = left.next().value!
    const imports = kit.imports.filter(({ local }) => used.has(local) && !imported.some(one => one.local === local))
    imported.push(...imports)
    const code = kit.pieces.flatMap(piece => (taken.has(piece) ? [piece.text] : [])).join("")
    const copy = [importLines(imports), code.trim()].filter(Boolean).join("\n\n")
    return `${block.slice(0, block.indexOf("\n"))}\n${copy && `${copy}\n`}// end of kit`
  })
}

function neededBy(own: TsxNode[], kits: Kit[]) {
  const used = namesIn(own)
  const taken = new Set<Piece>()
  // A statement that declares nothing fills a table: it goes with the names that it touches.
  const isNeeded = ({ declares, uses }: Piece) =>
    declares.length
      ? declares.some(name => used.has(name))
      : [...taken].some(piece => piece.declares.some(name => uses.has(name)))
  for (let before = -1; before < taken.size; ) {
    before = taken.size
    for (const piece of kits.flatMap(kit => kit.pieces)) {
      if (taken.has(piece) || !isNeeded(piece)) continue
      taken.add(piece)
      for (const name of piece.uses) used.add(name)
    }
  }
  return { taken, used }
}

function statementsOf(file: string, source: string): TsxNode[] {
  const { program, errors } = parseSync(file, source, { lang: "tsx", sourceType: "module" })
  if (!errors.length) return program.body as unknown as TsxNode[]
  const line = source.slice(0, errors[0].labels[0]?.start ?? 0).split("\n").length
  throw new Error(`${file}:${line}: ${errors[0].message}`)
}

function declaredBy(statement: TsxNode): string[] {
  if (statement.type !== "VariableDeclaration") return statement.id ? [statement.id.name] : []
  const patterns: TsxNode[] = statement.declarations.map((one: TsxNode) => one.id)
  return patterns.flatMap(id => (id.type === "Identifier" ? [id.name] : [...namesIn([id])]))
}

/** A local name that is spelled like one of the kit counts too: a declaration too many does no harm. */
function namesIn(statements: TsxNode[]): Set<string> {
  const names = new Set<string>()
  const keys = new Set<TsxNode>()
  for (const statement of statements) {
    walkTsx(statement, node => {
      if (!node.computed && !node.shorthand) keys.add(node.key ?? node.property)
      if (node.type === "JSXAttribute") keys.add(node.name)
      const isName = node.type === "Identifier" || (node.type === "JSXIdentifier" && /^[A-Z]/.test(node.name))
      if (isName && !keys.has(node)) names.add(node.name)
      if (node.type === "JSXMemberExpression" && node.object.name) names.add(node.object.name)
    })
  }
  return names
}

/** What one file of a kit takes from another stands in the module's block for that one. */
const isOfPackage = ({ from }: Import) => !from.startsWith(".")

function importsOf({ specifiers, source, importKind }: TsxNode): Import[] {
  return specifiers.map((specifier: TsxNode) => {
    const [local, name] = [specifier.local.name, specifier.imported?.name]
    const whole = specifier.type === "ImportNamespaceSpecifier" ? `* as ${local}` : local
    const clause = name && name !== local ? `${name} as ${local}` : whole
    const type = importKind === "type" || specifier.importKind === "type"
    return { local, from: source.value, clause, named: Boolean(name), type }
  })
}

function importLines(imports: Import[]): string {
  const linesFrom = (from: string) => {
    const all = imports.filter(one => one.from === from)
    const lines = all.flatMap(one =>
      one.named ? [] : [`import ${one.type ? "type " : ""}${one.clause} from "${from}"`],
    )
    const named = all.filter(one => one.named)
    if (!named.length) return lines
    const head = named.every(one => one.type) ? "import type" : "import"
    const clauses = named.map(({ type, clause }) => (type && head === "import" ? `type ${clause}` : clause))
    const line = `${head} { ${clauses.join(", ")} } from "${from}"`
    const broken = `${head} {\n${clauses.map(clause => `  ${clause},\n`).join("")}} from "${from}"`
    return [...lines, line.length <= COLUMNS ? line : broken]
  }
  return [...new Set(imports.map(({ from }) => from))].flatMap(linesFrom).join("\n")
}
