// The timing that HyperFrames compositions declare in their markup. Only arithmetic is evaluated, never code.

import type { HyperframesClip } from "../../../contracts/film/timeline-index.ts"
import type { HyperframesComposition, HyperframesInspection } from "../../../contracts/work/html-report.ts"
import { parseTsx, type TsxNode } from "../../scenes/code/tsx-tree.ts"
import { projectPathOf } from "./html-references.ts"
import { readText } from "./reading/charset.ts"
import { attributeOf, elementsOf, isPage, type PageElement, parsePage } from "./reading/markup.ts"

export { hyperframesClipsAt, hyperframesHintsAt } from "../../render/timeline/hyperframes-clips.ts"

type Field = "start" | "end" | "duration"
type ClipReference = (id: string, field: Field) => number | null
/**
 * `relative` is the name within the project, `path` the place on disk; `entry` is one of the
 * relative names.
 */
type Inventory = { entry: string; files: readonly { relative: string; path: string }[] }

const MAX_EXPRESSION_LENGTH = 1000

/**
 * Null stands for unknown: blank, too long, unparsable, negative or not finite. "1 + 2 * 0.5"
 * gives 2, "1 - 3" gives null. With a `reference` that knows a clip `intro` from 0 to 1,
 * "intro.end + 0.5" gives 1.5.
 */
export function hyperframesNumber(value: string | null | undefined, reference?: ClipReference): number | null {
  if (!value?.trim() || value.length > MAX_EXPRESSION_LENGTH) return null
  // The parentheses make the text an expression, so a leading brace is read as an object and not
  // as a block, and "1; 2" becomes a syntax error.
  const { program, errors } = parseTsx(`(${value})`, "js")
  const [statement, ...others] = program.body
  if (errors.length || others.length || statement?.type !== "ExpressionStatement") return null
  const result = evaluate(statement.expression, reference)
  // "-0" evaluates to negative zero, which passes the comparison; `Math.abs` makes it plain 0.
  return Number.isFinite(result) && result >= 0 ? Math.abs(result) : null
}

/** What is not known is NaN, which every operator passes on. */
function evaluate(node: TsxNode, reference?: ClipReference): number {
  const of = (operand: TsxNode) => evaluate(operand, reference)
  const { type, operator } = node
  if (type === "Literal" && typeof node.value === "number") return node.value
  if (type === "ParenthesizedExpression") return of(node.expression)
  // A bare name means the start of that clip. A null from `reference` becomes NaN here, so the
  // whole expression ends as unknown.
  if (type === "Identifier") return reference?.(node.name, "start") ?? Number.NaN
  if (type === "UnaryExpression" && operator === "-") return -of(node.argument)
  if (type === "UnaryExpression" && operator === "+") return of(node.argument)
  if (type === "MemberExpression" && !node.computed && node.object.type === "Identifier") {
    const field = node.property.name
    if (["start", "end", "duration"].includes(field)) return reference?.(node.object.name, field) ?? Number.NaN
  }
  if (type !== "BinaryExpression") return Number.NaN
  const [left, right] = [of(node.left), of(node.right)]
  if (operator === "+") return left + right
  if (operator === "-") return left - right
  if (operator === "*") return left * right
  // Infinity would not do for a division by zero: 1 / (1 / 0) would come out as 0 and pass for a
  // known time.
  return operator === "/" && right !== 0 ? left / right : Number.NaN
}

export function hyperframesCompositionPath(file: string, src: string): string | null {
  const path = projectPathOf(src, file)
  return path && !path.includes("\\") && isPage(path) ? path : null
}

/**
 * Compared with null explicitly because 0 is a known time.
 */
const sum = (a: number | null, b: number | null) => (a === null || b === null ? null : a + b)

/**
 * Null means that the project is not treated as HyperFrames: the entry page has no composition id
 * and there is no hyperframes.json. With only that file present, the inspection goes on without a
 * root.
 */
