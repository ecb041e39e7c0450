/*
 * Checks QR codes and share cards down to single modules and pixels. A small decoder written here
 * reads a code back, first from the bare matrix and later from a finished PNG, so that encoder and
 * page layout are tested against expectations of their own. The tests share one temporary folder,
 * which also holds the data directory. Drawing the cards needs a working browser, and one cover is
 * made with ffmpeg.
 */
import assert from "node:assert/strict"
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { run } from "../../base/common.ts"
import { type Picture, readPng, writePng } from "./png.ts"
import { generateShareCard, shareCardAhead, shareCardSettings, shareReferralUrl } from "./share-card.ts"
import { qrSvg, shareQrMatrix } from "./share-qr.ts"

const SIZE = 37
const folder = await mkdtemp(join(tmpdir(), "share-card-"))
// Imports are evaluated before this line, so it reaches only code that reads the variable later.
process.env.PXN_DATA = join(folder, "data")
after(() => rm(folder, { recursive: true, force: true }))

type Matrix = boolean[][]

/** A reader of its own: undoes mask 0, checks the error correction and returns the text. */
function readQr(matrix: Matrix): string {
  // Column 8 holds the low eight format bits, lowest first; row 6 is left out because the timing
  // line crosses there.
  const format = [0, 1, 2, 3, 4, 5, 7, 8].map(row => matrix[row][8])
  assert.equal(format.map(Number).join(""), "00100011", "level L with mask 0")
  const isPattern = (row: number, column: number) =>
    (row < 9 && column < 9) ||
    (row < 9 && column > SIZE - 9) ||
    (row > SIZE - 9 && column < 9) ||
    (row > 27 && row < 33 && column > 27 && column < 33) ||
    row === 6 ||
    column === 6
  const bits: number[] = []
  // Left column of each pair, from the right edge. The step from 7 to 4 jumps over the timing
  // column 6.
  const pairs = [35, 33, 31, 29, 27, 25, 23, 21, 19, 17, 15, 13, 11, 9, 7, 4, 2, 0]
  for (const [pair, left] of pairs.entries()) {
    for (let step = 0; step < SIZE; step++) {
      const row = pair % 2 ? step : SIZE - 1 - step
      for (const column of [left + 1, left]) {
        if (!isPattern(row, column)) bits.push(Number(matrix[row][column]) ^ Number((row + column) % 2 === 0))
      }
    }
  }
  assert.equal(bits.length, 1079)
  // 108 data and 26 correction codewords make 1072 bits; the last seven of the 1079 are filler and
  // are ignored.
  const codewords = Array.from({ length: 134 }, (_, i) => Number.parseInt(bits.slice(8 * i, 8 * i + 8).join(""), 2))
  // A valid block, read as a polynomial, is zero at the generator's 26 roots, the powers of two
  // from 0 to 25. The sum is built by Horner's rule.
  for (let power = 0; power < 26; power++) {
    assert.equal(
      codewords.reduce((sum, word) => times(sum, power) ^ word, 0),
      0,
      `remainder at root ${power}`,
    )
  }
  // Four mode bits come first, then an eight-bit byte count, so the text starts at bit 12. A count
  // of 34 takes bits 12 to 283.
  const text = bits.slice(12, 12 + 8 * Number.parseInt(bits.slice(4, 12).join(""), 2))
  const bytes = Array.from({ length: text.length / 8 }, (_, i) =>
    Number.parseInt(text.slice(8 * i, 8 * i + 8).join(""), 2),
  )
  return new TextDecoder().decode(Uint8Array.from(bytes))
}

/** Times two, as often as asked, in the field of QR codes. */
function times(value: number, power: number): number {
  // A value above 127 would leave eight bits when doubled, so it is reduced: 128 becomes 256 ^
  // 0x11d, which is 29.
  return power ? times((value << 1) ^ (value > 127 ? 0x11d : 0), power - 1) : value
}

/** The code as it stands on a card, two pixels for every module. */
function codeOn({ width, data }: Picture): Matrix {
  const isDark = (x: number, y: number) => data[(y * width + x) * 4] < 128
  // The offsets follow from the card's styles. Across: 68 inset, 8 padding, 3 to centre 90 pixels
  // in 96, and 8 of quiet zone make 87. Changing the footer's heights or gaps moves 446.
  return Array.from({ length: SIZE }, (_, row) =>
    Array.from({ length: SIZE }, (_, column) => isDark(87 + 2 * column, 446 + 2 * row)),
  )
}

