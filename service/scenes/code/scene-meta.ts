import { parseTsx, type TsxNode } from "./tsx-tree.ts"

/** In this one language: only those who make templates read it. For all others such a module declares nothing. */
const notLiteral = (words: string) => new Error(words)

/** What a scene module exports as `meta`, read without running the module; null when it exports none. */
export function readSceneMeta(source: string): unknown {
  if (!source.includes("meta")) return null
  const { program, errors } = parseTsx(source)
  return metaIn(errors.length && !program.body.length ? metaStatement(source) : program.body)
}

/** The parser gives nothing for a source with a fault. While one is being edited, `meta` still stands whole in it. */
function metaStatement(source: string): TsxNode[] {
  const [text] = /^export\s+(?:const|let|var)\s+meta\b[\s\S]*/m.exec(source) ?? []
  // The statement ends with a line that is not indented.
  for (const { index } of (text ?? "").slice(0, 20_000).matchAll(/(?<=^\S.*)$/gm)) {
    const { program, errors } = parseTsx(text!.slice(0, index))
    if (!errors.length) return program.body
  }
  return []
}

function metaIn(statements: readonly TsxNode[]): unknown {
  for (const statement of statements) {
    if (statement.type !== "ExportNamedDeclaration" || statement.declaration?.type !== "VariableDeclaration") continue
    const meta = statement.declaration.declarations.find(({ id }: TsxNode) => id.name === "meta")
    if (meta?.init) return literalValue(meta.init)
  }
  return null
}

function literalValue(node: TsxNode | null): unknown {
  switch (node?.type) {
    case "ParenthesizedExpression":
    case "TSAsExpression":
    case "TSSatisfiesExpression":
      return literalValue(node.expression)
    case "Literal":
      // Regular expressions and big integers are literals too, but no data.
      if (node.value === null ? node.raw === "null" : typeof node.value !== "bigint" && !node.regex) return node.value
      break
    case "TemplateLiteral":
      if (node.quasis.length === 1) return node.quasis[0].value.cooked
      break
    case "UnaryExpression":
      if (node.operator === "-") return -(literalValue(node.argument) as number)
      break
    case "ArrayExpression":
      return node.elements.map(literalValue)
    case "ObjectExpression":
      return Object.fromEntries(node.properties.map(member))
  }
  throw notLiteral("meta 只能写字面量，不能引用变量或调用函数")
}

function member(property: TsxNode): [name: string, value: unknown] {
  const { type, kind, method, shorthand, computed, key, value } = property
  const name = key?.type === "Identifier" ? key.name : key?.value
  if (type !== "Property" || kind !== "init" || method || shorthand || computed || typeof name !== "string") {
    throw notLiteral("meta 只能写字面量")
  }
  return [name, literalValue(value)]
}
