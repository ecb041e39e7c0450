// QR codes of one kind: version 5 with the lowest error correction, which holds a web address of up to 106 bytes. Mask 0
// is always used, so that one address always gives the same picture.

import { failure, refusal } from "../../../contracts/failure.ts"

const SIZE = 37
const QUIET_ZONE = 4
const DATA_CODEWORDS = 108
const CORRECTION_CODEWORDS = 26
const MAX_BYTES = 106
/** Codewords of eight bits, and the seven that are left over. */
const DATA_MODULES = (DATA_CODEWORDS + CORRECTION_CODEWORDS) * 8 + 7
const BYTE_MODE = 0b0100
const PADDING = [0xec, 0x11]
const ALIGNMENT_CENTRE = 30
const TIMING_LINE = 6
/** Level L and mask 0. */
const FORMAT = 0b01_000
const FORMAT_GENERATOR = 0x537
const FORMAT_MASK = 0x5412
const FIELD_POLYNOMIAL = 0x11d

type Matrix = boolean[][]

/** Rows of modules, true where they are dark. */
export function shareQrMatrix(text: string): Matrix {
  const data = dataCodewords(new TextEncoder().encode(text))
  const codewords = [...data, ...correctionOf(data)]
  // What is still undefined after the patterns belongs to the data.
  const modules: (boolean | undefined)[][] = Array.from({ length: SIZE }, () => Array(SIZE).fill(undefined))
  drawPatterns(modules)
  drawFormat(modules)

  let placed = 0
  for (const [row, column] of dataPath()) {
    if (modules[row][column] !== undefined) continue
    const bit = ((codewords[placed >> 3] ?? 0) >> (7 - (placed & 7))) & 1
    modules[row][column] = Boolean(bit) !== ((row + column) % 2 === 0)
    placed += 1
  }
  if (placed !== DATA_MODULES) throw failure("SHARE_CODE_FAILED")
  return modules as Matrix
}

function dataCodewords(bytes: Uint8Array): number[] {
  if (bytes.length > MAX_BYTES) throw refusal("SHARE_ADDRESS_TOO_LONG")
  // Mode and count take 12 bits and the terminator 4: every byte is cut in two, and no further padding bits are needed.
  const halves = [
    BYTE_MODE,
    bytes.length >> 4,
    bytes.length & 15,
    ...[...bytes].flatMap(byte => [byte >> 4, byte & 15]),
    0,
  ]
  const codewords = Array.from({ length: halves.length / 2 }, (_, i) => (halves[2 * i] << 4) | halves[2 * i + 1])
  const padding = Array.from({ length: DATA_CODEWORDS - codewords.length }, (_, i) => PADDING[i % 2])
  return [...codewords, ...padding]
}

/** Reed-Solomon: the remainder of the data divided by the generator polynomial. */
function correctionOf(data: readonly number[]): number[] {
  let generator = [1]
  for (let i = 0, root = 1; i < CORRECTION_CODEWORDS; i++, root = multiply(root, 2)) {
    const shifted = [...generator, 0]
    generator = shifted.map((value, j) => value ^ (j ? multiply(generator[j - 1], root) : 0))
  }
  const rest = [...data, ...Array(CORRECTION_CODEWORDS).fill(0)]
  for (let i = 0; i < data.length; i++) {
    const factor = rest[i]
    for (const [j, value] of generator.entries()) rest[i + j] ^= multiply(value, factor)
  }
  return rest.slice(data.length)
}

/** In the field of 256 elements. */
function multiply(a: number, b: number): number {
  let product = 0
  for (let bit = 7; bit >= 0; bit--) {
    product = (product << 1) ^ (product >> 7 ? FIELD_POLYNOMIAL : 0)
    if ((b >> bit) & 1) product ^= a
  }
  return product
}

function drawPatterns(modules: (boolean | undefined)[][]): void {
  const last = SIZE - 1
  for (let i = 0; i < SIZE; i++) {
    modules[TIMING_LINE][i] = i % 2 === 0
    modules[i][TIMING_LINE] = i % 2 === 0
  }
  // Squares around a centre; the outermost ring of a finder is its separator.
  const square = (row: number, column: number, radius: number, isDark: (distance: number) => boolean) => {
    for (let y = Math.max(0, row - radius); y <= Math.min(last, row + radius); y++) {
      for (let x = Math.max(0, column - radius); x <= Math.min(last, column + radius); x++) {
        modules[y][x] = isDark(Math.max(Math.abs(y - row), Math.abs(x - column)))
      }
    }
  }
  for (const [row, column] of [
    [3, 3],
    [3, last - 3],
    [last - 3, 3],
  ]) {
    square(row, column, 4, distance => distance !== 2 && distance !== 4)
  }
  square(ALIGNMENT_CENTRE, ALIGNMENT_CENTRE, 2, distance => distance !== 1)
}

/** Twice: around the first finder, and split between the two others, beside the module that is always dark. */
function drawFormat(modules: (boolean | undefined)[][]): void {
  let rest = FORMAT << 10
  for (let bit = 14; bit >= 10; bit--) if ((rest >> bit) & 1) rest ^= FORMAT_GENERATOR << (bit - 10)
  const bits = ((FORMAT << 10) | rest) ^ FORMAT_MASK
  const around = [0, 1, 2, 3, 4, 5, 7, 8]
  for (let i = 0; i < 15; i++) {
    const isDark = Boolean((bits >> i) & 1)
    const [row, column] = i < 8 ? [around[i], 8] : [8, around[14 - i]]
    modules[row][column] = isDark
    if (i < 8) modules[8][SIZE - 1 - i] = isDark
    else modules[SIZE - 15 + i][8] = isDark
  }
  modules[SIZE - 8][8] = true
}

/** Pairs of columns from the right edge on, upwards and downwards in turn. */
function* dataPath(): Generator<[row: number, column: number]> {
  let isUpwards = true
  for (let right = SIZE - 1; right > 0; right -= 2) {
    if (right === TIMING_LINE) right -= 1
    for (let i = 0; i < SIZE; i++) {
      const row = isUpwards ? SIZE - 1 - i : i
      yield [row, right]
      yield [row, right - 1]
    }
    isUpwards = !isUpwards
  }
}

export function qrSvg(text: string): string {
  const side = SIZE + 2 * QUIET_ZONE
  const dark = shareQrMatrix(text).flatMap((row, y) =>
    row.flatMap((isDark, x) => (isDark ? `M${x + QUIET_ZONE} ${y + QUIET_ZONE}h1v1h-1z` : [])),
  )
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${side} ${side}" shape-rendering="crispEdges" role="img" aria-label="分享二维码">`,
    `<path fill="#fff" d="M0 0h${side}v${side}H0z"/>`,
    `<path fill="#101820" d="${dark.join("")}"/>`,
    "</svg>",
  ].join("")
}
