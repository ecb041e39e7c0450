/*
 * Runs the timeline compiler on small films at 30 frames per second and compares whole rows of
 * frames, so that a shift by a single frame fails. The helpers at the top build loosely typed
 * projects, and each test overrides just the part that it is about. Most expectations exist for
 * both policies: "anchor", which leaves scene starts alone, and "trim", which pulls later scenes
 * forward. The later tests cover particle handoffs, the readers of a compiled timeline, and
 * transitions into an outro that is gone.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import {
  absoluteCaptions,
  compileProjectTransitions,
  compileTransitions,
  getTimelineSegments,
} from "./compile-transitions.ts"
import type { VideoProject } from "./project.ts"

/**
 * Loose on purpose: the tests also build projects that the real types would reject.
 */
type Loose = Record<string, unknown>
/**
 * The text repeats the frames, so an expected row shows which caption it came from.
 */
const caption = (startFrame: number, endFrame: number) => ({ text: `${startFrame}–${endFrame}`, startFrame, endFrame })
const scene = (id: string, durationInFrames: number, more: Loose = {}) => ({
  id,
  durationInFrames,
  captions: [],
  ...more,
})
/**
 * The cast goes through unknown because these projects carry only the fields that the compiler
 * reads.
 */
const project = (scenes: Loose[], more: Loose = {}) => ({ fps: 30, scenes, ...more }) as unknown as VideoProject
const outro = (durationInFrames: number) => ({ variant: "made-with", durationInFrames })
/**
 * Half a second is 15 frames at the 30 frames per second of `project`.
 */
const crossfade = (after: number, duration = 0.5) => ({ kind: "crossfade", after, duration })

/**
 * The shared film: scenes of 90, 60 and 120 frames make 270 of content, and the outro of 147
 * brings it to 417. Its windows are 15 and 30 frames long, and none leads into the outro.
 */
const film = (more: Loose = {}) =>
  project([scene("one", 90), scene("two", 60), scene("three", 120)], {
    brandOutro: outro(147),
    transitions: [crossfade(0), { kind: "wipe", between: ["two", "three"], duration: 1 }],
    ...more,
  })

test("places scenes, windows and the outro under both policies", () => {
  // Reduces a result to bare numbers: per scene its own and its visible frames with both windows,
  // then the outro, then the totals.
  const rows = (policy: "anchor" | "trim") => {
    const result = compileTransitions(film(), undefined, { policy })
    const { brandOutro: end } = result
    return {
      scenes: result.segments.map(row => [
        [row.start, row.end, row.visibleStart, row.exclusiveStart, row.exclusiveEnd],
        row.overlapIn && [row.overlapIn.start, row.overlapIn.end],
        row.overlapOut && [row.overlapOut.start, row.overlapOut.end],
      ]),
      outro: [end?.start, end?.visibleStart, end?.originalStart, end?.end],
      totals: [
        result.contentDurationInFrames,
        result.totalDurationInFrames,
        result.deltaFrames,
        result.sumOverlapFrames,
      ],
    }
  }
  // Under "anchor" the scenes start at 0, 90 and 150 as if there were no transitions. Each window
  // covers the last frames of the outgoing scene, so the second scene is visible from 75 though it
  // starts at 90. The length stays 417, with 45 frames overlapped.
  assert.deepEqual(rows("anchor"), {
    scenes: [
      [[0, 90, 0, 0, 75], null, [75, 90]],
      [
        [90, 150, 75, 90, 120],
        [75, 90],
        [120, 150],
      ],
      [[150, 270, 120, 150, 270], [120, 150], null],
    ],
    outro: [270, 270, 270, 417],
    totals: [270, 417, 0, 45],
  })
  // Under "trim" the second scene starts at 90 − 15 = 75 and the third at 135 − 30 = 105. The
  // content shrinks to 225 and the film to 372, which is 45 less. The outro still reports 270 as
  // its original start.
  assert.deepEqual(rows("trim"), {
    scenes: [
      [[0, 90, 0, 0, 75], null, [75, 90]],
      [
        [75, 135, 75, 90, 105],
        [75, 90],
        [105, 135],
      ],
      [[105, 225, 105, 135, 225], [105, 135], null],
    ],
    outro: [225, 225, 270, 372],
    totals: [225, 372, -45, 45],
  })
})

