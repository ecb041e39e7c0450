// A speech command may be a line for a shell. The sentences come with the film, whoever made that, and a shell would run
// what they say: there they stand as variables, which it never reads as code.

const SHELL = /(^|[/\\])(ba|da|k|z)?sh(\.exe)?$/

export const isShellLine = ([program, ...args]: string[], part: number) =>
  SHELL.test(program) && /^-[a-z]*c$/.test(args[part - 2] ?? "")

/** `variables` has their names by the words in braces that they stand for. */
export const withVariables = (line: string, variables: Record<string, string>) =>
  line.replace(/\{(\w+)\}/g, (given, word: string, at: number) => {
    if (!Object.hasOwn(variables, word)) return given
    const value = `\${${variables[word]}}`
    const quote = openQuote(line.slice(0, at))
    if (quote === '"') return value
    return quote ? `'"${value}"'` : `"${value}"`
  })

function openQuote(line: string): string {
  let open = ""
  for (const [character] of line.matchAll(/\\.|["']/gs)) {
    // Between single quotes a backslash is one, and may stand before the last of them.
    const mark = open === "'" ? character.slice(-1) : character
    if (open ? mark === open : mark === "'" || mark === '"') open = open ? "" : mark
  }
  return open
}
