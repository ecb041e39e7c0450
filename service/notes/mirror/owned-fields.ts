// Other tools write into the same objects as we do. What we own is always written anew; all else stays where it is.
import { type Fields, fieldsOf, isFiniteNumber } from "../../../contracts/values.ts"

/** Our own data inside an open notes file. */
export const EXTENSION = "x-sorvane"

export const SCENE_HINT = "sorvane.scene"
export const PROP_HINT = "sorvane.prop"
export const TEXT_HINT = "text"
export const CLIP_HINT = "hyperframes.clip"

export type Hint = Fields & { type: string }

/** A note carries several hints of these types, told apart by their clip key. */
const LIST_HINT_TYPES = new Set([CLIP_HINT])
const OWNED_BY_HINT = new Map([
  [SCENE_HINT, ["sceneId", "sentenceId", "offset"]],
  [PROP_HINT, ["sceneId", "propPath"]],
  [CLIP_HINT, ["id", "start", "duration", "track", "file", "line"]],
])

export const extensionOf = (value: unknown): Fields => fieldsOf(fieldsOf(value)[EXTENSION])
export const textOf = (value: unknown): string | undefined => (typeof value === "string" && value ? value : undefined)
export const unlessEmpty = (value: Fields): Fields | undefined => (Object.keys(value).length ? value : undefined)

/** An owned key that `next` lacks disappears. The values are shared with the arguments, which stay as they are. */
export function merge(old: unknown, next: Fields, owned: readonly string[] = Object.keys(next)): Fields {
  const merged: Fields = {}
  for (const [key, value] of Object.entries(fieldsOf(old))) if (!owned.includes(key)) merged[key] = value
  for (const [key, value] of Object.entries(next)) if (value !== undefined) merged[key] = value
  return merged
}

/** The fields that we know of a clip hint; null for one that we do not understand. */
export function knownClip({ id, start, duration, track, file, line }: Fields) {
  if (typeof file !== "string" || ![line, start, duration].every(isFiniteNumber)) return null
  return {
    id: typeof id === "string" ? id : null,
    start,
    duration,
    track: isFiniteNumber(track) ? track : null,
    file,
    line,
  }
}

export function clipHintKey(hint: Fields): string | null {
  const clip = knownClip(hint)
  return clip && JSON.stringify(Object.values(clip))
}

const mergeHint = (old: Hint | undefined, next: Hint) =>
  merge(old, next, OWNED_BY_HINT.get(next.type) ?? ["value"]) as Hint

/** `cleared` are the types that we wrote earlier and have nothing to say in any more. */
export function mergeHints(old: Hint[], next: Hint[], cleared: Iterable<string> = []): Hint[] {
  const written = new Set(next.map(({ type }) => type))
  const emptied = new Set(cleared)
  const isListed = (hint: Hint) => LIST_HINT_TYPES.has(hint.type)
  const clips = old.filter(hint => isListed(hint) && clipHintKey(hint))

  const kept = old.flatMap(hint => {
    if (written.has(hint.type) && (!isListed(hint) || clips.includes(hint))) return []
    if (!emptied.has(hint.type)) return hint
    const rest = mergeHint(hint, { type: hint.type })
    return Object.keys(rest).length > 1 ? rest : []
  })
  const renewed = next.flatMap(hint => {
    if (isListed(hint)) {
      const position = clips.findIndex(clip => clipHintKey(clip) === clipHintKey(hint))
      return mergeHint(position < 0 ? undefined : clips.splice(position, 1)[0], hint)
    }
    const [first, ...further] = old.filter(({ type }) => type === hint.type)
    return [mergeHint(first, hint), ...further]
  })
  return [...kept, ...renewed]
}
