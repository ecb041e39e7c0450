// Where a work that was opened from an outside folder comes from, and the button that copies it into the workspace.
import type { JobRecord } from "../../contracts/work/job.ts"
import { knownLine, localizedError } from "../text/error-sentence.ts"
import { t } from "../text/i18n.ts"

type Work = Partial<JobRecord>
/**
 * Wide enough for both kinds of origin, externalSource and sourceHtml. Each field may be missing.
 */
type Source = Partial<Record<"kind" | "mode" | "dir" | "sourceDir" | "source" | "path" | "entry", string>> & {
  sourceIsDirectory?: boolean
  missedFiles?: string[]
}

/**
 * Builds up to four lines, with the place first. An empty result means the work has no outside
 * source, and update hides the panel on it.
 */
export function externalSourceStatus(job: Work | null | undefined): string {
  const source: Source | undefined =
    job?.externalSource ?? (job?.sourceHtml && { ...job.sourceHtml, dir: job.sourceHtml.root })
  if (!job || !source) return ""
  // Where this is false the line becomes false too, and the filter below removes it.
  const isFallback = job.importWarningCode === "EXTERNAL_BOOKMARK_UNAVAILABLE"
  const fallback = isFallback && t("app.externalBookmarkFallback")
  return [placeLine(job, source), fallback, refreshWarningText(job), missedFilesText(job)].filter(Boolean).join("\n")
}

const MAX_NAMES = 5

/** A page that was opened by itself asks for more than it may have. */
function missedFilesText({ externalSource }: Work): string {
  // Seven names a to g give "a, b, c, d, e, …". The ellipsis needs a sixth name, so exactly five
  // are listed without it.
  const names = externalSource?.missedFiles ?? []
  if (!names.length) return ""
  return t("app.externalMissedFiles", {
    names: [...names.slice(0, MAX_NAMES), ...(names[MAX_NAMES] ? ["…"] : [])].join(", "),
  })
}

function placeLine({ external }: Work, source: Source): string {
  if (source.mode === "copied") {
    // For a copy the folder it was taken from is preferred, then the project's directory, then
    // dir.
    const { projectDir } = (external ?? {}) as { projectDir?: string }
    return t("app.externalCopied", { path: source.sourceDir || projectDir || source.dir })
  }
  // Compared with false itself, so a source that does not say whether it is a directory is shown
  // by its folder. A Remotion project is shown by its folder in any case.
  const isOnePage = source.kind !== "remotion" && source.sourceIsDirectory === false
  return t("app.externalWatching", { path: (isOnePage && (source.source || source.path)) || source.dir })
}

/**
 * Also used by the HTML viewer's poll, where an empty text clears the complaint about the source.
 */
export function refreshWarningText({ refreshWarning: warning }: Work): string {
  if (!warning) return ""
  if (warning.code === "EXTERNAL_SOURCE_INACCESSIBLE") return t("app.externalSourceUnavailable")
  // The other lines are the builder's own: which file and line it stumbled over.
  const said = (line: string) => (warning.errorKey ? localizedError(warning) : knownLine(line))
  // Without the g and s flags the pattern takes the first line only. Of "Build failed\nsrc/a.tsx:
  // 2" just "Build failed" goes through said, and the second line stays as it is.
  return t("app.externalRebuildFailed", { message: warning.message?.replace(/^.*/, said) })
}

interface SourceControlOptions {
  post(path: string, body: unknown): Promise<any>
  /** With the record of the copy. */
  onOpen(job: JobRecord): unknown
  toast(message: string): unknown
  doc?: Document
}

/**
 * The panel starts hidden and shows nothing until update is given a job with an outside source.
 * Both buttons act on the job that update saw last.
 */
export function externalSourceControls({ post, onOpen, toast, doc = document }: SourceControlOptions) {
  const panel = Object.assign(doc.createElement("div"), { className: "external-source", hidden: true })
  const status = doc.createElement("p")
  status.setAttribute("role", "status")
  // The status text separates its lines with newlines, which a paragraph would otherwise fold into
  // spaces.
  status.style.whiteSpace = "pre-line"
  const button = Object.assign(doc.createElement("button"), { type: "button", className: "secondary small" })
  button.textContent = t("app.externalCopy")
  button.dataset.zr = "external.copy"
  const folderButton = Object.assign(doc.createElement("button"), { type: "button", className: "secondary small" })
  folderButton.textContent = t("app.externalOpenFolder")
  folderButton.dataset.zr = "external.folder"
  panel.append(status, folderButton, button)
  let shown: Work | null | undefined
  // Kept apart from button.disabled, because update can run during a copy and would enable the
  // button again.
  let isCopying = false

  function update(job: Work | null | undefined): void {
    shown = job
    const text = externalSourceStatus(job)
    // A live region would say the same text again.
    if (status.textContent !== text) status.textContent = text
    panel.hidden = !text
    // The folder button shows only when files were missed, which also means externalSource is
    // there. Its click handler relies on that.
    folderButton.hidden = !job?.externalSource?.missedFiles?.length
    panel.dataset.state = job?.refreshWarning ? "warning" : "quiet"
    // A work that is queued or running cannot be copied until it is done.
    button.disabled = isCopying || job?.status === "running" || job?.status === "queued"
  }

  folderButton.addEventListener("click", async () => {
    // Read before the request, since update may put another job in shown while it runs.
    const { dir, entry } = shown!.externalSource!
    folderButton.disabled = true
    try {
      // The work itself gets the whole folder, and its new picture comes like that of any save.
      await post("/api/external/html", { source: dir, page: entry })
    } catch (error) {
      toast((error as Error).message)
    } finally {
      folderButton.disabled = false
    }
  })
  button.addEventListener("click", async () => {
    if (!shown || isCopying) return
    isCopying = button.disabled = true
    try {
      const answer = await post(`/api/jobs/${encodeURIComponent(shown.id!)}/copy-external`, {})
      // The record may come wrapped in job or as the answer itself.
      await onOpen(answer.job ?? answer)
    } catch (error) {
      toast(t("app.externalCopyFailed", { message: (error as Error).message }))
    } finally {
      // Lowered first, because update works out the button from it. By then shown may be a newer
      // job than the one that was copied, and its state is what counts.
      isCopying = false
      update(shown)
    }
  })
  return { panel, update }
}
