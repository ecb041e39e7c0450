/*
 * Tests the example storyboards from two sides. The first test calls the builder directly with an
 * invented entry and no examples, and compares the props of both scenes as one source of content
 * after another falls away. The second takes the built-in templates through the stored examples,
 * validates each board, and checks its props against the declared parameters.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { validateStoryboardDetailed } from "../../../contracts/board/storyboard-validation.ts"
import { sceneParamWarnings, templateParamSpecs } from "../code/template-meta.ts"
import { builtinTemplates } from "./catalog.ts"
import { buildTemplateExampleBoard } from "./template-example-board.ts"
import { templateExampleBoard } from "./template-examples.ts"

const entry = { no: "T90", id: "wave", title: "海浪", slots: ["heading", "items"] }
const propsOf = (board: ReturnType<typeof buildTemplateExampleBoard>) =>
  board.scenes.map(scene => scene.component.params.props)

test("without an example, a template shows its defaults, and without those its name", () => {
  const text = (value: unknown) => ({ label: "标题", type: "text" as const, default: value })
  // Only heading comes through: a key with a dot and a parameter given as a bare description
  // supply no default.
  const params = { heading: text("潮"), "footer.label": text("x"), note: text(""), from: "说明" }
  assert.deepEqual(propsOf(buildTemplateExampleBoard({ ...entry, params }, { withDefaults: true })), [
    { heading: "潮" },
    { heading: "潮" },
  ])
  // An empty list is a declared default but does not count as content, so the name is shown and
  // items disappears from the props.
  const empty = { heading: text(""), items: { label: "项", type: "list" as const, default: [] } }
  const named = [{ heading: "海浪" }, { heading: "编辑第二幕" }]
  assert.deepEqual(propsOf(buildTemplateExampleBoard({ ...entry, params: empty }, { withDefaults: true })), named)
  assert.deepEqual(propsOf(buildTemplateExampleBoard({ ...entry, params })), named)
  // With no slot for a heading there is nowhere to put the name.
  assert.deepEqual(propsOf(buildTemplateExampleBoard({ ...entry, slots: ["items"] })), [{}, {}])

  // English takes neither defaults nor slots into account, so without an example the fixed heading
  // is used and the props stay empty.
  const english = buildTemplateExampleBoard(entry, { language: "en", withDefaults: true })
  assert.deepEqual(
    [english.title, english.scenes[1].title, english.scenes[1].component.params.props],
    ["T90 example", "Moving words", {}],
  )
})

test("every template's example is a valid storyboard whose props fit the template", async () => {
  const specs = templateParamSpecs()
  for (const template of await builtinTemplates()) {
    for (const options of [{}, { withDefaults: true }, { language: "en" }]) {
      const board = templateExampleBoard(template, options)
      const name = `${template.no} ${JSON.stringify(options)}`
      assert.deepEqual(validateStoryboardDetailed(board).errors, [], name)
      // A template without declared parameters has nothing to compare its props with.
      if (!Object.keys(template.params ?? {}).length) continue
      assert.deepEqual(
        sceneParamWarnings(board, specs).map(({ message }) => message),
        [],
        name,
      )
    }
  }
})
