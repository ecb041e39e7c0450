/*
 * Exercises the inspector's field, title, list and sentence functions on small hand-made scenes,
 * with no page behind them: markup is checked as a string, and edits by looking at the object that
 * was passed in. Those functions write in place, so a test keeps hold of its scene or draft and
 * compares it after the call. Where several edits follow each other on one object, their order is
 * part of what is tested.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import {
  editorParams,
  editSentence,
  inspectorFields,
  parseList,
  setParam,
  syncSceneTitle,
  takesTitle,
} from "./scene-edit.ts"
import { type EditableScene, type EditableStoryboard, listText } from "./scene-params.ts"

/**
 * The module is named "card", so a spec table has to use the key "card" to apply to this scene.
 * With any other key the scene counts as undeclared.
 */
const codeScene = (props: object): EditableScene => ({
  id: "a",
  component: { id: "scene.code", params: { module: "card", props } },
})

test("a key that would reach every object of the page gets no control and is never written", () => {
  const spec = { label: "Name", type: "text" } as const
  const keys = ["__proto__.x", "a.constructor.prototype.x", "name"]
  const markup = inspectorFields(codeScene({}), { card: Object.fromEntries(keys.map(key => [key, spec])) })
  assert.deepEqual(markup.match(/data-param="[^"]*"/g), ['data-param="name"'])
  // Both unsafe keys make setParam return before it creates any parent, so only "name" arrives.
  // The last assertion looks through the prototype chain of a fresh object, which a write to the
  // shared prototype would show.
  const holder = {}
  for (const key of keys) setParam(holder, key, 1)
  assert.deepEqual(holder, { name: 1 })
  assert.equal("x" in {}, false)
})

test("labels, values and options stay text, and a value outside the options is kept", () => {
  const attack = '"><img src=x onerror=alert(1)>'
  const markup = inspectorFields(codeScene({ text: attack, long: `</textarea>${attack}`, kind: attack }), {
    card: {
      text: { label: attack, type: "text", default: attack, help: attack },
      long: { label: "Long", type: "longtext" },
      kind: { label: "Kind", type: "select", options: [{ value: "bar", label: attack }] },
      size: { label: "Size", type: "number", min: attack as never },
      tint: { label: "Tint", type: "color" },
      note: "only documented",
    },
  })
  // "tint" is missing because color is not among the types that inspectorFields renders, and
  // "note" because its spec is a plain text.
  assert.doesNotMatch(markup, /<img|"tint"|"note"/)
  assert.match(markup, /<option value="&quot;&gt;&lt;img[^>]* selected>/)
})

test("a scene's name follows its title as far as a name may be long, unless the author gave it another", () => {
  const long = "Because the wind moves the little flame"
  // Each row holds the scene's name, the title before, the title after and the expected name. In
  // the second row the name equals the shortened old title, not the full one, and still has to
  // count as unchanged by the author.
  const cases = [
    ["Why?", "Why?", long, "Because the wind moves the…"],
    ["Because the wind moves the…", long, "Why?", "Why?"],
    ["My opening", "Why?", long, "My opening"],
  ]
  for (const [name, before, title, expected] of cases) {
    const scene = { ...codeScene({ title }), title: name }
    syncSceneTitle(scene, before)
    assert.equal(scene.title, expected)
  }
})

test("a list is read back from its text with what has no control", () => {
  const spec = {
    item: [
      { key: "label", label: "Label" },
      { key: "value", label: "Value", type: "number" },
    ],
  } as const
  const before = [{ label: "Rain", value: 12, icon: "cloud" }, { label: "Sun" }]
  assert.deepEqual(parseList(spec, listText(spec, before), before), before)
  // Blank lines go before positions are counted, so Snow is item 0 and inherits the icon of Rain.
  // Fog is item 1, and "thick" stays text because it is no finite number.
  assert.deepEqual(parseList(spec, " Snow | 3 \n\n Fog | thick", before), [
    { icon: "cloud", label: "Snow", value: 3 },
    { label: "Fog", value: "thick" },
  ])
  assert.deepEqual(parseList({ item: "number" }, "1.5\nmany"), [1.5, "many"])
})

test("a key with [] stands for every element, and an emptied parent goes with its last key", () => {
  const specs = { "motion.diagram": { "component.params.nodes[].label": { label: "Node", type: "text" as const } } }
  const diagram = (params: object): EditableScene => ({
    id: "d",
    component: { id: "motion.diagram", params: { ...params } },
  })
  const expanded = editorParams(diagram({ nodes: [{}, {}] }), specs).specs
  assert.deepEqual(Object.keys(expanded), ["component.params.nodes.0.label", "component.params.nodes.1.label"])
  assert.deepEqual(editorParams(diagram({}), specs).specs, {})

  const holder = { left: { size: 2 }, title: "Tea" }
  setParam(holder, "left.size", undefined)
  assert.deepEqual(holder, { title: "Tea" })
})

test("editing one line keeps the earlier edit of another, and a song takes none", () => {
  const sentences = ["One.", "Two."].map((text, at) => ({ id: `s${at}`, text }))
  const index = { scenes: [{ id: "a", sentences }] } as TimelineIndex
  const draft: EditableStoryboard = { scenes: [{ id: "a", narration: "One. Two." }] }
  const work = { draft, index, markEdited() {} }
  // Without a sceneId the first scene that has a sentence "s1" is taken. The next edit must find
  // "Second." in draft.sentences, since the index still says "Two.".
  editSentence({ id: "s1" }, "Second.", work)
  editSentence({ id: "s0", sceneId: "a" }, "First.", work)
  assert.equal(draft.scenes[0]?.narration, "First.\nSecond.")
  // An empty soundtrack object is enough to refuse the edit.
  draft.soundtrack = {}
  editSentence({ id: "s0" }, "Sung.", work)
  assert.equal(draft.scenes[0]?.narration, "First.\nSecond.")
})

test("a scene's name becomes its title parameter, unless its module declares others only", () => {
  const spec = { label: "Word", type: "text" } as const
  assert.equal(takesTitle(codeScene({}), { card: { title: spec } }), true)
  assert.equal(takesTitle(codeScene({}), {}), true)
  assert.equal(takesTitle(codeScene({}), { card: { word: spec } }), false)
  assert.equal(takesTitle(codeScene({ title: "given" }), { card: { word: spec } }), true)
})
