import { t } from "../text/i18n.ts"

const KIND_KEYS = new Map([
  ["text", "editor.text"],
  ["visual", "editor.visual"],
  ["pace", "review.kindPace"],
  ["audio", "review.kindAudio"],
  ["other", "review.kindOther"],
])

const STATUS_KEYS = new Map([
  ["open", "editor.open"],
  ["queued", "editor.queued"],
  ["working", "editor.working"],
  ["done", "editor.done"],
  ["wontfix", "editor.wontfix"],
])

const labelIn = (keys: Map<string, string>) => (value: string) => {
  const key = keys.get(value)
  return key ? t(key) : value
}

export const kindLabel = labelIn(KIND_KEYS)
export const statusLabel = labelIn(STATUS_KEYS)

export const KINDS = [...KIND_KEYS.keys()].map(kind => [kind, kindLabel(kind)] as const)
export const STATUS_LABELS = Object.fromEntries([...STATUS_KEYS.keys()].map(status => [status, statusLabel(status)]))
