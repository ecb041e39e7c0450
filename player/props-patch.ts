// A live change of a scene's content: only parameters that it declares, and only values of their kind.

import type { ParamSpec } from "../contracts/code/scene-code.ts"
import { type Fields, isRecord } from "../contracts/values.ts"
import type { DeclaredParams, PropsPatch } from "../contracts/workbench/live-protocol.ts"

/**
 * Each part between the dots is checked, so "a..b" fails for its empty part, and no path can lead
 * write() into a prototype.
 */
const isSafe = (path: string) =>
  path.split(".").every(key => !["", "__proto__", "prototype", "constructor"].includes(key))

/** Messages can also carry dates, maps and the like. */
const isPlain = (value: unknown): value is Fields => Object.prototype.toString.call(value) === "[object Object]"

/**
 * What doesn't fit is dropped without a word, and a patch with nothing left is undefined. The
 * scene must be an own key of the specs, or "constructor" would be found on the prototype.
 */
export function validPropsPatch(value: unknown, specs: Record<string, DeclaredParams>): PropsPatch | undefined {
  if (!isPlain(value)) return undefined
  const { sceneId, props: given } = value
  if (typeof sceneId !== "string" || !isPlain(given) || !Object.hasOwn(specs, sceneId)) return undefined
  const declared = specs[sceneId]
  const props: Fields = {}
  // A title needs no declaration. Where one is declared, the loop below judges it like the rest.
  if (typeof given.title === "string" && !Object.hasOwn(declared, "title")) props.title = given.title
  for (const [path, spec] of Object.entries(declared)) {
    if (!isSafe(path) || !isRecord(spec)) continue
    // A value may come under its dotted name or nested: {"card.name": "月"} and {card: {name: "月"}}
    // give the same patch. The dotted name wins if both are there.
    const wanted = Object.hasOwn(given, path) ? given[path] : read(given, path)
    // The copy keeps the patch apart from the lists and rows of the message.
    if (fits(wanted, spec)) write(props, path, structuredClone(wanted))
  }
  return Object.keys(props).length ? { sceneId, props } : undefined
}

function read(props: Fields, path: string): unknown {
  let value: unknown = props
  for (const key of path.split(".")) value = isPlain(value) && Object.hasOwn(value, key) ? value[key] : undefined
  return value
}

/**
 * Builds the objects along the path, so "card.name" becomes {card: {name: value}}. The path must
 * have passed isSafe().
 */
function write(props: Fields, path: string, value: unknown): void {
  const [key, ...rest] = path.split(".")
  if (!rest.length) props[key] = value
  else {
    if (!isPlain(props[key])) props[key] = {}
    write(props[key] as Fields, rest.join("."), value)
  }
}

const isText = (value: unknown) => typeof value === "string"

/** Lengths and ranges are advice and don't hold up a preview. Colours belong to the film's palette. */
function fits(value: unknown, { type, options, item }: ParamSpec): boolean {
  if (type === "text" || type === "longtext") return isText(value)
  if (type === "number") return Number.isFinite(value)
  if (type === "boolean") return typeof value === "boolean"
  // Without the first check, a missing value would match an option that has none.
  if (type === "select") return value !== undefined && Array.isArray(options) && options.some(o => o?.value === value)
  if (type !== "list" || !Array.isArray(value)) return false
  // Spreading turns the holes of a sparse array into undefined; every() would skip them.
  if (item === "number") return [...value].every(Number.isFinite)
  return [...value].every(Array.isArray(item) ? row => fitsRow(row, item) : isText)
}

/**
 * Fields may be missing, but one unknown or ill-fitting field refuses the row and with it the
 * whole list. A field without a type takes text or a finite number.
 */
function fitsRow(row: unknown, fields: readonly { key: string; type?: string }[]): boolean {
  if (!isPlain(row)) return false
  return Object.entries(row).every(([key, value]) => {
    const field = fields.find(field => field?.key === key)
    if (!field || !isSafe(key)) return false
    if (value === undefined) return true
    if (field.type === "number") return Number.isFinite(value)
    return field.type === "text" ? isText(value) : !field.type && (isText(value) || Number.isFinite(value))
  })
}

/** Typing into one nested field keeps its siblings; lists are replaced whole. */
export function mergeLiveProps(base: Fields, patch: Fields): Fields {
  // The base is never changed, only this copy and the copies made for nested objects.
  const merged = { ...base }
  for (const [key, value] of Object.entries(patch)) {
    if (!isSafe(key)) continue
    const before = merged[key]
    merged[key] = isPlain(value) && isPlain(before) ? mergeLiveProps(before, value) : value
  }
  return merged
}
