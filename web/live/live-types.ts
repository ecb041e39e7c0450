import type { PickRect } from "../../contracts/notes/note-time.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import type {
  LiveCommand,
  LiveNote,
  LivePositionKind,
  LiveReport,
  LiveSessionAnswer,
  LiveTheme,
  PropsPatch,
  SceneThemeRanges,
} from "../../contracts/workbench/live-protocol.ts"
import type * as presentation from "../common/presentation.ts"
import type { HowMade, Recipe, Sample, SamplePrompt } from "../samples/sample-types.ts"
import type { Scrubber } from "./live-scrubber.ts"

export type LiveWork = Pick<JobRecord, "id"> & Partial<JobRecord>

/** The look that the viewer tries out. */
export type LiveChoice = { palette: string; voice: boolean; playbackRate: number }

/** The player shows a sample. */
export interface LiveReel {
  meta?: string
  label?: string
  voiceNote?: string
  onPrev?: () => unknown
  onNext?: () => unknown
  onCopy?: (choice: LiveChoice) => unknown
  onMakeMine?: (choice: LiveChoice) => unknown
  onSource?: () => unknown
  prompt?: SamplePrompt | null
  howMade?: HowMade
  recipeView?: Recipe | null
}

export interface LiveOptions {
  post: (url: string, body: object) => Promise<unknown>
  toast?: (message: string) => void
  embedded?: boolean
  /** In the dialog: the hidden work that plays a sample is named for the service. */
  sample?: Pick<Sample, "title" | "cover">
  reel?: LiveReel
  startSeconds?: number
  /** The film waits at a frame that stands for its scene, which then plays from its start: without a second, at the cover. */
  standsForScene?: boolean
  autoplay?: boolean
  preferSound?: boolean
  /** Plays the changed stretch from `startSeconds`. */
  focusPlayback?: boolean
  presentation?: Pick<typeof presentation, "pendingPresentation" | "reportPresentation" | "supersedePresentation">
  /** The picture is older than what the editor holds. */
  stale?: boolean
  isCurrent?: () => boolean
  onExport?: (choice: LiveChoice) => unknown
  onUpdate?: () => unknown
  /** Without a theme when the work's own colours are pressed. */
  onUsePalette?: (theme?: LiveTheme) => unknown
  onAddVoice?: () => unknown
  onEdit?: (seconds: number) => unknown
  onPick?: (report: Extract<LiveReport, { kind: "pick" }>) => void
  onRect?: (report: Extract<LiveReport, { kind: "rect" }>) => void
  onSelectNote?: (id: string) => void
  onPosition?: (seconds: number, kind: LivePositionKind, playing: boolean) => void
  /** At the start and after every reload. */
  onReady?: (ready: { pictureReady: boolean }) => void
  /** `failed`: the player runs, but has no picture to show. */
  onStateChange?: (state: { stopped: boolean; failed?: boolean }) => void
  onShortcut?: (key: string, shift: boolean) => boolean | undefined
  onChange?: () => void
  onEnded?: () => void
  onClose?: () => void
}

export interface RefreshOptions {
  /** An earlier picture, for the before view. */
  version?: string
  seconds?: number
  play?: boolean
  playFocus?: boolean
  pauseOnChange?: boolean
}

export type RefreshResult = false | "reopen" | "unchanged" | "hot"
export type AudioRefreshResult = false | "pending" | "unchanged" | "picture" | "audio"

export interface LivePlayerHandle {
  seek(seconds: number, options?: Pick<LiveCommand, "standsForScene">): void
  play(): void
  pause(): void
  loop(selection: LiveCommand["loopSelection"]): void
  setRect(rect: PickRect | null | undefined): void
  setNotes(notes: readonly (Omit<LiveNote, "t"> & { t?: number; start?: number })[]): void
  propsPatch(sceneId: string, props: PropsPatch["props"]): void
  clearPropsPatches(): void
  setRangeThemes(ranges: SceneThemeRanges | null): void
  updateVoiceSettings(settings: { narration?: boolean }): void
  updateJob(job: LiveWork): void
  /** The look has been written into the work: it stays in sight only until the picture that has it is there. */
  markLookSaved(): void
  refresh(options?: RefreshOptions): Promise<RefreshResult>
  refreshAudio(): Promise<AudioRefreshResult>
  readonly theme: LiveTheme | undefined
  readonly palettes: LiveSessionAnswer["palettes"]
  /** None while the look is the work's own. */
  readonly choice: LiveChoice | null
  readonly viewing: "before" | "after"
  readonly comparisonJobId: string | null
  readonly currentTime: number
  readonly paused: boolean
  /** The player's own speaker, not the narration switch. */
  readonly muted: boolean
  readonly scrubbing: boolean
}

export interface Reload {
  revision: number
  seconds: number
  play: boolean
  playFocus: boolean
  muted: boolean
  controlRevision: number
}

/** What was asked for before the player could listen. */
interface PendingCommands {
  props: Map<string, PropsPatch["props"]>
  rect?: LiveCommand["rect"]
  loopSelection?: LiveCommand["loopSelection"]
  action?: LiveCommand["action"]
  /** Said of the host's position. */
  standsForScene?: boolean
  focus?: number
}

/** One session of the player, as the workbench knows it. */
export interface LiveHost {
  job: LiveWork
  options: LiveOptions
  info: LiveSessionAnswer
  frame: HTMLIFrameElement
  scrubber?: Scrubber
  /** Aborted by the disposal. */
  signal: AbortSignal

  ready: boolean
  position: number
  playing: boolean
  /** The next start first tries to be audible. */
  pendingPlay: boolean
  playerMuted: boolean
  sentenceStarts: number[]
  pending: PendingCommands
  /** A seek that the player has not confirmed: older reports must not pull the position back. */
  pendingSeek: { seconds: number; at: number } | null
  /** Sent again to every page that the frame loads. */
  standing: Pick<LiveCommand, "notes" | "rangeThemes">

  /** Counts the viewer's commands: one that comes during a refresh wins over it. */
  controlRevision: number
  refreshRequest: number
  refreshPending: boolean
  reloading: Reload | null
  audioUpdating: number | null
  pendingAudioRefresh: boolean
  viewing: "before" | "after"
  shownRevision: number
  tracked: { requestId: string; requested: number; target: number } | null

  silentTicks: number
  watchdogStopped: boolean
  playbackError: boolean
  audioWarning: boolean

  state: { muted: boolean; playbackRate: number }
  paletteId: string
  lookSaved: boolean
  configuredNarration: boolean
  narrationKey?: string
  initialVoiceNote: string
}
