/*
 * Checks the way from a PDF file to readable text at two levels. The layout and the reading order
 * are called directly with small made-up data, while the engines run through getExtractProvider on
 * a stored report and on a file written here. The tests that extract text need pdftotext on the
 * PATH, and the one for radicals also needs the optional library, without which it is skipped. The
 * last test replaces the PATH of the whole process and puts it back when it ends.
 */
import assert from "node:assert/strict"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import { appDir } from "../../base/disk/paths.ts"
import { getExtractProvider, inspectExtractProviders } from "./index.ts"
import { extractWithPdfLayout, layoutPdfPage } from "./pdf.ts"
import { inReadingOrder } from "./reading-order.ts"

const REPORT = join(appDir(), "service", "documents", "fixtures", "report.pdf")
/**
 * Five units for each character make the expected gaps easy to work out. The height stands in the
 * transform as well, as in an unrotated text.
 */
const item = (str: string, x: number, y: number, height = 10) => ({
  str,
  transform: [height, 0, 0, height, x, y],
  width: str.length * 5,
  height,
})

test("placed texts become lines and paragraphs", () => {
  // The second case begins with a blank above everything, which must not make a line, and has two
  // blanks in a row that must give one space. The last holds an item without a place, which is
  // dropped.
  for (const [items, text] of [
    [[item("c", 21, 0), item("a", 0, 0), item("b", 10, 0), item(" d", 50, 0)], "ab c d"],
    [[item(" ", 0, 50), item("a", 0, 0), item(" ", 5, 0), item(" ", 10, 0), item("b", 40, 0)], "a b"],
    [[item("a", 0, 100), item("b", 5, 96), item("c", 10, 94), item("d", 0, 93, 4)], "abc\nd"],
    [[item("a", 0, 100), item("b", 0, 80), item("c", 0, 59), { str: "d" }], "a\nb\n\nc"],
  ] as const) {
    assert.equal(layoutPdfPage(items), text)
  }
})

test("text with radicals in the place of characters is read again by the other engine", async t => {
  if (!(await inspectExtractProviders()).providers[1].available) return t.skip("the optional library is missing")
  assert.match(await extractWithPdfLayout(REPORT), /^The basin covers 22 km of coast/m)
  const messages: string[] = []
  // The callback takes the place of console.warn, so the single message proves that the radicals
  // were noticed and the file was read again.
  const provider = getExtractProvider({ engine: "pdflayout", onFallback: message => messages.push(message) })
  assert.match(await provider.extractPdf(REPORT), /图 1 一日之内的潮位/)
  assert.equal(messages.length, 1)
})

test("columns are read one after the other", async t => {
  const folder = mkdtempSync(join(tmpdir(), "sorvane-columns-"))
  t.after(() => rmSync(folder, { recursive: true }))
  const columns = [
    ["The sea comes and goes twice", "a day, and every harbour on", "this coast has learned to wait."],
    ["Fishermen leave with the first", "light, long before the water", "has turned and run out again."],
  ]
  // The file draws row by row: the left text at x 60, then the right one at x 300, each row 14
  // lower. Its own order thus runs across the columns and must not win. Without blanks, every line
  // has at least the 16 letters that reading-order.ts asks of a column.
  const words = columns[0].flatMap((_, row) =>
    columns.map((lines, at) => `1 0 0 1 ${60 + 240 * at} ${700 - 14 * row} Tm (${lines[row]}) Tj`),
  )
  const drawing = `BT /F 11 Tf ${words.join(" ")} ET`
  // An object's number is its place in this list plus one, and the references such as "4 0 R" rely
  // on that.
  const objects = [
    "<</Type/Catalog/Pages 2 0 R>>",
    "<</Type/Pages/Kids[3 0 R]/Count 1>>",
    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>",
    `<</Length ${drawing.length}>>stream\n${drawing}\nendstream`,
    "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
  ]
  // No cross-reference table is written, so the reader has to find the objects by their "obj"
  // marks.
  const body = objects.map((object, at) => `${at + 1} 0 obj${object}endobj`).join("\n")
  const file = join(folder, "columns.pdf")
  writeFileSync(file, `%PDF-1.4\n${body}\ntrailer<</Root 1 0 R/Size 6>>\n%%EOF`)
  const text = await getExtractProvider().extractPdf(file)
  assert.equal(text.trim().replace(/\s+/g, " "), columns.flat().join(" "))
})

test("a file's own order counts where only single lines differ from it", () => {
  const [left, right] = [
    ["The sea comes", "and goes", "twice a day"],
    ["Fishermen", "leave with", "the first light"],
  ]
  const inOrder = [...left, ...right].join("\n")
  // In turn: one stray line gives the places 3, 0, 1, 2, 4, 5, where the 3 has no neighbour and is
  // ignored, so the stored order wins. Rows read across the columns match no stored line, and
  // neither do the cells of a table, so the stored text wins again. Two swapped passages, 3, 4, 5,
  // 0, 1, 2, keep the arranged text. Words run together in the stored text get their blanks back
  // from the arranged lines.
  const cases = [
    { arranged: ["Fishermen", ...left, ...right.slice(1)], stored: inOrder, text: inOrder },
    { arranged: left.map((line, row) => `${line} ${right[row]}`), stored: inOrder, text: inOrder },
    { arranged: ["Year", "2022", "", "Rain", "812"], stored: "Year Rain\n2022 812", text: "Year Rain\n2022 812" },
    { arranged: [...left, ...right], stored: [...right, ...left].join("\n"), text: inOrder },
    { arranged: left, stored: left.join("\n").replaceAll(" ", ""), text: left.join("\n") },
  ]
  for (const { arranged, stored, text } of cases) assert.equal(inReadingOrder(arranged.join("\n"), stored).trim(), text)
})

test("a missing program or an unknown engine is named", async t => {
  assert.throws(() => getExtractProvider({ engine: "ocr" }), { message: "未知 PDF 提取 Provider：ocr" })
  const { PATH } = process.env
  // Registered before the change, so that a failed assertion cannot leave the process without its
  // PATH.
  t.after(() => Object.assign(process.env, { PATH }))
  process.env.PATH = "/nowhere"
  await assert.rejects(getExtractProvider().extractPdf(REPORT), { code: "PDF_TOOL_MISSING" })
  assert.deepEqual((await inspectExtractProviders()).providers[0], { name: "pdftotext", available: false })
})
