// The text of a page as its readers see it: without what surrounds the article, in lines and paragraphs, and with its
// headings as lines that begin with "#".
import type { Cheerio, CheerioAPI } from "cheerio"
import { headingLine, headingRanks, withoutMarks } from "./heading-lines.ts"
import { parseHtml } from "./parse-html.ts"

type Nodes = Cheerio<any>
type PageNode = { type: string; name?: string; data?: string; children?: PageNode[] }

const SURROUNDINGS = `script, style, noscript, nav, footer, header, iframe, form, button, svg, [role=navigation],
[role=search], template, select, textarea, video, audio, canvas`
/** In an encyclopedia's headings and sentences. */
const WIKI_LINKS = ".mw-editsection, sup.reference"
const HEADINGS = "h1, h2, h3, h4, h5, h6"
const PARAGRAPHS = new Set(["p", "blockquote", "pre", "table", "ul", "ol", "dl", "figure"])
const LINES = new Set("li tr section div article main dt dd caption figcaption summary hr".split(" "))
/** Signs that no text holds once its white space is folded. Two breaks in a row are a paragraph's end too. */
const [PARAGRAPH, LINE, BREAK] = ["\n", "\v", "\f"]
/** After a cell. Cells run on into each other, but their numbers must not: 2022 and 400 would be one. */
const CELL = "\x1f"
const BESIDE_NUMBER = /(?<=[\d%])\x1f|\x1f(?=[^\p{L}\s]?\d)/gu

export function pageText(html: string): string {
  const $ = parseHtml(html)
  // An article's own header holds its title.
  $("article header, main header")
    .not("header header")
    .each((_, header) => void $(header).replaceWith($(header).find(HEADINGS)))
  $(SURROUNDINGS).remove()
  $(WIKI_LINKS).remove()
  const root = articleOf($)
  const ranks = headingRanks(Array.from(root.find(HEADINGS), ({ name }) => levelOf(name)))

  function textOf({ type, name = "", data = "", children = [] }: PageNode, isCode = false): string {
    if (type === "text") return withoutMarks(data).replace(isCode ? /\r?\n/g : /[ \t\r\n\f\v]+/g, isCode ? BREAK : " ")
    if (name === "br") return BREAK
    const text = children.map(child => textOf(child, isCode || name === "pre")).join("")
    // Beside a heading, such a sign links to it.
    if (name === "a" && /^ ?[#¶§] ?$/.test(text)) return ""
    const rank = ranks.get(levelOf(name))
    if (rank) return PARAGRAPH + headingLine(text, rank) + PARAGRAPH
    if (name === "td" || name === "th") return text + CELL
    const end = PARAGRAPHS.has(name) ? PARAGRAPH : LINES.has(name) ? LINE : ""
    return end + text + end
  }
  const text = textOf(root[0]).replace(BESIDE_NUMBER, " ").replaceAll(CELL, "")
  return text.replace(/(?<! ) *[\n\v\f][ \n\v\f]*/g, gap => {
    return gap.includes(PARAGRAPH) || gap.split(BREAK).length > 2 ? "\n\n" : "\n"
  })
}

const levelOf = (name = "") => (/^h[1-6]$/.test(name) ? Number(name[1]) : 0)

/** Pages also mark teasers and comments as articles, and some each of their chapters. */
function articleOf($: CheerioAPI): Nodes {
  const wechat = $("#js_content").first()
  if (wechat.length) return wechat
  const main = $("main").first()
  const whole: Nodes = main.length ? main : $("body")
  const articles = Array.from($("article"), element => $(element))
    .filter(article => !article.parents("article, aside").length)
    .map(article => ({ article, length: proseLength(article), hasHeading: article.find(HEADINGS).length > 0 }))
    .sort((a, b) => b.length - a.length)
  const [longest, ...others] = articles
  if (!longest || longest.length < proseLength(whole) / 4) return whole
  return others.some(({ length, hasHeading }) => hasHeading && length > longest.length / 4) ? whole : longest.article
}

/** Lists of links are not what a page is read for. */
function proseLength(element: Nodes): number {
  const lengthOf = (part: Nodes) => part.text().replace(/\s+/g, "").length
  return lengthOf(element) - lengthOf(element.find("a"))
}
