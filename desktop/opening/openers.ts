// What a link does in the window. Its receipt tells whoever sent it how far it came.
import { codeOf, failure } from "../../contracts/failure.ts"
import { plainPath } from "../../contracts/quotation.ts"
import { fieldsOf } from "../../contracts/values.ts"
import type { FocusEvent } from "../../contracts/work/job-event-types.ts"
import { openPreviewPath } from "../../service/opening/preview-open.ts"
import { getJob } from "../../service/workspace/jobs/job-store.ts"
import { recordOpenReceived } from "../../service/workspace/jobs/open-receipts.ts"
import { t } from "../i18n.ts"
import { type MainWindow, workbenchAddress } from "../main-window.ts"
import type { Dialogs } from "../shell/types.ts"
import type { Openers } from "./deep-links.ts"
import type { Choose, ExternalAccess } from "./external-bookmarks.ts"

interface OpenerSteps {
  showWindow: MainWindow["showWindow"]
  /** To the presenter and to the page. */
  present(event: object): void
  access: Pick<ExternalAccess, "requestPath">
  choose: Choose
  dialogs: Pick<Dialogs, "ask">
}

/**
 * Tells the user's own refusal from a failure. `openPath` records it in the receipt and shows no
 * warning.
 */
const DECLINED = "PREVIEW_DECLINED"
const declined = () => failure(DECLINED)

type Receipt = ReturnType<typeof recordOpenReceived>

export function createOpeners({ showWindow, present, access, choose, dialogs }: OpenerSteps): Openers {
  // The receipt's id travels as `requestId`, which ties the event to the link that caused it.
  // Second 0 is sent like any other, and only null leaves the time out.
  function focus(receipt: Receipt, jobId: string, seconds: number | null, note: string | null): void {
    const event: Omit<FocusEvent, "afterCompile"> = {
      type: "focus",
      jobId,
      ...(seconds !== null && { atSeconds: seconds }),
      openPreview: true,
      previewSeek: true,
      requestId: receipt.id,
      ...(note && { noteIds: [note] }),
      at: new Date().toISOString(),
    }
    present(event)
  }

  async function fail(receipt: Receipt, error: unknown): Promise<void> {
    // Recorded before the dialog, so the receipt does not wait for the user to close it.
    receipt.failed(error)
    showWindow()
    const key = `errors.${codeOf(error)}`
    // `t` gives back the key itself when there is no text for it. Such an error is told with the
    // general message.
    const message = t(key) === key ? t("errors.PREVIEW_OPEN_FAILED") : t(key, fieldsOf(fieldsOf(error).params))
    await dialogs.ask({ type: "warning", title: t("desktop.previewOpenFailedTitle"), message })
  }

  let isAsking = false

  /** A page that sends many links gets one question. */
  async function confirm(path: string): Promise<void> {
    // A second link is declined at once while a question is open, not queued behind it.
    if (isAsking) throw declined()
    isAsking = true
    const question = { title: t("app.linkOpenTitle"), message: t("app.linkOpenLead"), detail: plainPath(path) }
    const buttons = [t("app.linkOpenConfirm"), t("app.linkOpenDecline")]
    // Button 1 declines, and it is both the default and the answer for a closed dialog, so opening
    // takes a deliberate choice. The flag is cleared even if the dialog fails, or no later link
    // could ask.
    const answer = await dialogs.ask({ ...question, buttons, defaultId: 1, cancelId: 1 }).finally(() => {
      isAsking = false
    })
    if (answer !== 0) throw declined()
  }

  return {
    async openJob(jobId, capabilities, seconds, note) {
      const receipt = recordOpenReceived({ jobId, seconds })
      // `fail` resolves to undefined, so a job that cannot be read ends the opening at the next
      // line with its receipt already marked.
      const job = await getJob(jobId).catch(error => fail(receipt, error))
      if (!job) return
      receipt.opened({ jobId, reused: true })
      // The page follows a focus only into a picture that is ready. Any other work is shown by its address.
      const isReady = job.status === "compiled" || job.status === "done"
      // A page that already shows this job is not loaded again. It gets the focus event alone.
      const isShown = new URL(showWindow().state().url).searchParams.get("job") === jobId
      // A job that is still in work and not on the page is opened by its address, which carries
      // the time and the note. A link for capabilities goes by address in every case and sends no
      // focus.
      if (capabilities || !(isReady || isShown)) {
        const place = { ...(seconds !== null && { t: String(seconds) }), ...(note && { note }) }
        showWindow(workbenchAddress({ job: jobId, ...(capabilities && { capabilities: "1" }), ...place })).focus()
      }
      if (!capabilities) focus(receipt, jobId, seconds, note)
    },
    async openPath({ path, seconds, note }) {
      showWindow().focus()
      const receipt = recordOpenReceived({ path, seconds })
      // The receipt says that the user is being waited for as soon as the picker is needed, not
      // before.
      const askUser: Choose = options => {
        receipt.awaiting()
        return choose(options)
      }
      try {
        const request = { path, ...(seconds !== null && { t: seconds }), ...(note && { note }) }
        const opened = await openPreviewPath(request, {
          authorize: source => access.requestPath(source, askUser),
          confirm(source) {
            receipt.awaiting()
            return confirm(source)
          },
        })
        receipt.opened(opened)
        // The time comes from what was opened, not from the link.
        focus(receipt, opened.jobId, opened.seconds, note)
      } catch (error) {
        if (codeOf(error) === DECLINED) receipt.failed(error)
        else await fail(receipt, error)
      }
    },
    openSample: ({ sample, language }) =>
      showWindow(workbenchAddress({ sample, ...(language && { language }) })).focus(),
  }
}
