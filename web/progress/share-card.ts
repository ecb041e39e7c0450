// What can be done with an exported film.
import type { JobRecord } from "../../contracts/work/job.ts"
import { byId } from "../common/elements.ts"
import { formatDuration, t } from "../text/i18n.ts"
import { type ExportState, revealLabel } from "./export-task.ts"

/** What the service adds to the title when it copies a sample. */
const COPY_SUFFIX = / (?:\(copy\)|的副本)(?: \d+)?$/

/**
 * The title is chosen before the ending is cut, so one that is nothing but the ending becomes the
 * untitled text and not the original name. The last trim removes space left at the end when no
 * website is given.
 */
export function shareText(job: Partial<JobRecord>, { website = "" }: { website?: string } = {}): string {
  const title = (job.title || job.originalName || "").replace(COPY_SUFFIX, "").trim() || t("status.shareUntitled")
  return t("status.sharePost", { title, duration: formatDuration(job.duration ?? 0), website }).trim()
}

export function renderExportActions(job: Partial<JobRecord>, state: ExportState, find = byId<HTMLElement>): void {
  const platform = state?.capabilities?.revealExport
  const reveal = find("revealVideo")
  reveal.hidden = !job.hasVideo || !platform
  reveal.textContent = revealLabel(platform)
  find("copyShareText").hidden = !job.hasVideo
  const status = find("shareTextStatus")
  // A redraw for the same job keeps the status text; it is cleared only when another job comes
  // into view.
  if (status.dataset.jobId === job.id) return
  status.textContent = ""
  status.dataset.jobId = job.id
}
