// Files enter the library chosen, dropped or pasted, and are uploaded one after another.
import { escapeHtml } from "../common/markup.ts"
import { t } from "../text/i18n.ts"
import { type AssetContext, folderOfGroup } from "./asset-context.ts"
import { text } from "./asset-markup.ts"

/**
 * relativePath has the form of the browser's webkitRelativePath, folders first and the file name
 * last.
 */
export type ImportFile = { file: File; relativePath?: string }

const REPORT_MS = 5000

/** The library has one level of folders: a chosen folder's subfolders, with all that lies below them. */
export function importFolderName(relativePath: string): string {
  // "Pets/Cats/old/a.png" has four segments and goes to "Cats". "Pets/a.png" has two, lies
  // directly in the chosen folder and gets no folder.
  const segments = relativePath.split("/").filter(Boolean)
  return segments.length > 2 ? segments[1] : ""
}

export async function droppedFiles(transfer: DataTransfer): Promise<ImportFile[]> {
  // Taken before the first wait: a drop's items are gone once its event has been handled.
  const entries = [...transfer.items].flatMap(item => item.webkitGetAsEntry?.() ?? [])
  // Without file system entries the plain file list is used, and the files carry no path.
  if (!entries.length) return [...transfer.files].map(file => ({ file, relativePath: "" }))
  const found: ImportFile[] = []
  for (const entry of entries) await gather(entry, "", found)
  return found
}

/**
 * Walks depth first and adds to the shared list, one entry at a time. A read that fails rejects
 * the whole walk, so no import starts from a half-read drop.
 */
async function gather(entry: FileSystemEntry, prefix: string, found: ImportFile[]): Promise<void> {
  if (entry.isFile) {
    const file = await new Promise<File>((resolve, reject) => (entry as FileSystemFileEntry).file(resolve, reject))
    found.push({ file, relativePath: prefix + file.name })
    return
  }
  const reader = (entry as FileSystemDirectoryEntry).createReader()
  // The reader hands out a directory in batches and marks the end with an empty one. A single call
  // could miss the rest of a large folder.
  const nextBatch = () => new Promise<FileSystemEntry[]>((resolve, reject) => reader.readEntries(resolve, reject))
  for (let batch = await nextBatch(); batch.length; batch = await nextBatch()) {
    for (const child of batch) await gather(child, `${prefix}${entry.name}/`, found)
  }
}

export function assetImport(context: AssetContext) {
  const { state, part, api, post, toast, reload, onChanged } = context
  // Shared by every way in, so that one import runs at a time, whether its files were chosen,
  // dropped or pasted.
  let isRunning = false
  let hiding: number | undefined

  // Also stops the timer of an earlier report, which would otherwise hide the panel in the middle
  // of the next import.
  function closeReport(): void {
    clearTimeout(hiding)
    part("import").hidden = part("results").hidden = true
  }

  // One of four files done gives 25. The total is at least 1, because importFiles returns early on
  // an empty list.
  function showProgress(done: number, total: number): void {
    const bar = Object.assign(part("import-progress"), { ariaValueNow: String(done), ariaValueMax: String(total) })
    bar.style.setProperty("--value", String((100 * done) / total))
    bar.hidden = false
  }

  function showReport(counts: Record<string, number>, messages: string[]): void {
    // The keys of counts are text keys as well; a count of 0 yields no sentence.
    const sentences = Object.entries(counts).flatMap(([key, count]) => (count ? t(`assets.${key}`, { count }) : []))
    part("import-text").textContent = sentences.join(" · ")
    part("import-progress").hidden = true
    part("import-close").hidden = false
    const results = Object.assign(part("results"), { hidden: !messages.length, open: counts.importFailed > 0 })
    results.innerHTML = `<summary>${text("importNotes", { count: messages.length })}</summary>
      <ul class="hint">${messages.map(message => `<li>${escapeHtml(message)}</li>`).join("")}</ul>`
    // A report without failures closes itself after REPORT_MS. One with failures opens its notes
    // and stays until the user closes it or a new import begins.
    if (!counts.importFailed) hiding = window.setTimeout(closeReport, REPORT_MS)
  }

  // Returns the name to upload under, making the folder if needed. An empty name means no folder
  // and passes straight through. The map belongs to one import and leads from the asked name to
  // the server's, so three files from "Cats" cause at most one request once it succeeds.
  async function folderFor(name: string, created: Map<string, string>): Promise<string> {
    const known = created.get(name) ?? (!name || state.folders.includes(name) ? name : undefined)
    if (known !== undefined) return known
    const answer = await post("/api/assets/folders", { name })
    // The answer may hold the name at the top, in a folder object or as a plain string; failing
    // these, the asked name is used.
    const made: string =
      answer.name || answer.folder?.name || (typeof answer.folder === "string" && answer.folder) || name
    created.set(name, made)
    if (!state.folders.includes(made)) state.folders.push(made)
    return made
  }

  async function upload(file: File, folder: string): Promise<{ isDuplicate: boolean }> {
    // The fields of the add dialog are read for each file, so one source, credit and licence cover
    // the whole batch. A blank licence becomes the text for the user's own work.
    const typed = (name: string) => part<HTMLInputElement>(name).value
    const origin = { url: typed("source"), credit: typed("credit"), license: typed("license") || t("assets.own") }
    const body = new FormData()
    body.set("file", file)
    body.set("folder", folder)
    body.set("metadata", JSON.stringify({ kind: "local", title: file.name, ...origin }))
    const answer = await api("/api/assets/library", { method: "POST", body })
    return { isDuplicate: Boolean(answer.duplicate || answer.duplicated || answer.deduplicated) }
  }

  // Uploads in sequence and goes on after a failure, which is counted and noted with the file's
  // name. isRunning is set before the first wait, so a second call made meanwhile gets the busy
  // message.
  async function importFiles(records: ImportFile[], target?: string): Promise<void> {
    if (!records.length) return
    if (isRunning) return toast(t("assets.busy"))
    isRunning = true
    closeReport()
    part<HTMLDialogElement>("add-dialog").close()
    part("import").hidden = false
    part("import-close").hidden = true
    const counts = { importImported: 0, importDuplicates: 0, importFailed: 0 }
    const [messages, created, total] = [[] as string[], new Map<string, string>(), records.length]
    // done counts the files before this one: at the third of four, the bar stands at 50 while the
    // text says 3.
    for (const [done, { file, relativePath }] of records.entries()) {
      const { name } = file
      showProgress(done, total)
      part("import-text").textContent = t("assets.importProgress", { current: done + 1, total, name })
      try {
        // A given target overrides the path. An empty target, as from "no folder" in the chooser,
        // falls through to the file's own subfolder.
        const folder = target || importFolderName(relativePath || file.webkitRelativePath || "")
        const { isDuplicate } = await upload(file, await folderFor(folder, created))
        counts[isDuplicate ? "importDuplicates" : "importImported"]++
        if (isDuplicate) messages.push(t("assets.duplicateFile", { name }))
      } catch (error) {
        counts.importFailed++
        messages.push(`${name}: ${(error as Error).message}`)
      }
    }
    showReport(counts, messages)
    // Released before the reload, so that a failed read does not block later imports.
    isRunning = false
    await reload()
    await onChanged?.()
  }

  listenToChoosers(context, importFiles)
  listenToPage(context, importFiles)
  return { importFiles, closeReport }
}

