// What a running production tells of itself: where it stands, and how long its phases took.
import { patchJob } from "../workspace/jobs/job-store.ts"
import {
  estimateProduction,
  estimateWorkload,
  type Phase,
  type ProductionEstimate,
  progressFromEstimate,
  TIMING_KEYS,
  type Timings,
  type Workload,
} from "./estimates/estimate.ts"
import { type ProductionMode, productionEstimateForMode } from "./estimates/mode-estimate.ts"

export type ProgressRecord = {
  stage: Phase
  percent: number
  etaSeconds: number
  confidence: number
  updatedAt: string
}
export type ProgressListeners = {
  onProgress?: (message: string) => void
  onProgressState?: (state: { message: string; progress: ProgressRecord }) => void
}

export type RunProgress = ReturnType<typeof trackProgress>

const FOLLOW_EVERY_MS = 500

/** `from` is the percentage that the same task has reached before this run. */
export function trackProgress(jobId: string, mode: ProductionMode, listeners: ProgressListeners, from = 0) {
  const { onProgress = logEachOnce(), onProgressState } = listeners
  const timings: Timings = {}
  let workload: Workload = estimateWorkload()
  let estimate: ProductionEstimate | undefined
  let phaseStartedAt = performance.now()
  let lastPercent = 0

  const renewEstimate = async () => {
    estimate = productionEstimateForMode(await estimateProduction(workload), mode)
  }

  /** Never goes backwards, also when the estimate changes. */
  const report = async (phase: Phase, message: string, share = 0) => {
    const { percent, ...rest } = progressFromEstimate(estimate?.phases ?? {}, phase, share)
    lastPercent = Math.max(lastPercent, from + Math.floor((percent * (100 - from)) / 100))
    const progress = { stage: phase, percent: lastPercent, ...rest, updatedAt: new Date().toISOString() }
    await patchJob(jobId, { status: "running", stage: message, progress: lastPercent, progressEstimate: progress })
    onProgress(message)
    onProgressState?.({ message, progress })
  }

  return {
    timings,
    report,
    get workload(): Workload {
      return workload
    },
    async plan(settings: Parameters<typeof estimateWorkload>[0]) {
      workload = estimateWorkload(settings)
      await renewEstimate()
    },
    /** `figures` are what the phase has shown of the real work. */
    async finish(phase: Phase, figures: Partial<Workload> = {}) {
      const now = performance.now()
      timings[TIMING_KEYS[phase]] = Math.round(now - phaseStartedAt) / 1000
      phaseStartedAt = now
      workload = { ...workload, ...figures }
      await renewEstimate()
    },
    /** For a phase that moves on with every frame. Nothing is written any more once `settled` has resolved. */
    follow(phase: Phase, message: string) {
      let writing: Promise<void> | null = null
      let writtenAt = performance.now()
      return {
        tell(share: number) {
          if (writing || performance.now() - writtenAt < FOLLOW_EVERY_MS) return
          writtenAt = performance.now()
          writing = report(phase, message, share)
            .catch(error => console.warn("进度未能保存：", error))
            .finally(() => {
              writing = null
            })
        },
        async settled() {
          await writing
        },
      }
    },
  }
}

function logEachOnce() {
  let last = ""
  return (message: string) => {
    if (message !== last) console.log(message)
    last = message
  }
}
