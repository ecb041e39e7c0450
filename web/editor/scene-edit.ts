// The inspector's fields for one scene. They write into the storyboard that is being edited and show each change in
// the player at once; nothing is saved here.
import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import { type Fields, isRecord } from "../../contracts/values.ts"
import { t } from "../text/i18n.ts"
import { paramControl } from "./scene-controls.ts"
import {
  type EditableScene,
  type EditableStoryboard,
  editorParams,
  getParam,
  type InspectorSpec,
  isCodeScene,
  paramHolder,
  parseList,
  setParam,
  syncSceneTitle,
  type WorkParamSpecs,
} from "./scene-params.ts"

export { editorParams, paramControl, parseList, setParam, syncSceneTitle }

type Control = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

/**
 * The specs decide which keys may be written. propsPatch is called only for scenes that scenePatch
 * can describe, markEdited after every edit.
 */
interface SceneEditing {
  specs: WorkParamSpecs
  propsPatch: (sceneId: string, props: Fields) => void
  markEdited: () => void
}

/**
 * A type outside this list, such as color, gets no control from inspectorFields. collectParams
 * does not consult the list: it writes any touched control whose key has a spec.
 */
const CONTENT_TYPES = ["text", "string", "longtext", "list", "number", "boolean", "select"]

export function inspectorFields(scene: EditableScene, workSpecs?: WorkParamSpecs): string {
  const { props, specs } = editorParams(scene, workSpecs)
  return Object.entries(specs)
    .map(([key, spec]) =>
      typeof spec === "object" && CONTENT_TYPES.includes(spec?.type)
        ? paramControl(key, { ...spec, label: spec.label ?? key }, getParam(props, key))
        : "",
    )
    .join("")
}

/**
 * Undefined tells setParam to delete the key. Scene code loses a blank text or an empty list this
 * way, while other scenes keep "" or []. An empty number field gives undefined, but "0" gives 0.
 */
function valueOfControl(control: Control, spec: InspectorSpec, previous: unknown, code: boolean): unknown {
  const { value } = control
  if (spec.type === "boolean") return (control as HTMLInputElement).checked
  if (spec.type === "color") return control.dataset.unset ? undefined : value
  if (spec.type === "number") return value.trim() ? Number(value) : undefined
  if (spec.type !== "list") return code && !value.trim() ? undefined : value
  // The previous list is needed because parseList takes from it, position by position, the values
  // that the text does not show.
  const list = parseList(spec, value, previous)
  return code && !list.length ? undefined : list
}

/** Only what the user touched is written: an untouched default stays a default. */
export function collectParams(container: ParentNode, scene: EditableScene, workSpecs?: WorkParamSpecs): void {
  const code = isCodeScene(scene)
  const holder = paramHolder(scene)
  // Read before the loop, which may overwrite holder.title. syncSceneTitle needs the old title to
  // tell a name that followed it from one that was set separately.
  const previousTitle = code ? holder.title : undefined
  const { specs } = editorParams(scene, workSpecs)
  // The touched mark stays on a control, so each call writes all controls touched so far again,
  // not just the latest one.
  for (const control of container.querySelectorAll<Control>("[data-param][data-touched]")) {
    const key = control.dataset.param as string
    const spec = specs[key]
    if (typeof spec === "object") setParam(holder, key, valueOfControl(control, spec, getParam(holder, key), code))
  }
  syncSceneTitle(scene, previousTitle)
  if (!code) mirrorOlderFields(scene)
}

/** The save migrates the edit view, and reads these fields when it does. */
function mirrorOlderFields(scene: EditableScene): void {
  const { id, params = {} } = scene.component ?? {}
  // The copies keep later edits of the parameters out of the older fields until the next
  // collection. A diagram takes all its parameters as one record, so its nodes are not also
  // written to scene.nodes.
  if (id === "motion.diagram") scene.diagram = structuredClone(params)
  else if (Array.isArray(params.nodes)) scene.nodes = structuredClone(params.nodes)
  if (Array.isArray(params.metrics)) scene.metrics = structuredClone(params.metrics)
}

/** What the player needs to show the scene as it is edited; nothing for scenes that it cannot change in place. */
export function scenePatch(scene: EditableScene): Fields | undefined {
  const { id, params } = scene.component ?? {}
  if (id === "classic.flow") return { heading: scene.title, steps: params?.nodes }
  if (id === "scene.code") return isRecord(params?.props) ? structuredClone(params.props) : { title: scene.title }
}

/** A module that declares its parameters without a title would be warned of one that it never asked for. */
export function takesTitle(scene: EditableScene, workSpecs: WorkParamSpecs): boolean {
  if (!isCodeScene(scene)) return false
  const { props, specs } = editorParams(scene, workSpecs)
  // A title is accepted if it is declared, if the scene already has one, or if the module has no
  // entry in the specs at all. A module that declares only "word", on a scene without a title,
  // gives false.
  return "title" in specs || "title" in props || !Object.hasOwn(workSpecs, String(scene.component?.params?.module))
}

