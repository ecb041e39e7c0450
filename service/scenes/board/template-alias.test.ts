/*
 * Checks which template module and props templateFor picks for a scene, and how marked words in a
 * text are split. Short boards go through renderBoard first, so the templates see scenes in the
 * form that it returns. The helpers build on one another: `diagram` calls `drawn`, which puts a
 * single scene into `film` and asks for index 0.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { parseEmphasis } from "./emphasis.ts"
import { renderBoard } from "./registry.ts"
import { templateFor } from "./template-alias.ts"

function film(scenes: object[], project: object = {}): any {
  // The defaults come first, so a case can replace any of them. The title has a marked word on
  // purpose: the expected props show where the marks are kept and where only plain text may
  // arrive.
  const full = scenes.map((scene, i) => ({ id: `s${i}`, title: "==潮汐==来了", narration: "一句话。", ...scene }))
  // Project fields are laid over the finished board, so they reach templateFor without passing
  // through renderBoard.
  return { ...renderBoard({ title: "影片", scenes: full }).board, ...project }
}
const drawn = (component: object, scene: object = {}) => templateFor(film([{ component, ...scene }]), 0)
const diagram = (layout: string, count: number, edges: object[], more: object = {}) => {
  const nodes = Array.from({ length: count }, (_, i) => ({ id: `n${i}`, label: `节点${i}`, kind: "server" }))
  return drawn({ id: "motion.diagram", params: { layout, nodes, edges, ...more } })!
}

test("marked words are found on one line only", () => {
  // A part in brackets is an emphasised one. Surplus signs stay as text, as in "===x===", and a
  // pair with nothing or a line break between its marks is no emphasis.
  for (const [text, parts] of [
    ["a ==b== c", ["a ", ["b"], " c"]],
    ["==x==", [["x"]]],
    ["===x===", ["=", ["x"], "="]],
    ["====", ["===="]],
    ["==a\nb==", ["==a\nb=="]],
    ["", [""]],
  ] as const) {
    const found = parseEmphasis(text).map(part => (part.emphasis ? [part.text] : part.text))
    assert.deepEqual(found, parts)
  }
})

test("every built-in component has a template that draws it", () => {
  // Four bullets are given but three are drawn: in a comparison A and B become the titles and C
  // the first item on the left.
  const bullets = ["A", "B", "C", "D"]
  assert.deepEqual(drawn({ id: "classic.card", params: { role: "comparison" } }, { bullets }), {
    module: "compare-two",
    props: {
      heading: "潮汐来了",
      left: { label: "甲", title: "A", items: ["C"] },
      right: { label: "乙", title: "B", items: [] },
    },
  })
  // With an English title the sides are labelled A and B instead of 甲 and 乙.
  const english = drawn({ id: "classic.card", params: { role: "comparison" } }, { title: "Two tides", bullets })
  assert.deepEqual(english?.props.right, { label: "B", title: "B", items: [] })
  assert.deepEqual(drawn({ id: "classic.card" }, { bullets }), {
    module: "three-points",
    props: { heading: "==潮汐==来了", points: ["A", "B", "C"] },
  })
  // An empty node list falls back to the bullets.
  assert.deepEqual(drawn({ id: "classic.flow", params: { nodes: [] } }, { bullets })?.props.steps, ["A", "B", "C"])
  assert.equal(drawn({ id: "story.readAlong" })?.props.title, "潮汐来了")
  for (const id of ["scene.code", "external.remotion", "media.userClip", "remix.passthrough"]) {
    assert.equal(drawn({ id, params: {} }), null)
  }
  // The component is deleted only after rendering, so the template has to follow from the visual
  // style alone.
  const old = film([{ component: { id: "scene.code", params: {} } }], { visualStyle: "story" })
  delete old.scenes[0].component
  assert.equal(templateFor(old, 0)?.module, "story-illustration")
})

test("a diagram is drawn by what its connections say", () => {
  const choice = (to: string, label?: string) => ({ from: "n0", to, kind: "choice", label })
  const node = (i: number, more = {}) => ({ label: `节点${i}`, glyph: "network", ...more })
  // The fourth node has no connection and is not drawn. The label of a choice becomes the
  // condition of the node it leads to, and the emphasised id turns into the index 2.
  assert.deepEqual(diagram("split", 4, [choice("n1"), choice("n2", "若晴")], { emphasis: "n2" }).props, {
    heading: "==潮汐==来了",
    mode: "branch",
    nodes: [node(0), node(1), node(2, { condition: "若晴" })],
    selected: 2,
  })
  assert.equal(diagram("split", 3, []).props.mode, "sequence")
  // The same gate connection needs three nodes; with two, the diagram falls back to a sequence.
  assert.equal(diagram("hub", 3, [{ from: "n0", to: "n1", kind: "gate" }]).props.mode, "gate")
  assert.equal(diagram("hub", 2, [{ from: "n0", to: "n1", kind: "gate" }]).props.mode, "sequence")
  // Ten nodes go in and eight are drawn.
  const evidence = diagram("listEvidence", 10, []).props as any
  assert.deepEqual([evidence.layout, evidence.nodes.length], ["grid", 8])
  assert.deepEqual(diagram("statement", 1, []), {
    module: "title-statement",
    props: { kicker: "", title: "节点0", subtitle: "潮汐来了" },
  })
})

test("symbols that follow each other morph", () => {
  const symbol = (params: object) => ({ component: { id: "motion.symbol", params } })
  const metrics = [{ label: "水位", value: 12, unit: "米" }]
  // The second symbol starts from the "key" of the first. The third starts from "scatter" again,
  // although "shield" came before it, because that scene has an entry in `sceneMedia`.
  const project = film([symbol({ visual: "key" }), symbol({ metrics }), symbol({})], { sceneMedia: { s1: {} } })
  const props = project.scenes.map((_: unknown, i: number) => templateFor(project, i)?.props)
  assert.deepEqual(
    props.map(({ from, visual }: any) => [from, visual]),
    [
      ["scatter", "key"],
      ["key", "shield"],
      ["scatter", "shield"],
    ],
  )
  // Label, value and unit are joined into one text, and the footer counts scenes from 1.
  assert.deepEqual(props[1].labels, ["水位 12米"])
  assert.deepEqual(props[1].footer, { label: "影片", index: 2, total: 3 })
})
