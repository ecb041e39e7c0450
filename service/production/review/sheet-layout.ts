// The grid of a contact sheet. Its labels need no font: they come out the same on every machine.
import type { Picture } from "../../render/stills/png.ts"
import { refusal } from "./refusal.ts"

type Size = { width: number; height: number }
type Box = Size & { left: number; top: number }

/**
 * Four bytes, red, green, blue and alpha, as in the pixels of a picture.
 */
const BACKGROUND = [10, 20, 34, 255]
const INK = [232, 240, 249, 255]
const LABEL_BAND = 34
const GAP = 10
const MARGIN = 12
const TALLEST = 8000
const DOT = 3

/** Five rows of three dots. */
const GLYPHS: Record<string, string> = {
  0: "111 101 101 101 111",
  1: "010 110 010 010 111",
  2: "111 001 111 100 111",
  3: "111 001 111 001 111",
  4: "101 101 111 001 001",
  5: "111 100 111 001 111",
  6: "111 100 111 101 111",
  7: "111 001 001 001 001",
  8: "111 101 111 101 111",
  9: "111 101 111 001 111",
  ".": "000 000 000 000 010",
  " ": "000 000 000 000 000",
  A: "010 101 111 101 101",
  D: "110 101 101 101 110",
  E: "111 100 110 100 111",
  I: "111 010 010 010 111",
  M: "101 111 111 101 101",
  N: "101 111 111 111 101",
  O: "111 101 101 101 111",
  R: "110 101 110 101 101",
  S: "111 100 111 001 111",
  T: "111 010 010 010 010",
  U: "101 101 101 101 111",
}

/**
 * The cell width is fixed and the height gives way to keep the sheet within TALLEST. For 91
 * landscape pictures there are 31 rows with room for 247 pixels each, so a picture gets 213
 * instead of 340, and the sheet is 7981 high.
 */
export function sheetGrid(film: Size, count: number) {
  const isPortrait = film.height > film.width
  const columns = isPortrait && count > 30 ? 4 : 3
  const rows = Math.ceil(count / columns)
  const rowRoom = Math.floor((TALLEST - 2 * MARGIN - GAP * (rows - 1)) / rows)
  const width = isPortrait ? 420 : 600
  const height = Math.min(isPortrait ? 746 : 340, rowRoom - LABEL_BAND)
  // The label band is taken off first, so with enough rows nothing is left for the picture.
  if (height < 1) throw refusal("CONTACT_SHEET_TOO_MANY_SCENES")
  return {
    width: 2 * MARGIN + columns * width + GAP * (columns - 1),
    height: 2 * MARGIN + rows * (height + LABEL_BAND) + GAP * (rows - 1),
    /** The place of a picture; its label stands below it. */
    cell: (index: number): Box => ({
      left: MARGIN + (index % columns) * (width + GAP),
      top: MARGIN + Math.floor(index / columns) * (height + LABEL_BAND + GAP),
      width,
      height,
    }),
  }
}

export function blankSheet({ width, height }: Size): Picture {
  // The four bytes repeat through the whole buffer, one pixel after another.
  return { width, height, data: Buffer.alloc(width * height * 4, Uint8Array.from(BACKGROUND)) }
}

export function drawCell(sheet: Picture, cell: Box, frame: Picture, label: string): void {
  drawFitted(sheet, cell, frame)
  // A glyph is 15 pixels tall, so with 8 above it the label ends 23 below the picture, inside the
  // band of 34.
  drawLabel(sheet, label, cell.left + 6, cell.top + cell.height + 8)
}

function drawFitted(sheet: Picture, cell: Box, frame: Picture): void {
  // The smaller ratio keeps the whole frame visible. A frame of 1280x720 in a cell of 600x340 is
  // scaled by 0.46875 to 600x338 and sits one pixel below the top; the rest stays background.
  const scale = Math.min(cell.width / frame.width, cell.height / frame.height)
  // A very narrow frame could round to zero, and the loops would then draw nothing.
  const width = Math.max(1, Math.round(frame.width * scale))
  const height = Math.max(1, Math.round(frame.height * scale))
  const left = cell.left + Math.floor((cell.width - width) / 2)
  const top = cell.top + Math.floor((cell.height - height) / 2)
  for (let y = 0; y < height; y++) {
    const row = Math.floor((y * frame.height) / height) * frame.width
    for (let x = 0; x < width; x++) {
      // Takes one source pixel without blending. Rounding down keeps the column below the frame's
      // width, since x stays below the drawn width.
      const from = (row + Math.floor((x * frame.width) / width)) * 4
      const to = ((top + y) * sheet.width + left + x) * 4
      for (let channel = 0; channel < 4; channel++) sheet.data[to + channel] = frame.data[from + channel]
    }
  }
}

function drawLabel(sheet: Picture, text: string, left: number, top: number): void {
  for (const [place, char] of [...text].entries()) {
    // There are no small letters among the glyphs, so a label has to come in capitals. Characters
    // before the unknown one are already drawn by then.
    if (!GLYPHS[char]) throw new Error(`Unsupported contact-sheet label: ${char}`)
    // Without its spaces a glyph is 15 marks in a row: mark 7 lies in column 1 of row 2.
    for (const [dot, mark] of [...GLYPHS[char].replaceAll(" ", "")].entries()) {
      // Four dots a character, three for the glyph and one as a gap, which makes 12 pixels.
      if (mark === "1") drawDot(sheet, left + (place * 4 + (dot % 3)) * DOT, top + Math.floor(dot / 3) * DOT)
    }
  }
}

function drawDot({ width, height, data }: Picture, left: number, top: number): void {
  // Cut off at the right and bottom edges; past the right one, a dot would run on into the next
  // row of pixels.
  for (let y = top; y < Math.min(top + DOT, height); y++) {
    for (let x = left; x < Math.min(left + DOT, width); x++) data.set(INK, (y * width + x) * 4)
  }
}
