/*
 * Takes storyboards along the registry's whole route: older boards are migrated to contract
 * version 3, a current board is turned into the one that is drawn, and the edited view is saved
 * back through migration. Three small builders make the boards, so a test states just the fields
 * that matter to it. No state outlives a test, and their order is free. Most expectations are
 * strict deep comparisons, so a field that should have been dropped fails a test as surely as a
 * missing one.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { validateStoryboardDetailed } from "../../../contracts/board/storyboard-validation.ts"
import { editView, inferStyle, migrateStoryboard, renderBoard, sceneSentences } from "./registry.ts"

/**
 * The given scene is spread last and may replace a default. Ids follow position (s0, s1, …), and
 * the asset and hold keys expected further down are built from them.
 */
const lite = (...scenes: object[]) => ({
  contractVersion: 3,
  title: "潮汐",
  scenes: scenes.map((scene, i) => ({ id: `s${i}`, title: "标题", narration: "一句话。", ...scene })),
})
/**
 * Carries no contractVersion unless `board` brings one, which is what sends it through migration.
 * The fixed scene id "a" reappears in the expected error paths and notes.
 */
const old = (scene: object, board: object = {}) => ({
  title: "潮汐",
  ...board,
  scenes: [{ id: "a", title: "标题", ...scene }],
})
const componentOf = (scene: object, settings = {}, board = {}) =>
  migrateStoryboard(old(scene, board), settings).board.scenes[0].component

test("a sentence's id follows from its text and how often it came before", () => {
  // The count runs per text: the two equal sentences end in -1 and -2, and the third starts again
  // at -1.
  const ids = sceneSentences("潮水来了。潮水来了。月亮。").map(({ id }) => id)
  assert.match(ids[0], /^s-[0-9a-f]{16}-1$/)
  assert.equal(ids[1], `${ids[0].slice(0, -1)}2`)
  // Position plays no part in the id. The sentence now stands second and still has the id it had
  // when it stood first.
  assert.equal(sceneSentences("月亮。潮水来了。")[1].id, ids[0])
  assert.deepEqual(sceneSentences(), [])
})

test("a board of the current contract passes untouched", () => {
  const board = { ...lite({ component: { id: "scene.code", params: { module: "x" } } }), particleTrack: {} }
  const migrated = migrateStoryboard(board)
  // Strict equality on objects compares identity, so the very same board must come back, not an
  // equal copy.
  assert.equal(migrated.board, board)
  assert.deepEqual([migrated.settings, migrated.notes], [{}, []])
  assert.equal(migrateStoryboard("x").board, "x")
})

test("a board of version 2 keeps its scenes, its settings and its transitions", () => {
  // The wipe names b and c and ends up on b, the scene it leaves. The cut after 7 matches none of
  // the three scenes and leaves no trace. The crossfade names no place and lands on c, third in
  // its list as c is among the scenes.
  const board = {
    contractVersion: 2,
    title: "潮汐",
    subtitle: "",
    profile: "classic",
    profileSettings: { styleFloors: { cuts: { maxHardCuts: 2 } } },
    outro: null,
    music: { mood: "calm" },
    transitions: [{ between: ["b", "c"], kind: "wipe", duration: 1 }, { after: 7, kind: "cut" }, { kind: "crossfade" }],
    scenes: [
      {
        id: "a",
        title: "开场",
        role: "intro",
        capability: { id: "classic.card" },
        durationMode: "fixed",
        fixedSeconds: 4,
      },
      { id: "b", title: "视频", capability: { id: "media.userClip", params: { clip: "c1", startSeconds: 2 } } },
      { id: "c", title: "代码", capability: { id: "scene.code", params: { module: "m" } }, durationMode: "narration" },
    ],
  }
  const { board: migrated, settings } = migrateStoryboard(board)
  // What belonged to the whole film leaves the board for the settings: the profile becomes
  // visualStyle, its style floors move up a level, and an outro of null turns into "off".
  assert.deepEqual(settings, { visualStyle: "classic", styleFloors: { cuts: { maxHardCuts: 2 } }, brandOutro: "off" })
  // The music and the empty subtitle appear neither here nor in the settings. A role moves into
  // the card's params, while the clip's params move out to the scene's own clip field.
  assert.deepEqual(migrated, {
    contractVersion: 3,
    title: "潮汐",
    scenes: [
      {
        id: "a",
        title: "开场",
        narration: "",
        component: { id: "classic.card", version: 1, params: { role: "intro" } },
        duration: { mode: "fixed", seconds: 4 },
      },
      {
        id: "b",
        title: "视频",
        narration: "",
        component: { id: "media.userClip", version: 1, params: {} },
        transition: { kind: "wipe", duration: 1 },
        clip: { assetId: "c1", startSeconds: 2 },
      },
      {
        id: "c",
        title: "代码",
        narration: "",
        component: { id: "scene.code", version: 1, params: { module: "m" } },
        transition: { kind: "crossfade" },
        duration: { mode: "narration" },
      },
    ],
  })
  const poem = {
    contractVersion: 2,
    profile: "classic",
    scenes: [{ id: "a", capability: { id: "typography.poetry" } }],
  }
  // The preset comes from the old capability's id. Neither the board's profile nor the caller's
  // visualStyle is repeated in the returned settings.
  const typeset = migrateStoryboard(poem, { visualStyle: "motion" })
  assert.deepEqual(typeset.settings, { typographyPreset: "poetry" })
  assert.deepEqual(typeset.board.scenes[0].component, { id: "typography.stage", version: 1, params: {} })
})

