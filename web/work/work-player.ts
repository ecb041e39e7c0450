// The player inside the work page, and what the page does with its reports.

import type { LiveTheme } from "../../contracts/live-protocol.ts"
import { resolveRangeThemes } from "../../contracts/range-themes.ts"
import { byId } from "../common/elements.ts"
import { jsonPost } from "../common/page-api.ts"
import * as presentation from "../common/presentation.ts"
import { toast } from "../common/toast.ts"
import { scenePatch } from "../editor/scene-edit.ts"
import { type LiveOptions, openLivePlayer, stopLivePlayer } from "../live/live.ts"
import { type OpenWork, page } from "../page.ts"
import { exportLiveChoice } from "../progress/work-export.ts"
import { collectDraft, showWorkSettings } from "../settings/production-form.ts"
import { t } from "../text/i18n.ts"
import { setupPaletteSelect, syncPaletteSelect } from "./palette-select.ts"
import { updateCompare } from "./versions/compare.ts"
import { updateProjectStatus } from "./work-header.ts"
import { isOpen, pictureStale } from "./work-record.ts"
import { markEditorDirty, save, showEditState, updateEditor } from "./work-save.ts"

export type StartOptions = Pick<LiveOptions, "startSeconds" | "autoplay" | "preferSound" | "focusPlayback">

export const exportedVideo = () => byId<HTMLVideoElement>("previewVideo")
export const closeLiveDialog = () => byId<HTMLDialogElement>("liveDialog").close()

export function claimLiveDeepLink(id: string): StartOptions | undefined {
  if (page.liveDeepLink !== id) return
  const seconds = page.liveDeepLinkSeconds
  page.liveDeepLink = page.liveDeepLinkSeconds = null
  // Without a second no stretch has changed: a new film plays to its end.
  return { startSeconds: seconds ?? page.reviewPosition, autoplay: true, focusPlayback: seconds !== null }
}

export function stopLive(): void {
  stopLivePlayer()
  page.live = page.editorOpening = null
}

/** Never rejects: a player that cannot start says so in the toast. */
export async function launchLive(job: OpenWork, options: StartOptions = {}): Promise<void> {
  if (!isOpen(job.id)) return
  exportedVideo().pause()
  page.live = null
  page.editorOpening = job.id
  byId("projectView").dataset.state = "loading"
  try {
    const opening = openLivePlayer(job, { ...playerOptions(job), ...options })
    updateProjectStatus(job, { refreshReview: false })
    const live = await opening
    if (!live) return
    page.live = live
    live.setNotes(page.selectionEditor?.notes ?? [])
    setupPaletteSelect()
  } catch (error) {
    stopLive()
    showEditState("ready")
    toast((error as Error).message)
  }
  if (page.currentJob) updateProjectStatus(page.currentJob, { refreshReview: false })
}

export function pushRangeThemes(): void {
  if (!page.live || !page.timeline) return
  page.live.setRangeThemes(resolveRangeThemes(page.activeSettings?.rangeThemes, page.timeline).scenes)
}

function playerOptions(job: OpenWork): LiveOptions {
  // A copy: fresh records are merged into the open one while the player starts.
  const opened = { ...job }
  return {
    post: jsonPost,
    toast,
    embedded: true,
    presentation,
    stale: pictureStale(job) || page.dirty,
    isCurrent: () => isOpen(job.id),
    onExport: exportLiveChoice,
    onSelectNote(id) {
      const note = page.selectionEditor?.notes.find(note => note.id === id)
      if (note) page.selectionEditor?.focusNote(note)
    },
    onPick: report => page.selectionEditor?.pick(report),
    onRect: report => page.selectionEditor?.pick(report),
    onEdit: seconds => page.selectionEditor?.editAt(seconds),
    onShortcut: (key, shift) => page.selectionEditor?.shortcut(key.toLowerCase(), shift) === true,
    onChange() {
      page.onboarding?.mark("edit")
      syncPaletteSelect()
    },
    onUpdate() {
      closeLiveDialog()
      return updateEditor()
    },
    onUsePalette: usePalette,
    // A video file has no lines that a voice could speak.
    onAddVoice: job.sourceVideo ? undefined : addVoice,
    onStateChange({ stopped, failed = false }) {
      if (!page.currentJob || !isOpen(job.id)) return
      Object.assign(page.currentJob, { previewStopped: stopped, previewFailed: failed })
      updateProjectStatus(page.currentJob, { refreshReview: false })
    },
    onReady: ({ pictureReady }) => playerReady(opened, pictureReady),
    onPosition(seconds, kind, playing) {
      page.reviewPosition = seconds
      page.selectionEditor?.reportPosition(seconds, { standing: !playing })
      if (kind === "seeked") exportedVideo().dispatchEvent(new Event("seeked"))
    },
  }
}

function addVoice() {
  changeSettings({ narration: true, voiceMuted: false })
  closeLiveDialog()
  return updateEditor()
}

function playerReady(opened: OpenWork, pictureReady: boolean): void {
  const { live, currentJob: job } = page
  if (!live || !job) return
  if (opened.audioPending && job.audioReadyAt && job.compiledAt === opened.compiledAt) {
    live.refreshAudio().catch(error => toast(error.message))
  }
  if (pictureReady) void page.versions?.pictureUpdated()
  showEditState("ready")
  setupPaletteSelect()
  live.setRect(page.selectionEditor?.selection?.rect)
  // The player has kept its loop; only one that it may have missed is sent.
  if (page.loopSelection) live.loop(page.loopSelection)
  pushRangeThemes()
  // A new picture drops the patches, but edits that it does not hold yet stay in sight.
  if (live.viewing === "after" && (page.dirty || pictureStale(job))) {
    for (const scene of page.draft?.scenes ?? []) {
      const props = scenePatch(scene)
      if (props) live.propsPatch(scene.id, props)
    }
  }
  updateCompare(job)
}

function changeSettings(changes: object): void {
  if (!page.activeSettings) return
  collectDraft()
  Object.assign(page.activeSettings, changes)
  showWorkSettings()
  markEditorDirty()
}

async function usePalette(theme?: LiveTheme): Promise<void> {
  if (!theme) return toast(t("app.mainPaletteCurrent"))
  changeSettings({ theme: { ...page.activeSettings?.theme, ...theme } })
  // A scene's own palette would win over the theme.
  delete page.draft?.palette
  for (const { component } of page.draft?.scenes ?? []) delete component?.params?.palette
  await save()
  toast(t("app.mainPaletteSaved"))
}
