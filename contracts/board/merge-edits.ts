// Two people change one film at once: what only one of them changed is kept from both, field by field. Where both changed
// the same thing differently, nothing is thrown away: it is named, with both values.
import { type Fields, isRecord } from "../values.ts"

/** Where both sides went apart. A value that is absent was removed, or was never there. */
export type EditConflict = {
  /** Field names; an item of a list stands under its id, and the list's own order under ORDER, as ids. */
  path: string[]
  base?: unknown
  mine?: unknown
  theirs?: unknown
}
type MergedEdits<T> = { value: T; conflicts: EditConflict[] }
type EditSide = "mine" | "theirs"
/** What somebody has chosen for a conflict. It holds for the value that they saw, and for no later one. */
export type EditChoice = Pick<EditConflict, "path" | "theirs"> & { take: EditSide }

export const ORDER = "#order"

/** Records whose fields mean nothing beside another's: the length of a fade says nothing of a cut. */
const INDIVISIBLE = ["transition", "duration", "clip", "tts", "brandOutroCustom"]

type Item = Fields & { id: string }

/** In the merged value `mine` stands where the two conflict, but no item is gone that one side has changed. */
export function mergeEdits<T>(base: unknown, mine: T, theirs: unknown): MergedEdits<T> {
  const conflicts: EditConflict[] = []
  return { value: merged(base, mine, theirs, { path: [], conflicts }) as T, conflicts }
}

/** The value as one side has it wherever the two conflict. */
export const withSide = <T>(value: T, conflicts: readonly EditConflict[], side: EditSide): T =>
  conflicts.reduce((all, conflict) => replaced(all, conflict.path, conflict[side]), value as unknown) as T

/** Applies what was chosen. The conflicts that are left are still to be decided. */
export function withChoices<T>({ value, conflicts }: MergedEdits<T>, choices: readonly EditChoice[]): MergedEdits<T> {
  const taken = ({ path, theirs }: EditConflict) =>
    choices.find(choice => isSameValue(choice.path, path) && isSameValue(choice.theirs, theirs))?.take
  const decided = (side: EditSide) => conflicts.filter(conflict => taken(conflict) === side)
  return {
    value: withSide(withSide(value, decided("mine"), "mine"), decided("theirs"), "theirs"),
    conflicts: conflicts.filter(conflict => !taken(conflict)),
  }
}

/** The order of keys counts for nothing, and a key without a value is no key. */
export function isSameValue(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (Array.isArray(a)) {
    return Array.isArray(b) && a.length === b.length && a.every((item, at) => isSameValue(item, b[at]))
  }
  return isRecord(a) && isRecord(b) && keysOf(a, b).every(key => isSameValue(a[key], b[key]))
}

type Place = { path: string[]; conflicts: EditConflict[] }

function merged(base: unknown, mine: unknown, theirs: unknown, place: Place): unknown {
  if (isSameValue(mine, theirs) || isSameValue(theirs, base)) return mine
  if (isSameValue(mine, base)) return theirs
  if (isItemList(mine) && isItemList(theirs)) return mergedItems(isItemList(base) ? base : [], mine, theirs, place)
  // Another id is another thing: the params of one component say nothing to the next.
  const isDivisible = !INDIVISIBLE.includes(place.path.at(-1) ?? "")
  if (isDivisible && isRecord(mine) && isRecord(theirs) && mine.id === theirs.id) {
    const before = isRecord(base) && base.id === mine.id ? base : {}
    const fields = keysOf(mine, theirs).map(key => {
      const value = merged(before[key], mine[key], theirs[key], { ...place, path: [...place.path, key] })
      return [key, value] as const
    })
    return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
  }
  place.conflicts.push({ path: place.path, base, mine, theirs })
  return mine
}

function mergedItems(base: Item[], mine: Item[], theirs: Item[], place: Place): Item[] {
  const [before, ours, others] = [base, mine, theirs].map(items => new Map(items.map(item => [item.id, item])))
  const value = (id: string) =>
    merged(before.get(id), ours.get(id), others.get(id), { ...place, path: [...place.path, id] }) as Item | undefined
  return mergedOrder(base, mine, theirs, place).flatMap(id => {
    // What one side changed and the other removed stays in sight until somebody has chosen.
    const item = value(id) ?? (before.has(id) && conflictAt(place, id) ? others.get(id) : undefined)
    return item ? [item] : []
  })
}

const conflictAt = ({ path, conflicts }: Place, id: string) =>
  conflicts.some(conflict => isSameValue(conflict.path, [...path, id]))

/** Whoever moved the items decides their order. */
function mergedOrder(base: Item[], mine: Item[], theirs: Item[], { path, conflicts }: Place): string[] {
  const [before, ours, others] = [base, mine, theirs].map(idsOf)
  const isMoved = (ids: string[], from: string[]) => !isSameValue(among(ids, from), among(from, ids))
  if (!isMoved(ours, before)) return inOrderOf(others, ours)
  if (isMoved(others, before) && isMoved(ours, others)) {
    conflicts.push({ path: [...path, ORDER], base: before, mine: ours, theirs: others })
  }
  return inOrderOf(ours, others)
}

const idsOf = (items: Item[]) => items.map(({ id }) => id)
const among = (ids: string[], others: string[]) => ids.filter(id => others.includes(id))

/** Those that `leading` lacks follow the one that they stood behind. */
function inOrderOf(leading: string[], ids: string[]): string[] {
  const order = [...leading]
  for (const [at, id] of ids.entries()) {
    if (!order.includes(id)) order.splice(order.indexOf(ids[at - 1]) + 1, 0, id)
  }
  return order
}

function replaced(value: unknown, [key, ...rest]: string[], by: unknown): unknown {
  if (key === undefined) return by
  if (isItemList(value)) {
    if (key === ORDER) {
      const order = inOrderOf(by as string[], idsOf(value))
      return value.toSorted((a, b) => order.indexOf(a.id) - order.indexOf(b.id))
    }
    const item = value.find(({ id }) => id === key)
    const next = replaced(item, rest, by)
    if (next === undefined) return value.filter(other => other !== item)
    return item ? value.map(other => (other === item ? next : other)) : [...value, next]
  }
  const fields = isRecord(value) ? value : {}
  const next = replaced(fields[key], rest, by)
  const { [key]: _, ...others } = fields
  return next === undefined ? others : { ...fields, [key]: next }
}

function isItemList(value: unknown): value is Item[] {
  if (!Array.isArray(value) || !value.every(item => isRecord(item) && typeof item.id === "string")) return false
  return new Set(value.map(({ id }) => id)).size === value.length
}

const keysOf = (a: Fields, b: Fields) => [...new Set([...Object.keys(a), ...Object.keys(b)])]
