// Text files as people have them. Few say how they are encoded, so that is told by what comes out.
import { readFile } from "node:fs/promises"

/** Two bytes a character, the first of which lies in these rows when it is an everyday one. The first of equals wins. */
const PAIRED = [
  { encoding: "euc-kr", rows: [0xa1, 0xa3, 0xb0, 0xc8], second: 0xa1 },
  { encoding: "gb18030", rows: [0xa1, 0xa3, 0xb0, 0xd7], second: 0xa1 },
  { encoding: "big5", rows: [0xa1, 0xa3, 0xa4, 0xc6], second: 0x40 },
  { encoding: "shift_jis", rows: [0x81, 0x83, 0x88, 0x97], second: 0x40 },
]
const MOSTLY = 0.8
/** One byte a character: the letters that are frequent beside the plain ones. */
const SINGLE = {
  "windows-1252": "éèàùçêâîôûëïüäößñáíóúãõåøæœÉÀÜÄÖ¿£",
  "windows-1251": "оеаинтсрвлкмдпуяыьгзбчйхжшюцщэфОАИНТСПВ",
  "windows-1250": "ąćęłńóśźżĄĆŁŚŻěščřžýáíéúůďťňőűäöü",
  "windows-1253": "αοιετσνηυρπκμλςάέίόήώγδθχωβφξΑΤΗΟΕΣΠΚΜ",
  "koi8-r": "оеаинтсрвлкмдпуяыьгзбчйхжшюцщэфОАИНТСПВ",
  // Without those that Windows has for its quotation marks.
  macintosh: "éèàçêöäüß’“”",
}
/** Some versions of Node.js leave this row of it as it is. */
const WINDOWS_SIGNS = "€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ"
const SAMPLE_BYTES = 64 * 1024
/** A damaged file is still what most of it is. */
const MAX_DAMAGE = 0.1

export const readTextFile = async (file: string): Promise<string> => decodeText(await readFile(file))

export function decodeText(bytes: Uint8Array): string {
  const wide = wideEncoding(bytes)
  if (wide) return new TextDecoder(wide).decode(bytes)
  const text = new TextDecoder().decode(bytes)
  if (shareOf(text, "\ufffd") < MAX_DAMAGE) return text
  return decodeAs(declaredEncoding(bytes) ?? pairedEncoding(bytes) ?? singleEncoding(bytes), bytes)
}

function decodeAs(encoding: string, bytes: Uint8Array): string {
  const text = new TextDecoder(encoding).decode(bytes)
  if (encoding !== "windows-1252") return text
  return text.replace(/[\x80-\x9f]/g, sign => WINDOWS_SIGNS[sign.charCodeAt(0) - 0x80])
}

/** By its mark, or by the zeros that Latin letters have as their other half. */
function wideEncoding(bytes: Uint8Array): string | undefined {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return "utf-16le"
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return "utf-16be"
  const sample = bytes.subarray(0, 1024)
  const zeros = [0, 0]
  for (const [at, byte] of sample.entries()) if (!byte) zeros[at % 2]++
  const half = sample.length / 2
  if (zeros[1] > half / 2 && zeros[0] < half / 20) return "utf-16le"
  return zeros[0] > half / 2 && zeros[1] < half / 20 ? "utf-16be" : undefined
}

/** Of a page. */
function declaredEncoding(bytes: Uint8Array): string | undefined {
  const head = Buffer.from(bytes.subarray(0, 4096)).toString("latin1")
  const label = /<(?:meta|\?xml)\b[^>]*?(?:charset|encoding)\s*=\s*["']?\s*([\w.:-]+)/i.exec(head)?.[1]
  try {
    const { encoding } = new TextDecoder(label)
    return encoding.startsWith("utf-") ? undefined : encoding
  } catch {
    return undefined
  }
}

function pairedEncoding(bytes: Uint8Array): string | undefined {
  const sample = bytes.subarray(0, SAMPLE_BYTES)
  const shares = PAIRED.map(({ rows: [signs, signsEnd, letters, lettersEnd], second }) => {
    let [everyday, all] = [0, 0]
    let isInWord = false
    for (let at = 0; at + 1 < sample.length; at++) {
      const first = sample[at]
      const wasInWord = isInWord
      isInWord = first >= 0x61 && first <= 0x7a
      if (first < 0x80) continue
      all++
      // A Latin word goes on with an accent or an apostrophe.
      if (wasInWord || sample[at + 1] < second) continue
      at++
      if ((first >= signs && first <= signsEnd) || (first >= letters && first <= lettersEnd)) everyday++
    }
    return everyday / Math.max(1, all)
  })
  const best = Math.max(...shares)
  return best >= MOSTLY ? PAIRED[shares.indexOf(best)].encoding : undefined
}

function singleEncoding(bytes: Uint8Array): string {
  const sample = bytes.subarray(0, SAMPLE_BYTES)
  const shares = Object.entries(SINGLE).map(([encoding, letters]) => ({
    encoding,
    share: shareOf(decodeAs(encoding, sample), letters),
  }))
  return shares.reduce((best, one) => (one.share > best.share ? one : best)).encoding
}

/** Among all that is not ASCII. */
function shareOf(text: string, characters: string): number {
  const wanted = new Set(characters)
  const others = text.match(/[^\0-\x7f]/gu) ?? []
  return others.filter(character => wanted.has(character)).length / Math.max(1, others.length)
}
