// Import maps: the names by which the modules of a page call their addresses.
import { isRecord } from "../../../../contracts/values.ts"
import { isExternalUrl } from "../html-references.ts"
import { attributeOf, elementsOf, type Page, type PageElement, textOf } from "./markup.ts"

type Names = Record<string, unknown>
export type ImportMap = { imports?: Names; scopes?: Record<string, Names>; integrity?: Names }

export const isImportMap = (element: PageElement) =>
  element.tagName === "script" && attributeOf(element, "type")?.trim().toLowerCase() === "importmap"

/** Null for what browsers refuse as a whole. */
export function readImportMap(text: string): ImportMap | null {
  try {
    const map = JSON.parse(text)
    const { imports = {}, scopes = {}, integrity = {} } = map
    return [map, imports, scopes, integrity, ...Object.values(scopes)].every(isRecord) ? map : null
  } catch {
    return null
  }
}

export const importMapsIn = (page: Page): ImportMap[] =>
  elementsOf(page)
    .filter(isImportMap)
    .flatMap(element => readImportMap(textOf(element)) ?? [])

const namesIn = ({ imports = {}, scopes = {} }: ImportMap): [string, string][] =>
  [imports, ...Object.values(scopes)]
    .flatMap(names => Object.entries(names))
    .filter((named): named is [string, string] => typeof named[1] === "string")

export const importMapAddresses = (map: ImportMap) => namesIn(map).map(([, address]) => address)

/** All addresses that a module may mean by a name; one that ends in a slash stands for everything below it. */
export const addressesBehind = (name: string, map: ImportMap): string[] =>
  namesIn(map).flatMap(([known, address]) => {
    if (name === known) return address
    return known.endsWith("/") && name.startsWith(known) ? address + name.slice(known.length) : []
  })

/** Names can be addresses too, and scripts then use them in their mapped form. */
export function mapImportMap({ imports, scopes, integrity, ...rest }: ImportMap, mapUrl: (address: string) => string) {
  const mapped = (names: Names) =>
    Object.fromEntries(
      Object.entries(names).map(([name, address]) => [
        mapUrl(name),
        typeof address === "string" ? mapUrl(address) : address,
      ]),
    )
  const digests = Object.entries(integrity ?? {}).filter(
    ([address]) => isExternalUrl(address) && mapUrl(address) === address,
  )
  return {
    ...rest,
    ...(imports && { imports: mapped(imports) }),
    ...(scopes && {
      scopes: Object.fromEntries(Object.entries(scopes).map(([scope, names]) => [mapUrl(scope), mapped(names)])),
    }),
    ...(digests.length > 0 && { integrity: Object.fromEntries(digests) }),
  }
}
