// The viewer of HTML works as the page uses it: at most one is open, and it is never closed over unsaved input.
import type { JobRecord } from "../../../contracts/work/job.ts"
import { t } from "../../text/i18n.ts"
import { createViewer, type Viewer } from "./html-viewer.ts"
import type { ViewerHost } from "./viewer-host.ts"

export { htmlClipTimelineModel } from "./html-clips.ts"
export { htmlFrameController, htmlFrameLayout } from "./html-frame.ts"
export { htmlResumeTime } from "./html-playback.ts"
export { htmlStatusText, installHtmlExportNotice } from "./html-status.ts"

type LeaveOptions = { explicit?: boolean; sameJob?: boolean; valid?(): boolean }
type OpenOptions = { valid?(): boolean; noteId?: string; startSeconds?: number; autoplay?: boolean }

export type HtmlPreview = ReturnType<typeof createHtmlPreview>

export function createHtmlPreview({ ask, ...host }: ViewerHost & { ask(question: string): Promise<boolean> }) {
  let latest: Viewer | undefined
  let navigationIntent = 0
  const current = () => (latest?.isClosed() ? undefined : latest)

  /** After every wait it looks again: an older confirmation never closes a newer viewer. */
  async function leave({ explicit = false, sameJob = false, valid = () => true }: LeaveOptions = {}): Promise<boolean> {
    const intent = ++navigationIntent
    const viewer = current()
    const holds = () => intent === navigationIntent && valid() && current() === viewer
    if (!viewer) return holds()
    if (explicit && viewer.busy()) await viewer.settle()
    if (!holds() || viewer.busy()) return false
    if (viewer.pending()) {
      if (!explicit || !(await ask(t("live.htmlLeaveUnsaved"))) || !holds() || viewer.busy()) return false
      viewer.discard()
    }
    if (!sameJob) viewer.close()
    return true
  }

  function openViewer(isImporting: boolean): Viewer {
    current()?.close()
    latest = createViewer(host, () => void leave({ explicit: true }))
    latest.open(isImporting)
    return latest
  }

  async function openJob(job: JobRecord, { valid = () => true, noteId, startSeconds, autoplay }: OpenOptions = {}) {
    if (!valid()) return false
    const viewer = current()?.currentId() === job.id ? (current() as Viewer) : openViewer(false)
    if (viewer.isShowing(job)) {
      viewer.revisit({ resume: startSeconds, autoplay, noteId })
      return true
    }
    try {
      // Whoever names a place wants to see that picture, and not the ones after it.
      const plays = autoplay ?? (startSeconds === undefined && !noteId)
      return await viewer.load(job, { resume: startSeconds, autoplay: plays, noteId })
    } catch (error) {
      if (!viewer.currentId()) viewer.close()
      throw error
    }
  }

  return {
    leave,
    openJob,
    /** Opens the viewer without a work, to ask for one. */
    async open(): Promise<void> {
      if (await leave({ explicit: true })) openViewer(true)
    },
    seekTo: (seconds: number) => current()?.jump(seconds),
    /** After a failure the next change of the notes reads them again. */
    reloadNotes: () =>
      void current()
        ?.reloadNotes()
        .catch(() => {}),
    get currentId() {
      return current()?.currentId() ?? null
    },
  }
}