export async function inspectHyperframes({ entry, files }: Inventory): Promise<HyperframesInspection | null> {
  const paths = new Map(files.map(({ relative, path }) => [relative, path]))
  const elementsIn = async (file: string) => elementsOf(parsePage(await readText(paths.get(file) ?? file)))
  const entryElements = await elementsIn(entry)
  const root = entryElements.find(element => attributeOf(element, "data-composition-id") !== undefined)
  if (!root && !paths.has("hyperframes.json")) return null

  const clips: HyperframesClip[] = []
  const compositions: HyperframesComposition[] = []

  // `offset` is the second of the whole film at which this file begins. In a child mounted at 1, a
  // row that starts at 0.5 is listed at 1.5. An unknown offset makes all starts below it unknown,
  // while their durations can still be known.
  async function visit(file: string, elements: PageElement[], offset: number | null, ancestors: string[]) {
    // A new array for each visit, so two rows side by side may mount the same file without looking
    // like a cycle.
    const chain = [...ancestors, file]
    const rows = elements.filter(isRow)
    // Made per file, so expressions find only ids of the same file, and equal ids in different
    // files do not collide.
    const fieldOf = timingOf(rows)
    for (const row of rows) {
      const start = sum(offset, fieldOf(row, "start"))
      clips.push(clipOf(row, file, start, fieldOf(row, "duration")))
      const src = attributeOf(row, "data-composition-src")
      if (src === undefined) continue
      const resolved = hyperframesCompositionPath(file, src)
      const status = statusOf(resolved, paths, chain)
      compositions.push({ file, src, resolved, status })
      // Awaited before the next row, which keeps the clips in order: a row, then everything inside
      // it, then its neighbour.
      if (resolved && status === "available") await visit(resolved, await elementsIn(resolved), start, chain)
    }
  }
  await visit(entry, entryElements, 0, [])

  // Has to follow the visit, since the root's expression is answered from the clips collected
  // there, and only from those of the entry file.
  const declared = hyperframesNumber(root && attributeOf(root, "data-duration"), (id, field) => {
    const clip = clips.find(clip => clip.file === entry && clip.id === id)
    if (!clip) return null
    return field === "end" ? sum(clip.start, clip.duration) : clip[field]
  })
  // Clips whose end is unknown drop out here, so the fallback duration is the latest end that is
  // known.
  const ends = clips.flatMap(({ start, duration }) => sum(start, duration) ?? [])
  return {
    compositionId: (root && attributeOf(root, "data-composition-id")) ?? null,
    clips,
    compositions,
    durationSeconds: declared ?? (ends.length ? ends.reduce((a, b) => Math.max(a, b)) : null),
    durationSource: declared === null ? "clips" : "root",
  }
}

const isRow = (element: PageElement) =>
  attributeOf(element, "class")?.split(/\s+/).includes("clip") ||
  attributeOf(element, "data-composition-src") !== undefined

/**
 * A path counts as a cycle only when it is among the files being visited: index, a, b and then a
 * again. "missing" comes before that and is about the inventory, not the disk.
 */
function statusOf(path: string | null, paths: Map<string, string>, chain: string[]): HyperframesComposition["status"] {
  if (path === null) return "unresolved"
  if (!paths.has(path)) return "missing"
  return chain.includes(path) ? "cycle" : "available"
}

function clipOf(row: PageElement, file: string, start: number | null, duration: number | null): HyperframesClip {
  return {
    id: attributeOf(row, "id") ?? null,
    start,
    duration,
    track: hyperframesNumber(attributeOf(row, "data-track-index")),
    file,
    line: row.sourceCodeLocation?.startLine ?? 1,
    ...((start === null || duration === null) && { timingStatus: "unknown" }),
  }
}

/** The times of one file's rows, which may refer to each other. */
function timingOf(rows: PageElement[]) {
  // Of rows with the same id the last one wins. Rows without an id share the key undefined, which
  // no expression can ask for.
  const byId = new Map(rows.map(row => [attributeOf(row, "id"), row]))
  const known = { start: new Map<PageElement, number | null>(), duration: new Map<PageElement, number | null>() }

  const reference: ClipReference = (id, field) => {
    const row = byId.get(id)
    return row ? fieldOf(row, field) : null
  }

  function fieldOf(row: PageElement, field: Field): number | null {
    if (field === "end") return sum(fieldOf(row, "start"), fieldOf(row, "duration"))
    const values = known[field]
    // `has` rather than the value, because null is a remembered result too.
    if (!values.has(row)) {
      // Whoever asks for it while it is worked out is on a cycle.
      values.set(row, null)
      const written = attributeOf(row, `data-${field}`)
      // Only a start that is not written defaults to 0; one that cannot be read is unknown, and so
      // is a missing duration. If a starts at "b.end" and b at "a.end", the inner question about a
      // meets the null set above, and both starts become null.
      values.set(row, field === "start" && written === undefined ? 0 : hyperframesNumber(written, reference))
    }
    return values.get(row) ?? null
  }
  return fieldOf
}
