// Videos from whole documents, with the production settings of the form: one file, pasted text, or a batch.
import { byId, onDroppedFile, showText, whileDisabled, writeText } from "../common/elements.ts"
import { api, jsonPost } from "../common/page-api.ts"
import { markTab, steerTabs } from "../common/tabs.ts"
import { toast } from "../common/toast.ts"
import { offers } from "../settings/offers.ts"
import { readSettings, reportNumbers } from "../settings/production-form.ts"
import { t } from "../text/i18n.ts"
import { channelAllows } from "../views.ts"
import { openNewWork } from "./new-work.ts"

/**
 * Both ends are included: 2 and 20 documents pass, 1 and 21 do not.
 */
const [SMALLEST_BATCH, LARGEST_BATCH] = [2, 20]
/**
 * Maps each input mode to the id of its tab. The panel's id is the same with "Panel" added, such
 * as fileModePanel.
 */
const TABS = { file: "fileMode", text: "textMode" } as const

const field = (id: string) => byId<HTMLInputElement>(id)
const button = (id: string) => byId<HTMLButtonElement>(id)
/**
 * Reads the input anew on each call. The array is a copy, so submitBatch still has its files after
 * it clears the input.
 */
const batch = () => [...(field("batchDocuments").files ?? [])]
const isBatchSize = (count: number) => count >= SMALLEST_BATCH && count <= LARGEST_BATCH

let inputMode: keyof typeof TABS = "file"
/**
 * Kept apart from the file input, because a dropped file arrives through chooseDocument and not
 * through the input's change event.
 */
let selectedFile: File | undefined

/** Typing or choosing while a request is under way must not enable its button again. */
const sending = { single: false, batch: false }

export function installDocumentEntry(): void {
  byId(TABS.file).addEventListener("click", () => setInputMode("file"))
  byId(TABS.text).addEventListener("click", () => setInputMode("text"))
  steerTabs(byId("inputModes"))
  field("documentInput").addEventListener("change", () => chooseDocument(field("documentInput").files?.[0]))
  onDroppedFile(byId("dropzone"), chooseDocument)
  field("sourceText").addEventListener("input", updateInputReady)
  field("batchDocuments").addEventListener("change", updateBatchAvailability)
  button("generateButton").addEventListener("click", submitSingle)
  button("submitBatch").addEventListener("click", submitBatch)
  // Sets the batch button and its status text before anything has been chosen.
  updateBatchAvailability()
}

function setInputMode(mode: keyof typeof TABS): void {
  inputMode = mode
  for (const [name, id] of Object.entries(TABS)) {
    markTab(byId(id), name === mode)
    byId(`${id}Panel`).hidden = name !== mode
  }
  updateInputReady()
}

/** Says why when it is not. */
export function documentAllowed({ name }: { name: string }): boolean {
  // Only the ending of the name is tested, in any case: "Notes.MD" passes. A PDF also needs the
  // channel's permission.
  const isAllowed = /\.(docx|md|txt|html?)$/i.test(name) || (/\.pdf$/i.test(name) && channelAllows("pdfImport"))
  if (!isAllowed) toast(t("app.homeDocumentRefused", { name, formats: t("app.nvFormats") }))
  return isAllowed
}

function chooseDocument(file: File | undefined): void {
  // A cancelled chooser or a refused file leaves the earlier choice in place.
  if (!file || !documentAllowed(file)) return
  selectedFile = file
  showText(byId("documentName"), file.name)
  updateInputReady()
}

export function updateInputReady(): void {
  // Holds either the trimmed text or the file, and only whether it is there counts. Text made of
  // spaces is no input.
  const hasInput = inputMode === "text" ? field("sourceText").value.trim() : selectedFile
  button("generateButton").disabled = sending.single || !hasInput
}

export function updateBatchAvailability(): void {
  const count = batch().length
  button("submitBatch").disabled = sending.batch || !isBatchSize(count)
  writeText(
    byId("batchStatus"),
    count ? t("app.settingsBatchSelected", { count }) : t("app.settingsBatchChooseDocuments"),
  )
}

function productionChoices() {
  // The direction comes after the spread, so the field's value replaces one that readSettings
  // might return.
  const settings = {
    ...readSettings(byId("createSettings"), offers.createBase ?? {}),
    direction: field("direction").value,
  }
  return { settings, storyboardOnly: field("storyboardOnly").checked, compileOnly: true }
}

/**
 * Files go under one repeated field name. Every choice is sent as JSON, so the receiver must parse
 * each one: a direction of "calm" arrives with its quotes.
 */
function postDocuments(url: string, name: string, files: File[], choices: object) {
  const body = new FormData()
  for (const file of files) body.append(name, file)
  for (const [key, value] of Object.entries(choices)) body.append(key, JSON.stringify(value))
  return api(url, { method: "POST", body })
}

const pastedSource = () => ({
  text: field("sourceText").value,
  title: field("sourceTitle").value,
  sourceName: field("sourceName").value,
  sourceUrl: field("sourceUrl").value,
  publishedAt: field("publishedAt").value,
})

async function submitSingle(): Promise<void> {
  if (sending.single || !reportNumbers(byId("createSettings"))) return
  sending.single = true
  // The error is caught here, so the two lines below run after a failure too. Otherwise the
  // sending flag would stay set and block the button.
  await whileDisabled(button("generateButton"), queueSingle).catch(error => toast(error.message))
  sending.single = false
  updateInputReady()
}

async function queueSingle(): Promise<void> {
  // Read once before the request: what is sent and how the work is then opened follow the same
  // choices, even if the form changes meanwhile.
  const choices = productionChoices()
  const { id } = await (inputMode === "text"
    ? jsonPost("/api/jobs/text", { source: pastedSource(), ...choices })
    : postDocuments("/api/jobs", "file", selectedFile ? [selectedFile] : [], choices))
  if (!choices.storyboardOnly) toast(t("app.compileNotice"))
  await openNewWork(id, { plays: !choices.storyboardOnly })
}

async function submitBatch(): Promise<void> {
  const files = batch()
  // every stops at the first refused document, so the user gets one message and nothing is sent.
  if (sending.batch || !isBatchSize(files.length) || !files.every(documentAllowed)) return
  if (!reportNumbers(byId("createSettings"))) return
  sending.batch = button("submitBatch").disabled = true
  let outcome = ""
  try {
    const choices = productionChoices()
    const { jobs } = await postDocuments("/api/jobs/batch", "files", files, choices)
    // Cleared only once the server has taken the batch; after a failed request the chosen files
    // remain for another try.
    field("batchDocuments").value = ""
    outcome = t("app.settingsBatchAdded", { count: jobs.length })
    await openNewWork(jobs[0].id, { plays: !choices.storyboardOnly })
  } catch (error) {
    const failure = t("app.settingsBatchFailed", { error: (error as Error).message })
    toast(failure)
    // If the batch was queued and only opening its first work failed, the status keeps the success
    // text. The failure is then seen in the toast alone.
    outcome ||= failure
  }
  sending.batch = false
  updateBatchAvailability()
  // Has to follow updateBatchAvailability, which writes its own text into the same element and
  // would replace the outcome.
  writeText(byId("batchStatus"), outcome)
}
