// The field that says how long the page lasts.
import { whileDisabled } from "../../common/elements.ts"
import { t } from "../../text/i18n.ts"
import type { ViewerDialog } from "./html-dialog.ts"

/**
 * Matches the max of the number field. The form is novalidate, so the browser does not enforce
 * that limit and the submit handler has to.
 */
const MAX_SECONDS = 86400

type DurationSteps = {
  change(seconds: number): Promise<unknown>
  complain(text: string): void
}

export function installDuration({ part }: ViewerDialog, { change, complain }: DurationSteps) {
  const field = part<HTMLInputElement>("duration")
  let shown = ""

  part("duration-form").addEventListener("submit", event => {
    event.preventDefault()
    const seconds = Number(field.value)
    // An empty field becomes 0 and unreadable text NaN; both fail the comparison and end in the
    // complaint.
    if (seconds > 0 && seconds <= MAX_SECONDS) void whileDisabled(part("apply"), () => change(seconds))
    else complain(t("live.htmlDurationInvalid"))
  })
  field.addEventListener("input", () => complain(""))

  return {
    typed: () => field.value,
    // Compares text, not numbers: with "4" shown, a typed "4.0" counts as pending.
    isPending: () => field.value !== shown,
    /** Keeps what was typed since the picture was asked for. */
    show(seconds: number, typedAtRequest: string) {
      shown = String(seconds)
      // If "5" was typed while the request was out, it differs from typedAtRequest and stays,
      // still pending.
      if (field.value === typedAtRequest) field.value = shown
    },
    discard() {
      field.value = shown
    },
  }
}
