// The storyboard that a template is opened with: something to look at and to edit, without a style or a length.
import type { ParamSpec } from "../../../contracts/code/scene-code.ts"

type Props = Record<string, any>

export type ExampleEntry = {
  no: string
  id: string
  title: string
  slots?: readonly string[]
  params?: Record<string, ParamSpec | string>
}

/** By template number: scenes in Chinese, the props alone in English. */
export type TemplateExamples = Record<string, any>

type ExampleOptions = { withDefaults?: boolean; language?: string; examples?: TemplateExamples }

const ENGLISH_NARRATION = [
  "An idea takes shape. A clear story begins. Make it your own.",
  "Edit the words. Refine the scene. Then play it again.",
]

export function buildTemplateExampleBoard(
  entry: ExampleEntry,
  { withDefaults = false, language, examples = {} }: ExampleOptions = {},
) {
  const { no, id, title } = entry
  // Only an own key counts as an example; a template without one goes on to its defaults or its
  // name.
  const example = Object.hasOwn(examples, no) ? examples[no] : undefined
  // Each scene gets its own copy of the props. The English and default paths hand one object to
  // both scenes, so without the copy an edit to one would change the other, and even the stored
  // examples.
  const board = (name: string, scenes: { title: string; narration: string; props: Props }[]) => ({
    contractVersion: 3,
    title: name,
    scenes: scenes.map(({ title, narration, props }, i) => ({
      id: `scene-${i + 1}`,
      title,
      narration,
      component: { id: "scene.code", params: { module: id, props: structuredClone(props) } },
    })),
  })

  if (language === "en") {
    // An English example is the props object itself, not a list of scenes, so both scenes show the
    // same props under different narration.
    const props: Props = example ?? {}
    const heading = String(props.title ?? props.heading ?? props.headline ?? props.text ?? "Moving words")
    return board(
      `${no} example`,
      ENGLISH_NARRATION.map(narration => ({ title: heading, narration, props })),
    )
  }
  if (example) {
    const scenes = example as { narration: string; props: Props }[]
    return board(
      `${title}示例`,
      scenes.map(({ narration, props }) => ({ title: props.title ?? props.heading, narration, props })),
    )
  }

  const defaults = withDefaults ? declaredDefaults(entry) : {}
  // One default with content is enough to use them all, empty ones included; zero and false count
  // as content. Only when every default is empty does the heading take over.
  const filled = Object.values(defaults).some(value => !isEmpty(value))
  const propsFor = (text: string) => (filled ? defaults : headingProps(entry, text))
  return board(`${title}示例`, [
    {
      title: `${title}开场`,
      narration: `这里展示${title}模板，请把这句话换成自己的旁白。`,
      props: propsFor(title),
    },
    {
      title: `${title}延续`,
      narration: "这里是第二幕，请继续修改文字、参数或模板代码。",
      props: propsFor("编辑第二幕"),
    },
  ])
}

function declaredDefaults({ params = {} }: ExampleEntry): Props {
  const declared = Object.entries(params).flatMap(([key, spec]) => {
    const value = typeof spec === "string" ? undefined : spec?.default
    // Returning an empty array from flatMap drops the parameter. A dotted key is left out because
    // it would become a flat prop of that name.
    return key.includes(".") || value === undefined || value === "" ? [] : [[key, value]]
  })
  return Object.fromEntries(declared)
}

const isEmpty = (value: unknown) => value === "" || value === null || (Array.isArray(value) && !value.length)

function headingProps({ slots = [] }: ExampleEntry, text: string): Props {
  // The order of this list decides, not that of the slots: slots heading and title give title.
  const name = ["title", "heading", "headline"].find(candidate => slots.includes(candidate))
  return name ? { [name]: text } : {}
}
