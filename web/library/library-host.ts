// The sample library in the workbench page.
import { byId } from "../common/elements.ts"
import { api, jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { renderJobs } from "../home/recent-works.ts"
import { page } from "../page.ts"
import { refresh } from "../refresh.ts"
import { showView } from "../views.ts"
import { canLeave, resetSelection, selectJob } from "../work/open-work.ts"
import { createLibrary } from "./library.ts"
import type { LibraryHost } from "./library-context.ts"
import { createOnboarding } from "./onboarding.ts"
import { shouldShowTutorial } from "./tutorial.ts"

export function installLibrary(): void {
  page.onboarding = createOnboarding({ onStart: () => showLibrary() })
  page.library = createLibrary({
    api,
    post: jsonPost,
    toast,
    refresh,
    openJob,
    describeFrom,
    onShow: () => showView("library"),
    mark: page.onboarding.mark,
  })
  byId("libraryButton").addEventListener("click", () => showLibrary())
}

/** The open work is left first: a sample needs the page's one player. */
export async function showLibrary(options: { template?: string } = {}): Promise<void> {
  if (page.currentJob) {
    if (!(await canLeave())) return
    resetSelection()
    renderJobs()
    history.replaceState(null, "", "/?view=library")
  }
  await page.library?.show(options)
}

async function openJob(id: string, startSeconds = 0): Promise<void> {
  await refresh()
  await selectJob(id, { startSeconds, autoplay: true })
}

const describeFrom: LibraryHost["describeFrom"] = async (sample, _choice, fallback) => {
  if (!page.newVideo || !(await page.canDescribe?.())) return fallback()
  const dialog = byId<HTMLDialogElement>("liveDialog")
  // Closing gives the focus back to the card; only then may the home view take it.
  const closed = dialog.open && new Promise(resolve => dialog.addEventListener("close", resolve, { once: true }))
  dialog.close()
  await closed
  showView("create")
  page.newVideo.fromReference(sample)
}

/** In the background: the workbench works without samples. */
export async function startLibrary(address: URLSearchParams): Promise<void> {
  const { library } = page
  if (!library) return
  const data = await library.load().catch(() => null)
  page.samplesReady = library.find(data?.reel[0]) !== undefined
  page.onSamplesLoaded?.()
  if (!data) return
  await library.hero.init()
  // A link to a work or a sample asks for that, not for an introduction.
  const isLinked = ["sample", "job", "path"].some(name => address.has(name)) || page.currentJob
  if (!isLinked && shouldShowTutorial(page.state?.settings)) await library.tutorial({ automatic: true })
}
