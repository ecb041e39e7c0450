// The viewer before it has a work: a path, or the front door's picker.
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { RouteError } from "../../common/page-api.ts"
import { t } from "../../text/i18n.ts"
import type { ViewerDialog } from "./html-dialog.ts"
import type { ViewerHost } from "./viewer-host.ts"

type ImportSteps = {
  track<Result>(request: Promise<Result>): Promise<Result>
  say(text: string): void
  load(job: JobRecord): Promise<unknown>
  onCancelled(): void
  signal: AbortSignal
}

/**
 * Each await is followed by a look at the signal, so a viewer that was closed meanwhile gets no
 * messages and loads nothing.
 */
export function installImport({ part }: ViewerDialog, host: ViewerHost, steps: ImportSteps) {
  const { track, say, signal } = steps
  const field = part<HTMLInputElement>("source")
  const buttons = ["open", "pick-file", "pick-folder"].map(name => part(name))
  // The text that last led to a work. It starts empty, so a path that was typed but never opened
  // counts as pending.
  let imported = ""

  async function importProject(pick?: "file" | "directory") {
    // Read before the request, so that text typed while it runs is not taken for imported.
    const typed = field.value
    for (const button of buttons) button.disabled = true
    say(t("live.preparing"))
    try {
      const answer = await host.post("/api/external/html", pick ? { pick } : { source: typed.trim() })
      if (signal.aborted) return
      if (answer.canceled) {
        say("")
        return steps.onCancelled()
      }
      // The job comes either wrapped in an answer or as the answer itself.
      const job: JobRecord = answer.job ?? answer
      await host.onImported?.(job)
      if (signal.aborted) return
      // Set before loading: the import has succeeded by then, and a failing load should not make
      // the path pending again.
      imported = typed
      await steps.load(job)
    } catch (error) {
      if (signal.aborted) return
      // An error without a status, such as a lost connection, counts as 500 and gets the general
      // text.
      const { status = 500, message } = error as RouteError
      // A refusal names what the user can change.
      const text = status < 500 ? message : t("live.htmlOpenFailed")
      say(text)
      host.toast(text)
    } finally {
      for (const button of buttons) button.disabled = false
    }
  }

  part("import").addEventListener("submit", event => {
    event.preventDefault()
    void track(importProject())
  })
  part("pick-file").addEventListener("click", () => track(importProject("file")))
  part("pick-folder").addEventListener("click", () => track(importProject("directory")))

  return {
    isPending: () => field.value !== imported,
    discard() {
      field.value = imported
    },
  }
}
