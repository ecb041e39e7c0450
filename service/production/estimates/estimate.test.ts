/*
 * Checks the phase estimates of a production: the built-in models, how a finished run moves them,
 * and the progress derived from them. Each test starts in an empty data folder, so the first
 * estimate comes from the built-in models alone. The recording test writes its own damaged files
 * before it reads or records.
 */
import assert from "node:assert/strict"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, test } from "node:test"
import {
  emptyEstimates,
  estimateProduction,
  estimatesFile,
  estimateWorkload,
  loadEstimates,
  PHASES,
  progressFromEstimate,
  recordEstimate,
} from "./estimate.ts"
import { productionEstimateForMode } from "./mode-estimate.ts"

beforeEach(() => {
  process.env.PXN_DATA = mkdtempSync(join(tmpdir(), "sorvane-estimate-"))
})
afterEach(() => rmSync(process.env.PXN_DATA!, { recursive: true }))

test("without experience the estimate is that of a common machine", async () => {
  const estimate = await estimateProduction({})
  assert.deepEqual(
    PHASES.map(phase => [estimate.phases[phase].seconds, estimate.phases[phase].confidence]),
    [
      [0.05, 0.5],
      [0.05, 0.5],
      [0.65, 0.37],
      [1.44, 0.46],
      [33.31, 0.42],
      [1.17, 0.43],
    ],
  )
  assert.deepEqual([estimate.estimatedSeconds, estimate.modelUpdatedAt], [36.67, null])
  // The factor follows from the picture size, 1280 × 720 against 1920 × 1080, or 4/9, and the 5
  // passed in is ignored. A target of 0 seconds does not lead to 0 frames.
  const small = estimateWorkload({ width: 1280, height: 720, targetSeconds: 0 }, { scenes: 9, resolutionFactor: 5 })
  assert.deepEqual([small.resolutionFactor, small.renderFrames, small.scenes], [4 / 9, 1800, 9])

  const seconds = (mode: object) => productionEstimateForMode(estimate, mode).estimatedSeconds
  // Compiling takes the first three phases, 0.05 + 0.05 + 0.65. When both modes are set the
  // shorter storyboard run wins, with 0.1.
  assert.deepEqual([seconds({}), seconds({ compileOnly: true })], [36.67, 0.75])
  assert.equal(seconds({ compileOnly: true, storyboardOnly: true }), 0.1)
})

test("a finished run moves the models of its phases, and a damaged record starts anew", async () => {
  // A record of another version is discarded, so the run below is learnt on top of the built-in
  // models.
  writeFileSync(estimatesFile(), '{ "version": 2, "models": {} }')
  const { models, updatedAt } = await recordEstimate({
    workload: { ttsMisses: 8, ttsHits: 0 },
    timings: { audioAndTimelineSeconds: 10.65 },
  })
  const { coefficients, samples, residual } = models.audio
  assert.deepEqual([coefficients, samples, residual], [[0.409009, 1.322074, 0.01], 5, 1.730996])
  // A phase without a timing keeps its model.
  assert.deepEqual(models.render, emptyEstimates().models.render)
  assert.deepEqual(await loadEstimates(), { version: 1, updatedAt, models })

  const kept = { ...models.audio, residual: undefined, samples: 9 }
  // Models are judged one by one. The audio model is kept and gets just the missing residual, the
  // two broken ones return to their defaults, and the unknown phase is dropped.
  const damaged = { audio: kept, render: { features: null }, extract: { coefficients: [1] }, elsewhere: models.audio }
  writeFileSync(estimatesFile(), JSON.stringify({ version: 1, models: damaged }))
  assert.deepEqual(await loadEstimates(), {
    ...emptyEstimates(),
    models: { ...emptyEstimates().models, audio: { ...kept, residual: 0.35 } },
  })

  // Zero seconds is a valid measurement and lowers the model. A negative time is ignored, so the
  // sample count stays at 4.
  const fast = await recordEstimate({ workload: {}, timings: { renderPreparationSeconds: 0, extractSeconds: -1 } })
  assert.ok(fast.models.renderPreparation.coefficients[0] < 1.438)
  assert.equal(fast.models.extract.samples, 4)
})

test("progress is the share of the time that has passed", async () => {
  const { phases } = await estimateProduction({})
  // Halfway through render, 2.19 + 16.66 of 36.67 seconds have passed, which is 51 percent with 18
  // seconds left. A share above 1 counts as 1, the end is shown as 99, and an unknown phase counts
  // as the start.
  const table: [string, number | undefined, number, number, number][] = [
    ["extract", 0, 0, 37, 0.5],
    ["render", 0.5, 51, 18, 0.42],
    ["verification", 7, 99, 0, 0.43],
    ["elsewhere", 1, 0, 37, 0.1],
  ]
  for (const [phase, share, percent, etaSeconds, confidence] of table) {
    assert.deepEqual(progressFromEstimate(phases, phase, share), { percent, etaSeconds, confidence }, phase)
  }
  assert.deepEqual(progressFromEstimate({}, "render", 1), { percent: 0, etaSeconds: 1, confidence: 0.1 })

  // Goes through the phases in order, including both sides of each border, where the end of one
  // phase must not lie ahead of the start of the next.
  const steps = PHASES.flatMap(phase => [0, 0.3, 1].map(share => progressFromEstimate(phases, phase, share)))
  // The entries are numbered after the slice, so steps[i] is the step before the current one.
  for (const [i, { percent, etaSeconds }] of steps.slice(1).entries()) {
    assert.ok(percent >= steps[i].percent && etaSeconds <= steps[i].etaSeconds)
  }
})
