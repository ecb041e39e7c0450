// Turns a document that the user brings into plain text.
import { basename, extname } from "node:path"
import { errorSaying, refusal } from "../../contracts/failure.ts"
import { messageOf } from "../base/common.ts"
import { getExtractProvider } from "../providers/extract/index.ts"
import { docxText } from "./docx.ts"
import { pageText } from "./page-text.ts"
import { readTextFile } from "./text-file.ts"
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

export const extractHtml = (html: string): string => cleanText(pageText(html))

export async function extractDocumentText(file: string): Promise<string> {
  const extension = extname(file).toLowerCase()
  if (!supportedExtensions.includes(extension)) throw refusal("DOCUMENT_TYPES")
  return cleanText(await readDocument(file))
}

/** The text as its reader gives it. What is neither PDF, Word nor a page is taken for plain text. */
export async function readDocument(file: string): Promise<string> {
  const extension = extname(file).toLowerCase()
  if (extension === ".pdf") return getExtractProvider().extractPdf(file)
  if (extension === ".docx") return docxText(file)
  const text = await readTextFile(file)
  return extension === ".html" || extension === ".htm" ? extractHtml(text) : text
}

/** The text of a document that a film can be made from. It is never cut. Its user may know the file by another name. */
export async function extractDocument(file: string, name = basename(file)): Promise<string> {
  const text = await extractDocumentText(file).catch(error => {
    // What their readers say of a damaged or encrypted file is nothing that a page could put into words.
    const isUnreadable = /\.(pdf|docx)$/i.test(file) && typeof error?.code !== "string"
    if (!isUnreadable) throw error
    throw errorSaying(messageOf(error), { code: "DOCUMENT_EXTRACTION_FAILED", status: 422, cause: error })
  })
  assertEnoughText(text, name)
  if (isGarbled(text)) throw refusal("DOCUMENT_NOT_UNICODE", { canRepair: false })
  if (text.length > MAX_TEXT) throw documentTooLong()
  return text
}

export function assertEnoughText(text: string, name: string): void {
  if (text.length >= MIN_TEXT) return
  const details = { code: "DOCUMENT_TEXT_TOO_SHORT", canRepair: false }
  if (/\.pdf$/i.test(name)) throw refusal("DOCUMENT_SCANNED", details)
  const params = { name, count: text.length, limit: MIN_TEXT }
  throw refusal("DOCUMENT_CHARACTERS_TOO_FEW", { ...details, params })
}

/** No text at all under a text's name: a film would be made from nonsense. */
function isGarbled(text: string): boolean {
  const sample = text.slice(0, MAX_TEXT)
  const count = (signs: RegExp) => sample.match(signs)?.length ?? 0
  return count(/\ufffd/g) > sample.length / 5 || count(/[\x01-\x08\x0e-\x1f]/g) > sample.length / 20
}
