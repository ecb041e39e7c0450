// The lines of a scene module between `// pictures` and `// end of pictures`.
import type { Table } from "./source.ts"

/** The stamp tells which marks a picture was drawn from, so the modules are the only record that is needed. */
export type Painted = { name: string; stamp: string; webp: string }

const BLOCK = /^(\/\/ pictures\r?\n)[\s\S]*?^(?=\/\/ end of pictures\r?$)/m
const ENTRY = /^ {2}"(.+?)": \/\* (\w+) \*\/ "(data:[^"]+)",\r?$/gm

export const hasBlock = (text: string) => BLOCK.test(text)

export const paintedIn = (text: string): Painted[] =>
  Array.from(text.matchAll(ENTRY), ([, name, stamp, webp]) => ({ name, stamp, webp }))

export function withBlock(text: string, pictures: Painted[] | undefined, tables: Record<string, Table> = {}): string {
  const media = pictures?.map(({ name, stamp, webp }) => `  "${name}": /* ${stamp} */ "${webp}",\n`).join("")
  const constants = [
    ...(media === undefined ? [] : [`MEDIA: Record<string, string> = {\n${media}}`]),
    ...Object.entries(tables).map(([name, { type, value }]) => `${name}: ${type} = ${JSON.stringify(value)}`),
  ]
  const lines = constants.map(constant => `// biome-ignore format: written by npm run paint\nconst ${constant}\n`)
  return text.replace(BLOCK, (_, opening) => opening + lines.join(""))
}
