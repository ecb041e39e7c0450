import { readHead } from "../media-kinds.ts"

const FORMATS = new Map([
  ["\0\x01\0\0", "ttf"],
  ["OTTO", "otf"],
  ["wOF2", "woff2"],
])

/** By its first four bytes; none for whatever is no font. */
export async function fontFormat(file: string): Promise<string | undefined> {
  return FORMATS.get((await readHead(file)).toString("latin1", 0, 4).padEnd(4, "\0"))
}
