// Hands several open notes to an agent at once: to its tool in the user's project, or as a text to paste.
import { isForAgents } from "../../contracts/notes/note-origin.ts"
import type { AgentTool, BatchResult, BatchRun, Review } from "../../contracts/notes/review-note.ts"
import { escapeHtml } from "../common/markup.ts"
import { formatNumber, t } from "../text/i18n.ts"
import type { Note, RouteCall } from "./review-note.ts"
import { setText, showLine } from "./review-redraw.ts"
import { postTo, reasonOf } from "./review-routes.ts"

/**
 * The keys are the tool names that are posted and used as option values. The names go into the
 * option markup as they are, so they must not contain markup characters.
 */
export const BATCH_PROVIDERS: Readonly<Record<AgentTool, string>> = Object.freeze({
  codex: "Codex CLI",
  claude: "Claude Code CLI",
  gemini: "Gemini CLI",
})

/**
 * Accepts a tool name with or without the ending, so "claude-cli" and "claude" both give "claude".
 * A missing or unknown value gives "codex".
 */
export function batchProvider(value?: unknown): AgentTool {
  const tool = String(value ?? "").replace(/-cli$/, "")
  // `hasOwn` keeps inherited names such as "toString" from passing as a tool.
  return Object.hasOwn(BATCH_PROVIDERS, tool) ? (tool as AgentTool) : "codex"
}

interface ReviewBatchOptions {
  jobId(): string
  notes(): readonly Note[]
  canRun(): boolean
  /** The tool that is chosen at first. */
  provider?(): string | undefined
  api: RouteCall
  copy(text: string): unknown
  /**
   * A text returned here replaces the general reason in the failure message.
   */
  missingAgent?(refusal: unknown): string | undefined
  onReview(review: Review): void
  onChange(): void
  message(text: string, failed?: boolean): void
  /** Shows the text for copying by hand. */
  manual(text: string): unknown
}

/**
 * What belongs to one work. Only the user's own clicks are kept, so that a new note is chosen from the start, and one that
 * came with the film is not.
 */
type Batch = { jobId: string; clicked: Map<string, boolean>; note: string; tool: AgentTool; run?: BatchRun | null }

const words = (key: string, params?: Parameters<typeof t>[1]) => escapeHtml(t(key, params))
const flag = (name: string, isSet: boolean) => (isSet ? ` ${name}` : "")