test("a QR code says what it was made from", () => {
  for (const text of ["", "https://sorvane.example/?ref=share", "作品 ✓", "a".repeat(106)]) {
    assert.equal(readQr(shareQrMatrix(text)), text)
  }
  // The limit counts UTF-8 bytes, not characters: 36 of these take 108, two more than fit.
  assert.throws(() => shareQrMatrix("作".repeat(36)), { message: "分享地址过长，无法生成二维码" })
  assert.match(qrSvg("a"), /viewBox="0 0 45 45".*aria-label="分享二维码"/)
})

test("shared addresses carry their mark", () => {
  assert.equal(shareReferralUrl("https://a.example/?x=1#top"), "https://a.example/?x=1&ref=share#top")
  assert.equal(shareReferralUrl("http://a.example/?ref=old"), "http://a.example/?ref=share")
  assert.equal(shareReferralUrl(""), "")
  assert.deepEqual(shareCardSettings({ website: " a.example " }), { website: "a.example" })
  assert.deepEqual(shareCardSettings({ website: " " }), { website: "sorvane.example" })
})

test("a card shows the cover and a code that can be read from it", async () => {
  const coverFile = join(folder, "cover.jpg")
  await run("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", "color=0x3060c0:s=1280x720", "-frames:v", "1", coverFile])
  const output = join(folder, "cards", "share.png")
  // Markup and some 270 characters put both the escaping and the five-line clamp to work.
  const title = `<b>潮汐</b> & ${"为什么一天涨落两次".repeat(30)}`
  const request = { coverFile, title, output, shareUrl: "https://sorvane.example/潮汐" }
  const ahead = shareCardAhead(request)
  ahead.begin()
  ahead.setCover(await readFile(coverFile))
  // The null that this gives comes after the cover and changes nothing, since a promise settles
  // once. Waiting here ensures that the attempt is over before the card is asked for again.
  await ahead.end()
  // Drawn ahead, it needs no browser now: where none can put its profile, none starts.
  const temporary = tmpdir()
  process.env.TMPDIR = join(folder, "nowhere")
  // Put back even on failure, because the next test starts a browser of its own.
  const card = await generateShareCard(request).finally(() => {
    process.env.TMPDIR = temporary
  })
  const picture = await readPng(output)
  assert.deepEqual([picture.width, picture.height], [1200, 675])
  assert.equal(readQr(codeOn(picture)), card.referralUrl)
  const pixel = (x: number, y: number) => [...picture.data.subarray((y * 1200 + x) * 4, (y * 1200 + x) * 4 + 3)]
  // The centre of the cover's column, which spans 492 to 1140 across and 60 to 619 down. JPEG
  // shifts colours slightly, hence the tolerance.
  for (const [i, value] of pixel(816, 340).entries()) assert.ok(Math.abs(value - [48, 96, 192][i]) < 4)
  assert.deepEqual(pixel(70, 563), [201, 246, 90], "the accent rule stands below the code")
})

test("an address that cannot be shared costs only the code; a cover that is no picture costs the card", async () => {
  const coverFile = join(folder, "cover.png")
  await writePng(coverFile, { width: 2, height: 1, data: Uint8Array.of(255, 0, 0, 255, 0, 255, 0, 128) })
  assert.deepEqual([...(await readPng(coverFile)).data], [255, 0, 0, 255, 0, 255, 0, 128])
  const output = join(folder, "plain.png")
  const request = { coverFile, title: "潮汐", output }
  // The address has 18 characters before the filler and gains 10 with its mark, which makes 107
  // bytes, one too many.
  const long = `https://a.example/${"a".repeat(106 - 18 - 10 + 1)}`
  for (const [shareUrl, warning] of [
    [long, "分享地址过长，无法生成二维码"],
    ["https://u:p@a.example", "分享地址不能包含账号凭据"],
  ]) {
    assert.deepEqual(await generateShareCard({ ...request, shareUrl }), { output, referralUrl: "", warning })
  }

  const gif = join(folder, "cover.gif")
  // The type is told from the leading bytes, so a bare GIF signature is enough to be refused.
  await writeFile(gif, "GIF89a")
  await assert.rejects(generateShareCard({ ...request, coverFile: gif }), { message: "分享卡封面只支持 PNG 或 JPEG" })
  await assert.rejects(generateShareCard({ ...request, title: " " }), { message: "分享卡需要封面、标题和输出路径" })
})
