// The live dialog before it has a film.
import { byId } from "../common/elements.ts"
import { replaceFrame, showCover, showPreparing } from "./live-frame.ts"
import { showSampleSections } from "./live-sample-sections.ts"

export function openWaitingDialog(title: string, cover?: string | null): HTMLDialogElement {
  const dialog = byId<HTMLDialogElement>("liveDialog")
  byId("liveTitle").textContent = title
  // The dialog is reused, so the texts and buttons of an earlier film have to go first.
  for (const id of ["liveMeta", "liveFeedback", "liveVoiceNote"]) byId(id).textContent = ""
  for (const id of ["liveReel", "liveExport", "liveEdit"]) byId(id).hidden = true
  replaceFrame()
  showCover(cover)
  showPreparing()
  showSampleSections()
  // Assigned as a property, so opening the dialog again replaces the handler instead of adding
  // another.
  byId("liveClose").onclick = () => dialog.close()
  dialog.classList.add("waiting")
  // May be called while the dialog is already open; it is then only refilled.
  if (!dialog.open) dialog.showModal()
  dialog.focus()
  return dialog
}
