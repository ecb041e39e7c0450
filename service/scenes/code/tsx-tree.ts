// Syntax trees of TypeScript and TSX sources that nobody vouches for. Nothing here runs or resolves them.
import { parseSync } from "oxc-parser"
import { survivesParsing, tryTogether } from "./trial-parse.ts"

/** A node of the tree (ESTree with its TypeScript and JSX types). Places count UTF-16 units from 0. */
export type TsxNode = { type: string; start: number; end: number; parent: TsxNode | null; [field: string]: any }
type TsxError = { message: string; start: number | null }
export type TsxTree = { program: TsxNode; errors: TsxError[]; lineStarts: number[] }

export function parseTsx(source: string, lang: "tsx" | "ts" | "jsx" | "js" = "tsx"): TsxTree {
  const lineStarts = startsOfLines(source)
  if (mayBeHeavy(source) && !survivesParsing(source, lang)) {
    const program: TsxNode = { type: "Program", start: 0, end: 0, parent: null, body: [] }
    return { program, errors: [{ message: "源码嵌套过深或过于庞大，无法解析", start: null }], lineStarts }
  }
  const parsed = parseSync(`scene.${lang}`, source, { lang, sourceType: "module" })
  const errors = parsed.errors.map(error => ({
    message: [error.message, error.helpMessage].filter(Boolean).join("\n"),
    start: error.labels[0]?.start ?? null,
  }))
  const program = parsed.program as unknown as TsxNode
  linkParents(program)
  return { program, errors, lineStarts }
}

/** Before several modules are parsed: those that need a trial share one, which does not hold this process up. */
export const prepareToParse = (sources: readonly string[]) => tryTogether(sources.filter(mayBeHeavy), "tsx")

/** Visits a node and all below it, each before its children, in the order of the source; `false` skips the children. */
export function walkTsx(root: TsxNode, visit: (node: TsxNode) => unknown): void {
  const waiting = [root]
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (visit(node) === false) continue
    const children = childrenOf(node)
    for (let i = children.length - 1; i >= 0; i--) waiting.push(children[i])
  }
}

/** The line and column, from 1, of a place in the source. */
export function lineColumn({ lineStarts }: TsxTree, offset: number): { line: number; column: number } {
  let low = 0
  let high = lineStarts.length
  while (high - low > 1) {
    const middle = (low + high) >> 1
    if (lineStarts[middle] <= offset) low = middle
    else high = middle
  }
  return { line: low + 1, column: offset - lineStarts[low] + 1 }
}

function startsOfLines(source: string): number[] {
  const starts = [0]
  for (const end of source.matchAll(/\r\n|[\n\r\u2028\u2029]/g)) starts.push(end.index + end[0].length)
  return starts
}

function linkParents(program: TsxNode): void {
  program.parent = null
  walkTsx(program, node => {
    for (const child of childrenOf(node)) child.parent = node
  })
}

function childrenOf(node: TsxNode): TsxNode[] {
  const children: TsxNode[] = []
  let sorted = true
  const add = (value: any) => {
    if (typeof value?.type !== "string") return
    if (children.length && children[children.length - 1].start > value.start) sorted = false
    children.push(value)
  }
  for (const field in node) {
    const value = node[field]
    if (field === "parent" || typeof value !== "object") continue
    if (Array.isArray(value)) value.forEach(add)
    else add(value)
  }
  return sorted ? children : children.sort((a, b) => a.start - b.start)
}

/**
 * The parser recurses natively: some thousand levels of nesting end the whole process, and the tree of a few dense
 * megabytes fills its memory. What nests so deeply costs one of the signs below for each level; the rest (operators,
 * members, calls) bears more levels than the length allows. So ordinary sources need no trial.
 */
function mayBeHeavy(source: string): boolean {
  return source.length > 60_000 || (source.match(/[([{:=?@]|<(?!\/)|\bdo\b/g)?.length ?? 0) > 2000
}
