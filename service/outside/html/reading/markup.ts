// Pages as trees. What stands in a template counts too: compositions keep their whole content in one.
import { type DefaultTreeAdapterTypes, defaultTreeAdapter, parse, serialize, type Token } from "parse5"

/**
 * Parses markup with parse5 and flattens the tree into a list of its elements, on which the
 * attribute and text helpers work. The setters change the tree in place, so an edit shows once
 * `pageText` writes that same page. Other helpers sort files by their extension and tell the
 * scripts a browser would run from blocks of data.
 */
export type Page = DefaultTreeAdapterTypes.Document
export type PageElement = DefaultTreeAdapterTypes.Element

export const RESOURCE_ATTRIBUTES = ["src", "href", "poster", "data", "xlink:href", "action", "formaction"]

export const isPage = (name: string) => /\.html?$/i.test(name)
export const isStyleSheet = (name: string) => /\.css$/i.test(name)
export const isScript = (name: string) => /\.[mc]?js$/i.test(name)

export const parsePage = (markup: string): Page => parse(markup, { sourceCodeLocationInfo: true })

/** Parsers drop the line break that follows these tags, and the writer does not put one back. */
export function pageText(page: Page): string {
  for (const { tagName, childNodes } of elementsOf(page)) {
    const [first] = childNodes
    // A tree text of `\nfoo` is written as `\n\nfoo`, of which the next parser drops one again.
    // This changes the page itself, so a second call on the same tree would add yet another break.
    if (/^(?:pre|textarea)$/.test(tagName) && first && "value" in first)
      first.value = first.value.replace(/^\n/, "\n\n")
  }
  return serialize(page)
}

/** In document order. */
export function elementsOf(page: Page): PageElement[] {
  const elements: PageElement[] = []
  // A stack instead of recursion: children go on in reverse, so that `pop` takes the first of them
  // next, and deep nesting can't exhaust the call stack.
  const waiting = page.childNodes.toReversed()
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (!("tagName" in node)) continue
    elements.push(node)
    // The parser keeps a template's children in `content` and leaves its own `childNodes` empty.
    const { childNodes } = "content" in node ? node.content : node
    for (const child of childNodes.toReversed()) waiting.push(child)
  }
  return elements
}

/**
 * Inside an SVG the parser splits `xlink:href` into prefix and name; joined again, it can be
 * compared with `RESOURCE_ATTRIBUTES`.
 */
export const nameOf = ({ prefix, name }: Token.Attribute) => (prefix ? `${prefix}:${name}` : name)

export const attributeOf = (element: PageElement, name: string) =>
  element.attrs.find(attribute => nameOf(attribute) === name)?.value

export function dropAttributes(element: PageElement, ...names: string[]): void {
  element.attrs = element.attrs.filter(attribute => !names.includes(nameOf(attribute)))
}

export const textOf = (element: PageElement) =>
  element.childNodes.map(node => ("value" in node ? node.value : "")).join("")

export function setText(element: PageElement, text: string): void {
  element.childNodes = []
  if (text) defaultTreeAdapter.insertText(element, text)
}

/**
 * `a.png 1x, b.png 2x` gives `a.png` and `b.png`; an empty text gives one empty string, not an
 * empty list.
 */
export const srcsetUrls = (srcset: string) => srcset.split(",").map(candidate => candidate.trim().split(/\s+/)[0])

const SCRIPT_TYPES =
  /^(?:module|(?:text|application)\/(?:x-)?(?:java|ecma)script|text\/(?:javascript1\.[0-5]|jscript|livescript))(?:\s*;.*)?$/is

/**
 * A missing or blank type counts as a script, whereas `importmap` and `application/json` don't.
 */
export function executableScript(type?: string | null): boolean {
  const named = type?.trim()
  return !named || SCRIPT_TYPES.test(named)
}

export const runsAsScript = (element: PageElement) =>
  element.tagName === "script" && executableScript(attributeOf(element, "type"))

export const isInlineScript = (element: PageElement) =>
  runsAsScript(element) && attributeOf(element, "src") === undefined && textOf(element).trim() !== ""
