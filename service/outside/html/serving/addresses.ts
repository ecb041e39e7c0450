// Rewrites the addresses in a project's files, so that none leaves the path of its session.
import { posix } from "node:path"
import { cssAddresses, isExternalUrl, jsReferences, type ScriptReference } from "../html-references.ts"
import { hyperframesCompositionPath } from "../hyperframes.ts"
import { isImportMap, mapImportMap, readImportMap } from "../reading/import-map.ts"
import { withScheme } from "../reading/libraries.ts"
import {
  attributeOf,
  dropAttributes,
  elementsOf,
  isInlineScript,
  nameOf,
  type Page,
  type PageElement,
  RESOURCE_ATTRIBUTES,
  setText,
  srcsetUrls,
  textOf,
} from "../reading/markup.ts"

/**
 * Applies a caller's `mapUrl` to the addresses in style sheets, scripts and whole pages.
 * `rewritePage` walks the elements and changes them in place, handing inline styles and scripts to
 * `rewriteCss` and `rewriteJs`, which splice new addresses into the text at the places found
 * there. It returns nothing, so the caller has to write out the same tree afterwards.
 * `relativeUrl` is the common way to express one project path as seen from another.
 */
type MapUrl = (address: string) => string

export const isRootRelative = (address: string) => /^\/(?!\/)/.test(address)

/**
 * From `pages/a.html`, `img/b.png` becomes `../img/b.png` and `pages/c.js` becomes `./c.js`;
 * without the dot, an import would read `c.js` as a bare name. `posix.relative` drops a final
 * slash, so it is put back.
 */
export function relativeUrl(from: string, to: string): string {
  const path = posix.relative(posix.dirname(`/${from}`), `/${to}`) + (/.\/$/.test(to) ? "/" : "")
  return /^\.\.?\//.test(path) ? path : `./${path}`
}

export function fromRoot(address: string, from: string): string {
  // Needed only to parse: the host is dropped again, so the address should be one within the
  // project. Its query and fragment are kept.
  const base = "https://project.invalid"
  if (!URL.canParse(address, base)) return address
  const { pathname, search, hash } = new URL(address, base)
  return relativeUrl(from, pathname.slice(1)) + search + hash
}

export const rewriteCss = (css: string, mapUrl: MapUrl) => replaced(css, cssAddresses(css), mapUrl)
export const rewriteJs = (code: string, mapUrl: MapUrl) => replaced(code, jsReferences(code), mapUrl)

function replaced(text: string, places: ScriptReference[], mapUrl: MapUrl): string {
  const changes = places.map(place => ({ ...place, mapped: mapUrl(place.url) })).filter(to => to.mapped !== to.url)
  // From the last place to the first, so that a replacement of another length doesn't shift the
  // offsets still to be used. This relies on places that come in order and don't overlap.
  return changes.reduceRight((rest, { start, end, mapped }) => rest.slice(0, start) + mapped + rest.slice(end), text)
}

export function rewritePage(page: Page, { file, entry, mapUrl }: { file: string; entry: string; mapUrl: MapUrl }) {
  for (const element of elementsOf(page)) {
    const { tagName } = element
    for (const attribute of element.attrs) {
      const name = nameOf(attribute)
      const { value } = attribute
      if (name === "data-composition-src") attribute.value = childAddress(value, file, entry)
      else if (name === "srcset") attribute.value = rewriteSrcset(value, mapUrl)
      else if (name === "style") attribute.value = rewriteCss(value, mapUrl)
      else if (RESOURCE_ATTRIBUTES.includes(name)) {
        // Only these two can name a library, so their full addresses go to `mapUrl` as well;
        // elsewhere only root-relative ones do.
        const mayBeLibrary = (tagName === "script" && name === "src") || (tagName === "link" && name === "href")
        attribute.value = mayBeLibrary || isRootRelative(value) ? mapUrl(value) : withScheme(value)
        // A hash made for the old file would block the new one. An address that merely gained its
        // scheme keeps both attributes. `dropAttributes` assigns a new list, so the loop over the
        // old one isn't disturbed.
        if (attribute.value !== withScheme(value)) dropAttributes(element, "integrity", "crossorigin")
      }
    }
    // After the loop, so that the addresses are judged as rewritten.
    if (tagName === "img" || tagName === "video") lendOrigin(element)
    if (tagName === "style") setText(element, rewriteCss(textOf(element), mapUrl))
    if (isImportMap(element)) rewriteImportMap(element, mapUrl)
    if (isInlineScript(element)) setText(element, rewriteJs(textOf(element), mapUrl))
  }
}

/** The served page has no origin: without this, a canvas takes the project's own pictures for foreign ones. */
function lendOrigin(element: PageElement): void {
  const { parentNode, childNodes, attrs } = element
  const others =
    parentNode && "tagName" in parentNode && parentNode.tagName === "picture" ? parentNode.childNodes : childNodes
  // In a `picture` the sibling sources count, for a video its own children: the browser may choose
  // any of them, and one attribute governs them all.
  const addresses = [element, ...others].flatMap(node =>
    "attrs" in node ? [attributeOf(node, "src") ?? "", ...srcsetUrls(attributeOf(node, "srcset") ?? "")] : [],
  )
  // A foreign server that sends no CORS headers would have its picture refused under this
  // attribute, so one external address is enough to leave it out.
  if (attributeOf(element, "crossorigin") !== undefined || addresses.some(isExternalUrl)) return
  attrs.push({ name: "crossorigin", value: "anonymous" })
}

function rewriteImportMap(element: PageElement, mapUrl: MapUrl): void {
  const map = readImportMap(textOf(element))
  // An address holding `</script>` would otherwise end the element early; JSON reads the escape
  // back as `<`. A map that can't be read stays as it was.
  if (map) setText(element, JSON.stringify(mapImportMap(map, mapUrl)).replaceAll("<", "\\u003c"))
}

/** The HyperFrames loader fetches every child relative to the entry page, whichever file names it. */
function childAddress(src: string, file: string, entry: string): string {
  const child = hyperframesCompositionPath(file, src)
  if (!child) return src
  // Each segment is encoded by itself to keep the slashes, and the query or fragment of `src` is
  // put back: a child `a b.html` beside the entry, asked for with `?x=1`, gives
  // `./a%20b.html?x=1`.
  return relativeUrl(entry, child).split("/").map(encodeURIComponent).join("/") + (/[?#].*$/s.exec(src)?.[0] ?? "")
}

const rewriteSrcset = (srcset: string, mapUrl: MapUrl) =>
  srcset
    .split(",")
    .map(candidate => candidate.trim().replace(/^\S+/, url => (isRootRelative(url) ? mapUrl(url) : withScheme(url))))
    .join(",")
