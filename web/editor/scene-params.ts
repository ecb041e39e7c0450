// A scene's parameters in the storyboard that is being edited: found by their dotted keys, read and written.

import { titleWithin } from "../../contracts/board/short-title.ts"
import type { ParamSpec } from "../../contracts/code/scene-code.ts"
import { type Fields, isRecord } from "../../contracts/values.ts"

export interface EditableScene extends Fields {
  id: string
  title?: string
  narration?: string
  component?: { id: string; params?: Fields }
}

export interface EditableStoryboard extends Fields {
  title?: string
  scenes: EditableScene[]
  soundtrack?: { beats?: number[] } | null
  sentences?: Record<string, { id: string; text: string }[]>
  paramSpecs?: WorkParamSpecs
}

/** `paramIndex` counts the elements of a `[]` key from 1. */
export type InspectorSpec = Omit<ParamSpec, "type"> & { type: ParamSpec["type"] | "string"; paramIndex?: number }

/** By module for scene code, by component otherwise. A plain text documents a value that gets no control. */
export type WorkParamSpecs = Record<string, Record<string, InspectorSpec | string> | undefined>

/** Keys come from scene code, which may be downloaded; these would reach every object of the page. */
const isSafeKey = (key: string) =>
  !key.split(".").some(part => ["__proto__", "constructor", "prototype"].includes(part))

const isObject = (value: unknown): value is Fields => typeof value === "object" && value !== null
const own = (holder: unknown, key: string) => (isObject(holder) && Object.hasOwn(holder, key) ? holder[key] : undefined)

export const isCodeScene = (scene: EditableScene) => scene.component?.id === "scene.code"

export const getParam = (holder: unknown, key: string): unknown => key.split(".").reduce(own, holder)

export function setParam(holder: Fields, key: string, value: unknown): void {
  if (!isSafeKey(key)) return
  const parts = key.split(".")
  const last = parts.pop() as string
  let parent = holder
  for (const part of parts) {
    if (!isObject(own(parent, part))) parent[part] = {}
    parent = parent[part] as Fields
  }
  if (value === undefined) delete parent[last]
  else parent[last] = value
  if (parts.length === 1 && !Object.keys(parent).length) delete holder[parts[0] as string]
}

/** The record that a scene's keys address. Scene code without one gets it here. */
export function paramHolder(scene: EditableScene): Fields {
  if (!scene.component || !isCodeScene(scene)) return scene
  const params = scene.component.params ?? {}
  scene.component.params = params
  if (!isRecord(params.props)) params.props = {}
  return params.props as Fields
}

export function editorParams(scene: EditableScene, workSpecs: WorkParamSpecs = {}) {
  const { id = "", params } = scene.component ?? {}
  const code = isCodeScene(scene)
  const declared = Object.entries((own(workSpecs, code ? String(params?.module) : id) ?? {}) as Fields)
  const entries = declared.filter(([key]) => isSafeKey(key)) as [string, InspectorSpec | string][]
  // Looking at a scene leaves it as it is.
  const props = code ? (isRecord(params?.props) ? params.props : {}) : scene
  const expanded = entries.flatMap(([key, spec]): [string, InspectorSpec | string][] => {
    if (code || !key.includes("[]")) return [[key, spec]]
    const items = getParam(scene, key.slice(0, key.indexOf("[]")))
    return (Array.isArray(items) ? items : []).map((_, index) => [
      key.replace("[]", `.${index}`),
      typeof spec === "string" ? spec : { ...spec, paramIndex: index + 1 },
    ])
  })
  return { props: props as Fields, specs: Object.fromEntries(expanded) }
}

export const itemFields = ({ item }: Pick<InspectorSpec, "item">) => (typeof item === "object" && item) || undefined

const asNumber = (text: string) => (Number.isFinite(Number(text)) ? Number(text) : text)

export function parseList(spec: Pick<InspectorSpec, "item">, text: string, previous?: unknown): unknown[] {
  const lines = text.split(/\r\n|\r|\n/).flatMap(line => line.trim() || [])
  if (spec.item === "number") return lines.map(asNumber)
  const fields = itemFields(spec)
  if (!fields) return lines
  return lines.map((line, index) => {
    const earlier = Array.isArray(previous) && isRecord(previous[index]) ? previous[index] : {}
    // What has no control, such as an icon, survives the edit.
    const kept = Object.entries(earlier).filter(([key]) => !fields.some(field => field.key === key))
    const cells = line.split("|").map(cell => cell.trim())
    const typed = fields.flatMap(({ key, type }, at) => {
      const cell = cells[at]
      return cell && isSafeKey(key) ? [[key, type === "number" ? asNumber(cell) : cell]] : []
    })
    return Object.fromEntries([...kept, ...typed])
  })
}

export function listText(spec: Pick<InspectorSpec, "item">, value: unknown): string {
  const fields = itemFields(spec)
  const line = (item: unknown) =>
    fields && isRecord(item) ? fields.map(({ key }) => own(item, key) ?? "").join(" | ") : String(item ?? "")
  return Array.isArray(value) ? value.map(line).join("\n") : ""
}

/** A name that the author changed separately is kept. What is on screen may be longer than a name. */
export function syncSceneTitle(scene: EditableScene, previousTitle: unknown): void {
  const { title } = editorParams(scene).props
  const previousName = typeof previousTitle === "string" ? titleWithin(previousTitle) : previousTitle
  if (typeof title === "string" && title.trim() && scene.title === previousName) scene.title = titleWithin(title)
}
