// Tells how long a production takes, from a small linear model for each phase that learns from every finished run on
// this machine.
import { join } from "node:path"
import { clamp } from "../../../contracts/values.ts"
import { readJson, writeJson } from "../../base/common.ts"
import { dataDir } from "../../base/disk/paths.ts"

/**
 * The order counts: progressFromEstimate takes whatever stands before the present phase as done.
 */
export const PHASES = ["extract", "storyboard", "audio", "renderPreparation", "render", "verification"] as const
export type Phase = (typeof PHASES)[number]

const DEFAULTS = {
  inputChars: 2000,
  scenes: 4,
  ttsMisses: 8,
  ttsHits: 0,
  renderFrames: 1800,
  /** Pixels, as a share of 1920 x 1080. */
  resolutionFactor: 1,
  /** Stills. */
  frames: 4,
}
export type Workload = typeof DEFAULTS

type Feature = "constant" | "inputKChars" | "scenes" | "ttsMisses" | "ttsHits" | "renderKFrames" | "frames"
/**
 * coefficients[i] belongs to features[i], so both lists must stay equally long. residual is a
 * running mean of how many seconds the forecast was off.
 */
export type EstimateModel = { features: Feature[]; coefficients: number[]; samples: number; residual: number }
type Models = Record<Phase, EstimateModel>
type EstimateState = { version: 1; updatedAt: string | null; models: Models }

type PhaseEstimate = { seconds: number; confidence: number; samples: number }
type PhaseEstimates = Record<Phase, PhaseEstimate>
export type Estimate = { phases: PhaseEstimates; estimatedSeconds: number }
export type ProductionEstimate = Estimate & { modelUpdatedAt: string | null }

export const TIMING_KEYS = {
  extract: "extractSeconds",
  storyboard: "storyboardSeconds",
  audio: "audioAndTimelineSeconds",
  renderPreparation: "renderPreparationSeconds",
  render: "renderAndEncodeSeconds",
  verification: "verificationAndFramesSeconds",
} as const satisfies Record<Phase, string>
export type Timings = Partial<Record<(typeof TIMING_KEYS)[Phase], number>>

const seed = (features: Feature[], coefficients: number[], residual: number): EstimateModel => ({
  features,
  coefficients,
  samples: 4,
  residual,
})

/** Fitted to four productions on a common machine. */
const SEEDS: Readonly<Models> = {
  extract: seed(["constant", "inputKChars"], [0.004, 0.001], 0.002),
  storyboard: seed(["constant", "scenes"], [0.005, 0.001], 0.006),
  audio: seed(["constant", "ttsMisses", "ttsHits"], [0.25, 0.05, 0.01], 0.35),
  renderPreparation: seed(["constant"], [1.438], 0.23),
  render: seed(["constant", "renderKFrames"], [0, 18.507], 10.4),
  verification: seed(["constant", "frames"], [0.45, 0.18], 0.34),
}

/**
 * The floor also holds for learning: the seed for extract gives 0.006 s at 2000 characters, which
 * counts as 0.05.
 */
const SHORTEST_SECONDS = 0.05

const byPhase = <T>(entry: (phase: Phase) => T) =>
  Object.fromEntries(PHASES.map(phase => [phase, entry(phase)])) as Record<Phase, T>
const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)
const rounded = (value: number, digits: number) => Math.round(value * 10 ** digits) / 10 ** digits
const amount = (value: unknown) => Math.max(0, Number(value) || 0)

/**
 * renderFrames follows from the settings, 60 s at 30 fps being 1800, unless extra brings its own
 * count. resolutionFactor is set last, so extra cannot change it.
 */
export function estimateWorkload(
  settings: { width?: number; height?: number; fps?: number; targetSeconds?: number } = {},
  extra: Partial<Workload> = {},
): Workload {
  const { width, height, fps, targetSeconds } = settings
  // Zero and what is no number fall back too, so a blank width or rate still gives a usable
  // workload.
  const or = (value: unknown, fallback: number) => Number(value) || fallback
  return {
    ...DEFAULTS,
    renderFrames: Math.round(or(targetSeconds, 60) * or(fps, 30)),
    ...given(extra),
    resolutionFactor: (or(width, 1920) * or(height, 1080)) / (1920 * 1080),
  }
}

/**
 * Spreading an undefined or null field would wipe out the default beneath it. Zero is kept.
 */
const given = (fields: object = {}) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined && value !== null))

function featuresOf(workload?: Partial<Workload>): Record<Feature, number> {
  const { inputChars, scenes, ttsMisses, ttsHits, renderFrames, resolutionFactor, frames } = {
    ...DEFAULTS,
    ...given(workload),
  }
  // Small pictures count for at least a quarter of full size: 1800 frames at 1280 x 720 give 1.8 x
  // 0.444 = 0.8, and at 640 x 360 they give 1.8 x 0.25 = 0.45.
  return {
    constant: 1,
    inputKChars: amount(inputChars) / 1000,
    scenes: amount(scenes),
    ttsMisses: amount(ttsMisses),
    ttsHits: amount(ttsHits),
    renderKFrames: (amount(renderFrames) / 1000) * Math.max(0.25, Number(resolutionFactor) || 1),
    frames: amount(frames),
  }
}

function predict({ features, coefficients }: EstimateModel, values: Record<Feature, number>): number {
  return Math.max(SHORTEST_SECONDS, sum(features.map((feature, i) => coefficients[i] * values[feature])))
}

