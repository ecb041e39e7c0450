/*
 * Feeds log lines to a scene watch and moves its clock by hand, so time limits are tested to the
 * millisecond without waiting. Each test builds its own watch through `setUp`; no page clock is
 * given, so a page's time equals the wall's.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { sceneModules, watchScenes } from "./scene-watch.ts"

/**
 * `stuck` reads only the first two limits; the others complete the type.
 */
const limits = { stallMs: 2000, frameMs: 5000, hostStallMs: 60_000, timeoutMs: 1, perFrameMs: 1 }
/**
 * `s2` is no code scene and stays out of the map. `constructor` shows that an id named like a
 * built-in property works.
 */
const modules = sceneModules([
  { id: "s1", component: { id: "scene.code", params: { module: "waves" } } },
  { id: "s2", component: { id: "media.userClip" } },
  { id: "constructor", code: { module: "constructor" } },
])

function setUp() {
  let time = 0
  const watch = watchScenes(modules, () => time)
  // The event is spread last, so a test can replace the scene or drop the page: `undefined`
  // vanishes in JSON.
  const say = (event: object, page = "p1") =>
    watch.read(`QUENLOMIR_SCENE_EVENT ${JSON.stringify({ sceneId: "s1", page, ...event })}`)
  return {
    watch,
    say,
    after: (ms: number) => {
      time += ms
    },
  }
}

test("a silent page is stuck as long as a scene has work open, and a talking one when a frame takes too long", () => {
  const { watch, say, after } = setUp()
  say({ type: "frame-start", frame: 7 })
  after(2000)
  // A silence of exactly the limit is still allowed.
  assert.equal(watch.stuck(limits), null)
  after(1)
  const place = { sceneId: "s1", frame: 7, phase: "frame", since: 0, page: "p1" }
  assert.deepEqual(watch.stuck(limits), { trigger: "scene-stall", ...place })

  for (let i = 0; i < 3; i++) {
    say({ type: "pulse" })
    after(1000)
  }
  // Now at 5001 ms: the last pulse is 1000 ms old, so the page is not silent, but the frame has
  // exceeded 5000.
  assert.equal(watch.stuck(limits)?.trigger, "scene-frame-budget")
  say({ type: "frame-end" })
  after(60_000)
  assert.equal(watch.stuck(limits), null)
  assert.deepEqual(watch.reports.progress, { pulses: 3, steps: 0, slowestFrameMs: 5001, slowestSceneId: "s1" })
})

test("every step of a long work starts its time anew", () => {
  const { watch, say, after } = setUp()
  say({ type: "work-start", work: "replay-1" })
  for (let i = 0; i < 20; i++) {
    after(1000)
    say({ type: "work-step", work: "replay-1" })
    // Twenty seconds of work in all, yet never more than one since the last step.
    assert.equal(watch.stuck(limits), null)
  }
  assert.equal(watch.reports.progress.steps, 20)
  after(2001)
  assert.deepEqual(watch.stuck(limits)?.phase, "work")
})

test("only scenes of the film are believed, and nothing that a scene writes breaks the watch", () => {
  const { watch, say } = setUp()
  say({ type: "frame-start", sceneId: "s2" })
  say({ type: "frame-start", sceneId: "toString" })
  say({ type: "frame-start", page: undefined })
  watch.read("QUENLOMIR_SCENE_EVENT {")
  watch.read("QUENLOMIR_SCENE_EVENT null")
  watch.read("hello")
  // Two unknown scenes, a missing page, broken JSON and `null`. `hello` has no known prefix and is
  // not counted.
  assert.equal(watch.reports.ignoredEvents, 5)

  const error = { sceneId: "s2", message: "x".repeat(400) }
  for (let i = 0; i < 101; i++) watch.read(`QUENLOMIR_SCENE_CODE_ERROR ${JSON.stringify(error)}`)
  assert.equal(watch.reports.errors.length, 100)
  const code = "CODE_SCENE_RENDER_ERROR"
  assert.deepEqual(watch.reports.errors[0], { sceneId: null, module: null, code, message: "x".repeat(300) })
  for (let i = 0; i < 2; i++) watch.read('QUENLOMIR_SCENE_CODE_SHIM {"api":"Date.now","sceneId":"constructor"}')
  assert.deepEqual(watch.reports.shims, [{ api: "Date.now", sceneId: "constructor" }])
})
