// Two people change one film at once: what only one of them changed is kept from both, field by field. Where both changed
// the same thing differently, nothing is thrown away: it is named, with both values.
import { type Fields, isRecord } from "./values.ts"

/** Where both sides went apart. A value that is absent was removed, or was never there. */
export type EditConflict = {
  /** Field names; an item of a list stands under its id. */
  path: string[]
  base?: unknown
  mine?: unknown
  theirs?: unknown
}
export type MergedEdits<T> = { value: T; conflicts: EditConflict[] }
/** What somebody has chosen for a conflict. It holds for the value that they saw, and for no later one. */
export type EditChoice = Pick<EditConflict, "path" | "theirs"> & { take: "mine" | "theirs" }

/** Records whose fields mean nothing beside another's: the length of a fade says nothing of a cut. */
const INDIVISIBLE = ["transition", "duration", "clip", "tts", "brandOutroCustom"]

type Item = Fields & { id: string }

/** In the merged value `mine` stands where the two conflict. */
export function mergeEdits<T>(base: unknown, mine: T, theirs: unknown): MergedEdits<T> {
  const conflicts: EditConflict[] = []
  return { value: merged(base, mine, theirs, { path: [], conflicts }) as T, conflicts }
}

/** The merged value after somebody has chosen: `theirs` for the paths named, `mine` elsewhere. */
export function withTheirs<T>(value: T, conflicts: readonly EditConflict[]): T {
  return conflicts.reduce((all, { path, theirs }) => replaced(all, path, theirs), value as unknown) as T
}

/** Applies what was chosen. The conflicts that are left are still to be decided. */
export function withChoices<T>({ value, conflicts }: MergedEdits<T>, choices: readonly EditChoice[]): MergedEdits<T> {
  const taken = ({ path, theirs }: EditConflict) =>
    choices.find(choice => isSameValue(choice.path, path) && isSameValue(choice.theirs, theirs))?.take
  return {
    value: withTheirs(
      value,
      conflicts.filter(conflict => taken(conflict) === "theirs"),
    ),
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
  return mergedOrder(base, mine, theirs).flatMap(id => {
    // What one side changed and the other removed stays in sight until somebody has chosen.
    const item = value(id) ?? (before.has(id) && conflictAt(place, id) ? others.get(id) : undefined)
    return item ? [item] : []
  })
}

const conflictAt = ({ path, conflicts }: Place, id: string) =>
  conflicts.some(conflict => isSameValue(conflict.path, [...path, id]))

/** Whoever moved the items decides their order; those that only the other side has follow the one they stood behind. */
function mergedOrder(base: Item[], mine: Item[], theirs: Item[]): string[] {
  const [before, ours, others] = [base, mine, theirs].map(items => items.map(({ id }) => id))
  const kept = (ids: string[], among: string[]) => ids.filter(id => among.includes(id))
  const isMoved = !isSameValue(kept(ours, before), kept(before, ours))
  const [leading, following] = isMoved ? [ours, others] : [others, ours]
  const order = [...leading]
  for (const [at, id] of following.entries()) {
    if (!order.includes(id)) order.splice(order.indexOf(following[at - 1]) + 1, 0, id)
  }
  return order
}

function replaced(value: unknown, [key, ...rest]: string[], by: unknown): unknown {
  if (key === undefined) return by
  if (isItemList(value)) {
    const at = value.findIndex(({ id }) => id === key)
    const next = replaced(value[at], rest, by)
    return next === undefined ? value.filter(({ id }) => id !== key) : value.toSpliced(at, at < 0 ? 0 : 1, next as Item)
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
