// Every text in sources that may be the name of a class. Tailwind knows its own, and passes over the rest.
import { readFileSync } from "node:fs"

/** What stands in brackets may hold quotes, as in `content-['→']`, but no blanks. */
const IN_BRACKETS =
  /[\w!@*:/.\-[\]]*(?:\[[^\s\]]+\]|\([\w-]+:?--[\w-]+\)|\(--[\w-]+\))[\w:/.!-]*(?:\[[^\s\]]+\])?[\w!]*/g

export function classNamesIn(files: Iterable<string>): string[] {
  const found = new Set<string>()
  for (const file of files) {
    const text = readFileSync(file, "utf8")
    // The colon is that of a record such as { flex: isWide }.
    for (const word of text.split(/:?[\s"'`<>{}=;,]+/)) if (/^[a-z\d!@*-]/.test(word)) found.add(word)
    for (const [word] of text.matchAll(IN_BRACKETS)) found.add(word)
  }
  return [...found]
}
