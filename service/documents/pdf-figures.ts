// The figures of a PDF file, matched with the captions of its text by their pages and their order.
import { readdir, readFile, rm } from "node:fs/promises"
import { join } from "node:path"
import { assertCan } from "../base/channel.ts"
import { run } from "../base/common.ts"
import { CAPTION } from "./figure-candidates.ts"
import { type FigureContext, isFull, saveFigure } from "./figures.ts"

/**
 * Up to this longer side, a picture on page one counts as letterhead while no figure is kept yet.
 */
const MAX_LOGO_PIXELS = 480

type Listed = { page: number; type: string; longerSide: number; object: string }

export function assertPdfTools(): void {
  assertCan("pdfImport")
  assertCan("optionalExecutables")
}

const captionsOf = (text: string) => text.split("\n").flatMap(line => (CAPTION.test(line) ? [line.trim()] : []))

export async function pdfFigures(file: string, pages: string[], context: FigureContext): Promise<void> {
  assertPdfTools()
  // The rows are matched with the unpacked files by position alone, so both runs must read the
  // same file.
  const listing = await listImages(file)
  // Files of a run that was killed would be counted with ours.
  await removeUnpacked(context.folder)
  try {
    await run("pdfimages", ["-png", file, join(context.folder, "pdf")], { timeout: 180_000 })
    await saveListed(listing, pages, context)
  } finally {
    await removeUnpacked(context.folder)
  }
}

/**
 * Walks rows and captions side by side, both in page order. A caption goes to one kept figure at
 * most.
 */
async function saveListed(listing: Listed[], pages: string[], context: FigureContext): Promise<void> {
  const names = await unpacked(context.folder)
  const uses = new Map<string, number>()
  // An object that is drawn more than once, such as a sign on every page, is taken for a logo.
  for (const { object } of listing) uses.set(object, (uses.get(object) ?? 0) + 1)
  const captions = pages.flatMap((text, index) => captionsOf(text).map(line => ({ line, page: index + 1 })))

  for (const [index, { page, type, longerSide, object }] of listing.entries()) {
    const name = names[index]
    // Skipped rows still count in `index`: masks are unpacked as files too, and leaving them out
    // earlier would shift all later names.
    if (!name || type !== "image" || isFull(context)) continue
    const isLetterhead = page === 1 && !context.figures.length && longerSide <= MAX_LOGO_PIXELS
    const isLogo = isLetterhead || uses.get(object) !== 1
    // Drops captions of earlier pages. For a picture on page 3 with captions on 2 and 4, the first
    // goes and the second fits, since the next page is allowed.
    while (!isLogo && captions[0]?.page < page) captions.shift()
    const caption = !isLogo && captions[0]?.page <= page + 1 ? captions[0].line : ""
    const bytes = await readFile(join(context.folder, name))
    const isKept = await saveFigure(bytes, { page, caption, name, role: isLogo ? "logo" : "figure" }, context)
    // A picture that is not kept leaves its caption to the next one.
    if (isKept && caption) captions.shift()
  }
}

async function listImages(file: string): Promise<Listed[]> {
  const { stdout } = await run("pdfimages", ["-list", file], { timeout: 60_000 })
  // Two lines of column titles come first. Rows that are too short or do not begin with a page
  // number are dropped.
  return stdout
    .split("\n")
    .slice(2)
    .map(line => line.trim().split(/\s+/))
    .filter(columns => columns.length >= 12 && /^\d+$/.test(columns[0]))
    .map(columns => ({
      page: Number(columns[0]),
      type: columns[2],
      longerSide: Math.max(Number(columns[3]), Number(columns[4])),
      object: columns[10],
    }))
}

/** One for each row of the listing, in its order. */
async function unpacked(folder: string): Promise<string[]> {
  // Compared as numbers, because by letters pdf-1000 would come before pdf-999.
  const numberOf = (name: string) => Number(name.replace(/\D/g, ""))
  return (await readdir(folder)).filter(name => /^pdf-\d+\.png$/.test(name)).sort((a, b) => numberOf(a) - numberOf(b))
}

async function removeUnpacked(folder: string): Promise<void> {
  for (const name of await unpacked(folder)) await rm(join(folder, name), { force: true })
}

/** Where the pictures cannot be taken out, every page with a caption becomes one. */
export async function pdfPageRasters(file: string, pages: string[], context: FigureContext): Promise<void> {
  assertPdfTools()
  for (const [index, text] of pages.entries()) {
    // Only the first caption of a page is used, as the page gives one picture.
    const [caption] = captionsOf(text)
    if (!caption || isFull(context)) continue
    const page = index + 1
    const prefix = join(context.folder, `page-${page}`)
    const range = ["-f", `${page}`, "-l", `${page}`]
    try {
      // With -singlefile the output is named exactly prefix plus ".png", without a page number,
      // which the next line relies on.
      await run("pdftoppm", ["-png", "-r", "110", "-singlefile", ...range, file, prefix], { timeout: 60_000 })
      await saveFigure(await readFile(`${prefix}.png`), { page, caption, name: `第 ${page} 页整页` }, context)
    } finally {
      // `force` keeps a missing file from hiding the error of a failed run.
      await rm(`${prefix}.png`, { force: true })
    }
  }
}
