// Style sheets that bring in Tailwind, compiled as its own build would. The project's configuration and plugins are code,
// and are never run: what only they can tell is left out, and a warning names it.
import { readdirSync, readFileSync } from "node:fs"
import { createRequire } from "node:module"
import { dirname, join, relative, sep } from "node:path"
import { isRecord } from "../../../../contracts/values.ts"
import { messageOf } from "../../../base/common.ts"
import type { SceneCodeDiagnostic } from "../../../scenes/code/scene-code.ts"
import { finding } from "../inspect/inspection-findings.ts"
import { foldersUp, isReadable, isRegularFile, realPath, slashed } from "../project-files.ts"
import { filesIn } from "../remotion-inspect.ts"
import { isBareSpecifier, isMissingFile, readManifest, relativeFile } from "../remotion-resolve.ts"
import { classNamesIn } from "./class-names.ts"
import type { Packing } from "./pack-plugin.ts"
import { leftOut } from "./pack-styles.ts"

const BRINGS_TAILWIND = /@tailwind\s|@reference\s|@import\s+["']tailwindcss\b/
const OLD_LINE =
  /@tailwind\s+\w+\s*;?|@import\s+["']tailwindcss\/(?:base|components|utilities|variants|screens)["']\s*;?/g
/** For a sheet that only applies classes: nothing else comes with them. */
const REFERENCE = `@reference "tailwindcss";`
const OLD_CONFIGURATION = /^tailwind\.config\.[cm]?[jt]s$/

/** Tailwind's own sheets are the host's. */
const OWN_SHEET = /^tailwindcss(?:\/(theme|preflight|utilities|index)(?:\.css)?)?$/

/** Behind a generic family, Chromium on Linux takes the blanks between words from them. Emoji are found without. */
const EMOJI_FONTS = /,\s*["'](?:Apple Color Emoji|Segoe UI Emoji|Segoe UI Symbol|Noto Color Emoji)["']/g

/** What version 3 drew otherwise under the same names. */
const OLD_LOOKS = `@theme {
  --shadow-sm: 0 1px 2px 0 rgb(0 0 0 / 0.05); --radius-sm: 0.125rem; --blur-sm: 4px;
}
@layer base { *, ::before, ::after, ::backdrop, ::file-selector-button { border-color: var(--color-gray-200, currentcolor) } }
${["bg", "text", "border"].map(opacityUtility).join("\n")}`

/** As in `bg-black bg-opacity-50`, which version 4 writes `bg-black/50`. */
function opacityUtility(part: string): string {
  return `@property --old-${part}-opacity { syntax: "*"; inherits: false }
@utility ${part}-opacity-* { --old-${part}-opacity: calc(--value(integer) * 1%) }`
}

const COLOUR_PARTS: Record<string, string> = { "background-color": "bg", color: "text", "border-color": "border" }

function withOldOpacities(css: string): string {
  if (!/--old-\w+-opacity: calc/.test(css)) return css
  return css.replace(/([\w-]+): (var\(--color-[\w-]+\));/g, (declaration, property, colour) => {
    const part = COLOUR_PARTS[property]
    const opacity = `var(--old-${part}-opacity, 100%)`
    return part ? `${property}: color-mix(in srgb, ${colour} ${opacity}, transparent);` : declaration
  })
}

/** Also a sheet that only applies its classes. */
export const needsTailwind = (css: string) => /@apply\s/.test(css) || BRINGS_TAILWIND.test(css)

const withoutComments = (css: string) => css.replace(/\/\*[\s\S]*?\*\//g, "")

const MOST_REPAIRS = 200

type Sheet = { path: string; base: string; content: string }

/** The sheet as plain CSS. `onRead` is told of every other file of the project that went into it. */
export async function compileTailwind(file: string, text: string, packing: Packing, onRead: (file: string) => void) {
  const { root } = packing
  const warn = (found: SceneCodeDiagnostic) => {
    if (!packing.warnings.some(({ message }) => message === found.message)) packing.warnings.push(found)
  }
  const place = { severity: "warning", file: slashed(root, file) }
  const leaveOut = (what: string) => {
    const message = `已略过 ${what}：工程的 Tailwind 配置和插件不会运行`
    const hint = "把用到的颜色、尺寸写进样式表的 @theme，画面里就会有它们。"
    const messageEn = `${what} was left out: the project's Tailwind configuration and plugins are not run.`
    const hintEn = "Colours and sizes that stand in a style sheet's @theme are there."
    warn(finding("EXTERNAL_STYLE_CONFIG_SKIPPED", message, hint, { ...place, messageEn, hintEn }))
  }

  const source = withoutComments(text)
  const modern = (css: string) => {
    if (css.search(OLD_LINE) < 0) return css
    for (const name of readdirSync(root)) if (OLD_CONFIGURATION.test(name)) leaveOut(name)
    return `@import "tailwindcss";\n${OLD_LOOKS}\n${modernized(css)}`
  }
  let entry = modern(source)

  const { compile } = await import("tailwindcss")
  const repairs: ((css: string) => string)[] = []
  const repaired = (css: string) => repairs.reduce((result, repair) => repair(result), css)
  const everything: string[] = []
  const loadStylesheet = async (id: string, base: string): Promise<Sheet> => {
    const own = OWN_SHEET.exec(id)
    const path = own ? ownSheet(own[1]) : sheetFile(id, base, packing)
    if (!path) {
      warn(leftOut(id, place.file))
      return { path: join(base, id), base, content: "" }
    }
    if (!own) onRead(path)
    const text = readFileSync(path, "utf8")
    const content = own ? text.replace(EMOJI_FONTS, "") : modern(movedTo(file, path, text))
    everything.push(content)
    return { path, base: dirname(path), content: repaired(content) }
  }
  const loadModule = async (id: string, base: string, kind: "plugin" | "config") => {
    leaveOut(`@${kind} "${id}"`)
    return { path: id, base, module: kind === "plugin" ? () => {} : {} }
  }

  // Each round finds one thing more that can't be resolved.
  for (;;) {
    everything.splice(0, Infinity, entry)
    try {
      const sheet = await compile(repaired(entry), { base: dirname(file), from: file, loadStylesheet, loadModule })
      const css = sheet.build(classNamesIn(sourcesOf(packing, sheet.sources)))
      return withImportsFirst(withOldOpacities(css))
    } catch (error) {
      const message = messageOf(error)
      if (message.includes("missing `@reference`") && !entry.startsWith(REFERENCE)) {
        entry = `${REFERENCE}\n${entry}`
        continue
      }
      const repair = repairFor(message, everything.join("\n"), leaveOut)
      if (
        !repair ||
        repairs.length === MOST_REPAIRS ||
        everything.every(css => repair(repaired(css)) === repaired(css))
      )
        throw error
      repairs.push(repair)
    }
  }
}

/** Old directives that have a new name. */
const modernized = (css: string) =>
  css.replace(OLD_LINE, "").replace(/@screen\s+([\w-]+)/g, "@media (width >= theme(--breakpoint-$1))")

type Repair = (css: string) => string

function repairFor(message: string, css: string, leaveOut: (what: string) => void): Repair | undefined {
  const unknown = /Cannot apply [^`]*`([^`]+)`/.exec(message)?.[1]
  if (unknown) {
    // A class of the sheet's own could be applied like any other.
    const own = ownRule(css, unknown)
    if (own === undefined) leaveOut(`@apply ${unknown}`)
    return text => text.replace(/@apply\s+([^;{}]+);?/g, line => withoutClass(line, unknown, own))
  }
  const path = /theme function: `[\w-]*theme\(([^`]*)\)`/.exec(message)?.[1]
  if (!path) return undefined
  leaveOut(`theme(${path})`)
  const bare = (code: string) => code.replace(/["'\s]/g, "")
  const isMeant = (declaration: string) => bare(declaration).includes(`theme(${bare(path)}`)
  return text => text.replace(/[\w-]+\s*:[^;{}]*theme\([^;{}]*;?/g, found => (isMeant(found) ? "" : found))
}

function ownRule(css: string, name: string): string | undefined {
  const selector = name.replace(/[^\w-]/g, "\\$&")
  const body = new RegExp(`(?:^|[\\s};])\\.${selector}\\s*\\{([^{}]*)\\}`).exec(css)?.[1]
  return body?.split(/[\s;]/).includes(name) ? undefined : body
}

function withoutClass(line: string, name: string, instead = ""): string {
  const names = line
    .replace(/^@apply\s+|;$/g, "")
    .split(/\s+/)
    .filter(Boolean)
  if (!names.includes(name)) return line
  const rest = names.filter(each => each !== name && each !== "!important")
  const isImportant = names.includes("!important") ? " !important" : ""
  return `${rest.length ? `@apply ${rest.join(" ")}${isImportant};` : ""}${instead && `${instead};`}`
}

const ownSheet = (name = "index") => createRequire(import.meta.url).resolve(`tailwindcss/${name}.css`)

/** The text becomes part of the sheet that imports it, from where its addresses must lead to the same files. */
function movedTo(file: string, from: string, text: string): string {
  const way = relative(dirname(file), dirname(from)).split(sep).join("/")
  const relativeAddress = /url\(\s*(["']?)(?![a-z][a-z0-9+.-]*:|[/#"'])/gi
  return withoutComments(text).replace(relativeAddress, (_, quote) => `url(${quote}${way && `${way}/`}`)
}

/** All others lie where the project may read. */
function sheetFile(id: string, base: string, packing: Packing): string | undefined {
  const importer = join(base, "sheet.css")
  try {
    return (
      packing.resolver.alias(id, importer) ?? packageSheet(id, base, packing) ?? relativeFile(packing, importer, id)
    )
  } catch (error) {
    if (!isBareSpecifier(id) || !isMissingFile(error)) throw error
  }
}

function packageSheet(id: string, base: string, packing: Packing): string | undefined {
  if (!isBareSpecifier(id)) return undefined
  const [name, ...inner] = id.match(/^(?:@[^/]+\/)?[^/]+|[^/]+/g) ?? []
  for (const above of foldersUp(base)) {
    const folder = join(above, "node_modules", name ?? "")
    const manifest = readManifest(join(folder, "package.json"))
    if (!manifest) continue
    const listed = isRecord(manifest.exports)
      ? manifest.exports[inner.length ? `./${inner.join("/")}` : "."]
      : undefined
    const named = isRecord(listed) ? listed.style : (listed ?? (inner.length ? inner.join("/") : manifest.style))
    const path = join(folder, String(named))
    if (!isRegularFile(path) || !path.endsWith(".css")) return undefined
    const file = realPath(path)
    return isReadable(packing, file) ? file : undefined
  }
}

type SourcePattern = { base: string; pattern: string; negated: boolean }

/** The sources that were inspected, and those that the sheet names besides. */
function sourcesOf(packing: Packing, patterns: SourcePattern[]): Set<string> {
  const named = patterns.flatMap(({ base, pattern, negated }) => {
    const folder = join(base, pattern.replace(/\/?[^/]*\*.*$/, ""))
    return !negated && isReadable(packing, folder) ? filesAt(folder) : []
  })
  return new Set([...packing.sources, ...named].filter(file => isReadable(packing, file)))
}

function filesAt(path: string): string[] {
  if (isRegularFile(path)) return [realPath(path)]
  try {
    return filesIn(path)
  } catch {
    return [] // as for Tailwind, a pattern that finds nothing is no fault
  }
}

/** Browsers pass over an `@import` that follows a rule. */
function withImportsFirst(css: string): string {
  const imports: string[] = []
  const rest = css.replace(/@import\s+(?:url\([^)]*\)|"[^"]*"|'[^']*')[^;]*;/g, line => {
    imports.push(line)
    return ""
  })
  return [...imports, rest].join("\n")
}
