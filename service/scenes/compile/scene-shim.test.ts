/*
 * Runs the shim's replacements for dates, chance and storage directly under Node, with the page's
 * globals written onto `globalThis`. The shim looks those globals up on each call, so a test moves
 * to another frame just by setting the clock again, and the hook after each test removes them. The
 * module is imported once, so its random state and its record of interfaces already mentioned last
 * from one test to the next.
 */
import assert from "node:assert/strict"
import { afterEach, test } from "node:test"
import { seeded } from "../../../packages/scene/index.ts"
import * as shim from "./scene-shim.ts"

const page = globalThis as any
const EPOCH = Date.UTC(2026, 0, 1)
const { Date: SceneDate, Math: SceneMath, performance: scenePerformance } = shim

/**
 * Time follows from `frame` and `fps`, chance from `key` and `pass`; the shim doesn't compare
 * them, so tests of chance can leave `frame` at 0.
 */
function at(key: string, frame = 0, pass?: number) {
  page.__quenlomir = { active: "s1", clock: { key, frame, fps: 30, pass } }
}

afterEach(() => {
  delete page.__quenlomir
  delete page.__quenlomirIsolation
})

test("tells the time of the frame", () => {
  assert.deepEqual([SceneDate.now(), scenePerformance.now(), scenePerformance.timeOrigin], [EPOCH, 0, EPOCH])
  at("s1:45", 45)
  assert.equal(SceneDate.now(), EPOCH + 1500)
  assert.equal(scenePerformance.now(), 1500)
  assert.equal(new SceneDate().toISOString(), "2026-01-01T00:00:01.500Z")
  assert.equal((SceneDate as any)(), new Date(EPOCH + 1500).toString())
  at("s1:1", 1)
  // Frame 1 at 30 fps is 33.33 ms: dates round it to whole milliseconds, `performance.now` keeps
  // the fraction.
  assert.equal(SceneDate.now(), EPOCH + 33)
  assert.ok(Math.abs(scenePerformance.now() - 100 / 3) < 1e-9)

  assert.equal(new SceneDate(5).getTime(), 5)
  assert.equal(SceneDate.UTC(2020, 1), Date.UTC(2020, 1))
  assert.ok(new SceneDate() instanceof SceneDate)
  class Day extends SceneDate {}
  assert.ok(new Day() instanceof Day)
  assert.equal("mark" in scenePerformance, false)
})

test("draws the same chance for the same frame", () => {
  const follows = (key: string, count: number) => {
    const next = seeded(key)
    return Array.from({ length: count }, next)
  }
  const draw = () => SceneMath.random()
  assert.deepEqual([draw(), draw()], follows("module-init", 2))
  at("s1:10")
  assert.deepEqual([draw(), draw()], follows("s1:10", 2))
  at("s1:11")
  assert.deepEqual([draw()], follows("s1:11", 1))
  at("s1:10", 0, 1)
  assert.deepEqual([draw(), draw()], follows("s1:10", 2))
  // Only the pass differs from the call before, so this shows that a new pass alone restarts the
  // sequence.
  at("s1:10", 0, 2) // the same frame, drawn again
  assert.deepEqual([draw()], follows("s1:10", 1))
  assert.equal(SceneMath.max(1, SceneMath.PI), Math.PI)
})

test("refuses storage, but not the question whether there is any", () => {
  const message = "CODE_SCENE_PERMISSION_DENIED: 幕代码不能访问 localStorage"
  assert.throws(() => shim.localStorage.a, { message })
  assert.throws(
    () => {
      shim.localStorage.a = 1
    },
    { message },
  )
  assert.throws(() => shim.indexedDB.open, /幕代码不能访问 indexedDB/)
  assert.equal(typeof shim.sessionStorage, "object")
})

test("mentions every replaced interface once, on isolated pages", t => {
  const warn = t.mock.method(console, "warn", () => {})
  const use = () => [SceneDate.now(), new SceneDate(), new SceneDate(1), (SceneDate as any)(), SceneMath.random()]
  // Without the isolation flag nothing is recorded either, so the same uses can still warn below.
  use()
  assert.equal(warn.mock.callCount(), 0)
  page.__quenlomirIsolation = {}
  use()
  at("s1:0")
  use()
  scenePerformance.now()
  const lines = ["Date.now", "new Date", "Date()", "Math.random"].map(api => ({ api, sceneId: null as string | null }))
  // Its first use comes after the clock is set, hence the scene's id; the other four were
  // mentioned while none was active.
  lines.push({ api: "performance.now", sceneId: "s1" })
  assert.deepEqual(
    warn.mock.calls.map(call => call.arguments),
    lines.map(line => [`QUENLOMIR_SCENE_CODE_SHIM ${JSON.stringify(line)}`]),
  )
})
