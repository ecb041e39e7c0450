// The dialog for a draft that takes longer than expected: it counts down to the end of the attempt, or ends it now.
import type { JobRecord } from "../../contracts/work/job.ts"
import { byId } from "../common/elements.ts"
import { formatNumber, t } from "../text/i18n.ts"

type Work = Partial<JobRecord> & { id: string }

interface StoryboardWaitHost {
  works(): readonly Work[]
  post(url: string, body: object): Promise<unknown>
  refresh(): Promise<unknown>
  toast(message: string): void
}

let host: StoryboardWaitHost | undefined
/**
 * The one pending redraw.
 */
let redraw: number | undefined
/**
 * True while a stop request is on its way, so that the redraws in between keep the button
 * disabled.
 */
let isStopping = false

/**
 * Takes the first running work whose warning time has come; times are in milliseconds. Seconds are
 * rounded up, so 1500 ms left reads 2, and 0 appears only once the deadline is reached.
 */
export function getStoryboardWarning(works: readonly Work[] = [], now = Date.now()) {
  const work = works.find(({ status, storyboardWait: wait }) => status === "running" && wait && wait.warningAt <= now)
  if (!work?.storyboardWait) return null
  // A stop counts only for the attempt it named: a request for an earlier attempt leaves a new one
  // open to stopping.
  const { attemptId, deadlineAt } = work.storyboardWait
  return {
    jobId: work.id,
    title: work.title ?? "",
    attemptId,
    remainingSeconds: Math.max(0, Math.ceil((deadlineAt - now) / 1000)),
    stopRequested: work.storyboardStopRequested === attemptId,
  }
}

export function updateStoryboardWait(): void {
  const dialog = byId<HTMLDialogElement>("storyboardWaitDialog")
  const warning = getStoryboardWarning(host?.works())
  // Calls also come from outside the timer, so the pending redraw is dropped first; otherwise each
  // call would start one more chain of redraws.
  clearTimeout(redraw)
  if (!warning) {
    dialog.close()
    return
  }
  const { title, remainingSeconds: count, stopRequested } = warning
  // At 0 the attempt is shown as ending even if nobody asked for it, and the button is of no more
  // use.
  const ending = stopRequested || count === 0
  byId("storyboardWaitTitle").textContent = t("app.mainStoryboardPending", { title })
  byId("storyboardWaitCountdown").textContent = ending
    ? t("app.mainStoryboardStopping")
    : t("app.mainStoryboardTimeout", { count, seconds: formatNumber(count, { useGrouping: false }) })
  byId<HTMLButtonElement>("stopStoryboardButton").disabled = ending || isStopping
  if (!dialog.open) dialog.showModal()
  redraw = window.setTimeout(updateStoryboardWait, 1000)
}

/**
 * Until this has run there is no host, so an update finds no works and closes the dialog.
 */
export function installStoryboardWait(given: StoryboardWaitHost): void {
  host = given
  byId("stopStoryboardButton").addEventListener("click", async () => {
    // Read again at the click, so the request names the attempt that is pending now and not one
    // drawn earlier.
    const warning = getStoryboardWarning(given.works())
    isStopping = Boolean(warning)
    // Redrawn before the request is sent, which disables the button at once against a second
    // click.
    updateStoryboardWait()
    if (!warning) return
    try {
      await given.post(`/api/jobs/${encodeURIComponent(warning.jobId)}/storyboard/stop`, {
        attemptId: warning.attemptId,
      })
      await given.refresh()
    } catch (error) {
      given.toast((error as Error).message)
    }
    // Reached after a failure too, so the user can try again unless the record says that the stop
    // was requested or the time is up.
    isStopping = false
    updateStoryboardWait()
  })
}
