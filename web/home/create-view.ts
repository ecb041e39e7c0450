// The home view around the brief workspace: the way back to it, its two other routes, and its foot.
import { desktopBridge } from "../common/desktop-bridge.ts"
import { byId, element, showText, whileDisabled } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { library, showLibrary } from "../library/library-host.ts"
import { displayPath } from "../notes/review-source.ts"
import { htmlPreview } from "../outside/html-host.ts"
import { page, tell } from "../page.ts"
import { canLeave } from "../session/leave-question.ts"
import { applyTemplate, selectedTemplate, selectSavedTemplate } from "../settings/production-template.ts"
import { t } from "../text/i18n.ts"
import { showView } from "../views.ts"
import { resetSelection } from "../work/open-work.ts"
import { channelCanDraft, localGenerate, reportFirstPlayable } from "./description.ts"
import { installDocumentEntry } from "./document-entry.ts"
import { installOpenMenu } from "./new-video.ts"
import { openNewWork } from "./new-work.ts"

export { documentAllowed, updateBatchAvailability, updateInputReady } from "./document-entry.ts"
export { applyTemplate, channelCanDraft, localGenerate, selectedTemplate }

const SHOWN_COVERS = 3

const videoInput = () => byId<HTMLInputElement>("openVideoInput")

export function installCreateView(): void {
  // The text field gets the focus only if the user agreed to leave; otherwise the open work stays
  // as it is.
  byId("newButton").addEventListener("click", async () => (await newProject()) && focusDescription())
  byId("homeStart").addEventListener("click", event => {
    event.preventDefault()
    focusDescription()
  })
  byId("briefBrowseSamples").addEventListener("click", () => showLibrary())
  installOpenMenu(byId("homeOpenMenu"))
  // In the desktop window no file is passed, and the server is asked to open its picker. In a
  // browser the click only opens the file dialog, and the input's change event carries on with the
  // file.
  byId("openVideoFile").addEventListener("click", () => (desktopBridge() ? openVideoSelection() : videoInput().click()))
  videoInput().addEventListener("change", () => openVideoSelection(videoInput().files?.[0]))
  byId("openHtmlProject").addEventListener("click", () => htmlPreview?.open())
  byId("templateSelect").addEventListener("change", applyTemplate)
  byId("previewVideo").addEventListener("loadeddata", reportFirstPlayable)
  installDocumentEntry()
}

/**
 * Answers false, with nothing touched, when the user stays with their edits. So the question must
 * come before the selection is reset.
 */
export async function newProject(): Promise<boolean> {
  if (!(await canLeave())) return false
  resetSelection()
  showView("create")
  byId("breadcrumb").textContent = t("app.settingsNewVideoBreadcrumb")
  selectSavedTemplate()
  // The change listener calls this only when the user picks a template; here the selection is set
  // by code, so it is applied by hand.
  applyTemplate()
  // Replaces the address without adding a history entry, so that a reload no longer points to the
  // work just left.
  history.replaceState(null, "", "/")
  tell("works")
  return true
}

export function focusDescription(): void {
  byId("newVideoText").focus()
}

export async function openVideoSelection(file?: File): Promise<void> {
  try {
    // The question comes first, so the button is disabled only while the video is being opened,
    // not while the user decides.
    if (await canLeave()) await whileDisabled(byId<HTMLButtonElement>("openVideoFile"), () => openVideo(file))
  } catch (error) {
    toast((error as Error).message)
  } finally {
    // Cleared after failure and refusal too: choosing the same file again would otherwise fire no
    // change event.
    videoInput().value = ""
  }
}

/** The desktop window has a picker of its own: a video's bytes never cross the page bridge. */
async function openVideo(file?: File): Promise<void> {
  // Stays undefined in the desktop window, where the request carries no video. In a browser
  // without a chosen file no request is made.
  let body: FormData | undefined
  if (!desktopBridge()) {
    if (!file) return
    body = new FormData()
    body.append("file", file)
    toast(t("app.homeOpeningVideo", { name: file.name }))
  }
  const { canceled, jobId } = await api("/api/videos/open", { method: "POST", body })
  // A picker closed without a choice leaves the view as it was.
  if (!canceled) await openNewWork(jobId, { plays: false, autoplay: true })
}

export function showWorkspace(): void {
  const root = page.state?.root
  showText(byId("workspacePath"), root ? t("app.homeWorkspace", { path: displayPath(root) }) : "")
}

export function updateHomeAction(): void {
  byId("documentEntry").hidden = !channelCanDraft()
}

/** Without samples the route keeps its icon, and stays: the library still has the templates. */
export async function showSampleCovers(): Promise<void> {
  if (!library) return
  const { reel } = await library.load()
  // A sample that isn't found or has no cover adds nothing, and the cut comes after that. If the
  // first of four lacks a cover, the other three are shown.
  const covers = reel.flatMap(no => library?.find(no)?.cover || []).slice(0, SHOWN_COVERS)
  const framed = covers.map(src => {
    const frame = element("div", "cover")
    // The empty alt marks the covers as decoration, so that screen readers pass over them.
    frame.append(Object.assign(element("img"), { src, alt: "" }))
    return frame
  })
  if (framed.length) byId("homeSampleArt").replaceChildren(...framed)
}
