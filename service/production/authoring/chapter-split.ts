// A long document in chapters: along its headings, or else along its paragraphs.
import { chapterWords, shortened } from "./chapter-words.ts"

export interface Chapter {
  /** From 1. */
  index: number
  /** The line that starts it; empty when it is only a run of paragraphs. */
  heading: string
  title: string
  /** The titles of the sections that it holds, its own first. */
  sections: string[]
  text: string
  /** Code points. */
  chars: number
}

type Part = Omit<Chapter, "index" | "chars">

export const CHAPTER_MIN_CHARS = 3000
export const INTERSTITIAL_SECONDS = 3.5
const SMALLEST_CHAPTER = 800
const LARGEST_CHUNK = 2500
const LONGEST_HEADING = 40
/** The shortest target that a film's settings take. */
const LEAST_SECONDS = 30

const sizeOf = (text: string) => [...text].length

/** Not within a sentence that a PDF file has wrapped. */
const ENGLISH_CHAPTER =
  /^(?:Chapter|CHAPTER|Part|PART) (?:\d{1,2}|[IVX]+|(?:one|two|three|four|five|six|seven|eight|nine|ten)(?![a-z]))\b(?!.*\.$)/

export function headingLevel(line: string): number {
  const text = line.trim()
  // What is marked as a heading is one, however long and whether or not it asks something.
  const marks = /^(#{1,3})\s+\S/.exec(text)?.[1]
  if (marks) return marks.length
  if (!text || text.length > LONGEST_HEADING || /[。！？!?；;，,]$/.test(text)) return 0
  if (ENGLISH_CHAPTER.test(text)) return 1
  if (/^(?:第[一二三四五六七八九十百\d]+[章部篇卷回]|[一二三四五六七八九十]+[、.．]\s*\S{2})/.test(text)) return 1
  return /^(?:\d{1,2}[.、．]\s*[^\d\s]\S|（[一二三四五六七八九十]+）\S{2})/.test(text) ? 2 : 0
}

/** Markdown also underlines its headings, and a comment in its code looks like one. */
function levelsOf(lines: string[]): number[] {
  let isCode = false
  return lines.map((line, at) => {
    const isFence = /^\s*(?:```|~~~)/.test(line)
    if (isFence) isCode = !isCode
    if (isFence || isCode) return 0
    const underline = !lines[at - 1]?.trim() && line.trim() && /^(=|-)\1{2,}$/.exec(lines[at + 1]?.trim() ?? "")?.[1]
    return underline ? (underline === "=" ? 1 : 2) : headingLevel(line)
  })
}

/** Null for a text that is written in one piece. `maxChapters` only sets how small a chapter may be. */
export function splitChapters(text: string, { minChars = CHAPTER_MIN_CHARS, maxChapters = 8 } = {}): Chapter[] | null {
  const size = sizeOf(text)
  if (size <= minChars) return null
  const smallest = Math.max(SMALLEST_CHAPTER, Math.ceil(size / maxChapters))
  const byHeadings = [1, 2].map(depth => joinSmall(sectionsOf(text, depth), smallest))
  const parts = [...byHeadings, paragraphChunks(text)].find(({ length }) => length >= 2)
  return parts?.map((part, at) => ({ index: at + 1, ...part, chars: sizeOf(part.text) })) ?? null
}

function sectionsOf(text: string, depth: number): Part[] {
  const lines = text.split("\n")
  const levels = levelsOf(lines)
  const starts = levels.flatMap((level, at) => (level >= 1 && level <= depth ? [at] : []))
  const hasTitle = depth === 2 && levels[starts[0]] === 1 && levels.filter(level => level === 1).length === 1
  if (hasTitle) starts.shift()
  return starts.map((start, at) => {
    const heading = lines[start].trim()
    const title = shortened(heading.replace(/^#{1,3}\s*/, ""), 30)
    // What stands before the first heading belongs to the first section.
    const own = lines.slice(at ? start : 0, starts[at + 1])
    return { heading, title, sections: [title], text: own.join("\n").trim() }
  })
}

function joinSmall(parts: Part[], smallest: number): Part[] {
  const chapters: Part[] = []
  const appendToLast = ({ text, sections }: Part) => {
    const last = chapters.at(-1)!
    last.text += `\n${text}`
    last.sections.push(...sections)
  }
  const lastSize = () => sizeOf(chapters.at(-1)!.text)
  for (const part of parts) {
    if (chapters.length && lastSize() < smallest) appendToLast(part)
    else chapters.push(part)
  }
  if (chapters.length >= 2 && lastSize() < smallest / 2) appendToLast(chapters.pop()!)
  return chapters
}

function paragraphChunks(text: string): Part[] {
  const chunks: string[] = []
  let chunk = ""
  for (const paragraph of text.split(/\n{2,}/).flatMap(shortParagraphs)) {
    if (chunk && sizeOf(chunk) + sizeOf(paragraph) > LARGEST_CHUNK) {
      chunks.push(chunk)
      chunk = ""
    }
    chunk = chunk ? `${chunk}\n\n${paragraph}` : paragraph
  }
  if (chunk.trim()) chunks.push(chunk)
  const { part } = chapterWords(text)
  return chunks.map((text, at) => {
    const title = part(at + 1)
    return { heading: "", title, sections: [title], text }
  })
}

/** Many texts have no empty lines: there each line is a paragraph, if it ends a sentence. */
const shortParagraphs = (paragraph: string): string[] =>
  sizeOf(paragraph) > LARGEST_CHUNK ? paragraph.split(/(?<=[。！？….!?”"」』][ \t]*)\n/) : [paragraph]

export type ChapterSeconds = { targetSeconds: number; maxDurationSeconds?: number }

/** By their sizes. No chapter gets less than a film may have, so the targets can add up to more than the total. */
export function allocateChapterSeconds(
  chapters: Pick<Chapter, "chars">[],
  totalSeconds: number,
  maxSeconds?: number | null,
): ChapterSeconds[] {
  const allChars = chapters.reduce((sum, { chars }) => sum + chars, 0)
  const between = INTERSTITIAL_SECONDS * (chapters.length - 1)
  const available = Math.max(LEAST_SECONDS * chapters.length, totalSeconds - between)
  return chapters.map(({ chars }) => ({
    targetSeconds: Math.max(LEAST_SECONDS, Math.round((available * chars) / allChars)),
    ...(maxSeconds && { maxDurationSeconds: Math.max(10, Math.floor(((maxSeconds - between) * chars) / allChars)) }),
  }))
}
