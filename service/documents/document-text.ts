// Turns a document that the user brings into plain text.
import { readFile } from "node:fs/promises"
import { createRequire } from "node:module"
import { extname } from "node:path"
import { failure } from "../base/messages/failure.ts"

export const supportedExtensions = [".pdf", ".md", ".txt", ".html", ".htm", ".docx"]
/** Of the others no text can be taken yet. */
const READABLE = [".md", ".txt"]

const MIN_TEXT = 40
const MAX_TEXT = 60_000

export function cleanText(text: string): string {
  return text
    .replaceAll("\0", "")
    .replace(/\r\n?/g, "\n")
    .replace(/[ \t]+/g, " ")
    .replaceAll("\n ", "\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim()
}

/** The article of a page, without what surrounds it. The parser is slow to load, and few documents are pages. */
export function extractHtml(html: string): string {
  const { load }: typeof import("cheerio") = createRequire(import.meta.url)("cheerio")
  const $ = load(html)
  $("script, style, noscript, nav, footer, header, iframe, form, button").remove()
  const root = ["#js_content", "article", "main"].map(name => $(name).first()).find(found => found.length) ?? $("body")
  root.find("br").replaceWith("\n")
  root.find("p, h1, h2, h3, h4, li, tr, section, div").append("\n")
  return cleanText(root.text())
}

export async function extractDocumentText(file: string): Promise<string> {
  const extension = extname(file).toLowerCase()
  if (!supportedExtensions.includes(extension)) throw new Error("支持 PDF、Word（docx）、Markdown、TXT 和 HTML 文件")
  if (!READABLE.includes(extension)) {
    throw new Error(`还不能读取 ${extension.slice(1).toUpperCase()} 文件，请先把正文另存为 TXT 或 Markdown`)
  }
  return cleanText(await readFile(file, "utf8"))
}

/** The text of a document that a film can be made from. It is never cut. */
export async function extractDocument(file: string): Promise<string> {
  const text = await extractDocumentText(file)
  if (text.length < MIN_TEXT) {
    throw failure("提取到的正文太少。扫描 PDF 请先转成可选择文字的 PDF 或文本。", {
      code: "DOCUMENT_TEXT_TOO_SHORT",
      canRepair: false,
    })
  }
  if (text.length > MAX_TEXT) {
    throw failure("当前版本每次处理最多 6 万字符，请先选取需要讲解的章节。原文没有被静默截断。", {
      code: "DOCUMENT_TEXT_TOO_LONG",
      canRepair: false,
    })
  }
  return text
}

/** Writing the storyboard once more would not help. */
