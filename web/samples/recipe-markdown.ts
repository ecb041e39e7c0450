// The little Markdown that recipes use, as markup. Every piece of their text is escaped once, and none is passed on.
import { escapeHtml as escapeRecipeHTML } from "../common/markup.ts"

export { escapeRecipeHTML }

type Block = { kind: "p" | "ol" | "ul" | "pre" | "h4"; lines: string[] }

/**
 * Alternatives are tried from left to right, so a code span wins: bold signs between backticks
 * stay literal. No form runs over a line break, and a mark that finds no partner stays plain text.
 */
const INLINE = /`([^`\n]+)`|\[([^\]\n]+)\]\(([^)\s]+)\)|\*\*([^*\n]+)\*\*/g
const LINK_START = /^(https?:\/\/|\/(?!\/)|\.\.?\/|#)/i

/**
 * The start pattern lets in web addresses, paths and anchors but not "//". A backslash is refused
 * as well, because browsers read "/\" like "//".
 */
const isSafeLink = (target: string) =>
  LINK_START.test(target) && [...target].every(sign => sign > " " && sign !== "\u007f" && sign !== "\\")

function inlineForm([, code, label, target, bold]: RegExpExecArray): string {
  if (code) return `<code>${escapeRecipeHTML(code)}</code>`
  if (bold) return `<strong>${escapeRecipeHTML(bold)}</strong>`
  if (!isSafeLink(target)) return escapeRecipeHTML(label)
  return `<a href="${escapeRecipeHTML(target)}" target="_blank" rel="noopener noreferrer">${escapeRecipeHTML(label)}</a>`
}

/**
 * Walks the forms and escapes the text between them. In "a **b** c" the form begins at 2 and is 5
 * long, so the plain text goes on from 7.
 */
function inline(text: string): string {
  let markup = ""
  let done = 0
  for (const form of text.matchAll(INLINE)) {
    markup += escapeRecipeHTML(text.slice(done, form.index)) + inlineForm(form)
    done = form.index + form[0].length
  }
  return markup + escapeRecipeHTML(text.slice(done))
}

function classify(line: string): [Block["kind"], string] {
  // The s flag lets the dot take in U+2028 and U+2029, which the split into lines leaves inside a
  // line; without it the text after one would be lost.
  const heading = /^#{1,6}\s+(.*)/s.exec(line)
  if (heading) return ["h4", heading[1]]
  const item = /^\s*(?:(\d+[.)])|[-*+])\s+(.*)/s.exec(line)
  return item ? [item[1] ? "ol" : "ul", item[2]] : ["p", line]
}

function blocksOf(lines: string[]): Block[] {
  const blocks: Block[] = []
  let open: Block | undefined
  const begin = (kind: Block["kind"]) => blocks[blocks.push({ kind, lines: [] }) - 1]
  for (const line of lines) {
    // What follows the backticks is dropped, and a fence that is never closed runs to the end of
    // the text.
    if (/^\s*```/.test(line)) open = open?.kind === "pre" ? undefined : begin("pre")
    else if (open?.kind === "pre") open.lines.push(line)
    else if (!line.trim()) open = undefined
    else {
      const [kind, text] = classify(line)
      // Neighbouring lines of one kind share a block, while each heading gets its own. A blank
      // line closes the block, so a numbered list after it counts from 1 again.
      if (kind === "h4" || open?.kind !== kind) open = begin(kind)
      open.lines.push(text)
    }
  }
  return blocks
}

function blockMarkup({ kind, lines }: Block): string {
  if (kind === "pre") return `<pre><code>${escapeRecipeHTML(lines.join("\n"))}</code></pre>`
  const isList = kind === "ol" || kind === "ul"
  const content = isList ? lines.map(item => `<li>${inline(item)}</li>`).join("") : inline(lines.join("\n"))
  return `<${kind}>${content}</${kind}>`
}

export function renderRecipeMarkdown(markdown?: unknown): string {
  const lines = String(markdown ?? "").split(/\r\n?|\n/)
  return blocksOf(lines).map(blockMarkup).join("\n")
}
