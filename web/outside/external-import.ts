// The dialog that opens a Remotion project as a work. What the inspection finds is shown, and never hides a composition.
import { onChoice } from "../common/elements.ts"
import type { RouteError } from "../common/page-api.ts"
import { t } from "../text/i18n.ts"
import {
  detailLines,
  externalCompositionLabel,
  externalInspectionModel,
  type InspectionAnswer,
  type InspectionModel,
  needsEntry,
  noticesText,
  summaryText,
} from "./external-report.ts"

export { externalCompositionLabel, externalInspectionModel }

/**
 * Both callbacks are awaited. A failing onOpen is therefore reported in the dialog, which stays
 * open.
 */
interface ExternalImportOptions {
  post(path: string, body: unknown): Promise<any>
  canLeave(): boolean | Promise<boolean>
  onOpen(jobId: string): unknown
  doc?: Document
}

/**
 * One route does both jobs. With inspectOnly it reports on a folder, and without it the chosen
 * composition becomes a work.
 */
const ROUTE = "/api/import/external"
const ASK_AGAIN_MS = 1000

/**
 * A page without the trigger button gets no listeners at all. The dialog's other elements are not
 * checked, so a page that has the button must have them too.
 */
export function installExternalImport({ post, canLeave, onOpen, doc = document }: ExternalImportOptions): void {
  const trigger = doc.getElementById("openRemotionProject")
  if (!trigger) return
  const part = <Found = HTMLElement>(name: string) => doc.getElementById(`externalImport${name}`) as Found
  const dialog = part<HTMLDialogElement>("Dialog")
  const path = part<HTMLInputElement>("Path")
  const typedPath = part<HTMLDetailsElement>("PathFallback")
  // The name is all that part takes, so the index that map passes along is ignored.
  const [entry, composition] = ["Entry", "Composition"].map(part<HTMLSelectElement>)
  const [choose, check, open, close] = ["Choose", "Check", "Open", "Close"].map(part<HTMLButtonElement>)
  /** An answer to an earlier number has been overtaken. */
  let generation = 0
  // True from the sending of an import until its answer has been opened or has failed, but false
  // in the pauses between two attempts. It decides whether the dialog may be closed.
  let isImporting = false
  // What the report on show is about. An import sends these values, not the text of the path
  // field, and an empty dir means there is nothing to open.
  let checked = { dir: "", entry: "" }

  function say(text = ""): void {
    part("Status").textContent = text
  }

  // Forgets the findings but keeps the typed path. Open stays disabled until setBusy finds a
  // checked folder and a composition again.
  function reset(): void {
    checked = { dir: "", entry: "" }
    entry.replaceChildren()
    composition.replaceChildren()
    part("EntryField").hidden = part("Report").hidden = open.disabled = true
  }

  // Also serves to work out the Open button afresh, so it is called with false after a mere change
  // of composition. Close depends on isImporting alone: an inspection can be walked away from, a
  // running import cannot. Set isImporting before calling this.
  function setBusy(isBusy: boolean): void {
    for (const control of [choose, check, path, entry, composition]) control.disabled = isBusy
    open.disabled = isBusy || !checked.dir || !composition.value
    close.disabled = isImporting
  }

  /** Without a folder the route shows the system's picker first. */
  async function inspect(request: { dir?: string; entry?: string } = {}): Promise<void> {
    const own = ++generation
    // Closing the dialog raises the number as well, so a late answer neither fills a closed dialog
    // nor one that was opened anew.
    const isWanted = () => own === generation && dialog.open
    reset()
    setBusy(true)
    say(t("app.externalChecking"))
    try {
      const answer = await post(ROUTE, { inspectOnly: true, ...request })
      // A request without dir went through the picker, and takeAnswer needs to know that to handle
      // a cancelled one.
      if (isWanted()) takeAnswer(answer, request.dir === undefined)
    } catch (error) {
      if (isWanted()) offerTypedPath(t("app.externalCheckFailed", { message: (error as Error).message }))
    }
    // The controls now belong to a newer inspection, or the close listener has already freed them.
    if (own !== generation) return
    setBusy(false)
    // This has to follow setBusy(false), because a disabled field cannot take the focus.
    if (dialog.open && typedPath.open && !checked.dir) path.focus()
  }

  // Cancelling the picker closes the dialog, also when it was reached by the Choose button. A
  // cancelled check of a typed path only clears the status.
  function takeAnswer(answer: InspectionAnswer, wasPicked: boolean): void {
    if (answer.canceled) {
      say()
      if (wasPicked) dialog.close()
    } else if (answer.pickerUnavailable) offerTypedPath(t("app.externalPickerUnavailable"))
    else showReport(externalInspectionModel(answer))
  }

  function offerTypedPath(reason: string): void {
    say(reason)
    typedPath.open = true
  }

  function showReport(model: InspectionModel): void {
    const { entries, compositions } = model
    // An answer that names no folder is taken to be about the typed one.
    checked = { dir: model.dir || path.value.trim(), entry: model.entry }
    path.value = checked.dir
    const question = needsEntry(model) ? t("app.externalChooseEntry") : ""
    // With two entries and none settled the list holds three options, the question first. Its
    // value is empty, so setting the empty model.entry selects it, and the listener on the list
    // ignores it.
    const placeholder = question ? [new Option(question, "")] : []
    entry.replaceChildren(...placeholder, ...entries.map(({ file }) => new Option(file, file)))
    entry.value = model.entry
    part("EntryField").hidden = entries.length < 2

    part("Report").hidden = false
    part("Summary").textContent = summaryText(model)
    part("Notices").textContent = noticesText(model)
    // Set as text, so markup in a project's message is shown and not parsed.
    const lines = detailLines(model).map(textContent => Object.assign(doc.createElement("li"), { textContent }))
    part("DetailList").replaceChildren(...lines)
    part("Details").hidden = !lines.length
    // Why nothing can be opened is no detail.
    part<HTMLDetailsElement>("Details").open = !compositions.length && !question
    // The browser selects the first option by itself. That gives composition.value its text, and
    // the setBusy(false) that ends the inspection can then enable Open.
    composition.replaceChildren(...compositions.map(each => new Option(externalCompositionLabel(each), each.id)))
    part("CompositionField").hidden = compositions.length < 2
    say(question)
  }

  /** While another video is being made, the dialog can be closed; then nothing is opened. */
  async function importInTurn(chosen: object, isWanted: () => boolean) {
    // Ends without a value when the dialog was closed during a pause. On success isImporting is
    // left true on purpose of the caller's next step: the dialog stays locked until onOpen is
    // through.
    while (isWanted()) {
      isImporting = true
      setBusy(true)
      try {
        return await post(ROUTE, chosen)
      } catch (error) {
        if ((error as RouteError).code !== "EXTERNAL_IMPORT_BUSY") throw error
      }
      // Lowered before setBusy, which then frees Close while the other controls stay disabled.
      isImporting = false
      setBusy(true)
      say(t("app.externalWaiting"))
      await new Promise(resolve => setTimeout(resolve, ASK_AGAIN_MS))
    }
  }

  async function createWork(): Promise<void> {
    if (!checked.dir || !composition.value || isImporting) return
    // The number is borrowed, not raised: the import goes on for as long as nothing resets the
    // dialog.
    const own = generation
    say(t("app.externalOpening"))
    try {
      const chosen = {
        dir: checked.dir,
        composition: composition.value,
        ...(checked.entry && { entry: checked.entry }),
      }
      const answer = await importInTurn(chosen, () => own === generation)
      if (!answer) return
      if (answer.canceled) return say()
      await onOpen(answer.id)
      // The close event follows as a task of its own. The finally block therefore still finds its
      // own generation and lowers isImporting before the close listener runs.
      dialog.close()
    } catch (error) {
      say(t("app.externalOpenFailed", { message: (error as Error).message }))
    } finally {
      // When the dialog was closed during a pause, a new inspection may already hold the controls,
      // and they must not be freed under it.
      if (own === generation) {
        isImporting = false
        setBusy(false)
      }
    }
  }

  // A blank path is ignored here, since a request without a folder would bring up the picker.
  function inspectTyped(more: { entry?: string } = {}): void {
    const dir = path.value.trim()
    if (dir) void inspect({ dir, ...more })
  }

  trigger.addEventListener("click", async () => {
    if (!(await canLeave())) return
    path.value = ""
    typedPath.open = false
    // The dialog must be open before the inspection starts, or isWanted would turn its answer
    // away.
    dialog.showModal()
    await inspect()
  })
  // The arrow keeps the click event from being taken for the request.
  choose.addEventListener("click", () => inspect())
  check.addEventListener("click", () => inspectTyped())
  // An Enter that only confirms a word in an input method does not start a check.
  path.addEventListener("keydown", event => event.key === "Enter" && !event.isComposing && inspectTyped())
  // A report on another folder than the typed one must not stay openable, so the first keystroke
  // drops it.
  path.addEventListener("input", () => {
    generation++
    reset()
    say()
  })
  // Another entry can hold other compositions, so the folder is inspected again with it.
  onChoice(entry, () => entry.value && !isImporting && inspectTyped({ entry: entry.value }))
  composition.addEventListener("change", () => setBusy(false))
  open.addEventListener("click", createWork)
  close.addEventListener("click", () => dialog.close())
  dialog.addEventListener("cancel", event => isImporting && event.preventDefault())
  // A browser lets a page refuse only the first of two Escapes, unless the key itself is refused.
  doc.addEventListener("keydown", event => isImporting && event.key === "Escape" && event.preventDefault())
  // Runs however the dialog was closed. The raised number ends a pending inspection or a waiting
  // import, and reset comes before setBusy so that Open stays disabled.
  dialog.addEventListener("close", () => {
    generation++
    reset()
    setBusy(false)
    trigger.focus()
  })
}
