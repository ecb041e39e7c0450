/*
 * Pins down what normalizeTransitionDeclarations returns and what it refuses. One test declares
 * transitions both ways, on the scenes and in the project's list, and expects a single form that
 * passes through a second run unchanged. The other walks a table of faulty projects, each with the
 * error code it must raise and, where given, the exact sentence. Small builders make projects of
 * three scenes, so a table row shows little beyond its fault.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { normalizeTransitionDeclarations } from "./transition-declarations.ts"

type Loose = Record<string, unknown>
const ids = ["a", "b", "c"]
/**
 * `more` is spread last, so a test can add project fields such as an outro.
 */
const film = (transitions: unknown, more: Loose = {}) => ({ scenes: ids.map(id => ({ id })), transitions, ...more })
/**
 * The position of an argument is the index of its scene. An undefined one leaves transitionOut
 * off, while null is written out, because a null declaration has to reach the shape check.
 */
const perScene = (...declared: unknown[]) => ({
  scenes: ids.map((id, i) => ({ id, ...(declared[i] !== undefined && { transitionOut: declared[i] }) })),
})
const fade = { kind: "crossfade", duration: 0.5 }

test("brings both forms into one, and its own result into itself", () => {
  // An overlap of null counts as missing, so this wipe takes the policy "trim" that is passed
  // below.
  const wipe = { kind: "wipe", duration: 1, overlap: null, params: { feather: 1 }, easing: "smoothstep" }
  const titles = { kind: "handoff", duration: 1, sharedElements: ["title", { from: "title", to: "kicker", tone: 1 }] }
  const normal = [
    { kind: "wipe", after: 0, overlap: "trim", duration: 1, params: { feather: 1 }, easing: "smoothstep" },
    {
      kind: "handoff",
      after: 1,
      overlap: "trim",
      duration: 1,
      sharedElements: [
        { from: "title", to: "title" },
        { from: "title", to: "kicker", tone: 1 },
      ],
    },
  ]
  assert.deepEqual(normalizeTransitionDeclarations(perScene(wipe, titles), undefined, { policy: "trim" }), normal)
  // No policy is passed here, so the default "anchor" is in force, and the entries' own "trim"
  // must win over it.
  assert.deepEqual(normalizeTransitionDeclarations(film(normal)), normal)
  // A pair given by ids comes back by ids, not as an index. An empty outro object is enough for c,
  // the last scene, to have something after it.
  const between = { kind: "crossfade", between: ["c", "__brandOutro__"], overlap: "anchor", duration: 0.5 }
  assert.deepEqual(normalizeTransitionDeclarations(film([between], { outro: {} })), [between])
  for (const none of [film([]), perScene()]) assert.equal(normalizeTransitionDeclarations(none), undefined)
})

