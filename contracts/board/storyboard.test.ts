/*
 * Holds the storyboard contract to its rules by feeding plain boards to the schemas and helpers
 * and checking the issues that come back. Two valid boards, `rain` and `launch`, are the base;
 * tests spread a copy of one, change a part and read the result through `issuesOf`. The boards are
 * shared between tests, so they must not be changed in place. The last two tests turn the schema
 * into JSON Schema and let Ajv judge the same boards, with `withNulls` writing what a drafting
 * model would and `objectsIn` collecting the object schemas to inspect.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { Ajv } from "ajv"
import { durationBudget } from "./duration-budget.ts"
import {
  buildAiSchema,
  componentIds,
  componentStyles,
  isPureVisualScene,
  storyboardSchema,
  stripNulls,
  toJsonSchema,
} from "./storyboard.ts"

const VIDEO = "0123456789abcdef01234567-0123456789ab"

/**
 * Several tests rely on its details: there are two scenes, the second is "condense", and the music
 * refers to that id. Renaming or removing a scene breaks the reference as well.
 */
const rain = {
  contractVersion: 3,
  title: "雨是怎么来的",
  sourceTitle: "小学科学三年级上册",
  scenes: [
    {
      id: "evaporate",
      title: "海水变成水蒸气",
      kicker: "第一步",
      narration: "太阳晒热海面，一部分水变成看不见的水蒸气，升到空中。",
      component: { id: "motion.symbol", version: 1, params: { visual: "globe" } },
      transition: { kind: "crossfade", duration: 0.5 },
    },
    {
      id: "condense",
      title: "云里发生了什么",
      narration: "水蒸气遇冷，聚成小水滴。小水滴越来越重，就落下来成为雨。",
      component: {
        id: "motion.diagram",
        version: 1,
        params: {
          layout: "pipeline",
          nodes: [
            { id: "vapour", label: "水蒸气" },
            { id: "cloud", label: "云" },
            { id: "drops", label: "雨滴" },
          ],
          edges: [
            { from: "vapour", to: "cloud", label: "遇冷" },
            { from: "cloud", to: "drops" },
          ],
        },
      },
      hold: 1.5,
    },
  ],
  music: { mood: "calm", changes: [{ sceneId: "condense", mood: "bright" }] },
}

/**
 * Covers what `rain` lacks: scene code with free props, and a clip scene with empty narration,
 * which the schema itself accepts.
 */
const launch = {
  contractVersion: 3,
  title: "Notes that answer back",
  scenes: [
    {
      id: "open",
      title: "Your notes, one question away",
      narration: "You wrote it down. Now you can't find it.",
      component: {
        id: "scene.code",
        params: { module: "keynote-reveal", props: { title: "Ask your notes", n: [1, 2] } },
      },
    },
    {
      id: "demo",
      title: "Ask in plain words",
      narration: "",
      component: { id: "media.userClip" },
      clip: { assetId: VIDEO, startSeconds: 2, endSeconds: 9.5, audio: "keep" },
      duration: { mode: "clip" },
    },
  ],
}

/**
 * One "path: message" line per issue, in the order the schema raised them; an empty list means the
 * board is valid.
 */
function issuesOf(board: unknown) {
  const { error } = storyboardSchema.safeParse(board)
  return (error?.issues ?? []).map(issue => `${issue.path.join(".")}: ${issue.message}`)
}

test("boards as people write them pass unchanged", () => {
  // Comparing with the input shows that parsing neither adds defaults nor drops fields.
  for (const board of [rain, launch]) assert.deepEqual(storyboardSchema.parse(board), board)
})

test("a board may have a single scene only for a clip, an outside film or a song", () => {
  const [scene] = rain.scenes
  const alone = ["scenes: 请使用 2～120 个场景；单段用户视频可单幕"]
  const outside = { id: "external.remotion", params: { source: "source", composition: "Intro" } }
  const soundtrack = { assetId: "a".repeat(40), lyrics: [{ text: "下雨天", start: 1, end: 3 }] }
  // An empty list gets the same message as a single scene, because the schema states no minimum
  // and the count is checked with the cross-scene rules.
  const cases: [board: object, issues: string[]][] = [
    [{ scenes: [scene] }, alone],
    [{ scenes: [] }, alone],
    [{ scenes: [{ ...scene, clip: { assetId: VIDEO } }] }, []],
    [{ scenes: [{ ...scene, component: outside }] }, []],
    [{ scenes: [{ ...scene, lyricRange: [0, 1] }], soundtrack }, []],
  ]
  // The music is taken out because its change names "condense", which these boards lack; it would
  // add an issue of its own.
  for (const [board, issues] of cases) assert.deepEqual(issuesOf({ ...rain, music: undefined, ...board }), issues)
})

