// The batch block under the notes, and its checkboxes on their cards.

import { createReviewBatch } from "../../notes/review-batch.ts"
import { placedNotes } from "../../notes/review-brief.ts"
import { t } from "../../text/i18n.ts"
import { type EditorContext, part } from "../editor-context.ts"

export function installBatch({ inspector, state, ops, options, signal, listen, onButtons }: EditorContext) {
  const slot = part(inspector, "review-batch-slot")
  // Names `batch` before it exists, which works because the function runs only after the
  // declaration below.
  const decorate = () => batch.decorate(inspector)
  const batch = createReviewBatch({
    // Job, notes and provider are handed over as functions, so the batch reads their present
    // values and not those from the time of installation.
    jobId: () => options.jobId,
    notes: () => state.notes,
    canRun: () => Boolean(options.canRunAgent),
    provider: () => options.agentProvider,
    api: options.api,
    // A missing clipboard gives a rejected promise and not a throw, so it reaches the caller in
    // the same way as a refused copy.
    copy: text => (options.copy ? options.copy(text) : Promise.reject(new Error(t("status.clipboardUnavailable")))),
    onReview({ notes }) {
      // Typed text is stored first, because the renders below draw from the new notes. The host
      // hears of them last, when the editor already shows them.
      ops.storeDraft()
      state.notes = placedNotes(notes, state.index)
      ops.renderTimeline()
      ops.renderInspector()
      options.onNotes?.(state.notes)
    },
    missingAgent: refusal => options.missingAgent?.(refusal),
    onChange: decorate,
    message: (text, failed) => ops.message(text, failed),
    manual: text => ops.copyForAgent(text, { manual: true }),
  })
  // Neither true nor false at first, so the first render draws the block in either case.
  let drawnWithNotes: boolean | undefined

  /** The block is drawn only when it comes or goes: its message field keeps its caret through every render. */
  function renderBatch() {
    const hasNotes = state.notes.some(({ status }) => status === "open")
    if (hasNotes !== drawnWithNotes) slot.innerHTML = batch.html()
    drawnWithNotes = hasNotes
    // Runs on every render, even if the block itself stays, since the cards with their checkboxes
    // may have been drawn anew.
    decorate()
  }

  listen(inspector, "input", (_, target) => {
    const { dataset, value, checked } = target as HTMLInputElement
    // Returns early: typing the message needs no new decoration, while a changed choice or
    // provider does.
    if (dataset.zr === "review-batch-note") return batch.setNote(value)
    if (dataset.zr === "review-batch-check") batch.select(dataset.batchId ?? "", checked)
    else if (dataset.zr === "review-batch-provider") batch.setProvider(value)
    else return
    decorate()
  })
  onButtons(inspector, {
    "review-batch-send": batch.send,
    "review-batch-all"() {
      batch.toggleAll()
      decorate()
    },
  })
  // The batch ends with the editor, through the same signal.
  signal.addEventListener("abort", batch.destroy)
  Object.assign(ops, { renderBatch, batchCheckbox: batch.checkbox, setBatchRun: batch.setRun })
}