test("a transition into the outro shortens the film under trim and covers the last scene under anchor", () => {
  // The transitions passed as an argument take the place of the film's own two, so the content is
  // 270 frames before the window into the outro.
  const into = (policy: "anchor" | "trim") => {
    const transitions = [{ kind: "crossfade", between: ["three", "__brandOutro__"], duration: 0.5 }]
    const { brandOutro, transitions: resolved } = compileTransitions(film(), transitions, { policy })
    return [brandOutro?.start, brandOutro?.visibleStart, brandOutro?.end, resolved[0].start, resolved[0].inIndex]
  }
  // The window is 255 to 270 under both policies. Here the outro merely shows early and keeps its
  // start at 270. `inIndex` is null because the outro is no scene.
  assert.deepEqual(into("anchor"), [270, 255, 417, 255, null])
  // The outro itself starts at 255, so the film ends at 402 instead of 417.
  assert.deepEqual(into("trim"), [255, 255, 402, 255, null])
})

test("a project without declarations comes back untouched, with its scenes back to back", () => {
  const plain = film({ transitions: [] })
  const result = compileTransitions(plain)
  // Strict equality: the very same object comes back, not a copy.
  assert.equal(result.project, plain)
  assert.deepEqual(result.brandOutro, { ...outro(147), start: 270, visibleStart: 270, originalStart: 270, end: 417 })
  assert.deepEqual(
    result.segments.map(({ start, end, overlapOut }) => [start, end, overlapOut]),
    [
      [0, 90, null],
      [90, 150, null],
      [150, 270, null],
    ],
  )
})

test("the compiled project compiles to the same timeline again and leaves its source alone", () => {
  const source = film({ transitions: undefined })
  const declared = { kind: "wipe", duration: 0.5, overlap: "trim", params: { direction: "up" } }
  // Declares the transition on the scene itself instead of in the project's list.
  Object.assign(source.scenes[0], { transitionOut: declared })
  const before = structuredClone(source)
  const { project: compiled } = compileTransitions(source)
  assert.deepEqual(source, before)
  // The scene's declaration has moved into the list, where `after` names the scene by its index.
  assert.deepEqual(compiled.transitions, [{ ...declared, after: 0 }])
  assert.equal("transitionOut" in compiled.scenes[0], false)
  // The compiled project holds its declarations once, in the list, so compiling it again neither
  // doubles a transition nor moves a frame.
  assert.deepEqual(compileTransitions(compiled).project, compiled)
})

test("refuses what cannot be placed on frames", () => {
  // Each case breaks one rule. Some sit just past a limit: 0.016 s is 0.48 frames and rounds to 0,
  // 3.1 s is 93 frames against an outgoing scene of 90, and 2.1 s is 63, which fits the outgoing
  // 90 but not the incoming 60. In the overflow case each scene's length is valid by itself and
  // only the sum is too large.
  const cases: [string, VideoProject, Loose?][] = [
    ["FPS", film({ fps: 29.97 })],
    ["SCENE_DURATION", project([scene("one", 0)])],
    ["CAPTION_FRAME", project([scene("one", 9, { captions: [{ startFrame: 0.5, endFrame: 2 }] })])],
    ["CAPTION_RANGE", project([scene("one", 9, { captions: [caption(0, 10)] })])],
    ["OUTRO_DURATION", film({ brandOutro: null })],
    ["TIMELINE_OVERFLOW", project([scene("one", Number.MAX_SAFE_INTEGER), scene("two", 1)])],
    ["DURATION", film({ transitions: [crossfade(0, 1e300)] })],
    ["ROUNDED_ZERO_DURATION", film({ transitions: [crossfade(0, 0.016)] })],
    ["OVERLAP_EXCEEDS_OUT", film({ transitions: [crossfade(0, 3.1)] })],
    ["OVERLAP_EXCEEDS_IN", film({ transitions: [crossfade(0, 2.1)] }), { transitionIndex: 0, incoming: "two" }],
    [
      "OVERLAP_EXCEEDS_IN",
      film({ transitions: [crossfade(2)], brandOutro: outro(10) }),
      { transitionIndex: 0, incoming: "__brandOutro__" },
    ],
  ]
  // The detail is compared just where a case gives one.
  for (const [code, given, detail] of cases) {
    assert.throws(() => compileTransitions(given), { name: "TransitionError", code, ...(detail && { detail }) })
  }
})

