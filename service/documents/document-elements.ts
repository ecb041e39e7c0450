// All that a document holds beside its text. Each of these is a bonus: what cannot be had becomes a warning.

import { mkdir } from "node:fs/promises"
import { dirname, extname, resolve } from "node:path"
import { codeOf } from "../../contracts/failure.ts"
import { assertCan } from "../base/channel.ts"
import { messageOf, run } from "../base/common.ts"
import { commandAvailable } from "../base/processes/find-command.ts"
import { type DocumentPalette, extractPalette } from "./brand-colours.ts"
import { localImage } from "./document-images.ts"
import { clipText, DOCUMENT_LIMITS } from "./document-lines.ts"
import { type DocumentNumber, extractNumbers } from "./document-numbers.ts"
import { type DocumentTable, htmlTables, layoutTables, markdownTables } from "./document-tables.ts"
import { extractDocument } from "./document-text.ts"
import { docxHtml } from "./docx.ts"
import { type FigureCandidate, htmlFigureCandidates, markdownFigureCandidates } from "./figure-candidates.ts"
import { type DocumentFigure, type FigureContext, isFull, saveFigure } from "./figures.ts"
import { parseHtml } from "./parse-html.ts"
import { assertPdfTools, pdfFigures, pdfPageRasters } from "./pdf-figures.ts"
import { readTextFile } from "./text-file.ts"

export type NumberedTable = { id: string } & DocumentTable

export interface DocumentExtraction {
  text: string
  figures: DocumentFigure[]
  tables: NumberedTable[]
  numbers: DocumentNumber[]
  palette: DocumentPalette | null
  warnings: string[]
}

/** Answers the tables, and saves the figures when the context has a folder for them. */
type Reader = (file: string, context: FigureContext) => Promise<DocumentTable[]>

/**
 * Keys are in lower case, as the extension is lowered before the lookup. A file with another
 * extension yields no tables or figures, but its text is still searched for numbers.
 */
const READERS: Record<string, Reader | undefined> = {
  ".pdf": readPdf,
  ".docx": readDocx,
  ".md": readMarkdown,
  ".html": readHtml,
  ".htm": readHtml,
}

/**
 * A text that is passed in spares the extraction of it and decides the numbers. Tables and figures
 * are still read from the file itself.
 */
export async function extractDocumentDetailed(
  file: string,
  { figureDir, text: given }: { figureDir?: string; text?: string } = {},
): Promise<DocumentExtraction> {
  const extension = extname(file).toLowerCase()
  // This check stands outside the guards: a channel that may not import PDF files rejects the
  // whole call before anything is read or any folder is made.
  if (extension === ".pdf") assertCan("pdfImport")
  const text = given ?? (await extractDocument(file))
  if (figureDir) await mkdir(figureDir, { recursive: true })
  // An empty folder tells the readers to save no figures, and they still answer the tables.
  const folder = figureDir ? resolve(figureDir) : ""
  // One context is shared by the whole extraction: readers add figures and warnings to it in
  // place, so it must not be copied on the way.
  const context: FigureContext = { folder, figures: [], seen: new Set(), warnings: [] }
  // The reader has to finish before the palette is sought, since the palette is taken from the
  // figures that it leaves in the context.
  const tables = (await READERS[extension]?.(resolve(file), context)) ?? []
  const palette = await guarded("品牌色", context, () => extractPalette(context.figures))
  // Tables are cut to the limit first and numbered afterwards, so their ids run from tab-1 without
  // gaps in the order in which the reader found them.
  return {
    text,
    figures: context.figures,
    tables: tables.slice(0, DOCUMENT_LIMITS.tables).map((table, index) => ({ id: `tab-${index + 1}`, ...table })),
    numbers: extractNumbers(text),
    palette,
    warnings: context.warnings,
  }
}

