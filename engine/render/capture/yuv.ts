// Converts four bytes a pixel into yuv420p, as WebAssembly: several times faster than ffmpeg, and what is left is little
// enough to pass through files and pipes quickly. The program is put together here, so that nothing binary is kept.

type Code = number[]

/**
 * Seven bits a byte, lowest first, with the top bit set while more follow: 300 becomes 172, 2.
 */
const unsigned = (value: number): Code => (value < 128 ? [value] : [(value & 127) | 128, ...unsigned(value >> 7)])
/**
 * Bit 6 of the last byte is read as the sign, so 64 doesn't fit into one byte and becomes 192, 0.
 */
const signed = (value: number): Code =>
  value >= -64 && value < 64 ? [value & 127] : [(value & 127) | 128, ...signed(value >> 7)]
const counted = (items: Code[]): Code => [...unsigned(items.length), ...items.flat()]
const sized = (code: Code): Code => [...unsigned(code.length), ...code]
const section = (id: number, code: Code): Code => [id, ...sized(code)]
const name = (text: string): Code => sized([...new TextEncoder().encode(text)])

/** "\0asm" and the version. */
const HEADER = [0x00, 0x61, 0x73, 0x6d, 1, 0, 0, 0]
const INT = 0x7f
const VECTOR = 0x7b

const get = (local: number): Code => [0x20, ...unsigned(local)]
/**
 * WebAssembly works on a stack: the value's code runs first, then the instruction takes its result
 * into the local.
 */
const set = (local: number, value: Code): Code => [...value, 0x21, ...unsigned(local)]
const int = (value: number): Code => [0x41, ...signed(value)]
const add = (a: Code, b: Code): Code => [...a, ...b, 0x6a]
const subtract = (a: Code, b: Code): Code => [...a, ...b, 0x6b]
const half = (a: Code): Code => [...a, ...int(1), 0x76]
const times4 = (a: Code): Code => [...a, ...int(2), 0x74]
const isLess = (a: Code, b: Code): Code => [...a, ...b, 0x48]
/** `a` where the condition holds, else `b`. */
const select = (a: Code, b: Code, condition: Code): Code => [...a, ...b, ...condition, 0x1b]

const simd = (operation: number, ...rest: Code): Code => [0xfd, ...unsigned(operation), ...rest]
/**
 * The first 0 promises no alignment, since an overlapping last step can start at any even pixel.
 */
const load = (address: Code, offset: number): Code => [...address, ...simd(0x00, 0, ...unsigned(offset))]
const store = (address: Code, value: Code): Code => [...address, ...value, ...simd(0x0b, 0, 0)]
const storeHalf = (address: Code, value: Code): Code => [...address, ...value, ...simd(0x5b, 0, 0, 0)]
const lowBytes = (a: Code): Code => [...a, ...simd(0x89)]
const highBytes = (a: Code): Code => [...a, ...simd(0x8a)]
/**
 * Narrowing clamps instead of wrapping, here to signed 16 bits and in `bytes` to 0 to 255.
 */
const shorts = (a: Code, b: Code): Code => [...a, ...b, ...simd(0x85)]
const bytes = (a: Code, b: Code): Code => [...a, ...b, ...simd(0x66)]
const addShorts = (a: Code, b: Code): Code => [...a, ...b, ...simd(0x8e)]
const addInts = (a: Code, b: Code): Code => [...a, ...b, ...simd(0xae)]
const shiftInts = (a: Code, by: number): Code => [...a, ...int(by), ...simd(0xac)]
const dot = (a: Code, b: Code): Code => [...a, ...b, ...simd(0xba)]
/** Groups of four bytes out of `a` (0 to 3) and `b` (4 to 7). */
const pick = (a: Code, b: Code, groups: number[]): Code => [
  ...a,
  ...b,
  ...simd(0x0d, ...groups.flatMap(group => [0, 1, 2, 3].map(byte => group * 4 + byte))),
]
const constant = (array: Int16Array | Int32Array): Code => simd(0x0c, ...new Uint8Array(array.buffer))

/** BT.709 in the range of television, as parts of 32768. */
const LUMA = [0.2126, 0.7152, 0.0722].map(share => share * (219 / 255))
/**
 * Each chroma row adds up to about zero, so that any gray lands on 128.
 */
const BLUE = [-0.2126 / 1.8556, -0.7152 / 1.8556, 0.5].map(share => share * (224 / 255))
const RED = [0.5, -0.7152 / 1.5748, -0.0722 / 1.5748].map(share => share * (224 / 255))
/**
 * The largest weight, green in luma, becomes 20127. One more bit would push it past what a signed
 * short holds.
 */
const BITS = 15

/**
 * Parameters come first among a function's locals, so these numbers must follow the order of the
 * arguments of `rows`.
 */
const [SOURCE, Y, U, V, WIDTH] = [0, 1, 2, 3, 4] as const
const [X, AT, ABOVE] = [5, 6, 7] as const
const VECTORS = 8
/**
 * `weigh` overwrites FIRST and SECOND, so nothing may be kept in them across it.
 */
const [LEFT, RIGHT, LEFT_BELOW, RIGHT_BELOW, FIRST, SECOND] = [8, 9, 10, 11, 12, 13] as const
const CHROMA = 14
const LUMA_ABOVE = 18
const LUMA_BELOW = 22
const LOCALS = 26