test("windows may touch but not cross, which only happens under trim", () => {
  // Puts a window of 15 frames before the middle scene and one of 30 after it, so its length
  // decides whether the two meet.
  const tight = (length: number) =>
    project([scene("one", 90), scene("two", length), scene("three", 120)], {
      transitions: [crossfade(0), crossfade(1, 1)],
    })
  // Under "anchor" the first window ends where the middle scene starts, and the second lies inside
  // that scene: 75 to 90 and 100 to 130.
  compileTransitions(tight(40), undefined, { policy: "anchor" })
  // With 45 frames the middle scene runs from 75 to 120. Its outgoing window starts at 90, exactly
  // where the first one ends.
  compileTransitions(tight(45), undefined, { policy: "trim" })
  // With 40 frames the middle scene ends at 115, so the second window starts at 85, five frames
  // before the first is over.
  assert.throws(() => compileTransitions(tight(40), undefined, { policy: "trim" }), {
    code: "OVERLAP_WINDOWS_OVERLAP",
    message: "两个转场窗口发生重叠",
    detail: { first: { index: 0, start: 75, end: 90 }, second: { index: 1, start: 85, end: 115 } },
  })
  // A cut where a longer window begins is no crossing, whatever the order of the declarations.
  const cut = { kind: "cut", after: 0, duration: 0 }
  // The crossfade takes all 60 frames of the middle scene and starts at 90, which is also the
  // place of the cut.
  compileTransitions(film({ transitions: [crossfade(1, 2), cut] }), undefined, { policy: "trim" })
})

test("warns of captions inside a window, or refuses them when the profile says so", () => {
  // With a window of 15 frames, the first scene's window starts at its frame 75. The caption that
  // ends at 75 is clear of it, and the one that ends at 76 is not.
  const spoken = (transition: Loose) =>
    project(
      [
        scene("one", 90, { captions: [caption(0, 75), caption(75, 76)] }),
        scene("two", 60, { captions: [caption(0, 9)] }),
      ],
      {
        transitions: [{ ...crossfade(0), ...transition }],
      },
    )
  const outgoing = {
    code: "CAPTION_IN_OVERLAP",
    side: "outgoing",
    scene: "one",
    caption: "75–76",
    captionEnd: 76,
    overlapLocalStart: 75,
  }
  const incoming = {
    code: "CAPTION_IN_OVERLAP",
    side: "incoming",
    scene: "two",
    caption: "0–9",
    captionStart: 0,
    overlapLocalEnd: 15,
  }
  // Under the default "anchor", the incoming caption starts with its scene, after the window, so
  // just the outgoing one is reported.
  assert.deepEqual(compileTransitions(spoken({})).warnings, [outgoing])
  // Under "trim" the incoming scene's first 15 frames are the window, so its caption at 0 to 9 is
  // reported too.
  assert.deepEqual(compileTransitions(spoken({ overlap: "trim" })).warnings, [outgoing, incoming])
  // A cut has no frames in which a caption could be caught.
  assert.deepEqual(compileTransitions(spoken({ kind: "cut", duration: 0 })).warnings, [])
  assert.throws(() => compileTransitions(spoken({}), undefined, { profile: { captionOverlap: "error" } }), {
    code: "CAPTION_IN_OVERLAP",
    detail: { warnings: [outgoing] },
  })
})

test("a handoff runs only between two settled particle scenes, else as a crossfade with the reason", () => {
  const symbol = (id: string, visual: string, length = 50, more: Loose = {}) =>
    scene(id, length, { component: { id: "motion.symbol" }, visual, ...more })
  // A scene of compiled code, whose particle settings lie in its component's `params.props`.
  const coded = (id: string, props: Loose) =>
    scene(id, 50, { component: { id: "scene.code", params: { module: "m", props } } })
  const key = symbol("b", "key")
  const particles = { from: "particles", to: "particles" }
  const run = (scenes: Loose[], declaration: Loose = {}, more: Loose = {}) => {
    // 0.4 s is 12 frames. That leaves 38 of the scene's 50, just the 38 that 1.25 s rounds up to.
    const transition = { kind: "handoff", after: 0, duration: 0.4, sharedElements: [particles], ...declaration }
    const result = compileTransitions(project(scenes, { transitions: [transition], ...more }))
    const [{ kind, particleHandoff, sharedElements, nodeIds }] = result.transitions
    const reason = result.warnings.find(warning => warning.code === "HANDOFF_FALLBACK_CROSSFADE")?.reason
    // Holds for every run: a fallback is a crossfade without shared elements, and a real handoff
    // keeps its one element.
    assert.deepEqual([kind, sharedElements.length], reason ? ["crossfade", 0] : ["handoff", 1])
    assert.equal(nodeIds !== undefined, "shared" in declaration)
    return reason ?? particleHandoff
  }
  const wallet = symbol("a", "wallet")
  assert.deepEqual(run([wallet, key]), { from: "wallet", to: "key" })
  // A code scene that opts in without naming a visual counts as "wallet".
  assert.deepEqual(run([coded("a", { particleHandoff: "semantic-glyph-v1" }), key]), { from: "wallet", to: "key" })
  const morph = { from: "wallet", to: "key" }
  assert.deepEqual(run([wallet, key], { sharedElements: [{ ...particles, morph }] }), morph)

  // Each case spoils one condition of a working handoff. A visual alone doesn't opt a code scene
  // in, and an outro can't receive particles. A scene of 49 frames leaves 37 before the window,
  // one too few, and 0.03 s rounds to a single frame.
  const cases: [string, unknown][] = [
    ["PARTICLE_PROTOCOL_REQUIRED", run([coded("a", { visual: "wallet" }), key])],
    ["PARTICLE_PROTOCOL_REQUIRED", run([wallet], {}, { brandOutro: outro(60) })],
    ["PARTICLE_MEDIA_PRESENT", run([wallet, key], {}, { sceneMedia: { "b#scene": {} } })],
    ["PARTICLE_MEDIA_PRESENT", run([{ ...wallet, assets: [{ slot: "scene" }] }, key])],
    ["PARTICLE_TOPOLOGY_UNSUPPORTED", run([wallet, symbol("b", "network")])],
    ["PARTICLE_SHARED_UNSUPPORTED", run([wallet, key], { sharedElements: ["title"] })],
    [
      "PARTICLE_SHARED_UNSUPPORTED",
      run([wallet, key], { sharedElements: [{ ...particles, morph: { from: "key", to: "key" } }] }),
    ],
    ["PARTICLE_SHARED_UNSUPPORTED", run([wallet, key], { params: { lightPhase: { from: false, to: true } } })],
    ["PARTICLE_SHARED_UNSUPPORTED", run([wallet, key], { shared: [{}] })],
    ["PARTICLE_NOT_SETTLED", run([symbol("a", "wallet", 49), key])],
    ["PARTICLE_NOT_SETTLED", run([wallet, key], { duration: 0.03 })],
  ]
  for (const [expected, actual] of cases) assert.equal(actual, expected)
})

