// What the work page offers its timeline and inspector.

import type { TimelineIndex } from "../../contracts/timeline-index.ts"
import { copyText } from "../agents/agent-setup.ts"
import { likelyProvider } from "../agents/draft-account.ts"
import { byId } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import type { EditorOptions } from "../editor/editor-context.ts"
import { bindInspectorFields, editSentence, inspectorFields } from "../editor/scene-edit.ts"
import type { EditableScene } from "../editor/scene-params.ts"
import { renderJobs } from "../home/recent-works.ts"
import { page } from "../page.ts"
import { placeWholeVideo } from "../settings/settings-dialog.ts"
import { channelAllows } from "../views.ts"
import { updateProjectStatus } from "./work-header.ts"
import { exportedVideo, pushRangeThemes } from "./work-player.ts"
import { isOpen } from "./work-record.ts"
import { editorIndex, reviewTime, seekTo, setPlaying } from "./work-review.ts"
import { markEditorDirty, save, updateEditor } from "./work-save.ts"

export function showNotes(jobId: string): void {
  if (!page.currentJob || !isOpen(jobId)) return
  page.live?.setNotes(page.selectionEditor?.notes ?? [])
  updateProjectStatus(page.currentJob, { refreshReview: false })
  renderJobs()
}

export function editorOptions(jobId: string): Omit<EditorOptions, "index"> {
  const agent = channelAllows("agentCli") ? page.agentPanel : undefined
  return {
    jobId,
    api,
    copy: copyText,
    canRunAgent: Boolean(agent),
    agentProvider: likelyProvider(),
    getPosition: reviewTime,
    onInsertAsset: ({ insertText }) => page.assetPicker?.open(jobId, insertText),
    onSeek: seekTo,
    onPausePlayback: () => setPlaying(false),
    onTogglePlayback: () => setPlaying((page.live ?? exportedVideo()).paused),
    onDrawerChange(open) {
      byId("projectView").dataset.drawer = open ? "open" : "closed"
    },
    onLoop(selection) {
      page.loopSelection = selection ?? null
      page.live?.loop(page.loopSelection)
      if (!selection) return
      seekTo(selection.start)
      setPlaying(true)
    },
    onSelection: selection => page.live?.setRect(selection?.rect),
    renderFields: scene => inspectorFields(scene as EditableScene, page.sceneParamSpecs),
    bindFields: (container, scene) =>
      bindInspectorFields(container, scene as EditableScene, {
        specs: page.sceneParamSpecs,
        propsPatch: (sceneId, props) => page.live?.propsPatch(sceneId, props),
        markEdited: markEditorDirty,
      }),
    onNarration: (sentence, text, index) =>
      editSentence(sentence, text, {
        draft: page.draft,
        index: index as TimelineIndex | null,
        markEdited: markEditorDirty,
      }),
    getBaseTheme: () => page.live?.theme ?? editorIndex()?.theme ?? page.activeSettings?.theme,
    getPalettes: () => page.live?.palettes ?? [],
    onRangeThemes(list) {
      if (!page.activeSettings) return
      page.activeSettings.rangeThemes = list
      pushRangeThemes()
      markEditorDirty()
    },
    onPause(id, seconds) {
      if (!page.activeSettings) return
      const { [id]: _, ...others } = page.activeSettings.sentencePauses ?? {}
      page.activeSettings.sentencePauses = seconds ? { ...others, [id]: seconds } : others
      markEditorDirty()
    },
    onSave: () => save().catch(error => toast(error.message)),
    onRefresh: () => updateEditor(),
    onAutoSave: () => (isOpen(jobId) ? updateEditor({ automatic: true }) : undefined),
    onNotes: () => showNotes(jobId),
    onQueued: ids => agent?.start(ids),
    missingAgent: refusal => agent?.missingTool(jobId, refusal),
    onInspectorRender() {
      placeWholeVideo()
      page.agentPanel?.decorate()
    },
  }
}
