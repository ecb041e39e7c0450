// Makes the copy of a project that is served: every page loads the clock first and holds no inline script.
import { createHash } from "node:crypto"
import { mkdir, readdir, realpath, rm, writeFile } from "node:fs/promises"
import { join, posix } from "node:path"
import { defaultTreeAdapter, html } from "parse5"
import type { HtmlInspectionReport, HtmlLibraryMapping } from "../../../contracts/work/html-report.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { isPathInside } from "../../base/disk/mcp-paths.ts"
import { CLOCK_PATH } from "./html-clock.ts"
import { inspectHtmlProject } from "./html-project.ts"
import { charsetOfPage, readText } from "./reading/charset.ts"
import { addressesBehind, type ImportMap, importMapsIn, isImportMap } from "./reading/import-map.ts"
import { htmlProjectFiles } from "./reading/inventory.ts"
import { bundledHtmlLibrary, withScheme } from "./reading/libraries.ts"
import {
  attributeOf,
  dropAttributes,
  elementsOf,
  isInlineScript,
  isPage,
  isScript,
  isStyleSheet,
  type Page,
  type PageElement,
  pageText,
  parsePage,
  setText,
  textOf,
} from "./reading/markup.ts"
import { fromRoot, isRootRelative, relativeUrl, rewriteCss, rewriteJs, rewritePage } from "./serving/addresses.ts"
import { copyOriginal, refuseInsideProject } from "./serving/copies.ts"
import { copyLibrary } from "./serving/shipped-libraries.ts"

export const INLINE_PREFIX = "__zr-html-inline-"

type PreparedHtml = {
  entry: string
  root: string
  output: string
  report: HtmlInspectionReport
  clockPath: string
  /** The files that were made of inline scripts. */
  scripts: string[]
  /** The digests of the import maps, which work only in a page. */
  importMaps: string[]
  files: string[]
}

type Preparation = {
  source: string
  output: string
  clockSrc?: string
  /** The page that a folder begins with, when that is not for the folder to say. */
  page?: string
  /** The source is a copy of ours that nobody writes: files that are served as they are need no room of their own. */
  isKeptCopy?: boolean
}

/** A failure leaves the output half written. */
export async function prepareHtmlProject(given: Preparation): Promise<PreparedHtml> {
  const { source, output, clockSrc, page: chosen, isKeptCopy } = given
  if (typeof output !== "string" || !output.trim()) throw new Error("HTML output directory is required")
  const project = await htmlProjectFiles(source, chosen)
  const root = await emptyFolder(output, project.root)
  const report = await inspectHtmlProject(source, chosen)
  await copyOriginal(project, root, ({ path }) => (isKeptCopy ? path : undefined))

  const { entry } = project
  const available = report.hyperframes?.compositions.filter(({ status }) => status === "available")
  const children = new Set(available?.map(({ resolved }) => resolved))
  const files = new Set(project.files.map(({ relative }) => relative))
  const scripts: string[] = []
  const importMaps: string[] = []
  const charset = await charsetOfPage(join(root, entry))
  const maps = importMapsIn(parsePage(await readText(join(root, entry))))

  for (const { relative: file } of project.files) {
    if (!isPage(file) && !isStyleSheet(file) && !isScript(file)) continue
    const { text, page, libraries } = rewritten(await readText(join(root, file), charset), file, { entry, maps })
    for (const library of libraries) await copyLibrary(library, root, files)
    if (page) importMaps.push(...elementsOf(page).filter(isImportMap).map(digestOf))
    // The runtime mounts a child, scripts and all, into the page that has the clock.
    if (page && (file === entry || !children.has(file))) {
      const scriptPrefix = `${INLINE_PREFIX}${sha256(file).slice(0, 12)}-`
      for (const [name, code] of isolate(page, clockSrc ?? relativeUrl(file, CLOCK_PATH), scriptPrefix)) {
        const script = posix.join(posix.dirname(file), name)
        if (files.has(script)) throw new Error(`HTML generated script collides with source file: ${script}`)
        await writeFile(join(root, script), code)
        files.add(script)
        scripts.push(script)
      }
    }
    // The copy of a read-only file is read-only, and one that is shared must stay as it is.
    await rm(join(root, file))
    await writeFile(join(root, file), page ? pageText(page) : text)
  }
  return { entry, root, output: root, report, clockPath: CLOCK_PATH, scripts, importMaps, files: [...files] }
}

/** As policies write it. */
const digestOf = (script: PageElement) => `sha256-${createHash("sha256").update(textOf(script)).digest("base64")}`

async function emptyFolder(output: string, projectRoot: string): Promise<string> {
  await refuseInsideProject(projectRoot, output)
  await mkdir(output, { recursive: true })
  const folder = await realpath(output)
  if (isPathInside(projectRoot, folder)) throw new Error("HTML output must resolve outside the source project")
  if ((await readdir(folder)).length) throw new Error("HTML output directory must be empty")
  return folder
}

function rewritten(text: string, file: string, { entry, maps }: { entry: string; maps: ImportMap[] }) {
  const libraries: HtmlLibraryMapping[] = []
  const mapUrl = (address: string) => {
    const behind = maps.flatMap(map => addressesBehind(address, map))
    libraries.push(...behind.flatMap(named => bundledHtmlLibrary(named) ?? []))
    if (isRootRelative(address)) return fromRoot(address, file)
    const library = bundledHtmlLibrary(address)
    if (library) libraries.push(library)
    return library ? relativeUrl(file, library.localPath) : withScheme(address)
  }
  if (!isPage(file)) return { text: (isScript(file) ? rewriteJs : rewriteCss)(text, mapUrl), libraries }
  const page = parsePage(text)
  rewritePage(page, { file, entry, mapUrl })
  return { text, page, libraries }
}

export function isolateHtml(markup: string, { clockSrc = `./${CLOCK_PATH}`, scriptPrefix = INLINE_PREFIX } = {}) {
  const page = parsePage(markup)
  const scripts = isolate(page, clockSrc, scriptPrefix)
  return { html: pageText(page), scripts }
}

/** Answers the texts that were taken out of the page, by the names under which it asks for them. */
function isolate(page: Page, clockSrc: string, prefix: string): Map<string, string> {
  const scripts = new Map<string, string>()
  const elements = elementsOf(page)
  for (const script of elements.filter(isInlineScript)) {
    const name = `${prefix}${scripts.size}.js`
    scripts.set(name, textOf(script))
    setText(script, "")
    // Inline, these two meant nothing; on a file they would change the order.
    if (attributeOf(script, "type")?.trim().toLowerCase() !== "module") dropAttributes(script, "async", "defer")
    dropAttributes(script, "integrity")
    const value = /^[./]/.test(name) ? name : `./${name}`
    script.attrs.push({ name: script.namespaceURI === html.NS.SVG ? "href" : "src", value })
  }
  const clock = defaultTreeAdapter.createElement("script", html.NS.HTML, [
    { name: "src", value: clockSrc },
    { name: "data-zr-html-clock", value: "" },
  ])
  // The parser gives every page a head.
  const head = elements.find(({ tagName }) => tagName === "head")!
  clock.parentNode = head
  head.childNodes.unshift(clock)
  return scripts
}