test("scenes without a component get the one that shows their content in the chosen style", () => {
  // Six bullets, one more than a flow takes, so that the cut to five nodes shows.
  const bullets = ["一", "二", "三", "四", "五", "六"]
  const diagram = {
    layout: "sequence",
    nodes: [{ id: "n", label: "甲", revealAt: 2, media: "" }],
    edges: [{ from: "n", to: "n", revealAt: 1 }],
  }
  // What must remain of the diagram above: the reveal times and the empty media key are gone.
  const bare = { layout: "sequence", nodes: [{ id: "n", label: "甲" }], edges: [{ from: "n", to: "n" }] }
  // The last two rows show precedence: an empty node list adds no param and the default visual
  // steps in, while a picture bound to the scene slot wins over a visual.
  for (const [style, scene, id, params] of [
    ["classic", { type: "flow", bullets }, "classic.flow", { nodes: bullets.slice(0, 5) }],
    ["classic", { type: "chart", metrics: [1] }, "chart.metrics", { metrics: [1] }],
    ["classic", { type: "outro" }, "classic.card", { role: "outro" }],
    ["story", { type: "intro" }, "story.readAlong", {}],
    ["motion", { diagram, visual: "key" }, "motion.diagram", { ...bare, transitionVisual: "key" }],
    ["motion", { type: "keypoints", nodes: [] }, "motion.symbol", { visual: "shield" }],
    ["motion", { visual: "key", assets: [{ slot: "scene", assetId: "x" }] }, "media.fullScene", { visual: "key" }],
  ] as const) {
    assert.deepEqual(componentOf(scene, { visualStyle: style }), { id, version: 1, params })
  }
  // One note covers the scene, although both a node and an edge had a reveal time.
  assert.deepEqual(migrateStoryboard(old({ diagram })).notes, ["场景 a 的 revealAt 已丢弃（图示改按节点顺序揭示）"])
  assert.equal(componentOf({ type: "intro" }, { sceneAssets: { a: { assetId: "x" } } }).id, "media.fullScene")
})

test("content that can no longer be shown is refused with its place", () => {
  // A removed id and an unknown one differ in code but share a path, and a scene type that could
  // be drawn does not rescue a removed capability. The last three rows are refused because of the
  // chosen style.
  for (const [scene, settings, code, path] of [
    [{ capability: { id: "physics.orbit" } }, {}, "L1_REMOVED", "scenes.a.capability"],
    [{ type: "intro", capability: { id: "physics.orbit" } }, {}, "L1_REMOVED", "scenes.a.capability"],
    [{ type: "intro", particleTrack: {} }, {}, "L1_REMOVED", "scenes.a.particleTrack"],
    [{ capability: { id: "no.such" } }, {}, "COMPONENT_UNKNOWN", "scenes.a.capability"],
    [{ diagram: { nodes: [] } }, { visualStyle: "classic" }, "STYLE_DROPS_DIAGRAM", "scenes.a.diagram"],
    [{ nodes: ["一"] }, { visualStyle: "story" }, "STYLE_DROPS_DATA", "scenes.a"],
    [{ metrics: [{}] }, { visualStyle: "typography" }, "STYLE_DROPS_DATA", "scenes.a"],
  ] as const) {
    assert.throws(
      () => migrateStoryboard(old(scene), settings),
      (error: any) => {
        assert.deepEqual([error.code, error.path, error.status], [code, path, 400])
        assert.equal(error.errors[0].message, error.message)
        return true
      },
    )
  }
  // Migration lets a null scene through instead of throwing; the validator then reports it under
  // its index.
  const { board } = migrateStoryboard({ contractVersion: 2, title: "潮汐", scenes: [null, { id: "b", title: "标题" }] })
  assert.deepEqual(
    validateStoryboardDetailed(board).errors.find(({ sceneIndex }) => sceneIndex === 0)?.path,
    "component",
  )
})

