/*
 * Asks in a modal dialog before unsaved work is left; with no work open, or no unsaved edits, the
 * answer is yes at once. The dialog's close event settles the shared promise and clears it, so the
 * next question opens anew.
 */
import { byId } from "../common/elements.ts"
import { t } from "../text/i18n.ts"
import { openedWork } from "./session.ts"

let question: Promise<boolean> | undefined

/** True only for the continue button. Questions that come while one is open share its answer. */
export function askInPage(message: string): Promise<boolean> {
  question ??= new Promise(resolve => {
    const dialog = byId<HTMLDialogElement>("leaveDialog")
    byId("leaveDialogMessage").textContent = message
    byId("leaveContinue").onclick = () => dialog.close("continue")
    byId("leaveStay").onclick = () => dialog.close()
    const answer = () => {
      question = undefined
      resolve(dialog.returnValue === "continue")
    }
    dialog.addEventListener("close", answer, { once: true })
    // The dialog keeps its last return value: without this, Escape after an earlier "continue"
    // would count as consent.
    dialog.returnValue = ""
    dialog.showModal()
    byId("leaveStay").focus()
  })
  return question
}

export async function canLeave(): Promise<boolean> {
  return !openedWork()?.dirty || askInPage(t("app.workLeaveUnsaved"))
}
