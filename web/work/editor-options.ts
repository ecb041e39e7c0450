// What the work page offers its timeline and inspector.

import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import { agentPanel } from "../agents/agent-host.ts"
import { copyText } from "../agents/agent-setup.ts"
import { assetPicker } from "../assets/assets-host.ts"
import { byId } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { report } from "../common/toast.ts"
import type { EditorOptions } from "../editor/editor-context.ts"
import { bindInspectorFields, editSentence, inspectorFields } from "../editor/scene-edit.ts"
import type { EditableScene } from "../editor/scene-params.ts"
import { tell } from "../page.ts"
import type { WorkSession } from "../session/session.ts"
import { likelyProvider } from "../settings/draft-account.ts"
import { placeWholeVideo } from "../settings/settings-dialog.ts"
import { channelAllows } from "../views.ts"
import { exportedVideo } from "./work-header.ts"
import { pushRangeThemes } from "./work-player.ts"
import { reviewTime, seekTo, setPlaying } from "./work-seek.ts"

export function showNotes(work: WorkSession): void {
  // Without a selection editor the player gets an empty list, which replaces the notes it was
  // given before.
  work.live?.setNotes(work.selectionEditor?.notes ?? [])
  work.show({ refreshReview: false })
  tell("works")
}

/**
 * The caller adds the index itself. Most of the callbacks read the work when they are called, so
 * they see a player or draft that was replaced after the options were built; the agent and its
 * provider are settled here once.
 */
export function editorOptions(work: WorkSession): Omit<EditorOptions, "index"> {
  const { id: jobId } = work
  // Where the channel forbids the agent, this is undefined even if a panel exists. canRunAgent is
  // then false, and onQueued and missingAgent do nothing.
  const agent = channelAllows("agentCli") ? agentPanel : undefined
  return {
    jobId,
    api,
    copy: copyText,
    canRunAgent: Boolean(agent),
    agentProvider: likelyProvider(),
    getPosition: () => reviewTime(work),
    onInsertAsset: ({ insertText }) => assetPicker?.open(jobId, insertText),
    onSeek: (seconds, options) => seekTo(work, seconds, options),
    onPausePlayback: () => setPlaying(work, false),
    // The paused flag is passed on as the wish to play, which makes this a toggle. Without a live
    // player the exported video is asked.
    onTogglePlayback: () => setPlaying(work, (work.live ?? exportedVideo()).paused),
    onDrawerChange(open) {
      byId("projectView").dataset.drawer = open ? "open" : "closed"
    },
    onLoop(selection) {
      // The selection is kept on the work as well as handed to the player, so it is still known if
      // there is no player now. Clearing it ends here, without moving or starting playback.
      work.loopSelection = selection ?? null
      work.live?.loop(work.loopSelection)
      if (!selection) return
      // The position is set first, so that playback starts at the beginning of the selection.
      seekTo(work, selection.start)
      setPlaying(work, true)
    },
    onMark: rect => work.live?.setRect(rect),
    renderFields: scene => inspectorFields(scene as EditableScene, work.sceneParamSpecs),
    bindFields: (container, scene) =>
      bindInspectorFields(container, scene as EditableScene, {
        specs: work.sceneParamSpecs,
        propsPatch: (sceneId, props) => work.live?.propsPatch(sceneId, props),
        markEdited: work.markEdited,
      }),
    onNarration: (sentence, text, index) =>
      editSentence(sentence, text, {
        draft: work.draft,
        index: index as TimelineIndex | null,
        markEdited: work.markEdited,
      }),
    // The theme on show in the player comes first, then that of the shown index, and the settings
    // only when neither has one.
    getBaseTheme: () => work.live?.theme ?? work.shownIndex?.theme ?? work.activeSettings.theme,
    getPalettes: () => work.live?.palettes ?? [],
    // pushRangeThemes gets nothing but the work, so the new list must be stored there before the
    // call.
    onRangeThemes(list) {
      work.activeSettings.rangeThemes = list
      pushRangeThemes(work)
      work.markEdited()
    },
    onPause(id, seconds) {
      // The old entry is taken out and put back only for a pause other than zero. From { a: 1, b:
      // 2 }, setting a to 0 leaves { b: 2 }, and setting it to 0.5 gives { b: 2, a: 0.5 }.
      const { [id]: _, ...others } = work.activeSettings.sentencePauses ?? {}
      work.activeSettings.sentencePauses = seconds ? { ...others, [id]: seconds } : others
      work.markEdited()
    },
    onSave: () => work.save().catch(report),
    onRefresh: () => work.update(),
    onAutoSave: () => work.update({ automatic: true }),
    onNotes: () => showNotes(work),
    onQueued: ids => agent?.start(ids),
    missingAgent: refusal => agent?.missingTool(jobId, refusal),
    onInspectorRender() {
      placeWholeVideo()
      agentPanel?.decorate()
    },
  }
}
