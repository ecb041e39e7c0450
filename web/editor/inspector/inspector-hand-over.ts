// What follows a change of a note: the page is told, an agent gets its text, and the notes file is looked up again.
import { agentBrief, placedNotes } from "../../notes/review-brief.ts"
import { showLine } from "../../notes/review-redraw.ts"
import { reviewRoutes, withNote } from "../../notes/review-routes.ts"
import {
  openReviewLocationText,
  showOpenReviewWarning,
  takeOpenReviewNotice,
  withOpenReview,
} from "../../notes/review-source.ts"
import { selectionPackage } from "../../notes/selection-text.ts"
import { t } from "../../text/i18n.ts"
import { type EditorContext, type EditorOps, part } from "../editor-context.ts"

export function installHandOver({ inspector, state, ops, options, onButtons }: EditorContext) {
  const { jobId } = options

  const pendingNotesText = () =>
    agentBrief(jobId, state.notes, state.index, state.storyboard, state.sourceVideo, state.openReview)

  function selectionText() {
    const { selection, index, storyboard, notes, sourceVideo } = state
    const note = part<HTMLTextAreaElement>(inspector, "note-input").value.trim()
    const unsent = note ? [{ ...selection, note, status: "open", draft: true }] : []
    const text = selectionPackage(jobId, selection, index, storyboard, [...notes, ...unsent], sourceVideo)
    return withOpenReview(text, state.openReview)
  }

  async function copied(text: string) {
    try {
      await options.copy?.(text)
      return Boolean(options.copy)
    } catch {
      return false
    }
  }

  const copyForAgent: EditorOps["copyForAgent"] = async (text, { manual = false } = {}) => {
    const onClipboard = !manual && (await copied(text))
    if (state.destroyed) return
    if (onClipboard) return ops.message(t("editor.copiedForAgent"))

    ops.storeDraft()
    state.tab = "more"
    ops.setDrawer(true)
    ops.renderInspector()
    Object.assign(part(inspector, "copy-fallback-section"), { hidden: false, open: true })
    const field = Object.assign(part<HTMLTextAreaElement>(inspector, "copy-fallback"), { hidden: false, value: text })
    field.focus()
    field.select()
    ops.message(t("editor.copyManually"))
  }

  const takeReview: EditorOps["takeReview"] = ({ openReview, batchRun }) => {
    ops.setBatchRun(batchRun)
    ops.renderBatch()
    state.openReview = openReview ?? null
    state.notice = takeOpenReviewNotice(openReview) || state.notice
    const location = part(inspector, "review-location")
    showLine(location, openReviewLocationText(openReview))
    location.title = openReview?.path ?? ""
    showLine(part(inspector, "review-notice"), state.notice)
    showOpenReviewWarning(part(inspector, "review-warning"), openReview)
  }

  async function refreshLocation() {
    // The note is saved; a line that stays as it was is no loss.
    const answer = await reviewRoutes(options.api, jobId)
      .read()
      .catch(() => null)
    if (answer && !state.destroyed) takeReview(answer)
  }

  /** A note is sent once a run has it. Why none could begin stands with the agent, and how to connect one. */
  async function tellWhenTaken(id: string) {
    if ((await options.onQueued?.([id])) && !state.destroyed) ops.message(t("editor.handedOver"))
  }

  const takeAnswer: EditorOps["takeAnswer"] = async (note, { message, queued = false }) => {
    ops.storeDraft()
    state.notes = placedNotes(withNote(state.notes, note), state.index)
    ops.renderTimeline()
    ops.renderInspector()
    ops.message(message)
    options.onNotes?.(state.notes)
    if (queued) void tellWhenTaken(note.id)

    const located = refreshLocation()
    if (!queued || options.canRunAgent) return
    // The first note makes the notes file, and the text for the agent should name it.
    if (!state.openReview) await located
    if (!state.destroyed) await copyForAgent(pendingNotesText())
  }

  onButtons(inspector, {
    "copy-selection": () => copyForAgent(selectionText()),
    "copy-open-notes": () => copyForAgent(pendingNotesText()),
  })
  Object.assign(ops, { takeAnswer, takeReview, copyForAgent })
}
