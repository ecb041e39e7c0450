// A video from one line, and the report of how long it took until it played here.
import { byId } from "../common/elements.ts"
import { api, jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { openedWork } from "../session/session.ts"
import { t } from "../text/i18n.ts"
import { draftingAllowed } from "./brief/account-choice.ts"
import type { Description } from "./brief/brief-config.ts"
import { inferVideoIntent } from "./brief-prompt.ts"
import { openNewWork } from "./new-work.ts"

/**
 * Counted in code points: localGenerate spreads the text before it slices, so an emoji counts as
 * one and is never cut in half. Whatever goes beyond 200 is dropped without notice.
 */
const LONGEST_DESCRIPTION = 200
const DEFAULT_GENRE = "explainer.techProject"

/**
 * Stays undefined until readDescribeConfig gets an answer; localGenerate then takes the genre from
 * the page state, and DEFAULT_GENRE last.
 */
let defaultGenre: string | undefined

export const channelCanDraft = () => draftingAllowed(page.state)

export async function readDescribeConfig(): Promise<void> {
  try {
    ;({ defaultGenre } = await api("/api/describe"))
  } catch (error) {
    toast(t("app.workDescribeUnavailable", { error: (error as Error).message }))
  }
}

export async function localGenerate({ brief, text = "", inferred }: Description = {}): Promise<void> {
  if (!channelCanDraft()) throw new Error(t("app.settingsDescriptionProviderHint"))
  // Typed text wins over the title of the brief, and that over the name of its source document.
  const description = text.trim() || brief?.title || brief?.source?.name || ""
  const { targetSeconds, aspectRatio } = inferred ?? inferVideoIntent(text)
  const startedAt = Date.now()
  const fields = {
    description: [...description].slice(0, LONGEST_DESCRIPTION).join(""),
    genre: defaultGenre || page.state?.settings?.defaultGenre || DEFAULT_GENRE,
    targetSeconds,
    aspectRatio,
    compileOnly: true,
    ...(brief && { briefId: brief.id }),
    submittedAt: startedAt,
  }
  const body = new FormData()
  for (const [name, value] of Object.entries(fields)) body.append(name, String(value))
  const answer = await api("/api/describe", { method: "POST", body })
  // The answer may carry the id in one of three places; without one there is no work to open.
  const id = answer?.id || answer?.jobId || answer?.job?.id
  if (!id) throw new Error(t("app.settingsJobIdMissing"))
  // Must be stored before the work opens, because reportFirstPlayable finds its start time here.
  page.descriptionSubmissions.set(id, { startedAt })
  await openNewWork(id, { autoplay: true })
}

export async function reportFirstPlayable(): Promise<void> {
  const job = openedWork()?.job
  const entry = job && page.descriptionSubmissions.get(job.id)
  if (!entry || entry.sending || !job.descriptionRequest || !job.hasVideo) return
  const id = encodeURIComponent(job.id)
  const { currentSrc } = byId<HTMLVideoElement>("previewVideo")
  // The player may still hold another work's film. An empty currentSrc resolves to the page's own
  // address and doesn't match either.
  if (new URL(currentSrc, location.href).pathname !== `/jobs/${id}/preview.mp4`) return
  // The first measurement is kept, so a retry after a failed post reports the same time: 3500 ms
  // stays 3.5.
  entry.elapsedSeconds ??= (Date.now() - entry.startedAt) / 1000
  entry.sending = true
  try {
    await jsonPost(`/api/describe/${id}/playable`, { elapsedSeconds: entry.elapsedSeconds })
    page.descriptionSubmissions.delete(job.id)
  } catch {
    toast(t("app.settingsPlaybackTimingUnsaved"))
  } finally {
    entry.sending = false
  }
}
