// The addresses that style sheets and scripts name. Scripts are parsed, never run.
import { posix } from "node:path"
import { sha256 } from "../../base/disk/digest.ts"
import { parseTsx, type TsxNode, walkTsx } from "../../scenes/code/tsx-tree.ts"

export { bundledHtmlLibrary, libraryForUrl } from "./reading/libraries.ts"

/** `start` and `end` enclose the literal's text without its quotes. */
export type ScriptReference = { url: string; start: number; end: number }
type ScriptReading = { references: ScriptReference[]; texts: string[] }

const hasScheme = (value: string) => /^(?:[a-z][a-z\d+.-]*:|\/\/)/i.test(value)

export function isExternalUrl(value: string): boolean {
  const address = value.trim()
  return hasScheme(address) && !/^(?:data|blob):/i.test(address)
}

/** The file of the project that an address in `from` names; null when it names none. */
export function projectPathOf(address: string, from: string): string | null {
  const [written] = address.split(/[?#]/)
  if (!written || hasScheme(written)) return null
  try {
    const path = decodeURIComponent(written)
    const joined = posix.join(path.startsWith("/") ? "." : posix.dirname(from), path)
    return joined === ".." || joined.startsWith("../") ? null : joined
  } catch {
    return null
  }
}

/** Of a match's groups only the one that holds the address is set. */
const CSS_ADDRESS = /url\(\s*(?:"([^"\n]*)"|'([^'\n]*)'|([^\s)]+))\s*\)|@import\s*(?:"([^"\n]*)"|'([^'\n]*)')/gi

export const withoutCssComments = (css: string) => css.replace(/\/\*[\s\S]*?(?:\*\/|$)/g, "")

export const cssAddresses = (css: string) =>
  [...css.matchAll(CSS_ADDRESS)].map(match => {
    const url = match.slice(1).join("").trim()
    const start = match.index + match[0].indexOf(url)
    return { url, start, end: start + url.length }
  })

export const cssReferences = (css: string): string[] => cssAddresses(withoutCssComments(css)).map(({ url }) => url)

export function jsReferences(code: string, _file?: string): ScriptReference[] {
  // Most of a project's script text is minified libraries that import nothing.
  return /\b(?:import|export)\b/.test(code) ? readScript(code).references.map(reference => ({ ...reference })) : []
}

/** Every plain text in a script: any of them may be the name of a file that it loads. */
export const jsTexts = (code: string): readonly string[] => readScript(code).texts

/** A page that is being watched has its scripts looked at every second. */
const readings = new Map<string, ScriptReading>()
const MAX_READINGS = 200
const MAX_PATH_LENGTH = 1024

function readScript(code: string): ScriptReading {
  const key = sha256(code)
  const known = readings.get(key)
  if (known) return known
  const reading: ScriptReading = { references: [], texts: [] }
  walkTsx(parseTsx(code, "js").program, node => {
    const text = plainText(node)
    if (text && text.length <= MAX_PATH_LENGTH) reading.texts.push(text)
    const module = moduleOf(node)
    const url = module && plainText(module)
    if (module && url) reading.references.push({ url, start: module.start + 1, end: module.end - 1 })
  })
  if (readings.size >= MAX_READINGS) readings.clear()
  readings.set(key, reading)
  return reading
}

function plainText(node: TsxNode): string | undefined {
  if (node.type === "Literal" && typeof node.value === "string") return node.value
  return node.type === "TemplateLiteral" && !node.expressions.length ? node.quasis[0].value.cooked : undefined
}

const WITH_SOURCE = ["ImportDeclaration", "ExportNamedDeclaration", "ExportAllDeclaration", "ImportExpression"]

function moduleOf(node: TsxNode): TsxNode | undefined {
  if (WITH_SOURCE.includes(node.type)) return node.source ?? undefined
  if (node.type !== "NewExpression" || node.callee.name !== "URL") return undefined
  const [address, base] = node.arguments
  const isOwnAddress = base?.object?.meta?.name === "import" && !base.computed && base.property.name === "url"
  return isOwnAddress ? address : undefined
}
