// Shows where every scene's claim stands in the source, and keeps track of quotes that were put right.
import { buildEvidence as findQuotes } from "../../contracts/board/evidence.ts"
import { sourceRanges } from "../../contracts/board/storyboard-validation.ts"
import { refusal } from "../../contracts/failure.ts"
import type { TimedScene } from "../../contracts/film/project.ts"

type SourceRange = NonNullable<TimedScene["sourceRange"]>
type QuotedScene = { id: string; sourceQuote?: string; narration?: string; sourceRange?: SourceRange | null }
type Board = { scenes: readonly QuotedScene[] }

export type SceneEvidence = {
  id: string
  quote: string
  start: number | null
  end: number | null
  matched: "exact" | "repaired" | "missing"
  narration: string
  sourceRange: SourceRange | null
  method: SourceRange["method"] | "missing"
  autoRepaired: boolean
}

const INTRODUCTION = `# 原文证据链

位置为 source.txt 的 UTF-16 字符偏移 [start,end)，左闭右开；段落按空行分隔。normalized-whitespace 沿用忽略空白与大小写的校验，不代表改写引用。重复引用定位首个命中。引用存在不等于内容已核实。

| 幕 | 旁白 | 原文引用 | 原文位置 | 命中方式 |
| --- | --- | --- | --- | --- |
`

/**
 * Leaves out the recorded range, so every lookup starts from the quote alone.
 */
const quoted = ({ id, sourceQuote = "" }: QuotedScene) => ({ id, sourceQuote })
const rangeOf = (scene: QuotedScene, source: string): SourceRange | null =>
  sourceRanges({ scenes: [quoted(scene)] }, source)[scene.id]

export function buildEvidence({ scenes }: Board, source: string): { scenes: SceneEvidence[] } {
  const hits = findQuotes({ scenes: scenes.map(quoted) }, source).scenes
  // Ranges come back keyed by id. Using positions as ids keeps two scenes with the same id apart.
  const numbered = scenes.map(({ sourceQuote }, i) => ({ id: String(i), sourceQuote }))
  const ranges = sourceRanges({ scenes: numbered }, source)
  const evidence = scenes.map((scene, i): SceneEvidence => {
    const found = ranges[i]
    // A recorded repair can only refine a quote that is found now. If the quote is gone, the scene
    // counts as missing whatever its record says.
    const sourceRange = found && (standingRepair(scene, found, source) ?? found)
    const method = sourceRange?.method ?? "missing"
    const { narration = "" } = scene
    return { ...hits[i], narration, sourceRange, method, autoRepaired: method === "closest-match" }
  })
  return { scenes: evidence }
}

/** A recorded repair holds while its quote stands where it stood and the one that it replaced is still not found. */
function standingRepair(scene: QuotedScene, found: SourceRange, source: string): SourceRange | null {
  const { method, start, end, originalQuote } = scene.sourceRange ?? {}
  if (method !== "closest-match" || !originalQuote?.trim() || originalQuote === scene.sourceQuote) return null
  // The offsets must be the recorded ones, so text inserted earlier in the source also ends the
  // repair.
  if (start !== found.start || end !== found.end) return null
  // The paragraph comes from the fresh lookup; only the method and the old quote are taken from
  // the record.
  return rangeOf({ id: scene.id, sourceQuote: originalQuote }, source) ? null : { ...found, method, originalQuote }
}

/** Puts an accepted piece of the source in the place of a quote that is not found there. */
export function recordClosestMatchRepair<Scene extends QuotedScene>(scene: Scene, source: string, accepted: string) {
  const { sourceQuote: originalQuote = "" } = scene
  // An empty quote is refused as well, since there is nothing to repair.
  if (!originalQuote.trim() || rangeOf(scene, source)) throw refusal("QUOTE_REPAIR_NEEDLESS")
  const range = rangeOf({ id: scene.id, sourceQuote: accepted }, source)
  // A match that ignores whitespace is refused here, and so is no match at all: the accepted text
  // must stand in the source character for character.
  if (range?.method !== "exact") throw refusal("QUOTE_REPAIR_INVALID")
  const sourceRange: SourceRange = { ...range, method: "closest-match", originalQuote }
  // Answers a copy with the new quote and its range together; the scene passed in stays as it was.
  // Storing one without the other would make the repair lapse at the next lookup.
  return { ...scene, sourceQuote: accepted, sourceRange }
}

/** The text of evidence.md. */
export function evidenceMarkdown({ scenes }: { scenes: readonly SceneEvidence[] }): string {
  const rows = scenes.map(({ id, narration, quote, sourceRange, method, autoRepaired }) => {
    const place = sourceRange
      ? `第 ${sourceRange.paragraph} 段 [${sourceRange.start}, ${sourceRange.end})`
      : "未命中原文"
    // These texts are free and could break the table; the place and the method are built from
    // fixed words and numbers.
    const cells = [id, narration, quote].map(escaped)
    return `| ${[...cells, place, autoRepaired ? "closest-match（自动修复）" : method].join(" | ")} |\n`
  })
  const repairs = scenes
    .filter(({ autoRepaired }) => autoRepaired)
    .map(({ id, sourceRange }) => `- ${escaped(id)} 自动修复前：${escaped(sourceRange?.originalQuote ?? "")}\n`)
  // The empty line ends the table, so the list of repairs is not read as another row.
  return INTRODUCTION + rows.join("") + (repairs.length ? `\n${repairs.join("")}` : "")
}

const ENTITIES: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", "|": "&#124;" }
/**
 * One pass replaces all four characters, so the ampersand of a new entity is not escaped again.
 * Line breaks follow last, or their tags would be escaped too: "a|b", a line break and "c" give
 * "a&#124;b<br>c".
 */
const escaped = (text: string) => text.replace(/[&<>|]/g, character => ENTITIES[character]).replace(/\r?\n/g, "<br>")
