// The one path by which edits are written back and the picture is brought up to date.

import { type EditChoice, isSameValue } from "../../contracts/board/merge-edits.ts"
import { byId } from "../common/elements.ts"
import { jsonPost, type RouteError } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { page, tell } from "../page.ts"
import { refresh } from "../refresh.ts"
import { type EditState, type OpenWork, type WorkActions, type WorkSession, whileOpen } from "../session/session.ts"
import { isWorking, pictureStale, workRoute } from "../session/work-record.ts"
import { collectDraft, showWorkSettings } from "../settings/production-form.ts"
import { t } from "../text/i18n.ts"
import { hideConflicts, showConflicts } from "./edit-conflicts.ts"
import { takeSaved } from "./saved-edits.ts"
import { renderTitleField, showProjectTitle } from "./work-header.ts"

export function showStaleNote(work: WorkSession): void {
  if (!work.playerStarted) return
  const stale = work.dirty || (pictureStale(work.job) && !isWorking(work.job) && !work.updating)
  byId("liveStaleNote").hidden = byId("liveUpdate").hidden = !stale
}

/** Unsaved edits go before whatever else the page would say of itself. */
export function showEditState(work: WorkSession, otherwise: "ready" | "saved"): void {
  byId("projectView").dataset.state = work.dirty ? "dirty" : otherwise
  showStaleNote(work)
}

export function markEditorDirty(work: WorkSession): void {
  work.dirty = true
  work.editVersion++
  showEditState(work, "ready")
}

export function forgetEdits(work: WorkSession): void {
  const discarded = work.dirty
  hideConflicts(work)
  work.dirty = false
  if (!discarded) return
  work.live?.clearPropsPatches()
  showEditState(work, "ready")
}

type SaveOptions = Parameters<WorkActions["save"]>[0]

/** One after the other: the next save is based on what this one has stored. */
export function save(work: WorkSession, options?: SaveOptions): Promise<void> {
  const saved = whileOpen(work, work.saving).then(() => saveNow(work, options))
  work.saving = saved.catch(() => {})
  return saved
}

async function saveNow(work: WorkSession, { refreshEditor = true, choices }: SaveOptions = {}): Promise<void> {
  collectDraft(work)
  const { job, basis, editVersion } = work
  if (!work.dirty && isSameValue(work.activeSettings, basis.settings)) return
  work.dirty = true
  const sent = structuredClone({ storyboard: work.draft, settings: work.activeSettings })
  const answer = await send(work, sent, choices)
  const wished = sent.settings.narration !== false
  const kept = answer.settings.narration
  if (wished !== (basis.settings.narration !== false) && !choices && typeof kept === "boolean" && kept !== wished)
    throw new Error(t("app.workVoiceNotSaved"))
  page.pictureUpdates.add(work.id)
  work.signal.throwIfAborted()

  // A control that is being changed belongs to the edits that follow.
  if (work.editVersion !== editVersion) collectDraft(work)
  // What the user has given up for somebody else's is no edit any more.
  const stored = { storyboard: answer.storyboard ?? null, settings: answer.settings }
  const taken = takeSaved(work, stored, sent, choices ? sent : basis)
  hideConflicts(work)
  const title = answer.title || work.draft?.title || job.title
  work.job = { ...work.job, ...answer, title }
  work.sceneParamSpecs = answer.storyboard?.paramSpecs ?? work.sceneParamSpecs
  work.dirty = work.editVersion !== editVersion
  if (!work.dirty) work.live?.updateVoiceSettings(answer.settings)
  const listed = page.state?.jobs.find(({ id }) => id === work.id)
  if (listed) listed.title = title
  showProjectTitle(work.job)
  tell("works")
  showEditState(work, "saved")
  if (taken.storyboard) renderTitleField(work)
  if (taken.settings) showWorkSettings(work)
  if (work.timeline && (taken.storyboard || taken.settings || (refreshEditor && !work.dirty))) {
    work.selectionEditor?.update({ storyboard: work.draft, settings: work.activeSettings })
  }
  work.show({ refreshReview: refreshEditor })
}

async function send(work: WorkSession, edits: EditState, choices?: EditChoice[]): Promise<OpenWork> {
  try {
    return await jsonPost<OpenWork>(workRoute(work.id, "/storyboard"), { ...edits, base: { ...work.basis, choices } })
  } catch (error) {
    const { code, detail } = error as RouteError
    if (code === "EDIT_CONFLICT" && !work.signal.aborted) {
      showConflicts(work, detail.conflicts, choices => updateEditor(work, { choices }))
    }
    throw error
  }
}

type UpdateOptions = Parameters<WorkActions["update"]>[0]

/** Saves and compiles, one update at a time. Never rejects. */
export async function updateEditor(work: WorkSession, options: UpdateOptions = {}): Promise<void> {
  if (work.updating) {
    await work.updating
    if (work.dirty) await updateEditor(work, options)
    return
  }
  if (options.automatic && (!work.dirty || !work.draft)) return
  if (options.automatic && isWorking(work.job)) {
    work.updateWaits = true
    return
  }
  work.updating = saveAndCompile(work, options).finally(() => {
    work.updating = null
    showStaleNote(work)
  })
  await work.updating
}

async function saveAndCompile(work: WorkSession, { automatic = false, choices }: UpdateOptions = {}): Promise<void> {
  // A player that is still opening stands somewhere already, and has not reported it yet.
  const at = work.live?.currentTime ?? work.reviewPosition
  let saved = false
  try {
    await save(work, { refreshEditor: !automatic, choices })
    saved = true
    await whileOpen(work, jsonPost(workRoute(work.id, "/render"), { compileOnly: true }))
    if (!automatic) {
      work.resumeAt = at
      toast(t("app.workUpdating"))
    } else if (work.dirty) work.updateWaits = true
    await refresh()
  } catch (error) {
    const { code, name } = error as RouteError
    // The question stands in the page; and a work that was left asks for nothing more.
    if (code === "EDIT_CONFLICT" || name === "AbortError") return
    if (code === "TASK_BUSY") {
      work.updateWaits = true
      if (!automatic) toast(t("app.workUpdateWaits"))
      return
    }
    const status = t(saved ? "app.workPreviewNotUpdated" : "app.workChangesNotSaved")
    toast(t("app.workUpdateFailed", { status, message: (error as Error).message }))
  }
}

/** An update that had to wait for a task. */
export function runDeferredUpdate(work: WorkSession): void {
  if (!work.updateWaits || work.updating || page.state?.busy || isWorking(work.job)) return
  work.updateWaits = false
  void updateEditor(work, { automatic: true })
}