export function createReviewBatch(options: ReviewBatchOptions) {
  // Only one work is remembered. When `jobId()` answers with another id, the next call of
  // `batch()` starts afresh, and the clicks, the note, the tool and the run of the former work are
  // gone.
  let current: Batch | undefined
  let busy = false
  let disposed = false

  function batch(): Batch {
    const jobId = options.jobId()
    if (current && current.jobId === jobId) return current
    current = { jobId, clicked: new Map(), note: "", tool: batchProvider(options.provider?.()) }
    return current
  }

  const openNotes = () => options.notes().filter(({ status }) => status === "open")
  // A click wins over the default, also when it says false; that is why this is `??` and not `||`.
  const isChosen = (note: Note) => batch().clicked.get(note.id) ?? isForAgents(note)
  // Counted from the open notes each time, so a click kept for a note that has since been closed
  // or queued has no effect.
  const ids = () => openNotes().flatMap(note => (isChosen(note) ? [note.id] : []))

  /** Notes that came with the film are picked one by one, unless there are no others. */
  function commonNotes(): Note[] {
    const own = openNotes().filter(isForAgents)
    return own.length ? own : openNotes()
  }
  const allChosen = () => commonNotes().every(isChosen)

  // Both `html` and `decorate` take their words from here, so a fresh drawing and an update in
  // place agree. With two own notes and one unclicked note from the film, the count is 2 of 3, yet
  // the button offers to clear, because `allChosen` looks at the own notes only.
  function texts() {
    const { tool, run } = batch()
    const [selected, total] = [ids().length, openNotes().length]
    const message = run?.message ?? t("agent.fail.INTERRUPTED")
    const failure = { name: BATCH_PROVIDERS[batchProvider(run?.provider)], message }
    return {
      status: run?.status === "failed" ? t("review.batchRunFailed", failure) : "",
      count: t("review.batchCount", { selected: formatNumber(selected), total: formatNumber(total) }),
      all: t(allChosen() ? "review.batchClear" : "review.batchAll"),
      send: t(options.canRun() ? "review.batchSend" : "review.batchCopy", {
        count: selected,
        name: BATCH_PROVIDERS[tool],
      }),
    }
  }

  function html(): string {
    const { status, count, all, send } = texts()
    // The status line is in the markup even when it is empty, so that `decorate` has an element to
    // show a later failure in.
    const line = `<p class="hint review-batch-status" data-zr="review-batch-status" role="status"${flag("hidden", !status)}>${escapeHtml(status)}</p>`
    // Without open notes there is no form to update. When the first one appears, `html` has to be
    // drawn again, since `decorate` only changes elements that exist.
    if (!openNotes().length) return line
    const canRun = options.canRun()
    const locked = flag("disabled", busy)
    const tools = Object.entries(BATCH_PROVIDERS).map(
      ([tool, name]) => `<option value="${tool}"${flag("selected", tool === batch().tool)}>${name}</option>`,
    )
    const toolField = `<label class="field">${words("review.batchProvider")}
      <select data-zr="review-batch-provider"${locked}>${tools.join("")}</select></label>`
    // The HTML parser drops a line break directly after the opening textarea tag. The one written
    // there is dropped in place of a line break with which the user's own note may begin.
    return `${line}<section class="review-batch stack" data-zr="review-batch" aria-label="${words("review.batchTitle")}">
      <div class="row">
        <p class="soft" data-zr="review-batch-count">${escapeHtml(count)}</p>
        <button type="button" class="text-button small push" data-zr="review-batch-all"${locked}>${escapeHtml(all)}</button>
      </div>
      <details class="disclosure"><summary>${words(canRun ? "review.batchOptions" : "review.batchNote")}</summary><div class="stack">
        <label class="field">${words("review.batchNote")}
          <textarea data-zr="review-batch-note" rows="2"${locked}>\n${escapeHtml(batch().note)}</textarea></label>
        ${canRun ? toolField : ""}
      </div></details>
      <p class="hint">${words(canRun ? "review.batchDirectHint" : "review.batchStoreHint")}</p>
      <div class="row">
        <button type="button" class="secondary small push" data-zr="review-batch-send"${flag("disabled", busy || !ids().length)}>${escapeHtml(send)}</button>
      </div>
    </section>`
  }

  function checkbox(given: Note): string {
    const { id, status, note } = given
    if (status !== "open") return ""
    const state = flag("checked", isChosen(given)) + flag("disabled", busy)
    return `<label class="choice review-batch-choice"><input type="checkbox" data-zr="review-batch-check"
      data-batch-id="${escapeHtml(id)}" aria-label="${words("review.batchSelect", { text: note })}"${state}>${words("review.batchInclude")}</label>`
  }

  // Brings drawn markup up to date without replacing it, so that the focus and the typed text
  // survive. The keys of `texts()` double as the endings of the `data-zr` names, so renaming one
  // means renaming the other.
  function decorate(root: ParentNode): void {
    const parts = (name: string) => root.querySelectorAll<HTMLInputElement>(`[data-zr="review-batch-${name}"]`)
    const { status, ...labels } = texts()
    for (const line of parts("status")) showLine(line, status)
    for (const [name, text] of Object.entries(labels)) for (const label of parts(name)) setText(label, text)
    for (const name of ["all", "note", "provider", "check"]) for (const control of parts(name)) control.disabled = busy
    // The send button is left out of the loop above because it is also disabled when no note is
    // chosen.
    for (const button of parts("send")) button.disabled = busy || !ids().length
    const chosen = new Set(ids())
    for (const box of parts("check")) box.checked = chosen.has(box.dataset.batchId ?? "")
  }

  // With a tool, one request sends the notes. Without one, the first request fetches the text, the
  // text is copied, and a second request queues the notes. Job, tool, note and ids are taken
  // before the first wait, so later changes do not reach a running send.
  async function send(): Promise<void> {
    const { jobId, tool, note } = batch()
    // Spreading an empty string adds nothing, so a blank note leaves the field out of the body.
    const body = { ids: ids(), ...(note.trim() && { note: note.trim() }) }
    if (disposed || busy || !body.ids.length) return
    const canRun = options.canRun()
    // Asked after each wait: an answer for a work that is no longer shown, or after `destroy`,
    // must not touch the page.
    const counts = () => !disposed && options.jobId() === jobId
    // Fields in `more` replace those of the body, which lets the queueing request narrow the ids.
    const post = async (more?: object) =>
      (await postTo(options.api, `/api/jobs/${encodeURIComponent(jobId)}/review-batch`, {
        ...body,
        ...more,
      })) as BatchResult

    /** Exactly the notes that were copied are marked as handed over. */
    async function copyAndQueue(): Promise<BatchResult | undefined> {
      // These ids come from the answer and hide the outer `ids()`. If three were asked for and the
      // text covers two, only those two are queued.
      const { text, ids } = await post()
      if (!counts()) return undefined
      if (!text || !Array.isArray(ids) || !ids.length) throw new Error(t("review.batchNoText"))
      try {
        await options.copy(text)
      } catch {
        // The text is only shown here, so the notes stay unqueued and can be sent again.
        if (counts()) options.manual(text)
        return undefined
      }
      // The copied text goes back with the ids, so the service can compare it with what it would
      // write now.
      return post({ ids, queue: true, expectedText: text })
    }

    // Set before the first wait, so a second click in the same moment is turned away. The redraw
    // then locks the controls.
    busy = true
    options.onChange()
    try {
      const answer = await (canRun ? post({ send: tool }) : copyAndQueue())
      if (!answer || !counts()) return
      if (answer.review) options.onReview(answer.review)
      options.message(t(canRun ? "review.batchSent" : "review.batchCopied", { name: BATCH_PROVIDERS[tool] }))
    } catch (error) {
      if (!counts()) return
      const message = options.missingAgent?.(error)
      options.message(t("review.batchFailed", message ? { message } : reasonOf(error)), true)
    } finally {
      // All works share this flag, so it is cleared even when the answer no longer counts.
      // Otherwise the next work could not send.
      busy = false
      if (counts()) options.onChange()
    }
  }

  return {
    html,
    checkbox,
    decorate,
    send,
    ids,
    // Like the setters below, this only stores the value; the caller has to redraw. The run
    // belongs to the work that is current now.
    setRun(run?: BatchRun | null): void {
      batch().run = run
    },
    select(id: string, selected: boolean): void {
      if (!busy) batch().clicked.set(id, selected)
    },
    toggleAll(): void {
      if (busy) return
      // With own notes A and B chosen and the film's note F clicked as well, this clears all
      // three. The next call chooses A and B, and F stays out.
      const choice = !allChosen()
      // Clearing clears everything.
      for (const { id } of choice ? commonNotes() : openNotes()) batch().clicked.set(id, choice)
    },
    setNote(text: string): void {
      if (!busy) batch().note = text
    },
    setProvider(value: unknown): void {
      if (!busy) batch().tool = batchProvider(value)
    },
    // Does not abort a running request; its answer is ignored.
    destroy(): void {
      disposed = true
    },
  }
}
