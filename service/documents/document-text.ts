// Turns a document that the user brings into plain text.
import { readFile } from "node:fs/promises"
import { extname } from "node:path"
import { messageOf } from "../base/common.ts"
import { failure } from "../base/messages/failure.ts"
import { getExtractProvider } from "../providers/extract/index.ts"
import { docxText } from "./docx.ts"
import { parseHtml } from "./parse-html.ts"
import { documentTooLong } from "./too-long.ts"

export const supportedExtensions = [".pdf", ".md", ".txt", ".html", ".htm", ".docx"]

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

/** The article of a page, without what surrounds it. */
export function extractHtml(html: string): string {
  const $ = parseHtml(html)
  $("script, style, noscript, nav, footer, header, iframe, form, button").remove()
  const root = ["#js_content", "article", "main"].map(name => $(name).first()).find(found => found.length) ?? $("body")
  root.find("br").replaceWith("\n")
  root.find("p, h1, h2, h3, h4, li, tr, section, div").append("\n")
  return cleanText(root.text())
}

export async function extractDocumentText(file: string): Promise<string> {
  const extension = extname(file).toLowerCase()
  if (!supportedExtensions.includes(extension)) throw new Error("支持 PDF、Word（docx）、Markdown、TXT 和 HTML 文件")
  return cleanText(await readDocument(file))
}

/** The text as its reader gives it. What is neither PDF, Word nor a page is taken for plain text. */
export async function readDocument(file: string): Promise<string> {
  const extension = extname(file).toLowerCase()
  if (extension === ".pdf") return getExtractProvider().extractPdf(file)
  if (extension === ".docx") return docxText(file)
  const text = await readFile(file, "utf8")
  return extension === ".html" || extension === ".htm" ? extractHtml(text) : text
}

/** The text of a document that a film can be made from. It is never cut. */
export async function extractDocument(file: string): Promise<string> {
  const text = await extractDocumentText(file).catch(error => {
    // What their readers say of a damaged or encrypted file is nothing that a page could put into words.
    const isUnreadable = /\.(pdf|docx)$/i.test(file) && typeof error?.code !== "string"
    throw isUnreadable ? failure(messageOf(error), { code: "DOCUMENT_EXTRACTION_FAILED", cause: error }) : error
  })
  if (text.length < MIN_TEXT) {
    throw failure("提取到的正文太少。扫描 PDF 请先转成可选择文字的 PDF 或文本。", {
      code: "DOCUMENT_TEXT_TOO_SHORT",
      canRepair: false,
    })
  }
  if (isGarbled(text)) {
    throw failure("正文不是 UTF-8 文字。请确认文件类型，或把它另存为 UTF-8 编码再导入。", { canRepair: false })
  }
  if (text.length > MAX_TEXT) throw documentTooLong()
  return text
}

/** Another encoding, or no text at all under a text's name: a film would be made from nonsense. */
function isGarbled(text: string): boolean {
  const sample = text.slice(0, MAX_TEXT)
  return sample.split("\ufffd").length > sample.length / 5
}