test("references between scenes are checked once the fields are sound", () => {
  const [first, second] = rain.scenes
  const music = {
    changes: [
      { sceneId: "condense", mood: "calm" },
      { sceneId: "snow", mood: "calm" },
    ],
  }
  // The third scene repeats the id "evaporate" and has a lyric range without a soundtrack. The
  // first music change finds its scene, so only index 1 is refused. Issues about scenes come
  // before those about music, as the schema checks them in that order.
  assert.deepEqual(issuesOf({ ...rain, scenes: [first, second, { ...first, lyricRange: [0, 2] }], music }), [
    "scenes.2.id: 场景编号重复：evaporate",
    "scenes.2.lyricRange: lyricRange 需要 soundtrack",
    "music.changes.1.sceneId: 配乐变化引用了不存在的场景：snow",
  ])
})

test("a component takes its own parameters, and only scene code has free ones", () => {
  const withComponent = (component: object) =>
    issuesOf({ ...rain, scenes: [{ ...rain.scenes[0], component }, rain.scenes[1]] })
  assert.deepEqual(withComponent({ id: "story.readAlong" }), [])
  // Only the number of issues is fixed here, not their wording.
  assert.deepEqual(withComponent({ id: "story.readAlong", params: { text: "从前" } }).length, 1)
  assert.deepEqual(withComponent({ id: "scene.code", params: { module: "Intro" } }).length, 1)
  assert.deepEqual(
    withComponent({ id: "chart.metrics", params: { metrics: [{ label: "销量", value: "12", unit: "万" }] } }).length,
    1,
  )
  // "constructor" is a name that plain objects inherit. It must be refused as an unknown id, not
  // found by a careless lookup.
  assert.match(withComponent({ id: "constructor" })[0], /^scenes\.0\.component\.id: /)
  // A new component has to be counted here and, by the next check, given an entry in
  // `componentStyles`.
  assert.equal(componentIds.length, 12)
  assert.deepEqual(Object.keys(componentStyles).sort(), [...componentIds].sort())
})

test("the rules of a diagram", () => {
  const nodes = (...ids: string[]) => ids.map(id => ({ id, label: `节点 ${id}`, kind: "card" }))
  // Issues are compared as a list, so their order counts. In "all checks run" the edge a → a is
  // only a self-reference, since node "a" exists, while y → y breaks two rules and is reported
  // twice.
  const cases: [name: string, params: object, issues: string[]][] = [
    ["prefixes pair", { layout: "beforeAfter", nodes: nodes("a-x", "b-x", "a-y", "b-y"), emphasis: "b-x" }, []],
    [
      "prefixes do not pair",
      { layout: "beforeAfter", nodes: nodes("a-x", "b-y"), emphasis: "b-y" },
      ["pairs: 没有 pairs 时 beforeAfter 节点须用成对的 a-/b- 前缀"],
    ],
    [
      "pairs leave a node out",
      {
        layout: "beforeAfter",
        nodes: nodes("paper", "app", "queue", "booking"),
        pairs: [{ from: "paper", to: "app" }],
        emphasis: "app",
      },
      ["pairs: beforeAfter 的 pairs 必须恰好覆盖每个节点一次"],
    ],
    [
      "numbered needs emphasis",
      { layout: "hub", nodes: nodes("a", "b"), numbered: false },
      ["emphasis: hub 的 emphasis 必须是一个节点 id"],
    ],
    [
      "all checks run",
      {
        layout: "pipeline",
        nodes: nodes("a", "a"),
        edges: [
          { from: "a", to: "a" },
          { from: "a", to: "z" },
          { from: "y", to: "y" },
        ],
      },
      [
        "nodes: 图示节点编号必须唯一",
        "edges: 连线不能指向自身：a",
        "edges: 连线引用了不存在的节点：a → z",
        "edges: 连线引用了不存在的节点：y → y",
        "edges: 连线不能指向自身：y",
      ],
    ],
    [
      "evidence without a kind",
      { layout: "listEvidence", nodes: [...nodes("a", "b"), { id: "c", label: "截图" }], emphasis: "a" },
      ["nodes: listEvidence 节点只能是 card/screen/document"],
    ],
    [
      "a statement without its highlight",
      { layout: "statement", nodes: nodes("a"), emphasis: "a", highlight: "雨" },
      ["highlight: statement 的 highlight 必须包含在节点标签内"],
    ],
    [
      "too many nodes",
      { layout: "split", nodes: nodes(..."abcdefghi") },
      ["nodes: split 图示的节点数只能是 2/3/4/5/6/7/8"],
    ],
  ]
  for (const [name, params, issues] of cases) {
    // Empty edges are the default, and a case that lists its own replaces them.
    const component = { id: "motion.diagram", params: { edges: [], ...params } }
    const found = issuesOf({ ...rain, scenes: [rain.scenes[0], { ...rain.scenes[1], component }] })
    // The case name is the assertion message, so a failure tells which row broke.
    assert.deepEqual(
      found,
      issues.map(issue => `scenes.1.component.params.${issue}`),
      name,
    )
  }
})