test("the render board routes pictures, holds and roles", () => {
  const nodes = Array.from({ length: 3 }, (_, i) => ({ id: `n${i}`, label: "甲", ...(i === 1 && { media: "own" }) }))
  // Slot 4 points past the three nodes, so its picture must be bound nowhere.
  const board = lite(
    {
      component: { id: "motion.diagram", params: { layout: "hub", nodes, edges: [], transitionVisual: "key" } },
      hold: 1,
      assets: [0, 1, 4].map(i => ({ slot: `nodes[${i}].media`, assetId: `p${i}`, fit: "cover" })),
    },
    {
      component: { id: "scene.code", params: { module: "m" } },
      duration: { mode: "fixed", seconds: 3 },
      assets: [
        { slot: "scene", assetId: "full" },
        { slot: "logo", assetId: "mark", kind: "svg" },
      ],
    },
    { component: { id: "chart.metrics", params: { metrics: [] } }, hold: 2 },
  )
  const { board: drawn, settings } = renderBoard(board, { sceneHolds: { s0: 5 } })
  // Node 0 had no media key and gets one made from scene id and position, while node 1 keeps
  // "own". The full picture is filed under its scene's id.
  assert.deepEqual(settings.sceneAssets, {
    "asset-s0-0": { assetId: "p0", fit: "cover" },
    own: { assetId: "p1", fit: "cover" },
    s1: { assetId: "full" },
  })
  assert.deepEqual(settings.slotAssets, { "s1#logo": { assetId: "mark", kind: "svg" } })
  // The caller's 5 beats the hold of 1 on s0; s2 has no rival and keeps the board's 2.
  assert.deepEqual(settings.sceneHolds, { s0: 5, s2: 2 })
  const [diagram, code, chart] = drawn.scenes
  assert.deepEqual(
    diagram.diagram?.nodes.map(({ media }) => media),
    ["asset-s0-0", "own", undefined],
  )
  // The transition visual is lifted out of the diagram. The scene's own nodes stay empty because a
  // diagram's nodes are read from the diagram alone.
  assert.deepEqual([diagram.visual, diagram.nodes, "transitionVisual" in diagram.diagram!], ["key", [], false])
  assert.deepEqual([code.durationMode, code.fixedSeconds, code.type, code.diagram], ["fixed", 3, "keypoints", null])
  assert.equal(chart.type, "chart")
  assert.equal(inferStyle(board), null)
})

test("an edited view saves back to the same components", () => {
  const board = lite(
    { component: { id: "scene.code", version: 1, params: { module: "m", props: { a: 1 } } } },
    { component: { id: "motion.symbol", version: 1, params: { visual: "key", nodes: ["甲"] } } },
    {
      component: {
        id: "motion.diagram",
        version: 1,
        params: { layout: "hub", nodes: [{ id: "n", label: "甲" }], edges: [], transitionVisual: "book" },
      },
      transition: { kind: "cut" },
      duration: { mode: "narration" },
    },
  )
  const view = editView(board)
  assert.deepEqual(migrateStoryboard(view, { visualStyle: "motion" }).board, board)
  // The component's params in the view still say "key". The cleared field must win over them, so
  // the default visual returns rather than the old one.
  view.scenes[1].visual = undefined
  const cleared = migrateStoryboard(view, { visualStyle: "motion" }).board.scenes[1]
  assert.equal(cleared.component.params.visual, "shield")
})