/**
 * A module that imports `memory` and exports `rows(source, y, u, v, width)`, which converts two rows. The width is even and
 * not below 16.
 */
export function yuvModule(order: "BGR" | "RGB"): Uint8Array<ArrayBuffer> {
  const weights = (shares: number[]) => {
    const [red, green, blue] = shares.map(share => Math.round(share * 2 ** BITS)) as [number, number, number]
    // The fourth byte of a pixel gets weight 0 and has no influence.
    const pixel = order === "BGR" ? [blue, green, red, 0] : [red, green, blue, 0]
    return constant(new Int16Array([...pixel, ...pixel]))
  }
  /** Four values from two vectors of two pixels each. */
  const weigh = (a: Code, b: Code, shares: number[], zero: number, bits: number): Code => {
    // `dot` adds neighbouring products, which leaves two sums a pixel. FIRST is set before `b`
    // runs, so `b` must not read it.
    const products = [...set(FIRST, dot(a, weights(shares))), ...set(SECOND, dot(b, weights(shares)))]
    const sums = addInts(pick(get(FIRST), get(SECOND), [0, 2, 4, 6]), pick(get(FIRST), get(SECOND), [1, 3, 5, 7]))
    // The added half makes the shift round to the nearest. White in luma: 255 * 28142 + 16.5 *
    // 32768, shifted by 15, is 235.
    return [...products, ...shiftInts(addInts(sums, constant(new Int32Array(4).fill((zero + 0.5) * 2 ** bits))), bits)]
  }

  // The second row starts right after the first, so source rows must have no padding.
  const below = add(get(ABOVE), times4(get(WIDTH)))
  // Each turn takes four pixels of both rows. Their luma is finished at once, while for chroma
  // each block of two by two pixels is summed into one, at most 1020 a channel.
  const fourPixels = [0, 1, 2, 3].flatMap(index => {
    const offset = index * 16
    const left = addShorts(get(LEFT), get(LEFT_BELOW))
    const right = addShorts(get(RIGHT), get(RIGHT_BELOW))
    return [
      ...set(FIRST, load(get(ABOVE), offset)),
      ...set(SECOND, load(below, offset)),
      ...set(LEFT, lowBytes(get(FIRST))),
      ...set(RIGHT, highBytes(get(FIRST))),
      ...set(LEFT_BELOW, lowBytes(get(SECOND))),
      ...set(RIGHT_BELOW, highBytes(get(SECOND))),
      ...set(LUMA_ABOVE + index, weigh(get(LEFT), get(RIGHT), LUMA, 16, BITS)),
      ...set(LUMA_BELOW + index, weigh(get(LEFT_BELOW), get(RIGHT_BELOW), LUMA, 16, BITS)),
      ...set(FIRST, left),
      ...set(SECOND, right),
      ...set(
        CHROMA + index,
        addShorts(pick(get(FIRST), get(SECOND), [0, 1, 4, 5]), pick(get(FIRST), get(SECOND), [2, 3, 6, 7])),
      ),
    ]
  })
  const luma = (first: number) => bytes(shorts(get(first), get(first + 1)), shorts(get(first + 2), get(first + 3)))
  const chroma = (shares: number[]) => {
    // Two more bits divide the sum of four pixels by four.
    const four = (first: number) => weigh(get(first), get(first + 1), shares, 128, BITS + 2)
    const eight = shorts(four(CHROMA), four(CHROMA + 2))
    // Only the lower eight bytes are stored, so zeros fill the rest.
    return bytes(eight, constant(new Int32Array(4)))
  }

  // With a width of 40, X runs 0, 16, 32 and AT 0, 16, 24. Below 16 this would be negative and
  // write before the row.
  const end = subtract(get(WIDTH), int(16))
  const body = [
    // The last sixteen pixels of a row may overlap those before.
    ...set(AT, select(get(X), end, isLess(get(X), end))),
    ...set(ABOVE, add(get(SOURCE), times4(get(AT)))),
    ...fourPixels,
    ...store(add(get(Y), get(AT)), luma(LUMA_ABOVE)),
    ...store(add(get(Y), add(get(AT), get(WIDTH))), luma(LUMA_BELOW)),
    ...storeHalf(add(get(U), half(get(AT))), chroma(BLUE)),
    ...storeHalf(add(get(V), half(get(AT))), chroma(RED)),
    ...set(X, add(get(X), int(16))),
  ]
  // The test comes after the body, which therefore runs at least once; the branch to 0 goes back
  // to the loop's start.
  const loop = [0x03, 0x40, ...body, ...isLess(get(X), get(WIDTH)), 0x0d, 0, 0x0b]
  // Three ints, then eighteen vectors. Parameters aren't declared again, and the order must match
  // the numbers above.
  const locals = counted([
    [VECTORS - X, INT],
    [LOCALS - VECTORS, VECTOR],
  ])
  // Sections must stand in rising order: types, imports, functions, exports, code. The memory is
  // expected under `page`, with at least one page of 64 KiB.
  return new Uint8Array([
    ...HEADER,
    ...section(1, counted([[0x60, ...counted([[INT], [INT], [INT], [INT], [INT]]), 0]])),
    ...section(2, counted([[...name("page"), ...name("memory"), 2, 0, 1]])),
    ...section(3, counted([[0]])),
    ...section(7, counted([[...name("rows"), 0, 0]])),
    ...section(10, counted([sized([...locals, ...loop, 0x0b])])),
  ])
}