export function estimateModels(models: Partial<Models>, workload: Partial<Workload>): Estimate {
  const values = featuresOf(workload)
  const phases = byPhase(phase => {
    const model = models[phase] ?? SEEDS[phase]
    const seconds = predict(model, values)
    const samples = model.samples || 0
    // The usual error as a share of twice the forecast, and of at least one second, so that tiny
    // errors do not discredit very short phases. For the render seed with 1800 frames it is 10.4 /
    // 66.6 = 0.16, which gives a confidence of 0.84 x 4 / 8 = 0.42.
    const doubt = Math.min(0.8, (model.residual || seconds) / Math.max(1, 2 * seconds))
    const confidence = clamp((1 - doubt) * Math.min(1, samples / 8), 0.1, 0.95)
    return { seconds: rounded(seconds, 2), confidence: rounded(confidence, 2), samples }
  })
  // Summed from the rounded seconds, so the total agrees with the phases as given.
  return { phases, estimatedSeconds: totalSeconds(phases) }
}

export const totalSeconds = (phases: Partial<PhaseEstimates>): number =>
  rounded(sum(PHASES.map(phase => phases[phase]?.seconds ?? 0)), 2)

/**
 * A copy, because recordEstimate puts learned models into the state it gets; without it the seeds
 * would change for the whole process.
 */
export const emptyEstimates = (): EstimateState => ({ version: 1, updatedAt: null, models: structuredClone(SEEDS) })

export const estimatesFile = () => join(dataDir(), "estimates.json")

export async function loadEstimates(): Promise<EstimateState> {
  const stored = await readJson(estimatesFile()).catch(() => null)
  if (stored?.version !== 1 || !stored.models) return emptyEstimates()
  const seeds = emptyEstimates().models
  const models = byPhase(phase => {
    // Fields missing from the stored model come from the seed. If the mixture does not fit
    // together, this phase alone goes back to its whole seed.
    const model = { ...seeds[phase], ...stored.models[phase] }
    return isUsable(model) ? model : seeds[phase]
  })
  return { version: 1, updatedAt: stored.updatedAt ?? null, models }
}

/** Every production starts with an estimate: a damaged model must not stop it. */
function isUsable({ features, coefficients, samples, residual }: EstimateModel): boolean {
  // Called for its keys alone: a stored feature that has no value here would turn the forecast
  // into NaN.
  const known = featuresOf()
  return (
    Array.isArray(features) &&
    Array.isArray(coefficients) &&
    features.length === coefficients.length &&
    features.every(feature => Object.hasOwn(known, feature)) &&
    [...coefficients, samples ?? 0, residual ?? 0].every(Number.isFinite)
  )
}

export async function estimateProduction(workload: Partial<Workload>): Promise<ProductionEstimate> {
  const { models, updatedAt } = await loadEstimates()
  return { ...estimateModels(models, workload), modelUpdatedAt: updatedAt }
}

/** Moves every model towards what its phase really took. Phases without a time stay as they are. */
export async function recordEstimate(observation: {
  workload: Partial<Workload>
  timings: Timings
}): Promise<EstimateState> {
  const { workload, timings } = observation
  const state = await loadEstimates()
  const values = featuresOf(workload)
  for (const phase of PHASES) {
    const seconds = timings[TIMING_KEYS[phase]]
    // A missing time is undefined and fails the first test, so a run that left out a phase teaches
    // nothing about it.
    if (!Number.isFinite(seconds) || seconds! < 0) continue
    state.models[phase] = learned(state.models[phase], values, seconds!)
  }
  const changed: EstimateState = { ...state, updatedAt: new Date().toISOString() }
  await writeJson(estimatesFile(), changed)
  return changed
}

/**
 * One small step towards the measured time, shared among the coefficients by how much each feature
 * weighed in this run. Take the render seed, 1800 frames and 10 s more than forecast: the pace is
 * 0.143 and the features are 1 and 1.8, so the constant rises by 0.51 and the rate by 0.92. The
 * next forecast for the same work goes from 33.3 s to 35.5 s.
 */
function learned(model: EstimateModel, values: Record<Feature, number>, seconds: number): EstimateModel {
  const { features, coefficients, residual } = model
  const samples = model.samples || 0
  const error = seconds - predict(model, values)
  // Later runs move the model less. From 28 samples on the pace stays at 0.06, so the model still
  // follows a machine that gets slower or faster.
  const pace = Math.max(0.06, 0.32 / Math.sqrt(samples + 1))
  const magnitude = sum(features.map(feature => Math.abs(values[feature]))) || 1
  const step = (feature: Feature) => (pace * error * values[feature]) / magnitude
  // No coefficient goes below zero, or more work would be forecast to take less time. A residual
  // of zero starts at this run's error.
  return {
    features,
    coefficients: coefficients.map((value, i) => rounded(Math.max(0, value + step(features[i])), 6)),
    samples: samples + 1,
    residual: rounded((residual || Math.abs(error)) * (1 - pace) + Math.abs(error) * pace, 6),
  }
}

/** Where a run stands when it has done a share of one of its phases. */
export function progressFromEstimate(phases: Partial<PhaseEstimates>, phase: string, share?: number) {
  const secondsOf = (name: string) => phases[name as Phase]?.seconds ?? 0
  // Without any estimates the total would be zero and the percentage not a number.
  const total = sum(PHASES.map(secondsOf)) || 1
  const before = PHASES.slice(0, Math.max(0, PHASES.indexOf(phase as Phase)))
  const current = (PHASES as readonly string[]).includes(phase) ? secondsOf(phase) : 0
  const completed = sum(before.map(secondsOf)) + current * clamp(Number(share) || 0, 0, 1)
  // Stops at 99, since this is a forecast and the run may take longer. With the seeds and the
  // default workload, half of the render gives (2.19 + 16.66) / 36.67, so 51 percent and 18 s to
  // go.
  return {
    percent: Math.min(99, Math.round((completed / total) * 100)),
    etaSeconds: Math.max(0, Math.round(total - completed)),
    confidence: phases[phase as Phase]?.confidence ?? 0.1,
  }
}
