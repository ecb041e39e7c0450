// Names every text that the pages ask for by a written key and the Chinese source lacks, and every place where a
// language departs from the source. Keys that are put together while the page runs cannot be seen here.
import { existsSync, readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { appDir } from "../../service/base/disk/paths.ts"
import manifest from "../../web/locales/index.json" with { type: "json" }

type Text = string | Record<string, string>
export type Texts = Map<string, Text>

/**
 * A namespace, a dot, then letters, digits, underscores, dots or hyphens. It stays a string
 * because keysIn sets it between the characters that must surround a key.
 */
const KEY = `(?:${manifest.namespaces.join("|")})\\.[\\w.-]+`
/** The stable names of controls are written like keys. */
const CONTROL_NAME = /(data-zr["']?\s*[=,:]\s*|\.zr\s*=+\s*|\bzr:\s*)["'][^"']*["']/g
/**
 * A quoted file name whose stem is a namespace has the same shape as a key, so keysIn drops
 * whatever ends like this.
 */
const FILE_NAME = /\.(json|js|ts|html|css)$/
/** A language that has not been written yet would bury every other finding. */
const SHOWN_PER_LANGUAGE = 20

export function main(): number {
  const web = join(appDir(), "web")
  const [source, english] = [manifest.source, manifest.fallback].map(locale => textsOf(web, locale))
  const findings = missingKeys(web, source)
  for (const { code } of manifest.locales) {
    const found = departures(code, textsOf(web, code), source, english)
    // With 23 departures in a language, 20 are printed and one more line says "and 3 more". That
    // line is a finding too, but the result is 1 either way.
    findings.push(...found.slice(0, SHOWN_PER_LANGUAGE).map(finding => `${code}: ${finding}`))
    if (found.length > SHOWN_PER_LANGUAGE) findings.push(`${code}: and ${found.length - SHOWN_PER_LANGUAGE} more`)
  }
  for (const finding of findings) console.error(finding)
  return findings.length ? 1 : 0
}

/**
 * A namespace without a file counts as empty, so its source texts are reported as missing instead
 * of stopping the run. Only the top level of a file becomes keys; an object below it is one text
 * with its plural forms.
 */
function textsOf(web: string, locale: string): Texts {
  const entries = manifest.namespaces.flatMap(namespace => {
    const file = join(web, "locales", locale, `${namespace}.json`)
    const dictionary: Record<string, Text> = existsSync(file) ? JSON.parse(readFileSync(file, "utf8")) : {}
    return Object.entries(dictionary).map(([name, text]) => [`${namespace}.${name}`, text] as const)
  })
  return new Map(entries)
}

/**
 * Paths come back relative to web, and the index of a line starts at 0, hence the added 1 in the
 * reported place.
 */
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
  // The marks around a key are looked at but not consumed, so "title:ns.a;label:ns.b" yields both
  // keys when ns is a namespace. Control names are cut out first, because they would otherwise
  // match as keys. A key in backticks is not matched.
  const written = line.replace(CONTROL_NAME, "").matchAll(new RegExp(`(?<=["':;])${KEY}(?=["';])`, "g"))
  return [...written].map(([key]) => key).filter(key => !FILE_NAME.test(key))
}

/** Chinese counts without changing a word, so it is the English text that tells which texts need plural forms. */
export function departures(locale: string, texts: Texts, source: Texts, english: Texts): string[] {
  // The plural categories that the locale's counting rules use: "one" and "other" for English,
  // only "other" for Chinese.
  const categories = new Intl.PluralRules(locale).resolvedOptions().pluralCategories
  const surplus = [...texts.keys()].filter(key => !source.has(key)).map(key => `${key} is not in ${manifest.source}`)
  const faults = [...source].flatMap(([key, original]) => {
    const text = texts.get(key)
    // An empty string counts as missing too, and no further fault is reported for that key.
    if (!text) return [`${key} is missing`]
    // If English has forms for a key, a plain string is enough only where the language has the
    // single category "other". A language that also has "one" is told that it lacks it.
    const counted = typeof english.get(key) === "object"
    return [...pluralFaults(text, categories, counted), ...parameterFaults(text, original)].map(one => `${key} ${one}`)
  })
  return [...surplus, ...faults]
}

function pluralFaults(text: Text, categories: string[], counted: boolean): string[] {
  if (typeof text === "string" && !counted) return []
  const forms = typeof text === "string" ? { other: text } : text
  const unused = Object.keys(forms).filter(category => !categories.includes(category))
  return [
    ...categories.filter(category => !forms[category]).map(category => `lacks the plural form "${category}"`),
    ...unused.map(category => `has the plural form "${category}", which the language never uses`),
  ]
}

const formsOf = (text: Text) => (typeof text === "string" ? [text] : Object.values(text))
/**
 * Repeats and order do not matter: "{b} {a} {b}" becomes "{a} {b}". Without a match the set is
 * empty, and the words "no parameters" serve both the comparison and the message.
 */
const parametersOf = (form: string) => [...new Set(form.match(/\{\w+\}/g))].sort().join(" ") || "no parameters"

function parameterFaults(text: Text, original: Text): string[] {
  // The source's forms are joined, so the wanted set is the union of their parameters, and each
  // form of the translation must carry all of it.
  const wanted = parametersOf(formsOf(original).join())
  // Empty forms are left out because pluralFaults already names them. The set reports a departure
  // shared by several forms once.
  const given = new Set(formsOf(text).filter(Boolean).map(parametersOf))
  return [...given].filter(one => one !== wanted).map(one => `has ${one} where the source has ${wanted}`)
}