/** Warnings go into the prompt of whoever writes the storyboard: they name no path of this machine. */
async function guarded<T>(label: string, { warnings }: FigureContext, step: () => Promise<T>): Promise<T | null> {
  // Turns a rejection of the step into a warning and null, so the steps after it go on. Errors
  // thrown before the step's first await are caught too, because the call itself lies within the
  // try.
  try {
    return await step()
  } catch (error) {
    const [line] = messageOf(error).split("\n")
    // An error code is preferred to the message. Otherwise the first line is kept with its paths
    // blotted out, so "cannot open /tmp/a.pdf now" becomes "cannot open … now", and then cut to
    // 120 characters. The cut comes last, so that it cannot split a path before it is found.
    warnings.push(`${label}：${codeOf(error) ?? line.replace(/(?:\/|[A-Za-z]:\\)[^\s"']*/g, "…").slice(0, 120)}`)
    return null
  }
}

async function readPdf(file: string, context: FigureContext): Promise<DocumentTable[]> {
  const layout = await guarded("PDF 表格抽取", context, () => {
    // Asserted within the guard, so a channel without external programs gets a warning here and
    // not a failed extraction.
    assertCan("optionalExecutables")
    return run("pdftotext", ["-layout", file, "-"])
  })
  // pdftotext ends each page with a form feed, so the index in this list is the page number less
  // one. When the tool fails the list is empty and no tables follow.
  const pages = layout?.stdout.split("\f") ?? []
  if (context.folder) {
    // Has a guard of its own: figures are tried even if the layout text could not be had, and the
    // tables survive if the figures fail.
    await guarded("PDF 图片抽取", context, async () => {
      assertPdfTools()
      if (commandAvailable("pdfimages")) return pdfFigures(file, pages, context)
      context.warnings.push("未找到 pdfimages，改为整页栅格化带图注的页面")
      return pdfPageRasters(file, pages, context)
    })
  }
  return pages.flatMap((text, index) => layoutTables(text, index + 1))
}

async function readDocx(file: string, context: FigureContext): Promise<DocumentTable[]> {
  const { html, images } = await docxHtml(file)
  const page = parseHtml(html)
  // The html is parsed in any case, as the tables come from it too. Without a folder the loop has
  // nothing to go through.
  for (const { source, caption, alt } of context.folder ? htmlFigureCandidates(page) : []) {
    const image = images.get(source)
    // Tested before the picture is read, so that no bytes are loaded once the context is full.
    if (!image || isFull(context)) continue
    // Each picture is guarded by itself, so a broken one costs a warning and the rest are still
    // saved.
    await guarded("Word 内嵌图片", context, async () =>
      saveFigure(await image.read(), { caption, alt: alt || image.alt }, context),
    )
  }
  return htmlTables(page)
}

async function readMarkdown(file: string, context: FigureContext): Promise<DocumentTable[]> {
  const text = await readTextFile(file)
  // References are resolved against the folder of the document, not the working directory.
  if (context.folder) await saveReferenced(markdownFigureCandidates(text), dirname(file), context)
  return markdownTables(text)
}

async function readHtml(file: string, context: FigureContext): Promise<DocumentTable[]> {
  const page = parseHtml(await readTextFile(file))
  if (context.folder) await saveReferenced(htmlFigureCandidates(page), dirname(file), context)
  return htmlTables(page)
}

async function saveReferenced(candidates: FigureCandidate[], base: string, context: FigureContext): Promise<void> {
  for (const { source, caption, alt } of candidates) {
    await guarded(`图片 ${clipText(source, 40)}`, context, async () => {
      // The answer is either the bytes or one of two words. Both words have to be ruled out before
      // the value can go to saveFigure as a picture.
      const image = await localImage(source, base)
      // The end of a picture that is written into the text is no name, and might spell "logo" by chance.
      const name = /^data:/i.test(source) ? "" : source.split("/").at(-1)
      if (image === "not local") context.warnings.push(`未访问远程图片：${clipText(source, 60)}`)
      else if (image === "missing") context.warnings.push(`未找到文档引用的本地图片：${clipText(source, 60)}`)
      else await saveFigure(image, { caption, alt, name }, context)
    })
  }
}
