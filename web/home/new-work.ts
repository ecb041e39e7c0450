import { page } from "../page.ts"
import { refresh } from "../refresh.ts"
import { selectJob } from "../work/open-work.ts"

/** Goes to a work that has just been queued. Unless told otherwise, it plays from its start once it has a picture. */
export async function openNewWork(id: string, { plays = true, autoplay = false } = {}): Promise<void> {
  if (plays) Object.assign(page, { liveDeepLink: id, liveDeepLinkSeconds: null })
  await refresh()
  await selectJob(id, { autoplay })
}
