// Pages and their files are older than UTF-8, or were saved by an editor that has its own idea.
import { isUtf8 } from "node:buffer"
import { readFile } from "node:fs/promises"

/** What browsers take for pages that say nothing and hold no UTF-8. */
const USUAL = "windows-1252"

const MARKS: [charset: string, ...mark: number[]][] = [
  ["utf-8", 0xef, 0xbb, 0xbf],
  ["utf-16be", 0xfe, 0xff],
  ["utf-16le", 0xff, 0xfe],
]
const DECLARATIONS: [kind: RegExp, declaration: RegExp][] = [
  [/\.css$/i, /^@charset "([^"]+)";/i],
  [/\.html?$/i, /<meta\b[^>]*?\bcharset\s*=\s*["']?\s*([^\s"'/>;]+)/i],
]
const DECLARED_WITHIN = 4096

/** `ofPage` is for scripts and styles that say nothing themselves: they are read as the page that loads them. */
function charsetOf(name: string, bytes: Buffer, ofPage = USUAL): string {
  const mark = MARKS.find(([, ...mark]) => mark.every((byte, at) => bytes[at] === byte))
  if (mark) return mark[0]
  const start = bytes.toString("latin1", 0, DECLARED_WITHIN).replace(/<!--[\s\S]*?-->/g, "")
  const declared = DECLARATIONS.find(([kind]) => kind.test(name))?.[1].exec(start)?.[1]
  // Whoever could read this declaration was not reading UTF-16.
  if (declared && isKnown(declared) && !/^utf-?16/i.test(declared)) return declared
  return isUtf8(bytes) ? "utf-8" : ofPage
}

function isKnown(name: string): boolean {
  try {
    return Boolean(new TextDecoder(name))
  } catch {
    return false
  }
}

export const charsetOfPage = async (file: string) => charsetOf(file, await readFile(file))

/** Without the byte order mark: to the parser it would be text, and everything after it the body. */
export async function readText(file: string, ofPage?: string): Promise<string> {
  const bytes = await readFile(file)
  // In one piece, Node would take windows-1252 for Latin-1 and lose its quotation marks.
  return new TextDecoder(charsetOf(file, bytes, ofPage)).decode(bytes, { stream: true })
}
