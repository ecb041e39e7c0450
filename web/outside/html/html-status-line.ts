// The line below the picture.
import type { HtmlSessionAnswer } from "../../../contracts/work/html-report.ts"
import type { ViewerDialog } from "./html-dialog.ts"
import type { FrameState } from "./html-frame.ts"
import { htmlStatusText, resourceWarnings } from "./html-status.ts"

const REFRESHED_FOR_MS = 5000

export function createStatusLine({ part }: ViewerDialog) {
  const line = part("status")
  let report: HtmlSessionAnswer["report"]
  let state: FrameState | undefined
  let refreshedUntil = 0
  /** What is wrong with the source or with the user's last request stays on show while the picture reports. */
  let trouble = { source: "", request: "" }

  function say(text: string) {
    // A live region would repeat the same text at every frame.
    if (line.textContent !== text) line.textContent = text
  }

  function update() {
    if (!part("stopped").hidden) return say("")
    if (trouble.request || trouble.source) return say(trouble.request || trouble.source)
    const { diagnostics, error, seeking = true } = state ?? {}
    say(htmlStatusText({ warnings: resourceWarnings(report), diagnostics, error, preparing: seeking, refreshedUntil }))
  }

  return {
    say,
    update,
    /** For another picture, of which nothing is known but what was found in its source. */
    begin(found: HtmlSessionAnswer["report"]) {
      report = found
      state = undefined
      trouble = { source: "", request: "" }
    },
    follow(reported: FrameState) {
      state = reported
      update()
    },
    complain(text: string) {
      trouble.request = text
      update()
    },
    warnOfSource(text: string) {
      trouble.source = text
      update()
    },
    tellRefreshed() {
      refreshedUntil = Date.now() + REFRESHED_FOR_MS
      update()
    },
  }
}
