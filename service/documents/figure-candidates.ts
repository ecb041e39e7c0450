// The pictures that a text names, each with the words that stand by it.
import type { CheerioAPI } from "cheerio"

export type FigureCandidate = { source: string; alt: string; caption: string }

export const CAPTION = /^\s*(?:图|figure|fig\.?)\s*[\d一二三四五六七八九十]/i

/** A reference that breaks off matches too, without its end: else it would be read again from each "![" inside it. */
const MARKDOWN_IMAGE = /!\[([^\]]*)(?:\]\(\s*<?([^\s)<>]+)>?((?:\s+"[^"]*")?\s*\))?)?/g

const asCaption = (text: string) => (CAPTION.test(text) ? text.trim() : "")

export function markdownFigureCandidates(text: string): FigureCandidate[] {
  const lines = text.split("\n")
  return lines.flatMap((line, at) => {
    const references = [...line.matchAll(MARKDOWN_IMAGE)].filter(([, , , end]) => end)
    if (!references.length) return []
    const below = lines.slice(at + 1, at + 3).find(next => next.trim()) ?? ""
    const caption = asCaption(below.trim().replace(/^[*_]+|(?<![*_])[*_]+$/g, ""))
    return references.map(([, alt, source]) => ({ source, alt, caption }))
  })
}

export function htmlFigureCandidates($: CheerioAPI): FigureCandidate[] {
  return Array.from($("img"), element => {
    const image = $(element)
    const own = image.closest("figure").find("figcaption").text().trim()
    const block = image.closest("p, div, figure")
    const caption = own || asCaption((block.length ? block : image).nextAll("p, figcaption, div").first().text())
    return { source: image.attr("src") ?? "", alt: image.attr("alt") ?? "", caption }
  })
}