test("captions and segments follow the compiled timeline only while it fits the scenes", () => {
  const two = [scene("one", 90, { captions: [caption(80, 90)] }), scene("two", 60, { captions: [caption(0, 9)] })]
  const result = compileTransitions(project(two, { transitions: [{ ...crossfade(0), overlap: "trim" }] }))
  // The second scene starts at 75 instead of 90, and its caption moves along with it.
  const rows = [
    { sceneId: "one", text: "80–90", start: 80, end: 90 },
    { sceneId: "two", text: "0–9", start: 75, end: 84 },
  ]
  assert.deepEqual(absoluteCaptions(result.project), rows)
  // The four shapes in which a caller may hand over a compiled timeline. The project passed beside
  // them has none of its own, so the frames can only come from the argument.
  for (const compiled of [
    result.segments,
    result,
    { timeline: result.project.timeline },
    { project: result.project },
  ]) {
    assert.deepEqual(absoluteCaptions(project(two), compiled), rows)
  }
  // Three scenes against a stored timeline of two segments: the stored one is ignored, and the
  // scenes of 90, 60 and 60 frames are laid back to back.
  const grown = { ...result.project, scenes: [...result.project.scenes, result.project.scenes[1]] }
  assert.deepEqual(
    getTimelineSegments(grown).map(({ start }) => start),
    [0, 90, 150],
  )
})

test("drops a transition into an outro that is gone, with one notice", () => {
  const notice = {
    sceneId: "two",
    code: "FINAL_TRANSITION_DROPPED",
    message: "片尾已关闭，最后一幕 two 的转场改为直接结束",
  }
  // This caption runs past its scene of 60 frames and would be refused by a check. The project
  // comes through because nothing is declared once the transition is dropped.
  const overlong = { captions: [caption(0, 99)] }
  const perScene = project([
    scene("one", 90),
    scene("two", 60, { ...overlong, transitionOut: { kind: "crossfade", duration: 0.5 } }),
  ])
  const { transitionOut: _gone, ...ending } = perScene.scenes[1]
  assert.deepEqual(compileProjectTransitions(perScene), {
    ...perScene,
    scenes: [perScene.scenes[0], ending],
    transitionNotices: [notice],
  })

  const toOutro = { kind: "crossfade", between: ["two", "__brandOutro__"], duration: 0.5 }
  // One transition between scenes and one into an outro that the project doesn't have; just the
  // second is dropped.
  const listed = project([scene("one", 90), scene("two", 60)], { transitions: [crossfade(0), toOutro] })
  const compiled = compileProjectTransitions(listed)
  assert.deepEqual(compiled.transitionNotices, [notice])
  assert.equal(compiled.timeline?.transitions.length, 1)

  // With an outro in place the same list is compiled whole, without a notice.
  const kept = compileProjectTransitions({ ...listed, brandOutro: outro(30) } as VideoProject)
  assert.equal(kept.timeline?.transitions.length, 2)
  assert.equal(kept.transitionNotices, undefined)
})
