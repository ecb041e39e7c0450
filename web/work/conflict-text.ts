// What was changed by two, in the words of the controls that change it.
import { fieldsOf, isRecord } from "../../contracts/values.ts"
import type { WorkSession } from "../session/session.ts"
import { formatNumber, t } from "../text/i18n.ts"

const LONGEST_TEXT = 300
/** Fields that one control sets. */
const CONTROLS = new Map([
  ["width", "format"],
  ["height", "format"],
  ["aspectPreset", "format"],
])

/**
 * The path starts with the part that was edited, then leads to the field. edit-conflicts.ts joins
 * conflicts with equal labels into one question, so a change of wording here can also change which
 * fields are decided together.
 */
export function conflictLabel({ draft, sceneParamSpecs }: WorkSession, [part, ...path]: string[]): string {
  if (part === "settings") return settingLabel(path)
  if (path[0] !== "scenes" || path.length < 2) return fieldLabel(path)
  const [, id, ...field] = path
  // A scene that is no longer in the draft gives -1 and so no scene; its bare id then serves as
  // the name.
  const at = draft?.scenes.findIndex(scene => scene.id === id) ?? -1
  const scene = draft?.scenes[at]
  const name = scene ? t("editor.noteScene", { number: formatNumber(at + 1), title: scene.title || id }) : id
  return field.length ? `${name} · ${paramLabel(sceneParamSpecs, scene?.component, field) ?? fieldLabel(field)}` : name
}

function settingLabel(path: string[]): string {
  const key = path.at(-1) ?? ""
  // Width, height and aspectPreset all lead to the control "format" and so get one label. A key
  // without a control on the page falls back to its path.
  const control = document.querySelector(`#projectSettings [data-setting="${CSS.escape(CONTROLS.get(key) ?? key)}"]`)
  const words = control?.closest("label, .setting")?.querySelector("[data-i18n]")?.textContent
  return words || `${t("app.settingsThisVideo")} · ${path.join(".")}`
}

function paramLabel(
  known: WorkSession["sceneParamSpecs"],
  component: { id: string; params?: object } | undefined,
  field: string[],
): string | undefined {
  if (!component || field[0] !== "component") return undefined
  // The first two steps, "component" and a second one, are dropped. The field component, params,
  // title is looked up as "title". For "scene.code" the specs belong to the module, and one more
  // step is dropped: component, params, params, title also gives "title".
  const [, , ...params] = field
  const isCode = component.id === "scene.code"
  const specs = known[isCode ? String(fieldsOf(component.params).module) : component.id]
  const spec = specs?.[(isCode ? params.slice(1) : params).join(".")]
  return isRecord(spec) && typeof spec.label === "string" ? spec.label : undefined
}

function fieldLabel(path: string[]): string {
  const name = path.at(-1)
  if (name === "title") return t("app.workTitle")
  return name === "narration" ? t("editor.narration") : path.join(".")
}

export function conflictText(path: string[], value: unknown): string {
  if (value === undefined || value === null) return t("app.workConflictRemoved")
  // Three steps with "scenes" in the middle mean a whole scene, which would be too long to write
  // out.
  if (path.length === 3 && path[1] === "scenes") return t("app.workConflictChanged")
  const text = plainText(value)
  return text.length > LONGEST_TEXT ? `${text.slice(0, LONGEST_TEXT)}…` : text
}

/**
 * Nested values are flattened into one line: { a: 1, b: [2, 3] } becomes "a: 1, b: 2, 3".
 */
function plainText(value: unknown): string {
  if (Array.isArray(value)) return value.map(plainText).join(", ")
  if (!isRecord(value)) return typeof value === "number" ? formatNumber(value) : String(value)
  return Object.entries(value)
    .map(([key, part]) => `${key}: ${plainText(part)}`)
    .join(", ")
}
