// The files that one page depends on: a page that was opened by itself doesn't follow its neighbours.
import { isReviewArtifact } from "../../../notes/video-review-artifacts.ts"
import { cssReferences, jsReferences, jsTexts, projectPathOf } from "../html-references.ts"
import type { HtmlProject } from "./inventory.ts"
import {
  attributeOf,
  elementsOf,
  isPage,
  isScript,
  isStyleSheet,
  parsePage,
  readText,
  runsAsScript,
  srcsetUrls,
  textOf,
} from "./markup.ts"

const ADDRESS_ATTRIBUTES = ["src", "href", "poster", "data", "xlink:href", "data-composition-src"]

/** Names without a file are kept, so that the file is noticed when it comes. */
export async function htmlEntryWatchFiles({ entry, files }: HtmlProject): Promise<string[]> {
  const paths = new Map(files.map(({ relative, path }) => [relative, path]))
  const reached = new Set([entry])
  for (const name of reached) {
    const path = paths.get(name)
    if (!path || !(isPage(name) || isScript(name) || isStyleSheet(name))) continue
    const resolve = (address: string) => projectPathOf(address.trim(), name)
    const isProjectFile = (address: string) => paths.has(resolve(address) ?? "")
    for (const address of addressesIn(name, await readText(path), isProjectFile)) {
      const target = resolve(address)
      if (target && !isReviewArtifact(target)) reached.add(target)
    }
  }
  return [...reached].sort()
}

function addressesIn(name: string, text: string, isProjectFile: (address: string) => boolean): string[] {
  const ofScript = (code: string) => [
    ...jsReferences(code, name).map(({ url }) => url),
    ...jsTexts(code).filter(isProjectFile),
  ]
  if (isStyleSheet(name)) return cssReferences(text)
  if (isScript(name)) return ofScript(text)
  return elementsOf(parsePage(text)).flatMap(element => [
    ...ADDRESS_ATTRIBUTES.flatMap(attribute => attributeOf(element, attribute) ?? []),
    ...srcsetUrls(attributeOf(element, "srcset") ?? ""),
    ...cssReferences(attributeOf(element, "style") ?? ""),
    ...(element.tagName === "style" ? cssReferences(textOf(element)) : []),
    ...(runsAsScript(element) ? ofScript(textOf(element)) : []),
  ])
}