test("refuses each fault with its own code", () => {
  // The declaration is spread last, over a valid base, so a row states just what differs. Since
  // after: 0 stays unless it is replaced, adding between gives two places at once.
  const one = (declaration: Loose) => film([{ after: 0, ...fade, ...declaration }])
  const handoff = (...sharedElements: unknown[]) => one({ kind: "handoff", sharedElements })
  // A project must pass the checks that run before the one it aims at. The n in transitions[n]
  // counts declarations, not scenes: with fades on scenes 0 and 2, a bad duration on scene 2 is
  // reported as transitions[1].
  const cases: [string, unknown, string?][] = [
    ["PROJECT_SCENES", {}],
    ["SCENE_ID", { scenes: [{ id: "" }] }],
    ["DUPLICATE_SCENE_ID", { scenes: [{ id: "a" }, { id: "a" }] }, "场景编号重复：a"],
    ["DECLARATION_CONFLICT", { ...perScene(fade), transitions: [] }],
    ["TRANSITIONS_NOT_ARRAY", film(null)],
    ["TRANSITION_SHAPE", perScene(undefined, null), "transitions[0] 必须是对象"],
    ["PAIR_SHAPE", film([fade]), "transitions[0] 需要且只能使用 after 或 between"],
    ["PAIR_SHAPE", one({ between: ["a", "b"] })],
    ["PAIR_SHAPE", perScene({ ...fade, after: 0 }), "scene.transitionOut 不应再声明 after 或 between"],
    ["PAIR_SHAPE", film([{ ...fade, between: ["a"] }]), "transitions[0].between 需要两个非空场景编号"],
    ["KIND_UNKNOWN", one({ kind: "spin" }), "transitions[0].kind=spin 不支持"],
    ["DURATION", perScene(fade, undefined, { ...fade, duration: -1 }), "transitions[1].duration 必须是有限的非负数"],
    ["CUT_DURATION", one({ kind: "cut" }), "cut 的 duration 必须为 0（收到 0.5）"],
    ["ZERO_DURATION", one({ duration: 0 }), "crossfade 的 duration 必须 > 0"],
    ["EASING_UNSUPPORTED", one({ easing: "linear" })],
    ["OVERLAP_UNKNOWN", one({ overlap: "push" })],
    ["HANDOFF_NEEDS_SHARED", handoff()],
    ["PARAMS_UNSUPPORTED", one({ params: { direction: "left", x: 1 } }), "crossfade 不支持参数：direction, x"],
    ["PARAMS_UNSUPPORTED", one({ params: [] }), "transitions[0].params 必须是对象"],
    ["WIPE_DIRECTION", one({ kind: "wipe", params: { direction: "in" } }), "wipe.direction=in 不支持"],
    ["WIPE_FEATHER", one({ kind: "wipe", params: { feather: 1.01 } })],
    ["LIGHT_PHASE", one({ kind: "handoff", shared: [1], params: { lightPhase: { from: 1 } } })],
    ["SHARED_NOT_ARRAY", one({ sharedElements: "title" })],
    ["SHARED_SHAPE", handoff({ from: "title" })],
    ["SHARED_UNKNOWN_ELEMENT", handoff("title", "logo"), "transitions[0].sharedElements[1].from=logo 不是已知元素"],
    ["CAPTIONS_SHARED_UNSUPPORTED", handoff("captions")],
    ["SHARED_MAPPING_UNSUPPORTED", handoff({ from: "title", to: "background" })],
    ["MORPH_UNSUPPORTED", handoff({ from: "title", to: "title", morph: { from: "key", to: "lock" } })],
    ["SCHEMA_INVALID", one({ speed: 2 }), "transitions[0] 不符合转场契约"],
    ["INDEX_RANGE", one({ after: "0" }), "transitions[0].after 必须是整数"],
    ["INDEX_RANGE", one({ after: 3 }), "transitions[0].after=3 越界"],
    [
      "SCENE_NOT_FOUND",
      film([{ ...fade, between: ["c", "__brandOutro__"] }]),
      "transitions[0].between[1]=__brandOutro__ 不存在",
    ],
    ["NOT_ADJACENT", film([{ ...fade, between: ["b", "a"] }]), "transitions[0] 两幕不相邻：b → a"],
    ["NO_OUTRO", one({ after: 2 }), "幕 c 是最后一幕且没有品牌片尾，不能接转场"],
    [
      "MIXED_OVERLAP",
      film([
        { ...fade, after: 0 },
        { ...fade, after: 1, overlap: "trim" },
      ]),
    ],
    [
      "DUPLICATE",
      film([
        { ...fade, after: 1 },
        { ...fade, between: ["b", "c"] },
      ]),
      "场景对 b → c 重复声明转场",
    ],
  ]
  for (const [code, given, message] of cases) {
    // assert.throws compares the properties listed here, so message is left out when a row has
    // none.
    assert.throws(() => normalizeTransitionDeclarations(given), {
      name: "TransitionError",
      code,
      ...(message && { message }),
    })
  }
  // The policy is judged before the list, so an empty list doesn't hide an unknown one.
  assert.throws(() => normalizeTransitionDeclarations(film([]), undefined, { policy: "fast" }), {
    code: "POLICY_UNKNOWN",
  })
})
