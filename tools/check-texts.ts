// Names every text that the pages ask for by a written key and the Chinese source lacks, and every English text whose
// placeholders the source doesn't have. Keys that are put together while the page runs cannot be seen here.
import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { appDir } from "../service/base/disk/paths.ts"
import manifest from "../web/locales/index.json" with { type: "json" }

type Texts = Map<string, unknown>

const KEY = `(?:${manifest.namespaces.join("|")})\\.[\\w.-]+`
/** The stable names of controls are written like keys. */
const CONTROL_NAME = /(data-zr["']?\s*[=,:]\s*|\.zr\s*=+\s*|\bzr:\s*)["'][^"']*["']/g
const FILE_NAME = /\.(json|js|ts|html|css)$/

export function main(): number {
  const web = join(appDir(), "web")
  const [source, english] = [manifest.source, manifest.fallback].map(locale => textsOf(web, locale))
  const findings = [...missingKeys(web, source), ...strayPlaceholders(source, english)]
  for (const finding of findings) console.error(finding)
  return findings.length ? 1 : 0
}

function textsOf(web: string, locale: string): Texts {
  const entries = manifest.namespaces.flatMap(namespace => {
    const dictionary = JSON.parse(readFileSync(join(web, "locales", locale, `${namespace}.json`), "utf8"))
    return Object.entries(dictionary).map(([name, text]) => [`${namespace}.${name}`, text] as const)
  })
  return new Map(entries)
}

function missingKeys(web: string, source: Texts): string[] {
  const files = readdirSync(web, { recursive: true, encoding: "utf8" })
  return files
    .filter(file => /\.(ts|html)$/.test(file) && !/\.(test|fixture)\.ts$/.test(file))
    .flatMap(file =>
      readFileSync(join(web, file), "utf8")
        .split("\n")
        .flatMap((line, at) => keysIn(line).map(key => ({ key, place: `web/${file}:${at + 1}` }))),
    )
    .filter(({ key }) => !source.has(key))
    .map(({ key, place }) => `${place}: no text for ${key} in ${manifest.source}`)
}

function keysIn(line: string): string[] {
  const written = line.replace(CONTROL_NAME, "").matchAll(new RegExp(`(?<=["':;])${KEY}(?=["';])`, "g"))
  return [...written].map(([key]) => key).filter(key => !FILE_NAME.test(key))
}

function strayPlaceholders(source: Texts, english: Texts): string[] {
  const placeholders = (text: unknown): string[] => JSON.stringify(text).match(/\{\w+\}/g) ?? []
  return [...english].flatMap(([key, text]) => {
    if (!source.has(key)) return [`${key}: in ${manifest.fallback} only`]
    const stray = placeholders(text).filter(name => !placeholders(source.get(key)).includes(name))
    return [...new Set(stray)].map(name => `${key}: ${name} stands in ${manifest.fallback} only`)
  })
}
