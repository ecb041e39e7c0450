// Shows a work in the browser workbench: in a page that is open already, else in a new one.

import { handToSystem } from "../../service/base/processes/hand-to-system.ts"
import { writeJobFocus } from "../../service/notes/focus.ts"
import { linkQuery } from "../../service/opening/play-link.ts"
import { jobPath } from "../../service/workspace/jobs/job-store.ts"
import {
  findPresentation,
  type PresentationMatch,
  readPresentationRecords,
} from "../../service/workspace/jobs/presentation.ts"
import { runningWorkbench, startBackgroundWorkbench } from "./browser-workbench.ts"
import { isSettled, type OpenRequest, type Outcome, PATIENCE_MS, provenBy, readUntil } from "./outcome.ts"

/** A page that is open and in sight answers within this time. Else a new one is what the user needs. */
const OPEN_PAGE_MS = 3000

export async function openInBrowser({ jobId, seconds, isBroken }: OpenRequest): Promise<Outcome> {
  const running = await runningWorkbench()
  const origin = running ?? (await startBackgroundWorkbench())
  const url = `${origin}/${linkQuery(jobId, seconds, {})}`
  const report = (match: PresentationMatch) => () => findPresentation(readPresentationRecords(jobPath(jobId)), match)
  /** Only a request that came as a focus has a number, under which a page confirms the second. */
  const ask = async () =>
    report(await writeJobFocus(jobId, { atSeconds: seconds }, { openPreview: true, inView: true }))
  const confirmed = async (
    answer: ReturnType<typeof report>,
    earlier?: ReturnType<typeof answer>,
  ): Promise<Outcome> => {
    const record = await readUntil(answer, found => isSettled(found, seconds), PATIENCE_MS)
    return { channel: "browser", url, ...provenBy(record ?? earlier) }
  }

  if (running && !isBroken) {
    const answer = await ask()
    if (await readUntil(answer, Boolean, OPEN_PAGE_MS)) return confirmed(answer)
  }
  const since = Date.now()
  if (!(await handToSystem(url))) return { channel: "browser", url, ...provenBy({ level: "none" }) }
  const shown = await readUntil(report({ since }), Boolean, PATIENCE_MS)
  return shown && !isSettled(shown, seconds) && !isBroken
    ? confirmed(await ask(), shown)
    : { channel: "browser", url, ...provenBy(shown) }
}
