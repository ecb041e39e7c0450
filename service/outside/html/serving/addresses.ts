// Rewrites the addresses in a project's files, so that none leaves the path of its session.
import { posix } from "node:path"
import { cssAddresses, jsReferences, type ScriptReference } from "../html-references.ts"
import { hyperframesCompositionPath } from "../hyperframes.ts"
import {
  dropAttributes,
  elementsOf,
  isInlineScript,
  nameOf,
  type Page,
  RESOURCE_ATTRIBUTES,
  setText,
  textOf,
} from "../reading/markup.ts"

export type MapUrl = (address: string) => string

export const isRootRelative = (address: string) => /^\/(?!\/)/.test(address)

export function relativeUrl(from: string, to: string): string {
  const path = posix.relative(posix.dirname(`/${from}`), `/${to}`)
  return /^\.\.?\//.test(path) ? path : `./${path}`
}

export function fromRoot(address: string, from: string): string {
  const base = "https://project.invalid"
  if (!URL.canParse(address, base)) return address
  const { pathname, search, hash } = new URL(address, base)
  return relativeUrl(from, pathname.slice(1)) + search + hash
}

export const rewriteCss = (css: string, mapUrl: MapUrl) => replaced(css, cssAddresses(css), mapUrl)
export const rewriteJs = (code: string, mapUrl: MapUrl) => replaced(code, jsReferences(code), mapUrl)

function replaced(text: string, places: ScriptReference[], mapUrl: MapUrl): string {
  const changes = places.map(place => ({ ...place, mapped: mapUrl(place.url) })).filter(to => to.mapped !== to.url)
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
        const mayBeLibrary = (tagName === "script" && name === "src") || (tagName === "link" && name === "href")
        if (mayBeLibrary || isRootRelative(value)) attribute.value = mapUrl(value)
        if (attribute.value !== value) dropAttributes(element, "integrity", "crossorigin")
      }
    }
    if (tagName === "style") setText(element, rewriteCss(textOf(element), mapUrl))
    if (isInlineScript(element)) setText(element, rewriteJs(textOf(element), mapUrl))
  }
}

/** The HyperFrames loader fetches every child relative to the entry page, whichever file names it. */
function childAddress(src: string, file: string, entry: string): string {
  const child = hyperframesCompositionPath(file, src)
  if (!child) return src
  return relativeUrl(entry, child).split("/").map(encodeURIComponent).join("/") + (/[?#].*$/s.exec(src)?.[0] ?? "")
}

const rewriteSrcset = (srcset: string, mapUrl: MapUrl) =>
  srcset
    .split(",")
    .map(candidate => candidate.trim().replace(/^\S+/, url => (isRootRelative(url) ? mapUrl(url) : url)))
    .join(",")
