// The files that one page depends on: a page that was opened by itself gets no others, and doesn't follow them.
import { unlessMissing } from "../../../base/disk/unless-missing.ts"
import { isReviewArtifact } from "../../../notes/video-review-artifacts.ts"
import { cssReferences, jsReferences, jsTexts, projectPathOf } from "../html-references.ts"
import { charsetOfPage, readText } from "./charset.ts"
import { addressesBehind, type ImportMap, importMapsIn } from "./import-map.ts"
import type { FindFile, HtmlFile, HtmlProject } from "./inventory.ts"
import {
  attributeOf,
  elementsOf,
  isPage,
  isScript,
  isStyleSheet,
  type PageElement,
  parsePage,
  runsAsScript,
  srcsetUrls,
  textOf,
} from "./markup.ts"

const ADDRESS_ATTRIBUTES = ["src", "href", "poster", "data", "xlink:href", "data-composition-src"]

/** What pages are made of. A page can guess other names too, such as that of a tax return, and send away what it reads. */
const PART_OF_PAGES = new RegExp(
  `\\.(?:${[
    "html?|css|[mc]?js|json|wasm",
    "png|apng|jpe?g|jfif|gif|webp|avif|svg|bmp|ico|glb|gltf",
    "mp3|wav|m4a|aac|og[ga]|opus|flac|mp4|m4v|mov|webm|ogv|vtt",
    "woff2?|ttf|otf|eot",
  ].join("|")})$`,
  "i",
)

/** Other pages are documents of their own, but for the parts of a composition. */
const isComposition = (markup: string) => /\bdata-composition-id\b/.test(markup)

export const isPartOfPages = (name: string) => PART_OF_PAGES.test(name) && !isReviewArtifact(name)

/** Names without a file are kept, so that the file is noticed when it comes. */
export const htmlEntryWatchFiles = async ({ watchFiles, files }: HtmlProject): Promise<string[]> =>
  watchFiles ?? files.map(({ relative }) => relative).sort()

export async function reachOf(entry: string, find: FindFile): Promise<Pick<HtmlProject, "watchFiles" | "files">> {
  const named = new Set([entry])
  const files: HtmlFile[] = []
  let charset: string | undefined
  let maps: ImportMap[] = []
  for (const name of named) {
    const file = await find(name)
    if (!file || !isPartOfPages(file.path)) continue
    const isRead = isPage(name) || isScript(name) || isStyleSheet(name)
    const text = isRead ? await unlessMissing(readText(file.path, charset)) : ""
    if (text === undefined || (isPage(name) && name !== entry && !isComposition(text))) continue
    files.push(file)

    if (name === entry) {
      charset = await unlessMissing(charsetOfPage(file.path))
      maps = importMapsIn(parsePage(text))
    }
    const { addresses, texts } = isRead ? referencesIn(name, text) : { addresses: [], texts: [] }
    for (const address of addresses) {
      const target = projectPathOf(address.trim(), name)
      if (target && isPartOfPages(target)) named.add(target)
    }
    // Scripts and the parts of a composition load from where the page lies, whatever folder they lie in themselves.
    for (const address of [...addresses, ...texts]) {
      const meant = maps.flatMap(map => addressesBehind(address, map)).map(behind => projectPathOf(behind, entry))
      for (const target of [...[name, entry].map(from => projectPathOf(address.trim(), from)), ...meant]) {
        if (target && isPartOfPages(target) && (await find(target))) named.add(target)
      }
    }
  }
  return { watchFiles: [...named].sort(), files }
}

/** `texts` are the plain texts of which any may be the name of a file. */
type References = { addresses: string[]; texts: readonly string[] }

const ofScript = (code: string, name?: string): References => ({
  addresses: jsReferences(code, name).map(({ url }) => url),
  texts: jsTexts(code),
})

function referencesIn(name: string, text: string): References {
  if (isStyleSheet(name)) return { addresses: cssReferences(text), texts: [] }
  if (isScript(name)) return ofScript(text, name)
  const elements = elementsOf(parsePage(text))
  const scripts = elements.filter(({ tagName }) => tagName === "script").map(referencesOfScript)
  return {
    addresses: [...elements.flatMap(addressesOf), ...scripts.flatMap(({ addresses }) => addresses)],
    texts: [...elements.flatMap(dataOf), ...scripts.flatMap(({ texts }) => texts)],
  }
}

const addressesOf = (element: PageElement) => [
  ...ADDRESS_ATTRIBUTES.flatMap(attribute => attributeOf(element, attribute) ?? []),
  ...srcsetUrls(attributeOf(element, "srcset") ?? ""),
  ...cssReferences(attributeOf(element, "style") ?? ""),
  ...(element.tagName === "style" ? cssReferences(textOf(element)) : []),
]

/** Scripts that load a picture late find its address in such an attribute. */
const dataOf = ({ attrs }: PageElement) =>
  attrs.filter(({ name }) => name.startsWith("data-")).map(({ value }) => value)

/** A block of data is read by scripts, and its texts are as good as theirs. */
const referencesOfScript = (element: PageElement): References =>
  runsAsScript(element) ? ofScript(textOf(element)) : { addresses: [], texts: jsTexts(`(${textOf(element)})`) }
