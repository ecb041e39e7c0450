// What the files of the workbench page share. Nobody keeps a copy of a field over an `await`.
import type { ChannelCapabilities, ChannelUiRule } from "../contracts/channel.ts"
import type { JobRecord, TaskKind } from "../contracts/job.ts"
import type { VideoSettings } from "../contracts/settings.ts"
import type { TimelineIndex } from "../contracts/timeline-index.ts"
import type { Fields } from "../contracts/values.ts"
import type { AgentRunPanel } from "./agents/agent-run.ts"
import type { AgentRun } from "./agents/agent-run-text.ts"
import type { AccountPicker, ConnectReport } from "./agents/connect-ai.ts"
import type { AgentConfig } from "./agents/setup-parts.ts"
import type { AssetLibrary } from "./assets/asset-library.ts"
import type { AssetPicker } from "./assets/asset-picker.ts"
import type { EditableStoryboard, WorkParamSpecs } from "./editor/scene-params.ts"
import type { SelectionEditor } from "./editor/selection-editor.ts"
import type { Brief } from "./home/brief-prompt.ts"
import type { NewVideo } from "./home/new-video.ts"
import type { ProductionTemplate } from "./home/production-template.ts"
import type { Library } from "./library/library.ts"
import type { LivePlayerHandle } from "./live/live.ts"
import type { HtmlPreview } from "./outside/html-preview.ts"
import type { TaskDock } from "./progress/task-dock.ts"
import type { LlmPreset } from "./settings/llm-preset.ts"
import type { Readiness, TtsEngine } from "./settings/voice-controls.ts"
import type { Focus } from "./work/preview-navigation.ts"
import type { Versions } from "./work/versions/versions.ts"

/** A work as its own route answers it. */
export type OpenWork = JobRecord & {
  storyboard?: EditableStoryboard | null
  hasProject?: boolean
  /** Only in the page: its player was stopped because it no longer answered. */
  previewStopped?: boolean
  previewFailed?: boolean
}

export type EditState = { storyboard: EditableStoryboard | null; settings: VideoSettings }

export interface WorkbenchState {
  jobs: JobRecord[]
  briefs: Brief[]
  canDraft: boolean
  /** A video is being made: no work can be saved. */
  busy: boolean
  queued: string[]
  tasks: { id: string; kind: TaskKind; running: boolean }[]
  agentRuns: AgentRun[]
  settings: VideoSettings
  capabilities: ChannelCapabilities & { revealExport?: string }
  channelUiRules: ChannelUiRule[]
  share?: { website?: string }
  appRoot: string
  root: string
  dataRoot?: string
  agentConfig?: AgentConfig
  lifecycle?: { crashReportEnabled?: boolean }
}

export type Voice = {
  id?: string
  name: string
  label?: string
  engine?: string
  language?: string
  locale?: string
  kind?: string
  preview?: string
}

/** The views and panels that stand beside the work page. Each is there once its own file has made it. */
interface Panels {
  taskDock?: TaskDock
  versions?: Versions
  /** Says under the picture which outside folder the open work follows. */
  showSource?: (job: OpenWork) => void
  newVideo?: NewVideo
  /** Unknown until the library has been read. */
  samplesReady?: boolean
  onSamplesLoaded?: () => void
  /** Somebody can write a new video: a drafting account or a connected agent. */
  canDescribe?: () => boolean | Promise<boolean>
  library?: Library
  onboarding?: { mark(step: string): void }
  assetLibrary?: AssetLibrary
  assetPicker?: AssetPicker
  agentPanel?: AgentRunPanel
  htmlPreview?: HtmlPreview
  accountPicker?: AccountPicker
}

const fields = {
  // Read at the start; the state again at every poll.
  state: null as WorkbenchState | null,
  voices: [] as Voice[],
  ttsEngines: [] as TtsEngine[],
  ttsReadiness: new Map<string, Readiness>(),
  music: [] as string[],
  musicLibrary: [] as Fields[],
  templates: [] as ProductionTemplate[],
  describeConfig: null as Fields | null,
  /** What the home view's form is read over: the preferences with the template's defaults. */
  createBase: null as VideoSettings | null,
  llmPresets: [] as LlmPreset[],
  llmProviderReport: null as ConnectReport | null,

  // The home view
  inputMode: "file" as "file" | "text",
  selectedFile: null as File | null,
  /** By work: the one-line videos of this page whose time to the first playback is still to be reported. */
  descriptionSubmissions: new Map<string, { startedAt: number; elapsedSeconds?: number; sending?: boolean }>(),

  // The open work and its edits
  currentJob: null as OpenWork | null,
  draft: null as EditableStoryboard | null,
  activeSettings: null as VideoSettings | null,
  /** What the service held when the edits began: a save names it, so that nobody else's change is undone. */
  basis: null as EditState | null,
  sceneParamSpecs: {} as WorkParamSpecs,
  dirty: false,
  editVersion: 0,
  /** Counts the openings: only the latest goes on after a wait. */
  jobSelection: 0,
  /** The open work, when it was being produced at the last state read. */
  watchedWork: null as string | null,
  /** Works whose saved changes are not in the picture yet. */
  pictureUpdates: new Set<string>(),
  editorUpdateTask: null as Promise<void> | null,
  /** The work whose next update waits for a task that is under way. */
  autoSavePending: null as string | null,

  // Its player
  live: null as LivePlayerHandle | null,
  /** The work whose player is starting or playing. */
  editorOpening: null as string | null,
  reviewPosition: 0,
  /** A request to play a work, served once. */
  liveDeepLink: null as string | null,
  liveDeepLinkSeconds: null as number | null,
  deepLinkNote: null as string | null,
  /** The page itself has asked for this work's new picture. */
  liveResumeRequest: null as { jobId: string; at: number } | null,
  /** By work: the latest focus that waits to be served. */
  pendingFocus: new Map<string, Focus>(),

  // Its timeline and notes
  timeline: null as TimelineIndex | null,
  reviewKey: "",
  selectionEditor: null as SelectionEditor | null,
  editorJobId: null as string | null,
  loopSelection: null as Parameters<LivePlayerHandle["loop"]>[0] | null,
}

export const page: typeof fields & Panels = fields
