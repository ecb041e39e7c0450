// The player inside the work page, and what the page does with its reports.

import { resolveRangeThemes } from "../../contracts/board/range-themes.ts"
import { workKind } from "../../contracts/work/work-kind.ts"
import type { LiveTheme } from "../../contracts/workbench/live-protocol.ts"
import { byId } from "../common/elements.ts"
import { jsonPost } from "../common/page-api.ts"
import * as presentation from "../common/presentation.ts"
import { report, toast } from "../common/toast.ts"
import { scenePatch } from "../editor/scene-edit.ts"
import { type LiveOptions, openLivePlayer, stopLivePlayer } from "../live/live.ts"
import { page, tell } from "../page.ts"
import { closeLiveDialog, exportLiveChoice } from "../progress/work-export.ts"
import type { OpenWork, WorkSession } from "../session/session.ts"
import { hasStopped, isWorking, pictureAvailable, pictureStale } from "../session/work-record.ts"
import { collectDraft, showWorkSettings } from "../settings/production-form.ts"
import { t } from "../text/i18n.ts"
import { setupPaletteSelect, syncPaletteSelect } from "./palette-select.ts"
import { updateCompare } from "./versions/compare.ts"
import { versions } from "./versions/work-versions.ts"
import { exportedVideo } from "./work-header.ts"
import { showEditState } from "./work-save.ts"

export type StartOptions = Pick<
  LiveOptions,
  "startSeconds" | "standsForScene" | "autoplay" | "preferSound" | "focusPlayback"
>

export function claimLiveDeepLink({ id, reviewPosition }: WorkSession): StartOptions | undefined {
  if (page.liveDeepLink !== id) return
  const seconds = page.liveDeepLinkSeconds
  page.liveDeepLink = page.liveDeepLinkSeconds = null
  // Without a second no stretch has changed: a new film plays to its end.
  return { startSeconds: seconds ?? reviewPosition, autoplay: true, focusPlayback: seconds !== null }
}

export function stopLive(work: WorkSession): void {
  stopLivePlayer()
  work.live = null
  work.playerStarted = false
}

/** Never rejects: a player that cannot start says so in the toast. */
export async function launchLive(work: WorkSession, options: StartOptions = {}): Promise<void> {
  if (work.signal.aborted) return
  exportedVideo().pause()
  work.live = null
  work.playerStarted = true
  byId("projectView").dataset.state = "loading"
  try {
    const opening = openLivePlayer(work.job, { ...playerOptions(work), ...options })
    work.show({ refreshReview: false })
    const live = await opening
    if (!live) return
    work.live = live
    live.setNotes(work.selectionEditor?.notes ?? [])
    setupPaletteSelect()
  } catch (error) {
    stopLive(work)
    showEditState(work, "ready")
    toast((error as Error).message)
  }
  work.show({ refreshReview: false })
}

/** The page asked for this compile itself, so playback goes on where the user was. */
export function resumeAfterOwnCompile(work: WorkSession): void {
  const { job, live, resumeAt } = work
  if (resumeAt === null) return
  // A first picture plays while its sound is still being made; a player that has one waits for the whole of the next.
  if (isWorking(job) && (live || !pictureAvailable(job))) return
  // After a failure the next picture is somebody else's.
  if (hasStopped(job)) work.resumeAt = null
  if (!pictureAvailable(job) || pictureStale(job)) return
  work.resumeAt = null
  const start = { startSeconds: resumeAt, autoplay: true }
  if (!live) {
    void launchLive(work, { ...start, ...claimLiveDeepLink(work) })
    return
  }
  live
    .refresh({ seconds: resumeAt })
    .then(result => {
      if (result !== "reopen" || work.live !== live) return
      stopLive(work)
      return launchLive(work, { ...start, autoplay: !live.paused, preferSound: !live.muted })
    })
    .catch(report)
}

export function pushRangeThemes({ live, timeline, activeSettings }: WorkSession): void {
  if (live && timeline) live.setRangeThemes(resolveRangeThemes(activeSettings.rangeThemes, timeline).scenes)
}

function playerOptions(work: WorkSession): LiveOptions {
  const { job } = work
  // A copy: fresh records are merged into the open one while the player starts.
  const opened = { ...job }
  return {
    post: jsonPost,
    toast,
    embedded: true,
    presentation,
    stale: pictureStale(job) || work.dirty,
    onExport: choice => exportLiveChoice(work, choice),
    onSelectNote(id) {
      const note = work.selectionEditor?.notes.find(note => note.id === id)
      if (note) work.selectionEditor?.focusNote(note)
    },
    onPick: report => work.selectionEditor?.pick(report),
    onRect: report => work.selectionEditor?.pick(report),
    onEdit: seconds => work.selectionEditor?.editAt(seconds),
    onShortcut: (key, shift) => work.selectionEditor?.shortcut(key.toLowerCase(), shift) === true,
    onChange() {
      tell("look")
      syncPaletteSelect()
    },
    onUpdate() {
      closeLiveDialog()
      return work.update()
    },
    onUsePalette: theme => usePalette(work, theme).catch(report),
    // A video file has no lines that a voice could speak.
    onAddVoice: workKind(job) === "video-file" ? undefined : () => addVoice(work),
    onStateChange({ stopped, failed = false }) {
      Object.assign(work.job, { previewStopped: stopped, previewFailed: failed })
      work.show({ refreshReview: false })
    },
    onReady: ({ pictureReady }) => playerReady(work, opened, pictureReady),
    onPosition(seconds, kind, playing) {
      work.reviewPosition = seconds
      work.selectionEditor?.reportPosition(seconds, { standing: !playing })
      if (kind === "seeked") exportedVideo().dispatchEvent(new Event("seeked"))
    },
  }
}

function addVoice(work: WorkSession) {
  changeSettings(work, { narration: true, voiceMuted: false })
  closeLiveDialog()
  return work.update()
}

function playerReady(work: WorkSession, opened: OpenWork, pictureReady: boolean): void {
  const { live, job } = work
  if (!live) return
  if (opened.audioPending && job.audioReadyAt && job.compiledAt === opened.compiledAt) {
    live.refreshAudio().catch(report)
  }
  if (pictureReady) {
    void versions?.pictureUpdated()
    if (work.shownPicture && work.shownPicture !== job.compiledAt) work.selectionEditor?.dropMark()
    work.shownPicture = job.compiledAt
  }
  showEditState(work, "ready")
  setupPaletteSelect()
  work.selectionEditor?.placeMark()
  // The player has kept its loop; only one that it may have missed is sent.
  if (work.loopSelection) live.loop(work.loopSelection)
  pushRangeThemes(work)
  // A new picture drops the patches, but edits that it does not hold yet stay in sight.
  if (live.viewing === "after" && (work.dirty || pictureStale(job))) {
    for (const scene of work.draft?.scenes ?? []) {
      const props = scenePatch(scene)
      if (props) live.propsPatch(scene.id, props)
    }
  }
  updateCompare(work)
}

function changeSettings(work: WorkSession, changes: object): void {
  collectDraft(work)
  Object.assign(work.activeSettings, changes)
  showWorkSettings(work)
  work.markEdited()
}

async function usePalette(work: WorkSession, theme?: LiveTheme): Promise<void> {
  if (!theme) return toast(t("app.mainPaletteCurrent"))
  changeSettings(work, { theme: { ...work.activeSettings.theme, ...theme } })
  // A scene's own palette would win over the theme.
  delete work.draft?.palette
  for (const { component } of work.draft?.scenes ?? []) delete component?.params?.palette
  await work.save()
  toast(t("app.mainPaletteSaved"))
}
