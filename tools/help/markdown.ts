// As much of Markdown as our own manuals use. HTML in them stays text.
import { escapeHtml } from "../../web/common/markup.ts"
import { editionContent } from "./editions.ts"

/**
 * A heading must equal one of these in full to get the voice anchor, so they change together with
 * the manuals.
 */
const VOICE_HEADINGS = ["配音怎么选", "Choosing a voice"]
const AROUND = {
  ul: ["<ul>", "</ul>"],
  ol: ["<ol>", "</ol>"],
  table: ['<div class="table-scroll"><table>', "</table></div>"],
}
/** What a line becomes, and what it has to stand in. */
type Piece = { html?: string; inside?: keyof typeof AROUND }

/**
 * Escaping comes first, or it would also destroy the tags added here. Only https addresses become
 * links.
 */
const inline = (text: string) =>
  escapeHtml(text)
    .replace(/`([^`]+)`/g, "<code>$1</code>")
    .replace(/\*\*([^*]+)\*\*/g, "<strong>$1</strong>")
    .replace(/\[([^\]]+)\]\((https:\/\/[^\s)]+)\)/g, '<a href="$2" rel="noreferrer">$1</a>')

function pieceOf(line: string, voiceAnchor?: string): Piece {
  // The rule under a table's heading writes nothing but still counts as table, so the rows after
  // it stay in the same one.
  if (/^\|[-|: ]+\|$/.test(line)) return { inside: "table" }
  if (line.startsWith("|")) {
    const cells = line.slice(1, -1).split("|")
    return { inside: "table", html: `<tr>${cells.map(cell => `<td>${inline(cell.trim())}</td>`).join("")}</tr>` }
  }
  const [, mark, item] = /^(-|\d+\.) (.+)/.exec(line) ?? []
  if (mark) return { inside: mark === "-" ? "ul" : "ol", html: `<li>${inline(item)}</li>` }
  const [, signs, heading] = /^(#{1,4}) (.+)/.exec(line) ?? []
  // An empty line gives an empty piece, which closes an open list or table.
  if (!signs) return line.trim() ? { html: `<p>${inline(line.replace(/^>\s?/, ""))}</p>` } : {}
  const id = voiceAnchor && VOICE_HEADINGS.includes(heading) ? ` id="${voiceAnchor}"` : ""
  // One level lower than in the manual, as the page has its own h1: ## becomes h3.
  return { html: `<h${signs.length + 1}${id}>${inline(heading)}</h${signs.length + 1}>` }
}

export function helpMarkdown(markdown: string, voiceAnchor?: string): string {
  const written: string[] = []
  let open: Piece["inside"]
  function write({ html, inside }: Piece): void {
    // Closes the old group before opening the next. Neighbouring items of one kind share a group.
    if (open && open !== inside) written.push(AROUND[open][1])
    if (inside && open !== inside) written.push(AROUND[inside][0])
    open = inside
    if (html) written.push(html)
  }
  // Undefined means outside a code block, while an empty string is a block without lines yet.
  let code: string | undefined
  const endCode = () => write({ html: `<pre><code>${escapeHtml(code)}</code></pre>` })

  for (const line of editionContent(markdown, "direct").split("\n")) {
    if (line.startsWith("```")) {
      if (code !== undefined) endCode()
      code = code === undefined ? "" : undefined
    } else if (code !== undefined) code += `${line}\n`
    else write(pieceOf(line, voiceAnchor))
  }
  if (code !== undefined) endCode()
  // An empty piece closes a list or table that runs to the end of the manual.
  write({})
  return written.join("\n")
}
