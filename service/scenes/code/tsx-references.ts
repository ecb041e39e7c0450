import type { TsxNode } from "./tsx-tree.ts"

/** Nodes of TypeScript that hold values. All its others are types, which never run. */
const TS_VALUES = new Set([
  "TSAsExpression",
  "TSSatisfiesExpression",
  "TSNonNullExpression",
  "TSInstantiationExpression",
  "TSTypeAssertion",
  "TSEnumDeclaration",
  "TSEnumBody",
  "TSEnumMember",
  "TSModuleDeclaration",
  "TSModuleBlock",
  "TSImportEqualsDeclaration",
  "TSQualifiedName",
  "TSExportAssignment",
  "TSDeclareFunction",
  "TSEmptyBodyFunctionExpression",
  "TSParameterProperty",
  "TSAbstractMethodDefinition",
  "TSAbstractPropertyDefinition",
  "TSAbstractAccessorProperty",
])

/** Whether an identifier stands for a binding: a use of a value or the declaration of a local name. */
export function isReference(node: TsxNode): boolean {
  const parent = node.parent
  if (!parent || namesOnly(node, parent)) return false
  for (let above: TsxNode | null = parent; above; above = above.parent) {
    if (above.type.startsWith("TS") && !TS_VALUES.has(above.type)) return false
  }
  return true
}

/** Keys, labels and the like: names that lead to no binding of the module. */
function namesOnly(node: TsxNode, parent: TsxNode): boolean {
  switch (parent.type) {
    case "MemberExpression":
      return parent.property === node && !parent.computed
    case "JSXMemberExpression":
      return parent.property === node
    case "TSQualifiedName":
      return parent.right === node
    case "Property":
      // A shorthand is one name in the source but two nodes: its value counts.
      return parent.key === node && !parent.computed
    case "PropertyDefinition":
    case "MethodDefinition":
    case "AccessorProperty":
    case "TSAbstractPropertyDefinition":
    case "TSAbstractMethodDefinition":
    case "TSAbstractAccessorProperty":
      return parent.key === node && !parent.computed
    case "TSEnumMember":
      return parent.id === node && !parent.computed
    case "LabeledStatement":
    case "BreakStatement":
    case "ContinueStatement":
      return parent.label === node
    case "JSXAttribute":
    case "JSXNamespacedName":
    case "ImportSpecifier":
    case "ExportSpecifier":
    case "ImportAttribute":
    case "MetaProperty":
      return true
    default:
      return false
  }
}