type Import = (records: ImportFile[], target?: string) => Promise<void>

function listenToChoosers({ part, attempt }: AssetContext, importFiles: Import): void {
  for (const chooser of [part<HTMLInputElement>("files"), part<HTMLInputElement>("directory")]) {
    chooser.addEventListener("change", () => {
      // Copied into an array first, since clearing the input empties its file list. The clearing
      // lets the same file be chosen again, which would otherwise fire no change event.
      const records = [...(chooser.files ?? [])].map(file => ({ file }))
      chooser.value = ""
      attempt(() => importFiles(records, part<HTMLSelectElement>("add-folder").value))
    })
  }
}

function listenToPage({ root, state, attempt }: AssetContext, importFiles: Import): void {
  // While a drag is under way the browser reveals the types but not the files, so the test looks
  // for "Files".
  const carriesFiles = (event: DragEvent) => !root.hidden && event.dataTransfer?.types.includes("Files")
  const folderButton = ({ target }: Event) =>
    target instanceof Element ? target.closest<HTMLElement>("[data-drop-folder]") : null
  // Without a folder, the mark is taken off every folder button, as none equals undefined.
  function mark(isOver: boolean, folder?: Element | null): void {
    root.classList.toggle("dragging", isOver)
    for (const one of root.querySelectorAll("[data-drop-folder]")) one.classList.toggle("dragging", one === folder)
  }

  document.addEventListener("dragover", event => {
    if (!carriesFiles(event)) return
    // A browser allows a drop only where dragover has been cancelled.
    event.preventDefault()
    event.dataTransfer!.dropEffect = "copy"
    mark(true, folderButton(event))
  })
  document.addEventListener("dragleave", ({ relatedTarget }) => {
    // Moving between elements inside the view keeps the mark. Leaving the window gives no related
    // target, and contains(null) is false, so the mark goes.
    if (!root.contains(relatedTarget as Node | null)) mark(false)
  })
  function drop(event: DragEvent): void {
    if (!carriesFiles(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    mark(false)
    // The folder button under the pointer comes first, then the open folder. In a group such as
    // "all" neither exists, and each file's path decides.
    const target = folderButton(event)?.dataset.dropFolder ?? folderOfGroup(state.group)
    // attempt calls the work at once, so droppedFiles takes the entries while the drop event is
    // still being handled.
    attempt(async () => importFiles(await droppedFiles(event.dataTransfer!), target))
  }
  // Before the page's own handler, which would open a dropped video as a work.
  document.addEventListener("drop", drop, { capture: true })
  document.addEventListener("paste", event => {
    const { target, clipboardData } = event
    // A paste into a text field is left to that field.
    const isTyping = target instanceof HTMLElement && (target.matches("input, textarea") || target.isContentEditable)
    if (root.hidden || isTyping) return
    const pictures = [...(clipboardData?.items ?? [])].filter(({ type }) => type.startsWith("image/"))
    const records = pictures.flatMap(item => item.getAsFile() ?? []).map(file => ({ file }))
    // A paste without pictures keeps its default behaviour, as it is cancelled only below this
    // point.
    if (!records.length) return
    event.preventDefault()
    attempt(() => importFiles(records, folderOfGroup(state.group)))
  })
}
