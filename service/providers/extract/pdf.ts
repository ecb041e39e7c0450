// The two ways to the text of a PDF file: Poppler's program, and a library with our own layout.
import { readFile } from "node:fs/promises"
import { createRequire } from "node:module"
import { dirname, join, resolve } from "node:path"
import { pathToFileURL } from "node:url"
import { codeOf, failure } from "../../../contracts/failure.ts"
import { assertCan } from "../../base/channel.ts"
import { messageOf, run } from "../../base/common.ts"
import { layoutPdfPage, type PdfTextItem } from "./pdf-layout.ts"
import { inReadingOrder } from "./reading-order.ts"

export { layoutPdfPage }

type ExtractPdf = (file: string) => string | Promise<string>

export interface PdfEngines {
  pdftotextExtract?: ExtractPdf
  pdfLayoutExtract?: ExtractPdf
  onFallback?: (message: string) => void
}

export const PDF_LIBRARY_MISSING = "pdflayout 需要安装 pdfjs-dist"

/** Some fonts give a character the code of the radical that looks the same: such text is neither found nor spoken. */
export const PDF_RADICAL_RE = /[\u2e80-\u2eff\u2f00-\u2fdf]/
export const containsPdfRadicals = (text: string): boolean => PDF_RADICAL_RE.test(text)

export async function extractWithPdftotext(file: string): Promise<string> {
  assertCan("pdfImport")
  assertCan("optionalExecutables")
  try {
    // With "-layout" the lines of columns that stand side by side would run into each other.
    const [arranged, stored] = await Promise.all(
      [[], ["-raw"]].map(how => run("pdftotext", [...how, resolve(file), "-"])),
    )
    return inReadingOrder(arranged.stdout, stored.stdout)
  } catch (cause) {
    if (codeOf(cause) !== "ENOENT") throw cause
    throw failure("PDF_TOOL_MISSING", { hint: "运行 sorvane capabilities 查看可选能力 pdf-text 的安装步骤", cause })
  }
}

export async function extractPdfLayoutWithRadicalFallback(file: string, engines: PdfEngines = {}): Promise<string> {
  const { pdfLayoutExtract = extractWithPdfLayout, pdftotextExtract = extractWithPdftotext } = engines
  const { onFallback = console.warn } = engines
  assertCan("pdfImport")
  const text = await pdfLayoutExtract(file)
  if (!containsPdfRadicals(text)) return text
  assertCan("optionalExecutables")
  onFallback("pdflayout 的输出含有康熙部首或 CJK 部首补充字符，已回退到 pdftotext")
  return pdftotextExtract(file)
}

export async function extractWithPdfLayout(file: string): Promise<string> {
  assertCan("pdfImport")
  const { library, folder } = await loadLibrary()
  const opening = library.getDocument({
    data: new Uint8Array(await readFile(file)),
    useSystemFonts: true,
    disableFontFace: true,
    isEvalSupported: false,
    standardFontDataUrl: `${join(folder, "standard_fonts")}/`,
    cMapUrl: `${join(folder, "cmaps")}/`,
    cMapPacked: true,
    verbosity: 0,
  })
  try {
    const document = await opening.promise
    const pages: string[] = []
    for (let number = 1; number <= document.numPages; number++) {
      const page = await document.getPage(number)
      const { items } = await page.getTextContent({ includeMarkedContent: true, disableNormalization: false })
      pages.push(layoutPdfPage(items.filter(item => !("type" in item))))
      page.cleanup()
    }
    return pages.join("\n\n")
  } finally {
    await opening.destroy()
  }
}

/** What we use of the library. It is optional, so its own types may not be there. */
interface PdfLibrary {
  GlobalWorkerOptions: { workerSrc: string }
  getDocument(options: object): {
    promise: Promise<{ numPages: number; getPage(number: number): Promise<PdfPage> }>
    destroy(): Promise<void>
  }
}
type PdfPage = { getTextContent(options: object): Promise<{ items: PdfTextItem[] }>; cleanup(): void }

/** Throws when the library is not installed. */
export const pdfLibraryFolder = (): string => dirname(createRequire(import.meta.url).resolve("pdfjs-dist/package.json"))

async function loadLibrary(): Promise<{ library: PdfLibrary; folder: string }> {
  try {
    const folder = pdfLibraryFolder()
    const address = (name: string) => pathToFileURL(join(folder, "legacy", "build", name)).href
    const library: PdfLibrary = await import(address("pdf.mjs"))
    library.GlobalWorkerOptions.workerSrc = address("pdf.worker.mjs")
    return { library, folder }
  } catch (cause) {
    throw new Error(`${PDF_LIBRARY_MISSING}：${messageOf(cause)}`, { cause })
  }
}
