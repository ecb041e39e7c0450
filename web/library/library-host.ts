// The sample library in the workbench page.
import { byId } from "../common/elements.ts"
import { api, jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { onChange, page, tell } from "../page.ts"
import { refresh } from "../refresh.ts"
import { canLeave } from "../session/leave-question.ts"
import { openedWork } from "../session/session.ts"
import { showView } from "../views.ts"
import { resetSelection, selectJob } from "../work/open-work.ts"
import { createLibrary, type Library } from "./library.ts"
import type { LibraryHost } from "./library-context.ts"
import { createOnboarding } from "./onboarding.ts"
import { shouldShowTutorial } from "./tutorial.ts"

/**
 * Stays undefined until installLibrary has run, which is why showLibrary uses optional chaining
 * and startLibrary returns early.
 */
export let library: Library | undefined

/**
 * Must run before startLibrary, which otherwise finds no library and does nothing.
 */
export function installLibrary(describeFrom: LibraryHost["describeFrom"]): void {
  const onboarding = createOnboarding({ onStart: () => showLibrary() })
  const made = createLibrary({
    api,
    post: jsonPost,
    toast,
    refresh,
    openJob,
    describeFrom,
    onShow: () => showView("library"),
    mark: onboarding.mark,
  })
  library = made
  onChange("look", () => onboarding.mark("edit"))
  // Both checks read the hidden attributes, so these must already show the new view when the
  // change is told. The reel stops whenever the create view is hidden and may go on when it is
  // back.
  onChange("view", () => {
    if (byId("libraryView").hidden) made.hide()
    if (byId("createView").hidden) made.hero.stop()
    else made.hero.resume()
  })
  byId("libraryButton").addEventListener("click", () => showLibrary())
}

/** The open work is left first: a sample needs the page's one player. */
export async function showLibrary(options: { template?: string } = {}): Promise<void> {
  // A refusal returns before anything has changed, so the open work and the address stay as they
  // were. replaceState adds no history entry.
  if (openedWork()) {
    if (!(await canLeave())) return
    resetSelection()
    tell("works")
    history.replaceState(null, "", "/?view=library")
  }
  await library?.show(options)
}

async function openJob(id: string, startSeconds = 0): Promise<void> {
  // The service has just made this job when a copy ends here, so the page's state is read again
  // before the job is selected.
  await refresh()
  await selectJob(id, { startSeconds, autoplay: true })
}

/** In the background: the workbench works without samples. */
export async function startLibrary(address: URLSearchParams, showCovers: () => unknown): Promise<void> {
  if (!library) return
  // A failed load becomes null and ends the start quietly. Covers are shown only if the reel's
  // first number belongs to a loaded sample.
  const data = await library.load().catch(() => null)
  if (library.find(data?.reel[0])) showCovers()
  if (!data) return
  // The reel is set up before the introduction may open over it.
  await library.hero.init()
  // A link to a work or a sample asks for that, not for an introduction.
  const isLinked = ["sample", "job", "path"].some(name => address.has(name)) || openedWork()
  if (!isLinked && shouldShowTutorial(page.state?.settings)) await library.tutorial({ automatic: true })
}
