// The four steps of a new video. They follow the record alone: writing may rightly take minutes, so no timer moves them.
import type { JobRecord } from "../../contracts/work/job.ts"
import { element } from "../common/elements.ts"
import { formatNumber, t } from "../text/i18n.ts"

type Work = Partial<JobRecord> | null | undefined
type Options = { queued?: boolean; working?: boolean }
type MakingState = { current: number; drafting: boolean; etaSeconds: number | null }

/**
 * The position in this list is the step number shown, so the order matters. `phases` is matched
 * with the estimate's stage and `stages` with the record's stage key.
 */
const STEPS = [
  { key: "status.makingUnderstand", phases: ["extract"], stages: ["extracting"] },
  { key: "status.makingWrite", phases: ["storyboard"], stages: ["drafting", "descriptionRepair"] },
  { key: "status.makingAudio", phases: ["audio"], stages: ["voicing", "timing"] },
  {
    key: "status.makingReady",
    phases: ["renderPreparation", "render", "verification", "done"],
    stages: "renderPreparing rendering verifying qualityChecking compiled generated generatedWithOutro".split(" "),
  },
]
/**
 * Positions in STEPS: both must move if a step is put in before them.
 */
const [WRITE, VOICE] = [1, 2]

/**
 * Null means that no steps are shown: there is no work, it ended badly, nothing is going on, or a
 * video already exists.
 */
export function makingProgressState(work: Work, { queued = false, working }: Options = {}): MakingState | null {
  const status = work?.status ?? ""
  if (!work || ["error", "interrupted", "cancelled"].includes(status)) return null
  // A given `working` decides alone, even when it is false; the queue and the status count only
  // without it.
  const busy = working ?? (queued || ["queued", "running", "processing"].includes(status))
  if (!busy || work.hasVideo) return null
  // A job that still waits stands at the first step, whatever phase its record names: queued with
  // phase "render" gives 0, not 3.
  const current = queued && status !== "running" ? 0 : stepOf(work)
  // NaN stands for an absent estimate and fails the finite check below, so it ends as null. A
  // negative estimate becomes 0, and drafting gives no time at all.
  const eta = work.progressEstimate?.etaSeconds ?? Number.NaN
  const drafting = current === WRITE
  return { current, drafting, etaSeconds: !drafting && Number.isFinite(eta) ? Math.max(0, eta) : null }
}

function stepOf({ progressEstimate, stageKey, descriptionRequest, hasStoryboard }: Partial<JobRecord>): number {
  const phase = progressEstimate?.stage ?? ""
  // After writing, the source is read once more for the voice.
  if (phase === "extract" && descriptionRequest && hasStoryboard) return VOICE
  const byPhase = STEPS.findIndex(({ phases }) => phases.includes(phase))
  const byStage = STEPS.findIndex(({ stages }) => stages.includes(stageKey ?? ""))
  // The phase wins over the stage key. If neither is known, both searches give -1 and the first
  // step is taken.
  return byPhase < 0 ? Math.max(0, byStage) : byPhase
}

/**
 * Tells whether the steps are shown. The container is emptied on each call, so repeated calls do
 * not pile up lists.
 */
export function renderMakingProgress(container: HTMLElement | null, work: Work, options?: Options): boolean {
  if (!container) return false
  const state = makingProgressState(work, options)
  container.hidden = !state
  container.replaceChildren()
  if (!state) return false
  container.setAttribute("role", "group")
  container.setAttribute("aria-label", t("status.makingProgress"))
  const list = element("ol", "steps")
  // The difference gives each step's state: with step 2 current, steps 0 to 3 get -2, -1, 0 and 1,
  // that is done, done, current and pending.
  list.append(...STEPS.map(({ key }, index) => stepItem(t(key), index - state.current)))
  const line = waitLine(state)
  container.append(list, ...(line ? [element("p", "soft", line)] : []))
  return true
}

function stepItem(text: string, ahead: number): HTMLElement {
  const item = element("li", "", text)
  item.dataset.state = ahead < 0 ? "done" : ahead ? "pending" : "current"
  if (ahead === 0) item.setAttribute("aria-current", "step")
  if (ahead < 0) item.append(" ", Object.assign(element("span", "", "✓"), { ariaHidden: "true" }))
  return item
}

function waitLine({ drafting, etaSeconds }: MakingState): string {
  if (drafting) return t("status.makingDraftingWait")
  if (etaSeconds === null) return ""
  // Minutes are rounded up, so 61 seconds are told as 2 minutes; below 60 the seconds are rounded
  // to the nearest.
  const count = Math.ceil(etaSeconds / 60)
  const duration =
    etaSeconds < 60
      ? t("common.seconds", { seconds: formatNumber(Math.round(etaSeconds)) })
      : t("app.mainDurationMinutes", { count, minutes: formatNumber(count) })
  return t("status.makingEta", { duration })
}