/**
 * Call it once for each rendered set of controls. The listeners are new functions every time, so a
 * second call on the same controls would handle each input twice.
 */
export function bindInspectorFields(container: ParentNode, scene: EditableScene, editing: SceneEditing): void {
  function edited(control: Control): void {
    const key = control.dataset.param
    // A control without a parameter key is the one for the scene's name. It is written directly,
    // and copied to the title parameter where takesTitle allows it.
    if (key === undefined) {
      scene.title = control.value
      if (takesTitle(scene, editing.specs)) paramHolder(scene).title = control.value
    } else {
      // The mark has to be set first, because collectParams selects only touched controls.
      control.dataset.touched = "1"
      collectParams(container, scene, editing.specs)
    }
    const patch = scenePatch(scene)
    const spec = key === undefined ? undefined : editorParams(scene, editing.specs).specs[key]
    // A patch cannot take a value away, so an emptied field shows what will stand in for it.
    if (patch && key && typeof spec === "object" && isCodeScene(scene) && getParam(patch, key) === undefined) {
      // If a text with the default "Tea" is emptied, its key is deleted from the scene and the
      // patch carries "Tea". Without a default it carries "", or [] for a list.
      setParam(patch, key, spec.default ?? (spec.type === "list" ? [] : ""))
    }
    if (patch) editing.propsPatch(scene.id, patch)
    editing.markEdited()
  }

  for (const control of container.querySelectorAll<Control>("[data-param], [data-inspector-title]")) {
    const key = control.dataset.param
    const label = control.closest("label")
    control.dataset.zr ??= `editor.field.${key ?? "title"}`
    control.ariaLabel ||= (label?.querySelector("span") ?? label)?.textContent?.trim() || key || t("app.workTitle")
    control.addEventListener("input", () => {
      // The unset mark must be gone before the value is collected, or valueOfControl would return
      // undefined and the chosen colour would be dropped.
      if (control.type === "color") showColour(control, control.value)
      edited(control)
    })
    // A reset marks the control as unset and then runs the normal edit, which deletes the key
    // instead of storing a colour.
    label?.querySelector("[data-param-reset]")?.addEventListener("click", () => {
      showColour(control)
      edited(control)
    })
  }
}

function showColour(control: Control, colour?: string): void {
  if (colour) delete control.dataset.unset
  else control.dataset.unset = "1"
  const state = control.closest("label")?.querySelector("[data-param-state]")
  state?.replaceChildren(colour ?? t("app.workFollowingTheme"))
}

interface NarrationEditing {
  draft: EditableStoryboard | null
  index: TimelineIndex | null
  markEdited: () => void
}

export function editSentence(sentence: { id: string; sceneId?: string }, text: string, work: NarrationEditing): void {
  const { draft, index } = work
  if (!draft || draft.soundtrack) return
  // Sentence ids may repeat from scene to scene.
  const timed = index?.scenes.find(
    ({ id, sentences }) => (sentence.sceneId ?? id) === id && sentences.some(other => other.id === sentence.id),
  )
  const scene = draft.scenes.find(({ id }) => id === timed?.id)
  if (!timed || !scene) return
  const edited = draft.sentences?.[scene.id] ?? []
  // Each other line takes its text from the earlier edit with the same id, then from the one at
  // the same position, and last from the compiled film.
  const sentences = timed.sentences.map(({ id, text: compiled }, at) => ({
    id,
    text: id === sentence.id ? text : ((edited.find(other => other.id === id) ?? edited[at])?.text ?? compiled),
  }))
  draft.sentences = { ...draft.sentences, [scene.id]: sentences }
  scene.narration = sentences.map(line => line.text).join("\n")
  work.markEdited()
}

export function collectCodeTransition(container: ParentNode, scene: EditableScene): void {
  const kindControl = container.querySelector<Control>("[data-transition-kind]")
  const durationControl = container.querySelector<Control>("[data-transition-duration]")
  if (!kindControl?.dataset.touched && !durationControl?.dataset.touched) return
  // Read before both fields are deleted below. A transition that is not a record counts as none.
  const previous: Fields = [scene.transitionOut, scene.transition].find(isRecord) ?? {}
  delete scene.transition
  delete scene.transitionOut
  const kind = kindControl?.value
  // An empty kind means no transition, and both fields stay deleted.
  if (!kind) return
  // With the same kind, the fields that have no control here survive. With another kind only the
  // overlap is carried over, and a cut always lasts 0.
  scene.transitionOut = {
    ...(previous.kind === kind && previous),
    kind,
    duration: kind === "cut" ? 0 : Number(durationControl?.value),
    overlap: previous.overlap ?? "anchor",
  }
}