test("a silent scene of a fixed length is purely visual", () => {
  const fixed = { mode: "fixed", seconds: 4 }
  // Narration of whitespace alone counts as silent.
  assert.equal(isPureVisualScene({ narration: " \n", duration: fixed }), true)
  assert.equal(isPureVisualScene({ narration: "你好", duration: fixed }), false)
  // Seconds alone are not enough: the mode must be "fixed".
  assert.equal(isPureVisualScene({ narration: "", duration: { mode: "clip", seconds: 4 } }), false)
  assert.equal(isPureVisualScene({ narration: "" }), false)
})

test("the writing budget follows the target length", () => {
  // Each row gives seconds, scenes, characters and whether the length is experimental. The longest
  // length asks for 120 scenes, which is also the most that a board may have.
  const cases = [
    [1, 2, 20, false],
    [12, 2, 22, false],
    [30, 3, 68, false],
    [60, 5, 144, false],
    [240, 20, 576, false],
    [1800, 120, 4536, true],
  ] as const
  for (const [seconds, scenes, characters, experimental] of cases) {
    assert.deepEqual(durationBudget(seconds), { seconds, scenes, characters, experimental })
  }
  // Zero is refused, although the message gives the range as starting from 0, and so is 1801, one
  // above the upper limit. NaN needs its own case because every comparison with it is false.
  for (const seconds of [0, -1, 1801, Number.NaN]) {
    assert.throws(() => durationBudget(seconds), { message: "编稿时长需要在 0～1800 秒之间" })
  }
})

test("agents get a schema that judges boards as the contract does", () => {
  // Loose mode keeps Ajv from throwing on keywords it does not know, and the format is registered
  // by name only, so it accepts any value.
  const accepts = new Ajv({ strict: false, formats: { "date-time": true } }).compile(toJsonSchema(storyboardSchema))
  assert.equal(accepts(rain), true)
  assert.equal(accepts(launch), true)
  // `subtitle` is a field of the board, not of a scene, so the strict scene object refuses it.
  assert.equal(accepts({ ...rain, scenes: [{ ...rain.scenes[0], subtitle: "?" }] }), false)
})

test("a drafting model fills every field, leaves out with null, and uses only the offered components", () => {
  const schema = buildAiSchema({ ids: ["motion.symbol", "motion.diagram"] })
  const accepts = new Ajv({ strict: false }).compile(schema)
  // The offered schema has no `contractVersion`, and `withNulls` passes unknown fields through, so
  // it is taken out before the draft is judged. It is added back for the parse below.
  const { contractVersion, ...drafted } = withNulls(schema, rain)
  assert.equal(accepts(drafted), true, JSON.stringify(accepts.errors))
  // The first scene now uses scene.code, which is not among the two ids offered.
  assert.equal(
    accepts({ ...drafted, scenes: [{ ...drafted.scenes[0], component: launch.scenes[0].component }] }),
    false,
  )
  assert.deepEqual(storyboardSchema.parse({ contractVersion: 3, ...stripNulls(drafted) }), rain)

  // A service that enforces the schema refuses open objects and optional fields.
  for (const node of objectsIn(schema)) {
    assert.equal(node.additionalProperties, false)
    // Compared in order as well, so `required` must list the names as `properties` does.
    assert.deepEqual(node.required, Object.keys(node.properties))
  }
})

/** What a model writes that must fill every field of the schema: the value, and null for what it lacks. */
function withNulls(schema: any, value: any): any {
  const branches = schema.anyOf ?? [schema]
  // Options of a union are told apart by a constant `id` or `kind`. An option without such a
  // constant fits any value.
  const fits = (branch: any) => !branch.properties?.id?.const || branch.properties.id.const === value.id
  const kind = (branch: any) => !branch.properties?.kind?.const || branch.properties.kind.const === value.kind
  const branch = branches.find((option: any) => option.type !== "null" && fits(option) && kind(option))
  // A nullable union is nested: the option that is not null holds the real options, so the search
  // starts again inside it.
  if (branch.anyOf) return withNulls(branch, value)
  if (Array.isArray(value)) return value.map(entry => withNulls(branch.items, entry))
  if (typeof value !== "object") return value
  const blank = Object.fromEntries(Object.keys(branch.properties).map(name => [name, null]))
  const filled = Object.entries(value).map(([name, field]) => [
    name,
    branch.properties[name] ? withNulls(branch.properties[name], field) : field,
  ])
  // The nulls come first and the given fields replace them; what remains null is what the value
  // lacks.
  return { ...blank, ...Object.fromEntries(filled) }
}

function objectsIn(schema: any): any[] {
  // Walks every value of the schema, so object schemas are found at any depth, including inside
  // unions and array items. Strings, numbers and null end the walk.
  if (typeof schema !== "object" || schema === null) return []
  const inner = Object.values(schema).flatMap(objectsIn)
  return schema.type === "object" && schema.properties ? [schema, ...inner] : inner
}
