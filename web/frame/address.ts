// What the page's address asks for when it is opened.
import { showAssets } from "../assets/assets-host.ts"
import { byId } from "../common/elements.ts"
import { jsonPost, type RouteError } from "../common/page-api.ts"
import { expectPresentation } from "../common/presentation.ts"
import { toast } from "../common/toast.ts"
import { library, showLibrary } from "../library/library-host.ts"
import { page } from "../page.ts"
import { refresh } from "../refresh.ts"
import { openedWork } from "../session/session.ts"
import { t } from "../text/i18n.ts"
import { selectJob } from "../work/open-work.ts"
import { mayOpenLinked } from "./link-question.ts"

const LAST_SECOND = 86_400

export function readPlayRequest(address: URLSearchParams): void {
  if (!address.get("job") && !address.has("path")) return
  const [seconds, note] = [address.get("t") ?? "", address.get("note") ?? ""]
  if (/^\d+(\.\d+)?$/.test(seconds) && Number(seconds) <= LAST_SECOND) {
    page.liveDeepLinkSeconds = Number(seconds)
    // Without a second the work opens as from the list, and waits at its cover.
    if (address.get("live") === "1") page.liveDeepLink = address.get("job")
  }
  if (/^[\w-]{1,100}$/.test(note)) page.deepLinkNote = note
}

/** One that can't be followed stays: once the project behind it is mended, a reload opens it. */
export async function followAddress(address: URLSearchParams): Promise<void> {
  try {
    await follow(address)
  } catch (error) {
    page.liveDeepLink = page.liveDeepLinkSeconds = page.deepLinkNote = null
    toast((error as Error).message)
  }
}

async function follow(address: URLSearchParams): Promise<void> {
  const id = address.has("path") ? await openPath(address) : address.get("job")
  if (id === undefined) return
  const view = address.get("view")
  // A work that the user has opened meanwhile stays.
  if (id && !openedWork()) await openAtLinkedSecond(id)
  if (!id && view === "library") await showLibrary()
  if (!id && view === "assets") await showAssets()
  if (!id && address.has("sample") && !openedWork()) await openSample(address)
  if (address.get("capabilities") === "1") byId("openErrorCapabilities").click()
}

/** A link brings no request id. Under one of the page's own, whoever sent it still learns that the second was reached. */
function openAtLinkedSecond(jobId: string): Promise<boolean> {
  const seconds = page.liveDeepLinkSeconds ?? undefined
  const beforePresent = () => {
    if (seconds !== undefined) expectPresentation({ jobId, requestId: crypto.randomUUID(), seconds })
  }
  return selectJob(jobId, { startSeconds: seconds, beforePresent })
}

type Opened = { jobId: string; seconds: number | null }

/** Nothing when the user doesn't want the path opened. */
async function openPath(address: URLSearchParams): Promise<string | undefined> {
  if (new Set(address.keys()).size < address.size) throw new Error(t("errors.PREVIEW_PARAMETERS_DUPLICATED"))
  const request = Object.fromEntries(address)
  const opened = await jsonPost<Opened>("/api/preview/open?from=link", request).catch(async (error: RouteError) => {
    if (error.code !== "PREVIEW_CONFIRMATION_REQUIRED") throw error
    const { path } = error.detail
    return (await mayOpenLinked(path)) ? jsonPost<Opened>("/api/preview/open", { ...request, path }) : undefined
  })
  page.liveDeepLink = null
  page.liveDeepLinkSeconds = opened?.seconds ?? null
  if (opened) await refresh()
  else leaveAddress()
  return opened?.jobId
}

/** Neither a reload nor the next work that is opened shall follow it. */
function leaveAddress(): void {
  page.deepLinkNote = page.liveDeepLinkSeconds = null
  history.replaceState(null, "", "/")
}

async function openSample(address: URLSearchParams): Promise<void> {
  const [sample, language] = [address.get("sample") ?? "", address.get("language") ?? undefined]
  const isValid = /^S\d{3}$/.test(sample) && [undefined, "zh", "en"].includes(language)
  if (!isValid) throw new Error(t("errors.INVALID_REQUEST"))
  await library?.openSample(sample, { language })
}
