/*
 * Runs the storyboard estimate in a test workspace without calibration, so thirty characters are
 * ten seconds and the other seconds come from holds, the outro or a fixed duration.
 */
import assert from "node:assert/strict"
import { after, test } from "node:test"
import { openTestWorkspace } from "../work.fixture.ts"
import { estimateDuration } from "./estimate-duration.ts"

// The workspace is opened right here, and what the call returns is run after the tests.
after(openTestWorkspace())

/** Thirty characters are ten seconds. */
const spoken = (fields: object = {}) => ({ narration: "潮".repeat(30), ...fields })

test("a film is its narration, its holds and its outro", async () => {
  // The hold of 2 from the settings replaces the scene's own 5, "abc" counts as 0, and the scene
  // without an id is named by its position.
  const scenes = [spoken({ id: "tide", hold: 5 }), spoken({ hold: "abc" })]
  const estimate = await estimateDuration({ scenes }, { sceneHolds: { tide: 2 } })
  const rows = estimate.scenes.map(({ id, estimatedSeconds, paddingSeconds }) => [id, estimatedSeconds, paddingSeconds])
  assert.deepEqual(rows.flat(), ["tide", 12, 0, "2", 10, 0])
  assert.deepEqual([estimate.outroSeconds, estimate.estimatedSeconds], [4.9, 26.9])

  const silent = { narration: "", duration: { mode: "fixed", seconds: 200 }, hold: 1 }
  assert.equal((await estimateDuration({ scenes: [silent] })).contentSeconds, 201)

  const empty = await estimateDuration({ scenes: [] }, { brandOutro: "off" })
  assert.deepEqual([empty.estimatedSeconds, empty.effectiveOutro, empty.calibrated], [0, "off", false])
  await assert.rejects(estimateDuration({}), { code: "INVALID_ARGUMENT", path: "storyboard" })
})

test("the limit keeps the margin of a production", async () => {
  const suggested = async (hold: number) =>
    (await estimateDuration({ scenes: [spoken({ hold })] }, { brandOutro: "off", maxDurationSeconds: 11 })).suggestions
  assert.equal((await suggested(0.85)).speechRate, "语速保持不变即可。")
  // 11 − 11.01 − 0.15 leaves −0.16, and 220 × 11.01 / 10.85 is 223.2, rounded up to 224.
  const { reduceSeconds, speechRate } = await suggested(1.01)
  assert.deepEqual([reduceSeconds, speechRate], [0.16, "将 speechRate 提高到约 224（范围 120～360）。"])
})
